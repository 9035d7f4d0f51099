// A part of a plane: a half-plane, a sector or a polygon. Its construction computes it whenever a document is opened,
// so it isn't stored.

#include "objects/implicit-objects.h"
#include "objects/value-object.h"

using namespace names;

namespace de {

namespace {

struct Subplane {
    Plane3 plane;
    PlaneSubset3 subset;
    int type = DEGeneralSubplane;
    Subtypes subtypes;
    MKRegularPolygonSymbol symbol{}; // of a regular or star polygon
    Scratch<PlaneSubset3> visible;
};

constexpr const wchar_t* SubplaneSubtypesBitNames[] = {L"undefined",      L"half_plane",      L"sector", L"triangle",
                                                       L"convex_polygon", L"general_polygon", L"general"};
constexpr const wchar_t* type_names[] = {L"subplane3",       L"half_plane3", L"sector3",   L"triangle3",
                                         L"convex_polygon3", L"polygon3",    L"subplane3", L"polygon3"};

bool isPolygon(const Subplane& rep)
{
    return rep.type >= DETriangle && rep.type != DEGeneralSubplane;
}

bool isMeasurable(const Subplane& rep)
{
    return rep.symbol.n >= 1 || isPolygon(rep);
}

bool isRegular(const Subplane& rep)
{
    return rep.symbol.n || rep.symbol.d;
}

// Answers 0 for a polygon whose corners lie on one line, since it has no plane on which others could be built.
int getInfo(const Subplane& rep, DESubplane3Info& info)
{
    info = {rep.plane, rep.subset, rep.type, static_cast<int>(rep.subtypes.value), rep.symbol};
    return rep.type != DECollapsedPolygon;
}

void setInfo(Subplane& rep, const DESubplane3Info& info)
{
    rep.type = info.type;
    rep.symbol = info.symbol;
}

int image(sMKTransfo3* transfo, const Subplane& from, Subplane& to)
{
    const int status = image(transfo, from.plane, to.plane);
    if (status < 0) return -1;
    to.subset = from.subset;
    to.type = from.type;
    to.symbol = from.symbol;
    return status;
}

// ---------------------------------------------------------------------------------------------- drawing, text

// Polygons of ordinary size are drawn whole, which is quicker than clipping them.
bool isSmall(const Subplane& rep)
{
    constexpr double limit = 60;
    double corners[6];
    return isPolygon(rep) && mk().MKGetSubplaneXYZBoundingBox(rep.plane, rep.subset, corners, corners + 3) == 1 &&
           std::all_of(std::begin(corners), std::end(corners), [](double c) { return std::fabs(c) < limit; });
}

int draw(sDEObject* object, const Subplane& rep, const DEGraphicDevice& device)
{
    if (!isDefined(object)) return 0;
    if (isSmall(rep)) return mk().MKDiscretizeGraphicPlane3(rep.subset, rep.plane, &device.kernel) < 0 ? -1 : 0;
    sMKTransfo3* volume = isPolygon(rep) || rep.type == DESector ? device.clipTransfo : device.clipTransfo2;
    return drawVisible<sMKPlane3>(device, rep.plane, rep.subset, volume, rep.visible);
}

int showSubplane(const Subplane& rep, const DETextFacetRequest& request)
{
    if (rep.symbol.n <= 0) return showTypeOf<type_names>(rep, request);
    return showType(request, std::to_wstring(rep.symbol.n) + L'/' + std::to_wstring(rep.symbol.d) + L"_rgon3");
}

// ---------------------------------------------------------------------------------------------- measures

// The first `count` vertices, or all of them.
std::vector<Point3> getVertices(sMKPlane3* plane, sMKPlaneSubset3* subset, int count = 0)
{
    if (!count && mk().MKGetNumberOfSubplaneVertices3(plane, subset, &count) != 1) return {};
    std::vector<Point3> vertices(count);
    if (mk().MKGetCoordinatesOfSubplaneVertices3(count, plane, subset, handlesOf(vertices)) <= 0) vertices.clear();
    return vertices;
}

// The mean of the vertices, which isn't the point on which a board of this shape would balance.
int getMiddle(const Subplane& rep, sDEObject* target)
{
    sMKPoint3* middle = pointToFill(target);
    if (!middle) return -1;
    if (!isPolygon(rep)) return 0;
    const std::vector<Point3> vertices = getVertices(rep.plane, rep.subset);
    return vertices.empty() ? -1 : getMean(vertices, middle);
}

// Regular polygons of the same shape compare by their sides.
int getDilationFactor(const Subplane& rep, const DEGetDilationFactor3& request)
{
    DESubplane3Info other{};
    if (!isRegular(rep)) return 0;
    if (!request.other || DEProcessMessage(request.other, get_subplane3_info, &other) != 1) return -1;
    if (other.symbol.n != rep.symbol.n || other.symbol.d != rep.symbol.d) return 0;
    const auto sideOf = [](sMKPlane3* plane, sMKPlaneSubset3* subset) {
        return [=](sMKReal* side) {
            const std::vector<Point3> ends = getVertices(plane, subset, 2);
            return ends.empty() ? -1 : mk().MKGetDistanceBetweenTwoPoints3(ends[0], ends[1], side);
        };
    };
    return dilationFactor(request.factor, sideOf(rep.plane, rep.subset), sideOf(other.plane, other.subset));
}

// ---------------------------------------------------------------------------------------------- implicit objects

constexpr auto places_on_edges = placesOnEdges({edge_of_subplane3, {{in_subplane, Picked::This}}, out_subline, ByRay});
constexpr ImplicitObject places[] = {
    {DEPickVertex, {vertex_of_subplane3, {{in_subplane, Picked::This}}, out_point, ByRay}},
    {DEPickCurveAndSurface, {point_by_line_and_plane3, {{in_line, Picked::Line}, {in_plane, Picked::This}}, out_point}},
    {DEPickTwoSurfaces, {line_by_two_planes3, {{in_planes, Picked::Plane}, {in_planes, Picked::Plane}}, out_line}},
    {DEPickPlane, {plane_of_subplane3, {{in_subplane, Picked::This}}, out_plane}},
    {DEPickPointOnSurface, {free_point_on_plane3, {{in_plane, Picked::This}}, out_point, ByRay}},
};

const Class<Subplane> subplane3_class{
    .id = subplane3,
    .parent = gobject,
    .graphics = point_graphics | surface_graphics,
    .stored = {{allowed_subtypes, false, readSubtypes<Subplane, SubplaneSubtypesBitNames>}},
    .shared = {&constructed_answers},
    .messages = {{get_subplane3_info, getInfo},
                 {set_subplane3_info, setInfo},
                 {check_subtype, acceptsSubtype<subplane3, Subplane>},
                 {get_primitive_dimension, DESurfacePrimitive},
                 {get_label_relation_class, label_of_subplane3},
                 {render_graphic3, draw},
                 {get_text_facet, showSubplane},
                 {create_implicit_objects, createImplicit<places, places_on_edges>},
                 {apply_transfo3, applyTransfo<subplane3, Subplane>},
                 {query_area3_target, isMeasurable},
                 {query_length3_target,
                  [](const Subplane& rep, sDEOutStream* out) {
                      return offerMeasure(isMeasurable(rep), out, L"perimeter");
                  }},
                 {compute_area3,
                  [](const Subplane& rep, const DEComputeMeasure3& request) {
                      return measure(request, &MKFunctionTable::MKGetAreaOfSubplane3, rep.plane, rep.subset,
                                     request.method);
                  }},
                 {compute_length3,
                  [](const Subplane& rep, const DEComputeLength3& request) {
                      return measure(request, &MKFunctionTable::MKGetLengthOfSubplane3, rep.plane, rep.subset);
                  }},
                 {query_get_barycenter, isPolygon},
                 {get_barycenter, getMiddle},
                 {query_define_dilation_factor, isRegular},
                 {get_dilation_factor, getDilationFactor}},
};

} // namespace

DE_REGISTRATION(Subplane3, subplane3_class)

} // namespace de
