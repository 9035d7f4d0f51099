// Pages, views, lights and handles as objects, and the boxes that stand for them in a window.
#include "interface/document-fixture.h"
#include "studio.h"

#include <cstring>

using namespace names;

namespace {

using Box = std::array<double, 4>; // x, y, width, height

class LayoutTest : public DocumentTest {
  protected:
    sDEObject* addPage(double width, double height) const
    {
        DEPageInfo info{width, height, rep().getPagesCount() + 1, nullptr, nullptr, DEAnimationStopped};
        sDEObject* made = DECreateObject(page, doc, nullptr);
        DEProcessMessage(made, set_page_info, &info);
        return made;
    }
    // At 10 pixels a centimetre, with a margin of 1 cm.
    bool layOut(unsigned flags, Spot window, sDEObject* page = nullptr, sDEObject* view = nullptr)
    {
        request = {flags, 10, 10, double(window.x), double(window.y), 0, 0, 1, 1, page, view, nullptr};
        const int answer = send(get_document_workspace_layout, &request);
        boxes.reset(request.root);
        return answer == 0;
    }
    Box boxOf(sDEObject* object) const
    {
        DEBoxHierarchy* box = nullptr;
        double left = 0, top = 0;
        if (!DEGetObjectBoxInHierarchy(boxes.get(), object, &box, &left, &top)) return {};
        const auto round = [](double value) { return std::round(value * 100) / 100; };
        return {round(left), round(top), round(box->width), round(box->height)};
    }
    Box viewPlace() const
    {
        DEViewValues values{};
        DEProcessMessage(activeView(), get_view_values, &values);
        const auto round = [](double value) { return std::round(value * 100) / 100; };
        return {round(values.x), round(values.y), round(values.width), round(values.height)};
    }
    void placeView(const Box& place) const
    {
        DEViewValues values{place[2], place[3], place[0], place[1], false};
        DEProcessMessage(activeView(), set_view_values, &values);
    }
    void selectView() const { de::insertInDocumentSet(doc, DELayoutSelectionSet, activeView()); }
    static Spot onPage(double x, double y) { return {int((x + 0.5) * resolution), int((y + 0.5) * resolution)}; }
    sDEObject* storedAndRead(sDEObject* object) const
    {
        return DEParseObject(de::OwnedTree(DESerializeObject(object)).get(), doc, nullptr);
    }

