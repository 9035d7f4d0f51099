// Solids on points and polygons, copies and cuts of them: tools build them, and they follow what they stand on.

#include "free_point_fixture.h"

using namespace names;

namespace {

// Letters stand for shared objects, as picks and as things to move. The points a to e are free, p
// is a square of side 2, h is the plane z = 1 and v the plane x = y. Tests build solids on them by
// the tools, move the points and compare volumes that can be worked out by hand. Tools that cut by
// what is visible also need a pointer, which a test must set itself.
class PolyhedraTest : public FreePointTest {
  protected:
    void SetUp() override
    {
        FreePointTest::SetUp();
        is = {
            {'a', freePoint(0, 0, 0)},
            {'b', freePoint(4, 0, 0)},
            {'c', freePoint(0, 4, 0)},
            {'d', freePoint(0, 0, 4)},
            {'e', freePoint(2, 4, 4)},
            {'p', makePolygon({point(0, 0, 0), point(2, 0, 0), point(2, 2, 0), point(0, 2, 0)})},
            {'h', make(plane3, L"(0,0,1,-1)")},
            {'v', make(plane3, L"(1,-1,0,0)")}, // goes through (1,1,1)
        };
        is['u'] = build(vector_by_two_points3, {is['a'], is['d']});
        is['s'] = build(segment_by_two_points3, {is['c'], is['d']});
        // The box reaches from (0,0,0) to (2,4,4), so its volume is 2 * 4 * 4 = 32. The plane h
        // divides it into 8 below and 24 above.
        is['k'] = build(box_by_two_points3, {is['a'], is['e']});
    }
    std::vector<sDEObject*> all(std::string_view letters)
    {
        std::vector<sDEObject*> found;
        for (const char letter : letters) found.push_back(is.at(letter));
        return found;
    }
    // The -1 keeps an object that gives no information about a solid apart from the types that the
    // tests compare with.
    static int typeOf(sDEObject* solid)
    {
        DEPolynet3Info info{};
        return de::getPolynet3Info(solid, &info) ? info.type : -1;
    }
    // By a tool that holds the solid.
    sDEObject* copy(sDEObject* solid, std::vector<sDEObject*> points, unsigned modifiers = 0)
    {
        // The tool is first tried without a solid and must refuse the points. Only then is
        // in_polynet set, and the same points complete the copy.
        sDEObject* tool = create(polynet_copy_by_three_points3);
        EXPECT_EQ(pick(tool, points).result, 0) << "without a solid";
        set(tool, in_polynet, {solid});
        const Answer answer = pick(tool, points, modifiers);
        // The tool is no longer needed once the pick has created its objects. They are computed
        // after it is gone, so they can't depend on it.
        DEDestroyObject(tool);
        EXPECT_EQ(answer.result, 2);
        compute(answer.created);
        return answer.created[1];
    }
    // Puts the middle of the solid into the equation of the plane. The sign tells the side: for z
    // - 1 = 0 a middle at z = 2 gives 1, and one at z = 0 gives -1. The amount is a distance only
    // if the normal has length 1, so callers should compare signs.
    double heightOver(sDEObject* plane, sDEObject* solid)
    {
        double h[4];
        const Place middle = centerOf(solid);
        EXPECT_EQ(de::mk().MKGetPlaneDoubleCoordinates3(de::getMKPlane3(plane), h), 0);
        return h[0] * middle[0] + h[1] * middle[1] + h[2] * middle[2] + h[3];
    }

