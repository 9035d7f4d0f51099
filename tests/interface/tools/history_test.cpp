// The history that tells of the figure in words.

#include "tool-fixture.h"

#include "zyvde-geometry3-names.h"

using namespace names;
using de::Vec;

namespace {

const Vec A{3, -2, 0}, B{3, 2.5, 0}, C{-2, 3, 0}, middle{3, 0.25, 0};

using History = ToolTest;

TEST_F(History, TheHistoryCallsNumbersAsTheirCaptionsDo)
{
    write(L"2", {100, 100});
    sDEObject* radius = newest(glabel);
    std::wstring shown;
    TKGetLabelText(de::getTextHandle(radius), DEOutStreamToString(shown));
    TKSetLabelText(de::getTextHandle(radius), (L"r = " + shown).c_str());
    write(L"3", {100, 300});
    sDEObject* side = newest(glabel);
    write(L"4", {300, 300});
    useTool(L"expression_tool");
    for (const Spot number : {Spot{100, 100}, {100, 300}, {300, 300}}) click(number);
    typeFormula(L"4*r+a+b");
    key(DEReturnKey);
    TKSetLabelText(de::getTextHandle(side), (L"short side = " + shown).c_str());
    const Lines lines = historyLines();
    ASSERT_GT(lines.size(), 4u);
    EXPECT_EQ(lines.end()[-4], "expression r");
    EXPECT_EQ(lines.end()[-3], "expression short side");
    EXPECT_EQ(lines.back(), "expression e4, calculated as 4*r+short side+e3");
}

TEST_F(History, TheHistoryNamesNothingAsAnotherObjectIsCalled)
{
    build(L"segment_by_two_points3", {A, B});
    build(L"length_of_object3", {middle});
    build(L"segment_by_two_points3", {C, {-2.5, -2, 0}});
    type(L"s");
    sDEObject* segment = de::getNameLabel(newest(subline3));
    sDEObject* number = build(L"length_of_object3", {Vec{-2.25, 0.5, 0}}, glabel);
    pointAt({0, -3, 0});
    type(L"P");
    sDEObject* point = de::getNameLabel(newest(point3));
    const std::wstring value = L"<zvobject index=0 facet=x></zvobject>";
    for (const std::wstring index : {L"1", L"\u2081", L"<zvsind>1</zvsind>", L"<span style=\"color:red\">1</span>"}) {
        TKTextParse(de::getTextHandle(point), (L"P" + index + value).c_str());
        TKTextParse(de::getTextHandle(segment), (L"s" + index + L":\u2005" + value).c_str());
        TKTextParse(de::getTextHandle(number), (L"n" + index + L"\u2004=\u2004" + value).c_str());
        DEHistoryValues values{};
        values.shortDescription = 1;
        DEProcessMessage(history(), set_history_values, &values);
        const Lines lines = historyLines();
        const std::string one = index == L"\u2081" ? "\u2081" : "1";
        EXPECT_EQ(Lines(lines.begin() + 5, lines.end()),
                  (Lines{"point P2", "point P3", "segment s2", "number n2", "point P4", "point P5", "segment s" + one,
                         "number n" + one, "point P" + one}));
    }
}

TEST_F(History, TheHistoryTellsTheCornersOfAPolygonAndOfAHull)
{
    const auto buildRound = [&](const wchar_t* tool, const std::vector<Vec>& corners) {
        useTool(tool);
        for (const Vec& corner : corners) click(corner);
        key(DEReturnKey);
        return historyLines().back();
    };
    EXPECT_EQ(buildRound(L"polygon_by_n_coplanar_points3", {A, B, C, {0, 0, 0}}),
              "polygon G1, with 4 vertices (P1, P2, P3, the origin)");
    std::vector<Vec> ring;
    for (int i = 0; i < 13; ++i) ring.push_back({3.5 * std::cos(0.48 * i), 3.5 * std::sin(0.48 * i), 0});
    EXPECT_EQ(buildRound(L"polygon_by_n_coplanar_points3", ring),
              "polygon G2, with 13 vertices (P4, P5, P6, P7, P8, P9, P10, P11, P12, P13, P14, P15, …)");
    EXPECT_EQ(buildRound(L"polynet_convex_by_n_points3", {C, A, B, {0, 0, 0}}),
              "flat polyhedron H1, the convex hull of 4 objects (P3, P1, P2, the origin)");
}

TEST_F(History, TheHistoryFiltersAndShortens)
{
    const auto tell = [&](int DEHistoryValues::*option) {
        DEHistoryValues values{};
        if (option) values.*option = 1;
        DEProcessMessage(history(), set_history_values, &values);
        return historyLines();
    };
    sDEObject* a = pointAt(A);
    build(L"segment_by_two_points3", {Spot{150, 100}, Spot{300, 120}}); // in the air
    const Lines whole = tell(nullptr);
    ASSERT_EQ(whole.size(), 9u);
    EXPECT_EQ(tell(&DEHistoryValues::shortDescription).back(), "segment s1");
    EXPECT_EQ(tell(&DEHistoryValues::syntheticFilter), (Lines{whole[0], whole[5], "segment s1"}));

    DEPageInfo page{};
    DEProcessMessage(activePage(), get_page_info, &page);
    de::setElement(a, graphic_layers, page.hiddenLayer);
    Lines visible = whole;
    visible.erase(visible.begin() + 5);
    EXPECT_EQ(tell(&DEHistoryValues::hiddenFilter), visible);
    EXPECT_EQ(tell(nullptr), whole);
    EXPECT_TRUE(historyMarkup().find(L"#A0A0A0") != std::wstring::npos);
}

TEST_F(History, TheHistoryListsParentsAndMarksWhatIsPointedAtOrSelected)
{
    sDEObject* segment = build(L"segment_by_two_points3", {A, B}, subline3);
    std::wstring parents;
    DEOutStreamToString collector(parents);
    DETextFacetRequest request{DEGetID(segment), L"parents", nullptr, 0, 0, 0, 0, 0, collector};
    EXPECT_EQ(DEProcessMessage(history(), get_text_facet, &request), 1);
    EXPECT_EQ(plain(parents), "point P1point P2");

    const auto marks = [&](DEHistoryMention mention) {
        DEFacetHighlightRequest asked{};
        asked.elementId = DEHistoryCode(DEGetID(segment), mention);
        DEProcessMessage(history(), get_facet_highlight, &asked);
        return static_cast<int>(asked.flags);
    };
    useTool(L"arrow_tool");
    move(middle);
    EXPECT_EQ(std::pair(marks(DEHistoryEntry), marks(DEHistoryParent)), std::pair(1, 4));
    click(middle);
    move(Spot{200, 100});
    EXPECT_EQ(std::pair(marks(DEHistoryEntry), marks(DEHistoryParent)), std::pair(2, 0));
}

TEST_F(History, TheHistoryTellsInputsFirstAlsoAfterARedefinition)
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

TEST_F(History, TheHistoryHasANounForAnObjectThatItDoesNotList)
{
    sDEObject* segment = build(L"segment_by_two_points3", {A, B}, subline3);
    build(L"length_of_object3", {middle});
    de::setState(segment, DENoDisplay);
    EXPECT_EQ(historyLines().back(), "number n1, the length of a segment (from the point P1 to the point P2)");

    useTool(L"box_by_two_points3");
    const Vec corner{1, -1, 2};
    click({3, -3, 0});
    lift(corner);
    click(corner, DE_MODIFIER_SHIFT);
    const double top = placeOf(newest(point3)).z;
    build(L"point_middle_of_two_points3", {Vec{3, -3, top}, {3, -1, top}});
    EXPECT_EQ(historyLines().back(),
              "point P5, the midpoint between a vertex of the box H1 and a vertex of the box H1");
    build(L"free_point_in_space3", {Vec{2, -3, top}});
    EXPECT_EQ(historyLines().back(), "point P6, a point on an edge of the box H1");
}

} // namespace
