// The document's side of the menus: finding the row of an entry, previews while the pointer rests on one, and the
// context menu of an object.

#include "commands.h"

#include "editing/copy-paste.h"
#include "tools/arrow-tool.h"

#include "zyvde-windows.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

const MenuCommands* const all_commands[] = {&edit_commands, &page_commands, &view_commands, &style_commands};

// What hangs at the pointer goes along to another page, and nobody hides it. Any other command finds it put down.
constexpr int commands_while_placing[] = {document_goto_previous_page_menu, document_goto_next_page_menu,
                                          document_goto_page_menu, edit_hide_show_menu};

const MenuEntry* findEntry(const sDEObject* entry)
{
    for (const MenuCommands* commands : all_commands)
        if (const auto row = std::ranges::find(commands->entries, DEGetID(entry), &MenuEntry::id);
            row != commands->entries.end())
            return &*row;
    return nullptr;
}

int getMenuValue(Document& document, DEMenuValue& asked)
{
    const MenuEntry* row = findEntry(asked.menu);
    if (!row || !row->state) return DEProcessMessage(asked.menu, get_menu_value, &asked);
    asked.state = row->state(document, asked.menu);
    asked.data = DEGetAttributeElement(asked.menu, menu_data, 0);
    return 1;
}

// A preview changes the document without a step for undo, and ends by going back to the last step.
int menuHighlighted(Document& document, const DEMenuActivated& chosen, bool highlighted)
{
    DEGraphicAttributesInfo style;
    DEViewAttributes looks{};
    looks.background_color = menuResultColorMenu(chosen, document_view_background_color_menu);
    if (!readStyleEntry(chosen, style) && !looks.background_color) return 0;
    if (highlighted) document.settle(); // what is in hand belongs to the state that comes back
    if (!highlighted)
        document.steps.withdraw();
    else if (looks.background_color)
        document.send(set_view_attributes, &looks);
    else
        setSelectionAttributes(document.selection(), style);
    document.send(refresh_window);
    return 1;
}

// ---------------------------------------------------------------------------------------------- context menu

// The one that the arrow would take.
sDEObject* objectUnderPointer(const DEProcessManipulatorInput& input)
{
    constexpr int whole_objects[] = {DEPickPoint, DEPickCurve, DEPickText, DEPickSurface, DEPickNamedObject};
    const std::span picks = entriesOf(input.event);
    for (const DEPickInfo& pick : picks)
        if (std::ranges::count(whole_objects, pick.type) ||
            (pick.type == DEPickVertex && ArrowCandidate(input, static_cast<int>(&pick - picks.data())).object))
            return pick.objects[0];
    return nullptr;
}

// An object that isn't selected is the selection for the time of its menu.
int tryLaunchPopupMenu(Document& document, const DEProcessManipulatorInput& input)
{
    const DEInputEvent& event = *input.event;
    sDEObject* clicked = event.modifiers & DE_MODIFIER_SECONDARY ? objectUnderPointer(input) : nullptr;
    DEPopupContextMenu popup{event.x, event.y, DEGetMemberByID(document.object, document_context_menu)};
    if (!clicked || !popup.menu) return 0;
    clearDocumentSet(document.object, DELayoutSelectionSet); // or Delete would take a view
    const bool wasSelected = document.isInSet(DESelectionSet, clicked);
    if (!wasSelected) {
        clearDocumentSet(document.object, DESelectionSet);
        insertInDocumentSet(document.object, DESelectionSet, clicked);
    }
    showStyles(document);
    document.send(popup_context_menu, &popup);
    // The command has run by now, and the object may be gone: only the set is asked.
    if (!wasSelected && document.sizeOfSet(DESelectionSet) == 1 && document.isInSet(DESelectionSet, clicked))
        clearDocumentSet(document.object, DESelectionSet);
    return 1;
}

int takeClick(sDEObject* object, const DEProcessManipulatorInput& input)
{
    if (!input.event || input.event->kind != DEClickEvent) return DEInputNotTaken;
    tryLaunchPopupMenu(*documentOf(object), input);
    return DEInputTaken;
}

// ---------------------------------------------------------------------------------------------- messages

int activate(sDEObject* object, const DEMenuActivated& chosen)
{
    const int answer = menuActivated(*documentOf(object), chosen);
    // Whoever runs the task queue learns from this that there is something new to show.
    if (answer == 1) DEScheduleOperate(object);
    return answer;
}

int highlight(sDEObject* object, int message, const DEMenuActivated& chosen)
{
    return menuHighlighted(*documentOf(object), chosen, message == notify_menu_highlighted);
}

Objects selectionOf(const sDEObject* object)
{
    return documentOf(object)->selection();
}

bool getPrecision(sDEObject* object, int& out)
{
    const std::optional<int> common = getSelectionNumber(selectionOf(object), get_number_precision);
    out = common.value_or(out);
    return common.has_value();
}

int copyToClipboard(sDEObject* object, const DECopyToClipboard& request)
{
    if (!request.clipboard) return -1;
    return request.type == DEClipboardDocument &&
           copyDocumentObjectsToClipboard(object, request.object, request.clipboard);
}

} // namespace

int menuActivated(Document& document, const DEMenuActivated& chosen)
{
    const MenuEntry* row = findEntry(chosen.menu);
    if (!std::ranges::count(commands_while_placing, DEGetID(chosen.menu))) document.settle();
    if (row && row->run) return row->run(document, chosen);
    if (DEGraphicAttributesInfo style; readStyleEntry(chosen, style)) {
        setSelectionAttributes(document.selection(), style);
        return finish(document);
    }
    for (const MenuCommands* commands : all_commands)
        for (const MenuChoice& row : commands->choices)
            if (sDEObject* meant = menuResultChoiceMenu(chosen, row.suffix, row.replacement))
                return row.run(document, meant);
    return 0;
}

int reportFailure(const Document& document, const wchar_t* key, const wchar_t* file)
{
    std::wstring why;
    appendStringValue(document.object, key, why);
    setStringArg(why, 0, file);
    DEMessageBoxData box{0, DEOkButton, DEWarningBox, 0, why.c_str()};
    document.tellOwner(run_message_box_dialog, &box);
    return 0;
}

const SharedAnswers menu_answers{
    {get_menu_value, [](sDEObject* object, DEMenuValue& asked) { return getMenuValue(*documentOf(object), asked); }},
    {notify_menu_activated, activate},
    {notify_menu_highlighted, highlight},
    {notify_menu_dehighlighted, highlight},
    {query_manipulator_accepted_events, DE_ACCEPT_SECONDARY_POINTER},
    {process_manipulator_input, takeClick},
    {get_graphic_attributes_info,
     [](sDEObject* object, DEGraphicAttributesInfo& info) {
         return getSelectionAttributes(selectionOf(object), info);
     }},
    {set_graphic_attributes_info,
     [](sDEObject* object, const DEGraphicAttributesInfo& info) { setSelectionAttributes(selectionOf(object), info); }},
    {get_selection_numerical_precision, getPrecision},
    {set_selection_numerical_precision,
     [](sDEObject* object, const int& digits) {
         return setSelectionNumber(selectionOf(object), set_number_precision, digits);
     }},
    {get_target_net,
     [](sDEObject* object, sDEObject*& net) {
         net = getTargetNet(*documentOf(object));
         return net != nullptr;
     }},
    {copy_to_clipboard, copyToClipboard},
};

} // namespace de
