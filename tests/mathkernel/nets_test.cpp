// Nets as such: their texts, how they fold, their images and their measures.
#include "solids.h"
#include <algorithm>
#include <numeric>
#include <random>

// Reads nets from text or builds known solids, then folds, maps and measures them and compares the
// result with the source or with values worked out by hand. A folding context is first taken from
// a net and then applied to a copy of it, so that the source stays for the comparison. The net and
// the context of the fixture are used over and over within a test, and a call that fills them
// replaces what they held. Return values matter throughout: in most calls -1 stands for arguments
// that can't be used and 0 for a request that finds or changes nothing.
class NetsTest : public SolidTest {
  protected:
    Owned<sMKNet3> net = MK_NEW(Net3);
    Owned<sMKNetFoldingContext3> context = MK_NEW(NetFoldingContext3);

    static Owned<sMKNet3> solidOf(int id)
    {
        auto net = MK_NEW(Net3);
        const MKReferencePolyhedronSymbol symbol{id};
        // A failure here is noted but does not stop the test, which then goes on with whatever the
        // net holds.
        EXPECT_GT(MKGetReferencePolyhedron3(&symbol, net), 0);
        return net;
    }

    // A copy whose hinges are all opened, 0 for the solid and 1 for its flat net.
    Owned<sMKNet3> opened(sMKNet3* source, double opening)
    {
        auto folded = copyOf(source);
        // Fills the context of the fixture, so a test that still needs its own context must not
        // call this in between.
        EXPECT_EQ(MKGetNetFoldingContextFromFace3(source, -1, opening, context), 1);
        EXPECT_GT(MKOperateNetFoldingContext3(context, folded), 0);
        return folded;
    }

    // The largest way between two nets of the same faces.
    static double distance(sMKNet3* a, sMKNet3* b)
    {
        double farthest = 0;
        // Both nets need the same faces with their corners in the same order, as the counts come
        // from the first one. Empty nets are at distance 0.
        for (int f = 0; f < MKGetNetNFaces(a); f++)
            for (size_t v = 0; v < look(a).faces[f].vertices.size(); v++)
                farthest =
                    std::max(farthest, length(look(a).faces[f].vertices[v].world - look(b).faces[f].vertices[v].world));
        return farthest;
    }
};

// ---- texts

TEST_F(NetsTest, TextsNameShapesPlacesAndHinges)
{
    const wchar_t* text = L"(\n  F(R(4,5),X(0,0,0),Q(1,0,0,0),D1),\n    F(R(4,5),X(0,0,0),Q(1,0,0,0),D1,I7),\n"
                          L"  L(0,1,1,3,90)\n)";
    const wchar_t* end;
    ASSERT_EQ(MKParseNet3(net, text, &end), 0);
    EXPECT_STREQ(end, L"");
    EXPECT_EQ(MKGetNetReferenceFace3(net), 0);
    // The link L(0,1,1,3,90) glues edge 1 of face 0 to edge 3 of face 1, and its 90 degrees are
    // kept as radians.
    EXPECT_EQ(look(net).faces[0].edges[1].twin, (EdgeRef{1, 3}));
    EXPECT_NEAR(look(net).faces[1].edges[3].restAngle, mk::PI / 2, 1e-15);
    EXPECT_EQ(look(net).faces[1].drawId, 7);
    // The text must come back letter for letter, so the literal above follows the line breaks and
    // indents of the writer.
    EXPECT_EQ(textOf(MKSerializeNet3, (sMKNet3*)net), text);
    MKRegularPolygonSymbol symbol;
    EXPECT_EQ(MKGetNetFaceSymbol(net, -1, &symbol), 1);
    EXPECT_EQ(symbol.n, 4);
    EXPECT_EQ(symbol.d, 1);

    // Whole solids come back in place, with the hinges that they had.
    for (int id : {1, 4, 6, 7, 15, 18}) {
        const auto solid = solidOf(id);
        // The text is a temporary that is gone after this statement, so no end pointer is asked
        // for. The same net is filled again each time, which also shows that old faces do not
        // stay.
        ASSERT_EQ(MKParseNet3(net, textOf(MKSerializeNet3, (sMKNet3*)solid).c_str(), nullptr), 0);
        expectClosed(net);
        EXPECT_LT(distance(net, solid), 1e-12);
        const auto flipped = mirrored(solid);
        ASSERT_EQ(MKParseNet3(net, textOf(MKSerializeNet3, (sMKNet3*)flipped).c_str(), nullptr), 0);
        EXPECT_LT(distance(net, flipped), 1e-12);
    }
}

