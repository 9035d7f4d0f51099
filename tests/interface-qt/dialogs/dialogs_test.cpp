// Settings, templates, views and the tool bar, each opened from its entry in the running program.

#include "ground/resources.h"
#include "support/forms.h"

#include <QLabel>
#include <QListWidget>
#include <QMessageBox>

using namespace names;

namespace {

using Dialogs = FormsTest;

// Runs menu commands that open modal dialogs and checks what each dialog leaves behind in
// settings, styles, pages, views and tool bars. An answer is queued with answerDialog before
// command() is called, because the command returns after its dialog has closed. The queued handler
// then finds the widgets by object name, works them and ends the dialog. Results are read
// afterwards from the host's settings, from named objects of the program or from the document,
// often together with the number of undo steps.
void press(const QWidget* dialog, const char* button)
{
    child(dialog, button)->click();
}

// All that an object of the class would look like, in the open and behind a surface.
std::string looksOfNew(sDEObject* document, int classId)
{
    // The object gets the document as its context but is not inserted into it, so its looks come
    // from the default styles, and the document has the same members afterwards.
    const de::OwnedObject object(DECreateObject(classId, document, nullptr));
    std::ostringstream text;
    for (int modifier : {DENoStyleModifier, DEHiddenStyle}) {
        // Zeroed for each modifier, so a value which the message leaves alone can't be carried
        // over from the pass before.
        DEGraphicAttributesValues is{};
        is.modifier = modifier;
        DEProcessMessage(object.get(), get_graphic_attributes_values, &is);
        text << is.mask << ' ' << is.pointStyle << ' ' << is.pointSize << ' ' << is.curveStyle << ' ' << is.curveRadius
             << ' ' << is.surfaceStyle << ' ' << is.surfaceThickness;
        // The first colour of each list is enough here. The text just has to be equal for equal
        // looks and different for changed ones.
        for (const DEColorList& list : {is.pointColor, is.curveColor1, is.surfaceColor1})
            for (int channel : list.colors[0]) text << ' ' << channel;
        text << '\n';
    }
    return text.str();
}

} // namespace

TEST_F(Dialogs, SettingsAreWrittenAtOkOnly)
{
    // Both calls choose the same entries, so the button alone makes the difference between them.
    const auto edit = [&](const char* button) {
        answerDialog([=](QWidget* dialog) {
            choose(child<QComboBox>(dialog, "comboPrintQuality"), 0);
            choose(child<QComboBox>(dialog, "comboBitmapSize"), 1);
            press(dialog, button);
        });
        command(L"edit_preferences_menu");
    };
    edit("buttonCancel");
    EXPECT_EQ(host.setting(L"print_quality"), L"medium_print_quality");
    // Measured after Cancel. Had Cancel already applied the other size, the picture would be large
    // by now and the comparison after OK would fail.
    const int width = deqt::pictureNamed("arrow_tool_bitmap").width();
    edit("buttonOk");
    EXPECT_EQ(host.setting(L"print_quality"), L"low_print_quality");
    EXPECT_GT(deqt::pictureNamed("arrow_tool_bitmap").width(), width);

    // What can't be stored is not lost in silence.
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/zyv";
    // The folder has to go first, since a file can't be opened for writing where a directory has
    // the same path. With a plain file there, nothing can be stored below that path.
    QDir(folder).removeRecursively();
    QFile inTheWay(folder);
    ASSERT_TRUE(inTheWay.open(QIODevice::WriteOnly));
    edit("buttonCancel");
    // Two answers are queued for one command: the first presses OK in the preferences, the second
    // meets the message which follows from the failed write.
    answerDialog([=](QWidget* dialog) { press(dialog, "buttonOk"); });
    answerDialog([](QWidget* message) {
        EXPECT_TRUE(static_cast<QMessageBox*>(message)->text().endsWith(
            "Not a directory. They hold until you leave the program."));
        message->close();
    });
    command(L"edit_preferences_menu");
    // Frees the path, so that the settings folder can be made there again.
    inTheWay.remove();
}

