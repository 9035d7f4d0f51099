#pragma once
// Between homogeneous coordinates and the finite points and directions that metric constructions compute with.

#include "linear/systems.h"

namespace mk {

// Nothing for a point at infinity.
inline std::optional<Vec3> affine(Vec4 x, int eps = Epsilon)
{
    if (!hnormalize(4, x.v, eps)) return {};
    return xyz(x.v);
}

// Nothing for a direction without length.
inline std::optional<Vec3> unit(Vec3 v)
{
    if (!normalize(3, v.v)) return {};
    return v;
}

constexpr Vec4 homogeneous(const Vec3& x, double weight)
{
    return {x[0], x[1], x[2], weight};
}

// A point has two opposite sets of coordinates. Where a sign matters, its weight is positive. Rounding errors may not
// choose the sign of a point at infinity.
inline Vec4 withPositiveWeight(const Point3& point)
{
    return sign(point.x[3]) < 0 ? -point.x : point.x;
}

inline Point3 finitePoint(const Vec3& x)
{
    Point3 point(x, 1);
    normalize(4, point.x.v);
    return point;
}

// A point turned about an axis of unit length through the centre, counter-clockwise seen from the tip of the axis.
inline Vec3 turned(const Vec3& point, const Vec3& center, const Vec3& axis, double angle)
{
    const Vec3 arm = point - center, along = dot(axis, arm) * axis;
    return center + along + std::cos(angle) * (arm - along) + std::sin(angle) * cross(axis, arm);
}

} // namespace mk
