// A click on a corner or an edge takes the whole figure. The part itself is shown, and a letter that is typed there
// names it.

#include "construction.h"

#include "editing/faces.h"

using namespace names;

namespace de {

DEPickInfo Document::findPart(sDEObject* figure, DEPickType type, DEPickVector ray)
{
    DEPickInfo part{type, 0, {figure}, {}, 0, 0};
    ray.count = ray.capacity = 1;
    ray.entries = &part;
    const bool isFound =
        figure && ray.rayValid && isA(getActiveView(), gview3) && createImplicitObjects(ray, 0) && part.implicit[0];
    if (!isFound) return {};
    putOnVisibleLayer(part.implicit[0]);
    return part;
}

sDEObject* Document::takeClickedPart()
{
    sDEObject* figure = labelTarget;
    DEPickInfo part = clickedPart == DEPickNothing ? DEPickInfo{} : findPart(figure, clickedPart, lastPickVector);
    sDEObject* taken = part.implicit[0];
    if (!taken) return nullptr;
    sDEObject* existing = findExistingDouble(taken);
    const bool wasShown = existing && !hasState(existing, DENoDisplay); // and not only there to carry a point
    if (part.type == DEPickEdge && !wasShown) inheritEdges(figure, existing ? existing : taken);
    if (existing) {
        destroyImplicitObjects(part);
        bringIntoSight(existing);
        return existing;
    }
    for (sDEObject* made : part.implicit) {
        if (!made) continue;
        DEAssignID(made);
        DEScheduleUpdateActivity(made);
    }
    insertInDocumentSet(DEPulsingSet, taken);
    return taken;
}

} // namespace de
