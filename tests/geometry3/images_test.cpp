// Images by reflections, translations, dilations, rotations and inversions.

#include "construction_fixture.h"

using namespace names;

namespace {

class ImagesTest : public ConstructionTest {
  protected:
    void SetUp() override
    {
        ConstructionTest::SetUp();
        is = {{'O', freePoint(0, 0, 0)}, {'A', freePoint(4, 0, 0)}, {'B', freePoint(0, 4, 0)},
              {'C', freePoint(0, 0, 4)}, {'D', freePoint(1, 2, 3)}, {'H', freePoint(2, 0, 0)},
              {'2', make(real, L"2")},   {'9', make(real, L"90")}};
        is['x'] = build(line_by_two_points3, {is['O'], is['A']});
        is['y'] = build(line_by_two_points3, {is['O'], is['B']});
        is['p'] = build(line_by_two_points3, {is['A'], is['B']});
        is['z'] = build(plane_by_three_points3, {is['O'], is['A'], is['B']}); // z = 0
        is['s'] = build(segment_by_two_points3, {is['A'], is['B']});
        is['a'] = build(vector_by_two_points3, {is['O'], is['A']});
        is['b'] = build(vector_by_two_points3, {is['O'], is['B']});
        is['h'] = build(vector_by_two_points3, {is['O'], is['H']});
        is['S'] = makeSphere(point(0, 0, 0), point(2, 0, 0));
    }

    // The inversion of an object about a point with the factor 2; null when it has no image.
    sDEObject* invert(sDEObject* object, sDEObject* center)
    {
        sDEObject* image = build(object_image_by_center_and_factor_inversion3, {center, is['2'], object});
        return image && de::isDefined(image) ? image : nullptr;
    }
    static bool passes(sDEObject* curve, const de::Point3& place)
    {
        DEConic3Info info{};
        return DEProcessMessage(curve, get_conic3_info, &info) > 0 &&
               de::mk().MKIsPointOnConic3(place, info.conic) == 1;
    }
    static int typeOf(sDEObject* sphere)
    {
        double place[5];
        DEQuadric3Info info{};
        DEProcessMessage(sphere, get_quadric3_info, &info);
        return de::mk().MKGetSphereDoubleCoordinates3(info.quadric, place);
    }

