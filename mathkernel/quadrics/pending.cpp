// What is still to be built of quadrics: picking. Each function leaves this file when
// its own arrives.

#include "quadrics/quadric3.h"

namespace mk {

bool Quadric3::pickPointOnSurface(sMKPickingRay*, SurfaceParameter&) const
{
    return false;
}

} // namespace mk
