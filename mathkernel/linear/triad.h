#pragma once
// Three points that span a plane, as a frame of this plane. It starts at the point that is farthest from being at
// infinity: seen from there, coordinates keep their digits however far from the origin a figure stands.

#include "linear/algebra.h"
#include <optional>

namespace mk {

struct Triad {
    int first = 0; // the point at which the frame starts
    Vec3 origin{}; // this point with weight 1
    Vec3 normal{}; // at unit length; the three points turn counter-clockwise about it
    Vec3 duals[3]; // the share of another point i in a place x of weight w is dot(duals[i], x - w * origin)

    // Nothing when the points lie on one line, or all of them at infinity.
    static std::optional<Triad> of(const Vec4* points)
    {
        Triad triad;
        double lengths[3], best = 0;
        for (int i = 0; i < 3; i++) {
            lengths[i] = length(points[i]);
            if (!(lengths[i] > 0) || !std::isfinite(lengths[i])) return {};
            const double finiteness = std::fabs(points[i][3]) / lengths[i];
            if (finiteness > best) {
                best = finiteness;
                triad.first = i;
            }
        }
        if (isZero(best)) return {};
        triad.origin = 1 / points[triad.first][3] * xyz(points[triad.first].v);

        // The two others as seen from there. They span the plane when the first is another point, and the second lies
        // off the line through both.
        const int i = (triad.first + 1) % 3, j = (triad.first + 2) % 3;
        const Vec3 ei = xyz(points[i].v) - points[i][3] * triad.origin;
        const Vec3 ej = xyz(points[j].v) - points[j][3] * triad.origin;
        const Vec3 n = cross(ei, ej);
        const double area = length(n), side = length(ei);
        if (isZero(side / lengths[i]) || isZero(area / side / lengths[j])) return {};
        triad.normal = 1 / area * n;
        triad.duals[i] = 1 / area * cross(ej, triad.normal);
        triad.duals[j] = 1 / area * cross(triad.normal, ei);
        triad.duals[triad.first] = {};
        return triad;
    }
};

} // namespace mk
