// Figures keep their measures when they stand far from the origin. What is stored there has fewer digits, and a
// computation must not lose any more of them.

#include "geometry_samples.h"
#include "quadrics/quadric3.h"
#include "subsets/polygons.h"

namespace mk {
namespace {

class FarOutTest : public SampleTest {
  protected:
    // A figure some 10 units large, as far away as its coordinates have digits for it.
    static constexpr double reach = 1e4;
    static constexpr double rounding = 1e-10;
};

TEST_F(FarOutTest, PointsLinesAndPlanes)
{
    for (int i = 0; i < 200; i++) {
        const Sheet s = sheet(reach);
        const double x = number(-5, 5), y = number(1, 5), height = number(1, 5);
        const Line3 line = mk::line(s.at(-1, 0), s.at(1, 0));
        const auto foot = projectPointOnLine(point(s.at(x, y)), line);
        ASSERT_TRUE(foot);
        EXPECT_NEAR(foot->distance, y, rounding);
        expectNear(affine(foot->point), s.at(x, 0), rounding);
        EXPECT_TRUE(isPointOnLine(point(s.at(x, 0)), line));
        EXPECT_FALSE(isPointOnLine(point(s.at(x, 1)), line));

        const auto common = pointByLineAndPlane(mk::line(s.at(x, y, height), s.at(-x, y, -height)), s.plane());
        ASSERT_TRUE(common);
        expectNear(affine(*common), s.at(0, y), 100 * rounding); // the line may be flat
    }
}

TEST_F(FarOutTest, PlacesOnLinesPlanesAndPolygons)
{
    for (int i = 0; i < 200; i++) {
        const Sheet s = sheet(reach);
        const std::array corners = {s.at(-3, -2), s.at(4, -1), s.at(3, 4), s.at(-2, 1)};
        const Line3 line = mk::line(corners[0], corners[1]);
        const double share = number(0, 1), height = number(-1, 1);
        const Vec3 place = corners[0] + share * (corners[1] - corners[0]);
        // A point beside a line or a plane has the place of its foot.
        const auto onLine = line.convertXToY(point(place + height * s.n).x);
        expectNear(affine(Point3(*line.convertYToX(*onLine))), place, rounding);

        std::array<Vec4, 4> points;
        for (int k = 0; k < 4; k++) points[k] = point(corners[k]).x;
        Plane3 plane;
        PolygonalSurfaceSubset polygon;
        ASSERT_EQ(polygonByNPoints(points, plane, polygon), SubplaneConvexPolygon);
        const auto onPlane = plane.convertXToY(point(place + height * s.n).x);
        expectNear(affine(Point3(*plane.convertYToX(*onPlane))), place, rounding);
        SurfaceParameter onSide;
        ASSERT_TRUE(plane.getPointParameter(point(place).x.v, onSide));
        EXPECT_TRUE(polygon.contains(onSide));
    }
}

TEST_F(FarOutTest, LinesAndCirclesMeetCircles)
{
    for (int i = 0; i < 200; i++) {
        const Sheet s = sheet(reach);
        const auto circleAbout = [&](double u) {
            return *circleByThreePoints(point(s.at(u + 5, 0)), point(s.at(u, 5)), point(s.at(u - 5, 0)));
        };
        const auto ends = getPointsByLineAndConic(line(s.at(-9, 3), s.at(9, 3)), circleAbout(0));
        ASSERT_TRUE(ends && ends->count == 2);
        expectNear(affine(ends->points[0]), s.at(-4, 3), rounding);
        const auto common = getPointsByTwoCoplanarCircles(circleAbout(0), circleAbout(6));
        ASSERT_TRUE(common && common->count == 2);
        expectNear(affine(common->points[0]), s.at(3, 4), rounding);
    }
}

TEST_F(FarOutTest, SectionsAndPolarPlanesOfQuadrics)
{
    for (int i = 0; i < 200; i++) {
        const Sheet s = sheet(reach);
        const auto base = circleByThreePoints(point(s.at(5, 0)), point(s.at(0, 5)), point(s.at(-5, 0)));
        const auto cone = coneByConicAndPoint(*base, point(s.at(0, 0, 10)));
        // A plane just below the apex still cuts a circle, and no pair of lines.
        for (const double height : {1.0, 9.0, 9.99}) {
            const Sheet across = {s.at(0, 0, height), s.x, s.y, s.n};
            const auto section = conicByQuadricAndPlane(*cone, across.plane());
            const auto circle = section ? getCircle(*section) : std::nullopt;
            ASSERT_TRUE(circle) << height;
            EXPECT_NEAR(circle->radius, (10 - height) / 2, rounding);
        }
        const auto sphere = sphereByCenterAndRadius(point(s.origin), 5);
        for (const Quadric3& quadric : {*cone, *sphere}) {
            // On a line through the point, its polar plane lies between the places where the line meets the quadric.
            const Vec3 place = s.at(20, 0, 1), way = s.at(0, 0, 1) - place;
            const auto polar = polarPlaneByPointAndQuadric(point(place), quadric);
            const auto ends = getPointsByLineAndQuadric(line(place, place + way), quadric);
            ASSERT_TRUE(polar && ends && ends->count == 2);
            const double a = length(affine(ends->points[0]) - place), b = length(affine(ends->points[1]) - place);
            const auto harmonic = projectPointOnPlane(point(place + 2 * a * b / (a + b) / length(way) * way), *polar);
            EXPECT_NEAR(harmonic->distance, 0, rounding);
        }
    }
}

} // namespace
} // namespace mk
