// Prisms, pyramids, boxes, convex hulls and the regular solids.
#include "nets/nested-boxes.h"
#include "solids.h"
#include <algorithm>
#include <map>
#include <random>

// Fills nets through the kernel's functions for prisms, pyramids, boxes, tetrahedra, hulls and
// reference polyhedra, then checks their face counts, Euler numbers, volumes, areas and face
// order. The fixture holds one net that successive calls in a test fill again, so a check has to
// follow directly on the call it belongs to. Fixed shapes are compared with numbers worked out by
// hand, while the hull tests draw random points and check properties, such as that no point lies
// outside. The returned number tells the kind of result: flat solids give 1, tetrahedra 2, boxes
// 3, other solids 4 or 5, and 0 or -1 means that nothing was built.
class PolyhedraTest : public SolidTest {
  protected:
    Owned<sMKNet3> net = MK_NEW(Net3);

    // The reference face lies in the plane of three points, if there is one.
    void expectBase(const Vec3& a, const Vec3& b, const Vec3& c)
    {
        // The answer is -1 for a net without a reference face, so it has to be checked before it
        // serves as an index. The assertion leaves this helper only; the calling test goes on.
        const int base = MKGetNetReferenceFace3(net);
        ASSERT_GE(base, 0);
        // The normal is not scaled to length 1, so the tolerance below applies to the distance
        // times its length. For the corners (0, 0, 0), (4, 0, 0) and (1, 3, 0) that factor is 12.
        // Three points in a row would give a zero normal, and any face would pass.
        const Vec3 normal = cross(b - a, c - a);
        for (const auto& vertex : look(net).faces[base].vertices) EXPECT_NEAR(dot(vertex.world - a, normal), 0, 1e-9);
    }
};

// ---- solids on a polygon

struct Base {
    const char* name;
    std::vector<mk::Vec2> corners;
    // Passed on to the kernel as a promise about the polygon, and it also decides which type the
    // tests expect: 4 for a convex base, 5 for the others.
    bool convex;
    double area, perimeter;
};

