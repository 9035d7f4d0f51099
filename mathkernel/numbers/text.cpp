// The text of numbers. Documents hold these texts, so the printer may never change a character:
//   1. The 53 bits of the double, as a 64-bit integer, times a 64-bit power of ten from a table give an integer P of 18
//      or 19 digits and a decimal exponent; only the upper half of the product is formed.
//   2. P is rounded half up, one digit at a time, until it has at most 17 digits.
//   3. The digits without their trailing zeros are written positionally from 0.001 up to ten digits before the point,
//      and with an exponent otherwise.
// The stepwise rounding makes some texts differ in the last digit from the nearest one. All of them read back exactly.

#include "numbers/frame.h"

#include <array>
#include <charconv>
#include <cwchar>
#include <string>

namespace mk {

namespace {

// For the biased exponent e of a double, 2^(e - 1022) is about mantissa * 10^exponent with a mantissa between 2^64 / 10
// and 2^64.
struct PowerOfTen {
    std::uint64_t mantissa;
    int exponent;
};

// Walks from the exact entry 2^63 * 10^0 up and down the exponents, doubling or halving a fixed-point number of 64 +
// 128 bits and scaling it by ten when it leaves its range. The error stays below 2^-100, so every rounding is the right
// one.
constexpr std::array<PowerOfTen, 2048> makePowersOfTen()
{
    using Wide = unsigned __int128;
    constexpr int exact = 1085;
    constexpr Wide low = ~std::uint64_t(0);
    std::array<PowerOfTen, 2048> table{};
    const auto store = [&](int e, std::uint64_t integer, Wide fraction, int exponent) {
        table[e] = {integer + std::uint64_t(fraction >> 127), exponent};
    };

    std::uint64_t integer = std::uint64_t(1) << 63;
    Wide fraction = 0;
    int exponent = 0;
    for (int e = exact; e >= 0; e--) {
        store(e, integer, fraction, exponent);
        fraction = fraction >> 1 | Wide(integer & 1) << 127;
        integer >>= 1;
        const Wide lower = (fraction & low) * 10;
        const Wide upper = (fraction >> 64) * 10 + (lower >> 64);
        const Wide tenfold = Wide(integer) * 10 + (upper >> 64);
        if (tenfold <= low) {
            integer = std::uint64_t(tenfold);
            fraction = upper << 64 | (lower & low);
            exponent--;
        }
    }

    integer = std::uint64_t(1) << 63;
    fraction = 0;
    exponent = 0;
    for (int e = exact + 1; e < 2048; e++) {
        if (integer >> 63) {
            const Wide upper = Wide(integer % 10) << 64 | (fraction >> 64);
            const Wide lower = (upper % 10) << 64 | (fraction & low);
            integer /= 10;
            fraction = (upper / 10) << 64 | lower / 10;
            exponent++;
        }
        integer = integer << 1 | std::uint64_t(fraction >> 127);
        fraction <<= 1;
        store(e, integer, fraction, exponent);
    }
    return table;
}

constexpr std::array<PowerOfTen, 2048> powersOfTen = makePowersOfTen();
static_assert(powersOfTen[1].exponent == -326 && powersOfTen[1].mantissa == 4450147717014402766u);
static_assert(powersOfTen[1023].exponent == -18 && powersOfTen[1023].mantissa == 2000000000000000000u);
static_assert(powersOfTen[2046].exponent == 289 && powersOfTen[2046].mantissa == 17976931348623159077u);

constexpr bool isDigit(wchar_t c)
{
    return c >= L'0' && c <= L'9';
}

} // namespace

void serialize(std::wostream& out, double value)
{
    const auto bits = std::bit_cast<std::uint64_t>(value);
    const bool negative = bits >> 63;
    const int biased = int(bits >> 52 & 2047);
    const std::uint64_t fraction = bits & ((std::uint64_t(1) << 52) - 1);
    if (biased == 0) {
        out << L"0";
        return;
    }
    if (biased == 2047) {
        out << (fraction ? L"nan" : negative ? L"-inf" : L"inf");
        return;
    }

    const std::uint64_t m = (fraction | std::uint64_t(1) << 52) << 11;
    const PowerOfTen& power = powersOfTen[biased];
    const std::uint64_t mh = m >> 32, ml = m & 0xffffffff;
    const std::uint64_t Mh = power.mantissa >> 32, Ml = power.mantissa & 0xffffffff;
    std::uint64_t P = mh * Mh + (mh * Ml >> 32) + (ml * Mh >> 32);
    int exponent = power.exponent;
    while (P >= 100'000'000'000'000'000) {
        P = (P + 5) / 10;
        exponent++;
    }
    while (P % 10 == 0) {
        P /= 10;
        exponent++;
    }
    wchar_t digits[17];
    int n = 0;
    for (std::uint64_t rest = P; rest; rest /= 10) n++;
    for (int i = n - 1; i >= 0; i--, P /= 10) digits[i] = wchar_t(L'0' + P % 10);

    wchar_t text[32];
    wchar_t* end = text;
    const int point = exponent + n; // the value is 0.digits * 10^point
    if (negative) *end++ = L'-';
    if (point >= -2 && point <= 10) {
        for (int i = std::max(point - 1, 0); i >= std::min(exponent, 0); i--) {
            const int digit = point - 1 - i;
            *end++ = digit >= 0 && digit < n ? digits[digit] : L'0';
            if (i == 0 && exponent < 0) *end++ = L'.';
        }
        out.write(text, end - text);
        return;
    }
    *end++ = digits[0];
    if (n > 1) {
        *end++ = L'.';
        end = std::copy(digits + 1, digits + n, end);
    }
    out.write(text, end - text);
    out << (point > 0 ? L"e+" : L"e-") << std::abs(point - 1);
}

void serialize(std::wostream& out, int n, const double* x)
{
    for (int i = 0; i < n; i++) {
        out << (i ? L',' : L'(');
        serialize(out, x[i]);
    }
    out << L')';
}

void geserialize(std::wostream& out, int m, int n, const double* a, int lda)
{
    for (int j = 0; j < n; j++) {
        out << (j ? L',' : L'(');
        serialize(out, m, a + j * lda);
    }
    out << L')';
}

// ---- reading

void TextReader::skipBlanks()
{
    while (*position_ == L' ' || (*position_ >= L'\t' && *position_ <= L'\r')) position_++;
}

bool TextReader::character(wchar_t expected)
{
    if (*position_ != expected) return false;
    position_++;
    return true;
}

bool TextReader::integer(int& value)
{
    double number;
    skipBlanks();
    const wchar_t* end = position_ + (*position_ == L'-' || *position_ == L'+');
    while (isDigit(*end)) end++;
    if (!decimalValue({position_, end}, number) || std::fabs(number) > std::numeric_limits<int>::max()) return false;
    position_ = end;
    value = int(number);
    return true;
}

bool TextReader::number(double& value)
{
    skipBlanks();
    const wchar_t* end = position_;
    const auto digits = [&] {
        const wchar_t* start = end;
        while (isDigit(*end)) end++;
        return end > start;
    };
    if (*end == L'-' || *end == L'+') end++;
    bool mantissa = digits();
    if (*end == L'.') {
        end++;
        mantissa |= digits();
    }
    if (!mantissa) return false;
    if (*end == L'e' || *end == L'E') {
        end++;
        if (*end == L'-' || *end == L'+') end++;
        if (!digits()) return false;
    }
    double number;
    if (!decimalValue({position_, end}, number) || std::isinf(number)) return false;
    position_ = end;
    value = number;
    return true;
}

bool TextReader::tuple(int n, double* values)
{
    for (int i = 0; i < n; i++)
        if (!character(i ? L',' : L'(') || !number(values[i])) return false;
    return character(L')');
}

bool TextReader::tuples(int groups, int n, double* values)
{
    for (int i = 0; i < groups; i++)
        if (!character(i ? L',' : L'(') || !tuple(n, values + i * n)) return false;
    return character(L')');
}

bool decimalValue(std::wstring_view text, double& value)
{
    std::string narrow;
    for (const wchar_t c : text) narrow += c < 128 ? char(c) : '?';
    const char* start = narrow.data() + (narrow[0] == '+');
    const char* end = narrow.data() + narrow.size();
    const auto [stop, error] = std::from_chars(start, end, value);
    if (stop != end || error == std::errc::invalid_argument) return false;
    if (error == std::errc::result_out_of_range) {
        // Too large or too small: the place of the first significant digit decides.
        const std::size_t mark = std::min(narrow.find_first_of("eE"), narrow.size());
        const std::size_t point = std::min(narrow.find('.'), mark);
        const std::size_t digit = narrow.find_first_of("123456789");
        double exponent = 0;
        if (mark < narrow.size()) {
            const char* first = narrow.data() + mark + 1;
            std::from_chars(first + (*first == '+'), end, exponent);
        }
        const double size = double(point) - double(digit) + exponent;
        value = size < 0 ? 0 : std::numeric_limits<double>::infinity();
        if (narrow[0] == '-') value = -value;
    }
    return true;
}

// ---- the sink

MKwostream::MKwostream(sMKOutStream* sink) : sink_(sink)
{
    imbue(std::locale::classic());
}

MKwostream::~MKwostream()
{
    if (!sink_ || !sink_->putString) return;
    // An exception of the sink must not end the program here.
    try {
        const std::wstring text = str();
        sink_->putString(sink_->context, text.data(), int(text.size()));
    } catch (...) {
    }
}

} // namespace mk
