// The tool that lets what was just pasted follow the pointer. A click or Return puts it down, Escape takes it back.
//
// Pasting and placing are two steps of the document, and each way to another page is one more. Undo takes all as one.

#include "commands.h"

#include "../tools/selection-move.h"
#include "editing/copy-paste.h"
#include "views/elements.h"

#include "zyvde-tools.h"

#include <algorithm>
#include <ranges>

using namespace names;

namespace de {

namespace {

struct PasteTool {
    std::unique_ptr<SelectionMove> move;
    sDEObject* document = nullptr; // while something is being placed
    bool editAfterwards = false;
    sDEObject* page = nullptr; // where it is
    std::vector<WeakObject> pasted;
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

// The user goes on where all has come to rest, and undo shows how it goes from there.
void stayOn(sDEObject* page, Document& document)
{
    document.turnToPage(page);
    for (Document::Step& step : document.undoList | std::views::reverse) {
        if (!step.chained) break;
        step.page = DEGetID(page);
    }
}

int putDown(PasteTool& rep, sDEObject* document, const Objects& placed, bool isCancelled)
{
    const bool edits = rep.editAfterwards && placed.size() == 1;
    if (rep.page && !isCancelled) stayOn(rep.page, *documentOf(document));
    rep = {};
    DEProcessMessage(document, activate_tool, nullptr);
    if (isCancelled) {
        DEDocumentStackInfo back{DEUndoStack, 1};
        DEProcessMessage(document, mark_document_recovery_state, nullptr);
        DEProcessMessage(document, operate_document_stack, &back);
        return DEInputTaken;
    }
    insertInDocumentSet(document, DESelectionSet, placed);
    return edits && writeIn(placed[0]) ? DEInputEditedInPassing : DEInputEdited;
}

// False when all stays where it is, as a figure does when no view would show it on the other page. A figure is pasted
// anew there, since it may stand on what its page had already, such as the ground.
bool goToPage(PasteTool& rep, sDEObject* target, const Objects& placed)
{
    Document& document = *documentOf(rep.document);
    const Objects held = elementsOf(target, views);
    const auto ownView = std::ranges::find_if(held, [](sDEObject* one) { return isA(one, gview3); });
    const bool hasFigure = std::ranges::any_of(placed, [](sDEObject* one) { return isA(one, gobject); });
    if (hasFigure && ownView == held.end()) return false;

    rep.move.reset();
    if (rep.pasted.empty()) {
        for (sDEObject* box : placed) moveWidgetInPage(document.object, box, target, 0, 0, false);
    } else {
        sDEObject* source = DEGetMemberByID(document.object, clipboard);
        Objects again;
        if (!pasteDynamicObjects(document.object, target, hasFigure ? *ownView : document.getSpaceView(), source,
                                 &again))
            return false;
        for (WeakObject& former : rep.pasted | std::views::reverse) {
            if (isA(former, widget)) moveWidgetInPage(document.object, former, nullptr, 0, 0, false);
            former.destroyObject();
        }
        rep.pasted.assign(again.begin(), again.end());
    }
    rep.page = target;
    document.markRecoveryState(true, false);
    return true;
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

    const bool goesOn = real.kind == DEMoveEvent || real.kind == DEDragStartEvent || real.kind == DEDragMoveEvent;
    Objects placed = documentSet(input.document, DESelectionSet);
    const bool hasJustCome = real.kind == DEClickEvent && !rep.move; // from a menu, without a move on the way
    if ((goesOn || hasJustCome) && !placed.empty()) {
        const std::optional<PlaceOnPage> pointer = placeOnPage(real);
        const bool changesPage = rep.page && pointer && pointer->page != rep.page;
        if (changesPage) {
            if (!goToPage(rep, pointer->page, placed)) return DEInputTaken;
            placed = documentSet(input.document, DESelectionSet);
        }
        const bool begins = !rep.move;
        if (begins) rep.move = SelectionMove::begin(placed, nullptr, own, SelectionMove::Placed);
        // A new text box comes to the pointer at once: it waits in the corner of the page, which may be out of sight.
        if (rep.move && (!begins || changesPage || isA(placed[0], tview))) rep.move->move(placed, own);
        if (goesOn) return DEInputTaken;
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

void startPlacing(Document& document, bool editAfterwards, const Objects& pasted)
{
    sDEObject* placing = DEGetMemberByID(document.object, paste_tool);
    PasteTool* rep = repOfTool(placing);
    document.markRecoveryState(true, !rep);
    if (!rep) return;
    document.setActiveTool(placing);
    *rep = {nullptr, document.object, editAfterwards, document.getActivePage(), {pasted.begin(), pasted.end()}};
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
