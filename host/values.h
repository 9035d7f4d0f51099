// The objects of a document as lines of text, and changes that somebody types.
#pragma once

#include <string>
#include <string_view>

struct sDEObject;

// "real width = 3 cm": the object's class, its name, and what it shows to a user, if anything.
std::wstring describe(sDEObject* object);

// Carries out "width=4" (the object's stored value) or "A.x=4" (what one types where a value is shown). Answers an
// empty text, or what was wrong.
std::wstring change(sDEObject* document, std::wstring_view assignment);
