// The entry points on parts of planes: corners and sides of a polygon, measures, and the way back onto a part.

#include "subsets/handles.h"
#include <algorithm>

namespace mk {

namespace {

constexpr int face = PolygonalSurfaceSubset::PolygonFace;

// A corner of a polygon in space, of weight 1.
std::optional<Point3> cornerPoint(const Plane3& plane, const PolygonalSurfaceSubset& subset, int corner)
{
    // The index isn't checked here, so callers keep it between 0 and cornerCount() - 1. The result
    // is empty when the plane gives no point or the weight can't be divided out.
    const Vec2& place = subset.corners[corner];
    Point3 point;
    if (!plane.getPointOnSurface(face, place[0], place[1], point.x.v) || !hnormalize(4, point.x.v)) return {};
    return point;
}

std::optional<SurfaceParameter> convertTToP(const Plane3& plane, const PointOnPlaneRep& stored)
{
    // Stored parameters hold t, while regions are asked by face, u and v; the way between them
    // leads through the plane's own coordinates. Either step can fail, and then there is no place.
    const std::optional<Vec3> own = plane.convertTToY(stored.t);
    SurfaceParameter place;
    if (!own || !convertYToPOnPlane(*own, place)) return {};
    return place;
}

// The corner nearest to a point of the plane, measured in the plane. Corners that the region doesn't touch, such as the
// tip of a spike without width, can't be found.
std::optional<int> nearestCorner(const Plane3& plane, const PolygonalSurfaceSubset& subset, const Point3& point)
{
    const std::optional<Vec3> own = plane.convertXToY(point.x);
    // A zero third coordinate puts the place at infinity for face 2, where the corners are kept,
    // and the division below would have no meaning.
    if (!own || isZero((*own)[2])) return {};
    const Vec2 place = {(*own)[0] / (*own)[2], (*own)[1] / (*own)[2]};
    const auto distance = [&](const Vec2& corner) { return length(corner - place); };
    const auto nearest = std::min_element(subset.corners.begin(), subset.corners.end(),
                                          [&](const Vec2& a, const Vec2& b) { return distance(a) < distance(b); });
    // A region without corners gives -1, while a point without a finite place gives an empty
    // result. Callers treat both as not found.
    if (nearest == subset.corners.end()) return -1;
    // The triangulation is asked for its id at that place, instead of taking the position in the
    // list, so that corners sharing a place get one common answer.
    return subset.faces[face].cornerAt(*nearest);
}

// The values double as return codes of the entry points, since writeMeasure passes them on as int.
enum Measured { failed = -1, infinite = 0, finite = 1 };

Measured measureArea(const Plane3& plane, const PolygonalSurfaceSubset& subset, double& area)
{
    PolygonGeometricAreaProcessor sum(plane);
    subset.processTriangles(sum);
    if (!sum.ok) return failed;
    // Once a triangle fails or reaches infinity the processor adds nothing more, so its area is
    // only a partial sum and must not be handed out.
    if (sum.infinite) return infinite;
    area = sum.area;
    return finite;
}

Measured measureBorder(const Plane3& plane, const PolygonalSurfaceSubset& subset, double& length)
{
    Measured result = finite;
    double sum = 0;
    if (subset.kind == SubplaneCollapsedPolygon) { // its sides enclose nothing, and are no border
        // Stretches that are run through twice count twice: corners at u = 0, 3 and 1 on one line
        // give 3 + 2 + 1 = 6.
        for (int i = 0; i < subset.cornerCount(); i++)
            sum += mk::length(subset.corners[subset.nextCorner(i)] - subset.corners[i]);
        length = sum;
        return finite;
    }
    for (size_t i = 0; i < subset.faces.size(); i++) {
        subset.faces[i].genBorderEdges([&](const BorderEdge& edge) {
            Vec4 a, b;
            // The callback has no way to end the walk, so it skips the remaining edges, and the
            // first failed or infinite result stands.
            if (result != finite) return;
            if (!plane.getPointOnSurface(int(i), edge.a[0], edge.a[1], a.v) ||
                !plane.getPointOnSurface(int(i), edge.b[0], edge.b[1], b.v)) {
                result = failed;
                return;
            }
            // Between ends whose weights differ in sign the edge runs through infinity.
            const bool crossesInfinity = (a[3] < 0) != (b[3] < 0);
            // The signs must be compared before hnormalize divides the weights out; afterwards
            // both weights are 1 and an edge through infinity would look like an ordinary one.
            if (crossesInfinity || !hnormalize(4, a.v) || !hnormalize(4, b.v))
                result = infinite;
            else
                sum += mk::length(xyz(b.v) - xyz(a.v));
        });
    }
    if (result == finite) length = sum;
    return result;
}

// The measure of a part as an entry point gives it: 0 in the real for an infinite one.
template <class Measure> int writeMeasure(sMKPlane3* plane, sMKPlaneSubset3* subset, sMKReal* real, Measure measure)
{
    return guarded([&] {
        double value = 0;
        const int result = measure(in(plane), in(subset), value);
        // A failed measure also leaves the starting 0 in the real, so only the return value tells
        // it from an infinite one.
        out(real)->value = value;
        return result;
    });
}

std::optional<int> pickCorner(const Plane3& plane, const PolygonalSurfaceSubset& subset, sMKPickingRay& ray)
{
    std::optional<int> picked;
    for (int i = 0; i < subset.cornerCount(); i++) {
        const std::optional<Point3> corner = cornerPoint(plane, subset, i);
        // The search goes on after a hit, so the last corner that pick accepts wins. Corners
        // without a finite place are passed over.
        if (corner && pick(*corner, ray)) picked = i;
    }
    if (!picked) return {};
    const int first = subset.faces[face].cornerAt(subset.corners[*picked]); // of corners that share a place
    // Where the triangulation holds no corner at that place, the index from the list stands.
    return first < 0 ? *picked : first;
}

// The ray is first brought to a point of the plane, then the border edge nearest to that point is
// taken. No distance limit applies, and the point need not lie in the region.
std::optional<int> pickSide(const Plane3& plane, const PolygonalSurfaceSubset& subset, sMKPickingRay& ray)
{
    SurfaceParameter hit;
    Vec4 point;
    if (!subset.isPolygon() || !plane.pickPointOnSurface(&ray, hit) ||
        !plane.getPointOnSurface(hit.face, hit.u, hit.v, point.v) || !hnormalize(4, point.v))
        return {};
    const std::optional<PolygonalSurfaceSubset::BorderPick> nearest = subset.pickBorderEdge(plane, xyz(point.v));
    // A border edge with a negative id belongs to no side of the polygon, so nothing is picked
    // even when it is the nearest.
    if (!nearest || nearest->id < 0) return {};
    return nearest->id;
}

} // namespace

} // namespace mk

