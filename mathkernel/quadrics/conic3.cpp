#include "quadrics/conic3.h"

namespace mk {

namespace {

// Scales a vector to unit length, however short it is; false for the null vector.
bool normalizeAny(int n, double* x)
{
    double largest = 0;
    for (int i = 0; i < n; i++) largest = std::max(largest, std::fabs(x[i]));
    if (!(largest > 0) || !std::isfinite(largest)) return false;
    for (int i = 0; i < n; i++) x[i] /= largest;
    return normalize(n, x);
}

} // namespace

void getLineOfConicEdge(const ConicMapping& conic, int edge, double* first, double* second)
{
    const double* f0 = conic.point(0);
    const double* f1 = conic.point(edge == 4 || edge == 5 ? 2 : 1);
    const bool isPair = edge < 6;
    for (int i = 0; i < conic.dimension; i++) {
        first[i] = isPair ? f0[i] + f1[i] : f0[i];
        second[i] = f1[i];
    }
}

bool mapPointOnConic(const ConicMapping& conic, int edge, double t, double* point)
{
    if (!isConicEdge(conic.shape, edge)) return false;
    if (conic.shape != ProperConic) {
        double first[4], second[4];
        getLineOfConicEdge(conic, edge, first, second);
        return mapPointOnLine(conic.dimension, edge % 2, t, first, second, point);
    }
    // Both charts are the curve u^2 a F1 - u v (c F0 - b F1 - a F2) + v^2 b F2.
    const double u = edge == 0 ? 1 : -t, v = edge == 0 ? t : 1;
    const double x0 = -u * v * conic.c, x1 = u * (u * conic.a + v * conic.b), x2 = v * (u * conic.a + v * conic.b);
    for (int i = 0; i < conic.dimension; i++)
        point[i] = x0 * conic.point(0)[i] + x1 * conic.point(1)[i] + x2 * conic.point(2)[i];
    return normalizeAny(conic.dimension, point);
}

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
