// A polygon's plane gets a metric frame: two orthonormal directions and the centre of the corners. The corners are
// joined in face 2 of the plane, whose parameters are then lengths, and what the sides enclose is marked by parity.
#include "subsets/polygons.h"
#include <algorithm>
#include <numeric>

namespace mk {

namespace {

// Makes the polygon with the given corners in a plane whose basis is two orthonormal directions and a point. The
// corners may form several loops of equal length, one after the other.
bool fillPolygon(PolygonalSurfaceSubset& subset, std::span<const Vec2> corners, int loopLength)
{
    if (subset.faces.size() <= PolygonalSurfaceSubset::PolygonFace) return false;
    for (Triangulation& face : subset.faces) face.removeAll();
    subset.kind = SubplanePolygon;
    subset.corners.assign(corners.begin(), corners.end());
    subset.loopLength = loopLength;

    return subset.faces[PolygonalSurfaceSubset::PolygonFace].setToPolygon(corners, loopLength);
}

// Do all turns from side to side go the same way?
bool turnsOneWay(std::span<const Vec2> corners)
{
    const std::size_t n = corners.size();
    int way = 0;
    for (std::size_t i = 0; i < n; i++) {
        const Vec2 &a = corners[i], &b = corners[(i + 1) % n], &c = corners[(i + 2) % n];
        const int turn = sign(cross(b - a, c - b));
        if (turn * way < 0) return false;
        if (turn != 0) way = turn;
    }
    return true;
}

// {n/d} when the corners are those of a regular polygon or star round the origin, else {0, 0}.
MKRegularPolygonSymbol recognizeSymbol(std::span<const Vec2> corners)
{
    const int n = static_cast<int>(corners.size());
    const double start = std::atan2(corners[0][1], corners[0][0]);
    double turn = std::atan2(corners[1][1], corners[1][0]) - start;
    if (turn < 0) turn += TWO_PI;
    const double step = TWO_PI / n;
    const int d = static_cast<int>(std::floor(turn / step + 0.5));
    if (d < 1 || d >= n || std::fabs(turn / step - d) > 0.01 || std::gcd(n, d) != 1) return {0, 0};
    const double radius = length(corners[0]);
    for (int i = 0; i < n; i++) {
        // Reducing the number of steps first keeps the angle small and so exact.
        const double angle = start + static_cast<double>(static_cast<long long>(i) * d % n) * step;
        const Vec2 expected{radius * std::cos(angle), radius * std::sin(angle)};
        if (!isZero(length(corners[i] - expected))) return {0, 0};
    }
    return {n, std::min(d, n - d)};
}

// The plane with a metric frame; its normal points to the side from which u turns to v counter-clockwise.
std::optional<Plane3> framedPlane(const Vec3& u, const Vec3& v, const Vec3& center)
{
    return Plane3::fromBasis(Point3(u, 0).x, Point3(v, 0).x, Point3(center, 1).x);
}

} // namespace

int polygonByNPoints(std::span<const Vec4> points, Plane3& plane, PolygonalSurfaceSubset& subset,
                     MKRegularPolygonSymbol* symbol, bool mayCollapse)
{
    const int n = static_cast<int>(points.size());
    if (n < 3) return 0;
    std::vector<Vec4> places(points.begin(), points.end());
    Vec3 center{};
    for (Vec4& place : places) {
        if (!hnormalize(4, place.v)) return 0;
        center = center + xyz(place.v);
    }
    center = (1.0 / n) * center;

    // The first axis leads to the first corner off the centre, the second one to the side of the next corner that isn't
    // on that line.
    Vec3 u{}, v{};
    int i = 0;
    const auto towards = [&](int i, Vec3& direction) {
        direction = xyz(places[i].v) - center;
        return normalize(3, direction.v);
    };
    while (i < n && !towards(i, u)) i++;
    if (i == n) u = {1, 0, 0}; // all corners share a place
    bool found = false;
    for (i++; i < n && !found; i++) {
        Vec3 way;
        if (!towards(i, way)) continue;
        Vec3 normal = cross(u, way);
        found = normalize(3, normal.v);
        v = cross(normal, u);
    }
    if (!found) {
        v = cross(u, std::fabs(u[2]) < 0.5 ? Vec3{0, 0, 1} : Vec3{1, 0, 0});
        normalize(3, v.v);
    }

    std::vector<Vec2> corners(n);
    double reach = 0, width = 0;
    for (int k = 0; k < n; k++) {
        const Vec3 way = xyz(places[k].v) - center;
        corners[k] = {dot(way, u), dot(way, v)};
        reach = std::max(reach, std::fabs(corners[k][0]));
        width = std::max(width, length(cross(u, way)));
    }
    // This test rewrites the places, so it comes last. A polygon that is too thin has no plane, either.
    constexpr double thin = 1e-5;
    Vec3 fitCenter, fitU, fitV;
    const bool hasPlane = found && pproject3(n, places[0].v, 4, fitCenter.v, fitU.v, fitV.v);
    if (!hasPlane) {
        if (!mayCollapse || sign(width - thin * reach) > 0) return 0;
        for (Vec2& corner : corners) corner[1] = 0;
    }

    const std::optional<Plane3> framed = framedPlane(u, v, center);
    if (!framed || (!fillPolygon(subset, corners, n) && hasPlane)) return 0;
    plane = *framed;
    if (symbol) *symbol = hasPlane ? recognizeSymbol(corners) : MKRegularPolygonSymbol{0, 0};
    if (!hasPlane) return subset.kind = SubplaneCollapsedPolygon;
    if (n == 3)
        subset.kind = SubplaneTriangle;
    else if (turnsOneWay(corners) && subset.faces[PolygonalSurfaceSubset::PolygonFace].isSimpleLoop())
        subset.kind = SubplaneConvexPolygon;
    return subset.kind;
}

// ---- regions bounded by lines

bool sectorByThreePoints(const Point3& apex, const Point3& p1, const Point3& p2, Plane3& plane,
                         PolygonalSurfaceSubset& subset)
{
    const std::optional<Plane3> framed = Plane3::fromBasis(apex.x, p1.x, p2.x);
    if (!framed) return false;
    // In own coordinates (apex, p1, p2) the weights are the line at infinity. The sides y1 = 0 and y2 = 0 are the lines
    // through the apex.
    const Vec3 infinity{framed->basis[0][3], framed->basis[1][3], framed->basis[2][3]};
    for (const double weight : infinity.v)
        if (isZero(weight)) return false;
    plane = *framed;
    subset.setToFull();
    subset.kind = SubplaneSector;
    subset.keepSameSide(infinity, {0, 1, 0});
    subset.keepSameSide(infinity, {0, 0, 1});
    return true;
}

bool halfPlaneByLineAndPoint(const Line3& line, const Point3& point, Plane3& plane, PolygonalSurfaceSubset& subset)
{
    const std::optional<Plane3> framed = Plane3::fromBasis(point.x, line.basis[0], line.basis[1]);
    if (!framed) return false;
    const Vec3 infinity{framed->basis[0][3], framed->basis[1][3], framed->basis[2][3]};
    if (isZero(infinity[0]) || (isZero(infinity[1]) && isZero(infinity[2]))) return false;
    plane = *framed;
    subset.setToFull();
    subset.kind = SubplaneHalfPlane;
    subset.keepSameSide(infinity, {1, 0, 0});
    return true;
}

// ---- regular polygons

namespace {

// The polygon in the plane through `center` across the unit vector `normal`, with its first corner at the point.
int regularPolygon(const MKRegularPolygonSymbol& symbol, const Vec3& normal, const Vec3& center, const Vec3& point,
                   Plane3& plane, PolygonalSurfaceSubset& subset)
{
    const auto [n, d] = symbol;
    if (n < 3 || d < 1 || n - d <= d) return 0;
    if (static_cast<double>(n) * d > MK_LARGEST_REGULAR_POLYGON) return 0;
    Vec3 u = point - center;
    const double radius = length(u);
    if (!normalize(3, u.v)) return 0;
    const std::optional<Plane3> framed = framedPlane(u, cross(normal, u), center);
    if (!framed) return 0;

    // {6/2} is two triangles: the star falls into as many loops as n and d have in common.
    const int loops = std::gcd(n, d);
    std::vector<Vec2> corners;
    corners.reserve(n);
    for (int loop = 0; loop < loops; loop++) {
        for (int i = 0; i < n / loops; i++) {
            const double angle = TWO_PI * static_cast<double>((loop + static_cast<long long>(i) * d) % n) / n;
            corners.push_back({radius * std::cos(angle), radius * std::sin(angle)});
        }
    }
    if (!fillPolygon(subset, corners, n / loops)) return 0;
    plane = *framed;
    return subset.kind = d > 1 ? SubplanePolygon : n > 3 ? SubplaneConvexPolygon : SubplaneTriangle;
}

} // namespace

int regularPolygonOnPlaneByCenterAndPoint(const MKRegularPolygonSymbol& symbol, const Plane3& plane,
                                          const Point3& center, const Point3& point, Plane3& outPlane,
                                          PolygonalSurfaceSubset& subset)
{
    if (!isPointOnPlane(center, plane) || !isPointOnPlane(point, plane)) return 0;
    Vec3 normal = plane.normal();
    Vec4 c = center.x, p = point.x;
    if (!normalize(3, normal.v) || !hnormalize(4, c.v) || !hnormalize(4, p.v)) return 0;
    return regularPolygon(symbol, normal, xyz(c.v), xyz(p.v), outPlane, subset);
}

int regularPolygonByAxisAndPoint(const MKRegularPolygonSymbol& symbol, const Line3& axis, const Point3& point,
                                 Plane3& outPlane, PolygonalSurfaceSubset& subset)
{
    Vec3 direction = axis.direction();
    Vec4 p = point.x;
    const double square = dot(direction, direction);
    if (!normalize(3, direction.v) || !hnormalize(4, p.v)) return 0;
    const Vec3 onAxis = (1 / square) * cross(axis.direction(), axis.moment());
    const Vec3 center = onAxis + dot(xyz(p.v) - onAxis, direction) * direction;
    return regularPolygon(symbol, direction, center, xyz(p.v), outPlane, subset);
}

} // namespace mk
