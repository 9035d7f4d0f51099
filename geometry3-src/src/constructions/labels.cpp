// Where labels are fastened to the objects of a figure. On points, vectors and marks the place follows from the object;
// on everything else the user chooses it, and drags the label along the object.

#include "constructions/orientation.h"
#include "frame/roles.h"
#include "places/places.h"
#include "places/subsets.h"
#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

sDEObject* labelledObject(sDEObject* relation)
{
    return DELookupAttributeElement(relation, in_object, 0, 1, 0);
}

int writeAnchor(const std::optional<Vec>& place, DELabelAnchor& anchor)
{
    if (place) anchor = {place->x, place->y, place->z, 1};
    return place.has_value();
}

// ---------------------------------------------------------------------------------------------- fixed places

std::optional<Vec> placeOfPoint(sDEObject* point)
{
    sMKPoint3* handle = getMKPoint3(point);
    return handle ? placeOf(handle) : std::nullopt;
}

std::optional<Vec> placeOnVector(sDEObject* object)
{
    constexpr double part = 0.666;
    DEVector3Info info{};
    double v[3];
    if (DEProcessMessage(object, get_vector3_info, &info) <= 0) return {};
    const std::optional<Vec> start = placeOf(info.pt);
    if (!start || mk().MKGetVectorDoubleCoordinates3(info.vec, v) < 0) return {};
    return *start + part * vec(v);
}

std::optional<Vec> placeOnDistance(sDEObject* mark)
{
    DEDistanceMark3Info info{};
    if (DEProcessMessage(mark, get_distance_mark3_info, &info) <= 0) return {};
    return 0.5 * (vec(info.startPoint) + vec(info.endPoint)) + vec(info.offset);
}

std::optional<Vec> placeOnAngle(sDEObject* mark)
{
    DEAngleMark3Info info{};
    if (DEProcessMessage(mark, get_angle_mark3_info, &info) <= 0) return {};
    return vec(info.middlePoint);
}

// In the middle of a segment. What is longer has a place near the origin.
std::optional<Vec> placeOnLine(sDEObject* line)
{
    DESubline3Info info{};
    if (!getSubline3Info(line, &info)) return {};
    const Point3 middle, origin;
    const Real distance;
    const bool isFound = (info.subset && mk().MKGetIsobarycenterOfSubline3(info.line, info.subset, middle) > 0) ||
                         (mk().MKSetPointDoubleCoordinates3(Vec{}.homogeneous().data(), origin) >= 0 &&
                          mk().MKGetDistanceBetweenPointAndLine3(origin, info.line, info.subset, middle, distance) > 0);
    return isFound ? placeOf(middle) : std::nullopt;
}

// A line may meet a plane far outside the view, or nowhere, and two lines may come nearest to each other there. The
// number then stands at the point or segment that was measured, if none of the two is gone.
std::optional<Vec> placeOnMeasured(sDEObject* mark)
{
    sDEObject* measure = mark ? DEGetControllingRelation(mark) : nullptr;
    if (!isA<angle_by_line_and_plane3, distance_between_two_objects3>(measure)) return {};
    const Objects inputs = inputsOf(measure);
    if (!std::ranges::all_of(inputs, [](sDEObject* measured) { return isDefined(DEDereference(measured)); })) return {};
    for (sDEObject* measured : inputs) {
        measured = DEDereference(measured);
        sDEObject* maker = DEGetControllingRelation(measured);
        const Objects longer = isA<line_of_subline3, line_of_vector3>(maker) ? inputsOf(maker) : Objects{};
        const auto place =
            isA<point3>(measured) ? placeOfPoint(measured) : placeOnLine(longer.empty() ? measured : longer[0]);
        if (place) return place;
    }
    return {};
}

template <std::optional<Vec> (*find)(sDEObject*)> int registerFixed(int classId)
{
    const auto getAnchor = [](sDEObject* relation, DELabelAnchor& anchor) {
        sDEObject* object = labelledObject(relation);
        return object ? writeAnchor(find(object), anchor) : -1;
    };
    const auto getSpareAnchor = [](sDEObject* relation, DELabelAnchor& anchor) {
        return writeAnchor(placeOnMeasured(DELookupAttributeElement(relation, in_object, 0, 0, 0)), anchor);
    };
    return registerClass(Class<>{
        .id = classId,
        .parent = label_relation,
        .messages = {{get_label_anchor, getAnchor}, {get_spare_label_anchor, getSpareAnchor}, {move_label_anchor, 1}}});
}

// ---------------------------------------------------------------------------------------------- chosen places

void writeEdge(const PlaceOnEdge& place, std::wstring& text)
{
    text += numbersText(std::array{place.edge.face, place.edge.element});
}

int readEdge(PlaceOnEdge& place, const wchar_t* text)
{
    int numbers[2];
    if (!readNumbers(text, numbers)) return -1;
    place.edge = {numbers[0], numbers[1]};
    return 1;
}

template <class Place> struct Anchor : Place {
    Point3 point;
};

