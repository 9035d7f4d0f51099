// Lists of choices that come from the application's folders, and combo boxes that show such lists.
#pragma once

#include "ground/resources.h"

class QComboBox;

namespace deqt {

QString settingText(sDEObject* application, const QString& key); // empty when it is not set
void setSettingText(sDEObject* application, const QString& key, const QString& value);

// Each in the order of the files' names. A value is the name without its ending, and without "strings_" or "bitmaps_".
DE_EXPORT QList<ChoiceItem> getAvailableTemplates(sDEObject* application);
DE_EXPORT QList<ChoiceItem> getAvailableLanguages(sDEObject* application);
DE_EXPORT QList<ChoiceItem> getAvailableBitmapsSize(sDEObject* application);
QString templatePath(sDEObject* application, const QString& value);

// The values become the entries' data. The first entry is current when none has the value.
void fillCombo(QComboBox* combo, const QList<ChoiceItem>& choices, const QString& current);

} // namespace deqt
