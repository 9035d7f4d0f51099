// Spheres, cones and cylinders.

#include "constructions/radius.h"

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- spheres

// A sphere with its centre or a point at infinity, or through four points of a plane, has become a plane. It counts as
// a sphere, for which the kernel answers 0.
int asSphere(DEQuadric3Info& out, int found)
{
    // The type is set whether or not the kernel succeeded. An answer of 0 becomes 1 here, so a
    // sphere that has turned into a plane stays an object, while -1 becomes 0 and gives none.
    out.type = DESphere;
    return found >= 0;
}

int describeByRadius(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    sDEObject* radius = inputOf(relation, {in_radius, 0});
    // The wstring_view makes this a comparison of characters, where two bare pointers would
    // compare addresses. The null test has to come first, since a view can't be built from a null
    // pointer. Without a radius, the description ends here with 0.
    if (!radius && request.facet && request.facet == std::wstring_view(L"desc")) return 0;
    // A number as radius gets the key "sbcar3", a segment or vector "sbcas3".
    return describe(relation, construction, request, isA<real>(radius) ? "sbcar3" : "sbcas3");
}

// Four points would make it long, so that the text names none.
int describeWithoutPoints(sDEObject* relation, const DETextFacetRequest& request)
{
    std::wstring text;
    // Facets other than "desc", and a request without a facet, go on to the usual handling.
    if (!request.facet || request.facet != std::wstring_view(L"desc")) return passOn;
    appendStringValue(relation, L"sbfp3_description_string", text);
    return request.out ? answerTextFacet(request, text) : -1;
}

std::string_view textForRadius(const Picks& picks)
{
    // Input 1 is the radius. The special wording is for a number just picked as radius; a segment
    // or a centre gets the empty text.
    if (picks.newest != 1 || !isA<real>(picks[1])) return "";
    // A count of 1 means that the number was picked before the centre. With the centre already
    // there the count is 2, and the text goes on with "and".
    return picks.count() == 1 ? "sphere_with_x_value_as_radius" : "and_with_x_value_as_radius";
}

// The parameters of compute follow the inputs in .in, then come the output and any scratch value;
// the entry for four points fills four parameters. The numbers in .on and .moves count the inputs
// from 0, so .on = {1} in the first row means the point, not the centre. Whoever reorders .in must
// change them too.
const Construction spheres[] = {
    {.id = sphere_by_center_and_point3,
     .key = "sbcap3",
     .in = {{in_center, isA<point3>}, {in_point, isA<point3>}},
     .out = {{out_quadric, quadric3}},
     .compute =
         [](sMKPoint3* center, sMKPoint3* point, DEQuadric3Info& out) {
             return asSphere(out, mk().MKGetSphereByCenterAndPoint3(center, point, out.quadric));
         },
     .tool = {.help = {"sphere_centered_on_x", "and_by_x"}},
     .on = {1},
     .belongs = {sameInputs},
     .moves = {1, 0}},

    {.id = sphere_by_center_and_radius3,
     .key = "sbcar3",
     .in = {{in_center, isA<point3>}, {in_radius, isRadius}},
     .out = {{out_quadric, quadric3}},
     .compute =
         [](sMKPoint3* center, sDEObject* radius, DEQuadric3Info& out, Real& length) {
             // The result is either the number's own handle or `length` filled with a measured
             // length, so `length` has to outlive the kernel call below.
             sMKReal* value = radiusOf(radius, length);
             // Unlike with the rows by points, an answer of 0 fails here. asSphere gets a plain 1
             // and is left with setting the type, which doesn't happen if an earlier step fails.
             return value && mk().MKGetSphereByCenterAndRadius3(center, value, out.quadric) > 0 && asSphere(out, 1);
         },
     .tool = {.help = {"sphere_centered_on_x", "sphere_with_x_length_as_radius"},
              .then = {"and_centered_on_x", "and_with_x_length_as_radius"},
              .text = textForRadius},
     .belongs = {sameInputs},
     .moves = {0},
     .messages = {{get_text_facet, describeByRadius}, {get_objects_on, listEndOfRadius}}},

    {.id = sphere_by_four_points3,
     .key = "sbfp3",
     .in = {{in_points, isA<point3>, 4}},
     .out = {{out_quadric, quadric3}},
     .compute =
         [](sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, sMKPoint3* d, DEQuadric3Info& out) {
             return asSphere(out, mk().MKGetSphereByFourPoints3(a, b, c, d, out.quadric));
         },
     .tool = {.help = {"sphere_by_x", "by_x", "by_x", "and_by_x"}, .apart = "one_plane"},
     .on = {0, 1, 2, 3},
     .belongs = {sameInputsInAnyOrder},
     .moves = {0, 1, 2, 3},
     .messages = {{get_text_facet, describeWithoutPoints}}},

    {.id = sphere_by_equation3,
     .key = "sbeq3",
     .in = {{in_expression, isA<expression>}},
     .out = {{out_sphere, quadric3}},
     .compute =
         [](sMKExpression* equation, DEQuadric3Info& out) {
             // Just the answer 1 is taken. A 0, which passes in the rows by points, is refused
             // here before asSphere sees it.
             return mk().MKGetSphereByExpression3(equation, out.quadric) == 1 && asSphere(out, 1);
         },
     .tool = {.help = {"sphere_by_x"}, .apart = "sphere_equation", .events = 0},
     .belongs = {sameInputs},
     .implicit = true},
};

