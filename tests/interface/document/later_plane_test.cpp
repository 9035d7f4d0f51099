// A plane that the user builds through the points of a circle, with all its previews, moves nothing on the circle.
// Nor does one that the points enter or leave by a redefinition.

#include "interface/document-fixture.h"

using namespace de;
using namespace names;

namespace {

using LaterPlane = DocumentTest;

TEST_F(LaterPlane, LeavesAPointOnItsCircle)
{
    const auto moveTo = [&](sDEObject* point, Vec place) {
        DEProcessMessage(point, set_affine_double_coordinates, &place.x);
        DEProcessTasks(0);
    };
    const Vec a{3, 0, 1}, b{0, 3, 2}, c{-3, 0, 1};
    sDEObject* corner = nullptr;
    for (const Vec& place : {a, b, c}) {
        corner = build(L"free_point_in_space3", {Vec{0, 0, 6}}, point3);
        moveTo(corner, place);
        ASSERT_TRUE(isAt(corner, place));
    }
    build(L"circle_by_three_points3", {a, b, c}, conic3);
    sDEObject* point = build(L"free_point_in_space3", {Vec{2.2, 2.1, 1.7}}, point3);
    ASSERT_EQ(DEGetClass(DEGetControllingRelation(point)), free_point_on_conic3);
    const Vec place = placeOf(point);
    const auto expectToStay = [&](bool isStored) {
        EXPECT_EQ(contents().find(L"<orientation>") != std::wstring::npos, isStored);
        moveTo(corner, c + Vec{0.001, 0, 0});
        moveTo(corner, c);
        EXPECT_TRUE(isAt(point, place, 1e-9));
    };

    build(L"plane_by_three_points3", {a, c, b}, plane3);
    expectToStay(true);
    undo();
    expectToStay(false);
    redo();
    expectToStay(true);
}

TEST_F(LaterPlane, ARedefinitionLeavesAPointOnItsCircle)
{
    for (const bool isLeaving : {false, true}) {
        SCOPED_TRACE(isLeaving);
        open(templatePath("default"));
        // The points go round clockwise. The last one is of the ground, or only happens to be there.
        Vec inSpace{3, 0, 0};
        const Vec onGround{3.6, 0, 0}, from = isLeaving ? onGround : inSpace, to = isLeaving ? inSpace : onGround;
        DEProcessMessage(build(L"free_point_in_space3", {Vec{0, 0, 6}}, point3), set_affine_double_coordinates,
                         &inSpace.x);
        send(mark_document_recovery_state);
        build(L"circle_by_three_points3", {Vec{-3, 0, 0}, Vec{0, 3, 0}, from}, conic3);
        sDEObject* point = build(L"free_point_in_space3", {isLeaving ? Vec{2, -3.15, 0} : Vec{1.8, -2.4, 0}}, point3);
        ASSERT_EQ(DEGetClass(DEGetControllingRelation(point)), free_point_on_conic3);
        const Vec place = placeOf(point);
        const auto expectToStay = [&](bool isStored) {
            EXPECT_EQ(contents().find(L"<orientation>") != std::wstring::npos, isStored);
            send(queue_document_tasks);
            EXPECT_TRUE(isAt(point, place, 1)); // the circle changes a little
        };

        build(L"redefinition_tool", {from, to});
        expectToStay(true);
        undo();
        expectToStay(false);
        redo();
        expectToStay(true);
    }
}

} // namespace
