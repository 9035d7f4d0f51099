// The sentences of a history. An entry is the object's type and name, then what its construction says of itself:
// "line l1, through ${-4} and ${-9}". Each id there becomes the name of a listed object, or the description of one that
// isn't listed. Objects without a name are numbered within their kind. All words come from the language's texts.

#include "history.h"

#include "formula-text.h"

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

#include <unordered_map>
#include <unordered_set>

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- kinds of objects

std::wstring className(int classId)
{
    const wchar_t* name = DEGetString(classId);
    return name ? name : L"";
}

// Numbered objects go by their kind, "point"; others by how they came about, "vertex".
std::wstring typeOf(sDEObject* object, bool isNumbered)
{
    if (isA(object, real) || (isNumbered && isA(object, point3))) return className(DEGetClass(object));
    std::wstring type;
    if (isNumbered && (isA(object, subline3) || isA(object, subplane3))) appendTextFacet(object, L"type", type);
    if (type.empty()) appendTextFacet(historyRelation(object), L"type", type);
    if (type.empty()) appendTextFacet(object, L"type", type);
    return type;
}

// Objects of one group share their letter.
std::wstring groupOf(sDEObject* object)
{
    for (const int classId : {expression, real, point3, polynet3, vector3})
        if (isA(object, classId)) return className(classId);
    if (DEConic3Info info{}; isA(object, conic3))
        if (DEProcessMessage(object, get_conic3_info, &info) <= 0 || info.type != DECircle) return className(conic3);
    if (DESubplane3Info info{}; isA(object, subplane3) && DEProcessMessage(object, get_subplane3_info, &info) > 0) {
        if (info.type == DETriangle) return L"triangle3";
        if (info.type == DEConvexPolygon || info.type == DEGeneralPolygon) return L"polygon3";
    }
    return typeOf(object, true);
}

// ---------------------------------------------------------------------------------------------- looks

bool isHidden(sDEObject* object)
{
    int layer = 0;
    return DEProcessMessage(DEGetAttributeElement(shownObject(object), graphic_layers, 0), get_int_value, &layer) !=
               1 ||
           !(layer & 1);
}

DEGraphicAttributesValues looksOf(sDEObject* object)
{
    DEGraphicAttributesValues values{};
    DEProcessMessage(object, get_graphic_attributes_values, &values);
    return values;
}

std::wstring inElement(const std::wstring& name, const std::wstring& text, const std::wstring& attributes = {})
{
    return L"<" + name + attributes + L">" + text + L"</" + name + L">";
}

std::wstring withoutTags(std::wstring_view markup)
{
    std::wstring text;
    bool isTag = false;
    for (const wchar_t c : markup) {
        isTag |= c == L'<';
        if (!isTag) text += c;
        isTag &= c != L'>';
    }
    return text;
}

std::wstring bulletOf(sDEObject* object)
{
    const bool isAnimated = DEProcessMessage(object, query_animated, nullptr) == 1;
    const std::wstring bullet = inElement(L"zvsnor", isAnimated ? L"&#x25B6; " : L"&#x25CF; ");
    const DEGraphicAttributesValues looks = looksOf(shownObject(object));
    const unsigned char* color = looks.mask & DESurfaceColor1 ? looks.surfaceColor1.colors[0]
                                 : looks.mask & DECurveColor1 ? looks.curveColor1.colors[0]
                                 : looks.mask & DEPointColor  ? looks.pointColor.colors[0]
                                 : looks.mask & DELabelColor  ? looks.labelColor
                                                              : nullptr;
    if (!color) return bullet;
    std::wstring attribute = L" color=#";
    for (const unsigned char part : std::span(color, 3))
        for (const int digit : {part / 16, part % 16}) attribute += L"0123456789ABCDEF"[digit];
    return inElement(L"font", bullet, attribute);
}

// The panel finds the object under the pointer by this element.
std::wstring mention(sDEObject* object, DEHistoryMention kind, const std::wstring& text)
{
    const int id = DEGetID(object);
    return id ? inElement(L"zvso", text, L" id=" + std::to_wstring(DEHistoryCode(id, kind))) : text;
}

// ---------------------------------------------------------------------------------------------- the writer

class Writer {
  public:
    Writer(sDEObject* document, const DEHistoryValues& options)
        : document_(document), options_(options), list_(document, options.syntheticFilter)
    {
        const wchar_t* language = nullptr;
        // German articles would have to follow gender and case.
        hasArticles_ = getSettingsStringValue(DEGetTopOwner(document), L"app_settings/language", &language) != 1 ||
                       !language || language != std::wstring_view(L"de_de");
        giveNames();
    }

