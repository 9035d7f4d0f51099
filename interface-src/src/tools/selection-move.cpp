// A selection moves in space by way of one point:
//
// 1. Find its roots, the free points on which everything selected stands.
// 2. Combine what they allow: any move, those within a plane, or those along a line.
// 3. Make a hidden free point with this freedom, and hand the drag to it. When a root is bound to something with ends,
//    such as a segment, that root itself leads.
// 4. After every step, translate the roots by the way that the point went.

#include "selection-move.h"

#include "tool.h"

#include "zyvde-views.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- roots

struct Roots {
    Objects moved;
    Objects constraints; // constructions that keep a direction or a plane
};

// Dragging a copy drags its original.
sDEObject* originalOf(sDEObject* object)
{
    constexpr int longest_chain = 1000; // only a damaged document has a circle
    for (int step = 0; step < longest_chain && isA(DEGetControllingRelation(object), object_copy_of_object); ++step)
        object = DEGetAttributeElement(DEGetControllingRelation(object), in_object, 0);
    return object;
}

Roots getTranslationRoots(SelectionMove::Selection objects)
{
    Objects named;
    ObjectSet constraints;
    DEObjectStreamToVector rootStream(named);
    DEObjectStreamToDESet constraintStream(*static_cast<sDEObjectSet*>(constraints));
    DEFreeTranslateRoots request{rootStream, constraintStream};
    for (sDEObject* object : objects)
        if (sDEObject* relation = isA(object, gobject) ? DEGetControllingRelation(object) : nullptr;
            relation && DEProcessMessage(relation, get_free_translate_roots, &request) != 1)
            named.push_back(object);

    std::ranges::transform(named, named.begin(), originalOf);
    Objects roots = ObjectSet(named).objects(), users;
    for (sDEObject* root : roots) std::ranges::copy(usersOf(root), std::back_inserter(users));
    // What stands on another root follows it by itself.
    const ObjectSet following = withOutputs(users);
    std::erase_if(roots, [&](sDEObject* root) { return following.contains(root); });
    return {roots, constraints.objects()};
}

// ---------------------------------------------------------------------------------------------- freedom

struct Freedom {
    std::vector<Vec> directions; // orthonormal; none: all of space
    sDEObject* leader = nullptr; // a point that must take the drag itself

    static Freedom of(const DEQueryFreeTranslate& answer)
    {
        const Basis basis = obasis({vec(answer.direction), vec(answer.secondDirection)});
        return {{basis.axes, basis.axes + std::clamp(answer.kind, 0, 2)}, answer.boundObject};
    }

    Vec project(const Vec& way) const { return projectOn(directions, way); }
    static Vec projectOn(const std::vector<Vec>& directions, const Vec& way)
    {
        Vec part = directions.empty() ? way : Vec{};
        for (const Vec& direction : directions) part = part + dot(way, direction) * direction;
        return part;
    }

    bool allows(const Freedom& other) const
    {
        constexpr int bits = 20;
        return std::ranges::all_of(other.directions,
                                   [&](const Vec& way) { return isZero(length(way - project(way)), bits); });
    }

    // Keeps the narrower of the two. False when neither holds the other, or when a leader would be held back.
    bool narrowTo(const Freedom& other)
    {
        if (leader && other.leader) return false;
        if (!other.directions.empty()) {
            const bool isNarrower = directions.empty() || other.directions.size() < directions.size();
            const Freedom &wide = isNarrower ? *this : other, &narrow = isNarrower ? other : *this;
            if (!wide.allows(narrow) || (wide.leader && wide.directions.size() > narrow.directions.size()))
                return false;
            if (isNarrower) directions = other.directions;
        }
        if (other.leader) leader = other.leader;
        return true;
    }
};

std::optional<Freedom> commonFreedom(const Roots& roots, bool refuseLocked)
{
    Freedom common;
    const auto narrow = [&](sDEObject* asked, int question) {
        DEQueryFreeTranslate answer{};
        return DEProcessMessage(asked, question, &answer) == 1 && common.narrowTo(Freedom::of(answer));
    };
    for (sDEObject* root : roots.moved)
        if ((refuseLocked && hasState(root, DELocked)) || !narrow(DEGetControllingRelation(root), query_free_translate))
            return {};
    for (sDEObject* relation : roots.constraints)
        if (!narrow(relation, query_free_translate_constraints)) return {};
    return common;
}

