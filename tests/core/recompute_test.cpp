// A change reaches everything that depends on it: once, in the order of dependency, and nothing is forgotten.
#include "figure_fixture.h"

#include <random>

using namespace figure;

namespace {

struct RecomputeTest : FigureTest {
    // Compares by position, so runs needs a number for each rule. The counters go back to 0
    // afterwards, and a second call sees only what happened in between.
    static void expectRuns(const Objects& rules, const std::vector<int>& runs)
    {
        for (size_t i = 0; i < rules.size(); ++i) {
            EXPECT_EQ(ruleOf(rules[i]).runs, runs[i]) << "rule " << i;
            ruleOf(rules[i]).runs = 0;
        }
    }
};

// Builds random networks, changes them and compares each value with a plain recomputation. A rule
// takes its inputs only from rules made before it, so there are no loops, and the order of
// creation is also an order of dependency.
TEST_F(RecomputeTest, AnyFigureIsUpToDateAfterAnyChange)
{
    // The fixed seed makes a failure repeatable. One more or one fewer draw changes everything
    // that comes after it.
    std::mt19937 random(5);
    const auto below = [&](size_t limit) { return static_cast<size_t>(random() % limit); };
    for (int round = 0; round < 30; ++round) {
        const size_t free = 3, size = 60;
        Objects rules;
        std::vector<std::vector<size_t>> inputs(size);
        for (size_t i = 0; i < size; ++i) {
            Objects used;
            // The test of i comes first, so the free rules draw nothing and below(0), a division
            // by zero, isn't reached. The bound is drawn anew for each k: k = 0 always passes and
            // k = 3 never does, which gives one to three inputs. The same input may come twice.
            for (size_t k = 0; i >= free && k < 1 + below(3); ++k) {
                inputs[i].push_back(below(i));
                used.push_back(outputOf(rules[inputs[i].back()]));
            }
            rules.push_back(makeRule(used, static_cast<double>(below(5))));
        }
        DEProcessTasks(0);
        for (int step = 0; step < 20; ++step) {
            for (sDEObject* rule : rules) ruleOf(rule).runs = 0;
            // The bound is drawn on each pass here too, which makes one to three changes. They may
            // hit the same rule twice.
            for (size_t i = 0; i <= below(free); ++i) change(rules[below(free)], static_cast<double>(below(9)));
            DEProcessTasks(0);
            std::vector<double> expected;
            for (size_t i = 0; i < size; ++i) {
                double sum = 0;
                for (const size_t input : inputs[i]) sum += expected[input];
                expected.push_back(compute(ruleOf(rules[i]).constant, sum));
                ASSERT_EQ(valueOf(outputOf(rules[i])), expected[i]) << "rule " << i << " in round " << round;
                // Rules that no change reached stay at 0, so the check is for at most one run.
                ASSERT_LE(ruleOf(rules[i]).runs, 1) << "rule " << i << " in round " << round;
                ASSERT_EQ(DECheckPrimitiveSynchronized(outputOf(rules[i]), false), 1);
            }
        }
    }
}

// With 5 in place of 4, equal runs and gives 2 again, so afterEqual has no reason to run. The user
// hears from source directly and must not wait for afterEqual: 10 + (5 + 1) / 2 = 13.
TEST_F(RecomputeTest, AResultThatStaysEqualHoldsUpNobody)
{
    sDEObject* source = makeRule({}, 4);
    sDEObject* equal = makeRule({outputOf(source)});     // 4 and 5 give 2
    sDEObject* afterEqual = makeRule({outputOf(equal)}); // never told of anything
    sDEObject* user = makeRule({outputOf(source), outputOf(afterEqual)}, 10);
    DEProcessTasks(0);
    const Objects rules{source, equal, afterEqual, user};
    for (sDEObject* rule : rules) ruleOf(rule).runs = 0;
    change(source, 5);
    DEProcessTasks(0);
    expectRuns(rules, {1, 1, 0, 1});
    EXPECT_EQ(valueOf(outputOf(user)), 13);
    EXPECT_EQ(DECheckPrimitiveSynchronized(outputOf(source), true), 1);
}

// The result has two relations here: the superseded one, which is told not to operate, and the
// successor, which controls it. The successor gives 100 + 2 / 2 = 101, and the user halves that
// and rounds down to 50.
TEST_F(RecomputeTest, UsersFollowTheRelationThatReplacedAnother)
{
    sDEObject* source = makeRule({}, 4);
    sDEObject* superseded = makeRule({outputOf(source)});
    sDEObject* result = outputOf(superseded);
    sDEObject* user = makeRule({result});
    DEProcessTasks(0);
    DESetObjectStateBits(superseded, DENoOperate, DENoOperate);
    sDEObject* successor = make(rule, document);
    ruleOf(successor).constant = 100;
    sDEObject* other = outputOf(makeRule({}, 2));
    DESetAttribute(successor, in_numbers, 1, &other);
    DESetAttribute(successor, out_number, 1, &result);
    DEProcessTasks(0);
    EXPECT_EQ(DEGetControllingRelation(result), successor);
    EXPECT_EQ(DEGetRedefinedControllingRelation(result), superseded);
    EXPECT_EQ(valueOf(outputOf(user)), 50);
    change(source, 8); // reaches the result only through the superseded relation
    DEProcessTasks(0);
    // The constant is a plain field, so the rule has to be scheduled by hand. 200 + 1 = 201 gives
    // the user 100, which shows that the change of source left nothing blocked.
    ruleOf(successor).constant = 200;
    DEScheduleOperate(successor);
    DEProcessTasks(0);
    EXPECT_EQ(valueOf(outputOf(user)), 100);
}

TEST_F(RecomputeTest, WhatNothingActiveNeedsRests)
{
    sDEObject* source = makeRule({}, 4);
    sDEObject* between = makeRule({outputOf(source)});
    sDEObject* user = makeRule({outputOf(between)});
    for (sDEObject* object : {outputOf(source), between, outputOf(between), user, outputOf(user)})
        DESetObjectStateBits(object, DEInactivable, DEInactivable);
    DEProcessTasks(0);
    const auto activity = [&] {
        std::vector<int> active;
        for (sDEObject* object : {outputOf(source), between, outputOf(between), user, outputOf(user)})
            active.push_back(DECheckObjectStateBits(object, DEActive, DEActive));
        return active;
    };
    EXPECT_EQ(activity(), std::vector<int>(5, 0));

    // Somebody looks at the last result: all that it depends on wakes up, and is computed.
    sDEObject* viewer = make(box, document);
    sDEObject* last = outputOf(user);
    DESetAttribute(viewer, in_numbers, 1, &last);
    DEScheduleUpdateActivity(viewer);
    DEProcessTasks(0);
    EXPECT_EQ(activity(), std::vector<int>(5, 1));
    EXPECT_EQ(valueOf(last), 1);
    change(source, 16);
    DEProcessTasks(0);
    EXPECT_EQ(valueOf(last), 4);

    int notified = 0;
    intercept = [&](sDEObject* object, int message, void*) -> std::optional<int> {
        notified += object == outputOf(source) && message == names::notify_activity_changed;
        return {};
    };
    // Without the viewer nothing active uses last. Its activity is updated by hand, and the rest
    // has to spread back to the output of source, which hears of it exactly once.
    DEDestroyObject(viewer);
    DEUpdatePrimitiveActivity(last);
    DEProcessTasks(0);
    EXPECT_EQ(activity(), std::vector<int>(5, 0));
    EXPECT_EQ(notified, 1);
}

TEST_F(RecomputeTest, TheQueueKeepsTheOrderOfTheLastRequest)
{
    sDEObject* a = makeRule({}, 1);
    sDEObject* b = makeRule({}, 2);
    sDEObject* idle = make(rule, document);
    DEProcessTasks(0);
    Objects operated;
    intercept = [&](sDEObject* object, int message, void*) -> std::optional<int> {
        if (message == names::operate) operated.push_back(object);
        return {};
    };
    EXPECT_EQ(DEProcessTasks(0), 0);
    // a is asked for twice, and the second request moves it to the end: b, idle, a.
    for (sDEObject* object : {a, b, idle, a}) DEScheduleOperate(object);
    // This only asks whether a is waiting: all three tasks are still there for the next call.
    EXPECT_EQ(DEOperateScheduled(a), 1);
    EXPECT_EQ(DEProcessTasks(0), 3); // the inactive one counts, but isn't asked
    EXPECT_EQ(operated, (Objects{b, a}));

    // A budget ends the call after a task; the rest waits.
    for (sDEObject* object : {a, b}) DEScheduleOperate(object);
    bool interrupted = false;
    EXPECT_EQ(DEProcessTasksEx(1e-9, &interrupted), 1);
    EXPECT_TRUE(interrupted);
    // Zero sets no limit, so the task left over runs and nothing is interrupted.
    EXPECT_EQ(DEProcessTasksEx(0, &interrupted), 1);
    EXPECT_FALSE(interrupted);

    // Private clones link themselves at once, and are operated by their maker.
    DESetObjectStateBits(a, DENotDeferred, DENotDeferred);
    DEScheduleUpdateActivity(a);
    EXPECT_EQ(DEScheduleOperate(a), 0);
    EXPECT_EQ(DEScheduleUpdateLinks(a), 0);
    EXPECT_EQ(DEProcessTasks(0), 0);
}

TEST_F(RecomputeTest, FiguresThatDependOnThemselvesDontHang)
{
    sDEObject* a = makeRule({}, 2);
    sDEObject* b = makeRule({outputOf(a)}, 2);
    sDEObject* apart = makeRule({}, 7);
    const Objects loop(4, outputOf(b)); // a = 2 + 2 b and b = 2 + a / 2 grow without end
    // b needs the output of a before a can use b, so the loop is closed afterwards. Each turn adds
    // 6 to a: from a = 2 come b = 3 and a = 8, then b = 6 and a = 14. Processing has to give up,
    // report it, still compute the rule apart and leave an empty queue.
    DESetAttribute(a, in_numbers, 4, loop.data());
    DEProcessTasks(0);
    EXPECT_NE(messages().find(L"depends on itself"), std::wstring::npos);
    EXPECT_EQ(valueOf(outputOf(apart)), 7);
    EXPECT_EQ(DEProcessTasks(0), 0);
}

} // namespace
