// Constructions: the relations that make a figure. A construction holds its inputs and its outputs as attributes and
// computes the outputs anew whenever an input changes. About a hundred classes do this; each is one row of a table, and
// a file in constructions/ holds a family of them:
//
//     const Construction lines[] = {
//         {.id = line_by_two_points3,
//          .key = "lbtp3", // the first part of its texts
//          .in = {{in_points, isA<point3>, 2}},
//          .out = {{out_line, line3}},
//          .compute = &MKFunctionTable::MKGetLineByTwoPoints3,
//          .tool = {.help = {"line_by_x", "and_x"}},
//          .on = {0, 1}, // the first and second input lie on the line
//          .belongs = {followsInputs<line3, plane3>},
//          .moves = {0, 1}},
//     };
//     int registerLineConstructions() { return registerConstructions(lines); }
//
// The family's registration function stands in the list in module.cpp. Inputs are counted from 0 in the order of `in`,
// each element of an attribute by itself; wherever a row says "input 2", it means this number.
//
// A class with data of its own, such as a stored position, adds the description of the class frame (zyvde-class.h):
//
//     struct Edge { int position = -1; };
//     registerConstruction(row, Class<Edge, Construction>{.stored = {{position, field<&Edge::position>}}});
//
// Whatever a row can't say, the class answers itself: `.messages` of the row, or of the class description, win over
// the frame's answers. Such a function may take the `const Construction&`, and call the frame's functions below.
//
// Tests pick, move and store constructions with tests/geometry3/construction_fixture.h.
#pragma once

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <memory>
#include <span>
#include <string_view>
#include <tuple>

