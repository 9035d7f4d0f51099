// A print job. Paper has more pixels than a framebuffer, so the workspace is drawn in square tiles, down each column
// and then to the right. Every tile is drawn several times too large and averaged down, which smooths its edges.

#include "document/document.h"
#include "drawing/gl.h"
#include "drawing/workspace.h"
#include "zyvde-commands.h"

#include <cmath>

using namespace names;

namespace de {

namespace {

constexpr double screen_pixels_per_cm = 96 / 2.54;
constexpr int channels = 4;
constexpr int largest_tile = 1 << 14;

struct DestroyBoxes {
    void operator()(DEBoxHierarchy* root) const { DEDestroyBoxHierarchy(root); }
};

// All sizes are in drawn pixels, of which `oversampling` make one of the output.
struct DEPrintContext {
    DEPrintInit init{};
    DEDocumentWorkspaceLayout layout{};
    std::unique_ptr<DEBoxHierarchy, DestroyBoxes> boxes;
    DERenderDocumentWorkspace request{};
    int state = DEPrintFailed;

    int tileSize = 0, oversampling = 1;
    int printX = 0, printY = 0, printWidth = 0, printHeight = 0;
    int tilesX = 0, tilesY = 0, tilesDone = 0;
    std::vector<unsigned char> tilePixels;
    std::vector<std::uint32_t> outputPixels;
    sDEObject* bitmap = nullptr;

