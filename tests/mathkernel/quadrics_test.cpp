/*
 * Checks how spheres, cones and cylinders are built, cut by lines and planes, transformed and
 * stored, largely by drawing random figures, working out the expected result from plain geometry
 * and comparing within a tolerance. A recurring path is the round trip: a point of known position
 * goes through `getQuadricParameter` to a place, made of a face and two numbers, and
 * `getPointOnSurface` has to bring it back. Fixed cases cover borders, points at infinity and
 * degenerate input, where an empty optional stands for no result. The last two tests use the `MK`
 * entry points, which work on handles and answer with 1, 0 or -1.
 */
#include "quadric_samples.h"

using namespace mk;

namespace {

class QuadricTest : public SolidSampleTest {};

// Puts p into the quadratic form of the surface by pairing its polar with p itself, which gives
// zero on the surface. Doubling the homogeneous coordinates of p multiplies the result by four, so
// a tolerance on it depends on their scale.
double valueAt(const Quadric3& quadric, const Point3& p)
{
    return dot(quadric.polar(p.x), p.x);
}

TEST_F(QuadricTest, SpheresFromAllInputs)
{
    for (int i = 0; i < 2000; i++) {
        const Vec3 center = place(20);
        const double radius = std::pow(10, number(-2, 2));
        const Point3 points[] = {point(center + radius * unit()), point(center + radius * unit()),
                                 point(center + radius * unit()), point(center + radius * unit())};
        const Vec3 u = affine(points[1]) - affine(points[0]), v = affine(points[2]) - affine(points[0]),
                   w = affine(points[3]) - affine(points[0]);
        // Six times the volume of the tetrahedron between the four points, measured in cubed
        // radii. Near zero the points almost share a plane, and rounding would spoil the sphere
        // through them.
        const double volume = std::fabs(dot(u, cross(v, w))) / (radius * radius * radius);
        // The second sphere gets its centre with all four homogeneous coordinates negated, which
        // is still the same point.
        const std::optional<Quadric3> spheres[] = {sphereByCenterAndPoint(point(center), points[0]),
                                                   sphereByCenterAndRadius(Point3(-point(center).x), radius),
                                                   sphereByFourPoints(points[0], points[1], points[2], points[3])};
        for (const auto& sphere : spheres) {
            // Tells the sphere by four points from the others by its address, so the loop must
            // bind by reference; with a copy the flat samples would no longer be skipped.
            if (&sphere == &spheres[2] && volume < 0.01) continue;
            ASSERT_TRUE(sphere);
            ASSERT_EQ(sphere->kind, Sphere);
            EXPECT_NEAR(sphere->a, radius, 1e-10);
            expectNear(affine(Point3(sphere->frame[3])), center, 1e-10);

            // Every point has a place, and every place its point.
            const Vec3 way = unit();
            const auto place = getQuadricParameter(point(center + radius * way), *sphere);
            ASSERT_TRUE(place);
            EXPECT_LE(std::max(std::fabs(place->u), std::fabs(place->v)), 1);
            Point3 back;
            ASSERT_TRUE(sphere->getPointOnSurface(place->face, place->u, place->v, back.x.v));
            expectNear(affine(back), center + radius * way, 1e-10);
            EXPECT_NEAR(valueAt(*sphere, back), 0, 1e-10);
        }
    }
}

TEST_F(QuadricTest, StoredPlacesOnASphere)
{
    const auto sphere = sphereByCenterAndRadius(point(1, 2, 3), 2);
    // Faces 0, 2 and 4 look along +x, +y and +z, and the next odd number is the opposite side. On
    // face 0 the place (0.5, 0.25) means the direction (1, 0.5, 0.25), whose length is the root of
    // 1.3125; s stretches it to the radius 2. The other axes follow by cyclic exchange, and odd
    // faces negate the whole direction.
    const double s = 2 / std::sqrt(1 + 0.25 + 0.0625);
    const struct {
        int face;
        Vec3 offset;
    } cases[] = {{0, {1, 0.5, 0.25}},    {1, {-1, -0.5, -0.25}}, {2, {0.25, 1, 0.5}},
                 {3, {-0.25, -1, -0.5}}, {4, {0.5, 0.25, 1}},    {5, {-0.5, -0.25, -1}}};
    for (const auto& c : cases) {
        Point3 p;
        ASSERT_TRUE(sphere->getPointOnSurface(c.face, 0.5, 0.25, p.x.v));
        expectNear(affine(p), Vec3{1, 2, 3} + s * c.offset);
    }
    // The offset from the centre is (1, 1, 0), so two faces tie and the lower number is expected,
    // with u = 1 and v = 0.
    const auto border = getQuadricParameter(point(2, 3, 3), *sphere); // belongs to faces 0 and 2
    EXPECT_EQ(border->face, 0);
    EXPECT_DOUBLE_EQ(border->u, 1);
    // The centre has no direction from itself and so no place.
    EXPECT_FALSE(getQuadricParameter(point(1, 2, 3), *sphere));
    for (int i = 0; i < 1000; i++) {
        // Rounding may not put a place on the border beyond it, where no face has it.
        const Vec3 center = place(10);
        const auto random = sphereByCenterAndRadius(point(center), number(1, 5));
        // The vector (1, ±1, 0.5) has the length 1.5, the root of 2.25, so p lies on the sphere
        // and exactly between two faces before rounding.
        const Point3 p = point(center + random->a / std::sqrt(2.25) * Vec3{1, i % 2 ? 1.0 : -1.0, 0.5});
        const auto found = getQuadricParameter(p, *random);
        Point3 back;
        ASSERT_TRUE(found && random->getPointOnSurface(found->face, found->u, found->v, back.x.v));
        expectNear(affine(back), affine(p));
    }
    Vec4 x;
    EXPECT_FALSE(sphere->getPointOnSurface(13, 0, 0, x.v));
    EXPECT_FALSE(sphere->getPointOnSurface(23, 0, 0, x.v));
    EXPECT_FALSE(sphere->getPointOnSurface(0, 1.0000001, 0, x.v));
    // Comparisons with NaN are false, so a range test of the form "u > 1 is refused" would let it
    // pass.
    EXPECT_FALSE(sphere->getPointOnSurface(0, std::nan(""), 0, x.v));
}

TEST_F(QuadricTest, SpheresThatAreFlat)
{
    const Point3 infinity(1, 0, 0, 0);
    // The four points share the plane z = 2 but no circle. The sphere becomes flat, and `frame[3]`
    // then holds the coordinates of the plane instead of a centre.
    const auto ground = sphereByFourPoints(point(1, 0, 2), point(0, 1, 2), point(-1, 0, 2), point(3, 5, 2));
    ASSERT_TRUE(ground);
    EXPECT_EQ(ground->kind, DoublePlane);
    EXPECT_TRUE(arePlanesEqual(*Plane3::fromCoordinates(ground->frame[3]), plane(0, 0, 1, -2)));
    // Around a centre at infinity in direction x, the sphere through (2, 5, 7) turns into the
    // plane across that direction, x = 2.
    const auto wall = sphereByCenterAndPoint(infinity, point(2, 5, 7));
    EXPECT_TRUE(arePlanesEqual(*Plane3::fromCoordinates(wall->frame[3]), plane(1, 0, 0, -2)));
    for (const Point3& center : {point(2, 5, 7), Point3(0, 1, 0, 0)}) { // nothing of it is left in the figure
        const auto faraway = sphereByCenterAndPoint(center, infinity);
        EXPECT_EQ(faraway->kind, DoublePlane);
        // A zero normal with a valid quadric is the plane at infinity, so `xyz` of the row has the
        // length 0.
        EXPECT_EQ(length(xyz(faraway->frame[3].v)), 0);
    }

    // Input that settles no sphere gives an empty result: four points on one line, or three
    // ordinary points together with one at infinity.
    EXPECT_FALSE(sphereByFourPoints(point(0, 0, 0), point(1, 1, 1), point(2, 2, 2), point(3, 3, 3)));
    EXPECT_FALSE(sphereByFourPoints(point(0, 0, 0), point(1, 1, 1), point(2, 0, 2), infinity));
    EXPECT_FALSE(sphereByCenterAndPoint(point(1, 2, 3), point(1, 2, 3)));
    // The radius 1e-13 is positive but is refused like zero, so there is a lower limit above zero.
    for (const double radius : {0.0, -1.0, 1e-13}) EXPECT_FALSE(sphereByCenterAndRadius(point(0, 0, 0), radius));
    EXPECT_FALSE(sphereByCenterAndRadius(infinity, 1));
}

TEST_F(QuadricTest, PlacesOnConesAndCylinders)
{
    for (int i = 0; i < 3000; i++) {
        const Solid s = solid(i % 2);
        for (int k = 0; k < 10; k++) {
            const Vec3 p = s.at(number(0, TWO_PI), number(-1, 0.9));
            EXPECT_NEAR(valueAt(s.quadric, point(p)), 0, 1e-10);
            const auto place = getQuadricParameter(point(p), s.quadric);
            ASSERT_TRUE(place);
            Point3 back;
            ASSERT_TRUE(s.quadric.getPointOnSurface(place->face, place->u, place->v, back.x.v));
            expectNear(affine(back), p, 1e-8);
        }
        // The generators through the frame points, where the charts meet.
        for (int k = 0; k < 3; k++) {
            // A copy, because `hnormalize` changes the vector in place; afterwards its first three
            // coordinates can be used as an ordinary point.
            Vec4 rim = s.quadric.frame[k];
            ASSERT_TRUE(hnormalize(4, rim.v));
            for (const double share : {-2.0, -0.5, 0.0, 0.5}) {
                // On a cone `apex` is a point, and share 1 would reach it, where all generators
                // meet; the shares stop at 0.5. On a cylinder `apex` is added as a vector along
                // the generator.
                const Vec3 p = s.isCone ? xyz(rim.v) + share * (s.apex - xyz(rim.v)) : xyz(rim.v) + share * s.apex;
                const auto place = getQuadricParameter(point(p), s.quadric);
                ASSERT_TRUE(place) << k << ' ' << share;
                Point3 back;
                ASSERT_TRUE(s.quadric.getPointOnSurface(place->face, place->u, place->v, back.x.v));
                expectNear(affine(back), p, 1e-8);
            }
        }
    }
}

TEST_F(QuadricTest, CylindersAreBounded)
{
    // Solves c*z + d = 0 for the height of a bounding plane, such as 3 for (0, 0, 1, -3). It needs
    // planes across the z axis: with c = 0 it would divide by zero.
    const auto height = [](const Quadric3& cylinder, int i) { return -cylinder.bounds[i][3] / cylinder.bounds[i][2]; };
    // Without a subset of the axis the bounds are expected at heights -8 and 8. The second axis,
    // at x = 10, shows that this also holds for an axis outside that range in x.
    for (const double x : {0.0, 10.0}) {
        const Line3 axis = line({x, 0, 0}, {x, 0, 1});
        const auto whole = cylinderByAxisAndPoint(axis, nullptr, point(x + 2, 0, 1));
        ASSERT_TRUE(whole);
        EXPECT_NEAR(height(*whole, 0), -8, 1e-12);
        EXPECT_NEAR(height(*whole, 1), 8, 1e-12);
        // The sign off the surface depends on how the cylinder was made: a point on the axis is
        // negative here, but positive for the cylinder from a conic further down.
        EXPECT_LT(valueAt(*whole, point(x, 0, 3)), 0);
        EXPECT_NEAR(valueAt(*whole, point(x, 2, 3)), 0, 1e-12);
    }
    // The limit of 8 applies to coordinates, not to the distance along the axis: (-8, -8, 0) is
    // about 11.3 away from the origin.
    const auto aslant = cylinderByAxisAndPoint(line({0, 0, 0}, {1, 1, 0}), nullptr, point(0, 0, 1));
    EXPECT_TRUE(isPointOnPlane(point(-8, -8, 0), *Plane3::fromCoordinates(aslant->bounds[0])));

    Line3 axis;
    CurveSubset segment(lineTopology());
    // The segment from z = 1 to z = 3 supplies the bounds. The point (2, 0, 0) lies below it and
    // still serves to fix the radius.
    ASSERT_EQ(sublineByTwoPoints(point(0, 0, 1), point(0, 0, 3), axis, segment, false), 2);
    const auto part = cylinderByAxisAndPoint(axis, &segment, point(2, 0, 0));
    ASSERT_TRUE(part);
    EXPECT_NEAR(height(*part, 0), 1, 1e-12);
    EXPECT_NEAR(height(*part, 1), 3, 1e-12);
    // The point is on the axis, which would make the radius zero.
    EXPECT_FALSE(cylinderByAxisAndPoint(axis, &segment, point(0, 0, 7)));

    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    const auto product = cylinderByConicAndVector(*circle, {0, 0, 2});
    // The conic lies in the lower bound, and the vector carries it to the upper one, from 0 to 2.
    EXPECT_NEAR(height(*product, 0), 0, 1e-12);
    EXPECT_NEAR(height(*product, 1), 2, 1e-12);
    EXPECT_GT(valueAt(*product, point(0, 0, 5)), 0);
    EXPECT_FALSE(cylinderByConicAndVector(*circle, {0, 0, 0}));
    // The line gives the direction but no length, so the upper bound falls back to 8. It need not
    // pass through the circle.
    EXPECT_NEAR(height(*cylinderByConicAndLine(*circle, line({5, 0, 0}, {5, 0, 1})), 1), 8, 1e-12);

    const auto cone = coneByConicAndPoint(*circle, point(1, 1, 4));
    // A cone is bounded by the plane of its conic and by a parallel plane through its apex, here
    // at height 4.
    EXPECT_NEAR(height(*cone, 0), 0, 1e-12);
    EXPECT_NEAR(height(*cone, 1), 4, 1e-12);
    // Three points on one line give no proper conic to build a cone on.
    EXPECT_FALSE(
        coneByConicAndPoint(*circleByThreePoints(point(0, 0, 0), point(1, 0, 0), point(2, 0, 0)), point(1, 1, 4)));
}

// The points that a line has in common with a surface lie on both, in the order of the line.
TEST_F(QuadricTest, LinesMeetQuadrics)
{
    int two = 0;
    for (int i = 0; i < 3000; i++) {
        std::optional<Quadric3> quadric;
        Vec3 inside[2];
        if (i % 3 == 0) {
            const Vec3 center = place(20);
            const double radius = std::pow(10, number(-2, 1));
            quadric = sphereByCenterAndRadius(point(center), radius);
            inside[0] = center + radius * unit();
            inside[1] = center + radius * unit();
        } else {
            const Solid s = solid(i % 3 == 1);
            quadric = s.quadric;
            const double angle = number(0, 5);
            inside[0] = s.at(angle, number(-1, 0.8));
            // The angles differ by 0.5 to 5, less than a full turn of about 6.28, so the two
            // points are on different generators. On a shared one the line would lie in the
            // surface.
            inside[1] = s.at(angle + number(0.5, 5), number(-1, 0.8));
        }
        // The line is defined by points away from the solutions but in the same direction, since
        // `to` is greater than `from`. With 3 and 4, for instance, both lie beyond `inside[1]`,
        // and `inside[0]` must still come first.
        const double from = number(-9, 9), to = from + number(0.1, 5);
        const Vec3 way = inside[1] - inside[0];
        const auto common = getPointsByLineAndQuadric(line(inside[0] + from * way, inside[0] + to * way), *quadric);
        ASSERT_TRUE(common);
        ASSERT_EQ(common->count, 2);
        expectNear(affine(common->points[0]), inside[0], 1e-8);
        expectNear(affine(common->points[1]), inside[1], 1e-8);
        two++;
    }
    EXPECT_EQ(two, 3000);
    const auto sphere = sphereByCenterAndRadius(point(0, 0, 0), 1);
    // The line x = 1 touches the unit sphere, and the double solution counts once.
    EXPECT_EQ(getPointsByLineAndQuadric(line({1, -5, 0}, {1, 2, 0}), *sphere)->count, 1);
    // A miss is a present result with the count 0, not an empty optional, so the dereference is
    // valid.
    EXPECT_EQ(getPointsByLineAndQuadric(line({1.1, -5, 0}, {1.1, 2, 0}), *sphere)->count, 0);
    // Along the generator of a cone, and along an axis, which meets a cylinder nowhere.
    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    EXPECT_EQ(
        getPointsByLineAndQuadric(line({0, 0, 2}, {1, 0, 0}), *coneByConicAndPoint(*circle, point(0, 0, 2)))->count, 0);
}

// They have all points in common with it, or none.
TEST_F(QuadricTest, GeneratorsMeetTheirSurfaceNowhere)
{
    for (int round = 0; round < 300; round++) {
        // Both points of the line share an angle and differ in their share, which puts the line on
        // one generator.
        const Solid surface = solid(round % 2);
        const double angle = number(0, 6);
        const auto common =
            getPointsByLineAndQuadric(line(surface.at(angle, 0), surface.at(angle, 0.7)), surface.quadric);
        ASSERT_TRUE(common);
        EXPECT_EQ(common->count, 0) << round;
    }
}

TEST_F(QuadricTest, PlaneSections)
{
    int sections = 0;
    for (int i = 0; i < 3000; i++) {
        const Vec3 center = place(10), n = unit();
        const double radius = number(0.1, 5), height = number(-1.2, 1.2) * radius;
        // A plane with normal n at the signed distance `height` from the centre. Heights reach 1.2
        // radii, so some planes miss the sphere.
        const Plane3 cut = plane(n[0], n[1], n[2], -dot(n, center) - height);
        const auto circle = conicByQuadricAndPlane(*sphereByCenterAndRadius(point(center), radius), cut);
        ASSERT_EQ(circle.has_value(), std::fabs(height) < radius);
        if (circle) {
            ASSERT_EQ(affineKindOfConic3(*circle), Circle);
            // Pythagoras: a sphere of radius 5 cut at height 3 leaves a circle of radius 4.
            EXPECT_NEAR(getCircle(*circle)->radius, std::sqrt(radius * radius - height * height), 1e-9);
            // The circle takes over the side that the plane faces, not just its direction.
            expectNear(circle->normal, n, 1e-10);
        }

        const Solid s = solid(i % 2);
        // The angles 0, 2 and 4 keep the three points on separate generators, so they span a
        // plane.
        const Vec3 p = s.at(0, number(-0.5, 0.8)), q = s.at(2, number(-0.5, 0.8)), r = s.at(4, number(-0.5, 0.8));
        const auto section = conicByQuadricAndPlane(s.quadric, *planeByThreePoints(point(p), point(q), point(r)));
        ASSERT_TRUE(section);
        EXPECT_EQ(section->shape, ProperConic);
        for (const Vec3& x : {p, q, r}) {
            const Vec4 y = section->toFrame(point(x).x);
            // The form grows with the square of the coordinates, so the error is divided by their
            // squared length once that exceeds 1.
            EXPECT_NEAR(dot(section->polar(xyz(y.v)), xyz(y.v)) / std::max(1.0, dot(4, y.v, y.v)), 0, 1e-10);
        }
        for (const double t : {-0.7, 0.3}) {
            Point3 x;
            ASSERT_TRUE(section->getPointOnCurve(1, t, x.x.v));
            EXPECT_NEAR(valueAt(s.quadric, x), 0, 1e-9);
            sections++;
        }
    }
}

// Rounding errors put the plane a little inside or outside of the sphere.
TEST_F(QuadricTest, PlanesThatTouchASphere)
{
    for (int i = 0; i < 3000; i++) {
        // Runs through the sizes 0.1, 1, 10, 100 and 1000. Centre, radius and the tolerances for
        // lengths scale along, because rounding errors do.
        const double size = std::pow(10, i % 5 - 1);
        const Vec3 center = place(2 * size), n = unit();
        const double radius = number(0.1, 1) * size;
        const Quadric3 sphere = *sphereByCenterAndRadius(point(center), radius);
        const auto cut = [&](double height) {
            return conicByQuadricAndPlane(sphere, plane(n[0], n[1], n[2], -dot(n, center) - height));
        };
        // A touching plane must give a tiny circle at the point of contact, whichever side
        // rounding puts it on.
        const auto circle = cut(radius);
        ASSERT_TRUE(circle) << i;
        ASSERT_TRUE(getCircle(*circle)) << i;
        EXPECT_LT(getCircle(*circle)->radius, 1e-8 * size);
        expectNear(getCircle(*circle)->center, center + radius * n, 1e-10 * size);
        expectNear(circle->normal, n, 1e-10);
        // The allowance for touching is narrow: a billionth of the size further out, there is no
        // section.
        EXPECT_FALSE(cut(radius + 1e-9 * size));
        // At depth e below the top the radius is nearly the root of 2*e*r. With size 1 and r = 0.5
        // this is the root of 1e-9, about 3.2e-5, far more than the depth itself.
        EXPECT_NEAR(getCircle(*cut(radius - 1e-9 * size))->radius, std::sqrt(2e-9 * size * radius), 1e-6 * size);
    }
}

// Planes through the apex cut generators out of a cone, planes along the axis of a cylinder parallel lines.
TEST_F(QuadricTest, SectionsThroughTheApex)
{
    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    const Quadric3 cone = *coneByConicAndPoint(*circle, point(0, 0, 2));
    const Quadric3 cylinder = *cylinderByConicAndVector(*circle, {0, 0, 2});
    // Returns nothing, as `ASSERT_TRUE` requires; a failure there leaves the lambda but not the
    // test.
    const auto expectLines = [](const std::optional<Conic3>& conic, AffineKind kind, const std::vector<Vec3>& on) {
        ASSERT_TRUE(conic);
        EXPECT_EQ(affineKindOfConic3(*conic), kind);
        EXPECT_TRUE(conic->getPlane());
        for (const Vec3& x : on) EXPECT_TRUE(conic->contains(point(x)));
        // For the cut x = 0 the origin is in the plane but between the two lines, so this tells a
        // pair of lines from a whole plane.
        EXPECT_FALSE(conic->contains(point(0, 0, 0)));
    };
    expectLines(conicByQuadricAndPlane(cone, plane(1, 0, 0, 0)), PairOfLines, {{0, 1, 0}, {0, -1, 0}, {0, 0.5, 1}});
    // The plane 2x + z = 2 touches the cone along one generator, so the double line is reported as
    // one.
    expectLines(conicByQuadricAndPlane(cone, plane(2, 0, 1, -2)), OneLine, {{1, 0, 0}, {0, 0, 2}});
    // This plane passes through the apex but meets the ground at x = 2, outside the circle. The
    // apex alone is not a conic.
    EXPECT_FALSE(conicByQuadricAndPlane(cone, plane(1, 0, 1, -2)));
    // At x = 0.6 the unit circle has y = ±0.8. The point at z = 7 is above the upper bound 2, so
    // the section is not clipped by the bounds.
    expectLines(conicByQuadricAndPlane(cylinder, plane(1, 0, 0, -0.6)), PairOfLines, {{0.6, 0.8, 0}, {0.6, -0.8, 7}});
    expectLines(conicByQuadricAndPlane(cylinder, plane(1, 0, 0, -1)), OneLine, {{1, 0, 0}, {1, 0, 5}});
    EXPECT_FALSE(conicByQuadricAndPlane(cylinder, plane(1, 0, 0, -2)));

    const auto ground = sphereByFourPoints(point(1, 0, 2), point(0, 1, 2), point(-1, 0, 2), point(3, 5, 2));
    expectLines(conicByQuadricAndPlane(*ground, plane(1, 0, 0, -1)), OneLine, {{1, 0, 2}, {1, 7, 2}});
    // The same plane with its sign reversed: it has all points in common with the flat sphere,
    // which leaves no line to report.
    EXPECT_FALSE(conicByQuadricAndPlane(*ground, plane(0, 0, -1, 2)));
}

TEST_F(QuadricTest, SpheresMeetSpheres)
{
    for (int i = 0; i < 1000; i++) {
        const Vec3 center = place(10), way = unit();
        const double r1 = number(0.1, 5), r2 = number(0.1, 5);
        // Spheres cross in a circle between these two distances. Radii 3 and 1 give 2 and 4, and d
        // is then drawn from 2.02 to 3.98.
        const double least = std::fabs(r1 - r2), most = r1 + r2;
        const auto meet = [&](double d) {
            return getCircleByTwoSpheres(*sphereByCenterAndRadius(point(center), r1),
                                         *sphereByCenterAndRadius(point(center + d * way), r2));
        };
        const double d = least + number(0.01, 0.99) * (most - least);
        const auto circle = meet(d);
        ASSERT_TRUE(circle);
        for (const double t : {-0.5, 0.0, 0.8}) {
            Point3 x;
            ASSERT_TRUE(circle->getPointOnCurve(0, t, x.x.v));
            EXPECT_NEAR(length(affine(x) - center), r1, 1e-9);
            EXPECT_NEAR(length(affine(x) - center - d * way), r2, 1e-9);
        }
        // Covers a common centre, one sphere inside the other, touching from inside and outside,
        // and lying apart. Unlike a touching plane, touching spheres give no circle.
        for (const double apart : {0.0, 0.9 * least, least, most, 1.1 * most}) EXPECT_FALSE(meet(apart));
    }
}

TEST_F(QuadricTest, PolesAndPolarPlanes)
{
    for (int i = 0; i < 1000; i++) {
        const Vec3 center = place(10), way = unit();
        const double distance = number(0.5, 9);
        const auto sphere = sphereByCenterAndRadius(point(center), 2);
        const auto polar = polarPlaneByPointAndQuadric(point(center + distance * way), *sphere);
        ASSERT_TRUE(polar);
        // The polar plane cuts the ray to the pole at r²/distance: with r = 2 and a pole at
        // distance 8 that is 0.5.
        EXPECT_TRUE(isPointOnPlane(point(center + 4 / distance * way), *polar));
        // The cross product vanishes for parallel vectors of either sense, so the sign of the
        // normal is left open.
        EXPECT_LT(length(cross(polar->normal(), way)), 1e-12);
        expectNear(affine(*polarPointByPlaneAndSphere(*polar, *sphere)), center + distance * way, 1e-9);
    }
    const auto sphere = sphereByCenterAndRadius(point(0, 0, 0), 1);
    // The polar of a plane through the centre moves out to infinity along the normal, hence the
    // weight 0.
    EXPECT_TRUE(arePointsEqual(*polarPointByPlaneAndSphere(plane(0, 1, 0, 0), *sphere), Point3(0, 1, 0, 0)));
    const auto circle = circleByThreePoints(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0));
    const auto cone = coneByConicAndPoint(*circle, point(0, 0, 2));
    // For a point on the surface the polar plane is the tangent plane, here 2x + z = 2 along the
    // generator to the apex.
    EXPECT_TRUE(arePlanesEqual(*polarPlaneByPointAndQuadric(point(1, 0, 0), *cone), plane(2, 0, 1, -2)));
    // At the apex the form of the cone is singular, and the polar has no coordinates left.
    EXPECT_FALSE(polarPlaneByPointAndQuadric(point(0, 0, 2), *cone));
    EXPECT_FALSE(polarPointByPlaneAndSphere(plane(0, 1, 0, 0), *cone));
}

