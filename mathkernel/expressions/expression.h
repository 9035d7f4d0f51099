#pragma once
// Formulas with units and variables, compiled once and evaluated often.

#include "numbers/frame.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace mk {

// A value with its unit.
struct UReal {
    double value = 0;
    MKUnits units{};
    double terms = 0; // the size of the largest term of a sum, by which its rounding errors are measured
};

// Why a text is not a formula.
enum CompileResult {
    Compiled = 1,
    EmptyOperand = -4,
    UnexpectedClosing = -5,
    TrailingSign = -7,
    LeadingProduct = -8, // "*" or "/"
    TrailingProduct = -9,
    LeadingPower = -10,
    TrailingPower = -11,
    MissingClosing = -12,
    NoFunctionName = -200,
    UnknownFunction = -201,
    BlankInName = -300,
    FunctionWithoutArgument = -301,
    MalformedNumber = -302,
    UnexpectedArgument = -1003, // of rand
    TooDeep = -2000,
};

// One step of a compiled formula: it pushes a number or the value of a variable, or replaces the topmost values by the
// result of an operator or function.
struct Instruction {
    enum Kind { Number, Variable, Function, Operator } kind;
    int index = 0; // of the variable or function; the character of the operator
    UReal number{};
};

struct Variable {
    std::wstring name;
    std::optional<UReal> value{}; // nothing until it is set
};

class Expression final : public Object {
  public:
    std::vector<Variable> variables; // in the order of their first occurrence; empty when not compiled

    // Replaces the text, also when it can't be compiled; all variables are unset then.
    CompileResult initialize(std::wstring_view text);
    const std::wstring& text() const { return text_; }
    Variable* find(std::wstring_view name);

    // Nothing for a text that isn't compiled, an unset variable, and a value that an operation isn't defined for.
    std::optional<UReal> evaluate() const;

  private:
    std::wstring text_;
    std::vector<Instruction> code_; // empty when not compiled
    int stackSize_ = 0;
};

// ---- operators and functions (functions.cpp)

// Nothing when the operation isn't defined for the values.
std::optional<UReal> op_evaluate(wchar_t op, UReal left, UReal right);
std::optional<UReal> func_evaluate(int function, UReal argument);

// The number of a function by its name, or -1.
int findFunction(std::wstring_view name);

// False for rand alone, which answers something else at every call.
bool takesArgument(int function);

} // namespace mk
