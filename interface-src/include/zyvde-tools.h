// The tools and the construction history as windows and palettes see them: the records that travel with their messages.
// Records belong to their sender for the duration of the call.
#pragma once

#include "zyvde-document.h"

// ---------------------------------------------------------------------------------------------- every tool

// The data of get_tool_info. A tool named n is shown with the resources n_string and n_bitmap.
struct DEToolInfo {
    sDEObject* stringObject;
    sDEObject* bitmapObject;
    int keepSelection; // choosing the tool leaves the selection alone
};

struct DEToolHelp {
    sDEObject* bitmapObject; // written
    sDEObject* stringObject; // written
    sDEOutStream* help;
};

// ---------------------------------------------------------------------------------------------- text tool

// Where an editor starts when no element of the text was picked.
inline constexpr int DE_NO_TEXT_VIEW_ELEMENT = -1, DE_NO_LABEL_ELEMENT = -2;

struct DEOpenTextEditor {
    sDEObject* object; // whose place in the window the editor covers: the view of a label, or the text view
    int element;
    sDEObject* label; // null for a text view
    int x, y;         // of the pointer, in pixels from the text
};

namespace de {

// The user writes in a text box, from the end of its text. False for anything else.
inline bool writeIn(sDEObject* box)
{
    constexpr int far_away = 1 << 20;
    sDEObject *document = DEGetOwner(box), *writing = DEGetMemberByID(document, names::text_tool);
    if (!writing || !isA(box, names::tview)) return false;
    DEProcessMessage(document, names::activate_tool, writing);
    insertInDocumentSet(document, DESelectionSet, box);
    DEOpenTextEditor request{box, DE_NO_TEXT_VIEW_ELEMENT, nullptr, far_away, far_away};
    return DEProcessMessage(writing, names::open_text_editor, &request) == 1;
}

} // namespace de

// The data of text_tool_insert_object: a live item for the text that is being edited. The tool fills in the number
// behind "index=".
struct DETextToolInsertObject {
    sDEObject* object;
    const wchar_t* markup;
};

// ---------------------------------------------------------------------------------------------- expression tool

enum DEExpressionWindowField {
    DEExpressionText = 1,
    DEExpressionResult = 2,
    DEExpressionCursor = 4,
    DEExpressionResultEnabled = 8,
    DEExpressionEditMode = 16
};

// The data of update_expression_window_state. Only the fields that `mask` names are given.
struct DEUpdateExpressionWindowState {
    int mask; // of DEExpressionWindowField
    int cursorPosition;
    const wchar_t* expression;
    const wchar_t* result; // markup; without a value, plain words that say why there is none
    bool resultEnabled;    // the formula has a value, and can be put into the document
    bool editMode;         // it replaces one that is there already
};

enum DEExpressionWindowAction { DEExpressionTextChanged, DEExpressionCursorMoved };

struct DEExpressionWindowInput {
    int action; // a DEExpressionWindowAction
    const wchar_t* text;
    int cursorPosition;
    int marked = 0; // how many characters from the cursor on are selected; below 0 before it
};

// ---------------------------------------------------------------------------------------------- history

// The data of get_history_values and set_history_values. The font's family stays with whoever filled the record.
struct DEHistoryValues {
    int syntheticFilter;  // leave out free points that only define one object
    int hiddenFilter;     // leave out hidden objects
    int shortDescription; // names only
    DEFontInfo font;
    int wordWrap;
};

// Every mention of an object in the history is an element "<zvso id=code>". The code tells the object's id, and whether
// this is the object's own entry or it is named as an input of another.
enum DEHistoryMention { DEHistoryEntry = 0, DEHistoryParent = 'p' };

constexpr int DEHistoryCode(int objectId, int mention)
{
    return objectId * 256 + mention;
}
constexpr int DEHistoryObjectID(int code)
{
    return code >> 8;
}
constexpr int DEHistoryMentionOf(int code)
{
    return code & 0xFF;
}
