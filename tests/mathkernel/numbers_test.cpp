/*
 * Tests how the kernel treats single real numbers: writing them as text, reading them back,
 * comparing them within a tolerance, finding closed forms and solving quadratic equations. The
 * fixture's tests share one real handle, which print() and read() both overwrite, and a pointer to
 * the place where the last reading stopped. A text made by print() goes straight into read() for
 * the round trip. One test stops the library and starts it again before it ends, so that later
 * calls find it running. The quadratic tests need no handle and call polyRoots2 directly.
 */
#include "kernel.h"
#include "numbers/frame.h"
#include "numbers/polynomials.h"

#include <cmath>
#include <limits>
#include <random>

using namespace mk;

namespace {

const double infinity = std::numeric_limits<double>::infinity();

class Numbers : public KernelTest {
  protected:
    std::wstring print(double value)
    {
        MKSetRealDoubleValue(value, real);
        return textOf(MKSerializeReal, real);
    }

    // The value read, or NaN on failure; `rest` is what the reader left.
    double read(const wchar_t* text)
    {
        // The 7 is a marker: a failed reading has to leave it in place, which the check further
        // down relies on.
        MKSetRealDoubleValue(7, real);
        const int result = MKParseReal(real, text, &rest);
        double value = 0;
        MKGetRealDoubleValue(real, &value);
        if (result == 0) return value;
        // After a failure the number must still be 7 and the rest must point at the start of the
        // text, so a caller can try another reader at the same place.
        EXPECT_EQ(value, 7) << "a failed reading changed the number";
        EXPECT_EQ(rest, text);
        return std::nan("");
    }

    Owned<sMKReal> real = MK_NEW(Real);
    const wchar_t* rest = nullptr;
};

} // namespace

TEST_F(Numbers, PrintsTheTextsOfDocuments)
{
    // The texts carry up to seventeen significant digits without trailing zeros, so 0.1 shows its
    // rounding. Plain notation runs from 0.001 to just below 1e10: 9999999999.5 stays plain, while
    // 1e10 and 0.000999 get an exponent. Minus zero loses its sign, and the tiny 4.9e-324 is
    // written as 0.
    const struct {
        double value;
        const wchar_t* text;
    } cases[] = {
        {0, L"0"},
        {-0.0, L"0"},
        {4.9e-324, L"0"},
        {1, L"1"},
        {-2.5, L"-2.5"},
        {100, L"100"},
        {123.456, L"123.456"},
        {0.1, L"0.10000000000000001"},
        {0.3, L"0.29999999999999999"},
        {0.1 + 0.2, L"0.30000000000000004"},
        {1.0 / 3, L"0.33333333333333332"},
        {PI, L"3.1415926535897931"},
        {std::sqrt(2.0), L"1.4142135623730951"},
        {4.35, L"4.3499999999999996"},
        {0.001, L"0.001"},
        {0.0001, L"1.0000000000000001e-4"},
        {0.000999, L"9.990000000000001e-4"},
        {1e-5, L"1.0000000000000001e-5"},
        {9999999999.5, L"9999999999.5"},
        {1e10, L"1e+10"},
        {1.2345678901e10, L"1.2345678901e+10"},
        {10000000000.5, L"1.00000000005e+10"},
        {1e23, L"9.9999999999999992e+22"},
        {9223372036854775808.0, L"9.2233720368547758e+18"},
        {1e300, L"1.0000000000000001e+300"},
        {1e-300, L"1e-300"},
        {std::numeric_limits<double>::max(), L"1.7976931348623157e+308"},
        {std::numeric_limits<double>::min(), L"2.2250738585072014e-308"},
        {infinity, L"inf"},
        {-infinity, L"-inf"},
        {std::nan(""), L"nan"},
    };
    for (const auto& [value, text] : cases) EXPECT_EQ(print(value), text);
}

