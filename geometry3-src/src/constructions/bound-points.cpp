// Free points that stay on an object: on a line, a plane, a conic, a quadric or a locus, or on a part of one.

#include "constructions/free-point.h"
#include "constructions/orientation.h"
#include "places/subsets.h"
#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

sDEObject* supportOf(sDEObject* relation, const Construction& construction)
{
    return inputOf(relation, construction.places[0]);
}

template <class Place> int computePoint(sDEObject* support, sMKPoint3* point, Place& place)
{
    return getPointAt(support, place, point);
}

// ---------------------------------------------------------------------------------------------- placing

template <class Place>
int setFromPick(sDEObject* relation, const Construction& construction, Place& place, const DEPickVector* picked)
{
    const DEPickVector* ray = rayOf(picked);
    return ray ? pickPlace(supportOf(relation, construction), place, *ray) : 0;
}

template <class Place>
int setFromCoordinates(sDEObject* relation, const Construction& construction, Place& place, const double* coordinates)
{
    const Point3 point;
    if (!coordinates) return 0;
    if (mk().MKSetPointDoubleCoordinates3(coordinates, point) < 0) return -1;
    return movePlace(supportOf(relation, construction), place, point);
}

template <class Place>
int typeCoordinates(sDEObject* relation, const Construction& construction, Place& place, const double (&coordinates)[3])
{
    const auto point = vec(coordinates).homogeneous();
    if (setFromCoordinates(relation, construction, place, point.data()) < 0) return -1;
    DEScheduleOperate(relation);
    return 1;
}

// The nearest place to where the point would be if it were free.
template <class Place>
int translate(sDEObject* relation, const Construction& construction, Place& place, const double (&by)[3])
{
    sDEObject* support = supportOf(relation, construction);
    const Point3 point;
    const std::optional<Vec> old = getPointAt(support, place, point) > 0 ? placeOf(point) : std::nullopt;
    if (!old) return support ? 1 : 0;
    const auto moved = (*old + vec(by)).homogeneous();
    const int status = setFromCoordinates(relation, construction, place, moved.data());
    if (status > 0) DEScheduleOperate(relation);
    return status;
}

// Whether those who look along the ray see another wall in front of the one on which the place lies.
template <class Place> bool isOnFartherWall(sDEObject* support, Place& place, const DEPickVector& ray)
{
    const Point3 point;
    const auto at = [&](Place& one) { return getPointAt(support, one, point) > 0 ? placeOf(point) : std::nullopt; };
    const std::optional<Vec> here = at(place);
    if (!here) return false;
    const auto distanceTo = [&](bool farther) {
        Place other;
        other.isFarther = farther;
        const std::optional<Vec> there = pickPlace(support, other, ray) > 0 ? at(other) : std::nullopt;
        return there ? length(*there - *here) : HUGE_VAL;
    };
    return distanceTo(true) < distanceTo(false);
}

// Straight up and down on a wall, and along the slope of a roof. On the level there is no such way.
int rise(sDEObject* support, PlaceOnPlane& place, const DEPickVector& ray)
{
    const Point3 point;
    const auto whereItIs = [&] { return getPointAt(support, place, point) > 0 ? placeOf(point) : std::nullopt; };
    const Vec normal = direction(normalOf(getMKPlane3(support))).value_or(Vec{}), up = Vec{0, 0, 1} - normal.z * normal;
    const std::optional<Vec> from = whereItIs();
    if (!from || isZero(length(up), 24)) return 0;
    if (const int status = pickPlace(support, place, ray); status <= 0) return status;
    const std::optional<Vec> to = whereItIs();
    if (!to) return 0;
    const Vec next = *from + dot(*to - *from, up) / dot(up, up) * up;
    return mk().MKSetPointDoubleCoordinates3(next.homogeneous().data(), point) < 0 ? -1
                                                                                   : movePlace(support, place, point);
}

template <class Place>
int drag(sDEObject* relation, const Construction& construction, Place& place, const DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    if (input.event->kind == DEDragStartEvent || input.event->kind == DEDragEndEvent) {
        if constexpr (requires { place.isFarther; }) {
            const DEPickVector* ray = input.event->kind == DEDragStartEvent ? rayOf(input.event) : nullptr;
            place.isFarther = ray && isOnFartherWall(supportOf(relation, construction), place, *ray);
        }
        return 1;
    }
    if (input.event->kind != DEDragMoveEvent) return 0;
    const DEPickVector* ray = rayOf(input.event);
    if (!ray) return 0;
    sDEObject* support = supportOf(relation, construction);
    int status = 0;
    if constexpr (std::is_same_v<Place, PlaceOnPlane>)
        if (input.event->modifiers & DE_MODIFIER_SHIFT) status = rise(support, place, *ray);
    if (status == 0) status = pickPlace(support, place, *ray);
    if (status > 0) DEScheduleOperate(relation);
    return status;
}

