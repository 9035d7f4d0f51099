// A solid that is cut is hidden, and its part shown. Nothing happens to what was drawn on it, since the cut may be
// dragged. So each picture decides anew what is left of that:
//
// 1. For each hidden solid, the cuts are read that led to what is seen in its place.
// 2. A drawing that lies beyond a cut is gone, unless all the points that it joins can still be seen, or something that
//    is built on it. What is hidden itself, like an edge that was measured, only takes its number along.
// 3. What lies on both sides ends at the cut. It stays whole when it has a number, which is that of the whole, or leads
//    to a point beyond that can still be seen, like the apex on which a pyramid stands.
// 4. What was drawn after the cut was meant to be there. It goes and ends only where the cut, when it is dragged, takes
//    what it is built on, like the line on which a point lies.

#include "cut-off.h"

#include "editing/copy-paste.h"
#include "editing/faces.h"
#include "zyvde-drawing.h"

#include <set>

using namespace names;

namespace de {

namespace {

using Places = std::vector<Vec>;

// What the kernel draws of an object lies between these places.
Places outlineOf(sDEObject* object)
{
    Places places;
    const Transfo3 everywhere;
    mk().MKSetTransfoDoubleMatrix3(Matrix::scaling(1e-3, 1e-3, 1e-3).cells.data(), everywhere);
    readDrawing(object, everywhere, MK_DEVICE_POINTS | MK_DEVICE_CURVES | MK_DEVICE_SURFACES,
                [&, openKind = 0](const MKGraphicDeviceData& data) mutable {
                    if (data.command == MK_BEGIN_PRIMITIVE) openKind = data.kind;
                    if (data.command != MK_VERTEX || !data.point) return;
                    if (openKind != MK_STRIP) return places.push_back(1 / data.point[3] * vec(data.point));
                    for (const double* arc = data.point; arc != data.point + 9 * data.kind; arc += 9)
                        places.insert(places.end(), {vec(arc), vec(arc + 6)}); // its pole stands between its ends
                });
    return places;
}

// ---------------------------------------------------------------------------------------------- cuts

// What led from a convex solid to a part of it.
struct Cut {
    int partId;
    bool leavesNothing;
    bool isOpened;                        // by a net, which has taken along what is left of its faces
    std::vector<Section> walls, sections; // of the solid, and those that are new

    bool isOlderThan(sDEObject* drawn) const { return DEGetID(drawn) < partId; }
    // Whether the places lie beyond a section, which they may touch. Of the part nothing may be left. What stands on
    // another face, like a post, was outside before. What has a number keeps it in sight, also beside a net.
    bool removes(const Places& places, bool isMeasured) const
    {
        if (places.empty()) return false;
        return leavesNothing || std::ranges::any_of(sections, [&](const Section& section) {
                   const auto isInside = [&](const Vec& place) { return section.heightOf(place) <= -Section::least; };
                   return section.cuts(places) && ((isOpened && !isMeasured) || std::ranges::none_of(places, isInside));
               });
    }
};
using Cuts = std::vector<Cut>; // the last one first

std::vector<Section> wallsOf(const std::vector<Places>& faces)
{
    Vec sum;
    double corners = 0;
    for (const Places& face : faces)
        for (const Vec& corner : face) std::tie(sum, corners) = std::pair(sum + corner, corners + 1);
    std::vector<Section> walls;
    for (const Places& face : faces) {
        const Vec normal = normalOf(face);
        walls.push_back({face[0], dot(normal, 1 / corners * sum - face[0]) < 0 ? normal : -normal});
    }
    return walls;
}

// The object, the solid that gave way to it, and so on.
Objects withWholes(sDEObject* object)
{
    Objects parts;
    while (object && !std::ranges::count(parts, object)) { // a damaged document may have a circle
        parts.push_back(object);
        object = solidReplacedBy(DEGetControllingRelation(object));
    }
    return parts;
}

// A net has all of its solid.
Cuts cutsThatLeft(std::span<sDEObject* const> parts)
{
    Cuts cuts;
    for (sDEObject* part : parts) {
        sDEObject* solid = solidReplacedBy(DEGetControllingRelation(part));
        if (isNet(part) || !isDefined(part) || !isDefined(solid)) continue;
        const std::vector<Places> faces = facesNow(part), before = facesNow(solid);
        std::vector<Section> sections = wallsOf(faces);
        std::erase_if(sections, [&](const Section& wall) {
            return std::ranges::none_of(before, [&](const Places& face) { return wall.cuts(face); });
        });
        cuts.push_back({DEGetID(part), faces.empty(), isNet(parts[0]), wallsOf(before), std::move(sections)});
    }
    return cuts;
}

// The same cuts where a face of the part has gone to in the net.
Cuts moved(Cuts cuts, const Places& from, const Places& to)
{
    const Matrix way = frameOf(to) * inverse(frameOf(from)).value_or(Matrix{});
    for (Cut& cut : cuts)
        for (std::vector<Section>* sections : {&cut.walls, &cut.sections})
            for (Section& section : *sections) section = section.moved(way);
    return cuts;
}

// ---------------------------------------------------------------------------------------------- drawings

struct Drawings {
    std::set<sDEObject*> beyond{};
    std::map<sDEObject*, std::vector<Section>> ends{}; // of all others that lie on the solid
    ObjectSet later{};                                 // what only an older cut takes or ends

