// What drags of figures have in common: the user grabs a corner or an edge, and the free points on which the figure
// stands move so that it follows.
#pragma once

#include "constructions/free-point.h"
#include "vectors.h"

#include <memory>

namespace de {

sMKPickingRay pickingRay(const DEPickVector& ray);

// Answers process_manipulator_input. What a drag remembers is a `Drag` from its start, unless that answers less than 1,
// to its end. `start` and `follow` take the ray below the pointer and the Drag.
template <class Drag, class Start, class Follow>
int answerDrag(DEProcessManipulatorInput& input, Start start, Follow follow)
{
    if (!input.event) return -1;
    const DEPickVector* ray = rayOf(input.event);
    auto* drag = static_cast<Drag*>(input.data);
    switch (input.event->kind) {
    case DEDragStartEvent: {
        input.data = nullptr;
        auto started = std::make_unique<Drag>();
        const int answer = ray ? start(*ray, *started) : 0;
        if (answer > 0) input.data = started.release();
        return answer;
    }
    case DEDragMoveEvent:
        if (!drag) return -1;
        return ray ? follow(*ray, *drag) : 0;
    case DEDragEndEvent:
        if (!drag) return -1;
        delete drag;
        input.data = nullptr;
        return 1;
    default: return 0;
    }
}

// Everything that moves when an object does, and the object itself.
class Followers {
  public:
    explicit Followers(sDEObject* object) : set_(DECreateObjectSet(), DEDestroyObjectSet)
    {
        DEInsertObjectInSet(set_.get(), object);
        DEExtendSetToOutputs(set_.get());
    }
    bool contain(sDEObject* object) const { return object && DEIsObjectInSet(set_.get(), object) > 0; }

  private:
    std::unique_ptr<sDEObjectSet, int (*)(sDEObjectSet*)> set_;
};

// Moves the point of a free point relation. One that is bound goes where a line through the place, in this direction,
// meets what it is bound to. Where there are several such places, it goes to the nearest.
void moveFreePoint(sDEObject* relation, const Vec& place, const Vec& direction);

} // namespace de
