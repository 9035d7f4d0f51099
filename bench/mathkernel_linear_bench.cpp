// The entry points that a drag calls most, each beside the arithmetic that it can't do without. They have to stay
// within nanoseconds: every move of the mouse calls them for the whole figure.

#include "mk.h"
#include <benchmark/benchmark.h>
#include <cmath>

namespace {

struct Vec3 {
    double x, y, z;
};
Vec3 minus(Vec3 a, Vec3 b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
Vec3 cross(Vec3 a, Vec3 b)
{
    return {a.y * b.z - b.y * a.z, a.z * b.x - b.z * a.x, a.x * b.y - b.x * a.y};
}
double dot(Vec3 a, Vec3 b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
// The point reached from a after t times the direction d: t = 0 gives a itself, and d needn't have
// length 1.
Vec3 at(Vec3 a, double t, Vec3 d)
{
    return {a.x + t * d.x, a.y + t * d.y, a.z + t * d.z};
}

// These are the same numbers as p, q and r in PLAIN, with a weight of 1 added, so that both sides
// work on the same input.
const double corners[3][4] = {{1, 2, 3, 1}, {-4, 1, 2, 1}, {2, 5, -3, 1}};

// A figure of three points, a line and a plane.
struct Figure {
    // Results go to out, so that the three given points keep their coordinates from one round to
    // the next.
    sMKPoint3 *a = MKCreatePoint3(), *b = MKCreatePoint3(), *c = MKCreatePoint3(), *out = MKCreatePoint3();
    sMKLine3 *line = MKCreateLine3(), *other = MKCreateLine3();
    sMKPlane3 *plane = MKCreatePlane3(), *floor = MKCreatePlane3();
    sMKReal* real = MKCreateReal();

    Figure()
    {
        static char console;
        MKInitLibraryInternal(reinterpret_cast<sDEConsole*>(&console));
        // The points need their coordinates before the lines and the plane are derived from them.
        MKSetPointDoubleCoordinates3(corners[0], a);
        MKSetPointDoubleCoordinates3(corners[1], b);
        MKSetPointDoubleCoordinates3(corners[2], c);
        // The coefficients 0, 0, 1, 0 stand for the plane z = 0.
        const double horizontal[4] = {0, 0, 1, 0};
        MKSetPlaneDoubleCoordinates3(horizontal, floor);
        MKGetLineByTwoPoints3(a, b, line);
        // Both lines start at a, so they are coplanar and meet there, which the benchmark
        // pointByTwoLines relies on.
        MKGetLineByTwoPoints3(a, c, other);
        MKGetPlaneByThreePoints3(a, b, c, plane);
    }
    ~Figure()
    {
        for (sMKPoint3* point : {a, b, c, out}) MKDestroyPoint3(point);
        for (sMKLine3* l : {line, other}) MKDestroyLine3(l);
        for (sMKPlane3* p : {plane, floor}) MKDestroyPlane3(p);
        MKDestroyReal(real);
    }
};

// The call is pasted in as text, so it can name the local figure f, and it is evaluated anew in
// each round. After the loop it runs once more, untimed, to see whether it answers a negative
// number; calls must therefore bear being repeated on their own results.
#define KERNEL(name, call)                                                                                             \
    void name(benchmark::State& state)                                                                                 \
    {                                                                                                                  \
        Figure f;                                                                                                      \
        for (auto _ : state) benchmark::DoNotOptimize(call);                                                           \
        if (call < 0) state.SkipWithError("the call fails");                                                           \
    }                                                                                                                  \
    BENCHMARK(name)

// `result` is computed from p, q and r, which the compiler can't know.
#define PLAIN(name, result)                                                                                            \
    void name(benchmark::State& state)                                                                                 \
    {                                                                                                                  \
        Vec3 p{1, 2, 3}, q{-4, 1, 2}, r{2, 5, -3};                                                                     \
        for (auto _ : state) {                                                                                         \
            benchmark::DoNotOptimize(p);                                                                               \
            benchmark::DoNotOptimize(q);                                                                               \
            benchmark::DoNotOptimize(r);                                                                               \
            auto x = result;                                                                                           \
            benchmark::DoNotOptimize(x);                                                                               \
        }                                                                                                              \
    }                                                                                                                  \
    BENCHMARK(name)

// It stands outside the functions because the text given to KERNEL can use only f, the state and
// what is visible here.
double numbers[4];

KERNEL(setCoordinates, MKSetPointDoubleCoordinates3(corners[0], f.out));
KERNEL(getCoordinates, MKGetPointDoubleCoordinates3(f.a, numbers));
KERNEL(copyPoint, MKCopyPoint3(f.a, f.out));
PLAIN(plainCopy, p);

KERNEL(middleOfTwoPoints, MKGetMiddleOfTwoPoints3(f.a, f.b, f.out));
// For (1, 2, 3) and (-4, 1, 2) this gives (-1.5, 1.5, 2.5).
PLAIN(plainMiddle, at(p, 0.5, minus(q, p)));

// The result replaces the line in the figure, but it is built from the same two points, so later
// rounds meet the same input.
KERNEL(lineByTwoPoints, MKGetLineByTwoPoints3(f.a, f.b, f.line));
PLAIN(plainLine, minus(q, p));
// Overwriting the other line harms no other benchmark, since each one builds a figure of its own.
KERNEL(copyLine, MKCopyLine3(f.line, f.other));

KERNEL(planeByThreePoints, MKGetPlaneByThreePoints3(f.a, f.b, f.c, f.plane));
// The differences are (-5, -1, -1) and (1, 3, -6), and their product (9, -31, -14) is normal to
// the plane.
PLAIN(plainPlane, cross(minus(q, p), minus(r, p)));
KERNEL(copyPlane, MKCopyPlane3(f.plane, f.floor));

// The line runs from (1, 2, 3) along (-5, -1, -1), so it isn't parallel to the floor and meets it
// at (-14, -1, 0).
KERNEL(pointByLineAndPlane, MKGetPointByLineAndPlane3(f.floor, f.line, f.out));
// Here p is a point of the line, q its direction and r the normal of a plane through the origin.
// The products are 3 and -9, so t is 1/3 and the point (-1/3, 7/3, 11/3). A direction
// perpendicular to r would divide by zero.
PLAIN(plainLineAndPlane, at(p, -dot(p, r) / dot(q, r), q));
KERNEL(pointByTwoLines, MKGetPointByTwoCoplanarLines3(f.line, f.other, f.out));
// The planes aren't parallel, as the normal of the second has parts in x and y, so they do have a
// common line.
KERNEL(lineByTwoPlanes, MKGetLineByTwoPlanes3(f.floor, f.plane, f.other));
// With p and q as normals, this yields only the direction of the common line, (1, -14, 9), and no
// point on it.
PLAIN(plainTwoPlanes, cross(p, q));

KERNEL(distanceOfTwoPoints, MKGetDistanceBetweenTwoPoints3(f.a, f.b, f.real));
// The difference (-5, -1, -1) gives the root of 27, about 5.2.
PLAIN(plainDistance, std::sqrt(dot(minus(q, p), minus(q, p))));

} // namespace

BENCHMARK_MAIN();
