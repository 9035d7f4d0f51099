#pragma once
// Conics of the plane. They have the frame of conics in space, and their matrix in the plane's own coordinates.

#include "linear/systems.h"
#include "quadrics/conic-charts.h"
#include <array>

namespace mk {

class Conic2 final : public Object, public Curve {
  public:
    Vec3 frame[3]{};
    double a = 0, b = 0, c = 0;
    Vec3 matrix[3]{}; // symmetric; a point X of the conic has X . polar(X) = 0
    int shape = ProperConic;

    // The polar line of a point.
    Vec3 polar(const Vec3& x) const { return {dot(matrix[0], x), dot(matrix[1], x), dot(matrix[2], x)}; }
    ConicMapping mapping() const { return {3, shape, a, b, c, frame[0].v}; }
    std::optional<Line2> getLineOfEdge(int edge) const; // of a degenerate conic, with the same charts
    bool contains(const Point2& point) const;

    const CurveTopology& getTopology() const override { return conicTopology(); }
    bool isEdgeEnabled(int edge) const override { return isConicEdge(shape, edge); }
    bool getPointOnCurve(int edge, double t, double* point) const override
    {
        return mapPointOnConic(mapping(), edge, t, point);
    }
    bool pickPointOnCurve(sMKPickingRay* ray, CurveParameter& parameter) const override;
    bool getPointParameter(const double*, CurveParameter&) const override { return false; }
    void insertAllClippingTransitions(const double* clip, CurveClipper& clipper) const override;
    void discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const override;
};

// Points of a line and a proper conic, in the order of the line's charts.
struct CommonPoints2 {
    int count = 0;
    Point2 points[2];
};
std::optional<CommonPoints2> getPointsByLineAndConic(const Line2& line, const Conic2& conic);

std::optional<Conic2> conicByFivePoints(const std::array<Point2, 5>& points);
std::optional<Conic2> conicByFiveLines(const std::array<Line2, 5>& lines);
std::optional<Conic2> circleByThreePoints(const Point2& p0, const Point2& p1, const Point2& p2);
std::optional<Conic2> circleByCenterAndPoint(const Point2& center, const Point2& point);
std::optional<Line2> polarLineByPointAndConic(const Point2& point, const Conic2& conic);
std::optional<Point2> polarPointByLineAndConic(const Line2& line, const Conic2& conic);

} // namespace mk
