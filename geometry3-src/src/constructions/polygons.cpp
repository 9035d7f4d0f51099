// Triangles, other polygons, and sectors between two rays.

#include "frame/construction.h"

using namespace names;

namespace de {

namespace {

using MK = MKFunctionTable;

// ---------------------------------------------------------------------------------------------- computation

int polygon(std::span<sMKPoint3*> corners, DESubplane3Info& out)
{
    // The symbol is cleared before each computation, so that none is left over from an earlier
    // shape. The solids built on a polygon read it to turn down stars that consist of several
    // parts.
    out.symbol = {};
    // The type doubles as the result, so a type of 0 tells the caller that there is no figure.
    return out.type = mk().MKGetPolygonOrSegmentByNPoints3(static_cast<int>(corners.size()), corners.data(), out.plane,
                                                           out.subset, &out.symbol);
}

int triangle(sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, DESubplane3Info& out)
{
    sMKPoint3* corners[] = {a, b, c};
    return polygon(corners, out);
}

int sector(sMKPoint3* apex, sMKPoint3* a, sMKPoint3* b, DESubplane3Info& out)
{
    // The sector call isn't given the symbol, so without this line an old one would stay.
    out.symbol = {};
    return out.type = mk().MKGetSectorByThreePoints3(apex, a, b, out.plane, out.subset);
}

// ---------------------------------------------------------------------------------------------- what is known

bool containsTriangles(sDEObject* object)
{
    // Three corners inside a convex figure bring the whole triangle with them. In an L made of the
    // square from (0,0) to (2,2) without its upper right quarter, (2,1) and (1,2) both belong, but
    // their midpoint (1.5,1.5) doesn't.
    return isA<plane3, subplane3>(object) && isConvex(object);
}

// Whether another polygon runs round the same points, from any corner and either way.
int runsRoundSamePoints(const Question& question)
{
    sDEObject* other = DEGetControllingRelation(question.object);
    if (!isA<polygon_by_n_coplanar_points3>(other)) return 0;
    const int count = DEGetAttributeSize(question.relation, in_points);
    if (DEGetAttributeSize(other, in_points) != count) return 0;
    // The index wraps round, so a walk may start at any corner and run past the last one.
    const auto own = [&](int i) { return inputOf(question.relation, {in_points, (i + count) % count}); };
    const auto theirs = [&](int i) { return inputOf(other, {in_points, i}); };
    // Missing corners give -1 before any comparison, as two null pointers would otherwise count as
    // the same point.
    for (int i = 0; i < count; ++i)
        if (!own(i) || !theirs(i)) return -1;

    // If their first corner isn't among ours, start ends at count, neither walk below begins, and
    // the answer is 0.
    int start = 0;
    while (start < count && own(start) != theirs(0)) ++start;
    // A step of -1 is walked as count - 1, which keeps the index from going negative. With our
    // corners A B C D and theirs C B A D, start is 2. Forwards D meets B and fails; backwards the
    // indices 5, 8 and 11 wrap to 1, 0 and 3, that is B, A and D, and all four agree.
    for (const int step : {1, -1}) {
        int same = 0;
        while (same < count && start < count && own(start + (step + count) * same) == theirs(same)) ++same;
        if (same == count) return 1;
    }
    return 0;
}

// ---------------------------------------------------------------------------------------------- the tools

void showFirstSide(const Picks& picks)
{
    if (picks.count() == 2) picks.preview(segment_by_two_points3, {picks.picked(0), picks.picked(1)});
}

// Three corners are named one by one.
int describePolygon(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    // The facet is tested for null before the comparison, which goes by its text and not by its
    // address.
    if (DEGetAttributeSize(relation, in_points) != 3 || !request.facet || request.facet != std::wstring_view(L"desc"))
        return describeConstruction(relation, construction, request);
    return describe(relation, construction, request, "tbtp3");
}

int areFlat(const Picks& picks)
{
    // Only 0 turns into a refusal with a message; other answers go back unchanged.
    const int answer = areCoplanar(picks);
    return answer ? answer : picks.refuse("not_flat");
}

// ---------------------------------------------------------------------------------------------- the classes

const Construction polygons[] = {
    {.id = triangle_by_three_points3,
     .key = "tbtp3",
     .in = {{in_points, isA<point3>, 3}},
     .out = {{out_subplane, subplane3}},
     .compute = triangle,
     .tool = {.help = {"triangle_by_x", "by_x", "and_by_x"}, .apart = "one_line", .preview = showFirstSide},
     .on = {0, 1, 2},
     .belongs = {about<containsTriangles, allInputsBelong>},
     .moves = {0, 1, 2}},

    // Its apex is picked between the points on its sides.
    {.id = sector_by_three_points3,
     .key = "sbtp3",
     .in = {{in_origin, isA<point3>}, {in_points, isA<point3>, 2}},
     .out = {{out_subplane, subplane3}},
     .compute = sector,
     .tool = {.help = {"sector_by_x", "by_x", "and_by_x"},
              .order = {1, 0, 2},
              .apart = "one_line",
              .preview = showFirstTwo<ray_by_two_points3>},
     .on = {0, 1, 2},
     .belongs = {sameInputsInAnyOrder},
     .moves = {0, 1, 2},
     .description = "srbtp3"},

    {.id = polygon_by_n_coplanar_points3,
     .key = "pbncp3",
     .in = {{in_points, isA<point3>, any}},
     .out = {{out_subplane, subplane3}},
     .compute = polygon,
     .tool = {.help = {"polygon_by_x", "and_by_x", "polygon_end"},
              .check = areFlat,
              .least = 3,
              .events = Tool::picking | DE_ACCEPT_RETURN},
     .on = {0},
     .belongs = {followsInputs<plane3>, runsRoundSamePoints},
     .moves = {0},
     .messages = {{query_accept_attribute,
                   [](const DEQueryAcceptAttribute& wanted) {
                       // Fewer than three corners are refused: a count of 2 gives 0, while 3 is
                       // passed on, as are questions about other attributes.
                       return wanted.attribute == in_points && wanted.count < 3 ? 0 : passOn;
                   }},
                  {get_text_facet, describePolygon}}},
};

} // namespace

DE_CONSTRUCTIONS(Polygon, polygons)

} // namespace de
