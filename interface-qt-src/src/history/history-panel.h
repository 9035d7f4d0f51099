// The construction in words, beside a document's window: the text with its options, and copying and printing it.
#pragma once

#include "history-view.h"

#include "zyvde-objects.h"

class QCheckBox;
class QPrinter;
class QScrollBar;
class QToolButton;

namespace deqt {

class DE_EXPORT DocumentHistory : public QWidget {
  public:
    explicit DocumentHistory(QWidget* parent = nullptr);

    // Null lets go of the document, which must happen before that is destroyed.
    void setDocument(sDEObject* document);
    // 1 when the text is another than before. It costs next to nothing when it isn't, or while the panel is hidden.
    int refresh();
    // The place of the dock that holds the panel, in the object's settings. 1 when there is one.
    int serialize(sDEObject* settings) const;
    int parse(sDEObject* settings);

    void slotCopy() const;
    bool print(QPrinter& printer) const; // as it is set up

    QSize sizeHint() const override { return {240, 100}; }

  protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void showEvent(QShowEvent*) override { refresh(); }
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent* event) override;

  private:
    using Option = int DEHistoryValues::*;
    // All that the picture of the text depends on.
    struct Shown {
        std::wstring markup;
        QFont font;
        de::Objects highlighted, selected; // only compared
        bool operator==(const Shown&) const = default;
    };

    QWidget* makeConfigPanel();
    void showConfigPanel(bool shown);
    void fitScrollBar();
    void toggle(Option option);
    void change(const DEHistoryValues& values);
    void slotFont();
    void slotPrint();
    QString html() const;

    DocumentHistoryView* view_;
    QScrollBar* scrollBar_;
    QToolButton* toggleButton_;
    QCheckBox *showHiddenBox_, *syntheticBox_;
    QWidget* configPanel_;
    Shown shown_;
};

} // namespace deqt