    DEDocumentWorkspaceLayout request{};
    Layout boxes{nullptr, DEDestroyBoxHierarchy};
};

TEST_F(LayoutTest, PagesFillAGridAndAreCentredInTheirCells)
{
    sDEObject *first = activePage(), *wide = addPage(29.7, 21), *third = addPage(21, 29.7);
    const struct {
        unsigned flags;
        Box whole, first, wide, third;
    } cases[] = {
        {0, {0, 0, 317, 844}, {53.5, 10, 210, 297}, {10, 317, 297, 210}, {53.5, 537, 210, 297}},
        {DE_LAYOUT_ONE_ROW, {0, 0, 757, 317}, {10, 10, 210, 297}, {230, 53.5, 297, 210}, {537, 10, 210, 297}},
        {DE_LAYOUT_TWO_PER_ROW, {0, 0, 537, 624}, {10, 10, 210, 297}, {230, 53.5, 297, 210}, {10, 317, 210, 297}},
        {DE_LAYOUT_ALONE, {0, 0, 230, 317}, {}, {}, {10, 10, 210, 297}}};
    for (const auto& one : cases) {
        ASSERT_TRUE(layOut(one.flags, {100, 100}, third));
        EXPECT_EQ((std::array{boxOf(doc), boxOf(first), boxOf(wide), boxOf(third)}),
                  (std::array{one.whole, one.first, one.wide, one.third}));
        EXPECT_EQ(std::pair(request.offsetX, request.offsetY), std::pair(std::trunc(one.third[0]), one.third[1]));
    }
}

TEST_F(LayoutTest, FitsAndCentres)
{
    placeView({2, 3, 10, 5});
    const unsigned both = DE_LAYOUT_FIT_WIDTH | DE_LAYOUT_FIT_HEIGHT;
    layOut(DE_LAYOUT_FIT_WIDTH, {400, 100}, activePage());
    EXPECT_DOUBLE_EQ(request.scale, 38 / 21.0);
    layOut(both, {420, 120}, activePage(), activeView());
    EXPECT_EQ(boxOf(activeView()), (Box{50, 70, 200, 100}));
    EXPECT_EQ(std::pair(request.offsetX, request.offsetY), std::pair(-60.0, 60.0));
    layOut(both, {400, 400});
    EXPECT_EQ(request.scale, 1) << "nothing to fit";
    layOut(both, {15, 15}, activePage());
    EXPECT_EQ(request.scale, 0.01);

    DEDestroyObject(activePage());
    EXPECT_FALSE(layOut(0, {400, 400}));
}

TEST_F(LayoutTest, ASelectedViewHasEightHandlesOnItsOwnEdge)
{
    placeView({2, 3, 10, 5});
    layOut(0, {400, 400});
    EXPECT_TRUE(de::membersOf(activeView(), size_handle).empty());
    selectView();
    for (int round = 0; round < 2; ++round) layOut(0, {400, 400});
    std::set<Box> found;
    for (sDEObject* handle : de::membersOf(activeView(), size_handle)) found.insert(boxOf(handle));
    EXPECT_EQ(found, (std::set<Box>{{30, 40, 8, 8},
                                    {76, 40, 8, 8},
                                    {122, 40, 8, 8},
                                    {30, 61, 8, 8},
                                    {122, 61, 8, 8},
                                    {30, 82, 8, 8},
                                    {76, 82, 8, 8},
                                    {122, 82, 8, 8}}));
    EXPECT_EQ(contents().find(L"size_handle"), std::wstring::npos);
    const Picture drawn = draw();
    EXPECT_EQ(drawn.at(onPage(2.1, 3.1).x, onPage(2.1, 3.1).y), (Pixel{0, 0, 0, 255}));
}

TEST_F(LayoutTest, HandlesResizeOnTheGridAndNeverToNothing)
{
    const struct {
        double fromX, fromY, toX, toY, grid;
        unsigned modifiers;
        Box result;
    } cases[] = {{6.9, 5, 10.2, 1, 0.5, 0, {2, 3, 8, 4}},
                 {6.9, 5, 10.3, 1, 0.5, 0, {2, 3, 8.5, 4}},
                 {6.9, 5, 10.3, 1, 0.5, DE_MODIFIER_ALT, {2, 3, 8.3, 4}},
                 {2.1, 3.1, 6.8, 9, 0.5, 0, {6.5, 6.5, 0.5, 0.5}},
                 {2.1, 3.1, 6.8, 9, 1, 0, {6, 6, 1, 1}},
                 {2.1, 3.1, -3, -3, 1, 0, {0, 0, 7, 7}},
                 {4.5, 6.9, 4, 40, 0.5, DE_MODIFIER_ALT, {2, 3, 5, 26.7}},
                 {4, 5, 6.1, 6.6, 0.5, 0, {4, 4.5, 5, 4}}}; // its body moves it
    for (const auto& one : cases) {
        placeView({2, 3, 5, 4});
        selectView();
        de::setSettingsDoubleValue(app, L"app_settings/layout_grid_size", one.grid);
        drag(onPage(one.fromX, one.fromY), onPage(one.toX, one.toY), one.modifiers);
        EXPECT_EQ(viewPlace(), one.result) << &one - cases;
    }
}

TEST_F(LayoutTest, ThePageHasItsGridAndFramesUnlessTheRequestForbidsThem)
{
    placeView({2, 3, 5, 4});
    const auto pixels = [&](unsigned flags, int answer = 0) {
        const Layout shown = layout();
        DERenderDocumentWorkspace whole = requestFor(shown, 0, 0, window_width, window_height, nullptr);
        whole.flags = flags;
        EXPECT_EQ(send(glrender_document_workspace, &whole), answer);
        const Picture drawn = context->picture();
        return std::array{drawn.at(50, 50), drawn.at(60, 50), drawn.at(50, 60), drawn.at(99, 150), drawn.at(110, 150)};
    };
    constexpr Pixel paper{255, 255, 245, 255}, rule{204, 204, 224, 255}, black{0, 0, 0, 255}, white{255, 255, 255, 255};
    EXPECT_EQ(pixels(0), (std::array{paper, rule, rule, black, white}));
    EXPECT_EQ(pixels(DE_RENDER_NO_GRID | DE_RENDER_NO_FRAMES | DE_RENDER_WHITE_PAGES),
              (std::array{white, white, white, white, white}));
    DEClearAttribute(activeView(), optics); // then there is nothing to draw the view with, and the paper shows
    EXPECT_EQ(pixels(0, -1), (std::array{paper, rule, rule, black, paper}));
}

TEST_F(LayoutTest, APageNumbersItsLayers)
{
    DEPageInfo info{};
    DEProcessMessage(activePage(), get_page_info, &info);
    info.number = 3;
    DEProcessMessage(activePage(), set_page_info, &info);
    DEProcessTasks(0);
    DEViewInfo shown;
    int hidden = 0;
    DEProcessMessage(activeView(), get_view_info, &shown);
    DEProcessMessage(info.hiddenLayer, get_int_value, &hidden);
    EXPECT_EQ(std::pair(shown.attrValues.layers[0], hidden), std::pair(7, 6));

    DEProcessMessage(DECreateObject(page, doc, nullptr), get_page_info, &info);
    EXPECT_EQ(std::tuple(info.width, info.height, info.number, info.visibleLayer, info.hiddenLayer),
              std::tuple(21, 29.7, -1, named(L"default_layer"), named(L"hidden_layer")));
}

TEST_F(LayoutTest, ValuesSurviveBeingStoredWithAState)
{
    DEPageInfo paper{10.5, 14.8, 4, nullptr, nullptr, DEAnimationRunning};
    DEViewValues area{1.5, 2.25, 3, 4, true};
    DELightValues lamp{{1, 2, 3, 0}, {0.1f, 0.2f, 0.3f, 1}, {0.4f, 0.5f, 0.6f, 1}, {0.7f, 0.8f, 0.9f, 1}}, again{};
    const auto twice = [&](int classId, auto set, auto* values) {
        sDEObject* made = DECreateObject(classId, doc, nullptr);
        DEProcessMessage(made, set, values);
        de::setState(made, DELocked);
        return storedAndRead(storedAndRead(made));
    };
    DEProcessMessage(twice(page, set_page_info, &paper), get_page_info, &paper);
    EXPECT_EQ(std::tuple(paper.width, paper.height, paper.number, paper.animationState),
              std::tuple(10.5, 14.8, 4, DEAnimationStarting));
    DEViewValues read{};
    DEProcessMessage(twice(gview3, set_view_values, &area), get_view_values, &read);
    EXPECT_EQ(read, area);
    DEProcessMessage(twice(light, set_light_value, &lamp), get_light_value, &again);
    EXPECT_EQ(std::memcmp(&lamp, &again, sizeof lamp), 0);
    EXPECT_THROW(Studio::read(DECreateObject(light, doc, nullptr), position, L"(1,2,3)"), std::runtime_error);
}

TEST_F(LayoutTest, EveryDefinitionOfAViewIsItsOwnReference)
{
    for (sDEObject* definition : de::membersOf(app, gview3)) {
        for (const int part : {projection, optics})
            de::setElement(activeView(), part, DEGetAttributeElement(definition, part, 0));
        EXPECT_EQ(de::askObject(activeView(), get_reference_view), definition) << DEGetString(DEGetID(definition));
    }
    EXPECT_EQ(DEProcessMessage(activeView(), store_reference_view, nullptr), 0);
}

TEST_F(LayoutTest, TheViewsOfTheTechnicalPageAreKnownOnes)
{
    open(templatePath("technical"));
    std::set<sDEObject*> references;
    for (sDEObject* one : all(gview3)) references.insert(de::askObject(one, get_reference_view));
    EXPECT_EQ(references, (std::set{named(L"parallel_front_view"), named(L"parallel_left_view"),
                                    named(L"parallel_top_view"), named(L"parallel_orthographic_view")}));
}

TEST_F(LayoutTest, AViewGetsALensOfItsOwnToZoomAndLooksTheSame)
{
    DEGView3Info before, after;
    DEProcessMessage(activeView(), get_gview3_info, &before);
    for (int round = 0; round < 2; ++round) EXPECT_EQ(DEProcessMessage(activeView(), make_lens_scalable, nullptr), 1);
    DEProcessTasks(0);
    ASSERT_EQ(DEProcessMessage(activeView(), get_gview3_info, &after), 1);
    EXPECT_EQ(all(free_lens).size(), 1u);
    EXPECT_EQ(DEGetOwner(after.optics), doc);
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(before.lensMatrix[i], after.lensMatrix[i], 1e-9);
}

} // namespace
