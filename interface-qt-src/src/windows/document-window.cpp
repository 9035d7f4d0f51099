// Class `document_window`: the tool bar, the history, the rendering area and its scroll bars. The window lives in a
// frame of the application window's workspace, or stands alone.

#include "document-toolbar.h"
#include "ground/form.h"
#include "ground/resources.h"
#include "history/history-panel.h"
#include "menu-handler.h"
#include "offscreen.h"
#include "rendering-area.h"
#include "window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDockWidget>
#include <QGridLayout>
#include <QLabel>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QScopedValueRollback>
#include <QScreen>
#include <QScrollBar>

using namespace names;

namespace deqt {

namespace {

// saveInfo writes these keys and loadInfo reads them, so a changed string would no longer find
// values that were stored under the old one.
constexpr wchar_t xOffsetKey[] = L"doc_settings/window_x_offset", yOffsetKey[] = L"doc_settings/window_y_offset",
                  toolbarKey[] = L"doc_settings/toolbar_visible";

// The one that was in front last, and a minimized one only if there is no other.
QMdiSubWindow* foremostFrame(const QMdiArea* workspace)
{
    // The stacking order runs from the bottom to the top. The stable partition moves minimized
    // frames to the front and keeps the order within both groups, so the last element is the
    // answer: A, B (minimized), C, D (minimized) becomes B, D, A, C and gives C. Hidden frames are
    // left out, which is why a document that has not been shown yet doesn't count in present().
    auto frames = workspace->subWindowList(QMdiArea::StackingOrder);
    frames.removeIf([](const QMdiSubWindow* frame) { return frame->isHidden(); });
    std::ranges::stable_partition(frames, &QMdiSubWindow::isMinimized);
    return frames.empty() ? nullptr : frames.back();
}

// The widget behind one object of the class `document_window`. The message table at the end leads
// to its public methods. Inside a workspace the widget sits in `frame_`, and whatever concerns
// size, state or icon must go to outer(), not to this widget.
class DocumentWindow : public QMainWindow {
  public:
    // The parent isn't handed to QMainWindow: it matters only if it is a QMdiArea, and otherwise
    // the window stands alone. The size is set last, because both outer() and sizeHint() depend on
    // whether moveInto() has made a frame.
    DocumentWindow(sDEObject* object, QWidget* parent) : object_(object)
    {
        setObjectName("Doc");
        setMinimumSize(150, 200);
        setCentralWidget(makeContainer());
        addHistory();
        connect(area_.get(), &DocumentRenderingArea::scrolled, this, &DocumentWindow::updateScrollBars);
        connect(area_.get(), &DocumentRenderingArea::arrowKeyLeftOver, this, [this](int key) {
            if (toolbar_) toolbar_->navigate(key);
        });
        // A widget that gets the focus anywhere in this window makes its document the active one.
        // A null `focus`, when the application loses it, is no descendant and changes nothing.
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* focus) {
            if (isAncestorOf(focus)) announce();
        });
        if (auto* workspace = qobject_cast<QMdiArea*>(parent)) moveInto(workspace);
        outer()->resize(sizeHint());
    }
    ~DocumentWindow() override
    {
        // First of all, because the focus can still move while the children go, and the handler
        // would then call into a window that is half destroyed. The area and the history let go of
        // the document while both still exist.
        disconnect(qApp, nullptr, this, nullptr);
        area_->setDocument(nullptr);
        history_->setDocument(nullptr);
        setFocusProxy(nullptr);
    }

    // An upright sheet of paper, as far as there is room.
    QSize sizeHint() const override
    {
        // The division gives logical pixels, in which widgets are measured. With 38 of them per
        // centimetre the wish is 820 + 108 = 928 by 1128 + 192 = 1320. A workspace of 1600 by 1200
        // leaves room for 1280 by 960, and each dimension is bounded on its own, so the result is
        // 928 by 960.
        const double perCentimetre = getScreenResolution(screen()) / devicePixelRatioF();
        const QSize room = frame_ ? frame_->parentWidget()->size() * 0.8 : screen()->availableSize() - QSize(0, 30);
        return QSize(int(perCentimetre * 21.59) + 108, int(perCentimetre * 29.7) + 192).boundedTo(room);
    }

