// The life of objects: who is told what and when, and what becomes of ids, links and references.
#include "figure_fixture.h"

#include <climits>

using namespace figure;

namespace {

// Adds a log of notifications to the figure classes. A test calls record, does something to the
// objects, and compares takeLog with the expected order.
struct ObjectTest : FigureTest {
    // Writes down the messages with these names, as "owner notify_member_added".
    void record(std::vector<std::pair<sDEObject*, std::wstring>> known)
    {
        // The list of names is copied into the handler, which stays in use after record returns.
        // Objects created later are therefore logged as "new" until record is called again.
        intercept = [this, known](sDEObject* object, int message, void*) -> std::optional<int> {
            const std::wstring name = DEGetString(message);
            if (!name.starts_with(L"notify_")) return {};
            std::wstring who = L"new";
            for (const auto& [other, otherName] : known)
                if (other == object) who = otherName;
            // The prefix "notify_" has 7 characters, so notify_member_added to the owner is logged
            // as "owner member_added".
            log.push_back(who + L" " + name.substr(7));
            // The empty answer keeps the log a mere listener: the class still handles the message.
            return {};
        };
    }
    // Empties the log as it hands it over, so each comparison covers just the steps since the one
    // before.
    std::vector<std::wstring> takeLog() { return std::exchange(log, {}); }

    std::vector<std::wstring> log;
    using Log = std::vector<std::wstring>;
};

TEST_F(ObjectTest, ClassesAddTheirDataToThatOfTheirParents)
{
    // An id that is taken can't be registered again, even with another parent.
    EXPECT_EQ(DERegisterClass(number, 0, 8, answerNumber), -1);
    EXPECT_EQ(DEIsClassA(special_number, number), 1);
    EXPECT_EQ(DEIsClassA(number, special_number), 0);
    // Class 0 counts as an ancestor of any id, even one that isn't registered, while such an id
    // isn't even of its own class.
    EXPECT_EQ(DEIsClassA(12345, 0), 1);
    EXPECT_EQ(DEIsClassA(12345, 12345), 0);
    // A message nobody handles gives 0 from a known class; -1 tells that the class itself is
    // unknown.
    EXPECT_EQ(DEProcessClassMessage(names::object, DEAnyMessage{5000}, nullptr), 0);
    EXPECT_EQ(DEProcessClassMessage(12345, DEAnyMessage{5000}, nullptr), -1);

    // A class whose parent's data has an odd size still finds its own aligned.
    enum { odd = 9101, aligned };
    // Five bytes of data would put the next part at an odd offset. Where a double is aligned to 8,
    // the part for aligned has to start at least 8 bytes after that of odd, not 5.
    ASSERT_EQ(DERegisterClass(odd, box, 5, answerBox), 1);
    ASSERT_EQ(DERegisterClass(aligned, odd, sizeof(double), answerBox), 1);
    sDEObject* object = make(aligned, document);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(DEGetRep(object, aligned)) % alignof(double), 0u);
    EXPECT_GE(static_cast<char*>(DEGetRep(object, aligned)) - static_cast<char*>(DEGetRep(object, odd)), 5);
    // The class box was registered with 0 bytes, so there is no data to point to.
    EXPECT_EQ(DEGetRep(document, box), nullptr);
    EXPECT_EQ(DEGetRep(object, 12345), nullptr);
    EXPECT_EQ(DEIsA(object, odd), 1);
    EXPECT_EQ(DEIsA(object, number), 0);
    EXPECT_EQ(make(12345, document), nullptr);
}

