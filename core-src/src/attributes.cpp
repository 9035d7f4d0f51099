// Attributes: named lists of references that an object holds.
#include "object.h"

#include "memory.h"
#include "tasks.h"

#include <algorithm>

using namespace de;

// ------------------------------------------------------------------------------------------------ storage

void AttributeInfo::refer(Object* target)
{
    // Unhooks the element from its former target first, because the lines below overwrite `next`
    // and `link`, which that target's list still needs. A null target then simply leaves the
    // element empty.
    release();
    object = target;
    if (!target) return;
    holder->countChange();
    next = target->references;
    // `link` holds the address of whichever pointer leads to this element: the target's
    // `references` for the first one, the `next` of its predecessor for the others. That lets
    // release() unhook it without a search, and it means that a linked element must not move in
    // memory.
    link = &target->references;
    if (next) next->link = &next;
    target->references = this;
}

void AttributeInfo::release()
{
    // An empty element may hold stale `next` and `link`, so nothing but `object` tells whether it
    // is linked. This also makes a second release harmless.
    if (!object) return;
    holder->countChange();
    *link = next;
    if (next) next->link = link;
    object = nullptr;
}

AttributeVector* AttributeVector::create(Object* holder, int name, int count)
{
    // The elements lie in the same block, right behind the header, so the size of the header has
    // to keep them aligned.
    static_assert(sizeof(AttributeVector) % alignof(AttributeInfo) == 0);
    void* memory = takeMemory(sizeof(AttributeVector) + count * sizeof(AttributeInfo));
    auto attribute = new (memory) AttributeVector{nullptr, name, count};
    for (int i = 0; i < count; ++i) new (attribute->begin() + i) AttributeInfo{nullptr, holder, nullptr, nullptr, 0};
    return attribute;
}

void AttributeVector::destroy(AttributeVector* attribute)
{
    // Targets would otherwise keep pointers into the returned block.
    for (AttributeInfo& element : *attribute) element.release();
    returnMemory(attribute, sizeof(AttributeVector) + attribute->count * sizeof(AttributeInfo));
}

// Replaces the attribute of the same name. Asks nobody and schedules nothing.
void sDEObject::storeAttribute(Attribute attribute)
{
    // The list is kept in ascending order of names. Walking by the address of the pointer makes
    // the head no special case: with 3 and 7 present, 5 stops at the pointer to 7 and goes in
    // there.
    AttributeVector** place = &attributes;
    while (*place && (*place)->name < attribute->name) place = &(*place)->next;
    if (*place && (*place)->name == attribute->name) Attribute(std::exchange(*place, (*place)->next));
    attribute->next = *place;
    *place = attribute.release();
}

// ------------------------------------------------------------------------------------------------ access

int sDEObject::setAttribute(int name, int count, Object* const* objects)
{
    // Setting the same objects in the same order returns 0, with no question asked and no task
    // scheduled. An element that still has only an id compares as null, so it differs from the
    // object it stands for.
    if (AttributeVector* present = findAttribute(name))
        if (std::equal(present->begin(), present->end(), objects, objects + count,
                       [](const AttributeInfo& element, const Object* object) { return element.object == object; }))
            return 0;
    // The old list goes before the question is asked, so after a refusal (-1) the object has no
    // attribute of this name.
    clearAttribute(name);
    DEQueryAcceptAttribute query{count, name};
    if (send(names::query_accept_attribute, &query) < 1) return -1;
    Attribute attribute(AttributeVector::create(this, name, count));
    for (AttributeInfo& element : *attribute) {
        element.refer(*objects++);
        element.id = element.object ? element.object->id : 0;
    }
    storeAttribute(std::move(attribute));
    Tasks.insertTask({this, UpdateLinksTask});
    return 1;
}

bool sDEObject::clearAttribute(int name)
{
    AttributeVector** place = &attributes;
    while (*place && (*place)->name != name) place = &(*place)->next;
    if (!*place) return false;
    Attribute(std::exchange(*place, (*place)->next));
    Tasks.insertTask({this, UpdateLinksTask});
    return true;
}

// References from a file carry ids only; they become pointers when somebody first asks.
sDEObject* sDEObject::resolve(AttributeInfo& element)
{
    // A failed lookup leaves the pointer null but keeps the id, so the next request tries again.
    if (!element.object && owner && element.id) element.refer(owner->getMemberByID(element.id, true));
    return element.object;
}

