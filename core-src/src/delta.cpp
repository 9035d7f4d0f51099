// Undo compares the tree of a document with the one before and keeps the differences as two small trees: `forward`
// turns the old state into the new one, `backward` the new state into the old one. Both are applied by parsing them.
//
// The children of two matching objects are sorted by kind, id and name and merged in one pass. What is to be destroyed
// stands first in a delta when an object of another class takes over its id. Otherwise it keeps its place, behind the
// older objects that let go of it.
#include "tree.h"

#include <algorithm>
#include <cwchar>
#include <utility>

namespace de {

namespace {

constexpr int object_kind = 2;

struct Key {
    int kind;
    int descendingId;
    int name;
    explicit Key(const sDETreeRep* node)
        : kind(node->kind), descendingId(node->kind == object_kind ? ~node->objectId : 0), name(node->name)
    {
    }
    auto operator<=>(const Key&) const = default;
};

// The children of a delta under construction.
class Changes {
  public:
    void add(sDETreeRep* added)
    {
        if (last_)
            last_->next = added;
        else
            first_.reset(added);
        last_ = added;
    }
    void copy(const sDETreeRep* node) { add(dup(node, false)); }
    void remove(const sDETreeRep* node, bool isReplaced)
    {
        if (node->kind != object_kind) {
            add(createTreeRep(node->name));
            last_->kind = node->kind;
            return;
        }
        sDETreeRep* removal = createTreeRep(names::destroy_object);
        addId(removal, node->objectId, Strings);
        if (!isReplaced) return add(removal);
        removal->next = first_.release();
        first_.reset(removal);
        if (!last_) last_ = removal;
    }
    // An element that finds the member by its id and applies the changes to it.
    void change(const sDETreeRep* member, Changes changes)
    {
        add(createTreeRep(member->name));
        last_->objectId = member->objectId;
        last_->kind = object_kind;
        last_->child = changes.first_.release();
        addId(last_, member->objectId, Strings);
    }

    bool isEmpty() const { return !first_; }
    sDETreeRep* release()
    {
        sDETreeRep* root = createTreeRep(names::delta);
        root->child = first_.release();
        return root;
    }

  private:
    Tree first_;
    sDETreeRep* last_ = nullptr;
};

bool haveSameText(const sDETreeRep* a, const sDETreeRep* b)
{
    return a->text && b->text ? std::wcscmp(a->text, b->text) == 0 : a->text == b->text;
}

// Most members don't change between two steps, and are written in the same order.
bool areSame(const sDETreeRep* a, const sDETreeRep* b)
{
    for (; a && b; a = a->next, b = b->next)
        if (Key(a) != Key(b) || (a->kind != object_kind && !haveSameText(a, b)) || !areSame(a->child, b->child))
            return false;
    return a == b;
}

std::vector<const sDETreeRep*> sortedChildren(const sDETreeRep* node)
{
    std::vector<const sDETreeRep*> children;
    const auto before = [](const sDETreeRep* a, const sDETreeRep* b) { return Key(a) < Key(b); };
    bool isSorted = true;
    for (const sDETreeRep* child = node->child; child; child = child->next) {
        isSorted = isSorted && (children.empty() || !before(child, children.back()));
        children.push_back(child);
    }
    if (!isSorted) std::ranges::stable_sort(children, before);
    return children;
}

bool holdsId(const std::vector<const sDETreeRep*>& sorted, const sDETreeRep* member)
{
    const auto withoutName = [](const sDETreeRep* node) { return std::pair(node->kind, Key(node).descendingId); };
    return std::ranges::binary_search(sorted, withoutName(member), {}, withoutName);
}

void compareObjects(const sDETreeRep* oldNode, const sDETreeRep* newNode, Changes& forward, Changes& backward)
{
    if (areSame(oldNode->child, newNode->child)) return;
    const auto oldChildren = sortedChildren(oldNode);
    const auto newChildren = sortedChildren(newNode);
    auto a = oldChildren.begin();
    auto b = newChildren.begin();
    while (a != oldChildren.end() || b != newChildren.end()) {
        const bool hasOld = a != oldChildren.end(), hasNew = b != newChildren.end();
        if (!hasNew || (hasOld && Key(*a) < Key(*b))) {
            forward.remove(*a, holdsId(newChildren, *a));
            backward.copy(*a++);
        } else if (!hasOld || Key(*b) < Key(*a)) {
            forward.copy(*b);
            backward.remove(*b, holdsId(oldChildren, *b));
            ++b;
        } else {
            if ((*a)->kind == object_kind) {
                Changes memberForward, memberBackward;
                compareObjects(*a, *b, memberForward, memberBackward);
                if (!memberForward.isEmpty()) {
                    forward.change(*a, std::move(memberForward));
                    backward.change(*a, std::move(memberBackward));
                }
            } else if (!haveSameText(*a, *b) || !areSame((*a)->child, (*b)->child)) {
                forward.copy(*b);
                backward.copy(*a);
            }
            ++a;
            ++b;
        }
    }
}

} // namespace
} // namespace de

int DEBuildDeltaTrees(const sDETreeRep* oldTree, const sDETreeRep* newTree, sDETreeRep** forward, sDETreeRep** backward)
{
    DE_REQUIRE(oldTree && newTree && forward && backward && !*forward && !*backward, -1);
    de::Changes forwardChanges, backwardChanges;
    de::compareObjects(oldTree, newTree, forwardChanges, backwardChanges);
    if (forwardChanges.isEmpty()) return 0;
    *forward = forwardChanges.release();
    *backward = backwardChanges.release();
    return 1;
}