TEST_F(ObjectTest, EverybodyHearsOfBirthMoveAndDeathInOrder)
{
    sDEObject* owner = make(box, document);
    record({{document, L"document"}, {owner, L"owner"}});
    sDEObject* object = make(number, owner);
    EXPECT_EQ(takeLog(), (Log{L"new creation", L"owner member_added", L"new owner_changed"}));

    sDEObject* member = make(number, object);
    sDEObject* holder = make(box, document);
    sDEObject* observer = make(box, document);
    // The object stands twice in one attribute, yet the holder is to hear of its end just once.
    sDEObject* both[] = {object, object};
    DESetAttribute(holder, in_numbers, 2, both);
    DERegisterObserverInSubject(observer, object, DEValueChanged, DESendMessage);
    DERegisterObserverInSubject(observer, object, DEActivityChanged, DESendMessage);
    DERegisterObserverInSubject(observer, object, DEActivityChanged, DESendMessage); // the same link again
    // The names are given again because the objects made since the first call would all be logged
    // as "new".
    record({{document, L"document"},
            {owner, L"owner"},
            {object, L"object"},
            {member, L"member"},
            {holder, L"holder"},
            {observer, L"observer"}});
    takeLog();
    DENotifyObservers(object, DEValueChanged);
    EXPECT_EQ(takeLog(), Log{L"observer subject_value_changed"});

    EXPECT_EQ(DESetOwner(object, document), 1);
    // The object hears of two changes of owner, since it has none for a moment between leaving the
    // old one and joining the new one.
    EXPECT_EQ(takeLog(), (Log{L"owner member_removed", L"object owner_changed", L"document member_added",
                              L"object owner_changed"}));

    DEDestroyObject(object);
    // Holders hear first, then the object leaves its owner and its members end, and its own
    // destruction comes last. The observer is disconnected twice, once for each kind of link; the
    // repeated registration adds no third.
    EXPECT_EQ(takeLog(),
              (Log{L"holder attribute_destroyed", L"document member_removed", L"object owner_changed",
                   L"object member_removed", L"member owner_changed", L"member destruction",
                   L"observer subject_disconnected", L"observer subject_disconnected", L"object destruction"}));
    // The attribute keeps its length, and the places of the destroyed object read as null.
    EXPECT_EQ(DEGetAttributeSize(holder, in_numbers), 2);
    EXPECT_EQ(DEGetAttributeElement(holder, in_numbers, 1), nullptr);
}

TEST_F(ObjectTest, HandlersMayDestroyWhatIsUnderWay)
{
    // A relation destroys itself while it operates, and another its owner.
    sDEObject* owner = make(box, document);
    sDEObject* relations[] = {makeRule({}, 1), makeRule({}, 1)};
    // With this owner, the second relation is destroyed by way of its owner in the middle of its
    // own operate.
    DESetOwner(relations[1], owner);
    // An observer destroys the next observer and then the subject.
    sDEObject* subject = make(number, document);
    sDEObject* observers[] = {make(box, document), make(box, document), make(box, document)};
    for (sDEObject* observer : observers) DERegisterObserverInSubject(observer, subject, DEValueChanged, DESendMessage);
    // A member takes its owner along when it ends.
    sDEObject* doomed = make(box, document);
    sDEObject* member = make(box, doomed);
    make(box, doomed);

    int told = 0;
    intercept = [&](sDEObject* object, int message, void*) -> std::optional<int> {
        if (message == names::operate) {
            // The answer 1 makes answerRule return at once, without touching the data of a rule
            // that is gone.
            DEDestroyObject(object == relations[0] ? object : owner);
            return 1;
        }
        if (message == names::notify_subject_value_changed) {
            ++told;
            DEDestroyObject(observers[1]);
            DEDestroyObject(subject);
        }
        if (message == names::notify_destruction && object == member) {
            // The owner is destroyed while its member is still ending, which leads back to that
            // member. Scheduling the ending member as well puts a task in the way of the
            // DEProcessTasks below.
            DEDestroyObject(doomed);
            DEScheduleOperate(object);
        }
        return {};
    };
    DENotifyObservers(subject, DEValueChanged);
    // The first observer told destroys observers[1] and the subject, so the remaining ones hear
    // nothing.
    EXPECT_EQ(told, 1);
    DEDestroyObject(member);
    // Counted after doomed has gone, so the difference of 2 is the first relation and owner. The
    // second relation was a member of owner, and the outputs of both stay in the document.
    const size_t left = membersOf(document).size();
    DEProcessTasks(0);
    EXPECT_EQ(membersOf(document).size(), left - 2);
}

