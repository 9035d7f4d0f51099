#include "graphics/rich-text.h"

#include "zyvde-objects.h"

#include <string_view>

using namespace names;

namespace de {

// ---------------------------------------------------------------------------------------------- the text

RichText::~RichText()
{
    if (handle_) TKDestroyText(handle_);
}

RichText& RichText::operator=(const RichText& other)
{
    std::wstring markup;
    if (&other != this && other.write(DEOutStreamToString(markup))) parse(markup.c_str());
    return *this;
}

void RichText::create(sDEObject* owner)
{
    handle_ = TKCreateText(owner);
}

bool RichText::parse(const wchar_t* markup)
{
    if (handle_) return TKTextParse(handle_, markup) >= 0;
    markup_ = markup;
    return true;
}

bool RichText::write(sDEOutStream* out) const
{
    if (handle_) return TKTextSerialize(handle_, out) >= 0;
    put(out, markup_);
    return true;
}

void RichText::invalidate() const
{
    if (handle_) TKInvalidateText(handle_);
}

bool hasLiveItem(sTKHandle* text)
{
    // The markup comes in one piece. It isn't copied, since every step of a drag asks.
    bool found = false;
    sDEOutStream search{[](void* context, const wchar_t* piece, int length) {
                            if (std::wstring_view(piece, length).find(L"<zvobject") != std::wstring_view::npos)
                                *static_cast<bool*>(context) = true;
                        },
                        &found};
    return text && TKTextSerialize(text, &search) > 0 && found;
}

// ---------------------------------------------------------------------------------------------- live items

namespace {

// How the object came about: "of the cube", where the text has ${0} for what it was made from. False when its relation
// has no class name.
bool appendDefinition(sDEObject* object, sDEObject* relation, std::wstring& text)
{
    appendTextFacet(relation, L"implicit_def", text);
    if (!text.empty()) return true;
    const wchar_t* name = DEGetString(DEGetClass(relation));
    if (!name) return false;
    for (const wchar_t* ending : {L"_implicit_string", L"_string"})
        if (text.empty()) appendStringValue(object, (std::wstring(name) + ending).c_str(), text);
    text = fillPlaceholders(text, [&](const std::wstring&) {
        const Objects inputs = inputsOf(relation);
        std::wstring origin;
        DEOutStreamToString stream(origin);
        DETextFacetRequest request{};
        request.facet = L"the_type";
        request.out = stream;
        if (!inputs.empty()) answerLiveItem(inputs.front(), request);
        return origin;
    });
    return true;
}

} // namespace

int answerLiveItem(sDEObject* object, DETextFacetRequest request)
{
    if (!object) return 0;
    // The object is asked for itself. It may have a text with items of its own.
    request.item = 0;
    if (const int answer = DEProcessMessage(object, get_text_facet, &request)) return answer;

    std::wstring phrase = request.facet ? request.facet : L"", name, definition;
    sDEObject* relation = DEGetControllingRelation(object);
    constexpr std::wstring_view labelWord = L"_label", typeWord = L"type", the = L"the_";
    if (const size_t place = phrase.find(labelWord); place != std::wstring::npos) {
        phrase.erase(place, labelWord.size());
        appendTextFacet(getNameLabel(object), L"value", name);
        if (name.empty() && phrase.starts_with(the)) phrase.replace(0, the.size(), L"this_");
    }
    if (relation && phrase.starts_with(L"a_new_") && !appendDefinition(object, relation, definition)) return -1;
    if (const size_t place = phrase.find(typeWord); place != std::wstring::npos) {
        std::wstring type;
        if (appendTextFacet(relation, L"type", type) || appendTextFacet(object, L"type", type))
            phrase.replace(place, typeWord.size(), type);
    }

    std::wstring text;
    if (!appendStringValue(object, (phrase + L"_string").c_str(), text)) text = L"(?)";
    if (!name.empty()) text += L" <i><b><font color=#666666>" + name + L"</font></b></i>";
    if (!definition.empty()) text += L" (" + definition + L")";
    return answerTextFacet(request, text);
}

int editLiveItem(sDEObject* object, DESetTextFacetRequest request)
{
    request.item = 0;
    return object ? DEProcessMessage(object, set_text_facet, &request) : 0;
}

int liveItemFor(sDEObject* text, sDEObject* object)
{
    DE_REQUIRE(text && object, -1);
    const bool isLabel = isA(text, glabel);
    if (isLabel && object == getLabelTarget(text)) return 0;
    std::vector<sDEObject*> shown;
    for (int i = 0; i < DEGetAttributeSize(text, in_objects); ++i)
        shown.push_back(DEGetAttributeElement(text, in_objects, i));
    for (int i = static_cast<int>(shown.size()) - 1; i >= isLabel; --i)
        if (shown[i] == object) return i;
    // The first place in a label's list is never asked for.
    if (isLabel && shown.empty()) shown.push_back(object);
    shown.push_back(object);
    const auto count = static_cast<int>(shown.size());
    return DESetAttribute(text, in_objects, count, shown.data()) < 0 ? -1 : count - 1;
}

} // namespace de
