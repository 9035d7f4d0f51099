// The convex hull of points, grown point by point.
//
// 1. The first three points in general position are a triangle seen from both sides. As long as the points stay in its
//    plane the hull is a polygon.
// 2. A point outside the hull sees some faces. They go, together with those in whose plane the point lies, and their
//    border, the horizon, is joined to the point by triangles. Triangles that lie in one plane make one face.
// 3. Every point that waits is remembered by one face that it sees. When this face goes, the point must see one of the
//    new faces or lie inside the grown hull. So nobody ever searches for the faces that a point sees.
// 4. A point lies on a line or in a plane when it is nearer to it than a tolerance that grows with the figure, and far
//    exceeds rounding errors. Distances of about the tolerance itself can contradict each other. So the result is
//    checked, and built again with a wider tolerance when it doesn't hold all points.
//
// Documents name faces and corners by position. These follow from the order in which faces and edges were made, newest
// first, so points are taken in the given order and nothing here may be reordered.
#include "nets/handles.h"
#include "nets/nested-boxes.h"
#include "nets/polyhedron3.h"
#include <algorithm>
#include <numeric>
#include <utility>

namespace mk::Nets {

class ConvexHull {
  public:
    ConvexHull(std::vector<Vec3> points, double tolerance)
        : points_(std::move(points)), given_(points_.size()), tolerance_(tolerance)
    {
        std::iota(given_.begin(), given_.end(), 0);
    }

    bool build(); // false when no three points are in general position
    bool isFlat() const { return faces_.empty(); }
    bool holdsAllPoints(double slack) const;
    Polyhedron solid() const;
    int given(int corner) const { return given_[corner]; } // which of the given points it is

  private:
    // One side of an edge. The sides of a face run counter-clockwise about its normal, out of the solid. Edge i has the
    // sides 2i and 2i + 1.
    struct Side {
        int start;
        int prev;
        int face;
    };
    struct Face {
        Vec3 normal;
        int first; // a side
        bool alive = true;
        int seenBy = -1;            // the last point that was looked at from here
        std::vector<int> waiting{}; // points that see the face
    };

    static int twin(int side) { return side ^ 1; }
    int end(int side) const { return sides_[twin(side)].start; }
    int signOf(double distance) const { return std::fabs(distance) <= tolerance_ ? 0 : distance < 0 ? -1 : 1; }
    double heightOver(const Face& face, int point) const
    {
        return dot(face.normal, points_[point] - points_[sides_[face.first].start]);
    }
    int signOf(const Face& face, int point) const { return signOf(heightOver(face, point)); }

    int farthest(const std::vector<Vec2>& points, const std::vector<int>& candidates, const Vec2& first,
                 const Vec2& second) const;
    void appendChain(const std::vector<Vec2>& points, const std::vector<int>& candidates, int a, int b,
                     std::vector<int>& chain) const;
    Vec3 backOfPolygon() const;
    void growPolygon(int point);
    bool leavePlane(int point);
    bool insert(int point, int seen); // false when the point was left out
    std::vector<int> horizonOf(int point, int seen, std::vector<int>& removed, bool& inPlane);
    void wait(int point, int firstFace);

