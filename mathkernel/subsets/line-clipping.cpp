// Clipping by the volume -w <= x, y, z <= w behind a projective matrix.

#include "linear/systems.h"
#include "subsets/curve-clipper.h"

namespace mk {

namespace {

bool isOutside(double ratio, double lo, double hi)
{
    return sign(ratio - lo) < 0 || sign(ratio - hi) > 0;
}

} // namespace

bool isInClipVolume(int n, const double* point, const double* clip)
{
    double image[4]{};
    for (int c = 0; c < n; c++)
        for (int r = 0; r < n; r++) image[r] += clip[r + n * c] * point[c];
    if (!hnormalize(n, image)) return false;
    for (int i = 0; i < n - 1; i++)
        if (isOutside(image[i], -1, 1)) return false;
    return true;
}

void insertLineClippingTransitions(double x0, double w0, double x1, double w1, double lo, double hi,
                                   CurveClipper& clipper, int axis, int edge0, int edge1)
{
    const int growth = sign(w0 * x1 - w1 * x0);
    if (growth != 0) {
        // The ratio grows or falls all along the line, and so crosses each wall once.
        CurveParameter atLo, atHi;
        if (!convertYToPOnLine({x1 - lo * w1, lo * w0 - x0}, atLo)) return;
        if (!convertYToPOnLine({x1 - hi * w1, hi * w0 - x0}, atHi)) return;
        const auto insert = [&](const CurveParameter& place, bool entering) {
            clipper.insertClippingTransition(place.edge == 0 ? edge0 : edge1, place.t, entering, axis);
        };
        insert(atLo, growth > 0);
        insert(atHi, growth < 0);
    } else {
        // The ratio is the same everywhere.
        const bool first = std::fabs(w0) > std::fabs(w1);
        const double x = first ? x0 : x1, w = first ? w0 : w1;
        const bool infinite = w == 0 || (x != 0 && exponentOf(x) - exponentOf(w) >= Epsilon);
        clipper.insertClippingPosition(edge0, 0.4, infinite || isOutside(x / w, lo, hi), axis);
    }
}

namespace {

template <int N> void insertTransitions(const Vec<N>* basis, const double* clip, CurveClipper& clipper)
{
    const Vec<N> a = multiply<N>(clip, basis[0]), b = multiply<N>(clip, basis[1]);
    for (int axis = 0; axis < N - 1; axis++)
        insertLineClippingTransitions(a[axis], a[N - 1], b[axis], b[N - 1], -1, 1, clipper, axis, 0, 1);
}

} // namespace

void Line2::insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const
{
    insertTransitions(basis, clip, clipper);
    clipper.insertClippingPosition(0, 0.2, false, 2); // there is no third axis that could hide anything
}

void Line3::insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const
{
    insertTransitions(basis, clip, clipper);
}

} // namespace mk
