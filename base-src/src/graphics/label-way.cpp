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

// Texts that would cover each other stand in the order of their points, and the nearest first. At the right border of
// the view the row goes on to the left.
void lineUp(std::vector<Text>& names, const Objects& labels, const DEViewValues& sheet)
{
    constexpr double near = 0.5, touch = 0.05, same_place = 0.05;
    std::ranges::stable_sort(names, {}, [](const Text& name) {
        return std::tuple(name.isLast, std::round(name.place.anchor.x / same_place), name.place.depth);
    });
    std::optional<Ruler> ruler;
    const auto boxOf = [&](Text& name) -> Box& {
        if (!ruler) ruler.emplace();
        if (!name.box) {
            name.box = ruler->boxOf(labels[name.index], name.place.text);
            if (name.place.isWhole) name.box->moveTo(name.box->keptIn(sheet));
        }
        return *name.box;
    };
    for (auto name = names.begin(); name != names.end(); ++name) {
        const auto& [dot, text, isWhole, depth] = name->place;
        const auto covers = [&](Text& earlier) {
            const LabelPlace& other = earlier.place;
            return std::fabs(other.text.y - text.y) < letter_height && // measuring takes longer than the rest
                   std::hypot(other.anchor.x - dot.x, other.anchor.y - dot.y) < near &&
                   boxOf(*name).meets(boxOf(earlier), -touch);
        };
        const auto covering = [&] { return std::find_if(names.begin(), name, covers); };
        const std::optional<Box> alone = covering() != name ? name->box : std::nullopt;
        for (auto other = covering(); other != name; other = covering())
            name->box->x = other->box->x + other->box->width;
        if (!alone || !isWhole || name->box->isIn(sheet)) continue;
        name->box = alone;
        for (auto other = covering(); other != name; other = covering())
            name->box->x = other->box->x - name->box->width;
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
