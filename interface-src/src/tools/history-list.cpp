// Which objects a history speaks of, and in which order.

#include "history.h"

#include "zyvde-class.h"
#include "zyvde-vectors.h"
#include "zyvde-views.h"

#include <algorithm>
#include <unordered_map>

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- the fixed objects

using Coordinates = std::array<double, 4>;

bool areSame(const Coordinates& a, const Coordinates& b)
{
    double sum = 0;
    for (int i = 0; i < 4; ++i)
        for (int j = i + 1; j < 4; ++j) sum += std::fabs(a[i] * b[j] - b[i] * a[j]);
    return isZero(sum / 6);
}

// Is it a point or a plane with these coordinates that nothing moves?
template <class Handle>
bool isFixedAt(sDEObject* object, int classId, int (*getCoordinates)(Handle*, double*), const Coordinates& wanted)
{
    Coordinates found;
    return isA(object, classId) && isDefined(object) && !historyRelation(object) &&
           getCoordinates(getMKHandle<Handle>(object), found.data()) >= 0 && areSame(found, wanted);
}

bool isFixedPoint(sDEObject* object, const Vec& place)
{
    return isFixedAt(object, point3, mk().MKGetPointDoubleCoordinates3, place.homogeneous());
}

const wchar_t* nameOfFixedObject(sDEObject* object)
{
    if (isFixedPoint(object, {})) return L"O_point";
    if (isFixedAt(object, plane3, mk().MKGetPlaneDoubleCoordinates3, {0, 0, 1, 0})) return L"Z0_Plane";
    sDEObject* relation = isDefined(object) ? historyRelation(object) : nullptr;
    if (!isA(relation, vector_by_two_points3) || !isFixedPoint(DEGetAttributeElement(relation, in_origin, 0), {}))
        return nullptr;
    sDEObject* end = DEGetAttributeElement(relation, in_end, 0);
    return isFixedPoint(end, {1, 0, 0})   ? L"I_vector"
           : isFixedPoint(end, {0, 1, 0}) ? L"J_vector"
           : isFixedPoint(end, {0, 0, 1}) ? L"K_vector"
                                          : nullptr;
}

// ---------------------------------------------------------------------------------------------- the order

// In the order in which they were made: ids count down.
Objects objectsOfActivePage(sDEObject* document)
{
    DEPageInfo sheet{};
    if (DEProcessMessage(askObject(document, get_active_page), get_page_info, &sheet) != 1) return {};
    Objects objects = membersOf(document);
    std::erase_if(objects, [&](sDEObject* object) {
        sDEObject* shown =
            DEGetID(object) && !isA(object, gstyle) && !isA(object, glabel) ? shownObject(object) : nullptr;
        sDEObject* layer = isA(shown, gobject) ? DEGetAttributeElement(shown, graphic_layers, 0) : nullptr;
        return !layer || (layer != sheet.visibleLayer && layer != sheet.hiddenLayer);
    });
    std::ranges::stable_sort(objects, std::greater(), [](sDEObject* object) { return std::min(DEGetID(object), 0); });
    return objects;
}

// A redefinition can make an old object depend on a new one.
Objects inputsFirst(const Objects& objects)
{
    ObjectSet waiting(objects);
    Objects ordered;
    std::vector<std::pair<sDEObject*, bool>> stack; // with: are its inputs done?
    for (auto object = objects.rbegin(); object != objects.rend(); ++object) stack.emplace_back(*object, false);
    while (!stack.empty()) {
        const auto [object, isReady] = stack.back();
        stack.pop_back();
        if (isReady) ordered.push_back(object);
        if (isReady || !waiting.remove(object)) continue;
        stack.emplace_back(object, true);
        Objects inputs = inputsOf(historyRelation(object));
        std::ranges::sort(inputs, {}, DEGetID);
        for (sDEObject* input : inputs) stack.emplace_back(input, false);
    }
    return ordered;
}

// ---------------------------------------------------------------------------------------------- the synthetic filter

// Finds the free points that are only there to define one object. It must see an object before its inputs.
class SyntheticFilter {
  public:
    explicit SyntheticFilter(ObjectSet& synthetic) : synthetic_(synthetic) {}

    bool leavesOut(sDEObject* object)
    {
        sDEObject* relation = historyRelation(object);
        if (!relation || historySpecificID(object) > 0) return std::ranges::none_of(usersOf(object), makesOwnObject);
        if (isFreePoint(object)) {
            const Objects& users = usersOf(object);
            const Objects outputs = users.size() == 1 && DEGetID(users[0]) ? outputsOf(users[0]) : Objects();
            return outputs.size() == 1 && synthetic_.contains(outputs[0]);
        }
        const Objects inputs = inputsOf(relation);
        const auto servesOnlyIt = [&](sDEObject* input) { return isFreePoint(input) && usersOf(input).size() == 1; };
        if (!inputs.empty() && std::ranges::all_of(inputs, servesOnlyIt)) synthetic_.insert(object);
        return false;
    }

  private:
    static bool isFreePoint(sDEObject* object)
    {
        return DEGetID(object) && isA(historyRelation(object), free_point_in_space3);
    }
    static bool makesOwnObject(sDEObject* relation)
    {
        return std::ranges::any_of(outputsOf(relation), [](sDEObject* made) { return historySpecificID(made) < 0; });
    }
    const Objects& usersOf(sDEObject* object)
    {
        const auto [known, isNew] = users_.try_emplace(object);
        if (isNew) known->second = de::usersOf(object);
        return known->second;
    }

    ObjectSet& synthetic_;
    std::unordered_map<sDEObject*, Objects> users_;
};

} // namespace

int historySpecificID(sDEObject* object)
{
    const wchar_t* name = object && DEGetID(object) <= 0 ? nameOfFixedObject(object) : nullptr;
    return name ? DEGetStringIndex(name, 1) : DEGetID(object);
}

sDEObject* historyRelation(sDEObject* object)
{
    sDEObject* relation = DEGetControllingRelation(object);
    if (relation && !isA(relation, object_copy_of_object)) return relation;
    sDEObject* former = DEGetRedefinedControllingRelation(object);
    return former ? former : relation;
}

sDEObject* shownObject(sDEObject* object)
{
    return isA(object, real) || isA(object, expression) ? getFirstContainingLabel(object) : object;
}

HistoryList::HistoryList(sDEObject* document, bool withSyntheticFilter)
    : objects(inputsFirst(objectsOfActivePage(document)))
{
    std::erase_if(objects, [&](sDEObject* object) {
        return hasState(object, DENoDisplay) || isA(object, angle_mark3) || isA(object, distance_mark3) ||
               DEProcessMessage(document, replay_construction_rendering_object_filter, shownObject(object)) != 1;
    });
    if (!withSyntheticFilter) return;
    SyntheticFilter filter(synthetic);
    for (auto object = objects.rbegin(); object != objects.rend(); ++object)
        if (filter.leavesOut(*object)) *object = nullptr;
    std::erase(objects, nullptr);
}

} // namespace de
