// Triangles, and the pieces of cones and cylinders between their generators.

#include "shapes.h"

namespace de {

namespace {

struct ShadedPoint : SurfacePoint {
    Vec normal;

    // Moved along its normal, and facing the way that it was moved.
    ShadedPoint shell(double side, double distance) const
    {
        return {{place + side * distance * normal, s, t}, side * normal};
    }
    unsigned addTo(const Brush& brush) const { return brush.corner(place, normal, s, t); }
};

// Calls `draw(brush, side)` for the surface itself, or for its two shells.
void forShells(const Brush& brush, double thickness, const auto& draw)
{
    if (!(thickness > 0)) return draw(brush.bothSides(), 1);
    draw(brush, 1);
    draw(brush, -1);
}

// Light is computed at corners only, so that a long thin triangle is cut into bands. The pattern goes on evenly from
// the base to the apex.
void addSector(const Brush& brush, const ShadedPoint& a, const ShadedPoint& b, const ShadedPoint& apex)
{
    constexpr int bands = 11;
    const unsigned first = brush.nextCorner();
    for (int band = 0; band < bands; ++band)
        for (const ShadedPoint* base : {&a, &b}) {
            const double part = double(band) / bands;
            brush.corner(base->place + part * (apex.place - base->place), base->normal, base->s,
                         base->t + part * (apex.t - base->t));
        }
    brush.grid(first, bands, 2);
    const unsigned tip = apex.addTo(brush);
    brush.triangle(tip - 2, tip - 1, tip);
}

void addQuadrangle(const Brush& brush, const std::array<ShadedPoint, 4>& corners, double side, double distance)
{
    const unsigned first = brush.nextCorner();
    for (const ShadedPoint& corner : corners) corner.shell(side, distance).addTo(brush);
    brush.quad(first, first + 1, first + 2, first + 3);
}

// Where the generator through a point meets a plane.
std::optional<Vec> projectFromApex(const Vec& point, const Point4& apex, const Point4& plane, int bits)
{
    const std::optional<Vec> tip = affine(apex);
    const Vec generator = tip ? *tip - point : vec(apex.data());
    const double slope = dot(vec(plane.data()), generator);
    if (isZero(slope, bits)) return std::nullopt;
    return point - (dot(vec(plane.data()), point) + plane[3]) / slope * generator;
}

ShadedPoint onQuadric(const QuadricRows& quadric, const Vec& place, double s, double t, int bits)
{
    const Point4 point = place.homogeneous();
    double gradient[3] = {};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 4; ++column)
            gradient[row] += quadric[std::min(row, column)][std::max(row, column)] * point[column];
    return {{place, s, t}, unit(vec(gradient), std::ldexp(1.0, -bits))};
}

} // namespace

void glRenderTriangle(const Brush& brush, const std::array<SurfacePoint, 3>& corners, double thickness)
{
    const auto& [a, b, c] = corners;
    if (!brush.reaches({a.place, b.place, c.place}, thickness)) return;
    const Vec normal = unit(cross(b.place - a.place, c.place - a.place), 0x1p-30);
    forShells(brush, thickness, [&](const Brush& shell, double side) {
        const unsigned first = shell.nextCorner();
        for (const SurfacePoint& corner : corners) ShadedPoint{corner, normal}.shell(side, thickness).addTo(shell);
        shell.triangle(first, first + 1, first + 2);
    });
}

void generateConeTriangle(const Brush& brush, const Vec& apex, const Arc& arc, const Vec& normal, double thickness)
{
    if (!brush.reaches({apex, arc.start, arc.end}, thickness)) return;
    const Vec first = apex - arc.start, second = apex - arc.end;
    const bool flat = isZero(dot(first, normal), 20);
    const ShadedPoint a{{arc.start, arc.startAlong, 0}, flat ? normal : unit(cross(arc.pole - arc.start, first))};
    const ShadedPoint b{{arc.end, arc.endAlong, 0}, flat ? normal : unit(cross(arc.end - arc.pole, second))};
    const ShadedPoint tip{{apex, (a.s + b.s) / 2, std::max(norm(first), norm(second))}, unit(a.normal + b.normal)};
    // The shells of a cone part evenly from its tip on, so that those of a lower cone in it lie in the same place.
    constexpr double usual = 10; // the length of a generator
    const auto distanceAt = [&](const Vec& toTip) { return flat ? thickness : thickness * norm(toTip) / usual; };
    forShells(brush, thickness, [&](const Brush& shell, double side) {
        addSector(shell, a.shell(side, distanceAt(first)), b.shell(side, distanceAt(second)),
                  tip.shell(side, distanceAt({})));
    });
}

