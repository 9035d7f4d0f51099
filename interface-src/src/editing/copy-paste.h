// Objects of a document on their way through a clipboard, and out of the document. None of these functions clears or
// flushes a clipboard or marks a step for undo: that is up to the caller.
#pragma once

#include "zyvde-class.h"
#include "zyvde-commands.h"
#include "zyvde-objects.h"

#include <string>
#include <utility>

namespace de {

// ---------------------------------------------------------------------------------------------- copying

// All answer whether something was stored.
DE_EXPORT bool copyTextObjectToClipboard(const std::wstring& text, sDEObject* clipboard);
DE_EXPORT bool copyBitmapObjectToClipboard(sDEObject* bitmap, sDEObject* clipboard);
// The objects as a figure that can stand anywhere: with their constructions, but on points that are free.
DE_EXPORT bool copyDynamicObjects(sDEObject* document, const Objects& objects, sDEObject* clipboard);
// Just those of the objects that are members of the owner.
DE_EXPORT bool copyLayoutObjectsToClipboard(sDEObject* owner, const Objects& objects, sDEObject* clipboard);
// A page, or the page of a view, with all that it shows; without a target all pages.
DE_EXPORT bool copyDocumentObjectsToClipboard(sDEObject* document, sDEObject* target, sDEObject* clipboard);

// ---------------------------------------------------------------------------------------------- pasting

// Views go into the page, at (x, y) or with negative numbers into its middle. Pages go behind it, or in front of all
// when it is null. `first` receives the first view or page. After a failure the document is as it was.
DE_EXPORT bool pasteLayoutFromClipboard(sDEObject* document, sDEObject* page, sDEObject* clipboard, double x, double y,
                                        sDEObject** first = nullptr);
// What was copied together stays together: text boxes go onto the page, or with a figure to the page of the view that
// can show it. Boxes that come without a figure go where they are pasted, with plain numbers in another document. The
// pasted objects become the selection; `all` receives them with their constructions. After a failure the document is as
// it was.
DE_EXPORT bool pasteDynamicObjects(sDEObject* document, sDEObject* page, sDEObject* view, sDEObject* clipboard,
                                   Objects* all = nullptr);

// Takes the first element that fits out of the tree.
template <class Test> void removeElement(sDETreeRep& tree, Test fits)
{
    sDETreeRep** place = &tree.child;
    while (*place && !fits(**place)) place = &(*place)->next;
    if (const OwnedTree removed(*place); removed) *place = std::exchange(removed->next, nullptr);
}

// Has objects that were just read linked and computed.
void queueTasksOf(const Objects& members);

// The kernel's value of a defined object.
template <class Handle> Handle* handleOf(sDEObject* object)
{
    Handle* handle = nullptr;
    return isDefined(object) && DEProcessMessage(object, names::get_mk_handle, &handle) > 0 ? handle : nullptr;
}

// ---------------------------------------------------------------------------------------------- members.cpp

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

// ---------------------------------------------------------------------------------------------- deleting

// All that goes when the objects are deleted: what can't exist without them, and what is there for them alone.
ObjectSet withAllThatGoes(const Objects& objects);
DE_EXPORT int deleteObjects(sDEObject* owner, const Objects& objects);
DE_EXPORT int deleteObject(sDEObject* object);
// The solid that is hidden while the relation shows a part of it, or its net; null for all other relations.
sDEObject* solidReplacedBy(sDEObject* relation);

// ---------------------------------------------------------------------------------------------- live values

// A text keeps what it shows of objects that are lost or about to go, as plain words. The second does this for all
// texts that stay.
void writeOutLostValues(sDEObject* words, const ObjectSet& going);
void writeOutLostValues(const ObjectSet& going);
// The element of a copied text gets the words of its live items.
void addShownValues(sDEObject* words, sDETreeRep& element);

// ---------------------------------------------------------------------------------------------- placing

// Gives the pages the numbers 1, 2, 3 ... in this order.
void numberPages(const Objects& pages);
// To a place in centimetres of the page, which may be null, and on top of what is there.
DE_EXPORT int moveViewInPage(sDEObject* document, sDEObject* view, sDEObject* page, double x, double y, bool snap);
DE_EXPORT int moveWidgetInPage(sDEObject* document, sDEObject* widget, sDEObject* page, double x, double y, bool snap);

} // namespace de
