// Whatever somebody has in hand, no command of the menus may lose it.

#include "editors/line-editor.h"
#include "host/document-file.h"
#include "markup/text-paragraphs.h"
#include "support/window-user.h"

#include <QMenuBar>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace names;

namespace {

const std::string typed = "4321";

class Writing;
struct State {
    const char* name;
    void (*begin)(Writing&);
    bool (*isThere)(Writing&) = nullptr; // for what isn't typed
    friend void PrintTo(const State& state, std::ostream* out) { *out << state.name; }
};

class Writing : public WindowUser, public testing::WithParamInterface<State> {
  public:
    void write(const std::string& text) { type(text); }
    void writeText(const std::string& text)
    {
        command(L"normal_text_view_menu");
        click(free_);
        type(text);
    }
    void writeNumber(const std::string& text)
    {
        useTool(L"free_expression_tool");
        click(free_);
        type(text);
    }
    void openCalculator() { useTool(L"expression_tool"); }
    void writeIn(sDEObject* label)
    {
        useTool(L"text_tool");
        click(inLabel(label, 6));
    }
    void addPoint() { makePoint({-2, 2, 0}); }
    void clickCorners()
    {
        useTool(L"polygon_by_n_coplanar_points3");
        for (const de::Vec& corner : {de::Vec{-2, 2, 0}, {-2, -2, 0}, {2, -2, 0}}) click(spotOf(corner));
    }
    void paste()
    {
        useTool(L"arrow_tool");
        click(spotOf({2, 2, 0}));
        command(L"edit_copy_menu");
        command(L"edit_paste_menu");
        move(spotOf({-2, 2, 0}));
    }
    void dragWhileAnotherRuns()
    {
        useTool(L"segment_by_two_points3");
        for (const de::Vec& end : {de::Vec{-2, 2, 0}, {0, 2, 0}}) click(spotOf(end));
        sDEObject* runner = makePoint({-1, 2, 0});
        makePoint({2, -2, 0});
        useTool(L"arrow_tool");
        de::insertInDocumentSet(document(), DESelectionSet, runner);
        DEAnimationData speed{1, 0.5, DECentimetresPerSecond, 0, 0, 0};
        DEProcessMessage(document(), set_selection_animation_data, &speed);
        command(L"document_start_animation_menu");
        drag(spotOf({2, -2, 0}), spotOf({-2, -2, 0}));
    }
    int countPoints() const
    {
        de::Objects points = de::membersOf(written_, point3);
        std::erase_if(points, [](sDEObject* one) { return !DEGetID(one) || !DEGetControllingRelation(one); });
        return static_cast<int>(points.size());
    }
    bool isDragged() { return length(placeOf(de::membersOf(written_, point3).back()) - de::Vec{-2, -2, 0}) < 0.5; }
    void clickValue() { click(inLabel(newestLabel(), 6)); }
    void endWriting() { key(Qt::Key_Return); }
    void clickText()
    {
        key(Qt::Key_Escape);
        const QPointF corner = boxOf(all(tview).back()).topLeft() / area()->devicePixelRatioF();
        for (int count = 0; count < 2; ++count) click(corner.toPoint() + QPoint(12, 5));
    }
    sDEObject* newestLabel() { return all(glabel).back(); }

  protected:
    Writing()
    {
        for (const wchar_t* quality : {L"low", L"medium", L"high"})
            de::setSettingsIntValue(app(), (L"app_settings/" + std::wstring(quality) + L"_bitmap_quality").c_str(), 20);
        QObject::connect(&dialogs_, &QTimer::timeout, [] {
            if (QWidget* dialog = QApplication::activeModalWidget()) dialog->close();
        });
        dialogs_.start(20);
        mainWindow()->resize(700, 500); // most of the time goes into its pictures
        makePoint({2, 2, 0});
        zyv::writeDocument(document(), original());
    }

    std::filesystem::path original() const { return folder_.filePath("original.zyv").toStdString(); }
    std::filesystem::path file() const { return folder_.filePath("lesson.zyv").toStdString(); }

    void begin()
    {
        const std::vector<zyv::Documents::Open> before = host.documents().all();
        for (const auto& [open, file, incomplete, fingerprint] : before) DEDestroyObject(open);
        // A command may have saved it with what was in hand.
        copy_file(original(), file(), std::filesystem::copy_options::overwrite_existing);
        written_ = host.documents().open(file());
        comeToFront();
        free_ = spotInView({-5, 5});
        GetParam().begin(*this);
    }

    std::vector<QString> commands() const
    {
        std::vector<QString> found;
        const auto collect = [&](auto& self, const QWidget& menu) -> void {
            for (const QAction* action : menu.actions())
                if (action->menu())
                    self(self, *action->menu());
                else if (!action->isSeparator())
                    found.push_back(action->objectName());
        };
        collect(collect, *mainWindow()->findChild<QMenuBar*>());
        return found;
    }

    // A copy that hangs at the pointer goes back to where that found it, and stays there however the page is zoomed.
    void goToMenu()
    {
        QEvent leaving(QEvent::Leave);
        QCoreApplication::sendEvent(area(), &leaving);
    }

    // As from the open menu. False for an entry that is grey or hidden there.
    bool choose(const QString& name)
    {
        goToMenu();
        auto* action = mainWindow()->findChild<QMenuBar*>()->findChild<QAction*>(name);
        const QPointer menu = action ? qobject_cast<QMenu*>(action->associatedObjects().value(0)) : nullptr;
        if (!menu) return false;
        emit menu->aboutToShow();
        const bool isOffered = action->isEnabled() && action->isVisible();
        emit menu->aboutToHide();
        if (isOffered) action->trigger();
        settle();
        return isOffered;
    }

