// What is still to be built of conics and quadrics: picking, clipping and drawing. Each function leaves this file when
// its own arrives.

#include "quadrics/quadric3.h"

namespace mk {

bool Conic3::pickPointOnCurve(sMKPickingRay*, CurveParameter&) const
{
    return false;
}

bool Conic3::getPointParameter(const double*, CurveParameter&) const
{
    return false;
}

void Conic3::insertAllClippingTransitions(const double*, CurveClipper&) const {}

void Conic3::discretizeArcGraphic(int, double, double, const MKGraphicDevice*) const {}

bool Quadric3::pickPointOnSurface(sMKPickingRay*, SurfaceParameter&) const
{
    return false;
}

void Quadric3::discretizePolygonGraphic3(int, const double*, const double*, const double*, const MKGraphicDevice*,
                                         int) const
{
}

} // namespace mk
