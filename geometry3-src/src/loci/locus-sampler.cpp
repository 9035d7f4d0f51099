#include "loci/locus-sampler.h"

namespace de {

namespace {

constexpr size_t max_samples = 500;
constexpr int max_passes = 32;
constexpr double least_step = 0.0001; // of the parameter
// Towards an end a curve may run ever faster, as half an ellipse does. Only what is still apart here has jumped or
// ended.
constexpr double least_step_apart = least_step * least_step;
constexpr double drawn_scale = 40;

// ---------------------------------------------------------------------------------------------- refining

double square(const Vec& a)
{
    return dot(a, a);
}

// Of the distance from a point to the line through a and b.
double squareFromLine(const Vec& point, const Vec& a, const Vec& b)
{
    const Vec way = point - a, line = b - a;
    const double size = square(line);
    return size > 0 ? square(way - (dot(way, line) / size) * line) : 0;
}

class Refining {
  public:
    Refining(double scale, const Vec& low, const Vec& high, LocusFunction function, void* data)
        : tolerance_(0.25 / (scale * scale)), low_(low), high_(high), function_(function), data_(data)
    {
    }

    LocusPoint sample(double t) const
    {
        double point[4] = {0, 0, 0, 1};
        LocusPoint sample;
        sample.t = t;
        if (!function_(t, point, data_)) {
            sample.flags = LocusPoint::Undefined;
            return sample;
        }
        sample.place = vec(point);
        const auto flag = [&](bool isOutside, LocusPoint::Flag side) {
            if (isOutside) sample.flags |= side;
        };
        flag(sample.place.x < low_.x, LocusPoint::BelowX);
        flag(sample.place.x > high_.x, LocusPoint::AboveX);
        flag(sample.place.y < low_.y, LocusPoint::BelowY);
        flag(sample.place.y > high_.y, LocusPoint::AboveY);
        flag(sample.place.z < low_.z, LocusPoint::BelowZ);
        flag(sample.place.z > high_.z, LocusPoint::AboveZ);
        return sample;
    }

    bool areEqual(const LocusPoint& a, const LocusPoint& b) const
    {
        return !((a.flags | b.flags) & LocusPoint::Undefined) && square(a.place - b.place) <= tolerance_;
    }

    // Whether m lies between a and b, and on their line as far as one can see.
    bool isStraight(const Vec& a, const Vec& m, const Vec& b) const
    {
        const Vec toM = m - a, toB = b - m;
        if (dot(toM, toB) < 0) return false;
        return (square(toB) < square(toM) ? squareFromLine(a, m, b) : squareFromLine(b, a, m)) <= tolerance_;
    }

    // One pass over the samples. False when there is no room for another one; `changed` tells whether anything is left
    // to do.
    bool pass(const std::vector<LocusPoint>& from, std::vector<LocusPoint>& to, bool& changed) const
    {
        const size_t last = from.size() - 1;
        const auto append = [&](const LocusPoint& point) {
            if (to.size() < max_samples) to.push_back(point);
        };
        size_t i = 0;
        for (size_t next; i < last; i = next) {
            LocusPoint a = from[i];
            const LocusPoint& b = from[i + 1];
            next = i + 1;
            // Nothing is drawn between two samples beyond the same side.
            if (a.final || a.flags & b.flags) {
                a.final = true;
                append(a);
                continue;
            }
            if (to.size() >= max_samples) return false;
            changed = true;
            if (b.t - a.t < (areEqual(a, b) ? least_step : least_step_apart)) {
                a.final = true;
                append(a);
                if (a.isGood() && b.isGood() && !areEqual(a, b)) append(breakAt(b));
                continue;
            }

            LocusPoint m = sample(0.5 * (a.t + b.t));
            if (a.isGood() && m.isGood()) {
                if (b.isGood() && isStraight(a.place, m.place, b.place)) {
                    mergeStraight(a, b, to);
                } else {
                    append(a);
                    append(m);
                }
            } else if (a.flags & m.flags) {
                m.final = areEqual(m, b);
                append(m);
            } else {
                // An end of the curve lies between a and m; what b says has become unimportant.
                a.final = areEqual(a, m);
                append(a);
                append(m);
                if (i + 1 < last) next = i + 2;
            }
        }
        if (i <= last) append(from[i]);
        return true;
    }

  private:
    // Where the curve jumps, an undefined sample stands between both sides.
    static LocusPoint breakAt(LocusPoint point)
    {
        point.flags = LocusPoint::Undefined;
        point.final = true;
        return point;
    }

    // The way from `a` to `b` is straight. So may be the way to `b` from samples before `a`, which makes those between
    // them superfluous.
    void mergeStraight(LocusPoint a, const LocusPoint& b, std::vector<LocusPoint>& to) const
    {
        while (!to.empty() && to.back().isGood() && isStraight(to.back().place, a.place, b.place)) {
            a = to.back();
            to.pop_back();
        }
        a.final = true;
        to.push_back(a);
    }

