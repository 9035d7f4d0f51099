// Regular polygons and stars: in a plane about a centre, or about an axis. The tool says which polygon, {n/d}, and each
// new construction takes this over.

#include "constructions/drags.h"
#include "constructions/turned-figures.h"

using namespace names;

namespace de {

namespace {

struct RegularPolygon {
    // The polygon is kept here because it is no input of the relation. It starts as {3/1}, the
    // triangle, until a symbol is copied or read.
    MKRegularPolygonSymbol symbol{3, 1};
};

// The point is an optional input in the plane, so the corner is kept with the relation for when
// there is none.
struct PolygonInPlane : RegularPolygon {
    Corner corner;
};

// ---------------------------------------------------------------------------------------------- computation

int polygonInPlane(sMKPlane3* plane, sMKPoint3* center, Optional<sMKPoint3> point, DESubplane3Info& out,
                   PolygonInPlane& rep)
{
    sMKPoint3* corner = settleCorner(rep.corner, plane, center, point);
    out.symbol = rep.symbol;
    // The type doubles as the answer: without a corner it is 0, and there is no polygon.
    return out.type = corner ? mk().MKGetRegularPolygonOnPlaneByCenterAndPoint3(&rep.symbol, plane, center, corner,
                                                                                out.plane, out.subset)
                             : 0;
}

int polygonAboutAxis(sMKLine3* axis, sMKPoint3* corner, DESubplane3Info& out, const RegularPolygon& rep)
{
    out.symbol = rep.symbol;
    // The point is a required input here, so it serves as the corner directly and nothing needs to
    // be settled or kept.
    return out.type = mk().MKGetRegularPolygonByAxisAndPoint3(&rep.symbol, axis, corner, out.plane, out.subset);
}

// ---------------------------------------------------------------------------------------------- stored values

void writeSymbol(const RegularPolygon& rep, std::wstring& text)
{
    // Writing has no way to answer a failure, so it throws, whereas readSymbol answers false.
    if (mk().MKSerializeRegularPolygonSymbol(&rep.symbol, MKOutStreamToString(text)) < 0)
        throw std::runtime_error("symbol");
}

bool readSymbol(sDEObject* relation, RegularPolygon& rep, const wchar_t* text)
{
    if (!text || mk().MKParseRegularPolygonSymbol(&rep.symbol, text, nullptr) < 0) return false;
    // Multiplied as doubles, because large stored values could overflow an int: 100000 times 50000
    // is 5000000000, beyond 32 bits. The symbol is already in rep at this point, and a product
    // over the limit brings a warning but still the answer true.
    if (static_cast<double>(rep.symbol.n) * rep.symbol.d > MK_LARGEST_REGULAR_POLYGON)
        warnOfDamage(relation, L"asks for too many corners.");
    return true;
}

void create(RegularPolygon& rep, const MKRegularPolygonSymbol* symbol)
{
    // Created without a symbol, the polygon stays {3/1}.
    if (symbol) rep.symbol = *symbol;
}

// ---------------------------------------------------------------------------------------------- the drag

std::optional<Vec> findGrabbedCorner(sDEObject* relation, const DEPickVector& ray)
{
    DESubplane3Info polygon{};
    sMKPickingRay picking = pickingRay(ray);
    const Point3 corner;
    int index = -1;
    // The steps depend on each other: the pick writes the depth into `picking` and the corner's
    // number into `index`, so both are read after it. A negative depth rejects the corner.
    const bool isFound = getSubplane3Info(inputOf(relation, {out_subplane, 0}), &polygon) &&
                         mk().MKPickSubplaneElement3(polygon.plane, polygon.subset, MK_CORNER, &picking, &index) > 0 &&
                         picking.depth >= 0 &&
                         mk().MKGetSubplaneVertex3(polygon.plane, polygon.subset, index, corner) > 0;
    return isFound ? placeOf(corner) : std::nullopt;
}

// Hands the figure to `use`, as it is now.
template <class Use> int withFigure(sDEObject* relation, PolygonInPlane& rep, Use use)
{
    // There are two versions of withFigure, and the type of rep selects one, so that drag is
    // written once for both constructions. A missing plane or centre answers 0 without calling
    // `use`.
    sMKPlane3* plane = getMKPlane3(inputOf(relation, {in_plane, 0}));
    sMKPoint3* center = getMKPoint3(inputOf(relation, {in_center, 0}));
    return plane && center ? use(TurnedFigure{relation, plane, center, rep.corner}) : 0;
}

// About an axis, the plane is the one across it through the corner.
template <class Use> int withFigure(sDEObject* relation, const RegularPolygon&, Use use)
{
    // These live only during this call, so `use` must be done with the figure when it returns.
    const Plane3 plane;
    const Point3 center;
    Corner corner;
    sMKLine3* axis = getMKLine3(inputOf(relation, {in_line, 0}));
    sMKPoint3* point = getMKPoint3(inputOf(relation, {in_point, 0}));
    // The plane comes first, then the centre where the axis meets it, then the corner. With the z
    // axis and the point (3, 4, 5), the plane is z = 5, the centre (0, 0, 5) and the radius 5.
    const bool isComplete = axis && point && mk().MKGetPlanePerpendicularToLineByPoint3(axis, point, plane) > 0 &&
                            mk().MKGetPointByLineAndPlane3(plane, axis, center) > 0 &&
                            settleCorner(corner, plane, center, point);
    return isComplete ? use(TurnedFigure{relation, plane, center, corner}) : 0;
}

template <class Rep> int drag(sDEObject* relation, Rep& rep, DEProcessManipulatorInput& input)
{
    // The first function starts the drag and fills the Turn, the second gets this Turn with a
    // later ray. Both build the figure anew, so they work with the inputs as they are at that
    // moment.
    return followRay<Turn>(
        input,
        [&](const DEPickVector& ray, Turn& turn) {
            const std::optional<Vec> corner = findGrabbedCorner(relation, ray);
            return withFigure(relation, rep, [&](const TurnedFigure& figure) {
                const std::optional<Vec> center = placeOf(figure.center);
                // Answering 0 refuses the drag: no corner was hit, the centre has no place, or the
                // corner doesn't count as grabbed.
                if (!corner || !center || !isGrabbed(*corner, *center, ray)) return 0;
                // Kept as seen from the centre, and set before armBelow, which takes it. A corner
                // at (4, 1, 0) about the centre (1, 1, 0) gives (3, 0, 0).
                turn.corner = *corner - *center;
                return startTurn(figure, armBelow(figure, ray, turn.corner), turn);
            });
        },
        [&](const DEPickVector& ray, const Turn& turn) {
            return withFigure(relation, rep, [&](const TurnedFigure& figure) { return followTurn(figure, ray, turn); });
        });
}

// ---------------------------------------------------------------------------------------------- the tool

// The help also names the polygon that comes out.
int takePolygonPicks(sDEObject* prototype, const RegularPolygon& rep, const Construction& construction,
                     DEProcessConstructorInput& input)
{
    // For n = 5 and d = 2 this is "out_5/2_rgon3_string".
    const std::wstring name =
        L"out_" + std::to_wstring(rep.symbol.n) + L'/' + std::to_wstring(rep.symbol.d) + L"_rgon3_string";
    // A negative index becomes 0, so helpArg is never negative.
    input.helpArg = std::max(DEGetStringIndex(name.c_str(), 0), 0);
    return takePicks(prototype, construction, input);
}

// Who begins at a point means the plane in which it lies, and no line that ends there.
int isNoPlaceInPlane(const Picks& picks)
{
    const std::span entries = entriesOf(picks.input.event);
    // Refuses just one case: the first pick, with a point among the entries and something that has
    // a plane among them too. A point alone, or a line without a point, may still begin a polygon
    // about an axis.
    return picks.count() > 1 || !std::ranges::count(entries, DEPickPoint, &DEPickInfo::type) ||
           std::ranges::none_of(entries, [](const DEPickInfo& entry) { return hasPlane(entry.objects[0]); });
}

template <class Rep> Rep* takeSymbol(const Picks& picks, sDEObject* relation)
{
    // The prototype holds the polygon chosen for the tool. If it has no values, the new relation
    // keeps its own symbol and is still returned; null means that the relation itself has none.
    const Rep* tool = repOf<Rep>(picks.prototype, picks.construction.id);
    Rep* rep = repOf<Rep>(relation, picks.construction.id);
    if (tool && rep) rep->symbol = tool->symbol;
    return rep;
}

// ---------------------------------------------------------------------------------------------- the classes

const Construction in_a_plane{
    .id = regular_polygon_on_plane_by_center_and_point3,
    .key = "rpopbcap3",
    .in = {plane_with_side, {in_center, isA<point3>}, {in_point, isA<point3>, 1, true}},
    .out = {{out_subplane, subplane3}},
    .compute = polygonInPlane,
    .tool = {
        .help = {"regular_polygon_in_x", "centered_on_x", "by_x"},
        .check = isInPickedPlane,
        .text = [](const Picks& picks) { return textForPolygon(picks, "regular_polygon_in_the_support_plane_of_x"); },
        .created =
            [](const Picks& picks, std::span<sDEObject* const> objects) {
                // The type named here must be the one with which the class below is declared,
                // since repOf looks the values up by it.
                if (auto* rep = takeSymbol<PolygonInPlane>(picks, objects[0]))
                    keepPickedCorner(picks, objects[0], rep->corner);
            }},
    .on = {2},
    .belongs = {liesOn<0>},
    .moves = {2, 1}};

// The check joins two conditions: the pick must not mean a place in a plane, and then it must pass
// isOffTheLine. The answer 0 leaves the pick to other tools.
const Construction about_an_axis{
    .id = regular_polygon_by_axis_and_point3,
    .key = "rpbaap3",
    .in = {{in_line, hasLine}, {in_point, isA<point3>}},
    .out = {{out_subplane, subplane3}},
    .compute = polygonAboutAxis,
    .tool = {.help = {"regular_polygon_around_x", "by_x"},
             .check = [](const Picks& picks) { return isNoPlaceInPlane(picks) ? isOffTheLine(picks) : 0; },
             .created = [](const Picks& picks,
                           std::span<sDEObject* const> objects) { takeSymbol<RegularPolygon>(picks, objects[0]); }},
    .on = {1},
    .moves = {0, 1}};

// Both the corner and the symbol are stored, since neither can be computed again from the plane
// and centre alone.
const Class<PolygonInPlane, Construction> in_plane_class{
    .id = 0,
    .stored = {keptCorner<PolygonInPlane>(), {symbol, writeSymbol, readSymbol}},
    .messages = {
        {notify_creation, create},
        {process_constructor_input, takePolygonPicks},
        {process_manipulator_input, drag<PolygonInPlane>},
        {query_manipulator_accepted_events, DE_ACCEPT_DRAG},
        {get_text_facet, [](sDEObject* relation, const Construction& construction, const DETextFacetRequest& request) {
             return describeTurned(relation, construction, request, "rpopbc3", "rpospbcap3");
         }}}};

// Only the symbol is stored, because axis and point fix the rest.
const Class<RegularPolygon, Construction> about_axis_class{
    .id = 0,
    .stored = {{symbol, writeSymbol, readSymbol}},
    .messages = {{notify_creation, create},
                 {process_constructor_input, takePolygonPicks},
                 {process_manipulator_input, drag<RegularPolygon>},
                 {query_manipulator_accepted_events, DE_ACCEPT_DRAG},
                 {do_free_translate, 1}}};

} // namespace

int registerRegularPolygonConstructions()
{
    // Each row goes with the class whose values its compute function takes as last parameter:
    // PolygonInPlane in the plane, RegularPolygon about the axis.
    return registerConstruction(in_a_plane, in_plane_class) & registerConstruction(about_an_axis, about_axis_class);
}

} // namespace de
