// The objects that the program itself brings.
#pragma once

#include <zyvde-base-names.h>

namespace names {
inline constexpr int application = 6018;
inline constexpr int document = 6061;
inline constexpr int queue_document_tasks = 6303;
} // namespace names

// After the modules are loaded. False when the engine refuses a class.
bool registerApplicationClasses();
