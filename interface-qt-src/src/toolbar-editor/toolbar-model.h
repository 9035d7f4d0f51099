// A tool bar as the picture in which it is edited: a row of columns, each a tool set with its tools below a header,
// and beyond a divider the two columns that new things are taken from. Plain values and functions, no widgets.
#pragma once

#include "zyvde.h"

#include <optional>
#include <QRect>
#include <vector>

namespace deqt {

struct ToolColumn {
    std::vector<sDEObject*> tools = {}; // null stands for a separator between tools
    bool isSeparator = false;           // between tool sets; it has no tools
    bool operator==(const ToolColumn&) const = default;
};

struct ToolbarModel {
    std::vector<ToolColumn> shown;
    ToolColumn unused{{nullptr}}; // begins with the one separator that new ones are taken from
};

// A column's header, or one of its cells.
struct ToolPlace {
    static constexpr int newSeparator = -2, unused = -3; // the two columns beyond the divider
    static constexpr int header = -1;
    int column;
    int cell = header;
    bool operator==(const ToolPlace&) const = default;
};

enum Edge { NoEdge = 0, LeftEdge = 1, RightEdge = 2, TopEdge = 4, BottomEdge = 8 };

struct ToolTarget {
    ToolPlace place;
    Edge edge;
    bool operator==(const ToolTarget&) const = default;
};

struct ToolbarLayout {
    struct Tile {
        ToolPlace place;
        QRect rect;
    };
    static constexpr int dividerWidth = 7;
    std::vector<Tile> tiles; // all headers, then all cells
    int divider = 0;
    QSize size;

    DE_EXPORT QRect rect(ToolPlace place) const; // null when it is missing
};

DE_EXPORT const ToolColumn& columnAt(const ToolbarModel& model, int column);

// The picture of a tool bar, with the tools of the full one that it doesn't use.
DE_EXPORT ToolbarModel makeModel(std::vector<ToolColumn> shown, const std::vector<ToolColumn>& full);

DE_EXPORT ToolbarLayout place(const ToolbarModel& model, QSize cell);

// The tile at a point, and its nearest edge at which something can be put.
DE_EXPORT std::optional<ToolTarget> hit(const ToolbarLayout& layout, QPoint point);

// Where a dragged column or cell would land. Nothing where that would make no sense or change nothing.
DE_EXPORT std::optional<ToolTarget> dropTarget(const ToolbarModel& model, const ToolbarLayout& layout,
                                               ToolPlace dragged, QPoint point);

DE_EXPORT void move(ToolbarModel& model, ToolPlace dragged, ToolTarget target);

// The columns as they become a tool bar: no separator that separates nothing, and never without the arrow tool.
DE_EXPORT std::vector<ToolColumn> finish(const ToolbarModel& model, sDEObject* arrowTool);

} // namespace deqt
