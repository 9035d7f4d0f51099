// The colours that a colour picker offers, and how it lays them out: as a honeycomb or as a grid.

#include "zyvde-class.h"
#include "zyvde-commands.h"
#include "zyvde-interface-names.h"

using namespace names;

namespace de {

namespace {

struct Palette {
    int type = DEUnsetPalette;
    int itemSize = 0, hexaBase = 0, rectWidth = 0;
    std::vector<sDEObject*> colors; // of the last answer
};

constexpr const wchar_t* type_names[] = {nullptr, L"Hexagonal", L"Rectangular"};

int writeType(const Palette& rep, std::wstring& text)
{
    if (rep.type != DEHexagonalPalette && rep.type != DERectangularPalette) return -1;
    text = type_names[rep.type];
    return 1;
}

int readType(Palette& rep, const wchar_t* text)
{
    for (const int candidate : {DEHexagonalPalette, DERectangularPalette})
        if (DEParseWord(text, nullptr, type_names[candidate]) > 0) {
            rep.type = candidate;
            return 1;
        }
    return -1;
}

// Each layout has a number of its own.
template <int layout, int Palette::*size> Stored<Palette, NoFamily> layoutSize(int element)
{
    return {element,
            [](const Palette& rep, std::wstring& text) {
                writeText(rep.*size, text);
                return rep.type == layout;
            },
            [](Palette& rep, const wchar_t* text) { return readText(text, rep.*size); }};
}

// A palette that names no colours offers all that its owner has.
int getValue(sDEObject* object, Palette& rep, DEPaletteValue& out)
{
    rep.colors.clear();
    for (int i = 0; i < DEGetAttributeSize(object, palette_colors); ++i)
        if (sDEObject* listed = DELookupAttributeElement(object, palette_colors, i, 0, color))
            rep.colors.push_back(listed);
    if (rep.colors.empty()) DEGetMembersMatchingClass(DEGetOwner(object), color, DEObjectStreamToVector(rep.colors));
    if (rep.colors.empty()) return -1;
    out = {rep.colors.data(), static_cast<int>(rep.colors.size()), rep.type, rep.itemSize, rep.hexaBase, rep.rectWidth};
    return 0;
}

int setValue(sDEObject* object, Palette& rep, const DEPaletteValue& given)
{
    // The colours may be those of the last answer, which the next line gives up.
    if (DESetAttribute(object, palette_colors, given.count, given.colors) < 0) return -1;
    rep = {given.type, given.itemSize, given.hexaBase, given.rectWidth, {}};
    setDefined(object, true);
    return 0;
}

const Class<Palette> palette_class{
    .id = palette,
    .attributes = {{palette_colors, any}, {color, any}},
    .stored = {layoutSize<DEHexagonalPalette, &Palette::hexaBase>(palette_hexa_base),
               layoutSize<DERectangularPalette, &Palette::rectWidth>(palette_rect_width),
               {palette_type, writeType, readType, Value},
               {palette_item_size, field<&Palette::itemSize>}},
    .messages = {{get_palette_value, getValue}, {set_palette_value, setValue}},
};

} // namespace

DE_REGISTRATION(Palette, palette_class)

} // namespace de
