// Showing a value in a menu entry, and reading the user's choice back. A null menu is left alone.
#pragma once

#include "zyvde-commands.h"
#include "zyvde-objects.h"

#include <optional>
#include <string>
#include <string_view>

namespace de {

unsigned menuState(sDEObject* menu);
void setMenuState(sDEObject* menu, unsigned state, sDEObject* data = nullptr);

DE_EXPORT void menuInitSimpleMenu(sDEObject* menu, bool checked, bool shown);
DE_EXPORT void menuInitColorMenu(sDEObject* menu, sDEObject* color, bool shown);
// The text goes into the string that the entry has for its data.
DE_EXPORT void menuInitValueMenu(sDEObject* menu, const std::wstring& text, bool shown);
// Checks the entry that is named after the value ("cube_point_style" + suffix + "_menu"), and no other.
DE_EXPORT void menuInitChoiceMenu(sDEObject* menu, sDEObject* value, bool shown, std::wstring_view suffix = {});

// The colour that was chosen, when it was in this menu.
DE_EXPORT sDEObject* menuResultColorMenu(const DEMenuActivated& chosen, int menu);
// The object that the entry is named after, when its name ends in suffix + "_menu". In the object's name the
// replacement, if there is one, stands for the suffix.
DE_EXPORT sDEObject* menuResultChoiceMenu(const DEMenuActivated& chosen, std::wstring_view suffix,
                                          std::wstring_view replacement = {});
// The whole number that was chosen with the entry, as a text.
std::optional<int> numberChosen(const DEMenuActivated& chosen);

} // namespace de