// Area and perimeter are worked out by hand. The comb, for instance, is a 5 by 3 rectangle without
// a 3 by 2 notch: 15 - 6 = 9, with sides 5 + 3 + 1 + 2 + 3 + 2 + 1 + 3 = 20. The last base has a
// corner in the middle of a straight side, which still counts as a corner and gets a side face of
// its own.
static const Base bases[] = {
    {"triangle", {{0, 0}, {3, 0}, {3, 4}}, true, 6, 12},
    {"rectangle", {{0, 0}, {2, 0}, {2, 3}, {0, 3}}, true, 6, 10},
    {"hexagon", {{2, 0}, {1, 1}, {-1, 1}, {-2, 0}, {-1, -1}, {1, -1}}, true, 6, 4 + 4 * std::sqrt(2)},
    {"L", {{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}, false, 3, 8},
    {"comb", {{0, 0}, {5, 0}, {5, 3}, {4, 3}, {4, 1}, {1, 1}, {1, 3}, {0, 3}}, false, 9, 20},
    {"corner on a side", {{0, 0}, {1, 0}, {2, 0}, {2, 2}, {0, 2}}, true, 4, 8},
};

// From every corner and in both directions, since the first corner gives a face its axes.
TEST_F(PolyhedraTest, PrismsAndPyramidsOnEveryOrderOfTheirBase)
{
    for (const Base& base : bases)
        for (int turn = 0; turn < 2 * int(base.corners.size()); turn++)
            for (double height : {2.5, -2.5}) {
                SCOPED_TRACE(base.name + std::to_string(turn) + (height > 0 ? " up" : " down"));
                const int n = int(base.corners.size());
                std::vector<Vec3> corners;
                for (const mk::Vec2& p : base.corners) corners.push_back(tilted(p[0], p[1], 0));
                std::ranges::rotate(corners, corners.begin() + turn % n);
                if (turn >= n) std::ranges::reverse(corners);
                Points points(corners);
                // Mirrors whatever the net holds at the time of the call, so the same lambda
                // serves the prism and later the pyramid.
                const auto flip = [&] { return mirrored(net); };

                // The difference of two tilted points drops any shift that belongs to the tilt and
                // leaves the direction alone.
                const Vec3 way = tilted(0, 0, height) - tilted(0, 0, 0);
                ASSERT_EQ(MKGetPrismByPolygonAndVector3Ex(n, points, vectorOf(way), base.convex, net),
                          base.convex ? 4 : 5);
                // One face for each side of the base, plus base and top. With 2n corners and 3n
                // edges the Euler number is 2n - 3n + (n + 2) = 2.
                EXPECT_EQ(MKGetNetNFaces(net), n + 2);
                expectClosed(net);
                EXPECT_EQ(eulerNumber(net), 2);
                // The volume must come out positive for both signs of the height and both
                // directions of the base, so the orientation of the faces may not simply follow
                // the order of the corners.
                EXPECT_NEAR(volumeOf(net), base.area * 2.5, 1e-12);
                EXPECT_NEAR(volumeOf(net, 1), base.area * 2.5, 1e-12);
                EXPECT_NEAR(volumeOf(flip(), 1), base.area * 2.5, 1e-12);
                // The vector is perpendicular to the base, so the sides are rectangles that
                // together cover perimeter times height. An oblique prism would need another
                // formula.
                EXPECT_NEAR(areaOf(net), 2 * base.area + base.perimeter * 2.5, 1e-12);
                expectBase(tilted(0, 0, 0), tilted(1, 0, 0), tilted(0, 1, 0));

                // The apex stands off the middle of the base. That leaves the volume alone, since
                // it depends on the height over the base only, and makes the side faces differ
                // from one another.
                const Vec3 apex = tilted(0.3, 0.4, height);
                // A pyramid on a triangle is a tetrahedron and has its own type 2, whatever the
                // convexity flag says.
                ASSERT_EQ(MKGetPyramidByPolygonAndPoint3(n, points, pointAt(apex), base.convex, net), n == 3 ? 2
                                                                                                      : base.convex
                                                                                                          ? 4
                                                                                                          : 5);
                EXPECT_EQ(MKGetNetNFaces(net), n + 1);
                expectClosed(net);
                EXPECT_EQ(eulerNumber(net), 2);
                EXPECT_NEAR(volumeOf(net), base.area * 2.5 / 3, 1e-12);
                EXPECT_NEAR(volumeOf(net, 1), base.area * 2.5 / 3, 1e-12);
                EXPECT_NEAR(volumeOf(flip(), 1), base.area * 2.5 / 3, 1e-12);
                expectBase(tilted(0, 0, 0), tilted(1, 0, 0), tilted(0, 1, 0));
            }
}

// Documents name faces and corners by these positions.
TEST_F(PolyhedraTest, FacesComeInTheOrderThatDocumentsRelyOn)
{
    // A to E are the base, F to J the top; an apex is F.
    std::vector<Vec3> corners{{0, 0, 0}, {2, 0, 0}, {3, 2, 0}, {1, 3, 0}, {-1, 2, 0}};
    // The points are built before the loop below appends the top, so the base has five corners
    // while the list used for naming has ten.
    Points base(corners);
    for (int i = 0; i < 5; i++) corners.push_back(corners[i] + Vec3{0, 0, 1});
    ASSERT_EQ(MKGetPrismByPolygonAndVector3(5, base, vectorOf({0, 0, 1}), net), 4);
    // Each word is one face, each letter a position in the list of corners. The sides that do not
    // touch A come first, then top and base, then the two sides at A. The pyramid and the box
    // below follow the same pattern, the pyramid without a top.
    EXPECT_EQ(layout(net, corners), "IJED DCHI CBGH FJIHG BCDEA AEJF BAFG");
    ASSERT_EQ(MKGetPyramidByPolygonAndPoint3(5, base, pointAt(corners[5]), true, net), 4);
    EXPECT_EQ(layout(net, corners), "FED DCF CBF BCDEA AEF BAF");
    // A zero vector puts the top onto the base. Two faces remain, with the same corners in
    // opposite directions, and the sides vanish.
    ASSERT_EQ(MKGetPrismByPolygonAndVector3(5, base, vectorOf({0, 0, 0}), net), 1);
    EXPECT_EQ(layout(net, corners), "BCDEA AEDCB");

    corners = {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 0}, {0, 0, 4}, {2, 0, 4}, {2, 3, 4}, {0, 3, 4}};
    EXPECT_EQ(layout(boxOf({0, 0, 0}, {2, 3, 4}), corners), "GHDC CBFG EHGF BCDA ADHE BAEF");

    corners = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    EXPECT_EQ(layout(hullOf(corners), corners), "BAD CBD ACD BCA");
    // With the last corner below the plane of the first three, the base turns from BCA to ACB and
    // the first two faces swap places, so the numbers depend on the side on which that corner
    // lies.
    corners[3] = {0, 0, -1};
    EXPECT_EQ(layout(hullOf(corners), corners), "BCD ABD CAD ACB");
}

