/*
 * Texts, pictures, cursors and lists of choices are looked up here by member name, the first two
 * in one application object that is installed at run time. The translator serves both Qt's own
 * widgets, through a table of keys, and calls of tr with a key. Pictures, icons and cursors are
 * kept in caches once they are made. Installing or removing an object empties these caches, so
 * that nothing drawn for one object is shown for the next.
 */
#include "resources.h"

#include <QGuiApplication>
#include <QHash>
#include <QPointer>
#include <QTranslator>

#include <cstring>

namespace deqt {

namespace {

// ---------------------------------------------------------------------------------------------- texts

// The texts of Qt's own widgets, and the keys under which the application has them.
const struct {
    // A row counts only if context and source both match, since one source can have two keys:
    // "&Size" is fd_size_string in the font dialog but system_size_menu_string in a subwindow.
    const char *context, *source, *key;
} qtTranslations[] = {
    {"QFontDialog", "&Font", "fd_font_string"},
    {"QFontDialog", "Font st&yle", "fd_font_style_string"},
    {"QFontDialog", "&Size", "fd_size_string"},
    {"QFontDialog", "Effects", "fd_effects_string"},
    {"QFontDialog", "Sample", "fd_sample_string"},
    {"QFontDialog", "Select Font", "fd_caption_string"},
    {"QFontDialog", "Stri&keout", "fd_strikeout_string"},
    {"QFontDialog", "&Underline", "fd_underline_string"},
    {"QPlatformTheme", "OK", "ok_button_string"},
    {"QPlatformTheme", "Apply", "apply_button_string"},
    {"QPlatformTheme", "Cancel", "cancel_button_string"},
    {"QPlatformTheme", "Close", "close_button_string"},
    {"QPlatformTheme", "&Yes", "yes_button_string"},
    {"QPlatformTheme", "&No", "no_button_string"},
    {"QMdiSubWindow", "&Restore", "system_restore_menu_string"},
    {"QMdiSubWindow", "&Move", "system_move_menu_string"},
    {"QMdiSubWindow", "&Size", "system_size_menu_string"},
    {"QMdiSubWindow", "Mi&nimize", "system_minimize_menu_string"},
    {"QMdiSubWindow", "Ma&ximize", "system_maximize_menu_string"},
    {"QMdiSubWindow", "&Close", "system_close_menu_string"},
    {"QMdiSubWindow", "Menu", "system_menu_menu_string"},
    {"QMdiSubWindow", "Restore", "system_restore_menu_string"},
    {"QMdiSubWindow", "Restore Down", "system_restore_down_menu_string"},
    {"QMdiSubWindow", "Minimize", "system_minimize_menu_string"},
    {"QMdiSubWindow", "Maximize", "system_maximize_menu_string"},
    {"QMdiSubWindow", "Close", "system_close_menu_string"},
    {"QLineEdit", "&Undo", "edit_undo_menu_string"},
    {"QLineEdit", "&Redo", "edit_redo_menu_string"},
    {"QLineEdit", "Cu&t", "edit_cut_menu_string"},
    {"QLineEdit", "&Copy", "edit_copy_menu_string"},
    {"QLineEdit", "&Paste", "edit_paste_menu_string"},
    {"QLineEdit", "Delete", "te_clear_menu_string"},
    {"QLineEdit", "Select All", "select_all_menu_string"},
    {"QShortcut", "Space", "key_space_string"},
    {"QShortcut", "Esc", "key_escape_string"},
    {"QShortcut", "Backspace", "key_backspace_string"},
    {"QShortcut", "Del", "key_delete_string"},
    {"QShortcut", "Return", "key_return_string"},
};

// Not owned. It is null before the first installation and after removal.
sDEObject* application = nullptr;

// The result is null, never just empty, when the member is absent, of another class or without
// text. Callers and Qt tell a missing text by isNull().
QString textOrNothing(const QString& key)
{
    sDEObject* string = memberNamed(application, key);
    const QString text = de::isA(string, names::string) ? stringValue(string) : QString();
    return text.isEmpty() ? QString() : text;
}

class ZYVTranslator : public QTranslator {
  public:
    using QTranslator::QTranslator;
    // The base class counts as empty until a file is loaded, and Qt sends no LanguageChange when
    // it installs an empty translator.
    bool isEmpty() const override { return false; }

