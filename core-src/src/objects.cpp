// Objects: creation, destruction, ownership, ids and state.
#include "object.h"

#include "memory.h"
#include "tasks.h"

#include <algorithm>
#include <new>

using namespace de;

namespace {
constexpr unsigned settable_bits = 0x1f1fff;
}

sDEObject* sDEObject::create(int classId, Object* owner, void* creationData)
{
    const ClassInfo* info = getClassInfo(classId);
    if (!info) return nullptr;
    if (owner && (owner->dying || owner->send(names::query_accept_member, &classId) == 0)) return nullptr;

    static uint64_t created = 0;
    WatchedObject watchedOwner(owner);
    void* memory = takeMemory(sizeof(Object) + info->totalRepSize);
    auto object = new (memory) Object(info, ++created);
    object->send(names::notify_creation, creationData);
    object->isBorn = true;
    object->countChange();
    if (!owner) return object;
    if (watchedOwner.isGone()) {
        destroy(object);
        return nullptr;
    }
    object->setOwner(owner);
    return object;
}

void sDEObject::destroy(Object* object)
{
    // A handler may ask for what is under way already.
    if (object->dying) return;
    object->dying = true;
    const size_t size = sizeof(Object) + object->info->totalRepSize;
    object->~sDEObject();
    returnMemory(object, size);
}

// Everybody who knows the object hears of its end in a fixed order, and its class last, while its data still exists.
sDEObject::~sDEObject()
{
    disconnectAllAttributeObservers();
    while (attributes) Attribute(std::exchange(attributes, attributes->next));
    setOwner(nullptr);
    destroyMembers();
    unregisterInAllSubjects();
    disconnectAllObservers();
    Tasks.removeTasksTo(this);
    send(names::notify_destruction, nullptr);

    // Handlers may have tied something to the object again.
    disconnectAllAttributeObservers();
    while (attributes) Attribute(std::exchange(attributes, attributes->next));
    if (owner) leaveOwner();
    destroyMembers();
    Tasks.removeTasksTo(this);
    Watch::forget(this);
    --alive;
    countChange();
}

// The youngest go first: hardly anybody still uses them then, and has to be told.
void sDEObject::destroyMembers()
{
    while (lastMember) {
        // A member that is being destroyed may have taken its owner along.
        if (lastMember->dying)
            lastMember->leaveOwner();
        else
            destroy(lastMember);
    }
}

// ------------------------------------------------------------------------------------------------ members

void sDEObject::addToOwner(Object* newOwner)
{
    owner = newOwner;
    previous = owner->lastMember;
    next = nullptr;
    (previous ? previous->next : owner->firstMember) = this;
    owner->lastMember = this;
}

void sDEObject::leaveOwner()
{
    setID(0);
    (previous ? previous->next : owner->firstMember) = next;
    (next ? next->previous : owner->lastMember) = previous;
    owner = previous = next = nullptr;
}

void sDEObject::setOwner(Object* newOwner)
{
    if (newOwner == owner) return;
    WatchedObject self(this), target(newOwner);
    const int savedId = id;
    if (Object* oldOwner = owner) {
        leaveOwner();
        oldOwner->send(names::notify_member_removed, this);
        if (self.isGone()) return;
    }
    id = 0;
    if (newOwner && !target.isGone() && !owner) {
        addToOwner(newOwner);
        newOwner->send(names::notify_member_added, this);
        if (self.isGone()) return;
    }
    setID(savedId);
    send(names::notify_owner_changed, owner);
}

bool sDEObject::isInside(const Object* container) const
{
    for (const Object* object = this; object; object = object->owner)
        if (object == container) return true;
    return false;
}

// The members as a list that a Watch can guard.
std::vector<LinkInfo> sDEObject::getMembers(const ClassInfo* matching) const
{
    std::vector<LinkInfo> members;
    for (Object* member = firstMember; member; member = member->next)
        if (!matching || member->isA(matching)) members.push_back({member, 0, 0});
    return members;
}

void sDEObject::setID(int newId)
{
    if (!owner) {
        id = newId;
        return;
    }
    if (id == newId) return;
    if (id) owner->memberIds->erase(id);
    id = 0;
    if (newId == 0) return;
    if (!owner->memberIds) owner->memberIds = std::make_unique<IdTable>();
    if (owner->memberIds->find(newId)) return;
    owner->memberIds->insert(newId, this);
    id = newId;
}

int sDEObject::getNextAvailableMemberID(bool recursive) const
{
    int number = memberIds ? memberIds->nextNumber() : -1;
    if (recursive)
        for (const Object* member = firstMember; member; member = member->next)
            number = std::min(number, member->getNextAvailableMemberID(true));
    return number;
}

bool sDEObject::assignID(bool recursive)
{
    if (!owner) return false;
    const bool assigned = id == 0;
    if (assigned) setID(owner->getNextAvailableMemberID(false));
    if (recursive) assignIDToMembers(true);
    return assigned;
}

void sDEObject::assignIDToMembers(bool recursive)
{
    for (Object* member = firstMember; member; member = member->next) {
        if (member->id == 0) member->setID(getNextAvailableMemberID(false));
        if (recursive) member->assignIDToMembers(true);
    }
}

