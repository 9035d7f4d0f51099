// Drags several objects together: figures in space, and widgets on their page.
#pragma once

#include "weak-object.h"

#include "zyvde-geometry3.h"
#include "zyvde-vectors.h"

namespace de {

// The place of an object that the pointer is at.
std::optional<Vec> getPointFromPickingRay(sDEObject* object, const DEPickVector& picks);

// One move, from the first event to the last. It makes hidden objects in the document and takes them away when it is
// destroyed.
class DE_EXPORT SelectionMove {
  public:
    enum Manner {
        Dragged, // by hand: the selection comes under the pointer, and locked objects refuse
        Placed,  // new: all hangs from the pointer by its middle or the origin, and goes as far as it can
        Written  // a new text box: hangs by its beginning, where somebody will write
    };
    using Selection = std::span<sDEObject* const>;

    // Takes a drag start. Null when the objects can't move together. `grabbed` may be null.
    static std::unique_ptr<SelectionMove> begin(Selection objects, sDEObject* grabbed, DEProcessManipulatorInput& input,
                                                Manner manner);
    // Takes a drag move. True when something moved.
    bool move(Selection objects, DEProcessManipulatorInput& input);
    // Whether there is more to it than what stands on the page.
    bool takesFigure() const { return point_; }
    // What a pointer would point along that leaves the figure where it is.
    DEPickVector rayThrough(DEPickVector ray) const;
    // Takes a drag end. A move that is given up is just destroyed.
    void end(DEProcessManipulatorInput& input);

    // Whether the objects go along planes that don't rise, such as the ground.
    static bool staysLevel(Selection objects);
    // Whether they have a place in space, as texts and numbers alone don't.
    static bool isFigure(Selection objects);

    SelectionMove(const SelectionMove&) = delete;
    ~SelectionMove();

  private:
    SelectionMove() = default;

    bool hang(Selection objects, const DEInputEvent& event, Manner manner);
    bool makeGuide(sDEObject* document, const Vec& start);
    // A point of a circle leads the drag of what was grabbed elsewhere, and doesn't leap to the pointer.
    struct Turn {
        Vec center;              // around which all turns with the point
        Vec normal, held, start; // of the plane, and where the pointer and the point were in it
    };
    void lead(const Vec& start, const DEPickVector& ray, bool turns);
    // A line that may only go in one direction, like one through a point of another line, stays under the pointer.
    void followLine(sDEObject* grabbed);
    Vec wayOfFigure(const Vec& way) const;
    DEPickVector aim(DEPickVector ray) const;
    int forward(DEProcessManipulatorInput& input, int kind);
    bool moveFigure(Selection objects, DEProcessManipulatorInput& input);
    // Where that is now with which all on the page goes: the pointer, or a pasted figure as the view shows it.
    std::pair<double, double> leadOnPage(const DEInputEvent& event) const;

    std::vector<Vec> directions_; // in which the leading point may move, orthonormal; none: in all
    WeakObject point_;            // everything moves as this point does
    WeakObject relation_;         // which follows the pointer with it
    Vec rest_;                    // of its way, which a border doesn't let the figure go
    Vec besidePointer_;           // the way from the pointer to the leading point, if nothing turns
    std::optional<Turn> turn_;
    std::optional<Vec> line_; // which is dragged across itself, the first direction being the only one
    void* relationData_ = nullptr;
    bool isOpen_ = false; // the relation waits for the end of the drag
    std::vector<TemporaryObject> hidden_;
    WeakObject view_;      // that shows a pasted figure
    double x_ = 0, y_ = 0; // how far what stands on the page has followed its lead, in centimetres
};

} // namespace de
