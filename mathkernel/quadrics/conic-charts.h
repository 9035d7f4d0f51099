#pragma once
// What conics of the plane and of space have in common: three points F0, F1, F2 that span them, and the points that
// their charts name.
//
// In the coordinates x0, x1, x2 of the frame (a point is x0 F0 + x1 F1 + x2 F2), every proper conic through the three
// frame points has the equation a x0 x1 + b x0 x2 + c x1 x2 = 0. A conic may also degenerate to a pair of lines or to
// one line, counted twice.

#include "linear/systems.h"

namespace mk {

enum ConicShape {
    ProperConic = 0,
    LinePair = 1,   // the lines F0F1 and F0F2
    SingleLine = 2, // the line F0F1; F2 lies beside it
};

// Edges 0 and 1 run around a proper conic, 2 and 3 along F0F1 and 4 and 5 along F0F2 of a pair, 6 and 7 along a single
// line.
constexpr bool isConicEdge(int shape, int edge)
{
    return shape == ProperConic  ? edge == 0 || edge == 1
           : shape == LinePair   ? edge >= 2 && edge <= 5
           : shape == SingleLine ? edge == 6 || edge == 7
                                 : false;
}

// All that the points of a conic depend on. The frame may be that of a conic or its image under a matrix.
struct ConicMapping {
    int dimension; // coordinates of a point: 3 in the plane, 4 in space
    int shape;
    double a, b, c;
    const double* frame; // the frame points, one after the other

    const double* point(int i) const { return frame + i * dimension; }
};

// The two points that span the line on which an edge (2 to 7) of a degenerate conic lies; its chart is `edge % 2`.
void getLineOfConicEdge(const ConicMapping& conic, int edge, double* first, double* second);

// The point at a parameter, at unit length; false for an edge that the conic doesn't have.
bool mapPointOnConic(const ConicMapping& conic, int edge, double t, double* point);

// Of an arc of a proper conic between two parameters: the point where the tangents at its ends meet. The three together
// are the control points of the arc, with their weights; for s = t it is the point of the conic.
void mapPoleOfConicArc(const ConicMapping& conic, int edge, double s, double t, double* pole);

// The two edges of a proper conic are one curve with homogeneous parameters: (1, t) on edge 0 and (-t, 1) on edge 1.
CurveParameter placeOnConic(double u, double v);

// Where the ratio of a coordinate to the weight has a given value on a proper conic. `growth` is 1 where the ratio
// grows along the edge, -1 where it falls, and 0 where it only touches the value.
struct ConicCrossing {
    CurveParameter place;
    int growth = 0;
};
struct ConicCrossings {
    int count = 0;
    ConicCrossing at[2];
};
ConicCrossings findConicCrossings(const ConicMapping& conic, int axis, double ratio);

} // namespace mk