TEST_F(Dialogs, DefaultStylesChangeAndComeBack)
{
    const auto allLooks = [&] {
        std::string looks;
        // Several classes are joined into one text, so that a change to the defaults of a single
        // one shows in the comparison.
        for (int classId : {point3, line3, subline3, vector3, conic3, plane3, subplane3, quadric3, polynet3})
            looks += looksOfNew(document(), classId);
        return looks;
    };
    const std::string factory = allLooks();
    // OK without a change must not write styles that differ from the factory ones.
    answerDialog([](QWidget* dialog) { press(dialog, "buttonOk"); });
    command(L"edit_preferences_menu");
    EXPECT_EQ(allLooks(), factory);

    answerDialog([](QWidget* dialog) {
        // Both boxes contain buttons with the same object names, so later lookups start from one
        // box and not from the dialog.
        QWidget *open = child<QWidget>(dialog, "mStyleBox"), *hidden = child<QWidget>(dialog, "mHiddenStyleBox");
        auto* classes = child<QListWidget>(dialog, "mIconStyle");
        child<QListWidget>(dialog, "iconSettings")->setCurrentRow(1);
        EXPECT_TRUE(open->isVisible());
        EXPECT_FALSE(child(open, "curveColorButton")->isEnabled());
        EXPECT_FALSE(child(hidden, "boldButton")->isEnabled());
        press(open, "cube_point_style_menu");
        choose(child<QComboBox>(open, "fontFamilyCombo"), 2);
        // Reads one pixel near the top left corner of the second row, beside the picture. It has
        // to be taken once before the row is selected, as there is nothing to compare with later.
        const auto behindPicture = [&] {
            const QPoint corner = classes->visualItemRect(classes->item(1)).topLeft();
            return classes->viewport()->grab({corner + QPoint(6, 4), QSize(1, 1)}).toImage().pixelColor(0, 0);
        };
        const QColor unselected = behindPicture();
        classes->setCurrentRow(1);
        EXPECT_EQ(behindPicture(), unselected) << "a blue picture would vanish in a selected row";
        // The two class lists move together: a row chosen in the open list is chosen in the hidden
        // one as well.
        EXPECT_EQ(child<QListWidget>(dialog, "mIconHiddenStyle")->currentRow(), 1);
        press(hidden, "dot_curve_style_menu");
        // Going back to the first row shows that its edit was kept while another row was being
        // edited.
        classes->setCurrentRow(0);
        EXPECT_TRUE(child(open, "cube_point_style_menu")->isChecked());
        // OK is pressed while a third row is current, so the edits of the two rows before must be
        // written too, not just those of the visible row.
        classes->setCurrentRow(2);
        press(dialog, "buttonOk");
    });
    command(L"edit_preferences_menu");
    const auto familyOf = [&](const wchar_t* style) {
        DEGraphicAttributesInfo info;
        DEProcessMessage(named(style), get_graphic_attributes_info, &info);
        return std::wstring(info.font.family);
    };
    EXPECT_EQ(attribute(named(L"point3_style"), point_style), "cube_point_style");
    EXPECT_EQ(attribute(named(L"line3_hidden_style"), curve_style), "dot_curve_style");
    EXPECT_EQ(familyOf(L"point3_style"), L"Courier");
    // The font was chosen for the first row alone, so the line style must still have the family of
    // its default.
    EXPECT_EQ(familyOf(L"line3_style"), familyOf(L"default_line3_style"));
    EXPECT_NE(allLooks(), factory);

    // Default takes effect on the styles together with OK, and the looks must then equal the very
    // first text, character for character.
    answerDialog([](QWidget* dialog) {
        press(dialog, "buttonDefault");
        press(dialog, "buttonOk");
    });
    command(L"edit_preferences_menu");
    EXPECT_EQ(allLooks(), factory);
}

TEST_F(Dialogs, APageComesFromATemplateWhichIsOfferedAgain)
{
    answerDialog([](QWidget* dialog) {
        auto* list = child<QListWidget>(dialog);
        // Walks through the templates to see that each has a picture, and so ends with the last
        // one selected. That is the row which the next dialog must start with.
        for (int row = 0; row < list->count(); ++row) {
            list->setCurrentRow(row);
            EXPECT_FALSE(child<QLabel>(dialog, "pixmapLabel")->pixmap().isNull());
        }
        press(dialog, "buttonOk");
    });
    command(L"document_insert_page_menu");
    answerDialog([](QWidget* dialog) {
        EXPECT_EQ(child<QListWidget>(dialog)->currentRow(), child<QListWidget>(dialog)->count() - 1);
        press(dialog, "buttonCancel");
    });
    command(L"document_insert_page_menu");
    // Three pages were there and one was added. The cancelled dialog adds neither a page nor an
    // undo step.
    EXPECT_EQ(de::membersOf(document(), page).size(), 4u);
    EXPECT_EQ(undoSteps(), 1);
}

TEST_F(Dialogs, ADoubleClickInsertsAView)
{
    answerDialog([](QWidget* dialog) {
        EXPECT_TRUE(child(dialog, "central_medium_view_menu")->isChecked());
        // A button that can be checked stands for a view and needs an icon. Others, such as OK,
        // pass by the first half of the condition.
        for (const QAbstractButton* button : dialog->findChildren<QAbstractButton*>())
            EXPECT_TRUE(!button->isCheckable() || !button->icon().isNull()) << button->objectName().toStdString();
        // No OK is pressed: the double click has to choose the view and accept the dialog at once,
        // or the command would not return.
        QTest::mouseDClick(child(dialog, "parallel_cavalier_45_05_view_menu"), Qt::LeftButton);
    });
    command(L"document_insert_view_menu");
    // A new view is the last of its kind, hence back(). Its lens shows which entry was taken, and
    // the setting keeps that entry for the next time.
    EXPECT_EQ(attribute(de::membersOf(document(), gview3).back(), optics), "parallel_cavalier_45_05_lens");
    EXPECT_EQ(host.setting(L"default_view"), L"parallel_cavalier_45_05_view_menu");
    EXPECT_EQ(undoSteps(), 1);
}