sDEObject* sDEObject::getMemberByID(int memberId, bool searchUpward)
{
    if (memberId == 0) return nullptr;
    for (Object* container = this; container; container = searchUpward ? container->owner : nullptr)
        if (container->memberIds)
            if (Object* member = container->memberIds->find(memberId)) return member;
    return nullptr;
}

// ------------------------------------------------------------------------------------------------ exported

int DEGetMembersMatchingClass(sDEObject* object, int classId, sDEObjectStream* stream)
{
    const ClassInfo* matching = getClassInfo(classId);
    DE_REQUIRE(object && stream && (matching || classId == 0), -1);
    std::vector<LinkInfo> members = object->getMembers(matching);
    return passObjects(members, stream);
}

sDEObject* DECreateObject(int classId, sDEObject* owner, void* creationData)
{
    return Object::create(classId, owner, creationData);
}

int DEDestroyObject(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    Object::destroy(object);
    return 1;
}

int DEDestroyObjectLater(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    WatchedObject watched(object);
    object->setOwner(nullptr);
    if (!watched.isGone()) Tasks.insertTask({object, DestroyTask});
    return 0;
}

int DEGetClass(const sDEObject* object)
{
    return object ? object->info->id : 0;
}

int DEIsA(const sDEObject* object, int classId)
{
    DE_REQUIRE(object, -1);
    if (classId == 0) return 1;
    const ClassInfo* info = getClassInfo(classId);
    return info && object->isA(info);
}

void* DEGetRep(const sDEObject* object, int classId)
{
    const ClassInfo* info = getClassInfo(classId);
    DE_REQUIRE(object && info, nullptr);
    return object->rep(info);
}

sDEObject* DEGetOwner(const sDEObject* object)
{
    return object ? object->owner : nullptr;
}

int DESetOwner(sDEObject* object, sDEObject* owner)
{
    DE_REQUIRE(object, -1);
    WatchedObject watched(object), watchedOwner(owner);
    object->setOwner(nullptr);
    if (!owner) return 0;
    // An object can't own itself, however far down.
    if (watched.isGone() || watchedOwner.isGone() || owner->dying || owner->isInside(object)) return 0;
    int classId = object->info->id;
    const int accepted = owner->send(names::query_accept_member, &classId);
    if (accepted <= 0) return accepted < 0 ? -1 : 0;
    object->setOwner(owner);
    return 1;
}

int DEGetID(const sDEObject* object)
{
    return object ? object->id : 0;
}

int DEAssignID(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    return object->assignID(false);
}

int DEAssignIDToMembers(sDEObject* object)
{
    DE_REQUIRE(object, -1);
    object->assignIDToMembers(false);
    return 1;
}

int DEAssignSpecificID(sDEObject* object, int id)
{
    DE_REQUIRE(object && object->owner, 0);
    if (object->owner->getMemberByID(id, false)) return 0;
    object->setID(id);
    return 1;
}

sDEObject* DEGetMemberByID(sDEObject* object, int id)
{
    return object ? object->getMemberByID(id, id > 0) : nullptr;
}

int DEGetReplayID(const sDEObject* object)
{
    return object ? object->replayId : 0;
}

int DESetReplayID(sDEObject* object, int id)
{
    return object ? std::exchange(object->replayId, id) : 0;
}

int DEGetObjectStateBits(const sDEObject* object, int mask)
{
    DE_REQUIRE(object, -1);
    return static_cast<int>(object->state & static_cast<unsigned>(mask));
}

int DESetObjectStateBits(sDEObject* object, int mask, int bits)
{
    DE_REQUIRE(object, -1);
    unsigned wanted = static_cast<unsigned>(bits);
    // An object that can't be inactive never becomes so this way.
    if (!((object->state | wanted) & DEInactivable)) wanted |= DEActive;
    // Only its class can make an object a hint, while it is created.
    const unsigned settable = object->isBorn ? settable_bits : settable_bits | DEHint;
    const unsigned changed = (wanted ^ object->state) & static_cast<unsigned>(mask) & settable;
    object->state ^= changed;
    if (changed & (DEDefined | DENoOperate)) object->countChange();
    return changed != 0;
}

long long DEGetChangeCount()
{
    return sDEObject::changes;
}

int DECheckObjectStateBits(const sDEObject* object, int mask, int bits)
{
    DE_REQUIRE(object, -1);
    return ((object->state ^ static_cast<unsigned>(bits)) & static_cast<unsigned>(mask)) == 0;
}

namespace de {

namespace {
void putName(sDEConsole& console, int id)
{
    console << DEGetString(id);
}
} // namespace

sDEConsole& operator<<(sDEConsole& console, const DEObjectRef& reference)
{
    const Object* object = reference.object;
    if (!object) return console << L"[object <null>]";
    console << L"[object ";
    if (object->id < 0) {
        console << L"%";
        put(console, -static_cast<long>(object->id));
        console << L" ";
    } else if (object->id > 0) {
        putName(console, object->id);
        console << L" ";
    }
    console << L"(";
    put(console, static_cast<const void*>(object));
    console << L") of class '";
    putName(console, object->info->id);
    console << L"' ";
    if (object->owner)
        put(console, static_cast<const void*>(object->owner));
    else
        console << L"not owned";
    return console << L"]";
}

} // namespace de
