// How an edge gets into the triangulation:
//   1. Walk from a to b through the triangles and list the edges that are crossed.
//   2. When a vertex lies on the way, or a marked edge has to be crossed, go to that vertex or to the crossing point
//      first and start again from there.
//   3. Otherwise turn the crossed edges in their quadrilaterals, one after the other, until none crosses the way.
//
// Every step that changes triangles first asks `orientation` whether the new ones have a positive area. So no input,
// however flat, leads to a triangulation that later steps can't walk through.
#include "subsets/triangulation.h"
#include "subsets/orientation.h"
#include <algorithm>

namespace mk {

namespace {

double squaredDistance(const Vec2& a, const Vec2& b)
{
    const Vec2 d = b - a;
    return dot(d, d);
}

// The square of the distance of p from the line through a and b, which differ.
double squaredLineDistance(const Vec2& a, const Vec2& b, const Vec2& p)
{
    const double area = cross(b - a, p - a);
    return area * area / squaredDistance(a, b);
}

// Is p clearly inside the circle through the counter-clockwise triangle a, b, c?
bool isInCircle(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& p)
{
    const Vec2 u = a - p, v = b - p, w = c - p;
    const double x = dot(u, u) * cross(v, w), y = dot(v, v) * cross(w, u), z = dot(w, w) * cross(u, v);
    return x + y + z > powerOfTwo(-Epsilon) * (std::fabs(x) + std::fabs(y) + std::fabs(z));
}

} // namespace

// ---- records

void Triangulation::clear()
{
    vertices_.clear();
    edges_.clear();
    faces_.clear();
    lastFace_ = 0;
}

bool Triangulation::initialize(double xmin, double ymin, double xmax, double ymax, int eps)
{
    clear();
    if (!(xmax - xmin >= powerOfTwo(-Epsilon) && ymax - ymin >= powerOfTwo(-Epsilon))) return false;
    min_ = {xmin, ymin};
    max_ = {xmax, ymax};
    const double size = std::max({1.0, std::fabs(xmin), std::fabs(ymin), std::fabs(xmax), std::fabs(ymax)});
    if (!std::isfinite(size)) return false;
    tolerance_ = powerOfTwo(-eps) * size;

    const int a = addVertex({xmin, ymin}), b = addVertex({xmax, ymin});
    const int c = addVertex({xmax, ymax}), d = addVertex({xmin, ymax});
    const int lower = 4 * addFace(true), upper = 4 * addFace(true);
    setSide(lower, a, addEdge(), -1);
    setSide(lower + 1, b, addEdge(), -1);
    setSide(upper + 1, c, addEdge(), -1);
    setSide(upper + 2, d, addEdge(), -1);
    const int diagonal = addEdge();
    setSide(upper, a, diagonal, lower + 2);
    setSide(lower + 2, c, diagonal, upper);
    return true;
}

void Triangulation::reserve(const Triangulation& other)
{
    vertices_.reserve(other.vertices_.size());
    edges_.reserve(other.edges_.size());
    faces_.reserve(other.faces_.size());
}

Triangulation& Triangulation::operator=(const Triangulation& other)
{
    vertices_ = other.vertices_;
    edges_ = other.edges_;
    faces_ = other.faces_;
    tolerance_ = other.tolerance_;
    min_ = other.min_;
    max_ = other.max_;
    lastFace_ = other.lastFace_;
    return *this;
}

int Triangulation::addVertex(const Vec2& p)
{
    vertices_.push_back({p, -1, -1, false});
    return static_cast<int>(vertices_.size()) - 1;
}

int Triangulation::addEdge(unsigned marks, int id)
{
    edges_.push_back({-1, id, marks});
    return static_cast<int>(edges_.size()) - 1;
}

int Triangulation::addFace(bool inside)
{
    faces_.push_back({{}, {}, {}, inside, false});
    return static_cast<int>(faces_.size()) - 1;
}

// Writes one side of a face and everything that refers to it.
void Triangulation::setSide(int side, int vertex, int edge, int twin)
{
    Face& face = faceOf(side);
    face.vertex[side & 3] = vertex;
    face.edge[side & 3] = edge;
    face.twin[side & 3] = twin;
    if (twin >= 0) faceOf(twin).twin[twin & 3] = side;
    vertices_[vertex].side = side;
    edges_[edge].side = side;
}

// ---- places

// The triangle that holds a point, border included; -1 outside the box.
int Triangulation::findFace(const Vec2& p) const
{
    if (faces_.empty()) return -1;
    for (int i = 0; i < 2; i++)
        if (!(p[i] >= min_[i] && p[i] <= max_[i])) return -1;
    // A side of the face beyond which the point lies, looking at side `first` before the others.
    const auto sideTowards = [&](int face, int first) {
        for (int i = 0; i < 3; i++) {
            const int side = 4 * face + (first + i) % 3;
            if (orientation(point(origin(side)), point(target(side)), p) < 0) return side;
        }
        return -1;
    };
    // Walk towards the point. Beginning with another side at each step keeps the walk from going round in circles for
    // ever; should it take long all the same, look at every triangle.
    const int count = static_cast<int>(faces_.size());
    for (int step = 0, face = lastFace_; step < 2 * count + 16; step++) {
        const int side = sideTowards(face, step % 3);
        if (side < 0) return face;
        if (twin(side) < 0) break;
        face = twin(side) >> 2;
    }
    for (int face = 0; face < count; face++)
        if (sideTowards(face, 0) < 0) return face;
    return -1;
}

// What a point of a triangle lies on within the tolerance.
Triangulation::Place Triangulation::classify(int face, const Vec2& p) const
{
    int near = -1;
    double best = tolerance_ * tolerance_;
    for (int side = 4 * face; side < 4 * face + 3; side++) {
        const double distance = squaredDistance(point(origin(side)), p);
        if (distance <= best) best = distance, near = origin(side);
    }
    if (near >= 0) return {Place::AtVertex, near};
    for (int side = 4 * face; side < 4 * face + 3; side++) {
        const Vec2 &a = point(origin(side)), &b = point(target(side));
        const double distance = squaredLineDistance(a, b, p);
        if (distance > tolerance_ * tolerance_) continue;
        if (orientation(a, b, p) == 0) return {Place::OnEdge, side};
        if (distance <= best) best = distance, near = side;
    }
    if (near >= 0) return {Place::OnEdge, near};
    return {Place::InFace, face};
}

Triangulation::Place Triangulation::locate(const Vec2& given) const
{
    const Vec2 p = snapToBox(given);
    const int face = findFace(p);
    return face < 0 ? Place{Place::Outside, -1} : classify(face, p);
}

// A point within the tolerance of the box's sides, moved onto them, so that the box keeps its shape.
Vec2 Triangulation::snapToBox(Vec2 p) const
{
    for (int i = 0; i < 2; i++) {
        if (std::fabs(p[i] - min_[i]) <= tolerance_) p[i] = min_[i];
        if (std::fabs(p[i] - max_[i]) <= tolerance_) p[i] = max_[i];
    }
    return p;
}

bool Triangulation::contains(const Vec2& p) const
{
    const Place place = locate(p);
    const auto touches = [&](int side) {
        return faceOf(side).inside || (edges_[edgeOf(side)].marks & MarkPolygon) ||
               (edges_[edgeOf(previous(side))].marks & MarkPolygon);
    };
    switch (place.kind) {
    case Place::InFace: return faces_[place.index].inside;
    case Place::OnEdge:
        return (edges_[edgeOf(place.index)].marks & MarkPolygon) || faceOf(place.index).inside ||
               (twin(place.index) >= 0 && faceOf(twin(place.index)).inside);
    case Place::AtVertex: return visitFacesAround(place.index, touches);
    case Place::Outside: break;
    }
    return false;
}

int Triangulation::cornerAt(const Vec2& p) const
{
    const Place place = locate(p);
    if (place.kind != Place::AtVertex || !vertices_[place.index].corner) return -1;
    const bool inside = visitFacesAround(place.index, [&](int side) { return faceOf(side).inside; });
    return inside ? vertices_[place.index].id : -1;
}

// ---- vertices

int Triangulation::insertVertex(const Vec2& given)
{
    const Vec2 p = snapToBox(given);
    const int face = findFace(p);
    if (face < 0) return -1;
    const Place place = classify(face, p);
    if (place.kind == Place::AtVertex) return place.index;
    const bool splits = place.kind == Place::OnEdge && canSplitEdge(place.index, p);
    const int vertex = splits ? splitEdge(place.index, p) : insertExactly(face, p);
    restoreDelaunay(vertex);
    lastFace_ = vertices_[vertex].side >> 2;
    return vertex;
}

// The vertex at a point of a triangle without any tolerance.
int Triangulation::insertExactly(int face, const Vec2& p)
{
    for (int side = 4 * face; side < 4 * face + 3; side++) {
        const Vec2 &a = point(origin(side)), &b = point(target(side));
        if (squaredDistance(a, p) == 0) return origin(side);
        if (squaredDistance(b, p) == 0) return target(side);
        if (orientation(a, b, p) == 0) return splitEdge(side, p);
    }
    return splitFace(face, p);
}

int Triangulation::splitFace(int face, const Vec2& p)
{
    const Face old = faces_[face];
    const int vertex = addVertex(p);
    const int parts[3] = {4 * face, 4 * addFace(old.inside), 4 * addFace(old.inside)};
    int spokes[3]; // from the corners to the new vertex
    for (int& spoke : spokes) spoke = addEdge();
    for (int i = 0; i < 3; i++) {
        const int j = (i + 1) % 3;
        setSide(parts[i], old.vertex[i], old.edge[i], old.twin[i]);
        setSide(parts[i] + 1, old.vertex[j], spokes[j], parts[j] + 2);
        setSide(parts[i] + 2, vertex, spokes[i], parts[(i + 2) % 3] + 1);
    }
    return vertex;
}

// Would all triangles round a new vertex p on the edge have a positive area?
bool Triangulation::canSplitEdge(int side, const Vec2& p) const
{
    const Vec2 &a = point(origin(side)), &b = point(target(side));
    const auto fits = [&](const Vec2& a, const Vec2& b, const Vec2& c) {
        return orientation(a, p, c) > 0 && orientation(p, b, c) > 0;
    };
    if (!fits(a, b, point(apex(side)))) return false;
    return twin(side) < 0 ? orientation(a, b, p) == 0 : fits(b, a, point(apex(twin(side))));
}

int Triangulation::splitEdge(int side, const Vec2& p)
{
    const int edge = edgeOf(side), opposite = twin(side);
    const int vertex = addVertex(p);
    const int end = target(side);
    const int half = addEdge(edges_[edge].marks, edges_[edge].id); // from the new vertex to `end`

    // The old triangle keeps the half at its own side's origin; a new one takes the other half.
    const auto divide = [&](int side, int firstEdge, int secondEdge) {
        const int fresh = 4 * addFace(faceOf(side).inside), spoke = addEdge();
        const int far = next(side), top = apex(side);
        setSide(fresh, vertex, secondEdge, -1);
        setSide(fresh + 1, origin(far), edgeOf(far), twin(far));
        setSide(fresh + 2, top, spoke, far);
        setSide(far, vertex, spoke, fresh + 2);
        setSide(side, origin(side), firstEdge, -1);
        return fresh;
    };
    const int second = divide(side, edge, half);
    if (opposite >= 0) {
        const int first = divide(opposite, half, edge);
        setSide(first, vertex, edge, side);
        setSide(opposite, end, half, second);
    }
    return vertex;
}

// ---- turning an edge in the quadrilateral of its two triangles

bool Triangulation::canSwap(int side) const
{
    const Vec2 &a = point(origin(side)), &b = point(target(side));
    const Vec2 &left = point(apex(side)), &right = point(apex(twin(side)));
    return orientation(left, a, right) > 0 && orientation(right, b, left) > 0;
}

void Triangulation::swap(int side)
{
    const int opposite = twin(side), edge = edgeOf(side);
    const int a = origin(side), b = target(side), left = apex(side), right = apex(opposite);
    struct Outer {
        int edge, twin;
    };
    const auto outer = [&](int side) { return Outer{edgeOf(side), twin(side)}; };
    const Outer toLeft = outer(next(side)), fromLeft = outer(previous(side));
    const Outer toRight = outer(next(opposite)), fromRight = outer(previous(opposite));

    const int first = side & ~3, second = opposite & ~3;
    setSide(first, left, fromLeft.edge, fromLeft.twin);
    setSide(first + 1, a, toRight.edge, toRight.twin);
    setSide(second, right, fromRight.edge, fromRight.twin);
    setSide(second + 1, b, toLeft.edge, toLeft.twin);
    setSide(first + 2, right, edge, second + 2);
    setSide(second + 2, left, edge, first + 2);
}

// Turns edges opposite a new vertex until no vertex lies inside the circle through another triangle.
void Triangulation::restoreDelaunay(int vertex)
{
    work_.clear();
    visitFacesAround(vertex, [&](int side) {
        work_.push_back(edgeOf(next(side)));
        return false;
    });
    while (!work_.empty()) {
        const Edge& edge = edges_[work_.back()];
        work_.pop_back();
        int side = edge.side;
        if ((edge.marks & MarkConstrained) || twin(side) < 0) continue;
        if (apex(side) != vertex) side = twin(side);
        if (apex(side) != vertex) continue;
        const int across = apex(twin(side));
        if (!isInCircle(point(origin(side)), point(target(side)), point(vertex), point(across)) || !canSwap(side))
            continue;
        work_.push_back(edgeOf(next(twin(side))));
        work_.push_back(edgeOf(previous(twin(side))));
        swap(side);
    }
}

// ---- edges

void Triangulation::mark(int edge, unsigned marks, int id)
{
    if (marks & MarkPolygon) edges_[edge].marks ^= MarkOdd;
    edges_[edge].marks |= marks;
    if (edges_[edge].id < 0) edges_[edge].id = id;
}

// Does the vertex lie on the way from a to b, so that the way may lead through it?
bool Triangulation::isBetween(int a, int b, int vertex) const
{
    const Vec2 &p = point(a), &q = point(b), &x = point(vertex);
    const double whole = squaredDistance(p, q);
    return squaredDistance(p, x) < whole && squaredDistance(x, q) < whole &&
           squaredLineDistance(p, q, x) <= tolerance_ * tolerance_;
}

// Looks for the way from vertex a to vertex b. The answer is b when nothing but unmarked edges is in the way; they are
// then listed in work_, and `edge` is the edge that joins a and b already, if there is one. Otherwise it is a vertex to
// go to first, LookAgain, or -1 when there is no way.
int Triangulation::findWay(int a, int b, int& edge)
{
    const Vec2 &from = point(a), &to = point(b);
    edge = -1;
    work_.clear();
    // The triangle at a that the way enters through, by the side opposite a.
    int crossed = -1;
    visitFacesAround(a, [&](int side) {
        if (target(side) == b) edge = edgeOf(side);
        if (apex(side) == b) edge = edgeOf(previous(side));
        if (edge >= 0) return true;
        if (orientation(from, point(target(side)), to) < 0 || orientation(from, point(apex(side)), to) > 0)
            return false;
        crossed = next(side);
        return true;
    });
    if (edge >= 0) return b;
    if (crossed < 0) return -1;
    for (const int end : {origin(crossed), target(crossed)})
        if (isBetween(a, b, end)) return end;

    while (true) {
        if (twin(crossed) < 0) return -1;
        if (edges_[edgeOf(crossed)].marks & MarkConstrained) {
            const int vertex = splitAtCrossing(crossed, from, to);
            return vertex == a || vertex == b ? LookAgain : vertex;
        }
        work_.push_back(edgeOf(crossed));
        const int entered = twin(crossed), vertex = apex(entered);
        if (vertex == b) return b;
        if (isBetween(a, b, vertex)) return vertex;
        // The way leaves by the side whose ends lie on both sides of it.
        crossed = orientation(from, to, point(vertex)) > 0 ? next(entered) : previous(entered);
    }
}

// The vertex where the way between two places crosses a marked edge, or LookAgain when triangles had to be changed.
int Triangulation::splitAtCrossing(int side, Vec2 from, Vec2 to)
{
    const int start = origin(side), end = target(side);
    const Vec2 u = point(start), v = point(end);
    const double du = cross(to - from, u - from), dv = cross(to - from, v - from);
    const Vec2 x = u + du / (du - dv) * (v - u);
    if (canSplitEdge(side, x)) return splitEdge(side, x);
    if (squaredDistance(x, u) <= tolerance_ * tolerance_) return start;
    if (squaredDistance(x, v) <= tolerance_ * tolerance_) return end;
    // A triangle next to the edge is too flat to hold the point.
    return flatten(side >> 2) || flatten(twin(side) >> 2) ? LookAgain : -1;
}

// The longest side of a triangle whose third corner lies on it within the tolerance, -1 for other triangles.
int Triangulation::flatSide(int face) const
{
    const auto length = [&](int side) { return squaredDistance(point(origin(side)), point(target(side))); };
    int longest = 4 * face;
    for (int side = longest + 1; side < 4 * face + 3; side++)
        if (length(side) > length(longest)) longest = side;
    const double height = squaredLineDistance(point(origin(longest)), point(target(longest)), point(apex(longest)));
    return height <= tolerance_ * tolerance_ ? longest : -1;
}

// Removes a flat triangle: its longest side then leads through the third corner. When the triangle beyond that side is
// flat too and has a longer one, that triangle comes first, so that lengths shrink with every step and it ends.
bool Triangulation::flatten(int face)
{
    int side = flatSide(face);
    if (side < 0) return false;
    while (twin(side) >= 0) {
        const int beyond = flatSide(twin(side) >> 2);
        if (beyond < 0 || beyond == twin(side)) break;
        side = beyond;
    }
    if (twin(side) < 0 || !canSwap(side)) return false;

    Edge& edge = edges_[edgeOf(side)];
    for (const int other : {next(side), previous(side)}) {
        Edge& part = edges_[edgeOf(other)];
        part.marks = (part.marks | edge.marks) ^ (part.marks & edge.marks & MarkOdd);
        if (part.id < 0) part.id = edge.id;
    }
    edge.marks = 0;
    edge.id = -1;
    swap(side);
    return true;
}

// Turns the edges in work_ until none crosses the way from a to b, and returns the edge that then joins them.
int Triangulation::clearWay(int a, int b)
{
    const std::size_t limit = 64 + 4 * work_.size() * work_.size();
    const auto crosses = [&](int side) {
        const int p = origin(side), q = target(side);
        return p != a && p != b && q != a && q != b &&
               orientation(point(a), point(b), point(p)) * orientation(point(a), point(b), point(q)) < 0;
    };
    int joining = -1;
    for (std::size_t i = 0; i < work_.size(); i++) {
        if (i > limit) return -1;
        const int edge = work_[i], side = edges_[edge].side;
        if (canSwap(side)) {
            swap(side);
            joining = edge;
            if (!crosses(edges_[edge].side)) continue;
        }
        work_.push_back(edge);
    }
    return joining;
}

bool Triangulation::insertEdge(int a, int b, unsigned marks, int id)
{
    if (a == b) return false;
    targets_.assign(1, b); // the vertices still to be reached, the next one last
    for (std::size_t attempts = 64 + 8 * vertices_.size(); !targets_.empty(); attempts--) {
        if (attempts == 0) return false;
        const int target = targets_.back();
        int edge = -1;
        int reached = findWay(a, target, edge);
        if (reached == target && edge < 0) edge = clearWay(a, target);
        if (edge >= 0) {
            mark(edge, marks, id);
            a = target;
            targets_.pop_back();
            continue;
        }
        if (reached == LookAgain) continue;
        // Where turning edges doesn't clear the way, a vertex halfway does.
        if (reached < 0 || reached == target) reached = insertVertex(0.5 * (point(a) + point(target)));
        if (reached < 0 || reached == a || reached == target) return false;
        targets_.push_back(reached);
    }
    return true;
}

} // namespace mk
