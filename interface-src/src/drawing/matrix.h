// Projective maps of space, stored as OpenGL stores them.
#pragma once

#include "zyvde-kernel.h"
#include "zyvde-vectors.h"

#include <algorithm>

namespace de {

using Point4 = std::array<double, 4>;

struct Matrix {
    std::array<double, 16> cells{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    static Matrix of(const double (&cells)[16]) { return {std::to_array(cells)}; }
    static Matrix translation(double x, double y, double z)
    {
        return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1}};
    }
    static Matrix scaling(double x, double y, double z) { return {{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1}}; }

    double& at(int row, int column) { return cells[4 * column + row]; }
    double at(int row, int column) const { return cells[4 * column + row]; }

    Point4 operator*(const Point4& point) const
    {
        Point4 image{};
        for (int column = 0; column < 4; ++column)
            for (int row = 0; row < 4; ++row) image[row] += at(row, column) * point[column];
        return image;
    }
    Matrix operator*(const Matrix& first) const
    {
        Matrix product;
        for (int column = 0; column < 4; ++column) {
            const Point4 image =
                *this * Point4{first.at(0, column), first.at(1, column), first.at(2, column), first.at(3, column)};
            std::ranges::copy(image, &product.at(0, column));
        }
        return product;
    }
};

// Nothing for a matrix that is singular, or not made of numbers.
inline std::optional<Matrix> inverse(Matrix matrix)
{
    Matrix result;
    for (int step = 0; step < 4; ++step) {
        int best = step;
        for (int row = step + 1; row < 4; ++row)
            if (std::fabs(matrix.at(row, step)) > std::fabs(matrix.at(best, step))) best = row;
        const double pivot = matrix.at(best, step);
        if (!std::isfinite(pivot) || isZero(pivot)) return std::nullopt;
        for (Matrix* side : {&matrix, &result})
            for (int column = 0; column < 4; ++column) {
                std::swap(side->at(step, column), side->at(best, column));
                side->at(step, column) /= pivot;
            }
        for (int row = 0; row < 4; ++row) {
            const double factor = matrix.at(row, step);
            if (row == step) continue;
            for (Matrix* side : {&matrix, &result})
                for (int column = 0; column < 4; ++column) side->at(row, column) -= factor * side->at(step, column);
        }
    }
    return result;
}

// Nothing for a point at infinity.
inline std::optional<Vec> affine(const Point4& point, int bits = 40)
{
    if (isZero(point[3], bits)) return std::nullopt;
    return Vec{point[0] / point[3], point[1] / point[3], point[2] / point[3]};
}

// The same where a point at infinity may pass for the place that its direction names.
inline Vec normalised(const Point4& point, int bits = 40)
{
    return point[3] == 1 ? vec(point.data()) : affine(point, bits).value_or(vec(point.data()));
}

// Of a point of the kernel. Nothing for one at infinity, or when there is none.
inline std::optional<Vec> finitePlace(sMKPoint3* point)
{
    Point4 place;
    return point && mk().MKGetPointDoubleCoordinates3(point, place.data()) >= 0 ? affine(place) : std::nullopt;
}

} // namespace de