// ---------------------------------------------------------------------------------------------- animation

// Points run along segments, where they turn back at the ends, and around circles.
bool canRun(const DESubline3Info& line)
{
    return line.type == DESegment;
}
bool canRun(const DESubconic3Info& conic)
{
    return isRound(conic);
}
template <class Place> bool supportsAnimation(sDEObject* relation, const Construction& construction)
{
    typename Place::Support track{};
    return readSupport(inputOf(relation, construction.places[0], false), track) && canRun(track);
}

int go(const DESubline3Info& line, sMKPoint3* from, sMKReal* way, sMKPoint3* to)
{
    return mk().MKGetPointOnLineFromPointAndArcLength3(line.line, from, way, to);
}
int go(const DESubconic3Info& conic, sMKPoint3* from, sMKReal* way, sMKPoint3* to)
{
    return mk().MKGetPointOnConicFromPointAndArcLength3(conic.conic, from, way, to);
}

template <class Place>
int run(sDEObject* relation, const Construction& construction, Place& place, DEAnimationData& animation)
{
    if (animation.speedUnit != DECentimetresPerSecond) return 0;
    const double now = DEGetTimeInMS();
    if (animation.initialised) {
        animation.initialised = 0;
        animation.lastTime = now;
        return 1;
    }
    if (!animation.animated || animation.speed == 0) return 1;

    sDEObject* support = supportOf(relation, construction);
    typename Place::Support track{};
    sMKPoint3* from = pointToFill(inputOf(relation, {out_point, 0}, false));
    const Real way;
    const Point3 to;
    const double length = animation.speed * (now - animation.lastTime) / 1000 * (animation.reverse ? -1 : 1);
    if (!from || !readSupport(support, track) || !canRun(track) || mk().MKSetRealDoubleValue(length, way) < 0 ||
        go(track, from, way, to) != 1)
        return -1;
    const int stays = isInside(to, track, decltype(place.pos)());
    if (stays < 0 || movePlace(support, place, to) <= 0) return -1;
    if (!stays) animation.reverse = !animation.reverse;
    animation.lastTime = now;
    DEScheduleOperate(relation);
    return 1;
}

// ---------------------------------------------------------------------------------------------- the tool

int takeSupport(sDEObject* prototype, const Construction& construction, DEProcessConstructorInput& input)
{
    input.help = 0;
    if (!rayOf(input.event)) return DEEntryRefused;
    return takePicks(prototype, construction, input);
}

// The point exists even when the ray misses the object. It is undefined until it gets a place.
void placeNewPoint(const Picks& picks, std::span<sDEObject* const> objects)
{
    DEProcessMessage(objects[0], set_position_from_pick_vector, picks.input.event->pickVector);
}

// ---------------------------------------------------------------------------------------------- texts

// "implicit_def" is what a text says of a point that has no name: "a point of the circle ...". What the support is
// called is known to its construction or, for quadrics, to itself.
int describePoint(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    if (!request.facet || !request.out) return -1;
    if (request.facet != std::wstring_view(L"implicit_def"))
        return describeConstruction(relation, construction, request);
    sDEObject* support = supportOf(relation, construction);
    if (!support || !construction.in[0].takes(support)) return 0;
    std::wstring type, text;
    sDEObject* maker = isA<quadric3>(support) ? nullptr : DEGetControllingRelation(support);
    if (!appendTextFacet(maker, L"type", type) && !appendTextFacet(support, L"type", type)) return 0;
    return appendStringValue(relation, (L"free_point_on_" + type + L"_implicit_string").c_str(), text)
               ? answerTextFacet(request, text)
               : 0;
}

// ---------------------------------------------------------------------------------------------- the classes

Construction boundPoint(int classId, std::string_view key, Role support, Compute compute)
{
    return {.id = classId,
            .key = key,
            .in = {support},
            .out = {{out_point, point3}},
            .compute = compute,
            .tool = {.help = {"point_on_x"},
                     .created = placeNewPoint,
                     .events = DE_ACCEPT_POINTER | DE_ACCEPT_PICKED_OBJECT},
            .belongs = {liesOn<0>},
            .description = "fpox3",
            .messages = {{process_constructor_input, takeSupport}, {get_text_facet, describePoint}}};
}

