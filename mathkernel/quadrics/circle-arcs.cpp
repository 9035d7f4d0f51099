// The two edges of a circle form a loop, on which two points leave two ways between them: the arc is the one that holds
// the third point. Those of a line form one, too, and one of its ways leads over infinity.

#include "quadrics/circle-arcs.h"
#include "quadrics/affine.h"
#include "quadrics/handles.h"

namespace mk {

namespace {

// The way from one place to another in the sense in which the edges run.
CurveSubset wayBetween(const CurveParameter& from, const CurveParameter& to)
{
    // The subset is emptied first, since the pieces of the way are then joined to it one by one.
    CurveSubset way(conicTopology());
    way.setTo(false);
    const auto add = [&](int edge, double start, double end) {
        way.edge(edge).combineSegment(start, end, BSPTree1::add);
    };
    // Without wrapping, one segment is enough. Equal places give a segment of length zero, not the
    // whole loop.
    if (from.edge == to.edge && from.t <= to.t) {
        add(from.edge, from.t, to.t);
        return way;
    }
    // Otherwise the way leaves its edge at 1 and enters the next at -1. If it comes back to the
    // same edge, the other edge lies on it as a whole: from 0.5 to -0.5 on edge 0 it takes 0.5 to
    // 1, all of edge 1, then -1 to -0.5. The flip of the lowest bit pairs 0 with 1 and, on a line,
    // 6 with 7.
    add(from.edge, from.t, 1);
    if (from.edge == to.edge) add(from.edge ^ 1, -1, 1);
    add(to.edge, -1, to.t);
    return way;
}

std::optional<CurveParameter> placeOf(const Conic3& conic, const Point3& point)
{
    CurveParameter place;
    if (!conic.getPointParameter(point.x.v, place)) return {};
    return place;
}

// Nothing also for a place at infinity, which a line has, so callers can measure distances with
// the result.
std::optional<Vec3> pointAt(const Conic3& conic, const CurveParameter& place)
{
    Vec4 x;
    if (!conic.getPointOnCurve(place.edge, place.t, x.v)) return {};
    return affine(x);
}

} // namespace

std::optional<CircleArc> circleArcByThreePoints(const Point3& start, const Point3& end, const Point3& through,
                                                const Plane3* plane)
{
    const auto circle = circleByThreePoints(start, end, through, plane);
    if (!circle) return {};
    const auto from = placeOf(*circle, start), to = placeOf(*circle, end), middle = placeOf(*circle, through);
    if (!from || !to || !middle) return {};
    // How far a place lies behind the start, of 4 for the whole loop.
    const auto wayTo = [&](const CurveParameter& place) {
        // Each edge is 2 long. From 0.5 on edge 1 to -0.5 on edge 0 this gives -2 - 1 = -3, and so
        // 1 after the wrap.
        const double way = 2 * (place.edge - from->edge) + place.t - from->t;
        return way < 0 ? way + 4 : way;
    };
    // If the end comes before the third point, the arc is the rest of the loop, stored from `end`
    // to `start`. The subset alone therefore doesn't tell the direction.
    const bool runsForward = wayTo(*middle) < wayTo(*to);
    return CircleArc{*circle, runsForward ? wayBetween(*from, *to) : wayBetween(*to, *from)};
}

std::optional<Point3> getPointOnCircleArc(const PointOnCircleArcRep& place, const Conic3& circle,
                                          const CurveSubset& arc, const Point3& start, const Point3& through,
                                          const Point3& end)
{
    const auto p = affine(start.x), q = affine(through.x), r = affine(end.x);
    // The middle point isn't required yet, because a line needs only its ends.
    if (!p || !r) return {};
    if (circle.shape == SingleLine) return finitePoint(*p + place.value * (*r - *p));
    const auto data = getCircle(circle);
    const auto length = getLengthOfConicArc(circle, arc);
    // About this axis the turn from the start meets the third point before the end, whichever way
    // the edges run. Collinear points give no axis.
    const auto axis = q ? unit(cross(*q - *p, *r - *p)) : std::nullopt;
    if (!data || !length || !axis) return {};
    // Length over radius is the angle of the arc. With radius 2, length 2 pi and value 0.5, the
    // point turns by pi / 2.
    return finitePoint(turned(*p, data->center, *axis, place.value * *length / data->radius));
}

std::optional<PointOnCircleArcRep> getCircleArcParameter(const Conic3& circle, const CurveSubset& arc,
                                                         const Point3& point)
{
    CurveParameter first, last;
    const auto place = placeOf(circle, point);
    // circleByThreePoints builds the frame from its first point, so for its arcs this is the
    // start.
    const auto origin = affine(circle.frame[0]);
    if (!place || !origin || !arc.getEnds(first, last)) return {};
    const auto x = pointAt(circle, *place), a = pointAt(circle, first), b = pointAt(circle, last);
    if (!x || !a || !b) return {};
    // On a tie the first end counts as the start.
    const bool startsAtLast = sign(length(*a - *origin) - length(*b - *origin)) > 0;
    const Vec3 &start = startsAtLast ? *b : *a, &end = startsAtLast ? *a : *b;

    PointOnCircleArcRep result;
    // The ends are settled before measuring: a point a little before the start would otherwise be
    // measured almost once around the circle.
    if (isZero(length(*x - start), Epsilon / 2)) return result;
    result.value = 1;
    if (isZero(length(*x - end), Epsilon / 2)) return result;
    if (circle.shape == SingleLine) {
        const Vec3 way = end - start;
        // The share comes from projection: with ends at 0 and 4, a point at 1 gives 4 / 16 = 0.25.
        // Points outside the segment give values below 0 or above 1.
        result.value = dot(*x - start, way) / dot(way, way);
        return result;
    }
    const auto whole = getLengthOfConicArc(circle, arc);
    // The part runs between the start and the point along the arc's own direction. On a quarter
    // circle, the point opposite the start gives 2.
    const auto part = getLengthOfConicArc(circle, startsAtLast ? wayBetween(*place, last) : wayBetween(first, *place));
    if (!whole || !part) return {};
    result.value = isZero(*whole) ? 0 : *part / *whole;
    return result;
}

std::optional<double> angleOfCircleArc(const Conic3& circle, const CurveSubset& arc)
{
    if (circle.shape == SingleLine) {
        // A part that holds infinity has no angle.
        return arc.getPointPosition({6, -1}) ? std::nullopt : std::optional(0.0);
    }
    const auto measure = measureCircleArc(circle, arc);
    return measure ? std::optional(measure->angle) : std::nullopt;
}

void serialize(std::wostream& out, const PointOnCircleArcRep& place)
{
    serialize(out, place.value);
}

bool parse(TextReader& reader, PointOnCircleArcRep& place)
{
    return reader.number(place.value);
}

} // namespace mk

