#include "text-editor.h"

#include "ground/conversions.h"
#include "ground/form.h"
#include "text/text-handle.h"
#include "windows/rendering-area.h"
#include "zyvde-views.h"

#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QTimer>
#include <QToolBar>

using namespace names;

namespace deqt {

namespace {

constexpr int border = 2;
constexpr int side_width = 5; // of the text, by which its box is made wider

QTextCursor::MoveOperation moveFor(int key, bool far)
{
    switch (key) {
    case Qt::Key_Home: return far ? QTextCursor::Start : QTextCursor::StartOfLine;
    case Qt::Key_End: return far ? QTextCursor::End : QTextCursor::EndOfLine;
    case Qt::Key_Left: return far ? QTextCursor::WordLeft : QTextCursor::Left;
    case Qt::Key_Right: return far ? QTextCursor::WordRight : QTextCursor::Right;
    case Qt::Key_Up:
    case Qt::Key_PageUp: return QTextCursor::Up;
    case Qt::Key_Down:
    case Qt::Key_PageDown: return QTextCursor::Down;
    default: return QTextCursor::NoMove;
    }
}

// The action that a key stands for together with Control.
const char* commandFor(const QKeyEvent& key)
{
    if ((key.modifiers() & ~Qt::KeypadModifier) != Qt::ControlModifier) return nullptr; // with Shift it is the menu's
    switch (key.key()) {
    case Qt::Key_A: return "select_all";
    case Qt::Key_B: return "te_font_bold";
    case Qt::Key_C: return "edit_copy";
    case Qt::Key_I: return "te_font_italic";
    case Qt::Key_V: return "edit_paste";
    case Qt::Key_X: return "edit_cut";
    default: return nullptr;
    }
}

bool isRedo(const QKeyEvent& key)
{
    return key.matches(QKeySequence::Redo) || key.keyCombination() == (Qt::CTRL | Qt::Key_Y);
}

} // namespace

ZyvTextEdit::ZyvTextEdit(QWidget* parent) : QWidget(parent)
{
    setObjectName("text_edit");
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_InputMethodEnabled);
    setAttribute(Qt::WA_NoMousePropagation);
    setAutoFillBackground(true);
}

// ---------------------------------------------------------------------------------------------- the text

TextDocument& ZyvTextEdit::document() const
{
    return mText->update();
}

QTextCursor& ZyvTextEdit::caret() const
{
    document().arranged();
    return document().cursor;
}

QString ZyvTextEdit::tkGetText()
{
    return mText ? document().text() : QString();
}

// Its lines are stored with a text, so that it changes with the width of its box.
bool ZyvTextEdit::tkHasTextChanged() const
{
    return mText && (document().isEdited() || widthOfBox() != widthAtOpening_);
}

void ZyvTextEdit::tkKept()
{
    document().kept();
    widthAtOpening_ = widthOfBox();
}

int ZyvTextEdit::tkRedoAll()
{
    QTextDocument& text = document().arranged();
    if (!text.isRedoAvailable()) return 0;
    const bool isAll = !text.isUndoAvailable();
    while (text.isRedoAvailable()) text.redo(&document().cursor);
    return isAll ? 2 : 1;
}

double ZyvTextEdit::widthOfBox() const
{
    DEWidgetValues box{};
    DEProcessMessage(mObject, get_widget_values, &box);
    return box.width;
}

void ZyvTextEdit::tkInsertText(const QString& markup)
{
    edit([&](QTextCursor& cursor) { document().insert(markup, formatInForce(cursor)); });
    hasMoved_ = false; // the next value is clicked in the figure, which stays where it is
}

void ZyvTextEdit::edit(const std::function<void(QTextCursor&)>& change)
{
    if (!mText) return;
    change(caret());
    markDocumentChanged();
    moved();
}

void ZyvTextEdit::restyle(const std::function<void(QTextCharFormat&)>& change)
{
    edit([&](QTextCursor& cursor) { changeFormat(cursor, change); });
}

void ZyvTextEdit::type(const QString& text)
{
    edit([&](QTextCursor& cursor) { cursor.insertText(text, formatInForce(cursor)); });
}

// Undo takes back line by line: what stands in an edit block is not joined with the letters before it.
void ZyvTextEdit::beginLine()
{
    edit([&](QTextCursor& cursor) {
        cursor.beginEditBlock();
        cursor.insertText(QChar(QChar::LineSeparator), formatInForce(cursor));
        cursor.endEditBlock();
    });
}

void ZyvTextEdit::moved()
{
    updateActionsState();
    updateMicroFocus();
    hasMoved_ = true;
    if (area_) area_->update();
}

