// Whether a computed point lies on the part of a line, plane or conic that an object covers, and what stands for a
// segment or vector that is reduced to a point. The parameters are working values of the caller.
#pragma once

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
    const int found = mk().MKGetParameterFromConicPoint3(point, conic.conic, parameter);
    return found <= 0 ? -1 : mk().MKIsParameterInConicSubset3(parameter, conic.conic, conic.subset);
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
