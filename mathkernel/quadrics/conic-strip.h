#pragma once
// Conics cut into flat pieces, as graphic devices receive them.

#include "linear/drawing.h"
#include "quadrics/conic-charts.h"
#include <vector>

namespace mk {

// A piece runs from `start` to `end`, and the tangents at both meet in `pole`. Devices read it as nine numbers.
struct ConicPiece {
    Vec3 start, pole, end;
};

// Cuts the arc of a proper conic between two parameters until the triangle of every piece has less than half of the
// area `flatness`, and appends the pieces. False, with nothing appended, for an arc that reaches infinity.
bool cutConicArc(const ConicMapping& conic, int edge, double t0, double t1, double flatness,
                 std::vector<ConicPiece>& pieces);

inline constexpr double drawing_flatness = 1.0 / 256;

// Pieces with the coordinate of a dash pattern at the start and the end of each. It counts lengths along the curve.
class ConicStrip {
  public:
    // What a light at a point makes on a plane.
    struct Shadow {
        Vec3 light;
        Vec4 plane;
    };
    // Appends an arc of a conic in space, or the shadow of one. Its pattern goes on where the last one ends.
    void add(const ConicMapping& conic, int edge, double t0, double t1, const Shadow* shadow = nullptr);

    // Stretches the pattern so that the strip holds it a whole number of times.
    void fitPattern(double period);
    // Counts back from the end of the strip.
    void endPatternAtZero();

    bool empty() const { return pieces_.empty(); }
    void send(Primitive& primitive) const;

  private:
    std::vector<ConicPiece> pieces_;
    std::vector<double> pattern_;
    double length_ = 0;
};

} // namespace mk