void generateFrustumQuadrangle(const Brush& brush, const Point4& apex, const Point4& plane, const Arc& arc,
                               const Vec& normal)
{
    const std::optional<Vec> start = projectFromApex(arc.start, apex, plane, 40);
    const std::optional<Vec> end = projectFromApex(arc.end, apex, plane, 40);
    if (!start || !end || !brush.reaches({arc.start, arc.end, *start, *end}, 0)) return;
    const auto outwards = [&](const Vec& tangent, const Vec& generator) {
        const Vec across = unit(cross(normal, tangent)), along = unit(generator);
        return unit(across - dot(across, along) * along);
    };
    const Vec a = outwards(arc.pole - arc.start, *start - arc.start), b = outwards(arc.end - arc.pole, *end - arc.end);
    addQuadrangle(brush.bothSides(),
                  {{{{arc.start, arc.startAlong, 0}, a},
                    {{arc.end, arc.endAlong, 0}, b},
                    {{*end, arc.endAlong, norm(*end - arc.end)}, b},
                    {{*start, arc.startAlong, norm(*start - arc.start)}, a}}},
                  1, 0);
}

void glRenderBezierHalfConeSurface(const Brush& brush, const Cubic& rim, const Vec& apex, const QuadricRows& quadric,
                                   double thickness, double& along)
{
    constexpr int bits = 15;
    for (const Cubic& piece : flatPieces(rim)) {
        const double start = std::exchange(along, along + norm(piece[3] - piece[0]));
        const ShadedPoint a = onQuadric(quadric, piece[0], start, norm(apex - piece[0]), bits);
        const ShadedPoint b = onQuadric(quadric, piece[3], along, norm(apex - piece[3]), bits);
        const ShadedPoint tip{{apex, (start + along) / 2, 0}, unit(a.normal + b.normal)};
        forShells(brush, thickness, [&](const Brush& shell, double side) {
            const double distance = side > 0 ? thickness : 2 * thickness;
            addSector(shell, a.shell(side, distance), b.shell(side, distance), tip.shell(side, 0));
        });
    }
}

void glRenderBezierFrustumSurface(const Brush& brush, const Cubic& rim, const Point4& apex, const Point4& plane,
                                  const QuadricRows& quadric, double thickness, double& along)
{
    constexpr int bits = 12;
    if (isZero(dot(vec(apex.data()), vec(plane.data())) + apex[3] * plane[3], 8)) return;
    // One piece that never meets the plane leaves the whole surface out.
    std::vector<std::array<ShadedPoint, 4>> quadrangles;
    for (const Cubic& piece : flatPieces(rim)) {
        Cubic far;
        for (size_t i = 0; i < far.size(); ++i) {
            const std::optional<Vec> image = projectFromApex(piece[i], apex, plane, bits);
            if (!image) return;
            far[i] = *image;
        }
        const double start = std::exchange(along, along + norm(piece[3] - piece[0]));
        quadrangles.push_back({onQuadric(quadric, piece[0], start, norm(piece[0] - far[0]), bits),
                               onQuadric(quadric, piece[3], along, norm(piece[3] - far[3]), bits),
                               onQuadric(quadric, far[3], along, 0, bits), onQuadric(quadric, far[0], start, 0, bits)});
    }
    for (const auto& corners : quadrangles)
        for (const double side : {1, -1}) addQuadrangle(brush, corners, side, thickness);
}

} // namespace de
