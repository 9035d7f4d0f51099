// The class registry. A class is a record: its place in the chain of parents, its data and its message procedure.
#pragma once

#include <zyvde.h>

namespace de {

struct ClassInfo {
    int id;
    ClassInfo* parent;
    int totalRepSize; // bytes of the data of the whole chain
    int repOffset;    // where this class's data begins in an object's data
    DEMessageProc procedure;

    bool isA(const ClassInfo* base) const
    {
        for (const ClassInfo* info = this; info; info = info->parent)
            if (info == base) return true;
        return false;
    }
};

// Classes are ids of the vocabulary, small and close together, so that a table finds the record of most of them with
// one look; a drag asks for the data of a class several times for each relation.
class ClassTable {
  public:
    ClassInfo* find(int id) const { return static_cast<unsigned>(id) < near_ids ? near_[id] : findFar(id); }
    bool add(int id, int parentId, int repSize, DEMessageProc procedure);
    void clear();

  private:
    static constexpr unsigned near_ids = 1 << 16;
    ClassInfo* findFar(int id) const;

    ClassInfo* near_[near_ids] = {};
    std::vector<ClassInfo*> far_;
    std::list<ClassInfo> records_; // never move: objects point to them
};

extern ClassTable Classes;

inline ClassInfo* getClassInfo(int id)
{
    return Classes.find(id);
}

bool registerObjectClass();
void clearClassTable();

} // namespace de
