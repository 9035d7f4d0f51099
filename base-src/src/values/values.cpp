// Objects that hold one plain value: bool, int (and layer, an int that tells whether it is visible), string and color.

#include "zyvde-class.h"

#include "zyvde-base.h"

#include <algorithm>
#include <cwchar>
#include <cwctype>

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- bool, int

// A bool keeps the number that it was given, any but 0 for true.
struct Bool {
    int value = 0;
};

void writeBool(const Bool& rep, std::wstring& text)
{
    writeText(rep.value != 0, text);
}

bool readBool(Bool& rep, const wchar_t* text)
{
    bool read = false;
    if (!readText(text, read)) return false;
    rep.value = read;
    return true;
}

int setBool(sDEObject* object, Bool& rep, const int& given)
{
    if (rep.value != (given != 0)) {
        rep.value = given;
        notifyValueChanged(object);
    }
    return 0;
}

const Class<Bool> bool_class{
    .id = bool_,
    .stored = {{value, writeBool, readBool, Value}},
    .messages = {{get_bool_value, [](const Bool& rep, int& out) { return out = rep.value, 0; }},
                 {set_bool_value, setBool}},
};

struct Int {
    int value = 0;
};

bool setInt(sDEObject* object, Int& rep, const int& given)
{
    if (rep.value == given) return false;
    rep.value = given;
    notifyValueChanged(object);
    return true;
}

const Class<Int> int_class{
    .id = int_,
    .stored = {{value, field<&Int::value>, Value}},
    .messages = {{get_int_value, [](const Int& rep, int& out) { out = rep.value; }}, {set_int_value, setInt}},
};

const Class<> layer_class{.id = layer, .parent = int_};

// ---------------------------------------------------------------------------------------------- string

struct String {
    std::wstring text;
};

const Class<String> string_class{
    .id = string,
    .birth = DEDefined,
    .stored = {{value,
                [](const String& rep, std::wstring& text) {
                    text = rep.text;
                    return !text.empty();
                },
                [](String& rep, const wchar_t* text) { rep.text = text ? text : L""; }}},
    .messages = {{query_accept_attribute, 0},
                 {get_string_value, [](const String& rep, sDEOutStream& out) { put(&out, rep.text); }},
                 {set_string_value, [](String& rep, const wchar_t* text) { rep.text = text ? text : L""; }}},
};

// ---------------------------------------------------------------------------------------------- color

struct Color {
    unsigned char parts[4] = {}; // red, green, blue, alpha
    bool operator==(const Color&) const = default;
};

void writeColor(const Color& rep, std::wstring& text)
{
    constexpr wchar_t digits[] = L"0123456789ABCDEF";
    text += L'#';
    for (int i = 0; i < (rep.parts[3] == 255 ? 3 : 4); ++i) {
        text += digits[rep.parts[i] >> 4];
        text += digits[rep.parts[i] & 15];
    }
}

bool readColor(Color& rep, const wchar_t* text)
{
    const size_t length = std::wcslen(text);
    if (text[0] != L'#' || (length != 7 && length != 9)) return false;
    unsigned long number = 0;
    for (const wchar_t* c = text + 1; *c && std::iswxdigit(*c) && *c < 128; ++c)
        number = number * 16 + (*c <= L'9' ? *c - L'0' : (*c | 32) - L'a' + 10);
    if (length == 7) number = number << 8 | 255;
    for (int i = 0; i < 4; ++i) rep.parts[i] = static_cast<unsigned char>(number >> (24 - 8 * i));
    return true;
}

void setColor(sDEObject* object, Color& rep, const unsigned char* given)
{
    if (std::equal(rep.parts, rep.parts + 4, given)) return;
    std::copy_n(given, 4, rep.parts);
    notifyValueChanged(object);
}

const Class<Color> color_class{
    .id = color,
    .stored = {{value, writeColor, readColor, Value}},
    .messages = {{get_color_value, [](const Color& rep, unsigned char& out) { std::copy_n(rep.parts, 4, &out); }},
                 {set_color_value,
                  [](sDEObject* object, Color& rep, const unsigned char& given) { setColor(object, rep, &given); }}},
};

} // namespace

DE_REGISTRATION(Bool, bool_class)
DE_REGISTRATION(Int, int_class)
DE_REGISTRATION(Layer, layer_class)
DE_REGISTRATION(String, string_class)
DE_REGISTRATION(Color, color_class)

} // namespace de
