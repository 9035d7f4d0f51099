// The state of an axis is known at its transitions and positions. It is carried from there along the edges to the
// vertices and through the vertices into the neighbouring edges, until nothing new is learnt.

#include "subsets/curve-clipper.h"
#include "linear/topology.h"
#include <tuple>

namespace mk {

CurveClipper::CurveClipper(const CurveTopology& topology) : topology_(topology), edgeCount_(topology.edgeCount()) {}

// Records of one place keep the order in which they came, but positions go first: they tell the state in front of a
// transition.
void CurveClipper::insert(const Record& record)
{
    const auto order = [](const Record& r) { return std::tuple(r.edge, r.t, r.transition); };
    records_.push_back(record);
    Record* place = records_.end() - 1;
    for (; place != records_.begin() && order(record) < order(place[-1]); place--) *place = place[-1];
    *place = record;
}

bool CurveClipper::buildClippingState()
{
    for (int edge = 0, i = 0; edge <= edgeCount_; edge++) {
        while (i < records_.size() && records_[i].edge < edge) i++;
        first_[edge] = i;
    }
    return settleAxis(0) && settleAxis(1) && settleAxis(2);
}

bool CurveClipper::settleAxis(int axis)
{
    std::array<State, most_edges> vertices; // no topology has more vertices than edges
    vertices.fill(unknown);
    bool changed = true;
    // Two statements about one place either agree, or one of them is new, or the records make no sense.
    const auto agree = [&](State& known, State state) {
        if (state == unknown || state == known) return true;
        if (known != unknown) return false;
        known = state;
        return true;
    };
    const auto reachVertex = [&](int vertex, State state) {
        changed = changed || (vertices[vertex] == unknown && state != unknown);
        return agree(vertices[vertex], state);
    };
    while (changed) {
        changed = false;
        for (int edge = 0; edge < edgeCount_; edge++) {
            const auto [start, end] = topology_.edges[edge];
            State state = vertices[start];
            for (int i = first_[edge]; i < first_[edge + 1]; i++) {
                const Record& record = records_[i];
                if (record.axis != axis) continue;
                if (!agree(state, record.transition ? State(!record.state) : record.state)) return false;
                state = record.state;
            }
            if (!reachVertex(end, state)) return false;
            state = vertices[end];
            for (int i = first_[edge + 1] - 1; i >= first_[edge]; i--) {
                const Record& record = records_[i];
                if (record.axis != axis) continue;
                if (!agree(state, record.state)) return false;
                if (record.transition) state = State(!record.state);
            }
            if (!reachVertex(start, state)) return false;
        }
    }
    for (int edge = 0; edge < edgeCount_; edge++) startStates_[edge][axis] = vertices[topology_.edges[edge].start];
    return true;
}

} // namespace mk
