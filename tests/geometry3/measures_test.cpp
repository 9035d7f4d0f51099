// Lengths, areas, volumes, distances and angles, held against what geometry says.

#include "construction_fixture.h"
#include "zyvde-vectors.h"

#include <numbers>

using namespace names;

namespace {

constexpr double pi = std::numbers::pi;

// Each test builds a geometric object from free points, lets measured() make a relation and its
// output number, and holds the number against a value worked out by hand. Most tests then move the
// points and read the same number again, so that they check the updating as well as the first
// result.
class MeasuresTest : public ConstructionTest {
  protected:
    using Inputs = std::vector<std::pair<int, std::vector<sDEObject*>>>;

    // A measure as a document holds it; its number.
    sDEObject* measured(int relationClass, const Inputs& inputs, int markAttribute = 0, sDEObject* mark = nullptr)
    {
        // Kept in the member so that a test can ask the relation itself for facets, XML or
        // equality once the number has been returned.
        relation = create(relationClass);
        sDEObject* number = create(real);
        // Checks in here have to be of the EXPECT kind: the ASSERT macros leave with a plain
        // return, which a function that returns a value doesn't allow.
        for (const auto& [attribute, elements] : inputs) EXPECT_EQ(set(relation, attribute, elements), 1);
        EXPECT_EQ(set(relation, out_real, {number}), 1);
        if (mark) {
            EXPECT_EQ(set(relation, markAttribute, {mark}), 1);
        }
        // The mark isn't passed along here. It is attached to the relation before this call, so
        // that the first computation can already fill it.
        compute({relation, number});
        return number;
    }

    // The starting values make an unanswered message show up: EXPECT_NEAR fails on NAN whatever is
    // expected, and no units in these tests have a length of -1.
    struct Result {
        double value = NAN;
        int state = -1;
        MKUnits units{-1, -1, -1};
        bool isDefined = false;
    };
    // Reads value, state, units and the defined flag separately, because they can disagree: an
    // infinite length counts as defined, and an undefined one still has its units.
    static Result read(sDEObject* number)
    {
        Result result;
        DEProcessMessage(number, get_real_double_value, &result.value);
        DEProcessMessage(number, get_real_state_value, &result.state);
        DEProcessMessage(number, get_real_units_value, &result.units);
        result.isDefined = de::isDefined(number);
        return result;
    }
    // Compares the units field by field, so a right number in the wrong dimension fails too. The
    // default tolerance leaves room for rounding only.
    static void expect(sDEObject* number, double value, const MKUnits& units, double tolerance = 1e-9)
    {
        const Result result = read(number);
        EXPECT_TRUE(result.isDefined);
        EXPECT_EQ(result.state, DERealFinite);
        EXPECT_NEAR(result.value, value, tolerance);
        EXPECT_EQ(result.units.angle, units.angle);
        EXPECT_EQ(result.units.length, units.length);
        EXPECT_EQ(result.units.time, units.time);
    }
    // Asks both the flag of the object and the state of its number, which must agree here. Value
    // and units are left unchecked, since the units outlast the value.
    static void expectUndefined(sDEObject* number)
    {
        EXPECT_FALSE(de::isDefined(number));
        EXPECT_EQ(read(number).state, DERealUndefined);
    }

