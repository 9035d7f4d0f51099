// The entry points of formulas.

#include "expressions/equation.h"
#include "linear/systems.h"

#include <cwchar>

using namespace mk;

namespace {

std::wstring_view viewOf(const wchar_t* text)
{
    return text ? std::wstring_view(text) : std::wstring_view();
}

Variable* variableAt(Expression& expression, int index)
{
    const bool exists = index >= 0 && index < int(expression.variables.size());
    return exists ? &expression.variables[index] : nullptr;
}

int putText(const std::wstring& text, sMKOutStream* stream)
{
    if (text.empty() || !stream || !stream->putString) return -1;
    stream->putString(stream->context, text.data(), int(text.size()));
    return 1;
}

int setValue(Variable* variable, const sMKReal* value, const MKUnits* units)
{
    if (!variable || !units) return -1;
    variable->value = UReal{mk_ccast<Scalar>(value)->value, *units};
    return 1;
}

int getValue(const Variable* variable, sMKReal* value, MKUnits* units)
{
    if (!variable || !variable->value || !units) return -1;
    mk_cast<Scalar>(value)->value = variable->value->value;
    *units = variable->value->units;
    return 1;
}

} // namespace

sMKExpression* MKCreateExpression()
{
    return guarded([] { return createHandle<sMKExpression>(std::make_unique<Expression>()); });
}

int MKDestroyExpression(sMKExpression* expression)
{
    return expression ? destroyObject<Expression>(expression) : 0;
}

int MKCopyExpression(sMKExpression* source, sMKExpression* destination)
{
    return copyObject<Expression>(source, destination);
}

int MKAreExpressionsEqual(sMKExpression* a, sMKExpression* b)
{
    return guarded([&] { return mk_ccast<Expression>(a) == mk_ccast<Expression>(b); });
}

int MKInitializeExpression(sMKExpression* expression, const wchar_t* text)
{
    return guarded([&] { return mk_cast<Expression>(expression)->initialize(viewOf(text)) == Compiled; });
}

int MKGetExpression(sMKExpression* expression, sMKOutStream* stream)
{
    return guarded([&] { return putText(mk_ccast<Expression>(expression)->text(), stream); });
}

int MKSerializeExpression(sMKExpression* expression, sMKOutStream* stream)
{
    return guarded([&] {
        const Expression* object = mk_ccast<Expression>(expression);
        if (!stream) return -1;
        MKwostream(stream) << object->text();
        return 0;
    });
}

int MKParseExpression(sMKExpression* expression, const wchar_t* text, const wchar_t** end)
{
    return guarded([&] {
        mk_cast<Expression>(expression)->initialize(viewOf(text));
        if (end) *end = text + viewOf(text).size();
        return 0;
    });
}

int MKGetNumberOfVariables(sMKExpression* expression)
{
    return guarded([&] { return int(mk_ccast<Expression>(expression)->variables.size()); });
}

int MKGetVariableName(sMKExpression* expression, int index, sMKOutStream* stream)
{
    return guarded([&] {
        const Variable* variable = variableAt(*mk_cast<Expression>(expression), index);
        return variable ? putText(variable->name, stream) : -1;
    });
}

int MKGetVariableIndex(sMKExpression* expression, const wchar_t* name)
{
    return guarded([&] {
        Expression* object = mk_cast<Expression>(expression);
        const Variable* variable = object->find(viewOf(name));
        return variable ? int(variable - object->variables.data()) : -1;
    });
}

int MKSetVariableValueN(sMKExpression* expression, const wchar_t* name, const sMKReal* value, const MKUnits* units)
{
    return guarded([&] { return setValue(mk_cast<Expression>(expression)->find(viewOf(name)), value, units); });
}

int MKSetVariableValueI(sMKExpression* expression, int index, const sMKReal* value, const MKUnits* units)
{
    return guarded([&] { return setValue(variableAt(*mk_cast<Expression>(expression), index), value, units); });
}

int MKGetVariableValueN(sMKExpression* expression, const wchar_t* name, sMKReal* value, MKUnits* units)
{
    return guarded([&] { return getValue(mk_cast<Expression>(expression)->find(viewOf(name)), value, units); });
}

int MKGetVariableValueI(sMKExpression* expression, int index, sMKReal* value, MKUnits* units)
{
    return guarded([&] { return getValue(variableAt(*mk_cast<Expression>(expression), index), value, units); });
}

int MKEvaluateExpression(sMKExpression* expression, sMKReal* value, MKUnits* units)
{
    return guarded([&] {
        if (!units) return -1;
        *units = {};
        Scalar* real = mk_cast<Scalar>(value);
        const auto result = mk_ccast<Expression>(expression)->evaluate();
        if (!result) return -1;
        real->value = result->value;
        *units = result->units;
        return 1;
    });
}

int MKGetPlaneByExpression3(sMKExpression* expression, sMKPlane3* plane)
{
    return guarded([&] {
        const Expression* equation = mk_ccast<Expression>(expression);
        Plane3* result = mk_cast<Plane3>(plane);
        const auto coefficients = isPlane3(*equation);
        if (!coefficients) return 0;
        const auto built = Plane3::fromCoordinates(*coefficients);
        if (!built) return -1;
        *result = *built;
        return 1;
    });
}
