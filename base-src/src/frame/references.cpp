// Following references, reading the inputs of relations, and finding what belongs to an object.

#include "zyvde-class.h"

#include "formulas/typed-formula.h"
#include "zyvde-base.h"

using namespace names;

sDEObject* DEGetTopOwner(sDEObject* object)
{
    while (sDEObject* owner = DEGetOwner(object)) object = owner;
    return object;
}

// An element of a sequence asks for its sequence and its index through this function. All these questions share the
// steps of the outermost one, which only the references of a damaged file use up.
sDEObject* DEDereference(sDEObject* object)
{
    constexpr int most_steps = 1000;
    static int depth = 0, steps = 0;
    if (depth == 0) steps = 0;
    sDEObject* const first = object;
    while (steps <= most_steps && (de::isA(object, ref) || de::isA(object, seq_element))) {
        sDEObject* next = nullptr;
        ++steps;
        ++depth;
        const int answer = DEProcessMessage(object, get_target, &next);
        --depth;
        object = answer < 0 ? nullptr : next;
    }
    if (steps <= most_steps) return object;
    if (depth == 0) de::warnOfDamage(first, L"refers to itself, or by too long a way.");
    return nullptr;
}

sDEObject* DELookupAttributeElement(sDEObject* object, int attribute, int index, int mustBeDefined, int classId)
{
    return DECheckAttribute(DEDereference(DEGetAttributeElement(object, attribute, index)), mustBeDefined, classId);
}

namespace de {

void warnOfDamage(const sDEObject* object, const wchar_t* damage)
{
    static std::pair<long long, const wchar_t*> last;
    const std::pair now(DEGetChangeCount(), damage);
    if (std::exchange(last, now) != now) Message(DEWarning) << object << L" " << damage;
}

int areOutputsEqual(sDEObject* a, sDEObject* b)
{
    if (!a || !b) return 0;
    if (a == b) return 1;
    sDEObject* outputs[] = {a, b};
    for (sDEObject* output : outputs)
        if (sDEObject* relation = DEGetControllingRelation(output))
            if (const int answer = DEProcessMessage(relation, are_outputs_equal, outputs)) return answer < 0 ? -1 : 1;
    return 0;
}

sDEObject* getLabelTarget(sDEObject* label)
{
    sDEObject* relation = DEGetControllingRelation(label);
    sDEObject* target = DEGetAttributeElement(relation, in_target, 0);
    return target ? target : DEGetAttributeElement(relation, in_object, 0);
}

bool isNameLabel(sDEObject* label)
{
    sDEObject* relation = DEGetControllingRelation(label);
    return relation && !DEGetAttributeElement(relation, in_target, 0);
}

namespace {

std::vector<sDEObject*> labelRelationsOf(sDEObject* object)
{
    std::vector<sDEObject*> relations;
    DEGetMatchingObservers(object, DEValueChanged, label_relation, DEObjectStreamToVector(relations));
    return relations;
}

} // namespace

sDEObject* getNameLabel(sDEObject* object)
{
    for (sDEObject* relation : labelRelationsOf(object))
        if (!DEGetAttributeElement(relation, in_target, 0))
            if (sDEObject* label = DEGetAttributeElement(relation, out_label, 0)) return label;
    return nullptr;
}

sDEObject* getFirstContainingLabel(sDEObject* object)
{
    for (sDEObject* relation : labelRelationsOf(object))
        if (DEGetAttributeElement(relation, in_target, 0) == object)
            return DEGetAttributeElement(relation, out_label, 0);
    return nullptr;
}

sDEObject* getNumberOn(sDEObject* mark)
{
    if (!isA(mark, gobject) || DEProcessMessage(mark, query_accept_name_label, nullptr) != 0) return nullptr;
    for (sDEObject* relation : labelRelationsOf(mark))
        if (DEGetAttributeElement(relation, in_target, 0)) return DEGetAttributeElement(relation, out_label, 0);
    return nullptr;
}

bool isHiddenLayer(sDEObject* layer)
{
    int visible = 0;
    return DEProcessMessage(layer, get_int_value, &visible) == 1 && !(visible & 1);
}

sMKExpression* getMKExpression(sDEObject* expression)
{
    return getMKHandle<sMKExpression>(expression);
}

int evaluateExpressionToReal(const wchar_t* expression, sMKReal* real)
{
    DE_REQUIRE(expression && real && DEGetMathKernelInstance(), -1);
    try {
        const Expression compiled;
        MKUnits units{};
        return mk().MKInitializeExpression(compiled, kernelFormula(expression).c_str()) == 1 &&
               mk().MKGetNumberOfVariables(compiled) == 0 && mk().MKEvaluateExpression(compiled, real, &units) == 1 &&
               !units.angle && !units.length && !units.time;
    } catch (...) {
        return -1;
    }
}

} // namespace de
