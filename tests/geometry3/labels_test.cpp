// Where labels are fastened to objects, and how far a drag takes them along.

#include "free_point_fixture.h"

using namespace names;

namespace {

class LabelsTest : public FreePointTest {
  protected:
    // It holds only the relation that ties a label to its object, so a copy speaks of the same
    // label. Places go in and out through messages, and a test can wrap a relation found again in
    // a reopened document.
    struct Label {
        sDEObject* relation;
        // The answer is 1 when the drag was accepted and 0 when it wasn't. The tasks run before it
        // returns, so that a following at() reads the new place.
        int moveTo(Pointer pointer) const
        {
            const int answer = DEProcessMessage(relation, move_label_anchor, &pointer);
            DEProcessTasks(0);
            return answer;
        }
        Place at() const
        {
            // Starting with NAN makes an unanswered message visible. Zeros would look like a label
            // at the origin.
            DELabelAnchor anchor{NAN, NAN, NAN, 0};
            DEProcessMessage(relation, get_label_anchor, &anchor);
            return {anchor.x, anchor.y, anchor.z};
        }
    };
    // As the object itself says how it is labelled.
    Label labelOf(sDEObject* object)
    {
        // The object names the class of relation that suits it, so the tests need no table of
        // their own and notice when an object names none that can be created.
        const int relationClass = DEProcessMessage(object, get_label_relation_class, nullptr);
        sDEObject *relation = create(relationClass), *label = create(glabel);
        EXPECT_NE(relation, nullptr) << relationClass;
        set(relation, in_object, {object});
        set(relation, out_label, {label});
        DEProcessTasks(0);
        return {relation};
    }
    // Each call replaces `points`, so they must be moved before the next object is made. Objects
    // made earlier keep their points, but the list no longer reaches them.
    sDEObject* through(int relationClass, std::vector<Place> places)
    {
        points.clear();
        for (const auto& [x, y, z] : places) points.push_back(freePoint(x, y, z));
        return build(relationClass, points);
    }
    std::vector<sDEObject*> points; // of the newest object
    // The eye for most drags. A Pointer is a ray from its first place through its second, so a
    // label on a sphere lands on the side that faces this point.
    static constexpr Place above{0, 0, 50};
};

// While the plane tilts, it reaches the lid, and a corner of the box goes.
TEST_F(LabelsTest, NothingOnACutSolidLeapsWhenTheSectionGetsAnotherCorner)
{
    // The plane starts level at z = 3, and the half space keeps the lower part of the box, so the
    // cut face can be seen from above.
    sDEObject* box = through(box_by_two_points3, {{0, 0, 0}, {6, 4, 6}});
    const std::vector<sDEObject*> level = {freePoint(0, 0, 3), freePoint(6, 0, 3), freePoint(0, 4, 3)};
    sDEObject* cut =
        build(polynet_intersection_with_half_space3, {box, build(plane_by_three_points3, level), freePoint(3, 2, 0)});
    const PickedPlace section = pickPlace(DEPickFace, {cut}, 3, 2);
    ASSERT_EQ(section.answer, 1);
    // The point is bound to the plane of the face that was picked, which follows the cut when the
    // plane tilts.
    const Free point = makeFree(free_point_on_plane3, in_plane, section.implicit[0]);
    EXPECT_EQ(click(point, {{3, 2, 50}, {3, 2, 3}}), 1);
    const Label name = labelOf(cut);
    EXPECT_EQ(name.moveTo({{6, 1.5, 50}, {6, 1.5, 3}}), 1);
    const auto apart = [](const Place& a, const Place& b) { return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]); };
    Place pointBefore = at(point), nameBefore = name.at();
    EXPECT_AT(pointBefore, 3, 2, 3);
    // The document is put into the state it has during a drag, so the steps below are computed as
    // they would be then.
    de::setState(DEGetOwner(cut), DEInMotion);
    // Sixty steps of 0.1 lift the first corner from 3 to 9 and bring it back. It passes the lid at
    // 6 on both ways, so corners of the section come and go in each direction.
    for (const double end : {9., 3.})
        for (int step = 0; step < 60; ++step) {
            const double height = at(level[0])[2];
            move(level[0], 0, 0, height + (end > height ? 0.1 : -0.1));
            // std::exchange gives the old place and keeps the new one, so each step is compared
            // with the one before it. The limit is just above the 0.1 of the plane's own step,
            // which makes any leap fail.
            EXPECT_LT(apart(std::exchange(pointBefore, at(point)), at(point)), 0.12) << height;
            EXPECT_LT(apart(std::exchange(nameBefore, name.at()), name.at()), 0.12) << height;
        }
}

