/*
 * Reads lists of choices from the folders named in the application's settings, and reads and
 * writes those settings as text. filesOf turns matching file names into items whose value is also
 * their text; templates and languages then get a readable title where one is found. fillCombo
 * stores the value as the entry's data, which is what goes back into a setting.
 */
#include "dialogs/choices.h"

#include "zyvde-objects.h"

#include <QComboBox>
#include <QDir>

namespace deqt {

namespace {

const QString file_ending = ".zyv";
const QString template_folder_key = "app_settings/template_directory";
const QString language_folder_key = "app_settings/language_directory";

// The files whose names have the prefix, each under what follows it.
QList<ChoiceItem> filesOf(const QString& folder, const QString& prefix)
{
    QList<ChoiceItem> items;
    if (folder.isEmpty()) return items;
    for (const QString& name : QDir(folder).entryList({prefix + "*" + file_ending}, QDir::Files | QDir::CaseSensitive,
                                                      QDir::Name | QDir::IgnoreCase)) {
        // "strings_en.zyv" loses the 8 characters of the prefix and the 4 of the ending, which
        // leaves "en".
        const QString value = name.mid(prefix.size()).chopped(file_ending.size());
        items.push_back({value, value, nullptr});
    }
    return items;
}

// What a file of texts calls its language.
QString languageName(const QString& path)
{
    // Owns the parsed tree until the return. The name is copied into a QString before the tree
    // goes.
    const de::OwnedTree root(DEParseTreeRepFromLocalFile(path.toStdWString().c_str()));
    for (const sDETreeRep* element = root ? root->child : nullptr; element; element = element->next) {
        const sDETreeRep* id = element->name == names::string ? element->child : nullptr;
        // Looks for a string element whose first child is "language_string"; the child after it
        // holds the name.
        if (id && id->next && toQString(id->text) == "language_string") return toQString(id->next->text);
    }
    return {};
}

} // namespace

QString settingText(sDEObject* application, const QString& key)
{
    // Stays empty when nothing is appended to it.
    std::wstring text;
    de::appendSettingsStringValue(application, key.toStdWString().c_str(), text);
    return toQString(text);
}

void setSettingText(sDEObject* application, const QString& key, const QString& value)
{
    de::setSettingsStringValue(application, key.toStdWString().c_str(), value.toStdWString().c_str());
}

QList<ChoiceItem> getAvailableTemplates(sDEObject* application)
{
    QList<ChoiceItem> items = filesOf(settingText(application, template_folder_key), {});
    for (ChoiceItem& item : items)
        if (const QString title = stringValue(memberNamed(application, item.value + "_template_string"));
            !title.isEmpty())
            item.text = title;
    return items;
}

QString templatePath(sDEObject* application, const QString& value)
{
    // Undoes what filesOf cut off, so value must be one that getAvailableTemplates gave.
    return settingText(application, template_folder_key) + "/" + value + file_ending;
}

QList<ChoiceItem> getAvailableLanguages(sDEObject* application)
{
    const QString folder = settingText(application, language_folder_key), prefix = "strings_";
    QList<ChoiceItem> items = filesOf(folder, prefix);
    for (ChoiceItem& item : items)
        if (const QString name = languageName(folder + "/" + prefix + item.value + file_ending); !name.isEmpty())
            item.text = name;
    return items;
}

QList<ChoiceItem> getAvailableBitmapsSize(sDEObject* application)
{
    // The pictures lie in the folder of the languages and show their bare value as text.
    return filesOf(settingText(application, language_folder_key), "bitmaps_");
}

void fillCombo(QComboBox* combo, const QList<ChoiceItem>& choices, const QString& current)
{
    combo->clear();
    for (const ChoiceItem& choice : choices) combo->addItem(cleanMenuString(choice.text), choice.value);
    // findData gives -1 for an unknown value, and max turns that into the first entry. With no
    // choices at all, the current index stays -1.
    combo->setCurrentIndex(std::max(combo->findData(current), 0));
}

} // namespace deqt
