#include "sheet.h"

#include "gl.h"
#include "shapes/shapes.h"

namespace de {

namespace {

// Rows of labels, each as high as its highest.
class Sheet {
  public:
    Sheet(const DERectRef& viewport, bool cursor) : viewport_(viewport), cursor_(cursor) {}

    void add(const Label& label)
    {
        constexpr int widest = 1024, highest = 1024;
        const std::optional<DERectRef> shown = label.quad.partIn(viewport_);
        if (!shown) return;
        // A text is painted in its whole width, or it would break its lines. What the window cuts off must not fall on
        // a neighbour.
        const bool isCut = shown->width < label.quad.width;
        if (isCut || x_ + shown->width > widest) beginRow();
        if (!x_ && y_ && y_ + shown->height > highest) draw();
        cells_.push_back({&label, *shown, x_, y_});
        x_ += shown->width;
        width_ = std::max(width_, x_);
        height_ = std::max(height_, y_ + shown->height);
        if (isCut) beginRow();
    }

    // Paints and shows what has been added, and begins anew.
    void draw()
    {
        constexpr Rgba clear{255, 255, 255, 0};
        const TextDevice device(cells_.empty() ? nullptr : TKCreateBitmapDevice(width_, height_, clear.data()));
        if (device) {
            for (const Cell& cell : cells_) paint(cell, device);
            if (const std::optional<Image> image = imageOf(device)) show(*image);
        }
        *this = Sheet(viewport_, cursor_);
    }

  private:
    struct Cell {
        const Label* label;
        DERectRef shown; // in the window
        int x, y;        // on the sheet, from its top
    };

    void beginRow()
    {
        x_ = 0;
        y_ = height_;
    }

    void paint(const Cell& cell, const TextDevice& device) const
    {
        const auto& [text, font, zoom, colour] = cell.label->ink;
        const ImageQuad& whole = cell.label->quad;
        const DERectRef& shown = cell.shown;
        TKSetFont(device.get(), &font, zoom, colour.data());
        const int left = cell.x + int(whole.x - shown.x);
        TKRenderText(text, device.get(), left, cell.y + int(shown.y + shown.height - (whole.y + whole.height)), left,
                     cell.y, int(whole.width), shown.height, cursor_);
    }

    void show(const Image& image) const
    {
        std::vector<ImageQuad> quads;
        for (const auto& [label, shown, x, y] : cells_)
            quads.push_back({double(shown.x),
                             double(shown.y),
                             double(shown.width),
                             double(shown.height),
                             0,
                             {x, height_ - y - shown.height, shown.width, shown.height},
                             label->quad.opacity,
                             label->quad.brightening});
        gl::glDrawPixels(image, viewport_, quads);
    }

    DERectRef viewport_;
    bool cursor_;
    std::vector<Cell> cells_;
    int x_ = 0, y_ = 0, width_ = 0, height_ = 0;
};

// A line leads from the anchor to the nearest corner or middle of a side.
void addFrame(const Label& label, Canvas& canvas)
{
    constexpr double margin = 2;
    const ImageQuad& box = label.quad;
    const Rgba colour{label.ink.colour[0], label.ink.colour[1], label.ink.colour[2], 255};
    const double x = box.x - margin, y = box.y - margin, width = box.width + 2 * margin,
                 height = box.height + 2 * margin;
    canvas.frame(x + 1, y + 1, width - 2, height - 2, colour);
    if (!label.anchor) return;
    const Vec from{label.anchor->x, label.anchor->y, 0};
    Vec nearest{x, y, 0};
    for (const double across : {0.0, 0.5, 1.0})
        for (const double up : {0.0, 0.5, 1.0}) {
            const Vec candidate{x + across * width, y + up * height, 0};
            if ((across != 0.5 || up != 0.5) && norm(candidate - from) < norm(nearest - from)) nearest = candidate;
        }
    glRender2DSegment({canvas.mesh, colour}, from, nearest, 0.5, 1);
}

} // namespace

std::optional<Image> imageOf(const TextDevice& device)
{
    int width = 0, height = 0;
    unsigned char* pixels = nullptr;
    if (TKGetBitmap(device.get(), &width, &height, &pixels) != 1 || !pixels) return std::nullopt;
    return Image{width, height, pixels};
}

void drawLabels(std::vector<const Label*> labels, const DERectRef& viewport, bool cursor)
{
    // The soft edges of letters mix with what is drawn before them, which must be what lies behind.
    std::ranges::stable_sort(labels, std::greater{}, [](const Label* label) { return label->quad.depth; });
    Sheet sheet(viewport, cursor);
    Canvas frames{viewport};
    for (const Label* label : labels) {
        sheet.add(*label);
        if (label->framed) addFrame(*label, frames);
    }
    sheet.draw();
    gl::drawCanvas(frames);
}

} // namespace de
