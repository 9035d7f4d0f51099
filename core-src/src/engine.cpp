// Starting and stopping the engine.
#include "engine.h"

#include "classes.h"
#include "strings.h"

#include <chrono>
#include <mk_table.h>
#include <xercesc/util/PlatformUtils.hpp>

namespace {

// Counts successful starts. Only the first start and the last stop do real work.
int nDEInstances = 0;

bool initializeXML()
{
    try {
        xercesc::XMLPlatformUtils::Initialize("C");
        return true;
    } catch (...) {
        return false;
    }
}

} // namespace

int DEInitialize(const wchar_t* kernelSuffix, const char* libraryDirectory)
{
    if (nDEInstances > 0) {
        ++nDEInstances;
        return 0;
    }
    de::MKInstance = {};
    // Resets the console, so one set before the first start is lost. Later starts return above and
    // leave it alone.
    DESetConsole(nullptr);
    const MKConsole kernelConsole{de::redirectMKSendCommandProc, de::redirectMKPutStringProc, nullptr};
    MKSetConsole(&kernelConsole);

    if (!de::registerCoreStrings()) return -1;
    if (!initializeXML()) return -1;
    if (MKAttachLibrary(kernelSuffix, &de::MKInstance, libraryDirectory) < 0) return -1;
    if (!de::registerObjectClass()) return -1;
    // Set only after every step has succeeded, so after a failure the next call goes through all
    // steps again.
    nDEInstances = 1;
    return 1;
}

int DETerminate()
{
    // Returns -1 if the engine isn't running, 0 while other users remain and 1 when it really
    // stops.
    if (nDEInstances < 1) return -1;
    if (--nDEInstances > 0) return 0;
    MKDetachLibrary(&de::MKInstance);
    xercesc::XMLPlatformUtils::Terminate();
    de::clearClassTable();
    de::Strings.clear();
    de::forgetModuleRegistrations();
    return 1;
}

int DEGetLibraryVersion()
{
    // The major number sits above the low 16 bits: 65536 + 341 = 65877.
    return 1 << 16 | 341;
}

double DEGetTimeInMS()
{
    using namespace std::chrono;
    // This is wall-clock time with fractions, which can jump when the system clock is set.
    return duration<double, std::milli>(system_clock::now().time_since_epoch()).count();
}
