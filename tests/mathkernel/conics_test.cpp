/*
 * Checks conics in space: building them from points, lines, planes and radii, then measuring them,
 * cutting them and writing them as text. The random tests lay a curve of known measures on a
 * Sheet, a plane with an origin, two directions x and y and a normal n, build the conic from it
 * and compare the results with the formula. The fixed cases pin down parameter places, the order
 * of common points and the inputs that must be refused. Results are turned into ordinary
 * coordinates before they are compared, since homogeneous ones are fixed only up to a factor. The
 * last two tests work on handles through the MK functions, where the integer results matter too.
 */
#include "geometry_samples.h"
#include "quadrics/handles.h"

using namespace mk;

namespace {

class ConicTest : public SampleTest {};

// A refused place is reported but does not stop the test, because ASSERT_TRUE cannot be used in a
// function that returns a value.
Vec3 at(const Conic3& conic, int edge, double t)
{
    Point3 p;
    EXPECT_TRUE(conic.getPointOnCurve(edge, t, p.x.v));
    return affine(p);
}

// Each piece is edge, start and end; the edge travels as a double and is cast back. A fresh
// CurveSubset covers the whole curve, as ArcsAreMeasuredTheWayTheyRun relies on, so it has to be
// emptied before the pieces are added.
CurveSubset subsetOf(std::initializer_list<std::array<double, 3>> pieces)
{
    CurveSubset subset(conicTopology());
    subset.setTo(false);
    for (const auto& [edge, start, end] : pieces) subset.edge(int(edge)).combineSegment(start, end, BSPTree1::add);
    return subset;
}

// Documents name points of a conic by edge and parameter, so these places may never change.
TEST_F(ConicTest, StoredPlacesOnACircle)
{
    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    ASSERT_TRUE(circle);
    // The two edges join into a closed loop: edge 1 ends at (0, 1, 0), where edge 0 starts, and
    // edge 0 ends at (-0.8, -0.6, 0), where edge 1 starts. The defining points lie at t = 0.5 and
    // t = 1 on edge 1 and at t = 0 on edge 0.
    const struct {
        int edge;
        double t;
        Vec3 place;
    } cases[] = {{1, 0, {0, -1, 0}}, {1, 0.5, {1, 0, 0}},     {1, 1, {0, 1, 0}},       {0, -1, {0, 1, 0}},
                 {0, 0, {-1, 0, 0}}, {0, 1, {-0.8, -0.6, 0}}, {1, -1, {-0.8, -0.6, 0}}};
    for (const auto& c : cases) expectNear(at(*circle, c.edge, c.t), c.place);
    expectNear(circle->normal, {0, 0, 1});
    Vec4 nowhere;
    // A proper conic has just the edges 0 and 1. Edge 7, which exists on a conic that is a single
    // line, must be refused here.
    for (const int edge : {-1, 2, 7, 8}) EXPECT_FALSE(circle->getPointOnCurve(edge, 0, nowhere.v));

    // The sense follows the order of the points, or the plane.
    expectNear(circleByThreePoints(point(1, 0, 0), point(-1, 0, 0), point(0, 1, 0))->normal, {0, 0, -1});
    // The same plane z = 0 with its normal downwards and of length 2; the circle must take over
    // the direction but keep a normal of unit length.
    const auto below = Plane3::fromCoordinates({0, 0, -2, 0});
    const auto turned = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0), &*below);
    expectNear(turned->normal, {0, 0, -1});
    // With the sense turned, edge 1 at t = 0 lies opposite its former place (0, -1, 0).
    expectNear(at(*turned, 1, 0), {0, 1, 0});
}

