// How people see and point at nets: picking with a ray, grabbing hinges, and drawing.
#include "recorder.h"
#include "solids.h"
#include <algorithm>
#include <random>

// Shoots rays at boxes and random hulls and compares the face, corner, edge or hinge that comes
// back with one worked out by plain geometry; the last test records what a net draws and counts
// it. The usual path is to build a net, read its corners and twins through look(), aim a Ray at a
// chosen place and read the element and the depth after the pick. The generator is a shared member
// with a fixed seed, so the order of the draws decides which solids a test sees, and a draw added
// in front changes the rounds that follow.
class NetViewsTest : public SolidTest {
  protected:
    std::mt19937 random{3};
    std::normal_distribution<double> normal;
    Vec3 any() { return {normal(random), normal(random), normal(random)}; }
    static Vec3 unit(Vec3 v)
    {
        mk::normalize(3, v.v);
        return v;
    }

    // The picking ray points at the origin and direction stored beside it. They are declared
    // before it so that they are filled first, and copying is deleted because a copy would still
    // point into the old object.
    struct Ray {
        Vec3 origin, direction;
        sMKPickingRay ray{};
        // The two points must differ, as their difference is normalised. The depth goes in as a
        // limit and comes back as the depth of the hit; a miss leaves it as it was.
        Ray(const Vec3& from, const Vec3& to, double distance = 0.3, double depth = 1000)
            : origin(from), direction(unit(to - from)), ray{origin.v, direction.v, distance, depth}
        {
        }
        Ray(const Ray&) = delete;
        operator sMKPickingRay*() { return &ray; }
        // Holds after a successful pick. The direction has length 1, so the depth is a plain
        // distance from the origin.
        Vec3 hit() const { return origin + ray.depth * direction; }
    };

    Owned<sMKNet3> anyHull(int n)
    {
        std::vector<Vec3> points;
        for (int i = 0; i < n; i++) points.push_back(any());
        return hullOf(points);
    }
};

TEST_F(NetViewsTest, PicksWhatTheRayMeetsFirst)
{
    for (int round = 0; round < 400; round++) {
        // Odd rounds use the hull and even rounds its mirror image, so both orientations of the
        // faces are covered. The plain pointer below borrows from these two owners, which live to
        // the end of the round.
        const auto hull = anyHull(15), flipped = mirrored(hull);
        sMKNet3* const solid = round % 2 ? hull : flipped;
        const Net& net = look(solid);
        const Vec3 eye = 30.0 * unit(any());
        sMKNetElement element;

        // A place inside a face that looks at the eye.
        const int f = int(random() % net.faces.size());
        const auto& face = net.faces[f];
        const Vec3 &a = face.vertices[0].world, &b = face.vertices[1].world, &c = face.vertices[2].world;
        // The weights are positive and add up to 1, so the target lies strictly inside the
        // triangle and not on a side, where a neighbour could be picked as well.
        const Vec3 target = 0.5 * a + 0.3 * b + 0.2 * c;
        int in = 0; // a convex solid lies behind all faces that the eye sees
        // Multiplies the signed distances of a corner and of the eye from the plane of the face.
        // With the corner at -0.5 and the eye at 20 the product is -10 and does not count; with
        // the eye at -20 it is 10 and does. The small bound passes over corners in the plane
        // itself. So zero means that the face can be seen, whichever way its normal points.
        for (const auto& other : net.faces)
            for (const auto& vertex : other.vertices)
                if (dot(vertex.world - a, face.mapping.rotation[2]) * dot(eye - a, face.mapping.rotation[2]) > 1e-9)
                    in++;
        Ray near(eye, target);
        ASSERT_EQ(MKPickNetElement3(solid, 3, near, &element), 1);
        EXPECT_EQ(element.face == f, in == 0);
        EXPECT_EQ(element.element, -1);
        EXPECT_EQ(near.ray.distance, 0);
        // This pick is expected to give the face where the ray leaves the solid. A ray through a
        // convex solid enters by a visible face and leaves by a hidden one, so the condition is
        // the reverse of the one above.
        Ray far(eye, target, 0.3, -1000);
        ASSERT_EQ(MKPickNetElement3(solid, 4, far, &element), 1);
        EXPECT_EQ(element.face == f, in != 0);
        // A hidden target is not what the near ray hit, and its corners may be covered, so the
        // rest holds for visible faces.
        if (in) continue;
        EXPECT_LT(length(near.hit() - target), 1e-9);

        // Its corners, also when the ray passes a little beside them.
        Ray corner(eye, a + 0.01 * unit(any()), 0.05);
        ASSERT_EQ(MKPickNetElement3(solid, 1, corner, &element), 1);
        EXPECT_LT(length(net.faces[element.face].vertices[element.element].world - a), 0.2);
        // Face f has this corner too, so a search that names the first face with it can't end at a
        // later one.
        EXPECT_LE(element.face, f);
    }
}

