// The real program with a pointer and keys, and a figure to write about: two points and their distance.
#pragma once

#include "support/running-program.h"
#include "windows/conversions.h"
#include "zyvde-views.h"

#include <gtest/gtest.h>

class Desk : public testing::Test, public RunningProgram {
  protected:
    int send(int message, void* data = nullptr)
    {
        const int answer = DEProcessMessage(document(), message, data);
        settle();
        return answer;
    }
    sDEObject* activeTool() { return de::askObject(document(), names::get_active_tool); }
    sDEObject* activeView() { return de::askObject(document(), names::get_active_view); }
    de::Objects all(int classId)
    {
        de::Objects found = de::membersOf(document(), classId);
        std::erase_if(found, [](sDEObject* one) { return !DEGetID(one); }); // previews and hints
        return found;
    }
    int undoSteps()
    {
        DEDocumentStackInfo stack{DEUndoStack};
        send(names::get_document_stack_size, &stack);
        return stack.count;
    }
    static QString markupOf(sDEObject* object)
    {
        QString markup;
        TKTextSerialize(de::getTextHandle(object), deqt::DEOutStreamToQString(markup));
        return markup;
    }

    // ------------------------------------------------------------------------------------------ places in the area

    DEObjectLayoutInWindow layoutOf(sDEObject* view)
    {
        DEObjectLayoutInWindow layout{};
        layout.object = view;
        send(names::get_object_layout_in_window, &layout);
        return layout;
    }
    QRect rectOf(sDEObject* view)
    {
        const DEObjectLayoutInWindow layout = layoutOf(view);
        return QRectF(layout.x, layout.y, layout.width, layout.height).toRect();
    }
    // So many pixels into the label.
    QPoint inLabel(sDEObject* label, int x)
    {
        const DEObjectLayoutInWindow view = layoutOf(activeView());
        DELabelPosition place{activeView(), {}};
        DEProcessMessage(label, names::get_label_pos, &place);
        return rectOf(activeView()).center() +
               QPointF(place.position.x / view.scaleX + x, -place.position.y / view.scaleY - 9).toPoint();
    }

    // ------------------------------------------------------------------------------------------ pointer and keys

    void mouse(QWidget* widget, QEvent::Type type, QPoint place, Qt::MouseButton button = Qt::LeftButton,
               Qt::KeyboardModifiers keys = {})
    {
        QMouseEvent event(type, place, widget->mapToGlobal(place), type == QEvent::MouseMove ? Qt::NoButton : button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : button, keys);
        QApplication::sendEvent(widget, &event);
        if (type != QEvent::MouseButtonPress) settle(); // a press that lasts is a drag
    }
    void click(QWidget* widget, QPoint place, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {})
    {
        mouse(widget, QEvent::MouseMove, place, Qt::NoButton, keys);
        mouse(widget, QEvent::MouseButtonPress, place, button, keys);
        mouse(widget, QEvent::MouseButtonRelease, place, button, keys);
    }
    void click(QPoint place)
    {
        area()->repaint();
        click(area(), place);
    }
    // Through the window, so that menus see the keys first.
    void key(Qt::Key code, Qt::KeyboardModifiers keys = {})
    {
        QTest::keyClick(mainWindow()->windowHandle(), code, keys);
        settle();
    }
    void type(const std::string& text)
    {
        for (const char letter : text) QTest::keyClick(mainWindow()->windowHandle(), letter);
        settle();
    }
    void compose(const QString& open, const QString& committed = {})
    {
        QInputMethodEvent event(open, {});
        event.setCommitString(committed);
        QApplication::sendEvent(QApplication::focusWidget(), &event);
        settle();
    }

    // The points are called A and B. Answers the label of the distance.
    sDEObject* buildDistance()
    {
        const QPoint middle = rectOf(activeView()).center();
        const QPoint ends[] = {middle + QPoint(40, 130), middle + QPoint(190, 70)};
        send(names::activate_tool, named(L"segment_by_two_points3"));
        for (int i = 0; i < 2; ++i) {
            click(ends[i]);
            type(i ? "B" : "A");
        }
        send(names::activate_tool, named(L"distance_between_two_objects3"));
        for (const QPoint end : ends) click(end);
        send(names::activate_tool);
        return de::getFirstContainingLabel(all(names::real).back());
    }
};
