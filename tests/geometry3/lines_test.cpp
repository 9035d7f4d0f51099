// Lines, planes, points, segments and vectors that are constructed from others.

#include "construction_fixture.h"

#include <zyvde-vectors.h>

using namespace names;

namespace {

class LinesTest : public ConstructionTest {
  protected:
    void SetUp() override
    {
        ConstructionTest::SetUp();
        const auto number = [&](const wchar_t* text) { return make(real, text); };
        is = {{'O', freePoint(0, 0, 0)}, {'A', freePoint(4, 0, 0)}, {'B', freePoint(0, 4, 0)},
              {'C', freePoint(0, 0, 4)}, {'D', freePoint(1, 2, 3)}, {'1', number(L"1")},
              {'2', number(L"2")},       {'3', number(L"3")},       {'6', number(L"-6")}};
        is['x'] = build(line_by_two_points3, {is['O'], is['A']});
        is['y'] = build(line_by_two_points3, {is['O'], is['B']});
        is['z'] = build(plane_by_three_points3, {is['O'], is['A'], is['B']}); // z = 0
        is['v'] = build(plane_by_three_points3, {is['O'], is['A'], is['C']}); // y = 0
        is['w'] = build(plane_by_three_points3, {is['O'], is['B'], is['C']}); // x = 0
        is['s'] = build(segment_by_two_points3, {is['A'], is['B']});
        is['a'] = build(vector_by_two_points3, {is['O'], is['A']});
        is['b'] = build(vector_by_two_points3, {is['O'], is['B']});
    }

