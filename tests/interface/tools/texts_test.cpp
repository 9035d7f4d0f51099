// Numbers and texts that are typed where they stand.

#include "tool-fixture.h"

#include "zyvde-geometry3-names.h"

using namespace names;
using de::Vec;

namespace {

const Vec A{3, -2, 0}, B{3, 2.5, 0}, C{-2, 3, 0}, middle{3, 0.25, 0};

using Texts = ToolTest;

TEST_F(Texts, TheCaptionOfATypedNumberMeansTheNumber)
{
    write(L"2", {200, 100});
    sDEObject* number = newest(glabel);
    texts.answers[tk_pick_text_element] = [](void* data) { return *static_cast<TKPickTextRequest*>(data)->facet = 0; };
    for (const auto& [tool, centre] : {std::pair{L"sphere_by_center_and_radius3", std::vector{A}},
                                       {L"circle_on_plane_by_center_and_radius3", std::vector{C, A}}}) {
        useTool(tool);
        for (const Vec& place : centre) click(place);
        move(spotOfLabel(number));
        EXPECT_EQ(tip(), "...with this number as radius");
        EXPECT_EQ(click(spotOfLabel(number)), DEInputEdited);
    }
}

TEST_F(Texts, AnEquationOfAnotherKindSaysHowOneIsWritten)
{
    const std::string sphere = "A sphere is written like x^2+y^2+z^2=9, with nothing before the squares. If it is to "
                               "follow a number r, write x^2+y^2+z^2-r^2 in the calculator.",
                      plane = "A plane is written like x+2y+z=3. If it is to follow a number a, write x+2*y+a*z-3 in "
                              "the calculator.";
    const struct {
        const wchar_t* typed;
        std::string asSphere, asPlane;
    } cases[] = {{L"-x^2-y^2-z^2+9", sphere, plane},
                 {L"x^2+y^2+z^2-9", "Sphere given by this expression", plane},
                 {L"x+y+a*z-4", sphere, plane},
                 {L"x+y+2*z-4", sphere, "Plane given by this expression"},
                 {L"3", "Sphere with this number as radius...", "Plane with this number as a..."}};
    int y = 100;
    for (const auto& [typed, asSphere, asPlane] : cases) {
        const Spot place{100, y += 40};
        write(typed, place);
        for (const auto& [tool, wanted] :
             {std::pair(L"sphere_by_center_and_radius3", asSphere), std::pair(L"plane_by_four_numbers3", asPlane)}) {
            useTool(tool);
            move(place);
            EXPECT_EQ(tip(), wanted) << narrow(typed);
        }
    }
}

TEST_F(Texts, AnEmptiedLabelTakesItsNumberWithIt)
{
    build(L"segment_by_two_points3", {A, B});
    sDEObject* label = build(L"length_of_object3", {middle}, glabel);
    useTool(L"text_tool");
    click(spotOfLabel(label));
    ASSERT_EQ(de::askObject(activeTool(), get_text_editor_target), label);
    TKTextParse(de::getTextHandle(label), L"");
    key(DEReturnKey);
    EXPECT_TRUE(all(real).empty());
    EXPECT_EQ(activeTool(), named(L"arrow_tool"));
}

TEST_F(Texts, WhatIsWrittenBeforeAViewIsTurnedIsLeftToSave)
{
    build(L"segment_by_two_points3", {A, B});
    sDEObject* label = build(L"length_of_object3", {middle}, glabel);
    int isDirty = 0;
    send(set_document_dirty, &isDirty);
    const int steps = undoSteps();
    useTool(L"text_tool");
    click(spotOfLabel(label));
    TKTextParse(de::getTextHandle(label), L"long");
    drag(Spot{100, 100}, Spot{160, 120}, DE_MODIFIER_SECONDARY);
    EXPECT_EQ(undoSteps(), steps + 2);
    EXPECT_EQ(send(is_document_dirty), 1);
}

} // namespace
