// Free points: the data of a figure. The user places and drags them, and everything else follows. The relation keeps
// the place of its point, and computes the point from it like any other construction.
#pragma once

#include "construction.h"

namespace de {

// The ray below the pointer; null when the event has none.
inline const DEPickVector* rayOf(const DEPickVector* picked)
{
    return picked && picked->rayValid ? picked : nullptr;
}
inline const DEPickVector* rayOf(const DEInputEvent* event)
{
    return event ? rayOf(event->pickVector) : nullptr;
}

// A place counts only before the viewer, and not too far away.
inline bool isInReach(double depth)
{
    return depth >= 0 && depth <= DE_MAX_PICKING_DEPTH3;
}

// What all free points answer.
extern const SharedAnswers free_point_answers;

} // namespace de
