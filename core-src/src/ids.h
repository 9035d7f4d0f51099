// The members of an owner by their ids.
#pragma once

#include <map>
#include <zyvde.h>

namespace de {

// Numbered members (-1, -2, ...) are mostly without gaps and stand in a table; ids far below the others, as a damaged
// file may hold, and named members (positive ids) stand in a map.
class IdTable {
  public:
    sDEObject* find(int id) const;
    void insert(int id, sDEObject* member);
    void erase(int id);
    // One below the smallest number in use; 0 when a file used up the range.
    int nextNumber() const;

    // Calls `visit` for every member, smallest id first.
    template <class Visit> void forEach(Visit visit) const
    {
        auto other = others_.begin();
        for (; other != others_.end() && other->first < 0; ++other) visit(other->second);
        for (size_t i = numbered_.size(); i-- > 0;)
            if (numbered_[i]) visit(numbered_[i]);
        for (; other != others_.end(); ++other) visit(other->second);
    }

  private:
    std::vector<sDEObject*> numbered_; // the member with id -1 - i, or null; the last one is never null
    size_t count_ = 0;                 // members in numbered_
    std::map<int, sDEObject*> others_; // positive ids, and numbers below those of numbered_
};

} // namespace de
