// Pictures of a document without a window: for export, copy, print and preview.
#pragma once

#include "zyvde-views.h"
#include "zyvde-windows.h"

#include <QImage>
#include <QSurfaceFormat>

#include <functional>

namespace deqt {

// Desktop OpenGL with the functions of its first versions, which the views draw with.
QSurfaceFormat drawingFormat(int samples);

// Whether this machine gives such a context at all.
DE_EXPORT bool canDraw();

// Is told how many tiles are done, of how many, and answers false to cancel.
using Progress = std::function<bool(int done, int total)>;

// The layout as a picture without handles, highlights or tool tips; null when it was cancelled or can't be drawn. It is
// drawn `factor` times larger and reduced. `part` is what is wanted of it, unless that is all. The flags are further
// DERenderFlags.
DE_EXPORT QImage renderOffscreen(sDEObject* document, const DEDocumentWorkspaceLayout& layout, int factor,
                                 const Progress& progress = {}, const QRect& part = {}, unsigned renderFlags = 0);

// What print_to_bitmap does, but for filling the bitmap. The progress is shown over `parent`.
DE_EXPORT QImage renderDocumentImage(const DEPrintDocumentToBitmap& request, QWidget* parent = nullptr);

} // namespace deqt