// Seen from its tip, a spike has faces that the ray meets far away.
TEST_F(NetViewsTest, PicksAFaceOnItsDiagonalsAndSides)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    // The top lies at height 2 and the eye at 10, hence a depth of 8. The places are on the two
    // diagonals, on the side x = 2 and outside. That y < 2 tells hits from misses is true of this
    // list, not of the plane in general.
    for (const auto& [x, y] : {std::pair{1., 1.}, {0.5, 0.5}, {0.5, 1.5}, {2., 1.}, {2.5, 2.5}, {2., 3.}}) {
        Ray ray({x, y, 10}, {x, y, 0});
        sMKNetElement element;
        ASSERT_EQ(MKPickNetElement3(cube, MK_FACE, ray, &element), y < 2) << x << " " << y;
        EXPECT_NEAR(ray.ray.depth, y < 2 ? 8 : 1000, 1e-12);
    }
}

TEST_F(NetViewsTest, PicksTheTipOfASpike)
{
    const auto spike = hullOf({{1, 0, 0}, {-1, 1, 0}, {-1, -1, 0}, {0, 0, 30}});
    // The reach is 0.3, so 0.29 still finds the tip and 0.31 does not; the next corner, at x = 1,
    // is then 0.69 away. At 0.29 the ray meets the spike at height 30 * 0.71 = 21.3, which is
    // depth 28.7, while the tip is at depth 20. A corner must therefore not be dropped for lying
    // far from the place where the ray hits.
    for (const double beside : {0.0, 0.1, 0.29, 0.31}) {
        sMKNetElement tip;
        Ray ray({beside, 0, 50}, {beside, 0, 0});
        ASSERT_EQ(MKPickNetElement3(spike, 1, ray, &tip), beside < 0.3);
        if (beside < 0.3) {
            EXPECT_NEAR(look(spike).faces[tip.face].vertices[tip.element].world[2], 30, 1e-9) << beside;
        }
    }
}

TEST_F(NetViewsTest, PicksTheNearerOfTwoCornersOnTheRay)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    for (const double x : {0., 2.})
        for (const double y : {0., 2.})
            for (const double eye : {9., -9.})
                for (const double slant : {-0.04, 0., 0.04}) { // of the ray, as in a view nearly from above
                    sMKNetElement corner;
                    // Both ends of an upright edge are within reach. From above with a slant of
                    // 0.04 the ray passes the upper corner at about 0.109 and the lower one at
                    // 0.1, yet the upper must win: depth decides, not the smaller gap.
                    Ray ray({x + 0.1 + slant, y, eye}, {x + 0.1, y, 0});
                    ASSERT_EQ(MKPickNetElement3(cube, MK_CORNER, ray, &corner), 1);
                    const Vec3& found = look(cube).faces[corner.face].vertices[corner.element].world;
                    EXPECT_LT(length(found - Vec3{x, y, eye > 0 ? 2. : 0.}), 1e-9);
                }
}

