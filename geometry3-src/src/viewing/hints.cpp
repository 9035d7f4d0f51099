// Hints: what a view shows while the user places or drags a point in space, and nowhere else.
//
// pointhint3 shows how high the point is: a disc of the ground's grid below it, a line up to it, and a dot at each unit
// of height. arrowhint3 shows a direction in which the point can move.

#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- grid

// The line of the grid at `place` across one axis, as far as it lies in the disc around `center`.
void drawGridLine(Primitive& lines, const DEPointHint3Info& hint, int axis, double place)
{
    const double distance = place - hint.point[axis], reach = hint.radius * hint.radius - distance * distance;
    if (reach < 0) return;
    const int along = 1 - axis;
    for (const double side : {-1, 1}) {
        double end[4] = {0, 0, 0, 1};
        end[axis] = place;
        end[along] = hint.point[along] + side * std::sqrt(reach);
        lines.vertex(end, 0, &end[along]);
    }
}

int drawPointHint(sDEObject* object, const DEPointHint3Info& hint, const DEGraphicDevice& device)
{
    // Far from the figure the grid's steps would vanish in rounding, and the dots would never end.
    constexpr double farthest = 10000;
    const auto& [x, y, z] = hint.point;
    if (!isDefined(object) || !(length(vec(hint.point)) < farthest)) return 0;
    if (device.kernel.flags & MK_DEVICE_CURVES) {
        Primitive lines(device.kernel, MK_SEGMENTS);
        for (const int axis : {0, 1}) {
            const double last = std::ceil(hint.point[axis] + hint.radius);
            for (double place = std::floor(hint.point[axis] - hint.radius); place <= last; ++place)
                drawGridLine(lines, hint, axis, place);
        }
        const double foot[4] = {x, y, 0, 1}, top[4] = {x, y, z, 1};
        lines.vertex(foot, 0, &foot[2]);
        lines.vertex(top, 0, &top[2]);
    }
    if (device.kernel.flags & MK_DEVICE_POINTS) {
        Primitive dots(device.kernel, MK_POINTS);
        for (double height = 0; height < std::fabs(z); ++height) {
            const double dot[4] = {x, y, std::copysign(height, z), 1};
            dots.vertex(dot);
        }
    }
    return 0;
}

const Class<DEPointHint3Info> pointhint3_class{
    .id = pointhint3,
    .parent = gobject,
    .graphics = point_graphics | curve_graphics,
    .birth = DEDefined | DEHint,
    .messages = {{get_primitive_dimension, DESurfacePrimitive},
                 {set_pointhint_info, [](DEPointHint3Info& hint, const DEPointHint3Info& info) { hint = info; }},
                 {render_graphic3, drawPointHint}},
};

// ---------------------------------------------------------------------------------------------- arrow

void setArrow(DEArrowHint3Info& hint, const DEArrowHint3Info& info)
{
    hint = info;
    if (const std::optional<Vec> unit = direction(vec(info.direction))) std::copy_n(&unit->x, 3, hint.direction);
}

// Two arrows that start at some distance from the point and lead away from it.
int drawArrow(sDEObject* object, const DEArrowHint3Info& hint, const DEGraphicDevice& device)
{
    constexpr int arrow_head = 2;
    constexpr double gap = 0.5, end = 1;
    if (!isDefined(object) || !(device.kernel.flags & MK_DEVICE_CURVES)) return 0;
    Primitive arrows(device.kernel, MK_SEGMENTS);
    for (const double side : {1, -1})
        for (const double distance : {gap, end}) {
            const double along = distance - gap;
            const Vec place = vec(hint.point) + side * distance * vec(hint.direction);
            arrows.vertex(place.homogeneous().data(), distance == end ? arrow_head : 0, &along);
        }
    return 0;
}

const Class<DEArrowHint3Info> arrowhint3_class{
    .id = arrowhint3,
    .parent = gobject,
    .graphics = curve_graphics,
    .birth = DEDefined | DEHint,
    .messages = {{get_primitive_dimension, DESurfacePrimitive},
                 {set_arrowhint_info, setArrow},
                 {render_graphic3, drawArrow}},
};

} // namespace

DE_REGISTRATION(Pointhint3, pointhint3_class)
DE_REGISTRATION(Arrowhint3, arrowhint3_class)

} // namespace de
