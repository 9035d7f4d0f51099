// Points where lines, planes, curves and surfaces meet, and lengths that are carried along lines and circles.

#include "construction_fixture.h"

using namespace names;

namespace {

// The figures share one crossing so that a single pair of places answers for many tools. The line,
// the plane x = 4, both circles and the sphere all pass through (4, 3, 0) and (4, -3, 0), as 4² +
// 3² = 5² from O and (8 - 4)² + 3² = 5² from F. Moving a point in SetUp changes the expected
// numbers of several tests at once.
class IntersectionsTest : public ConstructionTest {
  protected:
    void SetUp() override
    {
        ConstructionTest::SetUp();
        is = {{'O', freePoint(0, 0, 0)}, {'A', freePoint(5, 0, 0)}, {'B', freePoint(0, 5, 0)},
              {'C', freePoint(0, 0, 5)}, {'D', freePoint(4, 0, 0)}, {'E', freePoint(4, 1, 0)},
              {'F', freePoint(8, 0, 0)}};
        is['z'] = build(plane_by_three_points3, {is['O'], is['A'], is['B']});            // z = 0
        // D and E lie in this plane, and the unnamed third point (4, 0, 1) sets it upright. It
        // then holds the whole line 'l'.
        is['w'] = build(plane_by_three_points3, {is['D'], is['E'], freePoint(4, 0, 1)}); // x = 4
        // It runs from D to E, so towards growing y. The tests that expect one slot and not the
        // other depend on this direction.
        is['l'] = build(line_by_two_points3, {is['D'], is['E']});
        is['c'] = build(circle_on_plane_by_center_and_point3, {is['z'], is['O'], is['A']});
        is['d'] = build(circle_on_plane_by_center_and_point3, {is['z'], is['F'], freePoint(13, 0, 0)});
        is['k'] = build(sphere_by_center_and_point3, {is['O'], is['A']});
    }
    // The same two places give a line, a ray, a segment or a vector, depending on the class. The
    // order of a and b sets the direction, and with it which crossing comes first.
    sDEObject* lineBetween(Place a, Place b, int classId = line_by_two_points3)
    {
        return build(classId, {freePoint(a[0], a[1], a[2]), freePoint(b[0], b[1], b[2])});
    }
    // It reads the first two slots and nothing more, so the list needs at least two points. An
    // undefined point is an ordinary outcome here: it keeps its slot, and the other one doesn't
    // move up.
    static std::array<bool, 2> defined(const std::vector<sDEObject*>& points)
    {
        return {de::isDefined(points[0]), de::isDefined(points[1])};
    }

