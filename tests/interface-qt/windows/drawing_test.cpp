// What the drawing area shows, and when it draws.

#include "support/window-user.h"
#include "windows/offscreen.h"

#include <QLabel>
#include <QProcess>

using namespace names;

namespace {

class Drawing : public WindowUser, public QObject {
  protected:
    Drawing() { area()->installEventFilter(this); }
    bool eventFilter(QObject*, QEvent* event) override
    {
        frames += event->type() == QEvent::Paint;
        return false;
    }
    // What the last frame left on the screen.
    QImage onScreen()
    {
        settle();
        const QRect part(area()->mapTo(mainWindow(), QPoint()), area()->size());
        return mainWindow()
            ->screen()
            ->grabWindow(mainWindow()->winId(), part.x(), part.y(), part.width(), part.height())
            .toImage();
    }
    bool comesToRest()
    {
        return waitFor([&] {
            const int before = frames;
            QTest::qWait(300);
            return frames == before && de::documentSetSize(document(), DEPulsingSet) == 0;
        });
    }
    static int pixelsOf(const QImage& picture, QColor color)
    {
        int count = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) count += picture.pixel(x, y) == color.rgb();
        return count;
    }
    // Of the active page, or of a view on it.
    QImage copiedPicture(bool showProgress, sDEObject* view = nullptr)
    {
        const de::OwnedObject result(DECreateObject(bitmap, nullptr, nullptr));
        DEPrintDocumentToBitmap request{
            document(), de::askObject(document(), get_active_page), view, 0, 0, 50, 2, result.get(), showProgress};
        EXPECT_EQ(DEProcessMessage(document(), print_to_bitmap, &request), 1);
        return deqt::convertDEBitmapToImage(result.get());
    }
    int frames = 0;
};

// Some things are settled when a process starts.
void runAgainWith(const QString& variable, const QString& value, const QString& tests)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(variable, value);
    QProcess again;
    again.setProcessEnvironment(environment);
    again.setProcessChannelMode(QProcess::MergedChannels);
    again.start(QApplication::applicationFilePath(), {"--gtest_filter=" + tests});
    again.waitForFinished(-1);
    const std::string output = again.readAll().toStdString();
    EXPECT_NE(output.find("[  PASSED  ] 1 test."), output.npos) << output;
    EXPECT_EQ(again.exitCode(), 0) << output;
}

TEST_F(Drawing, ThePictureFillsTheAreaAndAClickHitsWhatIsUnderThePointer)
{
    const double ratio = area()->devicePixelRatioF();
    ASSERT_EQ(ratio, qEnvironmentVariableIsSet("QT_SCALE_FACTOR") ? 2 : 1);
    const QRectF view = boxOf(activeView()), whole({}, QSizeF(area()->size()) * ratio);
    EXPECT_LT((view.center() - whole.center()).x(), 2);
    EXPECT_GT(std::max(view.width() / whole.width(), view.height() / whole.height()), 0.9);

    const de::Vec place{2, 3, 0}, other{-1, 2.5, 0};
    const QImage before = onScreen();
    ASSERT_EQ(before.size(), whole.size().toSize());
    sDEObject* point = makePoint(place);
    EXPECT_LT(length(placeOf(point) - place), 0.1);
    useTool(L"arrow_tool");
    move({2, 2});
    ASSERT_TRUE(comesToRest());
    const QPoint pixel = spotOf(place) * ratio;
    EXPECT_NE(onScreen().pixel(pixel), before.pixel(pixel));
    EXPECT_EQ(onScreen().pixel(pixel + QPoint(25, 0) * ratio), before.pixel(pixel + QPoint(25, 0) * ratio));

    click(spotOf(place));
    EXPECT_EQ(selection(), de::Objects{point});
    drag(spotOf(place), spotOf(other));
    EXPECT_LT(length(placeOf(point) - other), 0.15);
}

TEST(ScaledDisplay, ThePictureFillsTheAreaAndAClickHits)
{
    runAgainWith("QT_SCALE_FACTOR", "2", "Drawing.ThePictureFills*");
}

TEST_F(Drawing, ANewObjectPulsesAndThenNothingIsDrawn)
{
    sDEObject* point = makePoint({2, 2, 0});
    de::insertInDocumentSet(document(), DEPulsingSet, point);
    DEProcessMessage(document(), refresh_window, nullptr);
    EXPECT_TRUE(comesToRest()) << "only frames end a pulse, and a tip or a preview asks for no more of them";
}

TEST_F(Drawing, AHighlightThatWasHeldBackComesByItself)
{
    const QColor tip = deqt::colorOf(named(L"pale_yellow"));
    const int without = pixelsOf(onScreen(), tip);
    move(spotOf({2, 2, 0})); // a surface
    EXPECT_TRUE(waitFor([&] { return pixelsOf(onScreen(), tip) > without + 200; }));
    mouse(QTest::MouseMove, mainWindow(), {5, 5});
    EXPECT_TRUE(waitFor([&] { return pixelsOf(onScreen(), tip) == without; }));
}

