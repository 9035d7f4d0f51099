#pragma once
// A region of the plane, held as marked triangles that together fill a box.
//
// Polygons, half-planes and clipped planes are all built alike: start with a box of two triangles, insert corners,
// insert edges between them, then mark the triangles inside or outside. Self-crossing outlines need no special care,
// because edges that cross get a common vertex.
//
// The triangulation stays valid whatever is inserted: whether a point lies left or right of an edge is decided exactly,
// so every triangle keeps a positive area. Tolerances only decide when a point is moved onto something that is already
// there. All records lie in three arrays and name each other by index, so that rebuilding a region of the same size
// allocates nothing.

#include "linear/algebra.h"
#include <span>
#include <vector>

namespace mk {

// What is known about an edge besides its place.
enum EdgeKind {
    EdgeInner = 0,   // only separates two triangles
    EdgePolygon = 1, // a side of the polygon
    EdgeCut = 2,     // made by a cutting line
    EdgeBox = 3,     // a side of the box
};

// A triangle as visitors receive it; the pointer is valid during the call.
struct Triangle {
    int kind;             // 2: a triangle of a surface chart; conics pass pieces of another kind
    const double* points; // kind 2: three pairs (u, v), clockwise
    int vertexIds[3];     // the polygon corner at each point, -1 for none
    int edgeKinds[3];     // an EdgeKind
};

// A piece of a region's border.
struct BorderEdge {
    Vec2 a;
    Vec2 b;
    int id; // the polygon side that it belongs to, -1 for none
};

// Receives the triangles of a surface region; `face` is the chart they lie in.
class TriangleProcessor {
  public:
    virtual ~TriangleProcessor() = default;
    virtual void process3(const Triangle& triangle, int face) = 0;
};

class Triangulation {
  public:
    struct Vertex {
        Vec2 p;
        int side;    // a side that starts here
        int id;      // the polygon corner, -1 for none
        bool corner; // a corner of the polygon
    };

    // Sides are numbered 4 * face + i: side i of a face runs from its vertex i to its vertex (i + 1) % 3, with the face
    // on its left.
    struct Face {
        int vertex[3];
        int edge[3];
        int twin[3]; // the same edge as a side of the next triangle, -1 on the box
        bool inside;
        bool visited;
    };

    struct Edge {
        int side; // one of its sides
        int id;   // the polygon side, -1 for none
        unsigned marks;
    };

    enum EdgeMark : unsigned {
        MarkPolygon = 1,       // a side of the polygon
        MarkFormerPolygon = 2, // was one until a cut removed the region next to it
        MarkCut = 4,
        MarkOdd = 8, // sides of the polygon run along it an odd number of times
        MarkConstrained = MarkPolygon | MarkFormerPolygon | MarkCut,
    };

    // Where a point lies. `index` is a vertex, a side or a face.
    struct Place {
        enum Kind { Outside, AtVertex, OnEdge, InFace } kind;
        int index;
    };

    // Starts again with a box of two triangles that are inside. False, and everything is removed, for an empty box.
    bool initialize(double xmin, double ymin, double xmax, double ymax, int eps = Epsilon);
    void clear();

    // The vertex at a point, which is new unless there is one within the tolerance; -1 outside the box. Triangles stay
    // well shaped: unmarked edges are turned until no vertex lies inside the circle through another triangle.
    int insertVertex(const Vec2& p);

    // Joins two vertices by an edge, or by a chain of edges where vertices or other marked edges are in the way, and
    // gives it the marks, and the id where it has none. False when a and b are the same vertex.
    bool insertEdge(int a, int b, unsigned marks, int id);

    // Starts again with the polygon through the corners and a box one larger on each side. The corners may form several
    // loops of equal length, one after the other. False when no two of them are joined.
    bool setToPolygon(std::span<const Vec2> corners, int loopLength);

    // Marks everything as outside.
    void removeAll();

    // Keeps the places inside where a x + b y + c has the same sign for both lines (a, b, c). A line with a = b = 0
    // lies at infinity.
    void processTwoQuads(const Vec3& line1, const Vec3& line2);

    Place locate(const Vec2& p) const;

