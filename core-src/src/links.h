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

// All links of an object: those to its subjects, then those to its observers, both sorted. Few objects have more links
// than fit into the record itself, right where a drag reads.
class LinkTable {
  public:
    LinkTable() = default;
    LinkTable(const LinkTable&) = delete;
    ~LinkTable()
    {
        if (links_ != inside_) delete[] links_;
    }

    std::span<const LinkInfo> subjects() const { return {links_, subjects_}; }
    std::span<const LinkInfo> observers() const { return {links_ + subjects_, observers_}; }

    void insertSubject(const LinkInfo& link) { subjects_ += insert(link, 0, subjects_); }
    void insertObserver(const LinkInfo& link) { observers_ += insert(link, subjects_, observers_); }
    void eraseSubject(const Object* subject) { subjects_ -= erase(subject, 0, subjects_); }
    void eraseObserver(const Object* observer) { observers_ -= erase(observer, subjects_, observers_); }
    void clearSubjects();
    void clearObservers() { observers_ = 0; }

  private:
    static constexpr unsigned inside = 4;

    // Work on one of the two parts; return the number of links that came or went.
    unsigned insert(const LinkInfo& link, unsigned first, unsigned count);
    unsigned erase(const Object* partner, unsigned first, unsigned count);
    void grow();

    LinkInfo* links_ = inside_;
    unsigned subjects_ = 0;
    unsigned observers_ = 0;
    unsigned capacity_ = inside;

    LinkInfo inside_[inside];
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
