// Rich text as strings: single elements, labels and formulas. Nothing here lays anything out.
//
// Besides a part of HTML, markup knows these elements:
//   zvobject   a live item: shows the facet `facet` of the object `index` in the owner's in_objects
//   zvanchor   a part of a value that can be picked, and edited with edit=1: the text `typed`, or what the part shows
//   zvsex      a formula, whose characters get the classes zvsnum, zvsvar, zvsnor and zvsexp
//   zvsind     an index
//   zvsli      an entry of a list that brings its own bullet
//   zvso       the mention of an object; `id` is the object's number x 256 + the first letter of a facet
//   zvsl       stands behind each character that started a line when the text was last edited
//   button     as the value of a live item: the picture `src` on a button
#pragma once

#include "zyvde.h"

#include <QMap>
#include <QString>

#include <functional>
#include <optional>

namespace deqt {

using Attributes = QMap<QString, QString>;

struct Element {
    Attributes attributes;
    QString content;
    qsizetype end = 0; // of the last character of the closing tag
};

DE_EXPORT QString buildTag(const QString& name, const Attributes& attributes, const QString& content);
// The element that starts here. It needs its closing tag, and a value for every attribute.
DE_EXPORT std::optional<Element> resolveTag(const QString& text, qsizetype position);
std::optional<int> numberIn(const Attributes& attributes, const QString& name);

// Puts what the function answers in place of each live item; no answer leaves the item as it stands. False at an item
// that can't be read, from which on nothing changes.
bool replaceLiveItems(QString& markup, const std::function<std::optional<QString>(Element&)>& replacement);

// Plain text from elsewhere as the characters of one paragraph.
DE_EXPORT QString withLineSeparators(QString text);

// A label is a name, in which digits behind letters are indices, and a tail that starts with its first live item.
QString labelTail(const QString& label);
DE_EXPORT QString labelMarkup(const QString& label);
DE_EXPORT QString labelName(const QString& markup);
// The name with the sign that has joined it to a number or equation, as somebody would type both: "a = ", "E: ".
QString labelCaption(const QString& markup);

// A formula as it is typed: the letters behind "a_" are an index, and the underscore is not shown.
DE_EXPORT QString typedFormulaMarkup(const QString& formula);
DE_EXPORT int shownPosition(const QString& formula, int typedPosition);
DE_EXPORT int typedPosition(const QString& formula, int shownPosition);

// Hands over a formula in pieces, each with the element of its class: 2*x^2 is a number, a dot, a variable, an
// exponent.
void splitExpression(QStringView formula, const std::function<void(const QString& element, const QString& text)>& take);
// Marks up the classes of a formula. Tags and entities in it stay.
DE_EXPORT QString beautifyExpression(const QString& expression);

} // namespace deqt
