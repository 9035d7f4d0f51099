// Trees of named elements: the form in memory of a stored document, or of any part of one.
#pragma once

#include "strings.h"

#include <map>
#include <memory>
#include <zyvde.h>

namespace de {

// A node and its text are one allocation, so that writing a whole document costs little.
sDETreeRep* createTreeRep(int name);
sDETreeRep* createTreeRep(int name, std::wstring_view text);

// Frees the node with its children and the siblings that follow it.
void destroyTreeRep(sDETreeRep* node);

struct TreeDeleter {
    void operator()(sDETreeRep* node) const { destroyTreeRep(node); }
};
using Tree = std::unique_ptr<sDETreeRep, TreeDeleter>;

sDETreeRep* dup(const sDETreeRep* node, bool withSiblings);
bool compare(const sDETreeRep* a, const sDETreeRep* b);

// Puts the child, with its siblings, in front of the parent's children.
void insertChild(sDETreeRep* parent, sDETreeRep* child);

// The same for a new child. What it returns belongs to the parent.
sDETreeRep* addChild(sDETreeRep* parent, int name, std::wstring_view text);
void addId(sDETreeRep* parent, int id, const StringTable& strings);

// The text of the node's child `id`, or null, and the object id that it stands for.
const wchar_t* idText(const sDETreeRep* node);
bool parseID(const sDETreeRep* node, StringTable& strings, int* id);

// Gives every object id of the tree a new one: `counter` and the numbers below it.
void buildTreeRepMapID(const sDETreeRep* node, StringTable& strings, int* counter, std::map<int, int>& ids);

} // namespace de
