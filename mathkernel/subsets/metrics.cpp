// Distances and angles. They belong to finite points: what lies at infinity has none.

#include "linear/systems.h"
#include "subsets/curve-subset.h"
#include "subsets/polygonal-subset.h"

namespace mk {

namespace {

// Brings both points to the common weight w and so divides only once. For (2, 0, 1) and (10, 0, 2)
// the weight is 2, the bracket is (6, 0, 0) and the distance 3, as between x = 2 and x = 5.
template <int N> std::optional<double> distanceOf(const Vec<N>& p, const Vec<N>& q)
{
    const double w = p[N - 1] * q[N - 1];
    // Zero as soon as one of the points lies at infinity.
    if (isZero(w)) return std::nullopt;
    const Vec<N> difference = (1 / w) * (p[N - 1] * q - q[N - 1] * p); // its weight is exactly 0
    return length(difference);
}

std::optional<Foot> footAt(const Point3& p, const Point3& foot)
{
    const auto d = distance(p, foot);
    if (!d) return std::nullopt;
    return Foot{foot, *d};
}

// The angle between two directions, from 0 to half a turn.
std::optional<double> angleBetween(const Vec3& a, const Vec3& b, bool degrees)
{
    const auto u = normalized(a), v = normalized(b);
    if (!u || !v) return std::nullopt;
    const double c = dot(*u, *v);
    // Rounding can push the cosine slightly past -1 or 1, where acos gives NaN. Values close to
    // the limits snap to them, so parallel directions get exactly 0 or half a turn.
    if (c <= -1 || areClose(c, -1)) return degrees ? 180 : PI;
    if (c >= 1 || areClose(c, 1)) return 0;
    return std::acos(c) * (degrees ? RAD_TO_DEG : 1);
}

} // namespace

std::optional<double> distance(const Point2& p, const Point2& q)
{
    return distanceOf(p.x, q.x);
}

std::optional<double> distance(const Point3& p, const Point3& q)
{
    return distanceOf(p.x, q.x);
}

// Drops the perpendicular on the whole line first and looks at the subset only afterwards. From
// (3, 4, 0) to the line through the origin with d = (2, 0, 0) the factor is 6 / 4 and the foot (3,
// 0, 0).
std::optional<Foot> projectPointOnLine(const Point3& p, const Line3& line, const CurveSubset* subset)
{
    const auto from = affine(p.x), start = line.finitePoint();
    const Vec3 d = line.direction();
    const double d2 = dot(d, d);
    if (!from || !start || isZero(length(d))) return std::nullopt;
    // Seen from a point of the line nothing is lost, however far both lie from the origin.
    const Vec3 x = xyz(start->v) + dot(d, xyz((*from - *start).v)) / d2 * d;
    const auto foot = normalized(Vec4{x[0], x[1], x[2], 1});
    if (!foot) return std::nullopt;
    Point3 point(*foot);
    if (subset) {
        CurveParameter place;
        if (!line.getPointParameter(point.x.v, place)) return std::nullopt;
        // The end nearest to the foot is also the end nearest to p, since along the line the
        // distance from p grows with the distance from the foot. So the search needs only the
        // foot.
        if (!subset->getPointPosition(place)) {
            // An empty subset has no nearest place.
            if (!moveToNearestEnd(line, 3, *subset, place) || !subset->getPointPosition(place)) return std::nullopt;
            if (!line.getPointOnCurve(place.edge, place.t, point.x.v)) return std::nullopt;
        }
    }
    return footAt(p, point);
}

std::optional<Foot> projectPointOnPlane(const Point3& p, const Plane3& plane, const PolygonalSurfaceSubset* subset)
{
    const auto from = affine(p.x);
    const Vec3 n = plane.normal();
    const double n2 = dot(n, n);
    if (!from || isZero(length(n))) return std::nullopt;
    // This is the foot times n2, with n2 as its weight, which saves a division. For the plane (0,
    // 0, 2, -2) and the point (5, 0, 4) it gives (20, 0, 4) with weight 4, that is (5, 0, 1).
    const Vec3 x = n2 * xyz(from->v) - dot(plane.coordinates, *from) * n;
    const auto foot = normalized(Vec4{x[0], x[1], x[2], n2});
    if (!foot) return std::nullopt;
    Point3 point(*foot);
    if (subset) {
        SurfaceParameter place;
        if (!plane.getPointParameter(point.x.v, place) || !subset->project(plane, place)) return std::nullopt;
        // The subset may have moved the place, so the point is computed anew from it.
        if (!plane.getPointOnSurface(place.face, place.u, place.v, point.x.v)) return std::nullopt;
    }
    return footAt(p, point);
}

namespace {

// Finds s and t for which the link between p + s * u and q + t * v is perpendicular to both unit
// directions. For the x axis from the origin, and a line along y through (3, 2, 5), s is 3, t is
// -2 and the distance 5.
std::optional<CommonPerpendicular> distanceBetweenWholeLines(const Line3& a, const Line3& b)
{
    const auto basePoint = [](const Line3& line) {
        const auto first = affine(line.basis[0]);
        return first ? first : affine(line.basis[1]);
    };
    const auto u = normalized(a.direction()), v = normalized(b.direction());
    const auto p = basePoint(a), q = basePoint(b);
    if (!u || !v || !p || !q) return std::nullopt;
    const Vec3 w = xyz((*p - *q).v);
    // den is the squared sine of the angle between the lines. It vanishes for parallel ones, where
    // the formulas below would divide by zero.
    const double c = dot(*u, *v), den = 1 - c * c;
    double s = 0, t = dot(w, *v); // parallel lines: the base point of the first one and its foot on the second
    if (!isZero(den)) {
        s = -dot(w, *u - c * *v) / den;
        t = dot(w, *v - c * *u) / den;
    }
    const Vec3 onA = xyz(p->v) + s * *u, onB = xyz(q->v) + t * *v;
    const auto first = normalized(Point3(onA, 1).x), second = normalized(Point3(onB, 1).x);
    return CommonPerpendicular{Point3(*first), Point3(*second), length(onA - onB)};
}

// A null subset stands for the whole line and contains the point without a look at its parameter.
bool contains(const Line3& line, const CurveSubset* subset, const Point3& point)
{
    CurveParameter place;
    return !subset || (line.getPointParameter(point.x.v, place) && subset->getPointPosition(place));
}

} // namespace

// Tries the common perpendicular of the whole lines, and measures from the ends of the pieces only
// if it misses a subset.
std::optional<CommonPerpendicular> distanceBetweenTwoLines(const Line3& a, const Line3& b, const CurveSubset* subsetA,
                                                           const CurveSubset* subsetB)
{
    std::optional<CommonPerpendicular> nearest = distanceBetweenWholeLines(a, b);
    if (!nearest || (contains(a, subsetA, nearest->onFirst) && contains(b, subsetB, nearest->onSecond))) return nearest;
    // Then one of the two nearest points is an end.
    nearest.reset();
    const auto measureFromEnds = [&](const Line3& line, const CurveSubset* subset, const Line3& other,
                                     const CurveSubset* otherSubset) {
        // A whole line has no ends to measure from.
        if (!subset) return;
        subset->getSegments([&](int edge, double start, double end) {
            for (const double t : {start, end}) {
                Point3 from;
                if (!line.getPointOnCurve(edge, t, from.x.v)) continue;
                const auto foot = projectPointOnLine(from, other, otherSubset);
                // An end at infinity has no foot and drops out here, as does one whose foot finds
                // no place in the other subset. Of equal distances the first found stays.
                if (!foot || (nearest && foot->distance >= nearest->distance)) continue;
                nearest = {from, foot->point, foot->distance};
                // The end lies on b in this pass, and onFirst must be the point on a.
                if (&line == &b) std::swap(nearest->onFirst, nearest->onSecond);
            }
        });
    };
    measureFromEnds(a, subsetA, b, subsetB);
    measureFromEnds(b, subsetB, a, subsetA);
    return nearest;
}

std::optional<double> angleByThreePoints(const Point3& vertex, const Point3& p, const Point3& q, bool degrees)
{
    const auto from = affine(vertex.x), a = affine(p.x), b = affine(q.x);
    if (!from || !a || !b) return std::nullopt;
    // No angle is defined when p or q coincides with the vertex, as that arm has no direction.
    return angleBetween(xyz((*a - *from).v), xyz((*b - *from).v), degrees);
}

std::optional<double> angleByLineAndPlane(const Line3& line, const Plane3& plane, bool degrees)
{
    const auto toNormal = angleBetween(line.direction(), plane.normal(), degrees);
    if (!toNormal) return std::nullopt;
    // The angle to the normal runs from 0 to 180 degrees, so the result lies between 0 and 90
    // whichever way line and normal point: both 60 and 120 give 30.
    return std::fabs(*toNormal - (degrees ? 90 : PI_OVER_TWO));
}

} // namespace mk
