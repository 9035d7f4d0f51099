// text: a rich text of a page, which may show values of the objects in its list.

#include "graphics/rich-text.h"

#include "zyvde-class.h"

using namespace names;

namespace de {

namespace {

struct Text {
    RichText text;
    DETextPicked picked{};
};

int invalidate(const Text& rep)
{
    rep.text.invalidate();
    return passOn;
}

bool writeMarkup(const Text& rep, std::wstring& markup)
{
    if (!rep.text.write(DEOutStreamToString(markup))) throw std::runtime_error("text");
    return !markup.empty();
}

int showFacet(sDEObject* object, const Text& rep, DETextFacetRequest& request)
{
    if (!request.out) return -1;
    if (request.facet && std::wstring_view(request.facet) == L"richtext")
        return TKGetTextElement(rep.text.handle(), TKTextForCopying, 0, request.out) == 1;
    const long long count = DEGetAttributeSize(object, in_objects);
    if (count == 0) return 0;
    // Items may count from the end.
    const auto place = static_cast<int>((count + request.item) % count);
    return answerLiveItem(DEGetAttributeElement(object, in_objects, place), request);
}

int setFacet(sDEObject* object, const DESetTextFacetRequest& request)
{
    return editLiveItem(DEGetAttributeElement(object, in_objects, request.item), request);
}

int highlight(sDEObject* object, const Text& rep, DEFacetHighlightRequest& request)
{
    sDEObject* shown = DEGetAttributeElement(object, in_objects, request.item);
    if (!shown) return 0;
    request.flags = 0;
    DEProcessMessage(shown, get_facet_highlight, &request);
    if (request.elementId && request.elementId == rep.picked.elementId && request.facetId == rep.picked.facetId) {
        const sDEObject* view = DEGetFirstMatchingObserver(object, DEValueChanged, 0);
        if (hasState(view, DEHighlighted)) request.flags |= 1;
    }
    return 1;
}

const Class<Text> text_class{
    .id = names::text,
    .birth = DEDefined,
    .attributes = {{in_objects, any, Watched}},
    .stored = {{value, writeMarkup,
                [](Text& rep, const wchar_t* markup) { return rep.text.parse(markup ? markup : L"") ? 1 : -1; }}},
    .messages =
        {
            {notify_creation, [](sDEObject* object, Text& rep) { rep.text.create(object); }},
            {create_links, invalidate},
            {notify_subject_value_changed, invalidate},
            {notify_attribute_destroyed, invalidate},
            {query_accept_attribute, invalidate},
            {get_text_handle, [](const Text& rep, sTKHandle*& out) { out = rep.text.handle(); }},
            {get_text_facet, showFacet},
            {set_text_facet, setFacet},
            {set_text_picked_element, [](Text& rep, const DETextPicked& picked) { rep.picked = picked; }},
            {get_facet_highlight, highlight},
        },
};

} // namespace

DE_REGISTRATION(Text, text_class)

} // namespace de