    std::vector<Vec3> points_;
    std::vector<int> given_;
    double tolerance_;
    std::vector<int> polygon_; // while the hull is flat; then the rest is empty
    std::vector<Side> sides_;
    std::vector<Face> faces_;
    std::vector<int> seen_; // the face at which a point waits, -1 for none
};

// ---- in the plane

// The side from which a polygon was seen first: its corners run clockwise about the normal. All corners have their
// share in it, since any three may be a sliver.
Vec3 ConvexHull::backOfPolygon() const
{
    const Vec3& first = points_[polygon_[0]];
    Vec3 area{};
    for (size_t i = 2; i < polygon_.size(); i++)
        area = area + cross(points_[polygon_[i]] - first, points_[polygon_[i - 1]] - first);
    return 1 / length(area) * area;
}

// The point that lies farthest in a direction and, of several, farthest in the second one. What differs by rounding
// errors only is equal, and the first point counts: otherwise the corners of a square would get other numbers whenever
// it moves.
int ConvexHull::farthest(const std::vector<Vec2>& points, const std::vector<int>& candidates, const Vec2& first,
                         const Vec2& second) const
{
    int found = candidates[0];
    for (int i : candidates) {
        const Vec2 way = points[i] - points[found];
        const int ahead = signOf(dot(first, way));
        if (ahead > 0 || (ahead == 0 && signOf(dot(second, way)) > 0)) found = i;
    }
    return found;
}

// Appends a and the corners of the hull between a and b, out of those candidates that lie right of the way from a to b.
void ConvexHull::appendChain(const std::vector<Vec2>& points, const std::vector<int>& candidates, int a, int b,
                             std::vector<int>& chain) const
{
    std::vector<int> right;
    Vec2 way = points[b] - points[a];
    normalize(2, way.v);
    for (int i : candidates) {
        const Vec2 to = points[i] - points[a];
        if (signOf(way[0] * to[1] - way[1] * to[0]) < 0) right.push_back(i);
    }
    if (right.empty()) {
        chain.push_back(a);
        return;
    }
    const int c = farthest(points, right, {way[1], -way[0]}, way);
    appendChain(points, right, a, c, chain);
    appendChain(points, right, c, b, chain);
}

// The polygon around the old one and a point of its plane. It is built anew for every point, also for one inside: the
// corner at which it begins and the side from which it is seen depend on all points.
void ConvexHull::growPolygon(int point)
{
    std::vector<int> corners(polygon_.rbegin(), polygon_.rend());
    corners.push_back(point);
    const Vec3& origin = points_[corners[0]];
    Vec3 u{};
    for (int i : corners) {
        u = points_[i] - origin;
        if (normalize(3, u.v)) break;
    }
    Vec3 v = cross(backOfPolygon(), u);
    if (!normalize(3, v.v)) return;
    std::vector<Vec2> places;
    for (int i : corners) places.push_back({dot(u, points_[i] - origin), dot(v, points_[i] - origin)});

    std::vector<int> all(corners.size());
    std::iota(all.begin(), all.end(), 0);
    const int low = farthest(places, all, {0, -1}, {1, 0}), high = farthest(places, all, {0, 1}, {-1, 0});
    std::vector<int> hull;
    appendChain(places, all, low, high, hull);
    appendChain(places, all, high, low, hull);
    if (hull.size() < 3) return;
    polygon_.clear();
    for (int i : hull) polygon_.push_back(corners[i]);
}

// ---- in space

// The first point off the plane: the polygon becomes two faces back to back, of which the point sees one.
bool ConvexHull::leavePlane(int point)
{
    const int n = int(polygon_.size());
    const Vec3 back = backOfPolygon();
    faces_ = {{.normal = -back, .first = 0}, {.normal = back, .first = 1}};
    for (int i = 0; i < n; i++) {
        const int before = (i + n - 1) % n, after = (i + 1) % n;
        sides_.push_back({polygon_[i], 2 * before, 0});
        sides_.push_back({polygon_[after], 2 * after + 1, 1});
    }
    const int seen = signOf(faces_[0], point) > 0 ? 0 : 1;
    // Points that don't see the face that stays are passed on to the new ones.
    for (int i = point + 1; i < int(points_.size()); i++) {
        seen_[i] = signOf(faces_[1 - seen], i) > 0 ? 1 - seen : seen;
        faces_[seen_[i]].waiting.push_back(i);
    }
    if (insert(point, seen)) return true;
    faces_.clear();
    sides_.clear();
    return false;
}

void ConvexHull::wait(int point, int firstFace)
{
    seen_[point] = -1;
    for (int f = firstFace; f < int(faces_.size()); f++) {
        if (signOf(faces_[f], point) <= 0) continue;
        seen_[point] = f;
        faces_[f].waiting.push_back(point);
        return;
    }
}

// Collects the faces that go, from one that the point sees, and the horizon: the sides on which they border on faces
// that stay, each beginning where the next one ends. Empty when rounding errors leave no clear horizon.
std::vector<int> ConvexHull::horizonOf(int point, int seen, std::vector<int>& removed, bool& inPlane)
{
    int count = 0, newest = -1;
    const auto goes = [&](int side) {
        const Face& face = faces_[sides_[side].face];
        return face.seenBy == point;
    };
    removed = {seen};
    faces_[seen].seenBy = point;
    std::vector<int> border;
    for (size_t i = 0; i < removed.size(); i++) {
        int side = faces_[removed[i]].first;
        do {
            const int neighbour = sides_[twin(side)].face;
            if (faces_[neighbour].seenBy != point) {
                const int position = signOf(faces_[neighbour], point);
                if (position < 0) {
                    count++;
                    newest = std::max(newest, side);
                } else {
                    inPlane = inPlane || position == 0;
                    faces_[neighbour].seenBy = point;
                    removed.push_back(neighbour);
                }
            }
            side = sides_[side].prev;
        } while (side != faces_[removed[i]].first);
    }
    std::vector<int> horizon;
    for (int side = newest; side >= 0 && int(horizon.size()) <= count;) {
        horizon.push_back(side);
        side = sides_[side].prev;
        // Around the corner, across all that goes.
        for (int steps = 0; goes(twin(side)); side = sides_[twin(side)].prev)
            if (++steps > int(sides_.size())) return {};
        if (side == newest) break;
    }
    if (int(horizon.size()) != count || count < 3) return {};
    return horizon;
}

bool ConvexHull::insert(int point, int seen)
{
    std::vector<int> removed;
    bool inPlane = false;
    const std::vector<int> horizon = horizonOf(point, seen, removed, inPlane);
    const int n = int(horizon.size());
    const Vec3& p = points_[point];

    // The triangles from the horizon to the point, and whether the edge in front of each stays. A point so near to an
    // edge of the hull that a triangle has no normal is as good as on it and is left out.
    std::vector<Vec3> normals(n);
    std::vector<bool> stays(n, true);
    for (int i = 0; i < n; i++) {
        const Vec3 &start = points_[sides_[horizon[i]].start], &stop = points_[end(horizon[i])];
        normals[i] = cross(stop - start, p - start);
        if (signOf(length(normals[i]) / length(stop - start)) == 0) return false;
    }
    for (int i = 0; i < n && inPlane; i++) {
        // Of two neighbours the larger one knows its plane better.
        const int before = (i + n - 1) % n;
        const double volume = dot(normals[i], points_[end(horizon[before])] - p);
        stays[i] = signOf(volume / std::max(length(normals[i]), length(normals[before]))) != 0;
    }
    if (std::ranges::count(stays, true) < 3) return false;

    // Edge i runs from the end of horizon side i to the point, first in the face behind it, then back in the one
    // before.
    std::vector<int> edge(n, -1);
    for (int i = 0; i < n; i++) {
        if (!stays[i]) continue;
        edge[i] = int(sides_.size());
        sides_.push_back({end(horizon[i]), horizon[i], -1});
        sides_.push_back({point, -1, -1});
    }
    const int firstNew = int(faces_.size());
    for (int i = 0; i < n; i++) {
        if (!stays[i]) continue;
        const int face = int(faces_.size());
        Vec3 normal{};
        int last = i;
        for (int k = i;; k = (k + 1) % n) {
            if (k != i) {
                if (stays[k]) break;
                sides_[horizon[last]].prev = horizon[k];
            }
            sides_[horizon[k]].face = face;
            normal = normal + normals[k];
            last = k;
        }
        const int back = twin(edge[(last + 1) % n]);
        sides_[horizon[last]].prev = back;
        sides_[back].prev = edge[i];
        sides_[back].face = sides_[edge[i]].face = face;
        faces_.push_back({.normal = 1 / length(normal) * normal, .first = edge[i]});
    }
    for (int f : removed) {
        faces_[f].alive = false;
        for (int waiting : std::exchange(faces_[f].waiting, {}))
            if (waiting > point) wait(waiting, firstNew);
    }
    return true;
}

bool ConvexHull::build()
{
    const int n = int(points_.size());
    // A and B are the farthest points of a line from the first point on, C is the first one beside it.
    int a = 0, b = -1, c = -1, next = 1;
    std::vector<int> passed; // other points of the line
    for (; next < n && c < 0; next++) {
        const Vec3 way = points_[next] - points_[a];
        if (signOf(length(way)) == 0) continue;
        if (b < 0) {
            b = next;
            continue;
        }
        const Vec3 line = points_[b] - points_[a], area = cross(line, way);
        if (signOf(length(area) / std::max({length(line), length(way), length(way - line)})) != 0) {
            c = next;
            continue;
        }
        int other = next;
        if (signOf(length(way) - length(line)) > 0) std::swap(b, other);
        passed.push_back(other);
    }
    if (c < 0) return false;

    // Points of the line on the far side of A come last: most of them lie inside by then, and change no numbers.
    given_ = {a, b, c};
    for (; next < n; next++) given_.push_back(next);
    const int firstPassed = int(given_.size());
    for (int i : passed)
        if (dot(points_[i] - points_[a], points_[b] - points_[a]) < 0) given_.push_back(i);
    std::vector<Vec3> order;
    for (int i : given_) order.push_back(points_[i]);
    points_ = std::move(order);

    const int count = int(points_.size());
    polygon_ = {0, 1, 2};
    seen_.assign(count, -1);
    for (int i = 3; i < count; i++) {
        if (!isFlat()) {
            if (seen_[i] >= 0) insert(i, seen_[i]);
            continue;
        }
        if (signOf(dot(backOfPolygon(), points_[i] - points_[polygon_[0]])) != 0 && leavePlane(i)) continue;
        const std::vector<int> before = polygon_;
        growPolygon(i);
        if (i >= firstPassed && std::ranges::is_permutation(before, polygon_)) polygon_ = before;
    }
    return true;
}

// Every point against every face: a sliver can stand across the solid and still agree with its neighbours.
bool ConvexHull::holdsAllPoints(double slack) const
{
    if (isFlat()) {
        const Vec3 back = backOfPolygon();
        return std::ranges::all_of(
            points_, [&](const Vec3& point) { return std::fabs(dot(back, point - points_[polygon_[0]])) <= slack; });
    }
    const NestedBoxes boxes(points_);
    return std::ranges::none_of(faces_, [&](const Face& face) {
        return face.alive && boxes.reachOver(face.normal, points_[sides_[face.first].start], slack);
    });
}

Polyhedron ConvexHull::solid() const
{
    Polyhedron solid{points_, {}};
    if (isFlat()) {
        // From behind first, as for any polygon.
        std::vector<int> front(polygon_.rbegin(), polygon_.rend()), back = polygon_;
        std::ranges::rotate(front, front.end() - 1);
        std::ranges::rotate(back, back.begin() + 1);
        solid.faces = {{back}, {front}};
        return solid;
    }
    for (int f = int(faces_.size()) - 1; f >= 0; f--) {
        if (!faces_[f].alive) continue;
        std::vector<int>& corners = solid.faces.emplace_back().corners;
        int side = faces_[f].first;
        do {
            corners.push_back(sides_[side].start);
            side = sides_[side].prev;
        } while (side != faces_[f].first);
    }
    return solid;
}

// Far above the rounding errors of the coordinates, and far below what anybody sees.
static double leastTolerance(const std::vector<Vec3>& points)
{
    double tolerance = powerOfTwo(-Epsilon);
    for (const Vec3& point : points)
        tolerance = std::max({tolerance, powerOfTwo(-34) * length(point - points[0]), powerOfTwo(-46) * length(point)});
    return tolerance;
}

// Four points with the last one on the given side of the first three. A tetrahedron there has its faces in the same
// order as this one, also where it is flat and has lost some of them. All stays as it is for 0.
static std::vector<Vec3> onSide(int side, const std::vector<Vec3>& points)
{
    if (side == 0 || points.size() != 4) return points;
    return {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, side > 0 ? 1. : -1.}};
}

