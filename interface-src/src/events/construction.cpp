// A construction in progress: its inputs, the objects made for it, and a stack that tells how long both lists were
// after each click. Going back to the top of the stack takes away what the pointer's last move added as a preview;
// dropping the top first takes back a click. What is seen of the clicks is stored like any other object. The rest is
// not until the construction is complete.

#include "construction.h"

#include "zyvde-tools.h"

#include <sstream>

using namespace names;

namespace de {

void resume(sDEObject* relation)
{
    setState(relation, DENoOperate, false);
    DEScheduleOperate(relation);
}

RestingTraces::RestingTraces(const Document& document) : relations_(membersOf(document.object, trace_of_object3))
{
    std::erase_if(relations_, [](sDEObject* relation) { return hasState(relation, DENoOperate); });
    for (sDEObject* relation : relations_) setState(relation, DENoOperate);
}

RestingTraces::~RestingTraces()
{
    for (sDEObject* relation : relations_) setState(relation, DENoOperate, false);
}

bool isFreePoint(sDEObject* point)
{
    sDEObject* relation = DEGetControllingRelation(point);
    return relation && DEProcessMessage(relation, query_free_point, nullptr) == 1;
}

namespace {

// The list is shortened first: an object that is destroyed is looked for in it.
void destroyFrom(Objects& objects, size_t first)
{
    while (objects.size() > first) {
        sDEObject* last = objects.back();
        objects.pop_back();
        DEDestroyObject(last);
    }
}

void goBackTo(Document& document, Document::ToolState state)
{
    destroyFrom(document.created, state.createdCount);
    Objects& inputs = document.inputs;
    // The preview of a redefinition has just gone, and left its point without a relation.
    for (sDEObject* input : inputs)
        if (sDEObject* former = DEGetRedefinedControllingRelation(input); former && !DEGetControllingRelation(input)) {
            const RestingTraces traces(document);
            resume(former);
            DEProcessTasks(0);
        }
    for (sDEObject* input : inputs) setState(input, DEConstInput, false);
    inputs.resize(std::min(inputs.size(), state.inputCount));
    for (sDEObject* input : inputs) setState(input, DEConstInput);
}

// With what they are made from.
void storeSeen(const Document& document)
{
    const Objects& created = document.created;
    Objects seen;
    std::ranges::copy_if(created, std::back_inserter(seen), [](sDEObject* made) {
        return isA(made, gobject) && isDefined(made) && !hasState(made, DENoDisplay);
    });
    const ObjectSet stored(seen);
    DEExtendSetToInputs(stored, true, document.object);
    DEExtendSetToRelationOutputs(stored);
    for (sDEObject* made : created) setState(made, DENoSerialize, !stored.contains(made));
}

} // namespace

void Document::pushToolState()
{
    for (size_t place = toolStates.empty() ? 0 : toolStates.back().createdCount; place < created.size(); ++place) {
        DEAssignID(created[place]);
        setState(created[place], DENoPicking, false);
        insertInDocumentSet(DEPulsingSet, created[place]);
    }
    storeSeen(*this);
    toolStates.push_back({inputs.size(), created.size()});
}

void Document::applyToolState()
{
    goBackTo(*this, toolStates.empty() ? ToolState{} : toolStates.back());
}

void Document::clearToolState(bool destroy)
{
    if (!destroy) {
        for (sDEObject* made : created) setState(made, DENoSerialize, false);
        created.clear();
    }
    toolStates.clear();
    goBackTo(*this, {});
}

// The tool, the ids of all objects that were made and of all inputs, and how many there were after each click. Each
// list begins with its length.
std::wstring Document::describeClicks() const
{
    std::wstring text = std::to_wstring(DEGetID(activeTool));
    const auto add = [&](size_t number) { text += L' ' + std::to_wstring(static_cast<int>(number)); };
    const ToolState& last = toolStates.back();
    const std::pair<const Objects&, size_t> lists[] = {{created, last.createdCount}, {inputs, last.inputCount}};
    for (const auto& [objects, count] : lists) {
        add(count);
        for (sDEObject* one : std::span(objects).first(count)) text += L' ' + std::to_wstring(DEGetID(one));
    }
    add(toolStates.size());
    for (const ToolState& state : toolStates) {
        add(state.inputCount);
        add(state.createdCount);
    }
    return text;
}

namespace {

struct Clicks {
    int tool = 0;
    std::vector<int> created, inputs;
    std::vector<Document::ToolState> states;

