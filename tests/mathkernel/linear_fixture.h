#pragma once
// Short ways to make and read points, lines and planes through the kernel's entry points.

#include "mathkernel/kernel.h"
#include <array>
#include <cmath>
#include <random>
#include <string>

template <std::size_t N> using Numbers = std::array<double, N>;

class LinearTest : public KernelTest {
  protected:
    static Owned<sMKPoint3> point(double x, double y, double z, double w = 1)
    {
        auto handle = MK_NEW(Point3);
        EXPECT_EQ(MKSetPointDoubleCoordinates3(Numbers<4>{x, y, z, w}.data(), handle), 0);
        return handle;
    }
    static Owned<sMKPoint3> point(const Numbers<4>& x) { return point(x[0], x[1], x[2], x[3]); }
    static Owned<sMKPoint2> point2(double x, double y, double w = 1)
    {
        auto handle = MK_NEW(Point2);
        EXPECT_EQ(MKSetPointDoubleCoordinates2(Numbers<3>{x, y, w}.data(), handle), 0);
        return handle;
    }
    static Owned<sMKVector3> vector(double x, double y, double z)
    {
        auto handle = MK_NEW(Vector3);
        MKSetVectorDoubleCoordinates3(Numbers<3>{x, y, z}.data(), handle);
        return handle;
    }
    static Owned<sMKReal> real(double value)
    {
        auto handle = MK_NEW(Real);
        MKSetRealDoubleValue(value, handle);
        return handle;
    }
    static Owned<sMKPlane3> plane(double a, double b, double c, double d)
    {
        auto handle = MK_NEW(Plane3);
        EXPECT_EQ(MKSetPlaneDoubleCoordinates3(Numbers<4>{a, b, c, d}.data(), handle), 0);
        return handle;
    }
    static Owned<sMKLine3> line(sMKPoint3* p, sMKPoint3* q)
    {
        auto handle = MK_NEW(Line3);
        EXPECT_EQ(MKGetLineByTwoPoints3(p, q, handle), 1);
        return handle;
    }

    static double value(sMKReal* real)
    {
        double value = NAN;
        MKGetRealDoubleValue(real, &value);
        return value;
    }
    // Finite points with weight 1, others as they are stored.
    static Numbers<4> coordinates(sMKPoint3* point)
    {
        Numbers<4> x;
        EXPECT_EQ(MKGetPointDoubleCoordinates3(point, x.data()), 0);
        const double w = std::fabs(x[3]) > 1e-11 ? x[3] : 1;
        for (double& c : x) c /= w;
        return x;
    }
    // Equal as projective points, with a weight that tells infinity from the rest.
    static void expectPoint(sMKPoint3* found, double x, double y, double z, double w = 1)
    {
        EXPECT_EQ(MKArePointsEqual3(found, point(x, y, z, w)), 1)
            << ::testing::PrintToString(coordinates(found)) << " is not " << x << " " << y << " " << z << " " << w;
    }
    static void expectPlane(sMKPlane3* found, double a, double b, double c, double d)
    {
        Numbers<4> h;
        MKGetPlaneDoubleCoordinates3(found, h.data());
        EXPECT_EQ(MKArePlanesEqual3(found, plane(a, b, c, d)), 1) << ::testing::PrintToString(h);
    }

    // A random finite point of the size of a figure, seldom a point at infinity.
    Numbers<4> randomPoint()
    {
        std::uniform_real_distribution<> coordinate(-20, 20);
        const double w = random() % 10 == 0 ? 0 : 1;
        return {coordinate(random), coordinate(random), coordinate(random), w};
    }
    std::mt19937 random{7};
};