    // One character names one object, so that a string such as "lc" can stand for a whole
    // selection. Tests add keys of their own, and every test starts from a newly filled map.
    std::map<char, sDEObject*> is;
};
// The names speak of slots, not of numbers of points: `second` means that slot 0 is undefined and
// slot 1 is defined.
constexpr std::array<bool, 2> both{true, true}, first{true, false}, second{false, true}, none{false, false};

TEST_F(IntersectionsTest, AreBuiltByTheirToolsInTheOrderOfTheKernel)
{
    struct Row {
        int classId;
        const char* entries;
        const wchar_t* key;
    };
    // The letters are the order in which the objects are picked. Line and conic appear both ways
    // round and must be announced with the same key.
    const Row rows[] = {
        {points_by_line_and_conic3, "lc", L"pblq3"},        {points_by_line_and_conic3, "cl", L"pblq3"},
        {points_by_line_and_quadric3, "kl", L"pblq3"},      {points_by_plane_and_conic3, "cw", L"pbpc3"},
        {points_by_circle_and_sphere3, "kd", L"pbcaq3"},    {points_by_two_circles3, "cd", L"pbtc3"},
        {points_by_two_coplanar_circles3, "cd", L"pbtcc3"},
    };
    for (const Row& row : rows) {
        // Both strings need names of their own, because the sample holds only the pointers from
        // c_str(), which must stay valid during the call of check.
        const std::wstring start = row.key + std::wstring(L"_intersection_of_x_string"),
                           end = row.key + std::wstring(L"_with_x_string");
        const sDEObject* result = check({row.classId, row.entries, {start.c_str(), end.c_str()}}, is);
        ASSERT_TRUE(result);
        std::vector<sDEObject*> points = buildAll(row.classId, {is[row.entries[0]], is[row.entries[1]]});
        ASSERT_EQ(points.size(), 2u);
        // The order of the two isn't judged here, hence the absolute value of y. A sum of 2 from
        // liesOn means that the point is known to lie on both of the objects it came from.
        for (sDEObject* point : points) {
            EXPECT_NEAR(at(point)[0], 4, 1e-9);
            EXPECT_NEAR(std::fabs(at(point)[1]), 3, 1e-9);
            EXPECT_EQ(liesOn(point, is[row.entries[0]]) + liesOn(point, is[row.entries[1]]), 2);
        }
        // With |y| = 3 for each, a sum of zero shows that the slots hold two different crossings
        // and not the same one twice.
        EXPECT_NEAR(at(points[0])[1] + at(points[1])[1], 0, 1e-9);
    }

    // In the direction of the line; for two circles first on the left of the way from one centre to the other.
    const auto downwards = buildAll(points_by_line_and_conic3, {lineBetween({4, 1, 0}, {4, 0, 0}), is['c']});
    // This line runs from y = 1 to y = 0, so it meets y = 3 first. 'l' runs the other way and has
    // y = -3 in slot 0.
    EXPECT_AT(at(downwards[0]), 4, 3, 0);
    EXPECT_AT(at(buildAll(points_by_line_and_quadric3, {is['l'], is['k']})[0]), 4, -3, 0);
    const auto circles = buildAll(points_by_two_circles3, {is['c'], is['d']});
    const auto opposite = buildAll(points_by_two_circles3, {is['d'], is['c']});
    // Exchanging the circles turns the way between the centres round, so left becomes right: slot
    // 0 of one pair is slot 1 of the other.
    EXPECT_AT(at(circles[0]), at(opposite[1])[0], at(opposite[1])[1], 0);
    // Both pairs were made by separate relations, yet the point must be recognised as the same
    // one, and only its true partner may be.
    EXPECT_EQ(liesOn(circles[0], opposite[1]), 1);
    EXPECT_EQ(liesOn(circles[0], opposite[0]), 0);
    // Both points are at (4, 3, 0) at the moment, but they come from two line objects that could
    // be moved apart. So liesOn goes by the construction and not by present coordinates.
    EXPECT_EQ(liesOn(downwards[0], buildAll(points_by_line_and_conic3, {is['l'], is['c']})[1]), 0) << "other lines";
}

TEST_F(IntersectionsTest, RefuseWhatWouldGiveNothing)
{
    // The upper half of the circle 'c', from A over B to (-5, 0, 0).
    is['a'] = build(circle_arc_by_three_points3, {is['A'], is['B'], freePoint(-5, 0, 0)});
    // The circle 'b' and the arc 'e' share these very point objects, and this is what puts the arc
    // on the circle by construction. Equal coordinates from new points wouldn't show that.
    const std::vector<sDEObject*> ends = {is['A'], is['B'], freePoint(-4, 3, 0)};
    is['b'] = build(circle_by_three_points3, ends);
    is['e'] = build(circle_arc_by_three_points3, ends);
    expectRefused(is, {
                          {points_by_line_and_conic3, "ll"},
                          {points_by_plane_and_conic3, "zc"}, // it lies in the plane
                          {points_by_circle_and_sphere3, "kk"},
                          {points_by_two_circles3, "cc"},
                          {points_by_two_circles3, "eb"}, // the arc lies on the circle
                          {points_by_two_coplanar_circles3, "ca"},
                          {points_by_line_and_quadric3, "lc"},
                      });
}

// ---------------------------------------------------------------------------------------------- one point or none

TEST_F(IntersectionsTest, LeaveOutWhatLiesOutsideAndKeepTheOrder)
{
    // All segments made here run upwards along x = 4, so the crossing at y = -3 belongs to slot 0
    // and the one at y = 3 to slot 1. From 0 to 9 only y = 3 is reached, which gives `second`;
    // from 0 to 1 neither is.
    const auto segment = [&](double from, double to) {
        return lineBetween({4, from, 0}, {4, to, 0}, segment_by_two_points3);
    };
    sDEObject* upperArc = build(circle_arc_by_three_points3, {is['A'], is['B'], freePoint(-5, 0, 0)});
    // At z = 0 this triangle reaches from y = -9 to y = 0, so it holds (4, -3, 0) and leaves out
    // (4, 3, 0).
    sDEObject* lowerHalf = makePolygon({point(4, 0, -9), point(4, 0, 9), point(4, -9, 0)}); // in x = 4, y < 0
    sDEObject* cylinder = build(cylinder_by_axis_and_point3,
                                {lineBetween({0, 0, 0}, {0, 9, 0}, segment_by_two_points3), freePoint(3, 0, 0)});
    // An empty result means that exactly one point is expected, in either slot. Only for lines
    // with quadrics does it have its literal meaning of no point at all.
    struct Case {
        int classId;
        sDEObject *a, *b;
        std::array<bool, 2> result;
    };
    // The cylinder has radius 3 and reaches from y = 0 to y = 9. The line y = 1 crosses it at x =
    // -3 and x = 3, y = 0 still counts as its edge, and y = -1 misses it. The slanting line y = x
    // + 9 enters at (-3, 6) but would leave at (3, 12), above the top, so only slot 0 remains.
    const Case cases[] = {
        {points_by_line_and_conic3, segment(-9, 9), is['c'], both},
        {points_by_line_and_conic3, segment(0, 9), is['c'], second},
        {points_by_line_and_conic3, segment(-9, 0), is['c'], first},
        {points_by_line_and_quadric3, segment(0, 9), is['k'], second},
        {points_by_line_and_quadric3, segment(0, 1), is['k'], none},
        {points_by_line_and_conic3, is['l'], upperArc, second},
        {points_by_plane_and_conic3, lowerHalf, is['c'], {}},
        {points_by_two_circles3, upperArc, is['d'], {}},
        {points_by_circle_and_sphere3, upperArc, build(sphere_by_center_and_point3, {is['F'], freePoint(3, 0, 0)}), {}},
        {points_by_line_and_quadric3, lineBetween({-9, 1, 0}, {9, 1, 0}), cylinder, both},
        {points_by_line_and_quadric3, lineBetween({-9, 0, 0}, {9, 0, 0}), cylinder, both}, // in its base
        {points_by_line_and_quadric3, lineBetween({-9, -1, 0}, {9, -1, 0}), cylinder, none},
        {points_by_line_and_quadric3, lineBetween({-3, 6, 0}, {3, 12, 0}), cylinder, first},
    };
    for (const Case& one : cases) {
        const auto points = buildAll(one.classId, {one.a, one.b});
        // `none` and the empty mark are the same value, so the class has to decide. A new row that
        // expects no point from another class would wrongly be read as one that expects a single
        // point.
        if (one.result != std::array<bool, 2>{} || one.classId == points_by_line_and_quadric3) {
            EXPECT_EQ(defined(points), one.result) << &one - cases;
            continue;
        }
        // One of them, the same as without the limits.
        EXPECT_NE(de::isDefined(points[0]), de::isDefined(points[1])) << &one - cases;
        // Exactly one slot is defined by now, so this index finds it. Reading the other would
        // compare an undefined place.
        const Place there = at(points[de::isDefined(points[0]) ? 0 : 1]);
        EXPECT_AT(there, 4, one.classId == points_by_plane_and_conic3 ? -3 : 3, 0);
    }
}

// The second point of this hyperbola on the plane y = 2 is at infinity, and so outside of every polygon.
TEST_F(IntersectionsTest, KeepOnePointWhenTheOtherIsAtInfinity)
{
    // The five points satisfy xy = 1. At y = 2 this leaves x = 0.5 and nothing else in the finite
    // plane.
    sDEObject* hyperbola =
        build(conic_by_five_coplanar_points3, {freePoint(1, 1, 0), freePoint(4, 0.25, 0), freePoint(0.25, 4, 0),
                                               freePoint(-1, -1, 0), freePoint(-4, -0.25, 0)});
    // At z = 0 the triangle is a little over 3 wide on each side of x = 0, so (0.5, 2, 0) is well
    // inside.
    sDEObject* polygon = makePolygon({point(-5, 2, -5), point(5, 2, -5), point(0, 2, 9)});
    const auto points = buildAll(points_by_plane_and_conic3, {polygon, hyperbola});
    EXPECT_NE(de::isDefined(points[0]), de::isDefined(points[1]));
    EXPECT_AT(at(points[de::isDefined(points[0]) ? 0 : 1]), 0.5, 2, 0);
    // The ray starts at x = 0 and runs towards growing x, so x = 0.5 lies on it and is expected in
    // slot 0.
    const auto onRay =
        buildAll(points_by_line_and_conic3, {lineBetween({0, 2, 0}, {1, 2, 0}, ray_by_two_points3), hyperbola});
    EXPECT_AT(at(onRay[0]), 0.5, 2, 0);
}

// A double solution fills both slots with the same place. This keeps a figure steady while it is
// dragged through the touching position, as neither point disappears exactly there.
TEST_F(IntersectionsTest, GiveTheirOnePointTwiceWhereThingsTouch)
{
    sDEObject* tangent = lineBetween({5, 0, 0}, {5, 1, 0});
    const auto onCircle = buildAll(points_by_line_and_conic3, {tangent, is['c']});
    EXPECT_EQ(defined(onCircle), both);
    EXPECT_AT(at(onCircle[1]), 5, 0, 0);
    EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {tangent, is['k']})), both);
    // Its radius is 2 and its centre is 7 from O. As 5 + 2 = 7, it touches 'c' from outside at (5,
    // 0, 0).
    sDEObject* outside = build(circle_on_plane_by_center_and_point3, {is['z'], freePoint(7, 0, 0), freePoint(9, 0, 0)});
    EXPECT_EQ(defined(buildAll(points_by_two_circles3, {is['c'], outside})), both);

    // A segment that has shrunk to a point of the circle, and one beside it.
    sDEObject *from = freePoint(3, 4, 0), *to = freePoint(3, 0, 0);
    // It runs down from (3, 4) to (3, 0). The whole line would also meet the circle at (3, -4),
    // but the segment ends before that, so only slot 0 is defined.
    const auto shrunk = buildAll(points_by_line_and_conic3, {build(segment_by_two_points3, {from, to}), is['c']});
    EXPECT_EQ(defined(shrunk), first);
    // Without a length the segment has no direction, but it still lies on the circle, since 3² +
    // 4² = 5². Both slots then give that point.
    move(to, 3, 4, 0);
    EXPECT_EQ(defined(shrunk), both);
    EXPECT_AT(at(shrunk[1]), 3, 4, 0);
    // The segment shrinks again, now at (3, 0, 0), which is inside the circle and not on it.
    move(from, 3, 0, 0);
    move(to, 3, 0, 0);
    EXPECT_EQ(defined(shrunk), none);
}

