// Folds and unfolds a net by the pointer.
//
// A plain drag opens or closes all hinges alike. Meanwhile the grabbed place runs along a curve; the opening is that of
// the curve's place nearest to the pointer. With Shift, only the hinge turns by which the grabbed face hangs on the
// others, and follows the pointer around its axis. A click with Shift lays it flat.
//
// The face on which the polyhedron was built never turns. A drag of one of its corners goes to the construction of the
// polyhedron, which may change its shape.

#include "constructions/drags.h"
#include "constructions/folding.h"
#include "loci/locus-sampler.h"

#include <memory>
#include <numbers>

using namespace names;

namespace de {

namespace {

constexpr double pi = std::numbers::pi;

// To 15 degrees or, without `fine`, flat or closed when it is nearly so.
double roundAngle(double angle, bool fine)
{
    constexpr double fine_step = pi / 12, near = pi / 45;
    const double step = fine ? fine_step : pi;
    const double rounded = step * std::floor(angle / step + 0.5);
    return fine || std::fabs(angle - rounded) < near ? rounded : angle;
}

// ---------------------------------------------------------------------------------------------- hinges

// What the pointer is at: a place on a face of a folded net, and the hinge of this face.
struct Grip {
    sDEObject* net = nullptr;
    DEPolynet3FoldingInfo folding{};
    sMKNetFoldingEdge hinge{};

    bool isReversed = false; // the hinge runs against its edge, as in mirrored solids

    explicit operator bool() const { return net; }
    bool isOnFixedFace() const { return hinge.face == mk().MKGetNetReferenceFace3(folding.net); }
    void update();
};

// A drag without Shift also moves the faces on which the hinge hangs. Finds it again for a drag that goes on with
// Shift.
void Grip::update()
{
    const Point3 start, end;
    const Plane3 plane;
    const PlaneSubset3 polygon;
    int type = 0;
    double normal[4];
    if (mk().MKGetNetEdgeVertices3(folding.net, hinge.face, hinge.edge, start, end) <= 0 ||
        mk().MKGetNetFace3(folding.net, hinge.twinFace, plane, polygon, &type, nullptr) <= 0 ||
        mk().MKGetPlaneDoubleCoordinates3(plane, normal) < 0)
        return;
    mk().MKGetPointDoubleCoordinates3(start, isReversed ? hinge.end : hinge.start);
    mk().MKGetPointDoubleCoordinates3(end, isReversed ? hinge.start : hinge.end);
    for (int i = 0; i < 3; ++i) hinge.normal[i] = isReversed ? -normal[i] : normal[i];
}

Grip findGrip(const DEPickVector& picked)
{
    for (int i = 0; i < picked.count; ++i) {
        sDEObject* object = picked.entries[i].objects[0];
        sDEObject* solid = solidOfFace(object);
        Grip grip{solid ? solid : object};
        sMKPickingRay ray = pickingRay(picked);
        if (getPolynet3FoldingInfo(grip.net, &grip.folding) &&
            mk().MKPickNetFoldingEdge3(grip.folding.net, &ray, &grip.hinge) > 0) {
            Grip updated = grip;
            updated.update();
            grip.isReversed = dot(vec(updated.hinge.normal), vec(grip.hinge.normal)) < 0;
            return grip;
        }
    }
    return {};
}

void turnHinge(const Grip& grip)
{
    mk().MKUpdateNetFoldingContextEdge3(grip.folding.net, &grip.hinge, grip.folding.foldingContext);
    DEScheduleOperate(grip.folding.relation);
}

// The hinge in space, as seen from the face that it hangs on.
struct Axis {
    Vec foot; // of the grabbed place
    Vec along, across, normal;

    // In which direction the turning face leaves the hinge.
    Vec arm(double angle) const { return std::cos(angle) * across - std::sin(angle) * normal; }

