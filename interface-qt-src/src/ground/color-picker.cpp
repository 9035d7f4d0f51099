/*
 * A pop-up that offers the colours of a palette object for choice. The palette's numbers first
 * become polygons, one for each colour, and the same index then leads to the colour object, its
 * QColor and its cell in painting and hit-testing alike. The box of cells tells a selected cell
 * from a hovered one, and the hovered one wins wherever the current colour is asked for. A release
 * on a cell selects it, closes the open pop-ups and only then reports the colour, so receivers run
 * when the menus have been asked to close.
 */
#include "ground/color-picker.h"

#include "zyvde-commands.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QPainter>
#include <QWidgetAction>

#include <algorithm>
#include <cmath>

namespace deqt {

// ---------------------------------------------------------------------------------------------- where the cells lie

int PaletteGeometry::pick(QPoint point) const
{
    // The tries to either side bridge the gaps between cells.
    for (int aside : {0, 2, -2})
        for (size_t i = 0; i < cells.size(); ++i)
            if (cells[i].containsPoint(point + QPoint(aside, 0), Qt::OddEvenFill)) return static_cast<int>(i);
    // The exact point is tried on all cells before the shifted ones, so a cell never loses its
    // edge to a neighbour two pixels away.
    return -1;
}

PaletteGeometry rectangularPalette(int count, int columns, int side)
{
    // One pixel stays free between squares, and a started row counts in full: 12 cells in 5
    // columns make (12 + 4) / 5 = 3 rows. With a side of 6 the step is 7, so cell 8 lies in column
    // 3 of row 1, at (22, 8). The number of columns must not be 0.
    const int step = side + 1, rows = (count + columns - 1) / columns;
    const QPolygon square({{0, 0}, {0, side}, {side, side}, {side, 0}});
    PaletteGeometry geometry{{}, {columns * step + 1, rows * step + 1}};
    for (int i = 0; i < count; ++i)
        geometry.cells.push_back(square.translated(i % columns * step + 1, i / columns * step + 1));
    return geometry;
}

// Rows grow to the middle one and shrink again. What is left over follows after an empty row, in full rows.
PaletteGeometry hexagonalPalette(int count, int base, int d)
{
    // For a base of 3 the widest row has 5 cells. Rows 0 to 4 hold 3, 4, 5, 4 and 3, row 5 is
    // empty, and from row 6 on they alternate between 4 and 5.
    const int widest = 2 * base - 1, r = static_cast<int>(d * std::sqrt(3.0) / 2), rowStep = 3 * d / 2 + 1;
    const QPolygon hexagon({{r, d / 2}, {0, d}, {-r, d / 2}, {-r, -d / 2}, {0, -d}, {r, -d / 2}});
    const auto cellsIn = [&](int row) {
        if (row < widest) return widest - std::abs(row - (base - 1));
        return row == widest ? 0 : widest - (row - widest) % 2;
    };
    PaletteGeometry geometry;
    int row = 0;
    for (; std::ssize(geometry.cells) < count; ++row) {
        // Each missing cell moves the row's start by half a cell. With 0, 1 and 2 missing, the
        // first centre lies at r, 2r + 1 and 3r + 1, which makes the rows interlock.
        const int missing = widest - cellsIn(row), shift = missing % 2 ? 0 : r;
        for (int i = 0; i < cellsIn(row) && std::ssize(geometry.cells) < count; ++i)
            geometry.cells.push_back(
                hexagon.translated(shift + (i + (missing + 1) / 2) * (2 * r + 1), d + row * rowStep));
    }
    // A palette too small to fill the honeycomb still gets the height of the whole one; rows
    // beyond it add to that.
    geometry.size = {widest * (2 * r + 1) + 1, (std::max(row, widest) - 1) * rowStep + 2 * d + 1};
    return geometry;
}

namespace {

PaletteGeometry geometryOf(const DEPaletteValue& palette)
{
    // The upper limit keeps odd palette data from producing giant cells; the lower one keeps a
    // zero from becoming a divisor.
    const auto isSane = [](int number) { return number > 0 && number <= 100; };
    if (palette.type == DEHexagonalPalette && isSane(palette.itemSize) && isSane(palette.hexaBase))
        return hexagonalPalette(palette.count, palette.hexaBase, palette.itemSize);
    if (palette.type == DERectangularPalette && isSane(palette.itemSize) && isSane(palette.rectWidth))
        return rectangularPalette(palette.count, palette.rectWidth, palette.itemSize);
    // The fallback is a nearly square grid: 216 colours give 14 + 1 = 15 columns. Adding 1 also
    // keeps the divisor above zero for an empty palette.
    return rectangularPalette(palette.count, static_cast<int>(std::sqrt(palette.count)) + 1, 6);
}

} // namespace

// ---------------------------------------------------------------------------------------------- the cells

class ColorBox : public QWidget {
  public:
    ColorBox(ColorPicker* picker, const DEPaletteValue& palette)
        : QWidget(picker),
          picker_(picker),
          objects_(palette.colors, palette.colors + palette.count),
          geometry_(geometryOf(palette))
    {
        setObjectName("ColorBox");
        // Colours are converted once, here; a colour object that changes later keeps its old look
        // in this box.
        for (sDEObject* color : objects_) colors_.push_back(colorOf(color));
        setMinimumSize(geometry_.size + QSize(2 * margin, 2 * margin));
        setMouseTracking(true);
    }

