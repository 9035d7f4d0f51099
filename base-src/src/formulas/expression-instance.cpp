// expression_instance: computes a formula with the numbers of other objects. The formula refers to the object in place
// k of the inputs as $k, and to one of its facets as $k.y; its copy in the output has the numbers bound to these names.

#include "zyvde-class.h"

#include "typed-formula.h"
#include "zyvde-base.h"

#include <cwchar>
#include <optional>

using namespace names;

namespace de {

namespace {

sDEObject* formulaOf(sDEObject* relation)
{
    return DELookupAttributeElement(relation, in_expression, 0, 1, expression);
}

// The number k of a reference whose "$" stands at `text`; `end` is set behind it.
std::optional<int> readReference(const wchar_t* text, const wchar_t*& end)
{
    int number = 0;
    if (*text != L'$' || text[1] < L'0' || text[1] > L'9' || DEParseInt(text + 1, &end, &number) <= 0)
        return std::nullopt;
    return number;
}

// ---------------------------------------------------------------------------------------------- computing

bool bindVariable(sDEObject* relation, sMKExpression* result, int variable, sMKReal* number)
{
    std::wstring name;
    if (mk().MKGetVariableName(result, variable, MKOutStreamToString(name)) < 0) return false;
    if (name.find(L'$') == name.npos) return true; // nothing of the relation's
    const wchar_t* end = nullptr;
    const auto place = readReference(name.c_str(), end);
    sDEObject* input = place ? DELookupAttributeElement(relation, in_objects, *place, 1, 0) : nullptr;
    // What the kernel doesn't know, such as a superscript 2 or a multiplication cross, it takes for a part of the name.
    if (!input || (*end && *end != L'.')) return false;
    DERealFacetRequest request{*end == L'.' ? end + 1 : L"x", number, {}, DERealFinite};
    // An undefined real keeps its last number, which means nothing.
    return DEProcessMessage(input, get_real_facet, &request) > 0 && request.state == DERealFinite &&
           mk().MKSetVariableValueI(result, variable, number, &request.units) >= 0;
}

bool compute(sDEObject* relation, sDEObject* output)
{
    for (int i = 0; i < DEGetAttributeSize(relation, in_objects); ++i)
        if (!DELookupAttributeElement(relation, in_objects, i, 1, 0)) return false;
    sDEObject* formula = formulaOf(relation);
    if (!formula) return false;
    sMKExpression *source = getMKExpression(formula), *result = getMKExpression(output);
    std::wstring text;
    if (mk().MKSerializeExpression(source, MKOutStreamToString(text)) < 0 ||
        mk().MKInitializeExpression(result, text.c_str()) != 1)
        return false;
    const Real number;
    for (int i = 0; i < mk().MKGetNumberOfVariables(result); ++i)
        if (!bindVariable(relation, result, i, number)) return false;
    return true;
}

int operateFormula(sDEObject* relation)
{
    if (sDEObject* output = DELookupAttributeElement(relation, out_expression, 0, 0, expression)) {
        setDefined(output, compute(relation, output));
        notifyValueChanged(output);
    }
    return 0;
}

// ---------------------------------------------------------------------------------------------- description

// An input as the reader sees it: a letter that leads to the object.
std::wstring linkTo(sDEObject* input, wchar_t letter)
{
    const int id = DEGetID(input);
    if (!id) return {letter};
    const std::wstring anchor = L"<zvanchor index=" + std::to_wstring(id) + L" facet=parent>" + letter + L"</zvanchor>";
    const sDEObject* label = getFirstContainingLabel(input);
    const bool highlighted = hasState(label, DEHighlighted);
    return highlighted ? L"<font color=#0000FF>" + anchor + L"</font>" : anchor;
}

int describe(sDEObject* relation, const DETextFacetRequest& request)
{
    sDEObject* formula = formulaOf(relation);
    std::wstring source, text;
    if (!formula || mk().MKSerializeExpression(getMKExpression(formula), MKOutStreamToString(source)) < 0) return 0;

    source = typedFormula(source);
    const auto append = [&](std::wstring piece) {
        htmlEncode(piece, piece.c_str());
        text += piece;
    };
    constexpr int letters = 26;
    bool refers = false;
    for (const wchar_t* at = source.c_str(); *at;) {
        const wchar_t* end = nullptr;
        const auto place = readReference(at, end);
        if (!place || *place >= letters) {
            append({*at++});
            continue;
        }
        refers = true;
        text += linkTo(DEGetAttributeElement(relation, in_objects, *place), static_cast<wchar_t>(L'a' + *place));
        if (end[0] == L'.' && end[1]) {
            text += L"<sub>";
            append({end[1]});
            text += L"</sub>";
            end += 2;
        }
        at = end;
    }
    if (refers) {
        std::wstring frame;
        appendStringValue(relation, L"ei_description_string", frame);
        setStringArg(frame, 0, text.c_str());
        text = frame;
    }
    return answerTextFacet(request, text);
}

int showFacet(sDEObject* relation, const DETextFacetRequest& request)
{
    if (!request.facet || !request.out) return -1;
    const std::wstring_view facet = request.facet;
    if (facet == L"type") return answerTextFacet(request, L"expression");
    return facet == L"desc" ? describe(relation, request) : passOn;
}

// ---------------------------------------------------------------------------------------------- editing

// Only a formula that refers to nothing shows a value that can be typed over.
bool canEdit(sDEObject* relation, const wchar_t& facet)
{
    sDEObject* formula = std::wstring_view(&facet) == L"x" ? formulaOf(relation) : nullptr;
    return formula && mk().MKGetNumberOfVariables(getMKExpression(formula)) == 0;
}

bool setFacet(sDEObject* relation, const DESetTextFacetRequest& request)
{
    if (!request.facet || !request.value || std::wstring_view(request.facet) != L"x") return false;
    sDEObject* formula = formulaOf(relation);
    std::wstring text = kernelFormula(withFormerUnits(getMKExpression(formula), request.value));
    const Expression trial;
    const Real value;
    MKUnits units{};
    return formula && mk().MKInitializeExpression(trial, text.c_str()) == 1 &&
           mk().MKGetNumberOfVariables(trial) == 0 && mk().MKEvaluateExpression(trial, value, &units) == 1 &&
           DEProcessMessage(formula, set_expression, text.data()) == 1;
}

// Does a real show what this relation computes?
bool computesSame(sDEObject* relation, sDEObject* candidate)
{
    sDEObject* other = DECheckAttribute(candidate, 0, real) ? DEGetControllingRelation(candidate) : nullptr;
    if (!DECheckAttribute(other, 0, expression_instance) ||
        DELookupAttributeElement(relation, in_expression, 0, 1, 0) !=
            DELookupAttributeElement(other, in_expression, 0, 1, 0))
        return false;
    const int count = DEGetAttributeSize(relation, in_objects);
    bool same = count == DEGetAttributeSize(other, in_objects);
    for (int i = 0; same && i < count; ++i)
        same = DELookupAttributeElement(relation, in_objects, i, 0, 0) ==
               DELookupAttributeElement(other, in_objects, i, 0, 0);
    return same;
}

const Class<> expression_instance_class{
    .id = expression_instance,
    .attributes = {{in_objects, any, Input}, {in_expression, 1, Input}, {out_real, 1}, {out_expression, 1, Output}},
    .messages = {{operate, operateFormula},
                 {can_edit_text_facet, canEdit},
                 {does_belong_to, computesSame},
                 {get_text_facet, showFacet},
                 {set_text_facet, setFacet}},
};

} // namespace

DE_REGISTRATION(ExpressionInstance, expression_instance_class)

} // namespace de
