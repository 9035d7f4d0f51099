// Solids cut by planes: what stays is a closed solid again, and both parts together make the whole.
#include "nets/folding3.h"
#include "solids.h"
#include <random>
#include <set>

// Cuts hulls, boxes and prisms by planes and judges what is left by its volume, area, Euler
// number, serialized text and the names of its parts. A plane is given as the points x with
// dot(normal, x) = height, where the normal need not have length 1. cut() changes its net in
// place, so a test that needs the solid again cuts a copy. expectParts() builds on it: it cuts two
// copies on opposite sides and compares their sums with the uncut solid.
class CutsTest : public SolidTest {
  protected:
    // The fixture is made anew for each test, so every test starts from the same seed, whichever
    // tests ran before it.
    std::mt19937 random{5};
    std::normal_distribution<double> normal;
    // Serves as a point or as a direction; the length varies, so callers that need a unit vector
    // normalize it.
    Vec3 any() { return {normal(random), normal(random), normal(random)}; }

    // The part of a solid on the side of a point; 0 when nothing is left.
    static int cut(sMKNet3* net, const Vec3& normal, double height, const Vec3& side)
    {
        auto plane = MK_NEW(Plane3);
        const double h[] = {normal[0], normal[1], normal[2], -height};
        EXPECT_EQ(MKSetPlaneDoubleCoordinates3(h, plane), 0);
        // Answers 1 when something is left and -1 on failure. A 0 can also mean that the side
        // point lies in the plane or the net isn't closed; the net then stays as it was.
        return MKIntersectNetWithHalfSpace3(net, plane, pointAt(side));
    }

    // Cuts a solid on both sides of a plane and compares the parts with the whole. Answers the parts' volumes.
    static mk::Vec2 expectParts(sMKNet3* solid, const Vec3& normal, double height, double tolerance = 1e-9)
    {
        // Starts at zero, so a side on which nothing is left counts as volume 0.
        mk::Vec2 volumes{};
        double area = 0, section = 0;
        const double size = dot(normal, normal);
        for (int i = 0; i < 2; i++) {
            auto part = copyOf(solid);
            // height / size * normal is the point of the plane nearest to the origin; one normal
            // less or more gives a point on either side. For normal (0, 0, 2) and height 2 the
            // plane is z = 1, and the points have z = -1 and z = 3. So volumes[0] belongs to the
            // side below the height.
            if (!cut(part, normal, height, (height / size + (i ? 1 : -1)) * normal)) continue;
            expectClosed(part);
            EXPECT_EQ(eulerNumber(part), 2);
            volumes[i] = volumeOf(part);
            area += areaOf(part);
            const int base = MKGetNetReferenceFace3(part);
            const auto& face = look(part).faces[base];
            // The reference face counts as the section only if it lies in the plane: one corner at
            // the right height and parallel normals are enough for that.
            const bool divided = std::fabs(dot(face.vertices[0].world, normal) - height) < 1e-7 &&
                                 length(cross(face.mapping.rotation[2], normal)) < 1e-6 * length(normal);
            if (divided) section += face.area();
        }
        EXPECT_NEAR(volumes[0] + volumes[1], volumeOf(solid, 1), tolerance);
        // The section closes both parts but isn't on the surface of the whole, so it is taken off
        // the sum. When the plane only touches the solid, a face in the plane may be one of the
        // solid's own, and the subtraction would be wrong.
        if (volumes[0] > 1e-6 && volumes[1] > 1e-6) {
            EXPECT_NEAR(area - section, areaOf(solid), 100 * tolerance);
        }
        return volumes;
    }
};

TEST_F(CutsTest, PartsMakeTheWhole)
{
    for (int round = 0; round < 300; round++) {
        SCOPED_TRACE(round);
        std::vector<Vec3> points;
        for (int i = 0; i < 4 + round % 30; i++) points.push_back(any());
        const auto hull = hullOf(points);
        const Vec3 normal = any();
        // With this height the plane passes through the point (1, 0, 0).
        expectParts(hull, normal, normal[0]);
        expectParts(mirrored(hull), normal, normal[0]);
    }
}

