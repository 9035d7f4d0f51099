#pragma once
// Conics in space: circles, ellipses, parabolas and hyperbolas, and the lines that they degenerate to.
//
// Every function answers nothing where the configuration defines no result. All use the kernel's tolerance.

#include "linear/systems.h"
#include "linear/triad.h"
#include "quadrics/conic-charts.h"
#include <array>

namespace mk {

// What a conic has cut up for drawing (conic-drawing.cpp). Any change of the conic drops it, and a copy starts without.
struct ConicDrawing;
class ConicDrawingCache {
  public:
    ConicDrawingCache() = default;
    ConicDrawingCache(const ConicDrawingCache&) {}
    ConicDrawingCache& operator=(const ConicDrawingCache&)
    {
        drop();
        return *this;
    }
    void drop() { drawing.reset(); }

    std::shared_ptr<ConicDrawing> drawing;
};

class Conic3 final : public Object, public Curve {
  public:
    // Whoever writes these must call `update`.
    Vec4 frame[3]{};
    double a = 0, b = 0, c = 0; // of a proper conic, otherwise 0
    int shape = ProperConic;

    // The side from which the conic's plane is seen, at unit length; zero when no construction has set it.
    Vec3 normal{};

    mutable ConicDrawingCache cache;

    // Rebuilds what is derived from frame, coefficients and shape. False when the frame doesn't span a plane.
    bool update();

    // The frame coordinates (x0, x1, x2) of a point, and how far it lies off the plane.
    Vec4 toFrame(const Vec4& point) const;
    // Does a point, given by these coordinates, lie in the conic's plane as far as its digits can tell?
    bool isInPlane(const Vec4& x) const;
    Vec4 toWorld(const Vec3& x) const { return x[0] * frame[0] + x[1] * frame[1] + x[2] * frame[2]; }

    // A finite point of the frame. Seen from here, coordinates keep their digits.
    const Vec3& origin() const { return triad_.origin; }

    // The conic's matrix times frame coordinates: the polar line of a point, as the coefficients of its equation. The
    // dot product with a second point is the conic's bilinear form; it vanishes for a point of the conic with itself.
    Vec3 polar(const Vec3& x) const { return {a * x[1] + b * x[2], a * x[0] + c * x[2], b * x[0] + c * x[1]}; }

    // The sign of the equation means nothing. This one, of its determinant, changes with it.
    int orientation() const { return a * b * c < 0 ? -1 : 1; }

    // Whether a place of the plane, in frame coordinates, lies on the conic or inside, where no tangent leads. For a
    // pair of lines, which a cone has in a plane through its apex, that is inside the cone.
    bool holds(const Vec3& x) const;

    ConicMapping mapping() const { return {4, shape, a, b, c, frame[0].v}; }
    std::optional<Line3> getLineOfEdge(int edge) const; // of a degenerate conic, with the same charts
    Vec4 planeVector() const;                           // the coordinates of its plane, turned to the side of `normal`
    std::optional<Plane3> getPlane() const;             // the plane itself
    bool contains(const Point3& point) const;           // for points of the conic's plane

    const CurveTopology& getTopology() const override { return conicTopology(); }
    bool isEdgeEnabled(int edge) const override { return isConicEdge(shape, edge); }
    bool getPointOnCurve(int edge, double t, double* point) const override
    {
        return mapPointOnConic(mapping(), edge, t, point);
    }
    bool pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const override;
    bool getPointParameter(const double* point, CurveParameter& parameter) const override;
    void insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const override;
    void discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const override;