    // ------------------------------------------------------------------------------------------ the document

    int setDocument(sDEObject* document)
    {
        document_ = document;
        history_->setDocument(document);
        area_->setDocument(document);
        // A null document only detaches the history and the area. The rest reads from the document
        // and must not run without one.
        if (!document) return de::passOn;
        outer()->setWindowIcon(getIcon(memberNamed(document, "app_icon32_bitmap")));
        for (QScrollBar* bar : {across_, down_}) bar->setVisible(canDraw() && !area_->isBareViewer());
        showNotice();
        return de::passOn;
    }

    // The next document takes the place of this one.
    void leaveWorkspace()
    {
        setDocument(nullptr);
        if (!frame_) return;
        // The workspace and the state are read before the frame goes. After the deletion only
        // local variables may be used, since `this` no longer exists. The next frame is looked up
        // afterwards, so that the deleted one cannot be found.
        QMdiArea* workspace = frame_->mdiArea();
        const bool filled = frame_->isMaximized();
        delete frame_.data(); // and this window with it
        QMdiSubWindow* next = workspace ? foremostFrame(workspace) : nullptr;
        if (!next) return;
        if (filled) next->showMaximized();
        workspace->setActiveSubWindow(next);
    }

    int settingsChanged()
    {
        // A change of language comes here as well as one of the settings, so the notice fetches
        // its text again.
        area_->readSettings();
        showNotice();
        if (toolbar_) DEProcessMessage(document_, set_window_toolbar, nullptr);
        return de::passOn;
    }

    // Qt paints last, so that the history is ready for the same picture of the window as the figure.
    int refresh()
    {
        refreshHistorySoon();
        area_->update();
        return 0;
    }

    int setTitle(const DEWindowTitle& title)
    {
        // Only the part after the last slash is shown. Qt replaces a single "[*]" by the mark for
        // unsaved changes and shows a doubled one literally. So "/a/plot[*]" becomes "plot[*][*]"
        // with one more "[*]" at the end, and reads "plot[*]" or, when modified, "plot[*]*".
        setWindowTitle(toQString(title.title).section('/', -1).replace("[*]", "[*][*]") + "[*]");
        setWindowModified(title.modified);
        return 0;
    }

    // ------------------------------------------------------------------------------------------ showing

    // Documents fill the workspace until the user arranges them otherwise.
    void present()
    {
        // A window that is already shown keeps its state. A new one is maximized if it is the
        // first in the workspace or if the foremost one is maximized. Without a frame it is shown
        // in its normal size.
        if (outer()->isHidden()) {
            const QMdiSubWindow* other = frame_ ? foremostFrame(frame_->mdiArea()) : nullptr;
            frame_ && (!other || other->isMaximized()) ? outer()->showMaximized() : outer()->showNormal();
        }
        activate();
    }

    void activate()
    {
        // Only the minimized flag is removed, so a frame that was maximized before comes back
        // maximized.
        if (outer()->isMinimized()) outer()->setWindowState(outer()->windowState() & ~Qt::WindowMinimized);
        if (frame_) {
            frame_->mdiArea()->setActiveSubWindow(frame_);
        } else {
            raise();
            activateWindow();
        }
        setFocus();
        // Needed even after setFocus(): if the focus was here already, focusChanged isn't emitted
        // and nobody would be told.
        announce();
    }

    int getInfo(DEWindowInfo& info)
    {
        info = WindowGetInfo(outer());
        // Full screen is a state of the top-level window, not of the frame, so it overrides what
        // the frame reports. setInfo() sets it at the same place.
        if (window()->isFullScreen()) info.state = DEWindowFullScreen;
        return 1;
    }

