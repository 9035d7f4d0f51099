// A whole straight line.

#include "objects/implicit-objects.h"
#include "objects/value-object.h"

using namespace names;

namespace de {

namespace {

struct Line {
    Line3 handle;
    Scratch<LineSubset3> visible;
};

int image(sMKTransfo3* transfo, const Line& from, Line& to)
{
    return image(transfo, from.handle, to.handle);
}

int applyInversion(const Line& rep, const DEApplyInversion3& request)
{
    return invertIntoCircle<sMKLine3>(request, rep.handle, &MKFunctionTable::MKGetLineImageByInversion3);
}

int draw(sDEObject* object, const Line& rep, const DEGraphicDevice& device)
{
    if (!isDefined(object)) return 0;
    return drawVisible<sMKLine3>(device, rep.handle, nullptr, device.clipTransfo, rep.visible);
}

int showLine(sDEObject* object, const Line& rep, const DETextFacetRequest& request)
{
    return showEquation(object, request, L"undef_line_eqn_string", [&](std::wstring& text, int precision) {
        double line[6];
        if (mk().MKGetLineDoubleCoordinates3(rep.handle, line) < 0) return -1;
        appendLineEquation(text, line, precision, request.approx, getDecimalSeparator(object));
        return 1;
    });
}

constexpr ImplicitObject places[] = {
    {DEPickIntersection,
     {point_by_two_coplanar_lines3, {{in_lines, Picked::Line}, {in_lines, Picked::Line}}, out_point}},
    {DEPickPointOnCurve, {free_point_on_line3, {{in_line, Picked::This}}, out_point, ByRay}},
};

const Class<Line> line3_class{
    .id = line3,
    .parent = gobject,
    .graphics = curve_graphics,
    .stored = {{value, field<&Line::handle>, Value}},
    .shared = {&constructed_answers},
    .messages = {{get_mk_handle, [](const Line& rep, sMKLine3*& out) { out = rep.handle; }},
                 {get_subline3_info,
                  [](const Line& rep, DESubline3Info& info) {
                      info.line = rep.handle;
                      info.subset = nullptr;
                      info.type = DEGeneralSubline;
                  }},
                 {get_primitive_dimension, DECurvePrimitive},
                 {get_label_relation_class, label_of_line3},
                 {render_graphic3, draw},
                 {get_coordinates_facet, [](sDEOutStream& out) { put(&out, L"eqn"); }},
                 {get_text_facet, showLine},
                 {create_implicit_objects, createImplicit<places>},
                 {apply_transfo3, applyTransfo<line3, Line>},
                 {apply_inversion3, applyInversion},
                 {query_inversion3_target, conic3},
                 {query_distance3_source, 1},
                 {query_distance3_target, [](sDEObject*, sDEObject* other) { return isA(other, line3); }},
                 {get_shown_ends, getShownEndsOfLine},
                 {compute_distance3, computeDistanceOfLines}},
};

} // namespace

DE_REGISTRATION(Line3, line3_class)

} // namespace de