TEST_F(ConicTest, CirclesFromAllInputs)
{
    for (int i = 0; i < 3000; i++) {
        const double radius = std::pow(10, number(-2, 3));
        const Sheet s = sheet(i % 2 ? 50 : 5);
        const auto onCircle = [&](double angle) { return s.at(radius * std::cos(angle), radius * std::sin(angle)); };
        // Each angle exceeds the one before by at least 0.5, and a2 stays below 6, less than a
        // full turn, so the points run counter-clockwise about s.n.
        const double a0 = number(0, 2), a1 = a0 + number(0.5, 2), a2 = a1 + number(0.5, 2);
        const Plane3 plane = s.plane();
        // The axis may start anywhere along the normal and points the other way, so neither its
        // starting point nor its sense may affect centre and radius.
        const auto axis = lineByPointAndVector(point(s.origin + number(-9, 9) * s.n), -s.n);
        // The second circle gets its points in clockwise order together with the plane, and the
        // plane has to win; the check of circles[1] at the end of the loop depends on this.
        const std::optional<Conic3> circles[] = {
            circleByThreePoints(point(onCircle(a0)), point(onCircle(a1)), point(onCircle(a2))),
            circleByThreePoints(point(onCircle(a0)), point(onCircle(a2)), point(onCircle(a1)), &plane),
            circleOnPlaneByCenterAndPoint(plane, point(s.origin), point(onCircle(a0))),
            circleOnPlaneByCenterAndRadius(plane, point(s.origin), radius),
            circleByAxisAndPoint(*axis, point(onCircle(a0))),
        };
        // Rounding errors grow with the size of the coordinates, so the tolerance follows the
        // radius plus the largest extent asked of sheet().
        const double tolerance = 1e-11 * (radius + 50);
        for (const auto& circle : circles) {
            ASSERT_TRUE(circle);
            ASSERT_EQ(affineKindOfConic3(*circle), Circle) << "radius " << radius;
            const auto data = getCircle(*circle);
            EXPECT_NEAR(data->radius, radius, tolerance);
            expectNear(data->center, s.origin, tolerance);
            // Either sign is accepted here, because not all five constructions are given a sense.
            // The first two are checked for it below.
            EXPECT_NEAR(std::fabs(dot(circle->normal, s.n)), 1, 1e-9);
            for (const int edge : {0, 1}) {
                const Vec3 p = at(*circle, edge, number(-1, 1));
                EXPECT_NEAR(length(p - s.origin), radius, tolerance);
                EXPECT_NEAR(dot(p - s.origin, s.n), 0, tolerance);
                EXPECT_TRUE(circle->contains(point(p)));
                // The point is moved outwards by a thousandth of the radius, which contains() must
                // still tell from the circle.
                EXPECT_FALSE(circle->contains(point(p + 1e-3 * (p - s.origin))));
            }
        }
        EXPECT_GT(dot(circles[0]->normal, s.n), 0);
        EXPECT_GT(dot(circles[1]->normal, s.n), 0);
    }
}

TEST_F(ConicTest, DegenerateCirclesAreLinesOrNothing)
{
    const auto infinity = [](double x, double y, double z) { return Point3(x, y, z, 0); };
    const auto p = point(1, 2, 3), q = point(2, 4, 3), r = point(4, 8, 3);
    const auto collinear = circleByThreePoints(p, q, r);
    ASSERT_TRUE(collinear);
    EXPECT_EQ(affineKindOfConic3(*collinear), OneLine);
    EXPECT_TRUE(collinear->contains(r));
    EXPECT_FALSE(collinear->contains(point(1, 2, 4)));
    // The way from the first point to the second runs over t = 1, not through infinity, whatever the points' signs.
    const auto opposite = circleByThreePoints(Point3(-p.x), q, r);
    expectNear(cross(at(*opposite, 6, 1) - affine(p), affine(q) - affine(p)), {0, 0, 0});
    // Together with the vanishing cross product, a positive dot product says that the place at t =
    // 1 lies strictly between p and q.
    EXPECT_GT(dot(at(*opposite, 6, 1) - affine(p), affine(q) - at(*opposite, 6, 1)), 0);

    // Also where the points' homogeneous coordinates change the most beside the line.
    for (const int along : {0, 1, 2}) {
        Vec3 places[3] = {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}};
        // For along = 0 the points are (3, 1, 1), (4, 1, 1) and (5, 1, 1).
        for (int i = 0; i < 3; i++) places[i][along] = 3 + i;
        const auto straight = circleByThreePoints(point(places[0]), point(places[1]), point(places[2]));
        EXPECT_TRUE(straight && straight->contains(point(places[2]))) << along;
    }

    EXPECT_FALSE(circleByThreePoints(p, q, p));
    EXPECT_FALSE(circleByThreePoints(p, q, infinity(1, 0, 0)));

    const Plane3 ground = *Plane3::fromCoordinates({0, 0, 1, 0});
    // The three refusals are a centre off the plane, a point off the plane, and a point equal to
    // the centre.
    EXPECT_FALSE(circleOnPlaneByCenterAndPoint(ground, point(0, 0, 1), point(1, 0, 0)));
    EXPECT_FALSE(circleOnPlaneByCenterAndPoint(ground, point(0, 0, 0), point(1, 0, 1)));
    EXPECT_FALSE(circleOnPlaneByCenterAndPoint(ground, point(1, 0, 0), point(1, 0, 0)));
    // With its centre at infinity along x, the circle becomes the line at right angles to x
    // through the given point, that is x = 2.
    const auto straight = circleOnPlaneByCenterAndPoint(ground, infinity(1, 0, 0), point(2, 5, 0));
    ASSERT_TRUE(straight);
    EXPECT_EQ(straight->shape, SingleLine);
    EXPECT_TRUE(straight->contains(point(2, -7, 0)));
    for (const double radius : {0.0, -1.0, 1e-13}) EXPECT_FALSE(circleOnPlaneByCenterAndRadius(ground, p, radius));
    EXPECT_FALSE(circleOnPlaneByCenterAndRadius(ground, point(0, 0, 1), 1));

    const Line3 vertical = line({3, 1, 0}, {3, 1, 1});
    // The point lies on the axis, so the radius would be zero.
    EXPECT_FALSE(circleByAxisAndPoint(vertical, point(3, 1, 7)));
    // Turning about the line at infinity of a plane is a shift along the plane's normal, so the
    // path of the point is a straight line.
    EXPECT_EQ(circleByAxisAndPoint(*lineAtInfinity(ground), point(1, 1, 1))->shape, SingleLine);
}

