#pragma once
// How far a net is folded: the hinges that carry every face but one, from the face that stays in place outwards.
//
// An opening counts from the angle at which a hinge rests: 0 closes the solid, 1 lays the faces flat.

#include "nets/net3.h"
#include <optional>

namespace mk::Nets {

struct LinkInfo {
    EdgeRef parent; // of the face that carries
    EdgeRef child;  // of the face that is carried
    double opening = 0;
    std::optional<std::array<Vec3, 2>> place{}; // of the hinge's ends, in the closed solid that was folded last
};

struct FoldingContext final : Object {
    std::vector<LinkInfo> links;  // parents before their children
    std::vector<LinkInfo> chosen; // as they were set, while `links` stand in for them on a solid with other faces
    Mapping mapping;              // places the first face

    int firstFixedFace() const { return links.empty() ? -1 : links[0].parent.face; }

    // Finds the hinges anew from a face of the net and takes over how they stand.
    void createFrom(const Net& net, int face);
    void setAllOpenings(double opening);

    // Sees to it that the net has exactly these hinges, and that its reference face carries them all. Once a solid has
    // been folded it may get other faces: then its hinges are found anew, and each opens as the nearest one did. False
    // when the hinges belong to another net.
    bool fit(const Net& net);
    void operate(Net& net);
};

// The edges across which all faces are reached from one, each the edge of the nearer face. In every round each face of
// a generation claims one neighbour, so the net spreads evenly; stored foldings rely on the order.
std::vector<EdgeRef> spanningTree(const Net& net, int face);

void serialize(std::wostream& out, const FoldingContext& context);
bool parse(TextReader& reader, FoldingContext& context);

} // namespace mk::Nets
