// A text as it is shown: read from markup, laid out once at 12 points, and scaled to whatever it is drawn on. Points
// and sizes are in pixels of the device that it was last measured for.
#pragma once

#include "text-lines.h"

#include <QTextCursor>
#include <QTextDocument>

namespace deqt {

struct TextFont {
    QString family; // empty: the application's
    int style = 0;  // as in DEFontInfo
    double pointSize = base_point_size;
    double pixelsPerPoint = 1; // with the zoom
};

class DE_EXPORT TextDocument {
  public:
    // What lies under a point.
    struct Pick {
        int paragraph, index;
        QTextCharFormat format;
        const LiveItem* item;
        int part; // of the item's value, or 0
    };

    // The caret and the selection that are drawn; null without an editor.
    QTextCursor cursor;

    // The owner is asked for the values of live items and for highlights.
    explicit TextDocument(sDEObject* owner);

    // Live items are numbered from 1. Paragraphs that stay as they were keep their layout.
    void setText(const QString& markup);
    void refreshValues();
    QString text();
    QString selectedText();

    void setFont(const TextFont& font);
    void setWidth(int width); // 0 or less: no limit
    QSize size();
    // The colour replaces those of the text, unless it is black.
    void draw(QPainter& painter, QPoint origin, const QRect& clip, const QColor& color, bool showsCaret);

    std::optional<Pick> pick(QPoint point);
    QString linkAt(int paragraph, int index) const;
    // The nearest gap between letters, or the letter that is there.
    int positionAt(QPoint point, QTextLine::CursorPosition kind = QTextLine::CursorBetweenCharacters);
    QRect caretRect();

    LiveItem* item(int id);
    QPointF inItem(int id, QPoint point);
    void setEdit(int id, const std::optional<LiveItem::Edit>& edit);

    // From now on the text wraps freely, and changes can be undone.
    void beginEditing();
    bool isEdited() const { return document_.isModified(); }
    void kept() { document_.setModified(false); } // what was written so far
    void insert(const QString& markup, const QTextCharFormat& format);
    // For the cursor's moves, which follow the lines.
    QTextDocument& arranged();

  private:
    void numberItems(std::vector<Paragraph>& paragraphs);
    void drawBlock(const Ink& ink, const QTextBlock& block, bool showsCaret);
    QPointF inBlock(QPoint point, QTextBlock& block);

    sDEObject* const owner_;
    QTextDocument document_;
    Lines* const lines_;
    std::vector<Paragraph> paragraphs_; // as they were read; none once they may have been edited
    TextFont font_;
    double scale_ = 1. / units_per_point; // pixels for a unit
    int width_ = 0;
};

} // namespace deqt
