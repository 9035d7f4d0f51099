// How a construction computes its outputs, and what a computation may ask for.
#pragma once

#include "frame/roles.h"

#include <span>
#include <zyvde-vectors.h>

namespace de {

// What computes the outputs: a kernel function, or a lambda. Its arguments are the inputs in their order, then the
// outputs; their types tell what is needed:
//
//     sMKPoint3*, sMKLine3*, sMKPlane3*, sMKConic3*,    the kernel object: of an input for reading, of an output for
//     sMKVector3*, sMKReal*, sMKExpression* ...         writing. A line may be that of a segment, a plane that of a
//                                                       polygon; a number must be finite.
//     const DESubline3Info& (or another info record)    all that an input says of itself
//     DESubline3Info&                                   an output's record; what the computation changed is sent back
//     Number&                                           an output that is a number with units and a state
//     Optional<sMKPoint3>                               an optional input, null when it was left out
//     std::span<sMKPoint3*>                             all elements of an attribute
//     sDEObject*                                        the object itself
//
// Anywhere among them may stand:
//
//     Point3&, Plane3& ...   a working value, which the relation keeps so that a drag allocates nothing; a class with
//                            data of its own keeps it there instead. Types of your own say that they are meant so with
//                            isWorkingValue.
//     const Run&             tells the relation
//     Defined&               tells which of several outputs are defined; all are, unless the computation says otherwise
//     Orientation&           which way the result is turned, where older documents chose it by the axes
//     Rep&                   the data of the class
//
// The computation answers as the kernel does: more than 0 when it succeeded. It runs only when all inputs are there,
// defined and suitable; otherwise the outputs are undefined. It is on the road of every drag: no text, no look-up by
// name, no allocation.
struct Number {
    sMKReal* value;
    MKUnits units{};
    int state = DERealFinite;
};

template <class Raw> struct Optional {
    Raw* handle = nullptr;
    operator Raw*() const { return handle; }
};

template <class T> inline constexpr bool isWorkingValue = false;
template <class Raw> inline constexpr bool isWorkingValue<Owned<Raw>> = true;

inline constexpr int max_outputs = 2;
struct Defined {
    bool output[max_outputs] = {true, true};
};

// Some results have a side or a direction which their inputs give them: a plane across a line looks along it. That is
// how relations are made. In older documents the kernel chose the side by the axes, so that the result turned over in
// the middle of a drag. Such a relation finds out at its first computation whether it lies on the natural side or on
// the opposite one, and keeps to that. It also keeps the frame in which places on the result are stored. Two common
// points keep the order that they had, too, and the section of a cone stays when the plane has left it.
//
// The frame of a plane with a natural side begins in the horizontal direction, so that places on it keep their height
// while a figure turns on the ground. A horizontal plane has no such direction, and around there it changes quickly. So
// a nearly horizontal plane that is dragged takes its frame along. By how much the frame has turned from the horizontal
// direction since then is kept, and stored.
struct Orientation {
    enum Value { Unknown, Along = 1, Against = -1, Natural = 2 } value = Unknown;
    Value found = Unknown;   // what the kernel would choose now; Along where nothing tells a side
    bool isInMotion = false; // as the document says
    double turn = 0;         // of the frame, in radians
    Vec normal;              // as it was at the last computation

    // The turn of the frame for a plane that now has this normal.
    double follow(const Vec& now);

    bool isNatural() const { return value == Natural; }
    int direction() const { return value == Against ? -1 : 1; }
    void begin() { found = Along; }
    void end(bool succeeded)
    {
        if (!succeeded) found = Along;
        if (value == Unknown) value = found;
    }

    // `choose()` computes the result on the kernel's side, `compare()` tells from the sign whether that is the natural
    // one, and `build(direction)` computes it along the natural direction (1) or against it (-1).
    template <class Choose, class Compare, class Build> int apply(Choose choose, Compare compare, Build build)
    {
        if (!isNatural()) {
            if (choose() <= 0) return 0;
            found = compare() < 0 ? Against : Along;
            if (value == Unknown || value == found) return 1;
        }
        return build(direction());
    }
};

// One run of a computation: hands out the objects that its arguments stand for.
class Run {
  public:
    Run(const Construction& construction, sDEObject* relation, sDEObject* const* outputs);

    const Construction& construction;
    sDEObject* const relation;
    Defined defined;

    struct Taken {
        sDEObject* object; // null for a missing or undefined input
        bool toFill;       // an output
    };
    Taken take();
    // The number of elements, also when they are more; -1 when the relation has too few.
    int takeAll(sDEObject** objects, int capacity);
    bool wasLeftOut() const { return isLeftOut(relation, next_[-1]); }

  private:
    const Place *next_, *firstOutput_, *end_;
    sDEObject* const* outputs_;
};

} // namespace de
