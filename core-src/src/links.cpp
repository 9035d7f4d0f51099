// Links: an object hears of changes in the objects that it observes.
#include "object.h"

#include "tasks.h"

#include <algorithm>

using namespace de;

namespace de {

LinkKey::LinkKey(const LinkInfo& link) : serial(link.other->serial), event(link.event), action(link.action) {}

// ------------------------------------------------------------------------------------------------ the sorted list

unsigned LinkSet::firstNotBefore(const LinkKey& key) const
{
    // Most links are made in the order of age, so that the place is at the end.
    if (empty() || LinkKey(links_[size_ - 1]) < key) return size_;
    return std::partition_point(begin(), end(), [&](const LinkInfo& link) { return LinkKey(link) < key; }) - begin();
}

void LinkSet::insert(const LinkInfo& link)
{
    const unsigned place = firstNotBefore(LinkKey(link));
    if (place < size_ && links_[place] == link) return;
    push(link);
    std::rotate(begin() + place, end() - 1, end());
}

bool LinkSet::contains(const LinkInfo& link) const
{
    const unsigned place = firstNotBefore(LinkKey(link));
    return place < size_ && links_[place] == link;
}

void LinkSet::erasePartner(const Object* partner)
{
    constexpr unsigned few = 16;
    const auto isPartner = [&](const LinkInfo& link) { return link.other == partner; };
    LinkInfo* first = size_ <= few ? std::find_if(begin(), end(), isPartner)
                                   : std::partition_point(begin(), end(), [&](const LinkInfo& link) {
                                         return link.other->serial < partner->serial;
                                     });
    LinkInfo* last = std::find_if_not(first, end(), isPartner);
    size_ = std::copy(last, end(), first) - begin();
}

unsigned LinkSet::after(const LinkKey& key, unsigned place) const
{
    if (place < size_ && LinkKey(links_[place]) == key) return place + 1;
    const unsigned next = firstNotBefore(key);
    return next < size_ && LinkKey(links_[next]) == key ? next + 1 : next;
}

void LinkSet::push(const LinkInfo& link)
{
    const LinkInfo copy = link;
    reserve(size_ + 1);
    links_[size_++] = copy;
}

void LinkSet::append(std::span<const LinkInfo> links)
{
    reserve(size_ + static_cast<unsigned>(links.size()));
    std::ranges::copy(links, end());
    size_ += static_cast<unsigned>(links.size());
}

void LinkSet::reserve(unsigned count)
{
    if (count <= capacity_) return;
    const unsigned capacity = std::max(count, 2 * capacity_);
    auto links = std::make_unique<LinkInfo[]>(capacity);
    std::ranges::copy(all(), links.get());
    release();
    links_ = links.release();
    capacity_ = capacity;
}

void LinkSet::release()
{
    if (links_ != inside_) delete[] links_;
}

int passObjects(std::span<LinkInfo> links, sDEObjectStream* stream)
{
    Watch watch(links);
    int passed = 0;
    for (const LinkInfo& link : links) {
        if (!link.other) continue;
        stream->process(stream->context, link.other);
        ++passed;
    }
    return passed;
}

void executeAction(Object* observer, Object* subject, const LinkInfo& link)
{
    switch (link.action) {
    case DESendMessage:
        if (link.event == DEValueChanged) observer->send(names::notify_subject_value_changed, subject);
        if (link.event == DEActivityChanged) observer->send(names::notify_subject_activity_changed, subject);
        break;
    case DEOperateAction: scheduleOperate(observer); break;
    case DEUpdateActivityAction: Tasks.insertTask({observer, UpdateActivityTask}); break;
    case DEUpdateLinksAction: scheduleUpdateLinks(observer); break;
    default: break;
    }
}

namespace {

// Any event or action is `any`.
constexpr int any = -1;

std::vector<LinkInfo> matchingLinks(const LinkSet& links, int event, int action, const ClassInfo* matching)
{
    std::vector<LinkInfo> found;
    for (const LinkInfo& link : links)
        if (link.event == event && (action == any || link.action == action) && (!matching || link.other->isA(matching)))
            found.push_back(link);
    return found;
}

int passLinks(const LinkSet& links, int event, int action, int classId, sDEObjectStream* stream)
{
    const ClassInfo* matching = getClassInfo(classId);
    DE_REQUIRE(stream && (matching || classId == 0), 0);
    std::vector<LinkInfo> found = matchingLinks(links, event, action, matching);
    return passObjects(found, stream);
}

} // namespace
} // namespace de

// ------------------------------------------------------------------------------------------------ links of an object

