#include "menu-handler.h"

#include "ground/color-picker.h"
#include "ground/resources.h"
#include "window.h"

#include <QApplication>
#include <QInputDialog>
#include <QKeyEvent>
#include <QTimer>

using namespace names;

namespace deqt {

namespace {

constexpr int deepestMenu = 16; // a document can bring a menu that contains itself

// While a text is edited, these entries of the menu bar do what their keys do there.
struct TextCommand {
    int entry;
    QKeyCombination key;
    bool needsSelection = false;
};
constexpr TextCommand text_commands[] = {
    {edit_cut_menu, Qt::CTRL | Qt::Key_X, true}, {edit_copy_menu, Qt::CTRL | Qt::Key_C, true},
    {edit_paste_menu, Qt::CTRL | Qt::Key_V},     {edit_delete_menu, Qt::Key_Delete, true},
    {select_all_menu, Qt::CTRL | Qt::Key_A},     {edit_undo_menu, Qt::CTRL | Qt::Key_Z},
    {edit_redo_menu, Qt::CTRL | Qt::Key_Y}};

bool send(QWidget* editor, QEvent::Type type, const TextCommand& command)
{
    QKeyEvent key(type, command.key.key(), command.key.keyboardModifiers());
    key.ignore();
    QApplication::sendEvent(editor, &key);
    return key.isAccepted();
}

// Null when the entry is the document's business.
const TextCommand* textCommandOf(const sDEObject* menu, QWidget* editor)
{
    const auto found = std::ranges::find(text_commands, DEGetID(menu), &TextCommand::entry);
    const bool isTaken = editor && found != std::end(text_commands) && send(editor, QEvent::ShortcutOverride, *found);
    return isTaken ? found : nullptr;
}

sDEObject* menuOf(const QAction* action)
{
    return action->data().value<sDEObject*>();
}

void showState(QAction* action, unsigned state)
{
    action->setEnabled(!(state & DEMenuGrayed));
    action->setVisible(!(state & DEMenuHidden));
    action->setCheckable(state & DEMenuChecked);
    action->setChecked(state & DEMenuChecked);
}

QList<QKeySequence> shortcutsOf(const DEMenuInfo& info)
{
    QList<QKeySequence> shortcuts;
    for (const QString& text : stringValue(info.accelerator).split('|', Qt::SkipEmptyParts)) shortcuts << text;
    return shortcuts;
}

} // namespace

// ---------------------------------------------------------------------------------------------- building

MenuHandler::MenuHandler(sDEObject* target, QWidget* top) : QObject(top), target_(target) {}

MenuHandler::~MenuHandler()
{
    for (const QPointer<QMenu>& menu : submenus_) delete menu;
}

MenuHandler* MenuHandler::createMenuBarHandler(sDEObject* target, sDEObject* root, QMenuBar* bar)
{
    std::unique_ptr<MenuHandler> handler(new MenuHandler(target, bar));
    handler->setObjectName("menuBarHandler");
    return handler->createMenu(root, bar, 0) ? handler.release() : nullptr;
}

MenuHandler* MenuHandler::createPopupMenuHandler(sDEObject* target, sDEObject* root, QWidget* parent)
{
    auto popup = std::make_unique<QMenu>(parent);
    auto* handler = new MenuHandler(target, popup.get());
    handler->setObjectName("popupMenuHandler");
    handler->watch(popup.get());
    return handler->createMenu(root, popup.get(), 0) && popup.release() ? handler : nullptr;
}

bool MenuHandler::createMenu(sDEObject* menu, QWidget* into, int depth)
{
    DEMenuInfo info{};
    DE_REQUIRE(depth < deepestMenu && DEProcessMessage(menu, get_menu_info, &info) == 1, false);
    const QString text = stringValue(info.text);
    const de::Objects entries = elementsOf(menu, submenus, names::menu);
    const bool isSeparator = info.state & DEMenuSeparator;
    if (!isSeparator && text.isEmpty() && !info.image)
        return std::ranges::all_of(entries, [&](sDEObject* entry) { return createMenu(entry, into, depth + 1); });

    QMenu* submenu = nullptr;
    if (!isSeparator && !entries.empty() && !(submenu = createSubmenu(menu, info, depth))) return false;
    QAction* action = submenu ? submenu->menuAction() : new QAction(this);
    into->addAction(action);
    action->setSeparator(isSeparator);
    if (isSeparator) return true;
    action->setObjectName(nameOf(menu));
    action->setData(QVariant::fromValue(menu));
    action->setText(text);
    action->setIcon(getIcon(info.image));
    action->setShortcuts(shortcutsOf(info));
    // An entry that stands in two menus shows its keys in both, but Qt obeys no key that two actions claim.
    if (!action->shortcut().isEmpty() && findChild<QAction*>(action->objectName()) != action)
        action->setShortcutContext(Qt::WidgetShortcut);
    if (popup() || into == top()) showState(action, info.state);
    connect(action, &QAction::hovered, this, [this, menu] { highlight({menu, nullptr}); });
    if (!submenu) connect(action, &QAction::triggered, this, [this, menu] { activate({menu, nullptr}); });
    return true;
}

QMenu* MenuHandler::createSubmenu(sDEObject* menu, const DEMenuInfo& info, int depth)
{
    const de::Objects entries = elementsOf(menu, submenus, names::menu);
    const QString first = nameOf(entries.front());
    QMenu* submenu = nullptr;
    if (first == "color_popup_menu") {
        sDEObject* palette = memberNamed(entries.front(), "default_palette");
        DE_REQUIRE(palette, nullptr);
        submenus_ << (submenu = createColorMenu(menu, palette, info.data));
    } else if (first == "font_family_popup_menu" || first == "font_size_popup_menu") {
        submenus_ << (submenu = createFontMenu(menu, first == "font_size_popup_menu"));
    } else {
        submenus_ << (submenu = new QMenu(top()));
        for (sDEObject* entry : entries)
            if (!createMenu(entry, submenu, depth + 1)) return nullptr;
    }
    watch(submenu);
    return submenu;
}

QMenu* MenuHandler::createColorMenu(sDEObject* menu, sDEObject* palette, sDEObject* selected)
{
    auto* picker = new ColorPicker(palette, selected, top());
    connect(picker, &QMenu::aboutToShow, this, [=, this] {
        if (const auto value = valueOf(menu)) picker->setSelectedColor(value->data);
    });
    connect(picker, &ColorPicker::colorHovered, this, [=, this](sDEObject* color) { highlight({menu, color}); });
    connect(picker, &ColorPicker::colorPicked, this, [=, this](sDEObject* color) { activate({menu, color}); });
    return picker;
}

// The choice travels in the string that is the menu's data. The list is made when it is first opened, since finding
// all fonts takes a while.
QMenu* MenuHandler::createFontMenu(sDEObject* menu, bool ofSizes)
{
    auto* list = new QMenu(top());
    list->setObjectName(ofSizes ? "font_size_popup" : "font_family_popup");
    const auto add = [=, this](const QStringList& choices) {
        for (const QString& choice : choices)
            list->addAction(QString(choice).replace('&', "&&"), this, [=, this] {
                sDEObject* data = DEGetAttributeElement(menu, menu_data, 0);
                const QString value = ofSizes ? QString::number(FontDialog::getSizeFromString(choice)) : choice;
                DEProcessMessage(data, set_string_value, value.toStdWString().data());
                activate({menu, data});
            });
    };
    connect(list, &QMenu::aboutToShow, this, [=, this] {
        if (list->isEmpty()) {
            add(ofSizes ? FontDialog::getFontSizes() : FontDialog::getCommonFontFamilies());
            list->addSeparator();
            if (!ofSizes) add(FontDialog::getFontFamilies());
        }
        const auto value = valueOf(menu);
        QString current = stringValue(value ? value->data : nullptr);
        if (ofSizes && !current.isEmpty()) current = FontDialog::getStringFromSize(current.toInt());
        for (QAction* action : list->actions())
            if (!action->isSeparator())
                showState(action, cleanMenuString(action->text()) == current ? +DEMenuChecked : 0);
    });
    return list;
}

// ---------------------------------------------------------------------------------------------- while it is open

void MenuHandler::watch(QMenu* menu)
{
    connect(menu, &QMenu::aboutToShow, this, [this, menu] { showStates(menu); });
    connect(menu, &QMenu::aboutToHide, this, [this, menu] {
        highlight({});
        // Shortcuts must get through whatever the state was when the menu was last seen.
        if (popup()) return;
        for (QAction* action : menu->actions()) {
            action->setVisible(true);
            action->setEnabled(true);
        }
    });
}

std::optional<DEMenuValue> MenuHandler::valueOf(sDEObject* menu) const
{
    DEMenuValue value{menu, nullptr, 0};
    return menu && DEProcessMessage(target_, get_menu_value, &value) > 0 ? std::optional(value) : std::nullopt;
}

// Where the next letter goes, unless that is for the figure: into a field that has the keys, into the text that is open
// in the document, or into the calculator.
QWidget* MenuHandler::openEditor() const
{
    DEWindowCreationData area{};
    sDEObject* document = popup() ? nullptr : de::askObject(target_, get_active_document);
    if (!document || DEProcessMessage(document, get_screen_window, &area) != 1) return nullptr;
    QWidget* focus = QApplication::focusWidget();
    if (focus && focus != area.parent && focus->testAttribute(Qt::WA_InputMethodEnabled)) return focus;
    if (area.parent->focusProxy()) return area.parent->focusProxy();
    auto* calculator = top()->window()->findChild<QWidget*>("expressionEdit");
    return calculator && calculator->isVisible() ? calculator : nullptr;
}

void MenuHandler::showStates(QMenu* menu) const
{
    QWidget* editor = openEditor();
    const bool isTextSelected = editor && !editor->inputMethodQuery(Qt::ImCurrentSelection).toString().isEmpty();
    for (QAction* action : menu->actions())
        if (const TextCommand* command = textCommandOf(menuOf(action), editor))
            showState(action, command->needsSelection && !isTextSelected ? +DEMenuGrayed : 0);
        else if (const auto value = valueOf(menuOf(action))) {
            showState(action, value->state);
            if (de::isA(value->data, color)) action->setIcon(getColorPixmap(value->data, 12, 12));
        }
}

void MenuHandler::highlight(DEMenuActivated entry)
{
    if (entry.menu == lit_.menu && entry.value == lit_.value) return;
    DEMenuActivated before = std::exchange(lit_, entry);
    if (before.menu) DEProcessMessage(target_, notify_menu_dehighlighted, &before);
    if (entry.menu) DEProcessMessage(target_, notify_menu_highlighted, &entry);
}

// The number travels in the string that is the menu's data, and is that of the active page at first.
sDEObject* MenuHandler::askForPage(sDEObject* menu) const
{
    const auto value = valueOf(menu);
    const auto last = static_cast<int>(de::membersOf(de::askObject(target_, get_active_document), page).size());
    if (!value || !last) return nullptr;
    bool confirmed = false;
    const QString title = cleanMenuString(textNamed("document_goto_page_menu_string")).remove(u'…');
    const int number = QInputDialog::getInt(top()->window(), title, QString("1 – %1").arg(last),
                                            stringValue(value->data).toInt(), 1, last, 1, &confirmed);
    if (!confirmed) return nullptr;
    DEProcessMessage(value->data, set_string_value, QString::number(number).toStdWString().data());
    return value->data;
}

void MenuHandler::activate(DEMenuActivated entry)
{
    highlight({});
    QWidget* editor = openEditor();
    if (const TextCommand* inText = textCommandOf(entry.menu, editor)) {
        send(editor, QEvent::KeyPress, *inText);
        return;
    }
    const int command = DEGetID(entry.menu);
    if (command == file_exit_menu) return QTimer::singleShot(0, top()->parentWidget()->window(), &QWidget::close);
    if (command == file_close_menu && insideModalLoop()) return;
    const QPointer<MenuHandler> alive(this); // menus are made anew when documents come and go
    if (command == document_goto_page_menu && !entry.value && (!(entry.value = askForPage(entry.menu)) || !alive))
        return;
    const bool takesTime = command == edit_undo_menu || command == edit_redo_menu;
    if (takesTime) QApplication::setOverrideCursor(Qt::WaitCursor);
    DEProcessMessage(target_, notify_menu_activated, &entry);
    if (takesTime) QApplication::restoreOverrideCursor();
}

} // namespace deqt
