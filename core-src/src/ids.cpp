#include "ids.h"

#include <limits>

namespace de {

sDEObject* IdTable::find(int id) const
{
    if (id < 0) {
        const size_t place = -1 - static_cast<long>(id);
        if (place < numbered_.size()) return numbered_[place];
    }
    const auto other = others_.find(id);
    return other == others_.end() ? nullptr : other->second;
}

void IdTable::insert(int id, sDEObject* member)
{
    const size_t place = id < 0 ? -1 - static_cast<long>(id) : std::numeric_limits<size_t>::max();
    // The table may have gaps, but stays in proportion to the members in it.
    if (place >= numbered_.size() && place >= 4 * count_ + 64) {
        others_[id] = member;
        return;
    }
    if (place >= numbered_.size()) {
        numbered_.resize(place + 1);
        for (auto other = others_.lower_bound(id); other != others_.end() && other->first < 0;) {
            numbered_[-1 - other->first] = other->second;
            ++count_;
            other = others_.erase(other);
        }
    }
    numbered_[place] = member;
    ++count_;
}

void IdTable::erase(int id)
{
    const size_t place = id < 0 ? -1 - static_cast<long>(id) : std::numeric_limits<size_t>::max();
    if (place >= numbered_.size()) {
        others_.erase(id);
        return;
    }
    numbered_[place] = nullptr;
    --count_;
    while (!numbered_.empty() && !numbered_.back()) numbered_.pop_back();
}

int IdTable::nextNumber() const
{
    // A file may hold numbers near the end of the range. New ones then start in a gap, with room for many more.
    constexpr int room = 100'000'000;
    int smallest = -static_cast<int>(numbered_.size());
    if (others_.empty() || others_.begin()->first > 0) return smallest - 1;
    if (others_.begin()->first > std::numeric_limits<int>::min() + room) return others_.begin()->first - 1;
    for (auto other = others_.lower_bound(0); other != others_.begin(); smallest = other->first) {
        --other;
        if (smallest - static_cast<long>(other->first) > room) return smallest - 1;
    }
    return 0;
}

} // namespace de
