// The coordinates of points and vectors, as texts show them, formulas use them and users type them.
#pragma once

#include "zyvde-class.h"

namespace de {

// For classes that answer get_affine_double_coordinates. Changes go to the relation that controls the object.
extern const SharedAnswers coordinate_answers;

} // namespace de
