// Reads markup in one pass. Open elements form a stack, of which each entry holds the formats in force; a paragraph
// begins with the first character after the start or the end of a block. Nothing is an error: unknown elements are
// passed over, and what is left open ends with the text.

#include "text-paragraphs.h"

#include "ground/conversions.h"

#include <QHash>
#include <QTextCursor>
#include <QTextDocument>
#include <QTextDocumentFragment>

#include <algorithm>
#include <cmath>

namespace deqt {

using namespace Qt::StringLiterals;

namespace {

// The scope at the bottom of the stack counts too, so 200 elements can be open at once. A deeper
// one is not opened, but its text is still read, in the formats of the innermost open element.
constexpr size_t deepest_nesting = 200;
constexpr double largest_font = 500, largest_margin = 2000; // points

// ---------------------------------------------------------------------------------------------- tags

struct Tag {
    QString name;
    Attributes attributes;
    bool closes = false, isEmpty = false;
};

// Expects `at` to be inside the text. A sign before a blank or a digit, as in "a < b" or "x<3",
// stays text, and so does one at the very end.
bool startsTag(QStringView text, qsizetype at)
{
    return text[at] == u'<' && at + 1 < text.size() &&
           (text[at + 1].isLetter() || QStringView(u"/!?").contains(text[at + 1]));
}

// Reads the tag or comment that starts at `at`, and moves behind it.
Tag readTag(QStringView text, qsizetype& at)
{
    // An end that is missing takes everything up to the end of the text with it, so an unclosed
    // comment swallows the rest.
    const auto skipPast = [&](QStringView end) {
        const qsizetype found = text.indexOf(end, at);
        at = found < 0 ? text.size() : found + end.size();
    };
    const auto takeWhile = [&](auto goesOn) {
        const qsizetype start = at;
        while (at < text.size() && goesOn(text[at])) ++at;
        return text.sliced(start, at - start);
    };
    // Moves on only when the character is there; the incremented position is at least 1 and so
    // counts as true.
    const auto take = [&](char16_t c) { return at < text.size() && text[at] == c && ++at; };
    const auto isBlank = [](QChar c) { return c.isSpace(); };
    // A name stops before a slash or an equals sign too, so both are left for the loop below to
    // take.
    const auto inName = [](QChar c) { return !c.isSpace() && c != u'>' && c != u'/' && c != u'='; };

    Tag tag;
    // Steps over the opening bracket first. The caller has made sure that a character follows it.
    if (text.sliced(++at).startsWith(u"!--")) {
        skipPast(u"-->");
        return tag;
    }
    tag.closes = take(u'/');
    // Element and attribute names become lower case here, so later comparisons and the lookup in
    // the style sheet need just one spelling.
    tag.name = takeWhile(inName).toString().toLower();
    // Blanks go first, then the loop ends behind the closing bracket or with the text. Each round
    // takes at least one character, be it a slash, an equals sign or part of a name, so broken
    // markup can't hold it up.
    while (takeWhile(isBlank), at < text.size() && !take(u'>')) {
        // The flag is set anew in each round, so a slash counts only when nothing but blanks stand
        // between it and the closing bracket. One between two attributes is forgotten in the next
        // round.
        if ((tag.isEmpty = take(u'/'))) continue;
        const QString name = takeWhile(inName).toString().toLower();
        takeWhile(isBlank);
        // An attribute without a value is dropped. Of two with the same name the later one stays.
        if (!take(u'=')) continue;
        takeWhile(isBlank);
        // In quotes a value can hold blanks and closing brackets, and without the second quote it
        // runs to the end of the text. Unquoted, it ends at a blank or a closing bracket, so the
        // slashes of a path belong to it. Entities are still in it; addAttributes replaces them
        // for the attributes it reads.
        const char16_t quote = take(u'"') ? u'"' : take(u'\'') ? u'\'' : u'\0';
        tag.attributes[name] =
            takeWhile([&](QChar c) { return quote ? c != quote : !c.isSpace() && c != u'>'; }).toString();
        if (quote) take(quote);
    }
    return tag;
}

// Empty for a name that means nothing.
QString entityText(QStringView name)
{
    // The frequent names are answered here, without building a document for each as the last step
    // does.
    static const QHash<QStringView, QChar> common{
        {u"lt", u'<'}, {u"gt", u'>'}, {u"amp", u'&'}, {u"quot", u'"'}, {u"nbsp", QChar::Nbsp}};
    if (const auto found = common.find(name); found != common.end()) return *found;
    if (name.startsWith(u'#')) {
        const bool isHex = name.startsWith(u"#x", Qt::CaseInsensitive);
        // Skips "#" or "#x": "#178" and "#xB2" both give 178, the raised 2. What can't be read as
        // a number gives 0, which is refused just like surrogates and codes beyond Unicode.
        const char32_t code = name.sliced(1 + isHex).toUInt(nullptr, isHex ? 16 : 10);
        const bool exists = code && code <= QChar::LastValidCodePoint && !QChar::isSurrogate(code);
        return exists ? QString::fromUcs4(&code, 1) : QString();
    }
    // Qt's own HTML reader knows the remaining names. If the ampersand is still in front, the name
    // meant nothing to it.
    const QString text = QTextDocumentFragment::fromHtml(u'&' + name.toString() + u';').toPlainText();
    return text.startsWith(u'&') ? QString() : text;
}

// ---------------------------------------------------------------------------------------------- styles

struct Style {
    QTextCharFormat characters;
    QTextBlockFormat block;
    // Counted in size classes, and applied in `open`, since the result depends on the size around
    // the element.
    int sizeStep = 0;
    bool isBlock = false, keepsBlanks = false, isHidden = false;
};

// Reads the number up to the first letter or percent sign and ignores the unit: "12px" and "12pt"
// are both 12. Text without a number gives 0 before the limits apply, and so does a number too
// large for a double.
double lengthOf(QStringView text, double least, double most)
{
    qsizetype end = 0;
    while (end < text.size() && !text[end].isLetter() && text[end] != u'%') ++end;
    const double length = text.first(end).toDouble();
    return std::isfinite(length) ? std::clamp(length, least, most) : 0;
}

// Classes 3 and 4 are both 12 points, so the points alone can't tell how far nested steps have
// come. That is why the class is stored too: two nested "big" go from 3 over 4 to 5, which is 14
// points.
void setSizeClass(QTextCharFormat& format, int size)
{
    constexpr int points[] = {8, 10, 12, 12, 14, 24, 36};
    size = std::clamp(size, 1, 7);
    format.setProperty(SizeClass, size);
    setPointSize(format, points[size - 1]);
}

void setStyleProperty(Style& style, QStringView name, QStringView value)
{
    static const QHash<QStringView, int> margins{{u"margin-top", QTextFormat::BlockTopMargin},
                                                 {u"margin-bottom", QTextFormat::BlockBottomMargin},
                                                 {u"margin-left", QTextFormat::BlockLeftMargin},
                                                 {u"margin-right", QTextFormat::BlockRightMargin}};
    static const QHash<QStringView, Qt::Alignment> alignments{{u"left", Qt::AlignLeft},
                                                              {u"right", Qt::AlignRight},
                                                              {u"center", Qt::AlignHCenter},
                                                              {u"justify", Qt::AlignJustify}};
    QTextCharFormat& format = style.characters;
    // An empty value, an unknown name or an unusable value leaves the style as it was.
    if (value.isEmpty()) return;
    // Of several families the first is taken, without its quotes. A font size below 1 is passed
    // over: stored as 0 it would count as no size at all in pointSizeOf.
    if (name == u"font-family")
        format.setFontFamilies({value.split(u',').front().toString().remove(u'\'').remove(u'"').trimmed()});
    else if (name == u"font-style")
        format.setFontItalic(value != u"normal");
    else if (name == u"font-weight")
        format.setFontWeight(value == u"bold" || value.toInt() > 500 ? QFont::Bold : QFont::Normal);
    else if (name == u"font-size" && lengthOf(value, 0, largest_font) >= 1)
        setPointSize(format, lengthOf(value, 0, largest_font));
    else if (name == u"text-decoration") {
        // Each line is set by itself, so underlined text inside struck out text has both. With
        // "none" all three are set to false rather than left out, as the merge in `open` must
        // override what is inherited.
        const bool none = value == u"none";
        if (none || value.contains(u"underline")) format.setFontUnderline(!none);
        if (none || value.contains(u"overline")) format.setFontOverline(!none);
        if (none || value.contains(u"line-through")) format.setFontStrikeOut(!none);
    } else if (name == u"vertical-align")
        format.setVerticalAlignment(value == u"super" ? QTextCharFormat::AlignSuperScript
                                    : value == u"sub" ? QTextCharFormat::AlignSubScript
                                                      : QTextCharFormat::AlignNormal);
    else if (name == u"color" && QColor::isValidColorName(value))
        format.setForeground(QColor::fromString(value));
    else if (name == u"white-space" && value == u"nowrap")
        format.setProperty(NoBreak, true);
    else if (name == u"white-space")
        style.keepsBlanks = value.startsWith(u"pre");
    else if (name == u"text-indent")
        style.block.setTextIndent(lengthOf(value, -largest_margin, largest_margin));
    else if (name == u"text-align" && alignments.contains(value))
        style.block.setAlignment(alignments[value]);
    else if (margins.contains(name))
        style.block.setProperty(margins[name], lengthOf(value, 0, largest_margin));
}

void addStyle(Style& style, QStringView properties)
{
    // Later properties override earlier ones. A piece without a colon, or with nothing before it,
    // is skipped.
    for (QStringView property : properties.split(u';'))
        if (const qsizetype colon = property.indexOf(u':'); colon > 0)
            setStyleProperty(style, property.first(colon).trimmed(), property.sliced(colon + 1).trimmed());
}

const QHash<QString, Style>& styleSheet()
{
    // Built at the first call and shared from then on, so `open` works on a copy of a style. An
    // element that isn't in here is passed over by takeTag, while its text is read.
    static const QHash<QString, Style> sheet = [] {
        QHash<QString, Style> styles;
        const auto add = [&](bool isBlock, QStringView elements, QStringView properties) {
            for (QStringView element : elements.split(u' ')) {
                // Several calls for the same element add up, but `isBlock` is that of the last
                // one, so an element has to be given the same kind in each.
                styles[element.toString()].isBlock = isBlock;
                addStyle(styles[element.toString()], properties);
            }
        };
        // These add no look of their own, but must be known so that they are opened and their
        // attributes or special meaning take effect.
        add(false, u"span font a big small head title style script td zvso zvanchor zvsex", u"");
        add(false, u"b strong th", u"font-weight:bold");
        add(false, u"i em cite var", u"font-style:italic");
        add(false, u"u", u"text-decoration:underline");
        add(false, u"s strike", u"text-decoration:line-through");
        add(false, u"sub", u"vertical-align:sub");
        add(false, u"sup", u"vertical-align:super");
        add(false, u"tt code", u"font-family:courier");
        add(false, u"nobr", u"white-space:nowrap");
        // The four classes of a formula are also looked up by addText for each piece, without a
        // check, so every element that splitExpression names must be in this sheet. They set the
        // slant explicitly, to override that of the text around them.
        add(false, u"zvsvar", u"font-style:italic");
        add(false, u"zvsnum zvsnor", u"font-style:normal");
        add(false, u"zvsexp", u"font-style:normal;vertical-align:super");
        add(false, u"zvsind", u"font-style:normal;vertical-align:sub");
        add(true, u"div ul ol li dt tr zvsli", u"");
        add(true, u"p pre h1 h2 h3 h4 h5", u"margin-top:12;margin-bottom:12");
        add(true, u"h1 h2 h3 h4 h5", u"font-weight:bold");
        // Adds to the two lines above: an h1 ends up bold, with 24 points and margins of 18 and
        // 12. The order matters, since the 18 replaces the 12 set before.
        add(true, u"h1", u"font-size:24;margin-top:18");
        add(true, u"h2", u"font-size:14;margin-top:16");
        add(true, u"h3", u"margin-top:14");
        add(true, u"h5", u"font-size:10;margin-bottom:4");
        add(true, u"pre", u"font-family:courier;white-space:pre");
        add(true, u"center", u"text-align:center");
        add(true, u"blockquote", u"margin-left:40;margin-right:40");
        add(true, u"dl", u"margin-top:8;margin-bottom:8");
        add(true, u"dd", u"margin-left:30");
        styles[u"zvsli"_s].block.setProperty(OwnBullet, true);
        styles[u"big"_s].sizeStep = 1;
        styles[u"small"_s].sizeStep = -1;
        for (const QString& element : {u"head"_s, u"title"_s, u"style"_s, u"script"_s}) styles[element].isHidden = true;
        return styles;
    }();
    return sheet;
}

// What the attributes of a tag add to the style of its element.
void addAttributes(Style& style, const Tag& tag)
{
    // The map runs in the order of its keys, so "align" comes before "style", and where both set
    // the alignment, "style" wins.
    for (auto at = tag.attributes.begin(); at != tag.attributes.end(); ++at) {
        const QString &name = at.key(), value = withoutEntities(*at);
        // A font size with a sign counts from class 3: "+2" gives 5, which is 14 points, and "-1"
        // gives 2. setSizeClass limits the result to 1 to 7.
        if (name == u"style")
            addStyle(style, value);
        else if (name == u"align")
            setStyleProperty(style, u"text-align", value.toLower());
        else if (name == u"dir")
            style.block.setLayoutDirection(value == u"rtl" ? Qt::RightToLeft : Qt::LeftToRight);
        else if (name == u"type") {
            // Upper and lower case differ here, as "a" and "A" are two styles. An unknown type
            // leaves the one that `open` has set for the list.
            for (int i = 0; i < std::ssize(list_styles); ++i)
                if (value == QLatin1StringView(list_styles[i])) style.block.setProperty(ListStyle, i);
        } else if (tag.name == u"li" && (name == u"listvalue" || name == u"value"))
            style.block.setProperty(ListValue, int(value.toShort()));
        else if (tag.name == u"a" && (name == u"href" || name == u"name") && !value.isEmpty())
            style.characters.setProperty(name == u"href" ? LinkTarget : AnchorName, value);
        else if (tag.name == u"font" && (name == u"color" || name == u"face"))
            setStyleProperty(style, name == u"color" ? QStringView(name) : u"font-family", value);
        else if (tag.name == u"font" && name == u"size")
            setSizeClass(style.characters,
                         value.toShort() + (value.startsWith(u'+') || value.startsWith(u'-') ? 3 : 0));
    }
}

// ---------------------------------------------------------------------------------------------- the reader

class Reader {
  public:
    std::vector<Paragraph> paragraphs;
    std::vector<Value::Part> parts;

