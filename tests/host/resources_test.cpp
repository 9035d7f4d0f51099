// Whatever the program can ask its resources for is there: no key shows in place of a text, and no picture is empty.

#include "ground/resources.h"
#include "support/forms.h"

#include <QDirIterator>
#include <QDockWidget>
#include <QRegularExpression>

using namespace names;

namespace {

class Resources : public FormsTest {
  protected:
    static void expectWords(const QString& text)
    {
        static const QRegularExpression key(R"(\w_(string|menu|bitmap)\b|\$\{)");
        EXPECT_FALSE(text.contains(key)) << text.toStdString();
    }

    static void expectWordsAndPictures(const QWidget* window)
    {
        expectWords(window->windowTitle());
        for (const QWidget* widget : window->findChildren<QWidget*>()) {
            SCOPED_TRACE(widget->objectName().toStdString());
            for (const char* property : {"text", "title", "windowTitle", "toolTip", "currentText"})
                expectWords(widget->property(property).toString());
            // The style draws Qt's own buttons, and a colour button draws itself.
            const auto* button = qobject_cast<const QAbstractButton*>(widget);
            if (button && button->isVisible() &&
                !button->objectName().contains(QRegularExpression("^qt_|^$|[cC]olor"))) {
                EXPECT_FALSE(button->text().isEmpty() && button->icon().isNull());
            }
        }
    }

    static void expectTextsBelow(sDEObject* holder)
    {
        for (sDEObject* entry : de::elementsOf(holder, submenus)) {
            ASSERT_TRUE(entry);
            const QString name = deqt::nameOf(entry);
            DEMenuInfo info{};
            DEProcessMessage(entry, get_menu_info, &info);
            const bool isFilledIn = name.endsWith("_popup_menu") || name == "window_list_menu";
            EXPECT_TRUE(info.text || isFilledIn || name == "separator_menu") << name.toStdString();
            if (name != "window_list_menu" && name != "file_open_recent_menu") expectTextsBelow(entry);
        }
    }
};

} // namespace

TEST_F(Resources, EveryKeyThatTheCodeSpellsOutIsThere)
{
    const QRegularExpression key(R"re("([a-z]\w*_(string|bitmap))")re");
    // One that a language may leave out, and the end of a longer key.
    const QStringList optional{"prefix_expression_label_string", "view_menu_string"};
    int count = 0;
    for (const QString folder : {"base-src", "geometry3-src", "interface-src", "interface-qt-src", "host"})
        for (QDirIterator files(ZYV_SOURCE_DIR "/" + folder, {"*.cpp", "*.h"}, QDir::Files,
                                QDirIterator::Subdirectories);
             files.hasNext();) {
            QFile file(files.next());
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            while (!file.atEnd()) {
                const QString line = file.readLine().trimmed();
                if (line.startsWith("//") || line.startsWith("{\"Q")) continue; // Qt has its own English texts
                for (const QRegularExpressionMatch& match : key.globalMatch(line)) {
                    const QString name = match.captured(1);
                    const bool isThere = match.captured(2) == "string" ? deqt::textNamed(name) != name
                                                                       : !deqt::pictureNamed(name).isNull();
                    EXPECT_TRUE(isThere || optional.contains(name)) << name.toStdString();
                    ++count;
                }
            }
        }
    EXPECT_GT(count, 100);
}

TEST_F(Resources, EveryEntryOfEveryMenuHasAText)
{
    const de::Objects menus = de::membersOf(app(), menu);
    EXPECT_GT(menus.size(), 200u);
    for (sDEObject* one : menus)
        if (deqt::nameOf(one) != "window_list_menu" && deqt::nameOf(one) != "file_open_recent_menu")
            expectTextsBelow(one);
}

TEST_F(Resources, NoWindowShowsAKeyOrAnEmptyButton)
{
    select({point(2)});
    for (const wchar_t* entry : {L"view_style_palette_menu", L"view_view_palette_menu", L"view_animation_palette_menu",
                                 L"view_coordinates_palette_menu", L"view_expression_palette_menu",
                                 L"document_history_window_menu", L"view_replay_construction_palette_menu"})
        command(entry);
    EXPECT_EQ(std::ranges::count_if(mainWindow()->findChildren<QDockWidget*>(), &QWidget::isVisible), 8);
    expectWordsAndPictures(mainWindow());
    command(L"view_replay_construction_palette_menu");

    for (const wchar_t* entry :
         {L"edit_preferences_menu", L"file_new_template_menu", L"document_insert_view_menu", L"toolbar_customize_menu",
          L"file_print_preview_menu", L"help_quick_start_menu", L"help_about_menu"}) {
        answerDialog([](QWidget* dialog) {
            expectWordsAndPictures(dialog);
            static_cast<QDialog*>(dialog)->reject();
        });
        command(entry);
    }
}
