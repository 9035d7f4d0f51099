// The objects of figures: what they keep, show, measure and become under transformations.

#include "figure_fixture.h"

using namespace names;

namespace {

class ObjectsTest : public FigureTest {
  protected:
    sDEObject* segment(const wchar_t* ends) { return make(subline3, ends); }
    sDEObject* unitSphere() { return makeSphere(point(0, 0, 0), point(0, 0, 1)); }
    sDEObject* unitCircle() { return makeCircle(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0)); }
    sDEObject* square(double half)
    {
        return makePolygon(
            {point(half, half, 0), point(-half, half, 0), point(-half, -half, 0), point(half, -half, 0)});
    }
};

TEST_F(ObjectsTest, KeepTheirValueEverywhere)
{
    const GermanNumbers german;
    expectKept(point3, {{value, L"(-1,1,1,1)"}});
    expectKept(line3, {{value, L"(0.5,0.5,0,0.5,-0.5,0)"}});
    expectKept(plane3, {{value, L"(0.5,0.5,-0.5,0.5)"}});
    expectKept(subline3, {{value, L"(-1,1,1,1)(1,1,-1,1)"}});
    expectKept(subconic3, {{value, L"(1,1,1,1)(-1,1,1,1)(-1,-1,1,1)"}});
    expectKept(vector3, {{value, L"(1,-2,3.5)"}, {origin, L"(-1,1,1,1)"}});
    expectKept(transfo3, {{value, L"((1,0,0,0),(0,1,0,0),(0,0,1,0),(2,3.5,4,1))"}});
    DEPolynet3Info cube{};
    DEProcessMessage(makePolyhedron(2), get_polynet3_info, &cube);
    std::wstring net;
    de::mk().MKSerializeNet3(cube.handle, de::MKOutStreamToString(net));
    expectKept(polynet3, {{value, net.c_str()}});

    // Values that aren't round don't drift either.
    DEAssignID(make(line3, L"(1,2,3,-0.7,0.2,0.1)"));
    DEAssignID(make(plane3, L"(0.1,0.2,0.7,-12345.678)"));
    const std::wstring all = xml(document);
    reopen();
    EXPECT_EQ(xml(document), all);
}

TEST_F(ObjectsTest, RefuseTextThatIsNoValue)
{
    for (const auto& [classId, text] :
         std::vector<std::pair<int, const wchar_t*>>{{point3, L"(1,2,3)"},
                                                     {line3, L""},
                                                     {plane3, L"(0,0,0,0)"},
                                                     {subline3, L"(1,1,1,1)"},
                                                     {subconic3, L"(1,1,1,1)(1,1,1,1)(3,3,3,1)"},
                                                     {vector3, L"(1,2,3,4)"}}) {
        sDEObject* object = create(classId);
        EXPECT_EQ(parse(object, value, text), 0) << text;
        EXPECT_FALSE(de::isDefined(object)) << text;
    }
    // A construction computes a net again whose text can't be read, so that this is no problem in a document.
    sDEObject* net = create(polynet3);
    EXPECT_EQ(parse(net, value, L"no net"), 1);
    EXPECT_FALSE(de::isDefined(net));
}

// Under a dilation all lengths double, and every class knows the ratio of two of its objects.
TEST_F(ObjectsTest, BecomeTheirImages)
{
    const de::Transfo3 twice;
    const de::Real factor;
    de::mk().MKSetRealDoubleValue(2, factor);
    ASSERT_GE(de::mk().MKGetDilationByCenterAndFactor3(point(1, 0, 0), factor, twice), 0);

    for (sDEObject* object : {segment(L"(0,0,0,1)(2,2,4,1)"), make(vector3, L"(1,2,3)"), unitCircle(), square(3),
                              makePolyhedron(1), makePolyhedron(5)}) {
        if (DEIsA(object, vector3) > 0) parse(object, origin, L"(3,1,1,1)");
        sDEObject* image = imageOf(object, twice);
        const Place from = centerOf(object);
        SCOPED_TRACE(std::string("class ") + std::to_string(DEGetClass(object)));
        EXPECT_AT(centerOf(image), 2 * from[0] - 1, 2 * from[1], 2 * from[2]);
        EXPECT_NEAR(ratio(image, object), 2, 1e-9) << DEGetString(DEGetClass(object));
        EXPECT_EQ(facet(image, L"type"), facet(object, L"type"));

        sDEObject* copy = create(DEGetClass(object));
        EXPECT_GE(DEProcessMessage(copy, copy_value, object), 0);
        EXPECT_NEAR(ratio(image, copy), 2, 1e-9) << DEGetString(DEGetClass(object));
        EXPECT_EQ(facet(copy, L"type"), facet(object, L"type"));
    }
    EXPECT_NEAR(length(imageOf(make(subconic3, L"(1,0,0,1)(0,1,0,1)(-1,0,0,1)"), twice)), 2 * M_PI, 1e-9);
    EXPECT_EQ(facet(imageOf(make(line3, L"(0,0,1,0,-3,0)"), twice), L"eqn"),
              L"<zvsex>2.00x = 10<br>10y = 0.00</zvsex>");
    EXPECT_EQ(facet(imageOf(make(plane3, L"(0,0,1,-4)"), twice), L"eqn"), L"<zvsex>1.25z = 10</zvsex>");

    DEApplyTransfo3 wrong{twice, unitSphere()};
    EXPECT_EQ(DEProcessMessage(unitCircle(), apply_transfo3, &wrong), 0);
}

} // namespace
