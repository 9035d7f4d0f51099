// Polyhedra made from others: copies of any size, placed on three points, and what a plane leaves of a solid.

#include "constructions/drags.h"

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- copies

struct Copy {
    bool isMirrored = false; // it then stands on the other side of the three points
    Transfo3 placement;      // for computations
    Point3 corners[3];
};

// The first three corners of the solid's first face go to the points. As far as the points form another triangle, the
// first two hold.
int copySolid(Copy& copy, sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, const DEPolynet3Info& source, DEPolynet3Info& out)
{
    sMKPoint3 *from[] = {copy.corners[0], copy.corners[1], copy.corners[2]}, *to[] = {a, b, c};
    for (int i = 0; i < 3; ++i)
        if (mk().MKGetNetVertex3(source.handle, 0, i, from[i]) <= 0) return 0;
    if (copy.isMirrored) std::swap(from[0], from[1]);
    // Tools and stored documents rely on this type, but a solid with hollows can't be cut like a convex one.
    out.type = source.type == DEConcavePolynet ? DEConcavePolynet : DEConvexPolynet;
    return mk().MKGetSimilitudeByTwoTriangles3(from, to, copy.placement) > 0 &&
           mk().MKGetNetImage3(copy.placement, source.handle, out.handle) > 0;
}

// With the first two points exchanged, the mirrored copy stands where the other one does.
int isSameCopy(const Question& question)
{
    sDEObject* other = DEGetControllingRelation(question.object);
    if (!isA<polynet_copy_by_three_points3>(other)) return 0;
    const auto* own = repOf<Copy>(question.relation, question.construction.id);
    const auto* theirs = repOf<Copy>(other, question.construction.id);
    if (!own || !theirs) return -1;
    const bool isExchanged = own->isMirrored != theirs->isMirrored;
    for (int i = 0; i < 3; ++i) {
        sDEObject *point = question.input(i), *match = inputOf(other, {in_points, isExchanged && i < 2 ? 1 - i : i});
        if (!point || !match) return -1;
        if (point != match) return 0;
    }
    return question.input(3) == inputOf(other, {in_polynet, 0});
}

// The tool holds the solid that it copies.
int takePointsOfCopy(sDEObject* prototype, const Construction& construction, DEProcessConstructorInput& input)
{
    input.help = 0;
    if (!isA<polynet3>(inputOf(prototype, {in_polynet, 0}))) return DEEntryRefused;
    return takePicks(prototype, construction, input);
}

void completeCopy(const Picks& picks, std::span<sDEObject* const> objects)
{
    sDEObject* source = DEGetAttributeElement(picks.prototype, in_polynet, 0);
    int isMirrored = picks.holds(DE_MODIFIER_SHIFT);
    DESetAttribute(objects[0], in_polynet, 1, &source);
    DEProcessMessage(objects[0], set_polynet_copy_orientation, &isMirrored);
}

// ---------------------------------------------------------------------------------------------- cuts

// The part on the side of a point stays. Where the plane has passed the whole solid, that is an empty one, whose volume
// is 0.
int cut(const DEPolynet3Info& solid, sMKPlane3* plane, sMKPoint3* point, DEPolynet3Info& out)
{
    out.type = DEConvexPolynet;
    if (!isConvexSolid(solid) || mk().MKCopyNet3(solid.handle, out.handle) < 0) return 0;
    const int status = mk().MKIntersectNetWithHalfSpace3(out.handle, plane, point);
    return status > 0 || (status == 0 && mk().MKGetNetNFaces(out.handle) == 0);
}

// The side of the plane that stays: 1 is that to which its normal points, -1 the other one.
struct Cut {
    int orientation = 0;
    bool operator==(const Cut&) const = default;
};