TEST_F(ObjectTest, OwnersRefuseMembersAndObjectsNeverOwnThemselves)
{
    sDEObject* outer = make(box, document);
    sDEObject* inner = make(box, outer);
    // The refusal costs outer its old owner too: it isn't put back into the document, and the test
    // has to do that itself.
    EXPECT_EQ(DESetOwner(outer, inner), 0);
    EXPECT_EQ(DEGetOwner(outer), nullptr);
    EXPECT_EQ(DESetOwner(outer, document), 1);
    // The handler refers to this variable, so each assignment below changes how owners answer from
    // then on.
    int answer = 0;
    intercept = [&](sDEObject*, int message, void*) -> std::optional<int> {
        return message == names::query_accept_member ? std::optional(answer) : std::nullopt;
    };
    EXPECT_EQ(make(box, document), nullptr);
    EXPECT_EQ(DESetOwner(inner, document), 0);
    EXPECT_EQ(DEGetOwner(inner), nullptr);
    answer = -1;
    EXPECT_EQ(DESetOwner(inner, document), -1);
    // An error from the owner is not a refusal here: DESetOwner passes the -1 on, but creation
    // still yields an object.
    EXPECT_NE(make(box, document), nullptr);
    answer = 1;
    EXPECT_EQ(DESetOwner(inner, document), 1);

    // The object leaves its owner at once, and its destruction is left to DEProcessTasks.
    EXPECT_EQ(DEDestroyObjectLater(inner), 0);
    EXPECT_EQ(DEGetOwner(inner), nullptr);
    EXPECT_EQ(DEProcessTasks(0), 1);
}

TEST_F(ObjectTest, IdsAreUniqueAmongTheMembersOfAnOwner)
{
    sDEObject* a = make(box, document);
    sDEObject* b = make(box, document);
    // Numbers count downward from -1: a and b get -1 and -2, and c gets -3 afterwards. An object
    // that has an id, or has no owner, gets none and the answer is 0.
    EXPECT_EQ(DEAssignIDToMembers(document), 1);
    sDEObject* c = make(box, document);
    EXPECT_EQ(DEAssignID(c), 1);
    EXPECT_EQ(DEAssignID(c), 0);
    EXPECT_EQ(DEAssignID(document), 0);
    EXPECT_EQ((std::vector{DEGetID(a), DEGetID(b), DEGetID(c)}), (std::vector{-1, -2, -3}));

    // The number -2 belongs to b, so c keeps its -3 until the name replaces it.
    EXPECT_EQ(DEAssignSpecificID(c, -2), 0);
    EXPECT_EQ(DEAssignSpecificID(c, first), 1);
    sDEObject* inner = make(box, a);
    EXPECT_EQ(DEGetMemberByID(document, first), c);
    EXPECT_EQ(DEGetMemberByID(inner, first), c); // names are searched upward
    EXPECT_EQ(DEGetMemberByID(a, -2), nullptr);  // numbers are not

    // Inside a the number -2 is free, though b has it in the document. After the move inner has no
    // id, so the two can't clash.
    EXPECT_EQ(DEAssignSpecificID(inner, -2), 1);
    EXPECT_EQ(DESetOwner(inner, document), 1);
    EXPECT_EQ(DEGetID(inner), 0);

    // Numbers out of a damaged file neither take memory nor run out.
    EXPECT_EQ(DEAssignSpecificID(a, -INT_MAX), 1);
    EXPECT_EQ(DEAssignSpecificID(b, -1000), 1);
    EXPECT_EQ(DEGetMemberByID(document, -INT_MAX), a);
    // With 2000 new objects, a plain count downward would run into b at -1000. Each new id must be
    // negative and lead back to its own object.
    for (int i = 0; i < 2000; ++i) {
        sDEObject* next = make(box, document);
        ASSERT_EQ(DEAssignID(next), 1);
        ASSERT_LT(DEGetID(next), 0);
        ASSERT_EQ(DEGetMemberByID(document, DEGetID(next)), next);
    }
    EXPECT_EQ(DEGetMemberByID(document, -1000), b);
    // The number that a gave up is not handed out again.
    EXPECT_EQ(DEGetMemberByID(document, -1), nullptr);
}

