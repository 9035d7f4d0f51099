/*
 * Supplies tests with random conics of a wanted kind on a given sheet, and with random places on
 * them. A conic is built from points or from a center and radius, and its kind is checked before
 * it is handed out, so tests may rely on it.
 */
#pragma once
// Conics of all kinds at random places.

#include "geometry_samples.h"
#include "quadrics/handles.h"

namespace mk {

class ConicSampleTest : public SampleTest {
  protected:
    // The order matters: some tests take only the first three, the proper curves that aren't
    // circles.
    static constexpr AffineKind kinds[] = {Ellipse, Parabola, Hyperbola, PairOfLines, OneLine, Circle};

    std::array<Point3, 5> pointsOf(const Sheet& s, AffineKind kind)
    {
        const double a = number(0.5, 3), b = a * number(0.3, 0.95);
        std::array<Point3, 5> points;
        for (int i = 0; i < 5; i++) {
            // Steps of 0.8 with a shift below 0.4 keep the values of t apart. With w = 1 + t * t
            // the fractions are a cosine and a sine; t = 0.5 gives 0.6 and 0.8. The other sign
            // turns the ellipse into a hyperbola.
            const double t = (i - 2) * 0.8 + number(0, 0.4), w = kind == Hyperbola ? 1 - t * t : 1 + t * t;
            points[i] = point(kind == PairOfLines ? (i < 3 ? s.at(t, 0) : s.at(0.3 * t, t))
                              : kind == Parabola  ? s.at(a * t * t, b * t)
                                                  : s.at(a * (2 - w) / w, 2 * b * t / w));
        }
        return points;
    }
    Conic3 conic(const Sheet& s, AffineKind kind)
    {
        const double radius = number(0.5, 3), x = number(-1, 1);
        const auto result = kind == Circle ? circleOnPlaneByCenterAndRadius(s.plane(), point(s.origin), radius)
                            : kind == OneLine
                                ? circleByThreePoints(point(s.at(x, 0)), point(s.at(x + 2, 0)), point(s.at(x + 3, 0)))
                                : conicByFiveCoplanarPoints(pointsOf(s, kind));
        EXPECT_TRUE(result);
        EXPECT_EQ(affineKindOfConic3(*result), kind);
        return *result;
    }
    // A place on an edge that the conic has.
    CurveParameter placeOn(const Curve& conic)
    {
        // Draws again until the edge is one the conic has, since not every kind uses all eight.
        for (;;)
            if (const int edge = int(number(0, 8)); conic.isEdgeEnabled(edge)) return {edge, number(-1, 1)};
    }
};

} // namespace mk
