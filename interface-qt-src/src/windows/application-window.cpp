// Class `application_window`: the main window, with the menu bar, the workspace in which the documents live, and room
// for palettes at its sides.

#include "ground/resources.h"
#include "look/style.h"
#include "menu-handler.h"
#include "offscreen.h"
#include "system-clipboard.h"
#include "window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDesktopServices>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QOpenGLWidget>
#include <QRegularExpression>
#include <QTimer>
#include <QUrl>

using namespace names;

namespace deqt {

namespace {

// Strips of the full width, the oldest document at the top.
void tileHorizontal(QMdiArea& workspace)
{
    auto frames = workspace.subWindowList();
    // Hidden frames must not take a share of the height.
    frames.removeIf([](const QMdiSubWindow* frame) { return frame->isHidden(); });
    int top = 0;
    for (QMdiSubWindow* frame : frames) {
        if (frame->isMaximized()) frame->showNormal();
        // In a workspace 600 high, three frames get 200 each. If one needs at least 250, it gets
        // that, and the strips after it move down, past the lower end if need be.
        const int height = std::max<int>(workspace.height() / frames.size(), frame->minimumSizeHint().height());
        frame->setGeometry(0, top, workspace.width(), height);
        top += height;
    }
}

// The widget behind the class registered below. Messages reach its methods through toWidget, and
// it sends close requests and drops on to its owner.
class ApplicationWindow : public QMainWindow {
  public:
    ApplicationWindow()
    {
        setAcceptDrops(true);
        // The main window owns the workspace from here on.
        setCentralWidget(workspace_);
        workspace_->setActivationOrder(
            QMdiArea::ActivationHistoryOrder); // who closes a document is back at the last one
        menuBar()->setContextMenuPolicy(Qt::PreventContextMenu);
        // Qt would close the window and open it anew for the first widget that draws with OpenGL.
        if (canDraw()) (new QOpenGLWidget(this))->hide();
    }

    // The owner may be null, and then the icon stays as it was.
    int setOwner(sDEObject* owner)
    {
        owner_ = owner;
        if (owner) QApplication::setWindowIcon(getIcon(memberNamed(owner, "app_icon48_bitmap")));
        return de::passOn;
    }

    int setTitle(const wchar_t* title)
    {
        DE_REQUIRE(title, -1);
        setWindowTitle(toQString(title));
        return 0;
    }

    // The command that asks for new menus may be one of the old ones.
    int setMenu(sDEObject* root)
    {
        for (QAction* action : menuBar()->actions()) menuBar()->removeAction(action);
        // Deletion waits for the event loop, so that a command of the old menus can still return
        // through its handler.
        if (menus_) menus_->deleteLater();
        menus_ = root ? MenuHandler::createMenuBarHandler(owner_, root, menuBar()) : nullptr;
        // Without a root the bar is just emptied, which is a success. Only a root that yields no
        // handler is a failure.
        return root && !menus_ ? -1 : 0;
    }

    void languageChanged() { installAppResources(owner_); }
    // Replaces all that the caller put in, so that child windows are created inside the workspace.
    void giveParent(DEWindowCreationData& data) { data = {0, workspace_}; }

    void arrange(const int& arrangement)
    {
        // Minimized frames are restored first so that they take part in the arrangement. A value
        // that matches none of the three does only this.
        for (QMdiSubWindow* frame : workspace_->subWindowList())
            if (frame->isVisible() && frame->isMinimized()) frame->showNormal();
        if (arrangement == DECascadeWindows) workspace_->cascadeSubWindows();
        if (arrangement == DETileWindows) workspace_->tileSubWindows();
        if (arrangement == DETileWindowsHorizontally) tileHorizontal(*workspace_);
    }

    // A time below the shortest leaves it to close_splash_screen.
    int attachSplashScreen(QWidget* splash)
    {
        // The window takes ownership of the splash screen, and refuses a second one while the
        // first is there.
        DE_REQUIRE(splash && !splash_, -1);
        splash_.reset(splash);
        constexpr int shortest = 3000;
        int timeout = shortest;
        de::getSettingsIntValue(owner_, L"app_settings/splash_screen_timeout", &timeout);
        // With 3000 or more the timer closes it, while 1000 starts no timer at all. As the splash
        // screen is the context of the timer, closing it early cancels the call, which could
        // otherwise hit a later one.
        if (timeout >= shortest) QTimer::singleShot(timeout, splash, [this] { closeSplashScreen(); });
        return 1;
    }

