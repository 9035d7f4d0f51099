// Rich texts without a front end: keeps the markup of each text, and counts how often its layout went stale.
#pragma once

#include <set>
#include <zyvde-class.h>
#include <zyvde-text-messages.h>

struct sTKHandle {
    sDEObject* owner;
    std::wstring markup;
    int stale = 0;
};

namespace text_kernel {

inline std::set<sTKHandle*> texts; // those that exist

// The place of a live item's attribute value in the markup.
inline std::pair<size_t, size_t> findAttribute(const std::wstring& markup, int item, const std::wstring& name)
{
    const size_t start = markup.find(L"<zvobject index=" + std::to_wstring(item));
    const size_t place = start == std::wstring::npos ? start : markup.find(L" " + name + L"=", start);
    if (place == std::wstring::npos) return {place, 0};
    const size_t begin = place + name.size() + 2;
    return {begin, markup.find_first_of(L" >", begin) - begin};
}

// `more` are further messages that a test needs.
inline int registerClass(const de::SharedAnswers& more = {})
{
    using namespace names;
    return de::registerClass(de::Class<>{
        .id = text_interface,
        .shared = {&more},
        .messages =
            {
                {tk_create_text,
                 [](TKCreateTextRequest& request) {
                     request.text = *texts.insert(new sTKHandle{request.owner, {}}).first;
                 }},
                {tk_destroy_text,
                 [](sTKHandle* text) {
                     if (!texts.erase(text)) return -1;
                     delete text;
                     return 1;
                 }},
                {tk_parse_text,
                 [](const TKTextRequest& request) {
                     // Answers 0 for a text that stays the same, and here also refuses a few.
                     const std::wstring markup = request.value ? request.value : L"";
                     if (markup == L"<broken") return -1;
                     return std::exchange(request.text->markup, markup) != markup ? 1 : 0;
                 }},
                {tk_serialize_text,
                 [](const TKTextOutRequest& request) {
                     const std::wstring& markup = request.text->markup;
                     if (markup.empty()) return 0;
                     request.out->putString(request.out->context, markup.data(), static_cast<int>(markup.size()));
                     return 1;
                 }},
                {tk_invalidate_text, [](sTKHandle* text) { ++text->stale; }},
                {tk_get_facet_attribute,
                 [](const TKGetFacetRequest& request) {
                     const auto [at, length] = findAttribute(request.text->markup, request.item, request.attribute);
                     if (!length) return 0;
                     request.out->putString(request.out->context, request.text->markup.data() + at,
                                            static_cast<int>(length));
                     return 1;
                 }},
                {tk_set_facet_attribute,
                 [](const TKSetFacetRequest& request) {
                     const auto [at, length] = findAttribute(request.text->markup, request.item, request.attribute);
                     if (length) request.text->markup.replace(at, length, request.value);
                     return length > 0;
                 }},
            },
    });
}

} // namespace text_kernel
