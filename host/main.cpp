// The program: starts the engine, loads the modules, opens a document and brings it up to date. It prints what the
// document holds, or what followed from the changes that the command line asks for.
#include "application.h"
#include "values.h"

#include <algorithm>
#include <clocale>
#include <cstring>
#include <filesystem>
#include <getopt.h>
#include <iostream>
#include <optional>
#include <set>

namespace {

constexpr auto usage =
    L"zyv [--set NAME=VALUE]... [--save FILE] [DOCUMENT]\n"
    L"\n"
    L"Prints the objects of a document, or of a sample.\n"
    L"  --set A.x=4   changes a coordinate or another shown value, and prints what followed from it instead\n"
    L"  --set width=4 the same for a stored value\n"
    L"  --save FILE   writes the document\n";

// In the order in which they build on each other.
const wchar_t* const modules[] = {L"base", L"geometry3"};

enum ExitCode { Done, Failed, Misused };

int fail(const std::wstring& message)
{
    std::wcerr << L"zyv: " << message << L".\n";
    return Failed;
}

// ---------------------------------------------------------------------------------------------- command line

struct Order {
    std::wstring document;
    std::vector<std::wstring> changes;
    std::wstring saveAs;
};

std::wstring wide(const char* bytes)
{
    std::wstring text(std::strlen(bytes), L'\0');
    const size_t length = std::mbstowcs(text.data(), bytes, text.size());
    text.resize(std::min(length, text.size())); // what isn't text names nothing, and is reported as it stands
    return text;
}

// Returns an exit code when nothing is left to do.
std::optional<int> read(int argc, char** argv, Order& order)
{
    const option options[] = {{"set", required_argument, nullptr, 'c'},
                              {"save", required_argument, nullptr, 's'},
                              {"help", no_argument, nullptr, 'h'},
                              {}};
    for (int found; (found = getopt_long(argc, argv, "", options, nullptr)) != -1;) {
        switch (found) {
        case 'c': order.changes.push_back(wide(optarg)); break;
        case 's': order.saveAs = wide(optarg); break;
        case 'h': std::wcout << usage; return Done;
        default: std::wcerr << usage; return Misused;
        }
    }
    if (argc - optind > 1) {
        std::wcerr << usage;
        return Misused;
    }
    order.document = wide(optind < argc ? argv[optind] : ZYV_SAMPLE);
    return {};
}

// ---------------------------------------------------------------------------------------------- engine

// The engine with its modules, from its start to its end.
class Engine {
  public:
    Engine() : started_(DEInitialize(L"", libraries_.c_str()) == 1)
    {
        const sDEConsole console{de::wostreamSendCommandProc, de::wostreamPutStringProc, &std::wcerr};
        DESetConsole(&console);
        if (started_ && loadModules() && registerApplicationClasses())
            application_ = DECreateObject(names::application, nullptr, nullptr);
    }
    ~Engine()
    {
        if (application_) DEDestroyObject(application_);
        if (started_) DETerminate();
    }
    Engine(const Engine&) = delete;

    // The owner of all documents; null when something is missing.
    sDEObject* application() const { return application_; }

  private:
    bool loadModules() const
    {
        return std::ranges::all_of(
            modules, [&](const wchar_t* name) { return DELoadModule(name, nullptr, libraries_.c_str()) == 1; });
    }

    const std::string libraries_ = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "lib";
    const bool started_;
    sDEObject* application_ = nullptr;
};

// ---------------------------------------------------------------------------------------------- document

// Everything, or what differs from before.
void print(const std::vector<Line>& lines, const std::vector<Line>* before)
{
    std::set<std::pair<sDEObject*, std::wstring>> old;
    if (before)
        for (const Line& line : *before) old.emplace(line.object, line.text);
    for (const Line& line : lines) {
        if (old.contains({line.object, line.text})) continue;
        std::wcout << line.text;
        if (!before && !line.construction.empty()) std::wcout << L"  [" << line.construction << L']';
        std::wcout << L'\n';
    }
}

int run(const Order& order)
{
    const Engine engine;
    if (!engine.application()) return fail(L"the engine or one of its modules could not be started");

    sDETreeRep* tree = DEParseTreeRepFromLocalFile(order.document.c_str());
    if (!tree) return fail(L"'" + order.document + L"' could not be read");
    int problems = 0;
    sDEObject* document = DEParseObjectChecked(tree, engine.application(), nullptr, &problems);
    DEDestroyTreeRep(tree);
    if (DEIsA(document, names::document) != 1) return fail(L"'" + order.document + L"' is not a document");
    DEAssignIDToMembers(document);
    DEProcessMessage(document, names::queue_document_tasks, nullptr);
    DEProcessTasks(0);

    std::vector<Line> before;
    if (!order.changes.empty()) before = describeMembers(document);
    for (const std::wstring& assignment : order.changes) {
        const std::wstring mistake = change(document, assignment);
        if (!mistake.empty()) return fail(mistake);
        DEProcessTasks(0);
    }
    print(describeMembers(document), order.changes.empty() ? nullptr : &before);
    if (!std::wcout.flush()) return fail(L"the document could not be printed");

    if (problems) return fail(L"parts of '" + order.document + L"' could not be read");
    if (!order.saveAs.empty()) {
        tree = DESerializeObject(document);
        const int saved = DESerializeTreeRepToLocalFile(tree, order.saveAs.c_str());
        DEDestroyTreeRep(tree);
        if (saved != 1) return fail(L"'" + order.saveAs + L"' could not be written");
    }
    return Done;
}

} // namespace

int main(int argc, char** argv)
{
    std::setlocale(LC_CTYPE, "C.UTF-8");
    Order order;
    const std::optional<int> finished = read(argc, argv, order);
    return finished ? *finished : run(order);
}