// Intersections that the figure has already aren't made twice; the new one is always the first.
TEST_F(IntersectionsTest, LeaveOutPointsThatExist)
{
    // All three are 5 away from the origin, and the circle is built from them, so they are known
    // to lie on it.
    sDEObject *a = freePoint(5, 0, 0), *b = freePoint(-3, 4, 0), *c = freePoint(-3, -4, 0);
    sDEObject* circle = build(circle_by_three_points3, {a, b, c});
    EXPECT_EQ(defined(buildAll(points_by_line_and_conic3, {build(line_by_two_points3, {a, b}), circle})), none);
    // The point (0, 1, 0) is inside the circle, so a line through it and a known point has one
    // further crossing. The second line runs the other way, and the new point must still take slot
    // 0. Both lines cross at the same places, but the first line's point isn't known to lie on the
    // second, so it doesn't count as existing there.
    for (sDEObject* known : {a, b, c}) {
        sDEObject* other = freePoint(0, 1, 0);
        for (const auto& line :
             {build(line_by_two_points3, {known, other}), build(line_by_two_points3, {other, known})}) {
            const auto points = buildAll(points_by_line_and_conic3, {line, circle});
            ASSERT_EQ(defined(points), first);
            // This shows that the crossing in slot 0 is the new one and not the known point again.
            EXPECT_GT(distance(points[0], known), 1);
            EXPECT_TRUE(contains(circle, points[0]));
        }
    }

    // When both crossings exist, the tool still accepts the pick and names the points that are
    // there already.
    const Answer answer = pick(points_by_line_and_conic3, {build(line_by_two_points3, {a, b}), circle});
    EXPECT_EQ(answer.result, 2);
    EXPECT_EQ(answer.existing, (std::vector{a, b}));
}

