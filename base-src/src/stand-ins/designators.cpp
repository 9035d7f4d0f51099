// Objects that stand for others: ref, seq (a list of objects) and seq_element; and `if`, which points a ref at one of
// three objects.

#include "zyvde-class.h"

#include "zyvde-base.h"

using namespace names;

namespace de {

namespace {

// Tells the observers that the designated object changed. The same news may arrive by many ways, in a damaged file even
// from the object itself; it is passed on only once.
struct Relay {
    bool telling = false;
    long long told = 0; // the number of the last news
    Relay() = default;
    Relay(const Relay&) {}
    Relay& operator=(const Relay&) { return *this; }

    void tell(sDEObject* object)
    {
        static long long news = 0;
        static int depth = 0;
        if (depth == 0) ++news;
        if (telling) warnOfDamage(object, L"holds itself.");
        if (std::exchange(told, news) == news) return;
        telling = true;
        ++depth;
        notifyValueChanged(object);
        --depth;
        telling = false;
    }
};

int updateActivityOf(sDEObject* object, int attribute)
{
    for (int i = 0; i < DEGetAttributeSize(object, attribute); ++i)
        if (sDEObject* element = DEGetAttributeElement(object, attribute, i)) DEUpdatePrimitiveActivity(element);
    return passOn;
}

int targetActivity(sDEObject* object)
{
    return updateActivityOf(object, target);
}

int targetChanged(sDEObject* object, Relay& relay, sDEObject* subject)
{
    if (!subject || subject != DEGetAttributeElement(object, target, 0)) return passOn;
    relay.tell(object);
    return 0;
}

const Class<Relay> ref_class{
    .id = ref,
    .attributes = {{target, 1, Watched}},
    .messages = {{notify_activity_changed, targetActivity},
                 {notify_subject_value_changed, targetChanged},
                 {get_target,
                  [](sDEObject* object, sDEObject*& out) {
                      out = DEGetAttributeElement(object, target, 0);
                      return out != nullptr;
                  }}},
};

const Class<Relay> seq_class{
    .id = seq,
    .birth = DEDefined,
    .attributes = {{elements, any, Watched}},
    .messages = {{notify_activity_changed, [](sDEObject* object) { return updateActivityOf(object, elements); }},
                 {notify_subject_value_changed,
                  [](sDEObject* object, Relay& relay) {
                      relay.tell(object);
                      return 0;
                  }}},
};

bool findElement(sDEObject* object, sDEObject*& out)
{
    out = nullptr;
    sDEObject* sequence = DELookupAttributeElement(object, target, 0, 0, seq);
    sDEObject* place = DELookupAttributeElement(object, names::index, 0, 1, int_);
    int i = 0;
    if (sequence && place && DEProcessMessage(place, get_int_value, &i) >= 0)
        out = DEGetAttributeElement(sequence, elements, i);
    return out;
}

const Class<Relay> seq_element_class{
    .id = seq_element,
    .attributes = {{target, 1, Watched}, {names::index, 1}},
    .messages = {{notify_activity_changed, targetActivity},
                 {notify_subject_value_changed, targetChanged},
                 {get_target, findElement}},
};

int choose(sDEObject* object)
{
    sDEObject* out = DECheckAttribute(DEGetAttributeElement(object, out_ref, 0), 0, ref);
    if (!out) return 0;
    int chosen = in_undef_object;
    if (sDEObject* condition = DELookupAttributeElement(object, in_condition, 0, 1, bool_)) {
        int holds = 0;
        if (DEProcessMessage(condition, get_bool_value, &holds) < 0) return -1;
        chosen = holds ? in_true_object : in_false_object;
    }
    sDEObject* designated = DEGetAttributeElement(object, chosen, 0);
    if (DESetAttribute(out, target, 1, &designated) > 0) notifyValueChanged(out);
    return 0;
}

const Class<> if_class{
    .id = if_,
    .attributes = {{in_condition, 1, Input},
                   {in_true_object, 1},
                   {in_false_object, 1},
                   {in_undef_object, 1},
                   {out_ref, 1, Output}},
    .messages = {{operate, choose}},
};

} // namespace

DE_REGISTRATION(Ref, ref_class)
DE_REGISTRATION(Seq, seq_class)
DE_REGISTRATION(SeqElement, seq_element_class)
DE_REGISTRATION(If, if_class)

} // namespace de
