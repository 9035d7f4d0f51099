#include "constructions/turned-figures.h"

using namespace names;

namespace de {

// ---------------------------------------------------------------------------------------------- the kept corner

namespace {

// The place from the arm, and the position from the place.
bool placeCorner(Corner& corner, sMKPoint3* center)
{
    return mk().MKGetPointSumOfPointAndVector3(center, corner.arm, corner.place) > 0;
}
bool findPosition(Corner& corner, sMKPlane3* plane)
{
    return mk().MKGetParameterFromPlanePoint3(corner.place, plane, corner.position) > 0;
}

} // namespace

sMKPoint3* settleCorner(Corner& corner, sMKPlane3* plane, sMKPoint3* center, sMKPoint3* point)
{
    if (point) return mk().MKGetVectorByTwoPoints3(center, point, corner.arm) > 0 ? point : nullptr;
    if (!placeCorner(corner, center)) return nullptr;
    const int isInPlane = mk().MKIsPointOnPlane3(corner.place, plane);
    const bool settled = isInPlane == 1
                             ? findPosition(corner, plane)
                             : isInPlane == 0 &&
                                   mk().MKGetPointFromPlaneParameter3(corner.position, plane, corner.place) > 0 &&
                                   mk().MKGetVectorByTwoPoints3(center, corner.place, corner.arm) > 0;
    return settled ? static_cast<sMKPoint3*>(corner.place) : nullptr;
}

bool writeCorner(sDEObject* relation, const Corner& corner, std::wstring& text)
{
    if (DEGetAttributeElement(relation, in_point, 0)) return false;
    text += corner.position.text() + corner.arm.text();
    return true;
}

bool readCorner(Corner& corner, const wchar_t* text)
{
    const PlaneParameter3 position;
    const Vector3 arm;
    const wchar_t* end = nullptr;
    if (!text || mk().MKParsePlaneParameter3(position, text, &end) < 0 || mk().MKParseVector3(arm, end, &end) < 0)
        return false;
    corner.position = position;
    corner.arm = arm;
    return true;
}

int describeTurned(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request,
                   std::string_view withKeptCorner, std::string_view inPolygon)
{
    std::string_view key = construction.key;
    if (isA<subplane3>(inputOf(relation, {in_plane, 0}, false))) key = inPolygon;
    if (!DEGetAttributeElement(relation, in_point, 0)) key = withKeptCorner;
    return describe(relation, construction, request, key);
}

// ---------------------------------------------------------------------------------------------- the tool

namespace {

enum Input { Plane, Center, Point };

int placeOfNewest(const Picks& picks)
{
    const DEPickVector* pick = picks.input.event ? picks.input.event->pickVector : nullptr;
    const int entry = picks.input.pickIndex;
    return pick && entry >= 0 && entry < pick->count ? pick->entries[entry].type : -1;
}

} // namespace

int isInPickedPlane(const Picks& picks)
{
    for (const int point : {Center, Point})
        if (picks[point] && !isFoundOn(picks[point], picks[Plane])) return picks.refuse("outside_plane");
    return !picks[Point] || placeOfNewest(picks) != DEPickNothing;
}

std::string_view textForPolygon(const Picks& picks, std::string_view text)
{
    return picks.newest == Plane && isA<subplane3>(picks[Plane]) ? text : "";
}

void keepPickedCorner(const Picks& picks, sDEObject* relation, Corner& corner)
{
    sDEObject* maker = DEGetControllingRelation(picks[Point]);
    if (placeOfNewest(picks) != DEPickPointOnSurface || !isA<free_point_on_plane3>(maker) ||
        areOutputsEqual(inputOf(maker, {in_plane, 0}), picks[Plane]) <= 0)
        return;
    sMKPoint3 *center = getMKPoint3(picks[Center]), *point = getMKPoint3(picks[Point]);
    sMKPlane3* plane = getMKPlane3(inputOf(relation, {in_plane, 0}));
    if (!center || !point || !plane || mk().MKGetVectorByTwoPoints3(center, point, corner.arm) <= 0 ||
        mk().MKGetParameterFromPlanePoint3(point, plane, corner.position) <= 0)
        return;
    DEClearAttribute(relation, in_point);
    picks.input.flags |= 1; // the point was only the clicked place, and isn't needed any more
}

// ---------------------------------------------------------------------------------------------- the drag

std::optional<Vec> normalOf(sMKPlane3* plane)
{
    double coordinates[4];
    if (mk().MKGetPlaneDoubleCoordinates3(plane, coordinates) < 0) return std::nullopt;
    return direction(vec(coordinates));
}

std::optional<Vec> armBelow(const TurnedFigure& figure, const DEPickVector& ray, const Vec& corner)
{
    const PlaneParameter3 position;
    sMKPickingRay picking = pickingRay(ray);
    const std::optional<Vec> center = placeOf(figure.center), normal = normalOf(figure.plane);
    if (center && normal && isSeenFromEdge(*normal, ray)) return slideAcross(*normal, *center + corner, ray) - *center;
    if (!center || mk().MKPickPointOnPlane3(figure.plane, &picking, position) != 1 || !isInReach(picking.depth))
        return std::nullopt;
    return vec(ray.origin) + picking.depth * vec(ray.direction) - *center;
}

namespace {

// The point must be free, and must not carry the plane or the centre with it.
bool isFreeToTurn(sDEObject* relation, sDEObject* point)
{
    if (!isFreePointRelation(DEGetControllingRelation(point))) return false;
    const ObjectSet followers = withOutputs({&point, 1});
    return std::ranges::none_of(std::array{in_plane, in_center, in_line}, [&](int attribute) {
        return followers.contains(inputOf(relation, {attribute, 0}, false));
    });
}

} // namespace

int startTurn(const TurnedFigure& figure, const std::optional<Vec>& grabbed, Turn& turn)
{
    sDEObject* point = inputOf(figure.relation, {in_point, 0}, false);
    if (point && !isFreeToTurn(figure.relation, point)) return 0;

    double arm[3];
    if (mk().MKGetVectorDoubleCoordinates3(figure.corner.arm, arm) < 0) return -1;
    const std::optional<Vec> normal = normalOf(figure.plane);
    if (!normal || !grabbed) return 0;
    turn.normal = *normal;
    if (const double square = dot(*grabbed, *grabbed); square >= 1e-10) {
        turn.along = dot(*grabbed, vec(arm)) / square;
        turn.across = dot(cross(*normal, *grabbed), vec(arm)) / square;
    }
    return 1;
}

int followTurn(const TurnedFigure& figure, const std::optional<Vec>& grabbed, const Turn& turn)
{
    // Beyond the horizon, and at the centre, the figure stays as it is.
    if (!grabbed || length(*grabbed) <= 1e-8) return 1;
    const Vec arm = turn.along * *grabbed + turn.across * cross(turn.normal, *grabbed);
    const double components[3] = {arm.x, arm.y, arm.z};
    if (mk().MKSetVectorDoubleCoordinates3(components, figure.corner.arm) < 0) return -1;

    if (sDEObject* point = inputOf(figure.relation, {in_point, 0}, false)) {
        const std::optional<Vec> center = placeOf(figure.center);
        sDEObject* free = DEGetControllingRelation(point);
        if (!center || !isFreePointRelation(free)) return 0;
        moveFreePoint(free, *center + arm, turn.normal);
        return 1;
    }
    if (!placeCorner(figure.corner, figure.center) || !findPosition(figure.corner, figure.plane)) return -1;
    DEScheduleOperate(figure.relation);
    return 1;
}

} // namespace de
