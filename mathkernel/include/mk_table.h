// The table through which every library reaches the math kernel: one slot for each entry point, named and typed as the
// entry point itself. The engine fills it when it loads the kernel; a slot without a function behind it fails politely.
#pragma once

#include "mk.h"

struct MKFunctionTable {
    void* library;
#define MK_ENTRY(result, name, arguments) result(*name) arguments;
#define MK_MISSING MK_ENTRY
#include "mk_entries.def"
#undef MK_ENTRY
#undef MK_MISSING
};
