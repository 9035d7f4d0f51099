// light: where a light of the 3D views stands, and its colours.

#include "zyvde-class.h"
#include "zyvde-vectors.h"
#include "zyvde-views.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

struct Light {
    using Group = std::array<double, 4>;
    Group position{}, ambient{}, diffuse{}, specular{};
};

template <Light::Group Light::*group> Stored<Light, NoFamily> storedGroup(int name)
{
    return {name, [](const Light& rep, std::wstring& text) { text = vectorText(rep.*group); },
            [](Light& rep, const wchar_t* text) { return text && readVector(text, rep.*group); }};
}

void copyLight(const auto& from, auto& to)
{
    std::ranges::copy(from.position, std::begin(to.position));
    std::ranges::copy(from.ambient, std::begin(to.ambient));
    std::ranges::copy(from.diffuse, std::begin(to.diffuse));
    std::ranges::copy(from.specular, std::begin(to.specular));
}

const Class<Light> light_class{
    .id = light,
    .birth = DEDefined,
    .stored = {storedGroup<&Light::ambient>(ambient), storedGroup<&Light::specular>(specular),
               storedGroup<&Light::diffuse>(diffuse), storedGroup<&Light::position>(position)},
    .messages = {{get_light_value, [](const Light& rep, DELightValues& values) { copyLight(rep, values); }},
                 {set_light_value, [](Light& rep, const DELightValues& values) { copyLight(values, rep); }}},
};

} // namespace

DE_REGISTRATION(Light, light_class)

} // namespace de
