// What an object costs in the history: the time must grow in step with the figure.
#include "interface/workbench.h"
#include "rounds.h"

#include "zyvde-geometry3-names.h"
#include "zyvde-tools.h"

using namespace names;

namespace {

// Free points in a row, each joined to the one before it.
void makeChain(Workbench& bench, int count)
{
    sDEObject* last = nullptr;
    const auto make = [&](int classId, void* creation = nullptr) {
        sDEObject* object = DECreateObject(classId, bench.doc, creation);
        DEAssignID(object);
        if (de::isA(object, gobject)) bench.rep().putOnVisibleLayer(object);
        DEScheduleUpdateLinks(object);
        DEScheduleUpdateActivity(object);
        DEScheduleOperate(object);
        return object;
    };
    for (int i = 0; i < count / 2; ++i) {
        double place[] = {0.001 * i, 1, 2, 1};
        sDEObject *free = make(free_point_in_space3, place), *point = make(point3);
        de::setElement(free, out_point, point);
        if (sDEObject* before = std::exchange(last, point)) {
            sDEObject* join = make(segment_by_two_points3);
            de::setElements(join, in_points, de::Objects{before, point});
            de::setElement(join, out_subline, make(subline3));
        }
    }
    bench.send(mark_document_recovery_state);
}

void writeHistory(benchmark::State& state)
{
    Workbench bench;
    const int count = static_cast<int>(state.range(0));
    makeChain(bench, count);
    sDEObject* text = DEDereference(bench.named(L"history_data"));
    DEHistoryValues options{};
    repeat(state, "object", count, [&] {
        DEProcessMessage(text, set_history_values, &options); // or the text would be kept
        DEProcessMessage(text, update_history_data, nullptr);
    });
    if (Workbench::textOf(text).size() < 100u * count) state.SkipWithError("objects are missing in the history");
}
BENCHMARK(writeHistory)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
