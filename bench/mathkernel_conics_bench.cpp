// Circles, conics and sections, which are computed anew whenever one of their points is dragged.

#include "mk.h"
#include <benchmark/benchmark.h>
#include <cmath>
#include <vector>

namespace {

// Points of the ellipse x^2 / 4 + y^2 = 1 in the plane z = y, and a sphere around them.
struct Figure {
    std::vector<sMKPoint3*> points;
    sMKConic3* conic = MKCreateConic3();
    sMKQuadric3* sphere = MKCreateQuadric3();
    sMKPlane3* plane = MKCreatePlane3();

    Figure()
    {
        static char console; // the kernel only keeps its address
        MKInitLibraryInternal(reinterpret_cast<sDEConsole*>(&console));
        for (int i = 0; i < 5; i++) {
            const double x[4] = {2 * std::cos(1.2 * i), std::sin(1.2 * i), std::sin(1.2 * i), 1};
            points.push_back(MKCreatePoint3());
            MKSetPointDoubleCoordinates3(x, points.back());
        }
        MKGetPlaneByThreePoints3(points[0], points[1], points[2], plane);
    }
    ~Figure()
    {
        for (sMKPoint3* point : points) MKDestroyPoint3(point);
        MKDestroyConic3(conic);
        MKDestroyQuadric3(sphere);
        MKDestroyPlane3(plane);
    }
};

void expect(benchmark::State& state, bool success)
{
    if (!success) state.SkipWithError("the construction failed");
}

void CircleByThreePoints(benchmark::State& state)
{
    Figure f;
    for (auto _ : state)
        expect(state, MKGetCircleByThreePoints3(f.points[0], f.points[1], f.points[2], f.conic) == 1 &&
                          MKGetPlaneOfConic3(f.conic, f.plane) == 1);
}
BENCHMARK(CircleByThreePoints);

void SphereAndPlaneSection(benchmark::State& state)
{
    Figure f;
    for (auto _ : state)
        expect(state, MKGetSphereByCenterAndPoint3(f.points[0], f.points[1], f.sphere) == 1 &&
                          MKGetConicByQuadricAndPlane3(f.sphere, f.plane, f.conic) == 1);
}
BENCHMARK(SphereAndPlaneSection);

void ConicByFivePoints(benchmark::State& state)
{
    Figure f;
    const auto& p = f.points;
    for (auto _ : state)
        expect(state, MKGetConicByFiveCoplanarPoints3(p[0], p[1], p[2], p[3], p[4], f.conic) == 1 &&
                          MKGetPlaneOfConic3(f.conic, f.plane) == 1);
}
BENCHMARK(ConicByFivePoints);

} // namespace

BENCHMARK_MAIN();
