// The look of the application: Qt's Fusion style, in which each family of controls is drawn from the application's
// pictures where it has some (the skin).
#pragma once

#include "zyvde.h"

#include <QStyle>

namespace deqt {

// The button of a live item in a text. Its look follows State_On, State_Sunken, State_MouseOver and State_Raised.
inline constexpr auto PE_TextButton = static_cast<QStyle::PrimitiveElement>(QStyle::PE_CustomBase + 1);

// Properties, set to true, that ask for a family of pictures of its own.
inline constexpr char tool_group_property[] = "toolGroup";           // of a button of the document's tool bar
inline constexpr char replay_buttons_property[] = "replayButtons";   // of the parent of push buttons
inline constexpr char palette_sliders_property[] = "paletteSliders"; // of the parent of sliders

// The names of the skin's pictures begin with the prefix.
DE_EXPORT void installAppStyle(const QString& prefix);
DE_EXPORT void uninstallAppStyle();

} // namespace deqt