// Conics of known measures, met at random places, must be recognised from five of their points and of their tangents.
TEST_F(ConicTest, ConicsThroughFivePointsAndTouchingFiveLines)
{
    int edges = 0;
    for (int i = 0; i < 3000; i++) {
        const Sheet s = sheet(10);
        // b is at most 0.95 a, which keeps the ellipse from being taken for a circle.
        const double a = number(0.5, 5), b = a * number(0.3, 0.95);
        // Relies on Ellipse, Parabola and Hyperbola being consecutive values in this order; the
        // count of points at infinity below uses the same order.
        const int kind = Ellipse + i % 3;
        const double square = kind == Ellipse ? 1 : kind == Hyperbola ? -1 : 0;
        const auto curve = [&](double t) {
            const double w = 1 + square * t * t;
            return kind == Parabola ? s.at(a * t * t, b * t) : s.at(a * (1 - square * t * t) / w, 2 * b * t / w);
        };
        // The derivative of curve() without the common factor 2 / (w * w), since only the
        // direction matters. It therefore stays finite even where w is 0.
        const auto way = [&](double t) { // the direction of the tangent
            return kind == Parabola ? 2 * a * t * s.x + b * s.y
                                    : -2 * a * square * t * s.x + b * (1 - square * t * t) * s.y;
        };
        std::array<Point3, 5> points;
        std::array<Line3, 5> tangents;
        for (int k = 0; k < 5; k++) {
            const double t = (k - 2) * 0.8 + number(0, 0.4);
            points[k] = point(curve(t));
            tangents[k] = *lineByPointAndVector(points[k], way(t));
        }
        const auto conic = conicByFiveCoplanarPoints(points);
        ASSERT_TRUE(conic);
        ASSERT_EQ(affineKindOfConic3(*conic), kind) << a << ' ' << b;
        for (int k = 0; k < 9; k++) {
            const auto p = point(curve(number(-3, 3)));
            EXPECT_TRUE(conic->contains(p)) << kind;
        }
        // A parabola's centre is the point at infinity of its axis, here s.x, so it has no affine
        // place to compare and is checked by direction.
        const auto center = getCenterOfConic3(*conic);
        ASSERT_TRUE(center);
        if (kind == Parabola) {
            EXPECT_TRUE(isZero(center->x[3]));
            EXPECT_LT(length(cross(xyz(center->x.v), s.x)), 1e-9);
        } else {
            expectNear(affine(*center), s.origin, 1e-9);
        }
        if (kind == Ellipse) {
            EXPECT_NEAR(*getAreaOfConic(*conic), PI * a * b, 1e-8);
            // Half of the circumference in small steps.
            double way = 0;
            for (int k = 0; k < 1000; k++)
                way += length(curve(std::tan(k * PI / 4000)) - curve(std::tan((k + 1) * PI / 4000)));
            // The thousand steps take t from 0 to 1, so the angle 2 atan t goes from 0 to a right
            // angle. way thus holds a quarter of the circumference and is taken four times.
            EXPECT_NEAR(*getLengthOfConic(*conic) / (4 * way), 1, 2e-6);
        } else {
            // Open curves report the largest value as their length instead of failing.
            EXPECT_EQ(*getLengthOfConic(*conic), LARGEST_POSITIVE);
        }
        for (const int edge : {0, 1}) {
            Point3 p;
            ASSERT_TRUE(conic->getPointOnCurve(edge, number(-1, 1), p.x.v));
            EXPECT_TRUE(conic->contains(p));
            edges++;
        }

        // A parallel plane meets it where it runs to infinity.
        const Plane3 parallel = plane(s.n[0], s.n[1], s.n[2], 100);
        // The planes share their line at infinity, which an ellipse misses, a parabola touches and
        // a hyperbola crosses twice: 0, 1 and 2 points.
        EXPECT_EQ(getPointsByPlaneAndConic(parallel, *conic)->count, kind - Ellipse);

        // Read back from its text it has the same elements, and so the same text.
        std::wostringstream out;
        serialize(out, *conic);
        const std::wstring text = out.str();
        TextReader reader(text.c_str());
        Conic3 copy;
        ASSERT_TRUE(parse(reader, copy));
        ASSERT_EQ(affineKindOfConic3(copy), kind);
        const auto before = buildElementsFromConic(*conic), after = buildElementsFromConic(copy);
        EXPECT_LT(length(after->e0 - before->e0), 1e-12);
        EXPECT_LT(length(after->e1 - before->e1), 1e-7);
        EXPECT_LT(length(after->e2 - before->e2), 1e-7);

        // The tangents were computed from the formula and not from the conic, so this construction
        // is checked independently of the one by points.
        const auto touching = conicByFiveCoplanarLines(tangents);
        ASSERT_TRUE(touching);
        EXPECT_EQ(affineKindOfConic3(*touching), kind);
        for (const Point3& p : points) {
            // The conic's equation holds in the coordinates of its own frame, so the point is
            // converted first and its first three frame coordinates are put in.
            const Vec4 x = touching->toFrame(p.x);
            EXPECT_NEAR(dot(touching->polar(xyz(x.v)), xyz(x.v)), 0, 1e-7);
        }
    }
}

