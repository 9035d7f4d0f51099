// Orthonormal bases, for the kernel and for the modules, whose frames must agree with the kernel's. The given vectors
// are reduced to triangular form by reflections H = I - tau v v^T, whose product maps the unit vectors to an
// orthonormal basis of their span and of its complement. Matrices are column-major with a leading dimension.
#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>

namespace bases {

inline constexpr int LargestDimension = 8;

struct Reflection {
    double tau = 0;
    double v[LargestDimension]{};
};

inline void reflect(int n, const Reflection& h, double* y, int stride = 1)
{
    if (h.tau == 0) return;
    double sum = 0;
    for (int i = 0; i < n; i++) sum += h.v[i] * y[i * stride];
    for (int i = 0; i < n; i++) y[i * stride] += -h.tau * sum * h.v[i];
}

// The rank counts the significant diagonal entries of the triangular form, in the given order of the vectors.
inline int reduce(int n, int k, const double* A, int lda, Reflection* reflections, double tolerance)
{
    double work[LargestDimension][LargestDimension];
    for (int j = 0; j < k; j++) std::copy_n(A + j * lda, n, work[j]);

    int rank = 0;
    for (int j = 0; j < k; j++) {
        const double* x = work[j];
        double diagonal = x[j];
        const double norm = std::sqrt(std::inner_product(x + j, x + n, x + j, 0.0));
        if (j < n - 1 && !(norm < tolerance)) {
            Reflection& h = reflections[j];
            const double alpha = diagonal;
            // Either sign would do. Rounding errors around zero may not choose it, since frames follow from this.
            diagonal = alpha / norm <= -0x1p-39 ? norm : -norm;
            h.tau = 1 - alpha / diagonal;
            const double scale = 1 / (alpha - diagonal);
            h.v[j] = 1;
            for (int i = j + 1; i < n; i++) h.v[i] = x[i] * scale;
            for (int later = j + 1; later < k; later++) reflect(n, h, work[later]);
        }
        rank += !(std::fabs(diagonal) < tolerance);
    }
    return rank;
}

// The rank of k <= n vectors (the columns of A), and an orthonormal basis Q whose first columns span them.
inline int obasis(int n, int k, const double* A, int lda, double* Q, int ldq, double tolerance)
{
    Reflection reflections[LargestDimension];
    const int rank = reduce(n, k, A, lda, reflections, tolerance);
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
        if (std::inner_product(Q + j * ldq, Q + j * ldq + n, A + j * lda, 0.0) < 0) {
            negate(j);
            flips++;
        }
    if ((k + flips) % 2) negate(n - 1);
    return rank;
}

// The rank of n - 1 vectors (the columns of A), and a unit vector c orthogonal to all of them.
inline int cbasis(int n, const double* A, int lda, double* c, double tolerance)
{
    Reflection reflections[LargestDimension];
    const int rank = reduce(n, n - 1, A, lda, reflections, tolerance);
    std::fill_n(c, n, 0.0);
    c[n - 1] = 1;
    for (int j = n - 2; j >= 0; j--) reflect(n, reflections[j], c);
    return rank;
}

} // namespace bases