using namespace mk;

sMKPlaneSubset3* MKCreatePlaneSubset3()
{
    // A new subset covers the whole plane, because its constructor calls setToFull.
    return guarded([] { return createHandle<sMKPlaneSubset3>(std::make_unique<PolygonalSurfaceSubset>()); });
}

int MKDestroyPlaneSubset3(sMKPlaneSubset3* subset)
{
    return destroyObject<PolygonalSurfaceSubset>(subset);
}

int MKCopyPlaneSubset3(sMKPlaneSubset3* source, sMKPlaneSubset3* destination)
{
    return copyObject<PolygonalSurfaceSubset>(source, destination);
}

int MKSetToFullPlaneSubset3(sMKPlaneSubset3* subset)
{
    return guarded([&] {
        out(subset)->setToFull();
        // Success is 0 here, unlike the 1 of the entry points that hand out corners.
        return 0;
    });
}

// ---- corners and sides

int MKGetNumberOfSubplaneVertices3(sMKPlane3* plane, sMKPlaneSubset3* subset, int* count)
{
    return guarded([&] {
        in(plane);
        // A region without corners is no failure: the count is 0 and the return value still 1.
        const int corners = in(subset).cornerCount();
        if (!count) return -1;
        *count = corners;
        return 1;
    });
}

int MKGetCoordinatesOfSubplaneVertices3(int n, sMKPlane3* plane, sMKPlaneSubset3* subset, sMKPoint3** points)
{
    return guarded([&] {
        const Plane3& carrier = in(plane);
        const PolygonalSurfaceSubset& region = in(subset);
        // A smaller n than the corner count is accepted and gives the first n corners.
        if (n < 0 || n > region.cornerCount() || region.corners.empty()) return 0;
        const HandleArray all(n, points);
        // This pass only checks, so that a corner without a finite place is noticed before the
        // first point is overwritten.
        for (int i = 0; i < n; i++)
            if (!cornerPoint(carrier, region, i)) return 0;
        for (int i = 0; i < n; i++) *out(points[i]) = *cornerPoint(carrier, region, i);
        return 1;
    });
}

int MKGetSubplaneVertex3(sMKPlane3* plane, sMKPlaneSubset3* subset, int index, sMKPoint3* vertex)
{
    return guarded([&] {
        const Plane3& carrier = in(plane);
        const PolygonalSurfaceSubset& region = in(subset);
        const int count = region.cornerCount();
        if (count == 0) return 0;
        // The index wraps around in both directions. The remainder of a negative number is
        // negative in C++, hence the added count: with 5 corners, -1 becomes 4 and 7 becomes 2.
        std::optional<Point3> corner = cornerPoint(carrier, region, (index % count + count) % count);
        if (!corner || !normalize(4, corner->x.v)) return 0;
        return assign(corner, out(vertex));
    });
}

int MKGetSubplaneEdge3(sMKPlane3* plane, sMKPlaneSubset3* subset, int index, sMKLine3* line, sMKLineSubset3* segment)
{
    return guarded([&] {
        const Plane3& carrier = in(plane);
        const PolygonalSurfaceSubset& region = in(subset);
        // Sides don't wrap as the corners of MKGetSubplaneVertex3 do; an index out of range gives
        // 0.
        if (index < 0 || index >= region.cornerCount()) return 0;
        const std::optional<Point3> a = cornerPoint(carrier, region, index);
        // The next corner stays within its own loop: in {6/2}, with loops of 3, side 2 ends at
        // corner 0 and side 5 at corner 3.
        const std::optional<Point3> b = cornerPoint(carrier, region, region.nextCorner(index));
        return a && b ? std::max(sublineByTwoPoints(*a, *b, *out(line), *out(segment), false), 0) : 0;
    });
}