TEST_F(Drawing, ZoomingKeepsTheMiddleAndSmallPagesAreCentred)
{
    command(L"document_scale_2_1_menu");
    drawing().scrollTo({200, 300});
    const QPoint half = QPoint(area()->width(), area()->height()) / 2;
    command(L"document_scale_4_1_menu");
    EXPECT_LE((drawing().offset() - ((QPoint(200, 300) + half) * 2 - half)).manhattanLength(), 2);

    sDEObject* page = de::askObject(document(), get_active_page);
    DEScrollToLayoutObject request{activeView(), DEScrollToNewObject};
    const int across = drawing().offset().x();
    DEProcessMessage(de::askObject(document(), get_document_window), scroll_to_layout_object, &request);
    EXPECT_NEAR(boxOf(activeView()).top(), 25, 25);
    EXPECT_EQ(drawing().offset().x(), across);
    command(L"document_scale_1_4_menu");
    EXPECT_LE((boxOf(page).center() - half).manhattanLength(), 3);

    for (int i = 0; i < 5; ++i) command(L"document_insert_empty_page_menu");
    for (const wchar_t* scale : {L"document_scale_2_1_menu", L"document_scale_1_4_menu", L"document_scale_4_1_menu"}) {
        command(scale);
        const QRectF seen = boxOf(de::askObject(document(), get_active_page)) & QRectF(area()->rect());
        EXPECT_GT(seen.height(), std::min<double>(area()->height() - 40, boxOf(page).height() - 1));
    }
}

TEST_F(Drawing, TheFullScreenAndBackLeavesThePageWhereItWas)
{
    mainWindow()->resize(700, 500);
    settle();
    drawing().scrollTo({100000, 100000});
    const QPoint before = drawing().offset();
    for (const QSize size : {QSize(800, 560), QSize(700, 500)}) {
        mainWindow()->resize(size);
        settle();
        area()->repaint();
        EXPECT_EQ(drawing().offset() == before, size.width() == 700);
    }
}

TEST_F(Drawing, APageStaysWhereItIsWhenAnotherOneGrows)
{
    command(L"document_insert_empty_page_menu");
    sDEObject* other = de::askObject(document(), get_active_page);
    command(L"document_goto_previous_page_menu");
    DEPageInfo paper{};
    DEProcessMessage(other, get_page_info, &paper);
    const auto widen = [&](double width) {
        paper.width = width;
        DEProcessMessage(other, set_page_info, &paper);
        DEUpdateWorkspaceLayout update{};
        DEProcessMessage(document(), update_workspace_layout, &update);
    };
    for (const wchar_t* scale : {L"document_scale_1_1_menu", L"document_scale_1_2_menu"}) {
        widen(21);
        command(scale);
        mainWindow()->resize(mainWindow()->size() - QSize(200, 0)); // where all fits, the pages come to its middle
        settle();
        const QPointF before = boxOf(activeView()).topLeft();
        widen(100);
        EXPECT_LE((boxOf(activeView()).topLeft() - before).manhattanLength(), 1) << before.x();
    }
}

TEST_F(Drawing, ACopiedPictureShowsNeitherSelectionNorHighlightNorTip)
{
    sDEObject* point = makePoint({2, 2, 0});
    useTool(L"arrow_tool");
    ASSERT_TRUE(comesToRest());
    const QImage plain = copiedPicture(false);
    EXPECT_EQ(plain.size(), QSize(413, 584));
    EXPECT_LT(pixelsOf(plain, Qt::white), plain.width() * plain.height() - 5000);

    click(spotOf({2, 2, 0}));
    ASSERT_EQ(selection(), de::Objects{point});
    move(spotOf({0, 0, 0}));
    de::insertInDocumentSet(document(), DELayoutSelectionSet, activeView());
    EXPECT_TRUE(copiedPicture(true) == plain);
    EXPECT_GT(pixelsOf(onScreen(), Qt::black), 0) << "the window draws on with its own context";
}

TEST_F(Drawing, ACopiedPictureOfANetIsWhole)
{
    useTool(L"cube_tool");
    for (const de::Vec place : {de::Vec{-3, 3, 0}, de::Vec{0, 0, 0}, de::Vec{2, 2, 0}}) click(spotOf(place));
    useTool(L"polynet_free_folding_from_polynet3");
    click(spotOf({2, 1, 3}));
    command(L"document_insert_net_page_menu");
    DEViewValues small{5, 5, 0, 0, 0};
    DEPageInfo paper{};
    sDEObject* page = de::askObject(document(), get_active_page);
    DEProcessMessage(page, get_page_info, &paper);
    paper.width = paper.height = 5;
    DEProcessMessage(page, set_page_info, &paper);
    DEProcessMessage(activeView(), set_view_values, &small);
    const QImage picture = copiedPicture(false, activeView());
    EXPECT_GT(picture.width(), 12 * 50 / 2.54) << "three squares of 4 cm";
    EXPECT_EQ(picture.size(), copiedPicture(false).size());
}

TEST(WithoutOpenGL, TheWindowSaysSo)
{
    if (deqt::canDraw()) return runAgainWith("QT_XCB_GL_INTEGRATION", "none", "WithoutOpenGL.*");
    RunningProgram program;
    const auto labels = program.mainWindow()->findChildren<QLabel*>();
    EXPECT_TRUE(
        std::ranges::any_of(labels, [](QLabel* one) { return one->isVisible() && one->text().contains("OpenGL"); }));
    const QImage shown = program.mainWindow()->screen()->grabWindow(program.mainWindow()->winId()).toImage();
    EXPECT_GT(shown.pixelColor(shown.rect().center()).lightness(), 100);
    program.command(L"document_scale_fit_page_menu");
    program.command(L"file_close_menu");
    EXPECT_EQ(program.document(), nullptr);
}

} // namespace