    // The angle of the face that would lie below the pointer. There is none when one looks across the axis, or when the
    // ray meets the plane in which the grabbed place turns behind the viewer.
    std::optional<double> angleBelow(const DEPickVector& ray) const
    {
        const double slope = dot(along, vec(ray.direction));
        const Vec way = vec(ray.origin) - foot;
        if (std::fabs(slope) < 1e-6) return std::nullopt;
        const double depth = -dot(way, along) / slope;
        const std::optional<Vec> aim = direction(way + depth * vec(ray.direction));
        if (depth < 0 || !aim) return std::nullopt;
        const double angle = std::atan2(-dot(normal, *aim), dot(across, *aim));
        return angle < 0 ? angle + 2 * pi : angle;
    }
};

std::optional<Axis> axisOf(const sMKNetFoldingEdge& hinge)
{
    const Vec start = vec(hinge.start), way = vec(hinge.end) - start;
    const std::optional<Vec> along = direction(way), normal = direction(vec(hinge.normal));
    if (!along || !normal) return std::nullopt;
    return Axis{start + hinge.position * way, *along, cross(*along, *normal), *normal};
}

// ---------------------------------------------------------------------------------------------- all hinges

// The curve on which the grabbed place runs while all hinges turn from closed to flat. Further on it would lead the net
// through the ground, and near to the pointer again. Only a net that is folded back already moves there.
class OpeningCurve {
  public:
    // False when the place can't be followed.
    bool start(const Grip& grip, const DEPickVector& ray)
    {
        DEPolynet3Info solid{};
        int type = 0;
        sMKPickingRay picking = pickingRay(ray);
        face_ = grip.hinge.face;
        double opening = 0;
        mk().MKGetNetFoldingContextFirstFixedFace3(grip.folding.foldingContext, &opening);
        first_ = opening > 1 ? 1 : 0;
        return getPolynet3Info(inputOf(grip.folding.relation, {in_polynet, 0}), &solid) &&
               mk().MKCopyNet3(solid.handle, net_) >= 0 &&
               mk().MKSetNetReferenceFace3(net_, mk().MKGetNetReferenceFace3(grip.folding.net)) > 0 &&
               mk().MKCopyNetFoldingContext3(grip.folding.foldingContext, context_) >= 0 &&
               mk().MKGetNetFace3(grip.folding.net, face_, plane_, polygon_, &type, nullptr) > 0 &&
               mk().MKPickPointOnPlane3(plane_, &picking, grabbed_) > 0 &&
               curve_.setFunction(placeAt, this, DE_MAX_PICKING_DEPTH3) > 0;
    }

    std::optional<double> openingBelow(const DEPickVector& ray, bool fine)
    {
        const Real t;
        double found = 0;
        sMKPickingRay picking = pickingRay(ray);
        if (curve_.discretize(nullptr) <= 0 || curve_.pickPointOn(&picking, t) <= 0 ||
            mk().MKGetRealDoubleValue(t, &found) < 0)
            return std::nullopt;
        return roundAngle((first_ + found) * pi, fine) / pi;
    }

  private:
    static int placeAt(double t, double* place, void* data)
    {
        const auto& self = *static_cast<const OpeningCurve*>(data);
        int type = 0;
        if (mk().MKUpdateNetFoldingContextGlobal3(self.net_, self.first_ + t, self.context_) <= 0 ||
            mk().MKOperateNetFoldingContext3(self.context_, self.net_) <= 0 ||
            mk().MKGetNetFace3(self.net_, self.face_, self.plane_, self.polygon_, &type, nullptr) <= 0 ||
            mk().MKGetPointFromPlaneParameter3(self.grabbed_, self.plane_, self.place_) <= 0)
            return 0;
        const std::optional<Vec> found = placeOf(self.place_);
        if (found) std::ranges::copy(found->homogeneous(), place);
        return found.has_value();
    }

    Net3 net_;
    NetFoldingContext3 context_;
    int face_ = -1;
    double first_ = 0; // opening
    Plane3 plane_;
    PlaneSubset3 polygon_;
    PlaneParameter3 grabbed_;
    Point3 place_;
    MKLocus1D curve_;
};

// ---------------------------------------------------------------------------------------------- the drag

struct FoldingDrag {
    Grip grip;
    OpeningCurve curve;
    bool hasCurve = false;

