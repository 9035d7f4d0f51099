// The charts of conics, and where single coordinates of them take given values.

#include "quadrics/conic-charts.h"
#include "numbers/polynomials.h"
#include <algorithm>

namespace mk {

namespace {

// Scales a vector to unit length, however short it is; false for the null vector.
bool normalizeAny(int n, double* x)
{
    double largest = 0;
    for (int i = 0; i < n; i++) largest = std::max(largest, std::fabs(x[i]));
    if (!(largest > 0) || !std::isfinite(largest)) return false;
    for (int i = 0; i < n; i++) x[i] /= largest;
    return normalize(n, x);
}

// A proper conic is the curve u^2 a F1 - u v (c F0 - b F1 - a F2) + v^2 b F2, so everything that is linear in its
// points is a quadratic form in u and v: xx u^2 + 2 xy u v + yy v^2.
struct QuadraticForm {
    double xx, xy, yy;

    // From the values at the frame points.
    QuadraticForm(const ConicMapping& conic, const double* x)
        : xx(conic.a * x[1]), xy((conic.a * x[2] + conic.b * x[1] - conic.c * x[0]) / 2), yy(conic.b * x[2])
    {
    }
    double size() const { return std::max({std::fabs(xx), std::fabs(xy), std::fabs(yy)}); }
    double at(const CurveParameter& p) const
    {
        return p.edge == 0 ? xx + p.t * (2 * xy + p.t * yy) : yy + p.t * (p.t * xx - 2 * xy);
    }
    double slopeAt(const CurveParameter& p) const { return p.edge == 0 ? 2 * (xy + p.t * yy) : 2 * (p.t * xx - xy); }
};

} // namespace

void getLineOfConicEdge(const ConicMapping& conic, int edge, double* first, double* second)
{
    const double* f0 = conic.point(0);
    const double* f1 = conic.point(edge == 4 || edge == 5 ? 2 : 1);
    const bool isPair = edge < 6;
    for (int i = 0; i < conic.dimension; i++) {
        first[i] = isPair ? f0[i] + f1[i] : f0[i];
        second[i] = f1[i];
    }
}

void mapPoleOfConicArc(const ConicMapping& conic, int edge, double s, double t, double* pole)
{
    // The form of the curve with one parameter for each factor.
    const double uu = edge == 0 ? 1 : s * t, vv = edge == 0 ? s * t : 1, uv = (edge == 0 ? s + t : -s - t) / 2;
    const double x0 = -uv * conic.c, x1 = uu * conic.a + uv * conic.b, x2 = uv * conic.a + vv * conic.b;
    for (int i = 0; i < conic.dimension; i++)
        pole[i] = x0 * conic.point(0)[i] + x1 * conic.point(1)[i] + x2 * conic.point(2)[i];
}

bool mapPointOnConic(const ConicMapping& conic, int edge, double t, double* point)
{
    if (!isConicEdge(conic.shape, edge)) return false;
    if (conic.shape != ProperConic) {
        double first[4], second[4];
        getLineOfConicEdge(conic, edge, first, second);
        return mapPointOnLine(conic.dimension, edge % 2, t, first, second, point);
    }
    mapPoleOfConicArc(conic, edge, t, t, point);
    return normalizeAny(conic.dimension, point);
}

CurveParameter placeOnConic(double u, double v)
{
    return std::fabs(u) >= std::fabs(v) ? CurveParameter(0, v / u) : CurveParameter(1, -u / v);
}

ConicCrossings findConicCrossings(const ConicMapping& conic, int axis, double ratio)
{
    double x[3], w[3], difference[3];
    for (int i = 0; i < 3; i++) {
        x[i] = conic.point(i)[axis];
        w[i] = conic.point(i)[conic.dimension - 1];
        difference[i] = x[i] - ratio * w[i];
    }
    const QuadraticForm coordinate(conic, x), weight(conic, w), form(conic, difference);
    const double size = std::max(coordinate.size(), weight.size());
    ConicCrossings crossings;
    if (!(size > 0) || isZero(form.size() / size)) return crossings; // the ratio has this value everywhere

    double roots[2][2];
    const int count = polyRoots2(form.xx, form.xy, form.yy, roots[0], roots[1]);
    for (int i = 0; i < count; i++) {
        if (roots[i][0] == 0 && roots[i][1] == 0) continue;
        ConicCrossing& crossing = crossings.at[crossings.count++];
        crossing.place = placeOnConic(roots[i][0], roots[i][1]);
        // A double root is a place where the conic touches. Where the weight vanishes, too, the conic runs through
        // infinity without passing the value.
        if (count != 2) continue;
        const double slope = form.slopeAt(crossing.place);
        crossing.growth = sign(weight.at(crossing.place) / size) * (slope < 0 ? -1 : 1);
    }
    return crossings;
}

} // namespace mk
