// object_copy_of_object: keeps one object a copy of another of its class.

#include "zyvde-class.h"

#include "zyvde-base.h"

using namespace names;

namespace de {

namespace {

int copyObject(sDEObject* relation)
{
    sDEObject* copy = DELookupAttributeElement(relation, out_object, 0, 0, 0);
    if (!copy) return -1;
    bool copied = false;
    if (sDEObject* source = DELookupAttributeElement(relation, in_object, 0, 1, DEGetClass(copy))) {
        // Whether the copy is hidden, locked or selected is its own affair.
        constexpr int all = -1;
        const int state = DEGetObjectStateBits(copy, all);
        copied = DEProcessMessage(copy, copy_value, source) >= 0;
        DESetObjectStateBits(copy, all, state);
    }
    setDefined(copy, copied);
    notifyValueChanged(copy);
    return passOn;
}

int passInput(sDEObject* relation, const sDEObjectStream& out)
{
    sDEObject* source = DELookupAttributeElement(relation, in_object, 0, 0, 0);
    if (!source) return -1;
    out.process(out.context, source);
    return 0;
}

void setObjects(sDEObject* relation, const DEInOutObjects* objects)
{
    sDEObject* out = objects ? DEDereference(objects->out) : nullptr;
    sDEObject* in = objects ? DEDereference(objects->in) : nullptr;
    const bool complete = out && in;
    DESetAttribute(relation, out_object, complete, &out);
    DESetAttribute(relation, in_object, complete, &in);
}

const Class<> object_copy_class{
    .id = object_copy_of_object,
    .attributes = {{in_object, 1, Input}, {out_object, 1, Output}},
    .messages = {{operate, copyObject}, {get_objects_on, passInput}, {set_io_attributes, setObjects}},
};

} // namespace

DE_REGISTRATION(ObjectCopyOfObject, object_copy_class)

} // namespace de
