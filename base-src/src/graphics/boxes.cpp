// The tree of rectangles that stands for a window's layout.

#include "zyvde-base.h"
#include "zyvde-objects.h"

DEBoxHierarchy* DECreateBoxHierarchy(double x, double y, double width, double height, sDEObject* object,
                                     DEBoxHierarchy* parent)
{
    return new (std::nothrow) DEBoxHierarchy{x, y, width, height, object, nullptr, nullptr, parent};
}

int DEDestroyBoxHierarchy(DEBoxHierarchy* box)
{
    if (!box) return 0;
    while (box) {
        DEBoxHierarchy* next = box->nextSibling;
        DEDestroyBoxHierarchy(box->firstChild);
        delete box;
        box = next;
    }
    return 1;
}

DEBoxHierarchy* DEPickBox(DEBoxHierarchy* box, double x, double y, double* localX, double* localY, int classId,
                          double tolerance)
{
    DE_REQUIRE(box && localX && localY, nullptr);
    x -= box->x;
    y -= box->y;
    if (x < -tolerance || y < -tolerance || !(x < box->width + tolerance) || !(y < box->height + tolerance))
        return nullptr;
    if (de::hasState(box->object, DENoPicking)) return nullptr;
    const bool wanted = classId && de::isA(box->object, classId);
    DEBoxHierarchy* hit = nullptr;
    if (!wanted)
        // Where siblings overlap, the later one lies on top.
        for (DEBoxHierarchy* child = box->firstChild; child; child = child->nextSibling)
            if (DEBoxHierarchy* inside = DEPickBox(child, x, y, localX, localY, classId, tolerance)) hit = inside;
    if (hit) return hit;
    *localX = x;
    *localY = y;
    return box;
}

int DEGetObjectBoxInHierarchy(DEBoxHierarchy* box, sDEObject* object, DEBoxHierarchy** found, double* x, double* y)
{
    for (; box; box = box->nextSibling) {
        double innerX = 0, innerY = 0;
        if (box->object == object) {
            if (found) *found = box;
        } else if (!DEGetObjectBoxInHierarchy(box->firstChild, object, found, &innerX, &innerY))
            continue;
        if (x) *x = box->x + innerX;
        if (y) *y = box->y + innerY;
        return 1;
    }
    return 0;
}