TEST_F(PolyhedraTest, SolidsWithoutThickness)
{
    Points base({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}});
    // The type is an argument so that the building call is finished before the body looks at the
    // net.
    const auto expectSquare = [&](int type) {
        EXPECT_EQ(type, 1);
        EXPECT_NEAR(volumeOf(net), 0, 1e-12);
        EXPECT_NEAR(volumeOf(net, 1), 0, 1e-12);
        expectClosed(net);
    };
    expectSquare(MKGetPrismByPolygonAndVector3(4, base, vectorOf({0, 0, 0}), net));
    // A flat solid has a front and a back, so the 2 by 2 square counts twice.
    EXPECT_NEAR(areaOf(net), 8, 1e-12);
    expectSquare(MKGetPrismByPolygonAndVector3(4, base, vectorOf({1, 2, 0}), net));
    // Here the apex coincides with a corner of the base, and in the next call it lies in the plane
    // but outside the square. Both are flat solids, not errors.
    expectSquare(MKGetPyramidByPolygonAndPoint3(4, base, pointAt({0, 2, 0}), true, net));
    expectSquare(MKGetPyramidByPolygonAndPoint3(4, base, pointAt({5, 1, 0}), false, net));
    // A side along the vector has no plane.
    EXPECT_EQ(MKGetPrismByPolygonAndVector3(4, base, vectorOf({1, 0, 0}), net), -1);
    // A failed construction leaves the net empty instead of keeping the square from the call
    // before.
    EXPECT_EQ(MKGetNetNFaces(net), 0);

    // Boxes without one extent stand for themselves, also upright.
    for (int axis = 0; axis < 3; axis++) {
        Vec3 a{1, 2, 3}, b{4, 4, 4};
        // Takes away the extent along one axis. The box measures 3 by 2 by 1, so the rectangles
        // left are 2 by 1, 3 by 1 and 3 by 2, with areas 2, 3 and 6, each counted on both sides.
        a[axis] = b[axis];
        expectSquare(MKGetXYZBoxByTwoPoints3(pointAt(a), pointAt(b), net));
        EXPECT_EQ(MKGetNetReferenceFace3(net), 0);
        EXPECT_NEAR(areaOf(net), 2 * (axis == 0 ? 2 : axis == 1 ? 3 : 6), 1e-12);
        // Without a second extent only a segment is left, which has no plane and is refused.
        a[(axis + 1) % 3] = b[(axis + 1) % 3];
        EXPECT_EQ(MKGetXYZBoxByTwoPoints3(pointAt(a), pointAt(b), net), -1);
    }
}

TEST_F(PolyhedraTest, BoxesStandOnTheirLowerFace)
{
    for (int i = 0; i < 8; i++) {
        // The three bits of i choose the lower or upper value on each axis, and b gets the other
        // one, so all eight ways to name a diagonal occur. For i = 5, a is (3, 0, 7) and b is (1,
        // 4, 2). The extents stay 2, 4 and 5, which gives volume 40 and area 76.
        const Vec3 a{i & 1 ? 3.0 : 1, i & 2 ? 4.0 : 0, i & 4 ? 7.0 : 2}, b = Vec3{4, 4, 9} - a;
        ASSERT_EQ(MKGetXYZBoxByTwoPoints3(pointAt(a), pointAt(b), net), 3);
        expectClosed(net);
        EXPECT_EQ(eulerNumber(net), 2);
        EXPECT_NEAR(volumeOf(net), 40, 1e-12);
        EXPECT_NEAR(areaOf(net), 2 * (2 * 4 + 2 * 5 + 4 * 5), 1e-12);
        expectBase({0, 0, 2}, {1, 0, 2}, {0, 1, 2});
    }
}

