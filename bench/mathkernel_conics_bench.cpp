// Circles, conics and sections, which are computed anew and cut into drawing pieces whenever one of their points is
// dragged, and drawn again from their pieces when only the view or another object moves.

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
    sMKTransfo3* view = MKCreateTransfo3();
    // The total is never reset between draws, so it grows over all iterations of a benchmark that
    // owns this figure.
    long pieces = 0;

    Figure()
    {
        static char console; // the kernel only keeps its address
        MKInitLibraryInternal(reinterpret_cast<sDEConsole*>(&console));
        for (int i = 0; i < 5; i++) {
            // The angles run from 0 to 4.8 radians, less than a full turn, so the five points
            // differ. The first is (2, 0, 0), and the last number is the homogeneous weight.
            const double x[4] = {2 * std::cos(1.2 * i), std::sin(1.2 * i), std::sin(1.2 * i), 1};
            points.push_back(MKCreatePoint3());
            MKSetPointDoubleCoordinates3(x, points.back());
        }
        // SphereAndPlaneSection cuts with this plane and doesn't compute one itself, whereas the
        // circle and the five-point conic overwrite it in each round.
        MKGetPlaneByThreePoints3(points[0], points[1], points[2], plane);
        const double scale[16] = {0.1, 0, 0, 0, 0, 0.1, 0, 0, 0, 0, 0.1, 0, 0, 0, 0, 1};
        MKSetTransfoDoubleMatrix3(scale, view);
    }
    ~Figure()
    {
        for (sMKPoint3* point : points) MKDestroyPoint3(point);
        MKDestroyConic3(conic);
        MKDestroyQuadric3(sphere);
        MKDestroyPlane3(plane);
        MKDestroyTransfo3(view);
    }

    // As a view draws a conic: a subset of its own, clipped and sent.
    bool draw()
    {
        const MKGraphicDevice device{{}, MK_DEVICE_CURVES | MK_DEVICE_SURFACES, count, this};
        sMKConicSubset3* subset = MKCreateConicSubset3();
        // The order matters: clipping fills the subset that the discretization reads, and only the
        // callbacks during the latter raise the number of pieces. These two calls are checked
        // against 0, unlike the constructions below, which have to answer 1.
        const bool success = MKClipConicSubset3(subset, conic, view) == 0 &&
                             MKDiscretizeGraphicConic3(subset, conic, &device) == 0 && pieces > 0;
        MKDestroyConicSubset3(subset);
        return success;
    }
    bool drawSphere()
    {
        const MKGraphicDevice device{{}, MK_DEVICE_CURVES | MK_DEVICE_SURFACES, count, this};
        sMKQuadricSubset3* subset = MKCreateQuadricSubset3();
        const bool success = MKClipQuadricSubset3(subset, sphere, view) == 0 &&
                             MKDiscretizeGraphicQuadric3(subset, sphere, &device) == 0;
        MKDestroyQuadricSubset3(subset);
        return success;
    }
    // It is static because the device takes a plain function, and so the figure comes back through
    // the pointer stored beside it.
    static void count(void* figure, const MKGraphicDeviceData* data)
    {
        // A vertex adds its kind rather than one, so a vertex of kind 0 leaves the total as it
        // was.
        if (data->command == MK_VERTEX) static_cast<Figure*>(figure)->pieces += data->kind;
    }
};

void expect(benchmark::State& state, bool success)
{
    // This marks the run as failed but doesn't leave the caller, whose current round goes on.
    if (!success) state.SkipWithError("the construction failed");
}

void CircleByThreePoints(benchmark::State& state)
{
    Figure f;
    for (auto _ : state)
        expect(state, MKGetCircleByThreePoints3(f.points[0], f.points[1], f.points[2], f.conic) == 1 &&
                          MKGetPlaneOfConic3(f.conic, f.plane) == 1 && f.draw());
    // The total of all rounds is divided by their number, which gives the pieces of a single
    // drawing.
    state.counters["pieces"] = benchmark::Counter(double(f.pieces), benchmark::Counter::kAvgIterations);
}
BENCHMARK(CircleByThreePoints);

void SphereAndPlaneSection(benchmark::State& state)
{
    // The plane holds both the centre and the point on the sphere, so the section is a great
    // circle, with a radius of about 1.83.
    Figure f;
    for (auto _ : state)
        expect(state, MKGetSphereByCenterAndPoint3(f.points[0], f.points[1], f.sphere) == 1 &&
                          MKGetConicByQuadricAndPlane3(f.sphere, f.plane, f.conic) == 1 && f.drawSphere() && f.draw());
}
BENCHMARK(SphereAndPlaneSection);

void ConicByFivePoints(benchmark::State& state)
{
    Figure f;
    const auto& p = f.points;
    for (auto _ : state)
        expect(state, MKGetConicByFiveCoplanarPoints3(p[0], p[1], p[2], p[3], p[4], f.conic) == 1 &&
                          MKGetPlaneOfConic3(f.conic, f.plane) == 1 && f.draw());
}
BENCHMARK(ConicByFivePoints);

void UnchangedConic(benchmark::State& state)
{
    Figure f;
    // The circle is made once, before the clock runs, so that the loop times nothing but clipping
    // and drawing.
    MKGetCircleByThreePoints3(f.points[0], f.points[1], f.points[2], f.conic);
    for (auto _ : state) expect(state, f.draw());
}
BENCHMARK(UnchangedConic);

} // namespace

BENCHMARK_MAIN();
