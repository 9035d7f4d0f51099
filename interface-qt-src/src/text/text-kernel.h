// What the rest of the front end may call of the text kernel, besides the base module's TK functions.
#pragma once

#include "zyvde-base.h"

#include <QString>

#include <memory>

class QPainter;

namespace deqt {

class TKEditor;

// Draws with the caller's painter, in that painter's font and colour until TKSetFont gives others. Ends with
// TKDestroyDevice.
DE_EXPORT sTKRenderDevice* TKICreateQtDevice(QPainter* painter);

// The text with the values that its live items have now, for other programs and for printing. 0 when it is empty.
DE_EXPORT int TKIGetHtmlString(sTKHandle* text, sDEOutStream* out);

// Markup of this text for the clipboard: live items name their object, and hold their value. Null for a label.
DE_EXPORT QString TKIGetCopyFromRender(sTKHandle* text, const QString& markup);
// Inserts such markup. A live item stays one when its object, which the clipboard lists, is still in this document.
// Any other becomes plain text.
DE_EXPORT int TKIPasteText(sTKHandle* text, const QString& markup);

// For an editor that its creator places and deletes.
DE_EXPORT int TKIAttachEditor(sTKHandle* text, TKEditor* editor);

// While it lives, texts are drawn as they are stored: without the caret and the selection of whoever is writing them.
class DE_EXPORT DrawingOnPaper {
  public:
    DrawingOnPaper();
    ~DrawingOnPaper();
    DrawingOnPaper(const DrawingOnPaper&) = delete;

  private:
    bool before_;
};

struct DestroyWithTextKernel {
    void operator()(sTKHandle* text) const { TKDestroyText(text); }
    void operator()(sTKRenderDevice* device) const { TKDestroyDevice(device); }
};
using OwnedText = std::unique_ptr<sTKHandle, DestroyWithTextKernel>;
using OwnedDevice = std::unique_ptr<sTKRenderDevice, DestroyWithTextKernel>;

} // namespace deqt
