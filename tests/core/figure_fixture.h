// Small classes to build figures with: a box for anything, numbers, and rules that compute a number from others.
#pragma once

#include "engine_fixture.h"

#include <cmath>
#include <functional>
#include <optional>

namespace figure {

// One numbering serves class ids, attribute names, element names and object ids, so the values
// must stay distinct; FigureTest::SetUp gives each its string.
enum Name { box = 9001, number, rule, special_number, in_numbers, out_number, value, first, second };

struct Rule {
    double constant;
    int runs;
};

// A test may look at every message, and answer it in place of the class.
inline std::function<std::optional<int>(sDEObject* object, int message, void* data)> intercept;

// The object must be a number or of a class derived from it, because the pointer is used
// unchecked. The reference leads into the object's own data and ends with it.
inline double& valueOf(sDEObject* object)
{
    return *static_cast<double*>(DEGetRep(object, number));
}
inline Rule& ruleOf(sDEObject* object)
{
    return *static_cast<Rule*>(DEGetRep(object, rule));
}

inline int answerRoot(sDEObject* object, int message, void* data)
{
    return DEGetClassMessageProc(names::object)(object, message, data);
}

// Last stop before the engine's own class: numbers and rules pass their messages on to here, after
// their own share of the work.
inline int answerBox(sDEObject* object, int message, void* data)
{
    // An empty optional lets the message go on to the class, while an answer of 0 still counts as
    // an answer.
    if (intercept)
        if (const auto answer = intercept(object, message, data)) return *answer;
    switch (message) {
    case names::query_accept_member: return 1;
    // Refusing this one name gives the tests an attribute that can't be set.
    case names::query_accept_attribute: return static_cast<DEQueryAcceptAttribute*>(data)->attribute != value;
    case names::create_links:
        DELinkInputAttribute(object, in_numbers);
        DELinkOutputAttribute(object, out_number);
        return 1;
    default: return answerRoot(object, message, data);
    }
}

// Most cases do their part and then fall through to answerBox. As special_number shares this
// procedure and the call goes straight to answerBox, the value is handled once and not again for
// the parent class.
inline int answerNumber(sDEObject* object, int message, void* data)
{
    switch (message) {
    case names::notify_creation: valueOf(object) = 0; break;
    case names::copy_value: valueOf(object) = valueOf(static_cast<sDEObject*>(data)); break;
    case names::serialize_value_elements:
        // std::to_wstring writes six decimals, so 0.1234567 is saved as 0.123457.
        DEInsertTreeRepChild(static_cast<sDETreeRep*>(data),
                             DECreateTreeRep(value, std::to_wstring(valueOf(object)).c_str()));
        break;
    case names::parse_value_element: {
        const auto element = static_cast<const sDETreeRep*>(data);
        // A readable number ends the message with 1 and unreadable text with -1; elements with
        // other names are left to answerBox.
        if (element->name == value) return DEParseDouble(element->text, nullptr, &valueOf(object)) == 1 ? 1 : -1;
        break;
    }
    default: break;
    }
    return answerBox(object, message, data);
}

// Halves are cut off, so that many results stay as they were when an input changes.
inline double compute(double constant, double sum)
{
    // With constant 0, the sums 4 and 5 both give 2, and 6 gives 3.
    return std::floor(constant + sum / 2);
}

inline int answerRule(sDEObject* object, int message, void* data)
{
    if (message == names::notify_creation) ruleOf(object) = {};
    const int answer = answerBox(object, message, data);
    if (message != names::operate || answer == 1) return answer; // the test may have destroyed the rule
    double sum = 0;
    for (int i = 0; i < DEGetAttributeSize(object, in_numbers); ++i)
        sum += valueOf(DEGetAttributeElement(object, in_numbers, i));
    // Counted ahead of the early return below, so that a run without a new result still shows.
    ++ruleOf(object).runs;
    sDEObject* output = DEGetAttributeElement(object, out_number, 0);
    const double result = compute(ruleOf(object).constant, sum);
    // An undefined output is written even if the result equals its value: a new number already
    // holds 0, and a rule that computes 0 would otherwise leave it undefined.
    if (!output || (DECheckObjectStateBits(output, DEDefined, DEDefined) && valueOf(output) == result)) return 1;
    valueOf(output) = result;
    DESetObjectStateBits(output, DEDefined, DEDefined);
    // Observers are told last, when the value and the DEDefined bit are both in place for them to
    // read.
    return DENotifyObservers(output, DEValueChanged);
}

} // namespace figure

class FigureTest : public EngineTest {
  protected:
    using Objects = std::vector<sDEObject*>;

    void SetUp() override
    {
        EngineTest::SetUp();
        using namespace figure;
        const std::pair<int, const wchar_t*> vocabulary[] = {{box, L"box"},
                                                             {number, L"number"},
                                                             {rule, L"rule"},
                                                             {special_number, L"special_number"},
                                                             {value, L"value"},
                                                             {first, L"first"},
                                                             {second, L"second"},
                                                             {in_numbers, L"in_numbers"},
                                                             {out_number, L"out_number"}};
        // The engine must take exactly the given id, as the enum values are used directly from
        // here on.
        for (const auto& [id, name] : vocabulary) ASSERT_EQ(DESetStringIndex(name, id), id);
        // Parents come before the classes derived from them. special_number adds no data of its
        // own, so valueOf finds its double in the part that belongs to number.
        ASSERT_EQ(DERegisterClass(box, names::object, 0, answerBox), 1);
        ASSERT_EQ(DERegisterClass(number, box, sizeof(double), answerNumber), 1);
        ASSERT_EQ(DERegisterClass(special_number, number, 0, answerNumber), 1);
        ASSERT_EQ(DERegisterClass(rule, box, sizeof(Rule), answerRule), 1);
        document = make(box);
    }
    void TearDown() override
    {
        // The handler outlives the test body, whose local variables it may refer to, so it has to
        // go before the destruction below sends more messages.
        figure::intercept = nullptr;
        DEDestroyObject(document);
        DEProcessTasks(0);
        EngineTest::TearDown();
    }

    // Gives null if the class is unknown or the owner refuses the member.
    sDEObject* make(int classId, sDEObject* owner = nullptr) { return DECreateObject(classId, owner, nullptr); }

    // A rule that computes a new number.
    sDEObject* makeRule(const Objects& inputs, double constant = 0)
    {
        sDEObject* relation = make(figure::rule, document);
        figure::ruleOf(relation).constant = constant;
        DESetAttribute(relation, figure::in_numbers, static_cast<int>(inputs.size()), inputs.data());
        // The document owns the output, not the rule, so the number stays when the rule is
        // destroyed.
        sDEObject* output = make(figure::number, document);
        DESetAttribute(relation, figure::out_number, 1, &output);
        return relation;
    }
    static sDEObject* outputOf(sDEObject* relation) { return DEGetAttributeElement(relation, figure::out_number, 0); }

    // Changes a rule without inputs, as a drag does.
    static void change(sDEObject* relation, double constant)
    {
        figure::ruleOf(relation).constant = constant;
        // No input can set off such a rule, so it is scheduled by hand and runs in the next
        // DEProcessTasks.
        DEScheduleOperate(relation);
    }

    // Class 0 stands for any class. The result is a copy of the list, which doesn't follow later
    // changes.
    static Objects membersOf(sDEObject* owner, int classId = 0)
    {
        Objects members;
        DEObjectStreamToVector stream(members);
        DEGetMembersMatchingClass(owner, classId, stream);
        return members;
    }

    sDEObject* document = nullptr;
};
