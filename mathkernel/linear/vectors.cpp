// The entry points of vectors and matrices.

#include "linear/vectors.h"

#include "linear/systems.h"

#include <algorithm>
#include <initializer_list>

namespace mk {

template <int N> void serialize(std::wostream& out, const VectorObject<N>& vector)
{
    serialize(out, N, vector.v.v);
}

template <int N> bool parse(TextReader& reader, VectorObject<N>& vector)
{
    return reader.tuple(N, vector.v.v);
}

template <int N> void serialize(std::wostream& out, const MatrixObject<N>& matrix)
{
    geserialize(out, N, N, matrix.m, N);
}

template <int N> bool parse(TextReader& reader, MatrixObject<N>& matrix)
{
    return reader.tuples(N, N, matrix.m);
}

namespace {

template <int N> int getCoordinates(const void* vector, double* coordinates)
{
    // The handle comes as a void pointer, so the compiler can't match it with N; the entry points
    // have to pair them. The array must hold N numbers.
    return guarded([&] {
        std::copy_n(mk_ccast<VectorObject<N>>(vector)->v.v, N, coordinates);
        return 0;
    });
}

template <int N> int setCoordinates(const double* coordinates, void* vector)
{
    // The numbers are taken over as they are: unlike a transformation's matrix, a vector keeps its
    // length.
    return guarded([&] {
        std::copy_n(coordinates, N, mk_cast<VectorObject<N>>(vector)->v.v);
        return 0;
    });
}

// Each coordinate is written before the next handle is looked at.
template <int N> int getCoordinates(const void* vector, std::initializer_list<sMKReal*> reals)
{
    return guarded([&] {
        const double* x = mk_ccast<VectorObject<N>>(vector)->v.v;
        // The list sets the number of steps, not N, so a caller has to pass exactly N handles.
        for (sMKReal* real : reals) mk_cast<Scalar>(real)->value = *x++;
        return 0;
    });
}

template <int N> int setCoordinates(std::initializer_list<sMKReal*> reals, void* vector)
{
    return guarded([&] {
        double* x = mk_cast<VectorObject<N>>(vector)->v.v;
        // Coordinates are replaced one at a time: if a later handle fails, the earlier ones
        // already have their new values.
        for (sMKReal* real : reals) *x++ = mk_ccast<Scalar>(real)->value;
        return 0;
    });
}

// Of opposite or perpendicular vectors only rounding remains. Who divides by that would get a huge number.
double withoutRounding(double result, double size)
{
    // The bound is relative to the size of the operands. 0.3 - (0.1 + 0.2) leaves about -5.6e-17;
    // with size 0.6 the bound is 6e-15, so the answer is 0. A result that is not a number fails
    // the comparison as well and becomes 0.
    constexpr double rounding = 1e-14;
    return std::fabs(result) > rounding * size ? result : 0;
}

template <int N> int addVectors(const void* a, const void* b, void* sum)
{
    return guarded([&] {
        const Vec<N>&first = mk_ccast<VectorObject<N>>(a)->v, &second = mk_ccast<VectorObject<N>>(b)->v;
        // One size for the whole vector, so a coordinate that is tiny beside the others vanishes
        // too: for (1000, 1e-12) + (1000, 0) the bound is 2e-11, and the second coordinate becomes
        // 0.
        const double size = length(first) + length(second);
        Vec<N> result = first + second;
        for (int i = 0; i < N; i++) result[i] = withoutRounding(result[i], size);
        // Written last, because `first` and `second` are references: the sum may be stored in one
        // of its own operands.
        mk_cast<VectorObject<N>>(sum)->v = result;
        return 1;
    });
}

// Points at infinity have no difference.
template <class Point, int N> int subtractPoints(const void* from, const void* to, void* vector)
{
    return guarded([&] {
        const auto& p = mk_ccast<Point>(from)->x;
        const auto& q = mk_ccast<Point>(to)->x;
        auto& result = mk_cast<VectorObject<N>>(vector)->v;
        // N counts the coordinates without the weight, so p[N] and q[N] are the weights. The loop
        // below computes q / q[N] - p / p[N] over the common denominator. From (1, 0, 0.5), which
        // is x = 2, to (3, 0, 1), this gives (3 * 0.5 - 1 * 1) / 0.5 = 1. A common factor of a
        // point's coordinates, its sign included, cancels out.
        const double weight = p[N] * q[N];
        // The answer 0 leaves the caller's vector as it was, so it must be checked before the
        // vector is used.
        if (isZero(weight)) return 0;
        const double scale = 1 / weight;
        for (int i = 0; i < N; i++) result[i] = (q[i] * p[N] - q[N] * p[i]) * scale;
        return 1;
    });
}

} // namespace

} // namespace mk

