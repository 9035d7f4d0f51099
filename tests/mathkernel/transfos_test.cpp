/*
 * Checks transformations of space and plane, from their construction to the images of points,
 * lines, planes, circles and spheres, and then inversions. A test fills the fixture's
 * transformation through a construction, and image() and expectImage() apply it to points, so they
 * speak of the latest one built. Expected places are worked out by hand or taken from points known
 * to lie on the figure. The inversion tests leave that shared transformation aside and compare the
 * kernel's figures with a formula of their own. Across the constructions 0 mostly stands for input
 * that has no such result and -1 for a refused argument.
 */
#include "linear/transfo3.h"
#include "linear/vectors.h"
#include "quadrics/quadric3.h"
#include "solids.h"
#include <random>

class TransfosTest : public SolidTest {
  protected:
    // Each construction overwrites these handles, so images that are needed later must be taken
    // before the next one.
    Owned<sMKTransfo3> transfo = MK_NEW(Transfo3);
    Owned<sMKTransfo2> transfo2 = MK_NEW(Transfo2);

    static Owned<sMKLine3> line(const Vec3& through, const Vec3& direction)
    {
        auto line = MK_NEW(Line3);
        EXPECT_EQ(MKGetLineByPointAndVector3(pointAt(through), vectorOf(direction), line), 1);
        return line;
    }
    // The plane of all p with dot(normal, p) = height, which is why the last coordinate is
    // -height. The normal needn't have length 1: normal (2,0,0) with height 2 is the plane x = 1.
    static Owned<sMKPlane3> plane(const Vec3& normal, double height)
    {
        auto plane = MK_NEW(Plane3);
        const double h[] = {normal[0], normal[1], normal[2], -height};
        EXPECT_EQ(MKSetPlaneDoubleCoordinates3(h, plane), 0);
        return plane;
    }
    // Divides by the weight to get plain coordinates, so the point must be finite.
    static Vec3 place(sMKPoint3* point)
    {
        double x[4];
        MKGetPointDoubleCoordinates3(point, x);
        EXPECT_TRUE(mk::hnormalize(4, x));
        return mk::xyz(x);
    }
    Vec3 image(const Vec3& p)
    {
        auto image = MK_NEW(Point3);
        EXPECT_EQ(MKGetPointImage3(transfo, pointAt(p), image), 1);
        return place(image);
    }
    // The tolerance is absolute, which suits the small coordinates used here but would be too
    // strict for large ones.
    void expectImage(const Vec3& p, const Vec3& expected)
    {
        const Vec3 found = image(p);
        EXPECT_LT(length(found - expected), 1e-12) << found[0] << " " << found[1] << " " << found[2];
    }
};

TEST_F(TransfosTest, ConstructionsMovePointsAsTheySay)
{
    // The step from the first point to the second is (3,4,0), which takes (1,1,1) to (4,5,1).
    EXPECT_EQ(MKGetTranslationByTwoPoints3(pointAt({1, 2, 3}), pointAt({4, 6, 3}), transfo), 1);
    expectImage({1, 1, 1}, {4, 5, 1});
    EXPECT_EQ(MKGetDilationByCenterAndFactor3(pointAt({1, 1, 1}), real(2), transfo), 1);
    expectImage({2, 1, 1}, {3, 1, 1});
    EXPECT_EQ(MKGetPointReflectionByCenter3(pointAt({1, 0, 0}), transfo), 1);
    expectImage({3, 0, 0}, {-1, 0, 0});
    // The plane is x = 1, so x = 3 goes to 2 - 3 = -1 and the other coordinates stay.
    EXPECT_EQ(MKGetPlaneReflectionByPlane3(plane({2, 0, 0}, 2), transfo), 1);
    expectImage({3, 5, 7}, {-1, 5, 7});
    // This is a half turn about the line y = 1, z = 0: y becomes 2 - y and z becomes -z.
    EXPECT_EQ(MKGetLineReflectionByAxis3(line({0, 1, 0}, {1, 0, 0}), transfo), 1);
    expectImage({0, 2, 0}, {0, 0, 0});
    expectImage({4, 1, 5}, {4, 1, -5});

    // Angles turn about the line's own direction, which runs against that of its vector.
    const auto axis = line({0, 0, 0}, {0, 0, 1});
    double direction[6];
    MKGetLineDoubleCoordinates3(axis, direction);
    // The sign is read back from the line, so that the expected places hold whichever way its
    // direction runs.
    const double way = direction[2] > 0 ? 1 : -1;
    // With the flags false and true, 90 means degrees. With true and false below, the angle is in
    // radians and the turn goes the other way.
    EXPECT_EQ(MKGetRotationByAxisAndAngle3(axis, real(90), false, true, transfo), 1);
    expectImage({1, 0, 2}, {0, way, 2});
    EXPECT_EQ(MKGetRotationByAxisAndAngle3(axis, real(mk::PI / 2), true, false, transfo), 1);
    expectImage({1, 0, 2}, {0, -way, 2});
    // Just the angle between the two points around the axis counts. They differ in height and in
    // distance from it, yet give a quarter turn from x to y, whichever way the axis runs.
    EXPECT_EQ(MKGetRotationByAxisAndPoints3(axis, pointAt({1, 0, 0}), pointAt({0, 5, 3}), transfo), 1);
    expectImage({2, 0, 1}, {0, 2, 1});
}

