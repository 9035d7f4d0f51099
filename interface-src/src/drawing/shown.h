// What a 3D view shows, and what lies on top where two things coincide.
#pragma once

#include "device.h"

namespace de {

struct Shown {
    sDEObject* object;
    unsigned stateBits;
    int dimension;
    double setback = 0; // of a surface or curve, away from the viewer
};

// The newest first: where two things coincide, the one that is drawn first stays. The flags are those for rendering.
// What has a state of `without` is left out, and buries nothing.
std::vector<Shown> whatIsShown(sDEObject* shownIn, const DEViewInfo& info, unsigned flags, unsigned without = 0);

} // namespace de
