#include "constructions/sides.h"

using namespace names;

namespace de {

namespace {

// 1, 0, or -1 while the plane can't say what lies on it.
int holdsInputs(sDEObject* plane, sDEObject* relation, const Construction& construction)
{
    for (const Place& place : construction.inputPlaces()) {
        sDEObject* input = inputOf(relation, place);
        if (!input) return -1;
        if (const int answer = isKnownOn(input, plane); answer <= 0) return answer;
    }
    return 1;
}

// A plane that is built on the conic can't be the one that turns it.
bool dependsOn(sDEObject* object, sDEObject* relation)
{
    sDEObjectSet* set = DECreateObjectSet();
    DEInsertObjectInSet(set, relation);
    DEExtendSetToOutputs(set);
    const bool depends = DEIsObjectInSet(set, object) > 0;
    DEDestroyObjectSet(set);
    return depends;
}

// Finds the planes that hold all inputs, and listens to them and to those that can't say so yet.
void findPlanes(sDEObject* relation, const Construction& construction, std::vector<sDEObject*>& planes)
{
    std::vector<sDEObject*> candidates, heard, formerlyHeard;
    DEGetMembersMatchingClass(DEGetOwner(relation), plane3, DEObjectStreamToVector(candidates));
    planes.clear();
    for (sDEObject* plane : candidates) {
        const int holds = holdsInputs(plane, relation, construction);
        if (!holds || dependsOn(plane, relation)) continue;
        heard.push_back(plane);
        if (holds > 0) planes.push_back(plane);
    }
    DEGetSubjects(relation, DEValueChanged, DESendMessage, DEObjectStreamToVector(formerlyHeard));
    const auto contains = [](const std::vector<sDEObject*>& all, sDEObject* one) {
        return std::ranges::find(all, one) != all.end();
    };
    for (sDEObject* plane : formerlyHeard)
        if (!contains(heard, plane)) DEUnregisterObserverInSubject(relation, plane);
    for (sDEObject* plane : heard)
        if (!contains(formerlyHeard, plane))
            DERegisterObserverInSubject(relation, plane, DEValueChanged, DESendMessage);
}

double dot(const Side::Normal& normal, sMKPlane3* plane)
{
    double coordinates[4] = {};
    mk().MKGetPlaneDoubleCoordinates3(plane, coordinates);
    return normal[0] * coordinates[0] + normal[1] * coordinates[1] + normal[2] * coordinates[2];
}

} // namespace

void Side::follow(sDEObject* relation, const Construction& construction)
{
    // A copy that a locus computes with is cut off from the planes, and keeps what it was copied with.
    if (isA<locus1d3>(DEGetOwner(relation))) return;
    if (asked.value != DEGetChangeCount()) {
        findPlanes(relation, construction, planes.value);
        asked.value = DEGetChangeCount();
    }
    normal = {};
    for (sDEObject* plane : planes.value) {
        double coordinates[4];
        sMKPlane3* handle = getMKPlane3(plane);
        if (!handle) continue;
        if (mk().MKGetPlaneDoubleCoordinates3(handle, coordinates) >= 0) std::copy_n(coordinates, 3, normal.begin());
        break;
    }
}

bool Side::isOpposite(sMKPlane3* plane) const
{
    return dot(normal, plane) < 0;
}

int listenToPlane(sDEObject* relation, Side& side, const Construction& construction)
{
    DEConic3Info conic{};
    sDEObject* output = inputOf(relation, construction.outputPlaces()[0]);
    const bool hadSide = side.normal != Side::Normal{};
    side.follow(relation, construction);
    const bool hasSide = side.normal != Side::Normal{};
    // An undefined conic will be computed anyhow before it has a side.
    if (!output || DEProcessMessage(output, get_conic3_info, &conic) <= 0) return 0;
    if (hasSide ? side.isOpposite(conic.plane) : hadSide) DEScheduleOperate(relation);
    return 1;
}

} // namespace de
