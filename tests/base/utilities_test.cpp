// The functions that every module calls: texts, numbers for people, boxes, implicit objects, settings.

#include "module_fixture.h"

using namespace names;

namespace {

const int spot = 9020;   // a point in space
const int finder = 9021; // a relation that answers as it is told
int finder_answer;

struct Spot {
    de::Point3 point;
};

class UtilitiesTest : public ModuleTest {
  protected:
    void SetUp() override
    {
        ModuleTest::SetUp();
        const auto handle = [](const Spot& rep, sMKPoint3*& out) { out = rep.point; };
        const auto equal = [](sDEObject*(&pair)[2]) { return pair[0] && pair[1] ? finder_answer : 0; };
        const auto name = [](DEInputVariableName& request) {
            request.out->putString(request.out->context, L"b", 1);
            return finder_answer;
        };
        ASSERT_TRUE(de::registerClass(de::Class<Spot>{.id = spot, .messages = {{get_mk_handle, handle}}}));
        ASSERT_TRUE(de::registerClass(de::Class<>{.id = finder,
                                                  .messages = {{query_accept_member, 1},
                                                               {operate, [] { return finder_answer; }},
                                                               {are_outputs_equal, equal},
                                                               {get_expression_input_var_name, name}}}));
        finder_answer = 1;
    }
    int members() const
    {
        std::vector<sDEObject*> all;
        DEGetMembersMatchingClass(document, 0, DEObjectStreamToVector(all));
        return static_cast<int>(all.size());
    }
    void say(const wchar_t* name, const wchar_t* text)
    {
        DEAssignSpecificID(create(string), DEGetStringIndex(name, 1));
        EXPECT_TRUE(de::setStringValue(document, name, text));
    }
};

TEST_F(UtilitiesTest, EncodeText)
{
    std::string bytes = "=";
    de::utf8Encode(bytes, L"aé\u221a\U0001f600z");
    EXPECT_EQ(bytes, "=a\xc3\xa9\xe2\x88\x9a\xf0\x9f\x98\x80z");
    std::wstring text;
    de::utf8Decode(text, bytes + "\xe2\x88");
    EXPECT_EQ(text, L"=aé\u221a\U0001f600z");
    de::urlEncode(bytes, L"a b/°~c");
    EXPECT_EQ(bytes, "a%20b/%C2%B0%7Ec");
    de::htmlEncode(text, L"a<b> & \"°'");
    EXPECT_EQ(text, L"a&lt;b&gt; &amp; &quot;&#176;&apos;");
    de::htmlEncode(text, nullptr);
    EXPECT_FALSE(text.empty());

    const auto list = [](const wchar_t* items) { return DEParseStringList(items, L',').size(); };
    EXPECT_EQ(list(L"ab,cd"), 2u);
    EXPECT_EQ(list(L"ab,c,de"), 1u);
    EXPECT_EQ(list(L",ab"), 0u);
}

TEST_F(UtilitiesTest, WriteNumbersForPeople)
{
    const struct {
        double value;
        int precision;
        wchar_t variable;
        int exponent;
        bool withSign, showZero;
        const wchar_t* text;
    } decimals[] = {{3.14159, 4, 0, 0, false, false, L"3,1416"},
                    {1.5e20, 2, 0, 0, false, false, L"1,50e+20"},
                    {-2, 1, L'y', 1, true, false, L"-2,0y"},
                    {0.25, 2, L'x', 3, true, false, L"+0,25x^3"},
                    {0, 2, L'x', 1, true, false, L""},
                    {0, 2, 0, 0, false, true, L"0,00"},
                    {-0.04, 1, 0, 0, false, true, L"0,0"},
                    {-0.06, 1, 0, 0, false, true, L"-0,1"},
                    {-0.4, 0, L'y', 1, true, false, L"+0y"},
                    {1.25, 1, 0, 0, false, false, L"1,3"},
                    {-0.35, 1, 0, 0, false, false, L"-0,4"},
                    {1.0049999, 2, 0, 0, false, false, L"1,00"},
                    {9.9e13, 0, 0, 0, false, false, L"99000000000000"},
                    {1.0 / 3, 99, 0, 0, false, false, L"0,333333333333333"},
                    {7.4, -3, 0, 0, false, false, L"7"}};
    const GermanNumbers german;
    for (const auto& row : decimals) {
        std::wstring text;
        EXPECT_EQ(de::appendRealMonomial(text, row.value, row.precision, row.variable, row.exponent, row.withSign,
                                         row.showZero, L','),
                  *row.text != 0);
        EXPECT_EQ(text, row.text);
    }

    const struct {
        MKRealApproximation value;
        int exponent;
        bool withSign;
        const wchar_t* text;
    } exact[] = {{{1, 1, 5, 2}, 0, false, L"(1+√5)/2"}, {{-1, 1, 5, 2}, 0, false, L"(√5-1)/2"},
                 {{-1, 1, 5, 1}, 0, false, L"-1+√5"},   {{2, -3, 2, 1}, 1, true, L"+(2-3√2)x"},
                 {{0, -1, 2, 2}, 1, false, L"-√2x/2"},  {{3, 0, 0, 4}, 2, true, L"+3x^2/4"},
                 {{1, 0, 0, 3}, 1, false, L"x/3"},      {{-1, 0, 0, 1}, 0, false, L"-1"},
                 {{5, 0, 0, 0}, 1, false, L"∞"},        {{0, 0, 0, 1}, 1, true, L""}};
    for (const auto& row : exact) {
        std::wstring text;
        EXPECT_EQ(de::appendRationalMonomial(text, row.value, L'x', row.exponent, row.withSign, false), *row.text != 0);
        EXPECT_EQ(text, row.text);
    }

    const std::pair<MKUnits, const wchar_t*> units[] = {
        {{0, 1, 0}, L" cm"},     {{0, 3, 0}, L" cm^3"}, {{0, 1, -2}, L" cm/s^2"}, {{0, 0, -1}, L" s^-1"},
        {{0, 2, 1}, L" cm^2.s"}, {{1, 0, 0}, L"°"},     {{2, 0, 0}, L" rad"},     {{0, 0, 0}, L""}};
    for (const auto& [unit, expected] : units) {
        std::wstring text;
        EXPECT_EQ(de::appendUnits(text, &unit), 1);
        EXPECT_EQ(text, expected);
    }
    EXPECT_EQ(de::gcd(-12, 18), 6);
    EXPECT_EQ(de::gcd(0, 0), 0);

    // The language that is loaded says how numbers are written.
    sDEObject* object = DECreateObject(int_, create(folder), nullptr);
    EXPECT_EQ(de::getDecimalSeparator(object), L'.');
    EXPECT_EQ(de::getCoordinateSeparator(object), L',');
    say(L"real_decimal_separator_string", L",");
    say(L"real_coordinates_separator_string", L"; ");
    EXPECT_EQ(de::getDecimalSeparator(object), L',');
    EXPECT_EQ(de::getCoordinateSeparator(object), L';');
}

TEST_F(UtilitiesTest, FillInDescriptions)
{
    std::vector<sDEObject*> objects;
    for (int i = 0; i < 12; ++i) DEAssignID(objects.emplace_back(create(int_)));
    const struct {
        const wchar_t* text;
        int argument, answer;
        const wchar_t* expected;
    } cases[] = {{L"${12} on ${1} and ${1}", 1, 1, L"${12} on ${-3} and ${1}"},
                 {L"", 1, 0, L"(${-3})"},
                 {L"(${-1})", 1, 0, L"(${-1},${-3})"},
                 {L"plain", 1, 0, L"plain"}};
    for (const auto& row : cases) {
        std::wstring text = row.text;
        EXPECT_EQ(de::setDescriptionStringArg(text, row.argument, objects[2]), row.answer);
        EXPECT_EQ(text, row.expected);
    }
    std::wstring text = L"${0} of ${0}, ${1}";
    EXPECT_EQ(de::setStringArg(text, 0, L"<${0}>"), 1);
    EXPECT_EQ(text, L"<${0}> of <${0}>, ${1}");
    EXPECT_EQ(de::setStringArg(text, 7, L""), 0);

    text.clear();
    de::appendInputVarName(text, objects[0]);
    EXPECT_EQ(text, L"");
    sDEObject* tool = create(finder);
    de::appendInputVarName(text, DECreateObject(int_, tool, nullptr));
    EXPECT_EQ(text, L"<zvsnor>&nbsp;[b]</zvsnor>");
}

TEST_F(UtilitiesTest, AskAboutObjects)
{
    sDEObject *inner = create(folder), *object = DECreateObject(int_, inner, nullptr), *other = create(int_);
    EXPECT_EQ(DEGetTopOwner(object), document);
    EXPECT_EQ(DEGetTopOwner(document), document);
    EXPECT_EQ(DEGetTopOwner(nullptr), nullptr);

    sDEObject* reference = create(ref);
    set(reference, target, {object});
    set(reference, in_object, {});
    EXPECT_EQ(DELookupAttributeElement(reference, target, 0, 1, 0), nullptr);
    parse(object, value, L"2");
    EXPECT_EQ(DELookupAttributeElement(reference, target, 0, 1, int_), object);
    EXPECT_EQ(DELookupAttributeElement(reference, target, 0, 1, real), nullptr);

    EXPECT_EQ(de::areOutputsEqual(object, object), 1);
    EXPECT_EQ(de::areOutputsEqual(object, other), 0);
    EXPECT_EQ(de::areOutputsEqual(object, nullptr), 0);
    DERegisterObserverInSubject(create(finder), other, DEOutputOf, DENoAction);
    for (const auto& [answer, expected] : {std::pair(2, 1), {0, 0}, {-1, -1}}) {
        finder_answer = answer;
        EXPECT_EQ(de::areOutputsEqual(object, other), expected);
    }

    sDEObject* shown = create(layer);
    for (const auto& [text, hidden] : {std::pair(L"1", false), {L"0", true}, {L"2", true}}) {
        parse(shown, value, text);
        EXPECT_EQ(de::isHiddenLayer(shown), hidden);
    }
    EXPECT_FALSE(de::isHiddenLayer(nullptr));

    const de::Real number;
    for (const auto& [text, answer] : {std::pair(L"2*3", 1), {L"2 cm", 0}, {L"x+1", 0}, {L"(", 0}})
        EXPECT_EQ(de::evaluateExpressionToReal(text, number), answer) << text;
    EXPECT_EQ(de::evaluateExpressionToReal(nullptr, number), -1);
    EXPECT_FALSE(de::setStringValue(document, L"nothing", L""));
}

TEST_F(UtilitiesTest, PickBoxes)
{
    sDEObject *workspace = create(folder), *page = create(seq), *view = create(int_), *above = create(int_);
    DEBoxHierarchy* root = DECreateBoxHierarchy(0, 0, 100, 100, workspace, nullptr);
    DEBoxHierarchy* sheet = root->firstChild = DECreateBoxHierarchy(10, 20, 50, 50, page, root);
    DEBoxHierarchy* first = sheet->firstChild = DECreateBoxHierarchy(5, 5, 20, 20, view, sheet);
    DEBoxHierarchy* second = first->nextSibling = DECreateBoxHierarchy(15, 5, 20, 20, above, sheet);
    double x = 0, y = 0;
    const auto pick = [&](double px, double py, int classId = 0, double tolerance = 0) {
        return DEPickBox(root, px, py, &x, &y, classId, tolerance);
    };
    EXPECT_EQ(pick(16, 26), first);
    EXPECT_EQ(x, 1);
    EXPECT_EQ(y, 1);
    EXPECT_EQ(pick(30, 30), second); // the later one lies on top
    EXPECT_EQ(pick(15, 25), first);
    EXPECT_EQ(pick(45, 30), sheet);
    EXPECT_EQ(pick(45, 30, 0, 2), second);
    EXPECT_EQ(pick(30, 30, seq), sheet);
    EXPECT_EQ(pick(-2, 50), nullptr);
    EXPECT_EQ(pick(-2, 50, 0, 2), root);
    EXPECT_EQ(x, -2);
    DESetObjectStateBits(above, DENoPicking, DENoPicking);
    EXPECT_EQ(pick(30, 30), first);
    DESetObjectStateBits(page, DENoPicking, DENoPicking);
    EXPECT_EQ(pick(30, 30), root);

    DEBoxHierarchy* found = nullptr;
    EXPECT_EQ(DEGetObjectBoxInHierarchy(root, above, &found, &x, &y), 1);
    EXPECT_EQ(found, second);
    EXPECT_EQ(x, 25);
    EXPECT_EQ(y, 25);
    EXPECT_EQ(DEGetObjectBoxInHierarchy(root, document, &found, nullptr, nullptr), 0);
    EXPECT_EQ(DEDestroyBoxHierarchy(root), 1);
    EXPECT_EQ(DEDestroyBoxHierarchy(nullptr), 0);
}

// What was built for a picked place stays only when it exists there.
TEST_F(UtilitiesTest, KeepImplicitObjectsThatExist)
{
    for (const auto& [answer, defined, expected] :
         {std::tuple(1, true, 1), {0, true, 1}, {1, false, 0}, {-1, true, -1}}) {
        DEPickInfo pick{};
        pick.implicit[4] = document;
        sDEObject *object = create(int_), *relation = create(finder);
        de::setDefined(object, defined);
        finder_answer = answer;
        const int before = members();
        EXPECT_EQ(de::operateAndCheckImplicit(object, relation, &pick), expected);
        EXPECT_EQ(members(), expected == 1 ? before : before - 2);
        EXPECT_EQ(pick.implicit[0], expected == 1 ? object : nullptr);
        EXPECT_EQ(pick.implicit[1], expected == 1 ? relation : nullptr);
        EXPECT_EQ(pick.implicit[4], nullptr);
    }
    finder_answer = 1;

    // Of several points, the one under the pointer comes first.
    const struct {
        const wchar_t* first;
        const wchar_t* second;
        int expected, hit;
    } cases[] = {{L"(0,0,0,1)", L"(5,0,0,1)", 1, 0},
                 {L"(5,0,0,1)", L"(0,0,0,1)", 1, 1},
                 {L"(5,0,0,1)", L"(6,0,0,1)", 0, 0},
                 {nullptr, L"(0,0,0,1)", 1, 1},
                 {nullptr, nullptr, 0, 0}};
    for (const auto& row : cases) {
        DEPickInfo entry{};
        DEPickVector pick{};
        pick.count = 1;
        pick.entries = &entry;
        pick.origin[2] = 10;
        pick.direction[2] = -1;
        DECreateImplicitObjects request{&pick, 0, document};
        sDEObject *points[] = {create(spot), create(spot)}, *relation = create(finder);
        const wchar_t* places[] = {row.first, row.second};
        for (int i = 0; i < 2; ++i)
            if (places[i]) de::setDefined(points[i], de::repOf<Spot>(points[i], spot)->point.read(places[i]));
        sDEObject *hit = points[row.hit], *other = points[1 - row.hit];
        const int before = members();
        EXPECT_EQ(de::operateAndCheckImplicitPointSequence(2, points, relation, &request), row.expected);
        EXPECT_EQ(members(), row.expected ? before : before - 3);
        if (!row.expected) continue;
        EXPECT_EQ(entry.implicit[0], hit);
        EXPECT_EQ(entry.implicit[1], other);
        EXPECT_EQ(entry.implicit[2], relation);
    }
}

TEST_F(UtilitiesTest, TextsNeedAFrontEnd)
{
    EXPECT_EQ(TKCreateText(document), nullptr);
    EXPECT_EQ(TKCreateBitmapDevice(16, 16, nullptr), nullptr);
    EXPECT_EQ(TKTextParse(nullptr, L"a"), -1);
    EXPECT_EQ(de::getTextHandle(document), nullptr);
}

} // namespace
