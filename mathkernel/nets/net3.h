#pragma once
// A polyhedron, folded or unfolded: plane faces, each described in coordinates of its own plane and placed in space by
// itself, glued to each other edge by edge. Folding moves the faces and never changes their shapes.
//
// A net is a plain value. Faces, edges and corners are named by their positions, which stored documents rely on, so
// nothing here reorders them.

#include "linear/algebra.h"
#include "numbers/frame.h"
#include <array>
#include <compare>
#include <string>
#include <vector>

namespace mk::Nets {

// An edge of a net, or none.
struct EdgeRef {
    int face = -1;
    int edge = -1;

    explicit operator bool() const { return face >= 0; }
    auto operator<=>(const EdgeRef&) const = default;
};

// Names of faces in a cut solid, which it keeps through all cuts (see part-names.cpp). Where a plane runs through an
// edge or along a face, the section takes the place of what was there: both names count, the old one first.
struct Names {
    int old = 0;
    int now = 0;

    bool has(int name) const { return name == old || name == now; }
};

struct Vertex {
    Vec2 local{}; // in the plane of the face
    Vec3 world{}; // in space, kept in step by Face::map
    // Only triangles use the point, such as the centre of a fan: it is no corner, and nobody can pick or see it.
    bool auxiliary = false;
    Names between{}; // the faces behind the two edges that met here at first
    int point = -1;  // which of the points it is that the solid was built from (see part-names.cpp)
};

// The boundary of a face runs counter-clockwise in its local coordinates. Twins run against each other.
struct Edge {
    int start = -1; // the vertex it starts at; it ends where `next` starts
    int next = -1;
    int prev = -1;
    EdgeRef twin{};
    // The angle between the two faces in radians, PI when they lie flat, and the angle at which the hinge rests when
    // the solid is folded.
    double angle = 0;
    double restAngle = 0;
    Names behind{}; // the face on the other side, also when the net was opened there
};

// Where the plane of a face lies: its x axis, its y axis and its normal. The scale is negative in a mirrored solid.
struct Mapping {
    Vec3 translation{};
    Vec3 rotation[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    double scale = 1;

    Vec3 map(const Vec2& p) const { return translation + scale * (p[0] * rotation[0] + p[1] * rotation[1]); }
};

struct Face {
    std::vector<Vertex> vertices;
    std::vector<Edge> edges;
    std::vector<std::array<int, 3>> triangles; // counter-clockwise in local coordinates
    std::wstring shapeText;                    // how the face was made; empty when it was built from points
    MKRegularPolygonSymbol symbol{};           // {0, 0} when it is no regular polygon
    Mapping mapping;
    int drawId = 0;
    Names names{};

    int edgeCount() const { return int(edges.size()); }
    const Vertex& start(const Edge& edge) const { return vertices[edge.start]; }
    const Vertex& end(const Edge& edge) const { return vertices[edges[edge.next].start]; }
    void map(); // places the vertices in space
    double area() const;

    // The shapes. Each replaces vertices, edges and triangles, or answers false, with the face unchanged, for
    // impossible measures. The placement stays, and `map` has to follow.
    bool setToRegularPolygon(int n, int d, double side);
    bool setToTriangle(double a, double b, double c);
    bool setToRectangle(double width, double height);
    bool setToConvexPolygon(const std::vector<Vec2>& points, bool withCenter = false);
    bool setToGeneralPolygon(const std::vector<Vec2>& points);
};

struct Net final : Object {
    std::vector<Face> faces;
    int referenceFace = -1;
    double volume = -1; // as known from the construction; negative when it isn't
    int cuts = 0;       // by which it came out of a whole solid; without one, nothing in it has names

    int faceCount() const { return int(faces.size()); }
    bool hasFace(int face) const { return face >= 0 && face < faceCount(); }
    bool hasEdge(int face, int edge) const { return hasFace(face) && edge >= 0 && edge < faces[face].edgeCount(); }
    int resolve(int face) const { return face == -1 ? referenceFace : face; }

    Edge& at(EdgeRef ref) { return faces[ref.face].edges[ref.edge]; }
    const Edge& at(EdgeRef ref) const { return faces[ref.face].edges[ref.edge]; }
    EdgeRef next(EdgeRef ref) const { return {ref.face, at(ref).next}; }
    EdgeRef prev(EdgeRef ref) const { return {ref.face, at(ref).prev}; }
    const Vertex& start(EdgeRef ref) const { return faces[ref.face].start(at(ref)); }
    const Vertex& end(EdgeRef ref) const { return faces[ref.face].end(at(ref)); }

    void clear() { *this = Net(); }
    bool isClosed() const;
    double signedVolume() const; // below 0 when the faces run counter-clockwise as seen from inside

    void glue(EdgeRef a, EdgeRef b);          // twins that either had before are let go
    void unglue(EdgeRef a);                   // frees the edge and its twin
    void updateAngle(EdgeRef a);              // the angle at which two glued faces stand becomes their rest angle
    void updateEdgeConnections(bool connect); // frees edges that no longer meet, and may glue free ones that do

    // The first face that lies in the plane ax + by + cz + d = 0, or none, becomes the reference face. Answers its
    // index or -1.
    int setReferenceFace(const Vec4& plane);
    // The same for the plane through the first three points that span one.
    int setReferenceFaceFromPoints(const std::vector<Vec3>& points);

    // Moves the solid by a matrix (4x4, column-major); false when that would stretch or bend faces.
    bool apply(const double* m);

    // Calls visit(edge) for the edges that start at the same corner as `first`, as far as the faces around it are
    // glued, until visit answers false.
    template <class Visit> void visitCorner(EdgeRef first, Visit visit) const
    {
        if (!visit(first)) return;
        EdgeRef edge = first;
        while (EdgeRef twin = at(edge).twin) {
            edge = next(twin);
            if (edge == first || !visit(edge)) return;
        }
        // The border of an open net was reached: the rest of the corner lies the other way round.
        edge = first;
        while (EdgeRef twin = at(prev(edge)).twin) {
            edge = twin;
            if (edge == first || !visit(edge)) return;
        }
    }
};

constexpr int most_points_with_names = 1024; // in a solid; three of them make a number

// Gives the parts of a whole solid the names that they keep through all cuts.
void nameParts(Net& net);

void serialize(std::wostream& out, const Net& net);
bool parse(TextReader& reader, Net& net);

} // namespace mk::Nets
