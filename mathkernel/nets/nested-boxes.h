// Points in nested boxes, which answer for all of their points at once.
#pragma once
#include "linear/systems.h"
#include <vector>

namespace mk::Nets {

class NestedBoxes {
  public:
    explicit NestedBoxes(std::vector<Vec3> points);

    // Whether any point lies higher over a plane than the limit; a height that isn't a number counts as higher. The
    // answer is the same as if every point were asked.
    bool reachOver(const Vec3& normal, const Vec3& foot, double limit) const
    {
        return reachOver(0, normal, foot, limit);
    }

  private:
    // The points from begin on, and the box around them. The halves of box i are the boxes 2i + 1 and 2i + 2.
    struct Box {
        int begin = 0, end = 0;
        Vec3 min{}, max{};
    };

    void build(size_t box, int begin, int end);
    bool reachOver(size_t box, const Vec3& normal, const Vec3& foot, double limit) const;

    std::vector<Vec3> points_;
    std::vector<Box> boxes_;
};

} // namespace mk::Nets
