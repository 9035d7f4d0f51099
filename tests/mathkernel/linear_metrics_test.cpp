// Points, lines and planes: distances, angles, picking, clipping and drawing.

#include "linear/systems.h"
#include "mathkernel/linear_fixture.h"
#include "recorder.h"
#include <algorithm>

namespace {

class MetricsTest : public LinearTest {
  protected:
    Owned<sMKReal> number = real(0);
    Owned<sMKPoint3> found = MK_NEW(Point3), other = MK_NEW(Point3);

    struct Ray {
        Numbers<3> origin, direction;
        sMKPickingRay ray;
        Ray(const Numbers<3>& o, const Numbers<3>& d, double distance = 0.3)
            : origin(o), direction(d), ray{origin.data(), direction.data(), distance, 200}
        {
        }
        Ray(const Ray&) = delete;
        operator sMKPickingRay*() { return &ray; }
    };
};

TEST_F(MetricsTest, DistancesOfPoints)
{
    const auto o = point(0, 0, 0), infinite = point(1, 0, 0, 0);
    EXPECT_EQ(MKGetDistanceBetweenTwoPoints3(o, point(3, 4, 0, -1), number), 1); // another way to write (-3, -4, 0)
    EXPECT_DOUBLE_EQ(value(number), 5);
    EXPECT_EQ(MKGetDistanceBetweenTwoPoints3(o, infinite, number), 0);
    EXPECT_EQ(MKGetDistanceBetweenTwoPoints2(point2(1, 1), point2(8, 10, 2), number), 1);
    EXPECT_DOUBLE_EQ(value(number), 5);

    const auto a = point(5, 0, 0), b = point(0, -2, 0), c = point(0, 0, 2);
    sMKPoint3* points[] = {infinite, a, b, c};
    int index = 7;
    EXPECT_EQ(MKGetNearestPointInArray3(4, points, o, &index), 1);
    EXPECT_EQ(index, 2);
    EXPECT_EQ(MKGetNearestPointInArray3(1, points, o, &index), 0);
    EXPECT_EQ(index, -1);
}

// The way to the nearest place stands across the line or plane, and no other place is nearer.
TEST_F(MetricsTest, FeetOfPerpendiculars)
{
    for (int round = 0; round < 500; round++) {
        Numbers<4> x[4];
        for (auto& p : x) {
            p = randomPoint();
            p[3] = 1;
        }
        const auto a = point(x[0]), b = point(x[1]), c = point(x[2]), p = point(x[3]);
        const auto way = [&](sMKPoint3* to) {
            const auto q = coordinates(to);
            return mk::Vec3{q[0] - x[3][0], q[1] - x[3][1], q[2] - x[3][2]};
        };
        const mk::Vec3 ab{x[1][0] - x[0][0], x[1][1] - x[0][1], x[1][2] - x[0][2]};
        const mk::Vec3 ac{x[2][0] - x[0][0], x[2][1] - x[0][1], x[2][2] - x[0][2]};
        const auto l = line(a, b);
        ASSERT_EQ(MKGetDistanceBetweenPointAndLine3(p, l, nullptr, found, number), 1);
        EXPECT_EQ(MKIsPointOnLine3(found, l), 1);
        EXPECT_NEAR(dot(way(found), ab), 0, 1e-10);
        EXPECT_NEAR(length(way(found)), value(number), 1e-12);

        auto h = MK_NEW(Plane3);
        ASSERT_EQ(MKGetPlaneByThreePoints3(a, b, c, h), 1);
        ASSERT_EQ(MKGetDistanceBetweenPointAndPlane3(p, h, nullptr, found, number), 1);
        EXPECT_EQ(MKIsPointOnPlane3(found, h), 1);
        EXPECT_NEAR(dot(way(found), ab), 0, 1e-10);
        EXPECT_NEAR(dot(way(found), ac), 0, 1e-10);

        const auto k = line(p, c);
        ASSERT_EQ(MKGetDistanceBetweenTwoLines3(l, nullptr, k, nullptr, found, other, number), 1);
        EXPECT_EQ(MKIsPointOnLine3(found, l), 1);
        EXPECT_EQ(MKIsPointOnLine3(other, k), 1);
        EXPECT_NEAR(dot(way(found) - way(other), ab), 0, 1e-9);
        EXPECT_NEAR(dot(way(found) - way(other), way(c)), 0, 1e-9);
    }
}

TEST_F(MetricsTest, PartsOfLinesAndPlanes)
{
    auto l = MK_NEW(Line3);
    auto part = MK_NEW(LineSubset3);
    ASSERT_EQ(MKGetSegmentByTwoPoints3(point(1, 0, 0), point(3, 0, 0), l, part), 2);
    ASSERT_EQ(MKGetDistanceBetweenPointAndLine3(point(0, 2, 0), l, part, found, number), 1);
    expectPoint(found, 1, 0, 0);
    EXPECT_DOUBLE_EQ(value(number), std::sqrt(5));
    ASSERT_EQ(MKGetDistanceBetweenPointAndLine3(point(2.5, 2, 0), l, part, found, number), 1);
    expectPoint(found, 2.5, 0, 0);

    auto h = MK_NEW(Plane3);
    auto triangle = MK_NEW(PlaneSubset3);
    ASSERT_EQ(MKGetTriangleByThreePoints3(point(0, 0, 0), point(2, 0, 0), point(0, 2, 0), h, triangle, nullptr), 3);
    ASSERT_EQ(MKGetDistanceBetweenPointAndPlane3(point(1, -3, 4), h, triangle, found, number), 1);
    expectPoint(found, 1, 0, 0);
    EXPECT_DOUBLE_EQ(value(number), 5);

    // Parallel lines are measured from where the first one begins.
    ASSERT_EQ(MKGetDistanceBetweenTwoLines3(line(point(1, 0, 0), point(2, 0, 0)), part,
                                            line(point(9, 2, 0), point(5, 2, 0)), nullptr, found, other, number),
              1);
    expectPoint(found, 1, 0, 0);
    expectPoint(other, 1, 2, 0);
    EXPECT_DOUBLE_EQ(value(number), 2);

    // Where the common perpendicular misses a part, one of its ends is nearest.
    auto k = MK_NEW(Line3);
    auto ray = MK_NEW(LineSubset3);
    ASSERT_EQ(MKGetRayByTwoPoints3(point(2, 1, 2), point(2, 5, 2), k, ray), 3);
    ASSERT_EQ(MKGetDistanceBetweenTwoLines3(l, part, k, ray, found, other, number), 1);
    expectPoint(found, 2, 0, 0);
    expectPoint(other, 2, 1, 2);
    EXPECT_DOUBLE_EQ(value(number), std::sqrt(5));
    ASSERT_EQ(MKGetRayByTwoPoints3(point(6, 1, 0), point(7, 1, 0), k, ray), 3);
    ASSERT_EQ(MKGetDistanceBetweenTwoLines3(k, ray, l, part, found, other, number), 1);
    expectPoint(found, 6, 1, 0);
    expectPoint(other, 3, 0, 0);
}

TEST_F(MetricsTest, WhatLiesAtInfinityHasNoMeasure)
{
    const auto o = point(0, 0, 0), infinite = point(1, 0, 0, 0);
    const auto far = line(infinite, point(0, 1, 0, 0)), x = line(o, infinite);
    const auto z = plane(0, 0, 1, 0), infinity = plane(0, 0, 0, 1);
    EXPECT_EQ(MKGetDistanceBetweenPointAndLine3(infinite, x, nullptr, found, number), 0);
    EXPECT_EQ(MKGetDistanceBetweenPointAndLine3(o, far, nullptr, found, number), 0);
    EXPECT_EQ(MKGetDistanceBetweenPointAndPlane3(infinite, z, nullptr, found, number), 0);
    EXPECT_EQ(MKGetDistanceBetweenPointAndPlane3(o, infinity, nullptr, found, number), 0);
    EXPECT_EQ(MKGetDistanceBetweenTwoLines3(x, nullptr, far, nullptr, found, other, number), 0);
    EXPECT_EQ(MKGetAngleByThreePoints3(o, infinite, point(1, 1, 1), true, number), 0);
    EXPECT_EQ(MKGetAngleByThreePoints3(o, o, point(1, 1, 1), true, number), 0);
    EXPECT_EQ(MKGetAngleByLineAndPlane3(far, z, true, number), 0);
    EXPECT_EQ(MKGetAngleByLineAndPlane3(x, infinity, true, number), 0);
    EXPECT_EQ(MKGetDistanceBetweenPointAndLine3(o, x, nullptr, nullptr, number), -1);
    EXPECT_EQ(MKGetAngleByLineAndPlane3(x, z, true, nullptr), -1);
}

TEST_F(MetricsTest, Angles)
{
    const auto o = point(0, 0, 0);
    const struct {
        double x, y, z, degrees;
    } cases[] = {{3, 0, 0, 0}, {0, 2, 0, 90}, {1, 1, 0, 45}, {-5, 0, 0, 180}, {-1, 0, 1, 135}, {1, 1e-14, 0, 0}};
    for (const auto& c : cases) {
        const auto end = point(c.x, c.y, c.z);
        ASSERT_EQ(MKGetAngleByThreePoints3(o, point(1, 0, 0), end, true, number), 1);
        EXPECT_NEAR(value(number), c.degrees, 1e-12);
        ASSERT_EQ(MKGetAngleByThreePoints3(o, end, point(1, 0, 0), false, number), 1);
        EXPECT_NEAR(value(number), c.degrees * mk::DEG_TO_RAD, 1e-14);
        // With the plane across the x axis the line makes the rest of a right angle.
        for (double side : {1.0, -1.0}) {
            ASSERT_EQ(MKGetAngleByLineAndPlane3(line(o, end), plane(side, 0, 0, 7), true, number), 1);
            EXPECT_NEAR(value(number), std::fabs(90 - c.degrees), 1e-12);
        }
    }
}

TEST_F(MetricsTest, RaysPickTheNearestPoint)
{
    const auto beside = point(0.2, 0, 0), behind = point(0, -0.21, 9), same = point(-0.1, 0, 1), far = point(0.3, 0, 0);
    sMKPoint3* points[] = {far, beside, behind, same, same};
    Ray down({0, 0, 5}, {0, 0, -1});
    int index = 9;
    EXPECT_EQ(MKPickPointInArray3(1, points, down, &index), 0);
    EXPECT_EQ(index, 9);
    ASSERT_EQ(MKPickPointInArray3(3, points, down, &index), 1);
    EXPECT_EQ(index, 1);
    EXPECT_DOUBLE_EQ(down.ray.distance, 0.2);
    ASSERT_EQ(MKPickPointInArray3(5, points, down, &index), 1);
    EXPECT_EQ(index, 3);
    EXPECT_DOUBLE_EQ(down.ray.depth, 4);
    EXPECT_EQ(MKPickPointInArray3(5, points, nullptr, &index), 0);
}

TEST_F(MetricsTest, RaysPickPlacesOfLinesAndPlanes)
{
    const auto x = line(point(0, 0, 0), point(1, 0, 0));
    const auto z = plane(0, 0, 1, 0);
    auto onLine = MK_NEW(LineParameter3);
    auto onPlane = MK_NEW(PlaneParameter3);
    Ray down({2, 1, 5}, {0, 0, -1}, 0.01), along({2, 1, 5}, {1, 0, 0}, 0.01);
    ASSERT_EQ(MKPickPointOnLine3(x, down, onLine), 1);
    ASSERT_EQ(MKGetPointFromLineParameter3(onLine, x, found), 1);
    expectPoint(found, 2, 0, 0);
    EXPECT_DOUBLE_EQ(down.ray.distance, 1); // how far the line passes the ray, whatever reach was asked for
    EXPECT_DOUBLE_EQ(down.ray.depth, 5);
    EXPECT_EQ(MKPickPointOnLine3(x, along, onLine), 0);

    down.ray.distance = 0.25;
    ASSERT_EQ(MKPickPointOnPlane3(z, down, onPlane), 1);
    ASSERT_EQ(MKGetPointFromPlaneParameter3(onPlane, z, found), 1);
    expectPoint(found, 2, 1, 0);
    EXPECT_EQ(down.ray.distance, 0.25);
    EXPECT_DOUBLE_EQ(down.ray.depth, 5);
    EXPECT_EQ(MKPickPointOnPlane3(z, along, onPlane), 0);
    EXPECT_EQ(along.ray.depth, 200);

    auto flat = MK_NEW(Line2);
    auto place = MK_NEW(LineParameter2);
    auto foot = MK_NEW(Point2);
    for (const Numbers<3>& h : {Numbers<3>{1, 2, -5}, {0, 1, -2}, {3, 0, 1}, {1, 1, 0}}) {
        ASSERT_EQ(MKSetLineDoubleCoordinates2(h.data(), flat), 0);
        const double px = 3, py = 6, size = std::hypot(h[0], h[1]);
        const double height = (h[0] * px + h[1] * py + h[2]) / size;
        Ray at({px, py, 0}, {});
        ASSERT_EQ(MKPickPointOnLine2(flat, at, place), 1);
        EXPECT_NEAR(at.ray.distance, std::fabs(height), 1e-14);
        ASSERT_EQ(MKGetPointFromLineParameter2(place, flat, foot), 1);
        EXPECT_EQ(MKArePointsEqual2(foot, point2(px - height * h[0] / size, py - height * h[1] / size)), 1);
    }
}

TEST_F(MetricsTest, ClippingKeepsTheBorder)
{
    auto clip = MK_NEW(Transfo3);
    auto clip2 = MK_NEW(Transfo2);
    MKSetTransfoToIdentity3(clip);
    MKSetTransfoToIdentity2(clip2);
    EXPECT_EQ(MKClipPoint3(point(1, -1, 0.5), clip), 1);
    EXPECT_EQ(MKClipPoint3(point(1 + 1e-13, 0, 0), clip), 1);
    EXPECT_EQ(MKClipPoint3(point(1.001, 0, 0), clip), 0);
    EXPECT_EQ(MKClipPoint3(point(0, 0, -1.001), clip), 0);
    EXPECT_EQ(MKClipPoint3(point(1, 0, 0, 0), clip), 0);
    EXPECT_EQ(MKClipPoint2(point2(1, -1), clip2), 1);
    EXPECT_EQ(MKClipPoint2(point2(0, 1.1), clip2), 0);
    EXPECT_EQ(MKClipPoint3(nullptr, clip), -1);
}

TEST_F(MetricsTest, LinesAreDrawnWithTheirLength)
{
    const auto l = line(point(0, 0, 0), point(3, 0, 4));
    const mk::Line3& drawn = *mk::mk_ccast<mk::Line3>(static_cast<sMKLine3*>(l));
    for (int flags = 0; flags < 8; flags++) {
        Recorder recorder;
        recorder.device.flags = flags;
        drawn.discretizeArcGraphic(0, 0, 0.25, &recorder.device);
        ASSERT_EQ(recorder.primitives.size(), flags & MK_DEVICE_CURVES ? 1u : 0u);
        if (recorder.primitives.empty()) continue;
        const auto& [kind, vertices] = recorder.primitives[0];
        EXPECT_EQ(kind, 2);
        ASSERT_EQ(vertices.size(), 2u);
        const double way = std::fabs(vertices[1].tex[0] - vertices[0].tex[0]);
        const mk::Point3 end(vertices[1].point[0], vertices[1].point[1], vertices[1].point[2], vertices[1].point[3]);
        EXPECT_NEAR(way, *mk::distance(mk::Point3(0, 0, 0, 1), end), 1e-12);
        EXPECT_GT(way, 0.2);
    }
    Recorder recorder;
    drawn.discretizeArcGraphic(2, 0, 1, &recorder.device); // a line has two edges
    EXPECT_TRUE(recorder.primitives.empty());
}

} // namespace
