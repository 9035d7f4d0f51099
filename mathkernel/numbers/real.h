#pragma once
// The kernel's number model: doubles, a tolerance counted in bits, and the one text form that all stored numbers share.

#include <bit>
#include <cmath>
#include <cstdint>
#include <iosfwd>
#include <limits>
#include <string_view>

namespace mk {

inline constexpr double PI = 3.14159265358979323846;
inline constexpr double TWO_PI = 2 * PI;
inline constexpr double PI_OVER_TWO = PI / 2;
inline constexpr double DEG_TO_RAD = 0.017453292519943295;
inline constexpr double RAD_TO_DEG = 57.29577951308232;
inline constexpr double LARGEST_POSITIVE = std::numeric_limits<double>::max();
inline constexpr int MANTISSA_SIZE = 53;
inline constexpr int EXPONENT_LIMIT = 1022;

// Tolerances are counts of bits: a value is negligible when its magnitude is below 2^-bits.
inline constexpr int Epsilon = MANTISSA_SIZE * 3 / 4;
inline constexpr int EpsilonQuad = MANTISSA_SIZE / 2;

// 2^exponent for exponents from -1022 to 1023.
constexpr double powerOfTwo(int exponent)
{
    return std::bit_cast<double>(std::uint64_t(1023 + exponent) << 52);
}

// The e of x = m * 2^e with 0.5 <= |m| < 1.
inline int exponentOf(double x)
{
    int exponent = 0;
    std::frexp(x, &exponent);
    return exponent;
}

inline bool isZero(double x, int eps = Epsilon)
{
    return std::fabs(x) < powerOfTwo(-eps);
}
inline bool isInfinite(double x)
{
    return std::fabs(x) >= powerOfTwo(3 * MANTISSA_SIZE);
}
inline int sign(double x, int eps = Epsilon)
{
    return isZero(x, eps) ? 0 : x < 0 ? -1 : 1;
}

// Equality relative to the size of the values: p and q agree in about eps leading bits.
inline bool areClose(double p, double q, int eps = Epsilon)
{
    const int difference = exponentOf(p - q) + eps;
    return p == q || (difference < exponentOf(p) && difference < exponentOf(q));
}

// Appends the text of a number as documents store it. It depends on no locale, and every text reads back to the same
// double.
void serialize(std::wostream& out, double value);

// The texts (1,2,3) of n values, and ((1,2),(3,4)) of the n columns of an m x n matrix with leading dimension lda.
void serialize(std::wostream& out, int n, const double* x);
void geserialize(std::wostream& out, int m, int n, const double* a, int lda);

// The value of a text that has the form of a decimal number (digits, one point, an exponent): infinite when it is too
// large for a double, 0 when it is too small; false for any other text.
bool decimalValue(std::wstring_view text, double& value);

// Reads a kernel text from left to right. Separators must stand exactly where they are expected; blanks are skipped
// before numbers only. Whatever was read before a failure stays read.
class TextReader {
  public:
    explicit TextReader(const wchar_t* text) : position_(text) {}
    const wchar_t* position() const { return position_; }
    bool character(wchar_t expected);
    bool integer(int& value);
    bool number(double& value);
    bool tuple(int n, double* values);              // (1,2,3)
    bool tuples(int groups, int n, double* values); // ((1,2),(3,4))

  private:
    void skipBlanks();
    const wchar_t* position_;
};

} // namespace mk
