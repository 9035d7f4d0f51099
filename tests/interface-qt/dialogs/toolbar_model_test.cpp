// The tool-bar editor without its window. A model is written as text: columns between blanks, a letter for a tool, "-"
// for a separator between tools and "|" for one between columns; after "/" stand the unused tools.

#include "toolbar-editor/toolbar-model.h"

#include <gtest/gtest.h>

#include <random>

using namespace deqt;

namespace {

constexpr QSize cell(50, 38);
constexpr int unused = ToolPlace::unused, new_separator = ToolPlace::newSeparator;

// Tools are told apart by address alone: 'c' stands for letters + 99, and textOf gets the letter
// back by subtracting the start of the array. With 128 places, a letter has to be plain ASCII.
char letters[128]; // the model only compares its tools

// A null pointer is how a column stores a separator between tools, so '-' must not get an address
// of its own.
sDEObject* toolFor(char letter)
{
    return letter == '-' ? nullptr : reinterpret_cast<sDEObject*>(letters + letter);
}

// Blanks split the text, so "abc | d-e f" gives columns 0 to 3, with the separator as column 1. An
// empty text gives no column at all.
std::vector<ToolColumn> columnsOf(const std::string& text)
{
    std::vector<ToolColumn> columns;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        columns.push_back({.isSeparator = word == "|"});
        if (word != "|") std::ranges::transform(word, std::back_inserter(columns.back().tools), toolFor);
    }
    return columns;
}

std::string textOf(const std::vector<ToolColumn>& columns)
{
    std::string text;
    for (const ToolColumn& column : columns) {
        // The text and not an index decides about the blank, so an empty first column leaves no
        // blank at the start.
        text += text.empty() ? "" : " ";
        if (column.isSeparator) text += '|';
        for (sDEObject* tool : column.tools)
            text += tool ? static_cast<char>(reinterpret_cast<char*>(tool) - letters) : '-';
    }
    return text;
}

std::string textOf(const ToolbarModel& model)
{
    return textOf(model.shown) + "/" + textOf({model.unused});
}

// The second list holds the tools there are. Those missing from the shown text become the unused
// ones: "abc | d-e f" leaves x and y, written "-xy" with the source of separators in front.
ToolbarModel modelOf(const std::string& shown)
{
    return makeModel(columnsOf(shown), columnsOf("abc | d-e f x-y"));
}

// The points beside a tile lie outside it, in the gap between columns, while those at the top and
// bottom lie inside. QRect::right() is the last pixel within, so + 2 is the second one beyond.
QPoint nearEdge(const QRect& rect, Edge edge)
{
    const QPoint middle = rect.center();
    return edge == LeftEdge    ? QPoint(rect.left() - 1, middle.y())
           : edge == RightEdge ? QPoint(rect.right() + 2, middle.y())
           : edge == TopEdge   ? QPoint(middle.x(), rect.top() + 1)
                               : QPoint(middle.x(), rect.bottom());
}

} // namespace

TEST(ToolbarModel, DropsFollowTheirRules)
{
    const struct {
        const char* what;
        // A place with one number is a whole column, one with two a tool in it. In the bar used
        // here {2, 1} is the separator between d and e, and {unused, 1} is x.
        ToolPlace dragged;
        // Places count the bar as it stands before the drag. When a leaves {0, 0} for the top edge
        // of {0, 2}, it lands before c, and "abc" becomes "bac".
        ToolTarget at;
        const char* result; // null: no marker is shown
    } cases[] = {
        {"an unused tool to the top of a column", {unused, 1}, {{2}, BottomEdge}, "abc | xd-e f/-y"},
        {"an unused tool as a new column", {unused, 2}, {{0}, LeftEdge}, "y abc | d-e f/-x"},
        {"a tool down in its column", {0, 0}, {{0, 2}, TopEdge}, "bac | d-e f/-xy"},
        {"a tool up in its column", {0, 2}, {{0, 0}, TopEdge}, "cab | d-e f/-xy"},
        {"a tool to where it is", {0, 1}, {{0, 0}, BottomEdge}, nullptr},
        {"the first tool to the top", {0, 0}, {{0}, BottomEdge}, nullptr},
        {"the last tool of a column takes the column along", {3, 0}, {{0, 2}, BottomEdge}, "abcf | d-e/-xy"},
        {"an only tool beside its own column", {3, 0}, {{2}, RightEdge}, nullptr},
        {"a tool out of the bar", {0, 1}, {{unused}, BottomEdge}, "ac | d-e f/-bxy"},
        {"a column out of the bar", {2}, {{unused}, BottomEdge}, "abc | f/-dexy"},
        {"a column to the end", {0}, {{3}, RightEdge}, "| d-e f abc/-xy"},
        {"a column before its right neighbour", {2}, {{3}, LeftEdge}, nullptr},
        {"a column above a tool", {0}, {{2, 2}, TopEdge}, "| d-abce f/-xy"},
        {"a column below a tool", {0}, {{2, 0}, BottomEdge}, "| dabc-e f/-xy"},
        {"a column into itself", {0}, {{0, 1}, TopEdge}, nullptr},
        {"a column into a separator, where its tools would be lost", {3}, {{1}, BottomEdge}, nullptr},
        {"all unused tools as a column", {unused}, {{3}, RightEdge}, "abc | d-e f -xy/-"},
        {"a new separator between columns", {new_separator}, {{3}, LeftEdge}, "abc | d-e | f/-xy"},
        {"a new separator back", {new_separator}, {{unused}, BottomEdge}, nullptr},
        {"a separator out of the bar", {1}, {{unused}, BottomEdge}, "abc d-e f/-xy"},
        {"a separator among tools", {1}, {{0, 1}, TopEdge}, nullptr},
        {"a new separator between tools", {unused, 0}, {{0, 1}, TopEdge}, "a-bc | d-e f/-xy"},
        {"that one beside a column goes to its top", {unused, 0}, {{0}, LeftEdge}, "-abc | d-e f/-xy"},
        {"that one on a separator", {unused, 0}, {{1}, LeftEdge}, nullptr},
        {"anything on the source of separators", {0, 0}, {{new_separator}, BottomEdge}, nullptr},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        // Each row starts from a fresh bar, so no row depends on the moves of those above.
        ToolbarModel model = modelOf("abc | d-e f");
        const ToolbarLayout layout = place(model, cell);
        const auto target = dropTarget(model, layout, row.dragged, nearEdge(layout.rect(row.at.place), row.at.edge));
        EXPECT_EQ(target.has_value(), row.result != nullptr);
        // Rows without a marker end here. So does a row whose expectation has just failed, since
        // there is no target to follow or no text to compare.
        if (!target || !row.result) continue;
        move(model, row.dragged, *target);
        EXPECT_EQ(textOf(model), row.result);
    }
}