// Planes through corners, along edges and faces, and planes that only touch the solid.
TEST_F(CutsTest, PlanesThroughCorners)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    for (int i = 1; i < 7 * 7 * 7; i++) {
        // The digits of i in base 7, less 3, give every normal with whole components from -3 to 3
        // except (-3, -3, -3), whose opposite is included. The zero vector comes up at i = 171 and
        // is skipped.
        const Vec3 normal{i % 7 - 3.0, i / 7 % 7 - 3.0, i / 49 - 3.0};
        if (length(normal) == 0) continue;
        // Corners have coordinates 0 or 2, so whole heights meet them exactly: normal (1, 1, 0) at
        // height 2 contains the upright edges at (2, 0) and (0, 2).
        for (double height = -12; height <= 12; height += 1) {
            SCOPED_TRACE(testing::Message() << normal[0] << ' ' << normal[1] << ' ' << normal[2] << " = " << height);
            const mk::Vec2 volumes = expectParts(cube, normal, height);
            // Cut again along the middle, which needs a closed solid.
            auto part = copyOf(cube);
            // Repeats the cut for the lower side, the one measured by volumes[0], and leaves out
            // parts too thin to be cut again.
            if (volumes[0] < 0.1 || !cut(part, normal, height, (height / dot(normal, normal) - 1) * normal)) continue;
            expectParts(part, {1, 0, 0}, 1);
        }
    }
}

TEST_F(CutsTest, ManyCutsInTurn)
{
    for (int round = 0; round < 20; round++) {
        auto solid = boxOf({-2, -2, -2}, {2, 2, 2});
        double volume = 64;
        for (int i = 0; i < 40; i++) {
            Vec3 normal = any();
            mk::normalize(3, normal.v);
            // Each plane touches the unit ball around the origin, and the side of the origin
            // stays. The ball is never cut, so something must be left every time. The same solid
            // is cut on and on, so errors could add up.
            ASSERT_EQ(cut(solid, normal, 1, {0, 0, 0}), 1);
            expectClosed(solid);
            // A plane may miss the solid, so the volume may stay equal; the margin is for
            // rounding.
            EXPECT_LE(volumeOf(solid), volume + 1e-12);
            volume = volumeOf(solid);
        }
        EXPECT_EQ(eulerNumber(solid), 2);
        // The solid still holds the unit ball, whose volume is about 4.19, and 40 cuts should have
        // brought it down from 64 to near that.
        EXPECT_GT(volume, 4 * mk::PI / 3);
        EXPECT_LT(volume, 6);
    }
}

// Beside a corner by less than what anybody can see, and more than what counts as nothing.
TEST_F(CutsTest, PlanesJustBesideCorners)
{
    for (int round = 0; round < 2000; round++) {
        SCOPED_TRACE(round);
        std::vector<Vec3> points;
        for (int i = 0; i < 8; i++) points.push_back(any());
        const auto hull = hullOf(points);
        const auto& faces = look(hull).faces;
        // Every face has at least three corners, so the index is valid whichever face is drawn.
        const auto corner = [&] { return faces[random() % faces.size()].vertices[random() % 3].world; };
        const Vec3 a = corner(), b = corner(), c = corner();
        // Odd rounds take the direction of a plane through three corners, which may be that of a
        // face; even rounds take any direction through one corner. Corners drawn twice give a zero
        // normal, which the next line skips.
        Vec3 normal = round % 2 ? cross(b - a, c - a) : any();
        if (!mk::normalize(3, normal.v)) continue;
        // The distance from the corner runs from 1e-8 down to 1e-13; round 3, for example, uses
        // 1e-11.
        expectParts(hull, normal, dot(normal, a) + std::pow(10.0, -8 - round % 6), 1e-6);
    }
}

// In the coordinates of a huge face, a place far from its corner may seem to be the corner.
TEST_F(CutsTest, HugeSolids)
{
    const auto cube = boxOf({0, 0, 0}, {1, 1, 1});
    auto grow = MK_NEW(Transfo3);
    const double matrix[16] = {1e9, 0, 0, 0, 0, 1e9, 0, 0, 0, 0, 1e9, 0, 0, 0, 0, 1};
    ASSERT_EQ(MKSetTransfoDoubleMatrix3(matrix, grow), 0);
    auto huge = MK_NEW(Net3);
    ASSERT_EQ(MKGetNetImage3(grow, cube, huge), 1);
    for (const double height : {1e-4, 1e-2, 1e3, 1e8}) {
        auto part = copyOf(huge);
        ASSERT_EQ(cut(part, {1, 1, 1}, height, {1e8, 1e8, 1e8}), 1);
        // The plane x + y + z = height cuts off a tetrahedron of volume height³ / 6 at the origin.
        // For 1e8 this leaves 0.999833 of the cube; for the smaller heights the loss vanishes in
        // rounding, and a larger one would mean that the wrong corner was taken.
        EXPECT_NEAR(volumeOf(part) / 1e27, 1 - std::pow(height / 1e9, 3) / 6, 1e-12);
    }
}

