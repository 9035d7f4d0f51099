#include "line-editor.h"

#include "ground/conversions.h"
#include "ground/form.h"
#include "text/text-handle.h"
#include "zyvde-objects.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QStyle>
#include <QStyleOption>

using namespace names;

namespace deqt {

ZyvLineEdit::ZyvLineEdit(QWidget* parent) : QLineEdit(parent)
{
    shareKeysWithMenus(this);
    connect(this, &QLineEdit::textChanged, this, [this] {
        anchor_ = -1;
        if (area_) markDocumentChanged();
        changed();
    });
    connect(this, &QLineEdit::cursorPositionChanged, this, &ZyvLineEdit::changed);
    connect(this, &QLineEdit::selectionChanged, this, &ZyvLineEdit::changed);
}

void ZyvLineEdit::tkSetText(const QString& text, int cursor)
{
    setText(text);
    setCursorPosition(std::min(cursor, static_cast<int>(text.size())));
}

// A label is a name and then its values, so that a new value goes to the end wherever the caret is.
void ZyvLineEdit::tkInsertText(const QString& markup)
{
    if (!mText || !de::isA(mText->owner, glabel)) return;
    const QString stored = toQString(mText->markup());
    const bool hasValues = !labelTail(stored).isEmpty();
    if (!hasValues && !text().isEmpty() && !text().back().isSpace()) {
        end(false);
        insert(" ");
    }
    mText->setMarkup((stored + (hasValues ? ", " : "") + markup).toStdWString());
    tkSetText(text(), cursorPosition()); // what was typed before is undone after the value
    setModified(true);
    shown_.reset();
    markDocumentChanged();
    changed();
}

int ZyvLineEdit::tkRedoAll()
{
    if (!isRedoAvailable()) return 0;
    const bool isAll = !isUndoAvailable();
    while (isRedoAvailable()) redo();
    return isAll ? 2 : 1;
}

void ZyvLineEdit::changed()
{
    if (area_) area_->update();
    if (!isAttached()) return;
    showsCaret_ = true;
    if (hasFocus() && QApplication::cursorFlashTime() > 0) blinking_.start(QApplication::cursorFlashTime() / 2, this);
    update();
}

void ZyvLineEdit::mirror(TextDocument& document)
{
    QString typed = text().insert(cursorPosition(), composing_);
    int caret = cursorPosition() + static_cast<int>(composing_.size()), anchor = cursorPosition();
    if (hasSelectedText()) anchor = selectionStart() + selectionEnd() - cursorPosition();
    if (mInternalID > 0)
        return document.setEdit(mInternalID,
                                LiveItem::Edit{mPart, typed, caret, std::min(anchor, caret), std::max(anchor, caret)});

    QString markup;
    if (mInternalID == Formula) {
        markup = typedFormulaMarkup(typed);
        caret = shownPosition(typed, caret);
        anchor = shownPosition(typed, anchor);
    } else {
        const QString tail = mPart ? QString() : labelTail(toQString(mText->markup()));
        markup = labelMarkup(typed.replace(u' ', QChar::Nbsp) + tail);
    }
    if (std::exchange(shown_, markup) != markup) document.setText(markup);
    QTextDocument& shown = document.arranged();
    document.cursor = QTextCursor(&shown);
    document.cursor.setPosition(std::min(anchor, shown.characterCount() - 1));
    document.cursor.setPosition(std::min(caret, shown.characterCount() - 1), QTextCursor::KeepAnchor);
}

// ---------------------------------------------------------------------------------------------- keys

bool ZyvLineEdit::event(QEvent* event)
{
    if (area_ && event->type() == QEvent::KeyPress) {
        // These end the edit, which is the document's business: they go on to the drawing area.
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Escape || key == Qt::Key_Return || key == Qt::Key_Enter) {
            event->ignore();
            return false;
        }
        if (key == Qt::Key_Tab || key == Qt::Key_Backtab) return true;
    }
    if (event->type() == QEvent::FocusIn) changed();
    if (event->type() == QEvent::FocusOut) {
        blinking_.stop();
        // What is marked gives way to a value that is clicked in the figure, and so has to stay marked.
        const int start = selectionStart(), length = selectionLength();
        const bool isBackwards = cursorPosition() == start;
        QLineEdit::event(event);
        if (isAttached() && length) setSelection(isBackwards ? start + length : start, isBackwards ? -length : length);
        return true;
    }
    return (isAttached() && takeMouse(*event)) || QLineEdit::event(event);
}

void ZyvLineEdit::inputMethodEvent(QInputMethodEvent* event)
{
    composing_ = event->preeditString();
    QLineEdit::inputMethodEvent(event);
    changed();
}

