/*
 * Turns the members of a document into lines of text and carries out typed changes on them.
 * describeMembers walks an owner and its members in depth; for each line, describe puts together
 * kind, name and value, and describeConstruction names the inputs of the controlling relation. The
 * texts are asked from the objects by messages, and plainText strips the markup from what is
 * shown. In change, find looks up an object by its id or by the same name that nameOf puts into a
 * line, so a listed name can be typed back. No state is kept between calls.
 */
#include "values.h"

#include <algorithm>
#include <set>
#include <zyvde-base.h>
#include <zyvde-class.h>

using namespace names;

namespace {

// The precision shownFacet asks for by default; the live items of a label bring their own.
constexpr int decimals = 4;

// Text as people read it: without the tags and references of the markup.
std::wstring plainText(const std::wstring& markup)
{
    // Each reference is decoded once, since the text is read in a single pass: "&amp;lt;" becomes
    // "&lt;" and not "<".
    constexpr std::pair<std::wstring_view, wchar_t> references[] = {
        {L"&quot;", L'"'}, {L"&amp;", L'&'}, {L"&apos;", L'\''}, {L"&lt;", L'<'}, {L"&gt;", L'>'}, {L"&nbsp;", L' '}};
    std::wstring text;
    for (size_t i = 0; i < markup.size(); ++i) {
        if (markup[i] == L'<') {
            if (markup.compare(i, 4, L"<br>") == 0) text += L", ";
            // A tag that is never closed swallows the rest: find gives npos, min makes it the
            // size, and the loop ends.
            i = std::min(markup.find(L'>', i), markup.size());
            continue;
        }
        wchar_t character = markup[i];
        const wchar_t* end = nullptr;
        int code = 0;
        if (markup.compare(i, 2, L"&#") == 0 && DEParseInt(&markup[i + 2], &end, &code) > 0 && *end == L';') {
            character = static_cast<wchar_t>(code);
            // Leaves i on the semicolon, which the loop then steps over. For "&#8730;" at 0, end
            // is at 6, the character is √, and reading goes on at 7. No reference below starts
            // with a semicolon, so a character decoded here isn't decoded again.
            i = end - markup.data();
        }
        for (const auto& [reference, meaning] : references)
            if (markup.compare(i, reference.size(), reference) == 0) {
                character = meaning;
                i += reference.size() - 1;
                break;
            }
        text += character;
    }
    return text;
}

// One facet of an object as a text shows it, "(1, √2, 3)" for the coordinates of a point. The numbers are exact where
// they have such a form.
std::wstring shownFacet(sDEObject* object, const std::wstring& facet, int item = 0, int precision = decimals,
                        int approx = 1)
{
    std::wstring markup;
    DEOutStreamToString stream(markup);
    DETextFacetRequest request{};
    request.item = item;
    request.facet = facet.c_str();
    request.precision = precision;
    request.approx = approx;
    request.out = stream;
    // When the answer isn't positive, whatever was already written to the stream is dropped.
    return DEProcessMessage(object, get_text_facet, &request) > 0 ? markup : L"";
}

std::wstring shownValue(sDEObject* object)
{
    // The object itself names the facet that holds its coordinates. One that names none is asked
    // for "x".
    std::wstring facet;
    DEOutStreamToString stream(facet);
    DEProcessMessage(object, get_coordinates_facet, &stream.stream);
    return plainText(shownFacet(object, facet.empty() ? L"x" : facet));
}

// "facet=x" in the tag of a live item.
std::wstring attributeOf(const std::wstring& tag, const std::wstring& name)
{
    // The space before and the equals sign after keep a name from matching inside a longer one. In
    // "<zvobject index=2 facet=x>", "facet" is found at 17, its value starts at 17 + 5 + 2 = 24
    // and ends before the ">" at 25.
    const size_t start = tag.find(L' ' + name + L'=');
    if (start == tag.npos) return {};
    const size_t value = start + name.size() + 2;
    return tag.substr(value, tag.find_first_of(L" >", value) - value);
}

// The text of a label, with what its live items show now.
std::wstring shownText(sDEObject* label)
{
    constexpr std::wstring_view item = L"<zvobject", end = L"</zvobject>";
    std::wstring markup = shownFacet(label, L"value");
    for (size_t start = 0; (start = markup.find(item, start)) != markup.npos;) {
        const std::wstring tag = markup.substr(start, markup.find(L'>', start) + 1 - start);
        const auto number = [&](const wchar_t* name) {
            int value = 0;
            DEParseInt(attributeOf(tag, name).c_str(), nullptr, &value);
            return value;
        };
        // The label, not the object behind the item, is asked for the facet, with the index,
        // precision and approx written in the tag.
        const std::wstring shown =
            shownFacet(label, attributeOf(tag, L"facet"), number(L"index"), number(L"precision"), number(L"approx"));
        const size_t stop = markup.find(end, start);
        // The whole element goes, from its opening tag to the end of its closing one: with start 5
        // and stop 30, 30 + 11 - 5 = 36 characters. Without a closing tag only the opening one is
        // replaced.
        markup.replace(start, stop == markup.npos ? tag.size() : stop + end.size() - start, shown);
        // Goes on behind the inserted text, so what an item shows isn't searched for further
        // items.
        start += shown.size();
    }
    return plainText(markup);
}

// Values that are kept for the program only have several lines.
std::wstring storedValue(sDEObject* object)
{
    // The object writes its elements into a temporary node, as if it were being saved. The last
    // "value" element with a text wins, and that text is copied before the node is destroyed.
    sDETreeRep* node = DECreateTreeRep(DEGetClass(object), nullptr);
    DEProcessMessage(object, serialize_value_elements, node);
    std::wstring text;
    for (const sDETreeRep* element = node->child; element; element = element->next)
        if (element->name == value && element->text) text = element->text;
    DEDestroyTreeRep(node);
    return text.find(L'\n') == text.npos ? text : L"";
}

// What a text calls the object: "circle3" for some conics, "area3" for a number that is one. The mark of a distance
// answers for its number too, but isn't one.
std::wstring kindOf(sDEObject* object)
{
    // A label isn't asked for its type, so it goes by the name of its class.
    const std::wstring type = DEIsA(object, glabel) > 0 ? L"" : shownFacet(object, L"type");
    sDEObject* relation = DEGetControllingRelation(object);
    // If the relation gives the same type, the type belongs to the number that the relation
    // computes. Then only a real keeps it, and another object falls back to its class.
    const bool isOfNumber = relation && shownFacet(relation, L"type") == type;
    return type.empty() || (isOfNumber && DEIsA(object, real) <= 0) ? DEGetString(DEGetClass(object)) : type;
}

// Objects of figures are known by their labels, others by their ids.
std::wstring nameOf(sDEObject* object)
{
    std::wstring name;
    if (sDEObject* label = de::getNameLabel(object)) name = shownText(label);
    // The id stands in when there is no label or the label shows nothing. An object with neither
    // has an empty name.
    if (name.empty() && DEGetID(object)) DESerializeID(DEGetID(object), DEOutStreamToString(name));
    return name;
}

std::vector<sDEObject*> membersOf(sDEObject* owner)
{
    std::vector<sDEObject*> members;
    DEGetMembersMatchingClass(owner, 0, DEObjectStreamToVector(members));
    return members;
}

// An id is tried before a name. Comparing names builds the shown name of one member after another,
// so it costs far more than the id. If two members share a name, the first one in the document's
// order is taken.
sDEObject* find(sDEObject* document, const std::wstring& name)
{
    int id = 0;
    DEParseID(name.c_str(), &id);
    if (sDEObject* object = DEGetMemberByID(document, id)) return object;
    const std::vector<sDEObject*> members = membersOf(document);
    const auto found = std::ranges::find(members, name, nameOf);
    return found == members.end() ? nullptr : *found;
}

// "real width = 3 cm": what the object is, its name, and what it shows to a user, if anything.
std::wstring describe(sDEObject* object)
{
    std::wstring line = kindOf(object);
    if (const std::wstring name = nameOf(object); !name.empty()) line += L' ' + name;
    // Stops before any value is asked for, as an undefined object has none to show.
    if (!de::isDefined(object)) return line + L" is undefined";
    std::wstring text = DEIsA(object, glabel) > 0 ? shownText(object) : shownValue(object);
    // What a construction computes follows from what it was built on.
    if (text.empty() && !DEGetControllingRelation(object)) text = storedValue(object);
    if (text.empty()) return line;
    // A text that already holds an equation is set off by a colon, so that the line doesn't read
    // as two assignments: "real width = 3 cm", but "conic3 c: x + y = 1".
    return line + (text.find(L" = ") == text.npos ? L" = " : L": ") + text;
}

// "line_by_two_points3 A B" or, with several kinds of inputs, "polynet_by_polygon_and_point3 point=S subplane=%11".
std::wstring describeConstruction(sDEObject* object)
{
    sDEObject* relation = DEGetControllingRelation(object);
    if (!relation) return L"";
    std::wstring text = DEGetString(DEGetClass(relation));
    std::vector<int> attributes;
    DEIntegerStreamToVector stream(attributes);
    DEGetAttributeNames(relation, &stream.stream);
    constexpr std::wstring_view prefix = L"in_";
    // Keeps the inputs only. It also makes it right to skip prefix.size() characters of each name
    // further down.
    std::erase_if(attributes,
                  [=](int attribute) { return !std::wstring_view(DEGetString(attribute)).starts_with(prefix); });
    for (const int attribute : attributes) {
        if (attributes.size() > 1) text += L' ' + std::wstring(DEGetString(attribute) + prefix.size()) + L'=';
        for (int i = 0; i < DEGetAttributeSize(relation, attribute); ++i) {
            // The first element follows its "point=" directly and later ones follow a comma, as in
            // "point=S,T". With a single kind of input there is no "=" and every element follows a
            // space.
            if (text.back() != L'=') text += attributes.size() > 1 ? L',' : L' ';
            text += nameOf(DEGetAttributeElement(relation, attribute, i));
        }
    }
    return text;
}

// Names are told with what they name.
bool isName(sDEObject* object)
{
    // Needs an input object as well: a name label that names nothing still gets its own line.
    return DEIsA(object, glabel) > 0 && de::isNameLabel(object) &&
           DEGetAttributeElement(DEGetControllingRelation(object), in_object, 0);
}

} // namespace

