// The palettes in the running program.

#include "support/forms.h"
#include "zyvde-views.h"

#include <QCheckBox>
#include <QDockWidget>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenu>
#include <QMessageBox>
#include <QScrollArea>
#include <QSignalSpy>
#include <QSlider>
#include <QTextBrowser>

using namespace names;

namespace {

// Pairs each palette with the menu entry that shows and hides it. A palette missing here has to be
// visible already when it is passed to open().
const std::pair<int, const wchar_t*> palette_entries[] = {
    {help_window, L"view_help_palette_menu"},
    {style_box, L"view_style_palette_menu"},
    {view_palette, L"view_view_palette_menu"},
    {animation_palette, L"view_animation_palette_menu"},
    {coordinates_palette, L"view_coordinates_palette_menu"},
    {replay_construction_palette, L"view_replay_construction_palette_menu"}};

class Palettes : public FormsTest {
  protected:
    // The entries work as switches, so the command is sent only to a palette that is hidden; a
    // visible one would be closed by it.
    QWidget* open(int classId)
    {
        QWidget* window = deqt::widgetOf(host.palette(classId));
        for (const auto& [id, entry] : palette_entries)
            if (id == classId && !window->isVisible()) command(entry);
        EXPECT_TRUE(window->isVisible());
        return window;
    }

    // Holds the handle, passes the positions, and calls the function before it lets go.
    void drag(QSlider* slider, std::initializer_list<int> positions, const std::function<void()>& whileHeld)
    {
        // Between press and release the positions are one gesture. Tests use this to check that a
        // preview is shown at once while the undo step comes only with the release.
        slider->setSliderDown(true);
        for (int position : positions) {
            slider->setSliderPosition(position);
            // Events are handled after each position, so every one of them takes effect and not
            // just the last.
            settle();
        }
        whileHeld();
        slider->setSliderDown(false);
        settle();
    }

    // Opens the colours of the button and moves over them until `shown` changes. Then a click picks that colour, or
    // Escape none. The answer is what was shown.
    std::string hoverColor(QAbstractButton* button, bool pick, const std::function<std::string()>& shown)
    {
        const std::string before = shown();
        std::string previewed = before;
        // Queued before the click, so that it runs from the event loop once the popup is open,
        // whether click() or settle() turns that loop. It uses the local variables by reference
        // and must therefore run before this method returns.
        QTimer::singleShot(0, [&] {
            QWidget* popup = QApplication::activePopupWidget();
            ASSERT_TRUE(popup);
            // Walks from the middle to the right in steps of 5 pixels and stops at the first
            // colour that makes a difference, or at the edge of the popup.
            for (QPoint at = popup->rect().center(); previewed == before && popup->rect().contains(at); at.rx() += 5) {
                // childAt() gives null where the popup itself lies under the point, and then the
                // popup gets the event.
                QWidget* under = popup->childAt(at) ? popup->childAt(at) : popup;
                const QPoint local = under->mapFrom(popup, at);
                QMouseEvent move(QEvent::MouseMove, local, popup->mapToGlobal(at), Qt::NoButton, {}, {});
                QApplication::sendEvent(under, &move);
                previewed = shown();
                // The return skips the Escape below. If no colour made a difference, Escape closes
                // the popup even when one was to be picked, and the expectation after the click
                // reports it.
                if (previewed != before && pick) return QTest::mouseClick(under, Qt::LeftButton, {}, local);
            }
            QTest::keyClick(popup, Qt::Key_Escape);
        });
        button->click();
        settle();
        EXPECT_NE(previewed, before);
        return previewed;
    }

    DEViewInfo viewInfo()
    {
        DEViewInfo info{};
        DEProcessMessage(view(), get_view_info, &info);
        return info;
    }
};

} // namespace

// ---------------------------------------------------------------------------------------------- all of them

