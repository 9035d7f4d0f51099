// The projection of the active view, what it shows, how it turns by itself, and its background.

#include "ground/form.h"
#include "ground/resources.h"
#include "palettes/panel.h"
#include "zyvde-document.h"
#include "zyvde-views.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

#include <algorithm>
#include <set>

using namespace names;

namespace deqt {

namespace {

// The speeds of the menu, the largest first.
de::Objects rotationSpeeds(sDEObject* application)
{
    de::Objects speeds;
    for (const ChoiceItem& item : getMenuChoiceItems(application, "document_view_auto_rotate_menu", real))
        speeds.push_back(item.object);
    std::ranges::stable_sort(speeds, std::greater(), [](sDEObject* speed) {
        double value = 0;
        DEProcessMessage(speed, get_real_double_value, &value);
        return value;
    });
    return speeds;
}

// The name of its lens, and of its direction where several views share the lens. Empty for a view without a name.
QString projectionName(sDEObject* definition)
{
    const auto text = [&](const QString& key) { return cleanMenuString(stringValue(memberNamed(definition, key))); };
    const QString lensName = nameOf(DELookupAttributeElement(definition, optics, 0, 1, lens));
    const QString name = lensName.isEmpty() ? QString() : text(lensName + "_string");
    sDEObject* transformation = DELookupAttributeElement(definition, projection, 0, 1, transfo3);
    if (name.isEmpty() || lensName != "parallel_orthographic_lens" || !transformation ||
        DEGetControllingRelation(transformation))
        return name;
    QString stem = nameOf(transformation);
    if (const int ending = std::size("projection") - 1; stem.size() > ending) stem.chop(ending);
    const QString direction = text(stem + "view_menu_string");
    return direction.isEmpty() ? name : name + " (" + direction + ")";
}

// The views that a menu and its submenus list.
void addViewsOf(sDEObject* application, const QString& menu, de::Objects& views)
{
    for (const ChoiceItem& item : getMenuChoiceItems(application, menu))
        if (de::isA(item.object, gview3))
            views.push_back(item.object);
        else
            addViewsOf(application, item.value + "_menu", views);
}

int indexOf(const de::Objects& objects, const sDEObject* object)
{
    const auto found = std::ranges::find(objects, object);
    return found == objects.end() ? -1 : static_cast<int>(found - objects.begin());
}

class ViewPalette : public Panel {
  public:
    ViewPalette()
    {
        for (QWidget* control : std::initializer_list<QWidget*>{projection_, hidden_, locked_})
            control->setFocusPolicy(Qt::NoFocus);
        projection_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        projection_->setMaxVisibleItems(25);
        rotation_->setTickInterval(3);

        auto* background = new QHBoxLayout;
        background->addWidget(color_);
        background->addWidget(make<QLabel>("textBackgroundColor", "document_view_background_color_menu_string"), 1);
        auto* layout = new QVBoxLayout(this);
        for (QWidget* row : std::initializer_list<QWidget*>{projection_, hidden_, locked_, rotationLabel_, rotation_})
            layout->addWidget(row);
        layout->addLayout(background);

        connect(projection_, &QComboBox::activated, this, &ViewPalette::setProjection);
        connect(hidden_, &QCheckBox::clicked, this, &ViewPalette::showHidden);
        connect(locked_, &QCheckBox::clicked, [this] { runCommand(context_show_locked_menu); });
        connect(rotation_, &StepSlider::changing, this, &ViewPalette::setRotation);
        connect(rotation_, &StepSlider::changed, [this] { commit(); });
        connect(color_, &ColorButton::hovered, this, &ViewPalette::previewBackground);
        connect(color_, &ColorButton::finished, this, &ViewPalette::setBackground);
    }

  private:
    void bind() override
    {
        color_->setApplication(application());
        speeds_ = rotationSpeeds(application());
        const QSignalBlocker quiet(rotation_);
        rotation_->setRange(0, static_cast<int>(speeds_.size()) - 1);
        rotation_->setValue(static_cast<int>(speeds_.size()) / 2);
    }

    void translate() override
    {
        projection_->clear();
        definitions_.clear();
        for (const char* menu : {"parallel_ortho_views_menu", "parallel_oblique_views_menu", "central_views_menu"})
            addViewsOf(application(), menu, definitions_);
        std::erase_if(definitions_, [](sDEObject* view) {
            return projectionName(view).isEmpty() || de::askObject(view, get_reference_view) != view;
        });
        for (sDEObject* definition : definitions_) projection_->addItem(projectionName(definition));
    }

