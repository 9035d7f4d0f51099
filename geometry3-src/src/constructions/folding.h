// A polyhedron that opens to a net: what its construction keeps, and how the pointer folds it.
#pragma once

#include "frame/construction.h"

namespace de {

struct Folding {
    NetFoldingContext3 context; // how far every hinge is open
    // The name of the face that stays where it is, if that isn't the one on which the polyhedron was built.
    std::optional<int> fixed;
};

// Answers process_manipulator_input.
int foldByPointer(sDEObject* relation, DEProcessManipulatorInput& input);

} // namespace de