TEST_F(ConicTest, FivePointsOnLines)
{
    const auto p = [](double x, double y) { return point(x, y, 2); };
    // Expects the five points to lie on the two axes of the plane z = 2; (5, 7) is on neither. A
    // missing conic is reported and ends this call, so that the other arrangements still run.
    const auto pair = [&](std::array<Point3, 5> points) {
        const auto conic = conicByFiveCoplanarPoints(points);
        EXPECT_TRUE(conic);
        if (!conic) return;
        EXPECT_EQ(affineKindOfConic3(*conic), PairOfLines);
        for (const Point3& point : points) EXPECT_TRUE(conic->contains(point));
        EXPECT_FALSE(conic->contains(p(5, 7)));
        // The first frame point of a pair is the common point of its lines, whichever of the given
        // points it was.
        expectNear(affine(Point3(conic->frame[0])), {0, 0, 2});
    };
    pair({p(1, 0), p(0, 1), p(2, 0), p(0, 2), p(3, 0)});
    pair({p(0, 0), p(0, 1), p(2, 0), p(0, 2), p(3, 0)}); // the common point itself, in all places
    pair({p(3, 0), p(0, 1), p(0, 0), p(0, 2), p(2, 0)});
    pair({p(0, 1), p(0, 2), p(2, 0), p(3, 0), p(0, 0)});

    // The refusals are four points on one line, which leave the second line free to turn, then a
    // repeated point, then a point off the plane z = 2.
    EXPECT_FALSE(conicByFiveCoplanarPoints({p(1, 0), p(2, 0), p(3, 0), p(4, 0), p(0, 1)}));
    EXPECT_FALSE(conicByFiveCoplanarPoints({p(1, 0), p(1, 0), p(3, 0), p(0, 2), p(0, 1)}));
    EXPECT_FALSE(conicByFiveCoplanarPoints({p(1, 0), p(0, 1), p(3, 3), p(4, 1), point(0, 0, 0)}));
    // Giving this line twice leaves four different tangents, too few to determine a conic.
    const Line3 side = line({0, 0, 0}, {1, 0, 0});
    EXPECT_FALSE(conicByFiveCoplanarLines(
        {side, side, line({0, 0, 0}, {0, 1, 0}), line({1, 0, 0}, {1, 1, 0}), line({0, 3, 0}, {1, 2, 0})}));
}

// A right cylinder over a unit circle, cut aslant: the three frame points may be equally far from the centre.
TEST_F(ConicTest, AnEllipseIsNoCircle)
{
    std::array<Point3, 5> points;
    // The first three points are (1, 0, 1), (-1, 0, -1) and (0, 1, 1), each at distance sqrt(2)
    // from the centre. At angle PI / 4 the distance is sqrt(3), so judging by those three alone
    // would make this a circle.
    const double angles[5] = {0, PI, PI / 2, 1, 4};
    for (int i = 0; i < 5; i++) {
        const double x = std::cos(angles[i]), y = std::sin(angles[i]);
        points[i] = point(x, y, x + y);
    }
    EXPECT_EQ(affineKindOfConic3(*conicByFiveCoplanarPoints(points)), Ellipse);
}

