#pragma once
// Projective points, lines and planes, and what is built from them.
//
// All coordinates are homogeneous, the last one is the weight: 0 for a point at infinity. Coordinate vectors are kept
// at unit length, and a vector and its negative are the same object. A line or plane also carries points that span it
// (its basis), and with them three ways to name a point X of it:
//   Y  own coordinates:    X = y0 * basis[0] + y1 * basis[1] (+ y2 * basis[2])
//   T  stored coordinates: affine or metric in the basis, so that a bound point keeps its place when its line moves
//   P  chart coordinates:  an edge and a parameter, or a face and two, from -1 to 1; subsets and drawing use them
//
// Every function below answers nothing (or false) where the configuration does not define a result. All use the
// kernel's tolerance, `Epsilon` bits.

#include "linear/algebra.h"
#include "linear/topology.h"
#include "numbers/frame.h"
#include <optional>

namespace mk {

class CurveClipper;
class CurveSubset;
class PolygonalSurfaceSubset;

// x at unit length; nothing for a vector without length, or with numbers that are none.
template <int N> std::optional<Vec<N>> normalized(const Vec<N>& x)
{
    const double norm = length(x);
    if (isZero(norm) || !(norm <= LARGEST_POSITIVE)) return std::nullopt;
    return scaleToUnit(N, norm) * x;
}

// The representative with weight 1 of a homogeneous point; nothing for a point at infinity.
template <int N> std::optional<Vec<N>> affine(const Vec<N>& x)
{
    if (isZero(x[N - 1])) return std::nullopt;
    Vec<N> result = (1 / x[N - 1]) * x;
    result[N - 1] = 1;
    return result;
}

// The product of a column-major matrix of R rows and a vector.
template <int R, int C> Vec<R> multiply(const double* matrix, const Vec<C>& x)
{
    Vec<R> result{};
    for (int c = 0; c < C; c++)
        for (int r = 0; r < R; r++) result[r] += matrix[r + R * c] * x[c];
    return result;
}

struct Point1 final : Object {
    Vec2 x{}; // x, w

    Point1() = default;
    explicit Point1(const Vec2& x) : x(x) {}
};

struct Point2 final : Object {
    Vec3 x{}; // x, y, w

    Point2() = default;
    explicit Point2(const Vec3& x) : x(x) {}
    Point2(double x, double y, double w) : x{x, y, w} {}
};

struct Point3 final : Object {
    Vec4 x{}; // x, y, z, w

    Point3() = default;
    explicit Point3(const Vec4& x) : x(x) {}
    Point3(const Vec3& x, double w) : x{x[0], x[1], x[2], w} {}
    Point3(double x, double y, double z, double w) : x{x, y, z, w} {}
};

// A point of a curve by edge and parameter.
struct CurveParameter final : Object {
    int edge = 0;
    double t = 0;

    CurveParameter() = default;
    CurveParameter(int edge, double t) : edge(edge), t(t) {}
};

// A point of a surface by face and parameters.
struct SurfaceParameter final : Object {
    int face = 0;
    double u = 0;
    double v = 0;

    SurfaceParameter() = default;
    SurfaceParameter(int face, double u, double v) : face(face), u(u), v(v) {}
};

// A point of a line or plane in space by its T coordinates.
struct PointOnLineRep final : Object {
    Vec2 t{};
};
struct PointOnPlaneRep final : Object {
    Vec3 t{};
};

// Everything that has a curve's charts: lines and conics. Points are 4 doubles in space and 3 in the plane.
class Curve {
  public:
    virtual ~Curve() = default;
    virtual const CurveTopology& getTopology() const = 0;
    virtual bool isEdgeEnabled(int edge) const = 0;

    // The point at a parameter, at unit length.
    virtual bool getPointOnCurve(int edge, double t, double* point) const = 0;

    // The point nearest to the ray; writes the ray's distance and depth.
    virtual bool pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const = 0;
    virtual bool getPointParameter(const double* point, CurveParameter& parameter) const = 0;

    // Tells the clipper where the curve crosses the walls of the clip volume, given by its matrix.
    virtual void insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const = 0;

