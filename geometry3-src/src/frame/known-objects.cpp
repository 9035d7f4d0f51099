// What is known to lie on what, from the constructions alone.
//
// A point lies on the line that it was built from, a line on a plane when both of its points do, and so on: every
// question leads back along the inputs, over all roads at once, so that asking anew at each step would take twice as
// long with every construction in between. The answers are therefore remembered for as long as no construction changes:
// circles and intersections ask in every step of a drag.

#include "frame/construction.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

using namespace names;

namespace de {

namespace {

// What was found out about two objects: whether the output of the first, a relation, lies on the second, or which
// objects lie on both. With a single object: what lies on it.
struct Finding {
    int answer = 0;
    std::vector<sDEObject*> objects;
};

// Finds findings by their objects.
class Memory {
  public:
    void begin()
    {
        if (depth_++ > 0 || (changes_ == DEGetChangeCount() && !doubtful_)) return;
        ++time_;
        used_ = 0;
        doubtful_ = false;
    }
    void end()
    {
        // Attributes that were read from a file are resolved while questions are answered, which counts as a change.
        if (--depth_ == 0) changes_ = DEGetChangeCount();
    }
    void forgetSoon() { doubtful_ = true; }
    int depth() const { return depth_; }

    // A new finding is empty, which is also what a question hears that leads back to itself.
    std::pair<Finding&, bool> find(sDEObject* a, sDEObject* b)
    {
        if (slots_.size() < 2 * (used_ + 1)) grow();
        Slot& slot = lookUp(a, b);
        const bool isNew = slot.time != time_;
        if (isNew) {
            slot = {time_, a, b, used_++};
            if (findings_.size() < used_) findings_.emplace_back();
            findings_[slot.finding].answer = 0;
            findings_[slot.finding].objects.clear();
        }
        return {findings_[slot.finding], isNew};
    }

  private:
    struct Slot {
        std::uint64_t time = 0; // slots of earlier times are free
        sDEObject *a = nullptr, *b = nullptr;
        std::size_t finding = 0;
    };

    Slot& lookUp(sDEObject* a, sDEObject* b)
    {
        const std::size_t mask = slots_.size() - 1;
        std::size_t place = (reinterpret_cast<std::uintptr_t>(a) * 31 + reinterpret_cast<std::uintptr_t>(b)) >> 6;
        while (slots_[place & mask].time == time_ && (slots_[place & mask].a != a || slots_[place & mask].b != b))
            ++place;
        return slots_[place & mask];
    }
    void grow()
    {
        const std::vector<Slot> old =
            std::exchange(slots_, std::vector<Slot>(std::max<std::size_t>(64, slots_.size() * 2)));
        for (const Slot& slot : old)
            if (slot.time == time_) lookUp(slot.a, slot.b) = slot;
    }

    std::vector<Slot> slots_;      // a power of two, at most half of them taken
    std::deque<Finding> findings_; // never move while a question is open
    std::size_t used_ = 0;
    std::uint64_t time_ = 0;
    long long changes_ = -1;
    bool doubtful_ = false;
    int depth_ = 0;
};

Memory memory;

// While one of these exists, findings stay where they are.
class Asking {
  public:
    Asking() { memory.begin(); }
    ~Asking() { memory.end(); }
    Asking(const Asking&) = delete;

    // What stands hundreds of constructions back is given up as unknown, before the stack ends. Questions that start
    // nearer to it may still find it.
    bool leadsTooFar() const
    {
        const bool tooFar = memory.depth() > 400;
        if (tooFar) memory.forgetSoon();
        return tooFar;
    }
};

// The relations that were asked what lies on their outputs, for one list. Many roads may lead to each of them.
class Listing {
  public:
    explicit Listing(const sDEObjectStream& stream) : stream_(&stream), outer_(innermost)
    {
        if (!innermost || innermost->stream_ != stream_) innermost = this;
    }
    ~Listing() { innermost = outer_; }
    Listing(const Listing&) = delete;

    enum Progress { New, Open, Done };
    Progress& progressOf(sDEObject* relation) const { return innermost->asked_[relation]; }