namespace de {

struct Construction;

// ---------------------------------------------------------------------------------------------- inputs and outputs

// Whether a picked object can be this input.
using Takes = bool (*)(sDEObject* object);

template <int... classIds> bool isA(sDEObject* object)
{
    return object && (... || (DEIsA(object, classIds) > 0));
}
bool hasLine(sDEObject* object);   // a line, segment, ray or vector that has a direction
bool hasPlane(sDEObject* object);  // a plane, or a flat figure, which stands for its plane
bool isSegment(sDEObject* object); // a segment or vector that isn't reduced to a point
bool isFinite(sDEObject* object);  // a number, and not infinite or undefined
bool isConvex(sDEObject* object);  // contains every segment, triangle or hull between its points
bool hasConic(sDEObject* object);  // a conic, or an arc, which stands for its circle
inline bool isRound(const DESubconic3Info& conic)
{
    return conic.conicType == DECircle || conic.conicType == DECircularConic || conic.type == DECircleArc;
}
bool isCircle(sDEObject* object); // a circle or an arc of one
bool isWholeCircle(sDEObject* object);
bool isSphere(sDEObject* object);
bool isConvexSolid(sDEObject* object); // closed, as cuts and nets need it
inline bool isConvexSolid(const DEPolynet3Info& solid)
{
    return solid.type >= DETetrahedron && solid.type <= DEConvexPolynet;
}

struct Role {
    int attribute;
    Takes takes;
    int count = 1; // or `any`
    bool optional = false;
};

struct Result {
    int attribute;
    int classId; // of the objects that the tool creates
    int count = 1;
    int (*classFor)(sDEObject* input) = nullptr; // when it depends on the first input
    bool optional = false;                       // the relation also computes without it
};

// One element of an attribute, or all of them when the index is `any`.
struct Place {
    int attribute, index;
    bool optional = false;
};

// The input as it stands in the relation, followed through references. Null when it is missing, or undefined and
// `mustBeDefined`.
sDEObject* inputOf(sDEObject* relation, const Place& place, bool mustBeDefined = true);

// Whether a construction does without this input. Some documents keep its place with an empty element.
inline bool isLeftOut(sDEObject* relation, const Place& place)
{
    return place.optional && !DEGetAttributeElement(relation, place.attribute, 0);
}
// The elements that a place stands for: one, all of an attribute of any size, or none of one that was left out.
struct Elements {
    int first, end;
};
inline Elements elementsAt(sDEObject* relation, const Place& place)
{
    if (isLeftOut(relation, place)) return {0, 0};
    if (place.index != any) return {place.index, place.index + 1};
    return {0, DEGetAttributeSize(relation, place.attribute)};
}
// Calls `visit` for these elements as long as it answers 1. The result is its last answer, or -1 when an element is
// missing or undefined.
template <class Visit> int forInputsAt(sDEObject* relation, const Place& place, Visit visit)
{
    const auto [first, end] = elementsAt(relation, place);
    int answer = 1;
    for (int i = first; i < end && answer == 1; ++i) {
        sDEObject* input = inputOf(relation, {place.attribute, i});
        answer = input ? static_cast<int>(visit(input)) : -1;
    }
    return answer;
}

// ---------------------------------------------------------------------------------------------- computation

// What computes the outputs: a kernel function, or a lambda. Its arguments are the inputs in their order, then the
// outputs; their types tell what is needed:
//
//     sMKPoint3*, sMKLine3*, sMKPlane3*, sMKConic3*,    the kernel object: of an input for reading, of an output for
//     sMKVector3*, sMKReal*, sMKExpression* ...         writing. A line may be that of a segment, a plane that of a
//                                                       polygon; a number must be finite.
//     const DESubline3Info& (or another info record)    all that an input says of itself
//     DESubline3Info&                                   an output's record; what the computation changed is sent back
//     Number&                                           an output that is a number with units and a state
//     Optional<sMKPoint3>                               an optional input, null when it was left out
//     std::span<sMKPoint3*>                             all elements of an attribute
//     sDEObject*                                        the object itself
//
// Anywhere among them may stand:
//
//     Point3&, Plane3& ...   a working value, which the relation keeps so that a drag allocates nothing; a class with
//                            data of its own keeps it there instead. Types of your own say that they are meant so with
//                            isWorkingValue.
//     const Run&             tells the relation
//     Defined&               tells which of several outputs are defined; all are, unless the computation says otherwise
//     Rep&                   the data of the class
//
// The computation answers as the kernel does: more than 0 when it succeeded. It runs only when all inputs are there,
// defined and suitable; otherwise the outputs are undefined. It is on the road of every drag: no text, no look-up by
// name, no allocation.
struct Number {
    sMKReal* value;
    MKUnits units{};
    int state = DERealFinite;
};

template <class Raw> struct Optional {
    Raw* handle = nullptr;
    operator Raw*() const { return handle; }
};

template <class T> inline constexpr bool isWorkingValue = false;
template <class Raw> inline constexpr bool isWorkingValue<Owned<Raw>> = true;

inline constexpr int max_outputs = 2;
struct Defined {
    bool output[max_outputs] = {true, true};
};

// One run of a computation: hands out the objects that its arguments stand for.
class Run {
  public:
    Run(const Construction& construction, sDEObject* relation, sDEObject* const* outputs);

    const Construction& construction;
    sDEObject* const relation;
    Defined defined;

    struct Taken {
        sDEObject* object; // null for a missing or undefined input
        bool toFill;       // an output
    };
    Taken take();
    // The number of elements, also when they are more; -1 when the relation has too few.
    int takeAll(sDEObject** objects, int capacity);
    bool wasLeftOut() const { return isLeftOut(relation, next_[-1]); }

