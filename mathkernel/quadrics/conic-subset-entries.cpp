// The entry points that pick, clip and draw conics and parts of them.

#include "quadrics/handles.h"
#include "subsets/curve-entries.h"

using namespace mk;

// The point may lie off the conic: a ray along the normal of the conic's plane goes through it,
// and the place picked there is the answer.
int MKGetParameterFromConicPoint3(sMKPoint3* point, sMKConic3* conic, sMKConicParameter3* parameter)
{
    return guarded([&] { return in(conic).getPointParameter(in(point).x.v, *out(parameter)); });
}

int MKIsParameterInConicSubset3(sMKConicParameter3* parameter, sMKConic3* conic, sMKConicSubset3* subset)
{
    // The conic is only passed through in(); the subset alone decides, and each position but
    // outside counts as in it.
    return guarded([&] {
        in(conic);
        return in(subset).getPointPosition(in(parameter)) != BSPTree1::outside;
    });
}

int MKProjectParameterOnConicSubset3(sMKConicParameter3* parameter, sMKConicSubset3* subset, sMKConic3* conic)
{
    // The parameter is read and written: a nonzero position in the subset leaves it alone,
    // otherwise moveToNearestEnd decides the result.
    return guarded([&] {
        CurveParameter& place = *out(parameter);
        return in(subset).getPointPosition(place) || moveToNearestEnd(in(conic), 3, in(subset), place);
    });
}

// On a proper conic, only places sharing a coordinate with the ray's origin count: for the unit
// circle, (2, 0) finds (1, 0) at distance 1, but (2, 2) finds nothing.
int MKPickPointOnConic2(sMKConic2* conic, sMKPickingRay* ray, sMKConicParameter2* parameter)
{
    return guarded([&] { return in(conic).pickPointOnCurve(ray, *out(parameter)); });
}

int MKPickPointOnConic3(sMKConic3* conic, sMKPickingRay* ray, sMKConicParameter3* parameter)
{
    // The ray goes on unchecked because pickPointOnCurve itself returns false for a null ray,
    // origin or direction.
    return guarded([&] { return in(conic).pickPointOnCurve(ray, *out(parameter)); });
}

int MKClipConicSubset2(sMKConicSubset2* subset, sMKConic2* conic, sMKTransfo2* transfo)
{
    return clip(subset, conic, transfo);
}

int MKClipConicSubset3(sMKConicSubset3* subset, sMKConic3* conic, sMKTransfo3* transfo)
{
    return clip(subset, conic, transfo);
}

int MKDiscretizeGraphicConic2(sMKConicSubset2* subset, sMKConic2* conic, const MKGraphicDevice* device)
{
    return draw(subset, conic, device);
}

int MKDiscretizeGraphicConic3(sMKConicSubset3* subset, sMKConic3* conic, const MKGraphicDevice* device)
{
    return draw(subset, conic, device);
}