TEST_F(LabelsTest, SomePlacesFollowFromTheObject)
{
    // No relation computes these two marks, so they get their values by message and are declared
    // defined by hand.
    sDEObject *distanceMark = create(distance_mark3), *angleMark = create(angle_mark3);
    DEDistanceMark3Info distance{{0, 0, 0}, {4, 0, 0}, {}};
    DEProcessMessage(distanceMark, set_distance_mark3_info, &distance);
    DEAngleMark3Info angle{0, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    DEProcessMessage(angleMark, set_angle_mark3_info, &angle);
    de::setDefined(distanceMark, true);
    de::setDefined(angleMark, true);
    // All the drags go to (1, 0, 0) and are accepted, but these labels stay where the object puts
    // them: at the point itself, or over the middle of the distance at (2, 0, 0.8).
    for (const auto& [object, place] : std::vector<std::pair<sDEObject*, Place>>{
             {freePoint(1, 2, 3), {1, 2, 3}},
             {make(vector3, L"(3,0,0)"), {}},
             {through(vector_by_two_points3, {{1, 0, 0}, {4, 0, 0}}), {2.998, 0, 0}},
             {distanceMark, {2, 0, 0.8}},
             {angleMark, {1, 1, 0}}}) {
        const Label label = labelOf(object);
        EXPECT_EQ(label.moveTo({above, {1, 0, 0}}), 1);
        // An empty place means that only the answer is tested. As it equals the origin, a label
        // expected exactly there would go unchecked.
        if (place != Place{}) EXPECT_AT(label.at(), place[0], place[1], place[2]);
    }
}

// Dragged beyond the end of an object a label stops there, and moves with the object.
TEST_F(LabelsTest, DragsStayOnTheObject)
{
    const Label segment = labelOf(through(segment_by_two_points3, {{0, 0, 0}, {4, 0, 0}}));
    EXPECT_EQ(segment.moveTo({above, {9, 0, 0}}), 1);
    EXPECT_AT(segment.at(), 4, 0, 0);
    // Eye and target are both at z = 50, so this ray runs level and never comes near the segment's
    // plane.
    EXPECT_EQ(segment.moveTo({above, {1, 0, 50}}), 0);
    // The label was at the end of the segment, and it keeps that part of it when the end moves.
    move(points[1], 0, 5, 0);
    EXPECT_AT(segment.at(), 0, 5, 0);

    const Label arc = labelOf(through(circle_arc_by_three_points3, {{2, 0, 0}, {0, 2, 0}, {-2, 0, 0}}));
    // The arc covers the half with y ≥ 0. The pointer is a little below its beginning, so the
    // label stops at (2, 0, 0), the nearer end.
    EXPECT_EQ(arc.moveTo({above, {2.2, -1, 0}}), 1);
    EXPECT_AT(arc.at(), 2, 0, 0);
    move(points[0], 0, -2, 0);
    EXPECT_AT(arc.at(), 0, -2, 0);
    EXPECT_NE(xml(arc.relation).find(L"label_arc_anchor"), std::wstring::npos);

    const Label triangle = labelOf(through(triangle_by_three_points3, {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}}));
    EXPECT_EQ(triangle.moveTo({above, {2, 2, 0}}), 1);
    // (2, 2, 0) is the mean of the three corners. Lifting one of them by 6 lifts the label by 6 /
    // 3 = 2.
    move(points[0], 0, 0, 6);
    EXPECT_AT(triangle.at(), 2, 2, 2);

    const Label sphere = labelOf(through(sphere_by_center_and_point3, {{0, 0, 0}, {3, 0, 0}}));
    EXPECT_EQ(sphere.moveTo({above, {0, 0, 0}}), 1);
    EXPECT_AT(sphere.at(), 0, 0, 3);
    // This ray passes the sphere, and a drag that finds nothing leaves the label where it was.
    EXPECT_EQ(sphere.moveTo({above, {9, 0, 0}}), 0);
    EXPECT_AT(sphere.at(), 0, 0, 3);

    const Label circle = labelOf(through(circle_by_three_points3, {{2, 0, 0}, {0, 2, 0}, {-2, 0, 0}}));
    EXPECT_EQ(circle.moveTo({above, {0, -9, 0}}), 1);
    EXPECT_AT(circle.at(), 0, -2, 0);

    // All of them come back with the document.
    std::map<int, Place> places;
    // Reopening replaces the objects, so the places are kept under IDs, which have to be given out
    // before the document is saved.
    DEAssignIDToMembers(document);
    for (const Label& label : {segment, arc, triangle, sphere, circle}) places[DEGetID(label.relation)] = label.at();
    reopen();
    computeAll();
    for (const auto& [id, place] : places)
        EXPECT_AT(Label{DEGetMemberByID(document, id)}.at(), place[0], place[1], place[2]);
}

