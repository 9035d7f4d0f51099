/*
 * Folds a net by fixing one face and turning the others, one after another, about the hinges of a
 * spanning tree. An opening is the share of the way from a hinge's rest angle to flat; createFrom
 * reads the tree and the present openings from a net. Before folding, fit matches the links to the
 * net and carries openings over when the faces have changed, then operate places the faces in the
 * order of the links. Of the two lists, links is in use and chosen keeps the links from before
 * such a change, so code that sets openings has to clear chosen.
 */
#include "nets/folding3.h"
#include "nets/handles.h"
#include <algorithm>
#include <numeric>
#include <utility>

namespace mk::Nets {

// The faces of a cut solid get other numbers whenever the plane passes a corner. So all possible hinges have a rank
// that follows from the names of their faces: those of the face that stays come first, then those of the section. Each
// is taken that joins two parts of the net, and no more than one changes when an edge comes or goes.
static std::vector<EdgeRef> spanningTreeByNames(const Net& net, int face)
{
    using Rank = std::pair<bool, int>;
    // False sorts before true, so the face that stays precedes all others whatever its name. Say
    // it is named 7 and touches faces 3 and 4, which also touch each other: the hinges sort as
    // 7-3, 7-4, 3-4. The first two are taken, and 3-4 is dropped because it would close a ring.
    const auto rank = [&](int f) { return Rank(f != face, net.faces[f].names.now); };
    std::vector<std::tuple<Rank, Rank, EdgeRef>> edges;
    // A hinge is listed from its face with the lower index only, so it can't appear twice.
    for (int f = 0; f < net.faceCount(); f++)
        for (int e = 0; e < net.faces[f].edgeCount(); e++)
            if (const EdgeRef twin = net.faces[f].edges[e].twin; twin.face > f) {
                const auto [first, second] = std::minmax({rank(f), rank(twin.face)});
                edges.emplace_back(first, second, EdgeRef{f, e});
            }
    std::ranges::sort(edges);
    std::vector<int> part(net.faces.size());
    std::iota(part.begin(), part.end(), 0);
    std::vector<EdgeRef> hinges;
    for (const auto& [first, second, edge] : edges) {
        const int joined = part[edge.face], other = part[net.at(edge).twin.face];
        if (joined == other) continue;
        std::ranges::replace(part, other, joined);
        hinges.push_back(edge);
    }
    // From the first face outwards.
    std::vector<EdgeRef> tree;
    // The list grows while it is walked. An edge counts only when its own face is the one being
    // visited, so parents come before their children in the tree, as turning the faces one by one
    // requires.
    std::vector<int> reached{face};
    for (size_t i = 0; i < reached.size(); i++)
        for (EdgeRef hinge : hinges)
            for (EdgeRef edge : {hinge, net.at(hinge).twin}) {
                const int next = net.at(edge).twin.face;
                if (edge.face != reached[i] || std::ranges::find(reached, next) != reached.end()) continue;
                tree.push_back(edge);
                reached.push_back(next);
            }
    return tree;
}

// In each round a parent claims one free neighbour, and those that got one try again. Only after a
// round without claims do the children become parents. A lone first face with three neighbours
// claims them in three rounds, and a fourth, empty round hands over. So parents of one generation
// share the free faces in turns.
std::vector<EdgeRef> spanningTree(const Net& net, int face)
{
    std::vector<EdgeRef> tree;
    if (!net.hasFace(face)) return tree;
    if (net.cuts > 0) return spanningTreeByNames(net, face);
    std::vector<bool> reached(net.faces.size());
    std::vector<int> looked(net.faces.size()); // the edges before it have nothing left to claim
    std::vector<int> generation{face}, following;
    reached[face] = true;
    while (!generation.empty()) {
        std::vector<int> claiming;
        for (int parent : generation) {
            const std::vector<Edge>& edges = net.faces[parent].edges;
            // A reference, so the position outlasts the round. It stays on the edge just claimed,
            // which is skipped next time because its face is reached by then.
            int& e = looked[parent];
            while (e < int(edges.size()) && !(edges[e].twin && !reached[edges[e].twin.face])) e++;
            if (e == int(edges.size())) continue;
            const int child = edges[e].twin.face;
            reached[child] = true;
            following.push_back(child);
            claiming.push_back(parent);
            tree.push_back({parent, e});
        }
        generation = std::move(claiming);
        // Here following becomes empty again for the next generation; when it was empty already,
        // the loop ends.
        if (generation.empty()) std::swap(generation, following);
    }
    return tree;
}

void FoldingContext::createFrom(const Net& net, int face)
{
    if (!net.hasFace(face)) return;
    links.clear();
    chosen.clear();
    mapping = net.faces[face].mapping;
    for (EdgeRef parent : spanningTree(net, face)) {
        const Edge& hinge = net.at(parent);
        const double way = PI - hinge.restAngle;
        // With a rest angle of π/2 and an angle of 3π/4 the opening is (π/4) / (π/2) = 0.5. A
        // hinge that rests flat would divide by zero and gets 0.
        links.push_back({parent, hinge.twin, isZero(way) ? 0 : (hinge.angle - hinge.restAngle) / way});
    }
}

void FoldingContext::setAllOpenings(double opening)
{
    // Otherwise fit could bring back the older links, and their openings would replace this one.
    chosen.clear();
    for (LinkInfo& link : links) link.opening = opening;
}

// Whether the links form a spanning tree that starts at the reference face and names each parent
// before its children. An empty list never does.
static bool areHingesOf(const Net& net, const std::vector<LinkInfo>& links)
{
    if (links.empty() || links[0].parent.face != net.referenceFace || int(links.size()) != net.faceCount() - 1)
        return false;
    std::vector<bool> reached(net.faces.size());
    if (net.hasFace(net.referenceFace)) reached[net.referenceFace] = true;
    for (const auto& [parent, child, opening, place] : links) {
        if (!net.hasEdge(parent.face, parent.edge) || !net.hasEdge(child.face, child.edge)) return false;
        if (net.at(parent).twin != child || !reached[parent.face] || reached[child.face]) return false;
        reached[child.face] = true;
    }
    return true; // as many links as faces to reach, and none was reached twice
}

// Twins run in opposite directions, so the ends are compared both ways round and the smaller sum
// counts.
static double distance(const std::array<Vec3, 2>& a, const std::array<Vec3, 2>& b)
{
    return std::min(length(a[0] - b[0]) + length(a[1] - b[1]), length(a[0] - b[1]) + length(a[1] - b[0]));
}

bool FoldingContext::fit(const Net& net)
{
    const auto placeOf = [&](const LinkInfo& link) {
        return std::array{net.start(link.parent).world, net.end(link.parent).world};
    };
    // When the net has its former hinges again, the remembered openings return exactly, not as
    // approximated in between.
    if (areHingesOf(net, chosen))
        links = std::exchange(chosen, {});
    else if (!areHingesOf(net, links)) {
        // Places are set for all links together below, so the first one speaks for all. Without
        // them there is nothing to compare the new hinges with.
        if (links.empty() || !links[0].place) return false;
        FoldingContext found;
        found.createFrom(net, net.referenceFace);
        if (!areHingesOf(net, found.links)) return false;
        // Each new hinge takes the opening of the old one that lay nearest in space; several may
        // take it from the same one.
        for (LinkInfo& link : found.links)
            link.opening = std::ranges::min_element(links, {}, [&](const LinkInfo& old) {
                               return distance(placeOf(link), *old.place);
                           })->opening;
        // After several changes in a row the links from before the first one are kept, not those
        // derived since.
        if (chosen.empty()) chosen = std::move(links);
        links = std::move(found.links);
    }
    // Taken before operate moves the faces, so that a later fit compares unfolded places with
    // unfolded ones.
    for (LinkInfo& link : links) link.place = placeOf(link);
    return true;
}

// Places the face behind an edge against the face of the edge, at the edge's angle.
static void turnTwin(Net& net, EdgeRef edge)
{
    const EdgeRef twin = net.at(edge).twin;
    const Mapping& fixed = net.faces[edge.face].mapping;
    Mapping& turned = net.faces[twin.face].mapping;
    Vec2 u = net.end(edge).local - net.start(edge).local;
    // Twins run in opposite directions, so this one is taken backwards to point the same way as u.
    Vec2 w = net.start(twin).local - net.end(twin).local;
    const double lengthU = length(u), lengthW = length(w);
    if (!normalize(2, u.v) || !normalize(2, w.v)) return;

    // The fixed face's axes, turned within its plane so that the first runs along the hinge ...
    const Vec3* axes = fixed.rotation;
    const Vec3 hinge = u[0] * axes[0] + u[1] * axes[1];
    const Vec3 across = u[0] * axes[1] - u[1] * axes[0];
    const Vec3 normal = axes[2];
    // ... then about the hinge ...
    const double c = std::cos(net.at(edge).angle), s = std::sin(net.at(edge).angle);
    // At the angle π this is across and the normal stays the same, so both faces lie in one plane.
    // At 0 both are reversed and the faces lie on each other.
    const Vec3 side = s * normal - c * across;
    // ... and back within the other face's plane, where the hinge has another direction.
    turned.rotation[0] = w[0] * hinge - w[1] * side;
    turned.rotation[1] = w[0] * side + w[1] * hinge;
    turned.rotation[2] = -c * normal - s * across;
    // Makes the hinge equally long on both faces: lengths of 3 and 2 at a fixed scale of 1 give
    // 1.5. A face whose edge has shrunk to nothing keeps its scale.
    if (!isZero(lengthW * turned.scale)) turned.scale = fixed.scale * lengthU / lengthW;
    turned.translation = {};
    // With the translation cleared, map only rotates and scales, and the difference brings the
    // shared corner together. The fixed face must have its world places by now.
    turned.translation = net.start(edge).world - turned.map(net.end(twin).local);
    net.faces[twin.face].map();
}

void FoldingContext::operate(Net& net)
{
    const int root = firstFixedFace();
    if (!net.hasFace(root)) return;
    // Position and direction come from the context, but the size comes from the net.
    mapping.scale = net.faces[root].mapping.scale;
    net.faces[root].mapping = mapping;
    net.faces[root].map();
    for (const auto& [parent, child, opening, place] : links) {
        if (!net.hasEdge(parent.face, parent.edge) || !net.hasEdge(child.face, child.edge)) continue;
        net.glue(parent, child);
        const double rest = net.at(parent).restAngle;
        // The reverse of createFrom: 0 gives the rest angle, 1 gives π.
        net.at(parent).angle = net.at(child).angle = rest + (PI - rest) * opening;
        turnTwin(net, parent);
    }
}

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

MK_HANDLE(NetFoldingContext3, FoldingContext)
MK_HANDLE_TEXT(NetFoldingContext3, FoldingContext)

int MKSetNetFoldingContextDoubleTranslation3(const double* translation, sMKNetFoldingContext3* context)
{
    return on(context, [&](FoldingContext& context) {
        if (!translation) return -1;
        context.mapping.translation = xyz(translation);
        return 1;
    });
}

int MKGetNetFoldingContextDoubleTranslation3(sMKNetFoldingContext3* context, double* translation)
{
    return on(context, [&](const FoldingContext& context) {
        if (!translation) return -1;
        for (int i = 0; i < 3; i++) translation[i] = context.mapping.translation[i];
        return 1;
    });
}

int MKSetNetFoldingContextMappingToIdentity3(sMKNetFoldingContext3* context)
{
    return on(context, [](FoldingContext& context) {
        context.mapping = {};
        return 1;
    });
}

int MKSetNetFoldingContextMappingFromFaceMapping3(sMKNet3* net, int face, sMKNetFoldingContext3* context)
{
    return on(context, [&](FoldingContext& context) {
        const Net& source = in(net);
        const int index = source.resolve(face);
        if (!source.hasFace(index)) return 0;
        context.mapping = source.faces[index].mapping;
        return 1;
    });
}

int MKGetNetFoldingContextFirstFixedFace3(sMKNetFoldingContext3* context, double* opening)
{
    return on(context, [&](const FoldingContext& context) {
        // Tells the opening of the first hinge only; others may differ after a single edge was
        // changed. Without links it is -1.
        if (opening) *opening = context.links.empty() ? -1 : context.links[0].opening;
        return context.firstFixedFace();
    });
}

int MKGetNetFoldingContextFromFace3(sMKNet3* net, int face, double opening, sMKNetFoldingContext3* context)
{
    return on(context, [&](FoldingContext& context) {
        const Net& source = in(net);
        context.createFrom(source, source.resolve(face));
        context.setAllOpenings(opening);
        return 1;
    });
}

int MKUpdateNetFoldingContextGlobal3(sMKNet3* net, double opening, sMKNetFoldingContext3* context)
{
    return on(context, [&](FoldingContext& context) {
        in(net);
        context.setAllOpenings(opening);
        return 1;
    });
}

int MKUpdateNetFoldingContextEdge3(sMKNet3* net, const sMKNetFoldingEdge* edge, sMKNetFoldingContext3* context)
{
    return on(context, [&](FoldingContext& context) {
        const Net& source = in(net);
        if (!edge) return -1;
        // The hinge is looked up by its parent side, which the twin fields must name. From the
        // child's side no link is found, and nothing changes.
        const EdgeRef hinge{edge->twinFace, edge->twinEdge};
        if (!source.hasEdge(hinge.face, hinge.edge)) return 1;
        const double rest = source.at(hinge).restAngle;
        const auto link = std::ranges::find(context.links, hinge, &LinkInfo::parent);
        // A hinge that rests flat has no way to go, so no opening could express the angle.
        if (link != context.links.end() && !isZero(PI - rest)) {
            link->opening = (edge->angle - rest) / (PI - rest);
            context.chosen.clear();
        }
        return 1;
    });
}

int MKOperateNetFoldingContext3(sMKNetFoldingContext3* context, sMKNet3* net)
{
    return on(context, [&](FoldingContext& context) {
        Net& folded = *out(net);
        // Without matching hinges the net isn't folded.
        if (!context.fit(folded)) return 0;
        context.operate(folded);
        folded.updateEdgeConnections(false);
        return 6;
    });
}
