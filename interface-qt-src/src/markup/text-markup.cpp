/*
 * Reads and writes the markup of texts, labels and formulas. resolveTag and buildTag take elements
 * apart and put them together, and replaceLiveItems uses the former to exchange items inside a
 * longer markup. A label consists of typed words and a tail that starts at its first live item:
 * labelMarkup joins the two with blanks of special widths, by which labelCaption and labelName
 * later tell what was added. Formulas get indices, and a cursor position is converted between the
 * typed and the shown form. For display, expressions are split into runs of numbers, variables,
 * exponents and other signs.
 */
#include "text-markup.h"

#include "text-paragraphs.h"

#include <QRegularExpression>

namespace deqt {

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView item_start = u"<zvobject";
// Between a name and a value behind it that would read as one number, or as a product. They belong to neither.
constexpr QChar gap = u'\u2003', thinGap = u'\u2004';
constexpr QStringView equals = u"\u2004=\u2004", colon = u":\u2005";

// Takes one pair after another off the front: id=5 name="a b" gives id and 5, then name and a b.
// On false, the attributes may already hold the pairs read before the failure.
bool resolveAttributes(QStringView text, Attributes& attributes)
{
    while (!(text = text.trimmed()).isEmpty()) {
        const qsizetype equals = text.indexOf(u'=');
        if (equals < 0) return false;
        const QStringView name = text.first(equals).trimmed();
        text = text.sliced(equals + 1).trimmed();
        const bool quoted = text.startsWith(u'"');
        // The flag also serves as the index to search from: 1 skips the opening quote. An unquoted
        // value without a blank behind it runs to the end of the text.
        const qsizetype end = text.indexOf(quoted ? u'"' : u' ', quoted);
        if (quoted && end < 0) return false;
        const QStringView value = end < 0 ? text : text.first(end).sliced(quoted);
        if (name.isEmpty() || value.isEmpty()) return false;
        attributes[name.toString()] = value.toString();
        text = end < 0 ? QStringView() : text.sliced(end + 1);
    }
    return true;
}

QString escaped(QString text)
{
    // The ampersand goes first, or those of the new entities would be escaped again.
    return text.replace(u'&', u"&amp;"_s).replace(u'<', u"&lt;"_s).replace(u'>', u"&gt;"_s);
}

// One letter before the underscore and letters behind it: R_max has the index max, while x_1 has
// none.
const QRegularExpression& formulaIndex()
{
    static const QRegularExpression pattern(u"([a-zA-Z])_([a-zA-Z]+)"_s);
    return pattern;
}

// Where the exponent ends that a circumflex at `at` starts; `at` when it starts none. Only a whole number is raised: of
// 2^-x and x^2.5 a part would be, and they would read as something else.
qsizetype exponentEnd(QStringView formula, qsizetype at)
{
    qsizetype end = at + 1;
    if (formula[at] != u'^' || end == formula.size()) return at;
    if (formula[end] == u'+' || formula[end] == u'-') ++end;
    while (end < formula.size() && formula[end].isDigit()) ++end;
    const bool goesOn = end < formula.size() && QStringView(u"^.,").contains(formula[end]);
    // Without a digit the last character is still the circumflex or the sign, so nothing is
    // raised. In x^-2+1 the circumflex at 1 gives 4, just behind the 2.
    return formula[end - 1].isDigit() && !goesOn ? end : at;
}

QString classOf(QChar c)
{
    // Signs and separators count with the digits, so -2.5 stays in one run.
    if (c.isDigit() || QStringView(u"+-.,°").contains(c)) return u"zvsnum"_s;
    return c >= u'x' && c <= u'z' ? u"zvsvar"_s : u"zvsnor"_s;
}

} // namespace

// ---------------------------------------------------------------------------------------------- elements

QString buildTag(const QString& name, const Attributes& attributes, const QString& content)
{
    // Attributes without a value are left out, as resolveAttributes would reject them. Only values
    // with a blank are quoted, and nothing is escaped, so a value must not contain quotes or a
    // closing bracket.
    QString tag = u'<' + name;
    for (auto at = attributes.begin(); at != attributes.end(); ++at)
        if (!at->isEmpty()) tag += u' ' + at.key() + u'=' + (at->contains(u' ') ? u'"' + *at + u'"' : *at);
    return tag + u'>' + content + u"</"_s + name + u'>';
}

