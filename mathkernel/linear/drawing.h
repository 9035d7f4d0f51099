#pragma once
// How everything in the kernel draws: one primitive after the other, each with its vertices.

#include "mk.h"

namespace mk {

// The kinds of primitives that graphic devices know.
enum PrimitiveKind {
    PointsPrimitive = 1,
    SegmentsPrimitive = 2, // pairs of points
    TrianglesPrimitive = 3,
    CubicsPrimitive = 6, // groups of four control points
    SpherePrimitive = 9,
    StripPrimitive = 10, // a curve, as one vertex that holds all its pieces
    ConePrimitive = 11,
    CylinderPrimitive = 12,
};

// Begins a primitive, and ends it when it goes out of scope.
class Primitive {
  public:
    Primitive(const MKGraphicDevice& device, PrimitiveKind kind, int id = 0) : device_(device)
    {
        send({MK_BEGIN_PRIMITIVE, kind, id, nullptr, nullptr});
    }
    Primitive(const Primitive&) = delete;
    Primitive& operator=(const Primitive&) = delete;
    ~Primitive() { send({MK_END_PRIMITIVE, 0, 0, nullptr, nullptr}); }

    void vertex(const double* point, int flags, const double* tex) { send({MK_VERTEX, flags, 0, point, tex}); }
    void vertex(const double* point, int flags = 0, double u = 0, double v = 0)
    {
        const double tex[2] = {u, v};
        vertex(point, flags, tex);
    }

  private:
    void send(const MKGraphicDeviceData& data) { device_.process(device_.user, &data); }
    const MKGraphicDevice& device_;
};

} // namespace mk