TEST_F(PolyhedraTest, BadInputLeavesNothingBehind)
{
    Points good({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}), line({{0, 0, 0}, {2, 0, 0}, {3, 0, 0}});
    const auto up = vectorOf({0, 0, 1});
    // The 0 is the fourth homogeneous coordinate, which makes this a point at infinity: a
    // direction without a place.
    const auto apex = pointAt({0, 0, 1}), infinite = pointAt({0, 0, 1}, 0);
    sMKPoint3* mixed[] = {good[0], good[1], good[2], infinite};
    const auto expectEmpty = [&](int answer, int expected) {
        EXPECT_EQ(answer, expected);
        EXPECT_EQ(MKGetNetNFaces(net), 0);
        EXPECT_EQ(MKGetNetReferenceFace3(net), -1);
        MKGetXYZBoxByTwoPoints3(good[0], apex, net);
    };
    expectEmpty(MKGetPrismByPolygonAndVector3(4, mixed, up, net), -1);
    expectEmpty(MKGetPrismByPolygonAndVector3(3, line, up, net), -1);
    expectEmpty(MKGetPrismByPolygonAndVector3(2, good, up, net), -1);
    expectEmpty(MKGetPyramidByPolygonAndPoint3(4, mixed, apex, true, net), -1);
    expectEmpty(MKGetPyramidByPolygonAndPoint3(4, good, infinite, true, net), -1);
    expectEmpty(MKGetConvexHullByNPoints3(4, mixed, net), -1);
    // Hulls tell two cases apart: a point at infinity is bad input and gives -1, while finite
    // points that span no plane, or no points at all, give 0.
    expectEmpty(MKGetConvexHullByNPoints3(3, line, net), 0);
    expectEmpty(MKGetConvexHullByNPoints3(2, good, net), 0);
    expectEmpty(MKGetConvexHullByNPoints3(0, nullptr, net), 0);
    expectEmpty(MKGetXYZBoxByTwoPoints3(good[0], infinite, net), 0);

    // A missing handle changes nothing.
    auto solid = boxOf({0, 0, 0}, {1, 1, 1});
    // Unlike the failures above, a null handle is refused before the net is touched, so the cube
    // has to keep its six faces.
    EXPECT_EQ(MKGetPrismByPolygonAndVector3(4, good, nullptr, solid), -1);
    EXPECT_EQ(MKGetTetrahedronByFourPoints3(good[0], good[1], good[2], nullptr, solid), -1);
    EXPECT_EQ(MKGetXYZBoxByTwoPoints3(good[0], nullptr, solid), -1);
    EXPECT_EQ(MKGetPrismByPolygonAndVector3(4, good, up, nullptr), -1);
    EXPECT_EQ(MKGetNetNFaces(solid), 6);
}

// Its faces have numbers for each side on which the last corner may lie, and keep them on the other one.
TEST_F(PolyhedraTest, TetrahedraKeepTheirFacesOnEitherSide)
{
    // The last corner is a placeholder that the loop sets for each height. The base triangle has
    // area 6, so a height of 5 gives the volume 6 * 5 / 3 = 10.
    std::vector<Vec3> corners{{0, 0, 0}, {4, 0, 0}, {1, 3, 0}, {}};
    std::map<int, std::string> numbered;
    const auto expectNumbers = [&](int side) {
        const std::string faces = layout(net, corners);
        // An emplace inserts only where the key is new and otherwise returns the entry already
        // there. The first call for a side thus records its layout, and later calls are compared
        // with that record.
        EXPECT_EQ(numbered.emplace(side, faces).first->second, faces);
    };
    for (const double height : {5, -5}) {
        corners[3] = {1, 1, height};
        Points points(corners);
        ASSERT_EQ(MKGetTetrahedronByFourPoints3(points[0], points[1], points[2], points[3], net), 2);
        expectNumbers(height > 0 ? 1 : -1);
        // The side asked for need not be the one on which the last corner lies. Volume and base
        // must be the same for both, and the numbers must match those recorded for the side asked
        // for.
        for (const int side : {1, -1}) {
            ASSERT_EQ(MKGetTetrahedronOnSide3(points, side, net), 2);
            expectClosed(net);
            EXPECT_NEAR(volumeOf(net), 10, 1e-12);
            expectBase(corners[0], corners[1], corners[2]);
            expectNumbers(side);
        }
    }
    EXPECT_NE(numbered[1], numbered[-1]);
    Points flat({{0, 0, 0}, {4, 0, 0}, {1, 3, 0}, {4, 4, 0}});
    EXPECT_EQ(MKGetTetrahedronOnSide3(flat, -1, net), 1);
    // Checks that flatness is not judged by a fixed length: a tetrahedron with edges around 1e-4
    // must not count as flat. Dividing by the cube of the size brings both volumes back to 10, so
    // that one tolerance fits.
    for (const double size : {1e-4, 1e11}) {
        Points points({{0, 0, 0}, {4 * size, 0, 0}, {size, 3 * size, 0}, {size, size, 5 * size}});
        ASSERT_EQ(MKGetTetrahedronOnSide3(points, 1, net), 2) << size;
        EXPECT_NEAR(volumeOf(net) / (size * size * size), 10, 1e-9);
    }
}

