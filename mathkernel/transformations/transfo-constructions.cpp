// Transformations from what they do to points, lines and planes.
#include "linear/handles.h"
#include "quadrics/affine.h"

namespace mk {

using Transfo3 = std::optional<ProjectiveTransformation3>;

// x -> factor * x + translation
template <class Transfo, int N> static Transfo dilation(double factor, const Vec<N>& translation)
{
    Transfo transfo;
    for (int i = 0; i < N; i++) {
        transfo.m[i * (N + 2)] = factor;
        transfo.m[i + N * (N + 1)] = translation[i];
    }
    return transfo;
}

// x -> x0 * columns[0] + x1 * columns[1] + x2 * columns[2], shifted so that `from` goes to `to`
static ProjectiveTransformation3 affinity(const Vec3 (&columns)[3], const Vec3& from, const Vec3& to)
{
    ProjectiveTransformation3 transfo;
    const Vec3 translation = to - (from[0] * columns[0] + from[1] * columns[1] + from[2] * columns[2]);
    for (int i = 0; i < 3; i++) {
        for (int j = 0; j < 3; j++) transfo.m[i + 4 * j] = columns[j][i];
        transfo.m[i + 12] = translation[i];
    }
    return transfo;
}

static Transfo3 dilationByCenter(const Point3& center, double factor)
{
    const auto c = affine(center.x);
    if (!c || isZero(factor)) return {};
    return dilation<ProjectiveTransformation3>(factor, (1 - factor) * *c);
}

static Transfo3 planeReflection(const Plane3& plane)
{
    const auto n = unit(plane.normal());
    if (!n) return {};
    Vec3 columns[3];
    for (int i = 0; i < 3; i++) {
        columns[i] = -2 * (*n)[i] * *n;
        columns[i][i] += 1;
    }
    const Vec3 translation = -2 * plane.coordinates[3] / length(plane.normal()) * *n;
    return affinity(columns, {}, translation);
}

// ---- rotations

struct Axis {
    Vec3 direction;
    Vec3 point;
};

static std::optional<Axis> axisOf(const Line3& line)
{
    const Vec3 d = line.direction();
    const int k = largestComponent(d);
    const auto direction = unit(d);
    if (!direction || isZero(d[k])) return {};
    // Where the axis crosses the coordinate plane that it meets most steeply.
    Vec3 across{};
    across[k] = 1 / d[k];
    return Axis{*direction, cross(across, line.moment())};
}

// The right-handed rotation about an axis by an angle with this cosine and sine.
static ProjectiveTransformation3 rotation(const Axis& axis, double cosine, double sine)
{
    const Vec3& d = axis.direction;
    Vec3 columns[3];
    for (int i = 0; i < 3; i++) {
        Vec3 x{};
        x[i] = 1;
        columns[i] = cosine * x + (1 - cosine) * d[i] * d + sine * cross(d, x);
    }
    return affinity(columns, axis.point, axis.point);
}

// Turns the half-plane through one point into that through another one.
static Transfo3 rotationByPoints(const Line3& line, const Point3& a, const Point3& b)
{
    const auto axis = axisOf(line);
    const auto from = affine(a.x), to = affine(b.x);
    if (!axis || !from || !to) return {};
    const auto across = [&](const Vec3& p) {
        const Vec3 way = p - axis->point;
        return unit(way - dot(axis->direction, way) * axis->direction);
    };
    const auto u = across(*from), v = across(*to);
    if (!u || !v) return {};
    return rotation(*axis, dot(*u, *v), dot(cross(axis->direction, *u), *v));
}

// ---- the similarity that carries one triangle to another

static Transfo3 similitude(const Vec3 (&a)[3], const Vec3 (&b)[3])
{
    // A right-handed frame along each triangle; the rotation carries one frame to the other.
    const auto frame = [](const Vec3(&p)[3], Vec3(&axes)[3]) {
        const auto x = unit(p[1] - p[0]);
        if (!x) return false;
        const auto y = unit(p[2] - p[0] - dot(*x, p[2] - p[0]) * *x);
        if (!y) return false;
        axes[0] = *x;
        axes[1] = *y;
        axes[2] = cross(*x, *y);
        return true;
    };
    Vec3 from[3], to[3], columns[3];
    if (!frame(a, from) || !frame(b, to)) return {};
    const double scale = length(b[1] - b[0]) / length(a[1] - a[0]);
    for (int i = 0; i < 3; i++) columns[i] = scale * (from[0][i] * to[0] + from[1][i] * to[1] + from[2][i] * to[2]);
    return affinity(columns, a[0], b[0]);
}

// ---- the plane transformation that takes p1 to the origin, p2 and p3 to infinity along the axes, and p4 to (1, 1)

static std::optional<ProjectiveTransformation2> transfoByFourPoints(const Vec3& p1, const Vec3& p2, const Vec3& p3,
                                                                    const Vec3& p4)
{
    // The inverse of the matrix of three points takes them to the corners of the frame, then its rows are scaled.
    double matrix[9], inverse[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    for (int i = 0; i < 9; i++) matrix[i] = (i < 3 ? p2 : i < 6 ? p3 : p1)[i % 3];
    int pivots[3];
    if (!getrf(3, 3, matrix, 3, pivots)) return {};
    getrs(3, 3, matrix, 3, pivots, inverse, 3);
    const auto image = unit(p4[0] * xyz(inverse) + p4[1] * xyz(inverse + 3) + p4[2] * xyz(inverse + 6));
    if (!image || isZero((*image)[0]) || isZero((*image)[1]) || isZero((*image)[2])) return {};
    ProjectiveTransformation2 transfo;
    for (int i = 0; i < 9; i++) transfo.m[i] = inverse[i] / (*image)[i % 3];
    return transfo;
}

} // namespace mk

using namespace mk;

int MKGetTranslationByVector2(sMKVector2* vector, sMKTransfo2* transfo)
{
    return construct(transfo, [&] { return std::optional(dilation<ProjectiveTransformation2>(1, in(vector).v)); });
}
int MKGetTranslationByVector3(sMKVector3* vector, sMKTransfo3* transfo)
{
    return construct(transfo, [&] { return std::optional(dilation<ProjectiveTransformation3>(1, in(vector).v)); });
}

// Without a translation, these two leave the identity.
int MKGetTranslationByTwoPoints2(sMKPoint2* a, sMKPoint2* b, sMKTransfo2* transfo)
{
    return guarded([&] {
        Vec3 from = in(a).x, to = in(b).x;
        const bool finite = hnormalize(3, from.v) && hnormalize(3, to.v);
        const Vec2 way = finite ? Vec2{to[0] - from[0], to[1] - from[1]} : Vec2{};
        *out(transfo) = dilation<ProjectiveTransformation2>(1, way);
        return finite;
    });
}
int MKGetTranslationByTwoPoints3(sMKPoint3* a, sMKPoint3* b, sMKTransfo3* transfo)
{
    return guarded([&] {
        const auto from = affine(in(a).x), to = affine(in(b).x);
        const bool finite = from && to;
        *out(transfo) = dilation<ProjectiveTransformation3>(1, finite ? *to - *from : Vec3{});
        return finite;
    });
}

int MKGetDilationByCenterAndFactor2(sMKPoint2* center, sMKReal* factor, sMKTransfo2* transfo)
{
    return construct(transfo, [&]() -> std::optional<ProjectiveTransformation2> {
        Vec3 c = in(center).x;
        const double k = in(factor).value;
        if (!hnormalize(3, c.v) || isZero(k)) return {};
        return dilation<ProjectiveTransformation2>(k, (1 - k) * Vec2{c[0], c[1]});
    });
}
int MKGetDilationByCenterAndFactor3(sMKPoint3* center, sMKReal* factor, sMKTransfo3* transfo)
{
    return construct(transfo, [&] { return dilationByCenter(in(center), in(factor).value); });
}
int MKGetPointReflectionByCenter3(sMKPoint3* center, sMKTransfo3* transfo)
{
    return construct(transfo, [&] { return dilationByCenter(in(center), -1); });
}
int MKGetPlaneReflectionByPlane3(sMKPlane3* plane, sMKTransfo3* transfo)
{
    return construct(transfo, [&] { return planeReflection(in(plane)); });
}

int MKGetLineReflectionByAxis3(sMKLine3* axis, sMKTransfo3* transfo)
{
    return construct(transfo, [&]() -> Transfo3 {
        const auto line = axisOf(in(axis));
        if (!line) return {};
        return rotation(*line, -1, 0);
    });
}
int MKGetRotationByAxisAndAngle3(sMKLine3* axis, sMKReal* angle, bool radians, bool direct, sMKTransfo3* transfo)
{
    return construct(transfo, [&]() -> Transfo3 {
        const auto line = axisOf(in(axis));
        const double turn = in(angle).value * (radians ? 1 : DEG_TO_RAD) * (direct ? 1 : -1);
        if (!line) return {};
        return rotation(*line, std::cos(turn), std::sin(turn));
    });
}
int MKGetRotationByAxisAndPoints3(sMKLine3* axis, sMKPoint3* a, sMKPoint3* b, sMKTransfo3* transfo)
{
    return construct(transfo, [&] { return rotationByPoints(in(axis), in(a), in(b)); });
}

int MKGetSimilitudeByTwoTriangles3(sMKPoint3** source, sMKPoint3** target, sMKTransfo3* transfo)
{
    return construct(transfo, [&]() -> Transfo3 {
        const HandleArray from(3, source), to(3, target);
        Vec3 a[3], b[3];
        for (int i = 0; i < 3; i++) {
            const auto p = affine(from[i].x), q = affine(to[i].x);
            if (!p || !q) return {};
            a[i] = *p;
            b[i] = *q;
        }
        return similitude(a, b);
    });
}
int MKGetTransfoByFourPoints2(sMKTransfo2* transfo, sMKPoint2* p1, sMKPoint2* p2, sMKPoint2* p3, sMKPoint2* p4)
{
    return construct(transfo, [&] { return transfoByFourPoints(in(p1).x, in(p2).x, in(p3).x, in(p4).x); });
}
