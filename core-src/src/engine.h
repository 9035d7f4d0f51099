// What start-up and shut-down need of the engine's rooms.
#pragma once

#include <zyvde.h>

namespace de {

extern sDEConsole Console;

// The class registry: the root class, and the end of all classes.
bool registerObjectClass();
void clearClassTable();

// Modules stay in memory, but their classes and names end with the engine.
void forgetModuleRegistrations();

} // namespace de
