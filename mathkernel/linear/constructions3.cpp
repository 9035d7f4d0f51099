// Constructions in space. Elements at infinity are ordinary results: parallel planes meet in a line at infinity.

#include "linear/joins.h"
#include <algorithm>

namespace mk {

namespace {

std::optional<Point3> pointAt(const Vec4& x)
{
    const auto unit = normalized(x);
    if (!unit) return std::nullopt;
    return Point3(*unit);
}

std::optional<Point3> directionOf(const Vec3& d)
{
    return pointAt({d[0], d[1], d[2], 0});
}

} // namespace

// ---- points

std::optional<Point3> middlePoint(const Point3& p, const Point3& q)
{
    // The weight is 2 wp wq, and a point at infinity outweighs every finite one.
    return pointAt(q.x[3] * p.x + p.x[3] * q.x);
}

Point3 translatePoint(const Point3& p, const Vec3& v)
{
    const Vec4 moved = p.x + p.x[3] * Vec4{v[0], v[1], v[2], 0};
    return Point3(normalized(moved).value_or(moved));
}

std::optional<Point3> pointByThreePlanes(const Plane3& a, const Plane3& b, const Plane3& c)
{
    const Vec4 planes[3] = {a.coordinates, b.coordinates, c.coordinates};
    Point3 point;
    if (cbasis(4, planes[0].v, 4, point.x.v) != 3) return std::nullopt;
    return point;
}

std::optional<Point3> pointByLineAndPlane(const Line3& line, const Plane3& plane)
{
    if (isZero(length(meet(line, plane.coordinates)))) return std::nullopt; // the line lies in the plane
    // The same point from the basis, whose points are exact however far they lie from the origin.
    const auto& [a, b] = line.basis;
    const Vec4 x = dot(plane.coordinates, b) * a - dot(plane.coordinates, a) * b;
    return Point3(1 / length(x) * x);
}

std::optional<Point3> pointByTwoCoplanarLines(const Line3& a, const Line3& b)
{
    // Any plane through `a` alone meets `b` in the point; the longest meet is the most exact one.
    const CoordinatePlanes through(a.coordinates);
    Vec4 meets[4], sizes;
    for (int i = 0; i < 4; i++) {
        meets[i] = meet(b, through.plane[i]);
        sizes[i] = length(meets[i]);
    }
    return pointAt(meets[largestComponent(sizes)]);
}

std::optional<Point3> pointAtInfinity(const Line3& line)
{
    return directionOf(-line.direction());
}

std::optional<Point3> polarPointAtInfinity(const Plane3& plane)
{
    return directionOf(plane.normal());
}

std::optional<Point3> polarPointAtInfinity(const Plane3& plane, const Line3& line)
{
    return directionOf(cross(line.direction(), plane.normal()));
}

std::optional<Point3> getPointOnLineFromPointAndArcLength(const Line3& line, const Point3& p, double length)
{
    const auto from = affine(p.x);
    const auto direction = pointAtInfinity(line);
    if (!from || !direction) return std::nullopt;
    return Point3(*from + length * direction->x);
}

// ---- lines

std::optional<Line3> lineByTwoPoints(const Point3& p, const Point3& q)
{
    return Line3::fromBasis(p.x, q.x);
}

std::optional<Line3> lineByPointAndVector(const Point3& p, const Vec3& v)
{
    return Line3::fromBasis(p.x, {v[0], v[1], v[2], 0});
}

std::optional<Line3> lineByTwoPlanes(const Plane3& a, const Plane3& b)
{
    return Line3::fromCoordinates(cross(a.normal(), b.normal()),
                                  a.coordinates[3] * b.normal() - b.coordinates[3] * a.normal());
}

std::optional<Line3> lineAtInfinity(const Plane3& plane)
{
    // The weights of the points with T coordinates (1, 0, 0), (0, 1, 0) and (0, 0, 1).
    Vec4 image[3];
    for (int c = 0; c < 3; c++) {
        const double* column = plane.tToY + 3 * c;
        image[c] = column[0] * plane.basis[0] + column[1] * plane.basis[1] + column[2] * plane.basis[2];
    }
    if (!isZero(image[2][3])) {
        // The points at infinity on the two axes of the frame. Both shrink with the weights of the plane's basis, which
        // is taken out of both alike, as own coordinates on the line depend on their ratio.
        Vec4 a = image[0] - (image[0][3] / image[2][3]) * image[2];
        Vec4 b = image[1] - (image[1][3] / image[2][3]) * image[2];
        a[3] = b[3] = 0;
        const double scale = 1 / std::max(length(a), length(b));
        if (const auto line = Line3::fromBasis(scale * a, scale * b)) return line;
    }
    Plane3 infinity;
    infinity.coordinates = {0, 0, 0, 1};
    return lineByTwoPlanes(plane, infinity);
}

std::optional<Line3> polarLineAtInfinity(const Line3& line)
{
    return Line3::fromCoordinates({0, 0, 0}, line.direction());
}

// ---- planes

std::optional<Plane3> planeByThreePoints(const Point3& p, const Point3& q, const Point3& r)
{
    return Plane3::fromBasis(p.x, q.x, r.x);
}

std::optional<Plane3> planeByLineAndPoint(const Line3& line, const Point3& p)
{
    return Plane3::fromBasis(p.x, line.basis[0], line.basis[1]);
}

std::optional<Plane3> perpendicularPlane(const Line3& line, const Point3& p)
{
    const Vec3 h = -line.direction();
    if (isZero(p.x[3]) || isZero(length(h))) return std::nullopt;
    const int k = largestComponent(h);
    Vec4 across[2]{};
    for (int i = 0; i < 2; i++) {
        const int j = (k + 1 + i) % 3;
        across[i][k] = -h[j];
        across[i][j] = h[k];
    }
    return Plane3::fromBasis(p.x, across[0], across[1]);
}

std::optional<Plane3> planeByPointAndNormal(const Point3& p, const Vec3& normal, double turn)
{
    Vec3 n = normal;
    if (isZero(p.x[3]) || !normalize(3, n.v)) return std::nullopt;
    Vec3 level = cross({0, 0, 1}, n);
    if (isZero(length(level), Epsilon / 2)) level = cross(n, cross({1, 0, 0}, n)); // rounding may not choose it
    normalize(3, level.v);
    if (turn != 0) level = std::cos(turn) * level + std::sin(turn) * cross(n, level);
    return Plane3::fromBasis(p.x, Point3(level, 0).x, Point3(cross(n, level), 0).x);
}

std::optional<Plane3> planeByTwoCoplanarLines(const Line3& a, const Line3& b)
{
    const auto common = pointByTwoCoplanarLines(a, b);
    if (common && !isZero(common->x[3])) {
        const Vec3 d1 = -a.direction(), d2 = -b.direction();
        return Plane3::fromBasis(common->x, {d1[0], d1[1], d1[2], 0}, {d2[0], d2[1], d2[2], 0});
    }
    // The lines are parallel: take the point of `a` that is farthest from `b`.
    const CoordinatePoints candidates(a.coordinates);
    Vec4 distances;
    for (int i = 0; i < 4; i++) distances[i] = length(join(b, candidates.point[i]));
    const int farthest = largestComponent(distances);
    const auto unit = normalized(candidates.point[farthest]);
    if (!unit || isZero(distances[farthest])) return std::nullopt;
    return Plane3::fromBasis(b.basis[0], b.basis[1], *unit);
}

namespace {

// The plane midway between two parallel lines, through a and c, in the direction of a point at infinity.
std::optional<Plane3> midwayPlane(const Point3& a, const Point3& direction, const Point3& c)
{
    if (isZero(a.x[3]) || isZero(c.x[3])) return std::nullopt;
    const auto first = lineByTwoPoints(a, direction), second = lineByTwoPoints(c, direction);
    if (!first || !second) return std::nullopt;
    const auto common = planeByTwoCoplanarLines(*first, *second);
    const auto middle = middlePoint(a, c);
    if (!common || !middle) return std::nullopt;
    const auto normal = Line3::fromBasis(Point3(common->normal(), 0).x, *affine(middle->x));
    if (!normal) return std::nullopt;
    return planeByLineAndPoint(*normal, direction);
}

} // namespace

std::optional<Plane3> planeBisectorByThreePoints(const Point3& a, const Point3& vertex, const Point3& c)
{
    if (arePointsEqual(a, vertex) || arePointsEqual(c, vertex) || arePointsEqual(a, c)) return std::nullopt;
    const auto origin = affine(vertex.x);
    if (!origin) return midwayPlane(a, vertex, c);

    // The points at distance 1 from the vertex on the two sides; the plane is that of their symmetry.
    const auto onSide = [&](const Point3& end) -> std::optional<Point3> {
        const auto to = affine(end.x);
        const auto way = normalized(to ? xyz((*to - *origin).v) : xyz(end.x.v));
        if (!way) return std::nullopt;
        return pointAt(*origin + Point3(*way, 0).x);
    };
    const auto u = onSide(a), v = onSide(c);
    if (!u || !v) return std::nullopt;
    const auto middle = middlePoint(*u, *v);
    const auto between = lineByTwoPoints(*u, *v);
    if (!middle || !between) return std::nullopt;
    return perpendicularPlane(*between, *middle);
}

// ---- images. Lines and planes are rebuilt from the images of their basis points.

std::optional<Point3> apply(const double* matrix, const Point3& point)
{
    return pointAt(multiply<4>(matrix, point.x));
}

std::optional<Line3> apply(const double* matrix, const Line3& line)
{
    return Line3::fromBasis(multiply<4>(matrix, line.basis[0]), multiply<4>(matrix, line.basis[1]));
}

std::optional<Plane3> apply(const double* matrix, const Plane3& plane)
{
    return Plane3::fromBasis(multiply<4>(matrix, plane.basis[0]), multiply<4>(matrix, plane.basis[1]),
                             multiply<4>(matrix, plane.basis[2]));
}

} // namespace mk