    std::wstring entries() const
    {
        std::wstring text;
        for (sDEObject* object : list_.objects) {
            if (options_.hiddenFilter && isHidden(object)) continue;
            const bool isBrief = options_.shortDescription || list_.synthetic.contains(object) || isFixture(object);
            const std::wstring line = bulletOf(object) + entry(object, isBrief);
            text += inElement(L"zvsli", options_.wordWrap ? line : inElement(L"nobr", line));
        }
        return text;
    }

    std::wstring parents(sDEObject* object) const
    {
        sDEObject* relation = DEGetControllingRelation(object);
        std::wstring text;
        if (appendTextFacet(relation, L"parents", text)) return filledIn(text.substr(0, text.rfind(L'}') + 1), true, 0);
        for (sDEObject* input : inputsOf(relation)) text += (text.empty() ? L"" : L"<br>") + entry(input, true);
        return text;
    }

  private:
    struct Name {
        std::wstring type, name;
        bool isDefinite; // "the point A", not "a point"
    };

    // Objects that come with the template have their names in the language: "the origin".
    bool isFixture(sDEObject* object) const
    {
        const int id = historySpecificID(object);
        return id > 0 && memberNamed(document_, className(id) + L"_string");
    }

    // What a label says before the value that it shows, which means nothing in another text.
    static std::wstring givenName(sDEObject* object)
    {
        const bool isNumber = isA(object, real) || isA(object, expression);
        sDEObject* label = isNumber ? getFirstContainingLabel(object) : getNameLabel(object);
        std::wstring name;
        appendTextFacet(label, L"value", name);
        name.erase(std::min(name.find(L"<zvobject"), name.size()));
        name.erase(name.find_last_not_of(L" \u00a0\u2003\u2004\u2005=:") + 1);
        if (name.empty() || (isNumber && nameInCaption(withoutTags(name) + L'=').empty())) return {};
        const DEFontInfo font = looksOf(label).labelFont;
        return inElement(L"b", font.style > 0 && font.style & DEItalicStyle ? inElement(L"i", name) : name);
    }

    // An object without a name goes by a letter and its place among those with this letter, unless somebody has called
    // another object so.
    void giveNames()
    {
        std::unordered_set<std::wstring> taken;
        for (sDEObject* object : list_.objects) {
            const Name& known = names_[object] = {typeOf(object, true), givenName(object), true};
            taken.insert(nameInCaption(withoutTags(known.name)));
        }
        std::unordered_map<std::wstring, int> counts;
        for (sDEObject* object : list_.objects) {
            Name& known = names_[object];
            if (known.name.empty() && isFixture(object)) {
                known = {className(historySpecificID(object)), {}, false};
                continue;
            }
            std::wstring letter;
            appendStringValue(document_, (L"auto_label_" + groupOf(object) + L"_string").c_str(), letter);
            int& number = ++counts[letter];
            if (!known.name.empty()) continue;
            while (taken.contains(letter + std::to_wstring(number))) ++number;
            known.name = inElement(L"i", letter + inElement(L"zvsind", std::to_wstring(number)));
        }
    }

    // "point A", or with an article "the point A". A role stands for a grammatical case.
    std::wstring nounFor(sDEObject* object, bool withArticle, const std::wstring& role = {}) const
    {
        const auto listed = names_.find(object);
        const Name name = listed != names_.end() ? listed->second
                          : isFixture(object)    ? Name{className(historySpecificID(object)), {}, false}
                                                 : Name{typeOf(object, false), givenName(object), false};
        std::wstring key, text;
        if (hasArticles_ && withArticle) key = name.isDefinite || !name.name.empty() ? L"the_" : L"a_";
        if (hasArticles_ && !role.empty()) key += role + L'_';
        if (!appendStringValue(document_, (key + name.type + L"_string").c_str(), text)) return L"(?)";
        return name.name.empty() ? text : text + L' ' + name.name;
    }

    std::wstring entry(sDEObject* object, bool isBrief) const
    {
        std::wstring text = mention(object, DEHistoryEntry, nounFor(object, false));
        std::wstring how = isBrief ? L"" : description(object, nullptr, 0);
        takeDots(how);
        if (!how.empty()) text += L", " + how;
        if (isHidden(object)) text = inElement(L"font", text, L" color=#A0A0A0");
        return isDefined(object) ? text : inElement(L"s", text);
    }

