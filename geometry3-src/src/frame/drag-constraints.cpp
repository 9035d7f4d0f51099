// How a drag of a selection is limited: along a line, or within a plane.

#include "zyvde-class.h"
#include "zyvde-geometry3.h"
#include "zyvde-vectors.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

// What the kernel gives as the point at infinity of a line, or of the normals of a plane.
template <class Shape>
bool getDirection(Shape* shape, int (*MKFunctionTable::*pointAtInfinity)(Shape*, sMKPoint3*), Vec& direction)
{
    const Point3 point;
    double coordinates[4];
    if ((mk().*pointAtInfinity)(shape, point) <= 0 || mk().MKGetPointDoubleCoordinates3(point, coordinates) < 0)
        return false;
    direction = vec(coordinates);
    return true;
}

} // namespace

int getLineTranslationConstraint(sDEObject* support, DEQueryFreeTranslate* record)
{
    DESubline3Info info{};
    Vec direction;
    if (!getSubline3Info(support, &info) ||
        !getDirection(info.line, &MKFunctionTable::MKGetPointAtInfinity3, direction))
        return 0;
    std::copy_n(&direction.x, 3, record->direction);
    record->kind = DEMoveAlongLine;
    return 1;
}

int limitToPlane(sMKPlane3* plane, DEQueryFreeTranslate* record)
{
    Vec normal;
    if (!getDirection(plane, &MKFunctionTable::MKGetPolarPointAtInfinity3, normal)) return 0;
    const Basis basis = obasis({normal});
    std::copy_n(&basis.axes[1].x, 3, record->direction);
    std::copy_n(&basis.axes[2].x, 3, record->secondDirection);
    record->kind = DEMoveInPlane;
    return 1;
}

int getPlaneTranslationConstraint(sDEObject* support, DEQueryFreeTranslate* record)
{
    DESubplane3Info info{};
    return getSubplane3Info(support, &info) && limitToPlane(info.plane, record);
}

int getEditCoordinatesThresholdValue(sDEObject*, double* value)
{
    if (value) *value = 1000;
    return 1;
}

int isFreePointRelation(sDEObject* relation)
{
    return relation && DEProcessMessage(relation, query_free_point, nullptr) == 1;
}

} // namespace de
