// A module with all three procedures. Its user data counts starts and ends, and says whether the end may succeed.
struct Calls {
    int starts, exits, exitResult;
};
static Calls* calls = nullptr;

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT int initModuleFull(void* data)
{
    calls = static_cast<Calls*>(data);
    ++calls->starts;
    return 0;
}

EXPORT int exitModuleFull()
{
    ++calls->exits;
    return calls->exitResult;
}

EXPORT int getModuleInfoFull()
{
    return 77;
}
