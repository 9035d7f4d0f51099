#pragma once
// A solid as its corners and the cycles of its faces, on the way to becoming a net.

#include "nets/net3.h"
#include <optional>

namespace mk::Nets {

// What the geometry module is told about a solid; the numbers are stored in documents.
enum PolyhedronType { Flat = 1, Tetrahedron = 2, AxisParallelBox = 3, Convex = 4, AnyPolyhedron = 5 };

struct Polyhedron {
    // Neighbours run through their common edge in opposite directions. The order of faces and corners becomes that of
    // the net, where documents name them by position, and the first corner and the last one give the face its axes.
    struct Face {
        std::vector<int> corners;
        bool convex = true;
        std::vector<int> points{}; // the names of the corners, if they have any (see part-names.cpp)
    };
    std::vector<Vec3> corners;
    std::vector<Face> faces;

    // Places and glues the faces; nothing when one has no plane or when they don't close.
    std::optional<Net> toNet() const;
};

// Do the points lie in one plane, but not on one line?
bool spanPlane(const std::vector<Vec3>& points);

// The places of points; nothing when one lies at infinity. Throws for bad handles.
std::optional<std::vector<Vec3>> placesOf(int n, sMKPoint3** points);

} // namespace mk::Nets
