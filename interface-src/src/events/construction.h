// What the parts of the document that deal with a construction in progress have in common.
#pragma once

#include "document/document.h"

#include "zyvde-class.h"
#include "zyvde-vectors.h"

namespace de {

// Lets a relation that a redefinition has switched off compute again.
void resume(sDEObject* relation);

// For its lifetime traces record nothing: the figure moves by undo or as a preview, and nobody moved it.
class RestingTraces : Uncopied {
  public:
    explicit RestingTraces(const Document& document);
    ~RestingTraces();

  private:
    Objects relations_;
};

// Whether the user can move it in space, on a curve or on a surface. Points on loci don't count.
bool isFreePoint(sDEObject* point);

// Points that are no farther apart look like one, in centimetres.
inline constexpr double same_place = 0.3;

// Whether it is bounded by edges, which can be pointed at by themselves.
bool hasEdges(sDEObject* object);

// Nothing for anything but a point.
std::optional<Vec> placeOfPoint(sDEObject* point);
std::optional<Vec> middleOf(sDEObject* figure);
// The height of a level polygon or circle.
std::optional<double> levelOf(sDEObject* figure);

// The place of an object that the pointer is at.
std::optional<Vec> getPointFromPickingRay(sDEObject* object, const DEPickVector& picks);

// From the ray to the place, at a right angle.
Vec aside(const DEPickVector& ray, const Vec& place);
// Moves the ray aside until it goes through the place.
void aimAt(const Vec& place, DEPickVector& ray);

// Whether a dot at the place would lie under the pointer.
bool isAt(const Vec& place, const DEPickVector& picks, sDEObject* view);

// Its label, still without text. Null where it can't have one.
sDEObject* makeName(Document& document, sDEObject* named);
// Two points have become one, which is called by the names of both.
void addName(sDEObject* label, sDEObject* other);

// The ids of the objects that the clicks of a construction have made, from the words in which undo keeps them.
std::vector<int> clickedIds(const wchar_t* description);
size_t countClicks(const wchar_t* description);

// redefinition.cpp: A point that is being redefined comes along with the pointer, and so does all that hangs on it. The
// point can't lie on any of that.
void leaveOutFollowers(sDEObject* point, DEPickVector& picks);
// The successor takes the place of a point whose relations were suspended for the preview. Returned is what takes its
// place in those.
Objects redefine(Document& document, sDEObject* former, sDEObject* successor, const Objects& suspended);

// results.cpp: What was made since the last click goes onto the page. Of two intersections only the picked one shows,
// and a solid that was cut or opened gives way to the result, which looks like it.
void arrangeResults(Document& document, bool isComplete);
// Who clicks where two lines meet doesn't know that their point was hidden.
void showCrossings(Document& document);
// What was to be constructed exists already. It pulses where it is. Only a label that was out of sight comes to the
// pointer.
void showExisting(Document& document, Objects existing, bool madeNothing);

// Moves the new point in space.
void putInAir(const DEPickInfo& air, const Vec& place); // new-points.cpp

// Whether objects were made for this entry that nobody has taken.
inline bool hasImplicitObjects(const DEPickInfo& entry)
{
    return entry.implicit[0] && entry.implicit[0] != entry.objects[0];
}
void destroyImplicitObjects(DEPickInfo& entry);

} // namespace de
