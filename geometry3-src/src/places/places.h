// Places on objects. Free points and the anchors of labels keep their place as a position on their object, so that they
// follow it when it changes. Each kind of object has a struct here, with the same functions:
//
//     Support                 what the kernel computes with
//     pick(support, ray)      takes the place where the ray meets the object or comes nearest to it
//     moveTo(support, point)  takes the place nearest to a point
//     settle(support)         moves a place onto the part that the object covers
//     getPoint(...)           the point at the place
//
// A ray may meet both walls of a sphere, or both halves of a circle that is seen from the side. It means the nearer
// one, except while a drag lasts that began on the farther one: `isFarther` says so.
//
// All answer as the kernel does: 1, 0 when there is no such place or point, -1 on failure.
#pragma once

#include "loci/locus.h"
#include "zyvde-geometry3.h"

namespace de {

// A line, segment, ray or vector. When it is reduced to a point, it has one place, which nobody can choose.
struct PlaceOnLine {
    using Support = DESubline3Info;
    LineParameter3 pos;

    int pick(const Support& line, sMKPickingRay& ray);
    int moveTo(const Support& line, sMKPoint3* point);
    int settle(const Support& line);
    int getPoint(sDEObject* object, const Support& line, sMKPoint3* point);
};

// A plane or a part of one. Triangles and convex polygons carry the place along when their corners move.
struct PlaceOnPlane {
    using Support = DESubplane3Info;
    PlaneParameter3 pos;
    PolygonParameter3 polypos;
    bool carried = true; // polypos is right, not only pos
    int corners = 0;     // of the polygon for which it is; 0: of the next one on which the place is computed
    Scratch<PlaneParameter3> inside;

    int pick(const Support& plane, sMKPickingRay& ray);
    int moveTo(const Support& plane, sMKPoint3* point);
    int settle(const Support& plane);
    int getPoint(sDEObject* object, const Support& plane, sMKPoint3* point);
};

// A conic or a part of one. Arcs of circles carry the place along when their ends move.
struct PlaceOnConic {
    using Support = DESubconic3Info;
    ConicParameter3 pos;
    CircleArcParameter3 arcpos;
    bool isFarther = false;
    Scratch<Plane3> flat, side;
    Scratch<Point3> first, second;
    Scratch<ConicParameter3> other;

    int pick(const Support& conic, sMKPickingRay& ray);
    bool pickFromTheSide(const Support& conic, const Vec& normal, sMKPickingRay& ray);
    int moveTo(const Support& conic, sMKPoint3* point);
    int settle(const Support& conic);
    int getPoint(sDEObject* object, const Support& conic, sMKPoint3* point);
};

// A quadric. The pointer leaves a place on the part that is drawn. What the kernel's parameter means on a cone or
// cylinder changes with its ends, so that the place remembers its part of the height.
struct PlaceOnQuadric {
    using Support = DEQuadric3Info;
    QuadricParameter3 pos;
    std::optional<double> height; // unknown: that on the next cone or cylinder on which the place is computed
    bool isFarther = false;
    Scratch<Point3> hit, start, end;

    int pick(const Support& quadric, sMKPickingRay& ray);
    int settle(const Support&) { return 1; }
    int getPoint(sDEObject* object, const Support& quadric, sMKPoint3* point);

  private:
    bool takeOver(const Support& quadric, const std::optional<Vec>& place);
};

// A locus that was drawn.
struct PlaceOnLocus {
    using Support = DELocus1D3Info;
    Real pos;

    int pick(const Support& locus, sMKPickingRay& ray);
    int moveTo(const Support&, sMKPoint3*) { return 0; }
    int settle(const Support&) { return 1; }
    int getPoint(sDEObject* object, const Support& locus, sMKPoint3* point);
};

// An edge of a polyhedron.
struct PlaceOnEdge {
    using Support = DEPolynet3Info;
    sMKNetElement edge{-1, -1};
    LineParameter3 pos;