TEST_F(NetsTest, TextsThatAreReadAndRefused)
{
    // The one number serves two checks: how many faces are read, and, when it is 0, that the call
    // returns -1.
    const struct {
        const wchar_t* text;
        int faces; // 0 when the text is refused
    } cases[] = {
        {L"(F(R(4,5)),F(R(4,5),D2))", 2},
        {L" ( F (R (4 , 5) , X(0, 0,0)) ) x", 1},
        {L"(F(S(5,2,1)),F(T(3,4,5)),F(B(2,1)),F(G,X(1,2,3)))", 4},
        {L"(F(Q(2,0,0,0),R(3,1)))", 1},
        {L"(F(R(4,5),X (0,0,0)))", 0}, // a blank inside
        {L"(F(R(4,5),X(0 ,0,0)))", 0},
        {L"(F(Q(0,0,0,0),R(4,5)))", 0}, // no rotation
        {L"(F(Q(nan,0,0,0),R(4,5)))", 0},
        {L"(F(R(4,5))", 0},
        {L"(F(R(4,5)),)", 0},
        {L"()", 0},
        {L"", 0},
        {L"(F(R(2,5)))", 0}, // impossible shapes
        {L"(F(R(4,-5)))", 0},
        {L"(F(S(7,3,1)))", 0},
        {L"(F(S(4,2,1)))", 0},
        {L"(F(T(1,1,2)))", 0},
        {L"(F(T(1,1,2.5)))", 0},
        {L"(F(T(1,2.5,1)))", 0},
        {L"(F(B(0,1)))", 0},
        {L"(F(R(2147483647,5)))", 0}, // corners without end
        {L"(F(S(2147483647,2,5)))", 0},
        {L"(F(S(5,2147483647,5)))", 0},
        {L"(F(R(1000000000,5)))", 0},
        {L"(F(R(99999999999999999999,5)))", 0},
        {L"(L(0,0,1,0,90))", 0}, // hinges without their edges
        {L"(F(R(4,5)),F(R(4,5)),L(0,4,1,0,90))", 0},
        {L"(F(R(4,5)),F(R(4,5)),L(0,-1,1,0,90))", 0},
        {L"(F(R(4,5)),F(R(4,5)),L(0,0,1,0,90),L(0,0,1,1,90))", 0},
        {L"(F(R(4,5)),L(0,0,0,1,90))", 0}, // a face glued to itself
        {L"(F(R(4,5)),L(0,0,0,0,90))", 0},
        {L"(F(G),F(R(4,5)),L(0,0,1,0,90))", 0},
    };
    for (const auto& [text, faces] : cases) {
        const wchar_t* end = nullptr;
        EXPECT_EQ(MKParseNet3(net, text, &end), faces ? 0 : -1) << faces;
        // A refused text leaves an empty net even when the case before it filled the net, and the
        // end pointer goes back to the start of the text.
        EXPECT_EQ(MKGetNetNFaces(net), faces) << std::string(text, text + std::wcslen(text));
        if (!faces) {
            EXPECT_EQ(end, text);
            EXPECT_EQ(MKGetNetReferenceFace3(net), -1);
        }
    }
    EXPECT_EQ(MKParseNet3(net, nullptr, nullptr), -1);
    EXPECT_EQ(textOf(MKSerializeNet3, (sMKNet3*)net), L"(\n  \n)");
}

