// What the tools have in common.
#pragma once

#include "zyvde-class.h"
#include "zyvde-document.h"
#include "zyvde-tools.h"

namespace de {

// The id of a text of the language; 0 when no language has it.
inline int resourceID(const std::wstring& name)
{
    return std::max(DEGetStringIndex(name.c_str(), 0), 0);
}

inline void handOver(sDEObjectStream* stream, std::span<sDEObject* const> objects)
{
    if (stream)
        for (sDEObject* object : objects) stream->process(stream->context, object);
}

// Makes a new relation compute now, and follow its inputs from then on.
void startRelation(sDEObject* relation);
// Once the links are updated the relation computes from the successor.
void replaceInput(sDEObject* relation, sDEObject* former, sDEObject* successor);

// ---------------------------------------------------------------------------------------------- events

// The view under the pointer, if it is of this class.
inline sDEObject* viewAt(const DEInputEvent& event, int classId = names::view)
{
    return event.box && isA(event.box->object, classId) ? event.box->object : nullptr;
}

// ---------------------------------------------------------------------------------------------- labels

// Where the pointer is in the view under it.
inline DELabelOffset labelOffsetAt(const DEInputEvent& event)
{
    return {(event.layoutX - event.box->width / 2) * event.unitsPerPixelX,
            (event.box->height / 2 - event.layoutY) * event.unitsPerPixelY};
}

// Of a text that shows the value of its first object, this one: an angle has as many decimals as one that is measured.
std::wstring valueMarkup(sDEObject* value);

// Of a text that shows the coordinates or the equation of its first object, this one; empty when it has none.
std::wstring coordinatesMarkup(sDEObject* object);

// A label at a fixed place of a view that shows a value: its relation, and the label. Both null after a failure.
std::array<sDEObject*, 2> makeFreeLabel(sDEObject* view, sDEObject* value, DELabelOffset offset,
                                        const std::wstring& markup);

// Whether a number was typed, and not computed from other objects.
inline bool canTypeOver(sDEObject* number)
{
    wchar_t value[] = L"x";
    return DEProcessMessage(number, names::can_edit_text_facet, value) == 1;
}

// Says beside the label or text that what was typed there can't be used.
void showRefusal(DEProcessManipulatorInput& input, sDEObject* text);

// Lets the text tool edit the label or text view that a click hit, which becomes the selection. 1 when it does.
int editClickedText(sDEObject* textTool, sDEObject* clicked, int element, const DEInputEvent& event);
int editValue(sDEObject* textTool, sDEObject* label, sDEObject* view); // the first one in the label

} // namespace de
