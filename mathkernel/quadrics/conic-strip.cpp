// Cutting conics into flat pieces.
//
// An arc of a conic has three control points with weights: its ends and its pole. Scaled so that both ends have weight
// 1, the weight k of the pole alone tells its form: 1 is a parabola, less an ellipse, more a hyperbola. Halving such an
// arc takes two means and a square root, and brings k nearer to 1.

#include "quadrics/conic-strip.h"

namespace mk {

namespace {

struct Arc {
    Vec3 start, end;
    Vec3 middle; // the pole times its weight
    double k;    // the weight

    // Nothing for an arc that reaches infinity, or that isn't the shorter way between its ends on a hyperbola.
    static std::optional<Arc> between(const ConicMapping& conic, int edge, double t0, double t1)
    {
        const int w = conic.dimension - 1;
        double p0[4]{}, p1[4]{}, p2[4]{};
        mapPoleOfConicArc(conic, edge, t0, t0, p0);
        mapPoleOfConicArc(conic, edge, t0, t1, p1);
        mapPoleOfConicArc(conic, edge, t1, t1, p2);
        const double w0 = p0[w], w2 = p2[w];
        if (isZero(w0 / length(4, p0)) || isZero(w2 / length(4, p2)) || (w0 < 0) != (w2 < 0)) return {};
        const double scale = (w0 < 0 ? -1 : 1) / std::sqrt(w0 * w2), k = scale * p1[w];
        p0[w] = p1[w] = p2[w] = 0; // for points of the plane this is the third coordinate
        const Arc arc = {1 / w0 * xyz(p0), 1 / w2 * xyz(p2), scale * xyz(p1), k};
        if (!(1 + k > powerOfTwo(-Epsilon)) || !std::isfinite(dot(arc.middle, arc.middle))) return {};
        return arc;
    }

    void halve(Arc& first, Arc& second) const
    {
        const double half = std::sqrt((1 + k) / 2);
        const Vec3 shoulder = 1 / (2 * (1 + k)) * (start + 2 * middle + end);
        first = {start, shoulder, 1 / (2 * half) * (start + middle), half};
        second = {shoulder, end, 1 / (2 * half) * (middle + end), half};
    }
};

// No view shows more pieces of one arc than this many halvings give; without a bound, a circle through three points
// that are almost on a line would fill the memory.
constexpr int most_halvings = 14;

void cut(const Arc& arc, int halvings, double flatness, std::vector<ConicPiece>& pieces)
{
    // Devices draw pieces as parabolas, so their form must be near to one.
    if (arc.k > 0.25 && arc.k < 4) {
        const Vec3 pole = 1 / arc.k * arc.middle;
        if (halvings == 0 || length(cross(pole - arc.start, arc.end - arc.start)) < flatness) {
            pieces.push_back({arc.start, pole, arc.end});
            return;
        }
    }
    if (halvings == 0) return;
    Arc first, second;
    arc.halve(first, second);
    cut(first, halvings - 1, flatness, pieces);
    cut(second, halvings - 1, flatness, pieces);
}

// Between the chord and the way past the pole.
double lengthOf(const ConicPiece& piece)
{
    const double chord = length(piece.end - piece.start);
    return (2 * chord + length(piece.pole - piece.start) + length(piece.end - piece.pole)) / 3;
}

} // namespace

bool cutConicArc(const ConicMapping& conic, int edge, double t0, double t1, double flatness,
                 std::vector<ConicPiece>& pieces)
{
    if (conic.shape != ProperConic || !isConicEdge(conic.shape, edge)) return false;
    const auto whole = Arc::between(conic, edge, t0, t1);
    if (!whole) return false;
    if (!isZero(whole->k)) {
        cut(*whole, most_halvings, flatness, pieces);
        return true;
    }
    // The tangents at the ends are parallel. Devices know such an arc by its second half coming first.
    const double middle = (t0 + t1) / 2;
    const auto first = Arc::between(conic, edge, t0, middle), second = Arc::between(conic, edge, middle, t1);
    if (!first || !second) return false;
    cut(*second, most_halvings, flatness, pieces);
    cut(*first, most_halvings, flatness, pieces);
    return true;
}

void ConicStrip::add(const ConicMapping& conic, int edge, double t0, double t1, const Shadow* shadow)
{
    const std::size_t old = pieces_.size();
    cutConicArc(conic, edge, t0, t1, drawing_flatness, pieces_);
    for (std::size_t i = old; shadow && i < pieces_.size(); i++)
        for (Vec3* point : {&pieces_[i].start, &pieces_[i].pole, &pieces_[i].end}) {
            const Vec3 ray = *point - shadow->light, normal = xyz(shadow->plane.v);
            *point = shadow->light - (dot(normal, shadow->light) + shadow->plane[3]) / dot(normal, ray) * ray;
        }
    pattern_.resize(2 * pieces_.size());
    const auto measure = [&](std::size_t from, std::size_t to) {
        for (std::size_t i = from; i < to; i++) {
            pattern_[2 * i] = length_;
            pattern_[2 * i + 1] = length_ += lengthOf(pieces_[i]);
        }
    };
    std::size_t first = old; // of the pieces in the order of the curve
    for (std::size_t i = old + 1; i < pieces_.size(); i++)
        if (length(pieces_[i].start - pieces_[i - 1].end) > 0) first = i;
    measure(first, pieces_.size());
    measure(old, first);
}

void ConicStrip::fitPattern(double period)
{
    if (!(length_ > 0)) return;
    const double stretch = std::max(1.0, std::round(length_ / period)) * period / length_;
    for (double& place : pattern_) place *= stretch;
    length_ *= stretch;
}

void ConicStrip::endPatternAtZero()
{
    for (double& place : pattern_) place -= length_;
    length_ = 0;
}

void ConicStrip::send(Primitive& primitive) const
{
    static_assert(sizeof(ConicPiece) == 9 * sizeof(double));
    if (!empty()) primitive.vertex(pieces_.front().start.v, int(pieces_.size()), pattern_.data());
}

} // namespace mk
