/*
 * Changes the layout flags in a document's values and has the workspace laid out again, and maps
 * the pages setting to such flags.
 */
#include "window-layout.h"

#include <zyvde-document.h>
#include <zyvde-views.h>

using namespace names;

namespace zyv {

void setLayoutFlags(sDEObject* document, unsigned mask, unsigned flags)
{
    DEDocumentValues values{};
    DEProcessMessage(document, get_document_values, &values);
    // Bits outside the mask stay: 5 with mask 6 and flags 2 gives 1 | 2 = 3.
    values.layoutFlags = static_cast<int>((values.layoutFlags & ~mask) | flags);
    DEProcessMessage(document, set_document_values, &values);
    DEUpdateWorkspaceLayout update{true, false, 0, 0};
    DEProcessMessage(document, update_workspace_layout, &update);
}

void fitWindow(sDEObject* document, unsigned what)
{
    const unsigned flags = what | DE_LAYOUT_FIT_WIDTH | DE_LAYOUT_FIT_HEIGHT;
    // The first call does the fitting; the second clears the same flags again.
    setLayoutFlags(document, flags, flags);
    setLayoutFlags(document, flags, 0);
}

unsigned arrangementOf(std::wstring_view pagesLayout)
{
    if (pagesLayout == L"horizontal_pages_layout") return DE_LAYOUT_ONE_ROW;
    return pagesLayout == L"two_pages_layout" ? +DE_LAYOUT_TWO_PER_ROW : 0;
}

} // namespace zyv
