/*
 * Stores projective matrices, brings those that callers set to unit length, and composes them with
 * further factors in place. Templates serve both dimensions; they reach the object through `in`
 * for reading and `out` for writing, inside `guarded`. Translation and scaling change the stored
 * entries without bringing them back to unit length, so a matrix that is read later is meaningful
 * only up to a common factor.
 */
#include "linear/transfo3.h"
#include "linear/handles.h"

namespace mk {

void serialize(std::wostream& out, const ProjectiveTransformation2& transfo)
{
    geserialize(out, 3, 3, transfo.m, 3);
}
void serialize(std::wostream& out, const ProjectiveTransformation3& transfo)
{
    geserialize(out, 4, 4, transfo.m, 4);
}
bool parse(TextReader& reader, ProjectiveTransformation2& transfo)
{
    return reader.tuples(3, 3, transfo.m);
}
bool parse(TextReader& reader, ProjectiveTransformation3& transfo)
{
    return reader.tuples(4, 4, transfo.m);
}

} // namespace mk

using namespace mk;

MK_HANDLE(Transfo2, ProjectiveTransformation2)
MK_HANDLE(Transfo3, ProjectiveTransformation3)
MK_HANDLE_TEXT(Transfo2, ProjectiveTransformation2)
MK_HANDLE_TEXT(Transfo3, ProjectiveTransformation3)

template <class Transfo> static int getMatrix(const Transfo* transfo, double* matrix)
{
    return guarded([&] {
        const auto& m = in(transfo).m;
        if (!matrix) return -1;
        // Copies all 9 or 16 entries, column after column, so the caller's array needs that much
        // room.
        std::copy(std::begin(m), std::end(m), matrix);
        return 0;
    });
}

// Takes over a matrix at unit length: all its multiples are the same transformation. One without length is stored, too,
// but refused.
template <class Transfo> static int setMatrix(const double* matrix, Transfo* transfo)
{
    return guarded([&] {
        auto& m = out(transfo)->m;
        if (!matrix) return -1;
        std::copy(matrix, matrix + std::size(m), m);
        return normalize(int(std::size(m)), m) ? 0 : -1;
    });
}

int MKGetTransfoDoubleMatrix2(sMKTransfo2* transfo, double* matrix)
{
    return getMatrix(transfo, matrix);
}
int MKGetTransfoDoubleMatrix3(sMKTransfo3* transfo, double* matrix)
{
    return getMatrix(transfo, matrix);
}
int MKSetTransfoDoubleMatrix2(const double* matrix, sMKTransfo2* transfo)
{
    if (setMatrix(matrix, transfo) < 0) return -1;
    const double* m = in(transfo).m;
    // The triple product of the columns is the determinant; near 0, the matrix squeezes the plane
    // into a line or a point. It is tested after normalising, so the caller's scale has no
    // influence. A matrix refused here is stored already.
    return isZero(dot(cross(xyz(m), xyz(m + 3)), xyz(m + 6))) ? -1 : 0;
}
int MKSetTransfoDoubleMatrix3(const double* matrix, sMKTransfo3* transfo)
{
    return setMatrix(matrix, transfo);
}

int MKSetTransfoToIdentity2(sMKTransfo2* transfo)
{
    // The identity comes from the member initialisers. Its length is sqrt(3), not 1.
    return guarded([&] { return *out(transfo) = {}, 0; });
}
int MKSetTransfoToIdentity3(sMKTransfo3* transfo)
{
    return guarded([&] { return *out(transfo) = {}, 0; });
}

// ---- composition: the new factor stands on the right, so it acts on a point first

template <int N> static int concatTranslation(double* m, const Vec<N>& v)
{
    // Adds the matrix times (v, 0) to the last column. The weight row takes part, as a projective
    // matrix can have entries there. Only column N is written and only the others are read, so no
    // copy is needed. With diag(2, 2, 1) and v = (3, 0), m[6] grows by 2 * 3: the origin moves to
    // 3 first and is then scaled to 6.
    for (int row = 0; row <= N; row++)
        for (int i = 0; i < N; i++) m[row + (N + 1) * N] += m[row + (N + 1) * i] * v[i];
    return 1;
}
template <int N> static int concatScale(double* m, const Vec<N>& factors)
{
    // i / (N + 1) is the column of entry i: for N = 3, entries 4 to 7 take factors[1]. The last
    // column is left out, so the image of the origin stays.
    for (int i = 0; i < (N + 1) * N; i++) m[i] *= factors[i / (N + 1)];
    return 1;
}

int MKConcatTranslation2(sMKTransfo2* transfo, sMKVector2* vector)
{
    return guarded([&] { return concatTranslation(out(transfo)->m, in(vector).v); });
}
int MKConcatTranslation3(sMKTransfo3* transfo, sMKVector3* vector)
{
    return guarded([&] { return concatTranslation(out(transfo)->m, in(vector).v); });
}
int MKConcatScale2(sMKTransfo2* transfo, sMKVector2* factors)
{
    return guarded([&] { return concatScale(out(transfo)->m, in(factors).v); });
}
int MKConcatScale3(sMKTransfo3* transfo, sMKVector3* factors)
{
    return guarded([&] { return concatScale(out(transfo)->m, in(factors).v); });
}
int MKConcatRotation3(sMKTransfo3* transfo, sMKReal* angle, sMKVector3* axis)
{
    return guarded([&] { return concatRotation(out(transfo)->m, in(angle).value, in(axis).v.v); });
}

// Rotations of the plane aren't composed; the answer says that nothing was done.
int MKConcatRotation2(sMKTransfo2* transfo, sMKReal* angle)
{
    // Translation and scaling answer 1 where this answers 0.
    return guarded([&] { return in(transfo), in(angle), 0; });
}
