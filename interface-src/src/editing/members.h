// What the members of a document are to its user, and which go together.
#pragma once

#include "zyvde-class.h"

namespace de {

// For two points or two planes.
bool areEqual(sDEObject* a, sDEObject* b);

// Whether the user can find it on the page, and then whether it is picked there unless hidden objects are shown.
bool canBeSeen(sDEObject* object);
bool canBeSelected(sDEObject* object);

// The ground, the origin and the axes, which every page has. They are copied only for what is built on them, and are
// hidden in place of deleted.
bool belongsToPage(sDEObject* object);
bool isAxis(sDEObject* object); // one of the arrows there
// A hidden point that a cut keeps on the side of the part that is left.
bool marksCut(sDEObject* point);

// The kernel's value of a defined object.
template <class Handle> Handle* handleOf(sDEObject* object)
{
    return isDefined(object) ? getMKHandle<Handle>(object) : nullptr;
}

// All that goes when the objects are deleted: what can't exist without them, and what is there for them alone.
ObjectSet withAllThatGoes(const Objects& objects);
DE_EXPORT int deleteObjects(sDEObject* owner, const Objects& objects);
DE_EXPORT int deleteObject(sDEObject* object);

} // namespace de
