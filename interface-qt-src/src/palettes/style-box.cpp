#include "palettes/style-box.h"

#include "ground/form.h"
#include "ground/resources.h"
#include "look/style.h"
#include "palettes/panel.h"
#include "zyvde-objects.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>

#include <algorithm>

using namespace names;

namespace deqt {

namespace {

constexpr int styles_in_a_row = 4;
constexpr QSize style_icon_size(20, 20);

enum Column { ColorColumn, SizeColumn, StyleColumn };

QLabel* pictureLabel(const QString& name, int size)
{
    auto* label = new QLabel;
    label->setPixmap(QIcon(pictureNamed(name)).pixmap(size));
    return label;
}

void addCaption(QGridLayout* group, Column column, const QByteArray& name, const char* key)
{
    auto* caption = make<QLabel>(name + "Label", key);
    QPalette grey;
    grey.setColor(QPalette::WindowText, QColor(135, 135, 135)); // legible on light and dark desktops
    caption->setPalette(grey);
    QFont small = caption->font();
    small.setPointSizeF(small.pointSizeF() * 0.9);
    caption->setFont(small);
    group->addWidget(caption, 0, column);
}

QList<ChoiceItem> valuesOfMenu(sDEObject* application, const QString& menu)
{
    QList<ChoiceItem> items = getMenuChoiceItems(application, menu);
    items.removeIf([](const ChoiceItem& item) { return !item.object; });
    return items;
}

// The user can't go back to the mixed state, which only the objects can be in.
void showState(QCheckBox* box, bool someOn, bool someOff)
{
    box->setTristate(someOn && someOff);
    const Qt::CheckState state = !someOn ? Qt::Unchecked : someOff ? Qt::PartiallyChecked : Qt::Checked;
    if (box->checkState() != state) box->setCheckState(state); // which would paint it in any case
}

} // namespace

DEGraphicAttributesInfo StyleBox::Attribute::changedTo(sDEObject* value) const
{
    Info change{.mask = bit};
    change.*field = value;
    return change;
}

StyleBox::StyleBox(sDEObject* application, bool withLock) : application_(application), rows_(new QVBoxLayout(this))
{
    setProperty(palette_sliders_property, true);
    rows_->setSpacing(2);

    QGridLayout* group = addGroup("point", {DEPointColor, &Info::pointColor});
    addSizes(group, "pointSize", "point_size", {DEPointSize, &Info::pointSize});
    addStyles(group, "point", {DEPointStyle, &Info::pointStyle});

    group = addGroup("curve", {DECurveColor1, &Info::curveColor1});
    addSizes(group, "curveRadius", "curve_radius", {DECurveRadius, &Info::curveRadius});
    addStyles(group, "curve", {DECurveStyle, &Info::curveStyle});

    group = addGroup("surface", {DESurfaceColor1, &Info::surfaceColor1});
    addSizes(group, "surfaceThickness", "surface_thickness", {DESurfaceThickness, &Info::surfaceThickness});
    addStyles(group, "surface", {DESurfaceStyle, &Info::surfaceStyle});

    addFont(addGroup("label", {DELabelColor, &Info::labelColor}));
    addCheckBoxes(withLock);
    rows_->addStretch();
    initValues(nullptr);
}

void StyleBox::initValues(const DEGraphicAttributesInfo* values)
{
    for (const auto& display : displays_) display(values ? *values : Info());
}

// The title, and below it a grid with the colour in its first column.
QGridLayout* StyleBox::addGroup(const QByteArray& name, Attribute color)
{
    auto* title = make<QFrame>(name + "TitleFrame");
    if (const QPixmap background = pictureNamed("style_title_bg_bitmap"); !background.isNull()) {
        QPalette colors;
        colors.setBrush(QPalette::Window, background);
        title->setPalette(colors);
        title->setAutoFillBackground(true);
    }
    auto* text = make<QLabel>(name + "TitleLabel", "style_" + name + "_group_string");
    QFont bold = text->font();
    bold.setBold(true);
    text->setFont(bold);
    auto* titleRow = new QHBoxLayout(title);
    titleRow->setContentsMargins(4, 1, 4, 1);
    titleRow->addWidget(pictureLabel("style_" + name + "_group_bitmap", 18));
    titleRow->addWidget(text, 1);
    rows_->addWidget(title);

    auto* button = make<ColorButton>(name + "ColorButton", {}, "style_" + name + "_color_menu_string");
    button->setApplication(application_);
    connect(button, &ColorButton::hovered, [=, this](sDEObject* value) { emit previewed(color.changedTo(value)); });
    connect(button, &ColorButton::finished, [=, this](sDEObject* value) {
        emit previewEnded();
        if (value) emit valuesChanged(color.changedTo(value));
    });
    displays_.push_back([=](const Info& values) {
        title->setEnabled(values.mask & color.bit);
        button->setEnabled(values.mask & color.bit);
        button->showColor(values.*color.field);
    });

    auto* group = new QGridLayout;
    group->setHorizontalSpacing(10);
    group->setVerticalSpacing(0);
    group->setColumnStretch(SizeColumn, 1);
    addCaption(group, ColorColumn, name + "Color", "style_color_string");
    group->addWidget(button, 1, ColorColumn, Qt::AlignTop);
    rows_->addLayout(group);
    rows_->addSpacing(4);
    return group;
}

void StyleBox::addSizes(QGridLayout* group, const QByteArray& name, const QByteArray& menu, Attribute size)
{
    const QList<ChoiceItem> items = valuesOfMenu(application_, "style_" + menu + "_menu");
    auto* slider = make<StepSlider>(name + "Select", {}, "style_" + menu + "_menu_string");
    slider->setRange(0, std::max<int>(items.size() - 1, 0));
    slider->setMinimumWidth(60);
    connect(slider, &StepSlider::changing, [=, this](int index) {
        if (slider->isSliderDown()) emit previewed(size.changedTo(items[index].object));
    });
    connect(slider, &StepSlider::changed, [=, this](int index) {
        emit previewEnded();
        emit valuesChanged(size.changedTo(items[index].object));
    });

    QWidget* parts[] = {pictureLabel("style_small_thickness_bitmap", 14), slider,
                        pictureLabel("style_large_thickness_bitmap", 14)};
    auto* row = new QHBoxLayout;
    row->setSpacing(2);
    for (QWidget* part : parts) row->addWidget(part);
    addCaption(group, SizeColumn, name,
               size.bit == DESurfaceThickness ? "style_thickness_string" : "style_size_string");
    group->addLayout(row, 1, SizeColumn, Qt::AlignTop);

    displays_.push_back([=](const Info& values) {
        for (QWidget* part : parts) part->setEnabled(values.mask & size.bit && !items.isEmpty());
        const auto found = std::ranges::find(items, values.*size.field, &ChoiceItem::object);
        slider->showValue(found == items.end() ? std::nullopt : std::optional<int>(found - items.begin()));
    });
}

void StyleBox::addStyles(QGridLayout* group, const QByteArray& name, Attribute style)
{
    const QList<ChoiceItem> items = valuesOfMenu(application_, "style_" + name + "_style_menu");
    auto* chooser = make<QWidget>(name + "StyleSelect", {}, "style_" + name + "_style_menu_string");
    auto* grid = new QGridLayout(chooser);
    grid->setContentsMargins({});
    grid->setSpacing(1);
    QList<QToolButton*> buttons;
    for (const ChoiceItem& item : items) {
        const QByteArray entry = item.value.toUtf8() + "_menu";
        const QPixmap picture = pictureNamed(entry + "_bitmap");
        auto* button = make<QToolButton>(entry, entry + "_string", entry + "_string");
        button->setIcon(picture);
        button->setIconSize(style_icon_size);
        button->setCheckable(true);
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, [=, this] { emit valuesChanged(style.changedTo(item.object)); });
        grid->addWidget(button, buttons.size() / styles_in_a_row, buttons.size() % styles_in_a_row);
        buttons.push_back(button);
    }
    addCaption(group, StyleColumn, name + "Style", "style_style_string");
    group->addWidget(chooser, 1, StyleColumn, Qt::AlignTop);

