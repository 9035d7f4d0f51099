// Curves as tubes. A tube is a row of rings, each joined to the next, without caps at its ends.

#include "shapes.h"

namespace de {

namespace {

constexpr double no_length = 0x1p-40;

// Nearer to the viewer a line grows no wider: one that runs towards him would be a wedge across the figure.
constexpr double near = 0.6;

double radiusAt(const Brush& brush, const Tube& tube, const Vec& place)
{
    if (!brush.camera) return tube.radius;
    const double radius = tube.radius * std::clamp(brush.camera->distanceOf(place) / near, 0., 1.);
    return std::max(radius, tube.thinnest / brush.camera->pixelsPerUnit(place));
}

bool reaches(const Brush& brush, const Tube& tube, const Vec& from, const Vec& to)
{
    return brush.reaches({from, to}, std::max(radiusAt(brush, tube, from), radiusAt(brush, tube, to)));
}

// The number of its first corner.
unsigned addRing(const Brush& brush, const Tube& tube, const Ring& ring)
{
    const unsigned first = brush.nextCorner();
    const double radius = radiusAt(brush, tube, ring.centre);
    const auto add = [&](const Vec& outwards) { brush.corner(ring.centre + radius * outwards, outwards, ring.along); };
    if (tube.level <= Tube::band) {
        const Vec viewer = brush.camera->towardsViewer(ring.centre);
        const double x = dot(viewer, ring.cosine), y = dot(viewer, ring.sine);
        const double size = std::max(std::sqrt(x * x + y * y), no_length);
        const Vec front = x / size * ring.cosine + y / size * ring.sine;
        const Vec side = x / size * ring.sine - y / size * ring.cosine;
        // So far forward the edges make a band as high and as bright as a round tube on the whole.
        constexpr double forward = 0.35;
        add(forward * front + side);
        if (tube.level == Tube::band) add(front);
        add(forward * front - side);
        return first;
    }
    for (const auto& [cosine, sine] : turnsOf(tube.level)) add(cosine * ring.cosine + sine * ring.sine);
    return first;
}

// The first corner of one ring meets corner `twist` of the other.
void joinRings(const Brush& brush, const Tube& tube, unsigned from, unsigned to, unsigned twist = 0)
{
    if (tube.level <= Tube::band) {
        for (unsigned step = 0; step < (tube.level == Tube::band ? 2 : 1); ++step)
            brush.quad(from + step, from + step + 1, to + step + 1, to + step);
        return;
    }
    const auto count = static_cast<unsigned>(turnsOf(tube.level).size());
    for (unsigned step = 0; step < count; ++step)
        brush.quad(from + step, from + (step + 1) % count, to + (step + twist + 1) % count,
                   to + (step + twist) % count);
}

// Whether an arc with these unit tangents at its ends stays within a fifth of a pixel of its chord.
bool isFlat(const Vec& chordInPixels, const Vec& first, const Vec& last)
{
    // An arc that turns by a small angle rises above its chord by an eighth of both multiplied.
    constexpr double highest = 0.2;
    return dot(chordInPixels, chordInPixels) * (1 - dot(first, last)) < 32 * highest * highest;
}

Ring ringAcross(const Vec& centre, const Vec& tangent, double along)
{
    const Basis frame = obasis({tangent});
    return {centre, frame.axes[1], frame.axes[2], along};
}

} // namespace

void generateConicSegment(const Brush& brush, const Tube& tube, const Ring& from, const Ring& to)
{
    if (!reaches(brush, tube, from.centre, to.centre)) return;
    const unsigned first = addRing(brush, tube, from);
    if (tube.level <= Tube::band) return joinRings(brush, tube, first, addRing(brush, tube, to));
    // Frames may be turned against each other, and the tube must not be wrung between them.
    const std::span<const Turn> turns = turnsOf(tube.level);
    const double x = dot(to.cosine, from.cosine), y = dot(to.sine, from.cosine);
    const auto best =
        std::ranges::max_element(turns, {}, [&](const Turn& turn) { return turn.cosine * x + turn.sine * y; });
    joinRings(brush, tube, first, addRing(brush, tube, to), static_cast<unsigned>(best - turns.begin()));
}

void generateConicTube(const Brush& brush, const Tube& tube, std::span<const Arc> arcs, const Vec& normal)
{
    const Arc* last = nullptr;
    unsigned lastRing = 0;
    for (size_t i = 0; i < arcs.size(); ++i) {
        Arc arc = arcs[i];
        if (!reaches(brush, tube, arc.start, arc.end)) continue;
        // The kernel cuts every conic alike. One that is small on the screen needs fewer steps.
        const Vec tangent = unit(arc.pole - arc.start);
        const double pixels = brush.camera ? brush.camera->pixelsPerUnit(arc.start) : HUGE_VAL;
        while (i + 1 < arcs.size() && arcs[i + 1].start == arc.end &&
               isFlat(pixels * (arcs[i + 1].end - arc.start), tangent, unit(arcs[i + 1].end - arcs[i + 1].pole))) {
            ++i;
            arc.pole = arcs[i].pole;
            arc.end = arcs[i].end;
            arc.endAlong = arcs[i].endAlong;
        }
        const auto ring = [&](const Vec& centre, const Vec& tangent, double along) {
            return addRing(brush, tube, {centre, unit(cross(normal, tangent)), normal, along});
        };
        const bool continues = last && last->end == arc.start && last->endAlong == arc.startAlong;
        const unsigned from = continues ? lastRing : ring(arc.start, tangent, arc.startAlong);
        lastRing = ring(arc.end, arc.end - arc.pole, arc.endAlong);
        joinRings(brush, tube, from, lastRing);
        last = &arcs[i];
    }
}

void glRenderCylinder(const Brush& brush, const Tube& tube, const Vec& from, const Vec& to, double t0, double t1)
{
    if (!reaches(brush, tube, from, to) || norm(to - from) < 0x1p-24) return;
    if (brush.camera) {
        const double start = brush.camera->distanceOf(from), end = brush.camera->distanceOf(to);
        const double part = (near - start) / (end - start), least = 1e-6;
        if (part > least && part < 1 - least) {
            const Vec middle = from + part * (to - from);
            glRenderCylinder(brush, tube, from, middle, t0, t0 + part * (t1 - t0));
            return glRenderCylinder(brush, tube, middle, to, t0 + part * (t1 - t0), t1);
        }
    }
    const Ring first = ringAcross(from, to - from, t0);
    generateConicSegment(brush, tube, first, {to, first.cosine, first.sine, t1});
}

void generateBezierCubicCylinder(const Brush& brush, const Tube& tube, const Cubic& cubic, double t0, double t1)
{
    generateConicSegment(brush, tube, ringAcross(cubic[0], cubic[1] - cubic[0], t0),
                         ringAcross(cubic[3], cubic[3] - cubic[2], t1));
}

void glRenderBezierCubicCurve(const Brush& brush, const Tube& tube, const Cubic& cubic, double& along)
{
    for (const Cubic& piece : flatPieces(cubic)) {
        const double start = std::exchange(along, along + norm(piece[3] - piece[0]));
        generateBezierCubicCylinder(brush, tube, piece, start, along);
    }
}

bool generatePolylineSegment(const Brush& brush, const Tube& tube, const Vec& p0, const Vec& p1, const Vec& p2,
                             PolylineFrame& frame, bool last)
{
    const Vec incoming = p1 - p0, outgoing = p2 - p1, turn = cross(incoming, outgoing);
    const bool hasFrame = norm(frame.binormal) >= no_length;
    const auto carried = [&](const Vec& centre, double more) {
        return Ring{centre, frame.normal, frame.binormal, frame.along + more};
    };
    const bool repeated = norm(incoming) < no_length;
    if (repeated || norm(turn) < no_length) {
        const auto goStraight = [&](const Vec& from, const Vec& to) {
            const double way = norm(to - from);
            if (hasFrame && way >= no_length) generateConicSegment(brush, tube, carried(from, 0), carried(to, way));
            if (!hasFrame) glRenderCylinder(brush, tube, from, to, frame.along, frame.along + way);
            frame.along += way;
        };
        const bool turnsBack = dot(incoming, outgoing) < 0;
        if (turnsBack) goStraight(p0, p1);
        if (last) goStraight(turnsBack ? p1 : p0, p2);
        return repeated || turnsBack;
    }

    constexpr double smooth = 0.8; // the cosine of a turn that needs no joint
    const Vec binormal = unit(turn), before = unit(cross(incoming, binormal)), after = cross(unit(outgoing), binormal);
    const bool sharp = dot(before, after) <= smooth;
    const Ring start = hasFrame ? carried(p0, 0) : Ring{p0, before, binormal, frame.along};
    frame = {binormal, after, frame.along + norm(incoming)};
    const auto corner = [&](const Vec& normal) { return Ring{p1, normal, binormal, frame.along}; };
    generateConicSegment(brush, tube, start, corner(sharp ? before : after));
    if (sharp && reaches(brush, tube, p1, p1)) {
        const unsigned middle = addRing(brush, tube, corner(unit(before + after)));
        joinRings(brush, tube, addRing(brush, tube, corner(before)), middle);
        joinRings(brush, tube, middle, addRing(brush, tube, corner(after)));
    }
    if (last) generateConicSegment(brush, tube, carried(p1, 0), carried(p2, norm(outgoing)));
    return true;
}

} // namespace de
