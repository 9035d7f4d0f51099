// Marks: how a figure shows what was measured. The measuring relation places them, and their label shows the number.
//
// distance_mark3 is a dimension line between two points, raised above them; angle_mark3 is an arc, or the corner of a
// right angle.

#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

int passToNumber(sDEObject* mark, DEAnyMessage message, void* data)
{
    return DEProcessMessage(getNumberOn(mark), message, data);
}

const SharedAnswers mark_answers = {
    {query_accept_name_label, 0},
    {get_primitive_dimension, DECurvePrimitive},
    {get_number_precision, passToNumber},
    {set_number_precision, passToNumber},
    {get_number_allow_approx, passToNumber},
    {set_number_allow_approx, passToNumber},
};

// The other marks of the class that the page shows. Each page has its own layers.
Objects marksBeside(sDEObject* object, int markClass)
{
    const auto layerOf = [](sDEObject* one) { return DEGetAttributeElement(one, graphic_layers, 0); };
    Objects marks = membersOf(DEGetOwner(object), markClass);
    std::erase_if(marks, [&](sDEObject* other) {
        return other == object || !isDefined(other) || hasState(other, DENoDisplay) ||
               layerOf(other) != layerOf(object);
    });
    return marks;
}

// ---------------------------------------------------------------------------------------------- distances

void setDistance(DEDistanceMark3Info& mark, const DEDistanceMark3Info& info)
{
    constexpr double height = 0.8, steep = 0.95; // an upright arrow has no place above its points
    mark = info;
    const std::optional<Vec> along = direction(vec(mark.endPoint) - vec(mark.startPoint));
    const Vec up = along && std::fabs(along->z) < steep ? Vec{0, 0, 1} - along->z * *along : Vec{};
    const Vec offset = height * direction(up).value_or(Vec{});
    std::copy_n(&offset.x, 3, mark.offset);
}

// Whether a distance from the same start lies on this one.
bool isPart(const Vec& start, const Vec& end, const Vec& otherStart, const Vec& otherEnd)
{
    constexpr double near = 1e-6;
    const double size = length(end - start), part = length(otherEnd - start);
    return length(otherStart - start) < near && part < size - near && part + length(end - otherEnd) < size + near;
}

// The arrow of a whole distance lies above those of its parts.
DEDistanceMark3Info raised(sDEObject* object, DEDistanceMark3Info mark)
{
    const Vec start = vec(mark.startPoint), end = vec(mark.endPoint);
    int atStart = 0, atEnd = 0;
    for (sDEObject* other : marksBeside(object, distance_mark3)) {
        const auto& its = *repOf<DEDistanceMark3Info>(other, distance_mark3);
        const Vec from = vec(its.startPoint), to = vec(its.endPoint);
        atStart += isPart(start, end, from, to) || isPart(start, end, to, from);
        atEnd += isPart(end, start, from, to) || isPart(end, start, to, from);
    }
    for (double& coordinate : mark.offset) coordinate *= 1 + std::max(atStart, atEnd);
    return mark;
}

int drawDistance(sDEObject* object, const DEDistanceMark3Info& own, const DEGraphicDevice& device)
{
    constexpr int arrows_at_both_ends = 3;
    constexpr double overhang = 1.2;
    if (!isDefined(object) || !(device.kernel.flags & MK_DEVICE_CURVES)) return 0;
    const DEDistanceMark3Info mark = raised(object, own);
    const Vec start = vec(mark.startPoint), end = vec(mark.endPoint), offset = vec(mark.offset);
    Primitive lines(device.kernel, MK_SEGMENTS);
    const auto draw = [&](const Vec& from, const Vec& to, int flags) {
        const double none = 0, way = length(to - from);
        lines.vertex(from.homogeneous().data(), flags, &none);
        lines.vertex(to.homogeneous().data(), flags, &way);
    };
    draw(start, start + overhang * offset, 0);
    draw(end, end + overhang * offset, 0);
    draw(start + offset, end + offset, arrows_at_both_ends);
    return 0;
}

int getArrow(sDEObject* object, const DEDistanceMark3Info& own, DEShownEnds& shown)
{
    const DEDistanceMark3Info mark = raised(object, own);
    const Point3 start, end;
    const Line3 line;
    const LineSubset3 arrow;
    const auto setAbove = [&](const double* point, sMKPoint3* above) {
        const Vec place = vec(point) + vec(mark.offset);
        return mk().MKSetPointDoubleCoordinates3(place.homogeneous().data(), above) >= 0;
    };
    return setAbove(mark.startPoint, start) && setAbove(mark.endPoint, end) &&
           mk().MKGetSegmentByTwoPoints3(start, end, line, arrow) > 0 && findShownEnds(line, arrow, shown);
}

