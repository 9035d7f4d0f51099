// The entries that change what the selection looks like. Each gives its objects one attribute and leaves the others.

#include "commands.h"

using namespace names;

namespace de {

namespace {

using Info = DEGraphicAttributesInfo;

// ---------------------------------------------------------------------------------------------- colours, sizes, styles

// Curves and the borders of surfaces have the same attributes, under different headings.
enum Part { AnyPart, Curve, Border };

struct StyleEntry {
    int menu;
    std::wstring_view suffix; // of the names of its choices; a colour menu has none
    sDEObject* Info::*field;
    unsigned mask;
    Part part = AnyPart;
};

constexpr StyleEntry style_entries[] = {
    {style_point_color_menu, {}, &Info::pointColor, DEPointColor},
    {style_point_style_menu, L"_point_style", &Info::pointStyle, DEPointStyle},
    {style_point_size_menu, L"_point_size", &Info::pointSize, DEPointSize},
    {style_curve_color_menu, {}, &Info::curveColor1, DECurveColor1, Curve},
    {style_curve_style_menu, L"_curve_style", &Info::curveStyle, DECurveStyle, Curve},
    {style_curve_radius_menu, L"_curve_radius", &Info::curveRadius, DECurveRadius, Curve},
    {style_border_color_menu, {}, &Info::curveColor1, DECurveColor1, Border},
    {style_border_style_menu, L"_border_style", &Info::curveStyle, DECurveStyle, Border},
    {style_border_radius_menu, L"_border_radius", &Info::curveRadius, DECurveRadius, Border},
    {style_surface_color_menu, {}, &Info::surfaceColor1, DESurfaceColor1},
    {style_surface_style_menu, L"_surface_style", &Info::surfaceStyle, DESurfaceStyle},
    {style_surface_thickness_menu, L"_surface_thickness", &Info::surfaceThickness, DESurfaceThickness},
    {style_label_color_menu, {}, &Info::labelColor, DELabelColor},
};

int applyStyle(Document& document, const Info& info)
{
    setSelectionAttributes(document.selection(), info);
    return finish(document);
}

Info looksOfSelection(const Document& document)
{
    Info info;
    getSelectionAttributes(document.selection(), info);
    return info;
}

// ---------------------------------------------------------------------------------------------- fonts

bool hasFontStyle(const Info& info, int bit)
{
    return info.font.style >= 0 && info.font.style & bit;
}

int setFontFamily(Document& document, const DEMenuActivated& chosen)
{
    std::wstring family;
    if (!appendStringValue(chosen.value, family) || family.empty()) return 0;
    return applyStyle(document, {.mask = DELabelFont | DEFontFamily, .font = {family.data(), 0, -1}});
}

int setFontSize(Document& document, const DEMenuActivated& chosen)
{
    const std::optional<int> size = numberChosen(chosen);
    if (!size || *size <= 0) return 0;
    return applyStyle(document, {.mask = DELabelFont | DEFontSize, .font = {nullptr, *size, -1}});
}

template <int bit, unsigned mask> int toggleFontStyle(Document& document, const DEMenuActivated&)
{
    const int wanted = hasFontStyle(looksOfSelection(document), bit) ? 0 : bit;
    return applyStyle(document, {.mask = DELabelFont | mask, .font = {nullptr, 0, wanted}});
}

// ---------------------------------------------------------------------------------------------- hidden parts

int toggleHiddenParts(Document& document, const DEMenuActivated&)
{
    return applyStyle(document,
                      {.hiddenFlags = (looksOfSelection(document).hiddenFlags ^ DENoHiddenParts) | DEHiddenPartsGiven});
}

// ---------------------------------------------------------------------------------------------- numbers

int setPrecision(Document& document, sDEObject* chosen)
{
    int digits = 0;
    return DEProcessMessage(chosen, get_int_value, &digits) == 1 &&
           setSelectionNumber(document.selection(), set_number_precision, digits) && finish(document);
}

int toggleExactForm(Document& document, const DEMenuActivated&)
{
    const Objects selection = document.selection();
    const bool isOn = getSelectionNumber(selection, get_number_allow_approx).value_or(0);
    return setSelectionNumber(selection, set_number_allow_approx, !isOn) && finish(document);
}

unsigned exactFormState(Document& document, sDEObject*)
{
    const std::optional<int> common = getSelectionNumber(document.selection(), get_number_allow_approx);
    return shownIf(common.has_value()) | checkedIf(common.value_or(0));
}

} // namespace

bool readStyleEntry(const DEMenuActivated& chosen, Info& info)
{
    for (const StyleEntry& row : style_entries) {
        info.*row.field =
            row.suffix.empty() ? menuResultColorMenu(chosen, row.menu) : menuResultChoiceMenu(chosen, row.suffix);
        if (info.*row.field) return true;
    }
    return false;
}

void showStyles(Document& document)
{
    const Info info = looksOfSelection(document);
    const auto entry = [&](int name) { return DEGetMemberByID(document.object, name); };
    const Part absent = info.mask & DECurveObject ? Border : Curve;
    for (const StyleEntry& row : style_entries) {
        const bool shown = info.mask & row.mask && row.part != absent;
        if (row.suffix.empty())
            menuInitColorMenu(entry(row.menu), info.*row.field, shown);
        else
            menuInitChoiceMenu(entry(row.menu), info.*row.field, shown);
    }

    const bool hasFont = info.mask & DELabelFont;
    menuInitSimpleMenu(entry(style_label_font_menu), false, hasFont);
    menuInitValueMenu(entry(style_label_font_family_menu), info.font.family ? info.font.family : L"", hasFont);
    menuInitValueMenu(entry(style_label_font_size_menu), std::to_wstring(info.font.pointSize), hasFont);
    menuInitSimpleMenu(entry(style_label_font_bold_menu), hasFontStyle(info, DEBoldStyle), hasFont);
    menuInitSimpleMenu(entry(style_label_font_italic_menu), hasFontStyle(info, DEItalicStyle), hasFont);
    menuInitSimpleMenu(entry(style_render_hidden_parts_menu), !(info.hiddenFlags & DENoHiddenParts),
                       info.mask & DEGraphicState);

    const std::optional<int> digits = getSelectionNumber(document.selection(), get_number_precision);
    menuInitChoiceMenu(entry(numerical_precision_menu),
                       memberNamed(document.object, std::to_wstring(digits.value_or(mixed)) + L"_numerical_precision"),
                       digits.has_value());
}

const MenuCommands style_commands{
    .entries = {{style_label_font_family_menu, setFontFamily},
                {style_label_font_size_menu, setFontSize},
                {style_label_font_bold_menu, toggleFontStyle<DEBoldStyle, DEFontBold>},
                {style_label_font_italic_menu, toggleFontStyle<DEItalicStyle, DEFontItalic>},
                {style_render_hidden_parts_menu, toggleHiddenParts},
                {context_allow_approx_menu, toggleExactForm, exactFormState}},
    .choices = {{L"_numerical_precision", {}, setPrecision}},
};

} // namespace de
