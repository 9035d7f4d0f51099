#pragma once
// A part of a line or conic: a segment, a ray, an arc, or any union of such pieces.
//
// A curve is covered by charts, the edges of its topology, each with a parameter t in [-1, 1]. A subset stores for
// every edge which parameters belong to it. It doesn't know its curve: whoever needs points passes both.

#include "linear/systems.h"
#include "subsets/inline-vector.h"

namespace mk {

// The part of one edge that belongs to a subset. It is a partition of [-1, 1] by cuts; as the pieces between the cuts
// alternate between inside and outside, the cuts in order and the kind of the first piece say everything.
class BSPTree1 {
  public:
    enum Mode { add, remove, toggle };
    enum Position { outside, inside, border }; // border belongs to the set, too: if (tree.getPointPosition(t)) ...

    // The whole edge belongs to the set, or nothing of it does.
    void setTo(bool all)
    {
        first_ = all;
        cuts_.clear();
    }

    // Adds, removes or toggles the closed interval [a, b], a <= b. An end that coincides with an older cut leaves
    // nothing between the two; [a, a] adds a single point.
    void combineSegment(double a, double b, Mode mode);

    Position getPointPosition(double t) const;

    // Calls visit(start, end) for every piece, in increasing order.
    template <class Visit> void getSegments(Visit&& visit) const
    {
        bool in = first_;
        double start = -1;
        for (const double cut : cuts_) {
            if (in) visit(start, cut);
            start = cut;
            in = !in;
        }
        if (in) visit(start, 1.0);
    }

  private:
    bool first_ = true;
    InlineVector<double, 6> cuts_;
};

class CurveSubset final : public Object {
  public:
    // The whole curve.
    explicit CurveSubset(const CurveTopology& topology);

    int edgeCount() const { return topology_->edgeCount(); }
    BSPTree1& edge(int i) { return edges_[i]; }
    const BSPTree1& edge(int i) const { return edges_[i]; }

    void setTo(bool all)
    {
        for (int i = 0; i < edgeCount(); i++) edges_[i].setTo(all);
    }

    // A place on an edge that the curve doesn't have is outside.
    BSPTree1::Position getPointPosition(const CurveParameter& place) const;

    // Calls visit(edge, start, end) for every piece, edge by edge.
    template <class Visit> void getSegments(Visit&& visit) const
    {
        for (int i = 0; i < edgeCount(); i++)
            edges_[i].getSegments([&](double start, double end) { visit(i, start, end); });
    }

    // The two ends of a subset in one piece, which may run over as many as three intervals of two edges. False when the
    // subset is empty or falls apart.
    bool getEnds(CurveParameter& start, CurveParameter& end) const;

  private:
    static constexpr int most_edges = 8; // the conics have them
    const CurveTopology* topology_;
    std::array<BSPTree1, most_edges> edges_;
};

// ---- What lines and conics do alike with a subset of theirs

// Moves `place` to the nearest end of a piece, the first of equally near ones; ends at infinity don't count, and an
// empty subset leaves the place alone. `dimension` is 2 or 3. False when the place itself has no finite point.
bool moveToNearestEnd(const Curve& curve, int dimension, const CurveSubset& subset, CurveParameter& place);

// Removes what lies outside the clip volume of the column-major matrix (mathkernel/subsets/curve-clipper.h).
void clipSubset(const Curve& curve, const double* matrix, CurveSubset& subset);

// Draws every piece with the curve's discretizeArcGraphic.
void drawSubset(const Curve& curve, const CurveSubset& subset, const MKGraphicDevice* device);

} // namespace mk
