// Spheres, cones and cylinders as a view meets them: picked and drawn. And what they hold.

#include "quadric_samples.h"
#include "recorder.h"

using namespace mk;

namespace {

// Checks how spheres, cones and cylinders are picked by rays, measured, and handed to a drawing
// device. Picking and measuring use random solids from the sample fixture besides a few fixed ones
// whose results can be worked out by hand. The drawing test clips a quadric into a subset first,
// then discretizes that subset into a recorder and looks at the primitives it received. Quadrics
// without a finite extent run through the tests as well, since they must yield a defined answer
// instead of a number that looks like a measure.
class QuadricViewTest : public SolidSampleTest {
  protected:
    struct Pick {
        Vec3 point;
        double depth, distance;
    };
    static std::optional<Pick> pick(const Quadric3& quadric, const Vec3& origin, const Vec3& way, double depth = 200)
    {
        // The ray carries limits in and results out: a hit replaces depth and distance, a miss
        // must leave both as they were. The 0.3 does not bound the distance itself, as rays below
        // pick outlines 1 and 2 units away.
        sMKPickingRay ray{origin.v, way.v, 0.3, depth};
        SurfaceParameter place;
        Point3 p;
        if (!quadric.pickPointOnSurface(&ray, place)) {
            EXPECT_EQ(ray.depth, depth);
            EXPECT_EQ(ray.distance, 0.3);
            return {};
        }
        // The point is computed again from the face and the two parameters that picking returned,
        // so a wrong parameter shows up as a wrong point.
        EXPECT_TRUE(quadric.getPointOnSurface(place.face, place.u, place.v, p.x.v));
        return Pick{affine(p), ray.depth, ray.distance};
    }
    const Quadric3 unitCone =
        *coneByConicAndPoint(*circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0)), point(0, 0, 2));
};

TEST_F(QuadricViewTest, RaysPickTheFirstPointThatTheyMeet)
{
    for (int i = 0; i < 3000; i++) {
        const Solid s = solid(i % 2);
        // The share stops at 0.9 to keep the target away from the apex, where a cone has no
        // tangent plane. The origin lies 5 to 30 units off in any direction, so another part of
        // the surface may come first.
        const Vec3 target = s.at(number(0, 6), number(0, 0.9)), origin = target + number(5, 30) * unit();
        Vec3 way = target - origin;
        const double depth = length(way);
        // The length is taken before the scaling. With a direction of length 1, depths along the
        // ray are distances and can be compared with it.
        way = 1 / depth * way;
        const auto first = pick(s.quadric, origin, way);
        ASSERT_TRUE(first);
        // The target itself lies on the ray, so the first hit can be nearer but not farther, apart
        // from rounding.
        EXPECT_LT(first->depth, depth + 1e-6);
        EXPECT_EQ(first->distance, 0);
        expectNear(first->point, origin + first->depth * way, 1e-6);
        // The depth limit excludes its own value: a surface exactly as far away as an earlier hit
        // does not replace it.
        EXPECT_FALSE(pick(s.quadric, origin, way, first->depth));
        // Behind the first point lies the target, unless it was the first.
        if (first->depth < depth - 1e-3) {
            // Starts a little behind the first hit, so that it is not found again. The condition
            // above leaves out rays on which both hits are nearly the same point.
            const auto second = pick(s.quadric, first->point + 1e-6 * way, way);
            ASSERT_TRUE(second);
            expectNear(second->point, target, 1e-5);
        }

        const Vec3 center = place(5);
        const auto sphere = sphereByCenterAndRadius(point(center), 2);
        // From 9 units away the sphere of radius 2 is met at 9 - 2 = 7. A ray from the middle has
        // only the far wall ahead of it.
        const auto near = pick(*sphere, center - 9 * way, way), far = pick(*sphere, center, way);
        ASSERT_TRUE(near && far);
        EXPECT_NEAR(near->depth, 7, 1e-9);
        expectNear(far->point, center + 2 * way, 1e-9); // from within
    }
}

