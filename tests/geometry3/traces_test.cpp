// Traces of moving objects.

#include "construction_fixture.h"

using namespace names;

namespace {

class TracesTest : public ConstructionTest {
  protected:
    void SetUp() override
    {
        ConstructionTest::SetUp();
        a = freePoint(0, 0, 0);
        b = freePoint(2, 0, 0);
    }

    // The trace that the tool makes of an object.
    sDEObject* traceOf(sDEObject* object)
    {
        DEAssignIDToMembers(document);
        sDEObject* trace = build(trace_of_object3, {object});
        DEAssignIDToMembers(document);
        return trace;
    }
    static int capacity(sDEObject* trace) { return DEProcessMessage(trace, get_size_trace3, nullptr); }
    static int setCapacity(sDEObject* trace, int size) { return DEProcessMessage(trace, set_size_trace3, &size); }

    // Where the copies of a traced point are, by their x coordinates.
    static std::vector<double> places(sDEObject* trace)
    {
        std::vector<double> all;
        for (const Drawing::Shape& shape : Drawing(trace).shapes)
            for (const Drawing::Vertex& vertex : shape.vertices) all.push_back(vertex.x);
        return all;
    }
    using Places = std::vector<double>;

    sDEObject *a, *b;
};

TEST_F(TracesTest, KeepTheLastPlaces)
{
    sDEObject* middle = build(point_middle_of_two_points3, {a, b});
    sDEObject* trace = traceOf(middle);
    EXPECT_EQ(capacity(trace), 250);
    EXPECT_EQ(setCapacity(trace, 3), 1);
    for (const double x : {4, 6, 8, 10}) move(b, x, 0, 0);
    EXPECT_EQ(places(trace), Places({3, 4, 5}));
    EXPECT_NE(xml(trace).find(L">(3,0,0,1)(4,0,0,1)(5,0,0,1)</value>"), std::wstring::npos) << xml(trace).c_str();

    EXPECT_EQ(setCapacity(trace, 5), 1);
    for (const double x : {12, 14}) move(b, x, 0, 0);
    EXPECT_EQ(places(trace), Places({3, 4, 5, 6, 7}));
    EXPECT_EQ(setCapacity(trace, 2), 1);
    EXPECT_EQ(places(trace), Places({6, 7}));
    EXPECT_EQ(setCapacity(trace, 2), 0);
    EXPECT_EQ(setCapacity(trace, 1), -1);
    move(b, 16, 0, 0);
    EXPECT_EQ(places(trace), Places({7, 8}));

    // An undefined object leaves nothing, an object of another class can't.
    de::setDefined(middle, false);
    EXPECT_EQ(DEProcessMessage(trace, push_object_in_trace3, middle), 0);
    EXPECT_EQ(DEProcessMessage(trace, push_object_in_trace3, make(line3, L"(1,0,0,0,0,0)")), -1);
    EXPECT_EQ(places(trace), Places({7, 8}));
    EXPECT_EQ(DEProcessMessage(trace, clear_trace3, nullptr), 1);
    EXPECT_EQ(places(trace), Places());
    EXPECT_EQ(capacity(trace), 2);
    move(b, 18, 0, 0);
    EXPECT_EQ(places(trace), Places({9}));
}

// Of whatever kind the object is, its trace is drawn as the object was, follows a transformation, and comes back as it
// was when the document is opened.
TEST_F(TracesTest, OfAllKinds)
{
    sDEObject *c = freePoint(0, 2, 0), *d = freePoint(0, 0, 2);
    sDEObject* sources[] = {
        build(point_middle_of_two_points3, {a, b}),    build(line_by_two_points3, {a, b}),
        build(segment_by_two_points3, {a, b}),         build(vector_by_two_points3, {a, b}),
        build(circle_by_three_points3, {a, b, c}),     build(tetrahedron_by_four_points3, {a, b, c, d}),
        build(circle_arc_by_three_points3, {a, b, c}), build(plane_by_three_points3, {a, b, c}),
        build(sphere_by_four_points3, {a, b, c, d}),   build(triangle_by_three_points3, {a, b, c}),
    };
    std::vector<sDEObject*> traces;
    DEAssignIDToMembers(document);
    for (sDEObject* source : sources)
        if (DEProcessMessage(source, query_trace3_source, nullptr) == 1)
            traces.push_back(traceOf(source));
        else
            EXPECT_NE(pick(trace_of_object3, {source}).result, 2);
    ASSERT_GE(traces.size(), 5u);

    const de::Transfo3 shift;
    const double matrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 1};
    ASSERT_GE(de::mk().MKSetTransfoDoubleMatrix3(matrix, shift), 0);
    const auto size = [](sDEObject* object) { return Drawing(object).shapes.size(); };
    const int id = DEGetID(b);
    std::vector<size_t> one;
    for (sDEObject* trace : traces) one.push_back(size(trace));
    move(b, 3, 0, 0);
    move(b, 4, 0, 0);
    for (size_t i = 0; i < traces.size(); ++i) {
        SCOPED_TRACE(DEGetString(DEGetClass(DEGetAttributeElement(DEGetControllingRelation(traces[i]), in_object, 0))));
        EXPECT_GT(one[i], 0u);
        EXPECT_EQ(size(traces[i]), 3 * one[i]);
        sDEObject* image = create(trace3);
        for (int round : {1, 2}) {
            SCOPED_TRACE(round);
            DEApplyTransfo3 request{shift, image};
            EXPECT_EQ(DEProcessMessage(traces[i], apply_transfo3, &request), 1);
            de::setDefined(image, true);
            EXPECT_EQ(size(image), 3 * one[i]);
        }
        const auto first = Drawing(traces[i]).shapes[0].vertices, moved = Drawing(image).shapes[0].vertices;
        if (const int classId = DEGetClass(sources[i]); classId != line3 && classId != conic3) {
            EXPECT_NEAR(moved[0].x, first[0].x + 1, 1e-9);
        }
        DEDestroyObject(image);
    }

