// The places at the edge of a view or a widget by which the user changes its size.
#pragma once

#include "elements.h"

#include <bitset>

namespace de {

enum DEDirection {
    DETopLeft,
    DETop,
    DETopRight,
    DERight,
    DEBottomRight,
    DEBottom,
    DEBottomLeft,
    DELeft,
    DEWholeElement
};

// The creation data of a size_handle.
struct DESizeHandleInit {
    sDEObject* target;
    DEDirection direction;
};

// Lengths are centimetres, and scales pixels per centimetre.
struct DE_EXPORT SizeHandle {
    sDEObject* target = nullptr;
    DEDirection direction = DEWholeElement;
    Rectangle rectangle{}; // counted from the corner of the target
    std::bitset<DEWholeElement + 1> enabled = ~0ull;
    bool fullSideMode = false; // the handle of a side is as long as the side

    void updateGeometry(double scaleX, double scaleY);
    bool pick(double x, double y, double tolerance) const;
    // Becomes the first enabled handle at this place of the target, or the last one when there is none.
    DEDirection updateWithDirection(double x, double y, double scaleX, double scaleY);
    // Moves its sides of the target to a place on the page, within the limits and onto a grid unless that is 0.
    bool resizeEvent(double x, double y, double maxX, double maxY, double grid) const;
    DECursorTypes cursor() const;
};

} // namespace de
