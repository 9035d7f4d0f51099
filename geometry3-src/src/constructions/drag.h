// Drags that a relation handles itself.
#pragma once

#include "zyvde-base.h"

#include <memory>
#include <optional>

namespace de {

// Follows a drag from its start to its end. `start` gives what the relation needs to know meanwhile, or nothing when it
// refuses the drag; whoever sends the events carries it from one to the next. `move` and `end` answer the others.
template <class Data, class Start, class Move, class End>
int followDrag(DEProcessManipulatorInput& input, Start start, Move move, End end)
{
    if (!input.event) return -1;
    const int kind = input.event->kind;
    if (kind == DEDragStartEvent) {
        const std::optional<Data> data = start();
        if (data) input.data = new Data(*data);
        return data.has_value();
    }
    if (kind != DEDragMoveEvent && kind != DEDragEndEvent) return 0;
    auto* data = static_cast<Data*>(input.data);
    if (!data) return -1;
    if (kind == DEDragMoveEvent) return move(*data);
    const std::unique_ptr<Data> last(data);
    input.data = nullptr;
    return end(*last);
}

} // namespace de
