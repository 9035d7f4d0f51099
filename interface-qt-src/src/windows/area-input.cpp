// What the user does in the rendering area, as input events for the document.
//
// A press sends nothing. It becomes a click when the button comes up, or a drag when the pointer has gone far enough or
// the button has been held long enough. A drag that stayed in its place was a slow click, and ends as one.
//
// A move only notes where the pointer is: the document hears of the last place once all events that are waiting have
// been read, so a slow figure skips places and never trails behind.
//
// While the document has an event it may run a menu or a dialog, in which anything can happen to it. No other event
// reaches it meanwhile, and the functions that send one answer false or nothing when the area has gone.

#include "ground/conversions.h"
#include "ground/resources.h"
#include "rendering-area.h"
#include "system-clipboard.h"
#include "zyvde-tools.h"

#include <QApplication>
#include <QDrag>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>

using namespace names;

namespace deqt {

namespace {

constexpr int dragDistance = 32;                    // pixels of the widget
constexpr int restDistance = 4;                     // a hand that holds the button in one place strays less
constexpr int dragDelay = 600, slowPickDelay = 200; // milliseconds
constexpr int slipDistance = 20;                    // with the arrow: a name is often moved by less than 32 pixels
constexpr int nudgeDistance = 10, nudgeTime = 120;  // and slowly even by less
constexpr int edgeWidth = 5;                        // pixels on either side of a box's edge that mean the box itself

constexpr Qt::MouseButtons usedButtons = Qt::LeftButton | Qt::RightButton;

unsigned modifiersOf(const QMouseEvent& event)
{
    return getMouseModifierFlags(event.modifiers(), event.buttons());
}

double distance(QPointF a, QPointF b)
{
    return std::max(std::fabs(a.x() - b.x()), std::fabs(a.y() - b.y()));
}

bool isArrow(int key)
{
    return key == Qt::Key_Left || key == Qt::Key_Right || key == Qt::Key_Up || key == Qt::Key_Down;
}

// The next sign replaces the name or number whose editor has been opened since `former` took the area's keys.
void selectInNewField(const QWidget& area, const QWidget* former)
{
    auto* field = qobject_cast<QLineEdit*>(area.focusProxy());
    if (field && field != former) field->selectAll();
}

int distanceToEdge(const DEInputEvent& event)
{
    return static_cast<int>(
        std::min({std::fabs(event.layoutX), std::fabs(event.layoutY), std::fabs(event.layoutX - event.box->width + 1),
                  std::fabs(event.layoutY - event.box->height + 1), double(INT_MAX)}));
}

bool isOnWords(const DEInputEvent& event)
{
    constexpr double empty = 1; // the depth of a text box beside its words
    return std::ranges::any_of(de::entriesOf(event.pickVector),
                               [](const DEPickInfo& entry) { return entry.type == DEPickText && entry.depth < empty; });
}

} // namespace

// What an event points into while the document has it: what was found around the pointer, and how it was drawn.
struct DocumentRenderingArea::Picked {
    DEPickInfo entries[DE_PICK_VECTOR_CAPACITY]{};
    DEPickVector vector{0, DE_PICK_VECTOR_CAPACITY, entries, 0, {}, {}, {}, {}};
    DEBoxHierarchy alone{}, around{};
    DERenderDocumentWorkspace request{};

    // A copy of the box without its neighbours. A view is looked at with its page, whose texts may lie over it, but
    // without the other views. `corner` is the box's own before, and where the drawing begins after.
    DEBoxHierarchy* cutOut(const DEBoxHierarchy& box, bool withPage, QPointF& corner)
    {
        alone = box;
        alone.nextSibling = nullptr;
        corner -= QPointF(alone.x, alone.y);
        if (!withPage || !alone.parent) return &alone;
        around = *alone.parent;
        around.nextSibling = nullptr;
        around.firstChild = &alone;
        alone.parent = &around;
        corner -= QPointF(around.x, around.y);
        return &around;
    }
};

void DocumentRenderingArea::connectTimers()
{
    for (QTimer* timer : {&dragTimer_, &moveTimer_, &speedTimer_, &highlightTimer_}) timer->setSingleShot(true);
    connect(&dragTimer_, &QTimer::timeout, this, [this] {
        if (click_) click_->last = click_->pressed + dragDelay;
        if (startDrag() && click_ && click_->isLeft()) follow(click_->now, pointer_->modifiers);
    });
    connect(&speedTimer_, &QTimer::timeout, this, &DocumentRenderingArea::resendMouseMoveEvent);
    connect(&highlightTimer_, &QTimer::timeout, this, qOverload<>(&QWidget::update));
    connect(&moveTimer_, &QTimer::timeout, this, &DocumentRenderingArea::sendMove);
}

bool DocumentRenderingArea::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride:
        // While a name is typed, the key deletes a letter and not the object.
        if (!static_cast<QKeyEvent*>(event)->matches(QKeySequence::Delete)) break;
        event->accept();
        return true;
    case QEvent::Leave:
    case QEvent::DragLeave:
    case QEvent::FocusOut: leave(); break;
    default: break;
    }
    return QOpenGLWidget::event(event);
}

