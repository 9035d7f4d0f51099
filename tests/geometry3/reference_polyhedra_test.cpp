// The polyhedra that have names: in a plane by the centre of a face and a corner, and glued on polygons and on each
// other.

#include "free_point_fixture.h"

#include <numbers>

using namespace names;

namespace {

constexpr double golden = std::numbers::phi;

class ReferencePolyhedraTest : public FreePointTest {
  protected:
    void SetUp() override
    {
        FreePointTest::SetUp();
        ground = create(plane3);
        sDEObject* byPoints = create(plane_by_three_points3);
        set(byPoints, in_points, {freePoint(0, 0, 0), freePoint(1, 0, 0), freePoint(0, 1, 0)});
        set(byPoints, out_plane, {ground});
        center = freePoint(1, 2, 0);
        DEProcessTasks(0);
    }

    sDEObject* toolFor(int classId, const wchar_t* name)
    {
        sDEObject* tool = DECreateObject(classId, nullptr, nullptr);
        EXPECT_EQ(parse(tool, symbol, name), 1);
        return tool;
    }
    // Builds with a tool for the named polyhedron, as the user sees the figure from above or from below.
    sDEObject* buildNamed(int classId, const wchar_t* name, std::vector<sDEObject*> entries, Pointer from = above(),
                          unsigned modifiers = 0)
    {
        sDEObject* tool = toolFor(classId, name);
        pointer = &from;
        const Answer answer = pick(tool, std::move(entries), modifiers);
        pointer = nullptr;
        DEDestroyObject(tool);
        EXPECT_EQ(answer.result, 2);
        if (answer.created.size() != 2) return nullptr;
        compute(answer.created);
        return answer.created[1];
    }
    static Pointer above() { return {{1, 2, 20}, {1, 2, 0}}; }
    static Pointer below() { return {{1, 2, -20}, {1, 2, 0}}; }

    // On the ground, with the corner at a distance of 3.
    sDEObject* makeStanding(const wchar_t* name, Pointer from = above(), unsigned modifiers = 0)
    {
        corner = makeFreeInSpace(4, 2, 0);
        return buildNamed(reference_polynet_on_plane_by_face_center_and_point3, name, {ground, center, corner}, from,
                          modifiers);
    }
    sDEObject* makePolygonOnGround(int corners, double size = 2)
    {
        std::vector<de::Point3> all;
        for (int i = 0; i < corners; ++i)
            all.push_back(point(size * std::cos(2 * M_PI * i / corners), size * std::sin(2 * M_PI * i / corners), 0));
        return makePolygon(std::move(all));
    }

    static std::vector<Place> cornersOf(sDEObject* solid)
    {
        DEPolynet3Info info{};
        if (!de::getPolynet3Info(solid, &info)) return {};
        std::vector<de::Point3> corners(de::mk().MKGetNetUniqueVertices(info.handle, 0, nullptr));
        const int count = static_cast<int>(corners.size());
        de::mk().MKGetNetUniqueVertices(info.handle, count, reinterpret_cast<sMKPoint3**>(corners.data()));
        std::vector<Place> places;
        for (sMKPoint3* point : corners) {
            double p[4] = {NAN, NAN, NAN, 1};
            de::mk().MKGetPointDoubleCoordinates3(point, p);
            places.push_back({p[0] / p[3], p[1] / p[3], p[2] / p[3]});
        }
        return places;
    }
    static double distance(Place a, Place b) { return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]); }
    static double distanceFromRay(Place place, const Pointer& ray)
    {
        double along = 0, square = 0;
        for (int i = 0; i < 3; ++i) along += (place[i] - ray.origin[i]) * ray.direction[i];
        for (int i = 0; i < 3; ++i) square += std::pow(place[i] - ray.origin[i] - along * ray.direction[i], 2);
        return std::sqrt(square);
    }
    static bool hasCorner(sDEObject* solid, Place place)
    {
        const auto corners = cornersOf(solid);
        return std::any_of(corners.begin(), corners.end(), [&](Place c) { return distance(c, place) < 1e-6; });
    }
    static double middleHeight(sDEObject* solid)
    {
        double sum = 0;
        const auto corners = cornersOf(solid);
        for (const Place& place : corners) sum += place[2];
        return sum / static_cast<double>(corners.size());
    }

    sDEObject *ground = nullptr, *center = nullptr;
    Free corner{};
};

