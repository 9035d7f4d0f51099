// A new name, and where it is tied to its object: there where that was clicked last. But beside a point it would seem
// to be the name of that, and who builds a figure clicks its points. Then it belongs to the middle, or to the other
// side of a circle; and of an endless plane, which has no middle, to the highest corner of what is drawn.

#include "document/document.h"
#include "events/places.h"

#include "drawing/pick.h"
#include "zyvde-drawing.h"

using namespace names;

namespace de {

namespace {

Vec placeOf(const DELabelAnchor& at)
{
    return 1 / at.w * Vec{at.x, at.y, at.z};
}

bool tie(Document& document, sDEObject* relation, sDEObject* named)
{
    constexpr double inside = 0.8; // of the way to a corner
    sDEObject* view = document.activeView;
    DEGView3Info info{};
    DEProjectLabelAnchor centre{{0, 0, 0, 1}, {}};
    if (isA(named, point3)) return true;
    if (DEProcessMessage(view, get_gview3_info, &info) < 0 ||
        DEProcessMessage(view, calculate_label_offset, &centre) != 1)
        return false;

    DEPickVector ray = document.lastPickVector;
    if (!ray.rayValid)
        setPickVectorFromGLProjection(Matrix::of(info.lensMatrix) * Matrix::of(info.projectionMatrix), ray);
    std::vector<Vec> places, corners, taken;
    DEShownEnds ends{centre.volume, {}, {}};
    if (DEProcessMessage(named, get_shown_ends, &ends) == 1) {
        taken = {placeOf(ends.start), placeOf(ends.end)};
        places = {0.5 * (taken[0] + taken[1])};
    } else if (const std::optional<Vec> middle = middleOf(named))
        places = {*middle, *middle + aside(ray, *middle)};
    else {
        const Transfo3 volume;
        mk().MKSetTransfoDoubleMatrix3(info.surfaceClippingMatrix, volume);
        readDrawing(named, volume, MK_DEVICE_SURFACES, [&](const MKGraphicDeviceData& data) {
            if (data.command == MK_VERTEX) corners.push_back(1 / data.point[3] * vec(data.point));
        });
        Vec sum;
        for (const Vec& corner : corners) sum = sum + 1. / corners.size() * corner;
        for (const Vec& corner : corners) places.push_back(sum + inside * (corner - sum));
        std::ranges::sort(places, std::greater(), &Vec::z);
    }
    for (sDEObject* one : membersOf(document.object, point3))
        if (const auto place = placeOfPoint(one); place && document.isInSight(one)) taken.push_back(*place);

    const auto isFree = [&](const Vec& place) {
        DEProjectLabelAnchor shown{{place.x, place.y, place.z, 1}, {}};
        return length(aside(ray, place)) < same_place && DEProcessMessage(view, calculate_label_offset, &shown) == 1 &&
               shown.isInView && std::ranges::none_of(taken, [&](const Vec& point) {
                   return length(cross(point - place, vec(ray.direction))) < same_place;
               });
    };
    bool isTied = false;
    for (size_t attempt = 0; attempt <= places.size(); ++attempt) {
        if (attempt > 0) aimAt(places[attempt - 1], ray);
        DELabelAnchor anchor{};
        if (DEProcessMessage(relation, move_label_anchor, &ray) <= 0) continue;
        DEProcessMessage(relation, operate, nullptr);
        isTied = DEProcessMessage(relation, get_label_anchor, &anchor) > 0;
        if (isTied && isFree(placeOf(anchor))) break;
    }
    return isTied; // in a crowd any place will do
}

} // namespace

sDEObject* makeName(Document& document, sDEObject* named)
{
    sDEObject* owner = DEGetOwner(named);
    const int relationClass = DEProcessMessage(named, get_label_relation_class, nullptr);
    if (!owner || relationClass <= 0 || !isA(document.getActiveView(), gview3) || !document.getVisibleLayer())
        return nullptr;
    OwnedObject relation(DECreateObject(relationClass, owner, nullptr)), label(DECreateObject(glabel, owner, nullptr));
    if (!relation || !label) return nullptr;
    DESetReplayID(label.get(), DEGetReplayID(named));
    document.putOnVisibleLayer(label.get());
    setElement(relation.get(), in_object, named);
    setElement(relation.get(), out_label, label.get());
    DEProcessMessage(relation.get(), create_links, nullptr);
    for (sDEObject* made : {relation.get(), label.get()}) {
        DEAssignID(made);
        DEScheduleUpdateActivity(made);
    }
    DEProcessMessage(relation.get(), operate, nullptr);
    if (!tie(document, relation.get(), named)) return nullptr;
    relation.release();
    return label.release();
}

} // namespace de
