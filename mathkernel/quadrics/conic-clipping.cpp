// Where conics run into the clip volume and out of it.

#include "quadrics/conic2.h"
#include "quadrics/conic3.h"
#include "subsets/curve-clipper.h"

namespace mk {

namespace {

// A conic without a crossing lies on one side of both walls. A place where it only touches one doesn't tell which.
void insertPosition(const ConicMapping& conic, int axis, CurveClipper& clipper)
{
    bool isKnown = false, isOutside = false;
    double t = -1;
    for (int i = 0; i < 10; i++) {
        double point[4];
        const double at = -1 + 0.2 * i;
        if (!mapPointOnConic(conic, 0, at, point) || !hnormalize(conic.dimension, point)) continue;
        t = at;
        isKnown = true;
        const double beyond = std::fabs(point[axis]) - 1;
        if (isZero(beyond, EpsilonQuad)) continue;
        isOutside = beyond > 0;
        break;
    }
    if (isKnown) clipper.insertClippingPosition(0, t, isOutside, axis);
}

// The conic is given in clip coordinates.
void insertTransitions(const ConicMapping& conic, int axis, CurveClipper& clipper)
{
    if (conic.shape != ProperConic) {
        for (int edge = 2; edge < 8; edge += 2) {
            if (!isConicEdge(conic.shape, edge)) continue;
            double first[4], second[4];
            getLineOfConicEdge(conic, edge, first, second);
            const int w = conic.dimension - 1;
            insertLineClippingTransitions(first[axis], first[w], second[axis], second[w], -1, 1, clipper, axis, edge,
                                          edge + 1);
        }
        return;
    }
    bool isCrossed = false;
    for (const int wall : {-1, 1}) {
        const ConicCrossings crossings = findConicCrossings(conic, axis, wall);
        for (int i = 0; i < crossings.count; i++) {
            const auto& [place, growth] = crossings.at[i];
            if (growth == 0) continue;
            clipper.insertClippingTransition(place.edge, place.t, growth * wall < 0, axis);
            isCrossed = true;
        }
    }
    if (!isCrossed) insertPosition(conic, axis, clipper);
}

template <int N, class Conic> void insertAll(const Conic& conic, const double* clip, CurveClipper& clipper)
{
    if (!clip) return;
    Vec<N> frame[3];
    for (int i = 0; i < 3; i++) frame[i] = multiply<N>(clip, conic.frame[i]);
    ConicMapping mapping = conic.mapping();
    mapping.frame = frame[0].v;
    for (int axis = 0; axis < N - 1; axis++) insertTransitions(mapping, axis, clipper);

    // What the conic doesn't have is outside. In the plane, no third axis hides anything.
    for (int edge = 0; edge < conic.getTopology().edgeCount(); edge++) {
        const bool isEnabled = conic.isEdgeEnabled(edge);
        for (int axis = isEnabled ? N - 1 : 0; axis < 3; axis++)
            clipper.insertClippingPosition(edge, 0.75, !isEnabled, axis);
    }
}

} // namespace

void Conic2::insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const
{
    insertAll<3>(*this, clip, clipper);
}

void Conic3::insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const
{
    insertAll<4>(*this, clip, clipper);
}

} // namespace mk