// The area of a triangle still reads 0 where its corners lie in line, also in a document that is opened then.
TEST_F(LabelsTest, LabelsStayAtATriangleWithoutWidth)
{
    // The label is at (1, 1, 0), a third of each corner. Once the second corner is at the origin
    // this gives (0, 1, 0), although the triangle no longer has an area from which the shares
    // could be found again.
    sDEObject* triangle = through(triangle_by_three_points3, {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}});
    const Label label = labelOf(triangle);
    EXPECT_EQ(label.moveTo({{1, 1, 50}, {1, 1, 0}}), 1);
    DEAssignIDToMembers(document);
    const int id = DEGetID(label.relation), corner = DEGetID(points[1]);
    move(points[1], 0, 0, 0);
    EXPECT_AT(label.at(), 0, 1, 0);
    reopen();
    computeAll();
    const Label opened{DEGetMemberByID(document, id)};
    EXPECT_AT(opened.at(), 0, 1, 0);
    // The label returns to (1, 1, 0), so the stored shares, and not the flattened place, were
    // saved and read.
    move(DEGetMemberByID(document, corner), 3, 0, 0);
    EXPECT_AT(opened.at(), 1, 1, 0);
}

TEST_F(LabelsTest, LabelsOfPlanesStayInView)
{
    const Label label = labelOf(make(plane3, L"(0,0,1,0)"));
    EXPECT_EQ(label.moveTo({above, {1, 2, 0}}), 1);
    EXPECT_AT(label.at(), 1, 2, 0);
    // From the side the ray meets the plane nowhere.
    EXPECT_EQ(label.moveTo({{3, -50, 1}, {3, 0, 1}}), 1);
    // The ray runs along y at height 1. It settles x = 3 but says nothing about y, so the 2 from
    // before is kept.
    EXPECT_AT(label.at(), 3, 2, 0);

    // Ones on the diagonal over a last entry of 10 make a cube that reaches 10 to each side. The
    // drag to x = 30 therefore ends at x = 10.
    double box[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 10};
    sDEObject* volume = create(transfo3);
    EXPECT_EQ(DEProcessMessage(volume, set_transfo3_double_value, box), 0);
    DEAssignSpecificID(volume, DEGetStringIndex(L"default_surface_clipping_transfo3", 1));
    EXPECT_EQ(label.moveTo({above, {30, 2, 0}}), 1);
    EXPECT_AT(label.at(), 10, 2, 0);
    // It returns to its place with the plane.
    for (const double reach : {5., 40.}) {
        box[15] = reach;
        DEProcessMessage(volume, set_transfo3_double_value, box);
        // labelOf gives the relation the object as its input and not this volume, so it is
        // scheduled by hand after each change.
        DEScheduleOperate(label.relation);
        DEProcessTasks(0);
        // With a reach of 40 the label is at 30, the place that was dragged to, and not at the 10
        // where it was held. The wish is kept and limited anew each time.
        EXPECT_AT(label.at(), std::min(reach, 30.), 2, 0);
    }
}

