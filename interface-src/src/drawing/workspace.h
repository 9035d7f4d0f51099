// Painting and picking pages and views in the OpenGL context that is current.
#pragma once

#include "zyvde-views.h"

namespace de {

// The answer to glrender_document_workspace. False when a view could not be drawn; the others are drawn all the same.
DE_EXPORT bool renderWorkspaceNode(const DERenderDocumentWorkspace* request);

// The answer to glrelease_context_data: frees what drawing keeps in the current context.
DE_EXPORT void releaseGLContextData();

// The answers to glrender_view.
bool renderGView3(sDEObject* view, const DEGLRenderView& request);
bool canRenderGView3(sDEObject* view); // not without a lens, a camera or a layer, which a damaged file may lack
bool renderGNetView3(sDEObject* view, sDEObject* net, const DEGLRenderView& request);
// A net is shown at its true size. Enlarges a page on which it would be cut off.
void enlargeToNet(sDEObject* net, double& width, double& height);
bool renderTView(sDEObject* view, const DEGLRenderView& request);

} // namespace de
