// macro, a construction that can be applied again, and macro_instance, which applies one. An attribute of the instance
// that is named like a member of the macro holds the object that takes the member's place. Once it is active, the
// instance clones all other members into itself.

#include "zyvde-class.h"

#include "zyvde-base.h"

#include <cstdio>
#include <set>

using namespace names;

namespace de {

namespace {

struct Instance {
    bool cloned = false;
    Instance() = default;
    Instance(const Instance&) {}
    Instance& operator=(const Instance&) { return *this; }
};

sDEObject* macroOf(sDEObject* instance)
{
    return DELookupAttributeElement(instance, in_macro, 0, 0, macro);
}

// Calls `visit` with each member of the macro that has a substitute, and the substitute. False when an attribute names
// no member.
template <class Visit> bool forEachSubstitute(sDEObject* instance, sDEObject* from, Visit visit)
{
    std::vector<int> attributes;
    DEGetAttributeNames(instance, DEIntegerStreamToVector(attributes));
    for (const int name : attributes) {
        if (name == in_macro) continue;
        sDEObject* member = DEGetMemberByID(from, name);
        if (!member) return false;
        if (sDEObject* substitute = DEGetAttributeElement(instance, name, 0)) visit(member, substitute);
    }
    return true;
}

int link(sDEObject* instance)
{
    sDEObject* from = macroOf(instance);
    const auto follow = [&](const sDEObject* member, sDEObject* substitute) {
        if (hasState(member, DEMacroOut))
            DERegisterObserverInSubject(instance, substitute, DEActivityChanged, DEUpdateActivityAction);
    };
    return !from || forEachSubstitute(instance, from, follow) ? passOn : -1;
}

// ---------------------------------------------------------------------------------------------- ids of the clones

bool isInside(const sDEObject* object, const sDEObject* container)
{
    while (object && object != container) object = DEGetOwner(object);
    return object;
}

// The ids by which the members of an object refer to others outside of the instance.
void collectOutsideIds(sDEObject* object, const sDEObject* instance, std::set<int>& ids)
{
    for (sDEObject* member : membersOf(object)) {
        std::vector<int> attributes;
        DEGetAttributeNames(member, DEIntegerStreamToVector(attributes));
        for (const int name : attributes)
            for (int i = 0; i < DEGetAttributeSize(member, name); ++i) {
                sDEObject* element = DEGetAttributeElement(member, name, i);
                if (!element || isInside(element, instance)) continue;
                DEAssignID(element);
                ids.insert(DEGetID(element));
            }
        collectOutsideIds(member, instance, ids);
    }
}

// A file refers to an object by its id, which is looked up from the nearest owner on. A clone that has the id of an
// object outside would be taken for that object.
void giveWayToIds(sDEObject* object, const std::set<int>& ids)
{
    for (sDEObject* member : membersOf(object)) {
        if (DEGetID(member) && ids.contains(DEGetID(member)))
            for (int id = std::min(*ids.begin(), 0) - 1; !DEAssignSpecificID(member, id);) --id;
        giveWayToIds(member, ids);
    }
}

// ---------------------------------------------------------------------------------------------- cloning

int countObjects(sDEObject* object)
{
    int count = 1;
    for (sDEObject* member : membersOf(object)) count += countObjects(member);
    return count;
}

// A macro may apply others. It would never end if it applied itself, and each level can multiply its size.
bool mayApply(sDEObject* instance, sDEObject* applied)
{
    constexpr int most_objects = 2000;
    sDEObject* outermost = nullptr;
    for (sDEObject* owner = DEGetOwner(instance); owner; owner = DEGetOwner(owner)) {
        const bool isInstance = isA(owner, macro_instance);
        if (owner == applied || (isInstance && macroOf(owner) == applied)) return false;
        if (isInstance || isA(owner, macro)) outermost = owner;
    }
    return !outermost || countObjects(outermost) + countObjects(applied) <= most_objects;
}

int clone(sDEObject* instance, Instance& rep)
{
    sDEObject* from = macroOf(instance);
    if (rep.cloned || !from || !hasState(instance, DEActive)) return 0;
    if (!mayApply(instance, from)) {
        warnOfDamage(instance, L"applies a macro within itself, or makes one too large.");
        return 0;
    }
    de::CloneTable* table = DECreateCloneTable();
    const auto replace = [&](sDEObject* member, sDEObject* substitute) { DESetClone(table, member, substitute); };
    if (forEachSubstitute(instance, from, replace)) {
        DECloneObjects(ObjectSet(membersOf(from)), table, instance, 1);
        rep.cloned = true;

        std::set<int> ids;
        collectOutsideIds(instance, instance, ids);
        if (!ids.empty()) giveWayToIds(instance, ids);
    }
    DEDestroyCloneTable(table);
    return 0;
}

// The members carry the construction from now on, also when they came from a file; the instance only holds them.
int memberAdded(sDEObject* instance, Instance& rep, const sDEObject&)
{
    rep.cloned = true;
    DESetObjectStateBits(instance, DEActive | DEInactivable, DEInactivable);
    std::fputs("Member added in macro instance\n", stderr);
    return passOn;
}

const Class<> macro_class{.id = macro, .messages = {{query_accept_member, 1}}};

const Class<Instance> macro_instance_class{
    .id = macro_instance,
    .messages = {{create_links, link},
                 {notify_activity_changed, clone},
                 {notify_member_added, memberAdded},
                 {query_accept_attribute, 1},
                 {query_accept_member, 1}},
};

} // namespace

DE_REGISTRATION(Macro, macro_class)
DE_REGISTRATION(MacroInstance, macro_instance_class)

} // namespace de