    std::wstring description(sDEObject* object, const wchar_t* article, int depth) const
    {
        constexpr int deepest = 8; // nobody could follow more, and a damaged document may have a circle
        std::wstring text;
        DEOutStreamToString collector(text);
        DETextFacetRequest request{};
        request.facet = L"desc";
        request.prefix = article;
        request.out = collector;
        if (depth > deepest || DEProcessMessage(historyRelation(object), get_text_facet, &request) != 1) return {};
        return filledIn(withNamesOfInputs(text), false, depth + 1);
    }

    // A formula calls its inputs a, b and c, each with a link to the object. A polygon or a hull has one link, to all.
    std::wstring withNamesOfInputs(std::wstring text) const
    {
        constexpr std::wstring_view link = L"<zvanchor index=", end = L"</zvanchor>";
        for (size_t at = 0; (at = text.find(link, at)) != text.npos;) {
            int id = 0;
            DEParseInt(text.c_str() + at + link.size(), nullptr, &id);
            sDEObject* linked = DEGetMemberByID(document_, id);
            const auto input = names_.find(linked);
            const size_t letter = text.find(L'>', at) + 1, last = text.find(end, letter);
            if (last == text.npos) break;
            if (std::wstring_view(text).substr(0, letter).ends_with(L"=parents>"))
                text.replace(letter, last - letter, inputNames(linked));
            else if (input != names_.end())
                text.replace(letter, last - letter, input->second.name);
            at = text.find(end, letter) + end.size();
        }
        return text;
    }

    // "(A, B, C, D)"
    std::wstring inputNames(sDEObject* object) const
    {
        constexpr int most = 12; // are read, and who wants to know more counts in the figure
        std::wstring parents, text;
        appendTextFacet(historyRelation(object), L"parents", parents);
        int count = 0;
        fillPlaceholders(parents, [&](const std::wstring& content) {
            int id = 0;
            DEParseInt(content.c_str(), nullptr, &id);
            const auto input = names_.find(DEGetMemberByID(document_, id));
            const bool isNamed = input != names_.end() && !input->second.name.empty();
            if (++count <= most) {
                text += count == 1 ? L"(" : L", ";
                text += isNamed ? mention(input->first, DEHistoryParent, input->second.name) : L"${" + content + L'}';
            }
            return std::wstring();
        });
        return text + (count > most ? L", …)" : L")");
    }

    std::wstring reference(sDEObject* object, const std::wstring& role, bool isParentList, int depth) const
    {
        if (!object) return L"(?)";
        if (names_.contains(object)) {
            const std::wstring text = mention(object, DEHistoryParent, nounFor(object, true, role));
            const bool isLit = hasState(object, DEHighlighted) || hasState(shownObject(object), DEHighlighted);
            return isParentList && isLit ? inElement(L"font", text, L" color=#0000FF") : text;
        }
        const std::wstring article = role.empty() ? L"the" : L"the_" + role;
        std::wstring text = description(object, hasArticles_ ? article.c_str() : nullptr, depth);
        const bool standsAlone = !text.empty() && !takeDots(text) && givenName(object).empty();
        if (standsAlone) return text;
        return nounFor(object, true, role) + (text.empty() ? L"" : L" (" + text + L')');
    }

    // A text begins with dots where its object must be named before it: "a line (through A and B)", but "an edge of c".
    static bool takeDots(std::wstring& text)
    {
        const bool hasDots = text.starts_with(L'…');
        if (hasDots) text.erase(0, 1);
        return hasDots;
    }

    // Replaces every "${id}" and "${id:role}".
    std::wstring filledIn(const std::wstring& pattern, bool isParentList, int depth) const
    {
        return fillPlaceholders(pattern, [&](const std::wstring& content) {
            const size_t colon = content.rfind(L':');
            int id = 0;
            DEParseInt(content.c_str(), nullptr, &id);
            return reference(DEGetMemberByID(document_, id), colon == content.npos ? L"" : content.substr(colon + 1),
                             isParentList, depth);
        });
    }

    sDEObject* document_;
    const DEHistoryValues& options_;
    HistoryList list_;
    bool hasArticles_;
    std::unordered_map<sDEObject*, Name> names_; // of the listed objects
};

} // namespace

std::wstring historyText(sDEObject* document, const DEHistoryValues& options)
{
    return Writer(document, options).entries();
}

std::wstring parentListText(sDEObject* object, const DEHistoryValues& options)
{
    return Writer(DEGetOwner(object), options).parents(object);
}

} // namespace de