TEST_F(Numbers, EveryTextReadsBackToTheSameNumber)
{
    std::mt19937_64 random(1);
    for (int i = 0; i < 100000; i++) {
        // Odd runs take 64 random bits as a double and so reach every magnitude. Even runs take
        // thousandths from -1000 to 999.999; a remainder of 500000, for example, gives 500 - 1000
        // = -500.
        const double value = i % 2 ? std::bit_cast<double>(random()) : double(random() % 2000000) / 1000 - 1000;
        // Random bits can also form infinities, NaN and denormals. NaN equals nothing, and
        // infinities don't read back from their text, so these are skipped together with zero.
        if (!std::isnormal(value)) continue;
        const std::wstring text = print(value);
        // The comparison is exact on purpose: one wrong last bit fails the test.
        ASSERT_EQ(read(text.c_str()), value) << value;
        ASSERT_EQ(*rest, 0);
    }
}

TEST_F(Numbers, ReadsOneNumberAndStopsBehindIt)
{
    // Leading blanks and a plus sign are accepted, and reading stops at the first character that
    // can't continue the number. So 0x10 is the number 0 followed by x10, and a comma is no
    // decimal point. A number too small for a double, such as 1e-400, succeeds as 0.
    const struct {
        const wchar_t* text;
        double value;
        const wchar_t* rest;
    } cases[] = {{L" 2.5xyz", 2.5, L"xyz"}, {L"1e3", 1000, L""},        {L"-.5", -0.5, L""}, {L"+4.,", 4, L","},
                 {L"0x10", 0, L"x10"},      {L"1.5.5", 1.5, L".5"},     {L"1,5", 1, L",5"},  {L"1e-400", 0, L""},
                 {L"0e999", 0, L""},        {L"\t\n12e+2)", 1200, L")"}};
    for (const auto& [text, value, remaining] : cases) {
        EXPECT_EQ(read(text), value) << text;
        EXPECT_STREQ(rest, remaining);
    }
    // Overflow is a failure, unlike underflow. An exponent without digits refuses the whole text
    // instead of giving 1 with "e" left over. The words inf and nan are refused too, although the
    // kernel writes them, and so is a digit from outside ASCII.
    for (const wchar_t* text :
         {L"", L" ", L"xyz", L"inf", L"nan", L"1e400", L"-1e400", L"1e", L".", L"-", L"--1", L"\u0663"})
        EXPECT_TRUE(std::isnan(read(text))) << text;
    EXPECT_EQ(MKParseReal(real, nullptr, &rest), -1);
}

TEST_F(Numbers, ToleranceCountsBits)
{
    // Stores the value in the shared handle before asking, so each call replaces the number of the
    // one before.
    const auto test = [&](int (*predicate)(sMKReal*), double value) {
        MKSetRealDoubleValue(value, real);
        return predicate(real);
    };
    EXPECT_EQ(test(MKIsRealZero, 0), 1);
    EXPECT_EQ(test(MKIsRealZero, -1e-12), 1);
    EXPECT_EQ(test(MKIsRealZero, 2e-12), 0);
    // 2^-39 is about 1.8e-12 and no longer zero, while 1e-12, about 1.1 times 2^-40, still is. The
    // limit lies between the two.
    EXPECT_EQ(test(MKIsRealZero, std::ldexp(1, -39)), 0);
    // 2^159 is about 7.3075e47 and lies between the two values tried here, of which only the
    // larger counts as infinite. The sign doesn't matter.
    EXPECT_EQ(test(MKIsRealInfinity, 7.3e47), 0);
    EXPECT_EQ(test(MKIsRealInfinity, -7.31e47), 1);
    EXPECT_EQ(test(MKIsRealInfinity, 0), 0);

    auto other = MK_NEW(Real);
    const auto equal = [&](double a, double b) {
        MKSetRealDoubleValue(a, real);
        MKSetRealDoubleValue(b, other);
        return MKAreRealsEqual(real, other);
    };
    EXPECT_EQ(equal(1, 1 + 1e-12), 1);
    // The two numbers differ by only 1e-12 of their size, which a relative tolerance would accept.
    // The difference itself counts, and 1e-6 is too much.
    EXPECT_EQ(equal(1e6, 1e6 + 1e-6), 0);
}

