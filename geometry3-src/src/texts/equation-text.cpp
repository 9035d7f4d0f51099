// Coordinates and equations as people write them. Equal planes get equal texts, whatever multiple of the coefficients
// the kernel holds:
//
// 1. The largest coefficient becomes 1 and the first one that is not zero positive.
// 2. When exact numbers are wanted, the equation is divided by the coefficient that makes most of the others exact with
//    the simplest roots, and multiplied by the common denominator.
// 3. Otherwise, and when fewer than two coefficients come out exact, the largest one becomes 10.

#include "objects/value-object.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <numeric>

namespace de {

namespace {

constexpr wchar_t infinity_sign = L'\u221e';
constexpr wchar_t letters[] = L"xyz";

// How the numbers of one text are written.
struct Format {
    int precision;
    bool exact;
    wchar_t separator;
};

struct Number {
    double value = 0;
    MKRealApproximation form{};
    bool isExact = false;
};

Number approximate(double value, bool exact)
{
    value += 0.0; // makes a negative zero positive
    Number number{value};
    number.isExact = exact && mk().MKGetRealApproximation(value, &number.form) > 0;
    return number;
}

int append(std::wstring& text, const Number& number, const Format& format, bool withSign, bool showZero,
           wchar_t letter = 0, int power = 0)
{
    return number.isExact ? appendRationalMonomial(text, number.form, letter, power, withSign, showZero)
                          : appendRealMonomial(text, number.value, format.precision, letter, power, withSign, showZero,
                                               format.separator);
}

// ---------------------------------------------------------------------------------------------- planes

using Coefficients = std::array<double, 4>; // of ax + by + cz = e

size_t largest(const Coefficients& q)
{
    size_t k = 0;
    for (size_t i = 1; i < q.size(); ++i)
        if (std::fabs(q[i]) > std::fabs(q[k])) k = i;
    return k;
}

Coefficients normalize(const double* plane)
{
    Coefficients q{plane[0], plane[1], plane[2], plane[3]};
    const size_t k = largest(q);
    const double scale = q[k];
    for (double& c : q) c /= scale;
    q[3] = -q[3];
    for (double& c : q)
        if (std::fabs(c) < 1e-11) c = 0;
    const auto first = std::find_if(q.begin(), q.end(), [](double c) { return c != 0; });
    if (first != q.end() && *first < 0)
        for (double& c : q) c = -c;
    return q;
}

// How well the equation reads when it is divided by the coefficient i.
int score(const Coefficients& q, size_t i)
{
    int sum = i == 3 ? 80 : 100;
    bool even = false, byThree = false, byFive = false;
    for (size_t j = 0; j < q.size(); ++j) {
        const Number other = j == i ? Number{} : approximate(q[j] / q[i], true);
        if (!other.isExact) continue;
        sum += 100;
        if (!other.form.b) continue;
        even = even || other.form.c % 2 == 0;
        byThree = byThree || other.form.c % 3 == 0;
        byFive = byFive || other.form.c % 5 == 0;
    }
    return sum - 10 * even - 11 * byThree - 12 * byFive;
}

bool scale(MKRealApproximation& form, long long factor)
{
    const long long a = form.a * (factor / form.d), b = form.b * (factor / form.d);
    if (std::max(std::llabs(a), std::llabs(b)) > INT_MAX) return false;
    form = {static_cast<int>(a), static_cast<int>(b), form.c, 1};
    return true;
}

// The kernel knows no fractions beyond 99ths, and no large whole numbers whose last digits are lost. Where that leaves
// decimals, a small multiple of the equation may still be whole.
void makeWhole(std::array<Number, 4>& numbers)
{
    for (int factor = 1; factor < 100; ++factor) {
        std::array<Number, 4> multiple = numbers;
        for (Number& number : multiple) {
            number.value *= factor;
            const double whole = std::round(number.value);
            if (number.isExact)
                number.isExact = scale(number.form, factor);
            else if (std::fabs(whole) < 1e5 && std::fabs(number.value - whole) < 1e-9)
                number = {whole, {static_cast<int>(whole), 0, 0, 1}, true};
        }
        if (!std::all_of(multiple.begin(), multiple.end(), [](const Number& number) { return number.isExact; }))
            continue;
        const bool areHundredths = factor > 10 && 100 % factor == 0; // decimals say them as exactly, and shorter
        if (!areHundredths) numbers = multiple;
        return;
    }
}

// The equation with whole numbers and roots where it has them.
std::array<Number, 4> makeExact(const Coefficients& q)
{
    size_t best = 3;
    int most = 101;
    for (size_t i = 0; i < q.size(); ++i) {
        if (std::fabs(q[i]) < 1e-5) continue;
        if (const int points = score(q, i); points > most) {
            most = points;
            best = i;
        }
    }
    const double divisor = q[best] == 0 ? 1 : std::fabs(q[best]);
    std::array<Number, 4> numbers;
    long long denominator = 1;
    for (size_t i = 0; i < q.size(); ++i) {
        numbers[i] = approximate(q[i] / divisor, true);
        if (numbers[i].isExact) denominator = std::lcm(denominator, static_cast<long long>(numbers[i].form.d));
    }
    for (Number& number : numbers) {
        number.value *= static_cast<double>(denominator);
        number.isExact = number.isExact && scale(number.form, denominator);
    }
    makeWhole(numbers);
    return numbers;
}

std::array<Number, 4> makeDecimal(const Coefficients& q)
{
    const size_t k = largest(q);
    std::array<Number, 4> numbers;
    for (size_t i = 0; i < q.size(); ++i) numbers[i] = approximate(q[i] * (10 / q[k]), false);
    numbers[k] = {10, {10, 0, 0, 1}, true};
    return numbers;
}

void appendPlane(std::wstring& text, const double* plane, const Format& format)
{
    if (isZero(std::hypot(plane[0], plane[1], plane[2]))) {
        text += infinity_sign;
        return;
    }
    const Coefficients q = normalize(plane);
    std::array<Number, 4> numbers;
    if (format.exact) numbers = makeExact(q);
    if (std::count_if(numbers.begin(), numbers.end(), [](const Number& number) { return number.isExact; }) < 2)
        numbers = makeDecimal(q);

    bool written = false;
    for (int i = 0; i < 3; ++i) written |= append(text, numbers[i], format, written, false, letters[i], 1) > 0;
    text += L" = ";
    append(text, numbers[3], format, false, true);
}

} // namespace

void appendPointCoordinates(std::wstring& text, const double* point, int precision, bool exact,
                            wchar_t decimalSeparator, wchar_t coordinateSeparator, bool editable)
{
    const double w = point[3];
    if (isZero(w)) {
        text += infinity_sign;
        return;
    }
    const wchar_t* between = coordinateSeparator == L',' ? L", " : coordinateSeparator == L';' ? L" ; " : L"";
    for (int i = 0; i < 3; ++i) {
        if (i) text += between;
        text += std::wstring(L"<zvanchor index=0 facet=") + letters[i] + (editable ? L" edit=1>" : L">");
        append(text, approximate(point[i] / w, exact), {precision, exact, decimalSeparator}, false, true, letters[i]);
        text += L"</zvanchor>";
    }
}

void appendPlaneEquation(std::wstring& text, const double* plane, int precision, bool exact, wchar_t decimalSeparator)
{
    appendPlane(text, plane, {precision, exact, decimalSeparator});
}

// A line is written as two planes through it: one that is parallel to the z axis, and the one perpendicular to it. A
// line that rises more than it runs gets one parallel to the y axis and one parallel to the x axis.
void appendLineEquation(std::wstring& text, const double* line, int precision, bool exact, wchar_t decimalSeparator)
{
    const auto [x, y, z] = std::array{line[0], line[1], line[2]}; // the direction
    const double* moment = line + 3;
    const Coefficients direction{x, y, z, 0};
    const double square = x * x + y * y + z * z;
    if (isZero(direction[largest(direction)]) || isZero(square)) {
        text += infinity_sign;
        return;
    }
    Coefficients first, second;
    if (largest(direction) == 2) {
        const double p[2] = {moment[1] / -z, -moment[0] / -z}; // where the line meets z = 0
        first = {z, 0, -x, -z * p[0]};
        second = {0, z, -y, -z * p[1]};
    } else {
        const double p[3] = {(moment[1] * z - moment[2] * y) / -square, (moment[2] * x - moment[0] * z) / -square,
                             (moment[0] * y - moment[1] * x) / -square}; // the point nearest to the origin
        const double run = x * x + y * y;
        first = {-y, x, 0, y * p[0] - x * p[1]};
        second = {x * z, y * z, -run, -(x * z * p[0] + y * z * p[1] - run * p[2])};
    }
    const Format format{precision, exact, decimalSeparator};
    appendPlane(text, first.data(), format);
    text += L"<br>";
    appendPlane(text, second.data(), format);
}

void appendSphereEquation(std::wstring& text, const double* center, double radius, int precision, bool exact,
                          wchar_t decimalSeparator)
{
    const Format format{precision, exact, decimalSeparator};
    for (int i = 0; i < 3; ++i) {
        if (i) text += L'+';
        if (std::fabs(center[i]) < 1e-8)
            text += letters[i];
        else {
            text += L'(';
            text += letters[i];
            append(text, approximate(-center[i], exact), format, true, true);
            text += L')';
        }
        text += L"^2";
    }
    text += L" = ";
    const Number size = approximate(std::fabs(radius), exact);
    const auto [a, b, c, d] = size.form;
    if (!size.isExact) {
        append(text, size, format, false, true);
        text += L"^2";
    } else if (d == 1 && a == 0 && b == 1)
        text += std::to_wstring(c);
    else if (d == 1 && b == 0)
        text += std::to_wstring(a) + L"^2";
    else {
        text += L'(';
        append(text, size, format, false, true);
        text += L")^2";
    }
}

} // namespace de