// ---------------------------------------------------------------------------------------------- places

// Nothing for a point at infinity.
std::optional<Vec> finitePlace(sMKPoint3* point)
{
    double c[4];
    if (!point || mk().MKGetPointDoubleCoordinates3(point, c) < 0 || isZero(c[3])) return {};
    return (1 / c[3]) * vec(c);
}

template <class Handle> Handle* handleOf(sDEObject* object)
{
    Handle* handle = nullptr;
    return DEProcessMessage(object, get_mk_handle, &handle) > 0 ? handle : nullptr;
}

std::optional<Vec> placeOfPoint(sDEObject* object)
{
    return isA(object, point3) && isDefined(object) ? finitePlace(handleOf<sMKPoint3>(object)) : std::nullopt;
}

std::optional<Vec> centroid(const Objects& roots)
{
    Vec sum;
    int count = 0;
    for (sDEObject* root : roots)
        if (const auto place = placeOfPoint(root)) {
            sum = sum + *place;
            ++count;
        }
    if (!count) return {};
    return (1.0 / count) * sum;
}

// The place of an object that the pointer is at.
std::optional<Vec> getPointFromPickingRay(sDEObject* object, const DEPickVector& picks)
{
    if (!object || isA(object, point3)) return placeOfPoint(object);
    const sMKPickingRay pointer{picks.origin, picks.direction, DE_PICKING_DISTANCE3, DE_PICKING_LAMBDA3};
    const auto meet = [&]<class Shape, class Parameter>(Shape* shape, Owned<Parameter> parameter, auto pick, auto get) {
        sMKPickingRay ray = pointer;
        const Point3 point;
        return pick(shape, &ray, parameter) > 0 && get(parameter, shape, point) > 0 ? finitePlace(point) : std::nullopt;
    };
    const auto meetPlane = [&](sMKPlane3* plane) {
        return meet(plane, PlaneParameter3(), mk().MKPickPointOnPlane3, mk().MKGetPointFromPlaneParameter3);
    };
    if (DESubline3Info info{}; DEProcessMessage(object, get_subline3_info, &info) > 0)
        return meet(info.line, LineParameter3(), mk().MKPickPointOnLine3, mk().MKGetPointFromLineParameter3);
    if (DESubconic3Info info{}; DEProcessMessage(object, get_subconic3_info, &info) > 0)
        return meet(info.conic, ConicParameter3(), mk().MKPickPointOnConic3, mk().MKGetPointFromConicParameter3);
    if (DESubplane3Info info{}; DEProcessMessage(object, get_subplane3_info, &info) > 0) return meetPlane(info.plane);
    if (DEPolynet3Info info{}; DEProcessMessage(object, get_polynet3_info, &info) > 0) {
        sMKPickingRay ray = pointer;
        sMKNetElement face{-1, -1};
        const Plane3 plane;
        const PlaneSubset3 polygon;
        int type = 0;
        if (mk().MKPickNetElement3(info.handle, MK_FACE, &ray, &face) > 0 &&
            mk().MKGetNetFace3(info.handle, face.face, plane, polygon, &type, nullptr) > 0)
            return meetPlane(plane);
    }
    return {};
}

Point3 kernelPoint(const Vec& place, double weight)
{
    Point3 point;
    const double coordinates[] = {place.x, place.y, place.z, weight};
    mk().MKSetPointDoubleCoordinates3(coordinates, point);
    return point;
}

void showDirection(const DEProcessManipulatorInput& input, const Vec& place, const Vec& direction)
{
    sDEObject* arrow = input.hints ? DECreateObject(arrowhint3, input.document, nullptr) : nullptr;
    if (!arrow) return;
    DEArrowHint3Info info{{place.x, place.y, place.z}, {direction.x, direction.y, direction.z}};
    DEProcessMessage(arrow, set_arrowhint_info, &info);
    handOver(input.hints, {&arrow, 1});
}