struct Height {
    Vec normal;
    double over; // along the normal
    int side() const { return isZero(over, 20) ? 0 : over > 0 ? 1 : -1; }
};
std::optional<Height> heightOver(sMKPlane3* plane, const Vec& place)
{
    double h[4];
    if (mk().MKGetPlaneDoubleCoordinates3(plane, h) < 0) return std::nullopt;
    const std::optional<Vec> normal = direction(vec(h));
    if (!normal) return std::nullopt;
    return Height{*normal, dot(*normal, place) + h[3] / length(vec(h))};
}

// Marks the side by a point: at (1,1,1) or mirrored from there, unless that lies on the plane.
constexpr Vec marker_place{1, 1, 1};
bool placeMarker(int orientation, sMKPlane3* plane, sMKPoint3* marker)
{
    const std::optional<Height> height = heightOver(plane, marker_place);
    if (!height) return false;
    Vec place = marker_place;
    if (height->side() == 0)
        place = place + orientation * height->normal;
    else if (height->side() != orientation)
        place = place - 2 * height->over * height->normal;
    return mk().MKSetPointDoubleCoordinates3(place.homogeneous().data(), marker) >= 0;
}

// The side on which the point lies; 0 when it lies on the plane.
int sideOf(sMKPlane3* plane, sMKPoint3* point)
{
    const std::optional<Vec> place = placeOf(point);
    const std::optional<Height> height = place ? heightOver(plane, *place) : std::nullopt;
    return height ? height->side() : 0;
}

// When the plane reaches the point, the side stays what it was.
int cutBesidePoint(Cut& kept, const DEPolynet3Info& solid, sMKPlane3* plane, sMKPoint3* point, DEPolynet3Info& out)
{
    const int side = sideOf(plane, point);
    if (side) kept.orientation = side;
    if (side || !kept.orientation) return cut(solid, plane, point, out);
    const Point3 marker;
    return placeMarker(kept.orientation, plane, marker) && cut(solid, plane, marker, out);
}

// Whoever reads the document finds the side by the point, if that tells it.
bool writeSide(sDEObject* relation, const Cut& kept, std::wstring& text)
{
    sMKPlane3* plane = getMKPlane3(inputOf(relation, {in_plane, 0}));
    sMKPoint3* point = getMKPoint3(inputOf(relation, {in_point, 0}));
    writeText(kept.orientation, text);
    return kept.orientation && !(plane && point && sideOf(plane, point));
}

bool readSide(sDEObject* relation, Cut& kept, const wchar_t* text)
{
    kept.orientation = 0;
    DEScheduleOperate(relation);
    return !text || readText(text, kept.orientation);
}

// A solid that was cut may become empty, but nobody means to begin with that.
bool leavesAPart(const DEPolynet3Info& solid, sMKPlane3* plane, int orientation)
{
    const std::vector<Point3> corners(std::max(mk().MKGetNetUniqueVertices(solid.handle, 0, nullptr), 0));
    const int count = static_cast<int>(corners.size());
    return mk().MKGetNetUniqueVertices(solid.handle, count, handlesOf(corners)) > 0 &&
           std::ranges::any_of(corners, [&](const Point3& corner) { return sideOf(plane, corner) == orientation; });
}

// The plane of a face leaves a convex solid whole. Who points at one means the plane that lies behind it, or the solid
// as long as that is missing: all of its faces may be coloured.
int passesBetweenFaces(const Picks& picks, int orientation)
{
    DEPolynet3Info solid{};
    if (!picks[0] && std::ranges::any_of(picks.below(), solidOfFace)) return 0;
    if (!picks[0] || !picks[1] || !getPolynet3Info(picks[0], &solid)) return 1;
    const Plane3 plane;
    const PlaneSubset3 polygon;
    int type = 0;
    for (int face = mk().MKGetNetNFaces(solid.handle); face-- > 0;)
        if (mk().MKGetNetFace3(solid.handle, face, plane, polygon, &type, nullptr) > 0 &&
            mk().MKArePlanesEqual3(plane, getMKPlane3(picks[1])) == 1)
            return 0;
    return !orientation || leavesAPart(solid, getMKPlane3(picks[1]), orientation);
}

