/*
 * Draws the history's text and turns the pointer's moves and clicks on it into input events for
 * the document, as if the objects named had been picked in the figure. The history is found
 * through a reference in the document at each use, and setDocument() creates it if there is none.
 * Measuring, painting and picking share one margin and one scroll offset and have to agree on
 * them. A click with Alt on a parent opens a pop-up, a view of the same kind that replaces only
 * the text and its updating.
 */
#include "history-view.h"

#include "ground/resources.h"
#include "zyvde-windows.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

#include <algorithm>

using namespace names;

namespace deqt {

namespace {

// Goes into the measured size, the place of drawing and the conversion of the pointer's place; all
// three must use it alike.
constexpr int margin = 3; // around the text

// Of the reference by which a document knows its history.
int historyName()
{
    return DEGetStringIndex(L"history_data", 1);
}

// What an object was built from, as a list in which each entry can be picked.
class DocumentHistoryPopup : public DocumentHistoryView {
  public:
    DocumentHistoryPopup(DocumentHistoryView* parent, sDEObject* object, QPoint place)
        : DocumentHistoryView(parent), objectId_(DEGetID(object))
    {
        setObjectName("history_parents");
        setWindowFlags(Qt::Popup);
        setAttribute(Qt::WA_DeleteOnClose);
        setDocument(parent->document());
        // Comes after setDocument(), as it reads the history, and before move(), which needs the
        // final size.
        updateContents();
        const QRect room = parent->screen()->availableGeometry();
        // Moves the list left or up if it would leave the screen: with a right edge at 1919 and a
        // width of 200, a click at 1800 puts it at 1719.
        move(std::min(place.x(), room.right() - width()), std::min(place.y(), room.bottom() - height()));
        show();
    }

    // Through this the inherited measuring, painting and picking work on the list instead of the
    // whole history.
    sTKHandle* text() const final { return text_.get(); }

    void updateContents() final
    {
        constexpr int widest = 200;
        std::wstring markup;
        DEOutStreamToString collector(markup);
        DETextFacetRequest request{};
        // The object is given by its ID, so the pop-up holds no pointer to it while the document
        // changes.
        request.item = objectId_;
        request.facet = L"parents";
        request.out = collector;
        DEProcessMessage(history(), get_text_facet, &request);
        text_.reset(TKCreateText(history()));
        TKTextParse(text(), markup.c_str());
        // The margins are part of the 200, which leaves 194 for the lines. The new text must be in
        // place before it is measured.
        resize(textSize(widest));
        update();
    }

  private:
    void paintEvent(QPaintEvent* event) override
    {
        // The inherited painter has ended when this returns; a widget can have only one active
        // painter at a time.
        DocumentHistoryView::paintEvent(event);
        QPainter painter(this);
        painter.setPen(Qt::gray);
        // One less in width and height, because drawRect() puts its right and lower lines just
        // outside the rectangle it is given.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        // A press inside keeps the list open, for the release to pick an entry.
        if (!rect().contains(event->pos())) close();
    }
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        // Closed before the click is sent, since the document may open a menu. Deletion on close
        // is deferred, so the object can still be used in the next line.
        close();
        DocumentHistoryView::mouseReleaseEvent(event);
        event->accept();
    }

    const int objectId_;
    OwnedText text_;
};

} // namespace

DocumentHistoryView::DocumentHistoryView(QWidget* parent) : QWidget(parent)
{
    setObjectName("history_view");
    // paintEvent() fills every exposed pixel itself, so Qt need not draw a background first.
    setAttribute(Qt::WA_OpaquePaintEvent);
    // Moves arrive without a pressed button too, which pointing at names depends on.
    setMouseTracking(true);
}

// ---------------------------------------------------------------------------------------------- the history

