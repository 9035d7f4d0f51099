// Start and end of the engine, its console and vocabulary, and the libraries that it loads.
#include "engine_fixture.h"

#include <mk_table.h>

namespace {

// A plain TEST, since it has to begin before the engine runs. Each successful start needs its own
// end: the second DEInitialize returns 0 because the engine is already up, so a bad path does no
// harm, and only the second DETerminate returns 1 and drops the names.
TEST(StartupTest, CountsItsInstancesAndRecoversFromAMissingKernel)
{
    EXPECT_EQ(DETerminate(), -1);
    EXPECT_EQ(DEInitialize(L"", "/nowhere"), -1);
    EXPECT_EQ(DEGetMathKernelInstance(), nullptr);
    EXPECT_EQ(DEInitialize(L"", ZYV_LIBRARY_DIR), 1);
    EXPECT_EQ(DEInitialize(L"", "/nowhere"), 0);
    EXPECT_NE(DEGetMathKernelInstance(), nullptr);
    EXPECT_EQ(DETerminate(), 0);
    EXPECT_STREQ(DEGetString(1020), L"object");
    EXPECT_EQ(DETerminate(), 1);
    EXPECT_EQ(DEGetString(1020), nullptr);
    EXPECT_EQ(DETerminate(), -1);
    EXPECT_EQ(DEGetLibraryVersion(), 65877);
}

struct ConsoleTest : EngineTest {};

TEST_F(ConsoleTest, WritesOneLineForEachMessage)
{
    de::Message(DEWarning) << L"a" << static_cast<const wchar_t*>(nullptr) << -5;
    EXPECT_EQ(DEFails(1), 0);
    EXPECT_EQ(DEFails(0), 1);
    EXPECT_EQ(DEFailsHere(0, L"file", 1, L"condition"), 1);
    // messages() hands out what has gathered and empties it, so each comparison sees only what is
    // new. The two failed checks leave one ERROR line between them.
    EXPECT_EQ(messages(), L"WARNING: a(null)-5\nERROR: Assertion failed\n");

    MKConsole kernel{};
    MKGetConsole(&kernel);
    // A command with a level opens a message and 4 closes it; 9 is no known level and counts as an
    // error. The length 4 cuts textual to text.
    for (const int level : {1, 2, 3, 9}) {
        kernel.sendCommand(kernel.context, level);
        kernel.putString(kernel.context, L"textual", 4);
        kernel.sendCommand(kernel.context, 4);
    }
    EXPECT_EQ(messages(), L"DEBUG: [MathKernel] text\nWARNING: [MathKernel] text\n"
                          L"ERROR: [MathKernel] text\nERROR: [MathKernel] text\n");

    // Without a console messages go nowhere, even through the kernel console that was fetched
    // before.
    EXPECT_EQ(DESetConsole(nullptr), 0);
    DEFails(0);
    kernel.sendCommand(kernel.context, 3);
    EXPECT_EQ(messages(), L"");
}

struct VocabularyTest : EngineTest {};

TEST_F(VocabularyTest, KeepsNamesAndIdsUnique)
{
    // 1029 is the first free id. A name and its id are accepted again as a pair, but neither may
    // take a second partner. A refusal leaves nothing behind: other is still free for 6462. New
    // names continue after the highest id, at 6463 and not at 1030.
    EXPECT_EQ(DEGetStringIndex(L"first_new_name", 1), 1029);
    EXPECT_EQ(DESetStringIndex(L"operate", 1021), 1021);
    EXPECT_EQ(DESetStringIndex(L"operate", 1500), 0);
    EXPECT_EQ(DESetStringIndex(L"other", 1021), 0);
    EXPECT_EQ(DESetStringIndex(L"other", 0), -1);
    EXPECT_EQ(DEGetStringIndex(L"Operate", 0), 0);
    EXPECT_EQ(DESetStringIndex(L"other", 6462), 6462);
    EXPECT_EQ(DEGetStringIndex(L"second_new_name", 1), 6463);
    EXPECT_EQ(DEGetString(1500), nullptr);

    const wchar_t* name = DEGetString(1029);
    for (int i = 0; i < 10000; ++i) DEGetStringIndex((L"n" + std::to_wstring(i)).c_str(), 1);
    EXPECT_EQ(DEGetString(1029), name) << "names stay where they are as long as the engine runs";
}

struct KernelTest : EngineTest {};

TEST_F(KernelTest, FillsMissingEntriesWithFallbacks)
{
    MKFunctionTable table{};
    EXPECT_EQ(MKDetachLibrary(&table), -1);
    EXPECT_EQ(MKAttachLibrary(L"", &table, "/nowhere"), -1);
    EXPECT_EQ(table.library, nullptr);
    EXPECT_EQ(table.MKCreatePoint3, nullptr);

// Each entry of the list turns into +1, so the constant is the number of entries and follows the
// list by itself.
#define MK_ENTRY(...) +1
#define MK_MISSING(...) +1
    constexpr int entries =
#include "mk_entries.def"
        ;
#undef MK_ENTRY
#undef MK_MISSING
    // The result counts the entries that had to take a fallback. This library exports nothing, so
    // that is all of them. The fallbacks can be called, and give null or -2 here.
    ASSERT_EQ(MKAttachLibrary(L"empty", &table, ZYV_PLUGIN_DIR), entries);
    EXPECT_EQ(table.MKCreatePoint3(), nullptr);
    EXPECT_EQ(table.MKGetLibraryVersion(), -2);
    EXPECT_EQ(MKDetachLibrary(&table), 0);
    EXPECT_EQ(table.MKGetLibraryVersion, nullptr);

    ASSERT_GE(MKAttachLibrary(L"", &table, ZYV_LIBRARY_DIR), 221);
    EXPECT_EQ(table.MKGetLibraryVersion(), 341);
    EXPECT_EQ(MKDetachLibrary(&table), 0);
}

struct ModuleTest : EngineTest {};

// Loads are counted, starts aren't: two loads need two unloads, while the module's own start runs
// once. It runs again only after a new start of the engine.
TEST_F(ModuleTest, StartsAModuleOnceUntilTheEngineStops)
{
    int starts = 0;
    EXPECT_EQ(DELoadModule(L"a--plain", &starts, ZYV_PLUGIN_DIR), 1);
    EXPECT_EQ(DELoadModule(L"a--plain", &starts, ZYV_PLUGIN_DIR), 1);
    EXPECT_EQ(DEUnloadModule(L"a--plain"), 1);
    EXPECT_EQ(DEUnloadModule(L"a--plain"), 1);
    EXPECT_EQ(DEUnloadModule(L"a--plain"), 0);
    EXPECT_EQ(starts, 1);

    // Its classes are still registered, so it may not register them again.
    EXPECT_EQ(DELoadModule(L"a--plain", &starts, ZYV_PLUGIN_DIR), 1);
    EXPECT_EQ(starts, 1);

    // The next start of the engine knows neither classes nor names.
    ASSERT_EQ(DETerminate(), 1);
    ASSERT_EQ(DEInitialize(L"", ZYV_LIBRARY_DIR), 1);
    EXPECT_EQ(DELoadModule(L"a--plain", &starts, ZYV_PLUGIN_DIR), 1);
    EXPECT_EQ(starts, 2);
    EXPECT_EQ(DEUnloadModule(L"a--plain"), 1);
    EXPECT_EQ(DEUnloadModule(L"a--plain"), 0);
}

TEST_F(ModuleTest, EndsAModuleThatHasAnExit)
{
    // The module works on this struct through a bare pointer, so the members must have the order
    // and types that it expects. exitResult decides whether the module agrees to end: -1 refuses,
    // 0 agrees.
    struct {
        int starts, exits, exitResult;
    } calls{0, 0, -1};
    EXPECT_EQ(DELoadModule(L"full", &calls, ZYV_PLUGIN_DIR), 1);
    EXPECT_EQ(DEGetModuleInfo(L"full"), 77);
    EXPECT_EQ(DEUnloadModule(L"full"), -1);
    EXPECT_EQ(messages(), L"WARNING: Module 'full' could not be unloaded.\n");
    EXPECT_EQ(DELoadModule(L"full", &calls, ZYV_PLUGIN_DIR), 1);
    EXPECT_EQ(calls.starts, 1) << "a module that refused to end still runs";
    calls.exitResult = 0;
    EXPECT_EQ(DEUnloadModule(L"full"), 1);
    EXPECT_EQ(DEGetModuleInfo(L"full"), 0);
    EXPECT_EQ(DELoadModule(L"full", &calls, ZYV_PLUGIN_DIR), 1);
    EXPECT_EQ(calls.starts, 2);
    EXPECT_EQ(DEUnloadModule(L"full"), 1);
}

TEST_F(ModuleTest, ReportsWhatItCannotLoad)
{
    // The same module loads with a counter of 0 in another test, so -10 alone makes it fail here.
    // Each failure writes one line.
    int starts = -10;
    EXPECT_EQ(DELoadModule(L"a--plain", &starts, ZYV_PLUGIN_DIR), -1);
    EXPECT_EQ(DEGetModuleInfo(L"a--plain"), 0);
    EXPECT_EQ(DELoadModule(L"missing", nullptr, ZYV_PLUGIN_DIR), -1);
    EXPECT_EQ(DELoadModule(L"", nullptr, ZYV_PLUGIN_DIR), -1);
    EXPECT_EQ(DEUnloadModule(nullptr), -1);
    EXPECT_EQ(messages(), L"WARNING: Module 'a--plain' could not be loaded.\n"
                          L"WARNING: Module 'missing' could not be loaded.\n"
                          L"WARNING: Module '' could not be loaded.\n"
                          L"WARNING: Module '(null)' could not be unloaded.\n");
}

} // namespace
