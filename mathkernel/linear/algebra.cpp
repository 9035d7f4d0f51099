/*
 * Brings vectors to length or weight 1, hands rank and basis work to the bases namespace, and
 * converts between quaternions and rotation matrices. The two normalising functions test what they
 * will divide by and return false before touching their data when it is negligible. concatRotation
 * relies on normalize but gives it a copy of the axis, so the caller's axis keeps its value.
 */
#include "linear/algebra.h"

#include "mk-bases.h"

#include <algorithm>

namespace mk {

// The squares of its numbers are too large for a double. Not a number, or infinite, if one of them is that already.
double lengthOfHuge(int n, const double* a)
{
    double largest = 0, square = 0;
    for (int i = 0; i < n; i++) largest = std::max(largest, std::fabs(a[i]));
    // Quotients by the largest stay between -1 and 1, so their squares can't overflow: (3e200,
    // 4e200) gives 0.5625 + 1, root 1.25, length 5e200.
    for (int i = 0; i < n; i++) square += (a[i] / largest) * (a[i] / largest);
    return largest * std::sqrt(square);
}

bool normalize(int n, double* x, int eps)
{
    const double size = length(n, x);
    // The negated comparison also turns away NaN, which would slip through a plain test for being
    // too large.
    if (isZero(size, eps) || !(size <= LARGEST_POSITIVE)) return false;
    const double scale = scaleToUnit(n, size);
    for (int i = 0; i < n; i++) x[i] *= scale;
    return true;
}

bool hnormalize(int n, double* x, int eps)
{
    if (isZero(x[n - 1], eps)) return false;
    const double scale = 1 / x[n - 1];
    for (int i = 0; i < n - 1; i++) x[i] *= scale;
    x[n - 1] = 1;
    return true;
}

int obasis(int n, int k, const double* A, int lda, double* Q, int ldq, int eps)
{
    return bases::obasis(n, k, A, lda, Q, ldq, powerOfTwo(-eps));
}

int cbasis(int n, const double* A, int lda, double* c, int eps)
{
    return bases::cbasis(n, A, lda, c, powerOfTwo(-eps));
}

// ---- rotations

void qmatrix(const double* q, double* M, int ldm)
{
    const double w = q[0], x = q[1], y = q[2], z = q[3];
    // Each inner brace is a column. The entries are quadratic in q, so a quaternion of length 2
    // gives 4 times a rotation.
    const double columns[3][3] = {
        {w * w + x * x - (y * y + z * z), 2 * (w * z) + 2 * (x * y), 2 * (x * z) - 2 * (w * y)},
        {2 * (x * y) - 2 * (w * z), w * w + y * y - (x * x + z * z), 2 * (w * x) + 2 * (y * z)},
        {2 * (w * y) + 2 * (x * z), 2 * (y * z) - 2 * (w * x), w * w + z * z - (x * x + y * y)},
    };
    for (int column = 0; column < 3; column++) std::copy_n(columns[column], 3, M + column * ldm);
}

void rotq(const double* M, int ldm, double* q)
{
    const auto m = [&](int row, int column) { return M[row + column * ldm]; };
    // For a rotation these are 4ww, 4xx, 4yy and 4zz. They add up to 4, so the chosen one is about
    // 1 or more and the division below stays well away from zero.
    const double squares[4] = {
        1 + m(0, 0) + m(1, 1) + m(2, 2),
        1 + m(0, 0) - m(1, 1) - m(2, 2),
        1 - m(0, 0) + m(1, 1) - m(2, 2),
        1 - m(0, 0) - m(1, 1) + m(2, 2),
    };
    // The largest component comes from the diagonal, the others from their products with it. Of equal ones the first
    // counts, whatever rounding says, or the same rotation is stored with one sign today and another one tomorrow.
    int k = 0;
    for (int i = 1; i < 4; i++)
        if (sign(squares[i] - squares[k]) > 0) k = i;
    if (squares[k] == 0) return;
    const double products[4][4] = {
        {0, m(2, 1) - m(1, 2), m(0, 2) - m(2, 0), m(1, 0) - m(0, 1)},
        {m(2, 1) - m(1, 2), 0, m(1, 0) + m(0, 1), m(0, 2) + m(2, 0)},
        {m(0, 2) - m(2, 0), m(1, 0) + m(0, 1), 0, m(2, 1) + m(1, 2)},
        {m(1, 0) - m(0, 1), m(0, 2) + m(2, 0), m(2, 1) + m(1, 2), 0},
    };
    const double largest = std::sqrt(squares[k] / 4);
    // products[k][i] is 4 q[k] q[i], so dividing by 4 q[k] leaves q[i] with its sign.
    const double factor = 1 / largest / 4;
    for (int i = 0; i < 4; i++) q[i] = i == k ? largest : products[k][i] * factor;
}

bool concatRotation(double* M, double angle, const double* axis, int eps)
{
    if (!M || !axis) return false;
    Vec3 u = xyz(axis);
    if (!normalize(3, u.v, eps)) return false;
    const double s = std::sin(angle * DEG_TO_RAD), c = std::cos(angle * DEG_TO_RAD), t = 1 - c;
    const double x = u[0], y = u[1], z = u[2];
    const Vec3 R[3] = {
        {x * x * t + c, s * z + x * y * t, x * z * t - s * y},
        {x * y * t - s * z, y * y * t + c, s * x + y * z * t},
        {s * y + x * z * t, y * z * t - s * x, z * z * t + c},
    };
    for (int row = 0; row < 4; row++) {
        // The row is copied first because its entries are overwritten while later ones still need
        // the old values. Column 3 isn't written, so a translation there is kept.
        const Vec3 old{M[row], M[row + 4], M[row + 8]};
        for (int column = 0; column < 3; column++) M[row + 4 * column] = dot(R[column], old);
    }
    return true;
}

} // namespace mk