TEST_F(ReferencePolyhedraTest, HaveTheirSizes)
{
    const double root2 = std::sqrt(2), root3 = std::sqrt(3), root5 = std::sqrt(5);
    const double pentagon = std::sqrt(25 + 10 * root5) / 4, triangle = root3 / 4;
    struct Case {
        const wchar_t* name;
        int sides; // of the face below
        double volume, area, tolerance = 1e-9;
    };
    for (const auto& [name, sides, expectedVolume, expectedArea, tolerance] : std::vector<Case>{
             {L"tetra", 3, root2 / 12, root3},
             {L"cube", 4, 1, 6},
             {L"octa", 3, root2 / 3, 2 * root3},
             {L"dodeca", 5, (15 + 7 * root5) / 4, 12 * pentagon},
             {L"icosa", 3, 5 * (3 + root5) / 12, 20 * triangle},
             {L"cubocta", 3, 5 * root2 / 3, 6 + 2 * root3},
             {L"icosidodeca", 3, (45 + 17 * root5) / 6, 20 * triangle + 12 * pentagon},
         }) {
        SCOPED_TRACE(testing::Message() << name);
        sDEObject* solid = makeStanding(name);
        const double edge = 2 * 3 * std::sin(M_PI / sides);
        EXPECT_NEAR(volume(solid), expectedVolume * std::pow(edge, 3), 1e-7 * volume(solid));
        EXPECT_NEAR(area(solid), expectedArea * edge * edge, 1e-7 * area(solid));
        EXPECT_TRUE(hasCorner(solid, {4, 2, 0}));
        EXPECT_GT(middleHeight(solid), 0.1);
        EXPECT_EQ(facet(solid, L"type"), std::wstring(name) + L"_rnet3");
        for (const Place& place : cornersOf(solid)) EXPECT_GT(place[2], -1e-9);
    }
    // The kernel knows the name, but doesn't build the polyhedron.
    EXPECT_FALSE(de::isDefined(makeStanding(L"tr-cube")));
}

TEST_F(ReferencePolyhedraTest, StandOnTheSideOfTheViewer)
{
    constexpr unsigned alt = DE_MODIFIER_ALT;
    EXPECT_GT(middleHeight(makeStanding(L"cube", above())), 0);
    EXPECT_LT(middleHeight(makeStanding(L"cube", above(), alt)), 0);
    EXPECT_LT(middleHeight(makeStanding(L"cube", below())), 0);
    EXPECT_GT(middleHeight(makeStanding(L"cube", below(), alt)), 0);

    const auto glue = [&](Pointer from, unsigned modifiers) {
        return middleHeight(
            buildNamed(reference_polynet_on_regular_polygon3, L"cube", {makePolygonOnGround(4)}, from, modifiers));
    };
    EXPECT_GT(glue(above(), 0), 0);
    EXPECT_LT(glue(above(), alt), 0);
    EXPECT_LT(glue(below(), 0), 0);
    EXPECT_GT(glue(below(), alt), 0);
}

TEST_F(ReferencePolyhedraTest, AreGluedOnFittingFaces)
{
    constexpr int glued = reference_polynet_on_regular_polygon3;
    sDEObject *square = makePolygonOnGround(4), *pentagon = makePolygonOnGround(5);
    EXPECT_TRUE(de::isDefined(buildNamed(glued, L"cube", {square})));
    EXPECT_FALSE(de::isDefined(buildNamed(glued, L"cube", {pentagon})));
    EXPECT_TRUE(de::isDefined(buildNamed(glued, L"dodeca", {pentagon})));
    EXPECT_FALSE(
        de::isDefined(buildNamed(glued, L"tetra", {makePolygon({point(0, 0, 0), point(2, 0, 0), point(0, 3, 0)})})));

    // On every side of a solid, outside: together they have twice its size, and corners of both.
    sDEObject* way = build(vector_by_two_points3, {freePoint(0, 0, 0), freePoint(0, 0, 2 * std::sqrt(2))});
    for (sDEObject* solid : {makeStanding(L"cube"), makePolyhedron(2),
                             build(polynet_product_of_subplane_and_vector3, {makePolygonOnGround(4), way})}) {
        const Place middle = centerOf(solid);
        const double edge = std::cbrt(volume(solid));
        for (const Place& side : std::vector<Place>{{0.01, 0.02, 1}, {0.01, 0.02, -1}, {1, 1.1, 0.1}, {-1, 1.1, 0.1}}) {
            const Place eye{middle[0] + 30 * side[0], middle[1] + 30 * side[1], middle[2] + 30 * side[2]};
            sDEObject* other = buildNamed(glued, L"cube", {solid}, {eye, middle});
            ASSERT_TRUE(de::isDefined(other));
            EXPECT_NEAR(volume(other), volume(solid), 1e-7);
            EXPECT_NEAR(distance(centerOf(other), middle), edge, 1e-7);
            EXPECT_LT(distance(centerOf(other), eye), distance(middle, eye));
        }
    }
    // A star on the face of another one.
    sDEObject* star = makePolyhedron(6);
    sDEObject* other = buildNamed(glued, L"sm-st-dodeca", {star}, {{2.2, 0.1, 30}, {2.2, 0.1, 0}});
    EXPECT_TRUE(de::isDefined(other));
    EXPECT_NEAR(area(other), area(star), 1e-7);

    sDEObject* tool = toolFor(glued, L"cube");
    EXPECT_EQ(pick(tool, {makePolyhedron(2)}).result, 0) << "which face?";
    EXPECT_EQ(pick(tool, {freePoint(0, 0, 0)}).result, 0);
    EXPECT_EQ(pick(tool, {square, pentagon}).result, 0);
    DEDestroyObject(tool);
}

