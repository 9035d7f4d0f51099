// How long users wait for a hull, and for one step of folding a net while they drag it.
#include "mk.h"
#include <benchmark/benchmark.h>
#include <random>
#include <vector>

static void start()
{
    static char console; // the kernel only keeps its address
    MKInitLibraryInternal(reinterpret_cast<sDEConsole*>(&console));
}

// Points in a ball, of which few become corners, or on a sphere, where all do.
static void convexHull(benchmark::State& state, bool onSphere)
{
    start();
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    std::uniform_real_distribution<double> uniform;
    std::vector<sMKPoint3*> points;
    for (int i = 0; i < state.range(0); i++) {
        double x[] = {normal(random), normal(random), normal(random), 1};
        const double size = std::sqrt(x[0] * x[0] + x[1] * x[1] + x[2] * x[2]);
        for (int k = 0; k < 3; k++) x[k] *= 10 * (onSphere ? 1 : std::cbrt(uniform(random))) / size;
        MKSetPointDoubleCoordinates3(x, points.emplace_back(MKCreatePoint3()));
    }
    sMKNet3* net = MKCreateNet3();
    for (auto _ : state) benchmark::DoNotOptimize(MKGetConvexHullByNPoints3(int(points.size()), points.data(), net));
    state.counters["faces"] = MKGetNetNFaces(net);
    state.SetComplexityN(state.range(0));
    MKDestroyNet3(net);
    for (sMKPoint3* point : points) MKDestroyPoint3(point);
}
BENCHMARK_CAPTURE(convexHull, inBall, false)->RangeMultiplier(10)->Range(100, 10000)->Complexity();
BENCHMARK_CAPTURE(convexHull, onSphere, true)->RangeMultiplier(10)->Range(100, 10000)->Complexity();

// One step of a drag: copy the solid, open all its hinges a little further and fold the copy.
static void foldNet(benchmark::State& state)
{
    start();
    std::vector<sMKPoint3*> base;
    for (int i = 0; i < 58; i++) {
        const double angle = i * 0.108330781, x[] = {10 * std::cos(angle), 10 * std::sin(angle), 0, 1};
        MKSetPointDoubleCoordinates3(x, base.emplace_back(MKCreatePoint3()));
    }
    sMKVector3* way = MKCreateVector3();
    const double up[] = {0, 0, 5};
    MKSetVectorDoubleCoordinates3(up, way);
    sMKNet3 *prism = MKCreateNet3(), *net = MKCreateNet3();
    sMKNetFoldingContext3* context = MKCreateNetFoldingContext3();
    MKGetPrismByPolygonAndVector3(int(base.size()), base.data(), way, prism);
    MKGetNetFoldingContextFromFace3(prism, -1, 0, context);
    double opening = 0;
    for (auto _ : state) {
        MKUpdateNetFoldingContextGlobal3(prism, opening = opening < 1 ? opening + 0.01 : 0, context);
        MKCopyNet3(prism, net);
        if (MKOperateNetFoldingContext3(context, net) <= 0) state.SkipWithError("the net does not fold");
    }
    state.counters["faces"] = MKGetNetNFaces(net);
    MKDestroyNetFoldingContext3(context);
    MKDestroyNet3(net);
    MKDestroyNet3(prism);
    MKDestroyVector3(way);
    for (sMKPoint3* point : base) MKDestroyPoint3(point);
}
BENCHMARK(foldNet);

BENCHMARK_MAIN();
