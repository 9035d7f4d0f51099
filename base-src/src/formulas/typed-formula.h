// The two languages of a formula. People type what mathematics means: a power comes before the sign in front of it and
// before a unit, powers of powers go from the right, and a unit may stand behind a bracket or a fraction. The kernel,
// and with it every document, reads from the left, and takes signs and units for a part of their number:
//
//     typed     -x^2      (-x)^2    2^3^2      5cm^2      (5cm)^2    2√3          3x²      3/4cm        3/(4cm)
//     kernel    -(x^2)    -x^2      2^(3^2)    5*1cm^2    5cm^2      2*sqrt(3)    3*x^2    3/4*1cm      3/(4cm)
#pragma once

#include "zyvde-base.h"

#include <string>

namespace de {

// What is written for the kernel here means the same when it is read as typed. What makes no sense stays as it is.
std::wstring kernelFormula(std::wstring typed);

// The way back, typedFormula, is in zyvde-base.h.

// Whether more than a number was typed. Its unit may follow.
bool isCalculated(std::wstring_view typed);

// Who types 50 or 2*25 over 60° means degrees, and who types 60 takes the unit away.
std::wstring withFormerUnits(sMKExpression* former, std::wstring typed);

} // namespace de
