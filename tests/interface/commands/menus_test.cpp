// The objects that describe menus, tool bars and palettes, and the program's own menus.

#include "command-fixture.h"

#include <cwctype>

using namespace names;
using namespace de;

namespace {

using Menus = CommandTest;

DEMenuInfo infoOf(sDEObject* entry)
{
    DEMenuInfo info{};
    EXPECT_EQ(DEProcessMessage(entry, get_menu_info, &info), 1);
    return info;
}

std::wstring valueOf(sDEObject* text)
{
    std::wstring value;
    appendStringValue(text, value);
    return value;
}

std::wstring written(sDEObject* object)
{
    std::wstring xml;
    DESerializeTreeRep(OwnedTree(DESerializeObject(object)).get(), DEOutStreamToString(xml));
    return xml;
}

TEST_F(Menus, AnEntryStoresItsStateButNotThatItIsHidden)
{
    sDEObject* one = read(app, "<menu><menu_state>separator grayed</menu_state></menu>");
    EXPECT_EQ(infoOf(one).state, DEMenuGrayed | DEMenuSeparator);
    EXPECT_NE(written(one).find(L"<menu_state>grayed separator</menu_state>"), std::wstring::npos);
    menuInitSimpleMenu(one, false, false);
    EXPECT_EQ(infoOf(one).state, DEMenuHidden);
    EXPECT_EQ(written(one).find(L"menu_state"), std::wstring::npos);

    menuInitColorMenu(one, named(L"red"), true);
    EXPECT_EQ(infoOf(one).data, named(L"red"));
    menuInitColorMenu(one, nullptr, true);
    EXPECT_EQ(infoOf(one).data, nullptr);
}

TEST_F(Menus, ATextThatIsGivenWinsOverTheResourceUnlessItIsUndefined)
{
    sDEObject *own = read(app, "<string><value>Own</value></string>"), *open = entry(L"file_open");
    setElement(open, menu_string, own);
    EXPECT_EQ(infoOf(open).text, own);
    setDefined(own, false);
    EXPECT_EQ(infoOf(open).text, named(L"file_open_menu_string"));
    EXPECT_EQ(valueOf(infoOf(open).accelerator), L"Ctrl+O");
}

TEST_F(Menus, AChoiceIsCheckedAndReadBackByItsName)
{
    menuInitChoiceMenu(entry(L"style_point_style"), named(L"sphere_point_style"), true);
    menuInitChoiceMenu(entry(L"style_point_style"), named(L"cube_point_style"), true);
    menuInitChoiceMenu(entry(L"style_point_style"), nullptr, false);
    EXPECT_EQ(stateOf(L"style_point_style"), DEMenuHidden);
    EXPECT_EQ(stateOf(L"cube_point_style"), DEMenuChecked);
    EXPECT_EQ(stateOf(L"sphere_point_style"), 0);

    EXPECT_EQ(menuResultChoiceMenu({entry(L"cube_point_style"), nullptr}, L"_point_style"), named(L"cube_point_style"));
    EXPECT_EQ(menuResultChoiceMenu({entry(L"cube_point_style"), nullptr}, L"_point_size"), nullptr);
    EXPECT_EQ(menuResultChoiceMenu({entry(L"cube_point_style"), nullptr}, L"cube_point_style"), nullptr);
    EXPECT_EQ(menuResultChoiceMenu({entry(L"parallel_top_view_projection"), nullptr}, L"_view_projection", L"_view"),
              named(L"parallel_top_view"));
}

TEST_F(Menus, EveryEntryHasATextAndKeysOfItsOwn)
{
    std::set<std::wstring> shortcuts;
    for (sDEObject* holder : membersOf(app, menu)) {
        const std::wstring name(nameOf(holder));
        if (sDEObject* keys = infoOf(holder).accelerator) {
            EXPECT_TRUE(shortcuts.insert(valueOf(keys)).second) << name;
        }
        std::set<wchar_t> letters;
        for (sDEObject* held : elementsOf(holder, submenus)) {
            ASSERT_TRUE(isA(held, menu)) << name;
            const std::wstring heldName(nameOf(held)), words = valueOf(infoOf(held).text);
            const bool isFilledByWindow = heldName.ends_with(L"_popup_menu") || heldName == L"window_list_menu";
            if (infoOf(held).state & DEMenuSeparator || isFilledByWindow) continue;
            EXPECT_NE(words, L"") << heldName;
            // Of these two pairs only one entry is shown at a time.
            const bool alternates =
                DEGetID(held) == context_unlock_menu || DEGetID(held) == document_stop_animation_menu;
            const size_t mark = words.find(L'&');
            if (mark == std::wstring::npos || alternates) continue;
            EXPECT_TRUE(letters.insert(std::towlower(words[mark + 1])).second) << heldName << " in " << name;
        }
    }
}

TEST_F(Menus, EveryChoiceStandsForAnObject)
{
    int count = 0;
    for (sDEObject* one : membersOf(app, menu)) {
        if (DEGetAttributeSize(one, submenus) || DEGetID(one) == document_insert_view_menu) continue;
        const std::wstring name(nameOf(one));
        if (name == L"normal_text_view_menu" || name == L"print_view_menu" || name == L"document_scale_fit_view_menu")
            continue;
        for (const std::wstring suffix :
             {L"_point_style", L"_point_size", L"_curve_style", L"_curve_radius", L"_surface_style",
              L"_surface_thickness", L"_view", L"_view_projection", L"_auto_rotate", L"_numerical_precision"}) {
            if (!name.ends_with(suffix + L"_menu")) continue;
            EXPECT_TRUE(menuResultChoiceMenu({one, nullptr}, suffix, suffix == L"_view_projection" ? L"_view" : L""))
                << name;
            ++count;
        }
    }
    EXPECT_GT(count, 50);
}

TEST_F(Menus, AToolBarRemembersTheToolOfEachSet)
{
    sDEObject* bar = read(app, "<toolbar><toolsets>pointer_toolset points_toolset</toolsets></toolbar>");
    const auto choose = [&](int set, int tool) {
        DEToolbarInfo info{0, set, tool, nullptr, nullptr};
        return DEProcessMessage(bar, set_toolbar_info, &info);
    };
    EXPECT_EQ(choose(1, 2), 0);
    EXPECT_EQ(choose(0, -1), 0);
    EXPECT_EQ(choose(2, 0), -1);

    DEToolbarInfo info{DEToolbarObjects, 1, 0, nullptr, nullptr};
    EXPECT_EQ(DEProcessMessage(bar, get_toolbar_info, &info), 0);
    EXPECT_EQ(info.activeTool, named(L"arrow_tool"));
    info = {DEToolbarObjects | DEToolbarGivenToolset, 1, 0, nullptr, nullptr};
    EXPECT_EQ(DEProcessMessage(bar, get_toolbar_info, &info), 0);
    EXPECT_EQ(info.activeToolset, named(L"points_toolset"));
    EXPECT_EQ(info.activeTool, elementsOf(named(L"points_toolset"), tools)[2]);

    EXPECT_EQ(choose(1, 999), 0);
    EXPECT_EQ(DEProcessMessage(bar, get_toolbar_info, &info), -1);
    DEClearAttribute(bar, toolsets);
    EXPECT_EQ(choose(0, 0), -1);
}

TEST_F(Menus, APaletteOffersItsColoursOrThoseOfItsOwner)
{
    sDEObject* honeycomb = read(app, "<palette><palette_type>Hexagonal</palette_type><palette_hexa_base>4"
                                     "</palette_hexa_base><palette_item_size>9</palette_item_size></palette>");
    DEPaletteValue value{};
    ASSERT_EQ(DEProcessMessage(honeycomb, get_palette_value, &value), 0);
    EXPECT_EQ(Objects(value.colors, value.colors + value.count), membersOf(app, color));
    EXPECT_EQ(std::tuple(value.type, value.hexaBase, value.itemSize), std::tuple(int(DEHexagonalPalette), 4, 9));

    Objects two{named(L"blue"), named(L"red")};
    value = {two.data(), 2, DERectangularPalette, 12, 4, 7};
    ASSERT_EQ(DEProcessMessage(honeycomb, set_palette_value, &value), 0);
    std::string xml;
    utf8Encode(xml, written(honeycomb));
    ASSERT_EQ(DEProcessMessage(read(app, xml), get_palette_value, &value), 0);
    EXPECT_EQ(Objects(value.colors, value.colors + value.count), two);
    EXPECT_EQ(std::tuple(value.type, value.hexaBase, value.rectWidth), std::tuple(int(DERectangularPalette), 0, 7));

    sDEObject* unfinished = read(app, "<palette><palette_item_size>9</palette_item_size></palette>");
    EXPECT_EQ(written(unfinished).find(L"palette_item_size"), std::wstring::npos);
}

} // namespace
