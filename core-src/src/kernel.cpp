// Binds the math kernel: every slot of the table gets the kernel's function, or a fallback that fails politely.
#include "engine.h"

#include <dlfcn.h>
#include <mk_table.h>
#include <type_traits>

namespace de {
// Fills a table of function pointers from a shared library opened at run time, so that callers
// reach the kernel through the table alone. Attaching builds the path, opens the library, binds
// slot by slot and only then starts the kernel with the console; detaching ends the kernel, closes
// the library and empties the table. The console and MKInstance are shared by the whole process.
MKFunctionTable MKInstance{};
}

namespace mk {
static MKConsole Console{de::nullSendCommandProc, de::nullPutStringProc, nullptr};
}

namespace {

// The result type picks the answer of a stub: null for pointers, -2 for the rest, which differs
// from the -1 of a failed attach.
template <class Result> Result failure()
{
    if constexpr (std::is_pointer_v<Result>)
        return nullptr;
    else
        return -2;
}

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"
#define MK_ENTRY(result, name, arguments)                                                                              \
    result name##Stub arguments                                                                                        \
    {                                                                                                                  \
        return failure<result>();                                                                                      \
    }
#define MK_MISSING MK_ENTRY
#include <mk_entries.def>
#undef MK_ENTRY
#undef MK_MISSING
#pragma GCC diagnostic pop

// True when the library has the entry point.
template <class Procedure> bool bind(void* library, const char* name, Procedure& slot, Procedure fallback)
{
    void* found = dlsym(library, name);
    slot = found ? reinterpret_cast<Procedure>(found) : fallback;
    return found != nullptr;
}

} // namespace

// Returns -1 when no library was opened, otherwise the number of entries that got a stub: 0 means
// complete, 3 means that three slots only fail.
int MKAttachLibrary(const wchar_t* suffix, MKFunctionTable* table, const char* libraryDirectory)
{
    DE_REQUIRE(table, -1);
    *table = {};
    DE_REQUIRE(suffix && libraryDirectory, -1);
    const std::string path = de::libraryPath(libraryDirectory, "libzyvmk", std::wstring_view(suffix).substr(0, 20));
    table->library = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
    if (!table->library) return -1;

    int missing = 0;
// The entry list is read a second time, now to bind: one name serves as symbol, slot and stub.
#define MK_ENTRY(result, name, arguments) missing += !bind(table->library, #name, table->name, name##Stub);
#define MK_MISSING MK_ENTRY
#include <mk_entries.def>
#undef MK_ENTRY
#undef MK_MISSING
    table->MKInitLibraryInternal(&mk::Console);
    return missing;
}

int MKDetachLibrary(MKFunctionTable* table)
{
    DE_REQUIRE(table && table->library, -1);
    // Has to run before dlclose, which may unmap the code that the slot points to.
    table->MKFreeLibraryInternal();
    dlclose(table->library);
    *table = {};
    return 0;
}

int MKSetConsole(const MKConsole* console)
{
    DE_REQUIRE(console && console->sendCommand && console->putString, -1);
    mk::Console = *console;
    return 0;
}

int MKGetConsole(MKConsole* console)
{
    DE_REQUIRE(console, -1);
    *console = mk::Console;
    return 0;
}

MKFunctionTable* DEGetMathKernelInstance()
{
    // An open library is the mark of an attached table.
    return de::MKInstance.library ? &de::MKInstance : nullptr;
}

// The kernel interface of release 110, which nobody offers any more.
MKFunctionTable* DEGetMathKernelInstance110()
{
    return nullptr;
}