TEST_F(ReferencePolyhedraTest, FollowAndAreStored)
{
    sDEObject* solid = makeStanding(L"octa");
    Pointer slant({1, 2, 20}, {1.2, 2.1, 0});
    buildNamed(reference_polynet_on_regular_polygon3, L"tetra", {solid}, slant);
    build(polynet_free_folding_from_polynet3, {solid});
    sDEObject* free = freePoint(3, 3, 0);
    buildNamed(reference_polynet_on_plane_by_face_center_and_point3, L"cube", {ground, center, free});
    expectToFollow({center, free});

    expectKept(reference_polynet_on_regular_polygon3, {{symbol, L"cube"}, {invert, L"true"}});
    expectKept(reference_polynet_on_plane_by_face_center_and_point3, {{symbol, L"sm-st-dodeca"}, {invert, L"true"}});
    sDEObject* relation = create(reference_polynet_on_regular_polygon3);
    EXPECT_EQ(parse(relation, symbol, L"cone"), 0);
    EXPECT_NE(xml(relation).find(L">tetra<"), std::wstring::npos);
    EXPECT_NE(xml(relation).find(L">false<"), std::wstring::npos);
}

TEST_F(ReferencePolyhedraTest, ToolsAskForAPlaneACentreAndACorner)
{
    makeFreeInSpace(0, 0, 0);
    const std::map<char, sDEObject*> objects = {
        {'p', ground}, {'s', makePolygonOnGround(3)}, {'c', center}, {'q', freePoint(4, 2, 0)}};
    constexpr int standing = reference_polynet_on_plane_by_face_center_and_point3;
    check({standing,
           "pcq",
           {L"rpopbfcap3_reference_polynet_on_x_string", L"rpopbfcap3_with_a_face_centered_on_x_string",
            L"rpopbfcap3_by_x_string"}},
          objects);
    check({standing,
           "scq",
           {L"rpopbfcap3_reference_polynet_on_the_support_plane_of_x_string",
            L"rpopbfcap3_with_a_face_centered_on_x_string", L"rpopbfcap3_by_x_string"}},
          objects);
    EXPECT_EQ(pick(standing, {ground, center, freePoint(1, 2, 0)}).result, 0) << "no size";
    EXPECT_EQ(pick(standing, {ground, freePoint(0, 0, 1)}).result, 0) << "beside the plane";
    EXPECT_EQ(pick(standing, {center, ground}).result, 0);
}

// Whichever corner is grabbed, it follows the pointer while the polyhedron keeps its shape and its centre.
TEST_F(ReferencePolyhedraTest, DragsTurnAndScale)
{
    for (const wchar_t* name : {L"tetra", L"cube", L"dodeca"}) {
        sDEObject* solid = makeStanding(name);
        const Free polyhedron{DEGetControllingRelation(solid), solid};
        const double shape = volume(solid) / std::pow(area(solid), 1.5);
        const std::vector<Place> corners = cornersOf(solid);
        for (std::size_t i = 0; i < corners.size(); ++i) {
            SCOPED_TRACE(testing::Message() << name << " " << i);
            type(corner, 4, 2, 0);
            const Place grabbed = cornersOf(solid)[i];
            // Turned about the axis by a third, and larger by a half.
            const auto turned = [&](Place p) {
                const double x = p[0] - 1, y = p[1] - 2, c = std::cos(2), s = std::sin(2);
                return Place{1 + 1.5 * (c * x - s * y), 2 + 1.5 * (s * x + c * y), 1.5 * p[2]};
            };
            // Across the cone on which it moves, and from outside.
            const auto from = [](Place p) {
                const double x = p[0] - 1, y = p[1] - 2;
                return Pointer({p[0] + p[2] * x + 0.3, p[1] + p[2] * y + 0.2, p[2] - x * x - y * y}, p);
            };
            Drag drag(*this, polyhedron, from(grabbed));
            ASSERT_EQ(drag.started, 1);
            EXPECT_EQ(drag.to(from(grabbed)), 1);
            EXPECT_LT(distance(cornersOf(solid)[i], grabbed), 1e-6);
            const Pointer pointer = from(turned(grabbed));
            EXPECT_EQ(drag.to(pointer), 1);
            EXPECT_LT(distanceFromRay(cornersOf(solid)[i], pointer), 1e-4);
            EXPECT_GT(distance(cornersOf(solid)[i], grabbed), 0.5);
            EXPECT_NEAR(volume(solid) / std::pow(area(solid), 1.5), shape, 1e-9);
        }
    }
}

