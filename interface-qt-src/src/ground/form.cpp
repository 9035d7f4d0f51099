/*
 * Supplies the behaviour that forms add to Qt's widgets: translated texts, line edits that share
 * shortcuts with menus, a slider and a colour button that report passing and final values
 * separately, and a view for rich text. The helpers for existing widgets work through event
 * filters that the widget itself owns, so no subclass is needed and nothing has to be removed by
 * hand. Texts are stored as keys and looked up again on a change of language. Code that runs menus
 * expects the widgets involved to vanish meanwhile and checks guarded pointers afterwards.
 */
#include "ground/form.h"

#include "ground/color-picker.h"
#include "ground/resources.h"
#include "zyvde-interface-names.h"
#include "zyvde-objects.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPointer>
#include <QStyleOptionSlider>

#include <memory>

namespace deqt {

namespace {

// Looks at the events of the widget that owns it; an answer of true ends an event.
template <class Function> void watch(QWidget* widget, Function function)
{
    struct Watcher : QObject {
        Watcher(QWidget* widget, Function function) : QObject(widget), function(std::move(function)) {}
        bool eventFilter(QObject*, QEvent* event) override { return function(event); }
        Function function;
    };
    // As a child of the widget, the watcher is deleted together with it, so functions may capture
    // the widget itself.
    widget->installEventFilter(new Watcher(widget, std::move(function)));
}

void showText(QWidget* widget, const QString& text)
{
    // Menus share their texts with the forms, where the marks of their shortcuts mean nothing.
    if (auto* label = qobject_cast<QLabel*>(widget))
        label->setText(cleanMenuString(text));
    else if (auto* button = qobject_cast<QAbstractButton*>(widget))
        button->setText(cleanMenuString(text));
    else if (auto* group = qobject_cast<QGroupBox*>(widget))
        group->setTitle(cleanMenuString(text));
    else
        widget->setWindowTitle(cleanMenuString(text));
}

void showToolTip(QWidget* widget, const QString& text)
{
    widget->setToolTip(cleanMenuString(text));
}

// The key is kept as a property of the widget, so that a later one replaces it.
void setKey(QWidget* widget, const char* property, const QByteArray& key, void (*show)(QWidget*, const QString&))
{
    // Reads the key at the time of the call, not of the capture, so one watcher serves all later
    // keys. The property's name is captured as a bare pointer and must outlive the widget, as a
    // literal does.
    const auto translate = [=] { show(widget, textNamed(widget->property(property).toString())); };
    // This test has to precede setProperty below: once the property is valid no watcher is
    // installed, and a second key must not add another one.
    if (!widget->property(property).isValid())
        watch(widget, [=](QEvent* event) {
            if (event->type() == QEvent::LanguageChange) translate();
            return false;
        });
    widget->setProperty(property, key);
    translate();
}

} // namespace

void setTextKey(QWidget* widget, const QByteArray& key)
{
    setKey(widget, "textKey", key, showText);
}

void setToolTipKey(QWidget* widget, const QByteArray& key)
{
    setKey(widget, "toolTipKey", key, showToolTip);
}

void shareKeysWithMenus(QLineEdit* field)
{
    watch(field, [field](QEvent* event) {
        const bool isPress = event->type() == QEvent::KeyPress;
        if (!isPress && event->type() != QEvent::ShortcutOverride) return false;
        const auto* key = static_cast<QKeyEvent*>(event);
        const int letter = key->key();
        // Ctrl together with Alt is left alone, since it is the AltGr of some keyboards and types
        // characters.
        const bool hasControl = (key->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) == Qt::ControlModifier;
        if (!hasControl || letter < Qt::Key_A || letter > Qt::Key_Z) return false;
        const bool redoes = letter == Qt::Key_Y || (letter == Qt::Key_Z && key->modifiers() & Qt::ShiftModifier);
        // Undo and redo belong to the field only while it has something to undo or redo; otherwise
        // they go to the menus.
        const bool isTaken = redoes                ? field->isRedoAvailable()
                             : letter == Qt::Key_Z ? field->isUndoAvailable()
                                                   : QStringLiteral("ACVX").contains(QChar(letter));
        if (isTaken && !redoes) return false;
        // Accepting a ShortcutOverride makes Qt deliver the key to the field instead of triggering
        // a shortcut. An ignored one leaves it to the menus: Ctrl+B, or Ctrl+Z in a field without
        // changes.
        event->setAccepted(isTaken);
        if (isTaken && isPress) field->redo(); // Qt knows only one of the two shortcuts
        return true;
    });
}

void selectWhole(QLineEdit* field)
{
    // Whether nothing was typed or clicked since the field got the keys, or since Return.
    const auto isUntouched = std::make_shared<bool>(false);
    // The keyboard focus goes to the proxy if there is one, so focus and keys are watched there,
    // but the mouse on the field itself. Both watchers share the flag, hence the shared pointer.
    watch(field->focusProxy() ? field->focusProxy() : field, [=](QEvent* event) {
        if (event->type() == QEvent::FocusIn) *isUntouched = true;
        if (event->type() == QEvent::KeyPress) {
            const int key = static_cast<QKeyEvent*>(event)->key();
            *isUntouched = key == Qt::Key_Return || key == Qt::Key_Enter;
        }
        return false;
    });
    const auto sinceDouble = std::make_shared<QElapsedTimer>();
    watch(field, [=](QEvent* event) {
        if (!field->isEnabled()) return false; // it would look as if it took the keys
        // The third press of a triple click is swallowed like the double click, so that the field
        // can't replace the selection just made.
        const bool isThird = event->type() == QEvent::MouseButtonPress && sinceDouble->isValid() &&
                             !sinceDouble->hasExpired(QApplication::doubleClickInterval());
        // Only the end of a click comes after the keys in any case: a floating palette gets them from the system.
        const bool ends = event->type() == QEvent::MouseButtonRelease && std::exchange(*isUntouched, false);
        const bool isDouble = event->type() == QEvent::MouseButtonDblClick;
        if (isDouble) sinceDouble->start();
        if (isDouble || (ends && !field->hasSelectedText())) field->selectAll();
        return isDouble || isThird;
    });
}

StepSlider::StepSlider() : QSlider(Qt::Horizontal)
{
    setFocusPolicy(Qt::NoFocus);
    setTickPosition(TicksBelow);
    setPageStep(1);
    // During a drag only changing is sent, and moved_ remembers that changed is still due. Without
    // a drag, both follow at once.
    connect(this, &QSlider::valueChanged, [this](int position) {
        emit changing(position);
        moved_ = isSliderDown();
        if (!moved_) emit changed(value());
    });
    // A handle that was pressed and released without moving reports nothing.
    connect(this, &QSlider::sliderReleased, [this] {
        if (std::exchange(moved_, false)) emit changed(value());
    });
}

void StepSlider::showValue(std::optional<int> value)
{
    // A refresh from outside must not pull the handle away from the user in mid-drag.
    if (isSliderDown()) return;
    const QSignalBlocker quiet(this);
    setValue(value.value_or(minimum()));
    // Going from no value to the minimum, or back, leaves the position as it is, so the slider
    // wouldn't repaint by itself although its handle appears or vanishes.
    if (hasValue_ != value.has_value()) update();
    hasValue_ = value.has_value();
}

void StepSlider::mousePressEvent(QMouseEvent* event)
{
    if (hasValue_ || event->button() != Qt::LeftButton) return QSlider::mousePressEvent(event);
    QStyleOptionSlider option;
    initStyleOption(&option);
    const int handle = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this).width();
    // The handle's centre goes to the pointer, so its width is taken off the range. In a slider
    // 110 wide from 0 to 10, with a handle of 10, a click at 55 gives 50 of 100, which is 5.
    const int position = QStyle::sliderValueFromPosition(
        minimum(), maximum(), event->position().toPoint().x() - handle / 2, width() - handle, option.upsideDown);
    // showValue is silent, so both signals are sent by hand. They also come when the click hits
    // the minimum, where the hidden position doesn't change.
    showValue(position);
    emit changing(position);
    emit changed(position);
}

