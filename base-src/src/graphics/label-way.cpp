// Labels that come over each other in a view make way, so that each of them can be read.

#include "graphics/label-home.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

constexpr double touch = 0.05; // of letters, which don't fill their box

// One that may have to make way for others of its kind.
struct Text {
    size_t index;
    LabelPlace place;
    bool isLast; // after all others
    std::optional<Box> box;
    bool findsRoom = false;
    bool isAtArrow = false; // whose head it would hide
    bool isCrowded = false;
};

// Where an arrow ends that comes from the upper right, the name of its tip would hide the arrowhead.
bool hidesArrowhead(sDEObject* point, const DELabelOffset& tip, sDEObject* view)
{
    constexpr double steep = 0.2;
    const int end = DEGetStringIndex(L"in_end", 0), start = DEGetStringIndex(L"in_origin", 0);
    return std::ranges::any_of(usersOf(point), [&](sDEObject* arrow) {
        if (DEGetAttributeElement(arrow, end, 0) != point || hasState(arrow, DENoDisplay)) return false;
        const std::optional<DELabelOffset> from = placeOfName(view, DEGetAttributeElement(arrow, start, 0));
        return from && from->x - tip.x > steep * (from->y - tip.y) && from->y - tip.y > steep * (from->x - tip.x);
    });
}

// A name may hide the dot of another one, whose name would then seem to belong to a third, or come over a number that a
// hand has moved. It goes to the left of its own dot or below it, where there is room, but stays where somebody has put
// it.
Box besideOthers(const Text& name, const std::vector<Text>& names, const std::vector<Box>& moved,
                 const DEViewValues& sheet)
{
    constexpr double gap = 0.15;
    const auto& [anchor, text, isWhole, depth] = name.place;
    const auto isApart = [](const DELabelOffset& one, const DELabelOffset& other) {
        return std::hypot(one.x - other.x, one.y - other.y) > same_distance;
    };
    const auto hidesDot = [&](const Box& box) {
        return std::ranges::any_of(names, [&](const Text& other) {
            const DELabelOffset& dot = other.place.anchor;
            return !other.isLast && isApart(dot, anchor) && box.distanceTo(dot) < same_distance;
        });
    };
    const auto hidesNumber = [&](const Box& box) {
        return std::ranges::any_of(moved, [&](const Box& number) { return number.meets(box, -touch); });
    };
    const auto hasRoom = [&](const Box& box) {
        const auto covers = [&](const Text& other) { return other.index != name.index && other.box->meets(box, 0); };
        return !hidesDot(box) && !hidesNumber(box) && std::ranges::none_of(names, covers) &&
               (!isWhole || box.isIn(sheet));
    };
    const Box& box = *name.box;
    if (name.isLast || isApart(text, anchor)) return box;
    if (!name.isAtArrow && !hidesDot(box) && !hidesNumber(box)) return box;
    const Box left{anchor.x - box.width, anchor.y, box.width, box.height},
        below{anchor.x - box.width / 2, anchor.y - gap - box.height, box.width, box.height};
    return hasRoom(left) ? left : hasRoom(below) ? below : box;
}

