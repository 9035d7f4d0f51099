// Poles and polars: of a point and a line in the plane of a conic, of a point and a plane with respect to a quadric.

#include "constructions/orientation.h"

using namespace names;

namespace de {

namespace {

using MK = MKFunctionTable;

// `build(direction, polar)` gives the directed polar. Only a line or plane at infinity has no direction.
template <class Polar, class Handle, class Choose, class Compare, class Build>
int buildPolar(Handle* polar, Orientation& own, Polar& directed, Choose choose, Compare compare, Build build)
{
    if (own.isNatural()) return build(1, polar) > 0 || choose() > 0;
    if (build(1, directed) <= 0) return choose();
    return own.apply(choose, compare, [=](int direction) { return build(direction, polar); });
}

int polarLine(sMKPoint3* point, sMKConic3* conic, sMKLine3* line, Orientation& own, Line3& directed)
{
    return buildPolar(
        line, own, directed, [=] { return mk().MKGetPolarLineByPointAndConic3(point, conic, line); },
        [&] { return dot(directionOf(line), directionOf(directed)); },
        [=](int direction, sMKLine3* polar) {
            return mk().MKGetDirectedPolarLineByPointAndConic3(point, conic, direction, polar);
        });
}

int polarPlane(sMKPoint3* point, sMKQuadric3* quadric, sMKPlane3* plane, Orientation& own, Plane3& directed)
{
    return buildPolar(
        plane, own, directed, [=] { return mk().MKGetPolarPlaneByPointAndQuadric3(point, quadric, plane); },
        [&] { return dot(normalOf(plane), normalOf(directed)); },
        [&](int direction, sMKPlane3* polar) {
            const auto buildTurned = [=](double turn) {
                return mk().MKGetDirectedPolarPlaneByPointAndQuadric3(point, quadric, direction, turn, polar);
            };
            const int found = buildTurned(0);
            const double turn = found > 0 ? own.follow(normalOf(polar)) : 0;
            return turn != 0 ? buildTurned(turn) : found;
        });
}

// A point that lies on the curve or surface lies on its polar, which is the tangent there.
const Construction polars[] = {
    {.id = polar_line_by_point_and_conic3,
     .key = "plbpac3",
     .in = {{in_point, isA<point3>}, {in_conic, isA<conic3>}},
     .out = {{out_line, line3}},
     .compute = polarLine,
     .tool = {.help = {"polar_line_of_x", "polar_line_wrt_x"}, .then = {"of_x", "wrt_x"}},
     .messages = {{get_objects_on, listInputOn<0, 1>}}},

    {.id = polar_point_by_line_and_conic3,
     .key = "pplc3",
     .in = {{in_line, isA<line3>}, {in_conic, isA<conic3>}},
     .out = {{out_point, point3}},
     .compute = &MK::MKGetPolarPointByLineAndConic3,
     .tool = {.help = {"pole_of_x", "pole_with_respect_to_x"}, .then = {"of_x", "with_respect_to_x"}}},

    // The first texts of this tool are the other way round in all languages.
    {.id = polar_plane_by_point_and_quadric3,
     .key = "pplbpaq3",
     .in = {{in_point, isA<point3>}, {in_quadric, isA<quadric3>}},
     .out = {{out_plane, plane3}},
     .compute = polarPlane,
     .tool = {.help = {"polar_plane_wrt_x", "polar_plane_of_x"}, .then = {"of_x", "wrt_x"}},
     .messages = {{get_objects_on, listInputOn<0, 1>}}},

    {.id = polar_point_by_plane_and_quadric3,
     .key = "pppq3",
     .in = {{in_plane, isA<plane3>}, {in_quadric, isA<quadric3>}},
     .out = {{out_point, point3}},
     .compute = &MK::MKGetPolarPointByPlaneAndQuadric3,
     .tool = {.help = {"pole_of_x", "pole_with_respect_to_x"}, .then = {"of_x", "with_respect_to_x"}}},
};

} // namespace

DE_CONSTRUCTIONS(Polar, polars)

} // namespace de
