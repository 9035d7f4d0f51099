// What was drawn on the faces of a solid, and what becomes of it when another solid takes its place.
#pragma once

#include "zyvde-objects.h"

namespace de {

// The faces that were picked out, to be coloured for example, but for those that the part still has whole.
Objects facesNotOn(sDEObject* part, sDEObject* solid);
// What was drawn on a solid goes to its net, or back.
void moveDrawings(sDEObject* from, sDEObject* to);

} // namespace de
