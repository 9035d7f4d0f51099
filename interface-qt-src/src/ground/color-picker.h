// The colours of a palette object as a pop-up: a honeycomb or a grid of cells.
#pragma once

#include "ground/conversions.h"

#include <QMenu>
#include <QPolygon>

#include <vector>

namespace deqt {

// Where the cells lie.
struct DE_EXPORT PaletteGeometry {
    std::vector<QPolygon> cells;
    QSize size;
    int pick(QPoint point) const; // the cell there or just beside, or -1
};
DE_EXPORT PaletteGeometry rectangularPalette(int count, int columns, int itemSize);
DE_EXPORT PaletteGeometry hexagonalPalette(int count, int base, int itemSize);

class ColorBox;

class DE_EXPORT ColorPicker : public QMenu {
    Q_OBJECT
  public:
    ColorPicker(sDEObject* palette, sDEObject* selected, QWidget* parent = nullptr);

    // The colour object that is selected; while colorHovered is delivered, the one that it is about. May be null.
    sDEObject* selectedColor() const;
    void setSelectedColor(sDEObject* color);

    // Runs a picker with the owner's "default_palette", at a place of the screen or at the parent's corner. Null when
    // the user chose nothing.
    static sDEObject* pickColor(sDEObject* owner, sDEObject* current, QWidget* parent, const QPoint* at = nullptr);

  signals:
    void colorHovered(sDEObject* color); // when the pointer leaves the cells: the selected one again, if there is one
    void colorPicked(sDEObject* color);  // comes after aboutToHide

  private:
    ColorBox* box_;
};

} // namespace deqt
