// Nets, folding contexts and the names of reference polyhedra as documents store them.
//
// A text is a list of items in brackets, each a letter with its values. A face names its shape, so a net is rebuilt
// from a few numbers:
//   (F(R(4,5),X(0,0,0),Q(1,0,0,0),D1),F(...),L(0,1,1,3,90))
#include "nets/folding3.h"
#include <string_view>
#include <utility>

namespace mk::Nets {

// ---- reading: blanks may stand before letters and punctuation, but not inside X and Q

static void skipBlanks(TextReader& reader)
{
    const wchar_t* place = reader.position();
    while (*place == L' ' || (*place >= L'\t' && *place <= L'\r')) place++;
    reader = TextReader(place);
}

// Skips blanks first, and they stay skipped when the expected character is not there, so the next
// attempt starts at the character that was refused.
static bool mark(TextReader& reader, wchar_t expected)
{
    skipBlanks(reader);
    return reader.character(expected);
}

// Calls item(letter) for every item of a list.
template <class Item> static bool parseItems(TextReader& reader, Item item)
{
    // A list needs at least one item: in `()` the closing bracket is handed to `item` as a letter,
    // and the callers refuse it.
    if (!mark(reader, L'(')) return false;
    do {
        skipBlanks(reader);
        // The letter is looked at first and then consumed, so `item` finds the reader right behind
        // it, at the values. At the end of the text the character is zero, and the list fails
        // instead of running on.
        const wchar_t letter = *reader.position();
        if (!letter || !reader.character(letter) || !item(letter)) return false;
    } while (mark(reader, L','));
    return mark(reader, L')');
}

// The two overloads let `values` mix whole and fractional numbers: the type of each variable
// decides how its text is read.
static bool read(TextReader& reader, int& value)
{
    return reader.integer(value);
}
static bool read(TextReader& reader, double& value)
{
    return reader.number(value);
}

template <class... Values> static bool values(TextReader& reader, Values&... value)
{
    // The exchange yields the opening bracket for the first value and a comma for each later one.
    // The fold runs from left to right and stops at the first failure; for `(4,5)` it takes `(`,
    // 4, `,`, 5 and then `)`. Variables read before a failure keep their new values.
    wchar_t separator = L'(';
    return ((mark(reader, std::exchange(separator, L',')) && read(reader, value)) && ...) && mark(reader, L')');
}

static bool parseTranslation(TextReader& reader, Mapping& mapping)
{
    return reader.tuple(3, mapping.translation.v);
}

static bool parseRotation(TextReader& reader, Mapping& mapping)
{
    double q[4];
    // Normalizing takes out what rounding in the text did to the length, so that the axes come out
    // as unit vectors. A quaternion that can't be normalized makes the text invalid.
    if (!reader.tuple(4, q) || !normalize(4, q)) return false;
    double m[9];
    qmatrix(q, m, 3);
    for (int i = 0; i < 3; i++) mapping.rotation[i] = xyz(m + 3 * i);
    return true;
}

static bool parse(TextReader& reader, Face& face)
{
    // The items may come in any order, because the vertices are placed in space only after the
    // whole face is read. `R(4,5)` makes a square of side 5; `S` has the extra number `d`, which
    // `R` fixes at 1.
    return parseItems(reader, [&](wchar_t letter) {
        int n, d;
        double a, b, c;
        switch (letter) {
        case L'R': return values(reader, n, a) && face.setToRegularPolygon(n, 1, a);
        case L'S': return values(reader, n, d, a) && face.setToRegularPolygon(n, d, a);
        case L'T': return values(reader, a, b, c) && face.setToTriangle(a, b, c);
        case L'B': return values(reader, a, b) && face.setToRectangle(a, b);
        case L'G': return true; // built from points, which the text doesn't hold: its construction builds it again
        case L'X': return parseTranslation(reader, face.mapping);
        case L'Q': return parseRotation(reader, face.mapping);
        case L'I': return reader.integer(face.drawId);
        case L'D': return reader.number(face.mapping.scale);
        default: return false;
        }
    });
}

static bool parseLink(TextReader& reader, Net& net)
{
    EdgeRef a, b;
    double degrees;
    if (!values(reader, a.face, a.edge, b.face, b.edge, degrees)) return false;
    // A link can only name faces that stand before it in the text. This test has to come first,
    // since `at` indexes without checking.
    if (!net.hasEdge(a.face, a.edge) || !net.hasEdge(b.face, b.edge) || a.face == b.face) return false;
    // `glue` would quietly let go of earlier twins, so a second link to the same edge has to be
    // refused here.
    if (net.at(a).twin || net.at(b).twin) return false;
    net.glue(a, b);
    // `L(0,1,1,3,90)` joins edge 1 of face 0 to edge 3 of face 1 and gives both sides PI/2. The
    // text has one angle per link, which serves as the rest angle too.
    for (EdgeRef edge : {a, b}) net.at(edge).angle = net.at(edge).restAngle = degrees * DEG_TO_RAD;
    return true;
}

bool parse(TextReader& reader, Net& net)
{
    net.clear();
    const bool read = parseItems(reader, [&](wchar_t letter) {
        if (letter == L'L') return parseLink(reader, net);
        if (letter != L'F') return false;
        Face& face = net.faces.emplace_back();
        if (!parse(reader, face)) return false;
        // Shape and placement are both known only now. Mapping earlier would leave world positions
        // behind that a later `X`, `Q` or `D` makes wrong.
        face.map();
        return true;
    });
    // Index 0 exists whenever reading succeeds: a list has at least one item, and a link can't be
    // the first. After a failure no half-read net remains.
    if (read)
        net.referenceFace = 0;
    else
        net.clear();
    return read;
}

bool parse(TextReader& reader, FoldingContext& context)
{
    // Old links must go, as new ones are appended. Unlike a net, a context that fails to parse
    // keeps what was read up to the failure.
    context = {};
    return parseItems(reader, [&](wchar_t letter) {
        LinkInfo link;
        switch (letter) {
        case L'X': return parseTranslation(reader, context.mapping);
        case L'Q': return parseRotation(reader, context.mapping);
        // Here `S` is the scale, while inside a face it stands for a shape and `D` holds the
        // scale.
        case L'S': return reader.number(context.mapping.scale);
        case L'L':
            // Only the form is checked, as there is no net here to compare the indices with. The
            // opening is stored as written, without the conversion from degrees that links of a
            // net get.
            if (!values(reader, link.parent.face, link.parent.edge, link.child.face, link.child.edge, link.opening))
                return false;
            context.links.push_back(link);
            return true;
        default: return false;
        }
    });
}

// ---- writing

static void serializePlace(std::wostream& out, const Mapping& mapping)
{
    double m[9], q[4] = {1, 0, 0, 0};
    // Axis i fills the entries from 3 * i on, the same layout from which `parseRotation` takes the
    // axes.
    for (int i = 0; i < 9; i++) m[i] = mapping.rotation[i / 3][i % 3];
    rotq(m, 3, q);
    mk::serialize(out << L'X', 3, mapping.translation.v);
    mk::serialize(out << L",Q", 4, q);
}

static void serializeLink(std::wostream& out, EdgeRef a, EdgeRef b, double value)
{
    // The text begins with a comma, so another item must already have been written before the
    // first link.
    out << L",\n  L(" << a.face << L',' << a.edge << L',' << b.face << L',' << b.edge << L',';
    mk::serialize(out, value);
    out << L')';
}

void serialize(std::wostream& out, const Net& net)
{
    const wchar_t* separator = L"(\n  ";
    // The loop opens the bracket together with the first face; without faces it has to be opened
    // here.
    if (net.faces.empty()) out << separator;
    for (const Face& face : net.faces) {
        // A face without shape text is written as `G`, which keeps its place in the numbering, so
        // the indices in the links stay right.
        out << std::exchange(separator, L",\n    ") << L"F(" << (face.shapeText.empty() ? L"G" : face.shapeText)
            << L',';
        serializePlace(out, face.mapping);
        mk::serialize(out << L",D", face.mapping.scale);
        if (face.drawId) out << L",I" << face.drawId;
        out << L')';
    }
    for (int f = 0; f < net.faceCount(); f++)
        for (int e = 0; e < net.faces[f].edgeCount(); e++) {
            const EdgeRef edge{f, e}, twin = net.at(edge).twin;
            // Each pair is written once, from its lower side, since references compare by face and
            // then by edge. A free edge has the twin {-1, -1}, which is below every real edge, and
            // is passed over.
            if (twin > edge) serializeLink(out, edge, twin, net.at(edge).angle * RAD_TO_DEG);
        }
    out << L"\n)";
}

void serialize(std::wostream& out, const FoldingContext& context)
{
    serializePlace(out << L"(\n  ", context.mapping);
    for (const LinkInfo& link : context.links) serializeLink(out, link.parent, link.child, link.opening);
    out << L"\n)";
}

// ---- reference polyhedra: the names of the symbols 1 to 24

static constexpr std::wstring_view polyhedronNames[] = {L"",
                                                        L"tetra",
                                                        L"cube",
                                                        L"octa",
                                                        L"dodeca",
                                                        L"icosa",
                                                        L"sm-st-dodeca",
                                                        L"gr-st-dodeca",
                                                        L"gr-dodeca",
                                                        L"gr-icosa",
                                                        L"tr-tetra",
                                                        L"tr-cube",
                                                        L"tr-octa",
                                                        L"tr-dodeca",
                                                        L"tr-icosa",
                                                        L"cubocta",
                                                        L"rh-cubocta",
                                                        L"rh-tr-cubocta",
                                                        L"icosidodeca",
                                                        L"rh-icosidodeca",
                                                        L"rh-tr-icosidodeca",
                                                        L"sn-cube-a",
                                                        L"sn-cube-b",
                                                        L"sn-dodeca-a",
                                                        L"sn-dodeca-b"};

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

int MKSerializeReferencePolyhedronSymbol(const MKReferencePolyhedronSymbol* symbol, sMKOutStream* stream)
{
    return guarded([&] {
        if (!symbol || symbol->id < 0 || symbol->id >= int(std::size(polyhedronNames))) return -1;
        MKwostream(stream) << polyhedronNames[symbol->id];
        return 0;
    });
}

int MKParseReferencePolyhedronSymbol(MKReferencePolyhedronSymbol* symbol, const wchar_t* text, const wchar_t** end)
{
    // Set before anything can fail, so after a failure the caller finds `end` at the start of the
    // text.
    if (end) *end = text;
    if (!symbol || !text) return -1;
    for (int id = 1; id < int(std::size(polyhedronNames)); id++) {
        const std::wstring_view name = polyhedronNames[id];
        // Only the beginning has to match, and the text may go on behind the name: `tr-cube)`
        // gives 11 and leaves `end` at the bracket. No name from 1 on begins with another, so the
        // order of the search doesn't matter; a new name must keep to that.
        if (!std::wstring_view(text).starts_with(name)) continue;
        symbol->id = id;
        if (end) *end = text + name.size();
        return 0;
    }
    return -1;
}