  private:
    const Place *next_, *firstOutput_, *end_;
    sDEObject* const* outputs_;
};

namespace arguments {

struct None {};

// The kernel object behind an object; null when it has none.
template <class Raw> Raw* handleOf(sDEObject* object, bool toFill);

template <class Info> struct InfoMessages;
#define DE_INFO_MESSAGES(Info, read, write)                                                                            \
    template <> struct InfoMessages<Info> {                                                                            \
        static constexpr int get = names::read, set = names::write;                                                    \
    };
DE_INFO_MESSAGES(DESubline3Info, get_subline3_info, set_subline3_info)
DE_INFO_MESSAGES(DESubplane3Info, get_subplane3_info, set_subplane3_info)
DE_INFO_MESSAGES(DEConic3Info, get_conic3_info, set_conic3_info)
DE_INFO_MESSAGES(DESubconic3Info, get_subconic3_info, set_subconic3_info)
DE_INFO_MESSAGES(DEQuadric3Info, get_quadric3_info, set_quadric3_info)
DE_INFO_MESSAGES(DEPolynet3Info, get_polynet3_info, set_polynet3_info)
DE_INFO_MESSAGES(DEVector3Info, get_vector3_info, set_vector3_type)
DE_INFO_MESSAGES(DEAngleMark3Info, get_angle_mark3_info, set_angle_mark3_info)
DE_INFO_MESSAGES(DEDistanceMark3Info, get_distance_mark3_info, set_distance_mark3_info)
#undef DE_INFO_MESSAGES
template <class T>
concept IsInfo = requires
{
    InfoMessages<T>::get;
};

bool readInfo(const Run::Taken& from, int message, void* info);
bool writeInfo(sDEObject* output, int message, void* info);
bool readNumber(const Run::Taken& from, Number& number);
bool writeNumber(sDEObject* output, Number& number, bool succeeded);

// How an argument gets its value before the computation, and what becomes of it afterwards.
template <class T> struct Argument;

template <class Raw> struct Argument<Raw*> {
    using Kept = None;
    Raw* handle = nullptr;
    bool take(Run& run, Kept&)
    {
        const auto [object, toFill] = run.take();
        handle = object ? handleOf<Raw>(object, toFill) : nullptr;
        return handle;
    }
    Raw* get() { return handle; }
    bool give(bool) { return true; }
};

template <> struct Argument<sDEObject*> {
    using Kept = None;
    sDEObject* object = nullptr;
    bool take(Run& run, Kept&)
    {
        object = run.take().object;
        return object;
    }
    sDEObject* get() { return object; }
    bool give(bool) { return true; }
};

template <class Raw> struct Argument<Optional<Raw>> {
    using Kept = None;
    Optional<Raw> value;
    bool take(Run& run, Kept&)
    {
        sDEObject* object = run.take().object;
        if (!object) return run.wasLeftOut();
        if constexpr (std::is_same_v<Raw, sDEObject>)
            value.handle = object;
        else
            value.handle = handleOf<Raw>(object, false);
        return value.handle;
    }
    Optional<Raw> get() { return value; }
    bool give(bool) { return true; }
};

template <class Element> struct Argument<std::span<Element*>> {
    using Kept = std::vector<Element*>; // grows once to what the relation needs
    std::span<Element*> elements;
    bool take(Run& run, Kept& kept)
    {
        std::array<sDEObject*, 16> few;
        std::vector<sDEObject*> many;
        std::span<sDEObject*> objects(few);
        const Run before = run;
        const int count = run.takeAll(few.data(), static_cast<int>(few.size()));
        if (count > static_cast<int>(few.size())) {
            many.resize(count);
            objects = many;
            Run again = before;
            again.takeAll(many.data(), count);
        }
        kept.clear();
        if (count < 0) return false;
        for (sDEObject* object : objects.first(count)) {
            Element* element = nullptr;
            if constexpr (std::is_same_v<Element, sDEObject>)
                element = object;
            else if (object)
                element = handleOf<Element>(object, false);
            if (!element) return false;
            kept.push_back(element);
        }
        elements = kept;
        return true;
    }
    std::span<Element*> get() { return elements; }
    bool give(bool) { return true; }
};

template <IsInfo Info> struct Argument<const Info&> {
    using Kept = None;
    Info info{};
    bool take(Run& run, Kept&) { return readInfo(run.take(), InfoMessages<Info>::get, &info); }
    const Info& get() { return info; }
    bool give(bool) { return true; }
};

template <IsInfo Info> struct Argument<Info&> {
    using Kept = None;
    Info info{};
    sDEObject* output = nullptr;
    bool take(Run& run, Kept&)
    {
        const Run::Taken taken = run.take();
        output = taken.object;
        return output ? readInfo(taken, InfoMessages<Info>::get, &info) : run.wasLeftOut();
    }
    Info& get() { return info; }
    bool give(bool succeeded)
    {
        if (!succeeded || !output) return true;
        if constexpr (std::is_same_v<Info, DEVector3Info>)
            return writeInfo(output, InfoMessages<Info>::set, &info.type);
        else
            return writeInfo(output, InfoMessages<Info>::set, &info);
    }
};

template <> struct Argument<Number&> {
    using Kept = None;
    Number number{};
    sDEObject* output = nullptr;
    bool take(Run& run, Kept&)
    {
        const Run::Taken taken = run.take();
        output = taken.object;
        return readNumber(taken, number);
    }
    Number& get() { return number; }
    bool give(bool succeeded) { return writeNumber(output, number, succeeded); }
};

template <> struct Argument<const Number&> : Argument<Number&> {
    bool give(bool) { return true; }
};

template <class Value>
requires isWorkingValue<Value>
struct Argument<Value&> {
    using Kept = Value;
    Value* value = nullptr;
    bool take(Run&, Kept& kept)
    {
        value = &kept;
        return true;
    }
    Value& get() { return *value; }
    bool give(bool) { return true; }
};

template <> struct Argument<Defined&> {
    using Kept = None;
    Defined* defined = nullptr;
    bool take(Run& run, Kept&)
    {
        defined = &run.defined;
        return true;
    }
    Defined& get() { return *defined; }
    bool give(bool) { return true; }
};

template <> struct Argument<const Run&> {
    using Kept = None;
    const Run* value = nullptr;
    bool take(Run& run, Kept&)
    {
        value = &run;
        return true;
    }
    const Run& get() { return *value; }
    bool give(bool) { return true; }
};

int classOf(const Run& run);

// Anything else is the data of the class.
template <class Rep> struct Argument<Rep&> {
    using Kept = None;
    std::remove_const_t<Rep>* rep = nullptr;
    bool take(Run& run, Kept&)
    {
        rep = repOf<std::remove_const_t<Rep>>(run.relation, classOf(run));
        return rep;
    }
    Rep& get() { return *rep; }
    bool give(bool) { return true; }
};

// Tells the types of class data apart, so that a computation can't be registered for another class's data.
template <class Rep> inline constexpr char rep_type = 0;

} // namespace arguments

class Compute {
  public:
    Compute() = default;

