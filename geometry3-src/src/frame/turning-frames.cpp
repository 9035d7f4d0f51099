// How a plane that is dragged takes its frame along while it is nearly horizontal (see Orientation).
//
// 1. The normal goes straight from where it was to where it is now.
// 2. On the parts of this way that are near the vertical, the frame keeps its direction as seen from above.
// 3. Meanwhile the horizontal direction of the plane turns with the normal. The frame turns against it by as much.
//
// Back on the same way, the frame is where it was.

#include "frame/computation.h"

#include <algorithm>
#include <numbers>

namespace de {

namespace {

// Positive for normals that are less than 20 degrees from the vertical.
double nearness(const Vec& a, const Vec& b)
{
    constexpr double widest = 0.364; // the tangent
    return widest * widest * a.z * b.z - a.x * b.x - a.y * b.y;
}

// From above, counter-clockwise. Over the vertical itself the kernel counts from the x axis, as for a normal that leans
// against the y axis.
double angleFromAbove(Vec from, Vec to)
{
    constexpr int vertical = 19;
    for (Vec* normal : {&from, &to})
        if (isZero(std::hypot(normal->x, normal->y), vertical)) *normal = {0, -1, 0};
    return std::atan2(from.x * to.y - from.y * to.x, from.x * to.x + from.y * to.y);
}

double turnOnTheWay(const Vec& from, const Vec& to)
{
    const Vec way = to - from;
    const double a = nearness(way, way), b = nearness(from, way), root = b * b - a * nearness(from, from);
    double places[] = {0, 0, 0, 1};
    if (a != 0 && root > 0) {
        places[1] = std::clamp((-b - std::sqrt(root)) / a, 0., 1.);
        places[2] = std::clamp((-b + std::sqrt(root)) / a, 0., 1.);
        std::ranges::sort(places);
    }
    double turn = 0;
    for (int i = 0; i < 3; ++i) {
        const Vec start = from + places[i] * way, end = from + places[i + 1] * way, middle = start + end;
        if (nearness(middle, middle) > 0) turn += (middle.z > 0 ? -1 : 1) * angleFromAbove(start, end);
    }
    return turn;
}

} // namespace

double Orientation::follow(const Vec& now)
{
    const std::optional<Vec> next = de::direction(now);
    if (!isNatural() || !next) return 0;
    const Vec last = std::exchange(normal, *next);
    if (isInMotion && last != Vec{} && last != normal) {
        turn = std::remainder(turn + turnOnTheWay(last, normal), 2 * std::numbers::pi);
        if (isZero(turn, 30)) turn = 0;
    }
    return turn;
}

} // namespace de