// A plane along an edge leaves the faces beside it alone.
TEST_F(CutsTest, TouchedFacesKeepTheirShape)
{
    auto cube = MK_NEW(Net3);
    const MKReferencePolyhedronSymbol symbol{2};
    ASSERT_EQ(MKGetReferencePolyhedron3(&symbol, cube), 4);
    const Vec3 a = look(cube).faces[0].vertices[0].world, b = look(cube).faces[0].vertices[1].world;
    // Vertex 4 follows the four corners and is the middle of the face, so this is twice the way
    // from there to the middle of the edge.
    const Vec3 out = (a + b) - 2.0 * look(cube).faces[0].vertices[4].world; // away from the middle of the face
    // Tilts the normal halfway between outwards and upwards, so that the plane meets the cube in
    // this edge only.
    const Vec3 normal = out + length(out) * Vec3{0, 0, 1};                  // the cube hangs below this face
    const std::wstring before = textOf(MKSerializeNet3, cube);
    ASSERT_EQ(cut(cube, normal, dot(normal, a), a - normal), 1);
    // Equal text shows that not only the shape but also the order of faces and corners was left
    // alone.
    EXPECT_EQ(textOf(MKSerializeNet3, cube), before);
}

TEST_F(CutsTest, PlanesThroughCornersFarOut)
{
    for (int round = 0; round < 1000; round++) {
        SCOPED_TRACE(round);
        std::vector<Vec3> points;
        // About a thousand times farther out than the hull is wide, so the corners carry larger
        // rounding errors than in the tests around the origin.
        const Vec3 origin = 1000.0 * any();
        for (int i = 0; i < 10; i++) points.push_back(origin + any());
        const auto hull = hullOf(points);
        auto plane = MK_NEW(Plane3);
        const auto& faces = look(hull).faces;
        const auto corner = [&] { return faces[random() % faces.size()].vertices[random() % 3].world; };
        const Vec3 a = corner(), b = corner(), c = corner(), normal = cross(b - a, c - a);
        // Corners drawn twice, or nearly in line, don't fix a plane.
        if (length(normal) < 0.1) continue;
        ASSERT_EQ(MKGetPlaneByThreePoints3(pointAt(a), pointAt(b), pointAt(c), plane), 1);
        double sum = 0;
        for (double side : {1.0, -1.0}) {
            auto part = copyOf(hull);
            // If the plane lies along a face, one side has nothing left and the other must hold
            // the whole volume.
            if (!MKIntersectNetWithHalfSpace3(part, plane, pointAt(a + side * normal))) continue;
            EXPECT_TRUE(look(part).isClosed());
            sum += volumeOf(part);
        }
        EXPECT_NEAR(sum, volumeOf(hull), 1e-6);
    }
}

