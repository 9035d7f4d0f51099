// A whole plane.

#include "objects/implicit-objects.h"
#include "objects/value-object.h"
#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

struct Plane {
    Plane3 handle;
    Scratch<PlaneSubset3> visible;
    NotCopied<long long> birth{DEGetChangeCount()};
};

int image(sMKTransfo3* transfo, const Plane& from, Plane& to)
{
    return image(transfo, from.handle, to.handle);
}

int applyInversion(const Plane& rep, const DEApplyInversion3& request)
{
    return invertIntoSphere<sMKPlane3>(request, rep.handle, &MKFunctionTable::MKGetPlaneImageByInversion3);
}

// The piece that is drawn reaches the points through which the plane was laid, unless they are very far.
Transfo3 pieceOf(sDEObject* object, sMKTransfo3* usual)
{
    constexpr double margin = 1.05, most = 1.8;
    double reach = 1 / margin;
    const Point3 point;
    for (sDEObject* input : inputsOf(DEGetControllingRelation(object))) {
        sMKPoint3* through = getMKPoint3(input);
        if (!through || !isDefined(input) || mk().MKGetPointImage3(usual, through, point) <= 0) continue;
        const Vec shown = placeOf(point).value_or(Vec{});
        reach = std::max({reach, std::fabs(shown.x), std::fabs(shown.y), std::fabs(shown.z)});
    }
    Transfo3 volume;
    volume = usual;
    const double factor = 1 / std::min(margin * reach, most), factors[3] = {factor, factor, factor};
    const Vector3 scale;
    mk().MKSetVectorDoubleCoordinates3(factors, scale);
    mk().MKConcatScale3(volume, scale);
    return volume;
}

int draw(sDEObject* object, const Plane& rep, const DEGraphicDevice& device)
{
    if (!isDefined(object)) return 0;
    return drawVisible<sMKPlane3>(device, rep.handle, nullptr, pieceOf(object, device.clipTransfo2), rep.visible);
}

int showPlane(sDEObject* object, const Plane& rep, const DETextFacetRequest& request)
{
    return showEquation(object, request, L"undef_plane_eqn_string", [&](std::wstring& text, int precision) {
        double plane[4];
        if (mk().MKGetPlaneDoubleCoordinates3(rep.handle, plane) < 0) return -1;
        appendPlaneEquation(text, plane, precision, request.approx, getDecimalSeparator(object));
        return 1;
    });
}

// The plane z = 0 that figures start from has a middle, the origin: 1, else 0.
int hasMiddle(sDEObject* object, const Plane& rep)
{
    double p[4];
    if (DEGetControllingRelation(object)) return 0;
    if (mk().MKGetPlaneDoubleCoordinates3(rep.handle, p) < 0) return -1;
    return isZero((std::fabs(p[0]) + std::fabs(p[1]) + std::fabs(p[3])) / 6);
}

int getMiddle(sDEObject* object, const Plane& rep, sDEObject* target)
{
    const double origin[4] = {0, 0, 0, 1};
    sMKPoint3* point = pointToFill(target);
    if (const int answer = hasMiddle(object, rep); answer <= 0) return answer;
    return point && mk().MKSetPointDoubleCoordinates3(origin, point) >= 0 ? 1 : -1;
}

constexpr ImplicitRelation line_of_two_planes = {
    line_by_two_planes3, {{in_planes, Picked::Plane}, {in_planes, Picked::Plane}}, out_line};

constexpr ImplicitObject places[] = {
    {DEPickThreeSurfaces,
     {point_by_three_planes3,
      {{in_planes, Picked::Plane}, {in_planes, Picked::Plane}, {in_planes, Picked::Plane}},
      out_point}},
    {DEPickCurveAndSurface, {point_by_line_and_plane3, {{in_plane, Picked::This}, {in_line, Picked::Line}}, out_point}},
    {DEPickCurveAndSurface,
     {points_by_plane_and_conic3, {{in_plane, Picked::This}, {in_conic, Picked::Conic}}, out_points}},
    {DEPickTwoSurfaces, line_of_two_planes},
    {DEPickPointOnTwoSurfaces,
     {free_point_on_line3, {{in_line, Picked::Auxiliary}}, out_point, ByRay},
     line_of_two_planes,
     VisibleAuxiliary},
    {DEPickPointOnSurface, {free_point_on_plane3, {{in_plane, Picked::This}}, out_point, ByRay}},
};

const Class<Plane> plane3_class{
    .id = plane3,
    .parent = gobject,
    .graphics = surface_graphics,
    .stored = {{value, field<&Plane::handle>, Value}},
    .shared = {&constructed_answers},
    .messages = {{get_mk_handle, [](const Plane& rep, sMKPlane3*& out) { out = rep.handle; }},
                 {get_subplane3_info,
                  [](const Plane& rep, DESubplane3Info& info) {
                      info = {};
                      info.plane = rep.handle;
                      info.type = DEGeneralSubplane;
                  }},
                 {get_primitive_dimension, DESurfacePrimitive},
                 {get_label_relation_class, label_of_plane3},
                 {render_graphic3, draw},
                 {get_coordinates_facet, [](sDEOutStream& out) { put(&out, L"eqn"); }},
                 {get_text_facet, showPlane},
                 {create_implicit_objects, createImplicit<places>},
                 {apply_transfo3, applyTransfo<plane3, Plane>},
                 {apply_inversion3, applyInversion},
                 {query_inversion3_target, quadric3},
                 {query_trace3_source, passOn},
                 {query_distance3_source, 1},
                 {compute_distance3, -1},
                 {query_get_barycenter, hasMiddle},
                 {get_barycenter, getMiddle}},
};

} // namespace

long long birthOfPlane(sDEObject* plane)
{
    return repOf<Plane>(plane, plane3)->birth.value;
}

DE_REGISTRATION(Plane3, plane3_class)

} // namespace de
