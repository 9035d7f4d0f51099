// Menu bar, context menus, colours and the tool bar.

#include "ground/color-picker.h"
#include "support/window-user.h"

#include <QLineEdit>
#include <QMenuBar>
#include <QSpinBox>
#include <QToolButton>

using namespace names;

namespace {

// Plays a user at the menu bar, the context menus, the colour picker and the tool bar, then checks
// what reached the document. The fixture's helpers open a menu from the bar, read an object's
// looks by message and find a tool group's button with its list. Menus and dialogs that interrupt
// an action are answered by a callback, which has to be handed over before the click or key that
// brings them up. The palette test at the centre needs no window and checks plain geometry.
class Menus : public WindowUser {
  protected:
    // Returns once the menu is on screen, so callers can click its entries right away. The menu
    // stays open: the caller has to choose an entry or close it. The name must belong to an entry
    // of the bar that has a submenu.
    QMenu* open(const QString& name)
    {
        auto* bar = mainWindow()->findChild<QMenuBar*>();
        QAction* action = entry(bar, name);
        mouse(QTest::MouseClick, bar, bar->actionGeometry(action).center());
        EXPECT_TRUE(waitFor([&] { return action->menu()->isVisible(); }));
        return action->menu();
    }
    static DEGraphicAttributesInfo looksOf(sDEObject* object)
    {
        DEGraphicAttributesInfo info;
        DEProcessMessage(object, get_graphic_attributes_info, &info);
        return info;
    }
    QToolButton* group(const QString& name) { return mainWindow()->findChild<QToolButton*>(name); }
    // The list is looked up as a child of the group's button, so it can be asked for while it is
    // closed.
    QMenu* listOf(const QString& name) { return group(name)->findChild<QMenu*>(); }
};

TEST_F(Menus, AnEntryThatWasSeenGreyKeepsItsShortcut)
{
    QMenu* edit = open("edit_menu");
    EXPECT_FALSE(entry(edit, "edit_undo_menu")->isEnabled());
    QTest::keyClick(edit, Qt::Key_Escape);
    key(Qt::Key_Escape);

    const size_t before = de::membersOf(document(), point3).size();
    makePoint({2, 2, 0});
    useTool(L"arrow_tool");
    // Qt ignores the shortcut of a disabled action. Undo was grey when the menu was last shown, so
    // this key works only if the action has been enabled since, without the menu being opened
    // again.
    key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(de::membersOf(document(), point3).size(), before);
    choose(open("edit_menu"), "edit_redo_menu");
    EXPECT_EQ(de::membersOf(document(), point3).size(), before + 1);
}

TEST_F(Menus, ACommandMayReplaceTheMenuThatItCameFrom)
{
    // A guarded pointer, because the menu is expected to be deleted while the test still refers to
    // it.
    const QPointer<QMenu> file = open("file_menu");
    choose(file, "file_new_menu"); // the list of windows grows
    settle();
    EXPECT_EQ(host.documents().all().size(), 2u);
    // The comma runs the pending events on each try before looking at the pointer, which gives a
    // delayed deletion the chance to happen.
    EXPECT_TRUE(waitFor([&] { return settle(), file.isNull(); }));
    // Qt triggers neither action when two in the same context share a key sequence. A leftover of
    // the replaced menu would therefore keep this key from closing the document.
    key(Qt::Key_W, Qt::ControlModifier);
    EXPECT_EQ(host.documents().all().size(), 1u) << "no other action has the same keys";
}

TEST_F(Menus, APageIsChosenByItsNumber)
{
    // Two pages added to the one that a new document has make three, the maximum expected in the
    // dialog below.
    for (int i = 0; i < 2; ++i) command(L"document_insert_empty_page_menu");
    const auto active = [&] {
        DEPageInfo info{};
        DEProcessMessage(de::askObject(document(), get_active_page), get_page_info, &info);
        return info.number;
    };
    // Prepares the reply first and opens the dialog afterwards. The reply checks that the box
    // starts at the active page, enters the wanted number and ends with the given key: Return goes
    // to the page, Escape leaves the active one as it was.
    const auto answer = [&](int wanted, Qt::Key key) {
        answerDialog([=, this](QWidget* dialog) {
            auto* number = dialog->findChild<QSpinBox*>();
            EXPECT_EQ(number->value(), active());
            EXPECT_EQ(number->maximum(), 3);
            number->setValue(wanted);
            QTest::keyClick(dialog, key);
        });
        choose(open("document_menu"), "document_goto_page_menu");
        settle();
    };
    answer(1, Qt::Key_Return);
    EXPECT_EQ(active(), 1);
    answer(2, Qt::Key_Escape);
    EXPECT_EQ(active(), 1);
}

TEST_F(Menus, TheContextMenuPreviewsAColourAndSetsIt)
{
    sDEObject* point = makePoint({2, 2, 0});
    useTool(L"arrow_tool");
    sDEObject* const before = looksOf(point).pointColor;
    sDEObject* chosen = nullptr;
    // Moves to a place 30 pixels above the centre and then to the centre, so that the picker sees
    // the pointer travel. The point must wear the colour under the pointer already, before any
    // click.
    const auto hoverColour = [&](QMenu* menu) {
        auto* picker = qobject_cast<deqt::ColorPicker*>(choose(menu, "style_point_color_menu"));
        mouse(QTest::MouseMove, picker, picker->rect().center() - QPoint(0, 30));
        mouse(QTest::MouseMove, picker, picker->rect().center());
        chosen = picker->selectedColor();
        EXPECT_EQ(looksOf(point).pointColor, chosen);
        return picker;
    };
    // First round: the picker and the menu are hidden without a click, so the preview has to be
    // taken back.
    answerMenu([&](QMenu* menu) {
        hoverColour(menu)->hide();
        menu->hide();
    });
    click(spotOf({2, 2, 0}), Qt::RightButton);
    // Without a colour that differs from the old one, the comparisons that follow would prove
    // nothing.
    ASSERT_TRUE(chosen && chosen != before);
    EXPECT_EQ(looksOf(point).pointColor, before);

    answerMenu([&](QMenu* menu) {
        QMenu* picker = hoverColour(menu);
        mouse(QTest::MouseClick, picker, picker->rect().center());
    });
    // The second round opens the menu by key, which brings no click position along, so the pointer
    // itself is put on the point.
    QCursor::setPos(area()->mapToGlobal(spotOf({2, 2, 0})));
    key(Qt::Key_Menu);
    EXPECT_EQ(looksOf(point).pointColor, chosen);
    // One undo has to bring back the first colour, so the previews may not leave steps of their
    // own on top of the change.
    command(L"edit_undo_menu");
    EXPECT_EQ(looksOf(point).pointColor, before);
}

TEST_F(Menus, WhileATextIsEditedTheEditMenuIsAboutTheText)
{
    command(L"normal_text_view_menu");
    click(area()->rect().center());
    type("one two");
    sDEObject* box = selection().at(0);
    // Asks whichever widget has the focus on behalf of the view through Qt's input method query,
    // so the test needn't know the editor's class.
    const auto selected = [&] { return area()->focusProxy()->inputMethodQuery(Qt::ImCurrentSelection).toString(); };
    const auto pick = [&](const QString& name) {
        QMenu* edit = open("edit_menu");
        EXPECT_TRUE(entry(edit, name)->isEnabled()) << name.toStdString();
        choose(edit, name);
        settle();
    };
    EXPECT_FALSE(entry(open("edit_menu"), "edit_cut_menu")->isEnabled()) << "nothing is selected";
    key(Qt::Key_Escape);
    pick("select_all_menu");
    EXPECT_EQ(selected(), "one two");
    // The order matters, as each entry must be enabled when its turn comes. Delete empties the
    // text and paste brings it back from the copy; cut empties it again and undo restores it. The
    // last step selects everything, so "one two" must be there whole.
    for (const char* command : {"edit_copy_menu", "edit_delete_menu", "edit_paste_menu", "select_all_menu",
                                "edit_cut_menu", "edit_undo_menu", "select_all_menu"})
        pick(command);
    EXPECT_EQ(selected(), "one two");
    // The box is still the selected object, so delete and cut took the text and not the box.
    EXPECT_EQ(selection(), de::Objects{box});
}

TEST_F(Menus, TheFontOfALabelIsChosenFromAList)
{
    sDEObject* point = makePoint({2, 2, 0});
    type("A");
    useTool(L"arrow_tool");
    sDEObject* label = de::getNameLabel(point);
    answerMenu([&](QMenu* menu) {
        QMenu* sizes = choose(choose(menu, "style_label_font_menu"), "style_label_font_size_menu");
        // Exactly one size is ticked, the one in use. The entry clicked next is the seventh, which
        // stands for 36 points.
        EXPECT_EQ(std::ranges::count_if(sizes->actions(), &QAction::isChecked), 1);
        mouse(QTest::MouseClick, sizes, sizes->actionGeometry(sizes->actions()[6]).center());
    });
    click(spotOfName(point) + QPoint(8, -12), Qt::RightButton);
    EXPECT_EQ(looksOf(label).font.pointSize, 36);
}

TEST(ColorCells, LieInRowsAndBridgeTheirGaps)
{
    const deqt::PaletteGeometry grid = deqt::rectangularPalette(16, 5, 10);
    // The numbers fit cells of 10 with one pixel between and around them: 5 * 11 + 1 = 56 wide
    // and, for four rows, 4 * 11 + 1 = 45 high. The point (16, 16) lies in the second column of
    // the second row, hence 1 * 5 + 1 = 6. At x = 11 there is a gap, which still gives a cell,
    // while (30, 40) would be index 17 of 16 cells and gives -1.
    EXPECT_EQ(grid.size, QSize(56, 45));
    EXPECT_EQ(grid.pick({16, 16}), 6);
    EXPECT_NE(grid.pick({11, 5}), -1);
    EXPECT_EQ(grid.pick({30, 40}), -1);

    const deqt::PaletteGeometry comb = deqt::hexagonalPalette(20, 3, 8);
    std::map<int, int> rows;
    for (size_t i = 0; i < comb.cells.size(); ++i) {
        const QRect cell = comb.cells[i].boundingRect();
        EXPECT_TRUE(QRect({}, comb.size).contains(cell));
        EXPECT_EQ(comb.pick(cell.center()), int(i));
        // Dividing the top by 13 numbers the rows. Nineteen cells form a hexagon with three to a
        // side, 3 + 4 + 5 + 4 + 3; the twentieth stands apart in row 6, with row 5 left empty.
        ++rows[cell.top() / 13];
    }
    EXPECT_EQ(rows, (std::map<int, int>{{0, 3}, {1, 4}, {2, 5}, {3, 4}, {4, 3}, {6, 1}}));
}

TEST_F(Menus, AToolIsChosenByItsButtonOrFromItsList)
{
    const QPoint face(10, 10);
    group("lines_toolset")->click();
    QApplication::processEvents();
    EXPECT_EQ(activeTool(), named(L"segment_by_two_points3"));
    EXPECT_TRUE(group("lines_toolset")->isChecked());
    EXPECT_FALSE(group("pointer_toolset")->isChecked());

    mouse(QTest::MouseClick, group("lines_toolset"), face);
    ASSERT_TRUE(listOf("lines_toolset")->isVisible()) << "the button that is on opens its list at once";
    choose(listOf("lines_toolset"), "ray_by_two_points3");
    EXPECT_EQ(activeTool(), named(L"ray_by_two_points3"));
    EXPECT_EQ(group("lines_toolset")->toolTip(), deqt::textNamed("ray_by_two_points3_string"));

    mouse(QTest::MousePress, group("points_toolset"), face);
    ASSERT_TRUE(waitFor([&] { return listOf("points_toolset")->isVisible(); })) << "any other when it is held";
    mouse(QTest::MouseRelease, group("points_toolset"), face);
    // While one list is open, moving onto another group's button swaps the lists, and the left
    // arrow then goes on to the neighbour's. Escape closes the list without touching the active
    // tool.
    mouse(QTest::MouseMove, group("planes_toolset"), face);
    EXPECT_FALSE(listOf("points_toolset")->isVisible());
    ASSERT_TRUE(listOf("planes_toolset")->isVisible());
    QTest::keyClick(listOf("planes_toolset"), Qt::Key_Left);
    ASSERT_TRUE(listOf("lines_toolset")->isVisible());
    QTest::keyClick(listOf("lines_toolset"), Qt::Key_Escape);
    EXPECT_EQ(activeTool(), named(L"ray_by_two_points3"));

    key(Qt::Key_Escape);
    EXPECT_TRUE(group("pointer_toolset")->isChecked()) << "the bar follows the document";
    EXPECT_FALSE(group("lines_toolset")->isChecked());

    // The pointer group is on again, so a single click opens its list. Leaving for the lines
    // afterwards shows which tool the group remembers.
    mouse(QTest::MouseClick, group("pointer_toolset"), face);
    choose(listOf("pointer_toolset"), "redefinition_tool");
    key(Qt::Key_Escape);
    group("lines_toolset")->click();
    EXPECT_EQ(group("pointer_toolset")->toolTip(), deqt::textNamed("arrow_tool_string")) << "Escape chose the arrow";
}

TEST_F(Menus, AClickOutsideAnOpenListReachesTheView)
{
    makePoint({2, 2, 0});
    const size_t before = all(point3).size();
    mouse(QTest::MouseClick, group("points_toolset"), {10, 10});
    ASSERT_TRUE(listOf("points_toolset")->isVisible());
    // This one click has to do two things: close the list and place a point in the view.
    click(spotOf({2, -2, 0}));
    EXPECT_FALSE(listOf("points_toolset")->isVisible());
    EXPECT_EQ(all(point3).size(), before + 1);

    for (int times = 0; times < 2; ++times) mouse(QTest::MouseClick, group("points_toolset"), {10, 10});
    EXPECT_FALSE(listOf("points_toolset")->isVisible()) << "the button closes its list";
}

TEST_F(Menus, ADoubleClickOutsideAnOpenListSelectsANumber)
{
    useTool(L"free_expression_tool");
    click(boxOf(activeView()).topLeft().toPoint() + QPoint(100, 100));
    type("45");
    key(Qt::Key_Return);
    useTool(L"arrow_tool");
    mouse(QTest::MouseClick, group("pointer_toolset"), {10, 10});
    ASSERT_TRUE(listOf("pointer_toolset")->isVisible());
    // The list is still open here, so the double click must close it and also arrive in the view
    // as a double click, which opens the number's editor with all of it selected.
    mouse(QTest::MouseDClick, area(), inLabel(all(glabel).back(), 8));
    settle();
    const auto* editor = qobject_cast<QLineEdit*>(area()->focusProxy());
    ASSERT_TRUE(editor);
    EXPECT_EQ(editor->selectedText(), "45");
}

TEST_F(Menus, ArrowKeysStepThroughTheTools)
{
    // Each step starts from the tool that the step before left. Left and Right change the group
    // and wrap round from the arrow to the text tool; Up and Down move within a group and wrap
    // too, from the segment to the polar line.
    const std::pair<Qt::Key, const wchar_t*> steps[] = {{Qt::Key_Left, L"text_tool"},
                                                        {Qt::Key_Right, L"arrow_tool"},
                                                        {Qt::Key_Right, L"free_point_in_space3"},
                                                        {Qt::Key_Right, L"segment_by_two_points3"},
                                                        {Qt::Key_Down, L"line_by_two_points3"},
                                                        {Qt::Key_Up, L"segment_by_two_points3"},
                                                        {Qt::Key_Up, L"polar_line_by_point_and_conic3"}};
    for (const auto& [arrow, tool] : steps) {
        key(arrow);
        EXPECT_EQ(deqt::nameOf(activeTool()).toStdWString(), tool);
    }
}

TEST_F(Menus, TheToolBarHasAMenuOfItsOwn)
{
    bool opened = false;
    answerMenu([&](QMenu* menu) {
        // Stays false if no menu appears or the entry is missing, which the check after the click
        // would show.
        opened = entry(menu, "toolbar_customize_menu");
        menu->hide();
    });
    mouse(QTest::MouseClick, group("lines_toolset"), {10, 10}, Qt::RightButton);
    EXPECT_TRUE(opened);
    EXPECT_EQ(activeTool(), named(L"arrow_tool"));
}

} // namespace
