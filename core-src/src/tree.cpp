#include "tree.h"

#include "text.h"

#include <cstdlib>
#include <cwchar>
#include <new>

namespace de {

namespace {

wchar_t* ownText(sDETreeRep* node)
{
    return reinterpret_cast<wchar_t*>(node + 1);
}

sDETreeRep* create(int name, const wchar_t* text, size_t length)
{
    const size_t textSize = text ? (length + 1) * sizeof(wchar_t) : 0;
    void* memory = std::malloc(sizeof(sDETreeRep) + textSize);
    if (!memory) throw std::bad_alloc();
    auto* node = new (memory) sDETreeRep{};
    node->name = name;
    if (text) {
        node->text = ownText(node);
        std::wmemcpy(node->text, text, length);
        node->text[length] = 0;
    }
    return node;
}

// Copies the node alone, without what hangs on it.
sDETreeRep* copyNode(const sDETreeRep* node)
{
    sDETreeRep* copy = create(node->name, node->text, node->text ? std::wcslen(node->text) : 0);
    copy->objectId = node->objectId;
    copy->kind = node->kind;
    return copy;
}

// The id that the text of an `id` element stands for; 0 for "*", for an empty text and for one that can't be read.
int idFromText(const wchar_t* text, StringTable& strings)
{
    if (!text || !*text || std::wcscmp(text, L"*") == 0) return 0;
    if (*text != L'%') return strings.getIndex(text, true);
    int number = 0;
    wcstoi(text + 1, nullptr, number);
    return number > 0 ? -number : 0;
}

} // namespace

sDETreeRep* createTreeRep(int name)
{
    return create(name, nullptr, 0);
}

sDETreeRep* createTreeRep(int name, std::wstring_view text)
{
    return create(name, text.data() ? text.data() : L"", text.size());
}

// Children take their place in front of the siblings that follow their parent, so that the deepest tree needs no stack.
void destroyTreeRep(sDETreeRep* node)
{
    while (node) {
        sDETreeRep* next = node->next;
        if (node->child) {
            if (next) {
                sDETreeRep* last = node->child;
                while (last->next) last = last->next;
                last->next = next;
            }
            next = node->child;
        }
        std::free(node);
        node = next;
    }
}

sDETreeRep* dup(const sDETreeRep* node, bool withSiblings)
{
    sDETreeRep* first = nullptr;
    for (sDETreeRep** slot = &first; node; node = withSiblings ? node->next : nullptr) {
        *slot = copyNode(node);
        (*slot)->child = dup(node->child, true);
        slot = &(*slot)->next;
    }
    return first;
}

bool compare(const sDETreeRep* a, const sDETreeRep* b)
{
    for (; a && b && a != b; a = a->next, b = b->next) {
        if (a->name != b->name || !a->text != !b->text) return false;
        if (a->text && std::wcscmp(a->text, b->text) != 0) return false;
        if (!compare(a->child, b->child)) return false;
    }
    return a == b;
}

void insertChild(sDETreeRep* parent, sDETreeRep* child)
{
    if (!parent || !child) return;
    sDETreeRep* last = child;
    while (last->next) last = last->next;
    last->next = parent->child;
    parent->child = child;
}

sDETreeRep* addChild(sDETreeRep* parent, int name, std::wstring_view text)
{
    sDETreeRep* child = createTreeRep(name, text);
    child->next = parent->child;
    return parent->child = child;
}

void addId(sDETreeRep* parent, int id, const StringTable& strings)
{
    std::wstring text;
    serializeID(id, strings, text);
    addChild(parent, names::id, text);
}

const wchar_t* idText(const sDETreeRep* node)
{
    const sDETreeRep* child = node->child;
    while (child && child->name != names::id) child = child->next;
    return child ? child->text : nullptr;
}

bool parseID(const sDETreeRep* node, StringTable& strings, int* id)
{
    if (!node || !id) return false;
    const wchar_t* text = idText(node);
    if (text && *text == L'%') {
        int number = 0;
        if (!wcstoi(text + 1, nullptr, number)) return false;
    }
    *id = idFromText(text, strings);
    return *id != 0 || (text && std::wcscmp(text, L"*") == 0);
}

void buildTreeRepMapID(const sDETreeRep* node, StringTable& strings, int* counter, std::map<int, int>& ids)
{
    if (!node) return;
    if (node->name == names::id) {
        const int id = idFromText(node->text, strings);
        if (id != 0 && ids.try_emplace(id, *counter).second) --*counter;
    }
    for (const sDETreeRep* child = node->child; child; child = child->next)
        buildTreeRepMapID(child, strings, counter, ids);
}

} // namespace de

sDETreeRep* DECreateTreeRep(int name, const wchar_t* text)
{
    try {
        return text ? de::createTreeRep(name, text) : de::createTreeRep(name);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

int DEDestroyTreeRep(sDETreeRep* node)
{
    DE_REQUIRE(node, -1);
    de::destroyTreeRep(node);
    return 0;
}

int DEInsertTreeRepChild(sDETreeRep* parent, sDETreeRep* child)
{
    DE_REQUIRE(parent && child, -1);
    de::insertChild(parent, child);
    return 0;
}

int DEAreTreeRepEqual(const sDETreeRep* a, const sDETreeRep* b)
{
    DE_REQUIRE(a && b, -1);
    return de::compare(a, b);
}
