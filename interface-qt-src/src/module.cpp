// The module's entry: registers its classes. Their names belong to the interface module, and no widget is made before
// an object is.

#include "zyvde-interface-names.h"

// CLASS(Name) stands for the function deqt::registerNameClass, which may register a family. `window` stands first.
// clang-format off

// windows/
#define WINDOW_CLASSES(CLASS) CLASS(Window) CLASS(ApplicationWindow) CLASS(DocumentWindow) CLASS(SystemClipboard)

// text/
#define TEXT_CLASSES(CLASS) CLASS(TextInterface)

// palettes/, dialogs/ and printing/
#define PALETTE_CLASSES(CLASS) CLASS(Panel) CLASS(Dialog) CLASS(StandardDialog) CLASS(ConsoleWindow) CLASS(PrinterInterface)

// clang-format on

#define INTERFACE_QT_CLASSES(CLASS) WINDOW_CLASSES(CLASS) TEXT_CLASSES(CLASS) PALETTE_CLASSES(CLASS)

namespace deqt {
#define DECLARE_REGISTRATION(name) int register##name##Class();
INTERFACE_QT_CLASSES(DECLARE_REGISTRATION)
} // namespace deqt

extern "C" {

DE_EXPORT int initModuleInterfaceQt(void*)
{
#define REGISTER(name) DE_REQUIRE(deqt::register##name##Class() > 0, -1);
    INTERFACE_QT_CLASSES(REGISTER)
    return 0;
}

// Every module exports these two. This one has no names, and its entry registers the classes.
DE_EXPORT int registerInterfaceQtStrings()
{
    return 1;
}
DE_EXPORT int registerInterfaceQtClasses()
{
    return 1;
}

} // extern "C"
