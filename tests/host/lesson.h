// A teacher at the real program: tools come from the tool bar and commands from the menus, by the mouse.
#pragma once

#include "support/forms.h"
#include "support/window-user.h"
#include "windows/document-toolbar.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>

class Lesson : FreshSettings, public WindowUser {
  protected:
    ~Lesson() override { EXPECT_FALSE(awaitsDialog()); }

    // ---- tools and menus

    // Holds the button of the tool's set until its list opens.
    void pickTool(const QString& name)
    {
        auto* item = child<QAction>(child<deqt::DocumentToolBar>(documentWindow()), name);
        auto* list = static_cast<QMenu*>(item->parent());
        QWidget* button = list->parentWidget();
        mouse(QTest::MouseMove, button, button->rect().center());
        mouse(QTest::MousePress, button, button->rect().center());
        ASSERT_TRUE(waitFor([&] { return list->isVisible(); }));
        mouse(QTest::MouseRelease, button, button->rect().center());
        choose(list, name);
        settle();
        EXPECT_EQ(deqt::nameOf(activeTool()), name);
    }
    // Finds the entry in the menu bar, however deep it lies.
    void pickMenu(const QString& name)
    {
        auto* bar = child<QMenuBar>(mainWindow());
        QAction* title = wayTo(bar, name);
        mouse(QTest::MouseClick, bar, bar->actionGeometry(title).center());
        ASSERT_TRUE(waitFor([&] { return title->menu()->isVisible(); }));
        follow(title->menu(), name);
        settle();
    }
    void pickContextMenu(QPoint place, const QString& name)
    {
        bool opened = false;
        answerMenu([&](QMenu* menu) {
            opened = true;
            follow(menu, name);
        });
        click(place, Qt::RightButton);
        if (!opened) throw std::runtime_error("no context menu opens");
    }
    // The next dialog is a file dialog, and gets this name.
    void answerFile(const QString& file)
    {
        answerDialog([=](QWidget* dialog) {
            EXPECT_TRUE(qobject_cast<QFileDialog*>(dialog));
            child<QLineEdit>(dialog, "fileNameEdit")->setText(file);
            static_cast<QDialog*>(dialog)->accept();
        });
    }

    // ---- the figure

    void clickAt(de::Vec place) { click(spotOf(place)); }
    void dragAt(de::Vec from, de::Vec to) { drag(spotOf(from), spotOf(to)); }
    // Picks the tool and clicks at each of the places.
    void construct(const QString& tool, std::initializer_list<de::Vec> places)
    {
        pickTool(tool);
        for (de::Vec place : places) clickAt(place);
    }
    sDEObject* newest(int type) { return all(type).at(all(type).size() - 1); }

    // The active page as it is exported.
    QImage picture()
    {
        const QString file = folder.filePath("page.png");
        QFile::remove(file);
        answerFile(file);
        pickMenu("file_export_menu");
        return QImage(file);
    }

    // ---- the end of every lesson

    // Saves, closes and opens the document, which must look as before. Pointers to its objects are void afterwards.
    void saveAndReopen()
    {
        const QString file = folder.filePath("lesson.zyv");
        pickTool("arrow_tool");
        const QImage before = picture();
        answerFile(file);
        pickMenu("file_saveas_menu");
        const size_t open = host.documents().all().size();
        pickMenu("file_close_menu");
        ASSERT_EQ(host.documents().all().size(), open - 1);
        answerFile(file);
        pickMenu("file_open_menu");
        if (host.documents().all().size() != open) throw std::runtime_error("the lesson doesn't open again");
        EXPECT_TRUE(!before.isNull() && picture() == before) << "the picture has changed";
    }
    // The same, and then a drag that must change the picture. The lesson's own test checks what has followed.
    void finish(de::Vec from, de::Vec to)
    {
        saveAndReopen();
        const QImage before = picture();
        dragAt(from, to);
        EXPECT_FALSE(picture() == before) << "the drag has moved nothing";
        for (const auto& line : host.console().entries())
            if (line.level != DEDebug) ADD_FAILURE() << QString::fromStdWString(line.text).toStdString();
    }

    QTemporaryDir folder;

  private:
    QWidget* documentWindow()
    {
        QWidget* window = area();
        while (!qobject_cast<QMainWindow*>(window)) window = window->parentWidget();
        return window;
    }
    // The entry of this menu that has the name, or under which it lies.
    static QAction* wayTo(QWidget* menu, const QString& name, bool must = true)
    {
        for (QAction* action : menu->actions())
            if (action->isVisible() &&
                (action->objectName() == name || (action->menu() && wayTo(action->menu(), name, false))))
                return action;
        if (must) ADD_FAILURE() << "no menu has " << name.toStdString();
        return nullptr;
    }
    static void follow(QMenu* menu, const QString& name)
    {
        while (menu) {
            const QAction* next = wayTo(menu, name);
            EXPECT_TRUE(!next || next->isEnabled()) << name.toStdString() << " is grey";
            if (!next || !next->isEnabled()) {
                while (QWidget* open = QApplication::activePopupWidget()) open->hide();
                return;
            }
            menu = choose(menu, next->objectName());
        }
    }
};