    // The relation of the latest measured() call. The next call replaces it, so a test that needs
    // an earlier one has to copy the pointer first, or get it back from the number with
    // DEGetControllingRelation.
    sDEObject* relation = nullptr;
};

// The fields are angle, length and time. The length field counts the dimension: 1 for a distance,
// 2 for an area, 3 for a volume. A dot product is expected without units.
constexpr MKUnits plain{0, 0, 0}, centimetres{0, 1, 0}, squares{0, 2, 0}, cubes{0, 3, 0}, degrees{MK_DEGREES, 0, 0};

TEST_F(MeasuresTest, AskTheObject)
{
    // With the origin, a and b make a right triangle with sides 3, 4 and 5, and c adds a height of
    // 5 at the right angle, so that nearly every expected value is short.
    sDEObject *o = freePoint(0, 0, 0), *a = freePoint(3, 0, 0), *b = freePoint(0, 4, 0), *c = freePoint(0, 0, 5);
    sDEObject* segment = build(segment_by_two_points3, {a, b});
    sDEObject* vector = build(vector_by_two_points3, {o, b});
    // The circle about a right triangle has the longest side as its diameter. The radius is 2.5,
    // which gives a circumference of 5 pi and an area of 6.25 pi.
    sDEObject* circle = build(circle_by_three_points3, {o, a, b}); // about the middle of ab
    // With radius 3, surface and volume have the same number, 4 * 9 pi = 36 pi and 4/3 * 27 pi =
    // 36 pi. The units tell the two cases apart.
    sDEObject* sphere = build(sphere_by_center_and_point3, {o, a});
    // Three faces are right triangles of 3 * 4 / 2 = 6, 3 * 5 / 2 = 7.5 and 4 * 5 / 2 = 10. The
    // slanted one is half the length of the cross product (20, 15, 12), so sqrt(769) / 2. The
    // volume is 3 * 4 * 5 / 6 = 10.
    sDEObject* tetrahedron = build(tetrahedron_by_four_points3, {o, a, b, c});
    sDEObject* triangle = makePolygon({point(0, 0, 0), point(3, 0, 0), point(0, 4, 0)});

    // The type depends on the measure alone, while the word also depends on the object: one and
    // the same length measure is a length, a perimeter or a circumference.
    struct Case {
        int measure;
        sDEObject* object;
        double value;
        MKUnits units;
        const wchar_t *type, *word;
    };
    const Case cases[] = {
        {length_of_object3, segment, 5, centimetres, L"length3", L"length"},
        {length_of_object3, vector, 4, centimetres, L"length3", L"length"},
        {length_of_object3, triangle, 12, centimetres, L"length3", L"perimeter"},
        {length_of_object3, circle, 5 * pi, centimetres, L"length3", L"circumference"},
        {area_of_object3, triangle, 6, squares, L"area3", L"area"},
        {area_of_object3, circle, 6.25 * pi, squares, L"area3", L"enclosed_area"},
        {area_of_object3, sphere, 36 * pi, squares, L"area3", L"surface_area"},
        {area_of_object3, tetrahedron, 6 + 7.5 + 10 + std::sqrt(769) / 2, squares, L"area3", L"surface_area"},
        {volume_of_object3, sphere, 36 * pi, cubes, L"volume3", L"volume"},
        {volume_of_object3, tetrahedron, 10, cubes, L"volume3", L"volume"},
    };
    // The description facet refers to the measured object by its ID, so the IDs have to exist
    // before the loop compares that text.
    DEAssignIDToMembers(document);
    for (const Case& test : cases) {
        SCOPED_TRACE(testing::Message() << test.measure << " of " << DEGetClass(test.object));
        // This call also sets the relation that the facet checks below look at.
        expect(measured(test.measure, {{in_object, {test.object}}}), test.value, test.units);
        EXPECT_EQ(facet(relation, L"type"), test.type);
        EXPECT_EQ(facet(relation, L"desc"), L"(${" + std::to_wstring(DEGetID(test.object)) + L"})");

        // The help names the measure as the object does.
        const wchar_t* initials = test.measure == length_of_object3 ? L"loo3_"
                                  : test.measure == area_of_object3 ? L"aoo3_"
                                                                    : L"voo3_";
        // For the triangle and length_of_object3 this gives loo3_perimeter_of_x_string.
        const std::wstring key = initials + std::wstring(test.word) + L"_of_x_string";
        DEGetStringIndex(key.c_str(), 1);
        EXPECT_EQ(pick(test.measure, {test.object}).help, key);
    }
    // A point has neither length nor area nor volume, so each of the three tools must turn it
    // down.
    for (const int measure : {length_of_object3, area_of_object3, volume_of_object3})
        EXPECT_EQ(pick(measure, {a}).result, 0) << "of a point";
}

// Whoever clicks a hull that lies in a plane means the face there, and not both of its sides.
TEST_F(MeasuresTest, TheAreaOfAFlatHullIsThatOfItsFace)
{
    sDEObject *o = freePoint(0, 0, 0), *a = freePoint(3, 0, 0), *b = freePoint(0, 4, 0), *c = freePoint(1, 1, 0);
    // The hull is the triangle o, a, b: c lies inside it, as 1/3 + 1/4 is less than 1, and o is
    // given twice. Neither may change the area of 3 * 4 / 2 = 6.
    sDEObject* hull = build(polynet_convex_by_n_points3, {o, a, b, c, o});
    DEPickVector ray{};
    // The fixture gets the address of this local variable, so ray has to live as long as picks are
    // made.
    pointer = &ray;
    openView();
    // The flat hull as a whole is refused, while its face, picked below, measures 6. Both sides
    // together would give 12.
    EXPECT_EQ(pick(area_of_object3, {hull}).result, 0);
    expect(measured(area_of_object3, {{in_object, {pickElement(DEPickFace, hull, 1, 1)}}}), 6, squares);
    // Lifting c out of the plane turns the hull into a solid body, and now the whole hull
    // completes the pick.
    move(c, 1, 1, 2);
    EXPECT_EQ(pick(area_of_object3, {hull}).result, 2);
}

TEST_F(MeasuresTest, FollowThroughInfiniteAndUndefinedValues)
{
    sDEObject *a = freePoint(3, 0, 0), *b = freePoint(-3, 0, 0), *c = freePoint(0, 3, 0);
    // The three points lie at distance 3 from the origin, hence 6 pi.
    sDEObject* length = measured(length_of_object3, {{in_object, {build(circle_by_three_points3, {a, b, c})}}});
    expect(length, 6 * pi, centimetres);
    // Three different points in one line give a circle of infinite radius. Its length is infinite
    // but still counts as defined, unlike the next case, in which c falls on a and two points are
    // left.
    move(c, 0, 0, 0); // the circle is a line now
    EXPECT_TRUE(de::isDefined(length));
    EXPECT_EQ(read(length).state, DERealInfinite);
    EXPECT_EQ(read(length).units.length, 1);
    move(c, 3, 0, 0); // there is no circle
    expectUndefined(length);
    EXPECT_EQ(read(length).units.length, 1);
    // Back on the circle of radius 3, from the other side: the measure must recover from the
    // undefined state by itself.
    move(c, 0, -3, 0);
    expect(length, 6 * pi, centimetres);

    // The middle of a and b is the origin, so the segment to c at (0, -3, 0) has length 3. When c
    // moves to the origin as well, the length is 0, which is a defined value.
    sDEObject* end = build(point_middle_of_two_points3, {a, b});
    sDEObject* radius = measured(length_of_object3, {{in_object, {build(segment_by_two_points3, {end, c})}}});
    expect(radius, 3, centimetres);
    move(c, 0, 0, 0);
    expect(radius, 0, centimetres);
    // Takes the value from the end point without touching what it is built from. The notification
    // and the pending tasks then have to carry this on through the segment to the length.
    de::setDefined(end, false);
    DENotifyObservers(end, DEValueChanged);
    DEProcessTasks(0);
    expectUndefined(radius);
    // Moving a computes the middle again, at (1, 0, 0), which makes the end defined once more.
    // With c at the origin the length is 1.
    move(a, 5, 0, 0);
    expect(radius, 1, centimetres);
}

// Polyhedra can be measured either way, polygons only in the ordinary one.
TEST_F(MeasuresTest, KeepTheMethodOfTheirDocument)
{
    sDEObject* corners[] = {freePoint(0, 0, 0), freePoint(3, 0, 0), freePoint(0, 4, 0), freePoint(0, 0, 5)};
    sDEObject* solid = build(tetrahedron_by_four_points3, {std::begin(corners), std::end(corners)});
    sDEObject* polygon = makePolygon({point(0, 0, 0), point(2, 0, 0), point(0, 2, 0)});
    sDEObject* area = measured(area_of_object3, {{in_object, {polygon}}});
    // Declarators are worked off from left to right, so areaRelation takes the relation of the
    // area before the second measured() replaces it.
    sDEObject *areaRelation = relation, *volume = measured(volume_of_object3, {{in_object, {solid}}});
    expect(area, 2, squares);
    expect(volume, 10, cubes);
    // The method is looked up in the XML of the relation, which is also the place from which a
    // document would restore it.
    const auto says = [](sDEObject* object, const wchar_t* method) {
        return xml(object).find(method) != std::wstring::npos;
    };
    for (sDEObject* measure : {areaRelation, relation}) {
        EXPECT_TRUE(says(measure, L"geometric"));
        // A leading blank is accepted. The unknown word after it is answered with 1 too but
        // changes nothing, as the later check for "algebraic" shows.
        EXPECT_EQ(parse(measure, computation_method, L" algebraic"), 1);
        EXPECT_EQ(parse(measure, computation_method, L"guessed"), 1);
        // Reading a method leaves the relation undefined, so it has to operate again before its
        // number can be relied on.
        EXPECT_FALSE(de::isDefined(measure));
        EXPECT_TRUE(says(measure, L"algebraic"));
        DEProcessMessage(measure, operate, nullptr);
    }
    // With the algebraic method the polygon has no area, while the tetrahedron keeps its volume of
    // 10.
    expectUndefined(area);
    expect(volume, 10, cubes);
    // A relation that is copied takes the method along. The copy has no inputs here and is never
    // computed.
    sDEObject* copy = create(area_of_object3);
    DEProcessMessage(copy, copy_value, areaRelation);
    EXPECT_TRUE(says(copy, L"algebraic"));
}

TEST_F(MeasuresTest, AnglesOfATriangleMakeAHalfTurn)
{
    sDEObject* corners[] = {freePoint(0, 0, 0), freePoint(1, 0, 0), freePoint(0, 1, 0)};
    sDEObject* angles[3];
    // The middle one of the three points is the vertex, so angles[i] is the angle at corners[i],
    // with the other two corners as its sides.
    for (int i = 0; i < 3; ++i)
        angles[i] =
            measured(angle_by_three_points3, {{in_points, {corners[(i + 1) % 3], corners[i], corners[(i + 2) % 3]}}});
    // The fixed seed makes repeated runs use the same triangles, so a failure can be reproduced.
    std::mt19937 random(3);
    std::uniform_real_distribution<double> coordinate(-9, 9);
    for (int step = 0; step < 100; ++step) {
        // One corner moves at a time, in turn, and all three angles must have followed before the
        // sum is taken. Corners that are far apart or nearly in line must not spoil it.
        move(corners[step % 3], coordinate(random), coordinate(random), coordinate(random));
        EXPECT_NEAR(read(angles[0]).value + read(angles[1]).value + read(angles[2]).value, 180, 1e-9);
    }
    // Once the first two corners coincide, the angles at both have a side without direction. The
    // angle at the third corner still has two proper sides and isn't asked.
    move(corners[0], 1, 1, 1);
    move(corners[1], 1, 1, 1);
    for (const int i : {0, 1}) expectUndefined(angles[i]);
    move(corners[1], 2, 1, 1);
    move(corners[2], 1, 5, 1);
    // From (1, 1, 1) the sides now run along x and y, so the angle is defined again and a right
    // one.
    expect(angles[0], 90, degrees);
}

TEST_F(MeasuresTest, OfLinesPlanesAndArcs)
{
    sDEObject *o = freePoint(0, 0, 0), *a = freePoint(1, 0, 0), *b = freePoint(0, 1, 0), *c = freePoint(1, 0, 1);
    sDEObject* plane = build(plane_by_three_points3, {o, a, b});
    sDEObject* line = build(line_by_two_points3, {o, c});
    // The plane is z = 0 and the line starts in it at o. The direction (1, 0, 1) rises by 45
    // degrees. Pointing down to (0, 0, -2) still gives 90 and not -90, and (2, 2, 0) lies in the
    // plane.
    sDEObject* slope = measured(angle_by_line_and_plane3, {{in_line, {line}}, {in_plane, {plane}}});
    expect(slope, 45, degrees);
    move(c, 0, 0, -2);
    expect(slope, 90, degrees);
    move(c, 2, 2, 0);
    expect(slope, 0, degrees);

    // The arc runs through its second point, so it can be more than a half turn: once a is at (0,
    // -1, 0), it goes from there past (1, 0, 0) and (0, 1, 0) to (-1, 0, 0), which makes 270
    // degrees.
    sDEObject* arc = build(circle_arc_by_three_points3, {a, freePoint(0, 1, 0), freePoint(-1, 0, 0)});
    sDEObject* turn = measured(angle_by_circle_arc3, {{in_arc, {arc}}});
    expect(turn, 180, degrees);
    // The plane above hangs on a as well and loses its value, since o, a and b now lie in one
    // line. The slope must not be read after this.
    move(a, 0, -1, 0);
    expect(turn, 270, degrees);
    // Nothing is notified about this flag, so the relation is told to operate directly. It is the
    // one of the arc, the last that was measured.
    de::setDefined(arc, false);
    DEProcessMessage(relation, operate, nullptr);
    expectUndefined(turn);
}

TEST_F(MeasuresTest, KnowTheirEquals)
{
    sDEObject *a = freePoint(1, 0, 0), *o = freePoint(0, 0, 0), *b = freePoint(0, 1, 0);
    const auto angle = [&](std::vector<sDEObject*> points) {
        return measured(angle_by_three_points3, {{in_points, std::move(points)}});
    };
    // Equality is asked of the relation and not of its number, so the first angle is traced back
    // to what controls it.
    sDEObject* first = DEGetControllingRelation(angle({a, o, b}));
    EXPECT_EQ(liesOn(first, angle({a, o, b})), 1);
    // Swapping the outer points gives the same angle, but another point in the middle gives
    // another one. The answer is 1 for equal, 0 for different and -1 if there is nothing to
    // compare with.
    EXPECT_EQ(liesOn(first, angle({b, o, a})), 1);
    EXPECT_EQ(liesOn(first, angle({a, b, o})), 0);
    EXPECT_EQ(liesOn(first, a), 0);
    EXPECT_EQ(liesOn(first, nullptr), -1);

    sDEObject* segment = build(segment_by_two_points3, {a, b});
    sDEObject* length = measured(length_of_object3, {{in_object, {segment}}});
    sDEObject* area =
        measured(area_of_object3, {{in_object, {makePolygon({point(0, 0, 0), point(1, 0, 0), point(0, 1, 0)})}}});
    // The latest relation is that of the area, which is no equal of a length. After the next call
    // it is a second length of the same segment, which is.
    EXPECT_EQ(liesOn(relation, length), 0);
    measured(length_of_object3, {{in_object, {segment}}});
    EXPECT_EQ(liesOn(relation, length), 1);
    EXPECT_EQ(liesOn(relation, area), 0);
}

TEST_F(MeasuresTest, BetweenObjects)
{
    // p lies 3 beside the x axis, and q 4 above p. So q is 4 from the plane z = 0 and 5 from the
    // axis, and the upright line through both passes the axis at distance 3.
    sDEObject *o = freePoint(0, 0, 0), *a = freePoint(4, 0, 0), *p = freePoint(1, 3, 0), *q = freePoint(1, 3, 4);
    sDEObject *line = build(line_by_two_points3, {o, a}), *skew = build(line_by_two_points3, {p, q});
    sDEObject* plane = build(plane_by_three_points3, {o, a, p});
    struct Case {
        std::vector<sDEObject*> objects;
        double distance;
    };
    // Lines and planes leave it to the point to measure.
    for (const Case& test : {Case{{p, q}, 4}, {{line, p}, 3}, {{q, line}, 5}, {{plane, q}, 4}, {{line, skew}, 3}}) {
        SCOPED_TRACE(test.distance);
        expect(measured(distance_between_two_objects3, {{in_objects, test.objects}}), test.distance, centimetres);
    }
    // Segments end, and may shrink to a point.
    sDEObject *start = freePoint(7, 4, 0), *end = freePoint(7, 9, 2);
    // The nearest points are the ends (4, 0, 0) and (7, 4, 0), which are sqrt(9 + 16) = 5 apart.
    // As whole lines the two would come closer.
    sDEObject* segment = build(segment_by_two_points3, {start, end});
    sDEObject* apart =
        measured(distance_between_two_objects3, {{in_objects, {build(segment_by_two_points3, {o, a}), segment}}});
    expect(apart, 5, centimetres);
    // Both ends meet at (7, 0, 4), again 5 from (4, 0, 0). A segment without direction must still
    // be measured, as a point.
    move(end, 7, 0, 4);
    move(start, 7, 0, 4);
    expect(apart, 5, centimetres);
    // The tool offers no pairs that nobody can measure.
    for (sDEObject* curved : {build(circle_by_three_points3, {o, a, p}), build(sphere_by_center_and_point3, {o, a})})
        EXPECT_EQ(pick(distance_between_two_objects3, {p, curved}).result, 0);

    sDEObject* distance = measured(distance_between_two_objects3, {{in_objects, {plane, o}}});
    expect(distance, 0, centimetres);
    // Now o, a and p lie in one line and span no plane, so the distance, which was 0 because o lay
    // in the plane, is lost.
    move(p, 2, 0, 0);
    expectUndefined(distance);

    // The vectors are (4, 0, 0) and (1, 3, 4), with product 4. After the move the first is (0, 0,
    // -2), and -2 * 4 = -8: the sign has to be kept.
    sDEObject *v = build(vector_by_two_points3, {o, a}), *w = build(vector_by_two_points3, {o, q});
    sDEObject* product = measured(dotprod_of_two_vectors3, {{in_vectors, {v, w}}});
    expect(product, 4, plain);
    move(a, 0, 0, -2);
    expect(product, -8, plain);
}

// A mark stands beside the vertex, as large as the sides allow.
TEST_F(MeasuresTest, MarkAngles)
{
    // The cosine of 45 degrees. A square with sides of this length has its far corner at distance
    // 1 from the vertex, the radius that arcs have.
    const double h = std::numbers::sqrt2 / 2;
    // Mode 1 is the square corner of a right angle, mode 0 an arc. The three places are where the
    // mark starts, its middle and its end, going from the first side of the angle to the second.
    const auto expectMark = [&](sDEObject* mark, int mode, const std::array<Place, 3>& places) {
        DEAngleMark3Info info{};
        EXPECT_TRUE(de::isDefined(mark));
        EXPECT_EQ(DEProcessMessage(mark, get_angle_mark3_info, &info), 1);
        EXPECT_EQ(info.mode, mode);
        const double* const found[] = {info.firstPoint, info.middlePoint, info.lastPoint};
        for (int i = 0; i < 3; ++i) EXPECT_AT(found[i], places[i][0], places[i][1], places[i][2]);
        EXPECT_FALSE(Drawing(mark).shapes.empty());
    };

    sDEObject *a = freePoint(5, 0, 0), *vertex = freePoint(1, 0, 0), *b = freePoint(1, 3, 0);
    sDEObject* mark = create(angle_mark3);
    sDEObject* angle = measured(angle_by_three_points3, {{in_points, {a, vertex, b}}}, out_angle_mark, mark);
    expectMark(mark, 1, {{{1 + h, 0, 0}, {1 + h, h, 0}, {1, h, 0}}});
    move(b, 3, 2, 0);
    // The direction from the vertex to b is (2, 2, 0), so the arc of radius 1 ends at 45 degrees
    // and its middle is at 22.5, which is pi / 8.
    expectMark(mark, 0, {{{2, 0, 0}, {1 + std::cos(pi / 8), std::sin(pi / 8), 0}, {1 + h, h, 0}}});
    move(b, 1, 0.5, 0);
    // The side from the vertex to b is only 0.5 long, so the mark reaches 0.45 * 0.5 = 0.225
    // instead of 1. Multiplied by h, that is about 0.159 along each side.
    const double part = 0.45 * 0.5 * h; // of the short side
    expectMark(mark, 1, {{{1 + part, 0, 0}, {1 + part, part, 0}, {1, part, 0}}});
    move(b, -3, 0, 0); // a straight angle
    expect(angle, 180, degrees);
    expectMark(mark, 0, {{{2, 0, 0}, {1, 1, 0}, {0, 0, 0}}});
    // When b falls on the vertex, exactly or within 1e-8, that side has no direction any more, and
    // neither angle nor mark may keep its old value.
    for (const double rounding : {0., 1e-8}) {
        move(b, 1, rounding, 0);
        EXPECT_FALSE(de::isDefined(mark));
        EXPECT_FALSE(de::isDefined(angle));
    }

    sDEObject* ground = make(plane3, L"(0,0,1,0)");
    // The line falls towards positive x, so above the ground it runs towards negative x. The mark
    // is expected there, from (-1, 0, 0) up to (-h, 0, h).
    sDEObject *top = freePoint(1, 0, -1), *line = build(line_by_two_points3, {freePoint(0, 0, 0), top});
    sDEObject* slopeMark = create(angle_mark3);
    sDEObject* slope =
        measured(angle_by_line_and_plane3, {{in_line, {line}}, {in_plane, {ground}}}, out_angle_mark, slopeMark);
    expectMark(slopeMark, 0, {{{-1, 0, 0}, {-std::cos(pi / 8), 0, std::sin(pi / 8)}, {-h, 0, h}}});
    move(top, 0, 0, 5);
    expectMark(slopeMark, 1, {{{h, 0, 0}, {h, 0, h}, {0, 0, h}}});
    // Going back and forth shows that the side on which the mark stands doesn't depend on the
    // line's earlier position.
    for (const double height : {1, -1, 1, -1}) {
        move(top, 3, 0, height);
        DEAngleMark3Info info{};
        EXPECT_EQ(DEProcessMessage(slopeMark, get_angle_mark3_info, &info), 1);
        EXPECT_GT(info.lastPoint[2], 0) << "above the ground, wherever the line came from";
    }
    // A line in the plane has a slope of 0, which is a proper value, but no single point at which
    // a mark could stand.
    move(top, 3, 0, 0);
    expect(slope, 0, degrees);
    EXPECT_FALSE(de::isDefined(slopeMark)); // they don't meet in a point
}

// Where the segment is, whichever way its plane looks, and at its nearest end if it doesn't reach the plane. On a whole
// line it stays on its side when the plane turns over.
TEST_F(MeasuresTest, MarkTheSideOfAPlaneOnWhichASegmentLies)
{
    // The line through a and b meets the plane z = 0 in the origin at 45 degrees, but the part
    // between them lies below it. Its nearest end is a, at height -1.
    sDEObject *a = freePoint(1, 0, -1), *b = freePoint(3, 0, -3), *mark = create(angle_mark3);
    const auto heightOf = [](sDEObject* one) {
        DEAngleMark3Info info{};
        EXPECT_EQ(DEProcessMessage(one, get_angle_mark3_info, &info), 1);
        return info.lastPoint[2];
    };
    // The one mark becomes the output of every new measure in this test, so heightOf(mark) speaks
    // of the latest one.
    const auto heightOn = [&](sDEObject* line, sDEObject* plane) {
        measured(angle_by_line_and_plane3, {{in_line, {line}}, {in_plane, {plane}}}, out_angle_mark, mark);
        return heightOf(mark);
    };
    // The measure takes lines, so a segment, ray or vector goes in by way of its line. That line
    // has to lead back to the part, or the mark couldn't know where it ends.
    const auto lineOf = [&](sDEObject* part) {
        const bool isVector = de::isA(part, vector3);
        sDEObject *maker = create(isVector ? line_of_vector3 : line_of_subline3), *line = create(line3);
        EXPECT_EQ(set(maker, isVector ? in_vector : in_subline, {part}), 1);
        EXPECT_EQ(set(maker, out_line, {line}), 1);
        compute({maker, line});
        return line;
    };
    // At 45 degrees a mark of radius 1 ends sqrt(2) / 2 away from its vertex in height: above 0 if
    // it stands in the origin, below -1 if it stands at a.
    const double above = std::numbers::sqrt2 / 2, atEnd = -1 - above;
    for (const wchar_t* side : {L"(0,0,1,0)", L"(0,0,-1,0)"}) {
        sDEObject* plane = make(plane3, side);
        for (const auto& [from, to] : {std::pair(a, b), {b, a}}) {
            EXPECT_NEAR(heightOn(lineOf(build(vector_by_two_points3, {from, to})), plane), atEnd, 1e-9);
            EXPECT_NEAR(heightOn(lineOf(build(segment_by_two_points3, {from, to})), plane), atEnd, 1e-9);
            // Rays are expected to be marked like the whole line, at the crossing in the origin,
            // whichever way they run.
            EXPECT_NEAR(heightOn(lineOf(build(ray_by_two_points3, {from, to})), plane), above, 1e-9);
        }
    }

    sDEObject* corner = freePoint(0, 5, 0);
    sDEObject* plane = build(plane_by_three_points3, {freePoint(0, 0, 0), freePoint(5, 0, 0), corner});
    const double before = heightOn(build(line_by_two_points3, {a, b}), plane);
    // The points still span z = 0, but the third one has changed sides, which turns the normal
    // round. The mark must not jump to the other side.
    move(corner, 0, -5, 0);
    EXPECT_NEAR(heightOf(mark), before, 1e-9);

    // As a ray to a mirror image does, it has its middle on the plane, but for rounding.
    sDEObject *eye = freePoint(-1, 0, -1), *image = freePoint(1, 0, 1);
    const double atEye = heightOn(lineOf(build(segment_by_two_points3, {eye, image})), make(plane3, L"(0,0,1,0)"));
    EXPECT_LT(atEye, 0);
    for (const double more : {1e-9, -1e-9}) {
        // Shifts the middle of the segment by half of this, to either side of the plane. If the
        // side were chosen by the nearer end alone, rounding would make the mark jump from the eye
        // to the image.
        move(image, 1 + more, 0, 1 + more);
        EXPECT_NEAR(heightOf(mark), atEye, 1e-6);
    }
}

TEST_F(MeasuresTest, MarkDistancesBetweenTheNearestPoints)
{
    sDEObject *p = freePoint(1, 3, 0), *end = freePoint(4, 0, 0), *mark = create(distance_mark3);
    sDEObject* line = build(line_by_two_points3, {freePoint(0, 0, 0), end});
    // The line is the first input, so the arrow starts at its foot (1, 0, 0) and ends in p.
    sDEObject* distance = measured(distance_between_two_objects3, {{in_objects, {line, p}}}, out_distance_mark, mark);
    DEDistanceMark3Info info{};
    EXPECT_EQ(DEProcessMessage(mark, get_distance_mark3_info, &info), 1);
    EXPECT_AT(info.startPoint, 1, 0, 0);
    EXPECT_AT(info.endPoint, 1, 3, 0);
    EXPECT_EQ(Drawing(mark).shapes.size(), 1u);
    ASSERT_EQ(parse(p, value, L"(1,0,0,0)"), 1); // at infinity
    // Reading a value only announces the change. The measure and its mark catch up when the tasks
    // are processed.
    DEProcessTasks(0);
    EXPECT_FALSE(de::isDefined(mark));
    move(p, 1, 2, 0);
    expect(distance, 2, centimetres);
    EXPECT_TRUE(de::isDefined(mark));
}

// The tools build the measure, its mark and a label that shows the number.
TEST_F(MeasuresTest, GetALabel)
{
    openView();
    DEPickVector ray{};
    pointer = &ray;
    sDEObject *o = freePoint(0, 0, 0), *a = freePoint(3, 0, 0), *b = freePoint(0, 4, 0);
    sDEObject *segment = build(segment_by_two_points3, {a, b}), *vector = build(vector_by_two_points3, {o, a});
    sDEObject *line = build(line_by_two_points3, {o, a}), *plane = build(plane_by_three_points3, {o, a, b});
    sDEObject* arc = build(circle_arc_by_three_points3, {o, a, b});
    struct Case {
        int measure;
        std::vector<sDEObject*> entries;
        int labelled; // the class of what the label stands beside; 0 for the view
    };
    // The plane is entered before the line and the point before the line, so the order of clicks
    // differs from that of the measures built above.
    const Case cases[] = {
        {length_of_object3, {segment}, subline3},
        {angle_by_circle_arc3, {arc}, subconic3},
        {angle_by_three_points3, {a, o, b}, angle_mark3},
        {angle_by_line_and_plane3, {plane, line}, angle_mark3},
        {distance_between_two_objects3, {a, line}, distance_mark3},
        {dotprod_of_two_vectors3, {vector, vector}, 0},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(DEGetString(test.measure));
        const Answer answer = pick(test.measure, test.entries);
        EXPECT_EQ(answer.result, 2);
        // Stops here if too little was made, since the lines below index into the list: the
        // relation comes first, its number second and the label last.
        ASSERT_GE(answer.created.size(), 4u);
        EXPECT_EQ(DEGetClass(answer.created[0]), test.measure);
        EXPECT_TRUE(de::isDefined(answer.created[1]));
        sDEObject* label = answer.created.back();
        EXPECT_EQ(de::getLabelTarget(label), answer.created[1]);
        // What the label stands beside is an input of the relation that made it. The dot product
        // has no place in space, so there the class is 0.
        sDEObject* labelled = DEGetAttributeElement(DEGetControllingRelation(label), in_object, 0);
        EXPECT_EQ(DEGetClass(labelled), test.labelled);
    }
}

TEST_F(MeasuresTest, TheArrowOfAWholeDistanceLiesAboveThoseOfItsParts)
{
    // The first three points lie in one line at 0, 1 and 3. The fourth is off it, so its distance
    // to the third touches the others only at an end.
    sDEObject* points[] = {freePoint(0, 0, 0), freePoint(1, 0, 0), freePoint(3, 0, 0), freePoint(3, 2, 0)};
    const auto mark = [&](int from, int to) {
        sDEObject* made = create(distance_mark3);
        measured(distance_between_two_objects3, {{in_objects, {points[from], points[to]}}}, out_distance_mark, made);
        return made;
    };
    const auto heightOf = [](sDEObject* one) {
        DEDistanceMark3Info info{};
        DEProcessMessage(one, get_distance_mark3_info, &info);
        return info.offset[2];
    };
    // The left part is measured backwards, from 1 to 0, because covering must not depend on
    // direction. The whole is made before its parts, so the order of making must not matter
    // either.
    sDEObject *whole = mark(0, 2), *left = mark(1, 0), *right = mark(1, 2), *aside = mark(2, 3);
    for (sDEObject* part : {left, right, aside}) EXPECT_NEAR(heightOf(part), 0.8, 1e-9);
    // Each level adds 0.8: the parts are on the first, and the whole, which covers two of them
    // side by side, on the second.
    EXPECT_NEAR(heightOf(whole), 1.6, 1e-9);
    // One part that is still shown is enough to keep the whole up. No tasks are processed after
    // hiding, so the height has to be worked out when it is asked for.
    de::setState(left, DENoDisplay);
    EXPECT_NEAR(heightOf(whole), 1.6, 1e-9);
    de::setState(right, DENoDisplay);
    EXPECT_NEAR(heightOf(whole), 0.8, 1e-9) << "nothing else is shown there";
}

TEST_F(MeasuresTest, TheArcOfAWholeAngleLiesOutsideThoseOfItsParts)
{
    // The points lie at distance 3 from the corner, which is enough for arcs of radius 2 to fit
    // between the sides.
    const auto pointAt = [&](double degrees, double height = 0) {
        const double angle = degrees * M_PI / 180;
        return freePoint(3 * std::cos(angle), 3 * std::sin(angle), height);
    };
    sDEObject *corner = freePoint(0, 0, 0), *points[] = {pointAt(0), pointAt(20), pointAt(50), pointAt(110)};
    const auto mark = [&](sDEObject* from, sDEObject* to) {
        sDEObject* made = create(angle_mark3);
        measured(angle_by_three_points3, {{in_points, {from, corner, to}}}, out_angle_mark, made);
        return made;
    };
    const auto radiusOf = [](sDEObject* one) {
        DEAngleMark3Info info{};
        DEProcessMessage(one, get_angle_mark3_info, &info);
        // The corner is the origin, so the distance of the arc's middle point from there is its
        // radius.
        return de::length(de::vec(info.middlePoint));
    };
    // The parts run from 0 to 20, from 20 to 50 and, backwards, from 110 to 50 degrees. The half
    // covers the first two, and the whole covers the half and all parts, which makes three levels.
    sDEObject *whole = mark(points[0], points[3]),
              *parts[] = {mark(points[0], points[1]), mark(points[1], points[2]), mark(points[3], points[2])};
    // The second point of this angle is 2 above the plane of the others, so its arc can't run into
    // theirs and stays at radius 1.
    sDEObject *half = mark(points[0], points[2]), *aside = mark(points[0], pointAt(100, 2));
    for (sDEObject* part : parts) EXPECT_NEAR(radiusOf(part), 1, 1e-9);
    EXPECT_NEAR(radiusOf(aside), 1, 1e-9) << "in another plane";
    EXPECT_GT(radiusOf(half), 1.4);
    EXPECT_GT(radiusOf(whole), radiusOf(half) + 0.2);
    EXPECT_LT(radiusOf(whole), 2.2) << "on the sides of the angle";
    de::setState(half, DENoDisplay);
    // Each part gets a layer of its own, so none shares one with the whole. As the half is hidden
    // too, nothing is left to avoid.
    for (sDEObject* part : parts) set(part, graphic_layers, {create(layer)});
    EXPECT_NEAR(radiusOf(whole), 1, 1e-9) << "the parts are on other pages";
}

} // namespace
