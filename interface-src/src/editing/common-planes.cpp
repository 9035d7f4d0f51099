#include "common-planes.h"

#include "zyvde-class.h"
#include "zyvde-geometry3-names.h"
#include "zyvde-vectors.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

// What exists only while all that it is built from lies in one plane.
bool needsPlane(const sDEObject* relation)
{
    constexpr int flat[] = {polygon_by_n_coplanar_points3, conic_by_five_coplanar_points3,
                            conic_by_five_coplanar_lines3, plane_by_two_coplanar_lines3,
                            point_by_two_coplanar_lines3,  points_by_line_and_conic3,
                            points_by_two_circles3,        points_by_two_coplanar_circles3};
    return std::ranges::count(flat, DEGetClass(relation)) > 0;
}

Vec placeOf(sDEObject* point)
{
    double place[3] = {};
    DEProcessMessage(point, get_affine_double_coordinates, place);
    return vec(place);
}

// Those of the points on which a relation stands.
Objects pointsBelow(sDEObject* relation, const ObjectSet& points)
{
    ObjectSet seen, found;
    for (Objects work{relation}; !work.empty();) {
        sDEObject* current = work.back();
        work.pop_back();
        if (!current || !seen.insert(current)) continue;
        for (sDEObject* input : inputsOf(current))
            if (points.contains(input))
                found.insert(input);
            else
                work.push_back(DEGetControllingRelation(input));
    }
    return found.objects();
}

// The coordinates of the plane that holds all of the points, if there is just one. Seen from above, as the ground is:
// the place of a point on it depends on its side.
std::optional<std::array<double, 4>> commonPlane(const Objects& points)
{
    constexpr double least_area = 1e-6;
    constexpr int bits = 24;
    Vec normal;
    const Vec origin = placeOf(points.front());
    for (sDEObject* a : points)
        for (sDEObject* b : points)
            if (const Vec other = cross(placeOf(a) - origin, placeOf(b) - origin); length(other) > length(normal))
                normal = other;
    if (length(normal) < least_area) return {};
    const double largest =
        std::max({normal.x, normal.y, normal.z}, [](double a, double b) { return std::fabs(a) < std::fabs(b); });
    normal = (std::copysign(1, largest) / length(normal)) * normal;
    const double distance = dot(normal, origin);
    for (sDEObject* point : points)
        if (!isZero(dot(normal, placeOf(point)) - distance, bits)) return {};
    return {{normal.x, normal.y, normal.z, -distance}};
}

sMKPlane3* handleOf(sDEObject* plane)
{
    sMKPlane3* handle = nullptr;
    DEProcessMessage(plane, get_mk_handle, &handle);
    return handle;
}

} // namespace

CommonPlanes::CommonPlanes(sDEObject* document, const Objects& copied, const ObjectSet& loose)
{
    for (sDEObject* relation : copied) {
        const Objects points = needsPlane(relation) ? pointsBelow(relation, loose) : Objects();
        if (points.size() <= 3) continue;
        if (sDEObject* held = findPlane(document, points))
            for (sDEObject* point : points) planeOf_.emplace(point, held);
    }
}

sDEObject* CommonPlanes::findPlane(sDEObject* document, const Objects& points)
{
    const auto coordinates = commonPlane(points);
    if (!coordinates) return nullptr;
    OwnedObject made(DECreateObject(plane3, document, nullptr));
    mk().MKSetPlaneDoubleCoordinates3(coordinates->data(), handleOf(made.get()));
    for (const OwnedObject& known : planes_)
        if (mk().MKArePlanesEqual3(handleOf(known.get()), handleOf(made.get())) == 1) return known.get();
    setState(made.get(), DEDefined | DENoDisplay | DENoPicking);
    DEAssignID(made.get());
    return planes_.emplace_back(std::move(made)).get();
}

sDEObject* CommonPlanes::planeOf(sDEObject* point) const
{
    const auto found = planeOf_.find(point);
    return found == planeOf_.end() ? nullptr : found->second;
}

OwnedObject CommonPlanes::makeFreeRelation(sDEObject* point) const
{
    sDEObject* held = planeOf(point);
    if (!held) return OwnedObject(askObject(point, construct_free_relation));
    OwnedObject relation(DECreateObject(free_point_on_plane3, nullptr, nullptr));
    auto place = placeOf(point).homogeneous();
    setElement(relation.get(), in_plane, held);
    setElement(relation.get(), out_point, point);
    DEProcessMessage(relation.get(), set_position_from_coordinates, place.data());
    return relation;
}

} // namespace de
