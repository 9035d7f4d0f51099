// What costs time in OpenGL is the number of corners, so round shapes get no more than their size on the screen can
// tell apart.

#include "kinds.h"

#include "shapes/shapes.h"

namespace de {

namespace {

using Group = std::span<const Piece>;

// The scale is taken at the given place, so one size can come out as different numbers of pixels
// along a long object.
double pixelsOf(const Stroke& stroke, const Vec& at, double size)
{
    return size * stroke.brush.camera->pixelsPerUnit(at);
}

// Keeps the outline of a sphere within a fifth of a pixel of the circle.
void addWholeSphere(const Stroke& stroke, const Vec& centre, double radius)
{
    constexpr double finest = 64;
    // The error of a polygon falls with the square of its number of sides, hence the root: a
    // radius of 25 pixels gives 8, one of 100 gives 16, and beyond about 1550 the cap of 64 holds.
    const double n = std::ceil(1.6 * std::sqrt(pixelsOf(stroke, centre, radius)));
    // A NaN, as from a negative radius, fails the comparison and becomes 2; converting it to int
    // would be undefined.
    glRenderSphere(stroke.brush, centre, radius, static_cast<int>(n > 2 ? std::min(n, finest) : 2));
}

// A tube that is narrower than a pixel would fall apart into dashes, which mean something else.
Tube tubeAt(const Stroke& stroke, const Vec& place)
{
    constexpr double thinnest = 0.55, thin = 2.5; // radii in pixels
    const bool isThin = pixelsOf(stroke, place, stroke.look.size) < thin;
    // The order of the tests counts: a thin tube that is being picked gets level 2 even where
    // hiddenParts is set. A radius of 2.5 pixels or more gets level 3 in all passes.
    const int level = !isThin ? 3 : stroke.picking ? 2 : stroke.hiddenParts ? Tube::strip : Tube::band;
    return {stroke.look.size, level, thinnest};
}

// Reads four control points without a check and relies on the vertex counts in the table of kinds.
Cubic cubicOf(Group group)
{
    return {normalised(group[0].point), normalised(group[1].point), normalised(group[2].point),
            normalised(group[3].point)};
}

// The points are rows of a matrix here, not places, so they must not be divided by their fourth
// number.
QuadricRows quadricOf(Group rows)
{
    return {rows[0].point, rows[1].point, rows[2].point, rows[3].point};
}

// ---------------------------------------------------------------------------------------------- straight things

void addBall(const Stroke& stroke, const Vec& centre, double radius)
{
    if (!stroke.brush.frontOnly) return addWholeSphere(stroke, centre, radius);
    const double pixels = pixelsOf(stroke, centre, radius);
    // A radius of 5 pixels gives level 3, one of 20 gives 8.
    const int level = pixels < 3 ? 2 : pixels < 7 ? 3 : pixels < 16 ? 5 : 8;
    glRenderHemisphere(stroke.brush, centre, radius, stroke.brush.camera->towardsViewer(centre), level,
                       pixels < 3 || (stroke.hiddenParts && pixels < 16));
}

void addMarker(Stroke& stroke, Group group)
{
    const Vec place = normalised(group[0].point);
    const double size = stroke.look.size;
    // The margin must cover the largest shape below: 1.5 sizes for the octahedron, 1.2 for the
    // ball, and at most 1.74 for the corners of the cube, should its sizes be half edges.
    if (!stroke.brush.reaches({place}, 2 * size)) return;
    switch (stroke.look.style) {
    case DECubePoint: return glRenderXYZBox(stroke.brush, place, {size, size, size});
    case DEDiamondPoint: return glRenderXYZOctahedron(stroke.brush, place, 1.5 * size);
    default: return addBall(stroke, place, 1.2 * size);
    }
}

// Draws the heads first, because they shorten the line, and then a tube along what remains between
// them.
void addSegment(Stroke& stroke, Group group)
{
    enum { HeadAtStart = 1, HeadAtEnd = 2 };
    const double headRadius = 3 * stroke.look.size, headLength = 6 * stroke.look.size;
    Vec from = normalised(group[0].point), to = normalised(group[1].point);
    if (!stroke.brush.reaches({from, to}, headLength + headRadius)) return;
    const Vec along = unit(to - from);
    // Takes the tip by reference and pulls it back by the length of the head, so that the tube
    // ends at the base of the cone and doesn't poke through its point.
    const auto addHead = [&](Vec& tip, const Vec& way) {
        Brush solid = stroke.brush;
        // The head has the colour of the first texel, where every pattern of curves is solid.
        solid.textureScale = 0;
        const int level = pixelsOf(stroke, tip, headRadius) < 10 ? 4 : 8;
        glRenderConicArrowHead(solid, tip, way, headRadius, headLength, level);
        tip = tip - headLength * way;
    };
    // The flags of the second vertex count. Without heads, in the pass for hidden parts, the line
    // keeps its full length.
    const int heads = stroke.hiddenParts ? 0 : group[1].flags;
    if (heads & HeadAtEnd) addHead(to, along);
    if (heads & HeadAtStart) addHead(from, -along);
    // Heads may use up the whole line: at size 0.06 two of them take 0.72, so on a line of length
    // 0.5 the ends have passed each other and no tube is left to draw.
    if (dot(to - from, along) <= 0) return;
    // Lines reach far behind the viewer, and what is there must not decide on the width of what he sees.
    const auto part = stroke.brush.camera->reachedPart(from, to, headLength + headRadius);
    if (!part) return;
    const auto [start, end] = *part;
    // The pattern is cut with the same fractions as the line, or dashes would slide when the view
    // moves: for the part from 0.25 to 0.5 of a texture from 0 to 8 it runs from 2 to 4.
    const double t0 = group[0].texture[0], t1 = group[1].texture[0];
    glRenderCylinder(stroke.brush, tubeAt(stroke, std::midpoint(start, end) * (to - from) + from),
                     from + start * (to - from), from + end * (to - from), std::lerp(t0, t1, start),
                     std::lerp(t0, t1, end));
}

void addTriangle(Stroke& stroke, Group group)
{
    std::array<SurfacePoint, 3> corners;
    for (size_t i = 0; i < corners.size(); ++i) {
        const std::optional<Vec> place = affine(group[i].point);
        // One corner at infinity drops the whole triangle; normalised would put that corner at a
        // false place.
        if (!place) return;
        corners[i] = {*place, group[i].texture[0], group[i].texture[1]};
    }
    glRenderTriangle(stroke.brush, corners, stroke.look.size);
}

void addPolyline(Stroke& stroke, Group group)
{
    if (group.size() < 2) return;
    Vec start = normalised(group[0].point), corner = normalised(group[1].point);
    // Chosen once, at the first point, so the level doesn't change along the polyline.
    const Tube tube = tubeAt(stroke, start);
    PolylineFrame frame{{}, {}, group[0].texture[0]};
    if (group[1].flags == 1) generatePolylineSegment(stroke.brush, tube, start, corner, corner, frame, true);
    for (const Piece& piece : group.subspan(2)) {
        const Vec next = normalised(piece.point);
        // Works with one point of lookahead: for a, b, c, d it asks for a-b with c ahead, then b-c
        // with d ahead. After a false, start stays while corner moves on, so the second call
        // becomes a-c with d ahead.
        if (generatePolylineSegment(stroke.brush, tube, start, corner, next, frame, piece.flags)) start = corner;
        corner = next;
    }
}

// ---------------------------------------------------------------------------------------------- conics and quadrics

// The fourth number of both vertices is a radius.
void addSphere(Stroke& stroke, Group group)
{
    const Point4 &sphere = group[0].point, &clip = group[1].point;
    const Vec centre = vec(sphere.data());
    // addWholeSphere steps in when glRenderBigSphere returns false. The test of reach comes first,
    // so a sphere out of reach costs neither.
    if (stroke.brush.reaches({centre}, sphere[3]) &&
        !glRenderBigSphere(stroke.brush, centre, sphere[3], vec(clip.data()), clip[3], 40, 24))
        addWholeSphere(stroke, centre, sphere[3]);
}

// The arcs that one vertex carries, up to the first one without a direction, and the normal of their plane.
struct Strip {
    std::vector<Arc> arcs;
    Vec normal;

