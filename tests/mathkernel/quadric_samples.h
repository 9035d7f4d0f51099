#pragma once
// Cones and cylinders at random places.

#include "geometry_samples.h"
#include "quadrics/handles.h"

namespace mk {

class SolidSampleTest : public SampleTest {
  protected:
    // A cone or cylinder over a circle or another ellipse, and a way to name its points by angle and height.
    struct Solid {
        Quadric3 quadric;
        Sheet base;
        double a, b;
        Vec3 apex; // or direction
        bool isCone;
        Vec3 at(double angle, double share) const
        {
            const Vec3 rim = base.at(a * std::cos(angle), b * std::sin(angle));
            return isCone ? rim + share * (apex - rim) : rim + share * apex;
        }
    };
    Solid solid(bool isCone, double reach = 10)
    {
        const Sheet s = sheet(reach);
        const double a = number(0.5, 4), b = number(0, 1) < 0.5 ? a : a * number(0.4, 0.9);
        std::array<Point3, 5> points;
        for (int i = 0; i < 5; i++) {
            const double angle = 1.2 * i + number(0, 0.8);
            points[i] = point(s.at(a * std::cos(angle), b * std::sin(angle)));
        }
        const auto conic = conicByFiveCoplanarPoints(points);
        EXPECT_TRUE(conic);
        const Vec3 tip = number(-3, 3) * s.x + number(-3, 3) * s.y + number(1, 5) * s.n;
        const auto quadric =
            isCone ? coneByConicAndPoint(*conic, point(s.origin + tip)) : cylinderByConicAndVector(*conic, tip);
        EXPECT_TRUE(quadric);
        return {*quadric, s, a, b, isCone ? s.origin + tip : tip, isCone};
    }
};

} // namespace mk
