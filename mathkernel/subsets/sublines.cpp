// Parts of lines: segments, rays, what is measured on them, and the entry points of all curve subsets.

#include "subsets/curve-entries.h"

namespace mk {

namespace {

std::optional<Vec4> pointOf(const Line3& line, const CurveParameter& place)
{
    Vec4 point;
    if (!line.getPointOnCurve(place.edge, place.t, point.v)) return {};
    return point;
}

// The sums over the pieces from which length and centre come.
struct Extent {
    double length = 0;
    Vec3 moment{};              // of the points' coordinates along the length
    int endsAtInfinity = 0;     // one: a ray
    bool holdsInfinity = false; // infinity lies inside a piece, as on a whole line
    Vec4 infinity{};
};

Extent measure(const Line3& line, const CurveSubset& subset)
{
    Extent sum;
    subset.getSegments([&](int edge, double start, double end) {
        const std::optional<Vec4> a = pointOf(line, {edge, start}), b = pointOf(line, {edge, end});
        if (!a || !b) return;
        Vec4 p = *a, q = *b;
        const bool finiteA = hnormalize(4, p.v), finiteB = hnormalize(4, q.v);
        if (!finiteA || !finiteB) {
            sum.endsAtInfinity += int(!finiteA) + int(!finiteB);
            sum.infinity = finiteA ? *b : *a;
            return;
        }
        // The weight runs evenly along the edge, so it changes its sign exactly when the piece crosses infinity.
        if (((*a)[3] < 0) != ((*b)[3] < 0)) sum.holdsInfinity = true;
        const double length = mk::length(xyz(q.v) - xyz(p.v));
        sum.length += length;
        sum.moment = sum.moment + length / 2 * (xyz(p.v) + xyz(q.v));
    });
    return sum;
}

// Unbounded parts have no length.
std::optional<double> lengthOfSubline(const Line3& line, const CurveSubset& subset)
{
    const Extent extent = measure(line, subset);
    if (extent.endsAtInfinity || extent.holdsInfinity) return {};
    return extent.length;
}

// The centre of all pieces, weighted by their length: the middle of a segment, the point at infinity of a ray.
std::optional<Point3> isobarycenterOfSubline(const Line3& line, const CurveSubset& subset)
{
    const Extent extent = measure(line, subset);
    if (extent.holdsInfinity || extent.endsAtInfinity > 1) return {};
    if (extent.endsAtInfinity) return Point3(extent.infinity);
    if (isZero(extent.length)) return {};
    Point3 center(1 / extent.length * extent.moment, 1);
    if (!normalize(4, center.x.v)) return {};
    return center;
}

// The end of a ray that lies in reach.
std::optional<Point3> originOfSubline(const Line3& line, const CurveSubset& subset)
{
    CurveParameter start, end;
    if (!subset.getEnds(start, end)) return {};
    const std::optional<Vec4> a = pointOf(line, start), b = pointOf(line, end);
    if (!a || !b) return {};
    const bool finiteA = !isZero((*a)[3]), finiteB = !isZero((*b)[3]);
    if (finiteA == finiteB) return {};
    return Point3(finiteA ? *a : *b);
}

// Writes the two ends of a part in one piece, of a line in the plane or in space.
template <class Line, class Subset, class Point> int getEndpoints(Line* line, Subset* subset, Point* start, Point* end)
{
    return guarded([&] {
        CurveParameter from, to;
        ObjectOf<Point> a, b;
        if (!in(subset).getEnds(from, to) || !in(line).getPointOnCurve(from.edge, from.t, a.x.v) ||
            !in(line).getPointOnCurve(to.edge, to.t, b.x.v))
            return 0;
        auto* second = out(end);
        *out(start) = a;
        *second = b;
        return 1;
    });
}

int setToFull(void* subset)
{
    return guarded([&] {
        mk_cast<CurveSubset>(subset)->setTo(true);
        return 0;
    });
}

int joinTwoPoints(sMKPoint3* a, sMKPoint3* b, sMKLine3* line, sMKLineSubset3* subset, bool ray)
{
    return guarded([&] { return std::max(sublineByTwoPoints(in(a), in(b), *out(line), *out(subset), ray), 0); });
}

// The edge and parameter of a stored place.
bool convertTToP(const Line3& line, const PointOnLineRep& stored, CurveParameter& place)
{
    const std::optional<Vec2> own = line.convertTToY(stored.t);
    return own && convertYToPOnLine(*own, place);
}

} // namespace

} // namespace mk

using namespace mk;