  private:
    Triad triad_{}; // of the frame
};

void serialize(std::wostream& out, const Conic3& conic);
bool parse(TextReader& reader, Conic3& conic);

// ---- constructions (conic-constructions.cpp)

// A proper conic as the points t^2 E0 + 2 t E2 + E1. E0 is a finite point of the conic, E1 the opposite one: of weight
// 1 on an ellipse, -1 on a hyperbola, and the direction of the axis on a parabola. E2 is the direction of the tangent
// at E0, on an ellipse as long as the semi-diameter in this direction.
struct ConicElements {
    Vec4 e0, e1, e2;
};
std::optional<Conic3> conicByElements(const ConicElements& elements);

// Points that lie on a line give this line, as does a centre or axis at infinity. The plane only turns the circle.
std::optional<Conic3> circleByThreePoints(const Point3& p0, const Point3& p1, const Point3& p2,
                                          const Plane3* plane = nullptr);
std::optional<Conic3> circleByAxisAndPoint(const Line3& axis, const Point3& point);
std::optional<Conic3> circleOnPlaneByCenterAndPoint(const Plane3& plane, const Point3& center, const Point3& point);
std::optional<Conic3> circleOnPlaneByCenterAndRadius(const Plane3& plane, const Point3& center, double radius);

// Through five points, or touching five lines, of one plane. Three points on a line give a pair of lines.
std::optional<Conic3> conicByFiveCoplanarPoints(const std::array<Point3, 5>& points, const Plane3* plane = nullptr);
std::optional<Conic3> conicByFiveCoplanarLines(const std::array<Line3, 5>& lines, const Plane3* plane = nullptr);

// ---- intersections (conic-intersections.cpp)

// Points that two things have in common. Their order decides which of two points a construction follows, so it never
// changes: along a line, or as the function says.
struct CommonPoints {
    int count = 0;
    Point3 points[2];
};
// Puts two points of a line into the order in which the line runs, points at infinity last.
bool orderAlongLine(const Line3& line, CommonPoints& points);
// A place on the way from the first to the second.
std::optional<Vec4> placeBetween(const Line3& line, const CommonPoints& points);

// Along the line, a point that runs through infinity comes back on the other side of the one that stays. The steady
// order outlasts that: the line leads from the first point to the second inside the conic or cone, if need be through
// infinity. `isInside` tells it of a place.
enum class Order { AlongLine, Steady };
template <class IsInside> bool orderAlongLine(const Line3& line, CommonPoints& points, Order order, IsInside isInside)
{
    if (!orderAlongLine(line, points)) return false;
    const auto place = order == Order::Steady && points.count == 2 ? placeBetween(line, points) : std::nullopt;
    if (place && !isInside(*place)) std::swap(points.points[0], points.points[1]);
    return true;
}

// Two points that span a line and suit computations near a place: the nearest point, and the direction.
std::array<Vec4, 2> basisNear(const Line3& line, const Vec3& place);

std::optional<CommonPoints> getPointsByLineAndConic(const Line3& line, const Conic3& conic,
                                                    Order order = Order::AlongLine);
std::optional<CommonPoints> getPointsByPlaneAndConic(const Plane3& plane, const Conic3& conic,
                                                     Order order = Order::AlongLine);
// First the point to the left of the way from the first centre to the second, seen from the first circle's normal.
std::optional<CommonPoints> getPointsByTwoCoplanarCircles(const Conic3& c1, const Conic3& c2);

// ---- poles and polars of proper conics (conic-intersections.cpp)

std::optional<Line3> polarLineByPointAndConic(const Point3& point, const Conic3& conic); // the tangent of its points
// The same line as it runs round the conic, or against that when `direction` is -1. Places on it are counted from the
// contact or, when the point lies beside the conic, from its foot.
std::optional<Line3> directedPolarLine(const Point3& point, const Conic3& conic, int direction);
std::optional<Point3> polarPointByLineAndConic(const Line3& line, const Conic3& conic);

// ---- metrics (conic-metrics.cpp)

enum AffineKind { // the numbers are known to callers of the kernel
    UnknownKind = -1,
    Ellipse = 2,
    Parabola = 3,
    Hyperbola = 4,
    PairOfLines = 5,
    OneLine = 6,
    Circle = 7,
};
AffineKind affineKindOfConic3(const Conic3& conic);
std::optional<Point3> getCenterOfConic3(const Conic3& conic); // of a parabola: the direction of its axis

struct CircleData {
    Vec3 center;
    double radius;
};
std::optional<CircleData> getCircle(const Conic3& conic); // nothing for other conics

// LARGEST_POSITIVE for curves without end.
std::optional<double> getLengthOfConic(const Conic3& conic);
std::optional<double> getAreaOfConic(const Conic3& conic);

struct CircleArcMeasure {
    double length = 0;
    double angle = 0; // radians, counter-clockwise about the normal
};
std::optional<CircleArcMeasure> measureCircleArc(const Conic3& circle, const CurveSubset& arc);
std::optional<double> getLengthOfConicArc(const Conic3& conic, const CurveSubset& arc); // of circles and lines

// The point of a circle's plane turned about the centre, counter-clockwise about the normal.
std::optional<Point3> getPointOnConicFromPointAndArcLength(const Conic3& circle, const Point3& from, double length);
std::optional<ConicElements> buildElementsFromConic(const Conic3& conic);

} // namespace mk
