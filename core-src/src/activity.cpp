// What runs, and in which order.
//
// Activity: an object that nothing active needs is inactive, and an inactive relation isn't operated.
//
// Synchronisation: when a relation has operated, everything downstream of its outputs is marked as desynchronised. A
// relation with a marked input is put off until that input is computed, so that every relation operates once, after all
// that it depends on. A relation that was put off, or that has nothing to do because its inputs kept their values, is
// released by the last of the relations that it waited for.
#include "object.h"

#include "tasks.h"

#include <algorithm>

using namespace de;

// ------------------------------------------------------------------------------------------------ links

// The class declares the links anew; those that are new and those that are gone may change what runs.
bool sDEObject::updateLinks()
{
    WatchedObject self(this);
    std::vector<LinkInfo> former = copyOf(subjects());
    Watch watchFormer(former);
    unregisterInAllSubjects();
    send(names::create_links, nullptr);
    if (self.isGone()) return false;
    if (std::ranges::equal(former, subjects())) return false;

    std::vector<LinkInfo> known, added;
    std::ranges::copy_if(former, std::back_inserter(known), &LinkInfo::other);
    std::ranges::copy_if(subjects(), std::back_inserter(added),
                         [&](const LinkInfo& link) { return !containsLink(known, link); });
    Watch watchAdded(added);
    bool changed = false;
    for (const LinkInfo& link : added) {
        if (!link.other()) continue;
        changed = true;
        executeAction(this, link.other(), link);
        if (self.isGone()) return true;
        if (link.other()) link.other()->updatePrimitiveActivity();
        if (self.isGone()) return true;
    }
    for (const LinkInfo& link : former) {
        if (!link.other() || containsLink(subjects(), link)) continue;
        changed = true;
        link.other()->updatePrimitiveActivity();
        if (self.isGone()) return true;
    }
    return changed;
}

// ------------------------------------------------------------------------------------------------ activity

namespace {

bool hasActivePartner(std::span<const LinkInfo> links, int event)
{
    return std::ranges::any_of(links,
                               [=](const LinkInfo& link) { return link.event() == event && link.other()->isActive(); });
}

// False when nothing changed, or when a handler destroyed the object.
bool changeActivity(Object* object, bool active)
{
    if (object->isActive() == active) return false;
    WatchedObject watched(object);
    object->state ^= DEActive;
    DEProcessMessage(object, names::notify_activity_changed, nullptr);
    if (watched.isGone()) return false;
    object->notifyObservers(DEActivityChanged);
    return !watched.isGone();
}

} // namespace

bool sDEObject::updatePrimitiveActivity()
{
    return changeActivity(this, !(state & DEInactivable) || hasActivePartner(observers(), DEValueChanged));
}

bool sDEObject::updateRelationActivity()
{
    if (!changeActivity(this, !(state & DEInactivable) || hasActivePartner(subjects(), DEActivityChanged)))
        return false;
    // An active relation keeps its inputs active, an inactive one lets them go.
    WatchedObject self(this);
    std::vector<LinkInfo> inputs = copyOf(subjects());
    Watch watch(inputs);
    for (const LinkInfo& link : inputs)
        if (link.other() && link.event() == DEValueChanged) link.other()->updatePrimitiveActivity();
    if (!self.isGone()) Tasks.insertTask({this, OperateTask});
    return true;
}

// ------------------------------------------------------------------------------------------------ synchronisation

namespace {

// Nothing runs during these walks, so that all of them share one list.
std::vector<Object*>& emptyWorkList()
{
    static std::vector<Object*> work;
    work.clear();
    return work;
}

// A relation that will have to operate again: marks its outputs, and adds those whose users are still to be marked.
void desynchronizeOutputs(Object* relation, std::vector<Object*>& marked)
{
    // A superseded relation computes nothing any more; nobody would take the marks back.
    if (relation->outputsDesynchronized || relation->has(DENoOperate)) return;
    relation->outputsDesynchronized = true;
    for (const LinkInfo& output : relation->subjects())
        if (isOutputLink(output) && !std::exchange(output.other()->desynchronized, true))
            marked.push_back(output.other());
}

void synchronize(Object* output)
{
    output->desynchronized = false;
    for (const LinkInfo& use : output->observers())
        if (isOutputLink(use)) use.other()->outputsDesynchronized = false;
}

} // namespace

