// Segments, rays and vectors between points, sums and cross products of vectors.

#include "frame/construction.h"
#include "objects/value-object.h"

using namespace names;

namespace de {

namespace {

using MK = MKFunctionTable;

int segment(std::span<sMKPoint3*> ends, DESubline3Info& out)
{
    out.type = mk().MKGetSegmentByTwoPoints3(ends[0], ends[1], out.line, out.subset);
    out.count = 2;
    out.points = ends.data();
    return out.type;
}

int ray(std::span<sMKPoint3*> origin, sMKPoint3* point, DESubline3Info& out)
{
    out.type = DERay;
    out.count = 1;
    out.points = origin.data();
    return mk().MKGetRayByTwoPoints3(origin[0], point, out.line, out.subset);
}

// ---------------------------------------------------------------------------------------------- vectors

// The vector stands already in the output; its origin and its segment follow.
int placeVector(sMKPoint3* origin, DEVector3Info& out, int segmentType)
{
    out.type = segmentType == DESegment ? DEVector : DENullVector;
    return segmentType > 0 && mk().MKCopyPoint3(origin, out.pt) >= 0;
}

int vectorByPoints(sMKPoint3* origin, sMKPoint3* end, DEVector3Info& out)
{
    return mk().MKGetVectorByTwoPoints3(origin, end, out.vec) > 0 &&
           placeVector(origin, out, mk().MKGetSegmentByTwoPoints3(origin, end, out.line, out.subset));
}

template <auto combine> int combineVectors(sMKVector3* a, sMKVector3* b, sMKPoint3* origin, DEVector3Info& out)
{
    return (mk().*combine)(a, b, out.vec) > 0 &&
           placeVector(origin, out, mk().MKGetSegmentByPointAndVector3(origin, out.vec, out.line, out.subset));
}

// ---------------------------------------------------------------------------------------------- typed components

bool isFree(sDEObject* point)
{
    return isA<free_point_in_space3>(DEGetControllingRelation(point));
}

// Typed components move the end of the vector, when it is free.
int acceptsComponents(sDEObject* relation, DEAnyMessage message)
{
    sDEObject* end = inputOf(relation, {in_end, 0});
    return isA<point3>(end) && isFree(end) ? DEProcessMessage(end, message, nullptr) : -1;
}

int setComponents(sDEObject* relation, DEAnyMessage message, const double (&components)[3])
{
    sDEObject *from = inputOf(relation, {in_origin, 0}), *end = inputOf(relation, {in_end, 0});
    double place[4];
    if (!isA<point3>(end) || !getMKPoint3(from) || mk().MKGetPointDoubleCoordinates3(getMKPoint3(from), place) != 0 ||
        isZero(place[3]))
        return -1;
    double moved[4] = {0, 0, 0, 1};
    for (int i = 0; i < 3; ++i) moved[i] = place[i] / place[3] + components[i];
    if (DEProcessMessage(end, message, moved) != 1) return -1;
    DEScheduleOperate(relation);
    return 1;
}

// ---------------------------------------------------------------------------------------------- the classes

const Construction segments[] = {
    {.id = segment_by_two_points3,
     .key = "sbtp3",
     .in = {{in_points, isA<point3>, 2}},
     .out = {{out_subline, subline3}},
     .compute = segment,
     .tool = {.help = {"segment_by_x", "and_x"}},
     .on = {0, 1},
     .belongs = {about<isConvex, allInputsLieOn>},
     .moves = {0, 1}},

    {.id = ray_by_two_points3,
     .key = "rbtp3",
     .in = {{in_origin, isA<point3>}, {in_point, isA<point3>}},
     .out = {{out_subline, subline3}},
     .compute = ray,
     .tool = {.help = {"ray_by_x", "and_x"}},
     .on = {0, 1},
     .belongs = {followsInputs<line3, plane3>, sameInputs},
     .moves = {0, 1}},

    {.id = vector_by_two_points3,
     .key = "vbtp3",
     .in = {{in_origin, isA<point3>}, {in_end, isA<point3>}},
     .out = {{out_vector, vector3}},
     .compute = vectorByPoints,
     .tool = {.help = {"vector_by_x", "and_x"}},
     .on = {0, 1},
     .belongs = {about<isConvex, allInputsBelong>, sameInputs},
     .moves = {0, 1},
     .messages = {{query_set_affine_double_coordinates_target, acceptsComponents},
                  {set_affine_double_coordinates, setComponents}}},

    {.id = vector_sum_of_two_vectors3,
     .key = "vsotv3",
     .in = {{in_vectors, isA<vector3>, 2}, {in_origin, isA<point3>}},
     .out = {{out_vector, vector3}},
     .compute = combineVectors<&MK::MKGetVectorSumOfTwoVectors3>,
     .tool = {.help = {"vector_sum_of_x", "", "vector_sum_with_x_as_origin"},
              .then = {"of_x", "and_x", "with_x_as_origin"},
              .repeats = true},
     .on = {2},
     .belongs = {sameInputsInAnyOrder}},

    {.id = vector_crossprod_of_two_vectors3,
     .key = "vcpotv3",
     .in = {{in_vectors, isA<vector3>, 2}, {in_origin, isA<point3>}},
     .out = {{out_vector, vector3}},
     .compute = combineVectors<&MK::MKGetVectorCrossProductOfTwoVectors3>,
     .tool = {.help = {"vector_crossprod_of_x", "", "vector_crossprod_with_x_as_origin"},
              .then = {"of_x", "and_x", "with_x_as_origin"}},
     .on = {2},
     .belongs = {sameInputs}},
};

} // namespace

DE_CONSTRUCTIONS(Segment, segments)

} // namespace de
