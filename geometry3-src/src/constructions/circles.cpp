// Circles about an axis, through three points, on two spheres and in a plane, and the arc through three points.

#include "constructions/orientation.h"
#include "constructions/radius.h"
#include "constructions/sides.h"

using namespace names;

namespace de {

namespace {

// The type is set before the outcome is known, so a circle that can't be built for now still
// counts as DECircle. The argument found is the kernel's answer for out.conic: only when it is
// positive is the plane read from the conic, and a zero or negative answer ends as 0.
int asCircle(DEConic3Info& out, int found)
{
    out.type = DECircle;
    return found > 0 && mk().MKGetPlaneOfConic3(out.conic, out.plane) > 0;
}

// ---------------------------------------------------------------------------------------------- three points

// What the tool remembers for its preview.
struct ThroughPoints : Side {
    // False until a second point was far enough from the first; as long as it is false, showCircle
    // shows the segment.
    bool hasThird = false;
    // Four coordinates just as MKGetPointDoubleCoordinates3 wrote them, with meaning only while
    // hasThird is true.
    double third[4] = {};
};

// Hands buildOnSide two ways to the same circle, one from the points alone and one that is also
// given a plane.
int throughPoints(sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, DEConic3Info& out, ThroughPoints& side, const Run& run)
{
    out.type = DECircle;
    return buildOnSide(
        out, side, run, [=](sMKConic3* conic) { return mk().MKGetCircleByThreePoints3(a, b, c, conic); },
        [=](sMKPlane3* plane, sMKConic3* conic) { return mk().MKGetCircleByThreePointsSP3(a, b, c, plane, conic); });
}

// The circle through two points and the remembered place.
sDEObject* previewCircle(const Picks& picks, const ThroughPoints& tool)
{
    const Point3 third;
    sDEObject* circle = DECreateObject(conic3, picks.input.owner, nullptr);
    DEConic3Info info{};
    if (!circle) return nullptr;
    // The order counts: get_conic3_info fills info, whose conic the kernel then writes, and third
    // needs its coordinates before a circle can go through it. Only a finished circle is handed
    // back by set_conic3_info. When a step fails, the new object is destroyed below, so no
    // half-filled one is left.
    if (DEProcessMessage(circle, get_conic3_info, &info) == 1 &&
        mk().MKSetPointDoubleCoordinates3(tool.third, third) >= 0 &&
        asCircle(info,
                 mk().MKGetCircleByThreePoints3(getMKPoint3(picks[0]), getMKPoint3(picks[1]), third, info.conic)) &&
        DEProcessMessage(circle, set_conic3_info, &info) > 0)
        return circle;
    DEDestroyObject(circle);
    return nullptr;
}

// The relation comes first in made and its segment second. The relation is run once by hand, which
// gives the segment its place, and then destroyed; the segment that is returned no longer follows
// the two points.
sDEObject* previewSegment(const Picks& picks)
{
    sDEObject* const ends[] = {picks.picked(0), picks.picked(1)};
    const std::vector<sDEObject*> made = construct(segment_by_two_points3, picks.input.owner, ends);
    if (made.empty()) return nullptr;
    DEProcessMessage(made[0], operate, nullptr);
    DEDestroyObject(made[0]);
    return made[1];
}

// Remembers where the second point is when that is far enough from the first to be seen.
void rememberThird(const Picks& picks, ThroughPoints& tool)
{
    const Vector3 way;
    double length[3], place[4];
    sMKPoint3* second = getMKPoint3(picks[1]);
    // The distance must be at least 1. A way of (0.6, 0.6, 0.5) has length 0.98 and is passed
    // over, while (0.6, 0.6, 0.6) has 1.04 and is kept. Equal points or a failing call leave the
    // tool as it was.
    if (mk().MKGetVectorByTwoPoints3(getMKPoint3(picks[0]), second, way) <= 0 ||
        mk().MKGetVectorDoubleCoordinates3(way, length) < 0 || std::hypot(length[0], length[1], length[2]) < 1 ||
        mk().MKGetPointDoubleCoordinates3(second, place) < 0)
        return;
    std::copy_n(place, 4, tool.third);
    tool.hasThird = true;
}

// Between two points the circle could be any. First their segment is shown, then, while the second point moves on, the
// circle through the place where it was first.
void showCircle(const Picks& picks)
{
    auto* tool = repOf<ThroughPoints>(picks.prototype, picks.construction.id);
    if (!tool) return;
    // With a single point a new circle begins, so the place kept from an earlier pair must not be
    // used again.
    if (picks.count() == 1) tool->hasThird = false;
    if (picks.count() != 2) return;
    // The hint is made before the place is remembered. In the other order the first circle would
    // be built with third equal to the second point, and two different points fix no circle. So
    // the call that sets hasThird still shows the segment, and the next one shows the circle.
    sDEObject* hint = tool->hasThird ? previewCircle(picks, *tool) : previewSegment(picks);
    if (!tool->hasThird) rememberThird(picks, *tool);
    if (!hint) return;
    setDefined(hint, true);
    pass(picks.input.hints, {&hint, 1});
}

// ---------------------------------------------------------------------------------------------- in a plane

// A point that was dragged off the plane stands for its foot there. It would never come back exactly, and the circle
// with all that was built on it would be gone.
sMKPoint3* inPlaneOf(sMKPlane3* plane, sMKPoint3* point, Point3& foot, Real& way)
{
    // For the plane z = 0 and the point (3, 4, 2) the foot is (3, 4, 0). Without a positive answer
    // the point itself goes on. The result may be the handle of foot, which belongs to the caller
    // and must live as long as the result is used.
    return mk().MKGetDistanceBetweenPointAndPlane3(point, plane, nullptr, foot, way) > 0 ? foot : point;
}

int isInThePlane(const Picks& picks)
{
    // An entry that is still missing in second place passes. The third one is tested only if it is
    // a point, because the tool with a radius shares this check.
    const bool isInIt =
        (!picks[1] || isFoundOn(picks[1], picks[0])) && (!isA<point3>(picks[2]) || isFoundOn(picks[2], picks[0]));
    return isInIt ? 1 : picks.refuse("outside_plane");
}

bool isPlaneFirst(const Picks& picks, int place, sDEObject*)
{
    // Center and radius are taken only after entry 0 is filled, so that isInThePlane has a plane
    // to compare them with.
    return place == 0 || picks.entries[0] >= 0;
}

std::string_view textForPlane(const Picks& picks)
{
    return picks.newest == 0 && isA<subplane3>(picks[0]) ? "circle_in_the_support_plane_of_x" : "";
}

std::string_view textForRadius(const Picks& picks)
{
    return picks.newest == 2 && isA<real>(picks[2]) ? "with_x_value_as_radius" : textForPlane(picks);
}

int describeByPoint(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    const bool isFlatFigure = isA<subplane3>(inputOf(relation, {in_plane, 0}, false));
    return describe(relation, construction, request, isFlatFigure ? "cospbcap3" : "copbcap3");
}

int describeByRadius(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    sDEObject* radius = inputOf(relation, {in_radius, 0}, false);
    // The facet is tested for null before the comparison, which would otherwise read a string
    // through a null pointer. Without a radius this one facet stays unanswered; others are
    // described with the key copbcas3.
    if (!radius && request.facet && request.facet == std::wstring_view(L"desc")) return 0;
    return describe(relation, construction, request, isA<real>(radius) ? "copbcar3" : "copbcas3");
}

// ---------------------------------------------------------------------------------------------- what is known

// Surfaces and curves that have a whole circle in common with a circle as soon as they have three points.
bool sharesCircles(sDEObject* object)
{
    DEConic3Info conic{};
    // Three points fix a plane, and a plane cuts a sphere in one circle at most, so a sphere
    // counts as much as a plane does. Of the conics only those pass whose type is DECircle right
    // now.
    return isA<plane3>(object) || isSphere(object) ||
           (isA<conic3>(object) && DEProcessMessage(object, get_conic3_info, &conic) > 0 && conic.type == DECircle);
}

// A whole conic may be a circle for the moment.
bool sharesArcs(sDEObject* object)
{
    if (!isA<conic3>(object)) return isA<plane3>(object);
    // The type of the moment only decides whether the answer is marked as depending on places; the
    // answer itself comes from isCircle.
    if (!sharesCircles(object)) answerDependsOnPlaces();
    return isCircle(object);
}

// ---------------------------------------------------------------------------------------------- the classes

const Construction circles[] = {
    {.id = circle_by_axis_and_point3,
     .key = "cbaap3",
     .in = {{in_line, hasLine}, {in_point, isA<point3>}},
     .out = {{out_conic, conic3}},
     .compute =
         [](sMKLine3* axis, sMKPoint3* point, DEConic3Info& out) {
             // For the z axis and the point (3, 4, 5) this is the circle about (0, 0, 5) with
             // radius 5. A point on the axis would leave radius 0, hence the check isOffTheLine.
             return asCircle(out, mk().MKGetCircleByAxisAndPoint3(axis, point, out.conic));
         },
     .tool = {.help = {"circle_around_x", "circle_by_x"}, .then = {"around_x", "by_x"}, .check = isOffTheLine},
     .on = {1},
     .belongs = {sameInputs},
     .moves = {0, 1}},

    {.id = circle_by_two_spheres3,
     .key = "cbts3",
     .in = {{in_spheres, isSphere, 2}},
     .out = {{out_conic, conic3}},
     .compute =
         [](const DEQuadric3Info& a, const DEQuadric3Info& b, DEConic3Info& out, Orientation& own) {
             out.type = DECircle;
             // Spheres of radius 5 about (0, 0, 0) and (8, 0, 0) meet in the plane x = 4, in a
             // circle of radius 3. The plane is passed along with the conic, so asCircle isn't
             // needed to find it.
             return a.type == DESphere && b.type == DESphere &&
                    circleOfSpheres(a.quadric, b.quadric, out.conic, out.plane, own);
         },
     .tool = {.help = {"circle_intersection_of_x", "and_of_x"}, .apart = "no_line"},
     .on = {common_objects},
     .belongs = {liesOn<>, about<isA<conic3>, alsoLiesOnInputs>}},

    {.id = circle_on_plane_by_center_and_point3,
     .key = "copbcap3",
     .in = {plane_with_side, {in_center, isA<point3>}, {in_point, isA<point3>}},
     .out = {{out_conic, conic3}},
     .compute =
         [](sMKPlane3* plane, sMKPoint3* center, sMKPoint3* point, DEConic3Info& out, Point3& foot, Point3& end,
            Real& way) {
             // Each point needs a store of its own: with one for both, center and point could end
             // up as the same handle. The distance in way is never read, so sharing that does no
             // harm.
             return asCircle(out,
                             mk().MKGetCircleOnPlaneByCenterAndPoint3(plane, inPlaneOf(plane, center, foot, way),
                                                                      inPlaneOf(plane, point, end, way), out.conic));
         },
     .tool = {.help = {"circle_in_x", "centered_on_x", "by_x"}, .check = isInThePlane, .text = textForPlane},
     .on = {2},
     .belongs = {liesOn<0>, sameInputs},
     .moves = {2, 1},
     .messages = {{get_text_facet, describeByPoint}}},

    {.id = circle_on_plane_by_center_and_radius3,
     .key = "copbcas3",
     .in = {plane_with_side, {in_center, isA<point3>}, {in_radius, isRadius}},
     .out = {{out_conic, conic3}},
     .compute =
         [](sMKPlane3* plane, sMKPoint3* center, sDEObject* radius, DEConic3Info& out, Orientation& own, Real& length,
            Quadric3& sphere, Point3& foot, Real& way) {
             sMKReal* value = radiusOf(radius, length);
             if (!value) return 0;
             // This comes before the choice of a way, and the sphere depends on it: with radius 5
             // and a center 3 above the plane, the section would have radius 4 instead of 5.
             center = inPlaneOf(plane, center, foot, way);
             if (!own.isNatural())
                 return asCircle(out, mk().MKGetCircleOnPlaneByCenterAndRadius3(plane, center, value, out.conic));
             // A section begins where the plane's own frame points to, so that places on the circle turn with the
             // plane.
             return asCircle(out, mk().MKGetSphereByCenterAndRadius3(center, value, sphere) > 0 &&
                                      mk().MKGetConicByQuadricAndPlane3(sphere, plane, out.conic) > 0);
         },
     .tool = {.help = {"circle_in_x"},
              .then = {"", "centered_on_x", "with_x_length_as_radius"},
              .check = isInThePlane,
              .text = textForRadius,
              .fits = isPlaneFirst},
     .belongs = {liesOn<0>, sameInputs},
     .moves = {1},
     .messages = {{get_text_facet, describeByRadius}, {get_objects_on, listEndOfRadius}}},

    {.id = circle_arc_by_three_points3,
     .key = "cabtp3",
     .in = {{in_points, isA<point3>, 3}}, // the start, a point on the way, the end
     .out = {{out_subconic, subconic3}},
     .compute =
         [](std::span<sMKPoint3*> points, DESubconic3Info& out) {
             out.type = DECircleArc;
             out.nPoints = 3;
             // Only a pointer into the span is stored, so out.points is valid no longer than the
             // caller's array.
             out.points = points.data();
             // The kernel takes the two ends first and the point on the way last, unlike the order
             // of the inputs.
             return mk().MKGetCircleArcByThreePoints3(points[0], points[2], points[1], nullptr, out.conic, out.subset);
         },
     .tool = {.help = {"circle_arc_from_x", "through_x", "to_x"}},
     .on = {0, 1, 2},
     .belongs = {about<sharesArcs, allInputsLieOn>},
     .moves = {0, 1, 2}},
};

// Stands outside the table because it is registered with a class that holds a ThroughPoints, used
// by both compute and the preview.
const Construction through_three_points = {.id = circle_by_three_points3,
                                           .key = "cbtp3",
                                           .in = {{in_points, isA<point3>, 3}},
                                           .out = {{out_conic, conic3}},
                                           .compute = throughPoints,
                                           .tool = {.help = {"circle_by_x", "by_x", "and_x"}, .preview = showCircle},
                                           .on = {0, 1, 2},
                                           .belongs = {about<sharesCircles, allInputsLieOn>},
                                           .moves = {0, 1, 2}};

} // namespace

int registerCircleConstructions()
{
    // A single & lets the second registration run even if the first one fails.
    return registerConstructions(circles) & registerConstruction(through_three_points, seenFromASide<ThroughPoints>());
}

} // namespace de
