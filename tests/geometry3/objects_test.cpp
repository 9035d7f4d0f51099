// The objects of figures: what they keep, show, measure and become under transformations.

#include "figure_fixture.h"

using namespace names;

namespace {

// The makers here give objects with round measures, so that the expected numbers can be worked out
// in the head. Points in texts have four coordinates: 1 at the end for an ordinary point, 0 for
// one at infinity.
class ObjectsTest : public FigureTest {
  protected:
    sDEObject* segment(const wchar_t* ends) { return make(subline3, ends); }
    sDEObject* unitSphere() { return makeSphere(point(0, 0, 0), point(0, 0, 1)); }
    // Through four points of the plane z = 1.
    sDEObject* flatSphere()
    {
        // Starts from a proper sphere, so that the object is defined, and then overwrites the
        // quadric to which the info refers. No message sets it back.
        sDEObject* sphere = unitSphere();
        DEQuadric3Info info{};
        DEProcessMessage(sphere, get_quadric3_info, &info);
        // The four points lie in a plane but on no common circle: the one through the first three
        // is x^2 + y^2 = x + y, and (3, 3) gives 18 against 6. So no real sphere passes through
        // them, and the plane is left.
        de::mk().MKGetSphereByFourPoints3(point(0, 0, 1), point(1, 0, 1), point(0, 1, 1), point(3, 3, 1), info.quadric);
        return sphere;
    }
    sDEObject* unitCircle() { return makeCircle(point(1, 0, 0), point(0, 1, 0), point(-1, 0, 0)); }
    // The side is twice the argument, and half is also how far the square reaches along each axis.
    sDEObject* square(double half)
    {
        return makePolygon(
            {point(half, half, 0), point(-half, half, 0), point(-half, -half, 0), point(half, -half, 0)});
    }
};

TEST_F(ObjectsTest, KeepTheirValueEverywhere)
{
    // Stays in scope to the end of the test, so the texts have to keep their decimal points under
    // it.
    const GermanNumbers german;
    expectKept(point3, {{value, L"(-1,1,1,1)"}});
    // The first three numbers are the direction d and the others the moment p x d of a point p on
    // the line. The two must be perpendicular: here 0.5 * 0.5 - 0.5 * 0.5 = 0.
    expectKept(line3, {{value, L"(0.5,0.5,0,0.5,-0.5,0)"}});
    expectKept(plane3, {{value, L"(0.5,0.5,-0.5,0.5)"}});
    expectKept(subline3, {{value, L"(-1,1,1,1)(1,1,-1,1)"}});
    expectKept(subconic3, {{value, L"(1,1,1,1)(-1,1,1,1)(-1,-1,1,1)"}});
    expectKept(vector3, {{value, L"(1,-2,3.5)"}, {origin, L"(-1,1,1,1)"}});
    expectKept(transfo3, {{value, L"((1,0,0,0),(0,1,0,0),(0,0,1,0),(2,3.5,4,1))"}});
    DEPolynet3Info cube{};
    // The text of a net is taken from a polyhedron that was just made, instead of being written
    // out here.
    DEProcessMessage(makePolyhedron(2), get_polynet3_info, &cube);
    std::wstring net;
    de::mk().MKSerializeNet3(cube.handle, de::MKOutStreamToString(net));
    expectKept(polynet3, {{value, net.c_str()}});

    // Values that aren't round don't drift either.
    DEAssignID(make(line3, L"(1,2,3,-0.7,0.2,0.1)"));
    DEAssignID(make(plane3, L"(0.1,0.2,0.7,-12345.678)"));
    // Compares the XML of the whole document before and after reopening, so that a difference in
    // the last digit counts.
    const std::wstring all = xml(document);
    reopen();
    EXPECT_EQ(xml(document), all);
}

TEST_F(ObjectsTest, PointsAtInfinityAreNotDrawn)
{
    EXPECT_EQ(Drawing(make(point3, L"(1,2,3,1)")).markers(), 1);
    const Drawing nothing(make(point3, L"(1,2,3,0)"));
    EXPECT_EQ(nothing.answer, 0);
    EXPECT_TRUE(nothing.shapes.empty());
}

TEST_F(ObjectsTest, RefuseTextThatIsNoValue)
{
    // In turn: a coordinate is missing, there is no text, the plane has no normal, one of two ends
    // is missing, two of the three points of an arc coincide, and there is a number too many.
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
    // Everything below uses this transformation, so there is no point in going on without it. It
    // takes (x, y, z) to (2x - 1, 2y, 2z), because the centre (1, 0, 0) stays where it is.
    ASSERT_GE(de::mk().MKGetDilationByCenterAndFactor3(point(1, 0, 0), factor, twice), 0);

    for (sDEObject* object : {segment(L"(0,0,0,1)(2,2,4,1)"), make(vector3, L"(1,2,3)"), unitCircle(), unitSphere(),
                              square(3), makePolyhedron(1), makePolyhedron(5)}) {
        // The text of a vector has no place in it, so an origin is added to give it a centre that
        // can be followed.
        if (DEIsA(object, vector3) > 0) parse(object, origin, L"(3,1,1,1)");
        sDEObject* image = imageOf(object, twice);
        const Place from = centerOf(object);
        SCOPED_TRACE(std::string("class ") + std::to_string(DEGetClass(object)));
        EXPECT_AT(centerOf(image), 2 * from[0] - 1, 2 * from[1], 2 * from[2]);
        EXPECT_NEAR(ratio(image, object), 2, 1e-9) << DEGetString(DEGetClass(object));
        EXPECT_EQ(facet(image, L"type"), facet(object, L"type"));

        // The copy is compared with the image and not with the object: a ratio of 2 shows that it
        // took over the size.
        sDEObject* copy = create(DEGetClass(object));
        EXPECT_GE(DEProcessMessage(copy, copy_value, object), 0);
        EXPECT_NEAR(ratio(image, copy), 2, 1e-9) << DEGetString(DEGetClass(object));
        EXPECT_EQ(facet(copy, L"type"), facet(object, L"type"));
    }
    // An arc is half of the unit circle and has length pi. Its image must still be an arc, of
    // length 2 pi, and not become a full circle.
    EXPECT_NEAR(length(imageOf(make(subconic3, L"(1,0,0,1)(0,1,0,1)(-1,0,0,1)"), twice)), 2 * M_PI, 1e-9);
    // The line x = 3, y = 0 goes to x = 5, which is written as 2.00x = 10. In the same way the
    // plane z = 4 goes to z = 8, written as 1.25z = 10.
    EXPECT_EQ(facet(imageOf(make(line3, L"(0,0,1,0,-3,0)"), twice), L"eqn"),
              L"<zvsex>2.00x = 10<br>10y = 0.00</zvsex>");
    EXPECT_EQ(facet(imageOf(make(plane3, L"(0,0,1,-4)"), twice), L"eqn"), L"<zvsex>1.25z = 10</zvsex>");

    // A cylinder takes its axis, height and base along.
    sDEObject* cylinder = unitSphere();
    DEQuadric3Info info{};
    DEProcessMessage(cylinder, get_quadric3_info, &info);
    de::mk().MKGetSegmentByTwoPoints3(point(0, 0, 0), point(0, 0, 2), info.axis, info.subset);
    de::mk().MKGetCylinderBySegmentAndPoint3(info.axis, info.subset, point(1, 0, 0), info.quadric);
    const double ground[4] = {0, 0, 1, 0};
    de::mk().MKSetPlaneDoubleCoordinates3(ground, info.plane);
    info.type = DEBoundedCylinder;
    // The type is a plain value in the local info, so unlike the quadric in flatSphere it has to
    // be sent back.
    DEProcessMessage(cylinder, set_quadric3_info, &info);
    sDEObject* taller = imageOf(cylinder, twice);
    // Twice the radius and twice the height make 2 * 2 * 2 = 8 times the volume. The height is
    // read from the image's own axis, 2 * 2 = 4.
    EXPECT_NEAR(volume(taller), 8 * volume(cylinder), 1e-9);
    DEProcessMessage(taller, get_quadric3_info, &info);
    const de::Real height;
    double value = 0;
    de::mk().MKGetLengthOfSubline3(info.axis, info.subset, height);
    de::mk().MKGetRealDoubleValue(height, &value);
    EXPECT_NEAR(value, 4, 1e-9);
    EXPECT_EQ(facet(taller, L"type"), L"cylinder3");

    // The target has to be of a fitting class: a circle can't put its image into a sphere.
    DEApplyTransfo3 wrong{twice, unitSphere()};
    EXPECT_EQ(DEProcessMessage(unitCircle(), apply_transfo3, &wrong), 0);
}

TEST_F(ObjectsTest, InvertIntoCirclesAndSpheres)
{
    const de::Real power;
    // A point at distance r from the centre goes to distance 4 / r on the same ray, so (1, 0, 0)
    // goes to (4, 0, 0).
    de::mk().MKSetRealDoubleValue(4, power);
    // Asks the object for the class of its image first, as this can differ from its own, and then
    // lets it fill a new object of that class. Returns null if there is no image, as for the
    // centre itself.
    const auto invert = [&](sDEObject* object, sMKPoint3* center) {
        sDEObject* image = create(DEProcessMessage(object, query_inversion3_target, nullptr));
        DEApplyInversion3 request{power, center, image};
        de::setDefined(image, DEProcessMessage(object, apply_inversion3, &request) > 0);
        return de::isDefined(image) ? image : nullptr;
    };
    const de::Point3 zero = point(0, 0, 0);
    EXPECT_AT(at(invert(make(point3, L"(1,0,0,1)"), zero)), 4, 0, 0);
    EXPECT_EQ(invert(make(point3, L"(0,0,0,1)"), zero), nullptr);

    // What passes through the centre becomes a line or plane, and a constructed object can stand on its plane.
    sDEObject* circle = invert(make(line3, L"(0,0,1,0,-1,0)"), zero);
    EXPECT_AT(centerOf(circle), 2, 0, 0);
    DEConic3Info info{};
    DEProcessMessage(circle, get_conic3_info, &info);
    EXPECT_EQ(de::mk().MKIsPointOnPlane3(point(7, 0, 5), info.plane), 1);
    EXPECT_EQ(de::mk().MKIsPointOnPlane3(point(7, 1, 5), info.plane), 0);
    EXPECT_TRUE(invert(make(line3, L"(0,0,1,0,0,0)"), zero));
    EXPECT_TRUE(invert(unitCircle(), point(1, 0, 0)));

    // The plane z = 1 goes to a sphere through the centre and (0, 0, 4), which has radius 2. A
    // plane through the centre stays as it is.
    EXPECT_EQ(facet(invert(make(plane3, L"(0,0,1,-1)"), zero), L"eqn"), L"<zvsex>x^2+y^2+(z-2.00)^2 = 2.00^2</zvsex>");
    EXPECT_EQ(facet(invert(make(plane3, L"(0,0,1,0)"), zero), L"eqn"), L"<zvsex>10z = 0.00</zvsex>");
    // Seen from the south pole, the north pole is 2 away and goes to distance 4 / 2 = 2, back to z
    // = 1. So the unit sphere becomes the plane z = 1.
    EXPECT_EQ(facet(invert(unitSphere(), point(0, 0, -1)), L"eqn"), L"<zvsex>10z = 10.00</zvsex>");

    sDEObject* ellipse = unitCircle();
    DEProcessMessage(ellipse, get_conic3_info, &info);
    // Only the type changes, the curve is still the unit circle. That is enough for the object to
    // name no class for its image.
    info.type = DEEllipse;
    DEProcessMessage(ellipse, set_conic3_info, &info);
    EXPECT_EQ(DEProcessMessage(ellipse, query_inversion3_target, nullptr), 0);
}

TEST_F(ObjectsTest, MeasureThemselvesAndEachOther)
{
    EXPECT_NEAR(length(segment(L"(0,0,0,1)(2,3,6,1)")), 7, 1e-12);
    EXPECT_NEAR(length(unitCircle()), 2 * M_PI, 1e-12);
    EXPECT_NEAR(area(unitCircle()), M_PI, 1e-12);
    EXPECT_NEAR(area(unitSphere()), 4 * M_PI, 1e-12);
    EXPECT_NEAR(volume(unitSphere()), 4 * M_PI / 3, 1e-12);
    EXPECT_NEAR(length(square(3)), 24, 1e-12);
    EXPECT_NEAR(area(square(3)), 36, 1e-12);

    // A segment shrunk to a point stays a segment, with length 0 and a middle.
    sDEObject* degenerate = segment(L"(1,2,3,1)(1,2,3,1)");
    EXPECT_EQ(length(degenerate), 0);
    EXPECT_AT(centerOf(degenerate), 1, 2, 3);
    EXPECT_EQ(facet(degenerate, L"type"), L"segment3");
    sDEObject* vector = make(vector3, L"(2,3,6)");
    parse(vector, origin, L"(1,2,3,1)");
    EXPECT_NEAR(length(vector), 7, 1e-12);
    parse(vector, value, L"(0,0,0)");
    EXPECT_EQ(length(vector), 0);

    // The side stands at x = 3 and reaches from z = -1 to 1, so its upper end is nearest to p:
    // sqrt(3^2 + 4^2) = 5. The whole line through it is only 3 away.
    sDEObject *p = make(point3, L"(0,0,5,1)"), *side = segment(L"(3,0,1,1)(3,0,-1,1)");
    EXPECT_NEAR(distance(p, make(point3, L"(0,4,2,1)")), 5, 1e-12);
    EXPECT_NEAR(distance(p, side), 5, 1e-12); // to an end
    EXPECT_NEAR(distance(p, make(line3, L"(0,0,1,0,-3,0)")), 3, 1e-12);
    EXPECT_NEAR(distance(p, make(plane3, L"(0,0,1,0)")), 5, 1e-12);
    EXPECT_NEAR(distance(make(line3, L"(0,1,0,0,0,0)"), side), 3, 1e-12);
    // Distances that can't be given are NAN, and so are those asked of the wrong partner: the
    // plane can't measure to the point, though the point measured to a plane above.
    EXPECT_TRUE(std::isnan(distance(p, create(point3))));
    EXPECT_TRUE(std::isnan(distance(make(plane3, L"(0,0,1,0)"), p)));

    // For points the third argument is the centre from which both are measured, here 2 / 1.
    EXPECT_NEAR(ratio(make(point3, L"(2,0,0,1)"), make(point3, L"(0,1,0,1)"), make(point3, L"(0,0,0,1)")), 2, 1e-12);
    // No ratio can be given to a length of 0, nor between two different solids.
    EXPECT_TRUE(std::isnan(ratio(side, degenerate)));
    EXPECT_TRUE(std::isnan(ratio(makePolyhedron(1), makePolyhedron(2))));

    // Only the plane from which figures start has a middle.
    EXPECT_AT(centerOf(make(plane3, L"(0,0,2,0)")), 0, 0, 0);
    EXPECT_TRUE(std::isnan(centerOf(make(plane3, L"(0,0,1,-1)"))[0]));
}

TEST_F(ObjectsTest, DrawWhatAViewShows)
{
    EXPECT_TRUE(Drawing(create(line3)).shapes.empty());
    EXPECT_EQ(Drawing(make(point3, L"(1,2,3,1)")).markers(), 1);
    EXPECT_TRUE(Drawing(make(point3, L"(1,2,3,1)"), MK_DEVICE_CURVES).shapes.empty());

    // The line y = -3 is cut off where the view ends, at 10. Drawing it a second time must give
    // the same and not cut further.
    sDEObject* line = make(line3, L"(1,0,0,0,0,3)");
    for (int again = 0; again < 2; ++again) EXPECT_NEAR(Drawing(line).reach(), 10, 1e-9);

    // Ends that a view doesn't show get no marker.
    const Drawing side(segment(L"(0,0,0,1)(50,0,0,1)"));
    EXPECT_NEAR(side.reach(), 10, 1e-9);
    EXPECT_EQ(side.markers(), 1);
    EXPECT_EQ(Drawing(segment(L"(0,0,0,1)(5,0,0,1)"), MK_DEVICE_CURVES).markers(), 0);
    EXPECT_EQ(Drawing(make(subconic3, L"(1,0,0,1)(0,1,0,1)(-1,0,0,1)")).markers(), 2);
    EXPECT_NEAR(Drawing(unitCircle()).reach(), 1, 0.1); // curves go out to their control points

    // An arrow with its head at the tip, unless the view misses its origin.
    sDEObject* vector = make(vector3, L"(1,0,0)");
    EXPECT_TRUE(Drawing(vector).shapes.empty());
    parse(vector, origin, L"(2,0,0,1)");
    const Drawing arrow(vector);
    // The checks below go into the first shape, so the count has to be right before they run.
    ASSERT_EQ(arrow.shapes.size(), 2u);
    EXPECT_EQ(arrow.shapes[0].vertices.at(1).x, 3);
    EXPECT_EQ(arrow.shapes[0].vertices.at(1).flags, 2);
    parse(vector, origin, L"(20,0,0,1)");
    EXPECT_TRUE(Drawing(vector).shapes.empty());

    // Polygons of ordinary size are drawn whole, larger ones and planes as far as the view shows them.
    EXPECT_NEAR(Drawing(square(59)).reach(), 59, 1e-9);
    EXPECT_NEAR(Drawing(square(61)).reach(), 10, 1e-9);
    EXPECT_NEAR(Drawing(make(plane3, L"(0,0,1,0)")).reach(), 100, 1e-9);
    EXPECT_GT(Drawing(makePolyhedron(2)).reach(), 0);
    EXPECT_EQ(Drawing(unitSphere()).shapes.size(), 1u);
    // Degenerated to a plane, the sphere is drawn as far out as the plane above.
    EXPECT_NEAR(Drawing(flatSphere()).reach(), 100, 1e-9);
}

// A relation that takes over the coordinates which are typed into its output.
constexpr int mover = 9100;

TEST_F(ObjectsTest, ShowAndTakeCoordinates)
{
    ASSERT_EQ(
        de::registerClass(de::Class<>{
            .id = mover,
            .attributes = {{out_point, 1, de::Output}},
            .messages = {{query_set_affine_double_coordinates_target, 1},
                         {set_affine_double_coordinates,
                          [](sDEObject* relation, const double& coordinates) {
                              // The message brings the address of three numbers in a row, bound
                              // here as a reference to the first, so the others are reached by
                              // index. The added 1 makes it an ordinary point.
                              const double place[4] = {(&coordinates)[0], (&coordinates)[1], (&coordinates)[2], 1};
                              sMKPoint3* point = de::getMKPoint3(DEGetAttributeElement(relation, out_point, 0));
                              return de::mk().MKSetPointDoubleCoordinates3(place, point) >= 0;
                          }}}}),
        1);
    const GermanNumbers german;
    sDEObject* point = make(point3, L"(1,2,-0.5,1)");
    // The anchors carry no edit mark as long as no relation takes typed coordinates.
    EXPECT_EQ(facet(point, L"coords"), L"<zvsex>(<zvanchor index=0 facet=x>1.00</zvanchor>, "
                                       L"<zvanchor index=0 facet=y>2.00</zvanchor>, "
                                       L"<zvanchor index=0 facet=z>-0.50</zvanchor>)</zvsex>");
    const auto type = [&](const wchar_t* axis, const wchar_t* text) {
        DESetTextFacetRequest request{0, axis, 0, 0, 0, text};
        return DEProcessMessage(point, set_text_facet, &request);
    };
    EXPECT_EQ(type(L"x", L"3"), 0); // nothing moves the point
    sDEObject* relation = create(mover);
    set(relation, out_point, {point});
    // Without the links the point wouldn't know of the relation that moves it. With them its
    // coordinates can be edited.
    DEProcessMessage(relation, create_links, nullptr);
    EXPECT_NE(facet(point, L"coords").find(L"facet=y edit=1"), std::wstring::npos);

    EXPECT_EQ(type(L"x", L"1000"), 1);
    // A number before the root multiplies it, 2 * 3 = 6. The root in the next text takes in the
    // bracket alone: 2 / 4 = 0.5, not the root of 4 / 4.
    EXPECT_EQ(type(L"y", L"2\u221a9"), 1);
    EXPECT_EQ(type(L"z", L"\u221a(2+2)/4"), 1);
    EXPECT_AT(at(point), 1000, 6, 0.5);
    for (const wchar_t* refused : {L"1000.5", L"\u221aa", L"1/0", L"", L"(("})
        EXPECT_EQ(type(L"y", refused), 0) << refused;
    EXPECT_EQ(type(L"w", L"1"), 0);
    // A refused text must leave every coordinate as it was, those already typed included.
    EXPECT_AT(at(point), 1000, 6, 0.5);

    const de::Real number;
    DERealFacetRequest real{L"y", number, {}, 0};
    double value = 0;
    EXPECT_EQ(DEProcessMessage(point, get_real_facet, &real), 1);
    de::mk().MKGetRealDoubleValue(number, &value);
    EXPECT_NEAR(value, 6, 1e-12);
    // A point at infinity still answers, so the caller has to look at the state and not just at
    // the answer.
    EXPECT_EQ(DEProcessMessage(make(point3, L"(1,0,0,0)"), get_real_facet, &real), 1);
    EXPECT_EQ(real.state, DERealUndefined);
}

TEST_F(ObjectsTest, AcceptKindsThatAToolNames)
{
    // tool and any are undefined prototypes that stand for what a tool wants, and the others are
    // candidates for them.
    sDEObject *tool = create(subline3), *any = create(conic3), *side = segment(L"(0,0,0,1)(1,0,0,1)"),
              *spot = segment(L"(0,0,0,1)(0,0,0,1)"), *circle = unitCircle();
    const auto accepts = [](sDEObject* prototype, sDEObject* object) {
        // The message takes the address of the pointer, so that asking about no object hands over
        // a null pointer in a valid place.
        return DEProcessMessage(prototype, check_subtype, &object) == 1;
    };
    EXPECT_FALSE(accepts(tool, side));
    // The names are separated by blanks, and case doesn't matter. Before this the prototype
    // refused even a segment, while the conic below takes a circle without any list.
    parse(tool, allowed_subtypes, L"Segment RAY");
    EXPECT_TRUE(accepts(tool, side));
    // Both ends coincide, so this is refused although its type is still that of a segment.
    EXPECT_FALSE(accepts(tool, spot));
    EXPECT_FALSE(accepts(tool, circle));
    EXPECT_FALSE(accepts(tool, nullptr));
    EXPECT_TRUE(accepts(any, circle));
    parse(any, allowed_subtypes, L"ellipse parabola");
    EXPECT_FALSE(accepts(any, circle));
}

} // namespace