    std::map<char, sDEObject*> is;
    // Looks straight down from (1,1,50) to (1,1,0), so the visible side of the plane z = 1 is the
    // upper one.
    Pointer down{{1, 1, 50}, {1, 1, 0}};
};

TEST_F(PolyhedraTest, AreBuiltByTheirTools)
{
    // The tools that cut by the visible half-space take their side from this pointer and refuse
    // the pick without one.
    pointer = &down;
    struct Case {
        Sample sample;
        double size;
    };
    // The tetrahedron has 4 * 4 * 4 / 6, the prism 2 * 2 * 4 = 16 and the pyramid a third of that.
    // Most tools appear twice with their picks in another order, which changes the help texts but
    // not the solid. Cutting the box at z = 1 leaves 24 on the side of e and 8 on the side of a.
    // The visible cut leaves 8, so it takes away the part towards the viewer.
    for (const auto& [sample, size] : std::vector<Case>{
             {{box_by_two_points3, "ae", {L"bbtp3_box_by_x_string", L"bbtp3_and_by_x_string"}}, 32},
             {{tetrahedron_by_four_points3,
               "abcd",
               {L"tbfp3_tetrahedron_by_x_string", L"tbfp3_by_x_string", L"tbfp3_by_x_string",
                L"tbfp3_and_by_x_string"}},
              64. / 6},
             {{polynet_product_of_subplane_and_vector3, "pu", {L"pposav_prism_of_x_string", L"pposav_by_x_string"}},
              16},
             {{polynet_product_of_subplane_and_vector3, "up", {L"pposav_prism_by_x_string", L"pposav_of_x_string"}},
              16},
             {{polynet_by_polygon_and_point3,
               "pd",
               {L"pbpap_pyramid_with_base_x_string", L"pbpap_with_vertex_x_string"}},
              16. / 3},
             {{polynet_by_polygon_and_point3,
               "dp",
               {L"pbpap_pyramid_with_vertex_x_string", L"pbpap_with_base_x_string"}},
              16. / 3},
             {{polynet_intersection_with_half_space3,
               "khe",
               {L"piwhs3_cut_x_string", L"piwhs3_cut_by_half_space_defined_by_x_string",
                L"piwhs3_cut_by_half_space_containing_x_string"}},
              24},
             {{polynet_intersection_with_half_space3,
               "ahk",
               {L"piwhs3_cut_by_half_space_containing_x_string", L"piwhs3_cut_by_half_space_defined_by_x_string",
                L"piwhs3_cut_x_string"}},
              8},
             {{polynet_intersection_with_visible_half_space3,
               "kh",
               {L"piwvhs3_cut_x_string", L"piwvhs3_defined_by_x_string"}},
              8},
             {{polynet_intersection_with_visible_half_space3,
               "hk",
               {L"piwvhs3_cut_by_half_space_defined_by_x_string", L"piwvhs3_x_string"}},
              8},
         })
        EXPECT_NEAR(volume(check(sample, is)), size, 1e-9) << sample.entries;
}

TEST_F(PolyhedraTest, HullsEndWithReturnOrARepeatedPick)
{
    // The middle of a and b lies on an edge of the tetrahedron, so picking it first and last must
    // not change the hull.
    is['m'] = build(point_middle_of_two_points3, all("ab"));
    // A size of 0 marks picks that don't end the hull, as "kab" repeats nothing. For "psdp" the
    // base has the corners (0,0), (2,0), (2,2) and (0,4) with area 6, and the height is 4, so the
    // volume is 6 * 4 / 3 = 8. A single solid picked twice is its own hull.
    const std::vector<std::pair<std::string, double>> closed = {{"abcda", 64. / 6}, {"pdp", 16. / 3}, {"psdp", 8},
                                                                {"sbas", 64. / 6},  {"kk", 32},       {"kab", 0},
                                                                {"mabcdm", 64. / 6}};
    for (const auto& [letters, size] : closed) {
        const Answer answer = pick(polynet_convex_by_n_points3, all(letters));
        // The answer is 2 when a repeated pick has ended the hull, and 1 while the tool waits for
        // more.
        EXPECT_EQ(answer.result, size ? 2 : 1) << letters;
        if (!size) {
            EXPECT_EQ(answer.hints.size(), 2u) << "the hull so far";
            continue;
        }
        compute(answer.created);
        EXPECT_NEAR(volume(answer.created[1]), size, 1e-9) << letters;
    }
    EXPECT_EQ(pick(polynet_convex_by_n_points3, all("ab")).hints.size(), 2u) << "a segment";
    EXPECT_EQ(pick(polynet_convex_by_n_points3, all("ah")).result, 0) << "a plane has no corners";
    // With a commit event the picks p and d are enough, without p being repeated.
    eventKind = DECommitEvent;
    EXPECT_NEAR(volume(build(polynet_convex_by_n_points3, all("pd"))), 16. / 3, 1e-9);
}

TEST_F(PolyhedraTest, FollowWhatTheyStandOn)
{
    pointer = &down;
    for (const char unused : {'h', 'v'}) DEDestroyObject(is[unused]); // reading them changes their last digit
    sDEObject* base = build(triangle_by_three_points3, all("abc"));
    sDEObject* tetra = build(tetrahedron_by_four_points3, all("abcd"));
    // The prism stands on a triangle that depends on a, b and c itself, so a change has to pass
    // through two steps before it reaches the cut below.
    sDEObject* prism = build(polynet_product_of_subplane_and_vector3, {base, is['u']});
    build(polynet_by_polygon_and_point3, {base, is['e']});
    // Only the hull needs the commit to end its picks. The event is set back at once, because the
    // tools after it are used with clicks.
    eventKind = DECommitEvent;
    build(polynet_convex_by_n_points3, {tetra, is['e'], is['s']});
    eventKind = DEClickEvent;
    // This plane hangs on a and e, unlike h, so the cuts change both with their solid and with
    // their plane.
    sDEObject* plane = build(plane_perpendicular_bisector_of_two_points3, all("ae"));
    build(polynet_intersection_with_half_space3, {prism, plane, is['a']});
    build(polynet_intersection_with_visible_half_space3, {is['k'], plane});
    copy(tetra, all("bce"), DE_MODIFIER_SHIFT);
    expectToFollow(all("abcde"));
}

// Whatever the plane, the two parts make up the solid.
TEST_F(PolyhedraTest, PlanesCutSolidsInTwo)
{
    pointer = &down;
    const std::vector<sDEObject*> ends = {freePoint(1, 1, 1), freePoint(1, 1, 3)};
    // The plane passes through the first point and is perpendicular to the line through both, so
    // moving these two points can give it any place and direction.
    sDEObject* plane = build(plane_perpendicular_to_line_by_point3, {build(line_by_two_points3, ends), ends[0]});
    sDEObject* solid = build(tetrahedron_by_four_points3, all("abcd"));
    // Alt keeps the part that is cut away otherwise. The next two checks make sure that the parts
    // count as different, and that building the first one again gives an equal.
    sDEObject* parts[] = {build(polynet_intersection_with_visible_half_space3, {solid, plane}),
                          build(polynet_intersection_with_visible_half_space3, {solid, plane}, DE_MODIFIER_ALT)};
    EXPECT_EQ(de::areOutputsEqual(parts[0], parts[1]), 0);
    EXPECT_EQ(de::areOutputsEqual(parts[0], build(polynet_intersection_with_visible_half_space3, {solid, plane})), 1);
    // The fixed seed gives the same numbers on each run, so a failure can be repeated. The
    // coordinates go from 0 to 999 / 400 = 2.4975.
    std::mt19937 random(3);
    const auto coordinate = [&] { return static_cast<double>(random() % 1000) / 400; };
    int cuts = 0;
    for (int i = 0; i < 200; ++i) {
        // Every other plane leads through the marker's first place.
        if (i % 2)
            move(ends[0], 1, 1, 1);
        else
            move(ends[0], coordinate(), coordinate(), coordinate());
        move(ends[1], coordinate(), coordinate(), coordinate());
        double sum = 0;
        for (sDEObject* part : parts)
            if (de::isDefined(part)) sum += volume(part);
        EXPECT_NEAR(sum, 64. / 6, 1e-6);
        cuts += de::isDefined(parts[0]) && de::isDefined(parts[1]);
    }
    // The sum would also be right if no plane ever met the solid, so at least 51 of the 200 must
    // leave both parts defined.
    EXPECT_GT(cuts, 50);
}

TEST_F(PolyhedraTest, CutsNeedASideThatIsLeft)
{
    // The point has z = 1 and lies in h itself, so it can't say which part should stay.
    EXPECT_EQ(pick(polynet_intersection_with_half_space3, {is['h'], freePoint(5, 5, 1)}).result, 0) << "on the plane";
    EXPECT_EQ(pick(polynet_intersection_with_visible_half_space3, all("kh")).result, 0) << "nobody looks";
    sDEObject* side = freePoint(0, 0, 9);
    sDEObject* part = build(polynet_intersection_with_half_space3, {is['k'], is['h'], side});
    // Height 1 puts the point on the plane, where the part keeps the side it had before: 24 after
    // coming from 9, and 8 after coming from -9. The order of these entries is therefore part of
    // the test.
    for (const auto& [height, size] : std::vector<std::pair<double, double>>{{9, 24}, {1, 24}, {-9, 8}, {1, 8}}) {
        move(side, 0, 0, height);
        EXPECT_EQ(de::isDefined(part), !std::isnan(size)) << height;
        if (de::isDefined(part)) {
            EXPECT_NEAR(volume(part), size, 1e-9);
        }
    }
    // The upper side is chosen again, as the loop has left the lower one, and the box is then
    // shrunk below the plane.
    move(side, 0, 0, 9);
    move(is['e'], 2, 3, 0.5);
    EXPECT_EQ(volume(part), 0) << "the box is all below";
    move(is['e'], 2, 3, -5);
    EXPECT_EQ(volume(part), 0);
    // The box is now 2 * 3 * 2, and the half of it above z = 1 has volume 6. The cut has recovered
    // from having nothing left.
    move(is['e'], 2, 3, 2);
    EXPECT_NEAR(volume(part), 6, 1e-9);
}

// A plane that goes through the point tells no side: the document must say which part stays.
TEST_F(PolyhedraTest, CutsKeepTheirSideInTheDocument)
{
    const std::vector<sDEObject*> ends = {freePoint(0, 0, 1), freePoint(0, 0, 2)};
    sDEObject* plane = build(plane_perpendicular_to_line_by_point3, {build(line_by_two_points3, ends), ends[0]});
    sDEObject* part = build(polynet_intersection_with_half_space3, {is['k'], plane, is['a']});
    DEAssignIDToMembers(document);
    // The document is replaced further down, so the part has to be found by its ID each time.
    const int id = DEGetID(part);
    // Checks the volume together with whether the XML holds the orientation -1. It should be there
    // only while the point a lies on the plane and can't tell the side.
    const auto expectVolume = [&](double size, bool isStored) {
        EXPECT_EQ(xml(document).find(L"<orientation>-1<") != std::wstring::npos, isStored);
        EXPECT_NEAR(volume(DEGetMemberByID(document, id)), size, 1e-9);
    };
    expectVolume(8, false);
    sDETreeRep* before = DESerializeObjectForUndo(document);
    move(ends[0], 0, 0, 0);
    // The plane is now z = y and contains a. It halves the box with its 4 by 4 side, which gives
    // 32 / 2 = 16.
    move(ends[1], 0, -1, 1);
    expectVolume(16, true);
    sDETreeRep *after = DESerializeObjectForUndo(document), *redo = nullptr, *undo = nullptr;
    // The two snapshots yield one tree for each direction. Undo must bring back 8 and remove the
    // stored side, and redo must bring back both 16 and the side.
    DEBuildDeltaTrees(before, after, &redo, &undo);
    for (const auto& [step, size] : {std::pair(undo, 8.), {redo, 16.}}) {
        DEParseObjectForUndo(step, document, nullptr);
        DEProcessTasks(0);
        expectVolume(size, step == redo);
    }
    // The copy is made from the old document before exchange puts it in its place. The old one is
    // what exchange returns, and it is destroyed last.
    DEDestroyObject(std::exchange(document, copyOfDocument()));
    computeAll();
    reopen();
    computeAll();
    expectVolume(16, true);
    // The snapshots and both delta trees belong to the test and are released here, after their
    // last use.
    for (sDETreeRep* tree : {before, after, redo, undo}) DEDestroyTreeRep(tree);
}

// Copies are similar: volumes grow with the third power of the edges, also of very large and very small ones.
TEST_F(PolyhedraTest, CopiesAreSimilar)
{
    sDEObject* tetra = build(tetrahedron_by_four_points3, all("abcd"));
    const std::vector<sDEObject*> points = {freePoint(0, 0, 0), freePoint(1, 0, 0), freePoint(0, 1, 0)};
    sDEObject* plane = build(plane_by_three_points3, points);
    for (sDEObject* solid : {tetra, is['k']}) {
        // Shift puts the copy on the other side of the three points.
        sDEObject *plain = copy(solid, points), *mirrored = copy(solid, points, DE_MODIFIER_SHIFT);
        EXPECT_EQ(typeOf(plain), DEConvexPolynet);
        double unit = 0;
        // Both moved points are multiples of size and the first stays at the origin, so the three
        // keep their shape. Size 300 multiplies the volume by 27000000 and 0.01 by a millionth,
        // which is why it is divided by the third power before comparing.
        for (const double size : {1., 0.01, 300., 7.}) {
            move(points[1], size, size / 2, 0);
            move(points[2], 0, 2 * size, size);
            ASSERT_TRUE(de::isDefined(plain) && de::isDefined(mirrored));
            const double scaled = volume(plain) / (size * size * size);
            // 0 means not set yet: the first size is 1, and its volume is the measure for the
            // others.
            if (!unit) unit = scaled;
            EXPECT_NEAR(scaled / unit, 1, 1e-9);
            EXPECT_NEAR(volume(mirrored) / volume(plain), 1, 1e-9);
            // One stands on each side of the points.
            EXPECT_LT(heightOver(plane, plain) * heightOver(plane, mirrored), 0);
        }
        // Exchanging two points turns their sense of rotation round, and Shift turns it round
        // again, so together they give the plain copy. Either of them alone gives the one on the
        // other side.
        const std::vector<sDEObject*> exchanged = {points[1], points[0], points[2]};
        EXPECT_EQ(liesOn(copy(solid, exchanged, DE_MODIFIER_SHIFT), plain), 1);
        EXPECT_EQ(liesOn(copy(solid, exchanged), plain), 0);
        EXPECT_EQ(liesOn(copy(solid == tetra ? is['k'] : tetra, points), plain), 0) << "another solid";
        // With the first two points in one place there is no edge to copy onto, so the copy is
        // undefined until they part again.
        move(points[1], 0, 0, 0);
        EXPECT_FALSE(de::isDefined(plain));
        move(points[1], 1, 0, 0);
        EXPECT_TRUE(de::isDefined(plain));
    }
}

// A mirrored solid is cut like any other, and a solid with hollows not at all.
TEST_F(PolyhedraTest, CopiesCanBeCut)
{
    pointer = &down;
    const std::vector<sDEObject*> points = {freePoint(0, 0, 0), freePoint(0, 5, 2), freePoint(4, 0, 1)};
    sDEObject* solid = copy(is['k'], points, DE_MODIFIER_SHIFT);
    sDEObject* image = build(object_image_by_plane_reflection3, {solid, is['v']});
    sDEObject* wall = build(plane_perpendicular_bisector_of_two_points3, {points[1], points[2]});
    // The mirrored copy, its reflection in v and the plain box are all cut by one plane, and with
    // Alt and without it the two parts must add up to the whole.
    for (sDEObject* whole : {solid, image, is['k']}) {
        double sum = 0;
        for (const unsigned key : {0u, static_cast<unsigned>(DE_MODIFIER_ALT)}) {
            sDEObject* part = build(polynet_intersection_with_visible_half_space3, {whole, wall}, key);
            // A part that is undefined counts as nothing, so the sum is also right where the wall
            // misses a solid.
            sum += de::isDefined(part) ? volume(part) : 0;
        }
        EXPECT_NEAR(sum / volume(whole), 1, 1e-9);
    }

    // The corner (0,1) lies below the line from (4,4) to (-4,4) and points inwards, which makes
    // the prism on this polygon concave.
    sDEObject* arrow = makePolygon({point(0, 0, 0), point(4, 4, 0), point(0, 1, 0), point(-4, 4, 0)});
    sDEObject* hollow = build(polynet_product_of_subplane_and_vector3, {arrow, is['u']});
    EXPECT_EQ(typeOf(hollow), DEConcavePolynet);
    EXPECT_EQ(typeOf(copy(hollow, points)), DEConcavePolynet);
    // The concave type survives the copying, and the cutting tool refuses the copy for it.
    EXPECT_EQ(pick(polynet_intersection_with_visible_half_space3, {copy(hollow, points), wall}).result, 0);
}

TEST_F(PolyhedraTest, StarsOfSeveralPolygonsAreNoBase)
{
    // A star whose two numbers share a divisor falls apart into several polygons: {6/2} is two
    // triangles and {8/2} two squares. {5/2} and {8/3} are drawn in one go and can be a base.
    for (const auto& [symbol, isBase] : std::vector<std::pair<const wchar_t*, bool>>{
             {L"{6}", true}, {L"{5/2}", true}, {L"{6/2}", false}, {L"{8/3}", true}, {L"{8/2}", false}}) {
        sDEObject* tool = create(regular_polygon_by_axis_and_point3);
        // The qualifier is needed, since the loop has a variable called symbol that hides the
        // attribute.
        EXPECT_EQ(parse(tool, names::symbol, symbol), 1);
        const Answer answer = pick(tool, {build(line_by_two_points3, all("ad")), is['b']});
        ASSERT_EQ(answer.result, 2);
        compute(answer.created);
        sDEObject* base = answer.created[1];
        ASSERT_TRUE(de::isDefined(base)) << symbol;
        // The star itself is defined in all five cases. With an unsuitable one the tools still
        // build their solid, but it stays undefined.
        EXPECT_EQ(de::isDefined(build(polynet_by_polygon_and_point3, {base, is['d']})), isBase) << symbol;
        EXPECT_EQ(de::isDefined(build(polynet_product_of_subplane_and_vector3, {base, is['u']})), isBase) << symbol;
    }
}

// ---------------------------------------------------------------------------------------------- boxes

// Any corner can be dragged on its level and, with Shift, up and down, also past the others.
TEST_F(PolyhedraTest, BoxesFollowTheirCorners)
{
    const Free a = makeFreeInSpace(0, 0, 0), b = makeFreeInSpace(4, 6, 2);
    sDEObject* box = build(box_by_two_points3, {a, b});
    // A drag takes hold of the box through its controlling relation, and what really moves are the
    // free points a and b.
    const Free grip{DEGetControllingRelation(box), box};
    const Place ends[2] = {{0, 0, 0}, {4, 6, 2}};
    for (int corner = 0; corner < 8; ++corner) {
        SCOPED_TRACE(corner);
        // The bits of the number choose between a and b for each coordinate. Corner 5 is 101 in
        // binary, so x and z come from b and y from a: (4, 0, 2).
        const int x = corner & 1, y = corner >> 1 & 1, z = corner >> 2;
        const Place from{ends[x][0], ends[y][1], ends[z][2]};
        // From outside, so that the corner is in front.
        const Place eye{20. * x - 8, 20. * y - 7, 20. * z - 9};
        Drag drag(*this, grip, {eye, from});
        ASSERT_EQ(drag.started, 1);
        // The second and third places lie beyond the opposite corner for some of the eight, for
        // instance x = 9 for a corner that began at x = 0. The level stays the same for all three.
        for (const Place& to :
             {Place{from[0] + 1, from[1] - 2, from[2]}, Place{9, 9, from[2]}, Place{-3, 1, from[2]}}) {
            EXPECT_EQ(drag.to({{5, 5, 40}, to}), 1);
            // The dragged corner can take its x from one point and its y from the other, so each
            // coordinate is looked up at the point it belongs to. The opposite coordinates must
            // stay as they were.
            EXPECT_NEAR(at(x ? b : a)[0], to[0], 1e-9);
            EXPECT_NEAR(at(y ? b : a)[1], to[1], 1e-9);
            EXPECT_NEAR(at(x ? a : b)[0], ends[1 - x][0], 1e-9);
            EXPECT_NEAR(at(y ? a : b)[1], ends[1 - y][1], 1e-9);
            EXPECT_EQ(at(a)[2], 0);
        }
        // With Shift only the height follows. The target has the x and y where the last step
        // ended, and z goes to 7.
        EXPECT_EQ(drag.to({{-30, -2, 5}, {-3, 1, 7}}, DE_MODIFIER_SHIFT), 1);
        EXPECT_EQ(drag.hints.size(), 1u);
        EXPECT_NEAR(at(z ? b : a)[2], 7, 1e-9);
        EXPECT_NEAR(at(z ? a : b)[2], ends[1 - z][2], 1e-9);
        // Both points go back to their first places, as the next corner is worked out from ends.
        type(a, 0, 0, 0);
        type(b, 4, 6, 2);
    }
    EXPECT_EQ(Drag(*this, grip, {{2, 3, 20}, {2, 3, 0}}).started, 0) << "in the middle";

    // The view runs along x at the level of the corner and never meets that level elsewhere. Only
    // y can follow the pointer then, so x stays 4 and z stays 2 although the target has z = 3.
    Drag sideways(*this, grip, {{30, 6, 2}, {4, 6, 2}}); // seen from the side
    EXPECT_EQ(sideways.to({{30, 5, 3}, {4, 5, 3}}), 1);
    EXPECT_NEAR(at(b)[0], 4, 1e-9);
    EXPECT_NEAR(at(b)[1], 5, 1e-9);
    EXPECT_NEAR(at(b)[2], 2, 1e-9);
}

TEST_F(PolyhedraTest, BoxesMoveOnlyWhatIsFree)
{
    const Free a = makeFreeInSpace(0, 0, 0), b = makeFreeInSpace(4, 6, 2);
    // This point is a corner of the box and depends on a and b. It can't be dragged itself, and a
    // can't be dragged without shifting it.
    sDEObject* middle = build(point_middle_of_two_points3, {a, b}); // (2, 3, 1)
    sDEObject* box = build(box_by_two_points3, {a, middle});
    const Free grip{DEGetControllingRelation(box), box};
    EXPECT_EQ(Drag(*this, grip, {{-5, -5, -9}, {0, 0, 0}}).started, 0) << "the middle would move too";
    EXPECT_EQ(Drag(*this, grip, {{9, 9, 20}, {2, 3, 1}}).started, 0) << "nothing is free there";

    sDEObject* other = build(box_by_two_points3, {middle, freePoint(9, 9, 9)});
    EXPECT_EQ(Drag(*this, {DEGetControllingRelation(other), other}, {{20, 20, 20}, {9, 9, 9}}).started, 0);
}

// A vertical line meets a sphere twice: the corner stays on its half.
TEST_F(PolyhedraTest, BoxesKeepCornersOnSpheres)
{
    sDEObject* sphere = makeSphere(point(0, 0, 0), point(0, 0, 5));
    // One corner is bound to the sphere of radius 5 and the other is free in space, so the box has
    // to treat its two ends differently.
    const Free bound = makeFree(free_point_on_quadric3, in_quadric, sphere), free = makeFreeInSpace(9, 9, 0);
    sDEObject* box = build(box_by_two_points3, {bound, free});
    const Free grip{DEGetControllingRelation(box), box};
    for (const double half : {1, -1}) {
        // The click comes from above or from below and sets the point at x = 3 on that half, where
        // z is 4 or -4, since 9 + 16 = 25.
        ASSERT_EQ(click(bound, {{3, 0, 40 * half}, {3, 0, 0}}), 1);
        DEProcessMessage(grip.relation, operate, nullptr);
        EXPECT_AT(at(bound), 3, 0, 4 * half);
        {
            // The inner block ends this drag before the next one starts on the same box.
            Drag drag(*this, grip, {{-20, -20, 40 * half}, {3, 0, 4 * half}});
            ASSERT_EQ(drag.started, 1);
            // (0, 4.9) is close to the equator, where z is only about 0.995 and the other half is
            // near. The corner must still be on its own half afterwards, when it goes back to (0,
            // 3).
            for (const Place& to : {Place{1, 0, 0}, Place{0, -3, 0}, Place{0, 4.9, 0}, Place{0, 3, 0}}) {
                const double height = at(bound)[2];
                // The pointer comes from above for both halves, so the half can't be taken from
                // the direction of the view.
                EXPECT_EQ(drag.to({{to[0], to[1], 40}, {to[0], to[1], height}}), 1);
                EXPECT_AT(at(bound), to[0], to[1], half * std::sqrt(25 - to[0] * to[0] - to[1] * to[1]));
            }
        }
        const Place before = at(bound);
        Drag drag(*this, grip, {{40, 40, -half}, {9, 9, 0}});
        EXPECT_EQ(drag.to({{8, 8, 40}, {8, 8, 0}}), 1);
        // The bound corner is compared exactly, not nearly: dragging the free end must not touch
        // it at all.
        EXPECT_EQ(at(bound), before) << "which isn't concerned";
        type(free, 9, 9, 0);
    }
}

TEST_F(PolyhedraTest, OnlyThePyramidOnTheSameBaseAndApexIsADouble)
{
    sDEObject* base = build(triangle_by_three_points3, all("abc"));
    sDEObject* pyramid = build(polynet_by_polygon_and_point3, {base, is['d']});
    // The order of the picks makes no difference to what the pyramid stands on, while another apex
    // does.
    EXPECT_EQ(liesOn(build(polynet_by_polygon_and_point3, {is['d'], base}), pyramid), 1);
    EXPECT_EQ(liesOn(build(polynet_by_polygon_and_point3, {base, is['e']}), pyramid), 0);

    // On a face of a box, up to the corner of the box that lies off it.
    sDEObject* face = nullptr;
    // The pick can give several objects, and null among them, so the list is searched for a plane
    // figure. The last one found is kept.
    for (sDEObject* object : pickPlace(DEPickFace, {is['k']}, 0.5, 1).implicit)
        if (object && DEIsA(object, subplane3) > 0) face = object;
    sDEObject* third = build(polynet_by_polygon_and_point3, {face, is['a']});
    // A pyramid from a face of a box to a corner on the opposite face has the same base and height
    // as the box, and so a third of its volume.
    EXPECT_NEAR(3 * volume(third), volume(is['k']), 1e-9);
    EXPECT_EQ(liesOn(third, is['k']), 0);
}

} // namespace
