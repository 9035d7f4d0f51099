// Shows the construction in words, and lets the user point at objects through their names: the document gets the same
// events as from its drawing area, with the object already picked.
#pragma once

#include "text/text-kernel.h"

#include "zyvde-tools.h"

#include <QPointer>
#include <QWidget>

namespace deqt {

class DE_EXPORT DocumentHistoryView : public QWidget {
  public:
    explicit DocumentHistoryView(QWidget* parent = nullptr);

    // A document without a history gets one.
    void setDocument(sDEObject* document);
    sDEObject* document() const { return document_; }
    // Undo may take these away and bring others, so they are looked up for each use.
    sDEObject* history() const;
    virtual sTKHandle* text() const;

    DEHistoryValues getHistoryValues() const;
    void setHistoryValues(DEHistoryValues values) const;

    QSize textSize(int width) const;
    void setScrollOffset(int offset);
    // The text or its highlights may have changed.
    virtual void updateContents();

  protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

  private:
    struct Mention {
        sDEObject* object = nullptr;
        bool asksForParents = false;
    };
    Mention mentionAt(const QMouseEvent& mouse) const;
    void send(int kind, const QMouseEvent& mouse, sDEObject* object);
    void deliver(DEInputEvent event);

    sDEObject* document_ = nullptr;
    int scrollOffset_ = 0;
    QPointer<DocumentHistoryView> popup_;
};

} // namespace deqt