    // Does all the reading, so the results are complete once the object exists. The markup is held
    // as a view and must outlive the reader.
    Reader(QStringView markup, const QTextCharFormat& format, bool isValue, bool continued)
        : markup_(markup), isValue_(isValue), dropsBlank_(!continued)
    {
        scopes_.emplace_back().characters = format;
        // A value keeps its blanks as they are; ordinary text joins them unless an element such as
        // pre says otherwise.
        scopes_.back().keepsBlanks = isValue;
        while (at_ < markup_.size()) startsTag(markup_, at_) ? takeTag() : takeText();
        // Closes what is still open with the same effects as closing tags: bottom margins, and
        // blanks for empty parts. The scope at the bottom stays, as beginParagraph may still need
        // it.
        closeTo(1);
        // readValue and fillDocument take the front paragraph without asking, so there has to be
        // one even for an empty string.
        if (paragraphs.empty()) beginParagraph();
    }

  private:
    // Its formats are the sums of everything open up to here, not just those of the element.
    // `isBlock` speaks of the element itself, `inBlock` of it or any around it.
    struct Scope : Style {
        QString element;
        bool isFormula = false, inBlock = false;
        size_t paragraphsBefore = 0;
    };

    // Called when there is something to show, so a row of block starts and ends leaves no empty
    // paragraphs. If a paragraph is open already, nothing happens.
    void beginParagraph()
    {
        if (std::exchange(inParagraph_, true)) return;
        QTextBlockFormat format = scopes_.back().block;
        // In a block the top margin is the one that openBlock has gathered, and closeTo adds the
        // bottom margin later. Text outside of blocks gets 12 points on both sides.
        format.setTopMargin(scopes_.back().inBlock ? topMargin_ : paragraph_margin);
        format.setBottomMargin(scopes_.back().inBlock ? 0 : paragraph_margin);
        // The flag is used up here, so the first paragraph of an entry gets the bullet and further
        // ones in the same entry don't.
        if (std::exchange(startsItem_, false)) format.setProperty(ListItem, true);
        // Behind another list its first number must say that it is the first.
        const bool followsList = !paragraphs.empty() && paragraphs.back().format.intProperty(ListDepth) >=
                                                            std::max(format.intProperty(ListDepth), 1);
        // The exchange stands first so that the flag is reset whatever the other conditions say.
        // Two numbered lists in a row both have depth 1, so the second gets the value 1 instead of
        // counting on. A list nested in an entry has depth 2 behind depth 1 and needs no value.
        if (std::exchange(startsList_, false) && followsList && format.boolProperty(ListItem) &&
            format.intProperty(ListStyle) >= first_numbered_style && !format.hasProperty(ListValue))
            format.setProperty(ListValue, 1);
        paragraphs.push_back({format, {}, {}});
        // The gathered margin is spent, and positions count from the start of the new paragraph.
        topMargin_ = length_ = lastLength_ = 0;
    }