// The place that was chosen on a line stays the same part of it, which may leave the view while the line doesn't.
TEST_F(LabelsTest, NamesStayBesideWhatTheViewShowsOfALine)
{
    const int viewClass = 9202;
    // A view that shows from -10 to 10. It answers with its volume and with whether the point is
    // inside, which is all that is needed to find another place on the line.
    const auto showCube = [](DEProjectLabelAnchor& shown) {
        for (const int i : {0, 5, 10}) shown.volume[i] = 1;
        shown.volume[15] = 10;
        shown.isInView = std::max(std::fabs(shown.point.x), std::fabs(shown.point.y)) <= 10;
    };
    ASSERT_EQ(de::registerClass(
                  de::Class<>{.id = viewClass, .birth = DEDefined, .messages = {{calculate_label_offset, showCube}}}),
              1);
    sDEObject* view = create(viewClass);
    const auto shownPlace = [&](const Label& label) {
        DELabelAnchor anchor{};
        EXPECT_TRUE(de::findLabelAnchor(label.relation, view, anchor));
        return Place{anchor.x, anchor.y, anchor.z};
    };
    for (const int curve : {line_by_two_points3, ray_by_two_points3, segment_by_two_points3}) {
        const Label label = labelOf(through(curve, {{0, 2, 0}, {1, 2, 0}}));
        EXPECT_EQ(label.moveTo({above, {1, 2, 0}}), 1);
        EXPECT_AT(shownPlace(label), 1, 2, 0);
        move(points[1], 40, 2, 0);
        EXPECT_EQ(label.moveTo({{30, 2, 50}, {30, 2, 0}}), 1);
        // The label's own place stays at x = 30. Only the place shown in this view is drawn back
        // to the border at x = 10.
        EXPECT_AT(label.at(), 30, 2, 0);
        EXPECT_AT(shownPlace(label), 10, 2, 0);
        // Moving everything by -25 brings 30 to 5, which is in view again, so the chosen place is
        // shown itself.
        for (sDEObject* point : points) move(point, at(point)[0] - 25, 2, 0);
        EXPECT_AT(shownPlace(label), 5, 2, 0);
        for (sDEObject* point : points) move(point, at(point)[0], 12, 0); // where nothing of it is in view
        EXPECT_AT(shownPlace(label), 5, 12, 0);
    }
    const Label ofVector = labelOf(through(vector_by_two_points3, {{0, 2, 0}, {3, 2, 0}}));
    EXPECT_AT(shownPlace(ofVector), 1.998, 2, 0);
    move(points[1], 40, 2, 0);
    EXPECT_AT(shownPlace(ofVector), 10, 2, 0);
}

