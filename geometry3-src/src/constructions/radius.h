// A radius, which is a number or the length of a segment or vector.
#pragma once

#include "frame/construction.h"

namespace de {

// What stands behind a radius, or `length`, which then takes the length; null without one.
sMKReal* radiusOf(sDEObject* object, const Real& length);

// Answers get_objects_on for in_center and in_radius: when the radius is the segment from the centre to a point, this
// point lies on the circle or sphere; on a circle in in_plane only when the segment lies in the plane.
int listEndOfRadius(sDEObject* relation, sDEObjectStream& stream);

} // namespace de