    sDEObject* delegate = nullptr; // the construction of the polyhedron, when it takes the drag
    void* delegateData = nullptr;

    int handOn(DEProcessManipulatorInput& input)
    {
        void* const own = std::exchange(input.data, delegateData);
        const int answer = DEProcessMessage(delegate, process_manipulator_input, &input);
        delegateData = std::exchange(input.data, own);
        return answer;
    }
};

// Whether the face below the pointer hides the point, which then only shines through.
bool covers(const Grip& grip, sMKPoint3* point, const DEPickVector& ray)
{
    const Plane3 plane;
    const PlaneSubset3 polygon;
    const PlaneParameter3 below;
    int type = 0;
    sMKPickingRay picking = pickingRay(ray);
    const std::optional<Vec> place = placeOf(point);
    return place && grip && mk().MKGetNetFace3(grip.folding.net, grip.hinge.face, plane, polygon, &type, nullptr) > 0 &&
           mk().MKIsPointOnPlane3(point, plane) == 0 && mk().MKPickPointOnPlane3(plane, &picking, below) > 0 &&
           picking.depth < dot(*place - vec(ray.origin), vec(ray.direction));
}

bool grabsFixedCorner(sMKNet3* net, const Grip& grip, const DEPickVector& ray)
{
    constexpr int reference_face = -1;
    sMKPickingRay picking = pickingRay(ray);
    sMKNetElement element{reference_face, -1};
    const Point3 corner;
    return mk().MKPickNetFaceElement3(net, MK_CORNER, &picking, &element) == 1 &&
           !(mk().MKGetNetVertex3(net, element.face, element.element, corner) > 0 && covers(grip, corner, ray));
}

// Null when there is nothing to drag.
std::shared_ptr<FoldingDrag> startDrag(sDEObject* relation, DEProcessManipulatorInput& input, const DEPickVector& ray)
{
    DEPolynet3Info net{};
    if (!getPolynet3Info(inputOf(relation, {out_polynet, 0}), &net)) return nullptr;
    auto drag = std::make_shared<FoldingDrag>();
    drag->grip = findGrip(ray);
    if (grabsFixedCorner(net.handle, drag->grip, ray)) {
        drag->delegate = DEGetControllingRelation(inputOf(relation, {in_polynet, 0}, false));
        if (drag->delegate && drag->handOn(input) <= 0) drag->delegate = nullptr;
    }
    if (!drag->delegate && (!drag->grip || drag->grip.isOnFixedFace())) return nullptr;
    drag->hasCurve = drag->grip && drag->curve.start(drag->grip, ray);
    return drag;
}

void moveHinge(Grip& grip, const DEPickVector& ray, bool fine)
{
    grip.update();
    const std::optional<Axis> axis = axisOf(grip.hinge);
    const std::optional<double> angle = axis ? axis->angleBelow(ray) : std::nullopt;
    grip.hinge.angle = roundAngle(angle.value_or(grip.hinge.angle), fine);
    turnHinge(grip);
}

void moveAll(FoldingDrag& drag, const DEPickVector& ray, bool fine)
{
    const auto& [net, context, relation] = drag.grip.folding;
    // Beside a hinge that is flat in the polyhedron itself, the opening changes nothing that one could follow.
    if (!drag.hasCurve || std::fabs(drag.grip.hinge.restAngle - pi) < 1e-5) return;
    const std::optional<double> opening = drag.curve.openingBelow(ray, fine);
    if (!opening) return;
    mk().MKUpdateNetFoldingContextGlobal3(net, *opening, context);
    DEScheduleOperate(relation);
}

int showDrag(const FoldingDrag& drag, DEProcessManipulatorInput& input)
{
    input.target = drag.grip.net;
    input.event->cursor = DEDragCursor;
    return 1;
}

int drag(sDEObject* relation, DEProcessManipulatorInput& input)
{
    using Drag = std::shared_ptr<FoldingDrag>;
    const DEPickVector* ray = rayOf(input.event);
    if (!input.data && input.event->kind != DEDragStartEvent) return 0;
    return followDrag<Drag>(
        input,
        [&]() -> std::optional<Drag> {
            input.data = nullptr;
            Drag started = ray ? startDrag(relation, input, *ray) : nullptr;
            if (!started) return std::nullopt;
            return started;
        },
        [&](const Drag& drag) {
            const unsigned keys = input.event->modifiers;
            if (!ray) return 0;
            if (drag->delegate && !(keys & DE_MODIFIER_SHIFT)) return drag->handOn(input);
            if (!drag->grip) return 0;
            if (keys & DE_MODIFIER_SHIFT)
                moveHinge(drag->grip, *ray, keys & DE_MODIFIER_ALT);
            else
                moveAll(*drag, *ray, keys & DE_MODIFIER_ALT);
            return showDrag(*drag, input);
        },
        [&](const Drag& drag) {
            if (drag->delegate) drag->handOn(input);
            return showDrag(*drag, input);
        });
}

// ---------------------------------------------------------------------------------------------- without a drag

// The axis, the place below the pointer, and the circle on which it would turn.
bool showHinge(const sMKNetFoldingEdge& hinge, sDEObject* line, sDEObject* point, sDEObject* circle)
{
    const std::optional<Axis> axis = axisOf(hinge);
    const Point3 start, end;
    sMKLine3* lineHandle = getMKHandle<sMKLine3>(line);
    sMKPoint3* place = pointToFill(point);
    DEConic3Info conic{};
    if (!axis || !place || !lineHandle || !circle || DEProcessMessage(circle, get_conic3_info, &conic) <= 0)
        return false;
    conic.type = DECircle;
    return mk().MKSetPointDoubleCoordinates3(hinge.start, start) >= 0 &&
           mk().MKSetPointDoubleCoordinates3(hinge.end, end) >= 0 &&
           mk().MKGetLineByTwoPoints3(start, end, lineHandle) > 0 &&
           mk().MKSetPointDoubleCoordinates3(
               (axis->foot + hinge.distance * axis->arm(hinge.angle)).homogeneous().data(), place) >= 0 &&
           mk().MKGetCircleByAxisAndPoint3(lineHandle, place, conic.conic) > 0 &&
           mk().MKGetPlaneOfConic3(conic.conic, conic.plane) > 0 &&
           DEProcessMessage(circle, set_conic3_info, &conic) > 0;
}

int hover(const Grip& grip, DEProcessManipulatorInput& input)
{
    if (input.hints) {
        std::array<sDEObject*, 3> shown;
        std::ranges::transform(std::array{line3, point3, conic3}, shown.begin(),
                               [&](int classId) { return DECreateObject(classId, input.document, nullptr); });
        const bool isShown = showHinge(grip.hinge, shown[0], shown[1], shown[2]);
        for (sDEObject* object : shown)
            if (isShown)
                setDefined(object, true);
            else if (object)
                DEDestroyObject(object);
        if (isShown) pass(input.hints, shown);
    }
    input.target = grip.net;
    input.tip = textId("arrow_hover", "manipulation");
    input.event->cursor = DEHandCursor;
    return 1;
}

} // namespace

int foldByPointer(sDEObject* relation, DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    const int kind = input.event->kind;
    if (kind != DEClickEvent && kind != DEMoveEvent) return drag(relation, input);
    const DEPickVector* ray = rayOf(input.event);
    Grip grip = ray ? findGrip(*ray) : Grip{};
    const bool isAlone = input.event->modifiers & DE_MODIFIER_SHIFT; // the hinge, and not all of them
    if (!grip || (grip.isOnFixedFace() && !isAlone)) return 0;
    if (kind == DEMoveEvent) return hover(grip, input);
    if (!isAlone) return 0;
    grip.hinge.angle = pi;
    turnHinge(grip);
    return 1;
}

} // namespace de
