// Segments and rays: a line through two points p and q, and the part of it that counts.
//
// On the line, p has the own coordinates (1, 0) and lies at 0 on edge 0, and q has (0, 1) and lies at 0 on edge 1. The
// two edges form a loop: from p over t > 0 on edge 0 and t < 0 on edge 1 to q, and back over the point at infinity.

#include "linear/systems.h"
#include "subsets/curve-subset.h"

namespace mk {

int sublineByTwoPoints(const Point3& p, const Point3& q, Line3& line, CurveSubset& subset, bool ray)
{
    if (arePointsEqual(p, q)) {
        if (ray) return -1;
        // A single point, on any line through it.
        Point3 other = p;
        other.x[3] = isZero(p.x[3]) ? 1 : 0;
        if (isZero(length(other.x))) other.x = {1, 0, 0, 0};
        const auto through = lineByTwoPoints(p, other);
        if (!through) return -1;
        line = *through;
        subset.setTo(false);
        subset.edge(0).combineSegment(0, 0, BSPTree1::add);
        return 1;
    }

    if (isZero(p.x[3]) || isZero(q.x[3])) return -1;
    const auto through = lineByTwoPoints(p, q);
    if (!through) return -1;
    // Both basis points have positive weights, so infinity lies at t < 0 on edge 0 or at t > 0 on edge 1.
    CurveParameter infinity;
    if (!convertYToPOnLine({through->basis[1][3], -through->basis[0][3]}, infinity) || isZero(infinity.t)) return -1;
    line = *through;
    subset.setTo(true);
    const auto remove = [&](int edge, double from, double to) {
        subset.edge(edge).combineSegment(from, to, BSPTree1::remove);
    };
    if (!ray) {
        remove(0, -1, 0);
        remove(1, 0, 1);
        return 2;
    }
    if (infinity.edge == 0) {
        remove(0, infinity.t, 0);
    } else {
        remove(0, -1, 0);
        remove(1, infinity.t, 1);
    }
    return 3;
}

int sublineByPointAndVector(const Point3& p, const Vec3& v, Line3& line, CurveSubset& subset)
{
    return sublineByTwoPoints(p, translatePoint(p, v), line, subset, false);
}

} // namespace mk
