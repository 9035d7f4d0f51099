// What keys do while a tool builds: letters name what was clicked last, Backspace takes back a click, Escape the whole
// construction and then the tool, and Return finishes what can be finished.

#include "document/document.h"

#include "zyvde-commands.h"

using namespace names;

namespace de {

namespace {

// The status of a key that went into a name, or 0.
int typeName(Document& document, const DEKeyEvent& key)
{
    sDEObject* named = document.namedBy(key);
    if (!named) return DEInputNotTaken;
    const bool isInProgress = std::ranges::count(document.created, named);
    const bool hadName = getNameLabel(named);
    if (!document.processLabelInputEvent(named, key, isInProgress)) return DEInputNotTaken;
    document.endLifting(); // Shift was pressed for a capital letter, not to lift the next point
    if (key.kind == DEReturnKey) document.send(request_mouse_move_event); // shows what the next one does
    // A corner of a solid on which something is built was hidden there. With a name it can be seen and dragged.
    if (isA(named, point3) && getNameLabel(named)) setState(named, DENoDisplay, false);
    if (!isInProgress) return DEInputEdited;
    // A new name is a step of the construction, and goes with it.
    if (sDEObject* name = hadName ? nullptr : getNameLabel(named)) {
        for (sDEObject* made : {name, DEGetControllingRelation(name)}) {
            setState(made, DENoSerialize);
            document.created.push_back(made);
        }
        document.pushToolState();
    }
    return DEInputTaken;
}

// Gives up the lifting of a point, or else the construction, or else the tool.
void escape(Document& document)
{
    if (document.isLifting()) {
        document.endLifting();
    } else {
        const bool wasIdle = document.inputs.empty();
        document.putClicksAside();
        if (wasIdle) document.send(activate_tool);
    }
    document.send(request_mouse_move_event);
}

} // namespace

std::optional<int> Document::processConstructorKey(const DEKeyEvent& key)
{
    if (key.kind == DEEscapeKey) {
        escape(*this);
        return DEInputTaken;
    }
    if (const int status = typeName(*this, key)) return status;
    switch (key.kind) {
    case DEBackspaceKey:
        takeBackClick();
        expectNameOfClicked();
        return DEInputTaken;
    case DEReturnKey: return std::nullopt;
    case DEDeleteKey:
        // Whoever has selected something meanwhile sees it selected.
        if (!selection().empty()) {
            DEMenuActivated command{DEGetMemberByID(object, edit_delete_menu), nullptr};
            send(notify_menu_activated, &command);
        }
        return DEInputTaken;
    // The window would choose another tool with an arrow key.
    default: return toolStates.empty() ? DEInputNotTaken : DEInputTaken;
    }
}

} // namespace de
