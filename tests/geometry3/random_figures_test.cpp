// Figures of many constructions, as somebody builds them who picks whatever the tools take.

#include "wandering_figure.h"

using namespace names;

namespace {

class RandomFigures : public WanderingFigure {
  protected:
    void SetUp() override
    {
        WanderingFigure::SetUp();
        openView();
        DEPickVector ray = below(0, 0);
        pointer = &ray;
        for (int id = 5000; id < 5300; ++id)
            if (DEGetClassMessageProc(id) && pick(id, {}).result == 1) tools_.push_back(id);
        pointer = nullptr;
    }

    void start()
    {
        for (int i = 0; i < 7; ++i) {
            sDEObject *relation = create(free_point_in_space3), *point = create(point3);
            set(relation, out_point, {point});
            place(relation);
        }
        DEProcessTasks(0);
        make(plane3, L"(0,0,1,0)");
        make(real, L"0.5");
        parse(make(real, L"2"), length_dimension, L"1");
        make(real, L"60");
    }

    // Adds a construction, with the tool that was used least, so that every one finds what it needs at last.
    void construct()
    {
        std::ranges::shuffle(tools_, random);
        std::ranges::stable_sort(tools_, {}, [&](int tool) { return used_[tool]; });
        const auto tool = std::ranges::find_if(tools_, [&](int tool) { return use(tool); });
        if (tool != tools_.end()) ++used_[*tool];
    }

    std::map<int, int> used_;

  private:
    // Offers everything that can be seen, in any order, until the tool has enough.
    bool use(int tool)
    {
        DEPickVector ray = below(coordinate(), coordinate());
        pointer = &ray;
        const unsigned keys = dice(4) ? 0u : unsigned{DE_MODIFIER_ALT};
        std::vector<sDEObject*> entries;
        bool isTaken = true;
        while (isTaken) {
            isTaken = false;
            for (sDEObject* candidate : visibleObjects()) {
                entries.push_back(candidate);
                eventKind = dice(3) ? DEClickEvent : DECommitEvent;
                const Answer answer = pick(tool, entries, keys);
                for (sDEObject* hint : answer.hints) DEDestroyObject(hint);
                if (answer.result == 2) {
                    pointer = nullptr;
                    compute(answer.created);
                    for (sDEObject* made : answer.created) DEScheduleUpdateActivity(made);
                    DEProcessTasks(0);
                    return true;
                }
                isTaken = answer.result == 1 && entries.size() < 8;
                if (isTaken) break;
                entries.pop_back();
            }
        }
        pointer = nullptr;
        return false;
    }
    std::vector<sDEObject*> visibleObjects()
    {
        std::vector<sDEObject*> found = members();
        std::erase_if(found, [](sDEObject* object) {
            std::vector<int> attributes;
            DEIntegerStreamToVector stream(attributes);
            DEGetAttributeNames(object, &stream.stream);
            const bool isRelation = std::ranges::any_of(attributes, [](int attribute) {
                return std::wstring_view(DEGetString(attribute)).starts_with(L"out_");
            });
            return isRelation || DEGetObjectStateBits(object, DENoDisplay);
        });
        std::ranges::shuffle(found, random);
        return found;
    }

    std::vector<int> tools_;
};

// The figures are always the same, unless the tests run with --gtest_random_seed=N.
TEST_F(RandomFigures, StayWhatTheyAre)
{
    const unsigned first = 20 * GTEST_FLAG_GET(random_seed);
    for (unsigned seed = first; seed < first + 20 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        random.seed(seed);
        start();
        for (int i = 0; i < 40; ++i) construct();
        expectToStay(50);

        // Whatever is deleted, the rest goes on.
        for (std::vector<sDEObject*> all = members(); !all.empty(); all = members()) {
            DEDestroyObject(all[dice(static_cast<int>(all.size()))]);
            DEProcessTasks(0);
        }
    }
    EXPECT_GT(std::ranges::count_if(used_, [](const auto& used) { return used.second > 0; }), 85);
}

} // namespace
