#include "quadrics/conic3.h"

namespace mk {

bool Conic3::update()
{
    cache.drop();
    if (shape != ProperConic) a = b = c = 0;

    // The frame point that is farthest from being at infinity.
    double lengths[3], best = 0;
    for (int i = 0; i < 3; i++) {
        lengths[i] = length(frame[i]);
        if (!(lengths[i] > 0) || !std::isfinite(lengths[i])) return false;
        const double finiteness = std::fabs(frame[i][3]) / lengths[i];
        if (finiteness > best) {
            best = finiteness;
            origin_ = i;
        }
    }
    if (isZero(best)) return false;
    originPoint_ = 1 / frame[origin_][3] * xyz(frame[origin_].v);

    // The two others as seen from it. They span the plane when the first is another point, and the second lies off
    // the line through both.
    const int i = (origin_ + 1) % 3, j = (origin_ + 2) % 3;
    const Vec3 ei = xyz(frame[i].v) - frame[i][3] * originPoint_;
    const Vec3 ej = xyz(frame[j].v) - frame[j][3] * originPoint_;
    const Vec3 n = cross(ei, ej);
    const double area = length(n), side = length(ei);
    if (isZero(side / lengths[i]) || isZero(area / side / lengths[j])) return false;
    planeNormal_ = 1 / area * n;
    duals_[i] = 1 / area * cross(ej, planeNormal_);
    duals_[j] = 1 / area * cross(planeNormal_, ei);
    duals_[origin_] = {};
    return true;
}

Vec4 Conic3::toFrame(const Vec4& point) const
{
    const Vec3 offset = xyz(point.v) - point[3] * originPoint_;
    Vec4 x;
    double weight = point[3];
    for (int i = 0; i < 3; i++) {
        x[i] = dot(duals_[i], offset);
        weight -= x[i] * frame[i][3];
    }
    x[origin_] = weight / frame[origin_][3];
    x[3] = dot(planeNormal_, offset);
    return x;
}

bool Conic3::isInPlane(const Vec4& x) const
{
    const double rounding = powerOfTwo(5 - MANTISSA_SIZE) * length(originPoint_);
    return std::fabs(x[3]) <= std::max(powerOfTwo(-Epsilon), rounding) * length(x);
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
    const Vec3 n = dot(planeNormal_, normal) < 0 ? -planeNormal_ : planeNormal_;
    Vec4 plane = {n[0], n[1], n[2], -dot(n, originPoint_)};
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