    int outputWidth() const { return printWidth / oversampling; }
    int outputHeight() const { return printHeight / oversampling; }
};

// ---------------------------------------------------------------------------------------------- starting

// The drawn length of what is asked for along one axis: whole pixels of the output, and none beyond the workspace.
int printedLength(int start, int length, double workspace, int oversampling)
{
    constexpr double longest = 1 << 24;
    if (!(workspace < longest)) return 0;
    const int left = static_cast<int>(std::lround(workspace)) / oversampling - start;
    return std::max(length > 0 ? std::min(length, left) : left, 0) * oversampling;
}

int start(DEPrintContext& job, const DEPrintInit& init)
{
    if (!init.layout || init.oversampling < 1 || init.tileSize < init.oversampling || init.tileSize > largest_tile)
        return -1;
    const int factor = init.oversampling;
    job.init = init;
    job.oversampling = factor;
    job.tileSize = init.tileSize / factor * factor;

    DEDocumentWorkspaceLayout& layout = job.layout = *init.layout;
    for (double* size : {&layout.resolutionX, &layout.resolutionY, &layout.width, &layout.height}) *size *= factor;
    layout.root = nullptr;
    if (Document* document = documentOf(init.document)) document->settle();
    DEProcessTasks(0);
    const int laidOut = DEProcessMessage(init.document, get_document_workspace_layout, &layout);
    job.boxes.reset(layout.root);
    if (laidOut < 0 || !layout.root) return 1;

    DERenderDocumentWorkspace& request = job.request;
    request.node = layout.root;
    request.scaleX = request.scaleY = screen_pixels_per_cm;
    request.zoom = layout.scale * layout.resolutionX / screen_pixels_per_cm;
    request.clipWidth = request.clipHeight = request.windowHeight = job.tileSize;
    request.flags = init.renderFlags | DE_RENDER_NO_GRID | DE_RENDER_WHITE_PAGES | DE_RENDER_NO_ACTIVE_PAGE |
                    DE_RENDER_NO_HIGHLIGHT | DE_RENDER_NO_SELECTION | DE_RENDER_NO_LOCKS;
    // The only frame left to draw would tell which view happens to be the active one.
    request.flags |= DE_RENDER_NO_FRAMES;
    if (init.textDevice) request.flags |= DE_RENDER_NO_TEXTS;

    job.printX = init.x * factor;
    job.printY = init.y * factor;
    job.printWidth = printedLength(init.x, init.width, layout.root->width, factor);
    job.printHeight = printedLength(init.y, init.height, layout.root->height, factor);
    job.tilesX = (job.printWidth + job.tileSize - 1) / job.tileSize;
    job.tilesY = (job.printHeight + job.tileSize - 1) / job.tileSize;
    if (job.tilesX && job.tilesY) job.state = DEPrintRunning;
    return 1;
}

// ---------------------------------------------------------------------------------------------- tiles

// The mean of each block of pixels. The bottom row comes first.
void downSample(DEPrintContext& job, int width, int height)
{
    const int factor = job.oversampling;
    const unsigned samples = factor * factor;
    const size_t rowSize = static_cast<size_t>(width) * factor * channels;
    job.outputPixels.resize(static_cast<size_t>(width) * height);
    for (int row = 0; row < height; ++row) {
        std::uint32_t* out = &job.outputPixels[static_cast<size_t>(job.init.flipRows ? height - 1 - row : row) * width];
        for (int column = 0; column < width; ++column) {
            const unsigned char* line = &job.tilePixels[(row * rowSize + column * channels) * factor];
            unsigned sum[channels] = {};
            for (int down = 0; down < factor; ++down, line += rowSize)
                for (int i = 0; i < factor * channels; i += channels)
                    for (int channel = 0; channel < channels; ++channel) sum[channel] += line[i + channel];
            out[column] = sum[3] / samples << 24 | sum[0] / samples << 16 | sum[1] / samples << 8 | sum[2] / samples;
        }
    }
}

int renderNextBlock(DEPrintContext& job, DEPrintTile& tile)
{
    tile = {};
    if (job.state != DEPrintRunning) return job.state;
    const int left = job.tilesDone / job.tilesY * job.tileSize, top = job.tilesDone % job.tilesY * job.tileSize;
    job.request.originX = -(left + job.printX);
    job.request.originY = -(top + job.printY);

    gl::clearAll(std::to_array(job.init.clearColor));
    // A view that can't be drawn leaves its paper white, and nobody wants to do without the rest for it.
    DEProcessMessage(job.init.document, glrender_document_workspace, &job.request);

    const int width = std::min(job.tileSize, job.printWidth - left);
    const int height = std::min(job.tileSize, job.printHeight - top);
    job.tilePixels.resize(static_cast<size_t>(width) * height * channels);
    gl::readPixels({0, job.tileSize - height, width, height}, job.tilePixels.data());
    const int factor = job.oversampling;
    downSample(job, width / factor, height / factor);
    tile = {job.outputPixels.data(), width / factor, height / factor, left / factor, top / factor};

    if (++job.tilesDone == job.tilesX * job.tilesY) job.state = DEPrintDone;
    return job.state;
}

// ---------------------------------------------------------------------------------------------- bitmaps

int renderBitmapNextBlock(DEPrintContext& job)
{
    DEBitmapInfo target{};
    if (DEProcessMessage(job.bitmap, get_bitmap_info, &target) != 1 || !target.pixels ||
        target.width != job.outputWidth() || target.height != job.outputHeight())
        return job.state == DEPrintRunning ? job.state = DEPrintFailed : job.state;
    DEPrintTile tile;
    renderNextBlock(job, tile);
    for (int row = 0; row < tile.height; ++row) {
        unsigned char* out = target.pixels + (static_cast<size_t>(tile.y + row) * target.width + tile.x) * channels;
        for (const std::uint32_t pixel : std::span(tile.pixels + row * tile.width, tile.width))
            for (const int shift : {16, 8, 0, 24}) *out++ = static_cast<unsigned char>(pixel >> shift);
    }
    return job.state;
}

int renderBitmap(DEPrintContext& job, const DEPrintBitmap& request)
{
    if (job.state != DEPrintRunning || job.tilesDone) return -1;
    const auto perMetre = [&](double perCm) { return static_cast<int>(std::lround(perCm * 100 / job.oversampling)); };
    DEBitmapInfo size{job.outputWidth(), job.outputHeight(), perMetre(job.layout.resolutionX),
                      perMetre(job.layout.resolutionY), nullptr};
    if (DEProcessMessage(request.bitmap, set_bitmap_info, &size) != 1) return job.state = DEPrintFailed;
    job.bitmap = request.bitmap;
    job.init.flipRows = true;
    while (renderBitmapNextBlock(job) == DEPrintRunning && !request.singleStep) {}
    return job.state;
}

// ---------------------------------------------------------------------------------------------- texts

void printTextsOf(const DEPrintContext& job, const DEBoxHierarchy& paper)
{
    const double scaleX = job.layout.scale * job.layout.resolutionX, scaleY = job.layout.scale * job.layout.resolutionY;
    for (sDEObject* box : elementsOf(paper.object, views)) {
        DETViewInfo info{};
        if (!isA(box, tview) || DEProcessMessage(box, get_tview_info, &info) <= 0) continue;
        sTKHandle* handle = getTextHandle(info.text);
        if (!handle) continue;
        TKSetFont(job.init.textDevice, &info.defaultFont, job.layout.scale, nullptr);
        int across = static_cast<int>(std::lround(scaleX * info.values.width)), down = 0;
        TKGetTextBoundingRect(handle, job.init.textDevice, &across, &down);
        keepOnPage(info.values, across / scaleX, paper.width / scaleX);
        const int left = static_cast<int>(paper.x + scaleX * info.values.x);
        const int top = static_cast<int>(paper.y + scaleY * info.values.y);
        TKRenderText(handle, job.init.textDevice, left, top, left, top,
                     static_cast<int>(std::lround(scaleX * info.values.width)),
                     static_cast<int>(std::lround(scaleY * info.values.height)), false);
    }
}

int printTexts(const DEPrintContext& job)
{
    if (!job.boxes || !job.init.textDevice) return -1;
    for (const DEBoxHierarchy* box = job.boxes->firstChild; box; box = box->nextSibling)
        if (isA(box->object, page)) printTextsOf(job, *box);
    return 1;
}

const Class<DEPrintContext> print_class{
    .id = print,
    .birth = DENoSerialize, // a member of the document that it prints
    .messages = {{notify_creation, start},
                 {get_print_state,
                  [](const DEPrintContext& job, DEPrintState& out) {
                      out = {job.tilesX * job.tilesY, job.tilesDone, job.state};
                      return 0;
                  }},
                 {print_next_tile,
                  [](DEPrintContext& job, DEPrintTile* tile) {
                      return tile ? renderNextBlock(job, *tile) : renderBitmapNextBlock(job);
                  }},
                 {print_to_bitmap, renderBitmap},
                 {print_text, printTexts}},
};

} // namespace

DE_REGISTRATION(Print, print_class)

} // namespace de