    // Draws the piece between two parameters of an edge.
    virtual void discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const = 0;
};

// What `update` of a line or plane rebuilds, in the order 2, 4, 1, 8, 16. It must run after every change.
enum UpdateFlags {
    UpdateCoordinates = 1, // from the basis
    UpdateBasis = 2,       // from the coordinates
    UpdateSigns = 4,       // basis points of negative weight are negated
    UpdateOwn = 8,         // the way from X to Y
    UpdateFrame = 16,      // the ways between Y and T
    UpdateFromBasis = UpdateCoordinates | UpdateSigns | UpdateOwn | UpdateFrame,
    UpdateFromCoordinates = UpdateBasis | UpdateSigns | UpdateOwn | UpdateFrame,
};

// The line a x + b y + c w = 0.
class Line2 final : public Object, public Curve {
  public:
    Vec3 coordinates{}; // a, b, c
    Vec3 basis[2]{};

    // The line with given coordinates, at unit length and with an orthonormal basis.
    static std::optional<Line2> fromCoordinates(Vec3 coordinates);
    static std::optional<Line2> fromBasis(const Vec3& a, const Vec3& b);

    const CurveTopology& getTopology() const override { return lineTopology(); }
    bool isEdgeEnabled(int edge) const override { return edge == 0 || edge == 1; }
    bool getPointOnCurve(int edge, double t, double* point) const override;
    bool pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const override;
    bool getPointParameter(const double* point, CurveParameter& parameter) const override;
    void insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const override;
    void discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const override;
};

// A line in space: its direction d and its moment m = p x d for every point p of it.
class Line3 final : public Object, public Curve {
  public:
    double coordinates[6]{}; // d, m
    Vec4 basis[2]{};
    double xToY[2 * 4]{}; // matrices are column-major
    double yToT[2 * 2]{};
    double tToY[2 * 2]{};

    // The line with given coordinates or basis points, ready for use.
    static std::optional<Line3> fromCoordinates(const Vec3& direction, const Vec3& moment);
    static std::optional<Line3> fromBasis(const Vec4& a, const Vec4& b);

    Vec3 direction() const { return xyz(coordinates); }
    Vec3 moment() const { return xyz(coordinates + 3); }

    // The basis point that is farther from being at infinity, with weight 1; nothing for a line at infinity.
    std::optional<Vec4> finitePoint() const { return affine(basis[std::fabs(basis[0][3]) < std::fabs(basis[1][3])]); }

    bool update(int flags);
    std::optional<Vec2> convertXToY(const Vec4& X) const;
    std::optional<Vec4> convertYToX(const Vec2& Y) const;
    std::optional<Vec2> convertYToT(const Vec2& Y) const;
    std::optional<Vec2> convertTToY(const Vec2& T) const;

    // As pickPointOnCurve, in own coordinates.
    std::optional<Vec2> pick(sMKPickingRay* ray) const;

    const CurveTopology& getTopology() const override { return lineTopology(); }
    bool isEdgeEnabled(int edge) const override { return edge == 0 || edge == 1; }
    bool getPointOnCurve(int edge, double t, double* point) const override;
    bool pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const override;
    bool getPointParameter(const double* point, CurveParameter& parameter) const override;
    void insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const override;
    void discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const override;

  private:
    bool setCoordinates(const Vec3& direction, const Vec3& moment);
};

// The plane h0 x + h1 y + h2 z + h3 w = 0.
class Plane3 final : public Object {
  public:
    Vec4 coordinates{}; // h
    Vec4 basis[3]{};
    double xToY[3 * 4]{}; // matrices are column-major
    double yToT[3 * 3]{};
    double tToY[3 * 3]{};

    // The plane with given coordinates or basis points, ready for use. Its normal points to the side from which the
    // basis points turn counter-clockwise.
    static std::optional<Plane3> fromCoordinates(const Vec4& coordinates);
    static std::optional<Plane3> fromBasis(const Vec4& a, const Vec4& b, const Vec4& c);

    Vec3 normal() const { return xyz(coordinates.v); }

    bool update(int flags);
    std::optional<Vec3> convertXToY(const Vec4& X) const;
    std::optional<Vec4> convertYToX(const Vec3& Y) const;
    std::optional<Vec3> convertYToT(const Vec3& Y) const;
    std::optional<Vec3> convertTToY(const Vec3& T) const;

    // As pickPointOnSurface, in own coordinates.
    std::optional<Vec3> pick(sMKPickingRay* ray) const;

