// What the commands of the Edit menu cost for each object of a large figure, their steps for undo included. The figure
// is a chain of segments between free points.
#include "rounds.h"

#include "interface/workbench.h"
#include "zyvde-commands.h"

using namespace names;
using namespace de;

namespace {

class Chain : public Workbench {
  public:
    explicit Chain(int objects)
    {
        sDEObject* last = nullptr;
        for (int i = 0; i < objects / 2; ++i) {
            double place[] = {i % 100 * 0.1, i / 100 * 0.1, 1, 1};
            sDEObject *relation = add(free_point_in_space3, place), *point = add(point3, place);
            setElement(relation, out_point, point);
            if (last) {
                relation = add(segment_by_two_points3);
                setElements(relation, in_points, Objects{last, point});
                setElement(relation, out_subline, add(subline3));
            }
            last = point;
        }
        send(queue_document_tasks);
        if (!isDefined(newest(subline3))) throw std::runtime_error("the figure is undefined");
        send(mark_document_recovery_state);
    }

    void run(int entry)
    {
        DEMenuActivated chosen{DEGetMemberByID(doc, entry), nullptr};
        if (send(notify_menu_activated, &chosen) != 1) throw std::runtime_error("a command failed");
    }

  private:
    sDEObject* add(int classId, void* data = nullptr)
    {
        sDEObject* object = DECreateObject(classId, doc, data);
        DEAssignID(object);
        rep().putOnVisibleLayer(object);
        return object;
    }
};

// Everything is selected and copied before each round, and the document is as it was after it.
void command(benchmark::State& state, int entry)
{
    Chain chain(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        const int steps = chain.undoSteps();
        chain.run(entry == select_all_menu ? select_none_menu : select_all_menu);
        if (entry == edit_paste_menu) chain.run(edit_copy_menu);
        state.ResumeTiming();
        chain.run(entry);
        state.PauseTiming();
        if (entry == edit_paste_menu) chain.key(DEReturnKey); // puts it down
        if (chain.undoSteps() > steps) chain.undo();
        state.ResumeTiming();
    }
    perThing(state, "object", static_cast<double>(state.range(0)));
}

#define COMMAND(entry) BENCHMARK_CAPTURE(command, entry, entry)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond)
COMMAND(select_all_menu);
COMMAND(edit_copy_menu);
COMMAND(edit_paste_menu);
COMMAND(edit_delete_menu);
COMMAND(edit_hide_show_menu);
COMMAND(document_duplicate_page_menu);

} // namespace

BENCHMARK_MAIN();
