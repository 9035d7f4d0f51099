// What is drawn in the pixels of the context, whose rows count upwards: frames, rules and images.
#pragma once

#include "drawing/shapes/mesh.h"

namespace de {

// The pixels of a rectangle that lie in the bounds. Its edges go to the nearest border between pixels, so that
// rectangles which touch neither overlap nor leave a gap.
inline std::optional<DERectRef> glIntersect2DBoxes(double x, double y, double width, double height,
                                                   const DERectRef& bounds)
{
    const double left = std::max<double>(std::floor(x + 0.5), bounds.x);
    const double bottom = std::max<double>(std::floor(y + 0.5), bounds.y);
    const double right = std::min(std::floor(x + width + 0.5), double(bounds.x) + bounds.width);
    const double top = std::min(std::floor(y + height + 0.5), double(bounds.y) + bounds.height);
    if (!(left < right && bottom < top)) return std::nullopt;
    return DERectRef{int(left), int(bottom), int(right - left), int(top - bottom)};
}

// Four bytes a pixel: red, green, blue, alpha.
struct Image {
    int width, height;
    const unsigned char* pixels;
};

// A part of an image, and where it is shown.
struct ImageQuad {
    double x, y, width, height;
    double depth = 0;   // from -1 to 1
    DERectRef source{}; // with a negative height for an image whose rows come from the top
    double opacity = 1;
    double brightening = 0; // from -0.5 to 0.5, added to every colour

    std::optional<DERectRef> partIn(const DERectRef& bounds) const
    {
        return glIntersect2DBoxes(x, y, width, height, bounds);
    }
};

// Collects areas of one colour each. Lines are thin rectangles, which are sharp whatever the context smooths.
struct Canvas {
    DERectRef bounds;
    Mesh mesh{};

    void fill(double x, double y, double width, double height, const Rgba& colour)
    {
        const std::optional<DERectRef> part = glIntersect2DBoxes(x, y, width, height, bounds);
        if (!part) return;
        const Brush brush{mesh, colour};
        const unsigned first = brush.nextCorner();
        for (const double row : {part->y, part->y + part->height})
            for (const double column : {part->x, part->x + part->width}) brush.corner({column, row, 0}, {});
        brush.grid(first, 2, 2);
    }
    // Around the rectangle, outside it.
    void frame(double x, double y, double width, double height, const Rgba& colour, double line = 1)
    {
        for (const double row : {y - line, y + height}) fill(x - line, row, width + 2 * line, line, colour);
        for (const double column : {x - line, x + width}) fill(column, y, line, height, colour);
    }
};

} // namespace de