TEST_F(NetsTest, NamesOfReferencePolyhedra)
{
    for (int id = 1; id <= 24; id++) {
        const MKReferencePolyhedronSymbol symbol{id};
        MKReferencePolyhedronSymbol read{};
        // The added letter shows that reading stops right behind the name, so a name may be
        // followed by other text.
        const std::wstring name = textOf(MKSerializeReferencePolyhedronSymbol, &symbol), more = name + L"x";
        const wchar_t* end;
        EXPECT_EQ(MKParseReferencePolyhedronSymbol(&read, more.c_str(), &end), 0);
        EXPECT_EQ(read.id, id);
        EXPECT_STREQ(end, L"x");
    }
    MKReferencePolyhedronSymbol symbol{15};
    EXPECT_EQ(textOf(MKSerializeReferencePolyhedronSymbol, &symbol), L"cubocta");
    // Unlike the texts of nets, a name may not begin with a blank. The refusal leaves the symbol
    // at 15.
    EXPECT_EQ(MKParseReferencePolyhedronSymbol(&symbol, L" cube", nullptr), -1);
    EXPECT_EQ(symbol.id, 15);
    symbol.id = 0;
    EXPECT_EQ(textOf(MKSerializeReferencePolyhedronSymbol, &symbol), L"");
    symbol.id = 25;
    EXPECT_EQ(MKSerializeReferencePolyhedronSymbol(&symbol, nullptr), -1);
}

// ---- folding

TEST_F(NetsTest, FacesClaimTheirNeighboursInTurn)
{
    // 0 is glued to 1 and 2, 1 to 3 and 4, 2 to 5.
    const wchar_t* tree = L"(F(R(4,1)),F(R(4,1)),F(R(4,1)),F(R(4,1)),F(R(4,1)),F(R(4,1)),"
                          L"L(0,0,1,0,90),L(0,1,2,0,90),L(1,1,3,0,90),L(1,2,4,0,90),L(2,1,5,0,90))";
    // Faces take turns and claim one neighbour at a time. Face 1 takes 3, then 2 takes 5, and then
    // 1 comes round again for 4. A plain search by levels would list 4 before 5, and the order of
    // the links below would differ.
    ASSERT_EQ(MKParseNet3(net, tree, nullptr), 0);
    ASSERT_EQ(MKGetNetFoldingContextFromFace3(net, 0, 0.5, context), 1);
    const std::wstring text = textOf(MKSerializeNetFoldingContext3, (sMKNetFoldingContext3*)context);
    EXPECT_EQ(text, L"(\n  X(0,0,0),Q(1,0,0,0),\n  L(0,0,1,0,0.5),\n  L(0,1,2,0,0.5),\n  L(1,1,3,0,0.5),\n"
                    L"  L(2,1,5,0,0.5),\n  L(1,2,4,0,0.5)\n)");

    // The text folds as the context did.
    auto again = copyOf(net);
    auto read = MK_NEW(NetFoldingContext3);
    ASSERT_EQ(MKParseNetFoldingContext3(read, text.c_str(), nullptr), 0);
    EXPECT_GT(MKOperateNetFoldingContext3(context, net), 0);
    EXPECT_GT(MKOperateNetFoldingContext3(read, again), 0);
    EXPECT_LT(distance(net, again), 1e-12);
    double opening;
    EXPECT_EQ(MKGetNetFoldingContextFirstFixedFace3(read, &opening), 0);
    EXPECT_EQ(opening, 0.5);
}