QVariant ZyvLineEdit::inputMethodQuery(Qt::InputMethodQuery query) const
{
    const std::optional<QPointF> from = query == Qt::ImCursorRectangle && mText ? corner() : std::nullopt;
    if (!from) return QLineEdit::inputMethodQuery(query);
    const QRectF place = mText->update().caretRect();
    return QRectF((place.topLeft() + *from) / pixelRatio(), place.size() / pixelRatio());
}

// ---------------------------------------------------------------------------------------------- the mouse

bool ZyvLineEdit::eventFilter(QObject* watched, QEvent* event)
{
    return watched == area_ && mText && takeMouse(*event);
}

// Of the text, in the pixels of the field or of the drawing area.
std::optional<QPointF> ZyvLineEdit::corner() const
{
    if (isAttached()) return origin_;
    const std::optional<DEObjectLayoutInWindow> view = layoutOfView();
    if (!view) return {};
    if (!de::isA(mText->owner, glabel)) return QPointF(view->x, view->y);
    const std::optional<QPointF> bottomLeft = cornerOf(mText->owner, *view);
    return bottomLeft ? std::optional(*bottomLeft - QPointF(0, mText->update().size().height())) : std::nullopt;
}

// In the typed text. With `strict`, -1 for a point beside it.
int ZyvLineEdit::positionAt(QPoint point, bool strict) const
{
    TextDocument& document = mText->update();
    if (strict && !QRect({0, 0}, document.size()).contains(point)) return -1;
    const std::optional<TextDocument::Pick> pick = document.pick(point);
    const LiveItem *edited = document.item(mInternalID), *hit = pick ? pick->item : nullptr;
    if (strict && hit != edited) return -1;
    if (edited) return edited->positionIn(mPart, document.inItem(mInternalID, point), strict);
    const int shown = document.positionAt(point), length = static_cast<int>(text().size());
    if (mInternalID == Formula) return std::min(typedPosition(text(), shown), length);
    return strict && shown > length ? -1 : std::min(shown, length);
}

bool ZyvLineEdit::takeMouse(QEvent& event)
{
    const QEvent::Type type = event.type();
    if (type == QEvent::MouseButtonRelease) return std::exchange(anchor_, -1) >= 0;
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick && type != QEvent::MouseMove)
        return false;
    const auto& mouse = static_cast<QMouseEvent&>(event);
    const bool isSelecting = type == QEvent::MouseMove && anchor_ >= 0;
    if (type == QEvent::MouseMove ? mouse.buttons() && !isSelecting : mouse.button() != Qt::LeftButton) return false;
    const std::optional<QPointF> from = corner();
    const int position =
        from ? positionAt((mouse.position() * pixelRatio() - *from).toPoint(), !isSelecting && !isAttached()) : -1;
    if (position < 0) return false;

    if (area_) area_->setCursor(Qt::IBeamCursor);
    if (type == QEvent::MouseButtonPress) {
        setCursorPosition(position);
        anchor_ = position;
    } else if (type == QEvent::MouseButtonDblClick) {
        selectAll();
        anchor_ = 0;
    } else if (isSelecting && mouse.buttons() & Qt::LeftButton)
        setSelection(anchor_, position - anchor_);
    return true;
}

// ---------------------------------------------------------------------------------------------- an attached field

void ZyvLineEdit::paintEvent(QPaintEvent* event)
{
    if (!isAttached()) return QLineEdit::paintEvent(event);
    QPainter painter(this);
    QStyleOptionFrame frame;
    initStyleOption(&frame);
    style()->drawPrimitive(QStyle::PE_PanelLineEdit, &frame, &painter, this);
    const QRect room = style()->subElementRect(QStyle::SE_LineEditContents, &frame, this);
    painter.setClipRect(room);
    painter.setPen(palette().color(QPalette::Text));

    const OwnedDevice device(TKICreateQtDevice(&painter));
    int width = 0, height = 0;
    if (TKGetTextBoundingRect(mText, device.get(), &width, &height) != 1) return;
    constexpr int spare = 3;
    const int caret = mText->update().caretRect().x();
    scroll_ = std::max(std::min(scroll_, room.width() - spare - caret), spare - caret);
    scroll_ = std::min(std::max(scroll_, room.width() - width), 0);
    origin_ = {room.x() + scroll_, room.y() + (room.height() - height) / 2};
    // Without the focus the caret stands still, but stays: it shows where a clicked value will go.
    TKRenderText(mText, device.get(), origin_.x(), origin_.y(), 0, 0, 0, 0, showsCaret_ || !hasFocus());
}

void ZyvLineEdit::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != blinking_.timerId()) return QLineEdit::timerEvent(event);
    showsCaret_ = !showsCaret_;
    update();
}

} // namespace deqt
