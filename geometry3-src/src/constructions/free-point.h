// Free points: the data of a figure. The user places and drags them, and everything else follows. The relation keeps
// the place of its point, and computes the point from it like any other construction.
#pragma once

#include "frame/construction.h"
#include "places/places.h"

namespace de {

// What all free points answer.
extern const SharedAnswers free_point_answers;

} // namespace de
