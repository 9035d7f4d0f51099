// Classical theorems hold in a figure while its free points wander, through places where parts of it are undefined.

#include "construction_fixture.h"

#include <algorithm>

using namespace names;

namespace {

class TheoremsTest : public ConstructionTest {
  protected:
    // Moves one point after the other to whole coordinates, where many of them coincide or lie on a line, and to any
    // others. The theorem is checked whenever all of `parts` are defined, which must be the case often enough.
    template <class Theorem> void wander(const std::vector<sDEObject*>& points, bool inPlane,
                                         const std::vector<sDEObject*>& parts, Theorem theorem)
    {
        std::mt19937 random(11);
        int defined = 0, undefined = 0;
        for (int step = 0; step < 500; ++step) {
            const auto coordinate = [&] {
                return step % 3 ? static_cast<double>(random() % 7) - 3
                                : std::uniform_real_distribution(-3., 3.)(random);
            };
            const double x = coordinate(), y = coordinate(), z = coordinate();
            move(points[random() % points.size()], x, y, inPlane ? 0 : z);
            const bool all = std::ranges::all_of(parts, [](sDEObject* part) { return de::isDefined(part); });
            ++(all ? defined : undefined);
            if (all) theorem(step);
        }
        EXPECT_GT(defined, 100);
        EXPECT_GT(undefined, 0);
    }
    std::vector<sDEObject*> freePoints(const std::vector<Place>& places)
    {
        std::vector<sDEObject*> points;
        for (const Place& place : places) points.push_back(freePoint(place[0], place[1], place[2]));
        return points;
    }
    sDEObject* line(sDEObject* a, sDEObject* b) { return build(line_by_two_points3, {a, b}); }
    sDEObject* middle(sDEObject* a, sDEObject* b) { return build(point_middle_of_two_points3, {a, b}); }
    sDEObject* meet(sDEObject* a, sDEObject* b) { return build(point_by_two_coplanar_lines3, {a, b}); }
};

// The circle through the middles of a triangle's sides passes through the feet of its heights, and is half as long as
// the one through the corners.
TEST_F(TheoremsTest, NinePointCircle)
{
    const auto p = freePoints({{0, 0, 0}, {3, 0, 0}, {1, 2, 1}});
    sDEObject* plane = build(plane_by_three_points3, p);
    sDEObject* nine = build(circle_by_three_points3, {middle(p[0], p[1]), middle(p[1], p[2]), middle(p[2], p[0])});
    sDEObject* outer = build(circle_by_three_points3, p);
    sDEObject* side = line(p[0], p[1]);
    sDEObject* height = build(line_perpendicular_to_line_in_plane_by_point3, {side, plane, p[2]});
    sDEObject* foot = meet(side, height);
    wander(p, false, {plane, nine, outer, foot}, [&](int step) {
        EXPECT_TRUE(contains(nine, foot)) << step;
        EXPECT_NEAR(2 * length(nine), length(outer), 1e-8 * length(outer)) << step;
    });
    expectToFollow(p);
}

// Pascal: the opposite sides of a hexagon in a conic meet on a line. The sixth corner is where a line through the first
// meets the conic again.
TEST_F(TheoremsTest, HexagonInAConic)
{
    auto p = freePoints({{3, 0, 0}, {1, 2, 0}, {-2, 1, 0}, {-2, -2, 0}, {1, -3, 0}, {0, 0, 0}});
    sDEObject* conic = build(conic_by_five_coplanar_points3, {p.begin(), p.begin() + 5});
    const auto corners = buildAll(points_by_line_and_conic3, {line(p[0], p[5]), conic});
    ASSERT_TRUE(de::isDefined(corners[0]));
    EXPECT_FALSE(de::isDefined(corners[1]));
    const auto corner = [&](int i) { return i == 5 ? corners[0] : p[i]; };
    std::vector<sDEObject*> parts;
    for (int i = 0; i < 3; ++i)
        parts.push_back(meet(line(corner(i), corner(i + 1)), line(corner(i + 3), corner((i + 4) % 6))));
    wander(p, true, parts, [&](int step) {
        sMKPoint3* const last = de::getMKPoint3(parts[2]);
        sMKPoint3* points[] = {de::getMKPoint3(parts[0]), de::getMKPoint3(parts[1]), last, last};
        EXPECT_LE(de::mk().MKGetPointSystemRank3(4, points), 2) << step;
        EXPECT_TRUE(contains(conic, corners[0])) << step;
    });
}

// The pole of a point's polar is the point, for circles and for spheres, and the two polars meet at right angles.
TEST_F(TheoremsTest, PolesAndPolars)
{
    const auto p = freePoints({{0, 0, 0}, {2, 0, 0}, {3, 3, 0}});
    sDEObject* plane = build(plane_by_three_points3, freePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}));
    sDEObject* circle = build(circle_on_plane_by_center_and_point3, {plane, p[0], p[1]});
    sDEObject* sphere = build(sphere_by_center_and_point3, {p[0], p[1]});
    sDEObject* polar = build(polar_line_by_point_and_conic3, {p[2], circle});
    sDEObject* surface = build(polar_plane_by_point_and_quadric3, {p[2], sphere});
    sDEObject* pole = build(polar_point_by_line_and_conic3, {polar, circle});
    sDEObject* back = build(polar_point_by_plane_and_quadric3, {surface, sphere});
    const auto touching = buildAll(points_by_plane_and_conic3, {surface, circle});
    wander(p, true, {pole, back}, [&](int step) {
        EXPECT_EQ(de::mk().MKArePointsEqual3(de::getMKPoint3(pole), de::getMKPoint3(p[2])), 1) << step;
        EXPECT_EQ(de::mk().MKArePointsEqual3(de::getMKPoint3(back), de::getMKPoint3(p[2])), 1) << step;
        if (!de::isDefined(touching[0])) return;
        const Place t = at(touching[0]), c = at(p[0]), q = at(p[2]);
        EXPECT_NEAR((t[0] - c[0]) * (t[0] - q[0]) + (t[1] - c[1]) * (t[1] - q[1]), 0, 1e-6) << step;
    });
    expectToFollow(p);
}

