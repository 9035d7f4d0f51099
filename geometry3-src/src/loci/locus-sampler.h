// A curve that is known by its points: samples it where it bends, draws it, and finds the place below the pointer.
//
// Sampling starts with a few points at equal steps of the parameter. Passes over the list then halve every interval
// that isn't straight yet, and merge those that are. The ends of the curve's pieces, where it is undefined, leaves the
// box that is drawn or jumps, are narrowed down in the same way.
#pragma once

#include "places/vectors.h"

namespace de {

struct LocusPoint {
    enum Flag : unsigned {
        Undefined = 1,
        // Outside the box, by the side on which it lies.
        BelowX = 2,
        AboveX = 4,
        AboveY = 8,
        BelowY = 16,
        BelowZ = 32,
        AboveZ = 64
    };
    Vec place;
    double t = 0;
    unsigned flags = 0;
    bool final = false; // the way to the next sample is short or straight enough

    bool isGood() const { return !flags; }
};

// Writes the homogeneous coordinates of the point at t, from 0 to 1, and answers whether there is one.
using LocusFunction = int (*)(double t, double* point, void* data);

class MKLocus1D {
  public:
    // The curve is sampled anew when it is next drawn, as far as it lies in the cube from -reach to reach.
    static constexpr double drawn_reach = 20;
    int setFunction(LocusFunction function, void* data, double reach = drawn_reach);

    // Draws the curve; with a null device only samples it. 1, or 0 without a function.
    int discretize(const MKGraphicDevice* device);
    // The place of the drawn curve that is nearest to the ray, whose distance and depth are set: 1, or 0 before the
    // first drawing and when nothing was drawn.
    int pickPointOn(sMKPickingRay* ray, sMKReal* t) const;
    // 1, or 0 when there is no point at t.
    int getPointFromParameter(sMKReal* t, sMKPoint3* point) const;

    // At least two samples. `scale` turns distances into tolerances: a piece counts as straight within 0.5 / scale.
    static std::vector<LocusPoint> discretize(int count, bool refine, double scale, const Vec& low, const Vec& high,
                                              LocusFunction function, void* data);

  private:
    void draw(const MKGraphicDevice& device) const;

    std::vector<LocusPoint> samples_;
    LocusFunction function_ = nullptr;
    void* data_ = nullptr;
    double reach_ = drawn_reach;
};

} // namespace de
