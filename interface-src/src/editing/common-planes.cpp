#include "common-planes.h"

#include "copy-paste.h"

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

// A relation with all that it is built on, down to the points that are cut loose.
struct Figure {
    ObjectSet objects, points;
};
Figure findFigure(sDEObject* relation, const ObjectSet& loose)
{
    Figure figure;
    for (Objects work{relation}; !work.empty();) {
        sDEObject* current = work.back();
        work.pop_back();
        if (!current || !figure.objects.insert(current)) continue;
        for (sDEObject* input : inputsOf(current)) {
            figure.objects.insert(input);
            if (loose.contains(input))
                figure.points.insert(input);
            else
                work.push_back(DEGetControllingRelation(input));
        }
    }
    DEExtendSetToRelationOutputs(figure.objects);
    return figure;
}

// Whether the relation finds something wherever the points go, like the plane of two lines that were drawn through the
// same point. This is tried out with a copy.
bool holdsAnywhere(sDEObject* relation, const Figure& figure)
{
    const OwnedObject trial(DECreateObject(macro, nullptr, nullptr));
    const std::unique_ptr<CloneTable, int (*)(CloneTable*)> clones(DECreateCloneTable(), DEDestroyCloneTable);
    DECloneObjects(figure.objects, clones.get(), trial.get(), 0);
    double way = 0; // another one for each
    for (sDEObject* point : figure.points.objects()) {
        ++way;
        const Vec place = placeOf(point) + 0.01 * Vec{std::sin(way), std::cos(way), std::sin(2 * way)};
        auto* moved = handleOf<sMKPoint3>(DEGetClone(clones.get(), point));
        mk().MKSetPointDoubleCoordinates3(place.homogeneous().data(), moved);
    }
    queueTasksOf(membersOf(trial.get()));
    DEProcessTasks(0);
    return std::ranges::any_of(outputsOf(DEGetClone(clones.get(), relation)), isDefined);
}

struct Flat {
    Vec origin, normal;
};
// The plane that holds all of the points, if there is just one.
std::optional<Flat> commonPlane(const Objects& points)
{
    constexpr double least_area = 1e-6;
    constexpr int bits = 24;
    Flat found;
    for (sDEObject* point : points) found.origin = found.origin + (1.0 / std::ssize(points)) * placeOf(point);
    for (sDEObject* a : points)
        for (sDEObject* b : points) {
            const Vec normal = cross(placeOf(a) - found.origin, placeOf(b) - found.origin);
            if (length(normal) > length(found.normal)) found.normal = normal;
        }
    if (length(found.normal) < least_area) return {};
    found.normal = (1 / length(found.normal)) * found.normal;
    for (sDEObject* point : points)
        if (!isZero(dot(found.normal, placeOf(point) - found.origin), bits)) return {};
    return found;
}

} // namespace

CommonPlanes::CommonPlanes(sDEObject* document, const Objects& copied, const ObjectSet& loose)
{
    for (sDEObject* relation : copied) {
        if (!needsPlane(relation)) continue;
        const Figure figure = findFigure(relation, loose);
        const Objects points = figure.points.objects();
        // What stood free in space goes on doing so.
        const auto stoodFree = [](sDEObject* point) {
            return isA(DEGetControllingRelation(point), free_point_in_space3);
        };
        if (points.size() <= 3 || std::ranges::all_of(points, stoodFree)) continue;
        if (const Plane* held = findPlane(document, points); held && !holdsAnywhere(relation, figure))
            for (sDEObject* point : points) planeOf_.emplace(point, held);
    }
}

const CommonPlanes::Plane* CommonPlanes::findPlane(sDEObject* document, const Objects& points)
{
    const std::optional<Flat> flat = commonPlane(points);
    if (!flat) return nullptr;
    const auto make = [&](int classId, void* creation = nullptr) {
        OwnedObject made(DECreateObject(classId, document, creation));
        setState(made.get(), DEDefined | DENoDisplay | DENoPicking);
        DEAssignID(made.get());
        return made;
    };
    auto origin = flat->origin.homogeneous(), direction = flat->normal.homogeneous();
    direction[3] = 0;
    OwnedObject normal = make(line3), free = make(free_point_in_space3, origin.data()), center = make(point3),
                relation = make(plane_perpendicular_to_line_by_point3), plane = make(plane3);
    const Point3 end;
    auto* middle = handleOf<sMKPoint3>(center.get());
    auto* line = handleOf<sMKLine3>(normal.get());
    mk().MKSetPointDoubleCoordinates3(origin.data(), middle);
    mk().MKSetPointDoubleCoordinates3(direction.data(), end);
    mk().MKGetLineByTwoPoints3(middle, end, line);
    mk().MKGetPlanePerpendicularToLineByPoint3(line, middle, handleOf<sMKPlane3>(plane.get()));

    for (const Plane& known : planes_)
        if (areEqual(known.back().get(), plane.get())) return &known;
    Plane& found = planes_.emplace_back();
    for (sDEObject* other : membersOf(document, plane3))
        if (other != plane.get() && !DEGetControllingRelation(other) && areEqual(other, plane.get())) {
            // A place on a plane also depends on its side, so this must be the ground's.
            mk().MKCopyPlane3(handleOf<sMKPlane3>(other), handleOf<sMKPlane3>(plane.get()));
            found.push_back(std::move(plane));
            return &found;
        }
    setElement(free.get(), out_point, center.get());
    setElement(relation.get(), in_line, normal.get());
    setElement(relation.get(), in_point, center.get());
    setElement(relation.get(), out_plane, plane.get());
    for (OwnedObject* part : {&normal, &free, &center, &relation, &plane}) found.push_back(std::move(*part));
    return &found;
}

const CommonPlanes::Plane* CommonPlanes::planeOf(sDEObject* point) const
{
    const auto found = planeOf_.find(point);
    return found == planeOf_.end() ? nullptr : found->second;
}

OwnedObject CommonPlanes::makeFreeRelation(sDEObject* point) const
{
    const Plane* held = planeOf(point);
    if (!held) return OwnedObject(askObject(point, construct_free_relation));
    OwnedObject relation(DECreateObject(free_point_on_plane3, nullptr, nullptr));
    auto place = placeOf(point).homogeneous();
    setElement(relation.get(), in_plane, held->back().get());
    setElement(relation.get(), out_point, point);
    DEProcessMessage(relation.get(), set_position_from_coordinates, place.data());
    return relation;
}

} // namespace de