    void endParagraph()
    {
        inParagraph_ = false;
        dropsBlank_ = true;
    }

    void append(const QString& text, const QTextCharFormat& format)
    {
        // Must come before beginParagraph, or blanks that were dropped between two blocks would
        // make a paragraph.
        if (text.isEmpty()) return;
        beginParagraph();
        std::vector<Run>& runs = paragraphs.back().runs;
        // Neighbours of equal format become one run. An item gets a run of its own even behind an
        // equal one, so each stays a single character with its source.
        if (!runs.empty() && !format.hasProperty(ItemSource) && runs.back().format == format)
            runs.back().text += text;
        else
            runs.push_back({text, format});
        // Lengths are in UTF-16 units, as Qt counts positions; a character outside the basic plane
        // has two.
        length_ += static_cast<int>(text.size());
        lastLength_ = text.size() > 1 && text.back().isLowSurrogate() ? 2 : 1;
        dropsBlank_ = text.back() == u' ' || text.back() == QChar::LineSeparator;
    }

    void takeText()
    {
        const qsizetype start = at_;
        // The first character is taken unseen, as the caller has found that no tag starts there.
        // Entities are replaced after the text is cut out, so a bracket written as an entity can't
        // start a tag.
        while (++at_ < markup_.size() && !startsTag(markup_, at_)) {}
        if (!scopes_.back().isHidden) addText(withoutEntities(markup_.sliced(start, at_ - start)));
    }

