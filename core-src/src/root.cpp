// The class `object`, root of all classes: label, saved state and activity.
#include "object.h"

#include "text.h"
#include "tree.h"

namespace de {

const wchar_t* const ObjectStateBitNames[state_bits] = {
    L"defined",    L"active",       L"selected",   L"highlighted", L"grayed",     L"const_input", L"locked", nullptr,
    L"no_display", L"no_serialize", L"no_picking", L"inactivable", L"no_operate", nullptr,        nullptr,   nullptr,
    L"macro_in",   L"macro_out",    L"macro_opt",  nullptr,        nullptr,       nullptr,        nullptr,   nullptr};

namespace {

int objectMessageProc(sDEObject* object, int message, void* data)
{
    return object ? object->messageProc(message, data) : 0;
}

int parseValueElement(Object& object, const sDETreeRep* element)
{
    DE_REQUIRE(element, -1);
    switch (element->name) {
    case names::label: object.label = element->text ? element->text : L""; return 1;
    case names::state: {
        unsigned bits = 0;
        if (element->text && !wcstobits(element->text, nullptr, state_bits, ObjectStateBitNames, bits)) return -1;
        object.state = bits;
        object.countChange();
        return 1;
    }
    default: return 0;
    }
}

int serializeValueElements(const Object& object, sDETreeRep* node)
{
    DE_REQUIRE(node, -1);
    if (!object.label.empty()) addChild(node, names::label, object.label);
    if (!(object.state & saved_state_bits)) return 0;
    std::wstring bits;
    for (int bit = 0; bit < state_bits; ++bit) {
        if (!(object.state & saved_state_bits & (1u << bit))) continue;
        if (!bits.empty()) bits += L' ';
        bits += ObjectStateBitNames[bit];
    }
    addChild(node, names::state, bits);
    return 0;
}

} // namespace

bool registerObjectClass()
{
    return DERegisterClass(names::object, 0, 0, objectMessageProc) > 0;
}

} // namespace de

using namespace de;

int sDEObject::messageProc(int message, void* data)
{
    switch (message) {
    case names::copy_value: {
        DE_REQUIRE(data, -1);
        const unsigned former = state;
        state = (static_cast<Object*>(data)->state & (DEDefined | DEInactivable)) | DENoDisplay | DENoPicking;
        if ((former ^ state) & (DEDefined | DENoOperate)) countChange();
        return 0;
    }
    case names::get_object_label: {
        DE_REQUIRE(data, -1);
        const auto stream = static_cast<sDEOutStream*>(data);
        stream->putString(stream->context, label.data(), static_cast<int>(label.size()));
        return 0;
    }
    case names::parse_value_element: return parseValueElement(*this, static_cast<sDETreeRep*>(data));
    case names::serialize_value_elements: return serializeValueElements(*this, static_cast<sDETreeRep*>(data));
    case names::set_object_label: label = data ? static_cast<const wchar_t*>(data) : L""; return 1;
    case names::update_activity: return updateRelationActivity();
    default: return 0;
    }
}