// Points on the rim and at the apex are where rounding could put a crossing just outside the cone.
// Sixty random cones check that it isn't lost there.
TEST_F(IntersectionsTest, KeepTheEdgesOfACone)
{
    // The fixed seed repeats the same cones in every run of one build. Another compiler may draw
    // the three arguments of anyPoint in another order and so get other cones for the same i.
    std::mt19937 random(5);
    const auto coordinate = [&] { return std::uniform_real_distribution(-5., 5.)(random); };
    const auto anyPoint = [&] { return freePoint(coordinate(), coordinate(), coordinate()); };
    for (int i = 0; i < 60; ++i) {
        sDEObject *a = anyPoint(), *b = anyPoint(), *apex = anyPoint();
        sDEObject* base = build(circle_by_three_points3, {a, b, anyPoint()});
        sDEObject* cone = build(cone_by_conic_and_point3, {base, apex});
        // The chord lies in the base and meets the rim at a and b. It is built through b, which is
        // known to lie on the base, so that crossing is left out and one remains.
        sDEObject* chord = build(line_by_two_points3, {build(point_middle_of_two_points3, {a, b}), b});
        EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {chord, cone})), first) << "one is known";
        // It has the coordinates of a but no tie to the circle, so no crossing is known beforehand
        // and both ends of the chord must be found by calculation.
        sDEObject* copy = freePoint(at(a)[0], at(a)[1], at(a)[2]); // which nobody knows to lie on the cone
        sDEObject* loose = build(line_by_two_points3, {copy, build(point_middle_of_two_points3, {a, b})});
        EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {loose, cone})), both) << i;
        // A line through the apex meets the cone there at least. Either slot may hold it, since
        // rounding can decide which one survives.
        sDEObject* top = freePoint(at(apex)[0], at(apex)[1], at(apex)[2]);
        const auto atApex =
            buildAll(points_by_line_and_quadric3, {build(line_by_two_points3, {top, anyPoint()}), cone});
        EXPECT_TRUE(de::isDefined(atApex[0]) || de::isDefined(atApex[1])) << i;
    }
}