// A point on the plane tells no side.
int isBesidePlane(const Picks& picks)
{
    if (!picks[1] || !picks[2]) return passesBetweenFaces(picks, 0);
    const int side = sideOf(getMKPlane3(picks[1]), getMKPoint3(picks[2]));
    return side ? passesBetweenFaces(picks, side) : 0;
}

// After the solid the plane is expected. Whoever then points at its border, where alone a section can be reached from
// outside, doesn't mean a point there. Nor is a new point meant anywhere before all else is known.
bool isPointExpected(const Picks& picks, int place, sDEObject* entry)
{
    const bool isNew =
        entry == DEDereference(picks.input.objects[picks.count() - 1]) && isPickedObjectImplicit(&picks.input);
    return place != 2 || picks.count() == 3 || !(picks[0] || isNew);
}

// ---------------------------------------------------------------------------------------------- visible cuts

// The user looked at the plane when he cut the solid, and the part behind the plane stayed. A hidden point of the
// document marks the side.
int cutVisibly(const Cut& kept, const DEPolynet3Info& solid, sMKPlane3* plane, sMKPoint3* marker, DEPolynet3Info& out)
{
    return placeMarker(kept.orientation, plane, marker) && cut(solid, plane, marker, out);
}

bool hasSolidAndPlane(const Picks& picks)
{
    return picks[0] && picks[1];
}

// The side behind the plane, or before it with Alt.
int sideMeant(const Picks& picks)
{
    double plane[4];
    if (mk().MKGetPlaneDoubleCoordinates3(getMKPlane3(picks[1]), plane) < 0) return 0;
    const bool looksAlong = dot(vec(rayOf(picks.input.event)->direction), vec(plane)) >= 0;
    return looksAlong != picks.holds(DE_MODIFIER_ALT) ? 1 : -1;
}

int isLookedAt(const Picks& picks)
{
    if (!hasSolidAndPlane(picks)) return passesBetweenFaces(picks, 0);
    return rayOf(picks.input.event) ? passesBetweenFaces(picks, sideMeant(picks)) : 0;
}

void completeVisibleCut(const Picks& picks, std::span<sDEObject* const> objects)
{
    sDEObject* marker = DECreateObject(point3, picks.input.owner, nullptr);
    Cut* rep = repOf<Cut>(objects[0], picks.construction.id);
    if (!marker || !rep) return;
    rep->orientation = sideMeant(picks);
    // The cut may be undefined for now. Its point must have a place nevertheless, or the document can't be read again.
    mk().MKSetPointDoubleCoordinates3(marker_place.homogeneous().data(), pointToFill(marker));
    DESetObjectStateBits(marker, DEDefined | DENoDisplay, DEDefined | DENoDisplay);
    DESetAttribute(objects[0], in_point, 1, &marker);
    pass(picks.input.created, {&marker, 1});
}

// What was cut stays the same when it is dragged: the point at its side comes along, too, if it can.
int listMovedOfCut(sDEObject* relation, DEFreeTranslateRoots& roots)
{
    sDEObject* point = inputOf(relation, {in_point, 0}, false);
    DEQueryFreeTranslate freedom{};
    if (!roots.roots) return -1;
    if (askRelation(point, query_free_translate, &freedom) == 1) roots.roots->process(roots.roots->context, point);
    return listMovedWithPlane<in_polynet>(relation, roots);
}

// A corner that was left of the solid turns and stretches that, as it did before the cut.
int dragSolid(sDEObject* relation, DEProcessManipulatorInput& input)
{
    const Vec farAway{HUGE_VAL, HUGE_VAL, HUGE_VAL};
    const DEPickVector* ray = rayOf(input.event);
    if (!input.event) return -1;
    if (input.event->kind == DEDragStartEvent && !(ray && pickCorner(relation, farAway, *ray))) return 0;
    return askRelation(inputOf(relation, {in_polynet, 0}, false), process_manipulator_input, &input);
}