static int convexHull(int n, sMKPoint3** handles, sMKNet3* net, int side = 0)
{
    return on(net, [&](Net& net) {
        net.clear();
        if (n > 0 && !handles) return -1;
        const auto points = placesOf(n, handles);
        if (!points) return -1;
        const std::vector<Vec3> numbered = onSide(side, *points);
        // Nets have no faces much smaller than 2^-20, however small they are themselves.
        const double least = leastTolerance(numbered), widest = std::max(powerOfTwo(14) * least, powerOfTwo(-14));
        for (double tolerance = least; tolerance <= widest; tolerance *= 4) {
            ConvexHull hull(numbered, tolerance);
            if (!hull.build()) return 0;
            if (!hull.holdsAllPoints(4 * tolerance)) continue;
            Polyhedron solid = hull.solid();
            if (n == 4 && !hull.isFlat()) solid.corners = *points;
            if (n > 4)
                for (Polyhedron::Face& face : solid.faces)
                    for (int corner : face.corners) face.points.push_back(hull.given(corner));
            auto built = solid.toNet();
            if (!built) continue;
            net = std::move(*built);
            if (net.setReferenceFaceFromPoints({points->begin(), points->begin() + 3}) < 0) net.referenceFace = 0;
            if (hull.isFlat() || (n > 3 && spanPlane(*points))) return int(Flat);
            return int(n == 4 ? Tetrahedron : Convex);
        }
        return -1;
    });
}

} // namespace mk::Nets

int MKGetConvexHullByNPoints3(int n, sMKPoint3** points, sMKNet3* net)
{
    return mk::Nets::convexHull(n, points, net);
}

int MKGetTetrahedronByFourPoints3(sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, sMKPoint3* d, sMKNet3* net)
{
    if (!a || !b || !c || !d) return -1;
    sMKPoint3* points[] = {a, b, c, d};
    return mk::Nets::convexHull(4, points, net);
}

int MKGetTetrahedronOnSide3(sMKPoint3** points, int side, sMKNet3* net)
{
    return mk::Nets::convexHull(4, points, net, side);
}
