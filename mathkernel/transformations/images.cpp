// Images of points, lines, planes, conics and quadrics under a transformation, and under an inversion: the map that
// takes P to C + k (P - C) / |P - C|^2, where C is the centre and k the factor. A sphere of radius r is inverted in by
// k = r^2.
#include "quadrics/affine.h"
#include "quadrics/handles.h"

namespace mk {

static std::optional<Conic3> apply(const double* matrix, const Conic3& conic)
{
    // The frame consists of points of the conic, so the coefficients hold in the image of the frame, too.
    Conic3 image = conic;
    for (Vec4& point : image.frame) point = multiply<4>(matrix, point);
    if (!image.update()) return {};
    image.normal = xyz(multiply<4>(matrix, Vec4{conic.normal[0], conic.normal[1], conic.normal[2], 0}).v);
    normalize(3, image.normal.v);
    return image;
}

template <class Transfo, class Handle> static int imageOf(const Transfo* transfo, const Handle* object, Handle* image)
{
    return construct(image, [&] { return apply(in(transfo).m, in(object)); });
}

class Inversion {
  public:
    Inversion(const Point3& center, double factor) : storedCenter(center), factor(factor)
    {
        const auto c = affine(center.x);
        valid_ = c && !isZero(radius());
        this->center = c.value_or(Vec3{});
    }
    explicit operator bool() const { return valid_; }
    double radius() const { return std::sqrt(std::fabs(factor)); }

    std::optional<Point3> operator()(const Vec3& p) const
    {
        const Vec3 way = p - center;
        if (!valid_ || isZero(length(way))) return {};
        return finitePoint(center + factor / dot(way, way) * way);
    }

    Point3 storedCenter;
    Vec3 center;
    double factor;

  private:
    bool valid_;
};

static std::optional<Conic3> circleThroughImages(const Inversion& inversion, const Vec3 (&points)[3])
{
    const auto a = inversion(points[0]), b = inversion(points[1]), c = inversion(points[2]);
    if (!a || !b || !c) return {};
    return circleByThreePoints(*a, *b, *c);
}

static std::optional<Conic3> invert(const Inversion& inversion, const Line3& line)
{
    Vec3 d = line.direction();
    if (!inversion || !normalize(3, d.v)) return {};
    Vec3 start = inversion.center + d;
    if (!isPointOnLine(inversion.storedCenter, line)) {
        Vec4 a = line.basis[0], b = line.basis[1];
        if (!hnormalize(4, a.v)) {
            if (!hnormalize(4, b.v)) return {};
            a = b;
        }
        start = xyz(a.v);
    }
    return circleThroughImages(inversion, {start, start + d, start + 2 * d});
}

static std::optional<Conic3> invert(const Inversion& inversion, const Conic3& circle)
{
    if (circle.shape == SingleLine) { // the image of a circle through the centre
        const auto line = circle.getLineOfEdge(6);
        return line ? invert(inversion, *line) : std::nullopt;
    }
    const auto center = getCenterOfConic3(circle);
    Vec4 m = center ? center->x : Vec4{};
    if (affineKindOfConic3(circle) != Circle || !hnormalize(4, m.v)) return {};
    Vec3 points[3];
    for (int i = 0; i < 3; i++) {
        Vec4 p = circle.frame[i];
        if (!hnormalize(4, p.v)) return {};
        points[i] = xyz(p.v);
    }
    // The centre of the inversion has no image. When it is one of the three points, another one of the circle takes its
    // place: the one a quarter or half turn away that keeps farthest from the two others.
    for (int i = 0; i < 3; i++) {
        const Vec3 arm = points[i] - xyz(m.v);
        if (!isZero(length(points[i] - inversion.center) / length(arm), Epsilon / 2)) continue;
        const Vec3 &p = points[(i + 1) % 3], &q = points[(i + 2) % 3];
        Vec3 normal = cross(p - points[i], q - points[i]);
        normalize(3, normal.v);
        const Vec3 side = cross(normal, arm);
        double best = 0;
        for (const Vec3& way : {-arm, side, -side}) {
            const Vec3 candidate = xyz(m.v) + way;
            const double room = std::min(length(candidate - p), length(candidate - q));
            if (room <= best) continue;
            best = room;
            points[i] = candidate;
        }
        break;
    }
    return circleThroughImages(inversion, points);
}

// A plane as a degenerate quadric.
static std::optional<Quadric3> flatQuadric(const Vec3& point, const Vec3& normal)
{
    // Two directions across the normal, the first along the coordinate plane that it meets most steeply.
    const int k = largestComponent(normal);
    Vec3 u{};
    u[(k + 1) % 3] = normal[k];
    u[k] = -normal[(k + 1) % 3];
    normalize(3, u.v);
    const Vec3 v = cross(normal, u);
    return sphereByFourPoints(Point3(point, 1), Point3(point + u, 1), Point3(point + v, 1), Point3(point - u - v, 1));
}

static std::optional<Quadric3> invert(const Inversion& inversion, const Plane3& plane)
{
    Vec3 normal = plane.normal();
    const double size = length(normal);
    if (!inversion || !normalize(3, normal.v)) return {};
    const double height = -(dot(normal, inversion.center) + plane.coordinates[3] / size);
    if (isZero(height / inversion.radius(), EpsilonQuad))
        return flatQuadric(inversion.center + height * normal, normal);
    // The sphere through the centre whose opposite point is the image of the foot on the plane.
    const double radius = inversion.factor / (2 * height);
    return sphereByCenterAndRadius(Point3(inversion.center + radius * normal, 1), std::fabs(radius));
}

static std::optional<Quadric3> invert(const Inversion& inversion, const Quadric3& sphere)
{
    if (sphere.kind == DoublePlane) {
        const auto plane = Plane3::fromCoordinates(sphere.frame[3]);
        return plane ? invert(inversion, *plane) : std::nullopt;
    }
    Vec4 m = sphere.frame[3];
    if (!inversion || !hnormalize(4, m.v)) return {};
    const Vec3 way = xyz(m.v) - inversion.center;
    const double square = dot(way, way), radius = sphere.a;
    const double power = square - radius * radius;
    if (isZero(power / (radius * radius), EpsilonQuad)) {
        Vec3 normal = way;
        if (!normalize(3, normal.v)) return {};
        return flatQuadric(inversion.center + inversion.factor / (2 * square) * way, normal);
    }
    return sphereByCenterAndRadius(Point3(inversion.center + inversion.factor / power * way, 1),
                                   std::fabs(inversion.factor * radius / power));
}

template <class Handle>
static int conicByInversion(sMKPoint3* center, sMKReal* factor, Handle* object, sMKConic3* image)
{
    return construct(image, [&] { return invert(Inversion(in(center), in(factor).value), in(object)); });
}

// 1 for a sphere and 0 for a plane: callers rely on a result in both cases, so everything else is a failure.
template <class Handle>
static int quadricByInversion(sMKPoint3* center, sMKReal* factor, Handle* object, sMKQuadric3* image)
{
    const int built = construct(image, [&] { return invert(Inversion(in(center), in(factor).value), in(object)); });
    return built < 1 ? -1 : in(image).kind == Sphere;
}

} // namespace mk

