// Drawing of conics.
//
// A view draws every conic again for each picture, mostly with the same arcs, so conics in space keep the pieces into
// which they were cut until they change.

#include "quadrics/conic-strip.h"
#include "quadrics/conic2.h"
#include "quadrics/conic3.h"

namespace mk {

struct ConicDrawing {
    struct Arc {
        int edge;
        double t0, t1;
        ConicStrip strip;
    };
    std::vector<Arc> arcs;
    std::size_t oldest = 0;

    const ConicStrip* find(int edge, double t0, double t1) const
    {
        for (const Arc& arc : arcs)
            if (arc.edge == edge && isZero(arc.t0 - t0) && isZero(arc.t1 - t1)) return &arc.strip;
        return nullptr;
    }
    // A moving view cuts a conic to new arcs all the time, so only the last ones are kept.
    const ConicStrip& keep(Arc arc)
    {
        constexpr std::size_t most_arcs = 16;
        if (arcs.size() < most_arcs) {
            arcs.push_back(std::move(arc));
            return arcs.back().strip;
        }
        Arc& place = arcs[oldest];
        oldest = (oldest + 1) % most_arcs;
        place = std::move(arc);
        return place.strip;
    }
};

namespace {

// Draws an edge of a degenerate conic.
template <class Conic> void drawLine(const Conic& conic, int edge, double t0, double t1, const MKGraphicDevice* device)
{
    if (conic.shape == ProperConic || !conic.isEdgeEnabled(edge)) return;
    if (const auto line = conic.getLineOfEdge(edge)) line->discretizeArcGraphic(edge % 2, t0, t1, device);
}

} // namespace

void Conic3::discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const
{
    if (!device || !(device->flags & MK_DEVICE_CURVES)) return;
    if (shape != ProperConic) return drawLine(*this, edge, t0, t1, device);
    if (!isEdgeEnabled(edge)) return;

    if (!cache.drawing) cache.drawing = std::make_shared<ConicDrawing>();
    const ConicStrip* strip = cache.drawing->find(edge, t0, t1);
    if (!strip) {
        ConicDrawing::Arc arc{edge, t0, t1, {}};
        arc.strip.add(mapping(), edge, t0, t1);
        // Where two edges meet, a dash begins on both, so that none is longer than the others.
        constexpr double dash = 0.5;
        if (t1 == 1) t0 == -1 ? arc.strip.fitPattern(dash) : arc.strip.endPatternAtZero();
        strip = &cache.drawing->keep(std::move(arc));
    }
    Primitive primitive(*device, MK_STRIP);
    strip->send(primitive);
}

void Conic2::discretizeArcGraphic(int edge, double t0, double t1, const MKGraphicDevice* device) const
{
    if (!device) return;
    if (shape != ProperConic) return drawLine(*this, edge, t0, t1, device);
    if (!isEdgeEnabled(edge)) return;
    std::vector<ConicPiece> pieces;
    cutConicArc(mapping(), edge, t0, t1, drawing_flatness, pieces);
    Primitive primitive(*device, MK_CUBICS);
    for (const ConicPiece& piece : pieces)
        for (const Vec3* point : {&piece.start, &piece.pole, &piece.pole, &piece.end}) {
            const double x[4] = {(*point)[0], (*point)[1], 1, 1};
            primitive.vertex(x, 4);
        }
}

} // namespace mk
