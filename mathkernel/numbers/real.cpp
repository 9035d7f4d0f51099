// The entry points of real numbers.

#include "numbers/frame.h"

namespace mk {

void serialize(std::wostream& out, const Scalar& real)
{
    serialize(out, real.value);
}

bool parse(TextReader& reader, Scalar& real)
{
    // The reader assigns the value only after the whole number is accepted, so a failed parse
    // leaves the old one.
    return reader.number(real.value);
}

} // namespace mk

using namespace mk;

MK_HANDLE(Real, Scalar)
MK_HANDLE_TEXT(Real, Scalar)

int MKGetRealDoubleValue(sMKReal* real, double* value)
{
    return guarded([&] {
        const double result = mk_ccast<Scalar>(real)->value;
        if (!value) return -1;
        *value = result;
        return 0;
    });
}

int MKSetRealDoubleValue(double value, sMKReal* real)
{
    return guarded([&] {
        mk_cast<Scalar>(real)->value = value;
        return 0;
    });
}

int MKIsRealZero(sMKReal* real)
{
    return guarded([&] { return isZero(mk_ccast<Scalar>(real)->value); });
}

int MKIsRealInfinity(sMKReal* real)
{
    // Finite values count too, from 2^159 in size; NaN does not.
    return guarded([&] { return isInfinite(mk_ccast<Scalar>(real)->value); });
}

int MKAreRealsEqual(sMKReal* a, sMKReal* b)
{
    // The tolerance is absolute, 2^-39. Above 8192 neighbouring doubles are at least that far
    // apart, so there only identical values are equal.
    return guarded([&] { return isZero(mk_ccast<Scalar>(a)->value - mk_ccast<Scalar>(b)->value); });
}
