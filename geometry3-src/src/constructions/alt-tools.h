// Tools that share a button with another one: which of the two answers depends on the Alt key.
#pragma once

#include "frame/construction.h"

namespace de {

// Stands only in the definitions of tools, not in documents.
struct ToolFlag {
    bool isSet = false;
};

// The class of such a tool, with data derived from ToolFlag. While the flag is set, the tool refuses all input that is
// `disabled`.
template <class Rep, int element, bool (*disabled)(const DEProcessConstructorInput&)> Class<Rep, Construction> altTool()
{
    return {.id = 0,
            .stored = {{element, [](const Rep&, std::wstring&) { return 0; },
                        [](Rep& rep, const wchar_t* text) { return readText(text, rep.isSet); }}},
            .messages = {{names::process_constructor_input,
                          [](sDEObject* prototype, const Rep& rep, const Construction& construction,
                             DEProcessConstructorInput& input) -> int {
                              if (rep.isSet && input.event && disabled(input)) return DEEntryRefused;
                              return takePicks(prototype, construction, input);
                          }}}};
}

inline bool holdsAlt(const DEProcessConstructorInput& input)
{
    return input.event->modifiers & DE_MODIFIER_ALT;
}
inline bool lacksAlt(const DEProcessConstructorInput& input)
{
    return !holdsAlt(input);
}

} // namespace de
