/*
 * Checks dense linear algebra on plain double arrays, then the same kind of work through the
 * handles of vectors and matrices. Small cases with known answers fix signs, layouts and return
 * values, and random cases test the property that defines a result, such as a basis being
 * orthonormal or an eigenvector being mapped to its multiple. Many routines overwrite their
 * arguments, so the tests keep an untouched copy to measure against. The random numbers of the
 * plain array tests come from one generator with shared state, so the samples of a test depend on
 * what ran before it.
 */
#include "kernel.h"
#include "linear/algebra.h"

#include <algorithm>
#include <random>

using namespace mk;

namespace {

// The seed is fixed, so a full run repeats the same samples. Running one test alone, or adding a
// draw to an earlier one, gives the later tests other numbers.
std::mt19937 generator(1);

double uniform(double size = 1)
{
    return std::uniform_real_distribution<double>(-size, size)(generator);
}

// N is deduced from the braced list at the call, and values must hold at least that many numbers.
// A tolerance of 0 demands exact equality.
template <std::size_t N> void expectNear(const double (&expected)[N], const double* values, double tolerance = 1e-12)
{
    for (std::size_t i = 0; i < N; i++) EXPECT_NEAR(values[i], expected[i], tolerance) << i;
}

} // namespace

TEST(Algebra, NormalizingLeavesNegligibleVectorsAlone)
{
    // The length of x is 5, which gives 0.6 and 0.8. The vector tiny is too short to have a
    // direction and must come back unchanged. The other two are homogeneous: point is divided by
    // its last coordinate 2, while far has a 0 there and can't be divided.
    double x[] = {3, 4}, tiny[] = {1e-13, 0}, point[] = {2, 4, 6, 2}, far[] = {1, 2, 3, 0};
    EXPECT_TRUE(normalize(2, x));
    expectNear({0.6, 0.8}, x);
    EXPECT_FALSE(normalize(2, tiny));
    EXPECT_EQ(tiny[0], 1e-13);
    EXPECT_TRUE(hnormalize(4, point));
    expectNear({1, 2, 3, 1}, point, 0);
    EXPECT_FALSE(hnormalize(4, far));
    expectNear({1, 2, 3, 0}, far, 0);
}

TEST(Algebra, KnownBases)
{
    double c[4], Q[9];
    // Three points in homogeneous coordinates, (0,0,0), (1,0,0) and (0,1,0). The vector orthogonal
    // to all three holds the coefficients of their plane z = 0, and the expected -1 pins its sign
    // too.
    const double plane[] = {0, 0, 0, 1, 1, 0, 0, 1, 0, 1, 0, 1};
    EXPECT_EQ(cbasis(4, plane, 4, c), 3);
    expectNear({0, 0, -1, 0}, c);
    const double twice[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 0, 1};
    // The result is not the rank, which is 2 here. It counts the vectors before the first one that
    // depends on its predecessors, and the second repeats the first.
    EXPECT_EQ(cbasis(4, twice, 4, c), 1);
    const double line[] = {0, 0, 1, 1, 0, 1};
    EXPECT_EQ(cbasis(3, line, 3, c), 2);
    expectNear({0, 1, 0}, c);
    const double z[] = {0, 0, 1};
    EXPECT_EQ(obasis(3, 1, z, 3, Q, 3), 1);
    // The columns are (0,0,1), (0,1,0) and (-1,0,0). The third is the cross product of the first
    // two, so the completed basis is right-handed.
    expectNear({0, 0, 1, 0, 1, 0, -1, 0, 0}, Q);
}