TEST_F(ConicTest, LinesMeetConicsInOrder)
{
    for (int i = 0; i < 3000; i++) {
        const Sheet s = sheet(10);
        const double radius = number(0.1, 5), distance = number(0, 0.99) * radius;
        const auto circle = circleOnPlaneByCenterAndRadius(s.plane(), point(s.origin), radius);
        const double half = std::sqrt(radius * radius - distance * distance);
        const Vec3 first = s.at(-half, distance), second = s.at(half, distance);
        // The chord is defined by two points anywhere on its line, often outside the circle. Just
        // its direction, towards growing x, may decide which common point comes first.
        const double start = number(-20, 20);
        const Line3 chord = line(s.at(start, distance), s.at(start + number(0.1, 9), distance));
        const auto common = getPointsByLineAndConic(chord, *circle);
        ASSERT_TRUE(common);
        ASSERT_EQ(common->count, 2);
        expectNear(affine(common->points[0]), first, 1e-10);
        expectNear(affine(common->points[1]), second, 1e-10);

        // Reversing the line must reverse the order of the points.
        const auto back = getPointsByLineAndConic(line(second, first), *circle);
        ASSERT_EQ(back->count, 2);
        expectNear(affine(back->points[0]), second, 1e-10);

        EXPECT_EQ(getPointsByLineAndConic(line(s.at(0, 1.01 * radius), s.at(1, 1.01 * radius)), *circle)->count, 0);
        // from = 0 makes the point of contact one of the two points that define the line; a
        // tangent counts once in either case.
        for (const double from : {0.0, start})
            EXPECT_EQ(getPointsByLineAndConic(line(s.at(from, radius), s.at(from + 1, radius)), *circle)->count, 1);
        // Through the plane, beside the circle and on it.
        EXPECT_EQ(getPointsByLineAndConic(line(s.origin, s.origin + s.n), *circle)->count, 0);
        EXPECT_EQ(getPointsByLineAndConic(line(first, s.origin + s.n), *circle)->count, 1);

        // A plane across the chord meets it in the same points, ordered along the product of the normals.
        const Vec3 across = s.y + number(-3, 3) * s.n;
        const auto plane = Plane3::fromCoordinates({across[0], across[1], across[2], -dot(across, first)});
        const auto cut = getPointsByPlaneAndConic(*plane, *circle);
        ASSERT_EQ(cut->count, 2);
        EXPECT_GT(dot(affine(cut->points[1]) - affine(cut->points[0]), cross(across, circle->normal)), 0);
    }
    const Plane3 ground = *Plane3::fromCoordinates({0, 0, 1, 0});
    // The circle's own plane contains the whole curve, and this is answered with a count of zero
    // rather than with no result.
    EXPECT_EQ(getPointsByPlaneAndConic(ground, *circleOnPlaneByCenterAndRadius(ground, point(0, 0, 0), 1))->count, 0);
}

TEST_F(ConicTest, LinesMeetLinePairs)
{
    const auto p = [](double x, double y) { return point(x, y, 0); };
    const auto pair = conicByFiveCoplanarPoints({p(1, 0), p(0, 1), p(2, 0), p(0, 2), p(3, 0)});
    const auto count = [&](const Vec3& a, const Vec3& b) { return getPointsByLineAndConic(line(a, b), *pair)->count; };
    EXPECT_EQ(count({2, 0, 0}, {0, 2, 0}), 2);
    EXPECT_EQ(count({0, 0, 0}, {1, 1, 0}), 2); // twice the common point
    EXPECT_EQ(count({0, 0, 0}, {1, 0, 0}), 1); // one of the lines itself
    // The line meets the plane of the pair at (0.5, 1, 0), which is on neither axis.
    EXPECT_EQ(count({1, 1, 1}, {2, 1, 3}), 0); // skew to both
    // The line y = 1 crosses the y axis at (0, 1, 0) and meets the x axis at infinity; that second
    // point still counts and has a zero last coordinate.
    const auto parallel = getPointsByLineAndConic(line({0, 1, 0}, {1, 1, 0}), *pair);
    ASSERT_EQ(parallel->count, 2);
    expectNear(affine(parallel->points[0]), {0, 1, 0});
    EXPECT_TRUE(isZero(parallel->points[1].x[3]));
}

