// Which triangles belong to the region, and what its visitors see.
#include "subsets/triangulation.h"
#include <algorithm>
#include <bit>

namespace mk {

// ---- marking

// Marks the triangles layer by layer, from the border of the box inwards: outside is what can be reached without
// crossing an edge of the given mark, inside what lies behind one such edge, outside again what lies behind two. False
// when nothing is inside.
bool Triangulation::flood(unsigned border)
{
    if (faces_.empty()) return false;
    for (Face& face : faces_) face.visited = false;
    std::vector<int>&layer = work_, &behind = targets_;
    behind.assign(1, edges_.front().side >> 2); // the first edge always lies on the box
    bool found = false;
    for (bool inside = false; !behind.empty(); inside = !inside) {
        layer.swap(behind);
        behind.clear();
        for (std::size_t i = 0; i < layer.size(); i++) { // grows while it is read
            Face& face = faces_[layer[i]];
            if (face.visited) continue;
            face.visited = true;
            face.inside = inside;
            found |= inside;
            for (int k = 0; k < 3; k++)
                if (face.twin[k] >= 0 && !faceOf(face.twin[k]).visited)
                    (edges_[face.edge[k]].marks & border ? behind : layer).push_back(face.twin[k] >> 2);
        }
    }
    return found;
}

void Triangulation::markByParity()
{
    // An outline that runs twice along all its sides encloses nothing by that rule; each side then counts once.
    if (!flood(MarkOdd)) flood(MarkPolygon);
}

void Triangulation::removeAll()
{
    for (Face& face : faces_) face.inside = false;
    for (Edge& edge : edges_)
        if (edge.marks & MarkPolygon) edge.marks ^= MarkPolygon | MarkFormerPolygon;
}

bool Triangulation::setToPolygon(std::span<const Vec2> corners, int loopLength)
{
    Vec2 low = corners[0], high = corners[0];
    for (const Vec2& p : corners) {
        for (int i = 0; i < 2; i++) {
            low[i] = std::min(low[i], p[i]);
            high[i] = std::max(high[i], p[i]);
        }
    }
    const int n = static_cast<int>(corners.size());
    // Corners that follow one another along a curve would turn nearly all edges each time. So every second corner comes
    // after the others, every second of those before them, and so on. The way to a corner starts at the one before it.
    std::vector<int> cornerVertices(n);
    const auto insertCorner = [&](int i) {
        const int vertex = cornerVertices[i] = insertVertex(corners[i]);
        if (vertex < 0) return false;
        Vertex& corner = vertices_[vertex];
        corner.id = corner.corner ? std::min(corner.id, i) : i;
        corner.corner = true;
        return true;
    };
    const auto insertCorners = [&] {
        if (!insertCorner(0)) return false;
        for (int gap = static_cast<int>(std::bit_floor(static_cast<unsigned>(n))); gap > 0; gap /= 2) {
            for (int i = gap; i < n; i += 2 * gap) {
                lastFace_ = vertices_[cornerVertices[i - gap]].side >> 2;
                if (!insertCorner(i)) return false;
            }
        }
        return true;
    };
    int sides = 0;
    const auto insertSides = [&] {
        for (int i = 0; i < n; i++) {
            const bool closes = (i + 1) % loopLength == 0;
            const int from = cornerVertices[i], to = cornerVertices[closes ? i + 1 - loopLength : i + 1];
            if (from == to) continue; // a side without length is left out
            sides++;
            if (!insertEdge(from, to, MarkPolygon, i)) return false;
        }
        return true;
    };
    // Where many corners and crossings lie only a few tolerances apart, there may be no way between them. They are one
    // place to the eye, and become one with a larger tolerance.
    for (const int eps : {Epsilon, Epsilon - 6, EpsilonQuad}) {
        if (!initialize(low[0] - 1, low[1] - 1, high[0] + 1, high[1] + 1, eps)) return false;
        sides = 0;
        if (!insertCorners() || !insertSides()) continue;
        markByParity();
        return sides >= 2;
    }
    return false;
}

// ---- cutting

namespace {

// A line a x + b y + c = 0, scaled so that its value is a distance. The value of a line at infinity has one sign only.
struct Line {
    double a, b, c;

