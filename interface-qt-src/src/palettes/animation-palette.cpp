// Starts and stops the animation of the page, and sets how fast the selected point moves in it.

#include "ground/form.h"
#include "ground/resources.h"
#include "look/style.h"
#include "palettes/panel.h"
#include "zyvde-document.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include <algorithm>

using namespace names;

namespace deqt {

namespace {

constexpr int steps_per_speed = 4; // positions of the slider for each cm/s
constexpr int fastest = 12 * steps_per_speed;

class AnimationPalette : public Panel {
  public:
    AnimationPalette()
    {
        setProperty(palette_sliders_property, true);
        slider_->setRange(-fastest, fastest);
        slider_->setPageStep(steps_per_speed);
        slider_->setTickInterval(fastest / 3);
        speed_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        speed_->setMinimumWidth(speed_->fontMetrics().horizontalAdvance(" -00.00 cm/s"));
        for (QWidget* control : std::initializer_list<QWidget*>{start_, stop_, frozen_})
            control->setFocusPolicy(Qt::TabFocus);
        auto* hint = make<QLabel>("labelHint", "view_animation_palette_hint_string");
        hint->setWordWrap(true);

        auto* layout = new QGridLayout(this);
        layout->addWidget(start_, 0, 0, 1, 2);
        layout->addWidget(stop_, 0, 0, 1, 2);
        layout->addWidget(hint, 1, 0, 1, 2);
        layout->addWidget(frozen_, 2, 0, 1, 2);
        layout->addWidget(slider_, 3, 0);
        layout->addWidget(speed_, 3, 1);

        connect(start_, &QPushButton::clicked, [this] { runCommand(document_start_animation_menu); });
        connect(stop_, &QPushButton::clicked, [this] { runCommand(document_stop_animation_menu); });
        connect(frozen_, &QCheckBox::clicked, this, &AnimationPalette::freeze);
        connect(slider_, &StepSlider::changing, this, &AnimationPalette::setSpeed);
        connect(slider_, &StepSlider::changed, [this] { commit(); });
    }

  private:
    void translate() override
    {
        start_->setIcon(pictureNamed("document_start_animation_menu_bitmap"));
        stop_->setIcon(pictureNamed("document_stop_animation_menu_bitmap"));
    }

    void refresh(sDEObject* document) override
    {
        setEnabled(document);
        const bool possible = tell(support_animation) == 1;
        DEDocumentAnimationData page{};
        if (possible) tell(get_document_animation_data, &page);
        const bool running = page.state != DEAnimationStopped;
        start_->setEnabled(possible && !running);
        stop_->setEnabled(running);
        start_->setHidden(running);
        stop_->setHidden(!running);

        const std::optional<DEAnimationData> selected = selection();
        const DEAnimationData data = selected.value_or(untouched);
        for (QWidget* control : std::initializer_list<QWidget*>{frozen_, slider_, speed_})
            control->setEnabled(selected.has_value());
        frozen_->setChecked(!data.animated);
        const int position = static_cast<int>(std::clamp<double>(data.speed * steps_per_speed, -fastest, fastest));
        slider_->showValue(position);
        const QChar separator(static_cast<char16_t>(de::getDecimalSeparator(object())));
        speed_->setText(QString::number(data.speed, 'f', 2).replace('.', separator) + " cm/s");
        QFont font = speed_->font();
        font.setBold(position == 0);
        speed_->setFont(font);
    }

    // Nothing unless one point is selected that can move.
    std::optional<DEAnimationData> selection() const
    {
        DEAnimationData data{};
        const int answer = tell(get_selection_animation_data, &data);
        if (answer < 1) return std::nullopt;
        return answer == 1 ? untouched : data;
    }

    void freeze(bool frozen)
    {
        std::optional<DEAnimationData> data = selection();
        if (!data) return;
        data->animated = !frozen;
        tell(set_selection_animation_data, &*data);
        commit();
    }

    void setSpeed(int position)
    {
        // The handle snaps to the standstill, which would be hard to hit.
        if (std::abs(position) == 1) {
            const QSignalBlocker quiet(slider_);
            slider_->setValue(position = 0);
        }
        const double speed = static_cast<double>(position) / steps_per_speed;
        if (std::optional<DEAnimationData> data = selection(); data && data->speed != speed) {
            data->speed = speed;
            tell(set_selection_animation_data, &*data);
        }
        refreshNow();
    }

    static constexpr DEAnimationData untouched{1, 0, DECentimetresPerSecond, 0, 0, 0};

    QPushButton* start_ = make<QPushButton>("pushButtonStartAnimation", "document_start_animation_menu_string");
    QPushButton* stop_ = make<QPushButton>("pushButtonStopAnimation", "document_stop_animation_menu_string");
    QCheckBox* frozen_ = make<QCheckBox>("checkBoxObjectAnimationFrozenState", "document_object_frozen_menu_string");
    StepSlider* slider_ = make<StepSlider>("sliderObjectAnimationSpeed", {}, "view_animation_palette_speed_string");
    QLabel* speed_ = make<QLabel>("labelSpeedValue");
};

} // namespace

Panel* makeAnimationPalette()
{
    return new AnimationPalette;
}

} // namespace deqt
