// Implicit objects: what a picked place stands for before anybody has constructed it. A class tells in a table what a
// place on its objects can mean; the first row that fits is built and operated:
//
//     constexpr ImplicitObject line3_places[] = {
//         {DEPickPointOnCurve, {free_point_on_line3, {{in_line, Picked::This}}, out_point, ByRay}},
//         ...
//     };
//     ... {create_implicit_objects, createImplicit<line3_places>}
//
// Nothing stays behind when it can't be built. Places without a row are left to the parent class.
#pragma once

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

#include <array>
#include <span>

namespace de {

// What an input takes. Objects other than This and Auxiliary are found among the picked ones, in any order but for
// FirstCircle.
enum class Picked { None, This, Auxiliary, Anything, Line, Plane, Conic, Circle, FirstCircle, Quadric, Sphere };

struct PickedInput {
    int attribute = 0; // rows in a sequence with the same one fill it together
    Picked what = Picked::None;
};

enum Placing { Computed, ByRay }; // ByRay: the relation chooses its position from the picking ray first

struct ImplicitRelation {
    int relation = 0;
    PickedInput inputs[3] = {};
    int output = 0; // the attribute, which tells what is created
    Placing placing = Computed;
};

enum Auxiliary { HiddenAuxiliary, VisibleAuxiliary };

struct ImplicitObject {
    int place; // a DEPickType
    ImplicitRelation made;
    ImplicitRelation auxiliary = {}; // made first, such as the edge that the wanted point lies on
    Auxiliary display = HiddenAuxiliary;
};

// 1 with the objects in the pick's entry, 0 when there is no such object, -1 on failure, `passOn` without a row.
int createImplicitObject(sDEObject* object, std::span<const ImplicitObject> rows, DECreateImplicitObjects& request);

template <const auto&... tables> int createImplicit(sDEObject* object, DECreateImplicitObjects& request)
{
    int answer = passOn;
    (void)(... || ((answer = createImplicitObject(object, tables, request)) != passOn));
    return answer;
}

// What places on the edges of a polygon or a polyhedron stand for. `edge` makes an edge from the object.
constexpr std::array<ImplicitObject, 7> placesOnEdges(const ImplicitRelation& edge)
{
    using namespace names;
    return {{
        {DEPickEdge, edge},
        {DEPickEdgeAndCurve,
         {point_by_two_coplanar_lines3, {{in_lines, Picked::Auxiliary}, {in_lines, Picked::Line}}, out_point},
         edge},
        {DEPickEdgeAndCurve,
         {points_by_line_and_conic3, {{in_line, Picked::Auxiliary}, {in_conic, Picked::Conic}}, out_points},
         edge},
        {DEPickEdgeAndSurface,
         {point_by_line_and_plane3, {{in_line, Picked::Auxiliary}, {in_plane, Picked::Plane}}, out_point},
         edge},
        {DEPickEdgeAndSurface,
         {points_by_line_and_quadric3, {{in_line, Picked::Auxiliary}, {in_quadric, Picked::Quadric}}, out_points},
         edge},
        {DEPickLineOfEdge, {line_of_subline3, {{in_subline, Picked::Auxiliary}}, out_line}, edge},
        {DEPickPointOnEdge, {free_point_on_line3, {{in_line, Picked::Auxiliary}}, out_point, ByRay}, edge},
    }};
}

// What places on conics and their parts stand for.
inline constexpr ImplicitObject places_on_conics[] = {
    {DEPickIntersection,
     {names::points_by_line_and_conic3,
      {{names::in_line, Picked::Line}, {names::in_conic, Picked::Conic}},
      names::out_points}},
    {DEPickIntersection,
     {names::points_by_two_circles3,
      {{names::in_circles, Picked::Circle}, {names::in_circles, Picked::Circle}},
      names::out_points}},
    {DEPickPointOnCurve, {names::free_point_on_conic3, {{names::in_conic, Picked::This}}, names::out_point, ByRay}},
};

} // namespace de
