// The entry points of conics in space.

#include "quadrics/handles.h"

using namespace mk;

// Both kinds of conic parameter wrap the same CurveParameter: an edge and t are read alike in the
// plane and in space, as both conics use conicTopology and mapPointOnConic.
MK_HANDLE(Conic3, mk::Conic3)
MK_HANDLE_TEXT(Conic3, mk::Conic3)
MK_HANDLE(ConicParameter2, mk::CurveParameter)
MK_HANDLE_TEXT(ConicParameter2, mk::CurveParameter)
MK_HANDLE(ConicParameter3, mk::CurveParameter)
MK_HANDLE_TEXT(ConicParameter3, mk::CurveParameter)

int MKGetOriginOfConic3(sMKConic3* conic, sMKPoint3* origin)
{
    // This is a point of the conic and not its centre: with x1 = x2 = 0 all terms of the frame
    // equation vanish. In a pair of lines it is the point where they meet.
    return construct(origin, [&] { return std::optional(Point3(in(conic).frame[0])); });
}

int MKGetPlaneOfConic3(sMKConic3* conic, sMKPlane3* plane)
{
    return construct(plane, [&] { return in(conic).getPlane(); });
}

int MKIsPointOnConic3(sMKPoint3* point, sMKConic3* conic)
{
    // The point must lie in the conic's plane, since contains doesn't look at its distance from
    // the plane when the conic is proper.
    return guarded([&] { return in(conic).contains(in(point)); });
}

int MKGetPointFromConicParameter3(sMKConicParameter3* parameter, sMKConic3* conic, sMKPoint3* point)
{
    return getPointAt(parameter, conic, point);
}

// ---- circles and conics through points and lines

int MKGetCircleByThreePoints3(sMKPoint3* p0, sMKPoint3* p1, sMKPoint3* p2, sMKConic3* conic)
{
    return construct(conic, [&] { return circleByThreePoints(in(p0), in(p1), in(p2)); });
}

int MKGetCircleByThreePointsSP3(sMKPoint3* p0, sMKPoint3* p1, sMKPoint3* p2, sMKPlane3* plane, sMKConic3* conic)
{
    // The plane goes in by address because the construction also works without one. It settles the
    // side of the normal, and with it what counts as counter-clockwise when arc lengths are
    // measured.
    return construct(conic, [&] { return circleByThreePoints(in(p0), in(p1), in(p2), &in(plane)); });
}

int MKGetCircleByAxisAndPoint3(sMKLine3* axis, sMKPoint3* point, sMKConic3* conic)
{
    return construct(conic, [&] { return circleByAxisAndPoint(in(axis), in(point)); });
}

int MKGetCircleOnPlaneByCenterAndPoint3(sMKPlane3* plane, sMKPoint3* center, sMKPoint3* point, sMKConic3* conic)
{
    return construct(conic, [&] { return circleOnPlaneByCenterAndPoint(in(plane), in(center), in(point)); });
}

int MKGetCircleOnPlaneByCenterAndRadius3(sMKPlane3* plane, sMKPoint3* center, sMKReal* radius, sMKConic3* conic)
{
    return construct(conic, [&] { return circleOnPlaneByCenterAndRadius(in(plane), in(center), in(radius).value); });
}

int MKGetConicByFiveCoplanarPoints3(sMKPoint3* p0, sMKPoint3* p1, sMKPoint3* p2, sMKPoint3* p3, sMKPoint3* p4,
                                    sMKConic3* conic)
{
    return construct(conic, [&] { return conicByFiveCoplanarPoints({in(p0), in(p1), in(p2), in(p3), in(p4)}); });
}

int MKGetConicByFiveCoplanarPointsSP3(sMKPoint3* p0, sMKPoint3* p1, sMKPoint3* p2, sMKPoint3* p3, sMKPoint3* p4,
                                      sMKPlane3* plane, sMKConic3* conic)
{
    return construct(conic, [&] {
        return conicByFiveCoplanarPoints({in(p0), in(p1), in(p2), in(p3), in(p4)}, &in(plane));
    });
}

int MKGetConicByFiveCoplanarLines3(sMKLine3* l0, sMKLine3* l1, sMKLine3* l2, sMKLine3* l3, sMKLine3* l4,
                                   sMKConic3* conic)
{
    return construct(conic, [&] { return conicByFiveCoplanarLines({in(l0), in(l1), in(l2), in(l3), in(l4)}); });
}

int MKGetConicByFiveCoplanarLinesSP3(sMKLine3* l0, sMKLine3* l1, sMKLine3* l2, sMKLine3* l3, sMKLine3* l4,
                                     sMKPlane3* plane, sMKConic3* conic)
{
    return construct(conic, [&] {
        return conicByFiveCoplanarLines({in(l0), in(l1), in(l2), in(l3), in(l4)}, &in(plane));
    });
}

// ---- intersections and polars

int MKGetPointsByLineAndConic3(sMKLine3* line, sMKConic3* conic, sMKPoint3* first, sMKPoint3* second)
{
    return guarded([&] { return assign(getPointsByLineAndConic(in(line), in(conic)), first, second); });
}

