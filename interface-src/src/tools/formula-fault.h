// Why a formula that somebody types can't be computed, or would be computed as what nobody meant.
#pragma once

#include "zyvde-kernel.h"
#include "zyvde-objects.h"

#include <optional>
#include <string>

namespace de {

struct FormulaFault {
    const wchar_t* text;    // the name of the text that says it
    std::wstring subject{}; // what stands in that text
};

// The formula is in the kernel's form. Nothing when no fault is seen, which is no promise that the kernel takes it.
std::optional<FormulaFault> findFault(const std::wstring& formula, const Objects& inputs);

// The kernel adds 3 to a length, but then forgets that it is one. A coordinate has no unit, and may be added to both.
std::optional<FormulaFault> findMissingUnit(sMKExpression* result);

} // namespace de
