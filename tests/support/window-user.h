// Somebody at the real program, with a mouse and a keyboard. Places are in pixels of the drawing area as a widget.
#pragma once

#include "ground/resources.h"
#include "history/history-view.h"
#include "running-program.h"
#include "windows/rendering-area.h"

#include <gtest/gtest.h>
#include <QMenu>
#include <QWindow>

class WindowUser : public testing::Test, public RunningProgram {
  protected:
    // Qt drops a move to where the last test has left the pointer.
    WindowUser() { mouse(QTest::MouseMove, mainWindow(), {1, 1}); }

    deqt::DocumentRenderingArea& drawing() { return *static_cast<deqt::DocumentRenderingArea*>(area()); }
    sDEObject* activeView() { return de::askObject(document(), names::get_active_view); }
    sDEObject* activeTool() { return de::askObject(document(), names::get_active_tool); }
    de::Objects selection() { return de::documentSet(document(), DESelectionSet); }
    void useTool(const std::wstring& name) { DEProcessMessage(document(), names::activate_tool, named(name)); }
    // The objects of a class in the order of their making, without previews.
    de::Objects all(int type)
    {
        de::Objects objects = de::membersOf(document(), type);
        std::erase_if(objects, [](sDEObject* object) { return !DEGetID(object); });
        return objects;
    }
    template <class Condition> static bool waitFor(Condition condition) { return QTest::qWaitFor(condition, patience); }

    // In device pixels.
    QRectF boxOf(sDEObject* object)
    {
        DEObjectLayoutInWindow box{object, 0, 0, 0, 0, 0, 0, 0};
        EXPECT_EQ(DEProcessMessage(document(), names::get_object_layout_in_window, &box), 1);
        return {box.x, box.y, box.width, box.height};
    }
    QPoint spotOf(de::Vec place)
    {
        DEProjectLabelAnchor shown{{place.x, place.y, place.z, 1}, {}};
        DEProcessMessage(activeView(), names::calculate_label_offset, &shown);
        return spotInView(shown.position);
    }
    QPoint spotOfLabel(sDEObject* label) // its bottom left corner
    {
        DELabelPosition asked{activeView(), {}};
        DEProcessMessage(label, names::get_label_pos, &asked);
        return spotInView(asked.position);
    }
    QPoint spotOfName(sDEObject* point) { return spotOfLabel(de::getNameLabel(point)); }
    QPoint inLabel(sDEObject* label, int x = 10) { return spotOfLabel(label) + QPoint(x, -9); }
    // Well inside the first mention of this kind, in a history that isn't scrolled.
    static QPoint spotInHistory(deqt::DocumentHistoryView* history, sDEObject* object, DEHistoryMention kind)
    {
        for (int y = 0, facet, code; y < 5000; y += 2)
            for (int x = 0; x < history->width(); x += 2)
                if (TKPickTextElement(history->text(), x, y, nullptr, &facet, &code) == 1 &&
                    code == DEHistoryCode(DEGetID(object), kind))
                    return {x + 8, y + 9};
        throw std::runtime_error("the object isn't mentioned");
    }
    QPoint spotInView(DELabelOffset position)
    {
        DEViewValues view{};
        DEProcessMessage(activeView(), names::get_view_values, &view);
        const QRectF box = boxOf(activeView());
        const QPointF fromCentre = QPointF(position.x, -position.y) * box.width() / view.width;
        return ((box.center() + fromCentre) / area()->devicePixelRatioF()).toPoint();
    }
    static de::Vec placeOf(sDEObject* point)
    {
        double place[3]{NAN, NAN, NAN};
        DEProcessMessage(point, names::get_affine_double_coordinates, place);
        return de::vec(place);
    }

    // The events enter where those of the window system do, so that Qt finds their widget, focus and shortcuts.
    static void mouse(QTest::MouseAction action, QWidget* widget, QPoint place, Qt::MouseButton button = Qt::LeftButton,
                      Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseEvent(action, widget->window()->windowHandle(), action == QTest::MouseMove ? Qt::NoButton : button,
                          keys, widget->mapTo(widget->window(), place));
    }
    void move(QPoint place)
    {
        mouse(QTest::MouseMove, area(), place);
        settle();
    }
    void click(QWidget* widget, QPoint place, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {})
    {
        mouse(QTest::MouseMove, widget, place, button, keys);
        settle();
        mouse(QTest::MouseClick, widget, place, button, keys);
        settle();
    }
    void click(QPoint place, Qt::MouseButton button = Qt::LeftButton) { click(area(), place, button); }
    void drag(QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton)
    {
        move(from);
        mouse(QTest::MousePress, area(), from, button);
        move(to);
        mouse(QTest::MouseRelease, area(), to, button);
        settle();
    }
    void key(Qt::Key key, Qt::KeyboardModifiers keys = {})
    {
        QTest::keyClick(mainWindow()->windowHandle(), key, keys);
        settle();
    }
    void type(const std::string& text)
    {
        for (char letter : text) QTest::keyClick(mainWindow()->windowHandle(), letter);
        settle();
    }
    void compose(const QString& open, const QString& committed = {})
    {
        QInputMethodEvent event(open, {});
        event.setCommitString(committed);
        QApplication::sendEvent(QApplication::focusWidget(), &event);
        settle();
    }

    // A point on the ground, made by a click.
    sDEObject* makePoint(de::Vec place)
    {
        useTool(L"free_point_in_space3");
        click(spotOf(place));
        return all(names::point3).back();
    }
    static QString nameOfPoint(sDEObject* point)
    {
        QString name;
        if (sDEObject* label = de::getNameLabel(point))
            TKGetLabelText(de::getTextHandle(label), deqt::DEOutStreamToQString(name));
        return name;
    }

    // The function gets the next menu that opens, and must close it.
    void answerMenu(std::function<void(QMenu*)> answer)
    {
        QObject::connect(&menuWatch_, &QTimer::timeout, [=, this] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            if (!menu) return;
            const auto once = answer;
            menuWatch_.stop();
            menuWatch_.disconnect();
            once(menu);
        });
        menuWatch_.start(5);
    }
    static QAction* entry(QWidget* menu, const QString& name)
    {
        for (QAction* action : menu->actions())
            if (action->objectName() == name) return action;
        throw std::runtime_error("the menu has no " + name.toStdString());
    }
    // Clicks the entry, and answers the menu that this opens, if any.
    static QMenu* choose(QMenu* menu, const QString& name)
    {
        QAction* action = entry(menu, name);
        QMenu* opened = action->menu();
        const QPoint place = menu->actionGeometry(action).center();
        mouse(QTest::MouseMove, menu, place);
        mouse(QTest::MouseClick, menu, place);
        EXPECT_TRUE(!opened || waitFor([&] { return opened->isVisible(); }));
        return opened;
    }

  private:
    QTimer menuWatch_;
};
