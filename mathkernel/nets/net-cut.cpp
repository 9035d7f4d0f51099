// Cuts a closed solid by a plane and keeps the part on one side.
//
// 1. Every edge that crosses the plane is divided there, on both faces that it joins.
// 2. A chord between the two places where its border meets the plane divides a face into two loops, and the triangles
//    of the face are divided along it.
// 3. Loops and triangles on the far side go, and a new face closes the hole.
//
// The height of a corner is its distance from the plane times some factor, positive on the side that stays.
#include "nets/handles.h"
#include <algorithm>

namespace mk::Nets {

class Cut {
  public:
    Cut(Net& net, const Vec4& plane) : net_(net), heights_(net.faces.size())
    {
        for (int f = 0; f < net.faceCount(); f++)
            for (const Vertex& vertex : net.faces[f].vertices)
                heights_[f].push_back(dot(xyz(plane.v), vertex.world) + plane[3]);
        net.volume = -1;
        if (net.cuts++ == 0) nameParts(net);
    }

    void split()
    {
        for (int f = 0; f < net_.faceCount(); f++) {
            splitEdges(f);
            addChord(f);
            splitTriangles(f);
        }
    }
    void removeFarSide();

  private:
    // A corner so near to the plane that nobody sees the way counts as on it: cutting off less would leave edges that
    // are too short to be told from nothing, and the parts would not close.
    int side(int f, int vertex) const { return sign(heights_[f][vertex], Epsilon * 3 / 4); }
    int endOf(EdgeRef edge) const { return net_.at(net_.next(edge)).start; }

    // The place where the way between two corners of a face meets the plane.
    Vertex meet(int f, int a, int b) const
    {
        const Vertex &from = net_.faces[f].vertices[a], &to = net_.faces[f].vertices[b];
        const double t = heights_[f][a] / (heights_[f][a] - heights_[f][b]);
        return {.local = (1 - t) * from.local + t * to.local, .world = (1 - t) * from.world + t * to.world};
    }
    int addVertex(int f, const Vertex& vertex)
    {
        net_.faces[f].vertices.push_back(vertex);
        heights_[f].push_back(0);
        return int(heights_[f].size()) - 1;
    }

    EdgeRef divide(EdgeRef edge);
    void splitEdges(int f);
    void addChord(int f);
    void splitTriangles(int f);
    void markLoops(int f, std::vector<int>& places) const;