    template <class Answer, class... A> Compute(Answer (*MKFunctionTable::*entry)(A...))
    {
        set<A...>([](std::uintptr_t payload, Run& run, void* kept) {
            const auto function = mk().*std::bit_cast<Answer (*MKFunctionTable::*)(A...)>(payload);
            return run_<A...>(function, run, kept);
        });
        payload_ = std::bit_cast<std::uintptr_t>(entry);
    }
    template <class Answer, class... A> Compute(Answer (*function)(A...))
    {
        set<A...>([](std::uintptr_t payload, Run& run, void* kept) {
            return run_<A...>(reinterpret_cast<Answer (*)(A...)>(payload), run, kept);
        });
        payload_ = reinterpret_cast<std::uintptr_t>(function);
    }
    template <class Lambda>
    requires requires { &Lambda::operator(); }
    Compute(Lambda) { setLambda<Lambda>(&Lambda::operator()); }

    explicit operator bool() const { return call_; }
    // True when it succeeded; `run.defined` then tells which outputs are defined.
    bool operator()(Run& run) const
    {
        return call_(payload_, run, kept.size ? DEGetRep(run.relation, arguments::classOf(run)) : nullptr);
    }

    ClassDescription::Data kept; // the working values
    const void* repType = nullptr;

  private:
    using Call = bool (*)(std::uintptr_t payload, Run& run, void* kept);

    // As the class frame lays out an object's data.
    template <class... A> struct Kept {
        std::uint64_t alive;
        std::tuple<typename arguments::Argument<A>::Kept...> values;
    };