// In the plane y = 0 the whole double cone is |x| = |5 - z|, but only the part from z = 0 to z = 5
// is drawn. At z = 6 the other half would be cut at x = -1 and x = 1, and this must not count.
TEST_F(IntersectionsTest, MeetAConeBetweenItsBaseAndItsApex)
{
    sDEObject* cone = build(cone_by_conic_and_point3, {is['c'], is['C']});
    EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {lineBetween({-9, 0, 1}, {9, 0, 1}), cone})), both);
    EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {lineBetween({-9, 0, -1}, {9, 0, -1}), cone})), none);
    EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {lineBetween({-9, 0, 6}, {9, 0, 6}), cone})), none);
    // The upright line x = 1 meets the double cone at z = 4 and z = 6, and only z = 4 is on the
    // drawn part. It is in slot 1 although it comes first on the way up, so here the slots don't
    // follow the direction of the line.
    EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {lineBetween({1, 0, 0}, {1, 0, 9}), cone})), second);
    // A parallel to its side has its second point at infinity.
    EXPECT_EQ(defined(buildAll(points_by_line_and_quadric3, {lineBetween({0, 0, 0}, {5, 0, -5}), cone})), first);
}

// A cylinder stands on its conic, wherever the vector is, and leans as the vector does.
TEST_F(IntersectionsTest, MeetACylinderWhereItIsDrawn)
{
    // The vector is (8, 0, 4). The top is therefore at z = 4, and each unit of height moves the
    // centre by 2 in x, which gives the ends 2 * height - 5 and 2 * height + 5.
    sDEObject* vector = lineBetween({30, 0, 7}, {38, 0, 11}, vector_by_two_points3);
    sDEObject* cylinder = build(cylinder_product_of_conic_and_vector3, {is['c'], vector});
    // The heights close to 0 and 4 test the two rims. Height 9 is where the vector itself is,
    // between z = 7 and z = 11, and no part of the cylinder may be found there.
    for (const auto& [height, result] : std::vector<std::pair<double, std::array<bool, 2>>>{
             {-0.1, none}, {0.1, both}, {2, both}, {3.9, both}, {4.1, none}, {9, none}}) {
        const auto points =
            buildAll(points_by_line_and_quadric3, {lineBetween({-20, 0, height}, {20, 0, height}), cylinder});
        EXPECT_EQ(defined(points), result) << height;
        if (result != both) continue;
        EXPECT_AT(at(points[0]), 2 * height - 5, 0, height);
        EXPECT_AT(at(points[1]), 2 * height + 5, 0, height);
    }
}

