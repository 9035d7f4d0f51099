// gobject, the parent of everything that can be drawn, of labels and of styles. It gives them one system of graphic
// attributes: objects that hold a size, a style or a colour, which several graphic objects may share.
//
// What an object looks like is found in this order, for each attribute:
//
// 1. the object's own attribute;
// 2. that of its graphic_style, and of the style's style;
// 3. that of the default styles, which the owners hold under names made of the object's class and type.
//
// What the third step finds becomes the object's own, so that later drawings end with the first step. That one reads
// values that the object remembers until one of its attributes tells of a change.

#include "zyvde-class.h"

#include "zyvde-base.h"

#include <algorithm>
#include <cwchar>
#include <iterator>
#include <memory>
#include <unordered_map>

using namespace names;

namespace de {

namespace {

using Info = DEGraphicAttributesInfo;
using Values = DEGraphicAttributesValues;

constexpr unsigned all_attributes = 0xffff;
constexpr unsigned all_font_parts = DEFontFamily | DEFontSize | DEFontBold | DEFontItalic;
constexpr int max_colors = 8;
// Styles that lead back to themselves stand only in damaged files.
constexpr int longest_chain = 100;

// ---------------------------------------------------------------------------------------------- the attributes

struct Slot {
    int attribute;
    unsigned bit;
    int classId; // 0: a color or a seq of colors
    sDEObject* Info::*object;
    Link link = Input;
    bool merged = true;
};

// The sizes that all objects of a document share are only watched, because a copy of an object goes on sharing them.
constexpr Slot slots[] = {
    {graphic_layers, DELayer, int_, &Info::layers},
    {point_style, DEPointStyle, int_, &Info::pointStyle},
    {point_size, DEPointSize, real, &Info::pointSize},
    {base_point_size, DEPointSize, real, &Info::basePointSize, Watched},
    {point_color, DEPointColor, 0, &Info::pointColor},
    {curve_style, DECurveStyle, int_, &Info::curveStyle},
    {curve_radius, DECurveRadius, real, &Info::curveRadius},
    {base_curve_radius, DECurveRadius, real, &Info::baseCurveRadius, Watched},
    {curve_color1, DECurveColor1, 0, &Info::curveColor1},
    {curve_color2, DECurveColor2, 0, &Info::curveColor2, Input, false},
    {surface_style, DESurfaceStyle, int_, &Info::surfaceStyle},
    {surface_thickness, DESurfaceThickness, real, &Info::surfaceThickness},
    {base_surface_thickness, DESurfaceThickness, real, &Info::baseSurfaceThickness, Watched},
    {surface_color1, DESurfaceColor1, 0, &Info::surfaceColor1},
    {surface_color2, DESurfaceColor2, 0, &Info::surfaceColor2, Input, false},
    {label_color, DELabelColor, color, &Info::labelColor},
};

std::vector<Attribute> graphicAttributes()
{
    std::vector<Attribute> attributes{{graphic_style, 1, Input}};
    for (const Slot& slot : slots) attributes.push_back({slot.attribute, 1, slot.link});
    return attributes;
}

// ---------------------------------------------------------------------------------------------- data

struct Font {
    DEFontInfo info{};

    Font() = default;
    Font(const Font& other) { *this = other; }
    ~Font() { delete[] info.family; }
    Font& operator=(const Font& other)
    {
        setFamily(other.info.family);
        info.pointSize = other.info.pointSize;
        info.style = other.info.style;
        return *this;
    }
    void setFamily(const wchar_t* family)
    {
        if (family == info.family) return;
        std::unique_ptr<wchar_t[]> copy;
        if (family) {
            const size_t size = std::wcslen(family) + 1;
            copy = std::make_unique<wchar_t[]>(size);
            std::copy_n(family, size, copy.get());
        }
        delete[] std::exchange(info.family, copy.release());
    }
};

// What was found out about the looks of an object.
struct Looks {
    // The values of the object's own attributes, as far as somebody has asked for them.
    Values own{};
    unsigned known = 0;
    // Attributes that no style of this age gives either.
    unsigned unfound = 0;
    unsigned stylesAge = 0;
};

struct Graphics {
    unsigned mask = 0;  // the attributes that the class has
    unsigned state = 0; // 0: never set
    Font font;
    sDEObject* animation = nullptr;
    bool isLinked = false; // to its attributes; an object that was only read is not

