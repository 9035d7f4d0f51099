// A module without exit procedure. It counts its starts in the user data, and fails when the count is negative.
extern "C" __attribute__((visibility("default"))) int initModuleAPlain(void* starts)
{
    return ++*static_cast<int*>(starts) > 0 ? 0 : -1;
}
