// The editor of one line. Over a view it is out of sight, and edits the name of a label or a part of a value there.
// Attached to a text with TKIAttachEditor it is a visible field, which shows a formula with its indices.
#pragma once

#include "editor.h"

#include <QBasicTimer>
#include <QLineEdit>

namespace deqt {

class DE_EXPORT ZyvLineEdit : public QLineEdit, public TKEditor {
  public:
    explicit ZyvLineEdit(QWidget* parent = nullptr);

    void tkSetText(const QString& text, int cursor);
    QWidget* widget() override { return this; }
    QString tkGetText() override { return text(); }
    bool tkHasTextChanged() const override { return isModified(); }
    void tkKept() override { setModified(false); }
    int tkRedoAll() override;
    void tkInsertText(const QString& markup) override;
    void mirror(TextDocument& document) override;

  protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

  private:
    bool isAttached() const { return mText && !mObject; }
    void changed();
    double pixelRatio() const { return isAttached() ? 1 : area_->devicePixelRatioF(); }
    std::optional<QPointF> corner() const;
    int positionAt(QPoint point, bool strict) const;
    bool takeMouse(QEvent& event);

    QString composing_;            // what an input method hasn't committed yet
    std::optional<QString> shown_; // the markup that the document has from here
    int anchor_ = -1;              // where the mouse began to select
    int scroll_ = 0;               // of an attached field: 0 or negative
    QPoint origin_;                // of the text in an attached field
    QBasicTimer blinking_;
    bool showsCaret_ = true;
};

} // namespace deqt
