/*
 * Maps between kernel objects and plain tuples of doubles: NumbersOf tells for a type how many
 * numbers it has, where they lie in the object and how an object is built back from them. Points
 * and places in space share UnitVector, while lines and planes go through their own
 * fromCoordinates. The text functions at the end are written once on top of this, and the entry
 * points for arrays and reals use the same members.
 */
#pragma once
// The numbers by which an object is known outside the kernel, in texts and in arrays, and the object made from them.

#include "linear/systems.h"
#include <algorithm>

namespace mk {

template <class T> struct NumbersOf;

template <class T, int N, Vec<N> T::*vector> struct UnitVector {
    static constexpr int count = N;
    static const double* get(const T& object) { return (object.*vector).v; }
    // Numbers are brought to unit length, on which the tolerances of the incidence tests rely: (3,
    // 4) is kept as (0.6, 0.8). All zeros name no object and give nullopt.
    static std::optional<T> make(const Vec<N>& numbers)
    {
        const auto unit = normalized(numbers);
        if (!unit) return std::nullopt;
        T object;
        object.*vector = *unit;
        return object;
    }
};
template <> struct NumbersOf<Point1> : UnitVector<Point1, 2, &Point1::x> {
};
template <> struct NumbersOf<Point2> : UnitVector<Point2, 3, &Point2::x> {
};
template <> struct NumbersOf<Point3> : UnitVector<Point3, 4, &Point3::x> {
};
template <class T>
concept Point = requires(T point)
{
    point.x;
};
template <> struct NumbersOf<PointOnLineRep> : UnitVector<PointOnLineRep, 2, &PointOnLineRep::t> {
};
template <> struct NumbersOf<PointOnPlaneRep> : UnitVector<PointOnPlaneRep, 3, &PointOnPlaneRep::t> {
};

// A line or plane also needs basis points that match its coordinates, so it is made by
// fromCoordinates and not by setting the vector alone.
template <> struct NumbersOf<Line2> {
    static constexpr int count = 3;
    static const double* get(const Line2& line) { return line.coordinates.v; }
    static std::optional<Line2> make(const Vec3& numbers) { return Line2::fromCoordinates(numbers); }
};
template <> struct NumbersOf<Line3> {
    static constexpr int count = 6;
    static const double* get(const Line3& line) { return line.coordinates; }
    static std::optional<Line3> make(const Vec<6>& numbers)
    {
        return Line3::fromCoordinates(xyz(numbers.v), xyz(numbers.v + 3));
    }
};
template <> struct NumbersOf<Plane3> {
    static constexpr int count = 4;
    static const double* get(const Plane3& plane) { return plane.coordinates.v; }
    static std::optional<Plane3> make(const Vec4& numbers) { return Plane3::fromCoordinates(numbers); }
};

template <class T>
concept HasNumbers = requires
{
    NumbersOf<T>::count;
};

// The text of an object is the tuple of its numbers; that of a finite point has weight 1.
template <HasNumbers T> void serialize(std::wostream& out, const T& object)
{
    // A point at infinity has no affine form and is written as it is stored.
    if constexpr (Point<T>)
        serialize(out, NumbersOf<T>::count, affine(object.x).value_or(object.x).v);
    else
        serialize(out, NumbersOf<T>::count, NumbersOf<T>::get(object));
}

template <HasNumbers T> bool parse(TextReader& reader, T& object)
{
    Vec<NumbersOf<T>::count> numbers;
    // When the tuple cannot be read, assign is not reached and the object stays as it was.
    return reader.tuple(NumbersOf<T>::count, numbers.v) && assign(NumbersOf<T>::make(numbers), &object);
}

} // namespace mk
