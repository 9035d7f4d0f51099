// Drags figures in space, alone or together, and what stands beside them on the page.
#pragma once

#include "weak-object.h"

#include "zyvde-geometry3.h"
#include "zyvde-vectors.h"

namespace de {

// Holds a point at the pointer, or beside it. Shift and Alt change the way of a point, and not its place: from there it
// follows the pointer.
struct Grip {
    static constexpr unsigned ways = DE_MODIFIER_SHIFT | DE_MODIFIER_ALT; // upwards, and in steps

    Vec besidePointer; // the way from the pointer to the point
    unsigned keys = 0; // of these, at the last event
    DEPickVector last{};

    explicit Grip(const DEInputEvent& event);
    // The ray that the point follows.
    DEPickVector aim(const DEInputEvent& event, const std::optional<Vec>& place);
};

// One move, from the first event to the last.
class SelectionMove {
  public:
    using Selection = std::span<sDEObject* const>;

    // Takes a drag start. Null when the objects can't move. What is grabbed stays under the pointer; without it the
    // objects are new, and come there by their middle.
    static std::unique_ptr<SelectionMove> begin(Selection objects, sDEObject* grabbed,
                                                DEProcessManipulatorInput& input);
    // Takes a drag move.
    void move(DEProcessManipulatorInput& input);
    void putBack();
    // Takes a drag end. A move that is given up is just destroyed.
    void end(DEProcessManipulatorInput& input);

    // The point that takes the drag. Null when only things on the page move, or nothing.
    sDEObject* leader() const
    {
        if (points_.empty()) return nullptr;
        return points_.front().object;
    }

    SelectionMove(const SelectionMove&) = delete;
    ~SelectionMove();

  private:
    struct Point {
        WeakObject object;
        Vec start;
    };

    SelectionMove(Selection objects, const DEInputEvent& event);

    Vec middle() const;
    int forward(DEProcessManipulatorInput& input, int kind);
    void movePoints(Vec way);
    void moveOnPage(const Vec& way);

    std::vector<WeakObject> onPage_;
    Vec start_, gone_;          // from where these follow the pointer, and how far: centimetres of the window
    std::vector<Point> points_; // all move as the first does
    Vec way_;                   // that they have gone
    Grip grip_;                 // of the first
    void* leaderData_ = nullptr;
    bool isOpen_ = false; // the leader waits for the end of the drag
};

} // namespace de