// ---------------------------------------------------------------------------------------------- cones and cylinders

// The axis lies between the apex and the centre of the base, which stands in for the apex for a moment.
int cone(const DEConic3Info& base, sMKPoint3* apex, DEQuadric3Info& out)
{
    out.type = DECone;
    // The order matters: out.vertex holds the centre of the base until the segment is built, and
    // the last copy puts the apex there. With that copy any earlier, the axis would run from the
    // apex to itself. A failing step ends the chain and leaves the later parts of `out` unfilled.
    return isClosed(base) && mk().MKGetConeByConicAndPoint3(base.conic, apex, out.quadric) > 0 &&
           mk().MKGetCenterOfConic3(base.conic, out.vertex) > 0 &&
           mk().MKGetSegmentByTwoPoints3(apex, out.vertex, out.axis, out.subset) > 0 &&
           mk().MKCopyPlane3(base.plane, out.plane) >= 0 && mk().MKCopyPoint3(apex, out.vertex) >= 0;
}

// A cylinder is as long as its axis: endless about a whole line.
int takeAxis(sMKLine3* line, sMKLineSubset3* part, DEQuadric3Info& out)
{
    // A null part stands for the whole line. A ray comes with its part, so it also gives
    // DEBoundedCylinder.
    out.type = part ? DEBoundedCylinder : DECylinder;
    return mk().MKCopyLine3(line, out.axis) >= 0 &&
           (part ? mk().MKCopyLineSubset3(part, out.subset) : mk().MKSetToFullLineSubset3(out.subset)) >= 0;
}

int cylinderByAxis(const DESubline3Info& axis, sMKPoint3* point, DEQuadric3Info& out)
{
    // The base plane goes through the point, across the axis. It and the axis are filled in before
    // the quadric, so after a failure below `out` is partly written and the answer 0 is what
    // counts.
    if (mk().MKGetPlanePerpendicularToLineByPoint3(axis.line, point, out.plane) <= 0 ||
        !takeAxis(axis.line, axis.subset, out))
        return 0;
    switch (axis.type) {
    case DESegment:
    case DEVector: return mk().MKGetCylinderBySegmentAndPoint3(axis.line, axis.subset, point, out.quadric);
    case DERay: return mk().MKGetCylinderByRayAndPoint3(axis.line, axis.subset, point, out.quadric);
    // This call gets the line alone; how far the cylinder reaches is left to the subset that
    // takeAxis has copied.
    case DEGeneralSubline: return mk().MKGetCylinderByAxisAndPoint3(axis.line, point, out.quadric);
    default: return 0;
    }
}

