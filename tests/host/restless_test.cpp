// Somebody who can't keep their hands still works the real program. Nothing may crash, leak or complain on the console,
// and whatever document comes of it must read back as it was saved.
//
// The user thinks of a gesture that suits what is in front (a dialog, a menu, a document), and plans its events. A few
// are sent in each round of the event loop, and the next round is asked for before that, so the user goes on inside the
// loops of menus, dialogs and drags.
//
// ZYV_RESTLESS_SEED and ZYV_RESTLESS_EVENTS choose another run, and ZYV_RESTLESS_LOG tells every gesture. Animations
// and the delay of a drag go by the clock, so two runs of a seed may part after a while. ZYV_RESTLESS_DOCUMENTS is a
// folder of documents to open in place of the samples. They may be damaged, so that the program may warn of them.

#include "host/document-file.h"
#include "support/forms.h"
#include "windows/rendering-area.h"

#include <QDesktopServices>
#include <QDockWidget>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenuBar>
#include <QPrintDialog>
#include <QPrinter>
#include <QScopedValueRollback>
#include <QTextBrowser>
#include <QToolBar>
#include <QToolButton>
#include <QWindow>

#include <random>
#include <set>

namespace {

int numberFromEnvironment(const char* name, int otherwise)
{
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

// ---------------------------------------------------------------------------------------------- chance

class Dice {
  public:
    explicit Dice(unsigned seed) : engine_(seed) {}

    int below(qsizetype limit) { return limit > 0 ? static_cast<int>(engine_() % limit) : 0; }
    int between(int least, int most) { return least + below(most - least + 1); }
    bool percent(int chance) { return below(100) < chance; }
    QPoint in(QRect box) { return {box.x() + below(box.width()), box.y() + below(box.height())}; }
    QPoint near(QPoint place, int reach) { return place + in({-reach, -reach, 2 * reach + 1, 2 * reach + 1}); }
    template <class List> auto oneOf(const List& list) { return list[below(std::ssize(list))]; }
    template <class Item> Item oneOf(std::initializer_list<Item> list) { return list.begin()[below(list.size())]; }

  private:
    std::mt19937 engine_;
};

// ---------------------------------------------------------------------------------------------- mouse and keys

// The events enter where those of the window system do. Places are the screen's.
class Hands {
  public:
    using Place = std::function<std::optional<QPoint>()>; // looked for when its turn has come; none to stay

    int sent = 0;

    bool isIdle() const { return plan_.empty(); }
    // The program looks at a new place only between two rounds.
    bool canHurry() const { return !isIdle() && !hasMoved_; }
    bool isPressing() const { return buttons_; }
    void forgetPlan() { plan_.clear(); }
    void then(std::function<void()> action) { plan_.push_back(std::move(action)); }
    void sendNext()
    {
        const auto action = std::move(plan_.front());
        plan_.pop_front();
        hasMoved_ = false;
        action();
    }

    void turnTo(QWidget* widget) { window_ = widget->window(); }
    void hold(Qt::KeyboardModifiers keys)
    {
        then([=, this] { held_ = keys; });
    }
    void move(Place place)
    {
        then([=, this] {
            const std::optional<QPoint> found = place();
            if (!found) return;
            place_ = *found;
            hasMoved_ = true;
            mouse(QEvent::MouseMove, Qt::NoButton);
        });
    }
    void move(QPoint place)
    {
        move([=] { return place; });
    }
    void press(Qt::MouseButton button = Qt::LeftButton, bool isSecond = false)
    {
        then([=, this] {
            if (!isSecond) clock_ += QApplication::doubleClickInterval();
            buttons_ |= button;
            mouse(QEvent::MouseButtonPress, button);
        });
    }
    void release()
    {
        then([this] {
            for (const Qt::MouseButton button : {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton})
                if (buttons_ & button) {
                    buttons_ ^= button;
                    mouse(QEvent::MouseButtonRelease, button);
                }
        });
    }
    void click(Qt::MouseButton button = Qt::LeftButton, bool isSecond = false)
    {
        press(button, isSecond);
        release();
    }
    void wheel(int notches)
    {
        then([=, this] {
            ++sent;
            for (QWidget* widget = QApplication::widgetAt(place_); widget; widget = widget->parentWidget()) {
                QWheelEvent event(widget->mapFromGlobal(place_), place_, {}, {0, 120 * notches}, buttons_, held_,
                                  Qt::NoScrollPhase, false);
                if (widget->isWindow() || (QApplication::sendEvent(widget, &event) && event.isAccepted())) break;
            }
        });
    }
    // Down and up count as one event.
    void key(QKeyCombination key, const QString& text = {})
    {
        then([=, this] {
            ++sent;
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
                if (QWindow* window = receiver())
                    qt_handleKeyEvent(window, type, key.key(), key.keyboardModifiers(), text);
        });
    }
    void type(const QString& text)
    {
        for (const QChar letter : text) key(Qt::Key(letter.toUpper().unicode()), letter);
    }

    void compose(const QString& open, const QString& committed)
    {
        then([=, this] {
            ++sent;
            QInputMethodEvent event(open, {});
            event.setCommitString(committed);
            if (QWidget* focus = QApplication::focusWidget()) QApplication::sendEvent(focus, &event);
        });
    }

  private:
    QWindow* receiver() const
    {
        for (QWidget* widget : {QApplication::activePopupWidget(), QApplication::activeModalWidget(), window_.data()})
            if (widget && widget->isVisible()) return widget->windowHandle();
        return nullptr;
    }
    // Those of QTest would run the event loop, and with it the next event.
    void mouse(QEvent::Type type, Qt::MouseButton button)
    {
        ++sent;
        if (QWindow* window = receiver())
            qt_handleMouseEvent(window, window->mapFromGlobal(place_), place_, buttons_, button, type, held_, ++clock_);
    }

    std::deque<std::function<void()>> plan_;
    QPointer<QWidget> window_;
    QPoint place_;
    Qt::MouseButtons buttons_;
    Qt::KeyboardModifiers held_;
    int clock_ = 0;
    bool hasMoved_ = false;
};

// ---------------------------------------------------------------------------------------------- files

// The members of the document, in the order of their ids.
QStringList membersIn(const QString& path)
{
    static const QRegularExpression betweenMembers("\n(?=    <[^/]|</)"), outerBlanks("(?<=>) +| +(?=<)");
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {};
    QStringList members = QString::fromUtf8(file.readAll()).split(betweenMembers);
    std::ranges::stable_sort(members, {}, [](const QString& member) { return member.section('\n', 1, 1); });
    // The format keeps no blanks around a value.
    for (QString& member : members) member.remove(outerBlanks);
    return members;
}

// A figure is computed anew when it is read, which may change the last digits.
bool sayTheSame(const QString& one, const QString& other)
{
    static const QRegularExpression number(R"(-?\d+(\.\d+)?(e[-+]?\d+)?)");
    if (one == other) return true;
    if (QString(one).replace(number, "0") != QString(other).replace(number, "0")) return false;
    for (auto these = number.globalMatch(one), those = number.globalMatch(other); these.hasNext();) {
        const double a = these.next().captured().toDouble(), b = those.next().captured().toDouble();
        if (std::fabs(a - b) > 1e-7 * std::max(1.0, std::fabs(a))) return false;
    }
    return true;
}

// ---------------------------------------------------------------------------------------------- the user

class RestlessUser : public testing::Test, FreshSettings {
  protected:
    RestlessUser()
    {
        const QString samples = qEnvironmentVariable("ZYV_RESTLESS_DOCUMENTS", ZYV_SOURCE_DIR "/samples");
        for (const QFileInfo& sample : QDir(samples).entryInfoList({"*.zyv"}))
            QFile::copy(sample.filePath(), folder_.filePath(sample.fileName()));
        for (const char* scheme : link_schemes) QDesktopServices::setUrlHandler(scheme, &noBrowser_, "setSource");
    }
    ~RestlessUser() override
    {
        for (const char* scheme : link_schemes) QDesktopServices::unsetUrlHandler(scheme);
    }

    // Whoever quits the program starts it again.
    void work(int events)
    {
        events_ = events;
        while (!isTired()) {
            start();
            QEventLoop loop;
            loop_ = &loop;
            askForRound();
            loop.exec();
            program_.reset();
        }
        std::cout << "events " << hands_.sent << ", largest document " << largest_ << '\n';
        for (const auto& [what, count] : done) std::cout << "done " << what << ' ' << count << '\n';
        for (const auto& [kind, things] : reached) {
            std::cout << "reached " << kind << ' ' << things.size() << ':';
            for (const std::string& thing : things) std::cout << ' ' << thing;
            std::cout << '\n';
        }
    }

    std::map<std::string, int> done;                      // how often, by gesture or state
    std::map<std::string, std::set<std::string>> reached; // the tools, entries, classes and dialogs, by name

  private:
    static constexpr const char* link_schemes[] = {"http", "https", "mailto"};
    static constexpr int events_between_checks = 300;

    // ------------------------------------------------------------------------------------------ rounds

    void start()
    {
        program_.emplace(false);
        hasQuit_ = false;
        program_->host.ended = [this] { hasQuit_ = true; };
        // Small pictures are cheap, and the real pointer in the middle of the screen stays outside.
        program_->mainWindow()->showNormal();
        program_->mainWindow()->setGeometry(0, 0, 720, 480);
        for (const std::wstring quality : {L"low", L"medium", L"high"})
            for (const wchar_t* use : {L"_print_quality", L"_bitmap_quality"})
                de::setSettingsStringValue(program_->app(), (L"app_settings/" + quality + use).c_str(), L"20");
        de::setSettingsStringValue(program_->app(), L"app_settings/antialias", L"antialias_off");
        program_->settle();
        note("start");
    }

    bool isTired() const { return hands_.sent >= events_ || HasFailure(); }
    void askForRound()
    {
        QTimer::singleShot(0, loop_, [this] { round(); });
    }

    void round()
    {
        const QScopedValueRollback nested(depth_, depth_ + 1);
        askForRound();
        readConsole();
        do act();
        while (hands_.canHurry() && dice_.percent(85));
    }

    void act()
    {
        // No random event ever reaches a dialog that chooses a file or a printer.
        QWidget* dialog = QApplication::activeModalWidget();
        if (auto* files = qobject_cast<QFileDialog*>(dialog)) return chooseFile(*files);
        if (auto* printing = qobject_cast<QPrintDialog*>(dialog)) return printToFile(*printing);
        if (hands_.isIdle())
            think();
        else
            hands_.sendNext();
    }

    void think()
    {
        QWidget *popup = QApplication::activePopupWidget(), *dialog = QApplication::activeModalWidget();
        if (hands_.isPressing()) return hands_.release();
        if (popup) return workPopup(popup);
        if (dialog) return workDialog(dialog);
        if (depth_ > 1) return hands_.key(Qt::Key_Escape); // something is being dragged and dropped
        if (hasQuit_ || isTired()) return loop_->quit();
        if (document() && hands_.sent >= nextCheck_) return saveAndReadBack();
        turnTo(program_->mainWindow());
        picture_ = {};
        if (!document()) return dice_.percent(70) ? anotherDocument() : openMenu();
        if (!seesFigure() && dice_.percent(40)) return showFigure();

        static constexpr std::pair<int, void (RestlessUser::*)()> gestures[] = {
            {22, &RestlessUser::construct},     {8, &RestlessUser::clickAround}, {12, &RestlessUser::drag},
            {8, &RestlessUser::contextMenu},    {14, &RestlessUser::openMenu},   {8, &RestlessUser::shortcut},
            {17, &RestlessUser::workPalettes},  {4, &RestlessUser::typeSome},    {5, &RestlessUser::editText},
            {2, &RestlessUser::anotherDocument}};
        int roll = dice_.below(100);
        for (const auto& [percent, gesture] : gestures)
            if ((roll -= percent) < 0) return (this->*gesture)();
    }

    void note(const std::string& what, const std::string& which = {})
    {
        ++done[what];
        if (!which.empty()) reached[what].insert(which);
        if (tells_) std::cerr << hands_.sent << ' ' << what << ' ' << which << std::endl;
    }

    // As a window manager would.
    void turnTo(QWidget* widget)
    {
        hands_.turnTo(widget);
        if (QApplication::activeWindow() != widget->window()) QApplication::setActiveWindow(widget->window());
    }

    // ------------------------------------------------------------------------------------------ what must hold

    void readConsole()
    {
        zyv::Console& console = program_->host.console();
        for (const zyv::Console::Entry& entry : console.entries())
            if (entry.level > (qEnvironmentVariableIsSet("ZYV_RESTLESS_DOCUMENTS") ? DEWarning : DEDebug))
                ADD_FAILURE() << "event " << hands_.sent << ": " << QString::fromStdWString(entry.text).toStdString();
        console.forget(L"");
        console.record(); // the console's window may have taken over
    }

    void saveAndReadBack()
    {
        nextCheck_ = hands_.sent + events_between_checks;
        note("read-back");
        const QString saved = folder_.filePath(QString("saved-%1.zyv").arg(done["read-back"]));
        ASSERT_TRUE(program_->host.documents().saveTo(document(), saved.toStdString()));
        const zyv::ReadDocument read = zyv::readDocument(program_->app(), saved.toStdString());
        const de::OwnedObject copy(read.document);
        EXPECT_EQ(read.outcome, zyv::ReadDocument::Whole);
        expectSame(saved, copy.get());
        largest_ = std::max(largest_, de::membersOf(copy.get()).size());
    }

    // The files stay when they differ.
    void expectSame(const QString& saved, sDEObject* other)
    {
        const QString again = folder_.filePath("read-back");
        EXPECT_FALSE(zyv::writeDocument(other, again.toStdString()));
        const QStringList before = membersIn(saved), after = membersIn(again);
        const auto [was, is] = std::ranges::mismatch(before, after, sayTheSame);
        if (was == before.end() && is == after.end()) return;
        folder_.setAutoRemove(false);
        ADD_FAILURE() << saved.toStdString() << " differs from " << again.toStdString() << ":\n"
                      << before.value(was - before.begin()).toStdString() << '\n'
                      << after.value(is - after.begin()).toStdString();
    }

    // ------------------------------------------------------------------------------------------ aiming

    sDEObject* document() { return program_->document(); }
    deqt::DocumentRenderingArea* area()
    {
        return document() ? static_cast<deqt::DocumentRenderingArea*>(program_->area()) : nullptr;
    }
    static QRect onScreen(const QWidget* widget, QRect part) { return part.translated(widget->mapToGlobal(QPoint())); }

    // In the area.
    QRect boxOf(sDEObject* object)
    {
        DEObjectLayoutInWindow box{object, 0, 0, 0, 0, 0, 0, 0};
        DEProcessMessage(document(), names::get_object_layout_in_window, &box);
        const QRectF place(box.x, box.y, box.width, box.height), near(-1e5, -1e5, 2e5, 2e5);
        return (place & near).toRect(); // of a damaged document it may be anywhere
    }

    QList<QPoint> pointsInSight(sDEObject* view)
    {
        QList<QPoint> spots;
        DEViewValues values{};
        if (!de::isA(view, names::gview3) || DEProcessMessage(view, names::get_view_values, &values) != 1) return spots;
        const QRectF box = boxOf(view);
        for (sDEObject* point : de::membersOf(document(), names::point3)) {
            double place[3];
            if (!DEGetID(point) || DEProcessMessage(point, names::get_affine_double_coordinates, place) != 1) continue;
            DEProjectLabelAnchor shown{{place[0], place[1], place[2], 1}, {}};
            DEProcessMessage(view, names::calculate_label_offset, &shown);
            const QPointF spot =
                box.center() + QPointF(shown.position.x, -shown.position.y) * box.width() / values.width;
            if (QRectF(area()->rect()).contains(spot)) spots << spot.toPoint();
        }
        return spots;
    }

    // Where the picture changes sharply there is a line, a curve, an edge or a text.
    QPoint somethingDrawn()
    {
        if (picture_.isNull()) picture_ = area()->grabFramebuffer();
        QPoint spot;
        for (int tries = 0; tries < 500 && picture_.width() > 2 && picture_.height() > 2; ++tries) {
            spot = dice_.in(picture_.rect().adjusted(0, 0, -1, -1));
            if (std::abs(qGray(picture_.pixel(spot)) - qGray(picture_.pixel(spot + QPoint(1, 1)))) > 30) break;
        }
        return spot;
    }

    QPoint aimInArea()
    {
        sDEObject* view = de::askObject(document(), names::get_active_view);
        const QList<QPoint> points = pointsInSight(view);
        const QRect box = boxOf(view) & area()->rect();
        const int roll = dice_.below(100);
        if (roll < 30 && !points.empty()) return dice_.oneOf(points);
        if (roll < 40 && !points.empty()) return (dice_.oneOf(points) + dice_.oneOf(points)) / 2;
        if (roll < 70) return somethingDrawn();
        if (roll < 92 && !box.isEmpty()) return dice_.near(box.center(), std::min(box.width(), box.height()) / 4);
        return dice_.in(area()->rect());
    }
    void aim()
    {
        hands_.move([this] { return area() ? area()->mapToGlobal(aimInArea()) : QPoint(); });
    }

    // Looks on until the cursor says that the tool has a use for the place.
    void seek()
    {
        aim();
        for (int tries = 4; tries--;)
            hands_.move([this]() -> std::optional<QPoint> {
                if (!area() || area()->cursor().shape() != Qt::ArrowCursor) return std::nullopt;
                return area()->mapToGlobal(aimInArea());
            });
    }

    // ------------------------------------------------------------------------------------------ in a document

    QToolBar* toolBar() // null while it is hidden
    {
        for (QToolBar* bar : program_->mainWindow()->findChildren<QToolBar*>("document-toolbar"))
            if (bar->isVisible() && bar->parentWidget()->isAncestorOf(area())) return bar;
        return nullptr;
    }

    // Through the list of its button.
    void chooseTool()
    {
        QList<QAction*> tools;
        for (QMenu* list : toolBar() ? toolBar()->findChildren<QMenu*>() : QList<QMenu*>())
            if (list->parentWidget()->isVisible()) tools << list->actions();
        tools.removeIf([](QAction* one) { return one->objectName().isEmpty(); });
        if (tools.empty()) return;
        const QPointer tool = dice_.oneOf(tools);
        const QPointer list = qobject_cast<QMenu*>(tool->parent());
        const auto* button = qobject_cast<QToolButton*>(list->parentWidget());
        hands_.move(onScreen(button, button->rect()).center());
        if (!button->isChecked()) hands_.click();
        hands_.click();
        hands_.move([=] { return tool ? onScreen(list, list->actionGeometry(tool)).center() : QPoint(); });
        hands_.click();
        hands_.then([this] {
            if (sDEObject* active = de::askObject(document(), names::get_active_tool))
                note("tool", deqt::nameOf(active).toStdString());
        });
    }

    de::Objects relations()
    {
        de::Objects found;
        for (sDEObject* member : de::membersOf(document()))
            if (sDEObject* relation = DEGetControllingRelation(member);
                relation && !std::ranges::count(found, relation))
                found.push_back(relation);
        return found;
    }

    void construct()
    {
        chooseTool();
        const auto known = std::make_shared<de::Objects>(relations());
        for (int clicks = dice_.between(3, 7); clicks--;) {
            seek();
            hands_.click();
            if (dice_.percent(8)) hands_.click(Qt::LeftButton, true);
            if (dice_.percent(8)) hands_.key(Qt::Key_Return, "\r");
            if (dice_.percent(6)) hands_.hold(anyModifier());
        }
        hands_.hold({});
        hands_.then([=, this, builtIn = document()] {
            if (document() != builtIn) return;
            for (sDEObject* relation : relations())
                if (DEGetID(relation) && !std::ranges::count(*known, relation))
                    note("built", QString::fromWCharArray(DEGetString(DEGetClass(relation))).toStdString());
        });
        if (dice_.percent(20)) typeSome();
    }

    Qt::KeyboardModifiers anyModifier()
    {
        return dice_.oneOf({Qt::ShiftModifier, Qt::ControlModifier, Qt::AltModifier});
    }
    void mostlyTakeArrow()
    {
        if (dice_.percent(70)) hands_.key(Qt::Key_Escape), hands_.key(Qt::Key_Escape);
    }

    void clickAround()
    {
        note("clicks");
        mostlyTakeArrow();
        if (dice_.percent(40)) hands_.hold(anyModifier());
        for (int clicks = dice_.between(1, 3); clicks--;) {
            aim();
            hands_.click(dice_.percent(95) ? Qt::LeftButton : Qt::MiddleButton);
            if (dice_.percent(20)) hands_.click(Qt::LeftButton, dice_.percent(50));
            if (dice_.percent(5)) hands_.wheel(dice_.between(-3, 3));
        }
        hands_.hold({});
        if (dice_.percent(40))
            hands_.key(dice_.oneOf(
                {Qt::CTRL | Qt::Key_C, Qt::CTRL | Qt::Key_X, Qt::CTRL | Qt::Key_H, QKeyCombination(Qt::Key_Delete)}));
    }

    void drag()
    {
        note("drag");
        mostlyTakeArrow();
        dice_.percent(70) ? seek() : aim();
        if (dice_.percent(20)) hands_.hold(anyModifier());
        hands_.press(dice_.percent(80) ? Qt::LeftButton : Qt::RightButton);
        for (int moves = dice_.between(2, 6); moves--;) {
            if (dice_.percent(90))
                aim();
            else
                hands_.move(dice_.in({-200, -200, 1200, 1000}));
            if (dice_.percent(6)) interrupt("drag");
            if (dice_.percent(4)) shortcut();
            if (dice_.percent(2)) hands_.press(Qt::RightButton);
        }
        hands_.release();
        hands_.hold({});
    }

    // Undoes or closes in the middle of something.
    void interrupt(const std::string& what)
    {
        const bool undoes = dice_.percent(what == "drag" ? 85 : 50);
        note((undoes ? "undo-in-" : "close-in-") + what);
        hands_.key(Qt::CTRL | (undoes ? Qt::Key_Z : Qt::Key_W));
    }

    void contextMenu()
    {
        note("context-menu");
        mostlyTakeArrow();
        dice_.percent(70) ? seek() : aim();
        hands_.click(Qt::RightButton);
    }

    void shortcut()
    {
        note("shortcut");
        const Qt::Key key =
            dice_.oneOf({Qt::Key_Z, Qt::Key_Z, Qt::Key_Z, Qt::Key_Y, Qt::Key_Y, Qt::Key_V, Qt::Key_V, Qt::Key_C,
                         Qt::Key_A, Qt::Key_H, Qt::Key_T, Qt::Key_S, Qt::Key_Tab, Qt::Key_PageUp, Qt::Key_PageDown});
        const bool repeats = key == Qt::Key_Z || key == Qt::Key_Y;
        for (int times = repeats ? dice_.between(1, 5) : 1; times--;) hands_.key(Qt::CTRL | key);
    }

    void typeSome()
    {
        note("typing");
        for (int parts = dice_.between(1, 3); parts--;) {
            if (dice_.percent(8))
                hands_.compose(dice_.oneOf({"", "^"}), dice_.oneOf({"", "ê"}));
            else if (dice_.percent(55))
                hands_.type(dice_.oneOf({"A", "p1",   "é",   "Ω'",  "<b>&", "\"",  " ",     "${0}", "2",   "-1.5",
                                         "0", "1e99", "3cm", "45°", "a+b",  "a/0", "sqrt(", "2*pi", "a^2", ")"}));
            else
                hands_.key(
                    QKeyCombination(dice_.percent(25) ? anyModifier() : Qt::NoModifier,
                                    dice_.oneOf({Qt::Key_Return, Qt::Key_Return, Qt::Key_Backspace, Qt::Key_Delete,
                                                 Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down, Qt::Key_Home,
                                                 Qt::Key_End, Qt::Key_Tab, Qt::Key_Insert, Qt::Key_Menu})));
        }
    }

    std::optional<QPoint> someText()
    {
        QList<QPoint> places;
        for (sDEObject* text : de::membersOf(document(), names::tview))
            if (const QRect box = boxOf(text) & area()->rect();
                !box.isEmpty() && text != de::memberNamed(document(), L"tooltip_view"))
                places << onScreen(area(), box).center();
        return places.empty() ? std::nullopt : std::optional(dice_.oneOf(places));
    }

    // A text opens at the second click.
    void editText()
    {
        hands_.key(Qt::Key_Escape), hands_.key(Qt::Key_Escape);
        if (!someText()) {
            chooseFromMenuBar("normal_text_view_menu");
            hands_.key(Qt::CTRL | Qt::Key_9);
        }
        hands_.move([this] { return someText(); });
        hands_.click(), hands_.click();
        hands_.then([this] {
            if (area() && area()->focusProxy()) note("text-open");
        });
        if (dice_.percent(30)) makeLink();
        for (int rounds = dice_.between(1, 4); rounds--;) {
            typeSome();
            if (dice_.percent(25)) shortcut();
            if (dice_.percent(25)) aim(), hands_.click();
            if (dice_.percent(25)) workAnyWidgetOf(area()->parentWidget());
        }
        if (dice_.percent(25)) interrupt("text");
    }

    // Of the whole text under the pointer, through its menu.
    void makeLink()
    {
        hands_.type("link");
        hands_.key(Qt::CTRL | Qt::Key_A);
        hands_.click(Qt::RightButton);
        hands_.key(Qt::Key_L, "l");
    }

    // After a while of scrolling, hiding and deleting there is nothing left to work with.
    bool seesFigure()
    {
        sDEObject* view = de::askObject(document(), names::get_active_view);
        const QRect seen = boxOf(view) & area()->rect();
        return de::isA(view, names::gview3) && std::min(seen.width(), seen.height()) > 120 && toolBar();
    }
    void showFigure()
    {
        note("looking-for-figure");
        if (!toolBar()) return chooseFromMenuBar("document_toolbar_menu");
        if (dice_.percent(15)) return anotherDocument();
        if (dice_.percent(30)) hands_.key(Qt::CTRL | dice_.oneOf({Qt::Key_PageUp, Qt::Key_PageDown}));
        if (dice_.percent(30)) aim(), hands_.click();
        hands_.key(Qt::CTRL | Qt::Key_0);
    }

    void anotherDocument()
    {
        note("documents", std::to_string(program_->host.documents().all().size()));
        const bool hasEnough = program_->host.documents().all().size() >= 3;
        hands_.key(Qt::CTRL | (hasEnough ? Qt::Key_W : dice_.percent(35) ? Qt::Key_N : Qt::Key_O));
    }

    // ------------------------------------------------------------------------------------------ menus

    void openMenu()
    {
        const auto* bar = program_->mainWindow()->findChild<QMenuBar*>();
        hands_.move(onScreen(bar, bar->actionGeometry(dice_.oneOf(bar->actions()))).center());
        hands_.click();
    }
    void chooseFromMenuBar(const QString& entry)
    {
        hands_.then([=, this] { child<QAction>(program_->mainWindow(), entry)->trigger(); });
    }

    void workPopup(QWidget* popup)
    {
        QList<QAction*> entries = popup->actions();
        entries.removeIf([](QAction* one) { return one->isSeparator() || !one->isEnabled() || !one->isVisible(); });
        const auto* menu = qobject_cast<QMenu*>(popup);
        if (dice_.percent(6)) return hands_.key(Qt::Key_Escape);
        if (dice_.percent(4)) return typeSome();
        if (!menu || entries.empty()) {
            hands_.move(dice_.in(popup->geometry()));
            hands_.click();
            if (dice_.percent(20)) hands_.key(Qt::Key_Escape);
            return;
        }
        QAction* entry = dice_.oneOf(entries);
        hands_.move(onScreen(menu, menu->actionGeometry(entry)).center());
        // Some entries are only looked at, most of all those that end the work or make every picture dear.
        static const QStringList rare{"file_close_menu", "file_closeall_menu", "file_exit_menu",
                                      "display_fullscreen_menu"};
        if (dice_.percent(rare.contains(entry->objectName()) ? 80 : 20)) return;
        if (!entry->menu()) note("entry", entry->objectName().toStdString());
        hands_.click();
        if (entry->objectName() != "display_fullscreen_menu") return;
        aim();
        hands_.key(Qt::Key_F11);
    }

    // ------------------------------------------------------------------------------------------ palettes and dialogs

    void workAnyWidgetOf(QWidget* window)
    {
        QList<QWidget*> widgets = window->findChildren<QWidget*>();
        widgets.removeIf([&](QWidget* one) {
            const bool isControl = one->focusPolicy() != Qt::NoFocus || qobject_cast<QAbstractButton*>(one) ||
                                   qobject_cast<QAbstractSlider*>(one) || one->children().empty();
            return !isControl || !one->isVisible() || !one->isEnabled() || one->size().isEmpty() ||
                   qobject_cast<QToolBar*>(one->parent());
        });
        if (widgets.empty()) return;
        QWidget* widget = dice_.oneOf(widgets);
        note("widget", (widget->objectName().isEmpty() ? widget->metaObject()->className() : widget->objectName())
                           .replace(' ', '-')
                           .toStdString());
        turnTo(widget);
        const QRect box = onScreen(widget, widget->rect());
        hands_.move(dice_.percent(50) ? box.center() : dice_.in(box));
        hands_.press(dice_.percent(95) ? Qt::LeftButton : Qt::RightButton);
        if (dice_.percent(15))
            for (int moves = 3; moves--;) hands_.move(dice_.in(dice_.percent(60) ? box : window->geometry()));
        hands_.release();
        if (dice_.percent(10)) hands_.click(Qt::LeftButton, true);
        if (dice_.percent(5)) hands_.wheel(dice_.between(-3, 3));
        if (!widget->testAttribute(Qt::WA_InputMethodEnabled)) return;
        if (dice_.percent(60)) hands_.key(Qt::CTRL | Qt::Key_A);
        typeSome();
        if (dice_.percent(60)) hands_.key(Qt::Key_Return, "\r");
    }

    void workPalettes()
    {
        QList<QDockWidget*> palettes = program_->mainWindow()->findChildren<QDockWidget*>();
        palettes.removeIf([](QWidget* one) { return !one->isVisible(); });
        if (dice_.percent(15)) return workAnyWidgetOf(program_->mainWindow());
        if (palettes.empty() || dice_.percent(25)) return hands_.key(Qt::Key(Qt::Key_F1 + dice_.below(8)));
        workAnyWidgetOf(dice_.oneOf(palettes));
        if (dice_.percent(60)) hands_.then([this] { workPalettes(); });
    }

    void workDialog(QWidget* dialog)
    {
        note("dialog",
             (dialog->objectName().isEmpty() ? dialog->metaObject()->className() : dialog->objectName()).toStdString());
        turnTo(dialog);
        if (dice_.percent(85)) return workAnyWidgetOf(dialog);
        hands_.key(dice_.percent(60) ? Qt::Key_Return : Qt::Key_Escape);
    }

    void chooseFile(QFileDialog& dialog)
    {
        hands_.forgetPlan();
        note("dialog", "QFileDialog");
        if (dice_.percent(15)) return dialog.reject();
        const QString name = dialog.acceptMode() == QFileDialog::AcceptOpen
                                 ? dice_.oneOf(QDir(folder_.path()).entryList({"*.zyv"}))
                                 : QString("mine-%1").arg(dice_.below(4));
        child<QLineEdit>(&dialog, "fileNameEdit")->setText(folder_.filePath(name));
        static_cast<QDialog&>(dialog).accept();
    }

    // Accepting would give the printer what the dialog shows, so it is only ended.
    void printToFile(QPrintDialog& dialog)
    {
        hands_.forgetPlan();
        note("dialog", "QPrintDialog");
        dialog.printer()->setOutputFormat(QPrinter::PdfFormat);
        dialog.printer()->setOutputFileName(folder_.filePath("printed.pdf"));
        dialog.QDialog::done(dice_.percent(70) ? QDialog::Accepted : QDialog::Rejected);
    }

    QTemporaryDir folder_;   // of all files that are opened or written
    QTextBrowser noBrowser_; // takes the links, and fetches nothing
    Dice dice_{static_cast<unsigned>(numberFromEnvironment("ZYV_RESTLESS_SEED", 1))};
    const bool tells_ = qEnvironmentVariableIsSet("ZYV_RESTLESS_LOG");
    Hands hands_;
    QImage picture_; // of the area, taken once for a gesture
    std::optional<RunningProgram> program_;
    QEventLoop* loop_ = nullptr;
    int events_ = 0, nextCheck_ = events_between_checks, depth_ = 0;
    size_t largest_ = 0;
    bool hasQuit_ = false;
};

TEST_F(RestlessUser, BreaksNothing)
{
    work(numberFromEnvironment("ZYV_RESTLESS_EVENTS", 1000));
    if (HasFailure()) return;
    EXPECT_GT(done["built"], 0);
    EXPECT_GT(done["entry"], 0);
    EXPECT_GT(done["read-back"], 0);
}

} // namespace