const Class<DEDistanceMark3Info> distance_mark3_class{
    .id = distance_mark3,
    .parent = gobject,
    .graphics = curve_graphics,
    .shared = {&mark_answers},
    .messages = {{get_distance_mark3_info, [](sDEObject* object, const DEDistanceMark3Info& mark,
                                              DEDistanceMark3Info& info) { info = raised(object, mark); }},
                 {set_distance_mark3_info, setDistance},
                 {get_label_relation_class, label_of_distance_mark3},
                 {get_shown_ends, getArrow},
                 {render_graphic3, drawDistance}},
};

// ---------------------------------------------------------------------------------------------- angles

struct AngleMark {
    DEAngleMark3Info info{};
    // Working values for drawing.
    Scratch<std::array<Point3, 3>> points;
    Scratch<Conic3> circle;
    Scratch<ConicSubset3> arc;
};

double between(const Vec& one, const Vec& other)
{
    return std::atan2(length(cross(one, other)), dot(one, other));
}

struct Sector {
    Vec corner, first, last; // the arms, seen from the corner

    explicit Sector(const DEAngleMark3Info& mark)
        : corner(cornerOf(mark).value_or(vec(mark.middlePoint))),
          first(vec(mark.firstPoint) - corner),
          last(vec(mark.lastPoint) - corner)
    {
    }
    bool has(const Sector& part) const
    {
        constexpr double near = 1e-6, clearly = 0.01; // radians
        const double size = between(first, last);
        const auto isWithin = [&](const Vec& arm) { return between(first, arm) + between(arm, last) < size + clearly; };
        return length(part.corner - corner) < near && between(part.first, part.last) < size - clearly &&
               isWithin(part.first) && isWithin(part.last);
    }
};

// The arc of a whole angle lies outside those of its parts. The largest one still ends on the sides of the angle.
DEAngleMark3Info widened(sDEObject* object, DEAngleMark3Info mark)
{
    constexpr double step = 0.45, widest = 2.15;
    const Sector own(mark);
    const auto parts = std::ranges::count_if(marksBeside(object, angle_mark3), [&](sDEObject* other) {
        return own.has(Sector(repOf<AngleMark>(other, angle_mark3)->info));
    });
    for (double* point : {mark.firstPoint, mark.middlePoint, mark.lastPoint}) {
        const Vec place = own.corner + std::min(1 + step * parts, widest) * (vec(point) - own.corner);
        std::copy_n(&place.x, 3, point);
    }
    return mark;
}

void drawCorner(const DEAngleMark3Info& mark, const MKGraphicDevice& device)
{
    Primitive lines(device, MK_SEGMENTS);
    const auto draw = [&](const double* point, double along) {
        lines.vertex(vec(point).homogeneous().data(), 0, &along);
    };
    draw(mark.firstPoint, 0);
    draw(mark.middlePoint, 1);
    draw(mark.middlePoint, 1);
    draw(mark.lastPoint, 0);
}

int drawAngle(sDEObject* object, const AngleMark& own, const DEGraphicDevice& device)
{
    if (!isDefined(object) || !(device.kernel.flags & MK_DEVICE_CURVES)) return 0;
    const DEAngleMark3Info mark = widened(object, own.info);
    const std::array<Point3, 3>& points = own.points.get();
    const double* const places[] = {mark.firstPoint, mark.middlePoint, mark.lastPoint};
    for (int i = 0; i < 3; ++i)
        if (mk().MKSetPointDoubleCoordinates3(vec(places[i]).homogeneous().data(), points[i]) < 0) return -1;
    const bool areDistinct = !mk().MKArePointsEqual3(points[0], points[1]) &&
                             !mk().MKArePointsEqual3(points[1], points[2]) &&
                             !mk().MKArePointsEqual3(points[2], points[0]);
    if (mark.mode) drawCorner(mark, device.kernel);
    if (mark.mode || !areDistinct) return areDistinct ? 0 : -1;

    sMKConic3* circle = own.circle.get();
    sMKConicSubset3* arc = own.arc.get();
    const bool drawn = mk().MKGetCircleArcByThreePoints3(points[0], points[2], points[1], nullptr, circle, arc) > 0 &&
                       mk().MKClipConicSubset3(arc, circle, device.clipTransfo) >= 0 &&
                       mk().MKDiscretizeGraphicConic3(arc, circle, &device.kernel) >= 0;
    return drawn ? 0 : -1;
}

const Class<AngleMark> angle_mark3_class{
    .id = angle_mark3,
    .parent = gobject,
    .graphics = curve_graphics,
    .shared = {&mark_answers},
    .messages = {{get_angle_mark3_info, [](sDEObject* object, const AngleMark& mark,
                                           DEAngleMark3Info& info) { info = widened(object, mark.info); }},
                 {set_angle_mark3_info, [](AngleMark& mark, const DEAngleMark3Info& info) { mark.info = info; }},
                 {get_label_relation_class, label_of_angle_mark3},
                 {render_graphic3, drawAngle}},
};

} // namespace

DE_REGISTRATION(DistanceMark3, distance_mark3_class)
DE_REGISTRATION(AngleMark3, angle_mark3_class)

} // namespace de