    // The ways led to all that is seen of the solid.
    void add(sDEObject* drawn, std::span<const Cuts> ways, bool isMeasured = false)
    {
        const Places places = outlineOf(drawn);
        const auto isGone = [&](bool byOlder) {
            return std::ranges::all_of(ways, [&](const Cuts& cuts) {
                return std::ranges::any_of(cuts, [&](const Cut& cut) {
                    return cut.removes(places, isMeasured) && (byOlder || !cut.isOlderThan(drawn));
                });
            });
        };
        if (isGone(true)) {
            beyond.insert(drawn);
            if (!isGone(false)) later.insert(drawn);
            return;
        }
        const Cuts& cuts = ways[0];
        if (ways.size() > 1 || cuts.empty()) return;
        // A post, or a line without end, goes on beyond the solid. A circle may reach a little over an edge.
        constexpr double margin = 0.3;
        const auto goesOn = [&](const Section& wall) { return wall.cuts(places, margin); };
        if (std::ranges::any_of(cuts.back().walls, goesOn)) return;
        std::vector<Section>& sections = ends[drawn];
        for (const Cut& cut : cuts)
            for (const Section& section : cut.sections) {
                if (!section.cuts(places)) continue;
                sections.push_back(section);
                if (cut.isOlderThan(drawn)) later.insert(drawn);
            }
    }
    // What was drawn before the cut has gone to the net with its face.
    void addNet(sDEObject* net, std::span<sDEObject* const> parts)
    {
        const Cuts cuts = cutsThatLeft(parts);
        const std::vector<Places> before = facesNow(parts[0]), now = facesNow(net);
        if (cuts.empty() || before.size() != now.size()) return; // the net may not be up to date yet
        for (const auto& [drawn, faces] : drawnOnFaces(net)) {
            const Cuts onFace = moved(cuts, before[faces[0]], now[faces[0]]);
            add(drawn, {&onFace, 1});
        }
    }
    // Whether something that can still be seen is built on it, and not on what is left of a line.
    bool hold(sDEObject* drawn, const ObjectSet& shown, ObjectSet& seen) const
    {
        for (sDEObject* relation : usersOf(drawn))
            for (sDEObject* made : outputsOf(relation))
                if (!ends.contains(made) && !isA(made, glabel) && seen.insert(made) &&
                    ((shown.contains(made) && !beyond.contains(made)) || hold(made, shown, seen)))
                    return true;
        return false;
    }
};

// The page of a net shows none.
bool hasNumber(sDEObject* object, const Objects& shown)
{
    return std::ranges::any_of(usersOf(object), [&](sDEObject* user) {
        return isA(user, label_relation) && DEGetAttributeElement(user, in_target, 0) &&
               std::ranges::count(shown, DEGetAttributeElement(user, out_label, 0));
    });
}

} // namespace

sDEObject* carrierOf(sDEObject* object)
{
    sDEObject* label = isA(object, glabel) ? DEGetControllingRelation(object) : nullptr;
    return label && !DEGetAttributeElement(label, in_view, 0) ? DEGetAttributeElement(label, in_object, 0) : object;
}

std::map<sDEObject*, std::vector<Section>> removeCutOff(Objects& all)
{
    // Of each hidden solid, the ways to what is seen in its place.
    std::map<sDEObject*, std::vector<Cuts>> hidden;
    Drawings drawings;
    for (sDEObject* object : all) {
        if (!solidReplacedBy(DEGetControllingRelation(object))) continue;
        const Objects parts = withWholes(object);
        for (size_t i = 1; i < parts.size() && !std::ranges::count(all, parts[i]); ++i)
            hidden[parts[i]].push_back(cutsThatLeft(std::span(parts).first(i)));
        if (isNet(object)) drawings.addNet(object, std::span(parts).subspan(1));
    }
    for (const auto& [solid, ways] : hidden)
        for (sDEObject* drawn : drawnOnlyOn(solid)) drawings.add(drawn, ways, hasNumber(drawn, all));
    auto& [beyond, ends, later] = drawings;
    if (beyond.empty() && ends.empty()) return {};

    const ObjectSet shown(all);
    const auto holds = [&](sDEObject* one) {
        ObjectSet seen;
        return drawings.hold(one, shown, seen);
    };
    const auto isGone = [&](sDEObject* one) {
        if (!beyond.contains(one) || (shown.contains(one) && holds(one))) return false;
        const Objects joined = inputsOf(DEGetControllingRelation(one));
        const auto isLeft = [&](sDEObject* end) { return isA(end, point3) && (!beyond.contains(end) || holds(end)); };
        return joined.empty() || !std::ranges::all_of(joined, isLeft);
    };
    const auto isMeant = [&](sDEObject* one) {
        return later.contains(one) &&
               std::ranges::none_of(inputsOf(DEGetControllingRelation(one)), [&](sDEObject* input) {
                   const auto end = ends.find(input);
                   const auto takes = [&](const Section& section) { return section.cuts(outlineOf(one)); };
                   return isGone(input) || (end != ends.end() && std::ranges::any_of(end->second, takes));
               });
    };
    const auto isWhole = [&](const auto& drawn) {
        const auto& [object, sections] = drawn;
        const auto leadsTo = [&](sDEObject* point) {
            return isA(point, point3) && shown.contains(point) && !isGone(point) &&
                   std::ranges::any_of(sections, [&](const Section& end) { return end.cuts(outlineOf(point)); });
        };
        return !sections.empty() && (isMeant(object) || hasNumber(object, all) ||
                                     std::ranges::any_of(inputsOf(DEGetControllingRelation(object)), leadsTo));
    };
    const auto hangsInTheAir = [&](sDEObject* one) {
        const auto edge = ends.find(carrierOf(one));
        if (edge == ends.end() || edge->first == one || shown.contains(edge->first)) return false;
        DELabelAnchor anchor{};
        if (askRelation(one, get_label_anchor, &anchor) != 1 || anchor.w == 0) return false;
        const Vec place = 1 / anchor.w * Vec{anchor.x, anchor.y, anchor.z};
        return std::ranges::any_of(edge->second,
                                   [&](const Section& end) { return end.heightOf(place) >= Section::least; });
    };
    Objects hanging;
    std::ranges::copy_if(all, std::back_inserter(hanging), hangsInTheAir);
    while (std::erase_if(ends, isWhole) + std::erase_if(beyond, isMeant) > 0) {} // which may hold others
    std::erase_if(all, [&](sDEObject* one) { return isGone(carrierOf(one)) || std::ranges::count(hanging, one); });
    return std::move(ends);
}

} // namespace de
