// Entry points: what is built from points, lines and planes, and what lies on what. A construction answers 1 when it is
// defined, 0 when not; the output then keeps its value.

#include "linear/handles.h"

using namespace mk;

// ---- equality and incidence

int MKArePointsEqual1(sMKPoint1* a, sMKPoint1* b)
{
    // Reading the handles inside the lambda puts in() under the control of guarded(); outside, it
    // would run before guarded() starts. The other tests follow the same pattern.
    return guarded([&] { return arePointsEqual(in(a), in(b)); });
}

int MKArePointsEqual2(sMKPoint2* a, sMKPoint2* b)
{
    return guarded([&] { return arePointsEqual(in(a), in(b)); });
}

int MKArePointsEqual3(sMKPoint3* a, sMKPoint3* b)
{
    return guarded([&] { return arePointsEqual(in(a), in(b)); });
}

int MKAreLinesEqual2(sMKLine2* a, sMKLine2* b)
{
    return guarded([&] { return areLinesEqual(in(a), in(b)); });
}

int MKAreLinesEqual3(sMKLine3* a, sMKLine3* b)
{
    return guarded([&] { return areLinesEqual(in(a), in(b)); });
}

int MKArePlanesEqual3(sMKPlane3* a, sMKPlane3* b)
{
    return guarded([&] { return arePlanesEqual(in(a), in(b)); });
}

int MKIsPointOnLine2(sMKPoint2* p, sMKLine2* line)
{
    return guarded([&] { return isPointOnLine(in(p), in(line)); });
}

int MKIsPointOnLine3(sMKPoint3* p, sMKLine3* line)
{
    return guarded([&] { return isPointOnLine(in(p), in(line)); });
}

int MKIsPointOnPlane3(sMKPoint3* p, sMKPlane3* plane)
{
    return guarded([&] { return isPointOnPlane(in(p), in(plane)); });
}

int MKIsLineOnPlane3(sMKLine3* line, sMKPlane3* plane)
{
    return guarded([&] { return isLineOnPlane(in(line), in(plane)); });
}

int MKAreLinesCoplanar3(sMKLine3* a, sMKLine3* b)
{
    return guarded([&] { return areLinesCoplanar(in(a), in(b)); });
}

// ---- in the plane

int MKGetLineByTwoPoints2(sMKPoint2* p, sMKPoint2* q, sMKLine2* line)
{
    return construct(line, [&] { return lineByTwoPoints(in(p), in(q)); });
}

int MKGetLineByPointAndVector2(sMKPoint2* p, sMKVector2* v, sMKLine2* line)
{
    return construct(line, [&] { return lineByPointAndVector(in(p), in(v).v); });
}

int MKGetPointByTwoLines2(sMKLine2* a, sMKLine2* b, sMKPoint2* point)
{
    return construct(point, [&] { return pointByTwoLines(in(a), in(b)); });
}

int MKGetPointAtInfinity2(sMKLine2* line, sMKPoint2* point)
{
    return construct(point, [&] { return pointAtInfinity(in(line)); });
}

// The normal of a line of the plane has never been given; callers are told so.
int MKGetPolarPointAtInfinity2(sMKLine2* line, sMKPoint2* point)
{
    return construct(point, [&]() -> std::optional<Point2> {
        // The result isn't needed, but the handle is still read, as in the other constructions,
        // before the answer is that there is no point.
        in(line);
        return std::nullopt;
    });
}

int MKGetMiddleOfTwoPoints2(sMKPoint2* p, sMKPoint2* q, sMKPoint2* middle)
{
    return construct(middle, [&] { return middlePoint(in(p), in(q)); });
}

int MKGetPointSumOfPointAndVector2(sMKPoint2* p, sMKVector2* v, sMKPoint2* sum)
{
    return construct(sum, [&] { return std::optional(translatePoint(in(p), in(v).v)); });
}

// ---- in space

int MKGetMiddleOfTwoPoints3(sMKPoint3* p, sMKPoint3* q, sMKPoint3* middle)
{
    return construct(middle, [&] { return middlePoint(in(p), in(q)); });
}

int MKGetPointSumOfPointAndVector3(sMKPoint3* p, sMKVector3* v, sMKPoint3* sum)
{
    return construct(sum, [&] { return std::optional(translatePoint(in(p), in(v).v)); });
}

