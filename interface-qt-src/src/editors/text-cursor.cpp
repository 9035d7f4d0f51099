#include "text-cursor.h"

#include "text/text-lines.h"

#include <QTextDocument>

namespace deqt {

namespace {

constexpr int indent_step = 4;

QTextCursor rangeIn(QTextDocument* document, int from, int to)
{
    QTextCursor range(document);
    range.setPosition(from);
    range.setPosition(to, QTextCursor::KeepAnchor);
    return range;
}

bool isBlank(QChar c)
{
    return c.isSpace() && c != QChar::LineSeparator && c != QChar::ParagraphSeparator;
}

// Nothing moves: only where the text begins and ends there is a margin.
void beginParagraphBehind(QTextDocument* document, int separator)
{
    if (document->characterAt(separator) != QChar::LineSeparator) return;
    QTextCursor between = rangeIn(document, separator, separator + 1);
    QTextBlockFormat above = between.blockFormat(), below = above;
    above.setBottomMargin(0);
    below.setTopMargin(0);
    below.setTextIndent(0);
    below.clearProperty(ListItem);
    between.setBlockFormat(above);
    between.insertBlock(below, {});
}

void indentAt(QTextDocument* document, int position, int column, bool backwards)
{
    if (!backwards)
        return rangeIn(document, position, position)
            .insertText(QString(indent_step - column % indent_step, QChar::Nbsp), {});
    const int most = column ? (column - 1) % indent_step + 1 : 0;
    int count = 0;
    while (count < most && isBlank(document->characterAt(position - count - 1))) ++count;
    rangeIn(document, position - count, position).removeSelectedText();
}

} // namespace

QTextCharFormat formatInForce(const QTextCursor& cursor)
{
    const int start = cursor.selectionStart();
    const std::vector<Run> next = runsOf(cursor.document()->findBlock(start), start, start + 1);
    QTextCharFormat format = cursor.hasSelection() && !next.empty() ? next[0].format : cursor.charFormat();
    for (int property : {ItemSource, ItemId, ObjectCode, AnchorName}) format.clearProperty(property);
    // A link grows only from inside.
    if (next.empty() || next[0].format.property(LinkTarget) != format.property(LinkTarget) ||
        (cursor.atBlockStart() && !cursor.hasSelection()))
        format.clearProperty(LinkTarget);
    return format;
}

void changeFormat(QTextCursor& cursor, const std::function<void(QTextCharFormat&)>& change)
{
    if (!cursor.hasSelection()) {
        QTextCharFormat format = formatInForce(cursor);
        change(format);
        return cursor.setCharFormat(format);
    }
    const int from = cursor.selectionStart(), to = cursor.selectionEnd();
    QTextDocument* document = cursor.document();
    cursor.beginEditBlock();
    for (QTextBlock block = document->findBlock(from); block.isValid() && block.position() < to; block = block.next()) {
        int position = std::max(from, block.position());
        for (Run& run : runsOf(block, from, to)) {
            const int start = std::exchange(position, position + static_cast<int>(run.text.size()));
            change(run.format);
            rangeIn(document, start, position).setCharFormat(run.format);
        }
    }
    cursor.endEditBlock();
}

void scaleFont(QTextCursor& cursor, int steps)
{
    changeFormat(cursor, [&](QTextCharFormat& format) { stepPointSize(format, steps); });
}

void selectLines(QTextCursor& cursor)
{
    const auto isEnd = [&](int place) {
        const QChar sign = cursor.document()->characterAt(place);
        return sign.isNull() || sign == QChar::LineSeparator || sign == QChar::ParagraphSeparator;
    };
    int start = cursor.selectionStart(), end = std::max(start, cursor.selectionEnd() - 1);
    while (start > 0 && !isEnd(start - 1)) --start;
    while (!isEnd(end)) ++end;
    cursor.setPosition(start);
    cursor.setPosition(end, QTextCursor::KeepAnchor);
}

void align(QTextCursor& cursor, Qt::Alignment alignment)
{
    const int anchor = cursor.anchor(), position = cursor.position();
    QTextCursor lines = cursor;
    lines.beginEditBlock();
    if (cursor.hasSelection()) {
        selectLines(lines);
        const int start = lines.selectionStart(), end = lines.selectionEnd();
        beginParagraphBehind(lines.document(), end);
        beginParagraphBehind(lines.document(), start - 1);
        lines = rangeIn(lines.document(), start, end);
    }
    QTextBlockFormat format;
    format.setAlignment(alignment);
    lines.mergeBlockFormat(format);
    lines.endEditBlock();
    cursor.setPosition(anchor);
    cursor.setPosition(position, QTextCursor::KeepAnchor);
}

void indent(QTextCursor& cursor, bool backwards)
{
    QTextDocument* document = cursor.document();
    const int from = cursor.selectionStart(), to = cursor.selectionEnd();
    std::vector<int> starts; // of the lines concerned
    for (QTextBlock block = document->findBlock(from); block.isValid() && block.position() <= to; block = block.next())
        for (int line = 0; line < block.layout()->lineCount(); ++line) {
            const int start = block.position() + block.layout()->lineAt(line).textStart();
            if (start <= from) starts.clear();
            if (start <= to) starts.push_back(start);
        }
    cursor.beginEditBlock();
    for (auto start = starts.rbegin(); start != starts.rend(); ++start) {
        int position = from == to ? from : *start;
        while (from != to && isBlank(document->characterAt(position))) ++position;
        indentAt(document, position, position - *start, backwards);
    }
    cursor.endEditBlock();
}

} // namespace deqt