    void addText(const QString& source)
    {
        const Scope& scope = scopes_.back();
        QString text;
        text.reserve(source.size());
        // Works on a copy, as `append` sets the member from the text that is really added.
        // `dropped` ends up telling about the last character of the source.
        bool dropsBlank = dropsBlank_, dropped = false;
        for (QChar c : source) {
            const bool isBlank = c <= u' ' || c == QChar::ParagraphSeparator;
            // Where blanks are joined, one behind a blank, a line break or the start of a
            // paragraph is dropped: two blanks in "a  b" leave one. Where they are kept, carriage
            // returns go, and in a value line feeds too. A no-break space is not a blank here.
            dropped = scope.keepsBlanks ? c == u'\r' || (c == u'\n' && isValue_) : isBlank && dropsBlank;
            if (dropped) continue;
            if (scope.keepsBlanks && c == u'\n')
                c = QChar::LineSeparator;
            else if (isBlank && !(scope.keepsBlanks && c == u'\t'))
                c = u' ';
            else if (c == QChar::ObjectReplacementCharacter || c == u'\ufdd0' || c == u'\ufdd1')
                c = QChar::ReplacementCharacter; // to Qt these are objects and frames
            text += c;
            dropsBlank = c == u' ' || c == QChar::LineSeparator;
        }
        // Has to come before the formula is split, since the pieces may show other characters than
        // were typed, such as a dot for "*". Text in nested parts goes to the innermost one, whose
        // number is in force.
        if (const int part = scope.characters.intProperty(PartNumber)) parts[part - 1].source += text;
        if (scope.isFormula)
            splitExpression(text, [&](const QString& element, const QString& piece) {
                QTextCharFormat format = scope.characters;
                format.merge(styleSheet().find(element)->characters);
                append(piece, format);
            });
        else
            append(text, scope.characters);
        // Must follow `append`, which sets the length. In "a  " the second blank isn't shown, so a
        // zvsl behind it has no character to point at and is ignored.
        if (dropped) lastLength_ = 0;
    }

