// Modal dialogs that show a rich text.
#pragma once

#include "zyvde.h"

#include <QString>

class QWidget;

namespace deqt {

// Kinds of buttons: 1 OK, 2 Cancel, 3 Yes, 4 No; any other is left out.
// The answer is the kind of the button that was pressed, 0 when the dialog was closed otherwise. Links open in the
// browser.
DE_EXPORT int showHtmlMsgBoxDialog(const QString& text, int firstKind, int secondKind, QWidget* parent);

// The object leads to the pictures, and to the strings that links may name: such a text is shown for a while.
DE_EXPORT void showAboutDialog(sDEObject* object, QWidget* parent, const QString& text);

} // namespace deqt
