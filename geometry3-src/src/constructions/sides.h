// The side from which a circle or conic through given points is seen. It decides in which direction a length is carried
// along the circle, where a stored place on it lies, and which of two intersection points comes first.
//
// When the conic is known to lie in a plane of the figure, it is seen from the same side as the plane. The plane is no
// input, and the queue may compute it after the conic. So the conic takes nothing else from the plane, and listens to
// it: when the plane has turned over, the conic is computed once more. It looks for its plane only after the figure was
// computed, when all conics find the same answers to their questions.
//
// Building or deleting a plane never turns a conic over. Where it would, the conic keeps the side that it had as a
// stored `orientation`, and follows no plane while it has one.
//
// Nor does pasting it or redefining a point. Whoever does that first sends the relation `keep_side`, with the tree of
// the copy if there is one. It, or the copy, gets an `orientation` on trial, which is dropped unless it is needed.
#pragma once

#include "frame/construction.h"
#include "places/vectors.h"

namespace de {

struct Side {
    Vec normal;              // of the plane that the conic follows; zero without one
    int orientation = 0;     // 1 or -1: seen as the kernel builds it or from behind, whatever the plane says
    bool isReversed = false; // it was last built from behind
    bool isOnTrial = false;  // the orientation, until the conic has found its planes

    // The planes that hold all inputs, oldest first. Valid until a construction changes.
    NotCopied<std::vector<sDEObject*>> planes;
    NotCopied<long long> asked{-1};

    // Births of planes. Those up to `known` were there when the conic got its side; -1 until it is first computed.
    NotCopied<long long> known{-1}, followed{-1};

    // Looks which way the plane is turned now, unless a construction has changed.
    bool follow(sDEObject* relation);
    bool isOpposite(sMKPlane3* plane) const;
};

int lookForPlanes(sDEObject* relation, Side& side, const Construction& construction);
int turnWithPlane(sDEObject* relation, Side& side, const Construction& construction);
int keepSide(sDEObject* relation, Side& side, const Construction& construction, sDETreeRep* copy);
bool writeOrientation(sDEObject* relation, Side& side, const Construction& construction, std::wstring& text);
bool readOrientation(sDEObject* relation, Side& side, const wchar_t* text);

// The class of a conic with a side, with data that is derived from Side.
template <class Rep> Class<Rep, Construction> seenFromASide()
{
    return {.id = 0,
            .stored = {{names::orientation, writeOrientation, readOrientation}},
            .messages = {{names::update_activity, lookForPlanes},
                         {names::notify_subject_value_changed, turnWithPlane},
                         {names::keep_side, keepSide}}};
}

// `build(conic)` answers as the kernel does, `buildInPlane(plane, conic)` gives the same conic seen as the plane is.
template <class Build, class BuildInPlane>
int buildOnSide(DEConic3Info& out, Side& side, const Run& run, Build build, BuildInPlane buildInPlane)
{
    if (side.known.value < 0) side.known.value = DEGetChangeCount();
    side.follow(run.relation);
    if (build(out.conic) <= 0 || mk().MKGetPlaneOfConic3(out.conic, out.plane) <= 0) return 0;
    side.isReversed = side.orientation ? side.orientation < 0 : side.isOpposite(out.plane);
    if (!side.isReversed) return 1;
    double coordinates[4];
    if (mk().MKGetPlaneDoubleCoordinates3(out.plane, coordinates) < 0) return 0;
    for (double& x : coordinates) x = -x;
    return mk().MKSetPlaneDoubleCoordinates3(coordinates, out.plane) >= 0 && buildInPlane(out.plane, out.conic) > 0;
}

} // namespace de
