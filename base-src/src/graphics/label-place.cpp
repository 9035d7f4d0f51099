#include "graphics/label-place.h"

#include "graphics/rich-text.h"

using namespace names;

namespace de {

bool project(sDEObject* view, const DELabelAnchor& point, DELabelOffset& position)
{
    DEProjectLabelAnchor request{point, {}};
    if (DEProcessMessage(view, calculate_label_offset, &request) != 1) return false;
    position = request.position;
    return true;
}

DELabelOffset placeOf(const DEInputEvent& event)
{
    return {(event.layoutX - event.box->width / 2) * event.unitsPerPixelX,
            (event.box->height / 2 - event.layoutY) * event.unitsPerPixelY};
}

DEViewValues sheetOf(sDEObject* view)
{
    DEViewValues sheet{HUGE_VAL, HUGE_VAL, 0, 0, 0};
    DEProcessMessage(view, DEGetStringIndex(L"get_view_values", 0), &sheet);
    return sheet;
}

DELabelOffset placeForResult(sDEObject* view)
{
    constexpr double right = 0.5, down = 1.4;
    const DEViewValues sheet = sheetOf(view);
    return {right - sheet.width / 2, sheet.height / 2 - down};
}

Objects objectsOn(sDEObject* view)
{
    Objects all;
    for (sDEObject* layer : elementsOf(view, DEGetStringIndex(L"layers", 0)))
        std::ranges::copy(usersOf(layer), std::back_inserter(all));
    return all;
}

sDEObject* labelledBy(sDEObject* label)
{
    return DEDereference(DEGetAttributeElement(DEGetControllingRelation(label), in_object, 0));
}

std::optional<LabelPlace> placeIn(sDEObject* view, sDEObject* label)
{
    sDEObject* relation = DEGetControllingRelation(label);
    sDEObject* fixedIn = DEGetAttributeElement(relation, in_view, 0);
    if (hasState(label, DENoDisplay) || (fixedIn && fixedIn != view)) return std::nullopt;
    return findLabelPlace(relation, view);
}

bool isPoint(sDEObject* object)
{
    return DEProcessMessage(object, get_primitive_dimension, nullptr) == DEPointPrimitive;
}

// ---------------------------------------------------------------------------------------------- what a text covers

bool Stretch::isBetween(const DELabelOffset& one, const DELabelOffset& other) const
{
    const DELabelOffset start = placeOf(one), end = placeOf(other);
    if ((start.y < 0) == (end.y < 0)) return false;
    const double crossing = start.x + (end.x - start.x) * start.y / (start.y - end.y);
    return crossing > 0 && crossing < length;
}

double Box::distanceTo(const Stretch& line) const
{
    const auto& [from, to, length, way] = line;
    double nearest = std::min(distanceTo(from), distanceTo(to)), lowest = HUGE_VAL, highest = -HUGE_VAL;
    for (const double right : {x, x + width})
        for (const double up : {y, y + height}) {
            const auto [along, above] = line.placeOf({right, up});
            if (along > 0 && along < length) nearest = std::min(nearest, std::fabs(above));
            lowest = std::min(lowest, above);
            highest = std::max(highest, above);
        }
    const bool isBeside = std::max(from.x, to.x) < x || std::min(from.x, to.x) > x + width ||
                          std::max(from.y, to.y) < y || std::min(from.y, to.y) > y + height;
    return isBeside || lowest > 0 || highest < 0 ? nearest : std::max(lowest, -highest);
}

DELabelOffset Box::keptIn(const DEViewValues& sheet) const
{
    const double right = sheet.width / 2, top = sheet.height / 2;
    return {std::max(std::min(x, right - width), -right), std::max(std::min(y, top - height), -top)};
}

constexpr DEFontInfo usual_font{nullptr, 11, 0};

Ruler::Ruler()
    : device_(TKCreateBitmapDevice(16, 16, nullptr), [](sTKRenderDevice* device) { TKDestroyDevice(device); })
{
    RichText letter;
    letter.create(nullptr);
    int width = 0;
    if (!letter.parse(L"0") || TKSetFont(device_.get(), &usual_font, 1, nullptr) < 0 ||
        !measure(letter.handle(), width, letter_))
        letter_ = 0;
}

Box Ruler::boxOf(sDEObject* label, const DELabelOffset& place) const
{
    constexpr double line_height = 0.457, usual = 1; // of a name that is still empty
    DEGraphicAttributesValues looks{};
    int width = 0, height = 0;
    if (!letter_ || DEProcessMessage(label, get_graphic_attributes_values, &looks) != 1 ||
        TKSetFont(device_.get(), &looks.labelFont, looks.pointSize, nullptr) < 0 ||
        !measure(getTextHandle(label), width, height))
        return {place.x, place.y, usual};
    width -= widthOfLetter(getLabelTarget(label));
    const double scale = looks.pointSize * std::max(looks.labelFont.pointSize, 1) / usual_font.pointSize;
    const double lines = std::max(std::round(height / (scale * letter_)), 1.0);
    return {place.x, place.y, std::max(line_height * width / letter_, name_width),
            scale * (letter_height + (lines - 1) * line_height)};
}

// Clicked into a formula, a number shows its letter there. Others don't make way for that: they are clicked next.
int Ruler::widthOfLetter(sDEObject* number) const
{
    std::wstring letter;
    if (number) appendInputVarName(letter, number);
    if (letter.empty()) return 0;
    RichText text;
    text.create(nullptr);
    int width = 0, height = 0;
    return text.parse(letter.c_str()) && measure(text.handle(), width, height) ? width : 0;
}

bool Ruler::measure(sTKHandle* text, int& width, int& height) const
{
    width = 10000;
    return text && device_ && TKGetTextBoundingRect(text, device_.get(), &width, &height) == 1 && height > 0;
}

void writeText(sDEObject* label, sDEObject* view, const std::wstring& text)
{
    const std::optional<LabelPlace> place = placeIn(view, label);
    const Ruler ruler;
    const Box before = ruler.boxOf(label, place ? place->text : DELabelOffset{});
    TKSetLabelText(getTextHandle(label), text.c_str());
    DELabelOffset offset{};
    if (!place || isFixed(DEGetControllingRelation(label)) || DEProcessMessage(label, get_label_offset, &offset) != 1)
        return;
    const double share = std::clamp((place->anchor.x - before.x) / before.width, 0., 1.);
    offset.x -= share * (ruler.boxOf(label, place->text).width - before.width);
    DEProcessMessage(label, set_label_offset, &offset);
}

DELabelOffset placeOfWhole(sDEObject* label, sDEObject* view, const DELabelOffset& place)
{
    return Ruler().boxOf(label, place).keptIn(sheetOf(view));
}

} // namespace de
