// Intersections that a figure knows already. A construction that finds several points on two objects offers those that
// no object of the figure stands for yet.

#include "value-object.h"

#include <array>

using namespace names;

namespace de {

namespace {

using Homogeneous = std::array<double, 4>;

// A point at infinity takes part like any other, so points are compared as unit vectors.
bool normalize(Homogeneous& p)
{
    const double size = std::sqrt(p[0] * p[0] + p[1] * p[1] + p[2] * p[2] + p[3] * p[3]);
    if (isZero(size, 30)) return false;
    for (double& x : p) x /= size;
    return true;
}

double distance(const Homogeneous& a, const Homogeneous& b)
{
    double side = 1; // a point and its negative are the same
    for (int i = 0; i < 4; ++i)
        if (a[i] != 0 && b[i] != 0) {
            side = (a[i] < 0) == (b[i] < 0) ? 1 : -1;
            break;
        }
    double square = 0;
    for (int i = 0; i < 4; ++i) square += (a[i] - side * b[i]) * (a[i] - side * b[i]);
    return std::sqrt(square);
}

// The objects that were constructed on an object; false on failure.
bool getObjectsOn(sDEObject* object, std::vector<sDEObject*>& objects)
{
    DEObjectStreamToVector stream(objects);
    if (askRelation(object, get_objects_on, stream) < 0) return false;
    std::erase(objects, nullptr);
    return true;
}

} // namespace

int sameNumericalObjects(sDEObject* a, sDEObject* b)
{
    sMKPoint3 *p = getMKPoint3(DEDereference(a)), *q = getMKPoint3(DEDereference(b));
    if (!p || !q) return 0;
    const int equal = mk().MKArePointsEqual3(p, q);
    return equal < 0 ? -1 : equal == 1;
}

int getCommonObjects(sDEObject* a, sDEObject* b, std::vector<sDEObject*>& common)
{
    std::vector<sDEObject*> onA, onB;
    if (!a || !b) return -1;
    common.clear();
    if (!getObjectsOn(a, onA) || !getObjectsOn(b, onB)) return -1;
    for (sDEObject* object : onA)
        if (askRelation(object, does_belong_to, b) == 1) common.push_back(object);
    for (sDEObject* object : onB)
        if (askRelation(object, does_belong_to, a) == 1) common.push_back(object);
    for (sDEObject* object : onA)
        if (std::find(onB.begin(), onB.end(), object) != onB.end()) common.push_back(object);
    return static_cast<int>(common.size());
}

int undefineKnownIntersectionPoints(sDEObject* a, sDEObject* b, int stride, int count, double* points, bool* defined)
{
    struct Candidate {
        Homogeneous place;
        int index;
    };
    std::vector<sDEObject*> common;
    if (count < 1 || !points || !defined || getCommonObjects(a, b, common) < 0) return -1;
    std::vector<Candidate> candidates;
    for (int i = 0; i < count; ++i)
        if (defined[i]) {
            Candidate candidate{{}, i};
            std::copy_n(points + i * stride, 4, candidate.place.begin());
            candidates.push_back(candidate);
        }

    for (sDEObject* object : common) {
        sMKPoint3* handle = pointToFill(object);
        if (!handle || candidates.empty()) continue;
        Homogeneous known;
        if (mk().MKGetPointDoubleCoordinates3(handle, known.data()) != 0 || !normalize(known)) return -1;
        const Candidate* nearest = nullptr;
        double least = 0;
        for (Candidate& candidate : candidates) {
            if (!normalize(candidate.place)) return -1;
            const double away = distance(known, candidate.place);
            // Of two that are equally near the first one counts.
            if (nearest && (away >= least || isZero(least - away, 30))) continue;
            nearest = &candidate;
            least = away;
        }
        defined[nearest->index] = false;
    }
    return 0;
}

} // namespace de
