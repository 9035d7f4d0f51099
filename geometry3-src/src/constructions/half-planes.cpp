// Half-planes: what lies on one side of a line, in a plane through it.

#include "frame/construction.h"

using namespace names;

namespace de {

namespace {

int byLine(sMKLine3* border, sMKPoint3* side, DESubplane3Info& out)
{
    // The kernel's answer serves twice, as the type of the subplane and as the result of the
    // computation, so an answer that reports failure is also left in out.type.
    return out.type = mk().MKGetHalfPlaneByLineAndPoint3(border, side, out.plane, out.subset);
}

int byPoints(sMKPoint3* a, sMKPoint3* b, sMKPoint3* side, DESubplane3Info& out, Line3& border)
{
    // When the two points give no line, the result is 0 and out stays untouched.
    return mk().MKGetLineByTwoPoints3(a, b, border) > 0 ? byLine(border, side, out) : 0;
}

// ---------------------------------------------------------------------------------------------- what is known

// How a half-plane was built: its border is a line, or passes through two points.
struct Parts {
    // Either line is set and a and b are null, or the other way round; haveSameBorder tells the
    // two cases apart by line alone.
    sDEObject *line, *a, *b, *side;
    explicit operator bool() const { return side && (line || (a && b)); }
};

// Whatever isn't built by a line is read as three points, so the class of a relation must be
// checked before it comes here.
Parts partsOf(sDEObject* relation)
{
    if (isA<half_plane_by_line_and_point3>(relation))
        return {inputOf(relation, {in_line, 0}), nullptr, nullptr, inputOf(relation, {in_point, 0})};
    return {nullptr, inputOf(relation, {in_points, 0}), inputOf(relation, {in_points, 1}),
            inputOf(relation, {in_points, 2})};
}

bool isSame(sDEObject* a, sDEObject* b)
{
    // Only a definite 1 counts; an error or an open answer means not the same.
    return a == b || DEProcessMessage(a, does_belong_to, b) == 1;
}

bool haveSameBorder(const Parts& own, const Parts& other)
{
    if (own.line && other.line) return isSame(own.line, other.line);
    // Swaps the two so that the mixed case is handled once, below. It recurses one step at most,
    // as own.line is then null.
    if (own.line) return haveSameBorder(other, own);
    if (other.line) return isKnownOn(own.a, other.line) == 1 && isKnownOn(own.b, other.line) == 1;
    // The order of the points doesn't matter: a border through P and Q matches one through Q and
    // P.
    return (isSame(own.a, other.a) && isSame(own.b, other.b)) || (isSame(own.a, other.b) && isSame(own.b, other.a));
}

int isSameHalfPlane(const Question& question)
{
    sDEObject* relation = DEGetControllingRelation(question.object);
    if (!isA<half_plane_by_line_and_point3, half_plane_by_three_points3>(relation)) return 0;
    const Parts own = partsOf(question.relation), other = partsOf(relation);
    // An input that is missing gives -1, apart from the 0 for half-planes that aren't known to be
    // equal.
    if (!own || !other) return -1;
    return isSame(own.side, other.side) && haveSameBorder(own, other);
}

// ---------------------------------------------------------------------------------------------- the tools

void showWholeBorder(const Picks& picks)
{
    sDEObject* border = picks.hovers() ? picks.picked(0) : nullptr;
    if (isA<subline3>(border)) picks.preview(line_of_subline3, {border});
    if (isA<vector3>(border)) picks.preview(line_of_vector3, {border});
}

// The order of the inputs is that of the parameters of compute, and partsOf reads them by the same
// roles and numbers. Of three points, 0 and 1 span the border and 2 tells the side.
const Construction half_planes[] = {
    {.id = half_plane_by_line_and_point3,
     .key = "hpblap3",
     .in = {{in_line, hasLine}, {in_point, isA<point3>}},
     .out = {{out_subplane, subplane3}},
     .compute = byLine,
     .tool = {.help = {"half_plane_limited_by_x", "half_plane_by_x"},
              .then = {"and_limited_by_x", "and_by_x"},
              .check = isOffTheLine,
              .preview = showWholeBorder},
     .on = {1, 0},
     .belongs = {isSameHalfPlane, followsInputs<plane3>}},

    {.id = half_plane_by_three_points3,
     .key = "hpbtp3",
     .in = {{in_points, isA<point3>, 3}},
     .out = {{out_subplane, subplane3}},
     .compute = byPoints,
     .tool = {.help = {"half_plane_by_x", "by_x", "and_by_x"},
              .apart = "one_line",
              .preview = showFirstTwo<line_by_two_points3>},
     .on = {0, 1, 2},
     .belongs = {isSameHalfPlane, followsInputs<plane3>}},
};

} // namespace

DE_CONSTRUCTIONS(HalfPlane, half_planes)

} // namespace de