TEST_F(QuadricViewTest, RaysBesideASurfacePickItsOutline)
{
    const auto sphere = sphereByCenterAndRadius(point(0, 0, 0), 2);
    // The ray passes at y = 3, and the sphere ends at y = 2, so the nearest point of the outline
    // is 1 away at depth 9.
    const auto beside = pick(*sphere, {0, 3, 9}, {0, 0, -1});
    ASSERT_TRUE(beside);
    expectNear(beside->point, {0, 2, 0});
    EXPECT_NEAR(beside->depth, 9, 1e-12);
    EXPECT_NEAR(beside->distance, 1, 1e-12);
    EXPECT_TRUE(pick(*sphere, {0, 2, 9}, {0, 0, -1}));   // touching it
    EXPECT_FALSE(pick(*sphere, {0, 3, -9}, {0, 0, -1})); // all of it lies behind

    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    const auto cylinder = cylinderByConicAndVector(*circle, {0, 0, 2});
    const auto wall = pick(*cylinder, {-100, 3, 1}, {1, 0, 0});
    ASSERT_TRUE(wall);
    // The line of sight that touches the unit circle from (-100, 3) does so where -100x + 3y = 1.
    // With y close to 1 this gives x = 0.02. The distance from the ray is then 3 - 1 = 2.
    expectNear(wall->point, {0.02, 1, 1}, 1e-3); // where the ray's origin sees the edge
    EXPECT_NEAR(wall->distance, 2, 0.01);

    // A cone ends in its apex: what lies beyond belongs to another one.
    const auto below = pick(unitCone, {-9, 0, 1}, {1, 0, 0});
    ASSERT_TRUE(below);
    // The cone has radius 1 at height 0 and ends at height 2, so at height 1 its radius is 0.5.
    expectNear(below->point, {-0.5, 0, 1});
    const double slope = 1 / std::sqrt(1 + 25.0);
    // The ray meets the mirrored cone above the apex at a height of about 6.3 and the real one at
    // about 0.14. The first meeting has to be passed over without ending the search.
    const auto both = pick(unitCone, {2.5, 0, 8}, {-slope, 0, -5 * slope}); // meets the other nappe first
    ASSERT_TRUE(both);
    EXPECT_LT(both->point[2], 2);
    EXPECT_EQ(both->distance, 0);

    // The four points share the plane z = 2 but no circle, so no sphere holds them. The result is
    // still a quadric, but one that offers nothing to pick.
    const auto flat = sphereByFourPoints(point(1, 0, 2), point(0, 1, 2), point(-1, 0, 2), point(3, 5, 2));
    EXPECT_FALSE(pick(*flat, {0, 0, 9}, {0, 0, -1}));
}

TEST_F(QuadricViewTest, Measures)
{
    const auto sphere = sphereByCenterAndRadius(point(1, 2, 3), 2);
    EXPECT_DOUBLE_EQ(*getVolumeOfQuadric(*sphere), 32 * PI / 3);
    EXPECT_DOUBLE_EQ(*getAreaOfQuadric(*sphere), 16 * PI);
    expectNear(affine(*getBarycenterOfQuadric(*sphere)), {1, 2, 3});

    for (int i = 0; i < 200; i++) {
        const Sheet s = sheet(5);
        const auto circle = circleOnPlaneByCenterAndRadius(s.plane(), point(s.origin), 3);
        const auto cone = coneByConicAndPoint(*circle, point(s.at(0, 0, 4)));
        // With radius 3 and height 4 the slant is 5. The volume is 9 * 4 / 3 = 12 times pi, the
        // area 3 * 5 = 15 times pi, so the base disc does not count. The barycenter lies at a
        // quarter of the height.
        EXPECT_NEAR(*getVolumeOfQuadric(*cone), 12 * PI, 1e-9);
        EXPECT_NEAR(*getAreaOfQuadric(*cone), 15 * PI, 1e-9);
        expectNear(affine(*getBarycenterOfQuadric(*cone)), s.at(0, 0, 1), 1e-9);

        // A cylinder along a segment that does not start in the plane of the point.
        Line3 axis;
        CurveSubset segment(lineTopology());
        sublineByTwoPoints(point(s.at(0, 0, 1)), point(s.at(0, 0, 3)), axis, segment, false);
        // The point only sets the radius 1, while the segment from 1 to 3 sets the ends. That
        // gives volume 2 pi, area 4 pi and a middle at height 2, although the point lies at -2.
        const auto cylinder = cylinderByAxisAndPoint(axis, &segment, point(s.at(1, 0, -2)));
        if (cylinder) {
            EXPECT_NEAR(*getVolumeOfQuadric(*cylinder), 2 * PI, 1e-9);
            EXPECT_NEAR(*getAreaOfQuadric(*cylinder), 4 * PI, 1e-9);
            expectNear(affine(*getBarycenterOfQuadric(*cylinder)), s.at(0, 0, 2), 1e-9);
        }

        // Oblique solids over an ellipse, measured with many triangles.
        const Solid solid = this->solid(i % 2);
        // Only the part of the axis along the base normal counts as height, so the formulas also
        // hold for oblique solids. The absolute value covers a normal on the other side.
        const double height = std::fabs(dot(solid.isCone ? solid.apex - solid.base.origin : solid.apex, solid.base.n));
        EXPECT_NEAR(*getVolumeOfQuadric(solid.quadric) / (PI * solid.a * solid.b * height), solid.isCone ? 1. / 3 : 1,
                    1e-9);
        double area = 0;
        constexpr int steps = 2000;
        for (int k = 0; k < steps; k++) {
            const Vec3 p = solid.at(TWO_PI * k / steps, 0), q = solid.at(TWO_PI * (k + 1) / steps, 0);
            // A cone is cut into triangles that meet in the apex, a cylinder into parallelograms,
            // hence the half in one case only. With 2000 steps the chords fall short of the curve
            // by far less than the 1e-5 allowed.
            area += solid.isCone ? length(cross(solid.apex - p, q - p)) / 2 : length(cross(solid.apex, q - p));
        }
        EXPECT_NEAR(*getAreaOfQuadric(solid.quadric) / area, 1, 1e-5);
        expectNear(affine(*getBarycenterOfQuadric(solid.quadric)),
                   solid.isCone ? solid.base.origin + 0.25 * (solid.apex - solid.base.origin)
                                : solid.base.origin + 0.5 * solid.apex,
                   1e-8);
    }
}

