// Builds constructions as the user's tools do, and moves the points that they hang on.
#pragma once

#include "figure_fixture.h"

#include <cwchar>
#include <map>
#include <random>

class ConstructionTest : public FigureTest {
  protected:
    struct Answer {
        int result = 0;
        int flags = 0;
        std::wstring help, helpArg; // the keys of the text, and of what it names
        std::vector<sDEObject*> created, hints, existing;
    };

    // What the pointer is at while the tools work; null when they needn't know.
    DEPickVector* pointer = nullptr;
    DEInputEventKind eventKind = DEClickEvent; // or the Return key

    // The tools of measures put labels into a view.
    void openView()
    {
        const auto answerSize = [](DEViewValues& values) { values.width = 50, values.height = 30; };
        ASSERT_EQ(
            de::registerClass(de::Class<>{.id = names::gview3, .messages = {{names::get_view_values, answerSize}}}), 1);
        view_ = {0, 0, 100, 60, DECreateObject(names::gview3, nullptr, nullptr), nullptr, nullptr, nullptr};
    }
    void TearDown() override
    {
        if (view_.object) DEDestroyObject(view_.object);
        FigureTest::TearDown();
    }

    // As the nets of cut solids are in older documents.
    static void openAroundSection(sDEObject* net)
    {
        sDEObject* relation = DEGetControllingRelation(net);
        EXPECT_EQ(parse(relation, names::position, nullptr), 1);
        DEProcessMessage(relation, names::reset_folding_context, nullptr);
        DEScheduleOperate(relation);
        DEProcessTasks(0);
    }

    // Offers the entries to the tool of a class, the newest one last.
    Answer pick(sDEObject* prototype, std::vector<sDEObject*> entries, unsigned modifiers = 0, bool hover = false)
    {
        Answer answer;
        DEObjectStreamToVector created(answer.created), hints(answer.hints), existing(answer.existing);
        DEInputEvent event{};
        event.kind = hover ? DEMoveEvent : eventKind;
        event.modifiers = modifiers;
        event.pickVector = pointer;
        event.box = view_.object ? &view_ : nullptr;
        event.unitsPerPixelX = event.unitsPerPixelY = 0.5;
        DEProcessConstructorInput input{};
        input.count = static_cast<int>(entries.size());
        input.objects = entries.data();
        input.event = &event;
        input.pickIndex = pointer && pointer->count ? 0 : -1;
        input.owner = document;
        input.hover = hover;
        input.created = created;
        input.hints = hints;
        input.existing = existing;
        answer.result = DEProcessMessage(prototype, names::process_constructor_input, &input);
        answer.flags = input.flags;
        if (input.help > 0) answer.help = DEGetString(input.help);
        if (input.helpArg > 0) answer.helpArg = DEGetString(input.helpArg);
        return answer;
    }
    Answer pick(int classId, std::vector<sDEObject*> entries, unsigned modifiers = 0, bool hover = false)
    {
        sDEObject* prototype = DECreateObject(classId, nullptr, nullptr);
        Answer answer = pick(prototype, std::move(entries), modifiers, hover);
        DEDestroyObject(prototype);
        return answer;
    }

    static void compute(const std::vector<sDEObject*>& created)
    {
        ASSERT_FALSE(created.empty());
        DEProcessMessage(created[0], names::create_links, nullptr);
        DEScheduleUpdateActivity(created[0]);
        DEProcessMessage(created[0], names::operate, nullptr);
    }

    // The outputs of a construction that the tool completes with these entries.
    std::vector<sDEObject*> buildAll(int classId, std::vector<sDEObject*> entries, unsigned modifiers = 0)
    {
        Answer answer = pick(classId, std::move(entries), modifiers);
        EXPECT_EQ(answer.result, 2) << "the tool of class " << classId;
        if (answer.created.size() < 2) return {nullptr};
        compute(answer.created);
        return {answer.created.begin() + 1, answer.created.end()};
    }
    sDEObject* build(int classId, std::vector<sDEObject*> entries, unsigned modifiers = 0)
    {
        return buildAll(classId, std::move(entries), modifiers)[0];
    }

    sDEObject* freePoint(double x, double y, double z)
    {
        sDEObject* made = create(names::point3);
        move(made, x, y, z);
        return made;
    }
    // The whole figure follows.
    static void move(sDEObject* point, double x, double y, double z)
    {
        std::wostringstream text;
        text.precision(17);
        text << L'(' << x << L',' << y << L',' << z << L",1)";
        EXPECT_EQ(parse(point, names::value, text.str().c_str()), 1);
        DEProcessTasks(0);
    }