// An edge that is pointed at exactly must not lose to one whose plane the ray crosses earlier.
TEST_F(NetViewsTest, PicksEdges)
{
    int wrong = 0, picked = 0;
    for (int round = 0; round < 2000; round++) {
        const auto hull = anyHull(15);
        const Net& net = look(hull);
        const Vec3 eye = 30.0 * unit(any());
        const EdgeRef edge{int(random() % net.faces.size()), int(random() % 3)};
        // True when the eye and the origin lie on opposite sides of the face. This takes the
        // origin to be inside the hull and works for normals of either direction.
        const auto faces = [&](int f) { // towards the eye?
            const Vec3 way = eye - net.faces[f].vertices[0].world;
            return dot(way, net.faces[f].mapping.rotation[2]) *
                       dot(-net.faces[f].vertices[0].world, net.faces[f].mapping.rotation[2]) <
                   0;
        };
        if (!faces(edge.face)) continue;
        Ray ray(eye, 0.4 * net.start(edge).world + 0.6 * net.end(edge).world);
        sMKNetElement element;
        ASSERT_EQ(MKPickNetElement3(hull, 2, ray, &element), 1);
        const EdgeRef found{element.face, element.element};
        picked++;
        // An edge belongs to two faces, so the same edge named from its neighbour is right as
        // well.
        wrong += found != edge && found != net.at(edge).twin;
    }
    // The first check keeps the test from passing on too few edges. The second allows less than
    // one wrong edge in fifty: with 1000 picked, 19 may be wrong but not 20.
    EXPECT_GT(picked, 500);
    EXPECT_LT(wrong, picked / 50);
}

TEST_F(NetViewsTest, PicksInOneFace)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    const int base = MKGetNetReferenceFace3(cube);
    const auto pick = [&](int kind, int face, const Vec3& target, double distance = 0.3) {
        Ray ray({1, 1, -9}, target, distance);
        // The 77 can't pass for "nothing found": if the call left it in place, a miss would break
        // the check below.
        sMKNetElement element{face, 77};
        const int found = MKPickNetFaceElement3(cube, kind, ray, &element);
        EXPECT_EQ(found, element.element >= 0);
        return element;
    };
    // A corner goes by the first face that has it.
    const sMKNetElement corner = pick(1, -1, {1.9, 0.1, 0});
    ASSERT_GE(corner.element, 0);
    EXPECT_LT(length(look(cube).faces[corner.face].vertices[corner.element].world - Vec3{2, 0, 0}), 1e-12);
    // The nearest edge counts however far it is.
    const sMKNetElement edge = pick(2, base, {1.2, 1, 0}, 0.01);
    ASSERT_GE(edge.element, 0);
    EXPECT_EQ(edge.face, base);
    const EdgeRef found{edge.face, edge.element};
    EXPECT_EQ(look(cube).start(found).world[0] + look(cube).end(found).world[0], 4);

    // The reference face is named also when nothing is found.
    const sMKNetElement nothing = pick(1, -1, {1, 1, 0});
    // The middle is about 1.41 from the corners, outside the reach of 0.3. Face 6, asked for last,
    // is one past the end.
    EXPECT_EQ(nothing.face, base);
    EXPECT_EQ(nothing.element, -1);
    EXPECT_EQ(pick(3, -1, {1, 1, 0}).element, -1);
    EXPECT_EQ(pick(1, 6, {1.9, 0.1, 0}).element, -1);
}

TEST_F(NetViewsTest, NothingToPick)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    sMKNetElement element{5, 5};
    sMKNetFoldingEdge hinge{};
    for (int kind = 0; kind < 6; kind++)
        for (const Vec3& target : {Vec3{-9, 9, -9}, Vec3{9, 9, 9}}) { // behind the eye, and far beside it
            Ray ray({-9, 9, 2.5}, target, 0.3, 50);
            EXPECT_EQ(MKPickNetElement3(cube, kind, ray, &element), 0) << kind;
            EXPECT_EQ(element.face, -1);
            EXPECT_EQ(element.element, -1);
            EXPECT_EQ(ray.ray.depth, 50);
            EXPECT_EQ(MKPickNetFoldingEdge3(cube, ray, &hinge), 0);
            EXPECT_EQ(hinge.twinEdge, -1);
        }
    // Missing arguments give -1, apart from the 0 of a ray that finds nothing.
    EXPECT_EQ(MKPickNetElement3(nullptr, 1, nullptr, nullptr), -1);
    Ray ray({1, 1, -9}, {1, 1, 0});
    EXPECT_EQ(MKPickNetElement3(nullptr, 3, ray, &element), -1);
}

