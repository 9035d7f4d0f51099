// Picking with a ray that a view sends into the figure. A ray is left as it was when nothing is picked.

#include "linear/joins.h"

namespace mk {

bool pick(const Point3& point, sMKPickingRay& ray)
{
    const auto x = affine(point.x);
    if (!x) return false;
    const Vec3 direction = xyz(ray.direction), way = xyz(x->v) - xyz(ray.origin);
    const double depth = dot(way, direction), distance = length(way - depth * direction);
    if (!(distance < ray.distance)) return false;
    ray.distance = distance;
    ray.depth = depth;
    return true;
}

std::optional<Vec2> Line3::pick(sMKPickingRay* ray) const
{
    if (!ray || !ray->origin || !ray->direction) return std::nullopt;
    const Vec3 origin = xyz(ray->origin), direction = xyz(ray->direction);
    // The plane through the ray that contains the common perpendicular of ray and line.
    const Vec3 across = cross(direction, cross(direction, this->direction()));
    const auto plane = normalized(Vec4{across[0], across[1], across[2], -dot(across, origin)});
    if (!plane) return std::nullopt;
    const auto Y = normalized(Vec2{dot(*plane, basis[1]), -dot(*plane, basis[0])});
    const auto X = affine(meet(*this, *plane));
    if (!Y || !X) return std::nullopt;
    const Vec3 way = xyz(X->v) - origin;
    ray->depth = dot(way, direction);
    ray->distance = length(way - ray->depth * direction);
    return Y;
}

bool Line3::pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const
{
    const auto Y = pick(ray);
    return Y && convertYToPOnLine(*Y, parameter);
}

std::optional<Vec3> Plane3::pick(sMKPickingRay* ray) const
{
    if (!ray || !ray->origin || !ray->direction) return std::nullopt;
    const Vec3 origin = xyz(ray->origin), direction = xyz(ray->direction);
    const double slope = dot(direction, normal());
    if (isZero(slope)) return std::nullopt;
    const double depth = -(dot(origin, normal()) + coordinates[3]) / slope;
    const auto Y = convertXToY(Point3(origin + depth * direction, 1).x);
    if (Y) ray->depth = depth;
    return Y;
}

bool Plane3::pickPointOnSurface(sMKPickingRay* ray, SurfaceParameter& parameter) const
{
    const auto Y = pick(ray);
    return Y && convertYToPOnPlane(*Y, parameter);
}

// In the plane the ray is a point, and the line's foot below it is picked.
bool Line2::pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const
{
    if (!ray || !ray->origin) return false;
    const double x = ray->origin[0], y = ray->origin[1], a = coordinates[0], b = coordinates[1];
    const Vec3 &b0 = basis[0], &b1 = basis[1];
    CurveParameter place;
    if (!convertYToPOnLine(
            {a * (b1[1] - y * b1[2]) + b * (x * b1[2] - b1[0]), a * (y * b0[2] - b0[1]) + b * (b0[0] - x * b0[2])},
            place))
        return false;
    Vec3 foot;
    if (!getPointOnCurve(place.edge, place.t, foot.v) || !hnormalize(3, foot.v)) return false;
    ray->distance = length(Vec2{foot[0] - x, foot[1] - y});
    parameter = place;
    return true;
}

} // namespace mk
