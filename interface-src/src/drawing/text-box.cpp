// Painting and picking a text view. Its text is laid out and painted by the front end, and the box grows to hold it.

#include "gl.h"
#include "pick.h"
#include "sheet.h"
#include "views/elements.h"
#include "workspace.h"

using namespace names;

namespace de {

namespace {

struct TextBox {
    sDEObject* object;
    const DEGLRenderView& request;
    DETViewInfo info{};
    sTKHandle* text = nullptr;
    double scaleX = request.zoom * request.scaleX, scaleY = request.zoom * request.scaleY;

    // In the pixels of the context.
    double left() const { return std::floor(request.left + scaleX * info.values.x + 0.5); }
    double top() const { return std::floor(request.bottom + request.node->height - scaleY * info.values.y + 0.5); }
};

constexpr Rgba editing_colour{189, 206, 213, 255};

int wholePixels(double pixels)
{
    constexpr double most = 1e7;
    return pixels > 0 ? static_cast<int>(std::min(pixels, most) + 0.5) : 0;
}

// ---------------------------------------------------------------------------------------------- painting

struct Pixels {
    int across, down;
};

std::optional<Pixels> measure(sTKHandle* text, const DEFontInfo& font, double zoom, int width)
{
    Pixels lines{width, 0};
    const TextDevice ruler(TKCreateBitmapDevice(32, 32, nullptr));
    if (!ruler || TKSetFont(ruler.get(), &font, zoom, nullptr) < 0 ||
        TKGetTextBoundingRect(text, ruler.get(), &lines.across, &lines.down) < 0)
        return std::nullopt;
    return lines;
}

// As it is seen.
std::optional<Pixels> layOut(TextBox& box)
{
    const auto lines = [&] {
        return measure(box.text, box.info.defaultFont, box.request.zoom,
                       wholePixels(box.scaleX * box.info.values.width));
    };
    const std::optional<Pixels> whole = lines();
    const bool isOnPage = isA(box.request.node->object, page);
    if (!whole || !isOnPage ||
        !keepOnPage(box.info.values, whole->across / box.scaleX, box.request.node->width / box.scaleX))
        return whole;
    return lines();
}

std::optional<ImageQuad> fitToText(TextBox& box)
{
    DEWidgetValues place = box.info.values;
    const std::optional<Pixels> lines = layOut(box);
    if (!lines) return std::nullopt;
    const int across = std::max(lines->across, wholePixels(box.scaleX * box.info.values.width));

    // Pixels round differently at every zoom, and merely looking at a document must not change it.
    const auto update = [](double& stored, double seen, double scale) {
        if (std::fabs(seen - stored) > std::max(2 / scale, 0.06)) stored = seen;
    };
    const double before = place.height;
    update(place.width, std::max(across / box.scaleX, place.width), box.scaleX);
    update(place.height, lines->down / box.scaleY, box.scaleY);
    if (TKIsInEdit(box.text) > 0) {
        update(place.x, box.info.values.x, box.scaleX);
        // Nobody could see what is written below the end of the page.
        if (place.height > before)
            place.y = std::max(std::min(place.y, box.request.node->height / box.scaleY - place.height), 0.);
    }
    // The letters by which the calculator calls the values in the text go when it is closed.
    if (!isA(askObject(DEGetOwner(box.object), get_active_tool), expression_tool)) setRectangle(box.object, place);
    box.info.values.y = place.y;
    return ImageQuad{box.left(), box.top() - lines->down, double(across), double(lines->down)};
}

void addFrame(const TextBox& box, const ImageQuad& place, Canvas& canvas)
{
    const bool highlighted = !(box.request.flags & DE_RENDER_NO_HIGHLIGHT) && hasState(box.object, DEHighlighted);
    const bool selected = !(box.request.flags & DE_RENDER_NO_SELECTION) && hasState(box.object, DESelected);
    const bool isOnPaper = box.request.flags & DE_RENDER_NO_SELECTION;
    if (!isOnPaper && TKIsInEdit(box.text) > 0) {
        if (selected) canvas.frame(place.x, place.y, place.width, place.height, editing_colour, 2);
        return;
    }
    if (!highlighted && !selected && !box.info.frameColor) return;
    const Rgba colour = highlighted && selected ? Rgba{175, 208, 246, 255}
                        : highlighted           ? Rgba{204, 204, 204, 255}
                        : selected              ? Rgba{0, 0, 0, 255}
                                                : std::to_array(box.info.frameColorValue);
    if (colour[3]) canvas.frame(place.x, place.y, place.width, place.height, colour, highlighted && selected ? 2 : 1);
}

bool paintText(const TextBox& box, const ImageQuad& place, const DERectRef& shown)
{
    const TextDevice device(TKCreateBitmapDevice(shown.width, shown.height, box.info.backgroundColorValue));
    if (!device) return false;
    TKSetFont(device.get(), &box.info.defaultFont, box.request.zoom, nullptr);
    TKRenderText(box.text, device.get(), int(place.x - shown.x), int(shown.y + shown.height - box.top()), 0, 0,
                 int(place.width), int(place.height), Beat{DEGetTimeInMS() / 1000}.showsCursor());
    const ImageQuad whole{double(shown.x),
                          double(shown.y),
                          double(shown.width),
                          double(shown.height),
                          0,
                          {0, 0, shown.width, shown.height}};
    if (const std::optional<Image> image = imageOf(device)) gl::glDrawPixels(*image, shown, {&whole, 1});
    return true;
}

bool paint(TextBox& box)
{
    const std::optional<ImageQuad> place = fitToText(box);
    if (!place) return false;
    const std::optional<DERectRef> shown = place->partIn(box.request.viewport);
    if (box.request.flags & DE_RENDER_NO_TEXTS) {
        if (shown && box.info.backgroundColorValue[3]) gl::clear(*shown, std::to_array(box.info.backgroundColorValue));
    } else if (shown && !paintText(box, *place, *shown)) {
        return false;
    }
    Canvas canvas{box.request.viewport};
    addFrame(box, *place, canvas);
    gl::drawCanvas(canvas);
    return true;
}

// ---------------------------------------------------------------------------------------------- picking

bool isBlank(sTKHandle* text)
{
    std::wstring shown;
    TKGetTextElement(text, TKTextWithValues, 0, DEOutStreamToString(shown));
    return shown.empty();
}

void pick(const TextBox& box, DEPickVector& entries)
{
    const bool isEdited = TKIsInEdit(box.text) > 0;
    // Otherwise nobody sees how far the box reaches beside its words.
    const bool isSeen =
        isEdited || hasState(box.object, DESelected) || box.info.backgroundColorValue[3] || box.info.frameColorValue[3];
    // Pixels on either side of the edge, by which the box itself is taken. While a text is edited they make it wider.
    const int border = isEdited ? 5 : 3;
    DETextPicked picked{};
    DEProcessMessage(box.info.text, set_text_picked_element, &picked);
    const DERectRef& square = box.request.viewport;
    const double x = square.x + square.width / 2 - box.left(), y = box.top() - 1 - (square.y + square.height / 2);
    const double inside = std::min({x, y, wholePixels(box.scaleX * box.info.values.width) - 1 - x,
                                    wholePixels(box.scaleY * box.info.values.height) - 1 - y});
    if (!(inside >= -border)) return;
    const bool isOnElement =
        TKPickTextElement(box.text, int(x), int(y), &picked.item, &picked.facetId, &picked.elementId) > 0;
    if (inside < border || !isOnElement) {
        // Where nothing is written, what is seen there is meant.
        if (picked.elementId == TKNoWords && !isSeen && !isBlank(box.text)) return;
        return addEntry(entries, {DEPickText, 0, {box.object}, {}, 0, 0});
    }

    DEProcessMessage(box.info.text, set_text_picked_element, &picked);
    sDEObject* shown = DEGetAttributeElement(box.info.text, in_objects, picked.item);
    if (!shown) shown = DEGetMemberByID(DEGetOwner(box.object), picked.item);
    if (shown && (!picked.facetId || isA(shown, real) || isA(shown, expression)))
        addEntry(entries, {DEPickNamedObject, 0, {shown, box.object}, {}, 0, 0});
    if (shown && picked.facetId > 0) addEntry(entries, {DEPickFacet, 0, {shown, box.object}, {}, picked.facetId, 0});
    addEntry(entries, {DEPickText, 0, {box.object, shown, box.info.text}, {}, picked.facetId, picked.elementId});
}

} // namespace

bool keepOnPage(DEWidgetValues& box, double words, double pageWidth)
{
    if (box.x + box.width <= pageWidth) return false;
    box.x = std::max(std::min(box.x, pageWidth - words), 0.);
    box.width = std::min(box.width, pageWidth - box.x);
    return true;
}

double widthOfWords(sDEObject* object)
{
    const double width = rectangleOf(object)->width;
    DETViewInfo info{};
    sTKHandle* text = nullptr;
    DEObjectLayoutInWindow window{};
    window.object = DEGetOwner(object);
    if (DEProcessMessage(object, get_tview_info, &info) <= 0 ||
        DEProcessMessage(info.text, get_text_handle, &text) != 1 ||
        DEProcessMessage(window.object, get_object_layout_in_window, &window) != 1)
        return width;
    const std::optional<Pixels> lines =
        measure(text, info.defaultFont, window.zoom, wholePixels(width / window.scaleX));
    return lines ? std::min(lines->across * window.scaleX, width) : width;
}

bool renderTView(sDEObject* object, const DEGLRenderView& request)
{
    TextBox box{object, request};
    if (!request.node || DEProcessMessage(object, get_tview_info, &box.info) <= 0 ||
        DEProcessMessage(box.info.text, get_text_handle, &box.text) != 1)
        return false;
    // Without a front end there are no texts, and a box can only be picked.
    if (request.pickVector) {
        const std::optional<Pixels> lines = box.text ? layOut(box) : std::nullopt;
        if (lines) box.info.values.width = std::max(box.info.values.width, lines->across / box.scaleX);
        pick(box, *request.pickVector);
    }
    return request.pickVector || !box.text || paint(box);
}

} // namespace de
