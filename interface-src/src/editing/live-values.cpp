// Texts show values of the figure in live items. When such a value goes, or doesn't come along with a copy, the text
// keeps what it showed last, as plain words. So a copy takes along what its items show.

#include "copy-paste.h"

#include <algorithm>
#include <functional>

using namespace names;

namespace de {

namespace {

constexpr std::wstring_view item_start = L"<zvobject", item_end = L"</zvobject>", place_of_value = L"index=";
constexpr std::wstring_view line_mark = L"<zvsl/>"; // tells where the lines began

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

} // namespace

void writeOutLostValues(sDEObject* words, const ObjectSet& going)
{
    Objects shown = elementsOf(words, in_objects);
    if (shown.empty()) return;
    for (sDEObject*& one : shown)
        if (going.contains(one)) one = nullptr;
    std::wstring markup = markupWithValues(words);
    bool isLost = false;
    for (size_t start = 0; (start = markup.find(item_start, start)) != markup.npos;) {
        const size_t content = markup.find(L'>', start) + 1, end = markup.find(item_end, content);
        if (!content || end == markup.npos) break;
        const auto index = static_cast<size_t>(indexIn(markup.substr(start, content - start)));
        if (index < shown.size() && shown[index]) {
            markup.erase(content, end - content);
            start = content;
        } else {
            // Still in one piece: no line ends between a number and its unit.
            markup.replace(end, item_end.size(), L"</nobr>");
            markup.replace(start, content - start, L"<nobr>");
            isLost = true;
        }
    }
    // The lines are broken anew.
    for (size_t mark; isLost && (mark = markup.find(line_mark)) != markup.npos;) markup.erase(mark, line_mark.size());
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

void addShownValues(sDEObject* words, sDETreeRep& element)
{
    if (DEGetAttributeSize(words, in_objects) <= 0) return;
    removeElement(element, [](const sDETreeRep& part) { return part.name == value; });
    addElement(&element, value, markupWithValues(words));
}

} // namespace de
