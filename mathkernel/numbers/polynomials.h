#pragma once

#include "numbers/real.h"

namespace mk {

// The real roots of a x^2 + 2 b x w + c w^2 (b counts twice) as homogeneous pairs (x, w); (1, 0) is the root at
// infinity. Returns how many were written: 0, 1 (also for a double root) or 2.
int polyRoots2(double a, double b, double c, double* root1, double* root2, int eps = Epsilon);

} // namespace mk