int MKGetPointByThreePlanes3(sMKPlane3* a, sMKPlane3* b, sMKPlane3* c, sMKPoint3* point)
{
    // Needs rank 3 from cbasis: planes through one line have rank 2 and give no point. The planes
    // x = 0, y = 0 and x + y = 1 do have rank 3 and meet at infinity, in the direction of z.
    return construct(point, [&] { return pointByThreePlanes(in(a), in(b), in(c)); });
}

int MKGetPointByLineAndPlane3(sMKPlane3* plane, sMKLine3* line, sMKPoint3* point)
{
    // The handles come plane first, the function takes the line first. A line in the plane gives
    // no point, a parallel one outside it a point at infinity.
    return construct(point, [&] { return pointByLineAndPlane(in(line), in(plane)); });
}

int MKGetPointByTwoCoplanarLines3(sMKLine3* a, sMKLine3* b, sMKPoint3* point)
{
    // pointByTwoCoplanarLines doesn't test its condition: for skew lines it would still return a
    // point, the one where b meets some plane through a.
    return construct(
        point, [&] { return areLinesCoplanar(in(a), in(b)) ? pointByTwoCoplanarLines(in(a), in(b)) : std::nullopt; });
}

int MKGetPointAtInfinity3(sMKLine3* line, sMKPoint3* point)
{
    return construct(point, [&] { return pointAtInfinity(in(line)); });
}

int MKGetPolarPointAtInfinity3(sMKPlane3* plane, sMKPoint3* point)
{
    return construct(point, [&] { return polarPointAtInfinity(in(plane)); });
}

int MKGetPolarPointAtInfinityOnPlane3(sMKPlane3* plane, sMKLine3* line, sMKPoint3* point)
{
    return construct(point, [&] { return polarPointAtInfinity(in(plane), in(line)); });
}

int MKGetPointOnLineFromPointAndArcLength3(sMKLine3* line, sMKPoint3* p, sMKReal* length, sMKPoint3* point)
{
    // The length is signed and counted along the direction that pointAtInfinity gives for the
    // line. The walk starts at p itself, so the result lies on the line only if p does.
    return construct(point, [&] { return getPointOnLineFromPointAndArcLength(in(line), in(p), in(length).value); });
}

int MKGetLineByTwoPoints3(sMKPoint3* p, sMKPoint3* q, sMKLine3* line)
{
    return construct(line, [&] { return lineByTwoPoints(in(p), in(q)); });
}

int MKGetLineByPointAndVector3(sMKPoint3* p, sMKVector3* v, sMKLine3* line)
{
    return construct(line, [&] { return lineByPointAndVector(in(p), in(v).v); });
}

int MKGetLineByTwoPlanes3(sMKPlane3* a, sMKPlane3* b, sMKLine3* line)
{
    return construct(line, [&] { return lineByTwoPlanes(in(a), in(b)); });
}

int MKGetLineAtInfinity3(sMKPlane3* plane, sMKLine3* line)
{
    return construct(line, [&] { return lineAtInfinity(in(plane)); });
}

int MKGetPolarLineAtInfinity3(sMKLine3* line, sMKLine3* polar)
{
    return construct(polar, [&] { return polarLineAtInfinity(in(line)); });
}

int MKGetPlaneByThreePoints3(sMKPoint3* p, sMKPoint3* q, sMKPoint3* r, sMKPlane3* plane)
{
    return construct(plane, [&] { return planeByThreePoints(in(p), in(q), in(r)); });
}

int MKGetPlaneByLineAndPoint3(sMKPoint3* p, sMKLine3* line, sMKPlane3* plane)
{
    return construct(plane, [&] { return planeByLineAndPoint(in(line), in(p)); });
}

int MKGetPlanePerpendicularToLineByPoint3(sMKLine3* line, sMKPoint3* p, sMKPlane3* plane)
{
    return construct(plane, [&] { return perpendicularPlane(in(line), in(p)); });
}

int MKGetPlaneByPointAndNormal3(sMKPoint3* p, const double* normal, double turn, sMKPlane3* plane)
{
    // The normal is a plain pointer, not a handle, so null is answered here. The turn is in
    // radians, unlike the degrees of concatRotation, and rotates the axes within the plane, not
    // the plane itself: for the normal (0, 0, 1) and turn 0 the first axis is (1, 0, 0).
    return normal ? construct(plane, [&] { return planeByPointAndNormal(in(p), xyz(normal), turn); }) : -1;
}

