#pragma once

#include <string>

namespace de {

// Puts what people type and paste into the signs of formulas: 2√3 is written 2*sqrt(3), and x² is x^2. What makes no
// sense stays, and no formula has a sign for it.
void readSigns(std::wstring& text);

} // namespace de