    void takeTag()
    {
        const Tag tag = readTag(markup_, at_);
        // Closing tags come before the test for hidden text, or nothing could end a script or
        // title element. Opening tags inside one are ignored.
        if (tag.closes)
            close(tag.name);
        else if (scopes_.back().isHidden)
            return;
        else if (tag.name == u"br")
            append(QChar(QChar::LineSeparator), scopes_.back().characters);
        else if (tag.name == u"hr")
            endParagraph();
        else if (tag.name == u"zvsl" && inParagraph_ && lastLength_)
            paragraphs.back().lineStarts.push_back(length_ - std::exchange(lastLength_, 0));
        else if ((tag.name == u"zvobject" || tag.name == u"img") && !isValue_)
            takeItem(tag);
        else if (const auto style = styleSheet().find(tag.name); style != styleSheet().end() && !tag.isEmpty)
            open(tag, *style);
    }

    // The content is kept as raw markup up to the next closing tag and not read here. Without one
    // the item has no content, and reading goes on right behind its opening tag.
    void takeItem(const Tag& tag)
    {
        constexpr QStringView closing = u"</zvobject>";
        QStringView content;
        if (tag.name == u"zvobject" && !tag.isEmpty && itemsAreClosed_) {
            const qsizetype end = markup_.indexOf(closing, at_);
            // Once a search has found no closing tag, there is none further on either. Remembering
            // this saves searching the rest of the text again for every later item.
            if ((itemsAreClosed_ = end >= 0)) {
                content = markup_.sliced(at_, end - at_);
                at_ = end + closing.size();
            }
        }
        Item item{tag.attributes, content.toString(), tag.name == u"zvobject"};
        // Behind an unclosed quote a value can hold more tags, which would be read as such when it is written.
        item.attributes.removeIf([](Attributes::iterator attribute) { return attribute->contains(u'>'); });
        QTextCharFormat format = scopes_.back().characters;
        // The item travels in the format of a single placeholder character, together with the
        // formats around it.
        format.setProperty(ItemSource, QVariant::fromValue(item));
        append(QChar(QChar::ObjectReplacementCharacter), format);
    }

