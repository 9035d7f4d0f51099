// Points that a copy cuts loose would leave the plane that they had in common, and a polygon on them would vanish at
// the first drag of a corner. So a hidden plane comes along, on which they stay. It is fixed when they stood on the
// ground. Otherwise it hangs on a hidden point, and who moves that one moves them all.
#pragma once

#include "zyvde-objects.h"

#include <list>
#include <map>

namespace de {

class CommonPlanes {
  public:
    // The copied objects, and the points that are cut loose.
    CommonPlanes(sDEObject* document, const Objects& copied, const ObjectSet& loose);

    // The plane on which a point stays, behind the objects that it is built from. Null for a point that can go
    // anywhere.
    using Plane = std::vector<OwnedObject>;
    const Plane* planeOf(sDEObject* point) const;
    // By which the point can be dragged.
    OwnedObject makeFreeRelation(sDEObject* point) const;

  private:
    const Plane* findPlane(sDEObject* document, const Objects& points);

    std::list<Plane> planes_;
    std::map<sDEObject*, const Plane*> planeOf_;
};

} // namespace de
