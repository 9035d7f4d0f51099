// What a cut through a solid leaves of the drawings on it.
#pragma once

#include "device.h"
#include "zyvde-objects.h"

#include <map>

namespace de {

// Takes away what was drawn on a part that is cut off, and answers where the rest ends.
std::map<sDEObject*, std::vector<Section>> removeCutOff(Objects& shown);
// What a label stands at; the label itself for a number that was put aside, which can still be read.
sDEObject* carrierOf(sDEObject* object);

} // namespace de
