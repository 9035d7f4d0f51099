/*
 * Keeps account of which parameters of a curve's edges belong to a subset, and edits, queries,
 * clips and draws that subset. The part of one edge is a sorted list of cuts between alternating
 * pieces, which combineSegment rebuilds as a whole; CurveSubset adds the topology to relate edges
 * where they meet. Clipping runs from the curve's transitions through CurveClipper to intervals
 * that are removed from the trees, while drawing and the search for the nearest end read pieces
 * back through getSegments. The trees know parameters only, so points come from the curve passed
 * alongside.
 */
#include "subsets/curve-subset.h"
#include "subsets/curve-clipper.h"

namespace mk {

// Removing [-0.5, 0.5] from a whole edge appends (-1, in), (-0.5, out) and (0.5, in), which leaves
// first_ true and the cuts -0.5 and 0.5.
void BSPTree1::combineSegment(double a, double b, Mode mode)
{
    const double tolerance = powerOfTwo(-Epsilon);
    // Values closer than the tolerance count as equal, so an end that nearly meets an old cut
    // takes over that cut and leaves no sliver.
    const auto isBelow = [&](double x, double y) { return y - x >= tolerance; };
    if (isBelow(b, -1) || isBelow(1, a)) return;
    a = std::clamp(a, -1.0, 1.0);
    b = std::clamp(b, -1.0, 1.0);

    // Walks the old pieces in order and appends them, changed between a and b, to the result, which takes neighbours of
    // one kind as one piece.
    BSPTree1 result;
    bool begun = false, last = false;
    const auto append = [&](double start, bool kind) {
        if (!begun)
            result.first_ = kind;
        else if (kind != last)
            result.cuts_.push_back(start);
        begun = true;
        last = kind;
    };
    const int count = cuts_.size();
    bool kind = first_, done = false;
    for (int i = 0; i <= count; i++, kind = !kind) {
        double start = i > 0 ? cuts_[i - 1] : -1;
        const double end = i < count ? cuts_[i] : 1;
        // Pieces that end at or before a, and those behind b, pass unchanged. The last piece is
        // exempt from the first test, so that a = 1 still finds a piece to work on.
        if (done || (i < count && !isBelow(a, end))) {
            append(start, kind);
            continue;
        }
        if (isBelow(start, a)) {
            append(start, kind);
            start = a;
        }
        append(start, mode == toggle ? !kind : mode == add);
        done = !isBelow(end, b);
        // For a very short interval start may be an old cut slightly above b; max keeps the cuts
        // from running backwards.
        if (done && isBelow(b, end)) append(std::max(start, b), kind);
    }
    *this = result;
}

BSPTree1::Position BSPTree1::getPointPosition(double t) const
{
    if (!isZero(std::max(std::fabs(t) - 1, 0.0))) return outside;
    bool kind = first_;
    for (const double cut : cuts_) {
        // Comes before the comparison with t, so that a point beside a cut is on the border
        // whichever side rounding put it on.
        if (isZero(t - cut)) return border;
        if (t < cut) break;
        kind = !kind;
    }
    if (!kind) return outside;
    return isZero(std::fabs(t) - 1) ? border : inside;
}

// Keeps only a pointer, so the topology must outlive the subset. The trees start out full because
// first_ is initially true.
CurveSubset::CurveSubset(const CurveTopology& topology) : topology_(&topology) {}

BSPTree1::Position CurveSubset::getPointPosition(const CurveParameter& place) const
{
    if (place.edge < 0 || place.edge >= edgeCount()) return BSPTree1::outside;
    const BSPTree1::Position position = edges_[place.edge].getPointPosition(place.t);
    if (position != BSPTree1::outside || !isZero(std::fabs(place.t) - 1)) return position;
    // Where edges meet, each of them has the point, and rounding errors choose the one that names it.
    const CurveTopology::Edge& own = topology_->edges[place.edge];
    // Here t is close to -1 or 1, so its sign tells which vertex is meant.
    const int vertex = place.t < 0 ? own.start : own.end;
    for (int i = 0; i < edgeCount(); i++) {
        const CurveTopology::Edge& edge = topology_->edges[i];
        if ((edge.start == vertex && edges_[i].getPointPosition(-1)) ||
            (edge.end == vertex && edges_[i].getPointPosition(1)))
            return BSPTree1::border;
    }
    return BSPTree1::outside;
}

bool CurveSubset::getEnds(CurveParameter& start, CurveParameter& end) const
{
    struct Piece {
        int edge;
        double start, end;
    } pieces[3];
    int count = 0;
    getSegments([&](int edge, double a, double b) {
        // Counts on when the array is full, so that four or more pieces are told from three and
        // fail below.
        if (count < 3) pieces[count] = {edge, a, b};
        count++;
    });
    const auto reachesStart = [&](const Piece& piece) { return isZero(piece.start + 1); };
    const auto reachesEnd = [&](const Piece& piece) { return isZero(piece.end - 1); };
    const auto take = [&](const Piece& first, const Piece& last) {
        start = {first.edge, first.start};
        end = {last.edge, last.end};
        return true;
    };
    // Two pieces are one when the first runs on into the second over the end of its edge.
    const auto join = [&](const Piece& a, const Piece& b) {
        if (reachesEnd(a) && reachesStart(b)) return take(a, b);
        if (reachesEnd(b) && reachesStart(a)) return take(b, a);
        return false;
    };
    if (count == 1) return take(pieces[0], pieces[0]);
    if (count == 2) return pieces[0].edge != pieces[1].edge && join(pieces[0], pieces[1]);
    if (count != 3) return false;
    // Of three pieces one is a whole edge, which the other two join from both sides.
    for (int i = 0; i < 3; i++) {
        if (!reachesStart(pieces[i]) || !reachesEnd(pieces[i])) continue;
        const Piece &a = pieces[(i + 1) % 3], &b = pieces[(i + 2) % 3];
        // With [-1, -0.5] and [0.5, 1] on edge 0 and the whole of edge 1, the subset starts at 0.5
        // on edge 0, crosses edge 1 and ends at -0.5 on edge 0.
        return a.edge == b.edge && join(a, b);
    }
    return false;
}

bool moveToNearestEnd(const Curve& curve, int dimension, const CurveSubset& subset, CurveParameter& place)
{
    const auto getPoint = [&](CurveParameter at, double* point) {
        return curve.getPointOnCurve(at.edge, at.t, point) && hnormalize(dimension + 1, point);
    };
    double target[4], point[4];
    // The target is computed before the search, because place is overwritten as soon as a nearer
    // end turns up.
    if (!getPoint(place, target)) return false;
    double best = std::numeric_limits<double>::infinity();
    subset.getSegments([&](int edge, double start, double end) {
        for (const double t : {start, end}) {
            if (!getPoint({edge, t}, point)) continue;
            double distance = 0;
            for (int i = 0; i < dimension; i++) distance += (point[i] - target[i]) * (point[i] - target[i]);
            if (distance >= best) continue;
            best = distance;
            place = {edge, t};
        }
    });
    return true;
}

void clipSubset(const Curve& curve, const double* matrix, CurveSubset& subset)
{
    CurveClipper clipper(curve.getTopology());
    curve.insertAllClippingTransitions(matrix, clipper);
    // Contradictory records leave the subset as it was.
    if (!clipper.buildClippingState()) return;
    clipper.getClippedEdges(
        [&](int edge, double start, double end) { subset.edge(edge).combineSegment(start, end, BSPTree1::remove); });
}

void drawSubset(const Curve& curve, const CurveSubset& subset, const MKGraphicDevice* device)
{
    subset.getSegments(
        [&](int edge, double start, double end) { curve.discretizeArcGraphic(edge, start, end, device); });
}

} // namespace mk
