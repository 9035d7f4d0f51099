// Texts show values of the figure in live items. When such a value goes, or doesn't come along with a copy, the text
// keeps what it showed last, as plain words. So a copy takes along what its items show.

#include "copy-paste.h"

#include <algorithm>
#include <functional>
#include <set>
#include <sstream>
#include <utility>

using namespace names;

namespace de {

namespace {

constexpr std::wstring_view item_start = L"<zvobject", item_end = L"</zvobject>", place_of_value = L"index=";
constexpr std::wstring_view line_mark = L"<zvsl/>"; // stands behind the first character of a line

// The number that the item has in the text's list; -1 without one.
int indexIn(const std::wstring& tag)
{
    int index = -1;
    if (const size_t found = tag.find(place_of_value); found != tag.npos)
        DEParseInt(tag.c_str() + found + place_of_value.size(), nullptr, &index);
    return index;
}

// What the text shows, with each live item filled.
std::wstring markupWithValues(sDEObject* words)
{
    std::wstring markup;
    sTKHandle* handle = getTextHandle(words);
    if (TKGetTextElement(handle, TKTextWithValues, 0, DEOutStreamToString(markup)) != 1)
        TKTextSerialize(handle, DEOutStreamToString(markup));
    return markup;
}

// Where a live item was the first character of a line, the first letter of its words is.
void moveLineMark(std::wstring& markup, size_t words, size_t end)
{
    if (markup.compare(end, line_mark.size(), line_mark) != 0) return;
    markup.erase(end, line_mark.size());
    while (words < end && markup[words] == L'<') words = markup.find(L'>', words) + 1;
    if (words < end) markup.insert((markup[words] == L'&' ? markup.find(L';', words) : words) + 1, line_mark);
}

std::wstring writtenID(const sDEObject* object)
{
    std::wstring written;
    DESerializeID(DEGetID(object), DEOutStreamToString(written));
    return written;
}

} // namespace

void writeOutLostValues(sDEObject* words, const ObjectSet& going)
{
    Objects shown = elementsOf(words, in_objects);
    if (shown.empty()) return;
    for (sDEObject*& one : shown)
        if (going.contains(one)) one = nullptr;
    std::wstring markup = markupWithValues(words);
    for (size_t start = 0; (start = markup.find(item_start, start)) != markup.npos;) {
        const size_t content = markup.find(L'>', start) + 1, end = markup.find(item_end, content);
        if (!content || end == markup.npos) break;
        const auto index = static_cast<size_t>(indexIn(markup.substr(start, content - start)));
        if (index < shown.size() && shown[index]) {
            markup.erase(content, end - content);
            start = content;
        } else {
            markup.erase(end, item_end.size());
            moveLineMark(markup, content, end);
            markup.erase(start, content - start);
        }
    }
    // The numbers of lost objects must not come to mean others.
    DEClearAttribute(words, in_objects);
    if (std::ranges::any_of(shown, std::identity())) setElements(words, in_objects, shown);
    TKTextParse(getTextHandle(words), markup.c_str());
}

void writeOutLostValues(const ObjectSet& going)
{
    Objects losing;
    for (sDEObject* value : going.objects())
        DEGetMatchingObservers(value, DEValueChanged, text, DEObjectStreamToVector(losing));
    for (sDEObject* words : ObjectSet(losing).objects())
        if (!going.contains(words)) writeOutLostValues(words, going);
}

std::wstring takeElement(sDETreeRep& element, int name)
{
    sDETreeRep** place = &element.child;
    while (*place && (*place)->name != name) place = &(*place)->next;
    if (!*place) return {};
    const OwnedTree taken(*place);
    *place = std::exchange(taken->next, nullptr);
    return taken->text ? taken->text : L"";
}

void addShownValues(sDEObject* words, sDETreeRep& element)
{
    if (DEGetAttributeSize(words, in_objects) <= 0) return;
    takeElement(element, value);
    addElement(&element, value, markupWithValues(words));
}

void removeLostValues(const sDETreeRep& data, const Objects& known)
{
    std::set<std::wstring> ids;
    for (const sDEObject* one : known) ids.insert(writtenID(one));
    for (const sDETreeRep* element = data.child; element; element = element->next)
        for (const sDETreeRep* part = element->child; part; part = part->next)
            if (part->name == id && part->text) ids.insert(part->text);
    for (sDETreeRep* element = data.child; element; element = element->next) {
        if (element->name != text) continue;
        std::wistringstream shown(takeElement(*element, in_objects));
        std::wstring left;
        for (std::wstring one; shown >> one;) left += one.starts_with(L'%') && !ids.contains(one) ? L"* " : one + L' ';
        if (!left.empty()) addElement(element, in_objects, left);
    }
}

} // namespace de