sDEObject* sDEObject::getAttributeElement(int name, int index)
{
    AttributeVector* attribute = findAttribute(name);
    if (!attribute || index < 0 || index >= attribute->count) return nullptr;
    return resolve(attribute->begin()[index]);
}

// The object ends. Its name may come back; its number may only when undo or redo replaces the object.
void sDEObject::disconnectAllAttributeObservers()
{
    std::vector<LinkInfo> holders;
    // Marks holders already collected, so that one with several references to this object is told
    // once.
    const uint64_t walk = nextWalk();
    while (references) {
        AttributeInfo& element = *references;
        // Takes the element off the front of the list, which is what ends the loop.
        element.release();
        // With `keepsReferences` the id stays, and resolve() can find the replacement by it.
        // Otherwise a negative id becomes 0, which resolve() never looks up: -5 turns into 0,
        // while 7 stays 7.
        element.id = keepsReferences ? id : std::max(element.id, 0);
        if (element.holder->dying || element.holder->visited == walk) continue;
        element.holder->visited = walk;
        holders.push_back({element.holder, 0, 0});
    }
    // Notifies in order of serial numbers, whatever the order of the reference list.
    std::ranges::sort(holders, {}, [](const LinkInfo& link) { return link.other()->serial; });
    Watch watch(holders);
    // A handler may end holders that are still to come, hence the test of other() before each
    // message.
    for (const LinkInfo& link : holders)
        if (link.other()) link.other()->send(names::notify_attribute_destroyed, this);
}

// ------------------------------------------------------------------------------------------------ exported

int DESetAttribute(sDEObject* object, int name, int count, sDEObject* const* objects)
{
    DE_REQUIRE(object && count >= 0 && (objects || count == 0) && name > 0, -1);
    // A count of 0 clears the attribute and returns 1 if there was one, 0 if not.
    return count ? object->setAttribute(name, count, objects) : object->clearAttribute(name);
}

int DEClearAttribute(sDEObject* object, int name)
{
    DE_REQUIRE(object, -1);
    return object->clearAttribute(name);
}

int DEGetAttributeSize(const sDEObject* object, int name)
{
    DE_REQUIRE(object, -1);
    const AttributeVector* attribute = object->findAttribute(name);
    return attribute ? attribute->count : 0;
}

sDEObject* DEGetAttributeElement(sDEObject* object, int name, int index)
{
    return object ? object->getAttributeElement(name, index) : nullptr;
}

int DEGetAttributeNames(const sDEObject* object, sDEIntegerStream* stream)
{
    DE_REQUIRE(object && stream, -1);
    // Names are gathered before the first callback, so a callback may change the attributes
    // without disturbing the walk.
    std::vector<int> attributeNames;
    for (const AttributeVector* attribute = object->attributes; attribute; attribute = attribute->next)
        attributeNames.push_back(attribute->name);
    for (const int name : attributeNames) stream->process(stream->context, name);
    return static_cast<int>(attributeNames.size());
}

sDEObject* DECheckAttribute(sDEObject* candidate, int mustBeDefined, int classId)
{
    if (!candidate || (mustBeDefined && !candidate->has(DEDefined))) return nullptr;
    // A class id of 0 or less skips the class test. Any answer of DEIsA other than 1 rejects the
    // candidate.
    return classId > 0 && DEIsA(candidate, classId) != 1 ? nullptr : candidate;
}

int DELinkInputAttribute(sDEObject* relation, int name)
{
    DE_REQUIRE(relation, -1);
    // A missing attribute is no error, and elements that resolve to nothing are passed over.
    if (AttributeVector* attribute = relation->findAttribute(name))
        for (AttributeInfo& element : *attribute)
            if (Object* input = relation->resolve(element))
                input->registerObserver(relation, DEValueChanged, DEOperateAction);
    return 0;
}

int DELinkOutputAttribute(sDEObject* relation, int name)
{
    DE_REQUIRE(relation, -1);
    if (AttributeVector* attribute = relation->findAttribute(name))
        for (AttributeInfo& element : *attribute)
            if (Object* output = relation->resolve(element)) {
                output->registerObserver(relation, DEActivityChanged, DEUpdateActivityAction);
                output->registerObserver(relation, DEOutputOf, DENoAction);
            }
    return 0;
}
