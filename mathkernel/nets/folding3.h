#pragma once
// How far a net is folded: the hinges that carry every face but one, from the face that stays in place outwards.
//
// An opening counts from the angle at which a hinge rests: 0 closes the solid, 1 lays the faces flat.

#include "nets/net3.h"

namespace mk::Nets {

struct LinkInfo {
    EdgeRef parent; // of the face that carries
    EdgeRef child;  // of the face that is carried
    double opening = 0;
};

struct FoldingContext final : Object {
    std::vector<LinkInfo> links; // parents before their children
    Mapping mapping;             // places the first face

    int firstFixedFace() const { return links.empty() ? -1 : links[0].parent.face; }

    // Finds the hinges anew from a face of the net and takes over how they stand.
    void createFrom(const Net& net, int face);
    void setAllOpenings(double opening);

    // Does the net have exactly these hinges, and does its reference face carry them all?
    bool canOperate(const Net& net) const;
    void operate(Net& net);
};

// The edges across which all faces are reached from one, each the edge of the nearer face. In every round each face of
// a generation claims one neighbour, so the net spreads evenly; stored foldings rely on the order.
std::vector<EdgeRef> spanningTree(const Net& net, int face);

void serialize(std::wostream& out, const FoldingContext& context);
bool parse(TextReader& reader, FoldingContext& context);

} // namespace mk::Nets
