// A path as the engine takes it, and back.
#pragma once

#include <zyvde-paths.h>

#include <filesystem>

namespace zyv {

inline std::wstring wide(const std::filesystem::path& path)
{
    return de::widePath(path.native());
}
inline std::filesystem::path pathOf(std::wstring_view text)
{
    return de::narrowPath(text);
}

} // namespace zyv