template <class Place> int registerPoint(const Construction& row,
                                         const std::vector<Stored<Place, Construction>>& stored,
                                         std::vector<Answer<Place, Construction>> special)
{
    Class<Place, Construction> description{
        .id = row.id,
        .stored = stored,
        .shared = {&free_point_answers},
        .messages = {{set_position_from_pick_vector, setFromPick<Place>}, {process_manipulator_input, drag<Place>}}};
    description.messages.insert(description.messages.end(), special.begin(), special.end());
    return registerConstruction(row, description);
}

// ---------------------------------------------------------------------------------------------- on a line

bool isSegmentLine(sDEObject* object)
{
    DESubline3Info line{};
    return getSubline3Info(object, &line) && line.type == DESegment;
}

// Locates the copy of a point from which a locus is computed: t is the part of the segment that it has behind it.
int moveDriver(sDEObject* relation, const Construction& construction, PlaceOnLine& place, sMKReal* t)
{
    DESubline3Info line{};
    if (!t) return -1;
    if (!getSubline3Info(supportOf(relation, construction), &line) || line.type != DESegment || line.count < 1)
        return 0;
    const Real way;
    const Point3 point;
    double part = 0, length = 0;
    const bool isPlaced =
        mk().MKGetRealDoubleValue(t, &part) >= 0 && mk().MKGetLengthOfSubline3(line.line, line.subset, way) >= 0 &&
        mk().MKGetRealDoubleValue(way, &length) >= 0 && mk().MKSetRealDoubleValue(part * length, way) >= 0 &&
        go(line, line.points[0], way, point) > 0 && mk().MKGetParameterFromLinePoint3(point, line.line, place.pos) > 0;
    return isPlaced ? 1 : -1;
}

int registerPointOnLine()
{
    return registerPoint<PlaceOnLine>(
        boundPoint(free_point_on_line3, "fpol3", {in_line, hasLine}, computePoint<PlaceOnLine>),
        {{position, writePlace<&PlaceOnLine::pos>, readPlace<&PlaceOnLine::pos>}},
        {{query_manipulator_accepted_events,
          [](sDEObject* relation) {
              return hasLine(inputOf(relation, {in_line, 0})) ? int{DE_ACCEPT_DRAG} : 0;
          }},
         {set_position_from_coordinates, setFromCoordinates<PlaceOnLine>},
         {query_set_affine_double_coordinates_target, 0},
         {set_affine_double_coordinates, typeCoordinates<PlaceOnLine>},
         {query_free_translate,
          [](sDEObject* relation, DEQueryFreeTranslate* record) {
              return record && getLineTranslationConstraint(inputOf(relation, {in_line, 0}), record) == 1;
          }},
         {do_free_translate, translate<PlaceOnLine>},
         {support_animation, supportsAnimation<PlaceOnLine>},
         {perform_animation, run<PlaceOnLine>},
         {query_can_be_locus_driver,
          [](sDEObject* relation) {
              return isSegmentLine(inputOf(relation, {in_line, 0}));
          }},
         {move_locus_driver, moveDriver}});
}

// ---------------------------------------------------------------------------------------------- on a plane

// Coordinates can be typed for points of the ground, which is a plane that nothing moves.
int takesCoordinates(sDEObject* relation)
{
    constexpr double least = 1e-11;
    sDEObject* plane = inputOf(relation, {in_plane, 0});
    double c[4];
    if (!plane) return -1;
    if (DEGetControllingRelation(plane)) return 0;
    sMKPlane3* handle = getMKPlane3(plane);
    if (!handle || mk().MKGetPlaneDoubleCoordinates3(handle, c) < 0) return -1;
    const double slack = least * std::fabs(c[2]);
    return std::fabs(c[2]) >= least && std::fabs(c[0]) <= slack && std::fabs(c[1]) <= slack && std::fabs(c[3]) <= slack;
}

// A height that is typed would be lost without a word.
int refuseHeight(const double (&coordinates)[3])
{
    return std::fabs(coordinates[2]) < 1e-9 ? 1 : -1;
}

int registerPointOnPlane()
{
    return registerPoint<PlaceOnPlane>(
        boundPoint(free_point_on_plane3, "fpop3", {in_plane, hasPlane}, computePoint<PlaceOnPlane>),
        {{position, writePlace<&PlaceOnPlane::pos>, readPlace<&PlaceOnPlane::pos>},
         {poly_position, writePlace<&PlaceOnPlane::polypos>, readPlace<&PlaceOnPlane::polypos>}},
        {{set_position_from_coordinates, setFromCoordinates<PlaceOnPlane>},
         {query_set_affine_double_coordinates_target, takesCoordinates},
         {query_set_affine_double_coordinates_values, refuseHeight},
         {set_affine_double_coordinates, typeCoordinates<PlaceOnPlane>},
         {query_free_translate,
          [](sDEObject* relation, DEQueryFreeTranslate* record) {
              return record && getPlaneTranslationConstraint(inputOf(relation, {in_plane, 0}), record) == 1;
          }},
         {do_free_translate, translate<PlaceOnPlane>}});
}

