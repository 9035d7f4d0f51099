// Where lines, planes and spheres meet quadrics, and the correspondence of poles and polar planes.

#include "numbers/polynomials.h"
#include "quadrics/affine.h"
#include "quadrics/quadric3.h"
#include "subsets/curve-subset.h"

namespace mk {

namespace {

// Between the exact case and a far away apex no digits are left to tell a section from a pair of lines.
constexpr int apex_bits = Epsilon / 2;

// Does a plane lead through the apex of a cone? Its distance counts as a part of the cone's height, wherever the cone
// lies. From far away only the direction of the apex is left, and with it the angle between the plane and a cylinder.
bool holdsApex(const Plane3& plane, const Conic3& base, const Vec4& apex)
{
    const Vec3 axis = xyz(apex.v) - apex[3] * base.origin();
    return isZero(dot(plane.coordinates, apex) / (length(plane.normal()) * length(axis)), apex_bits);
}

std::optional<Conic3> updated(Conic3 conic, const Plane3& plane)
{
    conic.normal = plane.normal();
    normalize(3, conic.normal.v);
    if (!conic.update()) return {};
    return conic;
}

// A line of the plane as a conic. Its third frame point lies in the plane beside the line.
std::optional<Conic3> lineInPlane(const Line3& line, const Vec4& first, const Vec4& second, const Plane3& plane)
{
    Conic3 conic;
    conic.shape = SingleLine;
    conic.frame[0] = first;
    conic.frame[1] = second;
    if (const auto across = polarPointAtInfinity(plane, line)) {
        conic.frame[2] = across->x;
    } else {
        // The line at infinity: any finite point lies beside it.
        const Vec3 n = plane.normal();
        conic.frame[2] = homogeneous(-plane.coordinates[3] / dot(n, n) * n, 1);
    }
    return updated(conic, plane);
}

// A plane that touches the sphere has a circle, too, so that what was built on it stays. Without any radius it would
// have no frame, so it gets one that nobody sees.
std::optional<Conic3> sectionOfSphere(const Quadric3& sphere, const Plane3& plane)
{
    const auto center = affine(sphere.frame[3]);
    Vec3 n = plane.normal();
    const double size = length(n);
    if (!center || isZero(size)) return {};
    n = 1 / size * n;
    const double height = dot(n, *center) + plane.coordinates[3] / size;
    const Vec3 foot = *center - height * n;
    const double gap = sphere.a - std::fabs(height), scale = std::max({1.0, sphere.a, length(*center)});
    const bool touches = isZero(gap / scale);
    if (gap < 0 && !touches) return {};
    const double radius = touches ? powerOfTwo(8 - Epsilon) * scale : std::sqrt(gap * (sphere.a + std::fabs(height)));

    // The circle starts where the plane's own frame points to.
    Vec3 way = xyz(plane.basis[1].v) * plane.basis[0][3] - xyz(plane.basis[0].v) * plane.basis[1][3];
    for (int i = 2; i >= 0; i--)
        if (isZero(plane.basis[i][3])) way = xyz(plane.basis[i].v);
    if (!normalize(3, way.v)) return {};
    return circleOnPlaneByCenterAndPoint(plane, finitePoint(foot), finitePoint(foot + radius * way));
}

// The generators of a cone in a plane through its apex.
std::optional<Conic3> generatorsInPlane(const Conic3& base, const Vec4& apex, const Plane3& plane)
{
    const auto common = getPointsByPlaneAndConic(plane, base);
    if (!common || common->count == 0) return {};
    if (common->count == 1) {
        const auto line = Line3::fromBasis(apex, common->points[0].x);
        return line ? lineInPlane(*line, apex, common->points[0].x, plane) : std::nullopt;
    }
    Conic3 pair;
    pair.shape = LinePair;
    pair.frame[0] = apex;
    if (!normalize(4, pair.frame[0].v)) return {};
    const Vec4 top = pair.frame[0][3] < 0 ? -pair.frame[0] : pair.frame[0];
    for (int i = 0; i < 2; i++) {
        Vec4 x = common->points[i].x;
        if (x[3] < 0) x = -x;
        if (!isZero(top[3], apex_bits)) {
            // The directions of the generators take the place of points on them.
            x = x[3] * top - top[3] * x;
            if (!normalize(4, x.v)) return {};
        }
        pair.frame[1 + i] = x;
    }
    return updated(pair, plane);
}

std::optional<Conic3> sectionOfCone(const Quadric3& cone, const Plane3& plane)
{
    auto base = cone.getBaseConic();
    if (!base) return {};
    const Vec4& apex = cone.frame[3];
    if (isZero(base->toFrame(apex)[3])) {
        // A flat cone has its own plane as its only section.
        const auto own = base->getPlane();
        return own && arePlanesEqual(*own, plane) ? updated(*base, plane) : std::nullopt;
    }
    const double height = dot(plane.coordinates, apex);
    if (holdsApex(plane, *base, apex)) return generatorsInPlane(*base, apex, plane);

    // The base as seen from the apex.
    for (Vec4& x : base->frame) x = height * x - dot(plane.coordinates, x) * apex;
    return updated(*base, plane);
}

std::optional<CommonPoints> meetSphere(const Line3& line, const Quadric3& sphere)
{
    const auto center = affine(sphere.frame[3]);
    if (!center) return {};
    const auto [nearest, way] = basisNear(line, *center);
    CommonPoints common;
    if (isZero(nearest[3])) return common;
    const double distance = length(xyz(nearest.v) - *center), gap = sphere.a - distance;
    if (isZero(gap))
        common.count = 1;
    else if (gap > 0)
        common.count = 2;
    const double half = common.count == 2 ? std::sqrt(gap * (sphere.a + distance)) : 0;
    for (int i = 0; i < common.count; i++) {
        common.points[i].x = nearest + (i ? half : -half) * way;
        normalize(4, common.points[i].x.v);
    }
    if (!orderAlongLine(line, common)) return {};
    return common;
}

std::optional<CommonPoints> meetCone(const Line3& line, const Quadric3& cone, Order order)
{
    const auto base = cone.getBaseConic();
    if (!base) return {};
    const ConeFrame toFrame(*base, cone.frame[3]);
    if (toFrame.isFlat()) return CommonPoints{};
    const auto basis = basisNear(line, base->origin());
    const Vec4 x = toFrame(basis[0]), y = toFrame(basis[1]);
    // The two points as seen from the apex, which itself is seen nowhere.
    const auto seen = [](const Vec4& x) { return isZero(length(xyz(x.v)) / length(x)) ? Vec3{} : xyz(x.v); };
    const Vec3 p = seen(x), q = seen(y), polarOfP = base->polar(p), polarOfQ = base->polar(q);
    // A generator has all of its points in common with the cone, and rounding errors would choose two.
    const auto vanishes = [](const Vec3& polar, const Vec3& point) {
        const double size = length(polar) * length(point);
        return size == 0 || isZero(dot(polar, point) / size);
    };
    CommonPoints common;
    if (vanishes(polarOfP, p) && vanishes(polarOfP, q) && vanishes(polarOfQ, q)) return common;
    double roots[2][2];
    const int count = polyRoots2(dot(polarOfP, p), dot(polarOfP, q), dot(polarOfQ, q), roots[0], roots[1]);
    for (int i = 0; i < count; i++) {
        Vec4& point = common.points[common.count].x;
        point = roots[i][0] * basis[0] + roots[i][1] * basis[1];
        if (normalize(4, point.v)) common.count++;
    }
    const auto isInside = [&](const Vec4& place) { return base->holds(xyz(toFrame(place).v)); };
    if (!orderAlongLine(line, common, order, isInside)) return {};
    return common;
}

} // namespace

std::optional<CommonPoints> getPointsByLineAndQuadric(const Line3& line, const Quadric3& quadric, Order order)
{
    if (quadric.kind == Sphere) return meetSphere(line, quadric);
    if (quadric.kind == Cone) return meetCone(line, quadric, order);
    const auto plane = quadric.kind == DoublePlane ? Plane3::fromCoordinates(quadric.frame[3]) : std::nullopt;
    if (!plane) return {};
    const auto point = pointByLineAndPlane(line, *plane);
    return point ? CommonPoints{1, {*point, {}}} : CommonPoints{};
}

std::optional<Conic3> conicByQuadricAndPlane(const Quadric3& quadric, const Plane3& plane)
{
    if (quadric.kind == Sphere) return sectionOfSphere(quadric, plane);
    if (quadric.kind == Cone) return sectionOfCone(quadric, plane);
    if (quadric.kind != DoublePlane) return {};
    const auto own = Plane3::fromCoordinates(quadric.frame[3]);
    const auto line = own && !arePlanesEqual(*own, plane) ? lineByTwoPlanes(plane, *own) : std::nullopt;
    return line ? lineInPlane(*line, line->basis[0], line->basis[1], plane) : std::nullopt;
}

// The height between the bounds, from -1 to 1, stands for all three coordinates of the clip volume. A section in one of
// the bounds belongs to the solid, whatever rounding errors say.
MKExtent cutAtBounds(const Conic3& section, const Quadric3& solid, CurveSubset& part)
{
    const double rounding = powerOfTwo(-Epsilon);
    const Vec4 &first = solid.bounds[0], &second = solid.bounds[1]; // parallel, in a scale of their own
    const double size = dot(3, first.v, first.v), gap = first[3] - second[3] * size / dot(3, first.v, second.v);
    double clip[16] = {};
    for (int i = 0; i < 4; i++) {
        const double height = (2 * first[i] / gap - (i == 3)) / (1 + rounding);
        for (int axis = 0; axis < 3; axis++) clip[4 * i + axis] = height;
    }
    clip[15] = 1;
    part.setTo(true);
    clipSubset(section, clip, part);

    double covered = 0;
    part.getSegments([&](int, double start, double end) { covered += end - start; });
    const double whole = section.shape == LinePair ? 8 : 4; // its edges have the length 2
    return covered <= 0 ? MK_NOTHING : covered < whole ? MK_PART : MK_WHOLE;
}

std::optional<Conic3> getCircleByTwoSpheres(const Quadric3& s1, const Quadric3& s2, int direction, double turn)
{
    const auto c1 = affine(s1.frame[3]), c2 = affine(s2.frame[3]);
    if (s1.kind != Sphere || s2.kind != Sphere || !c1 || !c2) return {};
    const double r1 = s1.a, r2 = s2.a, d = length(*c2 - *c1);
    if (isZero(d)) return {};
    // Spheres that only touch have no circle in common.
    if (sign(r1 + r2 - d) <= 0 || sign(d + r2 - r1) <= 0 || sign(d + r1 - r2) <= 0) return {};
    const double share = (1 + (r1 - r2) * (r1 + r2) / (d * d)) / 2;
    const Point3 center(*c1 + share * (*c2 - *c1), 1);
    if (direction) {
        const auto across = planeByPointAndNormal(center, direction * (*c2 - *c1), turn);
        return across ? conicByQuadricAndPlane(s1, *across) : std::nullopt;
    }
    const auto axis = lineByTwoPoints(Point3(*c1, 1), Point3(*c2, 1));
    const auto infinity = axis ? polarLineAtInfinity(*axis) : std::nullopt;
    const auto plane = infinity ? planeByLineAndPoint(*infinity, center) : std::nullopt;
    return plane ? conicByQuadricAndPlane(s1, *plane) : std::nullopt;
}

std::optional<Plane3> polarPlaneByPointAndQuadric(const Point3& point, const Quadric3& quadric)
{
    // The matrix knows the polar plane, too, but far from the origin its digits are used up by the place.
    if (quadric.kind == Sphere) {
        const auto center = affine(quadric.frame[3]);
        if (!center) return {};
        const Vec3 n = xyz(point.x.v) - point.x[3] * *center;
        return Plane3::fromCoordinates(homogeneous(n, -dot(n, *center) - point.x[3] * quadric.a * quadric.a));
    }
    const auto base = quadric.getBaseConic();
    if (!base) return {};
    const ConeFrame toFrame(*base, quadric.frame[3]);
    const Vec4 rough = quadric.polar(point.x);
    if (toFrame.isFlat()) return Plane3::fromCoordinates(rough);
    const Vec4 place = toFrame(point.x);
    if (isZero(length(xyz(place.v)) / length(place))) return {}; // the apex
    const Vec3 polar = base->polar(xyz(place.v));
    const auto at = [&](const Vec4& x) { return dot(3, polar.v, toFrame(x).v); };
    const Vec3 n{at({1, 0, 0, 0}), at({0, 1, 0, 0}), at({0, 0, 1, 0})};
    const Vec4 plane = homogeneous(n, at(homogeneous(base->origin(), 1)) - dot(n, base->origin()));
    return Plane3::fromCoordinates(dot(plane, rough) < 0 ? -plane : plane);
}

std::optional<Plane3> directedPolarPlane(const Point3& point, const Quadric3& quadric, int direction, double turn)
{
    const Vec4 x = withPositiveWeight(point);
    const auto polar = polarPlaneByPointAndQuadric(Point3(x), quadric);
    const Vec3 n = polar ? polar->normal() : Vec3{};
    const auto base = quadric.kind == Sphere ? std::nullopt : quadric.getBaseConic();
    if (isZero(length(n)) || (quadric.kind != Sphere && !base)) return {};
    if (base) {
        const ConeFrame toFrame(*base, quadric.frame[3]);
        if (toFrame.isFlat()) return {};
        const Vec3 own = base->polar(xyz(toFrame(x).v));
        if (base->orientation() * dot(own, xyz(toFrame(homogeneous(n, 0)).v)) < 0) direction = -direction;
    }
    const Vec3 start = affine(x).value_or(Vec3{});
    const double height = (dot(n, start) + polar->coordinates[3]) / dot(n, n);
    return planeByPointAndNormal(Point3(start - height * n, 1), direction * n, turn);
}

std::optional<Point3> polarPointByPlaneAndSphere(const Plane3& plane, const Quadric3& sphere)
{
    const auto center = affine(sphere.frame[3]);
    if (sphere.kind != Sphere || !center) return {};
    const Vec3 n = plane.normal();
    const double height = dot(n, *center) + plane.coordinates[3];
    Point3 pole(sphere.a * sphere.a * n - height * *center, -height);
    if (!normalize(4, pole.x.v)) return {};
    return pole;
}

} // namespace mk
