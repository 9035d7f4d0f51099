// What keys do to a name that is being typed.
#pragma once

#include "zyvde-base.h"
#include "zyvde-objects.h"

#include <cwctype>
#include <optional>
#include <string>

namespace de {

struct NameEdit {
    int caret = -1;    // -1: at the end
    int composed = -1; // characters before the caret that an input method may still replace; -1 when none is at work
    std::optional<unsigned> revision; // of the document after the last key; nothing after Return or a click
    bool hasStep = false;             // which the next letters join

    // False, with the name unchanged, for a key that means nothing here. The first letter begins another name, and what
    // else is typed goes on with the old one: A, A1, A'.
    DE_EXPORT bool key(const DEKeyEvent& event, std::wstring& name, bool isFirst);
};

inline bool beginsName(const DEKeyEvent& key)
{
    return key.kind == DECompositionStartKey || (key.kind == DECharacterKey && !std::iswspace(key.character));
}

inline bool erases(const DEKeyEvent& key)
{
    return key.kind == DEBackspaceKey || key.kind == DEDeleteKey;
}

} // namespace de
