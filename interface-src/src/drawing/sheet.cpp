#include "sheet.h"

#include "gl.h"
#include "shapes/shapes.h"

#include <cwchar>
#include <unordered_map>

namespace de {

namespace {

bool looksAlike(const Label& one, const Label& other)
{
    const Ink &a = one.ink, &b = other.ink;
    const bool sameFamily = a.font.family == b.font.family ||
                            (a.font.family && b.font.family && std::wcscmp(a.font.family, b.font.family) == 0);
    return sameFamily && a.font.pointSize == b.font.pointSize && a.font.style == b.font.style && a.zoom == b.zoom &&
           a.colour == b.colour && one.quad.x == other.quad.x && one.quad.y == other.quad.y;
}

// Rows of labels, each as high as its highest.
class Sheet {
  public:
    Sheet(const DERectRef& viewport, bool cursor) : viewport_(viewport), cursor_(cursor) {}

    // A hidden label shares the pixels of the visible one when it can.
    void add(const Label& label, gl::Depth depth)
    {
        constexpr int widest = 1024, highest = 1024;
        const std::optional<DERectRef> shown = label.quad.partIn(viewport_);
        if (!shown) return;
        auto known = latest_.find(label.ink.text);
        if (known == latest_.end() || !looksAlike(*cells_[known->second].label, label)) {
            // A text is painted in its whole width, or it would break its lines. What the window cuts off must not
            // fall on a neighbour.
            const bool isCut = shown->width < label.quad.width;
            if (isCut || x_ + shown->width > widest) beginRow();
            if (!x_ && y_ && y_ + shown->height > highest) draw();
            known = latest_.insert_or_assign(label.ink.text, cells_.size()).first;
            cells_.push_back({&label, *shown, x_, y_});
            x_ += shown->width;
            width_ = std::max(width_, x_);
            height_ = std::max(height_, y_ + shown->height);
            if (isCut) beginRow();
        }
        uses_.push_back({&label, known->second, depth});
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
    struct Use {
        const Label* label;
        size_t cell;
        gl::Depth depth;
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

    void show(const Image& image)
    {
        // The soft edges of letters mix with what is drawn before them, which must be what lies behind.
        std::ranges::stable_sort(uses_, std::greater{}, [](const Use& use) { return use.label->quad.depth; });
        std::vector<ImageQuad> behind, inFront;
        for (const Use& use : uses_) {
            const auto& [label, shown, x, y] = cells_[use.cell];
            const ImageQuad& own = use.label->quad;
            (use.depth == gl::Behind ? behind : inFront)
                .push_back({double(shown.x),
                            double(shown.y),
                            double(shown.width),
                            double(shown.height),
                            own.depth,
                            {x, height_ - y - shown.height, shown.width, shown.height},
                            own.opacity,
                            own.brightening});
        }
        gl::glDrawPixels(image, viewport_, behind, inFront);
    }

    DERectRef viewport_;
    bool cursor_;
    std::vector<Cell> cells_;
    std::vector<Use> uses_;
    std::unordered_map<sTKHandle*, size_t> latest_;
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
    canvas.depth = box.depth;
    canvas.frame(x + 1, y + 1, width - 2, height - 2, colour);
    if (!label.anchor) return;
    const Vec from{label.anchor->x, label.anchor->y, box.depth};
    Vec nearest{x, y, box.depth};
    for (const double across : {0.0, 0.5, 1.0})
        for (const double up : {0.0, 0.5, 1.0}) {
            const Vec candidate{x + across * width, y + up * height, box.depth};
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

void drawLabels(std::span<const Label> hidden, std::span<const Label> visible, const DERectRef& viewport, bool cursor)
{
    Sheet sheet(viewport, cursor);
    Canvas frames{viewport};
    for (const Label& label : hidden) sheet.add(label, gl::Behind);
    for (const Label& label : visible) {
        sheet.add(label, gl::InFront);
        if (label.framed) addFrame(label, frames);
    }
    sheet.draw();
    gl::drawCanvas(frames, gl::InFront);
}

} // namespace de
