// The document as windows, palettes, tools and the host see it: the records of its messages, and of those that it sends
// to the application object. Input events and picks are in zyvde-base.h.
#pragma once

#include "zyvde-base.h"
#include "zyvde-interface-names.h"
#include "zyvde-objects.h"

// ---------------------------------------------------------------------------------------------- sets

enum DEDocumentSet {
    DEHighlightedSet, // under the pointer
    DESelectionSet,
    DEHintSet,            // shown for one event by the running tool
    DELayoutSelectionSet, // selected views and widgets
    DEPulsingSet,         // new objects, the step of a replay, free points; a window keeps drawing until it is empty
    DE_DOCUMENT_SET_COUNT
};

// The state bit of the objects in DEPulsingSet.
inline constexpr unsigned DEPulsing = 1u << 7;

// The data of all messages about sets; each reads what it needs.
struct DEDocumentSetInfo {
    int set; // a DEDocumentSet
    int count = 0;
    sDEObject* const* objects = nullptr;
    sDEObjectStream* stream = nullptr; // of get_document_set
};

// ---------------------------------------------------------------------------------------------- values, layout

// The data of get_document_values and set_document_values. The texts that it gives belong to the document.
struct DEDocumentValues {
    double displayScale;
    int layoutFlags;
    const wchar_t* fileVersion; // null unless a file gave one
    const wchar_t* documentText;
};

// The data of get_toolbars_info; null where there is none.
struct DEToolbarsInfo {
    sDEObject *defaultToolbar, *embeddedToolbar, *documentToolbar;
};

struct DEUpdateWorkspaceLayout {
    bool repaint, scroll;
    int x, y; // where to scroll
};

// The data of get_object_layout_in_window: the rectangle of an object in pixels, and the factors of the window.
struct DEObjectLayoutInWindow {
    sDEObject* object;
    double x, y, width, height;
    double zoom, scaleX, scaleY;
};

// Why a window is asked to scroll.
enum DEScrollLayoutMode {
    DEScrollToPage,
    DEScrollToPreviousPage,
    DEScrollToNextPage,
    DEScrollToRemainingPage,
    DEScrollToMovedPage,
    DEScrollToNewObject = 6
};

struct DEScrollToLayoutObject {
    sDEObject* object;
    int mode; // a DEScrollLayoutMode
};

// The data of change_view_definition: the view takes the camera of the source.
struct DEChangeViewDefinition {
    sDEObject *view, *source;
};

struct DEPopupContextMenu {
    int x, y;
    sDEObject* menu;
};

// The data of set_window_title, as the document sends it to its window.
struct DEWindowTitle {
    const wchar_t* title;
    bool modified;
};

// ---------------------------------------------------------------------------------------------- undo, replay

enum DEDocumentStack { DEUndoStack = 1, DERedoStack };

// The data of reset_document_state is null, or a true bool: then whoever types or constructs goes on, and what was
// typed so far is a step.

// The data of operate_document_stack, clear_document_stack and get_document_stack_size, which writes the count.
struct DEDocumentStackInfo {
    int which; // a DEDocumentStack
    int count = 0;
};

// Answers of process_input_event, and of tools to process_manipulator_input.
enum DEInputStatus {
    DEInputNotTaken,
    DEInputTaken,
    DEInputEdited,         // an edit is complete, and becomes an undo step
    DEInputEditedToolDone, // the same, and the default tool comes back
    DEInputDragEnded,      // the same; turning or zooming a view doesn't make the document count as changed
    DEInputEditedInPassing // the same, but undo and redo don't stop at this state
};

// The data of get_document_replay_construction_info. Step 0 shows nothing.
struct DEReplayConstructionInfo {
    int active, stepCount, index, playing;
};

enum DEReplayConstructionAction {
    DEReplayFirst,
    DEReplayPrevious,
    DEReplayNext,
    DEReplayLast,
    DEReplayMoveTo,
    DEReplayStartCycling,
    DEReplayStopCycling,
    DE_DOC_REPLAY_CONSTRUCTION_ACTION_COUNT
};

struct DEReplayConstructionActionData {
    int action; // a DEReplayConstructionAction
    int index = 0;
};

// ---------------------------------------------------------------------------------------------- editing, animation

// The data of process_label_input_event: a key for the name of an object, or for a label.
struct DEProcessLabelInputEvent {
    sDEObject* target;
    const DEKeyEvent* key;
};

struct DEDetectExistingDouble {
    sDEObject* object;
    sDEObject* found = nullptr; // written
};

struct DEEditionCoordinates {
    int isNewPoint;
    double x, y, z;
};

enum DEAnimationState { DEAnimationStopped, DEAnimationStarting, DEAnimationRunning };

struct DEDocumentAnimationData {
    int state; // a DEAnimationState
};

// ---------------------------------------------------------------------------------------------- the application

// The data of load_document_template. The sender destroys the document.
struct DELoadDocumentTemplate {
    const wchar_t* path;
    sDEObject* document = nullptr; // written
};

// The data of load_document_preview. The sender destroys the bitmap.
struct DELoadDocumentPreview {
    const wchar_t* path;
    sDEObject* bitmap = nullptr; // written
};

// ---------------------------------------------------------------------------------------------- functions

namespace de {

// A copy of one of the document's sets, oldest object first.
inline Objects documentSet(sDEObject* document, int set)
{
    Objects objects;
    DEObjectStreamToVector stream(objects);
    DEDocumentSetInfo info{.set = set, .stream = stream};
    DEProcessMessage(document, names::get_document_set, &info);
    return objects;
}
inline int documentSetSize(sDEObject* document, int set)
{
    DEDocumentSetInfo info{set};
    return DEProcessMessage(document, names::get_document_set_size, &info);
}
inline void clearDocumentSet(sDEObject* document, int set)
{
    DEDocumentSetInfo info{set};
    DEProcessMessage(document, names::clear_document_set, &info);
}
inline void insertInDocumentSet(sDEObject* document, int set, std::span<sDEObject* const> objects)
{
    DEDocumentSetInfo info{set, static_cast<int>(objects.size()), objects.data()};
    DEProcessMessage(document, names::insert_in_document_set, &info);
}
inline void insertInDocumentSet(sDEObject* document, int set, sDEObject* object)
{
    insertInDocumentSet(document, set, {&object, 1});
}
inline bool isInDocumentSet(sDEObject* document, int set, sDEObject* object)
{
    DEDocumentSetInfo info{set, 1, &object};
    return DEProcessMessage(document, names::is_in_document_set, &info) > 0;
}

// Commands and keys work on the page that the user sees, and scrolling alone makes none active. So whoever sends some
// calls this first. The document asks its window, which answers get_active_page with the page in sight.
inline void turnToPageInSight(sDEObject* document)
{
    DEProcessMessage(document, names::set_active_page, nullptr);
}

} // namespace de
