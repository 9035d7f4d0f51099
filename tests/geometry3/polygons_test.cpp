// Triangles, polygons, sectors and half-planes.

#include "construction_fixture.h"

using namespace names;

namespace {

// Objects are named by single letters, so that a test can give its picks as a string. O, A, B and
// C are the corners of a square with side 4 in the plane z = 0, D lies off that plane, and P is an
// object of its own at the place of A. SetUp fills the map, objects() turns letters into picks,
// and moving one of these points changes whatever was built on it.
class PolygonsTest : public ConstructionTest {
  protected:
    void SetUp() override
    {
        ConstructionTest::SetUp();
        is = {{'O', freePoint(0, 0, 0)}, {'A', freePoint(4, 0, 0)}, {'B', freePoint(4, 4, 0)},
              {'C', freePoint(0, 4, 0)}, {'D', freePoint(1, 2, 3)}, {'P', freePoint(4, 0, 0)}};
        // The line, the segment and the vector all run from O to A, so the half-plane tools can be
        // given any of the three kinds and must find the same border.
        is['x'] = build(line_by_two_points3, {is['O'], is['A']});
        is['s'] = build(segment_by_two_points3, {is['O'], is['A']});
        is['v'] = build(vector_by_two_points3, {is['O'], is['A']});
        // Only O, A and C take part in this plane. B lies in it by its coordinates alone, which is
        // what the cases about construction further down depend on.
        is['z'] = build(plane_by_three_points3, {is['O'], is['A'], is['C']}); // z = 0
    }

    // The order of the letters is the order of the picks, and a letter may occur twice. An unknown
    // letter throws in at(), where operator[] would quietly insert a null object. An empty string
    // gives no picks.
    std::vector<sDEObject*> objects(const char* letters)
    {
        std::vector<sDEObject*> found;
        for (; *letters; ++letters) found.push_back(is.at(*letters));
        return found;
    }
    // A polygon that ends with its first corner.
    sDEObject* polygon(const char* corners)
    {
        std::vector<sDEObject*> entries = objects(corners);
        // Picking the first corner again is what ends the polygon, so "OABC" becomes the five
        // picks O, A, B, C, O. At least one letter is needed, since front() has no meaning on an
        // empty vector.
        entries.push_back(entries.front());
        return build(polygon_by_n_coplanar_points3, entries);
    }
    // The result of the message is not looked at. An object that leaves info untouched gives type
    // 0 because of the zero initialisation.
    static int typeOf(sDEObject* polygon)
    {
        DESubplane3Info info{};
        DEProcessMessage(polygon, get_subplane3_info, &info);
        return info.type;
    }

