#pragma once
// A region of a surface: a polygon, sector or half-plane of a plane, or a part of a quadric. It holds one triangulation
// for each face (chart) of the surface; the region is everything that their inside triangles cover. It doesn't know its
// surface: whoever asks for places in space passes both.

#include "linear/systems.h"
#include "subsets/triangulation.h"
#include <optional>
#include <vector>

namespace mk {

enum MKSubplaneTypes {
    SubplaneNone = 0, // the whole plane
    SubplaneHalfPlane = 1,
    SubplaneSector = 2,
    SubplaneTriangle = 3,
    SubplaneConvexPolygon = 4,
    SubplanePolygon = 5,
};

class PolygonalSurfaceSubset final : public Object {
  public:
    // The whole surface.
    explicit PolygonalSurfaceSubset(const SurfaceTopology& topology);
    PolygonalSurfaceSubset(const PolygonalSurfaceSubset&) = delete;

    // Throws when the other region belongs to another family of surfaces. A failed copy leaves this one as it was.
    PolygonalSurfaceSubset& operator=(const PolygonalSurfaceSubset& other);

    std::vector<Triangulation> faces; // one for each face of the topology

    // What a polygon is made of. It lies in face 2 alone, whose (u, v) are lengths in the plane; the other faces are
    // empty. Other kinds have no corners. Side i runs from corner i to corner nextCorner(i); corners and sides carry
    // their index as id in the triangulation.
    static constexpr int PolygonFace = 2;
    MKSubplaneTypes kind = SubplaneNone;
    std::vector<Vec2> corners;
    int loopLength = 0; // corners of one closed loop; less than all in a compound star such as {6/2}

    bool isPolygon() const { return kind >= SubplaneTriangle; }
    int cornerCount() const { return static_cast<int>(corners.size()); }
    int nextCorner(int i) const { return (i + 1) % loopLength == 0 ? i + 1 - loopLength : i + 1; }

    void setToFull();

    // Keeps the places of a plane whose own coordinates give both linear forms the same sign.
    void keepSameSide(const Vec3& first, const Vec3& second);

    // Does the place belong to the region or to its border?
    bool contains(const SurfaceParameter& parameter) const;

    // Moves a place to the nearest one of the region; a place of the region stays. False when there is none.
    bool project(const Surface& surface, SurfaceParameter& parameter) const;

    struct BorderPick {
        Vec3 point;
        double distance;
        int id; // the side of the polygon, -1 for none
    };
    // The place of the border that is nearest to a point in space.
    std::optional<BorderPick> pickBorderEdge(const Surface& surface, const Vec3& target) const;

    // Hands over the triangles of all faces.
    void processTriangles(TriangleProcessor& processor) const;
};

// Adds up the areas of triangles of a surface, each taken as flat in space.
class PolygonGeometricAreaProcessor final : public TriangleProcessor {
  public:
    explicit PolygonGeometricAreaProcessor(const Surface& surface) : surface_(surface) {}
    void process3(const Triangle& triangle, int face) override;

    bool ok = true;        // false when a triangle can't be measured
    bool infinite = false; // a triangle reaches infinity
    double area = 0;

  private:
    const Surface& surface_;
};

// Draws a region of a surface; cuts and polygon sides are its outline.
void discretizeSubset(const Surface& surface, const PolygonalSurfaceSubset& subset, const MKGraphicDevice* device);

} // namespace mk
