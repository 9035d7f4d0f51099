// Picking of spheres, cones and cylinders: the first point that a ray meets in front of its origin. A ray that misses
// the surface picks the nearest point of its outline instead, so that a point dragged beside the surface stays on it.

#include "quadrics/affine.h"
#include "quadrics/quadric3.h"

namespace mk {

namespace {

struct Ray {
    Vec3 origin, direction;

    double depthOf(const Vec3& x) const { return dot(x - origin, direction); }
    double distanceOf(const Vec3& x) const { return length(x - origin - depthOf(x) * direction); }
};

// Tells which points of a cone belong to it: those beyond its apex don't.
class Nappe {
  public:
    Nappe(const Conic3& base, const Vec4& apex) : plane_(base.planeVector())
    {
        if (const auto top = affine(apex)) height_ = heightOf(*top);
    }
    bool contains(const Vec3& x) const
    {
        const double height = heightOf(x);
        return !height_ || height * *height_ <= 0 || std::fabs(height) <= std::fabs(*height_);
    }

  private:
    double heightOf(const Vec3& x) const { return dot(3, plane_.v, x.v) + plane_[3]; }
    Vec4 plane_;
    std::optional<double> height_; // none for a cylinder
};

// The point nearest to the ray of the circle that bounds the sphere for those who look along the ray.
std::optional<Vec3> pickOutline(const Ray& ray, const Quadric3& sphere)
{
    const auto center = affine(sphere.frame[3]);
    if (!center) return {};
    const auto way = unit(ray.origin + ray.depthOf(*center) * ray.direction - *center);
    return way ? std::optional(*center + sphere.a * *way) : std::nullopt;
}

// The same for the two generators that bound a cone as seen from the ray's origin. The polar plane of the origin holds
// them.
std::optional<Vec3> pickOutline(const Ray& ray, const Quadric3& cone, const Conic3& base, const Nappe& nappe)
{
    const auto polar = polarPlaneByPointAndQuadric(finitePoint(ray.origin), cone);
    const auto feet = polar ? getPointsByPlaneAndConic(*polar, base) : std::nullopt;
    if (!feet || feet->count != 2) return {};
    std::optional<Vec3> nearest;
    for (const Point3& foot : feet->points) {
        const auto generator = Line3::fromBasis(cone.frame[3], foot.x);
        sMKPickingRay probe{ray.origin.v, ray.direction.v, 0, 0};
        const auto own = generator ? generator->pick(&probe) : std::nullopt;
        const auto point = own ? generator->convertYToX(*own) : std::nullopt;
        const auto x = point ? affine(*point) : std::nullopt;
        if (!x || !nappe.contains(*x)) continue;
        if (!nearest || ray.distanceOf(*x) < ray.distanceOf(*nearest)) nearest = x;
    }
    return nearest;
}

} // namespace

bool Quadric3::pickPointOnSurface(sMKPickingRay* ray, SurfaceParameter& parameter) const
{
    if (!ray || !ray->origin || !ray->direction || (kind != Sphere && kind != Cone)) return false;
    const Ray along = {xyz(ray->origin), xyz(ray->direction)};
    const auto line = Line3::fromBasis(finitePoint(along.origin).x, homogeneous(along.direction, 0));
    const auto common = line ? getPointsByLineAndQuadric(*line, *this) : std::nullopt;
    if (!common) return false;
    const auto base = getBaseConic();
    if (kind == Cone && (!base || ConeFrame(*base, frame[3]).isFlat())) return false;
    const auto nappe = base ? std::optional<Nappe>(std::in_place, *base, frame[3]) : std::nullopt;

    std::optional<Vec3> picked;
    for (int i = 0; i < common->count; i++) {
        const auto x = affine(common->points[i].x);
        if (!x || sign(along.depthOf(*x)) < 0 || (nappe && !nappe->contains(*x))) continue;
        if (!picked || along.depthOf(*x) < along.depthOf(*picked)) picked = x;
    }
    double distance = 0;
    if (!picked) {
        picked = nappe ? pickOutline(along, *this, *base, *nappe) : pickOutline(along, *this);
        if (!picked || sign(along.depthOf(*picked)) < 0) return false;
        distance = along.distanceOf(*picked);
    }
    const double depth = along.depthOf(*picked);
    const auto place = depth < ray->depth ? getQuadricParameter(finitePoint(*picked), *this) : std::nullopt;
    if (!place) return false;
    ray->depth = depth;
    ray->distance = distance;
    parameter = *place;
    return true;
}

} // namespace mk
