#pragma once
// The objects behind the vector and matrix handles.

#include "linear/algebra.h"
#include "numbers/frame.h"

namespace mk {

template <int N> struct VectorObject final : Object {
    Vec<N> v{};
};
using Vector2 = VectorObject<2>;
using Vector3 = VectorObject<3>;

// The columns one after the other.
template <int N> struct MatrixObject final : Object {
    double m[N * N]{};
};
using Matrix2 = MatrixObject<2>;
using Matrix3 = MatrixObject<3>;

} // namespace mk