// Three spheres meet two by two in circles, which have the same two points in common.
TEST_F(TheoremsTest, CirclesOfThreeSpheres)
{
    const auto p = freePoints({{0, 0, 0}, {2, 0, 0}, {1, 2, 0}, {1, 1, 1}});
    sDEObject* spheres[3];
    for (int i = 0; i < 3; ++i) spheres[i] = build(sphere_by_center_and_point3, {p[i], p[3]});
    sDEObject* circle = build(circle_by_two_spheres3, {spheres[0], spheres[1]});
    sDEObject* other = build(circle_by_two_spheres3, {spheres[1], spheres[2]});
    // The spheres are known to have the fourth point in common, so that one is new.
    const auto common = buildAll(points_by_two_circles3, {circle, other});
    const auto onSphere = buildAll(points_by_circle_and_sphere3, {circle, spheres[2]});
    EXPECT_EQ(liesOn(common[0], spheres[2]), 1);
    wander(p, false, {common[0]}, [&](int step) {
        EXPECT_FALSE(de::isDefined(common[1])) << step;
        for (sDEObject* sphere : spheres) EXPECT_TRUE(contains(sphere, common[0])) << step;
        EXPECT_LT(distance(common[0], onSphere[0]), 1e-6) << step;
    });
}

// Three thirds of a circle lead back to where they start.
TEST_F(TheoremsTest, RegularTriangle)
{
    const auto p = freePoints({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}});
    sDEObject *third = make(real, L"1"), *circle = build(circle_by_three_points3, p);
    sDEObject* corner = p[0];
    std::vector<sDEObject*> corners{circle};
    for (int i = 0; i < 3; ++i) corners.push_back(corner = build(point_by_real_and_conic3, {third, circle, corner}));
    wander(p, false, {circle}, [&](int step) {
        const double whole = length(circle);
        if (!(whole < 1e9)) return; // a line
        std::wostringstream text;
        text.precision(17);
        text << whole / 3;
        EXPECT_EQ(parse(third, value, text.str().c_str()), 1);
        DEProcessTasks(0);
        EXPECT_LT(distance(corners[3], p[0]), 1e-9 * whole) << step;
        EXPECT_NEAR(distance(corners[1], corners[2]), whole * std::sqrt(3) / (4 * std::acos(0.)), 1e-9 * whole) << step;
    });
}

// Van Aubel: squares on the sides of a quadrilateral. The lines between the middles of opposite squares are equally
// long and perpendicular.
TEST_F(TheoremsTest, SquaresOnAQuadrilateral)
{
    const auto p = freePoints({{0, 0, 0}, {3, 0, 0}, {2, 2, 0}, {0, 1, 0}});
    sDEObject *vertical = line(freePoint(0, 0, 0), freePoint(0, 0, 1)), *quarter = make(real, L"90");
    std::vector<sDEObject*> middles;
    for (int i = 0; i < 4; ++i) {
        sDEObject* axis = build(line_parallel_to_line_by_point3, {vertical, middle(p[i], p[(i + 1) % 4])});
        middles.push_back(build(object_image_by_axis_and_angle_rotation3, {axis, quarter, p[i]}));
    }
    middles.push_back(line(middles[0], middles[2])); // undefined when they coincide
    wander(p, true, middles, [&](int step) {
        const Place a = at(middles[0]), b = at(middles[1]), c = at(middles[2]), d = at(middles[3]);
        EXPECT_NEAR(c[0] - a[0], d[1] - b[1], 1e-9) << step;
        EXPECT_NEAR(c[1] - a[1], b[0] - d[0], 1e-9) << step;
    });
}

// An inversion undoes itself, also where circles and spheres become lines and planes.
TEST_F(TheoremsTest, InversionsUndoThemselves)
{
    const auto p = freePoints({{0, 0, 0}, {3, 0, 0}, {2, 2, 0}, {0, 1, 0}});
    sDEObject* power = make(real, L"3");
    const auto invert = [&](sDEObject* object) {
        return build(object_image_by_center_and_factor_inversion3, {p[0], power, object});
    };
    sDEObject* circle = build(circle_by_three_points3, {p[1], p[2], p[3]});
    sDEObject* sphere = build(sphere_by_center_and_point3, {p[1], p[2]});
    sDEObject *circleBack = invert(invert(circle)), *sphereBack = invert(invert(sphere));
    wander(p, true, {circle, sphere}, [&](int step) {
        for (int i = 1; i < 4; ++i) EXPECT_TRUE(contains(circleBack, p[i])) << step;
        EXPECT_TRUE(contains(sphereBack, p[2])) << step;
    });
}

} // namespace
