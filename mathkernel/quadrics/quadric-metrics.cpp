// Volume, curved surface and centre of what quadrics enclose. A cone ends at its base, a cylinder at both its bounds.

#include "quadrics/affine.h"
#include "quadrics/quadric3.h"

namespace mk {

namespace {

// A cone or cylinder as its base, the centre of the base, and what lies opposite: the apex, or the place where the axis
// meets the other bound. There is no top when that lies at infinity.
struct Solid {
    Conic3 base;
    Vec3 center;
    std::optional<Vec3> top;
    bool isCylinder;
};

std::optional<Solid> solidOf(const Quadric3& quadric)
{
    auto base = quadric.getBaseConic();
    const auto apex = affine(quadric.frame[3]);
    if (!apex) {
        const auto plane = Plane3::fromCoordinates(quadric.bounds[0]);
        base = plane ? conicByQuadricAndPlane(quadric, *plane) : std::nullopt;
    }
    const auto center = base ? getCenterOfConic3(*base) : std::nullopt;
    const auto middle = center ? affine(center->x) : std::nullopt;
    if (!middle) return {};
    Solid solid{*base, *middle, apex, !apex};
    if (apex) return solid;
    const auto end = Plane3::fromCoordinates(quadric.bounds[1]);
    const auto axis = Line3::fromBasis(center->x, quadric.frame[3]);
    const auto top = end && axis ? pointByLineAndPlane(*axis, *end) : std::nullopt;
    if (!top) return {};
    solid.top = affine(top->x);
    return solid;
}

// Has the quadric a base or a size that no number measures?
bool isUnbounded(const Quadric3& quadric)
{
    if (quadric.kind == DoublePlane) return true;
    const auto base = quadric.getBaseConic();
    const AffineKind kind = base ? affineKindOfConic3(*base) : UnknownKind;
    return kind != UnknownKind && kind != Ellipse && kind != Circle;
}

// The integral of a function once around an ellipse, given by the place on it and the step to the next. For a function
// without jumps, equally spaced samples come near to it faster than any power of their number.
template <class Function> std::optional<double> integrateAround(const Conic3& ellipse, Function f)
{
    const auto elements = buildElementsFromConic(ellipse);
    if (!elements) return {};
    const Vec3 e0 = xyz(elements->e0.v), center = 0.5 * (e0 + xyz(elements->e1.v));
    const Vec3 first = e0 - center, second = xyz(elements->e2.v);
    const auto at = [&](double angle) {
        const double c = std::cos(angle), s = std::sin(angle);
        return f(center + c * first + s * second, c * second - s * first);
    };
    constexpr int fewest = 16, most = 1 << 14;
    double sum = 0, last = 0;
    for (int i = 0; i < fewest; i++) sum += at(TWO_PI * i / fewest);
    for (int n = fewest; n < most; n *= 2) {
        last = sum / n;
        for (int i = 0; i < n; i++) sum += at(TWO_PI * (i + 0.5) / n);
        if (std::fabs(sum / (2 * n) - last) <= powerOfTwo(-Epsilon) * last) return TWO_PI * sum / (2 * n);
    }
    return TWO_PI * sum / most;
}

} // namespace

std::optional<double> getVolumeOfQuadric(const Quadric3& quadric)
{
    if (quadric.kind == Sphere) return 4 * PI / 3 * quadric.a * quadric.a * quadric.a;
    if (isUnbounded(quadric)) return LARGEST_POSITIVE;
    const auto solid = quadric.kind == Cone ? solidOf(quadric) : std::nullopt;
    const auto area = solid ? getAreaOfConic(solid->base) : std::nullopt;
    if (!area) return {};
    if (!solid->top || *area == LARGEST_POSITIVE) return LARGEST_POSITIVE;
    const auto normal = unit(xyz(solid->base.planeVector().v));
    if (!normal) return {};
    const double height = std::fabs(dot(*normal, *solid->top - solid->center));
    return *area * height / (solid->isCylinder ? 1 : 3);
}

std::optional<double> getAreaOfQuadric(const Quadric3& quadric)
{
    if (quadric.kind == Sphere) return 4 * PI * quadric.a * quadric.a;
    if (isUnbounded(quadric)) return LARGEST_POSITIVE;
    const auto solid = quadric.kind == Cone ? solidOf(quadric) : std::nullopt;
    if (!solid) return {};
    if (!solid->top) return LARGEST_POSITIVE;
    if (!solid->isCylinder)
        return integrateAround(
            solid->base, [&](const Vec3& x, const Vec3& step) { return length(cross(*solid->top - x, step)) / 2; });
    // Where the bounds are not parallel, generators on opposite sides are together as long as the axis twice.
    const Vec3 axis = *solid->top - solid->center;
    return integrateAround(solid->base, [&](const Vec3&, const Vec3& step) { return length(cross(axis, step)); });
}

std::optional<Point3> getBarycenterOfQuadric(const Quadric3& quadric)
{
    if (quadric.kind == Sphere) {
        const auto center = affine(quadric.frame[3]);
        return center ? std::optional(finitePoint(*center)) : std::nullopt;
    }
    const auto solid = quadric.kind == Cone ? solidOf(quadric) : std::nullopt;
    if (!solid || !solid->top) return {};
    const double share = solid->isCylinder ? 0.5 : 0.25;
    return finitePoint(solid->center + share * (*solid->top - solid->center));
}

} // namespace mk
