// expression_tool: a formula over values of the figure. The user types it into a palette and clicks the values, which
// become the letters a, b, c. Meanwhile a relation outside the document computes it; Return moves that into the
// document, with a label for the result, or changes the formula that was opened for editing.

#include "formula-text.h"
#include "tool.h"
#include "weak-object.h"

#include "document/document.h"
#include "zyvde-commands.h"
#include "zyvde-geometry3-names.h"

#include <algorithm>
#include <optional>

using namespace names;

namespace de {

namespace {

struct ExpressionTool : Uncopied {
    std::wstring text; // as the user sees it
    int cursor = 0;
    std::vector<WeakObject> inputs;
    TemporaryObject result, formula, relation;
    std::optional<DELabelOffset> dropped; // where the result belongs
    WeakObject edited;                    // the result of the formula that is being changed

    Objects inputObjects() const { return {inputs.begin(), inputs.end()}; }
    int inputCount() const { return static_cast<int>(inputs.size()); }
    int placeOf(sDEObject* object) const // the count for one that is no input
    {
        return static_cast<int>(std::ranges::find_if(inputs, [&](auto& input) { return input == object; }) -
                                inputs.begin());
    }
    bool hasResult() const { return hasState(result, DEDefined); }
};

// ---------------------------------------------------------------------------------------------- the palette

constexpr int typed_fields = DEExpressionText | DEExpressionResult | DEExpressionResultEnabled | DEExpressionCursor;
constexpr int all_fields = typed_fields | DEExpressionEditMode;

std::wstring resultText(sDEObject* tool, const ExpressionTool& rep)
{
    std::wstring text;
    if (!rep.hasResult()) return text;
    DEOutStreamToString collector(text);
    DETextFacetRequest request{};
    request.facet = L"x";
    request.precision = 10;
    request.out = collector;
    DEProcessMessage(rep.result, get_text_facet, &request);
    if (text.find(L"undefined_real") != text.npos) {
        text.clear();
        appendStringValue(tool, L"real_state_undefined_string", text);
    }
    return text;
}

void updatePalette(sDEObject* tool, const ExpressionTool& rep, int mask)
{
    const std::wstring text = rep.text, result = resultText(tool, rep);
    DEUpdateExpressionWindowState state{mask,           rep.cursor,      text.c_str(),
                                        result.c_str(), rep.hasResult(), rep.edited != nullptr};
    DEProcessMessage(DEGetOwner(tool), update_expression_window_state, &state);
}

void showPalette(sDEObject* tool, int shown)
{
    DEProcessMessage(DEGetOwner(tool), set_expression_window_visibility, &shown);
}

// ---------------------------------------------------------------------------------------------- the formula

// While an object is an input, the texts that show it show its letter as well.
void invalidateLabels(const Objects& objects)
{
    for (sDEObject* object : objects) {
        if (!object) continue;
        Objects texts{getFirstContainingLabel(object)};
        for (const int classId : {names::text, glabel})
            DEGetMatchingObservers(object, DEValueChanged, classId, DEObjectStreamToVector(texts));
        for (sDEObject* text : texts)
            if (sTKHandle* handle = text ? getTextHandle(text) : nullptr) TKInvalidateText(handle);
    }
}

void setInputs(ExpressionTool& rep, const Objects& inputs)
{
    const Objects former = rep.inputObjects();
    rep.inputs = std::vector<WeakObject>(inputs.begin(), inputs.end());
    invalidateLabels(former);
    invalidateLabels(inputs);
}

void reset(ExpressionTool& rep)
{
    rep.text.clear();
    rep.cursor = 0;
    setInputs(rep, {});
    for (TemporaryObject* object : {&rep.relation, &rep.formula, &rep.result}) object->destroyObject();
    rep.dropped.reset();
    if (sDEObject* edited = rep.edited.release()) clearDocumentSet(DEGetOwner(edited), DESelectionSet);
}

// Another tool was chosen, perhaps to look something up: the formula waits until this one is chosen again.
void rest(ExpressionTool& rep)
{
    invalidateLabels(rep.inputObjects());
    for (TemporaryObject* object : {&rep.relation, &rep.formula, &rep.result}) object->destroyObject();
    if (rep.edited) clearDocumentSet(DEGetOwner(rep.edited), DESelectionSet);
}

void defineRelation(sDEObject* relation, const ExpressionTool& rep)
{
    std::wstring text = kernelText(rep.text, rep.inputCount());
    DEProcessMessage(DEGetAttributeElement(relation, in_expression, 0), set_expression, text.data());
    setElements(relation, in_objects, rep.inputObjects());
    startRelation(relation);
}

void updateExpression(sDEObject* tool, ExpressionTool& rep)
{
    if (!rep.relation || !rep.formula || !rep.result) {
        rep.relation = DECreateObject(expression_instance, nullptr, nullptr);
        rep.formula = DECreateObject(expression, nullptr, nullptr);
        rep.result = DECreateObject(expression, tool, nullptr); // finds the language through its owner
        setElement(rep.relation, in_expression, rep.formula);
        setElement(rep.relation, out_expression, rep.result);
    }
    defineRelation(rep.relation, rep);
    DERegisterObserverInSubject(tool, rep.result, DEValueChanged, DESendMessage);
}

// Takes a formula in the kernel's form, without the inputs that it doesn't use.
void takeFormula(sDEObject* tool, ExpressionTool& rep, std::wstring kernel, const Objects& inputs)
{
    Objects used;
    for (const int place : compactInputs(kernel, static_cast<int>(inputs.size()))) used.push_back(inputs[place]);
    rep.text = userText(kernel);
    rep.cursor = static_cast<int>(rep.text.size());
    setInputs(rep, used);
    updateExpression(tool, rep);
}

void edit(sDEObject* tool, ExpressionTool& rep, sDEObject* result)
{
    reset(rep);
    sDEObject* relation = DEGetControllingRelation(result);
    sDEObject* formula =
        isA(relation, expression_instance) ? DEGetAttributeElement(relation, in_expression, 0) : nullptr;
    if (sMKExpression* handle = formula ? getMKExpression(formula) : nullptr) {
        std::wstring kernel;
        mk().MKGetExpression(handle, MKOutStreamToString(kernel));
        rep.edited = result;
        takeFormula(tool, rep, kernel, elementsOf(relation, in_objects));
        clearDocumentSet(DEGetOwner(result), DESelectionSet);
        insertInDocumentSet(DEGetOwner(result), DESelectionSet, result);
    }
    updatePalette(tool, rep, all_fields);
}

void resume(sDEObject* tool, ExpressionTool& rep)
{
    const sDEObject* document = askObject(DEGetOwner(tool), get_active_document);
    Objects used = rep.inputObjects();
    if (rep.edited) used.push_back(rep.edited);
    const bool isUsable = std::ranges::all_of(used, [=](sDEObject* one) { return one && DEGetOwner(one) == document; });
    if (rep.text.empty() || !isUsable) return void(edit(tool, rep, nullptr));
    invalidateLabels(rep.inputObjects());
    if (rep.edited) insertInDocumentSet(DEGetOwner(rep.edited), DESelectionSet, rep.edited);
    updateExpression(tool, rep);
    updatePalette(tool, rep, all_fields);
}

int takePaletteInput(sDEObject* tool, ExpressionTool& rep, const DEExpressionWindowInput& input)
{
    if (input.action != DEExpressionTextChanged && input.action != DEExpressionCursorMoved) return 0;
    rep.cursor = input.cursorPosition;
    if (input.action == DEExpressionTextChanged) {
        rep.text = input.text ? input.text : L"";
        updateExpression(tool, rep);
        updatePalette(tool, rep, typed_fields);
    }
    return 1;
}

// ---------------------------------------------------------------------------------------------- clicked values

// A number, or one of the numbers of an object.
struct Operand {
    sDEObject* object = nullptr;
    std::wstring field;
};

bool hasNumber(sDEObject* object, const wchar_t* facet)
{
    const Real number;
    DERealFacetRequest request{facet, number, {}, DERealUndefined};
    return facet && DEProcessMessage(object, get_real_facet, &request) == 1 && request.state == DERealFinite;
}

Operand operandOf(sDEObject* candidate, const DEPickInfo& pick)
{
    const bool isText = (isA(candidate, glabel) || isA(candidate, tview)) && pick.facet > 0;
    sDEObject* object = isText ? pick.objects[1] : candidate;
    if (isA(object, real) || isA(object, expression)) return {hasNumber(object, L"x") ? object : nullptr, {}};
    if (isText && hasNumber(object, DEGetString(pick.facet))) return {object, DEGetString(pick.facet)};
    return {};
}

// A tip is the name of a text, and this one has to be put together first.
int tipFor(sDEObject* object, sDEObject* document)
{
    if (isA(object, point3) || isA(object, vector3)) return resourceID(L"expression_insert_this_coordinate_string");
    std::wstring type, name, tip;
    appendTextFacet(object, L"type", type);
    appendStringValue(document, (L"this_" + type + L"_string").c_str(), name);
    appendStringValue(document, L"expression_insert_x_string", tip);
    if (!name.empty()) setStringArg(tip, -1, name.c_str());

    const int id = DEGetStringIndex(L"hacked_expression_insert_x_string", 1);
    sDEObject* holder = DEGetMemberByID(document, id);
    if (!holder && (holder = DECreateObject(names::string, DEGetTopOwner(document), nullptr))) {
        setState(holder, DENoSerialize);
        DEAssignSpecificID(holder, id);
    }
    DEProcessMessage(holder, set_string_value, tip.data());
    return id;
}

bool insert(sDEObject* tool, ExpressionTool& rep, const Operand& operand)
{
    const int place = rep.placeOf(operand.object);
    if (place >= most_formula_inputs) return false;
    if (place == rep.inputCount()) {
        rep.inputs.emplace_back(operand.object);
        invalidateLabels({operand.object});
    }
    rep.cursor = insertInput(rep.text, rep.cursor, place, operand.field);
    updateExpression(tool, rep);
    updatePalette(tool, rep, typed_fields);
    return true;
}

// ---------------------------------------------------------------------------------------------- the result

std::array<sDEObject*, 2> makeResultLabel(const ExpressionTool& rep, sDEObject* view)
{
    std::wstring markup;
    appendStringValue(view, L"prefix_expression_label_string", markup);
    if (!appendStringValue(view, L"expression_label_string", markup))
        markup = L"<zvobject index=0 facet=x precision=2 approx=1></zvobject>";
    return makeFreeLabel(view, rep.result, rep.dropped.value_or(DELabelOffset{}), markup);
}

bool commit(sDEObject* tool, ExpressionTool& rep, const DEProcessConstructorInput& input)
{
    updateExpression(tool, rep);
    sDEObject* view = rep.hasResult() ? documentOf(input.owner)->turnToSpaceView() : nullptr;
    if (!view) return false;
    takeFormula(tool, rep, kernelText(rep.text, rep.inputCount()), rep.inputObjects());
    DEUnregisterObserverInSubject(tool, rep.result);

    if (sDEObject* relation = DEGetControllingRelation(rep.edited))
        defineRelation(relation, rep);
    else {
        for (sDEObject* object : Objects{rep.relation, rep.result, rep.formula}) DESetOwner(object, input.owner);
        const auto label = makeResultLabel(rep, view);
        if (label[1] && !rep.dropped) makeReadable(label[1], view);
        handOver(input.created, Objects{rep.relation.release(), rep.result.release(), rep.formula.release()});
        if (label[0]) handOver(input.created, label);
    }
    reset(rep);
    updatePalette(tool, rep, all_fields);
    return true;
}

int takePick(sDEObject* tool, ExpressionTool& rep, DEProcessConstructorInput& input)
{
    input.help = 0;
    if (!input.event) return DEEntryRefused;
    const int kind = input.event->kind;
    if (kind == DECommitEvent) return commit(tool, rep, input) ? DEConstructionComplete : DEEntryRefused;
    const DEPickInfo* pick = input.count > 0 ? offeredPick(input) : nullptr;
    sDEObject* candidate = pick ? input.objects[input.count - 1] : nullptr;
    if (kind == DEDoubleClickEvent && (!pick || isA(DEGetControllingRelation(candidate), expression_instance))) {
        edit(tool, rep, candidate);
        return candidate ? DEConstructionComplete : DEEntryRefused;
    }

    const Operand operand = pick ? operandOf(candidate, *pick) : Operand{};
    // A formula can't be computed from itself.
    if (!operand.object || withOutputs(Objects{rep.edited}).contains(operand.object)) return DEEntryRefused;
    if (kind != DEMoveEvent) return insert(tool, rep, operand) ? DEEntryTaken : DEEntryRefused;
    input.help = tipFor(operand.object, input.owner);
    return DEEntryTaken;
}

// The palette's result is dragged into a view as the id of this tool. After the drop the palette sends Return.
int takeDrop(sDEObject* tool, ExpressionTool& rep, DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    DEInputEvent& event = *input.event;
    sDEObject* view = viewAt(event, gview3);
    DEClipboardItem item{DEClipboardInterObject, nullptr};
    if (!view || !event.pickVector || (event.kind != DEDropMoveEvent && event.kind != DEDropEvent) ||
        DEProcessMessage(event.dragData, get_clipboard_data, &item) != 1 || !item.mData)
        return 0;
    if (item.mData != std::to_string(DEGetID(tool))) return 1;
    event.dragData = nullptr;
    rep.dropped = labelOffsetAt(event);
    if (event.kind == DEDropMoveEvent && input.hints)
        if (const auto preview = makeResultLabel(rep, view); preview[0]) handOver(input.hints, preview);
    return 1;
}

int nameInput(const ExpressionTool& rep, const DEInputVariableName& request)
{
    if (!request.object || !request.out) return -1;
    const int place = rep.placeOf(request.object);
    if (place < rep.inputCount()) put(request.out, {inputLetter(place)});
    return place < rep.inputCount();
}

const Class<ExpressionTool> expression_tool_class{
    .id = expression_tool,
    .parent = names::tool,
    .messages =
        {
            {query_accept_member, [](const int& classId) { return classId == expression; }},
            {query_constructor_accepted_events,
             DE_ACCEPT_POINTER | DE_ACCEPT_PICKED_OBJECT | DE_ACCEPT_WITHOUT_PICK | DE_ACCEPT_RETURN},
            {query_manipulator_accepted_events, DE_ACCEPT_DROP},
            {process_constructor_input, takePick},
            {process_manipulator_input, takeDrop},
            {process_expression_window_input, takePaletteInput},
            {set_edit_expression, edit},
            {get_expression_input_var_name, nameInput},
            {notify_subject_value_changed,
             [](sDEObject* tool, const ExpressionTool& rep) {
                 updatePalette(tool, rep, DEExpressionResult | DEExpressionResultEnabled);
             }},
            {notify_tool_activated,
             [](sDEObject* tool, ExpressionTool& rep) {
                 resume(tool, rep);
                 showPalette(tool, true);
                 return 0;
             }},
            {notify_tool_deactivated,
             [](sDEObject* tool, ExpressionTool& rep) {
                 rest(rep);
                 showPalette(tool, false);
                 return 0;
             }},
        },
};

} // namespace

int registerExpressionToolClass()
{
    return registerClass(expression_tool_class);
}

} // namespace de
