// Segments and rays through the entry points, as the geometry module uses them.

#include "mathkernel/linear_fixture.h"
#include <algorithm>

namespace {

// The fixture holds one line and one part of it. A test first calls a construction that fills
// both, and the helpers then ask about whatever the latest one left there. GoogleTest builds a new
// fixture for each test, so nothing carries over between tests.
class SublineTest : public LinearTest {
  protected:
    double length()
    {
        // Starting from -1, which no length can be, shows a call that reports success without
        // writing its result.
        auto result = real(-1);
        EXPECT_EQ(MKGetLengthOfSubline3(carrier, part, result), 1);
        return value(result);
    }
    // The subset is tested by parameter, so the point is first turned into one, which requires
    // that it lies on the carrier. A weight of 0 asks about a point at infinity.
    int contains(const Numbers<4>& x)
    {
        auto parameter = MK_NEW(LineParameter3);
        EXPECT_EQ(MKGetParameterFromLinePoint3(point(x), carrier, parameter), 1);
        return MKIsParameterInLineSubset3(parameter, carrier, part);
    }
    // Goes from point to parameter, onto the part, and back to a point. It overwrites first, so a
    // test has to check what it read into that handle before calling this.
    void expectMovesTo(const Numbers<4>& from, const Numbers<4>& to)
    {
        auto parameter = MK_NEW(LineParameter3);
        EXPECT_EQ(MKGetParameterFromLinePoint3(point(from), carrier, parameter), 1);
        EXPECT_EQ(MKProjectParameterOnLineSubset3(parameter, part, carrier), 1);
        EXPECT_EQ(MKGetPointFromLineParameter3(parameter, carrier, first), 1);
        expectPoint(first, to[0], to[1], to[2]);
    }

    Owned<sMKLine3> carrier = MK_NEW(Line3);
    Owned<sMKLineSubset3> part = MK_NEW(LineSubset3);
    Owned<sMKPoint3> first = MK_NEW(Point3), second = MK_NEW(Point3);
};

// The place of infinity among a line's parameters depends on where the points are, so that many are tried. Weights of
// either sign name the same points.
TEST_F(SublineTest, SegmentsAndRaysOfRandomPoints)
{
    std::uniform_real_distribution<double> coordinate(-5, 5);
    for (int run = 0; run < 500; run++) {
        Numbers<4> a{}, b{};
        for (int i = 0; i < 3; i++) {
            a[i] = coordinate(random);
            b[i] = coordinate(random);
        }
        const auto along = [&](double t) {
            return Numbers<4>{a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1]), a[2] + t * (b[2] - a[2]), 1};
        };
        const auto weighted = [&](const Numbers<4>& x) {
            // The weight is a random sign times a power of two between 1/32 and 32. All four
            // coordinates are multiplied by it, so the place stays the same.
            const double w = (random() % 2 ? 1 : -1) * std::exp2(coordinate(random));
            return point(w * x[0], w * x[1], w * x[2], w);
        };
        const auto A = weighted(a), B = weighted(b);
        // Up to here a and b have weight 0 and would name directions. along() gives them weight 1,
        // which contains() and expectMovesTo() need.
        a = along(0);
        b = along(1);
        // For a = 0 and b = 2 on an axis these are 1, -2 and 8: one place inside the segment and
        // one outside at either end.
        const Numbers<4> middle = along(0.5), behind = along(-1), beyond = along(4);