TEST_F(NetsTest, SolidsUnfoldAndFoldAgain)
{
    std::mt19937 random(8);
    std::normal_distribution<double> normal;
    std::vector<Vec3> places;
    for (int i = 0; i < 40; i++) places.push_back({normal(random), normal(random), normal(random)});
    // A square with a notch in one side, so that two faces of the prism are not convex. The vector
    // leans, which makes the walls at the sides of the notch slanted as well.
    Points notched({{0, 0, 0}, {0, 3, 0}, {3, 3, 0}, {3, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {1, 0, 0}});
    auto prism = MK_NEW(Net3);
    ASSERT_EQ(MKGetPrismByPolygonAndVector3Ex(notched.size(), notched, vectorOf({1, 0, 2}), false, prism), 5);
    const auto box = boxOf({0, 0, 0}, {1, 2, 3}), hull = hullOf(places), star = solidOf(7), flipped = mirrored(hull);
    // After a cut, faces have borders in a new order, and one more face.
    auto part = mirrored(hull);
    auto plane = MK_NEW(Plane3);
    const double h[] = {1, 2, 3, -1};
    MKSetPlaneDoubleCoordinates3(h, plane);
    // The point gives 9 + 18 + 27 - 1 = 53 in the plane's equation and so names its positive side.
    ASSERT_EQ(MKIntersectNetWithHalfSpace3(part, plane, pointAt({9, 9, 9})), 1);

    for (sMKNet3* solid :
         {(sMKNet3*)prism, (sMKNet3*)box, (sMKNet3*)hull, (sMKNet3*)star, (sMKNet3*)flipped, (sMKNet3*)part}) {
        const int faces = MKGetNetNFaces(solid);
        const auto flat = opened(solid, 1);
        const Vec3 normal = look(flat).faces[0].mapping.rotation[2];
        const Vec3 origin = look(flat).faces[0].vertices[0].world;
        int glued = 0;
        for (const auto& face : look(flat).faces) {
            EXPECT_LT(length(face.mapping.rotation[2] - normal), 1e-9);
            for (const auto& vertex : face.vertices) EXPECT_NEAR(dot(vertex.world - origin, normal), 0, 1e-9);
            // A glued edge is counted from both of its faces. To hold n faces together takes at
            // least n - 1 hinges, so a box must give 10 or more.
            for (const auto& edge : face.edges) glued += bool(edge.twin);
        }
        EXPECT_GE(glued, 2 * (faces - 1));
        // Folding moves faces without changing their size, so the area stays, while a flat net
        // encloses nothing.
        EXPECT_NEAR(areaOf(flat), areaOf(solid), 1e-9);
        EXPECT_NEAR(volumeOf(flat, 1), 0, 1e-9);

        EXPECT_LT(distance(opened(solid, 0), solid), 1e-9);
        // Keeps the check before it honest: a fold that did nothing would pass with opening 0 but
        // not with 0.5.
        EXPECT_GT(distance(opened(solid, 0.5), solid), 0.1);
    }
    // A box has 8 corners, its net 14.
    EXPECT_EQ(MKGetNetUniqueVertices(box, 0, nullptr), 8);
    EXPECT_EQ(MKGetNetUniqueVertices(opened(box, 1), 0, nullptr), 14);
}

TEST_F(NetsTest, HingesTurnOneByOne)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    const int base = MKGetNetReferenceFace3(cube);
    ASSERT_EQ(MKGetNetFoldingContextFromFace3(cube, -1, 0, context), 1);
    sMKNetFoldingEdge hinge{};
    // The hinge is named from the side of the face that carries it; the fields for the face that
    // turns stay 0.
    hinge.twinFace = base;
    hinge.twinEdge = 3; // the top hangs on the first side
    hinge.angle = mk::PI;
    EXPECT_EQ(MKUpdateNetFoldingContextEdge3(cube, &hinge, context), 1);
    auto folded = copyOf(cube);
    EXPECT_GT(MKOperateNetFoldingContext3(context, folded), 0);
    const EdgeRef twin = look(cube).faces[base].edges[3].twin;
    for (int f = 0; f < 6; f++) {
        // The angle is a quarter turn away from that of a closed box, which moves a unit normal by
        // about 1.41. One face alone may turn, so nothing else may hang on it.
        const double turned =
            length(look(folded).faces[f].mapping.rotation[2] - look(cube).faces[f].mapping.rotation[2]);
        EXPECT_EQ(turned > 0.1, f == twin.face) << f;
    }
    // Edges that are no hinge of the context, or no edges, leave it as it is.
    const std::wstring text = textOf(MKSerializeNetFoldingContext3, (sMKNetFoldingContext3*)context);
    // The update returns 1 here although nothing changes, so its result does not tell whether a
    // hinge was found. Naming the true hinge from its other face is no match either.
    hinge.twinEdge = 17;
    EXPECT_EQ(MKUpdateNetFoldingContextEdge3(cube, &hinge, context), 1);
    hinge.twinFace = twin.face;
    hinge.twinEdge = twin.edge;
    EXPECT_EQ(MKUpdateNetFoldingContextEdge3(cube, &hinge, context), 1);
    EXPECT_EQ(textOf(MKSerializeNetFoldingContext3, (sMKNetFoldingContext3*)context), text);

    // The place of the first face belongs to the context.
    const double away[] = {5, 6, 7};
    // With the mapping reset and then moved by (5, 6, 7), a local corner (x, y) lands at (5 + x, 6
    // + y, 7). The net was folded before, so this also shows that places come from the context and
    // do not add up.
    EXPECT_EQ(MKSetNetFoldingContextMappingToIdentity3(context), 1);
    EXPECT_EQ(MKSetNetFoldingContextDoubleTranslation3(away, context), 1);
    EXPECT_GT(MKOperateNetFoldingContext3(context, folded), 0);
    const auto& corner = look(folded).faces[base].vertices[2];
    EXPECT_LT(length(corner.world - Vec3{5 + corner.local[0], 6 + corner.local[1], 7}), 1e-12);
    EXPECT_EQ(MKSetNetFoldingContextMappingFromFaceMapping3(cube, -1, context), 1);
    EXPECT_EQ(MKSetNetFoldingContextMappingFromFaceMapping3(cube, 6, context), 0);
}

