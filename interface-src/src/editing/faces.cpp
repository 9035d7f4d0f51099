// What becomes of the faces of a solid that were coloured or drawn on when another solid takes its place.
//
// The other one gets faces of the same colours, which follow a cut. A net takes along what was drawn on a single side,
// and gives it back when it is deleted. What passes through the solid, like a diagonal, a section or a way over several
// sides, stays in space with its points. So does all on which another solid stands.

#include "faces.h"

#include "copy-paste.h"
#include "document/document.h"

#include "zyvde-geometry3.h"
#include "zyvde-kernel.h"
#include "zyvde-vectors.h"

#include <algorithm>
#include <list>
#include <map>
#include <memory>

using namespace names;

namespace de {

namespace {

using Places = std::vector<Vec>;

Vec placeOf(sMKPoint3* point)
{
    double place[4] = {0, 0, 0, 1};
    mk().MKGetPointDoubleCoordinates3(point, place);
    return 1 / place[3] * vec(place);
}

std::vector<Places> facesNow(sDEObject* solid)
{
    DEPolynet3Info net{};
    const bool isSolid = isDefined(solid) && DEProcessMessage(solid, get_polynet3_info, &net) > 0;
    return isSolid ? facesOf(net.handle) : std::vector<Places>();
}

// Of a polygon, a segment, a vector, an arc or a point.
Places cornersOf(sDEObject* object)
{
    Places corners;
    DESubplane3Info polygon{};
    DESubline3Info segment{};
    DEVector3Info vector{};
    DESubconic3Info arc{};
    const Point3 corner, end;
    if (isA(object, subplane3) && DEProcessMessage(object, get_subplane3_info, &polygon) > 0) {
        int count = 0;
        mk().MKGetNumberOfSubplaneVertices3(polygon.plane, polygon.subset, &count);
        for (int i = 0; i < count && mk().MKGetSubplaneVertex3(polygon.plane, polygon.subset, i, corner) > 0; ++i)
            corners.push_back(placeOf(corner));
    } else if (isA(object, subline3) && DEProcessMessage(object, get_subline3_info, &segment) > 0) {
        for (sMKPoint3* point : std::span(segment.points, segment.count)) corners.push_back(placeOf(point));
    } else if (isA(object, vector3) && DEProcessMessage(object, get_vector3_info, &vector) > 0) {
        if (mk().MKGetEndpointsOfSubline3(vector.line, vector.subset, corner, end) > 0)
            corners = {placeOf(corner), placeOf(end)};
    } else if (isA(object, subconic3) && DEProcessMessage(object, get_subconic3_info, &arc) > 0) {
        if (arc.nPoints == 3) corners = {placeOf(arc.points[0]), placeOf(arc.points[2])};
    } else if (auto* point = handleOf<sMKPoint3>(object)) {
        corners.push_back(placeOf(point));
    }
    return corners;
}

// Where the corners stand among those of the face; nothing when it hasn't got all of them.
std::vector<size_t> findOn(const Places& face, const Places& corners)
{
    constexpr double tolerance = 1e-6;
    std::vector<size_t> found;
    for (const Vec& corner : corners) {
        const auto same = std::ranges::find_if(face, [&](const Vec& own) { return length(own - corner) < tolerance; });
        if (same == face.end()) return {};
        found.push_back(same - face.begin());
    }
    return found;
}

// Those corners of a face that lie in the plane of another one, or on the line of an edge.
Places cornersAlong(const Places& part, const Places& face)
{
    constexpr double tolerance = 1e-6;
    const Vec normal = part.size() > 2 ? normalOf(part) : Vec{}, way = direction(part[1] - part[0]).value_or(Vec{});
    Places found;
    std::ranges::copy_if(face, std::back_inserter(found), [&](const Vec& corner) {
        const Vec from = corner - part[0];
        return (part.size() > 2 ? std::fabs(dot(normal, from)) : length(cross(way, from))) < tolerance;
    });
    return found;
}

// While a click is handled, there are more parts below the pointer than the tool will take.
bool isOnlyOffered(const sDEObject* part)
{
    return !DEGetID(part);
}

// A face, edge or corner that was picked, by the relation that found it on its solid.
struct Part {
    sDEObject* relation;
    Places corners;
    ObjectSet built; // on it, and it itself
};

std::vector<Part> partsOf(sDEObject* solid)
{
    std::vector<Part> parts;
    for (sDEObject* user : usersOf(solid)) {
        if (!isA(user, face_of_polynet3) && !isA(user, edge_of_polynet3) && !isA(user, vertex_of_polynet3)) continue;
        for (sDEObject* made : outputsOf(user)) {
            if (isOnlyOffered(made)) continue;
            Part& part = parts.emplace_back(user, cornersOf(made), ObjectSet(Objects{user}));
            DEExtendSetToOutputs(part.built);
        }
    }
    return parts;
}

// Numbers and names don't hold a figure together.
bool isDrawn(sDEObject* object)
{
    return isA(object, gobject) && !isA(object, glabel);
}

bool isSolid(sDEObject* object)
{
    return isA(object, polynet3) || isA(object, quadric3);
}

// Parts of a solid on which something common was built.
struct Group {
    std::vector<const Part*> parts;
    ObjectSet built;
    Places corners;

