// Regular polygons and stars, and how they turn and grow by a corner.

#include "free_point_fixture.h"

using namespace names;

namespace {

// The base plane z = 0 runs through three free points, the centre (1, 1, 0) lies on it, and the
// axis stands upright through that centre. The corner is 2 away from the centre, so both tools
// make the same polygon from it and the tests can expect the same numbers of both.
class RegularPolygonsTest : public FreePointTest {
  protected:
    void SetUp() override
    {
        FreePointTest::SetUp();
        // The third point is kept in top because moving it turns the plane: at (0, 0, 1) the plane
        // becomes y = 0.
        plane = build(plane_by_three_points3, {freePoint(0, 0, 0), freePoint(1, 0, 0), top = freePoint(0, 1, 0)});
        center = freePoint(1, 1, 0);
        corner = makeFreeInSpace(3, 1, 0);
        axis = build(line_by_two_points3, {freePoint(1, 1, -5), freePoint(1, 1, 5)});
    }

    // A polygon whose corner the construction keeps.
    sDEObject* keptPolygon(const wchar_t* corners, const wchar_t* position)
    {
        // Relation and polygon are created apart and joined by hand, since in_point stays unset
        // here and vertex_position takes its place.
        sDEObject *relation = create(regular_polygon_on_plane_by_center_and_point3), *polygon = create(subplane3);
        parse(relation, symbol, corners);
        set(relation, in_plane, {plane});
        set(relation, in_center, {center});
        set(relation, out_subplane, {polygon});
        EXPECT_EQ(parse(relation, vertex_position, position), 1);
        // The polygon is first computed here, so callers can read its corners at once.
        DEProcessTasks(0);
        return polygon;
    }
    // Gives the text that vertex_position reads: the parameter of the place in the plane, directly
    // followed by the arm from the centre to the corner. For the corner (3, 1, 0) around (1, 1, 0)
    // the arm is (2, 0, 0).
    static std::wstring positionAt(sDEObject* plane, const de::Point3& place, std::array<double, 3> arm)
    {
        const de::PlaneParameter3 position;
        const de::Vector3 way;
        de::mk().MKGetParameterFromPlanePoint3(place, de::getMKPlane3(plane), position);
        de::mk().MKSetVectorDoubleCoordinates3(arm.data(), way);
        return position.text() + way.text();
    }

    // Reads the corners from the kernel in the order it numbers them. An undefined polygon gives
    // an empty list, so callers that loop over the result check nothing in that case.
    static std::vector<Place> cornersOf(sDEObject* polygon)
    {
        DESubplane3Info info{};
        int count = 0;
        if (!de::getSubplane3Info(polygon, &info) ||
            de::mk().MKGetNumberOfSubplaneVertices3(info.plane, info.subset, &count) != 1)
            return {};
        std::vector<Place> corners;
        for (int i = 0; i < count; ++i) {
            const de::Point3 point;
            double p[4];
            de::mk().MKGetSubplaneVertex3(info.plane, info.subset, i, point);
            de::mk().MKGetPointDoubleCoordinates3(point, p);
            // The kernel gives four homogeneous coordinates, so the first three are divided by the
            // last: (6, 2, 0, 2) is the place (3, 1, 0).
            corners.push_back({p[0] / p[3], p[1] / p[3], p[2] / p[3]});
        }
        return corners;
    }
    // The order of the corners doesn't matter, and an undefined polygon has none, so the answer is
    // then false.
    static bool hasCorner(sDEObject* polygon, const Place& place)
    {
        for (const Place& c : cornersOf(polygon))
            if (std::hypot(c[0] - place[0], c[1] - place[1], c[2] - place[2]) < 1e-9) return true;
        return false;
    }
    // A ray that starts at height 9 and goes straight down, so it meets the plane z = 0 at (x, y,
    // 0).
    static Pointer above(double x, double y) { return {{x, y, 9}, {x, y, 0}}; }
    static Free relationOf(sDEObject* polygon) { return {DEGetControllingRelation(polygon), polygon}; }