TEST_F(QuadricViewTest, WhatHasNoEndHasNoMeasure)
{
    auto quadric = MK_NEW(Quadric3);
    auto real = MK_NEW(Real);
    auto center = MK_NEW(Point3);
    const auto measure = [&](int result, double expected) {
        // Starts at 7, which is neither expected value, so that a call that writes nothing is
        // noticed.
        double value = 7;
        EXPECT_EQ(MKGetVolumeOfQuadric3(quadric, real), result);
        MKGetRealDoubleValue(real, &value);
        EXPECT_EQ(value, expected);
        EXPECT_EQ(MKGetAreaOfQuadric3(quadric, real), result);
        MKGetRealDoubleValue(real, &value);
        EXPECT_EQ(value, expected);
    };
    // A quadric that was just created has no shape yet: the answer is -1 and the value 0. Shapes
    // without end give the answer 0 and the largest value instead.
    measure(-1, 0);
    *out(&*quadric) = *sphereByFourPoints(point(1, 0, 2), point(0, 1, 2), point(-1, 0, 2), point(3, 5, 2));
    measure(0, LARGEST_POSITIVE);
    EXPECT_EQ(MKGetQuadricBarycenter(quadric, nullptr, center), 0);
    // The points satisfy y = x * x, so the cone stands on an open curve and has no finite measure
    // although its apex is finite.
    const auto parabola =
        conicByFiveCoplanarPoints({point(0, 0, 0), point(1, 1, 0), point(-1, 1, 0), point(2, 4, 0), point(-2, 4, 0)});
    *out(&*quadric) = *coneByConicAndPoint(*parabola, point(0, 0, 5));
    measure(0, LARGEST_POSITIVE);
    // Over a circle, but towards infinity.
    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    *out(&*quadric) = *coneByConicAndPoint(*circle, Point3(0, 0, 1, 0));
    measure(0, LARGEST_POSITIVE);
}

// ---- drawing

constexpr int all = MK_DEVICE_POINTS | MK_DEVICE_CURVES | MK_DEVICE_SURFACES;

