// How the user picks the inputs of a construction.
#pragma once

#include "frame/roles.h"

#include <initializer_list>
#include <span>
#include <string_view>

namespace de {

// What the user has picked so far for a construction, the newest entry last.
struct Picks {
    const Construction& construction;
    DEProcessConstructorInput& input;
    sDEObject* prototype;     // the tool's own relation of the class, which may carry data for the new ones
    std::vector<int> entries; // for each input the entry that it takes, or -1
    int newest = -1;          // the input that takes the newest entry

    int count() const { return input.count; }
    bool hovers() const { return input.hover; }
    bool holds(DEModifier key) const { return input.event && (input.event->modifiers & key); }

    sDEObject* picked(int place) const { return entries[place] < 0 ? nullptr : input.objects[entries[place]]; }
    sDEObject* operator[](int place) const { return DEDereference(picked(place)); } // what the entry stands for

    // All that lies below the pointer, the nearest first.
    std::vector<sDEObject*> below() const;

    // The answer of a check that tells the user why: in the text <reason>_refusal_string.
    int refuse(std::string_view reason) const;

    // Shows another construction, built on these objects, until the pointer moves on.
    void preview(int relationClass, std::initializer_list<sDEObject*> inputs) const;
};

// For a preview: what the first two points give, while the third is missing.
template <int relationClass> void showFirstTwo(const Picks& picks)
{
    if (picks.count() == 2 && picks.hovers()) picks.preview(relationClass, {picks.picked(0), picks.picked(1)});
}

// The steps of the tool, for which a row with `help` is enough. An entry is accepted when an input takes it, when it
// isn't a point or element that was picked already, and when `check` agrees; the construction is complete when all
// inputs are filled. Then the relation and its outputs are created.
struct Tool {
    // Texts for the next step, by input: "line_by_x" stands for <key>_line_by_x_string. With `then`, the inputs may be
    // picked in any order: the first entry shows its input's text of `help`, later ones that of `then`. An input
    // without a text can't be picked at that time.
    std::vector<std::string_view> help = {};
    std::vector<std::string_view> then = {};
    // The inputs in the order in which they are picked or, in any order, in which each tries to take an entry. The
    // texts follow this order.
    std::vector<int> order = {};
    bool repeats = false; // the same point may be picked twice

    int (*check)(const Picks& picks) = nullptr;             // 1 accepts, 0 refuses, -1 fails; or `refuse`
    std::string_view apart = {}; // why the inputs are refused when nothing comes of them
    std::string_view (*text)(const Picks& picks) = nullptr; // in place of `help` and `then`, unless it is empty
    // Whether the entry may become this input now, beyond what the input takes.
    bool (*fits)(const Picks& picks, int place, sDEObject* entry) = nullptr;
    bool (*complete)(const Picks& picks) = nullptr; // when not all inputs are needed
    void (*preview)(const Picks& picks) = nullptr;
    // After the objects were created, before the tool computes them: sets the relation's own data, for example. It may
    // create more objects, and pass them on as the tool does.
    void (*created)(const Picks& picks, std::span<sDEObject* const> objects) = nullptr;

    // A construction of `any` number of inputs shows its result as soon as there are enough of them, and ends with an
    // entry that was picked before or with the Return key. `help` holds the texts for the first entry, for more and for
    // the end.
    int least = 0;                               // how many corners it needs
    int (*corners)(sDEObject* picked) = nullptr; // when an entry has more than one; 0 refuses it, -1 fails

    // When the first output is a number: the label that shows it has the text <label>_label_string.
    std::string_view label = {};
    enum {
        Mark,
        Input,
        View
    } labelled = Mark; // beside the second output, beside the first input, or where one clicked

    static constexpr int picking = DE_ACCEPT_POINTER | DE_ACCEPT_FREE_POINT | DE_ACCEPT_IMPLICIT_A |
                                   DE_ACCEPT_IMPLICIT_B | DE_ACCEPT_PICKED_OBJECT;
    int events = picking; // only asked of rows with `help`, or with a value of their own
};

} // namespace de
