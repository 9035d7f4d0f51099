// A part of a line: a segment between two points, a ray, or any set of intervals.

#include "objects/implicit-objects.h"
#include "objects/value-object.h"
#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

struct Subline {
    Line3 line;
    LineSubset3 subset;
    int type = DEUndefinedSubline;
    Subtypes subtypes;
    std::vector<Point3> points; // a segment's ends
    Scratch<LineSubset3> visible;
};

constexpr const wchar_t* SublineSubtypesBitNames[] = {L"undefined", L"point",  L"segment",    L"ray",
                                                      L"general",   L"vector", L"null-vector"};
constexpr const wchar_t* type_names[] = {L"subline3", L"segment3", L"segment3", L"ray3"};

bool hasEnds(const Subline& rep)
{
    return rep.type == DEPointSubline || rep.type == DESegment;
}

// ---------------------------------------------------------------------------------------------- value

// Everything but a segment comes from a construction, which computes it again.
bool writeEnds(const Subline& rep, std::wstring& text)
{
    if (rep.type == DESegment) writePoints(rep.points, text);
    return rep.type == DESegment;
}

bool readEnds(Subline& rep, const wchar_t* text)
{
    std::vector<Point3> ends(2);
    const int type = readPoints(text, ends) ? mk().MKGetSegmentByTwoPoints3(ends[0], ends[1], rep.line, rep.subset) : 0;
    if (type <= 0) return false;
    rep.points = std::move(ends);
    rep.type = type;
    return true;
}

void getInfo(const Subline& rep, DESubline3Info& info)
{
    info = {rep.line,
            rep.subset,
            rep.type,
            static_cast<int>(rep.subtypes.value),
            static_cast<int>(rep.points.size()),
            handlesOf(rep.points)};
}

void setInfo(Subline& rep, const DESubline3Info& info)
{
    rep.type = info.type;
    copyPoints(info.count, info.points, rep.points);
}

int image(sMKTransfo3* transfo, const Subline& from, Subline& to)
{
    const int status = image(transfo, from.line, to.line);
    if (status < 0) return -1;
    to.subset = from.subset;
    to.type = from.type;
    const int points = imageOfPoints(transfo, from.points, to.points);
    if (points < 0) return -1;
    // A huge dilation may leave a segment without an end.
    const auto isFar = [](const Point3& point) { return !placeOf(point); };
    return hasEnds(from) && std::ranges::any_of(to.points, isFar) ? 0 : std::min(status, points);
}

// ---------------------------------------------------------------------------------------------- drawing, measures

int draw(sDEObject* object, const Subline& rep, const DEGraphicDevice& device)
{
    if (!isDefined(object) || rep.type == DEPointSubline) return 0;
    if (drawVisible<sMKLine3>(device, rep.line, rep.subset, device.clipTransfo, rep.visible) < 0) return -1;
    drawMarkers(device, rep.points);
    return 0;
}

int getMiddle(const Subline& rep, sDEObject* target)
{
    sMKPoint3* middle = pointToFill(target);
    if (!middle) return -1;
    return hasEnds(rep) && rep.points.size() == 2 ? getMean(rep.points, middle) : 0;
}

int getDilationFactor(sDEObject* object, const Subline& rep, const DEGetDilationFactor3& request)
{
    return rep.type == DESegment ? getDilationFactorOfLines(object, request) : 0;
}

constexpr ImplicitObject places[] = {
    {DEPickVertex, {vertex_of_subline3, {{in_subline, Picked::This}}, out_point, ByRay}},
    {DEPickIntersection,
     {point_by_two_coplanar_lines3, {{in_lines, Picked::Line}, {in_lines, Picked::Line}}, out_point}},
    {DEPickSupport, {line_of_subline3, {{in_subline, Picked::This}}, out_line}},
    {DEPickPointOnCurve, {free_point_on_line3, {{in_line, Picked::This}}, out_point, ByRay}},
};

const Class<Subline> subline3_class{
    .id = subline3,
    .parent = gobject,
    .graphics = point_graphics | curve_graphics,
    .stored = {{value, writeEnds, readEnds, Value},
               {allowed_subtypes, false, readSubtypes<Subline, SublineSubtypesBitNames>}},
    .shared = {&constructed_answers},
    .messages = {{get_subline3_info, getInfo},
                 {set_subline3_info, setInfo},
                 {check_subtype, acceptsSubtype<subline3, Subline>},
                 {get_primitive_dimension, DECurvePrimitive},
                 {get_label_relation_class, label_of_subline3},
                 {render_graphic3, draw},
                 {get_text_facet, showTypeOf<type_names, Subline>},
                 {create_implicit_objects, createImplicit<places>},
                 {apply_transfo3, applyTransfo<subline3, Subline>},
                 {query_trace3_source,
                  [](sDEObject* object, const Subline& rep) { return rep.type == DESegment && hasRelation(object); }},
                 {query_length3_target, hasEnds},
                 {compute_length3, computeLengthOfLine},
                 {get_shown_ends, getShownEndsOfLine},
                 {compute_distance3, computeDistanceOfLines},
                 {query_get_barycenter, hasEnds},
                 {get_barycenter, getMiddle},
                 {query_define_dilation_factor, [](const Subline& rep) { return rep.type == DESegment; }},
                 {get_dilation_factor, getDilationFactor}},
};

} // namespace

DE_REGISTRATION(Subline3, subline3_class)

} // namespace de
