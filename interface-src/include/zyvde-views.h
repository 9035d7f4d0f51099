// Pages and what stands on them, as the windows and the tools see them: the records of their messages, of the layout of
// the workspace, and of drawing and picking it. Pages and views are measured in centimetres, boxes in device pixels,
// both with y downwards.
#pragma once

#include "zyvde-base.h"
#include "zyvde-interface-names.h"

// ---------------------------------------------------------------------------------------------- pages

struct DEPageInfo {
    double width, height;
    int number; // -1: none yet
    sDEObject *visibleLayer, *hiddenLayer;
    int animationState; // a DEAnimationState
};
namespace de {

// All zero for anything but a page.
inline DEPageInfo pageInfoOf(sDEObject* page)
{
    DEPageInfo info{};
    DEProcessMessage(page, names::get_page_info, &info);
    return info;
}

} // namespace de

// ---------------------------------------------------------------------------------------------- views and widgets

inline constexpr int DE_NB_MAX_VIEW_LAYERS = 10;

// The data of set_view_attributes, where null and 0 leave an attribute as it is.
struct DEViewAttributes {
    sDEObject* layers[DE_NB_MAX_VIEW_LAYERS];
    int nLayers;
    sDEObject* background_color;
    sDEObject* auto_rotate;
};

struct DEViewAttributeValues {
    int layers[DE_NB_MAX_VIEW_LAYERS];
    int nLayers;
    DEColor background_color;
};

struct DEViewInfo {
    DEViewValues values;
    DEViewAttributes attributes;
    DEViewAttributeValues attrValues;
};

// The data of get_gview3_info. Matrices are stored as OpenGL stores them, column after column.
struct DEGView3Info {
    DEViewInfo view;
    sDEObject *projection, *clipping, *surfaceClipping, *optics;
    double projectionMatrix[16], clippingMatrix[16], surfaceClippingMatrix[16], lensMatrix[16];
};

struct DETViewInfo {
    DEWidgetValues values;
    sDEObject *text, *backgroundColor, *frameColor;
    DEFontInfo defaultFont; // the family stays the view's own
    DEColor backgroundColorValue, frameColorValue;
};

struct DELightValues {
    float position[4], ambient[4], diffuse[4], specular[4];
};

// ---------------------------------------------------------------------------------------------- layout

// The data of get_elements_layout: the receiver adds the boxes of what it holds to `parent`.
struct DEElementsLayout {
    DEBoxHierarchy* parent;
    double scaleX, scaleY; // pixels per centimetre
};

enum DELayoutFlags : unsigned {
    DE_LAYOUT_FIT_WIDTH = 0x01, // of the given page or view
    DE_LAYOUT_FIT_HEIGHT = 0x02,
    DE_LAYOUT_ALONE = 0x04, // only the given page or view
    DE_LAYOUT_ONE_ROW = 0x08,
    DE_LAYOUT_TWO_PER_ROW = 0x10, // without these two: one column
    DE_LAYOUT_ACTIVE_PAGE = 0x20, // in a document's values: its window gives the active page or view
    DE_LAYOUT_ACTIVE_VIEW = 0x40
};
// Among a document's "doc_settings": the flags of what filled its window when it was saved, or 0.
inline constexpr wchar_t DEWindowFitKey[] = L"doc_settings/window_fit";

struct DEDocumentWorkspaceLayout {
    unsigned flags;
    double resolutionX, resolutionY; // pixels per centimetre
    double width, height;            // of the window; written: of the whole workspace
    double offsetX, offsetY;         // written: how far to scroll to centre the view, the page or everything
    double scale;                    // written when it is fitted
    double margin;                   // centimetres around and between the pages
    sDEObject *page, *view;          // to show alone, to fit or to centre; the view wins
    DEBoxHierarchy* root;            // written; the sender frees it with DEDestroyBoxHierarchy
};

// ---------------------------------------------------------------------------------------------- drawing and picking

enum DERenderFlags : unsigned {
    DE_RENDER_NO_GRID = 0x01,
    DE_RENDER_NO_FRAMES = 0x02,
    DE_RENDER_WHITE_PAGES = 0x04,
    DE_RENDER_NO_TEXTS = 0x08, // of text views
    DE_RENDER_NO_ACTIVE_PAGE = 0x10,
    DE_RENDER_NO_HIGHLIGHT = 0x20,
    DE_RENDER_NO_SELECTION = 0x40,
    DE_RENDER_NO_LOCKS = 0x80
};

// A pick asks for a square of this many pixels with the pointer in its middle.
inline constexpr int DE_PICK_BOX_SIZE = 5;

// The data of glrender_document_workspace: paints the boxes in the current OpenGL context, or picks in them.
struct DERenderDocumentWorkspace {
    DEBoxHierarchy* node;  // drawn with its children and the siblings that follow it
    double scaleX, scaleY; // pixels per centimetre at zoom 1
    double zoom;
    double originX, originY; // where the parent of `node` begins in the window
    double viewportOffsetX, viewportOffsetY;
    int clipX, clipY, clipWidth, clipHeight; // the part of the window that is asked for
    int windowHeight;
    DEPickVector* pickVector; // null to paint
    unsigned flags;           // DERenderFlags
};

// Pixels of an OpenGL context, whose rows count upwards.
struct DERectRef {
    int x, y, width, height;
    bool operator==(const DERectRef&) const = default;
};

struct DEGLRenderView {
    DEBoxHierarchy* node; // the box of the view; for a widget that of its page
    double scaleX, scaleY, zoom;
    DEPickVector* pickVector;
    unsigned flags;
    DERectRef viewport;  // the part of the box that is painted, or the square around the pointer
    double left, bottom; // where the whole box begins, in the same pixels
};