    int setInfo(const DEWindowInfo& info)
    {
        const bool full = info.state == DEWindowFullScreen;
        // Only entering and leaving full screen are handled here; all else is passed on. If the
        // window is on full screen and another nonzero state is asked for, this call just ends
        // full screen and returns 1, without applying that other state.
        if (!frame_ || !info.state || (!full && !window()->isFullScreen())) return de::passOn;
        window()->setWindowState(window()->windowState().setFlag(Qt::WindowFullScreen, full));
        return 1;
    }

    int loadInfo(sDEObject* settings)
    {
        DE_REQUIRE(settings, -1);
        de::askParent(document_window, object_, load_window_info, settings);
        // Reading starts from the present offset, and both coordinates are collected before the
        // area scrolls once.
        QPoint offset = area_->offset();
        de::getSettingsIntValue(settings, xOffsetKey, &offset.rx());
        de::getSettingsIntValue(settings, yOffsetKey, &offset.ry());
        area_->scrollTo(offset);
        // The visibility changes only if the key was read successfully; the initial 1 merely gives
        // the variable a value. Without a toolbar the call has no effect, so the toolbar has to
        // exist before the settings are loaded.
        if (int shown = 1; de::getSettingsIntValue(settings, toolbarKey, &shown) == 1) setToolbarVisibility(shown);
        history_->parse(settings);
        return 1;
    }

    int saveInfo(sDEObject* settings)
    {
        DE_REQUIRE(settings, -1);
        de::askParent(document_window, object_, save_window_info, settings);
        de::setSettingsIntValue(settings, xOffsetKey, area_->offset().x());
        de::setSettingsIntValue(settings, yOffsetKey, area_->offset().y());
        de::setSettingsIntValue(settings, DEWindowFitKey, static_cast<int>(area_->fitOfLastLayout()));
        // isHidden() tells whether the toolbar itself was hidden. isVisible() would also be false
        // while the whole window is minimized or not shown, and that would be stored as a hidden
        // toolbar. Without a toolbar the key isn't written.
        if (toolbar_) de::setSettingsIntValue(settings, toolbarKey, !toolbar_->isHidden());
        history_->serialize(settings);
        return 1;
    }

    // ------------------------------------------------------------------------------------------ tools and menus

    int setToolbar(sDEObject* toolbar)
    {
        // Null removes the toolbar, and the QPointer then becomes null by itself. The widget is
        // made once and later calls only fill it again, so its connections and visibility last. A
        // bare viewer gets none.
        if (!toolbar) delete toolbar_;
        if (!toolbar || area_->isBareViewer()) return 0;
        if (!toolbar_) {
            addToolBar(toolbar_ = new DocumentToolBar(this));
            toolbar_->installEventFilter(this);
            // The bar has stored the tool as its current one before it emits this. If the document
            // answers with notify_tool_activated, setCurrent() finds nothing changed and returns,
            // so the two don't call each other in a circle.
            connect(toolbar_, &DocumentToolBar::toolActivated, this, [this](sDEObject* tool) {
                setFocus();
                de::turnToPageInSight(document_);
                DEProcessMessage(document_, activate_tool, tool);
                area_->update();
            });
            connect(toolbar_, &DocumentToolBar::toolHighlighted, this,
                    [this](sDEObject* tool) { DEProcessMessage(document_, notify_tool_highlighted, tool); });
        }
        return toolbar_->populate(toolbar) ? 0 : -1;
    }

    void toolActivated(sDEObject* tool)
    {
        // The area takes the keys itself again, whatever focus proxy it had until now.
        // setCurrent() on the bar emits no signal, so the document isn't asked to activate the
        // tool a second time.
        area_->setFocusProxy(nullptr);
        if (toolbar_) toolbar_->setCurrent(tool);
        area_->update();
    }

    bool getToolbarVisibility(int& shown)
    {
        shown = toolbar_ && !toolbar_->isHidden();
        return toolbar_;
    }

    bool setToolbarVisibility(const int& shown)
    {
        if (toolbar_) toolbar_->setVisible(shown);
        return toolbar_;
    }

    // The parent of the history is its dock widget. That is what must be shown or hidden, or an
    // empty dock would remain.
    void getHistoryVisibility(int& shown) { shown = !history_->parentWidget()->isHidden(); }
    void setHistoryVisibility(const int& shown) { history_->parentWidget()->setVisible(shown); }

