// The pieces in which devices receive conics.

#include "conic_samples.h"
#include "recorder.h"

using namespace mk;

namespace {

class ConicDrawingTest : public ConicSampleTest {
  protected:
    Conic3 circle(double radius, const Sheet& s)
    {
        return *circleOnPlaneByCenterAndRadius(s.plane(), point(s.origin), radius);
    }
};

// Draws a conic or a part of it.
void draw(Recorder& recorder, const Curve& conic, const CurveSubset& subset = CurveSubset(conicTopology()))
{
    // The recorder keeps the primitives its device receives, so a test can look at them as soon as
    // this returns.
    drawSubset(conic, subset, &recorder.device);
}

// The point of a piece as devices show it.
Vec3 pointOf(const double* piece, double t)
{
    // A quadratic Bézier curve with control points at offsets 0, 3 and 6. At t = 0.5 they weigh
    // 1/4, 1/2 and 1/4.
    return (1 - t) * (1 - t) * xyz(piece) + 2 * t * (1 - t) * xyz(piece + 3) + t * t * xyz(piece + 6);
}

TEST_F(ConicDrawingTest, PiecesFollowTheCurve)
{
    // Three rounds of four take an ellipse, a parabola or a hyperbola, the fourth a circle with a
    // radius between 0.01 and 100.
    for (int i = 0; i < 400; i++) {
        const Conic3 curve = i % 4 < 3 ? conic(sheet(3), kinds[i % 3]) : circle(std::pow(10, number(-2, 2)), sheet(3));
        // What a view shows of it.
        const double box[16] = {0.1, 0, 0, 0, 0, 0.1, 0, 0, 0, 0, 0.1, 0, 0, 0, 0, 1};
        // The matrix scales by 0.1, so the view is the cube from -10 to 10 on each axis. Parabolas
        // and hyperbolas reach infinity, and clipping leaves finite ends for the comparisons
        // below.
        CurveSubset shown(conicTopology());
        clipSubset(curve, box, shown);
        Recorder recorder;
        draw(recorder, curve, shown);
        std::vector<std::array<Vec3, 2>> ends;
        // The ends are gathered in the order of the segments, and the checks below pair them with
        // the primitives by index. A failed assertion leaves only the lambda, but the missing
        // entry then shows in the comparison of sizes.
        shown.getSegments([&](int edge, double start, double end) {
            Point3 a, b;
            ASSERT_TRUE(curve.getPointOnCurve(edge, start, a.x.v) && curve.getPointOnCurve(edge, end, b.x.v));
            ends.push_back({affine(a), affine(b)});
        });
        ASSERT_EQ(recorder.primitives.size(), ends.size());
        for (std::size_t arc = 0; arc < ends.size(); arc++) {
            const auto& primitive = recorder.primitives[arc];
            EXPECT_EQ(primitive.kind, 10);
            ASSERT_EQ(primitive.vertices.size(), 1);
            // One entry carries a whole arc: count pieces with nine coordinates each, and two
            // pattern values for the start and end of every piece.
            const auto& [count, points, pattern, address] = primitive.vertices[0];
            // The pieces lead from one end to the other. Where the tangents at the ends are parallel, the second half
            // comes first.
            int jumps = 0;
            Vec3 last = ends[arc][0];
            for (int k = 0; k < count; k++) {
                const double* piece = &points[9 * k];
                const double chord = length(xyz(piece + 6) - xyz(piece));
                const bool jumped = length(xyz(piece) - last) > 1e-9;
                jumps += jumped;
                // The dash pattern must go on from piece to piece without a gap. Only the first
                // piece and one reached by a jump may start at another value.
                EXPECT_TRUE(jumped || k == 0 || pattern[2 * k] == pattern[2 * k - 1]);
                last = xyz(piece + 6);
                for (const double t : {0.0, 0.25, 0.5, 0.75, 1.0}) {
                    const Vec3 x = pointOf(piece, t);
                    CurveParameter place;
                    Point3 nearest;
                    // The nearest point is found by turning x into a place on the curve and that
                    // place into a point again.
                    ASSERT_TRUE(curve.getPointParameter(point(x).x.v, place));
                    ASSERT_TRUE(curve.getPointOnCurve(place.edge, place.t, nearest.x.v));
                    const double distance = length(affine(nearest) - x);
                    EXPECT_LT(distance, t == 0 || t == 1 ? 1e-6 : 0.01);
                    // The longer a piece, the closer it must follow. A chord of 2 allows a
                    // deviation just under 0.001, while for a chord of 0.1 the bound of 0.01 above
                    // is the stricter one.
                    EXPECT_LT(distance * chord, 1.0 / 512);
                }
                EXPECT_GE(pattern[2 * k + 1], pattern[2 * k]);
            }
            // With the halves exchanged, the first jump is at the very start and the second
            // between the halves. The last piece then ends in the middle of the arc, so the far
            // end is compared only without jumps.
            EXPECT_TRUE(jumps == 0 || jumps == 2) << jumps;
            if (jumps == 0) expectNear(last, ends[arc][1], 1e-9);
        }
    }
}

TEST_F(ConicDrawingTest, AnUnchangedConicIsNotCutAgain)
{
    const Sheet s = sheet(3);
    Conic3 curve = circle(2, s);
    Recorder first, second, copied, moved;
    draw(first, curve);
    draw(second, curve);
    ASSERT_EQ(first.kinds(), (std::vector{10, 10}));
    for (int i = 0; i < 2; i++) {
        // Equal addresses show that the second drawing passed on the stored pieces instead of
        // computing them anew.
        EXPECT_EQ(first.primitives[i].vertices[0].address, second.primitives[i].vertices[0].address);
        EXPECT_EQ(first.primitives[i].vertices[0].point, second.primitives[i].vertices[0].point);
    }
    const Conic3 copy = curve;
    draw(copied, copy);
    // A copy has pieces of its own, equal in value but at another address, so it doesn't depend on
    // the original.
    EXPECT_NE(copied.primitives[0].vertices[0].address, first.primitives[0].vertices[0].address);
    EXPECT_EQ(copied.primitives[0].vertices[0].point, first.primitives[0].vertices[0].point);

    // Assigning to a conic that has been drawn must discard its stored pieces, or the circle of
    // radius 2 would appear again.
    curve = circle(3, s);
    draw(moved, curve);
    EXPECT_NE(moved.primitives[0].vertices[0].point, first.primitives[0].vertices[0].point);

    // However often the view moves, a conic keeps few arcs, and still draws each of them right.
    for (int round = 0; round < 3; round++)
        for (int i = 0; i < 40; i++) {
            CurveSubset part(conicTopology());
            part.setTo(false);
            // Forty different arcs of one edge, from -1..0 up to -1..0.78, gone through three
            // times. An arc confused with another would end at the wrong point.
            part.edge(0).combineSegment(-1, i / 50.0, BSPTree1::add);
            Recorder recorder;
            draw(recorder, curve, part);
            const auto& points = recorder.primitives.at(0).vertices.at(0).point;
            Point3 end;
            curve.getPointOnCurve(0, i / 50.0, end.x.v);
            expectNear(xyz(&points[points.size() - 3]), affine(end), 1e-9);
        }
}

// A circle comes in two arcs. Dashes lie on it as on a line, and one of them begins wherever the arcs meet.
TEST_F(ConicDrawingTest, DashesAreAsLongOnCirclesAsOnLines)
{
    constexpr double dash = 0.5;
    // The remainder is the signed distance to the nearest multiple of the dash: 0 for 1.5, but
    // -0.2 for 1.3.
    const auto beginsDash = [](double place) { return std::abs(std::remainder(place, dash)) < 1e-9; };
    for (int i = 0; i < 100; i++) {
        const double radius = number(1, 10);
        const Conic3 curve = circle(radius, sheet(3));
        CurveSubset whole(conicTopology()), part(conicTopology());
        part.setTo(false);
        // The part ends edge 0 where edge 1 begins, so its two arcs meet once. The other two ends
        // are free, and the pattern may have any value there.
        part.edge(0).combineSegment(-0.5, 1, BSPTree1::add);
        part.edge(1).combineSegment(-1, 0.5, BSPTree1::add);
        for (const bool isWhole : {true, false}) {
            Recorder recorder;
            draw(recorder, curve, isWhole ? whole : part);
            ASSERT_EQ(recorder.primitives.size(), 2);
            for (int arc = 0; arc < 2; arc++) {
                const auto& [count, points, pattern, address] = recorder.primitives[arc].vertices[0];
                for (int k = 0; k < count; k++) {
                    const double chord = length(xyz(&points[9 * k + 6]) - xyz(&points[9 * k]));
                    // The length of the arc over a chord. With radius 1 and chord 1 it is 2 *
                    // asin(0.5), about 1.047.
                    const double way = 2 * radius * std::asin(chord / 2 / radius);
                    // On a whole circle both ends of an arc must fall on multiples of the dash, so
                    // the pattern may be stretched a little. A length of 3.14 measured as 3 gives
                    // a ratio of 0.955. An arc with a free end needs no such stretching.
                    EXPECT_NEAR((pattern[2 * k + 1] - pattern[2 * k]) / way, 1, isWhole ? 0.1 : 0.001);
                }
                const auto [first, last] = std::ranges::minmax(pattern);
                EXPECT_TRUE(beginsDash(first) || (!isWhole && arc == 0));
                EXPECT_TRUE(beginsDash(last) || (!isWhole && arc == 1));
            }
        }
    }
}

TEST_F(ConicDrawingTest, LinesAreDrawnAsLines)
{
    const auto straight = circleByThreePoints(point(1, 0, 0), point(4, 0, 0), point(2, 0, 0));
    CurveSubset segment(conicTopology());
    segment.setTo(false);
    // Place 0 on edge 6 is the first point, x = 1, and place 0 on edge 7 the second, x = 4. The
    // edges join where one ends at 1 and the other starts at -1.
    segment.edge(6).combineSegment(0, 1, BSPTree1::add);
    segment.edge(7).combineSegment(-1, 0, BSPTree1::add);
    Recorder recorder;
    draw(recorder, *straight, segment);
    ASSERT_EQ(recorder.kinds(), (std::vector{2, 2}));
    const auto x = [&](int arc, int end) {
        // Vertices of lines are homogeneous, so the coordinate has to be divided by the last one.
        const auto& p = recorder.primitives[arc].vertices.at(end).point;
        return p[0] / p[3];
    };
    EXPECT_NEAR(x(0, 0), 1, 1e-12);
    EXPECT_NEAR(x(0, 1), x(1, 0), 1e-12);
    EXPECT_NEAR(x(1, 1), 4, 1e-12);

    Recorder pair;
    draw(pair, conic(sheet(3), PairOfLines));
    // Each of the two lines is made of two edges, which gives four primitives.
    EXPECT_EQ(pair.kinds(), (std::vector{2, 2, 2, 2}));
}

TEST_F(ConicDrawingTest, EntryPoints)
{
    auto conic = MK_NEW(Conic3);
    auto flat = MK_NEW(Conic2);
    auto subset = MK_NEW(ConicSubset3);
    auto part = MK_NEW(ConicSubset2);
    *out(&*conic) = circle(2, sheet(3));
    *out(&*flat) = *circleByCenterAndPoint(Point2(1, 2, 1), Point2(3, 2, 1));
    Recorder recorder;
    EXPECT_EQ(MKDiscretizeGraphicConic3(subset, conic, nullptr), -1);
    // A device that asks for points and surfaces but not for curves is no error: the call succeeds
    // and sends nothing.
    recorder.device.flags = MK_DEVICE_POINTS | MK_DEVICE_SURFACES;
    EXPECT_EQ(MKDiscretizeGraphicConic3(subset, conic, &recorder.device), 0);
    EXPECT_TRUE(recorder.primitives.empty());

    // Planar conics come as cubic pieces with four control points each, whatever the device says of curves.
    ASSERT_EQ(MKDiscretizeGraphicConic2(part, flat, &recorder.device), 0);
    ASSERT_EQ(recorder.kinds(), (std::vector{6, 6}));
    for (const auto& primitive : recorder.primitives) {
        ASSERT_EQ(primitive.vertices.size() % 4, 0);
        for (std::size_t i = 0; i < primitive.vertices.size(); i++) {
            const auto& p = primitive.vertices[i].point;
            EXPECT_EQ(p[2], 1);
            EXPECT_EQ(p[3], 1);
            // The circle has its center at (1, 2) and radius 2. Of each four control points the
            // outer two lie on it, and the inner two lie on the tangents there, hence outside.
            const double radius = std::hypot(p[0] - 1, p[1] - 2);
            if (i % 4 == 0 || i % 4 == 3)
                EXPECT_NEAR(radius, 2, 1e-12);
            else
                EXPECT_GT(radius, 2);
        }
    }
}

} // namespace
