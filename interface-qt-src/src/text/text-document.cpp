/*
 * Keeps a text in a QTextDocument whose layout is done by Lines, and converts between layout units
 * and device pixels through one factor, scale_. setText reads markup into paragraphs and replaces
 * the blocks that differ, while text and selectedText write the blocks back as markup. Sizes,
 * drawing and picking go through arranged() first, because the geometry they read exists once the
 * lines are laid out. Live items sit in lines_->items under an id that the character formats
 * carry, which is how pieces, picks and edits find them. beginEditing hands the text to a cursor
 * with undo and gives up the stored paragraphs.
 */
#include "text-document.h"

#include "editors/text-cursor.h"
#include "ground/conversions.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace deqt {

using namespace Qt::StringLiterals;

namespace {

// The point size of the description plays no part here: letters are laid out at base_point_size,
// and setFont turns the wanted size into scale_.
QFont layoutFont(const TextFont& description)
{
    QFont font = description.family.isEmpty() ? QFont() : QFont(description.family);
    font.setPixelSize(base_point_size * units_per_point);
    font.setBold(description.style & DEBoldStyle);
    font.setItalic(description.style & DEItalicStyle);
    font.setStrikeOut(description.style & DEStrikeOutStyle);
    font.setUnderline(description.style & DEUnderlineStyle);
    // Hinting would fit the letters to the pixels of the layout size, and their widths would no
    // longer hold once scaled.
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    return font;
}

// Rounds up but forgives an excess of a millionth left by floating point: 20.0000001 gives 20,
// 20.01 gives 21. The cap keeps an endless length within an int.
int wholePixels(double length)
{
    return static_cast<int>(std::min(std::ceil(length - 1e-6), 1e9));
}

// Top left of a live item in the coordinates of its block. The piece needs at least one box.
QPointF cornerOf(const Piece& piece, const LiveItem& item)
{
    return {piece.boxes[0].x(), piece.baseline - item.ascent()};
}

} // namespace

TextDocument::TextDocument(sDEObject* owner) : owner_(owner), lines_(new Lines(&document_))
{
    document_.setUndoRedoEnabled(false);
    document_.setDocumentLayout(lines_);
    document_.setDefaultFont(layoutFont(font_));
}

// ---------------------------------------------------------------------------------------------- content

void TextDocument::numberItems(std::vector<Paragraph>& paragraphs)
{
    for (Paragraph& paragraph : paragraphs)
        for (Run& run : paragraph.runs)
            if (run.format.hasProperty(ItemSource)) {
                // Ids start at 1 because intProperty gives 0 for a format without one. The next
                // number is free as long as items are cleared all together, as setText does: after
                // three items, insert goes on with 4.
                const int id = static_cast<int>(lines_->items.size()) + 1;
                lines_->items.try_emplace(id, id, run.format.property(ItemSource).value<Item>(), owner_);
                run.format.setProperty(ItemId, id);
            }
}

