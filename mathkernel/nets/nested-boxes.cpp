#include "nets/nested-boxes.h"
#include <algorithm>

namespace mk::Nets {

static constexpr int PointsInSmallestBox = 8;

NestedBoxes::NestedBoxes(std::vector<Vec3> points) : points_(std::move(points))
{
    if (!points_.empty()) build(0, 0, int(points_.size()));
}

// Halves the points across the longest side of their box.
void NestedBoxes::build(size_t box, int begin, int end)
{
    if (boxes_.size() <= box) boxes_.resize(box + 1);
    Box around{begin, end, points_[begin], points_[begin]};
    for (int i = begin + 1; i < end; i++)
        for (int k = 0; k < 3; k++) {
            around.min[k] = std::min(around.min[k], points_[i][k]);
            around.max[k] = std::max(around.max[k], points_[i][k]);
        }
    boxes_[box] = around;
    if (end - begin <= PointsInSmallestBox) return;
    const Vec3 size = around.max - around.min;
    const auto longest = std::max_element(size.v, size.v + 3) - size.v;
    const int middle = (begin + end) / 2;
    std::nth_element(points_.begin() + begin, points_.begin() + middle, points_.begin() + end,
                     [&](const Vec3& a, const Vec3& b) { return a[longest] < b[longest]; });
    build(2 * box + 1, begin, middle);
    build(2 * box + 2, middle, end);
}

// The highest corner of a box is computed in the same steps as the points in it. Rounding keeps the order of numbers in
// every step, so no point comes out higher than this corner.
bool NestedBoxes::reachOver(size_t box, const Vec3& normal, const Vec3& foot, double limit) const
{
    const auto isOver = [&](const Vec3& point) { return !(dot(normal, point - foot) <= limit); };
    const Box& around = boxes_[box];
    Vec3 highest;
    for (int k = 0; k < 3; k++) highest[k] = normal[k] < 0 ? around.min[k] : around.max[k];
    if (!isOver(highest)) return false;
    if (around.end - around.begin <= PointsInSmallestBox)
        return std::any_of(points_.begin() + around.begin, points_.begin() + around.end, isOver);
    return reachOver(2 * box + 1, normal, foot, limit) || reachOver(2 * box + 2, normal, foot, limit);
}

} // namespace mk::Nets
