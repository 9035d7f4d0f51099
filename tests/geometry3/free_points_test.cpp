// Points that the user places and drags: in space, and bound to an object on which they stay.

#include "free_point_fixture.h"

using namespace names;

namespace {

class FreePointsTest : public FreePointTest {};

TEST_F(FreePointsTest, ClicksPlaceAPointInSpace)
{
    const Free point = makeFree(free_point_in_space3);
    const auto placing = [&](DEFpisCreationInfo info) {
        EXPECT_EQ(DEProcessMessage(point.relation, set_fpis_creation_info, &info), 1);
    };
    EXPECT_EQ(click(point, {{0, 0, 10}, {1, 2, 0}}), 1);
    EXPECT_AT(at(point), 1, 2, 0);
    placing({0, 0, 3, 0, 0});
    EXPECT_EQ(click(point, {{0, 0, 10}, {1, 2, 3}}), 1);
    EXPECT_AT(at(point), 1, 2, 3);
    placing({1, 2, 0, 1, 0});
    EXPECT_EQ(click(point, {{1, -10, 4}, {1, 0, 4}}), 1);
    EXPECT_AT(at(point), 1, 2, 4);

    placing({0, 0, 0, 0, 1});
    EXPECT_EQ(click(point, {{1.26, 0.25, 10}, {1.26, 0.25, 0}}), 1);
    EXPECT_AT(at(point), 1.5, 0.5, 0);
    EXPECT_EQ(click(point, {{-0.25, -0.26, 10}, {-0.25, -0.26, 0}}), 1);
    EXPECT_AT(at(point), 0, -0.5, 0);

    // Refused: past the horizon, along the ground, too far from the origin. The point stays.
    placing({});
    EXPECT_EQ(click(point, {{40, 0, 10}, {40, 0, 0}}), 1);
    EXPECT_EQ(click(point, {{0, 0, 10}, {0, 1, 11}}), 0);
    EXPECT_EQ(click(point, {{0, 0, 10}, {0, 1, 10}}), 0);
    EXPECT_EQ(click(point, {{40.0001, 0, 10}, {40.0001, 0, 0}}), 0);
    EXPECT_AT(at(point), 40, 0, 0);
}

TEST_F(FreePointsTest, DragsMoveAPointInSpace)
{
    constexpr unsigned shift = DE_MODIFIER_SHIFT, alt = DE_MODIFIER_ALT;
    const Free point = makeFreeInSpace(1, 2, 3);
    sDEObject *middle = create(point3), *white = create(color);
    sDEObject* relation = create(point_middle_of_two_points3);
    set(relation, in_points, {point, freePoint(0, 0, 0)});
    set(relation, out_point, {middle});
    {
        Drag drag(*this, point, {{0, 0, 20}, {1, 2, 3}});
        EXPECT_EQ(drag.to({{0, 0, 20}, {5, 6, 3}}), 1);
        EXPECT_AT(at(point), 5, 6, 3);
        EXPECT_AT(at(middle), 2.5, 3, 1.5);
        ASSERT_EQ(drag.hints.size(), 3u);
        EXPECT_EQ(DEGetClass(drag.hints[0]), pointhint3);
        EXPECT_GT(Drawing(drag.hints[0]).markers(), 0);

        // What was found out about the constructions outlives the hints.
        const long long changes = DEGetChangeCount();
        drag.to({{0, 0, 20}, {5, 6, 3}});
        for (sDEObject* hint : drag.hints) {
            set(hint, curve_color1, {white});
            DEProcessTasks(0);
            DEDestroyObject(hint);
        }
        EXPECT_EQ(DEGetChangeCount(), changes);

        // Shift: up and down only; then on at the new height.
        EXPECT_EQ(drag.to({{5, -20, 4}, {5, 0, 4}}, shift), 1);
        EXPECT_AT(at(point), 5, 6, 4);
        EXPECT_EQ(drag.hints.size(), 2u);
        EXPECT_EQ(drag.to({{0, 0, 20}, {0.2, 0.3, 4}}), 1);
        EXPECT_AT(at(point), 0.2, 0.3, 4);

        // Alt: in steps from the next movement on, also along an axis that the pointer no longer follows. A height or
        // depth stays.
        const struct {
            Pointer pointer;
            double x, y, z;
        } steps[] = {{{{0, 0, 20}, {0.2, 0.3, 4}}, 0.2, 0.3, 4},
                     {{{0, 0, 20}, {0.2, 1.3, 4}}, 0, 1.5, 4},
                     {{{0, 0, 20}, {1.2, 0.3, 4}}, 1, 0.5, 4},
                     {{{0.2, -20, 5.3}, {0.2, 0.3, 5.3}}, 0, 0.3, 5.5},
                     {{{0.2, -20, 4}, {0.2, 0.3, 4}}, 0.2, 0.3, 4}};
        for (const auto& [pointer, x, y, z] : steps) {
            drag.to({{0, 0, 20}, {0.2, 0.3, 4}});
            EXPECT_EQ(drag.to(pointer, alt), 1);
            EXPECT_AT(at(point), x, y, z);
        }
        EXPECT_EQ(drag.to({{0.2, -20, 3.3}, {0.2, 0.3, 3.3}}, shift | alt), 1);
        EXPECT_AT(at(point), 0.2, 0.3, 3.5);
        EXPECT_EQ(drag.to({{0.2, -20, 4.2}, {0.2, 0.3, 4.2}}, shift), 1);
        EXPECT_EQ(drag.to({{0, 0, 20}, {1.2, 1.3, 4.2}}, alt), 1);
        EXPECT_AT(at(point), 1, 1.5, 4.2);
        EXPECT_EQ(drag.to({{0.2, -20, 4}, {0.2, 0.3, 4}}, shift), 1);
        EXPECT_EQ(drag.to({{0, 0, 20}, {1.2, 1.3, 4}}, alt), 1);
        EXPECT_AT(at(point), 1, 1.5, 4);

        // Seen from the side, the point follows in the plane that faces the viewer.
        EXPECT_EQ(drag.to({{3, -20, 6}, {3, 0, 6}}), 1);
        EXPECT_AT(at(point), 3, 1.5, 6);

        // Above the horizon, too far away: the point waits.
        for (const Pointer& pointer : {Pointer({0, 0, 20}, {0, 1, 21}), Pointer({0, 0, 20}, {60, 0, 4})}) {
            EXPECT_EQ(drag.to(pointer), 1);
            EXPECT_AT(at(point), 3, 1.5, 6);
        }
    }
    DEProcessManipulatorInput lost{};
    DEInputEvent event{};
    event.kind = DEDragMoveEvent;
    lost.event = &event;
    EXPECT_EQ(DEProcessMessage(point.relation, process_manipulator_input, &lost), -1);
}

TEST_F(FreePointsTest, PointsInSpaceAreTypedTranslatedAndStored)
{
    const Free point = makeFreeInSpace(1, 2, 3);
    DEQueryFreeTranslate constraint{};
    EXPECT_EQ(DEProcessMessage(point.relation, query_free_translate, &constraint), 1);
    EXPECT_EQ(constraint.kind, DEFreeMove);
    EXPECT_EQ(translate(point, 50, 0, -1), 1);
    EXPECT_AT(at(point), 51, 2, 2);

    DESetTextFacetRequest typed{0, L"y", 0, 0, 0, L"sqrt(16)/2+5"};
    EXPECT_EQ(DEProcessMessage(point, set_text_facet, &typed), 1);
    DEProcessTasks(0);
    EXPECT_AT(at(point), 51, 7, 2);

    DEAssignIDToMembers(document);
    const int id = DEGetID(point);
    reopen();
    computeAll();
    EXPECT_AT(at(DEGetMemberByID(document, id)), 51, 7, 2);
    expectKept(free_point_in_space3, {{position, L"(1,2,3,1)"}});
}

// Of a figure whose planes nearly coincide, the least movement changes what can be seen.
TEST_F(FreePointsTest, OpeningADocumentDoesNotMoveItsPointsAtAll)
{
    std::mt19937 random;
    std::uniform_real_distribution<> coordinate(-5, 5);
    for (int i = 0; i < 20; ++i) makeFreeInSpace(coordinate(random), coordinate(random), i);
    DEAssignIDToMembers(document);
    const std::wstring before = xml(document);
    for (int i = 0; i < 3; ++i) {
        reopen();
        computeAll();
        EXPECT_EQ(xml(document), before);
    }
}

TEST_F(FreePointsTest, AClickOnTheGroundMakesAPoint)
{
    const auto created = clickWithTool(free_point_in_space3, {}, {{0, 0, 10}, {1, 2, 0}}, 2);
    EXPECT_AT(at(created.at(1)), 1, 2, 0);
    clickWithTool(free_point_in_space3, {}, {{0, 0, 10}, {1, 2, 11}}, 0); // there is no ground above the horizon
}

} // namespace
