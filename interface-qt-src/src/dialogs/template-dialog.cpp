// Asks from which template a new page or document is made.

#include "dialogs/choices.h"
#include "dialogs/dialog.h"
#include "ground/form.h"
#include "zyvde-document.h"

#include <QBoxLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QPainter>

namespace deqt {

namespace {

QString last_template; // offered again for as long as the program runs

QPixmap framedPreview(sDEObject* application, const QString& file)
{
    const std::wstring path = file.toStdWString();
    DELoadDocumentPreview request{path.c_str()};
    if (DEProcessMessage(application, names::load_document_preview, &request) <= 0) return {};
    const QPixmap preview = convertDEBitmapToPixmap(de::OwnedObject(request.bitmap).get());
    if (preview.isNull()) return {};
    QPixmap framed(preview.size() + QSize(2, 2));
    framed.fill(Qt::black);
    QPainter(&framed).drawPixmap(1, 1, preview);
    return framed;
}

class TemplateDialog : public Dialog {
  public:
    TemplateDialog()
    {
        list_->setMinimumSize(300, 290);
        preview_->setMinimumSize(128, 140);
        preview_->setAlignment(Qt::AlignCenter);
        preview_->setWordWrap(true);
        auto* frame = make<QGroupBox>("buttonGroup1", "tsd_preview_string");
        (new QVBoxLayout(frame))->addWidget(preview_);
        auto* middle = new QHBoxLayout;
        middle->addWidget(list_);
        middle->addWidget(frame);
        auto* rows = new QVBoxLayout(this);
        rows->setSizeConstraint(QLayout::SetFixedSize);
        rows->addWidget(make<QLabel>("textLabel1", "tsd_list_caption_string"));
        rows->addLayout(middle);
        addButtonRow(this, rows);
        connect(list_, &QListWidget::currentRowChanged, this, &TemplateDialog::showPreview);
        connect(list_, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    }

    int run(void* data) override
    {
        const auto* request = static_cast<DETemplateDialogData*>(data);
        DE_REQUIRE(request, -1);
        list_->clear();
        templates_ = getAvailableTemplates(application());
        previews_.fill({}, templates_.size());
        if (templates_.isEmpty()) return 0;
        for (const ChoiceItem& item : templates_) list_->addItem(item.text);
        const QString offered =
            last_template.isEmpty() ? settingText(application(), "app_settings/default_template") : last_template;
        const auto found = std::ranges::find(templates_, offered, &ChoiceItem::value);
        list_->setCurrentRow(found == templates_.end() ? 0 : found - templates_.begin());

        if (!isAccepted() || list_->currentRow() < 0) return 0;
        last_template = templates_[list_->currentRow()].value;
        setTo(request->path, request->capacity, templatePath(application(), last_template));
        return 1;
    }

  private:
    void showPreview(int row)
    {
        if (row < 0 || row >= list_->count()) return;
        QPixmap& picture = previews_[row];
        if (picture.isNull())
            picture = framedPreview(application(), templatePath(application(), templates_[row].value));
        if (picture.isNull()) return preview_->setText(textNamed("tsd_no_preview_available"));
        preview_->setPixmap(picture);
        // The dialog doesn't shrink and grow under the pointer.
        preview_->setMinimumSize(preview_->minimumSize().expandedTo(picture.size()));
    }

    QListWidget* list_ = make<QListWidget>("listTemplates");
    QLabel* preview_ = make<QLabel>("pixmapLabel");
    QList<ChoiceItem> templates_;
    QList<QPixmap> previews_;
};

} // namespace

Dialog* makeTemplateDialog()
{
    return new TemplateDialog;
}

} // namespace deqt