TEST_F(TransfosTest, DegenerateConstructionsAnswerZero)
{
    // The weight 0 puts the first point at infinity, where it can serve neither as a target nor as
    // a centre.
    const auto infinite = pointAt({1, 2, 3}, 0), finite = pointAt({1, 2, 3});
    const auto axis = line({0, 0, 0}, {0, 0, 1});
    EXPECT_EQ(MKGetTranslationByTwoPoints3(finite, infinite, transfo), 0);
    // After the failed construction the handle still reads as the identity.
    EXPECT_EQ(textOf(MKSerializeTransfo3, (sMKTransfo3*)transfo), L"((1,0,0,0),(0,1,0,0),(0,0,1,0),(0,0,0,1))");
    EXPECT_EQ(MKGetDilationByCenterAndFactor3(finite, real(0), transfo), 0);
    EXPECT_EQ(MKGetDilationByCenterAndFactor3(infinite, real(2), transfo), 0);
    EXPECT_EQ(MKGetPointReflectionByCenter3(infinite, transfo), 0);
    EXPECT_EQ(MKGetPlaneReflectionByPlane3(plane({0, 0, 0}, 1), transfo), 0);
    // A point on the axis has no direction away from it, so no angle can be measured.
    EXPECT_EQ(MKGetRotationByAxisAndPoints3(axis, pointAt({0, 0, 4}), finite, transfo), 0);
    EXPECT_EQ(MKGetRotationByAxisAndAngle3(axis, nullptr, true, true, transfo), -1);
    EXPECT_EQ(MKGetTranslationByVector3(vectorOf({1, 2, 3}), nullptr), -1);
}

