#pragma once
// Builds polygons, sectors and half-planes: each function fills a plane and the region of it. On failure both may be
// partly rewritten.

#include "subsets/polygonal-subset.h"
#include <span>

namespace mk {

// The polygon through at least 3 coplanar points (homogeneous) in the given order, and its kind (3, 4 or 5); 0 when it
// isn't defined. `symbol` (may be null) receives {n/d} for a regular polygon or star, else {0, 0}. With
// `mayCollapse`, corners on one line make a polygon, too (7). It covers nothing, and its plane is any around the line.
int polygonByNPoints(std::span<const Vec4> points, Plane3& plane, PolygonalSurfaceSubset& subset,
                     MKRegularPolygonSymbol* symbol = nullptr, bool mayCollapse = false);

// The part of a plane between the rays from the apex through p1 and p2.
bool sectorByThreePoints(const Point3& apex, const Point3& p1, const Point3& p2, Plane3& plane,
                         PolygonalSurfaceSubset& subset);

// The side of the line on which the point lies.
bool halfPlaneByLineAndPoint(const Line3& line, const Point3& point, Plane3& plane, PolygonalSurfaceSubset& subset);

// The regular polygon with its first corner at the point. It turns counter-clockwise about the plane's normal or the
// axis. The answer is its kind, 0 when it isn't defined.
int regularPolygonOnPlaneByCenterAndPoint(const MKRegularPolygonSymbol& symbol, const Plane3& plane,
                                          const Point3& center, const Point3& point, Plane3& outPlane,
                                          PolygonalSurfaceSubset& subset);
int regularPolygonByAxisAndPoint(const MKRegularPolygonSymbol& symbol, const Line3& axis, const Point3& point,
                                 Plane3& outPlane, PolygonalSurfaceSubset& subset);

} // namespace mk
