// Prisms, pyramids, boxes with edges along the axes, and polygons as solids without thickness.
#include "nets/handles.h"
#include "nets/polyhedron3.h"
#include <algorithm>

namespace mk::Nets {

// Corners from, from + step, ... to, both included.
static std::vector<int> run(int from, int to)
{
    std::vector<int> corners{from};
    for (int step = from < to ? 1 : -1; from != to;) corners.push_back(from += step);
    return corners;
}

// The polygon from both sides. Each has its own names for the corners: two points lie in one place there.
static Polyhedron flatPolyhedron(const std::vector<Vec3>& points, bool convex, const std::vector<int> (&names)[2])
{
    const int n = int(points.size());
    Polyhedron solid{points, {{run(1, n - 1), convex}, {run(n - 1, 1), convex}}};
    solid.faces[0].corners.push_back(0);
    solid.faces[1].corners.insert(solid.faces[1].corners.begin(), 0);
    for (int side : {0, 1})
        for (int corner : solid.faces[side].corners) solid.faces[side].points.push_back(names[side][corner]);
    return solid;
}

static Polyhedron named(Polyhedron solid)
{
    for (Polyhedron::Face& face : solid.faces) face.points = face.corners;
    return solid;
}

// The polygon moved along a vector. The net has the sides first, then the top, then the bottom at position n - 1, and
// the two sides at corner 0 last.
static Polyhedron prism(const std::vector<Vec3>& base, const Vec3& way, bool convex)
{
    const int n = int(base.size());
    if (isZero(length(way))) return flatPolyhedron(base, convex, {run(0, n - 1), run(n, 2 * n - 1)});
    Polyhedron solid{base, {}};
    for (const Vec3& p : base) solid.corners.push_back(p + way);
    const auto top = [n](int i) { return n + i; };

    solid.faces.push_back({{top(n - 2), top(n - 1), n - 1, n - 2}});
    for (int i = n - 3; i > 0; i--) solid.faces.push_back({{i + 1, i, top(i), top(i + 1)}});
    solid.faces.push_back({run(top(n - 1), top(1)), convex});
    solid.faces.back().corners.insert(solid.faces.back().corners.begin(), top(0));
    solid.faces.push_back({run(1, n - 1), convex});
    solid.faces.back().corners.push_back(0);
    solid.faces.push_back({{0, n - 1, top(n - 1), top(0)}});
    solid.faces.push_back({{1, 0, top(0), top(1)}});
    return named(std::move(solid));
}

// The same towards one point. The base is face n - 2 of the net.
static Polyhedron pyramid(const std::vector<Vec3>& base, const Vec3& apex, bool convex)
{
    const int n = int(base.size());
    Polyhedron solid{base, {}};
    solid.corners.push_back(apex);
    solid.faces.push_back({{n, n - 1, n - 2}});
    for (int i = n - 3; i > 0; i--) solid.faces.push_back({{i + 1, i, n}});
    solid.faces.push_back({run(1, n - 1), convex});
    solid.faces.back().corners.push_back(0);
    solid.faces.push_back({{0, n - 1, n}});
    solid.faces.push_back({{1, 0, n}});
    return named(std::move(solid));
}

static std::optional<Polyhedron> box(const Vec3& a, const Vec3& b)
{
    const Vec3 size = b - a;
    const auto along = [&](int axis) {
        Vec3 way{};
        way[axis] = size[axis];
        return way;
    };
    const auto rectangle = [&](int first, int second) {
        return std::vector<Vec3>{a, a + along(first), a + along(first) + along(second), a + along(second)};
    };
    const auto isThin = [&](int axis) { return isZero(size[axis]); };
    const int thin = isThin(0) + isThin(1) + isThin(2);
    if (thin > 1) return {};
    if (thin == 0) return prism(rectangle(0, 1), along(2), true);
    const int across = isThin(0) ? 0 : isThin(1) ? 1 : 2, first = (across + 1) % 3, second = (across + 2) % 3;
    std::vector<int> names[2]; // as the prism has them
    for (int side : {0, 1})
        for (int corner = 0; corner < 4; corner++) {
            int far[3];
            far[across] = side, far[first] = corner == 1 || corner == 2, far[second] = corner > 1;
            names[side].push_back((far[1] ? 3 - far[0] : far[0]) + 4 * far[2]);
        }
    return flatPolyhedron(rectangle(first, second), true, names);
}

// Builds the net of a solid on a base. Its volume is known exactly: the base times the height, or a part of it.
static int build(const Polyhedron& solid, const std::vector<Vec3>& base, const Vec3& way, double share, Net& net)
{
    auto built = solid.toNet();
    if (!built) return -1;
    net = std::move(*built);
    // Nets list the base after all other faces but the two at its first corner; a flat solid has nothing else.
    const Face& bottom = net.faces[std::max(0, net.faceCount() - 3)];
    net.setReferenceFaceFromPoints(base);
    net.volume = share * bottom.area() * std::fabs(dot(way, bottom.mapping.rotation[2]));
    if (spanPlane(solid.corners)) return Flat;
    return solid.corners.size() == 4 ? Tetrahedron : Convex;
}

// The common part of the entry points on a polygon: solid(base) answers the type of what it built.
template <class Solid> static int onPolygon(int n, sMKPoint3** points, Net& net, Solid solid)
{
    net.clear();
    if (n < 3 || !points) return -1;
    const auto base = placesOf(n, points);
    if (!base) return -1;
    return solid(*base);
}

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

int MKGetPrismByPolygonAndVector3Ex(int n, sMKPoint3** points, sMKVector3* vector, bool convex, sMKNet3* net)
{
    return on(net, [&](Net& net) {
        const Vec3 way = in(vector).v;
        return onPolygon(n, points, net, [&](const std::vector<Vec3>& base) {
            const int type = build(prism(base, way, convex), base, way, 1, net);
            return type == Convex && !convex ? AnyPolyhedron : type;
        });
    });
}

int MKGetPrismByPolygonAndVector3(int n, sMKPoint3** points, sMKVector3* vector, sMKNet3* net)
{
    return MKGetPrismByPolygonAndVector3Ex(n, points, vector, true, net);
}

int MKGetPyramidByPolygonAndPoint3(int n, sMKPoint3** points, sMKPoint3* apex, bool convex, sMKNet3* net)
{
    return on(net, [&](Net& net) {
        const Point3& top = in(apex);
        return onPolygon(n, points, net, [&](const std::vector<Vec3>& base) {
            // An apex at a corner leaves nothing but the polygon.
            const int corner =
                int(std::find_if(points, points + n, [&](sMKPoint3* point) { return arePointsEqual(in(point), top); }) -
                    points);
            const auto place = placesOf(1, &apex);
            if (!place) return -1;
            const Vec3 way = place->front() - base[0];
            std::vector<int> above = run(0, n - 1);
            if (corner < n) above[corner] = n;
            const int type = build(corner < n ? flatPolyhedron(base, convex, {run(0, n - 1), above})
                                              : pyramid(base, place->front(), convex),
                                   base, way, 1.0 / 3, net);
            return type == Convex && !convex ? int(AnyPolyhedron) : type;
        });
    });
}

int MKGetXYZBoxByTwoPoints3(sMKPoint3* a, sMKPoint3* b, sMKNet3* net)
{
    return on(net, [&](Net& net) {
        sMKPoint3* points[] = {a, b};
        const auto corners = placesOf(2, points);
        net.clear();
        if (!corners) return 0;
        const auto solid = box(corners->front(), corners->back());
        if (!solid) return -1;
        auto built = solid->toNet();
        if (!built) return -1;
        net = std::move(*built);
        // The box stands on its lower face. An upright rectangle has none, and stands for itself.
        const double floor = std::min(corners->front()[2], corners->back()[2]);
        if (net.setReferenceFace({0, 0, -1, floor}) < 0) net.referenceFace = 0;
        return int(spanPlane(solid->corners) ? Flat : AxisParallelBox);
    });
}
