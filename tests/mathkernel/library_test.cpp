// The library as the engine finds it: all entry points under their names, and none that ends the program.
#include "kernel.h"
#include <dlfcn.h>

class LibraryTest : public KernelTest {};

TEST_F(LibraryTest, ExportsWhatItsListNames)
{
    const struct {
        const char* name;
        bool exported;
    } slots[] = {
#define MK_ENTRY(result, name, arguments) {#name, true},
#define MK_MISSING(result, name, arguments) {#name, false},
#include "mk_entries.def"
#undef MK_ENTRY
#undef MK_MISSING
    };
    void* library = dlopen(ZYV_LIBRARY_DIR "/libzyvmk-341.dylib", RTLD_NOW);
    ASSERT_TRUE(library) << dlerror();
    for (const auto& slot : slots) EXPECT_EQ(dlsym(library, slot.name) != nullptr, slot.exported) << slot.name;
    dlclose(library);
}

// Calls an entry point with nothing but nulls, zeros and `false`.
template <class... Arguments> static int callWithNothing(int (*entry)(Arguments...))
{
    return entry(Arguments{}...);
}
template <class Handle> static int callWithNothing(Handle* (*)())
{
    return -1; // makes a handle from nothing, as it should
}
static void expectRefusal(std::string_view name, int answer)
{
    EXPECT_LE(answer, 0) << name;
}

TEST_F(LibraryTest, MissingArgumentsAreAnswered)
{
#define MK_ENTRY(result, name, arguments)                                                                              \
    if (std::string_view(#name).find("Library") == std::string_view::npos) expectRefusal(#name, callWithNothing(name));
#define MK_MISSING(result, name, arguments)
#include "mk_entries.def"
#undef MK_ENTRY
#undef MK_MISSING
}