    explicit Line(const Vec3& line) : a(line[0]), b(line[1]), c(line[2])
    {
        const double size = std::hypot(a, b);
        if (isZero(size)) {
            a = b = 0;
            c = c < 0 ? -LARGEST_POSITIVE : LARGEST_POSITIVE;
        } else {
            a /= size, b /= size, c /= size;
        }
    }
    double operator()(const Vec2& p) const { return a * p[0] + b * p[1] + c; }
};

} // namespace

// Makes edges of the line where it meets the region, so that no triangle inside has parts on both sides.
void Triangulation::cut(const Vec3& coefficients)
{
    const Line line(coefficients);
    double least = LARGEST_POSITIVE, greatest = -LARGEST_POSITIVE;
    for (const Face& face : faces_) {
        if (!face.inside) continue;
        for (const int vertex : face.vertex) {
            least = std::min(least, line(point(vertex)));
            greatest = std::max(greatest, line(point(vertex)));
        }
    }
    if (least > tolerance_ || greatest < -tolerance_) return;

    // The line enters and leaves through corners of the box or through places on its sides.
    const Vec2 corners[4] = {min_, {max_[0], min_[1]}, max_, {min_[0], max_[1]}};
    Vec2 hits[4];
    int count = 0;
    for (int i = 0; i < 4; i++) {
        const Vec2 &a = corners[i], &b = corners[(i + 1) % 4];
        const double da = line(a), db = line(b);
        if (std::fabs(da) <= tolerance_)
            hits[count++] = a;
        else if (std::fabs(db) > tolerance_ && (da < 0) != (db < 0))
            hits[count++] = a + da / (da - db) * (b - a);
    }
    if (count == 2) insertEdge(insertVertex(hits[0]), insertVertex(hits[1]), MarkCut, -1);
}

void Triangulation::processTwoQuads(const Vec3& line1, const Vec3& line2)
{
    cut(line1);
    cut(line2);
    const Line first(line1), second(line2);
    for (Face& face : faces_) {
        if (!face.inside) continue;
        const Vec2 center = 1.0 / 3 * (point(face.vertex[0]) + point(face.vertex[1]) + point(face.vertex[2]));
        if ((first(center) < 0) == (second(center) < 0)) continue;
        face.inside = false;
        for (const int edge : face.edge)
            if (edges_[edge].marks & MarkPolygon) edges_[edge].marks ^= MarkPolygon | MarkFormerPolygon;
    }
}

// ---- questions

// Do the polygon's sides form one loop that meets itself nowhere?
bool Triangulation::isSimpleLoop() const
{
    const auto isSide = [](const Edge& edge) { return (edge.marks & MarkPolygon) != 0; };
    const auto start = std::find_if(edges_.begin(), edges_.end(), isSide);
    if (start == edges_.end()) return false;
    const int first = static_cast<int>(start - edges_.begin());
    int edge = first, vertex = target(start->side), length = 0;
    do {
        // Exactly one other side of the polygon must go on from here.
        int following = -1, sides = 0;
        const auto count = [&](int side) {
            if (!isSide(edges_[edgeOf(side)])) return;
            sides++;
            if (edgeOf(side) != edge) following = side;
        };
        visitFacesAround(vertex, [&](int side) {
            count(side);
            if (twin(previous(side)) < 0) count(previous(side));
            return false;
        });
        if (sides != 2 || following < 0) return false;
        vertex = origin(following) == vertex ? target(following) : origin(following);
        edge = edgeOf(following);
        length++;
    } while (edge != first);
    return length == std::count_if(edges_.begin(), edges_.end(), isSide);
}

bool Triangulation::isBorder(const Edge& edge) const
{
    if (edge.marks & MarkPolygon) return true;
    const int opposite = twin(edge.side);
    const bool inside = faceOf(edge.side).inside, beyond = opposite >= 0 && faceOf(opposite).inside;
    return ((edge.marks & MarkCut) || opposite < 0) && inside != beyond;
}

BorderEdge Triangulation::borderEdge(const Edge& edge) const
{
    const Vertex &a = vertices_[origin(edge.side)], &b = vertices_[target(edge.side)];
    return {a.p, b.p, edge.id};
}

void Triangulation::genTriangles(TriangleProcessor& processor, int face) const
{
    for (int f = 0; f < static_cast<int>(faces_.size()); f++) {
        if (!faces_[f].inside) continue;
        double points[6];
        Triangle triangle{2, points, {}, {}};
        // Visitors expect the corners clockwise: 0, 2, 1. So the edge from each corner is the side that ends there.
        for (int i = 0; i < 3; i++) {
            const int side = 4 * f + (3 - i) % 3;
            const Vertex& vertex = vertices_[origin(side)];
            const Edge& edge = edges_[edgeOf(previous(side))];
            points[2 * i] = vertex.p[0];
            points[2 * i + 1] = vertex.p[1];
            triangle.vertexIds[i] = vertex.id;
            triangle.edgeKinds[i] = edge.marks & MarkPolygon ? EdgePolygon
                                    : edge.marks & MarkCut   ? EdgeCut
                                    : twin(edge.side) < 0    ? EdgeBox
                                                             : EdgeInner;
        }
        processor.process3(triangle, face);
    }
}

} // namespace mk
