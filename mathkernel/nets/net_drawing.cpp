// Sends a net to a graphic device: for each face its triangles, its edges and its corners. What several faces share is
// sent once, by the first of them.
#include "nets/handles.h"

namespace mk::Nets {

// The primitives of the drawing protocol that nets consist of.
enum PrimitiveKind { Points = 1, Segments = 2, Triangles = 3 };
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
    void send(const MKGraphicDeviceData& data) const { device_.process(device_.user, &data); }
    void begin(PrimitiveKind kind, int id) const { send({MK_BEGIN_PRIMITIVE, kind, id, nullptr, nullptr}); }
    void end() const { send({MK_END_PRIMITIVE, 0, 0, nullptr, nullptr}); }
    void sendVertex(const Vec3& p, int flags, double u, double v) const
    {
        const double point[4] = {p[0], p[1], p[2], 1}, tex[2] = {u, v};
        send({MK_VERTEX, flags, 0, point, tex});
    }

    void drawTriangles(const Face& face) const
    {
        // The picture on the face comes along the axis that it faces most.
        const Vec3& normal = face.mapping.rotation[2];
        int axis = 0;
        for (int i = 1; i < 3; i++)
            if (std::fabs(normal[i]) > std::fabs(normal[axis])) axis = i;
        begin(Triangles, face.drawId);
        for (const auto& triangle : face.triangles)
            for (int v : triangle) {
                const Vec3& p = face.vertices[v].world;
                sendVertex(p, 0, p[(axis + 1) % 3], p[(axis + 2) % 3]);
            }
        end();
    }

    void drawEdges(int f) const
    {
        const Face& face = net_.faces[f];
        begin(Segments, 0);
        for (int e = 0; e < face.edgeCount(); e++) {
            const Edge& edge = face.edges[e];
            if (edge.twin && edge.twin < EdgeRef{f, e}) continue;
            const int flags = edge.twin ? 0 : borderEdge;
            const Vertex &from = face.start(edge), &to = face.end(edge);
            sendVertex(from.world, flags, 0, 0);
            sendVertex(to.world, flags, length(to.local - from.local) * std::fabs(face.mapping.scale), 0);
        }
        end();
    }

    void drawCorners(int f) const
    {
        begin(Points, 0);
        for (int e = 0; e < net_.faces[f].edgeCount(); e++) {
            const EdgeRef edge{f, e};
            bool first = true;
            net_.visitCorner(edge, [&](EdgeRef copy) { return first = copy >= edge; });
            if (first) sendVertex(net_.start(edge).world, 0, 0, 0);
        }
        end();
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