    explicit Clicks(const wchar_t* text)
    {
        std::wistringstream in(text ? text : L"");
        in >> tool;
        for (std::vector<int>* list : {&created, &inputs}) {
            size_t count = 0;
            in >> count;
            list->resize(count);
            for (int& id : *list) in >> id;
        }
        size_t count = 0;
        in >> count;
        states.resize(count);
        for (Document::ToolState& state : states) in >> state.inputCount >> state.createdCount;
    }
};

} // namespace

std::vector<int> clickedIds(const wchar_t* description)
{
    return Clicks(description).created;
}

size_t countClicks(const wchar_t* description)
{
    return Clicks(description).states.size();
}

// What belonged to other clicks went with the step that was taken back.
void Document::takeUpClicks()
{
    if (!pendingClicks) return;
    const Clicks clicks(std::exchange(pendingClicks, {})->c_str());
    applyToolState(); // the preview goes
    for (sDEObject* input : inputs) setState(input, DEConstInput, false);
    inputs.clear();
    created.clear();
    toolStates.clear();
    expectNameOf(nullptr);
    if (clicks.states.empty()) return;
    setActiveTool(DEGetMemberByID(object, clicks.tool));
    toolStates = clicks.states;
    for (const int id : clicks.created) created.push_back(DEGetMemberByID(object, id));
    for (const int id : clicks.inputs) inputs.push_back(DEGetMemberByID(object, id));
    for (sDEObject* input : inputs) setState(input, DEConstInput);
    for (sDEObject* made : created) insertInDocumentSet(DEPulsingSet, made);
    storeSeen(*this);
    const auto areOn = [&](sDEObject* one) { return objectsOnPage(one, inputs).size() == inputs.size(); };
    const Objects pages = getSortedPages();
    if (const auto own = std::ranges::find_if(pages, areOn); !areOn(activePage) && own != pages.end()) turnToPage(*own);
}

void Document::destroyHints()
{
    destroyFrom(hints, 0);
}

void Document::forgetInConstruction(sDEObject* member)
{
    const auto takeOut = [&](Objects& list, size_t ToolState::*count) {
        for (size_t place = list.size(); place-- > 0;) {
            if (list[place] != member) continue;
            list.erase(list.begin() + static_cast<std::ptrdiff_t>(place));
            for (ToolState& state : toolStates) state.*count -= state.*count > place;
        }
    };
    takeOut(inputs, &ToolState::inputCount);
    takeOut(created, &ToolState::createdCount);
    std::erase(hints, member);
    // Of a click that made only this nothing is left.
    ToolState before{};
    std::erase_if(toolStates, [&](const ToolState& state) { return state == std::exchange(before, state); });
}

int Document::setActiveTool(sDEObject* tool)
{
    if (tool && tool != activeTool) expectNameOf(nullptr); // but after Escape the newest still gets its letter
    if (!tool) {
        sDEObject* reference = memberNamed(object, L"default_document_tool");
        tool = isA(reference, ref) ? DEDereference(reference) : nullptr;
        if (!tool) return -1;
    }
    if (tool == activeTool) return 0;
    DEToolInfo info{};
    DEProcessMessage(tool, get_tool_info, &info);
    if (!info.keepSelection)
        for (const int set : {DESelectionSet, DELayoutSelectionSet}) de::clearDocumentSet(object, set);
    if (!isA(tool, arrow_tool)) send(replay_construction_quit);
    DEProcessMessage(activeTool, notify_tool_deactivated, nullptr);

    activeTool = tool;
    endLifting();
    destroyHints();
    clearToolState(true);
    DEProcessMessage(documentWindow, notify_tool_activated, tool);
    DEProcessMessage(tool, notify_tool_activated, nullptr);
    tellOwner(notify_tool_activated, tool);
    clearTooltip();
    return 1;
}

} // namespace de
