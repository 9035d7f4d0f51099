// Places on conics and arcs: how they are found, stored, and kept when a figure moves; and what a view shows of conics.

#include "conic_samples.h"
#include "subsets/curve-clipper.h"

using namespace mk;

namespace {

class ConicSubsetTest : public ConicSampleTest {
  protected:
    // What a view sees: a box somewhere in space, or a pyramid.
    std::array<double, 16> view()
    {
        const Vec3 middle = place(2), size = {number(0.5, 4), number(0.5, 4), number(0.5, 4)};
        std::array<double, 16> m{};
        for (int i = 0; i < 3; i++) {
            // Maps the box that reaches size to either side of the middle onto -1..1. The matrix
            // is stored by columns, so 5 * i is the diagonal and 12 + i the translation.
            m[5 * i] = 1 / size[i];
            m[12 + i] = -middle[i] / size[i];
        }
        // This entry adds a multiple of z to the last coordinate. If it is 0 the view is a box,
        // otherwise the walls converge as in a pyramid.
        m[11] = number(0, 1) < 0.5 ? 0 : number(-0.3, 0.3);
        m[15] = 1;
        return m;
    }
};

template <int N> double distanceFromWalls(const double* view, const Vec<N>& x)
{
    // A wall is where a coordinate equals the last one in size. The image (0.5, 0, 0, 1) is 0.5
    // away from the nearest. The last coordinate itself counts too, because the picture changes
    // sides where it is 0.
    const Vec<N> image = multiply<N>(view, x);
    double nearest = std::fabs(image[N - 1]);
    for (int i = 0; i < N - 1; i++)
        nearest = std::min(nearest, std::fabs(std::fabs(image[i]) - std::fabs(image[N - 1])));
    return nearest;
}

TEST_F(ConicSubsetTest, ClippingKeepsWhatTheViewShows)
{
    // Counted so that the test can't pass with samples that nearly all fall on one side of the
    // walls.
    int inside = 0, outside = 0;
    for (int i = 0; i < 6000; i++) {
        const Conic3 curve = conic(sheet(2), kinds[i % 6]);
        const auto matrix = view();
        CurveSubset subset(conicTopology());
        clipSubset(curve, matrix.data(), subset);
        for (int k = 0; k < 20; k++) {
            const CurveParameter place = placeOn(curve);
            Vec4 x;
            ASSERT_TRUE(curve.getPointOnCurve(place.edge, place.t, x.v));
            // So close to a wall, rounding decides on which side a point lies, and the two
            // computations may differ.
            if (distanceFromWalls(matrix.data(), x) < 1e-6) continue;
            // Visibility is judged here from the point alone, independently of the cuts by which
            // clipSubset found its segments.
            const bool isVisible = isInClipVolume(4, x.v, matrix.data());
            ASSERT_EQ(subset.getPointPosition(place), isVisible ? BSPTree1::inside : BSPTree1::outside)
                << "kind " << kinds[i % 6] << " sample " << i;
            (isVisible ? inside : outside)++;
        }
        // A subset covers all eight edges. Clipping must also remove those the conic doesn't have,
        // or they would count as shown.
        for (int edge = 0; edge < 8; edge++)
            EXPECT_TRUE(curve.isEdgeEnabled(edge) || subset.getPointPosition({edge, 0}) == BSPTree1::outside);
    }
    EXPECT_GT(std::min(inside, outside), 10000);
}

TEST_F(ConicSubsetTest, CirclesThatTouchTheView)
{
    const double box[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    const Plane3 ground = plane(0, 0, 1, 0);
    // Gives the share of the circumference within the cube from -1 to 1, so 1 means the whole
    // circle and 0 nothing.
    const auto shown = [&](double x, double radius) {
        const auto circle = circleOnPlaneByCenterAndRadius(ground, point(x, 0, 0), radius);
        CurveSubset subset(conicTopology());
        clipSubset(*circle, box, subset);
        return *getLengthOfConicArc(*circle, subset) / (TWO_PI * radius);
    };
    EXPECT_DOUBLE_EQ(shown(0, 0.5), 1);
    EXPECT_DOUBLE_EQ(shown(0, 1), 1); // touches four walls from within
    // The center lies on the wall x = 1, so exactly half the circle is within.
    EXPECT_DOUBLE_EQ(shown(1, 0.5), 0.5);
    EXPECT_DOUBLE_EQ(shown(1.5, 0.5), 0); // and one from without
    EXPECT_DOUBLE_EQ(shown(3, 0.5), 0);
    // This circle runs around the whole cube: its disk covers the view, but none of its curve is
    // in it.
    EXPECT_DOUBLE_EQ(shown(0, 9), 0);
}

// A ray through a point of a conic picks this point, and the point leads back to its place.
TEST_F(ConicSubsetTest, RaysPickWhatTheyHit)
{
    for (int i = 0; i < 6000; i++) {
        const AffineKind kind = kinds[i % 6];
        const Sheet s = sheet(5);
        const Conic3 curve = conic(s, kind);
        const CurveParameter place = placeOn(curve);
        Point3 p;
        ASSERT_TRUE(curve.getPointOnCurve(place.edge, place.t, p.x.v));
        // A point with a small weight is nearly at infinity, where affine coordinates are too
        // large for the tolerances below.
        if (std::fabs(p.x[3]) < 0.01) continue;

        // The direction starts from the normal of the sheet, so that the ray crosses the plane
        // instead of running along it.
        Vec3 way = s.n + 0.5 * unit();
        way = 1 / length(way) * way;
        const double depth = number(1, 20);
        // Going back from the point by a known depth tells which depth the pick has to report.
        const Vec3 origin = affine(p) - depth * way;
        sMKPickingRay ray{origin.v, way.v, 0.3, 200};
        CurveParameter found;
        ASSERT_TRUE(curve.pickPointOnCurve(&ray, found));
        Point3 q;
        ASSERT_TRUE(curve.getPointOnCurve(found.edge, found.t, q.x.v));
        expectNear(affine(q), affine(p), 1e-6);
        EXPECT_NEAR(ray.depth, depth, 1e-6);
        EXPECT_NEAR(ray.distance, 0, 1e-6);

        // Finding the place from the point alone must agree with the place the point was made
        // from, not just with some place near it.
        ASSERT_TRUE(curve.getPointParameter(p.x.v, found));
        if (std::fabs(place.t) > 1 - 1e-6 || kind == PairOfLines) continue; // their charts share points
        EXPECT_EQ(found.edge, place.edge) << kind;
        EXPECT_NEAR(found.t, place.t, 1e-6) << kind;
    }
}

TEST_F(ConicSubsetTest, RaysBesideACircleMeanItsNearestPoint)
{
    const Plane3 ground = plane(0, 0, 1, 0);
    const auto circle = circleOnPlaneByCenterAndRadius(ground, point(1, 2, 0), 2);
    const Vec3 down = {0, 0, -1};
    // Returns the picked point, or 99 in all coordinates for a miss. On a miss depth and distance
    // must still hold what the caller put in.
    const auto pick = [&](const Vec3& origin, const Vec3& way) {
        sMKPickingRay ray{origin.v, way.v, 0.3, 200};
        CurveParameter place;
        Point3 p;
        if (!circle->pickPointOnCurve(&ray, place)) {
            EXPECT_EQ(ray.depth, 200);
            EXPECT_EQ(ray.distance, 0.3);
            return Vec3{99, 99, 99};
        }
        EXPECT_TRUE(circle->getPointOnCurve(place.edge, place.t, p.x.v));
        // The rays that hit start 5 above the plane and go straight down. The distance is measured
        // in the plane, from where the ray meets it to the picked point.
        EXPECT_NEAR(ray.depth, 5, 1e-12);
        EXPECT_NEAR(ray.distance, length(affine(p) - origin - 5 * way), 1e-12);
        return affine(p);
    };
    // The ray meets the plane at (4,2,0), outside the circle around (1,2,0) with radius 2, and the
    // nearest point is (3,2,0).
    expectNear(pick({4, 2, 5}, down), {3, 2, 0});
    // Just 0.1 off the center is enough to prefer one side. From the center itself all points are
    // equally far, so the next ray picks none.
    expectNear(pick({1, 2.1, 5}, down), {1, 4, 0});
    expectNear(pick({1, 2, 5}, down), {99, 99, 99});
    expectNear(pick({1, 2, 5}, {1, 0, 0}), {99, 99, 99}); // along the plane

    // Of two lines at the same distance the first one is picked.
    const auto pair =
        conicByFiveCoplanarPoints({point(1, 0, 0), point(2, 0, 0), point(3, 0, 0), point(0, 1, 0), point(0, 2, 0)});
    // The lines are the x and y axes, and (1,1,0) is at distance 1 from both. The first line owns
    // the edges below 4.
    const Vec3 between = {1, 1, 5};
    sMKPickingRay ray{between.v, down.v, 0.3, 200};
    CurveParameter place;
    ASSERT_TRUE(pair->pickPointOnCurve(&ray, place));
    EXPECT_LT(place.edge, 4);
    EXPECT_NEAR(ray.distance, 1, 1e-12);
}

// A point on a conic keeps its place when the figure is stored, read again and dragged a little. On circles and
// ellipses it keeps it through every motion and change of size.
TEST_F(ConicSubsetTest, BoundPointsFollowTheirConic)
{
    auto stored = MK_NEW(ConicParameter3), read = MK_NEW(ConicParameter3);
    auto original = MK_NEW(Conic3), moved = MK_NEW(Conic3);
    auto p = MK_NEW(Point3), q = MK_NEW(Point3);
    for (int i = 0; i < 3000; i++) {
        const AffineKind kind = kinds[i % 6];
        const bool isClosed = kind == Circle || kind == Ellipse, hasThreePoints = kind == Circle || kind == OneLine;
        const Sheet from = sheet(5);
        // Closed conics go to an unrelated sheet and change their size. The open ones are only
        // shifted by a tiny amount, since their places are compared for small drags alone.
        Sheet to = isClosed ? sheet(5) : from;
        if (!isClosed) to.origin = to.origin + 1e-7 * unit();
        const double scale = isClosed ? number(0.3, 3) : 1;
        const auto move = [&](const Vec3& x) {
            // The position relative to the old sheet is split along its three axes and put
            // together again, scaled, on the new one.
            const Vec3 d = x - from.origin;
            return to.at(scale * dot(d, from.x), scale * dot(d, from.y), scale * dot(d, from.n));
        };
        // Circles take the first three points of an ellipse. For a line the third point is
        // replaced by one between the first two, so that the circle through them degenerates.
        std::array<Point3, 5> here = pointsOf(from, hasThreePoints ? Ellipse : kind), there;
        if (kind == OneLine) here[2] = point(0.3 * affine(here[0]) + 0.7 * affine(here[1]));
        for (int k = 0; k < 5; k++) there[k] = point(move(affine(here[k])));
        const auto build = [&](const std::array<Point3, 5>& x) {
            return hasThreePoints ? circleByThreePoints(x[0], x[1], x[2]) : conicByFiveCoplanarPoints(x);
        };
        *out(&*original) = *build(here);
        *out(&*moved) = *build(there);
        ASSERT_EQ(MKGetAffineKindOfConic3(moved), kind);
        *out(&*stored) = placeOn(in(&*original));

        const std::wstring text = textOf(MKSerializeConicParameter3, stored);
        const wchar_t* end;
        ASSERT_EQ(MKParseConicParameter3(read, text.c_str(), &end), 0);
        EXPECT_EQ(in(&*read).edge, in(&*stored).edge);
        // Exact equality: the text must carry enough digits to restore the same double.
        EXPECT_EQ(in(&*read).t, in(&*stored).t);
        ASSERT_EQ(MKGetPointFromConicParameter3(read, original, p), 1);
        ASSERT_EQ(MKGetPointFromConicParameter3(read, moved, q), 1);
        // Far out on an open conic a small change of place moves the point a long way, so such
        // points aren't compared.
        if (std::fabs(in(&*p).x[3]) < 0.05) continue;
        EXPECT_LT(length(affine(in(&*q)) - move(affine(in(&*p)))), isClosed ? 1e-7 : 1e-3) << kind;
    }
}

TEST_F(ConicSubsetTest, PlacesMoveToTheNearestEndOfAnArc)
{
    auto circle = MK_NEW(Conic3);
    auto arc = MK_NEW(ConicSubset3);
    auto place = MK_NEW(ConicParameter3);
    auto p = MK_NEW(Point3), q = MK_NEW(Point3), r = MK_NEW(Point3);
    *out(&*p) = point(1, 0, 0);
    *out(&*q) = point(-1, 0, 0);
    *out(&*r) = point(0, 1, 0);
    // The upper half of the unit circle, from (1,0,0) over (0,1,0) to (-1,0,0). No plane is given,
    // as three points on a circle determine it. Afterwards r is free to carry the points of the
    // cases.
    ASSERT_EQ(MKGetCircleArcByThreePoints3(p, q, r, nullptr, circle, arc), 1);
    const struct {
        Vec3 from, to;
        int isInside;
    } cases[] = {{{0.6, 0.8, 0}, {0.6, 0.8, 0}, 1},
                 {{1, 0, 0}, {1, 0, 0}, 1},
                 {{0.6, -0.8, 0}, {1, 0, 0}, 0},
                 {{-0.6, -0.8, 0}, {-1, 0, 0}, 0}};
    for (const auto& c : cases) {
        *out(&*r) = point(c.from);
        ASSERT_EQ(MKGetParameterFromConicPoint3(r, circle, place), 1);
        EXPECT_EQ(MKIsParameterInConicSubset3(place, circle, arc), c.isInside);
        const CurveParameter before = in(&*place);
        EXPECT_EQ(MKProjectParameterOnConicSubset3(place, arc, circle), 1);
        // A place within the arc must keep exactly its value, not just nearly, while one outside
        // has to change.
        EXPECT_EQ(in(&*place).t == before.t, c.isInside);
        ASSERT_EQ(MKGetPointFromConicParameter3(place, circle, r), 1);
        expectNear(affine(in(&*r)), c.to);
    }
    // Edges run from 0 to 7. A place just beyond either limit answers 0, as not being in the arc,
    // whereas a null handle gives the error -1.
    for (const int edge : {-1, 8}) {
        out(&*place)->edge = edge;
        EXPECT_EQ(MKIsParameterInConicSubset3(place, circle, arc), 0);
        EXPECT_EQ(MKProjectParameterOnConicSubset3(place, arc, circle), 0);
    }
    EXPECT_EQ(MKIsParameterInConicSubset3(place, nullptr, arc), -1);
}

// ---- arcs

TEST_F(ConicSubsetTest, ArcsRunOverTheirThirdPoint)
{
    for (int i = 0; i < 5000; i++) {
        const Sheet s = sheet(5);
        // Radii from 0.1 to 100, and angles from a short arc up to 6.2, just short of a full turn
        // of 6.28. The sense changes with every sample, so arcs run both ways round.
        const double radius = std::pow(10, number(-1, 2)), from = number(0, TWO_PI), whole = number(0.05, 6.2),
                     sense = i % 2 ? 1 : -1;
        const auto at = [&](double share) {
            const double angle = from + sense * share * whole;
            return point(s.at(radius * std::cos(angle), radius * std::sin(angle)));
        };
        const Point3 start = at(0), through = at(number(0.1, 0.9)), end = at(1);
        const Plane3 support = s.plane();
        // Every third sample passes the plane of the sheet, the others let the three points
        // determine it. The results must not depend on this.
        const auto result = circleArcByThreePoints(start, end, through, i % 3 ? nullptr : &support);
        ASSERT_TRUE(result);
        const auto& [circle, arc] = *result;
        EXPECT_NEAR(*angleOfCircleArc(circle, arc), whole, 1e-8);
        EXPECT_NEAR(*getLengthOfConicArc(circle, arc) / radius, whole, 1e-8);

        // A place is the share of the way from the first point, within the arc and beyond its ends.
        for (const double share : {0.0, 1.0, number(0.01, 0.99), number(1, TWO_PI / whole)}) {
            // Shares go on counting past the second end until the circle closes. For an angle of 2
            // they reach up to about 3.14 at the first point again.
            const auto place = getCircleArcParameter(circle, arc, at(share));
            ASSERT_TRUE(place);
            // A share is an angle divided by the whole one, so the same error in the angle weighs
            // more on a short arc.
            EXPECT_NEAR(place->value, share, 1e-5 / whole) << whole;
            const auto back = getPointOnCircleArc(*place, circle, arc, start, through, end);
            expectNear(affine(*back), affine(at(share)), 1e-5 * radius);
        }
        CurveParameter place;
        circle.getPointParameter(through.x.v, place);
        EXPECT_NE(arc.getPointPosition(place), BSPTree1::outside);
    }
}

// A point on an arc stays at its share of the way when the figure is stored, read again, and one end is dragged.
TEST_F(ConicSubsetTest, BoundPointsFollowTheirArc)
{
    auto stored = MK_NEW(CircleArcParameter3), read = MK_NEW(CircleArcParameter3);
    auto circle = MK_NEW(Conic3);
    auto arc = MK_NEW(ConicSubset3);
    auto start = MK_NEW(Point3), through = MK_NEW(Point3), end = MK_NEW(Point3), bound = MK_NEW(Point3);
    // Builds the same handles again for another sheet, radius and angle, as when a figure is
    // dragged.
    const auto set = [&](const Sheet& s, double radius, double whole) {
        const auto at = [&](double angle) { return point(s.at(radius * std::cos(angle), radius * std::sin(angle))); };
        *out(&*start) = at(0);
        *out(&*through) = at(whole / 2);
        *out(&*end) = at(whole);
        return MKGetCircleArcByThreePoints3(start, end, through, nullptr, circle, arc);
    };
    for (int i = 0; i < 1000; i++) {
        Sheet s = sheet(5);
        const double share = number(0.05, 0.95), before = number(0.5, 6), after = number(0.5, 6);
        ASSERT_EQ(set(s, 2, before), 1);
        *out(&*bound) = point(s.at(2 * std::cos(share * before), 2 * std::sin(share * before)));
        // What is stored is the share of the way, not the angle. A point at angle 1 on an arc of 2
        // has the share 0.5 and comes to angle 2 when the arc grows to 4.
        ASSERT_EQ(MKGetParameterFromCircleArcPoint3(circle, arc, bound, stored), 1);
        const std::wstring text = textOf(MKSerializeCircleArcParameter3, stored);
        const wchar_t* behind;
        ASSERT_EQ(MKParseCircleArcParameter3(read, text.c_str(), &behind), 0);

        s = sheet(5);
        ASSERT_EQ(set(s, 3, after), 1);
        ASSERT_EQ(MKGetPointFromCircleArcParameter3(read, circle, arc, start, through, end, bound), 1);
        // The last argument of the call before was also an output, so bound now holds the point on
        // the new arc, with radius 3 instead of 2.
        expectNear(affine(in(&*bound)), s.at(3 * std::cos(share * after), 3 * std::sin(share * after)), 1e-7);
    }
}

TEST_F(ConicSubsetTest, StraightArcs)
{
    const double weight = -1; // the same points with all signs turned
    // With weight -1 the point b is stored as (-5,0,-2,-1) but still stands at (5,0,2). The sign
    // must not decide which of the two ways between the ends is taken.
    const Point3 a = point(1, 0, 2), b(weight * point(5, 0, 2).x), middle = point(2, 0, 2), beyond = point(7, 0, 2);
    const auto segment = circleArcByThreePoints(a, b, middle);
    ASSERT_TRUE(segment);
    EXPECT_EQ(segment->circle.shape, SingleLine);
    // On a line the arc has the angle 0, and its length is the plain distance 5 - 1 = 4.
    EXPECT_EQ(*angleOfCircleArc(segment->circle, segment->arc), 0);
    EXPECT_NEAR(*getLengthOfConicArc(segment->circle, segment->arc), 4, 1e-12);
    const auto place = getCircleArcParameter(segment->circle, segment->arc, middle);
    ASSERT_TRUE(place);
    // The share on a segment goes by distance: (2 - 1) / (5 - 1) = 0.25.
    EXPECT_NEAR(place->value, 0.25, 1e-12);
    expectNear(affine(*getPointOnCircleArc(*place, segment->circle, segment->arc, a, middle, b)), {2, 0, 2});

    // The other way leads over infinity.
    const auto rest = circleArcByThreePoints(a, b, beyond);
    ASSERT_TRUE(rest);
    // The arc exists, but has no finite length and no angle, so both come back empty.
    EXPECT_FALSE(angleOfCircleArc(rest->circle, rest->arc));
    EXPECT_FALSE(getLengthOfConicArc(rest->circle, rest->arc));

    // A third point equal to an end doesn't tell which way to go, so there is no arc. An ellipse,
    // next, has arcs but no angle.
    EXPECT_FALSE(circleArcByThreePoints(a, b, a));
    EXPECT_FALSE(angleOfCircleArc(conic(sheet(5), Ellipse), CurveSubset(conicTopology())));
}

TEST_F(ConicSubsetTest, ArcPlacesAsText)
{
    auto place = MK_NEW(CircleArcParameter3);
    // Leading blanks are skipped here, unlike in the texts of vectors. The end lies behind two
    // blanks and the four characters of 0.25, at offset 6.
    const wchar_t *text = L"  0.25 and more", *end = nullptr;
    ASSERT_EQ(MKParseCircleArcParameter3(place, text, &end), 0);
    EXPECT_EQ(end, text + 6);
    EXPECT_EQ(textOf(MKSerializeCircleArcParameter3, place), L"0.25");
    EXPECT_EQ(MKParseCircleArcParameter3(place, L"x", &end), -1);
    EXPECT_EQ(MKGetAngleByCircleArc3(nullptr, nullptr, true, nullptr), -1);
}

} // namespace
