// 1. Signs that no formula has are replaced: roots and π get their names, and raised digits come down. Products get the
//    sign that 2x leaves out.
// 2. One walk splits what stands in each pair of brackets into terms, and the terms at their "^".
// 3. The terms are put together again from the inside, with the brackets that the other language needs. Where a unit
//    belongs to more than the number in front of it, the kernel gets it as a factor of its own, such as 1cm.

#include "typed-formula.h"

#include "zyvde-base.h"
#include "zyvde-kernel.h"

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <vector>

namespace de {

namespace {

constexpr const wchar_t *blanks = L" \t\r\n", *signs_and_blanks = L"+- \t\r\n";
constexpr std::wstring_view length_unit = L"cm", units[] = {length_unit, L"deg", L"\u00b0", L"rad", L"rd"};

void namePi(std::wstring& text)
{
    constexpr wchar_t pi_sign = L'\u03c0';
    for (size_t sign; (sign = text.find(pi_sign)) != text.npos;) text.replace(sign, 1, L"pi");
}

void nameRoots(std::wstring& text)
{
    constexpr wchar_t root_sign = L'\u221a';
    for (size_t sign; (sign = text.find(root_sign)) != text.npos;) {
        if (text[sign + 1] != L'(') {
            const wchar_t *start = text.c_str() + sign + 1, *end = nullptr;
            int radicand = 0;
            if (DEParseInt(start, &end, &radicand) <= 0) return;
            text.insert(end - text.c_str(), L")").insert(sign + 1, L"(");
        }
        const bool isFactor = sign && (std::iswalnum(text[sign - 1]) || text[sign - 1] == L')');
        text.replace(sign, 1, isFactor ? L"*sqrt" : L"sqrt");
    }
}

// On many keyboards "^" and "2" arrive as one raised digit.
void lowerPowers(std::wstring& text)
{
    constexpr std::wstring_view raised_signs = L"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁽⁾", plain = L"0123456789+-()";
    for (size_t at = 0, end; (at = text.find_first_of(raised_signs, at)) != text.npos; at = end) {
        end = std::min(text.find_first_not_of(raised_signs, at), text.size());
        for (size_t i = at; i < end; ++i) text[i] = plain[raised_signs.find(text[i])];
        const bool isSum = text[at] != L'(' && text.find_first_of(L"+-", at + 1) < end;
        if (isSum) text.insert(end, 1, L')');
        text.insert(at, isSum ? L"^(" : L"^");
    }
}

// A number may stand right before a bracket, and before the letters of an equation. The digits of a name are no number.
void writeProducts(std::wstring& text)
{
    constexpr const wchar_t* digits = L"0123456789.";
    for (size_t at = 0; (at = text.find_first_of(digits, at)) != text.npos;) {
        const bool isNumber = !at || !(std::iswalnum(text[at - 1]) || std::wcschr(L"$_", text[at - 1]));
        at = std::min(text.find_first_not_of(digits, at), text.size());
        const size_t factor = text.find_first_not_of(blanks, at);
        if (isNumber && factor != text.npos && std::wcschr(L"xyz(", text[factor])) text.replace(at, factor - at, L"*");
    }
}

// ---------------------------------------------------------------------------------------------- terms

// What stands between two operators that are no "^". Each operand has its signs and blanks.
struct Term {
    wchar_t before = 0; // the operator
    std::vector<std::wstring> operands{1};
};

bool isSum(wchar_t before)
{
    return before == L'+' || before == L'-';
}

std::wstring_view withoutSign(std::wstring_view operand)
{
    operand.remove_prefix(std::min(operand.find_first_not_of(signs_and_blanks), operand.size()));
    return operand.substr(0, operand.find_last_not_of(blanks) + 1);
}

bool isNegative(std::wstring_view operand)
{
    return operand.substr(0, operand.find_first_not_of(signs_and_blanks)).find(L'-') != operand.npos;
}

bool isNumber(std::wstring_view operand)
{
    const std::wstring_view number = withoutSign(operand);
    if (number == L"pi" || number == L"Pi" || number == L"PI") return true;
    return !number.empty() && !std::wcschr(L"eE", number[0]) &&
           number.find_first_not_of(L"0123456789.,eE+-") == number.npos;
}

// Where the unit behind a number or bracket begins. That of an angle isn't raised: 0.1rad^2 is 0.01.
size_t findUnit(std::wstring_view operand, bool isRaised = true)
{
    for (const std::wstring_view name : units) {
        const bool isLength = name == length_unit;
        const size_t unit = operand.rfind(name);
        if (unit == operand.npos || (isRaised && !isLength)) continue;
        const std::wstring_view value = operand.substr(0, unit),
                                power = withoutSign(operand.substr(unit + name.size()));
        const bool isOfValue = isNumber(value) || withoutSign(value).ends_with(L')');
        if (isOfValue && (power.empty() || (isLength && (power == L"2" || power == L"3")))) return unit;
    }
    return operand.npos;
}

// A single centimetre is the same, whether it is raised with its number or without.
bool isUnitAlone(std::wstring_view operand)
{
    const size_t unit = findUnit(operand);
    return unit != operand.npos && withoutSign(operand.substr(0, unit)) == L"1";
}

// Whether a factor, which is written for the kernel, is known and has no unit.
bool isPlainNumber(const std::wstring& factor)
{
    const Expression trial;
    const Real number;
    MKUnits units{};
    return mk().MKInitializeExpression(trial, factor.c_str()) == 1 &&
           mk().MKEvaluateExpression(trial, number, &units) == 1 && !units.angle && !units.length && !units.time;
}

void putInBrackets(std::wstring& text, size_t start)
{
    text.insert(std::min(start, text.size()), 1, L'(');
    text.insert(text.find_last_not_of(blanks) + 1, 1, L')');
}

std::wstring writeForKernel(std::vector<Term> terms)
{
    std::wstring text;
    bool isPlain = true; // all factors so far are numbers without units
    for (size_t at = 0; at < terms.size(); ++at) {
        std::vector<std::wstring>& operands = terms[at].operands;
        if (isSum(terms[at].before)) isPlain = true;
        if (terms[at].before == L'*' && std::ranges::count(units, withoutSign(operands[0])))
            operands[0].insert(operands[0].find_first_not_of(signs_and_blanks), 1, L'1');
        for (size_t i = 0; i < operands.size(); ++i) {
            const bool isLast = i + 1 == operands.size();
            const size_t unit = findUnit(operands[i], !isLast);
            if (unit == std::wstring::npos) continue;
            // Behind 3/4 it is the unit of the quotient, but 6cm/4cm is divided by a length.
            const bool isDivisor = terms[at].before == L'/', isOfQuotient = isDivisor && isPlain;
            // The kernel itself gives the unit behind a single power to all of it, as in 10^-2 cm.
            const bool isOfNumber = isNumber(operands[i].substr(0, unit)) && !isOfQuotient;
            if (isOfNumber && (isLast ? i < 2 : i == 0 && isUnitAlone(operands[i]))) continue;
            Term factor{isDivisor && !isOfQuotient ? L'/' : L'*', {L'1' + operands[i].substr(unit)}};
            factor.operands.insert(factor.operands.end(), operands.begin() + i + 1, operands.end());
            operands[i].erase(unit);
            operands.resize(i + 1);
            terms.insert(terms.begin() + at + 1, std::move(factor));
            break;
        }
        const Term& term = terms[at];
        std::wstring power = term.operands.back();
        for (size_t i = term.operands.size() - 1; i-- > 0;) {
            const std::wstring& base = term.operands[i];
            power = base + L'^' + power;
            if (isNegative(base)) putInBrackets(power, base.find_first_not_of(signs_and_blanks));
            if (i > 0) putInBrackets(power, base.find_first_not_of(blanks));
        }
        if (term.before) text += term.before;
        text += power;
        isPlain = isPlain && isPlainNumber(power);
    }
    return text;
}

std::wstring writeAsTyped(std::vector<Term> terms)
{
    std::wstring text;
    bool isPlain = true;
    for (const auto& [before, operands] : terms) {
        std::wstring power = operands[0];
        for (size_t i = 1; i < operands.size(); ++i) {
            const bool isPlain = !isNegative(power) && (findUnit(power) == power.npos || isUnitAlone(power));
            if (i > 1 || !isPlain) putInBrackets(power, power.find_first_not_of(blanks));
            power += L'^' + operands[i];
        }
        const bool hasUnit = findUnit(operands.back(), false) != std::wstring::npos || isUnitAlone(operands[0]);
        if (isSum(before)) isPlain = true;
        if (before == L'/' && hasUnit && isPlain) putInBrackets(power, power.find_first_not_of(blanks));
        if (before) text += before;
        text += power;
        isPlain = isPlain && isPlainNumber(power);
    }
    return text;
}

std::wstring translate(const std::wstring& formula, bool isTyped)
{
    const auto write = isTyped ? writeForKernel : writeAsTyped;
    std::vector<std::vector<Term>> open{{Term{}}}; // for each bracket around this place
    for (size_t i = 0; i < formula.size(); ++i) {
        const wchar_t c = formula[i];
        std::vector<Term>& terms = open.back();
        std::wstring& operand = terms.back().operands.back();
        const bool isSign = c == L'+' || c == L'-', isBegun = !withoutSign(operand).empty();
        const bool isInNumber = isSign && operand.size() > 1 && std::wcschr(L"eE", operand.back()) &&
                                std::wcschr(L"0123456789.,", operand[operand.size() - 2]);
        if (!isBegun && std::wcschr(L"*/^", c)) return formula;
        if (c == L'(')
            open.push_back({Term{}});
        else if (c == L')') {
            if (open.size() == 1) return formula;
            const bool isPower = terms.size() == 1 && terms[0].operands.size() > 1;
            std::wstring inner = write(std::move(terms));
            open.pop_back();
            const Term& term = open.back().back();
            std::wstring& outer = open.back().back().operands.back();
            const size_t next = formula.find_first_not_of(blanks, i + 1);
            const bool isRaised = term.operands.size() > 1 || (next != formula.npos && formula[next] == L'^');
            // The sign in front of a power needs no brackets when it is typed, unless a unit in them divides.
            const bool isPlain = !isTyped && isPower && !isRaised && term.before != L'/' &&
                                 withoutSign(outer).empty() && isNegative(outer);
            outer += isPlain ? inner : L'(' + inner + L')';
        } else if (c == L'^')
            terms.back().operands.emplace_back();
        else if (c == L'*' || c == L'/' || (isSign && isBegun && !isInNumber))
            terms.push_back({c});
        else
            operand += c;
    }
    const bool isWhole = open.size() == 1 && !withoutSign(open[0].back().operands.back()).empty();
    return isWhole ? write(std::move(open[0])) : formula;
}

} // namespace

std::wstring kernelFormula(std::wstring typed)
{
    namePi(typed);
    nameRoots(typed);
    lowerPowers(typed);
    writeProducts(typed);
    return translate(typed, true);
}

std::wstring typedFormula(const std::wstring& kernel)
{
    std::wstring typed = translate(kernel, false);
    // The factor that only carries a unit is left out where the unit alone means the same.
    for (size_t unit = 0; (unit = typed.find(L'1', unit + 1)) != typed.npos;) {
        const auto isNext = [&](std::wstring_view name) { return typed.compare(unit + 1, name.size(), name) == 0; };
        if (!std::wcschr(L"*/", typed[unit - 1]) || std::ranges::none_of(units, isNext)) continue;
        std::wstring shorter = typed;
        shorter.erase(unit - 1, 2);
        if (kernelFormula(shorter) == kernelFormula(typed)) typed = std::move(shorter);
    }
    return typed;
}

bool isCalculated(std::wstring_view typed)
{
    return typed.find_first_of(L"+*/(") != typed.npos || typed.find(L'-', 1) != typed.npos;
}

std::wstring withFormerUnits(sMKExpression* former, std::wstring typed)
{
    const auto valueOf = [](sMKExpression* expression, MKUnits& units) {
        const Real result;
        double value = NAN;
        if (mk().MKEvaluateExpression(expression, result, &units) == 1) mk().MKGetRealDoubleValue(result, &value);
        return value;
    };
    const Expression number;
    MKUnits none{}, units{};
    if (typed.find_first_not_of(L" -+*/().,0123456789\u221a") != typed.npos ||
        mk().MKInitializeExpression(number, kernelFormula(typed).c_str()) != 1)
        return typed;
    const double change = std::fabs(valueOf(number, none) - valueOf(former, units));
    if (std::isnan(change) || (change <= 1e-9 && !isCalculated(typed))) return typed;
    std::wstring unit;
    appendUnits(unit, &units);
    return isCalculated(typed) && !unit.empty() ? L'(' + typed + L')' + unit : typed + unit;
}

} // namespace de
