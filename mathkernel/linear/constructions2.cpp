// Constructions in the plane.

#include "linear/systems.h"

namespace mk {

std::optional<Line2> lineByTwoPoints(const Point2& p, const Point2& q)
{
    return Line2::fromBasis(p.x, q.x);
}

std::optional<Line2> lineByPointAndVector(const Point2& p, const Vec2& v)
{
    // The step starts from the point with weight 1, or v would count for more or less than its
    // length. A point at infinity has no such form.
    const auto from = affine(p.x);
    if (!from) return std::nullopt;
    return Line2::fromBasis(p.x, *from + Vec3{v[0], v[1], 0});
}

std::optional<Point2> pointByTwoLines(const Line2& a, const Line2& b)
{
    // Parallel lines give a point of weight 0: x = 1 and x = 2 meet in the direction (0, 1, 0).
    const auto x = normalized(cross(a.coordinates, b.coordinates));
    if (!x) return std::nullopt;
    return Point2(*x);
}

std::optional<Point2> pointAtInfinity(const Line2& line)
{
    const auto x = normalized(Vec3{-line.coordinates[1], line.coordinates[0], 0});
    if (!x) return std::nullopt;
    return Point2(*x);
}

std::optional<Point2> middlePoint(const Point2& p, const Point2& q)
{
    // Crossing the weights makes both points count alike: (0, 0, 1) and (8, 0, 2) give (8, 0, 4),
    // which is x = 2, halfway between 0 and 4.
    Vec3 sum = q.x[2] * p.x + p.x[2] * q.x;
    const auto x = normalized(sum);
    if (!x) return std::nullopt;
    return Point2(*x);
}

Point2 translatePoint(const Point2& p, const Vec2& v)
{
    const double w = p.x[2];
    // The vector is scaled by the weight to match the stored coordinates; a point at infinity,
    // with weight 0, stays where it is.
    const Vec3 moved = p.x + w * Vec3{v[0], v[1], 0};
    return Point2(normalized(moved).value_or(moved));
}

std::optional<Point2> apply(const double* matrix, const Point2& point)
{
    const auto x = normalized(multiply<3>(matrix, point.x));
    if (!x) return std::nullopt;
    return Point2(*x);
}

std::optional<Line2> apply(const double* matrix, const Line2& line)
{
    // Mapping the basis points needs no inverse matrix, as mapping the line's coordinates would.
    return Line2::fromBasis(multiply<3>(matrix, line.basis[0]), multiply<3>(matrix, line.basis[1]));
}

} // namespace mk
