#pragma once
// On which side of a line does a point lie? The answer is exact for all doubles, which is what keeps triangulations
// valid: rounded answers contradict each other near a line.

#include "linear/algebra.h"

namespace mk {

int exactOrientation(const Vec2& a, const Vec2& b, const Vec2& c);

// 1 when a, b, c turn counter-clockwise, -1 when they turn clockwise, 0 when they lie on one line.
inline int orientation(const Vec2& a, const Vec2& b, const Vec2& c)
{
    // Rounding changes the determinant by less than this part of its two products (3 eps + 16 eps^2, eps = 2^-53).
    constexpr double bound = 3.3306690738754716e-16;
    const double left = (a[0] - c[0]) * (b[1] - c[1]);
    const double right = (a[1] - c[1]) * (b[0] - c[0]);
    const double determinant = left - right;
    if (std::fabs(determinant) > bound * (std::fabs(left) + std::fabs(right))) return determinant > 0 ? 1 : -1;
    return left == 0 && right == 0 ? 0 : exactOrientation(a, b, c);
}

} // namespace mk
