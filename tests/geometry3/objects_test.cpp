// The objects of figures: what they keep, show, draw, measure and become under transformations.

#include "figure_fixture.h"

using namespace names;

namespace {

class ObjectsTest : public FigureTest {};

TEST_F(ObjectsTest, KeepTheirValueEverywhere)
{
    const GermanNumbers german;
    expectKept(point3, {{value, L"(-1,1,1,1)"}});
    expectKept(line3, {{value, L"(0.5,0.5,0,0.5,-0.5,0)"}});
    expectKept(plane3, {{value, L"(0.5,0.5,-0.5,0.5)"}});
    // Values that aren't round don't drift either.
    DEAssignID(make(line3, L"(1,2,3,-0.7,0.2,0.1)"));
    DEAssignID(make(plane3, L"(0.1,0.2,0.7,-12345.678)"));
    const std::wstring all = xml(document);
    reopen();
    EXPECT_EQ(xml(document), all);
}

} // namespace
