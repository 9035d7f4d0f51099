#include "linear/algebra.h"

#include <algorithm>

namespace mk {

bool normalize(int n, double* x, int eps)
{
    const double size = length(n, x);
    if (isZero(size, eps)) return false;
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

// ---- bases: k vectors are reduced to triangular form by reflections H = I - tau v v^T, whose product maps the unit
// vectors to an orthonormal basis of their span and of its complement

namespace {

constexpr int LargestDimension = 8;

struct Reflection {
    double tau = 0;
    double v[LargestDimension]{};
};

void reflect(int n, const Reflection& h, double* y, int stride = 1)
{
    if (h.tau == 0) return;
    double sum = 0;
    for (int i = 0; i < n; i++) sum += h.v[i] * y[i * stride];
    for (int i = 0; i < n; i++) y[i * stride] += -h.tau * sum * h.v[i];
}

// The rank counts the significant diagonal entries of the triangular form, in the given order of the vectors.
int reduce(int n, int k, const double* A, int lda, Reflection* reflections, int eps)
{
    double work[LargestDimension][LargestDimension];
    for (int j = 0; j < k; j++) std::copy_n(A + j * lda, n, work[j]);

    int rank = 0;
    for (int j = 0; j < k; j++) {
        const double* x = work[j];
        double diagonal = x[j];
        const double norm = length(n - j, x + j);
        if (j < n - 1 && !isZero(norm, eps)) {
            Reflection& h = reflections[j];
            const double alpha = diagonal;
            // Either sign would do. Rounding errors around zero may not choose it, since frames follow from this.
            diagonal = sign(alpha / norm) >= 0 ? -norm : norm;
            h.tau = 1 - alpha / diagonal;
            const double scale = 1 / (alpha - diagonal);
            h.v[j] = 1;
            for (int i = j + 1; i < n; i++) h.v[i] = x[i] * scale;
            for (int later = j + 1; later < k; later++) reflect(n, h, work[later]);
        }
        rank += !isZero(diagonal, eps);
    }
    return rank;
}

} // namespace

int obasis(int n, int k, const double* A, int lda, double* Q, int ldq, int eps)
{
    Reflection reflections[LargestDimension];
    const int rank = reduce(n, k, A, lda, reflections, eps);
    for (int column = 0; column < n; column++)
        for (int row = 0; row < n; row++) Q[row + column * ldq] = row == column;
    for (int j = 0; j < k; j++)
        for (int row = 0; row < n; row++) reflect(n, reflections[j], Q + row, ldq);

    // Every basis vector lies on the side of its input; the last one then gives the basis its orientation.
    const auto negate = [&](int column) {
        for (int row = 0; row < n; row++) Q[row + column * ldq] = -Q[row + column * ldq];
    };
    int flips = 0;
    for (int j = 0; j < k; j++)
        if (dot(n, Q + j * ldq, A + j * lda) < 0) {
            negate(j);
            flips++;
        }
    if ((k + flips) % 2) negate(n - 1);
    return rank;
}

int cbasis(int n, const double* A, int lda, double* c, int eps)
{
    Reflection reflections[LargestDimension];
    const int rank = reduce(n, n - 1, A, lda, reflections, eps);
    std::fill_n(c, n, 0.0);
    c[n - 1] = 1;
    for (int j = n - 2; j >= 0; j--) reflect(n, reflections[j], c);
    return rank;
}

// ---- rotations

void qmatrix(const double* q, double* M, int ldm)
{
    const double w = q[0], x = q[1], y = q[2], z = q[3];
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
        const Vec3 old{M[row], M[row + 4], M[row + 8]};
        for (int column = 0; column < 3; column++) M[row + 4 * column] = dot(R[column], old);
    }
    return true;
}

} // namespace mk
