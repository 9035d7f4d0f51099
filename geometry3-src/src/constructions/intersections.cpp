// Where lines, planes, curves and surfaces meet in up to two points. All do it in the same steps:
//
// 1. The kernel finds the points, in an order of its own that documents rely on. On a line, newer relations have them
//    in a steadier one, so that neither leaps while the other runs through infinity.
// 2. Points outside a segment, polygon, arc, cone or cylinder are left out. The others keep their places.
// 3. Points that the figure has already are left out. When this takes the first of two, the second becomes the first,
//    so that the one new point is always the first. Whatever was built on a point stays when another one is redefined
//    to lie there: that is one of the relation's `later_points`, and takes nothing.

#include "constructions/orientation.h"
#include "objects/value-object.h"
#include "places/subsets.h"

using namespace names;

namespace de {

namespace {

// The two outputs while they are computed. Each step answers false when nothing is left to do.
struct Meeting {
    sMKPoint3* points[2] = {};
    bool* defined = nullptr;
    const Run* run = nullptr;
    sMKPoint3* spare = nullptr;
    mutable bool touches = false;

    bool found(int count) const
    {
        touches = count == 1;
        for (int i = 0; i < 2; ++i) defined[i] = i < count;
        return count > 0;
    }
    // `isThere(point)` answers as the kernel does.
    template <class IsThere> bool keep(IsThere isThere) const
    {
        for (int i = 0; i < 2; ++i) {
            const int answer = defined[i] ? isThere(points[i]) : 0;
            if (answer < 0) return false;
            defined[i] = answer > 0;
        }
        return true;
    }
    template <class Part, class Parameter> bool keepInside(const Part& part, const Parameter& parameter) const
    {
        return !part.subset || keep([&](sMKPoint3* point) { return isInside(point, part, parameter); });
    }