void TextDocument::setText(const QString& markup)
{
    cursor = {};
    document_.setUndoRedoEnabled(false);
    // The blocks of a text with live items carry ids whose items are about to go, so none may
    // stay. Without old paragraphs, common is 0 and the whole document is replaced. The test has
    // to precede the clearing of the items.
    if (!lines_->items.empty()) paragraphs_.clear();
    lines_->items.clear();
    std::vector<Paragraph> paragraphs = read(markup);
    numberItems(paragraphs);

    // At least one paragraph is replaced by at least one.
    const auto common = std::max<std::ptrdiff_t>(std::min(std::ssize(paragraphs), std::ssize(paragraphs_)) - 1, 0);
    const auto sameFrom = [](auto a, auto b, std::ptrdiff_t most) {
        return static_cast<int>(std::mismatch(a, a + most, b).first - a);
    };
    // From A B C D to A X C D, common is 3, before is 1 and behind is 2, so block 1 alone is
    // replaced.
    const int before = sameFrom(paragraphs.begin(), paragraphs_.begin(), common);
    // What the head has used up is taken off the limit, or a paragraph could count twice. From A A
    // to A A A, before is 1 and behind 0: the second block gives way to two paragraphs.
    const int behind = sameFrom(paragraphs.rbegin(), paragraphs_.rbegin(), common - before);
    paragraphs_ = std::move(paragraphs);

    const QTextBlock last = document_.findBlockByNumber(document_.blockCount() - 1 - behind);
    QTextCursor changed(document_.findBlockByNumber(before));
    changed.beginEditBlock();
    // A block's length includes its separator. Stopping one short of it keeps the block itself,
    // and with it the border to the unchanged blocks behind.
    changed.setPosition(last.position() + last.length() - 1, QTextCursor::KeepAnchor);
    changed.removeSelectedText();
    // One block is left over from the replaced ones. It takes the format of the first new
    // paragraph before the text goes in.
    changed.setBlockFormat(paragraphs_[before].format);
    changed.setBlockCharFormat({});
    insertParagraphs(changed, std::span(paragraphs_).subspan(before, paragraphs_.size() - before - behind));
    changed.endEditBlock();
    // Lines is handed a pointer to the member itself, so beginEditing withdraws it before it
    // clears the paragraphs.
    lines_->setStoredLines(markup.contains(u"<zvsl/>") ? &paragraphs_ : nullptr);
}

void TextDocument::refreshValues()
{
    bool resized = false;
    // The |= does not stop at the first true, so each item gets its new value, and the lines are
    // dropped once at the end.
    for (auto& [id, item] : lines_->items) resized |= item.refresh();
    if (resized) lines_->invalidate();
}

QString TextDocument::text()
{
    std::vector<Paragraph> paragraphs;
    // The line starts are written along with the runs, so the lines must be up to date. They count
    // from the start of their block.
    for (QTextBlock block = arranged().begin(); block.isValid(); block = block.next()) {
        paragraphs.push_back({block.blockFormat(), runsOf(block), {}});
        for (int line = 0; line < block.layout()->lineCount(); ++line)
            paragraphs.back().lineStarts.push_back(block.layout()->lineAt(line).textStart());
    }
    return write(paragraphs, document_.defaultFont());
}

QString TextDocument::selectedText()
{
    if (!cursor.hasSelection()) return {};
    const int from = cursor.selectionStart(), to = cursor.selectionEnd();
    const QTextBlock first = document_.findBlock(from);
    std::vector<Paragraph> paragraphs;
    // A selection that ends right at the start of a block includes that block with an empty range,
    // which keeps the paragraph break in the fragment.
    for (QTextBlock block = first; block.isValid() && block.position() <= to; block = block.next())
        paragraphs.push_back({block.blockFormat(), runsOf(block, from, to), {}});
    return writeFragment(paragraphs, document_.defaultFont(), from == first.position());
}

// ---------------------------------------------------------------------------------------------- sizes

void TextDocument::setFont(const TextFont& font)
{
    if (font.family != font_.family || font.style != font_.style) document_.setDefaultFont(layoutFont(font));
    font_ = font;
    // Units of the layout for one point of the wanted size, which must not be 0. At twice
    // base_point_size this is half of units_per_point, and scale_ doubles.
    const double unitsPerPoint = units_per_point * base_point_size / font.pointSize;
    lines_->setMarginUnit(unitsPerPoint);
    scale_ = font.pixelsPerPoint / unitsPerPoint;
}

// With a pixel to spare, a text fits the width that was measured for it whichever way that was rounded.
void TextDocument::setWidth(int width)
{
    width_ = std::max(width, 0);
    // Divides by the present scale_, so setFont has to come first. A limit of 100 pixels lets the
    // lines run to 101.
    lines_->setWidth(width_ ? (width_ + 1.) / scale_ : 0);
}

QTextDocument& TextDocument::arranged()
{
    lines_->arrange();
    return document_;
}