// ---------------------------------------------------------------------------------------------- keys

bool ZyvTextEdit::event(QEvent* event)
{
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::Leave) isUsingBars_ = false;
    if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Leave) updateLayout();
    if (mText && event->type() == QEvent::ShortcutOverride && claims(*static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }
    if (mText && event->type() == QEvent::KeyPress && takeKey(*static_cast<QKeyEvent*>(event))) return true;
    return QWidget::event(event);
}

// Is the key the editor's, although a menu may have it as a shortcut? The document's undo could take away the very text
// that is being edited, so it has to wait until the typing is undone, or what was typed since the last step elsewhere.
bool ZyvTextEdit::claims(const QKeyEvent& key) const
{
    if (key.matches(QKeySequence::Undo))
        return document().arranged().isUndoAvailable() &&
               (document().isEdited() ||
                DEProcessMessage(de::askObject(engineDocument(), get_active_tool), is_edit_buried, nullptr) <= 0);
    if (isRedo(key)) return document().arranged().isRedoAvailable();
    const Qt::KeyboardModifiers modifiers =
        key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier | Qt::GroupSwitchModifier);
    const bool moves = moveFor(key.key(), false) != QTextCursor::NoMove;
    const bool turnsPages = key.key() == Qt::Key_PageUp || key.key() == Qt::Key_PageDown;
    // Who has turned to another page and selects all means that page.
    if (modifiers == Qt::ControlModifier) return (moves && !turnsPages) || (commandFor(key) && isOnActivePage());
    return !modifiers &&
           (moves || key.key() < Qt::Key_Escape || (key.key() >= Qt::Key_Tab && key.key() <= Qt::Key_Delete));
}

bool ZyvTextEdit::takeKey(QKeyEvent& key)
{
    const int code = key.key();
    const bool control = key.modifiers() & Qt::ControlModifier;
    if (const char* command = commandFor(key))
        action(command)->trigger();
    else if (const QTextCursor::MoveOperation move = moveFor(code, control)) {
        const auto mode = key.modifiers() & Qt::ShiftModifier ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor;
        if (!caret().movePosition(move, mode) && (move == QTextCursor::Up || move == QTextCursor::Down))
            caret().movePosition(move == QTextCursor::Up ? QTextCursor::StartOfLine : QTextCursor::EndOfLine, mode);
        moved();
    } else if (key.matches(QKeySequence::Undo))
        edit([](QTextCursor& cursor) { cursor.document()->undo(&cursor); });
    else if (isRedo(key))
        edit([](QTextCursor& cursor) { cursor.document()->redo(&cursor); });
    else if (code == Qt::Key_Escape)
        return area_ && QApplication::sendEvent(area_, &key);
    else if ((code == Qt::Key_Tab || code == Qt::Key_Backtab) && !control)
        edit([&](QTextCursor& cursor) { indent(cursor, code == Qt::Key_Backtab); });
    else if (code == Qt::Key_Backspace || code == Qt::Key_Delete)
        edit([&](QTextCursor& cursor) {
            if (control && !cursor.hasSelection())
                cursor.movePosition(code == Qt::Key_Delete ? QTextCursor::NextWord : QTextCursor::PreviousWord,
                                    QTextCursor::KeepAnchor);
            code == Qt::Key_Delete ? cursor.deleteChar() : cursor.deletePreviousChar();
        });
    else if (code == Qt::Key_Return || code == Qt::Key_Enter)
        beginLine();
    else if (!key.text().isEmpty() && key.text()[0] >= u' ' && (!control || key.modifiers() & Qt::AltModifier))
        type(key.text());
    else
        return false;
    return true;
}

// What is being composed stands in the text, selected, until the next event replaces it.
void ZyvTextEdit::inputMethodEvent(QInputMethodEvent* event)
{
    const QString composed = event->preeditString();
    if (!isComposing_ && composed.isEmpty() && event->commitString().isEmpty()) return;
    edit([&](QTextCursor& cursor) {
        const QTextCharFormat format = formatInForce(cursor);
        std::exchange(isComposing_, !composed.isEmpty()) ? cursor.joinPreviousEditBlock() : cursor.beginEditBlock();
        cursor.removeSelectedText();
        cursor.insertText(event->commitString() + composed, format);
        cursor.endEditBlock();
        const int end = cursor.position();
        cursor.setPosition(end - static_cast<int>(composed.size()));
        cursor.setPosition(end, QTextCursor::KeepAnchor);
    });
}

