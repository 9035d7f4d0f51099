// The user's settings, and the styles that new objects and the hidden parts of objects get. Nothing is written before
// OK.

#include "dialogs/choices.h"
#include "dialogs/dialog.h"
#include "ground/form.h"
#include "palettes/style-box.h"
#include "zyvde-commands.h"
#include "zyvde-objects.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>
#include <QScrollBar>
#include <QStackedWidget>

using namespace names;

namespace deqt {

namespace {

// ---------------------------------------------------------------------------------------------- the main page

struct Preference {
    // The key is used three ways: behind "app_settings/" for the current value, behind
    // "default_app_settings/" for the value to return to, and before "_menu" for the entries when
    // there is no function for them.
    const char *key, *combo, *label, *labelKey;
    QList<ChoiceItem> (*choices)(sDEObject* application); // or else the entries of the menu `key` + "_menu"
    bool shown = true;
    bool announced = false; // the application is told when it changes
};

// The order matters: load and apply pair each row with the combo box of the same index. Rows that
// aren't shown are still loaded and written.
constexpr Preference preferences[] = {
    {"language", "comboLanguage", "textLanguage", "settings_language_string", getAvailableLanguages, false, true},
    {"default_template", "comboTemplate", "textLabel1_2_2", "settings_template_string", getAvailableTemplates},
    {"print_quality", "comboPrintQuality", "textLabel1_2_2_2", "settings_print_quality_string", nullptr},
    {"bitmaps_size", "comboBitmapSize", "textBitmapSize", "settings_bitmap_size_string", getAvailableBitmapsSize, true,
     true},
    {"pages_layout", "comboPagesLayout", "textPagesLayout", "settings_pages_layout_string", nullptr, false},
    {"antialias", "comboAntialias", "textAntialias", "settings_antialias_string", nullptr, true, true},
};

// ---------------------------------------------------------------------------------------------- the style pages

// The values are kept in a style of the dialog's own, which takes changes as the application's styles will.
struct StyleEntry {
    QString stem; // the class, and its type where it has one
    QString name; // of the application's style
    // The attributes that the page lets the user set. The draft is created with them, and so is
    // the application's style if it doesn't exist yet.
    unsigned mask;
    // Null from fill until load makes it. It has no owner in the engine, so the entry must release
    // it.
    de::OwnedObject draft;
};

struct StylePage {
    // The ending makes the style's name from the stem: "point3" gives "point3_style" on one page
    // and "point3_hidden_style" on the other.
    const char *name, *listName, *boxName, *menu, *ending;
    unsigned added, removed; // attributes beyond those of the class, and those that the page can't set

