// Sets of parameters on the edges of a curve, and the clipping of lines to a volume.

#include "mathkernel/kernel.h"
#include "subsets/curve-clipper.h"
#include "subsets/curve-subset.h"
#include <random>

using namespace mk;

namespace {

using Pieces = std::vector<std::pair<double, double>>;

// Gathers the segments in the order the tree reports them. The tests compare them index by index,
// so the tree has to report them from left to right and join those that meet.
Pieces piecesOf(const BSPTree1& tree)
{
    Pieces pieces;
    tree.getSegments([&](double start, double end) { pieces.emplace_back(start, end); });
    return pieces;
}

class CurveSubsetTest : public KernelTest {};

// A set of whole cells of a grid says what every combination must give.
TEST_F(CurveSubsetTest, CombinesIntervalsLikeSets)
{
    constexpr int cells = 16;
    // The cells are 1/8 wide, so a double holds their ends exactly: at(0) = -1, at(4) = -0.5,
    // at(16) = 1.
    const auto at = [](int i) { return -1 + 2.0 * i / cells; };
    std::mt19937 random(1);
    for (int run = 0; run < 300; run++) {
        BSPTree1 tree;
        bool expected[cells];
        std::fill_n(expected, cells, run % 2);
        tree.setTo(run % 2);
        for (int step = 0; step < 25; step++) {
            int a = random() % (cells + 1), b = random() % (cells + 1);
            if (a > b) std::swap(a, b);
            // An empty range changes no cell of the model, but adding it to the tree would leave a
            // single point there.
            if (a == b) continue;
            const auto mode = BSPTree1::Mode(random() % 3);
            // Ends that are off by less than the tolerance mean the same place.
            const double noise = (int(random() % 3) - 1) * 1e-13;
            // The noise moves both ends inwards or both outwards, so two ends meant for one place
            // can lie 2e-13 apart. If the tree kept them apart, slivers would show up in the
            // number of pieces.
            tree.combineSegment(at(a) + noise, at(b) - noise, mode);
            for (int i = a; i < b; i++) expected[i] = mode == BSPTree1::toggle ? !expected[i] : mode == BSPTree1::add;

            // Neighbouring cells of the model are joined here: cells 3, 4 and 5 become the one
            // piece from -0.625 to -0.25.
            Pieces pieces;
            for (int i = 0; i < cells; i++) {
                // The comparison with a bool needs outside to be 0 and inside to be 1.
                ASSERT_EQ(tree.getPointPosition((at(i) + at(i + 1)) / 2), expected[i]) << run << " " << step;
                if (!expected[i]) continue;
                if (i > 0 && expected[i - 1])
                    pieces.back().second = at(i + 1);
                else
                    pieces.emplace_back(at(i), at(i + 1));
            }
            const Pieces found = piecesOf(tree);
            // Must stop the test on failure, because the loop below reads found with the indices
            // of pieces.
            ASSERT_EQ(found.size(), pieces.size()) << run << " " << step;
            for (size_t i = 0; i < pieces.size(); i++) {
                EXPECT_NEAR(found[i].first, pieces[i].first, 1e-12);
                EXPECT_NEAR(found[i].second, pieces[i].second, 1e-12);
                EXPECT_EQ(tree.getPointPosition(pieces[i].first), BSPTree1::border);
                EXPECT_EQ(tree.getPointPosition(pieces[i].second), BSPTree1::border);
            }
        }
    }
}

TEST_F(CurveSubsetTest, KeepsPointsAndNarrowGaps)
{
    BSPTree1 tree;
    tree.setTo(false);
    tree.combineSegment(0, 0, BSPTree1::add);
    EXPECT_EQ(piecesOf(tree), (Pieces{{0, 0}}));
    EXPECT_TRUE(tree.getPointPosition(0));
    EXPECT_FALSE(tree.getPointPosition(1e-6));

    // About 2.3e-13, just more than the 2e-13 between noisy ends of one place in the test above,
    // so this gap has to survive.
    const double gap = std::ldexp(1, -42);
    tree.setTo(true);
    tree.combineSegment(0.3, 0.3 + gap, BSPTree1::remove);
    EXPECT_EQ(piecesOf(tree), (Pieces{{-1, 0.3}, {0.3 + gap, 1}}));

    tree.setTo(false);
    // Parameters end at -1 and 1: the first segment is cut off at -1, the second lies wholly
    // beyond 1 and must not even leave a point.
    tree.combineSegment(-1.3, 0.2, BSPTree1::add);
    tree.combineSegment(1.2, 1.5, BSPTree1::add);
    EXPECT_EQ(piecesOf(tree), (Pieces{{-1, 0.2}}));
    EXPECT_EQ(tree.getPointPosition(-1.5), BSPTree1::outside);
}

// What is left of a line is exactly what the volume shows, whatever the projection.
TEST_F(CurveSubsetTest, ClipsLinesToTheVolume)
{
    std::mt19937 random(2);
    std::uniform_real_distribution<double> coordinate(-2, 2);
    int shown = 0, cut = 0;
    for (int run = 0; run < 2000; run++) {
        double matrix[16];
        for (double& entry : matrix) entry = run % 2 ? coordinate(random) : 0;
        if (run % 2 == 0) // a plain scaling: lines along an axis don't cross the walls of the others
            matrix[0] = matrix[5] = matrix[10] = matrix[15] = 1;
        const auto point = [&] { return Point3(coordinate(random), coordinate(random), coordinate(random), 1); };
        const Point3 p = point();
        Point3 q = point();
        // The matrix is the identity in these runs, so the line runs along the third axis and the
        // walls of the other two show or hide it as a whole.
        if (run % 4 == 0) q = Point3(p.x[0], p.x[1], p.x[2] + 1, 1);
        const std::optional<Line3> line = lineByTwoPoints(p, q);
        ASSERT_TRUE(line);
        CurveSubset subset(lineTopology());
        clipSubset(*line, matrix, subset);
        for (int edge = 0; edge < 2; edge++) {
            // Takes 34 samples from -0.99 to 0.99 on each of the two edges, clear of their ends.
            for (double t = -0.99; t < 1; t += 0.06) {
                Vec4 X;
                ASSERT_TRUE(line->getPointOnCurve(edge, t, X.v));
                const bool visible = isInClipVolume(4, X.v, matrix);
                (visible ? shown : cut)++;
                // A border position counts as visible, like an inside one.
                ASSERT_EQ(subset.getPointPosition({edge, t}) != BSPTree1::outside, visible) << run << " " << t;
            }
        }
    }
    // Both outcomes must be frequent, or the comparison above would prove little.
    EXPECT_GT(shown, 5000);
    EXPECT_GT(cut, 5000);
}

TEST_F(CurveSubsetTest, RefusesContradictingRecords)
{
    enum { inside, outside };
    CurveClipper clipper(lineTopology());
    // One inside record for each axis and no crossing: the whole line is visible, so no clipped
    // edge may be reported.
    for (int axis = 0; axis < 3; axis++) clipper.insertClippingPosition(0, 0.1, inside, axis);
    EXPECT_TRUE(clipper.buildClippingState());
    clipper.getClippedEdges([](int, double, double) { ADD_FAILURE() << "the whole line is visible"; });
    // On axis 2 the line is now inside at one place and outside at another, with no crossing
    // recorded between them.
    clipper.insertClippingPosition(1, 0.5, outside, 2);
    EXPECT_FALSE(clipper.buildClippingState());
}

} // namespace
