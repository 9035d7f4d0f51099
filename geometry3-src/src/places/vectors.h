// The place of a point of the kernel, for what objects compute without it.
#pragma once

#include "objects/value-object.h"

namespace de {

// Nothing for a point at infinity.
inline std::optional<Vec> placeOf(sMKPoint3* point)
{
    double p[4];
    if (mk().MKGetPointDoubleCoordinates3(point, p) < 0 || isZero(p[3])) return std::nullopt;
    return Vec{p[0] / p[3], p[1] / p[3], p[2] / p[3]};
}

} // namespace de