TEST_F(Palettes, AllFitASmallWindowAndOutliveTheDocument)
{
    select({point(2)});
    for (const auto& [id, entry] : palette_entries) EXPECT_FALSE(static_cast<QDockWidget*>(open(id))->isFloating());
    // With all six palettes docked, the main window must still be able to shrink below this
    // height.
    EXPECT_LT(mainWindow()->minimumSizeHint().height(), 720);
    const auto* calculator = deqt::widgetOf(host.palette(expression_palette))->findChild<QScrollArea*>();
    // The scroll area may not ask for less height than its content needs, or the calculator could
    // be squeezed until parts of it are out of sight.
    EXPECT_GE(calculator->minimumSizeHint().height(), calculator->widget()->minimumSizeHint().height());

    command(L"file_close_menu");
    ASSERT_FALSE(document());
    for (const auto& [id, entry] : palette_entries) {
        for (const QWidget* control : open(id)->findChildren<QWidget*>())
            if (qobject_cast<const QAbstractButton*>(control) || qobject_cast<const QSlider*>(control)) {
                // Without a document there is nothing to act on, so the controls must be disabled.
                // Names beginning with "qt_" are those of Qt's own parts, such as the buttons in a
                // dock's title.
                EXPECT_TRUE(!control->isEnabled() || control->objectName().startsWith("qt_"))
                    << control->objectName().toStdString();
            }
    }
    command(L"file_new_menu");
    EXPECT_TRUE(child(open(view_palette), "checkBoxShowHidden")->isEnabled());
}