// ---- convex hulls

class HullTest : public PolyhedraTest {
  protected:
    // The seed is fixed and each test gets a fresh fixture, so a test starts from the same
    // sequence whichever tests ran before. An added or removed draw changes all random points
    // after it in that test.
    std::mt19937 random{11};
    std::normal_distribution<double> normal;

    Vec3 onSphere()
    {
        // Three independent normal values have no preferred direction, so their scaled vector is
        // spread evenly over the sphere. The braces also fix the order of the three draws.
        Vec3 p{normal(random), normal(random), normal(random)};
        mk::normalize(3, p.v);
        return p;
    }

    // Nothing lies outside, and all corners are points that were given.
    void expectAround(const std::vector<Vec3>& points, double tolerance = 1e-10)
    {
        const Net& hull = look(net);
        // The mean of the points lies within their hull and so tells which side of a face is the
        // inner one. The check then works whichever way the face normal points.
        Vec3 middle{};
        for (const Vec3& p : points) middle = middle + 1.0 / double(points.size()) * p;
        double outside = 0, away = 0;
        for (const auto& face : hull.faces) {
            const Vec3 &corner = face.vertices[0].world, &normal = face.mapping.rotation[2];
            const double side = dot(normal, middle - corner) > 0 ? 1 : -1;
            for (const Vec3& p : points) outside = std::max(outside, -side * dot(normal, p - corner));
            for (const auto& edge : face.edges) {
                // Starting at 1 caps the distance. A corner farther than that from all points
                // still fails, as the tolerances in use are far below 1.
                double nearest = 1;
                for (const Vec3& p : points) nearest = std::min(nearest, length(face.start(edge).world - p));
                away = std::max(away, nearest);
            }
        }
        EXPECT_LT(outside, tolerance);
        EXPECT_LT(away, tolerance);
    }
};

TEST_F(HullTest, HoldsAllPoints)
{
    for (int round = 0; round < 300; round++) {
        SCOPED_TRACE(round);
        const int n = 4 + int(random() % 60);
        std::vector<Vec3> places;
        // On a sphere, in a ball, and on a grid where many points share planes, lines and places.
        for (int i = 0; i < n; i++) {
            // The grid has 4 * 4 * 3 = 48 places for up to 63 points, so large rounds are bound to
            // repeat some. The values are drawn in each round, also where another kind of point is
            // used.
            const Vec3 grid{double(random() % 4), double(random() % 4), double(random() % 3)};
            places.push_back(round % 3 == 0   ? onSphere()
                             : round % 3 == 1 ? std::cbrt(normal(random)) * onSphere()
                                              : grid);
        }
        Points points(places);
        const int type = MKGetConvexHullByNPoints3(n, points, net);
        // Points in one line or one place span no face. Small grid rounds can hit this, and there
        // is nothing to check then.
        if (type == 0) continue;
        // The number of points given decides about type 2, not the number of corners left. Four
        // points that are not flat give 2, while five of which one lies inside give another type
        // although the hull is a tetrahedron.
        EXPECT_EQ(type == 2, n == 4 && type != 1);
        expectClosed(net);
        EXPECT_EQ(eulerNumber(net), 2);
        expectAround(places);
    }
}

