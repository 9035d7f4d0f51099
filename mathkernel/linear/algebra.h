#pragma once
// Linear algebra on small arrays of doubles, from which all geometry of the kernel is computed. Vectors lie without
// gaps; matrices are column-major with a leading dimension: entry (row i, column j) is a[i + j * lda]. Nothing here
// allocates.

#include "numbers/real.h"

namespace mk {

// A small vector as a value, for geometry that reads like formulas; its array is `v`.
template <int N> struct Vec {
    double v[N];

    constexpr double& operator[](int i) { return v[i]; }
    constexpr double operator[](int i) const { return v[i]; }
};
using Vec2 = Vec<2>;
using Vec3 = Vec<3>;
using Vec4 = Vec<4>;

template <int N> constexpr Vec<N> operator+(Vec<N> a, const Vec<N>& b)
{
    for (int i = 0; i < N; i++) a.v[i] += b.v[i];
    return a;
}
template <int N> constexpr Vec<N> operator-(Vec<N> a, const Vec<N>& b)
{
    for (int i = 0; i < N; i++) a.v[i] -= b.v[i];
    return a;
}
template <int N> constexpr Vec<N> operator-(Vec<N> a)
{
    for (double& x : a.v) x = -x;
    return a;
}
template <int N> constexpr Vec<N> operator*(double s, Vec<N> a)
{
    for (double& x : a.v) x *= s;
    return a;
}
template <int N> constexpr Vec<N> operator*(const Vec<N>& a, double s)
{
    return s * a;
}

// The first three coordinates of a homogeneous point, or the normal of a plane.
constexpr Vec3 xyz(const double* x)
{
    return {x[0], x[1], x[2]};
}

constexpr double dot(int n, const double* a, const double* b)
{
    double sum = 0;
    for (int i = 0; i < n; i++) sum += a[i] * b[i];
    return sum;
}
template <int N> constexpr double dot(const Vec<N>& a, const Vec<N>& b)
{
    return dot(N, a.v, b.v);
}

double lengthOfHuge(int n, const double* a);
inline double length(int n, const double* a)
{
    const double square = dot(n, a, a);
    return square <= LARGEST_POSITIVE ? std::sqrt(square) : lengthOfHuge(n, a);
}
template <int N> double length(const Vec<N>& a)
{
    return length(N, a.v);
}

constexpr Vec3 cross(const Vec3& a, const Vec3& b)
{
    return {a.v[1] * b.v[2] - b.v[1] * a.v[2], a.v[2] * b.v[0] - b.v[2] * a.v[0], a.v[0] * b.v[1] - b.v[0] * a.v[1]};
}

// Twice the area of the triangle (0, a, b): positive when b lies counter-clockwise from a.
constexpr double cross(const Vec2& a, const Vec2& b)
{
    return a.v[0] * b.v[1] - a.v[1] * b.v[0];
}

// The component that is farthest from zero, the first one of those that only rounding errors tell apart. Frames follow
// from this choice, and what lies in a frame would jump if the choice changed without a reason.
template <int N> int largestComponent(const Vec<N>& x)
{
    constexpr double almost = 1 - 1e-12;
    int largest = 0;
    for (int i = 1; i < N; i++)
        if (almost * std::fabs(x[i]) > std::fabs(x[largest])) largest = i;
    return largest;
}

// What brings n numbers of the given length to length 1. Those that have it already stay as they are, or stored values
// would change each time that they are read back.
inline double scaleToUnit(int n, double length)
{
    return std::fabs(length - 1) <= n * std::numeric_limits<double>::epsilon() ? 1 : 1 / length;
}

// Scales x to Euclidean length 1; false, and x unchanged, when its length is negligible.
bool normalize(int n, double* x, int eps = Epsilon);

// Divides a homogeneous point by its last coordinate; false, and x unchanged, for a point at infinity.
bool hnormalize(int n, double* x, int eps = Epsilon);

// The rank of k <= n vectors of dimension n <= 8 (the columns of A) and an orthonormal basis Q of n-space whose first
// columns span them, each on the side of its vector.
int obasis(int n, int k, const double* A, int lda, double* Q, int ldq, int eps = Epsilon);

// The rank of n - 1 vectors of dimension n <= 8 (the columns of A) and a unit vector c orthogonal to all of them: the
// plane through three points, the point common to three planes, the line through two points of the plane.
int cbasis(int n, const double* A, int lda, double* c, int eps = Epsilon);

// Rotation matrix (3x3) of a quaternion (w, x, y, z), which isn't normalised here, and the quaternion of such a matrix.
void qmatrix(const double* q, double* M, int ldm);
void rotq(const double* M, int ldm, double* q);

// M = M * rotation by the angle in degrees about the axis, for a 4x4 matrix M; false when the axis has no length.
bool concatRotation(double* M, double angle, const double* axis, int eps = Epsilon);

// ---- solvers (algebra-solvers.cpp)

// Factorises the m x n matrix a in place into L and U with row interchanges ipiv[min(m, n)]; false when a pivot is
// negligible, and the factors are then of no use.
bool getrf(int m, int n, double* a, int lda, int* ipiv, int eps = Epsilon);

// Solves a x = b for the nrhs columns of b, in place, with the factors of getrf.
void getrs(int n, int nrhs, const double* a, int lda, const int* ipiv, double* b, int ldb);

// Eigenvalues, ascending in d, of the symmetric tridiagonal matrix with diagonal d[n] and off-diagonal e[n - 1] (lost).
// The n x n matrix z (may be null) is multiplied by the rotations: it ends as the eigenvectors when it starts as the
// identity. n <= 8.
void steqr(int n, double* d, double* e, double* z, int ldz, int eps = Epsilon);

// The plane that fits n homogeneous points (4 doubles each, `stride` apart): its centre, two orthonormal axes u and v,
// and the points rewritten in place as plane coordinates (x, y, 1, 1). False, with the points perhaps divided by their
// weights, when one is at infinity or when they don't lie in one plane or do lie on one line.
bool pproject3(int n, double* points, int stride, double* center, double* u, double* v, int eps = Epsilon);

} // namespace mk
