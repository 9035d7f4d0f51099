// Markers of points, spheres, arrow heads, and the flat lines of a net.

#include "shapes.h"

#include <numbers>

namespace de {

namespace {

// The vector with these coordinates along an axis and along the two that follow it.
Vec alongAxis(int axis, double a, double b, double c)
{
    // The coordinates are rotated, never swapped, so every axis keeps the same handedness: for
    // axis 1, a becomes y, b becomes z and c becomes x.
    return axis == 0 ? Vec{a, b, c} : axis == 1 ? Vec{c, a, b} : Vec{b, c, a};
}

std::vector<Turn> makeTurns(int count)
{
    // The full turn itself is left out: a count of 4 gives 0, 90, 180 and 270 degrees. Whoever
    // closes a circle has to wrap around or repeat the first turn.
    std::vector<Turn> turns;
    for (int step = 0; step < count; ++step) {
        const double angle = 2 * std::numbers::pi * step / count;
        turns.push_back({std::cos(angle), std::sin(angle)});
    }
    return turns;
}

// The zone of a sphere from its pole on the axis down to a height. Its pattern is projected from the farther pole.
void renderCalotte(const Brush& brush, const Vec& centre, double radius, const Vec& axis, double height, int bands,
                   int n)
{
    const Basis frame = obasis({axis});
    std::vector<Turn> turns = makeTurns(4 * n);
    // A grid does not join the end of a row to its beginning, so the first turn is repeated to
    // close the ring.
    turns.push_back(turns.front());
    // The clamp keeps a ratio that rounding has pushed past 1 from turning into no number. A
    // height of 0 gives half a sphere, a negative one more than half.
    const double top = std::numbers::pi / 2, bottom = std::asin(std::clamp(height / radius, -1.0, 1.0));
    const auto latitude = [&](int band) { return top + (bottom - top) * band / bands; };
    for (int band = 0; band < bands; ++band) {
        const unsigned first = brush.nextCorner();
        // Neighbouring bands do not share corners, because the same latitude can have other
        // texture coordinates in the next band.
        for (const double angle : {latitude(band), latitude(band + 1)}) {
            const double z = std::sin(angle), rho = std::cos(angle);
            // The upper edge of the band chooses the pole for both of its rows, so the pattern
            // does not break within a band. For radius 1 and latitude 30 degrees the stretch is 2
            // * 0.866 / 1.5, about 1.15.
            const double stretch = 2 * radius * rho / (latitude(band) >= 0 ? z + 1 : z - 1);
            for (const auto& [cosine, sine] : turns) {
                const Vec normal = z * frame.axes[0] + rho * (cosine * frame.axes[1] + sine * frame.axes[2]);
                brush.corner(centre + radius * normal, normal, stretch * cosine, stretch * sine);
            }
        }
        brush.grid(first, 2, static_cast<int>(turns.size()));
    }
}

} // namespace

std::span<const Turn> turnsOf(int level)
{
    // Built at the first call and kept until the program ends, so the spans handed out stay valid.
    static const auto table = [] {
        std::array<std::vector<Turn>, 8> all;
        for (int i = 0; i < 8; ++i) all[i] = makeTurns(4 * (i + 1));
        return all;
    }();
    return table[std::clamp(level, 1, 8) - 1];
}

void glRenderXYZBox(const Brush& brush, const Vec& centre, const Vec& half)
{
    for (int axis = 0; axis < 3; ++axis)
        for (const double side : {1, -1}) {
            // Each face has four corners of its own, since those of adjoining faces need other
            // normals.
            const unsigned first = brush.nextCorner();
            for (const double u : {-1, 1})
                for (const double v : {-1, 1}) {
                    const Vec way = alongAxis(axis, side, u, v);
                    brush.corner(centre + Vec{way.x * half.x, way.y * half.y, way.z * half.z},
                                 alongAxis(axis, side, 0, 0));
                }
            brush.grid(first, 2, 2);
        }
}

void glRenderXYZOctahedron(const Brush& brush, const Vec& centre, double radius)
{
    for (const double x : {1, -1})
        for (const double y : {1, -1})
            for (const double z : {1, -1}) {
                // The order of the three corners runs the other way in every second octant; the
                // brush sets it right by the normal.
                const unsigned first = brush.nextCorner();
                for (const Vec& way : {Vec{x, 0, 0}, Vec{0, y, 0}, Vec{0, 0, z}})
                    brush.corner(centre + radius * way, std::numbers::inv_sqrt3 * Vec{x, y, z});
                brush.triangle(first, first + 1, first + 2);
            }
}

void glRenderSphere(const Brush& brush, const Vec& centre, double radius, int n)
{
    // Written so that a radius that is no number is turned away too.
    if (!(radius > 0) || n < 1) return;
    for (int axis = 0; axis < 3; ++axis)
        for (const double side : {1, -1}) {
            const unsigned first = brush.nextCorner();
            for (int row = 0; row <= n; ++row)
                for (int column = 0; column <= n; ++column) {
                    const double u = 2.0 * row / n - 1, v = 2.0 * column / n - 1;
                    // Turning v round with the side keeps the pattern from appearing mirrored on
                    // the opposite face.
                    const Vec normal = unit(alongAxis(axis, side, u, side * v));
                    brush.corner(centre + radius * normal, normal, radius * u, radius * v);
                }
            brush.grid(first, n + 1, n + 1);
        }
}

void glRenderHemisphere(const Brush& brush, const Vec& centre, double radius, const Vec& axis, int level, bool flat)
{
    const Basis frame = obasis({axis});
    const auto add = [&](const Vec& normal) { return brush.corner(centre + radius * normal, normal); };
    unsigned inner = add(frame.axes[0]), innerCount = 1;
    // When flat, the only ring is the widest, at 90 degrees and so at the height of the centre,
    // and it is joined straight to the tip.
    for (int ring = flat ? level : 1; ring <= level; ++ring) {
        const unsigned outer = brush.nextCorner(), count = 4 * ring;
        const double angle = std::numbers::pi / 2 * ring / level, height = std::cos(angle), width = std::sin(angle);
        for (const auto& [cosine, sine] : turnsOf(ring))
            add(height * frame.axes[0] + width * (cosine * frame.axes[1] + sine * frame.axes[2]));
        // In each quarter a ring has one step more than the one inside it.
        for (unsigned step = 0; step < count; ++step) {
            // Leaving out one step per quarter matches the ring to the smaller one inside. In ring
            // 2, steps 1 and 2 both use inner corner 1, and step 7 wraps around to corner 0.
            const unsigned quarter = step / ring, next = outer + (step + 1) % count,
                           corner = inner + (step - quarter) % innerCount;
            // These go in without the test for facing the viewer, so the order of corners must
            // already be right.
            brush.front(corner, outer + step, next);
            // The last step of each quarter needs no second triangle, nor does a ring around the
            // single corner at the tip.
            if (innerCount > 1 && (step + 1) % ring)
                brush.front(corner, next, inner + (step - quarter + 1) % innerCount);
        }
        inner = outer;
        innerCount = count;
    }
}

bool glRenderBigSphere(const Brush& brush, const Vec& centre, double radius, const Vec& clipCentre, double clipRadius,
                       int bands, int n)
{
    constexpr double touching = 0x1p-30;
    const double distance = norm(clipCentre - centre);
    // False leaves the whole sphere to the caller, also when there is no clipping radius above
    // zero.
    if (!(clipRadius > 0) || distance + radius < clipRadius + touching) return false;
    // Here the spheres are apart, or the clipping one lies inside, so no surface is left to draw.
    // Concentric spheres have returned by now, which keeps the distance below from being zero.
    if (distance > radius + clipRadius - touching || distance + clipRadius < radius + touching) return true;
    // The height of the common circle above the centre, towards that of the clipping sphere.
    const double height = (distance * distance + radius * radius - clipRadius * clipRadius) / (2 * distance);
    // The cut leaves the inside open to view, so both sides are drawn. With distance 5 and radii 3
    // and 4 the height is (25 + 9 - 16) / 10 = 1.8.
    renderCalotte(brush.bothSides(), centre, radius, clipCentre - centre, height, bands, n);
    return true;
}

void glRenderConicArrowHead(const Brush& brush, const Vec& tip, const Vec& direction, double radius, double length,
                            int level)
{
    const Basis frame = obasis({direction});
    if (frame.rank < 1) return;
    const Vec &axis = frame.axes[0], base = tip - length * axis;
    // At right angles to the line from rim to tip, length * axis - radius * outwards: the two
    // products cancel.
    const auto slope = [&](const Vec& outwards) { return unit(radius * axis + length * outwards); };
    const std::span<const Turn> turns = turnsOf(level);
    const auto spoke = [&](size_t step) {
        const Turn& turn = turns[step % turns.size()];
        return turn.cosine * frame.axes[1] + turn.sine * frame.axes[2];
    };
    const unsigned middle = brush.corner(base, -axis);
    for (size_t step = 0; step < turns.size(); ++step) {
        const Vec a = spoke(step), b = spoke(step + 1);
        // The tip gets a corner for each facet, with the normal halfway between its spokes, as a
        // cone has no single normal there. The calls may run in any order, since each returns its
        // own index.
        brush.triangle(brush.corner(base + radius * a, slope(a)), brush.corner(base + radius * b, slope(b)),
                       brush.corner(tip, slope(unit(a + b))));
        brush.triangle(middle, brush.corner(base + radius * a, -axis), brush.corner(base + radius * b, -axis));
    }
}

void glRender2DSegment(const Brush& brush, const Vec& from, const Vec& to, double halfWidth, int level)
{
    const std::optional<Vec> way = direction(to - from);
    if (!way) return;
    // `across` is `along` turned clockwise by a quarter, both half the width long for a way in the
    // plane.
    const Vec along = halfWidth * *way, across{along.y, -along.x, 0}, up{0, 0, 1};
    const std::span<const Turn> turns = turnsOf(level);
    // The outline is convex, so that a fan fills it.
    const unsigned first = brush.nextCorner();
    // Half the turns and one more make a half circle with both its ends. At level 1 that is 3
    // corners at each end, 6 in all, and a fan of 4 triangles.
    for (const auto& [end, side] : {std::pair{from, -1.0}, {to, 1.0}})
        for (const auto& [cosine, sine] : turns.first(turns.size() / 2 + 1))
            brush.corner(end + side * (cosine * across + sine * along), up);
    for (unsigned at = first + 2; at < brush.nextCorner(); ++at) brush.triangle(first, at - 1, at);
}

} // namespace de
