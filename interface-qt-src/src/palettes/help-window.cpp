// The picture, the name and the instructions of the active tool.

#include "ground/form.h"
#include "ground/resources.h"
#include "palettes/panel.h"
#include "zyvde-interface-names.h"
#include "zyvde-tools.h"

#include <QBoxLayout>
#include <QLabel>

namespace deqt {

namespace {

class HelpWindow : public Panel {
  public:
    HelpWindow()
    {
        QFont bold = title_->font();
        bold.setBold(true);
        title_->setFont(bold);
        title_->setWordWrap(true);
        text_->document()->setDocumentMargin(0);
        connect(text_, &QTextBrowser::anchorClicked, openInBrowser);

        auto* head = new QHBoxLayout;
        head->addWidget(icon_);
        head->addWidget(title_, 1);
        auto* layout = new QVBoxLayout(this);
        layout->addLayout(head);
        layout->addWidget(text_, 1);
        text_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored); // it scrolls by itself
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
        setMinimumWidth(270);
    }

    QSize sizeHint() const override { return {270, 375}; }

    int process(int message, void* data) override
    {
        if (message == names::refresh_window && !outerWindow()->isVisible()) return 0;
        return Panel::process(message, data);
    }

  private:
    void translate() override { picture_ = nullptr; } // a new size of pictures comes with the language

    void refresh(sDEObject*) override
    {
        QString text;
        DEOutStreamToQString stream(text);
        DEToolHelp help{nullptr, nullptr, stream};
        if (tell(names::get_tool_help, &help) != 1) {
            help = {};
            text.clear();
        }
        title_->setText(cleanMenuString(stringValue(help.stringObject)));
        if (!help.bitmapObject || help.bitmapObject != picture_)
            icon_->setPixmap(convertDEBitmapToPixmap(help.bitmapObject));
        picture_ = help.bitmapObject;
        // The same text again would scroll back to its beginning while it is being read.
        if (text != shown_) text_->setText(text);
        shown_ = text;
    }

    QLabel* icon_ = make<QLabel>("icon");
    QLabel* title_ = make<QLabel>("title");
    RichTextView* text_ = make<RichTextView>("text");
    const sDEObject* picture_ = nullptr; // only compared
    QString shown_;
};

} // namespace

Panel* makeHelpWindow()
{
    return new HelpWindow;
}

} // namespace deqt
