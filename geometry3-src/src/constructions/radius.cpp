/*
 * Turns whatever serves as a radius into a real for the kernel, and, by reading relations instead
 * of values, finds the end of a segment that its use as a radius puts on the circle or sphere.
 */
#include "constructions/radius.h"

#include "places/subsets.h"

using namespace names;

namespace de {

sMKReal* radiusOf(sDEObject* object, const Real& length)
{
    DESubline3Info part{};
    if (isFinite(object)) return getMKHandle<sMKReal>(object);
    if (!getSubline3Info(object, &part)) return nullptr;
    // A part that has shrunk to a point counts as measured with length 0; otherwise the kernel has
    // to answer more than 0.
    const bool isMeasured = isPointLike(part) ? mk().MKSetRealDoubleValue(0, length) >= 0
                                              : mk().MKGetLengthOfSubline3(part.line, part.subset, length) > 0;
    return isMeasured ? static_cast<sMKReal*>(length) : nullptr;
}

int listEndOfRadius(sDEObject* relation, sDEObjectStream& stream)
{
    sDEObject *center = inputOf(relation, {in_center, 0}), *radius = inputOf(relation, {in_radius, 0});
    const bool isFlat = DEGetAttributeSize(relation, in_plane) > 0;
    sDEObject* plane = isFlat ? inputOf(relation, {in_plane, 0}) : nullptr;
    if (!center || !radius || (isFlat && !plane)) return -1;
    sDEObject* segment = DEGetControllingRelation(radius);
    // Other radii have no two end points to compare: they list nothing and answer 0, while a
    // missing input answers -1.
    if (!isA<segment_by_two_points3>(segment)) return 0;
    if (plane && DEProcessMessage(radius, does_belong_to, plane) != 1) return 0;
    sDEObject *first = inputOf(segment, {in_points, 0}), *second = inputOf(segment, {in_points, 1});
    if (!first || !second) return -1;
    if (first == center || second == center) stream.process(stream.context, first == center ? second : first);
    return 0;
}

} // namespace de