    std::map<char, sDEObject*> is;
};

TEST_F(ImagesTest, AreBuiltByTheirTools)
{
    // What is picked first is what the mapping takes first: a point is its centre, a second one is mapped.
    const std::vector<Sample> samples = {
        {object_image_by_point_reflection3, "AD", {L"oibpr3_reflect_in_x_string", L"oibpr3_x_string"}, {{7, -2, -3}}},
        {object_image_by_point_reflection3,
         "sO",
         {L"oibpr3_reflect_x_string", L"oibpr3_in_x_string"},
         {{-4, 0, 0}, {0, -4, 0}},
         {{-5, 1, 0}}},
        {object_image_by_line_reflection3, "xD", {L"oiblr3_reflect_in_x_string", L"oiblr3_x_string"}, {{1, -2, -3}}},
        {object_image_by_line_reflection3,
         "xp",
         {L"oiblr3_reflect_in_x_string", L"oiblr3_x_string"},
         {{4, 0, 0}, {0, -4, 0}}},
        {object_image_by_plane_reflection3, "Dz", {L"oibplr3_reflect_x_string", L"oibplr3_in_x_string"}, {{1, 2, -3}}},
        {object_image_by_translation3, "aD", {L"oibt3_translate_by_x_string", L"oibt3_x_string"}, {{5, 2, 3}}},
        {object_image_by_translation3,
         "AaB",
         {L"oibt3_translate_from_x_string", L"oibt3_x_string", L"oibt3_to_x_string"},
         {{-4, 4, 0}, {0, 4, 0}},
         {{1, 4, 0}}},
        {object_image_by_translation3,
         "BAD",
         {L"oibt3_translate_from_x_string", L"oibt3_to_x_string", L"oibt3_x_string"},
         {{5, -2, 3}}},
        {object_image_by_dilation3,
         "O2D",
         {L"oibd3_dilate_from_x_string", L"oibd3_by_x_string", L"oibd3_x_string"},
         {{2, 4, 6}}},
        {object_image_by_dilation3,
         "2sO",
         {L"oibd3_dilate_by_x_string", L"oibd3_x_string", L"oibd3_from_x_string"},
         {{8, 0, 0}, {0, 8, 0}}},
        {object_image_by_dilation3, // of the second vector to the first
         "asOh",
         {L"oibd3_dilate_in_the_ratio_of_x_string", L"oibd3_x_string", L"oibd3_from_x_string", L"oibd3_and_x_string"},
         {{2, 0, 0}, {0, 2, 0}},
         {{3, -1, 0}}},
        {object_image_by_dilation3, // of their distances from the centre
         "OAHD",
         {L"oibd3_dilate_from_x_string", L"oibd3_in_the_ratio_of_x_string", L"oibd3_and_x_string", L"oibd3_x_string"},
         {{0.5, 1, 1.5}}},
        {object_image_by_axis_and_points_rotation3,
         "xBCD",
         {L"oibaapr3_rotate_around_x_string", L"oibaapr3_with_x_as_first_point_string",
          L"oibaapr3_with_x_as_second_point_string", L"oibaapr3_x_string"},
         {{1, -3, 2}}},
        {object_image_by_axis_and_angle_rotation3, // from the first to the second point of the axis, right-handed
         "x9D",
         {L"oibaaar3_rotate_around_x_string", L"oibaaar3_with_x_as_angle_string", L"oibaaar3_x_string"},
         {{1, -3, 2}}},
        {object_image_by_center_and_factor_inversion3,
         "O2A",
         {L"oibcfi3_inverse_from_x_string", L"oibcfi3_by_x_string", L"oibcfi3_x_string"},
         {{0.5, 0, 0}}},
    };
    for (const Sample& sample : samples) check(sample, is);
    expectToFollow({is['O'], is['A'], is['B'], is['C'], is['D'], is['H']});
}

TEST_F(ImagesTest, RotateByAnyAngleEitherWay)
{
    const auto rotate = [&](sDEObject* axis, unsigned modifiers = 0) {
        return build(object_image_by_axis_and_angle_rotation3, {axis, is['9'], is['D']}, modifiers);
    };
    sDEObject *image = rotate(is['x']), *back = rotate(is['x'], DE_MODIFIER_ALT);
    EXPECT_AT(at(image), 1, -3, 2);
    EXPECT_AT(at(back), 1, 3, -2);
    EXPECT_AT(at(rotate(build(line_by_two_points3, {is['A'], is['O']}))), 1, 3, -2);

    MKUnits radians{2, 0, 0};
    DEProcessMessage(is['9'], set_real_units_value, &radians);
    double quarter = 1.5707963267948966;
    DEProcessMessage(is['9'], set_real_double_value, &quarter);
    DENotifyObservers(is['9'], DEValueChanged);
    DEProcessTasks(0);
    EXPECT_AT(at(image), 1, -3, 2);
    int infinite = DERealInfinite;
    DEProcessMessage(is['9'], set_real_state_value, &infinite);
    DENotifyObservers(is['9'], DEValueChanged);
    DEProcessTasks(0);
    EXPECT_FALSE(de::isDefined(image));

    // The direction is stored; a rotation without one has no image.
    sDEObject* stored = expectKept(object_image_by_axis_and_angle_rotation3, {{orientation, L"-1"}});
    EXPECT_EQ(parse(stored, orientation, L"left"), 0);
    sDEObject *unset = create(object_image_by_axis_and_angle_rotation3), *none = create(point3);
    set(unset, in_object, {is['D']});
    set(unset, in_axis, {is['x']});
    set(unset, in_angle, {is['2']});
    set(unset, out_object, {none});
    DEProcessTasks(0);
    EXPECT_FALSE(de::isDefined(none));
    EXPECT_EQ(parse(unset, orientation, L"1"), 1);
    DEProcessMessage(unset, operate, nullptr);
    EXPECT_TRUE(de::isDefined(none));
}

TEST_F(ImagesTest, AVectorTimesZeroIsTheNullVector)
{
    sDEObject* factor = make(real, L"0");
    sDEObject* multiple = build(object_image_by_dilation3, {is['O'], factor, is['a']});
    sDEObject* sum = build(vector_sum_of_two_vectors3, {multiple, is['b'], is['O']});
    const auto expect = [&](double x) {
        EXPECT_AT(at(multiple), x, 0, 0);
        EXPECT_AT(at(sum), x, 4, 0);
    };
    expect(0);
    double three = 3;
    DEProcessMessage(factor, set_real_double_value, &three);
    DENotifyObservers(factor, DEValueChanged);
    DEProcessTasks(0);
    expect(12);
}

TEST_F(ImagesTest, RefuseWhatHasNoImage)
{
    is['q'] = build(point_middle_of_two_points3, {is['O'], is['A']});
    is['c'] = makeCircle(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    is['n'] = makePolyhedron(2);
    expectRefused(is, {
                          {object_image_by_line_reflection3, "AB"},
                          {object_image_by_axis_and_points_rotation3, "xA"},
                          {object_image_by_axis_and_points_rotation3, "Bqx"}, // q lies on the axis
                          {object_image_by_axis_and_angle_rotation3, "99"},
                          {object_image_by_center_and_factor_inversion3, "Os"},
                          {object_image_by_center_and_factor_inversion3, "O2n"},
                          {object_image_by_reference_sphere_inversion3, "Sn"},
                          {object_image_by_dilation3, "2aa"},
                      });
}

TEST_F(ImagesTest, StayWhereTheyAreWithoutAWayToGo)
{
    sDEObject* image = build(object_image_by_translation3, {is['A'], is['B'], is['s']});
    sDEObject* byVector = build(object_image_by_translation3, {is['a'], is['D']});
    sDEObject* dilated = build(object_image_by_dilation3, {is['O'], is['2'], is['D']});
    sDEObject* turned = build(object_image_by_axis_and_points_rotation3, {is['x'], is['B'], is['C'], is['D']});
    move(is['B'], 4, 0, 0);
    EXPECT_NEAR(distanceTo(image, {4, 0, 0}), 0, 1e-12);
    EXPECT_FALSE(de::isDefined(turned)); // B lies on the axis
    move(is['B'], 0, 4, 0);
    EXPECT_AT(at(turned), 1, -3, 2);
    move(is['O'], 4, 0, 0);
    EXPECT_AT(at(byVector), 1, 2, 3);
    EXPECT_AT(at(dilated), -2, 4, 6);
}

TEST_F(ImagesTest, InvertWhatPassesThroughTheCentre)
{
    sDEObject* circle = invert(is['p'], is['O']); // 2 / sqrt(8) from the line
    EXPECT_EQ(DEGetClass(circle), conic3);
    EXPECT_TRUE(passes(circle, point(0, 0, 0)) && passes(circle, point(0.5, 0.5, 0)) &&
                passes(circle, point(0.5, 0, 0)));
    sDEObject* line = invert(is['p'], is['A']);
    ASSERT_TRUE(line);
    EXPECT_TRUE(passes(line, point(9, -5, 0)));
    EXPECT_FALSE(passes(line, point(9, -4, 0)));

    // A circle and a sphere about a point that they were built from.
    sDEObject* unit = makeCircle(point(4, 0, 0), point(0, 4, 0), point(-4, 0, 0));
    sDEObject* straight = invert(unit, is['A']);
    ASSERT_TRUE(straight);
    EXPECT_TRUE(passes(straight, point(3.75, 0, 0)) && passes(straight, point(3.75, 8, 0)));
    EXPECT_EQ(typeOf(invert(makeSphere(point(0, 0, 0), point(0, 0, 4)), is['C'])), 0);
    EXPECT_EQ(typeOf(invert(is['z'], is['O'])), 0);
    EXPECT_EQ(typeOf(invert(is['z'], is['C'])), 1);
    EXPECT_AT(at(build(object_image_by_reference_sphere_inversion3, {is['S'], is['A']})), 1, 0, 0);

    // The centre itself has no image, and nothing has one without a factor.
    EXPECT_EQ(invert(is['O'], is['O']), nullptr);
    sDEObject* image = invert(is['z'], is['C']);
    parse(is['2'], value, L"0");
    DEProcessTasks(0);
    EXPECT_FALSE(de::isDefined(image) || de::isDefined(circle) || de::isDefined(line));
    parse(is['2'], value, L"-2"); // beyond the centre
    DEProcessTasks(0);
    EXPECT_TRUE(passes(circle, point(-0.5, -0.5, 0)));
}

TEST_F(ImagesTest, KnowWhatStaysWhereItIs)
{
    sDEObject* triangle = build(triangle_by_three_points3, {is['A'], is['B'], is['C']});
    EXPECT_EQ(objectsOn(build(object_image_by_plane_reflection3, {is['z'], triangle})),
              (std::vector{is['A'], is['B']}));
    EXPECT_EQ(objectsOn(build(object_image_by_line_reflection3, {is['x'], is['p']})), std::vector{is['A']});
    EXPECT_EQ(objectsOn(build(object_image_by_axis_and_angle_rotation3, {is['x'], is['9'], is['s']})),
              std::vector{is['A']});
    EXPECT_EQ(objectsOn(build(object_image_by_point_reflection3, {is['A'], is['s']})), std::vector{is['A']});
    EXPECT_TRUE(objectsOn(build(object_image_by_point_reflection3, {is['O'], is['s']})).empty());
}

// The pointer is on the mirror when the user means what is seen through it.
TEST_F(ImagesTest, AreNotTakenOfWhatLiesOnTheMirror)
{
    const std::pair<int, std::vector<const char*>> cases[] = {
        {object_image_by_plane_reflection3, {"zz", "zs", "zA"}},
        {object_image_by_line_reflection3, {"xx", "xO"}},
        {object_image_by_point_reflection3, {"OO"}},
        {object_image_by_axis_and_angle_rotation3, {"x9x", "x9O"}},
        {object_image_by_axis_and_points_rotation3, {"xBCx"}},
        {object_image_by_dilation3, {"O2O"}},
        {object_image_by_reference_sphere_inversion3, {"SS"}},
    };
    for (const auto& [classId, all] : cases)
        for (const char* letters : all) {
            std::vector<sDEObject*> entries;
            for (const char* letter = letters; *letter; ++letter) entries.push_back(is.at(*letter));
            EXPECT_EQ(pick(classId, entries).result, 0) << letters;
        }
}

TEST_F(ImagesTest, DescribeHowTheyWereMapped)
{
    const auto addText = [&](const wchar_t* key, const wchar_t* text) {
        DEAssignSpecificID(make(names::string, text), DEGetStringIndex(key, 1));
    };
    addText(L"oibt3_description_string", L"by {1}");
    addText(L"oibttp3_description_string", L"from {1} to {2}");
    addText(L"oibd3_description_string", L"factor {2}");
    addText(L"oibdto3_description_string", L"ratio {2} to {3}");
    addText(L"oibaaar3_description_string", L"turned {2}");
    addText(L"oibaaair3_description_string", L"turned back {2}");
    DEAssignIDToMembers(document);
    struct Case {
        int classId;
        const char* entries;
        std::wstring text;
        unsigned modifiers = 0;
    };
    const auto ref = [&](char letter) { return L'{' + std::to_wstring(DEGetID(is.at(letter))) + L'}'; };
    for (const auto& [classId, letters, text, modifiers] : std::vector<Case>{
             {object_image_by_translation3, "aD", L"by " + ref('a')},
             {object_image_by_translation3, "ABD", L"from " + ref('A') + L" to " + ref('B')},
             {object_image_by_dilation3, "O2D", L"factor " + ref('2')},
             {object_image_by_dilation3, "OabD", L"ratio " + ref('b') + L" to " + ref('a')},
             {object_image_by_axis_and_angle_rotation3, "x9D", L"turned " + ref('9')},
             {object_image_by_axis_and_angle_rotation3, "x9D", L"turned back " + ref('9'), DE_MODIFIER_ALT},
         }) {
        std::vector<sDEObject*> entries;
        for (const char* letter = letters; *letter; ++letter) entries.push_back(is.at(*letter));
        EXPECT_EQ(facet(DEGetControllingRelation(build(classId, entries, modifiers)), L"desc"), text);
    }
}

TEST_F(ImagesTest, ShowTheWayOfATranslation)
{
    EXPECT_TRUE(pick(object_image_by_translation3, {is['A'], is['B']}).hints.empty());
    const Answer answer = pick(object_image_by_translation3, {is['A'], is['B']}, 0, true);
    ASSERT_EQ(answer.hints.size(), 2u);
    compute(answer.hints);
    EXPECT_AT(at(answer.hints[1]), -4, 4, 0);
}

TEST_F(ImagesTest, ThereIsNoneWhenAnEndHasNone)
{
    const double flattening[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0};  // the origin has no image
    const double toInfinity[16] = {1, 0, 0, 1, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -2}; // that of the plane x = 2
    sDEObject *a = freePoint(0, 0, 0), *b = freePoint(2, 0, 0), *c = freePoint(1, 1, 0);
    const de::Transfo3 transfo;
    for (const auto& [matrix, object] : {std::pair{flattening, build(segment_by_two_points3, {a, b})},
                                         {toInfinity, build(circle_arc_by_three_points3, {a, c, b})}}) {
        de::mk().MKSetTransfoDoubleMatrix3(matrix, transfo);
        EXPECT_FALSE(de::isDefined(imageOf(object, transfo))) << DEGetClass(object);
    }
}

// A number may be anything. What it moves beyond all measure lies at infinity or is undefined, and can be read again.
TEST_F(ImagesTest, NumbersBeyondAllMeasureLeaveNothingUnreadable)
{
    sDEObject* number = make(real, L"2");
    for (const char object : {'D', 'x', 's', 'z', 'S'}) {
        build(object_image_by_dilation3, {is['A'], number, is[object]});
        if (object != 's') build(object_image_by_center_and_factor_inversion3, {is['A'], number, is[object]});
    }
    build(circle_on_plane_by_center_and_radius3, {is['z'], is['A'], number});
    build(sphere_by_center_and_radius3, {is['A'], number});
    build(point_by_three_numbers3, {number, is['9'], is['2']});
    build(plane_by_four_numbers3, {number, is['9'], is['2'], is['2']});
    build(object_image_by_axis_and_angle_rotation3, {is['x'], number, is['D']});
    DEAssignIDToMembers(document);
    const int id = DEGetID(number);
    for (const wchar_t* value : {L"1e100", L"-1e155", L"1e155", L"-1e300", L"1e308", L"1e-155", L"-1e-308", L"0"}) {
        SCOPED_TRACE(testing::Message() << value);
        parse(DEGetMemberByID(document, id), names::value, value);
        DEProcessTasks(0);
        const std::wstring written = xml(document);
        for (const wchar_t* wrong : {L"nan", L"inf", L"(0,0,0,0)"})
            EXPECT_EQ(written.find(wrong), std::wstring::npos)
                << written.substr(written.find(wrong) - 200, 300).c_str();
        reopen();
        computeAll();
        expectText(written, "opened and computed");
    }
}

} // namespace
