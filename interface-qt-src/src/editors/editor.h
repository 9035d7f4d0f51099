// An editor as the text kernel sees it. It only takes keys and clicks: the text, with caret and selection, is drawn by
// whoever draws it anyway.
#pragma once

#include "text/text-kernel.h"

#include "zyvde-windows.h"

#include <QPointer>
#include <QWidget>

#include <optional>

namespace deqt {

class TextDocument;

// What is edited. Numbers above 0 are the ids of live items.
enum EditMode { WholeText = -1, LabelName = -2, Formula = -3 };

class DE_EXPORT TKEditor {
  public:
    int mInternalID = WholeText;
    int mPart = 0;                // of the live item's value; with a label's name, that of the number in the same line
    sDEObject* mObject = nullptr; // the view that shows the text; null for an attached editor
    sTKHandle* mText = nullptr;   // null once the editor is closed

    virtual ~TKEditor();
    virtual QWidget* widget() = 0;
    virtual QString tkGetText() = 0;
    virtual bool tkHasTextChanged() const = 0; // since it was opened, or last kept
    virtual void tkKept() = 0;
    virtual int tkRedoAll() = 0; // as TKRedoEdit answers
    virtual void tkInsertText(const QString& markup) = 0;
    // Makes the document show what the editor holds.
    virtual void mirror(TextDocument&) {}

    // Takes the keys of a drawing area, and watches its other events, until `detach`.
    void openOver(QWidget* area);
    void detach();

  protected:
    virtual void opened() {}
    sDEObject* engineDocument() const;
    void markDocumentChanged() const;
    std::optional<DEObjectLayoutInWindow> layoutOf(sDEObject* view) const;
    std::optional<DEObjectLayoutInWindow> layoutOfView() const { return layoutOf(mObject); }
    // The bottom left corner of a label, in the pixels of the drawing area. Nothing where the view doesn't show it.
    static std::optional<QPointF> cornerOf(sDEObject* label, const DEObjectLayoutInWindow& view);

    QPointer<QWidget> area_;
};

} // namespace deqt
