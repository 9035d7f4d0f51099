// The inputs and outputs of a construction: what each takes, and where it stands in the relation.
#pragma once

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

namespace de {

struct Construction;

// Whether a picked object can be this input.
using Takes = bool (*)(sDEObject* object);

template <int... classIds> bool isA(sDEObject* object)
{
    return (... || isA(object, classIds));
}
bool hasLine(sDEObject* object);   // a line, segment, ray or vector that has a direction
bool hasPlane(sDEObject* object);  // a plane, or a flat figure, which stands for its plane
bool isSegment(sDEObject* object); // a segment or vector that isn't reduced to a point
bool isFinite(sDEObject* object);  // a number, and not infinite or undefined
bool isRadius(sDEObject* object);  // such a number, or the length of a segment or vector; of more than nothing
bool isAxis(sDEObject* object);    // of a cylinder, for which a ray has no second end
bool isConvex(sDEObject* object);  // contains every segment, triangle or hull between its points
bool hasConic(sDEObject* object);  // a conic, or an arc, which stands for its circle
inline bool isRound(const DESubconic3Info& conic)
{
    return conic.conicType == DECircle || conic.conicType == DECircularConic || conic.type == DECircleArc;
}
bool isCircle(sDEObject* object); // a circle or an arc of one
bool isWholeCircle(sDEObject* object);
inline bool isClosed(const DEConic3Info& conic)
{
    return conic.type == DECircle || conic.type == DECircularConic || conic.type == DEEllipse;
}
bool isClosedConic(sDEObject* object);
bool takesLengths(sDEObject* object);            // a line, ray or vector, along which a distance can be laid off
int countCorners(const DESubplane3Info& figure); // 0 for all but polygons
bool isPolygon(sDEObject* object);
bool isSphere(sDEObject* object);
bool isConvexSolid(sDEObject* object); // closed, as cuts and nets need it
inline bool isConvexSolid(const DEPolynet3Info& solid)
{
    return solid.type >= DETetrahedron && solid.type <= DEConvexPolynet;
}
// Of a face that was picked out, to be coloured for example, the solid; null for all else.
sDEObject* solidOfFace(sDEObject* object);

struct Role {
    int attribute;
    Takes takes;
    int count = 1; // or `any`
    bool optional = false;
    bool hasSide = false; // the tool puts the plane in which a flat figure was drawn in place of the figure
};

// A figure turns over with its corners, and would turn over what stands on it. The plane around it stays.
inline constexpr Role plane_with_side{names::in_plane, hasPlane, 1, false, true};

struct Result {
    int attribute;
    int classId; // of the objects that the tool creates
    int count = 1;
    int (*classFor)(sDEObject* input) = nullptr; // when it depends on the first input
    bool optional = false;                       // the relation also computes without it
};

// One element of an attribute, or all of them when the index is `any`.
struct Place {
    int attribute, index;
    bool optional = false;
};

// The input as it stands in the relation, followed through references. Null when it is missing, or undefined and
// `mustBeDefined`.
sDEObject* inputOf(sDEObject* relation, const Place& place, bool mustBeDefined = true);

// Whether a construction does without this input. Some documents keep its place with an empty element.
inline bool isLeftOut(sDEObject* relation, const Place& place)
{
    return place.optional && !DEGetAttributeElement(relation, place.attribute, 0);
}
// The elements that a place stands for: one, all of an attribute of any size, or none of one that was left out.
struct Elements {
    int first, end;
};
inline Elements elementsAt(sDEObject* relation, const Place& place)
{
    if (isLeftOut(relation, place)) return {0, 0};
    if (place.index != any) return {place.index, place.index + 1};
    return {0, DEGetAttributeSize(relation, place.attribute)};
}
// Calls `visit` for these elements as long as it answers 1. The result is its last answer, or -1 when an element is
// missing or undefined.
template <class Visit> int forInputsAt(sDEObject* relation, const Place& place, Visit visit)
{
    const auto [first, end] = elementsAt(relation, place);
    int answer = 1;
    for (int i = first; i < end && answer == 1; ++i) {
        sDEObject* input = inputOf(relation, {place.attribute, i});
        answer = input ? static_cast<int>(visit(input)) : -1;
    }
    return answer;
}

} // namespace de
