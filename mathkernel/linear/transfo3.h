#pragma once
// Projective transformations of the plane and of space: matrices that act on homogeneous column vectors. Matrices are
// column-major, so entry (row i, column j) of a transformation of space is m[i + 4 * j], and m[12], m[13], m[14] move.

#include "linear/algebra.h"
#include "numbers/frame.h"

namespace mk {

struct ProjectiveTransformation2 final : Object {
    double m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
};

struct ProjectiveTransformation3 final : Object {
    double m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};

void serialize(std::wostream& out, const ProjectiveTransformation2& transfo);
void serialize(std::wostream& out, const ProjectiveTransformation3& transfo);
bool parse(TextReader& reader, ProjectiveTransformation2& transfo);
bool parse(TextReader& reader, ProjectiveTransformation3& transfo);

} // namespace mk
