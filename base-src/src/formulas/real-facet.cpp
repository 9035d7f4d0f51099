// real_facet_of_object: a number that an object offers under a name, such as a coordinate, as a real of its own.

#include "zyvde-class.h"

#include "zyvde-base.h"

using namespace names;

namespace de {

namespace {

struct RealFacet {
    std::wstring name;
};

int setFacet(sDEObject* object, RealFacet& rep, const wchar_t* name)
{
    if (!name) return -1;
    rep.name = name;
    setDefined(object, true);
    notifyValueChanged(object);
    return 1;
}

int compute(sDEObject* relation, const RealFacet& rep)
{
    sDEObject* output = DELookupAttributeElement(relation, out_real, 0, 0, real);
    if (!output) return 0;
    sDEObject* input = DELookupAttributeElement(relation, in_object, 0, 1, 0);
    // The input writes its number straight into the output's.
    DERealFacetRequest request{rep.name.c_str(), getMKHandle<sMKReal>(output), {}, DERealFinite};
    const bool offered = input && request.value && DEProcessMessage(input, get_real_facet, &request) > 0 &&
                         DEProcessMessage(output, set_real_units_value, &request.units) >= 0;
    int state = offered ? request.state : DERealUndefined;
    DEProcessMessage(output, set_real_state_value, &state);
    // A number that can't be had shows as an undefined one, not as a missing value.
    setDefined(output, true);
    notifyValueChanged(output);
    return 0;
}

// Do two reals show the same facet of the same object?
bool showsSame(sDEObject* relation, const RealFacet& rep, sDEObject* candidate)
{
    sDEObject* other = DECheckAttribute(candidate, 0, real) ? DEGetControllingRelation(candidate) : nullptr;
    return DECheckAttribute(other, 0, real_facet_of_object) &&
           DELookupAttributeElement(relation, in_object, 0, 1, 0) ==
               DELookupAttributeElement(other, in_object, 0, 1, 0) &&
           rep.name == repOf<RealFacet>(other, real_facet_of_object)->name;
}

// "The abscissa of the point {0}", from the texts of the user's language.
int describe(sDEObject* relation, const RealFacet& rep, const DETextFacetRequest& request)
{
    if (!request.facet || !request.out) return -1;
    if (std::wstring_view(request.facet) != L"desc") return 0;
    sDEObject* input = DELookupAttributeElement(relation, in_object, 0, 0, 0);
    const wchar_t* inputClass = DEGetString(DEGetClass(input));
    std::wstring key = request.prefix ? request.prefix + std::wstring(L"_") : L"", text;
    key += rep.name + L"_" + (inputClass ? inputClass : L"") + L"_description_string";
    appendStringValue(relation, key.c_str(), text);
    setDescriptionStringArg(text, 0, input);
    return answerTextFacet(request, text);
}

const Class<RealFacet> real_facet_class{
    .id = real_facet_of_object,
    .attributes = {{in_object, 1, Input}, {out_real, 1, Output}},
    .stored = {{facet, [](const RealFacet& rep, std::wstring& text) { text = rep.name; }, setFacet}},
    .messages = {{set_input_facet, setFacet},
                 {operate, compute},
                 {does_belong_to, showsSame},
                 {get_text_facet, describe}},
};

} // namespace

DE_REGISTRATION(RealFacetOfObject, real_facet_class)

} // namespace de