    QListWidget* list = nullptr;
    // Null until build has run, which run takes as the sign that the page must still be built.
    StyleBox* box = nullptr;
    // Entry i belongs to row i of the list, so both must grow and shrink together.
    std::vector<StyleEntry> entries = {}; // by row
};

// All that a style gives, with what it takes from other styles.
DEGraphicAttributesInfo valuesOf(sDEObject* style)
{
    DEGraphicAttributesInfo values;
    // Merges a list of just one style. The message goes to the class, as no object is involved.
    DEMergeGraphicAttributes request{&values, 1, &style};
    DEProcessClassMessage(gobject, get_merge_graphic_attributes_info, &request);
    return values;
}

// Nothing for a class whose objects are not drawn.
std::optional<unsigned> attributesOfClass(const QString& name)
{
    const int classId = getStringIndex(name);
    if (classId <= 0 || DEIsClassA(classId, gobject) <= 0) return std::nullopt;
    // The attributes are asked from an object, so one is made without an owner and released on
    // return.
    const de::OwnedObject sample(DECreateObject(classId, nullptr, nullptr));
    DEGraphicAttributesInfo info;
    if (!sample || DEProcessMessage(sample.get(), get_graphic_attributes_info, &info) <= 0) return std::nullopt;
    return info.mask;
}

void store(sDEObject* application, const StyleEntry& entry)
{
    const int id = getStringIndex(entry.name, true);
    sDEObject* style = DEGetMemberByID(application, id);
    // Creating takes a pointer to a mask that may be changed, so it gets a copy of the constant
    // entry's. The new style receives the id of its name, so that the next lookup finds it instead
    // of making another.
    if (unsigned mask = entry.mask; !style && (style = DECreateObject(gstyle, application, &mask)))
        DEAssignSpecificID(style, id);
    if (DEFails(style != nullptr)) return;
    // What the draft leaves open, such as the colour of hidden parts after a return to the defaults, is open again.
    std::vector<int> attributes;
    // The names are gathered first, because clearing changes the very set that is being listed.
    DEGetAttributeNames(style, DEIntegerStreamToVector(attributes));
    for (int attribute : attributes) DEClearAttribute(style, attribute);
    DEGraphicAttributesInfo values;
    // Copies what the draft has set. As the style was emptied just before, it ends up with the
    // draft's values and no leftovers.
    DEProcessMessage(entry.draft.get(), get_graphic_attributes_info, &values);
    DEProcessMessage(style, set_graphic_attributes_info, &values);
}

// ---------------------------------------------------------------------------------------------- the dialog

// "settings_main_page_menu" names the widget "settingsMainPageMenu".
QString convertDEObjectIdToQtName(const sDEObject* object)
{
    // Skipping empty parts ensures that each word has a first character to raise.
    QStringList words = nameOf(object).split('_', Qt::SkipEmptyParts);
    for (int i = 1; i < words.size(); ++i) words[i][0] = words[i][0].toUpper();
    return words.join("");
}

// Null for an entry without a text.
QListWidgetItem* addMenuEntry(QListWidget* list, sDEObject* entry)
{
    DEMenuInfo info{};
    // Entries are left out if they don't answer 1, too.
    if (DEProcessMessage(entry, get_menu_info, &info) != 1 || !info.text) return nullptr;
    const QPixmap picture = convertDEBitmapToPixmap(info.image);
    QIcon icon(picture);
    if (!picture.isNull()) {
        // Blue pictures can't be seen on the blue of a selection, so they stay on the colour of the list.
        QPixmap selected(picture.size());
        selected.fill(list->palette().base().color());
        QPainter(&selected).drawPixmap(0, 0, picture);
        icon.addPixmap(selected, QIcon::Selected);
    }
    // Being made with the list as its parent, the item is appended to it and owned by it.
    return new QListWidgetItem(icon, cleanMenuString(stringValue(info.text)), list);
}

class SettingsDialog : public Dialog {
  public:
    SettingsDialog()
    {
        strip_->setViewMode(QListView::IconMode);
        strip_->setMovement(QListView::Static);
        strip_->setWrapping(false);
        strip_->setSpacing(4);
        strip_->setIconSize({32, 32});
        strip_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        // Looks through the stack at the time of the change, so pages that build adds later are
        // found as well. A cleared strip gives an empty name, which matches no page, and the
        // current page stays.
        connect(strip_, &QListWidget::currentItemChanged, [this](QListWidgetItem* item) {
            const QString name = item ? item->data(Qt::UserRole).toString() : QString();
            for (int i = 0; i < stack_->count(); ++i)
                if (stack_->widget(i)->objectName() == name) stack_->setCurrentIndex(i);
        });

        auto* main = make<QWidget>("settingsMainPageMenu");
        auto* form = new QFormLayout(main);
        form->setLabelAlignment(Qt::AlignRight | Qt::AlignVCenter);
        for (const Preference& row : preferences) {
            // One box per row and in the same order, which is what the shared index relies on.
            combos_.push_back(make<QComboBox>(row.combo));
            combos_.back()->setMaxVisibleItems(20);
            form->addRow(make<QLabel>(row.label, row.labelKey), combos_.back());
            form->setRowVisible(combos_.back(), row.shown);
        }
        stack_->addWidget(main);

        QPushButton* useDefault = makeButton("buttonDefault", "default_button_string");
        // Changes the boxes and the drafts only. Cancel still leaves the application as it was.
        connect(useDefault, &QPushButton::clicked, [this] { load(true); });
        auto* rows = new QVBoxLayout(this);
        rows->setSizeConstraint(QLayout::SetFixedSize);
        rows->addWidget(strip_);
        rows->addWidget(stack_);
        addButtonRow(this, rows, {useDefault});
    }

