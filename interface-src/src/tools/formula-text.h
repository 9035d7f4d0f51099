// The two forms of a formula. The user reads and writes its inputs by their names, "2*a+b_x" or "V1/h"; the kernel has
// numbers for them, "2*$0+$1.x".
#pragma once

#include "zyvde.h"

#include <span>
#include <string>
#include <string_view>

namespace de {

using InputNames = std::span<const std::wstring>;

DE_EXPORT std::wstring kernelText(std::wstring_view user, InputNames names);
DE_EXPORT std::wstring userText(std::wstring_view kernel, InputNames names);

// What "V = ", "V1 = " or "V_1 = " calls a number; empty for other words.
DE_EXPORT std::wstring nameInCaption(std::wstring caption);

// Numbers the inputs that a formula uses from 0 on, in their old order. Returns the old number of each.
DE_EXPORT std::vector<int> compactInputs(std::wstring& kernel, int inputs);

// Gives the inputs 0, 1, 2 and so on these numbers.
DE_EXPORT std::wstring renumberInputs(std::wstring_view kernel, std::span<const int> numbers);

// Puts an input in at the cursor, multiplied with what it would touch. Returns the place behind it.
DE_EXPORT int insertInput(std::wstring& user, int cursor, std::wstring_view input, std::wstring_view field);

} // namespace de
