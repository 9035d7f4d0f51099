// What a view looks through, and how the user turns, shifts and zooms it; and what it draws beside the figure itself.

#include "figure_fixture.h"

using namespace names;

namespace {

class ViewsTest : public FigureTest {
  protected:
    struct Event : DEInputEvent {
        Event(int kind, int x, int y, unsigned modifiers = 0) : DEInputEvent{}
        {
            this->kind = kind;
            this->x = x;
            this->y = y;
            this->modifiers = modifiers;
        }
    };
    // Sends the steps of a drag as a view does that has one relation for them.
    struct Hand {
        sDEObject* relation;
        DEProcessManipulatorInput input{};
        int previous = DENoViewHandler;

        int send(Event event)
        {
            input.event = &event;
            if (input.data) static_cast<DEViewDrag*>(input.data)->previousHandler = previous;
            const int answer = DEProcessMessage(relation, process_manipulator_input, &input);
            DEProcessTasks(0);
            if (event.kind == DEDragMoveEvent && answer)
                previous = DEIsA(relation, free_lens) > 0 ? DELensHandler : DECrystalBallHandler;
            return answer;
        }
        void drag(int x, int y, unsigned modifiers = 0)
        {
            EXPECT_EQ(send({DEDragStartEvent, 0, 0, modifiers}), 1);
            EXPECT_EQ(send({DEDragMoveEvent, 0, 0, modifiers}), 1); // only takes hold
            EXPECT_EQ(send({DEDragMoveEvent, x, y, modifiers}), 1);
            EXPECT_EQ(send({DEDragEndEvent, x, y, modifiers}), 4);
            previous = DENoViewHandler;
        }
    };

    sDEObject* makeBall()
    {
        sDEObject* ball = create(free_crystal_ball3);
        set(ball, in_center, {center = make(point3, L"(1,2,3,1)")});
        set(ball, out_transfo, {transfo = create(transfo3)});
        DEProcessTasks(0);
        return ball;
    }
    Place see(double x, double y, double z)
    {
        double m[16];
        DEProcessMessage(transfo, get_transfo3_double_value, m);
        Place seen;
        for (int i = 0; i < 3; ++i) seen[i] = m[i] * x + m[4 + i] * y + m[8 + i] * z + m[12 + i];
        return seen;
    }
    static std::wstring stored(sDEObject* object, int element)
    {
        const std::wstring text = xml(object), open = L"<" + std::wstring(DEGetString(element)) + L">";
        const size_t start = text.find(open);
        return start == text.npos ? L"-"
                                  : text.substr(start + open.size(), text.find(L'<', start + 1) - start - open.size());
    }

