#include "live-item.h"

#include "ground/conversions.h"
#include "look/style.h"

#include <QApplication>
#include <QPainter>
#include <QStyle>
#include <QStyleOption>

#include <algorithm>
#include <climits>

using namespace names;

namespace deqt {

using namespace Qt::StringLiterals;

std::optional<QString> resolveDEObject(sDEObject* owner, const Attributes& attributes)
{
    const std::optional<int> index = numberIn(attributes, u"index"_s);
    if (!index || !owner) return {};
    const std::wstring facet = attributes.value(u"facet"_s).toStdWString();
    QString markup;
    DEOutStreamToQString out(markup);
    DETextFacetRequest request{};
    request.item = *index;
    request.facet = facet.c_str();
    // Typed numbers were once written without it, and 0.137 is not 0.
    constexpr int usual_precision = 2;
    request.precision = numberIn(attributes, u"precision"_s).value_or(usual_precision);
    request.approx = numberIn(attributes, u"approx"_s).value_or(1) != 0;
    request.out = out;
    if (DEProcessMessage(owner, get_text_facet, &request) != 1) return {};
    // An object doesn't know its place in the text, and calls itself item 0.
    return *index ? markup.replace(u"index=0"_s, u"index=%1"_s.arg(*index)) : markup;
}

int highlightOf(sDEObject* owner, int element, int item, int facet)
{
    DEFacetHighlightRequest request{owner, item, facet, element, 0};
    return owner && DEProcessMessage(owner, get_facet_highlight, &request) == 1 ? request.flags : 0;
}

LiveItem::LiveItem(int id, const Item& item, sDEObject* owner)
    : id_(id), owner_(owner), item_(item), index_(numberIn(attributes(), u"index"_s).value_or(0))
{
    layout_.setCacheEnabled(true);
    layout_.setTextOption(scalableText(QTextOption::WrapAnywhere));
    refresh();
}

bool LiveItem::refresh()
{
    if (!isLive() || edit_) return false;
    const QString markup = resolveDEObject(owner_, attributes()).value_or(item_.content);
    return std::exchange(markup_, markup) != markup && rearrange();
}

bool LiveItem::setEdit(const std::optional<Edit>& edit)
{
    const bool isSame = edit && edit_ && edit->text == edit_->text;
    edit_ = edit;
    return !isSame && rearrange();
}

// ---------------------------------------------------------------------------------------------- layout

void LiveItem::arrange(const QTextCharFormat& format, const QFont& font)
{
    if (format_ == format && font_ == font) return;
    format_ = format;
    font_ = font;
    rearrange();
}

bool LiveItem::rearrange()
{
    if (!format_) return false;
    const std::pair before{size_, ascent_};
    QTextCharFormat format = *format_;
    format.clearProperty(ItemSource);
    format.clearProperty(ItemId);
    value_ = isLive() ? readValue(markup_, format) : Value{{}, {}, attributes().value(u"src"_s)};
    facets_.clear();
    for (const Value::Part& part : value_.parts)
        facets_.push_back(std::max(0, getStringIndex(part.attributes.value(u"facet"_s), true)));
    pieces_.clear();
    value_.button ? arrangeButton() : arrangeText();
    return before != std::pair{size_, ascent_};
}

// Only the application's own pictures have names: markup never leads to a file.
void LiveItem::arrangeButton()
{
    sDEObject* source = owner_ ? memberNamed(owner_, *value_.button) : nullptr;
    picture_ = de::isA(source, bitmap) ? convertDEBitmapToImage(source) : QImage();
    size_ = picture_.deviceIndependentSize() * units_per_point * pointSizeOf(*format_) / base_point_size;
    ascent_ = std::max(0., size_.height() - QFontMetricsF(format_->font().resolve(font_)).descent());
}

void LiveItem::arrangeText()
{
    if (edit_) showEdit();
    QString text;
    QList<QTextLayout::FormatRange> ranges;
    for (const Run& run : value_.runs) {
        ranges.append({static_cast<int>(text.size()), static_cast<int>(run.text.size()), run.format});
        text += run.text;
    }
    layout_.setFont(font_);
    layout_.setText(text);
    layout_.setFormats(ranges);
    layout_.beginLayout();
    size_ = {0, roomForMarks(text)};
    for (QTextLine line; (line = layout_.createLine()).isValid();) {
        line.setLineWidth(1e6);
        line.setPosition({0, size_.height()});
        size_.rheight() += line.height();
    }
    layout_.endLayout();
    pieces_ = piecesOf(layout_, value_.runs);
    for (const Piece& piece : pieces_)
        for (const QRectF& box : piece.boxes) size_.setWidth(std::max(size_.width(), box.right()));
    // Several lines stand around the middle of the line that holds them.
    ascent_ = layout_.lineAt(0).y() + layout_.lineAt(0).ascent();
    if (layout_.lineCount() > 1) ascent_ = (ascent_ + size_.height()) / 2;
}

// Puts the typed characters, just as they are, in the place of the part.
void LiveItem::showEdit()
{
    const auto isEdited = [&](const Run& run) { return run.format.intProperty(PartNumber) == edit_->part; };
    const auto first = std::ranges::find_if(value_.runs, isEdited);
    if (first == value_.runs.end()) return;
    first->text = edit_->text.isEmpty() ? u" "_s : edit_->text;
    first->format.clearProperty(QTextFormat::TextVerticalAlignment);
    first->format.clearProperty(QTextFormat::FontItalic);
    value_.runs.erase(std::remove_if(first + 1, value_.runs.end(), isEdited), value_.runs.end());
}

// ---------------------------------------------------------------------------------------------- drawing, picking

void LiveItem::draw(const Ink& ink, bool showsCaret) const
{
    if (value_.button) {
        const QRectF box({0, 0}, size_);
        if (isLive()) {
            const int highlight = highlightOf(owner_, id_, index_, -1);
            QStyleOption button;
            button.rect = QRectF({0, 0}, size_ / ink.pixel).toRect();
            button.state = QStyle::State_Enabled | QStyle::State_Raised;
            button.state.setFlag(QStyle::State_MouseOver, highlight & Underlined);
            button.state.setFlag(QStyle::State_On, highlight & OnGrey);
            ink.painter.save();
            ink.painter.scale(ink.pixel, ink.pixel);
            QApplication::style()->drawPrimitive(PE_TextButton, &button, &ink.painter);
            ink.painter.restore();
        }
        ink.painter.setRenderHint(QPainter::SmoothPixmapTransform);
        ink.painter.drawImage(box, picture_);
        return;
    }
    const int start = edit_ ? rangeOf(edit_->part).first : 0;
    if (edit_) ink.drawSelection(layout_, pieces_, start + edit_->selectionStart, start + edit_->selectionEnd);
    int part = 0, highlight = 0;
    for (const Piece& piece : pieces_) {
        if (const int next = piece.format.intProperty(PartNumber); std::exchange(part, next) != next)
            highlight = part ? highlightOf(owner_, id_, index_, facets_[part - 1]) : 0;
        ink.draw(piece, highlight);
    }
    if (edit_ && showsCaret && edit_->cursor >= 0) ink.drawCaret(layout_, start + edit_->cursor);
}

std::pair<int, int> LiveItem::rangeOf(int part) const
{
    int start = -1, end = 0, position = 0;
    for (const Run& run : value_.runs) {
        const bool belongs = run.format.intProperty(PartNumber) == part;
        if (belongs && start < 0) start = position;
        position += static_cast<int>(run.text.size());
        if (belongs) end = position;
    }
    return {std::max(start, 0), end};
}

QRectF LiveItem::caretRect() const
{
    return edit_ ? deqt::caretRect(layout_, rangeOf(edit_->part).first + edit_->cursor) : QRectF();
}

int LiveItem::partAt(QPointF point) const
{
    if (pieces_.empty()) return 0;
    const int position = positionAt(layout_, point, QTextLine::CursorOnCharacter);
    const int hit = std::ranges::upper_bound(pieces_.begin() + 1, pieces_.end(), position, {}, &Piece::start)[-1]
                        .format.intProperty(PartNumber);
    return hit ? hit : nearestPart(point, [this](int number) {
        return numberIn(part(number).attributes, u"index"_s) == index_;
    });
}

bool LiveItem::isEditable(int number) const
{
    return part(number).attributes.value(u"edit"_s) == u"1";
}

int LiveItem::editablePartAt(QPointF point) const
{
    return nearestPart(point, [this](int number) { return isEditable(number); });
}

template <class Test> int LiveItem::nearestPart(QPointF point, Test isMeant) const
{
    const int position = positionAt(layout_, point, QTextLine::CursorBetweenCharacters);
    int nearest = 0, least = INT_MAX;
    for (int number = 1; number <= std::ssize(value_.parts); ++number) {
        const auto [start, end] = rangeOf(number);
        const int distance = std::max({start - position, position - end, 0});
        if (isMeant(number) && distance < least) {
            nearest = number;
            least = distance;
        }
    }
    return nearest;
}

int LiveItem::positionIn(int number, QPointF point, bool strict) const
{
    const auto [start, end] = rangeOf(number);
    const int nearest = positionAt(layout_, point, QTextLine::CursorBetweenCharacters);
    if (strict && (nearest < start || nearest > end)) return -1;
    const int shown = std::clamp(nearest, start, end) - start;
    if (edit_) return std::min(shown, static_cast<int>(edit_->text.size()));
    // The source has a circumflex before each exponent.
    const QString &source = part(number).source, text = layout_.text();
    int position = 0;
    for (int passed = 0; passed < shown && position < source.size(); ++position)
        passed += source[position] != u'^' || text[start + passed] == u'^';
    return position;
}

} // namespace deqt