    template <class... A, class Function> static bool run_(Function function, Run& run, void* data)
    {
        using Values = std::tuple<typename arguments::Argument<A>::Kept...>;
        [[maybe_unused]] Values none;
        Values* kept = &none;
        if constexpr (keeps<A...>) {
            auto* own = static_cast<Kept<A...>*>(data);
            if (!own || !own->alive) return false;
            kept = &own->values;
        }
        return [&]<std::size_t... I>(std::index_sequence<I...>)
        {
            std::tuple<arguments::Argument<A>...> all;
            // All of them, also after one is missing: an output hears of the failure too.
            bool succeeded = true;
            ((succeeded = std::get<I>(all).take(run, std::get<I>(*kept)) && succeeded), ...);
            succeeded = succeeded && function(std::get<I>(all).get()...) > 0;
            ((succeeded = std::get<I>(all).give(succeeded) && succeeded), ...);
            return succeeded;
        }
        (std::index_sequence_for<A...>());
    }

    template <class... A>
    static constexpr bool keeps = (... || !std::is_same_v<typename arguments::Argument<A>::Kept, arguments::None>);

    template <class T> void noteRep()
    {
        if constexpr (requires(arguments::Argument<T> argument) { argument.rep; })
            repType = &arguments::rep_type<std::remove_cvref_t<T>>;
    }
    template <class... A> void set(Call call)
    {
        call_ = call;
        (noteRep<A>(), ...);
        if constexpr (keeps<A...>) {
            using Values = decltype(Kept<A...>::values);
            kept = {sizeof(Values), [](void* at) { new (at) Values(); },
                    [](void* at) { static_cast<Values*>(at)->~Values(); }, [](void*, const void*) {}};
        }
    }
    template <class Lambda, class Answer, class... A> void setLambda(Answer (Lambda::*)(A...) const)
    {
        set<A...>([](std::uintptr_t, Run& run, void* data) { return run_<A...>(Lambda{}, run, data); });
    }

    Call call_ = nullptr;
    std::uintptr_t payload_ = 0;
};

// ---------------------------------------------------------------------------------------------- the tool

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

    int (*check)(const Picks& picks) = nullptr;             // 1 accepts, 0 refuses, -1 fails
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

// ---------------------------------------------------------------------------------------------- what is known

// Does the output of a relation lie on an object? A rule answers 1 when it knows so from the constructions; 0 leaves
// the answer to the next rule, -1 is a failure. Answers are remembered until a construction changes, so that one which
// also depends on the places, shapes or types of things must say so with answerDependsOnPlaces().
void answerDependsOnPlaces();
struct Question {
    const Construction& construction;
    sDEObject* relation;
    sDEObject* object;

    sDEObject* input(int place) const; // must be defined
    sDEObject* output() const;
};
using Rule = int (*)(const Question& question);

// For some objects only: `about<isA<line3, plane3>, liesOn<0>>`.
template <Takes these, Rule rule> int about(const Question& question)
{
    return these(question.object) ? rule(question) : 0;
}
// On whatever all inputs are known to lie on: because everything there knows of them, or because each says so itself.
int allInputsLieOn(const Question& question);
int allInputsBelong(const Question& question);
template <int... classIds> int followsInputs(const Question& question)
{
    return about<isA<classIds...>, allInputsLieOn>(question);
}
// On each of these inputs, and on whatever one of them lies on. Without numbers: on every input.
int liesOnInput(const Question& question, std::span<const int> places);
template <int... places> int liesOn(const Question& question)
{
    constexpr std::array<int, sizeof...(places)> all{places...};
    return liesOnInput(question, all);
}
// Whether one of two objects was built parallel to the other: by a relation of the class whose input `direction` it is.
template <int relationClass, int direction> bool areBuiltParallel(sDEObject* a, sDEObject* b)
{
    const auto isBuiltOn = [](sDEObject* built, sDEObject* on) {
        sDEObject* relation = DEGetControllingRelation(built);
        return isA<relationClass>(relation) && inputOf(relation, {direction, 0}) == on;
    };
    return a == b || isBuiltOn(a, b) || isBuiltOn(b, a);
}
// On the output of another relation of the class with the same inputs.
int sameInputs(const Question& question);
int sameInputsInAnyOrder(const Question& question); // those of one attribute may change places
// The same with equal data of the class, which tells the elements of one object apart.
template <class Rep> int sameInputsAndData(const Question& question);
// On an object that lies on both of two inputs, of which there can be only one.
int isOnBoth(const Question& question, int a, int b);
template <int a, int b> int commonObject(const Question& question)
{
    return isOnBoth(question, a, b);
}

// On an object that lies on all inputs too, of which there can be only one.
int alsoLiesOnInputs(const Question& question);

// What limits a drag of the output when its inputs can't follow every move.
using Limit = int (*)(sDEObject* relation, DEQueryFreeTranslate* record);
template <int attribute> int alongLine(sDEObject* relation, DEQueryFreeTranslate* record)
{
    return getLineTranslationConstraint(inputOf(relation, {attribute, 0}), nullptr, record);
}
template <int attribute> int alongNormal(sDEObject* relation, DEQueryFreeTranslate* record)
{
    return getNormalToPlaneTranslationConstraint(inputOf(relation, {attribute, 0}), record);
}
template <int attribute> int inPlane(sDEObject* relation, DEQueryFreeTranslate* record)
{
    return getPlaneTranslationConstraint(inputOf(relation, {attribute, 0}), nullptr, record);
}

// ---------------------------------------------------------------------------------------------- the table

struct Construction {
    int id = 0;
    std::string_view key = {};
    std::vector<Role> in = {};
    std::vector<Result> out = {};
    Compute compute = {};
    Tool tool = {};