    void open(const Tag& tag, Style style)
    {
        // A p ends at the next block and an li at the next li, as HTML lets their closing tags be
        // left out. This looks at the innermost element only, so a list inside an li doesn't end
        // it.
        if (style.isBlock && (scopes_.back().element == u"p" || (tag.name == u"li" && scopes_.back().element == u"li")))
            closeTo(scopes_.size() - 1);
        if (scopes_.size() > deepest_nesting) return;
        // Keeps neighbouring cells apart. Going through addText drops the blank before the first
        // cell of a row in ordinary text, where the row has just ended a paragraph.
        if (tag.name == u"td" || tag.name == u"th") addText(u" "_s);
        const bool isList = tag.name == u"ul" || tag.name == u"ol";
        // Set before the attributes are read, so that "type" can replace it.
        if (isList) style.block.setProperty(ListStyle, tag.name == u"ol" ? first_numbered_style : 0);
        addAttributes(style, tag);

        // Starting from a copy of the innermost scope is what makes formats inherit; closing an
        // element just drops its copy.
        Scope scope = scopes_.back();
        scope.element = tag.name;
        scope.isBlock = style.isBlock;
        scope.keepsBlanks |= style.keepsBlanks;
        scope.isHidden = style.isHidden;
        scope.isFormula |= tag.name == u"zvsex";
        QTextCharFormat& format = scope.characters;
        // Comes before the merge, so a size given in the element's own style wins over the step.
        // Without a class around it the step starts from 3.
        if (style.sizeStep)
            setSizeClass(format, (format.hasProperty(SizeClass) ? format.intProperty(SizeClass) : 3) + style.sizeStep);
        format.merge(style.characters);
        if (tag.name == u"zvso") format.setProperty(ObjectCode, numberIn(tag.attributes, u"id"_s).value_or(0));
        if (tag.name == u"zvanchor") openAnchor(tag.attributes, format);
        if (style.isBlock) openBlock(scope, style.block, isList);
        scopes_.push_back(std::move(scope));
    }

    // Outside a value an anchor names an object by its number, as a mention does.
    void openAnchor(const Attributes& attributes, QTextCharFormat& format)
    {
        // Parts count from 1 because a missing property reads as 0. Outside a value, index 3 with
        // the facet "e", whose code is 101, gives 3 x 256 + 101 = 869; index 0 gives no mention.
        if (isValue_) {
            parts.push_back({attributes, {}});
            format.setProperty(PartNumber, static_cast<int>(parts.size()));
        } else if (const unsigned object = numberIn(attributes, u"index"_s).value_or(0))
            format.setProperty(
                ObjectCode, static_cast<int>(object << 8 | uchar(attributes.value(u"facet"_s).toLatin1().data()[0])));
    }