QVariant ZyvTextEdit::inputMethodQuery(Qt::InputMethodQuery query) const
{
    if (query == Qt::ImCurrentSelection && mText) return caret().selectedText();
    if (query != Qt::ImCursorRectangle || !mText) return QWidget::inputMethodQuery(query);
    const QRectF place = document().caretRect();
    return QRectF(place.topLeft() / devicePixelRatioF() + textRect_.topLeft() - pos(),
                  place.size() / devicePixelRatioF());
}

// ---------------------------------------------------------------------------------------------- the mouse

bool ZyvTextEdit::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != area_) isUsingBars_ |= event->type() == QEvent::MouseButtonPress;
    if (watched != area_ || !mText) return false;
    switch (event->type()) {
    case QEvent::Paint:
    case QEvent::Resize:
        // The view learns its height while it is drawn.
        QMetaObject::invokeMethod(this, &ZyvTextEdit::synchronizeLayout, Qt::QueuedConnection);
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove: return takeMouse(*static_cast<QMouseEvent*>(event));
    default: return false;
    }
}

bool ZyvTextEdit::takeMouse(const QMouseEvent& mouse)
{
    const std::optional<DEObjectLayoutInWindow> view = layoutOfView();
    if (!view) return false;
    pointer_ = mouse.position();
    const QPoint point = (mouse.position() * area_->devicePixelRatioF() - QPointF(view->x, view->y)).toPoint();
    const auto moveTo = [&](QTextCursor::MoveMode mode) { caret().setPosition(document().positionAt(point), mode); };

    if (mouse.type() == QEvent::MouseButtonRelease) {
        const auto was = std::exchange(mouse_, Idle);
        if (was == AskingForMenu) runMenu(createPopupMenu(), mouse.globalPosition().toPoint());
        // The caret stays with who has only made the box wider.
        if (was == OnSide && point == side_) {
            moveTo(QTextCursor::MoveAnchor);
            moved();
        }
        return was != Idle && was != OnSide;
    }
    if (mouse_ == OnSide) return false;
    if (mouse.type() == QEvent::MouseMove && mouse_ != Idle) {
        if (mouse_ == Selecting) moveTo(QTextCursor::KeepAnchor);
        moved();
        return true;
    }
    if (!QRectF(0, 0, view->width, view->height).contains(point)) return false;
    const bool isOnSide = point.x() < side_width || point.x() >= view->width - side_width;
    if (mouse.type() == QEvent::MouseMove) {
        if (mouse.buttons() || isOnSide) return false;
        area_->setCursor(Qt::IBeamCursor);
        return true;
    }

    if (getMouseModifierFlags(mouse.modifiers(), mouse.buttons() | mouse.button()) & DE_MODIFIER_SECONDARY) {
        mouse_ = AskingForMenu;
        return true;
    }
    if (isComposing_) QGuiApplication::inputMethod()->commit();
    const bool isDouble = mouse.type() == QEvent::MouseButtonDblClick;
    if (isOnSide && !isDouble) {
        mouse_ = OnSide;
        side_ = point;
        return false;
    }
    // The third click of a row, which Qt doesn't tell from a first one.
    const bool isTriple =
        !isDouble && mouse.timestamp() - doubleClicked_ < quint64(QApplication::doubleClickInterval());
    doubleClicked_ = isDouble ? mouse.timestamp() : 0;
    if (isDouble)
        caret().setPosition(document().positionAt(point, QTextLine::CursorOnCharacter));
    else
        moveTo(mouse.modifiers() & Qt::ShiftModifier ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor);
    mouse_ = isDouble || isTriple ? PartSelected : Selecting;
    if (isDouble) caret().select(QTextCursor::WordUnderCursor);
    if (isTriple) selectLines(caret());
    moved();
    return true;
}

// ---------------------------------------------------------------------------------------------- the place

void ZyvTextEdit::synchronizeLayout()
{
    const std::optional<DEObjectLayoutInWindow> view = layoutOfView();
    if (!view || !area_) return;
    const double ratio = area_->devicePixelRatioF();
    const QRect area(area_->mapTo(parentWidget(), QPoint()), area_->size());
    const QRect text(area.topLeft() + QPoint(int(view->x / ratio), int(view->y / ratio)),
                     (QSizeF(view->width, view->height) / ratio).toSize());
    if (text != textRect_ || area != areaRect_) {
        textRect_ = text;
        areaRect_ = area;
        updateLayout();
    }
    // Whoever looks closer wants to see what is being written, unless he has gone on to another page.
    const bool isZoomed = std::exchange(zoom_, view->zoom) != view->zoom;
    if (std::exchange(hasMoved_, false) || (isZoomed && isOnActivePage())) showCaret(*view);
}

