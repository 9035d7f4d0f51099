#pragma once
// What is asked of a part of a line in space. Every answer is missing where the part doesn't have it: an empty or
// unbounded part has no length.

#include "subsets/curve_subset.h"

namespace mk {

std::optional<double> lengthOfSubline(const Line3& line, const CurveSubset& subset);

// The centre of all pieces, weighted by their length: the middle of a segment, the point at infinity of a ray.
std::optional<Point3> isobarycenterOfSubline(const Line3& line, const CurveSubset& subset);

// The end of a ray that lies in reach.
std::optional<Point3> originOfSubline(const Line3& line, const CurveSubset& subset);

} // namespace mk
