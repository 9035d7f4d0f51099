// A formula is recognised by its values: the coefficients follow from a few chosen places, and random places then
// confirm them. So it doesn't matter how the equation is written.

#include "expressions/equation.h"

#include <algorithm>
#include <cstdlib>

namespace mk {

namespace {

constexpr int Confirmations = 5;

double randomPlace()
{
    return std::rand() / double(RAND_MAX) * 2 * TWO_PI - TWO_PI;
}

// The formula as a function of its free variables among x, y and z.
class Function3 {
  public:
    explicit Function3(Expression& equation) : equation_(equation)
    {
        const wchar_t* names[] = {L"x", L"y", L"z"};
        for (int i = 0; i < 3; i++) {
            free_[i] = equation.find(names[i]);
            if (free_[i] && free_[i]->value) free_[i] = nullptr;
        }
    }

    bool depends(int axis) const { return free_[axis]; }

    std::optional<double> operator()(const Vec3& x) const
    {
        for (int i = 0; i < 3; i++)
            if (free_[i]) free_[i]->value = UReal{x[i]};
        const auto result = equation_.evaluate();
        return result ? std::optional(result->value) : std::nullopt;
    }

  private:
    Expression& equation_;
    Variable* free_[3];
};

// Rounding errors grow with the terms of a formula, and so must the tolerance.
bool agree(double a, double b, double size, int eps)
{
    return isZero((a - b) / std::max({1.0, std::fabs(a), std::fabs(b), size}), eps);
}

// The slope along one axis, of a formula that is linear or quadratic there. The places are powers of two, so that whole
// coefficients come out exactly, and thirds so well that what is calculated from them is still known as a fraction.
// They lie outside of the random places, so that a formula with a kink between them, such as |x - 5|, fits nowhere.
std::optional<double> slope(const Function3& f, int axis)
{
    constexpr double reach = 8;
    static_assert(reach > TWO_PI);
    Vec3 place{};
    place[axis] = reach;
    const auto above = f(place);
    place[axis] = -reach;
    const auto below = f(place);
    if (!above || !below) return {};
    return (*above - *below) / (2 * reach);
}

} // namespace

std::optional<Vec4> isPlane3(Expression equation, int eps)
{
    const Function3 f(equation);
    Vec4 plane{};
    for (int axis = 0; axis < 3; axis++)
        if (f.depends(axis)) {
            const auto coefficient = slope(f, axis);
            if (!coefficient) return {};
            plane[axis] = *coefficient;
        }
    if (isZero(plane[0], eps) && isZero(plane[1], eps) && isZero(plane[2], eps)) return {};

    const auto constant = f({});
    if (!constant) return {};
    plane[3] = *constant;
    for (int i = 0; i < Confirmations; i++) {
        const Vec3 x{randomPlace(), randomPlace(), randomPlace()};
        const auto value = f(x);
        double expected = plane[3], size = std::fabs(plane[3]);
        for (int axis = 0; axis < 3; axis++) {
            expected += plane[axis] * x[axis];
            size = std::max(size, std::fabs(plane[axis] * x[axis]));
        }
        if (!value || !agree(*value, expected, size, eps)) return {};
    }
    return plane;
}

std::optional<Vec4> isSphere3(Expression equation, int eps)
{
    const Function3 f(equation);
    if (!f.depends(0) || !f.depends(1) || !f.depends(2)) return {};

    Vec3 center{};
    for (int axis = 0; axis < 3; axis++) {
        const auto coefficient = slope(f, axis);
        if (!coefficient) return {};
        center[axis] -= *coefficient / 2;
    }
    const auto atCenter = f(center);
    if (!atCenter) return {};
    double square = -*atCenter; // of the radius
    if (square < 0) {
        if (!agree(square, 0, dot(center, center), eps)) return {};
        square = 0;
    }
    for (int i = 0; i < Confirmations; i++) {
        const Vec3 x{randomPlace(), randomPlace(), randomPlace()};
        const auto value = f(x);
        const Vec3 arm = x - center;
        const double distance = dot(arm, arm);
        if (!value || !agree(*value, distance - square, std::max(distance, std::fabs(square)), eps)) return {};
    }
    return Vec4{center[0], center[1], center[2], isZero(square, eps) ? 0 : std::sqrt(square)};
}

} // namespace mk
