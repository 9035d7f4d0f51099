// Where lines, planes and circles meet conics, and the correspondence of poles and polar lines.

#include "numbers/polynomials.h"
#include "quadrics/affine.h"
#include "quadrics/conic3.h"
#include <algorithm>

namespace mk {

namespace {

std::optional<Point3> meet(const Line3& a, const Line3& b)
{
    return areLinesCoplanar(a, b) ? pointByTwoCoplanarLines(a, b) : std::nullopt;
}

bool orderOnConic(const Line3& line, CommonPoints& common, const Conic3& conic, Order order)
{
    return orderAlongLine(line, common, order, [&](const Vec4& place) {
        const Vec4 x = conic.toFrame(place);
        return conic.holds(xyz(x.v));
    });
}

std::optional<CommonPoints> meetLines(const Line3& line, const Conic3& conic, Order order)
{
    CommonPoints common;
    for (int i = 1; i <= (conic.shape == LinePair ? 2 : 1); i++) {
        const auto part = Line3::fromBasis(conic.frame[0], conic.frame[i]);
        if (!part) return {};
        if (const auto point = meet(line, *part)) common.points[common.count++] = *point;
    }
    if (!orderOnConic(line, common, conic, order)) return {};
    return common;
}

// The place along the line, with the weight 1; a point at infinity is the line's end.
std::optional<Vec2> placeAlong(const Line3& line, const Point3& point)
{
    const auto own = line.convertXToY(point.x);
    auto stored = own ? line.convertYToT(*own) : std::nullopt;
    if (stored && !hnormalize(2, stored->v)) stored = Vec2{1, 0};
    return stored;
}

} // namespace

bool orderAlongLine(const Line3& line, CommonPoints& common)
{
    if (common.count < 2) return true;
    double place[2];
    for (int i = 0; i < 2; i++) {
        const auto along = placeAlong(line, common.points[i]);
        if (!along) return false;
        place[i] = (*along)[1] == 0 ? std::numeric_limits<double>::infinity() : (*along)[0];
    }
    if (place[1] < place[0] && !isZero(place[1] - place[0])) std::swap(common.points[0], common.points[1]);
    return true;
}

std::optional<Vec4> placeBetween(const Line3& line, const CommonPoints& common)
{
    const auto first = placeAlong(line, common.points[0]), second = placeAlong(line, common.points[1]);
    if (!first || !second) return {};
    // Both are the end of the line. What lies inside there would be up to rounding errors.
    if ((*first)[1] == 0 && (*second)[1] == 0) return {};
    // Neither counts more for being far away.
    const auto own = line.convertTToY(1 / length(*first) * *first + 1 / length(*second) * *second);
    return own ? line.convertYToX(*own) : std::nullopt;
}

std::array<Vec4, 2> basisNear(const Line3& line, const Vec3& place)
{
    Vec3 way = line.direction();
    const auto point = line.finitePoint();
    if (!point || !normalize(3, way.v)) return {line.basis[0], line.basis[1]};
    const Vec3 start = xyz(point->v), nearest = start + dot(place - start, way) * way;
    return {homogeneous(nearest, 1), homogeneous(way, 0)};
}

std::optional<CommonPoints> getPointsByLineAndConic(const Line3& line, const Conic3& conic, Order order)
{
    if (conic.shape == LinePair || conic.shape == SingleLine) return meetLines(line, conic, order);
    if (conic.shape != ProperConic) return {};

    // Two points of the line in frame coordinates, and whether they lie in the conic's plane.
    const auto basis = basisNear(line, conic.origin());
    Vec3 x[2];
    bool inPlane = true;
    for (int i = 0; i < 2; i++) {
        Vec4 y = conic.toFrame(basis[i]);
        inPlane = inPlane && conic.isInPlane(y);
        if (!normalize(4, y.v)) return {};
        x[i] = xyz(y.v);
    }
    if (!inPlane) {
        const auto plane = conic.getPlane();
        const auto point = plane ? pointByLineAndPlane(line, *plane) : std::nullopt;
        if (!point) return {};
        if (!conic.contains(*point)) return CommonPoints{};
        return CommonPoints{1, {*point, {}}};
    }

    const Vec3 polar0 = conic.polar(x[0]);
    double roots[2][2];
    CommonPoints common;
    common.count = polyRoots2(dot(polar0, x[0]), dot(polar0, x[1]), dot(conic.polar(x[1]), x[1]), roots[0], roots[1]);
    for (int i = 0; i < common.count; i++) {
        Vec4& point = common.points[i].x;
        point = conic.toWorld(roots[i][0] * x[0] + roots[i][1] * x[1]);
        if (!normalize(4, point.v)) return {};
    }
    if (!orderOnConic(line, common, conic, order)) return {};
    return common;
}

std::optional<CommonPoints> getPointsByPlaneAndConic(const Plane3& plane, const Conic3& conic, Order order)
{
    const auto own = conic.getPlane();
    if (!own) return {};
    if (arePlanesEqual(plane, *own)) return CommonPoints{};
    const auto line = lineByTwoPlanes(plane, *own);
    return line ? getPointsByLineAndConic(*line, conic, order) : CommonPoints{};
}

std::optional<CommonPoints> getPointsByTwoCoplanarCircles(const Conic3& c1, const Conic3& c2)
{
    const auto asLine = [](const Conic3& conic) { return Line3::fromBasis(conic.frame[0], conic.frame[1]); };
    if (c1.shape == SingleLine && c2.shape != LinePair) {
        const auto line = asLine(c1);
        return line ? getPointsByLineAndConic(*line, c2) : std::nullopt;
    }
    if (c2.shape == SingleLine && c1.shape == ProperConic) {
        const auto line = asLine(c2);
        return line ? getPointsByLineAndConic(*line, c1) : std::nullopt;
    }
    for (const Vec4& point : c2.frame)
        if (!c1.isInPlane(c1.toFrame(point))) return CommonPoints{};

    const auto first = getCircle(c1), second = getCircle(c2);
    if (!first || !second) return {};
    const double r1 = first->radius, r2 = second->radius;
    Vec3 way = second->center - first->center;
    const double d = length(way);
    if (isZero(d)) return CommonPoints{};
    way = 1 / d * way;

    // The common chord crosses the line of the centres at the distance x from the first. It shrinks to a point where
    // the circles touch: when the longest of r1, r2 and d is as long as the others together.
    const double x = (d * d + (r1 - r2) * (r1 + r2)) / (2 * d);
    const int gap = std::min({sign(r1 + r2 - d), sign(d + r2 - r1), sign(d + r1 - r2)});
    if (gap < 0) return CommonPoints{};
    if (gap == 0) return CommonPoints{1, {finitePoint(first->center + std::copysign(r1, x) * way), {}}};
    const Vec3 middle = first->center + x * way;
    const Vec3 left = cross(xyz(c1.planeVector().v), way);
    const Vec3 half = std::sqrt(std::max(0.0, (r1 - x) * (r1 + x))) / length(left) * left;
    return CommonPoints{2, {finitePoint(middle + half), finitePoint(middle - half)}};
}

std::optional<Line3> polarLineByPointAndConic(const Point3& point, const Conic3& conic)
{
    if (conic.shape != ProperConic) return {};
    const Vec4 x = conic.toFrame(point.x);
    if (!isZero(dot(conic.planeVector(), point.x))) return {};
    Vec3 polar = conic.polar(xyz(x.v));
    if (!normalize(3, polar.v)) return {};
    // Two points on it, in frame coordinates.
    Vec3 basis[3];
    obasis(3, 1, polar.v, 3, basis[0].v, 3);
    Vec4 points[2];
    for (int i = 0; i < 2; i++) {
        // The line has a direction. Rounding errors around zero may not turn it.
        points[i] = conic.toWorld(sign(basis[i + 1][2]) < 0 ? -basis[i + 1] : basis[i + 1]);
        if (!normalize(4, points[i].v)) return {};
    }
    return Line3::fromBasis(points[0], points[1]);
}

std::optional<Line3> directedPolarLine(const Point3& point, const Conic3& conic, int direction)
{
    if (conic.shape != ProperConic || !isZero(dot(conic.planeVector(), point.x))) return {};
    Vec3 polar = conic.polar(xyz(conic.toFrame(withPositiveWeight(point)).v));
    Vec3 n = xyz(conic.planeVector().v);
    if (!normalize(3, polar.v) || !normalize(3, n.v)) return {};
    // The polar's equation in the plane: how its value grows, and what it is at a finite place.
    const auto valueAt = [&](const Vec4& x) { return dot(polar, xyz(conic.toFrame(x).v)); };
    const Vec3 growth = {valueAt({1, 0, 0, 0}), valueAt({0, 1, 0, 0}), valueAt({0, 0, 1, 0})};
    const Vec3 slope = growth - dot(growth, n) * n;
    const double steepness = dot(slope, slope);
    if (isZero(steepness)) return {}; // the line at infinity
    const Vec3 start = affine(point.x).value_or(conic.origin());
    const Vec3 foot = start - valueAt(homogeneous(start, 1)) / steepness * slope;
    return lineByPointAndVector(Point3(foot, 1),
                                direction * conic.orientation() / std::sqrt(steepness) * cross(n, slope));
}

std::optional<Point3> polarPointByLineAndConic(const Line3& line, const Conic3& conic)
{
    const auto first = polarLineByPointAndConic(Point3(line.basis[0]), conic);
    const auto second = polarLineByPointAndConic(Point3(line.basis[1]), conic);
    return first && second ? pointByTwoCoplanarLines(*first, *second) : std::nullopt;
}

} // namespace mk
