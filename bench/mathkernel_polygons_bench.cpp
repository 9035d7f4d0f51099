// Polygons as a drag uses them: whatever moves rebuilds its polygon, and every view cuts a copy to what it shows and
// draws that.

#include "mk.h"
#include <benchmark/benchmark.h>
#include <cmath>
#include <random>
#include <vector>

namespace {

enum Shape { Convex, Crossing };

char console; // the kernel only keeps its address

// A polygon in a tilted plane.
struct Figure {
    int started = MKInitLibraryInternal(reinterpret_cast<sDEConsole*>(&console)); // before anything is created
    std::vector<sMKPoint3*> corners;
    sMKPlane3* plane = MKCreatePlane3();
    sMKPlaneSubset3* polygon = MKCreatePlaneSubset3();
    sMKTransfo3* view = MKCreateTransfo3();
    long vertices = 0;
    MKGraphicDevice device{{}, MK_DEVICE_POINTS | MK_DEVICE_CURVES | MK_DEVICE_SURFACES, count, this};

    Figure(int n, Shape shape)
    {
        std::mt19937 random(5);
        std::uniform_real_distribution<> coordinate(-3, 3);
        for (int i = 0; i < n; i++) {
            const double angle = 2 * M_PI * i / n;
            const double u = shape == Convex ? 3 * std::cos(angle) : coordinate(random);
            const double v = shape == Convex ? 2 * std::sin(angle) : coordinate(random);
            const double x[4] = {u, v, 1 + 0.5 * u - 0.25 * v, 1};
            corners.push_back(MKCreatePoint3());
            MKSetPointDoubleCoordinates3(x, corners.back());
        }
        // The view shows what is not farther than 2.5 from the origin, so that it cuts the polygon.
        double matrix[16] = {0.4, 0, 0, 0, 0, 0.4, 0, 0, 0, 0, 0.4, 0, 0, 0, 0, 1};
        MKSetTransfoDoubleMatrix3(matrix, view);
    }
    ~Figure()
    {
        for (sMKPoint3* corner : corners) MKDestroyPoint3(corner);
        MKDestroyPlane3(plane);
        MKDestroyPlaneSubset3(polygon);
        MKDestroyTransfo3(view);
    }

    int build()
    {
        return MKGetPolygonByNPoints3(static_cast<int>(corners.size()), corners.data(), plane, polygon, nullptr);
    }
    void draw()
    {
        sMKPlaneSubset3* visible = MKCreatePlaneSubset3();
        MKCopyPlaneSubset3(polygon, visible);
        MKClipPlaneSubset3(visible, plane, view);
        MKDiscretizeGraphicPlane3(visible, plane, &device);
        MKDestroyPlaneSubset3(visible);
    }
    static void count(void* figure, const MKGraphicDeviceData* data)
    {
        static_cast<Figure*>(figure)->vertices += data->command == MK_VERTEX;
    }
};

void triangulate(benchmark::State& state, Shape shape)
{
    Figure figure(static_cast<int>(state.range(0)), shape);
    for (auto _ : state)
        if (figure.build() == 0) state.SkipWithError("the polygon is refused");
    state.SetComplexityN(state.range(0));
}
BENCHMARK_CAPTURE(triangulate, convex, Convex)
    ->Arg(10)
    ->Arg(100)
    ->Arg(1000)
    ->Complexity()
    ->Unit(benchmark::kMicrosecond);
// Random sides cross each other about n * n / 5 times, and every crossing becomes a corner of triangles.
BENCHMARK_CAPTURE(triangulate, crossing, Crossing)->Arg(10)->Arg(100)->Unit(benchmark::kMicrosecond);

// What one polygon of ten corners costs while it is dragged: aim for less than 20 microseconds.
void rebuildClipAndDraw(benchmark::State& state)
{
    Figure figure(10, Convex);
    for (auto _ : state) {
        figure.build();
        figure.draw();
    }
    if (figure.vertices == 0) state.SkipWithError("nothing is drawn");
}
BENCHMARK(rebuildClipAndDraw)->Unit(benchmark::kMicrosecond);

void clipAndDraw(benchmark::State& state)
{
    Figure figure(10, Convex);
    figure.build();
    for (auto _ : state) figure.draw();
}
BENCHMARK(clipAndDraw)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
