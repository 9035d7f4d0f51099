// Polyhedra that open to nets: they follow their polyhedron, lie flat without covering themselves, and are folded by
// the pointer.

#include "free_point_fixture.h"

#include <algorithm>

using namespace names;

namespace {

// Compares axis by axis, so the tolerance holds for each coordinate and not for the distance. A
// NaN, which coordinatesOf() gives when no coordinates were written, is near nothing and fails
// here.
void expectSamePlace(const std::array<double, 3>& a, const std::array<double, 3>& b, double tolerance = 1e-9)
{
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(a[i], b[i], tolerance);
}

class FoldingTest : public FreePointTest {
  protected:
    // Gives the handle that the kernel functions work on, or null when the object doesn't answer
    // the message with a positive result.
    static sMKNet3* kernelNet(sDEObject* object)
    {
        DEPolynet3Info info{};
        return DEProcessMessage(object, get_polynet3_info, &info) > 0 ? info.handle : nullptr;
    }
    // An object without polynet information yields -1, and not the zero that info starts with.
    static int typeOf(sDEObject* object)
    {
        DEPolynet3Info info{};
        return de::getPolynet3Info(object, &info) ? info.type : -1;
    }

    // One of the built-in polyhedra, as it is, mirrored, or cut by a plane that crosses all of its sides.
    enum Change { Whole, Mirrored, Cut };
    // The symbols are the numbers that NetsLieFlatWithoutCoveringThemselvesAndClose lists, so the
    // 2 that other tests pass is its Cube.
    sDEObject* makeSolid(int symbol, Change change = Whole)
    {
        sDEObject* solid = makePolyhedron(symbol);
        if (change == Mirrored) {
            // Negates x and keeps y and z. The determinant is -1, so the image has the opposite
            // orientation.
            const double matrix[16] = {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
            const de::Transfo3 transfo;
            de::mk().MKSetTransfoDoubleMatrix3(matrix, transfo);
            solid = imageOf(solid, transfo);
        }
        if (change == Cut) {
            const de::Plane3 plane;
            // The plane is z = -2 - 0.2x + 0.1y, a little slanted, and the origin marks the half
            // that stays. The cut changes the net behind the solid in place, which is why the same
            // object is returned.
            de::mk().MKGetPlaneByThreePoints3(point(0, 0, -2), point(1, 0, -2.2), point(0, 1, -1.9), plane);
            EXPECT_GT(de::mk().MKIntersectNetWithHalfSpace3(kernelNet(solid), plane, point(0, 0, 0)), 0);
        }
        return solid;
    }

    // Opens a solid with the tool, and takes the result for the events that follow.
    void open(sDEObject* solid)
    {
        // Replaces net and relation, so whatever a test needs from an earlier net, such as its
        // xml, must be read before. A failing ASSERT leaves this helper but not the test that
        // called it.
        net = build(polynet_free_folding_from_polynet3, {solid});
        ASSERT_TRUE(net);
        relation = DEGetControllingRelation(net);
    }
    // Gives one opening to the hinges of the net together: 0 is closed, 1 is flat, and more than 1
    // is folded back beyond flat. This also takes back what a Shift click or a Shift drag did to a
    // single hinge. It needs open() first.
    void openTo(double opening)
    {
        sMKNetFoldingContext3* context = nullptr;
        ASSERT_EQ(DEProcessMessage(relation, get_folding_context, &context), 1);
        de::mk().MKUpdateNetFoldingContextGlobal3(kernelNet(net), opening, context);
        // The kernel call changed the net behind the relation's back, so the relation has to run
        // before the objects are read again.
        DEScheduleOperate(relation);
        DEProcessTasks(0);
    }

    // ------------------------------------------------------------------------------------------ faces

    using Sides = std::vector<std::pair<Place, Place>>;
    // The sides come in order, each one starting where the one before ended. Face -1 stands for
    // the face that stays, beside the faces from 0 to faceCount() - 1.
    static Sides sidesOf(sDEObject* object, int face)
    {
        Sides sides;
        const de::Point3 start, end;
        // The number of sides found so far is the index of the next one, and the first index
        // without an edge ends the loop.
        while (de::mk().MKGetNetEdgeVertices3(kernelNet(object), face, static_cast<int>(sides.size()), start, end) == 1)
            sides.push_back({coordinatesOf(start), coordinatesOf(end)});
        return sides;
    }
    static Place coordinatesOf(sMKPoint3* point)
    {
        // Starts with NaN, so that a point without coordinates can't pass for one at the origin.
        // The coordinates are homogeneous, hence the division by the fourth.
        double p[4] = {NAN, NAN, NAN, 1};
        de::mk().MKGetPointDoubleCoordinates3(point, p);
        return {p[0] / p[3], p[1] / p[3], p[2] / p[3]};
    }
    static int faceCount(sDEObject* object) { return de::mk().MKGetNetNFaces(kernelNet(object)); }

    // Sides in coordinates of the plane in which the face lies that stays.
    Sides flatten(Sides sides)
    {
        const auto minus = [](Place a, Place b) { return Place{a[0] - b[0], a[1] - b[1], a[2] - b[2]}; };
        const auto dot = [](Place a, Place b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
        const auto cross = [](Place a, Place b) {
            return Place{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
        };
        const auto unit = [&](Place a) {
            const double size = std::sqrt(dot(a, a));
            return Place{a[0] / size, a[1] / size, a[2] / size};
        };
        const Sides fixed = sidesOf(net, -1);
        const Place u = unit(minus(fixed[0].second, fixed[0].first));
        const Place normal = unit(cross(u, minus(fixed[1].second, fixed[1].first)));
        for (auto& [start, end] : sides)
            for (Place* p : {&start, &end}) {
                const Place way = minus(*p, fixed[0].first);
                *p = {dot(way, u), dot(way, cross(normal, u)), dot(way, normal)};
            }
        return sides;
    }
    // Whether a side of one of two convex faces in this plane has the faces on different sides.
    static bool areApart(const Sides& a, const Sides& b)
    {
        for (const Sides& sides : {a, b})
            for (const auto& [start, end] : sides) {
                const auto reach = [&](const Sides& face) {
                    double low = INFINITY, high = -INFINITY;
                    for (const auto& [corner, next] : face) {
                        // The cross product is positive on the left of the side and negative on
                        // its right, scaled by the length of the side. For the side from (1,0) to
                        // (1,1) it is 1 - x: a unit square at the origin reaches from 0 to 1, its
                        // right neighbour from -1 to 0.
                        const double side =
                            (end[0] - start[0]) * (corner[1] - start[1]) - (end[1] - start[1]) * (corner[0] - start[0]);
                        low = std::min(low, side);
                        high = std::max(high, side);
                    }
                    return std::pair(low, high);
                };
                const auto [lowA, highA] = reach(a);
                const auto [lowB, highB] = reach(b);
                // The margin lets faces that share a hinge count as apart, since their ranges meet
                // at 0 there. Both orders are compared because the faces may be listed either way
                // round.
                if (highA < lowB + 1e-6 || highB < lowA + 1e-6) return true;
            }
        return false;
    }

    // ------------------------------------------------------------------------------------------ the pointer

    // A place of a face that goes along when the face moves.
    struct Grabbed {
        int face;
        // Relative to the plane of the face and not to space, so the same value gives a new place
        // after each folding.
        de::PlaneParameter3 at;
    };
    static bool getPlane(sDEObject* object, int face, sMKPlane3* plane)
    {
        const de::PlaneSubset3 polygon;
        int type = 0;
        return de::mk().MKGetNetFace3(kernelNet(object), face, plane, polygon, &type, nullptr) > 0;
    }
    // Picks a place inside the face as it lies now, and keeps it in terms of its plane. placeOf()
    // turns it back into coordinates at any later opening.
    Grabbed grab(int face)
    {
        Grabbed grabbed{face, {}};
        const de::Plane3 plane;
        const Sides sides = sidesOf(net, face);
        Place p;
        // The weights are positive and add up to 1, so the place lies within the triangle of the
        // first three corners, and with it inside a convex face. Corners (0,0,0), (1,0,0) and
        // (1,1,0) give (0.6, 0.25, 0).
        for (int i = 0; i < 3; ++i)
            p[i] = 0.4 * sides[0].first[i] + 0.35 * sides[1].first[i] + 0.25 * sides[2].first[i];
        EXPECT_TRUE(getPlane(net, face, plane));
        de::mk().MKGetParameterFromPlanePoint3(point(p[0], p[1], p[2]), plane, grabbed.at);
        return grabbed;
    }
    Place placeOf(const Grabbed& grabbed)
    {
        const de::Plane3 plane;
        const de::Point3 place;
        EXPECT_TRUE(getPlane(net, grabbed.face, plane));
        de::mk().MKGetPointFromPlaneParameter3(grabbed.at, plane, place);
        return coordinatesOf(place);
    }
    // Looks at the place from near by, so that no other face is in between.
    Pointer over(const Grabbed& grabbed)
    {
        const de::Plane3 plane;
        double n[4];
        EXPECT_TRUE(getPlane(net, grabbed.face, plane));
        de::mk().MKGetPlaneDoubleCoordinates3(plane, n);
        // The normal of the plane can have any length, so it is scaled for the eye to be 0.01 away
        // from the face.
        const double size = std::hypot(n[0], n[1], n[2]);
        const Place place = placeOf(grabbed);
        return {{place[0] + 0.01 * n[0] / size, place[1] + 0.01 * n[1] / size, place[2] + 0.01 * n[2] / size}, place};
    }
    // A slanting view through the place, from the same direction wherever the place is. Drags use
    // it because the pointer then needs to hit the place in space and not the face from close by.
    static Pointer towards(Place place) { return {{place[0] + 6, place[1] + 7, place[2] + 8}, place}; }

    // Plays one event to the relation and returns its answer, which is 1 if it took the event and
    // 0 if it left it alone. Tests then read event.cursor, input.target, input.data and hints,
    // which hold until the next call.
    int send(int kind, Pointer pointer, unsigned modifiers = 0)
    {
        DEPickInfo entry{};
        // The net is listed as picked whatever the pointer looks at, so the relation has to find
        // out from the pointer whether a face is hit.
        entry.objects[0] = net;
        pointer.count = 1;
        pointer.entries = &entry;
        hints.clear();
        DEObjectStreamToVector stream(hints);
        // The event starts afresh each time, but input doesn't: its data has to last from the
        // start of a drag to its end.
        event = {};
        event.kind = kind;
        event.modifiers = modifiers;
        event.pickVector = &pointer;
        input.event = &event;
        input.document = document;
        input.hints = stream;
        const int answer = DEProcessMessage(relation, process_manipulator_input, &input);
        // Brings the net up to date before returning, so that placeOf() sees the result of the
        // event.
        DEProcessTasks(0);
        return answer;
    }

    // The net of a solid lies flat without covering itself, and closes to the solid.
    void checkNet(sDEObject* solid)
    {
        open(solid);
        EXPECT_EQ(typeOf(net), DEFoldedPolynet);

        openTo(1);
        std::vector<Sides> faces;
        for (int i = 0; i < faceCount(net); ++i) {
            faces.push_back(flatten(sidesOf(net, i)));
            for (const auto& [start, end] : faces.back()) EXPECT_NEAR(start[2], 0, 1e-9);
            // Each pair of faces is compared once. Touching along an edge is allowed, see
            // areApart().
            for (int j = 0; j < i; ++j) EXPECT_TRUE(areApart(faces[i], faces[j])) << i << " covers " << j;
        }
        // Without overlaps, an equal area shows that no face was lost, doubled or distorted on the
        // way.
        EXPECT_NEAR(area(net), area(solid), 1e-9);

        openTo(0);
        for (int i = 0; i < faceCount(net); ++i) {
            // Relies on the net keeping the numbers of the faces and the order of their corners,
            // so face i and side k mean the same in both.
            const Sides closed = sidesOf(net, i), original = sidesOf(solid, i);
            ASSERT_EQ(closed.size(), original.size());
            for (std::size_t k = 0; k < closed.size(); ++k) expectSamePlace(closed[k].first, original[k].first);
        }
    }

    // Grabs places of the net, and moves the pointer to where they are when the net is folded otherwise.
    void checkDrags(sDEObject* solid)
    {
        constexpr unsigned shift = DE_MODIFIER_SHIFT, alt = DE_MODIFIER_ALT;
        open(solid);
        const int fixed = de::mk().MKGetNetReferenceFace3(kernelNet(net));
        for (int face = 0; face < faceCount(net); ++face) {
            SCOPED_TRACE(testing::Message() << "face " << face);
            openTo(0.1);
            const Grabbed grabbed = grab(face);
            // The reference face has no hinge to turn, so a drag there is left to others and
            // stores no data.
            if (face == fixed) {
                EXPECT_EQ(send(DEDragStartEvent, over(grabbed)), 0);
                EXPECT_EQ(input.data, nullptr);
                continue;
            }
            std::map<double, Place> places;
            // The openings are keys of the map and must be looked up with the same literals;
            // another number would add an empty place instead of failing.
            for (const double opening : {0.3, 0.5, 0.99, 1.0}) {
                openTo(opening);
                places[opening] = placeOf(grabbed);
            }
            openTo(0.5);
            // From half open, Shift and a click lay the hinge of this face flat and leave the
            // others at 0.5. That is the place the Shift drag below has to find.
            EXPECT_EQ(send(DEClickEvent, over(grabbed), shift), 1);
            const Place turned = placeOf(grabbed);
            openTo(0.1);
            const Place before = placeOf(grabbed);

            ASSERT_EQ(send(DEDragStartEvent, over(grabbed)), 1);
            EXPECT_EQ(send(DEDragMoveEvent, towards(places[0.3])), 1);
            EXPECT_EQ(event.cursor, DEDragCursor);
            EXPECT_EQ(input.target, net);
            // A plain drag has to come within 0.05 of the place, whereas the drag with Alt below
            // has to meet it to 1e-9.
            expectSamePlace(placeOf(grabbed), places[0.3], 0.05);
            EXPECT_EQ(send(DEDragMoveEvent, towards(places[0.99])), 1);
            // The pointer is at the place for 0.99, yet the net must be exactly where 1.0 puts it:
            // a plain drag snaps to flat.
            expectSamePlace(placeOf(grabbed), places[1.0]); // nearly flat
            EXPECT_EQ(send(DEDragMoveEvent, towards(places[0.5]), alt), 1);
            expectSamePlace(placeOf(grabbed), places[0.5]);

            // With Shift, the net stays half open except for one hinge, whichever way the drag came there.
            EXPECT_EQ(send(DEDragMoveEvent, towards(turned), shift), 1);
            expectSamePlace(placeOf(grabbed), turned);
            EXPECT_EQ(send(DEDragEndEvent, towards(turned)), 1);
            EXPECT_EQ(input.data, nullptr);
            // A common opening brings the place back to where it was before the drag, so the
            // single hinge keeps no offset of its own.
            openTo(0.1);
            expectSamePlace(placeOf(grabbed), before);
        }
    }

    sDEObject *net = nullptr, *relation = nullptr;
    // Kept between events, since a drag stores its data here from start to end.
    DEProcessManipulatorInput input{};
    DEInputEvent event{};
    std::vector<sDEObject*> hints;
};

TEST_F(FoldingTest, NetsLieFlatWithoutCoveringThemselvesAndClose)
{
    enum { Tetra = 1, Cube, Octa, Dodeca, Icosa, Cubocta = 15, Icosidodeca = 18 };
    struct Case {
        int symbol;
        Change change = Whole;
    };
    for (const auto& [symbol, change] : std::vector<Case>{{Tetra},
                                                          {Cube},
                                                          {Octa},
                                                          {Dodeca},
                                                          {Icosa},
                                                          {Cubocta},
                                                          {Icosidodeca},
                                                          {Cube, Mirrored},
                                                          {Icosa, Mirrored},
                                                          {Cube, Cut},
                                                          {Dodeca, Cut},
                                                          {Icosa, Cut},
                                                          {Cubocta, Cut},
                                                          {Icosidodeca, Cut}}) {
        SCOPED_TRACE(testing::Message() << "polyhedron " << symbol << ", change " << change);
        checkNet(makeSolid(symbol, change));
    }
}

TEST_F(FoldingTest, NetsFollowTheirPolyhedron)
{
    const std::vector<sDEObject*> corners = {freePoint(0, 0, 0), freePoint(1, 0, 0), freePoint(0, 1, 0),
                                             freePoint(0, 0, 1)};
    sDEObject* solid = build(tetrahedron_by_four_points3, corners);
    open(solid);
    openTo(0.4);
    EXPECT_NEAR(area(net), area(solid), 1e-9);
    // Stretches the tetrahedron while the net stays open at 0.4. Equal areas mean that the faces
    // of the net were stretched too and not just turned.
    move(corners[3], 0, 0, 5);
    EXPECT_NEAR(area(net), area(solid), 1e-9);
    move(corners[3], 0, 0, 1);
    expectToFollow(corners);
}

TEST_F(FoldingTest, TheToolTakesOneClosedSolid)
{
    sDEObject* solid = makeSolid(2);
    check({polynet_free_folding_from_polynet3, "s", {L"pfffp_net_of_x_string"}}, {{'s', solid}});
    open(solid);
    EXPECT_EQ(pick(polynet_free_folding_from_polynet3, {net}).result, 0) << "it is open already";
    EXPECT_EQ(pick(polynet_free_folding_from_polynet3, {freePoint(0, 0, 0)}).result, 0);
    EXPECT_EQ(pick(polynet_free_folding_from_polynet3, {makePolyhedron(6)}).result, 0) << "a star";
}

// The openings of the hinges, smallest first.
std::vector<double> openingsIn(const std::wstring& relation)
{
    std::vector<double> openings;
    for (size_t link = relation.find(L"L("); link != relation.npos; link = relation.find(L"L(", link + 1))
        openings.push_back(std::stod(relation.substr(relation.rfind(L',', relation.find(L')', link)) + 1)));
    std::ranges::sort(openings);
    return openings;
}

TEST_F(FoldingTest, ADragDoesntLeadTheNetThroughTheGround)
{
    open(makeSolid(2));
    const int fixed = de::mk().MKGetNetReferenceFace3(kernelNet(net));
    for (int face = 0; face < faceCount(net); ++face) {
        if (face == fixed) continue;
        SCOPED_TRACE(testing::Message() << "face " << face);
        // Beyond flat, the place is on the other side of the ground, where a drag from the near
        // side must not get.
        openTo(1.3);
        const Grabbed grabbed = grab(face);
        const Place foldedBack = placeOf(grabbed);
        // Pulls the place to the far side from a given opening and returns the largest opening
        // after it. Setting the opening first makes the calls independent of each other.
        const auto pull = [&](double from) {
            openTo(from);
            EXPECT_EQ(send(DEDragStartEvent, over(grabbed)), 1);
            EXPECT_EQ(send(DEDragMoveEvent, towards(foldedBack)), 1);
            EXPECT_EQ(send(DEDragEndEvent, towards(foldedBack)), 1);
            return openingsIn(xml(relation)).back();
        };
        EXPECT_LE(pull(0.1), 1);
        EXPECT_LE(pull(1), 1);
        // A net that starts beyond flat is on that side already and may follow the pointer there.
        EXPECT_NEAR(pull(1.5), 1.3, 0.05) << "where it was before";
    }
}

TEST_F(FoldingTest, NetsStayOpenWhenTheirPolyhedronGetsOtherFaces)
{
    sDEObject* box = build(box_by_two_points3, {freePoint(0, 0, 0), freePoint(4, 4, 4)});
    // Heights 3, 3 and 2 above three corners of the floor give the plane z = 3 - y/4. It cuts the
    // top off and leaves six faces: the floor, four walls and the section.
    const std::vector<sDEObject*> cut = {freePoint(0, 0, 3), freePoint(4, 0, 3), freePoint(0, 4, 2)};
    sDEObject* plane = build(plane_by_three_points3, cut);
    open(build(polynet_intersection_with_half_space3, {box, plane, freePoint(1, 1, 0.1)}));
    openAroundSection(net);
    openTo(0.4);
    // The next face after the one that stays, wrapping round at the end: with six faces, 5 is
    // followed by 0.
    const int side = (de::mk().MKGetNetReferenceFace3(kernelNet(net)) + 1) % faceCount(net);
    ASSERT_EQ(send(DEClickEvent, over(grab(side)), DE_MODIFIER_SHIFT), 1);
    const std::wstring chosen = xml(relation);
    const std::vector<double> openings = openingsIn(chosen);
    // Six faces hang together by five hinges, four at the common opening and one laid flat. The
    // numbers are compared exactly, so they must survive being written to xml.
    ASSERT_EQ(openings, (std::vector{0.4, 0.4, 0.4, 0.4, 1.0}));
    const Sides before = sidesOf(net, side);

    // The plane cuts off a corner, lies beside the box, and leaves a wedge.
    struct Case {
        double a, b, c;
        int faces;
        double last; // opening: without the section, the hinge that was laid flat may be gone
    };
    for (const auto& [a, b, c, faces, last] :
         std::vector<Case>{{3, 5, 3, 7, 1}, {9, 9, 9, 6, 0.4}, {0, 3, 0, 5, 0.4}, {3, 3, 2, 6, 1}}) {
        SCOPED_TRACE(testing::Message() << a << ' ' << b << ' ' << c);
        move(cut[0], 0, 0, a);
        move(cut[1], 4, 0, b);
        move(cut[2], 0, 4, c);
        ASSERT_TRUE(de::isDefined(net));
        EXPECT_EQ(faceCount(net), faces);
        EXPECT_NEAR(area(net), area(DEGetAttributeElement(relation, in_polynet, 0)), 1e-9);
        const std::vector<double> now = openingsIn(xml(relation));
        // A net is a tree of faces, so it has one hinge less than faces. A hinge that is new must
        // get the common 0.4 and not the opening of a fresh net.
        EXPECT_EQ(now.size(), faces - 1u);
        EXPECT_EQ(now.front(), 0.4);
        EXPECT_EQ(now.back(), last);
    }
    // There and back, nothing has changed.
    EXPECT_EQ(xml(relation), chosen);
    for (size_t i = 0; i < before.size(); ++i) expectSamePlace(sidesOf(net, side)[i].first, before[i].first);

    // What is folded meanwhile holds.
    move(cut[1], 4, 0, 5);
    openTo(0.7);
    move(cut[1], 4, 0, 3);
    EXPECT_EQ(openingsIn(xml(relation)), std::vector(5, 0.7));
}

TEST_F(FoldingTest, ABoxStaysOpenBelowTheGround)
{
    sDEObject* corner = freePoint(4, 3, 2);
    open(build(box_by_two_points3, {freePoint(0, 0, 0), corner}));
    for (const double height : {2, -2, 2}) {
        move(corner, 4, 3, height);
        EXPECT_TRUE(de::isDefined(net));
        // Nothing here sets an opening, so 0.1 is what the tool gives a new net, and it must
        // survive the box turning over at height -2.
        EXPECT_EQ(openingsIn(xml(relation)), std::vector(5, 0.1));
    }
}

TEST_F(FoldingTest, AFoldingStoredWithAnotherPolyhedronIsLaidOutAnew)
{
    open(makeSolid(2));
    openTo(0.5);
    sDEObject* octahedron = makeSolid(3);
    // Read before open() below replaces the relation by that of the octahedron.
    const std::wstring stored = xml(relation);
    open(octahedron);
    // Hands over the text from the first to the last parenthesis, which describes the hinges of a
    // cube, to the net of an octahedron.
    parse(relation, folding_state,
          stored.substr(stored.find(L'('), stored.rfind(L')') + 1 - stored.find(L'(')).c_str());
    DEProcessMessage(relation, operate, nullptr);
    EXPECT_TRUE(de::isDefined(net));
    // Eight faces need seven hinges where the stored text has five. The arrangement can't be kept,
    // but the common opening is.
    EXPECT_EQ(openingsIn(xml(relation)), std::vector(7, 0.5));
}

TEST_F(FoldingTest, DragsTakeTheGrabbedPlaceAlong)
{
    for (const Change change : {Whole, Mirrored, Cut}) {
        SCOPED_TRACE(testing::Message() << "change " << change);
        checkDrags(makeSolid(2, change));
    }
}

// Boxes, prisms and pyramids list the corners of their faces either way round, and images turn them over.
TEST_F(FoldingTest, SolidsOpenWhicheverWayTheyWereBuilt)
{
    Pointer down{{1, 1, 50}, {1, 1, 0}};
    pointer = &down;
    const auto make = [&](int classId, std::vector<Place> corners, std::vector<sDEObject*> entries = {}) {
        // The new points go behind the given entries, so a pyramid gets its base first and then
        // its tip.
        for (const Place& corner : corners) entries.push_back(freePoint(corner[0], corner[1], corner[2]));
        // The polygon is closed by naming its first corner again: four corners make five entries.
        if (classId == polygon_by_n_coplanar_points3) entries.push_back(entries.front());
        return build(classId, entries);
    };
    sDEObject* up = make(vector_by_two_points3, {{0, 0, 0}, {0.5, 0.3, 3}});
    sDEObject* mirror = make(plane_by_three_points3, {{5, 0, 0}, {4, 1, 0}, {5, 0, 3}});
    sDEObject* wall = make(plane_by_three_points3, {{1, 1, 1}, {2, 1, 1.1}, {1.2, 2, 1}});
    std::vector<Place> corners = {{0, 0, 0}, {3, 0, 0}, {4, 2, 0}, {0, 3, 0}};
    std::vector<sDEObject*> solids = {make(box_by_two_points3, {{2, 0, 4}, {0, 3, 0}}),
                                      make(box_by_two_points3, {{-30, -30, 0}, {0, 0, 12}})};
    // The first round lists the base counterclockwise seen from above, with the tips at 4. The
    // reversal at the end makes the second round clockwise, with the tips at -4. Together with the
    // boxes this makes eight solids.
    for (const double height : {4, -4}) {
        sDEObject* base = make(polygon_by_n_coplanar_points3, corners);
        solids.push_back(make(polynet_product_of_subplane_and_vector3, {}, {base, up}));
        solids.push_back(make(polynet_by_polygon_and_point3, {{1, 1, height}}, {base}));
        solids.push_back(make(tetrahedron_by_four_points3, {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {1, 1, height}}));
        std::reverse(corners.begin(), corners.end());
    }
    for (std::size_t i = 0; i < solids.size(); ++i) {
        sDEObject *image = build(object_image_by_plane_reflection3, {mirror, solids[i]}),
                  *part = build(polynet_intersection_with_visible_half_space3, {solids[i], wall});
        // Each solid is tested in four forms: itself, its mirror image, a part of it, and the
        // mirror image of that part.
        for (sDEObject* solid : {solids[i], image, part, build(object_image_by_plane_reflection3, {mirror, part})}) {
            SCOPED_TRACE(testing::Message()
                         << "solid " << i << " of class " << DEGetClass(DEGetControllingRelation(solid)));
            checkNet(solid);
            checkDrags(solid);
        }
    }
}

// Whatever it was built from: its walls would hang in the air, and the floor below the ground.
TEST_F(FoldingTest, AHouseOpensOnTheGround)
{
    sDEObject* tip = freePoint(2, 2, 6);
    sDEObject* gable = makePolygon({point(0, 0, 0), point(4, 0, 0), point(4, 0, 2), point(2, 0, 4), point(0, 0, 2)});
    sDEObject* along = build(vector_by_two_points3, {freePoint(0, 0, 0), freePoint(0, 5, 0)});
    sDEObject* walls = build(box_by_two_points3, {freePoint(0, 0, 0), freePoint(4, 4, 4)});
    // The box is named twice, and its corners must not count twice in the convex hull. The second
    // house doesn't depend on the tip, so moving the tip must leave it as it is.
    for (sDEObject* house : {build(polynet_convex_by_n_points3, {walls, tip, walls}),
                             build(polynet_product_of_subplane_and_vector3, {gable, along})}) {
        open(house);
        // At 4 the tip lies in the top of the box and the roof vanishes. At -1 it sticks out below
        // the floor; that step is not checked itself, but the net must recover from it at the last
        // 6.
        for (const double height : {6, 4, -1, 6}) {
            move(tip, 2, 2, height);
            if (height < 0) continue; // it has no floor
            for (const double opening : {0.1, 1.}) {
                openTo(opening);
                ASSERT_TRUE(de::isDefined(net));
                const Sides floor = sidesOf(net, -1);
                EXPECT_EQ(floor.size(), 4u);
                for (const auto& [start, end] : floor) EXPECT_NEAR(start[2], 0, 1e-9);
            }
        }
    }
}

// Its walls hang on the floor, as those of the whole solid do, and not on the section.
TEST_F(FoldingTest, ACutSolidOpensAroundItsFloor)
{
    sDEObject* base = makePolygon({point(0, 0, 0), point(4, 0, 0), point(4, 4, 0), point(0, 4, 0)});
    const std::vector<sDEObject*> cut = {freePoint(0, 0, 3), freePoint(4, 0, 3), freePoint(0, 4, 3)};
    sDEObject* plane = build(plane_by_three_points3, cut);
    for (sDEObject* whole : {build(polynet_by_polygon_and_point3, {base, freePoint(2, 2, 5)}),
                             build(box_by_two_points3, {freePoint(0, 0, 0), freePoint(4, 4, 4)})}) {
        sDEObject* solid = build(polynet_intersection_with_half_space3, {whole, plane, freePoint(1, 1, 0.1)});
        for (const double height : {3., 2., 3.5}) { // slanted at last
            move(cut[2], 0, 4, height);
            checkNet(solid);
            // checkNet() has left the net closed, and the comparison below needs it flat, since it
            // ignores z.
            openTo(1);
            const Sides floor = sidesOf(net, -1);
            ASSERT_EQ(floor.size(), 4u);
            int hanging = 0;
            for (int face = 0; face < faceCount(net); ++face)
                for (const auto& [start, end] : sidesOf(net, face))
                    hanging += std::ranges::any_of(floor, [&](const auto& side) {
                        return std::hypot(start[0] - side.second[0], start[1] - side.second[1]) < 1e-9 &&
                               std::hypot(end[0] - side.first[0], end[1] - side.first[1]) < 1e-9;
                    });
            EXPECT_EQ(hanging, 4);
        }
    }
}

// Also where that isn't level, such as a gable that was drawn by hand on an upright plane.
TEST_F(FoldingTest, ASolidOpensOnItsLowestFace)
{
    const auto freePoints = [&](const std::vector<Place>& corners) {
        std::vector<sDEObject*> points;
        for (const auto& [x, y, z] : corners) points.push_back(freePoint(x, y, z));
        return points;
    };
    const auto prism = [&](std::vector<de::Point3> corners, Place way) {
        sDEObject* along = build(vector_by_two_points3, freePoints({{0, 0, 0}, way}));
        return build(polynet_product_of_subplane_and_vector3, {makePolygon(std::move(corners)), along});
    };
    const auto pyramid = [&](std::vector<de::Point3> corners, Place tip) {
        return build(polynet_by_polygon_and_point3, {makePolygon(std::move(corners)), freePoints({tip})[0]});
    };
    struct Case {
        const char* name;
        sDEObject* solid;
        double low, high; // of the face that stays
    };
    for (const auto& [name, solid, low, high] : std::vector<Case>{
             {"a roof", prism({point(0, 0, -0.1), point(4, 0, 0.1), point(2, 0, 3.5)}, {0, 7, 0}), -0.1, 0.1},
             {"in the air", prism({point(0, 0, 5.1), point(4, 0, 4.9), point(2, 0, 8)}, {0, -7, 0}), 4.9, 5.1},
             {"on a slope", prism({point(0, 0, 0), point(4, 0, 3), point(4, 5, 3), point(0, 5, 0)}, {-3, 0, 4}), 0, 3},
             {"a lying pyramid", pyramid({point(0, 0, 0.1), point(0, 4, 0), point(0, 2, 3)}, {6, 2, 0}), 0, 0.1},
         }) {
        SCOPED_TRACE(name);
        open(solid);
        // The heights are compared nearly closed and flat, because the face that stays must not
        // move with the opening.
        for (const double opening : {0.1, 1.}) {
            openTo(opening);
            std::vector<double> heights;
            for (const auto& [start, end] : sidesOf(net, -1)) heights.push_back(start[2]);
            ASSERT_FALSE(heights.empty());
            EXPECT_NEAR(std::ranges::min(heights), low, 1e-9);
            EXPECT_NEAR(std::ranges::max(heights), high, 1e-9);
        }
    }
}

TEST_F(FoldingTest, OneHingeTurnsAlone)
{
    constexpr unsigned shift = DE_MODIFIER_SHIFT;
    for (const Change change : {Whole, Mirrored, Cut}) {
        SCOPED_TRACE(testing::Message() << "change " << change);
        open(makeSolid(2, change));
        const std::wstring closed = xml(relation);
        const int last = faceCount(net) - 1;
        for (int face = 0; face <= last; ++face) {
            if (face == de::mk().MKGetNetReferenceFace3(kernelNet(net))) continue;
            openTo(0.1);
            const Grabbed grabbed = grab(face);
            const Place before = placeOf(grabbed);
            // A click lays the hinge flat, and so does a drag to that place.
            EXPECT_EQ(send(DEClickEvent, over(grabbed)), 0);
            EXPECT_EQ(send(DEClickEvent, over(grabbed), shift), 1);
            const Place flat = placeOf(grabbed);
            const std::wstring clicked = xml(relation);
            EXPECT_NE(clicked, closed);
            openTo(0.1);
            expectSamePlace(placeOf(grabbed), before);
            ASSERT_EQ(send(DEDragStartEvent, over(grabbed)), 1);
            EXPECT_EQ(send(DEDragMoveEvent, towards(flat), shift), 1);
            // The texts must be equal, so the drag to the flat place has to store exactly the
            // opening that the click stored, not one close to it.
            EXPECT_EQ(xml(relation), clicked);
            EXPECT_EQ(send(DEDragMoveEvent, towards(before), shift), 1);
            expectSamePlace(placeOf(grabbed), before);
            EXPECT_EQ(send(DEDragEndEvent, towards(before)), 1);
        }
    }
}

TEST_F(FoldingTest, TheHingeBelowThePointerIsShown)
{
    open(makeSolid(2));
    // Some face that can turn: 0, or 1 if 0 is the one that stays.
    const int fixed = de::mk().MKGetNetReferenceFace3(kernelNet(net)), side = fixed ? 0 : 1;
    for (const double opening : {0.1, 0.7, 1.0, 1.4}) {
        openTo(opening);
        const Grabbed grabbed = grab(side);
        const Place place = placeOf(grabbed);
        EXPECT_EQ(send(DEMoveEvent, over(grabbed)), 1);
        EXPECT_EQ(event.cursor, DEHandCursor);
        EXPECT_EQ(input.target, net);
        ASSERT_EQ(hints.size(), 3u);
        // The hints show how the face would turn: the second is the place itself, and the third
        // runs through it with the length 2πr, where r is the distance of the place from the
        // first. That is the full circle of the place around its hinge.
        expectSamePlace(at(hints[1]), place);
        EXPECT_NEAR(distanceTo(hints[2], place), 0, 1e-9);
        EXPECT_NEAR(length(hints[2]), 2 * M_PI * distanceTo(hints[0], place), 1e-9);
    }
    const Pointer onFixedFace = over(grab(fixed)); // a drag moves the figure there
    // The second pointer starts far from the net and looks away from it. Since send() still lists
    // the net as picked, the answer 0 has to come from the pointer's direction.
    for (const Pointer& elsewhere : {onFixedFace, Pointer{{50, 50, 50}, {50, 50, 60}}}) {
        EXPECT_EQ(send(DEMoveEvent, elsewhere), 0);
        EXPECT_TRUE(hints.empty());
    }
}

} // namespace
