// Breaks the paragraphs of a document into lines. Qt's own layout neither sets objects on the baseline nor keeps stored
// lines. All lengths are in units, of which the text's font is 36 high, so that no zoom changes them.
#pragma once

#include "live-item.h"

#include <QAbstractTextDocumentLayout>
#include <QTextBlock>

#include <map>

namespace deqt {

// A part of a paragraph, by positions in the document.
std::vector<Run> runsOf(const QTextBlock& block, int from = 0, int to = INT_MAX);

class Lines : public QAbstractTextDocumentLayout {
  public:
    // Left and right of every text: room for slanted letters, the caret and a frame.
    static constexpr double side_margin = 7;

    std::map<int, LiveItem> items; // by their ItemId

    using QAbstractTextDocumentLayout::QAbstractTextDocumentLayout;

    void setWidth(double width); // 0: as wide as the text needs
    void setMarginUnit(double unitsPerPoint);
    // With paragraphs, which must be those of the document, lines break only where these say.
    void setStoredLines(const std::vector<Paragraph>* paragraphs);
    void invalidate();

    // Lays out what has changed. What follows is up to date only after that.
    void arrange();
    QSizeF documentSize() const override { return size_; }
    QTextBlock blockAt(double y) const; // the nearest
    static const std::vector<Piece>& pieces(const QTextBlock& block);
    static QString bullet(const QTextBlock& block);

  private:
    struct Row;
    static Row* rowOf(const QTextBlock& block);
    void stack(double width);
    Row* layOut(QTextBlock& block, double width);

    void documentChanged(int from, int removed, int added) override;
    void resizeInlineObject(QTextInlineObject object, int position, const QTextFormat& format) override;
    void positionInlineObject(QTextInlineObject, int, const QTextFormat&) override {}

    // The text document draws and picks by itself.
    void draw(QPainter*, const PaintContext&) override {}
    int hitTest(const QPointF&, Qt::HitTestAccuracy) const override { return -1; }
    int pageCount() const override { return 1; }
    QRectF frameBoundingRect(QTextFrame*) const override { return {}; }
    QRectF blockBoundingRect(const QTextBlock&) const override { return {}; }

    const std::vector<Paragraph>* stored_ = nullptr;
    double width_ = 0, marginUnit_ = units_per_point;
    bool isStale_ = true, isAligned_ = false, isWrapped_ = false;
    QSizeF size_;
    std::vector<double> bottoms_; // of the paragraphs
};

} // namespace deqt