// ---------------------------------------------------------------------------------------------- the classes

const Construction derived_polyhedra[] = {
    {.id = polynet_copy_by_three_points3,
     .key = "pcbtp3",
     .in = {{in_points, isA<point3>, 3}, {in_polynet, isA<polynet3>}},
     .out = {{out_polynet, polynet3}},
     .compute = copySolid,
     .tool = {.help = {"polynet_copy_by_x", "by_x", "and_by_x"},
              .repeats = true,
              .complete = [](const Picks& picks) { return picks.count() == 3; },
              .created = completeCopy},
     .on = {0, 1},
     .belongs = {isSameCopy},
     .moves = {0, 1, 2},
     .described = 3},

    {.id = polynet_intersection_with_half_space3,
     .key = "piwhs3",
     .in = {{in_polynet, isConvexSolid}, {in_plane, hasPlane}, {in_point, isA<point3>}},
     .out = {{out_polynet, polynet3}},
     .compute = cutBesidePoint,
     .tool = {.help = {"cut_x", "cut_by_half_space_defined_by_x", "cut_by_half_space_containing_x"},
              .then = {"cut_x", "cut_by_half_space_defined_by_x", "cut_by_half_space_containing_x"},
              .check = isBesidePlane,
              .fits = isPointExpected},
     .on = {common_objects},
     .description = "piwhs3_cut"},

    {.id = polynet_intersection_with_visible_half_space3,
     .key = "piwvhs3",
     .in = {{in_polynet, isConvexSolid}, {in_plane, hasPlane}, {in_point, isA<point3>}},
     .out = {{out_polynet, polynet3}},
     .compute = cutVisibly,
     .tool = {.help = {"cut_x", "cut_by_half_space_defined_by_x"},
              .then = {"x", "defined_by_x"},
              .check = isLookedAt,
              .complete = hasSolidAndPlane,
              .created = completeVisibleCut},
     .on = {common_objects},
     .description = "piwvhs3_cut",
     .described = 2},
};

const Class<Copy, Construction> copy_class{
    .id = polynet_copy_by_three_points3,
    .stored = {{invert,
                [](const Copy& rep, std::wstring& text) {
                    text = L"true";
                    return rep.isMirrored;
                },
                [](Copy& rep, const wchar_t* text) {
                    if (!text) rep.isMirrored = false;
                    return !text || readText(text, rep.isMirrored);
                }}},
    .messages = {{set_polynet_copy_orientation, [](Copy& rep, const int& isMirrored) { rep.isMirrored = isMirrored; }},
                 {process_constructor_input, takePointsOfCopy}},
};

const Class<Cut, Construction> cut_class{
    .id = polynet_intersection_with_half_space3,
    .stored = {{orientation, writeSide, readSide}},
    .messages = {{get_free_translate_roots, listMovedOfCut},
                 {process_manipulator_input, dragSolid},
                 {query_manipulator_accepted_events, DE_ACCEPT_DRAG}},
};

const Class<Cut, Construction> visible_cut_class{
    .id = polynet_intersection_with_visible_half_space3,
    .stored = {{orientation, field<&Cut::orientation>}},
    .messages = {{are_outputs_equal, areSame<Cut>},
                 {get_free_translate_roots, listMovedOfCut},
                 {process_manipulator_input, dragSolid},
                 {query_manipulator_accepted_events, DE_ACCEPT_DRAG}},
};

} // namespace

int registerDerivedPolyhedronConstructions()
{
    const auto& [copy, cut, visibleCut] = derived_polyhedra;
    return registerConstruction(copy, copy_class) & registerConstruction(cut, cut_class) &
           registerConstruction(visibleCut, visible_cut_class);
}

} // namespace de