TEST_F(HullTest, LargeHulls)
{
    std::vector<Vec3> places;
    for (int i = 0; i < 5000; i++) places.push_back(onSphere());
    Points points(places);
    ASSERT_EQ(MKGetConvexHullByNPoints3(points.size(), points, net), 4);
    EXPECT_EQ(MKGetNetUniqueVertices(net, 0, nullptr), 5000);
    // No point of a sphere lies within the hull of others, so all 5000 are corners. A closed
    // surface of triangles with V corners has 2V - 4 faces, here 9996.
    EXPECT_EQ(MKGetNetNFaces(net), 2 * 5000 - 4);
    EXPECT_NEAR(volumeOf(net), 4 * mk::PI / 3, 0.02);
    EXPECT_NEAR(areaOf(net), 4 * mk::PI, 0.05);
}

// Boxes answer for their points to the last bit.
TEST_F(HullTest, NestedBoxesReachAsHighAsTheirPoints)
{
    for (int round = 0; round < 300; round++) {
        SCOPED_TRACE(round);
        std::vector<Vec3> places;
        for (int n = 1 + int(random() % 200); n > 0; n--)
            places.push_back(round % 2 ? 1e3 * onSphere() : tilted(random() % 4, random() % 4, random() % 3));
        const mk::Nets::NestedBoxes boxes(places);
        for (int plane = 0; plane < 20; plane++) {
            const Vec3 normal = onSphere(), foot = places[random() % places.size()];
            double highest = -HUGE_VAL;
            // Has to be computed with the same expression and order of operations as in the boxes,
            // because the comparison below allows no rounding difference. The foot is itself one
            // of the points, so the result is at least 0.
            for (const Vec3& p : places) highest = std::max(highest, dot(normal, p - foot));
            EXPECT_FALSE(boxes.reachOver(normal, foot, highest));
            // The comparison is strict: the exact height is not exceeded, but the next smaller
            // double is.
            EXPECT_TRUE(boxes.reachOver(normal, foot, std::nextafter(highest, -HUGE_VAL)));
        }
    }
}

// Rounding errors change no numbers, also where many points share planes, lines and places.
TEST_F(HullTest, NumbersStayWhenPointsMoveALittle)
{
    const auto around = [&] { return 1e-14 * normal(random); };
    for (int round = 0; round < 1000; round++) {
        SCOPED_TRACE(round);
        const int n = 4 + int(random() % 8);
        std::vector<Vec3> places, moved;
        for (int i = 0; i < n; i++) {
            places.push_back(tilted(random() % 3, random() % 3, random() % 2));
            moved.push_back(places.back() + Vec3{around(), around(), around()});
        }
        Points points(places);
        if (MKGetConvexHullByNPoints3(n, points, net) <= 0) continue;
        // Both hulls are named by the places before the move, so equal strings mean equal faces in
        // equal order, starting at equal corners.
        ASSERT_EQ(layout(net, places), layout(hullOf(moved), places));
    }
}

// Numbers follow from the order of the points. Points inside, repeated ones, those on faces and edges change nothing.
TEST_F(HullTest, NumbersFollowFromTheOrderOfThePoints)
{
    std::vector<Vec3> corners{{2, 2, 0}, {0, 0, 2}, {2, 0, 0}, {0, 2, 2}, {0, 0, 0}, {2, 2, 2}, {0, 2, 0}, {2, 0, 2}};
    const std::string cube = layout(hullOf(corners), corners);
    EXPECT_EQ(cube, "BDFH CEBH FACH ECAG DBEG AFDG");
    std::vector<Vec3> more = corners;
    // The cube's middle, a repeated corner, the middle of a face and the middle of an edge. They
    // come last, so the corners keep their positions in the list.
    more.insert(more.end(), {{1, 1, 1}, {2, 2, 2}, {1, 1, 0}, {0, 1, 0}});
    EXPECT_EQ(layout(hullOf(more), corners), cube);

    // The first three in a row, the first one between the others, and a polygon before the first point beside it.
    corners = {{1, 0, 0}, {2, 0, 0}, {0, 0, 0}, {2, 2, 0}, {1, 3, 0}, {0, 2, 0}, {1, 1, 2}, {1, 1, -1}};
    // A lies on the edge from C to B and appears in no face. The pentagon BDEFC is none either,
    // since G and H lie on opposite sides of it: five triangles go up to G and five down to H.
    EXPECT_EQ(layout(hullOf(corners), corners), "GBC FGC HFC BHC BDH EFH DEH FEG DBG EDG");
}

