#include "constructions/drags.h"

#include <limits>

using namespace names;

namespace de {

// ---------------------------------------------------------------------------------------------- places on a ray

namespace {

constexpr double smallest_slope = 0.001; // of a ray that can choose a place on a plane or a line

std::optional<Vec> placeAt(const DEPickVector& ray, double depth)
{
    if (!isInReach(depth)) return {};
    return vec(ray.origin) + depth * vec(ray.direction);
}

} // namespace

bool isHorizontal(const DEPickVector& ray)
{
    return std::fabs(ray.direction[2]) < smallest_slope;
}

std::optional<Vec> placeAtHeight(const DEPickVector& ray, double height)
{
    if (isHorizontal(ray)) return {};
    std::optional<Vec> place = placeAt(ray, (height - ray.origin[2]) / ray.direction[2]);
    if (place) place->z = height;
    return place;
}

std::optional<Vec> placeBesideLine(const DEPickVector& ray, double x, double y)
{
    const auto& [dx, dy, dz] = ray.direction;
    const double slope = dx * dx + dy * dy;
    if (slope < smallest_slope) return {};
    return placeAt(ray, ((x - ray.origin[0]) * dx + (y - ray.origin[1]) * dy) / slope);
}

std::optional<Vec> placeOnLine(const DEPickVector& ray, double x, double y)
{
    const std::optional<Vec> place = placeBesideLine(ray, x, y);
    if (!place) return {};
    return Vec{x, y, place->z};
}

bool isGrabbed(const Vec& corner, const Vec& centre, const DEPickVector& ray)
{
    constexpr double farthest = 0.2, part = 0.25; // of a small figure
    const double reach = std::min(farthest, part * length(corner - centre));
    return length(cross(corner - vec(ray.origin), vec(ray.direction))) <= reach;
}

std::optional<Vec> pickCorner(sDEObject* relation, const Vec& centre, const DEPickVector& ray)
{
    DEPolynet3Info solid{};
    sMKNetElement picked{-1, -1};
    sMKPickingRay picking = pickingRay(ray);
    const Point3 corner;
    if (!getPolynet3Info(inputOf(relation, {out_polynet, 0}), &solid) ||
        mk().MKPickNetElement3(solid.handle, MK_CORNER, &picking, &picked) <= 0 ||
        mk().MKGetNetVertex3(solid.handle, picked.face, picked.element, corner) <= 0)
        return std::nullopt;
    const std::optional<Vec> place = placeOf(corner);
    return place && isGrabbed(*place, centre, ray) ? place : std::nullopt;
}

void showArrow(const DEProcessManipulatorInput& input, const Vec& place, const Vec& direction)
{
    showHint(input, arrowhint3, set_arrowhint_info,
             DEArrowHint3Info{.direction = {direction.x, direction.y, direction.z}}, place);
}

// ---------------------------------------------------------------------------------------------- free points

namespace {

// A bound point takes the first hit of a ray. It begins a little before the place, so that rounding doesn't put the
// place behind it.
bool sendRay(sDEObject* relation, const Vec& place, const Vec& direction)
{
    const std::array origin = (place - 1e-6 * direction).homogeneous(), way = direction.homogeneous();
    DEPickVector ray{};
    ray.rayValid = 1;
    std::copy_n(origin.begin(), 3, ray.origin);
    std::copy_n(way.begin(), 3, ray.direction);
    return DEProcessMessage(relation, set_position_from_pick_vector, &ray) > 0;
}

double distanceFrom(const Vec& place, sDEObject* relation)
{
    DEProcessMessage(relation, operate, nullptr);
    sMKPoint3* point = getMKPoint3(inputOf(relation, {out_point, 0}));
    const std::optional<Vec> found = point ? placeOf(point) : std::nullopt;
    return found ? length(*found - place) : std::numeric_limits<double>::infinity();
}

} // namespace

void moveFreePoint(sDEObject* relation, const Vec& place, const Vec& direction)
{
    if (isA<free_point_in_space3>(relation)) {
        std::array coordinates = place.homogeneous();
        DEProcessMessage(relation, set_affine_double_coordinates, coordinates.data());
    } else if (sendRay(relation, place, direction)) {
        const double ahead = distanceFrom(place, relation);
        if (sendRay(relation, place, -1 * direction) && distanceFrom(place, relation) > ahead)
            sendRay(relation, place, direction);
    } else
        sendRay(relation, place, -1 * direction);
    DEScheduleOperate(relation);
}

} // namespace de
