// The vocabulary: every name that the engine, its modules and its files exchange is an int of this table.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

namespace de {

class StringTable {
  public:
    virtual ~StringTable() = default;

    // The id of a name; 0 when the table doesn't hold it.
    int getIndex(std::wstring_view name) const;
    // The same, but with `insert` an unknown name gets the next id.
    int getIndex(std::wstring_view name, bool insert);
    // Refuses an id below 1, and a name or an id that the table already holds.
    bool insert(std::wstring_view name, int id);
    // The name of an id, valid until the table is cleared; null when the id has no name.
    const wchar_t* getString(int id) const;
    int getNextIndex() const { return nextIndex_; }
    void clear();

  private:
    struct Hash {
        using is_transparent = void;
        size_t operator()(std::wstring_view name) const { return std::hash<std::wstring_view>()(name); }
    };
    std::unordered_map<std::wstring, int, Hash, std::equal_to<>> ids_;
    std::unordered_map<int, const wchar_t*> names_; // point into the keys of ids_, which never move
    int nextIndex_ = 1;
};

extern StringTable Strings;

// Registers the engine's own names; false when one of them is taken by another id.
bool registerCoreStrings();

} // namespace de
