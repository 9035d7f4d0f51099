#include "numbers/polynomials.h"

#include <algorithm>

namespace mk {

int polyRoots2(double a, double b, double c, double* root1, double* root2, int eps)
{
    const auto write = [](double* root, double x, double w) {
        root[0] = x;
        root[1] = w;
    };
    if (!root1 || !root2) return -1;
    if (a == 0 && b == 0 && c == 0) return 0;

    int largest = std::numeric_limits<int>::min();
    for (const double x : {a, b, c})
        if (x != 0) largest = std::max(largest, exponentOf(x));
    a = std::ldexp(a, -largest);
    b = std::ldexp(b, -largest);
    c = std::ldexp(c, -largest);

    const double ac = a * c, bb = b * b;
    if (isZero(ac, eps + 1)) {
        // A root at infinity or at 0; the other one solves what is left. Without b it is the same root.
        if (isZero(a, eps)) {
            write(root1, 1, 0);
            if (isZero(c, eps)) {
                write(root2, 0, 1);
                return 2;
            }
            if (isZero(b, eps)) return 1;
            write(root2, -c, 2 * b);
            return 2;
        }
        if (isZero(c, eps)) {
            write(root1, 0, 1);
            if (isZero(b, eps)) return 1;
            write(root2, 2 * b, -a);
            return 2;
        }
    }

    const bool farApart = std::fabs(ac) * 8 < bb;
    const double discriminant = bb - ac;
    if (!farApart && isZero(discriminant, eps)) {
        write(root1, -b, a);
        return 1;
    }
    if (discriminant < 0) return 0;

    // The root of larger size is free of cancellation, and the other one follows from the product c / a of both.
    // Callers rely on the order: the smaller one first when they are far apart, else in the order of a * x; the
    // opposite when c is larger than a.
    const double t = b >= 0 ? -b - std::sqrt(discriminant) : -b + std::sqrt(discriminant);
    const bool largeFirst = (!farApart && b >= 0) != (std::fabs(c) > std::fabs(a));
    write(largeFirst ? root1 : root2, t, a);
    write(largeFirst ? root2 : root1, c, t);
    return 2;
}

} // namespace mk
