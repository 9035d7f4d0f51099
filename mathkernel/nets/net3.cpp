/*
 * Keeps the faces of a net, their places in space and the links between their edges in step with
 * each other. World positions follow from each face's mapping, and connections and angles are
 * judged from them, so `Face::map` has to run before either is updated. Links are changed on both
 * sides at once, which lets the rest of the code follow a twin and come back. The exported
 * functions at the end reach the net through its handle and take -1 as the reference face or as
 * none.
 */
#include "nets/net3.h"
#include "nets/handles.h"
#include <algorithm>
#include <utility>

namespace mk::Nets {

void Face::map()
{
    for (Vertex& vertex : vertices) vertex.world = mapping.map(vertex.local);
}

bool Net::isClosed() const
{
    return std::ranges::all_of(faces, [](const Face& face) {
        return std::ranges::all_of(face.edges, [](const Edge& edge) { return bool(edge.twin); });
    });
}

void Net::unglue(EdgeRef a)
{
    // The edge's own twin is emptied first and its old value then leads to the other side. A free
    // edge is left as it is.
    if (EdgeRef twin = std::exchange(at(a).twin, {})) at(twin).twin = {};
}

void Net::glue(EdgeRef a, EdgeRef b)
{
    if (at(a).twin == b && at(b).twin == a) return;
    // Old partners are released before the new link is set, or a third edge would go on pointing
    // at one of these two. The angles are left to the caller.
    unglue(a);
    unglue(b);
    at(a).twin = b;
    at(b).twin = a;
}

void Net::updateAngle(EdgeRef a)
{
    const EdgeRef b = at(a).twin;
    if (!b) return;
    const Mapping& placed = faces[a.face].mapping;
    const Vec3 &n = placed.rotation[2], &m = faces[b.face].mapping.rotation[2];
    const Vec3 axis = cross(n, m), way = end(a).world - start(a).world;
    // This gives the turn between the normals, from 0 to PI without a sign; the direction of the
    // edge then supplies the sign. On a cube with normals outward the turn is PI/2 and the angle
    // PI/2. Equal normals give PI, and a turn of -PI/2 gives 3/2 PI, a fold to the inside.
    double turn = std::atan2(length(axis), dot(n, m));
    // Faces that lie back to back have no side to turn to; rounding errors may not choose one.
    if (const double along = dot(axis, way); along < 0 && !isZero(along / length(way))) turn = -turn;
    // In a mirrored solid the edges run the other way, so what looks like a fold to one side is one to the other.
    if (placed.scale < 0) turn = -turn;
    at(a).angle = at(a).restAngle = at(b).angle = at(b).restAngle = PI - turn;
}

void Net::updateEdgeConnections(bool connect)
{
    // Folding leaves rounding errors behind that grow from link to link, so meeting is judged generously.
    const auto same = [](const Vertex& p, const Vertex& q) {
        return arePointsEqual(Point3(p.world, 1), Point3(q.world, 1), Epsilon / 2);
    };
    // Twins run against each other, so the start of one has to meet the end of the other.
    const auto meet = [&](EdgeRef a, EdgeRef b) { return same(start(a), end(b)) && same(end(a), start(b)); };

    std::vector<EdgeRef> free;
    for (int f = 0; f < faceCount(); f++)
        for (int e = 0; e < faces[f].edgeCount(); e++) {
            const EdgeRef edge{f, e}, twin = at(edge).twin;
            // Looking from the lower side tests each pair once; `unglue` frees the upper side
            // along with it.
            if (twin > edge && !meet(edge, twin)) unglue(edge);
        }
    if (!connect) return;
    // Collected only after the first pass, so that edges just freed can find a new partner.
    for (int f = 0; f < faceCount(); f++)
        for (int e = 0; e < faces[f].edgeCount(); e++)
            if (!faces[f].edges[e].twin) free.push_back({f, e});
    for (EdgeRef edge : free) {
        if (at(edge).twin) continue;
        // Looking only at higher faces keeps a face from being glued to itself and tries no pair
        // twice. Only new links get their angle from the placement; those that held keep theirs.
        const auto other =
            std::ranges::find_if(free, [&](EdgeRef b) { return b.face > edge.face && !at(b).twin && meet(edge, b); });
        if (other == free.end()) continue;
        glue(edge, *other);
        updateAngle(edge);
    }
}

int Net::setReferenceFace(const Vec4& plane)
{
    const auto onPlane = [&](const Vertex& v) {
        return isZero(dot(xyz(plane.v), v.world) + plane[3], Epsilon * 3 / 4);
    };
    const auto found =
        std::ranges::find_if(faces, [&](const Face& face) { return std::ranges::all_of(face.vertices, onPlane); });
    return referenceFace = found == faces.end() ? -1 : int(found - faces.begin());
}

int Net::setReferenceFaceFromPoints(const std::vector<Vec3>& points)
{
    const int n = int(points.size());
    const auto homogeneous = [&](int i) {
        Vec4 p{points[i][0], points[i][1], points[i][2], 1};
        normalize(4, p.v);
        return p;
    };
    // Trying only triples with the first point is enough: if it lies on one line with every pair
    // of the others, all points lie on one line. Fewer than three points give no triple, and the
    // answer is -1.
    for (int i = 1; i + 1 < n; i++)
        for (int k = i + 1; k < n; k++) {
            const Vec4 corners[3] = {homogeneous(0), homogeneous(i), homogeneous(k)};
            Vec4 plane;
            if (cbasis(4, corners[0].v, 4, plane.v) == 3) return setReferenceFace(plane);
        }
    return referenceFace = -1;
}

bool Net::apply(const double* m)
{
    const auto column = [&](int i) { return xyz(m + 4 * i); };
    // The entries 3, 7 and 11 are the bottom row, which is zero unless the matrix has a
    // perspective part. All tests come before the first change, so a refused matrix leaves the net
    // untouched.
    if (isZero(m[15]) || !isZero(m[3] * m[3] + m[7] * m[7] + m[11] * m[11])) return false;
    const double weight = 1 / m[15];
    const Vec3 linear[3] = {weight * column(0), weight * column(1), weight * column(2)};
    const Vec3 translation = weight * column(3);

    // Faces are rigid, so only similarities carry them. What counts is the shape of the matrix, whatever its size.
    const double square = dot(linear[0], linear[0]);
    double scale = std::sqrt(square);
    if (isZero(scale)) return false;
    for (int i = 0; i < 3; i++) {
        // Dividing by the squared length makes the tests independent of size: the columns must be
        // perpendicular and equally long. Doubling everything gives 4 / 4 - 1 = 0 and passes.
        if (!isZero(dot(linear[i], linear[(i + 1) % 3]) / square)) return false;
        if (!isZero(dot(linear[i], linear[i]) / square - 1)) return false;
    }
    if (std::ranges::any_of(faces, [](const Face& face) { return face.vertices.empty(); })) return false;

    // A negative determinant means a reflection, which is kept in the sign of the scale.
    if (dot(cross(linear[0], linear[1]), linear[2]) < 0) scale = -scale;
    const auto map = [&](const Vec3& v) { return v[0] * linear[0] + v[1] * linear[1] + v[2] * linear[2]; };
    for (Face& face : faces) {
        // Dividing by the signed scale keeps the axes at unit length and right-handed even under a
        // reflection. Negating all coordinates gives scale -1: the axes stay, while the
        // translation and the face's scale change sign.
        for (Vec3& axis : face.mapping.rotation) axis = 1 / scale * map(axis);
        face.mapping.translation = map(face.mapping.translation) + translation;
        face.mapping.scale *= scale;
        face.map();
    }
    // A negative volume means unknown and must stay so; a known one grows with the cube of the
    // scale, by 8 for a doubling.
    if (volume >= 0) volume *= std::fabs(scale * scale * scale);
    return true;
}

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

MK_HANDLE(Net3, Net)
MK_HANDLE_TEXT(Net3, Net)

int MKGetNetNFaces(sMKNet3* net)
{
    return on(net, [](const Net& net) { return net.faceCount(); });
}

int MKGetNetReferenceFace3(sMKNet3* net)
{
    return on(net, [](const Net& net) { return net.referenceFace; });
}

int MKSetNetReferenceFace3(sMKNet3* net, int face)
{
    return on(net, [&](Net& net) {
        // An index that names no face is refused and the present reference kept, unless that no
        // longer names a face either; then it becomes none.
        const bool valid = face == -1 || net.hasFace(face);
        if (valid)
            net.referenceFace = face;
        else if (!net.hasFace(net.referenceFace))
            net.referenceFace = -1;
        return valid;
    });
}

int MKGetNetFaceSymbol(sMKNet3* net, int face, MKRegularPolygonSymbol* symbol)
{
    return on(net, [&](const Net& net) {
        if (!symbol) return -1;
        const int index = net.resolve(face);
        if (!net.hasFace(index)) return 0;
        *symbol = net.faces[index].symbol;
        // The symbol is copied in either case, so for a face that is no regular polygon the caller
        // gets {0, 0} along with the answer 0.
        return symbol->n > 0 ? 1 : 0;
    });
}

int MKGetNetImage3(sMKTransfo3* transfo, sMKNet3* net, sMKNet3* image)
{
    return on(image, [&](Net& image) {
        const auto& matrix = in(transfo);
        // The copy is made before the matrix is tested, so when `apply` refuses, the image holds
        // the net unmoved.
        image = in(net);
        return image.apply(matrix.m);
    });
}
