// Marks: how a figure shows what was measured. The measuring relation places them, and their label shows the number.
//
// distance_mark3 is a dimension line between two points, raised above them; angle_mark3 is an arc, or the corner of a
// right angle.

#include "places/vectors.h"

#include <numeric>

using namespace names;

namespace de {

namespace {

int passToNumber(sDEObject* mark, int message, void* data)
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

// Each page has its own layers.
bool isSeenBeside(sDEObject* object, sDEObject* other)
{
    const auto layerOf = [](sDEObject* one) { return DEGetAttributeElement(one, graphic_layers, 0); };
    return other != object && isDefined(other) && !hasState(other, DENoDisplay) && layerOf(other) == layerOf(object);
}

// ---------------------------------------------------------------------------------------------- distances

void setDistance(DEDistanceMark3Info& mark, const DEDistanceMark3Info& info)
{
    // An upright arrow has no place above its points. It comes down to them on the way, and doesn't leap.
    constexpr double height = 0.8, sloping = 0.9, steep = 0.95;
    mark = info;
    Vec offset;
    const std::optional<Vec> along = direction(vec(mark.endPoint) - vec(mark.startPoint));
    if (along && std::fabs(along->z) < steep) {
        const Vec up = Vec{0, 0, 1} - along->z * *along;
        const double part = std::min((steep - std::fabs(along->z)) / (steep - sloping), 1.0);
        offset = part * height / length(up) * up;
    }
    std::copy_n(&offset.x, 3, mark.offset);
}

// Whether the other distance begins where this one does, runs along it and ends earlier.
bool isPart(const Vec& start, const Vec& end, const Vec& otherStart, const Vec& otherEnd)
{
    constexpr double near = 1e-6;
    const Vec way = end - start, part = otherEnd - start;
    return length(otherStart - start) < near && length(part) < length(way) - near && dot(part, way) > 0 &&
           length(cross(part, way)) < near * length(way);
}

// The arrow of a whole distance lies above those of its parts.
DEDistanceMark3Info raised(sDEObject* object, DEDistanceMark3Info mark)
{
    const Vec start = vec(mark.startPoint), end = vec(mark.endPoint);
    int atStart = 0, atEnd = 0;
    for (sDEObject* measured : inputsOf(DEGetControllingRelation(object)))
        for (sDEObject* measure : usersOf(measured)) {
            sDEObject* other = DEGetAttributeElement(measure, out_distance_mark, 0);
            if (!isSeenBeside(object, other)) continue;
            const auto& its = *repOf<DEDistanceMark3Info>(other, distance_mark3);
            const Vec from = vec(its.startPoint), to = vec(its.endPoint);
            atStart += isPart(start, end, from, to) || isPart(start, end, to, from);
            atEnd += isPart(end, start, from, to) || isPart(end, start, to, from);
        }
    for (double& coordinate : mark.offset) coordinate *= 1 + std::max(atStart, atEnd);
    return mark;
}

// Where a view shows it right above one of its points, an arrow would seem to go beyond that. There it lies before
// them.
DEDistanceMark3Info raisedIn(const double* volume, sDEObject* object, const DEDistanceMark3Info& own)
{
    constexpr double beside = 0.1;
    DEDistanceMark3Info mark = raised(object, own);
    const Vec start = vec(mark.startPoint), end = vec(mark.endPoint), offset = vec(mark.offset);
    const std::optional<Walls> walls = wallsThrough(0.5 * (start + end), volume, HUGE_VAL);
    if (!walls) return mark;
    const std::optional<Vec> way = direction(end - start), up = direction(offset),
                             sight = direction(cross(vec((*walls)[0].data()), vec((*walls)[1].data())));
    if (!way || !up || !sight) return mark;
    const double aside = std::min(std::fabs(dot(cross(*way, *up), *sight)) / beside, 1.);
    const Vec before = dot(*up, *sight) < 0 ? -*sight : *sight;
    const Vec turned = length(offset) * direction(aside * *up + (1 - aside) * before).value_or(*up);
    std::copy_n(&turned.x, 3, mark.offset);
    return mark;
}

int drawDistance(sDEObject* object, const DEDistanceMark3Info& own, const DEGraphicDevice& device)
{
    constexpr int arrows_at_both_ends = 3;
    constexpr double overhang = 1.2;
    if (!isDefined(object) || !(device.kernel.flags & MK_DEVICE_CURVES)) return 0;
    DEProjectLabelAnchor centre{};
    centre.point.w = 1;
    const bool isInView = device.view && DEProcessMessage(device.view, calculate_label_offset, &centre) == 1;
    const DEDistanceMark3Info mark = isInView ? raisedIn(centre.volume, object, own) : raised(object, own);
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
    const DEDistanceMark3Info mark = raisedIn(shown.volume, object, own);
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

// Two arms and the way between them.
struct Sector {
    Vec corner, first, middle, last;

    double size() const { return between(first, middle) + between(middle, last); }
    bool has(const Vec& way) const
    {
        constexpr double flat = 0.02;
        const auto isWithin = [&](const Vec& from, const Vec& to) {
            return between(from, way) + between(way, to) < between(from, to) + flat;
        };
        return isWithin(first, middle) || isWithin(middle, last);
    }
};

std::optional<Sector> sectorOf(const DEAngleMark3Info& mark)
{
    const std::optional<Vec> corner = cornerOf(mark);
    if (!corner) return {};
    return Sector{*corner, vec(mark.firstPoint) - *corner, vec(mark.middlePoint) - *corner,
                  vec(mark.lastPoint) - *corner};
}

// How many angles lie one in the other within each one.
std::vector<int> depthsOf(const std::vector<Sector>& sectors)
{
    constexpr double smaller = 0.01;
    std::vector<size_t> order(sectors.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](size_t one) { return sectors[one].size(); });
    std::vector<int> depths(sectors.size());
    for (const size_t whole : order)
        for (const size_t part : order) {
            if (sectors[part].size() >= sectors[whole].size() - smaller) break;
            if (sectors[whole].has(sectors[part].middle)) depths[whole] = std::max(depths[whole], 1 + depths[part]);
        }
    return depths;
}

// The arc of a whole angle lies outside those of its parts, on which it would run. The largest one still ends on the
// sides of the angle.
DEAngleMark3Info widened(sDEObject* object, DEAngleMark3Info mark)
{
    constexpr double near = 1e-6, wider = 0.9, most = 1.1;
    const std::optional<Sector> own = sectorOf(mark);
    if (!own) return mark;
    std::vector<Sector> sectors{*own};
    for (sDEObject* other : membersOf(DEGetOwner(object), angle_mark3)) {
        if (!isSeenBeside(object, other)) continue;
        const auto sector = sectorOf(repOf<AngleMark>(other, angle_mark3)->info);
        if (sector && length(sector->corner - own->corner) < near) sectors.push_back(*sector);
    }
    const std::vector<int> depths = depthsOf(sectors);
    const double out = 1 + std::min(wider, most / std::max(1, std::ranges::max(depths))) * depths[0];
    for (double* point : {mark.firstPoint, mark.middlePoint, mark.lastPoint}) {
        const Vec place = own->corner + out * (vec(point) - own->corner);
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

int registerDistanceMark3Class()
{
    return registerClass(distance_mark3_class);
}
int registerAngleMark3Class()
{
    return registerClass(angle_mark3_class);
}

} // namespace de
