#include "sheet.h"

#include "gl.h"
#include "shapes/shapes.h"

namespace de {

namespace {

// In pixels. The outermost one stays clear.
int rimOf(const Label& label)
{
    constexpr double of_zoom = 1.5;
    return 1 + std::max(1, int(std::lround(of_zoom * label.ink.zoom)));
}

template <class Box> Box grownBy(int rim, Box box)
{
    box.x -= rim, box.y -= rim;
    box.width += 2 * rim, box.height += 2 * rim;
    return box;
}

// White around the dark letters of a part of the image, so that no line strikes them out.
void addRim(const Image& image, const DERectRef& part, int rim, std::vector<unsigned char>& rims)
{
    constexpr double strength = 0.85;
    const auto& [left, low, width, height] = part;
    const auto start = [&](int x, int y) { return 4 * (size_t(low + y) * image.width + left + x); };
    const int row = width + rim; // apart from the next one
    std::vector<unsigned char> cover(size_t(row) * height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const unsigned char* pixel = image.pixels + start(x, y);
            cover[y * row + x] = pixel[3] * (255 - (2 * pixel[0] + 5 * pixel[1] + pixel[2]) / 8) / 255;
        }
    const std::vector<int> toSides{1, row}, toCorners{1, row, row - 1, row + 1};
    for (int i = 1; i < rim; ++i) { // in turn, so that it gets round
        const std::vector<unsigned char> last = cover;
        for (const int way : i % 2 ? toSides : toCorners)
            for (size_t k = way; k + way < cover.size(); ++k)
                cover[k] = std::max({cover[k], last[k - way], last[k + way]});
    }
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            unsigned char* pixel = rims.data() + start(x, y);
            std::fill_n(pixel, 3, 255);
            pixel[3] = int(strength * cover[y * row + x] * (255 - image.pixels[start(x, y) + 3]) / 255);
        }
}

// Rows of labels, each as high as its highest.
class Sheet {
  public:
    Sheet(const DERectRef& viewport, bool cursor) : viewport_(viewport), cursor_(cursor) {}

    void add(const Label& label)
    {
        constexpr int widest = 1024, highest = 1024;
        const int rim = rimOf(label);
        const ImageQuad whole = grownBy(rim, label.quad);
        const std::optional<DERectRef> shown = whole.partIn(grownBy(rim, viewport_));
        if (!shown) return;
        // A text is painted in its whole width, or it would break its lines. What the window cuts off must not fall on
        // a neighbour.
        const bool isCut = shown->width < whole.width;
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
        std::vector<unsigned char> white(4 * size_t(image.width) * image.height);
        std::vector<ImageQuad> rims, letters;
        for (const auto& [label, shown, x, y] : cells_) {
            ImageQuad quad{double(shown.x), double(shown.y), double(shown.width), double(shown.height)};
            quad.source = {x, height_ - y - shown.height, shown.width, shown.height};
            quad.opacity = label->quad.opacity;
            addRim(image, quad.source, rimOf(*label), white);
            rims.push_back(quad);
            quad.brightening = label->quad.brightening;
            letters.push_back(quad);
        }
        gl::glDrawPixels({image.width, image.height, white.data()}, viewport_, rims);
        gl::glDrawPixels(image, viewport_, letters);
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
