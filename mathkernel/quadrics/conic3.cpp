/*
 * Expresses points in a conic's own frame of three homogeneous points and decides there whether
 * they lie in its plane, on it or inside it. All of this rests on the triad that update derives
 * from the frame, so update has to follow a change of the frame before anything is asked. The
 * coordinates from toFrame are what isInPlane and holds expect, while contains calls toFrame
 * itself for a proper conic and otherwise tests lines through frame points.
 */
#include "quadrics/conic3.h"

namespace mk {

bool Conic3::update()
{
    cache.drop();
    if (shape != ProperConic) a = b = c = 0;

    const auto triad = Triad::of(frame);
    // A frame that spans no plane leaves the former triad in place, so a false result must not be
    // ignored.
    if (triad) triad_ = *triad;
    return triad.has_value();
}

Vec4 Conic3::toFrame(const Vec4& point) const
{
    const Vec3 offset = xyz(point.v) - point[3] * triad_.origin;
    Vec4 x;
    double weight = point[3];
    for (int i = 0; i < 3; i++) {
        x[i] = dot(triad_.duals[i], offset);
        weight -= x[i] * frame[i][3];
    }
    // The finite frame point takes the weight that the others leave: with frame weights 1, 1, 0
    // and first = 0, a point of weight 1 with x1 = 0.25 gets x0 = 0.75.
    x[triad_.first] = weight / frame[triad_.first][3];
    x[3] = dot(triad_.normal, offset);
    return x;
}

bool Conic3::isInPlane(const Vec4& x) const
{
    const double rounding = powerOfTwo(5 - MANTISSA_SIZE) * length(triad_.origin);
    // Far from the origin of space the subtraction in toFrame loses digits, so the tolerance grows
    // with that distance.
    return std::fabs(x[3]) <= std::max(powerOfTwo(-Epsilon), rounding) * length(x);
}

bool Conic3::holds(const Vec3& x) const
{
    if (shape == LinePair) return x[1] * x[2] >= 0;
    const Vec3 line = polar(x);
    const double size = length(line) * length(x);
    // The orientation cancels the arbitrary sign of the equation. For a = b = c = 1 the place (1,
    // 1, 1) has the polar (2, 2, 2) and the product 6, so it is held; with all signs turned both
    // factors are negative.
    return size == 0 || orientation() * sign(dot(line, x) / size) >= 0;
}

std::optional<Line3> Conic3::getLineOfEdge(int edge) const
{
    Line3 line;
    getLineOfConicEdge(mapping(), edge, line.basis[0].v, line.basis[1].v);
    if (!line.update(UpdateCoordinates | UpdateOwn | UpdateFrame)) return {};
    return line;
}

Vec4 Conic3::planeVector() const
{
    // A normal of zero gives the product 0 and keeps the triad's own side.
    const Vec3 n = dot(triad_.normal, normal) < 0 ? -triad_.normal : triad_.normal;
    Vec4 plane = {n[0], n[1], n[2], -dot(n, triad_.origin)};
    normalize(4, plane.v);
    return plane;
}

std::optional<Plane3> Conic3::getPlane() const
{
    return Plane3::fromCoordinates(planeVector());
}

bool Conic3::contains(const Point3& point) const
{
    if (shape != ProperConic) {
        const auto isOn = [&](int i) {
            const auto line = Line3::fromBasis(frame[0], frame[i]);
            return line && isPointOnLine(point, *line);
        };
        return isOn(1) || (shape == LinePair && isOn(2));
    }
    const Vec4 x = toFrame(point.x);
    const Vec3 y = xyz(x.v);
    // Seen from a small conic every point has large coordinates, and so large errors.
    return isZero(dot(polar(y), y) / std::max(1.0, dot(y, y)));
}

} // namespace mk
