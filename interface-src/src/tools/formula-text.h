// The two forms of a formula. The user reads and writes its inputs as letters, "2*a+b_x"; the kernel has numbers for
// them, "2*$0+$1.x".
#pragma once

#include "zyvde.h"

#include <span>
#include <string_view>

namespace de {

inline constexpr std::wstring_view input_letters = L"abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
inline constexpr int most_formula_inputs = input_letters.size();

DE_EXPORT std::wstring kernelText(std::wstring_view user, std::wstring_view letters); // of all inputs
DE_EXPORT std::wstring userText(std::wstring_view kernel);

// Numbers the inputs that a formula uses from 0 on, in their old order. Returns the old number of each.
DE_EXPORT std::vector<int> compactInputs(std::wstring& kernel, int inputs);

// Gives the inputs 0, 1, 2 and so on these numbers.
DE_EXPORT std::wstring renumberInputs(std::wstring_view kernel, std::span<const int> numbers);

// Puts an input in at the cursor, multiplied with what it would touch. Returns the place behind it.
DE_EXPORT int insertInput(std::wstring& user, int cursor, int input, std::wstring_view field);

} // namespace de
