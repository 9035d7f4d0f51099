// Tools that put a value on the view: free_expression_tool one that the user types, coordinates_tool the coordinates or
// the equation of an object.

#include "tool.h"
#include "weak-object.h"

#include "zyvde-geometry3-names.h"
#include "zyvde-views.h"

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- free_expression_tool

// The number that is being typed. Its objects are no part of the saved document until something is kept of it.
struct Placement {
    WeakObject label;
    TemporaryObject newValue, newRelation, newLabel;
};

// False when what was typed has to be mended first.
bool keepTyped(Placement& rep)
{
    const int kept = rep.label ? TKKeepEdit(getTextHandle(rep.label)) : 0;
    if (kept == 1 && (!rep.newValue || isDefined(rep.newValue))) {
        for (TemporaryObject* made : {&rep.newValue, &rep.newRelation, &rep.newLabel}) {
            sDEObject* object = made->release();
            if (!object) continue;
            setState(object, DENoSerialize, false);
            DEAssignID(object);
        }
        DEProcessMessage(DEGetOwner(rep.label), mark_document_recovery_state, nullptr);
    }
    return kept >= 0;
}

void endPlacement(Placement& rep)
{
    if (!rep.label) return;
    TKEndEdit(getTextHandle(rep.label), false);
    sDEObject* document = DEGetOwner(rep.label);
    rep = {};
    clearDocumentSet(document, DESelectionSet);
}

bool openEditor(const Placement& rep, sDEObject* view)
{
    clearDocumentSet(DEGetOwner(view), DESelectionSet);
    insertInDocumentSet(DEGetOwner(view), DESelectionSet, rep.label);
    constexpr int first_item = 1, far_away = 1 << 20; // behind what was typed before
    TKEditText(getTextHandle(rep.label), view, first_item, far_away, 0);
    return true;
}

bool beginPlacement(Placement& rep, sDEObject* view, const DEInputEvent& event)
{
    sDEObject* document = DEGetOwner(view);
    TemporaryObject value(DECreateObject(expression, document, nullptr));
    const auto [relation, label] =
        makeFreeLabel(view, value, labelOffsetAt(event), L"<zvobject index=0 facet=x precision=2 approx=1></zvobject>");
    if (!value || !label) return false;
    for (sDEObject* object : Objects{value, relation, label}) setState(object, DENoSerialize);
    if (DEPageInfo sheet{}; DEProcessMessage(askObject(document, get_active_page), get_page_info, &sheet) == 1)
        setElement(label, graphic_layers, sheet.visibleLayer);
    rep = {label, std::move(value), relation, label};

    return openEditor(rep, view);
}

// Another tool was chosen, perhaps to look something up. What is no formula yet waits, unseen, until this one is chosen
// again.
void rest(Placement& rep)
{
    if (keepTyped(rep)) return endPlacement(rep);
    TKEndEdit(getTextHandle(rep.label), false);
    setState(rep.label, DENoDisplay | DENoPicking);
}

void goOn(sDEObject* tool, Placement& rep)
{
    sDEObject* document = DEGetOwner(rep.label);
    sDEObject* view = DEGetAttributeElement(DEGetControllingRelation(rep.label), in_view, 0);
    if (!view || askObject(DEGetOwner(tool), get_active_document) != document) return void(rep = {});
    setState(rep.label, DENoDisplay | DENoPicking, false);
    DEScrollToLayoutObject place{view, DEScrollToNewObject};
    if (askObject(document, get_active_view) != view) DEProcessMessage(document, scroll_to_layout_object, &place);
    openEditor(rep, view);
}

int placeExpression(Placement& rep, DEProcessManipulatorInput& input)
{
    if (!input.event) return -1;
    DEInputEvent& event = *input.event;
    sDEObject* view = event.pickVector ? viewAt(event, gview3) : nullptr;
    if (event.kind == DEMoveEvent) {
        if (view) event.cursor = DETextCursor;
        return view != nullptr;
    }
    if (event.kind == DEClickEvent && !rep.label) return view && beginPlacement(rep, view, event);
    const int key = event.kind == DEKeyInputEvent ? event.key.kind : DENoKey;
    if (key == DEEscapeKey && !rep.label)
        DEProcessMessage(input.document, activate_tool, nullptr);
    else if (key == DEEscapeKey || ((event.kind == DEClickEvent || key == DEReturnKey) && keepTyped(rep)))
        endPlacement(rep);
    else if (event.kind == DEClickEvent || key == DEReturnKey)
        showRefusal(input, rep.label);
    return DEInputTaken;
}

