// What the rich editor does to a text at its cursor. Each function is one step of the text's own undo.
#pragma once

#include "markup/text-paragraphs.h"

#include <QTextCursor>

namespace deqt {

// What is typed next looks like this: like the start of the selection, or the character before the cursor.
DE_EXPORT QTextCharFormat formatInForce(const QTextCursor& cursor);
// Of each selected character; without a selection, of what is typed next.
DE_EXPORT void changeFormat(QTextCursor& cursor, const std::function<void(QTextCharFormat&)>& change);
DE_EXPORT void scaleFont(QTextCursor& cursor, int steps);
// The lines that it touches, as they were typed, however they are wrapped.
DE_EXPORT void selectLines(QTextCursor& cursor);
// Lines that were typed below each other are one paragraph, until some of them are selected and aligned.
DE_EXPORT void align(QTextCursor& cursor, Qt::Alignment alignment);
// To the next or the previous multiple of four blanks: at the cursor, or for each selected line. The document must be
// laid out.
DE_EXPORT void indent(QTextCursor& cursor, bool backwards);

} // namespace deqt
