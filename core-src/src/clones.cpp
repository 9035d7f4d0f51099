// Copies of groups of objects. References between the originals become references between the copies; references to
// objects outside the group are shared.
#include "sets.h"
#include "tasks.h"

#include <algorithm>

namespace de {

// Maps originals to their copies. The vector keeps the order and the map holds positions in it,
// which stay valid when the vector grows. The table doesn't own the objects.
class CloneTable {
  public:
    Object* find(Object* source) const
    {
        const auto place = places_.find(source);
        return place == places_.end() ? nullptr : entries_[place->second].clone;
    }
    void set(Object* source, Object* clone)
    {
        // The current size is the position that a new entry is about to take. A known source keeps
        // its place and only changes its copy.
        const auto [place, isNew] = places_.try_emplace(source, entries_.size());
        if (isNew)
            entries_.push_back({source, clone});
        else
            entries_[place->second].clone = clone;
    }

    struct Entry {
        Object* source;
        Object* clone;
    };
    const std::vector<Entry>& entries() const { return entries_; }

  private:
    std::vector<Entry> entries_; // in the order in which the copies were made
    std::unordered_map<Object*, size_t> places_;
};

namespace {

bool cloneObjects(sDEObjectSet& set, CloneTable& table, Object* owner, bool keepIds)
{
    const std::vector<Object*> sources = set.sorted();
    // A copy inside its original would have to hold itself.
    if (owner && std::ranges::any_of(sources, [=](const Object* source) { return owner->isInside(source); }))
        return false;
    // The table may hold entries from earlier calls. Only the copies made from here on still need
    // their attributes.
    const size_t known = table.entries().size();
    for (Object* source : sources)
        if (!Object::clone(source, table, owner, keepIds)) return false;
    // Attributes wait until all copies exist, since a reference may lead to an object that is
    // copied later than its holder.
    for (size_t i = known; i < table.entries().size(); ++i)
        table.entries()[i].clone->cloneAttributes(table, table.entries()[i].source);
    // Goes through the whole table, including entries from earlier calls.
    for (const CloneTable::Entry& entry : table.entries()) Tasks.insertTask({entry.clone, UpdateLinksTask});
    return true;
}

} // namespace
} // namespace de

using namespace de;

sDEObject* sDEObject::clone(Object* source, CloneTable& table, Object* owner, bool keepIds)
{
    // An object can be reached twice, as a source itself and as a member of another source. The
    // first copy serves both, as does one entered beforehand by DESetClone.
    if (Object* known = table.find(source)) return known;
    Object* clone = create(source->info->id, owner, nullptr);
    if (!clone) return nullptr;
    // Entered before the members are copied, so an owner stands before its new member copies in
    // the table.
    table.set(source, clone);
    for (const LinkInfo& member : source->getMembers()) Object::clone(member.other(), table, clone, keepIds);
    clone->send(names::copy_value, source);
    if (keepIds) clone->setID(source->id);
    return clone;
}

void sDEObject::cloneAttributes(CloneTable& table, Object* source)
{
    for (AttributeVector* original = source->attributes; original; original = original->next) {
        Attribute copy(AttributeVector::create(this, original->name, original->count));
        for (int i = 0; i < original->count; ++i) {
            AttributeInfo& element = original->begin()[i];
            // Resolves references that carry only an id, since the table can only be searched by
            // pointer.
            Object* referred = source->resolve(element);
            Object* clone = referred ? table.find(referred) : nullptr;
            copy->begin()[i].refer(clone ? clone : referred);
            // The id of the original would name the wrong object once the reference leads to a
            // copy, so it becomes 0. Shared references keep theirs, and so do unresolved ones,
            // which can then still be looked up later.
            copy->begin()[i].id = clone ? 0 : element.id;
        }
        storeAttribute(std::move(copy));
    }
}

// ------------------------------------------------------------------------------------------------ exported

de::CloneTable* DECreateCloneTable()
{
    return new CloneTable;
}

int DEDestroyCloneTable(de::CloneTable* table)
{
    DE_REQUIRE(table, -1);
    // Only the table goes; the copies live on.
    delete table;
    return 0;
}

sDEObject* DEGetClone(de::CloneTable* table, sDEObject* source)
{
    return table && source ? table->find(source) : nullptr;
}

int DESetClone(de::CloneTable* table, sDEObject* source, sDEObject* clone)
{
    DE_REQUIRE(table && source && clone, -1);
    table->set(source, clone);
    return 0;
}

int DEGetAllClones(de::CloneTable* table, sDEObjectStream* stream)
{
    DE_REQUIRE(table && stream, -1);
    // Works on a copy of the list, because a callback may add entries to the table and make the
    // vector move.
    const std::vector<CloneTable::Entry> entries = table->entries();
    for (const CloneTable::Entry& entry : entries) stream->process(stream->context, entry.clone);
    return static_cast<int>(entries.size());
}

int DECloneObjects(sDEObjectSet* set, de::CloneTable* table, sDEObject* owner, int keepIds)
{
    DE_REQUIRE(set && table, -1);
    return cloneObjects(*set, *table, owner, keepIds) ? 0 : -1;
}
