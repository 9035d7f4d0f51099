// Entry points: points, lines, planes and places on them as objects with coordinates and texts.

#include "linear/handles.h"
#include "linear/numbers-of.h"

// The name is pasted behind sMK to find the handle type, and ObjectOf finds the class behind it,
// so a new kind needs its Behind specialisation in handles.h first.
#define MK_LINEAR_OBJECT(name)                                                                                         \
    MK_HANDLE(name, mk::ObjectOf<sMK##name>)                                                                           \
    MK_HANDLE_TEXT(name, mk::ObjectOf<sMK##name>)

using namespace mk;

// LineParameter2 stands for a CurveParameter, which has no NumbersOf in numbers-of.h, so its text
// does not come from the tuple functions there.
MK_LINEAR_OBJECT(Point1)
MK_LINEAR_OBJECT(Point2)
MK_LINEAR_OBJECT(Point3)
MK_LINEAR_OBJECT(Line2)
MK_LINEAR_OBJECT(Line3)
MK_LINEAR_OBJECT(Plane3)
MK_LINEAR_OBJECT(LineParameter2)
MK_LINEAR_OBJECT(LineParameter3)
MK_LINEAR_OBJECT(PlaneParameter3)

namespace {

template <class Handle> using Numbers = NumbersOf<ObjectOf<Handle>>;

// Gives the numbers as stored, at unit length, so they may differ by a factor from those that were
// set. The array must have room for count doubles; a null array gives -1.
template <class Handle> int getDoubles(Handle* object, double* numbers)
{
    return guarded([&] {
        const double* values = Numbers<Handle>::get(in(object));
        if (!numbers) return -1;
        std::copy_n(values, Numbers<Handle>::count, numbers);
        return 0;
    });
}

// Turns the outcome into the code of the setters: 0 when an object could be made, -1 when the
// numbers name none. It has no guard of its own, so callers run it inside guarded.
template <class Handle, class Vector> int set(const Vector& numbers, Handle* object)
{
    return assign(Numbers<Handle>::make(numbers), out(object)) ? 0 : -1;
}

// Reads exactly count doubles from the array, whatever its real length.
template <class Handle> int setDoubles(const double* numbers, Handle* object)
{
    return guarded([&] {
        if (!numbers) return -1;
        Vec<Numbers<Handle>::count> values;
        std::copy_n(numbers, Numbers<Handle>::count, values.v);
        return set(values, object);
    });
}

// The reals must come in the order in which NumbersOf lists the numbers: the comma fold runs from
// left to right and moves the pointer on by one for each. The assertion keeps it from running past
// the last number.
template <class Handle, class... Reals> int getReals(Handle* object, Reals*... reals)
{
    static_assert(sizeof...(reals) == Numbers<Handle>::count);
    return guarded([&] {
        const double* value = Numbers<Handle>::get(in(object));
        ((out(reals)->value = *value++), ...);
        return 0;
    });
}

// All reals are read before the object is written. The size of the vector follows from the number
// of arguments, so a wrong number of them does not compile.
template <class Handle, class... Reals> int setReals(Handle* object, Reals*... reals)
{
    return guarded([&] { return set(Vec<sizeof...(reals)>{in(reals).value...}, object); });
}

} // namespace

#define MK_DOUBLE_COORDINATES(Kind, dimension)                                                                         \
    int MKGet##Kind##DoubleCoordinates##dimension(sMK##Kind##dimension* object, double* coordinates)                   \
    {                                                                                                                  \
        return getDoubles(object, coordinates);                                                                        \
    }                                                                                                                  \
    int MKSet##Kind##DoubleCoordinates##dimension(const double* coordinates, sMK##Kind##dimension* object)             \
    {                                                                                                                  \
        return setDoubles(coordinates, object);                                                                        \
    }
MK_DOUBLE_COORDINATES(Point, 1)
MK_DOUBLE_COORDINATES(Point, 2)
MK_DOUBLE_COORDINATES(Point, 3)
MK_DOUBLE_COORDINATES(Line, 2)
MK_DOUBLE_COORDINATES(Line, 3)
MK_DOUBLE_COORDINATES(Plane, 3)

int MKGetPointCoordinates1(sMKPoint1* point, sMKReal* x, sMKReal* w)
{
    return getReals(point, x, w);
}

int MKSetPointCoordinates1(sMKReal* x, sMKReal* w, sMKPoint1* point)
{
    return setReals(point, x, w);
}

int MKGetPointCoordinates2(sMKPoint2* point, sMKReal* x, sMKReal* y, sMKReal* w)
{
    return getReals(point, x, y, w);
}

// Only the ratio counts: (2, 4, 2) and (1, 2, 1) are the same point. With w = 0 the point lies at
// infinity in direction (x, y), and three zeros give -1.
int MKSetPointCoordinates2(sMKReal* x, sMKReal* y, sMKReal* w, sMKPoint2* point)
{
    return setReals(point, x, y, w);
}

int MKGetPointCoordinates3(sMKPoint3* point, sMKReal* x, sMKReal* y, sMKReal* z, sMKReal* w)
{
    return getReals(point, x, y, z, w);
}

int MKSetPointCoordinates3(sMKReal* x, sMKReal* y, sMKReal* z, sMKReal* w, sMKPoint3* point)
{
    return setReals(point, x, y, z, w);
}

// The weight is fixed at 1, so three zeros are the origin here and not an error, and points at
// infinity cannot be made this way.
int MKSetPointAffineCoordinates3(sMKReal* x, sMKReal* y, sMKReal* z, sMKPoint3* point)
{
    return guarded([&] { return set(Vec4{in(x).value, in(y).value, in(z).value, 1}, point); });
}

int MKGetLineCoordinates2(sMKLine2* line, sMKReal* a, sMKReal* b, sMKReal* c)
{
    return getReals(line, a, b, c);
}

// The line holds the points with ax + by + cw = 0. When a and b are zero and c is not, it is the
// line at infinity, which is accepted.
int MKSetLineCoordinates2(sMKReal* a, sMKReal* b, sMKReal* c, sMKLine2* line)
{
    return setReals(line, a, b, c);
}

int MKGetLineCoordinates3(sMKLine3* line, sMKReal* d0, sMKReal* d1, sMKReal* d2, sMKReal* m0, sMKReal* m1, sMKReal* m2)
{
    return getReals(line, d0, d1, d2, m0, m1, m2);
}

// Direction and moment are scaled by one common length, which keeps the distance from the origin,
// |m| / |d|: d = (0, 0, 1) with m = (3, 0, 0) stays 3 away.
int MKSetLineCoordinates3(sMKReal* d0, sMKReal* d1, sMKReal* d2, sMKReal* m0, sMKReal* m1, sMKReal* m2, sMKLine3* line)
{
    return setReals(line, d0, d1, d2, m0, m1, m2);
}

int MKGetPlaneCoordinates3(sMKPlane3* plane, sMKReal* h0, sMKReal* h1, sMKReal* h2, sMKReal* h3)
{
    return getReals(plane, h0, h1, h2, h3);
}

// The first three numbers are the normal; (0, 0, 1, -5) is the plane z = 5.
int MKSetPlaneCoordinates3(sMKReal* h0, sMKReal* h1, sMKReal* h2, sMKReal* h3, sMKPlane3* plane)
{
    return setReals(plane, h0, h1, h2, h3);
}

// ---- places on lines and planes

namespace {

// In space a place is kept in the frame of its line or plane.
template <class Place, class Carrier> std::optional<Point3> pointOf(const Place& place, const Carrier& carrier)
{
    // Runs placeAt backwards, from T over Y to X. On a line with two finite basis points, T = (0,
    // 1) gives the first of them, (1, 1) the second and (1, 2) the middle.
    const auto Y = carrier.convertTToY(place.t);
    const auto X = Y ? carrier.convertYToX(*Y) : std::nullopt;
    if (!X) return std::nullopt;
    return Point3(*X);
}

} // namespace

// In the plane a place is an edge and a parameter on it, so the curve itself finds the point and
// no frame is used. Like the other entries from here on, it returns 1 or 0 by way of construct,
// where the setters return 0 or -1.
int MKGetPointFromLineParameter2(sMKLineParameter2* parameter, sMKLine2* line, sMKPoint2* point)
{
    return construct(point, [&]() -> std::optional<Point2> {
        const CurveParameter& place = in(parameter);
        Point2 result;
        if (!in(line).getPointOnCurve(place.edge, place.t, result.x.v)) return std::nullopt;
        return result;
    });
}

// The place has a meaning only in the frame of this line. The same line made from other basis
// points can turn it into another point.
int MKGetPointFromLineParameter3(sMKLineParameter3* parameter, sMKLine3* line, sMKPoint3* point)
{
    return construct(point, [&] { return pointOf(in(parameter), in(line)); });
}

// The point is not tested for lying on the line. For the x axis, (2, 5, 0) gets the place of its
// foot (2, 0, 0). A point at infinity perpendicular to a finite line has no place, and the result
// is 0.
int MKGetParameterFromLinePoint3(sMKPoint3* point, sMKLine3* line, sMKLineParameter3* parameter)
{
    return construct(parameter, [&] { return placeAt<PointOnLineRep>(in(line), in(line).convertXToY(in(point).x)); });
}

int MKGetPointFromPlaneParameter3(sMKPlaneParameter3* parameter, sMKPlane3* plane, sMKPoint3* point)
{
    return construct(point, [&] { return pointOf(in(parameter), in(plane)); });
}

// As with lines, a point beside a finite plane gets the place of its foot: for z = 0, (1, 2, 7) is
// placed like (1, 2, 0), and going back yields the foot.
int MKGetParameterFromPlanePoint3(sMKPoint3* point, sMKPlane3* plane, sMKPlaneParameter3* parameter)
{
    return construct(parameter,
                     [&] { return placeAt<PointOnPlaneRep>(in(plane), in(plane).convertXToY(in(point).x)); });
}
