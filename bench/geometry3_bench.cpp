// What a drag costs in a real figure: a triangle with the midpoints of its sides, joined by the triangle of their
// midpoints, and so on; the same figure as in the engine's benchmark, with the constructions of the module.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <iostream>
#include <zyvde-class.h>
#include <zyvde-geometry3.h>

using namespace names;

namespace {

const int board = 9000;

struct Figure {
    sDEObject* document = DECreateObject(board, nullptr, nullptr);
    sDEObject* corner = nullptr;
    double step = 0;

    ~Figure() { DEDestroyObject(document); }
    Figure() = default;
    Figure(const Figure&) = delete;

    sDEObject* point(double x, double y, double z)
    {
        sDEObject* made = DECreateObject(point3, document, nullptr);
        place(made, x, y, z);
        return made;
    }
    static void place(sDEObject* point, double x, double y, double z)
    {
        const double coordinates[4] = {x, y, z, 1};
        sMKPoint3* handle = nullptr;
        DEProcessMessage(point, get_mk_handle, &handle);
        de::mk().MKSetPointDoubleCoordinates3(coordinates, handle);
        DESetObjectStateBits(point, DEDefined, DEDefined);
    }
    void moveCorner()
    {
        place(corner, step += 0.001, 0, 0);
        DENotifyObservers(corner, DEValueChanged);
    }
    sDEObject* construct(int relationClass, std::vector<std::pair<int, std::vector<sDEObject*>>> inputs, int output,
                         int outputClass)
    {
        sDEObject* relation = DECreateObject(relationClass, document, nullptr);
        sDEObject* result = DECreateObject(outputClass, document, nullptr);
        for (const auto& [attribute, objects] : inputs)
            DESetAttribute(relation, attribute, static_cast<int>(objects.size()), objects.data());
        DESetAttribute(relation, output, 1, &result);
        return result;
    }
    sDEObject* middle(sDEObject* a, sDEObject* b)
    {
        return construct(point_middle_of_two_points3, {{in_points, {a, b}}}, out_point, point3);
    }
};

struct MedialTriangles : Figure {
    explicit MedialTriangles(int midpoints)
    {
        sDEObject* triangle[3] = {point(0, 0, 0), point(10, 0, 0), point(0, 10, 5)};
        corner = triangle[0];
        for (int i = 0; i < midpoints; i += 3) {
            sDEObject* inner[3];
            for (int k = 0; k < 3; ++k) inner[k] = middle(triangle[k], triangle[(k + 1) % 3]);
            std::copy(inner, inner + 3, triangle);
        }
        DEProcessTasks(0);
    }
};

template <class Kind> void drag(benchmark::State& state)
{
    Kind figure(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        figure.moveCorner();
        if (DEProcessTasks(0) < state.range(0) - 1) state.SkipWithError("the figure wasn't recomputed");
    }
    state.counters["s/construction"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

BENCHMARK(drag<MedialTriangles>)->Arg(300)->Arg(3000)->Arg(30000);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    if (DEInitialize(L"", ZYV_LIBRARY_DIR) != 1 || DELoadModule(L"base", nullptr, ZYV_LIBRARY_DIR) != 1 ||
        DELoadModule(L"geometry3", nullptr, ZYV_LIBRARY_DIR) != 1) {
        std::cerr << "The engine didn't start.\n";
        return EXIT_FAILURE;
    }
    DESetStringIndex(L"board", board);
    de::registerClass(de::Class<>{.id = board, .messages = {{query_accept_member, 1}}});
    benchmark::RunSpecifiedBenchmarks();
    DETerminate();
}