// Three spheres of radius 5 can be reckoned by hand: the ones around O and F meet in x = 4, those
// around O and B in y = 2.5. This leaves z² = 25 - 16 - 6.25 = 2.75, so two points.
TEST_F(IntersectionsTest, JoinThreeSurfaces)
{
    sDEObject* other = build(sphere_by_center_and_point3, {is['F'], freePoint(13, 0, 0)});
    sDEObject* third = build(sphere_by_center_and_point3, {is['B'], is['O']});
    // The relation is put together by hand, with inputs and outputs set before the tasks run. The
    // points have no values until then, and every call makes a new relation with new points.
    const auto meet = [&](const std::vector<sDEObject*>& surfaces) {
        sDEObject* relation = create(points_by_three_surfaces3);
        std::vector<sDEObject*> points{create(point3), create(point3)};
        set(relation, in_surfaces, surfaces);
        set(relation, out_points, points);
        DEProcessTasks(0);
        return points;
    };
    sDEObject* across = build(plane_by_three_points3, {is['O'], is['A'], is['C']}); // y = 0
    // Three planes give one point, in slot 0. The same plane twice leaves a whole line in common
    // and so no single point, and a circle isn't a surface, which leaves both slots undefined.
    const std::pair<std::vector<sDEObject*>, std::array<bool, 2>> cases[] = {
        {{is['z'], is['w'], across}, first}, {{is['z'], is['w'], is['w']}, none}, {{is['z'], is['k'], is['w']}, both},
        {{other, is['z'], is['k']}, both},   {{other, third, is['k']}, both},     {{other, is['c'], is['k']}, none},
    };
    for (const auto& [surfaces, expected] : cases) {
        const auto points = meet(surfaces);
        EXPECT_EQ(defined(points), expected);
        // The loop ends at the first slot that isn't expected. A row that expects `second` would
        // therefore not have its point measured.
        for (int i = 0; i < 2 && expected[i]; ++i)
            for (sDEObject* surface : surfaces) EXPECT_LT(distanceTo(surface, at(points[i])), 1e-9);
    }
    // With the spheres in another order the point may change its slot, so both are asked. A sum of
    // 1 means that exactly one of them is recognised as the same point.
    EXPECT_EQ(liesOn(meet({other, third, is['k']})[1], meet({third, is['k'], other})[0]) +
                  liesOn(meet({other, third, is['k']})[1], meet({third, is['k'], other})[1]),
              1);
}

