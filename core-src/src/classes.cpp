#include "classes.h"

#include "object.h"

namespace de {

ClassTable Classes;

namespace {
// Data of a class may hold doubles and pointers whatever the size of its parent's data.
constexpr int aligned(int size)
{
    return (size + 7) / 8 * 8;
}
} // namespace

ClassInfo* ClassTable::findFar(int id) const
{
    for (ClassInfo* info : far_)
        if (info->id == id) return info;
    return nullptr;
}

bool ClassTable::add(int id, int parentId, int repSize, DEMessageProc procedure)
{
    if (find(id)) return false;
    ClassInfo* parent = find(parentId);
    const int offset = parent ? parent->totalRepSize : 0;
    ClassInfo* info = &records_.emplace_back(ClassInfo{id, parent, offset + aligned(repSize), offset, procedure});
    if (static_cast<unsigned>(id) < near_ids)
        near_[id] = info;
    else
        far_.push_back(info);
    return true;
}

void ClassTable::clear()
{
    for (const ClassInfo& info : records_)
        if (static_cast<unsigned>(info.id) < near_ids) near_[info.id] = nullptr;
    far_.clear();
    records_.clear();
}

void clearClassTable()
{
    Classes.clear();
}

} // namespace de

using namespace de;

int DERegisterClass(int classId, int parentId, int repSize, DEMessageProc procedure)
{
    DE_REQUIRE(procedure && repSize >= 0, -1);
    return Classes.add(classId, parentId, repSize, procedure) ? 1 : -1;
}

DEMessageProc DEGetClassMessageProc(int classId)
{
    const ClassInfo* info = getClassInfo(classId);
    return info ? info->procedure : nullptr;
}

int DEIsClassA(int classId, int baseId)
{
    if (baseId == 0) return 1;
    const ClassInfo* info = getClassInfo(classId);
    const ClassInfo* base = getClassInfo(baseId);
    return info && base && info->isA(base);
}

// Objects hand questions on to each other. In a damaged document they may do so in a ring: the question then fails as a
// whole, since trying another way at every object of the ring would take for ever.
int DEProcessMessage(sDEObject* object, DEAnyMessage message, void* data)
{
    constexpr int deepest = 1000, shallow = 8;
    static int depth = 0;
    static bool failing = false;
    struct Level {
        Level() { ++depth; }
        ~Level() { --depth; }
    };
    DE_REQUIRE(object, -1);
    failing = depth >= deepest || (failing && depth > shallow);
    if (failing) return -1;
    const Level level;
    return object->send(message, data);
}

int DEProcessClassMessage(int classId, DEAnyMessage message, void* data)
{
    const ClassInfo* info = getClassInfo(classId);
    DE_REQUIRE(info, -1);
    return info->procedure(nullptr, message, data);
}
