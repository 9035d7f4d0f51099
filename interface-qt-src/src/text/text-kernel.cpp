// text_interface: the class that answers the base module's TK functions. It has no objects.

#include "editors/editor.h"
#include "render-device.h"
#include "text-handle.h"

#include "ground/conversions.h"
#include "zyvde-class.h"
#include "zyvde-text-messages.h"

using namespace names;
using namespace Qt::StringLiterals;

bool sTKHandle::setMarkup(std::wstring markup)
{
    // The same markup keeps the layout and the values that were read.
    if (markup == markup_) return false;
    markup_ = std::move(markup);
    forget();
    return true;
}

deqt::TextDocument& sTKHandle::document()
{
    if (!document_) document_ = std::make_unique<deqt::TextDocument>(owner);
    return *document_;
}

deqt::TextDocument& sTKHandle::update()
{
    deqt::TextDocument& shown = document();
    // The flags are set before the work, so an invalidate() that arrives in the middle of it isn't
    // lost. A new text has both flags false and reads its markup; after invalidate() alone, it
    // just refreshes its values.
    if (!std::exchange(layoutValid_, true)) {
        // While there is an editor, the second test isn't reached: isRead_ stays as it is, and the
        // markup doesn't overwrite what is being edited.
        if (editor || std::exchange(isRead_, true))
            shown.refreshValues();
        else
            shown.setText(deqt::toQString(markup_));
    }
    if (editor) editor->mirror(shown);
    return shown;
}

deqt::TextDocument& sTKHandle::stored()
{
    // Each call replaces the former copy, so a reference from an earlier call is gone.
    stored_ = std::make_unique<deqt::TextDocument>(owner);
    stored_->setText(deqt::toQString(markup_));
    return *stored_;
}

