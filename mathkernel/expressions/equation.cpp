// A formula is recognised by its values: the coefficients follow from a few chosen or random places, and random places
// then confirm them. So it doesn't matter how the equation is written.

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

// The slope along one axis; nothing when the formula isn't linear there.
std::optional<double> slope(const Function3& f, int axis, int eps)
{
    struct Sample {
        double x, value;
    } samples[5];
    for (Sample& sample : samples) {
        std::optional<double> value;
        for (int tries = 0; !value; tries++) {
            if (tries == 11) return {};
            Vec3 place{};
            place[axis] = sample.x = randomPlace();
            value = f(place);
        }
        sample.value = *value;
    }
    // The outermost samples give the most exact slope.
    const auto [first, last] =
        std::minmax_element(samples, std::end(samples), [](const Sample& a, const Sample& b) { return a.x < b.x; });
    const double result = (last->value - first->value) / (last->x - first->x);
    for (const Sample& sample : samples)
        if (!agree(sample.value - first->value, result * (sample.x - first->x),
                   std::max(std::fabs(sample.value), std::fabs(first->value)), eps))
            return {};
    return result;
}

// The coefficients are differences of values; what lies behind the tolerance is their noise.
Vec4 withoutNoise(Vec4 coefficients)
{
    for (double& x : coefficients.v) {
        int exponent;
        const double mantissa = std::frexp(x, &exponent);
        x = std::ldexp(std::floor(std::ldexp(mantissa, Epsilon) + 0.5), exponent - Epsilon);
    }
    return coefficients;
}

} // namespace

std::optional<Vec4> isPlane3(Expression equation, int eps)
{
    const Function3 f(equation);
    Vec4 plane{};
    for (int axis = 0; axis < 3; axis++)
        if (f.depends(axis)) {
            const auto coefficient = slope(f, axis, eps);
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
    return withoutNoise(plane);
}

std::optional<Vec4> isSphere3(Expression equation, int eps)
{
    const Function3 f(equation);
    if (!f.depends(0) || !f.depends(1) || !f.depends(2)) return {};

    const auto atOrigin = f({});
    if (!atOrigin) return {};
    Vec3 center{};
    for (int axis = 0; axis < 3; axis++) {
        Vec3 unit{};
        unit[axis] = 1;
        const auto value = f(unit);
        if (!value) return {};
        center[axis] = (1 + *atOrigin - *value) / 2;
    }
    const double size = dot(center, center);
    double square = size - *atOrigin; // of the radius
    if (square < 0) {
        if (!agree(size, *atOrigin, 0, eps)) return {};
        square = 0;
    }
    for (int i = 0; i < Confirmations; i++) {
        const Vec3 x{randomPlace(), randomPlace(), randomPlace()};
        const auto value = f(x);
        const Vec3 arm = x - center;
        const double distance = dot(arm, arm);
        if (!value || !agree(*value, distance - square, std::max(distance, std::fabs(square)), eps)) return {};
    }
    return withoutNoise({center[0], center[1], center[2], isZero(square, eps) ? 0 : std::sqrt(square)});
}

} // namespace mk