void StepSlider::paintEvent(QPaintEvent* event)
{
    if (hasValue_) return QSlider::paintEvent(event);
    QPainter painter(this);
    QStyleOptionSlider option;
    initStyleOption(&option);
    // Without a value the handle is left out, so that no position looks chosen.
    option.subControls = QStyle::SC_SliderGroove | QStyle::SC_SliderTickmarks;
    style()->drawComplexControl(QStyle::CC_Slider, &option, &painter, this);
}

ColorButton::ColorButton()
{
    setFocusPolicy(Qt::NoFocus);
    setIconSize({24, 18});
    showColor(nullptr);
    connect(this, &QToolButton::clicked, this, &ColorButton::openPalette);
}

void ColorButton::showColor(sDEObject* color)
{
    // The object is stored even if the picture stays the same, because two colour objects can look
    // alike.
    color_ = color;
    // Palettes are refreshed for every frame of a drag, and a new icon would be painted each time.
    const QPixmap picture = getColorPixmap(color, iconSize().width(), iconSize().height());
    if (std::exchange(shown_, picture.toImage()) != picture.toImage()) setIcon(picture);
}

void ColorButton::openPalette()
{
    sDEObject* palette = de::memberNamed(application_, L"default_palette");
    if (!palette) return;
    const QPointer alive(this);
    // Lives on the heap because runMenu deletes it.
    auto* picker = new ColorPicker(palette, color_, this);
    sDEObject* picked = nullptr;
    connect(picker, &ColorPicker::colorHovered, this, &ColorButton::hovered);
    connect(picker, &ColorPicker::colorPicked, [&](sDEObject* color) { picked = color; });
    runMenu(picker, mapToGlobal(rect().bottomLeft()));
    // Also sent with null when nothing was picked, so that receivers can end what they began on
    // hovered. The button itself may be gone by now, in which case nothing is sent.
    if (alive) emit finished(picked);
}

RichTextView::RichTextView()
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setContextMenuPolicy(Qt::NoContextMenu);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // A click on a link only emits a signal; the view doesn't navigate away from its text.
    setOpenLinks(false);
    viewport()->setAutoFillBackground(false);
}

QVariant RichTextView::loadResource(int type, const QUrl& name)
{
    // Pictures are looked up by name among the program's own; other kinds of resource stay empty.
    return type == QTextDocument::ImageResource ? pictureNamed(name.toString()) : QVariant();
}

void openInBrowser(const QUrl& link)
{
    // The temporary string lives until the end of this statement, so the pointer is valid only
    // during the call.
    DEProcessClassMessage(names::application_window, names::open_url_in_default_browser,
                          link.toString().toStdWString().data());
}

void runMenu(QMenu* menu, QPoint place)
{
    const QPointer alive(menu); // the command may end the window that it belongs to
    menu->exec(place);
    // If the command has already deleted the menu, the guarded pointer is null and the delete does
    // nothing.
    delete alive;
}

} // namespace deqt