TEST_F(NetsTest, ContextsThatDoNotFitAreRefused)
{
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    const auto expectRefused = [&](sMKNet3* net) {
        auto folded = copyOf(net);
        EXPECT_EQ(MKOperateNetFoldingContext3(context, folded), 0);
        // The difference must be exactly 0: a context that does not fit may not leave the net half
        // folded.
        EXPECT_EQ(distance(net, folded), 0);
    };
    expectRefused(cube); // empty
    MKGetNetFoldingContextFromFace3(cube, 0, 0, context);
    expectRefused(cube); // from another face
    MKGetNetFoldingContextFromFace3(cube, -1, 0, context);
    expectRefused(solidOf(1));
    const std::wstring good = textOf(MKSerializeNetFoldingContext3, (sMKNetFoldingContext3*)context);
    for (const wchar_t* link : {L",L(0,0,1,0,0))", L",L(7,0,1,0,0))", L",L(3,44,1,0,0))", L",L(-1,0,0,0,0))"}) {
        // One link more, and the same link in the place of the last one.
        std::wstring bad = good.substr(0, good.size() - 2) + link;
        ASSERT_EQ(MKParseNetFoldingContext3(context, bad.c_str(), nullptr), 0);
        expectRefused(cube);
        // Cuts the last link away first, so the number of links is right and the refusal has to
        // come from the link itself: a face claimed twice, a face or an edge that does not exist,
        // or a negative index. Reading accepts such texts, since they meet a net first when they
        // are applied.
        bad = good.substr(0, good.rfind(L",\n")) + link;
        ASSERT_EQ(MKParseNetFoldingContext3(context, bad.c_str(), nullptr), 0);
        expectRefused(cube);
    }
    EXPECT_EQ(MKParseNetFoldingContext3(context, L"(X(1,2,3),L(0,0,1,0,0.5),Z)", nullptr), -1);
    // Face 0 comes from the link in front of the Z, so what was read before the error stays in the
    // context.
    EXPECT_EQ(MKGetNetFoldingContextFirstFixedFace3(context, nullptr), 0);
    EXPECT_EQ(MKOperateNetFoldingContext3(nullptr, cube), -1);
    EXPECT_EQ(MKOperateNetFoldingContext3(context, nullptr), -1);

    // A single face has nothing to fold.
    MKParseNet3(net, L"(F(R(4,5)))", nullptr);
    MKGetNetFoldingContextFromFace3(net, -1, 0, context);
    double opening;
    // Without a link there is no face to name and no opening to tell, and both come back as -1.
    EXPECT_EQ(MKGetNetFoldingContextFirstFixedFace3(context, &opening), -1);
    EXPECT_EQ(opening, -1);
    expectRefused(net);
}

// ---- images