    void openBlock(Scope& scope, const QTextBlockFormat& own, bool isList)
    {
        endParagraph();
        // A copy, since the merge below overwrites inherited margins that are needed for the sums.
        // A blockquote in another comes to 40 + 40 = 80 on each side.
        const QTextBlockFormat outer = scope.block;
        QTextBlockFormat& format = scope.block;
        format.merge(own);
        format.setLeftMargin(std::min(outer.leftMargin() + own.leftMargin(), largest_margin));
        format.setRightMargin(std::min(outer.rightMargin() + own.rightMargin(), largest_margin));
        // Not inherited: the outer block brings in its own bottom margin when it closes, for its
        // last paragraph.
        format.setBottomMargin(own.bottomMargin());
        // Top margins that meet don't add up. A div with 20 around a p with 12 gives 20.
        topMargin_ = std::max(topMargin_, own.topMargin());
        startsItem_ |= scope.element == u"li";
        // A list goes one level deeper. An li without a list around it gets depth 1, as if it had
        // one.
        if (isList || (startsItem_ && !outer.intProperty(ListDepth)))
            format.setProperty(ListDepth, outer.intProperty(ListDepth) + 1);
        // Otherwise a list inside a numbered entry would inherit the number of that entry.
        if (isList) format.clearProperty(ListValue);
        startsList_ |= isList;
        scope.inBlock = true;
        // Lets closeTo see whether the block has brought any paragraph, and so whether the last
        // one belongs to it.
        scope.paragraphsBefore = paragraphs.size();
    }

    void close(const QString& element)
    {
        // Finds the innermost element of that name and closes everything opened inside it as well.
        // Without a match nothing happens, and the scope at the bottom is not considered.
        for (size_t depth = scopes_.size() - 1; depth > 0; --depth)
            if (scopes_[depth].element == element) return closeTo(depth);
    }

    void closeTo(size_t depth)
    {
        // Each scope is popped after its turn, so what is appended or begun here still gets its
        // formats.
        for (; scopes_.size() > depth; scopes_.pop_back()) {
            const Scope& scope = scopes_.back();
            // A part that can be edited needs a place to click on.
            if (const int part = scope.element == u"zvanchor" ? scope.characters.intProperty(PartNumber) : 0)
                if (parts[part - 1].source.isEmpty() && parts[part - 1].attributes.contains(u"edit"_s))
                    append(u" "_s, scope.characters);
            if (!scope.isBlock) continue;
            // An empty p or li still makes a paragraph; other empty blocks, such as a div, leave
            // no trace.
            if (paragraphs.size() == scope.paragraphsBefore && (scope.element == u"p" || scope.element == u"li"))
                beginParagraph();
            endParagraph();
            if (paragraphs.size() == scope.paragraphsBefore) continue;
            QTextBlockFormat& last = paragraphs.back().format;
            // Where several blocks end together, the largest bottom margin counts: a p with 12 at
            // the end of a dl with 8 leaves 12.
            last.setBottomMargin(std::max(last.bottomMargin(), scope.block.bottomMargin()));
        }
    }

