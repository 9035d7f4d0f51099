// What of a net a ray from the view points at, and which corner or edge lies nearest to given points.
//
// The ray meets the plane of every face in one place. Corners and edges are measured from there, in the plane of their
// face. The ray hands the best distance and depth on from face to face.
#include "nets/handles.h"
#include "quadrics/affine.h"
#include <algorithm>
#include <optional>

namespace mk::Nets {

// Where the ray meets the plane of a face.
struct Hit {
    Vec2 place; // in the face's coordinates
    double depth;
};

static std::optional<Hit> projectPickingRay(const Face& face, const sMKPickingRay& ray)
{
    const auto& [translation, axes, scale] = face.mapping;
    if (isZero(scale)) return {};
    const Vec3 origin = 1 / scale * (xyz(ray.origin) - translation), direction = xyz(ray.direction);
    const double approach = dot(direction, axes[2]);
    if (isZero(approach)) return {};
    const double way = -dot(origin, axes[2]) / approach;
    const Vec3 hit = origin + way * direction;
    if (way * scale < 0) return {};
    return Hit{{dot(hit, axes[0]), dot(hit, axes[1])}, way * scale};
}

// The foot of a point on the line of an edge: its place from 0 at the start to `length`, and its distance in space.
struct EdgeFoot {
    double along, length, distance;
    bool onEdge() const { return sign(along) >= 0 && sign(along - length) <= 0; }
};

static std::optional<EdgeFoot> projectOnEdge(const Face& face, const Edge& edge, const Vec2& place)
{
    const Vec2 from = face.start(edge).local, q = place - from;
    Vec2 d = face.end(edge).local - from;
    const double size = length(d);
    if (!normalize(2, d.v)) return {};
    return EdgeFoot{dot(q, d), size, std::fabs((q[0] * d[1] - d[0] * q[1]) * face.mapping.scale)};
}

// The sides of the triangles count as inside, or a ray would slip through between two of them.
static bool isInside(const Face& face, const Vec2& place)
{
    const auto turn = [](const Vec2& a, const Vec2& b, const Vec2& c) {
        const Vec2 u = b - a, v = c - a;
        return sign(u[0] * v[1] - u[1] * v[0]);
    };
    return std::ranges::any_of(face.triangles, [&](const std::array<int, 3>& triangle) {
        const auto [a, b, c] = triangle;
        const Vec2 &p = face.vertices[a].local, &q = face.vertices[b].local, &r = face.vertices[c].local;
        const int side = turn(p, q, r);
        return side != 0 && turn(place, q, r) != -side && turn(p, place, r) != -side && turn(p, q, place) != -side;
    });
}

static bool pickFace(const Net& net, int kind, sMKPickingRay& ray, sMKNetElement& element)
{
    bool found = false;
    for (int f = 0; f < net.faceCount(); f++) {
        const auto hit = projectPickingRay(net.faces[f], ray);
        if (!hit || (kind == MK_FACE ? hit->depth > ray.depth : hit->depth < ray.depth)) continue;
        if (!isInside(net.faces[f], hit->place)) continue;
        element = {f, -1};
        ray.depth = hit->depth;
        ray.distance = 0;
        found = true;
    }
    return found;
}

// `asSeen` measures from the ray itself and not in the plane of the face, where the way is long when the face is seen
// from the side.
static bool pickCorner(const Net& net, int f, sMKPickingRay& ray, double farthest, sMKNetElement& element,
                       bool asSeen = false)
{
    const Face& face = net.faces[f];
    const auto hit = projectPickingRay(face, ray);
    if (!hit) return false;
    constexpr double beside = 0.1; // as wide as the dot on a corner
    const Vec3 origin = xyz(ray.origin), direction = xyz(ray.direction);
    bool found = false;
    for (int v = 0; v < int(face.vertices.size()); v++) {
        const Vertex& vertex = face.vertices[v];
        if (vertex.auxiliary) continue;
        const double distance = asSeen ? length(cross(direction, vertex.world - origin)) / length(direction)
                                       : length(hit->place - vertex.local) * std::fabs(face.mapping.scale);
        // Seen from above, the corners of a cube lie nearly on each other, and the upper one is meant.
        const bool isBesideOther = element.element >= 0 && std::fabs(distance - ray.distance) < beside;
        if (distance > farthest || (isBesideOther ? hit->depth > ray.depth : distance > ray.distance)) continue;
        ray.distance = distance;
        ray.depth = hit->depth;
        element = {f, v};
        found = true;
        // All faces around the corner share it; the first of them names it.
        const auto edge = std::ranges::find(face.edges, v, &Edge::start);
        if (edge == face.edges.end()) continue;
        net.visitCorner({f, int(edge - face.edges.begin())}, [&](EdgeRef copy) {
            if (copy.face < element.face) element = {copy.face, net.at(copy).start};
            return true;
        });
    }
    return found;
}

// The edge of one face nearest to the place where the ray meets it, however far that is.
static bool pickEdgeOfFace(const Net& net, int f, sMKPickingRay& ray, sMKNetElement& element)
{
    const Face& face = net.faces[f];
    const auto hit = projectPickingRay(face, ray);
    if (!hit || hit->depth >= ray.depth) return false;
    bool found = false;
    for (int e = 0; e < face.edgeCount(); e++) {
        const auto foot = projectOnEdge(face, face.edges[e], hit->place);
        if (!foot || !foot->onEdge() || (found && foot->distance >= ray.distance)) continue;
        element = {f, e};
        ray.distance = foot->distance;
        found = true;
    }
    if (found) ray.depth = hit->depth;
    return found;
}

// The nearest edge of the whole net. Only faces count whose plane the ray crosses no later than it enters the solid,
// unless that is transparent; among these the distance decides alone, or an edge that is pointed at would lose to a
// neighbour in front of it.
static bool pickEdge(const Net& net, sMKPickingRay& ray, sMKNetElement& element, bool isTransparent = false)
{
    sMKPickingRay entering = ray;
    sMKNetElement entered{-1, -1};
    if (!isTransparent) pickFace(net, MK_FACE, entering, entered);
    const double farthest = ray.depth;
    bool found = false;
    for (int f = 0; f < net.faceCount(); f++) {
        const Face& face = net.faces[f];
        const auto hit = projectPickingRay(face, ray);
        if (!hit || hit->depth >= farthest || sign(hit->depth - entering.depth) > 0) continue;
        for (int e = 0; e < face.edgeCount(); e++) {
            // A glued edge belongs to the face that named it first.
            if (found && face.edges[e].twin == EdgeRef{element.face, element.element}) continue;
            const auto foot = projectOnEdge(face, face.edges[e], hit->place);
            if (!foot || !foot->onEdge() || foot->distance >= ray.distance) continue;
            element = {f, e};
            ray.distance = foot->distance;
            ray.depth = hit->depth;
            found = true;
        }
    }
    return found;
}

static bool pickFoldingEdge(const Net& net, sMKPickingRay& ray, sMKNetFoldingEdge& out)
{
    // A hand that takes hold of a flap is often just outside its rim.
    sMKNetElement picked{-1, -1};
    sMKPickingRay beside = ray;
    if (!pickFace(net, MK_FACE, ray, picked) && !pickEdge(net, beside, picked)) return false;
    const Face& face = net.faces[picked.face];
    const Hit hit = *projectPickingRay(face, ray);

    // The face turns about the edge by which it hangs on the faces that stay. The reference face stays itself, and
    // then its edge farthest from the pointer is the one to pull at.
    const std::vector<EdgeRef> tree = spanningTree(net, net.referenceFace);
    const auto hinge = std::ranges::find_if(tree, [&](EdgeRef edge) { return net.at(edge).twin.face == picked.face; });
    bool found = false;
    ray.distance = 0;
    for (int e = 0; e < face.edgeCount(); e++) {
        const Edge& edge = face.edges[e];
        if (!edge.twin) continue;
        const auto foot = projectOnEdge(face, edge, hit.place);
        if (!foot || (hinge != tree.end() ? edge.twin != *hinge : ray.distance > foot->distance)) continue;
        out = {picked.face,
               e,
               edge.twin.face,
               edge.twin.edge,
               edge.angle,
               edge.restAngle,
               foot->along / foot->length,
               foot->distance,
               {},
               {},
               {}};
        // In a mirrored solid edges run the other way; whoever drags the face needn't know.
        const bool mirrored = face.mapping.scale < 0;
        const Vec3 &start = face.start(edge).world, &end = face.end(edge).world;
        const Mapping& fixed = net.faces[edge.twin.face].mapping;
        if (mirrored) out.position = 1 - out.position;
        for (int i = 0; i < 3; i++) {
            out.start[i] = mirrored ? end[i] : start[i];
            out.end[i] = mirrored ? start[i] : end[i];
            out.normal[i] = fixed.scale * fixed.rotation[2][i];
        }
        out.start[3] = out.end[3] = 1;
        ray.distance = foot->distance;
        found = true;
    }
    return found;
}

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

int MKPickNetElement3(sMKNet3* net, int kind, sMKPickingRay* ray, sMKNetElement* element)
{
    if (!element || !ray) return -1;
    *element = {-1, -1};
    return on(net, [&](const Net& net) {
        switch (kind) {
        case MK_CORNER: {
            const auto pick = [&](bool asSeen) {
                bool found = false;
                const double farthest = ray->distance;
                for (int f = 0; f < net.faceCount(); f++) found |= pickCorner(net, f, *ray, farthest, *element, asSeen);
                return found;
            };
            return pick(false) || pick(true);
        }
        case MK_EDGE:
        case MK_ANY_EDGE: return pickEdge(net, *ray, *element, kind == MK_ANY_EDGE);
        case MK_FACE:
        case MK_FARTHEST_FACE: return pickFace(net, kind, *ray, *element);
        default: return false;
        }
    });
}

int MKPickNetFaceElement3(sMKNet3* net, int kind, sMKPickingRay* ray, sMKNetElement* element)
{
    if (!element || !ray) return -1;
    element->element = -1;
    return on(net, [&](const Net& net) {
        element->face = net.resolve(element->face);
        if (!net.hasFace(element->face)) return false;
        if (kind == MK_CORNER) return pickCorner(net, element->face, *ray, ray->distance, *element);
        return kind == MK_EDGE && pickEdgeOfFace(net, element->face, *ray, *element);
    });
}

int MKPickNetFoldingEdge3(sMKNet3* net, sMKPickingRay* ray, sMKNetFoldingEdge* edge)
{
    if (!edge || !ray) return -1;
    edge->face = edge->edge = edge->twinFace = edge->twinEdge = -1;
    return on(net, [&](const Net& net) { return pickFoldingEdge(net, *ray, *edge); });
}

int MKGetNearestNetVertex3(sMKNet3* net, sMKPoint3* point, sMKNetElement* element)
{
    return on(net, [&](const Net& net) {
        const auto p = affine(in(point).x);
        if (!element) return -1;
        if (!p) return 0;
        double best = LARGEST_POSITIVE;
        for (int f = 0; f < net.faceCount(); f++)
            for (int v = 0; v < int(net.faces[f].vertices.size()); v++) {
                const Vertex& vertex = net.faces[f].vertices[v];
                const double distance = length(vertex.world - *p);
                if (vertex.auxiliary || sign(distance - best) >= 0) continue;
                best = distance;
                *element = {f, v};
            }
        return best < LARGEST_POSITIVE ? 1 : 0;
    });
}

int MKGetNearestNetEdge3(sMKNet3* net, sMKPoint3* p, sMKPoint3* q, sMKNetElement* element)
{
    return on(net, [&](const Net& net) {
        const auto a = affine(in(p).x), b = affine(in(q).x);
        if (!element) return -1;
        if (!a || !b) return 0;
        double best = LARGEST_POSITIVE;
        for (int f = 0; f < net.faceCount(); f++)
            for (int e = 0; e < net.faces[f].edgeCount(); e++) {
                const Vec3 &start = net.start({f, e}).world, &end = net.end({f, e}).world;
                const double distance =
                    std::min(length(start - *a) + length(end - *b), length(end - *a) + length(start - *b));
                if (sign(distance - best) >= 0) continue;
                best = distance;
                *element = {f, e};
            }
        return best < LARGEST_POSITIVE ? 1 : 0;
    });
}
