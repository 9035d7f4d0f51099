// The search for a closed form tries the denominators d = 1 to 99:
//   1. d * x may be an integer.
//   2. Else d * x or -d * x may differ from some k * sqrt(n) by an integer. Both then have the same fraction, so the
//      fraction is looked up in a table of all k * sqrt(n), and each hit is tested exactly.

#include "numbers/approximation.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <limits>
#include <numeric>
#include <vector>

namespace mk {

namespace {

// k * sqrt(n), ordered by its fraction in units of 10^-8. No fraction in the table comes near 0 or 1, so the search
// need not look across the integers.
struct Root {
    int key;
    int k, n;
};
std::vector<Root> gApproxTable;

int approxKey(double x)
{
    return int(std::floor((x - std::floor(x)) * 1e8 + 0.5));
}

bool fits(double x)
{
    return std::fabs(x) <= INT_MAX;
}

// The integer a with d * x = sign * a + k * sqrt(n), for the first table entry that fits y = sign * d * x.
const Root* findRoot(double y, double& integer)
{
    constexpr int reach = 2;
    const int key = approxKey(y);
    auto root = std::lower_bound(gApproxTable.begin(), gApproxTable.end(), key - reach,
                                 [](const Root& entry, int least) { return entry.key < least; });
    for (; root != gApproxTable.end() && root->key <= key + reach; ++root) {
        const double difference = y - root->k * std::sqrt(double(root->n));
        integer = std::floor(difference + 0.5);
        if (std::fabs(difference - integer) <= 1e-11 && fits(integer)) return &*root;
    }
    return nullptr;
}

} // namespace

void initRealApproxTable()
{
    if (!gApproxTable.empty()) return;
    std::vector<Root> table;
    for (const int n : {2, 3, 5, 6, 10, 15})
        for (int k = 1; k <= 99; k++) table.push_back({approxKey(k * std::sqrt(double(n))), k, n});
    std::sort(table.begin(), table.end(), [](const Root& a, const Root& b) { return a.key < b.key; });
    gApproxTable = std::move(table);
}

void freeRealApproxTable()
{
    gApproxTable = {};
}

bool getRealApprox(double x, MKRealApproximation* approximation)
{
    const double size = std::fabs(x);
    if (size < 1e-12) {
        *approximation = {0, 0, 0, 1};
        return true;
    }
    if (!(size >= 1e-8 && size <= 1e8)) return false;
    for (int d = 1; d <= 99; d++) {
        const double product = d * x;
        const double q = std::floor(product + 0.5);
        const double rounded = 4 * std::numeric_limits<double>::epsilon() * std::fabs(product); // of large numbers
        if (std::fabs(product - q) < 1e-11 + rounded && fits(q)) {
            const int divisor = std::gcd(int(q), d);
            *approximation = {int(q) / divisor, 0, 0, d / divisor};
            return true;
        }
        for (const int s : {-1, 1}) {
            double integer;
            if (const Root* root = findRoot(s * product, integer)) {
                const int a = s * int(integer);
                const int divisor = std::gcd(std::gcd(a, root->k), d);
                *approximation = {a / divisor, s * root->k / divisor, root->n, d / divisor};
                return true;
            }
        }
    }
    return false;
}

} // namespace mk

int MKGetRealApproximation(double value, MKRealApproximation* approximation)
{
    if (!approximation) return -1;
    return !mk::gApproxTable.empty() && mk::getRealApprox(value, approximation);
}
