// Whatever is being written, no command of the menus may lose it.

#include "editors/line-editor.h"
#include "host/document-file.h"
#include "markup/text-paragraphs.h"
#include "support/window-user.h"

#include <QMenuBar>
#include <QTemporaryDir>

using namespace names;

namespace {

const std::string typed = "4321";

class Writing;
struct State {
    const char* name;
    void (*begin)(Writing&);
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
    void endWriting() { key(Qt::Key_Return); }
    void clickText()
    {
        key(Qt::Key_Escape);
        const QPointF corner = boxOf(all(tview).back()).topLeft() / area()->devicePixelRatioF();
        for (int count = 0; count < 2; ++count) click(corner.toPoint() + QPoint(12, 10));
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
        zyv::writeDocument(document(), file());
    }

    std::filesystem::path file() const { return folder_.filePath("lesson.zyv").toStdString(); }

    void begin()
    {
        const std::vector<zyv::Documents::Open> before = host.documents().all();
        for (const auto& [open, file, incomplete, fingerprint] : before) DEDestroyObject(open);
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

    // As from the open menu. False for an entry that is grey or hidden there.
    bool choose(const QString& name)
    {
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
        if (GetParam().begin != calculate) return {};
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
    bool isThere(const std::string& text = typed)
    {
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
};

TEST_P(Writing, OutlivesEveryCommand)
{
    begin();
    ASSERT_TRUE(isThere());
    for (const QString& command : commands()) {
        int changed = 1;
        DEProcessMessage(written_, set_document_dirty, &changed); // so that closing asks
        const deqt::TKEditor* before = editor();
        if (!choose(command)) continue;
        comeToFront();
        ASSERT_TRUE(host.documents().find(written_)) << command.toStdString();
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