// Gives nothing unless a complete element starts at the position. Its end is the index of the last
// bracket: 7 for <b>x</b> at 0. The first matching closing tag ends it, so elements of the same
// name can't be nested.
std::optional<Element> resolveTag(const QString& text, qsizetype position)
{
    if (position < 0 || position >= text.size() || text[position] != u'<') return {};
    const qsizetype tagEnd = text.indexOf(u'>', position);
    if (tagEnd < 0) return {};
    qsizetype nameEnd = position + 1;
    while (nameEnd < tagEnd && !text[nameEnd].isSpace()) ++nameEnd;
    const QString closing = u"</"_s + text.sliced(position + 1, nameEnd - position - 1) + u'>';
    const qsizetype contentEnd = text.indexOf(closing, tagEnd);
    Element element;
    // Simplifying turns line breaks and tabs into single blanks, the only separator that
    // resolveAttributes knows.
    if (contentEnd < 0 || !resolveAttributes(text.sliced(nameEnd, tagEnd - nameEnd).simplified(), element.attributes))
        return {};
    element.content = text.sliced(tagEnd + 1, contentEnd - tagEnd - 1);
    element.end = contentEnd + closing.size() - 1;
    return element;
}

// A missing attribute reads as an empty text and, like 12px, gives no number, which keeps it apart
// from a real 0.
std::optional<int> numberIn(const Attributes& attributes, const QString& name)
{
    bool isNumber = false;
    const int number = attributes.value(name).toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

// The replacement may return nothing to leave an item as it is. It must not change the end of the
// element, from which the search goes on. False means that an item could not be read: those before
// it are replaced, and the rest is kept unchanged.
bool replaceLiveItems(QString& markup, const std::function<std::optional<QString>(Element&)>& replacement)
{
    QString result;
    qsizetype copied = 0, at = markup.indexOf(item_start);
    for (std::optional<Element> item; at >= 0 && (item = resolveTag(markup, at));
         at = markup.indexOf(item_start, item->end))
        if (const std::optional<QString> text = replacement(*item)) {
            // Copies what stands between the last replaced item and this one, including items that
            // were left alone.
            result.append(QStringView(markup).sliced(copied, at - copied)).append(*text);
            copied = item->end + 1;
        }
    markup = result + markup.sliced(copied);
    return at < 0;
}

QString withLineSeparators(QString text)
{
    static const QRegularExpression lineEnd(u"\r\n|[\r\n\u2029]"_s), unprintable(u"[\\x00-\\x1f\ufffc\ufdd0\ufdd1]"_s);
    // The order matters: line ends and tabs are control characters too and would be removed
    // without a trace. The pair \r\n is matched first, so it makes one break and not two.
    return text.replace(lineEnd, u"\u2028"_s).replace(u'\t', QString(4, QChar::Nbsp)).remove(unprintable);
}

// ---------------------------------------------------------------------------------------------- labels

QString labelTail(const QString& label)
{
    const qsizetype start = label.indexOf(item_start);
    return start < 0 ? QString() : label.sliced(start);
}

QString labelMarkup(const QString& label)
{
    // A word or a formula: r*PA, d(A,g), a + c.
    static const QRegularExpression index(u"(?<=[\\p{L}\\p{M}])(\\d+)"_s),
        term(u"^(?=.*\\p{L})([-+*/\u00b7^:.,]?([\\p{L}\\p{M}\\p{N}'\u2019\u2032\u2033_|]|\\([^\\s()]+\\)))+$"_s);
    // Blanks around an operator are dropped for the test only, so that a + c passes as a term and
    // is still shown as typed.
    static const QRegularExpression blanks(u"(?<=\\S) ?([-+*/\u00b7:]) ?(?=\\S)"_s);
    const QString tail = labelTail(label), typed = label.chopped(tail.size());
    // Of several blanks markup shows one.
    QString name = escaped(typed).replace(u"  "_s, u" \u00a0"_s);
    // Digits behind a letter become an index, as in A1. This comes after escaping, which would
    // spoil the new tags.
    name.replace(index, u"<zvsind>\\1</zvsind>"_s);
    const std::optional<Element> value = resolveTag(tail, 0);
    const QString facet = value ? value->attributes.value(u"facet"_s) : QString();
    // An x facet is joined by an equals sign and an eqn facet by a colon. Other items get no sign.
    const QStringView sign = facet == u"x" ? equals : facet == u"eqn" ? colon : QStringView();
    if (!sign.isEmpty() && term.match(QString(typed).replace(blanks, u"\\1"_s)).hasMatch())
        return name + sign.toString() + tail;
    // A sign typed at the end is not repeated: r= is followed by a thin gap and the value.
    if (!sign.isEmpty() && typed.endsWith(sign.trimmed())) return name + thinGap + tail;
    // A number or equation stands apart from other words, unless it is calculated with, as in "2*". Coordinates only
    // mustn't run into a number.
    const auto endsIn = [](const QString& text, QStringView signs) {
        return !text.isEmpty() && signs.contains(text.back());
    };
    // With a sign, "length is" gets a gap and "2*" none. Without one, only a number or sign at the
    // end calls for it; A1 doesn't, because its markup ends in a tag.
    const bool isApart = sign.isEmpty() ? !tail.isEmpty() && endsIn(name, u"0123456789.,+-\u2212")
                                        : !typed.isEmpty() && !endsIn(typed, u" \u00a0*/\u00b7^(");
    return isApart ? name + gap + tail : name + tail;
}

namespace {

// As it is shown, with all that joins it to a value but the gap.
QString shownCaption(const QString& markup)
{
    QString front = plainText(markup.chopped(labelTail(markup).size()));
    if (front.endsWith(gap)) front.chop(1);
    while (!front.isEmpty() && front.front().isSpace()) front.remove(0, 1);
    return front;
}

} // namespace

QString labelCaption(const QString& markup)
{
    // The special blanks become ordinary ones, so the caption can be compared or shown as normal
    // text.
    return shownCaption(markup).replace(thinGap, u' ').replace(colon.back(), u' ');
}

QString labelName(const QString& markup)
{
    const QString caption = shownCaption(markup);
    for (const QStringView sign : {equals, colon})
        if (caption.endsWith(sign)) return caption.chopped(sign.size());
    // Chops one character if a thin gap is there and none otherwise, so a sign that the user typed
    // stays in the name.
    return caption.chopped(caption.endsWith(thinGap));
}

// ---------------------------------------------------------------------------------------------- formulas

QString typedFormulaMarkup(const QString& formula)
{
    // Escaping comes first, so that the tags and the &nbsp; added afterwards survive.
    return escaped(formula).replace(formulaIndex(), u"\\1<zvsind>\\2</zvsind>"_s).replace(u' ', u"&nbsp;"_s);
}

int shownPosition(const QString& formula, int typedPosition)
{
    int position = typedPosition;
    for (const QRegularExpressionMatch& match : formulaIndex().globalMatch(formula))
        position -= match.capturedEnd(1) < typedPosition;
    return position;
}

int typedPosition(const QString& formula, int shownPosition)
{
    int position = shownPosition;
    // Matches come from left to right, and the position already includes the underscores passed so
    // far. In a_b+c_d, the shown 4 grows to 5 and then, as the second match starts at 4, to 6,
    // where the d is.
    for (const QRegularExpressionMatch& match : formulaIndex().globalMatch(formula))
        position += match.capturedStart() < position;
    return position;
}

// Hands over the runs in order: 3x^2 gives zvsnum with 3, zvsvar with x and zvsexp with 2, without
// the circumflex.
void splitExpression(QStringView formula, const std::function<void(const QString&, const QString&)>& take)
{
    for (qsizetype at = 0, end; at < formula.size(); at = end) {
        if ((end = exponentEnd(formula, at)) > at) {
            take(u"zvsexp"_s, formula.sliced(at + 1, end - at - 1).toString());
            continue;
        }
        const QString element = classOf(formula[at]);
        // A circumflex has the class of ordinary letters, so in a^2 the run must also stop where
        // an exponent starts. The first step guarantees progress.
        for (++end; end < formula.size() && classOf(formula[end]) == element && exponentEnd(formula, end) == end;)
            ++end;
        take(element, formula.sliced(at, end - at).toString().replace(u'*', u'·'));
    }
}

QString beautifyExpression(const QString& expression)
{
    QString markup;
    for (qsizetype at = 0; at < expression.size();) {
        const bool isTag = expression[at] == u'<';
        qsizetype end = expression.indexOf(isTag ? u'>' : u'<', at);
        // A tag includes its closing bracket, while plain text stops before the next opening one.
        // An unfinished piece runs to the end.
        end = end < 0 ? expression.size() : end + isTag;
        const QStringView piece = QStringView(expression).sliced(at, end - at);
        if (isTag)
            markup += piece;
        else
            splitExpression(withoutEntities(piece), [&](const QString& element, const QString& text) {
                // Entities were resolved before splitting, so that &lt; counts as one character;
                // the pieces therefore have to be escaped anew.
                markup += buildTag(element, {}, escaped(text));
            });
        at = end;
    }
    return markup;
}

} // namespace deqt