Objects widgetsAmong(SelectionMove::Selection objects)
{
    Objects widgets;
    std::ranges::copy_if(objects, std::back_inserter(widgets), [](sDEObject* object) { return isA(object, widget); });
    return widgets;
}

} // namespace

// ---------------------------------------------------------------------------------------------- beginning

std::unique_ptr<SelectionMove> SelectionMove::begin(Selection objects, sDEObject* grabbed,
                                                    DEProcessManipulatorInput& input, Manner manner)
{
    const DEInputEvent& event = *input.event;
    std::unique_ptr<SelectionMove> move(new SelectionMove);
    move->x_ = event.x * event.unitsPerPixelX;
    move->y_ = event.y * event.unitsPerPixelY;
    if (manner == Placed) move->hangWidgetsByTheirMiddle(objects, event);

    const Roots roots = getTranslationRoots(objects);
    if (roots.moved.empty() && roots.constraints.empty())
        return widgetsAmong(objects).empty() ? nullptr : std::move(move);
    const std::optional<Freedom> freedom = commonFreedom(roots, manner == Dragged);
    const DEPickVector* ray = event.pickVector;
    if (!freedom || !ray || !ray->rayValid) return nullptr;
    move->directions_ = freedom->directions;

    // The hidden point comes under the pointer before anything follows it, or the selection would jump.
    bool snaps = manner == Dragged && !freedom->leader;
    if (freedom->leader) {
        move->point_ = freedom->leader;
        move->relation_ = DEGetControllingRelation(freedom->leader);
    } else {
        std::optional<Vec> start = centroid(roots.moved);
        if (!start) return nullptr;
        if (const std::optional<Vec> held = getPointFromPickingRay(grabbed, *ray)) {
            start = held;
            snaps &= !freedom->directions.empty();
        }
        const Vec origin = vec(ray->origin), direction = vec(ray->direction);
        if (snaps) start = origin + dot(*start - origin, direction) * direction;
        if (!move->makeGuide(input.document, *start)) return nullptr;
    }
    if (move->forward(input, DEDragStartEvent) < 0 || (snaps && move->forward(input, DEDragMoveEvent) < 0))
        return nullptr;
    return move;
}

void SelectionMove::hangWidgetsByTheirMiddle(Selection objects, const DEInputEvent& event)
{
    double x = 0, y = 0;
    int count = 0;
    for (sDEObject* widget : widgetsAmong(objects)) {
        DEObjectLayoutInWindow layout{};
        layout.object = widget;
        int origin[2] = {};
        if (DEProcessMessage(DEGetOwner(widget), get_object_layout_in_window, &layout) != 1) continue;
        DEProcessMessage(DEGetOwner(widget), map_picked_coord_in_window, origin);
        x += layout.x - origin[0] + layout.width / 2;
        y += layout.y - origin[1] + layout.height / 2;
        ++count;
    }
    if (!count) return;
    x_ = x / count * event.unitsPerPixelX;
    y_ = y / count * event.unitsPerPixelY;
}

bool SelectionMove::makeGuide(sDEObject* document, const Vec& start)
{
    struct Guide {
        int relationClass, supportClass, attribute;
    };
    constexpr Guide guides[] = {
        {free_point_in_space3, 0, 0}, {free_point_on_line3, line3, in_line}, {free_point_on_plane3, plane3, in_plane}};
    const Guide& guide = guides[directions_.size()];
    auto place = start.homogeneous();
    const auto make = [&](int classId, unsigned state, void* creation) -> sDEObject* {
        sDEObject* object = hidden_.emplace_back(DECreateObject(classId, document, creation));
        setState(object, state | DENoSerialize | DENoPicking);
        return object;
    };
    const bool isBound = guide.supportClass;
    relation_ = make(guide.relationClass, DENoDisplay, isBound ? nullptr : place.data());
    point_ = make(point3, directions_.size() == 2 ? DEGrayed | DENoDisplay : DEGrayed, place.data());
    if (!relation_ || !point_) return false;
    setElement(relation_, out_point, point_);

    if (isBound) {
        sDEObject* support = make(guide.supportClass, DEDefined | DENoDisplay, nullptr);
        const Point3 through = kernelPoint(start, 1), along = kernelPoint(directions_.front(), 0);
        const int made = directions_.size() == 1
                             ? mk().MKGetLineByTwoPoints3(through, along, handleOf<sMKLine3>(support))
                             : mk().MKGetPlaneByThreePoints3(through, along, kernelPoint(directions_.back(), 0),
                                                             handleOf<sMKPlane3>(support));
        if (made <= 0) return false;
        setElement(relation_, guide.attribute, support);
        DEProcessMessage(relation_, set_position_from_coordinates, place.data());
    }
    startRelation(relation_);
    return true;
}

