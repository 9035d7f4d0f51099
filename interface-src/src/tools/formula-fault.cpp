// The formula is read from left to right, where values and operators take turns. The kernel is stricter about names and
// numbers, and is asked about each of them; it is more patient with signs: it takes a++b, where a value got lost
// between the two, for a+b.

#include "formula-fault.h"

#include "formula-text.h"
#include "zyvde-base.h"
#include "zyvde-kernel.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

constexpr std::wstring_view blanks = L" \t\r\n", digits = L"0123456789.,", operators = L"+-*/^", root = L"\u221a";
constexpr std::wstring_view powers = L"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁽⁾", foreign_operators = L"×·÷:";

bool has(std::wstring_view set, wchar_t c)
{
    return set.find(c) != set.npos;
}

// A formula without names.
bool isKnown(const std::wstring& formula)
{
    const Expression trial;
    return mk().MKInitializeExpression(trial, formula.c_str()) == 1 && mk().MKGetNumberOfVariables(trial) == 0;
}

bool isOtherLength(std::wstring_view word)
{
    return word == L"mm" || word == L"dm" || word == L"m" || word == L"km";
}

// The name or number that begins here, with the sign in the exponent of 1e-3. Empty at all other signs.
std::wstring wordAt(const std::wstring& formula, size_t start)
{
    size_t end = start;
    for (; end < formula.size(); ++end) {
        const wchar_t c = formula[end];
        const bool isInNumber =
            end > start + 1 && has(L"+-", c) && has(L"eE", formula[end - 1]) && has(digits, formula[end - 2]);
        if (has(operators, c) && !isInNumber) break;
        if (has(blanks, c) || has(L"()", c) || has(root, c) || has(powers, c) || has(foreign_operators, c)) break;
    }
    return formula.substr(start, end - start);
}

// Only a number can stand for itself; a point has three.
std::optional<FormulaFault> findFaultOfInput(const std::wstring& reference, const Objects& inputs)
{
    const wchar_t* end = nullptr;
    int place = 0;
    if (DEParseInt(reference.c_str() + 1, &end, &place) <= 0 || place >= std::ssize(inputs)) return {};
    sDEObject* object = inputs[place];
    if (!object || isA(object, real) || isA(object, expression)) return {};
    const Real number;
    DERealFacetRequest request{end + 1, number, {}, DERealUndefined};
    if (*end == L'.' && DEProcessMessage(object, get_real_facet, &request) == 1) return {};
    return FormulaFault{L"formula_coordinate_fault_string", {inputLetter(place)}};
}

std::optional<FormulaFault> findFaultOfWord(const std::wstring& word, const Objects& inputs)
{
    if (word[0] == L'$') return findFaultOfInput(word, inputs);
    if (isKnown(word) || word == L"x" || word == L"y" || word == L"z") return {}; // the letters of equations
    if (isKnown(word + L"(1)")) return FormulaFault{L"formula_function_fault_string", word};
    if (isKnown(L'1' + word)) return FormulaFault{L"formula_value_fault_string", word};
    const std::wstring rest = word.substr(std::min(word.find_first_not_of(digits), word.size()));
    if (rest.empty()) return {};
    if (rest.size() < word.size() && isOtherLength(rest)) return FormulaFault{L"formula_unit_fault_string", rest};
    if (rest.size() < word.size()) return FormulaFault{L"formula_operator_fault_string", userText(rest)};
    const auto isInput = [&](wchar_t c) { return c >= L'a' && c < inputLetter(static_cast<int>(inputs.size())); };
    if (std::ranges::all_of(word, isInput)) return FormulaFault{L"formula_operator_fault_string", word.substr(1)};
    return FormulaFault{L"formula_name_fault_string", word};
}

} // namespace

std::optional<FormulaFault> findFault(const std::wstring& formula, const Objects& inputs)
{
    int open = 0;
    bool hasValue = false;
    std::wstring before; // the last sign or word
    for (size_t at = 0; at < formula.size();) {
        const wchar_t c = formula[at];
        const std::wstring word = wordAt(formula, at), sign{c};
        at += std::max<size_t>(word.size(), 1);
        if (has(blanks, c)) continue;
        if (has(foreign_operators, c)) return FormulaFault{L"formula_sign_fault_string", sign};
        if (word.empty()) {
            const bool isOfNumber = c == L'-' && before != L"+" && before != L"-";
            if (!hasValue && !isOfNumber && c != L'(' && !has(root, c))
                return FormulaFault{L"formula_value_fault_string", sign};
            if (has(powers, c)) continue;
            if (hasValue && c == L'(') return FormulaFault{L"formula_operator_fault_string", sign};
            open += (c == L'(') - (c == L')');
            if (open < 0) return FormulaFault{L"formula_bracket_fault_string", L"("};
            hasValue = c == L')';
            before = sign;
            continue;
        }
        if (hasValue && isKnown(before + L' ' + word)) continue; // its unit
        if (hasValue)
            return FormulaFault{isOtherLength(word) ? L"formula_unit_fault_string" : L"formula_operator_fault_string",
                                userText(word)};
        const size_t next = formula.find_first_not_of(blanks, at);
        const bool isCall = next != formula.npos && formula[next] == L'(';
        if (before == root && !has(digits, c)) return FormulaFault{L"formula_function_fault_string", before};
        if (isCall && isKnown(word + L"()"))
            at = std::min(formula.find(L')', next), formula.size() - 1) + 1;
        else if (isCall && isKnown(word + L"(1)"))
            continue;
        else if (const auto fault = findFaultOfWord(word, inputs))
            return fault;
        hasValue = true;
        before = word;
    }
    if (!hasValue) return FormulaFault{L"formula_end_fault_string"};
    if (open) return FormulaFault{L"formula_bracket_fault_string", L")"};
    return {};
}

} // namespace de
