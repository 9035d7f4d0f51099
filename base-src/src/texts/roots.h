#pragma once

#include <string>

namespace de {

// Exact numbers are shown with root signs, which formulas name: 2√3 is written 2*sqrt(3). False for a root of nothing.
bool nameRoots(std::wstring& text);

} // namespace de
