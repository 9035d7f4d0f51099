#include "tasks.h"

using namespace de;

namespace de {

TaskTable Tasks;

void TaskTable::insertTask(TaskInfo task)
{
    unsigned& place = task.target->taskPlace(task.kind);
    if (place) {
        if (place == tasks_.size()) return;
        tasks_[place - 1].target = nullptr;
    } else {
        ++count_;
    }
    place = 0;
    if (tasks_.size() == tasks_.capacity()) closeGaps();
    tasks_.push_back(task);
    place = static_cast<unsigned>(tasks_.size());
    if (task.kind == OperateTask) task.target->waiting = false;
    fetchAhead();
}

// Instead of growing a queue that is half empty.
void TaskTable::closeGaps()
{
    if (tasks_.size() < 2 * count_) return;
    size_t end = 0;
    for (size_t i = first_; i < tasks_.size(); ++i) {
        const TaskInfo task = tasks_[i];
        if (!task.target) continue;
        tasks_[end++] = task;
        task.target->taskPlace(task.kind) = static_cast<unsigned>(end);
    }
    tasks_.resize(end);
    first_ = fetched_ = 0;
}

void TaskTable::remove(Object* object, int kind)
{
    unsigned& place = object->taskPlace(kind);
    if (!place) return;
    tasks_[place - 1].target = nullptr;
    place = 0;
    if (--count_ > 0) return;
    clear();
}

void TaskTable::clear()
{
    tasks_.clear();
    first_ = fetched_ = 0;
}

// A large figure doesn't fit into the cache. While one relation operates, the processor fetches what the next ones
// read: first the relation itself, then, since it tells where these are, its attributes, inputs and outputs.
void TaskTable::fetchAhead()
{
    constexpr size_t soon = 4, later = 8;
    constexpr int fitting = 2000; // objects
    if (Object::alive < fitting) return;
    fetched_ = std::max(fetched_, first_);
    for (const size_t end = std::min(tasks_.size(), first_ + soon); fetched_ < end; ++fetched_) {
        if (fetched_ + later < tasks_.size())
            if (const Object* one = tasks_[fetched_ + later].target) __builtin_prefetch(&one->info);
        const Object* next = tasks_[fetched_].target;
        if (!next || !next->attributes) continue;
        // The second attribute, as a rule, lies behind the first one and its few elements.
        __builtin_prefetch(next->attributes);
        __builtin_prefetch(reinterpret_cast<const char*>(next->attributes) + 128);
        for (const LinkInfo& link : next->subjects()) {
            __builtin_prefetch(&link.other()->info);
            __builtin_prefetch(link.other() + 1); // the data of the class
        }
    }
}

void TaskTable::removeTasksTo(Object* object)
{
    for (int kind = 0; kind < TaskKinds; ++kind) remove(object, kind);
}

void TaskTable::removeOperations()
{
    for (size_t place = first_; place < tasks_.size(); ++place)
        if (tasks_[place].target && tasks_[place].kind == OperateTask) remove(tasks_[place].target, OperateTask);
}

bool TaskTable::getNextTask(TaskInfo& task)
{
    while (count_ > 0) {
        task = tasks_[first_++];
        fetchAhead();
        if (!task.target) continue;
        task.target->taskPlace(task.kind) = 0;
        if (--count_ == 0) clear();
        if (task.kind != OperateTask || task.target->checkInputSynchronized()) return true;
        task.target->waiting = true;
    }
    return false;
}

void scheduleUpdateLinks(Object* object)
{
    if (object->state & DENotDeferred) {
        Tasks.removeTasksTo(object);
        object->updateLinks();
    } else {
        Tasks.insertTask({object, UpdateLinksTask});
    }
}

namespace {

void run(TaskInfo task)
{
    Object* target = task.target;
    switch (task.kind) {
    case OperateTask: {
        if ((target->state & (DEActive | DENoOperate)) != DEActive) break;
        WatchedObject watched(target);
        target->send(names::operate, nullptr);
        if (watched.isGone()) break;
        if (!target->updateOutputSynchronized()) target->releaseWaitingUsers();
        break;
    }
    case UpdateActivityTask: target->send(names::update_activity, nullptr); break;
    case UpdateLinksTask: target->updateLinks(); break;
    case DestroyTask: Object::destroy(target); break;
    default: break;
    }
}

// Constructions have no loops, but a damaged document may. Even a figure that is built, linked and computed in one go
// runs only a few tasks for each object.
bool isEndless(int done)
{
    constexpr int always_allowed = 10'000;
    return done > always_allowed && done / 100 > Object::alive;
}

} // namespace
} // namespace de

// ------------------------------------------------------------------------------------------------ exported

int DEScheduleOperate(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    scheduleOperate(object);
    return 0;
}

int DEScheduleUpdateActivity(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    Tasks.insertTask({object, UpdateActivityTask});
    return 0;
}

int DEScheduleUpdateLinks(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    scheduleUpdateLinks(object);
    return 0;
}

int DEOperateScheduled(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    return Tasks.hasTask({object, OperateTask});
}

bool DEHasTasks()
{
    return !Tasks.isEmpty();
}

int DEProcessTasksEx(double budgetInMS, bool* interrupted)
{
    const double deadline = budgetInMS > 0 ? DEGetTimeInMS() + budgetInMS : 0;
    if (interrupted) *interrupted = false;
    int done = 0;
    for (TaskInfo task; Tasks.getNextTask(task);) {
        run(task);
        if (isEndless(++done)) {
            Message(DEError) << L"The figure depends on itself, its computation was stopped.";
            Tasks.removeOperations();
            break;
        }
        if (budgetInMS > 0 && DEGetTimeInMS() >= deadline) {
            if (interrupted) *interrupted = true;
            break;
        }
    }
    return done;
}

int DEProcessTasks(double budgetInMS)
{
    return DEProcessTasksEx(budgetInMS, nullptr);
}
