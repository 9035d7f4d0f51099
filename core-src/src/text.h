// Reading values from wide text, and the text forms of ids. A reader starts at `text` and stores in `end` (unless null)
// the first character that it didn't consume; when it fails that is the start.
#pragma once

#include "strings.h"

#include <zyvde-paths.h>

namespace de {

// Character classes for all of Unicode, whatever the locale of the process, so that a stored name reads the same
// everywhere.
bool isSpace(wchar_t c);
bool isLetter(wchar_t c);
bool isDigit(wchar_t c);
wchar_t toLower(wchar_t c);

// Takes one character from wide text, joining the two halves into which 16-bit text splits the rarer ones.
char32_t nextCharacter(const wchar_t*& text, const wchar_t* end);

bool wcstoi(const wchar_t* text, const wchar_t** end, int& value);
bool wcstod(const wchar_t* text, const wchar_t** end, double& value);
bool wcstob(const wchar_t* text, const wchar_t** end, bool& value);
bool wcstobits(const wchar_t* text, const wchar_t** end, int count, const wchar_t* const* names, unsigned& mask);
bool matchWord(const wchar_t* text, const wchar_t** end, const wchar_t* word);
bool matchIdentifier(const wchar_t* text, const wchar_t** end);
bool matchSpaces(const wchar_t* text, const wchar_t** end);

// "*" for 0, "%7" for -7, the name for a positive id.
void serializeID(int id, const StringTable& strings, std::wstring& text);
bool parseID(const wchar_t* text, const wchar_t** end, StringTable& strings, int* id);

int checkBase64Data(const wchar_t* text);
int readBase64Data(const wchar_t* text, int count, unsigned char* buffer, const wchar_t** end);
void writeBase64Data(int count, const unsigned char* bytes, sDEOutStream& stream);

} // namespace de