    // A construction by its tool: entries are letters that stand for objects, and each is answered with the key of a
    // text. The result passes through some places, and not through others.
    struct Sample {
        int classId;
        const char* entries;
        std::vector<const wchar_t*> texts;
        std::vector<Place> on = {}, off = {};
    };
    sDEObject* check(const Sample& sample, const std::map<char, sDEObject*>& objects)
    {
        SCOPED_TRACE(testing::Message() << sample.classId << " " << sample.entries);
        std::vector<sDEObject*> entries;
        Answer answer = pick(sample.classId, entries);
        EXPECT_EQ(answer.result, 1);
        EXPECT_EQ(answer.help, DEGetString(sample.classId));
        for (const wchar_t* text : sample.texts) {
            DEGetStringIndex(text, 1); // as the language files do
            entries.push_back(objects.at(sample.entries[entries.size()]));
            answer = pick(sample.classId, entries);
            EXPECT_EQ(answer.help, text);
            EXPECT_EQ(answer.result, entries.size() < sample.texts.size() ? 1 : 2);
        }
        if (answer.created.size() < 2) return nullptr;
        compute(answer.created);
        sDEObject* result = answer.created[1];
        EXPECT_TRUE(de::isDefined(result));
        for (const Place& place : sample.on) EXPECT_NEAR(distanceTo(result, place), 0, 1e-9);
        for (const Place& place : sample.off) EXPECT_GT(distanceTo(result, place), 0.01);
        entries.push_back(entries.front());
        EXPECT_LE(pick(sample.classId, entries).result, 0) << "one more entry";
        return result;
    }
    static bool isCurved(sDEObject* object)
    {
        return DEIsA(object, names::quadric3) > 0 || DEIsA(object, names::conic3) > 0 ||
               DEIsA(object, names::subconic3) > 0;
    }
    // Whether a conic, arc or quadric passes through a point.
    static bool contains(sDEObject* object, sDEObject* at)
    {
        sMKPoint3* point = de::getMKPoint3(at);
        const de::Plane3 plane;
        const de::ConicParameter3 place;
        DEQuadric3Info quadric{};
        DESubconic3Info conic{};
        if (!point || !de::isDefined(object)) return false;
        if (DEIsA(object, names::quadric3) > 0) // whose points lie on their own polar planes
            return DEProcessMessage(object, names::get_quadric3_info, &quadric) > 0 &&
                   de::mk().MKGetPolarPlaneByPointAndQuadric3(point, quadric.quadric, plane) > 0 &&
                   de::mk().MKIsPointOnPlane3(point, plane) > 0;
        if (DEProcessMessage(object, names::get_subconic3_info, &conic) <= 0 ||
            de::mk().MKGetPlaneOfConic3(conic.conic, plane) <= 0 || de::mk().MKIsPointOnPlane3(point, plane) <= 0 ||
            de::mk().MKIsPointOnConic3(point, conic.conic) <= 0)
            return false;
        return !conic.subset || (de::mk().MKGetParameterFromConicPoint3(point, conic.conic, place) > 0 &&
                                 de::mk().MKIsParameterInConicSubset3(place, conic.conic, conic.subset) > 0);
    }
    // Tools that take all entries but the last one.
    void expectRefused(const std::map<char, sDEObject*>& objects, std::vector<std::pair<int, const char*>> refused)
    {
        for (const auto& [classId, letters] : refused) {
            std::vector<sDEObject*> entries;
            for (const char* letter = letters; *letter; ++letter) {
                entries.push_back(objects.at(*letter));
                EXPECT_EQ(pick(classId, entries).result, letter[1] ? 1 : 0) << classId << " " << letters;
            }
        }
    }
    // 0 or 1 for a curved object, which the point lies on or not.
    double distanceTo(sDEObject* object, const Place& place)
    {
        sDEObject* probe = freePoint(place[0], place[1], place[2]);
        const double found = isCurved(object) ? !contains(object, probe) : distance(probe, object);
        DEDestroyObject(probe);
        return found;
    }

