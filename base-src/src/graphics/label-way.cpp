// Labels that come over each other in a view make way, so that each of them can be read.

#include "graphics/label-place.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

// One that may have to make way for others of its kind.
struct Text {
    size_t index;
    LabelPlace place;
    bool isLast;            // after all others
    std::optional<Box> box; // once it was measured
};

// Names that would cover each other stand side by side, in the order of their points and the nearest first. Each goes as
// little as it can; that of a line or plane makes way for those of points.
void lineUp(std::vector<Text>& names, const Objects& labels, const DEViewValues& sheet)
{
    constexpr double touch = 0.05, same_place = 0.05;
    constexpr int most = 30; // steps, each of which halves what is left
    std::ranges::stable_sort(names, {}, [](const Text& name) {
        return std::tuple(name.isLast, std::round(name.place.anchor.x / same_place), name.place.depth);
    });
    std::optional<Ruler> ruler;
    const auto moveTo = [&](Text& name, double x) {
        name.box->x = x;
        if (name.place.isWhole) name.box->moveTo(name.box->keptIn(sheet));
    };
    const auto boxOf = [&](Text& name) -> Box& {
        if (!ruler) ruler.emplace();
        if (!name.box) {
            name.box = ruler->boxOf(labels[name.index], name.place.text);
            moveTo(name, name.box->x);
        }
        return *name.box;
    };
    const auto part = [&](Text& left, Text& right) {
        // Measuring takes longer than the rest.
        if (std::fabs(left.place.text.y - right.place.text.y) > letter_height) return false;
        const Box one = boxOf(left), other = boxOf(right);
        if (!one.meets(other, -touch)) return false;
        const double way = one.x + one.width - other.x, share = left.isLast == right.isLast ? 0.5 : 0;
        moveTo(left, one.x - share * way);
        moveTo(right, other.x + (1 - share) * way);
        return true;
    };
    bool isCrowded = names.size() > 1;
    for (int step = 0; isCrowded && step < most; ++step) {
        isCrowded = false;
        for (auto right = names.begin(); right != names.end(); ++right)
            for (auto left = names.begin(); left != right; ++left) isCrowded |= part(*left, *right);
    }
}

// Numbers that come over each other when the figure is dragged or turned make way upwards, which keeps them at their
// own objects. What was put aside stays, then the lower one, and of two that are level the left one. The other one
// rises while they come near each other, so that it doesn't leap.
void pileUp(std::vector<Text>& numbers, const Objects& labels)
{
    constexpr double near = 0.15, level = 0.1 /* a slope */, leading = 0.15;
    if (numbers.size() < 2) return;
    std::ranges::stable_sort(numbers, {}, [](const Text& one) {
        return std::pair(one.isLast, one.place.text.y + level * one.place.text.x);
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
        if (place && isName)
            names.push_back({i, *place, !isPoint(labelledBy(labels[i])), {}});
        else if (place)
            numbers.push_back({i, *place, !isPutAside, {}});
    }
    lineUp(names, labels, sheetOf(view));
    pileUp(numbers, labels);
    std::vector<DELabelOffset> ways(labels.size());
    for (const std::vector<Text>& texts : {names, numbers})
        for (const auto& [index, place, isLast, box] : texts)
            if (box) ways[index] = {box->x - place.text.x, box->y - place.text.y};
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