// In every view, a small step of the pointer takes a top corner of a cube a small way, and a step back takes it back.
// Seen from a little above, the corner in front and the one behind stay under the pointer.
TEST_F(ReferencePolyhedraTest, TopCornersFollowWithoutALeap)
{
    sDEObject* solid = makeStanding(L"cube");
    const Free cube{DEGetControllingRelation(solid), solid};
    const Place grabbed{4, 2, 3 * std::sqrt(2)};
    std::size_t top = 0;
    while (distance(cornersOf(solid).at(top), grabbed) > 1e-6) ++top;
    for (const double elevation : {10, 22, 30, 40, 47, 50, 60, 70, 80})
        for (const double azimuth : {0, 20, 110, 180, 290}) { // 0: the corner is in front
            const double a = azimuth * M_PI / 180, e = elevation * M_PI / 180;
            const auto at = [&](double aside, double up) {
                const double back = up * std::sin(e);
                return Pointer(
                    {1 + 40 * std::cos(a) * std::cos(e), 2 + 40 * std::sin(a) * std::cos(e), 40 * std::sin(e)},
                    {grabbed[0] - aside * std::sin(a) - back * std::cos(a),
                     grabbed[1] + aside * std::cos(a) - back * std::sin(a), grabbed[2] + up * std::cos(e)});
            };
            const bool isExact = elevation == 22 && (azimuth == 0 || azimuth == 180);
            Drag drag(*this, cube, at(0, 0));
            ASSERT_EQ(drag.started, 1);
            for (int direction = 0; direction < 360; direction += 45) {
                SCOPED_TRACE(testing::Message() << elevation << " " << azimuth << " " << direction);
                const double x = std::cos(direction * M_PI / 180), y = std::sin(direction * M_PI / 180), step = 0.05;
                Place last = grabbed;
                for (double way = 0; way < 1.2; way += step) {
                    const Pointer pointer = at(way * x, way * y);
                    EXPECT_EQ(drag.to(pointer), 1);
                    const Place place = cornersOf(solid)[top];
                    EXPECT_LT(distance(place, last), 7 * step) << way;
                    EXPECT_LT(distanceFromRay(place, pointer), isExact ? 0.01 : way + 0.01) << way;
                    last = place;
                }
                // Past the centre it grows again.
                for (double way = 1.5; way < 9; way += 0.5) {
                    const Pointer pointer = at(way * x, way * y);
                    EXPECT_EQ(drag.to(pointer), 1);
                    const Place middle{1, 2, 0};
                    EXPECT_GT(distance(cornersOf(solid)[top], middle), 0.5 * distanceFromRay(middle, pointer)) << way;
                }
                EXPECT_EQ(drag.to(at(0, 0)), 1);
                EXPECT_LT(distance(cornersOf(solid)[top], grabbed), 1e-6);
            }
        }
}

TEST_F(ReferencePolyhedraTest, AnApexIsPulledThroughThePlane)
{
    sDEObject* solid = makeStanding(L"tetra");
    const Free polyhedron{DEGetControllingRelation(solid), solid};
    const double height = 3 * std::sqrt(2);
    const auto beside = [](double z) { return Pointer({20, 2, z}, {1, 2, z}); };
    Drag drag(*this, polyhedron, beside(height));
    ASSERT_EQ(drag.started, 1);
    for (const double z : {2 * height, height, -height, -3.0, 1.0, height}) {
        EXPECT_EQ(drag.to(beside(z)), 1);
        EXPECT_TRUE(hasCorner(solid, {1, 2, z})) << z;
    }
    EXPECT_TRUE(hasCorner(solid, {4, 2, 0}));
}

