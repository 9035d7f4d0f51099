// Circles and conics through points and lines.
//
// Every circle, and every other conic without a hole at infinity, is in the end built from its elements. That gives it
// the same frame whatever it was made from, so that a stored place on it keeps its meaning.

#include "quadrics/affine.h"
#include "quadrics/conic3.h"
#include "quadrics/five-elements.h"

namespace mk {

namespace {

// The circle through `point` about `center`, whose radius is that of `across`: the direction of the tangent at `point`.
std::optional<Conic3> circle(const Vec3& center, const Vec3& point, const Vec3& across, const Vec3& normal)
{
    auto conic =
        conicByElements({homogeneous(point, 1), homogeneous(center - (point - center), 1), homogeneous(across, 0)});
    if (conic) conic->normal = normal;
    return conic;
}

std::optional<Conic3> line(const Vec4& first, const Vec4& second, const Vec4& beside, const Vec3& normal = {})
{
    Conic3 conic;
    conic.frame[0] = first;
    conic.frame[1] = second;
    conic.frame[2] = beside;
    conic.shape = SingleLine;
    conic.normal = normal;
    if (!conic.update()) return {};
    return conic;
}

bool areCollinear(const Point3& p, const Point3& q, const Point3& r)
{
    const Vec4 columns[3] = {p.x, q.x, r.x};
    Vec4 complement;
    return cbasis(4, columns[0].v, 4, complement.v) < 3;
}

// Gives a conic the coefficients with which it goes through two further points, given in frame coordinates: with w
// orthogonal to both, a x0 x1 + b x0 x2 + c x1 x2 is p0 p1 p2 (w . q) at p, and so it is at q. Cones on the conic take
// over the scale of the coefficients, and stored places on them depend on it.
bool leadThrough(Conic3& conic, const Vec3& p, const Vec3& q)
{
    const auto w = unit(cross(p, q));
    if (!w) return false;
    conic.a = p[2] * q[2] * (*w)[2];
    conic.b = p[1] * q[1] * (*w)[1];
    conic.c = p[0] * q[0] * (*w)[0];
    return std::isfinite(conic.a + conic.b + conic.c);
}

// Points count as coplanar with a wider tolerance than elsewhere: they were computed one by one.
constexpr int coplanar_bits = Epsilon * 3 / 4;

std::optional<Conic3> conicByFivePoints(const std::array<Point3, 5>& points)
{
    const auto collinear = findCollinearPoints(points, areCollinear);
    std::optional<Conic3> conic(std::in_place);
    if (collinear)
        conic = linesThroughFivePoints<Conic3>(points, *collinear, pointByTwoCoplanarLines);
    else
        for (int i = 0; i < 3; i++) conic->frame[i] = points[i].x;
    if (!conic || !conic->update()) return {};
    for (const Point3& point : points)
        if (!isZero(conic->toFrame(point.x)[3], coplanar_bits)) return {};
    if (collinear) return conic;

    const Vec4 p = conic->toFrame(points[3].x), q = conic->toFrame(points[4].x);
    if (!leadThrough(*conic, xyz(p.v), xyz(q.v))) return {};
    return conic;
}

// The same conic with the frame of its elements. Hyperbolas keep the frame of the points.
std::optional<Conic3> rebuilt(std::optional<Conic3> conic, const std::optional<Vec3>& normal)
{
    if (!conic || !normal) return {};
    conic->normal = *normal;
    const auto elements = buildElementsFromConic(*conic);
    if (!elements || elements->e1[3] < 0) return conic;
    auto result = conicByElements(*elements);
    if (!result) return conic;
    result->normal = *normal;
    return result;
}

} // namespace

std::optional<Conic3> conicByElements(const ConicElements& elements)
{
    // The frame holds the points at t = infinity, 0 and 1. At 1 a hyperbola runs through infinity, and 2 takes its
    // place.
    const double w0 = elements.e0[3], w1 = elements.e1[3];
    const double t = isZero(w0 + w1) ? 2 : 1, weight = t * t * w0 + w1;
    Conic3 conic;
    conic.frame[0] = elements.e0;
    conic.frame[1] = elements.e1;
    conic.frame[2] = t * t * elements.e0 + 2 * t * elements.e2 + elements.e1;
    if (!hnormalize(4, conic.frame[2].v)) return {};

    // Two more points of the curve, in the coordinates of this frame.
    const auto at = [&](double u) {
        const double scale = 1 / (u * u * w0 + w1);
        return scale * Vec3{u * u - u * t, 1 - u / t, u / t * weight};
    };
    if (!leadThrough(conic, at(-t), at(t + 1)) || !conic.update()) return {};
    return conic;
}

std::optional<Conic3> circleByThreePoints(const Point3& p0, const Point3& p1, const Point3& p2, const Plane3* plane)
{
    if (arePointsEqual(p0, p1) || arePointsEqual(p1, p2) || arePointsEqual(p2, p0)) return {};
    const auto q0 = affine(p0.x), q1 = affine(p1.x), q2 = affine(p2.x);
    if (!q0 || !q1 || !q2) return {};
    const auto planeNormal = plane ? unit(plane->normal()) : std::nullopt;
    if (plane && !planeNormal) return {};

    const Vec3 u = *q1 - *q0, v = *q2 - *q0, n = cross(u, v);
    if (areCollinear(Point3(*q0, 1), Point3(*q1, 1), Point3(*q2, 1))) {
        // The line through the points, beside which the axis lies that is the least parallel to it. Both points have
        // positive weight, so that the way between them doesn't lead through infinity.
        Vec4 first = homogeneous(*q0, 1), second = homogeneous(*q1, 1);
        normalize(4, first.v);
        normalize(4, second.v);
        int least = 0;
        for (int i = 1; i < 3; i++)
            if (std::fabs(u[i]) < std::fabs(u[least])) least = i;
        Vec4 axis{};
        axis[least] = 1;
        return line(first, second, axis, planeNormal.value_or(Vec3{}));
    }
    const Vec3 toCenter = 1 / (2 * dot(n, n)) * cross(dot(u, u) * v - dot(v, v) * u, n);
    const Vec3 across = 1 / length(n) * cross(toCenter, n); // as long as the radius
    if (!plane) return circle(*q0 + toCenter, *q0, -across, 1 / length(n) * n);
    const bool turned = dot(cross(toCenter, -across), *planeNormal) < 0;
    return circle(*q0 + toCenter, *q0, turned ? across : -across, *planeNormal);
}

std::optional<Conic3> circleByAxisAndPoint(const Line3& axis, const Point3& point)
{
    const auto x = affine(point.x);
    if (!x) return {};
    const double size = length(axis.direction());
    if (isZero(size)) return line(homogeneous(axis.moment(), 0), point.x, axis.basis[0]);
    const Vec3 d = 1 / size * axis.direction(), m = 1 / size * axis.moment();
    const Vec3 onAxis = cross(d, m); // nearest to the origin
    const Vec3 center = onAxis + dot(d, *x - onAxis) * d;
    return circle(center, *x, cross(d, *x - center), -d);
}

std::optional<Conic3> circleOnPlaneByCenterAndPoint(const Plane3& plane, const Point3& center, const Point3& point)
{
    if (!isPointOnPlane(center, plane) || !isPointOnPlane(point, plane)) return {};
    const auto n = unit(plane.normal());
    const auto p = affine(point.x);
    if (!n || !p) return {};
    // A centre so far away leaves no curvature to compute with.
    if (const auto c = affine(center.x, Epsilon / 2)) return circle(*c, *p, cross(*p - *c, *n), *n);

    const auto radius = lineByTwoPoints(center, point);
    const auto across = radius ? polarPointAtInfinity(plane, *radius) : std::nullopt;
    const auto result = across ? lineByTwoPoints(point, *across) : std::nullopt;
    if (!result) return {};
    return line(result->basis[0], result->basis[1], center.x, *n);
}

std::optional<Conic3> circleOnPlaneByCenterAndRadius(const Plane3& plane, const Point3& center, double radius)
{
    if (!isPointOnPlane(center, plane) || !(radius > 0) || isZero(radius)) return {};
    const auto n = unit(plane.normal());
    const auto c = affine(center.x);
    if (!n || !c) return {};
    Vec3 axes[3];
    obasis(3, 1, n->v, 3, axes[0].v, 3);
    return circle(*c, *c + radius * axes[1], radius * axes[2], *n);
}

std::optional<Conic3> conicByFiveCoplanarPoints(const std::array<Point3, 5>& points, const Plane3* plane)
{
    std::optional<Vec3> normal;
    if (plane)
        normal = unit(plane->normal());
    else
        findTriple([&](int i, int j, int k) {
            const auto through = planeByThreePoints(points[i], points[j], points[k]);
            if (through) normal = unit(through->normal());
            return through.has_value();
        });
    return rebuilt(conicByFivePoints(points), normal);
}

std::optional<Conic3> conicByFiveCoplanarLines(const std::array<Line3, 5>& lines, const Plane3* plane)
{
    const auto contacts = contactsOfFiveLines<Point3>(lines, pointByTwoCoplanarLines);
    if (!contacts) return {};
    const auto common = plane ? std::nullopt : planeByTwoCoplanarLines(lines[0], lines[1]);
    if (!plane && !common) return {};
    return rebuilt(conicByFivePoints(*contacts), unit((plane ? plane : &*common)->normal()));
}

} // namespace mk
