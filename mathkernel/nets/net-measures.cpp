// The area and volume of a net, and its faces, edges and corners as figures of their own.
#include "nets/handles.h"
#include "subsets/curve-subset.h"
#include "subsets/polygons.h"

namespace mk::Nets {

// Adds up the triangles in world coordinates, so the scale of the mapping is already in them.
// Lengths have no sign, so the direction in which a triangle runs doesn't matter.
double Face::area() const
{
    double area = 0;
    for (const auto& [a, b, c] : triangles) {
        const Vec3& corner = vertices[a].world;
        area += length(cross(vertices[b].world - corner, vertices[c].world - corner)) / 2;
    }
    return area;
}

// Adds up the pyramids from one corner of the solid to all triangles. Those that the solid doesn't fill cancel out.
double Net::signedVolume() const
{
    // Stays null until the first triangle gives its corner; a net without triangles keeps the sum
    // 0. In a closed solid the choice of corner doesn't change the sum.
    const Vec3* apex = nullptr;
    double sum = 0;
    for (const Face& face : faces)
        for (const auto& [a, b, c] : face.triangles) {
            const Vec3& corner = face.vertices[a].world;
            if (!apex) apex = &corner;
            // Six times the pyramid's volume, negative when the triangle faces the apex. With the
            // apex at the origin, the triangle (0,0,1), (1,0,1), (1,1,1) has the cross product
            // (0,0,1) and adds 1, a sixth after the division.
            sum += dot(cross(face.vertices[b].world - corner, face.vertices[c].world - corner), corner - *apex);
        }
    return sum / 6;
}

// Walks the loop that starts at edge 0; further loops of the face are left out. Answers 0 when
// there is no such face or it has no edges.
static int getFace(const Net& net, int f, Plane3& plane, PolygonalSurfaceSubset& polygon,
                   MKRegularPolygonSymbol* symbol)
{
    if (!net.hasFace(f) || net.faces[f].edges.empty()) return 0;
    std::vector<Vec4> corners;
    EdgeRef edge{f, 0};
    do {
        const Vec3& p = net.start(edge).world;
        corners.push_back({p[0], p[1], p[2], 1});
        edge = net.next(edge);
    } while (edge.edge != 0);
    return polygonByNPoints(corners, plane, polygon, symbol);
}

static Point3 pointOf(const Vertex& vertex)
{
    return Point3(vertex.world, 1);
}

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

// Answers 1, or -1 for another method or a face without triangles. The sum is handed over only at
// the end, so such a face leaves 0 and no partial area.
int MKGetAreaOfPolynet3(sMKNet3* net, int method, sMKReal* area)
{
    return on(net, [&](const Net& net) {
        double& sum = out(area)->value;
        if (method != 0) return -1;
        sum = 0;
        double total = 0;
        for (const Face& face : net.faces) {
            if (face.triangles.empty()) return -1;
            total += face.area();
        }
        sum = total;
        return 1;
    });
}

int MKGetVolumeOfPolynet3(sMKNet3* net, int method, sMKReal* volume)
{
    return on(net, [&](const Net& net) {
        double& value = out(volume)->value;
        if (method != 0 && method != 1) return -1;
        // Method 0 takes the stored volume unless it is negative, as a cut leaves it at -1; method
        // 1 adds up the triangles every time.
        value = method == 0 && net.volume >= 0 ? net.volume : std::fabs(net.signedVolume());
        return 1;
    });
}

// In a prism, say, that depends on the direction in which its base was drawn.
int MKIsNetInsideOut3(sMKNet3* net)
{
    return on(net, [](const Net& net) { return sign(net.signedVolume()) < 0; });
}

int MKGetNetFace3(sMKNet3* net, int face, sMKPlane3* plane, sMKPlaneSubset3* polygon, int* type,
                  MKRegularPolygonSymbol* symbol)
{
    return on(net, [&](const Net& net) {
        if (symbol) *symbol = {};
        if (type) *type = 0;
        auto& outPlane = *out(plane);
        auto& outPolygon = *out(polygon);
        // The type is the one result that the caller can't leave out, since success is read from
        // it.
        if (!type) return false;
        *type = std::max(0, getFace(net, net.resolve(face), outPlane, outPolygon, symbol));
        return *type > 0;
    });
}

int MKGetNetEdge3(sMKNet3* net, int face, int edge, sMKLine3* line, sMKLineSubset3* segment)
{
    return on(net, [&](const Net& net) {
        auto& outLine = *out(line);
        auto& outSegment = *out(segment);
        const EdgeRef ref{net.resolve(face), edge};
        if (!net.hasEdge(ref.face, ref.edge)) return 0;
        return sublineByTwoPoints(pointOf(net.start(ref)), pointOf(net.end(ref)), outLine, outSegment, false);
    });
}

int MKGetNetEdgeVertices3(sMKNet3* net, int face, int edge, sMKPoint3* start, sMKPoint3* end)
{
    return on(net, [&](const Net& net) {
        auto &outStart = *out(start), &outEnd = *out(end);
        const EdgeRef ref{net.resolve(face), edge};
        if (!net.hasEdge(ref.face, ref.edge)) return 0;
        outStart = pointOf(net.start(ref));
        outEnd = pointOf(net.end(ref));
        return 1;
    });
}

// Vertices are counted as the face stores them, including those that only its triangles use, such
// as the auxiliary ones of a cut.
int MKGetNetVertex3(sMKNet3* net, int face, int vertex, sMKPoint3* point)
{
    return on(net, [&](const Net& net) {
        const int index = net.resolve(face);
        if (!net.hasFace(index) || vertex < 0 || vertex >= int(net.faces[index].vertices.size())) return false;
        *out(point) = pointOf(net.faces[index].vertices[vertex]);
        return normalize(4, out(point)->x.v);
    });
}

int MKGetNetUniqueVertices(sMKNet3* net, int n, sMKPoint3** points)
{
    return on(net, [&](const Net& net) {
        // Either no array and n = 0, which just asks for the count, or an array with its size. The
        // answer is the full count even when fewer points fit.
        if (!points != (n == 0)) return -1;
        int count = 0;
        for (int f = 0; f < net.faceCount(); f++)
            for (int e = 0; e < net.faces[f].edgeCount(); e++) {
                // A corner counts in the first of the faces that share it.
                bool first = true;
                // A false has to end the walk, or a later copy would overwrite it. If faces 0, 2
                // and 5 share a corner, 2 and 5 meet the copy in 0 and pass it over.
                net.visitCorner({f, e}, [&](EdgeRef copy) { return first = copy.face >= f; });
                if (!first) continue;
                if (count < n) *out(points[count]) = pointOf(net.start({f, e}));
                count++;
            }
        return count;
    });
}
