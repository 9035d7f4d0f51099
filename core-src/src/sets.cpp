// Sets of objects, and walks along the links of a construction.
#include "sets.h"

#include <algorithm>

using namespace de;

// Oldest object first.
const std::vector<sDEObject*>& sDEObjectSet::sorted()
{
    if (order_.size() != ages_.size()) {
        std::vector<std::pair<uint64_t, Object*>> byAge;
        for (const auto& [object, age] : ages_) byAge.emplace_back(age, object);
        std::ranges::sort(byAge);
        order_.clear();
        for (const auto& [age, object] : byAge) order_.push_back(object);
    }
    return order_;
}

bool sDEObjectSet::insert(Object* object)
{
    if (!ages_.try_emplace(object, object->serial).second) return false;
    order_.clear();
    return true;
}

bool sDEObjectSet::remove(Object* object)
{
    if (!ages_.erase(object)) return false;
    order_.clear();
    return true;
}

void sDEObjectSet::clear()
{
    ages_.clear();
    order_.clear();
}

namespace {

struct LinkKind {
    int event;
    int action;
};
constexpr LinkKind input{DEValueChanged, DEOperateAction};
constexpr LinkKind output{DEOutputOf, DENoAction};
constexpr LinkKind none{0, 0};

// Follows links of one kind to subjects and of another kind to observers: one step, or as far as they lead. With an
// owner only its members stay in the set.
int extendSet(sDEObjectSet* set, LinkKind toSubjects, LinkKind toObservers, bool recursive, const Object* owner)
{
    DE_REQUIRE(set, -1);
    std::vector<Object*> work = set->sorted();
    const auto addNeighbours = [&](const Object* object) {
        for (const LinkInfo& link : object->subjects())
            if (link.is(toSubjects.event, toSubjects.action)) work.push_back(link.other());
        for (const LinkInfo& link : object->observers())
            if (link.is(toObservers.event, toObservers.action)) work.push_back(link.other());
    };
    if (!recursive)
        for (size_t i = 0, count = work.size(); i < count; ++i) addNeighbours(work[i]);
    set->clear();
    const uint64_t walk = nextWalk();
    for (size_t i = 0; i < work.size(); ++i) {
        Object* object = work[i];
        if (object->visited == walk || (owner && object->owner != owner)) continue;
        object->visited = walk;
        set->insert(object);
        if (recursive) addNeighbours(object);
    }
    return set->size();
}

Object* findControllingRelation(const Object* object, bool superseded)
{
    if (object)
        for (const LinkInfo& link : object->observers())
            if (isOutputLink(link) && link.other()->has(DENoOperate) == superseded) return link.other();
    return nullptr;
}

} // namespace

// ------------------------------------------------------------------------------------------------ exported

sDEObjectSet* DECreateObjectSet()
{
    return new sDEObjectSet;
}

int DEDestroyObjectSet(sDEObjectSet* set)
{
    DE_REQUIRE(set, -1);
    delete set;
    return 0;
}

int DEInsertObjectInSet(sDEObjectSet* set, sDEObject* object)
{
    DE_REQUIRE(set && object, -1);
    return set->insert(object);
}

int DERemoveObjectFromSet(sDEObjectSet* set, sDEObject* object)
{
    DE_REQUIRE(set && object, -1);
    return set->remove(object);
}

int DEIsObjectInSet(sDEObjectSet* set, sDEObject* object)
{
    DE_REQUIRE(set && object, -1);
    return set->contains(object);
}

int DEGetObjectsInSet(sDEObjectSet* set, sDEObjectStream* stream)
{
    DE_REQUIRE(set && stream, -1);
    const std::vector<Object*> objects = set->sorted();
    for (Object* object : objects) stream->process(stream->context, object);
    return static_cast<int>(objects.size());
}

int DEExtendSetToInputs(sDEObjectSet* set, bool recursive, sDEObject* owner)
{
    return extendSet(set, input, output, recursive, owner);
}

int DEExtendSetToRelationOutputs(sDEObjectSet* set)
{
    return extendSet(set, output, none, true, nullptr);
}

int DEExtendSetToOutputs(sDEObjectSet* set)
{
    return extendSet(set, output, input, true, nullptr);
}

sDEObject* DEGetControllingRelation(sDEObject* object)
{
    return findControllingRelation(object, false);
}

sDEObject* DEGetRedefinedControllingRelation(sDEObject* object)
{
    return findControllingRelation(object, true);
}
