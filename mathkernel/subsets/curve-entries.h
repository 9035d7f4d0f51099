#pragma once
// The bodies of the entry points that lines and conics share.

#include "subsets/handles.h"

namespace mk {

template <class Subset, class Curve> int draw(Subset* subset, Curve* curve, const MKGraphicDevice* device)
{
    if (!device) return -1;
    return guarded([&] {
        drawSubset(in(curve), in(subset), device);
        return 0;
    });
}

template <class Subset, class Curve, class Transfo> int clip(Subset* subset, Curve* curve, Transfo* transfo)
{
    return guarded([&] {
        clipSubset(in(curve), in(transfo).m, *out(subset));
        return 0;
    });
}

} // namespace mk