TEST(ToolbarModel, AnEmptiedBarTakesToolsAgain)
{
    ToolbarModel model = modelOf("a");
    // A point far from the bar counts as a drop among the unused tools.
    move(model, {0}, *dropTarget(model, place(model, cell), {0}, {900, 400}));
    EXPECT_EQ(textOf(model), "/-abcdefxy");
    // With no column left to aim at, a point where the bar would be must still give a target. The
    // unused tools now read "-abcdefxy", so index 2 is b.
    move(model, {unused, 2}, *dropTarget(model, place(model, cell), {unused, 2}, {20, 300}));
    EXPECT_EQ(textOf(model), "b/-acdefxy");
}

TEST(ToolbarModel, NoDragLosesOrDoublesATool)
{
    // The fixed seed lets a failing run be repeated.
    std::mt19937 random(7);
    ToolbarModel model = modelOf("abc | d-e f");
    int moves = 0;
    for (int step = 0; step < 5000; ++step) {
        const ToolbarLayout layout = place(model, cell);
        const auto anyTile = [&] { return layout.tiles[random() % layout.tiles.size()]; };
        const ToolPlace dragged = anyTile().place;
        // The offset runs from -10 to 59 across and from -6 to 43 down. For a tile of 50 by 38
        // that covers its inside and a strip beyond each of its sides.
        const QPoint point = anyTile().rect.topLeft() + QPoint(random() % 70, random() % 50) - QPoint(10, 6);
        const auto target = dropTarget(model, layout, dragged, point);
        if (!target) continue;
        ++moves;
        move(model, dragged, *target);
        std::string tools = textOf(model);
        // Separators may come and go during the moves, so only letters are compared. Once sorted,
        // a lost tool shows as a gap and a doubled one as a pair.
        std::erase_if(tools, [](char sign) { return !std::isalpha(sign); });
        std::ranges::sort(tools);
        ASSERT_EQ(tools, "abcdefxy") << textOf(model);
        for (const ToolColumn& column : model.shown) ASSERT_TRUE(!column.isSeparator || column.tools.empty());
    }
    // Without this the test would also pass if nearly every drop were refused.
    EXPECT_GT(moves, 1000);
}

TEST(ToolbarModel, TheFinishedBarHasNoNeedlessSeparatorAndTheArrow)
{
    // Separators go from the ends of a column and double ones become one. A column left empty by
    // this goes too, and the separators around it merge. The tool handed to finish is put at the
    // top of the first column if the bar lacks it: "| bc d" gives "abc d".
    const std::pair<const char*, const char*> cases[] = {
        {"-a--b-", "a-b"}, {"a--", "a"}, {"| a | | b |", "a | b |"}, {"a | - | b", "a | b"}, {"| bc d", "abc d"},
        {"", "a"},         {"|", "a"}};
    for (const auto& [edited, finished] : cases)
        EXPECT_EQ(textOf(finish(modelOf(edited), toolFor('a'))), finished) << edited;
}

TEST(ToolbarModel, LongColumnsWrap)
{
    // The first column has 13 tools, of which 11 fit below each other, so index 11 opens a second
    // strip.
    const ToolbarModel model = modelOf("ghijklmnopqrs | a b");
    const ToolbarLayout layout = place(model, cell);
    // Tiles stand 4 pixels apart: 38 + 4 makes the step of 42 down, and 13 + 50 + 4 the 67 at
    // which the next strip begins.
    EXPECT_EQ(layout.rect({0, 10}), QRect(13, 47 + 10 * 42, 50, 38));
    EXPECT_EQ(layout.rect({0, 11}), QRect(67, 47, 50, 38));
    EXPECT_EQ(layout.rect({1}), QRect(129, 5, 7, 38));
    // A little way left of the column still counts as its left edge: x = 8 hits, x = 6 no longer
    // does.
    EXPECT_EQ(hit(layout, {8, 20}), (ToolTarget{{0}, LeftEdge}));
    EXPECT_FALSE(hit(layout, {6, 20}));
}
