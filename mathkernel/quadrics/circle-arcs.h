#pragma once
// Arcs of circles through three points, and the places on them that follow when the arc changes its size.

#include "quadrics/conic3.h"
#include "subsets/curve-subset.h"

namespace mk {

// A place on an arc by its share of the arc's length: 0 is the start, 1 the end. Other values go on along the circle.
struct PointOnCircleArcRep final : Object {
    double value = 0;
};
void serialize(std::wostream& out, const PointOnCircleArcRep& place);
bool parse(TextReader& reader, PointOnCircleArcRep& place);

struct CircleArc {
    Conic3 circle;
    CurveSubset arc;
};
// The arc from `start` to `end` over `through`. Points on a line give a part of this line.
std::optional<CircleArc> circleArcByThreePoints(const Point3& start, const Point3& end, const Point3& through,
                                                const Plane3* plane = nullptr);

// Arcs don't say which of their ends is the start: here the points do from which the arc was made, and for the way back
// it is the end nearer to where the circle's frame starts.
std::optional<Point3> getPointOnCircleArc(const PointOnCircleArcRep& place, const Conic3& circle,
                                          const CurveSubset& arc, const Point3& start, const Point3& through,
                                          const Point3& end);
std::optional<PointOnCircleArcRep> getCircleArcParameter(const Conic3& circle, const CurveSubset& arc,
                                                         const Point3& point);

// In radians; 0 for a segment of a line.
std::optional<double> angleOfCircleArc(const Conic3& circle, const CurveSubset& arc);

} // namespace mk