// For vectors of any number and dimension: an orthonormal basis, each input in the span of the columns up to its own
// and on their side, the rest orthogonal to all.
TEST(Algebra, BasesSpanTheirVectors)
{
    for (int n = 2; n <= 6; n++)
        for (int k = 1; k <= n; k++)
            for (int round = 0; round < 20; round++) {
                double A[36], Q[36], c[6];
                // All 36 numbers are filled, not just the k vectors for obasis, because cbasis
                // below reads n - 1 vectors and k may be smaller.
                for (double& x : A) x = uniform();
                ASSERT_EQ(obasis(n, k, A, n, Q, n), k);
                for (int i = 0; i < n; i++)
                    for (int j = 0; j < n; j++) ASSERT_NEAR(dot(n, Q + i * n, Q + j * n), i == j, 1e-14);
                for (int j = 0; j < k; j++) {
                    // The last of n columns is exempt: the others already fix it up to its sign,
                    // and no side is demanded of it.
                    ASSERT_TRUE(j == n - 1 || dot(n, Q + j * n, A + j * n) >= 0);
                    // Input j has no part along later columns, so it lies in the span of columns 0
                    // to j. This is the triangular factor of a QR decomposition.
                    for (int i = j + 1; i < n; i++) ASSERT_NEAR(dot(n, Q + i * n, A + j * n), 0, 1e-13);
                }
                ASSERT_EQ(cbasis(n, A, n, c), n - 1);
                ASSERT_NEAR(length(n, c), 1, 1e-14);
                for (int j = 0; j < n - 1; j++) ASSERT_NEAR(dot(n, c, A + j * n), 0, 1e-13);
            }
}

