// Laid-out text, cut into pieces of one format on one line. Pieces keep their glyphs, so that colours and marks can
// change from frame to frame without any layout.
#pragma once

#include "markup/text-paragraphs.h"

#include <QGlyphRun>
#include <QTextLayout>

class QPainter;

namespace deqt {

struct Piece {
    int start, end;
    QTextCharFormat format;
    std::vector<QRectF> boxes; // as high as the line; several where the direction of writing changes
    double baseline;
    QList<QGlyphRun> glyphs;
    QGlyphRun::GlyphRunFlags lines; // under, over or through them
};

// Above the first line, so that nothing cuts off what stands over a tall letter.
double roomForMarks(const QString& text);
std::vector<Piece> piecesOf(const QTextLayout& layout, const std::vector<Run>& runs);
const Piece* pieceAt(const std::vector<Piece>& pieces, QPointF point);
// The position that is nearest to the point, on the nearest line.
int positionAt(const QTextLayout& layout, QPointF point, QTextLine::CursorPosition kind);
QRectF caretRect(const QTextLayout& layout, int position);
// Options for a layout that is the same at every scale.
QTextOption scalableText(QTextOption::WrapMode wrap);

// How the owner of a text wants a part of it marked: bits of get_facet_highlight.
enum Highlight { Underlined = 1, OnGrey = 2, OnLilac = 4 };

// What a text is drawn with. The painter is scaled to the units of the layout.
struct Ink {
    QPainter& painter;
    QColor color; // replaces the colours of the text; invalid when they stay
    double pixel; // of the device

    void draw(const Piece& piece, int highlight, bool keepsColor = false) const;
    void drawSelection(const QTextLayout& layout, const std::vector<Piece>& pieces, int from, int to) const;
    void drawCaret(const QTextLayout& layout, int position) const;
};

} // namespace deqt
