// The construction of a page in words.
#pragma once

#include "zyvde-objects.h"
#include "zyvde-tools.h"

namespace de {

// The object's id or, for the origin, the ground and the unit vectors that a document begins with, that of their name.
DE_EXPORT int historySpecificID(sDEObject* object);

// The construction of an object, even when a redefinition has switched it off for the moment.
sDEObject* historyRelation(sDEObject* object);

// Where a number is seen: its label. Other objects are seen themselves.
sDEObject* shownObject(sDEObject* object);

// The objects of the active page that a history speaks of, inputs before what is built on them.
struct HistoryList {
    Objects objects;
    ObjectSet synthetic; // objects whose free points were left out

    HistoryList(sDEObject* document, bool withSyntheticFilter);
};

// The markup of all entries, and that of the inputs of one object, which is empty when it has none.
std::wstring historyText(sDEObject* document, const DEHistoryValues& options);
std::wstring parentListText(sDEObject* object, const DEHistoryValues& options);

} // namespace de
