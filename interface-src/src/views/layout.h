// The tree of boxes that stands for pages, views and their handles in a window.
#pragma once

#include "zyvde-objects.h"
#include "zyvde-views.h"

namespace de {

// The answer to get_document_workspace_layout. False when there is nothing to show.
DE_EXPORT bool getWorkspaceLayout(sDEObject* document, DEDocumentWorkspaceLayout& layout);

// Lays out the views that stand on no page. False when there is none.
DE_EXPORT bool layoutOrphelinViews(sDEObject* document, DEElementsLayout& layout);

// Adds a box behind the other children of `parent`.
DEBoxHierarchy* appendBox(DEBoxHierarchy* parent, double x, double y, double width, double height, sDEObject* object);

} // namespace de
