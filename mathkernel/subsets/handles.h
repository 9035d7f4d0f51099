#pragma once
// The objects behind the handles of parts of lines and planes.

#include "linear/handles.h"
#include "subsets/curve-subset.h"
#include "subsets/polygonal-subset.h"

namespace mk {

template <> struct Behind<sMKLineSubset2> : std::type_identity<CurveSubset> {
};
template <> struct Behind<sMKLineSubset3> : std::type_identity<CurveSubset> {
};
template <> struct Behind<sMKPlaneSubset3> : std::type_identity<PolygonalSurfaceSubset> {
};

} // namespace mk