    int popupMenu(const DEPopupContextMenu& request)
    {
        // The request has workspace coordinates, which onScreen() turns into those of the screen.
        // The result is -1 if no handler can be made for the menu.
        const MenuHandler* handler = MenuHandler::createPopupMenuHandler(DEGetOwner(document_), request.menu, this);
        if (!handler) return -1;
        area_->unsetCursor();
        runMenu(handler->popup(), onScreen({request.x, request.y}));
        return 0;
    }

    // ------------------------------------------------------------------------------------------ the area

    int giveParent(DEWindowCreationData& data)
    {
        data = {0, this};
        return 0;
    }
    void giveArea(DEWindowCreationData& data) { data = {0, area_.get()}; }
    bool getObjectLayout(DEObjectLayoutInWindow& layout) { return area_->getObjectLayout(layout); }
    void getPageInSight(sDEObject*& page) { page = area_->pageInSight(); }
    bool resendMove() { return area_->resendMouseMoveEvent(); }

    void mapToScreen(DEWindowPoint& point)
    {
        const QPoint place = onScreen({point.x, point.y});
        point = {place.x(), place.y()};
    }

    // Subtracts the scrolled distance: with an offset of (100, 450) the workspace point (300, 500)
    // lies at (200, 50) in the area. mapToScreen() goes further, to the screen.
    void mapToArea(DEWindowPoint& point) { point = {point.x - area_->offset().x(), point.y - area_->offset().y()}; }

    int updateLayout(const DEUpdateWorkspaceLayout& request)
    {
        // The layout is brought up to date first, so that the position to scroll to refers to the
        // new one. scrollToObject() keeps the same order.
        area_->updateWorkspaceLayout();
        if (request.scroll) area_->scrollTo({request.x, request.y});
        return 0;
    }

    int scrollToObject(const DEScrollToLayoutObject& request)
    {
        DE_REQUIRE(request.object, -1);
        area_->updateWorkspaceLayout();
        area_->scrollToLayoutObject(request.object);
        return 1;
    }

  protected:
    // Otherwise QMainWindow would offer its own context menu with the docks and toolbars.
    QMenu* createPopupMenu() override { return nullptr; }

    void closeEvent(QCloseEvent* event) override
    {
        sDEObject* owner = document_ ? DEGetOwner(document_) : nullptr;
        // The order of the conditions counts: inside a modal loop the owner isn't even asked. A
        // document without an owner closes at once; otherwise the owner must answer 1. In all
        // other cases the event is refused and the window stays.
        const bool closes =
            !insideModalLoop() && document_ && (!owner || DEProcessMessage(owner, close_document, document_) == 1);
        event->setAccepted(closes);
        if (!closes) return;
        // Qt is not done with this window yet.
        QTimer::singleShot(0, qApp, [self = QPointer<DocumentWindow>(this)] {
            // The window may be gone by the time the timer fires, and then nothing is left to do.
            if (self) DEDestroyObject(self->document_);
        });
    }