TEST_F(TransfosTest, SimilitudesCarryTrianglesExactly)
{
    // The fixed seed makes every run of the test draw from the same sequence.
    std::mt19937 random(4);
    std::normal_distribution<double> normal;
    const auto any = [&] { return Vec3{normal(random), normal(random), normal(random)}; };
    for (int round = 0; round < 300; round++) {
        // Turns of every size, down to far less than a millionth of a degree.
        const auto axis = line(any(), any());
        // Every third round takes a random angle of ordinary size. The others take a power of ten
        // between 1 and 1e-15; round 7, for example, gives 1e-7.
        const double angle = round % 3 ? std::pow(10.0, -(round % 16)) : 3 * normal(random);
        ASSERT_EQ(MKGetRotationByAxisAndAngle3(axis, real(angle), true, true, transfo), 1);
        // Equal factors along the axes keep the transformation a similitude, here of ratio 2.
        MKConcatScale3(transfo, vectorOf({2, 2, 2}));
        std::vector<Vec3> from{any(), any(), any()}, to;
        // A fourth point, in general off the triangle's plane. A mirrored solution would carry the
        // three corners just as well, but would put this one on the wrong side.
        const Vec3 other = any();
        // The images must be taken now, because the reconstruction below overwrites the
        // transformation that they come from.
        for (const Vec3& p : from) to.push_back(image(p));
        const Vec3 expected = image(other);
        ASSERT_EQ(MKGetSimilitudeByTwoTriangles3(Points(from), Points(to), transfo), 1);
        // The bound comes to 1e-11 times one plus the size of the image.
        for (int i = 0; i < 3; i++) EXPECT_LT(length(image(from[i]) - to[i]), 1e-13 * (1 + length(to[i])) * 100);
        EXPECT_LT(length(image(other) - expected), 1e-10);
    }
    // A triangle that lies the other way round is turned over, not mirrored.
    ASSERT_EQ(MKGetSimilitudeByTwoTriangles3(Points({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}),
                                             Points({{0, 0, 0}, {1, 0, 0}, {0, -1, 0}}), transfo),
              1);
    // The answer is a half turn about the x axis, which changes the sign of y and z. A mirror
    // image would have left z at 3.
    expectImage({1, 2, 3}, {1, -2, -3});
    // Corners in one line leave the turn about that line open, so there is no answer.
    EXPECT_EQ(MKGetSimilitudeByTwoTriangles3(Points({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}),
                                             Points({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), transfo),
              0);
}

TEST_F(TransfosTest, MatricesAreStoredAtUnitLength)
{
    double twice[16] = {}, stored[16];
    // The steps of five hit the diagonal. Four entries of 2 have the length sqrt(16) = 4, so each
    // is stored as 2 / 4 = 0.5.
    for (int i = 0; i < 4; i++) twice[5 * i] = 2;
    EXPECT_EQ(MKSetTransfoDoubleMatrix3(twice, transfo), 0);
    MKGetTransfoDoubleMatrix3(transfo, stored);
    for (int i = 0; i < 16; i++) EXPECT_EQ(stored[i], i % 5 ? 0 : 0.5);
    const double zero[16] = {};
    // The matrix is refused, yet the handle holds the zeros afterwards. A caller can't count on
    // the earlier transformation after -1.
    EXPECT_EQ(MKSetTransfoDoubleMatrix3(zero, transfo), -1);
    MKGetTransfoDoubleMatrix3(transfo, stored);
    for (double x : stored) EXPECT_EQ(x, 0);

    // The last column is zero, so the matrix can't be inverted. It is refused but stored all the
    // same, scaled by its length 2, which makes the first entry 0.5.
    const double flat[] = {1, 0, 0, 0, 1, 0, 1, 1, 0};
    EXPECT_EQ(MKSetTransfoDoubleMatrix2(flat, transfo2), -1);
    MKGetTransfoDoubleMatrix2(transfo2, stored);
    EXPECT_EQ(stored[0], 0.5);
}

TEST_F(TransfosTest, NewFactorsActFirst)
{
    MKSetTransfoToIdentity3(transfo);
    EXPECT_EQ(MKConcatTranslation3(transfo, vectorOf({1, 0, 0})), 1);
    // The length of the axis vector doesn't matter. The turn acts before the translation: (1,0,0)
    // goes to (0,1,0) and then to (1,1,0), where the other order would give (0,2,0).
    EXPECT_EQ(MKConcatRotation3(transfo, real(90), vectorOf({0, 0, 2})), 1);
    expectImage({1, 0, 0}, {1, 1, 0});
    // The scale now comes first: (1,1,1) becomes (2,3,4), turns to (-3,2,4) and moves to (-2,2,4).
    EXPECT_EQ(MKConcatScale3(transfo, vectorOf({2, 3, 4})), 1);
    expectImage({1, 1, 1}, {-2, 2, 4});
    const std::wstring before = textOf(MKSerializeTransfo3, (sMKTransfo3*)transfo);
    // A zero vector names no axis. The call answers 0 and must leave the transformation as it was,
    // which the texts before and after show.
    EXPECT_EQ(MKConcatRotation3(transfo, real(90), vectorOf({0, 0, 0})), 0);
    EXPECT_EQ(textOf(MKSerializeTransfo3, (sMKTransfo3*)transfo), before);
}

TEST_F(TransfosTest, TextsAreReadAsStrictlyAsTheyAreWritten)
{
    MKGetTranslationByVector3(vectorOf({2, 3.5, 4}), transfo);
    const std::wstring text = textOf(MKSerializeTransfo3, (sMKTransfo3*)transfo);
    EXPECT_EQ(text, L"((1,0,0,0),(0,1,0,0),(0,0,1,0),(2,3.5,4,1))");
    const wchar_t* end;
    const std::wstring longer = text + L"xyz";
    // Without this reset the translation would still be there, and a parser that did nothing would
    // pass.
    MKSetTransfoToIdentity3(transfo);
    EXPECT_EQ(MKParseTransfo3(transfo, longer.c_str(), &end), 0);
    EXPECT_STREQ(end, L"xyz");
    expectImage({0, 0, 0}, {2, 3.5, 4});
    // A blank before a number is accepted. The texts below fail on a blank before a bracket or a
    // comma, on a missing bracket and on an infinite entry, and then the end stays at the start of
    // the text.
    EXPECT_EQ(MKParseTransfo3(transfo, L"((1, 0,0,0),(0,1,0,0),(0,0,1,0),(0,0,0,1))", nullptr), 0);
    for (const wchar_t* bad :
         {L"( (1,0,0,0),(0,1,0,0),(0,0,1,0),(0,0,0,1))", L"((1 ,0,0,0),(0,1,0,0),(0,0,1,0),(0,0,0,1))",
          L"((1,0,0,0),(0,1,0,0),(0,0,1,0)", L"((inf,0,0,0),(0,1,0,0),(0,0,1,0),(0,0,0,1))"}) {
        EXPECT_EQ(MKParseTransfo3(transfo, bad, &end), -1);
        EXPECT_EQ(end, bad);
    }
}

TEST_F(TransfosTest, PlanesAreFixedByFourPoints)
{
    const auto p1 = point2(1, 2), p2 = point2(4, 3), p3 = point2(2, 7), p4 = point2(-1, 5);
    ASSERT_EQ(MKGetTransfoByFourPoints2(transfo2, p1, p2, p3, p4), 1);
    auto image = MK_NEW(Point2);
    // x and y have weight 0 and are the points at infinity of the two axes. The four points go to
    // the origin, to these two and to (1,1), in this order.
    const auto origin = point2(0, 0), x = point2(1, 0, 0), y = point2(0, 1, 0), one = point2(1, 1);
    sMKPoint2 *const points[] = {p1, p2, p3, p4}, *const expected[] = {origin, x, y, one};
    for (int i = 0; i < 4; i++) {
        ASSERT_EQ(MKGetPointImage2(transfo2, points[i], image), 1);
        EXPECT_EQ(MKArePointsEqual2(image, expected[i]), 1);
    }
    // Three of these points lie on the x axis, and such a four fixes no transformation.
    EXPECT_EQ(MKGetTransfoByFourPoints2(transfo2, point2(0, 0), point2(1, 0), point2(0, 1), point2(2, 0)), 0);
}

TEST_F(TransfosTest, ImagesKeepTheirPoints)
{
    ASSERT_EQ(MKGetRotationByAxisAndAngle3(line({1, 2, 0}, {1, 1, 3}), real(50), false, true, transfo), 1);
    // With the turn this gives a similitude of ratio 3, so a circle stays a circle and the radii
    // of 2 below become 6.
    MKConcatScale3(transfo, vectorOf({3, 3, 3}));
    auto movedLine = MK_NEW(Line3);
    auto movedPlane = MK_NEW(Plane3);
    auto movedCircle = MK_NEW(Conic3), circle = MK_NEW(Conic3);
    auto movedSphere = MK_NEW(Quadric3), sphere = MK_NEW(Quadric3);
    EXPECT_EQ(MKGetLineImage3(transfo, line({1, 0, 0}, {0, 1, 2}), movedLine), 1);
    // (1,3,6) is the line's starting point plus three times its direction. Likewise (1,7,2) lies
    // on the plane below, as 1 + 2 * 2 = 5.
    EXPECT_EQ(MKIsPointOnLine3(pointAt(image({1, 3, 6})), movedLine), 1);
    EXPECT_EQ(MKGetPlaneImage3(transfo, plane({1, 0, 2}, 5), movedPlane), 1);
    EXPECT_EQ(MKIsPointOnPlane3(pointAt(image({1, 7, 2})), movedPlane), 1);

    EXPECT_GT(MKGetCircleByThreePoints3(pointAt({2, 0, 1}), pointAt({0, 2, 1}), pointAt({-2, 0, 1}), circle), 0);
    EXPECT_EQ(MKGetConicImage3(transfo, circle, movedCircle), 1);
    auto radius = MK_NEW(Real);
    double value;
    EXPECT_EQ(MKGetRadiusOfCircle3(movedCircle, radius), 1);
    MKGetRealDoubleValue(radius, &value);
    EXPECT_NEAR(value, 6, 1e-12);
    EXPECT_EQ(MKIsPointOnConic3(pointAt(image({0, -2, 1})), movedCircle), 1);

    EXPECT_EQ(MKGetSphereByCenterAndRadius3(pointAt({1, 2, 3}), real(2), sphere), 1);
    EXPECT_EQ(MKGetQuadricImage3(transfo, sphere, movedSphere), 1);
    double x[5];
    EXPECT_EQ(MKGetSphereDoubleCoordinates3(movedSphere, x), 1);
    EXPECT_NEAR(x[4], 6, 1e-12);

    // Vectors don't move, and a handle of another kind is refused.
    auto moved = MK_NEW(Vector3);
    MKGetTranslationByVector3(vectorOf({1, 1, 1}), transfo);
    EXPECT_EQ(MKGetVectorImage3(transfo, vectorOf({1, 2, 3}), moved), 1);
    MKGetVectorDoubleCoordinates3(moved, x);
    EXPECT_EQ(x[2], 3);
    EXPECT_EQ(MKGetPointImage3(transfo, nullptr, nullptr), -1);
}

// ---- inversions

class InversionTest : public TransfosTest {
  protected:
    const Vec3 center{1, 2, 3};
    const double factor = 4;

    // The reference formula, for any p but the centre itself. With factor 4 the points at distance
    // 2 stay in place, and one at distance 1 moves out to distance 4.
    Vec3 inverted(const Vec3& p) const { return center + factor / dot(p - center, p - center) * (p - center); }
};

TEST_F(InversionTest, PointsAndTheirImages)
{
    auto image = MK_NEW(Point3);
    // The parameter hides the member factor, and the centre here is the origin. A negative factor
    // puts the image on the opposite side, a point at infinity goes to the centre, and the centre
    // itself has no image.
    const auto invert = [&](const Owned<sMKPoint3>& p, double factor) {
        return MKGetPointImageByInversion3(pointAt({0, 0, 0}), real(factor), p, image);
    };
    EXPECT_EQ(invert(pointAt({1, 0, 0}), 4), 1);
    EXPECT_LT(length(place(image) - Vec3{4, 0, 0}), 1e-12);
    EXPECT_EQ(invert(pointAt({0, 2, 0}), -4), 1);
    EXPECT_LT(length(place(image) - Vec3{0, -2, 0}), 1e-12);
    EXPECT_EQ(invert(pointAt({1, 2, 3}, 0), 4), 1);
    EXPECT_LT(length(place(image)), 1e-12);
    EXPECT_EQ(invert(pointAt({0, 0, 0}), 4), 0);
    EXPECT_EQ(invert(pointAt({1, 0, 0}), 0), 0);
}

TEST_F(InversionTest, LinesAndCirclesGiveCirclesAndLines)
{
    auto circle = MK_NEW(Conic3), image = MK_NEW(Conic3);
    const auto c = pointAt(center);
    const auto k = real(factor);
    // Lines beside the centre and through it.
    for (const Vec3& start : {Vec3{5, 0, 1}, center, center + Vec3{3, 3, 0}}) {
        const Vec3 way{1, 1, 0};
        ASSERT_EQ(MKGetLineImageByInversion3(c, k, line(start, way), image), 1);
        EXPECT_EQ(MKIsPointOnConic3(pointAt(inverted(start + 0.3 * way)), image), 1);
        EXPECT_EQ(MKIsPointOnConic3(pointAt(inverted(start - 7.0 * way)), image), 1);
    }
    // Circles of radius 2, some of them through the centre, each with any of its points as one that it was built on.
    for (const Vec3& middle : {Vec3{5, 2, 3}, center + Vec3{2, 0, 0}, center + Vec3{0, -2, 0}})
        for (int turn = 0; turn < 12; turn++) {
            const auto at = [&](double angle) { return middle + Vec3{2 * std::cos(angle), 2 * std::sin(angle), 0}; };
            // Steps of 30 degrees bring the centre itself among the three building points for the
            // two circles that pass through it.
            const double first = turn * mk::PI / 6;
            ASSERT_GT(MKGetCircleByThreePoints3(pointAt(at(first)), pointAt(at(first + 1)), pointAt(at(first + mk::PI)),
                                                circle),
                      0);
            ASSERT_EQ(MKGetCircleImageByInversion3(c, k, circle, image), 1);
            // The two circles through the centre meet it at angles of 180 and 90 degrees. These
            // three angles avoid both.
            for (double angle : {0.1, 2.5, 4.0}) EXPECT_EQ(MKIsPointOnConic3(pointAt(inverted(at(angle))), image), 1);
        }
}

TEST_F(InversionTest, PlanesAndSpheresGiveSpheresAndPlanes)
{
    auto image = MK_NEW(Quadric3), sphere = MK_NEW(Quadric3);
    const auto c = pointAt(center);
    double x[5];
    // The image is either a sphere or a plane, and the same array receives the coordinates of
    // whichever it is. A sphere's centre is divided by its weight x[3], and x[4] is the radius.
    const auto isOn = [&](const Vec3& p) {
        const int isSphere = MKGetSphereDoubleCoordinates3(image, x);
        if (isSphere) return std::fabs(length(p - 1 / x[3] * mk::xyz(x)) - x[4]) < 1e-9;
        return std::fabs(dot(mk::xyz(x), p) + x[3]) < 1e-9;
    };
    for (double k : {factor, -factor}) {
        const auto power = real(k);
        // This hides the member function of the same name, because the factor here takes both
        // signs.
        const auto inverted = [&](const Vec3& p) { return center + k / dot(p - center, p - center) * (p - center); };
        // The plane lies 2 above the centre, so its image is a sphere and the answer is 1. For
        // figures through the centre the image is a plane and the answer is 0.
        EXPECT_EQ(MKGetPlaneImageByInversion3(c, power, plane({0, 0, 1}, 5), image), 1);
        for (const Vec3& p : {Vec3{0, 0, 5}, Vec3{3, -4, 5}, Vec3{1, 2, 5}}) EXPECT_TRUE(isOn(inverted(p)));
        EXPECT_EQ(MKGetSphereByCenterAndRadius3(pointAt({5, 2, 3}), real(1), sphere), 1);
        EXPECT_EQ(MKGetSphereImageByInversion3(c, power, sphere, image), 1);
        for (const Vec3& p : {Vec3{6, 2, 3}, Vec3{5, 3, 3}, Vec3{5, 2, 2}}) EXPECT_TRUE(isOn(inverted(p)));

        // Through the centre, also when the centre is one of the points that they were built on.
        auto built = MK_NEW(Plane3);
        ASSERT_EQ(MKGetPlaneByThreePoints3(c, pointAt({2, 2, 3}), pointAt({1, 5, 4}), built), 1);
        // A plane through the centre is its own image, so the points that it was built on must lie
        // on the result.
        EXPECT_EQ(MKGetPlaneImageByInversion3(c, power, built, image), 0);
        for (const Vec3& p : {center, Vec3{2, 2, 3}, Vec3{1, 5, 4}}) EXPECT_TRUE(isOn(p));
        for (const Vec3& way : {Vec3{1, 0, 0}, Vec3{0, 0, 1}, Vec3{0, 0, -1}}) {
            EXPECT_EQ(MKGetSphereByCenterAndRadius3(pointAt(center + way), real(1), sphere), 1);
            EXPECT_EQ(MKGetSphereImageByInversion3(c, power, sphere, image), 0);
            EXPECT_TRUE(isOn(inverted(center + way + Vec3{0, 1, 0})));
            // The sphere's far end is at distance 2 and goes to k / 2 along way. The point tested
            // before it, at squared distance 2, reaches the same height, as the image plane
            // demands.
            EXPECT_TRUE(isOn(inverted(center + 2.0 * way)));
        }
    }
    // A zero factor is an error here, whereas the inversion of a point answers 0 for it.
    EXPECT_EQ(MKGetPlaneImageByInversion3(c, real(0), plane({0, 0, 1}, 5), image), -1);
    EXPECT_EQ(MKGetSphereImageByInversion3(pointAt({1, 0, 0}, 0), real(1), sphere, image), -1);
}
