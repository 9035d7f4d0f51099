// Objects as trees of elements, and back. The element of an object is named by its class and holds its id, the values
// that its class writes, an element of ids for each attribute, and the elements of its members. Everything is put in
// front of what is there, so that writing runs backward.
#include "object.h"

#include "text.h"
#include "tree.h"

#include <set>

using namespace de;

// ------------------------------------------------------------------------------------------------ writing

namespace {

void serializeAttributeVector(AttributeVector& attribute, std::wstring& text)
{
    text.clear();
    for (const AttributeInfo& element : attribute) {
        if (!text.empty()) text += L' ';
        serializeID(element.object ? element.object->id : element.id, Strings, text);
    }
}

} // namespace

sDETreeRep* sDEObject::serialize(bool forUndo)
{
    Tree tree(createTreeRep(info->id));
    tree->kind = 2;
    tree->forUndo = forUndo;

    const unsigned leftOut = DENoSerialize | (forUndo ? unsigned(DENotForUndo) : 0);
    const auto addMember = [&](Object* member) {
        if (member->state & leftOut) return;
        sDETreeRep* child = member->serialize(forUndo);
        child->next = tree->child;
        tree->child = child;
    };
    // Backward, so that they stand in the order in which they will be made when the document is read.
    for (Object* member = lastMember; member; member = member->previous)
        if (member->id == 0) addMember(member);
    if (memberIds) memberIds->forEach(addMember);

    std::wstring text;
    for (AttributeVector* attribute = attributes; attribute; attribute = attribute->next) {
        serializeAttributeVector(*attribute, text);
        addChild(tree.get(), attribute->name, text)->kind = 1;
    }
    send(names::serialize_value_elements, tree.get());
    tree->objectId = id;
    if (id) addId(tree.get(), id, Strings);
    return tree.release();
}

// ------------------------------------------------------------------------------------------------ reading

namespace {

using IdMap = std::map<int, int>;

// Ids that the map doesn't know are kept, and entered as such.
int mapped(int id, IdMap* ids)
{
    if (!ids) return id;
    const int replacement = ids->try_emplace(id, 0).first->second;
    return replacement ? replacement : id;
}

// Named members are written from the highest id down. Names that are new get their ids from the last member to the
// first, so that the next save finds the members in the order in which they stood.
void registerNames(const sDETreeRep* node)
{
    std::vector<const sDETreeRep*> named;
    for (const sDETreeRep* child = node->child; child; child = child->next)
        if (const wchar_t* text = idText(child); text && *text != L'%') named.push_back(child);
    int id = 0;
    for (; !named.empty(); named.pop_back()) parseID(named.back(), Strings, &id);
}

// Whoever refers to a member that a delta destroys and creates again under its id will refer to the new one.
void keepReferencesToReplaced(Object* owner, const sDETreeRep* node, IdMap* ids)
{
    std::set<int> destroyed;
    for (const sDETreeRep* child = node->child; child; child = child->next) {
        const bool destroys = child->name == names::destroy_object;
        int id = 0;
        if ((!destroys && destroyed.empty()) || !parseID(child, Strings, &id) || !id) continue;
        if (destroys)
            destroyed.insert(id);
        else if (Object* member = destroyed.contains(id) ? owner->getMemberByID(mapped(id, ids), false) : nullptr)
            member->keepsReferences = true;
    }
}

bool parseAttributeVector(const wchar_t* text, std::vector<int>& elements, IdMap* ids)
{
    for (;;) {
        matchSpaces(text, &text);
        if (!*text) return true;
        int id = 0;
        if (!parseID(text, &text, Strings, &id)) return false;
        elements.push_back(mapped(id, ids));
    }
}

// An element that the class didn't take for a value is an attribute. False when there was none to read.
bool parseAttribute(Object* object, const sDETreeRep* element, IdMap* ids)
{
    const int name = element->name;
    if (!element->text) {
        object->clearAttribute(name);
        return false;
    }
    std::vector<int> elements;
    if (!parseAttributeVector(element->text, elements, ids)) {
        Message(DEWarning) << object << L" parsing attribute '" << DEGetString(name) << L"' failed (value: "
                           << element->text << L"), attribute ignored.";
        return false;
    }
    WatchedObject watched(object);
    object->clearAttribute(name);
    const int count = static_cast<int>(elements.size());
    DEQueryAcceptAttribute query{count, name};
    const int accepted = object->send(names::query_accept_attribute, &query);
    if (watched.isGone()) return false;
    if (accepted <= 0) {
        Message(DEWarning) << object << L" element '" << DEGetString(name)
                           << L"' was not recognized by the object, element ignored.";
        return false;
    }
    Attribute attribute(AttributeVector::create(object, name, count));
    for (int i = 0; i < count; ++i) attribute->begin()[i].id = elements[i];
    object->storeAttribute(std::move(attribute));
    return true;
}

} // namespace