TEST(Algebra, RotationsAndQuaternions)
{
    for (int round = 0; round < 200; round++) {
        double q[4] = {uniform(), uniform(), uniform(), uniform()}, back[4], M[9];
        // The first four rounds take the unit quaternions themselves: the identity, then half
        // turns about the three axes. Half turns have a real part of 0, which rotq can't divide
        // by.
        if (round < 4)
            for (int i = 0; i < 4; i++) q[i] = i == round;
        normalize(4, q);
        qmatrix(q, M, 3);
        rotq(M, 3, back);
        // q and -q describe the same rotation, so the way back may end at either of them.
        const double sign = dot(4, q, back) < 0 ? -1 : 1;
        for (int i = 0; i < 4; i++) ASSERT_NEAR(back[i], sign * q[i], 1e-14);

        // The rotation of the quaternion is the one about its axis.
        double R[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1};
        // A unit quaternion holds the cosine of half the angle in q[0] and the axis times its sine
        // in the rest. Round 1 has q = (0,1,0,0), so atan2(1, 0) is 90 degrees and the rotation
        // turns by 180.
        const double sine = length(3, q + 1);
        // The identity of round 0 has no axis, and concatRotation refuses a zero vector.
        if (sine == 0) continue;
        ASSERT_TRUE(concatRotation(R, 2 * std::atan2(sine, q[0]) * RAD_TO_DEG, q + 1));
        // Both matrices are stored by columns, but with 3 and 4 numbers in each. Entry 5 of M is
        // row 2 of column 1, which is R[6].
        for (int i = 0; i < 9; i++) ASSERT_NEAR(R[i % 3 + i / 3 * 4], M[i], 1e-13);
        // The rotation is multiplied from the right, so the translation stays. From the left it
        // would be turned as well.
        ASSERT_EQ(R[12], 5);
    }
    double M[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    // The axis has length 2 and must count as a direction only. The two refused calls come first
    // and must leave M the identity, or the entries checked at the end would be off.
    const double axis[] = {0, 0, 2}, none[] = {0, 0, 0};
    EXPECT_FALSE(concatRotation(M, 90, none));
    EXPECT_FALSE(concatRotation(M, 90, nullptr));
    EXPECT_TRUE(concatRotation(M, 90, axis));
    EXPECT_NEAR(M[1], 1, 1e-15);
    EXPECT_NEAR(M[4], -1, 1e-15);
}

TEST(Algebra, LinearSystems)
{
    int pivots[6];
    // Stored by columns, this reads y = 1 and 2x + 3y = 5, solved by (1, 1). The 0 in the first
    // place forces an exchange of rows, and pivots count from 0, so the first pivot is row 1.
    double a[] = {0, 2, 1, 3}, b[] = {1, 5};
    EXPECT_TRUE(getrf(2, 2, a, 2, pivots));
    EXPECT_EQ(pivots[0], 1);
    getrs(2, 1, a, 2, pivots, b, 2);
    expectNear({1, 1}, b);
    // The second column is twice the first. After the pivot 2 is eliminated, 2 - 0.5 * 4 = 0
    // remains and no second pivot is left.
    double singular[] = {1, 2, 2, 4};
    EXPECT_FALSE(getrf(2, 2, singular, 2, pivots));

    for (int round = 0; round < 200; round++) {
        const int n = 1 + round % 6;
        double A[36], LU[36], x[12], B[12]{};
        for (double& value : A) value = uniform();
        for (double& value : x) value = uniform();
        // B becomes A times x for two right-hand sides, packed n apart. Solving with B must
        // therefore give x back.
        for (int k = 0; k < 2; k++)
            for (int i = 0; i < n; i++)
                for (int j = 0; j < n; j++) B[i + k * n] += A[i + j * n] * x[j + k * n];
        std::copy(A, A + 36, LU);
        ASSERT_TRUE(getrf(n, n, LU, n, pivots));
        getrs(n, 2, LU, n, pivots, B, n);
        for (int i = 0; i < 2 * n; i++) ASSERT_NEAR(B[i], x[i], 1e-9);
    }
}

TEST(Algebra, EigenvaluesOfTridiagonalMatrices)
{
    for (int round = 0; round < 20000; round++) {
        const int n = 2 + round % 5;
        double d[6], e[6], z[36]{}, D[6], E[6];
        for (int i = 0; i < n; i++) {
            // Every third round has 2 all along the diagonal and every seventh has no off-diagonal
            // entries. Round 21 has both, so the matrix is twice the identity and all eigenvalues
            // coincide.
            D[i] = d[i] = round % 3 ? uniform() : 2; // equal entries take a way of their own
            E[i] = e[i] = round % 7 ? uniform() : 0;
            // The steps of n + 1 run down the diagonal, so z starts as the identity. The rotations
            // gathered in it then give the eigenvectors of the tridiagonal matrix itself.
            z[i * (n + 1)] = 1;
        }
        steqr(n, d, e, z, n);
        for (int k = 0; k < n; k++) {
            const double* v = z + k * n;
            // Eigenvalues must ascend. For k = 0 the maximum makes the entry compare with itself
            // instead of reading before the array.
            ASSERT_LE(d[std::max(k - 1, 0)], d[k]);
            ASSERT_NEAR(length(n, v), 1, 1e-13);
            for (int i = 0; i < n; i++) {
                // Row i of the matrix times v, taken from the copies D and E because steqr has put
                // the eigenvalues into d. Only the first n - 1 entries of E belong to the matrix.
                double image = D[i] * v[i];
                if (i) image += E[i - 1] * v[i - 1];
                if (i < n - 1) image += E[i] * v[i + 1];
                ASSERT_NEAR(image, d[k] * v[i], 1e-11) << "n = " << n;
            }
        }
    }
}

TEST(Algebra, BestPlaneOfARectangle)
{
    // A rectangle of 2 by 1 in the plane z = 0. The first axis u runs along the short side, v
    // along the long one. Corner (0,0,0) lies at (-1,-0.5,0) from the center, so it is rewritten
    // in place as (-0.5,-1,1,1).
    double p[] = {0, 0, 0, 1, 2, 0, 0, 1, 2, 1, 0, 1, 0, 1, 0, 1}, center[3], u[3], v[3];
    ASSERT_TRUE(pproject3(4, p, 4, center, u, v));
    expectNear({1, 0.5, 0}, center);
    expectNear({0, 1, 0}, u);
    expectNear({1, 0, 0}, v);
    expectNear({-0.5, -1, 1, 1, -0.5, 1, 1, 1, 0.5, 1, 1, 1, 0.5, -1, 1, 1}, p);

    double space[] = {0, 0, 0, 1, 2, 0, 0, 1, 2, 1, 0, 1, 0, 1, 0, 1, 0, 0, 1, 1};
    // Points on one line leave the plane undetermined, and a point with last coordinate 0 has no
    // place that could enter the center.
    double line[] = {0, 0, 0, 1, 1, 1, 1, 1, 2, 2, 2, 1}, infinite[] = {0, 0, 0, 1, 1, 0, 0, 0, 0, 1, 0, 1};
    EXPECT_FALSE(pproject3(5, space, 4, center, u, v));
    EXPECT_FALSE(pproject3(3, line, 4, center, u, v));
    EXPECT_FALSE(pproject3(3, infinite, 4, center, u, v));
}

// Flat polygons are flat wherever they stand, and keep their distances in the plane.
// A polygon on whole coordinates has axes that other ones are as good as. Whatever lies in it stays where it is when it
// is computed again from corners that differ by rounding errors.
TEST(Algebra, RoundingErrorsDontTurnTheAxesOfAPolygon)
{
    const auto whole = [](int values) { return double(generator() % values); };
    for (int round = 0; round < 2000; round++) {
        const int n = 3 + int(generator() % 4);
        // With slopes of -1, 0 or 1 and small whole coordinates, z is computed without rounding,
        // so the corners lie exactly in one plane.
        const double a = whole(3) - 1, b = whole(3) - 1;
        Vec4 corners[6], moved[6];
        for (int i = 0; i < n; i++) {
            const double x = whole(4), y = whole(4);
            corners[i] = {x, y, a * x + b * y, 1};
            moved[i] = corners[i] + Vec4{uniform(1e-15), uniform(1e-15), uniform(1e-15), 0};
        }
        double center[3], u[3], v[3], again[3], across[3];
        // Random corners may coincide or lie on a line, and those samples are dropped. Once the
        // exact corners have a plane, the moved ones must have it too.
        if (!pproject3(n, corners[0].v, 4, center, u, v)) continue;
        ASSERT_TRUE(pproject3(n, moved[0].v, 4, center, again, across));
        // The signs of the axes count here as well: a flipped axis would differ by up to 2 in a
        // coordinate.
        for (int i = 0; i < 3; i++) {
            ASSERT_NEAR(again[i], u[i], 1e-9) << round;
            ASSERT_NEAR(across[i], v[i], 1e-9) << round;
        }
    }
}

TEST(Algebra, BestPlaneFarFromTheOrigin)
{
    for (const double distance : {0.0, 1e4, 1e5})
        for (int round = 0; round < 300; round++) {
            const Vec3 a{uniform(), uniform(), uniform()}, b{uniform(), uniform(), uniform()};
            const Vec3 origin{distance, -distance, distance};
            // Nearly parallel a and b would give a sliver whose plane is poorly determined.
            if (length(cross(a, b)) < 0.2) continue;
            double points[5 * 4], flat[5 * 4], center[3], u[3], v[3];
            for (int i = 0; i < 5; i++) {
                // Five points of an ellipse spanned by a and b, hence in one plane up to rounding,
                // which grows with the distance of the origin.
                const Vec3 x = origin + 3 * std::cos(i * 1.2) * a + 3 * std::sin(i * 1.2) * b;
                std::copy(x.v, x.v + 3, points + 4 * i);
                points[4 * i + 3] = 1;
            }
            std::copy(points, points + 20, flat);
            ASSERT_TRUE(pproject3(5, flat, 4, center, u, v)) << distance;
            ASSERT_NEAR(dot(3, u, v), 0, 1e-14);
            for (int i = 1; i < 5; i++) {
                // Distances from the first point don't depend on the center or axes chosen, so
                // they can be compared without knowing either.
                const double expected = length(xyz(points + 4 * i) - xyz(points));
                ASSERT_NEAR(std::hypot(flat[4 * i] - flat[0], flat[4 * i + 1] - flat[1]), expected, 1e-9);
            }
        }
}

// ---- the handles of vectors and matrices

class Vectors : public KernelTest {
  protected:
    // The test framework builds a new fixture for every test, so no coordinates pass from one test
    // to the next.
    Owned<sMKVector3> a = MK_NEW(Vector3), b = MK_NEW(Vector3), result = MK_NEW(Vector3);
    Owned<sMKReal> x = MK_NEW(Real), y = MK_NEW(Real);
};

TEST_F(Vectors, Products)
{
    const double first[] = {1, 2, 3}, second[] = {4, 5, 6};
    double value, values[3];
    MKSetVectorDoubleCoordinates3(first, a);
    MKSetVectorDoubleCoordinates3(second, b);
    EXPECT_EQ(MKGetDotProductOfTwoVectors3(a, b, x), 1);
    MKGetRealDoubleValue(x, &value);
    EXPECT_EQ(value, 32);
    EXPECT_EQ(MKGetVectorSumOfTwoVectors3(a, b, result), 1);
    MKGetVectorDoubleCoordinates3(result, values);
    expectNear({5, 7, 9}, values, 0);
    // Storing the first result too early would spoil the second: 3 * 4 - (-3) * 6 = 30 instead of
    // 3 * 4 - 1 * 6 = 6.
    EXPECT_EQ(MKGetVectorCrossProductOfTwoVectors3(a, b, a), 1); // an output may be an input
    MKGetVectorDoubleCoordinates3(a, values);
    expectNear({-3, 6, -3}, values, 0);
}

TEST_F(Vectors, OpposedAndPerpendicularOnesLeaveNothing)
{
    // In doubles 0.1 + 0.2 exceeds 0.3 by about 5.6e-17. Both the sum and the dot product would
    // keep this remainder, yet exactly 0 is expected of them.
    const double sum = 0.1 + 0.2, first[] = {sum, 1, 0}, opposed[] = {-0.3, -1, 0}, across[] = {1, -0.3, 0};
    double value, values[3];
    MKSetVectorDoubleCoordinates3(first, a);
    MKSetVectorDoubleCoordinates3(opposed, b);
    MKGetVectorSumOfTwoVectors3(a, b, result);
    MKGetVectorDoubleCoordinates3(result, values);
    expectNear({0, 0, 0}, values, 0);
    MKSetVectorDoubleCoordinates3(across, b);
    MKGetDotProductOfTwoVectors3(a, b, x);
    MKGetRealDoubleValue(x, &value);
    EXPECT_EQ(value, 0);
}

TEST_F(Vectors, BetweenTwoPoints)
{
    auto p = MK_NEW(Point3), q = MK_NEW(Point3);
    // The second point has weight 2 and stands at (3,2,1), which is (2,0,-2) away from the first.
    // The last one has weight 0, so there is no difference to form.
    const double from[] = {1, 2, 3, 1}, to[] = {6, 4, 2, 2}, infinite[] = {1, 0, 0, 0};
    double values[3];
    MKSetPointDoubleCoordinates3(from, p);
    MKSetPointDoubleCoordinates3(to, q);
    EXPECT_EQ(MKGetVectorByTwoPoints3(p, q, result), 1);
    MKSetPointDoubleCoordinates3(infinite, q);
    EXPECT_EQ(MKGetVectorByTwoPoints3(p, q, result), 0);
    // The failed call must leave its output alone, so the vector of the first call is still there.
    MKGetVectorDoubleCoordinates3(result, values);
    expectNear({2, 0, -2}, values);
}

TEST_F(Vectors, OutputsBeforeABadHandleAreWritten)
{
    const double values[] = {1, 2, 3};
    double value = 0;
    MKSetVectorDoubleCoordinates3(values, a);
    // The last handle is a vector passed as a real. The call reports it with -1, but y has already
    // received its coordinate.
    EXPECT_EQ(MKGetVectorCoordinates3(a, x, y, reinterpret_cast<sMKReal*>(static_cast<sMKVector3*>(b))), -1);
    MKGetRealDoubleValue(y, &value);
    EXPECT_EQ(value, 2);
}

TEST_F(Vectors, Texts)
{
    const wchar_t* end = nullptr;
    // Parsers return 0 for success, unlike the computing calls with their 1. Blanks are accepted
    // after a comma, though not before a comma, a closing bracket or the whole text.
    EXPECT_EQ(MKParseVector3(a, L"(1, 0.5,\t-2) and more", &end), 0);
    EXPECT_STREQ(end, L" and more");
    EXPECT_EQ(textOf(MKSerializeVector3, a), L"(1,0.5,-2)");
    for (const wchar_t* text :
         {L"", L"1,2,3", L" (1,2,3)", L"(1 ,2,3)", L"(1,2,3 )", L"(1,2)", L"(1,2,3,4)", L"(1,2,3"}) {
        EXPECT_EQ(MKParseVector3(a, text, &end), -1) << text;
        // On failure the end goes back to the start of the text, even where several numbers had
        // been readable.
        EXPECT_EQ(end, text);
    }

    auto matrix = MK_NEW(Matrix2);
    auto large = MK_NEW(Matrix3);
    EXPECT_EQ(MKParseMatrix2(matrix, L"((1,2),(3,4))", nullptr), 0);
    EXPECT_EQ(textOf(MKSerializeMatrix2, matrix), L"((1,2),(3,4))");
    EXPECT_EQ(MKParseMatrix2(matrix, L"((1,2),(3,4)", nullptr), -1);
    EXPECT_EQ(MKParseMatrix3(large, L"((1,2,3),(4,5,6),(7,8,9))", nullptr), 0);
    EXPECT_EQ(textOf(MKSerializeMatrix3, large), L"((1,2,3),(4,5,6),(7,8,9))");
}
