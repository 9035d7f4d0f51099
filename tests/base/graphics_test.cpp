// Graphic objects and styles: whose attributes an object shows, and what a selection has in common.

#include "module_fixture.h"

using namespace names;

namespace {

// The value doubles as class id and as string index: SetUp binds it to the text "drawn", the stem
// of the style names in the tests below.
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
        // The type facet turns into a part of style names. No test sets DEGrayed, so a drawn
        // object answers "new" here and default_drawn_new_style or drawn_new_style can match it.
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
    // The id is what lets the lookup find this style. None of the tests puts a style made here
    // into an object's graphic_style.
    sDEObject* style(const wchar_t* name)
    {
        sDEObject* object = create(gstyle);
        DEAssignSpecificID(object, DEGetStringIndex(name, 1));
        return object;
    }
    // Pending tasks run first, so that the answer reflects the changes made just before. Callers
    // that expect -1 ignore the returned values.
    static DEGraphicAttributesValues look(sDEObject* object, int modifier = DENoStyleModifier, int answer = 1)
    {
        DEProcessTasks(0);
        DEGraphicAttributesValues values{};
        values.modifier = modifier;
        EXPECT_EQ(DEProcessMessage(object, get_graphic_attributes_values, &values), answer);
        return values;
    }
    // -1 stands for an empty list, which keeps a missing colour apart from a red of 0. Only the
    // first colour counts: "#040000" gives 4.
    static int red(const DEColorList& list) { return list.count ? list.colors[0][0] : -1; }

    // The request goes to the class, not to one of the objects. It points into the local info and
    // into the vector, which therefore has to be non-const and to outlive the call.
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
    // The linked style's 4 wins over the 1 that default_drawn_style offers for the same attribute.
    EXPECT_EQ(red(values.curveColor1), 4);
    // The object has a point_size of 7 but no base, so the pair is taken whole from the linked
    // style: 2 * 1.5 = 3. Mixing the two sources would give 10.5.
    EXPECT_EQ(values.pointSize, 3);
    EXPECT_FALSE(values.mask & (DECurveColor2 | DELabelFont | DELayer));
    EXPECT_TRUE(values.mask & DEGraphicState);
    // The walk through the default styles takes two steps: the preferred one, then the preferred one of the system's.
    EXPECT_EQ(red(values.surfaceColor1), 2);
    // default_drawn_new_style has neither attribute. The point colour in drawn_style and the point
    // style in default_drawn_style stay unused, because a gap in the preferred style is not filled
    // from the less specific ones.
    EXPECT_FALSE(values.mask & (DEPointStyle | DEPointColor));
}

TEST_F(GraphicsTest, LooksFollowChangesOfStyles)
{
    sDEObject *hint = style(L"drawn_hint_style"), *usual = style(L"drawn_style"), *object = create(drawn);
    sDEObject *hintColor = make(color, L"#010000"), *laterColor = create(color), *size = make(real, L"2");
    sDEObject* baseSize = make(real, L"3");
    set(hint, point_color, {hintColor});
    set(usual, curve_color1, {laterColor});
    set(object, point_size, {size});
    set(object, base_point_size, {baseSize});
    set(object, point_color, {make(color, L"#090000")});
    // A modifier turns the precedence round: the hint style's 1 beats the object's own 9, which
    // shows again without the modifier.
    EXPECT_EQ(red(look(object, DEHintStyle).pointColor), 1);
    EXPECT_EQ(red(look(object).pointColor), 9);
    EXPECT_EQ(look(object).pointSize, 6);
    // laterColor is in the style but has no value yet, so it counts as absent. These first looks
    // must come before the changes below, or a result kept from an earlier look would go
    // unnoticed.
    EXPECT_FALSE(look(object).mask & DECurveColor1);

    // Nobody links to a style that is found by its name; changes of its colours show all the same.
    parse(hintColor, value, L"#020000");
    parse(laterColor, value, L"#030000");
    parse(size, value, L"4");
    parse(baseSize, value, L"5");
    EXPECT_EQ(red(look(object, DEHintStyle).pointColor), 2);
    EXPECT_EQ(red(look(object).curveColor1), 3);
    // Both factors changed, from 2 * 3 = 6 to 4 * 5 = 20.
    EXPECT_EQ(look(object).pointSize, 20);
    // A modifier for which no style exists is an error, even though this object has attributes of
    // its own to show.
    look(object, DEHiddenStyle, -1);
    look(create(curve), DEHintStyle, -1);
}

// A label takes the styles of the object that it belongs to.
TEST_F(GraphicsTest, LabelsLookLikeTheirObject)
{
    set(style(L"drawn_new_style"), label_color, {make(color, L"#050000")});
    // The label reaches the drawn object through the relation: out_label leads back to the
    // relation, in_object on to the object whose type names the style.
    sDEObject *relation = create(free_label), *label = create(glabel);
    set(relation, in_object, {create(drawn)});
    set(relation, out_label, {label});
    const DEGraphicAttributesValues values = look(label);
    EXPECT_TRUE(values.mask & DELabelColor);
    EXPECT_EQ(values.labelColor[0], 5);
    EXPECT_EQ(values.pointSize, 1);
    set(label, base_point_size, {make(real, L"3")});
    // A base size alone is enough for a label: the missing factor counts as 1, so 1 * 3 = 3.
    EXPECT_EQ(look(label).pointSize, 3);
}

