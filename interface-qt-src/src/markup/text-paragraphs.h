// Rich text as values: what the reader makes of markup, and what the writer makes markup of.
//
// A format holds only what the markup says; the rest comes from the font in which the text is shown. That font counts
// as 12 points, whatever its size.
#pragma once

#include "text-markup.h"

#include <QFont>
#include <QTextFormat>

#include <span>
#include <vector>

class QTextCursor;
class QTextDocument;

namespace deqt {

inline constexpr int base_point_size = 12;
// Fonts have whole pixels. With these to a point, all sizes and the two thirds of their indices are exact.
inline constexpr int units_per_point = 3;
// Margins are in points, and don't grow with the font.
inline constexpr int paragraph_margin = 12, list_indent = 40;

enum TextProperty {
    // of characters
    ItemSource = QTextFormat::UserProperty, // the Item that the character stands for
    ItemId,
    PartNumber, // in a value, from 1
    ObjectCode, // of a mention
    LinkTarget,
    AnchorName,
    NoBreak,
    SizeClass,
    // of paragraphs
    ListDepth,
    ListStyle, // a place in `list_styles`
    ListItem,
    ListValue,
    OwnBullet
};
inline constexpr const char* list_styles[] = {"disc", "circle", "square", "1", "a", "A"};
inline constexpr int first_numbered_style = 3;

// A live item or a picture, as its markup describes it.
struct Item {
    Attributes attributes;
    QString content; // what a live item shows when its object is unknown
    bool isLive = true;
    bool operator==(const Item&) const = default;
};

struct Run {
    QString text;
    QTextCharFormat format;
    bool operator==(const Run&) const = default;
};

struct Paragraph {
    QTextBlockFormat format;
    std::vector<Run> runs;
    std::vector<int> lineStarts; // where the markup has stored them
    bool operator==(const Paragraph&) const = default;
};

// What an object shows in a live item.
struct Value {
    struct Part {
        Attributes attributes;
        QString source; // as it would be typed
    };
    std::vector<Run> runs;
    std::vector<Part> parts;
    std::optional<QString> button; // the name of its picture
};

double pointSizeOf(const QTextCharFormat& format);
void setPointSize(QTextCharFormat& format, double points);
// Along the seven sizes that are written. With 0 it becomes the nearest of them.
void stepPointSize(QTextCharFormat& format, int steps);

// ---------------------------------------------------------------------------------------------- reading

// Any string can be read, and gives at least one paragraph. `continued` keeps a blank at the very start.
DE_EXPORT std::vector<Paragraph> read(const QString& markup, const QTextCharFormat& format = {},
                                      bool continued = false);
Value readValue(const QString& markup, const QTextCharFormat& format = {});
QString withoutEntities(QStringView text);
DE_EXPORT QString plainText(const QString& markup);

// The first paragraph continues the one at the cursor.
void insertParagraphs(QTextCursor& cursor, std::span<const Paragraph> paragraphs);
// For Qt's own widgets and for printing, in the document's default font. Live items are left out.
DE_EXPORT void fillDocument(QTextDocument& document, const QString& markup);

// ---------------------------------------------------------------------------------------------- writing

// The stored form of a text that is shown in this font. Empty when the text is.
DE_EXPORT QString write(const std::vector<Paragraph>& paragraphs, const QFont& font = {});
// A selection, for the clipboard.
QString writeFragment(const std::vector<Paragraph>& paragraphs, const QFont& font, bool startsParagraph);
QString writeRuns(const std::vector<Run>& runs, const QFont& font, bool startsLine,
                  const std::vector<int>& lineStarts = {});

} // namespace deqt