// ---------------------------------------------------------------------------------------------- the pointer

DocumentRenderingArea::Pointer DocumentRenderingArea::pointerAt(QPointF inWidget, unsigned modifiers)
{
    const QPoint place = toWorkspace(inWidget);
    double x = 0, y = 0;
    const DEBoxHierarchy* box =
        boxes_ ? DEPickBox(boxes_.get(), place.x(), place.y(), &x, &y, 0, bareViewer_ ? 0 : edgeWidth) : nullptr;
    return {inWidget, modifiers, box ? box->object : nullptr};
}

// The click that brings a window to the front does nothing else.
bool DocumentRenderingArea::ignoresPress()
{
    const bool cameToFront = std::exchange(movedInBackground_, false) && QApplication::activeWindow();
    return busy_ || cameToFront || button_ != Up;
}

void DocumentRenderingArea::mousePressEvent(QMouseEvent* event)
{
    press(*event, DEClickEvent);
}

// The first of two clicks may only have closed a menu.
void DocumentRenderingArea::mouseDoubleClickEvent(QMouseEvent* event)
{
    const bool isSecond = event->timestamp() <= clickedAt_ + 2 * QApplication::doubleClickInterval();
    press(*event, isSecond ? DEDoubleClickEvent : DEClickEvent);
}

void DocumentRenderingArea::press(const QMouseEvent& event, int clickKind)
{
    if (!(event.button() & usedButtons) || ignoresPress() || !sendWaitingMove()) return;
    pointer_ = pointerAt(event.position(), modifiersOf(event));
    sDEObject* tool = de::askObject(document_, get_active_tool);
    // The text tool moves the sides of its box, and the right button turns the view with every tool.
    const bool isForDrags =
        de::isA(tool, arrow_tool) || de::isA(tool, text_tool) || pointer_->modifiers & DE_MODIFIER_SECONDARY;
    const int reach = isForDrags ? slipDistance : dragDistance;
    click_ = {clickKind, *pointer_, reach, isForDrags, event.position(), event.timestamp(), event.timestamp()};
    button_ = Pressed;
    dragTimer_.start(dragDelay);
}

void DocumentRenderingArea::mouseMoveEvent(QMouseEvent* event)
{
    if (busy_) return;
    movedInBackground_ = button_ == Up && !(QApplication::activeWindow() && isCurrent());
    // The release went to somebody else.
    if (button_ != Up && !(event->buttons() & usedButtons)) return mouseReleaseEvent(event);
    if (click_) std::tie(click_->now, click_->last) = std::tuple(event->position(), event->timestamp());
    if (button_ != Pressed) measureSpeed(*event); // a hand that presses may tremble
    if (!click_ || click_->isLeft()) follow(event->position(), modifiersOf(*event));
}

// A hand that slips while it clicks is quick.
bool DocumentRenderingArea::Click::isLeft() const
{
    const double way = distance(now, pointer.inWidget);
    return way >= reach || (isForDrags && way >= nudgeDistance && last >= pressed + nudgeTime);
}

bool DocumentRenderingArea::follow(QPointF inWidget, unsigned modifiers)
{
    if (!startDrag()) return false;
    click_.reset();
    if (button_ == Dragging) {
        pointer_->inWidget = inWidget;
        pointer_->modifiers = (pointer_->modifiers & DE_MODIFIER_SECONDARY) | (modifiers & ~DE_MODIFIER_SECONDARY);
    } else if (isCurrent()) {
        pointer_ = Pointer{inWidget, modifiers};
    }
    return resendMouseMoveEvent();
}

void DocumentRenderingArea::mouseReleaseEvent(QMouseEvent* event)
{
    if (busy_ || event->buttons() & usedButtons || !sendWaitingMove()) return;
    if (button_ != Up) clickedAt_ = event->timestamp();
    if (click_) click_->last = event->timestamp();
    measureSpeed(*event);
    release(event->position(), modifiersOf(*event));
}

