// Points that a copy cuts loose would leave the plane that they had in common, and a polygon on them would vanish at
// the first drag of a corner. So the plane goes with the copy, hidden, and they stay on it.
#pragma once

#include "zyvde-objects.h"

#include <map>

namespace de {

class CommonPlanes {
  public:
    // The copied objects, and the points that are cut loose.
    CommonPlanes(sDEObject* document, const Objects& copied, const ObjectSet& loose);

    // Null for a point that can go anywhere.
    sDEObject* planeOf(sDEObject* point) const;
    // By which the point can be dragged.
    OwnedObject makeFreeRelation(sDEObject* point) const;

  private:
    sDEObject* findPlane(sDEObject* document, const Objects& points);

    std::vector<OwnedObject> planes_;
    std::map<sDEObject*, sDEObject*> planeOf_;
};

} // namespace de
