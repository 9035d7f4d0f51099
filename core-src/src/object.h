// The record behind the handle that hosts and modules hold. Its behaviour is in the message procedure of its class;
// here is what the engine itself keeps about it. One block of memory holds the record and, right behind it, the data of
// all classes of its chain.
#pragma once

#include "classes.h"
#include "ids.h"
#include "links.h"

#include <memory>
#include <utility>
#include <zyvde.h>

namespace de {

// One element of an attribute. All elements that refer to an object form a list that starts in that object, so that its
// destruction finds them.
struct AttributeInfo {
    Object* object; // null while the id isn't resolved
    Object* holder;
    AttributeInfo* next;
    AttributeInfo** link; // the pointer that points here
    int id;               // of the object when the reference was made, or as read from a file

    void refer(Object* target);
    void release();
};

// A named list of references. One block of memory with its elements, which never move while others point to them.
struct AttributeVector {
    AttributeVector* next; // by increasing name
    int name;
    int count;

    AttributeInfo* begin() { return reinterpret_cast<AttributeInfo*>(this + 1); }
    AttributeInfo* end() { return begin() + count; }

    static AttributeVector* create(Object* holder, int name, int count);
    static void destroy(AttributeVector* attribute);
};

struct AttributeDeleter {
    void operator()(AttributeVector* attribute) const { AttributeVector::destroy(attribute); }
};
using Attribute = std::unique_ptr<AttributeVector, AttributeDeleter>;

enum TaskKind { OperateTask, UpdateActivityTask, UpdateLinksTask, DestroyTask, TaskKinds };

} // namespace de

// What a drag reads stands at the end, in one line of the cache and next to the data of the classes.
struct alignas(64) sDEObject {
    using Object = sDEObject;

    std::wstring label;
    std::unique_ptr<de::IdTable> memberIds;
    Object* firstMember = nullptr;
    Object* lastMember = nullptr;
    Object* owner = nullptr;
    Object* previous = nullptr; // members of the same owner, in the order in which they joined it
    Object* next = nullptr;
    de::AttributeInfo* references = nullptr; // attribute elements that refer to this object
    uint64_t serial;                         // objects are ordered by age wherever an order is needed
    uint64_t visited = 0;
    int replayId = 0;
    int id = 0;
    unsigned otherTasks[de::TaskKinds - 1] = {}; // as operateTask
    bool keepsReferences = false;                // its end leaves the id in the attributes that refer to it
    bool isBorn = false;                         // its class has heard of its creation

    alignas(64) const de::ClassInfo* info;
    de::AttributeVector* attributes = nullptr;
    unsigned state = 0;
    unsigned operateTask = 0;                  // its place in the task queue, counted from 1; 0 for none
    [[no_unique_address]] de::LinkTable links; // has room at its end for what follows
    bool desynchronized = false;               // waits to be computed again
    bool outputsDesynchronized = false;        // a relation all of whose outputs wait
    bool waiting = false; // a relation whose operation was put off because an input was desynchronised
    bool dying = false;

    static inline int alive = 0; // number of objects
    // Grows whenever objects come or go, refer or are linked to others, or become defined or undefined.
    static inline long long changes = 0;
    void countChange() const { changes += !(state & DEHint); }

    static Object* create(int classId, Object* owner, void* creationData);
    static void destroy(Object* object);

    int send(DEAnyMessage message, void* data) { return info->procedure(this, message, data); }
    template <class Record> int send(DEMessage<Record> message, typename DEMessage<Record>::Data data)
    {
        return send(DEAnyMessage{message}, message.pass(data));
    }
    int messageProc(int message, void* data);
    bool isA(const de::ClassInfo* base) const { return info->isA(base); }
    bool has(unsigned bits) const { return (state & bits) == bits; }
    bool isActive() const { return state & DEActive; }
    unsigned& taskPlace(int kind) { return kind == de::OperateTask ? operateTask : otherTasks[kind - 1]; }
    void* rep(const de::ClassInfo* part) const
    {
        return info->totalRepSize ? reinterpret_cast<char*>(const_cast<Object*>(this) + 1) + part->repOffset : nullptr;
    }

    // Members and ids
    void setOwner(Object* newOwner);
    bool isInside(const Object* container) const;
    void setID(int newId);
    bool assignID(bool recursive);
    void assignIDToMembers(bool recursive);
    int getNextAvailableMemberID(bool recursive) const;
    Object* getMemberByID(int memberId, bool searchUpward);
    std::vector<de::LinkInfo> getMembers(const de::ClassInfo* matching = nullptr) const;

    // Attributes
    de::AttributeVector* findAttribute(int name) const
    {
        de::AttributeVector* attribute = attributes;
        while (attribute && attribute->name < name) attribute = attribute->next;
        return attribute && attribute->name == name ? attribute : nullptr;
    }
    int setAttribute(int name, int count, Object* const* objects);
    bool clearAttribute(int name);
    void storeAttribute(de::Attribute attribute);
    Object* getAttributeElement(int name, int index);
    Object* resolve(de::AttributeInfo& element);
    void disconnectAllAttributeObservers();

    // Links
    std::span<const de::LinkInfo> subjects() const { return links.subjects(); }
    std::span<const de::LinkInfo> observers() const { return links.observers(); }
    void registerObserver(Object* observer, int event, int action);
    void unregisterObserver(Object* observer);
    void unregisterInAllSubjects();
    void disconnectAllObservers();
    void notifyObservers(int event);
    Object* getFirstMatchingObserver(int event, const de::ClassInfo* matching) const;
    void redirectAllLinks(Object* target);
    bool updateLinks();

    // Activity and synchronisation
    bool updatePrimitiveActivity();
    bool updateRelationActivity();
    bool checkInputSynchronized() const;
    bool checkDependingsSynchronized();
    bool updateOutputSynchronized();
    void releaseWaitingUsers();

    // Trees and copies
    sDETreeRep* serialize(bool forUndo);
    static Object* clone(Object* source, de::CloneTable& table, Object* owner, bool keepIds);
    void cloneAttributes(de::CloneTable& table, Object* source);

  private:
    sDEObject(const de::ClassInfo* classInfo, uint64_t age) : serial(age), info(classInfo) { ++alive; }
    ~sDEObject();
    void addToOwner(Object* newOwner);
    void leaveOwner();
    void destroyMembers();
    void notifyObserversFrom(de::LinkKey key);
};

static_assert(sizeof(sDEObject) == 3 * 64, "a drag reads the last line of every object");

namespace de {

// Walks mark the objects that they visited with their own number; nothing has to be cleared afterwards.
inline uint64_t nextWalk()
{
    static uint64_t walk = 0;
    return ++walk;
}

// The relations that use an object as input, and the objects that a relation computes.
inline bool isInputLink(const LinkInfo& link)
{
    return link.is(DEValueChanged, DEOperateAction);
}
inline bool isOutputLink(const LinkInfo& link)
{
    return link.hasEvent(DEOutputOf);
}

void executeAction(Object* observer, Object* subject, const LinkInfo& link);

// The names of the state bits in files; null for bits without a name.
constexpr int state_bits = 24;
constexpr unsigned saved_state_bits =
    DELocked | DENoDisplay | DENoSerialize | DENoPicking | DEMacroIn | DEMacroOut | DEMacroOpt;
static_assert(saved_state_bits == 0x70740);
extern const wchar_t* const ObjectStateBitNames[state_bits];

} // namespace de
