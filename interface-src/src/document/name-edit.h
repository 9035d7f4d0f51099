// What keys do to a name that is being typed.
#pragma once

#include "zyvde-base.h"

#include <optional>
#include <string>

namespace de {

struct NameEdit {
    int caret = -1;    // -1: at the end
    int composed = -1; // characters before the caret that an input method may still replace; -1 when none is at work

    // False, with the name unchanged, for a key that means nothing here.
    DE_EXPORT bool key(const DEKeyEvent& event, std::wstring& name);
};

} // namespace de