    // Does the place belong to the region or to its border?
    bool contains(const Vec2& p) const;

    // The polygon corner at a point on the region, -1 for none.
    int cornerAt(const Vec2& p) const;

    // Do the polygon's sides form one loop that meets itself nowhere?
    bool isSimpleLoop() const;

    // Hands over the triangles inside.
    void genTriangles(TriangleProcessor& processor, int face) const;

    // Calls visit(const BorderEdge&) for every piece of the region's border.
    template <class Visit> void genBorderEdges(Visit visit) const
    {
        for (const Edge& edge : edges_)
            if (isBorder(edge)) visit(borderEdge(edge));
    }

    const std::vector<Vertex>& vertices() const { return vertices_; }
    const std::vector<Edge>& edges() const { return edges_; }
    const std::vector<Face>& faces() const { return faces_; }

    Triangulation() = default;
    Triangulation(const Triangulation& other) { *this = other; }
    Triangulation& operator=(const Triangulation& other);

    // Makes room for a copy of another triangulation, after which assigning it can't fail.
    void reserve(const Triangulation& other);

  private:
    bool isBorder(const Edge& edge) const;
    BorderEdge borderEdge(const Edge& edge) const;

    const Vec2& point(int vertex) const { return vertices_[vertex].p; }
    Face& faceOf(int side) { return faces_[side >> 2]; }
    const Face& faceOf(int side) const { return faces_[side >> 2]; }
    int origin(int side) const { return faceOf(side).vertex[side & 3]; }
    int target(int side) const { return origin(next(side)); }
    int apex(int side) const { return origin(previous(side)); }
    int twin(int side) const { return faceOf(side).twin[side & 3]; }
    int edgeOf(int side) const { return faceOf(side).edge[side & 3]; }
    static int next(int side) { return (side & 3) == 2 ? side - 2 : side + 1; }
    static int previous(int side) { return (side & 3) == 0 ? side + 2 : side - 1; }

    int addVertex(const Vec2& p);
    int addEdge(unsigned marks = 0, int id = -1);
    int addFace(bool inside);
    void setSide(int side, int vertex, int edge, int twin);
    template <class Visit> bool visitFacesAround(int vertex, Visit visit) const;

    Vec2 snapToBox(Vec2 p) const;
    int findFace(const Vec2& p) const;
    Place classify(int face, const Vec2& p) const;
    int insertExactly(int face, const Vec2& p);
    int splitFace(int face, const Vec2& p);
    bool canSplitEdge(int side, const Vec2& p) const;
    int splitEdge(int side, const Vec2& p);
    bool canSwap(int side) const;
    void swap(int side);
    void restoreDelaunay(int vertex);

    static constexpr int LookAgain = -2;
    void mark(int edge, unsigned marks, int id);
    bool isBetween(int a, int b, int vertex) const;
    int findWay(int a, int b, int& edge);
    int splitAtCrossing(int side, Vec2 from, Vec2 to);
    int flatSide(int face) const;
    bool flatten(int face);
    int clearWay(int a, int b);

    void markByParity();
    bool flood(unsigned border);
    void cut(const Vec3& line);

    std::vector<Vertex> vertices_;
    std::vector<Edge> edges_;
    std::vector<Face> faces_;
    std::vector<int> work_; // what an operation has still to look at; kept for its memory, as is targets_
    std::vector<int> targets_;
    double tolerance_ = 0; // the distance within which places are the same
    Vec2 min_{}, max_{};   // the box
    int lastFace_ = 0;     // where the next search starts
};

// Calls visit(side) for the side that starts at the vertex in every triangle round it, until it answers true.
template <class Visit> bool Triangulation::visitFacesAround(int vertex, Visit visit) const
{
    const int first = vertices_[vertex].side;
    int side = first;
    do {
        if (visit(side)) return true;
        side = twin(previous(side));
    } while (side >= 0 && side != first);
    if (side == first) return false;
    // The border of the box was met; the other triangles lie the other way round.
    for (int back = twin(first); back >= 0; back = twin(next(back)))
        if (visit(next(back))) return true;
    return false;
}

} // namespace mk
