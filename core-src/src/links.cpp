// Links: an object hears of changes in the objects that it observes.
#include "object.h"

#include "tasks.h"

#include <algorithm>

using namespace de;

namespace de {

// Keeps each observer link at both ends: in the subject's list of observers and in the observer's
// list of subjects. Both lists share one array per object and are sorted by LinkKey, so a place
// can be searched for and found again. Edits take the lists out of the table, change them and
// store them with keep. Notifications walk the observers and either schedule work or run handlers;
// since handlers may change links or destroy objects, those walks use keys or watched copies
// instead of plain iteration.
LinkKey::LinkKey(const LinkInfo& link) : serial(link.other()->serial), event(link.event()), action(link.action()) {}

// ------------------------------------------------------------------------------------------------ the sorted lists

size_t findLink(std::span<const LinkInfo> links, const LinkKey& key)
{
    // Most links are made in the order of age, so that the place is at the end.
    if (links.empty() || LinkKey(links.back()) < key) return links.size();
    return std::ranges::partition_point(links, [&](const LinkInfo& link) { return LinkKey(link) < key; }) -
           links.begin();
}

bool containsLink(std::span<const LinkInfo> links, const LinkInfo& link)
{
    const size_t place = findLink(links, LinkKey(link));
    // findLink also gives a place for an absent link: the end, or the next greater link.
    return place < links.size() && links[place] == link;
}

unsigned LinkTable::insert(Lists& all, const LinkInfo& link, unsigned first, unsigned count)
{
    const std::span<const LinkInfo> part(all.links + first, count);
    const size_t place = findLink(part, LinkKey(link));
    // The same partner, event and action make one link; 0 leaves the caller's count as it is.
    if (place < count && part[place] == link) return 0;
    if (all.subjects + all.observers == all.capacity) grow(all);
    // Computed after grow, which may have replaced the array. With 2 subjects and 3 observers, a
    // new subject at place 1 moves links 1 to 4 up by one, so the observers move along.
    LinkInfo *position = all.links + first + place, *end = all.links + all.subjects + all.observers;
    std::move_backward(position, end, end + 1);
    *position = link;
    return 1;
}

// Removes all links to the partner, whatever their event and action. They lie side by side,
// because the key begins with the partner's serial.
unsigned LinkTable::erase(const Lists& all, const Object* partner, unsigned first, unsigned count)
{
    constexpr unsigned few = 16;
    const std::span part(all.links + first, count);
    const auto isPartner = [&](const LinkInfo& link) { return link.other() == partner; };
    const auto isOlder = [&](const LinkInfo& link) { return link.other()->serial < partner->serial; };
    // A short list is scanned by comparing addresses, without reading the partners; a longer one
    // is halved by serial. If the partner is absent, the second way stops at a younger one or at
    // the end, and the range below comes out empty.
    const auto begin =
        count <= few ? std::ranges::find_if(part, isPartner) : std::ranges::partition_point(part, isOlder);
    const auto end = std::find_if_not(begin, part.end(), isPartner);
    const auto erased = static_cast<unsigned>(end - begin);
    // Closes the gap in the whole array, not just in this part. When nothing was erased, begin may
    // be the end and must not be dereferenced.
    if (erased) std::copy(&*begin + erased, all.links + all.subjects + all.observers, &*begin);
    return erased;
}

void LinkTable::grow(Lists& all)
{
    auto links = std::make_unique<LinkInfo[]>(2 * all.capacity);
    // Copies the full capacity, since insert grows only a full array.
    std::copy(all.links, all.links + all.capacity, links.get());
    // The first array is few_ within the object itself and was never allocated.
    if (all.capacity > inside) delete[] all.links;
    all.links = links.release();
    all.capacity *= 2;
}

void LinkTable::keep(const Lists& all)
{
    // Capacity never shrinks, so a table that has moved to the heap stays there even when it is
    // emptied.
    if (all.capacity > inside) {
        // This overwrites few_, which shares the memory; grow has copied the links out by then.
        many_ = all;
        subjects_ = elsewhere;
    } else {
        // At most four links are inside, so a count can't be mistaken for the mark 255.
        subjects_ = static_cast<uint8_t>(all.subjects);
        observers_ = static_cast<uint8_t>(all.observers);
    }
}

void LinkTable::insertSubject(const LinkInfo& link)
{
    Lists all = lists();
    all.subjects += insert(all, link, 0, all.subjects);
    keep(all);
}

void LinkTable::insertObserver(const LinkInfo& link)
{
    Lists all = lists();
    // The observers begin where the subjects end, hence the offset.
    all.observers += insert(all, link, all.subjects, all.observers);
    keep(all);
}

void LinkTable::eraseSubject(const Object* subject)
{
    Lists all = lists();
    // The count drops only after erase has returned, since erase needs the old total to find the
    // end of the array.
    all.subjects -= erase(all, subject, 0, all.subjects);
    keep(all);
}

void LinkTable::eraseObserver(const Object* observer)
{
    Lists all = lists();
    all.observers -= erase(all, observer, all.subjects, all.observers);
    keep(all);
}

void LinkTable::clearSubjects()
{
    Lists all = lists();
    // The observers move to the front: with 2 subjects and 3 observers, links 2 to 4 become 0 to
    // 2.
    std::copy(all.links + all.subjects, all.links + all.subjects + all.observers, all.links);
    all.subjects = 0;
    keep(all);
}

void LinkTable::clearObservers()
{
    Lists all = lists();
    // The observers come last, so a new count is enough and nothing moves.
    all.observers = 0;
    keep(all);
}

int passObjects(std::span<LinkInfo> links, sDEObjectStream* stream)
{
    // The links should be the caller's own copy: the watch sets entries to null in place, and the
    // stream may change the lists of the objects.
    Watch watch(links);
    int passed = 0;
    for (const LinkInfo& link : links) {
        if (!link.other()) continue;
        stream->process(stream->context, link.other());
        ++passed;
    }
    return passed;
}

void executeAction(Object* observer, Object* subject, const LinkInfo& link)
{
    // Messages run at once, the other actions only put work in line. A message link for an event
    // other than these two does nothing.
    switch (link.action()) {
    case DESendMessage:
        // The observer may tell its own observers in turn, and in a damaged document the row may be too long to finish.
        if (link.event() == DEValueChanged) DEProcessMessage(observer, names::notify_subject_value_changed, subject);
        if (link.event() == DEActivityChanged)
            DEProcessMessage(observer, names::notify_subject_activity_changed, subject);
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

// The event has to match exactly, while the action may be `any`; a null class lets every partner
// through.
std::vector<LinkInfo> matchingLinks(std::span<const LinkInfo> links, int event, int action, const ClassInfo* matching)
{
    std::vector<LinkInfo> found;
    for (const LinkInfo& link : links)
        if (link.event() == event && (action == any || link.action() == action) &&
            (!matching || link.other()->isA(matching)))
            found.push_back(link);
    return found;
}

int passLinks(std::span<const LinkInfo> links, int event, int action, int classId, sDEObjectStream* stream)
{
    const ClassInfo* matching = getClassInfo(classId);
    // Class 0 stands for no filter. Another id without a class gives 0 and never reaches the
    // stream, rather than passing everything.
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
    if (action != DESendMessage) observer->countChange(); // who only listens constructs nothing
    // The two entries mirror each other and must come and go together. A repeated registration
    // adds nothing to either list.
    observer->links.insertSubject({this, event, action});
    links.insertObserver({observer, event, action});
    if (event == DEOutputOf) observer->outputsDesynchronized = false;
}

// Ends every link between the two, not just one event or action.
void sDEObject::unregisterObserver(Object* observer)
{
    observer->countChange();
    observer->links.eraseSubject(this);
    links.eraseObserver(observer);
}

void sDEObject::unregisterInAllSubjects()
{
    countChange();
    for (const LinkInfo& link : subjects())
        if (link.other() != this) link.other()->links.eraseObserver(this);
    links.clearSubjects();
    links.eraseObserver(this);
}

void sDEObject::disconnectAllObservers()
{
    countChange();
    std::vector<LinkInfo> former = copyOf(observers());
    // Emptied before anyone is told, so that handlers find no former observers here, and links
    // they add are kept.
    links.clearObservers();
    Watch watch(former);
    for (const LinkInfo& link : former) {
        if (!link.other()) continue;
        link.other()->links.eraseSubject(this);
        link.other()->send(names::notify_subject_disconnected, this);
    }
}

void sDEObject::notifyObservers(int event)
{
    // While the matching links only ask for an operation, the list is walked directly. The first
    // one with another action is handed on by its key and handled there, so none is skipped or
    // done twice.
    for (const LinkInfo& link : observers()) {
        if (link.is(event, DEOperateAction)) {
            scheduleOperate(link.other());
        } else if (link.hasEvent(event)) {
            notifyObserversFrom(LinkKey(link));
            return;
        }
    }
}

// The rest of a notification, once an action may run handlers: these may change the links, or destroy the subject.
void sDEObject::notifyObserversFrom(LinkKey key)
{
    WatchedObject self(this);
    const int event = key.event;
    for (size_t place = findLink(observers(), key); place < observers().size();) {
        // A copy, since the action may move or free the array.
        const LinkInfo link = observers()[place];
        key = LinkKey(link);
        if (link.event() == event) executeAction(link.other(), this, link);
        // Must come before the observers are read again, as they are gone with the subject.
        if (self.isGone()) return;
        // The place is found anew by key. With keys 3, 5, 8 and 5 just handled, place 1 becomes 2
        // if that link still exists; if it was erased, place 1 already holds 8. A link added
        // meanwhile is reached only if its key is greater.
        place = findLink(observers(), key);
        if (place < observers().size() && LinkKey(observers()[place]) == key) ++place;
    }
}

sDEObject* sDEObject::getFirstMatchingObserver(int event, const ClassInfo* matching) const
{
    // The list is sorted by age, so the oldest match wins.
    for (const LinkInfo& link : observers())
        if (link.event() == event && (!matching || link.other()->isA(matching))) return link.other();
    return nullptr;
}

void sDEObject::redirectAllLinks(Object* target)
{
    countChange();
    // Copied first, because the next call empties the list.
    const std::vector<LinkInfo> oldSubjects = copyOf(subjects());
    unregisterInAllSubjects();
    for (const LinkInfo& link : oldSubjects) link.other()->registerObserver(target, link.event(), link.action());

    // Read only after the subjects have moved: if this object observed itself, the target is now
    // among its observers, and the loops below turn that into the target observing itself.
    const std::vector<LinkInfo> oldObservers = copyOf(observers());
    for (const LinkInfo& link : oldObservers) link.other()->links.eraseSubject(this);
    links.clearObservers();
    for (const LinkInfo& link : oldObservers) target->registerObserver(link.other(), link.event(), link.action());

    // Marks the holders already reported, so that one with several references is named once.
    const uint64_t walk = nextWalk();
    // Starts from the head each time and relies on refer to take the element out of this list.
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
    // Event and action must each be 0 to 7, as they share the six low bits of the address: event 3
    // with action 2 is stored as 26. Event 8 would give 64 and change the address itself.
    DE_REQUIRE(observer && subject && LinkInfo::exists(event, action), -1);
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
    return subject ? passLinks(subject->observers(), event, any, classId, stream) : 0;
}

int DEGetMatchingSubjects(sDEObject* observer, int event, int classId, sDEObjectStream* stream)
{
    return observer ? passLinks(observer->subjects(), event, any, classId, stream) : 0;
}

int DEGetObservers(sDEObject* subject, int event, int action, sDEObjectStream* stream)
{
    return subject ? passLinks(subject->observers(), event, action, 0, stream) : 0;
}

int DEGetSubjects(sDEObject* observer, int event, int action, sDEObjectStream* stream)
{
    return observer ? passLinks(observer->subjects(), event, action, 0, stream) : 0;
}

// Returns 1 after moving the links, 0 when both are the same object, and -1 when one is null.
int DERedirectAllLinks(sDEObject* source, sDEObject* target)
{
    DE_REQUIRE(source && target, -1);
    if (source == target) return 0;
    source->redirectAllLinks(target);
    return 1;
}