    std::map<char, sDEObject*> is;
};

TEST_F(PolygonsTest, AreBuiltByTheirTools)
{
    // Each sample holds the tool, the letters to pick, the names of the help texts, places that
    // belong to the figure and places that don't. For the triangle OAB, (3,1,0) lies below the
    // diagonal y = x and belongs to it, while (1,3,0) lies above. For the half-plane through D,
    // (9,2,3) is on D's side of the line and (0,-2,-3) is opposite.
    const std::vector<Sample> samples = {
        {triangle_by_three_points3,
         "OAB",
         {L"tbtp3_triangle_by_x_string", L"tbtp3_by_x_string", L"tbtp3_and_by_x_string"},
         {{0, 0, 0}, {4, 4, 0}, {3, 1, 0}},
         {{1, 3, 0}, {3, -1, 0}}},
        {sector_by_three_points3, // its apex is the second point
         "AOC",
         {L"sbtp3_sector_by_x_string", L"sbtp3_by_x_string", L"sbtp3_and_by_x_string"},
         {{0, 0, 0}, {9, 9, 0}, {0, 9, 0}},
         {{-1, 9, 0}, {9, -1, 0}}},
        {half_plane_by_line_and_point3,
         "xD",
         {L"hpblap3_half_plane_limited_by_x_string", L"hpblap3_and_by_x_string"},
         {{-9, 0, 0}, {9, 2, 3}},
         {{0, -2, -3}}},
        {half_plane_by_line_and_point3,
         "Cs",
         {L"hpblap3_half_plane_by_x_string", L"hpblap3_and_limited_by_x_string"},
         {{-9, 9, 0}},
         {{0, -1, 0}}},
        {half_plane_by_three_points3,
         "OAC",
         {L"hpbtp3_half_plane_by_x_string", L"hpbtp3_by_x_string", L"hpbtp3_and_by_x_string"},
         {{-9, 9, 0}},
         {{0, -1, 0}}},
    };
    // A parallel plane through D is built on every figure, so that each of them also has something
    // depending on it when the points move.
    for (const Sample& sample : samples) build(plane_parallel_to_plane_by_point3, {check(sample, is), is['D']});
    sDEObject* square = polygon("OABC");
    build(plane_parallel_to_plane_by_point3, {square, is['D']});
    // The square is found again by its ID after expectToFollow, so the last check doesn't rely on
    // the pointer from before. Its area must be 4 * 4 = 16 again.
    DEAssignID(square);
    const int id = DEGetID(square);
    expectToFollow(objects("OABCD"));
    EXPECT_NEAR(area(DEGetMemberByID(document, id)), 16, 1e-12);
}

TEST_F(PolygonsTest, EndWhereAPointIsPickedAgain)
{
    for (const wchar_t* key : {L"pbncp3_polygon_by_x_string", L"pbncp3_and_by_x_string", L"pbncp3_polygon_end_string"})
        DEGetStringIndex(key, 1);
    struct Case {
        const char* corners;
        int answer;
        const wchar_t* help;
        size_t created, hints;
    };
    // An answer of 1 means that more picks are wanted, 2 that the polygon is complete, and 0 that
    // the last pick is refused. "OAO" is refused because two corners enclose nothing, and D
    // because it has z = 3. Any corner may be the repeated one: "OABCA" ends at A, though the
    // polygon began at O.
    const Case cases[] = {
        {"", 1, L"polygon_by_n_coplanar_points3", 0, 0},
        {"O", 1, L"pbncp3_polygon_by_x_string", 0, 0},
        {"OA", 1, L"pbncp3_and_by_x_string", 0, 2}, // the first side
        {"OAO", 0, nullptr, 0, 0},
        {"OAB", 1, L"pbncp3_and_by_x_string", 0, 2}, // what it is so far
        {"OABC", 1, L"pbncp3_and_by_x_string", 0, 2},
        {"OABD", 0, nullptr, 0, 0}, // not in their plane
        {"OABx", 0, nullptr, 0, 0},
        {"OABCA", 2, L"pbncp3_polygon_end_string", 2, 0},
        {"OABCP", 2, L"pbncp3_polygon_end_string", 2, 0}, // at the place of A
    };
    for (const auto& [corners, result, help, created, hints] : cases) {
        SCOPED_TRACE(corners);
        const Answer answer = pick(polygon_by_n_coplanar_points3, objects(corners));
        EXPECT_EQ(answer.result, result);
        // Refused picks have no expected help, and for them the text is left unchecked.
        if (help) {
            EXPECT_EQ(answer.help, help);
        }
        EXPECT_EQ(answer.created.size(), created);
        EXPECT_EQ(answer.hints.size(), hints);
        if (created) {
            // The pick that ends the polygon is not stored as a corner: five picks leave four
            // points, also where the fifth was P, a different object.
            EXPECT_EQ(DEGetAttributeSize(answer.created[0], in_points), 4);
        }
    }

    // The Return key ends it too.
    eventKind = DECommitEvent;
    // Three picks without a repeated one are enough here, because the event is now a commit. A
    // polygon with three corners reports itself as a triangle, whichever tool made it.
    EXPECT_EQ(typeOf(build(polygon_by_n_coplanar_points3, objects("OAB"))), DETriangle);
    sDEObject* tool = create(polygon_by_n_coplanar_points3);
    EXPECT_EQ(DEProcessMessage(tool, query_constructor_accepted_events, nullptr), 10113);
    // Setting the points directly goes past the picking, so the tool has to turn down two corners
    // here as well, with a negative result.
    EXPECT_LT(set(tool, in_points, objects("OA")), 0);
}

TEST_F(PolygonsTest, ComeBackFromPlacesWithoutAPolygon)
{
    // All four figures have C as a point, so each move of C below reaches every one of them.
    sDEObject *triangle = build(triangle_by_three_points3, objects("OAC")), *square = polygon("OABC");
    sDEObject* halfPlane = build(half_plane_by_three_points3, objects("OAC"));
    sDEObject* sector = build(sector_by_three_points3, objects("AOC"));
    const std::vector all = {triangle, square, halfPlane, sector};
    EXPECT_EQ(typeOf(square), DEConvexPolygon);
    move(is['C'], 2, 0, 0); // on the side OA
    // With C on the line OA no side is left to tell the half-plane from its opposite, so it has to
    // become undefined.
    EXPECT_FALSE(de::isDefined(halfPlane));
    EXPECT_EQ(area(triangle), 0);
    // The flat triangle is still a figure with three sides: OA measures 4, and AC and CO measure 2
    // each, which makes 8.
    EXPECT_NEAR(length(triangle), 8, 1e-9);
    move(is['C'], 3, 1, 0);
    for (sDEObject* object : all) EXPECT_TRUE(de::isDefined(object));
    // At (3,1,0) C lies inside the triangle OAB, so the corner there points inwards and the
    // polygon is no longer convex.
    EXPECT_EQ(typeOf(square), DEGeneralPolygon);
    move(is['C'], 0, 4, 1); // the four are no longer in one plane
    EXPECT_FALSE(de::isDefined(square));
    move(is['C'], 0, 4, 0);
    // Back at its first place C must bring back the first values, 4 * 4 / 2 = 8 and 4 * 4 = 16,
    // with no trace of the places between.
    EXPECT_NEAR(area(triangle), 8, 1e-12);
    EXPECT_NEAR(area(square), 16, 1e-12);
}

// The corner C of a triangle goes along a segment to its ends. What the triangle and its neighbour have together stays.
// There is no plane for that moment, and nothing that needs one.
TEST_F(PolygonsTest, HaveAnAreaOfNothingWhereTheirCornersLieInLine)
{
    // c divides the side OA, and both figures share the edge from c to the apex (0,4,0). One is
    // built by the triangle tool and the other by the polygon tool, so both ways are tried.
    sDEObject *c = freePoint(1, 0, 0), *apex = is['C'], *away = is['D'];
    sDEObject* left = build(triangle_by_three_points3, {is['O'], c, apex});
    sDEObject* right = build(polygon_by_n_coplanar_points3, {c, is['A'], apex, c});
    sDEObject* image = build(object_image_by_point_reflection3, {away, left});
    std::vector<sDEObject*> numbers;
    for (sDEObject* figure : {left, right, image}) {
        sDEObject *relation = create(area_of_object3), *number = create(real);
        set(relation, in_object, {figure});
        set(relation, out_real, {number});
        compute({relation, number});
        numbers.push_back(number);
    }
    sDEObject* up = build(vector_by_two_points3, {is['O'], away});
    sDEObject* solid = build(polynet_product_of_subplane_and_vector3, {left, up});
    // This vertical line passes through (0.1, 0.1), which lies inside the left triangle while c is
    // at x = 1, so there is a point of intersection to begin with.
    sDEObject* across = build(line_by_two_points3, {freePoint(0.1, 0.1, 0), freePoint(0.1, 0.1, 1)});
    // Everything here needs the plane of the left triangle or of its prism, and so has to vanish
    // when c reaches O and return when c leaves it.
    const std::vector onPlane = {build(plane_parallel_to_plane_by_point3, {left, away}),
                                 build(line_perpendicular_to_plane_by_point3, {left, away}),
                                 build(polynet_by_polygon_and_point3, {left, away}),
                                 solid,
                                 build(point_by_line_and_plane3, {across, left}),
                                 pickElement(DEPickFace, solid, 0.5, 0.5),
                                 pickElement(DEPickPlane, left, 0.1, 0.1)};
    // The IDs are read from these pointers next, and an object undefined from the start would
    // prove nothing later, so the test stops here.
    for (const sDEObject* object : onPlane) ASSERT_TRUE(object && de::isDefined(object));
    DEAssignIDToMembers(document);
    // Objects are kept as IDs from here on, because expectAt also runs after reopen(), where each
    // one is looked up in the document again.
    std::vector<int> ids;
    for (const sDEObject* object : onPlane) ids.push_back(DEGetID(object));
    std::vector<int> numberIds;
    for (const sDEObject* number : numbers) numberIds.push_back(DEGetID(number));
    const int corner = DEGetID(c);

    const auto expectAt = [&](double x) {
        SCOPED_TRACE(x);
        // Both triangles have height 4 over the side OA. The left one has base x and area 4 * x /
        // 2 = 2x, the right one has base 4 - x and area 8 - 2x, and a reflection keeps areas. At x
        // = 3 this gives 6, 2 and 6.
        const double areas[] = {2 * x, 8 - 2 * x, 2 * x};
        for (int i = 0; i < 3; ++i) {
            sDEObject* number = DEGetMemberByID(document, numberIds[i]);
            // Starting from NAN makes the comparison fail if the message leaves the value unset,
            // even where an area of 0 is expected.
            double value = NAN;
            EXPECT_EQ(DEProcessMessage(number, get_real_double_value, &value), 1);
            EXPECT_TRUE(de::isDefined(number));
            EXPECT_NEAR(value, areas[i], 1e-12);
        }
        // Only x = 0 flattens the left triangle. At x = 4 the right one is flat, but nothing in
        // this list stands on it.
        for (const int id : ids) EXPECT_EQ(de::isDefined(DEGetMemberByID(document, id)), x > 0) << id;
    };
    // c reaches O three times, coming from 1, 4 and 2, and ends there, so that the document is
    // reopened in the flat state.
    for (const double x : {1., 0., 3., 4., 0., 2., 0.}) {
        move(DEGetMemberByID(document, corner), x, 0, 0);
        expectAt(x);
    }
    reopen();
    computeAll();
    expectAt(0);
    // After loading, the figures must still recover from a state in which their plane was missing.
    move(DEGetMemberByID(document, corner), 1, 0, 0);
    expectAt(1);
}

TEST_F(PolygonsTest, KnowWhatTheyLieOnByConstruction)
{
    is['q'] = polygon("OABC");
    is['t'] = build(triangle_by_three_points3, objects("OAB"));
    is['S'] = build(sector_by_three_points3, objects("AOC"));
    is['h'] = build(half_plane_by_three_points3, objects("OAC"));
    is['l'] = build(half_plane_by_line_and_point3, objects("xC"));
    is['d'] = build(half_plane_by_line_and_point3, objects("xD"));
    is['w'] = build(plane_by_three_points3, {is['O'], is['A'], freePoint(1, 1, 0)}); // z = 0 too, but nobody knows
    is['e'] = build(plane_by_three_points3, objects("OBC")); // through three corners of the square
    // Each middle is built on a segment and not on two points, so the way from it to a plane leads
    // through the segment and its ends.
    const auto middle = [&](const char* ends) {
        return build(point_middle_of_segment3, {build(segment_by_two_points3, objects(ends))});
    };
    struct Case {
        sDEObject* object;
        char support;
        int answer;
    };
    // An answer of 1 means that the support follows from the construction. Starting at another
    // corner or going round backwards gives the same square, while "OBAC" joins the corners in a
    // crossing order. In a sector the two outer points may change places, but not the apex. In a
    // half-plane the two points of the border may change places, but not the third one.
    const Case cases[] = {
        {polygon("BCOA"), 'q', 1},
        {polygon("COAB"), 'q', 1},
        {polygon("CBAO"), 'q', 1},
        {polygon("OBAC"), 'q', 0},
        {polygon("OAB"), 'q', 0},
        {is['q'], 'z', 0}, // B was placed there by hand
        {is['t'], 'q', 0},
        {build(triangle_by_three_points3, {middle("OA"), middle("AC"), middle("CO")}), 'z', 1},
        {build(triangle_by_three_points3, objects("OAC")), 'w', 0},
        {build(triangle_by_three_points3, objects("OAC")), 'x', 0},
        {build(sector_by_three_points3, objects("COA")), 'S', 1},
        {build(sector_by_three_points3, objects("OAC")), 'S', 0},
        {build(half_plane_by_three_points3, objects("AOC")), 'h', 1},
        {build(half_plane_by_three_points3, objects("ACO")), 'h', 0},
        {is['h'], 'l', 1},
        {is['l'], 'h', 1},
        {is['d'], 'h', 0},
        {is['l'], 'z', 1},
        {is['d'], 'z', 0},
        {is['h'], 'z', 1},
    };
    // The number in the message is the index of the case in the array.
    for (const Case& one : cases) EXPECT_EQ(liesOn(one.object, is[one.support]), one.answer) << &one - cases;

    EXPECT_EQ(objectsOn(is['q']), objects("OABC"));
    std::vector<sDEObject*> roots;
    DEObjectStreamToVector stream(roots);
    DEFreeTranslateRoots request{stream};
    // The relation writes through the stream into the vector. Moving the square as a whole means
    // moving its four free corners, in their order.
    EXPECT_EQ(DEProcessMessage(DEGetControllingRelation(is['q']), get_free_translate_roots, &request), 1);
    EXPECT_EQ(roots, objects("OABC"));
}

TEST_F(PolygonsTest, ShowTheirBordersWhileTheyArePicked)
{
    struct Case {
        int classId;
        const char* entries;
        Place on;
    };
    // The places tell the kinds of border apart: (2,0,0) is between O and A, (9,0,0) is beyond A
    // on the ray from the apex O, and (-9,0,0) is behind O, where only a full line reaches. A
    // segment or a vector must therefore be shown extended.
    for (const auto& [classId, entries, on] : std::vector<Case>{
             {triangle_by_three_points3, "OA", {2, 0, 0}},
             {sector_by_three_points3, "AO", {9, 0, 0}},
             {half_plane_by_three_points3, "OA", {-9, 0, 0}},
             {half_plane_by_line_and_point3, "s", {-9, 0, 0}},
             {half_plane_by_line_and_point3, "v", {-9, 0, 0}},
             {half_plane_by_line_and_point3, "Cs", {-9, 0, 0}},
         }) {
        const Answer answer = pick(classId, objects(entries), 0, true);
        // hints[1] is read below, so a wrong number has to end the test here.
        ASSERT_EQ(answer.hints.size(), 2u) << classId;
        compute(answer.hints);
        EXPECT_NEAR(distanceTo(answer.hints[1], on), 0, 1e-12);
    }
    // A line is the whole border already and needs no hint. The sector gets none when the last
    // argument of pick is left out.
    EXPECT_TRUE(pick(half_plane_by_line_and_point3, objects("x"), 0, true).hints.empty());
    EXPECT_TRUE(pick(sector_by_three_points3, objects("AO")).hints.empty());
}

TEST_F(PolygonsTest, DescribeTheirCorners)
{
    // Descriptions refer to corners by ID, so the points need theirs before ref() is used. The
    // square is built later and gets its own separately.
    DEAssignIDToMembers(document);
    DEAssignSpecificID(make(names::string, L"{0} {1} {2}"), DEGetStringIndex(L"tbtp3_description_string", 1));
    DEAssignSpecificID(make(names::string, L"${0} corners"), DEGetStringIndex(L"pbncp3_description_string", 1));
    const auto ref = [&](char letter) { return L'{' + std::to_wstring(DEGetID(is[letter])) + L'}'; };
    sDEObject* square = polygon("OABC");
    DEAssignID(square);
    sDEObject* relation = DEGetControllingRelation(square);
    EXPECT_EQ(facet(relation, L"desc"),
              L"4 corners<zvanchor index=" + std::to_wstring(DEGetID(square)) + L" facet=parents>[...]</zvanchor>");
    EXPECT_EQ(facet(relation, L"parents"),
              L"$" + ref('O') + L"<br>$" + ref('A') + L"<br>$" + ref('B') + L"<br>$" + ref('C') + L"<br>");
    // A polygon with three corners is described by the text of the triangle tool, with all corners
    // named, instead of by their number.
    EXPECT_EQ(facet(DEGetControllingRelation(polygon("OAB")), L"desc"), ref('O') + L' ' + ref('A') + L' ' + ref('B'));
}

} // namespace
