// What the front end puts on the clipboard or into a drag, and how it reads that back.
#pragma once

#include "zyvde-windows.h"

#include <QMimeData>

#include <functional>
#include <memory>

class QDropEvent;

namespace deqt {

inline constexpr char ownTextFormat[] = "application/x-zyvtext", qtTextFormat[] = "application/x-qrichtext";
inline constexpr char layoutFormat[] = "tavro3d/layout", figureFormat[] = "tavro3d/figure",
                      documentFormat[] = "application/tavro3d", interObjectFormat[] = "tavro3d/interobj";

// Rich text as plain text, as Qt's rich text without the marks of live items, and as it is. QClipboard::setMimeData
// takes it over with release().
DE_EXPORT std::unique_ptr<QMimeData> createTextMimeSource(const QString& markup);
// The markup under one of the two text formats; null when the source doesn't offer it.
DE_EXPORT QString RichTextDecode(const QMimeData* source, const char* format);

// All that a clipboard object holds, for a drag; null when it holds nothing that can travel.
DE_EXPORT std::unique_ptr<QMimeData> createDragData(sDEObject* clipboard);
// An object without an owner that answers for the source as a clipboard does.
DE_EXPORT de::OwnedObject createDEClipboardObject(const QMimeData* source);

// Hands a drag or a drop to `receive` as an input event, and accepts it when that clears the event's dragData. The data
// is `own`, for a drag that began in the same widget, or else that of the event. Files are only offered; once they are
// taken and dropped, qApp gets a QFileOpenEvent for each.
void offerDrop(QDropEvent& drop, DEInputEvent event, sDEObject* own, const std::function<void(DEInputEvent&)>& receive);

} // namespace deqt
