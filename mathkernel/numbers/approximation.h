#pragma once
// Numbers as people write them: closed forms (a + b * sqrt(c)) / d of doubles.

#include "mk.h"

namespace mk {

// The table behind the search; without it nothing is found.
void initRealApproxTable();
void freeRealApproxTable();

// Finds the closed form of x with the smallest denominator; false, and the record untouched, when there is none.
bool getRealApprox(double x, MKRealApproximation* approximation);

} // namespace mk
