// Whether a computed point lies on the part of a line, plane, conic or quadric that an object covers, and what stands
// for a segment or vector that is reduced to a point. The parameters are working values of the caller.
#pragma once

#include "places/vectors.h"
#include "zyvde-class.h"
#include "zyvde-geometry3.h"

namespace de {

// 1 when it does, 0 when not, -1 on failure.
inline int isInside(sMKPoint3* point, const DESubline3Info& line, const LineParameter3& parameter)
{
    if (!line.subset) return 1;
    const int found = mk().MKGetParameterFromLinePoint3(point, line.line, parameter);
    return found <= 0 ? -1 : mk().MKIsParameterInLineSubset3(parameter, line.line, line.subset);
}

inline int isInside(sMKPoint3* point, const DESubplane3Info& plane, const PlaneParameter3& parameter)
{
    if (!plane.subset) return 1;
    const int found = mk().MKGetParameterFromPlanePoint3(point, plane.plane, parameter);
    return found <= 0 ? -1 : mk().MKIsParameterInPlaneSubset3(parameter, plane.plane, plane.subset);
}

inline int isInside(sMKPoint3* point, const DESubconic3Info& conic, const ConicParameter3& parameter)
{
    if (!conic.subset) return 1;
    const int found = mk().MKGetParameterFromConicPoint3(point, conic.conic, parameter); // none at infinity
    return found <= 0 ? found : mk().MKIsParameterInConicSubset3(parameter, conic.conic, conic.subset);
}

// Along the axis of a cone or of a cylinder with ends, between the planes that are parallel to its base and lead
// through the ends of the axis.
struct Height {
    Vec normal, start, way;

    // The part of the height at which a place lies: from 0 to 1 on what is drawn.
    double of(const Vec& place) const { return dot(normal, place - start) / dot(normal, way); }
};

inline std::optional<Height> heightOf(const DEQuadric3Info& quadric, sMKPoint3* start, sMKPoint3* end)
{
    double base[4];
    if ((quadric.type != DECone && quadric.type != DEBoundedCylinder) ||
        mk().MKGetPlaneDoubleCoordinates3(quadric.plane, base) < 0 ||
        mk().MKGetEndpointsOfSubline3(quadric.axis, quadric.subset, start, end) <= 0)
        return {};
    const auto bottom = placeOf(start), top = placeOf(end);
    return bottom && top ? std::optional(Height{vec(base), *bottom, *top - *bottom}) : std::nullopt;
}

// Both ends are included: a computed point may lie a hair beyond.
inline int isInside(sMKPoint3* point, const DEQuadric3Info& quadric, sMKPoint3* start, sMKPoint3* end)
{
    constexpr double rounding = 0x1p-30;
    if (quadric.type != DECone && quadric.type != DEBoundedCylinder) return 1;
    const std::optional<Height> height = heightOf(quadric, start, end);
    if (!height) return -1;
    const auto place = placeOf(point);
    return place && std::fabs(height->of(*place) - 0.5) <= 0.5 + rounding;
}

inline bool isPointLike(const DESubline3Info& line)
{
    return line.type == DEPointSubline || line.type == DENullVector;
}

// The point to which a segment or vector is reduced; null when it can't be had.
inline sMKPoint3* pointOfSubline(sDEObject* object, const DESubline3Info& line)
{
    if (line.type == DEPointSubline) return line.count > 0 && line.points ? line.points[0] : nullptr;
    DEVector3Info vector{};
    return DEProcessMessage(object, names::get_vector3_info, &vector) > 0 ? vector.pt : nullptr;
}

} // namespace de