        // The answer tells what was built: 2 for a segment, 1 when both points coincide, 0 when an
        // end is at infinity.
        ASSERT_EQ(MKGetSegmentByTwoPoints3(A, B, carrier, part), 2);
        EXPECT_NEAR(length(), std::hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2]), 1e-9);
        ASSERT_EQ(MKGetIsobarycenterOfSubline3(carrier, part, first), 1);
        expectPoint(first, middle[0], middle[1], middle[2]);
        EXPECT_EQ(MKGetOriginOfSubline3(carrier, part, first), 0);
        ASSERT_EQ(MKGetEndpointsOfSubline3(carrier, part, first, second), 1);
        // The endpoints may come in either order, so the first one decides which order the second
        // has to confirm.
        const bool inOrder = MKArePointsEqual3(first, A);
        EXPECT_TRUE(MKArePointsEqual3(first, inOrder ? A : B) && MKArePointsEqual3(second, inOrder ? B : A));
        EXPECT_TRUE(contains(a) && contains(middle) && contains(b));
        EXPECT_FALSE(contains(behind) || contains(beyond));
        expectMovesTo(behind, a);
        expectMovesTo(beyond, b);
        expectMovesTo(middle, middle);

        ASSERT_EQ(MKGetRayByTwoPoints3(A, B, carrier, part), 3);
        // A ray has no finite length, and the answer 0 says so. Its middle, below, is the point at
        // infinity in the direction b - a, with weight 0.
        EXPECT_EQ(MKGetLengthOfSubline3(carrier, part, real(0)), 0);
        ASSERT_EQ(MKGetOriginOfSubline3(carrier, part, first), 1);
        EXPECT_TRUE(MKArePointsEqual3(first, A));
        ASSERT_EQ(MKGetIsobarycenterOfSubline3(carrier, part, first), 1);
        expectPoint(first, b[0] - a[0], b[1] - a[1], b[2] - a[2], 0);
        EXPECT_TRUE(contains(a) && contains(middle) && contains(beyond));
        EXPECT_FALSE(contains(behind));
        expectMovesTo(behind, a);
    }
}

// Infinity then lies where two charts of the line meet, and a ray ends in one of them.
TEST_F(SublineTest, RaysReachInfinityFromPointsEquallyFarFromTheOrigin)
{
    for (int run = 0; run < 100; run++) {
        // Shuffling the three coordinates but not the weight keeps the distance from the origin:
        // (1,2,3) and (3,1,2) both have the square 14. Equal points give no direction and are
        // skipped.
        Numbers<4> a{double(random() % 9), double(random() % 9), double(random() % 9), 1}, b = a;
        std::shuffle(b.begin(), b.begin() + 3, random);
        if (a == b) continue;
        // With weight 0 this is the line's point at infinity. The ray must contain it, the segment
        // between the same points must not.
        const Numbers<4> way{b[0] - a[0], b[1] - a[1], b[2] - a[2], 0};
        ASSERT_EQ(MKGetRayByTwoPoints3(point(a), point(b), carrier, part), 3);
        EXPECT_TRUE(contains(way));
        ASSERT_EQ(MKGetSegmentByTwoPoints3(point(a), point(b), carrier, part), 2);
        EXPECT_FALSE(contains(way));
    }
}

TEST_F(SublineTest, SinglePointsAndWholeLines)
{
    for (const Numbers<4>& x : {Numbers<4>{1, 2, 3, 1}, Numbers<4>{0, 0, 0, 1}}) {
        const auto A = point(x);
        // A ray needs two different points for its direction, while a segment may shrink to one
        // point. That has length 0 and contains its place, but answers 0 when asked for a middle.
        EXPECT_EQ(MKGetRayByTwoPoints3(A, A, carrier, part), 0);
        ASSERT_EQ(MKGetSegmentByTwoPoints3(A, A, carrier, part), 1);
        EXPECT_EQ(length(), 0);
        EXPECT_EQ(MKGetIsobarycenterOfSubline3(carrier, part, first), 0);
        EXPECT_TRUE(contains(x));
    }
    const auto A = point(0, 0, 0), B = point(2, 0, 0), far = point(1, 0, 0, 0);
    EXPECT_EQ(MKGetSegmentByTwoPoints3(A, far, carrier, part), 0);
    EXPECT_EQ(MKGetRayByTwoPoints3(far, B, carrier, part), 0);

    // Infinity lies somewhere in the middle of a whole line.
    for (const double x : {1.0, 0.3, 3.0}) {
        ASSERT_EQ(MKGetLineByTwoPoints3(A, point(x, 0, 0), carrier), 1);
        // The line construction fills just the carrier, so the part is set separately. A whole
        // line has neither length nor middle, hence the two zeros.
        ASSERT_EQ(MKSetToFullLineSubset3(part), 0);
        EXPECT_EQ(MKGetLengthOfSubline3(carrier, part, real(0)), 0);
        EXPECT_EQ(MKGetIsobarycenterOfSubline3(carrier, part, first), 0);
    }
}

TEST_F(SublineTest, SegmentsByVector)
{
    // The segment ends at (1,1,5), so its middle is (1,1,3). A zero vector leaves the single point
    // and the answer 1.
    ASSERT_EQ(MKGetSegmentByPointAndVector3(point(1, 1, 1), vector(0, 0, 4), carrier, part), 2);
    ASSERT_EQ(MKGetIsobarycenterOfSubline3(carrier, part, first), 1);
    expectPoint(first, 1, 1, 3);
    EXPECT_EQ(MKGetSegmentByPointAndVector3(point(1, 1, 1), vector(0, 0, 0), carrier, part), 1);
}