    // The pages are built here and not in the constructor, since they need the application, which
    // is known only once the frame has set object_. Filling again on each run throws away the
    // drafts of a cancelled one. The answer is 1 after OK and after Cancel alike; the integer
    // behind data tells them apart, as it is set to 1 after OK only.
    int run(void* data) override
    {
        for (StylePage& page : pages_) {
            if (!page.box) build(page);
            fill(page);
        }
        fillStrip();
        load(false);
        // Selects after load has made the drafts; a row without a draft would show as nothing to
        // edit.
        for (StylePage& page : pages_) page.list->setCurrentRow(0);
        // Returns without touching a member, since the dialog may be gone.
        if (!isAccepted()) return 1;
        apply();
        if (data) *static_cast<int*>(data) = 1;
        return 1;
    }

  private:
    void fillStrip()
    {
        strip_->clear();
        for (sDEObject* entry : elementsOf(memberNamed(application(), "settings_menu"), submenus, names::menu))
            if (QListWidgetItem* item = addMenuEntry(strip_, entry))
                item->setData(Qt::UserRole, convertDEObjectIdToQtName(entry));
        strip_->setCurrentRow(0);
        // sizeHintForRow gives -1 for an empty strip, hence the max. With a hint of 60, spacing 4
        // and frame 1 the height is 60 + 2 * (4 + 1) = 70.
        strip_->setFixedHeight(std::max(strip_->sizeHintForRow(0), 0) + 2 * (strip_->spacing() + strip_->frameWidth()));
    }

    // Runs once per page. The connections keep a reference to the page, so it must stay where it
    // is in pages_.
    void build(StylePage& page)
    {
        page.list = make<QListWidget>(page.listName);
        page.list->setIconSize({28, 28});
        page.box = new StyleBox(application(), false);
        page.box->setObjectName(page.boxName);
        page.box->layout()->setContentsMargins({});
        auto* widget = make<QWidget>(page.name);
        auto* layout = new QHBoxLayout(widget);
        layout->setContentsMargins({});
        layout->addWidget(page.list);
        layout->addWidget(page.box, 1);
        stack_->addWidget(widget);

        // Selecting a row in the other list calls this again for that page, which selects the row
        // here. That ends the exchange, because a row that is already current sends no signal.
        connect(page.list, &QListWidget::currentRowChanged, this, [this, &page] {
            showValues(page);
            // Both pages stay with the same kind of object.
            if (const StyleEntry* entry = current(page))
                for (StylePage& other : pages_)
                    for (int row = 0; row < std::ssize(other.entries); ++row)
                        if (other.entries[row].stem == entry->stem) other.list->setCurrentRow(row);
        });
        // The change goes to the draft first and the box is filled from the draft again, so it
        // shows what the draft really took.
        connect(page.box, &StyleBox::valuesChanged, this, [&page](DEGraphicAttributesInfo change) {
            if (const StyleEntry* entry = current(page))
                DEProcessMessage(entry->draft.get(), set_graphic_attributes_info, &change);
            showValues(page);
        });
    }

    // An entry of the page's menu is named "style_" + stem + "_menu".
    void fill(StylePage& page)
    {
        page.entries.clear();
        page.list->clear();
        for (sDEObject* entry : elementsOf(memberNamed(application(), page.menu), submenus, names::menu)) {
            // "style_point3_menu" loses the 6 characters of "style_" and then the 5 of "_menu",
            // which leaves "point3".
            QString stem = nameOf(entry).mid(6);
            if (stem.size() >= 5) stem.chop(5);
            // The part before the first underscore is the class, so a stem "a_b" is looked up as
            // the class "a".
            const std::optional<unsigned> mask = attributesOfClass(stem.section('_', 0, 0));
            // The entry is added only if the list has got its row, which keeps rows and entries in
            // step. For the mask, a class with 3, added 4 and removed 1 gives (3 | 4) & ~1 = 6.
            if (mask && addMenuEntry(page.list, entry))
                page.entries.push_back({stem, stem + page.ending, (*mask | page.added) & ~page.removed, nullptr});
        }
        // Leaves room for the scroll bar beside the widest entry, and at least 60 for the entries
        // themselves.
        page.list->setFixedWidth(std::max(page.list->sizeHintForColumn(0), 60) + 2 * page.list->frameWidth() +
                                 page.list->verticalScrollBar()->sizeHint().width());
    }

