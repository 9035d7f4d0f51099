#include "value-object.h"

using namespace names;

namespace de {

int hasRelation(sDEObject* object)
{
    return DEGetControllingRelation(object) != nullptr;
}

const SharedAnswers constructed_answers = {
    {does_belong_to, askRelation},
    {get_objects_on, askRelation},
    {query_transfo3_target, 1},
    {query_trace3_source, hasRelation},
};

sMKPoint3* pointToFill(sDEObject* point)
{
    sMKPoint3* handle = nullptr;
    return point && DEIsA(point, point3) > 0 && DEProcessMessage(point, get_mk_handle, &handle) == 1 ? handle : nullptr;
}

int computeDistanceOfLines(sDEObject* object, const DEComputeDistance3& request)
{
    if (!request.other || !request.anchor || !request.otherAnchor || !request.result) return -1;
    DESubline3Info own{}, other{};
    if (!getSubline3Info(object, &own) || !getSubline3Info(request.other, &other)) return -1;
    return mk().MKGetDistanceBetweenTwoLines3(own.line, own.subset, other.line, other.subset, request.anchor,
                                              request.otherAnchor, request.result);
}

} // namespace de