using namespace mk;

MK_HANDLE(CircleArcParameter3, mk::PointOnCircleArcRep)
MK_HANDLE_TEXT(CircleArcParameter3, mk::PointOnCircleArcRep)

int MKGetCircleArcByThreePoints3(sMKPoint3* start, sMKPoint3* end, sMKPoint3* through, sMKPlane3* plane,
                                 sMKConic3* circle, sMKConicSubset3* arc)
{
    return guarded([&] {
        Conic3* const conic = out(circle);
        CurveSubset* const subset = out(arc);
        const auto result = circleArcByThreePoints(in(start), in(end), in(through), inOrNull(plane));
        // Both outputs are assigned together, and only after success.
        if (!result) return 0;
        *conic = result->circle;
        *subset = result->arc;
        return 1;
    });
}

// The third point stands between the ends here, but last in MKGetCircleArcByThreePoints3. The
// types are the same, so a mix-up compiles.
int MKGetPointFromCircleArcParameter3(sMKCircleArcParameter3* place, sMKConic3* circle, sMKConicSubset3* arc,
                                      sMKPoint3* start, sMKPoint3* through, sMKPoint3* end, sMKPoint3* point)
{
    return construct(
        point, [&] { return getPointOnCircleArc(in(place), in(circle), in(arc), in(start), in(through), in(end)); });
}

int MKGetParameterFromCircleArcPoint3(sMKConic3* circle, sMKConicSubset3* arc, sMKPoint3* point,
                                      sMKCircleArcParameter3* place)
{
    return construct(place, [&] { return getCircleArcParameter(in(circle), in(arc), in(point)); });
}

int MKGetAngleByCircleArc3(sMKConic3* circle, sMKConicSubset3* arc, bool degrees, sMKReal* angle)
{
    return guarded([&] {
        double& value = out(angle)->value;
        const auto radians = angleOfCircleArc(in(circle), in(arc));
        // Without an angle, nothing is assigned and the result is 0.
        if (radians) value = degrees ? RAD_TO_DEG * *radians : *radians;
        return radians.has_value();
    });
}
