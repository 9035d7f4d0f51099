// The walk through the boxes of a layout. A box is painted, then its frame, its children and, for a page, its widgets;
// a pick takes the widgets before the children, the topmost first.
//
// A view draws into the part of its box that is asked for, with the projection of the whole box, so that a window, a
// tile of a print and the square around the pointer all see the same picture.

#include "workspace.h"

#include "gl.h"
#include "zyvde-objects.h"

#include <utility>

using namespace names;

namespace de {

namespace {

constexpr Rgba black{0, 0, 0, 255};

// A box in the pixels of the context.
struct Place {
    DEBoxHierarchy* box;
    double left, bottom;
    double top; // in the window, whose rows count downwards
    std::optional<DERectRef> shown;
};

// What is left of a rectangle when a part of it is taken away: the rows below and above, and the sides between them.
void addRest(const DERectRef& whole, const DERectRef& part, std::vector<DERectRef>& rest)
{
    const int right = part.x + part.width, top = part.y + part.height;
    for (const DERectRef& piece : {DERectRef{whole.x, whole.y, whole.width, part.y - whole.y},
                                   {whole.x, top, whole.width, whole.y + whole.height - top},
                                   {whole.x, part.y, part.x - whole.x, part.height},
                                   {right, part.y, whole.x + whole.width - right, part.height}})
        if (piece.width > 0 && piece.height > 0) rest.push_back(piece);
}

class Walk {
  public:
    explicit Walk(const DERenderDocumentWorkspace& request)
        : request_(request),
          clip_{request.clipX, request.windowHeight - request.clipY - request.clipHeight, request.clipWidth,
                request.clipHeight}
    {
    }

    bool visit(DEBoxHierarchy* first, double originX, double originY) const
    {
        bool drawn = true;
        for (DEBoxHierarchy* box = first; box; box = box->nextSibling) {
            if (request_.pickVector && hasState(box->object, DENoPicking)) continue;
            const double x = originX + box->x, y = originY + box->y;
            const Place place = placeOf(box, x, y, clip_);
            if (request_.pickVector) {
                drawn &= visitWidgets(place);
                if (isA(box->object, view) && !hasState(box->object, DESelected)) drawn &= send(box->object, place);
                drawn &= visit(box->firstChild, x, y);
            } else {
                drawn &= paint(place);
                drawn &= visit(box->firstChild, x, y);
                drawn &= visitWidgets(place);
            }
        }
        return drawn;
    }

  private:
    bool wants(unsigned noFlag) const { return !(request_.flags & noFlag); }

    Place placeOf(DEBoxHierarchy* box, double x, double y, const DERectRef& bounds) const
    {
        const double bottom = request_.windowHeight - y - box->height;
        return {box, x, bottom, y, glIntersect2DBoxes(x, bottom, box->width, box->height, bounds)};
    }

    // A 3D view covers most of a window, and paper and grid beneath it would take a quarter of a frame's time.
    std::vector<DERectRef> uncoveredParts(const Place& sheet) const
    {
        if (!sheet.shown) return {};
        std::vector<DERectRef> parts{*sheet.shown};
        for (DEBoxHierarchy* box = sheet.box->firstChild; box; box = box->nextSibling) {
            if (!isA(box->object, gview3) || !canRenderGView3(box->object)) continue;
            for (const DERectRef& part : std::exchange(parts, {}))
                if (const auto covered = placeOf(box, sheet.left + box->x, sheet.top + box->y, part).shown)
                    addRest(part, *covered, parts);
                else
                    parts.push_back(part);
        }
        return parts;
    }

    // A pick keeps its whole square also at the edge of a view, since its ray goes through the middle.
    bool send(sDEObject* element, const Place& place) const
    {
        if (!place.shown) return true;
        DEGLRenderView request{place.box,
                               request_.scaleX,
                               request_.scaleY,
                               request_.zoom,
                               request_.pickVector,
                               request_.flags,
                               request_.pickVector ? clip_ : *place.shown,
                               place.left - request_.viewportOffsetX,
                               place.bottom - request_.viewportOffsetY};
        return DEProcessMessage(element, glrender_view, &request) >= 0;
    }

    bool visitWidgets(const Place& place) const
    {
        sDEObject* object = place.box->object;
        const int count = isA(object, page) ? DEGetAttributeSize(object, views) : 0;
        bool drawn = count >= 0;
        for (int i = 0; i < count; ++i)
            if (sDEObject* element =
                    DELookupAttributeElement(object, views, request_.pickVector ? count - 1 - i : i, 0, widget))
                drawn &= send(element, place);
        return drawn;
    }

