#include "quadrics/quadric3.h"
#include <algorithm>

namespace mk {

namespace {

// All that lies on a plane, counted twice.
void setToSquare(Vec4* matrix, const Vec4& plane)
{
    for (int i = 0; i < 4; i++) matrix[i] = plane[i] * plane;
}

} // namespace

std::optional<Conic3> Quadric3::getBaseConic() const
{
    if (kind != Cone) return {};
    Conic3 conic;
    for (int i = 0; i < 3; i++) conic.frame[i] = frame[i];
    conic.a = a;
    conic.b = b;
    conic.c = c;
    if (!conic.update()) return {};
    return conic;
}

bool Quadric3::updateSecondaryFields()
{
    if (kind == Sphere) {
        Vec4 center = frame[3];
        if (!(a > 0) || isZero(a) || !hnormalize(4, center.v)) return false;
        const Vec3 x = xyz(center.v);
        for (int i = 0; i < 3; i++) {
            matrix[i] = {0, 0, 0, -x[i]};
            matrix[i][i] = 1;
        }
        matrix[3] = {-x[0], -x[1], -x[2], dot(x, x) - a * a};
        return true;
    }
    if (kind == DoublePlane) {
        setToSquare(matrix, frame[3]);
        return !isZero(length(frame[3]));
    }

    const auto base = getBaseConic();
    if (!base) return false;
    const Vec4 plane = base->planeVector();
    const ConeFrame toFrame(*base, frame[3]);
    if (!toFrame.isFlat()) {
        // The equation of the conic holds for all points of the cone, whatever their share of the apex.
        Vec4 columns[4];
        for (int i = 0; i < 4; i++) {
            Vec4 unit{};
            unit[i] = 1;
            columns[i] = toFrame(unit);
        }
        for (int i = 0; i < 4; i++) {
            const Vec3 polar = base->polar(xyz(columns[i].v));
            for (int j = 0; j < 4; j++) matrix[i][j] = dot(polar, xyz(columns[j].v));
        }
    } else {
        setToSquare(matrix, plane);
    }
    if (deriveBounds) {
        // The other end is the parallel plane through the apex, for a cylinder that at infinity.
        bounds[0] = bounds[1] = plane;
        Vec4 apex = frame[3];
        if (hnormalize(4, apex.v))
            bounds[1][3] = -dot(3, plane.v, apex.v);
        else
            bounds[1] = {0, 0, 0, 1};
    }
    return true;
}

// Each face of a sphere is what can be seen from the centre through one face of a cube, in the order +x, -x, +y, -y,
// +z, -z. A cone has the faces 6 to 9 for the arc of its conic from F0 to F1 that doesn't hold F2, and 10 to 13 for the
// other. There, the homogeneous parameters (A, B) run along the conic from F1 to F0, and C runs along the generators.
bool Quadric3::getPointOnSurface(int face, double u, double v, double* point) const
{
    if (face < 0 || face > 22 || !(std::fabs(u) <= 1) || !(std::fabs(v) <= 1) || !point) return false;
    Vec4 x;
    if (kind == Sphere && face < 6) {
        const double share = (face % 2 ? -a : a) / std::sqrt(u * u + v * v + 1);
        const int i = face / 2;
        x = frame[3];
        x[i] += share * frame[3][3];
        x[(i + 1) % 3] += share * u * frame[3][3];
        x[(i + 2) % 3] += share * v * frame[3][3];
    } else if (kind == Cone && face >= 6 && face < 14) {
        const int chart = (face - 6) % 4;
        const double A = chart == 2 ? 2 : u + 1;
        const double B = chart == 3 ? 2 : v + 1;
        const double C = chart == 0 ? 1 : chart == 1 ? -1 : chart == 2 ? u : v;
        if (isZero(A) && isZero(B)) {
            x = frame[3];
        } else {
            const double first = face < 10 ? A + B : A - B, second = face < 10 ? A + B : B - A;
            x = A * first * c * frame[0] + B * second * b * frame[1] + (face < 10 ? -1 : 1) * A * B * a * frame[2] +
                C * (A + B) * frame[3];
        }
    } else if (kind == DoublePlane && face >= 20) {
        return mapPointOnPlane(4, face - 20, u, v, frame[0].v, frame[1].v, frame[2].v, point);
    } else {
        return false;
    }
    if (!normalize(4, x.v)) return false;
    for (int i = 0; i < 4; i++) point[i] = x[i];
    return true;
}

namespace {

std::optional<SurfaceParameter> getSphereParameter(const Point3& point, const Quadric3& sphere)
{
    const Vec4& center = sphere.frame[3];
    Vec3 way = center[3] * xyz(point.x.v) - point.x[3] * xyz(center.v);
    if (center[3] * point.x[3] < 0) way = -way;
    if (!normalize(3, way.v)) return {};
    for (int i = 0; i < 3; i++) {
        const double u = way[(i + 1) % 3] / way[i], v = way[(i + 2) % 3] / way[i];
        const double excess = std::max(std::fabs(u), std::fabs(v)) - 1;
        if (excess < 0 || isZero(excess))
            return SurfaceParameter(way[i] < 0 ? 2 * i + 1 : 2 * i, std::clamp(u, -1.0, 1.0), std::clamp(v, -1.0, 1.0));
    }
    return {};
}

std::optional<SurfaceParameter> getConeParameter(const Point3& point, const Quadric3& cone)
{
    const auto base = cone.getBaseConic();
    if (!base) return {};
    const ConeFrame toFrame(*base, cone.frame[3]);
    if (toFrame.isFlat()) return {};
    const Vec4 x = toFrame(point.x);
    const double a = cone.a, b = cone.b, c = cone.c;
    double A = b * x[0], B = c * x[1], C = b * c * x[3];
    int face = 6;
    const double near = length(3, x.v) / 4, ratio = 1 + a * x[0] / (c * x[2]);
    if (std::fabs(x[0]) < near && std::fabs(x[1]) < near && ratio > 0) {
        // Near the generator through F2 the other formula loses all digits.
        face = 10;
        A = ratio;
        B = 1;
        C = x[3] * a * A / (x[2] * (A + 1));
    } else if ((A < 0 && B > 0) || (A > 0 && B < 0)) {
        face = 10;
        C *= A + B;
        const double difference = A - B;
        A *= difference;
        B *= -difference;
    }

    // The chart divides by the largest of A / 2, B / 2 and C.
    double u, v;
    if (std::fabs(2 * C) >= std::max(std::fabs(A), std::fabs(B))) {
        const double size = (A + B) * C < 0 ? -C : C;
        if (size != C) face += 1;
        u = A / size - 1;
        v = B / size - 1;
    } else if (std::fabs(A) >= std::fabs(B)) {
        face += 2;
        u = 2 * C / A;
        v = 2 * B / A - 1;
    } else {
        face += 3;
        u = 2 * A / B - 1;
        v = 2 * C / B;
    }
    if (!std::isfinite(u) || !std::isfinite(v)) return {};
    return SurfaceParameter(face, std::clamp(u, -1.0, 1.0), std::clamp(v, -1.0, 1.0));
}

} // namespace

std::optional<SurfaceParameter> getQuadricParameter(const Point3& point, const Quadric3& quadric)
{
    return quadric.kind == Sphere ? getSphereParameter(point, quadric)
           : quadric.kind == Cone ? getConeParameter(point, quadric)
                                  : std::nullopt;
}

void serialize(std::wostream& out, const SurfaceParameter& parameter)
{
    out << L'(' << parameter.face << L',';
    serialize(out, parameter.u);
    out << L',';
    serialize(out, parameter.v);
    out << L')';
}

bool parse(TextReader& reader, SurfaceParameter& parameter)
{
    return reader.character(L'(') && reader.integer(parameter.face) && reader.character(L',') &&
           reader.number(parameter.u) && reader.character(L',') && reader.number(parameter.v) && reader.character(L')');
}

} // namespace mk
