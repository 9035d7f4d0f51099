#pragma once
// Points, lines and planes at random places, for tests that check what must hold everywhere.

#include "kernel.h"
#include "linear/systems.h"
#include <random>

namespace mk {

inline Point3 point(const Vec3& x)
{
    Point3 p(x, 1);
    normalize(4, p.x.v);
    return p;
}
inline Point3 point(double x, double y, double z)
{
    return point(Vec3{x, y, z});
}
inline Line3 line(const Vec3& p, const Vec3& q)
{
    return *lineByTwoPoints(point(p), point(q));
}
inline Plane3 plane(double a, double b, double c, double d)
{
    return *Plane3::fromCoordinates({a, b, c, d});
}

inline Vec3 affine(const Point3& p)
{
    EXPECT_FALSE(isZero(p.x[3])) << "a point at infinity";
    return 1 / p.x[3] * xyz(p.x.v);
}

inline void expectNear(const Vec3& a, const Vec3& b, double tolerance = 1e-12)
{
    EXPECT_LT(length(a - b), tolerance) << a[0] << ' ' << a[1] << ' ' << a[2] << " and " << b[0] << ' ' << b[1] << ' '
                                        << b[2];
}

class SampleTest : public KernelTest {
  protected:
    double number(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random_); }
    Vec3 place(double reach) { return {number(-reach, reach), number(-reach, reach), number(-reach, reach)}; }
    Vec3 unit()
    {
        for (;;) {
            const Vec3 v = place(1);
            if (const double size = length(v); size > 0.1 && size < 1) return 1 / size * v;
        }
    }

    // An orthonormal frame somewhere in space; n is the normal of its plane.
    struct Sheet {
        Vec3 origin, x, y, n;
        Vec3 at(double u, double v, double height = 0) const { return origin + u * x + v * y + height * n; }
        Plane3 plane() const { return mk::plane(n[0], n[1], n[2], -dot(n, origin)); }
    };
    Sheet sheet(double reach)
    {
        const Vec3 n = unit();
        Vec3 x = cross(n, unit());
        while (length(x) < 0.1) x = cross(n, unit());
        x = 1 / length(x) * x;
        return {place(reach), x, cross(n, x), n};
    }

  private:
    std::mt19937 random_{4711};
};

} // namespace mk
