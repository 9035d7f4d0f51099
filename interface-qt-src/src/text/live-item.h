// A live item: one character of a text that shows a value of an object, as a small text of its own or as a button.
#pragma once

#include "text-pieces.h"

#include <QImage>

namespace deqt {

// What the owner of a text says that the item with these attributes shows; nothing when it doesn't know.
std::optional<QString> resolveDEObject(sDEObject* owner, const Attributes& attributes);
// The Highlight bits that the owner wants for a mention (item and facet -1), a button or a part of a value.
int highlightOf(sDEObject* owner, int element, int item, int facet);

class LiveItem {
  public:
    // The part that is being typed.
    struct Edit {
        int part;
        QString text;
        int cursor = -1, selectionStart = 0, selectionEnd = 0;
    };

    LiveItem(int id, const Item& item, sDEObject* owner);

    const Attributes& attributes() const { return item_.attributes; }
    int index() const { return index_; }
    bool isLive() const { return item_.isLive; }

    // These two tell whether the item has changed its size.
    bool refresh();
    bool setEdit(const std::optional<Edit>& edit);
    const std::optional<Edit>& edit() const { return edit_; }

    // In the format of the item's character, and the font of its text.
    void arrange(const QTextCharFormat& format, const QFont& font);
    QSizeF size() const { return size_; }
    double ascent() const { return ascent_; }

    // From here on, points count from the item's top left corner.
    void draw(const Ink& ink, bool showsCaret) const;
    // The number of the part at the point. The brackets and commas around the numbers of the item's own object stand
    // for the nearest number, all other characters for no part: 0.
    int partAt(QPointF point) const;
    // The nearest part that can be typed over, or 0.
    int editablePartAt(QPointF point) const;
    const Value::Part& part(int number) const { return value_.parts[number - 1]; }
    int partCount() const { return static_cast<int>(value_.parts.size()); }
    bool isEditable(int part) const;
    // The position in the part's source; with `strict`, -1 for a point beside the part.
    int positionIn(int part, QPointF point, bool strict) const;
    QRectF caretRect() const; // of the edit

  private:
    bool rearrange();
    void arrangeButton();
    void arrangeText();
    void showEdit();
    std::pair<int, int> rangeOf(int part) const;
    template <class Test> int nearestPart(QPointF point, Test isMeant) const;

    const int id_;
    sDEObject* const owner_;
    const Item item_;
    const int index_;
    QString markup_; // of the value
    std::optional<Edit> edit_;

    std::optional<QTextCharFormat> format_; // none before the first layout
    QFont font_;
    Value value_;
    std::vector<int> facets_; // of the parts
    QImage picture_;
    QTextLayout layout_;
    std::vector<Piece> pieces_;
    QSizeF size_;
    double ascent_ = 0;
};

} // namespace deqt
