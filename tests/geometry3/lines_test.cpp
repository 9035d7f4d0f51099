// Lines, planes, points, segments and vectors that are constructed from others.

#include "construction_fixture.h"

using namespace names;

namespace {

class LinesTest : public ConstructionTest {};

TEST_F(LinesTest, FollowTheirPointsThroughUndefinedPositions)
{
    sDEObject *a = point(0, 0, 0), *b = point(1, 2, 3);
    sDEObject* line = build(line_by_two_points3, {a, b});
    ASSERT_TRUE(de::isDefined(line));
    move(b, 0, 0, 0);
    EXPECT_FALSE(de::isDefined(line));
    move(b, 3, 0, 0);
    ASSERT_TRUE(de::isDefined(line));
    EXPECT_EQ(de::mk().MKIsPointOnLine3(de::getMKPoint3(point(-7, 0, 0)), de::getMKLine3(line)), 1);
}

} // namespace