    bool leaveOutKnown() const
    {
        double places[2][4] = {};
        const auto inputs = run->construction.inputPlaces();
        for (int i = 0; i < 2; ++i)
            if (defined[i] && mk().MKGetPointDoubleCoordinates3(points[i], places[i]) < 0) return false;
        return undefineKnownIntersectionPoints(inputOf(run->relation, inputs[0]), inputOf(run->relation, inputs[1]), 4,
                                               2, places[0], defined, run->relation) >= 0;
    }
    // After the first was left out.
    bool moveUp() const
    {
        std::swap(defined[0], defined[1]);
        return mk().MKCopyPoint3(points[0], spare) >= 0 && mk().MKCopyPoint3(points[1], points[0]) >= 0 &&
               mk().MKCopyPoint3(spare, points[1]) >= 0;
    }
    // Where things only touch, both points are there: whatever was built on the second would vanish for a moment.
    bool finish() const
    {
        const bool hadFirst = defined[0];
        if (!leaveOutKnown() || (hadFirst && !defined[0] && defined[1] && !moveUp())) return false;
        if (touches && defined[0]) defined[1] = mk().MKCopyPoint3(points[0], points[1]) >= 0;
        return true;
    }
};

} // namespace

template <> struct arguments::Argument<const Meeting&> {
    using Kept = Point3;
    Meeting meeting;
    bool take(Run& run, Kept& spare)
    {
        for (sMKPoint3*& point : meeting.points)
            if (sDEObject* output = run.take().object; !output || !(point = handleOf<sMKPoint3>(output, true)))
                return false;
        meeting.defined = run.defined.output;
        meeting.run = &run;
        meeting.spare = spare;
        return true;
    }
    const Meeting& get() { return meeting; }
    bool give(bool) { return true; }
};

namespace {

// ---------------------------------------------------------------------------------------------- with conics

int meetLineAndConic(const DESubline3Info& line, const DESubconic3Info& conic, const Meeting& meeting,
                     LineParameter3& onLine, ConicParameter3& onConic, Orientation& own)
{
    auto [first, second] = meeting.points;
    int count = 0;
    if (isPointLike(line)) {
        sMKPoint3* point = pointOfSubline(inputOf(meeting.run->relation, {in_line, 0}), line);
        count = point && mk().MKIsPointOnConic3(point, conic.conic) > 0 && mk().MKCopyPoint3(point, first) >= 0;
    } else {
        const auto find = own.isNatural() ? mk().MKGetSteadyPointsByLineAndConic3 : mk().MKGetPointsByLineAndConic3;
        count = find(line.line, conic.conic, first, second);
    }
    return meeting.found(count) && meeting.keepInside(line, onLine) && meeting.keepInside(conic, onConic) &&
           meeting.finish();
}

int meetPlaneAndConic(const DESubplane3Info& plane, const DESubconic3Info& conic, const Meeting& meeting,
                      PlaneParameter3& onPlane, ConicParameter3& onConic, Orientation& own)
{
    auto [first, second] = meeting.points;
    const auto find = own.isNatural() ? mk().MKGetSteadyPointsByPlaneAndConic3 : mk().MKGetPointsByPlaneAndConic3;
    return meeting.found(find(plane.plane, conic.conic, first, second)) && meeting.keepInside(plane, onPlane) &&
           meeting.keepInside(conic, onConic) && meeting.finish();
}

int meetCircleAndSphere(const DESubconic3Info& circle, const DEQuadric3Info& sphere, const Meeting& meeting,
                        ConicParameter3& onCircle, Plane3& plane, Conic3& section)
{
    auto [first, second] = meeting.points;
    return isRound(circle) && sphere.type == DESphere && mk().MKGetPlaneOfConic3(circle.conic, plane) > 0 &&
           mk().MKGetConicByQuadricAndPlane3(sphere.quadric, plane, section) > 0 &&
           meeting.found(mk().MKGetPointsByTwoCoplanarCircles3(circle.conic, section, first, second)) &&
           meeting.keepInside(circle, onCircle) && meeting.finish();
}

int findCommonPoints(sMKConic3* a, sMKConic3* b, const Meeting& meeting, sMKPlane3* planeOfA, sMKPlane3* planeOfB)
{
    auto [first, second] = meeting.points;
    if (mk().MKGetPlaneOfConic3(a, planeOfA) != 1 || mk().MKGetPlaneOfConic3(b, planeOfB) != 1) return 0;
    const int isSamePlane = mk().MKArePlanesEqual3(planeOfA, planeOfB);
    if (isSamePlane < 0) return 0;
    if (isSamePlane) return meeting.found(mk().MKGetPointsByTwoCoplanarCircles3(a, b, first, second));
    return meeting.found(mk().MKGetPointsByPlaneAndConic3(planeOfA, b, first, second)) &&
           meeting.keep([a](sMKPoint3* point) { return mk().MKIsPointOnConic3(point, a); });
}

int meetTwoCircles(const DESubconic3Info& a, const DESubconic3Info& b, const Meeting& meeting,
                   ConicParameter3& onCircle, Plane3& planeOfA, Plane3& planeOfB)
{
    return isRound(a) && isRound(b) && findCommonPoints(a.conic, b.conic, meeting, planeOfA, planeOfB) &&
           meeting.keepInside(a, onCircle) && meeting.keepInside(b, onCircle) && meeting.finish();
}

int meetTwoCoplanarCircles(const DESubconic3Info& a, const DESubconic3Info& b, const Meeting& meeting)
{
    auto [first, second] = meeting.points;
    return isRound(a) && isRound(b) &&
           meeting.found(mk().MKGetPointsByTwoCoplanarCircles3(a.conic, b.conic, first, second)) && meeting.finish();
}

// ---------------------------------------------------------------------------------------------- with quadrics

int meetLineAndQuadric(const DESubline3Info& line, const DEQuadric3Info& quadric, const Meeting& meeting,
                       LineParameter3& onLine, Point3& start, Point3& end, Orientation& own)
{
    auto [first, second] = meeting.points;
    const auto find = own.isNatural() ? mk().MKGetSteadyPointsByLineAndQuadric3 : mk().MKGetPointsByLineAndQuadric3;
    return !isPointLike(line) && meeting.found(find(line.line, quadric.quadric, first, second)) &&
           meeting.keepInside(line, onLine) &&
           meeting.keep([&](sMKPoint3* point) { return isInside(point, quadric, start, end); }) && meeting.finish();
}

// Planes and spheres: two of them have a line or a circle in common, which the third meets.
int meetThreeSurfaces(std::span<sDEObject*> surfaces, const Meeting& meeting, Line3& line, Plane3& plane,
                      Conic3& circle, Conic3& section, Orientation& own)
{
    auto [first, second] = meeting.points;
    sMKPlane3* planes[3];
    sMKQuadric3* spheres[3];
    int planeCount = 0, sphereCount = 0;
    for (sDEObject* surface : surfaces) {
        DEQuadric3Info sphere{};
        if (sMKPlane3* handle = getMKPlane3(surface))
            planes[planeCount++] = handle;
        else if (isSphere(surface) && DEProcessMessage(surface, get_quadric3_info, &sphere) == 1)
            spheres[sphereCount++] = sphere.quadric;
        else
            return 0;
    }
    switch (sphereCount) {
    case 0: return meeting.found(mk().MKGetPointByThreePlanes3(planes[0], planes[1], planes[2], first));
    case 1:
        return mk().MKGetLineByTwoPlanes3(planes[0], planes[1], line) == 1 &&
               meeting.found(mk().MKGetPointsByLineAndQuadric3(line, spheres[0], first, second));
    case 2:
        return circleOfSpheres(spheres[0], spheres[1], circle, plane, own) &&
               meeting.found(mk().MKGetPointsByPlaneAndConic3(planes[0], circle, first, second));
    default:
        return circleOfSpheres(spheres[0], spheres[1], circle, plane, own) &&
               mk().MKGetConicByQuadricAndPlane3(spheres[2], plane, section) > 0 &&
               meeting.found(mk().MKGetPointsByTwoCoplanarCircles3(circle, section, first, second));
    }
}

// ---------------------------------------------------------------------------------------------- the tools

// Points that the figure has already in the place of the new ones.
void showKnown(const Picks& picks, std::span<sDEObject* const>)
{
    std::vector<sDEObject*> common;
    if (!picks.input.existing || getCommonObjects(picks.picked(0), picks.picked(1), common) < 0) return;
    for (sDEObject* object : common)
        if (isA<point3>(object) && isDefined(object)) pass(picks.input.existing, {&object, 1});
}

// An arc meets its own circle, and a circle its plane, everywhere. A line that crosses both there is what is meant.
int liesNeitherOnTheOther(const Picks& picks)
{
    if (!picks[0] || !picks[1]) return 1;
    const bool coincide = isKnownOn(picks[1], picks[0]) > 0 || isKnownOn(picks[0], picks[1]) > 0;
    return coincide ? picks.refuse("no_point") : 1;
}

Tool pickTwo()
{
    return {.help = {"intersection_of_x", "intersection_of_x"},
            .then = {"with_x", "with_x"},
            .check = liesNeitherOnTheOther,
            .apart = "no_point",
            .created = showKnown};
}

// ---------------------------------------------------------------------------------------------- equal points

int indexOf(sDEObject* output, sDEObject* relation)
{
    for (int i : {0, 1})
        if (inputOf(relation, {out_points, i}, false) == output) return i;
    return -1;
}

// Another relation of the class that controls the object; null without one.
sDEObject* otherRelation(const Construction& construction, sDEObject* object)
{
    sDEObject* relation = isA<point3>(object) ? DEGetControllingRelation(object) : nullptr;
    return isA(relation, construction.id) ? relation : nullptr;
}

// The relation's point that lies nearest to another one; null when there are no places to compare.
sDEObject* nearestOutput(sDEObject* relation, sDEObject* point)
{
    const auto where = [](sDEObject* object) {
        sMKPoint3* handle = getMKPoint3(object);
        return handle ? placeOf(handle) : std::nullopt;
    };
    sDEObject *first = inputOf(relation, {out_points, 0}), *second = inputOf(relation, {out_points, 1});
    const auto from = where(point), a = where(first), b = where(second);
    if (!from) return nullptr;
    return b && (!a || length(*b - *from) < length(*a - *from)) ? second : first;
}

// Relations with the same inputs have the same points. Those of older documents may have them in another order.
int isSamePoint(sDEObject* relation, const Construction& construction, const DEOutputBelongsTo& question)
{
    if (!question.output || !question.object) return -1;
    sDEObject* other = otherRelation(construction, question.object);
    if (!other) return 0;
    for (const Place& place : construction.inputPlaces()) {
        sDEObject* input = inputOf(relation, place);
        if (!input) return -1;
        if (input != inputOf(other, place)) return 0;
    }
    const auto isNatural = [&](sDEObject* of) {
        const Orientation* own = orientationOf(of, construction);
        return own && own->isNatural();
    };
    if (isNatural(relation) != isNatural(other)) {
        answerDependsOnPlaces();
        if (sDEObject* nearest = nearestOutput(other, question.output)) return nearest == question.object;
    }
    const int index = indexOf(question.output, relation);
    return index >= 0 && index == indexOf(question.object, other);
}

// When the circles were picked the other way round, the order of the points depends on how each circle is turned, and
// their places decide. Points without a place are taken to come in the opposite order, unless only one of them is new.
int isSamePointOfCircles(sDEObject* relation, const Construction& construction, const DEOutputBelongsTo& question)
{
    if (!question.output || !question.object) return -1;
    sDEObject* other = otherRelation(construction, question.object);
    if (!other) return 0;
    const auto circle = [](sDEObject* of, int i) { return inputOf(of, {in_circles, i}); };
    if (!circle(relation, 0) || !circle(relation, 1)) return -1;
    int offset = 0;
    while (circle(relation, 0) != circle(other, offset) || circle(relation, 1) != circle(other, 1 - offset))
        if (++offset == 2) return 0;
    const int index = indexOf(question.output, relation);
    if (index < 0) return 0;
    if (offset) {
        answerDependsOnPlaces();
        if (sDEObject* nearest = nearestOutput(other, question.output)) return nearest == question.object;
    }
    sDEObject* theirs = inputOf(other, {out_points, (index + offset) % 2}, false);
    if (theirs == question.object) return 1;
    return (!theirs || !isDefined(theirs)) && indexOf(question.object, other) == 0;
}

int isSamePointOfSurfaces(sDEObject* relation, const Construction& construction, const DEOutputBelongsTo& question)
{
    if (!question.output || !question.object) return -1;
    if (!otherRelation(construction, question.object)) return 0;
    const int same = sameInputsInAnyOrder({construction, relation, question.object});
    if (same <= 0) return same;
    sMKPoint3 *own = getMKPoint3(question.output), *theirs = getMKPoint3(question.object);
    return own && theirs && mk().MKArePointsEqual3(own, theirs) == 1;
}

// ---------------------------------------------------------------------------------------------- the classes

// Two inputs, mostly, and whatever computes their common points.
Construction meeting(int id, std::string_view key, std::vector<Role> in, Compute compute, auto isSame, Tool tool)
{
    return {.id = id,
            .key = key,
            .in = std::move(in),
            .out = {{out_points, point3, 2}},
            .compute = compute,
            .tool = std::move(tool),
            .belongs = {liesOn<>},
            .description = "pbxx3",
            .remembered = later_points,
            .messages = {{does_output_belong_to, isSame}}};
}

// Only places that the pointer shows become such points.
Construction meetingOfSurfaces()
{
    Construction row = meeting(points_by_three_surfaces3, "", {{in_surfaces, nullptr, 3}}, meetThreeSurfaces,
                               isSamePointOfSurfaces, {});
    row.description = "pbxxx3";
    row.messages.push_back({query_constructor_accepted_events, static_cast<int>(Tool::picking)});
    return row;
}

const Construction intersections[] = {
    meeting(points_by_line_and_conic3, "pblq3", {{in_line, hasLine}, {in_conic, hasConic}}, meetLineAndConic,
            isSamePoint, pickTwo()),
    meeting(points_by_line_and_quadric3, "pblq3", {{in_line, hasLine}, {in_quadric, isA<quadric3>}}, meetLineAndQuadric,
            isSamePoint, pickTwo()),
    meeting(points_by_plane_and_conic3, "pbpc3", {{in_plane, hasPlane}, {in_conic, hasConic}}, meetPlaneAndConic,
            isSamePoint, pickTwo()),
    meeting(points_by_circle_and_sphere3, "pbcaq3", {{in_circle, isCircle}, {in_sphere, isSphere}}, meetCircleAndSphere,
            isSamePoint, pickTwo()),
    meeting(points_by_two_circles3, "pbtc3", {{in_circles, isCircle, 2}}, meetTwoCircles, isSamePointOfCircles,
            pickTwo()),
    meeting(points_by_two_coplanar_circles3, "pbtcc3", {{in_circles, isWholeCircle, 2}}, meetTwoCoplanarCircles,
            isSamePointOfCircles, pickTwo()),
    meetingOfSurfaces(),
};

} // namespace

DE_CONSTRUCTIONS(Intersection, intersections)

} // namespace de
