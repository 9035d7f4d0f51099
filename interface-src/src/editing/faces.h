// What was drawn on the faces of a solid, and what becomes of it when another solid takes its place.
#pragma once

#include "zyvde-geometry3.h"
#include "zyvde-objects.h"
#include "zyvde-vectors.h"

namespace de {

// The corners of every face.
std::vector<std::vector<Vec>> facesOf(sMKNet3* solid);

struct DrawnOnFace {
    sDEObject* object;
    size_t face;
};
// What can be seen on a single face, in the order in which it is painted: first the faces that were picked out
// themselves, to be coloured for example, and points last.
std::vector<DrawnOnFace> drawnOnFaces(sDEObject* solid);

// The faces that were picked out, but for those that the part still has whole.
Objects facesNotOn(sDEObject* part, sDEObject* solid);
// What was drawn on a solid goes to its net, or back.
void moveDrawings(sDEObject* from, sDEObject* to);

} // namespace de
