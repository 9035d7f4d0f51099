// Text for other readers: UTF-8, addresses, markup, and fonts as elements of a stored object.

#include "zyvde-class.h"

#include "zyvde-base.h"
#include "zyvde-paths.h"

#include <cstring>
#include <cwchar>

using namespace names;

namespace {

const wchar_t* const FontStyleBitNames[] = {L"bold", L"italic", L"strike", L"underline"};
constexpr int font_style_count = 4;

// Characters that mean something in an address.
constexpr char reserved[] = "+<>#@\"&%$:,;?={}|^~[]'`\\ \n\t\r";

} // namespace

std::vector<std::wstring> DEParseStringList(const wchar_t* text, wchar_t separator)
{
    std::vector<std::wstring> items;
    while (text) {
        const wchar_t* end = std::wcschr(text, separator);
        std::wstring item = end ? std::wstring(text, end) : std::wstring(text);
        // A list ends with the first item that is too short to be one.
        if (item.size() < 2) break;
        items.push_back(std::move(item));
        text = end ? end + 1 : nullptr;
    }
    return items;
}

namespace de {

void utf8Encode(std::string& bytes, const std::wstring& text)
{
    bytes += toUTF8(text);
}

void utf8Decode(std::wstring& text, const std::string& bytes)
{
    constexpr wchar_t last = 0x10FF7F; // behind it stand the bytes that are no UTF-8
    for (const wchar_t c : widePath(bytes))
        if (c <= last) text += c;
}

void urlEncode(std::string& encoded, const std::wstring& text)
{
    encoded.clear();
    for (const char c : toUTF8(text)) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte < 0x80 && byte && !std::strchr(reserved, c))
            encoded += c;
        else {
            constexpr char digits[] = "0123456789ABCDEF";
            encoded += {'%', digits[byte >> 4], digits[byte & 15]};
        }
    }
}

void htmlEncode(std::wstring& encoded, const wchar_t* text)
{
    if (!text) return;
    std::wstring result;
    for (; *text; ++text) {
        switch (*text) {
        case L'"': result += L"&quot;"; break;
        case L'&': result += L"&amp;"; break;
        case L'\'': result += L"&apos;"; break;
        case L'<': result += L"&lt;"; break;
        case L'>': result += L"&gt;"; break;
        default:
            if (*text > 127)
                result += L"&#" + std::to_wstring(static_cast<int>(*text)) + L";";
            else
                result += *text;
        }
    }
    encoded = std::move(result);
}

int serializeFont(const DEFontInfo* font, sDETreeRep* node)
{
    DE_REQUIRE(font && node, -1);
    if (!font->family) return 1;
    if (!addElement(node, font_family, font->family)) return -1;
    if (!addElement(node, font_point, std::to_wstring(font->pointSize))) return -1;
    if (!(font->style & 0xff)) return 1;
    std::wstring styles;
    if (DESerializeBitset(static_cast<unsigned char>(font->style), font_style_count, FontStyleBitNames,
                          DEOutStreamToString(styles)) < 0)
        return -1;
    return addElement(node, font_style, styles) ? 1 : -1;
}

int parseFont(DEFontInfo* font, const sDETreeRep* element)
{
    DE_REQUIRE(font && element, -1);
    const wchar_t* text = element->text;
    switch (element->name) {
    case font_family: {
        wchar_t* family = nullptr;
        if (text) {
            const size_t size = std::wcslen(text) + 1;
            family = std::wmemcpy(new wchar_t[size], text, size);
        }
        delete[] font->family;
        font->family = family;
        return 1;
    }
    case font_point:
        if (text) return DEParseInt(text, nullptr, &font->pointSize);
        font->pointSize = 0;
        return 1;
    case font_style: {
        unsigned styles = 0;
        if (text && DEParseBitset(text, nullptr, font_style_count, FontStyleBitNames, &styles) <= 0) return -1;
        font->style = static_cast<int>(styles);
        return 1;
    }
    default: return 0;
    }
}

} // namespace de
