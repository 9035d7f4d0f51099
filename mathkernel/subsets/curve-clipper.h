#pragma once
// Finds the parts of a curve outside the clip volume -w <= x, y, z <= w.
//
// The curve itself says where, along each of its edges, it enters or leaves the slab of an axis (a transition), or
// whether it lies in the slab at some parameter (a position). From these the clipper works out the state at every
// vertex of the topology, so that edges on which nothing happens are known too.

#include "subsets/inline-vector.h"

namespace mk {

struct CurveTopology;

class CurveClipper {
  public:
    explicit CurveClipper(const CurveTopology& topology);

    // Along increasing parameter the curve enters the slab of the axis here (entering = 1) or leaves it (0).
    void insertClippingTransition(int edge, double t, int entering, int axis)
    {
        insert({t, short(edge), short(axis), entering ? in : out, true});
    }

    // At this parameter the curve lies outside the slab of the axis (outside = 1) or in it (0).
    void insertClippingPosition(int edge, double t, int outside, int axis)
    {
        insert({t, short(edge), short(axis), outside ? out : in, false});
    }

    // Settles all states. False when the records contradict each other; the answers are then of no use.
    bool buildClippingState();

    // Calls visit(edge, start, end) for every interval outside the volume. Where nothing is known of an axis, the curve
    // counts as outside.
    template <class Visit> void getClippedEdges(Visit&& visit) const
    {
        for (int edge = 0; edge < edgeCount_; edge++) {
            States state = startStates_[edge];
            const auto isVisible = [&] { return state[0] == in && state[1] == in && state[2] == in; };
            bool visible = isVisible();
            double start = -1;
            for (int i = first_[edge]; i < first_[edge + 1]; i++) {
                const Record& record = records_[i];
                state[record.axis] = record.state;
                if (isVisible() == visible) continue;
                if (!visible && start < record.t) visit(edge, start, record.t);
                start = record.t;
                visible = !visible;
            }
            if (!visible && start < 1) visit(edge, start, 1.0);
        }
    }

  private:
    enum State : signed char { in, out, unknown };
    using States = std::array<State, 3>;
    struct Record {
        double t;
        short edge, axis;
        State state; // in force behind a transition, or at a position
        bool transition;
    };

    void insert(const Record& record);
    bool settleAxis(int axis);

    static constexpr int most_edges = 8; // the conics have them
    const CurveTopology& topology_;
    int edgeCount_;
    InlineVector<Record, 48> records_;      // by edge, then along the edge
    std::array<int, most_edges + 1> first_; // the first record of every edge
    std::array<States, most_edges> startStates_;
};

} // namespace mk