// The relation has operated. Its outputs are up to date, and everything downstream of them is not. The result tells
// whether every relation that uses the outputs has a task to operate.
bool sDEObject::updateOutputSynchronized()
{
    std::vector<Object*>& marked = emptyWorkList();
    bool allTold = true;
    for (const LinkInfo& output : subjects()) {
        if (!isOutputLink(output)) continue;
        for (const LinkInfo& use : output.other()->observers()) {
            if (!isInputLink(use)) continue;
            desynchronizeOutputs(use.other(), marked);
            allTold = allTold && use.other()->operateTask;
        }
        for (size_t next = 0; next < marked.size(); ++next)
            for (const LinkInfo& use : marked[next]->observers())
                if (isInputLink(use)) desynchronizeOutputs(use.other(), marked);
        marked.clear();
        synchronize(output.other());
    }
    return allTold;
}

bool sDEObject::checkInputSynchronized() const
{
    return std::ranges::none_of(subjects(),
                                [](const LinkInfo& link) { return isInputLink(link) && link.other()->desynchronized; });
}

// Looks at the relations that use the outputs of this one and got no task from it, since the outputs kept their values.
// One that was put off gets its task back. One that never had a task has nothing to compute once its inputs are
// synchronised: its outputs are as good as computed, and the same holds for their users.
void sDEObject::releaseWaitingUsers()
{
    std::vector<Object*>& relations = emptyWorkList();
    relations.push_back(this);
    while (!relations.empty()) {
        const Object* relation = relations.back();
        relations.pop_back();
        for (const LinkInfo& output : relation->subjects()) {
            if (!isOutputLink(output)) continue;
            for (const LinkInfo& use : output.other()->observers()) {
                Object* user = use.other();
                if (!isInputLink(use) || user->operateTask) continue;
                if ((user->state & (DEActive | DENoOperate)) != DEActive) continue;
                if (user->waiting) {
                    scheduleOperate(user);
                    continue;
                }
                if (!user->checkInputSynchronized()) continue;
                bool released = false;
                for (const LinkInfo& link : user->subjects()) {
                    if (!isOutputLink(link) || !link.other()->desynchronized) continue;
                    synchronize(link.other());
                    released = true;
                }
                if (released) relations.push_back(user);
            }
        }
    }
}

// Whether the object and all that depends on it is up to date.
bool sDEObject::checkDependingsSynchronized()
{
    std::vector<Object*>& work = emptyWorkList();
    const uint64_t walk = nextWalk();
    const auto visit = [&](Object* object) {
        if (object->visited == walk) return;
        object->visited = walk;
        work.push_back(object);
    };
    visit(this);
    while (!work.empty()) {
        const Object* object = work.back();
        work.pop_back();
        if (object->desynchronized) return false;
        for (const LinkInfo& link : object->subjects())
            if (isOutputLink(link) && link.action() == DENoAction) visit(link.other());
        for (const LinkInfo& link : object->observers())
            if (isInputLink(link)) visit(link.other());
    }
    return true;
}

// ------------------------------------------------------------------------------------------------ exported

int DEUpdatePrimitiveActivity(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    return object->updatePrimitiveActivity();
}

int DEUpdateRelationActivity(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    return object->updateRelationActivity();
}

int DECheckPrimitiveSynchronized(sDEObject* object, bool deep)
{
    DE_REQUIRE(object, -1);
    return deep ? object->checkDependingsSynchronized() : !object->desynchronized;
}

int DECheckRelationInputSynchronized(sDEObject* relation)
{
    DE_REQUIRE(relation, -1);
    return relation->checkInputSynchronized();
}

int DEUpdateRelationOutputSynchronized(sDEObject* relation)
{
    DE_REQUIRE(relation, -1);
    relation->updateOutputSynchronized();
    return 1;
}