    // Watches the area and the toolbar. The tool buttons keep ordinary presses to themselves but
    // ignore secondary ones, so the bar gets an ordinary press only beside them and a secondary
    // press from anywhere on it. The paint event is merely noticed and goes on to the area.
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (watched == toolbar_ && event->type() == QEvent::MouseButtonPress) {
            pressBesideTools(*static_cast<QMouseEvent*>(event));
            return true;
        }
        // Whatever changes the figure or its highlights brings a frame.
        if (watched == area_.get() && event->type() == QEvent::Paint) refreshHistorySoon();
        if (event->type() != QEvent::Wheel || watched == toolbar_) return false;
        auto* wheel = static_cast<QWheelEvent*>(event);
        const QPoint turn = wheel->angleDelta();
        // The larger part of the turn decides, and a tie goes to the vertical bar. The bar's
        // valueChanged then scrolls the area. The event counts as handled even if the bar cannot
        // take it, so that it doesn't travel on to a parent.
        QScrollBar* bar = std::abs(turn.x()) > std::abs(turn.y()) ? across_ : down_;
        wheel->setModifiers(Qt::NoModifier); // with Ctrl or Shift the bar would go on by a whole window
        if (bar->isVisible() && bar->isEnabled()) QCoreApplication::sendEvent(bar, event);
        event->accept();
        return true;
    }

  private:
    QWidget* outer() { return frame_ ? static_cast<QWidget*>(frame_) : this; }
    QPoint onScreen(QPoint inWorkspace) { return area_->mapToGlobal(area_->toWidget(inWorkspace)).toPoint(); }

    void refreshHistorySoon()
    {
        // The queued call runs after the current event is done. The filter sees a paint event
        // before the area does, so a direct call would refresh the history ahead of the painting.
        // A history out of sight costs nothing.
        if (history_->isVisible()) QMetaObject::invokeMethod(history_, &DocumentHistory::refresh, Qt::QueuedConnection);
    }

    QWidget* makeContainer()
    {
        // The notice spans the top row, the area and the vertical bar share the middle one, and
        // the horizontal bar lies below. Only the cell of the area stretches. The grid gives the
        // widgets their parent.
        auto* container = new QFrame;
        container->setObjectName("mContainer");
        auto* grid = new QGridLayout(container);
        grid->setContentsMargins({});
        grid->setSpacing(0);
        grid->setRowStretch(1, 1);
        grid->setColumnStretch(0, 1);
        grid->addWidget(notice_, 0, 0, 1, 2);
        grid->addWidget(down_, 1, 1);
        grid->addWidget(across_, 2, 0);
        for (QScrollBar* bar : {across_, down_})
            connect(bar, &QScrollBar::valueChanged, this, [this] {
                // Without this check updateScrollBars() would interfere with itself: setting the
                // horizontal bar would scroll the area while the vertical bar still has its old
                // value.
                if (updatingBars_) return;
                area_->scrollTo({across_->value(), down_->value()});
                // The pointer has not moved, but after scrolling something else lies under it.
                area_->resendMouseMoveEvent();
            });
        notice_->setWordWrap(true);
        notice_->setMargin(6);
        notice_->setTextFormat(Qt::RichText);
        notice_->setAutoFillBackground(true);
        notice_->setBackgroundRole(QPalette::Base);
        // An OpenGL widget without a context would make the whole window black.
        grid->addWidget(canDraw() ? area_.get() : new QWidget, 1, 0);
        // If nothing can be drawn, the area stays outside the widget tree and must not receive the
        // focus. It still exists, so the other methods can call it without asking.
        if (canDraw()) setFocusProxy(area_.get());
        area_->installEventFilter(this);
        return container;
    }

    void addHistory()
    {
        auto* dock = make<QDockWidget>("histo-dock", "history_title_string");
        dock->setWidget(history_);
        dock->setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea | Qt::BottomDockWidgetArea);
        addDockWidget(Qt::LeftDockWidgetArea, dock);
        dock->hide();
    }

    void moveInto(QMdiArea* workspace)
    {
        frame_ = new QMdiSubWindow;
        frame_->setWidget(this);
        workspace->addSubWindow(frame_);
        // present() recognizes a new document by its hidden frame and chooses the first state
        // accordingly.
        frame_->hide();
        // The menus have these keys.
        for (QAction* action : frame_->systemMenu()->actions()) action->setShortcuts(QList<QKeySequence>());
        connect(frame_, &QMdiSubWindow::aboutToActivate, this, &DocumentWindow::announce);
        connect(frame_, &QMdiSubWindow::windowStateChanged, area_.get(), qOverload<>(&QWidget::update));
        // A click beside the drawing area, on a scroll bar say, must find an inactive document its keys, but not take
        // them from a palette in which somebody is writing.
        connect(frame_, &QMdiSubWindow::windowStateChanged, frame_,
                [frame = frame_.data()](Qt::WindowStates, Qt::WindowStates now) {
                    frame->setFocusPolicy(now & Qt::WindowActive ? Qt::NoFocus : Qt::StrongFocus);
                });
        connect(frame_, &QMdiSubWindow::windowStateChanged, this, &DocumentWindow::followState);
    }

    // Commands must not go to a document that nobody sees any more.
    void followState(Qt::WindowStates before, Qt::WindowStates now)
    {
        // The exclusive or leaves only the flags that changed, so changes other than minimizing
        // and restoring end here. A restored document announces itself. After minimizing, the
        // foremost remaining frame is activated if this one is still the active one. If all the
        // others are minimized too, the owner is told with a null document.
        if (!((before ^ now) & Qt::WindowMinimized)) return;
        if (!(now & Qt::WindowMinimized)) return announce();
        QMdiArea* workspace = frame_->mdiArea();
        QMdiSubWindow* next = foremostFrame(workspace);
        if (!next || next->isMinimized())
            DEProcessMessage(DEGetOwner(document_), notify_document_activated, nullptr);
        else if (workspace->activeSubWindow() == frame_)
            workspace->setActiveSubWindow(next);
    }

    void announce()
    {
        // Focus changes, activation and restoring all come through here. A hidden or minimized
        // window, or one without a document, never announces itself.
        if (document_ && !outer()->isHidden() && !outer()->isMinimized())
            DEProcessMessage(document_, notify_document_activated, nullptr);
    }

    void showNotice()
    {
        std::wstring text;
        if (sDEObject* owner = DEGetOwner(document_)) de::appendTextFacet(owner, L"notice", text);
        // Where nothing can be drawn, the explanation takes the place of the owner's notice. An
        // empty label is hidden, so its row takes up no height.
        notice_->setText(canDraw() ? toQString(text) : textNamed("no_opengl_string"));
        notice_->setVisible(!notice_->text().isEmpty());
    }

    void updateScrollBars()
    {
        // `beyond` is the part of the figure that doesn't fit. A figure of 2000 by 900 in a window
        // of 800 by 1000 gives 1200 and -100: the horizontal bar runs from 0 to 1200, the vertical
        // one is held at 0 and disabled. A single step is a twelfth of the window but at least 30,
        // here 66 for the width.
        const QSize window = area_->pixelSize(), beyond = area_->getFullSize() - window;
        const QScopedValueRollback updating(updatingBars_, true);
        const auto set = [](QScrollBar* bar, int range, int page, int value) {
            bar->setRange(0, std::max(range, 0));
            bar->setEnabled(range > 0);
            bar->setPageStep(page);
            bar->setSingleStep(std::max(30, page / 12));
            bar->setValue(value);
        };
        set(across_, beyond.width(), window.width(), area_->offset().x());
        set(down_, beyond.height(), window.height(), area_->offset().y());
    }

    void pressBesideTools(const QMouseEvent& press)
    {
        // An ordinary press beside the buttons asks the owner to activate a null tool. A secondary
        // press opens the context menu, and its place is converted to workspace coordinates
        // because popupMenu() expects those.
        if (!(getMouseModifierFlags(press.modifiers(), press.buttons()) & DE_MODIFIER_SECONDARY)) {
            DEProcessMessage(DEGetOwner(document_), activate_tool, nullptr);
            return;
        }
        const QPoint place = area_->toWorkspace(area_->mapFromGlobal(press.globalPosition()));
        DEPopupContextMenu request{place.x(), place.y(), memberNamed(document_, "toolbar_context_menu")};
        DEProcessMessage(document_, popup_context_menu, &request);
    }

    sDEObject* object_;
    sDEObject* document_ = nullptr;
    // Becomes null when the frame is deleted, and stays null in a window that stands alone; many
    // methods choose their way by it.
    QPointer<QMdiSubWindow> frame_;
    QPointer<DocumentToolBar> toolbar_;
    // The history, the notice and the scroll bars are made without a parent. makeContainer() and
    // addHistory() put them into the widget tree, which deletes them.
    DocumentHistory* history_ = new DocumentHistory;
    QLabel* notice_ = new QLabel;
    QScrollBar *across_ = new QScrollBar(Qt::Horizontal), *down_ = new QScrollBar(Qt::Vertical);
    bool updatingBars_ = false;
    // Owned here and not by the widget tree, because the area isn't in the tree when nothing can
    // be drawn. As a member it is destroyed before the base class deletes its children, and by
    // then it has left its parent, so it isn't deleted twice.
    std::unique_ptr<DocumentRenderingArea> area_ = std::make_unique<DocumentRenderingArea>();
};

