// The window of the expression tool: the line in which a formula is typed, and its result. The tool does all the
// computing; the result goes into the document with Return, with the button, or by dragging it to its place.

#include "editors/line-editor.h"
#include "ground/form.h"
#include "ground/resources.h"
#include "markup/text-paragraphs.h"
#include "palettes/panel.h"
#include "windows/system-clipboard.h"
#include "zyvde-class.h"
#include "zyvde-tools.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDockWidget>
#include <QDrag>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>

using namespace names;

namespace deqt {

namespace {

// The display is a picture in three pieces, of which the middle one stretches.
constexpr int display_height = 44, display_left = 36, display_right = 44, result_height = 30;

class ExpressionPalette : public Panel {
  public:
    ExpressionPalette()
    {
        result_->setReadOnly(true);
        result_->setFrameShape(QFrame::NoFrame);
        result_->setLineWrapMode(QTextEdit::NoWrap);
        result_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        result_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        result_->setTextInteractionFlags(Qt::NoTextInteraction);
        result_->setFocusPolicy(Qt::NoFocus);
        result_->setAcceptDrops(false);
        result_->setFont(QFont(font().family(), 12));
        result_->setFixedHeight(result_height);
        result_->viewport()->setAutoFillBackground(false);
        result_->viewport()->installEventFilter(this);

        commit_->setIcon(pictureNamed("calculate_insert_bitmap"));
        commit_->setIconSize({20, 20});
        commit_->setAutoRaise(true);
        commit_->setFocusPolicy(Qt::NoFocus);
        commit_->setEnabled(false);

        line_->mInternalID = Formula;
        line_->setMaxLength(255);
        line_->setFont(QFont(QFont().family(), 12));
        line_->setMinimumHeight(32); // with room for indices
        line_->installEventFilter(this);
        TKIAttachEditor(text_.get(), line_);
        setFocusProxy(line_);

        connect(commit_, &QToolButton::clicked, this, &ExpressionPalette::commitResult);
        connect(line_, &QLineEdit::returnPressed, commit_, &QToolButton::click);
        connect(line_, &QLineEdit::textChanged, this, [this] { report(DEExpressionTextChanged); });
        connect(line_, &QLineEdit::cursorPositionChanged, this, [this] { report(DEExpressionCursorMoved); });
        connect(line_, &QLineEdit::selectionChanged, this, [this] { report(DEExpressionCursorMoved); });
        arrange();
    }

    QSize sizeHint() const override { return {270, Panel::sizeHint().height()}; }

    int process(int message, void* data) override
    {
        switch (message) {
        case show_window: return open();
        case update_expression_window_state:
            DE_REQUIRE(data, -1);
            return updateState(*static_cast<DEUpdateExpressionWindowState*>(data));
        case set_window_info:
            DE_REQUIRE(data, -1);
            static_cast<DEWindowInfo*>(data)->hidden = true; // it is open only while its tool is chosen
            hasPlace_ = true;
            return de::passOn;
        default: return Panel::process(message, data);
        }
    }

  private:
    void arrange()
    {
        auto* display = new QWidget;
        display->setFixedHeight(display_height);
        auto* top = new QHBoxLayout(display);
        top->setContentsMargins(10, 0, 10, 0);
        top->addWidget(result_, 1);
        top->addWidget(commit_);
        auto* prompt = make<QLabel>("expression_prompt_label");
        prompt->setPixmap(pictureNamed("calculate_prompt_bitmap"));
        auto* caption = new QHBoxLayout;
        caption->addWidget(prompt);
        caption->addWidget(make<QLabel>("expression_edit_label", "expression_edit_string"), 1);
        auto* below = new QVBoxLayout;
        below->setContentsMargins(4, 0, 4, 4);
        below->addLayout(caption);
        below->addWidget(line_);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        layout->setSpacing(2);
        layout->addWidget(display);
        layout->addLayout(below);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        const int right = width() - display_right;
        painter.drawPixmap(0, 0, display_left, display_height, pictureNamed("calculate_result_left_bitmap"));
        painter.drawPixmap(display_left, 0, right - display_left, display_height,
                           pictureNamed("calculate_result_center_bitmap"));
        painter.drawPixmap(right, 0, display_right, display_height, pictureNamed("calculate_result_right_bitmap"));
    }

    // ------------------------------------------------------------------------------------------ the window

    // The first time it floats in a corner of the drawing area, which keeps its size that way.
    int open()
    {
        constexpr int gap = 16;
        QWidget* outer = outerWindow();
        takeKeysOf(document());
        if (auto* dock = qobject_cast<QDockWidget*>(outer); dock && !std::exchange(hasPlace_, true)) {
            dock->setFloating(true);
            dock->adjustSize();
            if (area_) dock->move(area_->mapToGlobal(QPoint(area_->width() - dock->width() - gap, gap)));
        }
        outer->show();
        line_->setFocus();
        return 1;
    }

    void refresh(sDEObject* document) override
    {
        setEnabled(document);
        takeKeysOf(outerWindow()->isHidden() ? nullptr : document);
    }

    void closed(bool byUser) override
    {
        if (area_ && line_->hasFocus()) area_->setFocus();
        takeKeysOf(nullptr);
        if (byUser) tell(activate_tool);
    }

