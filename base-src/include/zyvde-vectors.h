// Arithmetic with directions and places, for what the modules compute without the kernel.
#pragma once

#include "mk-bases.h"
#include "zyvde.h"

#include <array>
#include <cmath>
#include <optional>
#include <span>

namespace de {

// A weight, length or difference that is too small to divide by.
inline bool isZero(double x, int bits = 40)
{
    int exponent = 0;
    std::frexp(x, &exponent);
    return x == 0 || exponent <= -bits;
}

struct Vec {
    double x = 0, y = 0, z = 0;

    friend Vec operator+(const Vec& a, const Vec& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vec operator-(const Vec& a, const Vec& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vec operator*(double s, const Vec& a) { return {s * a.x, s * a.y, s * a.z}; }
    friend Vec operator-(const Vec& a) { return {-a.x, -a.y, -a.z}; }
    friend bool operator==(const Vec&, const Vec&) = default;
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

// On whole and half units for a place that moves on the plane with this normal. Along an axis that is at a right angle
// to the plane it stays as it is.
inline Vec inSteps(const Vec& place, const Vec& normal)
{
    const double size = length(normal);
    const auto round = [&](double c, double across) {
        return isZero(size - std::fabs(across), 20) ? c : std::floor(2 * c + 0.5) * 0.5;
    };
    return {round(place.x, normal.x), round(place.y, normal.y), round(place.z, normal.z)};
}

// Three orthonormal vectors. The first `rank` span the given ones, of which there are at most three, each on the side
// of its own; the whole is right-handed. What remains of a vector adds nothing when it is shorter than 2^-bits.
struct Basis {
    Vec axes[3];
    int rank;
};
inline Basis obasis(std::initializer_list<Vec> vectors, int bits = 24)
{
    double given[9], found[9];
    int count = 0;
    for (const Vec& v : vectors)
        if (count < 3) std::copy_n(v.homogeneous().begin(), 3, given + 3 * count++);
    const int rank = bases::obasis(3, count, given, 3, found, 3, std::ldexp(1.0, -bits));
    return {{vec(found), vec(found + 3), vec(found + 6)}, rank};
}

// The rank of three homogeneous vectors, and a unit vector that is orthogonal to all of them.
inline int cbasis(const double (&vectors)[3][4], double (&orthogonal)[4], int bits)
{
    double given[12];
    for (int i = 0; i < 3; i++) std::copy_n(vectors[i], 4, given + 4 * i);
    return bases::cbasis(4, given, 4, orthogonal, std::ldexp(1.0, -bits));
}

// "(1,0.5,0,1)", in the kernel's exact form of numbers.
DE_EXPORT std::wstring vectorText(std::span<const double> numbers);
// False, with the numbers unchanged, unless the text begins with such a list of as many numbers.
DE_EXPORT bool readVector(const wchar_t* text, std::span<double> numbers);

} // namespace de