TEST_F(GraphicsTest, DamagedStylesDoNoHarm)
{
    // The two styles refer to each other, so a search for an attribute that neither has must still
    // come to an end, both for a single look and for a merge.
    sDEObject *a = create(gstyle), *b = create(gstyle), *object = create(drawn);
    set(a, graphic_style, {b});
    set(b, graphic_style, {a});
    set(object, graphic_style, {a});
    EXPECT_FALSE(look(object).mask & DEPointColor);
    EXPECT_EQ(merged({object}).pointColor, nullptr);
    set(object, graphic_style, {make(int_, L"1")});
    look(object, DENoStyleModifier, -1);
    EXPECT_EQ(set(a, graphic_layers, {create(layer)}), -1);

    sDEObject* colors = create(seq);
    std::vector<sDEObject*> ten;
    for (int i = 0; i < 10; ++i) ten.push_back(make(color, L"#070000"));
    set(colors, elements, ten);
    // A fresh object is needed, since the old one now has a number as its graphic_style and fails
    // every look.
    object = create(drawn);
    set(object, surface_color1, {colors});
    // Ten colours go in and eight come out. Index 7 below is the last one inside that limit, and
    // one unreadable colour there fails the whole look.
    EXPECT_EQ(look(object).surfaceColor1.count, 8);
    parse(ten[7], value, L"?");
    look(object, DENoStyleModifier, -1);

    // Nothing tells a bare graphic object from a file which attributes it has.
    DEDestroyObject(create(gobject));
    // An empty mask is still a success: look expects the answer 1 here.
    EXPECT_EQ(look(create(gobject)).mask, 0u);
}

TEST_F(GraphicsTest, KeepFontsAndStates)
{
    // The ampersand in the family name has to be escaped in XML and restored on reading.
    for (const int cls : {drawn, gstyle})
        expectKept(cls, {{font_family, L"Sans & Co"}, {font_point, L"14"}, {font_style, L"bold underline"}});
    sDEObject* object = create(drawn);
    EXPECT_EQ(parse(object, gstate, L"no_hidden"), 1);
    EXPECT_NE(xml(object).find(L"<gstate>no_hidden defined</gstate>"), std::wstring::npos);
    // An unknown word is refused and leaves the earlier state of 3 in place, while the empty text
    // further down is accepted and removes the attribute from the XML.
    EXPECT_EQ(parse(object, gstate, L"shiny"), -1);
    EXPECT_EQ(look(object).state, 3u);
    EXPECT_EQ(parse(object, gstate, L""), 1);
    EXPECT_EQ(xml(object).find(L"gstate"), std::wstring::npos);
    EXPECT_EQ(look(create(gstyle)).state, 2u);
    // Ids are given out before the first text is taken, so that both texts contain the same ones.
    DEAssignIDToMembers(document);
    const std::wstring all = xml(document);
    reopen();
    EXPECT_EQ(xml(document), all);
}

TEST_F(GraphicsTest, SelectionsShareWhatIsTheSame)
{
    sDEObject *a = create(drawn), *b = create(drawn), *c = create(curve);
    sDEObject *shared = make(color, L"#010000"), *radius = make(real, L"1");
    set(a, surface_color1, {shared});
    set(b, surface_color1, {shared});
    set(a, point_color, {make(color, L"#010000")});
    set(b, point_color, {make(color, L"#010000")});
    set(c, curve_radius, {radius});
    // The first pair is spelled out to give the list its element type; the braces after it convert
    // to that type.
    for (const auto& [object, font] : {std::pair(a, L"bold italic"), {b, L"bold"}}) {
        parse(object, font_family, L"Sans");
        parse(object, font_point, object == a ? L"10" : L"12");
        parse(object, font_style, font);
    }
    parse(a, gstate, L"no_hidden");
    parse(b, gstate, L"defined");
    const DEGraphicAttributesInfo info = merged({a, b, c});
    // Sharing means the same colour object. The two point colours are equal in value but separate
    // objects, so they yield null. Objects without the attribute, such as c here, or with it
    // unset, such as a and b for the radius, do not spoil the result.
    EXPECT_EQ(info.surfaceColor1, shared);
    EXPECT_EQ(info.pointColor, nullptr);
    EXPECT_EQ(info.curveRadius, radius);
    // The class masks are united, while font bits stay only where a and b agree: sizes 10 and 12
    // give 0 and no bit, styles 3 and 1 leave bold, 1.
    EXPECT_EQ(info.mask, 0xefffu | DEFontFamily | DEFontBold);
    EXPECT_STREQ(info.font.family, L"Sans");
    EXPECT_EQ(info.font.pointSize, 0);
    EXPECT_EQ(info.font.style, 1);
    EXPECT_EQ(info.hiddenFlags, 0u);
    EXPECT_EQ(info.anyHiddenFlags, 3u);

    // Whoever sets one attribute leaves the others as they are.
    DEGraphicAttributesInfo given;
    given.curveColor1 = shared;
    given.font.pointSize = 20;
    DEProcessMessage(a, set_graphic_attributes_info, &given);
    DEGraphicAttributesValues values = look(a);
    EXPECT_EQ(red(values.curveColor1), 1);
    EXPECT_STREQ(values.labelFont.family, L"Sans");
    EXPECT_EQ(values.labelFont.pointSize, 20);
    EXPECT_EQ(values.labelFont.style, 3);
    EXPECT_EQ(values.state, 3u);
    // The mask tells "switch off" from "not given": italic is named and its bit is 0, so 3 becomes
    // 1, and bold, which is not named, survives.
    given.mask = DEFontItalic;
    given.font.style = 0;
    DEProcessMessage(a, set_graphic_attributes_info, &given);
    EXPECT_EQ(look(a).labelFont.style, 1);
    // A class takes only attributes that it has.
    given.pointColor = shared;
    // The point colour is dropped for the curve, but the curve colour in the same request still
    // arrives.
    DEProcessMessage(c, set_graphic_attributes_info, &given);
    EXPECT_EQ(DEGetAttributeSize(c, point_color), 0);
    EXPECT_EQ(DEGetAttributeElement(c, curve_color1, 0), shared);
}