    sDEObject* current() const { return framed() < 0 ? nullptr : objects_[framed()]; }

    void select(sDEObject* color)
    {
        // A colour that the palette lacks, null included, leaves no cell selected; of duplicates
        // the first one gets the frame. Hovering ends too, or the old hovered cell would still
        // hide the new selection.
        const auto found = std::find(objects_.begin(), objects_.end(), color);
        selected_ = found == objects_.end() ? -1 : static_cast<int>(found - objects_.begin());
        hovered_ = -1;
        update();
    }

  protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.translate(origin());
        painter.setPen(Qt::black);
        for (size_t i = 0; i < colors_.size(); ++i) {
            painter.setBrush(colors_[i]);
            painter.drawPolygon(geometry_.cells[i]);
        }
        if (framed() < 0) return;
        // Black around white shows on every colour.
        painter.setBrush(Qt::NoBrush);
        for (const QPen& pen : {QPen(Qt::black, 3), QPen(Qt::white, 1)}) {
            painter.setPen(pen);
            painter.drawPolygon(geometry_.cells[framed()]);
        }
    }

    // A menu can open under a pressed button, whose release then arrives here. The clock started
    // now lets mouseReleaseEvent recognise it.
    void showEvent(QShowEvent*) override
    {
        hovered_ = -1;
        sinceOpening_.start();
    }

    void mouseMoveEvent(QMouseEvent* event) override { hover(cellAt(*event)); }
    void leaveEvent(QEvent*) override { hover(-1); }
    // A press inside the box proves that the next release belongs to a new click, however soon it
    // comes.
    void mousePressEvent(QMouseEvent*) override { sinceOpening_.invalidate(); }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        const bool endsOpeningClick = sinceOpening_.isValid() && sinceOpening_.elapsed() < 100;
        sinceOpening_.invalidate();
        const int cell = cellAt(*event);
        if (endsOpeningClick || cell < 0) return;
        sDEObject* color = objects_[cell];
        // The selection is set first, so that selectedColor() already agrees when closing the
        // menus and colorPicked call into other code. A pop-up that refuses to close ends the
        // loop, which would otherwise spin forever.
        select(color);
        // With the picker go the menus that it hangs in.
        while (QWidget* popup = QApplication::activePopupWidget())
            if (!popup->close()) break;
        emit picker_->colorPicked(color);
    }

  private:
    static constexpr int margin = 4;

    int framed() const { return hovered_ < 0 ? selected_ : hovered_; }
    QPoint origin() const { return {(width() - geometry_.size.width()) / 2, margin}; }
    int cellAt(const QMouseEvent& event) const { return geometry_.pick(event.position().toPoint() - origin()); }

    void hover(int cell)
    {
        // The new cell is stored before the signal goes out, so selectedColor() answers with the
        // hovered colour during delivery. Moves within one cell stay silent.
        if (std::exchange(hovered_, cell) == cell) return;
        update();
        if (current() && isVisible()) emit picker_->colorHovered(current());
    }

    ColorPicker* picker_;
    de::Objects objects_;
    std::vector<QColor> colors_;
    PaletteGeometry geometry_;
    int selected_ = -1, hovered_ = -1;
    QElapsedTimer sinceOpening_;
};

// ---------------------------------------------------------------------------------------------- the pop-up

ColorPicker::ColorPicker(sDEObject* palette, sDEObject* selected, QWidget* parent) : QMenu(parent)
{
    DEPaletteValue value{};
    // A failed message may have left the value half filled, so it is reset; the box is then simply
    // empty.
    if (!palette || DEProcessMessage(palette, names::get_palette_value, &value) != 0) value = {};
    box_ = new ColorBox(this, value);
    box_->select(selected);
    auto* cells = new QWidgetAction(this);
    cells->setDefaultWidget(box_);
    addAction(cells);
}

sDEObject* ColorPicker::selectedColor() const
{
    return box_->current();
}

void ColorPicker::setSelectedColor(sDEObject* color)
{
    box_->select(color);
}

sDEObject* ColorPicker::pickColor(sDEObject* owner, sDEObject* current, QWidget* parent, const QPoint* at)
{
    sDEObject* palette = memberNamed(owner, "default_palette");
    if (!palette) return nullptr;
    ColorPicker picker(palette, current, parent);
    sDEObject* chosen = nullptr;
    connect(&picker, &ColorPicker::colorPicked, [&](sDEObject* color) { chosen = color; });
    // exec() returns only after the release handler has finished, and with it the colorPicked
    // signal, so chosen is set by then. That also allows the picker and the captured variable to
    // live on the stack.
    picker.exec(at ? *at : parent ? parent->mapToGlobal(QPoint()) : QPoint());
    return chosen;
}

} // namespace deqt