using namespace mk;

MK_HANDLE(Vector2, Vector2)
MK_HANDLE(Vector3, Vector3)
MK_HANDLE(Matrix2, Matrix2)
MK_HANDLE(Matrix3, Matrix3)
MK_HANDLE_TEXT(Vector2, Vector2)
MK_HANDLE_TEXT(Vector3, Vector3)
MK_HANDLE_TEXT(Matrix2, Matrix2)
MK_HANDLE_TEXT(Matrix3, Matrix3)

int MKGetVectorDoubleCoordinates2(sMKVector2* vector, double* coordinates)
{
    return getCoordinates<2>(vector, coordinates);
}

int MKGetVectorDoubleCoordinates3(sMKVector3* vector, double* coordinates)
{
    return getCoordinates<3>(vector, coordinates);
}

int MKSetVectorDoubleCoordinates2(const double* coordinates, sMKVector2* vector)
{
    return setCoordinates<2>(coordinates, vector);
}

int MKSetVectorDoubleCoordinates3(const double* coordinates, sMKVector3* vector)
{
    return setCoordinates<3>(coordinates, vector);
}

int MKGetVectorCoordinates2(sMKVector2* vector, sMKReal* x, sMKReal* y)
{
    return getCoordinates<2>(vector, {x, y});
}

int MKGetVectorCoordinates3(sMKVector3* vector, sMKReal* x, sMKReal* y, sMKReal* z)
{
    return getCoordinates<3>(vector, {x, y, z});
}

int MKSetVectorCoordinates2(sMKReal* x, sMKReal* y, sMKVector2* vector)
{
    return setCoordinates<2>({x, y}, vector);
}

int MKSetVectorCoordinates3(sMKReal* x, sMKReal* y, sMKReal* z, sMKVector3* vector)
{
    return setCoordinates<3>({x, y, z}, vector);
}

int MKGetVectorByTwoPoints2(sMKPoint2* from, sMKPoint2* to, sMKVector2* vector)
{
    // The result points from the first argument to the second; exchanging them negates it.
    return subtractPoints<Point2, 2>(from, to, vector);
}

int MKGetVectorByTwoPoints3(sMKPoint3* from, sMKPoint3* to, sMKVector3* vector)
{
    return subtractPoints<Point3, 3>(from, to, vector);
}

int MKGetVectorSumOfTwoVectors2(sMKVector2* a, sMKVector2* b, sMKVector2* sum)
{
    return addVectors<2>(a, b, sum);
}

int MKGetVectorSumOfTwoVectors3(sMKVector3* a, sMKVector3* b, sMKVector3* sum)
{
    return addVectors<3>(a, b, sum);
}

int MKGetVectorCrossProductOfTwoVectors3(sMKVector3* a, sMKVector3* b, sMKVector3* product)
{
    return guarded([&] {
        // Computed in full before the target is written, so the product may replace a or b.
        // Rounding is not removed here, unlike in the sum and the dot product: nearly parallel
        // vectors can leave a tiny vector instead of zero.
        const Vec3 result = cross(mk_ccast<Vector3>(a)->v, mk_ccast<Vector3>(b)->v);
        mk_cast<Vector3>(product)->v = result;
        return 1;
    });
}

int MKGetDotProductOfTwoVectors3(sMKVector3* a, sMKVector3* b, sMKReal* product)
{
    return guarded([&] {
        const Vec3 &first = mk_ccast<Vector3>(a)->v, &second = mk_ccast<Vector3>(b)->v;
        // With the product of the lengths as size, the bound applies to the cosine of the angle:
        // below 1e-14 the vectors count as perpendicular, however long they are. (1000, 0, 0) and
        // (1e-12, 1000, 0) give 1e-9 against a bound of 1e-8, hence 0.
        mk_cast<Scalar>(product)->value = withoutRounding(dot(first, second), length(first) * length(second));
        return 1;
    });
}