TEST_F(NetViewsTest, AFlapIsGrabbedAlsoJustOutsideItsRim)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    auto context = MK_NEW(NetFoldingContext3);
    ASSERT_GT(MKGetNetFoldingContextFromFace3(cube, -1, 1, context), 0);
    auto net = copyOf(cube);
    ASSERT_GT(MKOperateNetFoldingContext3(context, net), 0); // the flaps lie around the base, in the ground
    sMKNetFoldingEdge inside{}, beside{};
    for (const auto& [x, hinge] : {std::pair(-1.9, &inside), {-2.1, &beside}}) {
        Ray ray({x, 1, 9}, {x, 1, 0}, 0.3, 50);
        ASSERT_EQ(MKPickNetFoldingEdge3(net, ray, hinge), 1) << x;
    }
    EXPECT_EQ(EdgeRef(beside.face, beside.edge), EdgeRef(inside.face, inside.edge));
    // From the base, which ends at x = 2, two more squares reach to 6 at the most, so 6.5 is out
    // of reach wherever the last one hangs.
    Ray far({6.5, 1, 9}, {6.5, 1, 0}, 0.3, 50);
    EXPECT_EQ(MKPickNetFoldingEdge3(net, far, &beside), 0);
}

// The picked hinge tells where the grabbed place of the face lies, and a new angle takes it there.
TEST_F(NetViewsTest, HingesFollowTheHand)
{
    auto context = MK_NEW(NetFoldingContext3);
    int grabbed = 0;
    for (int round = 0; round < 300; round++) {
        SCOPED_TRACE(round);
        const auto hull = anyHull(8), flipped = mirrored(hull);
        sMKNet3* const solid = round % 2 ? hull : flipped;
        MKGetNetFoldingContextFromFace3(solid, -1, 0.3 * (round % 3), context);
        auto net = copyOf(solid);
        ASSERT_GT(MKOperateNetFoldingContext3(context, net), 0);

        const int f = int(random() % look(net).faces.size());
        const auto& face = look(net).faces[f];
        const Vec3 target = 0.5 * face.vertices[0].world + 0.3 * face.vertices[1].world + 0.2 * face.vertices[2].world;
        // The ray starts about a thousandth from the face, so other parts of a half-folded net
        // hardly get in between, and the face may be met from either side.
        Ray ray(target + 0.001 * any(), target);
        sMKNetFoldingEdge hinge{};
        ASSERT_EQ(MKPickNetFoldingEdge3(net, ray, &hinge), 1);
        ASSERT_EQ(hinge.face, f);
        EXPECT_EQ(look(net).at(EdgeRef{f, hinge.edge}).twin, (EdgeRef{hinge.twinFace, hinge.twinEdge}));

        // The frame about the hinge in which angles are measured.
        const Vec3 a = mk::xyz(hinge.start), b = mk::xyz(hinge.end), d = unit(mk::xyz(hinge.normal));
        // The foot is the point of the hinge nearest to the grabbed place. From there, angle 0
        // leads along n and a quarter turn leads against d, at the same distance throughout.
        const Vec3 foot = (1 - hinge.position) * a + hinge.position * b, n = unit(cross(b - a, d));
        const auto at = [&](double angle) {
            return foot + hinge.distance * (std::cos(angle) * n - std::sin(angle) * d);
        };
        // The reference face is held by the context and hangs on no hinge, so no angle would move
        // it.
        if (f == MKGetNetReferenceFace3(net)) continue;
        grabbed++;
        EXPECT_LT(length(at(hinge.angle) - target), 1e-9);
        hinge.angle = 1 + 0.01 * round;
        const Vec3 expected = at(hinge.angle);
        // Just this one hinge changes, and those between it and the reference face keep their
        // angles. So the frame measured before still holds, and the same three weights find the
        // grabbed place again in a fresh copy.
        EXPECT_EQ(MKUpdateNetFoldingContextEdge3(solid, &hinge, context), 1);
        auto turned = copyOf(solid);
        ASSERT_GT(MKOperateNetFoldingContext3(context, turned), 0);
        const auto& moved = look(turned).faces[f];
        const Vec3 found =
            0.5 * moved.vertices[0].world + 0.3 * moved.vertices[1].world + 0.2 * moved.vertices[2].world;
        EXPECT_LT(length(found - expected), 1e-9);
    }
    EXPECT_GT(grabbed, 200);
}

