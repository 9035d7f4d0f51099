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
// How a net lies on its page.
struct NetView {
    double turn = -1;          // in degrees, if it fits then; -1: as it fits best now, as in older documents
    bool showsOutside = false; // older documents show the side where the corners run counter-clockwise
};
bool renderGNetView3(sDEObject* view, sDEObject* net, const NetView& laid, const DEGLRenderView& request);
NetView layOnPage(sDEObject* net, const DEViewValues& size);
// A net is shown at its true size. Enlarges a page on which it would be cut off.
void enlargeToNet(sDEObject* net, double& width, double& height);
bool renderTView(sDEObject* view, const DEGLRenderView& request);
// How far the words of a text box reach from its left side, in centimetres. Only they have to stay on the page.
double widthOfWords(sDEObject* box);
// A box that is wider than its words is seen up to the end of its page, and further left when a value in it has grown.
// Answers whether that makes a difference.
bool keepOnPage(DEWidgetValues& box, double widthOfWords, double pageWidth);

} // namespace de
