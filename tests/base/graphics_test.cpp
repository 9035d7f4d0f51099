// Graphic objects and styles: whose attributes an object shows, and what a selection has in common.

#include "module_fixture.h"

using namespace names;

namespace {

const int drawn = 9001; // has every attribute but a layer
const int curve = 9002; // has curve attributes only
const unsigned curve_mask = DECurveStyle | DECurveRadius | DECurveColor1 | DECurveColor2;

class GraphicsTest : public ModuleTest {
  protected:
    void SetUp() override
    {
        ModuleTest::SetUp();
        DESetStringIndex(L"drawn", drawn);
        DESetStringIndex(L"curve", curve);
        const auto type = [](sDEObject* object, DETextFacetRequest& request) {
            return de::answerTextFacet(request, DEGetObjectStateBits(object, DEGrayed) ? L"old" : L"new");
        };
        ASSERT_EQ(de::registerClass(de::Class<>{
                      .id = drawn, .parent = gobject, .graphics = 0xefff, .messages = {{get_text_facet, type}}}),
                  1);
        ASSERT_EQ(de::registerClass(de::Class<>{.id = curve, .parent = gobject, .graphics = curve_mask}), 1);
    }

    sDEObject* make(int classId, const wchar_t* text)
    {
        sDEObject* object = create(classId);
        parse(object, value, text);
        return object;
    }
    sDEObject* style(const wchar_t* name)
    {
        sDEObject* object = create(gstyle);
        DEAssignSpecificID(object, DEGetStringIndex(name, 1));
        return object;
    }
    static DEGraphicAttributesValues look(sDEObject* object, int modifier = DENoStyleModifier, int answer = 1)
    {
        DEProcessTasks(0);
        DEGraphicAttributesValues values{};
        values.modifier = modifier;
        EXPECT_EQ(DEProcessMessage(object, get_graphic_attributes_values, &values), answer);
        return values;
    }
    static int red(const DEColorList& list) { return list.count ? list.colors[0][0] : -1; }

    static DEGraphicAttributesInfo merged(std::vector<sDEObject*> objects)
    {
        DEGraphicAttributesInfo info;
        DEMergeGraphicAttributes request{&info, static_cast<int>(objects.size()), objects.data()};
        EXPECT_EQ(DEProcessClassMessage(gobject, get_merge_graphic_attributes_info, &request), 1);
        return info;
    }
};

// The object's own attributes come first, then its style's, then the default styles', the user's before the system's.
TEST_F(GraphicsTest, ResolveAttributesThroughStyles)
{
    sDEObject *byClass = style(L"default_drawn_style"), *byType = style(L"default_drawn_new_style");
    sDEObject *byUser = style(L"drawn_style"), *explicitStyle = create(gstyle), *object = create(drawn);
    set(byClass, point_color, {make(color, L"#010000")});
    set(byClass, curve_color1, {make(color, L"#010000")});
    set(byClass, surface_color1, {make(color, L"#010000")});
    set(byClass, point_style, {make(int_, L"3")});
    set(byType, surface_color1, {make(color, L"#020000")});
    set(byUser, point_color, {make(color, L"#030000")});
    set(explicitStyle, curve_color1, {make(color, L"#040000")});
    // Half a size counts for nothing.
    set(object, point_size, {make(real, L"7")});
    set(explicitStyle, point_size, {make(real, L"2")});
    set(explicitStyle, base_point_size, {make(real, L"1.5")});
    set(object, graphic_style, {explicitStyle});

    DEGraphicAttributesValues values = look(object);
    EXPECT_EQ(red(values.curveColor1), 4);
    EXPECT_EQ(values.pointSize, 3);
    EXPECT_FALSE(values.mask & (DECurveColor2 | DELabelFont | DELayer));
    EXPECT_TRUE(values.mask & DEGraphicState);
    // The walk through the default styles takes two steps: the preferred one, then the preferred one of the system's.
    EXPECT_EQ(red(values.surfaceColor1), 2);
    EXPECT_FALSE(values.mask & (DEPointStyle | DEPointColor));
}
} // namespace
