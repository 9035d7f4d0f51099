#include "objects/implicit-objects.h"

#include "frame/construction.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

// What relations put into their output attributes.
struct Output {
    int attribute, classId;
    int count = 1;
};
constexpr Output all_outputs[] = {
    {out_point, point3},     {out_points, point3, 2},   {out_line, line3},   {out_plane, plane3},
    {out_subline, subline3}, {out_subplane, subplane3}, {out_conic, conic3}, {out_real, real},
};

bool fits(sDEObject* object, Picked what, const DEPickInfo& pick)
{
    if (!object) return false;
    switch (what) {
    case Picked::Anything: return true;
    case Picked::Line: return getMKLine3(object);
    case Picked::Plane: return getMKPlane3(object);
    case Picked::Conic: return getMKConic3(object);
    case Picked::Circle: return isCircle(object);
    case Picked::FirstCircle: return object == pick.objects[0] && isCircle(object);
    case Picked::Quadric: return isA(object, quadric3);
    case Picked::Sphere: return isSphere(object);
    default: return false;
    }
}

// Does the relation join the object with another one?
bool joins(const ImplicitRelation& relation)
{
    bool own = false, other = false;
    for (const PickedInput& input : relation.inputs) {
        own = own || input.what == Picked::This || input.what == Picked::Auxiliary;
        other = other || input.what > Picked::Auxiliary;
    }
    return own && other;
}

// Chooses an object for each input. False when one finds none.
bool choose(sDEObject* object, const ImplicitRelation& relation, const DEPickInfo& pick, sDEObject* (&chosen)[3])
{
    // The object itself is one of the picked ones and no candidate for another input.
    std::vector<sDEObject*> candidates(std::begin(pick.objects), std::end(pick.objects));
    for (const PickedInput& input : relation.inputs)
        if (input.what == Picked::This || input.what == Picked::Auxiliary) {
            candidates.erase(std::find(candidates.begin(), candidates.end() - 1, object));
            break;
        }
    for (int i = 0; i < 3; ++i) {
        const Picked what = relation.inputs[i].what;
        if (what == Picked::None) break;
        if (what == Picked::This)
            chosen[i] = object;
        else if (what != Picked::Auxiliary) { // which is made later
            const auto found = std::find_if(candidates.begin(), candidates.end(),
                                            [&](sDEObject* candidate) { return fits(candidate, what, pick); });
            if (found == candidates.end()) return false;
            chosen[i] = *found;
            candidates.erase(found);
        }
    }
    return true;
}

void setInputs(sDEObject* relation, const PickedInput* inputs, sDEObject* const* chosen)
{
    for (int i = 0; i < 3 && inputs[i].attribute;) {
        int end = i + 1;
        while (end < 3 && inputs[end].attribute == inputs[i].attribute) ++end;
        DESetAttribute(relation, inputs[i].attribute, end - i, chosen + i);
        i = end;
    }
}

int make(const ImplicitRelation& made, sDEObject* const* chosen, DECreateImplicitObjects& request)
{
    const Output& output = *std::find_if(std::begin(all_outputs), std::end(all_outputs),
                                         [&](const Output& row) { return row.attribute == made.output; });
    sDEObject* relation = DECreateObject(made.relation, request.owner, nullptr);
    sDEObject* objects[2] = {};
    for (int i = 0; i < output.count; ++i) objects[i] = DECreateObject(output.classId, request.owner, nullptr);

    int status = relation && objects[output.count - 1] ? 1 : -1;
    if (status == 1) {
        orientNew(relation);
        setInputs(relation, made.inputs, chosen);
        DESetAttribute(relation, made.output, output.count, objects);
        if (made.placing == ByRay)
            status = DEProcessMessage(relation, set_position_from_pick_vector, request.pickVector);
    }
    if (status <= 0) {
        for (sDEObject* object : {objects[0], objects[1], relation})
            if (object) DEDestroyObject(object);
        return std::max(status, -1);
    }
    return output.count == 1
               ? operateAndCheckImplicit(objects[0], relation, &request.pickVector->entries[request.index])
               : operateAndCheckImplicitPointSequence(output.count, objects, relation, &request);
}

// Makes the auxiliary object, then the wanted one from it; the auxiliary pair follows the wanted one in the entry.
int makeBoth(const ImplicitObject& row, sDEObject* (&chosen)[3], sDEObject* (&first)[3],
             DECreateImplicitObjects& request)
{
    DEPickInfo& pick = request.pickVector->entries[request.index];
    if (const int status = make(row.auxiliary, first, request); status != 1) return status;

    sDEObject* const pair[2] = {pick.implicit[0], pick.implicit[1]};
    std::fill(std::begin(pick.implicit), std::end(pick.implicit), nullptr);
    if (row.display == HiddenAuxiliary) DESetObjectStateBits(pair[0], DENoDisplay, DENoDisplay);
    for (int i = 0; i < 3; ++i)
        if (row.made.inputs[i].what == Picked::Auxiliary) chosen[i] = pair[0];

    const int status = make(row.made, chosen, request);
    if (status == 1)
        std::copy_n(pair, 2, std::find(pick.implicit + 2, std::end(pick.implicit) - 2, nullptr));
    else
        for (sDEObject* made : pair) DEDestroyObject(made);
    return status;
}

} // namespace

int createImplicitObject(sDEObject* object, std::span<const ImplicitObject> rows, DECreateImplicitObjects& request)
{
    if (!request.pickVector || request.index < 0 || request.index >= request.pickVector->count) return -1;
    const DEPickInfo& pick = request.pickVector->entries[request.index];
    for (const ImplicitObject& row : rows) {
        if (row.place != pick.type) continue;
        if (joins(row.made) && pick.objects[0] == object && pick.objects[1] == object) return -1;
        sDEObject *chosen[3] = {}, *first[3] = {};
        if (!choose(object, row.made, pick, chosen)) continue;
        if (!row.auxiliary.relation) return make(row.made, chosen, request);
        if (choose(object, row.auxiliary, pick, first)) return makeBoth(row, chosen, first, request);
    }
    return passOn;
}

} // namespace de
