// What the forms of palettes and dialogs are made of.
#pragma once

#include "zyvde.h"

#include <QByteArray>
#include <QSlider>
#include <QTextBrowser>
#include <QToolButton>
#include <QWheelEvent>

#include <optional>

class QLineEdit;
class QMenu;

namespace deqt {

// The widget shows the text of the key, in every language to come: a label or a button as its text, a group box or a
// window as its title.
void setTextKey(QWidget* widget, const QByteArray& key);
void setToolTipKey(QWidget* widget, const QByteArray& key);

template <class Widget>
Widget* make(const QByteArray& name, const QByteArray& textKey = {}, const QByteArray& tipKey = {})
{
    auto* widget = new Widget;
    widget->setObjectName(name);
    if (!textKey.isEmpty()) setTextKey(widget, textKey);
    if (!tipKey.isEmpty()) setToolTipKey(widget, tipKey);
    return widget;
}

// With Control, a field takes the letters that copy, paste and the like, and those for undo and redo while it has typing
// of its own to undo or redo. All others are for the menus, though Qt's fields would keep some.
void shareKeysWithMenus(QLineEdit* field);

// For a field with a number. A click that brings the keys selects all of it, as Tab does, and so does a double click,
// which would stop at the point.
void selectWhole(QLineEdit* field);

// A slider whose drag is one change of the document, however many positions it passes. The wheel scrolls what it
// stands in.
class DE_EXPORT StepSlider : public QSlider {
    Q_OBJECT

  public:
    StepSlider();

    // Sends no signal, and leaves a handle alone that the user is holding. Without a value, such as that of objects
    // which differ, there is no handle, and a click sets one where it is.
    void showValue(std::optional<int> value);

  signals:
    void changing(int value); // for every new position, whether by dragging or by a click
    void changed(int value);  // after `changing`: at once, or when a handle that was moved is let go

  private:
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

    bool moved_ = false, hasValue_ = true;
};

// Shows a colour, and opens the application's palette of colours.
class DE_EXPORT ColorButton : public QToolButton {
    Q_OBJECT

  public:
    ColorButton();

    void setApplication(sDEObject* application) { application_ = application; }
    void showColor(sDEObject* color); // null: none, or several

  signals:
    void hovered(sDEObject* color);
    void finished(sDEObject* color); // the pop-up has closed; null when nothing was picked

  private:
    void openPalette();

    sDEObject* application_ = nullptr;
    sDEObject* color_ = nullptr; // only compared
    QImage shown_;
};

// Rich text on its window's own background, with the application's pictures. It follows no link by itself.
class DE_EXPORT RichTextView : public QTextBrowser {
  public:
    RichTextView();
    QVariant loadResource(int type, const QUrl& name) override;
};

void openInBrowser(const QUrl& link);

// Opens a menu at a place of the screen, and deletes it when it is done with. That is not when it closes: the command
// that was chosen runs only then, and may run a dialog.
DE_EXPORT void runMenu(QMenu* menu, QPoint place);

} // namespace deqt