// ---------------------------------------------------------------------------------------------- moving

// Hands an event to the relation of the leading point.
int SelectionMove::forward(DEProcessManipulatorInput& input, int kind)
{
    DEInputEvent event = *input.event;
    event.kind = kind;
    DEProcessManipulatorInput passed = input;
    passed.event = &event;
    passed.data = relationData_;
    if (!directions_.empty()) passed.hints = nullptr;
    const int answer = DEProcessMessage(relation_, process_manipulator_input, &passed);
    relationData_ = passed.data;
    isOpen_ = kind != DEDragEndEvent;
    input.tip = passed.tip;
    if (isOpen_) DEProcessMessage(relation_, operate, nullptr);
    return answer;
}

bool SelectionMove::move(Selection objects, DEProcessManipulatorInput& input)
{
    const bool movedWidgets = moveWidgets(objects, *input.event);
    return point_ ? moveFigure(objects, input) : movedWidgets;
}

// All widgets go the same way, as far as each of them stays on its page.
bool SelectionMove::moveWidgets(Selection objects, const DEInputEvent& event)
{
    double dx = event.x * event.unitsPerPixelX - x_, dy = event.y * event.unitsPerPixelY - y_;
    std::vector<std::pair<sDEObject*, DEWidgetValues>> widgets;
    for (sDEObject* widget : widgetsAmong(objects)) {
        DEWidgetValues box{};
        DEPageInfo sheet{};
        if (DEProcessMessage(widget, get_widget_values, &box) != 1) continue;
        widgets.emplace_back(widget, box);
        if (DEProcessMessage(DEGetFirstMatchingObserver(widget, DEOutputOf, page), get_page_info, &sheet) != 1) {
            dx = dy = 0;
            continue;
        }
        dx = std::min(std::max(dx, -box.x), sheet.width - box.x - box.width);
        dy = std::min(std::max(dy, -box.y), sheet.height - box.y - box.height);
    }
    for (auto& [widget, box] : widgets) {
        box.x += dx;
        box.y += dy;
        DEProcessMessage(widget, set_widget_values, &box);
    }
    x_ += dx;
    y_ += dy;
    return !widgets.empty();
}

bool SelectionMove::moveFigure(Selection objects, DEProcessManipulatorInput& input)
{
    const std::optional<Vec> from = placeOfPoint(point_);
    bool moved = forward(input, DEDragMoveEvent) >= 0;
    const std::optional<Vec> to = placeOfPoint(point_);
    input.target = point_;
    if (!from || !to) return moved;

    for (const Vec& direction : directions_) showDirection(input, *to, direction);
    auto way = Freedom::projectOn(directions_, *to - *from).homogeneous();
    for (sDEObject* root : getTranslationRoots(objects).moved)
        if (sDEObject* relation = DEGetControllingRelation(root); relation && relation != relation_)
            moved |= DEProcessMessage(relation, do_free_translate, way.data()) == 1;
    return moved;
}

// ---------------------------------------------------------------------------------------------- ending

void SelectionMove::end(DEProcessManipulatorInput& input)
{
    if (isOpen_) forward(input, DEDragEndEvent);
    if (input.target == point_ && !hidden_.empty()) input.target = nullptr;
    hidden_.clear();
    point_.release();
    relation_.release();
}

// The relation frees what it keeps for a drag only when it hears of the end.
SelectionMove::~SelectionMove()
{
    DEInputEvent event{};
    DEProcessManipulatorInput input{};
    input.event = &event;
    end(input);
}

} // namespace de