// ---------------------------------------------------------------------------------------------- lengths

TEST_F(IntersectionsTest, CarryLengthsAlongLinesAndCircles)
{
    // The signs and directions are chosen so that each rule shows in a number. From A on the line,
    // 2 leads to 5 + 2 = 7 and -5 back to 0. The ray starts at A and runs towards O, so 2 gives 5
    // - 2 = 3, and the vector from B down to O gives y = 3.
    is['2'] = make(real, L"2");
    is['5'] = make(real, L"-5");
    is['x'] = build(line_by_two_points3, {is['O'], is['A']});
    is['r'] = build(ray_by_two_points3, {is['A'], is['O']});
    is['v'] = build(vector_by_two_points3, {is['B'], is['O']});
    // The length is 5 * π / 2, about 7.854. std::to_wstring writes six decimals, so the points it
    // leads to are compared with a tolerance of 1e-5.
    is['q'] = make(real, (L"" + std::to_wstring(5 * std::acos(0.))).c_str()); // a quarter of the circle
    const std::vector<Sample> samples = {
        {point_by_real_and_line3,
         "2xA",
         {L"pbrax3_measurement_transfer_of_x_string", L"pbrax3_on_x_string", L"pbrax3_with_x_as_origin_string"},
         {{7, 0, 0}}},
        {point_by_real_and_line3,
         "xA5",
         {L"pbrax3_measurement_transfer_on_x_string", L"pbrax3_with_x_as_origin_string", L"pbrax3_of_x_string"},
         {{0, 0, 0}}},
        {point_by_real_and_line3,
         "r2",
         {L"pbrax3_measurement_transfer_on_x_string", L"pbrax3_of_x_string"},
         {{3, 0, 0}}},
        {point_by_real_and_line3,
         "2v",
         {L"pbrax3_measurement_transfer_of_x_string", L"pbrax3_on_x_string"},
         {{0, 3, 0}}},
    };
    for (const Sample& sample : samples) check(sample, is);
    EXPECT_EQ(pick(point_by_real_and_line3, {is['A']}).result, 0) << "the origin is no beginning";
    EXPECT_EQ(pick(point_by_real_and_line3, {is['x'], is['B']}).result, 0) << "not on the line";
    EXPECT_EQ(pick(point_by_real_and_line3, {is['r'], is['A']}).result, 0) << "a ray has its own";
    EXPECT_EQ(pick(point_by_real_and_conic3, {is['c'], is['O']}).result, 0) << "not on the circle";

    // Which way round the circle a positive length runs isn't fixed here, only that the modifier
    // turns it round. Hence the absolute value first and then the opposite signs.
    sDEObject* quarter = build(point_by_real_and_conic3, {is['q'], is['c'], is['A']});
    sDEObject* opposite = build(point_by_real_and_conic3, {is['q'], is['c'], is['A']}, DE_MODIFIER_ALT);
    EXPECT_NEAR(std::fabs(at(quarter)[1]), 5, 1e-5);
    EXPECT_NEAR(at(quarter)[1], -at(opposite)[1], 1e-5);
    // The entries are picked in another order, but the point must be recognised as the same.
    EXPECT_EQ(liesOn(quarter, build(point_by_real_and_conic3, {is['c'], is['q'], is['A']})), 1);
    EXPECT_EQ(liesOn(quarter, opposite), 0);
    // Here the result is 0 although both points come from the same ray and the same number and are
    // at the same place.
    EXPECT_EQ(
        liesOn(build(point_by_real_and_line3, {is['r'], is['2']}), build(point_by_real_and_line3, {is['r'], is['2']})),
        0);

    // The side is stored and copied.
    sDEObject* back = build(point_by_real_and_line3, {is['2'], is['x'], is['A']}, DE_MODIFIER_ALT);
    // On the line the modifier carries the length back from A: 5 - 2 = 3.
    EXPECT_AT(at(back), 3, 0, 0);
    for (int classId : {point_by_real_and_line3, point_by_real_and_conic3}) {
        sDEObject* relation = expectKept(classId, {{invert, L"true"}});
        // A word that can't be read gives 0 and leaves the stored value alone, as the next check
        // shows.
        EXPECT_EQ(parse(relation, invert, L"perhaps"), 0);
        EXPECT_NE(xml(relation).find(L"<invert>true"), std::wstring::npos);
    }
    expectToFollow({is['O'], is['A'], is['B'], is['C']});
}

