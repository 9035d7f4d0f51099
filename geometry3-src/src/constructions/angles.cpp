// Angles between the sides of a corner, between a line and a plane, and of an arc, in degrees. A mark in the figure
// shows where the first two were measured.

#include "constructions/orientation.h"

using namespace names;

namespace de {

namespace {

constexpr MKUnits degrees{MK_DEGREES, 0, 0};

// ---------------------------------------------------------------------------------------------- marks

using Coordinates = std::array<double, 3>;

// A direction across another one: turned by a right angle in the plane of two axes, after its shadow there.
std::optional<Vec> turned(const Coordinates& d, int i, int j)
{
    Coordinates across{};
    across[i] = d[j];
    across[j] = -d[i];
    return direction(vec(across.data()));
}

int largestOf(const Coordinates& d)
{
    const auto size = [](double a, double b) { return std::fabs(a) < std::fabs(b); };
    return static_cast<int>(std::ranges::max_element(d, size) - d.begin());
}

// The points are those of an arc, or the corners of a square beside the vertex.
bool setMark(DEAngleMark3Info& mark, bool isSquare, const Vec& vertex, const Vec& side, const Vec& middle,
             const Vec& otherSide)
{
    constexpr double half_diagonal = 0.7071067811865476;
    const double shorten = isSquare ? half_diagonal : 1;
    const auto set = [&](double* place, const Vec& way) {
        const Vec point = vertex + way;
        std::ranges::copy(std::array{point.x, point.y, point.z}, place);
    };
    mark.mode = isSquare;
    set(mark.firstPoint, shorten * side);
    set(mark.middlePoint, middle);
    set(mark.lastPoint, shorten * otherSide);
    return true;
}

// The sides of a straight angle don't tell in which plane it lies. Its arc bulges in the plane of the two axes that the
// line is nearest to.
std::optional<Vec> acrossLine(const Vec& line)
{
    const Coordinates d{line.x, line.y, line.z};
    const int i = largestOf(d), next = (i + 1) % 3, last = (i + 2) % 3;
    return turned(d, i, std::fabs(d[last]) > std::fabs(d[next]) ? last : next);
}

bool markCorner(DEAngleMark3Info& mark, const std::array<sMKPoint3*, 3>& points, double angle)
{
    constexpr double precision = 0.001, part = 0.45; // the arcs at both ends of a short side stay apart
    const auto a = placeOf(points[0]), vertex = placeOf(points[1]), b = placeOf(points[2]);
    if (!a || !vertex || !b) return false;
    const double radius = std::min({part * length(*a - *vertex), part * length(*b - *vertex), 1.0});
    const auto toA = direction(*a - *vertex), toB = direction(*b - *vertex);
    if (!toA || !toB) return false;
    const bool isRight = std::fabs(angle - 90) < precision;
    auto middle = direction(radius * *toA + radius * *toB);
    if (!middle) middle = acrossLine(*b - *a);
    return middle && setMark(mark, isRight, *vertex, radius * *toA, radius * *middle, radius * *toB);
}

// On which side of the plane most of a segment or vector lies, seen along its line; 0 for all other lines. Where it
// doesn't reach the plane, the vertex moves to its nearer end.
double sideOfPart(sDEObject* line, const Vec& along, Vec& vertex)
{
    constexpr double clearly = 1e-6;
    DESubline3Info part{};
    const Point3 start, end;
    sDEObject* relation = DEGetControllingRelation(line);
    if (!isA<line_of_subline3, line_of_vector3>(relation)) return 0;
    sDEObject* source = inputOf(relation, {isA<line_of_vector3>(relation) ? in_vector : in_subline, 0});
    if (!getSubline3Info(source, &part) || mk().MKGetEndpointsOfSubline3(part.line, part.subset, start, end) <= 0)
        return 0;
    const auto from = placeOf(start), to = placeOf(end);
    if (!from || !to) return 0;
    const double first = dot(*from - vertex, along), last = dot(*to - vertex, along);
    if (first * last > 0) vertex = vertex + (std::fabs(first) < std::fabs(last) ? first : last) * along;
    return std::fabs(last) > std::fabs(first) + clearly ? last : first;
}

// Between the line and its shadow on the plane, on the side of a segment. A whole line has its mark above the plane,
// whichever way that looks.
bool markSlope(DEAngleMark3Info& mark, sDEObject* line, sMKPlane3* plane, sMKPoint3* meeting)
{
    sMKLine3* handle = getMKLine3(line);
    if (mk().MKGetPointByLineAndPlane3(plane, handle, meeting) != 1) return false;
    auto vertex = placeOf(meeting);
    const auto along = direction(directionOf(handle)), normal = direction(normalOf(plane));
    if (!vertex || !along || !normal) return false;
    double side = sideOfPart(line, *along, *vertex);
    if (side == 0) side = (isZero(normal->z) ? 1 : normal->z) * dot(*along, *normal);
    const Vec way = side < 0 ? -1 * *along : *along;
    auto shadow = direction(way - dot(way, *normal) * *normal);
    const bool isRight = !shadow;
    if (isRight) {
        const Coordinates upright{way.x, way.y, way.z};
        const int i = largestOf(upright);
        shadow = turned(upright, (i + 1) % 3, i);
        if (!shadow) return false;
    }
    const Vec sum = *shadow + way;
    return setMark(mark, isRight, *vertex, *shadow, direction(sum).value_or(sum), way);
}

// ---------------------------------------------------------------------------------------------- angles

int betweenPoints(sMKPoint3* a, sMKPoint3* vertex, sMKPoint3* b, Number& angle, DEAngleMark3Info& mark,
                  Defined& defined)
{
    // A point that was dragged onto the vertex lies there but for rounding, which gives no direction.
    constexpr double apart = 1e-6;
    const auto isAtVertex = [&](sMKPoint3* end) {
        const auto place = placeOf(end), at = placeOf(vertex);
        return at && place && length(*place - *at) < apart;
    };
    if (isAtVertex(a) || isAtVertex(b)) return 0;
    double value = 0;
    if (mk().MKGetAngleByThreePoints3(vertex, a, b, 1, angle.value) <= 0 ||
        mk().MKGetRealDoubleValue(angle.value, &value) < 0)
        return 0;
    angle.units = degrees;
    defined.output[1] = markCorner(mark, {a, vertex, b}, value);
    return 1;
}

int betweenLineAndPlane(sDEObject* line, sMKPlane3* plane, Number& angle, DEAngleMark3Info& mark, Defined& defined,
                        Point3& place)
{
    if (mk().MKGetAngleByLineAndPlane3(getMKLine3(line), plane, 1, angle.value) <= 0) return 0;
    angle.units = degrees;
    defined.output[1] = markSlope(mark, line, plane, place);
    return 1;
}

int ofArc(const DESubconic3Info& arc, Number& angle)
{
    angle.units = degrees;
    return mk().MKGetAngleByCircleArc3(arc.conic, arc.subset, true, angle.value);
}

// ---------------------------------------------------------------------------------------------- the tools

bool isArc(sDEObject* object)
{
    DESubconic3Info info{};
    return isA<subconic3>(object) && DEProcessMessage(object, get_subconic3_info, &info) == 1 &&
           info.type == DECircleArc;
}

// Both sides may lead to the same place, but not be the same point.
int areSidesAndVertex(const Picks& picks)
{
    for (int i = 0; i < picks.count(); ++i)
        for (int j = 0; j < i; ++j) {
            if (picks[i] == picks[j] || areOutputsEqual(picks[i], picks[j]) == 1) return 0;
            if ((i == 1 || j == 1) && sameNumericalObjects(picks[i], picks[j]) == 1) return 0;
        }
    return 1;
}

void showSides(const Picks& picks)
{
    if (!picks.hovers() || picks.count() < 2) return;
    picks.preview(segment_by_two_points3, {picks.picked(1), picks.picked(0)});
    if (picks.count() == 3) picks.preview(segment_by_two_points3, {picks.picked(1), picks.picked(2)});
}

// The same corner, its sides in any order.
int isSameCorner(const Question& question)
{
    sDEObject* other = DEGetControllingRelation(question.object);
    if (!isA<real>(question.object) || !isA<angle_by_three_points3>(other)) return 0;
    const auto own = [&](int i) { return question.input(i); };
    const auto theirs = [&](int i) { return inputOf(other, {in_points, i}); };
    if (!own(0) || !own(1) || !own(2) || own(1) != theirs(1)) return 0;
    return (own(0) == theirs(0) && own(2) == theirs(2)) || (own(0) == theirs(2) && own(2) == theirs(0));
}

const Construction angles[] = {
    {.id = angle_by_three_points3,
     .key = "abtp3",
     .in = {{in_points, isA<point3>, 3}},
     .out = {{out_real, real}, {.attribute = out_angle_mark, .classId = angle_mark3, .optional = true}},
     .compute = betweenPoints,
     .tool = {.help = {"angle_by_x", "defined_in_x", "and_by_x"},
              .repeats = true,
              .check = areSidesAndVertex,
              .preview = showSides,
              .label = "angle_by_three_points"},
     .belongs = {isSameCorner},
     .type = L"angle3"},

    {.id = angle_by_line_and_plane3,
     .key = "ablap3",
     .in = {{in_line, isA<line3>}, {in_plane, isA<plane3>}},
     .out = {{out_real, real}, {.attribute = out_angle_mark, .classId = angle_mark3, .optional = true}},
     .compute = betweenLineAndPlane,
     .tool = {.help = {"angle_by_x", "angle_by_x"}, .then = {"and_x", "and_x"}, .label = "angle_by_line_and_plane"},
     .belongs = {sameInputs},
     .type = L"angle3"},

    {.id = angle_by_circle_arc3,
     .key = "abca3",
     .in = {{in_arc, isArc}},
     .out = {{out_real, real}},
     .compute = ofArc,
     .tool = {.help = {"angle_by_x"}, .label = "angle_by_circle_arc", .labelled = Tool::Input},
     .belongs = {sameInputs},
     .type = L"angle3"},
};

// Some documents tell in which plane a straight angle lay.
const Class<NoRep, Construction> corner_class{
    .id = 0, .stored = {{orientation, false, [](sDEObject*, const wchar_t*) { return true; }}}};

} // namespace

int registerAngleConstructions()
{
    const auto& [atCorner, ofSlope, ofArc] = angles;
    return registerConstruction(atCorner, corner_class) & registerConstruction(ofSlope) & registerConstruction(ofArc);
}

} // namespace de
