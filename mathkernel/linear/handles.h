#pragma once
// From handles to the objects behind them, by the type of the handle: in(point) reads a point, out(point) writes it.

#include "linear/numbers-of.h"
#include "linear/systems.h"
#include "linear/transfo3.h"
#include "linear/vectors.h"

namespace mk {

template <class Handle> struct Behind;
template <> struct Behind<sMKReal> : std::type_identity<Scalar> {
};
template <> struct Behind<sMKVector2> : std::type_identity<Vector2> {
};
template <> struct Behind<sMKVector3> : std::type_identity<Vector3> {
};
template <> struct Behind<sMKPoint1> : std::type_identity<Point1> {
};
template <> struct Behind<sMKPoint2> : std::type_identity<Point2> {
};
template <> struct Behind<sMKPoint3> : std::type_identity<Point3> {
};
template <> struct Behind<sMKLine2> : std::type_identity<Line2> {
};
template <> struct Behind<sMKLine3> : std::type_identity<Line3> {
};
template <> struct Behind<sMKPlane3> : std::type_identity<Plane3> {
};
template <> struct Behind<sMKLineParameter2> : std::type_identity<CurveParameter> {
};
template <> struct Behind<sMKLineParameter3> : std::type_identity<PointOnLineRep> {
};
template <> struct Behind<sMKPlaneParameter3> : std::type_identity<PointOnPlaneRep> {
};
template <> struct Behind<sMKTransfo2> : std::type_identity<ProjectiveTransformation2> {
};
template <> struct Behind<sMKTransfo3> : std::type_identity<ProjectiveTransformation3> {
};

template <class Handle> using ObjectOf = typename Behind<Handle>::type;

template <class Handle> const ObjectOf<Handle>& in(const Handle* handle)
{
    return *mk_ccast<ObjectOf<Handle>>(handle);
}
template <class Handle> ObjectOf<Handle>* out(Handle* handle)
{
    return mk_cast<ObjectOf<Handle>>(handle);
}

// For arguments that may be missing.
template <class Handle> const ObjectOf<Handle>* inOrNull(const Handle* handle)
{
    return handle ? &in(handle) : nullptr;
}

// An array of handles, all of which are tested first.
template <class Handle> class HandleArray {
  public:
    HandleArray(int n, Handle** handles) : handles_(handles)
    {
        if (n > 0 && !handles) throw std::bad_cast();
        for (int i = 0; i < n; i++) in(handles[i]);
    }
    const ObjectOf<Handle>& operator[](int i) const { return in(handles_[i]); }

  private:
    Handle** handles_;
};

// The place of a point with given own coordinates in the frame of its line or plane, as a handle keeps it.
template <class Place, class Carrier, class Own>
std::optional<Place> placeAt(const Carrier& carrier, const std::optional<Own>& Y)
{
    const auto T = Y ? carrier.convertYToT(*Y) : std::nullopt;
    if (!T) return std::nullopt;
    Place place;
    place.t = *T;
    return place;
}

// Beyond all measure nothing is left of the numbers of an object, and its text could not be read again.
template <class T> bool hasValue(const T& object)
{
    if constexpr (HasNumbers<T>) {
        const double* numbers = NumbersOf<T>::get(object);
        const double square = dot(NumbersOf<T>::count, numbers, numbers);
        return square > 0 && square <= LARGEST_POSITIVE;
    }
    return true;
}

// The body of a construction: writes what `build` returns when it is defined. 1 defined, 0 not, -1 bad handle.
template <class Handle, class Build> int construct(Handle* output, Build build)
{
    return guarded([&] {
        const auto result = build();
        return result && !hasValue(*result) ? 0 : assign(result, out(output));
    });
}

} // namespace mk
