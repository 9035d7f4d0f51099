// Reads integers, reals, words, names, bit sets and ids from wide text.
#include "text.h"

#include <algorithm>
#include <climits>
#include <clocale>
#include <cmath>
#include <cwctype>
#include <locale.h>

namespace de {

namespace {

locale_t unicode()
{
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return locale;
}

// Asks the C library for a character beyond ASCII; without the Unicode locale its current one must do.
template <class Result> Result ask(Result (*any)(wint_t, locale_t), Result (*current)(wint_t), wchar_t c)
{
    return unicode() ? any(static_cast<wint_t>(c), unicode()) : current(static_cast<wint_t>(c));
}

wchar_t lowerASCII(wchar_t c)
{
    return c >= L'A' && c <= L'Z' ? c + (L'a' - L'A') : c;
}

// Whether the text starts with the word, whatever the case of its plain letters.
bool startsWith(const wchar_t* text, const wchar_t* word)
{
    for (; *word; ++text, ++word)
        if (lowerASCII(*text) != lowerASCII(*word)) return false;
    return true;
}

const wchar_t* skipSpaces(const wchar_t* text)
{
    while (isSpace(*text)) ++text;
    return text;
}

bool isNameCharacter(wchar_t c)
{
    return isLetter(c) || isDigit(c) || c == L'-' || c == L'_';
}

// Stores where a reader stopped and hands on whether it succeeded.
bool stop(const wchar_t** end, const wchar_t* position, bool success)
{
    if (end) *end = position;
    return success;
}

} // namespace

bool isSpace(wchar_t c)
{
    if (c >= 0 && c < 128) return c == L' ' || (c >= L'\t' && c <= L'\r');
    return ask(iswspace_l, iswspace, c) != 0;
}

bool isLetter(wchar_t c)
{
    if (c >= 0 && c < 128) return lowerASCII(c) >= L'a' && lowerASCII(c) <= L'z';
    return ask(iswalpha_l, iswalpha, c) != 0;
}

bool isDigit(wchar_t c)
{
    return c >= L'0' && c <= L'9';
}

wchar_t toLower(wchar_t c)
{
    if (c >= 0 && c < 128) return lowerASCII(c);
    return static_cast<wchar_t>(ask(towlower_l, towlower, c));
}

char32_t nextCharacter(const wchar_t*& text, const wchar_t* end)
{
    const auto first = static_cast<char32_t>(*text++);
    if (first >> 10 != 0xD800 >> 10 || text == end || static_cast<char32_t>(*text) >> 10 != 0xDC00 >> 10) return first;
    return 0x10000 + ((first & 0x3FF) << 10) + (static_cast<char32_t>(*text++) & 0x3FF);
}

std::string toUTF8(std::wstring_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    const wchar_t* end = text.data() + text.size();
    for (const wchar_t* p = text.data(); p != end;) {
        const char32_t c = nextCharacter(p, end);
        const auto append = [&](char32_t lead, int shift) {
            bytes += static_cast<char>(lead | c >> shift);
            while ((shift -= 6) >= 0) bytes += static_cast<char>(0x80 | (c >> shift & 0x3F));
        };
        if (c < 0x80)
            append(0, 0);
        else if (c < 0x800)
            append(0xC0, 6);
        else if (c < 0x10000)
            append(0xE0, 12);
        else
            append(0xF0, 18);
    }
    return bytes;
}

namespace {

// Of a byte that belongs to no character; its own last eight bits are the byte.
constexpr char32_t first_loose_byte = 0x10FF80;
bool isLooseByte(wchar_t c)
{
    return c >= static_cast<wchar_t>(first_loose_byte);
}

} // namespace

std::wstring widePath(std::string_view path)
{
    std::wstring text;
    while (!path.empty()) {
        const auto lead = static_cast<unsigned char>(path[0]);
        const std::string_view bytes = path.substr(0, lead < 0xC0 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4);
        char32_t c = bytes.size() > 1 ? lead & 0x7F >> bytes.size() : lead;
        for (const char byte : bytes.substr(1)) c = c << 6 | (byte & 0x3F);
        const bool isCharacter = c < first_loose_byte && c >> 11 != 0xD800 >> 11;
        if (const auto wide = static_cast<wchar_t>(c); isCharacter && toUTF8({&wide, 1}) == bytes) {
            text += wide;
            path.remove_prefix(bytes.size());
        } else {
            text += static_cast<wchar_t>(first_loose_byte + lead - 0x80);
            path.remove_prefix(1);
        }
    }
    return text;
}

std::string narrowPath(std::wstring_view path)
{
    std::string bytes;
    while (!path.empty()) {
        const size_t length = std::ranges::find_if(path, isLooseByte) - path.begin();
        bytes += toUTF8(path.substr(0, length));
        path.remove_prefix(length);
        for (; !path.empty() && isLooseByte(path[0]); path.remove_prefix(1)) bytes += static_cast<char>(path[0]);
    }
    return bytes;
}

bool wcstoi(const wchar_t* text, const wchar_t** end, int& value)
{
    value = 0;
    const wchar_t* p = skipSpaces(text);
    const bool negative = *p == L'-';
    if (*p == L'+' || *p == L'-') ++p;
    if (!isDigit(*p)) return stop(end, text, false);

    // One more than the largest int is enough for the smallest; larger values stay there.
    const long long limit = negative ? -static_cast<long long>(INT_MIN) : INT_MAX;
    long long digits = 0;
    for (; isDigit(*p); ++p) digits = std::min(digits * 10 + (*p - L'0'), limit);
    value = static_cast<int>(negative ? -digits : digits);
    return stop(end, p, true);
}

// Never the C library's reader: it follows the locale, and stored numbers must read the same everywhere.
bool wcstod(const wchar_t* text, const wchar_t** end, double& value)
{
    value = 0;
    const wchar_t* p = skipSpaces(text);
    const double sign = *p == L'-' ? -1 : 1;
    if (*p == L'+' || *p == L'-') ++p;

    double mantissa = 0;
    int scale = 0; // the power of ten that the place of the last digit calls for
    bool anyDigit = false;
    const auto readDigits = [&](int place) {
        for (; isDigit(*p); ++p) {
            anyDigit = true;
            if (mantissa < 1e290) {
                mantissa = mantissa * 10 + (*p - L'0');
                scale += place;
            } else { // Digits that can't change the value any more only move the point.
                scale += place + 1;
            }
        }
    };
    readDigits(0);
    if (*p == L'.') {
        ++p;
        readDigits(-1);
    }
    if (!anyDigit) return stop(end, text, false);

    int exponent = 0;
    if (*p == L'e' || *p == L'E') {
        ++p;
        const int exponentSign = *p == L'-' ? -1 : 1;
        if (*p == L'+' || *p == L'-') ++p;
        if (!isDigit(*p)) return stop(end, text, false);
        for (; isDigit(*p); ++p) exponent = std::min(exponent * 10 + (*p - L'0'), 100'000'000);
        exponent *= exponentSign;
    }
    if (mantissa != 0) value = sign * mantissa * std::pow(10.0, exponent + scale);
    return stop(end, p, true);
}

bool wcstob(const wchar_t* text, const wchar_t** end, bool& value)
{
    value = matchWord(text, end, L"true");
    return value || matchWord(text, end, L"false");
}

bool wcstobits(const wchar_t* text, const wchar_t** end, int count, const wchar_t* const* names, unsigned& mask)
{
    mask = 0;
    if (DEFails(text != nullptr)) return stop(end, text, false);
    const wchar_t* p = text;
    for (;;) {
        p = skipSpaces(p);
        const wchar_t* wordEnd = p;
        while (isNameCharacter(*wordEnd)) ++wordEnd;
        const size_t length = wordEnd - p;
        int bit = 0;
        while (bit < count && !(names[bit] && std::wcslen(names[bit]) == length && startsWith(p, names[bit]))) ++bit;
        if (length == 0 || bit >= count) break;
        mask |= 1u << (bit & 31);
        p = wordEnd;
    }
    return mask ? stop(end, p, true) : stop(end, text, false);
}

bool matchWord(const wchar_t* text, const wchar_t** end, const wchar_t* word)
{
    const wchar_t* p = skipSpaces(text);
    if (!*word || !startsWith(p, word)) return stop(end, text, false);
    return stop(end, p + std::wcslen(word), true);
}

bool matchIdentifier(const wchar_t* text, const wchar_t** end)
{
    const wchar_t* p = text;
    if (!isDigit(*p))
        while (isNameCharacter(*p)) ++p;
    return stop(end, p, p != text);
}

bool matchSpaces(const wchar_t* text, const wchar_t** end)
{
    return stop(end, skipSpaces(text), true);
}

void serializeID(int id, const StringTable& strings, std::wstring& text)
{
    if (id > 0) {
        const wchar_t* name = strings.getString(id);
        text += name ? name : L"(null)";
    } else if (id == 0) {
        text += L'*';
    } else {
        wchar_t digits[12];
        wchar_t* first = digits + 12;
        for (unsigned n = -static_cast<unsigned>(id); n; n /= 10) *--first = static_cast<wchar_t>(L'0' + n % 10);
        *--first = L'%';
        text.append(first, digits + 12 - first);
    }
}

bool parseID(const wchar_t* text, const wchar_t** end, StringTable& strings, int* id)
{
    if (!id) return false;
    const wchar_t* p = skipSpaces(text);
    if (*p == L'%') {
        int number = 0;
        wcstoi(p + 1, end, number);
        *id = number > 0 ? -number : 0;
        return number > 0;
    }
    const wchar_t* first = p;
    while (isNameCharacter(*p) || *p == L'*') ++p;
    if (p == first) return stop(end, text, false);
    const std::wstring_view name(first, p - first);
    *id = name == L"*" ? 0 : strings.getIndex(name, true);
    return stop(end, p, *id != 0 || name == L"*");
}

} // namespace de