void DocumentHistoryView::setDocument(sDEObject* document)
{
    if (std::exchange(document_, document) == document) return;
    if (popup_) {
        // Closing deletes the pop-up only later, so it has to let go of the old document first.
        popup_->setDocument(nullptr);
        popup_->close();
    }
    if (!document || history()) return;
    sDEObject* made = DECreateObject(names::history, document, nullptr);
    if (!made) return;
    DEAssignID(made);
    sDEObject* reference = DEGetMemberByID(document, historyName());
    // An existing reference is used again. A new one gets the very ID under which history() will
    // look for it.
    if (!reference && (reference = DECreateObject(ref, document, nullptr)))
        DEAssignSpecificID(reference, historyName());
    de::setElement(reference, target, made);
    wchar_t family[] = L"Arial";
    // Only now, because setHistoryValues() does nothing until history() finds the object through
    // the reference.
    setHistoryValues({0, 0, 0, {family, 10, 0}, 1});
}

sDEObject* DocumentHistoryView::history() const
{
    sDEObject* reference = document_ ? DEGetMemberByID(document_, historyName()) : nullptr;
    // The member may be a reference to the history or the history itself. Anything else gives null
    // in the next line.
    sDEObject* found = de::isA(reference, ref) ? DEGetAttributeElement(reference, target, 0) : reference;
    return de::isA(found, names::history) ? found : nullptr;
}

sTKHandle* DocumentHistoryView::text() const
{
    return history() ? de::getTextHandle(history()) : nullptr;
}

DEHistoryValues DocumentHistoryView::getHistoryValues() const
{
    // All zero when there is no history.
    DEHistoryValues values{};
    if (history()) DEProcessMessage(history(), get_history_values, &values);
    return values;
}

void DocumentHistoryView::setHistoryValues(DEHistoryValues values) const
{
    if (history()) DEProcessMessage(history(), set_history_values, &values);
}

// ---------------------------------------------------------------------------------------------- drawing

// A widget has a painter only while it is painted; a bitmap at the same scale measures alike.
QSize DocumentHistoryView::textSize(int width) const
{
    if (!history()) return {0, 0};
    const DrawingScale scale(pixelsPerPoint(screen()) / devicePixelRatioF());
    const OwnedDevice device(TKCreateBitmapDevice(1, 1, nullptr));
    const DEHistoryValues values = getHistoryValues();
    TKSetFont(device.get(), &values.font, 1, nullptr);
    // A width of 240 leaves 234 for the lines, and at least 1 remains however narrow the view is.
    // The call below replaces both numbers, and the margins are then added again on each side.
    QSize size(std::max(width - 2 * margin, 1), 0);
    TKGetTextBoundingRect(text(), device.get(), &size.rwidth(), &size.rheight());
    return size.grownBy({margin, margin, margin, margin});
}

void DocumentHistoryView::setScrollOffset(int offset)
{
    scrollOffset_ = offset;
    update();
}

void DocumentHistoryView::updateContents()
{
    update();
    if (popup_) popup_->updateContents();
}

void DocumentHistoryView::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    // Needed even without a history: as the widget is declared opaque, old pixels would stay
    // otherwise.
    painter.fillRect(event->rect(), Qt::white);
    if (!history()) return;
    // Declared after the painter it draws with, and therefore destroyed before it.
    const OwnedDevice device(TKICreateQtDevice(&painter));
    const DEHistoryValues values = getHistoryValues();
    TKSetFont(device.get(), &values.font, 1, nullptr);
    // An offset of 100 puts the top of the text at -97. Only the strip that the event exposes is
    // asked for.
    TKRenderText(text(), device.get(), margin, margin - scrollOffset_, margin, event->rect().y(),
                 std::max(width() - 2 * margin, 1), event->rect().height(), false);
}

// ---------------------------------------------------------------------------------------------- the pointer

