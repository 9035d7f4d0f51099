#pragma once
// A list of plain values that holds its first N in place: subsets are cut and copied on every drag, mostly with a
// handful of values, and those should cost no allocation.

#include <algorithm>
#include <array>
#include <type_traits>
#include <vector>

namespace mk {

template <class T, int N> class InlineVector {
    static_assert(std::is_trivially_copyable_v<T>);

  public:
    InlineVector() = default;
    InlineVector(const InlineVector& other) { *this = other; }
    InlineVector& operator=(const InlineVector& other)
    {
        if (this == &other) return *this;
        size_ = other.size_;
        far_ = other.far_;
        if (far_.empty()) std::copy_n(other.near_.begin(), size_, near_.begin());
        return *this;
    }

    int size() const { return size_; }
    bool empty() const { return size_ == 0; }
    T* begin() { return far_.empty() ? near_.data() : far_.data(); }
    T* end() { return begin() + size_; }
    const T* begin() const { return far_.empty() ? near_.data() : far_.data(); }
    const T* end() const { return begin() + size_; }
    T& operator[](int i) { return begin()[i]; }
    const T& operator[](int i) const { return begin()[i]; }

    void clear()
    {
        size_ = 0;
        far_.clear();
    }
    void push_back(const T& value)
    {
        if (size_ < N) {
            near_[size_++] = value;
            return;
        }
        const T kept = value;
        if (far_.empty()) far_.assign(near_.begin(), near_.end());
        far_.push_back(kept);
        size_++;
    }

  private:
    int size_ = 0;
    std::array<T, N> near_; // The values while there are at most N of them,
    std::vector<T> far_;    // and all of them as soon as there are more.
};

} // namespace mk
