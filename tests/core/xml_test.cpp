// Trees, their XML, and the files that hold it.
#include "engine_fixture.h"

#include <algorithm>
#include <csignal>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>
#include <zyvde-paths.h>

namespace fs = std::filesystem;

namespace {

// Lets a unique_ptr own a tree. Nodes inserted as children belong to their parent, so only roots
// are held this way.
struct Destroy {
    void operator()(sDETreeRep* node) const { DEDestroyTreeRep(node); }
};
using Tree = std::unique_ptr<sDETreeRep, Destroy>;

// An element with its children in the order given.
sDETreeRep* element(const wchar_t* name, const wchar_t* text, std::initializer_list<sDETreeRep*> children = {})
{
    sDETreeRep* node = DECreateTreeRep(DEGetStringIndex(name, 1), text);
    // Inserting puts a child in front of the others, so the list is walked backwards to end up in
    // the order given. The caller owns the node that comes back.
    for (auto child = std::rbegin(children); child != std::rend(children); ++child) DEInsertTreeRepChild(node, *child);
    return node;
}

// Follows next as well: a node is written together with the siblings after it. This form has no
// XML declaration; the file form adds one.
std::wstring write(const sDETreeRep* tree)
{
    std::wstring text;
    DEOutStreamToString stream(text);
    EXPECT_EQ(DESerializeTreeRep(tree, stream), 0);
    return text;
}

// Gives an empty Tree for text that is refused; the reasons wait in messages().
Tree read(const std::string& text)
{
    return Tree(DEParseTreeRepFromString(text.data(), static_cast<int>(text.size())));
}

struct XmlTest : EngineTest {
    void SetUp() override
    {
        EngineTest::SetUp();
        // The process id keeps test programs that run side by side out of each other's folders.
        folder_ = fs::temp_directory_path() / ("zyv-xml-" + std::to_string(getpid()));
        fs::create_directories(folder_);
    }
    void TearDown() override
    {
        fs::remove_all(folder_);
        EngineTest::TearDown();
    }

    std::wstring path(const wchar_t* name) const { return folder_.wstring() + L"/" + name; }