int cylinderAlongLine(const DEConic3Info& base, const DESubline3Info& line, DEQuadric3Info& out)
{
    // The line itself becomes the axis, even when it misses the centre of the base;
    // cylinderAlongVector, by contrast, builds its axis from that centre. The null part makes the
    // cylinder endless.
    return isClosed(base) && mk().MKCopyPlane3(base.plane, out.plane) >= 0 && takeAxis(line.line, nullptr, out) &&
           mk().MKGetCylinderProductOfConicByLine3(base.conic, line.line, out.quadric) > 0;
}

// The axis starts in the middle of the base, wherever the vector is.
int cylinderAlongVector(const DEConic3Info& base, const DEVector3Info& vector, DEQuadric3Info& out)
{
    out.type = DEBoundedCylinder;
    // The centre has to be found before the segment, which starts there and is as long as the
    // vector. It also stays in out.vertex, where a cone has its apex.
    return isClosed(base) && mk().MKCopyPlane3(base.plane, out.plane) >= 0 &&
           mk().MKGetCenterOfConic3(base.conic, out.vertex) > 0 &&
           mk().MKGetSegmentByPointAndVector3(out.vertex, vector.vec, out.axis, out.subset) > 0 &&
           mk().MKGetCylinderProductOfConicByVector3(base.conic, vector.vec, out.quadric) > 0;
}

// The compute functions of these rows all fill plane, axis and subset besides the quadric, while
// the vertex is filled just for the cone and for the cylinder along a vector.
const Construction cones[] = {
    {.id = cone_by_conic_and_point3,
     .key = "cbcap3",
     .in = {{in_conic, isClosedConic}, {in_point, isA<point3>}},
     .out = {{out_quadric, quadric3}},
     .compute = cone,
     .tool = {.help = {"cone_by_x", "cone_with_vertex_x"}, .then = {"by_x", "with_vertex_x"}, .check = isApexOffBase},
     .on = {1, 0},
     .belongs = {sameInputs},
     .moves = {1, 0}},

    {.id = cylinder_by_axis_and_point3,
     .key = "cybaap3",
     .in = {{in_line, isAxis}, {in_point, isA<point3>}},
     .out = {{out_quadric, quadric3}},
     .compute = cylinderByAxis,
     .tool = {.help = {"cylinder_around_x", "cylinder_by_x"}, .then = {"around_x", "by_x"}, .check = isOffTheLine},
     .on = {1},
     .belongs = {sameInputs},
     .moves = {0, 1}},

    {.id = cylinder_product_of_conic_and_line3,
     .key = "cpocal3",
     .in = {{in_conic, isClosedConic}, {in_line, isA<line3>}},
     .out = {{out_quadric, quadric3}},
     .compute = cylinderAlongLine,
     .tool = {.help = {"cylinder_product_of_x", "cylinder_product_of_x"},
              .then = {"and_x", "and_x"},
              .check = leadsOutOfPlane},
     .on = {0},
     .belongs = {sameInputs}},

    {.id = cylinder_product_of_conic_and_vector3,
     .key = "cpocav3",
     .in = {{in_conic, isClosedConic}, {in_vector, isA<vector3>}},
     .out = {{out_quadric, quadric3}},
     .compute = cylinderAlongVector,
     .tool = {.help = {"cylinder_product_of_x", "cylinder_product_of_x"},
              .then = {"and_x", "and_x"},
              .check = leadsOutOfPlane},
     .on = {0},
     .belongs = {sameInputs}},
};

} // namespace

int registerQuadricConstructions()
{
    // The single & runs both registrations even if the first answers 0; with && the cones would
    // then be left out.
    return registerConstructions(spheres) & registerConstructions(cones);
}

} // namespace de