TEST_F(QuadricTest, ImagesKeepPlaces)
{
    for (int i = 0; i < 500; i++) {
        // A rotation, a dilation and a translation.
        double m[16] = {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 1, 2, 3, 1};
        const Vec3 axis = unit();
        ASSERT_TRUE(concatRotation(m, number(0, 360), axis.v));
        const auto image = [&](const Vec3& x) { return affine(*apply(m, point(x))); };

        const auto sphere = sphereByCenterAndRadius(point(1, 2, 3), 1.5);
        const auto bigger = apply(m, *sphere);
        ASSERT_TRUE(bigger);
        // The dilation by 2 turns the radius 1.5 into 3; rotation and translation leave it alone.
        EXPECT_NEAR(bigger->a, 3, 1e-12);
        expectNear(affine(Point3(bigger->frame[3])), image({1, 2, 3}), 1e-10);

        const Solid s = solid(i % 2);
        const auto moved = apply(m, s.quadric);
        ASSERT_TRUE(moved);
        const Vec3 p = s.at(number(0, 6), number(-1, 0.9));
        const auto place = getQuadricParameter(point(p), s.quadric);
        ASSERT_TRUE(place);
        Point3 x;
        // Uses the place found on the surface before the move. It names the image of the same
        // point only if the frame is carried along in the same order.
        ASSERT_TRUE(moved->getPointOnSurface(place->face, place->u, place->v, x.x.v));
        expectNear(affine(x), image(p), 1e-7);
        EXPECT_TRUE(isPointOnPlane(point(image(s.base.origin)), *Plane3::fromCoordinates(moved->bounds[0])));
    }
}