bool DocumentRenderingArea::startDrag()
{
    dragTimer_.stop();
    if (busy_ || button_ != Pressed) return true;
    button_ = Dragging;
    const std::optional<int> answer = sendPointer(DEDragStartEvent, *pointer_);
    if (click_ && answer > DEInputNotTaken) click_->reach = restDistance;
    return answer.has_value();
}

bool DocumentRenderingArea::release(QPointF inWidget, unsigned modifiers)
{
    dragTimer_.stop();
    if (button_ == Pressed && click_->isLeft() && !follow(click_->now, modifiers)) return false;
    if (!sendWaitingMove()) return false;
    const ButtonState before = std::exchange(button_, Up);
    const std::optional<Click> click = std::exchange(click_, {});
    std::optional<Pointer> last = std::exchange(pointer_, Pointer{inWidget, modifiers});
    int answer = DEInputNotTaken;
    if (before == Dragging) {
        if (!click) last->inWidget = inWidget;
        const std::optional<int> ended = sendPointer(DEDragEndEvent, *last);
        if (!ended) return false;
        answer = *ended;
    }
    // Something may have been completed all the same: what was pasted has been put down.
    const bool isDone = answer >= DEInputEdited && answer != DEInputDragEnded;
    const bool isSecond = click && click->kind == DEDoubleClickEvent;
    if (!isSecond) fieldBeforeClick_ = focusProxy();
    if (click && !isDone && !sendPointer(click->kind, click->pointer)) return false;
    if (isSecond) selectInNewField(*this, fieldBeforeClick_);
    resendMouseMoveEvent();
    return true;
}

bool DocumentRenderingArea::resendMouseMoveEvent()
{
    if (!pointer_ || button_ == Pressed) return false;
    if (!moveTimer_.isActive()) moveTimer_.start(0);
    return true;
}

bool DocumentRenderingArea::sendMove()
{
    moveTimer_.stop();
    if (busy_ || !pointer_ || button_ == Pressed) return true;
    return button_ == Dragging
               ? sendPointer(DEDragMoveEvent, *pointer_).has_value()
               : sendPointer(DEMoveEvent, pointerAt(pointer_->inWidget, pointer_->modifiers)).has_value();
}

// Whatever else happens comes after the moves that were made before it.
bool DocumentRenderingArea::sendWaitingMove()
{
    return !moveTimer_.isActive() || sendMove();
}

void DocumentRenderingArea::leave()
{
    if (button_ != Up) return;
    pointer_.reset();
    if (busy_) return; // the event would destroy what an open menu is about
    showsTooltip_ = false;
    unsetCursor();
    DEInputEvent event{};
    send(document_, event);
}

// ---------------------------------------------------------------------------------------------- keys

void DocumentRenderingArea::keyPressEvent(QKeyEvent* event)
{
    if (bareViewer_) return event->ignore();
    if (busy_ || !sendWaitingMove()) return;
    followModifiers(*event);
    if (button_ == Dragging) return;
    if (event->key() == Qt::Key_Menu) {
        const QPoint under = mapFromGlobal(QCursor::pos());
        sendPointer(DEClickEvent, pointerAt(rect().contains(under) ? under : rect().center(), DE_MODIFIER_SECONDARY));
        return;
    }
    DEKeyEvent key{};
    const bool isKnown = convertKeyEvent(*event, key);
    const QWidget* former = focusProxy();
    if ((isKnown || isArrow(event->key())) && sendKey(key) != DEInputNotTaken) {
        // A sign that opens an editor belongs there. A digit takes the place of the number.
        if (key.kind == DECharacterKey && focusProxy() && focusProxy() != former) {
            selectInNewField(*this, former);
            QCoreApplication::sendEvent(focusProxy(), event);
        }
        return;
    }
    // An editor leaves some arrow keys unused, and those must not end it by choosing another tool.
    if (isArrow(event->key()) && !focusProxy())
        emit arrowKeyLeftOver(event->key());
    else
        event->setAccepted(isKnown);
}

void DocumentRenderingArea::keyReleaseEvent(QKeyEvent* event)
{
    if (!busy_) followModifiers(*event);
    event->ignore();
}