int MKGetPlaneByTwoCoplanarLines3(sMKLine3* a, sMKLine3* b, sMKPlane3* plane)
{
    // Tested first because planeByTwoCoplanarLines relies on it: lines with a finite common point
    // span the plane by their directions, parallel ones by b and a point of a.
    return construct(
        plane, [&] { return areLinesCoplanar(in(a), in(b)) ? planeByTwoCoplanarLines(in(a), in(b)) : std::nullopt; });
}

int MKGetBisectorPlaneByThreePoints3(sMKPoint3* a, sMKPoint3* vertex, sMKPoint3* c, sMKPlane3* plane)
{
    // Only the directions from the vertex count, not the distances: vertex (0, 0, 0), a = (5, 0,
    // 0) and c = (0, 2, 0) lead to the unit points (1, 0, 0) and (0, 1, 0), and so to the plane x
    // = y. With the vertex at infinity the result is the plane midway between two parallel lines.
    return construct(plane, [&] { return planeBisectorByThreePoints(in(a), in(vertex), in(c)); });
}

// ---- systems of many points or lines

// All lines through point 0 and another point are the same one, or there is none.
int MKGetLineByPoints2(int n, sMKPoint2** points, sMKLine2* line)
{
    if (n < 0) return -1;
    return construct(line, [&]() -> std::optional<Line2> {
        const HandleArray all(n, points);
        std::optional<Line2> common;
        // Points that give no line with point 0 are passed over until one does. With n below 2
        // neither loop runs and there is no line.
        for (int i = 1; i < n && !common; i++) common = lineByTwoPoints(all[0], all[i]);
        // Starts again at 1, so that points passed over above are tested too; a single one off the
        // line voids the result.
        for (int i = 1; i < n && common; i++)
            if (!isPointOnLine(all[i], *common)) common.reset();
        return common;
    });
}

int MKGetPointByLines2(int n, sMKLine2** lines, sMKPoint2* point)
{
    if (n < 0) return -1;
    return construct(point, [&]() -> std::optional<Point2> {
        const HandleArray all(n, lines);
        if (n < 2) return std::nullopt;
        auto common = pointByTwoLines(all[0], all[1]);
        for (int i = 2; i < n && common; i++)
            if (!isPointOnLine(*common, all[i])) common.reset();
        return common;
    });
}

namespace {

// How many of the unit vectors vector(0) to vector(n - 1) are independent. Each round takes the one that is farthest
// from the span of those taken before, so the order doesn't matter.
template <int N, class Vectors> int rank(int n, Vectors vector)
{
    Vec<N> basis[N];
    for (int found = 0; found < N; found++) {
        Vec<N> best{};
        double farthest = 0;
        for (int i = 0; i < n; i++) {
            Vec<N> rest = vector(i);
            // Projects the current rest, not the original vector, onto each basis vector, which
            // keeps rounding errors small. With (1, 0, 0) taken, (0.6, 0.8, 0) leaves (0, 0.8, 0),
            // size 0.8.
            for (int j = 0; j < found; j++) rest = rest - dot(rest, basis[j]) * basis[j];
            const double size = length(rest);
            if (size > farthest) {
                farthest = size;
                best = rest;
            }
        }
        const auto unit = normalized(best);
        // Even the largest rest is negligible, so the other vectors lie in the span as well. If no
        // rest was above zero, best is still the zero vector and the search ends here too.
        if (!unit) return found;
        basis[found] = *unit;
    }
    return N;
}

} // namespace

// Points that could always be independent count as such, wherever they are.
int MKGetPointSystemRank2(int n, sMKPoint2** points)
{
    if (n < 1) return -1;
    return guarded([&] {
        const HandleArray all(n, points);
        // From three points on the rank is measured: 1 when all coincide, 2 when they lie on one
        // line, otherwise 3.
        return n <= 2 ? n : rank<3>(n, [&](int i) { return all[i].x; });
    });
}

int MKGetPointSystemRank3(int n, sMKPoint3** points)
{
    if (n < 1) return -1;
    return guarded([&] {
        const HandleArray all(n, points);
        // From four points on the rank is measured: 1 for a single place, 2 for a line, 3 for a
        // plane, otherwise 4.
        return n <= 3 ? n : rank<4>(n, [&](int i) { return all[i].x; });
    });
}

int MKGetLineSystemRank2(int n, sMKLine2** lines)
{
    if (n < 1) return -1;
    return guarded([&] {
        const HandleArray all(n, lines);
        // Two lines are already compared, so a line given twice has rank 1. Different lines
        // through one point, or all parallel, have rank 2, others 3.
        return n == 1 ? 1 : rank<3>(n, [&](int i) { return all[i].coordinates; });
    });
}
