// The console: the one sink for the messages of the engine, the kernel and every module.
#include "engine.h"

#include <ostream>

// Levels given to sendCommand. The first three open a message, and DEEnd closes it.
int DEDebug = 1, DEWarning = 2, DEError = 3, DEEnd = 4;

int DEFailsHere(int condition, const wchar_t*, int, const wchar_t*)
{
    // Returns 1 if the condition is zero. It reports nothing, unlike DEFails.
    return condition == 0;
}

int DEFails(int condition)
{
    if (condition) return 0;
    de::Message(DEError) << L"Assertion failed";
    return 1;
}

int DEGetConsole(sDEConsole* console)
{
    DE_REQUIRE(console, -1);
    *console = de::Console;
    return 1;
}

int DESetConsole(const sDEConsole* console)
{
    // The struct is copied, so the caller needn't keep it, but its context must stay valid as long
    // as this console is in use. Null brings back the silent console and returns 0.
    de::Console = console ? *console : sDEConsole{de::nullSendCommandProc, de::nullPutStringProc, nullptr};
    return console != nullptr;
}

namespace de {

// Starts with procedures that do nothing, so writers can call them without testing for null.
sDEConsole Console{nullSendCommandProc, nullPutStringProc, nullptr};

void nullSendCommandProc(void*, int) {}
void nullPutStringProc(void*, const wchar_t*, int) {}

void wostreamSendCommandProc(void* context, int level)
{
    // The context must be a std::wostream. The level becomes a prefix, and DEEnd becomes the line
    // break.
    auto& stream = *static_cast<std::wostream*>(context);
    if (level == DEDebug) stream << L"DEBUG: ";
    if (level == DEWarning) stream << L"WARNING: ";
    if (level == DEError) stream << L"ERROR: ";
    if (level == DEEnd) stream << L'\n';
}

void wostreamPutStringProc(void* context, const wchar_t* text, int length)
{
    static_cast<std::wostream*>(context)->write(text, length);
}

void wstringPutStringProc(void* context, const wchar_t* text, int length)
{
    static_cast<std::wstring*>(context)->append(text, length);
}

// The kernel's levels are numbered like the engine's, but whatever it might add counts as an error.
void redirectMKSendCommandProc(void*, int level)
{
    // A level of 3 or, say, 7 becomes DEError.
    const int mapped = level == 1 ? DEDebug : level == 2 ? DEWarning : level == 4 ? DEEnd : DEError;
    Console.sendCommand(Console.context, mapped);
    // Written after the level has opened the message and before the kernel's own text arrives. An
    // end has no text to mark.
    if (mapped != DEEnd) Console << L"[MathKernel] ";
}

void redirectMKPutStringProc(void*, const wchar_t* text, int length)
{
    Console.putString(Console.context, text, length);
}

sDEConsole& operator<<(sDEConsole& console, const wchar_t* text)
{
    // A null text is written as "(null)", since a string view can't be made from a null pointer.
    const std::wstring_view written = text ? text : L"(null)";
    console.putString(console.context, written.data(), static_cast<int>(written.size()));
    return console;
}

} // namespace de