    sDEObject *plane, *top, *center, *axis;
    Free corner;
};

TEST_F(RegularPolygonsTest, AreBuiltByTheirTools)
{
    // The letters in the second entry of each sample stand for these objects. The triangle t lies
    // in z = 0 too, so the tool can take its support plane instead of a plane.
    const std::map<char, sDEObject*> is = {{'z', plane},
                                           {'C', center},
                                           {'P', corner},
                                           {'a', axis},
                                           {'t', makePolygon({point(0, 0, 0), point(2, 0, 0), point(0, 2, 0)})}};
    // Without a symbol a triangle comes out. With the corner (3, 1) around (1, 1) its other
    // corners are at x = 0, so (0, 1, 0) is the middle of an edge and (-0.1, 1, 0) is just
    // outside.
    const std::vector<Sample> samples = {
        {regular_polygon_on_plane_by_center_and_point3,
         "zCP",
         {L"rpopbcap3_regular_polygon_in_x_string", L"rpopbcap3_centered_on_x_string", L"rpopbcap3_by_x_string"},
         {{3, 1, 0}, {0, 1, 0}},
         {{-0.1, 1, 0}}},
        {regular_polygon_on_plane_by_center_and_point3,
         "tCP",
         {L"rpopbcap3_regular_polygon_in_the_support_plane_of_x_string", L"rpopbcap3_centered_on_x_string",
          L"rpopbcap3_by_x_string"},
         {{3, 1, 0}}},
        {regular_polygon_by_axis_and_point3,
         "aP",
         {L"rpbaap3_regular_polygon_around_x_string", L"rpbaap3_by_x_string"},
         {{3, 1, 0}, {0, 1, 0}},
         {{-0.1, 1, 0}}},
    };
    for (const Sample& sample : samples) check(sample, is);

    const int inPlane = regular_polygon_on_plane_by_center_and_point3;
    // The plane has to come before the centre.
    EXPECT_EQ(pick(inPlane, {center}).result, 0);
    // The centre has to lie in the plane, but this one is 1 above it.
    EXPECT_EQ(pick(inPlane, {plane, freePoint(1, 1, 1)}).result, 0);
    // A corner at the place of the centre would leave the polygon without a size or direction.
    EXPECT_EQ(pick(inPlane, {plane, center, freePoint(1, 1, 0)}).result, 0);
    EXPECT_EQ(pick(inPlane, {plane, center, freePoint(3, 1, 1)}).result, 0);
    // A point that is clicked first lies in a plane, which the other tool takes.
    EXPECT_EQ(pick(regular_polygon_by_axis_and_point3, {corner}).result, 0);
}

// The tool says which polygon comes out.
TEST_F(RegularPolygonsTest, TakeTheirShapeFromTheTool)
{
    const std::pair<int, std::vector<sDEObject*>> tools[] = {
        {regular_polygon_on_plane_by_center_and_point3, {plane, center, corner}},
        {regular_polygon_by_axis_and_point3, {axis, corner}},
    };
    for (const auto& [classId, entries] : tools) {
        // The symbol is handed over when the tool is created, and what is picked with the tool
        // afterwards takes it over.
        MKRegularPolygonSymbol pentagram{5, 2};
        sDEObject* tool = DECreateObject(classId, document, &pentagram);
        EXPECT_NE(xml(tool).find(L"<symbol>{5/2}</symbol>"), std::wstring::npos);
        DEGetStringIndex(L"out_5/2_rgon3_string", 1);
        Answer answer = pick(tool, entries);
        // Must hold before going on, since created[1], the polygon, is read below; created[0] is
        // its relation.
        ASSERT_EQ(answer.result, 2);
        EXPECT_EQ(answer.helpArg, L"out_5/2_rgon3_string");
        compute(answer.created);
        EXPECT_EQ(cornersOf(answer.created[1]).size(), 5u);
        DESubplane3Info info{};
        DEProcessMessage(answer.created[1], get_subplane3_info, &info);
        // Checks both parts of the symbol in one number: 5/2 gives 5 * 10 + 2 = 52.
        EXPECT_EQ(info.symbol.n * 10 + info.symbol.d, 52);

        // A refused text returns 0, and the same tool can still be given another symbol
        // afterwards.
        EXPECT_EQ(parse(tool, symbol, L"{2}"), 0);
        EXPECT_EQ(parse(tool, symbol, L"{4}"), 1);
        answer = pick(tool, entries);
        compute(answer.created);
        // A square with radius r has the area 2 * r * r, which is 8 for r = 2.
        EXPECT_NEAR(area(answer.created[1]), 8, 1e-12);
        // 4/2 has a common divisor and 2/1 has only two corners. Given at creation, such symbols
        // don't stop the pick, but the polygon stays undefined.
        for (MKRegularPolygonSymbol refused : {MKRegularPolygonSymbol{4, 2}, {2, 1}}) {
            answer = pick(DECreateObject(classId, document, &refused), entries);
            compute(answer.created);
            EXPECT_FALSE(de::isDefined(answer.created[1]));
        }
        expectKept(classId, {{symbol, L"{7/3}"}});
    }
}

TEST_F(RegularPolygonsTest, DescribeTheirInputs)
{
    const wchar_t* keys[] = {L"rpopbcap3", L"rpospbcap3", L"rpopbc3", L"rpbaap3"};
    // Each description string gets its own key as text, so the description of a relation tells
    // which of the strings it has chosen.
    for (const wchar_t* key : keys)
        DEAssignSpecificID(make(names::string, key),
                           DEGetStringIndex((std::wstring(key) + L"_description_string").c_str(), 1));
    sDEObject* triangle = makePolygon({point(0, 0, 0), point(2, 0, 0), point(0, 2, 0)});
    // The order must match that of the keys: in a plane, in the support plane of a polygon, with a
    // kept corner, and around an axis.
    const std::vector polygons = {build(regular_polygon_on_plane_by_center_and_point3, {plane, center, corner}),
                                  build(regular_polygon_on_plane_by_center_and_point3, {triangle, center, corner}),
                                  keptPolygon(L"{4}", L"(0,0,1)(2,0,0)"),
                                  build(regular_polygon_by_axis_and_point3, {axis, corner})};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(facet(DEGetControllingRelation(polygons[i]), L"desc"), keys[i]);
    EXPECT_EQ(liesOn(polygons[0], plane), 1);
    // This polygon has the same place as the first one, but its construction knows only the axis
    // and not the plane.
    EXPECT_EQ(liesOn(polygons[3], plane), 0);
}

TEST_F(RegularPolygonsTest, FollowTheirPoints)
{
    for (sDEObject* polygon : {build(regular_polygon_on_plane_by_center_and_point3, {plane, center, corner}),
                               build(regular_polygon_by_axis_and_point3, {axis, corner})}) {
        // Something that depends on the polygon has to go along while it becomes undefined and
        // comes back.
        build(plane_parallel_to_plane_by_point3, {polygon, center});
        // A regular triangle with radius r has the area 3 * sqrt(3) / 4 * r * r, so r = 2 gives 3
        // * sqrt(3), and r = 4 below gives 12 * sqrt(3).
        EXPECT_NEAR(area(polygon), 3 * std::sqrt(3), 1e-12);
        type(corner, 1, 1, 0); // at the centre
        EXPECT_FALSE(de::isDefined(polygon));
        type(corner, 1, 5, 0);
        EXPECT_TRUE(hasCorner(polygon, {1, 5, 0}));
        EXPECT_NEAR(area(polygon), 12 * std::sqrt(3), 1e-12);
        // Both polygons share this corner, so it goes back for the next pass, which starts from
        // radius 2 again.
        type(corner, 3, 1, 0);
    }
    expectToFollow({top, center});
}

// Without a point, a corner goes along with the centre in its plane, and with the plane when this moves.
TEST_F(RegularPolygonsTest, KeepTheirCorner)
{
    const std::wstring position = positionAt(plane, point(3, 1, 0), {2, 0, 0});
    sDEObject* square = keptPolygon(L"{4}", position.c_str());
    // The second corner is the first after a quarter turn: the arm (2, 0) becomes (0, 2).
    EXPECT_TRUE(hasCorner(square, {3, 1, 0}) && hasCorner(square, {1, 3, 0}));
    move(center, 5, 5, 0);
    // The arm is kept while the centre moves, so the corner is at (5 + 2, 5).
    EXPECT_TRUE(hasCorner(square, {7, 5, 0}));
    // This place lies in z = 0 and in y = 0. The centre has to be there before the plane turns, or
    // it would be off the new plane and the polygon undefined.
    move(center, 5, 0, 0);
    move(top, 0, 0, 1); // the plane is now y = 0
    ASSERT_TRUE(de::isDefined(square));
    for (const Place& place : cornersOf(square)) EXPECT_NEAR(place[1], 0, 1e-9);
    move(center, 5, 1, 0); // off the plane
    EXPECT_FALSE(de::isDefined(square));
    move(center, 5, 0, 0);
    EXPECT_TRUE(de::isDefined(square));

    // It is stored without a point, and nothing is known to lie on the polygon, which is no failure.
    const std::wstring text = xml(DEGetControllingRelation(square));
    EXPECT_NE(text.find(L"<vertex_position>("), std::wstring::npos);
    EXPECT_EQ(text.find(L"in_point"), std::wstring::npos);
    EXPECT_TRUE(objectsOn(square).empty());
    expectKept(regular_polygon_on_plane_by_center_and_point3, {{vertex_position, L"(0,1,0)(1,2,3)"}});
    EXPECT_EQ(parse(DEGetControllingRelation(square), vertex_position, L"(1,2"), 0);

    // Objects are found again by their IDs after reopening, so IDs are assigned, and size and ID
    // read, while the square can still be used.
    DEAssignIDToMembers(document);
    const double size = area(square);
    const int id = DEGetID(square);
    reopen();
    computeAll();
    EXPECT_NEAR(area(DEGetMemberByID(document, id)), size, 1e-12);
    // The copy is made before the old document is destroyed, and document already refers to the
    // copy by then.
    DEDestroyObject(std::exchange(document, copyOfDocument()));
    computeAll();
    EXPECT_NEAR(area(DEGetMemberByID(document, id)), size, 1e-12);
}

// A corner that was clicked on the plane itself needs no point, and none can be picked in empty space.
TEST_F(RegularPolygonsTest, KeepACornerThatWasClickedOnThePlane)
{
    const Free clicked = makeFree(free_point_on_plane3, in_plane, plane);
    ASSERT_EQ(click(clicked, above(3, 1)), 1);
    DEPickInfo place{};
    // The ray carries one picked entry, whose type is changed through place in each pass below.
    Pointer ray = above(3, 1);
    ray.count = 1;
    ray.entries = &place;
    pointer = &ray;
    struct Case {
        int place, result, flags, points;
    };
    // A click on the surface itself keeps the corner without a point and sets the flag, a mere
    // surface pick keeps the point as input, and empty space refuses the corner.
    for (const auto& [type, result, flags, points] :
         {Case{DEPickPointOnSurface, 2, 1, 0}, Case{DEPickSurface, 2, 0, 1}, Case{DEPickNothing, 0, 0, 0}}) {
        place.type = type;
        const Answer answer = pick(regular_polygon_on_plane_by_center_and_point3, {plane, center, clicked});
        EXPECT_EQ(answer.result, result);
        EXPECT_EQ(answer.flags, flags);
        // A refused pick has created nothing that could be looked at.
        if (answer.created.empty()) continue;
        EXPECT_EQ(std::max(DEGetAttributeSize(answer.created[0], in_point), 0), points);
        compute(answer.created);
        EXPECT_TRUE(hasCorner(answer.created[1], {3, 1, 0}));
    }
}

TEST_F(RegularPolygonsTest, TurnAndGrowByAnyCorner)
{
    // Four ways to hold the corner: stored in the relation, a free point in a plane, a free point
    // around an axis, and a point bound to the plane. Dragging must do the same for all of them.
    sDEObject* kept = keptPolygon(L"{4}", positionAt(plane, point(3, 1, 0), {2, 0, 0}).c_str());
    sDEObject* inPlane = build(regular_polygon_on_plane_by_center_and_point3, {plane, center, corner});
    sDEObject* aboutAxis = build(regular_polygon_by_axis_and_point3, {axis, corner});
    const Free bound = makeFree(free_point_on_plane3, in_plane, plane);
    ASSERT_EQ(click(bound, above(3, 1)), 1);
    DEProcessTasks(0);
    sDEObject* onBound = build(regular_polygon_on_plane_by_center_and_point3, {plane, center, bound});
    for (sDEObject* polygon : {kept, inPlane, aboutAxis, onBound}) {
        const std::vector<Place> corners = cornersOf(polygon);
        for (const Place& grabbed : corners) {
            // Who grabs it farther away, towards the centre (1, 1), moves it as a whole.
            const auto inside = [&](int i) { return 0.85 * grabbed[i] + 0.15; };
            // For the corner (3, 1) this is the place (2.7, 1), which is too far from the corner
            // to grab it.
            EXPECT_EQ(Drag(*this, relationOf(polygon), above(inside(0), inside(1))).started, 0);
            Drag drag(*this, relationOf(polygon), above(grabbed[0], grabbed[1]));
            ASSERT_EQ(drag.started, 1);
            EXPECT_EQ(drag.to(above(1, 6)), 1);
            EXPECT_TRUE(hasCorner(polygon, {1, 6, 0}));
            // The dragged corner is now 5 from the centre, so the square has the area 2 * 25 = 50
            // and the triangle 25 * 0.75 * sqrt(3).
            EXPECT_NEAR(area(polygon), corners.size() == 4 ? 50 : 25 * 0.75 * std::sqrt(3), 1e-9);
            // At the centre and beyond the horizon it stays as it is.
            EXPECT_EQ(drag.to(above(1, 1)), 1);
            // This ray rises from height 9 and never meets the plane z = 0.
            EXPECT_EQ(drag.to({{0, 0, 9}, {5, 0, 10}}), 1);
            EXPECT_TRUE(hasCorner(polygon, {1, 6, 0}));
            // Dragging back must restore all corners, and the next one is grabbed where it was at
            // the start.
            drag.to(above(grabbed[0], grabbed[1]));
            for (const Place& place : corners) EXPECT_TRUE(hasCorner(polygon, place));
        }
        // Only corners can be grabbed.
        EXPECT_EQ(Drag(*this, relationOf(polygon), above(1, 1)).started, 0);
        EXPECT_EQ(DEProcessMessage(DEGetControllingRelation(polygon), query_manipulator_accepted_events, nullptr), 2);
    }
}

TEST_F(RegularPolygonsTest, DontTurnByPointsThatCarryTheirCentre)
{
    // The middle depends on the corner, so moving the corner moves both.
    sDEObject* middle = build(point_middle_of_two_points3, {corner, center});
    // Here the corner carries the centre along, so dragging it couldn't turn the polygon around a
    // fixed centre.
    sDEObject* hanging = build(regular_polygon_on_plane_by_center_and_point3, {plane, middle, corner});
    EXPECT_EQ(Drag(*this, relationOf(hanging), above(3, 1)).started, 0);
    // Now the roles are swapped: the corner of the polygon is the computed middle (2, 1, 0), which
    // can move only when the centre does.
    sDEObject* fixed = build(regular_polygon_on_plane_by_center_and_point3, {plane, corner, middle});
    EXPECT_EQ(Drag(*this, relationOf(fixed), above(2, 1)).started, 0);
}

} // namespace