    displays_.push_back([=](const Info& values) {
        chooser->setEnabled(values.mask & style.bit);
        for (int i = 0; i < items.size(); ++i) buttons[i]->setChecked(items[i].object == values.*style.field);
    });
}

void StyleBox::addFont(QGridLayout* group)
{
    auto* family = make<QComboBox>("fontFamilyCombo");
    family->addItems(FontDialog::getCommonFontFamilies());
    family->insertSeparator(family->count());
    family->addItems(FontDialog::getFontFamilies());
    family->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    connect(family, &QComboBox::textActivated, [this](const QString& text) {
        std::wstring name = text.toStdWString();
        emit valuesChanged({.mask = DELabelFont | DEFontFamily, .font = {name.data(), 0, -1}});
    });

    auto* size = make<QComboBox>("fontSizeCombo");
    size->addItems(FontDialog::getFontSizes());
    connect(size, &QComboBox::textActivated, [this](const QString& text) {
        emit valuesChanged(
            {.mask = DELabelFont | DEFontSize, .font = {nullptr, FontDialog::getSizeFromString(text), -1}});
    });

    auto* row = new QHBoxLayout;
    row->setSpacing(2);
    row->addWidget(family, 1);
    row->addWidget(size);
    addCaption(group, SizeColumn, "labelFont", "style_font_string");
    group->addLayout(row, 1, SizeColumn);

    displays_.push_back([=](const Info& values) {
        const bool given = values.mask & DELabelFont;
        const QString name = given ? toQString(values.font.family) : QString();
        // A document may come from a computer with other fonts.
        if (!name.isEmpty() && family->findText(name) < 0) family->addItem(name);
        family->setCurrentIndex(name.isEmpty() ? -1 : family->findText(name));
        const int points = given ? values.font.pointSize : 0;
        size->setCurrentIndex(points > 0 ? size->findText(FontDialog::getStringFromSize(points)) : -1);
        for (QComboBox* combo : {family, size}) {
            combo->setEnabled(given);
            combo->setFocusPolicy(Qt::NoFocus);
        }
    });

    const auto addSwitch = [&](const QByteArray& name, unsigned part, int bit) {
        auto* button = make<QToolButton>(name + "Button", {}, "style_label_font_" + name + "_menu_string");
        button->setIcon(pictureNamed("te_font_" + name + "_bitmap"));
        button->setCheckable(true);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, [=, this](bool on) {
            emit valuesChanged({.mask = DELabelFont | part, .font = {nullptr, 0, on ? bit : 0}});
        });
        row->addWidget(button);
        displays_.push_back([=](const Info& values) {
            button->setEnabled(values.mask & DELabelFont);
            button->setChecked(values.mask & DELabelFont && values.font.style > 0 && values.font.style & bit);
        });
    };
    addSwitch("bold", DEFontBold, DEBoldStyle);
    addSwitch("italic", DEFontItalic, DEItalicStyle);
}

