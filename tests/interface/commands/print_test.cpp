// Print jobs: tiles that fit together, at the true scale.

#include "command-fixture.h"

using namespace names;
using namespace de;

namespace {

class Print : public CommandTest {
  protected:
    Print() { draw(); }

    OwnedObject start(double pixelsPerCm, DEPrintInit init)
    {
        DEDocumentWorkspaceLayout paper{DE_LAYOUT_ALONE, pixelsPerCm, pixelsPerCm, 0, 0, 0, 0, 1, 0,
                                        activePage(),    nullptr,     nullptr};
        init.document = doc;
        init.layout = &paper;
        std::ranges::fill(init.clearColor, 255);
        return OwnedObject(DECreateObject(print, doc, &init));
    }
    static DEPrintInit tiles(int size, int oversampling)
    {
        DEPrintInit init{};
        init.tileSize = size;
        init.oversampling = oversampling;
        return init;
    }
    Picture printPage(double pixelsPerCm, const DEPrintInit& init)
    {
        const OwnedObject job = start(pixelsPerCm, init), result(DECreateObject(bitmap, nullptr, nullptr));
        DEPrintBitmap request{result.get(), false};
        EXPECT_EQ(DEProcessMessage(job.get(), print_to_bitmap, &request), DEPrintDone);
        DEBitmapInfo info{};
        DEProcessMessage(result.get(), get_bitmap_info, &info);
        EXPECT_EQ(info.horizontalResolution, std::lround(pixelsPerCm * 100));
        const auto* pixels = reinterpret_cast<const Pixel*>(info.pixels);
        return {info.width, info.height, {pixels, pixels + info.width * info.height}};
    }
    static DEPrintState progress(const OwnedObject& job)
    {
        DEPrintState state{};
        DEProcessMessage(job.get(), get_print_state, &state);
        return state;
    }
};

TEST_F(Print, FiveCentimetresInTheViewAreFiveOnPaper)
{
    const Objects points{addPoint({3, -2, 0}), addPoint({3, 2, 0})};
    moveTo(points[0], {3, -2, 1});
    moveTo(points[1], {3, 3, 1});
    choose(points);
    run(L"style_point_color", named(L"pink"));
    run(L"parallel_front_view_projection");
    for (const double pixelsPerCm : {30.0, 150 / 2.54}) {
        const Picture paper = printPage(pixelsPerCm, tiles(512, 2));
        EXPECT_NEAR(paper.width, 21 * pixelsPerCm, 1);
        EXPECT_NEAR(paper.height, 29.7 * pixelsPerCm, 1);
        double sum[2] = {}, count[2] = {};
        for (int y = 0; y < paper.height; ++y)
            for (int x = 0; x < paper.width; ++x)
                if (const Pixel dot = paper.at(x, y); dot.red > dot.blue + 20 && dot.blue > dot.green + 20) {
                    sum[2 * x > paper.width] += x;
                    ++count[2 * x > paper.width];
                }
        EXPECT_NEAR((sum[1] / count[1] - sum[0] / count[0]) / pixelsPerCm, 5, 0.02);
    }
}

TEST_F(Print, ThePictureDoesNotDependOnTilesOrOnWhatIsSelected)
{
    build(L"sphere_by_center_and_point3", {Vec{2, -2, 0}, Vec{2, 0, 0}});
    const Picture whole = printPage(11, tiles(700, 2));
    choose(all(gobject));
    insertInDocumentSet(doc, DELayoutSelectionSet, activeView());
    const Picture pieced = printPage(11, tiles(101, 2));
    ASSERT_EQ(pieced.pixels.size(), whole.pixels.size());
    int coloured = 0, different = 0;
    for (size_t i = 0; i < whole.pixels.size(); ++i) {
        coloured += whole.pixels[i] != Pixel{255, 255, 255, 255};
        different += std::abs(whole.pixels[i].green - pieced.pixels[i].green) > 32;
    }
    EXPECT_GT(coloured, 1000);
    EXPECT_LT(different, 20);
    EXPECT_EQ(whole.at(0, 0), (Pixel{255, 255, 255, 255}));
    EXPECT_EQ(whole.at(100, 300), (Pixel{255, 255, 255, 255}));

    // Whoever prints in the middle of something goes on with it.
    EXPECT_EQ(selection(), all(gobject));
    EXPECT_TRUE(isInDocumentSet(doc, DELayoutSelectionSet, activeView()));
    useTool(L"segment_by_two_points3");
    click({-2, 2, 0});
    printPage(11, tiles(700, 2));
    EXPECT_EQ(click({-2, -2, 0}), DEInputEdited);
}

TEST_F(Print, AViewThatCantBeDrawnKeepsNobodyFromTheRest)
{
    sDEObject* second = DECreateObject(gview3, doc, nullptr);
    setElements(activePage(), views, std::array{second, activeView()});
    const Picture paper = printPage(11, tiles(700, 2));
    EXPECT_GT(std::ranges::count_if(paper.pixels,
                                    [](const Pixel& one) {
                                        return one != Pixel{255, 255, 255, 255};
                                    }),
              100);
}

TEST_F(Print, TilesGoDownEachColumn)
{
    DEPrintInit init = tiles(513, 2);
    init.width = 1000;
    init.height = 700;
    const OwnedObject job = start(50, init);
    EXPECT_EQ(progress(job).tileCount, 12);
    for (int done = 0; done < 12; ++done) {
        EXPECT_EQ(progress(job).tilesDone, done);
        DEPrintTile tile{};
        EXPECT_EQ(DEProcessMessage(job.get(), print_next_tile, &tile), done < 11 ? DEPrintRunning : DEPrintDone);
        EXPECT_EQ(std::tuple(tile.x, tile.y, tile.width, tile.height),
                  std::tuple(done / 3 * 256, done % 3 * 256, done < 9 ? 256 : 232, done % 3 < 2 ? 256 : 188));
    }
    DEPrintBitmap late{};
    EXPECT_EQ(DEProcessMessage(job.get(), print_to_bitmap, &late), -1);
}

TEST_F(Print, AJobWithNothingToPrintHasFailedFromTheStart)
{
    DEPrintInit beside = tiles(256, 1);
    beside.x = 5000;
    const OwnedObject outside = start(10, beside);
    rep().removePage(activePage());
    const OwnedObject pageless = start(10, tiles(256, 1));
    for (const OwnedObject* job : {&outside, &pageless}) {
        DEPrintTile tile{};
        EXPECT_EQ(progress(*job).state, DEPrintFailed);
        EXPECT_EQ(DEProcessMessage(job->get(), print_next_tile, &tile), DEPrintFailed);
    }
}

} // namespace
