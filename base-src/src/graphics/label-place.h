// Where labels stand in a view and what they cover there, in its label coordinates.
#pragma once

#include "zyvde-base.h"

#include <optional>

namespace de {

struct LabelPlace {
    DELabelOffset anchor; // that the label follows, or the view's centre
    DELabelOffset text;   // its lower left corner, if the border lets it
    bool isWhole;         // the view shows the anchor, and so all of the text
    double depth;         // less for what is nearer
};
std::optional<LabelPlace> findLabelPlace(sDEObject* relation, sDEObject* view);

// At a place of its own in a view, and not beside its object?
bool isFixed(sDEObject* relation);

bool project(sDEObject* view, const DELabelAnchor& point, DELabelOffset& position);
DELabelOffset placeOf(const DEInputEvent& event);

// How far a label goes from where it stands alone.
DELabelOffset wayOf(sDEObject* label, sDEObject* view);

// Where a text begins that makes way at the border of the view.
DELabelOffset placeOfWhole(sDEObject* label, sDEObject* view, const DELabelOffset& place);

} // namespace de