    // Null without a selected row, and also while fill and load are at work, when the list can
    // have rows whose entry or draft isn't there yet. Callers must check for it.
    static const StyleEntry* current(const StylePage& page)
    {
        const int row = page.list->currentRow();
        return row >= 0 && row < std::ssize(page.entries) && page.entries[row].draft ? &page.entries[row] : nullptr;
    }

    static void showValues(const StylePage& page)
    {
        const StyleEntry* entry = current(page);
        DEGraphicAttributesInfo values;
        if (entry) DEProcessMessage(entry->draft.get(), get_graphic_attributes_info, &values);
        // The box gets the attributes that the entry allows, not those the draft happens to have
        // set. With no entry the mask is 0 and there is nothing to set.
        values.mask = entry ? entry->mask : 0;
        values.anyHiddenFlags = values.hiddenFlags;
        page.box->initValues(&values);
    }

    // Fills the boxes and drafts from the user's values or, for factory, from the defaults. It
    // writes nothing to the application, so it can run again while the dialog is open.
    void load(bool factory)
    {
        for (size_t i = 0; i < combos_.size(); ++i) {
            const Preference& row = preferences[i];
            const QString key = row.key;
            // A return to the defaults keeps the user's language.
            if (factory && key == "language") continue;
            fillCombo(combos_[i],
                      row.choices ? row.choices(application()) : getMenuChoiceItems(application(), key + "_menu"),
                      settingText(application(), (factory ? "default_app_settings/" : "app_settings/") + key));
        }
        for (StylePage& page : pages_) {
            for (StyleEntry& entry : page.entries) {
                sDEObject* style = factory ? nullptr : memberNamed(application(), entry.name);
                // The default also serves when the application has no style of that name yet.
                if (!style) style = memberNamed(application(), "default_" + entry.name);
                // Without a default to return to, the draft keeps its values. On the first load
                // there is no draft, so one is made in any case.
                if (!style && entry.draft) continue;
                // A fresh draft rather than the old one with new values, so that nothing set
                // before lingers in it.
                entry.draft.reset(DECreateObject(gstyle, nullptr, &entry.mask));
                // The draft stands alone, so it must be given the inherited values too.
                DEGraphicAttributesInfo values = valuesOf(style);
                DEProcessMessage(entry.draft.get(), set_graphic_attributes_info, &values);
            }
            showValues(page);
        }
    }

    void apply()
    {
        bool announce = false;
        for (size_t i = 0; i < combos_.size(); ++i) {
            // A box without entries has no value to write, and the setting stays as it is.
            if (combos_[i]->currentIndex() < 0) continue;
            const QString key = QString("app_settings/") + preferences[i].key;
            const QString value = combos_[i]->currentData().toString();
            // Must compare before the next line writes the new value, or no change would ever be
            // seen.
            announce = announce || (preferences[i].announced && value != settingText(application(), key));
            setSettingText(application(), key, value);
        }
        // Every draft is stored, whether it was changed or not.
        for (const StylePage& page : pages_)
            for (const StyleEntry& entry : page.entries) store(application(), entry);
        // Sent once, however many settings changed, and after everything is written, so that the
        // application reads the new values. A change of the default template alone isn't
        // announced.
        if (announce) DEProcessMessage(application(), notify_settings_changed, nullptr);
    }

    QListWidget* strip_ = make<QListWidget>("iconSettings");
    QStackedWidget* stack_ = make<QStackedWidget>("stackPages");
    std::vector<QComboBox*> combos_; // one for each of the preferences
    // The first page adds attributes to those of the class and removes none; the second adds none
    // and takes some away.
    StylePage pages_[2] = {
        {"settingsDefaultStylePageMenu", "mIconStyle", "mStyleBox", "settings_default_style_page_menu", "_style",
         DELayer | DELabelFont | DELabelColor | DEGraphicState, 0},
        {"settingsHiddenStylePageMenu", "mIconHiddenStyle", "mHiddenStyleBox", "settings_hidden_style_page_menu",
         "_hidden_style", 0, DESurfaceStyle | DESurfaceThickness | DESurfaceColor1 | DELabelFont | DEGraphicState}};
};

} // namespace

Dialog* makeSettingsDialog()
{
    // Made without a parent or an object; the frame sets both before the dialog is run.
    return new SettingsDialog;
}

} // namespace deqt
