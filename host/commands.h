// The menu entries that concern files, windows and the program itself. All others are the active document's.
#pragma once

#include <zyvde-commands.h>

namespace zyv {

class Application;

// False for an entry that is not one of these.
bool runCommand(Application& application, sDEObject* entry);
// Of any entry.
int getMenuValue(Application& application, DEMenuValue& asked);
// Lists the recent files and the open documents, and gives the main window its menus anew.
void updateMenuLists(Application& application);

} // namespace zyv
