// Lets the library link until polygons are built: their own definitions take the place of these. To be deleted with them.

#include "subsets/polygons.h"
#include <stdexcept>

namespace mk {

[[noreturn]] static void missing()
{
    throw std::logic_error("polygons are not built yet");
}

__attribute__((weak)) int polygonByNPoints(std::span<const Vec4>, Plane3&, PolygonalSurfaceSubset&,
                                           MKRegularPolygonSymbol*)
{
    missing();
}

__attribute__((weak)) PolygonalSurfaceSubset::PolygonalSurfaceSubset(const SurfaceTopology&)
{
    missing();
}

__attribute__((weak)) void PolygonalSurfaceSubset::processTriangles(TriangleProcessor&) const
{
    missing();
}

} // namespace mk