    sDEObject *center = nullptr, *transfo = nullptr;
};

TEST_F(ViewsTest, ABallTurnsTheFigureAroundItsCentre)
{
    sDEObject* ball = makeBall();
    parse(ball, azimuth, L"0");
    parse(ball, elevation, L"90");
    parse(ball, panning, L"0.5 0.25");
    DEProcessMessage(ball, operate, nullptr);
    EXPECT_AT(see(1, 2, 3), 0.5, -0.25, 0);
    EXPECT_AT(see(2, 2, 3), 0.5, -1.25, 0);
    EXPECT_AT(see(1, 2, 4), 0.5, -0.25, 1);
    parse(center, value, L"(0,0,1,0)");
    DEProcessTasks(0);
    EXPECT_FALSE(de::isDefined(transfo));
}

// Some documents were written with a decimal comma.
TEST_F(ViewsTest, StoredViewsAreReadAsFarAsTheyAreNumbers)
{
    sDEObject* ball = makeBall();
    EXPECT_EQ(parse(ball, azimuth, L"123,500"), 1);
    EXPECT_EQ(stored(ball, azimuth), L"123.000");
    EXPECT_EQ(parse(ball, panning, L"2,500 1,250"), 1);
    EXPECT_EQ(stored(ball, panning), L"2.000 0.000");
    for (const int classId : {free_lens, photo_lens}) {
        sDEObject* optics = create(classId);
        EXPECT_EQ(parse(optics, scale, L"2,5"), 1);
        EXPECT_EQ(stored(optics, scale), L"2.000");
    }
}

TEST_F(ViewsTest, DragsTurnAndShiftTheBall)
{
    constexpr unsigned shift = DE_MODIFIER_SHIFT, alt = DE_MODIFIER_ALT;
    Hand hand{makeBall()};
    const auto expect = [&](const wchar_t* azimuthText, const wchar_t* elevationText) {
        EXPECT_EQ(stored(hand.relation, azimuth), azimuthText);
        EXPECT_EQ(stored(hand.relation, elevation), elevationText);
    };
    EXPECT_EQ(stored(hand.relation, mode), L"-");
    hand.drag(180, 0);
    expect(L"300.000", L"20.000");
    hand.drag(0, 1000);
    expect(L"300.000", L"90.000");
    hand.drag(-116, -5, alt); // snapped after it was wrapped
    expect(L"360.000", L"90.000");
    hand.drag(10, 20, shift);
    EXPECT_EQ(stored(hand.relation, panning), L"0.250 0.500");

    EXPECT_EQ(parse(hand.relation, mode, L"quadrant"), 1);
    parse(hand.relation, azimuth, L"30");
    hand.drag(-22, 50);
    expect(L"30.000", L"90.000");
    hand.drag(-23, 50);
    expect(L"120.000", L"90.000");
    EXPECT_EQ(parse(hand.relation, elevation, L"1e999"), 0);
    EXPECT_EQ(parse(hand.relation, mode, L"sideways"), 0);
    EXPECT_EQ(parse(hand.relation, mode, L"locked"), 1);
    EXPECT_EQ(DEProcessMessage(hand.relation, query_manipulator_accepted_events, nullptr), 0);
    hand.drag(90, 90);
    expect(L"120.000", L"90.000");
    EXPECT_EQ(parse(hand.relation, mode, nullptr), 1);
    EXPECT_EQ(stored(hand.relation, mode), L"-");
    const int older = DEGetStringIndex(L"locked", 1);
    EXPECT_EQ(parse(hand.relation, older, L"false"), 1);
    EXPECT_EQ(stored(hand.relation, mode), L"locked");
    EXPECT_EQ(parse(hand.relation, older, L"true"), 1);

    // A step that belongs to the lens, and a change of keys: the ball takes hold again first.
    EXPECT_EQ(hand.send({DEDragStartEvent, 0, 0}), 1);
    EXPECT_EQ(hand.send({DEDragMoveEvent, 0, 0}), 1);
    EXPECT_EQ(hand.send({DEDragMoveEvent, 50, 0, alt | shift}), 0);
    hand.previous = DELensHandler;
    EXPECT_EQ(hand.send({DEDragMoveEvent, 100, 0}), 1);
    EXPECT_EQ(hand.send({DEDragMoveEvent, 200, 0, shift}), 1);
    EXPECT_EQ(hand.send({DEDragMoveEvent, 300, 0}), 1);
    expect(L"120.000", L"90.000");
    EXPECT_EQ(hand.send({DEDragMoveEvent, 320, 0}), 1);
    expect(L"110.000", L"90.000");
    EXPECT_EQ(hand.send({DEDragEndEvent, 320, 0}), 4);
    EXPECT_EQ(hand.send({DEDragEndEvent, 320, 0}), -1);

    expectKept(free_crystal_ball3,
               {{azimuth, L"12.34567"}, {elevation, L"-5.000"}, {panning, L"1.500 -2.125"}, {mode, L"locked"}});
}

TEST_F(ViewsTest, ABallThatIsFlickedTurnsByItself)
{
    static sDEObject* chosen;
    const int machine = 9300;
    ASSERT_EQ(de::registerClass(de::Class<>{.id = machine,
                                            .messages = {{query_accept_member, 1},
                                                         {configure_auto_rotate,
                                                          [](sDEObject*, sDEObject* speed) {
                                                              chosen = speed;
                                                              return 1;
                                                          }}}}),
              1);
    sDEObject* owner = DECreateObject(machine, nullptr, nullptr);
    std::map<std::wstring, sDEObject*> speeds;
    for (const wchar_t* name : {L"no", L"slow", L"normal", L"fast", L"slow_rev", L"normal_rev", L"fast_rev"}) {
        speeds[name] = DECreateObject(real, owner, nullptr);
        DEAssignSpecificID(speeds[name], DEGetStringIndex((std::wstring(name) + L"_auto_rotate").c_str(), 1));
    }
    Hand hand{DECreateObject(free_crystal_ball3, owner, nullptr)};
    for (const auto& [x, y, name] : std::vector<std::tuple<double, double, const wchar_t*>>{
             {10, 2, L"normal_rev"}, {-20, 2, L"fast"}, {-4, 2, L"slow"}, {3, 0, L"no"}, {10, 12, L"no"}}) {
        hand.send({DEDragStartEvent, 0, 0});
        EXPECT_EQ(chosen, speeds[L"no"]);
        Event end(DEDragEndEvent, 0, 0);
        end.speedX = x;
        end.speedY = y;
        hand.send(end);
        EXPECT_EQ(chosen, speeds[name]) << x << ' ' << y;
    }

    double turnsPerMinute = 6000;
    EXPECT_EQ(DEProcessMessage(speeds[L"fast"], set_real_double_value, &turnsPerMinute), 0);
    de::setDefined(speeds[L"fast"], true);
    EXPECT_EQ(DEProcessMessage(hand.relation, perform_auto_rotate, speeds[L"fast"]), 1);
    EXPECT_EQ(stored(hand.relation, azimuth), L"30.000") << "the first turn only starts the clock";
    const double before = DEGetTimeInMS();
    while (DEGetTimeInMS() < before + 2) {}
    EXPECT_EQ(DEProcessMessage(hand.relation, perform_auto_rotate, speeds[L"fast"]), 1);
    EXPECT_NE(stored(hand.relation, azimuth), L"30.000");
    DEDestroyObject(owner);
}

TEST_F(ViewsTest, ABallTakesANewCentre)
{
    sDEObject *ball = makeBall(), *point = make(point3, L"(4,5,6,1)");
    EXPECT_EQ(DEProcessMessage(ball, query_set_projection_center, nullptr), 1);
    EXPECT_EQ(DEProcessMessage(ball, set_projection_center, ball), -1);
    EXPECT_EQ(DEProcessMessage(ball, set_projection_center, point), 1);
    DEProcessTasks(0);
    EXPECT_AT(see(4, 5, 6), 0, 0, 0);

    // A centre that other views share stays where it is.
    sDEObject* shared = DECreateObject(point3, nullptr, nullptr);
    parse(shared, value, L"(0,0,0,1)");
    set(ball, in_center, {shared});
    EXPECT_EQ(DEProcessMessage(ball, set_projection_center, point), 1);
    EXPECT_AT(at(shared), 0, 0, 0);
    EXPECT_EQ(DEGetOwner(DEGetAttributeElement(ball, in_center, 0)), document);
    DEProcessTasks(0);
    EXPECT_AT(see(4, 5, 6), 0, 0, 0);
    DEDestroyObject(shared);
}

TEST_F(ViewsTest, ZoomingSetsTheLens)
{
    constexpr unsigned keys = DE_MODIFIER_SHIFT | DE_MODIFIER_ALT;
    Hand hand{create(free_lens)};
    sDEObject* optics = create(photo_lens);
    set(hand.relation, out_lens, {optics});
    DEProcessTasks(0);
    const auto zoom = [&] {
        double scale = 0;
        EXPECT_EQ(DEProcessMessage(optics, get_lens_scale, &scale), 0);
        return scale;
    };
    EXPECT_NEAR(zoom(), 1, 1e-12);
    hand.drag(0, -100, keys);
    EXPECT_EQ(stored(hand.relation, scale), L"1.200");
    EXPECT_NEAR(zoom(), (std::exp(1.2) - 1) / (std::exp(1) - 1), 1e-12);
    hand.drag(0, -9999, keys);
    EXPECT_NEAR(zoom(), 4, 1e-12);
    hand.drag(0, 9999, keys);
    EXPECT_NEAR(zoom(), 0.3, 1e-12);
    EXPECT_EQ(hand.send({DEDragMoveEvent, 0, 0, keys}), -1);
}

TEST_F(ViewsTest, LensesMakeMatrices)
{
    const auto matrix = [](sDEObject* object) {
        std::array<double, 16> m{};
        EXPECT_EQ(DEProcessMessage(object, get_lens_matrix, m.data()), 0);
        return m;
    };
    sDEObject* parallel =
        expectKept(parallel_lens, {{vanishing_angle, L"90.000"}, {vanishing_scale, L"0.500000"}, {scale, L"2.000"}});
    const auto aslant = matrix(parallel);
    EXPECT_NEAR(aslant[0], 2, 1e-12);
    EXPECT_NEAR(aslant[8], 0, 1e-12);
    EXPECT_NEAR(aslant[9], -1, 1e-12);
    EXPECT_NEAR(aslant[10], -1. / 30, 1e-12);

    sDEObject* photo = expectKept(photo_lens, {{pcoef, L"0.010"}});
    for (const auto& [coefficient, m10, m14] : std::vector<std::tuple<const wchar_t*, double, double>>{
             {L"0.01", -1. / 60, 0.6}, {L"0", -1. / 60, 0}, {L"0.03", -2.9 / 90, (30 * 3.6 - 30) / 90}}) {
        EXPECT_EQ(parse(photo, pcoef, coefficient), 1);
        EXPECT_NEAR(matrix(photo)[10], m10, 1e-12);
        EXPECT_NEAR(matrix(photo)[14], m14, 1e-12);
    }
}

TEST_F(ViewsTest, HintsShowWhereAPointIs)
{
    sDEObject *grid = create(pointhint3), *arrow = create(arrowhint3);
    DEPointHint3Info place{{0.5, 0.5, -2.5}, 4};
    EXPECT_EQ(DEProcessMessage(grid, set_pointhint_info, &place), 1);
    const Drawing ground(grid);
    EXPECT_EQ(ground.markers(), 3);
    EXPECT_EQ(ground.shapes[0].vertices.size(), 2u * (8 + 8 + 1));
    EXPECT_NEAR(ground.reach(), 0.5 + std::sqrt(16 - 0.25), 1e-12);
    place = {{0, 0, 1e17}, 4}; // as damaged documents have it
    EXPECT_EQ(DEProcessMessage(grid, set_pointhint_info, &place), 1);
    EXPECT_TRUE(Drawing(grid).shapes.empty());

    DEArrowHint3Info direction{{1, 0, 0}, {2, 0, 0}};
    EXPECT_EQ(DEProcessMessage(arrow, set_arrowhint_info, &direction), 1);
    std::vector<double> ends;
    const Drawing arrows(arrow);
    for (const auto& vertex : arrows.shapes.at(0).vertices) ends.push_back(vertex.x);
    EXPECT_EQ(ends, (std::vector<double>{1.5, 2, 0.5, 0}));
    EXPECT_TRUE(Drawing(arrow, MK_DEVICE_POINTS).shapes.empty());
}

TEST_F(ViewsTest, MarksShowWhatWasMeasured)
{
    sDEObject* distance = create(distance_mark3);
    const auto raised = [&](DEDistanceMark3Info info) {
        EXPECT_EQ(DEProcessMessage(distance, set_distance_mark3_info, &info), 1);
        EXPECT_EQ(DEProcessMessage(distance, get_distance_mark3_info, &info), 1);
        return Place{info.offset[0], info.offset[1], info.offset[2]};
    };
    EXPECT_AT(raised({{0, 0, 0}, {0, 0, 5}, {1, 1, 1}}), 0, 0, 0);
    EXPECT_AT(raised({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}), 0, 0, 0);
    EXPECT_AT(raised({{0, 0, 0}, {3, 0, 3}, {}}), -0.8 * std::sqrt(0.5), 0, 0.8 * std::sqrt(0.5));
    EXPECT_AT(raised({{0, 0, 0}, {1, 0, 0}, {}}), 0, 0, 0.8);
    EXPECT_TRUE(Drawing(distance).shapes.empty());
    de::setDefined(distance, true);
    const auto lines = Drawing(distance).shapes.at(0).vertices;
    ASSERT_EQ(lines.size(), 6u);
    EXPECT_NEAR(lines[1].z, 0.96, 1e-12);
    EXPECT_EQ(lines[5].flags, 3);

    sDEObject* angle = create(angle_mark3);
    de::setDefined(angle, true);
    DEAngleMark3Info info{0, {1, 0, 0}, {std::sqrt(0.5), std::sqrt(0.5), 0}, {0, 1, 0}};
    DEProcessMessage(angle, set_angle_mark3_info, &info);
    constexpr int arc = 10;
    EXPECT_EQ(Drawing(angle).shapes.at(0).kind, arc);
    info.mode = 1;
    DEProcessMessage(angle, set_angle_mark3_info, &info);
    EXPECT_EQ(Drawing(angle).shapes.at(0).vertices.size(), 4u);
    info = {};
    DEProcessMessage(angle, set_angle_mark3_info, &info);
    EXPECT_EQ(Drawing(angle).answer, -1);
}

} // namespace
