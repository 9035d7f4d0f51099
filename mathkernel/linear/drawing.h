#pragma once
// How everything in the kernel draws: one primitive after the other, each with its vertices.

#include "mk.h"

namespace mk {

// Begins a primitive, and ends it when it goes out of scope.
class Primitive {
  public:
    Primitive(const MKGraphicDevice& device, MKPrimitiveKind kind, int id = 0) : device_(device)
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
