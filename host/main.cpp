// The program: starts the engine, loads the modules, opens a document and brings it up to date.

#include "zyvde.h"

#include <clocale>
#include <cstdio>
#include <filesystem>
#include <iostream>
#include <string>

namespace {

// In the order in which they build on each other.
const wchar_t* const modules[] = {L"base", L"geometry3"};

std::string libraryDirectory()
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    return (program.parent_path().parent_path() / "lib").string();
}

} // namespace

int main()
{
    std::setlocale(LC_CTYPE, "");
    const std::string libraries = libraryDirectory();
    if (DEInitialize(L"", libraries.c_str()) < 0) {
        std::fprintf(stderr, "The engine could not be started from %s.\n", libraries.c_str());
        return 1;
    }
    const sDEConsole console{de::wostreamSendCommandProc, de::wostreamPutStringProc, &std::wcerr};
    DESetConsole(&console);
    for (const wchar_t* module : modules) DELoadModule(module, nullptr, libraries.c_str());
    DETerminate();
    return 0;
}