// A corner that was clicked on the plane itself is kept without a point, also in files, and can be dragged all the
// same.
TEST_F(ReferencePolyhedraTest, KeepAClickedCorner)
{
    const Free clicked = makeFree(free_point_on_plane3, in_plane, ground);
    Pointer ray({4, 2, 20}, {4, 2, 0});
    ASSERT_EQ(click(clicked, ray), 1);
    DEPickInfo place{};
    place.type = DEPickPointOnSurface;
    ray.count = 1;
    ray.entries = &place;
    sDEObject* solid =
        buildNamed(reference_polynet_on_plane_by_face_center_and_point3, L"cube", {ground, center, clicked}, ray);
    DEDestroyObject(clicked.relation);
    DEDestroyObject(clicked.point);
    EXPECT_TRUE(hasCorner(solid, {4, 2, 0}));
    {
        Drag drag(*this, {DEGetControllingRelation(solid), solid}, {{9, 2, 20}, {4, 2, 0}});
        EXPECT_EQ(drag.to({{9, 2, 20}, {1, 4, 0}}), 1);
        EXPECT_TRUE(hasCorner(solid, {1, 4, 0}));
        EXPECT_TRUE(hasCorner(solid, {1, 0, 0}));
        // Above the horizon, the polyhedron waits.
        drag.to({{4, 2, 20}, {4, 3, 21}});
        EXPECT_TRUE(hasCorner(solid, {1, 4, 0}));
    }
    DEAssignIDToMembers(document);
    const int id = DEGetID(solid);
    reopen();
    computeAll();
    EXPECT_TRUE(hasCorner(DEGetMemberByID(document, id), {1, 4, 0}));
}

// The face on which the polyhedron stands belongs to its net too: a corner of it reshapes both.
TEST_F(ReferencePolyhedraTest, CornersOfANetReshapeThePolyhedron)
{
    sDEObject* solid = makeStanding(L"cube");
    sDEObject* net = build(polynet_free_folding_from_polynet3, {solid});
    const double size = area(solid);
    {
        Drag drag(*this, {DEGetControllingRelation(net), net}, {{9, 2, 20}, {4, 2, 0}});
        ASSERT_EQ(drag.started, 1);
        EXPECT_EQ(drag.to({{9, 2, 20}, {1, 8, 0}}), 1);
        EXPECT_TRUE(hasCorner(solid, {1, 8, 0}));
        EXPECT_NEAR(area(solid), 4 * size, 1e-7);
        EXPECT_NEAR(area(net), 4 * size, 1e-7);
    }
}

// Also of a part that was cut twice. A corner that was cut off is no longer there.
TEST_F(ReferencePolyhedraTest, CornersLeftByACutReshapeThePolyhedron)
{
    sDEObject* solid = makeStanding(L"cube");
    sDEObject* part = solid;
    const Place top{4, 2, 3 * std::sqrt(2)};
    for (const double height : {3.0, 2.0}) {
        sDEObject* level =
            build(plane_by_three_points3, {freePoint(0, 0, height), freePoint(1, 0, height), freePoint(0, 1, height)});
        part = build(polynet_intersection_with_half_space3, {part, level, center});
        const Free grip{DEGetControllingRelation(part), part};
        EXPECT_EQ(Drag(*this, grip, {{9, 2, 20}, top}).started, 0) << height;
        Drag drag(*this, grip, {{9, 2, -20}, {4, 2, 0}});
        ASSERT_EQ(drag.started, 1) << height;
        EXPECT_EQ(drag.to({{9, 2, -20}, {1, 8, 0}}), 1);
        EXPECT_TRUE(hasCorner(solid, {1, 8, 0}));
        EXPECT_NEAR(volume(part), 72 * height, 1e-7);
        EXPECT_EQ(drag.to({{9, 2, -20}, {4, 2, 0}}), 1);
    }
}

TEST_F(ReferencePolyhedraTest, OnlyCornersCanBeGrabbed)
{
    sDEObject* solid = makeStanding(L"cube");
    const Free polyhedron{DEGetControllingRelation(solid), solid};
    EXPECT_EQ(Drag(*this, polyhedron, above()).started, 0);
    // The corner doesn't turn when it would take the centre along.
    sDEObject* middle = build(point_middle_of_two_points3, {corner, freePoint(-2, 2, 0)});
    sDEObject* other =
        buildNamed(reference_polynet_on_plane_by_face_center_and_point3, L"cube", {ground, middle, corner});
    EXPECT_EQ(Drag(*this, {DEGetControllingRelation(other), other}, {{4, 2, 20}, {4, 2, 0}}).started, 0);
}

} // namespace
