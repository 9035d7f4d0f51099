/*
 * Translates between the engine's objects and structures and Qt's values, mostly by sending an
 * object a message that fills a structure or a sink. Missing objects and failed messages give
 * empty or invalid values rather than errors, so callers can chain the functions without checks.
 * The font dialog builds on the font conversions and takes care not to change what the user left
 * alone. The scale of drawing is the one piece of changeable state here: a DrawingScale sets it
 * for its lifetime, and pixelsPerPoint prefers it when no screen is given.
 */
#include "conversions.h"

#include <QFontDatabase>
#include <QFontDialog>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QRegularExpression>
#include <QScreen>

#include <algorithm>
#include <array>

namespace deqt {

// ---------------------------------------------------------------------------------------------- texts

QString stringValue(sDEObject* string)
{
    QString text;
    DEOutStreamToQString sink(text);
    if (string) DEProcessMessage(string, names::get_string_value, &sink.stream);
    return text;
}

void setTo(wchar_t* buffer, int capacity, const QString& text)
{
    // copy() returns the number of characters copied, which is just where the terminator belongs:
    // a capacity of 4 takes "abc" from "abcdef" and puts the 0 at index 3.
    if (buffer && capacity > 0) buffer[text.toStdWString().copy(buffer, capacity - 1)] = 0;
}

QString cleanMenuString(const QString& text)
{
    // The character after the mark is kept even if it is another "&", so "Save && &Quit" becomes
    // "Save & Quit". A mark at the very end just disappears.
    static const QRegularExpression marker("&(.?)");
    return QString(text).replace(marker, "\\1");
}

int getStringIndex(const QString& name, bool create)
{
    return name.isEmpty() ? 0 : DEGetStringIndex(name.toStdWString().c_str(), create);
}

QString nameOf(const sDEObject* object)
{
    const int id = DEGetID(object);
    return id > 0 ? toQString(DEGetString(id)) : QString();
}

sDEObject* memberNamed(sDEObject* object, const QString& name)
{
    // The name is looked up without asking for its creation; an index of 0 or less counts as no
    // member.
    const int id = getStringIndex(name);
    return object && id > 0 ? DEGetMemberByID(object, id) : nullptr;
}

// ---------------------------------------------------------------------------------------------- pictures, colours

QImage convertDEBitmapToImage(sDEObject* bitmap)
{
    DEBitmapInfo info{};
    if (!bitmap || DEProcessMessage(bitmap, names::get_bitmap_info, &info) < 0 || !info.pixels) return {};
    // The first QImage only borrows the engine's pixels. Converting to another format makes a copy
    // of its own, so the result outlives the bitmap; returning the borrowed image would tie it to
    // the engine's memory.
    return QImage(info.pixels, info.width, info.height, QImage::Format_RGBA8888).convertToFormat(QImage::Format_ARGB32);
}

QPixmap convertDEBitmapToPixmap(sDEObject* bitmap)
{
    return QPixmap::fromImage(convertDEBitmapToImage(bitmap));
}

bool setBitmap(sDEObject* bitmap, const QImage& image)
{
    QImage rgba = image.convertToFormat(QImage::Format_RGBA8888);
    // The structure points into rgba, which lives only until this function returns. The resolution
    // comes from the source image.
    DEBitmapInfo info{rgba.width(), rgba.height(), image.dotsPerMeterX(), image.dotsPerMeterY(), rgba.bits()};
    return !rgba.isNull() && DEProcessMessage(bitmap, names::set_bitmap_info, &info) == 1;
}

QColor colorOf(sDEObject* color)
{
    DEColor bytes{};
    if (!color || DEProcessMessage(color, names::get_color_value, bytes) <= 0) return {};
    return {bytes[0], bytes[1], bytes[2]};
}

QPixmap getColorPixmap(const QColor& color, int width, int height)
{
    QPixmap swatch(width, height);
    swatch.fill(Qt::lightGray);
    QPainter painter(&swatch);
    // An invalid colour shows as a red cross pattern, through whose gaps the light grey filling
    // remains visible.
    painter.setBrush(color.isValid() ? QBrush(color) : QBrush(Qt::red, Qt::DiagCrossPattern));
    painter.setPen(Qt::gray);
    // The outline adds a pixel to the right and below, so a 24 by 18 swatch needs a rectangle of
    // 23 by 17.
    painter.drawRect(0, 0, width - 1, height - 1);
    return swatch;
}

QPixmap getColorPixmap(sDEObject* color, int width, int height)
{
    return getColorPixmap(colorOf(color), width, height);
}

// ---------------------------------------------------------------------------------------------- fonts

QFont convertDEFont(const DEFontInfo* info)
{
    QFont font;
    font.setStyleStrategy(QFont::ForceOutline);
    // Without a usable size the family and style are ignored as well, and the application's
    // default font is returned.
    if (!info || info->pointSize < 1) return font;
    if (info->family && *info->family) font.setFamily(toQString(info->family));
    font.setPointSize(info->pointSize);
    const int style = std::max(info->style, 0); // a negative one is not given
    font.setBold(style & DEBoldStyle);
    font.setItalic(style & DEItalicStyle);
    font.setStrikeOut(style & DEStrikeOutStyle);
    font.setUnderline(style & DEUnderlineStyle);
    return font;
}

int fontStyleOf(const QFont& font)
{
    // Any weight above normal counts as bold, medium and semi-bold included, so converting there
    // and back can make such a font heavier.
    return (font.weight() > QFont::Normal ? DEBoldStyle : 0) | (font.italic() ? DEItalicStyle : 0) |
           (font.strikeOut() ? DEStrikeOutStyle : 0) | (font.underline() ? DEUnderlineStyle : 0);
}

namespace {
constexpr std::array classSizes{8, 10, 12, 14, 18, 24, 36};
constexpr int sizeClassCount = classSizes.size();
} // namespace

int pointSizeOfSizeClass(int sizeClass)
{
    // Numbers out of range go to the nearest class: 0 gives 8 points, 9 gives 36.
    return classSizes[std::clamp(sizeClass, 1, sizeClassCount) - 1];
}

int sizeClassOfPointSize(int pointSize)
{
    // The class rises as long as the size reaches the middle between two neighbours, and a size
    // right on the middle goes up. For 11 points, 9 and 11 are reached but 13 is not, so the
    // result is class 3, which is 12 points.
    int sizeClass = 1;
    while (sizeClass < sizeClassCount && pointSize >= (classSizes[sizeClass - 1] + classSizes[sizeClass]) / 2)
        ++sizeClass;
    return sizeClass;
}

bool FontDialog::getFont(DEFontDialogData* data, QWidget* parent)
{
    if (!data) return false;
    const DEFontInfo proposed{data->family, data->pointSize, data->style};
    bool accepted = false;
    // The dialog looks for family and style by name, and takes any other when it finds none: "Oblique" for "Book".
    QFont initial = convertDEFont(&proposed);
    const QFontInfo installed(initial);
    const QString shownFamily = installed.family(), shownStyle = installed.styleName();
    initial.setFamily(shownFamily);
    initial.setStyleName(shownStyle);
    const QFont font = QFontDialog::getFont(&accepted, initial, parent);
    if (!accepted) return false;
    // The family is written back only if it differs from the one shown. A document's font that
    // isn't installed thus keeps its name when the user changes just the size.
    if (font.family() != shownFamily) setTo(data->family, data->capacity, font.family());
    data->pointSize = font.pointSize();
    // A family without a slanted or bold face is drawn so all the same, but the dialog lists only the faces it has.
    const int kept = font.family() == shownFamily && font.styleName() == shownStyle ? DEBoldStyle | DEItalicStyle : 0;
    // If the face stayed as shown, bold and italic come from the old style; underline and
    // strike-out come from the dialog in any case. An italic that the family has no face for thus
    // survives a change of size.
    data->style = (data->style & kept) | (fontStyleOf(font) & ~kept);
    return true;
}

QStringList FontDialog::getFontFamilies()
{
    return QFontDatabase::families();
}

QStringList FontDialog::getCommonFontFamilies()
{
    return {"Arial", "Times", "Courier"};
}

QStringList FontDialog::getFontSizes()
{
    QStringList sizes;
    for (int sizeClass = 1; sizeClass <= sizeClassCount; ++sizeClass) sizes << QString::number(sizeClass);
    return sizes;
}

int FontDialog::getSizeFromString(const QString& sizeClass)
{
    // Text that is no number converts to 0 and so ends up in the smallest class.
    return pointSizeOfSizeClass(sizeClass.toInt());
}

QString FontDialog::getStringFromSize(int pointSize)
{
    return QString::number(sizeClassOfPointSize(pointSize));
}

// ---------------------------------------------------------------------------------------------- input

unsigned getMouseModifierFlags(Qt::KeyboardModifiers keys, Qt::MouseButtons buttons)
{
    unsigned flags = 0;
    // The right button stands for Ctrl here, so both reach the engine as the same flag.
    if (keys & Qt::ControlModifier || buttons & Qt::RightButton) flags |= DE_MODIFIER_SECONDARY;
    if (keys & Qt::ShiftModifier) flags |= DE_MODIFIER_SHIFT;
    if (keys & Qt::AltModifier) flags |= DE_MODIFIER_ALT;
    return flags;
}

bool convertKeyEvent(const QKeyEvent& event, DEKeyEvent& key)
{
    // Replaces the whole structure, so nothing of an earlier key remains, and gives the function's
    // answer along with it.
    const auto is = [&](int kind, unsigned character = 0) {
        key = {kind, character, nullptr};
        return kind != DENoKey;
    };
    switch (event.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: return is(DEReturnKey);
    case Qt::Key_Escape: return is(DEEscapeKey);
    case Qt::Key_Backspace: return is(DEBackspaceKey);
    case Qt::Key_Left: return is(DELeftKey);
    case Qt::Key_Right: return is(DERightKey);
    case Qt::Key_Delete: return is(DEDeleteKey);
    case Qt::Key_Space:
        // A space without Ctrl leaves the switch and is handled as typed text below.
        if (event.modifiers() & Qt::ControlModifier) return is(DEControlSpaceKey);
    }
    // Ctrl makes a command of any character. With Alt it is the AltGr of some keyboards.
    const bool isCommand = event.modifiers() & Qt::ControlModifier && !(event.modifiers() & Qt::AltModifier);
    // In UCS-4 a character beyond the 16-bit range is still one element. Only the first one is
    // passed on; control characters, such as that of Tab, are refused.
    const auto typed = event.text().toUcs4();
    if (isCommand || typed.empty() || QChar::category(typed[0]) == QChar::Other_Control) return is(DENoKey);
    return is(DECharacterKey, typed[0]);
}

// ---------------------------------------------------------------------------------------------- the screen

namespace {
// Zero means that no scale is in force.
double scaleOfDrawing = 0;
}

double pixelsPerPoint(const QScreen* screen)
{
    if (!screen && scaleOfDrawing > 0) return scaleOfDrawing;
    if (!screen) screen = QGuiApplication::primaryScreen();
    if (!screen) return 1;
    // A centimetre of the page is one on the glass, unless the size that the screen reports can't be meant for reading
    // at arm's length: projectors and televisions give metres, or nothing.
    const double physical = screen->physicalDotsPerInchX(), logical = screen->logicalDotsPerInchX();
    // With a logical 96 dots per inch, physical values from 72 to 192 are believed. A screen
    // reporting 40 is treated as 96, which gives 96 / 72 = 1.33 pixels per point at a device ratio
    // of 1.
    const bool believable = physical >= 0.75 * logical && physical <= 2 * logical;
    return (believable ? physical : logical) * screen->devicePixelRatio() / pointsPerInch;
}

// Keeping the previous scale allows nesting, provided that the inner object is destroyed first, as
// scopes ensure.
DrawingScale::DrawingScale(double pixelsPerPoint) : before_(std::exchange(scaleOfDrawing, pixelsPerPoint)) {}

DrawingScale::~DrawingScale()
{
    scaleOfDrawing = before_;
}

} // namespace deqt