    // May come from the timer or as a message, and does nothing when no splash screen is left.
    int closeSplashScreen()
    {
        splash_.reset();
        return 0;
    }

  protected:
    // Without this, QMainWindow would offer its own context menu for docks and tool bars.
    QMenu* createPopupMenu() override { return nullptr; }

    void closeEvent(QCloseEvent* event) override
    {
        // Inside a modal loop the owner isn't even asked. Otherwise it decides, and any answer but
        // 0 keeps the window open. A window without an owner just closes.
        event->setAccepted(!insideModalLoop() &&
                           (!owner_ || DEProcessMessage(owner_, close_application, nullptr) == 0));
    }

    // Qt sends no moves for a drag whose entry was not accepted.
    void dragEnterEvent(QDragEnterEvent* event) override { event->accept(); }
    // A move is a drop event by inheritance, so both make the same offer, and offerDrop gets the
    // event itself to tell them apart.
    void dragMoveEvent(QDragMoveEvent* event) override { dropEvent(event); }
    void dropEvent(QDropEvent* drop) override
    {
        DEInputEvent blank{};
        blank.x = drop->position().toPoint().x();
        blank.y = drop->position().toPoint().y();
        offerDrop(*drop, blank, nullptr,
                  [&](DEInputEvent& event) { DEProcessMessage(owner_, process_input_event, &event); });
    }

  private:
    // Null until setOwner has been called.
    sDEObject* owner_ = nullptr;
    QMdiArea* workspace_ = new QMdiArea;
    MenuHandler* menus_ = nullptr;
    // Also destroys a splash screen that is still open when the window goes.
    std::unique_ptr<QWidget> splash_;
};

int create(sDEObject* self, void* data)
{
    // The data must be there but is not read, as the values for the new window are fixed below.
    DE_REQUIRE(data, -1);
    setWidget(self, new ApplicationWindow, {0, 0, 800, 600, DEWindowNormal, 0, 0});
    return 1;
}

void loadConstants(de::ObjectOrClass, sDEObject* application)
{
    installAppResources(application);
    QApplication::setEffectEnabled(Qt::UI_FadeMenu, false);
    installAppStyle("darwin_");
}

// Takes back the resources and the style. The fading of menus stays switched off.
void unloadConstants(de::ObjectOrClass, sDEObject* application)
{
    removeAppResources(application);
    uninstallAppStyle();
}

// Links come from documents, and must not start programs or open files.
bool openUrlInDefaultBrowser(const wchar_t* text)
{
    // Matches a bare mail address: one @ with text on both sides, and no colon, slash or space.
    // Anything with a scheme or a port therefore goes the other way.
    static const QRegularExpression mail("^[^@:/\\s]+@[^@:/\\s]+$");
    const QString link = toQString(text).trimmed();
    // fromUserInput puts http before a bare host name, but can also turn a path into a file URL,
    // which the list of schemes below then refuses.
    const QUrl url = mail.match(link).hasMatch() ? QUrl("mailto:" + link) : QUrl::fromUserInput(link);
    // QUrl keeps schemes in lower case, so capitals in the link don't matter. The order counts:
    // openUrl runs only after both checks have passed.
    return url.isValid() && QStringList{"http", "https", "mailto"}.contains(url.scheme()) &&
           QDesktopServices::openUrl(url);
}

const de::Class<> application_window_class{
    .id = application_window,
    .parent = window,
    .messages = {{load_application_constants, loadConstants},
                 {unload_application_constants, unloadConstants},
                 {open_url_in_default_browser, openUrlInDefaultBrowser},
                 {has_modal_dialog, [] { return QApplication::activeModalWidget() != nullptr; }},
                 {notify_creation, create},
                 {notify_owner_changed, toWidget<&ApplicationWindow::setOwner>},
                 {notify_language_changed, toWidget<&ApplicationWindow::languageChanged>},
                 {set_window_title, toWidget<&ApplicationWindow::setTitle>},
                 {set_window_menu, toWidget<&ApplicationWindow::setMenu>},
                 {get_child_window_creation_data, toWidget<&ApplicationWindow::giveParent>},
                 {layout_workspace, toWidget<&ApplicationWindow::arrange>},
                 {attach_splash_screen, toWidget<&ApplicationWindow::attachSplashScreen>},
                 {close_splash_screen, toWidget<&ApplicationWindow::closeSplashScreen>}},
};

} // namespace

// The class and its handlers are local to this file, so they become known to the program only
// through this call.
int registerApplicationWindowClass()
{
    return de::registerClass(application_window_class);
}

} // namespace deqt