    void add(const Group& other)
    {
        parts.insert(parts.end(), other.parts.begin(), other.parts.end());
        corners.insert(corners.end(), other.corners.begin(), other.corners.end());
        for (sDEObject* one : other.built.objects()) built.insert(one);
    }
    bool isLinkedTo(const Group& other) const
    {
        return std::ranges::any_of(built.objects(),
                                   [&](sDEObject* one) { return isDrawn(one) && other.built.contains(one); });
    }
    // By another solid, or by something else in the figure that doesn't move.
    bool isHeld() const
    {
        const auto isPart = [&](sDEObject* one) { return std::ranges::count(parts, one, &Part::relation) > 0; };
        const auto isOutside = [&](sDEObject* input) { return isDrawn(input) && !built.contains(input); };
        return std::ranges::any_of(built.objects(), [&](sDEObject* one) {
            return isSolid(one) || (!isPart(one) && std::ranges::any_of(inputsOf(one), isOutside));
        });
    }
};

std::list<Group> groupsOf(const std::vector<Part>& parts)
{
    std::list<Group> groups;
    for (const Part& part : parts) {
        Group group{{&part}, ObjectSet(part.built.objects()), part.corners};
        for (auto other = groups.begin(); other != groups.end();) {
            if (!group.isLinkedTo(*other)) {
                ++other;
                continue;
            }
            group.add(*other);
            other = groups.erase(other);
        }
        groups.push_back(std::move(group));
    }
    return groups;
}

// The name stands at the same place, as far as that is left.
void copyName(sDEObject* from, sDEObject* to)
{
    sDEObject* name = getNameLabel(from);
    if (!name) return;
    const std::unique_ptr<CloneTable, int (*)(CloneTable*)> clones(DECreateCloneTable(), DEDestroyCloneTable);
    DESetClone(clones.get(), from, to);
    const ObjectSet label(Objects{name, DEGetControllingRelation(name)});
    DECloneObjects(label, clones.get(), DEGetOwner(to), 0);
    for (sDEObject* original : label.objects()) {
        sDEObject* copy = DEGetClone(clones.get(), original);
        setState(copy, DENoDisplay | DENoPicking, false); // as copies are made
        DEAssignID(copy);
    }
}

} // namespace

std::vector<Places> facesOf(sMKNet3* solid)
{
    std::vector<Places> faces(mk().MKGetNetNFaces(solid));
    const Point3 corner;
    for (int i = 0; i < std::ssize(faces); ++i)
        while (mk().MKGetNetVertex3(solid, i, static_cast<int>(faces[i].size()), corner) > 0)
            faces[i].push_back(placeOf(corner));
    return faces;
}

Vec normalOf(const Places& face)
{
    const Vec along = face[1] - face[0];
    Vec sum;
    for (const Vec& corner : face) sum = sum + cross(along, corner - face[0]);
    return direction(sum).value_or(Vec{});
}

std::vector<DrawnOnFace> drawnOnFaces(sDEObject* solid)
{
    std::map<sDEObject*, Places> corners; // of the parts on which an object was built
    for (const Part& part : partsOf(solid))
        for (sDEObject* object : part.built.objects())
            if (isDrawn(object) && canBeSelected(object))
                std::ranges::copy(part.corners, std::back_inserter(corners[object]));
    const std::vector<Places> faces = facesNow(solid);
    std::vector<DrawnOnFace> drawn;
    for (const auto& [object, places] : corners) {
        std::vector<size_t> shared;
        for (size_t face = 0; face < faces.size(); ++face)
            if (!findOn(faces[face], places).empty()) shared.push_back(face);
        if (!shared.empty()) drawn.push_back({object, shared});
    }
    const auto order = [](const DrawnOnFace& one) {
        const int dimension = DEProcessMessage(one.object, get_primitive_dimension, nullptr);
        return std::tuple(-dimension, !isA(DEGetControllingRelation(one.object), face_of_polynet3),
                          -DEGetID(one.object));
    };
    std::ranges::sort(drawn, {}, order);
    return drawn;
}

Objects drawnOnlyOn(sDEObject* solid)
{
    const ObjectSet built = withOutputs({&solid, 1}), basis(Objects{solid});
    DEExtendSetToInputs(basis, true, nullptr);
    const auto isElsewhere = [&](sDEObject* one) {
        return isDrawn(one) && !built.contains(one) && !basis.contains(one);
    };
    Objects drawn;
    for (const auto& [object, faces] : drawnOnFaces(solid)) {
        const ObjectSet origins(Objects{object});
        DEExtendSetToInputs(origins, true, nullptr);
        if (std::ranges::none_of(origins.objects(), isElsewhere) &&
            std::ranges::none_of(withOutputs({&object, 1}).objects(), isSolid))
            drawn.push_back(object);
    }
    return drawn;
}

void inheritEdges(sDEObject* figure, sDEObject* part)
{
    DEGraphicAttributesInfo looks, edges{};
    DEProcessMessage(figure, get_graphic_attributes_info, &looks);
    edges.curveColor1 = looks.curveColor1;
    edges.curveStyle = looks.curveStyle;
    edges.curveRadius = looks.curveRadius;
    edges.pointStyle = looks.pointStyle;
    edges.pointColor = looks.pointColor;
    edges.pointSize = looks.pointSize;
    DEProcessMessage(part, set_graphic_attributes_info, &edges);
}

Objects edgesLikeOthers(sDEObject* figure)
{
    const auto looksOf = [](sDEObject* object) {
        DEGraphicAttributesInfo looks;
        DEProcessMessage(object, get_graphic_attributes_info, &looks);
        return std::tuple(looks.curveColor1, looks.curveStyle, looks.curveRadius);
    };
    Objects edges;
    for (sDEObject* user : usersOf(figure))
        if (isA(user, edge_of_polynet3) || isA(user, edge_of_subplane3))
            std::ranges::copy_if(outputsOf(user), std::back_inserter(edges),
                                 [&](sDEObject* edge) { return looksOf(edge) == looksOf(figure); });
    return edges;
}

Objects pointsAtCorners(const Objects& figures)
{
    const auto layerOf = [](sDEObject* object) { return DEGetAttributeElement(object, graphic_layers, 0); };
    std::map<sDEObject*, Places> corners; // on each layer
    for (sDEObject* figure : figures) {
        if (isA(figure, point3)) continue;
        Places& places = corners[layerOf(figure)];
        std::ranges::copy(cornersOf(figure), std::back_inserter(places));
        for (const Places& face : facesNow(figure)) std::ranges::copy(face, std::back_inserter(places));
    }
    Objects points = figures.empty() ? Objects() : membersOf(DEGetOwner(figures[0]), point3);
    std::erase_if(points, [&](sDEObject* point) {
        return !isDefined(point) || belongsToPage(point) || findOn(corners[layerOf(point)], cornersOf(point)).empty();
    });
    return points;
}

Objects pickedOut(sDEObject* solid)
{
    Objects parts;
    for (sDEObject* user : usersOf(solid))
        if (isA(user, face_of_polynet3) || isA(user, edge_of_polynet3))
            std::ranges::copy_if(outputsOf(user), std::back_inserter(parts),
                                 [](sDEObject* part) { return !hasState(part, DENoDisplay) && !isOnlyOffered(part); });
    return parts;
}

void colourLike(sDEObject* solid, sDEObject* other)
{
    DEProcessTasks(0);
    const bool isNet = isA(DEGetControllingRelation(other), polynet_free_folding_from_polynet3);
    const std::vector<Places> faces = facesNow(isNet ? solid : other); // a net has them in the same order
    for (sDEObject* part : pickedOut(solid)) {
        const bool isFace = isA(part, subplane3);
        const Places corners = cornersOf(part);
        if (corners.size() < 2 || (isNet && !isFace)) continue; // an edge belongs to what stays in space
        DEGraphicAttributesInfo looks;
        DEProcessMessage(part, get_graphic_attributes_info, &looks);
        const auto same = std::ranges::find_if(faces, [&](const Places& face) {
            return cornersAlong(corners, face).size() == (isFace ? face.size() : 2);
        });
        if (same == faces.end()) {
            putOnLayer(part, DEGetAttributeElement(solid, graphic_layers, 0));
            continue;
        }

        const auto make = [&](int classId) {
            sDEObject* made = DECreateObject(classId, DEGetOwner(solid), nullptr);
            DEAssignID(made);
            return made;
        };
        sDEObject* relation = make(isFace ? face_of_polynet3 : edge_of_polynet3);
        sDEObject* coloured = make(isFace ? subplane3 : subline3);
        setElement(relation, in_polynet, other);
        setElement(relation, isFace ? out_subplane : out_subline, coloured);
        DEProcessMessage(coloured, set_graphic_attributes_info, &looks);
        putOnLayer(coloured, documentOf(DEGetOwner(solid))->getVisibleLayer()); // the solid may have been hidden before
        if (isFace) {
            const OwnedTree number(DECreateTreeRep(position, std::to_wstring(same - faces.begin()).c_str()));
            DEProcessMessage(relation, parse_value_element, number.get());
        } else {
            std::vector<double> ends;
            for (const Vec& end : cornersAlong(corners, *same))
                std::ranges::copy(end.homogeneous(), std::back_inserter(ends));
            DEProcessMessage(relation, set_position_from_coordinates, ends.data());
        }
        copyName(part, coloured);
        putOnLayer(part, DEGetAttributeElement(solid, graphic_layers, 0));
    }
}

void moveDrawings(sDEObject* from, sDEObject* to)
{
    DEProcessTasks(0);
    const std::vector<Places> before = facesNow(from), after = facesNow(to);
    if (before.size() != after.size()) return;
    const std::vector<Part> parts = partsOf(from);
    for (const Group& group : groupsOf(parts)) {
        // Of several faces that have all of its corners, the one with which they move least.
        std::vector<size_t> corners;
        size_t home = 0;
        double shortest = HUGE_VAL;
        for (size_t face = 0; face < before.size(); ++face) {
            const std::vector<size_t> found = findOn(before[face], group.corners);
            double way = 0;
            for (const size_t corner : found) way += length(after[face][corner] - before[face][corner]);
            if (found.empty() || way + 1e-6 > shortest) continue;
            std::tie(corners, home, shortest) = std::tuple(found, face, way);
        }
        if (corners.empty() || group.isHeld()) continue;
        for (const Part* part : group.parts) {
            setElement(part->relation, in_polynet, to);
            std::vector<double> places;
            for (const size_t corner : findOn(before[home], part->corners))
                std::ranges::copy(after[home][corner].homogeneous(), std::back_inserter(places));
            if (!isA(part->relation, face_of_polynet3) && !places.empty())
                DEProcessMessage(part->relation, set_position_from_coordinates, places.data());
        }
    }
    DEProcessTasks(0);
}

} // namespace de
