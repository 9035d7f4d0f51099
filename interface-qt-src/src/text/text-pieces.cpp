#include "text-pieces.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QPalette>

#include <algorithm>
#include <cmath>

namespace deqt {

namespace {

bool isRightToLeft(const QTextLayout& layout)
{
    const Qt::LayoutDirection direction = layout.textOption().textDirection();
    return direction == Qt::LayoutDirectionAuto ? layout.text().isRightToLeft() : direction == Qt::RightToLeft;
}

// Where a part of a line stands. Text against the direction of its paragraph is not where the caret says, and may have
// parts of its neighbours between its own.
std::vector<QRectF> boxesOf(const QTextLayout& layout, const QTextLine& line, int from, int to,
                            const QList<QGlyphRun>& runs)
{
    std::vector<QRectF> boxes;
    bool isTurned = false;
    const auto add = [&](double left, double right) {
        boxes.emplace_back(left, line.y(), right - left, line.height());
    };
    for (const QGlyphRun& glyphs : runs) {
        const QRectF place = glyphs.boundingRect(); // with the letters beside them that are in another font
        if (boxes.empty() || boxes.back().left() != place.left()) add(place.left(), place.right());
        isTurned |= glyphs.isRightToLeft() != isRightToLeft(layout);
    }
    if (isTurned) return boxes;
    boxes.clear();
    const auto [left, right] = std::minmax({line.cursorToX(from), line.cursorToX(to)});
    add(left, right);
    return boxes;
}

// Qt shrinks indices and exponents, but leaves their glyphs on the baseline.
double shiftOf(const QTextCharFormat& format, const QRawFont& font)
{
    const double height = font.ascent() + font.descent();
    switch (format.verticalAlignment()) {
    case QTextCharFormat::AlignSuperScript: return -height / 2;
    case QTextCharFormat::AlignSubScript: return height / 6;
    default: return 0;
    }
}

// An arrow, a bar or a hat over a letter.
bool isOverLetter(QChar mark)
{
    const bool isForAnyLetter = (mark >= u'\u0300' && mark < u'\u0370') || (mark >= u'\u20d0' && mark < u'\u2100');
    return isForAnyLetter && mark.combiningClass() == QChar::Combining_Above;
}

// Puts the marks of a letter right above it. Qt lays a mark from another font across a tall letter, and one that its
// font attaches to a point of the outline as far below the line as it belongs above it.
void stackMarks(QList<QGlyphRun>& letter)
{
    QRectF below;
    for (QGlyphRun& glyphs : letter) {
        const QRawFont font = glyphs.rawFont();
        const double gap = font.pixelSize() / 20;
        QList<QPointF> places = glyphs.positions();
        for (int i = 0; i < places.size(); ++i) {
            const QRectF ink = font.pathForGlyph(glyphs.glyphIndexes()[i]).boundingRect();
            if (!below.isNull()) places[i] = {below.center().x() - ink.center().x(), below.top() - gap - ink.bottom()};
            below = ink.translated(places[i]);
        }
        glyphs.setPositions(places);
    }
}

QList<QGlyphRun> glyphsOf(const QTextLayout& layout, const QTextLine& line, int from, QStringView text)
{
    const int to = from + static_cast<int>(text.size());
    QList<QGlyphRun> glyphs;
    for (int done = from; done < to;) {
        const auto mark = std::find_if(text.begin() + (done - from) + 1, text.end(), isOverLetter);
        const int place = from + static_cast<int>(mark - text.begin());
        const int letter = place < to ? std::max(layout.previousCursorPosition(place), done) : to;
        if (done < letter) glyphs += line.glyphRuns(done, letter - done);
        if (letter == to) break;
        done = std::min(layout.nextCursorPosition(letter), to);
        QList<QGlyphRun> marked = line.glyphRuns(letter, done - letter);
        stackMarks(marked);
        glyphs += marked;
    }
    return glyphs;
}

// Qt would draw them from the left edge of the paragraph, wherever the glyphs are.
void takeOverLines(Piece& piece)
{
    const auto lines = QGlyphRun::GlyphRunFlags(QGlyphRun::Underline) | QGlyphRun::Overline | QGlyphRun::StrikeOut;
    for (QGlyphRun& glyphs : piece.glyphs) {
        piece.lines |= glyphs.flags() & lines;
        glyphs.setFlags(glyphs.flags() & ~lines);
    }
}

} // namespace

double roomForMarks(const QString& text)
{
    return std::ranges::any_of(text, isOverLetter) ? 4 : 0;
}

std::vector<Piece> piecesOf(const QTextLayout& layout, const std::vector<Run>& runs)
{
    std::vector<Piece> pieces;
    int from = 0, lineNumber = 0;
    for (const Run& run : runs)
        for (const int end = from + static_cast<int>(run.text.size()); from < end && lineNumber < layout.lineCount();) {
            const QTextLine line = layout.lineAt(lineNumber);
            const int lineEnd = line.textStart() + line.textLength(), to = std::min(end, lineEnd);
            const QList<QGlyphRun> glyphs =
                glyphsOf(layout, line, from, QStringView(run.text).last(end - from).first(to - from));
            pieces.push_back(
                {from, to, run.format, boxesOf(layout, line, from, to, glyphs), line.y() + line.ascent(), glyphs, {}});
            takeOverLines(pieces.back());
            lineNumber += to == lineEnd;
            from = to;
        }
    return pieces;
}

const Piece* pieceAt(const std::vector<Piece>& pieces, QPointF point)
{
    const auto found = std::ranges::find_if(pieces, [&](const Piece& piece) {
        return std::ranges::any_of(piece.boxes, [&](const QRectF& box) { return box.contains(point); });
    });
    return found == pieces.end() ? nullptr : &*found;
}

int positionAt(const QTextLayout& layout, QPointF point, QTextLine::CursorPosition kind)
{
    if (!layout.lineCount()) return 0;
    int number = 0;
    while (number + 1 < layout.lineCount() && layout.lineAt(number + 1).y() <= point.y()) ++number;
    return layout.lineAt(number).xToCursor(std::clamp(point.x(), -1e7, 1e7), kind);
}

QRectF caretRect(const QTextLayout& layout, int position)
{
    const QTextLine line = layout.lineForTextPosition(position);
    return line.isValid() ? QRectF(line.cursorToX(position), line.y(), 0, line.height()) : QRectF();
}

QTextOption scalableText(QTextOption::WrapMode wrap)
{
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setWrapMode(wrap);
    option.setUseDesignMetrics(true);
    option.setTabStopDistance(80 * units_per_point);
    return option;
}

void Ink::draw(const Piece& piece, int highlight, bool keepsColor) const
{
    const bool isLink = piece.format.hasProperty(LinkTarget);
    QColor pen = isLink ? Qt::blue : Qt::black;
    if (piece.format.hasProperty(QTextFormat::ForegroundBrush)) pen = piece.format.foreground().color();
    if (color.isValid() && !keepsColor) pen = color;

    if (highlight & (OnGrey | OnLilac))
        for (const QRectF& box : piece.boxes)
            painter.fillRect(box, highlight & OnLilac ? QColor(247, 241, 255) : QColor(Qt::lightGray));
    if (painter.pen().color() != pen) painter.setPen(pen);
    for (const QGlyphRun& glyphs : piece.glyphs)
        painter.drawGlyphRun({0, shiftOf(piece.format, glyphs.rawFont())}, glyphs);
    if (piece.glyphs.empty() || !(piece.lines || isLink || highlight & Underlined)) return;

    const QRawFont font = piece.glyphs.front().rawFont();
    const double thickness = std::max(1., std::round(font.pixelSize() / 16 / pixel)) * pixel;
    const auto drawLine = [&](double y) {
        for (const QRectF& box : piece.boxes)
            painter.fillRect(QRectF(box.x(), piece.baseline + y, box.width(), thickness), pen);
    };
    if (piece.lines & QGlyphRun::Underline || isLink || highlight & Underlined) drawLine(thickness);
    if (piece.lines & QGlyphRun::StrikeOut) drawLine(shiftOf(piece.format, font) - font.ascent() / 3);
    if (piece.lines & QGlyphRun::Overline) drawLine(shiftOf(piece.format, font) - font.ascent());
}

// It is light enough for every colour of the text.
void Ink::drawSelection(const QTextLayout& layout, const std::vector<Piece>& pieces, int from, int to) const
{
    QColor tint = QGuiApplication::palette().color(QPalette::Active, QPalette::Highlight);
    tint.setAlpha(100);
    for (const Piece& piece : pieces) {
        const int start = std::max(from, piece.start), end = std::min(to, piece.end);
        if (start >= end) continue;
        const QTextLine line = layout.lineForTextPosition(start);
        for (const QRectF& box : boxesOf(layout, line, start, end, line.glyphRuns(start, end - start)))
            painter.fillRect(box, tint);
    }
}

void Ink::drawCaret(const QTextLayout& layout, int position) const
{
    QRectF caret = caretRect(layout, position);
    caret.setWidth(std::max(1., std::round(2 / pixel)) * pixel);
    painter.fillRect(caret, color.isValid() ? color : QColor(Qt::black));
}

} // namespace deqt