  private:
    static inline Listing* innermost = nullptr;
    const sDEObjectStream* stream_;
    Listing* outer_;
    std::unordered_map<sDEObject*, Progress> asked_;
};

bool contains(const std::vector<sDEObject*>& objects, const sDEObject* object)
{
    return std::ranges::find(objects, object) != objects.end();
}

const Finding& objectsOn(sDEObject* object)
{
    const auto [found, isNew] = memory.find(object, nullptr);
    if (isNew) {
        DEObjectStreamToVector stream(found.objects);
        found.answer = askRelation(object, get_objects_on, &stream.stream);
    }
    return found;
}

const Finding& objectsOnBoth(sDEObject* a, sDEObject* b)
{
    const auto [found, isNew] = memory.find(a, b);
    if (!isNew) return found;
    const Finding *onA = &objectsOn(a), *onB = &objectsOn(b);
    if (onA->answer < 0 || onB->answer < 0) {
        found.answer = -1;
        return found;
    }
    const auto add = [&objects = found.objects](sDEObject* object) {
        if (!contains(objects, object)) objects.push_back(object);
    };
    for (sDEObject* object : onA->objects)
        if (object && askRelation(object, does_belong_to, b) == 1) add(object);
    for (sDEObject* object : onB->objects)
        if (object && askRelation(object, does_belong_to, a) == 1) add(object);
    for (sDEObject* object : onA->objects)
        if (object && contains(onB->objects, object)) add(object);
    return found;
}

} // namespace

int getCommonObjects(sDEObject* a, sDEObject* b, std::vector<sDEObject*>& common)
{
    DE_REQUIRE(a && b, -1);
    const Asking asking;
    const Finding& found = objectsOnBoth(a, b);
    common = found.objects;
    return found.answer < 0 ? -1 : static_cast<int>(common.size());
}

int isKnownOn(sDEObject* object, sDEObject* support)
{
    const Asking asking;
    if (DEProcessMessage(object, does_belong_to, support) == 1) return 1;
    const Finding& known = objectsOn(support);
    return known.answer < 0 ? -1 : contains(known.objects, object);
}

sDEObject* firstCommonObject(sDEObject* a, sDEObject* b)
{
    if (!a || !b) return nullptr;
    const Asking asking;
    const Finding& found = objectsOnBoth(a, b);
    return found.answer < 0 || found.objects.empty() ? nullptr : found.objects.front();
}

void answerDependsOnPlaces()
{
    memory.forgetSoon();
}

namespace {

const std::vector<sDEObject*>& planesOf(sDEObject* owner)
{
    const auto [found, isNew] = memory.find(owner, owner);
    if (isNew) DEGetMembersMatchingClass(owner, plane3, DEObjectStreamToVector(found.objects));
    return found.objects;
}

} // namespace

std::vector<sDEObject*> planesAround(const std::vector<sDEObject*>& objects, sDEObject* owner,
                                     std::vector<sDEObject*>& uncertain)
{
    std::vector<sDEObject*> holding;
    const Asking asking;
    for (sDEObject* plane : planesOf(owner)) {
        int holds = 1;
        for (size_t i = 0; i < objects.size() && holds > 0; ++i) holds = isKnownOn(objects[i], plane);
        if (holds) (holds > 0 ? holding : uncertain).push_back(plane);
    }
    return holding;
}

sDEObject* getSupportPlane(sDEObject* object)
{
    sDEObject* owner = object ? DEGetOwner(object) : nullptr;
    if (!owner) return nullptr;
    const Asking asking;
    const auto [found, isNew] = memory.find(object, object);
    if (isNew) {
        const std::vector<sDEObject*>& planes = planesOf(owner);
        const auto supports = [=](sDEObject* plane) {
            return isDefined(plane) && DEProcessMessage(object, does_belong_to, plane) > 0;
        };
        if (const auto plane = std::ranges::find_if(planes, supports); plane != planes.end())
            found.objects.push_back(*plane);
    }
    return found.objects.empty() ? nullptr : found.objects.front();
}

bool isFoundOn(sDEObject* object, sDEObject* support)
{
    if (DEProcessMessage(object, does_belong_to, support) == 1) return true;
    sMKPoint3* point = getMKPoint3(object);
    sMKLine3 *line = getMKLine3(object), *supportLine = getMKLine3(support);
    sMKPlane3* plane = getMKPlane3(support);
    if (point && supportLine) return mk().MKIsPointOnLine3(point, supportLine) > 0;
    if (point && plane) return mk().MKIsPointOnPlane3(point, plane) > 0;
    if (sMKConic3* conic = point ? getMKConic3(support) : nullptr) return mk().MKIsPointOnConic3(point, conic) > 0;
    return line && plane && mk().MKIsLineOnPlane3(line, plane) > 0;
}

// ---------------------------------------------------------------------------------------------- constructions

int answerBelongs(sDEObject* relation, const Construction& construction, sDEObject* object)
{
    if (construction.belongs.empty()) return passOn;
    if (!object) return -1;
    const Asking asking;
    if (asking.leadsTooFar()) return 0;
    const auto [found, isNew] = memory.find(relation, object);
    if (!isNew) return found.answer;
    const Question question{construction, relation, object};
    for (const Rule rule : construction.belongs)
        if ((found.answer = rule(question))) break;
    return found.answer;
}

namespace {

int listInputsOn(sDEObject* relation, const Construction& construction, sDEObjectStream& stream)
{
    for (const int number : construction.on) {
        if (number == common_objects) {
            sDEObject *a = inputOf(relation, construction.places[0]), *b = inputOf(relation, construction.places[1]);
            if (!a || !b) return -1;
            const Finding& shared = objectsOnBoth(a, b);
            if (shared.answer < 0) return -1;
            for (sDEObject* object : shared.objects) stream.process(stream.context, object);
            continue;
        }
        const int answer = forInputsAt(relation, construction.places[number], [&](sDEObject* input) {
            stream.process(stream.context, input);
            return isA(input, point3) || DEProcessMessage(input, get_objects_on, &stream) >= 0 ? 1 : -1;
        });
        if (answer < 0) return -1;
    }
    return 0;
}

} // namespace

int listObjectsOn(sDEObject* relation, const Construction& construction, sDEObjectStream& stream)
{
    const Asking asking;
    if (asking.leadsTooFar()) return 0;
    const Listing listing(stream);
    Listing::Progress& progress = listing.progressOf(relation);
    if (progress == Listing::Open) warnOfDamage(relation, L"is built from its own result.");
    if (progress != Listing::New) return 0;
    progress = Listing::Open;
    const int answer = listInputsOn(relation, construction, stream);
    progress = Listing::Done;
    return answer;
}

sDEObject* Question::input(int place) const
{
    return inputOf(relation, construction.places[place]);
}

sDEObject* Question::output() const
{
    return inputOf(relation, construction.outputPlaces()[0]);
}

int allInputsLieOn(const Question& question)
{
    sDEObject* output = question.output();
    if (!output) return -1;
    const Finding& common = objectsOnBoth(output, question.object);
    if (common.answer < 0) return -1;
    for (const Place& place : question.construction.inputPlaces()) {
        const int answer =
            forInputsAt(question.relation, place, [&](sDEObject* input) { return contains(common.objects, input); });
        if (answer != 1) return answer;
    }
    return 1;
}

int allInputsBelong(const Question& question)
{
    for (const Place& place : question.construction.inputPlaces()) {
        const int answer = forInputsAt(question.relation, place, [&](sDEObject* input) {
            return DEProcessMessage(input, does_belong_to, question.object);
        });
        if (answer != 1) return answer;
    }
    return 1;
}

int isOnBoth(const Question& question, int a, int b)
{
    sDEObject *first = question.input(a), *second = question.input(b);
    if (!first || !second) return -1;
    const Finding& common = objectsOnBoth(first, second);
    return common.answer < 0 ? -1 : contains(common.objects, question.object);
}

int alsoLiesOnInputs(const Question& question)
{
    for (const Place& place : question.construction.inputPlaces()) {
        sDEObject* input = inputOf(question.relation, place);
        if (!input) return -1;
        if (const int answer = DEProcessMessage(question.object, does_belong_to, input); answer <= 0) return answer;
    }
    return 1;
}

int liesOnInput(const Question& question, std::span<const int> places)
{
    const int count = places.empty() ? question.construction.inputs : static_cast<int>(places.size());
    const auto input = [&](int i) { return question.input(places.empty() ? i : places[i]); };
    for (int i = 0; i < count; ++i)
        if (!input(i)) return -1;
    for (int i = 0; i < count; ++i)
        if (input(i) == question.object) return 1;
    for (int i = 0; i < count; ++i)
        if (const int answer = DEProcessMessage(input(i), does_belong_to, question.object)) return answer < 0 ? -1 : 1;
    return 0;
}

namespace {

// Whether the other relation has the inputs of this one, as far as the user picked them: element by element, or each
// one among those of the same attribute.
int hasInputsOf(sDEObject* relation, sDEObject* other, const Construction& construction, bool inAnyOrder)
{
    for (const Place& place : construction.describedPlaces()) {
        const int attribute = place.attribute, count = DEGetAttributeSize(relation, attribute);
        if (count != DEGetAttributeSize(other, attribute)) return 0;
        const auto [first, end] = elementsAt(relation, place);
        for (int i = first; i < end; ++i) {
            sDEObject* own = inputOf(relation, {attribute, i});
            if (!own) return -1;
            bool found = false;
            for (int j = inAnyOrder ? 0 : i; j < (inAnyOrder ? count : i + 1); ++j) {
                sDEObject* theirs = inputOf(other, {attribute, j});
                if (!theirs) return -1;
                found = found || theirs == own;
            }
            if (!found) return 0;
        }
    }
    return 1;
}

int compareInputs(const Question& question, bool inAnyOrder)
{
    sDEObject *relation = question.relation, *other = DEGetControllingRelation(question.object);
    if (!isA(other, question.construction.id)) return 0;
    const int answer = hasInputsOf(relation, other, question.construction, inAnyOrder);
    // An input may stand twice, and leave room for one that this relation lacks.
    return answer > 0 && inAnyOrder ? hasInputsOf(other, relation, question.construction, true) : answer;
}

} // namespace

int sameInputs(const Question& question)
{
    return compareInputs(question, false);
}

int sameInputsInAnyOrder(const Question& question)
{
    return compareInputs(question, true);
}

} // namespace de
