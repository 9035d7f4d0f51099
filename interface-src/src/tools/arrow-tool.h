// The two halves of the arrow tool: pointing and clicking, and dragging.
#pragma once

#include "tool.h"
#include "weak-object.h"

namespace de {

// What a pick entry offers the arrow tool. A corner of a polygon or a solid is no object of the document; it is made
// here, and lasts as long as this record.
struct ArrowCandidate {
    sDEObject* object = nullptr; // null for what the tool passes over
    sDEObject* figure = nullptr; // the same, or what the corner belongs to
    std::vector<TemporaryObject> corner;

    ArrowCandidate(const DEProcessManipulatorInput& input, int index);
};

// Takes the start, the moves and the end of a drag.
int dragWithArrow(DEProcessManipulatorInput& input);

} // namespace de
