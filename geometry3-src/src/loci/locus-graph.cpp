/*
 * Computes the points of a curve that one object, the tracer, runs through while another that it
 * depends on, the driver, is moved. The work is done on copies of the figure that belong to the
 * locus, so the originals stay where they are. init() walks back from the tracer to everything it
 * was built from, copies that when its structure has changed, and takes over the current values.
 * computePoint() then moves the copied driver and recomputes, in order, the constructions that
 * depend on it. It needs an init() that answered 1, since clear() leaves no driver and every point
 * then fails.
 */
#include "loci/locus.h"

#include <ranges>
#include <unordered_map>
#include <unordered_set>

using namespace names;

namespace de {

namespace {

constexpr int private_copy = DENoSerialize | DENotDeferred | DEActive;

using Structure = std::vector<std::uintptr_t>;

// What an object was built from: its construction; of a construction or a reference, all that it refers to. What the
// attributes of a graphic object refer to is only its looks.
std::vector<sDEObject*> sourcesOf(sDEObject* object, Structure& structure)
{
    std::vector<sDEObject*> sources{DEGetControllingRelation(object)};
    std::vector<int> attributes;
    sDEIntegerStream names{[](void* all, int name) { static_cast<std::vector<int>*>(all)->push_back(name); },
                           &attributes};
    if (!isA(object, gobject)) DEGetAttributeNames(object, &names);
    // Addresses, classes and references go in, but no coordinates. Dragging a point therefore
    // leaves the structure equal, while giving a construction another input changes it.
    structure.push_back(reinterpret_cast<std::uintptr_t>(object));
    structure.push_back(DEGetClass(object));
    for (const int attribute : attributes) {
        structure.push_back(attribute);
        for (int i = 0; i < DEGetAttributeSize(object, attribute); ++i)
            sources.push_back(DEGetAttributeElement(object, attribute, i));
    }
    for (sDEObject* source : sources) structure.push_back(reinterpret_cast<std::uintptr_t>(source));
    return sources;
}

// The object and everything that it was built from, as far as it stands in the same document; what is built comes after
// what it is built from.
std::vector<sDEObject*> originsOf(sDEObject* object, Structure& structure)
{
    // One object on the way down, with the next of its sources to visit. The explicit stack takes
    // the place of recursion, so long chains of constructions can't exhaust the call stack.
    struct Step {
        sDEObject* object;
        std::vector<sDEObject*> sources;
        size_t next;
    };
    std::vector<sDEObject*> origins;
    std::vector<Step> open;
    std::unordered_set<sDEObject*> known;
    const sDEObject* owner = DEGetOwner(object);
    const auto enter = [&](sDEObject* source) {
        // Entering each object once keeps shared sources from appearing twice and ends the walk
        // even if references form a circle.
        if (source && DEGetOwner(source) == owner && known.insert(source).second)
            open.push_back({source, sourcesOf(source, structure), 0});
    };
    for (enter(object); !open.empty();) {
        Step& step = open.back();
        if (step.next < step.sources.size()) {
            // This may grow `open` and leave `step` dangling, so the loop must start over without
            // touching it again.
            enter(step.sources[step.next++]);
            continue;
        }
        // All sources are done by now. For a segment s that relation r builds on free points p and
        // q, the result is p, q, r, s.
        origins.push_back(step.object);
        open.pop_back();
    }
    return origins;
}

std::vector<sDEObject*> originsOf(sDEObject* object)
{
    Structure structure;
    return originsOf(object, structure);
}

bool contains(const std::vector<sDEObject*>& objects, const sDEObject* object)
{
    return std::ranges::find(objects, object) != objects.end();
}

// A locus holds a copy of its figure with all the loci in it, so that every level of loci doubles its size.
bool isNestedTooDeeply(const std::vector<sDEObject*>& figure)
{
    constexpr int most_levels = 5;
    Structure structure;
    std::unordered_map<const sDEObject*, int> levels;
    for (sDEObject* object : figure) {
        int level = 0;
        // Relies on sources standing before what is built from them. A source outside the figure
        // counts as level 0.
        for (sDEObject* source : sourcesOf(object, structure)) level = std::max(level, levels[source]);
        // Only a locus adds a level: with four loci built one upon another the last has level 4
        // and passes, a fifth reaches the limit.
        levels[object] = level + isA(object, locus1d3);
        if (levels[object] >= most_levels) return true;
    }
    return false;
}

// The constructions and references among the objects that change with the driver.
std::vector<sDEObject*> drivenBy(sDEObject* driver, const std::vector<sDEObject*>& figure)
{
    Structure structure;
    std::vector<sDEObject*> driven{DEGetControllingRelation(driver)};
    std::unordered_set<const sDEObject*> known{driven[0]};
    const auto isDriven = [&](sDEObject* source) {
        // Outputs aren't entered in `known` themselves; they are recognized by their controlling
        // relation.
        return known.contains(source) || known.contains(DEGetControllingRelation(source));
    };
    // Keeps the order of the figure, so a construction comes after those that compute its inputs.
    // computePoint() depends on this.
    for (sDEObject* object : figure)
        if (!DEGetControllingRelation(object) && !known.contains(object) &&
            std::ranges::any_of(sourcesOf(object, structure), isDriven)) {
            known.insert(object);
            driven.push_back(object);
        }
    return driven;
}

} // namespace

// ---------------------------------------------------------------------------------------------- candidates

bool DELocusGraph::isDriverCandidate(sDEObject* object)
{
    return object && askRelation(object, query_can_be_locus_driver, nullptr) == 1;
}

bool DELocusGraph::isTracerCandidate(sDEObject* object)
{
    // The walk returns the object itself too, which must not count as its own driver.
    return object && std::ranges::any_of(originsOf(object), [=](sDEObject* origin) {
               return origin != object && isDriverCandidate(origin);
           });
}

bool DELocusGraph::isDrivenByDriver(sDEObject* tracer, sDEObject* driver)
{
    return tracer && tracer != driver && isDriverCandidate(driver) && contains(originsOf(tracer), driver);
}

// ---------------------------------------------------------------------------------------------- copies

int DELocusGraph::init(sDEObject* locus, sDEObject* driver, sDEObject* tracer)
{
    if (driver == tracer || !isDriverCandidate(driver)) {
        clear(locus);
        return -1;
    }
    // While nothing has changed the walk is spared, and only the values are taken over below.
    if (knownUntil_ != DEGetChangeCount()) {
        // The driver comes first because the same tracer with another driver has the same figure
        // but needs other driven constructions.
        Structure structure{reinterpret_cast<std::uintptr_t>(driver)};
        const std::vector<sDEObject*> figure = originsOf(tracer, structure);
        const bool isDriven = contains(figure, driver);
        if (!isDriven || structure != structure_) clear(locus);
        if (!isDriven) return 0;
        // Empty means that there are no copies, either from the start or because clear() has just
        // run. Otherwise the old copies still fit.
        if (structure_.empty()) {
            if (isNestedTooDeeply(figure)) {
                warnOfDamage(locus, L"stands on too many levels of other loci.");
                return 0;
            }
            if (!copyFigure(locus, figure)) return -1;
            structure_ = std::move(structure);
            for (sDEObject* relation : drivenBy(driver, figure)) driven_.push_back(copies_.at(relation));
            driver_ = copies_.at(driver);
            tracer_ = copies_.at(tracer);
        }
    }
    // Taking over a value clears the marks of a private copy.
    for (const auto& [original, copy] : copies_) {
        // Needed even when the structure is the same, because computePoint() leaves the copies at
        // the last parameter it was given.
        DEProcessMessage(copy, copy_value, original);
        DESetObjectStateBits(copy, private_copy, private_copy);
    }
    // Read after the work above, so that a count raised by it doesn't cause another walk.
    knownUntil_ = DEGetChangeCount();
    return 1;
}

// The youngest copies first, since nobody uses them any more.
void DELocusGraph::clear(sDEObject* locus)
{
    for (sDEObject* copy : membersOf(locus) | std::views::reverse) DEDestroyObject(copy);
    copies_.clear();
    structure_.clear();
    driven_.clear();
    driver_ = tracer_ = nullptr;
    knownUntil_ = -1;
}

bool DELocusGraph::copyFigure(sDEObject* locus, const std::vector<sDEObject*>& figure)
{
    const std::unique_ptr<CloneTable, int (*)(CloneTable*)> clones(DECreateCloneTable(), DEDestroyCloneTable);
    const bool copied = DECloneObjects(ObjectSet(figure), clones.get(), locus, 1) == 0;
    Objects all;
    DEGetAllClones(clones.get(), DEObjectStreamToVector(all));
    // All copies get their marks before any links are updated, hence two loops.
    for (sDEObject* copy : all) DESetObjectStateBits(copy, private_copy, private_copy);
    for (sDEObject* copy : all) DEScheduleUpdateLinks(copy); // at once, for private copies
    if (copied)
        for (sDEObject* original : figure) copies_[original] = DEGetClone(clones.get(), original);
    else
        clear(locus);
    return copied;
}

// ---------------------------------------------------------------------------------------------- the curve

int DELocusGraph::computePoint(double t, double* point)
{
    // Without a driver, or when it can't go to this parameter, there is no point and `point` stays
    // untouched.
    if (!driver_ || mk().MKSetRealDoubleValue(t, parameter_) < 0 ||
        askRelation(driver_, move_locus_driver, static_cast<sMKReal*>(parameter_)) != 1)
        return 0;
    for (sDEObject* relation : driven_) DEProcessMessage(relation, operate, nullptr);
    // The tracer may be undefined at this parameter though the driver could be moved; that too
    // answers 0.
    sMKPoint3* found = getMKPoint3(tracer_);
    const auto place = found ? placeOf(found) : std::nullopt;
    if (!place) return 0;
    std::ranges::copy(place->homogeneous(), point);
    return 1;
}

} // namespace de
