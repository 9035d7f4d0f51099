// Planes through points and lines, parallel and perpendicular to others, halfway between points, by numbers and by an
// equation, and the planes of flat figures.

#include "constructions/alt-tools.h"
#include "constructions/orientation.h"

using namespace names;

namespace de {

namespace {

using MK = MKFunctionTable;

// The kernel's plane comes first, and only then is it turned so that its normal is cross(b - a, c
// - a). Take a = (0,0,0), b = (1,0,0), c = (0,1,0): the normal handed on is (0,0,1), and with b
// and c swapped it is (0,0,-1). So the order of the three points matters to the side the plane
// faces, though not to where it lies.
int throughPoints(sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, sMKPlane3* plane, Orientation& own)
{
    const auto build = [=] { return mk().MKGetPlaneByThreePoints3(a, b, c, plane); };
    const auto first = placeOf(a), second = placeOf(b), third = placeOf(c);
    // Without three finite places there are no difference vectors to cross, and without natural
    // orientation the plane must stay as the kernel gave it. In both cases the result of `build`
    // stands alone.
    const bool hasFrame = own.isNatural() && first && second && third;
    // `build` runs here as a test that the points span a plane, and is handed on again as the
    // fallback of buildPlane. The places may be dereferenced only because hasFrame is checked
    // before them.
    return build() > 0 && (!hasFrame || buildPlane(a, cross(*second - *first, *third - *first), plane, own, build) > 0);
}

// ---------------------------------------------------------------------------------------------- parallels

int parallelCoincides(const Question& question)
{
    sDEObject *plane = question.input(0), *point = question.input(1);
    // The inputs are checked for null before anything is asked about them, and a missing one gives
    // 0.
    if (!plane || !point || !areBuiltParallel<plane_parallel_to_plane_by_point3, in_plane>(plane, question.object))
        return 0;
    // Two parallel planes with a point in common are one plane, so knowing that the point lies on
    // the other plane is enough. With z = 0 and the point (0,0,2), a plane built parallel to z = 0
    // and known to hold that point can only be z = 2.
    return isKnownOn(point, question.object);
}

// Parallel planes share their line at infinity, so the parallel is the plane through that line and
// the point. For z = 0 and the point (1,2,3) this gives z = 3.
int parallelPlane(sMKPlane3* plane, sMKPoint3* point, sMKPlane3* parallel, Line3& atInfinity)
{
    // The first call fills atInfinity and the second reads it, so they can't change places.
    return mk().MKGetLineAtInfinity3(plane, atInfinity) > 0 &&
           mk().MKGetPlaneByLineAndPoint3(point, atInfinity, parallel) > 0;
}

// ---------------------------------------------------------------------------------------------- perpendiculars

int bisectSegment(const DESubline3Info& segment, sMKPlane3* plane, Point3& start, Point3& end, Point3& middle,
                  Orientation& own)
{
    // The type is tested first, since a ray or a full line lacks the two ends that a middle needs.
    // For a segment from (0,0,0) to (2,0,0) the middle is (1,0,0) and the plane is x = 1.
    return (segment.type == DESegment || segment.type == DEVector) &&
           mk().MKGetEndpointsOfSubline3(segment.line, segment.subset, start, end) > 0 &&
           mk().MKGetMiddleOfTwoPoints3(start, end, middle) > 0 &&
           planeAcrossLine(segment.line, middle, plane, own) > 0;
}

int bisectPoints(sMKPoint3* a, sMKPoint3* b, sMKPlane3* plane, Point3& middle, Line3& line, Orientation& own)
{
    // Unlike a segment, two points bring no line along, so it is built here to give
    // planeAcrossLine its direction. If the points determine no line, the result is 0 even though
    // they have a middle.
    return mk().MKGetMiddleOfTwoPoints3(a, b, middle) > 0 && mk().MKGetLineByTwoPoints3(a, b, line) > 0 &&
           planeAcrossLine(line, middle, plane, own) > 0;
}

// Looks from the first arm to the last, if all points are finite.
int bisectAngle(sMKPoint3* a, sMKPoint3* vertex, sMKPoint3* c, sMKPlane3* plane, Orientation& own)
{
    const auto choose = [=] { return mk().MKGetBisectorPlaneByThreePoints3(a, vertex, c, plane); };
    const auto from = placeOf(a), middle = placeOf(vertex), to = placeOf(c);
    // A point at infinity has no place to subtract, so the kernel's plane is kept without a chosen
    // side.
    if (!from || !middle || !to) return choose();
    const auto first = direction(*from - *middle), last = direction(*to - *middle);
    // The difference of the two directions is a normal of the bisector, however long the arms are.
    // With the vertex at the origin, a = (2,0,0) and c = (0,5,0), the directions are (1,0,0) and
    // (0,1,0), the normal is (-1,1,0) and the plane is y = x. An arm that ends at the vertex has
    // no direction, and the result is 0.
    return first && last && buildPlane(vertex, *last - *first, plane, own, choose) > 0;
}

// ---------------------------------------------------------------------------------------------- numbers

// The kernel would count places on the plane from crossings with the axes, and change to others while the numbers grow.
int startAtFoot(sMKPlane3* plane, Point3& foot, Orientation& own)
{
    double c[4];
    if (mk().MKGetPlaneDoubleCoordinates3(plane, c) < 0) return 0;
    const Vec normal = vec(c);
    // A plane without natural orientation is left as it is, which counts as success. So does one
    // with a zero normal, the plane at infinity, where the division below would be by zero.
    if (!own.isNatural() || isZero(length(normal))) return 1;
    // This is the point of the plane nearest to the origin. For 2z - 6 = 0 the normal is (0,0,2),
    // the factor is 6 / 4, and the foot is (0,0,3).
    const Vec nearest = -c[3] / dot(normal, normal) * normal;
    // The foot must be set before buildPlane starts from it. The fallback returns 0, so a plane
    // that can't be built this way is reported as failed.
    return mk().MKSetPointDoubleCoordinates3(nearest.homogeneous().data(), foot) >= 0 &&
           buildPlane(foot, normal, plane, own, [] { return 0; }) > 0;
}

// ---------------------------------------------------------------------------------------------- the classes

const Construction planes[] = {
    {.id = plane_by_three_points3,
     .key = "plbtp3",
     .in = {{in_points, isA<point3>, 3}},
     .out = {{out_plane, plane3}},
     .compute = throughPoints,
     .tool = {.help = {"plane_by_x", "by_x", "and_by_x"},
              .apart = "one_line",
              .preview = showFirstTwo<line_by_two_points3>},
     .on = {0, 1, 2},
     .belongs = {followsInputs<plane3>},
     .moves = {0, 1, 2},
     .isBent = true,
     .messages = {{orient_naturally, [](sDEObject* relation) { orientNaturally(relation); }}}},

    {.id = plane_bisector_by_three_points3,
     .key = "pbbtp3",
     .in = {{in_points, isA<point3>, 3}},
     .out = {{out_plane, plane3}},
     .compute = bisectAngle,
     .tool = {.help = {"plane_by_x", "by_x", "and_by_x"}},
     .on = {1},
     .belongs = {sameInputs},
     .moves = {0, 1, 2}},

    {.id = plane_by_line_and_point3,
     .key = "plblap3",
     .in = {{in_line, hasLine}, {in_point, isA<point3>}},
     .out = {{out_plane, plane3}},
     .compute = [](sMKLine3* line, sMKPoint3* point,
                   sMKPlane3* plane) { return mk().MKGetPlaneByLineAndPoint3(point, line, plane); },
     .tool = {.help = {"plane_by_x", "plane_by_x"}, .then = {"and_by_x", "and_by_x"}, .check = isOffTheLine},
     .on = {1, 0},
     .belongs = {followsInputs<plane3>}},

    {.id = plane_by_two_coplanar_lines3,
     .key = "plbtcl3",
     .in = {{in_lines, hasLine, 2}},
     .out = {{out_plane, plane3}},
     .compute = &MK::MKGetPlaneByTwoCoplanarLines3,
     .tool = {.help = {"plane_containing_x", "and_x"}, .apart = "no_plane"},
     .on = {0, 1},
     .belongs = {followsInputs<plane3>}},

    {.id = plane_by_four_numbers3,
     .key = "pbfn3",
     .in = {{in_coords, isFinite, 4}},
     .out = {{out_plane, plane3}},
     .compute =
         [](sMKReal* a, sMKReal* b, sMKReal* c, sMKReal* d, sMKPlane3* plane, Point3& foot, Orientation& own) {
             // Multiples of the same numbers share a foot: (0,0,1,-3) and (0,0,2,-6) both lead to
             // (0,0,3). With all signs changed the foot stays, but the normal points the other
             // way.
             return mk().MKSetPlaneCoordinates3(a, b, c, d, plane) >= 0 && startAtFoot(plane, foot, own) > 0;
         },
     .tool = {.help = {"plane_with_first_coord_x", "with_second_coord_y", "with_third_coord_z", "with_fourth_coord_w"},
              .repeats = true}},

    {.id = plane_by_equation3,
     .key = "pbeq3",
     .in = {{in_expression, isA<expression>}},
     .out = {{out_plane, plane3}},
     .compute =
         [](sMKExpression* equation, sMKPlane3* plane, Point3& foot, Orientation& own) {
             return mk().MKGetPlaneByExpression3(equation, plane) > 0 && startAtFoot(plane, foot, own) > 0;
         },
     .tool = {.help = {"plane_by_x"}, .apart = "plane_equation", .events = 0},
     .belongs = {sameInputs},
     .implicit = true},

    {.id = plane_of_subplane3,
     .key = "posp3",
     .in = {{in_subplane, isA<subplane3>}},
     .out = {{out_plane, plane3}},
     .compute = [](sMKPlane3* part, sMKPlane3* plane) { return mk().MKCopyPlane3(part, plane) >= 0; },
     .on = {0},
     .belongs = {sameInputs, followsInputs<plane3>},
     .implicit = true},

    {.id = plane_parallel_to_plane_by_point3,
     .key = "plptplbp3",
     .in = {plane_with_side, {in_point, isA<point3>}},
     .out = {{out_plane, plane3}},
     .compute = parallelPlane,
     .tool = {.help = {"plane_parallel_to_x", "plane_parallel_by_x"}, .then = {"to_x", "by_x"}},
     .on = {1},
     .belongs = {about<isA<plane3>, parallelCoincides>},
     .moves = {1}},

    {.id = plane_perpendicular_bisector_of_segment3,
     .key = "ppbos",
     .in = {{in_segment, isSegment}},
     .out = {{out_plane, plane3}},
     .compute = bisectSegment,
     .tool = {.help = {"bisector_of_x"}}},

    {.id = plane_perpendicular_bisector_of_two_points3,
     .key = "ppbotp",
     .in = {{in_points, isA<point3>, 2}},
     .out = {{out_plane, plane3}},
     .compute = bisectPoints,
     .tool = {.help = {"bisector_of_x", "and_of_x"}}},
};

const Construction perpendicular_to_line = {
    .id = plane_perpendicular_to_line_by_point3,
    .key = "plptlbp3",
    .in = {{in_line, hasLine}, {in_point, isA<point3>}},
    .out = {{out_plane, plane3}},
    .compute = planeAcrossLine,
    .tool = {.help = {"plane_perpendicular_to_x", "plane_perpendicular_by_x"}, .then = {"to_x", "by_x"}},
    .on = {1},
    .moves = {1}};

} // namespace

int registerPlaneConstructions()
{
    // The single & makes both registrations run even if one returns 0, which && would not do.
    return registerConstructions(planes) &
           registerConstruction(perpendicular_to_line, altTool<ToolFlag, tool_disabled_if_ctrl, holdsAlt>());
}

} // namespace de