namespace deqt {

namespace {

// Shared by all texts. DrawingOnPaper sets it for its lifetime, and layOut reads it.
bool isDrawingOnPaper = false;

// The ids of picked links: this bit, 12 bits for the paragraph and 16 for the character.
constexpr int link_element = 0x10000000;

int linkFacet()
{
    return DEGetStringIndex(L"link", 1);
}

// Gives 1 when something was written and 0 for an empty text. Callers have to test the stream
// themselves.
int answerWith(sDEOutStream* out, const QString& text)
{
    if (!text.isEmpty()) de::put(out, text.toStdWString());
    return !text.isEmpty();
}

// ---------------------------------------------------------------------------------------------- markup

int destroyText(sTKHandle* text)
{
    if (!isText(text)) return -1;
    // The editor has to be closed while the text it belongs to still exists.
    TKIEndEdit(*text, false);
    text->tag = 0;
    delete text;
    return 1;
}

int invalidateText(sTKHandle* text)
{
    if (!isText(text)) return -1;
    text->invalidate();
    return 1;
}

int parseText(sTKHandle& text, const TKTextRequest& request)
{
    text.setMarkup(request.value ? request.value : L"");
    // Tells whether the text has to be laid out again. That is so for new markup, and also for the
    // same markup when its values were invalidated before.
    return !text.layoutValid();
}

int serializeText(sTKHandle& text, const TKTextOutRequest& request)
{
    if (!request.out) return -1;
    if (!text.markup().empty()) de::put(request.out, text.markup());
    return !text.markup().empty();
}

int insertText(sTKHandle& text, const TKTextRequest& request)
{
    if (!request.value) return -1;
    // An open editor takes the text in. Without one, it is added to the end of the markup.
    if (text.editor)
        text.editor->tkInsertText(toQString(request.value));
    else
        text.setMarkup(text.markup() + request.value);
    return 1;
}

int setLabelText(sTKHandle& text, const TKTextRequest& request)
{
    text.setMarkup(labelMarkup(toQString(request.value)).toStdWString());
    return 1;
}

int getLabelText(sTKHandle& text, const TKTextOutRequest& request)
{
    if (!request.out) return -1;
    if (text.markup().empty()) return 0;
    const QString markup = toQString(text.markup());
    de::put(request.out, (labelName(markup) + labelTail(markup)).toStdWString());
    return 1;
}

int setToolTipText(sTKHandle& text, const TKTextRequest& request)
{
    // The values are written out once, so the tip keeps what they were at this moment. If a live
    // item can't be read, the markup becomes empty.
    text.setMarkup(makeHtmlString(text.owner, toQString(request.value)).toStdWString());
    return !text.layoutValid();
}

// A request without a facet means an item with any facet, as long as the index agrees.
template <class Request> bool isMeant(const Element& item, const Request& request)
{
    return numberIn(item.attributes, u"index"_s) == request.item &&
           (!request.facet || item.attributes.value(u"facet"_s) == toQString(request.facet));
}

int setFacetAttribute(sTKHandle& text, const TKSetFacetRequest& request)
{
    const QString name = toQString(request.attribute), value = toQString(request.value);
    QString markup = toQString(text.markup());
    bool found = false;
    const auto change = [&](Element& item) -> std::optional<QString> {
        // An attribute is changed where it exists and isn't added where it is missing. Every item
        // that is meant gets the new value.
        if (!isMeant(item, request) || !item.attributes.contains(name)) return {};
        found = true;
        item.attributes[name] = value;
        return buildTag(u"zvobject"_s, item.attributes, item.content);
    };
    // The changes were made to a copy, so a failure leaves the text as it was.
    if (name.isEmpty() || value.isEmpty() || !replaceLiveItems(markup, change)) return -1;
    if (found) text.setMarkup(markup.toStdWString());
    return found;
}

int getFacetAttribute(sTKHandle& text, const TKGetFacetRequest& request)
{
    const QString name = toQString(request.attribute);
    QString markup = toQString(text.markup()), value;
    const auto look = [&](Element& item) {
        // When several items are meant, the last one counts, even if its attribute is missing and
        // the value becomes empty again.
        if (isMeant(item, request)) value = item.attributes.value(name);
        return std::nullopt;
    };
    if (name.isEmpty() || !request.out || !replaceLiveItems(markup, look)) return -1;
    return answerWith(request.out, value);
}

// ---------------------------------------------------------------------------------------------- drawing, picking

TextDocument& layOut(sTKHandle& text, const sTKRenderDevice& device, int width)
{
    // While a text is being edited, paper gets a copy made from the markup. The document under the
    // editor thus keeps its screen font and width.
    const bool isCopy = text.editor && isDrawingOnPaper;
    TextDocument& shown = isCopy ? text.stored() : text.document();
    // The font comes before the width, because setWidth converts with the scale that setFont works
    // out.
    shown.setFont(device.font);
    shown.setWidth(width);
    return isCopy ? shown : text.update();
}

int measure(sTKHandle& text, const TKBoundingRectRequest& request)
{
    if (!request.width || !request.height || (request.device && !request.device->isUsable())) return -1;
    // The width is read as the limit for the lines and then overwritten with the result. Without a
    // device, the text is measured as it was last laid out, and update() isn't called.
    const QSize size = (request.device ? layOut(text, *request.device, *request.width) : text.document()).size();
    *request.width = size.width();
    *request.height = size.height();
    return 1;
}

int render(sTKHandle& text, const TKRenderTextRequest& request)
{
    QPainter* painter = request.device && request.device->isUsable() ? request.device->painter() : nullptr;
    if (!painter) return -1;
    const QRect clip(request.clipLeft, request.clipTop, request.clipWidth, request.clipHeight);
    // The width of the clip is also the limit for the lines. A clip of 0 by 0 means neither
    // clipping nor wrapping.
    layOut(text, *request.device, request.clipWidth)
        .draw(*painter, {request.x, request.y}, clip, request.device->color, request.cursor);
    return 1;
}

int pickElement(sTKHandle& text, const TKPickTextRequest& request)
{
    DE_REQUIRE(request.facet && request.element, -1);
    const auto answer = [&](int item, int facet, int element) {
        if (request.item) *request.item = item;
        *request.facet = facet;
        *request.element = element;
        return 1;
    };
    *request.facet = 0;
    *request.element = TKNoWords;
    // The answer is TKNoWords when the point is on no piece, and 0 for words that stand for
    // nothing. An id goes out for a live item, an object or a link.
    const std::optional<TextDocument::Pick> pick = text.update().pick({request.x, request.y});
    if (!pick) return 0;
    *request.element = 0;
    if (pick->item && pick->item->isLive()) {
        // A part of the value may name its own index and facet, which go before those of the whole
        // item. What it leaves out comes from the item.
        const Attributes part = pick->part ? pick->item->part(pick->part).attributes : Attributes();
        const QString facet = part.value(u"facet"_s, pick->item->attributes().value(u"facet"_s));
        // The third value is the item's number in the document, by which getElement finds it
        // again. Reading the markup anew numbers the items afresh.
        return answer(numberIn(part, u"index"_s).value_or(pick->item->index()), std::max(0, getStringIndex(facet)),
                      pick->format.intProperty(ItemId));
    }
    if (const int code = pick->format.intProperty(ObjectCode)) return answer(code, 0, code);
    // Paragraph 3 and character 20 give 0x10030014. A link beyond 4095 paragraphs or 65535
    // characters would spill into the neighbouring bits, so it is answered like plain words.
    if (pick->format.hasProperty(LinkTarget) && pick->paragraph < 0x1000 && pick->index < 0x10000)
        return answer(0, linkFacet(), link_element | pick->paragraph << 16 | pick->index);
    return 0;
}

int getElement(const TKGetElementRequest& request)
{
    if (!isText(request.text) || !request.out) return 0;
    sTKHandle& text = *request.text;
    // These two elements stand for the whole text and are answered from the markup, without a
    // layout.
    if (request.element == TKTextForCopying)
        return answerWith(request.out, makeCopyString(text.owner, toQString(text.markup())));
    if (request.element == TKTextWithValues)
        return answerWith(request.out, makeStringWithValues(text.owner, toQString(text.markup())));
    TextDocument& document = text.update();
    if (const LiveItem* item = document.item(request.element); item && item->isLive())
        return answerWith(request.out, buildTag(u"zvobject"_s, item->attributes(), {}));
    if (request.attribute != linkFacet()) return 0;
    // Takes apart what pickElement put together: 0x10030014 gives paragraph 3 and character 20. If
    // the text has changed and the place is gone, linkAt gives an empty string and the answer is
    // 0.
    return answerWith(request.out, document.linkAt(request.element >> 16 & 0xfff, request.element & 0xffff));
}

// ---------------------------------------------------------------------------------------------- editors

int editText(sTKHandle& text, const TKEditTextRequest& request)
{
    return TKIEditText(text, request.object, request.position, {request.x, request.y});
}

int endEdit(sTKHandle& text, const TKEndEditRequest& request)
{
    return TKIEndEdit(text, request.keep);
}

int isInEdit(sTKHandle& text, const TKOpenEditRequest&)
{
    // 0 without an editor, 2 when the editor has an mPart, else 1.
    return !text.editor ? 0 : text.editor->mPart ? 2 : 1;
}

int keepEdit(sTKHandle& text, const TKOpenEditRequest&)
{
    return TKIKeepEdit(text);
}

int redoEdit(sTKHandle& text, const TKOpenEditRequest&)
{
    return text.editor ? text.editor->tkRedoAll() : 0;
}

// ---------------------------------------------------------------------------------------------- devices

void createBitmapDevice(TKCreateBitmapDeviceRequest& request)
{
    request.device = TKICreateBitmapDevice(request.width, request.height, request.background);
}

int setFont(const TKSetFontRequest& request)
{
    if (!request.device) return -1;
    request.device->setFont(request.font, request.zoom, request.color);
    return 1;
}

int getBitmap(const TKGetBitmapRequest& request)
{
    if (!request.device || !request.width || !request.height || !request.pixels) return -1;
    return request.device->getBitmap(*request.width, *request.height, *request.pixels);
}

// ---------------------------------------------------------------------------------------------- the class

template <class Request> Request requestOf(int (*)(sTKHandle&, const Request&));

// An operation behind the test of its handle.
template <auto operation> int onText(const decltype(requestOf(operation))& request)
{
    // The type of the request is taken from the operation's second parameter; requestOf is used
    // for its type alone and needs no body. Since the handle is tested here, the operations can
    // take it by reference.
    return isText(request.text) ? operation(*request.text, request) : -1;
}

// Operations on a text go through onText, while destroyText, invalidateText and getElement test
// the handle themselves. Texts and devices belong to the caller until the matching destroy
// message.
const de::Class<> text_interface_class{
    .id = text_interface,
    .messages =
        {
            {tk_create_text, [](TKCreateTextRequest& request) { request.text = new sTKHandle(request.owner); }},
            {tk_destroy_text, destroyText},
            {tk_invalidate_text, invalidateText},
            {tk_parse_text, onText<parseText>},
            {tk_serialize_text, onText<serializeText>},
            {tk_insert_text, onText<insertText>},
            {tk_set_label_text, onText<setLabelText>},
            {tk_get_label_text, onText<getLabelText>},
            {tk_set_tooltip_text, onText<setToolTipText>},
            {tk_set_facet_attribute, onText<setFacetAttribute>},
            {tk_get_facet_attribute, onText<getFacetAttribute>},
            {tk_get_text_bounding_rect, onText<measure>},
            {tk_render_text, onText<render>},
            {tk_pick_text_element, onText<pickElement>},
            {tk_get_text_element, getElement},
            {tk_edit_text, onText<editText>},
            {tk_end_edit, onText<endEdit>},
            {tk_is_in_edit, onText<isInEdit>},
            {tk_keep_edit, onText<keepEdit>},
            {tk_redo_edit, onText<redoEdit>},
            {tk_create_bitmap_device, createBitmapDevice},
            {tk_destroy_device, [](sTKRenderDevice& device) { delete &device; }},
            {tk_set_font, setFont},
            {tk_get_bitmap, getBitmap},
        },
};

} // namespace

// Remembers the former state, so that when one of these ends inside another, the outer one is
// still in force.
DrawingOnPaper::DrawingOnPaper() : before_(std::exchange(isDrawingOnPaper, true)) {}

DrawingOnPaper::~DrawingOnPaper()
{
    isDrawingOnPaper = before_;
}

int registerTextInterfaceClass()
{
    return de::registerClass(text_interface_class);
}

} // namespace deqt
