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

// The planes in which a view with this volume looks at a place, an upright and a level one, or past it at the border.
// Nothing for what lies behind the eye.
using Walls = std::array<std::array<double, 4>, 2>;
inline std::optional<Walls> wallsThrough(const Vec& place, const double* volume, double border)
{
    const auto row = [&](int i) { return std::array{volume[i], volume[i + 4], volume[i + 8], volume[i + 12]}; };
    const auto at = [&](const std::array<double, 4>& wall) { return dot(vec(wall.data()), place) + wall[3]; };
    const std::array<double, 4> depth = row(3);
    if (!(at(depth) > 0)) return {};
    Walls walls{row(0), row(1)};
    for (std::array<double, 4>& wall : walls) {
        const double side = std::clamp(at(wall) / at(depth), -border, border);
        for (int i = 0; i < 4; ++i) wall[i] -= side * depth[i];
    }
    return walls;
}

} // namespace de