    Net& net_;
    std::vector<std::vector<double>> heights_; // by face and corner
};

// Divides an edge where it meets the plane; answers the second half.
EdgeRef Cut::divide(EdgeRef edge)
{
    std::vector<Edge>& edges = net_.faces[edge.face].edges;
    const EdgeRef half{edge.face, int(edges.size())};
    Edge second = edges[edge.edge];
    Vertex crossing = meet(edge.face, second.start, endOf(edge));
    crossing.between = {second.behind.old, -net_.cuts};
    second.start = addVertex(edge.face, crossing);
    second.prev = edge.edge;
    edges[second.next].prev = half.edge;
    edges[edge.edge].next = half.edge;
    edges.push_back(second);
    return half;
}

void Cut::splitEdges(int f)
{
    const int count = net_.faces[f].edgeCount();
    for (int e = 0; e < count; e++) {
        const EdgeRef edge{f, e}, twin = net_.at(edge).twin;
        if (side(f, net_.at(edge).start) * side(f, endOf(edge)) >= 0) continue;
        const EdgeRef half = divide(edge), twinHalf = divide(twin);
        net_.at(edge).twin = twinHalf;
        net_.at(twinHalf).twin = edge;
        net_.at(half).twin = twin;
        net_.at(twin).twin = half;
    }
}

void Cut::addChord(int f)
{
    Face& face = net_.faces[f];
    // The two places on the plane that lie farthest apart, from the first one on.
    int first = -1;
    Vec3 way{};
    for (int v = 0; v < int(face.vertices.size()); v++) {
        if (side(f, v) != 0) continue;
        if (first < 0) first = v;
        const Vec3 other = face.vertices[v].world - face.vertices[first].world;
        if (length(other) > length(way)) way = other;
    }
    if (!normalize(3, way.v)) return;
    std::vector<int> ends;
    for (int e = 0; e < face.edgeCount(); e++)
        if (side(f, face.edges[e].start) == 0) ends.push_back(e);
    // An edge that lies in the plane itself divides nothing, and the face stays what it is.
    if (ends.size() == 2 && (side(f, endOf({f, ends[0]})) == 0 || side(f, endOf({f, ends[1]})) == 0)) return;
    face.symbol = {};
    face.shapeText.clear();
    if (ends.size() != 2) return;
    std::ranges::stable_sort(ends, {}, [&](int e) { return dot(way, face.start(face.edges[e]).world); });

    const int e1 = ends[0], e2 = ends[1], c1 = face.edgeCount(), c2 = c1 + 1;
    const int before1 = face.edges[e1].prev, before2 = face.edges[e2].prev;
    const auto link = [&](int from, int to) {
        face.edges[from].next = to;
        face.edges[to].prev = from;
    };
    const Names section{-net_.cuts, -net_.cuts};
    for (const auto& [end, twin] : {std::pair(e2, c2), {e1, c1}})
        face.edges.push_back(
            {.start = face.edges[end].start, .twin = {f, twin}, .angle = PI, .restAngle = PI, .behind = section});
    link(before2, c1);
    link(c1, e1);
    link(before1, c2);
    link(c2, e2);
}

void Cut::splitTriangles(int f)
{
    Face& face = net_.faces[f];
    for (size_t t = 0; t < face.triangles.size(); t++)
        for (int k = 0; k < 3; k++) {
            const std::array<int, 3> triangle = face.triangles[t];
            const int a = triangle[k], b = triangle[(k + 1) % 3], c = triangle[(k + 2) % 3];
            if (side(f, a) * side(f, b) >= 0) continue;
            Vertex crossing = meet(f, a, b);
            crossing.auxiliary = true;
            // A corner that is on the plane may be the place already. Others only seem to be in faces of extreme size,
            // and with them the triangle would never be divided.
            int m = 0;
            const auto isPlace = [&](int v) {
                const Vec2 way = face.vertices[v].local - crossing.local;
                return side(f, v) == 0 && isZero(way[0]) && isZero(way[1]);
            };
            while (m < int(face.vertices.size()) && !isPlace(m)) m++;
            if (m == int(face.vertices.size())) addVertex(f, crossing);
            // Either half may meet the plane once more. The one in place goes on, the other one has its turn later.
            const std::array<int, 3> front{a, m, c}, back{m, b, c};
            const bool backStays = side(f, a) * side(f, c) < 0;
            for (int i = 0; i < 3; i++) face.triangles[t][(k + i) % 3] = (backStays ? back : front)[i];
            face.triangles.push_back(backStays ? front : back);
        }
}

// Gives every edge of a loop on the near side its future place among the edges, and -1 to the others.
void Cut::markLoops(int f, std::vector<int>& places) const
{
    const Face& face = net_.faces[f];
    std::vector<int> loopSide(face.edges.size(), 2);
    for (int e = 0; e < face.edgeCount(); e++) {
        if (loopSide[e] != 2) continue;
        int found = 0, edge = e;
        do {
            if (found == 0) found = side(f, face.edges[edge].start);
            edge = face.edges[edge].next;
        } while (edge != e);
        do {
            loopSide[edge] = found;
            edge = face.edges[edge].next;
        } while (edge != e);
    }
    int count = 0;
    for (int loop : loopSide) places.push_back(loop > 0 ? count++ : -1);
}

void Cut::removeFarSide()
{
    const int n = net_.faceCount();
    std::vector<int> newFace(n, -1);
    std::vector<std::vector<int>> newEdge(n);
    int count = 0;
    for (int f = 0; f < n; f++) {
        std::erase_if(net_.faces[f].triangles, [&](const std::array<int, 3>& triangle) {
            return side(f, triangle[0]) + side(f, triangle[1]) + side(f, triangle[2]) <= 0;
        });
        markLoops(f, newEdge[f]);
        if (std::ranges::all_of(newEdge[f], [](int e) { return e < 0; })) net_.faces[f].triangles.clear();
        if (!net_.faces[f].triangles.empty()) newFace[f] = count++;
    }
    for (int f = 0; f < n; f++) {
        if (newFace[f] < 0) continue;
        Face& face = net_.faces[f];
        std::vector<Edge> edges;
        for (int e = 0; e < face.edgeCount(); e++) {
            if (newEdge[f][e] < 0) continue;
            Edge edge = face.edges[e];
            edge.next = newEdge[f][edge.next];
            edge.prev = newEdge[f][edge.prev];
            if (edge.twin) {
                const EdgeRef twin{newFace[edge.twin.face], newEdge[edge.twin.face][edge.twin.edge]};
                edge.twin = twin.face < 0 || twin.edge < 0 ? EdgeRef{} : twin;
            }
            edges.push_back(edge);
        }
        face.edges = std::move(edges);

        std::vector<int> newVertex(face.vertices.size(), -1);
        for (const Edge& edge : face.edges) newVertex[edge.start] = 0;
        for (const auto& triangle : face.triangles)
            for (int v : triangle) newVertex[v] = 0;
        std::vector<Vertex> vertices;
        for (size_t v = 0; v < newVertex.size(); v++) {
            if (newVertex[v] < 0) continue;
            newVertex[v] = int(vertices.size());
            vertices.push_back(face.vertices[v]);
        }
        face.vertices = std::move(vertices);
        for (Edge& edge : face.edges) edge.start = newVertex[edge.start];
        for (auto& triangle : face.triangles)
            for (int& v : triangle) v = newVertex[v];
    }
    std::erase_if(net_.faces, [](const Face& face) { return face.triangles.empty(); });
}

static EdgeRef findFreeEdge(const Net& net)
{
    for (int f = 0; f < net.faceCount(); f++)
        for (int e = 0; e < net.faces[f].edgeCount(); e++)
            if (!net.faces[f].edges[e].twin) return {f, e};
    return {};
}

// Closes the hole behind a free edge by a new face, the last one of the net. False when the hole is not plane.
static bool closeHole(Net& net, EdgeRef first)
{
    // Around the hole against the direction of its edges, which is that of the new face.
    std::vector<EdgeRef> border;
    std::vector<Vec3> corners;
    EdgeRef edge = first;
    do {
        border.push_back(edge);
        corners.push_back(net.start(edge).world);
        edge = net.prev(edge);
        while (EdgeRef twin = net.at(edge).twin) edge = net.prev(twin);
    } while (edge != first);

    // Measured in units of its size, a tiny hole is as plane as a large one.
    const int n = int(corners.size());
    double size = 0;
    for (const Vec3& corner : corners) size = std::max(size, length(corner - corners[0]));
    if (n < 3 || size <= 0) return false;
    std::vector<Vec4> places;
    for (const Vec3& corner : corners) {
        const Vec3 way = 1 / size * (corner - corners[0]);
        places.push_back({way[0], way[1], way[2], 1});
    }
    Vec3 center, u, v;
    if (!pproject3(n, places[0].v, 4, center.v, u.v, v.v)) return false;
    double area = 0;
    for (int i = 0; i < n; i++) {
        const Vec4 &p = places[i], &q = places[(i + 1) % n];
        area += p[0] * q[1] - p[1] * q[0];
    }
    if (area < 0) {
        std::swap(u, v);
        for (Vec4& p : places) std::swap(p[0], p[1]);
    }
    // In a mirrored solid, the new face is placed as its neighbours are.
    const double scale = net.faces[first.face].mapping.scale < 0 ? -1 : 1;
    std::vector<Vec2> points;
    for (const Vec4& p : places) points.push_back({size * p[0], size * p[1]});

    const int f = net.faceCount();
    Face& face = net.faces.emplace_back();
    face.setToConvexPolygon(points, true);
    face.mapping = {corners[0] + size * center, {scale * u, scale * v, cross(u, v)}, scale};
    face.map();
    const auto neighbour = [&](int i) -> Edge& { return net.at(border[(i + 1) % n]); };
    const int replaced = neighbour(0).behind.old;
    face.names = {replaced, -net.cuts};
    for (int i = 0; i < n; i++) {
        const EdgeRef beside = border[(i + 1) % n];
        if (neighbour(i).behind.old != replaced) face.names.old = -net.cuts;
        neighbour(i).behind.now = -net.cuts;
        face.edges[i].behind = net.faces[beside.face].names;
        face.vertices[i].between = {net.faces[border[i].face].names.now, net.faces[beside.face].names.now};
        net.glue({f, i}, beside);
        net.updateAngle({f, i});
    }
    return true;
}

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

int MKIntersectNetWithHalfSpace3(sMKNet3* net, sMKPlane3* plane, sMKPoint3* point)
{
    return on(net, [&](Net& net) {
        Vec4 h = mk_ccast<Plane3>(plane)->coordinates, p = in(point).x;
        if (!net.isClosed() || !hnormalize(4, p.v)) return 0;
        const int side = sign(dot(h, p));
        if (side == 0) return 0;
        Cut cut(net, side * h);
        cut.split();
        cut.removeFarSide();

        const int kept = net.faceCount();
        while (const EdgeRef edge = findFreeEdge(net)) {
            if (closeHole(net, edge)) continue;
            net.clear();
            return -1;
        }
        if (net.faceCount() > kept)
            net.referenceFace = kept;
        else if (!net.hasFace(net.referenceFace))
            net.referenceFace = net.faces.empty() ? -1 : 0;
        return net.faces.empty() ? 0 : 1;
    });
}
