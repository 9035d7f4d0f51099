// Drawing of lines: one straight piece for each interval of an edge.

#include "linear/drawing.h"
#include "linear/systems.h"

namespace mk {

namespace {

// Sends the piece between two parameters. Each end carries its distance along the line, by which dashes are laid.
template <int N> void drawPiece(const Curve& line, const Vec<N - 1>& direction, int edge, const double (&ends)[2],
                                const MKGraphicDevice* device)
{
    if (!device || !(device->flags & MK_DEVICE_CURVES)) return;
    double points[2][4]{}; // devices read four coordinates
    for (int i = 0; i < 2; i++)
        if (!line.getPointOnCurve(edge, ends[i], points[i])) return;
    const Vec<N - 1> unit = normalized(direction).value_or(direction);
    Primitive primitive(*device, MK_SEGMENTS);
    for (const auto& point : points) {
        const double w = point[N - 1], s = isZero(w) ? 0 : dot(N - 1, unit.v, point) / w;
        primitive.vertex(point, 0, s, s);
    }
}

} // namespace

void Line2::discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const
{
    drawPiece<3>(*this, {coordinates[1], -coordinates[0]}, edge, {t0, t1}, device);
}

void Line3::discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const
{
    drawPiece<4>(*this, direction(), edge, {t0, t1}, device);
}

} // namespace mk
