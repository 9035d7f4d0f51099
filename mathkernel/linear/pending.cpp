// Lets the library link until regions of planes are built: their own definitions take the place of these. To be deleted
// with them.

#include "linear/systems.h"
#include "subsets/polygonal_subset.h"
#include <stdexcept>

namespace mk {

[[noreturn]] static void missing()
{
    throw std::logic_error("regions of planes are not built yet");
}

__attribute__((weak)) bool PolygonalSurfaceSubset::project(const Surface&, SurfaceParameter&) const
{
    missing();
}

__attribute__((weak)) void Plane3::clipPolygonal(const double*, PolygonalSurfaceSubset&) const
{
    missing();
}

__attribute__((weak)) void Plane3::discretizePolygonGraphic3(int, const double*, const double*, const double*,
                                                             const MKGraphicDevice*, int) const
{
    missing();
}

} // namespace mk
