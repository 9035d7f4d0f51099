// page: a sheet of paper with views on it. Its two layers, one visible and one hidden, take their values from its
// number, which keeps the figures of different pages apart.

#include "editing/copy-paste.h"
#include "elements.h"

#include <algorithm>
#include <unordered_set>

using namespace names;

namespace de {

namespace {

struct Page {
    double width = 21, height = 29.7;
    int number = -1;
    int animationState = DEAnimationStarting;
};

sDEObject* layerOf(sDEObject* object, int index)
{
    return DELookupAttributeElement(object, layers, index, 0, layer);
}

void getInfo(sDEObject* object, const Page& rep, DEPageInfo& info)
{
    const auto find = [&](int index, const wchar_t* fallback) {
        sDEObject* own = layerOf(object, index);
        return own ? own : memberNamed(object, fallback);
    };
    info = {rep.width, rep.height, rep.number, find(0, L"default_layer"), find(1, L"hidden_layer"), rep.animationState};
}

void setInfo(sDEObject* object, Page& rep, const DEPageInfo& info)
{
    if (info.number != rep.number) DEScheduleOperate(object);
    rep = {info.width, info.height, info.number, info.animationState};
}

int numberLayers(sDEObject* object, const Page& rep)
{
    for (const int index : {0, 1})
        if (sDEObject* own = layerOf(object, index)) {
            int value = static_cast<int>(2LL * rep.number + (index == 0));
            setDefined(own, true);
            DEProcessMessage(own, set_int_value, &value);
        }
    requestLayout(DEGetOwner(object));
    return passOn;
}

// A damaged file may name one view any number of times, and things that belong on no page.
int holdOnlyItsOwn(sDEObject* object)
{
    std::unordered_set<sDEObject*> known;
    const auto isTooMuch = [&](sDEObject* one) {
        sDEObject* held = DEDereference(one);
        return one && ((!isA(held, view) && !isA(held, widget)) || !known.insert(one).second);
    };
    Objects held = elementsOf(object, views);
    if (std::erase_if(held, isTooMuch)) setElements(object, views, held);

    const auto isNoLayer = [](sDEObject* one) { return one && !isA(DEDereference(one), layer); };
    held = elementsOf(object, layers);
    if (std::ranges::none_of(held, isNoLayer)) return passOn;
    std::ranges::replace_if(held, isNoLayer, nullptr);
    setElements(object, layers, held);
    return passOn;
}

int layOutViews(sDEObject* object, const DEElementsLayout& layout)
{
    if (!layout.parent) return -1;
    int answer = 0;
    for (int i = 0; i < DEGetAttributeSize(object, views); ++i) {
        sDEObject* element = DELookupAttributeElement(object, views, i, 0, view);
        const std::optional<Rectangle> place = element ? shownRectangleOf(element) : std::nullopt;
        if (!place) continue;
        DEElementsLayout inner = layout;
        inner.parent = appendBox(layout.parent, layout.scaleX * place->x, layout.scaleY * place->y,
                                 layout.scaleX * place->width, layout.scaleY * place->height, element);
        if (DEProcessMessage(element, get_elements_layout, &inner) < 0) answer = -1;
    }
    return answer;
}

// ---------------------------------------------------------------------------------------------- the pointer

int click(sDEObject* object, DEProcessManipulatorInput& input)
{
    clearDocumentSet(input.document, DELayoutSelectionSet);
    if (!(input.event->modifiers & DE_MODIFIER_SECONDARY)) return passOn;
    if (isOverObject(*input.event)) return DEProcessMessage(input.document, process_manipulator_input, &input);
    showContextMenu(object, page_context_menu, *input.event);
    return DEInputTaken;
}

// A view of this document follows the pointer at once. Its sender says where it was grabbed.
bool carryView(sDEObject* object, const DEProcessManipulatorInput& input)
{
    DEInputEvent& event = *input.event;
    const DraggedObject dragged = draggedObject(input);
    const wchar_t* rest = dragged.details.c_str();
    double grabX = 0, grabY = 0;
    if (!isA(dragged.object, view) || DEParseDouble(rest, &rest, &grabX) <= 0 ||
        DEParseDouble(rest, &rest, &grabY) <= 0)
        return false;
    event.cursor = DEMoveAllCursor;
    moveViewInPage(input.document, dragged.object, object, event.unitsPerPixelX * event.layoutX - grabX,
                   event.unitsPerPixelY * event.layoutY - grabY, !(event.modifiers & DE_MODIFIER_ALT));
    return true;
}

bool wouldTakeDrop(sDEObject* object, const DEInputEvent& event)
{
    DEClipboardItem item{DEClipboardLayout, nullptr};
    const Objects own = elementsOf(object, views);
    return DEProcessMessage(event.dragData, has_clipboard_data, &item) > 0 &&
           !(event.dragSource && std::ranges::count(own, event.dragSource));
}

// Clearing the data tells the window that it is welcome.
int drop(sDEObject* object, const DEProcessManipulatorInput& input)
{
    DEInputEvent& event = *input.event;
    int answer = DEInputNotTaken;
    if (carryView(object, input))
        answer = DEInputTaken;
    else if (event.kind == DEDropMoveEvent)
        answer = wouldTakeDrop(object, event) ? DEInputTaken : DEInputNotTaken;
    else if (pasteLayoutFromClipboard(input.document, object, event.dragData, event.unitsPerPixelX * event.layoutX,
                                      event.unitsPerPixelY * event.layoutY))
        answer = DEInputEdited;
    if (answer) event.dragData = nullptr;
    return answer;
}

int manipulate(sDEObject* object, DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    if (!input.event->box) return DEInputNotTaken;
    switch (input.event->kind) {
    case DEClickEvent: return click(object, input);
    case DEDropMoveEvent:
    case DEDropEvent: return drop(object, input);
    default: return passOn;
    }
}

// ---------------------------------------------------------------------------------------------- stored form

bool writeNumber(const Page& rep, std::wstring& text)
{
    writeText(rep.number, text);
    return rep.number >= 0;
}

bool readNumber(sDEObject* object, Page& rep, const wchar_t* text)
{
    if (!text) rep.number = -1;
    const bool read = !text || readText(text, rep.number);
    rep.number = std::max(rep.number, -1); // no number
    notifyValueChanged(object);
    return read;
}

// What was running when it was stored starts again. To undo it is the same.
void writeAnimation(const Page& rep, std::wstring& text)
{
    text = rep.animationState == DEAnimationStopped ? L"stopped" : L"starting";
}

void readAnimation(Page& rep, const wchar_t* text)
{
    if (!text) return;
    const bool moves = DEParseWord(text, nullptr, L"starting") > 0 || DEParseWord(text, nullptr, L"running") > 0;
    rep.animationState = moves ? DEAnimationStarting : DEAnimationStopped;
}

const Class<Page> page_class{
    .id = page,
    .birth = DEDefined,
    .attributes = {{views, any, Output}, {layers, 2, Output}},
    .stored = {{number, writeNumber, readNumber},
               storedLength<Page, &Page::height>(height),
               storedLength<Page, &Page::width>(width),
               {animation_state, writeAnimation, readAnimation}},
    .messages = {{create_links, holdOnlyItsOwn},
                 {operate, numberLayers},
                 {get_page_info, getInfo},
                 {set_page_info, setInfo},
                 {get_elements_layout, layOutViews},
                 {query_manipulator_accepted_events, DE_ACCEPT_SECONDARY_POINTER | DE_ACCEPT_DROP},
                 {process_manipulator_input, manipulate}},
};

} // namespace

DE_REGISTRATION(Page, page_class)

} // namespace de
