// The observer links of an object, seen from one of the two partners.
#pragma once

#include <cstdint>
#include <span>
#include <zyvde.h>

namespace de {

using Object = sDEObject;

// One word for the partner, the event and the action, so that a drag reads all links of an object with the object
// itself. The address of an object ends with six bits that are zero.
class LinkInfo {
  public:
    static bool exists(int event, int action) { return event >= 0 && event < kinds && action >= 0 && action < kinds; }

    LinkInfo(Object* other, int event, int action) : word_(reinterpret_cast<uintptr_t>(other) | kind(event, action)) {}
    LinkInfo() = default;

    Object* other() const { return reinterpret_cast<Object*>(word_ & ~kind_bits); }
    int event() const { return static_cast<int>((word_ & kind_bits) / kinds); }
    int action() const { return static_cast<int>(word_ % kinds); }
    bool hasEvent(int event) const { return (word_ & event_bits) == kind(event, 0); }
    bool is(int event, int action) const { return (word_ & kind_bits) == kind(event, action); }
    bool operator==(const LinkInfo&) const = default;

  private:
    static constexpr int kinds = 8; // of events, and of actions
    static constexpr uintptr_t kind_bits = kinds * kinds - 1, event_bits = kind_bits - (kinds - 1);
    static constexpr uintptr_t kind(int event, int action) { return static_cast<uintptr_t>(event * kinds + action); }

    uintptr_t word_ = 0;
};

// The order of links: by the age of the partner, then by event, then by action. It is the same in every run.
struct LinkKey {
    uint64_t serial;
    int event;
    int action;
    explicit LinkKey(const LinkInfo& link);
    auto operator<=>(const LinkKey&) const = default;
};

// All links of an object: those to its subjects, then those to its observers, both sorted. Few objects have more links
// than fit into the record itself.
class LinkTable {
  public:
    LinkTable() : few_{} {}
    LinkTable(const LinkTable&) = delete;
    ~LinkTable()
    {
        if (subjects_ == elsewhere) delete[] many_.links;
    }

    std::span<const LinkInfo> subjects() const
    {
        const Lists all = lists();
        return {all.links, all.subjects};
    }
    std::span<const LinkInfo> observers() const
    {
        const Lists all = lists();
        return {all.links + all.subjects, all.observers};
    }

    void insertSubject(const LinkInfo& link);
    void insertObserver(const LinkInfo& link);
    void eraseSubject(const Object* subject);
    void eraseObserver(const Object* observer);
    void clearSubjects();
    void clearObservers();

  private:
    struct Lists {
        LinkInfo* links;
        unsigned subjects, observers, capacity;
    };
    static constexpr unsigned inside = 4;
    static constexpr uint8_t elsewhere = 255;

    Lists lists() const
    {
        if (subjects_ == elsewhere) return many_;
        return {const_cast<LinkInfo*>(few_), subjects_, observers_, inside};
    }
    void keep(const Lists& all);
    static void grow(Lists& all);
    // Work on one of the two parts; return the number of links that came or went.
    static unsigned insert(Lists& all, const LinkInfo& link, unsigned first, unsigned count);
    static unsigned erase(const Lists& all, const Object* partner, unsigned first, unsigned count);

    union {
        LinkInfo few_[inside];
        Lists many_;
    };
    uint8_t subjects_ = 0; // how many of the few, or `elsewhere`
    uint8_t observers_ = 0;
};

// The place of the first link in a sorted list that doesn't come before the key.
size_t findLink(std::span<const LinkInfo> links, const LinkKey& key);
bool containsLink(std::span<const LinkInfo> links, const LinkInfo& link);

inline std::vector<LinkInfo> copyOf(std::span<const LinkInfo> links)
{
    return {links.begin(), links.end()};
}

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
                if (link.other() == object) link = {};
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
    bool isGone() const { return !link_.other(); }

  private:
    LinkInfo link_;
    Watch watch_;
};

// Hands the partners to the stream, but for those that it destroys on the way; returns how many it got.
int passObjects(std::span<LinkInfo> links, sDEObjectStream* stream);

} // namespace de