// Of the points on the first line, the one behind the first point used to get lost.
TEST_F(HullTest, PointsBehindTheFirstOne)
{
    const std::vector<Vec3> flat{{0, 0, 0}, {2, 0, 0}, {-1, 0, 0}, {0, 2, 0}},
        tetrahedron{{0, 0, 0}, {1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // The triangle has base 3 and height 2, so its two sides add up to 6; without the point at -1
    // it would be 4. For the tetrahedron below, the same loss would halve the volume from 1/3 to
    // 1/6.
    EXPECT_NEAR(areaOf(hullOf(flat)), 6, 1e-12);
    EXPECT_NEAR(volumeOf(hullOf(tetrahedron)), 1.0 / 3, 1e-12);
}

// Rounding lifts points of a plane far out a little off it.
TEST_F(HullTest, PlanesFarOut)
{
    for (double distance : {50.0, 1000.0})
        for (int round = 0; round < 500; round++) {
            std::vector<Vec3> places;
            const Vec3 origin = distance * onSphere(), u = onSphere(), v = onSphere();
            // In exact arithmetic all twelve points lie in one plane. Near 1000 neighbouring
            // doubles are about 1e-13 apart, so the stored points leave it slightly. Either a flat
            // or a very thin hull will do, but not a failure.
            for (int i = 0; i < 12; i++) places.push_back(origin + normal(random) * u + normal(random) * v);
            Points points(places);
            ASSERT_GT(MKGetConvexHullByNPoints3(12, points, net), 0) << distance << " " << round;
            expectAround(places, 1e-8);
        }
}

TEST_F(HullTest, ABaseThatBeginsWithASliver)
{
    // The first four points lie in the plane x + y + z = 3, and the first three are almost in a
    // row. The first lies just inside the triangle of the other three, so the hull is a
    // tetrahedron with volume 6.71 * 12 / 6 = 13.42.
    const auto hull = hullOf({{-2.2, -3.9, 9.1}, {9.8, 7.8, -14.6}, {-5.9, -7.5, 16.4}, {4.8, 2.5, -4.3}, {5, 5, 5}});
    EXPECT_NEAR(volumeOf(hull), 13.42, 0.005);
}

// Pyramids and prisms over points of a circle, and lattices: turned, so that their planes hold only up to rounding.
// Some are shaken as well, by anything from rounding errors to what can be seen. Only these may fail, and seldom.
TEST_F(HullTest, TurnedSolidsKeepTheirCorners)
{
    int failures = 0;
    for (int round = 0; round < 6000 && !HasFailure(); round++) {
        SCOPED_TRACE(round);
        const double size = std::array{0.01, 1., 10., 100., 1e4}[random() % 5];
        // Odd rounds have no noise, even ones between 1e-15 and about 1e-3 relative to the size.
        // As the kind follows from the round modulo 3, each kind occurs with and without noise.
        const double noise = round % 2 ? 0 : std::pow(10, -15 + 0.1 * double(random() % 120));
        const Vec3 u = onSphere(), origin = std::min(size, 100.) * double(random() % 3) * 5 * onSphere();
        // The cross product makes v perpendicular to u but shorter than 1, hence the scaling.
        // Together with cross(u, v) this gives the turned axes on which the points are placed.
        Vec3 v = cross(u, onSphere());
        mk::normalize(3, v.v);
        std::vector<Vec3> places;
        const auto add = [&](double x, double y, double z) {
            places.push_back(origin + size * (x * u + y * v + z * cross(u, v) + noise * onSphere()));
        };
        const int n = 4 + int(random() % 20), kind = round % 3;
        std::vector<double> angles;
        for (int i = 0; i < n; i++) angles.push_back(3 * normal(random));
        if (kind == 0) {
            for (int i = 0; i < 2 * n; i++) add(double(random() % 4), double(random() % 4), double(random() % 3));
        } else {
            for (double angle : angles) add(std::cos(angle), std::sin(angle), 0);
            // A pyramid adds its apex once per angle, so without noise it is a repeated point and
            // with noise a tight cluster. A prism repeats the ring at height 1.
            for (double angle : angles) kind == 1 ? add(0.25, 0.5, 1) : add(std::cos(angle), std::sin(angle), 1);
        }
        Points points(places);
        if (MKGetConvexHullByNPoints3(points.size(), points, net) <= 0) {
            // A hull may fail only where the noise is well above rounding errors, and the tenth
            // such failure ends the test, because the loop stops at the first failed expectation.
            EXPECT_GT(noise, 1e-10);
            EXPECT_LT(++failures, 10);
            continue;
        }
        expectAround(places, noise ? 1e-4 * std::max(size / 10, 1.) : 1e-9 * size);
        EXPECT_EQ(eulerNumber(net), 2);
    }
}

// ---- the regular solids

TEST_F(PolyhedraTest, ReferencePolyhedra)
{
    const double s2 = std::sqrt(2), s3 = std::sqrt(3), s5 = std::sqrt(5);
    const double pentagon = std::sqrt(25 + 10 * s5) / 4;
    // The rows hold values for edges of length 1, but the nets have edges of length 5. Areas are
    // therefore multiplied by 25 and volumes by 125: the cube in the second row gets 150 and 125.
    struct {
        int id, type, faces, edges, euler;
        double area, volume; // with edges of length 1; 0 where the faces cross each other
    } const solids[] = {
        {1, 4, 4, 6, 2, s3, s2 / 12},
        {2, 4, 6, 12, 2, 6, 1},
        {3, 4, 8, 12, 2, 2 * s3, s2 / 3},
        {4, 4, 12, 30, 2, 12 * pentagon, (15 + 7 * s5) / 4},
        {5, 4, 20, 30, 2, 5 * s3, 5 * (3 + s5) / 12},
        {6, 5, 12, 30, -6, 0, 0},
        {7, 5, 12, 30, 2, 0, 0},
        {8, 5, 12, 30, -6, 12 * pentagon, 0},
        {9, 5, 20, 30, 2, 5 * s3, 0},
        {15, 4, 14, 24, 2, 6 + 2 * s3, 5 * s2 / 3},
        {18, 4, 32, 60, 2, 5 * s3 + 12 * pentagon, (45 + 17 * s5) / 6},
    };
    for (const auto& solid : solids) {
        SCOPED_TRACE(solid.id);
        const MKReferencePolyhedronSymbol symbol{solid.id};
        ASSERT_EQ(MKGetReferencePolyhedron3(&symbol, net), solid.type);
        EXPECT_EQ(MKGetNetNFaces(net), solid.faces);
        expectClosed(net);
        EXPECT_EQ(eulerNumber(net), solid.euler);
        EXPECT_EQ(MKGetNetReferenceFace3(net), 0);
        if (solid.area > 0) {
            EXPECT_NEAR(areaOf(net), 25 * solid.area, 1e-9);
        }
        if (solid.volume > 0) {
            EXPECT_NEAR(volumeOf(net), 125 * solid.volume, 1e-9);
        }
        int edges = 0;
        for (const auto& face : look(net).faces)
            for (const auto& edge : face.edges) {
                edges++;
                EXPECT_NEAR(length(face.end(edge).world - face.start(edge).world), 5, 1e-9);
            }
        // In a closed net each edge belongs to two faces and is met twice, so the cube counts 24
        // for its 12 edges.
        EXPECT_EQ(edges, 2 * solid.edges);
        // The first face lies in the plane z = 0 with its own axes on those of space, so local and
        // world coordinates agree.
        for (const auto& vertex : look(net).faces[0].vertices)
            EXPECT_LT(length(vertex.world - Vec3{vertex.local[0], vertex.local[1], 0}), 1e-12);
    }
    for (int id : {0, 10, 14, 16, 17, 19, 24, 25}) {
        const MKReferencePolyhedronSymbol symbol{id};
        // Numbers outside 1 to 24 are errors and give -1, while the ones listed within that range
        // are accepted but give 0, with no solid to build.
        EXPECT_EQ(MKGetReferencePolyhedron3(&symbol, net), id > 0 && id < 25 ? 0 : -1);
    }
}