TEST_F(NetsTest, OnlySimilaritiesMoveNets)
{
    Points base({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}});
    auto prism = MK_NEW(Net3), image = MK_NEW(Net3);
    ASSERT_EQ(MKGetPrismByPolygonAndVector3(3, base, vectorOf({0, 0, 4}), prism), 4);
    auto transfo = MK_NEW(Transfo3);
    for (double factor : {0.01, 1.0, -1.0, 2.0, 100.0, 1000.0, -1000.0})
        for (int turn = 0; turn < 50; turn++) {
            MKGetDilationByCenterAndFactor3(pointAt({1, 2, 3}), real(factor), transfo);
            // The first part of the axis is 1, so it has a direction in every turn, also when the
            // angle is 0.
            MKConcatRotation3(transfo, real(7.3 * turn), vectorOf({1, 2.0 * turn, -3}));
            ASSERT_EQ(MKGetNetImage3(transfo, prism, image), 1) << factor << " " << turn;
            // The base has area 3 and the height is 4, which makes 12. Lengths grow by the factor
            // and volumes by its cube, so -1000 gives 12 thousand million; the sign mirrors the
            // net but must not turn the volume negative. Hence the checks compare ratios.
            const double volume = 12 * std::fabs(factor * factor * factor);
            EXPECT_NEAR(volumeOf(image) / volume, 1, 1e-12); // as it is known
            EXPECT_NEAR(volumeOf(image, 1) / volume, 1, 1e-9);
            auto corner = MK_NEW(Point3);
            MKGetPointImage3(transfo, base[2], corner);
            double x[4];
            MKGetPointDoubleCoordinates3(corner, x);
            sMKNetElement element;
            ASSERT_EQ(MKGetNearestNetVertex3(image, corner, &element), 1);
            const Vec3& found = look(image).faces[element.face].vertices[element.element].world;
            // Points have four coordinates and are divided by the last. The allowed error grows
            // with the size, to about 1e-9 at a factor of 1000.
            EXPECT_LT(length(found - 1 / x[3] * mk::xyz(x)), 1e-12 * (10 + std::fabs(factor)));
        }
    expectClosed(image);

    // Matrices are stored at unit length; their size changes nothing.
    const double twice[] = {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 2, 4, 6, 2};
    MKSetTransfoDoubleMatrix3(twice, transfo);
    ASSERT_EQ(MKGetNetImage3(transfo, prism, prism), 1);
    EXPECT_NEAR(volumeOf(prism), 12, 1e-12);

    MKSetTransfoToIdentity3(transfo);
    // A stretch of one thousandth along one axis already changes angles, and the 0.1 in the next
    // matrix makes the divisor depend on x. Neither keeps shapes, so both are turned down with 0.
    MKConcatScale3(transfo, vectorOf({1, 1, 1.001}));
    EXPECT_EQ(MKGetNetImage3(transfo, prism, image), 0);
    const double projective[] = {1, 0, 0, 0.1, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    MKSetTransfoDoubleMatrix3(projective, transfo);
    EXPECT_EQ(MKGetNetImage3(transfo, prism, image), 0);
    EXPECT_EQ(MKGetNetImage3(nullptr, prism, image), -1);
}

// ---- measures and parts

