// Start-up and release of the library, and its version.

#include "linear/topology.h"
#include "numbers/approximation.h"
#include "numbers/frame.h"

namespace mk {

template <class Topology> static void createMissing(std::unique_ptr<const Topology>& topology)
{
    if (!topology) topology = std::make_unique<Topology>();
}

} // namespace mk

int MKInitLibraryInternal(sDEConsole* console)
{
    if (!console) return -1;
    return mk::guarded([&] {
        mk::initRealApproxTable();
        mk::createMissing(mk::gLineTopology);
        mk::createMissing(mk::gConicTopology);
        return 1;
    });
}

int MKFreeLibraryInternal()
{
    mk::gLineTopology.reset();
    mk::gConicTopology.reset();
    mk::freeRealApproxTable();
    return 1;
}

int MKGetLibraryVersion()
{
    return 341;
}