// ---------------------------------------------------------------------------------------------- on a conic

// A point of a conic can't follow every move, so it is dragged along while the rest of the selection moves.
int moveWithSelection(sDEObject* relation, DEQueryFreeTranslate* record)
{
    sDEObject* conic = inputOf(relation, {in_conic, 0});
    DEConic3Info info{};
    if (!record || !isA<conic3>(conic)) return 0;
    if (DEProcessMessage(conic, get_conic3_info, &info) < 0) return -1;
    record->boundObject = DEGetAttributeElement(relation, out_point, 0);
    return limitToPlane(info.plane, record);
}

int registerPointOnConic()
{
    Construction row = boundPoint(free_point_on_conic3, "fpoc3",
                                  {in_conic, [](sDEObject* object) { return getMKConic3(object) != nullptr; }},
                                  computePoint<PlaceOnConic>);
    // A reference to a conic isn't taken for it.
    row.tool.fits = [](const Picks& picks, int, sDEObject* object) { return picks.input.objects[0] == object; };
    return registerPoint<PlaceOnConic>(
        row,
        {{position, writePlaceOnConic<in_conic, &PlaceOnConic::pos>, readPlace<&PlaceOnConic::pos>},
         {arc_position, writePlaceOnConic<in_conic, &PlaceOnConic::arcpos>, readPlace<&PlaceOnConic::arcpos>}},
        {{set_position_from_coordinates, setFromCoordinates<PlaceOnConic>},
         {query_free_translate, moveWithSelection},
         {support_animation, supportsAnimation<PlaceOnConic>},
         {perform_animation, run<PlaceOnConic>}});
}

// ---------------------------------------------------------------------------------------------- on a quadric

int registerPointOnQuadric()
{
    Construction row =
        boundPoint(free_point_on_quadric3, "fpoq3", {in_quadric, isA<quadric3>}, computePoint<PlaceOnQuadric>);
    row.belongs = {[](const Question& question) { return question.input(0) ? liesOn<0>(question) : 0; }};
    return registerPoint<PlaceOnQuadric>(row, {{position, false, readPlaceOnQuadric}},
                                         {{serialize_value_elements, storePlaceOnQuadric<position>}});
}

// ---------------------------------------------------------------------------------------------- on a locus

// Nothing tells by construction whether two points of a locus are one, so their places decide.
int isAtSamePlace(const Question& question)
{
    constexpr double close = 0.3;
    sDEObject *locus = question.input(0), *other = question.object;
    if (!isA<point3>(other)) return 0;
    sDEObject* relation = DEGetControllingRelation(other);
    const bool isBoundToIt = isA<free_point_on_locus1d3>(relation) && inputOf(relation, {in_locus, 0}) == locus;
    if (!isBoundToIt) {
        std::vector<sDEObject*> known;
        DEObjectStreamToVector stream(known);
        if (DEProcessMessage(locus, get_objects_on, &stream.stream) < 0) return -1;
        if (std::ranges::find(known, other) == known.end()) return 0;
    }
    answerDependsOnPlaces();
    sMKPoint3 *a = getMKPoint3(question.output()), *b = pointToFill(other);
    const auto from = a ? placeOf(a) : std::nullopt, to = b ? placeOf(b) : std::nullopt;
    return from && to ? length(*to - *from) <= close : -1;
}

int registerPointOnLocus()
{
    Construction row =
        boundPoint(free_point_on_locus1d3, "fpol3", {in_locus, isA<locus1d3>}, computePoint<PlaceOnLocus>);
    row.belongs.push_back(isAtSamePlace);
    return registerPoint<PlaceOnLocus>(row, {{position, writePlace<&PlaceOnLocus::pos>, readPlace<&PlaceOnLocus::pos>}},
                                       {{set_position_from_coordinates, 0},
                                        {query_free_point, 0}, // it moves only with the locus
                                        {query_set_affine_double_coordinates_target, 0},
                                        {set_affine_double_coordinates, typeCoordinates<PlaceOnLocus>}});
}

} // namespace

int registerBoundPointConstructions()
{
    return registerPointOnLine() & registerPointOnPlane() & registerPointOnConic() & registerPointOnQuadric() &
           registerPointOnLocus();
}

} // namespace de
