// A vector, drawn as an arrow from its origin. It also knows the segment from the origin to the tip, by which it is
// measured, labelled and used in constructions as a line.

#include "frame/construction.h"
#include "objects/implicit-objects.h"
#include "objects/value-object.h"
#include "texts/coordinates.h"

using namespace names;

namespace de {

namespace {

struct Vector {
    Vector3 vec;
    Point3 pt;
    Line3 line;
    LineSubset3 subset;
    int type = DEUndefinedSubline;
};

// Constructions take the type from the segment, which may have come out as a point.
void setType(Vector& rep, const int& type)
{
    rep.type = type == DEPointSubline ? DENullVector : type == DESegment ? DEVector : type;
}

// Each element is read on its own; the segment is right when the second one has come.
template <auto part> bool readPart(Vector& rep, const wchar_t* text)
{
    if (!(rep.*part).read(text)) return false;
    if (const int type = mk().MKGetSegmentByPointAndVector3(rep.pt, rep.vec, rep.line, rep.subset); type > 0)
        setType(rep, type);
    return true;
}

void writeComponents(const Vector& rep, std::wstring& text)
{
    text += rep.vec.text();
}

// A damaged file may have given it none, and what stands in its place could not be read again.
bool writeOrigin(const Vector& rep, std::wstring& text)
{
    text += rep.pt.text();
    return text != L"(0,0,0,0)";
}

void getSublineInfo(const Vector& rep, DESubline3Info& info)
{
    info.line = rep.line;
    info.subset = rep.subset;
    info.type = rep.type;
    info.count = 0;
    info.points = nullptr;
}

int image(sMKTransfo3* transfo, const Vector& from, Vector& to)
{
    if (image(transfo, from.pt, to.pt) < 0 || image(transfo, from.vec, to.vec) < 0) return -1;
    const int hasLine = image(transfo, from.line, to.line);
    if (hasLine < 0) return -1;
    to.subset = from.subset;
    to.type = hasLine ? from.type : DENullVector;
    return 1;
}

int getCoordinates(sDEObject* object, const Vector& rep, double (&components)[3])
{
    return isDefined(object) && mk().MKGetVectorDoubleCoordinates3(rep.vec, components) >= 0 ? 1 : -1;
}

// ---------------------------------------------------------------------------------------------- drawing

int draw(sDEObject* object, const Vector& rep, const DEGraphicDevice& device)
{
    constexpr int arrow_head = 2;
    const double start = 0;
    double v[3], from[4];
    if (!isDefined(object) || mk().MKClipPoint3(rep.pt, device.clipTransfo) <= 0) return 0;
    if (mk().MKGetPointDoubleCoordinates3(rep.pt, from) < 0 || mk().MKGetVectorDoubleCoordinates3(rep.vec, v) < 0)
        return -1;
    const double w = from[3], length = std::hypot(v[0], v[1], v[2]);
    const double tip[4] = {from[0] + w * v[0], from[1] + w * v[1], from[2] + w * v[2], w};
    {
        Primitive curve(device.kernel, MK_SEGMENTS);
        curve.vertex(from, 0, &start);
        curve.vertex(tip, arrow_head, &length);
    }
    Primitive ends(device.kernel, MK_POINTS);
    ends.vertex(from, 0, &start);
    ends.vertex(tip, 0, &start);
    return 0;
}

// ---------------------------------------------------------------------------------------------- measures

int getOrigin(const Vector& rep, sDEObject* target)
{
    sMKPoint3* point = pointToFill(target);
    return point && mk().MKCopyPoint3(rep.pt, point) >= 0 ? 1 : -1;
}

int getDilationFactor(sDEObject* object, const DEGetDilationFactor3& request)
{
    return isA(request.other, vector3) ? getDilationFactorOfLines(object, request) : -1;
}

// ---------------------------------------------------------------------------------------------- relations

bool areEqual(sMKVector3* a, sMKVector3* b)
{
    double p[3], q[3];
    return mk().MKGetVectorDoubleCoordinates3(a, p) >= 0 && mk().MKGetVectorDoubleCoordinates3(b, q) >= 0 &&
           isZero(p[0] - q[0]) && isZero(p[1] - q[1]) && isZero(p[2] - q[2]);
}

// A vector without a construction lies wherever its line does.
int belongsTo(sDEObject* object, const Vector& rep, sDEObject* other)
{
    if (DEGetControllingRelation(object)) return askRelation(object, does_belong_to, other);
    answerDependsOnPlaces();
    DESubplane3Info plane{};
    DESubline3Info line{};
    DEVector3Info vector{};
    if (!other) return -1;
    if (isA(other, plane3))
        return DEProcessMessage(other, get_subplane3_info, &plane) > 0 ? mk().MKIsLineOnPlane3(rep.line, plane.plane)
                                                                       : -1;
    if (isA(other, line3))
        return DEProcessMessage(other, get_subline3_info, &line) > 0 ? mk().MKAreLinesEqual3(rep.line, line.line) : -1;
    if (isA(other, vector3))
        return DEProcessMessage(other, get_vector3_info, &vector) > 0 ? areEqual(rep.vec, vector.vec) : -1;
    return 0;
}

constexpr ImplicitObject places[] = {
    {DEPickIntersection,
     {point_by_two_coplanar_lines3, {{in_lines, Picked::Line}, {in_lines, Picked::Line}}, out_point}},
    {DEPickVertex, {vertex_of_vector3, {{in_vector, Picked::This}}, out_point, ByRay}},
    {DEPickSupport, {line_of_vector3, {{in_vector, Picked::This}}, out_line}},
    {DEPickPointOnCurve, {free_point_on_line3, {{in_line, Picked::This}}, out_point, ByRay}},
};

// A null vector has neither ends nor a line.
int createImplicitObjects(sDEObject* object, const Vector& rep, DECreateImplicitObjects& request)
{
    const DEPickVector* pick = request.pickVector;
    if (rep.type == DENullVector && pick && request.index >= 0 && request.index < pick->count) {
        const int place = pick->entries[request.index].type;
        if (place == DEPickVertex || place == DEPickSupport) return 0;
    }
    return createImplicit<places>(object, request);
}

const Class<Vector> vector3_class{
    .id = vector3,
    .parent = gobject,
    .graphics = point_graphics | curve_graphics,
    .stored = {{value, writeComponents, readPart<&Vector::vec>, Value},
               {origin, writeOrigin, readPart<&Vector::pt>, Value}},
    .shared = {&constructed_answers, &coordinate_answers},
    .messages = {{get_vector3_info,
                  [](const Vector& rep, DEVector3Info& info) {
                      info = {rep.vec, rep.pt, rep.line, rep.subset, rep.type};
                  }},
                 {set_vector3_type, setType},
                 {get_subline3_info, getSublineInfo},
                 {get_primitive_dimension, DECurvePrimitive},
                 {get_label_relation_class, label_of_vector3},
                 {render_graphic3, draw},
                 {get_affine_double_coordinates, getCoordinates},
                 {does_belong_to, belongsTo},
                 {create_implicit_objects, createImplicitObjects},
                 {apply_transfo3, applyTransfo<vector3, Vector>},
                 {query_length3_target, 1},
                 {compute_length3, computeLengthOfLine},
                 {get_shown_ends, getShownEndsOfLine},
                 {compute_distance3, computeDistanceOfLines},
                 {query_get_barycenter, 1},
                 {get_barycenter, getOrigin},
                 {query_define_dilation_factor, 1},
                 {get_dilation_factor, getDilationFactor}},
};

} // namespace

DE_REGISTRATION(Vector3, vector3_class)

} // namespace de
