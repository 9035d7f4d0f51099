// Shows how far printing, or drawing a picture, has come. The work stays in the caller's loop:
//
//     dialog.show();
//     for (each tile) { ...; dialog.setProgress(done, total); QApplication::processEvents(); if (dialog.isHidden())
//     stop; }
//
// While the user has suspended the work, that call of processEvents doesn't return.
#pragma once

#include "zyvde.h"

#include <QDialog>

class QEventLoop;
class QGroupBox;
class QLabel;
class QProgressBar;

namespace deqt {

class DE_EXPORT PrintProgressDialog : public QDialog {
  public:
    explicit PrintProgressDialog(QWidget* parent);
    ~PrintProgressDialog() override;

    void setPage(int page, int count);
    void setProgress(int done, int total);
    void reject() override;

  protected:
    QGroupBox* status_;

  private:
    void suspend();
    void resume();

    QLabel* page_;
    QProgressBar* bar_;
    QPushButton *suspend_, *resume_;
    QEventLoop* suspension_ = nullptr;
};

class DE_EXPORT BitmapProgressDialog : public PrintProgressDialog {
  public:
    explicit BitmapProgressDialog(QWidget* parent);
};

} // namespace deqt