void sDEObject::registerObserver(Object* observer, int event, int action)
{
    if (dying || observer->dying) return;
    observer->subjects.insert({this, event, action});
    observers.insert({observer, event, action});
}

void sDEObject::unregisterObserver(Object* observer)
{
    observer->subjects.erasePartner(this);
    observers.erasePartner(observer);
}

void sDEObject::unregisterInAllSubjects()
{
    for (const LinkInfo& link : subjects) link.other->observers.erasePartner(this);
    subjects.clear();
}

void sDEObject::disconnectAllObservers()
{
    LinkSet former(observers);
    observers.clear();
    Watch watch(former.all());
    for (const LinkInfo& link : former) {
        if (!link.other) continue;
        link.other->subjects.erasePartner(this);
        link.other->send(names::notify_subject_disconnected, this);
    }
}

// Handlers may change the links, or destroy the subject.
void sDEObject::notifyObservers(int event)
{
    WatchedObject self(this);
    for (unsigned place = 0; place < observers.size();) {
        const LinkInfo link = observers[place];
        if (link.event != event) {
            ++place;
        } else if (link.action == DEOperateAction) {
            scheduleOperate(link.other);
            ++place;
        } else {
            const LinkKey key(link);
            executeAction(link.other, this, link);
            if (self.isGone()) return;
            place = observers.after(key, place);
        }
    }
}

sDEObject* sDEObject::getFirstMatchingObserver(int event, const ClassInfo* matching) const
{
    for (const LinkInfo& link : observers)
        if (link.event == event && (!matching || link.other->isA(matching))) return link.other;
    return nullptr;
}

void sDEObject::redirectAllLinks(Object* target)
{
    const LinkSet oldSubjects(subjects);
    unregisterInAllSubjects();
    for (const LinkInfo& link : oldSubjects) link.other->registerObserver(target, link.event, link.action);

    const LinkSet oldObservers(observers);
    for (const LinkInfo& link : oldObservers) link.other->subjects.erasePartner(this);
    observers.clear();
    for (const LinkInfo& link : oldObservers) target->registerObserver(link.other, link.event, link.action);

    const uint64_t walk = nextWalk();
    while (references) {
        AttributeInfo& element = *references;
        if (element.holder->visited != walk)
            Message(DEDebug) << L"Redirect attributes to " << this << L"\n  in " << element.holder;
        element.holder->visited = walk;
        element.refer(target);
        element.id = 0;
    }
}

// ------------------------------------------------------------------------------------------------ exported

int DERegisterObserverInSubject(sDEObject* observer, sDEObject* subject, int event, int action)
{
    DE_REQUIRE(observer && subject, -1);
    subject->registerObserver(observer, event, action);
    return 0;
}

int DEUnregisterObserverInSubject(sDEObject* observer, sDEObject* subject)
{
    DE_REQUIRE(observer && subject, -1);
    subject->unregisterObserver(observer);
    return 0;
}

int DEUnregisterObserverInAllSubjects(sDEObject* observer)
{
    DE_REQUIRE(observer, -1);
    observer->unregisterInAllSubjects();
    return 0;
}

int DENotifyObservers(sDEObject* subject, int event)
{
    DE_REQUIRE(subject, -1);
    subject->notifyObservers(event);
    return 0;
}

sDEObject* DEGetFirstMatchingObserver(sDEObject* subject, int event, int classId)
{
    const ClassInfo* matching = getClassInfo(classId);
    DE_REQUIRE(subject && (matching || classId == 0), nullptr);
    return subject->getFirstMatchingObserver(event, matching);
}

int DEGetMatchingObservers(sDEObject* subject, int event, int classId, sDEObjectStream* stream)
{
    return subject ? passLinks(subject->observers, event, any, classId, stream) : 0;
}

int DEGetMatchingSubjects(sDEObject* observer, int event, int classId, sDEObjectStream* stream)
{
    return observer ? passLinks(observer->subjects, event, any, classId, stream) : 0;
}

int DEGetObservers(sDEObject* subject, int event, int action, sDEObjectStream* stream)
{
    return subject ? passLinks(subject->observers, event, action, 0, stream) : 0;
}

int DEGetSubjects(sDEObject* observer, int event, int action, sDEObjectStream* stream)
{
    return observer ? passLinks(observer->subjects, event, action, 0, stream) : 0;
}

int DERedirectAllLinks(sDEObject* source, sDEObject* target)
{
    DE_REQUIRE(source && target, -1);
    if (source == target) return 0;
    source->redirectAllLinks(target);
    return 1;
}