    // The user clicks values in the figure and goes on typing. A focus proxy would not reach a floating window.
    void takeKeysOf(sDEObject* document)
    {
        DEWindowCreationData window{};
        if (document) DEProcessMessage(document, get_screen_window, &window);
        if (area_) area_->removeEventFilter(this);
        if ((area_ = window.parent)) area_->installEventFilter(this);
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const QEvent::Type type = event->type();
        if (watched == area_ &&
            (type == QEvent::KeyPress || type == QEvent::ShortcutOverride || type == QEvent::InputMethod) && tool()) {
            QApplication::sendEvent(line_, event);
            if (type != QEvent::ShortcutOverride) event->accept();
            return true;
        }
        if (watched == line_ && (type == QEvent::KeyPress || type == QEvent::ShortcutOverride) &&
            static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
            event->accept();
            if (type == QEvent::KeyPress) {
                line_->clear(); // or the formula would be there again the next time
                outerWindow()->close();
            }
            return true;
        }
        if (watched == result_->viewport() && type == QEvent::MouseButtonPress && canDrag()) {
            dragResult();
            return true;
        }
        return Panel::eventFilter(watched, event);
    }

    // ------------------------------------------------------------------------------------------ the tool

    sDEObject* tool() const
    {
        sDEObject* active = ask(get_active_tool);
        return de::isA(active, expression_tool) ? active : nullptr;
    }

    void report(DEExpressionWindowAction action) const
    {
        if (isUpdating_ || !tool()) return;
        const std::wstring text = line_->text().toStdWString();
        DEExpressionWindowInput input{action, action == DEExpressionTextChanged ? text.c_str() : nullptr,
                                      line_->cursorPosition()};
        if (line_->hasSelectedText())
            input.marked = line_->selectionStart() + line_->selectionEnd() - 2 * input.cursorPosition;
        DEProcessMessage(tool(), process_expression_window_input, &input);
    }

    // Puts the changed part in as if it had been typed, but as an edit of its own: undo takes back no more.
    void change(const QString& text)
    {
        const QString before = line_->text();
        const auto [old, now] = std::ranges::mismatch(before, text);
        const auto start = old - before.begin();
        const auto room = std::min(before.end() - old, text.end() - now);
        qsizetype rest = 0; // that both end with
        while (rest < room && before[before.size() - 1 - rest] == text[text.size() - 1 - rest]) ++rest;
        const auto moveTo = [this](qsizetype place) { // the way of the caret ends an edit
            line_->home(false);
            line_->setCursorPosition(static_cast<int>(place));
        };
        moveTo(start);
        line_->setSelection(static_cast<int>(start), static_cast<int>(before.size() - rest - start));
        line_->insert(text.sliced(start, text.size() - rest - start));
        moveTo(text.size() - rest);
    }

    // The tool repeats what was just typed, which must not cost the line its selection. With another formula the line
    // begins anew; a value that was clicked belongs to what can be undone.
    int updateState(const DEUpdateExpressionWindowState& state)
    {
        isUpdating_ = true;
        if (state.mask & DEExpressionEditMode)
            line_->setText(toQString(state.expression));
        else if (state.mask & DEExpressionText && line_->text() != toQString(state.expression))
            change(toQString(state.expression));
        if (state.mask & DEExpressionCursor && line_->cursorPosition() != state.cursorPosition)
            line_->setCursorPosition(state.cursorPosition < 0 ? line_->maxLength() : state.cursorPosition);
        isUpdating_ = false;

        if (state.mask & DEExpressionResult) showResult(toQString(state.result), state.resultEnabled);
        if (state.mask & DEExpressionEditMode) isEditing_ = state.editMode;
        if (state.mask & DEExpressionResultEnabled) commit_->setEnabled(state.resultEnabled);
        setToolTipKey(commit_, isEditing_ ? "expression_edit_commit_button_string" : "expression_commit_button_string");
        result_->viewport()->setCursor(getCursor(canDrag() ? DEDragCursor : DEArrowCursor, object()));
        return 1;
    }

    // Without a result, small words say why. The display is light on every desktop, and so the text is black.
    void showResult(const QString& text, bool isResult)
    {
        result_->setFont(QFont(font().family(), isResult ? 12 : 8));
        result_->setLineWrapMode(isResult ? QTextEdit::NoWrap : QTextEdit::WidgetWidth);
        result_->document()->setDocumentMargin(isResult ? 4 : 1);
        fillDocument(*result_->document(),
                     "<font color=black>" + (isResult ? beautifyExpression(text) : text.toHtmlEscaped()));
        result_->setFixedHeight(isResult ? result_height : qCeil(result_->document()->size().height()));
    }

    void commitResult() const
    {
        DEInputEvent event{};
        event.kind = DEKeyInputEvent;
        event.key.kind = DEReturnKey;
        if (tool()) tell(process_input_event, &event);
        tell(refresh_window);
    }

    bool canDrag() const { return commit_->isEnabled() && !isEditing_ && tool(); }

    // The drop tells the tool where the result belongs.
    void dragResult()
    {
        auto* source = new QMimeData;
        source->setData(interObjectFormat, QByteArray::number(DEGetID(tool())));
        auto* drag = new QDrag(this);
        drag->setMimeData(source);
        const QPointer<QWidget> alive(this);
        if (drag->exec(Qt::MoveAction | Qt::CopyAction) != Qt::IgnoreAction && alive) commitResult();
    }

    QTextEdit* result_ = make<QTextEdit>("resultEdit");
    QToolButton* commit_ = make<QToolButton>("commitButton", {}, "expression_commit_button_string");
    ZyvLineEdit* line_ = make<ZyvLineEdit>("expressionEdit");
    OwnedText text_{TKCreateText(nullptr)}; // what the line shows
    QPointer<QWidget> area_;                // whose keys come here
    bool hasPlace_ = false, isEditing_ = false, isUpdating_ = false;
};

} // namespace

Panel* makeExpressionPalette()
{
    return new ExpressionPalette;
}

} // namespace deqt
