#include "values.h"

#include <zyvde-base.h>

using namespace names;

namespace {

constexpr int decimals = 4;

// Text as people read it: without the tags and references of the markup.
std::wstring plainText(const std::wstring& markup)
{
    constexpr std::pair<std::wstring_view, wchar_t> references[] = {
        {L"&quot;", L'"'}, {L"&amp;", L'&'}, {L"&apos;", L'\''}, {L"&lt;", L'<'}, {L"&gt;", L'>'}, {L"&nbsp;", L' '}};
    std::wstring text;
    for (size_t i = 0; i < markup.size(); ++i) {
        if (markup[i] == L'<') {
            if (markup.compare(i, 4, L"<br>") == 0) text += L", ";
            i = std::min(markup.find(L'>', i), markup.size());
            continue;
        }
        wchar_t character = markup[i];
        const wchar_t* end = nullptr;
        int code = 0;
        if (markup.compare(i, 2, L"&#") == 0 && DEParseInt(&markup[i + 2], &end, &code) > 0 && *end == L';') {
            character = static_cast<wchar_t>(code);
            i = end - markup.data();
        }
        for (const auto& [reference, meaning] : references)
            if (markup.compare(i, reference.size(), reference) == 0) {
                character = meaning;
                i += reference.size() - 1;
                break;
            }
        text += character;
    }
    return text;
}

// What the object shows in a text, such as "(1, 2, 3)" for a point.
std::wstring shownValue(sDEObject* object)
{
    std::wstring facet, markup;
    DEOutStreamToString facetStream(facet), markupStream(markup);
    DEProcessMessage(object, get_coordinates_facet, &facetStream.stream);
    DETextFacetRequest request{};
    request.facet = facet.empty() ? L"x" : facet.c_str();
    request.precision = decimals;
    request.out = markupStream;
    return DEProcessMessage(object, get_text_facet, &request) > 0 ? plainText(markup) : L"";
}

std::wstring storedValue(sDEObject* object)
{
    sDETreeRep* node = DECreateTreeRep(DEGetClass(object), nullptr);
    DEProcessMessage(object, serialize_value_elements, node);
    std::wstring text;
    for (const sDETreeRep* element = node->child; element; element = element->next)
        if (element->name == value && element->text) text = element->text;
    DEDestroyTreeRep(node);
    return text;
}

} // namespace

std::wstring describe(sDEObject* object)
{
    std::wstring line = DEGetString(DEGetClass(object));
    if (const int id = DEGetID(object)) {
        line += L' ';
        DESerializeID(id, DEOutStreamToString(line));
    }
    std::wstring text = shownValue(object);
    if (text.empty()) text = storedValue(object);
    return text.empty() ? line : line + L" = " + text;
}

std::wstring change(sDEObject* document, std::wstring_view assignment)
{
    const size_t equals = assignment.find(L'=');
    if (equals == assignment.npos) return L"a change is written NAME=VALUE";
    const std::wstring typed(assignment.substr(equals + 1));
    const std::wstring target(assignment.substr(0, equals));
    const size_t dot = target.find(L'.');
    const std::wstring name = target.substr(0, dot);

    int id = 0;
    DEParseID(name.c_str(), &id);
    sDEObject* object = DEGetMemberByID(document, id);
    if (!object) return L"the document has no object '" + name + L"'";
    int answer = 0;
    if (dot != target.npos) {
        const std::wstring facet = target.substr(dot + 1);
        DESetTextFacetRequest request{0, facet.c_str(), 0, 0, 0, typed.c_str()};
        answer = DEProcessMessage(object, set_text_facet, &request);
    } else {
        if (DEGetControllingRelation(object)) return L"'" + name + L"' is computed from other objects";
        sDETreeRep* element = DECreateTreeRep(value, typed.c_str());
        answer = DEProcessMessage(object, parse_value_element, element);
        DEDestroyTreeRep(element);
    }
    return answer > 0 ? L"" : L"'" + target + L"' can't be '" + typed + L"'";
}
