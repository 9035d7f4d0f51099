// Windows among each other: their places, the workspace, closing, and what they all share.

#include "support/window-user.h"
#include "windows/system-clipboard.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QDockWidget>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMessageBox>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTextBrowser>
#include <QToolBar>

using namespace names;

namespace {

// Checks how document windows, palettes and the main window behave together: which document
// becomes active, where windows are placed, and what closing, saving and reopening keep. Most
// steps send a message to an object or act on its Qt widget, let pending events run with settle,
// and then read the result from the other side. The later tests cover what the windows share:
// links, translated texts and the clipboard. Several of them change application-wide state, so the
// order of setting up, acting and restoring matters.
class Windows : public WindowUser {
  protected:
    static sDEObject* windowOf(sDEObject* document) { return de::askObject(document, get_document_window); }
    // The parent of the document's widget is the frame inside the workspace; that is what gets
    // closed, moved and maximized.
    static QWidget* frameOf(sDEObject* document) { return deqt::widgetOf(windowOf(document))->parentWidget(); }
    static DEWindowInfo infoOf(sDEObject* window)
    {
        DEWindowInfo info{};
        DEProcessMessage(window, get_window_info, &info);
        return info;
    }
};

TEST_F(Windows, AClosedWindowEndsItsDocumentAndTheNextTakesItsPlace)
{
    sDEObject* first = document();
    host.documents().create();
    settle();
    makePoint({2, 2, 0});
    EXPECT_TRUE(mainWindow()->isWindowModified());
    // Guarded, so that the test can see the frame being deleted after it has been closed.
    const QPointer<QWidget> frame = frameOf(document());
    ASSERT_TRUE(frame->isMaximized());

    // Closing the question without a choice counts as cancelling, so the modified document stays
    // and close() returns false.
    answerDialog([&](QWidget* question) {
        EXPECT_FALSE(frameOf(first)->close()) << "nothing closes under a dialog";
        question->close();
    });
    EXPECT_FALSE(frame->close());
    // No discards the changes, and only then may the frame close and be deleted.
    answerDialog([](QWidget* question) { static_cast<QMessageBox*>(question)->button(QMessageBox::No)->click(); });
    EXPECT_TRUE(frame->close());
    ASSERT_TRUE(waitFor([&] { return frame.isNull(); }));
    settle();
    EXPECT_EQ(de::membersOf(app(), names::document), de::Objects{first});
    EXPECT_EQ(document(), first);
    EXPECT_TRUE(frameOf(first)->isMaximized());
    EXPECT_TRUE(area()->hasFocus());
    EXPECT_TRUE(mainWindow()->windowTitle().contains(QString::fromStdWString(host.documents().nameOf(first))));
    EXPECT_FALSE(mainWindow()->isWindowModified());

    // With several left, the one before comes back, not the oldest.
    sDEObject* second = host.documents().create();
    host.documents().create();
    settle();
    host.documents().close(document());
    settle();
    EXPECT_EQ(document(), second);
}

TEST_F(Windows, TheClickThatBringsADocumentToTheFrontDoesNothingElse)
{
    sDEObject* first = document();
    QWidget* firstArea = area();
    // With the point tool active, a click that got through to the view would create a point and
    // make the document dirty, which is what the checks below look for.
    useTool(L"free_point_in_space3");
    sDEObject* second = host.documents().create();
    int strips = DETileWindowsHorizontally;
    DEProcessMessage(host.mainWindow(), layout_workspace, &strips);
    settle();
    // QRect's bottom is the last row inside: a frame at y = 0 that is 300 high has its bottom at
    // 299. One more pixel gives the top of the strip below.
    EXPECT_EQ(frameOf(first)->geometry().bottomLeft() + QPoint(0, 1), frameOf(second)->pos());
    EXPECT_EQ(frameOf(first)->width(), frameOf(first)->parentWidget()->width());
    ASSERT_EQ(document(), second);

    const QPoint place = firstArea->rect().center() + QPoint(30, 30);
    mouse(QTest::MouseMove, firstArea, place);
    // The first click only brings the document to the front and leaves it unmodified; the next
    // one, on the front window, does make a point.
    mouse(QTest::MouseClick, firstArea, place);
    settle();
    EXPECT_EQ(document(), first);
    EXPECT_EQ(DEProcessMessage(first, is_document_dirty, nullptr), 0);
    click(place + QPoint(1, 0));
    EXPECT_EQ(DEProcessMessage(first, is_document_dirty, nullptr), 1);

    command(L"window_cascade_menu");
    // The position lies far outside the workspace. The window has to be brought back so that its
    // whole frame fits inside.
    DEWindowInfo farAway{5000, 5000, 400, 300, DEWindowNormal, 0, 0};
    DEProcessMessage(first, set_window_info, &farAway);
    for (sDEObject* one : {first, second})
        EXPECT_TRUE(frameOf(one)->parentWidget()->rect().contains(frameOf(one)->geometry()));
}

TEST_F(Windows, CommandsDoNotGoToADocumentThatWasMinimized)
{
    sDEObject* first = document();
    host.documents().create();
    settle();
    QMdiArea* workspace = mainWindow()->findChild<QMdiArea*>();
    QMdiSubWindow* second = workspace->activeSubWindow();
    second->showMinimized();
    settle();
    EXPECT_EQ(document(), first);
    EXPECT_NE(workspace->activeSubWindow(), second);

    QWidget* last = frameOf(first);
    // With both windows minimized there is no active document, and commands that need one turn
    // grey.
    last->showMinimized();
    settle();
    EXPECT_FALSE(document());
    EXPECT_TRUE(stateOf(L"file_save_menu") & DEMenuGrayed);
    host.documents().create();
    settle();
    EXPECT_TRUE(document());
    // Closes the new document. The minimized ones must not step in for it, so there is again no
    // active document until one is restored.
    command(L"file_close_menu");
    settle();
    EXPECT_FALSE(document());
    last->showNormal();
    settle();
    EXPECT_EQ(document(), first);

    // Tiling also restores minimized windows, so the second takes part again.
    int arrangement = DETileWindows;
    DEProcessMessage(host.mainWindow(), layout_workspace, &arrangement);
    EXPECT_FALSE(second->isMinimized());
}

TEST_F(Windows, ADocumentKeepsItsScrollingAndItsToolBar)
{
    command(L"document_scale_2_1_menu");
    drawing().scrollTo({120, 300});
    int shown = 0;
    DEProcessMessage(document(), set_toolbar_visibility, &shown);
    const QTemporaryDir folder;
    // Qt reads [*] in a window title as the place of the modified mark. A file name containing it
    // has to be escaped to appear as written.
    const std::string file = folder.filePath("a[*]b.zyv").toStdString();
    ASSERT_TRUE(host.documents().saveTo(document(), file));
    // Closing and reopening makes sure that the scrolling and the tool bar's state come from the
    // file and not from the live window.
    host.documents().close(document());
    host.documents().open(file);
    settle();
    EXPECT_EQ(drawing().offset(), QPoint(120, 300));
    EXPECT_TRUE(mainWindow()->findChild<QToolBar*>("document-toolbar")->isHidden());
    // The native window's title is the text after Qt has handled the placeholder, whereas
    // windowTitle() would return it raw.
    EXPECT_TRUE(mainWindow()->windowHandle()->title().contains("[a[*]b.zyv]"));
}

TEST_F(Windows, PlacesComeBackDockedAndOnTheScreen)
{
    sDEObject* palette = host.palette(style_box);
    auto* dock = static_cast<QDockWidget*>(deqt::widgetOf(palette));
    EXPECT_TRUE(dock->isHidden() && !dock->isFloating());
    DEWindowInfo left{0, 0, 0, 0, DEWindowDockedLeft, 0, 0}, loose{50, 50, 300, 400, DEWindowNormal, 1, 0};
    DEProcessMessage(palette, set_window_info, &left);
    settle();
    DEProcessMessage(palette, save_window_info, app());
    // Spoils the place after it was saved: the palette now floats and is hidden, so only loading
    // can dock and show it again.
    DEProcessMessage(palette, set_window_info, &loose);
    EXPECT_TRUE(dock->isHidden() && dock->isFloating());
    DEProcessMessage(palette, load_window_info, app());
    EXPECT_EQ(infoOf(palette).state, DEWindowDockedLeft);
    EXPECT_TRUE(dock->isVisible());

    // Writes a place that no screen can hold. Loading keeps the width of 900, cuts the height to
    // the screen and pushes the window to the right edge: on a screen 1920 wide, x becomes 1920 -
    // 900 = 1020. The minimized state isn't taken over, so the window comes back as normal.
    deqt::WindowSaveInfo({9000, 9000, 900, 9000, DEWindowMinimized, 0, 0}, L"app_settings/application_window", app());
    DEProcessMessage(host.mainWindow(), load_window_info, app());
    const QRect screen = mainWindow()->screen()->availableGeometry();
    EXPECT_EQ(mainWindow()->frameGeometry(), QRect(screen.width() - 900, 0, 900, screen.height()));
    EXPECT_EQ(infoOf(host.mainWindow()).state, DEWindowNormal);

    // A window that hangs over the edge keeps its size.
    mainWindow()->move(-40, 0);
    settle();
    DEProcessMessage(host.mainWindow(), save_window_info, app());
    DEProcessMessage(host.mainWindow(), load_window_info, app());
    EXPECT_EQ(mainWindow()->frameGeometry(), QRect(0, 0, 900, screen.height()));
}

TEST_F(Windows, ABareViewerHasNoToolsAndNoScrollBars)
{
    // Set before the document is created, because the limitation decides how the new window is
    // built.
    de::setSettingsIntValue(app(), L"default_app_settings/plugin_limitation", 1);
    QWidget* viewer = deqt::widgetOf(windowOf(host.documents().create()));
    settle();
    EXPECT_EQ(viewer->findChild<QToolBar*>(), nullptr);
    // The view fills the whole viewer, which leaves no room for scroll bars.
    EXPECT_EQ(area()->size(), viewer->size());
    EXPECT_FALSE(area()->acceptDrops());
}

TEST_F(Windows, ASplashScreenStaysUntilItIsClosed)
{
    // Created on the heap because closing the splash screen deletes it. The second one can live on
    // the stack, as it is refused with -1 while another is attached.
    const QPointer<QWidget> splash = new QWidget;
    QWidget second;
    EXPECT_EQ(DEProcessMessage(host.mainWindow(), attach_splash_screen, splash), 1);
    EXPECT_EQ(DEProcessMessage(host.mainWindow(), attach_splash_screen, &second), -1);
    DEProcessMessage(host.mainWindow(), close_splash_screen, nullptr);
    EXPECT_TRUE(splash.isNull());
}

TEST_F(Windows, LinksStartNoProgramsAndOpenNoFiles)
{
    // A result of 0 means that the link was not opened. The list mixes other schemes with a bare
    // path and an empty text, and each string is a copy, so that data() gives a writable buffer.
    for (std::wstring link : {L"file:///bin/sh", L"/etc/passwd", L"smb://host/share", L"javascript:x()", L""})
        EXPECT_EQ(DEProcessClassMessage(application_window, open_url_in_default_browser, link.data()), 0);
}

TEST_F(Windows, LinksOpenAsTheyAreUsuallyWritten)
{
    QTextBrowser browser;
    const char* const schemes[] = {"http", "https", "mailto"};
    // Qt now passes these schemes to the browser's setSource instead of starting a program, and
    // source() tells which address arrived. A link without a scheme gets one: http for the www
    // form, mailto for the mail address.
    for (const char* scheme : schemes) QDesktopServices::setUrlHandler(scheme, &browser, "setSource");
    for (auto [link, address] : {std::pair<std::wstring, const char*>{L"www.a.org/b?c=1", "http://www.a.org/b?c=1"},
                                 {L"https://a.org", "https://a.org"},
                                 {L"somebody@a.org", "mailto:somebody@a.org"}}) {
        EXPECT_EQ(DEProcessClassMessage(application_window, open_url_in_default_browser, link.data()), 1);
        EXPECT_EQ(browser.source().toString().toStdString(), address);
    }
    // The handlers are global to the application and refer to the local browser, so they have to
    // go before it does.
    for (const char* scheme : schemes) QDesktopServices::unsetUrlHandler(scheme);
}

TEST_F(Windows, QtsOwnTextsAreThoseOfTheLanguage)
{
    de::setStringValue(app(), L"cancel_button_string", L"Annuler");
    // The button box takes its caption from Qt's own translation lookup, so the changed string
    // shows up without a restart. A name with no string comes back unchanged.
    EXPECT_EQ(QDialogButtonBox(QDialogButtonBox::Cancel).buttons()[0]->text(), "Annuler");
    EXPECT_EQ(QObject::tr("cancel_button_string"), "Annuler");
    EXPECT_EQ(QObject::tr("no_such_string"), "no_such_string");
}

TEST_F(Windows, TheClipboardOffersEveryFormAndYieldsToOtherPrograms)
{
    sDEObject* board = named(L"clipboard");
    for (DEClipboardItem item :
         {DEClipboardItem{DEClipboardText, "a <zvobject index=0>𝔸</zvobject><sup>-2n</sup><sub>1</sub>"},
          {DEClipboardLayout, "<page/>"},
          {DEClipboardFigure, "<figure/>"}})
        DEProcessMessage(board, set_clipboard_data, &item);
    // Flushing hands the three collected forms to the system clipboard, where the checks below
    // read them as another program would.
    DEProcessMessage(board, flush_clipboard, nullptr);
    settle();
    // A late notice about the board's own data must not make it drop what it offers.
    emit QApplication::clipboard()->dataChanged(); // some desktops tell of it late
    const QMimeData* offered = QApplication::clipboard()->mimeData();
    // Plain text has no markup, so the superscript turns into Unicode characters, while the
    // subscript becomes an ordinary 1. The rich form for Qt keeps both tags and loses only the
    // object tag, which the program's own format retains.
    EXPECT_EQ(offered->text(), "a 𝔸⁻²ⁿ1");
    EXPECT_EQ(deqt::RichTextDecode(offered, deqt::qtTextFormat),
              "<!--StartFragment-->a 𝔸<sup>-2n</sup><sub>1</sub><!--EndFragment-->");
    EXPECT_TRUE(deqt::RichTextDecode(offered, deqt::ownTextFormat).contains("<zvobject index=0>"));
    // The lengths include the closing zero byte: "<page/>" has 7 characters and is stored as 8,
    // "<figure/>" has 9 and is stored as 10.
    EXPECT_EQ(offered->data(deqt::layoutFormat), QByteArray("<page/>", 8));
    EXPECT_EQ(offered->data(deqt::figureFormat), QByteArray("<figure/>", 10));

    DEClipboardItem figure{DEClipboardFigure, nullptr};
    EXPECT_EQ(DEProcessMessage(board, has_clipboard_data, &figure), 1);
    // Stands for another program taking over the clipboard; the board must then stop claiming its
    // figure.
    QApplication::clipboard()->setText("other");
    EXPECT_EQ(DEProcessMessage(board, has_clipboard_data, &figure), 0);
}

} // namespace
