// What the system's libraries keep until the process ends is no leak of ours.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:_dri.so\nleak:libGLX_mesa\nleak:libEGL_mesa\nleak:libLLVM\nleak:libdbus\n"
           "leak:<unknown module>\n";
}
