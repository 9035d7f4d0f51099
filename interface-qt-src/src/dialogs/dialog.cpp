/*
 * Ties each kind of modal dialog to a class of the engine, and holds helpers that other dialogs
 * use too. registerDialogClass makes one class per row of dialog_kinds. When an object of it is
 * created, DialogFrame::build makes the widget and links the two, and run_modal_dialog then
 * reaches the dialog's own run. That one calls isAccepted, which executes the dialog and keeps its
 * window info. A dialog can be destroyed while it runs, so pointers to it are guarded across exec.
 */
#include "dialogs/dialog.h"

#include "ground/conversions.h"
#include "ground/form.h"
#include "windows/window.h"
#include "zyvde-class.h"

#include <QApplication>
#include <QBoxLayout>
#include <QPointer>
#include <QPushButton>

using namespace names;

namespace deqt {

Dialog* makeSettingsDialog();
Dialog* makeTemplateDialog();
Dialog* makeViewDialog();
Dialog* makeToolbarDialog();

struct DialogKind {
    int id;
    const char *name, *titleKey;
    Dialog* (*make)();
};

// The class keeps a pointer to its row as its family, so the rows must live as long as the
// program.
constexpr DialogKind dialog_kinds[] = {
    {settings_dialog, "SettingsDialogUI", "settings_dialog_title_string", makeSettingsDialog},
    {template_selection_dialog, "TemplateSelectionDialogUI", "tsd_caption_string", makeTemplateDialog},
    {view_selection_dialog, "ViewSelectionDialogUI", "view_selection_dialog_title_string", makeViewDialog},
    {toolbar_configuration_dialog, "ToolbarConfigurationDialogUI", "toolbar_configuration_dialog_title_string",
     makeToolbarDialog},
};

// The handlers of the engine's messages. It is a friend of Dialog so that build can set object_.
struct DialogFrame {
    static int build(sDEObject* object, const DialogKind& kind, sDEObject* creator)
    {
        const std::optional<QWidget*> parent = parentWindowFor(creator);
        // No value at all is a failure, while a null widget is a valid answer and gives a dialog
        // without a parent.
        DE_REQUIRE(parent, -1);
        Dialog* dialog = kind.make();
        // Has to come before anything that calls application(), which asks object_ for its owner.
        // So a dialog's constructor can't use the application yet.
        dialog->object_ = object;
        // The flags are passed along because setParent with a parent alone would clear them and
        // turn the window into an embedded child.
        dialog->setParent(*parent, dialog->windowFlags());
        dialog->setObjectName(kind.name);
        setTextKey(dialog, kind.titleKey);
        setWidget(object, dialog);
        return 1;
    }

    static int run(sDEObject* object, void* data)
    {
        auto* dialog = static_cast<Dialog*>(widgetOf(object));
        // A dialog that is already on the screen can't be run a second time.
        DE_REQUIRE(dialog && dialog->application() && !dialog->isVisible(), -1);
        return dialog->run(data);
    }

    static int setTitle(sDEObject* object, const wchar_t* title)
    {
        DE_REQUIRE(title && widgetOf(object), -1);
        widgetOf(object)->setWindowTitle(toQString(title));
        return 0;
    }
};

int registerDialogClass()
{
    // Stops at the first class that can't be registered and then answers 0.
    return std::ranges::all_of(dialog_kinds, [](const DialogKind& kind) {
        return de::registerClass(
                   de::Class<de::NoRep, DialogKind>{.id = kind.id,
                                                    .parent = names::window,
                                                    .family = &kind,
                                                    .messages = {{notify_creation, DialogFrame::build},
                                                                 {run_modal_dialog, DialogFrame::run},
                                                                 {set_window_title, DialogFrame::setTitle}}}) > 0;
    });
}

bool Dialog::isAccepted()
{
    DEProcessMessage(object_, load_window_info, application());
    // Comes after the stored window info, so the size follows the contents.
    adjustSize();
    const QPointer alive(this);
    const int answer = exec();
    // Must come before object_ is used again. The window info is saved after Cancel as well.
    if (!alive) return false;
    DEProcessMessage(object_, save_window_info, application());
    return answer == Accepted;
}

int runAndDelete(QDialog* dialog)
{
    const QPointer alive(dialog);
    const int answer = dialog->exec();
    // Null if the dialog went with its parent, and deleting null does nothing.
    delete alive;
    return answer;
}

QWidget* frontWindow(QWidget* otherwise)
{
    QWidget* running = QApplication::activeModalWidget();
    return running ? running : otherwise;
}

QPushButton* makeButton(const char* name, const char* textKey)
{
    auto* button = make<QPushButton>(name, textKey);
    button->setAutoDefault(false);
    return button;
}

void addButtonRow(QDialog* dialog, QBoxLayout* rows, std::initializer_list<QPushButton*> own)
{
    auto* row = make<QWidget>("layoutDialogButtons");
    QPushButton *cancel = makeButton("buttonCancel", "cancel_button_string"),
                *ok = makeButton("buttonOk", "ok_button_string");
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    for (QPushButton* button : own) layout->addWidget(button);
    layout->addStretch();
    layout->addWidget(cancel);
    layout->addWidget(ok);
    rows->addWidget(row);
    // As no button made by makeButton is an auto default, Return means OK whichever of them has
    // the focus.
    ok->setDefault(true);
    QObject::connect(cancel, &QPushButton::clicked, dialog, &QDialog::reject);
    QObject::connect(ok, &QPushButton::clicked, dialog, &QDialog::accept);
}

} // namespace deqt