// A point on a surface keeps its place when the figure is stored, read again and moved. On spheres it keeps its
// direction from the centre, on cones and cylinders its place on the conic and on the generator.
TEST_F(QuadricTest, BoundPointsFollowTheirQuadric)
{
    auto stored = MK_NEW(QuadricParameter3), read = MK_NEW(QuadricParameter3);
    auto quadric = MK_NEW(Quadric3);
    auto bound = MK_NEW(Point3);
    for (int i = 0; i < 1000; i++) {
        const bool isCone = i % 3 == 1;
        const Sheet from = sheet(5);
        Sheet to = isCone ? from : sheet(5);
        // The cone is shifted by just 1e-7 and keeps its size, while spheres and cylinders get a
        // new sheet and a new scale.
        if (isCone) to.origin = to.origin + 1e-7 * unit();
        const double size = isCone ? 1 : number(0.5, 2);
        const Vec3 way = unit(), tip = {1, 2, 3};
        // Makes the figure from the same recipe before and after the move: a circle at angles 0, 1
        // and 2 on the sheet, with a top at `tip`, all scaled together.
        const auto build = [&](const Sheet& s, double scale) {
            const auto at = [&](double angle) { return point(s.at(scale * std::cos(angle), scale * std::sin(angle))); };
            const Vec3 top = s.at(scale * tip[0], scale * tip[1], scale * tip[2]);
            const auto circle = circleByThreePoints(at(0), at(1), at(2));
            return *(i % 3 == 0 ? sphereByCenterAndRadius(point(s.origin), scale)
                     : isCone   ? coneByConicAndPoint(*circle, point(top))
                                : cylinderByConicAndVector(*circle, top - s.origin));
        };
        const double angle = number(0, 6), share = number(-1, 0.9);
        const auto placeOn = [&](const Sheet& s, double scale) {
            if (i % 3 == 0) return s.origin + scale * way;
            const Vec3 rim = s.at(scale * std::cos(angle), scale * std::sin(angle));
            const Vec3 top = s.at(scale * tip[0], scale * tip[1], scale * tip[2]);
            // The generator of a cone runs from the rim to the top, that of a cylinder parallel to
            // the line from the origin to the top.
            return rim + share * (top - (isCone ? rim : s.origin));
        };
        *out(&*quadric) = build(from, 1);
        *out(&*bound) = point(placeOn(from, 1));
        // The place has to be taken before the handle `quadric` is overwritten with the moved
        // figure.
        ASSERT_EQ(MKGetParameterFromQuadricPoint3(bound, quadric, stored), 1);
        const std::wstring text = textOf(MKSerializeQuadricParameter3, stored);
        const wchar_t* end;
        ASSERT_EQ(MKParseQuadricParameter3(read, text.c_str(), &end), 0);
        *out(&*quadric) = build(to, size);
        // Takes `read`, not `stored`, so the place has gone through its text and any digits lost
        // there would show up.
        ASSERT_EQ(MKGetPointFromQuadricParameter3(read, quadric, bound), 1);
        expectNear(affine(in(&*bound)), placeOn(to, size), isCone ? 1e-5 : 1e-7);
    }
}

