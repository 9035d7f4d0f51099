// Undo keeps a snapshot of the whole document as it was after the last edit. The next edit is compared with it, and the
// two differences, forward and backward, make a step. The same snapshot takes back a preview.

#include "construction.h"

using namespace names;

namespace de {

namespace {

// Whatever would change the document later without anybody editing it must happen now, or it turns up as a step of its
// own: the figure is computed, and new objects take over their default styles, as they do when they are first drawn.
OwnedTree takeSnapshot(const Document& document)
{
    sDEObject* tip = memberNamed(document.object, L"tooltip_view");
    for (sDEObject* passing :
         {tip, DEGetAttributeElement(tip, in_text, 0), memberNamed(document.object, L"doc_settings")})
        setState(passing, DENotForUndo);

    DEProcessTasks(0);
    DEGraphicAttributesValues looks{};
    for (sDEObject* member : membersOf(document.object)) {
        const int state = DEGetObjectStateBits(member, DENoDisplay | DENoSerialize | DENotForUndo);
        if (state & (DENoSerialize | DENotForUndo)) continue;
        if (!DEGetID(member)) DEAssignID(member); // a step finds its objects by their ids
        if (!state && isA(member, gobject) && !isA(member, gstyle))
            DEProcessMessage(member, get_graphic_attributes_values, &looks);
    }
    DEProcessTasks(0);
    // The host refreshes its windows when the queue has run, and finds it empty now.
    document.tellOwner(refresh_active_document_window);
    return OwnedTree(DESerializeObjectForUndo(document.object));
}

// 1 with the step from one snapshot to the other, 0 when they are equal.
int compare(const OwnedTree& older, const OwnedTree& newer, Document::Step& step)
{
    sDETreeRep *forward = nullptr, *backward = nullptr;
    const int status = DEBuildDeltaTrees(older.get(), newer.get(), &forward, &backward);
    step.redoTree.reset(forward);
    step.undoTree.reset(backward);
    return status;
}

// What comes back has no links yet, and only its links tell which relation computes it.
bool applyChanges(Document& document, const OwnedTree& changes)
{
    ++document.revision;
    Objects touched;
    if (DEParseObjectForUndo(changes.get(), document.object, DEObjectStreamToVector(touched)) < 0) return false;
    // The step holds the traces as they were: what it moves leaves no copies.
    const Objects tracers = membersOf(document.object, trace_of_object3);
    for (sDEObject* relation : tracers) setState(relation, DENoOperate);
    // Until its relation has computed it, a plane that was read has another frame. Its labels would seem to be out of
    // view, and move.
    Objects labels = membersOf(document.object, label_of_plane3);
    std::ranges::copy(membersOf(document.object, label_of_subplane3), std::back_inserter(labels));
    for (sDEObject* relation : labels) setState(relation, DENoOperate);
    for (sDEObject* member : touched) DEScheduleUpdateLinks(member);
    for (sDEObject* member : touched) DEScheduleUpdateActivity(member);
    DEProcessTasks(0);
    for (sDEObject* member : touched) {
        if (sDEObject* relation = DEGetControllingRelation(member)) DEScheduleOperate(relation);
        DEScheduleOperate(member);
    }
    DEProcessTasks(0);
    for (sDEObject* relation : labels) resume(relation);
    DEProcessTasks(0);
    for (sDEObject* relation : tracers) setState(relation, DENoOperate, false);
    return true;
}

template <class Test> void dropElements(sDETreeRep* parent, Test test)
{
    for (sDETreeRep** place = &parent->child; *place;) {
        if (test(**place)) {
            const OwnedTree dropped(*place);
            *place = std::exchange(dropped->next, nullptr);
        } else
            place = &(*place)->next;
    }
}

void dropActiveLayout(sDETreeRep& document)
{
    dropElements(&document,
                 [](const sDETreeRep& element) { return element.name == active_page || element.name == active_view; });
}

void showDirty(Document& document, bool dirty)
{
    if (std::exchange(document.dirty, dirty) != dirty) document.send(set_window_title);
}

// Steps that only turned or zoomed a view don't count.
bool differsFromFile(const Document& document)
{
    if (document.savedUndoDepth < 0) return true;
    const int ahead = document.getUndoStackSize() - document.savedUndoDepth;
    const std::span steps(ahead > 0 ? document.undoList : document.redoList);
    return std::abs(ahead) > std::ssize(steps) ||
           std::ranges::any_of(steps.last(std::abs(ahead)), &Document::Step::isEdit);
}

void clearRedo(Document& document)
{
    const int depth = document.getUndoStackSize();
    if (document.savedUndoDepth > depth) document.savedUndoDepth = differsFromFile(document) ? -1 : depth;
    document.redoList.clear();
}

// Moves steps from one list to the other. The state that is reached is always the one after the last step of the undo
// list, which therefore tells whether to stop.
int takeSteps(Document& document, int count, std::vector<Document::Step>& from, std::vector<Document::Step>& to,
              OwnedTree Document::Step::*tree)
{
    int taken = 0;
    const int pageBefore = DEGetID(document.activePage);
    while (count > 0 && !from.empty()) {
        to.push_back(std::move(from.back()));
        from.pop_back();
        // Changes hold the active page only when the step went to another one.
        document.turnToPage(DEGetMemberByID(document.object, to.back().page));
        if (!applyChanges(document, to.back().*tree)) return -1;
        ++taken;
        if (document.undoList.empty() || !document.undoList.back().chained) --count;
    }
    document.ensureActiveView();
    document.ensureActivePage();
    if (document.undoSnapshot) document.undoSnapshot = takeSnapshot(document);
    showDirty(document, differsFromFile(document));
    document.send(replay_construction_quit);
    document.updateLayout();
    // Of a page that comes in place of another one its beginning is shown.
    if (DEGetID(document.activePage) != pageBefore || document.pageInSight() != document.activePage)
        document.scrollLayout(document.activePage, DEScrollToPage);
    return taken;
}

// The clicks of a construction; the calculator takes back its own.
bool hasClicks(const Document& document)
{
    return !document.toolStates.empty() && !isA(document.activeTool, expression_tool);
}

int operateStack(Document& document, const DEDocumentStackInfo& request)
{
    if (request.which != DEUndoStack && request.which != DERedoStack) return -1;
    // What is under way belongs to no step yet, and undo takes that back first: the last click, or the drag.
    const bool undoes = request.which == DEUndoStack;
    if (undoes && hasClicks(document)) {
        document.takeBackClick();
        document.send(request_mouse_move_event);
        return 1;
    }
    if (document.clearManipulationData() >= DEInputEdited && document.recoverLastState() == 1 && undoes) return 1;
    // A text that was written since the last undo leaves nothing to redo.
    if (!undoes) {
        document.settle();
        if (document.redoList.empty()) return 0;
    }
    const int depth = document.getUndoStackSize();
    document.resetDocumentState();
    // A new text of which nothing was left has gone with its editor.
    if (undoes && document.getUndoStackSize() < depth) return 1;
    return undoes ? document.undo(request.count) : document.redo(request.count);
}

int clearStack(Document& document, const int& which)
{
    if (which == DERedoStack) {
        clearRedo(document);
        return 1;
    }
    if (which != DEUndoStack) return -1;
    document.savedUndoDepth = document.dirty ? std::max(document.savedUndoDepth - document.getUndoStackSize(), -1) : 0;
    document.undoList.clear();
    return 1;
}

int getStackSize(const Document& document, DEDocumentStackInfo& request)
{
    if (request.which != DEUndoStack && request.which != DERedoStack) return -1;
    return request.count = request.which == DERedoStack
                               ? document.getRedoStackSize()
                               : document.getUndoStackSize() + (hasClicks(document) || document.manipulationData);
}

} // namespace

void Document::beginStepHere()
{
    if (!undoSnapshot) return;
    dropActiveLayout(*undoSnapshot);
    writeActiveLayout(*undoSnapshot);
}

int Document::markRecoveryState(bool setDirty, bool stopPoint)
{
    OwnedTree snapshot = takeSnapshot(*this);
    if (!snapshot) return -1;
    if (!undoSnapshot) {
        undoSnapshot = std::move(snapshot);
        return 1;
    }
    Step step{{}, {}, !stopPoint, setDirty, DEGetID(activePage)};
    const int status = compare(undoSnapshot, snapshot, step);
    if (status < 0) Message(DEWarning) << L"An error occured during undo/redo operation.";
    // An edit that was begun in passing ends here, even when nothing was added to it.
    if (status == 0 && stopPoint && !undoList.empty()) undoList.back().chained = false;
    if (status <= 0) return status < 0 ? -1 : 0;
    ++revision;
    // Looking around leaves what can be redone, and the saved state with it.
    if (setDirty)
        clearRedo(*this);
    else if (savedUndoDepth > getUndoStackSize())
        ++savedUndoDepth;
    undoList.push_back(std::move(step));
    undoSnapshot = std::move(snapshot);
    if (setDirty) showDirty(*this, true);
    return 1;
}

int Document::recordEdit(int status, sDEObject* editor)
{
    if (status < DEInputEdited) return 0;
    // Looking at the figure from another side is nothing that the user must be asked to save.
    const bool onlyLooked = status == DEInputDragEnded && isA(editor, view);
    return markRecoveryState(!onlyLooked, status != DEInputEditedInPassing);
}

int Document::undo(int count)
{
    return takeSteps(*this, count, undoList, redoList, &Step::undoTree);
}

int Document::redo(int count)
{
    return takeSteps(*this, count, redoList, undoList, &Step::redoTree);
}

int Document::recoverLastState()
{
    if (!undoSnapshot) return -1;
    Step step{};
    const int status = compare(undoSnapshot, takeSnapshot(*this), step);
    if (status <= 0) return status < 0 ? -1 : 0;
    // The user goes on looking at the same page from the same side, and what moves by itself goes on moving. Only its
    // looks go back.
    dropActiveLayout(*step.undoTree);
    dropElements(step.undoTree.get(), [](const sDETreeRep& element) { return element.name == free_crystal_ball3; });
    const ObjectSet running = findRunning();
    for (sDETreeRep* element = step.undoTree->child; element; element = element->next) {
        const bool runs = running.contains(DEGetMemberByID(object, element->objectId));
        dropElements(element, [=](const sDETreeRep& part) {
            return part.name == auto_rotate || (runs && part.kind != 1 && part.name != id);
        });
    }
    if (!applyChanges(*this, step.undoTree)) return -1;
    updateLayout();
    return 1;
}

void Document::settle()
{
    sDEObject* dragged = manipulatorOwner;
    const int dragStatus = clearManipulationData();
    destroyHints();
    clearTooltip();
    applyToolState();
    recordEdit(dragStatus, dragged);
    DEProcessMessage(activeTool, keep_edit, nullptr);
}

int Document::resetDocumentState()
{
    sDEObject* dragged = manipulatorOwner;
    const int dragStatus = clearManipulationData();
    destroyHints();
    clearTooltip();
    clearToolState(true);
    verticalMode = false;
    recordEdit(dragStatus, dragged);
    return isA(activeTool, construction_tool) ? 1 : setActiveTool(nullptr);
}

// A change that is reported from outside is held by no step, so that no undo leads back to the saved state.
void Document::setDirty(bool isDirty)
{
    savedUndoDepth = isDirty ? -1 : getUndoStackSize();
    showDirty(*this, isDirty);
}

DocumentAnswers undoAnswers()
{
    return {
        {mark_document_recovery_state, [](Document& d) { return d.markRecoveryState(); }},
        {recover_last_document_state, [](Document& d) { return d.recoverLastState(); }},
        {operate_document_stack, operateStack},
        {clear_document_stack, clearStack},
        {get_document_stack_size, getStackSize},
        {reset_document_state,
         [](Document& d, const bool* goesOn) {
             if (!goesOn || !*goesOn) return d.resetDocumentState(), 0;
             d.settle();
             return d.send(request_mouse_move_event), 0; // brings the preview back
         }},
        {is_document_dirty, [](const Document& d) { return d.dirty; }},
        {set_document_dirty, [](Document& d, const int& isDirty) { d.setDirty(isDirty); }},
    };
}

} // namespace de
