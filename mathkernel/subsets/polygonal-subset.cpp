/*
 * Keeps a region of a plane as three triangulations, one for each chart, and answers questions
 * about it from them. Cuts are applied to all three charts alike, so that together they go on
 * describing one region. A place outside is projected by measuring the border in space, with the
 * plane that the caller passes in, and turning the nearest point back into a parameter. Areas are
 * gathered by handing each triangle, with its chart, to a processor.
 */
#include "subsets/polygonal-subset.h"
#include <utility>

namespace mk {

PolygonalSurfaceSubset::PolygonalSurfaceSubset()
{
    setToFull();
}

PolygonalSurfaceSubset& PolygonalSurfaceSubset::operator=(const PolygonalSurfaceSubset& other)
{
    // All memory is taken before anything changes.
    for (std::size_t i = 0; i < faces.size(); i++) faces[i].reserve(other.faces[i]);
    // Without this, memory could run out after the faces were replaced, leaving new faces with old
    // corners.
    corners.reserve(other.corners.size());
    faces = other.faces;
    kind = other.kind;
    corners = other.corners;
    loopLength = other.loopLength;
    return *this;
}

void PolygonalSurfaceSubset::setToFull()
{
    // These squares reach every place: dividing by the coordinate of largest size leaves the other
    // two between -1 and 1. Own coordinates (2, -4, 1) fall in face 1 at u = -0.25, v = -0.5.
    for (Triangulation& face : faces) face.initialize(-1, -1, 1, 1);
    kind = SubplaneNone;
    corners.clear();
    // nextCorner divides by this length, so it may be called only while there are corners.
    loopLength = 0;
}

void PolygonalSurfaceSubset::keepSameSide(const Vec3& first, const Vec3& second)
{
    for (int k = 0; k < static_cast<int>(faces.size()); k++) {
        // In face k the own coordinates are y_k = 1, y_(k+1) = u and y_(k+2) = v.
        const auto chartLine = [k](const Vec3& form) { return Vec3{form[(k + 1) % 3], form[(k + 2) % 3], form[k]}; };
        faces[k].processTwoQuads(chartLine(first), chartLine(second));
    }
}

bool PolygonalSurfaceSubset::contains(const SurfaceParameter& parameter) const
{
    if (parameter.face < 0 || parameter.face >= static_cast<int>(faces.size())) return false;
    if (!isPolygon()) return faces[parameter.face].contains({parameter.u, parameter.v});
    // A polygon lies in face 2 alone, so places of other faces are carried over: face 0 with u =
    // 1, v = 0.5 is (1, 1, 0.5) and becomes (2, 2). Places at infinity fail and count as outside.
    std::optional<Vec3> Y = convertPToYOnPlane(parameter.face, parameter.u, parameter.v);
    return Y && hnormalize(3, Y->v) && faces[PolygonFace].contains({(*Y)[0], (*Y)[1]});
}

namespace {

// The place nearest to `target` on the straight way between two homogeneous points of a region. Where one of them lies
// at infinity, the way is a ray from the other.
std::optional<Vec3> nearestBetween(Vec4 a, Vec4 b, const Vec3& target)
{
    if (isZero(a[3])) std::swap(a, b);
    if (isZero(a[3])) return std::nullopt;
    const Vec3 start = (1 / a[3]) * xyz(a.v);
    const bool isRay = isZero(b[3]);
    // A negative weight of the finite end reverses the ray, because dividing by that weight turns
    // the other end's direction round.
    const Vec3 way = isRay ? (a[3] < 0 ? -1.0 : 1.0) * xyz(b.v) : (1 / b[3]) * xyz(b.v) - start;
    const double square = dot(way, way);
    if (square == 0) return start;
    double t = dot(target - start, way) / square;
    if (t < 0) t = 0;
    // Beyond the far end the end itself is nearest: from 0 along (4, 0, 0), the target (6, 1, 0)
    // gives t = 24 / 16 = 1.5, cut to 1. A ray has no far end.
    if (t > 1 && !isRay) t = 1;
    return start + t * way;
}

} // namespace

std::optional<PolygonalSurfaceSubset::BorderPick> PolygonalSurfaceSubset::pickBorderEdge(const Plane3& plane,
                                                                                         const Vec3& target) const
{
    std::optional<BorderPick> best;
    for (int face = 0; face < static_cast<int>(faces.size()); face++) {
        faces[face].genBorderEdges([&](const BorderEdge& edge) {
            Vec4 a, b;
            if (!plane.getPointOnSurface(face, edge.a[0], edge.a[1], a.v)) return;
            if (!plane.getPointOnSurface(face, edge.b[0], edge.b[1], b.v)) return;
            const std::optional<Vec3> point = nearestBetween(a, b, target);
            if (!point) return;
            const double distance = length(*point - target);
            if (!best || distance < best->distance) best = BorderPick{*point, distance, edge.id};
        });
    }
    return best;
}

bool PolygonalSurfaceSubset::project(const Plane3& plane, SurfaceParameter& parameter) const
{
    if (contains(parameter)) return true;
    Vec4 target;
    if (!plane.getPointOnSurface(parameter.face, parameter.u, parameter.v, target.v)) return false;
    // A target at infinity has no distance to the border, so it can't be projected.
    if (!hnormalize(4, target.v)) return false;
    const std::optional<BorderPick> nearest = pickBorderEdge(plane, xyz(target.v));
    if (!nearest) return false;
    const Vec4 point{nearest->point[0], nearest->point[1], nearest->point[2], 1};
    return plane.getPointParameter(point.v, parameter);
}

void PolygonalSurfaceSubset::processTriangles(TriangleProcessor& processor) const
{
    for (int face = 0; face < static_cast<int>(faces.size()); face++) faces[face].genTriangles(processor, face);
}

void PolygonGeometricAreaProcessor::process3(const Triangle& triangle, int face)
{
    if (!ok || infinite) return;
    Vec4 corners[3];
    for (int i = 0; i < 3; i++) {
        const double* uv = triangle.points + 2 * i;
        ok = ok && triangle.kind == 2 && plane_.getPointOnSurface(face, uv[0], uv[1], corners[i].v);
    }
    if (!ok) return;
    // Corners whose weights have opposite signs have infinity between them.
    for (const Vec4& corner : corners) infinite = infinite || sign(corner[3]) * sign(corners[0][3]) <= 0;
    // This must precede the division by the weights, which would hide the difference in sign.
    if (infinite) return;
    for (Vec4& corner : corners) hnormalize(4, corner.v);
    const Vec3 origin = xyz(corners[0].v);
    area += 0.5 * length(cross(xyz(corners[1].v) - origin, xyz(corners[2].v) - origin));
}

} // namespace mk
