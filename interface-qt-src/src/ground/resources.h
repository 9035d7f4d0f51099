// What the application object holds for the front end, found by name: texts, pictures, cursors and lists of choices.
#pragma once

#include "conversions.h"

#include <QCursor>
#include <QIcon>
#include <QList>

namespace deqt {

// From then on texts and pictures are this object's, and so are the texts of Qt's own widgets. Doing it again takes up
// a new language: every widget gets QEvent::LanguageChange.
DE_EXPORT void installAppResources(sDEObject* application);
DE_EXPORT void removeAppResources(sDEObject* application);
DE_EXPORT void clearResourceCache();

// The text of a key such as "ok_button_string", or the key itself when it has none. QObject::tr gives the same.
DE_EXPORT QString textNamed(const QString& key);
// The application's bitmap of that name, or else a picture in the folder "etc" of the application; null without either.
// A name never leads out of that folder.
DE_EXPORT QPixmap pictureNamed(const QString& name);
DE_EXPORT QIcon getIcon(sDEObject* bitmap);
DE_EXPORT QCursor getCursor(int kind, sDEObject* resources); // a DECursorTypes

// An entry of a menu that lists choices: "two_pages_layout_menu" stands for the value "two_pages_layout".
struct ChoiceItem {
    QString value, text;
    sDEObject* object; // the member named by the value; may be null
};
// With a class, only the choices whose object is of that class.
DE_EXPORT QList<ChoiceItem> getMenuChoiceItems(sDEObject* owner, const QString& menu, int classId = 0);
// The elements of an attribute that are of the class, in their order.
DE_EXPORT de::Objects elementsOf(sDEObject* object, int attribute, int classId);

} // namespace deqt
