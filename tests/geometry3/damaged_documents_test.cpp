// Documents that no program wrote: objects of any class with any attributes and values. Each is read, computed,
// changed, shown, copied and written without harm, and undo and redo bring back every object.
#include "figure_fixture.h"

#include <random>
#include <set>

using namespace names;

namespace {

struct Destroy {
    void operator()(sDETreeRep* tree) const { DEDestroyTreeRep(tree); }
};
using Tree = std::unique_ptr<sDETreeRep, Destroy>;

class DamagedDocumentsTest : public FigureTest {
  protected:
    void SetUp() override
    {
        FigureTest::SetUp();
        for (int id = names::object + 1; id < folder; ++id) {
            const std::wstring name = DEGetString(id) ? DEGetString(id) : L"";
            if (DEGetClassMessageProc(id))
                classes.push_back(id);
            else if (name.starts_with(L"in_") || name.starts_with(L"out_") || id == target || id == graphic_style)
                attributes.push_back(id);
            else if (!name.empty() && id != names::state)
                elements.push_back(id);
        }
    }

    size_t below(size_t limit) { return random() % limit; }
    template <class List> auto any(const List& list) { return list[below(std::size(list))]; }
    static sDETreeRep* add(sDETreeRep* parent, int name, const std::wstring& text)
    {
        sDETreeRep* child = DECreateTreeRep(name, text.c_str());
        DEInsertTreeRepChild(parent, child);
        return child;
    }

    void addObject(sDETreeRep* parent, int size)
    {
        static const wchar_t* const values[] = {L"",
                                                L"0",
                                                L"-1",
                                                L"0.5",
                                                L"1e308",
                                                L"undefined",
                                                L"infinite",
                                                L"true",
                                                L"99999999999",
                                                L"$0*$1",
                                                L"$1.x+$0",
                                                L"#FF0080",
                                                L"<b>text",
                                                L"%1 %2",
                                                L"(0,0,0,1)",
                                                L"(-1,1,1,1)",
                                                L"(0,0,0,0)",
                                                L"(0.5,0.5,0,0.5,-0.5,0)",
                                                L"(0,0,1,-4)",
                                                L"(-1,1,1,1)(1,1,-1,1)",
                                                L"(1,1,1,1)(-1,1,1,1)(-1,-1,1,1)",
                                                L"(1,-2,3.5)",
                                                L"((1,0,0,0),(0,1,0,0),(0,0,1,0),(2,3.5,4,1))",
                                                L"((0,0,0,0),(0,0,0,0),(0,0,0,0),(0,0,0,0))"};
        sDETreeRep* object = DECreateTreeRep(any(classes), nullptr);
        DEInsertTreeRepChild(parent, object);
        for (size_t i = below(3); i > 0; --i) add(object, any(elements), any(values));
        for (size_t i = below(5); i > 0; --i) {
            std::wstring references;
            for (size_t k = 0; k <= below(4); ++k) references += L" %" + std::to_wstring(1 + below(size));
            add(object, any(attributes), references);
        }
        add(object, origin, L"(-1,1,1,1)");
        add(object, value, any(values));
        add(object, id, L"%" + std::to_wstring(1 + below(size)));
        if (below(6) == 0) addObject(object, size);
    }

    std::vector<sDEObject*> members()
    {
        std::vector<sDEObject*> found;
        DEGetMembersMatchingClass(document, 0, DEObjectStreamToVector(found));
        return found;
    }
    void bringUpToDate()
    {
        for (sDEObject* member : members()) {
            DEScheduleUpdateLinks(member);
            DEScheduleUpdateActivity(member);
            DEScheduleOperate(member);
        }
        DEProcessTasks(0);
    }
    static void assignIds(sDEObject* owner)
    {
        DEAssignIDToMembers(owner);
        std::vector<sDEObject*> found;
        DEGetMembersMatchingClass(owner, 0, DEObjectStreamToVector(found));
        for (sDEObject* member : found) assignIds(member);
    }
    Tree snapshot()
    {
        assignIds(document);
        return Tree(DESerializeObjectForUndo(document));
    }

    // The class and id of every object, and of its owner.
    static std::multiset<std::vector<int>> outline(const sDETreeRep* node)
    {
        std::multiset<std::vector<int>> objects;
        for (const sDETreeRep* child = node->child; child; child = child->next) {
            if (!DEGetClassMessageProc(child->name)) continue;
            objects.insert({node->name, node->objectId, child->name, child->objectId});
            objects.merge(outline(child));
        }
        return objects;
    }

    void edit(sDEObject* object)
    {
        switch (below(5)) {
        case 0: DEDestroyObject(object); break;
        case 1: parse(object, value, L"(-1,1,1,1)"); break;
        case 2: DESetObjectStateBits(object, DELocked | DENoDisplay, random()); break;
        case 3: {
            static const wchar_t* const facets[] = {L"x", L"coords", L"eqn", L"desc", L"type", L"value"};
            facet(object, any(facets));
            break;
        }
        default: {
            sDEObjectSet* group = DECreateObjectSet();
            DEInsertObjectInSet(group, object);
            DEExtendSetToInputs(group, true, document);
            de::CloneTable* clones = DECreateCloneTable();
            DECloneObjects(group, clones, document, 0);
            DEDestroyCloneTable(clones);
            DEDestroyObjectSet(group);
        }
        }
        DEProcessTasks(0);
    }

    std::mt19937 random;
    std::vector<int> classes, attributes, elements;
};

TEST_F(DamagedDocumentsTest, DoNoHarm)
{
    for (unsigned seed = 0; seed < 300; ++seed) {
        SCOPED_TRACE(seed);
        random.seed(seed);
        const Tree tree(DECreateTreeRep(folder, nullptr));
        const size_t size = 5 + below(25);
        for (size_t i = 0; i < size; ++i) addObject(tree.get(), static_cast<int>(size));
        DEDestroyObject(document);
        document = DEParseObject(tree.get(), nullptr, nullptr);
        bringUpToDate();

        const Tree before = snapshot();
        for (int i = 0; i < 6 && !members().empty(); ++i) edit(any(members()));
        const Tree after = snapshot();
        sDETreeRep *forward = nullptr, *backward = nullptr;
        if (DEBuildDeltaTrees(before.get(), after.get(), &forward, &backward) != 1) continue;
        const Tree redo(forward), undo(backward);
        DEParseObjectForUndo(undo.get(), document, nullptr);
        EXPECT_EQ(outline(snapshot().get()), outline(before.get()));
        DEParseObjectForUndo(redo.get(), document, nullptr);
        EXPECT_EQ(outline(snapshot().get()), outline(after.get()));
        bringUpToDate();
    }
}

} // namespace