const Class<Placement> free_expression_tool_class{
    .id = free_expression_tool,
    .parent = names::tool,
    .birth = DENoSerialize,
    .messages = {{query_manipulator_accepted_events, DE_ACCEPT_POINTER | DE_ACCEPT_KEY | DE_ACCEPT_PICKED_OBJECT},
                 {process_manipulator_input, placeExpression},
                 {keep_edit, keepTyped},
                 {notify_tool_activated, goOn},
                 {notify_tool_deactivated, rest}},
};

// ---------------------------------------------------------------------------------------------- coordinates_tool

bool instanciateCoordLabel(const DEProcessConstructorInput& input, sDEObject* target, const std::wstring& facet)
{
    const int relationClass = DEProcessMessage(target, get_label_relation_class, nullptr);
    if (relationClass <= 0) return false;
    OwnedObject relation(DECreateObject(relationClass, input.owner, nullptr));
    OwnedObject label(DECreateObject(glabel, input.owner, nullptr));
    if (!relation || !label) return false;
    setElement(relation.get(), in_object, target);
    setElement(relation.get(), in_target, target);
    setElement(relation.get(), out_label, label.get());
    if (input.event) DEProcessMessage(relation.get(), move_label_anchor, input.event->pickVector);
    startRelation(relation.get());
    if (sTKHandle* text = getTextHandle(label.get()))
        TKTextParse(text, (L"<zvobject index=0 facet=" + facet + L" precision=1 approx=1></zvobject>").c_str());
    DELabelOffset belowTheName{0.4, -0.4};
    DEProcessMessage(label.get(), set_label_offset, &belowTheName);
    if (input.event && input.event->box) makeReadable(label.get(), input.event->box->object);
    handOver(input.created, Objects{relation.release(), label.release()});
    return true;
}

// A vertex is a point that is there already, an edge stands for its line and a face for its plane.
bool isOfFigure(const DEPickInfo* pick)
{
    return !pick || !isImplicitPickType(pick->type) || pick->type == DEPickVertex || pick->type == DEPickSupport ||
           pick->type == DEPickLineOfEdge || pick->type == DEPickPlane || pick->type == DEPickPlaneOfFace;
}

int labelWithCoordinates(DEProcessConstructorInput& input)
{
    input.help = input.count == 0 ? coordinates_tool : 0;
    if (input.count != 1) return input.count == 0 ? DEEntryTaken : DEEntryRefused;
    if (!isOfFigure(offeredPick(input)) || isBehindAnother(input)) return DEEntryRefused;
    sDEObject* target = DEDereference(input.objects[0]);
    std::wstring facet;
    DEOutStreamToString collector(facet);
    if (DEProcessMessage(target, get_coordinates_facet, &collector.stream) < 1 || facet.empty()) return DEEntryRefused;
    input.help = resourceID(isA(target, point3) || isA(target, vector3) ? L"ct_coordinates_of_x_string"
                            : isA(target, line3)                        ? L"ct_equations_of_x_string"
                                                                        : L"ct_equation_of_x_string");
    return instanciateCoordLabel(input, target, facet) ? DEConstructionComplete : DEEntryRefused;
}

// Not a tool of its own, but the prototype in a construction_tool.
const Class<> coordinates_tool_class{
    .id = coordinates_tool,
    .messages = {{query_constructor_accepted_events,
                  DE_ACCEPT_POINTER | DE_ACCEPT_IMPLICIT_A | DE_ACCEPT_IMPLICIT_B | DE_ACCEPT_PICKED_OBJECT},
                 {process_constructor_input, labelWithCoordinates}},
};

} // namespace

int registerFreeExpressionToolClass()
{
    return registerClass(free_expression_tool_class);
}
int registerCoordinatesToolClass()
{
    return registerClass(coordinates_tool_class);
}

} // namespace de
