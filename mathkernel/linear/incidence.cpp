// When are two objects the same, and when does one lie on the other? Coordinates have unit length, so each test
// measures an angle or a distance that does not depend on how the object was made.

#include "linear/joins.h"

namespace mk {

namespace {

// The mean size of the 2x2 minors of two vectors: 0 when they are proportional.
bool areProportional(int n, const double* a, const double* b, int eps)
{
    double sum = 0;
    for (int i = 0; i < n; i++)
        for (int j = i + 1; j < n; j++) sum += std::fabs(a[i] * b[j] - a[j] * b[i]);
    return isZero(sum / (n * (n - 1) / 2), eps);
}

} // namespace

bool arePointsEqual(const Point1& a, const Point1& b, int eps)
{
    return areProportional(2, a.x.v, b.x.v, eps);
}

bool arePointsEqual(const Point2& a, const Point2& b, int eps)
{
    return areProportional(3, a.x.v, b.x.v, eps);
}

bool arePointsEqual(const Point3& a, const Point3& b, int eps)
{
    return areProportional(4, a.x.v, b.x.v, eps);
}

bool areLinesEqual(const Line2& a, const Line2& b, int eps)
{
    return areProportional(3, a.coordinates.v, b.coordinates.v, eps);
}

bool areLinesEqual(const Line3& a, const Line3& b, int eps)
{
    return areProportional(6, a.coordinates, b.coordinates, eps);
}

bool arePlanesEqual(const Plane3& a, const Plane3& b, int eps)
{
    return areProportional(4, a.coordinates.v, b.coordinates.v, eps);
}

bool isPointOnLine(const Point2& point, const Line2& line)
{
    return isZero(dot(point.x, line.coordinates));
}

bool isPointOnLine(const Point3& point, const Line3& line)
{
    // The plane through both has no normal. It is computed from a point of the line, and so exact far out, too.
    const auto start = line.finitePoint();
    if (!start) return isZero(length(join(line, point.x)));
    const Vec3 n = cross(line.direction(), xyz(point.x.v) - point.x[3] * xyz(start->v));
    return isZero(length(Vec4{n[0], n[1], n[2], -dot(n, xyz(start->v))}));
}

bool isPointOnPlane(const Point3& point, const Plane3& plane)
{
    return isZero(dot(point.x, plane.coordinates));
}

bool isLineOnPlane(const Line3& line, const Plane3& plane)
{
    return isZero(length(meet(line, plane.coordinates)));
}

bool areLinesCoplanar(const Line3& a, const Line3& b)
{
    return isZero(dot(a.direction(), b.moment()) + dot(b.direction(), a.moment()));
}

} // namespace mk
