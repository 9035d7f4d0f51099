/*
 * Shows the progress of work that runs in the caller's loop, and lets the user suspend or cancel
 * it. Clicks arrive while the caller processes events. Suspending starts a nested event loop
 * inside that call, so the work stands still until resume ends the loop. Cancelling ends a
 * suspension too and hides the dialog, which is the sign the caller looks for.
 */
#include "dialogs/progress-dialog.h"

#include "ground/form.h"
#include "ground/resources.h"

#include <QBoxLayout>
#include <QEventLoop>
#include <QGroupBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

namespace deqt {

PrintProgressDialog::PrintProgressDialog(QWidget* parent)
    : QDialog(parent),
      status_(make<QGroupBox>("buttonGroup1", "print_status_string")),
      page_(make<QLabel>("textLabeltPageStatus")),
      bar_(make<QProgressBar>("progressBar")),
      suspend_(make<QPushButton>("buttonSuspend", "suspend_button_string")),
      resume_(make<QPushButton>("buttonResume", "resume_button_string"))
{
    setObjectName("PrintProgressDialogUI");
    setTextKey(this, "print_dialog_title_string");
    setModal(true);
    bar_->setMinimumWidth(300);
    resume_->setEnabled(false);
    auto* cancel = make<QPushButton>("buttonCancel", "cancel_button_string");

    auto* status = new QVBoxLayout(status_);
    status->addWidget(page_);
    status->addWidget(bar_);
    auto* buttons = new QVBoxLayout;
    for (QPushButton* button : {suspend_, resume_, cancel}) buttons->addWidget(button);
    auto* layout = new QHBoxLayout(this);
    // Keeps the window at the size its contents need, also when the texts change.
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(status_);
    layout->addLayout(buttons);

    // Queued, so that the button has done with its click before the work stands still.
    connect(suspend_, &QPushButton::clicked, this, &PrintProgressDialog::suspend, Qt::QueuedConnection);
    connect(resume_, &QPushButton::clicked, this, &PrintProgressDialog::resume);
    connect(cancel, &QPushButton::clicked, this, &PrintProgressDialog::reject);
}

PrintProgressDialog::~PrintProgressDialog()
{
    // Ends a nested loop that is still running, so that the suspended call can return.
    resume();
}

void PrintProgressDialog::setPage(int page, int count)
{
    // With page 2 of 7, "${0}" becomes 2 and "${1}" becomes 7.
    page_->setText(textNamed("print_page_status_string")
                       .replace("${0}", QString::number(page))
                       .replace("${1}", QString::number(count)));
}

void PrintProgressDialog::setProgress(int done, int total)
{
    bar_->setMaximum(total);
    bar_->setValue(done);
}

void PrintProgressDialog::reject()
{
    // Without this the caller would stay stuck in processEvents and never see that the dialog is
    // hidden.
    resume();
    hide();
}

void PrintProgressDialog::suspend()
{
    // The click comes queued, so the dialog may have been cancelled or suspended before it
    // arrives.
    if (suspension_ || isHidden()) return;
    QEventLoop loop;
    // Points to a local object, and is cleared when that is destroyed at the end of this function.
    // After exec no member is touched here.
    suspension_ = &loop;
    resume_->setEnabled(true);
    suspend_->setEnabled(false);
    // The loop also ends when the application quits, and the dialog may be gone by then.
    connect(&loop, &QObject::destroyed, this, [this] {
        suspension_ = nullptr;
        resume();
    });
    loop.exec();
}

void PrintProgressDialog::resume()
{
    // Only asks the loop to end; suspension_ stays set until the loop is destroyed. Without a
    // suspension just the buttons are set, so resume can be called at any time.
    if (suspension_) suspension_->quit();
    suspend_->setEnabled(true);
    resume_->setEnabled(false);
}

BitmapProgressDialog::BitmapProgressDialog(QWidget* parent) : PrintProgressDialog(parent)
{
    // The base constructor has already set the texts for printing, so they are replaced here:
    // another title, and no key for the group.
    setTextKey(this, "copy_bitmap_dialog_title_string");
    setTextKey(status_, {});
}

} // namespace deqt
