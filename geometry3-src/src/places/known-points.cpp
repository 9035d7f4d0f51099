// Which computed points are in the figure already, by their numbers alone.

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

#include <algorithm>
#include <array>
#include <cmath>

using namespace names;

namespace de {

int sameNumericalObjects(sDEObject* a, sDEObject* b)
{
    sMKPoint3 *first = getMKPoint3(DEDereference(a)), *second = getMKPoint3(DEDereference(b));
    if (!first || !second) return 0;
    const MKFunctionTable* kernel = DEGetMathKernelInstance();
    DE_REQUIRE(kernel, -1);
    return std::clamp(kernel->MKArePointsEqual3(first, second), -1, 1);
}

namespace {

constexpr double smallest_difference = 0x1p-30;

using Coordinates = std::array<double, 4>;

bool normalise(Coordinates& point)
{
    const double length = std::hypot(std::hypot(point[0], point[1]), std::hypot(point[2], point[3]));
    if (!(length >= smallest_difference)) return false;
    for (double& x : point) x /= length;
    return true;
}

// Between two points of homogeneous coordinates of unit length, which mean the same when all signs are turned.
double distance(const Coordinates& a, const Coordinates& b)
{
    const auto length = [&](double sign) {
        return std::hypot(std::hypot(a[0] + sign * b[0], a[1] + sign * b[1]),
                          std::hypot(a[2] + sign * b[2], a[3] + sign * b[3]));
    };
    return std::min(length(1), length(-1));
}

struct Candidate {
    Coordinates place;
    bool* isDefined;
};

} // namespace

int undefineKnownIntersectionPoints(sDEObject* a, sDEObject* b, int stride, int count, double* points, bool* defined,
                                    sDEObject* relation)
{
    DE_REQUIRE(a && b && count >= 1 && points && defined, -1);
    std::vector<sDEObject*> known;
    if (getCommonObjects(a, b, known) < 0) return -1;
    const Objects later = elementsOf(relation, later_points);
    std::erase_if(known, [&](sDEObject* object) { return !isA(object, point3) || std::ranges::count(later, object); });
    if (known.empty()) return 0;

    std::vector<Candidate> candidates;
    for (int i = 0; i < count; ++i) {
        if (!defined[i]) continue;
        Candidate& candidate = candidates.emplace_back(Coordinates{}, &defined[i]);
        std::copy_n(points + i * stride, 4, candidate.place.begin());
        if (!normalise(candidate.place)) return -1;
    }
    // The candidates stay the same for all known points: one that was listed twice must not take both.
    for (sDEObject* object : known) {
        Coordinates place;
        if (mk().MKGetPointDoubleCoordinates3(getMKHandle<sMKPoint3>(object), place.data()) != 0 || !normalise(place))
            return -1;
        const Candidate* nearest = nullptr;
        double least = 0;
        for (const Candidate& candidate : candidates) {
            const double length = distance(place, candidate.place);
            if (nearest && length > least - smallest_difference) continue;
            nearest = &candidate;
            least = length;
        }
        if (nearest) *nearest->isDefined = false;
    }
    return 0;
}

} // namespace de
