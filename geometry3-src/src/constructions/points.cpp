// Points where lines and planes meet, in the middle of others, and by coordinates. A meeting point that lies outside a
// segment or polygon is undefined.

#include "frame/construction.h"
#include "places/subsets.h"

using namespace names;

namespace de {

namespace {

using MK = MKFunctionTable;

// The kernel intersects the unbounded line and plane, and isInside then tests the point against
// the real borders. A segment from (0,0,0) to (0,0,1) and the plane z = 2 meet at (0,0,2) as line
// and plane, but the point is past the end, so the result is 0.
int meetLineAndPlane(const DESubline3Info& line, const DESubplane3Info& plane, sMKPoint3* point, LineParameter3& onLine,
                     PlaneParameter3& onPlane)
{
    return mk().MKGetPointByLineAndPlane3(plane.plane, line.line, point) > 0 && isInside(point, line, onLine) > 0 &&
           isInside(point, plane, onPlane) > 0;
}

int meetThreePlanes(const DESubplane3Info& a, const DESubplane3Info& b, const DESubplane3Info& c, sMKPoint3* point,
                    PlaneParameter3& onPlane)
{
    // The point has to be computed before the border checks read it. One working value, onPlane,
    // serves the three checks in turn, so don't take it for a record of one certain plane.
    return mk().MKGetPointByThreePlanes3(a.plane, b.plane, c.plane, point) > 0 && isInside(point, a, onPlane) > 0 &&
           isInside(point, b, onPlane) > 0 && isInside(point, c, onPlane) > 0;
}

// ---------------------------------------------------------------------------------------------- two lines

// Two lines that coincide may still have a point in common by their construction, such as the end of both.
int copyKnownPoint(sDEObject* a, sDEObject* b, sMKPoint3* point)
{
    sMKPoint3* known = getMKPoint3(firstCommonObject(a, b));
    return known && mk().MKCopyPoint3(known, point) >= 0;
}

// One of the lines, or both, may be reduced to a point.
int findMeetingPoint(const DESubline3Info& a, const DESubline3Info& b, sMKPoint3* point, sDEObject* first,
                     sDEObject* second)
{
    sMKPoint3* firstPoint = isPointLike(a) ? pointOfSubline(first, a) : nullptr;
    sMKPoint3* secondPoint = isPointLike(b) ? pointOfSubline(second, b) : nullptr;
    // A line that is reduced to a point but can't deliver it must stop here. Further down, a null
    // pointer means a line of full extent, and the wrong case would be taken.
    if ((isPointLike(a) && !firstPoint) || (isPointLike(b) && !secondPoint)) return 0;
    if (!firstPoint && !secondPoint) {
        const int found = mk().MKGetPointByTwoCoplanarLines3(a.line, b.line, point);
        // Only an exact 0 leads to the search for a shared point. A negative result is returned
        // unchanged, and meetTwoLines rejects it as well.
        return found ? found : copyKnownPoint(first, second, point);
    }
    // Two points must be equal, and a single one must lie on the other line. That line is taken as
    // unbounded: the point (3,0,0) passes against a segment from (0,0,0) to (1,0,0), and is turned
    // down only by isInside in meetTwoLines.
    const int meet = firstPoint && secondPoint ? mk().MKArePointsEqual3(firstPoint, secondPoint)
                     : firstPoint              ? mk().MKIsPointOnLine3(firstPoint, b.line)
                                               : mk().MKIsPointOnLine3(secondPoint, a.line);
    // If both lines are points, they are equal by now, so copying the first will do.
    return meet > 0 && mk().MKCopyPoint3(firstPoint ? firstPoint : secondPoint, point) >= 0;
}

int meetTwoLines(const DESubline3Info& a, const DESubline3Info& b, sMKPoint3* point, LineParameter3& onLine,
                 const Run& run)
{
    // The inputs are fetched in the order of a and b, since findMeetingPoint pairs each object
    // with its line. It also fills the point that both isInside calls read.
    return findMeetingPoint(a, b, point, inputOf(run.relation, {in_lines, 0}), inputOf(run.relation, {in_lines, 1})) >
               0 &&
           isInside(point, a, onLine) > 0 && isInside(point, b, onLine) > 0;
}

// ---------------------------------------------------------------------------------------------- middles

int findMiddle(const DESubline3Info& part, sMKPoint3* middle, const Run& run)
{
    // The centre of a segment's points is its middle: (0,0,0) and (4,2,0) give (2,1,0).
    if (part.type == DESegment || part.type == DEVector)
        return mk().MKGetIsobarycenterOfSubline3(part.line, part.subset, middle);
    // A segment shrunk to a point is its own middle, which is copied below. Whatever else has no
    // two ends gives 0.
    if (!isPointLike(part)) return 0;
    sMKPoint3* point = pointOfSubline(inputOf(run.relation, {in_subline, 0}), part);
    return point && mk().MKCopyPoint3(point, middle) >= 0;
}

// ---------------------------------------------------------------------------------------------- the classes

// Three planes that meet in more than a point, since one lies in another, can't be picked.
int areDifferentPlanes(const Picks& picks)
{
    // Each pair is compared once: for three picks these are 1 with 0, 2 with 0, and 2 with 1.
    // Belonging is asked both ways, because a polygon can lie in a plane that doesn't lie in the
    // polygon. A single pick has no partner and is accepted.
    for (int i = 0; i < picks.count(); ++i)
        for (int j = 0; j < i; ++j)
            if (DEProcessMessage(picks[i], does_belong_to, picks[j]) ||
                DEProcessMessage(picks[j], does_belong_to, picks[i]) ||
                mk().MKArePlanesEqual3(getMKPlane3(picks[i]), getMKPlane3(picks[j])))
                return 0;
    return 1;
}

int isOnAllPlanes(const Question& question)
{
    const int onFirst = isOnBoth(question, 0, 1);
    // Being on planes 0 and 1 and on planes 1 and 2 covers all three. A negative answer from
    // either question becomes 0 here, so callers see only 0 or 1.
    return onFirst > 0 ? isOnBoth(question, 1, 2) > 0 : 0;
}

// The compute functions take the inputs in the order of `.in`, then the output, then their working
// values. For the first entry that is line, plane, point, onLine, onPlane, so a change in one
// place needs the same change in the other.
const Construction points[] = {
    {.id = point_by_line_and_plane3,
     .key = "pblp3",
     .in = {{in_line, hasLine}, {in_plane, hasPlane}},
     .out = {{out_point, point3}},
     .compute = meetLineAndPlane,
     .tool = {.help = {"intersection_of_x", "intersection_of_x"}, .then = {"with_x", "with_x"}, .apart = "no_point"},
     .belongs = {liesOn<>, about<isA<point3>, commonObject<0, 1>>, sameInputs},
     .description = "pbxx3"},

    {.id = point_by_three_planes3,
     .key = "pbtp3",
     .in = {{in_planes, hasPlane, 3}},
     .out = {{out_point, point3}},
     .compute = meetThreePlanes,
     .tool = {.help = {"intersection_of_x", "with_x", "and_x"}, .check = areDifferentPlanes, .apart = "no_point"},
     .belongs = {liesOn<>, sameInputsInAnyOrder, isOnAllPlanes},
     .description = "pbxxx3"},

    {.id = point_by_three_numbers3,
     .key = "pbtn3",
     .in = {{in_coords, isFinite, 3}},
     .out = {{out_point, point3}},
     .compute = [](sMKReal* x, sMKReal* y, sMKReal* z,
                   sMKPoint3* point) { return mk().MKSetPointAffineCoordinates3(x, y, z, point) >= 0; },
     .tool = {.help = {"point_with_first_coord_x", "second_coord_x", "third_coord_x"}, .repeats = true}},

    {.id = point_by_two_coplanar_lines3,
     .key = "pbtcl3",
     .in = {{in_lines, hasLine, 2}},
     .out = {{out_point, point3}},
     .compute = meetTwoLines,
     .tool = {.help = {"intersection_of_x", "with_x"}, .apart = "no_point"},
     .belongs = {liesOn<>, about<isA<point3>, commonObject<0, 1>>, sameInputsInAnyOrder},
     .description = "pbxx3"},

    {.id = point_middle_of_segment3,
     .key = "pmos3",
     .in = {{in_subline, isSegment}},
     .out = {{out_point, point3}},
     .compute = findMiddle,
     .tool = {.help = {"middle_of_x"}},
     .belongs = {liesOn<>, sameInputs}},

    {.id = point_middle_of_two_points3,
     .key = "pmotp3",
     .in = {{in_points, isA<point3>, 2}},
     .out = {{out_point, point3}},
     .compute = &MK::MKGetMiddleOfTwoPoints3,
     .tool = {.help = {"midpoint_of_x", "and_x"}},
     .belongs = {sameInputsInAnyOrder}},
};

} // namespace

DE_CONSTRUCTIONS(Point, points)

} // namespace de
