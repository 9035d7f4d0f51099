// Conics through five points, along five lines and on quadrics, and the whole circle of an arc.

#include "constructions/sides.h"

using namespace names;

namespace de {

namespace {

// A circle among such conics counts as an ellipse that is circular for the moment.
int affineKindOf(sMKConic3* conic)
{
    const int kind = mk().MKGetAffineKindOfConic3(conic);
    // Answers below DEUndefinedConic are raised to it, so a failing call can't leave a smaller
    // number as the type.
    return kind == DECircle ? DECircularConic : std::max(kind, static_cast<int>(DEUndefinedConic));
}

// ---------------------------------------------------------------------------------------------- five elements

template <auto build, auto buildInPlane, class Element>
int byFive(Element* a, Element* b, Element* c, Element* d, Element* e, DEConic3Info& out, Side& side, const Run& run)
{
    // Both template arguments are members of the kernel's function table and are called through
    // mk(); the second also takes a plane.
    if (buildOnSide(
            out, side, run, [=](sMKConic3* conic) { return (mk().*build)(a, b, c, d, e, conic); },
            [=](sMKPlane3* plane, sMKConic3* conic) { return (mk().*buildInPlane)(a, b, c, d, e, plane, conic); }) <= 0)
        return 0;
    // Five elements may give one kind of conic now and another after a drag, so the type is read
    // anew from each finished conic.
    out.type = affineKindOf(out.conic);
    return 1;
}

int areCoplanarLines(const Picks& picks)
{
    // Each line is compared with those before it, which makes 10 tests for five lines and none for
    // a single one. The first answer that isn't positive is returned unchanged, so a negative one
    // stays distinct from 0.
    for (int i = 0; i < picks.count(); ++i)
        for (int j = 0; j < i; ++j)
            if (const int answer = mk().MKAreLinesCoplanar3(getMKLine3(picks[i]), getMKLine3(picks[j])); answer <= 0)
                return answer;
    return 1;
}

const Construction by_five_points = {
    .id = conic_by_five_coplanar_points3,
    .key = "cbfcp3",
    .in = {{in_points, isA<point3>, 5}},
    .out = {{out_conic, conic3}},
    .compute = byFive<&MKFunctionTable::MKGetConicByFiveCoplanarPoints3,
                      &MKFunctionTable::MKGetConicByFiveCoplanarPointsSP3, sMKPoint3>,
    .tool = {.help = {"conic_by_x", "by_x", "by_x", "by_x", "and_x"}, .check = areCoplanar},
    .on = {0, 1, 2, 3, 4},
    .belongs = {followsInputs<plane3, conic3>},
    .moves = {0, 1, 2, 3, 4}};

// The lines aren't points of the conic, so there is no .on as there is for five points.
const Construction by_five_lines = {
    .id = conic_by_five_coplanar_lines3,
    .key = "cbfcl3",
    .in = {{in_lines, isA<line3>, 5}},
    .out = {{out_conic, conic3}},
    .compute = byFive<&MKFunctionTable::MKGetConicByFiveCoplanarLines3,
                      &MKFunctionTable::MKGetConicByFiveCoplanarLinesSP3, sMKLine3>,
    .tool = {.help = {"conic_by_x", "by_x", "by_x", "by_x", "and_x"}, .check = areCoplanarLines},
    .belongs = {about<isA<plane3>, allInputsBelong>, sameInputsInAnyOrder}};

// ---------------------------------------------------------------------------------------------- sections

// A cone or cylinder has the section of its endless surface only between its ends. Older documents show the whole of
// it, also when the plane passes by the solid.
int section(const DEQuadric3Info& quadric, sMKPlane3* plane, DESubconic3Info& out, ConicSubset3& part, Orientation& own)
{
    if (mk().MKGetConicByQuadricAndPlane3(quadric.quadric, plane, out.conic) <= 0) return 0;
    // A plane cuts a sphere in nothing but circles. Asking affineKindOf would turn that into
    // DECircularConic, so the sphere is told apart first.
    out.conicType = quadric.type == DESphere ? DECircle : affineKindOf(out.conic);
    // Without a subset the whole conic is meant; this stays so unless a part is found below.
    out.subset = nullptr;
    if (!own.isNatural() || (quadric.type != DECone && quadric.type != DEBoundedCylinder)) return 1;
    // Take a cylinder of radius 1 between z = 0 and z = 2. The plane z = 1 gives a whole circle, z
    // = 2 + x only the half of its ellipse with x up to 0, and z = 3 passes by, which leaves the
    // section undefined.
    const int extent = mk().MKCutConicAtBoundsOfQuadric3(out.conic, quadric.quadric, part);
    if (extent == MK_PART) out.subset = part;
    return extent > 0;
}

// The section also has a name while it is only a place that the pointer shows.
int describeSection(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    if (!request.facet || request.facet != std::wstring_view(L"implicit_def"))
        return describeConstruction(relation, construction, request);
    sDEObject* quadric = inputOf(relation, {in_quadric, 0});
    if (!quadric || !request.out) return 0;
    // The quadric writes its type straight into key through toKey, so the ending may be added only
    // after the message. A type T gives conic_by_T_and_plane3_implicit_string.
    std::wstring key = L"conic_by_", text;
    DEOutStreamToString toKey(key);
    DETextFacetRequest type{};
    type.facet = L"type";
    type.out = toKey;
    // Without the type the key would be incomplete, so the quadric's own answer is passed on.
    if (const int answer = DEProcessMessage(quadric, get_text_facet, &type); answer <= 0) return answer;
    key += L"_and_plane3_implicit_string";
    return appendStringValue(relation, key.c_str(), text) ? answerTextFacet(request, text) : 0;
}

const Construction conics[] = {
    {.id = conic_by_quadric_and_plane3,
     .key = "cbqap3",
     .in = {{in_quadric, isA<quadric3>}, {in_plane, isA<plane3>}},
     .out = {{out_conic, conic3}},
     .compute = section,
     .tool = {.help = {"conic_by_x", "conic_by_x"}, .then = {"and_x", "and_x"}, .apart = "no_line"},
     .on = {common_objects},
     .belongs = {liesOn<1, 0>, about<isA<conic3>, alsoLiesOnInputs>},
     .messages = {{get_text_facet, describeSection}, {get_free_translate_roots, listMovedWithPlane<in_quadric>}}},

    {.id = conic_of_subconic3,
     .key = "cosc3",
     .in = {{in_subconic, isA<subconic3>}},
     .out = {{out_conic, conic3}},
     .compute =
         [](const DESubconic3Info& part, DEConic3Info& out) {
             // The info of a circle arc names its kind by type, so DECircle is set from that;
             // other parts hand on their conicType.
             out.type = part.type == DECircleArc ? DECircle : part.conicType;
             // The conic is copied, not shared, and its plane is then read from the copy. For the
             // copy 0 is already success, while the plane needs a positive answer.
             return mk().MKCopyConic3(part.conic, out.conic) >= 0 && mk().MKGetPlaneOfConic3(out.conic, out.plane) > 0;
         },
     .implicit = true},
};

} // namespace

int registerConicConstructions()
{
    // A plain Side is enough here, as these two tools have no preview with a place to remember.
    return registerConstructions(conics) & registerConstruction(by_five_points, seenFromASide<Side>()) &
           registerConstruction(by_five_lines, seenFromASide<Side>());
}

} // namespace de