int create(sDEObject* self, sDEObject* creator)
{
    DEWindowCreationData data{};
    // Without a creator the data stay zero, the parent is null and the window stands alone. A
    // negative answer from the creator stops the creation before any widget is made.
    DE_REQUIRE(!creator || DEProcessMessage(creator, get_child_window_creation_data, &data) >= 0, -1);
    setWidget(self, new DocumentWindow(self, data.parent));
    return 1;
}

bool printToBitmap(de::ObjectOrClass self, const DEPrintDocumentToBitmap& request)
{
    return setBitmap(request.bitmap, renderDocumentImage(request, widgetOf(self)));
}

// Most messages go through `toWidget` to a method of the widget. notify_creation cannot, since
// `create` has yet to make that widget, and print_to_bitmap has a function that also accepts the
// class in place of an object.
const de::Class<> document_window_class{
    .id = document_window,
    .parent = window,
    .birth = DENoSerialize,
    .messages = {{notify_creation, create},
                 {notify_destruction, toWidget<&DocumentWindow::leaveWorkspace>},
                 {notify_owner_changed, toWidget<&DocumentWindow::setDocument>},
                 {notify_language_changed, toWidget<&DocumentWindow::settingsChanged>},
                 {notify_settings_changed, toWidget<&DocumentWindow::settingsChanged>},
                 {refresh_window, toWidget<&DocumentWindow::refresh>},
                 {set_window_title, toWidget<&DocumentWindow::setTitle>},
                 {show_window, toWidget<&DocumentWindow::present>},
                 {activate_document, toWidget<&DocumentWindow::activate>},
                 {get_window_info, toWidget<&DocumentWindow::getInfo>},
                 {set_window_info, toWidget<&DocumentWindow::setInfo>},
                 {load_window_info, toWidget<&DocumentWindow::loadInfo>},
                 {save_window_info, toWidget<&DocumentWindow::saveInfo>},
                 {set_window_toolbar, toWidget<&DocumentWindow::setToolbar>},
                 {notify_tool_activated, toWidget<&DocumentWindow::toolActivated>},
                 {get_toolbar_visibility, toWidget<&DocumentWindow::getToolbarVisibility>},
                 {set_toolbar_visibility, toWidget<&DocumentWindow::setToolbarVisibility>},
                 {get_history_window_visibility, toWidget<&DocumentWindow::getHistoryVisibility>},
                 {set_history_window_visibility, toWidget<&DocumentWindow::setHistoryVisibility>},
                 {popup_context_menu, toWidget<&DocumentWindow::popupMenu>},
                 {get_child_window_creation_data, toWidget<&DocumentWindow::giveParent>},
                 {get_screen_window, toWidget<&DocumentWindow::giveArea>},
                 {get_object_layout_in_window, toWidget<&DocumentWindow::getObjectLayout>},
                 {get_active_page, toWidget<&DocumentWindow::getPageInSight>},
                 {request_mouse_move_event, toWidget<&DocumentWindow::resendMove>},
                 {get_screen_coordinates, toWidget<&DocumentWindow::mapToScreen>},
                 {map_picked_coord_in_window, toWidget<&DocumentWindow::mapToArea>},
                 {update_workspace_layout, toWidget<&DocumentWindow::updateLayout>},
                 {scroll_to_layout_object, toWidget<&DocumentWindow::scrollToObject>},
                 {print_to_bitmap, printToBitmap}},
};

} // namespace

int registerDocumentWindowClass()
{
    return de::registerClass(document_window_class);
}

} // namespace deqt
