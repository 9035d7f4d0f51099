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
    explicit LabelPlaces(Document& document) : document_(document) {}

    void findRoom(const Objects& labels); // after an edit: those around which something has changed
    void makeWay();                       // in the middle of a drag: numbers that lie on another text
    void keep(); // after opening, undo and the like: in the first view all stay where the file or the step has them
    void isGone(const sDEObject* object);

  private:
    enum Occasion { Edit, Drag, Return };
    void place(Objects labels, Occasion occasion);
    void placeIn(sDEObject* view, bool isFirst, const Objects& labels, Occasion occasion);

    Document& document_;
    using LabelInView = std::pair<const sDEObject*, const sDEObject*>;
    std::map<LabelInView, std::pair<size_t, DELabelOffset>> surroundings_; // when it found room, and where
};

} // namespace de
