// What start-up and shut-down need of the engine's rooms.
#pragma once

#include <zyvde.h>

namespace de {

extern sDEConsole Console;
extern MKFunctionTable MKInstance;

// Modules stay in memory, but the classes and names that they registered end with the engine.
void forgetModuleRegistrations();

// A library of the system: <directory>/<stem>-341.dylib. Of each wide character only the low byte counts.
std::string libraryPath(const char* directory, std::string_view prefix, std::wstring_view name);

} // namespace de
