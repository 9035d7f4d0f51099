// Starts the engine with the modules, and gives the tests a document-like object to put others into.
#pragma once

#include "core/engine_fixture.h"

#include <clocale>
#include <locale>
#include <zyvde-base.h>
#include <zyvde-class.h>

// A program that writes numbers with a comma and groups their digits, as it may be when a user's settings say so.
class GermanNumbers {
    struct Punctuation : std::numpunct<wchar_t> {
        wchar_t do_decimal_point() const override { return L','; }
        wchar_t do_thousands_sep() const override { return L'.'; }
        std::string do_grouping() const override { return "\3"; }
    };

  public:
    GermanNumbers() : before_(std::locale::global(std::locale(std::locale(), new Punctuation)))
    {
        std::setlocale(LC_NUMERIC, "de_DE.UTF-8"); // where the machine has it
    }
    ~GermanNumbers()
    {
        std::locale::global(before_);
        std::setlocale(LC_NUMERIC, "C");
    }

  private:
    std::locale before_;
};

// Holds whatever a document would hold.
inline const int folder = 9000;

class ModuleTest : public EngineTest {
  protected:
    virtual std::vector<const wchar_t*> modules() const { return {L"base"}; }

    void SetUp() override
    {
        EngineTest::SetUp();
        for (const wchar_t* module : modules()) ASSERT_EQ(DELoadModule(module, nullptr, ZYV_LIBRARY_DIR), 1);
        DESetStringIndex(L"folder", folder);
        ASSERT_EQ(de::registerClass(de::Class<>{.id = folder, .messages = {{names::query_accept_member, 1}}}), 1);
        document = DECreateObject(folder, nullptr, nullptr);
    }
    void TearDown() override
    {
        if (document) DEDestroyObject(document);
        EngineTest::TearDown();
    }

    sDEObject* create(int classId) { return DECreateObject(classId, document, nullptr); }

    // Links objects to the attribute of another.
    static int set(sDEObject* object, int attribute, std::vector<sDEObject*> elements)
    {
        return DESetAttribute(object, attribute, static_cast<int>(elements.size()), elements.data());
    }

    static sDETreeRep* element(int name, const wchar_t* text) { return DECreateTreeRep(name, text); }

    // Gives an object one stored element, as reading a file does; null text is what undo sends.
    static int parse(sDEObject* object, int name, const wchar_t* text)
    {
        sDETreeRep* node = DECreateTreeRep(name, text);
        const int answer = DEProcessMessage(object, names::parse_value_element, node);
        DEDestroyTreeRep(node);
        return answer;
    }

    static std::wstring xml(sDEObject* object)
    {
        sDETreeRep* tree = DESerializeObject(object);
        std::wstring text;
        DESerializeTreeRep(tree, DEOutStreamToString(text));
        DEDestroyTreeRep(tree);
        return text;
    }

    // Reads the document from its own text into an empty one, which takes its place.
    void reopen()
    {
        sDETreeRep* tree = DESerializeObject(document);
        std::wstring text;
        DESerializeTreeRep(tree, DEOutStreamToString(text));
        DEDestroyTreeRep(tree);
        std::string bytes;
        de::utf8Encode(bytes, text);
        DEDestroyObject(document);
        tree = DEParseTreeRepFromString(bytes.data(), static_cast<int>(bytes.size()));
        int problems = 0;
        document = DEParseObjectChecked(tree, nullptr, nullptr, &problems);
        DEDestroyTreeRep(tree);
        EXPECT_EQ(problems, 0);
    }

    using StoredElements = std::vector<std::pair<int, const wchar_t*>>;

    // A new object reads the elements, writes them again, and keeps them through undo and redo and in a copy.
    sDEObject* expectKept(int classId, const StoredElements& stored)
    {
        sDEObject* object = create(classId);
        DEAssignID(object);
        sDETreeRep* before = DESerializeObjectForUndo(document);
        for (const auto& [name, text] : stored) EXPECT_EQ(parse(object, name, text), 1);
        sDETreeRep* after = DESerializeObjectForUndo(document);
        const std::wstring written = xml(object);
        for (const auto& [name, text] : stored) {
            std::wstring expected;
            de::htmlEncode(expected, text);
            EXPECT_NE(written.find(L">" + expected + L"</" + DEGetString(name)), std::wstring::npos) << written.c_str();
        }

        sDETreeRep *redo = nullptr, *undo = nullptr;
        EXPECT_EQ(DEBuildDeltaTrees(before, after, &redo, &undo), 1);
        DEParseObjectForUndo(undo, document, nullptr);
        sDETreeRep* undone = DESerializeObjectForUndo(document);
        EXPECT_EQ(DEAreTreeRepEqual(undone, before), 1);
        DEParseObjectForUndo(redo, document, nullptr);
        EXPECT_EQ(xml(object), written);

        sDEObject* copy = create(classId);
        DEProcessMessage(copy, names::copy_value, object);
        DEAssignSpecificID(object, 0);
        DESetObjectStateBits(copy, DENoDisplay | DENoPicking, 0);
        EXPECT_EQ(xml(copy), xml(object));
        DEDestroyObject(copy);
        DEAssignID(object);

        for (sDETreeRep* tree : {before, after, redo, undo, undone}) DEDestroyTreeRep(tree);
        return object;
    }

    static std::wstring facet(sDEObject* object, const wchar_t* name, int precision = 2, int approx = 0)
    {
        std::wstring text;
        DEOutStreamToString collector(text);
        DETextFacetRequest request{};
        request.facet = name;
        request.precision = precision;
        request.approx = approx;
        request.out = collector;
        return DEProcessMessage(object, names::get_text_facet, &request) > 0 ? text : L"-";
    }

    sDEObject* document = nullptr;
};
