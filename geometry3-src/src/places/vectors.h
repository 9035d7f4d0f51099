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

// Of an angle: the middle of its arc, or the fourth corner of its square.
inline std::optional<Vec> cornerOf(const DEAngleMark3Info& mark)
{
    const Vec first = vec(mark.firstPoint), middle = vec(mark.middlePoint), last = vec(mark.lastPoint);
    if (mark.mode) return first + last - middle;
    const Vec u = middle - first, v = last - first, w = cross(u, v);
    if (isZero(dot(w, w))) return {};
    return first + 1 / (2 * dot(w, w)) * (dot(u, u) * cross(v, w) + dot(v, v) * cross(w, u));
}

} // namespace de
