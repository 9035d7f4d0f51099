// The observer links of an object, seen from one of the two partners.
#pragma once

#include <cstdint>
#include <span>
#include <zyvde.h>

namespace de {

using Object = sDEObject;

struct LinkInfo {
    Object* other;
    int event;
    int action;
    bool operator==(const LinkInfo&) const = default;
};

// The order of links: by the age of the partner, then by event, then by action. It is the same in every run.
struct LinkKey {
    uint64_t serial;
    int event;
    int action;
    explicit LinkKey(const LinkInfo& link);
    auto operator<=>(const LinkKey&) const = default;
};

// A short sorted list, for most objects inside the object itself.
class LinkSet {
  public:
    LinkSet() = default;
    LinkSet(const LinkSet& other) { append(other.all()); }
    LinkSet& operator=(const LinkSet&) = delete;
    ~LinkSet() { release(); }

    LinkInfo* begin() { return links_; }
    LinkInfo* end() { return links_ + size_; }
    const LinkInfo* begin() const { return links_; }
    const LinkInfo* end() const { return links_ + size_; }
    std::span<LinkInfo> all() { return {links_, size_}; }
    std::span<const LinkInfo> all() const { return {links_, size_}; }
    unsigned size() const { return size_; }
    bool empty() const { return size_ == 0; }
    const LinkInfo& operator[](unsigned place) const { return links_[place]; }

    void insert(const LinkInfo& link);
    bool contains(const LinkInfo& link) const;
    void erasePartner(const Object* partner);
    // The place of the first link behind the key, for walks during which the links may change; `place` is where the
    // link of that key stood.
    unsigned after(const LinkKey& key, unsigned place) const;
    void push(const LinkInfo& link);
    void clear() { size_ = 0; }

  private:
    static constexpr unsigned inside = 4;

    unsigned firstNotBefore(const LinkKey& key) const;
    void append(std::span<const LinkInfo> links);
    void reserve(unsigned count);
    void release();

    LinkInfo* links_ = inside_;
    unsigned size_ = 0;
    unsigned capacity_ = inside;
    LinkInfo inside_[inside];
};

// Objects that are kept while handlers run. A handler may destroy any of them; its pointer in the list is null then.
class Watch {
  public:
    explicit Watch(std::span<LinkInfo> links) : links_(links), outer_(innermost) { innermost = this; }
    ~Watch() { innermost = outer_; }
    Watch(const Watch&) = delete;
    Watch& operator=(const Watch&) = delete;

    static void forget(const Object* object)
    {
        for (Watch* watch = innermost; watch; watch = watch->outer_)
            for (LinkInfo& link : watch->links_)
                if (link.other == object) link.other = nullptr;
    }

  private:
    static inline Watch* innermost = nullptr;
    std::span<LinkInfo> links_;
    Watch* outer_;
};

// The same for one object.
class WatchedObject {
  public:
    explicit WatchedObject(Object* object) : link_{object, 0, 0}, watch_({&link_, 1}) {}
    bool isGone() const { return !link_.other; }

  private:
    LinkInfo link_;
    Watch watch_;
};

// Hands the partners to the stream, but for those that it destroys on the way; returns how many it got.
int passObjects(std::span<LinkInfo> links, sDEObjectStream* stream);

} // namespace de