    void refresh(sDEObject*) override
    {
        sDEObject* view = ask(get_active_view);
        DEViewInfo info{};
        const std::optional<DEPageInfo> page = pageInfo();
        const bool usable = view && page && DEProcessMessage(view, get_view_info, &info) == 1;
        setEnabled(usable);
        const std::span layers(info.attributes.layers, info.attributes.nLayers);
        hidden_->setChecked(usable && std::ranges::count(layers, page->hiddenLayer));
        if (hidden_->isChecked() && !outerWindow()->isHidden()) revealing_.insert(view);
        locked_->setChecked(info.values.showLocked);
        color_->showColor(info.attributes.background_color);
        if (!usable) return projection_->setCurrentIndex(-1);

        const bool showsSpace = !de::isA(view, tview) && !de::isA(view, gnetview3);
        hidden_->setEnabled(showsSpace);
        locked_->setEnabled(showsSpace);
        const bool turns = DEProcessMessage(view, query_can_auto_rotate, nullptr) == 1;
        rotation_->setEnabled(turns);
        rotationLabel_->setEnabled(turns);
        if (const int speed = indexOf(speeds_, info.attributes.auto_rotate); turns && speed >= 0)
            rotation_->showValue(speed);
        sDEObject* definition = de::askObject(view, get_reference_view);
        projection_->setEnabled(definition);
        projection_->setCurrentIndex(indexOf(definitions_, definition));
    }

    // Hidden objects are in sight only as long as the box that says so is, also in views that aren't active any more.
    void closed(bool) override
    {
        refreshNow();
        for (sDEObject* document : de::membersOf(application(), names::document))
            for (sDEObject* view : de::membersOf(document, gview3))
                if (revealing_.contains(view)) hideHidden(document, view);
        revealing_.clear();
        refreshNow();
    }

    static void hideHidden(sDEObject* document, sDEObject* view)
    {
        DEViewInfo info{};
        if (DEProcessMessage(view, get_view_info, &info) != 1 || info.attributes.nLayers < 2) return;
        DEViewAttributes visible{{info.attributes.layers[0]}, 1, nullptr, nullptr};
        DEProcessMessage(view, set_view_attributes, &visible);
        DEProcessMessage(document, mark_document_recovery_state, nullptr);
        DEProcessMessage(document, refresh_window, nullptr);
    }

    std::optional<DEPageInfo> pageInfo() const
    {
        DEPageInfo info{};
        sDEObject* page = ask(get_active_page);
        return page && DEProcessMessage(page, get_page_info, &info) == 1 ? std::optional(info) : std::nullopt;
    }

    void change(DEViewAttributes attributes) const
    {
        if (document()) DEProcessMessage(application(), set_view_attributes, &attributes);
    }

    void setProjection(int index)
    {
        DEChangeViewDefinition request{ask(get_active_view), definitions_.at(index)};
        if (request.view && tell(change_view_definition, &request) == 1) commit();
        refreshNow();
    }

    void showHidden(bool shown)
    {
        const std::optional<DEPageInfo> page = pageInfo();
        if (!page) return;
        change({{page->visibleLayer, page->hiddenLayer}, shown ? 2 : 1, nullptr, nullptr});
        commit();
        refreshNow();
    }

    void setRotation(int index)
    {
        if (index >= 0) change({{}, 0, nullptr, speeds_.at(index)});
    }

    void previewBackground(sDEObject* color)
    {
        DEViewAttributes background{{}, 0, color, nullptr};
        preview(set_view_attributes, &background);
        DEProcessMessage(document(), refresh_window, nullptr);
    }

    void setBackground(sDEObject* color)
    {
        endPreview();
        if (color) {
            change({{}, 0, color, nullptr});
            commit();
        }
        refreshNow();
    }

    QComboBox* projection_ = make<QComboBox>("comboBoxProjection");
    QCheckBox* hidden_ = make<QCheckBox>("checkBoxShowHidden", "view_show_hidden_string");
    QCheckBox* locked_ = make<QCheckBox>("checkBoxShowLocked", "view_show_locked_string");
    QLabel* rotationLabel_ = make<QLabel>("textAutorotate", "document_view_auto_rotate_menu_string");
    StepSlider* rotation_ = make<StepSlider>("sliderAutorotate", {}, "document_view_auto_rotate_menu_string");
    ColorButton* color_ = make<ColorButton>("buttonBackgroundColor");
    de::Objects speeds_, definitions_; // the application's, in the order of the slider and of the list
    std::set<sDEObject*> revealing_;   // views whose hidden objects were in sight with the box; some may be gone
};

} // namespace

Panel* makeViewPalette()
{
    return new ViewPalette;
}

} // namespace deqt
