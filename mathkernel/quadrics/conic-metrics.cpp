// What a conic in space is, where its centre lies, and how long and wide it is.
//
// Everything follows from the equation in frame coordinates. With M its matrix and w the weights of the frame points,
// w . x = 0 is the line at infinity, and its pole, the centre, has the coordinates adj(M) w. What M says about two
// orthonormal directions of the plane gives the axes.

#include "quadrics/affine.h"
#include "quadrics/conic3.h"
#include "subsets/curve-subset.h"

namespace mk {

namespace {

struct Form {
    AffineKind kind = UnknownKind;
    Vec4 center{};    // at unit length
    double level = 0; // the value of the equation at the centre, for a centre of weight 1
    double major = 0; // semi-axes of an ellipse or circle
    double minor = 0;
};

// The equation's bilinear form, in frame coordinates.
double form(const Conic3& conic, const Vec3& x, const Vec3& y)
{
    return dot(conic.polar(x), y);
}

Vec3 frameWeights(const Conic3& conic)
{
    return {conic.frame[0][3], conic.frame[1][3], conic.frame[2][3]};
}

// The frame coordinates of a direction of the conic's plane.
Vec3 toFrame(const Conic3& conic, const Vec3& direction)
{
    const Vec4 x = conic.toFrame(homogeneous(direction, 0));
    return xyz(x.v);
}

Form analyse(const Conic3& conic)
{
    Form result;
    if (conic.shape != ProperConic) {
        result.kind = conic.shape == LinePair ? PairOfLines : conic.shape == SingleLine ? OneLine : UnknownKind;
        return result;
    }
    const double a = conic.a, b = conic.b, c = conic.c;
    const Vec3 w = frameWeights(conic);
    result.center = conic.toWorld({c * (b * w[1] + a * w[2] - c * w[0]), b * (c * w[0] + a * w[2] - b * w[1]),
                                   a * (c * w[0] + b * w[1] - a * w[2])});
    const double weight = result.center[3], size = length(result.center);
    if (!(size > 0) || !std::isfinite(size)) return result;
    result.center = 1 / size * result.center;

    // The equation in two orthonormal directions has the eigenvalues mean + spread and mean - spread.
    const Vec3 normal = xyz(conic.planeVector().v);
    int least = 0;
    for (int i = 1; i < 3; i++)
        if (std::fabs(normal[i]) < std::fabs(normal[least])) least = i;
    Vec3 axis{};
    axis[least] = 1;
    Vec3 first = cross(normal, axis), second = cross(normal, first);
    first = 1 / length(first) * first;
    second = 1 / length(second) * second;
    const Vec3 x = toFrame(conic, first), y = toFrame(conic, second);
    const double xx = form(conic, x, x), xy = form(conic, x, y), yy = form(conic, y, y);
    const double mean = std::fabs(xx + yy) / 2, spread = std::hypot((xx - yy) / 2, xy);
    if (isZero(result.center[3]) || isZero((mean - spread) / (mean + spread))) {
        result.kind = Parabola;
        return result;
    }
    result.level = 2 * a * b * c / weight;
    if (mean < spread) {
        result.kind = Hyperbola;
        return result;
    }
    result.major = std::sqrt(std::fabs(result.level) / (mean - spread));
    result.minor = std::sqrt(std::fabs(result.level) / (mean + spread));
    // The coordinates of a small circle far from the origin hold fewer digits of its shape.
    const double distance = length(3, result.center.v) / std::fabs(result.center[3]);
    const double tolerance = powerOfTwo(-Epsilon) + powerOfTwo(4 - MANTISSA_SIZE) * distance / result.major;
    result.kind = spread / mean < tolerance ? Circle : Ellipse;
    return result;
}

std::optional<CircleData> circleOf(const Conic3& conic, const Form& form)
{
    const auto center = affine(form.center), point = affine(conic.frame[0]);
    if (form.kind != Circle || !center || !point) return {};
    return CircleData{*center, length(*point - *center)};
}

// The measure of an ellipse or circle; curves without end have the largest one.
template <class Measure> std::optional<double> measure(const Conic3& conic, Measure measure)
{
    const Form form = analyse(conic);
    if (form.kind == UnknownKind) return {};
    if (const auto circle = circleOf(conic, form)) return measure(circle->radius, circle->radius);
    return form.kind == Ellipse ? measure(form.major, form.minor) : LARGEST_POSITIVE;
}

} // namespace

AffineKind affineKindOfConic3(const Conic3& conic)
{
    return analyse(conic).kind;
}

std::optional<Point3> getCenterOfConic3(const Conic3& conic)
{
    if (conic.shape == LinePair) return Point3(conic.frame[0]);
    const Form form = analyse(conic);
    if (form.kind == UnknownKind || form.kind == OneLine) return {};
    return Point3(form.center);
}

std::optional<CircleData> getCircle(const Conic3& conic)
{
    return circleOf(conic, analyse(conic));
}

std::optional<double> getLengthOfConic(const Conic3& conic)
{
    return measure(conic, [](double major, double minor) {
        const double ratio = minor / major;
        return major == minor ? TWO_PI * major : 4 * major * std::comp_ellint_2(std::sqrt((1 - ratio) * (1 + ratio)));
    });
}

std::optional<double> getAreaOfConic(const Conic3& conic)
{
    return measure(conic, [](double major, double minor) { return PI * major * minor; });
}

std::optional<CircleArcMeasure> measureCircleArc(const Conic3& conic, const CurveSubset& arc)
{
    const auto circle = getCircle(conic);
    if (!circle) return {};
    // The charts of some circles run clockwise: this is the way at the point F2, where edge 1 has t = 0.
    Vec3 normal = xyz(conic.planeVector().v);
    const Vec4 &point = conic.frame[2], step = conic.b * conic.toWorld({conic.c, -conic.b, -conic.a});
    const Vec3 way = point[3] * xyz(step.v) - step[3] * xyz(point.v);
    if (dot(cross(xyz(point.v) - point[3] * circle->center, way), normal) * point[3] < 0) normal = -normal;

    CircleArcMeasure sum;
    bool valid = true;
    arc.getSegments([&](int edge, double start, double end) {
        if (!conic.isEdgeEnabled(edge)) return;
        Vec3 arms[2];
        for (int i = 0; i < 2; i++) {
            Vec4 x;
            valid = valid && conic.getPointOnCurve(edge, i ? end : start, x.v) && hnormalize(4, x.v);
            arms[i] = xyz(x.v) - circle->center;
        }
        if (!valid) return;
        double turn = std::atan2(dot(cross(arms[0], arms[1]), normal), dot(arms[0], arms[1]) * length(normal));
        // A piece that is hardly a point may seem to run backwards.
        if (turn < 0) turn = isZero(turn, EpsilonQuad) ? 0 : turn + TWO_PI;
        sum.angle += turn;
        sum.length += turn * circle->radius;
    });
    if (!valid) return {};
    return sum;
}

std::optional<double> getLengthOfConicArc(const Conic3& conic, const CurveSubset& arc)
{
    if (conic.shape == ProperConic) {
        const auto measure = measureCircleArc(conic, arc);
        return measure ? std::optional(measure->length) : std::nullopt;
    }
    // A segment of a line; the other way between its ends leads through infinity and over the point at -1.
    CurveParameter ends[2];
    CurveSubset part = arc;
    for (int edge = 0; edge < part.edgeCount(); edge++)
        if (!conic.isEdgeEnabled(edge)) part.edge(edge).setTo(false);
    if (conic.shape != SingleLine || arc.getPointPosition({6, -1}) || !part.getEnds(ends[0], ends[1])) return {};
    Point3 points[2];
    for (int i = 0; i < 2; i++)
        if (!conic.getPointOnCurve(ends[i].edge, ends[i].t, points[i].x.v)) return {};
    return distance(points[0], points[1]);
}

std::optional<Point3> getPointOnConicFromPointAndArcLength(const Conic3& conic, const Point3& from, double length)
{
    const auto circle = getCircle(conic);
    const auto start = affine(from.x);
    Vec3 n = conic.normal;
    if (!circle || !start || !normalize(3, n.v)) return {};
    return finitePoint(turned(*start, circle->center, n, length / circle->radius));
}

std::optional<ConicElements> buildElementsFromConic(const Conic3& conic)
{
    const Form shape = analyse(conic);
    const bool isCentral = shape.kind == Circle || shape.kind == Ellipse || shape.kind == Hyperbola;
    if (!isCentral && shape.kind != Parabola) return {};
    int k = 0; // the first finite frame point
    while (k < 3 && !affine(conic.frame[k])) k++;
    if (k == 3) return {};
    const Vec3 e0 = *affine(conic.frame[k]);

    // The tangent at E0: the line at infinity meets it in the direction E2.
    Vec3 at{};
    at[k] = 1 / conic.frame[k][3];
    Vec3 e2 = xyz(conic.toWorld(cross(frameWeights(conic), conic.polar(at))).v);
    if (const double size = length(e2); size > 0)
        e2 = 1 / size * e2;
    else
        return {};
    const Vec3 tangent = toFrame(conic, e2);
    const double curvature = form(conic, tangent, tangent);

    Vec4 e1;
    if (isCentral) {
        const auto center = affine(shape.center);
        if (!center) return {};
        const Vec3 opposite = *center - (e0 - *center);
        e1 = homogeneous(opposite, 1);
        if (shape.kind == Hyperbola) e1 = -e1;
        e2 = (shape.kind == Circle ? length(e0 - *center) : std::sqrt(std::fabs(shape.level / curvature))) * e2;
    } else {
        Vec3 axis = xyz(shape.center.v);
        normalize(3, axis.v);
        const double slope = 2 * form(conic, at, toFrame(conic, axis));
        if (slope * curvature > 0) axis = -axis;
        e1 = homogeneous(axis, 0);
        e2 = std::sqrt(std::fabs(slope / curvature)) / 2 * e2;
    }
    // With the weight of E1, this is the way into the conic on a hyperbola, too.
    const Vec3 inward = xyz(e1.v) - e1[3] * e0;
    if (dot(cross(inward, e2), conic.normal) > 0) e2 = -e2;
    return ConicElements{homogeneous(e0, 1), e1, homogeneous(e2, 0)};
}

} // namespace mk