    // Apart from the object, since a drag passes over the data of the whole figure and reads no looks.
    std::unique_ptr<Looks> looks;

    Graphics() = default;
    Graphics(const Graphics&) = delete;
    // A copy starts with the font and the state of its original. An object that follows another one's value keeps its
    // own looks.
    Graphics& operator=(const Graphics& other)
    {
        if (!font.info.family) font = other.font;
        if (!state) state = other.state;
        forgetValues();
        return *this;
    }
    void forgetValues()
    {
        if (looks) looks->own.mask = looks->known = 0;
    }
    Looks& getLooks()
    {
        if (!looks) looks = std::make_unique<Looks>();
        return *looks;
    }
};

const wchar_t* const GObjectStateBitNames[] = {L"no_hidden", L"defined"};

// Counts the changes of styles, after which a search for missing attributes may end differently.
unsigned styles_age = 1;

void forget(sDEObject* object, Graphics& rep)
{
    rep.forgetValues();
    if (rep.looks) rep.looks->unfound = 0;
    if (isA(object, gstyle)) ++styles_age;
}

// ---------------------------------------------------------------------------------------------- values

bool readColors(sDEObject* source, DEColorList& list)
{
    list.count = 0;
    if (isA(source, color)) {
        list.count = 1;
        return DEProcessMessage(source, get_color_value, list.colors[0]) > 0;
    }
    if (!isA(source, seq)) return false;
    const int count = std::min(DEGetAttributeSize(source, elements), max_colors);
    for (; list.count < count; ++list.count) {
        sDEObject* element = DELookupAttributeElement(source, elements, list.count, 1, color);
        if (!element || DEProcessMessage(element, get_color_value, list.colors[list.count]) <= 0) return false;
    }
    return count > 0;
}

struct Number {
    unsigned bit;
    sDEObject* Info::*source;
    int Values::*value;
};
constexpr Number numbers[] = {{DELayer, &Info::layers, &Values::layer},
                              {DEPointStyle, &Info::pointStyle, &Values::pointStyle},
                              {DECurveStyle, &Info::curveStyle, &Values::curveStyle},
                              {DESurfaceStyle, &Info::surfaceStyle, &Values::surfaceStyle}};

struct Size {
    unsigned bit;
    sDEObject* Info::*factor;
    sDEObject* Info::*base;
    double Values::*value;
};
constexpr Size sizes[] = {
    {DEPointSize, &Info::pointSize, &Info::basePointSize, &Values::pointSize},
    {DECurveRadius, &Info::curveRadius, &Info::baseCurveRadius, &Values::curveRadius},
    {DESurfaceThickness, &Info::surfaceThickness, &Info::baseSurfaceThickness, &Values::surfaceThickness}};

struct Colors {
    unsigned bit;
    sDEObject* Info::*source;
    DEColorList Values::*value;
};
constexpr Colors colors[] = {{DEPointColor, &Info::pointColor, &Values::pointColor},
                             {DECurveColor1, &Info::curveColor1, &Values::curveColor1},
                             {DECurveColor2, &Info::curveColor2, &Values::curveColor2},
                             {DESurfaceColor1, &Info::surfaceColor1, &Values::surfaceColor1},
                             {DESurfaceColor2, &Info::surfaceColor2, &Values::surfaceColor2}};

// Adds the wanted values that the record's objects give. False when one of them can't be read.
bool readValues(const Info& info, unsigned wanted, Values& values)
{
    for (const Number& row : numbers) {
        if (!(wanted & row.bit) || !(info.*row.source)) continue;
        if (DEProcessMessage(info.*row.source, get_int_value, &(values.*row.value)) < 0) return false;
        values.mask |= row.bit;
    }
    for (const Size& row : sizes) {
        if (!(wanted & row.bit) || !(info.*row.factor) || !(info.*row.base)) continue;
        double factor = 0, base = 0;
        if (DEProcessMessage(info.*row.factor, get_real_double_value, &factor) != 1 ||
            DEProcessMessage(info.*row.base, get_real_double_value, &base) != 1)
            return false;
        values.*row.value = factor * base;
        values.mask |= row.bit;
    }
    for (const Colors& row : colors) {
        if (!(wanted & row.bit) || !(info.*row.source)) continue;
        if (!readColors(info.*row.source, values.*row.value)) return false;
        values.mask |= row.bit;
    }
    if (wanted & DELabelColor && info.labelColor) {
        if (DEProcessMessage(info.labelColor, get_color_value, values.labelColor) <= 0) return false;
        values.mask |= DELabelColor;
    }
    if (wanted & DELabelFont && info.font.family) {
        values.labelFont = info.font;
        values.mask |= DELabelFont;
    }
    if (wanted & DEGraphicState && info.hiddenFlags) {
        values.state = info.hiddenFlags;
        values.mask |= DEGraphicState;
    }
    return true;
}

void copyValues(const Values& from, unsigned wanted, Values& to)
{
    const unsigned mask = from.mask & wanted;
    const auto copy = [&](const auto& table) {
        for (const auto& row : table)
            if (mask & row.bit) to.*row.value = from.*row.value;
    };
    copy(numbers);
    copy(sizes);
    copy(colors);
    if (mask & DELabelColor) std::ranges::copy(from.labelColor, to.labelColor);
    if (mask & DELabelFont) to.labelFont = from.labelFont;
    if (mask & DEGraphicState) to.state = from.state;
    to.mask |= mask;
}

// ---------------------------------------------------------------------------------------------- resolving

// Finds out the wanted values of the object's own attributes.
bool learnValues(sDEObject* object, Graphics& rep, unsigned wanted)
{
    // Only an object that is linked and operates hears of changes.
    if (!rep.isLinked || DECheckObjectStateBits(object, DEActive | DENoOperate, DEActive) <= 0) rep.forgetValues();
    Looks& looks = rep.getLooks();
    wanted &= ~looks.known;
    if (!wanted) return true;
    Info info{};
    if (DEProcessMessage(object, get_graphic_attributes_info, &info) < 0 || !readValues(info, wanted, looks.own))
        return false;
    looks.known |= wanted;
    return true;
}

// Adds the wanted values that the object and, if asked for, its styles give.
int resolve(sDEObject* object, unsigned wanted, Values& values, bool followStyles)
{
    for (int step = 0; wanted && object && step < longest_chain; ++step) {
        Graphics* rep = isA(object, gobject) ? repOf<Graphics>(object, gobject) : nullptr;
        if (!rep) return -1;
        const bool read = learnValues(object, *rep, wanted);
        copyValues(rep->looks->own, wanted, values);
        if (!read) return -1;
        wanted &= ~values.mask;
        if (!followStyles) break;
        if (wanted) object = DELookupAttributeElement(object, graphic_style, 0, 1, 0);
    }
    return 1;
}

// The names of default styles for a class, a type and a modifier, the preferred ones first.
struct StyleNames {
    int ids[4];
};

std::unordered_map<std::wstring, StyleNames> known_style_names;

const StyleNames& styleNames(int classId, int modifier, const std::wstring& key, const wchar_t* type)
{
    const auto found = known_style_names.find(key);
    if (found != known_style_names.end()) return found->second;

    constexpr const wchar_t* modifierStrings[DE_STYLE_MODIFIER_COUNT] = {L"_style", L"_hint_style", L"_hidden_style"};
    StyleNames names{};
    if (const wchar_t* className = DEGetString(classId)) {
        const std::wstring name = className, suffix = modifierStrings[modifier];
        // The names get their ids here, so that a style that comes later is found under them.
        if (*type) {
            names.ids[0] = DEGetStringIndex((name + L"_" + type + suffix).c_str(), 1);
            names.ids[1] = DEGetStringIndex((L"default_" + name + L"_" + type + suffix).c_str(), 1);
        }
        names.ids[2] = DEGetStringIndex((name + suffix).c_str(), 1);
        names.ids[3] = DEGetStringIndex((L"default_" + name + suffix).c_str(), 1);
    }
    return known_style_names.emplace(key, names).first->second;
}

// The system's own styles have names that begin with "default_"; the user's come before them.
sDEObject* defaultStyle(sDEObject* object, int modifier, bool systemOnly)
{
    DE_REQUIRE(modifier >= 0 && modifier < DE_STYLE_MODIFIER_COUNT, nullptr);
    if (isA(object, glabel))
        if (sDEObject* labelled = DEGetAttributeElement(DEGetControllingRelation(object), in_object, 0))
            object = labelled;

    // Every drawing comes through here for hidden parts, so that the memory of the key is kept.
    static std::wstring spare;
    std::wstring key = std::move(spare);
    const int classId = DEGetClass(object);
    key.assign({static_cast<wchar_t>(classId), static_cast<wchar_t>(modifier + 1)});
    const size_t typePlace = key.size();
    appendTextFacet(object, L"type", key);
    const StyleNames& names = styleNames(classId, modifier, key, key.c_str() + typePlace);
    spare = std::move(key);

    sDEObject* owner = DEGetOwner(object);
    for (int i = systemOnly; i < 4; i += systemOnly ? 2 : 1)
        if (names.ids[i] > 0)
            if (sDEObject* style = DEGetMemberByID(owner, names.ids[i])) return style;
    return nullptr;
}

Info completeInfo(sDEObject* object, unsigned mask);

int answerLocalValues(sDEObject* object, const Graphics& rep, Values& values)
{
    values.mask = 0;
    return resolve(object, rep.mask & all_attributes, values, false);
}

int answerValues(sDEObject* object, Graphics& rep, Values& values)
{
    values.mask = 0;
    unsigned wanted = rep.mask & all_attributes;
    if (values.modifier) {
        sDEObject* style = defaultStyle(object, values.modifier, false);
        if (!style || resolve(style, wanted & ~(DELayer | DEGraphicState), values, true) < 0) return -1;
        wanted &= ~values.mask;
    }
    if (resolve(object, wanted, values, true) < 0) return -1;
    wanted &= ~values.mask;
    Looks& looks = rep.getLooks();
    if (looks.stylesAge != styles_age) looks.unfound = 0;
    if (values.modifier || !(wanted & ~looks.unfound)) return 1;

    // The object takes over what its default styles give, also what it has no use for at the moment.
    Info found = completeInfo(object, rep.mask);
    DEProcessMessage(object, set_graphic_attributes_info, &found);
    const int answer = resolve(object, wanted, values, true);
    looks.unfound = wanted & ~values.mask;
    looks.stylesAge = styles_age;
    return answer;
}

// ---------------------------------------------------------------------------------------------- merging

// The objects that give an object these attributes, styles and default styles included.
Info completeInfo(sDEObject* object, unsigned mask)
{
    Info all{};
    all.mask = mask;
    int defaults = 0;
    sDEObject* next = object;
    for (int step = 0; next && step < longest_chain; ++step) {
        Info own{};
        if (DEProcessMessage(next, get_graphic_attributes_info, &own) < 0) break;
        for (const Slot& slot : slots)
            if (slot.merged && !(all.*slot.object) && all.mask & slot.bit) all.*slot.object = own.*slot.object;
        if (!all.font.family && all.mask & DELabelFont) all.font = own.font;
        if (!all.hiddenFlags && all.mask & DEGraphicState) all.hiddenFlags = own.hiddenFlags;
        next = own.style;
        if (!next && defaults < 2) next = defaultStyle(object, DENoStyleModifier, defaults++ == 1);
    }
    return all;
}

// What all objects have in common; an attribute in which they differ is empty.
Info merge(int count, sDEObject* const* objects)
{
    Info all{};
    bool isMixed[std::size(slots)] = {};
    bool isFamilyMixed = false, isSizeMixed = false, isStateMixed = false;
    unsigned mixedStyles = 0;
    const auto unite = [](auto& common, auto one, bool& mixed, auto isEqual) {
        if (mixed || !one) return;
        if (!common) {
            common = one;
        } else if (!isEqual(common, one)) {
            common = {};
            mixed = true;
        }
    };
    const auto same = [](auto a, auto b) { return a == b; };
    const auto sameText = [](const wchar_t* a, const wchar_t* b) { return std::wcscmp(a, b) == 0; };

    for (int i = 0; i < count; ++i) {
        if (!objects[i]) continue;
        Info own{};
        if (DEProcessMessage(objects[i], get_graphic_attributes_info, &own) < 0) continue;
        const Info one = completeInfo(objects[i], own.mask);
        all.mask |= one.mask;
        for (size_t k = 0; k < std::size(slots); ++k)
            unite(all.*slots[k].object, one.*slots[k].object, isMixed[k], same);
        if (one.mask & DELabelFont) {
            unite(all.font.family, one.font.family, isFamilyMixed, sameText);
            unite(all.font.pointSize, one.font.pointSize, isSizeMixed, same);
            if (all.font.style < 0) {
                all.font.style = one.font.style;
            } else if (one.font.style >= 0) {
                mixedStyles |= (all.font.style ^ one.font.style) & (DEBoldStyle | DEItalicStyle);
                all.font.style &= ~static_cast<int>(mixedStyles);
            }
        }
        unite(all.hiddenFlags, one.hiddenFlags, isStateMixed, same);
        all.anyHiddenFlags |= one.hiddenFlags;
    }
    if (all.mask & DELabelFont) {
        all.mask |= all_font_parts;
        if (mixedStyles & DEBoldStyle) all.mask &= ~DEFontBold;
        if (mixedStyles & DEItalicStyle) all.mask &= ~DEFontItalic;
        if (isFamilyMixed) all.mask &= ~DEFontFamily;
        if (isSizeMixed) all.mask &= ~DEFontSize;
    }
    return all;
}

int answerMerge(DEMergeGraphicAttributes& request)
{
    if (!request.result || (request.count > 0 && !request.objects)) return -1;
    *request.result = merge(request.count, request.objects);
    return 1;
}

// ---------------------------------------------------------------------------------------------- the record

void answerInfo(sDEObject* object, const Graphics& rep, Info& info)
{
    info = {};
    info.mask = rep.mask;
    info.style = DELookupAttributeElement(object, graphic_style, 0, 1, gobject);
    for (const Slot& slot : slots)
        info.*slot.object = DELookupAttributeElement(object, slot.attribute, 0, 1, slot.classId);
    if (rep.mask & DELabelFont) info.font = rep.font.info;
    info.hiddenFlags = rep.state;
}

void setFont(Font& font, const Info& info)
{
    if (info.font.family && *info.font.family) font.setFamily(info.font.family);
    if (info.font.pointSize > 0) font.info.pointSize = info.font.pointSize;
    if (info.font.style < 0) return;
    // The record may give only some of the style's bits.
    const int given = !(info.mask & all_font_parts)
                          ? ~0
                          : (info.mask & DEFontBold ? DEBoldStyle : 0) | (info.mask & DEFontItalic ? DEItalicStyle : 0);
    font.info.style = (font.info.style & ~given) | (info.font.style & given);
}

int setInfo(sDEObject* object, Graphics& rep, const Info& info)
{
    for (const Slot& slot : slots)
        if (info.*slot.object && rep.mask & slot.bit) DESetAttribute(object, slot.attribute, 1, &(info.*slot.object));
    if (rep.mask & DELabelFont) setFont(rep.font, info);
    if (rep.mask & DEGraphicState && info.hiddenFlags) rep.state = info.hiddenFlags | DEHiddenPartsGiven;
    forget(object, rep);
    return 0;
}

// ---------------------------------------------------------------------------------------------- stored form

int writeFont(const Graphics& rep, sDETreeRep* node)
{
    return serializeFont(&rep.font.info, node) < 0 ? -1 : passOn;
}

int readFont(sDEObject* object, Graphics& rep, const sDETreeRep* element)
{
    const int answer = parseFont(&rep.font.info, element);
    if (answer) forget(object, rep);
    return answer ? answer : passOn;
}

bool writeState(const Graphics& rep, std::wstring& text)
{
    DESerializeBitset(static_cast<unsigned char>(rep.state), std::size(GObjectStateBitNames), GObjectStateBitNames,
                      DEOutStreamToString(text));
    return rep.state != 0;
}

int readState(sDEObject* object, Graphics& rep, const wchar_t* text)
{
    unsigned bits = 0;
    if (text && *text) {
        if (DEParseBitset(text, nullptr, std::size(GObjectStateBitNames), GObjectStateBitNames, &bits) <= 0) return -1;
        bits |= DEHiddenPartsGiven;
    }
    rep.state = bits;
    forget(object, rep);
    return 1;
}

// ---------------------------------------------------------------------------------------------- the class

void start(sDEObject* object, Graphics& rep, const unsigned* mask)
{
    if (mask) rep.mask = *mask;
    // A style always says something about hidden parts.
    if (isA(object, gstyle)) rep.state = DEHiddenPartsGiven;
}

// Passed on, since the class that a class derives from may have something to do as well.
int forgetAndPassOn(sDEObject* object, Graphics& rep)
{
    forget(object, rep);
    return passOn;
}

int acceptMember(const Graphics& rep, const int& classId)
{
    return DEIsClassA(classId, animation_data) > 0 ? !rep.animation : passOn;
}

int memberAdded(Graphics& rep, sDEObject* member)
{
    if (isA(member, animation_data)) {
        rep.animation = member;
        DESetObjectStateBits(member, DENoSerialize, 0);
    }
    return passOn;
}

int memberRemoved(Graphics& rep, sDEObject* member)
{
    if (rep.animation == member) rep.animation = nullptr;
    return passOn;
}

int showFacet(sDEObject* object, DETextFacetRequest& request)
{
    if (!request.facet || !request.out) return -1;
    return std::wcscmp(request.facet, L"type") == 0 ? answerTypeFacet(object, request) : passOn;
}

const Class<Graphics> gobject_class{
    .id = gobject,
    .attributes = graphicAttributes(),
    .stored = {{gstate, writeState, readState}},
    .messages =
        {
            {notify_creation, start},
            {create_links,
             [](sDEObject* object, Graphics& rep) {
                 rep.isLinked = true;
                 return forgetAndPassOn(object, rep);
             }},
            {notify_attribute_destroyed, forgetAndPassOn},
            {notify_owner_changed, forgetAndPassOn},
            {notify_subject_value_changed, forgetAndPassOn},
            {operate,
             [](sDEObject* object, Graphics& rep) {
                 forget(object, rep);
                 return 0;
             }},
            {serialize_value_elements, writeFont},
            {parse_value_element, readFont},
            {query_accept_member, acceptMember},
            {notify_member_added, memberAdded},
            {notify_member_removed, memberRemoved},
            {get_merge_graphic_attributes_info, answerMerge},
            {get_graphic_attributes_info, answerInfo},
            {set_graphic_attributes_info, setInfo},
            {get_graphic_attributes_local_values, answerLocalValues},
            {get_graphic_attributes_values, answerValues},
            {check_subtype,
             [](sDEObject* object, sDEObject*& candidate) { return isA(candidate, DEGetClass(object)); }},
            {get_text_facet, showFacet},
            {query_accept_name_label, 1},
        },
};

} // namespace

bool showsSurface(sDEObject* object)
{
    Values looks{};
    return DEProcessMessage(object, get_graphic_attributes_values, &looks) != 1 || !(looks.mask & DESurfaceStyle) ||
           looks.surfaceStyle != 0;
}

int registerGobjectClass()
{
    known_style_names.clear(); // an engine that starts anew gives names other ids
    return registerClass(gobject_class);
}

} // namespace de
