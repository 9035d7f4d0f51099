// Conics of the plane through points, touching lines, and met by lines.

#include "quadrics/conic2.h"
#include "numbers/polynomials.h"
#include "quadrics/five-elements.h"
#include <algorithm>

namespace mk {

namespace {

// Takes the coefficients of the frame equation from the matrix.
Conic2 withCoefficients(Conic2 conic)
{
    // The frame points must already lie on the conic: then their squared terms vanish and frame
    // coordinates satisfy a x0 x1 + b x0 x2 + c x1 x2 = 0. Without this step the charts and the
    // matrix would describe different curves.
    conic.a = dot(conic.frame[0], conic.polar(conic.frame[1]));
    conic.b = dot(conic.frame[0], conic.polar(conic.frame[2]));
    conic.c = dot(conic.frame[1], conic.polar(conic.frame[2]));
    return conic;
}

bool areCollinear(const Point2& p, const Point2& q, const Point2& r)
{
    // Homogeneous points are collinear when their vectors span less than three dimensions, so two
    // equal points count as collinear with any third.
    const Vec3 columns[3] = {p.x, q.x, r.x};
    Vec3 basis[3];
    return obasis(3, 3, columns[0].v, 3, basis[0].v, 3) < 3;
}

} // namespace

std::optional<Line2> Conic2::getLineOfEdge(int edge) const
{
    Line2 line;
    getLineOfConicEdge(mapping(), edge, line.basis[0].v, line.basis[1].v);
    line.coordinates = cross(line.basis[0], line.basis[1]);
    if (!normalize(3, line.coordinates.v)) return {};
    return line;
}

bool Conic2::contains(const Point2& point) const
{
    if (shape == ProperConic) return isZero(dot(point.x, polar(point.x)));
    for (const int edge : {2, 4, 6})
        if (const auto line = isEdgeEnabled(edge) ? getLineOfEdge(edge) : std::nullopt; line)
            if (isPointOnLine(point, *line)) return true;
    return false;
}

std::optional<CommonPoints2> getPointsByLineAndConic(const Line2& line, const Conic2& conic)
{
    if (conic.shape != ProperConic) return {};
    const Vec3 &a = line.basis[0], &b = line.basis[1];
    double roots[2][2];
    CommonPoints2 common;
    // A point s a + t b of the line is put into the conic's equation, the middle coefficient
    // without its factor 2. The unit circle with a = (0, 0, 1) and b = (1, 0, 0) gives -1, 0 and
    // 1, solved by s = 1, t = 1 or -1.
    common.count =
        polyRoots2(dot(a, conic.polar(a)), dot(a, conic.polar(b)), dot(b, conic.polar(b)), roots[0], roots[1]);
    CurveParameter places[2];
    for (int i = 0; i < common.count; i++)
        if (!convertYToPOnLine({roots[i][0], roots[i][1]}, places[i]) ||
            !line.getPointOnCurve(places[i].edge, places[i].t, common.points[i].x.v))
            return {};
    const int edges = places[1].edge - places[0].edge;
    // The edge decides first, and the parameter only on a common edge: edges 4 and 2 differ by -2
    // and are swapped, whatever t says.
    if (common.count == 2 && (edges < 0 || (edges == 0 && sign(places[1].t - places[0].t) < 0)))
        std::swap(common.points[0], common.points[1]);
    return common;
}

std::optional<Conic2> conicByFivePoints(const std::array<Point2, 5>& points)
{
    // This must come first: the equations below can also be solved by a pair of lines, but would
    // label it proper and might take a frame that doesn't span the plane.
    if (const auto collinear = findCollinearPoints(points, areCollinear)) {
        auto pair = linesThroughFivePoints<Conic2>(points, *collinear, pointByTwoLines);
        if (!pair) return {};
        const Vec3 p = cross(pair->frame[0], pair->frame[1]), q = cross(pair->frame[0], pair->frame[2]);
        // X . polar(X) becomes (p . X)(q . X), which is zero on either line. The lines x = 0 and y
        // = 0 give 0.5 beside the diagonal and so the equation x y = 0.
        for (int i = 0; i < 3; i++) pair->matrix[i] = 0.5 * (p[i] * q + q[i] * p);
        return withCoefficients(*pair);
    }
    // Every point is a linear equation for the six coefficients.
    double rows[5][6], m[6];
    for (int i = 0; i < 5; i++) {
        const Vec3& p = points[i].x;
        // Mixed terms are doubled because the symmetric matrix holds each of them twice, so m goes
        // into it unchanged. The point (1, 2, 1) gives 1, 4, 1, 4, 2, 4.
        const double row[6] = {p[0] * p[0],     p[1] * p[1],     p[2] * p[2],
                               2 * p[1] * p[2], 2 * p[0] * p[2], 2 * p[0] * p[1]};
        std::copy_n(row, 6, rows[i]);
    }
    if (cbasis(6, rows[0], 6, m) < 5) return {};
    Conic2 conic;
    for (int i = 0; i < 3; i++) conic.frame[i] = points[i].x;
    conic.matrix[0] = {m[0], m[5], m[4]};
    conic.matrix[1] = {m[5], m[1], m[3]};
    conic.matrix[2] = {m[4], m[3], m[2]};
    return withCoefficients(conic);
}

std::optional<Conic2> conicByFiveLines(const std::array<Line2, 5>& lines)
{
    const auto contacts = contactsOfFiveLines<Point2>(lines, pointByTwoLines);
    return contacts ? conicByFivePoints(*contacts) : std::nullopt;
}

std::optional<Conic2> circleByThreePoints(const Point2& p0, const Point2& p1, const Point2& p2)
{
    const auto q0 = affine(p0.x), q1 = affine(p1.x), q2 = affine(p2.x);
    if (!q0 || !q1 || !q2) return {};
    Conic2 conic;
    for (int i = 0; i < 3; i++) conic.frame[i] = (i == 0 ? p0 : i == 1 ? p1 : p2).x;
    if (areCollinear(p0, p1, p2)) {
        // Two equal points give the line through them and the third.
        const bool isSame = arePointsEqual(p0, p1);
        if (isSame && arePointsEqual(p0, p2)) return {};
        // The first two frame points span the line and have to differ: p0 = p1 gives the frame p0,
        // p2, p1.
        if (isSame) std::swap(conic.frame[1], conic.frame[2]);
        conic.shape = SingleLine;
        return conic;
    }
    const Vec3 u = *q1 - *q0, v = *q2 - *q0;
    // The centre is found relative to q0, and the divisor isn't zero because collinear points have
    // left above. With q0 = (0, 0), u = (2, 0) and v = (0, 2), uu = vv = 4 and area = 8, so toX =
    // toY = 1.
    const double uu = dot(u, u), vv = dot(v, v), area = 2 * (u[0] * v[1] - u[1] * v[0]);
    const double toX = (uu * v[1] - vv * u[1]) / area, toY = (vv * u[0] - uu * v[0]) / area;
    const double x = (*q0)[0] + toX, y = (*q0)[1] + toY;
    conic.matrix[0] = {1, 0, -x};
    conic.matrix[1] = {0, 1, -y};
    conic.matrix[2] = {-x, -y, x * x + y * y - (toX * toX + toY * toY)};
    return withCoefficients(conic);
}

std::optional<Conic2> circleByCenterAndPoint(const Point2& center, const Point2& point)
{
    const auto c = affine(center.x), p = affine(point.x);
    if (!c || !p) return {};
    const double x = (*p)[0] - (*c)[0], y = (*p)[1] - (*c)[1];
    // A quarter turn and a half turn of the radius give two more points of the circle: centre (1,
    // 1) and point (3, 1) lead to (1, 3) and (-1, 1). When the point is the centre, all three
    // coincide and there is no result.
    const auto turned = normalized(Vec3{(*c)[0] - y, (*c)[1] + x, 1});
    const auto opposite = normalized(Vec3{(*c)[0] - x, (*c)[1] - y, 1});
    return circleByThreePoints(point, Point2(*turned), Point2(*opposite));
}

std::optional<Line2> polarLineByPointAndConic(const Point2& point, const Conic2& conic)
{
    return conic.shape == ProperConic ? Line2::fromCoordinates(conic.polar(point.x)) : std::nullopt;
}

std::optional<Point2> polarPointByLineAndConic(const Line2& line, const Conic2& conic)
{
    if (conic.shape != ProperConic) return {};
    // The adjugate of the matrix times the line.
    const Vec3 *m = conic.matrix, &l = line.coordinates;
    // The adjugate is the inverse up to a factor, which homogeneous coordinates ignore, so no
    // determinant is divided by. The unit circle and the line (1, 0, -2) give (-1, 0, -2), the
    // point (0.5, 0).
    const auto pole = normalized(l[0] * cross(m[1], m[2]) + l[1] * cross(m[2], m[0]) + l[2] * cross(m[0], m[1]));
    return pole ? std::optional(Point2(*pole)) : std::nullopt;
}

} // namespace mk
