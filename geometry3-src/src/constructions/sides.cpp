#include "constructions/sides.h"

using namespace names;

namespace de {

namespace {

constexpr wchar_t on_trial = L'?';

// Finds the planes that hold all inputs, and listens to them and to those that can't say so yet.
void findPlanes(sDEObject* relation, const Construction& construction, std::vector<sDEObject*>& planes)
{
    std::vector<sDEObject*> inputs, heard, formerlyHeard;
    planes.clear();
    for (const Place& place : construction.inputPlaces()) {
        sDEObject* input = inputOf(relation, place);
        if (!input) return; // it will be asked again
        inputs.push_back(input);
    }
    planes = planesAround(inputs, DEGetOwner(relation), heard);
    // A plane that is built on the conic can't be the one that turns it.
    const ObjectSet followers = withOutputs({&relation, 1});
    for (auto* found : {&planes, &heard})
        std::erase_if(*found, [&](sDEObject* plane) { return followers.contains(plane); });
    // As they stand in a file, since undo brings a plane back as the youngest member.
    std::ranges::stable_sort(planes, {}, [](sDEObject* plane) { return std::pair(!DEGetID(plane), -DEGetID(plane)); });
    heard.insert(heard.end(), planes.begin(), planes.end());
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

bool getNormal(sMKPlane3* plane, Vec& normal)
{
    double coordinates[4];
    if (!plane || mk().MKGetPlaneDoubleCoordinates3(plane, coordinates) < 0) return false;
    normal = vec(coordinates);
    return true;
}

bool holdsPlane(sDEObject* owner, long long birth)
{
    const Objects planes = membersOf(owner, plane3);
    return std::ranges::find(planes, birth, birthOfPlane) != planes.end();
}

// Whether the plane to follow is another one than before because a plane was built or deleted.
bool notePlanes(sDEObject* relation, Side& side)
{
    long long first = -1, youngest = side.known.value;
    for (sDEObject* plane : side.planes.value) {
        if (!isDefined(plane)) continue;
        if (first < 0) first = birthOfPlane(plane);
        youngest = std::max(youngest, birthOfPlane(plane));
    }
    const long long before = std::exchange(side.followed.value, first);
    const bool isNew = first > std::exchange(side.known.value, youngest);
    return before < 0 ? isNew : first != before && !holdsPlane(DEGetOwner(relation), before);
}

} // namespace

bool Side::follow(sDEObject* relation)
{
    // A copy that a locus computes with is cut off from the planes, and keeps what it was copied with.
    if (isA<locus1d3>(DEGetOwner(relation))) return true;
    if (asked.value != DEGetChangeCount()) {
        DEScheduleUpdateActivity(relation);
        return false;
    }
    normal = {};
    for (sDEObject* plane : planes.value)
        if (getNormal(getMKPlane3(plane), normal)) break;
    return true;
}

bool Side::isOpposite(sMKPlane3* plane) const
{
    Vec own;
    return getNormal(plane, own) && dot(normal, own) < 0;
}

// The queue comes to the activity of relations after it has computed them.
int lookForPlanes(sDEObject* relation, Side& side, const Construction& construction)
{
    if (side.asked.value != DEGetChangeCount()) {
        findPlanes(relation, construction, side.planes.value);
        side.asked.value = DEGetChangeCount();
        turnWithPlane(relation, side, construction);
    }
    return passOn;
}

int turnWithPlane(sDEObject* relation, Side& side, const Construction& construction)
{
    DEConic3Info conic{};
    sDEObject* output = inputOf(relation, construction.outputPlaces()[0]);
    // An undefined conic will be computed anyhow before it has a side.
    if (!side.follow(relation) || !output || DEProcessMessage(output, get_conic3_info, &conic) <= 0) return 0;
    const bool wouldTurn = length(side.normal) > 0 ? side.isOpposite(conic.plane) : side.isReversed;
    if (side.known.value >= 0) {
        const long long before = side.followed.value;
        const bool planesChanged = notePlanes(relation, side), wasOnTrial = std::exchange(side.isOnTrial, false);
        if (wasOnTrial && before >= 0 && before == side.followed.value)
            side.orientation = 0;
        else if (wasOnTrial || planesChanged)
            side.orientation = !wouldTurn ? 0 : side.isReversed ? -1 : 1;
    }
    if (wouldTurn && !side.orientation) DEScheduleOperate(relation);
    return 1;
}

// A conic that has an orientation, or no side yet, has nothing to keep.
int keepSide(sDEObject* relation, Side& side, const Construction& construction, sDETreeRep* copy)
{
    if (side.known.value >= 0) lookForPlanes(relation, side, construction);
    if (side.orientation || !isDefined(inputOf(relation, construction.outputPlaces()[0], false))) return 0;
    const int seen = side.isReversed ? -1 : 1;
    if (copy) return addElement(copy, orientation, on_trial + std::to_wstring(seen)) ? 1 : -1;
    side.orientation = seen;
    side.isOnTrial = true;
    return 1;
}

// Nothing tells a conic of a new plane, so it looks around before it is stored.
bool writeOrientation(sDEObject* relation, Side& side, const Construction& construction, std::wstring& text)
{
    if (side.known.value >= 0) lookForPlanes(relation, side, construction);
    writeText(side.orientation, text);
    return side.orientation != 0;
}

// What is read holds for the planes that come and go with it.
bool readOrientation(sDEObject* relation, Side& side, const wchar_t* text)
{
    int read = 0;
    const bool isOnTrial = text && *text == on_trial;
    if (text && !readText(text + isOnTrial, read)) return false;
    side.orientation = std::clamp(read, -1, 1);
    side.isOnTrial = isOnTrial;
    if (isOnTrial) return true;
    side.known.value = side.followed.value = -1;
    DEScheduleOperate(relation);
    return true;
}

} // namespace de