    const QStringView markup_;
    const bool isValue_;
    qsizetype at_ = 0;
    std::vector<Scope> scopes_;
    bool dropsBlank_, inParagraph_ = false, startsItem_ = false, startsList_ = false, itemsAreClosed_ = true;
    double topMargin_ = 0; // of the next paragraph
    int length_ = 0;       // of the paragraph
    int lastLength_ = 0;   // of the character that was read last; 0 when it isn't shown
};

} // namespace

// ---------------------------------------------------------------------------------------------- sizes

double pointSizeOf(const QTextCharFormat& format)
{
    const double units = format.intProperty(QTextFormat::FontPixelSize);
    // A size that isn't set reads as 0 and counts as 12 points; 42 units are 14.
    return units ? units / units_per_point : base_point_size;
}

void setPointSize(QTextCharFormat& format, double points)
{
    format.setProperty(QTextFormat::FontPixelSize, qRound(points * units_per_point));
}

void stepPointSize(QTextCharFormat& format, int steps)
{
    // The fraction is cut off before the size class is looked up.
    setPointSize(format, pointSizeOfSizeClass(sizeClassOfPointSize(int(pointSizeOf(format))) + steps));
}

// ---------------------------------------------------------------------------------------------- reading

std::vector<Paragraph> read(const QString& markup, const QTextCharFormat& format, bool continued)
{
    return std::move(Reader(markup, format, false, continued).paragraphs);
}

Value readValue(const QString& markup, const QTextCharFormat& format)
{
    // A button has neither runs nor parts, so only its opening tag is read, for the name of the
    // picture.
    if (qsizetype start = 0; markup.startsWith(u"<button"))
        return {{}, {}, readTag(markup, start).attributes.value(u"src"_s)};
    Reader reader(markup, format, true, false);
    Value value{std::move(reader.paragraphs.front().runs), std::move(reader.parts), {}};
    // A value has no paragraphs, so further ones are joined with line separators, and their
    // margins and list properties are lost.
    for (size_t i = 1; i < reader.paragraphs.size(); ++i) {
        value.runs.push_back({QChar(QChar::LineSeparator), format});
        value.runs.insert(value.runs.end(), reader.paragraphs[i].runs.begin(), reader.paragraphs[i].runs.end());
    }
    return value;
}

QString withoutEntities(QStringView text)
{
    // The view below is one longer, to have room for the semicolon. The limit also keeps a lone
    // ampersand from scanning far.
    constexpr qsizetype longest_name = 10;
    QString result;
    qsizetype copied = 0;
    for (qsizetype at = text.indexOf(u'&'); at >= 0; at = text.indexOf(u'&', at + 1)) {
        const QStringView rest = text.mid(at + 1, longest_name + 1);
        qsizetype length = 0;
        while (length < rest.size() && (rest[length].isLetterOrNumber() || rest[length] == u'#')) ++length;
        const QString meaning = length && rest.sliced(length).startsWith(u';') ? entityText(rest.first(length)) : u""_s;
        // What means nothing stays as typed, since `copied` doesn't move. The search resumes right
        // behind this ampersand, so a valid entity following it is still found.
        if (meaning.isEmpty()) continue;
        result.append(text.sliced(copied, at - copied)).append(meaning);
        // Skips the ampersand, the name and the semicolon. With the ampersand at 1 and the name
        // "lt", copying goes on at 5. The result isn't searched again, so a doubly written entity
        // loses one layer.
        copied = at + length + 2;
    }
    return result.append(text.sliced(copied));
}

namespace {

// Without formats 3² would become 32, so what is raised stays so where there are characters for it.
QString raised(QString text)
{
    // Characters are paired by place, so both strings must change together. One without a partner,
    // such as "q" or a capital, stays as it is.
    constexpr QStringView usual = u"0123456789+-\u2212=()abcdefghijklmnoprstuvwxyz",
                          small = u"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ᵃᵇᶜᵈᵉᶠᵍʰⁱʲᵏˡᵐⁿᵒᵖʳˢᵗᵘᵛʷˣʸᶻ";
    static_assert(usual.size() == small.size());
    for (QChar& c : text)
        if (const qsizetype at = usual.indexOf(c); at >= 0) c = small[at];
    return text;
}

} // namespace

QString plainText(const QString& markup)
{
    QString text;
    for (const Paragraph& paragraph : read(markup)) {
        for (const auto& [run, format] : paragraph.runs)
            if (!format.hasProperty(ItemSource))
                text += format.verticalAlignment() == QTextCharFormat::AlignSuperScript ? raised(run) : run;
        text += u'\n';
    }
    // Each paragraph has added a line feed, and there is at least one, so this cuts the last.
    return text.chopped(1).replace(QChar::LineSeparator, u'\n').replace(QChar::Nbsp, u' ');
}

void insertParagraphs(QTextCursor& cursor, std::span<const Paragraph> paragraphs)
{
    for (const Paragraph& paragraph : paragraphs) {
        // The first is recognised by its address and gets no block of its own. Its paragraph
        // format is not applied here; fillDocument sets it beforehand.
        if (&paragraph != paragraphs.data()) cursor.insertBlock(paragraph.format, {});
        for (const Run& run : paragraph.runs) cursor.insertText(run.text, run.format);
    }
}

void fillDocument(QTextDocument& document, const QString& markup)
{
    // With a default font of 9 points the scale is 0.75, so a heading of 24 points is shown with
    // 18.
    const double scale = document.defaultFont().pointSizeF() / base_point_size;
    std::vector<Paragraph> paragraphs = read(markup);
    for (Paragraph& paragraph : paragraphs) {
        std::erase_if(paragraph.runs, [](const Run& run) { return run.format.hasProperty(ItemSource); });
        for (auto& [text, format] : paragraph.runs) {
            format.setFontPointSize(pointSizeOf(format) * scale);
            // The units would otherwise be taken for real pixels. They can go only after
            // pointSizeOf has read them.
            format.clearProperty(QTextFormat::FontPixelSize);
            // The reader stores just the target of a link, so its usual look is added here.
            if (!format.hasProperty(LinkTarget)) continue;
            format.setFontUnderline(true);
            format.setForeground(Qt::blue);
        }
    }
    document.clear();
    QTextCursor cursor(&document);
    cursor.beginEditBlock();
    cursor.setBlockFormat(paragraphs.front().format);
    insertParagraphs(cursor, paragraphs);
    cursor.endEditBlock();
}

} // namespace deqt
