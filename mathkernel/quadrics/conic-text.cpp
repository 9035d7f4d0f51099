// The text of a conic, as documents store it: thirteen numbers, the shape and three homogeneous points or directions.
// These are the elements of a proper conic, and the frame of a degenerate one.

#include "quadrics/conic3.h"

namespace mk {

void serialize(std::wostream& out, const Conic3& conic)
{
    Vec<13> values{double(conic.shape)};
    if (conic.shape == ProperConic) {
        const auto elements = buildElementsFromConic(conic);
        if (!elements) return;
        const Vec4* const parts[3] = {&elements->e0, &elements->e1, &elements->e2};
        for (int i = 0; i < 12; i++) values[1 + i] = (*parts[i / 4])[i % 4];
    } else if (conic.shape == LinePair || conic.shape == SingleLine) {
        for (int i = 0; i < 12; i++) values[1 + i] = conic.frame[i / 4][i % 4];
    } else {
        return;
    }
    serialize(out, 13, values.v);
}

bool parse(TextReader& reader, Conic3& conic)
{
    double values[13];
    if (!reader.tuple(13, values)) return false;
    Vec4 points[3];
    for (int i = 0; i < 12; i++) points[i / 4][i % 4] = values[1 + i];

    if (std::fabs(values[0]) < 1) {
        auto result = conicByElements({points[0], points[1], points[2]});
        if (!result) return false;
        // The writer turns E2 against the normal, which has no place of its own in the text.
        result->normal = cross(xyz(points[2].v), xyz(points[1].v) - points[1][3] * xyz(points[0].v));
        normalize(3, result->normal.v);
        conic = *result;
        return true;
    }
    // A shape that doesn't exist is read as a conic without points.
    Conic3 result;
    result.shape = values[0] >= 1 && values[0] < 3 ? int(values[0]) : -1;
    for (int i = 0; i < 3; i++) result.frame[i] = points[i];
    result.update();
    conic = result;
    return true;
}

} // namespace mk
