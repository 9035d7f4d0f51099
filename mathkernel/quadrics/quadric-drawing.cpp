// Drawing of quadrics. Devices know spheres, cones and cylinders, and get them as a whole: a centre and a radius, or an
// apex and the rim that the generators come from.

#include "quadrics/affine.h"
#include "quadrics/conic-strip.h"
#include "quadrics/quadric3.h"

namespace mk {

namespace {

// Large spheres are shown as far as they reach into a sphere about the origin; 0 for whole ones.
double clippingRadius(const Vec3& center, double radius)
{
    constexpr double largest_whole = 6, near = 12, far = 20;
    if (radius < largest_whole) return 0;
    return length(center) + radius > near ? far : near;
}

void drawSphere(const Quadric3& sphere, const MKGraphicDevice& device)
{
    Primitive primitive(device, MK_SPHERE);
    const auto center = affine(sphere.frame[3]);
    if (!center) return;
    primitive.vertex(homogeneous(*center, sphere.a).v);
    primitive.vertex(Vec4{0, 0, 0, clippingRadius(*center, sphere.a)}.v);
}

// The ends of a cone or cylinder: two planes, and what they cut out of it. The plane through an apex cuts nothing.
struct Rim {
    Plane3 plane;
    std::optional<Conic3> conic;
};
std::optional<Rim> rimOf(const Quadric3& cone, int i)
{
    const auto plane = Plane3::fromCoordinates(cone.bounds[i]);
    if (!plane) return {};
    return Rim{*plane, conicByQuadricAndPlane(cone, *plane)};
}

// Do both ends lie in different places of the axis, so that there is something between them?
bool areApart(const Conic3& first, const Conic3& second)
{
    const auto a = getCenterOfConic3(first), b = getCenterOfConic3(second);
    const auto gap = a && b ? distance(*a, *b) : std::nullopt;
    return gap && !isZero(*gap);
}

// An apex far outside the figure is none for a device: the cone ends at both its bounds then, as a cylinder does.
bool isNear(const Vec4& apex)
{
    constexpr double reach = 40;
    for (int i = 0; i < 3; i++)
        if (sign(std::fabs(apex[i]) - reach) > 0) return false;
    return true;
}

// The section through places of the rim's frame at a fixed distance from the tip: of a round cone, the circle there.
std::optional<Conic3> sectionNear(const Vec3& tip, const Conic3& rim, const Quadric3& cone)
{
    constexpr double usual = 8;
    Point3 places[3];
    for (int i = 0; i < 3; i++) {
        const auto place = affine(rim.frame[i]);
        if (!place || isZero(length(*place - tip))) return {};
        places[i] = Point3(tip + usual / length(*place - tip) * (*place - tip), 1);
    }
    const auto plane = planeByThreePoints(places[0], places[1], places[2]);
    const auto section = plane ? conicByQuadricAndPlane(cone, *plane) : std::nullopt;
    const AffineKind kind = section ? affineKindOfConic3(*section) : UnknownKind;
    return kind == Ellipse || kind == Circle ? section : std::nullopt;
}

// The same circle, cut from a place on that only its plane and its centre tell. Two cylinders that coincide would show
// through each other if each were cut from the point that gave its radius.
Conic3 cutAlike(const Conic3& rim)
{
    constexpr Vec3 slanted{0.37, 0.53, 0.76}; // hardly anybody's axis, and at a right angle to none
    const Vec4 coordinates = rim.planeVector();
    const auto plane = Plane3::fromCoordinates((dot(xyz(coordinates.v), slanted) < 0 ? -1 : 1) * coordinates);
    const auto start = plane ? unit(cross(plane->normal(), slanted)) : std::nullopt;
    const auto circle = getCircle(rim);
    if (!circle || !start) return rim;
    const auto& [center, radius] = *circle;
    return circleOnPlaneByCenterAndPoint(*plane, Point3(center, 1), Point3(center + radius * *start, 1)).value_or(rim);
}

// Devices take the plane's last coefficient for its distance from the origin.
Vec4 withUnitNormal(Vec4 plane)
{
    const double size = length(3, plane.v);
    return size > 0 ? 1 / size * plane : plane;
}

void drawCone(const Quadric3& cone, const MKGraphicDevice& device)
{
    const std::optional<Rim> rims[2] = {rimOf(cone, 0), rimOf(cone, 1)};
    const auto base = cone.getBaseConic();
    const AffineKind kind = base ? affineKindOfConic3(*base) : UnknownKind;
    if (!rims[0] || !rims[1] || (kind != Ellipse && kind != Circle)) return;
    Vec4 apex = cone.frame[3];
    const bool hasTip = hnormalize(4, apex.v) && isNear(apex);

    bool isShown[2] = {rims[0]->conic.has_value(), rims[1]->conic.has_value()};
    const bool hasSide = (device.flags & MK_DEVICE_SURFACES) && (isShown[0] || (isShown[1] && !hasTip));
    // Without a tip, devices draw the side from one rim to the plane of the other.
    if (hasSide && !hasTip && isShown[0] && isShown[1])
        isShown[areApart(*rims[0]->conic, *rims[1]->conic) ? 0 : 1] = false;

    ConicStrip strips[2];
    for (int i = 0; i < 2; i++) {
        if (!isShown[i]) continue;
        // A cone and a lower one in it must be cut along the same generators, or they would show through each other.
        const auto section = hasSide && hasTip ? sectionNear(xyz(apex.v), *rims[i]->conic, cone) : std::nullopt;
        const ConicStrip::Shadow shadow{xyz(apex.v), rims[i]->plane.coordinates};
        const Conic3 cut = cutAlike(section ? *section : *rims[i]->conic);
        for (const int edge : {0, 1}) strips[i].add(cut.mapping(), edge, -1, 1, section ? &shadow : nullptr);
        strips[i].fitPattern(1);
    }
    if (hasSide) {
        Primitive side(device, hasTip ? MK_CONE : MK_CYLINDER);
        const int start = isShown[0] ? 0 : 1;
        side.vertex(apex.v);
        if (!hasTip) side.vertex(withUnitNormal(rims[1 - start]->plane.coordinates).v);
        strips[start].send(side);
    }
    for (int i = 0; i < 2; i++) {
        if (!isShown[i] || !(device.flags & MK_DEVICE_CURVES)) continue;
        Primitive edge(device, MK_STRIP);
        strips[i].send(edge);
    }
}

} // namespace

void Quadric3::draw(const MKGraphicDevice& device) const
{
    if (kind == Sphere)
        drawSphere(*this, device);
    else if (kind == Cone && (device.flags & (MK_DEVICE_SURFACES | MK_DEVICE_CURVES)))
        drawCone(*this, device);
}

} // namespace mk
