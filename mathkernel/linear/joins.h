#pragma once
// The two products from which incidence and most constructions in space follow. They are exact and not normalised.

#include "linear/systems.h"

namespace mk {

// The common point of a line and a plane; the zero vector when the line lies in the plane.
inline Vec4 meet(const Line3& line, const Vec4& plane)
{
    const Vec3 d = line.direction(), n = xyz(plane.v);
    const Vec3 x = plane[3] * d + cross(line.moment(), n);
    return {x[0], x[1], x[2], -dot(d, n)};
}

// The plane through a line and a point; the zero vector when the point lies on the line.
inline Vec4 join(const Vec3& direction, const Vec3& moment, const Vec4& point)
{
    const Vec3 x = xyz(point.v), n = cross(direction, x) + point[3] * moment;
    return {n[0], n[1], n[2], -dot(moment, x)};
}
inline Vec4 join(const Line3& line, const Vec4& point)
{
    return join(line.direction(), line.moment(), point);
}

// The points where a line meets the planes x = 0, y = 0, z = 0 and the plane at infinity. At least two of them differ.
struct CoordinatePoints {
    Vec4 point[4];
    explicit CoordinatePoints(const double* c)
        : point{{0, c[5], -c[4], -c[0]}, {-c[5], 0, c[3], -c[1]}, {c[4], -c[3], 0, -c[2]}, {c[0], c[1], c[2], 0}}
    {
    }
};

// The planes through a line that are parallel to the axes or contain the origin. At least two of them differ.
struct CoordinatePlanes {
    Vec4 plane[4];
    explicit CoordinatePlanes(const double* c)
        : plane{{0, c[2], -c[1], -c[3]}, {-c[2], 0, c[0], -c[4]}, {c[1], -c[0], 0, -c[5]}, {c[3], c[4], c[5], 0}}
    {
    }
};

} // namespace mk
