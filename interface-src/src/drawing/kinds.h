// The kinds of primitives that objects send to a device, and which shapes they become.
#pragma once

#include "drawing/looks.h"

namespace de {

// One vertex of a primitive.
struct Piece {
    Point4 point;
    double texture[2];
    int flags;
    const MKGraphicDeviceData* record; // of the last one in a group, which may carry a whole strip
};

// A primitive in one pass.
struct Stroke {
    Brush brush;
    Look look;
    bool hiddenParts, picking;
    double along = 0; // where the pattern stands, for kinds that carry it from group to group
};

struct Kind {
    PrimitiveClass primitive;
    size_t vertices; // that are drawn together; 0: all up to the end
    void (*add)(Stroke&, std::span<const Piece>);
};

// Null for the kinds that show nothing.
const Kind* kindOf(int kind);

} // namespace de