int MKGetPointsByPlaneAndConic3(sMKPlane3* plane, sMKConic3* conic, sMKPoint3* first, sMKPoint3* second)
{
    return guarded([&] { return assign(getPointsByPlaneAndConic(in(plane), in(conic)), first, second); });
}

int MKGetSteadyPointsByLineAndConic3(sMKLine3* line, sMKConic3* conic, sMKPoint3* first, sMKPoint3* second)
{
    // The steady order starts from the order along the line and swaps two points when a place
    // between them isn't inside the conic. If P comes before Q on the line and the place between
    // them is outside, the result is Q, P.
    return guarded([&] { return assign(getPointsByLineAndConic(in(line), in(conic), Order::Steady), first, second); });
}

int MKGetSteadyPointsByPlaneAndConic3(sMKPlane3* plane, sMKConic3* conic, sMKPoint3* first, sMKPoint3* second)
{
    return guarded(
        [&] { return assign(getPointsByPlaneAndConic(in(plane), in(conic), Order::Steady), first, second); });
}

int MKGetPointsByTwoCoplanarCircles3(sMKConic3* c1, sMKConic3* c2, sMKPoint3* first, sMKPoint3* second)
{
    // Exchanging the circles reverses the way between the centres, so with equal normals the first
    // and second point change places.
    return guarded([&] { return assign(getPointsByTwoCoplanarCircles(in(c1), in(c2)), first, second); });
}

int MKGetPolarLineByPointAndConic3(sMKPoint3* point, sMKConic3* conic, sMKLine3* line)
{
    return construct(line, [&] { return polarLineByPointAndConic(in(point), in(conic)); });
}

int MKGetDirectedPolarLineByPointAndConic3(sMKPoint3* point, sMKConic3* conic, int direction, sMKLine3* line)
{
    // A direction of -1 reverses the line, and so also the order of finite points later found
    // along it.
    return construct(line, [&] { return directedPolarLine(in(point), in(conic), direction); });
}

int MKGetPolarPointByLineAndConic3(sMKLine3* line, sMKConic3* conic, sMKPoint3* point)
{
    return construct(point, [&] { return polarPointByLineAndConic(in(line), in(conic)); });
}

// ---- metrics

int MKGetCenterOfConic3(sMKConic3* conic, sMKPoint3* center)
{
    return construct(center, [&] { return getCenterOfConic3(in(conic)); });
}

int MKGetAffineKindOfConic3(sMKConic3* conic)
{
    // A circle has a number of its own, 7, so a caller that looks for ellipses in general must
    // accept 2 and 7. UnknownKind leaves by the same way, as -1.
    return guarded([&] { return int(affineKindOfConic3(in(conic))); });
}

int MKGetRadiusOfCircle3(sMKConic3* conic, sMKReal* radius)
{
    return guarded([&] {
        double& value = out(radius)->value;
        const auto circle = getCircle(in(conic));
        // The value is written only for a circle; otherwise the false result has to tell the
        // caller that there is no radius.
        if (circle) value = circle->radius;
        return circle.has_value();
    });
}

int MKGetLengthOfConic3(sMKConic3* conic, sMKReal* length)
{
    // An endless curve arrives as LARGEST_POSITIVE, which is a value like others, and an undefined
    // length as an empty optional.
    return guarded([&] { return measure(getLengthOfConic(in(conic)), length); });
}

int MKGetAreaOfConic3(sMKConic3* conic, sMKReal* area)
{
    return guarded([&] { return measure(getAreaOfConic(in(conic)), area); });
}

int MKGetLengthOfConicArc3(sMKConic3* conic, sMKConicSubset3* arc, sMKReal* length)
{
    return guarded([&] { return assign(getLengthOfConicArc(in(conic), in(arc)), &out(length)->value); });
}

int MKGetPointOnConicFromPointAndArcLength3(sMKConic3* circle, sMKPoint3* from, sMKReal* arc_length, sMKPoint3* point)
{
    return construct(point,
                     [&] { return getPointOnConicFromPointAndArcLength(in(circle), in(from), in(arc_length).value); });
}

int MKGetThreePointsOnCircleConic3(sMKConic3* circle, sMKPoint3* first, sMKPoint3* second, sMKPoint3* third)
{
    return guarded([&] {
        const Conic3& conic = in(circle);
        // The three outputs are fetched before the calculation and written after it, so a failure
        // on the way leaves none of them filled without the others.
        Point3* const outputs[3] = {out(first), out(second), out(third)};
        const auto data = getCircle(conic);
        // 0 says that the conic is no circle, -1 further down that a point on a circle couldn't be
        // found.
        if (!data) return 0;
        const Point3 start(conic.frame[0]);
        // A third of the circumference: radius 3 gives 2 pi out of 6 pi, a turn of 120 degrees.
        const double third_of_way = TWO_PI * data->radius / 3;
        const auto p1 = getPointOnConicFromPointAndArcLength(conic, start, third_of_way);
        // Both points are counted from the start, so p2 doesn't inherit the rounding of p1.
        const auto p2 = getPointOnConicFromPointAndArcLength(conic, start, 2 * third_of_way);
        if (!p1 || !p2) return -1;
        *outputs[0] = start;
        *outputs[1] = *p1;
        *outputs[2] = *p2;
        return 1;
    });
}