void StyleBox::addCheckBoxes(bool withLock)
{
    auto* hiddenParts = make<QCheckBox>("renderHiddenPartsCheck", "style_render_hidden_parts_menu_string");
    auto* locked = make<QCheckBox>("lockedCheck", "style_locked_string");
    auto* line = new QFrame;
    line->setFrameStyle(QFrame::HLine | static_cast<int>(QFrame::Sunken));
    rows_->addWidget(line);
    auto* row = new QHBoxLayout;
    rows_->addLayout(row);
    for (QCheckBox* box : {hiddenParts, locked}) {
        box->setFocusPolicy(Qt::NoFocus);
        row->addWidget(box);
    }
    locked->setHidden(!withLock);

    connect(hiddenParts, &QCheckBox::clicked, [this](bool drawn) {
        emit valuesChanged(
            {.mask = DEGraphicState, .hiddenFlags = DEHiddenPartsGiven | (drawn ? 0 : unsigned(DENoHiddenParts))});
    });
    connect(locked, &QCheckBox::clicked, this, &StyleBox::lockClicked);
    displays_.push_back([=](const Info& values) {
        const bool given = values.mask & DEGraphicState;
        hiddenParts->setEnabled(given);
        showState(hiddenParts, given && !(values.hiddenFlags & DENoHiddenParts),
                  values.anyHiddenFlags & DENoHiddenParts);
        locked->setEnabled(values.lockedCount + values.unlockedCount > 0);
        showState(locked, values.lockedCount > 0, values.unlockedCount > 0);
    });
}

// ---------------------------------------------------------------------------------------------- as a palette

namespace {

class StylePalette : public Panel {
  public:
    StylePalette() { (new QVBoxLayout(this))->setContentsMargins({}); }

  private:
    void bind() override
    {
        box_ = new StyleBox(application(), true);
        layout()->addWidget(box_);
        connect(box_, &StyleBox::previewed, this,
                [this](DEGraphicAttributesInfo change) { preview(set_graphic_attributes_info, &change); });
        connect(box_, &StyleBox::previewEnded, this, [this] { endPreview(); });
        connect(box_, &StyleBox::valuesChanged, this, [this](DEGraphicAttributesInfo change) {
            DEProcessMessage(application(), set_graphic_attributes_info, &change);
            refreshNow();
        });
        connect(box_, &StyleBox::lockClicked, this,
                [this](bool locked) { runCommand(locked ? context_lock_menu : context_unlock_menu); });
    }

    void refresh(sDEObject*) override
    {
        if (!box_ || isPreviewing()) return;
        DEGraphicAttributesInfo values;
        box_->initValues(tell(get_graphic_attributes_info, &values) == 1 ? &values : nullptr);
    }

    StyleBox* box_ = nullptr;
};

} // namespace

Panel* makeStylePalette()
{
    return new StylePalette;
}

} // namespace deqt
