// What the attributes and the state of an object make of its points, curves and surfaces.
#pragma once

#include "drawing/shapes/mesh.h"

namespace de {

// The values of the named styles.
enum DEPointStyles { DENoPoint, DESpherePoint, DECubePoint, DEDiamondPoint };
enum DECurveStyles { DENoCurve, DESolidCurve, DEDashCurve, DEDotCurve, DEDashDotCurve };
enum DESurfaceStyles {
    DENoSurface,
    DESolidSurface,
    DESmallDotSurface,
    DELargeDotSurface,
    DESmallHatchSurface = 6,
    DELargeHatchSurface
};

// ---------------------------------------------------------------------------------------------- patterns

// Dots, holes and hatches come small and large, in the order of the surface styles.
enum Pattern {
    SolidCurve,
    Dots,
    Dashes,
    DashDots,
    Marks,
    GrayedCurve = 6,
    SolidSurface,
    SurfacePatterns,
    HighlightedSolid = 14,
    SelectedSolid,
    SelectedPatterns,
    pattern_count = 22
};

// A pattern repeats after so many texels; those of curves are the same in every row. Where it is transparent the
// surface has a hole, unless the pattern is only painted on.
inline constexpr int pattern_size = 128;
DE_EXPORT Rgba patternTexel(int pattern, int s, int t);
constexpr bool isPaintedOn(int pattern)
{
    return (pattern >= Marks && pattern <= GrayedCurve) || pattern == HighlightedSolid || pattern == SelectedSolid;
}
constexpr bool isPlain(int pattern)
{
    return pattern == SolidCurve || pattern == SolidSurface;
}

// ---------------------------------------------------------------------------------------------- time

// What moves by itself in one frame.
struct Beat {
    double seconds = 0;
    double pulse = 0; // from 0 to 1: how far new objects have swollen

    // From 0 up to 1 and back, so many times a second.
    double triangularBeat(double speed) const { return 1 - std::fabs(1 - 2 * std::fmod(speed * seconds, 1.0)); }
    double ofHighlight() const { return triangularBeat(2); }
    // Never near zero: a window at rest keeps its last frame, and a selection must show in that too.
    double ofSelection() const { return 0.7 + 0.3 * triangularBeat(0.5); }
    bool showsCursor() const { return std::fmod(seconds, 1.0) > 0.5; }
};

// ---------------------------------------------------------------------------------------------- looks

// All that triangles must have in common to be drawn together.
struct Finish {
    int pattern = SolidCurve;
    bool halfTone = false; // for objects of a hidden layer
    bool highlightLight = false, selectionLight = false;
    bool isGround = false; // which covers other labels than the figure does
    bool operator==(const Finish&) const = default;
};

enum PrimitiveClass { PointClass, CurveClass, SurfaceClass };

// An object as one of the passes sees it.
struct Coat {
    const DEGraphicAttributesValues& values; // complete: see addDefaults
    unsigned stateBits;
    bool hiddenParts;
    const Beat& beat;
    const Rgba& ground; // the colour of the view

    bool isHalfTone() const { return !(values.layer & 1); }
    double swelling() const;
};

struct Look {
    int style;
    double size; // of a marker; the radius of a tube; the thickness of a surface
    Rgba colour;
    Finish finish;
    std::array<double, 2> textureShift{};
};

// Fills in what the object and its styles leave open.
DE_EXPORT void addDefaults(DEGraphicAttributesValues& values);

// Nothing for a style that shows nothing. `id` chooses among the colours of a surface.
DE_EXPORT std::optional<Look> lookOf(PrimitiveClass primitive, const Coat& coat, int id);

} // namespace de