    deqt::TKEditor* editor() { return dynamic_cast<deqt::TKEditor*>(area()->focusProxy()); }
    QString formula()
    {
        if (GetParam().begin != calculate && GetParam().begin != calculateWithValue) return {};
        while (document() != written_) { // where the formula waits
            DEDestroyObject(document());
            settle();
        }
        if (activeTool() != named(L"expression_tool")) openCalculator();
        return mainWindow()->findChild<QLineEdit*>("expressionEdit")->text();
    }
    QString stored() const
    {
        std::wstring text;
        DESerializeTreeRep(de::OwnedTree(DESerializeObject(written_)).get(), DEOutStreamToString(text));
        return deqt::plainText(deqt::plainText(QString::fromStdWString(text)));
    }
    // All that undo is about, from whichever side it is looked at.
    QString seen() const
    {
        const de::OwnedTree tree(DESerializeObjectForUndo(written_));
        std::wstring text;
        DESerializeTreeRep(tree.get(), DEOutStreamToString(text));
        static const QRegularExpression looks("<(active_page|active_view|free_crystal_ball3)>.*?</\\1>",
                                              QRegularExpression::DotMatchesEverythingOption);
        static const QRegularExpression roundingErrors("(?<=\\.\\d{9})\\d+"); // of a point that came back
        return QString::fromStdWString(text).remove(looks).remove(roundingErrors) + QString::number(countPoints());
    }
    bool isThere(const std::string& text = typed)
    {
        if (GetParam().isThere) return GetParam().isThere(*this);
        const auto holds = [&](const QString& all) { return all.contains(text.c_str()); };
        return editor() ? holds(deqt::plainText(editor()->tkGetText())) : holds(formula()) || holds(stored());
    }
    bool comesBackWith(const QString& step)
    {
        for (int count = 0; count < 4; ++count)
            if (choose(step) && isThere()) return true;
        return false;
    }

  public:
    static void calculate(Writing& user)
    {
        user.openCalculator();
        user.write(typed);
    }
    static void calculateWithValue(Writing& user)
    {
        user.writeNumber("7");
        user.endWriting();
        user.openCalculator();
        user.clickValue();
        user.write("*" + typed);
    }

  protected:
    sDEObject* written_ = nullptr;
    QPoint free_;
    QTimer dialogs_;
    QTemporaryDir folder_;
};

const State states[] = {
    {"ANewText", [](Writing& user) { user.writeText(typed); }},
    {"AnOldText",
     [](Writing& user) {
         user.writeText("old");
         user.clickText();
         user.write(typed);
     }},
    {"ALabel",
     [](Writing& user) {
         user.addPoint();
         user.write("P");
         user.writeIn(user.newestLabel());
         user.write(typed);
     }},
    {"AValue",
     [](Writing& user) {
         user.writeNumber("7");
         user.endWriting();
         user.writeIn(user.newestLabel());
         user.write(typed);
     }},
    {"AName",
     [](Writing& user) {
         user.addPoint();
         user.write(typed);
     }},
    {"TheCalculator", Writing::calculate},
    {"ANumber", [](Writing& user) { user.writeNumber(typed); }},
    {"AFormulaWithAClickedValue", Writing::calculateWithValue},
    {"TheCornersOfAPolygon", [](Writing& user) { user.clickCorners(); },
     [](Writing& user) { return user.countPoints() == 4; }},
    {"ACopyAtThePointer", [](Writing& user) { user.paste(); }, [](Writing& user) { return user.countPoints() == 2; }},
    {"ADragWhileAnotherPointRuns", [](Writing& user) { user.dragWhileAnotherRuns(); },
     [](Writing& user) { return user.isDragged(); }},
};

TEST_P(Writing, OutlivesEveryCommand)
{
    begin();
    ASSERT_TRUE(isThere());
    goToMenu();
    bool goesOn = true;
    DEProcessMessage(written_, reset_document_state, &goesOn); // as any command begins
    const QString withNewest = seen();
    choose("edit_undo_menu");
    const QString withoutNewest = seen();
    begin();
    const sDEObject* tool = activeTool();
    DEDocumentAnimationData animation{};
    DEProcessMessage(written_, get_document_animation_data, &animation);
    const bool isRunning = animation.state != DEAnimationStopped;
    for (const QString& command : commands()) {
        const QString formerly = seen();
        int changed = 1;
        DEProcessMessage(written_, set_document_dirty, &changed); // so that closing asks
        const deqt::TKEditor* before = editor();
        if (!choose(command)) continue;
        comeToFront();
        ASSERT_TRUE(host.documents().find(written_)) << command.toStdString();
        // One undo takes back exactly the command, or what came last before it.
        const bool isUndo = command == "edit_undo_menu" || command == "view_expression_palette_menu"; // redo leads back
        if (GetParam().isThere && !isRunning && !isUndo && document() == written_ && seen() != formerly) {
            choose("edit_undo_menu");
            EXPECT_TRUE(seen() == withNewest || seen() == withoutNewest) << command.toStdString();
            if (activeTool() != tool || !isThere()) begin();
            continue;
        }
        const bool isThereStill = isThere();
        EXPECT_TRUE(isThereStill || comesBackWith("edit_redo_menu") || comesBackWith("edit_undo_menu"))
            << command.toStdString();
        if (!isThereStill || document() != written_ || editor() != before) {
            begin();
        } else if (before && area()->focusProxy()->inputMethodQuery(Qt::ImCurrentSelection).toString().isEmpty()) {
            type("5");
            EXPECT_TRUE(isThere(typed + "5")) << "the next letter went elsewhere after " << command.toStdString();
            key(Qt::Key_Backspace);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Whatever, Writing, testing::ValuesIn(states),
                         [](const auto& state) { return std::string(state.param.name); });

} // namespace