// Of names that would cover each other the one of the nearest point stays. The others go to the left of it if their
// points are there, or if that is much shorter, and else to the right. The name of a line or plane makes way for those
// of points.
void lineUp(std::vector<Text>& names, const std::vector<Text>& numbers, const Objects& labels,
            const DEViewValues& sheet)
{
    const Ruler ruler;
    std::vector<Box> moved;
    for (const Text& number : numbers)
        if (!number.findsRoom) moved.push_back(ruler.boxOf(labels[number.index], number.place.text));
    if (names.size() < 2 && moved.empty() && std::ranges::none_of(names, &Text::isAtArrow)) return;
    for (Text& name : names) {
        name.box = ruler.boxOf(labels[name.index], name.place.text);
        if (name.place.isWhole) name.box->moveTo(name.box->keptIn(sheet));
    }
    const std::vector<Text> alone = names;
    for (Text& name : names) name.box = besideOthers(name, alone, moved, sheet);
    const auto covers = [&](const Text& name) {
        const Box letters{name.box->x, name.box->y + touch, name.box->width, name.box->height - 2 * touch};
        return [&, letters](const Text& other) { return &other != &name && other.box->meets(letters, -touch); };
    };
    for (Text& name : names) name.isCrowded = std::ranges::any_of(names, covers(name));
    std::ranges::stable_sort(names, {}, [](const Text& name) {
        return std::tuple(name.isCrowded, name.isLast, name.isCrowded ? name.place.depth : 0);
    });
    for (auto name = std::ranges::find(names, true, &Text::isCrowded); name != names.end(); ++name) {
        const auto nearer = std::find_if(names.begin(), name, covers(*name));
        if (nearer == name) continue;
        const Box alone = *name->box;
        const auto goTo = [&](bool isRight) {
            *name->box = alone;
            for (auto other = names.begin(); (other = std::find_if(names.begin(), name, covers(*name))) != name;)
                name->box->x = isRight ? other->box->x + other->box->width : other->box->x - name->box->width;
            return *name->box;
        };
        const Box left = goTo(false), right = goTo(true);
        const bool fits = !name->place.isWhole || right.isIn(sheet);
        const bool isLeft = name->place.anchor.x < nearer->place.anchor.x - same_distance;
        if (!fits || alone.x - left.x + (isLeft ? 0 : alone.width + touch) < right.x - alone.x) name->box = left;
    }
}

// Numbers that come over each other when the figure is dragged or turned make way upwards, which keeps them at their
// own objects. What was put aside stays, then what a hand has moved, the lower one, and of two that are level the left
// one. The other one rises while they come near each other, so that it doesn't leap.
void pileUp(std::vector<Text>& numbers, const Objects& labels)
{
    constexpr double near = 0.15, level = 0.1 /* a slope */, leading = 0.15;
    if (numbers.size() < 2) return;
    std::ranges::stable_sort(numbers, {}, [](const Text& one) {
        return std::tuple(one.isLast, one.findsRoom, one.place.text.y + level * one.place.text.x);
    });
    const Ruler ruler;
    for (auto number = numbers.begin(); number != numbers.end(); ++number) {
        Box& box = number->box.emplace(ruler.boxOf(labels[number->index], number->place.text));
        box.height += leading;
        for (auto other = numbers.begin(); other != number && number->isLast; ++other) {
            const Box& lower = *other->box;
            if (!box.meets(lower, near)) continue;
            const double apart = std::max(lower.x - box.x - box.width, box.x - lower.x - lower.width);
            box.y += std::min(1 - apart / near, 1.0) * (lower.y + lower.height - box.y);
        }
    }
}

} // namespace

std::vector<DELabelOffset> makeWay(const Objects& labels, sDEObject* view)
{
    std::vector<Text> names, numbers;
    for (size_t i = 0; i < labels.size(); ++i) {
        const bool isName = isNameLabel(labels[i]), isPutAside = isFixed(DEGetControllingRelation(labels[i]));
        if (!isA(labels[i], glabel) || (isName && isPutAside)) continue;
        const std::optional<LabelPlace> place = placeIn(view, labels[i]);
        if (place && isName) {
            sDEObject* named = labelledBy(labels[i]);
            const bool isAtArrow = isPoint(named) && hidesArrowhead(named, place->anchor, view);
            names.push_back({i, *place, !isPoint(named), {}, false, isAtArrow});
        } else if (place)
            numbers.push_back({i, *place, !isPutAside, {}, findsRoom(labels[i])});
    }
    lineUp(names, numbers, labels, sheetOf(view));
    pileUp(numbers, labels);
    std::vector<DELabelOffset> ways(labels.size());
    for (const std::vector<Text>& texts : {names, numbers})
        for (const Text& one : texts)
            if (one.box) ways[one.index] = {one.box->x - one.place.text.x, one.box->y - one.place.text.y};
    return ways;
}

DELabelOffset wayOf(sDEObject* label, sDEObject* view)
{
    Objects shown = objectsOn(view);
    std::erase_if(shown, [&](sDEObject* one) { return one != label && isLeftToOtherViews(one, view); });
    const auto own = std::ranges::find(shown, label);
    return own != shown.end() ? makeWay(shown, view)[own - shown.begin()] : DELabelOffset{};
}

} // namespace de
