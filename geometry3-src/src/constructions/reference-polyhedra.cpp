// The polyhedra that have names: glued on a polygon or on a face of another solid, or standing in a plane, about the
// centre of its face by one corner. The tool says which polyhedron, and each new construction takes this over.
//
// The kernel builds every polyhedron in one place and size. A construction lays one of its faces on three corners of
// the figure.

#include "constructions/turned-figures.h"

using namespace names;

namespace de {

namespace {

// What a relation computes with. The polyhedron is built once, since a drag only moves it.
struct Model {
    MKReferencePolyhedronSymbol symbol{};
    int type = 0;
    Net3 net;

    Transfo3 transfo;
    std::vector<Point3> from = std::vector<Point3>(3), to = std::vector<Point3>(3); // corners of the two faces
    Plane3 plane;
    PlaneSubset3 polygon;
};

struct Reference {
    MKReferencePolyhedronSymbol symbol{1};
    bool invert = false; // stands on the back of its face
    Scratch<Model> model;
};

struct Glued : Reference {
    int face = -1; // of a solid
};

struct Standing : Reference {
    Corner corner;
};

// ---------------------------------------------------------------------------------------------- computation

const Model* buildModel(const Reference& rep)
{
    Model& model = rep.model.get();
    if (model.symbol.id != rep.symbol.id) {
        model.symbol = rep.symbol;
        model.type = mk().MKGetReferencePolyhedron3(&rep.symbol, model.net);
    }
    return model.type > 0 ? &model : nullptr;
}

// Lays a face of the polyhedron on the corners `to`.
int layFace(const Reference& rep, const Model& model, int face, DEPolynet3Info& out)
{
    for (int i = 0; i < 3; ++i)
        if (mk().MKGetNetVertex3(model.net, face, i, model.from[i]) <= 0) return 0;
    sMKPoint3* from[3] = {model.from[0], model.from[1], model.from[2]};
    if (!rep.invert) std::swap(from[0], from[2]);
    out.symbol = rep.symbol;
    out.type = model.type;
    return mk().MKGetSimilitudeByTwoTriangles3(from, handlesOf(model.to), model.transfo) > 0 &&
           mk().MKGetNetImage3(model.transfo, model.net, out.handle) > 0;
}

bool findCorners(const Model& model, sMKPlane3* plane, sMKPlaneSubset3* polygon)
{
    return polygon && mk().MKGetCoordinatesOfSubplaneVertices3(3, plane, polygon, handlesOf(model.to)) > 0;
}

// The first corners of a polygon or of a solid's face, and which regular polygon it is.
bool findSupport(sDEObject* support, int face, const Model& model, MKRegularPolygonSymbol& symbol)
{
    DESubplane3Info polygon{};
    DEPolynet3Info solid{};
    if (getSubplane3Info(support, &polygon)) {
        symbol = polygon.symbol;
        return findCorners(model, polygon.plane, polygon.subset);
    }
    int type = 0;
    return getPolynet3Info(support, &solid) &&
           mk().MKGetNetFace3(solid.handle, face, model.plane, model.polygon, &type, &symbol) > 0 &&
           findCorners(model, model.plane, model.polygon);
}

int glue(sDEObject* support, DEPolynet3Info& out, const Glued& rep)
{
    MKRegularPolygonSymbol wanted{}, own{};
    const Model* model = buildModel(rep);
    if (!model || !findSupport(support, rep.face, *model, wanted) || wanted.n <= 0) return 0;
    for (int face = 0; face < mk().MKGetNetNFaces(model->net); ++face)
        if (mk().MKGetNetFaceSymbol(model->net, face, &own) > 0 && own.n == wanted.n && own.d == wanted.d)
            return layFace(rep, *model, face, out);
    return 0;
}

constexpr int standing_face = 0;

int stand(sMKPlane3* plane, sMKPoint3* center, Optional<sMKPoint3> point, DEPolynet3Info& out, Standing& rep)
{
    MKRegularPolygonSymbol face{};
    const Model* model = buildModel(rep);
    sMKPoint3* corner = settleCorner(rep.corner, plane, center, point);
    return model && corner && mk().MKGetNetFaceSymbol(model->net, standing_face, &face) > 0 &&
           mk().MKGetRegularPolygonOnPlaneByCenterAndPoint3(&face, plane, center, corner, model->plane,
                                                            model->polygon) > 0 &&
           findCorners(*model, model->plane, model->polygon) && layFace(rep, *model, standing_face, out) > 0;
}

// ---------------------------------------------------------------------------------------------- the drag
//
// Any corner can be grabbed. While the polyhedron turns and grows about the centre of the face on which it stands, a
// corner of this face moves in the plane, an apex on the axis, and every other corner on a cone about the axis.

struct GrabbedCorner {
    Turn turn;
    double height = 0, radius = 0; // above the plane, and from the axis, when it was grabbed
};

// Seen from the centre.
struct Aim {
    Vec origin, direction, normal;
    Vec at(double depth) const { return origin + depth * direction; }
};

std::optional<Aim> aimFrom(const TurnedFigure& figure, const DEPickVector& ray)
{
    const std::optional<Vec> normal = normalOf(figure.plane), center = placeOf(figure.center);
    if (!normal || !center) return std::nullopt;
    return Aim{vec(ray.origin) - *center, vec(ray.direction), *normal};
}

// The height on the axis next to the ray.
std::optional<double> aimAtAxis(const Aim& aim)
{
    const double slope = dot(aim.direction, aim.normal), across = 1 - slope * slope;
    if (isZero(across)) return std::nullopt;
    const double height = (dot(aim.origin, aim.normal) - slope * dot(aim.origin, aim.direction)) / across;
    if (!isInReach(slope * height - dot(aim.origin, aim.direction))) return std::nullopt;
    return height;
}

// A corner slides on its cone from where it was grabbed, in small steps, each to the place next to where the pointer is
// seen. So it gets below the pointer, except where the cone runs along the sight: there it stays behind, because a
// small way of the pointer would take it far away. What is seen on the other side of the plane counts as on this one,
// or the polyhedron would vanish when the pointer goes past the centre.
std::optional<Vec> slideOnCone(const Aim& aim, const GrabbedCorner& corner)
{
    const auto& [origin, sight, normal] = aim;
    const Vec start = corner.turn.corner, pull = aim.at(dot(start - origin, sight)) - start;
    Vec place = start;
    for (int step = 1; step <= 30; ++step) {
        const Vec pointer = start + std::min(step / 20.0, 1.0) * pull,
                  seen = pointer + dot(place - pointer, sight) * sight;
        const double above = dot(seen, normal);
        const Vec beside = seen - above * normal;
        const std::optional<Vec> outwards = direction(beside);
        if (!outwards) return std::nullopt;
        const Vec slant = corner.radius * *outwards + corner.height * normal;
        const double size = corner.radius * length(beside) + std::fabs(corner.height * above);
        place = size / dot(slant, slant) * slant;
    }
    return place - dot(place, normal) * normal;
}

bool isFlat(double part, double whole)
{
    return std::fabs(part) < 1e-9 * std::fabs(whole);
}

// The arm of the grabbed corner: from the centre to the place in the plane that tells how the polyhedron turned and
// grew. An apex also tells on which side the polyhedron stands.
std::optional<Vec> findArm(const GrabbedCorner& corner, const TurnedFigure& figure, const DEPickVector& ray,
                           bool& invert)
{
    if (isFlat(corner.height, corner.radius)) return armBelow(figure, ray, corner.turn.corner);
    const std::optional<Aim> aim = aimFrom(figure, ray);
    double arm[3];
    if (!aim || mk().MKGetVectorDoubleCoordinates3(figure.corner.arm, arm) < 0) return std::nullopt;
    if (isFlat(corner.radius, corner.height)) {
        const std::optional<double> height = aimAtAxis(*aim);
        const std::optional<Vec> along = direction(vec(arm));
        if (!height || !along) return std::nullopt;
        invert = *height < 0;
        return std::fabs(*height) * *along;
    }
    return slideOnCone(*aim, corner);
}

int startDrag(const TurnedFigure& figure, const DEPickVector& ray, GrabbedCorner& corner)
{
    const std::optional<Vec> center = placeOf(figure.center),
                             place = center ? pickCorner(figure.relation, *center, ray) : std::nullopt;
    const std::optional<Aim> aim = aimFrom(figure, ray);
    if (!place || !aim) return 0;
    const Vec way = corner.turn.corner = *place - *center;
    corner.height = dot(way, aim->normal);
    corner.radius = length(way - corner.height * aim->normal);
    bool side = false;
    return startTurn(figure, findArm(corner, figure, ray, side), corner.turn);
}

int drag(sDEObject* relation, Standing& rep, DEProcessManipulatorInput& input)
{
    sMKPlane3* plane = getMKPlane3(inputOf(relation, {in_plane, 0}));
    sMKPoint3* center = getMKPoint3(inputOf(relation, {in_center, 0}));
    const TurnedFigure figure{relation, plane, center, rep.corner};
    const bool isPlaced = plane && center;
    return followRay<GrabbedCorner>(
        input,
        [&](const DEPickVector& ray, GrabbedCorner& corner) { return isPlaced ? startDrag(figure, ray, corner) : 0; },
        [&](const DEPickVector& ray, const GrabbedCorner& corner) {
            return isPlaced ? followTurn(figure, findArm(corner, figure, ray, rep.invert), corner.turn) : 0;
        });
}

// ---------------------------------------------------------------------------------------------- stored values

void writeSymbol(const Reference& rep, std::wstring& text)
{
    if (mk().MKSerializeReferencePolyhedronSymbol(&rep.symbol, MKOutStreamToString(text)) < 0)
        throw std::runtime_error("symbol");
}

bool readSymbol(Reference& rep, const wchar_t* text)
{
    return text && mk().MKParseReferencePolyhedronSymbol(&rep.symbol, text, nullptr) >= 0;
}

bool writeFace(sDEObject* relation, const Glued& rep, std::wstring& text)
{
    if (rep.face < 0 || !isA<polynet3>(inputOf(relation, {in_support, 0}, false))) return false;
    writeText(rep.face, text);
    return true;
}

// ---------------------------------------------------------------------------------------------- the tools

const DEPickVector* rayOf(const Picks& picks)
{
    return de::rayOf(picks.input.event);
}

// The help also names the polyhedron that comes out.
int takePolyhedronPicks(sDEObject* prototype, const Reference& rep, const Construction& construction,
                        DEProcessConstructorInput& input)
{
    std::wstring name = L"out_";
    writeSymbol(rep, name);
    input.helpArg = std::max(DEGetStringIndex((name + L"_rnet3_string").c_str(), 0), 0);
    return takePicks(prototype, construction, input);
}

// The new polyhedron is the tool's, and stands on the side from which the user looks or, with Alt, on the other one.
template <class Rep> Rep* takeSymbol(const Picks& picks, sDEObject* relation, const std::optional<Vec>& normal)
{
    const Rep* tool = repOf<Rep>(picks.prototype, picks.construction.id);
    Rep* rep = repOf<Rep>(relation, picks.construction.id);
    const DEPickVector* ray = rayOf(picks);
    if (!tool || !rep) return nullptr;
    rep->symbol = tool->symbol;
    rep->invert = picks.holds(DE_MODIFIER_ALT) != (ray && normal && dot(*normal, vec(ray->direction)) > 0);
    return rep;
}

int findPickedFace(const Picks& picks)
{
    DEPolynet3Info solid{};
    const DEPickVector* ray = rayOf(picks);
    if (!ray || !getPolynet3Info(picks[0], &solid)) return -1;
    sMKPickingRay picking = pickingRay(*ray);
    sMKNetElement element{-1, -1};
    return mk().MKPickNetElement3(solid.handle, MK_FACE, &picking, &element) > 0 ? element.face : -1;
}

// To the side from which the first corners run counter-clockwise.
std::optional<Vec> normalOfSupport(sDEObject* support, int face)
{
    const Model model;
    MKRegularPolygonSymbol symbol{};
    std::optional<Vec> corners[3];
    if (!findSupport(support, face, model, symbol)) return std::nullopt;
    for (int i = 0; i < 3; ++i)
        if (!(corners[i] = placeOf(model.to[i]))) return std::nullopt;
    return cross(*corners[1] - *corners[0], *corners[2] - *corners[0]);
}

Tool pickSupport()
{
    return {.help = {"reference_polyhedron_on_x"},
            .check = [](const Picks& picks) -> int { return isA<subplane3>(picks[0]) || findPickedFace(picks) >= 0; },
            .text = [](const Picks& picks) -> std::string_view {
                return isA<polynet3>(picks[0]) ? "reference_polyhedron_on_a_face_of_x" : "";
            },
            .created =
                [](const Picks& picks, std::span<sDEObject* const> objects) {
                    const int face = findPickedFace(picks);
                    if (Glued* rep = takeSymbol<Glued>(picks, objects[0], normalOfSupport(picks[0], face)))
                        rep->face = face;
                }};
}

Tool pickPlace()
{
    return {
        .help = {"reference_polynet_on_x", "with_a_face_centered_on_x", "by_x"},
        .check = isInPickedPlane,
        .text = [](const Picks& picks) { return textForPolygon(picks, "reference_polynet_on_the_support_plane_of_x"); },
        .created =
            [](const Picks& picks, std::span<sDEObject* const> objects) {
                sMKPlane3* plane = getMKPlane3(inputOf(objects[0], {in_plane, 0}));
                if (Standing* rep = takeSymbol<Standing>(picks, objects[0], plane ? normalOf(plane) : std::nullopt))
                    keepPickedCorner(picks, objects[0], rep->corner);
            }};
}

// ---------------------------------------------------------------------------------------------- the classes

const Construction glued_row{
    .id = reference_polynet_on_regular_polygon3,
    .key = "rporp",
    .in = {{in_support, isA<subplane3, polynet3>}},
    .out = {{out_polynet, polynet3}},
    .compute = glue,
    .tool = pickSupport(),
};

const Class<Glued, Construction> glued_class{
    .id = 0,
    .stored = {{symbol, writeSymbol, readSymbol},
               {face, writeFace, [](Glued& rep, const wchar_t* text) { return readText(text, rep.face); }},
               {invert, field<&Glued::invert>}},
    .messages = {{process_constructor_input, takePolyhedronPicks},
                 // A polygon takes the polyhedron along. A solid isn't moved by what stands on it.
                 {get_free_translate_roots,
                  [](sDEObject* relation, DEFreeTranslateRoots& roots) {
                      sDEObject* support = inputOf(relation, {in_support, 0});
                      return isA<subplane3>(support) ? askRelation(support, get_free_translate_roots, &roots) : -1;
                  }}},
};

const Construction standing_row{
    .id = reference_polynet_on_plane_by_face_center_and_point3,
    .key = "rpopbfcap3",
    .in = {plane_with_side, {in_center, isA<point3>}, {in_point, isA<point3>, 1, true}},
    .out = {{out_polynet, polynet3}},
    .compute = stand,
    .tool = pickPlace(),
    .on = {2},
    .moves = {2, 1},
};

const Class<Standing, Construction> standing_class{
    .id = 0,
    .stored = {{invert, field<&Standing::invert>}, keptCorner<Standing>(), {symbol, writeSymbol, readSymbol}},
    .messages = {{process_constructor_input, takePolyhedronPicks},
                 {process_manipulator_input, drag},
                 {query_manipulator_accepted_events, DE_ACCEPT_DRAG},
                 {get_text_facet,
                  [](sDEObject* relation, const Construction& construction, const DETextFacetRequest& request) {
                      return describeTurned(relation, construction, request, "rpopbfc3", "rpospbfcap3");
                  }}},
};

} // namespace

int registerReferencePolyhedronConstructions()
{
    return registerConstruction(glued_row, glued_class) & registerConstruction(standing_row, standing_class);
}

} // namespace de
