// Asks which of the application's views is put on the page. The answer is the id of that view's menu entry.

#include "dialogs/choices.h"
#include "dialogs/dialog.h"
#include "ground/form.h"
#include "zyvde-objects.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QScreen>
#include <QStyle>

using namespace names;

namespace deqt {

namespace {

const QString default_view_key = "app_settings/default_view";

struct Section {
    const char* group;   // the menu whose text titles the box that begins here
    const char* heading; // the menu whose text stands over this row and the next
    const char* captionKey;
    std::vector<const char*> presets; // each with "_view_menu" is an entry of the menus
};

const Section sections[] = {
    {"central_views_menu",
     nullptr,
     "central_view_distance_string",
     {"central_heavy", "central_medium", "central_light", "parallel_orthographic"}},
    {"parallel_views_menu",
     "parallel_oblique_views_menu",
     "parallel_cavalier_views_menu_string",
     {"parallel_cavalier_30_05", "parallel_cavalier_30_10", "parallel_cavalier_45_05", "parallel_cavalier_45_10",
      "parallel_cavalier_60_05", "parallel_cavalier_60_10"}},
    {nullptr, nullptr, "parallel_military_views_menu_string", {"parallel_military_05", "parallel_military_10"}},
    {nullptr,
     "parallel_ortho_views_menu",
     "parallel_axonometric_views_menu_string",
     {"parallel_isometric_30", "parallel_dimetric_05", "parallel_dimetric_XY05B", "parallel_dimetric_15",
      "parallel_trimetric_B"}},
    {nullptr,
     nullptr,
     "parallel_tech_drawing_views_menu_string",
     {"parallel_front", "parallel_left", "parallel_top", "parallel_behind", "parallel_right", "parallel_bottom"}},
};

// In the application's own frame where it has one.
class PresetButton : public QToolButton {
  public:
    // Low screens get smaller pictures, for which the application may have special ones.
    void loadPicture(int screenHeight)
    {
        const int size = screenHeight < 800 ? 32 : screenHeight < 1100 ? 48 : 0;
        QPixmap picture = size ? pictureNamed(objectName() + QString::number(size) + "_bitmap") : QPixmap();
        if (picture.isNull()) picture = pictureNamed(objectName() + "_bitmap");
        if (picture.isNull())
            de::Message(DEDebug) << L"Missing view selection bitmap : " << (objectName() + "_bitmap").toStdWString();
        setIcon(picture);
        setIconSize(size ? QSize(size, size) : picture.size());
    }

  private:
    void paintEvent(QPaintEvent* event) override
    {
        const QPixmap frame = pictureNamed(isChecked() ? "btn_view_on_bitmap" : "btn_view_off_bitmap");
        if (frame.isNull()) return QToolButton::paintEvent(event);
        QPainter painter(this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawPixmap(rect(), frame);
        icon().paint(&painter, QStyle::alignedRect(layoutDirection(), Qt::AlignCenter, iconSize(), rect()));
    }

    void mouseDoubleClickEvent(QMouseEvent*) override
    {
        setChecked(true);
        static_cast<QDialog*>(window())->accept();
    }
};

class ViewDialog : public Dialog {
  public:
    ViewDialog()
    {
        auto* rows = new QVBoxLayout(this);
        rows->setSizeConstraint(QLayout::SetFixedSize);
        QGridLayout* grid = nullptr;
        for (const Section& section : sections) {
            if (section.group) {
                auto* box = make<QGroupBox>(grid ? "groupParallelViews" : "groupCentralViews",
                                            QByteArray(section.group) + "_string");
                grid = new QGridLayout(box);
                grid->setVerticalSpacing(2);
                rows->addWidget(box);
            }
            addSection(grid, section);
        }
        addButtonRow(this, rows);
    }

    int run(void*) override
    {
        const int offered = preselection();
        buttons_.setExclusive(false);
        for (QAbstractButton* button : buttons_.buttons()) {
            static_cast<PresetButton*>(button)->loadPicture(screen()->availableGeometry().height());
            button->setChecked(getStringIndex(button->objectName()) == offered);
            if (button->isChecked()) button->setFocus();
        }
        buttons_.setExclusive(true);

        if (!isAccepted()) return 0;
        const int chosen = buttons_.checkedButton() ? getStringIndex(buttons_.checkedButton()->objectName()) : offered;
        if (chosen > 0) setSettingText(application(), default_view_key, toQString(DEGetString(chosen)));
        return chosen;
    }

  private:
    // Every column is as wide as the others, so that the pictures of both boxes stand below each other.
    void addSection(QGridLayout* grid, const Section& section)
    {
        constexpr int columns = 7;
        const auto label = [&](const QByteArray& key, Qt::Alignment alignment) {
            auto* made = make<QLabel>({}, key);
            made->setAlignment(alignment);
            made->setWordWrap(true);
            made->setFixedWidth(16 * fontMetrics().averageCharWidth());
            return made;
        };
        if (section.heading) {
            auto* heading = make<QLabel>({}, QByteArray(section.heading) + "_string");
            QFont italic = heading->font();
            italic.setItalic(true);
            heading->setFont(italic);
            grid->addWidget(heading, grid->rowCount(), 0, 1, columns);
        }
        const int row = grid->rowCount();
        grid->addWidget(label(section.captionKey, Qt::AlignVCenter), row, 0);
        int column = 1;
        for (const char* preset : section.presets) {
            const QByteArray entry = QByteArray(preset) + "_view_menu";
            auto* button = make<PresetButton>(entry);
            button->setCheckable(true);
            buttons_.addButton(button);
            grid->addWidget(button, row, column, Qt::AlignHCenter);
            grid->addWidget(label(entry + "_string", Qt::AlignHCenter | Qt::AlignTop), row + 1, column++);
        }
        grid->setColumnStretch(columns, 1);
    }

    // The kind of the active view, else the last choice.
    int preselection() const
    {
        sDEObject* document = de::askObject(application(), get_active_document);
        sDEObject* view = document ? de::askObject(document, get_active_view) : nullptr;
        QString stem = view ? nameOf(DELookupAttributeElement(view, optics, 0, 1, lens)) : QString();
        if (const int ending = std::size("_lens") - 1; stem.size() > ending) stem.chop(ending);
        for (const QAbstractButton* button : buttons_.buttons())
            if (const int id = getStringIndex(button->objectName());
                id > 0 && !stem.isEmpty() && button->objectName().startsWith(stem))
                return id;
        const int last = getStringIndex(settingText(application(), default_view_key));
        return last > 0 ? last : getStringIndex("central_medium_view_menu");
    }

    QButtonGroup buttons_;
};

} // namespace

Dialog* makeViewDialog()
{
    return new ViewDialog;
}

} // namespace deqt
