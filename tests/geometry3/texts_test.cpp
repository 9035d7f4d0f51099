// Coordinates and equations as people read them, and the limits of drags.

#include "figure_fixture.h"

#include <regex>

using namespace names;

namespace {

class TextsTest : public FigureTest {
  protected:
    template <class Append, class... Arguments> static std::wstring text(Append append, Arguments... arguments)
    {
        std::wstring written;
        append(written, arguments...);
        return written;
    }
    using Plane = std::array<double, 4>;
    static std::wstring plane(const Plane& p, bool exact, int precision = 2)
    {
        return text(de::appendPlaneEquation, p.data(), precision, exact, L'.');
    }
};

TEST_F(TextsTest, EqualPlanesReadTheSame)
{
    const double r = std::sqrt(2);
    const struct {
        Plane plane;
        const wchar_t *decimal, *exact;
    } cases[] = {
        {{1, 2, 3, -4}, L"2.50x+5.00y+7.50z = 10", L"x+2y+3z = 4"},
        {{0, 0, -5, 0}, L"10z = 0.00", L"z = 0"},
        {{1, 0, 0, -0.5}, L"10x = 5.00", L"2x = 1"},
        {{1, 1, 0, -r}, L"7.07x+7.07y = 10", L"x+y = \u221a2"},
        {{0, 1, -1, 0}, L"10y-10.00z = 0.00", L"y-z = 0"},
        {{386, -9, 0, -2283.44}, L"1.69x-0.04y = 10", L"386x-9y = 2283.44"},
        {{0, 0, 0, 1}, L"\u221e", L"\u221e"},
    };
    for (const auto& row : cases)
        for (const double scale : {1.0, -3.7, 0.01}) {
            Plane p = row.plane;
            for (double& c : p) c *= scale;
            EXPECT_EQ(plane(p, false), row.decimal);
            EXPECT_EQ(plane(p, true), row.exact);
        }
}

TEST_F(TextsTest, LinesAndSpheres)
{
    const double upright[6] = {0, 0, 1, 0, -3, 0}, flat[6] = {1, 0, 0, 0, 4, 0}, none[6] = {};
    EXPECT_EQ(text(de::appendLineEquation, upright, 2, true, L'.'), L"x = 3<br>y = 0");
    EXPECT_EQ(text(de::appendLineEquation, flat, 2, true, L'.'), L"y = 0<br>z = 4");
    EXPECT_EQ(text(de::appendLineEquation, none, 2, true, L'.'), L"\u221e");

    // Whole coordinates lead to whole numbers, also to large ones.
    const auto through = [](const de::Point3& p, const de::Point3& q) {
        const de::Line3 line;
        double coordinates[6];
        EXPECT_EQ(de::mk().MKGetLineByTwoPoints3(p, q, line), 1);
        EXPECT_EQ(de::mk().MKGetLineDoubleCoordinates3(line, coordinates), 0);
        return text(de::appendLineEquation, coordinates, 2, true, L'.');
    };
    EXPECT_EQ(through(point(9, 7, -8), point(-10, 0, 9)), L"7x-19y = -70<br>323x+119y+410z = 460");
    EXPECT_EQ(through(point(9, -4, 7), point(-10, 8, -2)), L"12x+19y = 32<br>171x-108y-505z = -1564");

    const double center[3] = {1, 0, -2};
    EXPECT_EQ(text(de::appendSphereEquation, center, std::sqrt(5), 2, true, L'.'), L"(x-1)^2+y^2+(z+2)^2 = 5");
    EXPECT_EQ(text(de::appendSphereEquation, center, 3.0, 2, true, L'.'), L"(x-1)^2+y^2+(z+2)^2 = 3^2");
    EXPECT_EQ(text(de::appendSphereEquation, center, 0.123456, 3, false, L','),
              L"(x-1,000)^2+y^2+(z+2,000)^2 = 0,123^2");

    const double far[4] = {1, 2, 3, 0};
    EXPECT_EQ(text(de::appendPointCoordinates, far, 2, false, L'.', L',', true), L"\u221e");
}

TEST_F(TextsTest, EachCoordinateIsShownByItself)
{
    const auto coordinates = [](const double(&place)[4]) {
        static const std::wregex anchor(L"<[^>]*>");
        return std::regex_replace(text(de::appendPointCoordinates, place, 2, true, L'.', L',', false), anchor, L"");
    };
    EXPECT_EQ(coordinates({1.0 / 3, std::sqrt(2), 2, 1}), L"1/3, \u221a2, 2");
    EXPECT_EQ(coordinates({9, -9.6, 0, 4}), L"9/4, -12/5, 0");
    EXPECT_EQ(coordinates({2 * std::sqrt(2), -3, 0.68493, 1}), L"2\u221a2, -3, 0.68");
}

TEST_F(TextsTest, DragsKeepToLinesAndPlanes)
{
    sDEObject* line = make(line3, L"(0,0,1,0,-3,0)");
    DEQueryFreeTranslate move{};
    EXPECT_EQ(de::getLineTranslationConstraint(create(line3), &move), 0);
    EXPECT_EQ(move.kind, DEFreeMove);
    ASSERT_EQ(de::getLineTranslationConstraint(line, &move), 1);
    EXPECT_EQ(move.kind, DEMoveAlongLine);
    EXPECT_EQ(move.direction[0], 0);
    EXPECT_NE(move.direction[2], 0);

    // Two unit vectors that are right-handed with the normal.
    for (const auto& [text, normal] : std::vector<std::pair<const wchar_t*, Place>>{
             {L"(0,0,1,0)", {0, 0, 1}}, {L"(-1,0,0,3)", {-1, 0, 0}}, {L"(3,4,0,1)", {0.6, 0.8, 0}}}) {
        ASSERT_EQ(de::getPlaneTranslationConstraint(make(plane3, text), &move), 1);
        EXPECT_EQ(move.kind, DEMoveInPlane);
        const double *u = move.direction, *v = move.secondDirection;
        const Place cross{u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
        EXPECT_AT(cross, normal[0], normal[1], normal[2]);
        EXPECT_NEAR(std::hypot(u[0], u[1], u[2]), 1, 1e-12);
    }
}

} // namespace