TEST_F(ConicTest, CirclesMeetCircles)
{
    for (int i = 0; i < 3000; i++) {
        const Sheet s = sheet(10);
        const double r1 = number(0.1, 5), r2 = number(0.1, 5);
        // Puts the second circle at distance d along s.x, checks each common point against both
        // radii and returns how many there are. Left is meant looking from the first centre to the
        // second, which is the side of s.y.
        const auto meet = [&](double d) {
            const Plane3 plane = s.plane();
            const auto first = circleOnPlaneByCenterAndRadius(plane, point(s.origin), r1);
            const auto second = circleOnPlaneByCenterAndRadius(plane, point(s.at(d, 0)), r2);
            const auto common = getPointsByTwoCoplanarCircles(*first, *second);
            EXPECT_TRUE(common);
            for (int k = 0; k < common->count; k++) {
                EXPECT_NEAR(length(affine(common->points[k]) - s.origin), r1, 1e-10);
                EXPECT_NEAR(length(affine(common->points[k]) - s.at(d, 0)), r2, 1e-10);
            }
            // The first one lies to the left.
            if (common->count == 2) {
                EXPECT_GT(dot(affine(common->points[0]) - s.origin, s.y), 0);
                EXPECT_LT(dot(affine(common->points[1]) - s.origin, s.y), 0);
            }
            return common->count;
        };
        // Two circles meet when their centres are between |r1 - r2| and r1 + r2 apart. Radii 3 and
        // 1 touch from inside at 2, touch from outside at 4 and cross twice in between.
        const double least = std::fabs(r1 - r2), most = r1 + r2;
        EXPECT_EQ(meet(least + number(0.01, 0.99) * (most - least)), 2);
        EXPECT_EQ(meet(most), 1);
        EXPECT_EQ(meet(1.01 * most), 0);
        // With nearly equal radii the inner contact comes close to the circles coinciding, so
        // those cases are left out.
        if (least > 0.01) {
            EXPECT_EQ(meet(least), 1);
            EXPECT_EQ(meet(0.99 * least), 0);
        }
        // Circles about one centre with different radii have no common point.
        EXPECT_EQ(meet(0), 0);
    }

    // Circles that are lines meet as lines do.
    const auto straight = [](const Vec3& p, const Vec3& way) {
        // Three evenly spaced points on a line make a circle that has degenerated into that line.
        return *circleByThreePoints(point(p), point(p + way), point(p + 2 * way));
    };
    const Conic3 along = straight({0, 0, 0}, {1, 0, 0}), across = straight({2, 0, 0}, {0, 1, 0});
    const Conic3 above = straight({2, 0, 1}, {0, 1, 0});
    const Conic3 circle = *circleByThreePoints(point(2, 0, 0), point(0, 2, 0), point(-2, 0, 0));
    expectNear(affine(getPointsByTwoCoplanarCircles(along, across)->points[0]), {2, 0, 0});
    // These lines lie in different planes and pass each other at height 1.
    EXPECT_EQ(getPointsByTwoCoplanarCircles(along, above)->count, 0);
    EXPECT_EQ(getPointsByTwoCoplanarCircles(along, circle)->count, 2);
    // The line x = 2 touches the circle of radius 2.
    EXPECT_EQ(getPointsByTwoCoplanarCircles(circle, across)->count, 1);
}

TEST_F(ConicTest, PolesAndPolars)
{
    for (int i = 0; i < 1000; i++) {
        const Sheet s = sheet(10);
        const auto circle = circleOnPlaneByCenterAndRadius(s.plane(), point(s.origin), 2);
        const double distance = number(0.5, 9);
        const auto polar = polarLineByPointAndConic(point(s.at(distance, 0)), *circle);
        ASSERT_TRUE(polar);
        // The polar of a point at distance d stands at r * r / d, here 4 / d, at right angles to
        // s.x: a point at 8 gives 0.5. Two points of different height fix the whole line.
        EXPECT_TRUE(isPointOnLine(point(s.at(4 / distance, 0)), *polar));
        EXPECT_TRUE(isPointOnLine(point(s.at(4 / distance, 1)), *polar));
        expectNear(affine(*polarPointByLineAndConic(*polar, *circle)), s.at(distance, 0), 1e-10);
        // A polar line is a line like any other: it carries places and meets things in its order.
        EXPECT_EQ(getPointsByLineAndConic(*polar, *circle)->count, distance > 2 ? 2 : 0);
        EXPECT_FALSE(polarLineByPointAndConic(point(s.at(distance, 0) + s.n), *circle));
        // The polar of the centre is the line at infinity. It is a valid result, but it has no
        // direction.
        const auto infinity = polarLineByPointAndConic(point(s.origin), *circle);
        ASSERT_TRUE(infinity);
        EXPECT_TRUE(isZero(length(infinity->direction())));
    }
}

// The tangent in one of the points that define the circle has zeros in the circle's own coordinates.
TEST_F(ConicTest, TangentsKeepTheirDirection)
{
    // Shifts a coordinate by rounding noise, so that a value which should be zero in the circle's
    // coordinates may come out with either sign.
    const auto about = [&](double x) { return x + number(-1e-15, 1e-15); };
    Vec3 direction{};
    for (int round = 0; round < 50; round++) {
        const Point3 p = point({about(1.7), about(2.3), about(3)}), q = point({about(-1), about(2), about(3)});
        const auto tangent = polarLineByPointAndConic(p, *circleByThreePoints(p, q, point({-2, -3, -1})));
        ASSERT_TRUE(tangent);
        // Vectors are compared, not lines, so a tangent that flips between two rounds fails. The
        // first round has nothing to compare with.
        if (round > 0) expectNear(tangent->direction(), direction, 1e-9);
        direction = tangent->direction();
    }
}

