// Where names and numbers stand that nobody has put in place: each view of the active page finds room for them by
// itself. Files, and the steps of undo, hold the place in the first one.
#pragma once

#include "zyvde-base.h"
#include "zyvde-class.h"

#include <map>

namespace de {

struct Document;

class DE_EXPORT LabelPlaces : Uncopied {
  public:
    enum Occasion { // and which of them move
        Edit,       // those around which something has changed
        Drag,       // numbers that lie on another text
        Return,     // to what a step holds: none in the first view
        Opening     // of a file: the same, on all pages
    };
    explicit LabelPlaces(Document& document) : document_(document) {}

    void findRoom(Objects labels, Occasion occasion = Edit);
    void isGone(const sDEObject* object);

  private:
    void findRoomIn(sDEObject* view, bool isFirst, const Objects& labels, Occasion occasion);

    Document& document_;
    // Of a label in a view, the last time that something had changed, and where it was put.
    std::map<std::pair<const sDEObject*, const sDEObject*>, std::pair<size_t, DELabelOffset>> surroundings_;
};

} // namespace de