    // A null text leaves the source as it is.
    QString translate(const char* context, const char* source, const char*, int) const override
    {
        if (!context || !source) return {};
        if (!std::strcmp(context, "QWidgetTextControl")) context = "QLineEdit"; // both have the same menu
        // A matching row ends the search even if the application lacks that text; Qt then shows
        // its own source text.
        for (const auto& row : qtTranslations)
            if (!std::strcmp(source, row.source) && !std::strcmp(context, row.context)) return textOrNothing(row.key);
        // With no row, the source itself is taken as a key, whatever the context. This is how
        // tr("ok_button_string") finds its text.
        return textOrNothing(source);
    }
};

// The translator is a child of qApp and may go with it. The pointer is then null, and deleting it
// again does nothing.
QPointer<ZYVTranslator> translator;

// ---------------------------------------------------------------------------------------------- pictures

// Menus, tool bars and every move of the pointer ask for the same few again and again.
QHash<QString, QPixmap> pictures;
// By the ID of the bitmap, which must be positive.
QHash<int, QIcon> icons;
QHash<int, QCursor> cursors;

// A bitmap of the application comes before a file of the same name.
QPixmap findPicture(const QString& name)
{
    sDEObject* bitmap = memberNamed(application, name);
    if (de::isA(bitmap, names::bitmap)) return convertDEBitmapToPixmap(bitmap);
    // Names come from documents too.
    if (!application || name.contains('/')) return {};
    QString folder;
    DEOutStreamToQString sink(folder);
    if (DEProcessMessage(application, names::get_application_dir, &sink.stream) != 1) return {};
    // For "logo" this tries etc/logo.png first. For "logo.jpg" that fails as etc/logo.jpg.png, and
    // the second attempt takes the name with its own suffix.
    const QPixmap png(folder + "/etc/" + name + ".png");
    return png.isNull() ? QPixmap(folder + "/etc/" + name) : png;
}

QCursor makeCursor(sDEObject* resources, const QString& name, Qt::CursorShape otherwise)
{
    const QPixmap picture = convertDEBitmapToPixmap(memberNamed(resources, name + "_bitmap"));
    if (picture.isNull()) return otherwise;
    // The place is measured in the unscaled picture. A missing number leaves 0, and 0 or a place
    // outside gives the middle: in a picture 32 wide, 40 becomes 16 while 5 stays 5.
    const auto hotSpot = [&](const char* axis, int size) {
        int place = 0;
        if (sDEObject* number = memberNamed(resources, name + "_hotspot_" + axis))
            DEProcessMessage(number, names::get_int_value, &place);
        return place > 0 && place < size ? place : size / 2;
    };
    // X11 draws cursors pixel by pixel, however large the rest is. Elsewhere they are scaled like windows.
    const double scale = QGuiApplication::platformName() == "xcb" ? qGuiApp->devicePixelRatio() : 1;
    // Picture and hot spot grow by the same factor, or the cursor would point beside its tip: at a
    // scale of 2, a hot spot at 5 moves to 10.
    return QCursor(picture.scaled(picture.size() * scale, Qt::KeepAspectRatio, Qt::SmoothTransformation),
                   qRound(hotSpot("x", picture.width()) * scale), qRound(hotSpot("y", picture.height()) * scale));
}

QCursor makeCursor(int kind, sDEObject* resources)
{
    switch (kind) {
    case DEDragCursor: return makeCursor(resources, "drag_cursor_16", Qt::PointingHandCursor);
    case DECrystalBallCursor: return makeCursor(resources, "cristal_ball_cursor", Qt::CrossCursor);
    case DEPenCursor: return makeCursor(resources, "pen_cursor_16", Qt::ArrowCursor);
    case DEPanningCursor: return makeCursor(resources, "panning_cursor", Qt::SizeAllCursor);
    // Kinds up to DEBusyCursor are used directly as Qt's shapes, so their numbers have to agree
    // with Qt::CursorShape. Other numbers give the arrow.
    default: return kind >= 0 && kind <= DEBusyCursor ? static_cast<Qt::CursorShape>(kind) : Qt::ArrowCursor;
    }
}

} // namespace

void installAppResources(sDEObject* object)
{
    clearResourceCache();
    // Set before the translators are exchanged: both deleting the old one and installing the new
    // one make widgets ask for their texts again, and they must find those of the new object.
    application = object;
    delete translator;
    translator = new ZYVTranslator(qApp);
    translator->setObjectName("ZYVTranslator");
    QCoreApplication::installTranslator(translator);
}

void removeAppResources(sDEObject* object)
{
    // A late call for an object that has already been replaced must not take away the resources of
    // its successor.
    if (object != application) return;
    // Cleared before the translator goes, so that widgets which react to its removal no longer
    // read from the object.
    application = nullptr;
    clearResourceCache();
    delete translator;
}

// The first call also registers the function to run when the application object is destroyed. As
// installing calls it, that is arranged before any installed object's pictures are cached.
void clearResourceCache()
{
    // Pictures must not outlive the QApplication.
    [[maybe_unused]] static const bool registered = (qAddPostRoutine(clearResourceCache), true);
    pictures.clear();
    icons.clear();
    cursors.clear();
}

QString textNamed(const QString& key)
{
    const QString text = textOrNothing(key);
    return text.isNull() ? key : text;
}

QPixmap pictureNamed(const QString& name)
{
    if (const auto known = pictures.constFind(name); known != pictures.cend()) return *known;
    const QPixmap picture = findPicture(name);
    // Failures are not kept: a missing picture is searched for again at every request, and is
    // found once it exists.
    if (!picture.isNull()) pictures.insert(name, picture);
    return picture;
}

QIcon getIcon(sDEObject* bitmap)
{
    if (!de::isA(bitmap, names::bitmap)) return {};
    const int id = DEGetID(bitmap);
    // Bitmaps without a positive ID would share one entry, so their icons are made anew each time.
    if (id <= 0) return convertDEBitmapToPixmap(bitmap);
    if (!icons.contains(id)) icons.insert(id, convertDEBitmapToPixmap(bitmap));
    return icons.value(id);
}

QCursor getCursor(int kind, sDEObject* resources)
{
    // The kind alone is the key. The resources matter only for the first request after the cache
    // was emptied.
    if (!cursors.contains(kind)) cursors.insert(kind, makeCursor(kind, resources));
    return cursors.value(kind);
}

// ---------------------------------------------------------------------------------------------- choices

de::Objects elementsOf(sDEObject* object, int attribute, int classId)
{
    de::Objects elements;
    for (int i = 0; object && i < DEGetAttributeSize(object, attribute); ++i)
        if (sDEObject* element = DELookupAttributeElement(object, attribute, i, 0, classId))
            elements.push_back(element);
    return elements;
}

QList<ChoiceItem> getMenuChoiceItems(sDEObject* owner, const QString& menu, int classId)
{
    QList<ChoiceItem> items;
    for (sDEObject* entry : elementsOf(memberNamed(owner, menu), names::submenus, names::menu)) {
        // Cuts five characters without looking at them, so the entries' names must end in "_menu".
        // The text is found under the whole name, as in "two_pages_layout_menu_string".
        const QString name = nameOf(entry), value = name.left(name.size() - std::strlen("_menu"));
        sDEObject* object = memberNamed(owner, value);
        // Without a class, entries stay in the list even when no member has the value's name.
        if (!classId || de::isA(object, classId))
            items.append({value, stringValue(memberNamed(owner, name + "_string")), object});
    }
    return items;
}

} // namespace deqt
