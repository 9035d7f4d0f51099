#include "resources.h"

#include <zyvde-base.h>

#include <memory>

namespace zyv {

std::wstring wide(const std::filesystem::path& path)
{
    const std::u32string text = path.u32string();
    return {text.begin(), text.end()};
}

bool loadResourceFile(sDEObject* application, const std::filesystem::path& file)
{
    const std::unique_ptr<sDETreeRep, decltype(&DEDestroyTreeRep)> tree(DEParseTreeRepFromLocalFile(wide(file).c_str()),
                                                                        DEDestroyTreeRep);
    std::vector<sDEObject*> objects;
    if (!tree || DEParseObjectElements(tree.get(), application, DEObjectStreamToVector(objects)) < 0) return false;
    for (sDEObject* object : objects) DEScheduleUpdateLinks(object);
    DEProcessTasks(0);
    return true;
}

std::vector<std::filesystem::path> loadResources(sDEObject* application, const std::filesystem::path& folder)
{
    DEProcessClassMessage(names::gstyle, names::load_application_constants, application);
    std::vector<std::filesystem::path> unread;
    for (const char* name : {"strings_en.zyv", "bitmaps_32.zyv", "application.zyv", "tools.zyv", "menus.zyv"})
        if (!loadResourceFile(application, folder / name)) unread.push_back(folder / name);
    return unread;
}

} // namespace zyv
