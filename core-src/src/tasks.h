// The task queue: what is to be computed, in the order in which it was last asked for.
#pragma once

#include "object.h"

namespace de {

struct TaskInfo {
    Object* target;
    int kind;
};

// Every object knows the places of its tasks, so that nothing is ever searched. A task that was removed or moved to the
// end leaves an empty place behind.
class TaskTable {
  public:
    // Moves an equal task to the end.
    void insertTask(TaskInfo task);
    // Puts off the operations of relations with a desynchronised input. False when the queue is empty.
    bool getNextTask(TaskInfo& task);
    bool hasTask(TaskInfo task) const { return task.target->taskPlace(task.kind) != 0; }
    bool isEmpty() const { return count_ == 0; }
    void removeTasksTo(Object* object);
    void removeOperations();

  private:
    void remove(Object* object, int kind);
    void closeGaps();
    void clear();
    void fetchAhead();

    std::vector<TaskInfo> tasks_;
    size_t first_ = 0;   // nothing before this place
    size_t fetched_ = 0; // what the tasks before this place need is on its way to the cache
    size_t count_ = 0;
};

extern TaskTable Tasks;

// Private clones are operated by whoever made them, and link themselves at once.
inline void scheduleOperate(Object* object)
{
    if (!(object->state & DENotDeferred)) Tasks.insertTask({object, OperateTask});
}
void scheduleUpdateLinks(Object* object);

} // namespace de
