// Why a formula that somebody types can't be computed, or would be computed as what nobody meant.
#pragma once

#include "formula-text.h"
#include "zyvde-kernel.h"
#include "zyvde-objects.h"

#include <optional>
#include <string>

namespace de {

struct FormulaFault {
    const wchar_t* text;    // the name of the text that says it
    std::wstring subject{}; // what stands in that text
};

// Its subject is a name that means nothing.
inline constexpr std::wstring_view unknown_name_fault = L"formula_name_fault_string";

// The formula is in the kernel's form. Nothing when no fault is seen, which is no promise that the kernel takes it.
std::optional<FormulaFault> findFault(const std::wstring& formula, const Objects& inputs, InputNames names);

// Such as pi, sin or cm, which can't be the name of an input.
bool isOfFormulas(const std::wstring& word);

// The kernel adds 3 to a length, but then forgets that it is one. A coordinate has no unit, and may be added to both.
std::optional<FormulaFault> findMissingUnit(sMKExpression* result);

// For the kernel an angle times a length is the length of an arc, and 360°*a/b has no unit. What is meant is
// 360°*(a/b), and this is how such a formula is to be typed; nothing when the formula is right as it is.
std::optional<std::wstring> keepAngles(sMKExpression* result);

} // namespace de
