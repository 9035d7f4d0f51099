// A point gets another definition: one that is clicked takes its place in the figure, with its name, its looks and all
// that was built on it.

#include "offers.h"

using namespace names;

namespace de {

namespace {

// A circle is seen from the side of a plane that holds it. It must not turn over when a point enters or leaves one.
void keepSidesOfConics(sDEObject* document)
{
    for (sDEObject* conic : membersOf(document, conic3)) {
        if (sDEObject* relation = DEGetControllingRelation(conic)) DEProcessMessage(relation, keep_side, nullptr);
    }
}

// The relation gives up the object. One that makes two points keeps the other, and gets a hidden one, which is
// returned, in its place.
sDEObject* release(sDEObject* relation, sDEObject* object)
{
    Objects points = elementsOf(relation, out_points);
    if (points.size() != 2) {
        DEDestroyObject(relation);
        return nullptr;
    }
    sDEObject* substitute = DECreateObject(point3, DEGetOwner(object), nullptr);
    setState(substitute, DENoDisplay);
    points[points[0] == object ? 0 : 1] = substitute;
    setElements(relation, out_points, points);
    DEUnregisterObserverInSubject(relation, object);
    DEProcessMessage(relation, create_links, nullptr);
    resume(relation);
    return substitute;
}

// What was built on a crossing stays there when another point comes to lie on it, and also when that goes again.
void keepBeside(sDEObject* crossing, sDEObject* point)
{
    Objects later = elementsOf(crossing, later_points);
    if (std::ranges::count(later, point)) return;
    later.push_back(point);
    setElements(crossing, later_points, later);
}

// The successor gets the name, the looks, the animation and the dependents of an object, which then goes.
void replace(sDEObject* former, sDEObject* successor)
{
    sDEObject *name = getNameLabel(former), *otherName = getNameLabel(successor);
    if (name && otherName) {
        if (isHiddenLayer(DEGetAttributeElement(name, graphic_layers, 0))) std::swap(name, otherName);
        addName(name, otherName);
        DEDestroyObject(DEGetControllingRelation(otherName));
        DEDestroyObject(otherName);
    }
    DEGraphicAttributesInfo looks;
    if (DEProcessMessage(former, get_graphic_attributes_info, &looks) > 0)
        DEProcessMessage(successor, set_graphic_attributes_info, &looks);
    if (const Objects animations = membersOf(former, animation_data); !animations.empty()) {
        for (sDEObject* own : membersOf(successor, animation_data)) DEDestroyObject(own);
        DESetOwner(animations.front(), successor);
    }
    DEAssignID(successor);
    DERedirectAllLinks(former, successor);
    DEDestroyObject(former);
    DEScheduleUpdateLinks(successor);
    notifyValueChanged(successor);
}

bool isKnownOn(sDEObject* point, sDEObject* curve)
{
    Objects known;
    DEObjectStreamToVector stream(known);
    DEProcessMessage(curve, get_objects_on, &stream.stream);
    return std::ranges::count(known, point) || DEProcessMessage(point, does_belong_to, curve) == 1;
}

// Whether it is a point that the relation would not make a second time.
bool isKnownTo(sDEObject* relation, sDEObject* point)
{
    return std::ranges::all_of(inputsOf(relation), [=](sDEObject* curve) { return isKnownOn(point, curve); });
}

} // namespace

void resume(sDEObject* relation)
{
    setState(relation, DENoOperate, false);
    DEScheduleOperate(relation);
}

void leaveOutFollowers(sDEObject* point, DEPickVector& picks)
{
    const ObjectSet followers = withOutputs({&point, 1});
    const auto isAmongThem = [&](const DEPickInfo& entry) {
        return std::ranges::any_of(entry.objects, [&](sDEObject* one) { return one && followers.contains(one); });
    };
    picks.count -= static_cast<int>(std::ranges::remove_if(entriesOf(&picks), isAmongThem).size());
}

Objects redefine(Document& document, sDEObject* former, sDEObject* successor, const Objects& suspended)
{
    for (sDEObject* relation : suspended) resume(relation);
    DEProcessTasks(0); // the figure as it was without the preview
    Objects crossings = membersOf(document.object), substitutes;
    std::erase_if(crossings, [&](sDEObject* one) {
        return DEGetAttributeSize(one, out_points) != 2 || isKnownTo(one, former) || isKnownTo(one, successor);
    });
    keepSidesOfConics(document.object);
    for (sDEObject* relation : suspended)
        if (sDEObject* substitute = release(relation, former)) substitutes.push_back(substitute);
    replace(former, successor);
    for (sDEObject* crossing : crossings)
        if (isKnownTo(crossing, successor)) keepBeside(crossing, successor);
    DEProcessTasks(0);
    return substitutes;
}

} // namespace de
