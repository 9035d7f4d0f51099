// What somebody finds on a page, and what every page has.

#include "members.h"

#include "zyvde-geometry3.h"
#include "zyvde-interface-names.h"

#include <algorithm>

using namespace names;

namespace de {

bool areEqual(sDEObject* a, sDEObject* b)
{
    return isA(a, point3) ? mk().MKArePointsEqual3(handleOf<sMKPoint3>(a), handleOf<sMKPoint3>(b)) == 1
                          : mk().MKArePlanesEqual3(handleOf<sMKPlane3>(a), handleOf<sMKPlane3>(b)) == 1;
}

bool canBeSeen(sDEObject* object)
{
    return isA(object, widget) || (isA(object, gobject) && !isA(object, gstyle) && !hasState(object, DENoDisplay));
}

bool canBeSelected(sDEObject* object)
{
    return isA(object, widget) || (canBeSeen(object) && !hasState(object, DENoPicking) &&
                                   !isHiddenLayer(DEGetAttributeElement(object, graphic_layers, 0)));
}

bool marksCut(sDEObject* point)
{
    return hasState(point, DENoDisplay) && !DEGetControllingRelation(point) &&
           std::ranges::any_of(usersOf(point), [&](sDEObject* user) {
               return isA(user, polynet_intersection_with_visible_half_space3) &&
                      DEGetAttributeElement(user, in_point, 0) == point;
           });
}

bool belongsToPage(sDEObject* object)
{
    sDEObject* relation = DEGetControllingRelation(object);
    if (!relation) return (isA(object, point3) && !marksCut(object)) || isA(object, plane3);
    // Nobody can move the tips of the axes.
    return isA(object, vector3) && std::ranges::any_of(inputsOf(relation), [](sDEObject* tip) {
               return hasState(tip, DENoDisplay) && !DEGetControllingRelation(tip);
           });
}

bool isAxis(sDEObject* object)
{
    return isA(object, vector3) && belongsToPage(object);
}

} // namespace de
