// Sends a net to a graphic device: for each face its triangles, its edges and its corners. What several faces share is
// sent once, by the first of them.
#include "linear/drawing.h"
#include "nets/handles.h"

namespace mk::Nets {

constexpr int borderEdge = 8; // the flag of an edge with nothing on its other side

class Drawing {
  public:
    Drawing(const Net& net, const MKGraphicDevice& device) : net_(net), device_(device) {}

    void drawFace(int f) const
    {
        if (device_.flags & MK_DEVICE_SURFACES) drawTriangles(net_.faces[f]);
        if (device_.flags & MK_DEVICE_CURVES) drawEdges(f);
        if (device_.flags & MK_DEVICE_POINTS) drawCorners(f);
    }

  private:
    static void sendVertex(Primitive& primitive, const Vec3& p, int flags, double u, double v)
    {
        const double point[4] = {p[0], p[1], p[2], 1};
        primitive.vertex(point, flags, u, v);
    }

    void drawTriangles(const Face& face) const
    {
        // The picture on the face comes along the axis that it faces most.
        const Vec3& normal = face.mapping.rotation[2];
        const int axis = largestComponent(normal);
        Primitive triangles(device_, MK_TRIANGLES, face.drawId);
        for (const auto& triangle : face.triangles)
            for (int v : triangle) {
                const Vec3& p = face.vertices[v].world;
                sendVertex(triangles, p, 0, p[(axis + 1) % 3], p[(axis + 2) % 3]);
            }
    }

    void drawEdges(int f) const
    {
        const Face& face = net_.faces[f];
        Primitive edges(device_, MK_SEGMENTS);
        for (int e = 0; e < face.edgeCount(); e++) {
            const Edge& edge = face.edges[e];
            if (edge.twin && edge.twin < EdgeRef{f, e}) continue;
            const int flags = edge.twin ? 0 : borderEdge;
            const Vertex &from = face.start(edge), &to = face.end(edge);
            sendVertex(edges, from.world, flags, 0, 0);
            sendVertex(edges, to.world, flags, length(to.local - from.local) * std::fabs(face.mapping.scale), 0);
        }
    }

    void drawCorners(int f) const
    {
        Primitive corners(device_, MK_POINTS);
        for (int e = 0; e < net_.faces[f].edgeCount(); e++) {
            const EdgeRef edge{f, e};
            bool first = true;
            net_.visitCorner(edge, [&](EdgeRef copy) { return first = copy >= edge; });
            if (first) sendVertex(corners, net_.start(edge).world, 0, 0, 0);
        }
    }

    const Net& net_;
    const MKGraphicDevice& device_;
};

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

int MKDiscretizeGraphicNet3(sMKNet3* net, const MKGraphicDevice* device)
{
    return on(net, [&](const Net& net) {
        if (!device) return -1;
        const Drawing drawing(net, *device);
        for (int f = 0; f < net.faceCount(); f++) drawing.drawFace(f);
        return 0;
    });
}
