// Picking of conics: which place does a ray mean, or a point near the conic? Rays are left as they were when nothing is
// picked, and receive the depth and the distance of the picked place otherwise.

#include "quadrics/affine.h"
#include "quadrics/conic2.h"
#include "quadrics/conic3.h"
#include <algorithm>

namespace mk {

namespace {

// Picks the nearer line of a degenerate conic. Of lines at the same distance the first wins in space, but the last one
// in the plane.
template <class Conic> bool pickLine(const Conic& conic, sMKPickingRay& ray, CurveParameter& parameter)
{
    const bool lastWins = conic.mapping().dimension == 3;
    bool found = false;
    sMKPickingRay best = ray;
    for (int edge = 2; edge < 8; edge += 2) {
        const auto line = conic.isEdgeEnabled(edge) ? conic.getLineOfEdge(edge) : std::nullopt;
        sMKPickingRay probe = ray;
        CurveParameter place;
        if (!line || !line->pickPointOnCurve(&probe, place)) continue;
        if (found && !(probe.distance < best.distance || (lastWins && probe.distance == best.distance))) continue;
        found = true;
        best = probe;
        parameter = {edge + place.edge, place.t};
    }
    ray = best;
    return found;
}

// Of the places that share a coordinate with the target, the one nearest to it; nothing when there is none.
std::optional<CurveParameter> nearestCrossing(const ConicMapping& conic, const double* target)
{
    std::optional<CurveParameter> nearest;
    double best = 0;
    for (int axis = 0; axis < conic.dimension - 1; axis++) {
        const ConicCrossings crossings = findConicCrossings(conic, axis, target[axis]);
        for (int i = 0; i < crossings.count; i++) {
            const CurveParameter& place = crossings.at[i].place;
            double point[4], distance = 0;
            if (!mapPointOnConic(conic, place.edge, place.t, point) || !hnormalize(conic.dimension, point)) continue;
            for (int k = 0; k < conic.dimension - 1; k++) distance += (point[k] - target[k]) * (point[k] - target[k]);
            // Rounding shall not decide between two places at the same distance.
            if (nearest && !(distance < best * (1 - powerOfTwo(-Epsilon)))) continue;
            nearest = place;
            best = distance;
        }
    }
    return nearest;
}

// The place of a point of a proper conic, given in frame coordinates. They contain the curve's parameters (u, v) three
// times, with factors that vanish in different places.
CurveParameter placeOfPoint(const Conic3& conic, const Vec3& x)
{
    const double a = conic.a, b = conic.b, c = conic.c, size = std::max({std::fabs(a), std::fabs(b), std::fabs(c)});
    const Vec2 pairs[3] = {
        {x[1], x[2]}, 1 / size * Vec2{-c * x[1] - b * x[0], a * x[0]}, 1 / size * Vec2{-b * x[0], a * x[0] + c * x[2]}};
    const Vec2& best =
        *std::max_element(pairs, pairs + 3, [](const Vec2& p, const Vec2& q) { return dot(p, p) < dot(q, q); });
    return placeOnConic(best[0], best[1]);
}

// The place that a point of the conic's plane means. On ellipses and circles it is seen from the centre.
std::optional<CurveParameter> placeNear(const Conic3& conic, const Vec3& target)
{
    const AffineKind kind = affineKindOfConic3(conic);
    if (kind != Ellipse && kind != Circle) return nearestCrossing(conic.mapping(), target.v);
    const auto center = getCenterOfConic3(conic);
    const auto middle = center ? affine(center->x) : std::nullopt;
    if (!middle) return {};
    const Vec4 c = conic.toFrame(homogeneous(*middle, 1)), d = conic.toFrame(homogeneous(target - *middle, 0));
    const Vec3 from = xyz(c.v), way = xyz(d.v);
    const double share = std::sqrt(std::fabs(dot(conic.polar(way), way) / dot(conic.polar(from), from)));
    if (isZero(share)) return {};
    return placeOfPoint(conic, from + 1 / share * way);
}

} // namespace

bool Conic3::pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const
{
    if (!ray || !ray->origin || !ray->direction) return false;
    if (shape != ProperConic) return pickLine(*this, *ray, parameter);

    const Vec3 origin = xyz(ray->origin), direction = xyz(ray->direction);
    const Vec4 plane = planeVector();
    const double slope = dot(3, plane.v, direction.v), height = dot(3, plane.v, origin.v) + plane[3];
    if (isZero(slope)) return false;
    const auto place = placeNear(*this, origin - height / slope * direction);
    Point3 point;
    if (!place || !getPointOnCurve(place->edge, place->t, point.x.v)) return false;
    sMKPickingRay found = *ray;
    found.distance = std::numeric_limits<double>::infinity();
    if (!pick(point, found)) return false;
    *ray = found;
    parameter = *place;
    return true;
}

// Other points stand for their foot on the conic's plane.
bool Conic3::getPointParameter(const double* point, CurveParameter& parameter) const
{
    Vec4 x = {point[0], point[1], point[2], point[3]};
    Vec3 n = xyz(planeVector().v);
    if (!hnormalize(4, x.v) || !normalize(3, n.v)) return false;
    const Vec3 origin = xyz(x.v) - n;
    sMKPickingRay ray{origin.v, n.v, 0, 0};
    return pickPointOnCurve(&ray, parameter);
}

// In the plane the ray is a point.
bool Conic2::pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const
{
    if (!ray || !ray->origin) return false;
    if (shape != ProperConic) return pickLine(*this, *ray, parameter);
    const auto place = nearestCrossing(mapping(), ray->origin);
    Vec3 x;
    if (!place || !getPointOnCurve(place->edge, place->t, x.v) || !hnormalize(3, x.v)) return false;
    ray->distance = length(Vec2{x[0] - ray->origin[0], x[1] - ray->origin[1]});
    parameter = *place;
    return true;
}

} // namespace mk