TEST_F(IntersectionsTest, ShowWhereALengthWillLead)
{
    sDEObject* x = build(line_by_two_points3, {is['O'], is['A']});
    struct Case {
        int classId;
        sDEObject* support;
        unsigned modifiers;
        Place way;
    };
    // The sense of rotation is taken from a real point, a length of 1 from A. At A the circle runs
    // along y, so the sign of its y is the direction to expect.
    const double up = at(build(point_by_real_and_conic3, {make(real, L"1"), is['c'], is['A']}))[1] > 0 ? 1 : -1;
    const Case cases[] = {{point_by_real_and_line3, x, 0, {1, 0, 0}},
                          {point_by_real_and_line3, x, DE_MODIFIER_ALT, {-1, 0, 0}},
                          {point_by_real_and_conic3, is['c'], 0, {0, up, 0}},
                          {point_by_real_and_conic3, is['c'], DE_MODIFIER_ALT, {0, -up, 0}}};
    for (const auto& [classId, support, modifiers, way] : cases) {
        // No number is picked yet, only the support and the origin. Hints come only when the last
        // argument asks for them.
        EXPECT_TRUE(pick(classId, {support, is['A']}, modifiers).hints.empty());
        const Answer answer = pick(classId, {support, is['A']}, modifiers, true);
        ASSERT_EQ(answer.hints.size(), 4u);
        // Hints have to be computed before they can be read. The fourth then gives the direction
        // and the second the place where the length begins.
        compute(answer.hints);
        EXPECT_AT(at(answer.hints[3]), way[0], way[1], way[2]);
        EXPECT_AT(at(answer.hints[1]), 5, 0, 0);
    }
}

TEST_F(IntersectionsTest, TheDoubleOfACrossingOfCirclesIsAtTheSamePlace)
{
    for (const int classId : {points_by_two_circles3, points_by_two_coplanar_circles3})
        for (const double turn : {1, -1}) {
            // With y = 2 or y = -2 the centre is (x, 0, 1) and the radius 2. The sign changes only
            // the sense in which the three points run round the circle.
            const auto circle = [&](double x, double y) {
                return build(circle_by_three_points3,
                             {freePoint(x + 2, 0, 1), freePoint(x, y, 1), freePoint(x - 2, 0, 1)});
            };
            // The centres are 1 apart, so the circles cross at x = 0.5 and y = ±√3.75, for either
            // value of turn.
            sDEObject *a = circle(0, 2), *b = circle(1, 2 * turn);
            for (sDEObject* one : buildAll(classId, {a, b}))
                for (sDEObject* other : buildAll(classId, {b, a}))
                    EXPECT_EQ(liesOn(one, other), distance(one, other) < 1e-9) << classId << " " << turn;
        }
}

} // namespace