int MKGetNearestSubplaneVertex3(sMKPlane3* plane, sMKPlaneSubset3* subset, sMKPoint3* point, int* index)
{
    return guarded([&] {
        if (!index) return -1;
        const std::optional<int> corner = nearestCorner(in(plane), in(subset), in(point));
        // The corner found can be -1, so having a value is not enough for success.
        return assign(corner, index) && *index >= 0 ? 1 : 0;
    });
}

int MKGetNearestSubplaneEdge3(sMKPlane3* plane, sMKPlaneSubset3* subset, sMKPoint3* first, sMKPoint3* second,
                              int* index)
{
    return guarded([&] {
        if (!index) return -1;
        const Plane3& carrier = in(plane);
        const PolygonalSurfaceSubset& region = in(subset);
        const int a = nearestCorner(carrier, region, in(first)).value_or(-1);
        const int b = nearestCorner(carrier, region, in(second)).value_or(-1);
        if (a < 0 || b < 0) return 0;
        // A side has the index of its starting corner, whichever order the two points come in: in
        // a pentagon, corners 0 and 4 give side 4. Corners that aren't neighbours leave *index
        // unchanged.
        if (region.nextCorner(a) == b)
            *index = a;
        else if (region.nextCorner(b) == a)
            *index = b;
        else
            return 0;
        return 1;
    });
}

int MKPickSubplaneElement3(sMKPlane3* plane, sMKPlaneSubset3* subset, int mode, sMKPickingRay* ray, int* index)
{
    return guarded([&] {
        const Plane3& carrier = in(plane);
        const PolygonalSurfaceSubset& region = in(subset);
        // An unknown mode is refused before *index is touched; from then on *index is -1 until
        // something is picked.
        if (mode != MK_CORNER && mode != MK_EDGE) return -1;
        if (!index) return 0;
        *index = -1;
        if (!ray) return 0;
        return assign(mode == MK_CORNER ? pickCorner(carrier, region, *ray) : pickSide(carrier, region, *ray), index);
    });
}

// ---- measures

int MKGetSubplaneXYZBoundingBox(sMKPlane3* plane, sMKPlaneSubset3* subset, double* minimum, double* maximum)
{
    return guarded([&] {
        const Plane3& carrier = in(plane);
        const PolygonalSurfaceSubset& region = in(subset);
        // Sectors and half-planes have no corners and so get no box. For a polygon the corners
        // suffice, as none of its points lies beyond them along an axis.
        if (region.corners.empty()) return 0;
        Vec3 low, high;
        for (int i = 0; i < region.cornerCount(); i++) {
            const std::optional<Point3> corner = cornerPoint(carrier, region, i);
            if (!corner) return 0;
            for (int axis = 0; axis < 3; axis++) {
                const double x = corner->x[axis];
                low[axis] = i == 0 ? x : std::min(low[axis], x);
                high[axis] = i == 0 ? x : std::max(high[axis], x);
            }
        }
        // The caller's arrays, with room for three numbers each, are written only after every
        // corner has been found.
        std::copy_n(low.v, 3, minimum);
        std::copy_n(high.v, 3, maximum);
        return 1;
    });
}

int MKGetAreaOfSubplane3(sMKPlane3* plane, sMKPlaneSubset3* subset, int method, sMKReal* area)
{
    // Any method but 0 is refused, and the real then keeps its value.
    return method == 0 ? writeMeasure(plane, subset, area, measureArea) : -1;
}

int MKGetLengthOfSubplane3(sMKPlane3* plane, sMKPlaneSubset3* subset, sMKReal* length)
{
    return writeMeasure(plane, subset, length, measureBorder);
}

// ---- places

int MKIsParameterInPlaneSubset3(sMKPlaneParameter3* parameter, sMKPlane3* plane, sMKPlaneSubset3* subset)
{
    return guarded([&] {
        const std::optional<SurfaceParameter> place = convertTToP(in(plane), in(parameter));
        return place && in(subset).contains(*place) ? 1 : 0;
    });
}

int MKProjectParameterOnPlaneSubset3(sMKPlaneParameter3* parameter, sMKPlaneSubset3* subset, sMKPlane3* plane)
{
    return guarded([&] {
        // This is a working copy; the caller's parameter changes only in the last step, after the
        // projection and the conversion back have succeeded.
        std::optional<SurfaceParameter> place = convertTToP(in(plane), in(parameter));
        if (!place) return 0;
        if (in(subset).contains(*place)) return 1; // and keeps its coordinates to the last bit
        if (!in(subset).project(in(plane), *place)) return 0;
        const std::optional<Vec3> own = convertPToYOnPlane(place->face, place->u, place->v);
        return own ? assign(in(plane).convertYToT(*own), &out(parameter)->t) : 0;
    });
}