    std::map<char, sDEObject*> is;
};

TEST_F(LinesTest, AreBuiltByTheirTools)
{
    const std::vector<Sample> samples = {
        {line_by_two_points3, "AB", {L"lbtp3_line_by_x_string", L"lbtp3_and_x_string"}, {{4, 0, 0}, {-4, 8, 0}}},
        {line_by_two_planes3, "zv", {L"lbtpl3_line_by_x_string", L"lbtpl3_and_x_string"}, {{0, 0, 0}, {9, 0, 0}}},
        {line_parallel_to_line_by_point3,
         "xD",
         {L"lpatlbp3_line_parallel_to_x_string", L"lpatlbp3_by_x_string"},
         {{1, 2, 3}, {7, 2, 3}}},
        {line_parallel_to_line_by_point3,
         "Ds",
         {L"lpatlbp3_line_parallel_by_x_string", L"lpatlbp3_to_x_string"},
         {{1, 2, 3}, {2, 1, 3}}},
        {line_perpendicular_to_line_by_point3,
         "xD",
         {L"lpetlbp3_perpendicular_line_to_x_string", L"lpetlbp3_by_x_string"},
         {{1, 2, 3}, {1, 0, 0}}},
        {line_perpendicular_to_line_by_point3,
         "Dx",
         {L"lpetlbp3_perpendicular_line_by_x_string", L"lpetlbp3_to_x_string"},
         {{1, 2, 3}, {1, 0, 0}}},
        {line_perpendicular_to_line_in_plane_by_point3,
         "Bxz",
         {L"lptlipbp3_perpendicular_line_by_x_string", L"lptlipbp3_to_x_string", L"lptlipbp3_in_x_string"},
         {{0, 0, 0}, {0, 9, 0}}},
        {line_perpendicular_to_line_in_plane_by_point3,
         "zAy",
         {L"lptlipbp3_perpendicular_line_in_x_string", L"lptlipbp3_by_x_string", L"lptlipbp3_to_x_string"},
         {{0, 0, 0}, {9, 0, 0}}},
        {line_perpendicular_to_plane_by_point3,
         "zD",
         {L"lptpbp3_perpendicular_to_x_string", L"lptpbp3_by_x_string"},
         {{1, 2, 3}, {1, 2, -7}}},

        {plane_by_three_points3,
         "ABC",
         {L"plbtp3_plane_by_x_string", L"plbtp3_by_x_string", L"plbtp3_and_by_x_string"},
         {{4, 0, 0}, {0, 4, 0}, {0, 0, 4}}},
        {plane_bisector_by_three_points3,
         "AOB",
         {L"pbbtp3_plane_by_x_string", L"pbbtp3_by_x_string", L"pbbtp3_and_by_x_string"},
         {{0, 0, 5}, {1, 1, 0}, {2, 2, 7}}},
        {plane_by_line_and_point3,
         "Dx",
         {L"plblap3_plane_by_x_string", L"plblap3_and_by_x_string"},
         {{0, 0, 0}, {1, 0, 0}, {1, 2, 3}}},
        {plane_by_two_coplanar_lines3,
         "xb",
         {L"plbtcl3_plane_containing_x_string", L"plbtcl3_and_x_string"},
         {{5, 0, 0}, {0, 5, 0}, {5, 5, 0}}},
        {plane_by_four_numbers3,
         "1236",
         {L"pbfn3_plane_with_first_coord_x_string", L"pbfn3_with_second_coord_y_string",
          L"pbfn3_with_third_coord_z_string", L"pbfn3_with_fourth_coord_w_string"},
         {{6, 0, 0}, {0, 3, 0}, {0, 0, 2}}},
        {plane_parallel_to_plane_by_point3,
         "Dz",
         {L"plptplbp3_plane_parallel_by_x_string", L"plptplbp3_to_x_string"},
         {{1, 2, 3}, {9, 2, 3}, {1, 9, 3}}},
        {plane_perpendicular_bisector_of_segment3, "s", {L"ppbos_bisector_of_x_string"}, {{0, 0, 0}, {2, 2, 5}}},
        {plane_perpendicular_bisector_of_segment3, "a", {L"ppbos_bisector_of_x_string"}, {{2, 0, 0}, {2, 2, 5}}},
        {plane_perpendicular_bisector_of_two_points3,
         "AB",
         {L"ppbotp_bisector_of_x_string", L"ppbotp_and_of_x_string"},
         {{0, 0, 0}, {2, 2, 5}, {1, 1, 5}}},
        {plane_perpendicular_to_line_by_point3,
         "xD",
         {L"plptlbp3_plane_perpendicular_to_x_string", L"plptlbp3_by_x_string"},
         {{1, 2, 3}, {1, 0, 0}, {1, 5, 0}}},

        {point_by_line_and_plane3, "vb", {L"pblp3_intersection_of_x_string", L"pblp3_with_x_string"}, {{0, 0, 0}}},
        {point_by_three_planes3,
         "vzw",
         {L"pbtp3_intersection_of_x_string", L"pbtp3_with_x_string", L"pbtp3_and_x_string"},
         {{0, 0, 0}}},
        {point_by_three_numbers3,
         "121",
         {L"pbtn3_point_with_first_coord_x_string", L"pbtn3_second_coord_x_string", L"pbtn3_third_coord_x_string"},
         {{1, 2, 1}}},
        {point_by_two_coplanar_lines3,
         "xs",
         {L"pbtcl3_intersection_of_x_string", L"pbtcl3_with_x_string"},
         {{4, 0, 0}}},
        {point_middle_of_segment3, "s", {L"pmos3_middle_of_x_string"}, {{2, 2, 0}}},
        {point_middle_of_two_points3, "AC", {L"pmotp3_midpoint_of_x_string", L"pmotp3_and_x_string"}, {{2, 0, 2}}},

        {segment_by_two_points3,
         "AB",
         {L"sbtp3_segment_by_x_string", L"sbtp3_and_x_string"},
         {{4, 0, 0}, {0, 4, 0}, {1, 3, 0}},
         {{5, -1, 0}, {-1, 5, 0}}},
        {ray_by_two_points3,
         "AB",
         {L"rbtp3_ray_by_x_string", L"rbtp3_and_x_string"},
         {{4, 0, 0}, {-4, 8, 0}},
         {{5, -1, 0}}},
        {vector_by_two_points3,
         "AB",
         {L"vbtp3_vector_by_x_string", L"vbtp3_and_x_string"},
         {{4, 0, 0}, {0, 4, 0}},
         {{5, -1, 0}, {-1, 5, 0}}},
        {vector_sum_of_two_vectors3,
         "aDa",
         {L"vsotv3_vector_sum_of_x_string", L"vsotv3_with_x_as_origin_string", L"vsotv3_and_x_string"},
         {{1, 2, 3}, {9, 2, 3}},
         {{0, 2, 3}, {10, 2, 3}}},
        {vector_crossprod_of_two_vectors3,
         "Dab",
         {L"vcpotv3_vector_crossprod_with_x_as_origin_string", L"vcpotv3_of_x_string", L"vcpotv3_and_x_string"},
         {{1, 2, 3}, {1, 2, 19}},
         {{1, 2, 2}, {1, 2, 20}}},
    };
    for (const Sample& sample : samples) check(sample, is);
    expectToFollow({is['O'], is['A'], is['B'], is['C'], is['D']});
}

TEST_F(LinesTest, RefuseWhatWouldGiveNothing)
{
    is['P'] = freePoint(4, 0, 0); // at the place of A
    is['M'] = build(point_middle_of_two_points3, {is['O'], is['A']});
    is['r'] = build(ray_by_two_points3, {is['O'], is['A']});
    expectRefused(is, {
                          {line_by_two_points3, "AA"},
                          {line_by_two_points3, "AP"},
                          {line_by_two_points3, "x"},
                          {line_by_two_planes3, "zz"},
                          {line_by_two_planes3, "x"},
                          {line_parallel_to_line_by_point3, "xy"},
                          {line_parallel_to_line_by_point3, "AB"},
                          {line_perpendicular_to_line_by_point3, "xA"},
                          {line_perpendicular_to_line_by_point3, "Mx"},
                          {line_perpendicular_to_line_in_plane_by_point3, "Dz"},
                          {line_perpendicular_to_line_in_plane_by_point3, "yv"},
                          {plane_by_three_points3, "AOP"},
                          {plane_perpendicular_bisector_of_segment3, "r"},
                          {plane_perpendicular_bisector_of_segment3, "x"},
                          {point_by_line_and_plane3, "xy"},
                          {point_by_three_planes3, "vwv"},
                          {point_middle_of_segment3, "r"},
                          {vector_crossprod_of_two_vectors3, "aa"},
                      });
}

TEST_F(LinesTest, ShowTheLineOfTwoPointsBeforeTheThirdIsPicked)
{
    EXPECT_TRUE(pick(plane_by_three_points3, {is['A'], is['B']}).hints.empty());
    const Answer answer = pick(plane_by_three_points3, {is['A'], is['B']}, 0, true);
    ASSERT_EQ(answer.hints.size(), 2u);
    compute(answer.hints);
    EXPECT_NEAR(distanceTo(answer.hints[1], {-4, 8, 0}), 0, 1e-9);
}

TEST_F(LinesTest, ShareTheirToolsByTheAltKey)
{
    struct Case {
        int classId, element;
        const char* entries;
        bool withAlt, without;
    };
    const Case cases[] = {
        {line_perpendicular_to_line_by_point3, tool_disabled_unless_ctrl, "", true, false},
        {line_perpendicular_to_line_by_point3, tool_disabled_unless_ctrl, "xD", true, false},
        {line_perpendicular_to_line_in_plane_by_point3, tool_disabled_unless_ctrl, "xz", true, false},
        {line_perpendicular_to_line_in_plane_by_point3, tool_disabled_unless_ctrl, "xzB", true, true},
        {line_perpendicular_to_plane_by_point3, tool_disabled_if_ctrl, "zD", false, true},
        {plane_perpendicular_to_line_by_point3, tool_disabled_if_ctrl, "xD", false, true},
    };
    for (const auto& [classId, element, letters, withAlt, without] : cases) {
        std::vector<sDEObject*> entries;
        for (const char* letter = letters; *letter; ++letter) entries.push_back(is.at(*letter));
        sDEObject* prototype = create(classId);
        EXPECT_GT(pick(prototype, entries, 0).result, 0);
        EXPECT_GT(pick(prototype, entries, DE_MODIFIER_ALT).result, 0);
        EXPECT_EQ(parse(prototype, element, L"perhaps"), 0);
        EXPECT_EQ(parse(prototype, element, L"true"), 1);
        EXPECT_EQ(pick(prototype, entries, 0).result > 0, without) << classId;
        EXPECT_EQ(pick(prototype, entries, DE_MODIFIER_ALT).result > 0, withAlt) << classId;
        EXPECT_EQ(xml(prototype).find(L"ctrl"), std::wstring::npos);
    }
}

// ---------------------------------------------------------------------------------------------- limits of figures

// Whichever way round the base was drawn, and also when a corner has passed the others.
TEST_F(LinesTest, PerpendicularsToFacesLeadOutOfTheSolid)
{
    sDEObject *o = is['O'], *a = is['A'], *b = is['B'], *tip = freePoint(1, 1, 3), *away = make(real, L"1.5");
    sDEObject *base = build(triangle_by_three_points3, {o, a, b}),
              *turned = build(triangle_by_three_points3, {o, b, a});
    sDEObject* up = build(vector_by_two_points3, {o, tip});
    struct LaidOff {
        sDEObject *solid, *face, *point;
    };
    std::vector<LaidOff> all;
    for (sDEObject* solid :
         {build(box_by_two_points3, {o, tip}), build(polynet_product_of_subplane_and_vector3, {base, up}),
          build(polynet_product_of_subplane_and_vector3, {turned, up}),
          build(polynet_by_polygon_and_point3, {base, tip}), build(polynet_by_polygon_and_point3, {turned, tip})}) {
        sDEObject* face = pickElement(DEPickFace, solid, 0.9, 0.8); // as seen from above
        sDEObject* perpendicular = build(line_perpendicular_to_plane_by_point3, {face, o});
        all.push_back({solid, face, build(point_by_real_and_line3, {away, perpendicular, o})});
    }
    const auto vec = [](const Place& place) { return de::Vec{place[0], place[1], place[2]}; };
    for (const Place& place : {Place{1, 1, 3}, {-1, 1, 3}, {-1, 1, -3}, {-1, -1, -3}, {1, 1, -3}, {1, 1, 3}}) {
        move(tip, place[0], place[1], place[2]);
        for (const auto& [solid, face, point] : all) {
            SCOPED_TRACE(testing::Message() << DEGetString(DEGetClass(DEGetControllingRelation(solid))) << " to "
                                            << place[0] << ", " << place[1] << ", " << place[2]);
            EXPECT_NEAR(de::length(vec(at(point))), 1.5, 1e-9);
            EXPECT_GT(dot(vec(at(point)), vec(centerOf(face)) - vec(centerOf(solid))), 0);
        }
    }
}

TEST_F(LinesTest, MeetOnlyWithinSegmentsAndPolygons)
{
    sDEObject* triangle = makePolygon({point(0, -9, -9), point(0, 9, -9), point(0, 0, 9)}); // in x = 0
    sDEObject *from = freePoint(-1, 1, 0), *to = freePoint(1, 1, 0);
    sDEObject* segment = build(segment_by_two_points3, {from, to});
    sDEObject* inTriangle = build(point_by_line_and_plane3, {segment, triangle});
    sDEObject* onLine = build(point_by_two_coplanar_lines3, {segment, is['y']});
    sDEObject* ofPlanes = build(point_by_three_planes3, {triangle, is['v'], is['z']});
    EXPECT_AT(at(inTriangle), 0, 1, 0);
    EXPECT_AT(at(onLine), 0, 1, 0);
    EXPECT_AT(at(ofPlanes), 0, 0, 0);
    move(from, 0.5, 1, 0); // the segment ends before the plane
    EXPECT_FALSE(de::isDefined(inTriangle));
    EXPECT_FALSE(de::isDefined(onLine));
    move(from, -1, 1, 0);
    move(to, 1, 31, 0); // the line meets the plane outside the triangle
    EXPECT_FALSE(de::isDefined(inTriangle));
    EXPECT_AT(at(onLine), 0, 16, 0);
}

TEST_F(LinesTest, TreatSegmentsThatShrinkToAPoint)
{
    sDEObject *a = freePoint(1, 0, 0), *b = freePoint(3, 0, 0);
    sDEObject* segment = build(segment_by_two_points3, {a, b});
    sDEObject* vector = build(vector_by_two_points3, {a, b});
    sDEObject* ray = build(ray_by_two_points3, {a, b});
    std::vector<sDEObject*> middles = {
        build(point_middle_of_segment3, {segment}), build(point_middle_of_segment3, {vector}),
        build(point_by_two_coplanar_lines3, {segment, is['y']}), build(point_by_two_coplanar_lines3, {is['y'], vector}),
        build(point_by_two_coplanar_lines3, {segment, vector})};
    sDEObject* line = build(line_parallel_to_line_by_point3, {vector, is['D']});
    EXPECT_AT(at(middles[0]), 2, 0, 0);
    EXPECT_AT(at(middles[1]), 2, 0, 0);
    // They lie on each other, but their ends are known to belong to both.
    EXPECT_AT(at(middles[4]), 1, 0, 0);

    move(a, 0, 5, 0);
    move(b, 0, 5, 0);
    for (sDEObject* middle : middles) EXPECT_AT(at(middle), 0, 5, 0);
    EXPECT_TRUE(de::isDefined(segment) && de::isDefined(vector));
    EXPECT_FALSE(de::isDefined(ray) || de::isDefined(line));
    EXPECT_EQ(length(segment) + length(vector), 0);
    EXPECT_AT(at(vector), 0, 0, 0);
}

TEST_F(LinesTest, NeedFiniteNumbers)
{
    sDEObject* point = build(point_by_three_numbers3, {is['1'], is['2'], is['3']});
    sDEObject* plane = build(plane_by_four_numbers3, {is['1'], is['2'], is['3'], is['6']});
    for (int state : {DERealInfinite, DERealUndefined, DERealFinite}) {
        DEProcessMessage(is['1'], set_real_state_value, &state);
        DENotifyObservers(is['1'], DEValueChanged);
        DEProcessTasks(0);
        EXPECT_EQ(de::isDefined(point), state == DERealFinite);
        EXPECT_EQ(de::isDefined(plane), state == DERealFinite);
    }
}

// ---------------------------------------------------------------------------------------------- what is known

TEST_F(LinesTest, KnowWhatTheyLieOnByConstruction)
{
    sDEObject* other = build(plane_by_three_points3, {freePoint(1, 1, 0), freePoint(2, 1, 0), freePoint(1, 2, 0)});
    sDEObject* throughX = build(plane_by_line_and_point3, {is['x'], is['D']});
    sDEObject* middle = build(point_middle_of_segment3, {is['s']});
    sDEObject* parallel = build(line_parallel_to_line_by_point3, {is['x'], middle});
    sDEObject* meeting = build(point_by_line_and_plane3, {is['s'], is['v']});
    struct Case {
        sDEObject *object, *support;
        int answer;
    };
    const Case cases[] = {
        {is['x'], is['z'], 1},
        {is['x'], is['w'], 0},
        {is['x'], other, 0}, // it lies there, but nobody has said so
        {is['s'], is['z'], 1},
        {middle, is['s'], 1},
        {middle, is['z'], 1},
        {middle, is['x'], 0},
        {parallel, is['z'], 1},
        {parallel, is['v'], 0},
        {meeting, is['s'], 1},
        {meeting, is['v'], 1},
        {meeting, is['z'], 1},
        {build(line_by_two_planes3, {is['z'], is['v']}), is['z'], 1},
        {build(line_by_two_planes3, {throughX, build(plane_by_line_and_point3, {is['x'], is['B']})}), is['x'], 1},
        {build(point_middle_of_two_points3, {is['A'], is['B']}), build(point_middle_of_two_points3, {is['B'], is['A']}),
         1},
        {build(point_by_three_planes3, {is['z'], is['v'], is['w']}),
         build(point_by_three_planes3, {is['w'], is['z'], is['v']}), 1},
        {build(vector_crossprod_of_two_vectors3, {is['a'], is['b'], is['O']}),
         build(vector_crossprod_of_two_vectors3, {is['b'], is['a'], is['O']}), 0},
        {build(plane_by_two_coplanar_lines3, {is['x'], is['y']}), is['z'], 1},
        {build(plane_parallel_to_plane_by_point3, {is['z'], is['A']}), is['z'], 1},
        {build(plane_parallel_to_plane_by_point3, {is['z'], is['C']}), is['z'], 0},
    };
    for (const Case& one : cases) EXPECT_EQ(liesOn(one.object, one.support), one.answer) << &one - cases;

    // What was found out holds until the construction changes.
    EXPECT_EQ(de::getSupportPlane(meeting), is['z']);
    set(DEGetControllingRelation(is['s']), in_points, {is['A'], is['C']});
    DEProcessTasks(0);
    EXPECT_EQ(liesOn(meeting, is['z']), 0);
    EXPECT_EQ(de::getSupportPlane(middle), is['v']);
    EXPECT_EQ(liesOn(parallel, is['z']), 0);
    sDEObject* relation = DEGetControllingRelation(is['v']);
    set(relation, in_points, {is['O'], is['A'], is['O']}); // no plane any more
    DEProcessTasks(0);
    EXPECT_EQ(de::getSupportPlane(middle), nullptr);
}

// A strip of triangles: every corner is the meeting of two parallels, each with two roads back to the corners before.
TEST_F(LinesTest, KnowItAtOnceInLongConstructions)
{
    sDEObject *p = is['O'], *q = is['A'], *r = is['B'];
    for (int i = 0; i < 400; ++i) {
        sDEObject* first = build(line_parallel_to_line_by_point3, {build(line_by_two_points3, {q, r}), p});
        sDEObject* second = build(line_parallel_to_line_by_point3, {build(line_by_two_points3, {p, r}), q});
        r = std::exchange(p, q);
        q = build(point_by_two_coplanar_lines3, {first, second});
        // Very far back, a construction may count as unknown.
        ASSERT_GE(liesOn(q, is['z']), i < 40 ? 1 : 0);
        ASSERT_EQ(liesOn(q, is['v']), 0);
    }
}

TEST_F(LinesTest, MoveWhatTheyWereBuiltFrom)
{
    sDEObject* perpendicular = build(line_perpendicular_to_plane_by_point3, {is['z'], is['D']});
    sDEObject* relation = DEGetControllingRelation(perpendicular);
    std::vector<sDEObject*> roots;
    DEObjectStreamToVector rootStream(roots);
    DEFreeTranslateRoots request{rootStream};
    EXPECT_EQ(DEProcessMessage(DEGetControllingRelation(is['s']), get_free_translate_roots, &request), 1);
    EXPECT_EQ(roots, (std::vector{is['A'], is['B']}));
    roots.clear();
    EXPECT_EQ(DEProcessMessage(relation, get_free_translate_roots, &request), 1);
    EXPECT_EQ(roots, std::vector{is['D']});
}

TEST_F(LinesTest, TakeTheComponentsOfAVectorWhereItsEndIsFree)
{
    double components[3] = {1, 2, 3};
    EXPECT_EQ(DEProcessMessage(DEGetControllingRelation(is['a']), query_set_affine_double_coordinates_target, nullptr),
              -1);
    EXPECT_EQ(DEProcessMessage(DEGetControllingRelation(is['a']), set_affine_double_coordinates, components), -1);
    EXPECT_AT(at(is['a']), 4, 0, 0);

    sDEObject *relation = create(free_point_in_space3), *end = freePoint(0, 0, 0);
    set(relation, out_point, {end});
    DEProcessTasks(0);
    sDEObject* vector = build(vector_by_two_points3, {is['D'], end});
    sDEObject* maker = DEGetControllingRelation(vector);
    EXPECT_EQ(DEProcessMessage(maker, query_set_affine_double_coordinates_target, nullptr), 1);
    EXPECT_EQ(DEProcessMessage(maker, set_affine_double_coordinates, components), 1);
    DEProcessTasks(0);
    EXPECT_AT(at(vector), 1, 2, 3);
    EXPECT_AT(at(end), 2, 4, 6);
}

// Without a text for the key, a description lists what a construction is built from.
TEST_F(LinesTest, DescribeThemselves)
{
    DEAssignIDToMembers(document);
    const auto reference = [](sDEObject* object) { return L"${" + std::to_wstring(DEGetID(object)) + L"}"; };
    EXPECT_EQ(facet(DEGetControllingRelation(is['s']), L"desc"),
              L"(" + reference(is['A']) + L"," + reference(is['B']) + L")");

    sDEObject* line = create(line_of_subline3);
    set(line, in_subline, {is['s']});
    const auto addText = [&](const wchar_t* key, const wchar_t* text) {
        sDEObject* string = make(names::string, text);
        DEAssignSpecificID(string, DEGetStringIndex(key, 1));
    };
    addText(L"losl3_description_string", L"line of {0}");
    addText(L"implicit_losl3_description_string", L"that of {0}");
    EXPECT_EQ(facet(line, L"desc"), L"line of " + reference(is['s']).substr(1));
    std::wstring text;
    DEOutStreamToString stream(text);
    DETextFacetRequest request{};
    request.facet = L"desc";
    request.prefix = L"implicit";
    request.out = stream;
    EXPECT_EQ(DEProcessMessage(line, get_text_facet, &request), 1);
    EXPECT_EQ(text, L"that of " + reference(is['s']).substr(1));
}

TEST_F(LinesTest, SumsAreDoublesOnlyWithTheSameVectors)
{
    sDEObject* origin = freePoint(0, 0, 0);
    sDEObject* v = build(vector_by_two_points3, {origin, freePoint(1, 0, 0)});
    sDEObject* w = build(vector_by_two_points3, {origin, freePoint(0, 1, 0)});
    const auto sum = [&](sDEObject* a, sDEObject* b) { return build(vector_sum_of_two_vectors3, {a, b, origin}); };
    EXPECT_EQ(liesOn(sum(w, v), sum(v, w)), 1);
    EXPECT_EQ(liesOn(sum(v, v), sum(v, w)), 0);
    EXPECT_EQ(liesOn(sum(v, w), sum(v, v)), 0);
}

} // namespace