    // Nothing moves while a document is opened, so that no copy joins the stored ones.
    reopen();
    computeAll();
    std::vector<sDEObject*> again;
    DEGetMembersMatchingClass(document, trace3, DEObjectStreamToVector(again));
    ASSERT_EQ(again.size(), traces.size());
    for (size_t i = 0; i < again.size(); ++i) EXPECT_EQ(size(again[i]), 3 * one[i]) << xml(again[i]).c_str();
    move(DEGetMemberByID(document, id), 5, 0, 0);
    for (size_t i = 0; i < again.size(); ++i) EXPECT_GE(size(again[i]), 2 * one[i]);
}

TEST_F(TracesTest, StayWhileTheirObjectHasVanishedAndInTheStoredDocument)
{
    sDEObject* trace = traceOf(build(segment_by_two_points3, {a, b}));
    move(b, 3, 0, 0);
    const Places before = places(trace);
    move(b, 0, 0, 0); // onto the other end
    EXPECT_EQ(places(trace), before);
    const int id = DEGetID(trace);
    reopen();
    computeAll();
    EXPECT_EQ(places(DEGetMemberByID(document, id)), before);
}

TEST_F(TracesTest, OfPolygonsAreUndone)
{
    sDEObject *c = freePoint(0, 2, 0), *triangle = build(triangle_by_three_points3, {a, b, c});
    sDEObject* trace = traceOf(triangle);
    const auto snapshot = [&] { return de::OwnedTree(DESerializeObjectForUndo(document)); };
    const auto expectSame = [&](const Places& expected) {
        const Places found = places(trace);
        ASSERT_EQ(found.size(), expected.size());
        for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 1e-9);
    };
    move(b, 3, 0, 1);
    const Places fewPlaces = places(trace);
    const de::OwnedTree few = snapshot();
    move(b, 4, 1, 0);
    move(b, 0, 2, 0); // where c is
    move(c, 0, 3, 1);
    const Places manyPlaces = places(trace);
    ASSERT_GT(manyPlaces.size(), fewPlaces.size());

    sDETreeRep *forward = nullptr, *backward = nullptr;
    ASSERT_EQ(DEBuildDeltaTrees(few.get(), snapshot().get(), &forward, &backward), 1);
    const de::OwnedTree redo(forward), undo(backward);
    std::vector<sDEObject*> touched;
    DEParseObjectForUndo(undo.get(), document, DEObjectStreamToVector(touched));
    expectSame(fewPlaces);
    DEParseObjectForUndo(redo.get(), document, DEObjectStreamToVector(touched));
    expectSame(manyPlaces);
}

TEST_F(TracesTest, GetTheirOldestPlacesBackWithTheirSize)
{
    sDEObject* trace = traceOf(build(point_middle_of_two_points3, {a, b}));
    for (const double x : {4, 6, 8, 10}) move(b, x, 0, 0);
    const de::OwnedTree before(DESerializeObjectForUndo(document));
    setCapacity(trace, 2);
    const de::OwnedTree after(DESerializeObjectForUndo(document));

    sDETreeRep *forward = nullptr, *backward = nullptr;
    ASSERT_EQ(DEBuildDeltaTrees(before.get(), after.get(), &forward, &backward), 1);
    const de::OwnedTree redo(forward), undo(backward);
    std::vector<sDEObject*> touched;
    DEParseObjectForUndo(undo.get(), document, DEObjectStreamToVector(touched));
    EXPECT_EQ(capacity(trace), 250);
    EXPECT_EQ(places(trace), Places({1, 2, 3, 4, 5}));
    DEParseObjectForUndo(redo.get(), document, DEObjectStreamToVector(touched));
    EXPECT_EQ(capacity(trace), 2);
    EXPECT_EQ(places(trace), Places({4, 5}));
}

