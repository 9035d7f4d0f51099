// Points, lines and planes: coordinates, frames, texts and constructions.

#include "linear/systems.h"
#include "mathkernel/linear_fixture.h"

namespace {

// ---- coordinates

TEST_F(LinearTest, CoordinatesAreKeptAtUnitLengthAndZeroIsRefused)
{
    // At unit length (2, 0, 0, 2) is divided by the square root of 8, so both nonzero numbers
    // become 0.7071, the square root of 0.5. The affine point is still (1, 0, 0), which
    // expectPoint relies on below.
    auto p = point(2, 0, 0, 2);
    Numbers<4> x;
    MKGetPointDoubleCoordinates3(p, x.data());
    EXPECT_DOUBLE_EQ(x[0], std::sqrt(0.5));
    EXPECT_DOUBLE_EQ(x[3], std::sqrt(0.5));

    for (const Numbers<4>& bad : {Numbers<4>{0, 0, 0, 0}, {NAN, 0, 0, 1}, {INFINITY, 0, 0, 1}}) {
        EXPECT_EQ(MKSetPointDoubleCoordinates3(bad.data(), p), -1);
        expectPoint(p, 1, 0, 0); // keeps its value
        auto h = plane(0, 0, 1, 0);
        EXPECT_EQ(MKSetPlaneDoubleCoordinates3(bad.data(), h), -1);
        expectPlane(h, 0, 0, 1, 0);
    }
    EXPECT_EQ(MKSetPointAffineCoordinates3(real(1), real(2), real(3), p), 0);
    // The four coordinates are homogeneous and come back scaled to unit length, so c alone is not
    // 3. Only a quotient such as c / w gives the affine value.
    auto a = real(0), b = real(0), c = real(0), w = real(0);
    EXPECT_EQ(MKGetPointCoordinates3(p, a, b, c, w), 0);
    EXPECT_DOUBLE_EQ(value(c) / value(w), 3);
}

// A result of -1 means a wrong call: a null handle, a handle of another type or a bad count. It
// differs from 0, which the constructions below return when the arguments are valid but have no
// solution.
TEST_F(LinearTest, ForeignAndMissingHandlesFail)
{
    auto p = point(1, 2, 3);
    auto q = point2(1, 2);
    auto l = MK_NEW(Line3);
    // The cast gets a Point2 past the compiler, so the refusal has to come from a check of the
    // object's type at run time.
    EXPECT_EQ(MKCopyPoint3(p, reinterpret_cast<sMKPoint3*>(static_cast<sMKPoint2*>(q))), -1);
    EXPECT_EQ(MKGetLineByTwoPoints3(p, nullptr, l), -1);
    EXPECT_EQ(MKGetLineByTwoPoints3(p, reinterpret_cast<sMKPoint3*>(static_cast<sMKLine3*>(l)), l), -1);
    EXPECT_EQ(MKDestroyLine3(nullptr), -1);
    EXPECT_EQ(MKDestroyPlane3(reinterpret_cast<sMKPlane3*>(static_cast<sMKPoint3*>(p))), -1);
    // The null sits in the last place, so a function must look through the whole array before it
    // can accept it. The first three entries alone would be valid.
    sMKPoint3* some[] = {p, p, p, nullptr};
    EXPECT_EQ(MKGetPointSystemRank3(4, some), -1);
    int index = 0;
    EXPECT_EQ(MKGetNearestPointInArray3(4, some, p, &index), -1);
    EXPECT_EQ(MKGetPointSystemRank3(0, nullptr), -1);
    EXPECT_EQ(MKGetLineByPoints2(-1, nullptr, nullptr), -1);
}

TEST_F(LinearTest, EqualityIgnoresSignAndScale)
{
    // The two limits bracket the tolerance: a difference of 1e-13 still counts as equal, one of
    // 1e-6 does not. The first pair differs by the factor -3, which leaves the point the same.
    EXPECT_EQ(MKArePointsEqual3(point(1, 0, 0, 1), point(-3, 0, 0, -3)), 1);
    EXPECT_EQ(MKArePointsEqual3(point(1, 0, 0, 1), point(1 + 1e-13, 0, 0, 1)), 1);
    EXPECT_EQ(MKArePointsEqual3(point(1, 0, 0, 1), point(1.000001, 0, 0, 1)), 0);
    EXPECT_EQ(MKArePlanesEqual3(plane(1, 2, 3, 4), plane(-2, -4, -6, -8)), 1);
}

// ---- frames. Documents hold places in them, so these are the numbers of stored files.

TEST_F(LinearTest, PlacesOnPlanesAreThoseOfStoredDocuments)
{
    const struct {
        Numbers<4> plane;
        Numbers<3> place;
        Numbers<4> point;
    } cases[] = {
        {{0, 0, 1, 0}, {2, 3, 1}, {2, 3, 0, 1}},      // the origin and the directions of x and y
        {{0, 0, 1, -0.5}, {2, 3, 1}, {2, 3, 0.5, 1}}, // one finite basis point while the plane is near
        {{0, 0, 1, -4}, {2, 3, 1}, {-2, -3, 4, 1}},   // and turned round when it is far
        {{1, 0, 0, -0.5}, {2, 3, 1}, {0.5, 2, 3, 1}},
        {{1, 1, 0, -4}, {0, 0, 1}, {4, 0, 0, 1}},  // two finite points: 0 at the first, 1 at the second,
        {{1, 1, 0, -4}, {1, 0, 1}, {0, 4, 0, 1}},  // and the distance along z
        {{1, 1, 0, -4}, {0, 2, 1}, {4, 0, -2, 1}}, //
        {{1, 1, 1, -4}, {0, 0, 1}, {4, 0, 0, 1}},  // three finite points on the axes
        {{1, 1, 1, -4}, {1, 0, 1}, {0, 4, 0, 1}},
        {{1, 1, 1, -4}, {0, 1, 1}, {0, 0, 4, 1}},
    };
    for (const auto& c : cases) {
        auto h = plane(c.plane[0], c.plane[1], c.plane[2], c.plane[3]);
        auto place = MK_NEW(PlaneParameter3);
        // The place goes in as text, the form in which documents hold it. std::to_wstring writes
        // six decimals, which is exact for the whole numbers in the table but would cut finer
        // values.
        const std::wstring text = L"(" + std::to_wstring(c.place[0]) + L"," + std::to_wstring(c.place[1]) + L"," +
                                  std::to_wstring(c.place[2]) + L")";
        ASSERT_EQ(MKParsePlaneParameter3(place, text.c_str(), nullptr), 0);
        auto found = MK_NEW(Point3);
        ASSERT_EQ(MKGetPointFromPlaneParameter3(place, h, found), 1);
        expectPoint(found, c.point[0], c.point[1], c.point[2], c.point[3]);
    }
}

// A line made from two points measures in units of their distance, with 0 at the first and 1 at
// the second. A line made from a point and a vector, or from coordinates, measures plain length.
TEST_F(LinearTest, PlacesOnLinesAreAffineOrMetric)
{
    const auto placeOf = [&](sMKLine3* line, sMKPoint3* p) {
        auto place = MK_NEW(LineParameter3);
        // This has to be EXPECT: a failing ASSERT returns without a value, which does not compile
        // in a lambda that returns a double.
        EXPECT_EQ(MKGetParameterFromLinePoint3(p, line, place), 1);
        // The parameter is a homogeneous pair, so the place is the quotient of its numbers. It is
        // not finite for a place whose second number is 0.
        const auto& t = mk::mk_ccast<mk::PointOnLineRep>(static_cast<sMKLineParameter3*>(place))->t;
        return t[0] / t[1];
    };
    auto l = line(point(1, 1, 0), point(5, 1, 0));
    EXPECT_NEAR(placeOf(l, point(1, 1, 0)), 0, 1e-14);
    EXPECT_NEAR(placeOf(l, point(5, 1, 0)), 1, 1e-14);
    // From (1, 1, 0) to (5, 1, 0) the distance is 4, and the point is 2 along it: 2 / 4 = 0.5.
    EXPECT_NEAR(placeOf(l, point(3, 1, 0)), 0.5, 1e-14);
    ASSERT_EQ(MKGetLineByPointAndVector3(point(1, 1, 0), vector(4, 0, 0), l), 1);
    // The same point now lies at 2, its distance from the starting point. The vector's length of 4
    // gives only the direction; if it were the unit, this would be 0.5 again.
    EXPECT_NEAR(placeOf(l, point(3, 1, 0)), 2, 1e-14);
    ASSERT_EQ(MKSetLineDoubleCoordinates3(Numbers<6>{0, 0, 3, 0, 0, 0}.data(), l), 0); // the z axis
    // The factor 3 in the coordinates does not stretch the frame: z = 5 has the place 5.
    EXPECT_NEAR(placeOf(l, point(0, 0, 5)), 5, 1e-14);
}

// Every point of a line or plane comes back from its place there, whatever the carrier was made from.
TEST_F(LinearTest, PlacesLeadBackToTheirPoints)
{
    auto found = MK_NEW(Point3);
    for (int round = 0; round < 3000; round++) {
        const auto a = randomPoint(), b = randomPoint(), c = randomPoint();
        const double s = random() % 100 / 10., t = random() % 100 / 10.;
        auto l = line(point(a), point(b));
        auto h = MK_NEW(Plane3);
        ASSERT_EQ(MKGetPlaneByThreePoints3(point(a), point(b), point(c), h), 1);
        // Even rounds keep the frame that came from the points, odd rounds take the one built from
        // bare coordinates, so both kinds are tested on the same sort of input.
        if (round % 2) { // made anew from its coordinates, it has another frame
            Numbers<6> dm;
            Numbers<4> n;
            MKGetLineDoubleCoordinates3(l, dm.data());
            ASSERT_EQ(MKSetLineDoubleCoordinates3(dm.data(), l), 0);
            MKGetPlaneDoubleCoordinates3(h, n.data());
            ASSERT_EQ(MKSetPlaneDoubleCoordinates3(n.data(), h), 0);
        }
        Numbers<4> x, y;
        for (int i = 0; i < 4; i++) {
            // Sums of homogeneous coordinates stay in the span of their points: x = a + s * b lies
            // on the line ab, and y = x + t * c on the plane abc. With s = 0 the point is a
            // itself, and with t = 0 the point of the plane also lies on the line.
            x[i] = a[i] + s * b[i];
            y[i] = x[i] + t * c[i];
        }
        auto onLine = point(x), onPlane = point(y);
        EXPECT_EQ(MKIsPointOnLine3(onLine, l), 1);
        EXPECT_EQ(MKIsPointOnPlane3(onPlane, h), 1);
        EXPECT_EQ(MKIsLineOnPlane3(l, h), 1);
        auto linePlace = MK_NEW(LineParameter3);
        // A place has meaning only together with its carrier's frame, so it is taken and resolved
        // on the same l, after any rebuilding above. The same goes for the plane below.
        ASSERT_EQ(MKGetParameterFromLinePoint3(onLine, l, linePlace), 1);
        ASSERT_EQ(MKGetPointFromLineParameter3(linePlace, l, found), 1);
        ASSERT_EQ(MKArePointsEqual3(found, onLine), 1) << round;
        auto planePlace = MK_NEW(PlaneParameter3);
        ASSERT_EQ(MKGetParameterFromPlanePoint3(onPlane, h, planePlace), 1);
        ASSERT_EQ(MKGetPointFromPlaneParameter3(planePlace, h, found), 1);
        ASSERT_EQ(MKArePointsEqual3(found, onPlane), 1) << round;

        // The same by charts, whose parameters stay within -1 and 1.
        const auto& plane = *mk::mk_ccast<mk::Plane3>(static_cast<sMKPlane3*>(h));
        mk::SurfaceParameter chart;
        double back[4];
        ASSERT_TRUE(plane.getPointParameter(y.data(), chart));
        // The bound has no tolerance: a parameter beyond 1 by a single rounding step fails here.
        EXPECT_LE(std::max(std::fabs(chart.u), std::fabs(chart.v)), 1);
        ASSERT_TRUE(plane.getPointOnSurface(chart.face, chart.u, chart.v, back));
        EXPECT_TRUE(mk::arePointsEqual(mk::Point3(back[0], back[1], back[2], back[3]),
                                       *mk::mk_ccast<mk::Point3>(static_cast<sMKPoint3*>(onPlane))));
    }
}

// Figures on whole coordinates have planes whose numbers are equal but for rounding. A point that is bound to one may
// not jump when its figure is computed again.
TEST_F(LinearTest, RoundingErrorsMoveNoPlaces)
{
    auto place = MK_NEW(PlaneParameter3);
    auto found = MK_NEW(Point3), again = MK_NEW(Point3);
    ASSERT_EQ(MKParsePlaneParameter3(place, L"(2,3,1)", nullptr), 0);
    for (int round = 0; round < 2000; round++) {
        // This gives a whole number from -2 to 2. The conversion to double comes before the
        // subtraction because random generators yield unsigned numbers, from which taking 2 could
        // wrap round.
        const auto whole = [&] { return double(random() % 5) - 2; };
        // The shift is at most 2e-16. Its hardest effect is on zeros, which turn into tiny numbers
        // of either sign: a frame chosen by an exact test for zero or by the sign of such a number
        // would change, and the point would jump.
        const auto about = [&](double x) { return x + 1e-16 * whole(); };
        const double a = whole(), b = whole(), c = whole(), d = whole();
        // Without a normal there is no finite plane, so such draws are left out.
        if (!a && !b && !c) continue;
        ASSERT_EQ(MKGetPointFromPlaneParameter3(place, plane(a, b, c, d), found), 1);
        ASSERT_EQ(MKGetPointFromPlaneParameter3(place, plane(about(a), about(b), about(c), about(d)), again), 1);
        ASSERT_EQ(MKArePointsEqual3(found, again), 1) << a << " " << b << " " << c << " " << d;
    }
}

// The plane is covered by three square faces, glued along their sides. Each side is walked at two
// values of t, and the same point must come out when it is computed from the neighbouring face.
TEST(Charts, NeighboursMeetAtTheirSides)
{
    // What lies beyond the sides u = -1, u = 1, v = -1 and v = 1 of a face: 16 * neighbouring face + 4 * (1 when the
    // side runs the other way there) + side of the neighbour.
    const int neighbours[3][4] = {{22, 19, 36, 33}, {38, 35, 4, 1}, {6, 3, 20, 17}};
    // For example, face 0 at side 0 has 22 = 16 * 1 + 4 * 1 + 2: beyond u = -1 lies face 1 at its
    // side v = -1, run the other way. So (-1, 0.2) on face 0 is (-0.2, -1) on face 1.
    for (int face = 0; face < 3; face++)
        for (int side = 0; side < 4; side++)
            for (const double t : {-0.7, 0.2}) {
                // Sides 0 and 1 hold u fixed and let t run along v; sides 2 and 3 do the reverse.
                // Odd sides lie at 1, even ones at -1. The two values of t are not mirror images,
                // so a wrong direction shows.
                const auto corner = [](int side, double t) {
                    const double end = side % 2 ? 1 : -1;
                    return side < 2 ? mk::Vec2{end, t} : mk::Vec2{t, end};
                };
                const int code = neighbours[face][side];
                const auto here = corner(side, t), there = corner(code % 4, code & 4 ? -t : t);
                const auto a = mk::convertPToYOnPlane(face, here[0], here[1]);
                const auto b = mk::convertPToYOnPlane(code / 16, there[0], there[1]);
                EXPECT_TRUE(mk::arePointsEqual(mk::Point2(*a), mk::Point2(*b))) << face << " " << side;
            }
    mk::CurveParameter place;
    // Both numbers are equally large here, and the tie goes to edge 0. Callers that store the edge
    // depend on that choice.
    EXPECT_TRUE(mk::convertYToPOnLine({1, -1}, place));
    EXPECT_EQ(place.edge, 0);
    EXPECT_EQ(place.t, -1);
    EXPECT_TRUE(mk::convertYToPOnLine({0.5, -1}, place));
    EXPECT_EQ(place.edge, 1);
    // The quotient 0.5 / -1 would be -0.5, so on this edge the parameter has the opposite sign.
    EXPECT_EQ(place.t, 0.5);
    // A pair this close to (0, 0) has no usable direction and is refused, as is an edge number
    // other than 0 and 1 in the next line.
    EXPECT_FALSE(mk::convertYToPOnLine({1e-13, 1e-13}, place));
    EXPECT_FALSE(mk::convertPToYOnLine(2, 0));
}

// ---- texts

template <class Handle> std::wstring rewritten(const std::wstring& text, Handle* handle,
                                               int (*parse)(Handle*, const wchar_t*, const wchar_t**),
                                               int (*serialize)(Handle*, sMKOutStream*))
{
    const wchar_t* end = nullptr;
    // A failed parse must leave end at the start of the text, so that a caller can try something
    // else there. The two results differ so that a failing test shows which rule was broken.
    if (parse(handle, text.c_str(), &end) != 0) return end == text.c_str() ? L"refused" : L"refused, but moved on";
    std::wstring result;
    // The lambda captures nothing; the string reaches it through the void pointer, which is the
    // second member. Pieces come with a length and are appended by it, without looking for a
    // terminating zero.
    sMKOutStream sink{
        [](void* out, const wchar_t* piece, int length) { static_cast<std::wstring*>(out)->append(piece, length); },
        &result};
    serialize(handle, &sink);
    // What the parser left unread is appended, so the expected text also shows where parsing
    // stopped, as with " and more".
    return result + end;
}

TEST_F(LinearTest, TextsAreThoseOfStoredDocuments)
{
    // Finite points are written with the last coordinate 1, points at infinity with it 0. Blanks
    // are accepted after a comma but not before one, and a missing number or bracket refuses the
    // whole text.
    const struct {
        const wchar_t *text, *written;
    } points[] = {
        {L"(1,2,3,1)", L"(1,2,3,1)"},
        {L"(2,4,6,2) and more", L"(1,2,3,1) and more"},
        {L"(10,20,30,1)", L"(10.000000000000002,20.000000000000004,30,1)"}, // kept at unit length
        {L"(1, 0,\t0,0)", L"(1,0,0,0)"},
        {L"(0,0,0,0)", L"refused"},
        {L"(1,2,3)", L"refused"},
        {L"(1 ,2,3,1)", L"refused"},
        {L"(1,2,3,1", L"refused"},
        {L"", L"refused"},
    };
    // One handle serves all rows. The last accepted text is (1, 0,\t0,0), and five refused ones
    // follow it, so the check at the end of this test still finds that point at infinity.
    auto p3 = MK_NEW(Point3);
    for (const auto& c : points)
        EXPECT_EQ(rewritten<sMKPoint3>(c.text, p3, MKParsePoint3, MKSerializePoint3), c.written);
    auto p2 = MK_NEW(Point2);
    EXPECT_EQ(rewritten<sMKPoint2>(L"(0.5,0.25,1)", p2, MKParsePoint2, MKSerializePoint2), L"(0.5,0.25,1)");
    auto p1 = MK_NEW(Point1);
    EXPECT_EQ(rewritten<sMKPoint1>(L"(3,2)", p1, MKParsePoint1, MKSerializePoint1), L"(1.5,1)");
    auto t = MK_NEW(LineParameter2);
    EXPECT_EQ(rewritten<sMKLineParameter2>(L"(1,-0.5)x", t, MKParseLineParameter2, MKSerializeLineParameter2),
              L"(1,-0.5)x");
    // The first number is an edge and has to be whole; the second is the parameter on it.
    EXPECT_EQ(rewritten<sMKLineParameter2>(L"(1.5,0)", t, MKParseLineParameter2, MKSerializeLineParameter2),
              L"refused");
    auto h = MK_NEW(Plane3);
    // The length is brought to 1 but the sign stays, although planes of opposite sign compare as
    // equal. A plane's sign tells the side its normal points to.
    EXPECT_EQ(rewritten<sMKPlane3>(L"(0,0,-2,0)", h, MKParsePlane3, MKSerializePlane3), L"(0,0,-1,0)");
    auto l = MK_NEW(Line3); // the sign is the line's orientation
    EXPECT_EQ(rewritten<sMKLine3>(L"(0,0,-2,0,0,0)", l, MKParseLine3, MKSerializeLine3), L"(0,0,-1,0,0,0)");
    expectPoint(p3, 1, 0, 0, 0); // a refused text changes nothing
}

// A document that is opened and saved again is the same document.
TEST_F(LinearTest, TextsStayTheSameWhenTheyAreReadAgain)
{
    // The object is written, read back into itself and written again, and the two texts are
    // compared. That is stricter than comparing objects, whose equality has a tolerance. A failing
    // ASSERT leaves only this lambda, not the test.
    const auto expectStable = []<class Handle>(Handle* object, auto write, auto read) {
        const std::wstring text = textOf(write, object);
        ASSERT_EQ(read(object, text.c_str(), nullptr), 0);
        EXPECT_EQ(textOf(write, object), text);
    };
    auto onLine = MK_NEW(LineParameter3);
    auto onPlane = MK_NEW(PlaneParameter3);
    auto plane = MK_NEW(Plane3);
    for (int i = 0; i < 300; i++) {
        const auto p = point(randomPoint()), q = point(randomPoint()), r = point(randomPoint());
        // The qualified name is needed because the new variable already hides the helper of the
        // same name in its own initializer.
        const auto line = LinearTest::line(p, q);
        ASSERT_EQ(MKGetPlaneByThreePoints3(p, q, r, plane), 1);
        ASSERT_EQ(MKGetParameterFromLinePoint3(p, line, onLine), 1);
        ASSERT_EQ(MKGetParameterFromPlanePoint3(q, plane, onPlane), 1);
        // The casts give plain pointers, from which the template lambda can deduce its Handle.
        expectStable(static_cast<sMKLine3*>(line), MKSerializeLine3, MKParseLine3);
        expectStable(static_cast<sMKPlane3*>(plane), MKSerializePlane3, MKParsePlane3);
        expectStable(static_cast<sMKLineParameter3*>(onLine), MKSerializeLineParameter3, MKParseLineParameter3);
        expectStable(static_cast<sMKPlaneParameter3*>(onPlane), MKSerializePlaneParameter3, MKParsePlaneParameter3);
    }
}

// A stored place is an edge and a number, so its point depends on the basis that is derived from
// the line's coordinates. If that basis changed, stored points would move along their lines.
TEST_F(LinearTest, LineOfThePlaneHasTheBasisOfStoredPlaces)
{
    const struct {
        const wchar_t* text;
        Numbers<3> atZero[2]; // on its two edges
    } cases[] = {{L"(1,0,0)", {{0, 1, 0}, {0, 0, 1}}}, {L"(0,1,0)", {{-1, 0, 0}, {0, 0, 1}}}};
    for (const auto& c : cases) {
        auto l = MK_NEW(Line2);
        ASSERT_EQ(MKParseLine2(l, c.text, nullptr), 0);
        for (int edge = 0; edge < 2; edge++) {
            Numbers<3> x;
            ASSERT_TRUE(mk::mk_ccast<mk::Line2>(static_cast<sMKLine2*>(l))->getPointOnCurve(edge, 0, x.data()));
            // The numbers are compared one by one, not as points, because the sign matters: (-1,
            // 0, 0) and (1, 0, 0) are the same point but different basis vectors.
            for (int i = 0; i < 3; i++) EXPECT_NEAR(x[i], c.atZero[edge][i], 1e-15);
        }
        auto place = MK_NEW(LineParameter2);
        auto p = point2(7, 7);
        // The text (2,0) is well formed and is accepted. That there is no edge 2 shows only when
        // the place is resolved on a line, which gives 0 and leaves p at (7, 7).
        ASSERT_EQ(MKParseLineParameter2(place, L"(2,0)", nullptr), 0);
        EXPECT_EQ(MKGetPointFromLineParameter2(place, l, p), 0);
        EXPECT_EQ(MKArePointsEqual2(p, point2(7, 7)), 1);
    }
}

// ---- constructions in the plane

TEST_F(LinearTest, PlaneLinesAndPoints)
{
    auto l = MK_NEW(Line2), m = MK_NEW(Line2);
    auto p = MK_NEW(Point2);
    ASSERT_EQ(MKGetLineByTwoPoints2(point2(0, 0), point2(0, 5), l), 1);
    ASSERT_EQ(MKGetLineByTwoPoints2(point2(1, 0), point2(1, 5), m), 1);
    ASSERT_EQ(MKGetPointByTwoLines2(l, m, p), 1);
    // The parallels x = 0 and x = 1 meet at infinity in the direction of y, which is a valid
    // result and not a failure.
    EXPECT_EQ(MKArePointsEqual2(p, point2(0, 1, 0)), 1);
    EXPECT_EQ(MKGetPointByTwoLines2(l, l, p), 0);
    ASSERT_EQ(MKGetPointAtInfinity2(l, p), 1);
    EXPECT_EQ(MKArePointsEqual2(p, point2(0, 1, 0)), 1);
    EXPECT_EQ(MKGetPolarPointAtInfinity2(l, p), 0);
    ASSERT_EQ(MKGetMiddleOfTwoPoints2(point2(1, 2), point2(3, 6, 1), p), 1);
    EXPECT_EQ(MKArePointsEqual2(p, point2(2, 4)), 1);
    auto v = MK_NEW(Vector2);
    MKSetVectorDoubleCoordinates2(Numbers<2>{1, 1}.data(), v);
    ASSERT_EQ(MKGetLineByPointAndVector2(point2(1, 0), v, l), 1);
    EXPECT_EQ(MKIsPointOnLine2(point2(3, 2), l), 1);
    // The point (2, 4, 2) is (1, 2) in affine coordinates, so adding (1, 1) gives (2, 3). Adding
    // the vector to the raw numbers would be wrong.
    ASSERT_EQ(MKGetPointSumOfPointAndVector2(point2(2, 4, 2), v, p), 1);
    EXPECT_EQ(MKArePointsEqual2(p, point2(2, 3)), 1);

    auto a = point2(0, 0), b = point2(1, 1), c = point2(2, 2), d = point2(2, 3);
    // The first four lie on y = x, with a twice, and d = (2, 3) is off it. So four points give a
    // line, all five give none and leave l as it was, and the first two give none because they
    // coincide.
    sMKPoint2* points[] = {a, a, b, c, d};
    EXPECT_EQ(MKGetLineByPoints2(4, points, l), 1);
    EXPECT_EQ(MKIsPointOnLine2(point2(5, 5), l), 1);
    EXPECT_EQ(MKGetLineByPoints2(5, points, l), 0);
    EXPECT_EQ(MKIsPointOnLine2(point2(5, 5), l), 1);
    EXPECT_EQ(MKGetLineByPoints2(2, points, l), 0);
    EXPECT_EQ(MKGetPointSystemRank2(4, points), 2);
    EXPECT_EQ(MKGetPointSystemRank2(5, points), 3);

    auto x = MK_NEW(Line2), y = MK_NEW(Line2), diagonal = MK_NEW(Line2);
    MKSetLineDoubleCoordinates2(Numbers<3>{1, 0, 0}.data(), x);
    MKSetLineDoubleCoordinates2(Numbers<3>{0, 1, 0}.data(), y);
    MKSetLineDoubleCoordinates2(Numbers<3>{1, 1, 0}.data(), diagonal);
    // The first three pass through the origin, while m is still the line x = 1 from above. A
    // single line fixes no point, and lines through one point have rank 2 however many there are.
    sMKLine2* lines[] = {x, y, diagonal, m};
    EXPECT_EQ(MKGetPointByLines2(3, lines, p), 1);
    EXPECT_EQ(MKArePointsEqual2(p, a), 1);
    EXPECT_EQ(MKGetPointByLines2(4, lines, p), 0);
    EXPECT_EQ(MKGetPointByLines2(1, lines, p), 0);
    EXPECT_EQ(MKGetLineSystemRank2(4, lines), 3);
    EXPECT_EQ(MKGetLineSystemRank2(3, lines), 2);
    EXPECT_EQ(MKGetLineSystemRank2(2, lines), 2);
    sMKLine2* same[] = {x, x};
    EXPECT_EQ(MKGetLineSystemRank2(2, same), 1);
}

// ---- constructions in space

TEST_F(LinearTest, LinesRunFromTheFirstPointToTheSecond)
{
    auto l = line(point(0, 0, 0), point(2, 0, 0));
    Numbers<6> dm;
    MKGetLineDoubleCoordinates3(l, dm.data());
    EXPECT_DOUBLE_EQ(dm[0], -1); // coordinates look back
    auto p = MK_NEW(Point3);
    ASSERT_EQ(MKGetPointAtInfinity3(l, p), 1);
    // The sign is read from the raw coordinate because comparing points would ignore it. It has to
    // be positive: the direction runs from the first point to the second, against the line's own
    // coordinates.
    EXPECT_GT(mk::mk_ccast<mk::Point3>(static_cast<sMKPoint3*>(p))->x[0], 0);
    // The starting point need not lie on the line, which only lends its direction: (1, 5, 0) moved
    // by 3 along x is (4, 5, 0).
    ASSERT_EQ(MKGetPointOnLineFromPointAndArcLength3(l, point(1, 5, 0), real(3), p), 1);
    expectPoint(p, 4, 5, 0);
    EXPECT_EQ(MKGetPointOnLineFromPointAndArcLength3(l, point(1, 0, 0, 0), real(3), p), 0);
}

// Joining and meeting undo each other, and an output may be one of the inputs.
TEST_F(LinearTest, JoinsAndMeetsOfRandomPoints)
{
    for (int round = 0; round < 2000; round++) {
        auto a = point(randomPoint()), b = point(randomPoint()), c = point(randomPoint()), d = point(randomPoint());
        auto abc = MK_NEW(Plane3), abd = MK_NEW(Plane3), acd = MK_NEW(Plane3), again = MK_NEW(Plane3);
        auto ab = line(a, b), found = MK_NEW(Line3);
        auto x = MK_NEW(Point3);
        ASSERT_EQ(MKGetPlaneByThreePoints3(a, b, c, abc), 1);
        ASSERT_EQ(MKGetPlaneByLineAndPoint3(d, ab, abd), 1);
        ASSERT_EQ(MKGetPlaneByTwoCoplanarLines3(line(a, c), line(c, d), acd), 1);
        // All three planes were built through a, so a is their common point. In the same way abc
        // and abd share the line ab, and acd cuts ab in a.
        ASSERT_EQ(MKGetPointByThreePlanes3(abc, abd, acd, x), 1);
        EXPECT_EQ(MKArePointsEqual3(x, a), 1);
        ASSERT_EQ(MKGetLineByTwoPlanes3(abc, abd, found), 1);
        EXPECT_EQ(MKAreLinesEqual3(found, ab), 1);
        ASSERT_EQ(MKGetPointByLineAndPlane3(acd, ab, x), 1);
        EXPECT_EQ(MKArePointsEqual3(x, a), 1);
        EXPECT_EQ(MKAreLinesCoplanar3(ab, line(b, c)), 1);
        ASSERT_EQ(MKGetPointByTwoCoplanarLines3(ab, line(b, c), x), 1);
        EXPECT_EQ(MKArePointsEqual3(x, b), 1);
        // Four random points do not lie in one plane, so ab and cd pass each other without
        // meeting.
        EXPECT_EQ(MKAreLinesCoplanar3(ab, line(c, d)), 0);
        EXPECT_EQ(MKGetPointByTwoCoplanarLines3(ab, line(c, d), x), 0);

        ASSERT_EQ(MKCopyPlane3(abc, again), 0);
        ASSERT_EQ(MKGetLineByTwoPoints3(a, b, ab), 1);
        if (MKGetMiddleOfTwoPoints3(a, b, x) == 1) { // unless both are at infinity
            EXPECT_EQ(MKIsPointOnLine3(x, ab), 1);
            // Here a is both input and output and is overwritten, so this has to follow the checks
            // that need the first point. The result must equal x, computed before into a handle of
            // its own.
            EXPECT_EQ(MKGetMiddleOfTwoPoints3(a, b, a), 1);
            EXPECT_EQ(MKArePointsEqual3(a, x), 1);
        }
        EXPECT_EQ(MKArePlanesEqual3(again, abc), 1);
    }
}

// The order of the points decides the normal's sign. Since comparing planes ignores the sign, the
// third coordinate is read directly; swapping two points must flip it.
TEST_F(LinearTest, NormalsShowWhereThePointsTurnCounterClockwise)
{
    auto h = MK_NEW(Plane3);
    Numbers<4> n;
    ASSERT_EQ(MKGetPlaneByThreePoints3(point(0, 0, 2), point(1, 0, 2), point(0, 1, 2), h), 1);
    MKGetPlaneDoubleCoordinates3(h, n.data());
    EXPECT_GT(n[2], 0);
    ASSERT_EQ(MKGetPlaneByThreePoints3(point(0, 0, 2), point(0, 1, 2), point(1, 0, 2), h), 1);
    MKGetPlaneDoubleCoordinates3(h, n.data());
    EXPECT_LT(n[2], 0);
}

// Parallels count as meeting: the result is 1, with a point or line at infinity. Only coinciding
// elements, or the plane at infinity itself, give 0.
TEST_F(LinearTest, ParallelElementsMeetAtInfinity)
{
    auto l = MK_NEW(Line3), k = MK_NEW(Line3);
    auto p = MK_NEW(Point3);
    ASSERT_EQ(MKGetLineByTwoPlanes3(plane(0, 0, 1, 0), plane(0, 0, 1, -1), l), 1);
    ASSERT_EQ(MKGetLineAtInfinity3(plane(0, 0, 2, 7), k), 1);
    // Both planes at the first call and 2z + 7 = 0 are parallel to z = 0, so they share one line
    // at infinity. It is also the polar of the z axis, as it holds the directions at right angles
    // to it.
    EXPECT_EQ(MKAreLinesEqual3(l, k), 1);
    ASSERT_EQ(MKGetPolarLineAtInfinity3(line(point(0, 0, 0), point(0, 0, 1)), k), 1);
    EXPECT_EQ(MKAreLinesEqual3(l, k), 1);
    EXPECT_EQ(MKGetLineAtInfinity3(plane(0, 0, 0, 1), k), 0);
    // The plane is the first argument here, the line the second.
    ASSERT_EQ(MKGetPointByLineAndPlane3(plane(0, 0, 1, 0), line(point(0, 0, 1), point(1, 0, 1)), p), 1);
    expectPoint(p, 1, 0, 0, 0);
    ASSERT_EQ(MKGetPolarPointAtInfinity3(plane(1, 2, 2, 5), p), 1);
    expectPoint(p, 1, 2, 2, 0);
    ASSERT_EQ(MKGetPolarPointAtInfinityOnPlane3(plane(0, 0, 1, 0), line(point(0, 0, 0), point(1, 0, 0)), p), 1);
    expectPoint(p, 0, 1, 0, 0);
    auto h = MK_NEW(Plane3);
    auto one = line(point(0, 0, 0), point(1, 0, 0)), other = line(point(0, 2, 0), point(1, 2, 0));
    ASSERT_EQ(MKGetPlaneByTwoCoplanarLines3(one, other, h), 1);
    expectPlane(h, 0, 0, 1, 0);
    // Far planes keep their line at infinity, too.
    ASSERT_EQ(MKGetLineAtInfinity3(plane(1, 1, 1, -30000), l), 1);
    ASSERT_EQ(MKGetLineByTwoPlanes3(plane(1, 1, 1, 0), plane(1, 1, 1, -1), k), 1);
    EXPECT_EQ(MKAreLinesEqual3(l, k), 1);
}

// The outputs l, h and p start with known values, and each group of failing calls is followed by a
// check that its output still holds them. A function may therefore write its output only once it
// is sure of a result.
TEST_F(LinearTest, DegenerateConstructionsLeaveTheirOutputAlone)
{
    auto o = point(0, 0, 0), a = point(1, 0, 0), b = point(2, 0, 0), c = point(0, 1, 0);
    auto l = line(o, c), x = line(o, a);
    auto h = plane(1, 2, 3, 4), z = plane(0, 0, 1, 0);
    auto p = point(7, 8, 9);
    EXPECT_EQ(MKGetLineByTwoPoints3(a, a, l), 0);
    EXPECT_EQ(MKGetLineByPointAndVector3(a, vector(0, 0, 0), l), 0);
    EXPECT_EQ(MKGetLineByTwoPlanes3(z, z, l), 0);
    EXPECT_EQ(MKAreLinesEqual3(l, line(o, c)), 1);
    EXPECT_EQ(MKGetPlaneByThreePoints3(o, a, b, h), 0);
    EXPECT_EQ(MKGetPlaneByLineAndPoint3(b, x, h), 0);
    EXPECT_EQ(MKGetPlaneByTwoCoplanarLines3(x, x, h), 0);
    EXPECT_EQ(MKGetPlanePerpendicularToLineByPoint3(x, point(1, 0, 0, 0), h), 0);
    EXPECT_EQ(MKGetBisectorPlaneByThreePoints3(o, a, a, h), 0);
    // Seen from the vertex o, both a and b lie in the direction of x, so the angle is zero. Points
    // on opposite sides of the vertex do have a bisector, as the next test shows.
    EXPECT_EQ(MKGetBisectorPlaneByThreePoints3(a, o, b, h), 0); // on one side of the vertex
    expectPlane(h, 1, 2, 3, 4);
    EXPECT_EQ(MKGetPointByLineAndPlane3(z, x, p), 0);
    EXPECT_EQ(MKGetPointByThreePlanes3(z, z, h, p), 0);
    EXPECT_EQ(MKGetPointByTwoCoplanarLines3(x, x, p), 0);
    EXPECT_EQ(MKGetMiddleOfTwoPoints3(point(1, 0, 0, 0), point(-1, 0, 0, 0), p), 0);
    expectPoint(p, 7, 8, 9);
}

TEST_F(LinearTest, PerpendicularAndBisectorPlanes)
{
    auto h = MK_NEW(Plane3);
    ASSERT_EQ(MKGetPlanePerpendicularToLineByPoint3(line(point(0, 0, 0), point(1, 2, 3)), point(1, 1, 1), h), 1);
    // The normal is the line's direction (1, 2, 3), and 1 + 2 + 3 = 6 at the point (1, 1, 1) gives
    // the last coordinate -6.
    expectPlane(h, 1, 2, 3, -6);
    // Parallel planes meet at infinity, in a line that has no direction but rounding errors.
    auto infinity = MK_NEW(Line3);
    ASSERT_EQ(MKGetLineByTwoPlanes3(plane(0.51, 0.39, 0.77, -0.05), plane(0.51 / 3, 0.39 / 3, 0.77 / 3, 2), infinity),
              1);
    EXPECT_EQ(MKGetPlanePerpendicularToLineByPoint3(infinity, point(1, 1, 1), h), 0);
    // The second point is the vertex. The distances 5 and 1 do not matter, only the directions x
    // and y, whose bisector lies in x - y = 0.
    ASSERT_EQ(MKGetBisectorPlaneByThreePoints3(point(5, 0, 0), point(0, 0, 0), point(0, 1, 0), h), 1);
    expectPlane(h, 1, -1, 0, 0);
    ASSERT_EQ(MKGetBisectorPlaneByThreePoints3(point(-5, 0, 0), point(1, 0, 0), point(9, 0, 0), h), 1);
    // The plane passes through the vertex at x = 1, not through the midpoint of the outer points
    // at x = 2.
    expectPlane(h, 1, 0, 0, -1);
    // A vertex at infinity: midway between the parallel lines.
    ASSERT_EQ(MKGetBisectorPlaneByThreePoints3(point(0, 0, 0), point(1, 0, 0, 0), point(3, 4, 0), h), 1);
    // The parallels in the direction of x run through the two points at y = 0 and y = 4, so the
    // plane is y = 2.
    expectPlane(h, 0, 1, 0, -2);
}

TEST_F(LinearTest, RankOfPoints)
{
    auto o = point(0, 0, 0), a = point(0, 1, 0), b = point(0, 2, 0), c = point(0, 0, 3), d = point(1, 0, 0);
    sMKPoint3* points[] = {o, o, a, b, c, d, d};
    // Here o, o and a span just a line, yet the answer is the number of points, 3. With four
    // points the rank is really computed, and o, o, a, b give 2.
    EXPECT_EQ(MKGetPointSystemRank3(3, points), 3); // few points count as independent
    EXPECT_EQ(MKGetPointSystemRank3(4, points), 2);
    EXPECT_EQ(MKGetPointSystemRank3(5, points), 3);
    EXPECT_EQ(MKGetPointSystemRank3(7, points), 4);
}

// A projective map keeps incidence: the images of c, b and the line must lie on the images of the
// plane and line they belong to. This ties together the separate overloads of apply for points,
// lines and planes.
TEST_F(LinearTest, ImagesAreThoseOfTheirPoints)
{
    std::uniform_real_distribution<> entry(-2, 2);
    for (int round = 0; round < 500; round++) {
        double m[16];
        for (double& x : m) x = entry(random);
        const auto made = [&] {
            const auto x = randomPoint();
            return mk::Point3(x[0], x[1], x[2], x[3]);
        };
        const mk::Point3 a = made(), b = made(), c = made();
        const auto plane = mk::apply(m, *mk::planeByThreePoints(a, b, c));
        const auto line = mk::apply(m, *mk::lineByTwoPoints(a, b));
        ASSERT_TRUE(plane && line);
        EXPECT_TRUE(mk::isPointOnPlane(*mk::apply(m, c), *plane));
        EXPECT_TRUE(mk::isPointOnLine(*mk::apply(m, b), *line));
        EXPECT_TRUE(mk::isLineOnPlane(*line, *plane));
    }
}

} // namespace
