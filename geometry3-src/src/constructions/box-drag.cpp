// Drags of a box with edges along the axes, which stands between two opposite corners.
//
// Every corner of such a box has each of its coordinates from one of the two points. Whichever corner the user drags,
// the points follow that give it the coordinates that change: x and y, or the height while Shift is held.

#include "constructions/drags.h"

using namespace names;

namespace de {

namespace {

// For each axis the point from which the dragged corner has its coordinate, 0 or 1.
struct Grabbed {
    int x, y, z;
};

sDEObject* pointOf(sDEObject* relation, int number)
{
    return inputOf(relation, {in_points, number});
}

// The places of the two points; false when one has none.
bool getCorners(sDEObject* relation, Vec (&corners)[2])
{
    for (int i = 0; i < 2; ++i) {
        sMKPoint3* point = getMKPoint3(pointOf(relation, i));
        const std::optional<Vec> place = point ? placeOf(point) : std::nullopt;
        if (!place) return false;
        corners[i] = *place;
    }
    return true;
}

// One of the points must be free to go along, and must not carry the other with it.
bool canMove(sDEObject* relation, const Grabbed& grabbed)
{
    bool can = false;
    for (int i = 0; i < 2; ++i) {
        sDEObject *point = pointOf(relation, i), *free = DEGetControllingRelation(point);
        if ((i == grabbed.x || i == grabbed.y) && isFreePointRelation(free)) {
            if (withOutputs({&point, 1}).contains(pointOf(relation, 1 - i))) return false;
            can = true;
        }
        can = can || (i == grabbed.z && isA<free_point_in_space3>(free));
    }
    return can;
}

int start(sDEObject* relation, const DEPickVector& ray, Grabbed& grabbed)
{
    Vec corners[2];
    if (!getCorners(relation, corners)) return 0;
    const std::optional<Vec> picked = pickCorner(relation, 0.5 * (corners[0] + corners[1]), ray);
    if (!picked) return 0;
    const auto nearest = [&](double Vec::*axis) {
        return std::fabs(corners[1].*axis - (*picked).*axis) < std::fabs(corners[0].*axis - (*picked).*axis) ? 1 : 0;
    };
    grabbed = {nearest(&Vec::x), nearest(&Vec::y), nearest(&Vec::z)};
    return canMove(relation, grabbed);
}

int follow(sDEObject* relation, const DEProcessManipulatorInput& input, const DEPickVector& ray, const Grabbed& grabbed)
{
    Vec corners[2];
    if (!getCorners(relation, corners)) return 0;
    const Vec dragged{corners[grabbed.x].x, corners[grabbed.y].y, corners[grabbed.z].z};
    if (input.event->modifiers & DE_MODIFIER_SHIFT) {
        sDEObject* free = DEGetControllingRelation(pointOf(relation, grabbed.z));
        const std::optional<Vec> place = placeOnLine(ray, dragged.x, dragged.y);
        if (!place || !isA<free_point_in_space3>(free)) return 0;
        Vec& moved = corners[grabbed.z];
        moveFreePoint(free, {moved.x, moved.y, place->z}, {0, 0, 1});
        showArrow(input, *place, {0, 0, 1});
        return 1;
    }
    // Seen from the side it goes sideways.
    const std::optional<Vec> place =
        isHorizontal(ray) ? placeBesideLine(ray, dragged.x, dragged.y) : placeAtHeight(ray, dragged.z);
    if (!place) return 0;
    corners[grabbed.x].x = place->x;
    corners[grabbed.y].y = place->y;
    for (int i = 0; i < 2; ++i) {
        sDEObject* free = DEGetControllingRelation(pointOf(relation, i));
        if ((i == grabbed.x || i == grabbed.y) && isFreePointRelation(free)) moveFreePoint(free, corners[i], {0, 0, 1});
    }
    return 1;
}

} // namespace

int dragBox(sDEObject* relation, DEProcessManipulatorInput& input)
{
    return followRay<Grabbed>(
        input, [&](const DEPickVector& ray, Grabbed& grabbed) { return start(relation, ray, grabbed); },
        [&](const DEPickVector& ray, const Grabbed& grabbed) { return follow(relation, input, ray, grabbed); });
}

} // namespace de