    // Moves the points of the document about, onto each other too, and back: nothing may remember where it was. Then
    // the same once more in the document as it is stored. Copies of all objects compute the same figure.
    void expectToFollow(const std::vector<sDEObject*>& points)
    {
        DEAssignIDToMembers(document);
        std::map<int, std::wstring> places;
        for (sDEObject* point : points)
            de::mk().MKSerializePoint3(de::getMKPoint3(point), de::MKOutStreamToString(places[DEGetID(point)]));
        const std::wstring before = xml(document);
        for (const char* round : {"moved back", "moved back in the stored document"}) {
            std::mt19937 random(7);
            for (int step = 0; step < 300; ++step) {
                const auto place = std::next(places.begin(), random() % places.size());
                const auto coordinate = [&] { return static_cast<double>(random() % 3) - 1; };
                move(DEGetMemberByID(document, place->first), coordinate(), coordinate(), coordinate());
            }
            EXPECT_NE(xml(document), before);
            for (const auto& [id, place] : places) {
                EXPECT_EQ(parse(DEGetMemberByID(document, id), names::value, place.c_str()), 1);
                DEProcessTasks(0);
            }
            expectText(before, round);
            reopen();
            computeAll();
            expectText(before, "opened and computed");
        }
        sDEObject* original = std::exchange(document, copyOfDocument());
        computeAll();
        expectText(before, "copied and computed");
        DEDestroyObject(std::exchange(document, original));
    }
    sDEObject* copyOfDocument()
    {
        sDEObject* copy = DECreateObject(DEGetClass(document), nullptr, nullptr);
        sDEObjectSet* members = DECreateObjectSet();
        de::CloneTable* clones = DECreateCloneTable();
        DEGetMembersMatchingClass(document, names::object, DEObjectStreamToDESet(*members));
        EXPECT_EQ(DECloneObjects(members, clones, copy, 1), 0);
        std::vector<sDEObject*> originals;
        DEGetObjectsInSet(members, DEObjectStreamToVector(originals));
        for (sDEObject* original : originals) { // copies are hidden at first
            const bool isHidden = DECheckObjectStateBits(original, DENoDisplay, DENoDisplay) > 0;
            DESetObjectStateBits(DEGetClone(clones, original), isHidden ? DENoPicking : DENoDisplay | DENoPicking, 0);
        }
        DEDestroyCloneTable(clones);
        DEDestroyObjectSet(members);
        return copy;
    }
    // As a document does after it was read.
    void computeAll()
    {
        std::vector<sDEObject*> members;
        DEObjectStreamToVector stream(members);
        DEGetMembersMatchingClass(document, names::object, stream);
        for (sDEObject* member : members) DEUpdatePrimitiveActivity(member);
        for (sDEObject* member : members) DEScheduleUpdateLinks(member);
        for (sDEObject* member : members) DEScheduleOperate(member);
        DEProcessTasks(0);
    }
    // Where two stored texts differ by more than rounding; both ends when they don't.
    static std::pair<size_t, size_t> firstDifference(const std::wstring& a, const std::wstring& b)
    {
        size_t i = 0, j = 0, common = 0; // characters before both, which may belong to a number
        while (i < a.size() || j < b.size()) {
            if (i < a.size() && j < b.size() && a[i] == b[j]) {
                common = std::wcschr(L"0123456789.+-e", a[i]) ? common + 1 : 0;
                ++i, ++j;
                continue;
            }
            const wchar_t *numberA = &a[i - common], *numberB = &b[j - common];
            wchar_t *endA = nullptr, *endB = nullptr;
            const double x = std::wcstod(numberA, &endA), y = std::wcstod(numberB, &endB);
            const double slack = 1e-8 * std::max({1., std::fabs(x), std::fabs(y)});
            if (endA == numberA || endB == numberB || !(std::fabs(x - y) <= slack)) break;
            i = endA - a.data(), j = endB - b.data();
            common = 0;
        }
        return {i, j};
    }
    // Says where the document differs, which is long.
    void expectText(const std::wstring& expected, const char* when)
    {
        const std::wstring text = xml(document);
        const auto [place, expectedPlace] = firstDifference(text, expected);
        if (place == text.size() && expectedPlace == expected.size()) return;
        const auto around = [](const std::wstring& all, size_t at) {
            const size_t start = std::min(all.rfind(L"\n    <", at), at);
            return all.substr(start, std::min<size_t>(at - start, 1000)) + L" >>> " + all.substr(at, 200);
        };
        ADD_FAILURE() << when << ": " << around(text, place).c_str() << "\ninstead of "
                      << around(expected, expectedPlace).c_str();
    }

    // Does the construction of an object say that it lies on another?
    static int liesOn(sDEObject* object, sDEObject* support)
    {
        return DEProcessMessage(object, names::does_belong_to, support);
    }
    static std::vector<sDEObject*> objectsOn(sDEObject* object)
    {
        std::vector<sDEObject*> objects;
        DEObjectStreamToVector stream(objects);
        EXPECT_GE(DEProcessMessage(object, names::get_objects_on, &stream.stream), 0);
        return objects;
    }

  private:
    DEBoxHierarchy view_{};
};