    // The plane is covered by three faces, whose parameters run from -1 to 1. The point at a parameter, at unit length;
    // `tex` receives the 3 homogeneous coordinates of a picture laid on the plane.
    bool getPointOnSurface(int face, double u, double v, double* point) const;
    bool getTexPointOnSurface(int face, double u, double v, double* point, double* tex) const;
    bool pickPointOnSurface(sMKPickingRay* ray, SurfaceParameter& parameter) const;
    bool getPointParameter(const double* point, SurfaceParameter& parameter) const;

    // Restricts a subset of the plane to the clip volume, given by its matrix.
    void clipPolygonal(const double* clip, PolygonalSurfaceSubset& subset) const;

    // Draws one triangle of a face; the corners are pairs (u, v). Bits 0 to 2 of the mask ask for the edges from
    // corners 0, 1 and 2 to the next one, bits 3 to 5 for the corners.
    void discretizePolygonGraphic3(int face, const double* p0, const double* p1, const double* p2,
                                   const MKGraphicDevice* device, int mask) const;

  private:
    bool updateAtInfinity(int flags);
};

// ---- charts (charts.cpp)

std::optional<Vec2> convertPToYOnLine(int edge, double t);
bool convertYToPOnLine(const Vec2& Y, CurveParameter& parameter);
std::optional<Vec3> convertPToYOnPlane(int face, double u, double v);
bool convertYToPOnPlane(const Vec3& Y, SurfaceParameter& parameter);

// The point of a line or plane chart that is spanned by points of n <= 6 coordinates, at unit length.
bool mapPointOnLine(int n, int edge, double t, const double* b0, const double* b1, double* out);
bool mapPointOnPlane(int n, int face, double u, double v, const double* b0, const double* b1, const double* b2,
                     double* out);

// ---- equality and incidence (incidence.cpp)

// Equal vectors or opposite ones, within a tolerance on the angle between them.
bool arePointsEqual(const Point1& a, const Point1& b, int eps = Epsilon);
bool arePointsEqual(const Point2& a, const Point2& b, int eps = Epsilon);
bool arePointsEqual(const Point3& a, const Point3& b, int eps = Epsilon);
bool areLinesEqual(const Line2& a, const Line2& b, int eps = Epsilon);
bool areLinesEqual(const Line3& a, const Line3& b, int eps = Epsilon);
bool arePlanesEqual(const Plane3& a, const Plane3& b, int eps = Epsilon);

bool isPointOnLine(const Point2& point, const Line2& line);
bool isPointOnLine(const Point3& point, const Line3& line);
bool isPointOnPlane(const Point3& point, const Plane3& plane);
bool isLineOnPlane(const Line3& line, const Plane3& plane);
bool areLinesCoplanar(const Line3& a, const Line3& b);

// ---- constructions in the plane (constructions2.cpp)

std::optional<Line2> lineByTwoPoints(const Point2& p, const Point2& q);
std::optional<Line2> lineByPointAndVector(const Point2& p, const Vec2& v);
std::optional<Point2> pointByTwoLines(const Line2& a, const Line2& b); // parallel lines meet at infinity
std::optional<Point2> pointAtInfinity(const Line2& line);
std::optional<Point2> middlePoint(const Point2& p, const Point2& q);
Point2 translatePoint(const Point2& p, const Vec2& v);

// ---- constructions in space (constructions3.cpp)

std::optional<Point3> middlePoint(const Point3& p, const Point3& q);
Point3 translatePoint(const Point3& p, const Vec3& v);
std::optional<Point3> pointByThreePlanes(const Plane3& a, const Plane3& b, const Plane3& c);
std::optional<Point3> pointByLineAndPlane(const Line3& line, const Plane3& plane);
std::optional<Point3> pointByTwoCoplanarLines(const Line3& a, const Line3& b); // they must be coplanar
std::optional<Point3> pointAtInfinity(const Line3& line);        // from the first basis point to the second
std::optional<Point3> polarPointAtInfinity(const Plane3& plane); // the plane's normal
std::optional<Point3> polarPointAtInfinity(const Plane3& plane, const Line3& line); // in the plane, across the line
std::optional<Point3> getPointOnLineFromPointAndArcLength(const Line3& line, const Point3& p, double length);

std::optional<Line3> lineByTwoPoints(const Point3& p, const Point3& q); // the direction runs from q to p
std::optional<Line3> lineByPointAndVector(const Point3& p, const Vec3& v);
std::optional<Line3> lineByTwoPlanes(const Plane3& a, const Plane3& b);
std::optional<Line3> lineAtInfinity(const Plane3& plane);
std::optional<Line3> polarLineAtInfinity(const Line3& line); // of the planes perpendicular to the line

std::optional<Plane3> planeByThreePoints(const Point3& p, const Point3& q, const Point3& r);
std::optional<Plane3> planeByLineAndPoint(const Line3& line, const Point3& p);
std::optional<Plane3> perpendicularPlane(const Line3& line, const Point3& p);
// Places on it are counted from the point, first in the horizontal direction, or in one that is turned from there about
// the normal. In a horizontal plane, which has no such direction, it is that of the x axis.
std::optional<Plane3> planeByPointAndNormal(const Point3& p, const Vec3& normal, double turn = 0);
std::optional<Plane3> planeByTwoCoplanarLines(const Line3& a, const Line3& b); // they must be coplanar
std::optional<Plane3> planeBisectorByThreePoints(const Point3& a, const Point3& vertex, const Point3& c);

// Images under a projective matrix: 3x3 in the plane, 4x4 in space, column-major.
std::optional<Point2> apply(const double* matrix, const Point2& point);
std::optional<Line2> apply(const double* matrix, const Line2& line);
std::optional<Point3> apply(const double* matrix, const Point3& point);
std::optional<Line3> apply(const double* matrix, const Line3& line);
std::optional<Plane3> apply(const double* matrix, const Plane3& plane);

// ---- parts of lines (subsets/subline-constructions.cpp)

// The line through p and q with the segment between them or the ray from p through q. 1: p and q are the same point,
// which is all the segment holds; 2: a segment; 3: a ray; -1: none, and nothing is written.
int sublineByTwoPoints(const Point3& p, const Point3& q, Line3& line, CurveSubset& subset, bool ray);
int sublineByPointAndVector(const Point3& p, const Vec3& v, Line3& line, CurveSubset& subset);

// ---- metrics, picking and clipping (subsets/metrics.cpp, picking.cpp, subsets/line-clipping.cpp)

std::optional<double> distance(const Point2& p, const Point2& q);
std::optional<double> distance(const Point3& p, const Point3& q);

struct Foot {
    Point3 point;
    double distance;
};
// The nearest place of a line or plane, or of a subset of it.
std::optional<Foot> projectPointOnLine(const Point3& p, const Line3& line, const CurveSubset* subset = nullptr);
std::optional<Foot> projectPointOnPlane(const Point3& p, const Plane3& plane,
                                        const PolygonalSurfaceSubset* subset = nullptr);

struct CommonPerpendicular {
    Point3 onFirst;
    Point3 onSecond;
    double distance;
};
std::optional<CommonPerpendicular> distanceBetweenTwoLines(const Line3& a, const Line3& b,
                                                           const CurveSubset* subsetA = nullptr,
                                                           const CurveSubset* subsetB = nullptr);

// Angles: between the directions from the vertex to p and to q, and between a line and a plane.
std::optional<double> angleByThreePoints(const Point3& vertex, const Point3& p, const Point3& q, bool degrees = false);
std::optional<double> angleByLineAndPlane(const Line3& line, const Plane3& plane, bool degrees = false);

// Picks a point that is nearer to the ray than the ray's distance, and then writes its distance and depth.
bool pick(const Point3& point, sMKPickingRay& ray);

// Is the image of a point of n coordinates (3 or 4) under the clip matrix inside the square or cube from -1 to 1?
bool isInClipVolume(int n, const double* point, const double* clip);

// Tells the clipper where the ratio of two coordinates crosses lo and hi along a line. (x0, w0) and (x1, w1) are their
// values at the line's basis points, edge0 and edge1 the edges on which its two charts lie.
void insertLineClippingTransitions(double x0, double w0, double x1, double w1, double lo, double hi,
                                   CurveClipper& clipper, int axis, int edge0, int edge1);

// ---- texts (texts.cpp)

// (edge,t), for the parameters of plane lines and of conics.
void serialize(std::wostream& out, const CurveParameter& parameter);
bool parse(TextReader& reader, CurveParameter& parameter);

} // namespace mk
