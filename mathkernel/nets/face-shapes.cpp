// The shapes that a face can take in its own plane.
#include "nets/net3.h"
#include "subsets/polygons.h"
#include <sstream>
#include <utility>

namespace mk::Nets {

// Nobody draws a face with more corners, and a damaged document must not take all memory.
static constexpr int largestCornerCount = 10000;

static bool isLength(double x)
{
    return x > 0 && !isZero(x) && std::isfinite(x);
}

// Starts a face anew with n corners and a closed boundary through them.
static void setBoundary(Face& face, int n, int vertexCount)
{
    face.symbol = {};
    face.triangles.clear();
    face.vertices.assign(vertexCount, {});
    face.edges.assign(n, {});
    for (int i = 0; i < n; i++) {
        face.edges[i].start = i;
        face.edges[i].next = (i + 1) % n;
        face.edges[i].prev = (i + n - 1) % n;
    }
}

// Triangles from every edge to an inner point, which becomes the last vertex.
static void addFan(Face& face, const Vec2& center)
{
    const int n = face.edgeCount();
    face.vertices[n] = {.local = center, .auxiliary = true};
    for (int i = 0; i < n; i++) face.triangles.push_back({n, i, (i + 1) % n});
}

// R(5,1), S(5,2,1), T(3,4,5) or B(2,1): whole numbers first, then lengths.
static std::wstring shapeText(wchar_t letter, std::initializer_list<int> counts, std::initializer_list<double> lengths)
{
    std::wostringstream text;
    text.imbue(std::locale::classic());
    wchar_t separator = L'(';
    text << letter;
    for (int count : counts) text << std::exchange(separator, L',') << count;
    for (double length : lengths) mk::serialize(text << std::exchange(separator, L','), length);
    text << L')';
    return text.str();
}

static Vec2 onCircle(double radius, double angle)
{
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

bool Face::setToRegularPolygon(int n, int d, double side)
{
    if (n < 3 || n > largestCornerCount || d < 1 || d > 2 || 2 * d >= n || !isLength(side)) return false;
    const double step = TWO_PI / n, half = step / 2;
    const double radius = side / (2 * std::sin(d * half));
    setBoundary(*this, n, d == 1 ? n + 1 : 2 * n);
    for (int i = 0; i < n; i++) vertices[i].local = onCircle(radius, i * d * step);
    if (d == 1) {
        addFan(*this, {0, 0});
        shapeText = Nets::shapeText(L'R', {n}, {side});
    } else {
        // The face is made of the spikes of the star; what they enclose isn't covered.
        const double inner = radius * std::cos(d * half) / std::cos((d - 1) * half);
        for (int i = 0; i < n; i++) {
            vertices[n + i].local = onCircle(inner, half + i * d * step);
            triangles.push_back({i, n + i, n + (i + 2) % n});
        }
        shapeText = Nets::shapeText(L'S', {n, d}, {side});
    }
    symbol = {n, d};
    return true;
}

bool Face::setToTriangle(double a, double b, double c)
{
    if (!isLength(a) || !isLength(b) || !isLength(c)) return false;
    const double x = (a * a + c * c - b * b) / (2 * a);
    if (!(x < c) || x <= -c || areClose(x, c)) return false;
    setBoundary(*this, 3, 3);
    vertices[1].local = {a, 0};
    vertices[2].local = {x, std::sqrt(c * c - x * x)};
    triangles = {{0, 1, 2}};
    shapeText = Nets::shapeText(L'T', {}, {a, b, c});
    return true;
}

bool Face::setToRectangle(double width, double height)
{
    if (!isLength(width) || !isLength(height)) return false;
    setToConvexPolygon({{0, 0}, {width, 0}, {width, height}, {0, height}});
    shapeText = Nets::shapeText(L'B', {}, {width, height});
    return true;
}

bool Face::setToConvexPolygon(const std::vector<Vec2>& points, bool withCenter)
{
    const int n = int(points.size());
    if (n < 3) return false;
    withCenter = withCenter || n > 4;
    setBoundary(*this, n, withCenter ? n + 1 : n);
    Vec2 center{};
    for (int i = 0; i < n; i++) {
        vertices[i].local = points[i];
        center = center + points[i];
    }
    if (withCenter)
        addFan(*this, 1.0 / n * center);
    else
        for (int i = 2; i < n; i++) triangles.push_back({0, i - 1, i});
    return true;
}

// Collects the triangles of a polygon in the plane z = 0 as corners of a face.
class TriangleCollector final : public TriangleProcessor {
  public:
    explicit TriangleCollector(const Plane3& plane) : plane_(plane) {}

    void process3(const Triangle& triangle, int face) override
    {
        Vec2 corners[3];
        for (int i = 0; i < 3; i++) {
            double point[4];
            const double* uv = triangle.points + 2 * i;
            ok = ok && plane_.getPointOnSurface(face, uv[0], uv[1], point) && hnormalize(4, point);
            if (!ok) return;
            corners[i] = {point[0], point[1]};
        }
        // On which side the triangulation looks at the plane depends on the points; a face has one front.
        const Vec2 a = corners[1] - corners[0], b = corners[2] - corners[0];
        if (a[0] * b[1] < a[1] * b[0]) std::swap(corners[1], corners[2]);
        points.insert(points.end(), corners, corners + 3);
    }

    std::vector<Vec2> points;
    bool ok = true;

  private:
    const Plane3& plane_;
};

bool Face::setToGeneralPolygon(const std::vector<Vec2>& points)
{
    const int n = int(points.size());
    if (n <= 3) return setToConvexPolygon(points);
    std::vector<Vec4> corners;
    for (const Vec2& p : points) corners.push_back({p[0], p[1], 0, 1});
    Plane3 plane;
    PolygonalSurfaceSubset polygon;
    if (polygonByNPoints(corners, plane, polygon) < 1) return false;
    TriangleCollector collector(plane);
    polygon.processTriangles(collector);
    if (!collector.ok || collector.points.empty()) return false;

    const int count = int(collector.points.size());
    setBoundary(*this, n, n + count);
    for (int i = 0; i < n; i++) vertices[i].local = points[i];
    for (int i = 0; i < count; i++) vertices[n + i] = {.local = collector.points[i], .auxiliary = true};
    for (int i = n; i < n + count; i += 3) triangles.push_back({i, i + 1, i + 2});
    return true;
}

} // namespace mk::Nets
