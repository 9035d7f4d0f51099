// Drags several objects together: figures in space, and widgets on their page.
#pragma once

#include "zyvde-geometry3.h"

#include <memory>
#include <span>

namespace de {

// One move, from the first event to the last. It makes hidden objects in the document and takes them away when it is
// destroyed, which must happen before the document goes.
class SelectionMove {
  public:
    enum Manner {
        Dragged, // by hand: the selection comes under the pointer, and locked objects refuse
        Placed   // just pasted: widgets hang from the pointer by their middle
    };
    using Objects = std::span<sDEObject* const>;

    // Takes a drag start. Null when the objects can't move together. `grabbed` may be null.
    static std::unique_ptr<SelectionMove> begin(Objects objects, sDEObject* grabbed, DEProcessManipulatorInput& input,
                                                Manner manner);
    // Takes a drag move. True when something moved.
    bool move(Objects objects, DEProcessManipulatorInput& input);
    // Takes a drag end. A move that is given up is just destroyed.
    void end(DEProcessManipulatorInput& input);

    SelectionMove(const SelectionMove&) = delete;
    ~SelectionMove();

  private:
    SelectionMove() = default;

    void makeGuide(sDEObject* document, const double* start);
    int forward(DEProcessManipulatorInput& input, int kind);
    bool moveWidgets(Objects objects, const DEInputEvent& event);
    bool moveFigure(Objects objects, DEProcessManipulatorInput& input);

    DEQueryFreeTranslate limit_{};
    sDEObject* point_ = nullptr;    // everything moves as this point does
    sDEObject* relation_ = nullptr; // which follows the pointer with it
    void* relationData_ = nullptr;
    std::vector<sDEObject*> hidden_;
    double x_ = 0, y_ = 0; // where the pointer left the widgets, in centimetres
};

} // namespace de