    double tolerance_; // the square of a distance
    Vec low_, high_;
    LocusFunction function_;
    void* data_;
};

} // namespace

std::vector<LocusPoint> MKLocus1D::discretize(int count, bool refine, double scale, const Vec& low, const Vec& high,
                                              LocusFunction function, void* data)
{
    const Refining refining(scale, low, high, function, data);
    std::vector<LocusPoint> samples, refined;
    samples.reserve(max_samples);
    for (int i = 0; i < count; ++i) samples.push_back(refining.sample(i / (count - 1.0)));
    refined.reserve(max_samples);
    for (int pass = 0; refine && pass < max_passes && samples.size() < max_samples; ++pass) {
        bool changed = false;
        refined.clear();
        if (!refining.pass(samples, refined, changed)) break;
        samples.swap(refined);
        if (!changed) break;
    }
    return samples;
}

// ---------------------------------------------------------------------------------------------- the locus

int MKLocus1D::setFunction(LocusFunction function, void* data, double reach)
{
    samples_.clear();
    function_ = function;
    data_ = data;
    reach_ = reach;
    return 1;
}

int MKLocus1D::discretize(const MKGraphicDevice* device)
{
    if (!function_) return 0;
    const Vec corner{reach_, reach_, reach_};
    if (samples_.empty()) samples_ = discretize(40, true, drawn_scale, -1 * corner, corner, function_, data_);
    if (device) draw(*device);
    return 1;
}

// Pieces between undefined samples are lines of their own. Their ends are marked, and those of a curve that isn't
// closed.
void MKLocus1D::draw(const MKGraphicDevice& device) const
{
    const double start = 0;
    const size_t count = samples_.size();
    const auto isGood = [&](size_t i) { return i < count && samples_[i].isGood(); };
    if (device.flags & MK_DEVICE_CURVES)
        for (size_t i = 0; i < count; ++i) {
            if (!isGood(i)) continue;
            Primitive piece(device, MK_POLYLINE);
            for (bool isLast = false; !isLast; ++i) {
                isLast = !isGood(i + 1);
                piece.vertex(samples_[i].place.homogeneous().data(), isLast, &start);
            }
        }
    if (!(device.flags & MK_DEVICE_POINTS)) return;
    Primitive ends(device, MK_POINTS);
    const auto mark = [&](const LocusPoint& end) {
        if (end.isGood()) ends.vertex(end.place.homogeneous().data(), 0, &start);
    };
    for (size_t i = 1; i + 1 < count; ++i)
        if (samples_[i - 1].flags == LocusPoint::Undefined || samples_[i + 1].flags == LocusPoint::Undefined)
            mark(samples_[i]);
    if (count < 2 || Refining(drawn_scale, {}, {}, nullptr, nullptr).areEqual(samples_.front(), samples_.back()))
        return;
    mark(samples_.front());
    mark(samples_.back());
}

int MKLocus1D::pickPointOn(sMKPickingRay* ray, sMKReal* t) const
{
    if (!ray || !ray->origin || !ray->direction || !t) return -1;
    const Vec origin = vec(ray->origin), forward = vec(ray->direction);
    const auto across = [&](const Vec& way) { return way - dot(way, forward) * forward; };
    double best = INFINITY, parameter = 0, depth = 0;
    for (size_t i = 1; i < samples_.size(); ++i) {
        const LocusPoint &a = samples_[i - 1], &b = samples_[i];
        if (!a.isGood() || !b.isGood()) continue;
        // Seen along the ray, the segment is a segment in a plane, and the ray a point.
        const Vec start = across(a.place - origin), way = across(b.place - a.place);
        const double size = dot(way, way);
        const double u = size > 0 ? std::clamp(-dot(start, way) / size, 0.0, 1.0) : 0;
        const double distance = length(start + u * way);
        if (distance >= best) continue;
        best = distance;
        parameter = a.t + u * (b.t - a.t);
        depth = dot(a.place + u * (b.place - a.place) - origin, forward);
    }
    if (best == INFINITY) return 0;
    ray->distance = best;
    ray->depth = depth;
    return mk().MKSetRealDoubleValue(parameter, t) < 0 ? -1 : 1;
}

int MKLocus1D::getPointFromParameter(sMKReal* t, sMKPoint3* point) const
{
    double parameter = 0, place[4] = {0, 0, 0, 1};
    return function_ && mk().MKGetRealDoubleValue(t, &parameter) >= 0 && function_(parameter, place, data_) &&
           mk().MKSetPointDoubleCoordinates3(place, point) >= 0;
}

} // namespace de