QSize TextDocument::size()
{
    arranged();
    const QSizeF exact = lines_->documentSize() * scale_;
    const int width = wholePixels(exact.width());
    // Hides the spare pixel of setWidth: with a limit of 100, a text 100.4 wide comes to 101 and
    // is reported as 100, while an unbreakable 130 stays 130. The long long keeps the sum from
    // overflowing.
    return {width_ && width == width_ + 1LL ? width_ : width, wholePixels(exact.height())};
}

// ---------------------------------------------------------------------------------------------- drawing

void TextDocument::draw(QPainter& painter, QPoint origin, const QRect& clip, const QColor& color, bool showsCaret)
{
    arranged();
    const double top = clip.isNull() ? 0 : (double(clip.y()) - origin.y()) / scale_;
    const double bottom = clip.isNull() ? INFINITY : top + clip.height() / scale_;
    const Ink ink{painter, color == Qt::black ? QColor() : color, 1 / scale_};
    painter.save();
    // Has to happen before the transform changes, since the clip is given in the same coordinates
    // as the origin.
    if (!clip.isNull()) painter.setClipRect(clip, painter.hasClipping() ? Qt::IntersectClip : Qt::ReplaceClip);
    const QTransform outer = painter.transform();
    for (QTextBlock block = lines_->blockAt(top); block.isValid() && block.layout()->position().y() < bottom;
         block = block.next()) {
        const double y = origin.y() + block.layout()->position().y() * scale_;
        // Built afresh from the outer transform for each block, so nothing adds up. Scaling
        // applies first, then the place of the block, then whatever the caller had set.
        painter.setTransform(QTransform(scale_, 0, 0, scale_, origin.x(), y) * outer);
        drawBlock(ink, block, showsCaret);
    }
    painter.restore();
}

void TextDocument::drawBlock(const Ink& ink, const QTextBlock& block, bool showsCaret)
{
    const QTextLayout& layout = *block.layout();
    // The selection is drawn first, to lie beneath the letters, and the caret last.
    if (cursor.hasSelection())
        ink.drawSelection(layout, Lines::pieces(block), cursor.selectionStart() - block.position(),
                          cursor.selectionEnd() - block.position());
    if (const QString bullet = Lines::bullet(block); !bullet.isEmpty()) {
        const QTextLine line = layout.lineAt(0);
        const double width = QFontMetricsF(document_.defaultFont()).horizontalAdvance(bullet + u' ');
        ink.painter.setFont(document_.defaultFont());
        ink.painter.setPen(ink.color.isValid() ? ink.color : QColor(Qt::black));
        ink.painter.drawText(QPointF(line.naturalTextRect().x() - width, line.y() + line.ascent()), bullet);
    }
    for (const Piece& piece : Lines::pieces(block)) {
        // Plain letters have id 0, for which item() gives null, and are drawn further down.
        if (const LiveItem* shown = item(piece.format.intProperty(ItemId))) {
            const QPointF corner = cornerOf(piece, *shown);
            ink.painter.translate(corner);
            shown->draw(ink, showsCaret);
            ink.painter.translate(-corner);
            continue;
        }
        const int code = piece.format.intProperty(ObjectCode);
        const int highlight = code ? highlightOf(owner_, code, -1, -1) : 0;
        ink.draw(piece, highlight, code && !highlight);
    }
    if (showsCaret && !cursor.isNull() && !cursor.hasSelection() && cursor.block() == block)
        ink.drawCaret(layout, cursor.positionInBlock());
}

// ---------------------------------------------------------------------------------------------- picking

QPointF TextDocument::inBlock(QPoint point, QTextBlock& block)
{
    arranged();
    // Half a pixel leads to the middle of the pixel: at a scale of 0.5, pixel 10 is at 21 units.
    const QPointF place = (point + QPointF(.5, .5)) / scale_;
    block = lines_->blockAt(place.y());
    return place - block.layout()->position();
}

std::optional<TextDocument::Pick> TextDocument::pick(QPoint point)
{
    QTextBlock block;
    const QPointF place = inBlock(point, block);
    const Piece* piece = pieceAt(Lines::pieces(block), place);
    if (!piece) return {};
    const LiveItem* shown = item(piece->format.intProperty(ItemId));
    // The item pointer leads into lines_->items and holds until setText clears them.
    return Pick{block.blockNumber(), deqt::positionAt(*block.layout(), place, QTextLine::CursorOnCharacter),
                piece->format, shown, shown ? shown->partAt(place - cornerOf(*piece, *shown)) : 0};
}

