// Lessons on what surrounds a figure: its history and replay, pages and views, a second document, pictures, a tool bar
// of one's own, and what the program remembers from one start to the next.

#include "lesson.h"

#include "host/document-file.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QMimeData>

using namespace names;

namespace {

// Drives the running program by mouse and keyboard and reads the results back from the document's
// objects, the widgets on screen and the saved files. The fixture builds a small figure and turns
// screen boxes, page positions and replay state into simple questions. The tests then work through
// long sessions in which each step relies on the state left by the one before. Object pointers
// hold only until the document is closed or the program restarts, so later checks look objects up
// again or use coordinates kept by value.
constexpr de::Vec A{2, -3, 0}, B{3, 2, 0};

class DocumentLesson : public Lesson {
  protected:
    // Two named points, their segment and their distance.
    void buildFigure()
    {
        // The order of creation matters: B comes after A, so newest(point3) gives B, and a replay
        // shows A, B and the segment in that order.
        pickTool("free_point_in_space3");
        for (const auto& [place, name] : {std::pair{A, "A"}, {B, "B"}}) {
            clickAt(place);
            type(name);
        }
        construct("segment_by_two_points3", {A, B});
        construct("distance_between_two_objects3", {A, B});
        // Leaves no construction tool active, so that later clicks select and drag instead of
        // adding to the figure.
        pickTool("arrow_tool");
    }
    double distance()
    {
        // Starting from NAN makes a comparison with EXPECT_NEAR fail if the message leaves the
        // value unset.
        double value = NAN;
        DEProcessMessage(newest(real), get_real_double_value, &value);
        return value;
    }

    void shortcut(Qt::Key pressed, Qt::KeyboardModifiers keys = {})
    {
        // Keys need the main window in front, since a palette or dialog used just before may still
        // have the focus.
        comeToFront();
        key(pressed, keys);
    }
    static void press(const QWidget* parent, const QString& name)
    {
        QAbstractButton* button = child(parent, name);
        // A button may appear or become enabled only after a delay. On a timeout the assertion
        // leaves this helper only; the calling test goes on.
        ASSERT_TRUE(waitFor([&] { return button->isVisible() && button->isEnabled(); })) << name.toStdString();
        mouse(QTest::MouseClick, button, button->rect().center());
    }
    bool isWhollyInSight(sDEObject* box) { return QRectF({}, drawing().pixelSize()).contains(boxOf(box)); }
    bool fillsTheWindow(sDEObject* box)
    {
        const QSizeF window = drawing().pixelSize(), size = boxOf(box).size();
        // One side is enough, as a view of another shape than the window can't fill both: 950 by
        // 500 in a window of 1000 by 600 gives 0.95 and passes.
        return isWhollyInSight(box) && std::max(size.width() / window.width(), size.height() / window.height()) > 0.9;
    }
    QRectF placeOnPage(sDEObject* view)
    {
        // These values are in the units of the page, whereas boxOf gives pixels of the window; the
        // ratio of the two widths converts between them.
        DEViewValues values{};
        DEProcessMessage(view, get_view_values, &values);
        return {values.x, values.y, values.width, values.height};
    }
    qsizetype toolButtons()
    {
        const auto buttons = child<deqt::DocumentToolBar>(area()->parentWidget()->parentWidget())->actions();
        // The projection counts the actions for which isSeparator is false, so gaps between the
        // buttons don't alter the number.
        return std::ranges::count(buttons, false, &QAction::isSeparator);
    }