TEST_F(ObjectTest, StateBitsChangeWithinTheirRules)
{
    sDEObject* object = make(number, document);
    // The mask selects the bits to change and bits holds their new values. Each row starts from
    // the state the previous one left, so their order matters; from the second row on, 1 goes with
    // a changed state and 0 with an unchanged one.
    const struct {
        int mask, bits, result, state;
    } steps[] = {
        {DEActive, 0, 1, DEActive}, // what can't be inactive is active
        {DEActive, 0, 0, DEActive},
        {0x2000, 0x2000, 0, DEActive}, // not settable
        {DEHint, DEHint, 0, DEActive}, // only from birth
        {DEInactivable | DEActive, DEInactivable, 1, DEInactivable},
        {DEActive, DEActive, 1, DEInactivable | DEActive},
        {DEActive, 0, 1, DEInactivable},
    };
    for (const auto& step : steps) {
        EXPECT_EQ(DESetObjectStateBits(object, step.mask, step.bits), step.result);
        // The mask -1 has all bits set and so reads the whole state.
        EXPECT_EQ(DEGetObjectStateBits(object, -1), step.state);
    }
    EXPECT_EQ(DEGetObjectStateBits(nullptr, 1), -1);

    DESetObjectStateBits(object, 0x807, 0x807);
    sDEObject* copy = make(number, document);
    // answerNumber copies just the double; the state bits come across further up, after it has
    // passed the message on.
    DEProcessMessage(copy, names::copy_value, object);
    EXPECT_EQ(DEGetObjectStateBits(copy, -1), DEDefined | DEInactivable | DENoDisplay | DENoPicking);
}

TEST_F(ObjectTest, DescriptionsNameIdClassAndOwner)
{
    sDEObject* object = make(number, document);
    DEAssignSpecificID(object, -3);
    // Pointers look different from platform to platform, so the expected text is made with a wide
    // stream as well.
    const auto address = [](const void* pointer) {
        std::wostringstream text;
        text << pointer;
        return text.str();
    };
    // The cast gives the null pointer the type of an object, so that it is described like one.
    de::Message(DEDebug) << object << document << static_cast<sDEObject*>(nullptr);
    EXPECT_EQ(messages(), L"DEBUG: [object %3 (" + address(object) + L") of class 'number' " + address(document) +
                              L"][object (" + address(document) + L") of class 'box' not owned][object <null>]\n");
}