// A clipped copy draws what is visible; the segment itself stays whole.
TEST_F(SublineTest, DrawsWhatClippingLeaves)
{
    struct Drawing {
        int primitives = 0;
        double length = 0;
        std::vector<double> x;
    } drawing;
    MKGraphicDevice device{};
    device.flags = MK_DEVICE_CURVES;
    device.user = &drawing;
    // The callback captures nothing and reaches the drawing through the user pointer. Beginning a
    // primitive clears the list, each vertex adds its x divided by the weight, and the end adds up
    // the length. That x is enough holds because the segments here lie on the x axis.
    device.process = [](void* user, const MKGraphicDeviceData* data) {
        auto& drawing = *static_cast<Drawing*>(user);
        if (data->command == MK_BEGIN_PRIMITIVE) drawing.x.clear();
        if (data->command == MK_VERTEX) drawing.x.push_back(data->point[0] / data->point[3]);
        if (data->command != MK_END_PRIMITIVE) return;
        ASSERT_EQ(drawing.x.size(), 2u);
        drawing.length += std::fabs(drawing.x[0] - drawing.x[1]);
        drawing.primitives++;
    };
    auto transfo = MK_NEW(Transfo3);
    ASSERT_EQ(MKSetTransfoToIdentity3(transfo), 0);
    ASSERT_EQ(MKGetSegmentByTwoPoints3(point(-0.5, 0, 0), point(4, 0, 0), carrier, part), 2);
    auto visible = MK_NEW(LineSubset3);
    // Clipping changes the subset that it is given, and part is drawn whole further down, so a
    // copy is clipped. Under the identity the view ends at x = 1, which leaves 1 - (-0.5) = 1.5.
    ASSERT_EQ(MKCopyLineSubset3(part, visible), 0);
    ASSERT_EQ(MKClipLineSubset3(visible, carrier, transfo), 0);
    EXPECT_EQ(MKDiscretizeGraphicLine3(visible, carrier, &device), 0);
    EXPECT_NEAR(drawing.length, 1.5, 1e-12);

    drawing = {};
    EXPECT_EQ(MKDiscretizeGraphicLine3(part, carrier, &device), 0);
    // The unclipped segment arrives in two pieces, and their lengths must add up to 4 - (-0.5) =
    // 4.5.
    EXPECT_EQ(drawing.primitives, 2);
    EXPECT_NEAR(drawing.length, 4.5, 1e-12);

    // This segment lies wholly beyond x = 1. Clipping leaves nothing, and drawing nothing still
    // counts as success.
    ASSERT_EQ(MKGetSegmentByTwoPoints3(point(2, 0, 0), point(4, 0, 0), carrier, part), 2);
    ASSERT_EQ(MKClipLineSubset3(part, carrier, transfo), 0);
    drawing = {};
    EXPECT_EQ(MKDiscretizeGraphicLine3(part, carrier, &device), 0);
    EXPECT_EQ(drawing.primitives, 0);
    EXPECT_EQ(MKDiscretizeGraphicLine3(part, carrier, nullptr), -1);
}

TEST_F(SublineTest, AnswersBadHandles)
{
    const auto A = point(0, 0, 0), B = point(1, 0, 0);
    // A point's handle posing as a subset compiles through the cast, so the entry points have to
    // notice the wrong kind at run time.
    auto* wrong = reinterpret_cast<sMKLineSubset3*>(static_cast<sMKPoint3*>(A));
    EXPECT_EQ(MKGetSegmentByTwoPoints3(A, B, carrier, wrong), -1);
    EXPECT_EQ(MKSetToFullLineSubset3(nullptr), -1);
    EXPECT_EQ(MKCopyLineSubset3(part, wrong), -1);
    EXPECT_EQ(MKDestroyLineSubset3(nullptr), -1);
    // A missing subset gives 0, like a part without a length, but a missing result handle is an
    // error and gives -1.
    EXPECT_EQ(MKGetLengthOfSubline3(carrier, nullptr, real(0)), 0);
    EXPECT_EQ(MKGetLengthOfSubline3(carrier, part, nullptr), -1);
}

} // namespace