    deqt::DocumentHistoryView* historyView()
    {
        return static_cast<deqt::DocumentHistoryView*>(child<QWidget>(mainWindow(), "history_view"));
    }
    // The name with which the object's line begins.
    QPoint lineOf(sDEObject* object)
    {
        // Paints at once, so that the place is looked up in the list as it is now and not as it
        // was last drawn.
        historyView()->repaint();
        return spotInHistory(historyView(), object, DEHistoryEntry);
    }
    bool isReplayed(sDEObject* object)
    {
        return DEProcessMessage(document(), replay_construction_rendering_object_filter, object) == 1;
    }
};

TEST_F(DocumentLesson, AButtonOfTheToolBarHoldsWhatWasChosenThere)
{
    // Seven pixels to the right and ten up from the click, which lands inside the number written
    // there.
    const QPoint place = spotOf(B), inNumber = place + QPoint(7, -10);
    pickTool("free_expression_tool");
    click(place);
    type("12");
    key(Qt::Key_Return);
    pickTool("arrow_tool");
    click(inNumber);
    type("5"); // the text tool corrects the number
    EXPECT_EQ(deqt::nameOf(activeTool()), "text_tool");
    key(Qt::Key_Return);
    // A short click, unlike pickTool, which holds the button until its list opens. It must bring
    // back the tool picked from this set, not the text tool that typing has switched on.
    press(mainWindow(), "texts_toolset");
    settle();
    EXPECT_EQ(deqt::nameOf(activeTool()), "free_expression_tool");
    key(Qt::Key_Escape);
}

TEST_F(DocumentLesson, HistoryReplayPagesAndViews)
{
    buildFigure();
    sDEObject *segment = newest(subline3), *pointB = newest(point3), *firstView = activeView();

    // The history takes room from the drawing, so a narrower view shows that the window has been
    // laid out again.
    const double widthAlone = boxOf(firstView).width();
    shortcut(Qt::Key_F7);
    ASSERT_TRUE(waitFor([&] { return boxOf(firstView).width() < widthAlone; }));
    EXPECT_TRUE(fillsTheWindow(firstView));
    mouse(QTest::MouseMove, historyView(), lineOf(segment));
    EXPECT_TRUE(de::hasState(segment, DEHighlighted));
    mouse(QTest::MouseClick, historyView(), lineOf(pointB));
    EXPECT_EQ(selection(), de::Objects{pointB});

    const auto replay = [&](const char* button) {
        press(mainWindow(), QString("pushButtonReplayConstruction_") + button);
    };
    pickMenu("view_replay_construction_palette_menu");
    replay("EnterMode");
    // The first step shows A only, the second adds B, and the segment is still to come.
    replay("Next");
    EXPECT_FALSE(isReplayed(pointB));
    replay("Next");
    EXPECT_TRUE(isReplayed(pointB));
    EXPECT_FALSE(isReplayed(segment));
    replay("Last");
    replay("Start");
    // After "Last" the point B is already shown. Its disappearance has to be awaited first, or the
    // next wait would succeed at once without any playing.
    EXPECT_TRUE(waitFor([&] { return !isReplayed(pointB); })) << "playing begins again after the last step";
    EXPECT_TRUE(waitFor([&] { return isReplayed(pointB); }));
    replay("Stop");
    replay("QuitMode");
    EXPECT_TRUE(isReplayed(segment));

    // The answer is set up before the menu is picked, because the dialog opens during that call.
    answerDialog([](QWidget* dialog) {
        auto* templates = child<QListWidget>(dialog);
        templates->setCurrentRow(templates->count() - 1);
        press(dialog, "buttonOk");
    });
    pickMenu("document_insert_page_menu");
    ASSERT_EQ(all(page).size(), 2u);
    EXPECT_EQ(DEGetAttributeSize(newest(page), views), 4);
    shortcut(Qt::Key_9, Qt::ControlModifier);
    for (const char* arrangement : {"horizontal_pages_layout_menu", "vertical_pages_layout_menu"}) {
        pickMenu(arrangement);
        EXPECT_TRUE(isWhollyInSight(newest(page))) << arrangement;
    }
    // Goes back to the page of firstView, with which the inserted view is compared below.
    shortcut(Qt::Key_PageUp, Qt::ControlModifier);

    answerDialog([](QWidget* dialog) {
        press(dialog, "parallel_top_view_menu");
        press(dialog, "buttonOk");
    });
    pickMenu("document_insert_view_menu");
    shortcut(Qt::Key_9, Qt::ControlModifier);
    sDEObject* topView = newest(gview3);
    const QRectF inserted = placeOnPage(topView);
    // Measured before the drags, since the second one changes the width. A drag of 130 pixels
    // should then move the view by 130 divided by this number.
    const double pixelsPerCentimetre = boxOf(topView).width() / inserted.width();
    click(boxOf(topView).topLeft().toPoint() + QPoint(1, 20)); // by its border
    const QPoint middle = boxOf(topView).center().toPoint();
    drag(middle, middle + QPoint(0, 130));
    EXPECT_NEAR(placeOnPage(topView).y() - inserted.y(), 130 / pixelsPerCentimetre, 0.5);
    // Read after the move, three pixels inside the corner, where the view is taken hold of to
    // resize it.
    const QPoint handle = boxOf(topView).bottomRight().toPoint() - QPoint(3, 3);
    drag(handle, handle + QPoint(40, 40));
    EXPECT_NEAR(placeOnPage(topView).width() - inserted.width(), 40 / pixelsPerCentimetre, 0.3);
    EXPECT_FALSE(placeOnPage(topView).intersects(placeOnPage(firstView)));

    // The new view shows the same figure, and serves to drag it.
    shortcut(Qt::Key_0, Qt::ControlModifier);
    ASSERT_EQ(activeView(), topView);
    finish(B, {2, 1, 0});
    // B now lies at (2, 1, 0) and A still at (2, -3, 0), so the distance is 4; before the drag it
    // was about 5.1. The number is looked up anew, as finish has reopened the document.
    EXPECT_NEAR(distance(), 4, 0.1);
}

TEST_F(DocumentLesson, ASecondDocumentPicturesToolsAndTheNextStart)
{
    buildFigure();
    // The midpoint (2.5, -0.5, 0) lies on the segment and away from both ends, so the click
    // selects the segment and not a point.
    clickAt(0.5 * (A + B));
    shortcut(Qt::Key_C, Qt::ControlModifier);
    shortcut(Qt::Key_N, Qt::ControlModifier);
    ASSERT_EQ(host.documents().all().size(), 2u);
    ASSERT_TRUE(all(subline3).empty());
    shortcut(Qt::Key_V, Qt::ControlModifier);
    clickAt({-1, 2, 0});
    ASSERT_EQ(all(subline3).size(), 1u);
    const de::Objects ends = de::elementsOf(DEGetControllingRelation(newest(subline3)), in_points);
    // Kept as coordinates, because finish below makes the pointers in ends void.
    const de::Vec end = placeOf(ends.at(0));
    // The pasted segment may lie elsewhere but must keep its length, the root of 26 or about 5.1.
    EXPECT_NEAR(length(end - placeOf(ends.at(1))), length(A - B), 0.1);

    const QRectF viewPlace = placeOnPage(activeView());
    const QSizeF viewSize = viewPlace.size();
    const auto copyView = [&] {
        pickMenu("edit_copy_bitmap_low_menu");
        return QImage::fromData(QApplication::clipboard()->mimeData()->data("image/png"));
    };
    const QImage copied = copyView(), exported = picture();
    ASSERT_FALSE(copied.isNull() || exported.isNull());
    EXPECT_NEAR(double(copied.width()) / copied.height(), viewSize.width() / viewSize.height(), 0.01);
    // Width in pixels times 100 over dots per metre gives centimetres: 2480 pixels at 11811 dots
    // per metre make 21, the width of an A4 page.
    EXPECT_NEAR(exported.width() * 100.0 / exported.dotsPerMeterX(), 21, 0.05);
    EXPECT_FALSE(copied.allGray() || exported.allGray());

    shortcut(Qt::Key_T, Qt::ControlModifier);
    click(boxOf(activeView()).topLeft().toPoint() + QPoint(60, 40));
    type("What is seen in the view");
    shortcut(Qt::Key_Escape);
    const QImage withText = copyView();
    ASSERT_EQ(withText.size(), copied.size());
    // Only the top quarter is compared, as the text was put 40 pixels below the upper edge.
    EXPECT_NE(withText.copy(0, 0, withText.width(), withText.height() / 4),
              copied.copy(0, 0, copied.width(), copied.height() / 4));
    shortcut(Qt::Key_Z, Qt::ControlModifier);

    // Four columns of the editor go into the bin.
    const qsizetype allButtons = toolButtons();
    answerDialog([](QWidget* dialog) {
        QWidget* surface = child<QWidget>(dialog, "drawingArea");
        for (int i = 0; i < 4; ++i) {
            // Each round grabs the same spot, so the next column must have moved up into the place
            // of the one thrown away.
            const QPoint head(200, 15), bin = surface->rect().bottomRight() - QPoint(5, 5);
            mouse(QTest::MousePress, surface, head);
            mouse(QTest::MouseMove, surface, bin);
            mouse(QTest::MouseRelease, surface, bin);
        }
        press(dialog, "buttonOk");
    });
    pickMenu("toolbar_customize_menu");
    EXPECT_EQ(toolButtons(), allButtons - 4);
    pickMenu("toolbar_full_menu");
    EXPECT_EQ(toolButtons(), allButtons);
    // Leaves the shortened bar in use, so that it is saved with this document and can be checked
    // after the restart.
    pickMenu("toolbar_custom_menu");

    pickTool("cube_tool");
    pickMenu("document_insert_current_tool_menu");
    const QPoint free = boxOf(activeView()).topLeft().toPoint() + QPoint(100, 80);
    area()->repaint(); // which gives the button its size
    move(free + QPoint(0, 50));
    click(free);
    // A click elsewhere ends the placing, so that the following click presses the new button.
    click(free + QPoint(200, 0));
    click(free + QPoint(8, 0)); // the button begins where it was put down
    EXPECT_EQ(activeTool(), named(L"cube_tool"));

    answerDialog([](QWidget* dialog) {
        child<QListWidget>(dialog, "iconSettings")->setCurrentRow(1);
        press(child<QWidget>(dialog, "mStyleBox"), "diamond_point_style_menu");
        press(dialog, "buttonOk");
    });
    shortcut(Qt::Key_Comma, Qt::ControlModifier);
    EXPECT_TRUE(fillsTheWindow(activeView()));
    finish(end, end + de::Vec{1, -1, 0});

    shortcut(Qt::Key_F3);
    mainWindow()->setGeometry(30, 40, 1000, 640);
    // Waits until the view has been fitted to the smaller window; the limit on the width keeps the
    // earlier, larger layout from passing.
    ASSERT_TRUE(waitFor([&] { return boxOf(activeView()).width() < 720 && fillsTheWindow(activeView()); }));
    bool ended = false;
    host.ended = [&] { ended = true; };
    // Both open documents have unsaved changes, so one answer is set up for each. The button is
    // found by its role, which doesn't depend on the language of its caption.
    for (int document = 0; document < 2; ++document)
        answerDialog([](QWidget* dialog) {
            for (QAbstractButton* button : child<QDialogButtonBox>(dialog)->buttons())
                if (child<QDialogButtonBox>(dialog)->buttonRole(button) == QDialogButtonBox::NoRole)
                    return button->click();
        });
    shortcut(Qt::Key_Q, Qt::ControlModifier);
    ASSERT_TRUE(ended);

    restart();
    EXPECT_EQ(mainWindow()->geometry(), QRect(30, 40, 1000, 640));
    EXPECT_TRUE(stateOf(L"view_view_palette_menu") & DEMenuChecked);
    // A new document starts with the full bar; the shortened one belongs to the saved document and
    // returns only when that is opened below.
    EXPECT_EQ(toolButtons(), allButtons);
    EXPECT_EQ(DEGetAttributeElement(makePoint(A), point_style, 0), named(L"diamond_point_style"));
    pickMenu("file_open_recent_menu_1");
    EXPECT_EQ(all(subline3).size(), 1u);
    EXPECT_EQ(toolButtons(), allButtons - 4);
    EXPECT_TRUE(fillsTheWindow(activeView())) << "it was saved in a larger window";
}

TEST_F(DocumentLesson, SavingInTheMiddleOfAConstructionLeavesItToGoOn)
{
    const auto isChanged = [this] { return DEProcessMessage(document(), is_document_dirty, nullptr) == 1; };
    // Saves the live document, checks that it then counts as unchanged, and reads the file into a
    // separate object to count its members, so the construction in progress isn't replaced.
    const auto memberCount = [&](const QString& name) {
        const QString file = folder.filePath(name);
        EXPECT_TRUE(host.documents().saveTo(document(), file.toStdString()));
        EXPECT_FALSE(isChanged());
        const de::OwnedObject read(zyv::readDocument(app(), file.toStdString()).document);
        return de::membersOf(read.get()).size();
    };
    pickTool("free_point_in_space3");
    clickAt(A);
    const size_t before = memberCount("before.zyv");

    pickTool("triangle_by_three_points3");
    clickAt(B);
    type("B");
    clickAt({-2, 3, 0});
    EXPECT_TRUE(isChanged());
    EXPECT_GT(memberCount("half.zyv"), before) << "the corners are seen";
    clickAt(A);
    EXPECT_TRUE(isChanged());
    // Only B was given a name, so a second label would mean that saving halfway had doubled it.
    EXPECT_EQ(all(glabel).size(), 1u);
    EXPECT_GT(memberCount("whole.zyv"), before);

    // What only shows in a preview isn't saved either.
    pickTool("redefinition_tool");
    clickAt(A);
    // Moves without clicking, so the redefinition is shown but never carried out.
    mouse(QTest::MouseMove, area(), spotOf({0, -3, 0}));
    settle();
    memberCount("preview.zyv");
    const auto figureIn = [this](const QString& name) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        const QByteArray contents = file.readAll();
        return contents.mid(contents.indexOf("<gview3>")); // after the text of the last tip
    };
    // Comparing inside EXPECT_TRUE keeps a failure from printing both files in full.
    EXPECT_TRUE(figureIn("preview.zyv") == figureIn("whole.zyv"));
}

TEST_F(DocumentLesson, AMaximisedWindowComesBackSoAndKeepsItsOtherSize)
{
    // Taken before maximising, since afterwards size() would give the maximised size;
    // normalGeometry() must return this one after the restart.
    const QSize size = mainWindow()->size();
    mainWindow()->showMaximized();
    ASSERT_TRUE(host.closeApplication());
    restart();
    EXPECT_TRUE(mainWindow()->isMaximized());
    EXPECT_EQ(mainWindow()->normalGeometry().size(), size);
}

} // namespace
