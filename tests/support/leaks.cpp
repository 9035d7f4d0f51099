// What the system's libraries keep until the process ends is no leak of ours.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:_dri.so\nleak:libGLX_mesa\nleak:libEGL_mesa\nleak:libLLVM\nleak:libdbus\n"
           "leak:<unknown module>\n";
}

#ifdef __SANITIZE_ADDRESS__
// The sanitizer guesses where a loaded library keeps its thread's variables, and the leak check dies of a wrong guess.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options()
{
    return "intercept_tls_get_addr=0";
}

// What an unloaded graphics driver has left would be blamed on whichever library lies next to its former place.
extern "C" __attribute__((visibility("default"))) int dlclose(void*)
{
    return 0;
}
#endif
