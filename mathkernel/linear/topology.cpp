/*
 * Owns the shared line and conic topologies and hands them out by reference, throwing as long as
 * there is none.
 */
#include "linear/topology.h"

#include <stdexcept>

namespace mk {

std::unique_ptr<LineTopology const> gLineTopology;
std::unique_ptr<ConicTopology const> gConicTopology;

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

LineTopology::LineTopology() : CurveTopology({{0, 1}, {1, 0}}, 2) {}

// Vertex 2 starts both edge 2 and edge 4, which joins the loops 2, 3 and 4, 5.
ConicTopology::ConicTopology() : CurveTopology({{0, 1}, {1, 0}, {2, 3}, {3, 2}, {2, 4}, {4, 2}, {5, 6}, {6, 5}}, 7) {}

} // namespace mk