// Shift and Alt change what the pointer does even while it rests. With Control, Shift belongs to a shortcut.
void DocumentRenderingArea::followModifiers(const QKeyEvent& event)
{
    const bool isPress = event.type() == QEvent::KeyPress;
    const unsigned bit = event.key() == Qt::Key_Shift                                ? +DE_MODIFIER_SHIFT
                         : event.key() == Qt::Key_Alt || event.key() == Qt::Key_Meta ? +DE_MODIFIER_ALT // with Shift
                                                                                     : 0;
    const bool hasControl = event.key() == Qt::Key_Control ? isPress : event.modifiers() & Qt::ControlModifier;
    // Where a menu was closed above the pointer, that is known again only now.
    if (!pointer_ && underMouse() && isCurrent()) pointer_ = Pointer{mapFromGlobal(QCursor::pos()), 0};
    if (!pointer_) return;
    unsigned now = isPress ? pointer_->modifiers | bit : pointer_->modifiers & ~bit;
    if (button_ == Up) {
        now &= ~DE_MODIFIER_SECONDARY;
        if (now & DE_MODIFIER_SHIFT && hasControl) now |= DE_MODIFIER_SECONDARY;
    }
    if (std::exchange(pointer_->modifiers, now) != now) resendMouseMoveEvent();
}

// A dead key commits its letter without having composed anything before.
void DocumentRenderingArea::inputMethodEvent(QInputMethodEvent* event)
{
    if (bareViewer_ || busy_ || button_ == Dragging || !sendWaitingMove()) return;
    const std::wstring committed = event->commitString().toStdWString(), open = event->preeditString().toStdWString();
    const auto compose = [&](int kind, const std::wstring& text) {
        const bool starts = !std::exchange(composing_, kind != DECompositionEndKey);
        return (!starts || sendKey({DECompositionStartKey, 0, nullptr})) && sendKey({kind, 0, text.c_str()});
    };
    const bool ends = !committed.empty() || (composing_ && open.empty());
    if (ends && !compose(DECompositionEndKey, committed)) return;
    if (!open.empty()) compose(DECompositionTextKey, open);
}

std::optional<int> DocumentRenderingArea::sendKey(const DEKeyEvent& key)
{
    DEInputEvent event{};
    event.kind = DEKeyInputEvent;
    event.key = key;
    return send(document_, event);
}

// ---------------------------------------------------------------------------------------------- drag and drop

bool DocumentRenderingArea::dragOut(de::OwnedObject data, sDEObject* source)
{
    std::unique_ptr<QMimeData> contents = acceptDrops() ? createDragData(data.get()) : nullptr;
    if (!contents || draggedData_) return true;
    const QPointer<QWidget> alive(this);
    draggedData_ = data.get();
    dragSource_ = source;
    // Qt keeps the release of the button to itself.
    if (!release({}, 0)) return false;
    pointer_.reset();
    auto* drag = new QDrag(this);
    drag->setMimeData(contents.release());
    drag->exec(Qt::CopyAction);
    if (!alive) return false;
    draggedData_ = dragSource_ = nullptr;
    // The way to the edge of the view and the drop are one step, also when nothing was dropped.
    DEProcessMessage(document_, mark_document_recovery_state, nullptr);
    unsetCursor();
    return true;
}

// Without this no move would follow, and it depends on the place whether something may be dropped.
void DocumentRenderingArea::dragEnterEvent(QDragEnterEvent* event)
{
    event->accept();
}

void DocumentRenderingArea::dragMoveEvent(QDragMoveEvent* event)
{
    dropEvent(event);
}

void DocumentRenderingArea::dropEvent(QDropEvent* drop)
{
    if (busy_ || !document_) return drop->ignore();
    DEInputEvent blank{};
    blank.dragSource = dragSource_;
    offerDrop(*drop, blank, draggedData_, [&](DEInputEvent& event) {
        if (pickAndSend(event, pointerAt(drop->position(), 0)) && event.dragData) send(DEGetOwner(document_), event);
    });
}

// ---------------------------------------------------------------------------------------------- to the document

std::optional<int> DocumentRenderingArea::sendPointer(int kind, Pointer pointer)
{
    DEInputEvent event{};
    event.kind = kind;
    const std::optional<int> answer = pickAndSend(event, pointer);
    if (answer && event.dragData && !dragOut(de::OwnedObject(event.dragData), event.dragSource)) return {};
    return answer;
}

