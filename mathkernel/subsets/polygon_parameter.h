#pragma once
// Where a point lies relative to a polygon, in numbers that stay true when the corners move.
//
// The polygon's centre G (the mean of its corners) and every two neighbouring corners V and W span a triangle. The
// point is G + a (V - G) + b (W - G) in one of these triangles, or beyond its outer side.

#include "subsets/polygonal_subset.h"

namespace mk {

struct PointInPolygonRep final : Object {
    int index = -1; // of V; -1 for a parameter that was never set, which is at the centre
    double a = 0;
    double b = 0;
};

std::optional<PointInPolygonRep> getPolygonParameter(const Plane3& plane, const PolygonalSurfaceSubset& polygon,
                                                     const Point3& point);
std::optional<Point3> getPointInPolygon(const Plane3& plane, const PolygonalSurfaceSubset& polygon,
                                        const PointInPolygonRep& parameter);

// The text (index,a,b).
void serialize(std::wostream& out, const PointInPolygonRep& parameter);
bool parse(TextReader& reader, PointInPolygonRep& parameter);

} // namespace mk