bool ZyvTextEdit::isOnActivePage() const
{
    return DEGetFirstMatchingObserver(mObject, DEOutputOf, page) == de::askObject(engineDocument(), get_active_page);
}

// Scrolls no further than it takes, but sideways to the edge of the text if there is room for both. Under a text, the
// tool bars cover the lowest lines of the window.
void ZyvTextEdit::showCaret(const DEObjectLayoutInWindow& view)
{
    auto* area = qobject_cast<DocumentRenderingArea*>(area_);
    if (!area) return;
    const double bars = y() > textRect_.top() ? height() * area->devicePixelRatioF() : 0;
    const QRectF caret = document().caretRect().translated(view.x, view.y);
    const double width = area->pixelSize().width(), bottom = caret.bottom() - (area->pixelSize().height() - bars);
    const QPoint shift(qRound(caret.left() < 0        ? std::max(view.x, caret.right() - width)
                              : caret.right() > width ? std::min(view.x + view.width - width, caret.left())
                                                      : 0),
                       qRound(caret.top() < 0 ? caret.top() : std::max(bottom, 0.)));
    if (shift.isNull()) return;
    area->scrollTo(area->offset() + shift);
    // A selection goes on growing while the pointer is held beyond the edge.
    constexpr int pause = 40;
    if (mouse_ == Selecting)
        QTimer::singleShot(pause, this, [this] {
            if (mouse_ == Selecting && mText)
                takeMouse({QEvent::MouseMove, pointer_, pointer_, Qt::NoButton, Qt::LeftButton, {}});
        });
}

// In the figure around the text. It may be wanted in the sentence.
bool ZyvTextEdit::coversNumber(const QRect& bars) const
{
    constexpr QSize least(50, 16); // of its letters
    const double ratio = area_->devicePixelRatioF();
    for (sDEObject* view : de::membersOf(engineDocument(), gview3)) {
        const std::optional<DEObjectLayoutInWindow> shown = layoutOf(view);
        if (!shown) continue;
        for (sDEObject* label : de::membersOf(engineDocument(), glabel)) {
            sDEObject* value = de::getLabelTarget(label);
            const bool isNumber = de::isA(value, real) || de::isA(value, expression);
            const std::optional<QPointF> corner = isNumber ? cornerOf(label, *shown) : std::nullopt;
            if (!corner) continue;
            const QPoint bottomLeft = areaRect_.topLeft() + (*corner / ratio).toPoint();
            if (bars.intersects({bottomLeft - QPoint(0, least.height()), least})) return true;
        }
    }
    return false;
}

// The tool bars stand above the text, or below it if they would cover a number there, and side by side where it is wide
// enough. They stay inside the drawing area, and where they are while somebody is clicking there.
void ZyvTextEdit::updateLayout()
{
    if (textRect_.isNull() || (isUsingBars_ && underMouse())) return;
    const QSize first = fontBar_->sizeHint(), second = styleBar_->sizeHint();
    const int height = std::max(first.height(), second.height());
    const bool isStacked = textRect_.width() < first.width() + second.width();
    const QMargins around(border, border, border, border);
    const QSize needed = isStacked ? QSize(std::max(first.width(), second.width()), 2 * height) : QSize(0, height);
    QRect bars = QRect({0, 0}, needed.expandedTo({textRect_.width(), 0})) + around;
    bars.moveBottomLeft({textRect_.left() - border, textRect_.top() - 1});
    const QRect below(QPoint(bars.left(), textRect_.bottom() + 1), bars.size());
    const bool isBetterBelow = below.bottom() <= areaRect_.bottom() && coversNumber(bars) && !coversNumber(below);
    if (bars.top() < areaRect_.top() || isBetterBelow)
        bars.moveTop(std::min(textRect_.bottom(), areaRect_.bottom() - bars.height()) + 1);
    bars.moveLeft(std::max(std::min(bars.left(), areaRect_.right() + 1 - bars.width()), areaRect_.left()));

    setGeometry(bars);
    const QPoint corner(border, border);
    fontBar_->setGeometry({corner, QSize(first.width(), height)});
    styleBar_->setGeometry(
        {corner + (isStacked ? QPoint(0, height) : QPoint(first.width(), 0)), QSize(second.width(), height)});
    // An empty mask would be no mask at all.
    const QRect shown = bars & areaRect_;
    setMask(shown.isEmpty() ? QRect(0, 0, 1, 1) : shown.translated(-pos()));
    update();
}

void ZyvTextEdit::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(QColor(189, 206, 213));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

} // namespace deqt