// Gentle slopes meet the ground far away, and level ones nowhere. Feet of distances may be far, too.
TEST_F(LabelsTest, NumbersStandWhereTheViewShowsThem)
{
    const int viewClass = 9201;
    // This view gives no volume and says only whether a point is in sight, here for |x| < 10.
    const auto project = [](DEProjectLabelAnchor& shown) { shown.isInView = std::fabs(shown.point.x) < 10; };
    ASSERT_EQ(de::registerClass(
                  de::Class<>{.id = viewClass, .birth = DEDefined, .messages = {{calculate_label_offset, project}}}),
              1);
    // A chain of relations: the segment gives its line, the line and the plane z = 0 give the
    // angle, and its mark carries the label. Moving the end of the segment runs through all of
    // them.
    sDEObject *view = create(viewClass), *lineOf = create(line_of_subline3), *line = create(line3);
    sDEObject *angle = create(angle_by_line_and_plane3), *mark = create(angle_mark3);
    set(lineOf, in_subline, {through(segment_by_two_points3, {{0, 0, 1}, {4, 0, 0.5}})});
    set(lineOf, out_line, {line});
    set(angle, in_line, {line});
    set(angle, in_plane, {make(plane3, L"(0,0,1,0)")});
    set(angle, out_real, {create(real)});
    set(angle, out_angle_mark, {mark});
    const Label label = labelOf(mark);
    // At the lower end, and in the middle of a segment that is parallel to the plane.
    for (const auto& [height, x] : {std::pair(0.5, 3.), {0.8, 3.}, {1., 2.}, {0.5, 3.}}) {
        move(points[1], 4, 0, height);
        DELabelAnchor anchor{};
        EXPECT_TRUE(de::findLabelAnchor(label.relation, view, anchor));
        EXPECT_NEAR(anchor.x, x, 0.1) << height;
    }
    sDEObject *distance = create(distance_between_two_objects3), *between = create(distance_mark3);
    set(distance, in_objects, {freePoint(1, 2, 3), freePoint(99, 2, 3)});
    set(distance, out_real, {create(real)});
    set(distance, out_distance_mark, {between});
    DELabelAnchor anchor{};
    EXPECT_TRUE(de::findLabelAnchor(labelOf(between).relation, view, anchor));
    EXPECT_AT((Place{anchor.x, anchor.y, anchor.z}), 1, 2, 3);
}

TEST_F(LabelsTest, LabelsOfPolyhedraStandOnEdges)
{
    sDEObject* cube = makePolyhedron(1);
    const Label label = labelOf(cube);
    EXPECT_EQ(label.moveTo({{0.1, 0.2, 50}, {0, 0, 0}}), 1);
    const Place place = label.at();
    EXPECT_FALSE(std::isnan(place[0]));
    // Spaces are allowed, and the text is accepted although the cube has no such edge. That is
    // settled only when the relation operates, which then falls back to an edge that exists.
    EXPECT_EQ(parse(label.relation, position, L" ( 99 , 99 ) "), 1);
    DEProcessMessage(label.relation, operate, nullptr);
    EXPECT_FALSE(std::isnan(label.at()[0])) << "there is a first edge";
    EXPECT_NE(label.at(), place);
    // Each text breaks the form in one way: nothing at all, no closing bracket, no comma, no
    // brackets.
    for (const wchar_t* text : {L"", L"(1,2", L"(1 2)", L"1,2"}) EXPECT_EQ(parse(label.relation, position, text), -1);
    EXPECT_EQ(label.moveTo({{50, 50, 50}, {50, 50, 0}}), 0);
}

TEST_F(LabelsTest, LabelsMoveWithTheirCone)
{
    sDEObject* base = through(circle_by_three_points3, {{2, 0, 0}, {0, 2, 0}, {-2, 0, 0}});
    // The apex is added to `points` behind the three of the base, so that the loop below moves the
    // whole cone.
    const Label label = labelOf(build(cone_by_conic_and_point3, {base, points.emplace_back(freePoint(0, 0, 4))}));
    // Halfway up the radius is 1, so the level ray from x = 9 lands at (1, 0, 2).
    label.moveTo({{9, 0, 2}, {0, 0, 2}});
    // The points move one after another, so the cone is skewed in between. In the end it has only
    // been shifted by 5, and so must the label be, from x = 1 to x = 6.
    for (sDEObject* point : points) move(point, at(point)[0] + 5, at(point)[1], at(point)[2]);
    EXPECT_AT(label.at(), 6, 0, 2);
}

} // namespace
