// The controls for the looks of objects: of the selection in the palette, of the default styles in the settings.
#pragma once

#include "zyvde-base.h"

#include <QWidget>

#include <functional>

class QBoxLayout;
class QGridLayout;

namespace deqt {

// The box keeps no values. What it signals gives only the attribute that the user touched, and lives as long as the
// signal does.
class DE_EXPORT StyleBox : public QWidget {
    Q_OBJECT

  public:
    // The application has the menus that list the styles and sizes, and the colours.
    StyleBox(sDEObject* application, bool withLock);

    // Controls for what the mask lacks are disabled; all of them without a record.
    void initValues(const DEGraphicAttributesInfo* values);

  signals:
    void previewed(const DEGraphicAttributesInfo& change); // while a handle is held or the pointer is over a colour
    void previewEnded();                                   // also comes before every change that may have had one
    void valuesChanged(const DEGraphicAttributesInfo& change);
    void lockClicked(bool locked);

  private:
    using Info = DEGraphicAttributesInfo;
    struct Attribute {
        unsigned bit;
        sDEObject* Info::*field;
        Info changedTo(sDEObject* value) const;
    };

    QGridLayout* addGroup(const QByteArray& name, Attribute color);
    void addSizes(QGridLayout* group, const QByteArray& name, const QByteArray& menu, Attribute size);
    void addStyles(QGridLayout* group, const QByteArray& name, Attribute style);
    void addFont(QGridLayout* group);
    void addCheckBoxes(bool withLock);

    sDEObject* application_;
    QBoxLayout* rows_;
    std::vector<std::function<void(const Info&)>> displays_; // each shows the values in its controls
};

} // namespace deqt