    // Inputs that lie on the output, and with them everything that lies on them. `common_objects` in their place: what
    // lies on both of the first two inputs.
    std::vector<int> on = {};
    std::vector<Rule> belongs = {};
    std::vector<int> moves = {}; // inputs that a drag of the output moves: points, and what moves other inputs
    Limit limit = nullptr;

    // The description is <description>_description_string with all inputs as arguments or, where there may be any
    // number of them, with this number and a list to open.
    std::string_view description = {}; // when it isn't `key`
    int described = any;               // how many inputs it tells, the first ones; the rest isn't picked by the user
    const wchar_t* type = nullptr;     // what a text calls the number that is the first output
    bool implicit = false;             // also made for picked places, which have descriptions of their own

    std::vector<Answer<NoRep, Construction>> messages = {};

    // Filled by the frame: the inputs, then the outputs.
    std::vector<Place> places = {};
    int inputs = 0;
    std::span<const Place> inputPlaces() const { return {places.data(), static_cast<std::size_t>(inputs)}; }
    std::span<const Place> describedPlaces() const
    {
        return inputPlaces().first(static_cast<std::size_t>(described == any ? inputs : described));
    }
    std::span<const Place> outputPlaces() const { return std::span(places).subspan(inputs); }
};
inline constexpr int common_objects = -1;

// ---------------------------------------------------------------------------------------------- elements of one object

template <class Rep> int sameInputsAndData(const Question& question)
{
    if (const int answer = sameInputs(question); answer <= 0) return answer;
    const int classId = question.construction.id;
    const Rep* own = repOf<Rep>(question.relation, classId);
    const Rep* other = repOf<Rep>(DEGetControllingRelation(question.object), classId);
    return own && other ? *own == *other : -1;
}

// Answers are_outputs_equal: two outputs of different relations that stand for the same thing.
struct TwoOutputs {
    sDEObject *first, *second;
};
template <class Rep> int areSame(const Construction& construction, const TwoOutputs& outputs)
{
    sDEObject* relation = DEGetControllingRelation(outputs.first);
    if (!relation || !outputs.second || DEIsA(relation, construction.id) <= 0) return 0;
    return std::max(sameInputsAndData<Rep>({construction, relation, outputs.second}), 0);
}

// ---------------------------------------------------------------------------------------------- the frame's answers

int operateConstruction(sDEObject* relation, const Construction& construction);
int takePicks(sDEObject* prototype, const Construction& construction, DEProcessConstructorInput& input);
int describeConstruction(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request);
// The facet "desc" with the text of another key, and numbers as arguments after the inputs; `passOn` for other facets.
int describe(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request,
             std::string_view key, std::initializer_list<int> numbers = {});

// Whether a point lies on a line, plane or conic, or a line on a plane, by its construction or by its place.
bool isFoundOn(sDEObject* object, sDEObject* support);
// The same by its construction alone: 1, 0, or -1 on failure.
int isKnownOn(sDEObject* object, sDEObject* support);
// Answers get_objects_on: one input, when it is known to lie on another.
template <int point, int support>
int listInputOn(sDEObject* relation, const Construction& construction, sDEObjectStream& stream)
{
    sDEObject* lying = inputOf(relation, construction.places[point]);
    sDEObject* under = inputOf(relation, construction.places[support]);
    if (!lying || !under) return -1;
    const int known = isKnownOn(lying, under);
    if (known > 0) stream.process(stream.context, lying);
    return std::min(known, 0);
}
// The owner's planes on which all objects are known to lie, oldest first, and those of which it can't be said yet.
std::vector<sDEObject*> planesAround(const std::vector<sDEObject*>& objects, sDEObject* owner,
                                     std::vector<sDEObject*>& uncertain);
// The first of the objects that are known to lie on both.
sDEObject* firstCommonObject(sDEObject* a, sDEObject* b);

// Everything that moves when an object does, and the object itself.
class Followers {
  public:
    explicit Followers(sDEObject* object) : set_(DECreateObjectSet(), DEDestroyObjectSet)
    {
        DEInsertObjectInSet(set_.get(), object);
        DEExtendSetToOutputs(set_.get());
    }
    bool contain(sDEObject* object) const { return object && DEIsObjectInSet(set_.get(), object) > 0; }
    std::vector<sDEObject*> all() const
    {
        std::vector<sDEObject*> objects;
        DEGetObjectsInSet(set_.get(), DEObjectStreamToVector(objects));
        return objects;
    }

