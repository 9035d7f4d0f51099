// Cubic curves and bicubic patches, which are halved until they are flat enough to be drawn straight.

#include "shapes.h"

namespace de {

namespace {

Vec between(const Vec& a, const Vec& b, double t)
{
    return (1 - t) * a + t * b;
}

// The limit stops control points that are no numbers, and so never become flat.
void halve(const Cubic& cubic, int halvings, std::vector<Cubic>& pieces)
{
    // Six bits let a control point stray less than 1/64 from the chord. The 12 halvings that
    // flatPieces allows make 4096 pieces at the most.
    if (!halvings || isBezierPolValid(cubic, 6)) return pieces.push_back(cubic);
    // The half at the start goes first, which keeps the pieces in order along the curve.
    for (const Cubic& half : subdivide1(cubic, 0.5)) halve(half, halvings - 1, pieces);
}

struct PatchPoint {
    Vec place, normal, texture;
};

// Splitting the net in both directions gives the point, and the control points beside it the two tangents.
PatchPoint subdivide2(const BicubicNet& net, double u, double v)
{
    Cubic before, at, after;
    for (size_t b = 0; b < 4; ++b) {
        const auto [left, right] = subdivide1({net[0][b], net[1][b], net[2][b], net[3][b]}, u);
        before[b] = left[2];
        at[b] = left[3];
        after[b] = right[1];
    }
    const auto [left, right] = subdivide1(at, v);
    // The neighbours on either side of the split point differ by a third of the derivative. At u =
    // 0 they are the first two control points, so a border has its tangent too.
    const Basis frame = obasis({subdivide1(after, v)[1][0] - subdivide1(before, v)[1][0], right[1] - left[2]});
    // Unless the rank is 2 the normal stays zero, and both shells then meet in the point itself.
    return {left[3], frame.rank == 2 ? frame.axes[2] : Vec{}, {}};
}

} // namespace

std::array<Cubic, 2> subdivide1(const Cubic& cubic, double t)
{
    const auto& [p0, p1, p2, p3] = cubic;
    // With 0, 0, 8, 8 and t = 0.5 the rounds give 0, 4, 8, then 2, 6, then 4. The parts are 0, 0,
    // 2, 4 and 4, 6, 8, 8, which share the point 4.
    const Vec a = between(p0, p1, t), b = between(p1, p2, t), c = between(p2, p3, t);
    const Vec ab = between(a, b, t), bc = between(b, c, t), point = between(ab, bc, t);
    return {{{p0, a, ab, point}, {point, bc, c, p3}}};
}

bool isBezierPolValid(const Cubic& cubic, int bits)
{
    const double tolerance = std::ldexp(1.0, -bits), chord = norm(cubic[3] - cubic[0]);
    const auto isNear = [&](const Vec& way) {
        // A closed curve has no chord to measure along, so its control points must lie close to
        // the start.
        if (chord < tolerance) return norm(way) < tolerance;
        const Vec along = (1 / chord) * (cubic[3] - cubic[0]), aside = cross(along, way);
        const double place = dot(along, way);
        // The sum is never less than the true distance aside, so the test errs towards one more
        // halving.
        return std::max({-place, place - chord, std::fabs(aside.x) + std::fabs(aside.y) + std::fabs(aside.z)}) <
               tolerance;
    };
    return isNear(cubic[1] - cubic[0]) && isNear(cubic[2] - cubic[0]);
}

std::vector<Cubic> flatPieces(const Cubic& cubic)
{
    constexpr int most_halvings = 12;
    std::vector<Cubic> pieces;
    halve(cubic, most_halvings, pieces);
    return pieces;
}

void glRenderBezierBiCubicPatch(const Brush& brush, const BicubicNet& net, int nu, int nv, double thickness,
                                int borders, const std::array<Vec, 4>& textures)
{
    // A single sample in a direction would make the steps below divide by zero.
    if (nu < 2 || nv < 2) return;
    std::vector<PatchPoint> samples;
    for (int i = 0; i < nu; ++i)
        for (int j = 0; j < nv; ++j) {
            const double u = double(i) / (nu - 1), v = double(j) / (nv - 1);
            // Sample (i, j) lands at i * nv + j, on which the grid and the edges rely.
            samples.push_back(subdivide2(net, u, v));
            samples.back().texture =
                between(between(textures[0], textures[1], v), between(textures[2], textures[3], v), u);
        }
    const auto add = [&](const PatchPoint& point, double side, const Vec& normal) {
        brush.corner(point.place + side * thickness / 2 * point.normal, normal, point.texture.x, point.texture.y);
    };
    for (const double side : {1, -1}) {
        const unsigned first = brush.nextCorner();
        for (const PatchPoint& point : samples) add(point, side, side * point.normal);
        brush.grid(first, nu, nv);
    }

    // With nu = 3 and nv = 4, BorderU1 runs through samples 8 to 11, whose inner neighbours come 4
    // earlier; BorderV1 runs through 3, 7 and 11, with neighbours 1 earlier.
    const struct {
        int flag, first, step, count, inwards;
    } edges[] = {{BorderU0, 0, 1, nv, nv},
                 {BorderU1, (nu - 1) * nv, 1, nv, -nv},
                 {BorderV0, 0, nv, nu, 1},
                 {BorderV1, nv - 1, nv, nu, -1}};
    for (const auto& edge : edges) {
        if (!(borders & edge.flag)) continue;
        const unsigned first = brush.nextCorner();
        for (int i = 0, at = edge.first; i < edge.count; ++i, at += edge.step)
            for (const double side : {-1, 1})
                add(samples[at], side, unit(samples[at].place - samples[at + edge.inwards].place));
        brush.grid(first, edge.count, 2);
    }
}

} // namespace de
