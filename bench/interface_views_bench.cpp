// What a user waits for in a 3D view of 1000 x 800 pixels: a frame, and a pick under the pointer. The figure has 60
// points, 80 segments, 20 circles, 30 polygons, 5 spheres and 5 cones, or ten times as many, in their default styles.
#include "interface/views/studio.h"
#include "rounds.h"

#include <random>

namespace {

constexpr int view_width = 1000, view_height = 800;

void buildFigure(Studio& studio, int times, int samples = 0)
{
    studio.frame(view_width, view_height, 50, samples);
    std::mt19937 random(1);
    const auto within = [&](double reach) {
        std::uniform_real_distribution<double> along(-reach, reach);
        return de::Vec{along(random), along(random), along(random)};
    };
    const auto somewhere = [&] { return within(4.5) + de::Vec{0, 0, 2}; };
    const auto around = [&](const de::Vec& centre, const wchar_t* tool) {
        return studio.make(tool, {centre + within(1.5), centre + within(1.5), centre + within(1.5)});
    };
    const auto many = [&](int count, const auto& make) {
        for (int i = 0; i < count * times; ++i) make(somewhere());
    };
    many(60, [&](de::Vec at) { studio.point(at); });
    many(80, [&](de::Vec at) { studio.make(L"segment_by_two_points3", {at, at + within(3)}); });
    many(15, [&](de::Vec at) { around(at, L"circle_by_three_points3"); });
    many(30, [&](de::Vec at) { around(at, L"triangle_by_three_points3"); });
    many(5, [&](de::Vec at) { studio.make(L"sphere_by_center_and_point3", {at, at + within(1.2)}); });
    many(5, [&](de::Vec at) {
        studio.make(L"cone_by_conic_and_point3", {around(at, L"circle_by_three_points3"), at + within(3)});
    });
}

void frame(benchmark::State& state)
{
    Studio studio;
    buildFigure(studio, static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    repeat(state, "frame", 1, [&] {
        studio.paint();
        glFinish();
    });
}

void pick(benchmark::State& state)
{
    constexpr int side = 5, step = 90;
    Studio studio;
    buildFigure(studio, static_cast<int>(state.range(0)));
    repeat(state, "pick", side * side, [&] {
        for (int i = 0; i < side * side; ++i)
            studio.pick(
                {view_width / 2 + (i % side - side / 2) * step, view_height / 2 + (i / side - side / 2) * step});
    });
}

BENCHMARK(frame)->ArgNames({"times", "samples"})->ArgsProduct({{1, 10}, {0, 4}})->UseRealTime()->MinTime(1);
BENCHMARK(pick)->ArgName("times")->Arg(1)->Arg(10)->UseRealTime()->MinTime(1);

} // namespace

BENCHMARK_MAIN();
