// A point anywhere in space.
//
// The pointer only tells a ray, so that something else must choose the place on it: the horizontal plane through the
// point or, with Shift, the vertical line. A ray that runs almost along the plane is met by the vertical plane that
// faces the viewer.

#include "constructions/drags.h"
#include "constructions/free-point.h"

#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

constexpr double farthest = 40; // from the origin, for a point that is placed or dragged

// A place is kept as it was given, with weight 1. The kernel brings points to unit length, and rounding would move this
// one a little whenever its document is opened.
struct FreePoint {
    std::array<double, 4> pos{};
    DEFpisCreationInfo placing{};
};

// ---------------------------------------------------------------------------------------------- places

// In steps on its way: what rises stays above its foot, and what slides stays at its height or depth.
Vec snap(const Vec& place, const DEPickVector& ray, bool vertical)
{
    const Vec facing{ray.direction[0], ray.direction[1], 0}, level{0, 0, 1};
    const Vec next = inSteps(place, vertical || isHorizontal(ray) ? facing : level);
    return vertical ? Vec{place.x, place.y, next.z} : next;
}

bool isNear(const Vec& place)
{
    return length(place) <= farthest;
}

std::optional<Vec> choosePlace(const DEPickVector& ray, const DEFpisCreationInfo& placing)
{
    const std::optional<Vec> place =
        placing.vertical ? placeOnLine(ray, placing.x, placing.y) : placeAtHeight(ray, placing.z);
    if (!place || !isNear(*place)) return {};
    return placing.snap ? snap(*place, ray, placing.vertical) : place;
}

// ---------------------------------------------------------------------------------------------- position

std::optional<Vec> placeOf(const FreePoint& rep)
{
    return isZero(rep.pos[3]) ? std::nullopt : std::optional(vec(rep.pos.data()));
}

int setPosition(FreePoint& rep, std::array<double, 4> place)
{
    const Point3 point;
    if (mk().MKSetPointDoubleCoordinates3(place.data(), point) < 0) return -1;
    if (const double weight = place[3]; !isZero(weight))
        for (double& x : place) x /= weight;
    rep.pos = place;
    return 1;
}
int setPosition(FreePoint& rep, const Vec& place)
{
    return setPosition(rep, place.homogeneous());
}

// Without a place the point starts at the origin.
int create(FreePoint& rep, const double* place)
{
    return place ? setPosition(rep, {place[0], place[1], place[2], place[3]}) : setPosition(rep, Vec{});
}

bool readPosition(FreePoint& rep, const wchar_t* text)
{
    std::array<double, 4> place{};
    return readVector(text, place) && setPosition(rep, place) > 0;
}

int setFromPick(FreePoint& rep, const DEPickVector* picked)
{
    const DEPickVector* ray = rayOf(picked);
    const std::optional<Vec> place = ray ? choosePlace(*ray, rep.placing) : std::nullopt;
    return place ? setPosition(rep, *place) : 0;
}

int moveTo(sDEObject* relation, FreePoint& rep, const Vec& place)
{
    if (setPosition(rep, place) < 0) return -1;
    DEScheduleOperate(relation);
    return 1;
}

int setCoordinates(sDEObject* relation, FreePoint& rep, const double (&place)[3])
{
    return moveTo(relation, rep, vec(place));
}

int translate(sDEObject* relation, FreePoint& rep, const double (&by)[3])
{
    const std::optional<Vec> place = placeOf(rep);
    if (!place) return 1; // a direction has no place to leave
    return moveTo(relation, rep, *place + vec(by));
}

// ---------------------------------------------------------------------------------------------- dragging

// The plane and the line on which a drag moves the point. Each stays where it is while the point moves on it.
struct Guides {
    double height, x, y;
};

void showHints(const DEProcessManipulatorInput& input, const Vec& place, bool vertical)
{
    showHint(input, pointhint3, set_pointhint_info, DEPointHint3Info{.radius = 4}, place);
    if (vertical)
        showArrow(input, place, {0, 0, 1});
    else {
        showArrow(input, place, {1, 0, 0});
        showArrow(input, place, {0, 1, 0});
    }
}