// All curve subsets are of one class; what differs is the topology on which they are made.
#define MK_CURVE_SUBSET(name, topology)                                                                                \
    sMK##name* MKCreate##name()                                                                                        \
    {                                                                                                                  \
        return guarded([] { return createHandle<sMK##name>(std::make_unique<CurveSubset>(topology())); });             \
    }                                                                                                                  \
    int MKSetToFull##name(sMK##name* subset)                                                                           \
    {                                                                                                                  \
        return setToFull(subset);                                                                                      \
    }                                                                                                                  \
    int MKCopy##name(sMK##name* source, sMK##name* destination)                                                        \
    {                                                                                                                  \
        return copyObject<CurveSubset>(source, destination);                                                           \
    }                                                                                                                  \
    int MKDestroy##name(sMK##name* subset)                                                                             \
    {                                                                                                                  \
        return destroyObject<CurveSubset>(subset);                                                                     \
    }
MK_CURVE_SUBSET(LineSubset2, lineTopology)
MK_CURVE_SUBSET(LineSubset3, lineTopology)
MK_CURVE_SUBSET(ConicSubset2, conicTopology)
MK_CURVE_SUBSET(ConicSubset3, conicTopology)
#undef MK_CURVE_SUBSET

int MKGetSegmentByTwoPoints3(sMKPoint3* a, sMKPoint3* b, sMKLine3* line, sMKLineSubset3* subset)
{
    return joinTwoPoints(a, b, line, subset, false);
}

int MKGetRayByTwoPoints3(sMKPoint3* a, sMKPoint3* b, sMKLine3* line, sMKLineSubset3* subset)
{
    return joinTwoPoints(a, b, line, subset, true);
}

int MKGetSegmentByPointAndVector3(sMKPoint3* point, sMKVector3* vector, sMKLine3* line, sMKLineSubset3* subset)
{
    return guarded(
        [&] { return std::max(sublineByPointAndVector(in(point), in(vector).v, *out(line), *out(subset)), 0); });
}

int MKGetLengthOfSubline3(sMKLine3* line, sMKLineSubset3* subset, sMKReal* length)
{
    if (!subset) return 0;
    return guarded([&] {
        const std::optional<double> sum = lengthOfSubline(in(line), in(subset));
        return assign(sum, &out(length)->value);
    });
}

int MKGetOriginOfSubline3(sMKLine3* line, sMKLineSubset3* subset, sMKPoint3* origin)
{
    return construct(origin, [&] { return originOfSubline(in(line), in(subset)); });
}

int MKGetIsobarycenterOfSubline3(sMKLine3* line, sMKLineSubset3* subset, sMKPoint3* center)
{
    return construct(center, [&] { return isobarycenterOfSubline(in(line), in(subset)); });
}

int MKGetEndpointsOfSubline3(sMKLine3* line, sMKLineSubset3* subset, sMKPoint3* start, sMKPoint3* end)
{
    return getEndpoints(line, subset, start, end);
}

int MKGetEndpointsOfSubline2(sMKLine2* line, sMKLineSubset2* subset, sMKPoint2* start, sMKPoint2* end)
{
    return getEndpoints(line, subset, start, end);
}

int MKIsParameterInLineSubset3(sMKLineParameter3* parameter, sMKLine3* line, sMKLineSubset3* subset)
{
    return guarded([&] {
        CurveParameter place;
        return convertTToP(in(line), in(parameter), place) && in(subset).getPointPosition(place) ? 1 : 0;
    });
}

int MKProjectParameterOnLineSubset3(sMKLineParameter3* parameter, sMKLineSubset3* subset, sMKLine3* line)
{
    return guarded([&] {
        CurveParameter place;
        if (!convertTToP(in(line), in(parameter), place)) return 0;
        if (in(subset).getPointPosition(place)) return 1; // and keeps its coordinates to the last bit
        if (!moveToNearestEnd(in(line), 3, in(subset), place)) return 0;
        const std::optional<Vec2> own = convertPToYOnLine(place.edge, place.t);
        return own ? assign(in(line).convertYToT(*own), &out(parameter)->t) : 0;
    });
}

int MKDiscretizeGraphicLine2(sMKLineSubset2* subset, sMKLine2* line, const MKGraphicDevice* device)
{
    return draw(subset, line, device);
}

int MKDiscretizeGraphicLine3(sMKLineSubset3* subset, sMKLine3* line, const MKGraphicDevice* device)
{
    return draw(subset, line, device);
}

int MKClipLineSubset2(sMKLineSubset2* subset, sMKLine2* line, sMKTransfo2* transfo)
{
    return clip(subset, line, transfo);
}

int MKClipLineSubset3(sMKLineSubset3* subset, sMKLine3* line, sMKTransfo3* transfo)
{
    return clip(subset, line, transfo);
}