TEST_F(Dialogs, ANewToolBarLeavesRoomForWhatRedoBringsBack)
{
    command(L"document_duplicate_page_menu");
    // Counted with the copy in place. Undo must give one page less, and redo must reach this
    // number again although a tool bar was made in between.
    const size_t pages = de::membersOf(document(), page).size();
    command(L"edit_undo_menu");
    ASSERT_EQ(de::membersOf(document(), page).size(), pages - 1);
    answerDialog([&](QWidget* dialog) { press(dialog, "buttonOk"); });
    command(L"toolbar_customize_menu");
    command(L"edit_redo_menu");
    EXPECT_EQ(de::membersOf(document(), page).size(), pages);
}

TEST_F(Dialogs, LargeToolPicturesLeaveRoomForTheButtonsOnTheScreen)
{
    // On this large screen it takes the largest pictures, and a long help even there.
    de::setSettingsStringValue(app(), L"app_settings/bitmaps_size", L"128");
    std::wstring help;
    // A thousand times 13 characters give a help of 13,000, far more than fits beside the picture.
    for (int i = 0; i < 1000; ++i) help += L"Drag a tool. ";
    de::setStringValue(app(), L"toolbar_configuration_dialog_help_string", help.c_str());
    answerDialog([](QWidget* dialog) {
        const QWidget* picture = child<QWidget>(dialog, "drawingArea");
        const QWidget* buttons = child<QWidget>(dialog, "layoutDialogButtons");
        EXPECT_GT(picture->height(), picture->parentWidget()->height()) << "it scrolls";
        EXPECT_TRUE(dialog->screen()->availableGeometry().contains(dialog->frameGeometry()));
        // The lower edge of the scrolled area is mapped into the dialog, as its own coordinates
        // start at its own corner. The position of the buttons counts from their parent, so the
        // comparison holds while that is the dialog.
        EXPECT_LT(picture->parentWidget()->mapTo(dialog, picture->parentWidget()->rect().bottomLeft()).y(),
                  buttons->y());
        EXPECT_TRUE(dialog->rect().contains(buttons->geometry()));
        press(dialog, "buttonCancel");
    });
    command(L"toolbar_customize_menu");
}

TEST_F(Dialogs, AnEditedToolBarIsSavedWithTheDocument)
{
    const auto sets = [&](const wchar_t* bar) { return de::elementsOf(named(bar), toolsets); };
    // Escape comes between the move and the release, so it has to end the drag and not the dialog.
    // The release that follows must then drop nothing.
    const auto dragFirstColumnAway = [](QWidget* dialog, bool escape) {
        QWidget* surface = child<QWidget>(dialog, "drawingArea");
        const QPoint away(surface->width() - 5, surface->height() - 5);
        QTest::mousePress(surface, Qt::LeftButton, {}, {25, 15});
        QTest::mouseMove(surface, away);
        if (escape) QTest::keyClick(dialog, Qt::Key_Escape);
        QTest::mouseRelease(surface, Qt::LeftButton, {}, away);
    };
    answerDialog([&](QWidget* dialog) {
        dragFirstColumnAway(dialog, true);
        EXPECT_TRUE(dialog->isVisible());
        // Restore is enabled by a change. It stays disabled after the cancelled drag and becomes
        // enabled after the completed one.
        EXPECT_FALSE(child(dialog, "buttonRestore")->isEnabled());
        dragFirstColumnAway(dialog, false);
        EXPECT_TRUE(child(dialog, "buttonRestore")->isEnabled());
        press(dialog, "buttonOk");
    });
    command(L"toolbar_customize_menu");

    // A step and its undo don't make the new tool bar count as saved.
    select({point(2)});
    command(L"edit_delete_menu");
    command(L"edit_undo_menu");
    // Undoing the deletion goes back to the state after the tool bar was edited, which has not
    // been saved, so the document is still dirty.
    EXPECT_EQ(tell(is_document_dirty), 1);

    const QTemporaryDir folder;
    const std::filesystem::path file = folder.filePath("tools.zyv").toStdString();
    ASSERT_TRUE(host.documents().saveTo(document(), file));
    // Closed before it is opened again, so that the tool bar examined below was read from the file
    // and is not the one in memory.
    command(L"file_close_menu");
    host.documents().open(file);
    // The bar of the program serves as the measure: the edited one has lost a column against it,
    // and after Reset both must have the same number again.
    EXPECT_LT(sets(L"embedded_toolbar").size(), sets(L"3d_geometry_toolbar").size());
    EXPECT_EQ(DEGetAttributeElement(sets(L"embedded_toolbar").at(0), tools, 0), named(L"arrow_tool"));

    answerDialog([](QWidget* dialog) {
        press(dialog, "buttonReset");
        press(dialog, "buttonOk");
    });
    command(L"toolbar_customize_menu");
    EXPECT_EQ(sets(L"embedded_toolbar").size(), sets(L"3d_geometry_toolbar").size());
}
