// Between the engine's types and Qt's: texts, pictures, colours, fonts, keys and the sizes of the screen.
#pragma once

#include "zyvde-windows.h"

#include <QColor>
#include <QFont>
#include <QImage>
#include <QMetaType>
#include <QPixmap>
#include <QString>
#include <QStringList>

Q_DECLARE_OPAQUE_POINTER(sDEObject*) // for signals

class QKeyEvent;
class QScreen;

namespace deqt {

// ---------------------------------------------------------------------------------------------- texts

// The way back is QString::toStdWString.
inline QString toQString(const wchar_t* text)
{
    return text ? QString::fromWCharArray(text) : QString();
}
inline QString toQString(const std::wstring& text)
{
    return QString::fromStdWString(text);
}
DE_EXPORT QString stringValue(sDEObject* string); // of a string object; empty for null
// Copies as much as fits, and always terminates.
DE_EXPORT void setTo(wchar_t* buffer, int capacity, const QString& text);
DE_EXPORT QString cleanMenuString(const QString& text); // without the "&" that mark mnemonics

// A sink that appends to a QString.
struct DEOutStreamToQString {
    sDEOutStream stream;
    explicit DEOutStreamToQString(QString& text) : stream{putString, &text} {}
    operator sDEOutStream*() { return &stream; }
    static void putString(void* context, const wchar_t* text, int length)
    {
        if (length > 0) *static_cast<QString*>(context) += QString::fromWCharArray(text, length);
    }
};

DE_EXPORT int getStringIndex(const QString& name, bool create = false);
DE_EXPORT QString nameOf(const sDEObject* object); // its named id; empty without one
// The member of that name, of the object or of one of its owners.
DE_EXPORT sDEObject* memberNamed(sDEObject* object, const QString& name);

// ---------------------------------------------------------------------------------------------- pictures, colours

DE_EXPORT QImage convertDEBitmapToImage(sDEObject* bitmap);
DE_EXPORT QPixmap convertDEBitmapToPixmap(sDEObject* bitmap);
DE_EXPORT bool setBitmap(sDEObject* bitmap, const QImage& image);
DE_EXPORT QColor colorOf(sDEObject* color); // opaque; invalid for what is no colour
// A swatch; crossed out for an invalid colour.
DE_EXPORT QPixmap getColorPixmap(const QColor& color, int width, int height);
DE_EXPORT QPixmap getColorPixmap(sDEObject* color, int width, int height);

// ---------------------------------------------------------------------------------------------- fonts

DE_EXPORT QFont convertDEFont(const DEFontInfo* font);
DE_EXPORT int fontStyleOf(const QFont& font);

// Rich text knows seven sizes, numbered from 1.
DE_EXPORT int pointSizeOfSizeClass(int sizeClass);
DE_EXPORT int sizeClassOfPointSize(int pointSize);

namespace FontDialog {
DE_EXPORT bool getFont(DEFontDialogData* font, QWidget* parent); // false when the user cancelled
DE_EXPORT QStringList getFontFamilies();
DE_EXPORT QStringList getCommonFontFamilies();
DE_EXPORT QStringList getFontSizes(); // "1" to "7"
DE_EXPORT int getSizeFromString(const QString& sizeClass);
DE_EXPORT QString getStringFromSize(int pointSize);
} // namespace FontDialog

// ---------------------------------------------------------------------------------------------- input

DE_EXPORT unsigned getMouseModifierFlags(Qt::KeyboardModifiers keys, Qt::MouseButtons buttons);
DE_EXPORT bool convertKeyEvent(const QKeyEvent& event, DEKeyEvent& key); // false for keys that documents don't know

// ---------------------------------------------------------------------------------------------- the screen

inline constexpr double centimetresPerInch = 2.54, pointsPerInch = 72;

// Device pixels for a typographic point: the one number from which both pages and their texts get their size. Without a
// screen, that of what is being drawn at the moment, or else of the primary screen.
DE_EXPORT double pixelsPerPoint(const QScreen* screen = nullptr);
// The same for a centimetre.
inline double getScreenResolution(const QScreen* screen = nullptr)
{
    return pixelsPerPoint(screen) * pointsPerInch / centimetresPerInch;
}

// While it lives, this is what pixelsPerPoint() says.
class DE_EXPORT DrawingScale {
  public:
    explicit DrawingScale(double pixelsPerPoint);
    ~DrawingScale();
    DrawingScale(const DrawingScale&) = delete;

  private:
    double before_;
};

} // namespace deqt
