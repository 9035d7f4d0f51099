#include "dialogs/text-dialogs.h"

#include "dialogs/dialog.h"
#include "ground/form.h"
#include "ground/resources.h"

#include <QBoxLayout>
#include <QDialog>
#include <QLabel>
#include <QMouseEvent>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QtMath>

namespace deqt {

namespace {

// As large as its text needs, in lines of a length that reads well. It scrolls only where the screen is too low.
class AboutDialogText : public RichTextView {
  public:
    void showText(const QString& text)
    {
        setHtml(text);
        updateGeometry();
    }

    QSize sizeHint() const override
    {
        const std::unique_ptr<QTextDocument> text(document()->clone(const_cast<AboutDialogText*>(this)));
        text->setDefaultFont(font());
        text->setTextWidth(80 * fontMetrics().averageCharWidth());
        const QSize size(qCeil(text->idealWidth()) + 2, qCeil(text->size().height()) + 10);
        return size.boundedTo(screen()->availableSize() * 3 / 4);
    }
    QSize minimumSizeHint() const override { return sizeHint(); }

    std::function<bool()> clickedBesideLinks; // true: the click is used up

  private:
    void mousePressEvent(QMouseEvent* event) override
    {
        usedUp_ = clickedBesideLinks && anchorAt(event->pos()).isEmpty() && clickedBesideLinks();
        if (!usedUp_) RichTextView::mousePressEvent(event);
    }
    // Another text may have brought a link under the pointer.
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        if (!usedUp_) RichTextView::mouseReleaseEvent(event);
    }

    bool usedUp_ = false;
};

int runAtFixedSize(QDialog* dialog)
{
    dialog->layout()->setSizeConstraint(QLayout::SetFixedSize);
    return runAndDelete(dialog);
}

} // namespace

int showHtmlMsgBoxDialog(const QString& text, int firstKind, int secondKind, QWidget* parent)
{
    auto* dialog = new QDialog(parent);
    dialog->setObjectName("HtmlMsgBoxDialogUI");
    setTextKey(dialog, "application_name");
    auto* view = make<AboutDialogText>("textBox");
    view->showText(text);
    QObject::connect(view, &QTextBrowser::anchorClicked, openInBrowser);

    auto* rows = new QVBoxLayout(dialog);
    auto* buttons = new QHBoxLayout;
    rows->addWidget(view);
    rows->addLayout(buttons);
    constexpr const char* keys[] = {"ok_button_string", "cancel_button_string", "yes_button_string",
                                    "no_button_string"};
    buttons->addStretch();
    for (const auto& [name, kind] : {std::pair("button1", firstKind), std::pair("button2", secondKind)}) {
        if (kind < 1 || kind > std::ssize(keys)) continue;
        auto* button = make<QPushButton>(name, keys[kind - 1]);
        QObject::connect(button, &QPushButton::clicked, [dialog, kind = kind] { dialog->done(kind); });
        buttons->addWidget(button);
    }
    buttons->addStretch();
    return runAtFixedSize(dialog);
}

void showAboutDialog(sDEObject* object, QWidget* parent, const QString& text)
{
    auto* dialog = new QDialog(parent);
    dialog->setObjectName("AboutDialogUI");
    setTextKey(dialog, "about_dialog_title_string");

    auto* view = make<AboutDialogText>("textLabel1");
    auto* timer = new QTimer(dialog);
    timer->setInterval(8000);
    const auto showBaseText = [=] {
        timer->stop();
        view->showText(text);
    };
    showBaseText();
    QObject::connect(timer, &QTimer::timeout, showBaseText);
    view->clickedBesideLinks = [=] {
        const bool showsOther = timer->isActive();
        if (showsOther) showBaseText();
        return showsOther;
    };
    QObject::connect(view, &QTextBrowser::anchorClicked, [=](const QUrl& link) {
        if (getStringIndex(link.toString()) <= 0) return openInBrowser(link);
        view->showText(stringValue(memberNamed(object, link.toString())));
        timer->start();
    });

    const auto picture = [&](const char* name, const char* bitmap) {
        auto* label = make<QLabel>(name);
        label->setPixmap(convertDEBitmapToPixmap(memberNamed(object, bitmap)));
        return label;
    };
    QLabel* banner = picture("pixmapLabel2", "about_banner_bitmap");
    banner->setScaledContents(true);
    auto* line = make<QFrame>("line1");
    line->setFrameShape(QFrame::HLine);
    line->setFrameShadow(QFrame::Sunken);
    auto* ok = make<QPushButton>("buttonOk", "ok_button_string");
    QObject::connect(ok, &QPushButton::clicked, dialog, &QDialog::accept);

    auto* panel = make<QFrame>("frame3");
    auto* grid = new QGridLayout(panel);
    grid->addWidget(picture("pixmapLabel1", "app_icon48_bitmap"), 0, 0, Qt::AlignTop);
    grid->addWidget(view, 0, 1);
    grid->addWidget(line, 1, 0, 1, 2);
    grid->addWidget(ok, 2, 1, Qt::AlignRight);
    auto* rows = new QVBoxLayout(dialog);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(banner);
    rows->addWidget(panel);
    runAtFixedSize(dialog);
}

} // namespace deqt
