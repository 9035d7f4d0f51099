// The rules by which a construction knows what its output lies on.
#pragma once

#include "frame/roles.h"

#include <array>
#include <span>

namespace de {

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

} // namespace de