int move(sDEObject* relation, FreePoint& rep, Guides& guides, DEProcessManipulatorInput& input)
{
    const DEPickVector* ray = rayOf(input.event);
    std::optional<Vec> place = placeOf(rep);
    if (!ray || !place) return 0;
    const bool vertical = input.event->modifiers & DE_MODIFIER_SHIFT;
    const bool isFlat = isHorizontal(*ray), isLost = vertical && isFromAbove(*ray);
    const std::optional<Vec> found = isLost     ? std::nullopt
                                     : vertical ? placeOnLine(*ray, guides.x, guides.y)
                                     : isFlat   ? placeBesideLine(*ray, guides.x, guides.y)
                                                : placeAtHeight(*ray, guides.height);
    if (isLost) input.tip = textId("from_above", "refusal");
    Vec next = found.value_or(*place);
    // Whoever presses or lets go a key has not moved the point yet.
    const bool hasMoved = !isZero(length(next - *place), 30);
    if (hasMoved && input.event->modifiers & DE_MODIFIER_ALT) next = snap(next, *ray, vertical);
    if (isNear(next)) {
        if (setPosition(rep, next) < 0) return -1;
        place = next;
        if (vertical)
            guides.height = next.z;
        else {
            guides.x = next.x;
            guides.y = next.y;
        }
    }
    showHints(input, *place, vertical);
    DEScheduleOperate(relation);
    return 1;
}

int drag(sDEObject* relation, FreePoint& rep, DEProcessManipulatorInput& input)
{
    const auto start = [&]() -> std::optional<Guides> {
        const std::optional<Vec> place = placeOf(rep);
        if (!rayOf(input.event) || !place) return {};
        return Guides{place->z, place->x, place->y};
    };
    const int answer = followDrag<Guides>(
        input, start, [&](Guides& guides) { return move(relation, rep, guides, input); }, [](Guides&) { return 1; });
    if (answer == 1 && input.data && !input.tip) input.tip = textId("free_point_in_space3", "manipulation");
    return answer;
}

// ---------------------------------------------------------------------------------------------- the tool

// A click makes a point on the ground.
int takeClick(const Construction& construction, DEProcessConstructorInput& input)
{
    input.help = 0;
    const DEPickVector* ray = rayOf(input.event);
    const std::optional<Vec> place = ray ? choosePlace(*ray, {}) : std::nullopt;
    if (input.count != 0 || !place) return DEEntryRefused;
    input.help = construction.id;
    const std::vector<sDEObject*> objects = construct(construction.id, input.owner, {});
    FreePoint* rep = objects.empty() ? nullptr : repOf<FreePoint>(objects[0], construction.id);
    if (!rep || setPosition(*rep, *place) < 0) return -1;
    pass(input.created, objects);
    return DEConstructionComplete;
}

const Construction row{
    .id = free_point_in_space3,
    .key = "fpis3",
    .out = {{out_point, point3}},
    .compute = [](const FreePoint& rep,
                  sMKPoint3* point) { return mk().MKSetPointDoubleCoordinates3(rep.pos.data(), point) >= 0; },
    .tool = {.events = DE_ACCEPT_POINTER | DE_ACCEPT_WITHOUT_PICK},
};

const Class<FreePoint, Construction> free_point_class{
    .id = free_point_in_space3,
    .stored = {{position, [](const FreePoint& rep, std::wstring& text) { text += vectorText(rep.pos); }, readPosition}},
    .shared = {&free_point_answers},
    .messages = {{notify_creation, create},
                 {set_fpis_creation_info,
                  [](FreePoint& rep, const DEFpisCreationInfo& placing) { rep.placing = placing; }},
                 {set_position_from_pick_vector, setFromPick},
                 {query_set_affine_double_coordinates_target, 1},
                 {set_affine_double_coordinates, setCoordinates},
                 {query_free_translate, 1},
                 {do_free_translate, translate},
                 {process_manipulator_input, drag},
                 {process_constructor_input, takeClick}},
};

} // namespace

const SharedAnswers free_point_answers = {
    {query_free_point, 1},
    {query_accept_locked_bit, 1},
    {query_manipulator_accepted_events, DE_ACCEPT_DRAG},
};

int registerFreePointInSpaceConstructions()
{
    return registerConstruction(row, free_point_class);
}

} // namespace de
