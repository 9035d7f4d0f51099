// Documents with damage of every kind: the program may refuse them or read a part, but it goes on.

#include "module_fixture.h"

#include <random>

using namespace names;

namespace {

const std::string sound = R"(<folder>
<real><id>%1</id><value>3</value><length_dimension>1</length_dimension></real>
<real><id>%2</id><value>infinite</value></real>
<ref><id>%3</id><target>%1</target></ref>
<seq><id>%4</id><elements>%1 %2 %3</elements></seq>
<int><id>%5</id><value>2</value></int>
<seq_element><id>%6</id><target>%4</target><index>%5</index></seq_element>
<expression><id>%7</id><value>$0*$1.x+2cm</value></expression>
<expression><id>%8</id></expression>
<expression_instance><id>%9</id><in_expression>%7</in_expression><in_objects>%1 %6</in_objects>
<out_expression>%8</out_expression></expression_instance>
<real><id>%10</id></real>
<real_facet_of_object><id>%11</id><facet>x</facet><in_object>%8</in_object><out_real>%10</out_real>
</real_facet_of_object>
<real><id>%12</id></real>
<object_copy_of_object><id>%13</id><in_object>%10</in_object><out_object>%12</out_object></object_copy_of_object>
<macro><id>%14</id><int><id>value</id><state>macro_in</state><value>1</value></int>
<int><id>speed</id><state>macro_out</state></int>
<int_sum><id>%1</id><in_pos_ints>value value</in_pos_ints><out_int>speed</out_int></int_sum></macro>
<int><id>%15</id></int>
<macro_instance><id>%16</id><in_macro>%14</in_macro><value>%5</value><speed>%15</speed></macro_instance>
<settings><id>%17</id><time>12</time><settings><id>text</id><x>1.5</x></settings></settings>
<animation_data><id>%18</id><state>animated</state><speed>2</speed><speed_unit>rpm</speed_unit></animation_data>
<bitmap><id>%19</id><png_data>iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==
</png_data></bitmap>
<gstyle><id>%20</id><graphic_style>%20</graphic_style><point_size>%1</point_size></gstyle>
<glabel><id>%21</id><value>x</value><graphic_style>%20</graphic_style></glabel>
<free_label><id>%22</id><in_target>%8</in_target><out_label>%21</out_label></free_label>
</folder>)";

using DamageTest = ModuleTest;

TEST_F(DamageTest, DamagedDocumentsDoNoHarm)
{
    const sDEConsole silent{de::nullSendCommandProc, de::nullPutStringProc, nullptr};
    DESetConsole(&silent);
    std::mt19937 random(7);
    const auto below = [&](size_t limit) { return random() % limit; };
    int readable = 0;
    for (int round = 0; round < 2000; ++round) {
        std::string text = sound;
        for (size_t changes = below(4) + (round > 0); changes > 0; --changes) {
            // References to wrong objects are the damage that reading doesn't notice.
            const size_t place = text.find('%', below(text.size()));
            if (below(4) && place != text.npos)
                text.replace(place, text.find_first_of("< ", place) - place, "%" + std::to_string(1 + below(22)));
            else if (below(2))
                text[below(text.size())] = static_cast<char>(' ' + below(95));
            else
                text.erase(below(text.size()), below(30));
        }
        sDETreeRep* tree = DEParseTreeRepFromString(text.data(), static_cast<int>(text.size()));
        if (!tree) continue;
        int problems = 0;
        sDEObject* object = DEParseObjectChecked(tree, nullptr, nullptr, &problems);
        DEDestroyTreeRep(tree);
        if (!object) continue;
        ++readable;
        std::vector<sDEObject*> members;
        DEGetMembersMatchingClass(object, 0, DEObjectStreamToVector(members));
        for (sDEObject* member : members) DEUpdatePrimitiveActivity(member);
        for (sDEObject* member : members) DEScheduleUpdateLinks(member);
        for (sDEObject* member : members) DEScheduleOperate(member);
        DEProcessTasks(1000);
        for (sDEObject* member : members)
            for (const wchar_t* name : {L"x", L"desc", L"type"}) facet(member, name);
        if (round == 0) {
            EXPECT_EQ(problems, 0);
            EXPECT_EQ(facet(DEGetMemberByID(object, -12), L"x"), L"<zvsex>11.00</zvsex>");
        }
        xml(object);
        DEDestroyObject(object);
        DEProcessTasks(1000);
    }
    EXPECT_GT(readable, 2000 / 4);
}

} // namespace
