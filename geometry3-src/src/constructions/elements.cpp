// Edges, faces and corners of other objects. Nobody builds them with a tool: they stand for places that the user points
// at. Such a relation remembers which edge, face or corner it is, by number, so that the result follows the object
// through every move and is undefined while the object has no such part.

#include "constructions/drags.h"

using namespace names;

namespace de {

namespace {

struct Element {
    int face = -1;  // of a polyhedron; -1 is the face that it stands on
    int index = -1; // an edge or corner of the face; the face itself; a side, corner or end
    // Documents have numbers for the parts of solids as long as these are right.
    std::array<int, 2> stored{-1, -1};
    bool isStoredRight = false;
    bool isInverted = false; // an edge of a polyhedron that runs against the way around its face

    std::array<int, 2> numbers() const { return isStoredRight ? stored : std::array{face, index}; }
    bool operator==(const Element& other) const { return face == other.face && index == other.index; }
};

// Kept with the two ends, which the segment takes over.
struct Edge : Element {
    std::vector<Point3> ends = std::vector<Point3>(2);

    bool operator==(const Edge& other) const // whichever way they run
    {
        const sMKNetElement own{face, index}, second{other.face, other.index};
        return mk().MKIsSameNetEdge3(&own, &second) > 0;
    }
};

// What kinds of elements differ in, besides what they compute. The functions answer as the kernel does.
struct Kind {
    enum { Number, InParentheses, WithFace } text; // in files: "1", "(1)" or "(2,1)"
    bool isEnd;                                    // of a curve; descriptions don't tell which
    int (*pick)(sDEObject* object, sMKPickingRay& ray, Element& found);
    int (*findNearest)(sDEObject* object, sMKPoint3** places, Element& found);
    int places = 1; // by which it can be found: the two ends of an edge, none for a face
};

// ---------------------------------------------------------------------------------------------- polyhedra

template <MKElementKind what> sMKNetElement elementOf(const std::array<int, 2>& numbers)
{
    return what == MK_FACE ? sMKNetElement{numbers[1], -1} : sMKNetElement{numbers[0], numbers[1]};
}

// Solids have names for their parts, which stay when they get other faces (see the kernel's part-names.cpp).
template <MKElementKind what> Element remember(sMKNet3* net, const sMKNetElement& found)
{
    sMKNetElement name = found;
    mk().MKNameNetElement3(net, what, &name);
    if (what == MK_FACE) return {-1, name.face, {-1, found.face}, true};
    return {name.face, name.element, {found.face, found.element}, true};
}

// The numbers that the part has now. None while a cut has taken it away.
template <MKElementKind what> std::optional<sMKNetElement> findPart(sMKNet3* net, Element& part)
{
    sMKNetElement now = elementOf<what>({part.face, part.index});
    const bool isFound = mk().MKFindNetElement3(net, what, &now) > 0;
    if (isFound && part.index >= 0 && (part.face >= 0 || what == MK_FACE)) {
        Element known = remember<what>(net, now);
        if (known.index >= 0) return now; // its parts have no names
        known.isInverted = part.isInverted;
        part = known;
    }
    // The two faces of a flat triangle have the same name.
    const bool isSameFace = what != MK_FACE || part.stored[1] == now.face;
    part.isStoredRight = part.stored[1] >= 0 && isSameFace && remember<what>(net, elementOf<what>(part.stored)) == part;
    return isFound ? std::optional(now) : std::nullopt;
}

template <MKElementKind what> int pickFromNet(sDEObject* object, sMKPickingRay& ray, Element& found)
{
    DEPolynet3Info solid{};
    sMKNetElement picked{-1, -1};
    if (DEProcessMessage(object, get_polynet3_info, &solid) < 0) return -1;
    // A solid hides the edges behind its faces, but they may shine through where there is no other one.
    const int kind = what == MK_EDGE && !showsSurface(object) ? MK_ANY_EDGE : what;
    int answer = mk().MKPickNetElement3(solid.handle, kind, &ray, &picked);
    if (kind == MK_EDGE && answer == 0) answer = mk().MKPickNetElement3(solid.handle, MK_ANY_EDGE, &ray, &picked);
    found = remember<what>(solid.handle, picked);
    return answer;
}

// What was built on an edge depends on the way in which that runs, and a net may have only one of its two faces there.
bool runsAgainst(sMKNet3* net, const sMKNetElement& edge, sMKPoint3** ends)
{
    const Point3 start, end;
    if (mk().MKGetNetEdgeVertices3(net, edge.face, edge.element, start, end) <= 0) return false;
    const auto way = [](sMKPoint3* from, sMKPoint3* to) {
        return placeOf(to).value_or(Vec{}) - placeOf(from).value_or(Vec{});
    };
    return dot(way(start, end), way(ends[0], ends[1])) < 0;
}

template <MKElementKind what> int findInNet(sDEObject* object, sMKPoint3** places, Element& found)
{
    DEPolynet3Info solid{};
    sMKNetElement nearest{-1, -1};
    if (DEProcessMessage(object, get_polynet3_info, &solid) < 0) return -1;
    const int answer = what == MK_EDGE ? mk().MKGetNearestNetEdge3(solid.handle, places[0], places[1], &nearest)
                                       : mk().MKGetNearestNetVertex3(solid.handle, places[0], &nearest);
    found = remember<what>(solid.handle, nearest);
    found.isInverted = what == MK_EDGE && answer > 0 && runsAgainst(solid.handle, nearest, places);
    return answer;
}

int edgeOfNet(Edge& edge, sMKNet3* net, DESubline3Info& out)
{
    const auto now = findPart<MK_EDGE>(net, edge);
    const Point3 &start = edge.ends[edge.isInverted], &end = edge.ends[!edge.isInverted];
    if (!now || mk().MKGetNetEdgeVertices3(net, now->face, now->element, start, end) <= 0) return 0;
    out.type = mk().MKGetSegmentByTwoPoints3(edge.ends[0], edge.ends[1], out.line, out.subset);
    out.count = 2;
    out.points = handlesOf(edge.ends);
    return out.type > 0;
}

int faceOfNet(Element& face, sMKNet3* net, DESubplane3Info& out)
{
    const auto now = findPart<MK_FACE>(net, face);
    return now && mk().MKGetNetFace3(net, now->face, out.plane, out.subset, &out.type, &out.symbol) > 0;
}

int cornerOfNet(Element& corner, sMKNet3* net, sMKPoint3* point)
{
    const auto now = findPart<MK_CORNER>(net, corner);
    return now && mk().MKGetNetVertex3(net, now->face, now->element, point) > 0;
}

// ---------------------------------------------------------------------------------------------- polygons

template <MKElementKind what> int pickFromPolygon(sDEObject* object, sMKPickingRay& ray, Element& found)
{
    DESubplane3Info polygon{};
    if (DEProcessMessage(object, get_subplane3_info, &polygon) < 0) return -1;
    return mk().MKPickSubplaneElement3(polygon.plane, polygon.subset, what, &ray, &found.index);
}

template <MKElementKind what> int findInPolygon(sDEObject* object, sMKPoint3** places, Element& found)
{
    DESubplane3Info polygon{};
    if (DEProcessMessage(object, get_subplane3_info, &polygon) < 0) return -1;
    return what == MK_EDGE
               ? mk().MKGetNearestSubplaneEdge3(polygon.plane, polygon.subset, places[0], places[1], &found.index)
               : mk().MKGetNearestSubplaneVertex3(polygon.plane, polygon.subset, places[0], &found.index);
}

int sideOfPolygon(Edge& side, const DESubplane3Info& polygon, DESubline3Info& out)
{
    out.type = mk().MKGetSubplaneEdge3(polygon.plane, polygon.subset, side.index, out.line, out.subset);
    out.count = 2;
    out.points = handlesOf(side.ends);
    return out.type > 0 && mk().MKGetEndpointsOfSubline3(out.line, out.subset, side.ends[0], side.ends[1]) > 0;
}

int cornerOfPolygon(const Element& corner, const DESubplane3Info& polygon, sMKPoint3* point)
{
    return mk().MKGetSubplaneVertex3(polygon.plane, polygon.subset, corner.index, point);
}

// ---------------------------------------------------------------------------------------------- ends of curves

int copyPoint(int index, int count, sMKPoint3** points, sMKPoint3* to)
{
    return index >= 0 && index < count && mk().MKCopyPoint3(points[index], to) >= 0;
}

int getEnd(const DESubline3Info& line, int end, sMKPoint3* point)
{
    return copyPoint(end, line.count, line.points, point);
}

int getEnd(const DESubconic3Info& arc, int end, sMKPoint3* point)
{
    return copyPoint(end, arc.nPoints, arc.points, point);
}

int getEnd(const DEVector3Info& vector, int end, sMKPoint3* point)
{
    double place[4], way[3];
    if (end < 0 || end > 1 || mk().MKGetPointDoubleCoordinates3(vector.pt, place) < 0 ||
        mk().MKGetVectorDoubleCoordinates3(vector.vec, way) < 0)
        return 0;
    for (int i = 0; i < 3; ++i) place[i] += end * way[i] * place[3];
    return mk().MKSetPointDoubleCoordinates3(place, point) >= 0;
}

template <class Info> int endOf(const Element& end, const Info& curve, sMKPoint3* point)
{
    return getEnd(curve, end.index, point);
}

// Lets `choose(count, ends, index)` take one of the ends. The second end of an arc is number 2, behind the point that
// it passes; a ray has only one.
template <class Info, int second, class Choose> int chooseEnd(sDEObject* object, Element& found, Choose choose)
{
    Info curve{};
    if (DEProcessMessage(object, arguments::InfoMessages<Info>::get, &curve) < 0) return -1;
    std::vector<Point3> ends(2);
    if (getEnd(curve, 0, ends[0]) <= 0) return 0;
    if (getEnd(curve, second, ends[1]) <= 0) ends.pop_back();
    int index = -1;
    const int answer = choose(static_cast<int>(ends.size()), handlesOf(ends), &index);
    if (answer > 0) found.index = index > 0 ? second : 0;
    return answer;
}

template <class Info, int second> int pickEnd(sDEObject* object, sMKPickingRay& ray, Element& found)
{
    return chooseEnd<Info, second>(object, found, [&](int count, sMKPoint3** ends, int* index) {
        return mk().MKPickPointInArray3(count, ends, &ray, index);
    });
}

template <class Info, int second> int findEnd(sDEObject* object, sMKPoint3** places, Element& found)
{
    return chooseEnd<Info, second>(object, found, [&](int count, sMKPoint3** ends, int* index) {
        return mk().MKGetNearestPointInArray3(count, ends, places[0], index);
    });
}

// The end of a segment on two points is one of these.
int isPointAtEnd(const Question& question)
{
    std::vector<sDEObject*> known;
    DEObjectStreamToVector stream(known);
    if (!isA<point3>(question.object)) return 0;
    if (DEProcessMessage(question.input(0), get_objects_on, &stream.stream) < 0) return -1;
    if (std::ranges::find(known, question.object) == known.end()) return 0;
    answerDependsOnPlaces();
    return sameNumericalObjects(question.output(), question.object);
}

// ---------------------------------------------------------------------------------------------- placing

template <const Kind& kind>
int placeByRay(sDEObject* relation, Element& element, const Construction& construction, const DEPickVector* picked)
{
    const DEPickVector* look = rayOf(picked);
    sDEObject* object = inputOf(relation, construction.places[0]);
    if (!look || !object) return 0;
    sMKPickingRay ray = pickingRay(*look);
    Element found;
    const int answer = kind.pick(object, ray, found);
    if (answer < 0) return -1;
    const bool isSeen = answer > 0 && ray.depth >= 0;
    element = isSeen ? found : Element();
    return isSeen;
}

template <const Kind& kind> int placeByCoordinates(sDEObject* relation, Element& element,
                                                   const Construction& construction,
                                                   const double (&coordinates)[4 * kind.places])
{
    sDEObject* object = inputOf(relation, construction.places[0]);
    if (!object) return 0;
    const std::vector<Point3> places(kind.places);
    for (int i = 0; i < kind.places; ++i)
        if (mk().MKSetPointDoubleCoordinates3(coordinates + 4 * i, places[i]) < 0) return -1;
    Element found;
    if (const int answer = kind.findNearest(object, handlesOf(places), found); answer <= 0) return std::max(answer, -1);
    element = found;
    DEScheduleOperate(relation);
    return 1;
}

// ---------------------------------------------------------------------------------------------- files and texts

template <const Kind& kind> void write(const Element& element, std::wstring& text)
{
    const std::array<int, 2> numbers = element.numbers();
    text = kind.text == Kind::Number          ? std::to_wstring(numbers[1])
           : kind.text == Kind::InParentheses ? numbersText({&numbers[1], 1})
                                              : numbersText(numbers);
}

template <const Kind& kind> int read(Element& element, const wchar_t* text)
{
    if (kind.text == Kind::Number) {
        int number = 0;
        if (!text || DEParseInt(text, nullptr, &number) <= 0) return -1;
        element = {-1, number};
        return 1;
    }
    int numbers[] = {element.face, element.index};
    const bool wasRead = readNumbers(text, std::span(numbers).subspan(kind.text == Kind::WithFace ? 0 : 1));
    element = {numbers[0], numbers[1], {-1, -1}, false, element.isInverted};
    return wasRead ? 1 : -1;
}

bool writeInverted(const Element& element, std::wstring& text)
{
    writeText(element.isInverted, text);
    return element.isInverted;
}

bool readInverted(Element& element, const wchar_t* text)
{
    element.isInverted = false;
    return !text || readText(text, element.isInverted);
}

int answerName(const DETextFacetRequest& request, const wchar_t* name)
{
    return request.facet && request.out && request.facet == std::wstring_view(L"type") ? answerTextFacet(request, name)
                                                                                       : passOn;
}

template <const Kind& kind> int describeElement(sDEObject* relation, const Element& element,
                                                const Construction& construction, const DETextFacetRequest& request)
{
    if (const int answer = answerName(request, DEGetString(construction.id)); answer != passOn) return answer;
    const std::string_view key = construction.key;
    if (kind.isEnd) return describe(relation, construction, request, key);
    if (kind.text != Kind::WithFace) return describe(relation, construction, request, key, {element.index});
    return describe(relation, construction, request, key, {element.face, element.index});
}

int describeEndOfVector(sDEObject* relation, const Element& end, const Construction& construction,
                        const DETextFacetRequest& request)
{
    const bool isOrigin = end.index == 0;
    const int answer = answerName(request, isOrigin ? L"origin_of_vector3" : L"vertex_of_vector3");
    return answer != passOn ? answer : describe(relation, construction, request, isOrigin ? "vovo3" : "vove3");
}

// ---------------------------------------------------------------------------------------------- the classes

// A side of a net that was picked out folds it as before.
int delegateFolding(sDEObject* relation, const Construction& construction, DEQueryDelegateManipulator& query)
{
    sDEObject* net = inputOf(relation, construction.places[0]);
    const bool folds = isA(DEGetControllingRelation(net), polynet_free_folding_from_polynet3);
    if (folds) query.delegate = net;
    return folds;
}

// Whoever drags a corner drags the object that it belongs to.
int delegateDrag(sDEObject* relation, const Construction& construction, DEQueryDelegateManipulator& query)
{
    query.delegate = inputOf(relation, construction.places[0]);
    return query.delegate != nullptr;
}

constexpr Kind edge_of_net{Kind::WithFace, false, pickFromNet<MK_EDGE>, findInNet<MK_EDGE>, 2};
constexpr Kind side_of_polygon{Kind::Number, false, pickFromPolygon<MK_EDGE>, findInPolygon<MK_EDGE>, 2};
constexpr Kind face_of_net{Kind::Number, false, pickFromNet<MK_FACE>, nullptr, 0};
constexpr Kind corner_of_net{Kind::WithFace, false, pickFromNet<MK_CORNER>, findInNet<MK_CORNER>};
constexpr Kind corner_of_polygon{Kind::InParentheses, false, pickFromPolygon<MK_CORNER>, findInPolygon<MK_CORNER>};
template <class Info, int second>
constexpr Kind end_of{Kind::InParentheses, true, pickEnd<Info, second>, findEnd<Info, second>};

template <const Kind& kind, class Rep = Element, class... Arguments>
int registerElement(int id, std::string_view key, const Role& from, int (*compute)(Arguments...))
{
    Construction row{.id = id, .key = key, .in = {from}, .compute = compute, .implicit = true};
    row.belongs = {liesOn<0>, sameInputsAndData<Rep>};
    if (kind.isEnd) row.belongs.push_back(isPointAtEnd);
    Class<Rep, Construction> own{
        .id = id,
        .stored = {{position, write<kind>, read<kind>}, {invert, writeInverted, readInverted}},
        .messages = {{are_outputs_equal, areSame<Rep>},
                     {set_position_from_pick_vector, placeByRay<kind>},
                     {get_text_facet, id == vertex_of_vector3 ? describeEndOfVector : describeElement<kind>}}};
    if constexpr (kind.places > 0) own.messages.push_back({set_position_from_coordinates, placeByCoordinates<kind>});

    constexpr bool isEdge = kind.places == 2, isFace = kind.places == 0;
    row.out = {isEdge   ? Result{out_subline, subline3}
               : isFace ? Result{out_subplane, subplane3}
                        : Result{out_point, point3}};
    if (isEdge || isFace) {
        row.tool.events = DE_ACCEPT_POINTER | DE_ACCEPT_PICKED_OBJECT;
        row.moves = {0};
        row.messages = {{query_delegate_manipulator_accepted_events, delegateFolding}};
    } else {
        row.messages = {{query_delegate_manipulator_accepted_events, delegateDrag}};
    }
    return registerConstruction(row, own);
}

} // namespace

int registerElementConstructions()
{
    const Role solid{in_polynet, isA<polynet3>}, polygon{in_subplane, isA<subplane3>}, arc{in_subconic, isA<subconic3>},
        segment{in_subline, isA<subline3>}, vector{in_vector, isA<vector3>};
    using Arc = DESubconic3Info;
    using Segment = DESubline3Info;
    using Vector = DEVector3Info;
    return registerElement<edge_of_net, Edge>(edge_of_polynet3, "eopn3", solid, edgeOfNet) &
           registerElement<side_of_polygon, Edge>(edge_of_subplane3, "eosp3", polygon, sideOfPolygon) &
           registerElement<face_of_net>(face_of_polynet3, "fopn3", solid, faceOfNet) &
           registerElement<corner_of_net>(vertex_of_polynet3, "vop3", solid, cornerOfNet) &
           registerElement<corner_of_polygon>(vertex_of_subplane3, "vosp3", polygon, cornerOfPolygon) &
           registerElement<end_of<Arc, 2>>(vertex_of_subconic3, "vosc3", arc, endOf<Arc>) &
           registerElement<end_of<Segment, 1>>(vertex_of_subline3, "vosl3", segment, endOf<Segment>) &
           registerElement<end_of<Vector, 1>>(vertex_of_vector3, "vovo3", vector, endOf<Vector>);
}

} // namespace de