// Updates the owner's member with the node's id, or creates one. A `delta` applies to the owner itself.
sDEObject* sDEObject::parse(const sDETreeRep* node, Object* owner, void* creationData, IdMap* ids, int* problems,
                            sDEObjectStream* stream)
{
    const int name = node->name;
    const bool isDelta = name == names::delta;
    int id = 0;
    if (!isDelta) {
        parseID(node, Strings, &id);
        if (id) id = mapped(id, ids);
    }
    Object* target = isDelta ? owner : owner ? owner->getMemberByID(id, false) : nullptr;
    const bool isUpdate = target;

    if (name == names::destroy_object) {
        if (target) destroy(target);
        return nullptr;
    }
    if (!target) {
        if (!getClassInfo(name)) {
            Message(DEWarning) << L"Class '" << DEGetString(name)
                               << L"' does not exist, could not create an instance of this class.";
            return nullptr;
        }
        target = create(name, owner, creationData);
        if (!target) {
            Message(DEWarning) << L"Could not create instance of class '" << DEGetString(name) << L"'.";
            return nullptr;
        }
    } else if (!isDelta && target->info->id != name) {
        std::wstring idText;
        serializeID(id, Strings, idText);
        Message(DEWarning) << L"Type mismatch between parsed object '" << DEGetString(name)
                           << L"' and existing object with the same ID " << idText << L" of class '"
                           << DEGetString(target->info->id) << L"'.";
        return nullptr;
    }
    if (id) target->setID(id);

    const auto countProblem = [&] {
        if (problems) ++*problems;
    };
    registerNames(node);
    keepReferencesToReplaced(target, node, ids);
    WatchedObject watched(target);
    for (const sDETreeRep* child = node->child; child; child = child->next) {
        if (child->name == names::id) continue;
        if (child->name == names::destroy_object) {
            parse(child, target, nullptr, ids, problems, nullptr);
        } else if (getClassInfo(child->name)) {
            Object* member = parse(child, target, nullptr, ids, problems, nullptr);
            if (!member)
                countProblem();
            else if (stream)
                stream->process(stream->context, member);
        } else {
            // Trees hold only some bits of the state. The others, above all that there is a value, outlive an update.
            const unsigned kept = isUpdate && child->name == names::state ? target->state & ~saved_state_bits : 0;
            const int taken = target->send(names::parse_value_element, const_cast<sDETreeRep*>(child));
            if (watched.isGone()) return nullptr;
            target->state |= kept;
            if (taken < 0) {
                Message(DEWarning) << target << L" incorrect value element '" << DEGetString(child->name) << L"'.";
                countProblem();
            } else if (taken == 0 && !parseAttribute(target, child, ids)) {
                countProblem();
            }
        }
        if (watched.isGone()) return nullptr;
    }
    return target;
}

// ------------------------------------------------------------------------------------------------ exported

sDETreeRep* DESerializeObject(sDEObject* object)
{
    return object ? object->serialize(false) : nullptr;
}

sDETreeRep* DESerializeObjectForUndo(sDEObject* object)
{
    return object ? object->serialize(true) : nullptr;
}

sDEObject* DEParseObject(const sDETreeRep* node, sDEObject* owner, void* creationData)
{
    return DEParseObjectChecked(node, owner, creationData, nullptr);
}

sDEObject* DEParseObjectChecked(const sDETreeRep* node, sDEObject* owner, void* creationData, int* problems)
{
    if (problems) *problems = 0;
    return node ? Object::parse(node, owner, creationData, nullptr, problems, nullptr) : nullptr;
}

int DEParseObjectElements(const sDETreeRep* node, sDEObject* owner, sDEObjectStream* stream)
{
    DE_REQUIRE(node && owner, -1);
    registerNames(node);
    int count = 0;
    for (const sDETreeRep* child = node->child; child; child = child->next) {
        Object* object = Object::parse(child, owner, nullptr, nullptr, nullptr, nullptr);
        if (!object) continue;
        ++count;
        if (stream) stream->process(stream->context, object);
    }
    return count;
}

int DEParseObjectForUndo(const sDETreeRep* delta, sDEObject* object, sDEObjectStream* stream)
{
    DE_REQUIRE(delta && object, -1);
    Object::parse(delta, object, nullptr, nullptr, nullptr, stream);
    return 1;
}

int DEParseAndCloneObjectElements(const sDETreeRep* node, sDEObject* owner)
{
    return DEParseAndCloneObjectElementsChecked(node, owner, nullptr);
}

int DEParseAndCloneObjectElementsChecked(const sDETreeRep* node, sDEObject* owner, int* problems)
{
    if (problems) *problems = 0;
    DE_REQUIRE(node && owner, -1);
    int number = owner->getNextAvailableMemberID(true);
    IdMap ids;
    buildTreeRepMapID(node, Strings, &number, ids);
    int count = 0;
    for (const sDETreeRep* child = node->child; child; child = child->next)
        if (Object::parse(child, owner, nullptr, &ids, problems, nullptr))
            ++count;
        else if (problems)
            ++*problems;
    return count;
}