TEST_F(QuadricTest, EntryPointsReportWhatTheyDid)
{
    auto quadric = MK_NEW(Quadric3);
    auto p = MK_NEW(Point3), q = MK_NEW(Point3);
    auto flat = MK_NEW(Plane3);
    auto place = MK_NEW(QuadricParameter3);
    auto formula = MK_NEW(Expression);
    double values[5] = {7, 7, 7, 7, 7};
    // A new handle holds no sphere yet: the answer is -1 and the caller's array stays untouched.
    EXPECT_EQ(MKGetSphereDoubleCoordinates3(quadric, values), -1);
    EXPECT_EQ(values[0], 7);

    *out(&*p) = point(1, 2, 3);
    *out(&*q) = point(1, 2, 5);
    ASSERT_EQ(MKGetSphereByCenterAndPoint3(p, q, quadric), 1);
    ASSERT_EQ(MKGetSphereDoubleCoordinates3(quadric, values), 1);
    // Centre, weight 1 and radius 2, the distance from (1, 2, 3) to (1, 2, 5).
    const double expected[5] = {1, 2, 3, 1, 2};
    for (int i = 0; i < 5; i++) EXPECT_NEAR(values[i], expected[i], 1e-14);
    EXPECT_EQ(MKGetPlaneOfDegeneratedQuadric3(quadric, flat), 0);
    EXPECT_EQ(MKGetSphereByCenterAndPoint3(p, p, quadric), -1);

    // The second formula describes a single point. The third has the same points as the first but
    // twice its coefficients, and gets 0 like the plane.
    const struct {
        const wchar_t* text;
        int result;
    } formulas[] = {{L"x^2+y^2+z^2-4", 1}, {L"(x-1)^2+y^2+z^2", -1}, {L"2*x^2+2*y^2+2*z^2-8", 0}, {L"x+y+z-1", 0}};
    for (const auto& f : formulas) {
        ASSERT_EQ(MKInitializeExpression(formula, f.text), 1);
        EXPECT_EQ(MKGetSphereByExpression3(formula, quadric), f.result) << f.text;
    }
    // The sphere of the first formula is still there, so the results 0 and -1 left the handle
    // alone.
    EXPECT_EQ(MKGetSphereDoubleCoordinates3(quadric, values), 1);
    EXPECT_EQ(values[4], 2);

    // With the centre at infinity the result is flat. The call reports 0 but does fill the handle,
    // so the plane can be read from it.
    out(&*q)->x = {1, 0, 0, 0};
    ASSERT_EQ(MKGetSphereByCenterAndPoint3(q, p, quadric), 0);
    EXPECT_EQ(MKGetPlaneOfDegeneratedQuadric3(quadric, flat), 1);
    EXPECT_EQ(MKGetSphereDoubleCoordinates3(quadric, values), 0);
    // Here 0 comes with a written radius of 0, whereas -1 above left the values as they were.
    EXPECT_EQ(values[4], 0);

    const wchar_t *text = L"(3, 0.5,-0.25) and more", *end = nullptr;
    ASSERT_EQ(MKParseQuadricParameter3(place, text, &end), 0);
    // Parsing stops right behind the bracket, after 14 characters, and ignores the rest. A blank
    // after a comma is accepted, but is not written back.
    EXPECT_EQ(end, text + 14);
    EXPECT_EQ(textOf(MKSerializeQuadricParameter3, place), L"(3,0.5,-0.25)");
    // A blank before a comma, a missing bracket, a value that is no number and a missing value are
    // each refused.
    for (const wchar_t* bad : {L"(3 ,0.5,-0.25)", L"(3,0.5,-0.25", L"(3,nan,0)", L"(3,1)"})
        EXPECT_EQ(MKParseQuadricParameter3(place, bad, &end), -1) << bad;
}

} // namespace
