#pragma once
// A region of a plane: a polygon, sector or half-plane, or all of it. It holds one triangulation for each face (chart)
// of the plane; the region is everything that their inside triangles cover. It doesn't know its plane: whoever asks for
// places in space passes both.

#include "linear/systems.h"
#include "subsets/triangulation.h"
#include <array>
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
    SubplaneCollapsedPolygon = 7, // its corners lie on one line, and it covers nothing
};

class PolygonalSurfaceSubset final : public Object {
  public:
    PolygonalSurfaceSubset(); // the whole plane
    PolygonalSurfaceSubset(const PolygonalSurfaceSubset&) = delete;

    // A failed copy leaves this one as it was.
    PolygonalSurfaceSubset& operator=(const PolygonalSurfaceSubset& other);

    std::array<Triangulation, 3> faces;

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
    bool project(const Plane3& plane, SurfaceParameter& parameter) const;

    struct BorderPick {
        Vec3 point;
        double distance;
        int id; // the side of the polygon, -1 for none
    };
    // The place of the border that is nearest to a point in space.
    std::optional<BorderPick> pickBorderEdge(const Plane3& plane, const Vec3& target) const;

    // Hands over the triangles of all faces.
    void processTriangles(TriangleProcessor& processor) const;
};

// Adds up the areas of triangles of a plane.
class PolygonGeometricAreaProcessor final : public TriangleProcessor {
  public:
    explicit PolygonGeometricAreaProcessor(const Plane3& plane) : plane_(plane) {}
    void process3(const Triangle& triangle, int face) override;

    bool ok = true;        // false when a triangle can't be measured
    bool infinite = false; // a triangle reaches infinity
    double area = 0;

  private:
    const Plane3& plane_;
};

// Draws a region of a plane; cuts and polygon sides are its outline.
void discretizeSubset(const Plane3& plane, const PolygonalSurfaceSubset& subset, const MKGraphicDevice* device);

} // namespace mk