TEST_F(TracesTest, RecordWhileANumberIsNearZero)
{
    sDEObject *middle = build(point_middle_of_two_points3, {a, b}), *number = make(real, L"0.05");
    DEAssignIDToMembers(document);
    EXPECT_EQ(pick(trace_of_object3, {middle, number}).result, 0);
    sDEObject* trace = build(trace_of_object3, {number, middle});
    EXPECT_EQ(places(trace), Places({1}));
    move(b, 4, 0, 0);
    const auto set = [&](const wchar_t* value) {
        EXPECT_EQ(parse(number, names::value, value), 1);
        DEProcessTasks(0);
    };
    for (const wchar_t* far : {L"0.2", L"-0.2", L"infinite", L"undefined"}) {
        set(far);
        move(b, 6, 0, 0);
        EXPECT_TRUE(de::isDefined(trace));
    }
    EXPECT_EQ(places(trace), Places({1, 2}));
    set(L"-0.1");
    EXPECT_EQ(places(trace), Places({1, 2, 3}));

    // The document's own limit is asked for once, then the trace keeps it.
    sDEObject* limit = make(real, L"-0.5");
    DEAssignSpecificID(limit, DEGetStringIndex(L"trace_of_object3_threshold_default", 1));
    set(L"0.4");
    EXPECT_EQ(places(trace).size(), 4u);
    sDEObject* relation = DEGetControllingRelation(trace);
    EXPECT_NE(xml(relation).find(L">0.50000000</threshold>"), std::wstring::npos);
    for (const wchar_t* wrong : {L"-1", L"near", L""}) EXPECT_EQ(parse(relation, threshold, wrong), 1);
    set(L"0.45");
    EXPECT_EQ(places(trace).size(), 5u);
    EXPECT_EQ(parse(relation, threshold, L"0.42"), 1);
    set(L"0.43");
    EXPECT_EQ(places(trace).size(), 5u);

    sDEObject* same = build(trace_of_object3, {number, middle});
    EXPECT_EQ(liesOn(trace, same), 1);
    EXPECT_EQ(liesOn(trace, traceOf(middle)), 0);
}

TEST_F(TracesTest, SurviveDamagedDocuments)
{
    sDEObject* trace = create(trace3);
    EXPECT_EQ(parse(trace, class_name, L"point3"), 1);
    EXPECT_EQ(parse(trace, names::size, L"2000000000"), 1); // takes no memory until there are so many
    EXPECT_EQ(parse(trace, value, L"(1,0,0,1)(2,0,0,1)(3,0"), 1);
    EXPECT_EQ(places(trace), Places({1, 2}));
    for (const wchar_t* size : {L"1", L"-5", L"many"}) EXPECT_EQ(parse(trace, names::size, size), 1);
    EXPECT_EQ(places(trace), Places({1, 2}));
    EXPECT_EQ(parse(trace, names::size, L"2"), 1);
    EXPECT_EQ(parse(trace, value, L"(1,0,0,1)(2,0,0,1)(3,0,0,1)"), 1);
    EXPECT_EQ(DEProcessMessage(trace, push_object_in_trace3, freePoint(4, 0, 0)), 1);
    EXPECT_EQ(places(trace), Places({3, 4}));

    for (const wchar_t* name : {L"real", L"trace3", L"nothing", L""}) {
        EXPECT_EQ(parse(trace, class_name, name), 0);
        EXPECT_FALSE(de::isDefined(trace));
        EXPECT_EQ(parse(trace, value, L"(1,0,0,1)"), 1);
        EXPECT_EQ(places(trace), Places());
    }
    EXPECT_EQ(parse(trace, class_name, L"subline3"), 1);
    EXPECT_EQ(parse(trace, subtype_name, L"ray"), 1);
    EXPECT_EQ(parse(trace, value, L"(1,0,0,1)(1,0,0,1)"), 1); // one point is no ray
    EXPECT_EQ(places(trace), Places());
}

// The attributes of a trace are those of what it shows, and hidden parts stay as the document says.
TEST_F(TracesTest, LookLikeTheirObjects)
{
    sDEObject* trace = create(trace3);
    EXPECT_EQ(parse(trace, gstate, L"no_hidden"), 1);
    DEGraphicAttributesInfo looks{};
    DEProcessMessage(trace, get_graphic_attributes_info, &looks);
    EXPECT_EQ(looks.mask, 0u);
    EXPECT_EQ(parse(trace, class_name, L"line3"), 1);
    DEProcessMessage(trace, get_graphic_attributes_info, &looks);
    EXPECT_EQ(looks.mask, 0x19038u);
    EXPECT_EQ(looks.hiddenFlags & 1, 1u);
    EXPECT_EQ(DEProcessMessage(trace, get_primitive_dimension, nullptr), 2);
    EXPECT_EQ(DEProcessMessage(create(trace3), copy_value, trace), -1);
}

} // namespace