TEST_F(Palettes, TheWheelScrollsAndChangesNothing)
{
    select({point(2)});
    int controls = 0;
    for (const auto& [id, entry] : palette_entries) {
        QList<QWidget*> turned = open(id)->findChildren<QWidget*>();
        // Only sliders and combo boxes change their value with the wheel by default, so the rest
        // is dropped.
        turned.removeIf([](QWidget* any) { return !qobject_cast<QSlider*>(any) && !qobject_cast<QComboBox*>(any); });
        for (QWidget* control : turned) {
            const QPointF middle = control->rect().center();
            // An angle of -120 is one notch of an ordinary wheel, turned towards the user.
            QWheelEvent notch(middle, control->mapToGlobal(middle), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
            QApplication::sendEvent(control, &notch);
            // Disabled controls would ignore the wheel anyway. Counting the enabled ones shows
            // below that at least four were really put to the test.
            controls += control->isEnabled();
        }
    }
    settle();
    EXPECT_GE(controls, 4);
    EXPECT_EQ(undoSteps(), 0);
}

TEST_F(Palettes, AFloatingPaletteIsNoHigherThanItNeedsToBe)
{
    auto* dock = static_cast<QDockWidget*>(open(animation_palette));
    // With the help out of the way the docked palette gets far more height than it needs. The next
    // check makes sure of that, as otherwise floating could not show any shrinking.
    open(help_window)->hide();
    settle();
    ASSERT_GT(dock->height(), 2 * dock->sizeHint().height());
    dock->setFloating(true);
    EXPECT_EQ(dock->height(), dock->sizeHint().height());

    // A window of somebody else may have no centre beside which a palette stands.
    auto* main = static_cast<QMainWindow*>(mainWindow());
    // takeCentralWidget() hands the widget over to the caller, so it has to be put back at the end
    // for the window to own it again.
    QWidget* centre = main->takeCentralWidget();
    dock->setFloating(false);
    settle();
    EXPECT_TRUE(dock->isVisible());
    main->setCentralWidget(centre);
}

TEST_F(Palettes, AFloatingOneKeepsTheKeysOnlyForItsFields)
{
    auto* dock = static_cast<QDockWidget*>(open(coordinates_palette));
    dock->setFloating(true);
    settle();
    auto* field = child<QLineEdit>(dock, "coordinatesEditX");
    const auto activateAt = [&](const QWidget* clicked) {
        // The pointer is moved before the window is activated, as it would be with a real click,
        // so the palette can tell a field from a button by what lies beneath.
        QCursor::setPos(clicked->mapToGlobal(clicked->rect().center()));
        dock->activateWindow();
    };
    // The second round starts from what the first left behind, with the keys having just come back
    // from a field.
    for (int round = 0; round < 2; ++round) {
        const QSignalSpy changes(qApp, &QGuiApplication::focusWindowChanged);
        activateAt(child(dock, "coordinatesButtonNew"));
        // The main window is active before the click too. Only a second change of focus proves
        // that the palette got the keys and gave them back.
        EXPECT_TRUE(QTest::qWaitFor([&] { return changes.size() > 1 && mainWindow()->isActiveWindow(); }, patience));
        activateAt(field);
        EXPECT_TRUE(QTest::qWaitForWindowActive(dock, patience));
        settle();
        // Asked again once events have been handled, since the palette might take the keys and
        // pass them on a moment later.
        EXPECT_TRUE(dock->isActiveWindow());
        field->setFocus();
        // Return ends the typing, and with it the palette's claim to the keys: they go back to the
        // main window and there to the drawing.
        QTest::keyClicks(field, "2\r");
        EXPECT_TRUE(QTest::qWaitForWindowActive(mainWindow(), patience));
        settle();
        EXPECT_TRUE(area()->hasFocus());
    }
}

TEST_F(Palettes, AnObjectOutlivesItsWidget)
{
    // A palette of its own, so that deleting its widget leaves the one of the host alone.
    sDEObject* palette = DECreateObject(view_palette, app(), host.mainWindow());
    delete deqt::widgetOf(palette);
    // With the widget gone, each of these messages must be turned down with -1 instead of reaching
    // for it.
    for (auto message : {refresh_window, show_window, hide_window})
        EXPECT_EQ(DEProcessMessage(palette, message, nullptr), -1);
    DEDestroyObject(palette);
}

TEST_F(Palettes, HelpFollowsTheTool)
{
    QWidget* help = open(help_window);
    const QString before = child<QTextBrowser>(help)->toPlainText();
    tell(activate_tool, named(L"segment_by_two_points3"));
    settle();
    EXPECT_EQ(child<QLabel>(help, "title")->text(), "Segment");
    EXPECT_FALSE(child<QLabel>(help, "icon")->pixmap().isNull());
    EXPECT_NE(child<QTextBrowser>(help)->toPlainText(), before);
    command(L"file_close_menu");
    EXPECT_EQ(child<QTextBrowser>(help)->toPlainText(), "");
    // The emptied text keeps its place: it still takes more than half of the palette's height.
    EXPECT_GT(child<QTextBrowser>(help)->height(), help->height() / 2);
    // The help is open, so its entry closes it. Were the key bound to two actions, Qt would call
    // it ambiguous and trigger neither, and the help would stay.
    QTest::keyClick(mainWindow(), Qt::Key_F1); // its entry stands in two menus
    EXPECT_FALSE(help->isVisible());
}

// ---------------------------------------------------------------------------------------------- styles

TEST_F(Palettes, AStyleIsOneStepAndOnlyWhatWasTouchedChanges)
{
    QWidget* box = open(style_box);
    select({point(0)});
    // A point has no surface style, so that group is disabled while only a point is selected.
    EXPECT_FALSE(child<QWidget>(box, "surfaceStyleSelect")->isEnabled());
    click(box, "cube_point_style_menu");
    EXPECT_EQ(attribute(point(0), point_style), "cube_point_style");
    EXPECT_EQ(undoSteps(), 1);

    select({point(0), point(1)});
    // The first point is now a cube and the second is not, so no button may claim to be the style
    // of both.
    for (const QAbstractButton* button : child<QWidget>(box, "pointStyleSelect")->findChildren<QAbstractButton*>())
        EXPECT_FALSE(button->isChecked());
    // While the handle is held the new size can already be read from the objects, but the count of
    // steps is still that of the click before. The release adds one, however many positions were
    // passed.
    drag(child<QSlider>(box, "pointSizeSelect"), {3, 4}, [&] {
        EXPECT_EQ(attribute(point(1), point_size), "very_large_point_size");
        EXPECT_EQ(undoSteps(), 1);
    });
    EXPECT_EQ(undoSteps(), 2);
    EXPECT_EQ(attribute(point(1), point_size), "very_large_point_size");
    // The styles still differ: a change of size must not write the rest of what the box shows into
    // both points.
    EXPECT_EQ(attribute(point(0), point_style), "cube_point_style");
    EXPECT_NE(attribute(point(1), point_style), "cube_point_style");
    EXPECT_EQ(de::documentSetSize(document(), DESelectionSet), 2);

    command(L"edit_undo_menu");
    select({point(1)});
    auto* sizes = child<QSlider>(box, "pointSizeSelect");
    // The undo has brought back the size from before the drag, and the slider has to follow it.
    EXPECT_EQ(sizes->value(), 2);

    // Where objects differ every size can be chosen, also that at which the slider would begin.
    drag(sizes, {4}, [] {});
    select({point(0), point(1)});
    // Two pixels from the left end is the smallest size. One step was left after the undo, the
    // drag to 4 made the second, and this click must make the third, even if the handle already
    // stood there.
    QTest::mouseClick(sizes, Qt::LeftButton, {}, {2, sizes->height() / 2});
    EXPECT_EQ(undoSteps(), 3);
    const std::string smallest = attribute(point(0), point_size);
    EXPECT_EQ(attribute(point(1), point_size), smallest);
    EXPECT_NE(smallest, "very_large_point_size");
}

TEST_F(Palettes, AColourIsPreviewedAndKeptOnlyWhenPicked)
{
    QWidget *box = open(style_box), *views = open(view_palette);
    select({point(0)});
    // Each button comes with a way to read its colour. For the point the comma has the drawing
    // repainted first and then yields the attribute.
    const std::pair<QAbstractButton*, std::function<std::string()>> cases[] = {
        {child(box, "pointColorButton"), [&] { return area()->repaint(), attribute(point(0), point_color); }},
        {child(views, "buttonBackgroundColor"), [&] { return attribute(view(), background_color); }}};
    for (const auto& [button, shown] : cases) {
        const std::string before = shown();
        const int steps = undoSteps();
        // Escape must bring the old colour back and leave no step. The second round, with a click,
        // keeps the colour at the price of one.
        hoverColor(button, false, shown);
        EXPECT_EQ(shown(), before);
        EXPECT_EQ(undoSteps(), steps);
        const std::string picked = hoverColor(button, true, shown);
        EXPECT_EQ(shown(), picked);
        EXPECT_EQ(undoSteps(), steps + 1);
    }
}

TEST_F(Palettes, APreviewLeavesNoTraceOnWhatHangsAtThePointer)
{
    QWidget* box = open(style_box);
    select({point(0)});
    for (const wchar_t* entry : {L"edit_copy_menu", L"edit_paste_menu"}) command(entry);
    // The pasted point is the newest and so the last one. The two assertions after it make sure
    // that it is not the original and that it still hangs at the pointer.
    sDEObject* copy = de::membersOf(document(), point3).back();
    ASSERT_NE(copy, point(0));
    ASSERT_TRUE(de::hasState(copy, DENoSerialize));
    const auto shown = [&] { return area()->repaint(), attribute(copy, point_color); };
    const std::string before = shown();
    hoverColor(child(box, "pointColorButton"), false, shown);
    // The copy must be the same object as before, not a new one in its place, before its colour is
    // compared.
    ASSERT_EQ(de::membersOf(document(), point3).back(), copy);
    EXPECT_EQ(shown(), before);
    EXPECT_FALSE(de::hasState(copy, DENoSerialize)) << "it was put down";
}

TEST_F(Palettes, LocksAndHiddenPartsShowAMixedSelection)
{
    QWidget* box = open(style_box);
    // The second value is the state after a first click. A new point is not locked but does show
    // its hidden parts, so the same click leads to opposite states.
    for (const auto& [name, clicked] :
         {std::pair("lockedCheck", Qt::Checked), std::pair("renderHiddenPartsCheck", Qt::Unchecked)}) {
        SCOPED_TRACE(name);
        const int steps = undoSteps();
        select({point(0)});
        click(box, name);
        EXPECT_EQ(child<QCheckBox>(box, name)->checkState(), clicked);
        EXPECT_EQ(undoSteps(), steps + 1);
        // Only the first point was changed, so the two now differ and the box shows neither yes
        // nor no. The next click on it sets both, whichever way the first one went.
        select({point(0), point(1)});
        EXPECT_EQ(child<QCheckBox>(box, name)->checkState(), Qt::PartiallyChecked);
        click(box, name);
        EXPECT_EQ(child<QCheckBox>(box, name)->checkState(), Qt::Checked);
    }
    EXPECT_TRUE(de::hasState(point(1), DELocked));
}

TEST_F(Palettes, TheStyleBoxFollowsEveryStep)
{
    QWidget* box = open(style_box);
    select({point(0)});
    // Set directly and not by way of the palette. The mark that follows closes the change into a
    // step, which is then undone, and the box must follow both times.
    de::setState(point(0), DELocked);
    tell(mark_document_recovery_state);
    settle();
    EXPECT_TRUE(child(box, "lockedCheck")->isChecked());

    DEDocumentStackInfo oneStep{DEUndoStack, 1};
    tell(operate_document_stack, &oneStep);
    settle();
    EXPECT_FALSE(child(box, "lockedCheck")->isChecked());
}

TEST_F(Palettes, FontsOfLabelsChangePartByPart)
{
    QWidget* box = open(style_box);
    // The attributes hold bare pointers to these names, so the strings have to live longer than
    // the messages that carry them.
    std::wstring families[] = {L"Rare Antiqua", L"Courier"};
    de::Objects labels;
    for (int i : {0, 1}) {
        select({point(i)});
        // Typing a letter while a point is selected names it, and the name brings the label the
        // test needs.
        QTest::keyClicks(area(), i ? "B" : "A");
        QTest::keyClick(area(), Qt::Key_Return);
        labels.push_back(de::getNameLabel(point(i)));
        ASSERT_TRUE(labels.back());
        // The labels differ in each part: 10 points and style 1 for the first, 18 points and style
        // 2 for the second.
        DEGraphicAttributesInfo font{.mask = DELabelFont, .font = {families[i].data(), 10 + 8 * i, 1 + i}};
        DEProcessMessage(labels.back(), set_graphic_attributes_info, &font);
    }
    tell(mark_document_recovery_state);
    const auto fontOf = [&](int i) {
        DEGraphicAttributesInfo info;
        DEProcessMessage(labels[i], get_graphic_attributes_info, &info);
        return std::tuple(std::wstring(info.font.family), info.font.pointSize, info.font.style);
    };

    select({labels[0]});
    EXPECT_EQ(child<QComboBox>(box, "fontFamilyCombo")->currentText(), "Rare Antiqua");
    select(labels);
    // The colour goes to both labels through the same kind of attributes as the font. The checks
    // after it show that neither font was touched.
    hoverColor(child(box, "labelColorButton"), true, [&] { return attribute(labels[0], label_color); });
    EXPECT_EQ(fontOf(0), std::tuple(families[0], 10, 1));
    EXPECT_EQ(fontOf(1), std::tuple(families[1], 18, 2));
    // Bold is bit 1 of the style: the first label has it and stays at 1, the second goes from 2 to
    // 3.
    click(box, "boldButton");
    choose(child<QComboBox>(box, "fontSizeCombo"), 5);
    // Size and weight were set for both, but the families still differ, so only the part that was
    // chosen is written.
    EXPECT_EQ(fontOf(0), std::tuple(families[0], 24, 1));
    EXPECT_EQ(fontOf(1), std::tuple(families[1], 24, 3));
}

// ---------------------------------------------------------------------------------------------- view

TEST_F(Palettes, EveryChangeOfTheViewIsOneStep)
{
    QWidget* palette = open(view_palette);
    auto* projections = child<QComboBox>(palette);
    EXPECT_GT(projections->count(), 15);
    auto* rotation = child<QSlider>(palette);
    const int still = rotation->value();
    // The turning can be followed while the handle is held, yet no step is made until it is let
    // go.
    drag(rotation, {still + 1, still + 2}, [&] { EXPECT_EQ(undoSteps(), 0); });
    EXPECT_EQ(undoSteps(), 1);
    rotation->triggerAction(QSlider::SliderPageStepSub); // a click beside the handle
    EXPECT_EQ(undoSteps(), 2);
    // Turned back before the steps are counted afresh, so the projections below start from the
    // usual view.
    rotation->setValue(still);

    const int steps = undoSteps();
    click(palette, "checkBoxShowLocked");
    EXPECT_TRUE(viewInfo().values.showLocked);
    EXPECT_EQ(undoSteps(), steps + 1);
    for (int i = 0; i < projections->count(); ++i) {
        choose(projections, i);
        settle();
        // After events have been handled the list shows what it read back from the view. A
        // projection the palette cannot recognise again would jump to another entry here.
        EXPECT_EQ(projections->currentIndex(), i) << projections->itemText(i).toStdString();
        // findText() gives the first match, so two entries with the same name would fail at the
        // second.
        EXPECT_EQ(projections->findText(projections->itemText(i)), i);
    }
    // One step for the check box and one for each projection: with 16 entries, 17 more than
    // before.
    EXPECT_EQ(undoSteps(), steps + 1 + projections->count());
}

TEST_F(Palettes, ClosingEndsWhatAPaletteBeganButMovingItDoesNot)
{
    QWidget *views = open(view_palette), *replay = open(replay_construction_palette);
    click(views, "checkBoxShowHidden");
    click(replay, "pushButtonReplayConstruction_EnterMode");
    // Two numbers tell whether the palettes' work still stands: 2 layers while hidden objects are
    // shown, otherwise 1, and whether the replay is on.
    const auto state = [&] {
        DEReplayConstructionInfo info{};
        tell(get_document_replay_construction_info, &info);
        return std::pair(viewInfo().attributes.nLayers, info.active);
    };
    for (QWidget* dock : {views, replay}) static_cast<QDockWidget*>(dock)->setFloating(true);
    // Floating a palette or hiding the main window also hides or moves widgets, but neither counts
    // as closing a palette.
    mainWindow()->hide();
    mainWindow()->show();
    settle();
    EXPECT_EQ(state(), std::pair(2, 1));
    sDEObject* left = document();
    // Another document is current when the palettes close, one by its menu entry and one by its
    // own close. What they had begun in the document left behind must end as well.
    command(L"file_new_menu");
    command(L"view_view_palette_menu");
    replay->close();
    DEProcessMessage(left, activate_document, nullptr);
    EXPECT_EQ(document(), left);
    EXPECT_EQ(state(), std::pair(1, 0));
}

// ---------------------------------------------------------------------------------------------- animation, replay

TEST_F(Palettes, APointGetsItsSpeedAndRuns)
{
    QWidget* palette = open(animation_palette);
    auto* slider = child<QSlider>(palette);
    select({point(0)});
    // The first point cannot be animated, the third one can.
    EXPECT_FALSE(slider->isEnabled());
    select({point(2)});
    // A handle let near the middle catches at zero: position 1 becomes 0, so the point is left
    // without a speed.
    drag(slider, {5, 1}, [&] { EXPECT_EQ(slider->value(), 0); });
    std::wstring answer;
    // Set up before the click, because the message box holds up the program until it is answered.
    answerDialog([&](QWidget* box) {
        answer = static_cast<QMessageBox*>(box)->text().toStdWString();
        box->close();
    });
    click(palette, "pushButtonStartAnimation");
    EXPECT_EQ(answer, host.text(L"no_speed_string"));
    EXPECT_FALSE(child(palette, "pushButtonStopAnimation")->isVisible());
    const int steps = undoSteps();
    // Crossing from one direction to the other is still a single step. The last position, 7, reads
    // as 1.75 cm/s.
    drag(slider, {-8, 7}, [] {});
    EXPECT_EQ(child<QLabel>(palette, "labelSpeedValue")->text(), "1.75 cm/s");
    EXPECT_EQ(undoSteps(), steps + 1);

    const auto x = [&] {
        double place[3];
        DEProcessMessage(point(2), get_affine_double_coordinates, place);
        return place[0];
    };
    const double start = x();
    click(palette, "pushButtonStartAnimation");
    // Waits for the point to move by a visible amount, not for a fixed time, so slow machines do
    // not fail.
    EXPECT_TRUE(QTest::qWaitFor([&] { return std::abs(x() - start) > 0.01; }, patience));
    click(palette, "pushButtonStopAnimation");

    select({point(2)});
    click(palette, "checkBoxObjectAnimationFrozenState");
    DEAnimationData data{};
    tell(get_selection_animation_data, &data);
    // Freezing a point stops its animation but keeps the speed for later.
    EXPECT_EQ(std::pair(data.animated, data.speed), std::pair(0, 1.75));
}

TEST_F(Palettes, AReplayStepsAndCutsOff)
{
    QWidget* palette = open(replay_construction_palette);
    const QString button = "pushButtonReplayConstruction_";
    auto* slider = child<QSlider>(palette);
    click(palette, button + "EnterMode");
    // The second half of a double click meets the button that has come in place of the first.
    auto* quit = child(palette, button + "QuitMode");
    // Only the second press and its release are sent, as the first click has already swapped the
    // buttons. If they counted, the mode would end as soon as it began.
    for (const QEvent::Type half : {QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease}) {
        QMouseEvent event(half, {5, 5}, quit->mapToGlobal(QPointF(5, 5)), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(quit, &event);
    }
    EXPECT_TRUE(quit->isVisible());
    EXPECT_FALSE(child(palette, button + "Previous")->isEnabled());
    click(palette, button + "Last");
    // The construction has four steps. At the last there is nothing behind to cut off, so Truncate
    // is disabled.
    EXPECT_EQ(slider->value(), 4);
    EXPECT_FALSE(child(palette, button + "Truncate")->isEnabled());
    // From 1 the Next button leads to step 2, and walking through the replay leaves the undo stack
    // alone.
    drag(slider, {2, 1}, [] {});
    click(palette, button + "Next");
    EXPECT_EQ(undoSteps(), 0);

    click(palette, button + "Truncate");
    // Cut after step 2, the construction keeps its first two points and loses the third and the
    // segment. That is one step, and it also ends the replay.
    EXPECT_EQ(de::membersOf(document(), point3).size(), 2u);
    EXPECT_TRUE(de::membersOf(document(), subline3).empty());
    EXPECT_EQ(undoSteps(), 1);
    EXPECT_TRUE(child(palette, button + "EnterMode")->isVisible());
}

// ---------------------------------------------------------------------------------------------- coordinates

TEST_F(Palettes, CoordinatesAreShownTypedAndUndone)
{
    QWidget* palette = open(coordinates_palette);
    const auto fields = palette->findChildren<QLineEdit*>();
    const auto shown = [&] {
        return (fields[0]->text() + " " + fields[1]->text() + " " + fields[2]->text()).toStdString();
    };
    // Selecting everything first makes the keys replace the old text instead of adding to it.
    const auto type = [&](const char* text) {
        fields[0]->setFocus();
        fields[0]->selectAll();
        QTest::keyClicks(fields[0], text);
    };
    const auto* button = child<QAbstractButton>(palette, "coordinatesButtonNew");
    // The first is a proper number but too large. The others are no plain numbers, a division by
    // zero among them, and only for those does the button ask for a number without a unit.
    for (const char* wrong : {"1001", "x", "2cm", "1/", "1/0"}) {
        type(wrong);
        EXPECT_FALSE(button->isEnabled()) << wrong;
        EXPECT_EQ(button->text().contains("without a unit"), wrong != std::string("1001")) << wrong;
    }
    // 50 is accepted, but the button warns that the point would not be seen.
    type("50");
    EXPECT_EQ(button->text(), "New Point – outside the picture");
    type("2");
    EXPECT_EQ(button->text(), "New Point");
    // A click that brings the keys replaces the number, the next one sets the caret in it.
    const auto clickInto = [&](QLineEdit* field) {
        QTest::mouseClick(field, Qt::LeftButton, {}, {field->width() - 12, field->height() / 2});
        settle();
    };
    clickInto(fields[2]);
    QTest::keyClicks(fields[2], "25");
    EXPECT_EQ(fields[2]->text(), "25");
    // Without the pause the next click would count as the second half of a double click.
    QTest::qWait(QApplication::doubleClickInterval());
    clickInto(fields[2]);
    QTest::keyClick(fields[2], Qt::Key_Backspace);
    // With the caret set, Backspace takes one digit of "25". Had the click selected the whole
    // number again, nothing would be left.
    EXPECT_EQ(fields[2]->text().size(), 1);
    // A double and a triple click both have to leave the whole number selected, so that the 0
    // replaces it.
    for (const bool isTriple : {true, false}) {
        QTest::mouseDClick(fields[2], Qt::LeftButton);
        if (isTriple) clickInto(fields[2]);
        QTest::keyClicks(fields[2], "0");
        EXPECT_EQ(fields[2]->text(), "0") << isTriple;
    }

    type("2*3");
    QTest::keyClick(fields[0], Qt::Key_Tab);
    QTest::keyClicks(QApplication::focusWidget(), "1/3");
    // A refresh in the middle of typing must not overwrite what has been entered but not yet
    // confirmed.
    host.refreshSoon();
    settle();
    QTest::keyClick(fields[1], Qt::Key_Return);
    settle();
    EXPECT_EQ(de::membersOf(document(), point3).size(), 4u);
    EXPECT_EQ(shown(), "0 0 0") << "the next point";
    select({point(3)});
    // The fields work out what was typed, 2*3 and 1/3, and show two decimals at most.
    EXPECT_EQ(shown(), "6 0.33 0");
    type("2");
    click(palette, "coordinatesButtonCommit");
    double place[3] = {};
    DEProcessMessage(point(3), get_affine_double_coordinates, place);
    EXPECT_EQ(std::to_array(place), (std::array{2., 1. / 3, 0.})) << "what was not touched is not rounded";

    select({point(0)});
    EXPECT_EQ(shown(), "1 2 3");
    type("-10.5");
    click(palette, "coordinatesButtonCommit");
    // The new point and the two commits make three steps.
    EXPECT_EQ(undoSteps(), 3);
    fields[0]->setFocus();
    // The key must undo the last step of the document and not the typing in the field, although
    // the field has the focus.
    QTest::keyClick(fields[0], Qt::Key_Z, Qt::ControlModifier);
    select({point(0)});
    EXPECT_EQ(shown(), "1 2 3");

    std::ranges::copy(std::array{1., 2., 0.9983}, place);
    DEProcessMessage(point(0), set_affine_double_coordinates, place);
    DEProcessTasks(0);
    EXPECT_EQ(shown(), "1 2 1");
    // Nothing was typed this time, so the button takes the numbers as they are shown: 0.9983 reads
    // as 1 and becomes 1. Above, a typed x left the other two at their exact values.
    click(palette, "coordinatesButtonCommit");
    DEProcessMessage(point(0), get_affine_double_coordinates, place);
    EXPECT_EQ(place[2], 1) << "as it was shown";

    std::ranges::copy(std::array{7., 8., 9.}, place);
    select({point(0)});
    // The point is moved past the palette, and the fields have to follow once the waiting tasks
    // have run.
    EXPECT_EQ(DEProcessMessage(point(0), set_affine_double_coordinates, place), 1);
    DEProcessTasks(0);
    EXPECT_EQ(shown(), "7 8 9");
    select({point(0), point(1)});
    // Two points have no common place, so the three fields are empty and only the blanks between
    // them remain.
    EXPECT_EQ(shown(), "  ");
    EXPECT_FALSE(fields[0]->isEnabled());
}
