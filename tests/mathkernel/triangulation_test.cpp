/*
 * Feeds thousands of random polygons to the triangulation and checks each result by independent
 * means. Every family draws corners in its own awkward way, and the test turns them into a region.
 * First the region's structure is checked: orientation, neighbours, covered area and counts. Then
 * the inside mark of each triangle is compared with the even-odd rule at sample places, which
 * makes sense just for a region whose structure holds.
 */
#include "subsets/orientation.h"
#include "subsets/triangulation.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <random>

using namespace mk;

namespace {

using Polygon = std::vector<Vec2>;

// Twice the signed area, positive when a, b, c turn counter-clockwise.
double area2(const Vec2& a, const Vec2& b, const Vec2& c)
{
    return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
}

double distanceToSide(const Vec2& p, const Vec2& a, const Vec2& b)
{
    const Vec2 way = b - a;
    const double square = dot(way, way);
    // Clamping keeps the foot on the side: for p = (3,1) and the side from (0,0) to (2,0), 1.5
    // becomes 1 and the distance is sqrt(2). Equal corners in a row give a side of length zero,
    // which counts as the point a.
    const double t = square == 0 ? 0 : std::clamp(dot(p - a, way) / square, 0.0, 1.0);
    return length(a + t * way - p);
}

// The even-odd rule itself: does a ray to the right cross the outline an odd number of times?
bool isInside(const Polygon& polygon, const Vec2& p)
{
    bool inside = false;
    for (std::size_t i = 0; i < polygon.size(); i++) {
        const Vec2 &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        // One comparison on each end counts a corner at the height of p once, not twice. Level
        // sides drop out before the division by their height.
        if ((a[1] > p[1]) != (b[1] > p[1]) && p[0] < a[0] + (p[1] - a[1]) / (b[1] - a[1]) * (b[0] - a[0]))
            inside = !inside;
    }
    return inside;
}

// All triangles turn counter-clockwise, neighbours know each other, and together they fill the box.
void expectValid(const Triangulation& region)
{
    const auto& faces = region.faces();
    double area = 0;
    Vec2 low = region.vertices()[0].p, high = region.vertices()[0].p;
    for (const auto& vertex : region.vertices()) {
        for (int i = 0; i < 2; i++) {
            low[i] = std::min(low[i], vertex.p[i]);
            high[i] = std::max(high[i], vertex.p[i]);
        }
    }
    for (int f = 0; f < static_cast<int>(faces.size()); f++) {
        const auto& face = faces[f];
        const Vec2 &a = region.vertices()[face.vertex[0]].p, &b = region.vertices()[face.vertex[1]].p;
        const Vec2& c = region.vertices()[face.vertex[2]].p;
        ASSERT_GT(orientation(a, b, c), 0);
        area += area2(a, b, c) / 2;
        for (int i = 0; i < 3; i++) {
            if (face.twin[i] < 0) continue;
            // A twin packs face and side into one number, 4 * face + side, so 9 means side 1 of
            // face 2. A negative one marks a side without a neighbour.
            const auto& other = faces[face.twin[i] >> 2];
            const int j = face.twin[i] & 3;
            ASSERT_EQ(other.twin[j], 4 * f + i);
            ASSERT_EQ(other.edge[j], face.edge[i]);
            // Neighbours run along their common side in opposite directions, so the start of one
            // is the end of the other.
            ASSERT_EQ(other.vertex[j], face.vertex[(i + 1) % 3]);
            ASSERT_EQ(other.vertex[(j + 1) % 3], face.vertex[i]);
        }
    }
    // The triangles fill the box around all vertices, not just the polygon. As each has positive
    // area, overlaps would push the sum above the box and gaps would pull it below.
    const double box = (high[0] - low[0]) * (high[1] - low[1]);
    ASSERT_NEAR(area, box, 1e-9 * box);
    // Euler's formula for a triangulated area without holes. A box cut by one diagonal has 4
    // corners, 2 triangles and 5 edges: 4 + 2 = 5 + 1.
    ASSERT_EQ(region.vertices().size() + faces.size(), region.edges().size() + 1);
}

// Every triangle has the mark that the even-odd rule gives to places all over it. Where an outline runs twice along all
// its sides the rule leaves nothing, and the polygon goes by another one.
void expectEvenOdd(const Triangulation& region, const Polygon& polygon)
{
    double size = 1;
    for (const Vec2& p : polygon) size = std::max({size, std::fabs(p[0]), std::fabs(p[1])});
    bool enclosesSomething = false;
    const Vec2* wrong = nullptr;
    for (const auto& face : region.faces()) {
        Vec2 p[3];
        for (int i = 0; i < 3; i++) p[i] = region.vertices()[face.vertex[i]].p;
        // The weights give the middle of the triangle and three places near its corners, where one
        // corner counts for 8 / 10.
        for (const Vec3& w : {Vec3{1, 1, 1}, Vec3{8, 1, 1}, Vec3{1, 8, 1}, Vec3{1, 1, 8}}) {
            const Vec2 place = 1 / (w[0] + w[1] + w[2]) * (w[0] * p[0] + w[1] * p[1] + w[2] * p[2]);
            double distance = size;
            for (std::size_t i = 0; i < polygon.size(); i++)
                distance = std::min(distance, distanceToSide(place, polygon[i], polygon[(i + 1) % polygon.size()]));
            // So close to a side, rounding would decide the answer, so the place is left out.
            if (distance < 1e-9 * size) continue;
            const bool inside = isInside(polygon, place);
            enclosesSomething |= inside;
            // A mismatch is just noted, because whether the outline encloses anything is known
            // after the last triangle.
            if (face.inside != inside) wrong = &region.vertices()[face.vertex[0]].p;
        }
    }
    if (enclosesSomething && wrong) FAIL() << "near " << (*wrong)[0] << ", " << (*wrong)[1];
}

struct Family {
    const char* name;
    int count;
    // Gives corner i of n. The star needs both numbers, the other families just draw from the
    // generator.
    Vec2 (*corner)(std::mt19937&, int i, int n);
    friend void PrintTo(const Family& family, std::ostream* out) { *out << family.name; }
};

double uniform(std::mt19937& random, double from = -1, double to = 1)
{
    return std::uniform_real_distribution(from, to)(random);
}

// What makes triangulations fail: crossings everywhere, corners on other sides, sides that overlap, flat angles,
// clusters, and figures that are tiny, huge or far from the origin.
const Family families[] = {
    {"crossing", 1500,
     [](std::mt19937& r, int, int) {
         return Vec2{uniform(r), uniform(r)};
     }},
    {"grid", 1500,
     [](std::mt19937& r, int, int) {
         // There are 25 places for up to 32 corners, so corners repeat and sides overlap.
         return Vec2{std::floor(uniform(r, 0, 5)), std::floor(uniform(r, 0, 5))};
     }},
    {"tenths", 1500,
     [](std::mt19937& r, int, int) {
         // Multiples of 0.1 and 0.7 are mostly inexact in binary, so corners meant to be in line
         // can miss it by a rounding error.
         return Vec2{0.1 * std::floor(uniform(r, 0, 9)), 0.7 * std::floor(uniform(r, 0, 5))};
     }},
    {"flat", 1500,
     [](std::mt19937& r, int, int) {
         return Vec2{uniform(r), 1e-9 * uniform(r)};
     }},
    {"nearly in line", 1500,
     [](std::mt19937& r, int, int) {
         const double x = uniform(r);
         return Vec2{x, x / 3 + 1e-12 * std::floor(uniform(r, 0, 4))};
     }},
    {"clusters", 1500,
     [](std::mt19937& r, int, int) {
         return Vec2{std::floor(uniform(r, 0, 3)) + 1e-11 * uniform(r),
                     std::floor(uniform(r, 0, 3)) + 1e-11 * uniform(r)};
     }},
    {"tiny", 500,
     [](std::mt19937& r, int, int) {
         return Vec2{1e-3 * uniform(r) + 100, 1e-3 * uniform(r)};
     }},
    {"huge", 500,
     [](std::mt19937& r, int, int) {
         return Vec2{1e7 * uniform(r), 1e7 * uniform(r)};
     }},
    {"star", 500,
     [](std::mt19937&, int i, int n) {
         // Takes the largest step below n / 2 that shares no divisor with n, so that the star
         // visits every corner once. For n = 10 it goes from 4 to 3; it stops at 1 at the latest.
         int step = (n - 1) / 2;
         while (std::gcd(step, n) > 1) step--;
         const double angle = TWO_PI * (i * step % n) / n;
         return Vec2{std::cos(angle), std::sin(angle)};
     }},
};

class RandomPolygons : public testing::TestWithParam<Family> {};

TEST_P(RandomPolygons, AreNeverRefusedAndFollowTheEvenOddRule)
{
    std::mt19937 random(7);
    // One region serves all polygons of a family, so each call also has to clear what the last one
    // left.
    Triangulation region;
    for (int k = 0; k < GetParam().count; k++) {
        const int n = 3 + static_cast<int>(random() % 30);
        Polygon polygon;
        for (int i = 0; i < n; i++) polygon.push_back(GetParam().corner(random, i, n));
        SCOPED_TRACE(testing::Message() << "polygon " << k << " with " << n << " corners");
        if (!region.setToPolygon(polygon, n)) {
            // Only corners that are all the same place make no polygon.
            for (const Vec2& p : polygon) ASSERT_LT(length(p - polygon[0]), 1e-10);
            continue;
        }
        // A failed ASSERT in a helper leaves just that helper. This wrapper ends the test too,
        // before the next check walks through a broken region.
        ASSERT_NO_FATAL_FAILURE(expectValid(region));
        ASSERT_NO_FATAL_FAILURE(expectEvenOdd(region, polygon));
    }
}

INSTANTIATE_TEST_SUITE_P(Triangulation, RandomPolygons, testing::ValuesIn(families), [](const auto& info) {
    std::string name = info.param.name;
    // GoogleTest allows no blanks in the names of parameters, so "nearly in line" becomes
    // nearly_in_line.
    std::replace(name.begin(), name.end(), ' ', '_');
    return name;
});

} // namespace