TEST_F(NetsTest, FacesEdgesAndCornersAsFigures)
{
    const auto solid = solidOf(6);
    auto plane = MK_NEW(Plane3);
    auto polygon = MK_NEW(PlaneSubset3);
    MKRegularPolygonSymbol symbol;
    int type;
    ASSERT_EQ(MKGetNetFace3(solid, 3, plane, polygon, &type, &symbol), 1);
    EXPECT_EQ(type, 5);
    EXPECT_EQ(symbol.n, 5);
    EXPECT_EQ(symbol.d, 2);
    // The solid has 12 faces, so 12 is one past the end, and the type is set back to 0.
    EXPECT_EQ(MKGetNetFace3(solid, 12, plane, polygon, &type, &symbol), 0);
    EXPECT_EQ(type, 0);

    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    ASSERT_EQ(MKGetNetFace3(cube, -1, plane, polygon, &type, &symbol), 1);
    EXPECT_EQ(type, 4);
    EXPECT_EQ(symbol.n, 4);
    EXPECT_EQ(MKIsPointOnPlane3(pointAt({7, 8, 0}), plane), 1);

    auto line = MK_NEW(Line3);
    auto segment = MK_NEW(LineSubset3);
    auto start = MK_NEW(Point3), end = MK_NEW(Point3), corner = MK_NEW(Point3);
    auto size = MK_NEW(Real);
    EXPECT_EQ(MKGetNetEdge3(cube, 1, 2, line, segment), 2);
    EXPECT_EQ(MKGetLengthOfSubline3(line, segment, size), 1);
    double value;
    MKGetRealDoubleValue(size, &value);
    EXPECT_NEAR(value, 2, 1e-12);
    EXPECT_EQ(MKGetNetEdgeVertices3(cube, 1, 2, start, end), 1);
    EXPECT_EQ(MKIsPointOnLine3(start, line), 1);
    EXPECT_EQ(MKGetNetVertex3(cube, 1, 2, corner), 1);
    // Edge 2 starts at corner 2: edges and corners of a face share their numbering.
    EXPECT_EQ(MKArePointsEqual3(start, corner), 1);
    EXPECT_EQ(MKGetNetEdge3(cube, 1, 4, line, segment), 0);
    EXPECT_EQ(MKGetNetEdgeVertices3(cube, 6, 0, start, end), 0);
    EXPECT_EQ(MKGetNetVertex3(cube, 1, -1, corner), 0);
    EXPECT_EQ(MKGetNetVertex3(net, -1, 0, corner), 0);

    sMKNetElement element;
    // The ends are given in both orders and must name the same face and edge, although the edge
    // runs in opposite directions in its two faces.
    EXPECT_EQ(MKGetNearestNetEdge3(cube, end, start, &element), 1);
    sMKNetElement other;
    EXPECT_EQ(MKGetNearestNetEdge3(cube, start, end, &other), 1);
    EXPECT_EQ(element.face, other.face);
    EXPECT_EQ(element.element, other.element);

    std::vector<Vec3> nowhere(3);
    Points corners(nowhere);
    // There is room for 3 points, yet the result is the full number of 8, so a caller can tell
    // that the array was too small. A count of 0 goes with a null array and asks for the number
    // alone; a mixed pair is refused.
    EXPECT_EQ(MKGetNetUniqueVertices(cube, 3, corners), 8);
    EXPECT_EQ(MKArePointsEqual3(corners[0], corners[1]), 0);
    EXPECT_EQ(MKGetNetUniqueVertices(cube, 3, nullptr), -1);
    EXPECT_EQ(MKGetNetUniqueVertices(cube, 0, corners), -1);

    auto area = real(5);
    // Refused calls must leave the 5 in place. For an empty net, area and volume are 0.
    EXPECT_EQ(MKGetAreaOfPolynet3(cube, 1, area), -1);
    EXPECT_EQ(MKGetVolumeOfPolynet3(cube, 2, area), -1);
    MKGetRealDoubleValue(area, &value);
    EXPECT_EQ(value, 5);
    EXPECT_EQ(areaOf(net), 0);
    EXPECT_EQ(volumeOf(net), 0);
}

TEST_F(NetsTest, ReferenceFaces)
{
    EXPECT_EQ(MKGetNetReferenceFace3(net), -1);
    const auto cube = boxOf({0, 0, 0}, {2, 2, 2});
    EXPECT_EQ(MKSetNetReferenceFace3(cube, 5), 1);
    // Faces run from 0 to 5, and the refused 6 leaves the 5 that was set before. Setting -1 is
    // allowed and means that the net has no reference face.
    EXPECT_EQ(MKSetNetReferenceFace3(cube, 6), 0);
    EXPECT_EQ(MKGetNetReferenceFace3(cube), 5);
    EXPECT_EQ(MKSetNetReferenceFace3(cube, -1), 1);
    EXPECT_EQ(MKGetNetReferenceFace3(cube), -1);
    // Copying a net onto itself must not empty it first, so the six faces are still there.
    EXPECT_EQ(MKCopyNet3(cube, cube), 0);
    EXPECT_EQ(MKGetNetNFaces(cube), 6);
    EXPECT_EQ(MKGetNetNFaces(nullptr), -1);
    EXPECT_EQ(MKDestroyNet3(nullptr), -1);
}
