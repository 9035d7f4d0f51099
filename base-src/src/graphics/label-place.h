// Where labels stand in a view and what they cover there, in its label coordinates.
#pragma once

#include "zyvde-base.h"
#include "zyvde-class.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

namespace de {

struct LabelPlace {
    DELabelOffset anchor; // that the label follows, or the view's centre
    DELabelOffset text;   // its lower left corner, if the border lets it
    bool isWhole;         // the view shows the anchor or a part of the text, and so all of that
    double depth;         // less for what is nearer
};
std::optional<LabelPlace> findLabelPlace(sDEObject* relation, sDEObject* view);
// Nothing for a label that the view doesn't show.
std::optional<LabelPlace> placeIn(sDEObject* view, sDEObject* label);

// At a place of its own in a view, and not beside its object?
bool isFixed(sDEObject* relation);

void setFindsRoom(sDEObject* label, bool finds);
// Where it has found room, or makes way until it can come back to where somebody has put it.
void settle(sDEObject* label, const DELabelOffset& offset, bool isLed);

// Where somebody has put a label, and whether that is beside its own line.
struct PutAside {
    DELabelOffset offset;
    bool isBesideOwn;
};
// Not known until it is noted, once for each place.
std::optional<PutAside> findPutAside(sDEObject* label);
void notePutAside(sDEObject* label, bool isBesideOwn);

bool project(sDEObject* view, const DELabelAnchor& point, DELabelOffset& position);
DELabelOffset placeOf(const DEInputEvent& event);

// How far a label goes from where it stands alone.
DELabelOffset wayOf(sDEObject* label, sDEObject* view);

// Where a text begins that makes way at the border of the view.
DELabelOffset placeOfWhole(sDEObject* label, sDEObject* view, const DELabelOffset& place);

// Endless without a view.
DEViewValues sheetOf(sDEObject* view);
Objects objectsOn(sDEObject* view);
// What a label names or measures.
sDEObject* labelledBy(sDEObject* label);
bool isPoint(sDEObject* object);

constexpr double letter_height = 0.35, name_width = 0.3, same_distance = 0.05;

// What a view shows of a line or an arrow.
struct Stretch {
    DELabelOffset from, to;
    double length = std::hypot(to.x - from.x, to.y - from.y);
    DELabelOffset way{(to.x - from.x) / length, (to.y - from.y) / length};

    DELabelOffset middle() const { return {(from.x + to.x) / 2, (from.y + to.y) / 2}; }
    // How far a point lies along the line, and how far to the left of it.
    DELabelOffset placeOf(const DELabelOffset& point) const
    {
        const double right = point.x - from.x, up = point.y - from.y;
        return {right * way.x + up * way.y, up * way.x - right * way.y};
    }
    DELabelOffset nearestTo(const DELabelOffset& point) const
    {
        const double along = std::clamp(placeOf(point).x, 0., length);
        return {from.x + along * way.x, from.y + along * way.y};
    }
    bool isBeside(const DELabelOffset& point) const
    {
        const double along = placeOf(point).x;
        return along > 0 && along < length;
    }
    bool meets(const DELabelOffset& point) const
    {
        const auto [along, aside] = placeOf(point);
        return std::fabs(aside) < same_distance && along > -same_distance && along < length + same_distance;
    }
    bool isBetween(const DELabelOffset& one, const DELabelOffset& other) const;
    bool isPartOf(const Stretch& other) const { return other.meets(from) && other.meets(to); }
    bool isSame(const Stretch& other) const { return isPartOf(other) && other.isPartOf(*this); }
};

struct Box {
    double x, y, width, height = letter_height; // from its lower left corner

    // Side by side they would read as one line.
    bool meets(const Box& other, double aside) const
    {
        return y < other.y + other.height && other.y < y + height && x < other.x + other.width + aside &&
               other.x < x + width + aside;
    }
    DELabelOffset middle() const { return {x + width / 2, y + height / 2}; }
    double distanceTo(const DELabelOffset& point) const
    {
        return std::hypot(std::max({x - point.x, 0.0, point.x - x - width}),
                          std::max({y - point.y, 0.0, point.y - y - height}));
    }
    // Less than nothing by as much as the line cuts into it.
    double distanceTo(const Stretch& line) const;
    bool isIn(const DEViewValues& sheet) const
    {
        const double right = sheet.width / 2, top = sheet.height / 2;
        return x >= -right && x + width <= right && y >= -top && y + height <= top;
    }
    bool reachesInto(const DEViewValues& sheet) const
    {
        const double right = sheet.width / 2, top = sheet.height / 2;
        return x < right && x + width > -right && y < top && y + height > -top;
    }
    void moveTo(const DELabelOffset& place)
    {
        x = place.x;
        y = place.y;
    }
    DELabelOffset keptIn(const DEViewValues& sheet) const;
};

// Measures texts as views write them.
class Ruler {
  public:
    Ruler();
    Box boxOf(sDEObject* label, const DELabelOffset& place) const;

  private:
    int widthOfLetter(sDEObject* number) const;
    bool measure(sTKHandle* text, int& width, int& height) const;

    const std::unique_ptr<sTKRenderDevice, void (*)(sTKRenderDevice*)> device_;
    int letter_ = 0; // the height of a line in the usual font, in pixels
};

} // namespace de
