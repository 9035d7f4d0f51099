// A tool bar lists tool sets, a tool set lists tools. The bar remembers which set is active and which tool was last
// chosen in each, but only while it lives: a copy, or a bar that is read from a file, starts with the first ones.

#include "zyvde-class.h"
#include "zyvde-commands.h"
#include "zyvde-interface-names.h"

using namespace names;

namespace de {

namespace {

struct Toolbar : Uncopied {
    int activeToolset = 0;
    std::vector<int> mActiveTool;
};

// The sets may have been edited since the last question.
bool hasToolset(sDEObject* object, Toolbar& rep, int index)
{
    rep.mActiveTool.resize(DEGetAttributeSize(object, toolsets));
    return index >= 0 && index < std::ssize(rep.mActiveTool);
}

int getInfo(sDEObject* object, Toolbar& rep, DEToolbarInfo& info)
{
    const int index = info.flags & DEToolbarGivenToolset ? info.activeToolsetIndex : rep.activeToolset;
    if (!hasToolset(object, rep, index)) return -1;
    info = {info.flags, index, rep.mActiveTool[index], nullptr, nullptr};
    if (!(info.flags & DEToolbarObjects)) return 0;
    info.activeToolset = DELookupAttributeElement(object, toolsets, index, 0, toolset);
    info.activeTool = DELookupAttributeElement(info.activeToolset, tools, info.activeToolIndex, 0, tool);
    return info.activeTool ? 0 : -1;
}

int setInfo(sDEObject* object, Toolbar& rep, const DEToolbarInfo& info)
{
    if (!hasToolset(object, rep, info.activeToolsetIndex)) return -1;
    rep.activeToolset = info.activeToolsetIndex;
    if (info.activeToolIndex >= 0) rep.mActiveTool[rep.activeToolset] = info.activeToolIndex;
    return 0;
}

const Class<Toolbar> toolbar_class{
    .id = toolbar,
    .attributes = {{toolsets, any}},
    .messages = {{get_toolbar_info, getInfo}, {set_toolbar_info, setInfo}},
};

int getToolsetInfo(sDEObject* object, DEToolsetInfo& info)
{
    info = {DELookupAttributeElement(object, toolset_string, 0, 0, names::string),
            DELookupAttributeElement(object, toolset_bitmap, 0, 0, bitmap)};
    return 0;
}

const Class<> toolset_class{
    .id = toolset,
    .birth = DEDefined,
    .attributes = {{tools, any}, {toolset_bitmap, 1}, {toolset_string, 1}},
    .messages = {{get_toolset_info, getToolsetInfo}},
};

} // namespace

DE_REGISTRATION(Toolbar, toolbar_class)
DE_REGISTRATION(Toolset, toolset_class)

} // namespace de
