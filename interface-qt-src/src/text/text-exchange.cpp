// A text outside its handle: with its values written out, and on its way through the clipboard.

#include "text-handle.h"

#include "ground/conversions.h"
#include "zyvde-objects.h"

#include <QWidget>

using namespace names;

namespace deqt {

using namespace Qt::StringLiterals;

namespace {

// What a live item shows at this moment.
QString wordsOf(sDEObject* owner, const Element& item)
{
    // Without a value from its object, the item keeps the words between its tags.
    const std::optional<QString> value = resolveDEObject(owner, item.attributes);
    return value ? writeRuns(readValue(*value).runs, {}, false) : item.content;
}

} // namespace

QWidget* screenWindowOf(sDEObject* object)
{
    // The window is known to the owner of the object. Null comes back when there is no object or
    // owner, or when the message isn't answered with 1.
    DEWindowCreationData window{};
    sDEObject* document = object ? DEGetOwner(object) : nullptr;
    return document && DEProcessMessage(document, get_screen_window, &window) == 1 ? window.parent : nullptr;
}

QString makeHtmlString(sDEObject* owner, QString markup)
{
    // A value may hold live items in turn, even its own.
    int nestedLeft = 1000;
    // The first pass replaces the items of the markup itself and doesn't count them. Those that
    // their values bring along are counted, and from the 1001st on they become empty, so a value
    // that holds itself comes to an end.
    for (bool isNested = false; markup.contains(u"<zvobject"); isNested = true) {
        const auto valueOf = [&](Element& item) {
            return isNested && --nestedLeft < 0 ? QString()
                                                : resolveDEObject(owner, item.attributes).value_or(item.content);
        };
        // The tags would still be there, and the loop would go on forever.
        if (!replaceLiveItems(markup, valueOf)) return {};
    }
    constexpr QStringView start = u"<zvsex>", end = u"</zvsex>";
    for (qsizetype from = 0, to; (from = markup.indexOf(start, from)) >= 0 && (to = markup.indexOf(end, from)) >= 0;) {
        // With <zvsex>a*b</zvsex> at 0, to is 10; the first cut gives <zvsex>a*b, the second drops
        // the 7 letters of the tag. The search goes on behind the result, and an opening tag
        // without its end stays as it is.
        const QString formula = beautifyExpression(markup.sliced(from, to - from).sliced(start.size()));
        markup.replace(from, to + end.size() - from, formula);
        from += formula.size();
    }
    return markup;
}

int TKIGetHtmlString(sTKHandle* text, sDEOutStream* out)
{
    if (!isText(text) || !out) return -1;
    if (text->markup().empty()) return 0;
    QString html = makeHtmlString(text->owner, toQString(text->markup()));
    std::vector<Paragraph> paragraphs = read(html.remove(u"<zvsli>"_s).replace(u"</zvsli>"_s, u"<br>"_s));
    // Without line starts, the breaks of the stored layout stay out of the result.
    for (Paragraph& paragraph : paragraphs) paragraph.lineStarts.clear();
    de::put(out, write(paragraphs).toStdWString());
    return 1;
}

QString makeStringWithValues(sDEObject* owner, QString markup)
{
    replaceLiveItems(markup,
                     [&](Element& item) { return buildTag(u"zvobject"_s, item.attributes, wordsOf(owner, item)); });
    return markup;
}

QString makeCopyString(sDEObject* owner, QString markup)
{
    replaceLiveItems(markup, [&](Element& item) {
        const QString shown = wordsOf(owner, item);
        const std::optional<int> index = numberIn(item.attributes, u"index"_s);
        sDEObject* object = owner && index ? DEGetAttributeElement(owner, in_objects, *index) : nullptr;
        // An object without an id could not be found again when pasting, so its words alone are
        // copied.
        if (!object || !DEGetID(object)) return shown;
        // The index counts in the list of this owner and means nothing in another text. The id
        // takes its place, and TKIPasteText turns it back into an index.
        item.attributes.remove(u"index"_s);
        item.attributes[u"id"_s] = QString::number(DEGetID(object));
        return buildTag(u"zvobject"_s, item.attributes, shown);
    });
    return markup;
}

QString TKIGetCopyFromRender(sTKHandle* text, const QString& markup)
{
    if (!isText(text) || (text->owner && !de::isA(text->owner, names::text))) return {};
    return makeCopyString(text->owner, markup);
}

int TKIPasteText(sTKHandle* text, const QString& copy)
{
    if (!isText(text) || !de::isA(text->owner, names::text)) return 0;
    sDEObject* document = DEGetOwner(text->owner);
    // The number alone may mean another object, here by now or in another document.
    const de::Objects copied = de::elementsOf(DEGetMemberByID(document, clipboard), in_objects);
    QString markup = copy;
    replaceLiveItems(markup, [&](Element& item) {
        const int id = numberIn(item.attributes, u"id"_s).value_or(0);
        sDEObject* object = id ? DEGetMemberByID(document, id) : nullptr;
        // An object counts if the clipboard of this document lists it too. Otherwise the item is
        // pasted as the words that makeCopyString put between its tags.
        const int index = object && std::ranges::count(copied, object) ? de::liveItemFor(text->owner, object) : -1;
        if (index < 0) return item.content;
        item.attributes.remove(u"id"_s);
        item.attributes[u"index"_s] = QString::number(index);
        // The content stays empty, since the item asks its object for the value.
        return buildTag(u"zvobject"_s, item.attributes, {});
    });
    return TKInsertText(text, markup.toStdWString().c_str());
}

} // namespace deqt
