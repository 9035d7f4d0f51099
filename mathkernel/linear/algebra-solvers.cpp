#include "linear/algebra.h"

#include <algorithm>

namespace mk {

bool getrf(int m, int n, double* a, int lda, int* ipiv, int eps)
{
    bool regular = true;
    for (int j = 0; j < std::min(m, n); j++) {
        int p = j;
        for (int i = j + 1; i < m; i++)
            if (std::fabs(a[i + j * lda]) > std::fabs(a[p + j * lda])) p = i;
        ipiv[j] = p;
        if (p != j)
            for (int c = 0; c < n; c++) std::swap(a[j + c * lda], a[p + c * lda]);
        if (isZero(a[j + j * lda], eps)) {
            regular = false;
            continue;
        }
        const double inverse = 1 / a[j + j * lda];
        for (int i = j + 1; i < m; i++) {
            const double factor = a[i + j * lda] *= inverse;
            for (int c = j + 1; c < n; c++) a[i + c * lda] -= factor * a[j + c * lda];
        }
    }
    return regular;
}

void getrs(int n, int nrhs, const double* a, int lda, const int* ipiv, double* b, int ldb)
{
    for (int k = 0; k < nrhs; k++, b += ldb) {
        for (int i = 0; i < n; i++) {
            std::swap(b[i], b[ipiv[i]]);
            for (int j = 0; j < i; j++) b[i] -= b[j] * a[i + j * lda];
        }
        for (int i = n - 1; i >= 0; i--) {
            for (int j = i + 1; j < n; j++) b[i] -= b[j] * a[i + j * lda];
            b[i] /= a[i + i * lda];
        }
    }
}

// ---- eigenvalues by implicit QR sweeps: each sweep chases a bulge down the matrix with plane rotations, with a shift
// near the last eigenvalue, so that the last off-diagonal entry vanishes fast. What vanished is split off.

namespace {

// How far the first diagonal entry lies from the eigenvalue of the last 2x2 block that is nearer to its last entry. Of
// two that are equally near, rounding errors may not choose: the direction of the axes follows from this.
double shiftedTop(const double* d, const double* e, int l, int m)
{
    const double x = d[m] - d[m + 1], top = d[l] - d[m + 1];
    if (isZero(x / e[m]))
        return std::signbit(d[m + 1]) == std::signbit(e[m]) || d[m + 1] == 0 ? top + e[m] : top - e[m];
    const double h = x / 2, r = std::hypot(h, e[m]);
    return e[m] * e[m] / (x < 0 ? h - r : h + r) + top;
}

void diagonalize(int n, double* d, double* e, double* z, int ldz, int eps)
{
    int budget = 10 * n * n - 1; // rotations
    for (int m = n - 2; m >= 0;) {
        if (isZero(e[m], eps)) {
            m--;
            continue;
        }
        // The last block without a vanished entry is swept alone: a bulge can't pass such an entry.
        int l = m;
        while (l > 0 && !isZero(e[l - 1], eps)) l--;

        double a = shiftedTop(d, e, l, m), b = e[l];
        for (int k = l; k <= m; k++) {
            if (--budget < 0) return;
            const double r = std::hypot(a, b);
            if (k > l) e[k - 1] = r;
            if (r == 0) break;
            const double c = a / r, s = b / r, cc = c * c - s * s, cs = 2 * c * s;
            const double mid = (d[k + 1] + d[k]) / 2, half = (d[k + 1] - d[k]) / 2;
            const double t = cc * half - cs * e[k];
            e[k] = cc * e[k] + half * cs;
            d[k] = mid - t;
            d[k + 1] = mid + t;
            for (int i = 0; z && i < n; i++) {
                const double p = z[i + k * ldz], q = z[i + (k + 1) * ldz];
                z[i + k * ldz] = c * p + s * q;
                z[i + (k + 1) * ldz] = c * q - s * p;
            }
            if (k == m) break;
            a = e[k];
            b = s * e[k + 1]; // the bulge
            e[k + 1] *= c;
        }
    }
}

} // namespace

void steqr(int n, double* d, double* e, double* z, int ldz, int eps)
{
    if (n < 2) return;
    diagonalize(n, d, e, z, ldz, eps);
    const double size = length(n, d); // values that differ by rounding errors stay in their order
    for (int i = 1; i < n; i++)
        for (int j = i; j > 0 && d[j - 1] > d[j] && !isZero((d[j - 1] - d[j]) / size); j--) {
            std::swap(d[j - 1], d[j]);
            if (z) std::swap_ranges(z + (j - 1) * ldz, z + (j - 1) * ldz + n, z + j * ldz);
        }
}

// The two larger principal axes of the points span the plane; the smallest principal value tells how flat they lie.
bool pproject3(int n, double* points, int stride, double* center, double* u, double* v, int eps)
{
    Vec3 mean{};
    for (int i = 0; i < n; i++) {
        double* p = points + i * stride;
        if (!hnormalize(4, p, eps)) return false;
        mean = mean + xyz(p);
    }
    mean = (1.0 / n) * mean;

    // The centre is subtracted first: far from the origin the products would otherwise drown the differences.
    double C[3][3]{}; // lower triangle
    for (int i = 0; i < n; i++) {
        const Vec3 x = xyz(points + i * stride) - mean;
        for (int r = 0; r < 3; r++)
            for (int j = 0; j <= r; j++) C[r][j] += x[r] * x[j] / n;
    }

    // One reflection of the last two axes makes the matrix tridiagonal.
    double Z[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    double d[3] = {C[0][0], C[1][1], C[2][2]};
    double e[2] = {std::hypot(C[1][0], C[2][0]), C[2][1]};
    if (!isZero(e[0], eps)) {
        const double alpha = C[1][0];
        const double beta = sign(alpha / e[0]) >= 0 ? -e[0] : e[0]; // rounding errors may not choose the axes
        const double tau = (beta - alpha) / beta;
        const double v1 = C[2][0] / (alpha - beta);
        double w0 = tau * (C[1][1] + C[2][1] * v1), w1 = tau * (C[2][1] + C[2][2] * v1);
        const double half = -tau * (w0 + w1 * v1) / 2;
        w0 += half;
        w1 += half * v1;
        d[1] -= 2 * w0;
        d[2] -= 2 * v1 * w1;
        e[0] = beta;
        e[1] -= v1 * w0 + w1;
        Z[4] = 1 - tau;
        Z[5] = Z[7] = -tau * v1;
        Z[8] = 1 - tau * v1 * v1;
    }
    steqr(3, d, e, Z, 3, eps);
    if (!normalize(3, d, eps)) return false;
    if (!isZero(d[0], 2 * eps / 3) || isZero(d[1], eps) || isZero(d[2], eps)) return false;

    std::copy_n(mean.v, 3, center);
    std::copy_n(Z + 3, 3, u);
    std::copy_n(Z + 6, 3, v);
    for (int i = 0; i < n; i++) {
        double* p = points + i * stride;
        const Vec3 x = xyz(p) - mean;
        p[0] = dot(3, x.v, u);
        p[1] = dot(3, x.v, v);
        p[2] = 1;
    }
    return true;
}

} // namespace mk
