#include "nets/polyhedron3.h"
#include "nets/handles.h"
#include "quadrics/affine.h"
#include <algorithm>

namespace mk::Nets {

// The direction about which the corners run counter-clockwise.
static std::optional<Vec3> normalOf(const std::vector<Vec3>& corners)
{
    const Vec3& first = corners[0];
    Vec3 area{};
    for (size_t i = 2; i < corners.size(); i++) area = area + cross(corners[i - 1] - first, corners[i] - first);
    if (normalize(3, area.v)) return area;
    // A cycle that crosses itself can turn as much one way as the other; the first corner decides.
    for (const Vec3& corner : corners) {
        Vec3 turn = cross(corner - first, corners.back() - first);
        if (normalize(3, turn.v)) return turn;
    }
    return {};
}

static std::optional<Face> placeFace(const std::vector<Vec3>& corners, bool convex)
{
    if (corners.size() < 3) return {};
    const auto normal = normalOf(corners);
    Vec3 x = corners.back() - corners.front();
    if (!normal) return {};
    x = x - dot(x, *normal) * *normal;
    if (!normalize(3, x.v)) return {};
    const Vec3 y = cross(*normal, x);

    std::vector<Vec2> points;
    for (const Vec3& corner : corners) {
        const Vec3 way = corner - corners.front();
        points.push_back({dot(way, x), dot(way, y)});
    }
    Face face;
    if (convex ? !face.setToConvexPolygon(points) : !face.setToGeneralPolygon(points)) return {};
    face.mapping = {corners.front(), {x, y, *normal}, 1};
    face.map();
    return face;
}

std::optional<Net> Polyhedron::toNet() const
{
    Net net;
    struct Side {
        int from, to; // the smaller corner first
        EdgeRef edge;
    };
    std::vector<Side> sides;
    const bool hasNames = std::ranges::all_of(faces, [](const Face& face) {
        return std::ranges::all_of(face.points, [](int point) { return point < most_points_with_names; });
    });
    for (const Face& face : faces) {
        std::vector<Vec3> places;
        const int n = int(face.corners.size());
        for (int i = 0; i < n; i++) {
            const int corner = face.corners[i], next = face.corners[(i + 1) % n];
            places.push_back(corners[corner]);
            sides.push_back({std::min(corner, next), std::max(corner, next), {net.faceCount(), i}});
        }
        auto placed = placeFace(places, face.convex);
        if (!placed) return {};
        for (size_t i = 0; i < face.points.size() && hasNames; i++) placed->vertices[i].point = face.points[i];
        net.faces.push_back(std::move(*placed));
    }
    std::ranges::sort(sides, {}, [](const Side& side) { return std::tuple(side.from, side.to, side.edge); });
    if (sides.size() % 2) return {};
    for (size_t i = 0; i < sides.size(); i += 2) {
        const Side &a = sides[i], &b = sides[i + 1];
        if (a.from != b.from || a.to != b.to) return {};
        net.glue(a.edge, b.edge);
        net.updateAngle(a.edge);
    }
    return net;
}

bool spanPlane(const std::vector<Vec3>& points)
{
    std::vector<double> work;
    for (const Vec3& p : points) work.insert(work.end(), {p[0], p[1], p[2], 1});
    double center[3], u[3], v[3];
    return pproject3(int(points.size()), work.data(), 4, center, u, v);
}

std::optional<std::vector<Vec3>> placesOf(int n, sMKPoint3** points)
{
    const HandleArray handles(n, points);
    std::vector<Vec3> places;
    for (int i = 0; i < n; i++) {
        const auto place = affine(handles[i].x);
        if (!place) return {};
        places.push_back(*place);
    }
    return places;
}

} // namespace mk::Nets
