// Objects that exist but can't be seen: they were hidden, deleted while others still need their construction, or given
// no style. Who builds such an object again, or builds on it, wants to see it.

#include "document.h"

#include "editing/faces.h"

using namespace names;

namespace de {

namespace {

// The corners of a figure are not enough to see it by.
bool hasNoStyle(sDEObject* member)
{
    DEGraphicAttributesValues looks{};
    DEProcessMessage(member, get_graphic_attributes_values, &looks);
    const unsigned figure = looks.mask & (DECurveStyle | DESurfaceStyle);
    return figure ? !looks.curveStyle && !looks.surfaceStyle : looks.mask & DEPointStyle && !looks.pointStyle;
}

// A figure comes with its name and colours, and a number with the label that shows it and the mark on which that
// stands.
Objects withCompany(sDEObject* member)
{
    Objects all{member};
    if (isA(member, gobject))
        std::ranges::copy(companyOf(member), std::back_inserter(all));
    else
        all.push_back(getFirstContainingLabel(member));
    all.push_back(DEGetAttributeElement(DEGetControllingRelation(all.back()), in_object, 0));
    if (!isA(all.back(), angle_mark3) && !isA(all.back(), distance_mark3)) all.pop_back();
    std::erase_if(all, [](sDEObject* one) { return !isA(one, gobject); });
    return all;
}

} // namespace

bool Document::isInSight(sDEObject* member)
{
    const Objects shown = elementsOf(getActiveView(), layers);
    return !hasState(member, DENoDisplay) &&
           std::ranges::count(shown, DEGetAttributeElement(member, graphic_layers, 0)) && !hasNoStyle(member);
}

Objects Document::bringIntoSight(sDEObject* member)
{
    DEGraphicAttributesInfo seen{.layers = DEGetAttributeElement(getActiveView(), layers, 0)};
    const Objects all = withCompany(member);
    for (sDEObject* one : all) {
        setState(one, DENoDisplay, false);
        // As new objects have it.
        if (hasNoStyle(one))
            for (const int style : {point_style, curve_style, surface_style}) DEClearAttribute(one, style);
        DEProcessMessage(one, set_graphic_attributes_info, &seen);
    }
    return all;
}

} // namespace de
