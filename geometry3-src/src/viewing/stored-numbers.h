// The numbers of a stored view. What follows a number is ignored, since some documents were written with a decimal
// comma.
#pragma once

#include "zyvde-class.h"

namespace de {

// Returns what follows the number, or null when the text doesn't begin with one.
inline const wchar_t* readLeadingNumber(const wchar_t* text, double& number)
{
    double rough = 0;
    const wchar_t* end = nullptr;
    return text && DEParseDouble(text, &end, &rough) > 0 && readText(std::wstring(text, end).c_str(), number) ? end
                                                                                                              : nullptr;
}

template <class Rep, double Rep::*member, class Family = NoFamily>
Stored<Rep, Family> storedNumber(int name, Storage storage = Detail)
{
    return {name, [](const Rep& rep, std::wstring& text) { writeText(rep.*member, text); },
            [](Rep& rep, const wchar_t* text) { return readLeadingNumber(text, rep.*member) != nullptr; }, storage};
}

} // namespace de
