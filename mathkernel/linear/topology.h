// How the charts of a curve hang together.
//
// Every curve is covered by edges, charts whose parameter runs from -1 to 1. A topology says which ends meet. There is
// one for lines and one for conics; it exists from the library's start-up to its release and is shared by all of them.
#pragma once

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

// Null while the library is not initialised; its start-up and release fill and empty them.
extern std::unique_ptr<LineTopology const> gLineTopology;
extern std::unique_ptr<ConicTopology const> gConicTopology;

// The same for use: they throw when the library is not initialised, which an entry point answers as a failure.
LineTopology const& lineTopology();
ConicTopology const& conicTopology();

} // namespace mk
