#include "linear/topology.h"

#include <stdexcept>

namespace mk {

std::unique_ptr<LineTopology const> gLineTopology;
std::unique_ptr<ConicTopology const> gConicTopology;
std::unique_ptr<PlaneTopology const> gPlaneTopology;
std::unique_ptr<QuadricTopology const> gQuadricTopology;

namespace {

template <class Topology> Topology const& existing(std::unique_ptr<Topology const> const& topology)
{
    if (!topology) throw std::logic_error("the math kernel is not initialised");
    return *topology;
}

} // namespace

LineTopology const& lineTopology()
{
    return existing(gLineTopology);
}

ConicTopology const& conicTopology()
{
    return existing(gConicTopology);
}

PlaneTopology const& planeTopology()
{
    return existing(gPlaneTopology);
}

QuadricTopology const& quadricTopology()
{
    return existing(gQuadricTopology);
}

LineTopology::LineTopology() : CurveTopology({{0, 1}, {1, 0}}, 2) {}

ConicTopology::ConicTopology() : CurveTopology({{0, 1}, {1, 0}, {2, 3}, {3, 2}, {2, 4}, {4, 2}, {5, 6}, {6, 5}}, 7) {}

// The sides u = -1 and u = 1 of face f meet the sides v = -1 and v = 1 of the next face, the first ones reversed.
PlaneTopology::PlaneTopology() : SurfaceTopology({{22, 19, 36, 33}, {38, 35, 4, 1}, {6, 3, 20, 17}}) {}

QuadricTopology::QuadricTopology()
    : SurfaceTopology({
          {38, -1, -1, 65},     {38, 35, 68, 81},     {70, 83, 20, 17},     {-1, -1, -1, -1},     {22, 3, 36, 33},
          {6, 19, 36, 33},      {160, 129, 162, 147}, {176, 128, 178, 146}, {113, 97, 194, 145},  {208, 131, 115, 99},
          {96, 193, 98, 211},   {112, 192, 114, 210}, {177, 161, 130, 209}, {144, 195, 179, 163}, {246, 243, 260, 257},
          {262, 259, 228, 225}, {230, 227, 244, 241}, {294, 291, 308, 305}, {310, 307, 276, 273}, {278, 275, 292, 289},
          {342, 339, 356, 353}, {358, 355, 324, 321}, {326, 323, 340, 337},
      })
{
}

} // namespace mk
