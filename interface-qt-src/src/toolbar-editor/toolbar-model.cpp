/*
 * Turns a tool bar into rectangles, finds what lies under the pointer and carries out a drop.
 * makeModel builds the model, place lays it out, dropTarget judges a point against that layout,
 * move changes the model, and finish gives the columns back. Columns are known by their index in
 * `shown`, or by a negative number beyond the divider, so a layout or a target holds only until
 * the next move. tidy restores the rules of the model after it has been built or changed.
 */
#include "toolbar-editor/toolbar-model.h"

#include <algorithm>
#include <climits>
#include <functional>
#include <utility>

namespace deqt {

namespace {

constexpr int left_margin = 13, top_margin = 5;
constexpr int column_gap = 12, cell_gap = 4;
constexpr int separator_width = 7, separator_height = 6;
constexpr int cells_before_wrapping = 11;
constexpr int least_width = 500;

bool contains(const ToolColumn& column, const sDEObject* tool)
{
    return std::ranges::count(column.tools, tool) > 0;
}

bool isEmpty(const ToolColumn& column)
{
    return !column.isSeparator && column.tools.empty();
}

// Relies on tidy, which leaves an empty column only when nothing else is shown.
bool hasNothing(const ToolbarModel& model)
{
    return model.shown.size() == 1 && isEmpty(model.shown[0]);
}

// Empty columns go, but one stays to drop tools on.
void tidy(ToolbarModel& model)
{
    std::erase_if(model.shown, isEmpty);
    if (model.shown.empty()) model.shown.emplace_back();
    // However many separators were taken from the unused column or dropped there, it has exactly
    // one again, at its top.
    std::erase(model.unused.tools, nullptr);
    model.unused.tools.insert(model.unused.tools.begin(), nullptr);
}

// Adds the tiles of a column whose header begins at x, and returns its right edge.
int placeColumn(ToolbarLayout& layout, const ToolbarModel& model, int index, int x, QSize cell)
{
    const ToolColumn& column = columnAt(model, index);
    const int width = column.isSeparator ? separator_width : cell.width();
    layout.tiles.push_back({{index}, {x, top_margin, width, cell.height()}});
    const int firstY = top_margin + cell.height() + cell_gap;
    int y = firstY;
    for (int i = 0; i < std::ssize(column.tools); ++i) {
        // The limit is compared with the top of the next cell. With cells 32 high it is 416: tops
        // begin at 41 and go on by 36, so the eleventh at 401 still fits, and the twelfth at 437
        // starts a new strip to the right. Separators are flatter and let more cells fit.
        if (y > cell.height() * (cells_before_wrapping + 2)) {
            x += width + cell_gap;
            y = firstY;
        }
        const int height = column.tools[i] ? cell.height() : separator_height;
        layout.tiles.push_back({{index, i}, {x, y, width, height}});
        y += height + cell_gap;
    }
    // This is the edge of the last strip, so that the next column clears a wrapped one.
    return x + width;
}

// The point may lie in a gap outside the rectangle, so distances count without their sign. On a
// tie the edge listed first wins. With no allowed edge the answer is NoEdge.
Edge nearestEdge(const QRect& rect, QPoint point, int allowed)
{
    const std::pair<Edge, int> distances[] = {{LeftEdge, point.x() - rect.x()},
                                              {RightEdge, rect.x() + rect.width() - point.x()},
                                              {TopEdge, point.y() - rect.y()},
                                              {BottomEdge, rect.y() + rect.height() - point.y()}};
    Edge nearest = NoEdge;
    int least = INT_MAX;
    for (const auto& [edge, distance] : distances)
        if (allowed & edge && std::abs(distance) < least) {
            nearest = edge;
            least = std::abs(distance);
        }
    return nearest;
}

// Is the target the place where the whole of the column stands already?
bool isAtColumn(ToolTarget target, int column)
{
    const int other = target.place.column;
    if (other == column) return true;
    // Negative numbers stand for the columns beyond the divider, which have no neighbours by
    // number.
    if (column < 0 || other < 0) return false;
    // For column 2 these are the right edge of column 1 and the left edge of column 3.
    return (other == column - 1 && target.edge == RightEdge) || (other == column + 1 && target.edge == LeftEdge);
}

bool acceptsOnCell(const ToolbarModel& model, ToolPlace dragged, ToolTarget target)
{
    const bool sameColumn = target.place.column == dragged.column;
    // A whole column dropped on a cell merges its tools into the other column, which a separator
    // column has none for.
    if (dragged.cell == ToolPlace::header) return !sameColumn && !columnAt(model, dragged.column).isSeparator;
    // Gap n lies above cell n. A dragged cell 2 already touches gaps 2 and 3, so neither would
    // move it.
    const int gap = target.place.cell + (target.edge == BottomEdge);
    return !sameColumn || (gap != dragged.cell && gap != dragged.cell + 1);
}

// May change the edge.
bool acceptsOnHeader(const ToolbarModel& model, ToolPlace dragged, ToolTarget& target)
{
    const ToolColumn &from = columnAt(model, dragged.column), &onto = columnAt(model, target.place.column);
    const bool ontoUnused = target.place.column == ToolPlace::unused;
    if (target.place.column == ToolPlace::newSeparator) return false;
    // The left edge of the unused column is a sign for move to throw the separator column away.
    if (ontoUnused)
        target.edge = from.isSeparator ? LeftEdge : BottomEdge;
    else if (hasNothing(model))
        target.edge = BottomEdge;
    if (ontoUnused && dragged.column == ToolPlace::newSeparator) return false;
    // The bottom edge means into the column, and separator columns neither go into others nor hold
    // anything.
    if (target.edge == BottomEdge && (from.isSeparator || onto.isSeparator)) return false;

    if (dragged.cell == ToolPlace::header) {
        // An empty column counts here too, as 0 equals 0. So the unused column can't be dragged by
        // its header once only its separator is left.
        const bool onlySeparators = std::ranges::count(from.tools, nullptr) == std::ssize(from.tools);
        return !isAtColumn(target, dragged.column) && (from.isSeparator || !onlySeparators);
    }
    if (!from.tools[dragged.cell]) {
        if (onto.isSeparator) return false;
        // A separator between tools can't make a column of its own, so beside a column becomes
        // into it.
        target.edge = BottomEdge;
    }
    // The first cell would land at the top of its own column, where it is.
    if (target.edge == BottomEdge && target.place.column == dragged.column && dragged.cell == 0) return false;
    // A tool that is alone in its column moves like the whole column, so the places beside it
    // change nothing.
    return from.tools.size() > 1 || !isAtColumn(target, dragged.column);
}

// Takes away separators at the start and those that follow another.
template <class Item, class IsSeparator> void dropNeedlessSeparators(std::vector<Item>& items, IsSeparator isSeparator)
{
    // Starting with true drops separators at the start. With | for a separator, | A | | B |
    // becomes A | B |, so one at the end stays.
    bool afterSeparator = true;
    std::vector<Item> kept;
    for (Item& item : items)
        if (const bool separator = isSeparator(item); !(std::exchange(afterSeparator, separator) && separator))
            kept.push_back(std::move(item));
    items = std::move(kept);
}

} // namespace

QRect ToolbarLayout::rect(ToolPlace place) const
{
    const auto found = std::ranges::find(tiles, place, &Tile::place);
    return found == tiles.end() ? QRect() : found->rect;
}

// An index from 0 must exist in `shown`, as it isn't checked. The reference holds only as long as
// the model's columns stay put.
const ToolColumn& columnAt(const ToolbarModel& model, int column)
{
    static const ToolColumn separator{.isSeparator = true};
    if (column == ToolPlace::newSeparator) return separator;
    return column == ToolPlace::unused ? model.unused : model.shown[column];
}

// Tools that occur several times in `full` are added once. Its separators are passed over, because
// the unused column has one from the start.
ToolbarModel makeModel(std::vector<ToolColumn> shown, const std::vector<ToolColumn>& full)
{
    ToolbarModel model{std::move(shown)};
    for (const ToolColumn& column : full)
        for (sDEObject* tool : column.tools)
            if (!contains(model.unused, tool) &&
                std::ranges::none_of(model.shown, [&](const ToolColumn& used) { return contains(used, tool); }))
                model.unused.tools.push_back(tool);
    tidy(model);
    return model;
}

ToolbarLayout place(const ToolbarModel& model, QSize cell)
{
    ToolbarLayout layout;
    int x = left_margin;
    for (int i = 0; i < std::ssize(model.shown); ++i) x = placeColumn(layout, model, i, x, cell) + column_gap;
    layout.divider = x;
    x = placeColumn(layout, model, ToolPlace::newSeparator, x + ToolbarLayout::dividerWidth + column_gap, cell);
    x = placeColumn(layout, model, ToolPlace::unused, x + column_gap, cell);

    int bottom = 0;
    for (const auto& tile : layout.tiles) bottom = std::max(bottom, tile.rect.y() + tile.rect.height());
    layout.size = {std::max(x + column_gap, least_width), bottom + 6};
    // Headers come first so that hit prefers them where the reach of a header and a cell overlap.
    // The order within each group stays.
    std::ranges::stable_partition(layout.tiles, [](const auto& tile) { return tile.place.cell == ToolPlace::header; });
    return layout;
}

std::optional<ToolTarget> hit(const ToolbarLayout& layout, QPoint point)
{
    for (const auto& [place, rect] : layout.tiles) {
        // The gaps belong to the tiles beside them, so that a drop between two finds one.
        const bool isHeader = place.cell == ToolPlace::header;
        const int reach = isHeader ? column_gap / 2 : cell_gap / 2;
        // QRect::contains counts the last pixel, and one more is added on the far sides, so
        // neighbours meet in the middle of a gap. On the pixel they share, the earlier tile wins.
        if (!rect.adjusted(-reach, -cell_gap / 2, reach + 1, cell_gap / 2 + 1).contains(point)) continue;
        const int edges = !isHeader          ? TopEdge | BottomEdge
                          : place.column < 0 ? BottomEdge
                                             : LeftEdge | RightEdge | BottomEdge;
        return ToolTarget{place, nearestEdge(rect, point, edges)};
    }
    return std::nullopt;
}

std::optional<ToolTarget> dropTarget(const ToolbarModel& model, const ToolbarLayout& layout, ToolPlace dragged,
                                     QPoint point)
{
    std::optional<ToolTarget> target = hit(layout, point);
    // Beyond the divider, any point that misses the tiles still means the unused column, so things
    // can be thrown away without aiming.
    if (!target && point.x() >= layout.rect({ToolPlace::newSeparator}).x())
        target = {{ToolPlace::unused}, BottomEdge};
    else if (!target && hasNothing(model) && point.x() <= layout.rect({0}).right() + 1)
        target = {{0}, BottomEdge};
    if (!target) return std::nullopt;
    const bool accepted = target->place.cell == ToolPlace::header ? acceptsOnHeader(model, dragged, *target)
                                                                  : acceptsOnCell(model, dragged, *target);
    return accepted ? target : std::nullopt;
}

// Expects a target that dropTarget has accepted for the same model. Indexes are not checked here.
void move(ToolbarModel& model, ToolPlace dragged, ToolTarget target)
{
    const auto column = [&](int index) -> ToolColumn& {
        return index == ToolPlace::unused ? model.unused : model.shown[index];
    };

    // What is taken leaves an empty column behind, so that the target's number still holds.
    ToolColumn taken{.isSeparator = true};
    if (dragged.cell != ToolPlace::header) {
        auto& tools = column(dragged.column).tools;
        taken = {{tools[dragged.cell]}};
        tools.erase(tools.begin() + dragged.cell);
        // Taking the cell out has moved the later ones up. In A B C D, dropping B below D turns
        // cell 3 into 2, and the insertion at 3 gives A C D B.
        if (target.place.column == dragged.column && target.place.cell > dragged.cell) --target.place.cell;
    } else if (dragged.column != ToolPlace::newSeparator)
        taken = std::exchange(column(dragged.column), {});

    // A header has cell -1, so its bottom edge inserts at 0, the top of the column. A separator
    // column aimed at the left edge of the unused one matches neither branch and is gone.
    if (target.edge == TopEdge || target.edge == BottomEdge) {
        auto& tools = column(target.place.column).tools;
        tools.insert(tools.begin() + (target.place.cell + (target.edge == BottomEdge)), taken.tools.begin(),
                     taken.tools.end());
    } else if (target.place.column != ToolPlace::unused)
        model.shown.insert(model.shown.begin() + target.place.column + (target.edge == RightEdge), std::move(taken));
    // This must come last, since removing the emptied column shifts the numbers of those behind
    // it.
    tidy(model);
}

// Works on a copy, so the model can be edited further.
std::vector<ToolColumn> finish(const ToolbarModel& model, sDEObject* arrowTool)
{
    std::vector<ToolColumn> columns = model.shown;
    for (ToolColumn& column : columns) {
        dropNeedlessSeparators(column.tools, std::logical_not());
        // At most one separator can be left at the end by now.
        if (!column.tools.empty() && !column.tools.back()) column.tools.pop_back();
    }
    // Columns that held nothing but separators are empty now. They must go first, so that the
    // separator columns on both sides of them meet and one is dropped.
    std::erase_if(columns, isEmpty);
    dropNeedlessSeparators(columns, std::mem_fn(&ToolColumn::isSeparator));
    if (arrowTool && contains(model.unused, arrowTool)) {
        if (columns.empty()) columns.emplace_back();
        // The first column can't be a separator column here, because those at the start have been
        // dropped.
        columns[0].tools.insert(columns[0].tools.begin(), arrowTool);
    }
    return columns;
}

} // namespace deqt
