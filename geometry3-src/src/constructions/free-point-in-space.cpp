// A point anywhere in space.
//
// The pointer only tells a ray, so that something else must choose the place on it: the horizontal plane through the
// point or, with Shift, the vertical line. A ray that runs almost along the plane is met by the vertical plane that
// faces the viewer.

#include "free-point.h"

#include "value-object.h"

#include <memory>

using namespace names;

namespace de {

namespace {

using Coordinates = std::array<double, 3>;

constexpr double farthest = 40;          // from the origin, for a point that is placed or dragged
constexpr double smallest_slope = 0.001; // of a ray that can choose a place on a plane or a line

struct FreePoint {
    Point3 pos;
    DEFpisCreationInfo placing{};
};

// ---------------------------------------------------------------------------------------------- places on a ray

std::optional<Coordinates> placeAt(const DEPickVector& ray, double depth)
{
    if (!isInReach(depth)) return {};
    Coordinates place;
    for (int i = 0; i < 3; ++i) place[i] = ray.origin[i] + depth * ray.direction[i];
    return place;
}

std::optional<Coordinates> placeAtHeight(const DEPickVector& ray, double height)
{
    if (std::fabs(ray.direction[2]) < smallest_slope) return {};
    std::optional<Coordinates> place = placeAt(ray, (height - ray.origin[2]) / ray.direction[2]);
    if (place) (*place)[2] = height;
    return place;
}

// Where the ray passes the vertical line through a point of the ground.
std::optional<Coordinates> placeBesideLine(const DEPickVector& ray, double x, double y)
{
    const auto& [dx, dy, dz] = ray.direction;
    const double slope = dx * dx + dy * dy;
    if (slope < smallest_slope) return {};
    return placeAt(ray, ((x - ray.origin[0]) * dx + (y - ray.origin[1]) * dy) / slope);
}

std::optional<Coordinates> placeOnLine(const DEPickVector& ray, double x, double y)
{
    std::optional<Coordinates> place = placeBesideLine(ray, x, y);
    if (place) *place = {x, y, (*place)[2]};
    return place;
}

// On whole and half units.
Coordinates snap(Coordinates place)
{
    for (double& c : place) c = std::floor(2 * c + 0.5) * 0.5;
    return place;
}

bool isNear(const Coordinates& place)
{
    return std::hypot(place[0], place[1], place[2]) <= farthest;
}

std::optional<Coordinates> choosePlace(const DEPickVector& ray, const DEFpisCreationInfo& placing)
{
    const std::optional<Coordinates> place =
        placing.vertical ? placeOnLine(ray, placing.x, placing.y) : placeAtHeight(ray, placing.z);
    if (!place || !isNear(*place)) return {};
    return placing.snap ? snap(*place) : place;
}

// ---------------------------------------------------------------------------------------------- position

std::optional<Coordinates> getPosition(const FreePoint& rep)
{
    double place[4];
    if (mk().MKGetPointDoubleCoordinates3(rep.pos, place) < 0 || isZero(place[3])) return {};
    return Coordinates{place[0] / place[3], place[1] / place[3], place[2] / place[3]};
}

int setPosition(FreePoint& rep, const Coordinates& place)
{
    const double coordinates[4] = {place[0], place[1], place[2], 1};
    return mk().MKSetPointDoubleCoordinates3(coordinates, rep.pos) < 0 ? -1 : 1;
}

// Without a place the point starts at the origin.
int create(FreePoint& rep, const double* place)
{
    const double origin[4] = {0, 0, 0, 1};
    return mk().MKSetPointDoubleCoordinates3(place ? place : origin, rep.pos) < 0 ? -1 : 1;
}

int setFromPick(FreePoint& rep, const DEPickVector* picked)
{
    const DEPickVector* ray = rayOf(picked);
    const std::optional<Coordinates> place = ray ? choosePlace(*ray, rep.placing) : std::nullopt;
    return place ? setPosition(rep, *place) : 0;
}

int setCoordinates(sDEObject* relation, FreePoint& rep, const double& place)
{
    if (setPosition(rep, {(&place)[0], (&place)[1], (&place)[2]}) < 0) return -1;
    DEScheduleOperate(relation);
    return 1;
}

int translate(sDEObject* relation, FreePoint& rep, const double& by)
{
    const std::optional<Coordinates> place = getPosition(rep);
    if (!place) return 1; // a direction has no place to leave
    const auto& [x, y, z] = *place;
    const double moved[3] = {x + (&by)[0], y + (&by)[1], z + (&by)[2]};
    return setCoordinates(relation, rep, *moved);
}

// ---------------------------------------------------------------------------------------------- dragging

// The plane and the line on which a drag moves the point. Each stays where it is while the point moves on it, so that
// the point comes back to its height after it was snapped.
struct Guides {
    double height, x, y;
};

void showHints(const DEProcessManipulatorInput& input, const Coordinates& place, bool vertical)
{
    if (!input.hints) return;
    const auto show = [&](int classId, int message, auto info) {
        std::copy(place.begin(), place.end(), info.point);
        sDEObject* hint = DECreateObject(classId, input.document, nullptr);
        if (!hint) return;
        DEProcessMessage(hint, message, &info);
        pass(input.hints, {&hint, 1});
    };
    show(pointhint3, set_pointhint_info, DEPointHint3Info{.radius = 4});
    if (vertical)
        show(arrowhint3, set_arrowhint_info, DEArrowHint3Info{.direction = {0, 0, 1}});
    else {
        show(arrowhint3, set_arrowhint_info, DEArrowHint3Info{.direction = {1, 0, 0}});
        show(arrowhint3, set_arrowhint_info, DEArrowHint3Info{.direction = {0, 1, 0}});
    }
}

int move(sDEObject* relation, FreePoint& rep, Guides& guides, DEProcessManipulatorInput& input)
{
    const DEPickVector* ray = rayOf(input.event);
    std::optional<Coordinates> place = getPosition(rep);
    if (!ray || !place) return 0;
    const bool vertical = input.event->modifiers & DE_MODIFIER_SHIFT;
    const bool isFlat = std::fabs(ray->direction[2]) <= smallest_slope;
    const std::optional<Coordinates> found = vertical ? placeOnLine(*ray, guides.x, guides.y)
                                             : isFlat ? placeBesideLine(*ray, guides.x, guides.y)
                                                      : placeAtHeight(*ray, guides.height);
    Coordinates next = found.value_or(*place);
    if (input.event->modifiers & DE_MODIFIER_ALT) next = snap(next);
    if (isNear(next)) {
        if (setPosition(rep, next) < 0) return -1;
        place = next;
        if (vertical)
            guides.height = next[2];
        else {
            guides.x = next[0];
            guides.y = next[1];
        }
    }
    showHints(input, *place, vertical);
    DEScheduleOperate(relation);
    return 1;
}

// The guides belong to the drag, which the view carries from event to event.
int drag(sDEObject* relation, FreePoint& rep, DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    auto* guides = static_cast<Guides*>(input.data);
    int answer = 0;
    switch (input.event->kind) {
    case DEDragStartEvent: {
        const std::optional<Coordinates> place = getPosition(rep);
        if (!rayOf(input.event) || !place) return 0;
        input.data = new Guides{(*place)[2], (*place)[0], (*place)[1]};
        answer = 1;
        break;
    }
    case DEDragMoveEvent: answer = guides ? move(relation, rep, *guides, input) : -1; break;
    case DEDragEndEvent:
        if (!guides) return -1;
        delete guides;
        input.data = nullptr;
        return 1;
    default: return 0;
    }
    if (answer == 1) input.tip = textId("free_point_in_space3", "manipulation");
    return answer;
}

// ---------------------------------------------------------------------------------------------- the tool

// A click makes a point on the ground.
int takeClick(const Construction& construction, DEProcessConstructorInput& input)
{
    input.help = 0;
    const DEPickVector* ray = rayOf(input.event);
    const std::optional<Coordinates> place = ray ? choosePlace(*ray, {}) : std::nullopt;
    if (input.count != 0 || !place) return 0;
    input.help = construction.id;
    const std::vector<sDEObject*> objects = construct(construction.id, input.owner, {});
    FreePoint* rep = objects.empty() ? nullptr : repOf<FreePoint>(objects[0], construction.id);
    if (!rep || setPosition(*rep, *place) < 0) return -1;
    pass(input.created, objects);
    return 2;
}

const Construction row{
    .id = free_point_in_space3,
    .key = "fpis3",
    .out = {{out_point, point3}},
    .compute = [](const FreePoint& rep, sMKPoint3* point) { return mk().MKCopyPoint3(rep.pos, point) >= 0; },
    .tool = {.events = DE_ACCEPT_POINTER | DE_ACCEPT_WITHOUT_PICK},
};

const Class<FreePoint, Construction> free_point_class{
    .id = free_point_in_space3,
    .stored = {{position, field<&FreePoint::pos>}},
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
    {query_accept_locked_bit, 1},
    {query_manipulator_accepted_events, DE_ACCEPT_DRAG},
};

int registerFreePointInSpaceConstructions()
{
    return registerConstruction(row, free_point_class);
}

} // namespace de
