// The charts of lines and planes. A point with own coordinates Y lies in the chart of its largest coordinate, which is
// scaled to 1; the others are then the parameters and lie between -1 and 1.

#include "linear/systems.h"

namespace mk {

std::optional<Vec2> convertPToYOnLine(int edge, double t)
{
    switch (edge) {
    case 0: return Vec2{1, t};
    case 1: return Vec2{-t, 1};
    default: return std::nullopt;
    }
}

bool convertYToPOnLine(const Vec2& Y, CurveParameter& parameter)
{
    const int edge = std::fabs(Y[0]) >= std::fabs(Y[1]) ? 0 : 1;
    if (isZero(Y[edge])) return false;
    parameter.edge = edge;
    parameter.t = edge == 0 ? Y[1] / Y[0] : -(Y[0] / Y[1]);
    return true;
}

std::optional<Vec3> convertPToYOnPlane(int face, double u, double v)
{
    switch (face) {
    case 0: return Vec3{1, u, v};
    case 1: return Vec3{v, 1, u};
    case 2: return Vec3{u, v, 1};
    default: return std::nullopt;
    }
}

bool convertYToPOnPlane(const Vec3& Y, SurfaceParameter& parameter)
{
    const int face = largestComponent(Y);
    if (isZero(Y[face])) return false;
    parameter.face = face;
    parameter.u = Y[(face + 1) % 3] / Y[face];
    parameter.v = Y[(face + 2) % 3] / Y[face];
    return true;
}

bool mapPointOnLine(int n, int edge, double t, const double* b0, const double* b1, double* out)
{
    const auto Y = convertPToYOnLine(edge, t);
    if (!Y) return false;
    for (int i = 0; i < n; i++) out[i] = (*Y)[0] * b0[i] + (*Y)[1] * b1[i];
    return normalize(n, out);
}

bool mapPointOnPlane(int n, int face, double u, double v, const double* b0, const double* b1, const double* b2,
                     double* out)
{
    const auto Y = convertPToYOnPlane(face, u, v);
    if (!Y) return false;
    for (int i = 0; i < n; i++) out[i] = (*Y)[0] * b0[i] + (*Y)[1] * b1[i] + (*Y)[2] * b2[i];
    return normalize(n, out);
}

} // namespace mk
