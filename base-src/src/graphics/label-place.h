// Where labels stand in a view and what they cover there, in its label coordinates.
#pragma once

#include "zyvde-base.h"

namespace de {

// At a place of its own in a view, and not beside its object?
bool isFixed(sDEObject* relation);

bool project(sDEObject* view, const DELabelAnchor& point, DELabelOffset& position);
DELabelOffset placeOf(const DEInputEvent& event);

// A view that shows the place of a label shows all of its text: at the border that makes way.
DELabelOffset placeOfWhole(sDEObject* label, sDEObject* view, const DELabelOffset& place);

} // namespace de