TEST_F(GraphicsTest, StyleNumbersHaveNames)
{
    EXPECT_EQ(DEProcessClassMessage(gstyle, load_application_constants, document), 0);
    std::vector<sDEObject*> constants;
    DEGetMembersMatchingClass(document, int_, DEObjectStreamToVector(constants));
    EXPECT_EQ(constants.size(), 17u);
    int number = 0;
    // The search starts in a new, empty folder, so finding the constant shows that it goes on to
    // the document that holds it.
    sDEObject* dashDot = DEGetMemberByID(create(folder), DEGetStringIndex(L"dash_dot_curve_style", 0));
    EXPECT_EQ(DEProcessMessage(dashDot, get_int_value, &number), 1);
    EXPECT_EQ(number, 4);
    EXPECT_EQ(DEProcessClassMessage(gstyle, load_application_constants, nullptr), -1);
}

TEST_F(GraphicsTest, ObjectsKnowTheirType)
{
    sDEObject *object = create(curve), *other = create(drawn), *nobody = nullptr;
    EXPECT_EQ(facet(object, L"type"), L"curve");
    EXPECT_EQ(DEProcessMessage(object, check_subtype, &object), 1);
    EXPECT_EQ(DEProcessMessage(object, check_subtype, &other), 0);
    // A null object behind a valid pointer is a plain mismatch, not an error.
    EXPECT_EQ(DEProcessMessage(object, check_subtype, &nobody), 0);
    EXPECT_EQ(DEProcessMessage(object, query_accept_name_label, nullptr), 1);
}

TEST_F(GraphicsTest, OneAnimationForEachObject)
{
    sDEObject* object = create(drawn);
    sDEObject* animation = DECreateObject(animation_data, object, nullptr);
    ASSERT_TRUE(animation);
    // The place is taken until the first animation is destroyed, and an object of another class is
    // refused as well.
    EXPECT_EQ(DECreateObject(animation_data, object, nullptr), nullptr);
    EXPECT_EQ(DECreateObject(int_, object, nullptr), nullptr);
    DESetObjectStateBits(animation, DENoSerialize, DENoSerialize);
    EXPECT_EQ(xml(object).find(L"animation_data"), std::wstring::npos);
    // Whatever animates the object is stored with it.
    DESetOwner(animation, nullptr);
    // No line here clears DENoSerialize; attaching the animation again is what brings it back into
    // the XML.
    EXPECT_EQ(DESetOwner(animation, object), 1);
    EXPECT_NE(xml(object).find(L"animation_data"), std::wstring::npos);
    DEDestroyObject(animation);
    EXPECT_TRUE(DECreateObject(animation_data, object, nullptr));
}

TEST_F(GraphicsTest, AStyleThatWasOnlyReadFollowsItsColour)
{
    sDEObject* shade = make(color, L"#0a0000");
    // The colour needs its id before the text is read, because the style names it as "shade".
    DEAssignSpecificID(shade, DEGetStringIndex(L"shade", 1));
    constexpr char text[] =
        "<zyv_objects><gstyle><id>drawn_hint_style</id><point_color>shade</point_color></gstyle></zyv_objects>";
    sDETreeRep* tree = DEParseTreeRepFromString(text, sizeof text - 1);
    ASSERT_EQ(DEParseObjectElements(tree, document, nullptr), 1);
    DEDestroyTreeRep(tree);
    sDEObject* object = create(drawn);
    EXPECT_EQ(red(look(object, DEHintStyle).pointColor), 10);
    // The style was filled by the parser and never by set, so this change, from 0x0a = 10 to 0x14
    // = 20, shows that reading alone is enough for later looks to follow the colour.
    parse(shade, value, L"#140000");
    EXPECT_EQ(red(look(object, DEHintStyle).pointColor), 20);
}

} // namespace
