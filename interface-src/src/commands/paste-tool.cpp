// The tool that lets what was just pasted follow the pointer. A click or Return puts it down, Escape takes it back.
//
// Pasting and placing are two steps of the document, and undo takes them as one.

#include "commands.h"

#include "../tools/selection-move.h"

#include "zyvde-tools.h"

using namespace names;

namespace de {

namespace {

struct PasteTool {
    std::unique_ptr<SelectionMove> move;
    sDEObject* document = nullptr; // while something is being placed
    bool editAfterwards = false;
};

// Another tool is chosen before the click: the objects stay, at the place where they were pasted.
int deactivate(PasteTool& rep)
{
    const bool hasMoved = rep.move != nullptr;
    sDEObject* left = rep.document;
    rep = {};
    if (hasMoved) DEProcessMessage(left, recover_last_document_state, nullptr);
    DEProcessMessage(left, mark_document_recovery_state, nullptr);
    return passOn;
}

bool openEditor(sDEObject* document, sDEObject* box)
{
    sDEObject* writing = DEGetMemberByID(document, text_tool);
    if (!writing || !isA(box, tview)) return false;
    DEProcessMessage(document, activate_tool, writing);
    insertInDocumentSet(document, DESelectionSet, box);
    DEOpenTextEditor request{box, DE_NO_TEXT_VIEW_ELEMENT, nullptr, 0, 0};
    DEProcessMessage(writing, open_text_editor, &request);
    return true;
}

int putDown(PasteTool& rep, sDEObject* document, const Objects& placed, bool isCancelled)
{
    const bool edits = rep.editAfterwards && placed.size() == 1;
    rep = {};
    DEProcessMessage(document, activate_tool, nullptr);
    if (isCancelled) {
        DEDocumentStackInfo back{DEUndoStack, 1};
        DEProcessMessage(document, mark_document_recovery_state, nullptr);
        DEProcessMessage(document, operate_document_stack, &back);
        return DEInputTaken;
    }
    insertInDocumentSet(document, DESelectionSet, placed);
    return edits && openEditor(document, placed[0]) ? DEInputEditedInPassing : DEInputEdited;
}

int takeInput(PasteTool& rep, DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    const DEInputEvent& real = *input.event;
    const bool isKey = real.kind == DEKeyInputEvent;
    if (isKey && real.key.kind != DEReturnKey && real.key.kind != DEEscapeKey) return DEInputNotTaken;

    // The objects under the pointer are those that are moving, so only the ray counts.
    DEInputEvent event = real;
    DEPickVector ray = real.pickVector ? *real.pickVector : DEPickVector{};
    ray.count = 0;
    if (real.pickVector) event.pickVector = &ray;
    DEProcessManipulatorInput own = input;
    own.event = &event;

    const Objects placed = documentSet(input.document, DESelectionSet);
    const bool goesOn = real.kind == DEMoveEvent || real.kind == DEDragStartEvent || real.kind == DEDragMoveEvent;
    if (goesOn && !placed.empty()) {
        const bool begins = !rep.move;
        if (begins) rep.move = SelectionMove::begin(placed, nullptr, own, SelectionMove::Placed);
        // A new text box comes to the pointer at once: it waits in the corner of the page, which may be out of sight.
        if (rep.move && (!begins || isA(placed[0], tview))) rep.move->move(placed, own);
        return DEInputTaken;
    }
    if (rep.move) rep.move->end(own);
    return putDown(rep, input.document, placed, isKey && real.key.kind == DEEscapeKey);
}

int getHelp(sDEObject* object, int message, void* request)
{
    sDEObject* arrow = DEGetMemberByID(object, arrow_tool);
    return arrow ? DEProcessMessage(arrow, message, request) : passOn;
}

constexpr int all_events = 0x3fff;

const Class<PasteTool> paste_tool_class{
    .id = paste_tool,
    .parent = tool,
    .birth = DENoSerialize,
    .messages = {{query_manipulator_accepted_events, all_events},
                 {process_manipulator_input, takeInput},
                 {set_paste_tool_values, [](PasteTool& rep, const bool& edits) { rep.editAfterwards = edits; }},
                 {notify_tool_deactivated, deactivate},
                 {get_tool_info, [](DEToolInfo& info) { info.keepSelection = 1; }},
                 {get_tool_help, getHelp}},
};

PasteTool* repOfTool(sDEObject* placing)
{
    return isA(placing, paste_tool) ? repOf<PasteTool>(placing, paste_tool) : nullptr;
}

} // namespace

void startPlacing(Document& document, bool editAfterwards)
{
    sDEObject* placing = DEGetMemberByID(document.object, paste_tool);
    PasteTool* rep = repOfTool(placing);
    document.markRecoveryState(true, !rep);
    if (!rep) return;
    document.setActiveTool(placing);
    *rep = {nullptr, document.object, editAfterwards};
    document.send(request_mouse_move_event);
}

void abandonPlacing(const Document& document)
{
    PasteTool* rep = repOfTool(DEGetMemberByID(document.owner, paste_tool));
    if (rep && rep->document == document.object) *rep = {};
}

int registerPasteToolClass()
{
    return registerClass(paste_tool_class);
}

} // namespace de