TEST_F(Numbers, ClosedForms)
{
    // A form stands for (a + b * sqrt(c)) / d: {1, 1, 5, 2} is (1 + sqrt(5)) / 2. Rational numbers
    // have b = c = 0, the sign sits in a and b, and d is positive. Square factors leave the root,
    // so 2 * sqrt(2) is {0, 2, 2, 1} and not a root of 8.
    const struct {
        double value;
        MKRealApproximation form;
    } found[] = {
        {0.5, {1, 0, 0, 2}},
        {-0.5, {-1, 0, 0, 2}},
        {1.0 / 3, {1, 0, 0, 3}},
        {2, {2, 0, 0, 1}},
        {1e-13, {0, 0, 0, 1}},
        {1 + 1e-12, {1, 0, 0, 1}},
        {1000 * 36.000000000000014, {36000, 0, 0, 1}},
        {std::sqrt(2.0) / 2, {0, 1, 2, 2}},
        {-std::sqrt(2.0), {0, -1, 2, 1}},
        {(1 + std::sqrt(5.0)) / 2, {1, 1, 5, 2}},
        {3 - std::sqrt(2.0), {3, -1, 2, 1}},
        {(std::sqrt(3.0) - 1) / 2, {-1, 1, 3, 2}},
        {std::sqrt(6.0) / 3, {0, 1, 6, 3}},
        {2 * std::sqrt(2.0), {0, 2, 2, 1}},
        {(7 - 5 * std::sqrt(15.0)) / 97, {7, -5, 15, 97}},
    };
    for (const auto& [value, form] : found) {
        MKRealApproximation result{};
        ASSERT_EQ(MKGetRealApproximation(value, &result), 1) << value;
        EXPECT_EQ(result.a, form.a) << value;
        EXPECT_EQ(result.b, form.b) << value;
        EXPECT_EQ(result.c, form.c) << value;
        EXPECT_EQ(result.d, form.d) << value;
    }
    // The numerator of 30000000 + 1/97 doesn't fit an int.
    for (const double value : {1e-10, 1e9, PI, std::sqrt(7.0), 30000000 + 1.0 / 97, infinity, std::nan("")}) {
        // The result starts with values of its own, so that the 4 in d shows that a failed search
        // left it alone.
        MKRealApproximation result{1, 2, 3, 4};
        EXPECT_EQ(MKGetRealApproximation(value, &result), 0) << value;
        EXPECT_EQ(result.d, 4);
    }
    EXPECT_EQ(MKGetRealApproximation(1, nullptr), -1);
}

TEST_F(Numbers, BadHandlesAreRefused)
{
    auto vector = MK_NEW(Vector3);
    // A live object of another type, passed as if it were a real. The kernel has to notice the
    // wrong type from the handle itself, since the cast silences the compiler.
    auto* foreign = reinterpret_cast<sMKReal*>(static_cast<sMKVector3*>(vector));
    double value = 3;
    for (sMKReal* bad : {static_cast<sMKReal*>(nullptr), foreign}) {
        EXPECT_EQ(MKDestroyReal(bad), -1);
        EXPECT_EQ(MKCopyReal(bad, real), -1);
        EXPECT_EQ(MKCopyReal(real, bad), -1);
        EXPECT_EQ(MKGetRealDoubleValue(bad, &value), -1);
        EXPECT_EQ(MKSetRealDoubleValue(1, bad), -1);
        EXPECT_EQ(MKIsRealZero(bad), -1);
        EXPECT_EQ(MKAreRealsEqual(real, bad), -1);
        EXPECT_EQ(MKParseReal(bad, L"1", nullptr), -1);
        EXPECT_EQ(MKSerializeReal(bad, nullptr), -1);
    }
    // None of the refused calls wrote to the output.
    EXPECT_EQ(value, 3);
}

TEST_F(Numbers, TheLibraryStartsAndStopsAgain)
{
    MKRealApproximation form;
    EXPECT_EQ(MKGetLibraryVersion(), 341);
    EXPECT_EQ(MKInitLibraryInternal(nullptr), -1);
    // Stopping a library that is already stopped succeeds as well. Until the next start, 0.5 has
    // no closed form: the call returns 0, not an error.
    EXPECT_EQ(MKFreeLibraryInternal(), 1);
    EXPECT_EQ(MKFreeLibraryInternal(), 1);
    EXPECT_EQ(MKGetRealApproximation(0.5, &form), 0);
    // Only the address is used, in place of a real console. It is static so that the pointer stays
    // valid after the test has returned.
    static char console;
    // Starting twice in a row is allowed, and the library is left running.
    for (int i = 0; i < 2; i++) EXPECT_EQ(MKInitLibraryInternal(reinterpret_cast<sDEConsole*>(&console)), 1);
    EXPECT_EQ(MKGetRealApproximation(0.5, &form), 1);
}

