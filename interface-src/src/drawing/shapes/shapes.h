// The shapes that figures are drawn with. Each adds its triangles to the mesh of a brush; none needs a context.
#pragma once

#include "drawing/shapes/mesh.h"

#include <utility>

namespace de {

// A circle of `level` has 4 x level steps. Levels are taken as 1 to 8.
struct Turn {
    double cosine, sine;
};
std::span<const Turn> turnsOf(int level);

// ---------------------------------------------------------------------------------------------- solids.cpp

DE_EXPORT void glRenderXYZBox(const Brush& brush, const Vec& centre, const Vec& halfExtents);
DE_EXPORT void glRenderXYZOctahedron(const Brush& brush, const Vec& centre, double radius);
// A cube with n x n squares on each face, blown up.
DE_EXPORT void glRenderSphere(const Brush& brush, const Vec& centre, double radius, int n);
// The half around an axis, with `level` rings, the widest of that level; or with that one alone, as a flat cone.
DE_EXPORT void glRenderHemisphere(const Brush& brush, const Vec& centre, double radius, const Vec& axis, int level,
                                  bool flat = false);
// The part of a sphere that lies in another one. False, with nothing drawn, when that is all of it.
DE_EXPORT bool glRenderBigSphere(const Brush& brush, const Vec& centre, double radius, const Vec& clipCentre,
                                 double clipRadius, int bands, int n);
DE_EXPORT void glRenderConicArrowHead(const Brush& brush, const Vec& tip, const Vec& direction, double radius,
                                      double length, int level);
// A band in the plane z = 0 with round ends.
DE_EXPORT void glRender2DSegment(const Brush& brush, const Vec& from, const Vec& to, double halfWidth, int level);

// ---------------------------------------------------------------------------------------------- bezier.cpp

using Cubic = std::array<Vec, 4>;
// The two parts of a cubic on either side of a parameter.
DE_EXPORT std::array<Cubic, 2> subdivide1(const Cubic& cubic, double t);
// Whether the control points lie within 2^-bits of the chord.
DE_EXPORT bool isBezierPolValid(const Cubic& cubic, int bits);
// The cubic halved until every piece is flat, in its own order.
std::vector<Cubic> flatPieces(const Cubic& cubic);

// Control points along u, each along v.
using BicubicNet = std::array<Cubic, 4>;
enum PatchBorder { BorderU0 = 1, BorderU1 = 2, BorderV0 = 4, BorderV1 = 8 };
// A plate of nu x nv samples. The texture coordinates are those of the corners (0, 0), (0, 1), (1, 0) and (1, 1).
DE_EXPORT void glRenderBezierBiCubicPatch(const Brush& brush, const BicubicNet& net, int nu, int nv, double thickness,
                                          int borders, const std::array<Vec, 4>& textures);

// ---------------------------------------------------------------------------------------------- tubes.cpp

struct Tube {
    // In place of a level: only the side towards the viewer, as two flat strips that meet in the middle, or as one.
    static constexpr int band = 0, strip = -1;
    double radius;
    int level = 3;
    double thinnest = 0; // in pixels: no part of the tube gets a smaller radius
};

// A cross-section of a tube, in the plane of two unit vectors; `along` is where the pattern of dashes stands there.
struct Ring {
    Vec centre, cosine, sine;
    double along;
};

// A piece of a conic, as the kernel sends it: the tangents at its ends meet in the pole.
struct Arc {
    Vec start, pole, end;
    double startAlong, endAlong;
};

DE_EXPORT void generateConicSegment(const Brush& brush, const Tube& tube, const Ring& from, const Ring& to);
// Arcs in the plane with this normal. Those that meet share a ring.
DE_EXPORT void generateConicTube(const Brush& brush, const Tube& tube, std::span<const Arc> arcs, const Vec& normal);
DE_EXPORT void glRenderCylinder(const Brush& brush, const Tube& tube, const Vec& from, const Vec& to, double t0,
                                double t1);
// Straight from end to end, with rings across the tangents there.
DE_EXPORT void generateBezierCubicCylinder(const Brush& brush, const Tube& tube, const Cubic& cubic, double t0,
                                           double t1);
DE_EXPORT void glRenderBezierCubicCurve(const Brush& brush, const Tube& tube, const Cubic& cubic, double& along);

// What a polyline carries from corner to corner.
struct PolylineFrame {
    Vec binormal, normal; // zero before the first corner
    double along = 0;
};
// The tube up to the corner p1, its joint and, for the last corner, the rest. False when p1 is no corner: the caller
// then keeps p0.
DE_EXPORT bool generatePolylineSegment(const Brush& brush, const Tube& tube, const Vec& p0, const Vec& p1,
                                       const Vec& p2, PolylineFrame& frame, bool last);

// ---------------------------------------------------------------------------------------------- surfaces.cpp

// With a thickness a surface is two shells, that far on either side of it.
struct SurfacePoint {
    Vec place;
    double s, t;
};
DE_EXPORT void glRenderTriangle(const Brush& brush, const std::array<SurfacePoint, 3>& corners, double thickness);
// The part of a cone above an arc of its base, which lies in the plane with this normal.
DE_EXPORT void generateConeTriangle(const Brush& brush, const Vec& apex, const Arc& arc, const Vec& normal,
                                    double thickness);
// The same as far as a plane; the apex may lie at infinity.
DE_EXPORT void generateFrustumQuadrangle(const Brush& brush, const Point4& apex, const Point4& plane, const Arc& arc,
                                         const Vec& normal);

// The rows of a quadric's symmetric matrix, of which the upper triangle counts.
using QuadricRows = std::array<Point4, 4>;
DE_EXPORT void glRenderBezierHalfConeSurface(const Brush& brush, const Cubic& rim, const Vec& apex,
                                             const QuadricRows& quadric, double thickness, double& along);
DE_EXPORT void glRenderBezierFrustumSurface(const Brush& brush, const Cubic& rim, const Point4& apex,
                                            const Point4& plane, const QuadricRows& quadric, double thickness,
                                            double& along);

} // namespace de