TEST_F(ObjectTest, AttributesHoldReferencesByIdAndByPointer)
{
    sDEObject* holder = make(box, document);
    // The null in the middle keeps its place and doesn't shorten the list.
    sDEObject* list[] = {make(number, document), nullptr, make(number, document)};
    EXPECT_EQ(DESetAttribute(holder, in_numbers, 3, list), 1);
    EXPECT_EQ(DESetAttribute(holder, in_numbers, 3, list), 0);
    EXPECT_EQ(DEGetAttributeElement(holder, in_numbers, 1), nullptr);
    EXPECT_EQ(DEGetAttributeElement(holder, in_numbers, 2), list[2]);
    EXPECT_EQ(DEGetAttributeElement(holder, in_numbers, 3), nullptr);
    EXPECT_EQ(DESetAttribute(holder, value, 1, list), -1); // the class knows no such attribute
    EXPECT_EQ(DEGetAttributeSize(holder, value), 0);
    EXPECT_EQ(DESetAttribute(holder, out_number, 1, list), 1);
    std::vector<int> attributes;
    DEIntegerStreamToVector stream(attributes);
    EXPECT_EQ(DEGetAttributeNames(holder, &stream.stream), 2);
    EXPECT_EQ(attributes, (std::vector<int>{in_numbers, out_number}));
    // Setting no elements empties the attribute, and doing so again changes nothing, hence the 0.
    EXPECT_EQ(DESetAttribute(holder, out_number, 0, nullptr), 1);
    EXPECT_EQ(DESetAttribute(holder, out_number, 0, nullptr), 0);

    // A named object that comes back is found again; one with a number is not.
    DEAssignSpecificID(list[0], first);
    DEAssignSpecificID(list[2], -7);
    // Setting an equal list has no effect, as the 0 further up shows. Clearing first makes the
    // attribute take its references anew, now that both objects have ids.
    DEClearAttribute(holder, in_numbers);
    DESetAttribute(holder, in_numbers, 3, list);
    DEDestroyObject(list[0]);
    DEDestroyObject(list[2]);
    EXPECT_EQ(DEGetAttributeElement(holder, in_numbers, 0), nullptr);
    sDEObject* again[] = {make(number, document), make(number, document)};
    DEAssignSpecificID(again[0], first);
    DEAssignSpecificID(again[1], -7);
    // The new object with the name first fills the place of the destroyed one without another
    // DESetAttribute, while the place of -7 stays empty.
    EXPECT_EQ(DEGetAttributeElement(holder, in_numbers, 0), again[0]);
    EXPECT_EQ(DEGetAttributeElement(holder, in_numbers, 2), nullptr);

    // The second argument asks for a defined object, and the third for a class, where 0 accepts
    // any. A number passes as a box but not as a rule, even when it needn't be defined.
    EXPECT_EQ(DECheckAttribute(again[0], 1, 0), nullptr);
    DESetObjectStateBits(again[0], DEDefined, DEDefined);
    EXPECT_EQ(DECheckAttribute(again[0], 1, box), again[0]);
    EXPECT_EQ(DECheckAttribute(again[0], 0, rule), nullptr);
}

TEST_F(ObjectTest, OneObjectTakesThePlaceOfAnother)
{
    sDEObject* source = makeRule({}, 6);
    sDEObject* user = makeRule({outputOf(source)});
    DEProcessTasks(0);
    sDEObject* old = outputOf(source);
    sDEObject* target = make(number, document);
    EXPECT_EQ(DERedirectAllLinks(old, old), 0);
    // Both ends move: source now writes to target, and user reads from it.
    EXPECT_EQ(DERedirectAllLinks(old, target), 1);
    EXPECT_EQ(outputOf(source), target);
    EXPECT_EQ(DEGetFirstMatchingObserver(old, DEOutputOf, 0), nullptr);
    EXPECT_EQ(DEGetFirstMatchingObserver(target, DEOutputOf, rule), source);
    Objects users;
    DEObjectStreamToVector stream(users);
    // Both calls append to the same stream, so users holds the observer first and then the
    // subject.
    EXPECT_EQ(DEGetObservers(target, DEValueChanged, DEOperateAction, stream), 1);
    EXPECT_EQ(DEGetMatchingSubjects(user, DEValueChanged, number, stream), 1);
    EXPECT_EQ(users, (Objects{user, target}));
    // With the old number gone, the new value can reach user just through target: source gives 40,
    // and user computes floor(0 + 40 / 2) = 20.
    DEDestroyObject(old);
    change(source, 40);
    DEProcessTasks(0);
    EXPECT_EQ(valueOf(outputOf(user)), 20);
}

} // namespace
