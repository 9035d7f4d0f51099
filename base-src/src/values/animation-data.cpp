// animation_data: whether, how fast and in which direction its owner moves by itself.

#include "zyvde-class.h"

#include "zyvde-base.h"

#include <algorithm>
#include <iterator>

using namespace names;

namespace de {

namespace {

struct Animation : DEAnimationData {
    Animation() : DEAnimationData{} { initialised = 1; }
};

const wchar_t* const speed_units[] = {L"cm/s", L"rpm"};
constexpr int unit_count = std::size(speed_units);

int write(sDEObject* object, const Animation& rep, sDETreeRep* node)
{
    if (!isDefined(object)) return passOn;
    if (rep.speedUnit < 0 || rep.speedUnit >= unit_count) return -1;
    const bool written = addElement(node, reverse, rep.reverse ? L"yes" : L"no") &&
                         addElement(node, speed_unit, speed_units[rep.speedUnit]) &&
                         addElement(node, speed, exactNumberText(rep.speed, 8)) &&
                         addElement(node, state, rep.animated ? L"animated" : L"not_animated");
    return written ? passOn : -1;
}

int read(sDEObject* object, Animation& rep, const sDETreeRep& element)
{
    const wchar_t* text = element.text ? element.text : L"";
    const auto says = [=](const wchar_t* word) { return DEParseWord(text, nullptr, word) > 0; };
    bool defined = true;
    switch (element.name) {
    case state:
        // The element for the state that all objects have goes by the same name.
        if (!says(L"animated") && !says(L"not_animated")) return passOn;
        rep.animated = says(L"animated");
        break;
    case speed:
        rep.speed = 0;
        readText(text, rep.speed);
        break;
    case speed_unit: {
        const auto unit = std::ranges::find_if(speed_units, says);
        defined = unit != std::end(speed_units);
        if (defined) rep.speedUnit = static_cast<int>(unit - speed_units);
        break;
    }
    case reverse: rep.reverse = says(L"yes"); break;
    default: return passOn;
    }
    setDefined(object, defined);
    notifyValueChanged(object);
    return 1;
}

const Class<Animation> animation_data_class{
    .id = animation_data,
    .birth = DEDefined,
    .messages = {{serialize_value_elements, write},
                 {parse_value_element, read},
                 {get_animation_data, [](const Animation& rep, DEAnimationData& out) { out = rep; }},
                 {set_animation_data,
                  [](Animation& rep, const DEAnimationData& given) { static_cast<DEAnimationData&>(rep) = given; }}},
};

} // namespace

DE_REGISTRATION(AnimationData, animation_data_class)

} // namespace de
