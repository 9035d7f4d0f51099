// Polyhedra on points and polygons: boxes, tetrahedra, prisms, pyramids, and the convex hull of whatever has corners.

#include "frame/construction.h"
#include "places/vectors.h"

using namespace names;

namespace de {

int dragBox(sDEObject* relation, DEProcessManipulatorInput& input); // in box-drag.cpp

namespace {

// The corners that a solid is built from. The relation keeps them, so that a drag makes no new points.
class Corners {
  public:
    void clear()
    {
        all.clear();
        used_ = 0;
    }
    sMKPoint3** add(int count)
    {
        const std::size_t first = all.size();
        for (int i = 0; i < count; ++i) {
            if (used_ == own_.size()) own_.emplace_back();
            all.push_back(own_[used_++]);
        }
        return all.data() + first;
    }
    int count() const { return static_cast<int>(all.size()); }

    std::vector<sMKPoint3*> all; // those of the inputs among them

  private:
    std::vector<Point3> own_;
    std::size_t used_ = 0;
};

} // namespace

template <> inline constexpr bool isWorkingValue<Corners> = true;

namespace {

// ---------------------------------------------------------------------------------------------- corners

bool addCorners(const DESubplane3Info& polygon, Corners& corners)
{
    const int count = countCorners(polygon);
    return count &&
           mk().MKGetCoordinatesOfSubplaneVertices3(count, polygon.plane, polygon.subset, corners.add(count)) > 0;
}

// The border of a base as one line. A star such as {6/2} has none: it consists of two triangles.
bool setToBase(const DESubplane3Info& base, Corners& corners)
{
    corners.clear();
    return gcd(base.symbol.n, base.symbol.d) <= 1 && addCorners(base, corners);
}

bool isConvexPolygon(const DESubplane3Info& polygon)
{
    return polygon.type != DEGeneralPolygon;
}

// ---------------------------------------------------------------------------------------------- solids on a base

int box(sMKPoint3* corner, sMKPoint3* opposite, DEPolynet3Info& solid)
{
    solid.type = mk().MKGetXYZBoxByTwoPoints3(corner, opposite, solid.handle);
    return solid.type;
}

// Its faces keep their numbers when a corner passes the plane of the others. In older documents they have those that
// the kernel gave them where the last corner was then.
int solidOnFour(sMKPoint3** corners, DEPolynet3Info& solid, Orientation& own)
{
    const auto choose = [&] { return solid.type = mk().MKGetConvexHullByNPoints3(4, corners, solid.handle); };
    const auto isOnSide = [&] {
        const auto a = placeOf(corners[0]), b = placeOf(corners[1]), c = placeOf(corners[2]), d = placeOf(corners[3]);
        return solid.type == DETetrahedron && a && b && c && d ? dot(cross(*b - *a, *c - *a), *d - *a) : 0;
    };
    const auto build = [&](int side) { return solid.type = mk().MKGetTetrahedronOnSide3(corners, side, solid.handle); };
    own.apply(choose, isOnSide, build);
    return solid.type;
}

int tetrahedron(sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, sMKPoint3* d, DEPolynet3Info& solid, Orientation& own)
{
    sMKPoint3* corners[] = {a, b, c, d};
    return solidOnFour(corners, solid, own);
}

int prism(const DESubplane3Info& base, sMKVector3* way, DEPolynet3Info& solid, Corners& corners)
{
    if (!setToBase(base, corners)) return 0;
    solid.type = mk().MKGetPrismByPolygonAndVector3Ex(corners.count(), corners.all.data(), way, isConvexPolygon(base),
                                                      solid.handle);
    return solid.type;
}

int pyramid(const DESubplane3Info& base, sMKPoint3* apex, DEPolynet3Info& solid, Corners& corners)
{
    if (!setToBase(base, corners)) return 0;
    solid.type = mk().MKGetPyramidByPolygonAndPoint3(corners.count(), corners.all.data(), apex, isConvexPolygon(base),
                                                     solid.handle);
    return solid.type;
}

// ---------------------------------------------------------------------------------------------- convex hulls

bool getSegment(sDEObject* object, DESubline3Info& info)
{
    return isA<subline3>(object) && getSubline3Info(object, &info) && info.type == DESegment && info.count == 2;
}

bool getSolid(sDEObject* object, DEPolynet3Info& info)
{
    return getPolynet3Info(object, &info) && info.handle && info.type >= DEFlatPolynet && info.type <= DEConcavePolynet;
}

// How many corners a picked object brings at least.
int countPickedCorners(sDEObject* object)
{
    DESubline3Info segment{};
    DESubplane3Info polygon{};
    DEPolynet3Info solid{};
    if (isA<point3>(object)) return 1;
    if (getSegment(object, segment)) return 2;
    if (isA<subplane3>(object) && getSubplane3Info(object, &polygon)) return countCorners(polygon);
    if (getSolid(object, solid)) return solid.type == DEFlatPolynet ? 3 : 4;
    return 0;
}

bool addCornersOfSolid(sMKNet3* net, Corners& corners)
{
    const int count = mk().MKGetNetUniqueVertices(net, 0, nullptr);
    return count >= 3 && mk().MKGetNetUniqueVertices(net, count, corners.add(count)) > 0;
}

// Documents name the faces of the hull by numbers that follow from the order of the corners: points and the ends of
// segments come first, then those of polygons, then those of solids.
int hull(std::span<sDEObject*> objects, DEPolynet3Info& out, Corners& corners, Orientation& own)
{
    corners.clear();
    DESubplane3Info polygon{};
    DEPolynet3Info solid{};
    for (sDEObject* object : objects) {
        DESubline3Info segment{};
        if (sMKPoint3* point = getMKPoint3(object))
            corners.all.push_back(point);
        else if (getSegment(object, segment))
            corners.all.insert(corners.all.end(), segment.points, segment.points + 2);
        else if (!isA<subplane3, polynet3>(object))
            return 0;
    }
    for (sDEObject* object : objects)
        if (isA<subplane3>(object) && (!getSubplane3Info(object, &polygon) || !addCorners(polygon, corners))) return 0;
    for (sDEObject* object : objects)
        if (isA<polynet3>(object) && (!getSolid(object, solid) || !addCornersOfSolid(solid.handle, corners))) return 0;
    // A flat hull is a polygon, without the lines across it that a flat tetrahedron has.
    if (corners.count() == 4 && solidOnFour(corners.all.data(), out, own) == DETetrahedron) return out.type;
    out.type = mk().MKGetConvexHullByNPoints3(corners.count(), corners.all.data(), out.handle);
    return out.type;
}

// ---------------------------------------------------------------------------------------------- the classes

// What the solid will stand on, while its last corner is missing.
void showBase(const Picks& picks)
{
    if (picks.count() == 2) picks.preview(segment_by_two_points3, {picks.picked(0), picks.picked(1)});
    if (picks.count() == 3)
        picks.preview(triangle_by_three_points3, {picks.picked(0), picks.picked(1), picks.picked(2)});
}

// Nobody can lift a solid later when its points are bound to the ground.
std::string_view warnOfFlatBox(const Picks& picks)
{
    const auto a = placeOf(getMKPoint3(picks[0])), b = picks[1] ? placeOf(getMKPoint3(picks[1])) : std::nullopt;
    return a && b && isZero(b->z - a->z) ? "flat" : "";
}

std::string_view warnOfFlatTetrahedron(const Picks& picks)
{
    sMKPoint3* points[4];
    for (int i = 0; i < 4; ++i)
        if (!(points[i] = getMKPoint3(picks[i]))) return "";
    return mk().MKGetPointSystemRank3(4, points) > 3 ? "" : "flat";
}

const Construction polyhedra[] = {
    {.id = box_by_two_points3,
     .key = "bbtp3",
     .in = {{in_points, isA<point3>, 2}},
     .out = {{out_polynet, polynet3}},
     .compute = box,
     .tool = {.help = {"box_by_x", "and_by_x"}, .text = warnOfFlatBox},
     .on = {0, 1},
     .belongs = {sameInputsInAnyOrder},
     .moves = {0, 1},
     .messages = {{process_manipulator_input, dragBox}, {query_manipulator_accepted_events, DE_ACCEPT_DRAG}}},

    {.id = tetrahedron_by_four_points3,
     .key = "tbfp3",
     .in = {{in_points, isA<point3>, 4}},
     .out = {{out_polynet, polynet3}},
     .compute = tetrahedron,
     .tool = {.help = {"tetrahedron_by_x", "by_x", "by_x", "and_by_x"},
              .text = warnOfFlatTetrahedron,
              .preview = showBase},
     .on = {0, 1, 2, 3},
     .belongs = {sameInputsInAnyOrder},
     .moves = {0, 1, 2, 3}},

    {.id = polynet_product_of_subplane_and_vector3,
     .key = "pposav",
     .in = {{in_subplane, isPolygon}, {in_vector, isA<vector3>}},
     .out = {{out_polynet, polynet3}},
     .compute = prism,
     .tool = {.help = {"prism_of_x", "prism_by_x"}, .then = {"of_x", "by_x"}, .check = leadsOutOfPlane},
     .on = {0},
     .belongs = {sameInputs}},

    {.id = polynet_by_polygon_and_point3,
     .key = "pbpap",
     .in = {{in_subplane, isPolygon}, {in_point, isA<point3>}},
     .out = {{out_polynet, polynet3}},
     .compute = pyramid,
     .tool = {.help = {"pyramid_with_base_x", "pyramid_with_vertex_x"},
              .then = {"with_base_x", "with_vertex_x"},
              .check = isApexOffBase},
     .on = {0, 1},
     .belongs = {sameInputs},
     .moves = {0, 1}},

    {.id = polynet_convex_by_n_points3,
     .key = "pcbnp3",
     .in = {{in_objects, isA<point3, subline3, subplane3, polynet3>, any}},
     .out = {{out_polynet, polynet3}},
     .compute = hull,
     .tool = {.help = {"convex_by_x", "convex_and_by_x", "polynet_end"},
              .least = 3,
              .corners = countPickedCorners,
              .events = Tool::picking | DE_ACCEPT_RETURN},
     .belongs = {sameInputsInAnyOrder},
     .moves = {0}},
};

} // namespace

DE_CONSTRUCTIONS(Polyhedron, polyhedra)

} // namespace de