// Whatever the plane passes on its way, also along edges and faces: each part is found where it was, in the solid, in
// its mirror image and in its net.
TEST_F(CutsTest, PartsKeepTheirNames)
{
    auto prism = MK_NEW(Net3);
    Points base(
        {{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}); // the second corner is in the middle of a side
    ASSERT_GT(MKGetPrismByPolygonAndVector3(base.size(), base, vector(0, 0, 3), prism), 0);
    // Answers both ends of an edge, the one place of a corner, and nothing for a face, which is
    // compared by its normal instead.
    const auto placesOf = [](sMKNet3* net, int kind, const sMKNetElement& part) {
        const mk::Nets::Face& face = look(net).faces[part.face];
        std::vector<Vec3> places;
        if (kind == MK_EDGE)
            places = {face.start(face.edges[part.element]).world, face.end(face.edges[part.element]).world};
        if (kind == MK_CORNER) places = {face.vertices[part.element].world};
        return places;
    };
    const auto cutTwice = [](sMKNet3* solid, const Vec3& origin, double size, const Vec3& normal, double height) {
        auto part = copyOf(solid);
        // Heights are measured from the solid's origin and scaled by its size, so the same numbers
        // suit all four solids. The first cut takes the far corner off a box with edges of 3,
        // where (1, 2, 3) reaches 18. The side of the origin stays both times.
        for (const auto& [across, at] : {std::pair(Vec3{1, 2, 3}, 16.3), {normal, height}})
            cut(part, across, dot(across, origin) + size * at, origin - Vec3{9, 9, 9});
        return part;
    };
    const auto far = boxOf({700, 0, 0}, {703, 3, 3}), tiny = boxOf({0, 0, 0}, {3e-5, 3e-5, 3e-5}),
               pyramid = hullOf({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1.5, 1.5, 3}});
    int passed = 0, stayed = 0, lost = 0;
    for (const auto& [solid, origin, size] : std::initializer_list<std::tuple<sMKNet3*, Vec3, double>>{
             {prism, {}, 1}, {pyramid, {}, 1}, {far, {700, 0, 0}, 1}, {tiny, {}, 1e-5}})
        for (const Vec3 normal : {Vec3{1, 1, 1}, {1, 0, 0}, {0, 0, 1}, {1, 1, 0}, {2, 1, 3}, {1, 2, 2}})
            for (double height = 0.5; height < 12; height += 0.5)
                for (const double step : {-1e-3, 1e-6}) {
                    SCOPED_TRACE(testing::Message() << size << ' ' << origin[0] << ' ' << normal[0] << normal[1]
                                                    << normal[2] << " = " << height << ' ' << step);
                    // The two solids differ only by a small step of the second plane. At half and
                    // whole heights it often lies right on corners or edges, and the step moves it
                    // off them.
                    const auto before = cutTwice(solid, origin, size, normal, height),
                               after = cutTwice(solid, origin, size, normal, height + step), image = mirrored(before),
                               open = copyOf(before);
                    auto context = MK_NEW(NetFoldingContext3);
                    // The net is opened halfway, so its faces keep their indices but leave their
                    // places in space.
                    MKGetNetFoldingContextFromFace3(open, -1, 0.5, context);
                    EXPECT_GT(MKOperateNetFoldingContext3(context, open), 0);
                    // A changed number of faces shows that the plane passed something within the
                    // step.
                    passed += MKGetNetNFaces(before) != MKGetNetNFaces(after);
                    for (int f = 0; f < MKGetNetNFaces(before); f++)
                        for (const int kind : {MK_FACE, MK_EDGE, MK_CORNER})
                            for (int i = 0; i < (kind == MK_FACE ? 1 : look(before).faces[f].edgeCount()); i++) {
                                const sMKNetElement part{f, kind == MK_FACE ? -1 : i};
                                sMKNetElement name = part;
                                if (kind == MK_CORNER && look(before).faces[f].vertices[i].auxiliary) continue;
                                // Overwrites the indices in name with the lasting name; part keeps
                                // the indices for the comparison.
                                ASSERT_EQ(MKNameNetElement3(before, kind, &name), 1);
                                for (sMKNet3* net : {static_cast<sMKNet3*>(before), static_cast<sMKNet3*>(image),
                                                     static_cast<sMKNet3*>(open)}) {
                                    // Finding overwrites its argument too, so each net gets a
                                    // fresh copy of the name.
                                    sMKNetElement found = name;
                                    ASSERT_EQ(MKFindNetElement3(net, kind, &found), 1);
                                    EXPECT_EQ(found.face, part.face);
                                    EXPECT_EQ(found.element, part.element);
                                }
                                // Here a part may really be gone, if the plane has passed it. This
                                // search uses up name, so it has to come after the loop above.
                                const bool isFound = MKFindNetElement3(after, kind, &name) == 1;
                                ++(isFound ? stayed : lost);
                                if (!isFound) continue;
                                if (kind == MK_FACE) {
                                    EXPECT_LT(length(cross(look(before).faces[f].mapping.rotation[2],
                                                           look(after).faces[name.face].mapping.rotation[2])),
                                              1e-6);
                                    continue;
                                }
                                const auto from = placesOf(before, kind, part), to = placesOf(after, kind, name);
                                // An edge may be found with its ends exchanged, so both orders are
                                // measured and the smaller distance counts.
                                const auto distance = [&](bool turned) {
                                    double sum = 0;
                                    for (size_t k = 0; k < to.size(); k++)
                                        sum += length(to[k] - from[turned ? from.size() - 1 - k : k]);
                                    return sum;
                                };
                                EXPECT_LT(std::min(distance(false), distance(true)), 0.01 * size) << kind << f << i;
                            }
                }
    EXPECT_GT(passed, 20);
    // Losing a name is allowed only as an exception: more than 20 parts must be found again for
    // each one lost.
    EXPECT_GT(stayed, 20 * lost);
}

