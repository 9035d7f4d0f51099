// Planes, lines and circles that are turned as their inputs say (see Orientation).
#pragma once

#include "frame/construction.h"
#include "places/vectors.h"

namespace de {

inline Vec directionOf(sMKLine3* line)
{
    double coordinates[6] = {};
    mk().MKGetLineDoubleCoordinates3(line, coordinates);
    return -vec(coordinates); // the kernel counts from the second point to the first
}
inline Vec normalOf(sMKPlane3* plane)
{
    double coordinates[4] = {};
    mk().MKGetPlaneDoubleCoordinates3(plane, coordinates);
    return vec(coordinates);
}

// `choose()` lets the kernel choose the side of the plane.
template <class Choose>
int buildPlane(sMKPoint3* point, const Vec& normal, sMKPlane3* plane, Orientation& own, Choose choose)
{
    return own.apply(
        choose, [&] { return dot(normalOf(plane), normal); },
        [&](int direction) {
            return mk().MKGetPlaneByPointAndNormal3(point, (direction * normal).homogeneous().data(),
                                                    own.follow(direction * normal), plane);
        });
}

inline int planeAcrossLine(sMKLine3* line, sMKPoint3* point, sMKPlane3* plane, Orientation& own)
{
    return buildPlane(point, directionOf(line), plane, own,
                      [=] { return mk().MKGetPlanePerpendicularToLineByPoint3(line, point, plane); });
}

// Seen on the way from the first centre to the second.
inline int circleOfSpheres(sMKQuadric3* a, sMKQuadric3* b, sMKConic3* circle, sMKPlane3* plane, Orientation& own)
{
    double from[5] = {}, to[5] = {};
    mk().MKGetSphereDoubleCoordinates3(a, from);
    mk().MKGetSphereDoubleCoordinates3(b, to);
    const Vec way = vec(to) - vec(from);
    const int built = own.apply(
        [=] { return mk().MKGetCircleByTwoSpheres3(a, b, circle) > 0 && mk().MKGetPlaneOfConic3(circle, plane) > 0; },
        [=] { return dot(normalOf(plane), way); },
        [&](int direction) {
            return mk().MKGetDirectedCircleByTwoSpheres3(a, b, direction, own.follow(direction * way), circle);
        });
    return built > 0 && mk().MKGetPlaneOfConic3(circle, plane) > 0;
}

} // namespace de