QString TextDocument::linkAt(int paragraph, int index) const
{
    const QTextBlock block = document_.findBlockByNumber(paragraph);
    if (!block.isValid()) return {};
    const std::vector<Run> runs = runsOf(block, block.position() + index, block.position() + index + 1);
    return runs.empty() ? QString() : runs[0].format.stringProperty(LinkTarget);
}

int TextDocument::positionAt(QPoint point, QTextLine::CursorPosition kind)
{
    QTextBlock block;
    const QPointF place = inBlock(point, block);
    return block.position() + deqt::positionAt(*block.layout(), place, kind);
}

QRect TextDocument::caretRect()
{
    arranged();
    QRectF caret;
    const auto edited =
        std::ranges::find_if(lines_->items, [](const auto& item) { return item.second.edit().has_value(); });
    // inItem gives the middle of pixel 0 as the item sees it. Taking that from the same point in
    // the document leaves the item's corner, by which its caret is moved.
    if (edited != lines_->items.end())
        caret = edited->second.caretRect().translated(QPointF(.5, .5) / scale_ - inItem(edited->first, {}));
    else if (!cursor.isNull())
        caret = deqt::caretRect(*cursor.block().layout(), cursor.positionInBlock())
                    .translated(cursor.block().layout()->position());
    else
        return {};
    return {(caret.topLeft() * scale_).toPoint(), QSize(1, wholePixels(caret.height() * scale_))};
}

LiveItem* TextDocument::item(int id)
{
    const auto found = lines_->items.find(id);
    return found == lines_->items.end() || !id ? nullptr : &found->second;
}

QPointF TextDocument::inItem(int id, QPoint point)
{
    for (QTextBlock block = arranged().begin(); block.isValid(); block = block.next())
        for (const Piece& piece : Lines::pieces(block))
            if (piece.format.intProperty(ItemId) == id && item(id))
                return (point + QPointF(.5, .5)) / scale_ - block.layout()->position() - cornerOf(piece, *item(id));
    // An item that is in no block gives the null point, which can't be told from a real one.
    return {};
}

// ---------------------------------------------------------------------------------------------- editing

void TextDocument::setEdit(int id, const std::optional<LiveItem::Edit>& edit)
{
    if (item(id) && item(id)->setEdit(edit)) lines_->invalidate();
}

void TextDocument::beginEditing()
{
    // The pointer to the paragraphs is withdrawn before they are emptied. An empty list also makes
    // the next setText replace everything.
    lines_->setStoredLines(nullptr);
    paragraphs_.clear();
    cursor = QTextCursor(&document_);
    // The size in which a letter is seen is the one in which it will be written.
    cursor.select(QTextCursor::Document);
    scaleFont(cursor, 0);
    cursor.clearSelection();
    // Undo starts after the font sizes were written, so that it can't take them back. The modified
    // mark is cleared for the same reason: isEdited() is to tell of the user's changes.
    document_.setUndoRedoEnabled(true);
    document_.setModified(false);
}

void TextDocument::insert(const QString& markup, const QTextCharFormat& format)
{
    std::vector<Paragraph> paragraphs = read(markup, format, true);
    numberItems(paragraphs);
    for (Paragraph& paragraph : paragraphs)
        for (Run& run : paragraph.runs) stepPointSize(run.format, 0);
    // Removal and insertion form one step for undo.
    cursor.beginEditBlock();
    cursor.removeSelectedText();
    // Tested after the removal, so a text that was selected as a whole counts as empty and takes
    // on the format of the first new paragraph.
    if (document_.isEmpty()) cursor.mergeBlockFormat(paragraphs.front().format);
    insertParagraphs(cursor, paragraphs);
    cursor.endEditBlock();
}

} // namespace deqt
