// The entry points of conics in the plane.

#include "quadrics/handles.h"

using namespace mk;

MK_HANDLE(Conic2, mk::Conic2)

int MKGetPointFromConicParameter2(sMKConicParameter2* parameter, sMKConic2* conic, sMKPoint2* point)
{
    return getPointAt(parameter, conic, point);
}

int MKIsPointOnConic2(sMKPoint2* point, sMKConic2* conic)
{
    return guarded([&] { return in(conic).contains(in(point)); });
}

int MKGetPointsByLineAndConic2(sMKLine2* line, sMKConic2* conic, sMKPoint2* first, sMKPoint2* second)
{
    // A degenerate conic gives an empty optional, while a line that misses a proper conic gives a
    // result with count 0; assign receives the two as different things.
    return guarded([&] { return assign(getPointsByLineAndConic(in(line), in(conic)), first, second); });
}

int MKGetConicByFivePoints2(sMKPoint2* p0, sMKPoint2* p1, sMKPoint2* p2, sMKPoint2* p3, sMKPoint2* p4, sMKConic2* conic)
{
    // Unless three of the five are collinear, the first three points become the frame, so another
    // order gives the same curve with another parameterization.
    return construct(conic, [&] { return conicByFivePoints({in(p0), in(p1), in(p2), in(p3), in(p4)}); });
}

int MKGetConicByFiveLines2(sMKLine2* l0, sMKLine2* l1, sMKLine2* l2, sMKLine2* l3, sMKLine2* l4, sMKConic2* conic)
{
    // Neighbouring lines are intersected, the last with the first as well, so the construction
    // fails where such a pair has no single common point.
    return construct(conic, [&] { return conicByFiveLines({in(l0), in(l1), in(l2), in(l3), in(l4)}); });
}

int MKGetCircleByThreePoints2(sMKPoint2* p0, sMKPoint2* p1, sMKPoint2* p2, sMKConic2* conic)
{
    // Collinear points give a single line, so success doesn't prove that the result is a circle.
    return construct(conic, [&] { return circleByThreePoints(in(p0), in(p1), in(p2)); });
}

int MKGetCircleByCenterAndPoint2(sMKPoint2* center, sMKPoint2* point, sMKConic2* conic)
{
    return construct(conic, [&] { return circleByCenterAndPoint(in(center), in(point)); });
}

int MKGetPolarLineByPointAndConic2(sMKPoint2* point, sMKConic2* conic, sMKLine2* line)
{
    return construct(line, [&] { return polarLineByPointAndConic(in(point), in(conic)); });
}

int MKGetPolarPointByLineAndConic2(sMKLine2* line, sMKConic2* conic, sMKPoint2* point)
{
    return construct(point, [&] { return polarPointByLineAndConic(in(line), in(conic)); });
}
