// How pages lie in the window of a document.
#pragma once

#include <zyvde.h>

#include <string_view>

namespace zyv {

// Sets some of a document's layout flags, and lays its window out again.
void setLayoutFlags(sDEObject* document, unsigned mask, unsigned flags);
// Fits DE_LAYOUT_ACTIVE_VIEW or DE_LAYOUT_ACTIVE_PAGE into the window, and leaves scale and scroll bars to the user.
void fitWindow(sDEObject* document, unsigned what);
// The flags for a value of the setting "pages_layout".
unsigned arrangementOf(std::wstring_view pagesLayout);

} // namespace zyv
