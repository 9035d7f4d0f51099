// How a drag of a selection is limited: along a line, or within a plane.

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

#include <algorithm>
#include <array>
#include <cmath>

using namespace names;

namespace de {

namespace {

using Direction = std::array<double, 3>;

// What the kernel gives as the point at infinity of a line, or of the normals of a plane.
template <class Shape>
bool getDirection(Shape* shape, int (*MKFunctionTable::*pointAtInfinity)(Shape*, sMKPoint3*), Direction& direction)
{
    const Point3 point;
    double coordinates[4];
    if ((mk().*pointAtInfinity)(shape, point) <= 0 || mk().MKGetPointDoubleCoordinates3(point, coordinates) < 0)
        return false;
    std::copy_n(coordinates, 3, direction.begin());
    return true;
}

int moveAlong(const Direction& direction, sDEObject* bound, DEQueryFreeTranslate& record)
{
    std::copy(direction.begin(), direction.end(), record.direction);
    record.kind = DEMoveAlongLine;
    record.boundObject = bound;
    return 1;
}

// Two unit vectors that span the plane with this normal: the images of the second and third axis under the reflection
// that takes the normal to the first axis, turned so that they are right-handed with the normal.
std::array<Direction, 2> spanPlane(const Direction& normal)
{
    const auto [a, b, c] = normal;
    const double norm = std::sqrt(a * a + b * b + c * c);
    int exponent = 0;
    std::frexp(norm, &exponent);
    double tau = 0;
    Direction v{1, 0, 0};
    if (norm != 0 && exponent > -20) {
        const double alpha = a >= 0 ? -norm : norm;
        tau = 1 - a / alpha;
        v = {1, b / (a - alpha), c / (a - alpha)};
    }
    std::array<Direction, 3> rows;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) rows[i][j] = (i == j) - tau * v[i] * v[j];
    if (rows[0][0] * a + rows[0][1] * b + rows[0][2] * c >= 0)
        for (double& x : rows[2]) x = -x;
    return {rows[1], rows[2]};
}

} // namespace

int getLineTranslationConstraint(sDEObject* support, sDEObject* bound, DEQueryFreeTranslate* record)
{
    DESubline3Info info{};
    Direction direction;
    if (!getSubline3Info(support, &info) ||
        !getDirection(info.line, &MKFunctionTable::MKGetPointAtInfinity3, direction))
        return 0;
    return moveAlong(direction, info.subset ? bound : nullptr, *record);
}

int getNormalToPlaneTranslationConstraint(sDEObject* support, DEQueryFreeTranslate* record)
{
    DESubplane3Info info{};
    Direction normal;
    if (!getSubplane3Info(support, &info) ||
        !getDirection(info.plane, &MKFunctionTable::MKGetPolarPointAtInfinity3, normal))
        return 0;
    return moveAlong(normal, nullptr, *record);
}

int limitToPlane(sMKPlane3* plane, sDEObject* bound, DEQueryFreeTranslate* record)
{
    Direction normal;
    if (!getDirection(plane, &MKFunctionTable::MKGetPolarPointAtInfinity3, normal)) return 0;
    const auto [first, second] = spanPlane(normal);
    std::copy(first.begin(), first.end(), record->direction);
    std::copy(second.begin(), second.end(), record->secondDirection);
    record->kind = DEMoveInPlane;
    record->boundObject = bound;
    return 1;
}

int getPlaneTranslationConstraint(sDEObject* support, sDEObject* bound, DEQueryFreeTranslate* record)
{
    DESubplane3Info info{};
    return getSubplane3Info(support, &info) && limitToPlane(info.plane, info.subset ? bound : nullptr, record);
}

int getEditCoordinatesThresholdValue(sDEObject*, double* value)
{
    if (value) *value = 1000;
    return 1;
}

int isFreePointRelation(sDEObject* relation)
{
    if (!relation) return 0;
    // Not a point on a locus, which moves only with the locus.
    for (const int classId : {free_point_in_space3, free_point_on_plane3, free_point_on_line3, free_point_on_conic3,
                              free_point_on_quadric3})
        if (DEIsA(relation, classId) > 0) return 1;
    return 0;
}

} // namespace de
