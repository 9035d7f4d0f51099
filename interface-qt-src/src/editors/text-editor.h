// The editor of a whole text: two tool bars above a text view. It works on the document that the view draws.
#pragma once

#include "editor.h"
#include "text-cursor.h"

#include <QHash>

class QComboBox;
class QKeyEvent;
class QMenu;
class QMouseEvent;
class QToolBar;
class QToolButton;

namespace deqt {

class DE_EXPORT ZyvTextEdit : public QWidget, public TKEditor {
  public:
    explicit ZyvTextEdit(QWidget* parent);

    QWidget* widget() override { return this; }
    QString tkGetText() override;
    bool tkHasTextChanged() const override;
    void tkKept() override;
    int tkRedoAll() override;
    void tkInsertText(const QString& markup) override;

    // The actions are named after their texts: "te_font_bold", "edit_cut".
    QAction* action(const char* name) const { return actions_.value(name); }
    QMenu* createPopupMenu();

  protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

  private:
    // text-editor-tools.cpp: actions, tool bars and the menu
    void opened() override;
    void addActions();
    void addFontBar();
    void addStyleBar();
    QMenu* createToolMenu();
    void updateActionsState();
    void editLink();
    void insertTool(sDEObject* tool);
    void copy();
    void paste();

    // text-editor.cpp: the frame, keys and the mouse
    TextDocument& document() const;
    double widthOfBox() const;
    QTextCursor& caret() const;
    void edit(const std::function<void(QTextCursor&)>& change);
    void restyle(const std::function<void(QTextCharFormat&)>& change);
    void type(const QString& text);
    void beginLine();
    void moved();
    bool claims(const QKeyEvent& key) const;
    bool takeKey(QKeyEvent& key);
    bool takeMouse(const QMouseEvent& mouse);
    bool isOnActivePage() const;
    void synchronizeLayout();
    void showCaret(const DEObjectLayoutInWindow& view);
    bool coversNumber(const QRect& bars) const;
    void updateLayout();

    QHash<QByteArray, QAction*> actions_;
    QToolBar *fontBar_ = nullptr, *styleBar_ = nullptr;
    QComboBox *familyBox_ = nullptr, *sizeBox_ = nullptr;
    QToolButton* colorButton_ = nullptr;
    QMenu *colors_ = nullptr, *tools_ = nullptr;
    QRect textRect_, areaRect_; // in the parent
    enum { Idle, Selecting, PartSelected, AskingForMenu, OnSide } mouse_ = Idle;
    quint64 doubleClicked_ = 0; // when
    QPoint side_;     // of the text, where the button went down
    QPointF pointer_; // in the drawing area
    bool isComposing_ = false;
    bool hasMoved_ = false;    // the caret, since it was last looked for
    bool isUsingBars_ = false; // with the mouse, since the last key
    double widthAtOpening_ = 0, zoom_ = 0;
};

} // namespace deqt
