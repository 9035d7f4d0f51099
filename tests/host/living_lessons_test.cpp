// Lessons on what follows a figure: values in formulas and sentences, traces and loci, names and looks.

#include "lesson.h"

#include <QSlider>

using namespace names;

namespace {

class LivingLesson : public Lesson {
  protected:
    static double valueOf(sDEObject* number)
    {
        const de::Real value;
        DERealFacetRequest asked{L"x", value, {}, 0};
        double found = NAN;
        if (DEProcessMessage(number, get_real_facet, &asked) == 1) de::mk().MKGetRealDoubleValue(value, &found);
        return found;
    }
    static double distance(de::Vec a, de::Vec b) { return length(a - b); }
    static de::Vec between(de::Vec a, de::Vec b, double part = 0.5) { return a + part * (b - a); }
    static QString attribute(sDEObject* object, int name)
    {
        return deqt::nameOf(DEGetAttributeElement(object, name, 0));
    }

    sDEObject* pointCalled(const QString& name)
    {
        for (sDEObject* point : all(point3))
            if (nameOfPoint(point) == name) return point;
        throw std::runtime_error("no point is called " + name.toStdString());
    }
    de::Vec at(const QString& name) { return placeOf(pointCalled(name)); }

    // The window without anything under the pointer.
    QImage screen()
    {
        move({2, 2});
        EXPECT_TRUE(waitFor([&] { return !de::documentSetSize(document(), DEPulsingSet); }));
        return drawing().grabFramebuffer();
    }
    bool differsAt(const QImage& one, const QImage& other, de::Vec place)
    {
        const QRect around(spotOf(place) - QPoint(2, 2), QSize(5, 5));
        return one.copy(around) != other.copy(around);
    }

