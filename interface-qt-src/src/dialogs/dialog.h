// The frame of the modal dialogs that are objects of the engine, and what all dialogs have in common.
#pragma once

#include "zyvde.h"

#include <QDialog>

class QBoxLayout;
class QPushButton;

namespace deqt {

class Dialog : public QDialog {
  public:
    // Answers run_modal_dialog.
    virtual int run(void* data) = 0;

  protected:
    sDEObject* application() const { return DEGetOwner(object_); }
    // Shows the dialog where it stood last time. Touch no member when it says no: the dialog may be gone.
    bool isAccepted();

  private:
    friend struct DialogFrame;
    sDEObject* object_ = nullptr;
};

// Runs a dialog that was made with `new`, since it goes with its parent if that is destroyed meanwhile.
int runAndDelete(QDialog* dialog);

// What a new dialog must stand over: the dialog that is running, or else the given window.
QWidget* frontWindow(QWidget* otherwise);

// A button that Return doesn't press just because it has the focus.
QPushButton* makeButton(const char* name, const char* textKey);

// Adds the last row of a dialog: its own buttons on the left, Cancel and OK on the right.
void addButtonRow(QDialog* dialog, QBoxLayout* rows, std::initializer_list<QPushButton*> own = {});

} // namespace deqt