int DEParseInt(const wchar_t* text, const wchar_t** end, int* value)
{
    DE_REQUIRE(text && value, -1);
    return de::wcstoi(text, end, *value);
}

int DEParseDouble(const wchar_t* text, const wchar_t** end, double* value)
{
    DE_REQUIRE(text && value, -1);
    return de::wcstod(text, end, *value);
}

int DEParseBool(const wchar_t* text, const wchar_t** end, int* value)
{
    DE_REQUIRE(text && value, -1);
    bool read = false;
    const bool success = de::wcstob(text, end, read);
    *value = read;
    return success;
}

int DEParseWord(const wchar_t* text, const wchar_t** end, const wchar_t* word)
{
    DE_REQUIRE(text && word, -1);
    return de::matchWord(text, end, word);
}

int DEParseIdentifier(const wchar_t* text, const wchar_t** end)
{
    DE_REQUIRE(text, -1);
    return de::matchIdentifier(text, end);
}

int DESkipSpaces(const wchar_t* text, const wchar_t** end)
{
    DE_REQUIRE(text, -1);
    return de::matchSpaces(text, end);
}

int DEParseBitset(const wchar_t* text, const wchar_t** end, int count, const wchar_t* const* names, unsigned* mask)
{
    DE_REQUIRE(text && names && mask, -1);
    return de::wcstobits(text, end, count, names, *mask);
}

int DESerializeBitset(unsigned char mask, int count, const wchar_t* const* names, sDEOutStream* stream)
{
    bool first = true;
    for (int i = 0; i < std::min(count, 8); ++i) {
        if (!(mask >> i & 1) || !names[i]) continue;
        if (!first) stream->putString(stream->context, L" ", 1);
        stream->putString(stream->context, names[i], static_cast<int>(std::wcslen(names[i])));
        first = false;
    }
    return 1;
}

int DEParseID(const wchar_t* text, int* id)
{
    DE_REQUIRE(text && id, -1);
    return de::parseID(text, nullptr, de::Strings, id);
}

int DESerializeID(int id, sDEOutStream* stream)
{
    DE_REQUIRE(stream, -1);
    std::wstring text;
    de::serializeID(id, de::Strings, text);
    stream->putString(stream->context, text.data(), static_cast<int>(text.size()));
    return 1;
}
