// A set of objects as hosts and modules keep it. It holds plain pointers, possibly to objects that no longer exist, so
// that it remembers the age of each and never looks into one that it holds.
#pragma once

#include "object.h"

#include <unordered_map>

struct sDEObjectSet {
  public:
    bool insert(sDEObject* object);
    bool remove(sDEObject* object);
    bool contains(sDEObject* object) const { return ages_.contains(object); }
    void clear();
    int size() const { return static_cast<int>(ages_.size()); }
    const std::vector<sDEObject*>& sorted();

  private:
    std::unordered_map<sDEObject*, uint64_t> ages_;
    std::vector<sDEObject*> order_; // made when it is asked for; empty when it isn't up to date
};
