// Pages as pictures, for export and for the previews of documents.
#pragma once

#include <zyvde-objects.h>

namespace zyv {

// A bitmap of the page, fitted into a square when that has a side; null when it can't be drawn.
de::OwnedObject drawPage(sDEObject* document, sDEObject* page, int dotsPerInch, int side = 0);

} // namespace zyv
