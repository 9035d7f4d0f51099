// What is asked of polygons, half-planes and whole planes, and places relative to polygons.

#include "mathkernel/plane_subset_fixture.h"

namespace {

class PlaneQuestionsTest : public PlaneSubsetTest {
  protected:
    // Takes a place to a plane parameter, moves the parameter into the region and turns it back
    // into a point. Region and carrier swap their usual order in the projecting call.
    void expectMovesTo(const Place& from, const Place& to)
    {
        auto parameter = MK_NEW(PlaneParameter3);
        EXPECT_EQ(MKGetParameterFromPlanePoint3(point(from), carrier, parameter), 1);
        EXPECT_EQ(MKProjectParameterOnPlaneSubset3(parameter, region, carrier), 1);
        EXPECT_EQ(MKGetPointFromPlaneParameter3(parameter, carrier, result), 1);
        expectNear(result, to);
    }

    // Counter-clockwise as seen from above. Side i runs from corner i to corner i + 1, so side 0
    // is the upper one and side 3 the right one.
    const std::vector<Place> square = {{1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}};
};

TEST_F(PlaneQuestionsTest, CornersAndSidesOfASquare)
{
    ASSERT_GE(polygon(square), 3);
    int count = 0;
    EXPECT_EQ(MKGetNumberOfSubplaneVertices3(carrier, region, &count), 1);
    EXPECT_EQ(count, 4);
    // Corner numbers wrap around in both directions: -1 is corner 3 at (1, -1, 0), and 4 is corner
    // 0 again.
    for (int i = -4; i < 8; i++) {
        ASSERT_EQ(MKGetSubplaneVertex3(carrier, region, i, result), 1);
        expectNear(result, square[(i + 4) % 4]);
    }
    auto line = MK_NEW(Line3);
    auto side = MK_NEW(LineSubset3);
    for (int i = 0; i < 4; i++) {
        ASSERT_EQ(MKGetSubplaneEdge3(carrier, region, i, line, side), 2);
        const Place &a = square[i], &b = square[(i + 1) % 4];
        ASSERT_EQ(MKGetIsobarycenterOfSubline3(line, side, result), 1);
        // The middle of the side shows that both line and subset are right. For side 0 it is (0,
        // 1, 0).
        expectNear(result, {(a[0] + b[0]) / 2, (a[1] + b[1]) / 2, 0});
        // Places slightly off the corners, for i = 0 at (1.1, 0.9) and (-0.9, 1.2). The corner
        // nearest to the first is i, and the two together name side i in either order.
        const auto nearA = point(a[0] * 1.1, a[1] * 0.9, 0), nearB = point(b[0] * 0.9, b[1] * 1.2, 0);
        int index = -1;
        EXPECT_EQ(MKGetNearestSubplaneVertex3(carrier, region, nearA, &index), 1);
        EXPECT_EQ(index, i);
        EXPECT_EQ(MKGetNearestSubplaneEdge3(carrier, region, nearA, nearB, &index), 1);
        EXPECT_EQ(index, i);
        EXPECT_EQ(MKGetNearestSubplaneEdge3(carrier, region, nearB, nearA, &index), 1);
        EXPECT_EQ(index, i);
    }
    // Unlike corner numbers, side numbers don't wrap around.
    EXPECT_EQ(MKGetSubplaneEdge3(carrier, region, 4, line, side), 0);
    int index = 7;
    // Corners 0 and 2 lie opposite each other, and no side joins them.
    EXPECT_EQ(MKGetNearestSubplaneEdge3(carrier, region, point(square[0]), point(square[2]), &index), 0);
    EXPECT_EQ(MKGetNearestSubplaneVertex3(carrier, region, point(square[0]), nullptr), -1);

    std::vector<Owned<sMKPoint3>> points;
    std::vector<sMKPoint3*> handles;
    for (int i = 0; i < 5; i++) handles.push_back(points.emplace_back(MK_NEW(Point3)));
    // The count has to match the number of corners exactly: room for five is refused, even though
    // four would fit.
    EXPECT_EQ(MKGetCoordinatesOfSubplaneVertices3(5, carrier, region, handles.data()), 0);
    ASSERT_EQ(MKGetCoordinatesOfSubplaneVertices3(4, carrier, region, handles.data()), 1);
    for (int i = 0; i < 4; i++) expectNear(handles[i], square[i]);
}

TEST_F(PlaneQuestionsTest, MeasuresOfASquare)
{
    ASSERT_GE(polygon(square), 3);
    EXPECT_NEAR(area(), 4, 1e-12);
    EXPECT_EQ(MKGetLengthOfSubplane3(carrier, region, measure), 1);
    EXPECT_NEAR(value(measure), 8, 1e-12);
    // The area call accepts 0 as its third argument here but refuses 1 as a bad argument.
    EXPECT_EQ(MKGetAreaOfSubplane3(carrier, region, 1, measure), -1);
    EXPECT_EQ(MKGetAreaOfSubplane3(carrier, nullptr, 0, measure), -1);
    Place low, high;
    ASSERT_EQ(MKGetSubplaneXYZBoundingBox(carrier, region, low.data(), high.data()), 1);
    for (int i = 0; i < 3; i++) {
        // The square spans -1 to 1 in x and y and is flat in z, where both bounds are 0.
        EXPECT_NEAR(low[i], i < 2 ? -1 : 0, 1e-12);
        EXPECT_NEAR(high[i], i < 2 ? 1 : 0, 1e-12);
    }
}

// A compound star consists of several loops: the last side of each leads back to its first corner.
TEST_F(PlaneQuestionsTest, SidesOfACompoundStar)
{
    auto outPlane = MK_NEW(Plane3);
    // This symbol hides the fixture's member of the same name. 6/2 consists of two triangles in a
    // circle of radius 1.
    MKRegularPolygonSymbol symbol{6, 2};
    ASSERT_GT(MKGetRegularPolygonOnPlaneByCenterAndPoint3(&symbol, plane(0, 0, 1, 0), point(0, 0, 0), point(1, 0, 0),
                                                          outPlane, region),
              0);
    auto line = MK_NEW(Line3);
    auto side = MK_NEW(LineSubset3);
    for (int i = 0; i < 6; i++) {
        ASSERT_EQ(MKGetSubplaneEdge3(outPlane, region, i, line, side), 2);
        ASSERT_EQ(MKGetLengthOfSubline3(line, side, measure), 1);
        // Each side of such a triangle is sqrt(3) long. A side that led from one triangle to the
        // other would be 1 or 2 long, because it would join corners an odd number of steps apart
        // on the hexagon.
        EXPECT_NEAR(value(measure), std::sqrt(3), 1e-9) << i;
    }
}

TEST_F(PlaneQuestionsTest, PlacesInAndNearAPolygon)
{
    ASSERT_GE(polygon(square), 3);
    // Sides and corners belong to the polygon, not only its inside.
    EXPECT_TRUE(contains({0, 0, 0}) && contains({1, 0.3, 0}) && contains({-1, -1, 0}) && contains({0.999, 0.999, 0}));
    EXPECT_FALSE(contains({1.001, 0, 0}) || contains({0, -40, 0}));
    expectMovesTo({0.2, 0.3, 0}, {0.2, 0.3, 0});
    // Outside places go to the nearest place of the square: straight down to the upper side here,
    // and to a corner when both coordinates are beyond it.
    expectMovesTo({0.2, 30, 0}, {0.2, 1, 0});
    expectMovesTo({-7, -5, 0}, {-1, -1, 0});
}

TEST_F(PlaneQuestionsTest, WholePlanesAndHalfPlanesHaveNoMeasure)
{
    // A new region already covers its whole plane, so only the carrier is set. Copying reports
    // success with 0, unlike most calls in this test.
    ASSERT_EQ(MKCopyPlane3(plane(0, 0, 1, 0), carrier), 0);
    // Expects no area, length, box or corner. Counting the corners still succeeds and gives 0,
    // whereas asking for one of them fails, and a refused area leaves the measure at 0.
    const auto expectUnbounded = [&] {
        EXPECT_EQ(MKGetAreaOfSubplane3(carrier, region, 0, measure), 0);
        EXPECT_EQ(value(measure), 0);
        EXPECT_EQ(MKGetLengthOfSubplane3(carrier, region, measure), 0);
        int count = -1;
        EXPECT_EQ(MKGetNumberOfSubplaneVertices3(carrier, region, &count), 1);
        EXPECT_EQ(count, 0);
        Place low, high;
        EXPECT_EQ(MKGetSubplaneXYZBoundingBox(carrier, region, low.data(), high.data()), 0);
        EXPECT_EQ(MKGetSubplaneVertex3(carrier, region, 0, result), 0);
    };
    expectUnbounded();
    for (int x = -3; x <= 3; x++)
        for (int y = -3; y <= 3; y++) EXPECT_TRUE(contains({double(x), double(y), 0})) << x << " " << y;

    auto border = MK_NEW(Line3);
    ASSERT_EQ(MKGetLineByTwoPoints3(point(0, 1, 0), point(1, 2, 0), border), 1);
    // The border is y = x + 1, and the point (0, 0, 0) picks the side below it. Places on the
    // border, such as (0, 1), belong to the half-plane.
    ASSERT_EQ(MKGetHalfPlaneByLineAndPoint3(border, point(0, 0, 0), carrier, region), 1);
    expectUnbounded();
    for (int x = -3; x <= 3; x++)
        for (int y = -3; y <= 3; y++) EXPECT_EQ(contains({double(x), double(y), 0}), y <= x + 1) << x << " " << y;
    // The foot of the perpendicular: from (0, 3) one step right and one down leads to (1, 2) on
    // the border.
    expectMovesTo({0, 3, 0}, {1, 2, 0});

    // Nothing is left of a polygon that the region was before.
    ASSERT_GE(polygon(square), 3);
    ASSERT_EQ(MKGetHalfPlaneByLineAndPoint3(border, point(0, 0, 0), carrier, region), 1);
    expectUnbounded();
    // Far outside the square but below the border, as 20 <= 31, so a leftover corner list would
    // show here.
    EXPECT_TRUE(contains({30, 20, 0}));
    ASSERT_GE(polygon(square), 3);
    ASSERT_EQ(MKSetToFullPlaneSubset3(region), 0);
    expectUnbounded();
    EXPECT_TRUE(contains({30, 20, 0}));
}

TEST_F(PlaneQuestionsTest, PicksCornersAndSides)
{
    ASSERT_GE(polygon(square), 3);
    const double down[] = {0, 0, -1};
    // Looks straight down from height 5 at (x, y). Mode 1 picks corners and mode 2 sides. The
    // return value must agree with whether an index was written, and -1 means that nothing was
    // hit.
    const auto pick = [&](int mode, double x, double y, double& distance) {
        const double origin[] = {x, y, 5};
        sMKPickingRay ray{origin, down, 0.3, 200};
        int index = -1;
        const int picked = MKPickSubplaneElement3(carrier, region, mode, &ray, &index);
        EXPECT_EQ(picked, index >= 0);
        distance = ray.distance;
        return index;
    };
    double distance;
    EXPECT_EQ(pick(1, -1.1, 0.9, distance), 1);
    // The ray passes corner 1 at (-1, 1) with 0.1 to spare in each direction. The centre, about
    // 1.41 from every corner, picks none.
    EXPECT_NEAR(distance, std::sqrt(0.02), 1e-12);
    EXPECT_EQ(pick(1, 0, 0, distance), -1);
    EXPECT_EQ(pick(2, 0.1, -0.9, distance), 2);
    EXPECT_EQ(pick(2, 0.8, 0.1, distance), 3);
    int index;
    // A missing ray is refused as a bad argument.
    EXPECT_EQ(MKPickSubplaneElement3(carrier, region, 3, nullptr, &index), -1);

    // The tip of a spike without width touches nothing of the polygon, but people see and pick it.
    ASSERT_GE(polygon({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {3, 1, 0}, {1, 1, 0}, {0, 1, 0}}), 3);
    EXPECT_EQ(pick(1, 3, 1, distance), 3);
}

TEST_F(PlaneQuestionsTest, ParametersFollowAPolygon)
{
    ASSERT_GE(polygon(square), 3);
    auto parameter = MK_NEW(PolygonParameter3);
    // Collects the written text through the stream's callback; the context pointer carries the
    // string to append to.
    const auto text = [&] {
        std::wstring written;
        sMKOutStream sink{[](void* context, const wchar_t* text, int length) {
                              static_cast<std::wstring*>(context)->append(text, length);
                          },
                          &written};
        EXPECT_EQ(MKSerializePolygonParameter3(parameter, &sink), 0);
        return written;
    };
    // A new parameter has the index -1, which stands for the centre of the polygon.
    EXPECT_EQ(text(), L"(-1,0,0)");
    ASSERT_EQ(MKGetPointFromPolygonParameter3(parameter, carrier, region, result), 1);
    expectNear(result, {0, 0, 0});

    // The first number names the triangle between the centre, corner i and corner i + 1, and the
    // other two weigh these corners as seen from the centre. (1,0.5,0.5) is half of (-1, 1) plus
    // half of (-1, -1), which gives (-1, 0).
    const struct {
        Place place;
        const wchar_t* text;
    } cases[] = {{{0.5, 0.5, 0}, L"(0,0.5,0)"}, {{-1, 0, 0}, L"(1,0.5,0.5)"}, {{0, 0, 0}, L"(0,0,0)"}};
    for (const auto& [place, expected] : cases) {
        ASSERT_EQ(MKGetParameterFromPolygonPoint3(carrier, region, point(place), parameter), 1);
        const wchar_t* end = nullptr;
        auto read = MK_NEW(PolygonParameter3);
        // Parsing reports success with 0, while the conversions around it return 1.
        ASSERT_EQ(MKParsePolygonParameter3(read, expected, &end), 0);
        EXPECT_EQ(*end, 0);
        ASSERT_EQ(MKGetPointFromPolygonParameter3(read, carrier, region, result), 1);
        expectNear(result, place);
    }

    // A corner at the centre spans no triangle with its neighbours, but the others still do.
    ASSERT_GE(polygon({{0, 0, 0}, {2, 1, 0}, {0, 2, 0}, {-2, -3, 0}}), 3);
    for (const Place& place : {Place{0.5, 1, 0}, {-1.5, 0.5, 0}}) {
        ASSERT_EQ(MKGetParameterFromPolygonPoint3(carrier, region, point(place), parameter), 1);
        ASSERT_EQ(MKGetPointFromPolygonParameter3(parameter, carrier, region, result), 1);
        expectNear(result, place);
    }

    // The same place of a small, a tilted and a stretched polygon, and places outside.
    std::mt19937 random(4);
    std::uniform_real_distribution<double> coordinate(-3, 3);
    for (const double size : {1.0, 1e-4, 1e3}) {
        std::vector<Place> corners;
        // All corners lie in the plane z = x + 2 * y + size, and the places below use the same
        // formula, so they stay in the carrier even outside the polygon.
        for (const auto& [x, y] : {std::pair(3, 0), {2, 2}, {-1, 2}, {-2, -1}, {1, -2}})
            corners.push_back({x * size, y * size, (x + 2 * y + 1) * size});
        ASSERT_GE(polygon(corners), 3);
        for (int run = 0; run < 100; run++) {
            const double x = coordinate(random) * size, y = coordinate(random) * size;
            const Place place = {x, y, x + 2 * y + size};
            ASSERT_EQ(MKGetParameterFromPolygonPoint3(carrier, region, point(place), parameter), 1);
            ASSERT_EQ(MKGetPointFromPolygonParameter3(parameter, carrier, region, result), 1);
            // The tolerance grows with the polygon, since a fixed one would be too loose for 1e-4
            // or too strict for 1e3.
            for (int i = 0; i < 3; i++) EXPECT_NEAR(coordinates(result)[i], place[i], 1e-8 * size);
        }
    }
}

TEST_F(PlaneQuestionsTest, TextsOfPolygonParameters)
{
    auto parameter = MK_NEW(PolygonParameter3);
    // The index may be off a whole number by rounding, as 3.0000000000001 is, but 2.5 is refused,
    // and so is an index too large for an int. Blanks are refused at the places tried here. What
    // follows the closing bracket is left unread.
    const struct {
        const wchar_t* text;
        int consumed; // -1: refused
    } cases[] = {
        {L"(3,0.1,0.2)", 11},
        {L"(3,0,0)xyz", 7},
        {L"(3.0000000000001,0,0)", 21},
        {L"(2.9999999999999,0,0)", 21},
        {L"(2.5,0,0)", -1},
        {L"(3;0,0)", -1},
        {L" (3,0,0)", -1},
        {L"(3,0,0 )", -1},
        {L"(99999999999,0,0)", -1},
    };
    for (const auto& [text, consumed] : cases) {
        const wchar_t* end = nullptr;
        EXPECT_EQ(MKParsePolygonParameter3(parameter, text, &end), consumed < 0 ? -1 : 0) << text;
        // A refused text leaves the end at its start, so nothing counts as consumed.
        EXPECT_EQ(end - text, std::max(consumed, 0)) << text;
    }
    EXPECT_EQ(MKResetPolygonParameter3(parameter), 1);
    EXPECT_EQ(MKResetPolygonParameter3(nullptr), -1);
}

} // namespace
