// The label that shows a measured number beside an object or among the results.

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

using namespace names;

namespace de {

namespace {

sDEObject* create(const DEProcessConstructorInput& input, int classId)
{
    return DECreateObject(classId, input.owner, nullptr);
}

void tell(const DEProcessConstructorInput& input, sDEObject* object)
{
    if (input.created) input.created->process(input.created->context, object);
}

void set(sDEObject* relation, int attribute, sDEObject* element)
{
    DESetAttribute(relation, attribute, 1, &element);
}

int linkAndOperate(sDEObject* relation)
{
    DEProcessMessage(relation, create_links, nullptr);
    return DEProcessMessage(relation, operate, nullptr);
}

// The text that the document has for the key, or the bare number.
void writeLabel(sDEObject* label, sDEObject* owner, int key)
{
    sTKHandle* text = getTextHandle(label);
    if (!text) return;
    std::wstring markup;
    if (sDEObject* string = DEGetMemberByID(owner, key)) appendStringValue(string, markup);
    TKTextParse(text, markup.empty() ? L"<zvobject index=0 facet=x></zvobject>" : markup.c_str());
}

} // namespace

int isPickedObjectImplicit(DEProcessConstructorInput* input)
{
    const DEPickVector* picks = input && input->event ? input->event->pickVector : nullptr;
    if (!picks || input->pickIndex < 0 || input->pickIndex >= picks->count) return 0;
    const DEPickInfo& pick = picks->entries[input->pickIndex];
    return pick.implicit[0] != pick.objects[0];
}

int instanciateRealLabel(DEProcessConstructorInput* input, sDEObject* relation, sDEObject* number, sDEObject* object,
                         int labelKey)
{
    DEInputEvent* event = input ? input->event : nullptr;
    sDEObject* view = event && event->box ? event->box->object : nullptr;
    if (!view || !event->pickVector || !isA(view, gview3)) return 0;
    const int labelClass =
        object ? DEProcessMessage(DEDereference(object), get_label_relation_class, nullptr) : free_label;
    if (labelClass <= 0) return 0;
    linkAndOperate(relation);

    sDEObject *labelRelation = create(*input, labelClass), *label = create(*input, glabel);
    if (!labelRelation || !label) return 0;
    set(labelRelation, object ? in_object : in_view, object ? object : view);
    set(labelRelation, in_target, number);
    set(labelRelation, out_label, label);
    tell(*input, labelRelation);
    tell(*input, label);
    DEProcessMessage(labelRelation, move_label_anchor, event->pickVector);
    if (linkAndOperate(labelRelation) < 0) return 0;

    writeLabel(label, input->owner, labelKey);
    return 1;
}

} // namespace de