TEST_F(QuadricViewTest, DevicesReceiveWholeQuadrics)
{
    auto quadric = MK_NEW(Quadric3);
    auto subset = MK_NEW(QuadricSubset3);
    auto view = MK_NEW(Transfo3);
    // Quadric, subset and view are shared by all drawings, the recorder is new for each. Clipping
    // has to come first, because the discretization reads the subset that it fills.
    const auto draw = [&](const Quadric3& shape, int flags) {
        Recorder recorder;
        recorder.device.flags = flags;
        *out(&*quadric) = shape;
        EXPECT_EQ(MKClipQuadricSubset3(subset, quadric, view), 0);
        EXPECT_EQ(MKDiscretizeGraphicQuadric3(subset, quadric, &recorder.device), 0);
        return recorder.primitives;
    };
    const auto kinds = [&](const Quadric3& shape, int flags = all) {
        std::vector<int> kinds;
        for (const auto& primitive : draw(shape, flags)) kinds.push_back(primitive.kind);
        return kinds;
    };

    // Large spheres come with the sphere about the origin that cuts them.
    const struct {
        Vec3 center;
        // A clip of 0 stands for a sphere that is not cut. The device gets it as the fourth
        // coordinate of a second vertex at the origin, and the radius in the same place of the
        // first.
        double radius, clip;
    } spheres[] = {{{1, 2, 3}, 2, 0}, {{0, 0, 0}, 6, 12}, {{10, 0, 0}, 7, 20}};
    for (const auto& s : spheres) {
        const auto drawn = draw(*sphereByCenterAndRadius(point(s.center), s.radius), MK_DEVICE_POINTS);
        ASSERT_EQ(drawn.size(), 1);
        EXPECT_EQ(drawn[0].kind, 9);
        const auto& vertices = drawn[0].vertices;
        ASSERT_EQ(vertices.size(), 2);
        expectNear(xyz(vertices[0].point.data()), s.center);
        EXPECT_EQ(vertices[0].point[3], s.radius);
        EXPECT_EQ(vertices[1].point, (std::vector<double>{0, 0, 0, s.clip}));
    }

    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    const Quadric3 tall = *coneByConicAndPoint(*circle, point(0, 0, 50));
    const Quadric3 cylinder = *cylinderByConicAndVector(*circle, {0, 0, 2});
    EXPECT_EQ(kinds(unitCone), (std::vector{11, 10}));
    EXPECT_EQ(kinds(unitCone, MK_DEVICE_SURFACES), (std::vector{11}));
    EXPECT_EQ(kinds(unitCone, MK_DEVICE_CURVES), (std::vector{10}));
    EXPECT_EQ(kinds(unitCone, MK_DEVICE_POINTS), (std::vector<int>{}));
    EXPECT_EQ(kinds(tall), (std::vector{12, 10}));
    EXPECT_EQ(kinds(cylinder), (std::vector{12, 10}));
    // Drawn together with its surface the cylinder sends one curve, but alone it sends two, so the
    // count of curves depends on the flags.
    EXPECT_EQ(kinds(cylinder, MK_DEVICE_CURVES), (std::vector{10, 10}));
    const auto flat = sphereByFourPoints(point(1, 0, 2), point(0, 1, 2), point(-1, 0, 2), point(3, 5, 2));
    EXPECT_EQ(kinds(*flat), (std::vector<int>{}));

    // From the upper rim down to the plane of the lower one, with a pattern that closes around the rim.
    const auto side = draw(cylinder, all)[0].vertices;
    ASSERT_EQ(side.size(), 3);
    // A fourth coordinate of 0 makes the first vertex a direction. The second holds the plane of
    // the lower rim, the third the points of the upper one.
    EXPECT_EQ(side[0].point[3], 0);
    EXPECT_TRUE(isPointOnPlane(point(5, 7, 0), *Plane3::fromCoordinates({side[1].point[0], side[1].point[1],
                                                                         side[1].point[2], side[1].point[3]})));
    EXPECT_NEAR(length(xyz(side[1].point.data())), 1, 1e-12) << "devices take the rest for a distance";
    // The flags hold the number of rim points here. Each takes nine numbers, of which the first
    // three are its place.
    for (int k = 0; k < side[2].flags; k++) {
        EXPECT_NEAR(side[2].point[9 * k + 2], 2, 1e-12);
        EXPECT_NEAR(std::hypot(side[2].point[9 * k], side[2].point[9 * k + 1]), 1, 1e-12);
    }
    const double pattern = std::ranges::max(side[2].tex);
    // The pattern has to run a whole number of times around the rim, or a seam would show where
    // the end meets the start.
    EXPECT_NEAR(pattern, std::round(pattern), 1e-9);

    // A label on a jar and the jar are cut alike, whatever point gave the radius and wherever the axis leads.
    const auto generators = [&](const Point3& onRim, double height) {
        const Line3 axis = *lineByTwoPoints(point(0, 0, 0), point(0, 0, height));
        const auto drawn = draw(*cylinderByConicAndVector(*circleByAxisAndPoint(axis, onRim), {0, 0, height}), all);
        std::vector<Vec3> places;
        const Recorder::Vertex& rim = drawn[0].vertices[2];
        // The height is dropped because the two rims lie at different heights; only the positions
        // around the axis are compared.
        for (int k = 0; k < rim.flags; k++) places.push_back({rim.point[9 * k], rim.point[9 * k + 1], 0});
        return places;
    };
    // Both points are 2 away from the axis, as 1.2 and 1.6 give 1.44 + 2.56 = 4. The label starts
    // at another angle and runs the other way, and still must be cut at the same places. Otherwise
    // the flat strips of one would poke through the other.
    const std::vector<Vec3> jar = generators(point(2, 0, 0), 5), label = generators(point(1.2, 1.6, 1), -2);
    ASSERT_EQ(jar.size(), label.size());
    for (const Vec3& place : label)
        EXPECT_TRUE(std::ranges::any_of(jar, [&](const Vec3& other) { return length(other - place) < 1e-9; }));
    EXPECT_EQ(MKDiscretizeGraphicQuadric3(subset, quadric, nullptr), -1);
}

} // namespace
