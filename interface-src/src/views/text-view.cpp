// tview: a box on a page that shows a rich text. Dragging moves it; while a text is edited, its sides set its width.

#include "drawing/workspace.h"
#include "size-handle.h"

using namespace names;

namespace de {

namespace {

// The font of what the text doesn't give another.
struct TextView {
    std::wstring family;
    int pointSize = 0, style = 0;
};

bool setFont(TextView& rep, const DEFontInfo& font)
{
    if (font.family) rep = {font.family, font.pointSize, font.style};
    return font.family;
}

int takeFontFromSettings(sDEObject* object, TextView& rep)
{
    sDEObject* top = DEGetTopOwner(object);
    const wchar_t* family = nullptr;
    int size = 0;
    if (getSettingsIntValue(top, L"app_settings/text_font/font_point", &size) == 1 &&
        getSettingsStringValue(top, L"app_settings/text_font/font_family", &family) == 1 && family)
        rep = {family, size};
    return passOn;
}

void start(sDEObject* object, TextView& rep)
{
    setRectangle(object, {5, 2, 0, 0});
    takeFontFromSettings(object, rep);
}

sDEObject* textOf(sDEObject* object)
{
    return DELookupAttributeElement(object, in_text, 0, 1, text);
}

bool getInfo(sDEObject* object, TextView& rep, DETViewInfo& info)
{
    info = {};
    info.values = *rectangleOf(object);
    info.text = textOf(object);
    info.backgroundColor = DELookupAttributeElement(object, background_color, 0, 1, color);
    info.frameColor = DELookupAttributeElement(object, frame_color, 0, 1, color);
    info.defaultFont = {rep.family.empty() ? nullptr : rep.family.data(), rep.pointSize, rep.style};
    DEProcessMessage(info.backgroundColor, get_color_value, info.backgroundColorValue);
    DEProcessMessage(info.frameColor, get_color_value, info.frameColorValue);
    return info.text;
}

int showFacet(sDEObject* object, DETextFacetRequest& request)
{
    if (!request.facet || std::wstring_view(request.facet) != L"richtext") return passOn;
    return textOf(object) ? DEProcessMessage(textOf(object), get_text_facet, &request) : 0;
}

int draw(sDEObject* object, const DEGLRenderView& request)
{
    if (!DEProcessMessage(DEGetOwner(object), replay_construction_rendering_object_filter, object)) return 0;
    // The text may be a history, which is written when somebody wants to see it.
    if (!request.pickVector) DEProcessMessage(textOf(object), update_history_data, nullptr);
    return renderTView(object, request) ? 0 : -1;
}

// ---------------------------------------------------------------------------------------------- the pointer

struct TextDrag : MoveDrag {
    using MoveDrag::MoveDrag;
    SizeHandle handle;
};

SizeHandle handleUnderPointer(sDEObject* object, const DEInputEvent& event)
{
    const bool isEditing =
        askObject(askObject(DEGetOwner(object), get_active_tool), get_text_editor_target) == textOf(object);
    SizeHandle handle{.target = object, .enabled = 1u << DEWholeElement, .fullSideMode = true};
    handle.enabled[DELeft] = handle.enabled[DERight] = isEditing;
    if (const std::optional<PlaceOnPage> place = placeOnPage(event)) {
        const Rectangle own = *rectangleOf(object);
        handle.updateWithDirection(place->x - own.x, place->y - own.y, 1 / event.unitsPerPixelX,
                                   1 / event.unitsPerPixelY);
    }
    return handle;
}

void follow(sDEObject* object, const TextDrag& drag, const DEInputEvent& event)
{
    const std::optional<PlaceOnPage> place = placeOnPage(event);
    if (!place) return;
    if (drag.handle.direction == DEWholeElement)
        moveWidgetInPage(DEGetOwner(object), object, place->page, drag.x(event), drag.y(event),
                         event.modifiers & DE_MODIFIER_ALT);
    else
        drag.handle.resizeEvent(place->x, place->y, place->width, place->height, 0);
}

// A text is stored with its lines. Those that a new width gives it belong to the same step.
void keepLines(sDEObject* object)
{
    widthOfWords(object); // breaks them, since this width may not have been drawn yet
    TKKeepEdit(getTextHandle(textOf(object)));
}

int manipulate(sDEObject* object, DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    DEInputEvent& event = *input.event;
    if (event.kind < DEMoveEvent || event.kind > DEDragEndEvent) return passOn;
    const bool isDragged = event.kind == DEDragMoveEvent || event.kind == DEDragEndEvent;
    const TextDrag* drag = isDragged ? runningDrag<TextDrag>(input) : nullptr;
    if (isDragged && !drag) return -1;

    const SizeHandle handle = drag ? drag->handle : handleUnderPointer(object, event);
    event.cursor = handle.direction == DEWholeElement ? DEDragCursor : handle.cursor();
    if (event.kind == DEDragStartEvent) {
        auto started = std::make_unique<TextDrag>(event, *rectangleOf(object));
        started->handle = handle;
        beginDrag(input, std::move(started));
    }
    if (event.kind == DEDragMoveEvent) follow(object, *drag, event);
    if (event.kind != DEDragEndEvent) return DEInputTaken;
    if (handle.direction != DEWholeElement) keepLines(object);
    endDrag(input);
    return DEInputEdited;
}

const Class<TextView> tview_class{
    .id = tview,
    .parent = widget,
    .attributes = {{in_text, 1, Input}, {background_color, 1}, {frame_color, 1}},
    .messages = {{notify_creation, start},
                 {notify_owner_changed, takeFontFromSettings},
                 {set_default_font, setFont},
                 {get_tview_info, getInfo},
                 {get_text_facet, showFacet},
                 {glrender_view, draw},
                 {query_manipulator_accepted_events, DE_ACCEPT_POINTER | DE_ACCEPT_DRAG | DE_ACCEPT_SECONDARY_POINTER},
                 {process_manipulator_input, manipulate}},
};

} // namespace

DE_REGISTRATION(Tview, tview_class)

} // namespace de