// ---- drawing

// What a net sends to a device that accepts some kinds of primitives.
static std::vector<Recorder::Primitive> drawn(sMKNet3* net, int flags)
{
    Recorder recorder;
    recorder.device.flags = flags;
    EXPECT_EQ(MKDiscretizeGraphicNet3(net, &recorder.device), 0);
    return recorder.primitives;
}

// Compares the flags as a whole, not bit by bit, so the default of 0 counts vertices without any
// mark.
static size_t countVertices(const std::vector<Recorder::Primitive>& primitives, int kind, int flags = 0)
{
    size_t count = 0;
    for (const auto& primitive : primitives)
        if (primitive.kind == kind) count += std::ranges::count(primitive.vertices, flags, &Recorder::Vertex::flags);
    return count;
}

TEST_F(NetViewsTest, DrawsSharedEdgesAndCornersOnce)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    const auto all = drawn(cube, 7);
    ASSERT_EQ(all.size(), 18u);
    // The primitives come face by face as triangles, edges and corners. Six faces of two triangles
    // give 36 vertices, 12 edges give 24 and not 48, and 8 corners are sent where the faces have
    // 24 between them.
    for (int i = 0; i < 18; i++) EXPECT_EQ(all[i].kind, 3 - i % 3);
    EXPECT_EQ(countVertices(all, 3), 36u);
    EXPECT_EQ(countVertices(all, 2), 24u);
    EXPECT_EQ(countVertices(all, 1), 8u);
    for (const auto& [kind, vertices] : all)
        for (size_t i = 0; i < vertices.size() && kind > 1; i++) {
            const auto x = [&](int axis, size_t vertex) { return vertices[vertex].point[axis]; };
            const auto& tex = vertices[i].tex;
            if (kind == 2) {
                EXPECT_EQ(tex[0], i % 2 ? 2 : 0);
                continue;
            }
            // A picture lies on a face along the axes that it spans: x y, y z or z x.
            int across = 0;
            while (x(across, 0) != x(across, 1) || x(across, 0) != x(across, 2)) across++;
            EXPECT_EQ(tex, (std::vector{x((across + 1) % 3, i), x((across + 2) % 3, i)}));
        }
    EXPECT_EQ(drawn(cube, 4).size(), 6u);
    // The pattern of an edge runs forward in a mirrored solid, too.
    auto mirror = MK_NEW(Transfo3);
    // Turns the sign of three axes, which makes a mirror image and not a rotation.
    const double halfTurned[16] = {-1, 0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1};
    ASSERT_EQ(MKSetTransfoDoubleMatrix3(halfTurned, mirror), 0);
    auto mirrored = copyOf(cube);
    ASSERT_EQ(MKGetNetImage3(mirror, cube, mirrored), 1);
    for (const auto& [kind, vertices] : drawn(mirrored, 2))
        for (size_t i = 0; i < vertices.size(); i++) EXPECT_DOUBLE_EQ(vertices[i].tex[0], i % 2 ? 2 : 0);

    // Unfolded, a cube has 14 edges around it and 5 hinges.
    auto context = MK_NEW(NetFoldingContext3);
    auto flat = copyOf(cube);
    MKGetNetFoldingContextFromFace3(flat, -1, 1, context);
    ASSERT_GT(MKOperateNetFoldingContext3(context, flat), 0);
    const auto open = drawn(flat, 3);
    // Six squares have 24 sides: 14 on the outline and two for each of the 5 hinges. Outline edges
    // carry the mark 8 and hinges none.
    EXPECT_EQ(countVertices(open, 2, 8), 2u * 14);
    EXPECT_EQ(countVertices(open, 2), 2u * 5);
    EXPECT_EQ(countVertices(open, 1), 14u);

    Recorder nothing;
    EXPECT_EQ(MKDiscretizeGraphicNet3(cube, nullptr), -1);
    EXPECT_EQ(MKDiscretizeGraphicNet3(nullptr, &nothing.device), -1);
}