// Where the plane passes a corner, the net of what is left changes as little as possible: a face hangs on the section
// if it can, and leaves another face for it, but never for a third one.
TEST_F(CutsTest, NetsKeepTheirHinges)
{
    const auto box = boxOf({0, 0, 0}, {3, 4, 5});
    using Pairs = std::set<std::pair<int, int>>;
    int structures = 0, moved = 0;
    for (int round = 0; round < 60; round++) {
        const Vec3 across = any();
        Pairs hinges, edges;
        // The plane sweeps through the box in small steps, and the part below it grows, so that
        // two neighbouring steps differ by little.
        for (double height = -40; height < 40; height += 0.02) {
            auto part = copyOf(box);
            if (cut(part, across, height, -1000.0 * across) != 1) continue;
            const Net& net = look(part);
            // The section is the last face and has a negative name. Once the last face has another
            // name, the plane has left the box and the sweep ends.
            const int section = net.faces.back().names.now;
            if (section >= 0) break;
            const auto facesAt = [&](EdgeRef edge) {
                // Sorted, so that an edge gives the same pair from either of its faces.
                return std::pair(std::minmax({net.faces[edge.face].names.now, net.at(edge).behind.now}));
            };
            Pairs hingesNow, edgesNow;
            // The edges of the spanning tree are the hinges that hold the net together; the other
            // edges are open in it.
            for (EdgeRef edge : mk::Nets::spanningTree(net, net.referenceFace)) hingesNow.insert(facesAt(edge));
            for (int f = 0; f < net.faceCount(); f++)
                for (int e = 0; e < net.faces[f].edgeCount(); e++) edgesNow.insert(facesAt({f, e}));
            structures += edges != edgesNow;
            // Counts a hinge that is given up although its two faces still meet. It is excused if
            // one of them has newly come to hang on the section: hinge (2, 5) may go when
            // (section, 2) appears. The section's negative name puts it first in such pairs.
            for (const auto& [a, b] : hinges)
                moved += edgesNow.contains({a, b}) && !hingesNow.contains({a, b}) &&
                         (hinges.contains({section, a}) || !hingesNow.contains({section, a})) &&
                         (hinges.contains({section, b}) || !hingesNow.contains({section, b}));
            hinges = hingesNow;
            edges = edgesNow;
        }
    }
    // Without many changes of structure, finding no moved hinge would say nothing.
    EXPECT_GT(structures, 300);
    EXPECT_EQ(moved, 0);
}

// The cut of a solid without thickness is a line, which no face can close.
TEST_F(CutsTest, AHoleThatStaysOpenIsAFailure)
{
    const auto flat = hullOf({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}});
    // The failure is told apart from an empty result by -1, though the net ends up empty as well.
    EXPECT_EQ(cut(flat, {1, 0, 0}, 1, {0, 0, 0}), -1);
    EXPECT_EQ(MKGetNetNFaces(flat), 0);
}

TEST_F(CutsTest, NothingToCut)
{
    auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    EXPECT_EQ(cut(cube, {0, 0, 1}, 1, {5, 5, 1}), 0); // the point lies in the plane
    EXPECT_EQ(volumeOf(cube), 8);
    // The whole cube lies on the wanted side, so it stays as it is and the answer is 1.
    EXPECT_EQ(cut(cube, {0, 0, 1}, 3, {0, 0, 0}), 1);
    EXPECT_EQ(MKGetNetNFaces(cube), 6);
    EXPECT_EQ(volumeOf(cube), 8);

    auto context = MK_NEW(NetFoldingContext3);
    auto open = copyOf(cube);
    MKGetNetFoldingContextFromFace3(open, -1, 1, context);
    ASSERT_GT(MKOperateNetFoldingContext3(context, open), 0);
    // An opened net isn't a closed solid: the cut answers 0 and leaves its six faces alone.
    EXPECT_EQ(cut(open, {1, 0, 0}, 1, {0, 0, 0}), 0);
    EXPECT_EQ(MKGetNetNFaces(open), 6);

    // The same plane with the side reversed: nothing of the cube is there, so the net becomes
    // empty and has no reference face.
    EXPECT_EQ(cut(cube, {0, 0, 1}, 3, {0, 0, 5}), 0);
    EXPECT_EQ(MKGetNetNFaces(cube), 0);
    EXPECT_EQ(MKGetNetReferenceFace3(cube), -1);
    EXPECT_EQ(MKIntersectNetWithHalfSpace3(cube, nullptr, nullptr), -1);
}
