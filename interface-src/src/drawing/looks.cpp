/*
 * Turns the attributes and state bits of an object into the size, colour and pattern of its
 * points, curves or surfaces, and computes the texels of those patterns. addDefaults has to run on
 * the values first, because lookOf reads them without looking at the mask. lookOf then chooses a
 * function by class; points and curves share lineLook, while surfaces go their own way. A look
 * names its pattern by number and patternTexel interprets the same number, so both depend on the
 * order of Pattern. Nothing is remembered between calls: all movement comes from the Beat in the
 * Coat.
 */
#include "looks.h"

#include "zyvde-document.h"

#include <numbers>

namespace de {

namespace {

// Both states look the same, except that curveLook widens a curve for DESelected alone.
constexpr unsigned marked = DESelected | DEConstInput;

// ---------------------------------------------------------------------------------------------- patterns

bool isCovered(int pattern, int s, int t)
{
    // Expects s and t from 0 to 127. Adding the pattern size keeps the remainder from going
    // negative: s = 0, t = 127 gives 1.
    const int fromMiddle = (s - 64) * (s - 64) + (t - 64) * (t - 64), diagonal = (s - t + pattern_size) % 64;
    switch (pattern) {
    case Dots: return s % 32 < 8;
    case Dashes: return s % 64 < 32;
    // A dash in the middle and a dot that wraps around the border: texels 124 to 127 and 0 to 4
    // join when the pattern repeats.
    case DashDots: return std::abs(s - 64) < 32 || std::abs(s - 64) >= 60;
    case Marks:
    case Marks + 1: return s < 16;
    case SurfacePatterns: return fromMiddle < 16 * 16;
    case SurfacePatterns + 1: return fromMiddle < 32 * 32;
    case SurfacePatterns + 2: return fromMiddle >= 16 * 16;
    case SurfacePatterns + 3: return fromMiddle >= 32 * 32;
    case SurfacePatterns + 4: return diagonal < 8;
    case SurfacePatterns + 5: return diagonal < 32;
    // Plain patterns are covered throughout. The highlighted and selected solids are not, so apart
    // from their diamonds they stay transparent.
    default: return pattern < HighlightedSolid;
    }
}

int curvePattern(int style)
{
    return style == DEDashCurve ? Dashes : style == DEDotCurve ? Dots : style == DEDashDotCurve ? DashDots : SolidCurve;
}

int surfacePattern(int style, unsigned stateBits)
{
    // The offset of the style carries over to the pattern: DESmallHatchSurface is 6, so it gives
    // SurfacePatterns + 4, the narrow diagonal. A highlight doesn't change the pattern here, and
    // on a solid surface a mark wins over it.
    if (style >= DESmallDotSurface && style <= DELargeHatchSurface)
        return (stateBits & marked ? SelectedPatterns : SurfacePatterns) + style - DESmallDotSurface;
    return stateBits & marked ? SelectedSolid : stateBits & DEHighlighted ? HighlightedSolid : SolidSurface;
}

// ---------------------------------------------------------------------------------------------- the three classes

// What is selected or pointed at gets about twice as bright. Would that be lost in the ground, it gets half as bright.
bool needsShade(const Rgba& colour, const Rgba& ground)
{
    const auto contrast = [&](double brightness) {
        constexpr double sensitivity[] = {0.3, 0.59, 0.11}; // of the eye
        double sum = 0;
        for (int i = 0; i < 3; ++i)
            sum += sensitivity[i] * std::fabs(std::min(brightness * colour[i], 255.0) - ground[i]);
        return sum;
    };
    constexpr double plain = 50;
    // Light grey 204 on white: doubled it is capped at 255, contrast 0, while halved it has 153,
    // so it is shaded. Grey 20 on black has 40 doubled but 10 halved, and stays bright.
    return contrast(2) < plain && contrast(2) < contrast(0.5);
}

Look lineLook(const Coat& coat, int style, double size, const DEColorList& colours, int pattern)
{
    constexpr unsigned char faded = 64;
    Look look{style,
              size * coat.swelling(),
              std::to_array(colours.colors[0]),
              {pattern, coat.isHalfTone(), bool(coat.stateBits & DEHighlighted), bool(coat.stateBits & marked)}};
    if (coat.hiddenParts) look.colour[3] = faded;
    if (coat.stateBits & (DEHighlighted | marked) && needsShade(look.colour, coat.ground)) {
        for (int i = 0; i < 3; ++i) look.colour[i] /= 2;
        // The lights must go off along with the halving, or they would work against the shade.
        look.finish.highlightLight = look.finish.selectionLight = false;
    }
    return look;
}

Look pointLook(const Coat& coat)
{
    Look look = lineLook(coat, coat.values.pointStyle, coat.values.pointSize, coat.values.pointColor, SolidCurve);
    // The highlight wins over a mark. A size of 0.1 swings between 0.12 and 0.16 when highlighted,
    // and between 0.124 and 0.13 when marked; the constant part lets tiny points grow visibly too.
    if (coat.stateBits & DEHighlighted)
        look.size = look.size * (1 + 0.4 * coat.beat.ofHighlight()) + 0.02;
    else if (coat.stateBits & marked)
        look.size = look.size * (1 + 0.2 * coat.beat.ofSelection()) + 0.01;
    return look;
}

Look curveLook(const Coat& coat)
{
    const DEGraphicAttributesValues& values = coat.values;
    Look look =
        lineLook(coat, values.curveStyle, values.curveRadius, values.curveColor1, curvePattern(values.curveStyle));
    // The glow alone doesn't show on a thin or a black line.
    if (coat.stateBits & DESelected) look.size += 0.015;
    return look;
}

Look surfaceLook(const Coat& coat, int id)
{
    const DEGraphicAttributesValues& values = coat.values;
    // At least 1, so that the remainder below never divides by zero. Adding count there wraps
    // negative ids: with three colours -1 takes colour 2.
    const int count = std::max(values.surfaceColor1.count, 1);
    Look look{values.surfaceStyle,
              std::max(values.surfaceThickness, 0.0) * coat.swelling(),
              std::to_array(values.surfaceColor1.colors[(id % count + count) % count]),
              {surfacePattern(values.surfaceStyle, coat.stateBits), coat.isHalfTone()}};
    // The pattern of a highlighted surface trembles along a figure of eight.
    if (coat.stateBits & DEHighlighted) {
        // Two rounds a second, with a shift of at most 0.025 either way.
        const double angle = 4 * std::numbers::pi * coat.beat.seconds;
        look.textureShift = {0.025 * std::cos(angle), 0.025 * std::sin(2 * angle)};
    }
    return look;
}

} // namespace

Rgba patternTexel(int pattern, int s, int t)
{
    if (pattern == GrayedCurve) return {128, 128, 128, 255};
    // Four diamonds in a tile, coloured like a chessboard: the one around (32, 32) is even, the
    // one around (96, 32) odd. The selected patterns pass here too, so their diamonds also cover
    // the holes.
    if (pattern >= HighlightedSolid && std::abs(s % 64 - 32) + std::abs(t % 64 - 32) <= 7) {
        const bool odd = (s / 64 + t / 64) % 2;
        if (pattern == HighlightedSolid) return odd ? Rgba{128, 128, 128, 255} : Rgba{255, 255, 255, 255};
        return odd ? Rgba{102, 102, 255, 255} : Rgba{255, 255, 102, 255};
    }
    // Selected patterns have the shapes of the ordinary ones, eight numbers lower: 18 becomes 10.
    if (pattern >= SelectedPatterns) pattern -= SelectedPatterns - SurfacePatterns;
    return {255, 255, 255, static_cast<unsigned char>(isCovered(pattern, s, t) ? 255 : 0)};
}

double Coat::swelling() const
{
    return stateBits & DEPulsing ? 1 + beat.pulse : 1;
}

void addDefaults(DEGraphicAttributesValues& values)
{
    // The type comes from the field alone, so a braced list will do as the usual value. The mask
    // stays as it is.
    const auto offer = [&]<class Value>(unsigned bit, Value& value, std::type_identity_t<Value> usual) {
        if (!(values.mask & bit)) value = usual;
    };
    offer(DELayer, values.layer, 1);
    offer(DEPointStyle, values.pointStyle, DECubePoint);
    offer(DEPointSize, values.pointSize, 0.1);
    offer(DEPointColor, values.pointColor, {{{204, 0, 0, 255}}, 1});
    offer(DECurveStyle, values.curveStyle, DESolidCurve);
    offer(DECurveRadius, values.curveRadius, 0.06);
    offer(DECurveColor1, values.curveColor1, {{{153, 187, 153, 255}}, 1});
    // This is 0, so lookOf returns nothing for surfaces whose style was left open.
    offer(DESurfaceStyle, values.surfaceStyle, DENoSurface);
    offer(DESurfaceThickness, values.surfaceThickness, 0.02);
    offer(DESurfaceColor1, values.surfaceColor1, {{{102, 102, 204, 255}}, 1});
    if (!(values.mask & DELabelColor)) std::ranges::copy(Rgba{0, 0, 0, 255}, values.labelColor);
}

std::optional<Look> lookOf(PrimitiveClass primitive, const Coat& coat, int id)
{
    const Look look = primitive == PointClass     ? pointLook(coat)
                      : primitive == SurfaceClass ? surfaceLook(coat, id)
                                                  : curveLook(coat);
    // A point with a transparent colour still gets a look, unlike a surface. Style 0 means none in
    // all three enumerations, which lets one test serve them all.
    const bool isClear = primitive != PointClass && look.colour[3] == 0;
    if (look.style == 0 || isClear) return std::nullopt;
    return look;
}

} // namespace de
