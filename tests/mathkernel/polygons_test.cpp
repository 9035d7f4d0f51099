// Building polygons, sectors and half-planes, and what arrives at a device that draws them.

#include "mathkernel/plane_subset_fixture.h"
#include <numbers>

namespace {

using std::numbers::pi;

class PolygonsTest : public PlaneSubsetTest {
  protected:
    // A frame somewhere in space, so that nothing depends on the axes.
    struct Sheet {
        // The three directions have length 1 and are perpendicular, and normal is u x v. So
        // lengths and areas worked out in sheet coordinates hold in space too.
        Place origin, u, v, normal;
        // The height lifts a place off the sheet, for corners that must not fit into the plane.
        Place at(double x, double y, double height = 0) const
        {
            Place p;
            for (int i = 0; i < 3; i++) p[i] = origin[i] + x * u[i] + y * v[i] + height * normal[i];
            return p;
        }
    };
    const Sheet sheet{{1, -2, 3}, {2 / 3., 2 / 3., 1 / 3.}, {-2 / 3., 1 / 3., 2 / 3.}, {1 / 3., -2 / 3., 2 / 3.}};

    // The first three plane coordinates give the direction. Their common scale is arbitrary, so
    // they are divided by their length, while the sign is kept to show which way the plane faces.
    Place normal()
    {
        Numbers<4> h;
        MKGetPlaneDoubleCoordinates3(carrier, h.data());
        const double size = std::hypot(h[0], h[1], h[2]);
        return {h[0] / size, h[1] / size, h[2] / size};
    }
};

TEST_F(PolygonsTest, KindsAndSymbolsOfPolygons)
{
    const double s = std::sin(0.4 * pi), c = std::cos(0.4 * pi), s2 = std::sin(0.8 * pi), c2 = std::cos(0.8 * pi);
    // The distance of those crossings from the centre, about 0.382 for a star whose tips are 1
    // away.
    const double inner = c / std::cos(0.2 * pi); // where the sides of the star cross
    // Kind 3 is a triangle, 4 a convex polygon, 5 one with notches, crossings or holes, and 0
    // means refused. The symbol is n/d for regular shapes and 0/0 otherwise. Areas count places
    // enclosed an odd number of times: the pentagram loses its inner pentagon, the frame its hole
    // (9 - 1 = 8), and the halves of the bow-tie add up to 2 instead of cancelling.
    const struct {
        const char* name;
        std::vector<std::array<double, 2>> corners;
        int kind;
        MKRegularPolygonSymbol symbol;
        double area;
    } cases[] = {
        {"equilateral", {{0, 0}, {2, 0}, {1, std::sqrt(3)}}, 3, {3, 1}, std::sqrt(3)},
        {"triangle", {{0, 0}, {2, 0}, {0, 1}}, 3, {0, 0}, 1},
        {"square", {{0, 0}, {2, 0}, {2, 2}, {0, 2}}, 4, {4, 1}, 4},
        {"square, the other way", {{0, 0}, {0, 2}, {2, 2}, {2, 0}}, 4, {4, 1}, 4},
        {"rectangle", {{0, 0}, {3, 0}, {3, 2}, {0, 2}}, 4, {0, 0}, 6},
        {"pentagram",
         {{1, 0}, {c2, s2}, {c, -s}, {c, s}, {c2, -s2}},
         5,
         {5, 2},
         5 * inner * std::sin(0.2 * pi) - 2.5 * inner * inner * s},
        {"L", {{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}, 5, {0, 0}, 3},
        {"bow-tie", {{0, 0}, {2, 2}, {2, 0}, {0, 2}}, 5, {0, 0}, 2},
        {"frame", {{0, 0}, {3, 0}, {3, 3}, {0, 3}, {0, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 1}, {1, 1}}, 5, {0, 0}, 8},
        {"corner twice", {{0, 0}, {2, 0}, {2, 0}, {0, 2}}, 4, {0, 0}, 2},
        {"far out", {{90, 90}, {92, 90}, {92, 93}, {90, 93}}, 4, {0, 0}, 6},
        {"two corners", {{0, 0}, {1, 1}}, 0, {}, 0},
        {"in line", {{0, 0}, {1, 1}, {3, 3}, {2, 2}}, 0, {}, 0},
        {"one place", {{1, 1}, {1, 1}, {1, 1}}, 0, {}, 0},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        std::vector<Place> corners;
        for (const auto& [x, y] : test.corners) corners.push_back(sheet.at(x, y));
        ASSERT_EQ(polygon(corners), test.kind);
        // A refused polygon has no symbol or area to compare.
        if (!test.kind) continue;
        EXPECT_EQ(symbol.n, test.symbol.n);
        EXPECT_EQ(symbol.d, test.symbol.d);
        EXPECT_NEAR(area(), test.area, 1e-10);
    }
    // Three corners fix the plane, and the fourth is 0.001 off it, which is too far.
    EXPECT_EQ(polygon({sheet.at(0, 0), sheet.at(2, 0), sheet.at(2, 2), sheet.at(0, 2, 0.001)}), 0);

    const auto O = point(0, 0, 0), X = point(1, 0, 0);
    // Who can do without its plane gets one whose corners lie in line.
    for (const std::vector<double>& places : {std::vector{0., 1., 3., 2.}, {0., 0., 5.}, {2., 2., 2.}}) {
        std::vector<Owned<sMKPoint3>> corners;
        std::vector<sMKPoint3*> handles;
        for (const double x : places) handles.push_back(corners.emplace_back(point(sheet.at(x, -x))));
        const int count = static_cast<int>(places.size());
        // Kind 7 stands for corners in line, even when they all fall on one place. The region
        // keeps every corner in its order, as the loop below checks, but has no area and no
        // symbol.
        ASSERT_EQ(MKGetPolygonOrSegmentByNPoints3(count, handles.data(), carrier, region, &symbol), 7);
        EXPECT_EQ(area(), 0);
        EXPECT_EQ(symbol.n, 0);
        for (int i = 0; i < count; i++) {
            ASSERT_EQ(MKGetSubplaneVertex3(carrier, region, i, result), 1);
            expectNear(result, sheet.at(places[i], -places[i]));
        }
    }
    // On the way there it is never undefined.
    for (double height = 1; height > 1e-16; height /= 3) {
        sMKPoint3* corners[] = {O, X, nullptr};
        const auto tip = point(0.3, height, 0);
        corners[2] = tip;
        ASSERT_GT(MKGetPolygonOrSegmentByNPoints3(3, corners, carrier, region, nullptr), 0) << height;
        // Half of base 1 times height. The tolerance leaves room for the height at which the
        // triangle starts to count as a line.
        EXPECT_NEAR(area(), height / 2, 1e-5);
        ASSERT_EQ(MKGetLengthOfSubplane3(carrier, region, measure), 1);
        EXPECT_NEAR(value(measure), 1 + std::hypot(0.3, height) + std::hypot(0.7, height), 1e-5);
    }

    sMKPoint3* missing[3] = {};
    // Missing points, a missing array and a negative count are bad arguments and give -1, whereas
    // corners that form no polygon give 0.
    EXPECT_EQ(MKGetPolygonByNPoints3(3, missing, carrier, region, nullptr), -1);
    EXPECT_EQ(MKGetPolygonByNPoints3(3, nullptr, carrier, region, nullptr), -1);
    EXPECT_EQ(MKGetPolygonByNPoints3(-1, missing, carrier, region, nullptr), -1);
    EXPECT_EQ(MKGetTriangleByThreePoints3(O, X, point(0, 1, 0), carrier, region, nullptr), 3);
    EXPECT_EQ(MKGetTriangleByThreePoints3(O, X, point(0, 1, 0, 0), carrier, region, nullptr), 0); // at infinity
}

// Everything between the two rays belongs to a sector, however the three points are weighted.
TEST_F(PolygonsTest, SectorsAndHalfPlanes)
{
    std::uniform_real_distribution<> coordinate(-4, 4);
    // The same place with all four coordinates multiplied by a random factor of either sign,
    // between 1/16 and 16 in size. A test that forgets to divide by the last coordinate, or trusts
    // its sign, fails here.
    const auto weighted = [&](const Place& x) {
        const double w = (random() % 2 ? 1 : -1) * std::exp2(coordinate(random));
        return point(w * x[0], w * x[1], w * x[2], w);
    };
    for (int run = 0; run < 100; run++) {
        const double x = coordinate(random), y = coordinate(random), ux = 5 + coordinate(random), uy = 0.5;
        const double vx = coordinate(random), vy = 5 + coordinate(random);
        const auto apex = weighted(sheet.at(x, y)), p = weighted(sheet.at(x + ux, y + uy));
        const auto q = weighted(sheet.at(x + vx, y + vy));
        // Takes a steps along the first ray and b along the second from the apex. Inside the
        // sector neither is negative, and 0 lies on a ray, which belongs to it.
        const auto test = [&](double a, double b) {
            return contains(sheet.at(x + a * ux + b * vx, y + a * uy + b * vy));
        };

        ASSERT_EQ(MKGetSectorByThreePoints3(apex, p, q, carrier, region), 2);
        for (const double a : {-7., -0.3, 0., 0.4, 1., 30.})
            for (const double b : {-7., -0.3, 0., 0.4, 1., 30.})
                EXPECT_EQ(test(a, b), a >= 0 && b >= 0) << run << ": " << a << ' ' << b;
        // A sector is unbounded, so it has no area to give.
        EXPECT_EQ(MKGetAreaOfSubplane3(carrier, region, 0, measure), 0);

        // The line through the first ray bounds the half-plane on the side of q, so only the sign
        // of b decides.
        ASSERT_EQ(MKGetHalfPlaneByLineAndPoint3(line(apex, p), q, carrier, region), 1);
        for (const double a : {-7., -0.3, 0., 1., 30.})
            for (const double b : {-7., -0.3, 0., 0.4, 1., 30.}) EXPECT_EQ(test(a, b), b >= 0) << run << ": " << b;
    }
    const auto O = point(0, 0, 0), X = point(1, 0, 0), Y = point(0, 1, 0), far = point(0, 1, 0, 0);
    // With the third point in line, or at infinity, neither a sector nor a side of the line is
    // determined.
    EXPECT_EQ(MKGetSectorByThreePoints3(O, X, point(3, 0, 0), carrier, region), 0);
    EXPECT_EQ(MKGetSectorByThreePoints3(O, X, far, carrier, region), 0);
    EXPECT_EQ(MKGetHalfPlaneByLineAndPoint3(line(O, X), point(3, 0, 0), carrier, region), 0);
    EXPECT_EQ(MKGetHalfPlaneByLineAndPoint3(line(O, X), far, carrier, region), 0);

    // A region can be used again for another kind of region.
    ASSERT_EQ(polygon({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), 3);
    ASSERT_EQ(MKGetSectorByThreePoints3(O, X, Y, carrier, region), 2);
    // Far outside the triangle that the region held before, and below, a place outside the sector.
    EXPECT_TRUE(contains({70, 90, 0}));
    ASSERT_EQ(MKSetToFullPlaneSubset3(region), 0);
    EXPECT_TRUE(contains({-70, 90, 0}));
}

TEST_F(PolygonsTest, RegularPolygons)
{
    auto flat = MK_NEW(Plane3);
    const auto center = point(sheet.at(0, 0)), first = point(sheet.at(2, 0));
    // The plane is spanned by sheet directions u and v in this order, and the polygons are
    // expected to face the same way as the sheet's normal.
    ASSERT_EQ(MKGetPlaneByThreePoints3(center, first, point(sheet.at(0, 1)), flat), 1);
    const auto build = [&](int n, int d, sMKPoint3* center, sMKPoint3* first) {
        const MKRegularPolygonSymbol symbol{n, d};
        return MKGetRegularPolygonOnPlaneByCenterAndPoint3(&symbol, flat, center, first, carrier, region);
    };
    for (const auto& [n, d, kind] : {std::array{3, 1, 3}, {4, 1, 4}, {17, 1, 4}, {5, 2, 5}, {6, 2, 5}, {9, 2, 5}}) {
        SCOPED_TRACE(testing::Message() << n << '/' << d);
        ASSERT_EQ(build(n, d, center, first), kind);
        // What lies inside of a star's inner corners is outside again.
        const double inner = std::cos(2 * pi / n) / std::cos(pi / n);
        // A convex polygon is n triangles around the centre. A star is its outline less the inner
        // polygon: for 6/2 that is 1.732 - 0.866 = 0.866.
        const double expected = d == 1 ? n / 2. * std::sin(2 * pi / n)
                                       : n * inner * std::sin(pi / n) - n / 2. * inner * inner * std::sin(2 * pi / n);
        // The corners are 2 away from the centre, which multiplies the area by 4.
        EXPECT_NEAR(area(), 4 * expected, 1e-10);
        ASSERT_EQ(MKGetSubplaneVertex3(carrier, region, 0, result), 1);
        expectNear(result, sheet.at(2, 0));
        ASSERT_EQ(MKGetSubplaneVertex3(carrier, region, 1, result), 1);
        // The next corner lies d steps around the circle, not one: for 5/2 at 144 degrees.
        expectNear(result, sheet.at(2 * std::cos(2 * pi * d / n), 2 * std::sin(2 * pi * d / n)));
        for (int i = 0; i < 3; i++) EXPECT_NEAR(normal()[i], sheet.normal[i], 1e-12);
    }
    // A symbol needs n of at least 3 and d from 1 to below n / 2, so 6/3 and 5/3 fail. The last
    // two satisfy this and are refused nevertheless.
    for (const auto& [n, d] :
         {std::pair(2, 1), {5, 0}, {6, 3}, {5, 3}, {0, 0}, {-5, 1}, {2000000000, 1}, {99999, 49999}})
        EXPECT_EQ(build(n, d, center, first), 0) << n << '/' << d;
    // No size can be taken from a corner at the centre, and both points have to lie in the given
    // plane.
    EXPECT_EQ(build(5, 1, center, center), 0);
    EXPECT_EQ(build(5, 1, point(sheet.at(0, 0, 1)), first), 0);
    EXPECT_EQ(build(5, 1, center, point(sheet.at(1, 0, 1))), 0);

    const MKRegularPolygonSymbol square{4, 1};
    const auto axis = line(point(0, 0, 1), point(0, 0, 0)); // upwards
    ASSERT_EQ(MKGetRegularPolygonByAxisAndPoint3(&square, axis, point(1, 0, 5), carrier, region), 4);
    ASSERT_EQ(MKGetSubplaneVertex3(carrier, region, 1, result), 1);
    // The polygon lies at the height of its first corner, and the second follows a quarter turn
    // later, counter-clockwise around the upward axis.
    expectNear(result, {0, 1, 5});
    // A point on the axis leaves no radius.
    EXPECT_EQ(MKGetRegularPolygonByAxisAndPoint3(&square, axis, point(0, 0, 5), carrier, region), 0);
}

TEST_F(PolygonsTest, TextsOfSymbols)
{
    const struct {
        MKRegularPolygonSymbol symbol;
        const wchar_t* text;
    } written[] = {{{5, 1}, L"{5}"}, {{5, 2}, L"{5/2}"}, {{0, 0}, L"{0/0}"}, {{1234, 1}, L"{1234}"}};
    // A d of 1 is left out of the text, whereas 0/0 is written in full.
    for (const auto& [symbol, text] : written) EXPECT_EQ(textOf(MKSerializeRegularPolygonSymbol, &symbol), text);

    // Reading brings d into the lower half: 7 becomes 2 for n = 5, as 7 - 5 = 2, and 3 becomes 2
    // as well, as 5 - 3 = 2. So 8/5 is read as 8/3. 6/3 is read although no polygon can be built
    // from it. Blanks are allowed before a number but not after one.
    const struct {
        const wchar_t* text;
        int n, d; // 0: refused
        int consumed;
    } read[] = {
        {L"{5}", 5, 1, 3},    {L"{5/2}", 5, 2, 5}, {L"{5/3}", 5, 2, 5},         {L"{5/7}", 5, 2, 5},
        {L"{8/5}", 8, 3, 5},  {L"{6/3}", 6, 3, 5}, {L"{7/3}xyz", 7, 3, 5},      {L"{ 5/ 2}", 5, 2, 7},
        {L"{2}", 0, 0, 0},    {L"{5/0}", 0, 0, 0}, {L"{5/5}", 0, 0, 0},         {L"{5/-1}", 0, 0, 0},
        {L"5/2}", 0, 0, 0},   {L"{5/2", 0, 0, 0},  {L" {5}", 0, 0, 0},          {L"{5 /2}", 0, 0, 0},
        {L"{5/2 }", 0, 0, 0}, {L"", 0, 0, 0},      {L"{99999999999}", 0, 0, 0},
    };
    for (const auto& [text, n, d, consumed] : read) {
        // Starts at 0/0, so the expected n and d of 0 also show that a refused text wrote nothing.
        MKRegularPolygonSymbol symbol{0, 0};
        const wchar_t* end = nullptr;
        EXPECT_EQ(MKParseRegularPolygonSymbol(&symbol, text, &end), n ? 0 : -1) << text;
        EXPECT_TRUE(symbol.n == n && symbol.d == d) << text;
        EXPECT_EQ(end - text, consumed) << text;
    }
}

// ---- drawing

// Measures what it is sent and watches that the records come in order.
struct Drawing {
    // The device hands the object's own address to the callback, so records must go to the Drawing
    // that was constructed, not to a copy of it. Copies are good for reading the totals.
    explicit Drawing(int flags) { device.flags = flags; }

    double area = 0, border = 0;
    int corners = 0, records = 0;
    Numbers<3> turn{}; // the sum of the triangles' normals, as long as their area when all turn the same way

    MKGraphicDevice device{
        {}, 0, [](void* user, const MKGraphicDeviceData* data) { static_cast<Drawing*>(user)->receive(*data); }, this};

  private:
    // kind_ is 0 between primitives: a begin record sets it, vertices gather, and any other record
    // closes the primitive and adds it to the totals. This function and finish() return void
    // because the ASSERT macros need that.
    void receive(const MKGraphicDeviceData& data)
    {
        records++;
        if (data.command == MK_BEGIN_PRIMITIVE) {
            ASSERT_EQ(kind_, 0);
            kind_ = data.kind;
            points_.clear();
        } else if (data.command == MK_VERTEX) {
            ASSERT_NEAR(data.point[3], 1, 1e-12);
            points_.push_back({data.point[0], data.point[1], data.point[2]});
            // Points come without a texture coordinate, lines and triangles with one.
            ASSERT_EQ(data.tex == nullptr, kind_ == 1);
            if (kind_ == 2) along_.push_back(*data.tex);
        } else {
            finish();
            kind_ = 0;
            along_.clear();
        }
    }
    void finish()
    {
        const auto difference = [&](int a, int b) {
            return Numbers<3>{points_[b][0] - points_[a][0], points_[b][1] - points_[a][1],
                              points_[b][2] - points_[a][2]};
        };
        if (kind_ == 1) {
            ASSERT_FALSE(points_.empty());
            corners += int(points_.size());
        } else if (kind_ == 2) {
            // Each two vertices in a row make one separate segment.
            ASSERT_EQ(points_.size() % 2, 0u);
            for (std::size_t i = 0; i < points_.size(); i += 2) {
                const Numbers<3> way = difference(int(i), int(i) + 1);
                const double length = std::hypot(way[0], way[1], way[2]);
                // The texture coordinate advances by exactly the length of the segment, so a dash
                // pattern keeps its scale along the border.
                EXPECT_NEAR(std::fabs(along_[i + 1] - along_[i]), length, 1e-9);
                border += length;
            }
        } else {
            ASSERT_EQ(kind_, 3);
            ASSERT_EQ(points_.size(), 3u);
            const Numbers<3> a = difference(0, 1), b = difference(0, 2);
            // Half the cross product of two edges points along the normal and is as long as the
            // triangle's area.
            const Numbers<3> n = {(a[1] * b[2] - a[2] * b[1]) / 2, (a[2] * b[0] - a[0] * b[2]) / 2,
                                  (a[0] * b[1] - a[1] * b[0]) / 2};
            area += std::hypot(n[0], n[1], n[2]);
            for (int i = 0; i < 3; i++) turn[i] += n[i];
        }
    }

    int kind_ = 0;
    std::vector<Numbers<3>> points_;
    std::vector<double> along_;
};

class PolygonDrawingTest : public PolygonsTest {
  protected:
    Drawing draw(int flags = MK_DEVICE_POINTS | MK_DEVICE_CURVES | MK_DEVICE_SURFACES)
    {
        Drawing drawing(flags);
        EXPECT_EQ(MKDiscretizeGraphicPlane3(region, carrier, &drawing.device), 0);
        // A triangle that turns the other way would shorten the sum of the normals but not the
        // area. When nothing is drawn, both sides are 0 and the check passes.
        EXPECT_NEAR(std::hypot(drawing.turn[0], drawing.turn[1], drawing.turn[2]), drawing.area, 1e-9 * drawing.area);
        return drawing;
    }
    // Keeps what lies in the box around a centre.
    void clip(const Place& center, double reach)
    {
        // Maps the box to -1 to 1 on each axis: with centre 3 and reach 2, x = 5 becomes 5 / 2 - 3
        // / 2 = 1. The shift stands in elements 12 to 14, so the matrix is stored column by
        // column.
        Numbers<16> matrix{};
        for (int i = 0; i < 3; i++) {
            matrix[5 * i] = 1 / reach;
            matrix[12 + i] = -center[i] / reach;
        }
        matrix[15] = 1;
        auto transfo = MK_NEW(Transfo3);
        ASSERT_EQ(MKSetTransfoDoubleMatrix3(matrix.data(), transfo), 0);
        ASSERT_EQ(MKClipPlaneSubset3(region, carrier, transfo), 0);
    }
};

TEST_F(PolygonDrawingTest, DrawsFacesSidesAndCornersOfAPolygon)
{
    ASSERT_EQ(polygon({{0, 0, 1}, {4, 0, 1}, {4, 1, 1}, {1, 1, 1}, {1, 3, 1}, {0, 3, 1}}), 5);
    const Drawing all = draw();
    EXPECT_NEAR(all.area, 6, 1e-12);
    EXPECT_NEAR(all.border, 14, 1e-12);
    // A corner may be sent more than once, so only a lower limit is checked.
    EXPECT_GE(all.corners, 6);
    // Without flags the device gets no records at all, not even empty primitives.
    EXPECT_EQ(draw(0).records, 0);
    const Drawing faces = draw(MK_DEVICE_SURFACES);
    EXPECT_TRUE(faces.area > 0 && faces.border == 0 && faces.corners == 0);
    EXPECT_EQ(MKDiscretizeGraphicPlane3(region, carrier, nullptr), -1);
    EXPECT_EQ(MKDiscretizeGraphicPlane3(nullptr, carrier, nullptr), -1);

    // Views clip a copy, and the polygon itself stays whole.
    auto whole = MK_NEW(PlaneSubset3);
    ASSERT_EQ(MKCopyPlaneSubset3(region, whole), 0);
    clip({0, 0, 0}, 2); // the long arm and the top are cut off
    // The arm keeps 2 by 1 and the column above it 1 by 1, which makes 3. The cuts are drawn as
    // sides too, hence the border of 8.
    EXPECT_NEAR(draw().area, 3, 1e-12);
    EXPECT_NEAR(draw().border, 8, 1e-12);
    ASSERT_EQ(MKCopyPlaneSubset3(whole, region), 0);
    // Copying a region onto itself must not empty it, and neither may the failed copy from null
    // below.
    ASSERT_EQ(MKCopyPlaneSubset3(region, region), 0);
    EXPECT_NEAR(draw().area, 6, 1e-12);
    EXPECT_EQ(MKCopyPlaneSubset3(nullptr, region), -1);
    EXPECT_NEAR(draw().area, 6, 1e-12);
}

// Of a whole plane the view's box leaves the part above its cross-section on the axis that the plane faces.
TEST_F(PolygonDrawingTest, ClipsPlanesToTheView)
{
    std::uniform_real_distribution<> coordinate(-1, 1);
    for (int run = 0; run < 300; run++) {
        const double a = coordinate(random), b = coordinate(random), c = coordinate(random);
        const double steepest = std::max({std::fabs(a), std::fabs(b), std::fabs(c)});
        ASSERT_EQ(MKSetPlaneDoubleCoordinates3(Numbers<4>{a, b, c, 20 * coordinate(random)}.data(), carrier), 0);
        ASSERT_EQ(MKSetToFullPlaneSubset3(region), 0);
        // From about 1/1024 to 1024, so the clipping can't depend on one fixed scale.
        const double reach = std::exp2(10 * coordinate(random));
        clip({3 * coordinate(random), coordinate(random), coordinate(random)}, reach);
        // A square of side 2 * reach, seen along the steepest axis and stretched by the plane's
        // slope. Neither the plane's offset nor the centre of the box occurs in it: the box
        // doesn't cut along that axis.
        const double expected = 4 * reach * reach * std::hypot(a, b, c) / steepest;
        ASSERT_NEAR(draw().area, expected, 1e-8 * expected) << run;
        // The corners made by clipping aren't corners of the region, so no points are drawn for
        // them.
        EXPECT_EQ(draw().corners, 0);
    }

    ASSERT_EQ(MKCopyPlane3(plane(0, 0, 1, 0), carrier), 0);
    ASSERT_EQ(MKSetToFullPlaneSubset3(region), 0);
    clip({0, 0, 0}, 5);
    EXPECT_NEAR(draw().border, 40, 1e-9);
    ASSERT_EQ(MKGetHalfPlaneByLineAndPoint3(line(point(0, 1, 0), point(1, 2, 0)), point(0, 0, 0), carrier, region), 1);
    clip({0, 0, 0}, 5);
    // The border y = x + 1 enters the box at (-5, -4) and leaves it at (4, 5), which cuts off a
    // triangle with legs of 9: 100 - 40.5 = 59.5.
    EXPECT_NEAR(draw().area, 100 - 9 * 9 / 2., 1e-9);
    // The two legs disappear from the outline and the slanted cut, 9 * sqrt(2) long, takes their
    // place.
    EXPECT_NEAR(draw().border, 40 - 2 * 9 + 9 * std::numbers::sqrt2, 1e-9);

    ASSERT_EQ(MKCopyPlane3(plane(0, 0, 0, 1), carrier), 0); // the plane at infinity
    ASSERT_EQ(MKSetToFullPlaneSubset3(region), 0);
    clip({0, 0, 0}, 5);
    // Clipping the plane at infinity succeeds but leaves nothing to draw.
    EXPECT_EQ(draw().records, 0);
}

} // namespace