    int pick(const Support& net, sMKPickingRay& ray);
    int settle(const Support&) { return 1; }
    int getPoint(sDEObject* object, const Support& net, sMKPoint3* point);
};

// False for an object that is missing, undefined or of another kind.
bool readSupport(sDEObject* object, DESubline3Info& line);
bool readSupport(sDEObject* object, DESubplane3Info& plane);
bool readSupport(sDEObject* object, DESubconic3Info& conic);
bool readSupport(sDEObject* object, DEQuadric3Info& quadric);
bool readSupport(sDEObject* object, DELocus1D3Info& locus);
bool readSupport(sDEObject* object, DEPolynet3Info& net);

// ---------------------------------------------------------------------------------------------- choosing a place

// The ray below the pointer; null when the event has none.
inline const DEPickVector* rayOf(const DEPickVector* picked)
{
    return picked && picked->rayValid ? picked : nullptr;
}
inline const DEPickVector* rayOf(const DEInputEvent* event)
{
    return event ? rayOf(event->pickVector) : nullptr;
}
inline sMKPickingRay pickingRay(const DEPickVector& ray)
{
    return {ray.origin, ray.direction, DE_PICKING_DISTANCE3, DE_PICKING_LAMBDA3};
}

// A place counts only before the viewer, and not too far away.
inline bool isInReach(double depth)
{
    return depth >= 0 && depth <= DE_MAX_PICKING_DEPTH3;
}

// Chooses another place on the object. The old one stays unless the answer is 1.
template <class Place, class Choose> int choosePlace(sDEObject* object, Place& kept, Choose choose)
{
    typename Place::Support support{};
    if (!readSupport(object, support)) return 0;
    Place found;
    int status = choose(found, support);
    if (status > 0) status = found.settle(support);
    if (status <= 0) return std::max(status, -1);
    kept = std::move(found);
    return 1;
}

template <class Place> int pickPlace(sDEObject* object, Place& kept, const DEPickVector& picked)
{
    sMKPickingRay ray = pickingRay(picked);
    return choosePlace(object, kept, [&](Place& found, const auto& support) {
        if constexpr (requires { found.isFarther; }) found.isFarther = kept.isFarther;
        return found.pick(support, ray);
    });
}

template <> int pickPlace(sDEObject* object, PlaceOnPlane& kept, const DEPickVector& picked);

template <class Place> int movePlace(sDEObject* object, Place& kept, sMKPoint3* point)
{
    return choosePlace(object, kept, [&](Place& found, const auto& support) { return found.moveTo(support, point); });
}

template <class Place> int getPointAt(sDEObject* object, Place& place, sMKPoint3* point)
{
    typename Place::Support support{};
    return readSupport(object, support) ? std::clamp(place.getPoint(object, support, point), -1, 1) : 0;
}

// Where a view looks along a plane, the ray can't choose a place on it. Places slide within the plane, across the line
// of sight, to where the ray passes. A new one begins where the ray does.
bool isSeenFromEdge(const Vec& normal, const DEPickVector& ray);
Vec slideAcross(const Vec& normal, const Vec& place, const DEPickVector& ray);
int slidePlace(sDEObject* object, PlaceOnPlane& place, const DEPickVector& ray);

// ---------------------------------------------------------------------------------------------- stored places

// Stores a part of a place, such as `{position, writePlace<&PlaceOnLine::pos>, readPlace<&PlaceOnLine::pos>}`. A place
// that was never chosen has a text that can't be read, and is left out.
template <class T> struct MemberOf;
template <class Rep, class Value> struct MemberOf<Value Rep::*> {
    using Owner = Rep;
};
template <auto part> using OwnerOf = typename MemberOf<decltype(part)>::Owner;

template <auto part> bool writePlace(const OwnerOf<part>& place, std::wstring& text)
{
    text = (place.*part).text();
    auto copy = place.*part;
    return copy.read(text.c_str());
}
template <auto part> bool readPlace(OwnerOf<part>& place, const wchar_t* text)
{
    if constexpr (requires { place.corners; }) place.corners = 0;
    if (text) return (place.*part).read(text);
    place.*part = std::remove_cvref_t<decltype(place.*part)>();
    return true;
}

// On conics one of the two parts is stored, that which places the point. `input` is the attribute that holds the conic.
template <int input, auto part>
bool writePlaceOnConic(sDEObject* relation, const PlaceOnConic& place, std::wstring& text)
{
    constexpr bool isOfArc = std::is_same_v<decltype(part), CircleArcParameter3 PlaceOnConic::*>;
    sDEObject* conic = DELookupAttributeElement(relation, input, 0, 0, 0);
    return isA(conic, names::subconic3) == isOfArc && writePlace<part>(place, text);
}

// Which part of an object it is, by its numbers: "(2,1)" for the face of a polyhedron and its edge.
std::wstring numbersText(std::span<const int> numbers);
// False unless the text begins with as many numbers. Those before the first fault are taken over.
bool readNumbers(const wchar_t* text, std::span<int> numbers);

// Undo may bring back a place before its quadric, and keeps the height, too.
bool readPlaceOnQuadric(PlaceOnQuadric& place, const wchar_t* text);
template <int element> int storePlaceOnQuadric(PlaceOnQuadric& place, sDETreeRep& node)
{
    std::wstring text;
    if (!writePlace<&PlaceOnQuadric::pos>(place, text)) return passOn;
    if (node.forUndo && place.height) writeText(*place.height, text);
    return addElement(&node, element, text) ? passOn : -1;
}

} // namespace de