    explicit Strip(const Piece& piece)
    {
        // The flags hold the number of arcs. A strip left empty is no error: the callers then draw
        // nothing.
        if (piece.flags < 1 || !piece.record->tex) return;
        arcs.reserve(piece.flags);
        for (int i = 0; i < piece.flags; ++i) {
            // Nine numbers for an arc, namely start, pole and end, and two for where the pattern
            // stands at its ends.
            const double *points = piece.record->point + 9 * i, *along = piece.record->tex + 2 * i;
            const Arc arc{vec(points), vec(points + 3), vec(points + 6), along[0], along[1]};
            const Vec last = arc.end - arc.pole;
            // The length is squared, so this stops at a last leg shorter than 2^-40.
            if (dot(last, last) < 0x1p-80) break;
            arcs.push_back(arc);
        }
        if (arcs.empty()) return;
        // The first arc alone fixes the plane for the whole strip. If its legs lie in one line
        // there is no normal; the negated comparison below catches a NaN as well as a short
        // vector.
        normal = unit(cross(unit(arcs[0].pole - arcs[0].start), unit(arcs[0].end - arcs[0].pole)));
        if (!(norm(normal) > 0.5)) arcs.clear();
    }
};

void addStrip(Stroke& stroke, Group group)
{
    const Strip strip(group[0]);
    if (!strip.arcs.empty())
        generateConicTube(stroke.brush, tubeAt(stroke, strip.arcs[0].start), strip.arcs, strip.normal);
}

void addCone(Stroke& stroke, Group group)
{
    // The strip is read from the last vertex of the group, as in addCylinder, since that is whose
    // record a Piece carries.
    const std::optional<Vec> apex = affine(group[0].point);
    if (!apex) return;
    const Strip strip(group[1]);
    for (const Arc& arc : strip.arcs) generateConeTriangle(stroke.brush, *apex, arc, strip.normal, stroke.look.size);
}

void addCylinder(Stroke& stroke, Group group)
{
    Point4 plane = group[1].point;
    const double size = norm(vec(plane.data()));
    if (isZero(size)) return;
    // Dividing all four coefficients keeps the plane but gives it a normal of length 1: (0, 0, 2,
    // 6) becomes (0, 0, 1, 3).
    for (double& coefficient : plane) coefficient /= size;
    const Strip strip(group[2]);
    for (const Arc& arc : strip.arcs) generateFrustumQuadrangle(stroke.brush, group[0].point, plane, arc, strip.normal);
}

// ---------------------------------------------------------------------------------------------- cubics

void addBezierArc(Stroke& stroke, Group group)
{
    // The vertices come as start, end, pole. The pole serves as both inner points of the cubic.
    const Vec pole = normalised(group[2].point);
    generateBezierCubicCylinder(stroke.brush, {stroke.look.size, 1},
                                {normalised(group[0].point), pole, pole, normalised(group[1].point)},
                                group[0].texture[0], group[2].texture[0]);
}

void addCubic(Stroke& stroke, Group group)
{
    // The groups of a curve must share one Stroke and come in order, or the pattern starts anew at
    // the joints.
    glRenderBezierCubicCurve(stroke.brush, {stroke.look.size}, cubicOf(group), stroke.along);
}

void addBezierCone(Stroke& stroke, Group group)
{
    // Nine vertices: four control points, the apex, and four rows of the quadric from index 5.
    glRenderBezierHalfConeSurface(stroke.brush, cubicOf(group), normalised(group[4].point), quadricOf(group.subspan(5)),
                                  stroke.look.size, stroke.along);
}

void addBezierFrustum(Stroke& stroke, Group group)
{
    // Ten vertices: the two points after the curve are passed on undivided, so they may lie at
    // infinity, and the rows start at index 6.
    glRenderBezierFrustumSurface(stroke.brush, cubicOf(group), group[4].point, group[5].point,
                                 quadricOf(group.subspan(6)), stroke.look.size, stroke.along);
}

// In the order of MKPrimitiveKind.
constexpr Kind kinds[MK_PRIMITIVE_KIND_COUNT] = {
    {},
    {PointClass, 1, addMarker},
    {CurveClass, 2, addSegment},
    {SurfaceClass, 3, addTriangle},
    {CurveClass, 3, addBezierArc},
    {},
    {CurveClass, 4, addCubic},
    {SurfaceClass, 9, addBezierCone},
    {SurfaceClass, 10, addBezierFrustum},
    {SurfaceClass, 2, addSphere},
    {CurveClass, 1, addStrip},
    {SurfaceClass, 2, addCone},
    {SurfaceClass, 3, addCylinder},
    {CurveClass, 0, addPolyline},
};

} // namespace

const Kind* kindOf(int kind)
{
    // The range is tested before the table is read. Entries without a function, such as 0 and 5,
    // count as kinds that show nothing.
    return kind > 0 && kind < MK_PRIMITIVE_KIND_COUNT && kinds[kind].add ? &kinds[kind] : nullptr;
}

} // namespace de
