// Entry points: distances, angles, picking and clipping.

#include "subsets/handles.h"

using namespace mk;

namespace {

// Writes a measure when it is defined. 1 defined, 0 not, -1 bad handle.
template <class Measure> int measure(sMKReal* output, Measure value)
{
    // The measure comes as a callable so that the handle lookups in it run inside guarded as well.
    return guarded([&] { return assign(value(), &out(output)->value); });
}

// Gets a finished result, so nothing is written to the outputs while the foot is still being
// computed. Returns 1 when there is a foot and 0 when there is none.
int writeFoot(const std::optional<Foot>& foot, sMKPoint3* point, sMKReal* distance)
{
    // Both outputs are looked up before the foot is tested, so a handle is checked the same way
    // whether or not there is a foot. Without one their values stay as they were.
    Point3* to = out(point);
    double& value = out(distance)->value;
    if (!foot) return 0;
    *to = foot->point;
    value = foot->distance;
    return 1;
}

} // namespace

int MKGetDistanceBetweenTwoPoints2(sMKPoint2* p, sMKPoint2* q, sMKReal* distance)
{
    return measure(distance, [&] { return mk::distance(in(p), in(q)); });
}

// A point at the end of its segment is there but for rounding. Who divides by that would get a huge number.
int MKGetDistanceBetweenTwoPoints3(sMKPoint3* p, sMKPoint3* q, sMKReal* distance)
{
    return measure(distance, [&] {
        const auto found = mk::distance(in(p), in(q));
        // Testing found first keeps an undefined distance undefined: two equal points at infinity
        // don't get the distance 0.
        return found && arePointsEqual(in(p), in(q)) ? std::optional(0.) : found;
    });
}

int MKGetDistanceBetweenPointAndLine3(sMKPoint3* p, sMKLine3* line, sMKLineSubset3* subset, sMKPoint3* foot,
                                      sMKReal* distance)
{
    // A null subset stands for the whole line.
    return guarded([&] { return writeFoot(projectPointOnLine(in(p), in(line), inOrNull(subset)), foot, distance); });
}

int MKGetDistanceBetweenPointAndPlane3(sMKPoint3* p, sMKPlane3* plane, sMKPlaneSubset3* subset, sMKPoint3* foot,
                                       sMKReal* distance)
{
    return guarded([&] { return writeFoot(projectPointOnPlane(in(p), in(plane), inOrNull(subset)), foot, distance); });
}

int MKGetDistanceBetweenTwoLines3(sMKLine3* a, sMKLineSubset3* subsetA, sMKLine3* b, sMKLineSubset3* subsetB,
                                  sMKPoint3* onA, sMKPoint3* onB, sMKReal* distance)
{
    return guarded([&] {
        // The result is complete before the outputs are looked up, and they are written only when
        // it exists.
        const auto result = distanceBetweenTwoLines(in(a), in(b), inOrNull(subsetA), inOrNull(subsetB));
        Point3 *first = out(onA), *second = out(onB);
        double& value = out(distance)->value;
        if (!result) return 0;
        *first = result->onFirst;
        *second = result->onSecond;
        value = result->distance;
        return 1;
    });
}

int MKGetNearestPointInArray3(int n, sMKPoint3** points, sMKPoint3* reference, int* index)
{
    return guarded([&] {
        const HandleArray all(n, points);
        const Point3& from = in(reference);
        // Stays -1 when no distance is defined, as with an empty array or a reference point at
        // infinity.
        int nearest = -1;
        double shortest = 0;
        for (int i = 0; i < n; i++) {
            const auto d = distance(from, all[i]);
            // The strict comparison keeps the first of equally near points: the distances 5, 3, 3
            // give index 1. Points without a distance are passed over.
            if (!d || (nearest >= 0 && !(*d < shortest))) continue;
            nearest = i;
            shortest = *d;
        }
        // Written on failure too, then with -1, unlike in MKPickPointInArray3, which leaves the
        // index alone when nothing is hit. The caller may pass null for it.
        if (index) *index = nearest;
        return nearest >= 0 ? 1 : 0;
    });
}

int MKGetAngleByThreePoints3(sMKPoint3* vertex, sMKPoint3* p, sMKPoint3* q, int degrees, sMKReal* angle)
{
    return measure(angle, [&] { return angleByThreePoints(in(vertex), in(p), in(q), degrees); });
}

int MKGetAngleByLineAndPlane3(sMKLine3* line, sMKPlane3* plane, int degrees, sMKReal* angle)
{
    return measure(angle, [&] { return angleByLineAndPlane(in(line), in(plane), degrees); });
}

// ---- picking

int MKPickPointInArray3(int n, sMKPoint3** points, sMKPickingRay* ray, int* index)
{
    return guarded([&] {
        const HandleArray all(n, points);
        // An incomplete ray counts as a miss, not as an error.
        if (!ray || !ray->origin || !ray->direction) return 0;
        int picked = -1; // each pick shortens the ray's reach, so the last one is the nearest
        // The loop can't stop at the first hit, because a later point may lie nearer to the origin
        // of the ray.
        for (int i = 0; i < n; i++)
            if (pick(all[i], *ray)) picked = i;
        if (picked < 0) return 0;
        if (index) *index = picked;
        return 1;
    });
}

int MKPickPointOnLine2(sMKLine2* line, sMKPickingRay* ray, sMKLineParameter2* parameter)
{
    return guarded([&] { return in(line).pickPointOnCurve(ray, *out(parameter)); });
}

int MKPickPointOnLine3(sMKLine3* line, sMKPickingRay* ray, sMKLineParameter3* parameter)
{
    return construct(parameter, [&] { return placeAt<PointOnLineRep>(in(line), in(line).pick(ray)); });
}

int MKPickPointOnPlane3(sMKPlane3* plane, sMKPickingRay* ray, sMKPlaneParameter3* parameter)
{
    return construct(parameter, [&] { return placeAt<PointOnPlaneRep>(in(plane), in(plane).pick(ray)); });
}

// ---- clipping

int MKClipPoint2(sMKPoint2* point, sMKTransfo2* clip)
{
    // The first argument counts homogeneous coordinates, the weight included, so 3 tests x and y
    // here, and 4 adds z in MKClipPoint3. A point whose image has no finite place is reported as
    // not in the volume.
    return guarded([&] { return isInClipVolume(3, in(point).x.v, in(clip).m); });
}

int MKClipPoint3(sMKPoint3* point, sMKTransfo3* clip)
{
    return guarded([&] { return isInClipVolume(4, in(point).x.v, in(clip).m); });
}