std::vector<Line> describeMembers(sDEObject* owner)
{
    std::vector<Line> lines;
    const std::vector<sDEObject*> members = membersOf(owner);
    std::set<sDEObject*> told;
    // Relations are told in the construction of their results, so they get no line of their own.
    // Members without a relation put a null into the set, which matches no member.
    for (sDEObject* member : members) told.insert(DEGetControllingRelation(member));
    for (sDEObject* member : members) {
        // What is skipped here is skipped with its own members, since the recursion comes after.
        if (told.contains(member) || isName(member) || DEGetObjectStateBits(member, DENoSerialize)) continue;
        lines.push_back({member, describe(member), describeConstruction(member)});
        for (Line& line : describeMembers(member))
            lines.push_back({line.object, L"    " + line.text, line.construction});
    }
    return lines;
}

std::wstring change(sDEObject* document, std::wstring_view assignment)
{
    // The first "=" splits, so the value may hold more of them: "c=x=1" sets c to "x=1". The dot
    // is looked for in the target alone, so "width=3.5" has no facet.
    const size_t equals = assignment.find(L'=');
    if (equals == assignment.npos) return L"a change is written NAME=VALUE";
    const std::wstring typed(assignment.substr(equals + 1));
    const std::wstring target(assignment.substr(0, equals));
    const size_t dot = target.find(L'.');
    const std::wstring name = target.substr(0, dot);

    sDEObject* object = find(document, name);
    if (!object) return L"the document has no object '" + name + L"'";
    int answer = 0;
    if (dot != target.npos) {
        const std::wstring facet = target.substr(dot + 1);
        // The request points into facet and typed, which must outlive the message.
        DESetTextFacetRequest request{0, facet.c_str(), 0, 0, 0, typed.c_str()};
        answer = DEProcessMessage(object, set_text_facet, &request);
    } else {
        // Only the stored value is refused here. A facet of a computed object is left to that
        // object, which may accept or reject the text.
        if (DEGetControllingRelation(object)) return L"'" + name + L"' is computed from other objects";
        sDETreeRep* element = DECreateTreeRep(value, typed.c_str());
        answer = DEProcessMessage(object, parse_value_element, element);
        DEDestroyTreeRep(element);
    }
    // Any answer that isn't positive counts as a refusal, for both ways of changing.
    return answer > 0 ? L"" : L"'" + target + L"' can't be '" + typed + L"'";
}