TEST_F(ConicTest, ArcsAreMeasuredTheWayTheyRun)
{
    const Sheet s = sheet(5);
    const Plane3 plane = s.plane();
    // Both run around, but in opposite senses.
    const std::optional<Conic3> circles[] = {circleOnPlaneByCenterAndRadius(plane, point(s.origin), 2),
                                             circleOnPlaneByCenterAndPoint(plane, point(s.origin), point(s.at(2, 0)))};
    for (const auto& circle : circles) {
        EXPECT_NEAR(*getLengthOfConicArc(*circle, CurveSubset(conicTopology())), 4 * PI, 1e-12);
        for (int i = 0; i < 200; i++) {
            const int edge = i % 2;
            const double start = number(-1, 0.99), end = number(start, 1);
            double way = 0;
            // Adds up 500 short chords as a measure that does not depend on the formula under
            // test; they fall slightly short of the arc, hence the tolerance of 1e-4.
            for (int k = 0; k < 500; k++)
                way += length(at(*circle, edge, start + (end - start) * k / 500) -
                              at(*circle, edge, start + (end - start) * (k + 1) / 500));
            const auto measure = measureCircleArc(*circle, subsetOf({{double(edge), start, end}}));
            EXPECT_NEAR(measure->length, way, 1e-4);
            // The angle is the length divided by the radius 2.
            EXPECT_NEAR(measure->angle, way / 2, 1e-4);
        }
        // A point moves counter-clockwise about the normal, back for a negative length.
        const auto quarter = getPointOnConicFromPointAndArcLength(*circle, point(s.at(2, 0)), PI);
        expectNear(affine(*quarter), s.at(0, 2));
        expectNear(affine(*getPointOnConicFromPointAndArcLength(*circle, *quarter, -PI)), s.at(2, 0));
    }
    const auto straight = circleByThreePoints(point(1, 0, 0), point(4, 0, 0), point(2, 0, 0));
    // The two pieces together lead from the first point at x = 1 to the second at x = 4, which
    // gives 3.
    EXPECT_NEAR(*getLengthOfConicArc(*straight, subsetOf({{6, 0, 1}, {7, -1, 0}})), 3, 1e-12);
    // The complementary pieces run through infinity and have no length.
    EXPECT_FALSE(getLengthOfConicArc(*straight, subsetOf({{6, -1, 0}, {7, 0, 1}})));
}

TEST_F(ConicTest, TextKeepsTheCurve)
{
    auto conic = MK_NEW(Conic3), copy = MK_NEW(Conic3);
    for (int i = 0; i < 300; i++) {
        const Sheet s = sheet(5);
        std::array<Point3, 5> points;
        for (Point3& p : points) p = point(s.at(number(-3, 3), number(-3, 3)));
        // Every third round puts a point midway between two others, so three are collinear and the
        // conic is a pair of lines.
        if (i % 3 == 0) points[2] = point(0.5 * (affine(points[0]) + affine(points[1])));
        const auto original = conicByFiveCoplanarPoints(points);
        ASSERT_TRUE(original);
        *out(&*conic) = *original;
        const std::wstring text = textOf(MKSerializeConic3, conic);
        const wchar_t* end = nullptr;
        ASSERT_EQ(MKParseConic3(copy, text.c_str(), &end), 0);
        // end must point just behind the last character that was read.
        EXPECT_EQ(end, text.c_str() + text.size());
        EXPECT_EQ(MKGetAffineKindOfConic3(copy), MKGetAffineKindOfConic3(conic));
        for (const Point3& p : points) {
            const Vec4 x = in(&*copy).toFrame(p.x);
            // The value of the equation grows with the square of the coordinates, so it is divided
            // by their squared length once that exceeds 1.
            if (original->shape == ProperConic)
                EXPECT_NEAR(dot(in(&*copy).polar(xyz(x.v)), xyz(x.v)) / std::max(1.0, dot(4, x.v, x.v)), 0, 1e-9);
            else
                EXPECT_TRUE(in(&*copy).contains(p));
        }
    }

    // Parallel lines, which meet at infinity.
    const std::wstring parallel = L"(1,0,0,1,0,1,0,0,1,-1,0,0,1)";
    const wchar_t* behind = nullptr;
    ASSERT_EQ(MKParseConic3(copy, parallel.c_str(), &behind), 0);
    EXPECT_EQ(textOf(MKSerializeConic3, copy), parallel);
    EXPECT_EQ(MKGetAffineKindOfConic3(copy), PairOfLines);
    for (const double x : {1, -1}) EXPECT_TRUE(in(&*copy).contains(point(x, 0, 7)));
    EXPECT_FALSE(in(&*copy).contains(point(0, 0, 7)));

    const std::wstring known = L"(2,0,0,0,1,1,0,0,1,0,1,0,0)";
    const wchar_t* end = nullptr;
    ASSERT_EQ(MKParseConic3(conic, known.c_str(), &end), 0);
    EXPECT_EQ(textOf(MKSerializeConic3, conic), known);
    // Blanks are not skipped, neither in front nor before a comma, and too few numbers are refused
    // as well.
    for (const wchar_t* text : {L" (2,0,0,0,1,1,0,0,1,0,1,0,0)", L"(2 ,0,0,0,1,1,0,0,1,0,1,0,0)", L"(2,0,0,0,1)", L"",
                                L"(0,1,0,0,1,1,0,0,1,0,0,0,0)"}) {
        EXPECT_EQ(MKParseConic3(conic, text, &end), -1) << text;
        // A failed parse sets end back to the start of the text.
        EXPECT_EQ(end, text);
    }
    // The refused texts must have left the conic as it was.
    EXPECT_EQ(textOf(MKSerializeConic3, conic), known);
}