DocumentHistoryView::Mention DocumentHistoryView::mentionAt(const QMouseEvent& mouse) const
{
    if (!history() || !rect().contains(mouse.pos())) return {};
    textSize(width()); // a text view may have shown the same text in other lines meanwhile
    int facet = 0, code = 0;
    // The reverse of the shift in paintEvent(): with an offset of 100, the pointer at 50 is at 147
    // in the text.
    const QPoint point = mouse.pos() - QPoint(margin, margin - scrollOffset_);
    if (TKPickTextElement(text(), point.x(), point.y(), nullptr, &facet, &code) != 1) return {};
    // The code from the text holds both the object's ID and the kind of mention, which is taken
    // out below.
    sDEObject* object = DEGetMemberByID(document_, DEHistoryObjectID(code));
    if (!de::hasState(object, DEDefined) || de::hasState(object, DENoPicking)) return {};
    // The pop-up is a window, so its entries never ask for a further pop-up.
    return {object, !isWindow() && DEHistoryMentionOf(code) == DEHistoryParent && mouse.modifiers() & Qt::AltModifier};
}

void DocumentHistoryView::send(int kind, const QMouseEvent& mouse, sDEObject* object)
{
    if (!history()) return;
    // Room for the entries added below, which are two at most. Null objects and those that can't
    // be picked take no place.
    DEPickInfo entries[3]{};
    DEPickVector picks{0, std::size(entries), entries, 0, {}, {}, {}, {}};
    const auto add = [&](int type, sDEObject* picked, sDEObject* shown) {
        if (picked && !de::hasState(picked, DENoPicking)) entries[picks.count++] = {type, 0, {picked, shown}, {}, 0, 0};
    };
    // A number is in the figure only through its label.
    if (object && !de::isA(object, gobject)) add(DEPickText, de::getFirstContainingLabel(object), object);
    add(DEPickNamedObject, object, nullptr);

    DEWindowPoint origin{};
    DEProcessMessage(document_, get_screen_coordinates, &origin);
    // From the screen to the document's window, in device pixels: 500 on the screen with an origin
    // of 400 and a ratio of 2 becomes 200.
    const QPoint place = ((mouse.globalPosition() - QPoint(origin.x, origin.y)) * devicePixelRatioF()).toPoint();
    DEBoxHierarchy box{0, 0, double(width()), double(height()), document_, nullptr, nullptr, nullptr};
    DEInputEvent event{};
    event.kind = kind;
    event.x = place.x();
    event.y = place.y();
    event.box = &box;
    // On a release, buttons() no longer contains the button let go, so button() adds it.
    event.modifiers = getMouseModifierFlags(mouse.modifiers(), mouse.buttons() | mouse.button());
    event.pickVector = &picks;
    // The event points to the box and picks of this function, so it can be used only until this
    // call returns.
    deliver(event);
}

// The document may open a menu, under which anything can happen. Its window's next frame brings our own.
void DocumentHistoryView::deliver(DEInputEvent event)
{
    if (!document_) return;
    const QPointer<QWidget> alive(this);
    DEProcessMessage(document_, process_input_event, &event);
    // Either the view is gone or setDocument() has let go of the document in the meantime.
    if (!alive || !document_) return;
    setCursor(getCursor(event.cursor, document_));
    DEProcessMessage(document_, refresh_window, nullptr);
}

void DocumentHistoryView::mouseMoveEvent(QMouseEvent* event)
{
    const Mention mention = mentionAt(*event);
    if (!mention.asksForParents) return send(DEMoveEvent, *event, mention.object);
    // An empty event, as when the pointer leaves, instead of a move over the object. The hand is
    // set afterwards because deliver() sets the document's own cursor.
    deliver({});
    setCursor(Qt::PointingHandCursor);
}

void DocumentHistoryView::mouseReleaseEvent(QMouseEvent* event)
{
    const Mention mention = mentionAt(*event);
    // Beside the names the panel has a menu of its own.
    event->setAccepted(mention.object ||
                       !(getMouseModifierFlags(event->modifiers(), event->button()) & DE_MODIFIER_SECONDARY));
    if (mention.asksForParents)
        popup_ = new DocumentHistoryPopup(this, mention.object, event->globalPosition().toPoint());
    else if (event->isAccepted())
        send(DEClickEvent, *event, mention.object);
}

void DocumentHistoryView::leaveEvent(QEvent*)
{
    deliver({}); // of the kind DELeaveEvent
}

} // namespace deqt
