// A part of a conic: the arc of a circle from one point through a second to a third.

#include "objects/implicit-objects.h"
#include "objects/value-object.h"

using namespace names;

namespace de {

namespace {

struct Subconic {
    Conic3 conic;
    ConicSubset3 subset;
    int type = DEUndefinedSubconic;
    Subtypes subtypes;
    std::vector<Point3> points; // an arc's start, a point that it passes, and its end
    Scratch<ConicSubset3> visible;
};

constexpr const wchar_t* SubconicSubtypesBitNames[] = {L"undefined", L"circle_arc"};
constexpr const wchar_t* type_names[] = {L"subconic3", L"circle_arc3"};

int isArc(const Subconic& rep)
{
    return rep.type == DECircleArc;
}

// Answers 1 for an arc.
int joinPoints(const std::vector<Point3>& points, Subconic& rep)
{
    return mk().MKGetCircleArcByThreePoints3(points[0], points[2], points[1], nullptr, rep.conic, rep.subset);
}

bool writeArc(const Subconic& rep, std::wstring& text)
{
    if (isArc(rep)) writePoints(rep.points, text);
    return isArc(rep);
}

bool readArc(Subconic& rep, const wchar_t* text)
{
    std::vector<Point3> points(3);
    if (!readPoints(text, points) || joinPoints(points, rep) <= 0) return false;
    rep.points = std::move(points);
    rep.type = DECircleArc;
    return true;
}

void getInfo(const Subconic& rep, DESubconic3Info& info)
{
    info = {rep.conic,
            rep.subset,
            DEUndefinedConic,
            rep.type,
            static_cast<int>(rep.subtypes.value),
            static_cast<int>(rep.points.size()),
            handlesOf(rep.points)};
}

void setInfo(Subconic& rep, const DESubconic3Info& info)
{
    rep.type = info.type;
    copyPoints(info.nPoints, info.points, rep.points);
}

// The kernel places an arc by its circle's own points, so the image is joined anew from the images of the three.
int image(sMKTransfo3* transfo, const Subconic& from, Subconic& to)
{
    const int status = image(transfo, from.conic, to.conic);
    if (status < 0) return -1;
    to.subset = from.subset;
    to.type = from.type;
    const int mapped = std::min(status, imageOfPoints(transfo, from.points, to.points));
    return mapped > 0 && to.points.size() == 3 ? std::min(joinPoints(to.points, to), 1) : mapped;
}

int draw(sDEObject* object, const Subconic& rep, const DEGraphicDevice& device)
{
    if (!isDefined(object)) return 0;
    if (drawVisible<sMKConic3>(device, rep.conic, rep.subset, device.clipTransfo, rep.visible) < 0) return -1;
    drawMarkers(device, rep.points, 2);
    return 0;
}

int getLength(const Subconic& rep, const DEComputeLength3& request)
{
    return isArc(rep) && request.result ? mk().MKGetLengthOfConicArc3(rep.conic, rep.subset, request.result) : -1;
}

constexpr ImplicitObject places[] = {
    {DEPickVertex, {vertex_of_subconic3, {{in_subconic, Picked::This}}, out_point, ByRay}},
    {DEPickSupport, {conic_of_subconic3, {{in_subconic, Picked::This}}, out_conic}},
};

const Class<Subconic> subconic3_class{
    .id = subconic3,
    .parent = gobject,
    .graphics = point_graphics | curve_graphics,
    .stored = {{value, writeArc, readArc, Value},
               {allowed_subtypes, false, readSubtypes<Subconic, SubconicSubtypesBitNames>}},
    .shared = {&constructed_answers},
    .messages = {{get_subconic3_info, getInfo},
                 {set_subconic3_info, setInfo},
                 {check_subtype, acceptsSubtype<subconic3, Subconic>},
                 {get_primitive_dimension, DECurvePrimitive},
                 {get_label_relation_class, label_of_subconic3},
                 {render_graphic3, draw},
                 {get_text_facet, showTypeOf<type_names, Subconic>},
                 {create_implicit_objects, createImplicit<places, places_on_conics>},
                 {apply_transfo3, applyTransfo<subconic3, Subconic>},
                 {query_trace3_source, 0},
                 {query_length3_target, isArc},
                 {compute_length3, getLength}},
};

} // namespace

DE_REGISTRATION(Subconic3, subconic3_class)

} // namespace de