    static std::string content(const fs::path& file)
    {
        std::ifstream stream(file);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    // Writes a text into a file, reads it back and returns it.
    std::wstring roundTrip(const std::wstring& text)
    {
        // The file is the same each time, so a second call also replaces an existing one. A lost
        // tree or text comes back as (lost) and fails the comparison instead of crashing.
        const Tree tree(element(L"a", text.c_str()));
        EXPECT_EQ(DESerializeTreeRepToLocalFile(tree.get(), path(L"text.xml").c_str()), 1);
        const Tree copy(DEParseTreeRepFromLocalFile(path(L"text.xml").c_str()));
        return copy && copy->text ? copy->text : L"(lost)";
    }

    fs::path folder_;
};

TEST_F(XmlTest, TreesCompareByNamesTextsAndOrder)
{
    const Tree tree(element(L"a", nullptr, {element(L"b", L"1"), element(L"c", L"")}));
    const Tree same(element(L"a", nullptr, {element(L"b", L"1"), element(L"c", L"")}));
    same->child->objectId = -3;
    same->child->kind = 2;
    EXPECT_EQ(DEAreTreeRepEqual(tree.get(), same.get()), 1);
    // Each tree differs in one thing: the order, an empty text against none, a missing child, an
    // additional grandchild. The list holds raw pointers, and the wrapper in the loop destroys
    // each tree after its comparison.
    for (sDETreeRep* other : {element(L"a", nullptr, {element(L"c", L""), element(L"b", L"1")}),
                              element(L"a", nullptr, {element(L"b", L"1"), element(L"c", nullptr)}),
                              element(L"a", nullptr, {element(L"b", L"1")}),
                              element(L"a", nullptr, {element(L"b", L"1", {element(L"b", L"")}), element(L"c", L"")})})
        EXPECT_EQ(DEAreTreeRepEqual(tree.get(), Tree(other).get()), 0);

    // A chain goes in front of the children that are there.
    sDETreeRep* chain = element(L"x", L"");
    chain->next = element(L"y", L"");
    DEInsertTreeRepChild(same->child, element(L"z", L""));
    // The chain brings its sibling along, so x and y come before z. Writing same->child then also
    // shows c, its own sibling.
    DEInsertTreeRepChild(same->child, chain);
    EXPECT_EQ(write(same->child), L"<b>\n    <x></x>\n    <y></y>\n    <z></z>\n</b>\n<c></c>\n");

    EXPECT_EQ(DEDestroyTreeRep(nullptr), -1);
    EXPECT_EQ(DEInsertTreeRepChild(same.get(), nullptr), -1);
    EXPECT_EQ(DEAreTreeRepEqual(same.get(), nullptr), -1);
}

TEST_F(XmlTest, WritesOneElementALine)
{
    // The texts of f and g differ only in the quotation mark: seven special characters go into a
    // CDATA section, six are escaped one by one. The line breaks added inside the section vanish
    // on reading, when text is trimmed.
    const Tree tree(
        element(L"a", L"not written beside children",
                {element(L"b", L"x<y"), element(L"c", nullptr), element(L"d", nullptr, {element(L"e", L"1 \u00e9")}),
                 element(L"f", L"<<<>>&\""), element(L"g", L"<<<>>&")}));
    const std::wstring expected = L"<a>\n"
                                  "    <b>x&lt;y</b>\n"
                                  "    <c></c>\n"
                                  "    <d>\n"
                                  "        <e>1 &#233;</e>\n"
                                  "    </d>\n"
                                  "    <f><![CDATA[\n<<<>>&\"\n]]></f>\n"
                                  "    <g>&lt;&lt;&lt;&gt;&gt;&amp;</g>\n"
                                  "</a>\n";
    EXPECT_EQ(write(tree.get()), expected);
    ASSERT_EQ(DESerializeTreeRepToLocalFile(tree.get(), path(L"a.xml").c_str()), 1);
    // Accented letters are written as numeric references, so the expected text is plain ASCII and
    // can be narrowed character by character.
    EXPECT_EQ(content(folder_ / "a.xml"),
              "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n" + std::string(expected.begin(), expected.end()));

    const Tree copy(DEParseTreeRepFromLocalFile(path(L"a.xml").c_str()));
    ASSERT_TRUE(copy);
    EXPECT_EQ(write(copy.get()), expected);
    EXPECT_EQ(DEAreTreeRepEqual(tree.get(), copy.get()), 0) << "an element without text is read with an empty one";
}

TEST_F(XmlTest, TextsComeBackAsTheyWere)
{
    // Eight opening brackets are enough for a CDATA section, which has limits of its own: it can't
    // hold a numeric reference for an accented letter, and a ]]> in the text would end it early.
    for (const wchar_t* text : {L"", L"<<<<<<<<", L"<<<<<<<< \u00e9", L"a]]>b", L"<<<<<<<<]]>&&", L"\U0001F600 x\u20ac",
                                L"&#233;&amp;<b>", L"\u007f", L"line\n  line\tend", L"<![CDATA[\n<<<<<<\n]]>"})
        EXPECT_EQ(roundTrip(text), text);

    // What XML forbids is left out, so that the rest can be read.
    EXPECT_EQ(roundTrip(L"a\u0001b\u001fc\xFFFE\xD800"), L"abc");
    // The forbidden character stands between ]] and >. Once it is dropped, the text contains ]]>,
    // so a search for that sequence before the dropping would miss it.
    EXPECT_EQ(roundTrip(L"<<<<<<<<]]\u0002>"), L"<<<<<<<<]]>");
    // Two halves from a text of 16-bit units are one character.
    EXPECT_EQ(roundTrip({0xD83D, 0xDE00}), L"\U0001F600");
    EXPECT_EQ(roundTrip(L" \n trimmed \u2003"), L"trimmed");
    EXPECT_EQ(messages(), L"");
}

TEST_F(XmlTest, ReadsWhateverIsWellFormed)
{
    // Names come out in lower case, attributes and comments are dropped, and only the first run of
    // text is kept. An entity belongs to the run around it, so head, tail and the bracket stay
    // together, whereas a CDATA section or a processing instruction ends the run before it.
    const struct {
        const char* text;
        const wchar_t* expected;
    } cases[] = {
        {"<A x='1'><B y='2'> hello </B><!-- c --><C/></A>", L"<a>\n    <b>hello</b>\n    <c></c>\n</a>\n"},
        {"<a>text<b/>text</a>", L"<a>\n    <b></b>\n</a>\n"},
        {"<a><!-- c -->text</a>", L"<a>text</a>\n"},
        {"<a>one<![CDATA[two]]>three</a>", L"<a>one</a>\n"},
        {"<a><![CDATA[two]]>three</a>", L"<a>two</a>\n"},
        {"<a>one<?go on?>two</a>", L"<a>one</a>\n"},
        {"<!DOCTYPE a [<!ELEMENT a ANY><!ENTITY e 'tail'>]><a>head-&e;-&lt;</a>", L"<a>head-tail-&lt;</a>\n"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>\xe9</a>", L"<a>&#233;</a>\n"},
        {"<a:\xc3\x89>1</a:\xc3\x89>", L"<a:\u00e9>1</a:\u00e9>\n"},
    };
    for (const auto& c : cases) {
        const Tree tree = read(c.text);
        ASSERT_TRUE(tree) << c.text;
        EXPECT_EQ(write(tree.get()), c.expected);
    }
    EXPECT_EQ(messages(), L"");

    // A document that breaks its own grammar is read, and each violation reported.
    const Tree invalid = read("<!DOCTYPE a [<!ELEMENT a (b)><!ELEMENT b EMPTY>]>\n<a>\n<c/></a>");
    ASSERT_TRUE(invalid);
    EXPECT_EQ(write(invalid.get()), L"<a>\n    <c></c>\n</a>\n");
    const std::wstring reports = messages();
    EXPECT_EQ(reports.find(L"WARNING: Memory:3: "), 0u) << std::string(reports.begin(), reports.end());
    EXPECT_GE(std::count(reports.begin(), reports.end(), L'\n'), 2);
}

TEST_F(XmlTest, FindsFilesWithAccentsInEveryLocale)
{
    const Tree tree(element(L"a", L"1"));
    const std::wstring file = path(L"H\u00f6he \u4e09\u89d2 \U0001F600.xml");
    ASSERT_EQ(DESerializeTreeRepToLocalFile(tree.get(), file.c_str()), 1);
    EXPECT_TRUE(fs::exists(folder_ / "H\xc3\xb6he \xe4\xb8\x89\xe8\xa7\x92 \xf0\x9f\x98\x80.xml"));
    EXPECT_TRUE(Tree(DEParseTreeRepFromLocalFile(file.c_str())));

    ASSERT_EQ(DESerializeTreeRepToLocalFile(tree.get(), path(L"H\u00f6he 1%.xml").c_str()), 1);
    // The scheme may be in capitals, and the host may be empty, localhost or left out. Escapes
    // take capital and small digits, bytes may stand unescaped, and a query is cut off. %25 is the
    // percent sign of the name; the bare one further down is no escape and is refused.
    for (const char* url : {"file://", "FILE://localhost", "file:"})
        for (const char* name : {"/H%C3%b6he%201%25.xml", "/H\xc3\xb6he 1%25.xml?query"})
            EXPECT_TRUE(Tree(DEParseTreeRepFromURL((url + folder_.string() + name).c_str()))) << url << name;
    EXPECT_EQ(messages(), L"");
    EXPECT_FALSE(Tree(DEParseTreeRepFromURL(("file://" + folder_.string() + "/H%C3%b6he 1%.xml").c_str())));
    EXPECT_NE(messages(), L"");
    EXPECT_FALSE(Tree(DEParseTreeRepFromURL("nonsense:/\\")));
    EXPECT_FALSE(Tree(DEParseTreeRepFromLocalFile(path(L"missing.xml").c_str())));
    EXPECT_FALSE(Tree(DEParseTreeRepFromLocalFile(folder_.wstring().c_str())));
    const std::wstring reports = messages();
    EXPECT_EQ(std::count(reports.begin(), reports.end(), L'\n'), 3);
}

TEST_F(XmlTest, FindsFilesWhoseNamesAreNoUTF8)
{
    const Tree tree(element(L"a", L"1"));
    // The last two are characters, but not all that is written like one may stand in wide text.
    for (const char* name :
         {"H\xf6he.xml", "caf\xe9", "\xe2\x82", "\xc3\xb6\xff\xc0\xaf", "\xf4\x8f\xbf\xa4", "\xed\xa0\x80"}) {
        const fs::path folder = folder_ / name, file = folder / name;
        fs::create_directory(folder);
        // These functions take wide paths, so even bytes that are no characters need a wide form
        // that leads back to the same bytes. Each name is tested as a folder and as a file.
        const std::wstring wide = de::widePath(file.native());
        EXPECT_EQ(de::narrowPath(wide), file.native());
        EXPECT_EQ(DESerializeTreeRepToLocalFile(tree.get(), wide.c_str()), 1);
        EXPECT_TRUE(fs::exists(file)) << file;
        EXPECT_TRUE(Tree(DEParseTreeRepFromLocalFile(wide.c_str())));
    }
}

TEST_F(XmlTest, ATruncatedDocumentIsNoDocument)
{
    const Tree tree(element(L"a", nullptr, {element(L"b", L"<<<<<<<<"), element(L"c", L"x & \u00e9")}));
    const std::wstring wide = write(tree.get());
    const std::string whole(wide.begin(), wide.end());
    // The longest piece tried lacks two characters. If only the final line break were missing, the
    // document would still be complete and would be read.
    for (size_t length = 1; length + 1 < whole.size(); ++length) {
        EXPECT_FALSE(read(whole.substr(0, length))) << length;
        EXPECT_NE(messages(), L"") << length;
    }
    EXPECT_FALSE(Tree(DEParseTreeRepFromString("", 0)));

    // Damage anywhere gives a tree or a message, never a crash.
    unsigned random = 1;
    // The generator has a fixed start and wraps around, as unsigned numbers may, so each run does
    // the same damage. Position and new byte come from the higher bits, since the lowest ones of
    // such a generator repeat quickly.
    for (int i = 0; i < 2000; ++i) {
        std::string damaged = whole;
        for (int change = 0; change < 3; ++change) {
            random = random * 1664525 + 1013904223;
            damaged[(random >> 8) % damaged.size()] = static_cast<char>(random >> 24);
        }
        EXPECT_TRUE(read(damaged) || messages() != L"") << damaged;
    }
}

std::string repeat(const std::string& text, int count)
{
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

TEST_F(XmlTest, HostileDocumentsAreRefusedInTimeAndMemory)
{
    // Each entity holds the one before it ten times, so a short text makes e29 stand for 10^29
    // copies of the first. In the parameter entities, the reference to character 37 is a percent
    // sign that starts a reference only when the entity is used; XML forbids a direct one inside a
    // declaration here.
    std::string laughs = "<!DOCTYPE a [<!ENTITY e0 'ha'>", parameters = "<!DOCTYPE a [<!ENTITY % e0 '<!--x-->'>";
    for (int i = 1; i < 30; ++i) {
        const std::string name = std::to_string(i), last = std::to_string(i - 1);
        laughs += "<!ENTITY e" + name + " '" + repeat("&e" + last + ";", 10) + "'>";
        parameters += "<!ENTITY % e" + name + " '" + repeat("&#37;e" + last + ";", 10) + "'>";
    }
    // A million characters used 10,000 times make 10 GB without any nesting.
    const std::string large = "<!DOCTYPE a [<!ENTITY e '" + std::string(1'000'000, 'x') + "'>]>";
    // The last grammar wants any mixture of b and c, then a b, then exactly 40 more children. An
    // automaton that reads this without going back has to remember the last 41 children, which
    // takes about 2^41 states.
    const std::string choice = "(b|c)";
    const struct {
        const char* what;
        std::string text;
    } cases[] = {
        {"nested entities", laughs + "]><a>&e29;</a>"},
        {"nested entities in an attribute", laughs + "]><a x='&e29;'/>"},
        {"nested parameter entities", parameters + "%e29;]><a/>"},
        {"an entity that holds itself", "<!DOCTYPE a [<!ENTITY e '&e;'>]><a>&e;</a>"},
        {"a large entity used often", large + "<a>" + repeat("&e;", 10'000) + "</a>"},
        {"a large entity in an attribute", large + "<a x='" + repeat("&e;", 10'000) + "'/>"},
        {"a million nested elements", repeat("<a>", 1'000'000) + repeat("</a>", 1'000'000)},
        {"a name of a megabyte", "<" + std::string(1'000'000, 'a') + "/>"},
        {"a grammar nested deeply",
         "<!DOCTYPE a [<!ELEMENT a " + repeat("(b,", 300'000) + "b" + repeat(")", 300'000) + ">]><a><b/></a>"},
        {"a grammar that explodes", "<!DOCTYPE a [<!ELEMENT b EMPTY><!ELEMENT c EMPTY><!ELEMENT a (" + choice + "*,b" +
                                        repeat("," + choice, 40) + ")>]><a><b/></a>"},
    };
    for (const auto& c : cases) {
        const std::clock_t start = std::clock(); // the machine may be busy with other things
        EXPECT_FALSE(read(c.text)) << c.what;
        EXPECT_NE(messages(), L"") << c.what;
        EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC) << c.what;
    }
    // ru_maxrss is the peak of the whole process so far, not its present use, so a short burst in
    // one of the cases counts, as do tests that ran earlier.
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    EXPECT_LT(usage.ru_maxrss, 1'000'000) << "kilobytes";

    // Sheer size is no offence.
    EXPECT_TRUE(read("<a>" + repeat("<b>&amp;&lt;</b>", 100'000) + "</a>"));
}

// Objects are read, written and destroyed by recursion: the deepest document that is accepted must fit on the stack.
TEST_F(XmlTest, TheDeepestDocumentBecomesObjects)
{
    const auto accept = [](sDEObject*, int message, void*) { return message == names::query_accept_member ? 1 : 0; };
    const int box = DEGetStringIndex(L"box", 1);
    ASSERT_EQ(DERegisterClass(box, names::object, 0, accept), 1);
    // 999 boxes with an id in the innermost make 1000 levels. The number has to follow the limit
    // of the reader: with a smaller one this would no longer be the deepest document.
    const Tree tree = read(repeat("<box><id>%1</id>", 999) + repeat("</box>", 999));
    ASSERT_TRUE(tree);
    int problems = 0;
    sDEObject* object = DEParseObjectChecked(tree.get(), nullptr, nullptr, &problems);
    EXPECT_EQ(problems, 0);
    const Tree copy(DESerializeObject(object));
    EXPECT_EQ(DEAreTreeRepEqual(tree.get(), copy.get()), 1);
    EXPECT_EQ(DEDestroyObject(object), 1);
}

TEST_F(XmlTest, ADocumentCannotReadOtherFiles)
{
    // The stream is a temporary that closes at the end of the statement, so the file is complete
    // before the document refers to it.
    std::ofstream(folder_ / "secret") << "secret";
    const std::string file = (folder_ / "secret").string();
    const Tree tree = read("<!DOCTYPE a [<!ENTITY e SYSTEM '" + file + "'>]><a>x&e;</a>");
    EXPECT_NE(messages().find(L"secret: not read"), std::wstring::npos);
    ASSERT_TRUE(tree);
    EXPECT_STREQ(tree->text, L"x");
}

TEST_F(XmlTest, AFailedSaveKeepsTheOldFile)
{
    const Tree old(element(L"a", L"old")), large(element(L"a", std::wstring(1'000'000, L'x').c_str()));
    const std::wstring file = path(L"a.xml");
    ASSERT_EQ(DESerializeTreeRepToLocalFile(old.get(), file.c_str()), 1);
    const std::string before = content(folder_ / "a.xml");

    // A full disk, as far as this process is concerned.
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit goes down. With the hard one kept, the process may raise it again below.
    const rlimit small{100'000, limit.rlim_max};
    // A write past the limit sends SIGXFSZ, which ends the process by default. With the signal
    // ignored, the write fails with an error that the engine has to notice.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const int saved = DESerializeTreeRepToLocalFile(large.get(), file.c_str());
    sDEByteStreamToLocalFile* sink = DEGetByteStreamToLocalFile(file.c_str());
    ASSERT_TRUE(sink);
    const std::string bytes(200'000, 'x');
    sink->putBytes(sink->context, bytes.data(), static_cast<int>(bytes.size()));
    // Closing is the step that tells whether the file was saved, so the write that failed before
    // has to show up here.
    const int closed = DEDestroyByteStreamToLocalFile(sink);
    // Put back before the checks, whose output may go into a file too.
    setrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, handler);

    EXPECT_EQ(saved, 0);
    EXPECT_EQ(closed, 0);
    EXPECT_EQ(content(folder_ / "a.xml"), before);
    // /dev/full is a Linux device that refuses each write for lack of space. The next calls fail
    // for a missing folder, a folder in place of a file, and no name at all.
    EXPECT_EQ(DESerializeTreeRepToLocalFile(old.get(), L"/dev/full"), 0);
    EXPECT_EQ(DESerializeTreeRepToLocalFile(old.get(), path(L"missing/a.xml").c_str()), 0);
    EXPECT_EQ(DESerializeTreeRepToLocalFile(old.get(), folder_.wstring().c_str()), 0);
    EXPECT_EQ(DESerializeTreeRepToLocalFile(old.get(), nullptr), 0);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), 1) << "nothing is left beside the old file";
    EXPECT_EQ(messages(), L"");
}

TEST_F(XmlTest, ASaveClearsAwayWhatAKilledOneLeft)
{
    for (const char* name : {".zyv-1-1.part", ".zyv-1-2.part", ".zyv-notes"}) std::ofstream(folder_ / name) << "<a>";
    // A lock from flock belongs to the open file, not to the process, so the engine meets it
    // although it runs in the same process.
    const int busy = open((folder_ / ".zyv-1-2.part").c_str(), O_RDWR);
    ASSERT_EQ(flock(busy, LOCK_EX), 0);
    const Tree tree(element(L"a", L"1"));
    EXPECT_EQ(DESerializeTreeRepToLocalFile(tree.get(), path(L"a.xml").c_str()), 1);
    EXPECT_FALSE(fs::exists(folder_ / ".zyv-1-1.part"));
    EXPECT_TRUE(fs::exists(folder_ / ".zyv-1-2.part")) << "somebody is writing it";
    EXPECT_TRUE(fs::exists(folder_ / ".zyv-notes"));
    close(busy);
}

TEST_F(XmlTest, ASaveKeepsLinksAndPermissions)
{
    std::ofstream(folder_ / "real.xml") << "old";
    fs::permissions(folder_ / "real.xml", fs::perms(0640));
    // The link leads to real.xml beside it. Renaming a new file over the given path would replace
    // the link itself, and a new file in place of real.xml has to take over its 0640.
    fs::create_symlink("real.xml", folder_ / "link.xml");
    sDEByteStreamToLocalFile* sink = DEGetByteStreamToLocalFile(path(L"link.xml").c_str());
    ASSERT_TRUE(sink);
    sink->putBytes(sink->context, "new", 3);
    sink->putBytes(sink->context, "er", 2);
    EXPECT_EQ(DEDestroyByteStreamToLocalFile(sink), 1);
    EXPECT_TRUE(fs::is_symlink(folder_ / "link.xml"));
    EXPECT_EQ(content(folder_ / "real.xml"), "newer");
    EXPECT_EQ(fs::status(folder_ / "real.xml").permissions(), fs::perms(0640));
    EXPECT_EQ(DEGetByteStreamToLocalFile(nullptr), nullptr);
    EXPECT_EQ(DEDestroyByteStreamToLocalFile(nullptr), 0);
}

} // namespace
