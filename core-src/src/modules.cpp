// Loads the modules: libraries that register their names and classes with the engine through one entry point.
#include "engine.h"

#include <cctype>
#include <dlfcn.h>
#include <map>

namespace {

struct ModuleInfo {
    void* handle = nullptr;
    int (*init)(void* userData) = nullptr;
    int (*exit)() = nullptr;
    int info = 0;
    int referenceCount = 0;
    bool loaded = false;
    // A class can't be registered twice, so a module that has no exit procedure to undo its work stays initialised when
    // it is unloaded, until the engine stops.
    bool initialised = false;
};

std::map<std::wstring, ModuleInfo, std::less<>> Modules;

// interface-qt gives InterfaceQt.
std::string camelCase(std::wstring_view name)
{
    std::string result;
    bool startsWord = true;
    for (const wchar_t c : name) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte != '-') result += static_cast<char>(startsWord ? std::toupper(byte) : byte);
        startsWord = byte == '-';
    }
    return result;
}

template <class Procedure> void lookUp(void* library, const std::string& name, Procedure& procedure)
{
    procedure = reinterpret_cast<Procedure>(dlsym(library, name.c_str()));
}

bool initialise(ModuleInfo& module, std::wstring_view name, void* userData, const char* directory)
{
    DE_REQUIRE(directory, false);
    const std::string path = de::libraryPath(directory, "libzyvde-", name.substr(0, 128));
    // Libraries are never closed, since objects and classes point into them; a second opening gives the same handle.
    module.handle = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
    if (!module.handle) return false;

    const std::string entry = camelCase(name);
    int (*getInfo)() = nullptr;
    lookUp(module.handle, "initModule" + entry, module.init);
    lookUp(module.handle, "exitModule" + entry, module.exit);
    lookUp(module.handle, "getModuleInfo" + entry, getInfo);
    if (!module.init || module.init(userData) < 0) return false;
    module.info = getInfo ? getInfo() : 0;
    module.initialised = true;
    return true;
}

bool loadModule(const wchar_t* name, void* userData, const char* directory)
{
    DE_REQUIRE(name && *name, false);
    ModuleInfo& module = Modules[name];
    const bool countsUp = module.loaded && module.initialised;
    if (!module.initialised && !initialise(module, name, userData, directory)) return false;
    module.referenceCount = countsUp ? module.referenceCount + 1 : 1;
    module.loaded = true;
    return true;
}

int unloadModule(const wchar_t* name)
{
    DE_REQUIRE(name, -1);
    const auto found = Modules.find(name);
    if (found == Modules.end() || !found->second.loaded) return 0;
    ModuleInfo& module = found->second;
    if (module.referenceCount > 0 && --module.referenceCount > 0) return 1;
    if (module.exit) {
        if (module.exit() < 0) return -1;
        module.initialised = false;
    }
    module.loaded = false;
    return 1;
}

} // namespace

std::string de::libraryPath(const char* directory, std::string_view prefix, std::wstring_view name)
{
    std::string path = std::string(directory) + "/" + std::string(prefix);
    for (const wchar_t c : name) path += static_cast<char>(c);
    return path + "-341.dylib";
}

// A module that is loaded after the next start registers anew, and counts from one.
void de::forgetModuleRegistrations()
{
    for (auto& [name, module] : Modules) module.initialised = false;
}

int DELoadModule(const wchar_t* name, void* userData, const char* libraryDirectory)
{
    if (loadModule(name, userData, libraryDirectory)) return 1;
    de::Message(DEWarning) << L"Module '" << name << L"' could not be loaded.";
    return -1;
}

int DEUnloadModule(const wchar_t* name)
{
    const int result = unloadModule(name);
    if (result < 0) de::Message(DEWarning) << L"Module '" << name << L"' could not be unloaded.";
    return result;
}

int DEGetModuleInfo(const wchar_t* name)
{
    DE_REQUIRE(name, 0);
    const auto found = Modules.find(name);
    return found != Modules.end() && found->second.loaded ? found->second.info : 0;
}
