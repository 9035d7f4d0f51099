#pragma once
// Surfaces given by their equation: a formula f in x, y and z, read as f = 0. Variables of the formula that have a
// value are constants of the equation.

#include "expressions/expression.h"
#include "linear/algebra.h"

namespace mk {

// The coefficients (a, b, c, d) of a formula that equals a x + b y + c z + d, however it is written.
std::optional<Vec4> isPlane3(Expression equation, int eps = Epsilon);

// The centre and radius (x, y, z, r) of a formula that equals the squared distance from the centre less r^2.
std::optional<Vec4> isSphere3(Expression equation, int eps = Epsilon);

} // namespace mk