TEST(QuadraticRoots, SpecialCases)
{
    // The equation is a*x*x + 2*b*x*w + c*w*w = 0, with b counted twice, and a root is the pair
    // (x, w) that stands for x / w. A root with w = 0 lies at infinity. The 7s show later that
    // calls without roots wrote nothing to r1.
    double r1[2] = {7, 7}, r2[2] = {7, 7};
    EXPECT_EQ(polyRoots2(1, 0, 1, r1, r2), 0);
    EXPECT_EQ(polyRoots2(0, 0, 0, r1, r2), 0);
    EXPECT_EQ(polyRoots2(1, 0, -1, nullptr, r2), -1);
    EXPECT_EQ(r1[0], 7);
    // x*x - 2*x + 1 touches zero at 1, which counts as one root. Only the ratio of the pair is
    // fixed, hence the division.
    EXPECT_EQ(polyRoots2(1, -1, 1, r1, r2), 1);
    EXPECT_EQ(r1[0] / r1[1], 1);
    // 2*x*w = 0 has the root at infinity first and then the root 0.
    EXPECT_EQ(polyRoots2(0, 1, 0, r1, r2), 2);
    EXPECT_EQ(r1[1], 0);
    EXPECT_EQ(r2[0], 0);
    EXPECT_EQ(polyRoots2(0, 0, 1, r1, r2), 1);
    EXPECT_EQ(r1[1], 0);
    // What rounding leaves of b makes no second root beside the one where a line touches.
    EXPECT_EQ(polyRoots2(1e-14, 1e-14, 1, r1, r2), 1);
    EXPECT_EQ(polyRoots2(1, -1e-14, 1e-14, r1, r2), 1);
}

// Every root must solve its equation to nearly full precision, however different the coefficients are in size.
TEST(QuadraticRoots, SolveTheEquation)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> mantissa(-1, 1);
    std::uniform_int_distribution<int> exponent(-30, 3);
    // Magnitudes spread over many powers of two, from far below 2^-30 up to 8, so that the three
    // coefficients rarely match in size.
    const auto coefficient = [&] { return std::ldexp(mantissa(random), exponent(random)); };
    for (int i = 0; i < 100000; i++) {
        double a = coefficient(), b = coefficient(), c = coefficient();
        // The first two runs are fixed and must have two roots. In the first, b*b - a*c is 2^-10 -
        // 2^-14. In the second, the roots are near -0.0005 and -1999.9995, and the small one would
        // lose digits if it came from subtracting two nearly equal numbers.
        if (i == 0) a = 0.5, b = 0.03125, c = 0.0001220703125;
        if (i == 1) a = 1, b = 1000, c = 1;
        double roots[2][2];
        const int n = polyRoots2(a, b, c, roots[0], roots[1]);
        ASSERT_TRUE(n == 2 || i > 1);
        if (n < 2) continue;
        const double size = std::max({std::fabs(a), std::fabs(b), std::fabs(c)});
        for (const auto& [x, w] : roots) {
            const double terms = std::fabs(a) * x * x + 2 * std::fabs(b * x * w) + std::fabs(c) * w * w;
            // The error is measured against the sum of the absolute terms, because x and w may
            // have any common scale. The second part allows for coefficients that the solver takes
            // for zero beside the largest one.
            ASSERT_LE(std::fabs(a * x * x + 2 * b * x * w + c * w * w), 1e-14 * terms + 4e-12 * size * (x * x + w * w))
                << a << " " << b << " " << c;
        }
        // The cross product vanishes when one pair is a multiple of the other, so this demands two
        // different roots.
        ASSERT_GT(std::fabs(roots[0][0] * roots[1][1] - roots[1][0] * roots[0][1]), 0);
    }
}
