// The words, pictures, styles, tools and menus that the program gives its application object. No Qt is needed here.
#pragma once

#include <zyvde.h>

#include <filesystem>

namespace zyv {

// Reads the objects of a file into the application object and links them. One whose name is there already gets the new
// value, so that another language or picture size is simply read over the first. False when the file can't be read.
bool loadResourceFile(sDEObject* application, const std::filesystem::path& file);

// The drawing styles, English texts, small pictures, styles, views, settings, tools and menus. The application is an
// object of a class derived from `settings`. Answers the files that could not be read.
std::vector<std::filesystem::path> loadResources(sDEObject* application, const std::filesystem::path& folder);

} // namespace zyv