    bool paint(const Place& place) const
    {
        sDEObject* object = place.box->object;
        Canvas canvas{clip_};
        bool drawn = true;
        if (isA(object, page)) {
            drawn = paintPage(place, canvas);
        } else if (isA(object, view)) {
            drawn = send(object, place);
            addViewFrame(place, canvas);
        } else if (isA(object, size_handle) && wants(DE_RENDER_NO_SELECTION)) {
            canvas.fill(place.left, place.bottom, place.box->width, place.box->height,
                        handleColour(DEGetOwner(object)));
        }
        gl::drawCanvas(canvas);
        return drawn;
    }

    bool paintPage(const Place& place, Canvas& canvas) const
    {
        sDEObject* object = place.box->object;
        DEPageInfo info{};
        if (DEProcessMessage(object, get_page_info, &info) < 0) return false;
        for (const DERectRef& part : uncoveredParts(place)) {
            gl::clear(part, wants(DE_RENDER_WHITE_PAGES) ? Rgba{255, 255, 245, 255} : Rgba{255, 255, 255, 255});
            if (wants(DE_RENDER_NO_GRID)) addGrid(place, part, info, canvas);
        }
        if (wants(DE_RENDER_NO_FRAMES | DE_RENDER_NO_ACTIVE_PAGE) &&
            askObject(DEGetOwner(object), get_active_page) == object) {
            constexpr double shadow = 3;
            const double across = place.box->width, up = place.box->height;
            canvas.frame(place.left, place.bottom, across, up, black);
            canvas.fill(place.left + across, place.bottom - shadow, shadow, up, black);
            canvas.fill(place.left + shadow, place.bottom - shadow, across, shadow, black);
        }
        return true;
    }

    // Squares of half a centimetre, from the top left corner; none where the lines would run together.
    static void addGrid(const Place& place, const DERectRef& shown, const DEPageInfo& info, Canvas& canvas)
    {
        constexpr Rgba ink{204, 204, 224, 255};
        const auto lines = [](double origin, double step, int from, int length, const auto& add) {
            if (!(step >= 3)) return;
            const double first = origin + std::floor((from - origin) / step) * step;
            for (int i = 0; i * step <= length + step; ++i)
                if (const double at = std::floor(first + i * step + 0.5); at >= from && at < from + length) add(at);
        };
        lines(place.left, place.box->width / info.width / 2, shown.x, shown.width,
              [&](double x) { canvas.fill(x, shown.y, 1, shown.height, ink); });
        lines(place.bottom + place.box->height - 1, place.box->height / info.height / 2, shown.y, shown.height,
              [&](double y) { canvas.fill(shown.x, y, shown.width, 1, ink); });
    }

    void addViewFrame(const Place& place, Canvas& canvas) const
    {
        sDEObject* object = place.box->object;
        const bool highlighted = wants(DE_RENDER_NO_HIGHLIGHT) && hasState(object, DEHighlighted);
        const bool selected = wants(DE_RENDER_NO_SELECTION) && hasState(object, DESelected);
        if (wants(DE_RENDER_NO_FRAMES) &&
            (highlighted || selected || askObject(DEGetOwner(object), get_active_view) == object))
            canvas.frame(place.left, place.bottom, place.box->width, place.box->height,
                         highlighted ? Rgba{128, 128, 128, 255} : black);
    }

    // The opposite of the view's background, unless that is much the same.
    static Rgba handleColour(sDEObject* owner)
    {
        constexpr int least_difference = 61;
        DEViewInfo info{};
        if (DEProcessMessage(owner, get_view_info, &info) != 1) return black;
        Rgba opposite = black;
        int difference = 0;
        for (int i = 0; i < 3; ++i) {
            opposite[i] = 255 - info.attrValues.background_color[i];
            difference += std::abs(opposite[i] - info.attrValues.background_color[i]);
        }
        return difference < least_difference ? black : opposite;
    }

    const DERenderDocumentWorkspace& request_;
    const DERectRef clip_;
};

} // namespace

bool renderWorkspaceNode(const DERenderDocumentWorkspace* request)
{
    return request && Walk(*request).visit(request->node, request->originX, request->originY);
}

void releaseGLContextData()
{
    gl::releaseTextures();
}

} // namespace de
