// The determinant is a sum of six products. Each product is split into two doubles that hold it exactly, and the twelve
// doubles are added without loss: the running sum is kept as a list of doubles that don't overlap, smallest first, so
// that its last one that isn't zero has the sign of the whole.
#include "subsets/orientation.h"

namespace mk {

namespace {

class ExactSum {
  public:
    void add(double x)
    {
        for (int i = 0; i < count_; i++) {
            const double sum = x + parts_[i];
            const double rest = sum - x;
            parts_[i] = (x - (sum - rest)) + (parts_[i] - rest);
            x = sum;
        }
        parts_[count_++] = x;
    }
    void addProduct(double a, double b)
    {
        const double product = a * b;
        add(std::fma(a, b, -product));
        add(product);
    }
    int sign() const
    {
        for (int i = count_ - 1; i >= 0; i--)
            if (parts_[i] != 0) return parts_[i] > 0 ? 1 : -1;
        return 0;
    }

  private:
    double parts_[12];
    int count_ = 0;
};

} // namespace

int exactOrientation(const Vec2& a, const Vec2& b, const Vec2& c)
{
    ExactSum sum;
    sum.addProduct(a[0], b[1]);
    sum.addProduct(-a[1], b[0]);
    sum.addProduct(b[0], c[1]);
    sum.addProduct(-b[1], c[0]);
    sum.addProduct(c[0], a[1]);
    sum.addProduct(-c[1], a[0]);
    return sum.sign();
}

} // namespace mk
