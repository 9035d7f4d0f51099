// Macros: a stored construction, applied to other objects.

#include "module_fixture.h"

using namespace names;

namespace {

class MacrosTest : public ModuleTest {
  protected:
    sDEObject* number(sDEObject* owner, const wchar_t* text, const wchar_t* id = nullptr, unsigned role = 0)
    {
        sDEObject* object = DECreateObject(int_, owner, nullptr);
        parse(object, value, text);
        if (id) DEAssignSpecificID(object, DEGetStringIndex(id, 1));
        DESetObjectStateBits(object, role, role);
        return object;
    }
    static int intOf(sDEObject* object)
    {
        int value = -1;
        DEProcessMessage(object, get_int_value, &value);
        return value;
    }
    static std::vector<sDEObject*> members(sDEObject* owner, int classId = 0)
    {
        std::vector<sDEObject*> found;
        DEGetMembersMatchingClass(owner, classId, DEObjectStreamToVector(found));
        return found;
    }
    // c = (a + b) * a
    sDEObject* makeMacro()
    {
        sDEObject* construction = create(macro);
        sDEObject* a = number(construction, L"1", L"a", DEMacroIn);
        sDEObject* b = number(construction, L"1", L"b", DEMacroIn);
        sDEObject* sum = number(construction, L"0");
        sDEObject* c = number(construction, L"0", L"c", DEMacroOut);
        sDEObject* adder = DECreateObject(int_sum, construction, nullptr);
        sDEObject* multiplier = DECreateObject(int_product, construction, nullptr);
        set(adder, in_pos_ints, {a, b});
        set(adder, out_int, {sum});
        set(multiplier, in_ints, {sum, a});
        set(multiplier, out_int, {c});
        DEAssignIDToMembers(construction);
        return construction;
    }
    sDEObject* apply(sDEObject* construction, sDEObject* a, sDEObject* b, sDEObject* c)
    {
        sDEObject* instance = create(macro_instance);
        set(instance, in_macro, {construction});
        set(instance, DEGetStringIndex(L"a", 1), {a});
        set(instance, DEGetStringIndex(L"b", 1), {b});
        if (c) set(instance, DEGetStringIndex(L"c", 1), {c});
        DEProcessTasks(0);
        return instance;
    }
};

TEST_F(MacrosTest, InstancesComputeAndAreStored)
{
    sDEObject *construction = makeMacro(), *two = number(document, L"2"), *three = number(document, L"3");
    sDEObject* result = number(document, L"0");
    DEAssignIDToMembers(document); // the same numbers as inside the macro
    sDEObject* instance = apply(construction, two, three, result);
    EXPECT_EQ(intOf(result), 10);
    EXPECT_EQ(members(instance).size(), 3u); // the sum and the relations
    parse(three, value, L"5");
    DEProcessTasks(0);
    EXPECT_EQ(intOf(result), 14);

    DEAssignIDToMembers(document);
    const int places[] = {DEGetID(instance), DEGetID(three), DEGetID(result)};
    const std::wstring before = xml(document);
    reopen();
    EXPECT_EQ(xml(document), before);
    instance = DEGetMemberByID(document, places[0]);
    for (sDEObject* object : members(document)) DEScheduleUpdateLinks(object);
    for (sDEObject* object : members(instance)) DEScheduleUpdateLinks(object);
    DEProcessTasks(0);
    EXPECT_EQ(members(instance).size(), 3u);
    parse(DEGetMemberByID(document, places[1]), value, L"-1");
    DEProcessTasks(0);
    EXPECT_EQ(intOf(DEGetMemberByID(document, places[2])), 2);
}

// Without a counterpart the member itself is cloned; a name that the macro doesn't know makes the instance useless.
TEST_F(MacrosTest, InstancesMatchTheirMacro)
{
    sDEObject *construction = makeMacro(), *two = number(document, L"2");
    sDEObject* instance = apply(construction, two, two, nullptr);
    EXPECT_EQ(intOf(DEGetMemberByID(instance, DEGetStringIndex(L"c", 0))), -1);

    instance = create(macro_instance);
    set(instance, in_macro, {construction});
    set(instance, DEGetStringIndex(L"unknown", 1), {two});
    EXPECT_EQ(DEProcessMessage(instance, create_links, nullptr), -1);
    DEProcessTasks(0);
    EXPECT_TRUE(members(instance).empty());
}

} // namespace