std::optional<int> DocumentRenderingArea::pickAndSend(DEInputEvent& event, Pointer pointer)
{
    const QPoint place = toWorkspace(pointer.inWidget);
    const std::shared_ptr boxes = boxes_;
    double left = 0, top = 0;
    if (!boxes || (pointer.over && !DEGetObjectBoxInHierarchy(boxes.get(), pointer.over, &event.box, &left, &top)))
        return DEInputNotTaken;
    describePlace(event, pointer, place, {left, top});
    if (event.kind < DEMoveEvent || event.kind > DEDragEndEvent) speed_.resetMouseSpeed();
    event.speedX = speed_.getCurrentMouseSpeed().x();
    event.speedY = speed_.getCurrentMouseSpeed().y();
    if (event.kind != DEMoveEvent)
        for (const DEBoxHierarchy* box = event.box; box; box = box->parent)
            if (de::isA(box->object, page)) usedPage_ = box->object;

    Picked picked;
    if (isPicked(pointer)) pick(event, place, {left, top}, picked);
    // The edge of a box means the box itself, unless words stand there. A selected one is moved by it.
    if (event.pickVector && !bareViewer_ && distanceToEdge(event) < edgeWidth &&
        (de::hasState(event.box->object, DESelected) || !isOnWords(event))) {
        event.pickVector = nullptr;
        event.renderRequest = nullptr;
    }
    const std::optional<int> answer = send(document_, event);
    event.box = nullptr;
    event.pickVector = nullptr;
    event.renderRequest = nullptr;
    if (answer) showFeedback(event);
    return answer;
}

void DocumentRenderingArea::describePlace(DEInputEvent& event, const Pointer& pointer, QPoint place,
                                          QPointF corner) const
{
    event.x = place.x();
    event.y = place.y();
    event.layoutX = place.x() - corner.x();
    event.layoutY = place.y() - corner.y();
    event.zoom = layout_.scale;
    event.unitsPerPixelX = 1 / (layout_.scale * layout_.resolutionX);
    event.unitsPerPixelY = 1 / (layout_.scale * layout_.resolutionY);
    event.modifiers = pointer.modifiers | (QRectF(rect()).contains(pointer.inWidget) ? +DE_MODIFIER_INSIDE : 0);
}

void DocumentRenderingArea::measureSpeed(const QMouseEvent& event)
{
    const double pixelsPerCentimetre = getScreenResolution(screen()) / devicePixelRatioF();
    speed_.calculateMouseSpeed(event.position() / pixelsPerCentimetre, event.timestamp());
}

bool DocumentRenderingArea::isPicked(const Pointer& pointer) const
{
    return (de::isA(pointer.over, view) || de::isA(pointer.over, page)) && isValid();
}

void DocumentRenderingArea::pick(DEInputEvent& event, QPoint place, QPointF corner, Picked& picked)
{
    const bool isView = de::isA(event.box->object, view);
    constexpr int side = DE_PICK_BOX_SIZE;
    const QRect pixels(place - QPoint(side / 2, side / 2), QSize(side, side));
    DEBoxHierarchy* drawn = picked.cutOut(*event.box, isView, corner);
    // What is dragged lies under the pointer itself, so only the ray counts.
    if (event.kind == DEDragMoveEvent) picked.vector.capacity = 0;
    picked.request = requestFor(drawn, corner, pixels);
    event.pickVector = picked.request.pickVector = &picked.vector;
    event.renderRequest = &picked.request;
    makeCurrent();
    const DrawingScale scale(pixelsPerPoint(screen()));
    DEProcessMessage(document_, glrender_document_workspace, &picked.request);

    // A pointer that hurries across a figure means nothing in it; it is asked again when it may have come to rest.
    speedTimer_.stop();
    if (picksBySpeed_ && de::isA(event.box->object, gview3) && speed_.checkCurrentMouseSpeed()) {
        picked.entries[0] = {DEPickNothing, 0, {}, {}, 0, 0};
        picked.vector.count = 1;
        speedTimer_.start(slowPickDelay);
    }
}

void DocumentRenderingArea::showFeedback(const DEInputEvent& event)
{
    showsTooltip_ = true;
    highlightTimer_.stop();
    if (event.highlightDelay > 0 && !picksBySpeed_) highlightTimer_.start(event.highlightDelay);
    setCursor(getCursor(event.cursor, document_));
}

std::optional<int> DocumentRenderingArea::send(sDEObject* receiver, DEInputEvent& event)
{
    if (!receiver) return DEInputNotTaken;
    const QPointer<QWidget> alive(this);
    const DrawingScale scale(pixelsPerPoint(screen()));
    busy_ = true;
    const int status = DEProcessMessage(receiver, process_input_event, &event);
    if (!alive) return std::nullopt;
    busy_ = false;
    update();
    return status;
}

} // namespace deqt
