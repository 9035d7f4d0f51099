#pragma once
// The objects behind the vector and matrix handles.

#include "linear/algebra.h"
#include "numbers/frame.h"

namespace mk {

struct Vector2 final : Object {
    Vec2 v{};
};
struct Vector3 final : Object {
    Vec3 v{};
};

// The columns one after the other.
struct Matrix2 final : Object {
    double m[4]{};
};
struct Matrix3 final : Object {
    double m[9]{};
};

} // namespace mk
