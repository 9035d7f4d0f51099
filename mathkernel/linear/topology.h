// How the charts of a curve or a surface hang together.
//
// Every curve is covered by edges and every surface by faces. Each is a chart whose parameters run from -1 to 1. A
// topology says which ends and which sides meet. There is one for each family of curves and surfaces; it exists from
// the library's start-up to its release and is shared by all objects of the family.
#pragma once

#include <array>
#include <memory>
#include <vector>

namespace mk {

struct CurveTopology {
    struct Edge {
        int start; // the vertex at -1
        int end;   // the vertex at 1
    };
    std::vector<Edge> edges;
    int vertices;

    int edgeCount() const { return static_cast<int>(edges.size()); }
    virtual ~CurveTopology() = default;

  protected:
    CurveTopology(std::vector<Edge> edges, int vertices) : edges(std::move(edges)), vertices(vertices) {}
};

// A projective line is a loop of two edges.
struct LineTopology : CurveTopology {
    LineTopology();
};

// Three loops: edges 0 and 1, edges 2 to 5 (two loops through one vertex), edges 6 and 7.
struct ConicTopology : CurveTopology {
    ConicTopology();
};

struct SurfaceTopology {
    // What lies beyond the sides u = -1, u = 1, v = -1 and v = 1: 16 * neighbouring face + 4 * (1 when the side runs
    // the other way there) + side of the neighbour, or -1 for nothing.
    using Face = std::array<int, 4>;
    std::vector<Face> faces;

    int faceCount() const { return static_cast<int>(faces.size()); }
    virtual ~SurfaceTopology() = default;

  protected:
    explicit SurfaceTopology(std::vector<Face> faces) : faces(std::move(faces)) {}
};

struct PlaneTopology : SurfaceTopology {
    PlaneTopology();
};

// Faces 0 to 5 are those of a sphere, 6 to 13 of a cone or cylinder, 14 to 19 of a pair of planes, 20 to 22 of a double
// plane.
struct QuadricTopology : SurfaceTopology {
    QuadricTopology();
};

// Null while the library is not initialised; its start-up and release fill and empty them.
extern std::unique_ptr<LineTopology const> gLineTopology;
extern std::unique_ptr<ConicTopology const> gConicTopology;
extern std::unique_ptr<PlaneTopology const> gPlaneTopology;
extern std::unique_ptr<QuadricTopology const> gQuadricTopology;

// The same for use: they throw when the library is not initialised, which an entry point answers as a failure.
LineTopology const& lineTopology();
ConicTopology const& conicTopology();
PlaneTopology const& planeTopology();
QuadricTopology const& quadricTopology();

} // namespace mk
