// Where a point lies relative to a polygon, in numbers that stay true when the corners move.
//
// The polygon's centre G (the mean of its corners) and every two neighbouring corners V and W span a triangle. The
// point is G + a (V - G) + b (W - G) in one of these triangles, or beyond its outer side. These weights are the same in
// space and in the two coordinates of the polygon's face, where everything is computed.

#include "subsets/handles.h"

namespace mk {

struct PointInPolygonRep final : Object {
    int index = -1; // of V; -1 for a parameter that was never set, which is at the centre
    double a = 0;
    double b = 0;
};

template <> struct Behind<sMKPolygonParameter3> : std::type_identity<PointInPolygonRep> {
};

namespace {

Vec2 centerOf(const std::vector<Vec2>& corners)
{
    Vec2 sum{};
    for (const Vec2& corner : corners) sum = sum + corner;
    return 1.0 / double(corners.size()) * sum;
}

std::optional<PointInPolygonRep> getPolygonParameter(const Plane3& plane, const PolygonalSurfaceSubset& polygon,
                                                     const Point3& point)
{
    const std::optional<Vec3> own = plane.convertXToY(point.x);
    if (!polygon.isPolygon() || !own || isZero((*own)[2])) return {};
    const Vec2 center = centerOf(polygon.corners);
    const Vec2 offset = Vec2{(*own)[0] / (*own)[2], (*own)[1] / (*own)[2]} - center;
    const int count = polygon.cornerCount();
    for (int i = 0; i < count; i++) {
        const Vec2 v = polygon.corners[i] - center, w = polygon.corners[(i + 1) % count] - center;
        const double area = cross(v, w);
        // Two corners in line with the centre span no triangle, nor does one that lies on it.
        if (std::fabs(area) <= powerOfTwo(-Epsilon) * length(v) * length(w)) continue;
        PointInPolygonRep parameter;
        parameter.index = i;
        parameter.a = cross(offset, w) / area;
        parameter.b = cross(v, offset) / area;
        if (sign(parameter.a) < 0 || sign(parameter.b) < 0) continue;
        parameter.a = std::max(parameter.a, 0.0);
        parameter.b = std::max(parameter.b, 0.0);
        return parameter;
    }
    return {};
}

std::optional<Point3> getPointInPolygon(const Plane3& plane, const PolygonalSurfaceSubset& polygon,
                                        const PointInPolygonRep& parameter)
{
    if (!polygon.isPolygon()) return {};
    const int count = polygon.cornerCount(), index = (parameter.index % count + count) % count;
    const Vec2 center = centerOf(polygon.corners);
    const Vec2 place = center + parameter.a * (polygon.corners[index] - center) +
                       parameter.b * (polygon.corners[(index + 1) % count] - center);
    Point3 point;
    if (!plane.getPointOnSurface(PolygonalSurfaceSubset::PolygonFace, place[0], place[1], point.x.v)) return {};
    return point;
}

} // namespace

// The text (index,a,b).
static void serialize(std::wostream& out, const PointInPolygonRep& parameter)
{
    const double values[] = {double(parameter.index), parameter.a, parameter.b};
    serialize(out, 3, values);
}

static bool parse(TextReader& reader, PointInPolygonRep& parameter)
{
    double values[3];
    if (!reader.tuple(3, values)) return false;
    const double index = std::floor(values[0] + 0.5);
    if (!isZero(values[0] - index) || std::fabs(index) > std::numeric_limits<int>::max()) return false;
    parameter.index = int(index);
    parameter.a = values[1];
    parameter.b = values[2];
    return true;
}

} // namespace mk

using namespace mk;

MK_HANDLE(PolygonParameter3, PointInPolygonRep)
MK_HANDLE_TEXT(PolygonParameter3, PointInPolygonRep)

int MKResetPolygonParameter3(sMKPolygonParameter3* parameter)
{
    return guarded([&] {
        *out(parameter) = {};
        return 1;
    });
}

int MKGetParameterFromPolygonPoint3(sMKPlane3* plane, sMKPlaneSubset3* subset, sMKPoint3* point,
                                    sMKPolygonParameter3* parameter)
{
    return construct(parameter, [&] { return getPolygonParameter(in(plane), in(subset), in(point)); });
}

int MKGetPointFromPolygonParameter3(sMKPolygonParameter3* parameter, sMKPlane3* plane, sMKPlaneSubset3* subset,
                                    sMKPoint3* point)
{
    return construct(point, [&] { return getPointInPolygon(in(plane), in(subset), in(parameter)); });
}
