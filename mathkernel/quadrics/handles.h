#pragma once
// The objects behind the handles of conics and quadrics.

#include "quadrics/circle-arcs.h"
#include "quadrics/conic2.h"
#include "quadrics/quadric3.h"
#include "subsets/handles.h"

namespace mk {

template <> struct Behind<sMKCircleArcParameter3> : std::type_identity<PointOnCircleArcRep> {
};
template <> struct Behind<sMKConic2> : std::type_identity<Conic2> {
};
template <> struct Behind<sMKConic3> : std::type_identity<Conic3> {
};
template <> struct Behind<sMKConicParameter2> : std::type_identity<CurveParameter> {
};
template <> struct Behind<sMKConicParameter3> : std::type_identity<CurveParameter> {
};
template <> struct Behind<sMKConicSubset2> : std::type_identity<CurveSubset> {
};
template <> struct Behind<sMKConicSubset3> : std::type_identity<CurveSubset> {
};
template <> struct Behind<sMKQuadric3> : std::type_identity<Quadric3> {
};
template <> struct Behind<sMKQuadricParameter3> : std::type_identity<SurfaceParameter> {
};
template <> struct Behind<sMKQuadricSubset3> : std::type_identity<QuadricSubset> {
};

// Writes the points found, and answers how many there are or -1; the other outputs stay as they were.
template <class Common, class Point> int assign(const std::optional<Common>& common, Point* first, Point* second)
{
    ObjectOf<Point>* const outputs[2] = {out(first), out(second)};
    if (!common) return -1;
    for (int i = 0; i < common->count; i++) *outputs[i] = common->points[i];
    return common->count;
}

// The point at a stored place of a conic: 1, or 0 when the conic doesn't have this place.
template <class Parameter, class Conic, class Point> int getPointAt(Parameter* parameter, Conic* conic, Point* point)
{
    return guarded([&] {
        const CurveParameter& place = in(parameter);
        ObjectOf<Point> result;
        if (!in(conic).getPointOnCurve(place.edge, place.t, result.x.v)) return 0;
        *out(point) = result;
        return 1;
    });
}

// Writes a length, an area or a volume: 1, or 0 for the largest number, which stands for what has no end.
inline int measure(const std::optional<double>& value, sMKReal* output)
{
    out(output)->value = value.value_or(0);
    return !value ? -1 : *value < LARGEST_POSITIVE;
}

} // namespace mk