    // A control of a palette.
    void press(const QString& name)
    {
        QWidget* control = child<QWidget>(mainWindow(), name);
        ASSERT_TRUE(waitFor([&] { return control->isVisible() && control->isEnabled(); })) << name.toStdString();
        mouse(QTest::MouseClick, control, {8, control->height() / 2});
        settle();
    }
    void slideToEnd(const QString& name)
    {
        auto* slider = child<QSlider>(mainWindow(), name);
        ASSERT_TRUE(waitFor([&] { return slider->isVisible() && slider->isEnabled(); })) << name.toStdString();
        QTest::keyClick(slider, Qt::Key_End);
        settle();
    }
    // The first colour of the palette that is about to open.
    static void pickBlack(QWidget* picker)
    {
        mouse(QTest::MouseMove, child<QWidget>(picker, "ColorBox"), {12, 12});
        mouse(QTest::MouseClick, child<QWidget>(picker, "ColorBox"), {12, 12});
    }
};

TEST_F(LivingLesson, APyramidIsAThirdOfItsCube)
{
    // The cube has its edges along the axes; its face x = 4 looks at the user.
    construct("cube_tool", {{-3, -3, 0}, {2.5, 2.5, 0}, {4, 4, 0}});
    construct("volume_of_object3", {{2, 3, 3}});
    sDEObject* cubeLabel = newest(glabel);
    construct("polynet_by_polygon_and_point3", {{4, 2, 1}, {1, 1, 3}});
    ASSERT_EQ(all(polynet3).size(), 2u);
    pickTool("arrow_tool");
    drag(inLabel(cubeLabel), spotOf({0, 5, 6}));
    // A diagonal of the cube's top is an edge of the pyramid alone.
    construct("volume_of_object3", {{2.5, 2.5, 3}});
    sDEObject* pyramidLabel = newest(glabel);
    ASSERT_EQ(all(real).size(), 2u);
    EXPECT_NEAR(valueOf(all(real)[0]), 27, 1.5);
    EXPECT_NEAR(valueOf(all(real)[1]), valueOf(all(real)[0]) / 3, 1e-9);

    pickTool("expression_tool");
    click(inLabel(pyramidLabel));
    type("/");
    click(inLabel(cubeLabel));
    key(Qt::Key_Return);
    sDEObject* ratioLabel = newest(glabel);
    ASSERT_NE(ratioLabel, pyramidLabel);
    key(Qt::Key_Escape);

    // The new box is under the pointer before that has moved.
    const QPoint place = spotOf({0, -3, 7});
    move(place);
    key(Qt::Key_T, Qt::ControlModifier);
    EXPECT_TRUE(waitFor([&] { return boxOf(newest(tview)).adjusted(-9, -9, 9, 9).contains(place); }));
    click(place);
    type("The pyramid has ");
    click(inLabel(pyramidLabel));
    type(", the cube ");
    click(inLabel(cubeLabel));
    type(": that is ");
    click(inLabel(ratioLabel));
    clickAt({0, 3, 8});

    const auto sentence = [&] { return screen().copy(boxOf(newest(tview)).toRect()); };
    const QImage before = sentence();
    dragAt({4, 4, 0}, {4, 5.5, 0});
    EXPECT_FALSE(sentence() == before);

    finish({4, 5.5, 0}, {4.5, 3.5, 0});
    const de::Objects shown = de::elementsOf(DEGetAttributeElement(newest(tview), in_text, 0), in_objects);
    ASSERT_EQ(shown.size(), 3u);
    EXPECT_NEAR(valueOf(shown[1]), std::pow(10, 1.5), 3);
    EXPECT_NEAR(valueOf(shown[0]), valueOf(shown[1]) / 3, 1e-9);
    EXPECT_NEAR(valueOf(shown[2]), 1.0 / 3, 1e-12);
}

TEST_F(LivingLesson, TheMidpointOfARunningPointDrawsItsPath)
{
    construct("circle_on_plane_by_center_and_point3", {{-3, -3, 0}, {2, -2, 0}, {4, -2, 0}});
    const de::Vec centre = placeOf(all(point3).rbegin()[1]);
    const double radius = distance(centre, placeOf(newest(point3)));
    construct("free_point_in_space3", {centre + de::Vec{0, -radius, 0}});
    type("P");
    clickAt({2, 5, 0});
    type("F");
    construct("point_middle_of_two_points3", {at("P"), at("F")});
    type("M");
    construct("trace_of_object3", {at("M")});
    pickTool("arrow_tool");

    pickMenu("view_animation_palette_menu");
    clickAt(at("P"));
    slideToEnd("sliderObjectAnimationSpeed");
    const QImage untraced = screen();
    press("pushButtonStartAnimation");
    // M runs on the circle of half the size, halfway to F.
    const de::Vec middle = between(centre, at("F"));
    std::vector<de::Vec> passed;
    ASSERT_TRUE(waitFor([&] {
        settle();
        if (distance(at("M"), passed.empty() ? middle : passed.back()) > 0.7) passed.push_back(at("M"));
        return passed.size() > 6;
    }));
    press("pushButtonStopAnimation");
    const de::Vec stopped = at("P");
    const QImage traced = screen();
    for (de::Vec place : std::span(passed).subspan(1)) {
        EXPECT_NEAR(distance(place, middle), radius / 2, 1e-9);
        EXPECT_TRUE(differsAt(untraced, traced, place));
    }

    // A locus needs a point on a segment.
    construct("segment_by_two_points3", {{-4, -3, 0}, {-4, 3, 0}});
    const de::Vec from = placeOf(all(point3).rbegin()[1]), to = placeOf(newest(point3));
    construct("free_point_in_space3", {between(from, to)});
    type("Q");
    construct("point_middle_of_two_points3", {at("Q"), at("F")});
    type("N");
    const QImage withoutLocus = screen();
    construct("locus_of_point_driven_by_object3", {at("Q"), at("N")});
    const QImage withLocus = screen();
    for (const double part : {-0.2, 0.05, 0.3, 0.95, 1.2})
        EXPECT_EQ(differsAt(withoutLocus, withLocus, between(between(from, to, part), at("F"))), part > 0 && part < 1)
            << part;

    const QPoint unturned = spotOf(at("F"));
    pickMenu("fast_auto_rotate_menu");
    EXPECT_TRUE(waitFor([&] { return (spotOf(at("F")) - unturned).manhattanLength() > 30; }));
    pickMenu("no_auto_rotate_menu");

    const de::Vec fixed = at("F");
    finish(fixed, {3, 3, 0});
    EXPECT_GT(distance(at("F"), fixed), 1);
    EXPECT_LT(distance(at("P"), stopped), 1e-9);
    EXPECT_LT(distance(at("M"), between(at("P"), at("F"))), 1e-9);
    EXPECT_TRUE(de::isDefined(newest(locus1d3)));
}

TEST_F(LivingLesson, ARunningPointWaitsForADialog)
{
    construct("circle_on_plane_by_center_and_point3", {{-3, -3, 0}, {0, 0, 0}, {4, 0, 0}});
    construct("free_point_in_space3", {{0, -4, 0}});
    sDEObject* runner = newest(point3);
    pickTool("arrow_tool");
    clickAt(placeOf(runner));
    constexpr double speed = 2; // centimetres per second
    DEAnimationData data{1, speed, DECentimetresPerSecond, 0, 0, 0};
    DEDocumentAnimationData state{DEAnimationStarting};
    DEProcessMessage(document(), set_selection_animation_data, &data);
    DEProcessMessage(document(), set_document_animation_data, &state);
    const de::Vec start = placeOf(runner);
    ASSERT_TRUE(waitFor([&] { return distance(placeOf(runner), start) > 0.2; }));

    de::Vec held;
    QElapsedTimer sinceClosed;
    answerDialog([&](QWidget* dialog) {
        held = placeOf(runner);
        QTest::qWait(1500);
        EXPECT_EQ(placeOf(runner), held);
        dialog->close();
        sinceClosed.start();
    });
    command(L"help_about_menu");
    ASSERT_TRUE(waitFor([&] { return placeOf(runner) != held; }));
    const double way = distance(placeOf(runner), held);
    EXPECT_LT(way, speed * sinceClosed.elapsed() / 1000.0 + 0.1);
}

TEST_F(LivingLesson, NamesLooksAndANewDefinitionAreUndoneAndRedone)
{
    const QImage empty = picture();
    construct("free_point_in_space3", {{3, -3, 0}});
    type("A");
    clickAt({3, 3, 0});
    QInputMethodEvent accent; // as a dead key sends it
    accent.setCommitString("É");
    QApplication::sendEvent(area(), &accent);
    clickAt({-3, 2, 0});
    type("C");
    construct("line_by_two_points3", {at("A"), at("É")});
    const auto onLine = [&](double part) { return between(at("A"), at("É"), part); };
    pickTool("arrow_tool");

    // Two points at once, from the context menu.
    clickAt(at("A"));
    move(spotOf(at("É")));
    mouse(QTest::MouseClick, area(), spotOf(at("É")), Qt::LeftButton, Qt::ShiftModifier);
    ASSERT_EQ(selection().size(), 2u);
    pickContextMenu(spotOf(at("A")), "large_point_size_menu");
    pickContextMenu(spotOf(at("A")), "diamond_point_style_menu");
    answerMenu([](QMenu* menu) { pickBlack(choose(menu, "style_point_color_menu")); });
    click(spotOf(at("A")), Qt::RightButton);

    // The line, from the style box.
    pickMenu("view_style_palette_menu");
    clickAt(onLine(0.5));
    answerMenu(pickBlack);
    press("curveColorButton");
    ASSERT_TRUE(waitFor([&] { return attribute(newest(line3), curve_color1) == "black"; }));
    // Even a black line shows that it is selected.
    const QImage selected = screen();
    pickMenu("select_none_menu");
    EXPECT_TRUE(differsAt(selected, screen(), onLine(0.5)));
    clickAt(onLine(0.5));
    slideToEnd("curveRadiusSelect");
    press("dash_curve_style_menu");

    const de::Vec free = at("C");
    pickContextMenu(spotOf(free), "context_lock_menu");
    dragAt(free, {-3, -2, 0});
    EXPECT_EQ(distance(at("C"), free), 0);
    pickContextMenu(spotOf(free), "context_unlock_menu");
    const QImage shown = picture();
    pickContextMenu(spotOf(free), "edit_hide_show_menu");
    EXPECT_FALSE(picture() == shown);
    pickMenu("context_show_hidden_menu");
    pickContextMenu(spotOf(free), "edit_hide_show_menu");
    pickMenu("context_show_hidden_menu");
    EXPECT_TRUE(picture() == shown);

    construct("redefinition_tool", {free, onLine(0.3)});
    pickTool("arrow_tool");
    const QImage complete = picture();
    int steps = 0;
    comeToFront();
    for (; steps < 50 && !(stateOf(L"edit_undo_menu") & DEMenuGrayed); ++steps) key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_TRUE(picture() == empty);
    comeToFront();
    while (steps--) key(Qt::Key_Y, Qt::ControlModifier);
    EXPECT_TRUE(picture() == complete);

    finish(at("É"), {0, 4, 0});
    EXPECT_NEAR(distance(at("A"), at("C")) + distance(at("C"), at("É")), distance(at("A"), at("É")), 1e-9);
    for (const char* name : {"A", "É"}) {
        EXPECT_EQ(attribute(pointCalled(name), point_color), "black");
        EXPECT_EQ(attribute(pointCalled(name), point_size), "large_point_size");
        EXPECT_EQ(attribute(pointCalled(name), point_style), "diamond_point_style");
    }
    EXPECT_EQ(attribute(newest(line3), curve_radius), "very_large_curve_radius");
    EXPECT_EQ(attribute(newest(line3), curve_style), "dash_curve_style");
}

} // namespace
