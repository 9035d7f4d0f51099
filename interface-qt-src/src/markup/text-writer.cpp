// Writes paragraphs as the markup that documents and the clipboard hold. A span says only what differs from the font
// in which the text is shown, so that the text follows a later change of that font.

#include "text-paragraphs.h"

#include "ground/conversions.h"

#include <QStringList>

#include <algorithm>

namespace deqt {

using namespace Qt::StringLiterals;

namespace {

QString attribute(const QString& name, const QString& value)
{
    return value.isEmpty() ? QString() : u' ' + name + u"=\""_s + value.toHtmlEscaped() + u'"';
}

// ---------------------------------------------------------------------------------------------- characters

QString spanStyle(const QTextCharFormat& format, const QFont& base)
{
    const QFont font = format.font().resolve(base);
    QStringList style;
    if (font.family() != base.family()) style << u"font-family:"_s + font.family();
    if (font.italic() != base.italic()) style << (font.italic() ? u"font-style:italic"_s : u"font-style:normal"_s);
    if (pointSizeOf(format) != base_point_size)
        style << u"font-size:%1pt"_s.arg(pointSizeOfSizeClass(sizeClassOfPointSize(int(pointSizeOf(format)))));
    if (font.bold() != base.bold()) style << (font.bold() ? u"font-weight:600"_s : u"font-weight:400"_s);

    QString lines;
    if (font.underline() && !base.underline()) lines += u"underline";
    if (font.overline()) lines += u" overline";
    if (font.strikeOut() && !base.strikeOut()) lines += u" line-through";
    if (lines.isEmpty() && (font.underline() != base.underline() || font.strikeOut() != base.strikeOut()))
        lines = u"none"_s;
    if (!lines.isEmpty()) style << u"text-decoration:"_s + lines;

    if (format.verticalAlignment() == QTextCharFormat::AlignSuperScript) style << u"vertical-align:super"_s;
    if (format.verticalAlignment() == QTextCharFormat::AlignSubScript) style << u"vertical-align:sub"_s;
    const QColor usual = format.hasProperty(LinkTarget) ? Qt::blue : Qt::black, color = format.foreground().color();
    if (format.hasProperty(QTextFormat::ForegroundBrush) && color != usual) style << u"color:"_s + color.name();
    return style.join(u';');
}

struct Tags {
    QString start, end;
};

Tags tagsOf(const QTextCharFormat& format, const QFont& base)
{
    Tags tags;
    const auto add = [&](const QString& element, const QString& attributes) {
        if (attributes.isEmpty()) return;
        tags.start += u'<' + element + attributes + u'>';
        tags.end.prepend(u"</"_s + element + u'>');
    };
    add(u"a"_s, attribute(u"name"_s, format.stringProperty(AnchorName)));
    add(u"a"_s, attribute(u"href"_s, format.stringProperty(LinkTarget)));
    add(u"span"_s, attribute(u"style"_s, spanStyle(format, base)));
    return tags;
}

// Without the value that it once showed.
QString itemMarkup(const QTextCharFormat& format)
{
    const auto item = format.property(ItemSource).value<Item>();
    if (item.isLive) return buildTag(u"zvobject"_s, item.attributes, {});
    return u"<img"_s + attribute(u"src"_s, item.attributes.value(u"src"_s)) + u'>';
}

QString characterMarkup(QChar c, bool dropsBlank)
{
    if (c == u'\n' || c == QChar::LineSeparator) return u"<br/>"_s;
    if (c == u' ' || c == u'\t') return QChar(dropsBlank ? QChar::Nbsp : QChar::Space);
    return QString(c).toHtmlEscaped();
}

// ---------------------------------------------------------------------------------------------- paragraphs

QString typeAttribute(int style)
{
    return attribute(u"type"_s, QString::fromLatin1(list_styles[style]));
}

// `lists` are the styles of the open lists, the innermost last.
QString listTags(std::vector<int>& lists, size_t depth, int style)
{
    QString closing, opening;
    for (; lists.size() > depth; lists.pop_back())
        closing += lists.back() >= first_numbered_style ? u"</ol>" : u"</ul>";
    for (; lists.size() < depth; lists.push_back(style))
        opening += (style >= first_numbered_style ? u"<ol"_s : u"<ul"_s) +
                   (style == first_numbered_style ? QString() : typeAttribute(style)) + u'>';
    return closing + u'\n' + opening;
}

bool isRightToLeft(const std::vector<Run>& runs)
{
    QString text;
    for (const Run& run : runs) text += run.text;
    return text.isRightToLeft();
}

Tags tagsOf(const Paragraph& paragraph, const std::vector<int>& lists)
{
    const QTextBlockFormat& format = paragraph.format;
    const bool isItem = format.boolProperty(ListItem) && !lists.empty();
    const QString element = isItem ? u"li"_s : lists.empty() ? u"p"_s : u"div"_s;
    QString start = u'<' + element;
    if (isItem && format.intProperty(ListStyle) != lists.back()) start += typeAttribute(format.intProperty(ListStyle));

    const Qt::Alignment alignment = format.alignment();
    start += attribute(u"align"_s, alignment & Qt::AlignRight     ? u"right"_s
                                   : alignment & Qt::AlignHCenter ? u"center"_s
                                   : alignment & Qt::AlignJustify ? u"justify"_s
                                   : format.hasProperty(QTextFormat::BlockAlignment) && isRightToLeft(paragraph.runs)
                                       ? u"left"_s
                                       : QString());
    QStringList margins;
    const auto add = [&](const QString& name, double margin, int usual) {
        if (qRound(margin) != usual) margins << name + u":%1px"_s.arg(qRound(margin));
    };
    const int usual = lists.empty() ? paragraph_margin : 0;
    add(u"margin-left"_s, format.leftMargin(), 0);
    add(u"margin-right"_s, format.rightMargin(), 0);
    add(u"margin-top"_s, format.topMargin(), usual);
    add(u"margin-bottom"_s, format.bottomMargin(), usual);
    add(u"text-indent"_s, format.textIndent(), 0);
    start += attribute(u"style"_s, margins.join(u';'));

    if (isItem && format.intProperty(ListValue) > 0)
        start += attribute(u"listvalue"_s, QString::number(format.intProperty(ListValue)));
    if (format.hasProperty(QTextFormat::LayoutDirection))
        start += attribute(u"dir"_s, format.layoutDirection() == Qt::RightToLeft ? u"rtl"_s : u"ltr"_s);
    return {start + u'>', u"</"_s + element + u'>'};
}

} // namespace

QString writeRuns(const std::vector<Run>& runs, const QFont& font, bool startsLine, const std::vector<int>& lineStarts)
{
    QString markup;
    Tags open;
    int position = 0;
    bool dropsBlank = startsLine;
    for (const Run& run : runs) {
        if (const Tags tags = tagsOf(run.format, font); tags.start != open.start) {
            markup += open.end + tags.start;
            open = tags;
        }
        for (const QChar c : run.text) {
            const QString written =
                run.format.hasProperty(ItemSource) ? itemMarkup(run.format) : characterMarkup(c, dropsBlank);
            markup += written;
            dropsBlank = written == u" " || written == u"<br/>";
            if (!c.isHighSurrogate() && std::ranges::binary_search(lineStarts, position - c.isLowSurrogate()))
                markup += u"<zvsl/>";
            ++position;
        }
    }
    return markup + open.end;
}

QString write(const std::vector<Paragraph>& paragraphs, const QFont& font)
{
    const auto isBlank = [](const Run& run) { return run.text.trimmed().isEmpty(); };
    if (paragraphs.size() == 1 && !paragraphs[0].format.intProperty(ListDepth) &&
        std::ranges::all_of(paragraphs[0].runs, isBlank))
        return {};

    QString markup = uR"(<head><meta name="qrichtext" content="1" /></head><body style="font-size:12pt">)"_s;
    std::vector<int> lists;
    for (const Paragraph& paragraph : paragraphs) {
        markup += listTags(lists, paragraph.format.intProperty(ListDepth), paragraph.format.intProperty(ListStyle));
        const Tags tags = tagsOf(paragraph, lists);
        markup += tags.start + writeRuns(paragraph.runs, font, true, paragraph.lineStarts) + tags.end;
    }
    return markup + listTags(lists, 0, 0).chopped(1) + u"</body>"_s;
}

QString writeFragment(const std::vector<Paragraph>& paragraphs, const QFont& font, bool startsParagraph)
{
    QString markup = u"<!--StartFragment-->"_s;
    std::vector<int> lists;
    for (const Paragraph& paragraph : paragraphs) {
        const bool isFirst = &paragraph == &paragraphs.front(), isWhole = !isFirst || startsParagraph;
        const QString opening =
            listTags(lists, paragraph.format.intProperty(ListDepth), paragraph.format.intProperty(ListStyle));
        const Tags tags = tagsOf(paragraph, lists);
        if (!isFirst) markup += opening;
        if (isWhole) markup += tags.start;
        markup += writeRuns(paragraph.runs, font, isWhole);
        if (&paragraph != &paragraphs.back()) markup += tags.end;
    }
    return markup;
}

} // namespace deqt
