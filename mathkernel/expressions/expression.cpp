// The compiler splits a text at the operators that bind least, compiles the pieces between them, and appends each
// operator behind its operands:
//   1. Blanks and brackets around the whole range are dropped.
//   2. One walk finds the operators outside brackets. Sums bind least, then products, then powers; all of them group
//      from the left, "^" too. A sign behind an operator or in an exponent is no operator.
//   3. Without operators the range is a sign before an operand (it binds tighter than "^"), a function with its
//      argument in brackets, or a number, constant or variable.
// Brackets are matched once at the start, so that no walk enters them and long texts cost no more than their length.
// The code needs no recursion to run; only functions and brackets that nest deeply are refused.

#include "expressions/expression.h"

#include <unordered_map>
#include <utility>

namespace mk {

namespace {

constexpr int DeepestNesting = 1000;

bool isBlank(wchar_t c)
{
    return std::uint32_t(c) < 33;
}

bool isDigit(wchar_t c)
{
    return c >= L'0' && c <= L'9';
}

bool isSign(wchar_t c)
{
    return c == L'+' || c == L'-';
}

// How little an operator binds: 3 sums, 2 products, 1 powers, 0 for other characters.
int looseness(wchar_t c)
{
    return isSign(c) ? 3 : c == L'*' || c == L'/' ? 2 : c == L'^' ? 1 : 0;
}

bool isExponentMark(wchar_t c)
{
    return c == L'e' || c == L'E';
}

bool isDecimalMark(wchar_t c)
{
    return c == L'.' || c == L',';
}

std::wstring_view withoutBlanks(std::wstring_view text)
{
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

bool hasBlank(std::wstring_view text)
{
    for (const wchar_t c : text)
        if (isBlank(c)) return true;
    return false;
}

// A decimal number or one of the names of pi.
std::optional<double> numberValue(std::wstring_view text)
{
    if (text == L"pi" || text == L"Pi" || text == L"PI") return PI;
    std::wstring number(text);
    bool digits = false, mark = false, exponent = false;
    for (std::size_t i = 0; i < number.size(); i++) {
        const wchar_t c = number[i];
        if (isDigit(c)) {
            digits = true;
        } else if (isDecimalMark(c) && !mark && !exponent) {
            mark = true;
            number[i] = L'.';
        } else if (isExponentMark(c) && !exponent && digits) {
            exponent = true;
        } else if (!isSign(c) || i == 0 || !isExponentMark(number[i - 1])) {
            return {};
        }
    }
    double value;
    if (!digits || isSign(number.back()) || isExponentMark(number.back()) || !decimalValue(number, value)) return {};
    return value;
}

// A number with its unit behind it.
std::optional<UReal> unitNumberValue(std::wstring_view text)
{
    static constexpr struct {
        std::wstring_view name;
        MKUnits units;
    } suffixes[] = {
        {L"cm3", {MK_NO_ANGLE, 3, 0}}, {L"cm2", {MK_NO_ANGLE, 2, 0}},   {L"cm", {MK_NO_ANGLE, 1, 0}},
        {L"deg", {MK_DEGREES, 0, 0}},  {L"\u00b0", {MK_DEGREES, 0, 0}}, {L"rd", {MK_RADIANS, 0, 0}},
        {L"rad", {MK_RADIANS, 0, 0}},
    };
    for (const auto& [name, units] : suffixes)
        if (text.ends_with(name)) {
            text.remove_suffix(name.size());
            if (const auto value = numberValue(withoutBlanks(text))) return UReal{*value, units};
            return {};
        }
    return {};
}

class Compiler {
  public:
    std::vector<Instruction> code;
    std::vector<Variable> variables;
    int stackSize = 0;

    explicit Compiler(std::wstring_view text) : text_(text), closing_(text.size(), -1)
    {
        std::vector<int> open;
        for (int i = 0; i < int(text.size()); i++) {
            if (text[i] == L'(') open.push_back(i);
            if (text[i] == L')' && !open.empty()) {
                closing_[open.back()] = i;
                open.pop_back();
            }
        }
    }

    CompileResult compile(int start, int end, int depth = 0)
    {
        if (depth > DeepestNesting) return TooDeep;
        trim(start, end);
        if (start == end) return EmptyOperand;

        std::vector<int> operators;
        int bracket = -1; // the first one
        if (const auto result = findOperators(start, end, operators, bracket); result != Compiled) return result;
        if (!operators.empty()) {
            operators.push_back(end);
            if (const auto result = compile(start, operators[0], depth + 1); result != Compiled) return result;
            for (std::size_t i = 0; i + 1 < operators.size(); i++) {
                const auto result = compile(operators[i] + 1, operators[i + 1], depth + 1);
                if (result != Compiled) return result;
                const auto unit =
                    text_[operators[i]] == L'^' ? takeUnit(operators[i] + 1, operators[i + 1]) : std::nullopt;
                addOperator(text_[operators[i]]);
                if (!unit) continue;
                push({Instruction::Number, 0, *unit});
                addOperator(L'*');
            }
            return Compiled;
        }
        if (isSign(text_[start])) return compileSigned(start, end, depth);
        if (bracket >= 0) return compileCall(start, bracket, end, depth);
        return compileAtom(text_.substr(start, end - start));
    }

  private:
    void trim(int& start, int& end) const
    {
        for (;;) {
            while (start < end && isBlank(text_[start])) start++;
            while (start < end && isBlank(text_[end - 1])) end--;
            if (start == end || text_[start] != L'(' || closing_[start] != end - 1) return;
            start++;
            end--;
        }
    }

    // Collects the operators that bind least.
    CompileResult findOperators(int start, int end, std::vector<int>& operators, int& bracket) const
    {
        int loosest = 0;
        for (int i = start; i < end; i++) {
            const wchar_t c = text_[i];
            if (c == L')') return UnexpectedClosing;
            if (c == L'(') {
                if (closing_[i] < 0) return MissingClosing;
                if (bracket < 0) bracket = i;
                i = closing_[i];
                continue;
            }
            const int kind = looseness(c);
            if (kind == 0) continue;
            if (kind == 3) {
                if (i == start) continue;
                if (i == end - 1) return TrailingSign;
                if (isUnary(start, i)) continue;
            } else {
                if (i == start) return kind == 2 ? LeadingProduct : LeadingPower;
                if (i == end - 1) return kind == 2 ? TrailingProduct : TrailingPower;
            }
            if (kind > loosest) {
                loosest = kind;
                operators.clear();
            }
            if (kind == loosest) operators.push_back(i);
        }
        return Compiled;
    }

    // Is the sign at i part of an exponent, or of the operand of another operator?
    bool isUnary(int start, int i) const
    {
        if (i >= start + 2 && isExponentMark(text_[i - 1]) && (isDigit(text_[i - 2]) || isDecimalMark(text_[i - 2])))
            return true;
        while (isBlank(text_[i - 1])) i--;
        return looseness(text_[i - 1]) > 0;
    }

    // The unit behind a power belongs to the whole of it: 10^-2 cm is a hundredth of a centimetre. Takes it from the
    // exponent that was just compiled.
    std::optional<UReal> takeUnit(int start, int end)
    {
        const Instruction& exponent = code.back();
        if (exponent.kind != Instruction::Number || text_.substr(start, end - start).find(L'(') != text_.npos)
            return {};
        const MKUnits units = std::exchange(code.back().number.units, {});
        if (!units.angle && !units.length && !units.time) return {};
        return UReal{1, units};
    }

    CompileResult compileSigned(int start, int end, int depth)
    {
        int operand = start;
        while (operand < end && (isSign(text_[operand]) || isBlank(text_[operand]))) operand++;
        if (const auto result = compile(operand, end, depth + 1); result != Compiled) return result;
        while (operand-- > start)
            if (isSign(text_[operand])) addFunction(findFunction(text_.substr(operand, 1)));
        return Compiled;
    }

    // name(argument), or (name)(argument).
    CompileResult compileCall(int start, int bracket, int end, int depth)
    {
        const bool inBrackets = bracket == start;
        if (inBrackets) bracket = closing_[start] + 1;
        if (bracket == end || text_[bracket] != L'(') return NoFunctionName;
        int nameEnd = bracket;
        trim(start, nameEnd);
        const std::wstring_view name = text_.substr(start, nameEnd - start);
        const int function = findFunction(name);
        if (function < 0) return inBrackets || hasBlank(name) ? NoFunctionName : UnknownFunction;
        if (takesArgument(function)) {
            if (const auto result = compile(bracket, end, depth + 1); result != Compiled) return result;
        } else {
            trim(bracket, end);
            if (bracket != end) return UnexpectedArgument;
            push({Instruction::Number});
        }
        addFunction(function);
        return Compiled;
    }

    CompileResult compileAtom(std::wstring_view atom)
    {
        if (const auto number = unitNumberValue(atom)) {
            push({Instruction::Number, 0, *number});
            return Compiled;
        }
        if (hasBlank(atom)) return BlankInName;
        if (findFunction(atom) >= 0) return FunctionWithoutArgument;
        if (const auto number = numberValue(atom)) {
            push({Instruction::Number, 0, {*number}});
            return Compiled;
        }
        if (isDigit(atom[0]) || (atom[0] == L'.' && atom.size() > 1 && isDigit(atom[1]))) return MalformedNumber;

        const auto [known, isNew] = indices_.try_emplace(atom, int(variables.size()));
        if (isNew) variables.push_back({std::wstring(atom)});
        push({Instruction::Variable, known->second});
        return Compiled;
    }

    void push(const Instruction& operand)
    {
        code.push_back(operand);
        stackSize = std::max(stackSize, ++height_);
    }

    // Operations on numbers alone are done here; one that fails is left to fail at every evaluation.
    void addOperator(wchar_t op)
    {
        height_--;
        const std::size_t n = code.size();
        if (code[n - 1].kind == Instruction::Number && code[n - 2].kind == Instruction::Number)
            if (const auto value = op_evaluate(op, code[n - 2].number, code[n - 1].number)) {
                code.pop_back();
                code.back().number = *value;
                return;
            }
        code.push_back({Instruction::Operator, op});
    }

    void addFunction(int function)
    {
        if (code.back().kind == Instruction::Number && takesArgument(function))
            if (const auto value = func_evaluate(function, code.back().number)) {
                code.back().number = *value;
                return;
            }
        code.push_back({Instruction::Function, function});
    }

    std::wstring_view text_;
    std::vector<int> closing_; // for each opening bracket that is closed: where
    std::unordered_map<std::wstring_view, int> indices_;
    int height_ = 0; // of the stack
};

} // namespace

CompileResult Expression::initialize(std::wstring_view text)
{
    std::wstring copy(text);
    Compiler compiler(copy);
    const CompileResult result = compiler.compile(0, int(copy.size()));
    if (result != Compiled) {
        compiler.code.clear();
        compiler.variables.clear();
    }
    text_ = std::move(copy);
    code_ = std::move(compiler.code);
    variables = std::move(compiler.variables);
    stackSize_ = compiler.stackSize;
    return result;
}

Variable* Expression::find(std::wstring_view name)
{
    for (Variable& variable : variables)
        if (variable.name == name) return &variable;
    return nullptr;
}

std::optional<UReal> Expression::evaluate() const
{
    if (code_.empty()) return {};
    UReal usual[16];
    std::vector<UReal> large;
    UReal* top = usual; // behind the topmost value
    if (stackSize_ > int(std::size(usual))) {
        large.resize(stackSize_);
        top = large.data();
    }
    for (const Instruction& step : code_) {
        std::optional<UReal> result;
        switch (step.kind) {
        case Instruction::Number: result = step.number; break;
        case Instruction::Variable: result = variables[step.index].value; break;
        case Instruction::Function: result = func_evaluate(step.index, *--top); break;
        case Instruction::Operator:
            top -= 2;
            result = op_evaluate(wchar_t(step.index), top[0], top[1]);
            break;
        }
        if (!result) return {};
        *top++ = *result;
    }
    return top[-1];
}

} // namespace mk
