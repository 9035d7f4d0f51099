// The inside of a text handle, and the operations on it that the files of the text kernel share.
#pragma once

#include "text-document.h"
#include "text-kernel.h"

struct DE_EXPORT sTKHandle {
    static constexpr unsigned live_tag = 0xCAE3ECA5;

    unsigned tag = live_tag;
    sDEObject* const owner;
    deqt::TKEditor* editor = nullptr;

    explicit sTKHandle(sDEObject* object) : owner(object) {}

    const std::wstring& markup() const { return markup_; }
    bool setMarkup(std::wstring markup); // false when it is the same
    // Live items ask for their values before the text is used again.
    void invalidate() { layoutValid_ = false; }
    // The markup is read before the text is used again.
    void forget() { isRead_ = layoutValid_ = false; }
    bool layoutValid() const { return layoutValid_; }

    // Up to date with the markup, or with the editor while there is one.
    deqt::TextDocument& update();
    // As it was last used. A text that is never shown has none until somebody asks.
    deqt::TextDocument& document();
    // A copy made from the markup, which no editor has a hand in.
    deqt::TextDocument& stored();

  private:
    std::wstring markup_;
    std::unique_ptr<deqt::TextDocument> document_, stored_;
    bool isRead_ = false, layoutValid_ = false;
};

namespace deqt {

inline bool isText(const sTKHandle* text)
{
    return text && text->tag == sTKHandle::live_tag;
}

// The drawing area of the window that shows an object; null without one.
QWidget* screenWindowOf(sDEObject* object);

// With what its live items and formulas show at this moment; empty when a live item can't be read.
QString makeHtmlString(sDEObject* owner, QString markup);
QString makeCopyString(sDEObject* owner, QString markup);
QString makeStringWithValues(sDEObject* owner, QString markup);

// `mode` is an EditMode or the id of a live item; `object` is the view in which the text is shown.
int TKIEditText(sTKHandle& text, sDEObject* object, int mode, QPoint point);
// 1 when the edit was taken over, 2 when it was and is empty, else 0. A value that its object refuses stays open, to be
// mended; `keep` false closes any editor.
int TKIEndEdit(sTKHandle& text, bool keep);
// The same with an editor that stays open; -1 for a value that was refused.
int TKIKeepEdit(sTKHandle& text);

} // namespace deqt