// The anchor of an unbounded plane stays in the part of space in which the document draws planes. The chosen place is
// kept, since the plane may only pass by.
int getPointInView(sDEObject* relation, sDEObject* object, Anchor<PlaceOnPlane>& anchor)
{
    DESubplane3Info info{};
    const bool isEndless = readSupport(object, info) && (info.type == DEGeneralSubplane || info.type == DEHalfPlane);
    sDEObject* volume =
        isEndless ? DEGetMemberByID(relation, DEGetStringIndex(L"default_surface_clipping_transfo3", 0)) : nullptr;
    if (!isA(volume, transfo3)) return getPointAt<PlaceOnPlane>(object, anchor, anchor.point);
    const PlaneSubset3 shown;
    const PlaneParameter3& inView = anchor.inside.get();
    const bool isFound = mk().MKSetToFullPlaneSubset3(shown) >= 0 &&
                         mk().MKClipPlaneSubset3(shown, info.plane, getMKHandle<sMKTransfo3>(volume)) >= 0 &&
                         mk().MKCopyPlaneParameter3(anchor.pos, inView) >= 0 &&
                         mk().MKProjectParameterOnPlaneSubset3(inView, shown, info.plane) >= 0;
    return isFound ? mk().MKGetPointFromPlaneParameter3(inView, info.plane, anchor.point) : -1;
}
template <class Place> int getPointInView(sDEObject*, sDEObject* object, Anchor<Place>& anchor)
{
    return getPointAt<Place>(object, anchor, anchor.point);
}

template <class Place> int moveAnchor(sDEObject* relation, Anchor<Place>& anchor, const DEPickVector& picked)
{
    const DEPickVector* ray = rayOf(&picked);
    if (!ray) return 0;
    sDEObject* object = labelledObject(relation);
    if (!object) return -1;
    int status = pickPlace<Place>(object, anchor, *ray);
    if constexpr (std::is_same_v<Place, PlaceOnPlane>)
        if (status == 0) status = slidePlace(object, anchor, *ray);
    if (status > 0) DEScheduleOperate(relation);
    return status;
}

// The label itself is then put beside the anchor.
template <class Place> int updateAnchor(sDEObject* relation, Anchor<Place>& anchor)
{
    sDEObject* object = labelledObject(relation);
    if (!object) return passOn;
    return getPointInView(relation, object, anchor) < 0 ? -1 : passOn;
}

template <class Place> int registerChosen(int classId, const std::vector<Stored<Anchor<Place>, NoFamily>>& stored,
                                          std::vector<Answer<Anchor<Place>, NoFamily>> messages = {})
{
    messages.insert(messages.end(), {{operate, updateAnchor<Place>},
                                     {get_label_anchor,
                                      [](const Anchor<Place>& anchor, DELabelAnchor& answer) {
                                          return writeAnchor(placeOf(anchor.point), answer);
                                      }},
                                     {move_label_anchor, moveAnchor<Place>}});
    return registerClass(
        Class<Anchor<Place>>{.id = classId, .parent = label_relation, .stored = stored, .messages = messages});
}

int registerLabelOfLine(int classId)
{
    return registerChosen<PlaceOnLine>(classId,
                                       {{label_anchor, writePlace<&PlaceOnLine::pos>, readPlace<&PlaceOnLine::pos>}});
}

int registerLabelOfPlane(int classId)
{
    return registerChosen<PlaceOnPlane>(
        classId, {{label_anchor, writePlace<&PlaceOnPlane::pos>, readPlace<&PlaceOnPlane::pos>},
                  {label_poly_anchor, writePlace<&PlaceOnPlane::polypos>, readPlace<&PlaceOnPlane::polypos>}});
}

int registerLabelOfConic(int classId)
{
    return registerChosen<PlaceOnConic>(
        classId,
        {{label_anchor, writePlaceOnConic<in_object, &PlaceOnConic::pos>, readPlace<&PlaceOnConic::pos>},
         {label_arc_anchor, writePlaceOnConic<in_object, &PlaceOnConic::arcpos>, readPlace<&PlaceOnConic::arcpos>}});
}

} // namespace

int registerLabelConstructions()
{
    return registerFixed<placeOfPoint>(label_of_point3) & registerFixed<placeOnVector>(label_of_vector3) &
           registerFixed<placeOnDistance>(label_of_distance_mark3) & registerFixed<placeOnAngle>(label_of_angle_mark3) &
           registerLabelOfLine(label_of_line3) & registerLabelOfLine(label_of_subline3) &
           registerLabelOfPlane(label_of_plane3) & registerLabelOfPlane(label_of_subplane3) &
           registerLabelOfConic(label_of_conic3) & registerLabelOfConic(label_of_subconic3) &
           registerChosen<PlaceOnQuadric>(label_of_quadric3, {{label_anchor, false, readPlaceOnQuadric}},
                                          {{serialize_value_elements, storePlaceOnQuadric<label_anchor>}}) &
           registerChosen<PlaceOnEdge>(label_of_polynet3,
                                       {{position, writeEdge, readEdge},
                                        {label_anchor, writePlace<&PlaceOnEdge::pos>, readPlace<&PlaceOnEdge::pos>}});
}

} // namespace de
