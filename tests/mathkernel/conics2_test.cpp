// Conics of the plane.

#include "geometry_samples.h"
#include "quadrics/handles.h"

using namespace mk;

namespace {

// Supplies samples whose centre, half-axes and rotation are known, so that membership and tangency
// can be checked without relying on the conic's own matrix.
class Conic2Test : public SampleTest {
  protected:
    static Point2 at(double x, double y)
    {
        Point2 p(x, y, 1);
        normalize(3, p.x.v);
        return p;
    }
    // Divides by the third coordinate, so the point must not lie at infinity.
    static Vec2 affine(const Point2& p) { return {p.x[0] / p.x[2], p.x[1] / p.x[2]}; }

    // An ellipse or hyperbola somewhere, by a parameter, with its tangents.
    struct Curve2 {
        // square is 1 for an ellipse and -1 for a hyperbola. With a = 2, b = 1 and t = 0.5 the
        // ellipse has w = 1.25, u = 1.2 and v = 0.8, and 0.36 + 0.64 = 1. For a hyperbola w is 0
        // at t = 1 and t = -1, where the curve runs to infinity.
        double x, y, a, b, turn, square;
        Vec2 place(double t) const
        {
            const double w = 1 + square * t * t, u = a * (1 - square * t * t) / w, v = 2 * b * t / w;
            return {x + std::cos(turn) * u - std::sin(turn) * v, y + std::sin(turn) * u + std::cos(turn) * v};
        }
        Point2 operator()(double t) const { return at(place(t)[0], place(t)[1]); }
    };
    Curve2 curve()
    {
        return {number(-5, 5),    number(-5, 5), number(1, 4),
                number(0.3, 0.9), number(0, 6),  number(0, 1) < 0.5 ? 1.0 : -1.0};
    }
};

TEST_F(Conic2Test, ThroughFivePointsAndTouchingFiveLines)
{
    for (int i = 0; i < 2000; i++) {
        const Curve2 c = curve();
        std::array<Point2, 5> points;
        std::array<Line2, 5> tangents;
        double t[5];
        for (int k = 0; k < 5; k++) {
            // The ranges are -1.6 to -1.2, -0.8 to -0.4 and so on, with gaps of 0.4, so no two
            // points coincide.
            t[k] = (k - 2) * 0.8 + number(0, 0.4);
            points[k] = c(t[k]);
        }
        const auto conic = conicByFivePoints(points);
        ASSERT_TRUE(conic);
        for (int k = 0; k < 5; k++) {
            EXPECT_TRUE(conic->contains(c(number(-3, 3))));
            Point2 p;
            ASSERT_TRUE(conic->getPointOnCurve(k % 2, number(-1, 1), p.x.v));
            EXPECT_TRUE(conic->contains(p));
            tangents[k] = *polarLineByPointAndConic(points[k], *conic);
            EXPECT_TRUE(isPointOnLine(points[k], tangents[k]));
            EXPECT_TRUE(arePointsEqual(*polarPointByLineAndConic(tangents[k], *conic), points[k], 30));
        }
        EXPECT_FALSE(conic->contains(at(c.x, c.y)));

        const auto touching = conicByFiveLines(tangents);
        ASSERT_TRUE(touching);
        // The tangents determine the same curve again, so the original points satisfy the equation
        // of the second conic.
        for (const Point2& p : points) EXPECT_NEAR(dot(p.x, touching->polar(p.x)), 0, 1e-7);

        // A chord meets the curve in its ends, in the order of the line.
        const auto chord = lineByTwoPoints(points[0], points[2]);
        const auto common = getPointsByLineAndConic(*chord, *conic);
        ASSERT_TRUE(common);
        ASSERT_EQ(common->count, 2);
        const bool inOrder = arePointsEqual(common->points[0], points[0], 30);
        EXPECT_TRUE(arePointsEqual(common->points[inOrder ? 1 : 0], points[2], 30));
    }
}

TEST_F(Conic2Test, Circles)
{
    for (int i = 0; i < 1000; i++) {
        const double x = number(-9, 9), y = number(-9, 9), r = std::pow(10, number(-1, 1)), from = number(0, 2);
        const auto onCircle = [&](double angle) { return at(x + r * std::cos(angle), y + r * std::sin(angle)); };
        // The angles rise and span at most 5, less than a full turn, so the three points stay
        // distinct.
        const std::optional<Conic2> circles[] = {
            circleByThreePoints(onCircle(from), onCircle(from + number(0.5, 2)), onCircle(from + number(3, 5))),
            circleByCenterAndPoint(at(x, y), onCircle(from))};
        for (const auto& circle : circles) {
            ASSERT_TRUE(circle);
            const auto tangent = polarLineByPointAndConic(onCircle(from), *circle);
            // A tangent is the case of a double root, which must count as one point.
            EXPECT_EQ(getPointsByLineAndConic(*tangent, *circle)->count, 1);
            for (const int edge : {0, 1}) {
                Point2 p;
                ASSERT_TRUE(circle->getPointOnCurve(edge, number(-1, 1), p.x.v));
                EXPECT_NEAR(length(affine(p) - Vec2{x, y}), r, 1e-10);
            }
        }
    }
    // A conic's matrix is fixed only up to a factor; comparing it with diag(1, 1, -1) settles
    // scale and sign as well.
    const auto unit = circleByCenterAndPoint(at(0, 0), at(1, 0));
    for (int i = 0; i < 3; i++)
        EXPECT_NEAR(length(unit->matrix[i] - Vec3{i == 0 ? 1. : 0, i == 1 ? 1. : 0, i == 2 ? -1. : 0}), 0, 1e-15);
    EXPECT_FALSE(circleByCenterAndPoint(Point2(1, 0, 0), at(1, 0)));

    const auto straight = circleByThreePoints(at(1, 1), at(1, 1), at(2, 2));
    ASSERT_TRUE(straight);
    EXPECT_EQ(straight->shape, SingleLine);
    EXPECT_TRUE(straight->contains(at(5, 5)));
    EXPECT_FALSE(straight->contains(at(5, 6)));
    // The lines cross at (0.5, 0.5), yet for a single line there is no result at all, not even a
    // count of zero.
    EXPECT_FALSE(getPointsByLineAndConic(*lineByTwoPoints(at(0, 1), at(1, 0)), *straight));
}

TEST_F(Conic2Test, PairsOfLines)
{
    // The common point of the lines may be one of the five.
    for (const double x : {5.0, 0.0}) {
        // Three points lie on the x axis and two on the y axis, so the pair is the two axes; x = 0
        // puts their crossing among the five.
        const auto pair = conicByFivePoints({at(1, 0), at(0, 1), at(x, 0), at(0, 2), at(3, 0)});
        ASSERT_TRUE(pair);
        EXPECT_EQ(pair->shape, LinePair);
        for (const auto& p : {at(1, 0), at(0, 1), at(0, 0), at(7, 0), at(0, -7)}) EXPECT_TRUE(pair->contains(p));
        EXPECT_FALSE(pair->contains(at(1, 1)));
        const double between[2] = {1, 1};
        sMKPickingRay ray{between, nullptr, 0, 0};
        CurveParameter place;
        ASSERT_TRUE(pair->pickPointOnCurve(&ray, place)); // both lines are as near, and the second one is taken
        EXPECT_GE(place.edge, 4);
    }
    // With four points on one line, the second line may take any direction through (0, 1), so no
    // single conic is determined.
    EXPECT_FALSE(conicByFivePoints({at(1, 0), at(2, 0), at(3, 0), at(4, 0), at(0, 1)}));
}

TEST_F(Conic2Test, ClippingAndPicking)
{
    auto handle = MK_NEW(Conic2);
    auto subset = MK_NEW(ConicSubset2);
    auto view = MK_NEW(Transfo2);
    auto place = MK_NEW(ConicParameter2);
    auto point = MK_NEW(Point2);
    for (int i = 0; i < 1000; i++) {
        const double sx = number(0.2, 1), sy = number(0.2, 1);
        const double matrix[9] = {sx, 0, 0, 0, sy, 0, number(-1, 1), number(-1, 1), 1};
        MKSetTransfoDoubleMatrix2(matrix, view);
        // The parameters passed below stay clear of 1 and -1, where a hyperbola from curve() has
        // no finite point.
        const Curve2 c = curve();
        *out(&*handle) = *conicByFivePoints({c(-1.7), c(-0.8), c(0.1), c(0.8), c(1.7)});
        // Clipping narrows the subset it is given, so each round has to start from the full curve
        // again.
        MKSetToFullConicSubset2(subset);
        ASSERT_EQ(MKClipConicSubset2(subset, handle, view), 0);
        for (int k = 0; k < 20; k++) {
            *out(&*place) = {k % 2, number(-1, 1)};
            ASSERT_EQ(MKGetPointFromConicParameter2(place, handle, point), 1);
            const Vec3 x = multiply<3>(matrix, in(&*point).x);
            // Points near infinity or within 1e-6 of the window's border are skipped, because
            // rounding could put them on either side.
            if (std::fabs(x[2]) < 1e-3 || std::fabs(std::fabs(x[0] / x[2]) - 1) < 1e-6 ||
                std::fabs(std::fabs(x[1] / x[2]) - 1) < 1e-6)
                continue;
            const bool isVisible = std::fabs(x[0] / x[2]) < 1 && std::fabs(x[1] / x[2]) < 1;
            // The kept pieces must agree with testing the transformed point directly against the
            // square from -1 to 1.
            EXPECT_EQ(in(&*subset).getPointPosition(in(&*place)) != BSPTree1::outside, isVisible);

            const Vec2 at = affine(in(&*point));
            sMKPickingRay ray{at.v, nullptr, 0, 0};
            ASSERT_EQ(MKPickPointOnConic2(handle, &ray, place), 1);
            EXPECT_NEAR(ray.distance, 0, 1e-6);
        }
    }
}

} // namespace