  private:
    std::unique_ptr<sDEObjectSet, int (*)(sDEObjectSet*)> set_;
};

// Whether two entries are different things: not one object, one element of an object, or points at the same place.
bool areDistinct(sDEObject* a, sDEObject* b);

// The string id of <key>_<text>_string; 0 when no language has it.
int textId(std::string_view key, std::string_view text);

// Creates a relation of a class and its outputs in the owner: the relation first, then the outputs. Empty when the
// owner refuses them. Inputs are in the order of the class's row; a null leaves its attribute out, and an attribute of
// any size takes those that the others leave.
std::vector<sDEObject*> construct(int relationClass, sDEObject* owner, std::span<sDEObject* const> inputs);
// Hands the objects on, if anybody listens.
void pass(sDEObjectStream* stream, std::span<sDEObject* const> objects);

// ---------------------------------------------------------------------------------------------- registration

// Completes the description of the class and registers it: 1, or 0 on failure.
const Construction& keepConstruction(const Construction& row);
const std::vector<Answer<NoRep, Construction>>& constructionAnswers();
std::vector<Attribute> attributesOf(const Construction& row);

template <class Rep = NoRep>
int registerConstruction(const Construction& row, const Class<Rep, Construction>& own = {.id = 0})
{
    const Construction& kept = keepConstruction(row);
    ClassDescription description = describeClass(own);
    description.id = row.id;
    description.family = &kept;
    description.attributes = attributesOf(row);
    std::vector<ClassDescription::AnswerTo> answers;
    for (const auto& common : constructionAnswers()) answers.push_back(common.answer);
    for (const auto& special : row.messages) answers.push_back(special.answer);
    answers.insert(answers.end(), description.messages.begin(), description.messages.end());
    description.messages = std::move(answers);

    const void* repType = std::is_same_v<Rep, NoRep> ? nullptr : &arguments::rep_type<Rep>;
    if (row.compute.repType && row.compute.repType != repType) return 0;
    if (row.compute.kept.size) {
        if (description.data.size) return 0; // working values then belong into the class's own data
        description.data = row.compute.kept;
    }
    return registerClass(std::move(description));
}

int registerConstructions(std::span<const Construction> rows);

} // namespace de
