#pragma once
// Points, nets and what every solid must fulfil, for the tests on nets and polyhedra.

#include "linear/systems.h"
#include "linear_fixture.h"
#include "nets/net3.h"
#include <vector>

using mk::Vec3;
using mk::Nets::EdgeRef;
using mk::Nets::Net;

// Any number of points as handles.
class Points {
  public:
    Points(const std::vector<Vec3>& places)
    {
        for (const Vec3& p : places) {
            const double x[] = {p[0], p[1], p[2], 1};
            MKSetPointDoubleCoordinates3(x, owned_.emplace_back(MK_NEW(Point3)));
            handles_.push_back(owned_.back());
        }
    }
    operator sMKPoint3**() { return handles_.data(); }
    int size() const { return int(handles_.size()); }

  private:
    std::vector<Owned<sMKPoint3>> owned_;
    std::vector<sMKPoint3*> handles_;
};

class SolidTest : public LinearTest {
  protected:
    // A figure turned and moved out of the coordinate planes, where rounding can't hide.
    static Vec3 tilted(double x, double y, double z)
    {
        return {1 + (2 * x - y + 2 * z) / 3, -2 + (2 * x + 2 * y - z) / 3, 5 + (2 * y + 2 * z - x) / 3};
    }
    static Owned<sMKPoint3> pointAt(const Vec3& p, double w = 1) { return point(p[0], p[1], p[2], w); }
    static Owned<sMKVector3> vectorOf(const Vec3& v) { return vector(v[0], v[1], v[2]); }
    static Owned<sMKNet3> boxOf(const Vec3& a, const Vec3& b)
    {
        auto net = MK_NEW(Net3);
        EXPECT_GT(MKGetXYZBoxByTwoPoints3(pointAt(a), pointAt(b), net), 0);
        return net;
    }
    static Owned<sMKNet3> hullOf(const std::vector<Vec3>& places)
    {
        auto net = MK_NEW(Net3);
        Points points(places);
        EXPECT_GT(MKGetConvexHullByNPoints3(points.size(), points, net), 0);
        return net;
    }
    static Owned<sMKNet3> copyOf(sMKNet3* source)
    {
        auto net = MK_NEW(Net3);
        EXPECT_EQ(MKCopyNet3(source, net), 0);
        return net;
    }
    // The solid as in a mirror.
    static Owned<sMKNet3> mirrored(sMKNet3* source)
    {
        auto transfo = MK_NEW(Transfo3);
        auto net = MK_NEW(Net3);
        MKGetPointReflectionByCenter3(pointAt({1, 2, 3}), transfo);
        EXPECT_EQ(MKGetNetImage3(transfo, source, net), 1);
        return net;
    }

    static const Net& look(sMKNet3* net) { return *mk::mk_ccast<Net>(net); }

    static double number(int (*get)(sMKNet3*, int, sMKReal*), sMKNet3* net, int method = 0)
    {
        auto real = MK_NEW(Real);
        double value = 0;
        EXPECT_EQ(get(net, method, real), 1);
        MKGetRealDoubleValue(real, &value);
        return value;
    }
    static double volumeOf(sMKNet3* net, int method = 0) { return number(MKGetVolumeOfPolynet3, net, method); }
    static double areaOf(sMKNet3* net) { return number(MKGetAreaOfPolynet3, net); }

    // All edges are glued, and glued ones meet crosswise at the angle that they carry. All faces are flat, and their
    // borders run counter-clockwise in their own planes.
    static void expectClosed(sMKNet3* handle)
    {
        const Net& net = look(handle);
        ASSERT_GT(net.faceCount(), 0);
        for (int f = 0; f < net.faceCount(); f++) {
            const auto& face = net.faces[f];
            for (const auto& vertex : face.vertices)
                EXPECT_NEAR(dot(vertex.world - face.vertices[0].world, face.mapping.rotation[2]), 0, 1e-9);
            double area = 0;
            for (const auto& edge : face.edges) {
                const mk::Vec2 &p = face.start(edge).local, &q = face.end(edge).local;
                area += p[0] * q[1] - p[1] * q[0];
            }
            EXPECT_GT(area, -1e-12);
            for (int e = 0; e < face.edgeCount(); e++) {
                const EdgeRef edge{f, e}, twin = net.at(edge).twin;
                ASSERT_TRUE(twin) << "face " << f << " edge " << e;
                EXPECT_EQ(net.at(twin).twin, edge);
                EXPECT_EQ(net.next(net.prev(edge)), edge);
                EXPECT_LT(length(net.start(edge).world - net.end(twin).world), 1e-8);
                EXPECT_LT(length(net.end(edge).world - net.start(twin).world), 1e-8);
                Net measured = net;
                measured.updateAngle(edge);
                EXPECT_NEAR(measured.at(edge).angle, net.at(edge).angle, 1e-6);
            }
        }
    }

    // Corners - edges + faces: 2 for every solid without holes.
    static int eulerNumber(sMKNet3* handle)
    {
        int edges = 0;
        for (const auto& face : look(handle).faces) edges += face.edgeCount();
        return MKGetNetUniqueVertices(handle, 0, nullptr) - edges / 2 + MKGetNetNFaces(handle);
    }

    // The faces by the letters of their corners, in the order of the net.
    static std::string layout(sMKNet3* handle, const std::vector<Vec3>& corners)
    {
        std::string text;
        for (const auto& face : look(handle).faces) {
            if (!text.empty()) text += ' ';
            for (const auto& vertex : face.vertices)
                for (size_t i = 0; i < corners.size() && !vertex.auxiliary; i++)
                    if (length(vertex.world - corners[i]) < 1e-9) text += char('A' + i);
        }
        return text;
    }
};
