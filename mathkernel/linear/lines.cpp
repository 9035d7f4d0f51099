// Lines in the plane and in space: their basis points and the frames derived from them. Documents store the places of
// bound points in these frames, so they must stay as they are.

#include "linear/joins.h"
#include <algorithm>

namespace mk {

namespace {

// Basis points are kept on the side of positive weight.
template <int N> void makeWeightPositive(Vec<N>& point)
{
    if (sign(point[N - 1]) < 0) point = -point;
}

void setMatrix2(double* m, double m00, double m01, double m10, double m11)
{
    m[0] = m00, m[1] = m10, m[2] = m01, m[3] = m11;
}

} // namespace

std::optional<Line2> Line2::fromCoordinates(Vec3 coordinates)
{
    const auto unit = normalized(coordinates);
    if (!unit) return std::nullopt;
    Line2 line;
    line.coordinates = *unit;
    double Q[3 * 3];
    obasis(3, 1, unit->v, 3, Q, 3);
    line.basis[0] = xyz(Q + 3);
    line.basis[1] = xyz(Q + 6);
    for (Vec3& point : line.basis) makeWeightPositive(point);
    return line;
}

std::optional<Line2> Line2::fromBasis(const Vec3& a, const Vec3& b)
{
    Line2 line;
    line.basis[0] = a;
    line.basis[1] = b;
    for (Vec3& point : line.basis) makeWeightPositive(point);
    const auto coordinates = normalized(cross(line.basis[0], line.basis[1]));
    if (!coordinates) return std::nullopt;
    line.coordinates = *coordinates;
    return line;
}

bool Line2::getPointOnCurve(int edge, double t, double* point) const
{
    return mapPointOnLine(3, edge, t, basis[0].v, basis[1].v, point);
}

// Points of plane lines are only ever named by their chart, never looked up.
bool Line2::getPointParameter(const double*, CurveParameter&) const
{
    return false;
}

bool Line3::setCoordinates(const Vec3& d, const Vec3& m)
{
    const auto unit = normalized(Vec<6>{d[0], d[1], d[2], m[0], m[1], m[2]});
    if (unit) std::copy_n(unit->v, 6, coordinates);
    return unit.has_value();
}

std::optional<Line3> Line3::fromCoordinates(const Vec3& direction, const Vec3& moment)
{
    Line3 line;
    if (!line.setCoordinates(direction, moment) || !line.update(UpdateFromCoordinates)) return std::nullopt;
    return line;
}

std::optional<Line3> Line3::fromBasis(const Vec4& a, const Vec4& b)
{
    Line3 line;
    line.basis[0] = a;
    line.basis[1] = b;
    if (!line.update(UpdateFromBasis)) return std::nullopt;
    return line;
}

bool Line3::update(int flags)
{
    Vec4& A = basis[0];
    Vec4& B = basis[1];
    if (flags & UpdateBasis) {
        const Vec3 d = direction();
        if (isZero(length(d))) {
            // At infinity: the two points that are farthest from being the zero vector.
            const CoordinatePoints candidates(coordinates);
            Vec4 sizes;
            for (int i = 0; i < 4; i++) sizes[i] = length(candidates.point[i]);
            for (Vec4* point : {&A, &B}) {
                const int longest = largestComponent(sizes);
                *point = candidates.point[longest];
                sizes[longest] = 0;
            }
        } else {
            // The foot of the perpendicular from the origin, and the direction.
            const Vec3 foot = cross(moment(), d);
            A = {foot[0], foot[1], foot[2], -dot(d, d)};
            hnormalize(4, A.v);
            B = {d[0], d[1], d[2], 0};
        }
    }
    if (flags & UpdateSigns) {
        makeWeightPositive(A);
        makeWeightPositive(B);
    }
    const Vec3 a = xyz(A.v), b = xyz(B.v);
    if (flags & UpdateCoordinates) {
        if (!setCoordinates(B[3] * a - A[3] * b, cross(b, a))) return false;
    }
    if (flags & UpdateOwn) {
        // One row vanishes on B, the other on A, and both are equally large on the point that is left. A point beside
        // the line counts as its foot; at infinity there are no feet.
        const Vec3 d = direction();
        Vec4 row0 = meet(*this, B), row1 = -meet(*this, A);
        if (!isZero(length(d))) {
            const double size = B[3] * dot(d, a) - A[3] * dot(d, b);
            row0 = 1 / size * Vec4{B[3] * d[0], B[3] * d[1], B[3] * d[2], -dot(d, b)};
            row1 = -1 / size * Vec4{A[3] * d[0], A[3] * d[1], A[3] * d[2], -dot(d, a)};
        }
        for (int i = 0; i < 4; i++) {
            xToY[2 * i] = row0[i];
            xToY[2 * i + 1] = row1[i];
        }
    }
    if (flags & UpdateFrame) {
        const bool finiteA = !isZero(A[3]), finiteB = !isZero(B[3]);
        if (finiteA && finiteB) { // 0 at A and 1 at B
            setMatrix2(yToT, 0, B[3], A[3], B[3]);
            setMatrix2(tToY, -B[3], B[3], A[3], 0);
        } else if (finiteA) { // distance from A
            setMatrix2(yToT, 0, length(b), A[3], 0);
            setMatrix2(tToY, 0, length(b), A[3], 0);
        } else if (finiteB) { // distance from B
            setMatrix2(yToT, length(a), 0, 0, B[3]);
            setMatrix2(tToY, B[3], 0, 0, length(a));
        } else {
            setMatrix2(yToT, 1, 0, 0, 1);
            setMatrix2(tToY, 1, 0, 0, 1);
        }
    }
    return true;
}

std::optional<Vec2> Line3::convertXToY(const Vec4& X) const
{
    return normalized(multiply<2>(xToY, X));
}

std::optional<Vec4> Line3::convertYToX(const Vec2& Y) const
{
    return normalized(Y[0] * basis[0] + Y[1] * basis[1]);
}

std::optional<Vec2> Line3::convertYToT(const Vec2& Y) const
{
    return normalized(multiply<2>(yToT, Y));
}

std::optional<Vec2> Line3::convertTToY(const Vec2& T) const
{
    return normalized(multiply<2>(tToY, T));
}

bool Line3::getPointOnCurve(int edge, double t, double* point) const
{
    return mapPointOnLine(4, edge, t, basis[0].v, basis[1].v, point);
}

bool Line3::getPointParameter(const double* point, CurveParameter& parameter) const
{
    const auto Y = convertXToY({point[0], point[1], point[2], point[3]});
    return Y && convertYToPOnLine(*Y, parameter);
}

} // namespace mk
