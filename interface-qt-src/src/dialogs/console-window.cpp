// Class `console_window`: the engine's messages, each as a paragraph in the colour of its level.

#include "ground/conversions.h"
#include "windows/window.h"
#include "zyvde-class.h"

#include <QScrollBar>
#include <QTextEdit>

using namespace names;

namespace deqt {

namespace {

// The engine sends a level, then pieces of text, then another level. The pieces gather in
// pending_, and endMessage writes them as one paragraph.
class ConsoleWindow : public QTextEdit {
  public:
    ConsoleWindow()
    {
        setReadOnly(true);
        // Beyond 5000 paragraphs the oldest ones go, so a long session doesn't fill the memory.
        document()->setMaximumBlockCount(5000);
        setWindowTitle("ZYV Console");
        // An open console must not keep the application running after its last other window is
        // closed.
        setAttribute(Qt::WA_QuitOnClose, false);
        QPalette paper = palette(); // the colours of the levels need a light ground
        paper.setColor(QPalette::Base, Qt::white);
        setPalette(paper);
        resize(640, 360);
        show();
    }

    ~ConsoleWindow() override
    {
        // Puts the former console back only if this one is still in place; otherwise it would
        // throw out one that was set later.
        if (isAttached()) DESetConsole(&before_);
    }

    int attach()
    {
        // A second attach must not save this window as its own predecessor, or the destructor
        // would hand the engine back a console that is gone.
        if (!isAttached()) DEGetConsole(&before_);
        const sDEConsole console{[](void* self, int level) { static_cast<ConsoleWindow*>(self)->sendCommand(level); },
                                 [](void* self, const wchar_t* text, int length) {
                                     DEOutStreamToQString::putString(&static_cast<ConsoleWindow*>(self)->pending_, text,
                                                                     length);
                                 },
                                 this};
        return DESetConsole(&console);
    }

  private:
    bool isAttached() const
    {
        sDEConsole now{};
        DEGetConsole(&now);
        // The context tells whose console is in place, since attach passes this window as the
        // context.
        return now.context == this;
    }

    void sendCommand(int level)
    {
        const bool opens = level == DEDebug || level == DEWarning || level == DEError;
        // A new message first writes one that is still open. A level that opens nothing ends the
        // message, and writes what was gathered even if none was open.
        if (open_ || !opens) endMessage();
        if (!opens) return;
        open_ = true;
        color_ = level == DEDebug ? QColor(0, 0, 128) : level == DEWarning ? QColor(200, 128, 0) : QColor(250, 0, 0);
        // The prefix starts the text anew, and the pieces that follow are appended to it. Debug
        // messages have none.
        if (level != DEDebug) pending_ = level == DEWarning ? "WARNING: " : "ERROR: ";
    }

    // As plain text: messages quote the elements of files.
    void endMessage()
    {
        QTextCursor end(document());
        end.movePosition(QTextCursor::End);
        // An empty document already has one paragraph, so the first message goes into it and later
        // ones insert their own.
        if (std::exchange(written_, true)) end.insertBlock();
        QTextCharFormat format;
        format.setForeground(color_);
        // Taking the text also empties pending_ for the next message.
        end.insertText(std::exchange(pending_, {}), format);
        verticalScrollBar()->setValue(verticalScrollBar()->maximum());
        open_ = false;
    }

    sDEConsole before_{};
    QString pending_;
    QColor color_ = Qt::black;
    bool open_ = false, written_ = false;
};

// The handlers cast the widget to ConsoleWindow, which holds because notify_creation gives the
// object such a widget.
const de::Class<> console_window_class{
    .id = console_window,
    .parent = window,
    .messages = {
        {notify_creation, [](sDEObject* self) { setWidget(self, new ConsoleWindow); }},
        {attach_console_window, [](sDEObject* self) { return static_cast<ConsoleWindow*>(widgetOf(self))->attach(); }},
        {get_child_window_creation_data,
         [](sDEObject* self, DEWindowCreationData& data) {
             data = {0, widgetOf(self)};
             return 0;
         }},
        {set_window_title, [](sDEObject* self, const wchar_t* title) {
             DE_REQUIRE(title, -1);
             widgetOf(self)->setWindowTitle(toQString(title));
             return 0;
         }}}};

} // namespace

int registerConsoleWindowClass()
{
    return de::registerClass(console_window_class);
}

} // namespace deqt
