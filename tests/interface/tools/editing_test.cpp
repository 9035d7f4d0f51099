// The tools that work on what is there: arrow, redefinition, text and calculator; and the history that tells of it.

#include "tool-fixture.h"

#include "tools/formula-text.h"

#include "zyvde-geometry3-names.h"

using namespace names;
using de::Vec;

namespace {

const Vec A{3, -2, 0}, B{3, 2.5, 0}, C{-2, 3, 0}, middle{3, 0.25, 0}, way{-1, 0.5, 0};

using Editing = ToolTest;

TEST_F(Editing, ClicksSelectAndADragMovesTheSelectionInOneStep)
{
    sDEObject *a = pointAt(A), *b = pointAt(B), *c = pointAt(C);
    useTool(L"arrow_tool");
    click(A);
    for (const Vec& place : {B, C, C}) click(place, DE_MODIFIER_SHIFT);
    EXPECT_EQ(selection(), (de::Objects{a, b}));

    const int steps = undoSteps();
    const size_t points = all(point3).size();
    drag(A, A + way);
    EXPECT_TRUE(isAt(a, A + way, 0.25));
    EXPECT_TRUE(isAt(b, B + way, 0.25));
    EXPECT_TRUE(isAt(c, C));
    EXPECT_EQ(undoSteps(), steps + 1);
    EXPECT_EQ(all(point3).size(), points) << "the hidden guide is gone";
    key(DEEscapeKey);
    EXPECT_TRUE(selection().empty());
}

TEST_F(Editing, ASegmentIsDraggedByItsEndsUnlessOneIsLocked)
{
    sDEObject *a = pointAt(A), *b = pointAt(B);
    build(L"segment_by_two_points3", {A, B});
    useTool(L"arrow_tool");
    drag(middle, middle + way);
    EXPECT_TRUE(isAt(a, A + way, 0.25));
    de::setState(b, DELocked);
    drag(middle + way, middle);
    EXPECT_TRUE(isAt(a, A + way, 0.25));
}

TEST_F(Editing, TheHistoryTellsInputsFirstAlsoAfterARedefinition)
{
    build(L"segment_by_two_points3", {A, B});
    build(L"length_of_object3", {middle});
    const auto own = [&] {
        const Lines lines = historyLines();
        return Lines(lines.begin() + 5, lines.end()); // after the ground, the origin and the unit vectors
    };
    EXPECT_EQ(own(),
              (Lines{"point P1, a point on the ground plane", "point P2, a point on the ground plane",
                     "segment s1, from the point P1 to the point P2", "number n1, the length of the segment s1"}));
    EXPECT_EQ(DEProcessMessage(history(), update_history_data, nullptr), 0) << "nothing has changed";

    build(L"line_by_two_points3", {C, {-2.5, -2, 0}});
    const int steps = undoSteps();
    build(L"redefinition_tool", {A, {-2.1, 2, 0}});
    EXPECT_EQ(undoSteps(), steps + 1);
    const Lines after = own();
    ASSERT_EQ(after.size(), 7u);
    EXPECT_EQ(after[4], "point P4, a point on the line l1");
    EXPECT_EQ(after[5], "segment s1, from the point P4 to the point P1");
}

TEST_F(Editing, TheCalculatorUsesAClickedMeasureAndFollowsIt)
{
    build(L"segment_by_two_points3", {A, B});
    sDEObject* measure = build(L"length_of_object3", {middle}, glabel);
    const int steps = undoSteps();
    useTool(L"expression_tool");
    typeFormula(L"2");
    move(spotOfLabel(measure));
    EXPECT_TRUE(isInWords(tip()));
    click(spotOfLabel(measure));
    key(DEReturnKey);
    EXPECT_EQ(undoSteps(), steps + 1);
    sDEObject* result = newest(glabel);
    EXPECT_NEAR(std::stod(shown(result)), 9, 0.3);
    useTool(L"arrow_tool");
    drag(A, {3, -3.5, 0});
    EXPECT_NEAR(std::stod(shown(result)), 12, 0.3);
}

TEST_F(Editing, AnEmptiedLabelTakesItsNumberWithIt)
{
    build(L"segment_by_two_points3", {A, B});
    sDEObject* label = build(L"length_of_object3", {middle}, glabel);
    useTool(L"text_tool");
    click(spotOfLabel(label));
    ASSERT_EQ(de::askObject(activeTool(), get_text_editor_target), label);
    TKTextParse(de::getTextHandle(label), L"");
    key(DEReturnKey);
    EXPECT_TRUE(all(real).empty());
    EXPECT_EQ(activeTool(), named(L"arrow_tool"));
}

TEST(FormulaText, LettersThatStandAloneAreInputs)
{
    const std::pair<std::wstring, std::wstring> cases[] = {
        {L"2*a+b_x", L"2*$0+$1.x"}, {L"ab", L"ab"}, {L"2e3+e", L"2e3+$4"}, {L"a2", L"a2"}, {L"sin(c)+f", L"sin($2)+f"}};
    for (const auto& [user, kernel] : cases) {
        EXPECT_EQ(de::kernelText(user, 5), kernel);
        EXPECT_EQ(de::userText(kernel), user);
    }
    std::wstring kernel = L"$2.x*$0", user = L"23";
    EXPECT_EQ(de::compactInputs(kernel, 3), (std::vector{0, 2}));
    EXPECT_EQ(kernel, L"$1.x*$0");
    EXPECT_EQ(de::insertInput(user, 1, 0, L""), 3);
    EXPECT_EQ(user, L"2*a*3");
}

} // namespace
