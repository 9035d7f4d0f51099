// Arithmetic with directions and places, for what objects compute without the kernel.
#pragma once

#include "value-object.h"

#include <array>

namespace de {

struct Vec {
    double x = 0, y = 0, z = 0;

    friend Vec operator+(const Vec& a, const Vec& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vec operator-(const Vec& a, const Vec& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vec operator*(double s, const Vec& a) { return {s * a.x, s * a.y, s * a.z}; }
    std::array<double, 4> homogeneous() const { return {x, y, z, 1}; }
};

inline double dot(const Vec& a, const Vec& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline Vec cross(const Vec& a, const Vec& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double length(const Vec& a)
{
    return std::hypot(a.x, a.y, a.z);
}
// Nothing for a vector that is too short to have a direction.
inline std::optional<Vec> direction(const Vec& a)
{
    const double size = length(a);
    if (isZero(size)) return std::nullopt;
    return (1 / size) * a;
}
inline Vec vec(const double* coordinates)
{
    return {coordinates[0], coordinates[1], coordinates[2]};
}

// Nothing for a point at infinity.
inline std::optional<Vec> placeOf(sMKPoint3* point)
{
    double p[4];
    if (mk().MKGetPointDoubleCoordinates3(point, p) < 0 || isZero(p[3])) return std::nullopt;
    return Vec{p[0] / p[3], p[1] / p[3], p[2] / p[3]};
}

} // namespace de