using namespace mk;

int MKGetPointImage2(sMKTransfo2* transfo, sMKPoint2* point, sMKPoint2* image)
{
    return imageOf(transfo, point, image);
}
int MKGetLineImage2(sMKTransfo2* transfo, sMKLine2* line, sMKLine2* image)
{
    return imageOf(transfo, line, image);
}
int MKGetPointImage3(sMKTransfo3* transfo, sMKPoint3* point, sMKPoint3* image)
{
    return imageOf(transfo, point, image);
}
int MKGetLineImage3(sMKTransfo3* transfo, sMKLine3* line, sMKLine3* image)
{
    return imageOf(transfo, line, image);
}
int MKGetPlaneImage3(sMKTransfo3* transfo, sMKPlane3* plane, sMKPlane3* image)
{
    return imageOf(transfo, plane, image);
}
int MKGetConicImage3(sMKTransfo3* transfo, sMKConic3* conic, sMKConic3* image)
{
    return imageOf(transfo, conic, image);
}
int MKGetQuadricImage3(sMKTransfo3* transfo, sMKQuadric3* quadric, sMKQuadric3* image)
{
    return imageOf(transfo, quadric, image);
}

int MKGetVectorImage3(sMKTransfo3* transfo, sMKVector3* vector, sMKVector3* image)
{
    return guarded([&] {
        const double* m = in(transfo).m;
        const Vec3 v = in(vector).v;
        out(image)->v = v[0] * xyz(m) + v[1] * xyz(m + 4) + v[2] * xyz(m + 8);
        return 1;
    });
}

int MKGetPointImageByInversion3(sMKPoint3* center, sMKReal* factor, sMKPoint3* point, sMKPoint3* image)
{
    return construct(image, [&] {
        const Inversion inversion(in(center), in(factor).value);
        const auto p = affine(in(point).x);
        return p ? inversion(*p) : inversion.storedCenter;
    });
}
int MKGetLineImageByInversion3(sMKPoint3* center, sMKReal* factor, sMKLine3* line, sMKConic3* image)
{
    return conicByInversion(center, factor, line, image);
}
int MKGetCircleImageByInversion3(sMKPoint3* center, sMKReal* factor, sMKConic3* circle, sMKConic3* image)
{
    return conicByInversion(center, factor, circle, image);
}
int MKGetPlaneImageByInversion3(sMKPoint3* center, sMKReal* factor, sMKPlane3* plane, sMKQuadric3* image)
{
    return quadricByInversion(center, factor, plane, image);
}
int MKGetSphereImageByInversion3(sMKPoint3* center, sMKReal* factor, sMKQuadric3* sphere, sMKQuadric3* image)
{
    return quadricByInversion(center, factor, sphere, image);
}