TEST_F(ConicTest, EntryPointsReportWhatTheyDid)
{
    auto conic = MK_NEW(Conic3);
    auto p = MK_NEW(Point3), q = MK_NEW(Point3), r = MK_NEW(Point3);
    auto plane = MK_NEW(Plane3);
    auto real = MK_NEW(Real);
    auto place = MK_NEW(ConicParameter3);
    // A conic that was never set answers 0 when asked for its plane but -1 for its kind and
    // length; callers may tell these apart.
    EXPECT_EQ(MKGetPlaneOfConic3(conic, plane), 0);
    EXPECT_EQ(MKGetAffineKindOfConic3(conic), -1);
    EXPECT_EQ(MKGetLengthOfConic3(conic, real), -1);

    const double points[3][4] = {{2, 0, 0, 1}, {0, 2, 0, 1}, {-2, 0, 0, 1}};
    MKSetPointDoubleCoordinates3(const_cast<double*>(points[0]), p);
    MKSetPointDoubleCoordinates3(const_cast<double*>(points[1]), q);
    MKSetPointDoubleCoordinates3(const_cast<double*>(points[2]), r);
    ASSERT_EQ(MKGetCircleByThreePoints3(p, q, r, conic), 1);
    // This variant needs the plane, so a null one gives -1, while a repeated point gives 0.
    // Neither call may disturb the stored circle, whose plane, length and radius are read next.
    EXPECT_EQ(MKGetCircleByThreePointsSP3(p, q, r, nullptr, conic), -1);
    EXPECT_EQ(MKGetCircleByThreePoints3(p, q, p, conic), 0);
    EXPECT_EQ(MKGetPlaneOfConic3(conic, plane), 1);
    // The number itself is pinned down here, not the name Circle, because callers of the handle
    // functions receive a plain integer.
    EXPECT_EQ(MKGetAffineKindOfConic3(conic), 7);
    double value = 0;
    EXPECT_EQ(MKGetLengthOfConic3(conic, real), 1);
    MKGetRealDoubleValue(real, &value);
    EXPECT_DOUBLE_EQ(value, 4 * PI);
    EXPECT_EQ(MKGetRadiusOfCircle3(conic, real), 1);
    MKGetRealDoubleValue(real, &value);
    EXPECT_DOUBLE_EQ(value, 2);
    // Overwrites p, q and r. The new q lies a third of a turn from (2, 0, 0) on the circle of
    // radius 2, where 1 + 3 = 4.
    EXPECT_EQ(MKGetThreePointsOnCircleConic3(conic, p, q, r), 1);
    expectNear(affine(in(&*q)), {-1, std::sqrt(3), 0});
    EXPECT_EQ(MKGetOriginOfConic3(conic, p), 1);
    expectNear(affine(in(&*p)), {2, 0, 0});
    EXPECT_EQ(MKIsPointOnConic3(p, conic), 1);
    const wchar_t* end;
    EXPECT_EQ(MKParseConicParameter3(place, L"(2,0.5)", &end), 0);
    // The text is a valid parameter, but a circle has no edge 2. The call returns 0 and p keeps
    // its earlier place.
    EXPECT_EQ(MKGetPointFromConicParameter3(place, conic, p), 0);
    expectNear(affine(in(&*p)), {2, 0, 0});
    // The casts pass a point off as a conic; the call must notice this at run time and answer -1.
    EXPECT_EQ(MKCopyConic3(conic, reinterpret_cast<sMKConic3*>(static_cast<sMKPoint3*>(p))), -1);
}

} // namespace
