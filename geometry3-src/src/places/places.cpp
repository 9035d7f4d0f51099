#include "places/places.h"

#include "places/subsets.h"

#include <cwchar>

using namespace names;

namespace de {

bool readSupport(sDEObject* object, DESubline3Info& line)
{
    return getSubline3Info(object, &line);
}
bool readSupport(sDEObject* object, DESubplane3Info& plane)
{
    const bool isPlane = object && isDefined(object) && (isA(object, plane3) || isA(object, subplane3));
    return isPlane && DEProcessMessage(object, get_subplane3_info, &plane) >= 0;
}
bool readSupport(sDEObject* object, DESubconic3Info& conic)
{
    return getSubconic3Info(object, &conic);
}
bool readSupport(sDEObject* object, DEQuadric3Info& quadric)
{
    return isA(object, quadric3) && isDefined(object) && DEProcessMessage(object, get_quadric3_info, &quadric) > 0;
}
bool readSupport(sDEObject* object, DELocus1D3Info& locus)
{
    return getLocus1D3Info(object, &locus);
}
bool readSupport(sDEObject* object, DEPolynet3Info& net)
{
    return getPolynet3Info(object, &net);
}

namespace {

int inReach(int hit, const sMKPickingRay& ray)
{
    return hit > 0 ? isInReach(ray.depth) : hit;
}

} // namespace

// ---------------------------------------------------------------------------------------------- lines

int PlaceOnLine::pick(const Support& line, sMKPickingRay& ray)
{
    return isPointLike(line) ? 0 : inReach(mk().MKPickPointOnLine3(line.line, &ray, pos), ray);
}

int PlaceOnLine::moveTo(const Support& line, sMKPoint3* point)
{
    const Point3 foot;
    const Real distance;
    if (isPointLike(line)) return 0;
    const int found = mk().MKGetDistanceBetweenPointAndLine3(point, line.line, nullptr, foot, distance);
    return found > 0 ? mk().MKGetParameterFromLinePoint3(foot, line.line, pos) : found;
}

int PlaceOnLine::settle(const Support& line)
{
    return line.subset ? mk().MKProjectParameterOnLineSubset3(pos, line.subset, line.line) : 1;
}

// On a segment that has become too short the place moves to its end, and stays there when it grows again.
int PlaceOnLine::getPoint(sDEObject* object, const Support& line, sMKPoint3* point)
{
    if (isPointLike(line)) {
        sMKPoint3* only = pointOfSubline(object, line);
        return only && mk().MKCopyPoint3(only, point) >= 0;
    }
    return settle(line) < 0 ? -1 : mk().MKGetPointFromLineParameter3(pos, line.line, point);
}

// ---------------------------------------------------------------------------------------------- planes

namespace {

bool carriesPlaces(const DESubplane3Info& plane)
{
    return plane.type == DETriangle || plane.type == DEConvexPolygon || plane.type == DECollapsedPolygon;
}

} // namespace

int PlaceOnPlane::pick(const Support& plane, sMKPickingRay& ray)
{
    return inReach(mk().MKPickPointOnPlane3(plane.plane, &ray, pos), ray);
}

int PlaceOnPlane::moveTo(const Support& plane, sMKPoint3* point)
{
    const Point3 foot;
    const Real distance;
    const int found = mk().MKGetDistanceBetweenPointAndPlane3(point, plane.plane, nullptr, foot, distance);
    return found > 0 ? mk().MKGetParameterFromPlanePoint3(foot, plane.plane, pos) : found;
}

int PlaceOnPlane::settle(const Support& plane)
{
    if (plane.subset && mk().MKProjectParameterOnPlaneSubset3(pos, plane.subset, plane.plane) < 0) return -1;
    carried = carriesPlaces(plane);
    if (!carried) return mk().MKResetPolygonParameter3(polypos) < 0 ? -1 : 1;
    const Point3 point;
    const int found = mk().MKGetPointFromPlaneParameter3(pos, plane.plane, point);
    return found > 0 ? mk().MKGetParameterFromPolygonPoint3(plane.plane, plane.subset, point, polypos) : found;
}

// A polygon that gets a dent stops to carry the place along, and begins again when it loses the dent. What places the
// point next must then be right. When it gains or loses a corner in a drag, as sections do, its corners can't tell any
// more where the place was: it stays at the point that was computed last. Where another part of a plane no longer
// reaches the place, the nearest one that it covers stands in for it.
int PlaceOnPlane::getPoint(sDEObject* object, const Support& plane, sMKPoint3* point)
{
    if (plane.type == DECollapsedPolygon) // for a moment, so nothing is taken over from there
        return mk().MKGetPointFromPolygonParameter3(polypos, plane.plane, plane.subset, point);
    if (carriesPlaces(plane)) {
        int now = 0;
        mk().MKGetNumberOfSubplaneVertices3(plane.plane, plane.subset, &now);
        const int before = std::exchange(corners, now);
        const bool changes = before && before != now && hasState(DEGetOwner(object), DEInMotion);
        if (!carried || (changes && moveTo(plane, point) > 0)) settle(plane);
        const int found = mk().MKGetPointFromPolygonParameter3(polypos, plane.plane, plane.subset, point);
        return found > 0 ? mk().MKGetParameterFromPlanePoint3(point, plane.plane, pos) : found;
    }
    carried = false;
    if (!plane.subset) return mk().MKGetPointFromPlaneParameter3(pos, plane.plane, point);
    inside.get() = pos;
    if (mk().MKProjectParameterOnPlaneSubset3(inside.get(), plane.subset, plane.plane) < 0) return -1;
    return mk().MKGetPointFromPlaneParameter3(inside.get(), plane.plane, point);
}

bool isSeenFromEdge(const Vec& normal, const DEPickVector& ray)
{
    constexpr double level = 1e-9; // only where the whole view looks along the plane, not on the horizon of another
    const Vec sight = vec(ray.direction);
    return std::fabs(dot(normal, sight)) <= level * length(normal) * length(sight);
}

Vec slideAcross(const Vec& normal, const Vec& place, const DEPickVector& ray)
{
    const Vec across = direction(cross(normal, vec(ray.direction))).value_or(Vec{});
    return place + dot(vec(ray.origin) - place, across) * across;
}

int slidePlace(sDEObject* object, PlaceOnPlane& place, const DEPickVector& ray)
{
    const Point3 point;
    double c[4];
    sMKPlane3* plane = getMKPlane3(object);
    if (!plane || mk().MKGetPlaneDoubleCoordinates3(plane, c) < 0) return 0;
    const std::optional<Vec> old = getPointAt(object, place, point) > 0 ? placeOf(point) : vec(ray.origin);
    if (!old) return 0;
    const auto moved = slideAcross(vec(c), *old, ray).homogeneous();
    return mk().MKSetPointDoubleCoordinates3(moved.data(), point) < 0 ? -1 : movePlace(object, place, point);
}

template <> int pickPlace(sDEObject* object, PlaceOnPlane& kept, const DEPickVector& picked)
{
    double c[4];
    sMKPlane3* plane = getMKPlane3(object);
    if (plane && mk().MKGetPlaneDoubleCoordinates3(plane, c) >= 0 && isSeenFromEdge(vec(c), picked))
        return slidePlace(object, kept, picked);
    sMKPickingRay ray = pickingRay(picked);
    return choosePlace(object, kept,
                       [&](PlaceOnPlane& found, const DESubplane3Info& support) { return found.pick(support, ray); });
}

// ---------------------------------------------------------------------------------------------- conics

namespace {

bool isArc(const DESubconic3Info& conic)
{
    return conic.subset && conic.type == DECircleArc && conic.nPoints == 3;
}

bool covers(const DESubconic3Info& conic, const ConicParameter3& place)
{
    return !conic.subset || mk().MKIsParameterInConicSubset3(place, conic.conic, conic.subset) > 0;
}

} // namespace

// The kernel takes the place nearest to where the ray meets the conic's plane. Seen from the side, a conic looks like a
// piece of a line, and that is far from where the user points, or nowhere. The angle of view alone chooses between the
// two ways, or a dragged point would jump where one takes over from the other.
int PlaceOnConic::pick(const Support& conic, sMKPickingRay& ray)
{
    constexpr double edge_on = 0.07; // the sine of 4 degrees
    double plane[4];
    const bool hasPlane = mk().MKGetPlaneOfConic3(conic.conic, flat.get()) > 0 &&
                          mk().MKGetPlaneDoubleCoordinates3(flat.get(), plane) >= 0;
    const std::optional<Vec> normal = hasPlane ? direction(vec(plane)) : std::nullopt;
    if (normal && std::fabs(dot(*normal, vec(ray.direction))) < edge_on && pickFromTheSide(conic, *normal, ray))
        return 1;
    return inReach(mk().MKPickPointOnConic3(conic.conic, &ray, pos), ray);
}

// Of the places over or under which the ray passes: the first one that the object covers.
// Beside a closed conic it is the end on that side.
bool PlaceOnConic::pickFromTheSide(const Support& conic, const Vec& normal, sMKPickingRay& ray)
{
    const Vec origin = vec(ray.origin), forward = vec(ray.direction), across = cross(forward, normal);
    const double upright[4] = {across.x, across.y, across.z, -dot(across, origin)};
    if (mk().MKSetPlaneDoubleCoordinates3(upright, side.get()) < 0) return false;

    int count = mk().MKGetPointsByPlaneAndConic3(side.get(), conic.conic, first.get(), second.get());
    if (count == 0 && mk().MKGetCenterOfConic3(conic.conic, first.get()) > 0)
        if (const auto center = placeOf(first.get())) {
            const Vec beside = *center + dot(origin - *center, across) / dot(across, across) * across;
            count = mk().MKSetPointDoubleCoordinates3(beside.homogeneous().data(), first.get()) >= 0;
        }
    std::optional<std::pair<bool, double>> best;
    for (int i = 0; i < count; ++i) {
        const Point3& point = i ? second.get() : first.get();
        const auto place = placeOf(point);
        if (!place || mk().MKGetParameterFromConicPoint3(point, conic.conic, other.get()) <= 0) continue;
        const double depth = dot(*place - origin, forward);
        const std::pair rank{!covers(conic, other.get()), isFarther ? -depth : depth};
        if (!isInReach(depth) || (best && rank >= *best)) continue;
        best = rank;
        pos = other.get();
        ray.depth = depth;
    }
    return best.has_value();
}

int PlaceOnConic::moveTo(const Support& conic, sMKPoint3* point)
{
    return mk().MKGetParameterFromConicPoint3(point, conic.conic, pos);
}

int PlaceOnConic::settle(const Support& conic)
{
    if (conic.subset && mk().MKProjectParameterOnConicSubset3(pos, conic.subset, conic.conic) < 0) return -1;
    if (!isArc(conic)) return 1;
    const Point3 point;
    const int found = mk().MKGetPointFromConicParameter3(pos, conic.conic, point);
    return found > 0 ? mk().MKGetParameterFromCircleArcPoint3(conic.conic, conic.subset, point, arcpos) : found;
}

// Where a section no longer reaches the place, its nearest end stands in for it.
int PlaceOnConic::getPoint(sDEObject*, const Support& conic, sMKPoint3* point)
{
    if (!conic.subset) return mk().MKGetPointFromConicParameter3(pos, conic.conic, point);
    if (!isArc(conic)) {
        other.get() = pos;
        if (mk().MKProjectParameterOnConicSubset3(other.get(), conic.subset, conic.conic) < 0) return -1;
        return mk().MKGetPointFromConicParameter3(other.get(), conic.conic, point);
    }
    return mk().MKGetPointFromCircleArcParameter3(arcpos, conic.conic, conic.subset, conic.points[0], conic.points[1],
                                                  conic.points[2], point);
}

// ---------------------------------------------------------------------------------------------- quadrics, loci

namespace {

// The place at another height on the same generator of a cone or cylinder. None at the apex, where all of them meet.
std::optional<Vec> slide(const DEQuadric3Info& quadric, const Height& height, const Vec& place, double to)
{
    const double from = height.of(place);
    if (quadric.type != DECone) return place + (to - from) * height.way;
    const auto apex = placeOf(quadric.vertex);
    const double top = apex ? height.of(*apex) : from;
    if (!std::isfinite(from) || isZero(top - from)) return {};
    return place + (to - from) / (top - from) * (*apex - place);
}

} // namespace

// The kernel also finds the outline that the ray passes by. It counts only close to the ray. Those who look into an
// open end of a cone or cylinder point at the wall behind it, not at where the nearer wall would be if it went on. What
// lies beyond both stops at the rim.
int PlaceOnQuadric::pick(const Support& quadric, sMKPickingRay& ray)
{
    constexpr double any_depth = 1e7, beyond = 1e-10;
    const auto isOnPart = [&](const QuadricParameter3& place) {
        return mk().MKGetPointFromQuadricParameter3(place, quadric.quadric, hit.get()) > 0 &&
               isInside(hit.get(), quadric, start.get(), end.get()) > 0;
    };
    ray.depth = any_depth;
    const int found = mk().MKPickPointOnQuadric3(quadric.quadric, &ray, pos);
    if (found <= 0) return found;
    if (ray.distance > DE_PICKING_DISTANCE3) return 0;
    const bool isSeen = isOnPart(pos);
    if (isSeen && !isFarther) return 1;
    const Vec origin = vec(ray.origin) + (ray.depth + beyond) * vec(ray.direction);
    sMKPickingRay inner{&origin.x, ray.direction, 0, any_depth};
    QuadricParameter3 behind;
    if (mk().MKPickPointOnQuadric3(quadric.quadric, &inner, behind) > 0 && inner.distance == 0 &&
        (isOnPart(behind) || (isFarther && !isSeen))) {
        pos = std::move(behind);
        ray.depth += beyond + inner.depth;
    }
    if (isOnPart(pos)) return 1;
    const auto place = placeOf(hit.get());
    const std::optional<Height> scale = heightOf(quadric, start.get(), end.get());
    if (place && scale) takeOver(quadric, slide(quadric, *scale, *place, scale->of(*place) < 0.5 ? 0 : 1));
    return 1;
}

bool PlaceOnQuadric::takeOver(const Support& quadric, const std::optional<Vec>& place)
{
    QuadricParameter3 found;
    if (!place || mk().MKSetPointDoubleCoordinates3(place->homogeneous().data(), hit.get()) < 0 ||
        mk().MKGetParameterFromQuadricPoint3(hit.get(), quadric.quadric, found) <= 0)
        return false;
    pos = std::move(found);
    return true;
}

int PlaceOnQuadric::getPoint(sDEObject*, const Support& quadric, sMKPoint3* point)
{
    const int found = mk().MKGetPointFromQuadricParameter3(pos, quadric.quadric, point);
    const std::optional<Height> scale = found > 0 ? heightOf(quadric, start.get(), end.get()) : std::nullopt;
    const auto place = scale ? placeOf(point) : std::nullopt;
    const double now = place ? scale->of(*place) : NAN;
    if (!std::isfinite(now)) return found;
    if (!height) height = now;
    if (isZero(now - *height) || !takeOver(quadric, slide(quadric, *scale, *place, *height))) return found;
    return mk().MKCopyPoint3(hit.get(), point) < 0 ? -1 : found;
}

bool readPlaceOnQuadric(PlaceOnQuadric& place, const wchar_t* text)
{
    double height = 0;
    const wchar_t* end = text ? std::wcschr(text, L')') : nullptr;
    place.height = end && readText(end + 1, height) ? std::optional(height) : std::nullopt;
    return readPlace<&PlaceOnQuadric::pos>(place, text);
}

int PlaceOnLocus::pick(const Support& locus, sMKPickingRay& ray)
{
    return inReach(locus.locus->pickPointOn(&ray, pos), ray);
}

int PlaceOnLocus::getPoint(sDEObject*, const Support& locus, sMKPoint3* point)
{
    return locus.locus->getPointFromParameter(pos, point);
}

// ---------------------------------------------------------------------------------------------- edges

std::wstring numbersText(std::span<const int> numbers)
{
    std::wstring text;
    for (const int number : numbers) text += (text.empty() ? L'(' : L',') + std::to_wstring(number);
    return text + L')';
}

bool readNumbers(const wchar_t* text, std::span<int> numbers)
{
    if (!text) return false;
    const auto skip = [&](wchar_t sign) {
        DESkipSpaces(text, &text);
        return *text == sign && text++;
    };
    for (size_t i = 0; i < numbers.size(); ++i) {
        int found = 0;
        if (!skip(i ? L',' : L'(') || DEParseInt(text, &text, &found) <= 0) return false;
        numbers[i] = found;
    }
    return skip(L')');
}

// The nearest edge of the face below the pointer or, beside the polyhedron, of all.
int PlaceOnEdge::pick(const Support& net, sMKPickingRay& ray)
{
    sMKPickingRay fresh = ray;
    const bool isOnFace = mk().MKPickNetElement3(net.handle, MK_FACE, &fresh, &edge) > 0;
    fresh = ray;
    const int found = isOnFace ? mk().MKPickNetFaceElement3(net.handle, MK_EDGE, &fresh, &edge)
                               : mk().MKPickNetElement3(net.handle, MK_EDGE, &fresh, &edge);
    const Line3 line;
    const LineSubset3 segment;
    if (found <= 0) return found;
    if (mk().MKGetNetEdge3(net.handle, edge.face, edge.element, line, segment) <= 0) return 0;
    mk().MKNameNetElement3(net.handle, MK_EDGE, &edge); // it may get another number in a cut solid
    return mk().MKPickPointOnLine3(line, &ray, pos);
}

// The edge may have gone when the polyhedron changed. There is always a first one.
int PlaceOnEdge::getPoint(sDEObject*, const Support& net, sMKPoint3* point)
{
    const Line3 line;
    const LineSubset3 segment;
    sMKNetElement now = edge;
    const bool isFound = mk().MKFindNetElement3(net.handle, MK_EDGE, &now) > 0 &&
                         mk().MKGetNetEdge3(net.handle, now.face, now.element, line, segment) > 0;
    if (!isFound && mk().MKGetNetEdge3(net.handle, 0, 0, line, segment) <= 0) return 0;
    if (mk().MKProjectParameterOnLineSubset3(pos, segment, line) < 0) return -1;
    return mk().MKGetPointFromLineParameter3(pos, line, point);
}

} // namespace de
