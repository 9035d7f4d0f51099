/*
 * Opens the history window of a document and checks its text, options, mouse handling and
 * printout. The fixture gives the menu command once at construction, and giving it again closes
 * the window. Changes to the figure reach the history with a repaint, so the tests call copied()
 * before they compare text or ask spotInHistory() for a place to click.
 */
#include "desk.h"

#include "history/history-panel.h"

#include <QCheckBox>
#include <QClipboard>
#include <QMenu>
#include <QPrinter>
#include <QProcess>
#include <QScrollBar>
#include <QTemporaryDir>

using namespace deqt;
using namespace names;

namespace {

struct History : Desk {
    History() { command(L"document_history_window_menu"); }

    DocumentHistory* panel() { return static_cast<DocumentHistory*>(mainWindow()->findChild<QWidget*>("history")); }
    // The object is found by its name alone and the cast is unchecked, so a name must belong to a
    // view of this type.
    static DocumentHistoryView* viewIn(QWidget* parent, const char* name = "history_view")
    {
        return static_cast<DocumentHistoryView*>(parent->findChild<QWidget*>(name));
    }
    DocumentHistoryView* view() { return viewIn(panel()); }
    // Brings the history up to date before copying, and replaces what was on the clipboard. Some
    // tests need just the update and drop the text.
    QString copied()
    {
        area()->repaint();
        settle();
        panel()->slotCopy();
        return QApplication::clipboard()->text();
    }
};

TEST_F(History, FollowsTheFigureAndItsUndo)
{
    const QString empty = copied();
    EXPECT_TRUE(empty.startsWith("- ground plane\n- origin\n")) << empty.toStdString();
    buildDistance();
    EXPECT_TRUE(copied().contains("from the point A to the point B"));
    // Nothing is left to refresh right after copied().
    EXPECT_EQ(panel()->refresh(), 0);
    while (undoSteps()) command(L"edit_undo_menu");
    EXPECT_EQ(copied(), empty);
    command(L"document_history_window_menu");
    EXPECT_FALSE(panel()->isVisible());
}

TEST_F(History, AnOptionIsAStepOfItsOwn)
{
    buildDistance();
    const int steps = undoSteps();
    click(view(), {view()->width() - 5, view()->height() - 5}, Qt::RightButton);
    auto* menu = panel()->findChild<QMenu*>("doc_history_menu");
    ASSERT_TRUE(menu);
    // The action is addressed by its place in the menu, so a new entry above it breaks this test.
    // Triggering it unchecks it and sets hiddenFilter to 1.
    EXPECT_TRUE(menu->actions()[2]->isChecked());
    menu->actions()[2]->trigger();
    menu->close();
    EXPECT_EQ(view()->getHistoryValues().hiddenFilter, 1);
    EXPECT_EQ(undoSteps(), steps + 1);
    command(L"edit_undo_menu");
    // The check box follows the undone option only after this update.
    copied();
    EXPECT_TRUE(panel()->findChild<QCheckBox*>("history_show_hidden")->isChecked());
}

TEST_F(History, NamesStandForTheirObjects)
{
    buildDistance();
    DEHistoryValues large = view()->getHistoryValues();
    // Large type makes the history taller than its window, so that there is something to scroll.
    large.font.pointSize = 36;
    view()->setHistoryValues(large);
    copied();
    auto* bar = panel()->findChild<QScrollBar*>();
    sDEObject* segment = all(subline3).back();
    const QPoint place = spotInHistory(view(), segment, DEHistoryEntry);
    bar->setValue(place.y() - 20);
    ASSERT_GT(bar->value(), 100);

    // Spots are counted from the top of the whole history, the mouse from the top of the view.
    // With a spot at 400 and the bar at 380, the pointer goes to 20. The bar is read back because
    // it may stop short of the value it was given.
    mouse(QTest::MouseMove, view(), place - QPoint(0, bar->value()));
    EXPECT_TRUE(de::hasState(segment, DEHighlighted));
    click(view(), place - QPoint(0, bar->value()));
    EXPECT_EQ(selection(), de::Objects{segment});
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(view(), &leave);
    EXPECT_FALSE(de::hasState(segment, DEHighlighted));
}

TEST_F(History, AValueGoesIntoTheTextThatIsBeingWritten)
{
    buildDistance();
    command(L"normal_text_view_menu");
    click(rectOf(activeView()).topLeft() + QPoint(200, 120));
    type("AB is ");
    copied();
    // While a text is being written, a click on an entry inserts its value at the caret, and
    // typing goes on behind it.
    click(view(), spotInHistory(view(), all(real).back(), DEHistoryEntry));
    type(" long");
    key(Qt::Key_Escape);
    sDEObject* words = DEGetAttributeElement(all(tview).back(), in_text, 0);
    EXPECT_EQ(de::elementsOf(words, in_objects), de::Objects{all(real).back()});
    QString markup;
    TKTextSerialize(de::getTextHandle(words), DEOutStreamToQString(markup));
    EXPECT_TRUE(markup.contains("</zvobject> long")) << markup.toStdString();
}

TEST_F(History, AltListsWhatAnInputWasBuiltFrom)
{
    buildDistance();
    copied();
    sDEObject* ground = all(plane3).front();
    click(view(), spotInHistory(view(), all(point3).back(), DEHistoryParent), Qt::LeftButton, Qt::AltModifier);
    // The guarded pointer turns null when the popup is deleted, which is how the test sees that
    // choosing an entry closes it.
    const QPointer popup = viewIn(view(), "history_parents");
    ASSERT_TRUE(popup && popup->isVisible());
    click(popup, spotInHistory(popup, ground, DEHistoryEntry));
    EXPECT_EQ(selection(), de::Objects{ground});
    EXPECT_FALSE(popup);

    click(view(), spotInHistory(view(), all(point3).back(), DEHistoryParent), Qt::LeftButton, Qt::AltModifier);
    // The popup is open again here and must not outlive the document whose objects it lists.
    DEDestroyObject(document());
    settle();
    EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST_F(History, ADocumentGetsOneOnce)
{
    DocumentHistoryView other;
    DEDestroyObject(view()->history());
    EXPECT_EQ(panel()->refresh(), 0);
    view()->repaint();
    const size_t references = all(ref).size();
    // A second view that takes the document, lets go of it and takes it again has to share the
    // existing history: neither a second history nor another reference may appear.
    for (sDEObject* shown : de::Objects{document(), nullptr, document()}) other.setDocument(shown);
    EXPECT_EQ(all(history), de::Objects{view()->history()});
    EXPECT_EQ(all(ref).size(), references);
    EXPECT_EQ(view()->getHistoryValues().font.pointSize, 10);
}

TEST_F(History, IsPrintedOnNumberedPages)
{
    buildDistance();
    DEHistoryValues large = view()->getHistoryValues();
    large.font.pointSize = 48;
    view()->setHistoryValues(large);
    copied();
    const QTemporaryDir folder;
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(folder.filePath("a.pdf"));
    panel()->print(printer);
    QProcess reader;
    reader.start("pdftotext", {printer.outputFileName(), "-"});
    ASSERT_TRUE(reader.waitForFinished(patience));
    // pdftotext ends a page with a form feed, so the empty piece after the last one is skipped. If
    // the program cannot be started, the wait above fails the test.
    const QStringList pages = QString(reader.readAll()).split('\f', Qt::SkipEmptyParts);
    ASSERT_EQ(pages.size(), 2);
    // simplified() joins the lines, since the large type may break between the two words.
    EXPECT_TRUE(pages[0].simplified().contains("ground plane")) << pages[0].toStdString();
    EXPECT_TRUE(pages[1].trimmed().endsWith("2")) << pages[1].toStdString();
}

} // namespace
