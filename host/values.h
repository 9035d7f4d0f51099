// The objects of a document as lines of text, and changes that somebody types.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct sDEObject;

struct Line {
    sDEObject* object;
    std::wstring text;         // "point3 D = (4, 2, 1)"
    std::wstring construction; // "point_middle_of_two_points3 A B", empty for what nothing computes
};
std::vector<Line> describeMembers(sDEObject* owner);

// Carries out "width=4" (the object's stored value) or "A.x=4" (what one types where a value is shown). Answers an
// empty text, or what was wrong.
std::wstring change(sDEObject* document, std::wstring_view assignment);
