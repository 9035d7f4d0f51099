// Drawing regions of planes, and cutting them to the part that a view shows.
#include "linear/drawing.h"
#include "subsets/polygonal-subset.h"
#include <utility>

namespace mk {

namespace {

class FaceTriangleGraphicProcessor final : public TriangleProcessor {
  public:
    FaceTriangleGraphicProcessor(const Plane3& plane, const MKGraphicDevice* device) : plane_(plane), device_(device) {}
    void process3(const Triangle& triangle, int face) override
    {
        int mask = 0;
        for (int i = 0; i < 3; i++) {
            if (triangle.edgeKinds[i] == EdgePolygon || triangle.edgeKinds[i] == EdgeCut) mask |= 1 << i;
            if (triangle.vertexIds[i] >= 0) mask |= 8 << i;
        }
        const double* p = triangle.points;
        plane_.discretizePolygonGraphic3(face, p, p + 2, p + 4, device_, mask);
    }

  private:
    const Plane3& plane_;
    const MKGraphicDevice* device_;
};

// The unit direction of an edge, pointing the same way from whichever end it is seen, so that what is laid along the
// edge continues from one triangle to the next. It is zero when an end lies at infinity.
Vec3 edgeDirection(const Vec4& a, const Vec4& b)
{
    const double weight = a[3] * b[3];
    if (isZero(weight)) return {0, 0, 0};
    Vec3 n = (1 / weight) * (a[3] * xyz(b.v) - b[3] * xyz(a.v));
    normalize(3, n.v);
    const int largest = largestComponent(n);
    return sign(n[largest]) < 0 ? -n : n;
}

} // namespace

void discretizeSubset(const Plane3& plane, const PolygonalSurfaceSubset& subset, const MKGraphicDevice* device)
{
    FaceTriangleGraphicProcessor processor(plane, device);
    subset.processTriangles(processor);
}

void Plane3::discretizePolygonGraphic3(int face, const double* p0, const double* p1, const double* p2,
                                       const MKGraphicDevice* device, int mask) const
{
    const double* uv[3] = {p0, p1, p2};
    bool edges[3], corners[3];
    for (int i = 0; i < 3; i++) edges[i] = mask & (1 << i), corners[i] = mask & (8 << i);

    Vec4 points[3];
    Vec3 tex[3];
    for (int i = 0; i < 3; i++) {
        if (!getTexPointOnSurface(face, uv[i][0], uv[i][1], points[i].v, tex[i].v)) return;
        if (sign(points[i][3]) >= 0) continue;
        points[i] = -points[i];
        if (i > 0) continue;
        // Seen through negative weights the triangle is turned over, and its marks turn with it.
        std::swap(uv[1], uv[2]);
        std::swap(edges[0], edges[2]);
        std::swap(corners[1], corners[2]);
    }
    for (Vec3& t : tex) hnormalize(3, t.v);
    for (Vec4& point : points) hnormalize(4, point.v);

    if (device->flags & MK_DEVICE_SURFACES) {
        Primitive triangle(*device, MK_TRIANGLES);
        for (int i = 0; i < 3; i++) triangle.vertex(points[i].v, 0, tex[i].v);
    }
    if (device->flags & MK_DEVICE_CURVES) {
        Primitive border(*device, MK_SEGMENTS);
        for (int i = 0; i < 3; i++) {
            if (!edges[i]) continue;
            const Vec4 &a = points[i], &b = points[(i + 1) % 3];
            const Vec3 n = edgeDirection(a, b);
            for (const Vec4* end : {&a, &b}) {
                const double position = dot(n, xyz(end->v));
                border.vertex(end->v, 4, &position);
            }
        }
    }
    if ((device->flags & MK_DEVICE_POINTS) && (corners[0] || corners[1] || corners[2])) {
        Primitive vertices(*device, MK_POINTS);
        for (int i = 0; i < 3; i++)
            if (corners[i]) vertices.vertex(points[i].v, 0, nullptr);
    }
}

// A place of the plane with own coordinates Y has the clip coordinates M B Y, where B holds the plane's basis. So each
// row of M B is a line of the plane, and two such lines bound what lies inside one wall of the clip volume. The axis
// that the plane faces gets no walls: a plane is cut to the prism over the volume's cross-section.
void Plane3::clipPolygonal(const double* clip, PolygonalSurfaceSubset& subset) const
{
    const auto row = [&](int i) {
        Vec3 form{};
        for (int k = 0; k < 3; k++)
            for (int j = 0; j < 4; j++) form[k] += clip[i + 4 * j] * basis[k][j];
        return form;
    };
    const Vec3 weight = row(3);
    Vec3 infinity = weight;
    if (!normalize(3, infinity.v)) {
        for (Triangulation& face : subset.faces) face.clear();
        return;
    }
    const int dominant = largestComponent(normal());
    for (int i = 0; i < 3; i++) {
        if (i == dominant) continue;
        for (const double side : {1.0, -1.0}) {
            Vec3 wall = weight + side * row(i);
            if (normalize(3, wall.v)) subset.keepSameSide(infinity, wall);
        }
    }
}

} // namespace mk
