// settings: named numbers and texts, in groups that are members of their group. A path such as "app_settings/antialias"
// leads to a value. Each may have a default, which stands under the same path with "default_" in front and is never
// saved.

#include "zyvde-class.h"

#include "zyvde-base.h"

#include <map>
#include <variant>

using namespace names;

namespace de {

namespace {

const std::wstring default_prefix = L"default_";

struct Settings {
    std::map<int, std::variant<std::wstring, double, int>> values; // by the id of the name
};

// ---------------------------------------------------------------------------------------------- finding a value

bool isDefault(const std::wstring& name)
{
    return name.starts_with(default_prefix);
}

// A name that can't stand in a file would make the whole file unreadable.
int nameId(const std::wstring& name, bool create)
{
    const wchar_t* end = nullptr;
    if (name.starts_with(L'-') || DEParseIdentifier(name.c_str(), &end) <= 0 || *end) return 0;
    return DEGetStringIndex(name.c_str(), create);
}

sDEObject* findGroup(sDEObject* owner, const std::wstring& name, bool create)
{
    const int id = nameId(name, create);
    if (id <= 0) return nullptr;
    // Names are looked up in the owners of the object too, but their groups are others.
    sDEObject* member = DEGetMemberByID(owner, id);
    if (member && DEGetOwner(member) == owner) return isA(member, settings) ? member : nullptr;
    if (!create) return nullptr;
    sDEObject* group = DECreateObject(settings, owner, nullptr);
    if (!group) return nullptr;
    DEAssignSpecificID(group, id);
    DESetObjectStateBits(group, DENoSerialize, isDefault(name) ? -1 : 0);
    return group;
}

struct Place {
    Settings* group = nullptr; // null when the path leads nowhere
    int name = 0;
};

Place findPlace(sDEObject* object, const std::wstring& path, bool create)
{
    size_t start = 0;
    for (size_t end; object && (end = path.find(L'/', start)) != path.npos; start = end + 1)
        object = findGroup(object, path.substr(start, end - start), create);
    if (!object || start == path.size()) return {};
    // No file ever holds what stands in a group of defaults, so that anything may be a name there.
    const bool isFree = start > 0 && isDefault(path);
    const wchar_t* last = path.c_str() + start;
    const int name = isFree ? DEGetStringIndex(last, create) : nameId(last, create);
    return name > 0 ? Place{repOf<Settings>(object, settings), name} : Place{};
}

template <class Value> const Value* findValue(sDEObject* object, const std::wstring& path)
{
    const auto [group, name] = findPlace(object, path, false);
    if (!group) return nullptr;
    const auto entry = group->values.find(name);
    if (entry == group->values.end()) return nullptr;
    // Files hold texts. What somebody reads as a number is one from then on.
    if constexpr (!std::is_same_v<Value, std::wstring>) {
        const auto* text = std::get_if<std::wstring>(&entry->second);
        Value number{};
        if (text && readText(text->c_str(), number)) entry->second = number;
    }
    return std::get_if<Value>(&entry->second);
}

// ---------------------------------------------------------------------------------------------- messages

const wchar_t* given(const std::wstring& text)
{
    return text.c_str();
}
template <class Number> Number given(Number number)
{
    return number;
}

template <class Value, class Kept = Value> bool getValue(sDEObject* object, DESettingsRequest<Value>& request)
{
    if (!request.key) return false;
    const Kept* found = findValue<Kept>(object, request.key);
    if (!found) found = findValue<Kept>(object, default_prefix + request.key);
    if (found) request.value = given(*found);
    return found;
}

template <class Value, class Kept = Value> int setValue(sDEObject* object, const DESettingsRequest<Value>& request)
{
    const auto [group, name] = request.key ? findPlace(object, request.key, true) : Place{};
    if (!group) return -1;
    if constexpr (std::is_pointer_v<Value>)
        group->values[name] = Kept(request.value ? request.value : L"");
    else
        group->values[name] = request.value;
    return 1;
}

bool checkBool(sDEObject* object, const wchar_t& path)
{
    DESettingsRequest<int> request{&path, 0};
    return DEProcessMessage(object, get_settings_int_value, &request) > 0 && request.value;
}

bool removeValue(sDEObject* object, const wchar_t& path)
{
    const auto [group, name] = findPlace(object, &path, true);
    if (group) group->values.erase(name);
    return group;
}

// ---------------------------------------------------------------------------------------------- stored form

std::wstring textOf(int value)
{
    return std::to_wstring(value);
}
std::wstring textOf(double value)
{
    return exactNumberText(value, 3, std::chars_format::scientific);
}
const std::wstring& textOf(const std::wstring& value)
{
    return value;
}

template <class Value> void writeValues(const Settings& rep, sDETreeRep* node)
{
    for (const auto& [name, value] : rep.values)
        if (const Value* held = std::get_if<Value>(&value))
            if (!addElement(node, name, textOf(*held))) throw std::bad_alloc();
}

// Settings have no label and no state to store, so that nothing is left to the parent.
void write(const Settings& rep, sDETreeRep& node)
{
    writeValues<int>(rep, &node);
    writeValues<double>(rep, &node);
    writeValues<std::wstring>(rep, &node);
}

int read(Settings& rep, const sDETreeRep& element)
{
    if (!element.text) return rep.values.erase(element.name) ? 1 : passOn;
    rep.values[element.name] = std::wstring(element.text);
    return 1;
}

// ---------------------------------------------------------------------------------------------- the settings file

// The user's groups and styles belong into the file; defaults, and whatever else the object owns, do not.
bool isSaved(const sDEObject* member)
{
    if (!isA(member, settings) && !isA(member, gstyle)) return false;
    const wchar_t* name = DEGetString(DEGetID(member));
    return !name || !std::wstring_view(name).starts_with(default_prefix);
}

bool writeFile(sDEObject* object, const wchar_t* path)
{
    const Objects members = membersOf(object);
    std::vector<int> before;
    for (sDEObject* member : members) {
        before.push_back(DEGetObjectStateBits(member, DENoSerialize));
        DESetObjectStateBits(member, DENoSerialize, isSaved(member) ? 0 : -1);
    }
    const OwnedTree tree(DESerializeObject(object));
    for (size_t i = 0; i < members.size(); ++i) DESetObjectStateBits(members[i], DENoSerialize, before[i]);
    return tree && addElement(tree.get(), tavroml_version, DEFileVersion) &&
           DESerializeTreeRepToLocalFile(tree.get(), path) > 0;
}

// Another running program may have returned a part of a style to its default. Then the file says nothing of it.
void emptyStyles(sDEObject* object, const sDETreeRep& file)
{
    for (const sDETreeRep* style = file.child; style; style = style->next)
        for (const sDETreeRep* part = style->child; part && style->name == gstyle; part = part->next) {
            sDEObject* changed = part->name == id && part->text ? memberNamed(object, part->text) : nullptr;
            std::vector<int> attributes;
            if (changed) DEGetAttributeNames(changed, DEIntegerStreamToVector(attributes));
            for (const int attribute : attributes) DEClearAttribute(changed, attribute);
        }
}

int readFile(sDEObject* object, const wchar_t* path)
{
    const OwnedTree tree(DEParseTreeRepFromLocalFile(path));
    if (!tree) return 0;
    emptyStyles(object, *tree);
    return DEParseObjectElements(tree.get(), object, nullptr) < 0 ? -1 : 1;
}

const Class<Settings> settings_class{
    .id = settings,
    .messages =
        {
            {query_accept_member, 1},
            {serialize_value_elements, write},
            {parse_value_element, read},
            {get_settings_int_value, getValue<int>},
            {get_settings_double_value, getValue<double>},
            {get_settings_string_value, getValue<const wchar_t*, std::wstring>},
            {set_settings_int_value, setValue<int>},
            {set_settings_double_value, setValue<double>},
            {set_settings_string_value, setValue<const wchar_t*, std::wstring>},
            {check_settings_bool_value, checkBool},
            {remove_settings_entry, removeValue},
            {io_settings,
             [](sDEObject* object, const DESettingsFile& file) {
                 return file.write ? int(writeFile(object, file.path)) : readFile(object, file.path);
             }},
        },
};

} // namespace

DE_REGISTRATION(Settings, settings_class)

} // namespace de
