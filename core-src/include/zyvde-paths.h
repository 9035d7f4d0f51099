// Wide text as bytes, and the names of local files as the engine takes them, in wide text. A name out of an old archive may
// hold bytes that are no UTF-8: each of them becomes a character of its own, from U+10FF80 to U+10FFFF.
#pragma once

#include "zyvde.h"

namespace de {

DE_EXPORT std::string toUTF8(std::wstring_view text);
DE_EXPORT std::wstring widePath(std::string_view path);
DE_EXPORT std::string narrowPath(std::wstring_view path);

} // namespace de
