// Edits the tool bar of a document with the mouse. The engine's objects are read into a model at the start, and written
// as the document's own tool bar at OK.

#include "dialogs/choices.h"
#include "dialogs/dialog.h"
#include "ground/form.h"
#include "toolbar-editor/toolbar-model.h"
#include "zyvde-objects.h"
#include "zyvde-tools.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>
#include <QToolTip>

using namespace names;

namespace deqt {

namespace {

using Columns = std::vector<ToolColumn>;

// ---------------------------------------------------------------------------------------------- reading and writing

std::optional<DEToolInfo> infoOf(sDEObject* tool)
{
    DEToolInfo info{};
    return tool && DEProcessMessage(tool, get_tool_info, &info) > 0 ? std::optional(info) : std::nullopt;
}

Columns readToolbar(sDEObject* bar)
{
    Columns columns;
    for (sDEObject* set : elementsOf(bar, toolsets, toolset)) {
        ToolColumn column{.isSeparator = nameOf(set) == "separator_toolset"};
        for (sDEObject* one : elementsOf(set, tools, tool))
            if (infoOf(one)) column.tools.push_back(nameOf(one) == "separator_tool" ? nullptr : one);
        if (column.isSeparator == column.tools.empty()) columns.push_back(column);
    }
    return columns;
}

sDEObject* fullToolbar(sDEObject* document)
{
    sDEObject* application = DEGetTopOwner(document);
    sDEObject* named = DEDereference(memberNamed(application, "default_document_toolbar"));
    return named ? named : memberNamed(application, "3d_geometry_toolbar");
}

// Null for a document that has none of its own.
sDEObject* ownToolbar(sDEObject* document)
{
    for (const char* name : {"embedded_toolbar", "document_toolbar"})
        if (sDEObject* bar = DEDereference(memberNamed(document, name))) return bar;
    for (sDEObject* bar : de::membersOf(document, toolbar))
        if (DEGetAttributeSize(bar, toolsets) > 0) return bar;
    return nullptr;
}

// The old tool bar goes only when all of the new one is there.
bool writeToolbar(sDEObject* document, const Columns& columns)
{
    sDEObject *separatorSet = memberNamed(document, "separator_toolset"),
              *separatorTool = memberNamed(document, "separator_tool");
    de::OwnedObject bar(DECreateObject(toolbar, nullptr, nullptr));
    std::vector<de::OwnedObject> newSets;
    de::Objects sets;
    for (ToolColumn column : columns) {
        if (column.isSeparator) {
            if (separatorSet) sets.push_back(separatorSet);
            continue;
        }
        sets.push_back(newSets.emplace_back(DECreateObject(toolset, nullptr, nullptr)).get());
        DE_REQUIRE(sets.back(), false);
        std::ranges::replace(column.tools, static_cast<sDEObject*>(nullptr), separatorTool);
        std::erase(column.tools, nullptr);
        de::setElements(sets.back(), tools, column.tools);
    }
    DE_REQUIRE(bar && !newSets.empty(), false);
    sDEObject* reference = memberNamed(document, "document_toolbar");
    if (!reference || DEGetOwner(reference) != document) {
        reference = DECreateObject(names::ref, document, nullptr);
        DE_REQUIRE(reference, false);
        DEAssignSpecificID(reference, getStringIndex("document_toolbar", true));
    }

    for (int classId : {toolbar, toolset})
        for (sDEObject* old : de::membersOf(document, classId))
            if (old != separatorSet) DEDestroyObject(old);
    // The sets are no part of undo, so they get names: a free number may belong to an object that undo brings back.
    for (int number = 0; de::OwnedObject & set : newSets) {
        DESetOwner(set.get(), document);
        DEAssignSpecificID(set.release(), getStringIndex(QString("embedded_toolset_%1").arg(++number), true));
    }
    DESetOwner(bar.get(), document);
    DEAssignSpecificID(bar.get(), getStringIndex("embedded_toolbar", true));
    de::setElements(bar.get(), toolsets, sets);
    de::setElement(reference, target, bar.release());
    return true;
}

// ---------------------------------------------------------------------------------------------- the picture

// Its colours are fixed, like those of the tools' pictures.
class Surface : public QWidget {
  public:
    Surface()
    {
        setMouseTracking(true);
        setMinimumSize(300, 300);
    }

    std::function<void()> edited;
    std::function<void(QPoint)> draggedTo;

    const ToolbarModel& model() const { return model_; }

    void start(ToolbarModel model, QSize cell)
    {
        model_ = std::move(model);
        cell_ = cell;
        dragged_.reset();
        target_.reset();
        arrange();
    }

    bool cancelDrag()
    {
        if (!dragged_) return false;
        dragged_.reset();
        track(pointer_);
        return true;
    }

  private:
    static constexpr QPoint grab_offset{2, 2};
    enum Look { Plain, Lit, Taken };

    void arrange()
    {
        layout_ = place(model_, cell_);
        setMinimumSize(layout_.size.expandedTo({300, 300}));
        update();
        edited();
    }

    void track(QPoint pointer)
    {
        pointer_ = pointer;
        target_ = dragged_ ? dropTarget(model_, layout_, *dragged_, pointer - grab_offset) : hit(layout_, pointer);
        if (target_ && !dragged_ && columnAt(model_, target_->place.column) == ToolColumn()) target_.reset();
        update();
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        track(event->pos());
        if (dragged_) draggedTo(event->pos());
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        if (dragged_ || event->button() != Qt::LeftButton) return;
        track(event->pos());
        if (target_) dragged_ = target_->place;
        track(event->pos());
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        if (event->button() != Qt::LeftButton) return;
        const std::optional<ToolPlace> dragged = std::exchange(dragged_, std::nullopt);
        if (dragged && target_) deqt::move(model_, *dragged, *target_);
        arrange();
        track(event->pos());
    }

    void leaveEvent(QEvent*) override
    {
        target_.reset();
        update();
    }

    bool event(QEvent* event) override
    {
        if (event->type() != QEvent::ToolTip) return QWidget::event(event);
        const auto* help = static_cast<QHelpEvent*>(event);
        const std::optional<ToolTarget> under = hit(layout_, help->pos());
        QToolTip::showText(help->globalPos(), under ? cleanMenuString(nameAt(under->place)) : QString(), this,
                           under ? layout_.rect(under->place) : QRect());
        return true;
    }

    QString nameAt(ToolPlace place) const
    {
        const ToolColumn& column = columnAt(model_, place.column);
        if (column.isSeparator) return textNamed("separator_toolset_string");
        if (place.cell == ToolPlace::header) return {};
        const std::optional<DEToolInfo> info = infoOf(column.tools[place.cell]);
        return info ? stringValue(info->stringObject) : textNamed("separator_tool_string");
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::white);
        const QRect sources = rect().adjusted(layout_.divider + ToolbarLayout::dividerWidth, 0, 0, 0);
        painter.setClipRect(sources);
        style()->drawItemPixmap(&painter, sources.adjusted(0, 0, -5, -5), Qt::AlignRight | Qt::AlignBottom,
                                pictureNamed("trashcan_bitmap"));
        painter.setClipping(false);
        painter.fillRect(layout_.divider, 0, ToolbarLayout::dividerWidth, height(), palette().window());
        painter.setPen(QColor(150, 150, 150));
        painter.drawRect(0, 0, layout_.divider, height() - 1);
        painter.drawRect(sources.adjusted(0, 0, -1, -1));

        // A header stands for its whole column.
        const auto covers = [](ToolPlace whole, ToolPlace place) {
            return whole == place || whole == ToolPlace{place.column};
        };
        for (const auto& [place, area] : layout_.tiles)
            drawTile(painter, place, area,
                     dragged_                                   ? covers(*dragged_, place) ? Taken : Plain
                     : target_ && covers(target_->place, place) ? Lit
                                                                : Plain);
        if (!dragged_) return;
        const QPoint shift = pointer_ - grab_offset - layout_.rect(*dragged_).topLeft();
        painter.setOpacity(0.75);
        for (const auto& [place, area] : layout_.tiles)
            if (covers(*dragged_, place)) drawTile(painter, place, area.translated(shift), Lit);
        painter.setOpacity(1);
        if (target_) drawMarker(painter, layout_.rect(target_->place), target_->edge);
    }

    void drawTile(QPainter& painter, ToolPlace place, const QRect& area, Look look) const
    {
        const QColor fills[] = {{240, 240, 240}, {255, 255, 255}, {225, 225, 255}};
        const QColor dark(160, 160, 160), light(230, 230, 230);
        painter.fillRect(area, fills[look]);
        const ToolColumn& column = columnAt(model_, place.column);
        if (place.cell == ToolPlace::header) {
            if (!column.tools.empty()) QIcon(pictureNamed("popup_arrow_bitmap")).paint(&painter, area);
        } else if (const std::optional<DEToolInfo> info = infoOf(column.tools[place.cell]); info && info->bitmapObject)
            getIcon(info->bitmapObject).paint(&painter, area.adjusted(1, 1, -1, -1));
        const QPoint topLeft[] = {area.bottomLeft(), area.topLeft(), area.topRight()};
        const QPoint bottomRight[] = {area.bottomLeft(), area.bottomRight(), area.topRight()};
        painter.setPen(look == Plain ? light : dark);
        painter.drawPolyline(topLeft, 3);
        painter.setPen(look == Plain ? dark : light);
        painter.drawPolyline(bottomRight, 3);
    }

    // A bar in the gap at the edge, with a tick across each end.
    static void drawMarker(QPainter& painter, const QRect& area, Edge edge)
    {
        const bool upright = edge == LeftEdge || edge == RightEdge;
        const QRect bar = upright
                              ? QRect(edge == LeftEdge ? area.x() - 8 : area.right() + 5, area.y(), 4, area.height())
                              : QRect(area.x(), edge == TopEdge ? area.y() - 4 : area.bottom() + 1, area.width(), 4);
        const QRect tick = upright ? QRect(bar.x() - 3, bar.y() - 2, 10, 2) : QRect(bar.x() - 2, bar.y() - 2, 2, 8);
        for (const QRect& part :
             {bar, tick, upright ? tick.translated(0, bar.height() + 2) : tick.translated(bar.width() + 2, 0)})
            painter.fillRect(part, Qt::black);
    }

    ToolbarModel model_;
    ToolbarLayout layout_;
    QSize cell_;
    std::optional<ToolPlace> dragged_;
    std::optional<ToolTarget> target_; // where the dragged tile would land, or else the tile under the pointer
    QPoint pointer_;
};

// ---------------------------------------------------------------------------------------------- the dialog

// Shows all of the picture if the screen has room for it.
class Frame : public QScrollArea {
    QSize sizeHint() const override { return widget()->minimumSize() + 2 * QSize(frameWidth(), frameWidth()); }
};

class ToolbarDialog : public Dialog {
  public:
    ToolbarDialog()
    {
        setSizeGripEnabled(true);
        auto* help = make<QLabel>("helpText", "toolbar_configuration_dialog_help_string");
        help->setWordWrap(true);
        auto* rows = new QVBoxLayout(this);
        rows->addWidget(help);
        frame_->setWidget(surface_);
        frame_->setWidgetResizable(true);
        rows->addWidget(frame_, 1);
        addButtonRow(this, rows, {reset_, restore_});
        connect(reset_, &QPushButton::clicked, [this] { edit(full_); });
        connect(restore_, &QPushButton::clicked, [this] { edit(own_); });
        surface_->edited = [this] {
            reset_->setEnabled(surface_->model().shown != full_);
            restore_->setEnabled(surface_->model().shown != own_);
            if (isVisible()) fit();
        };
        surface_->draggedTo = [this](QPoint place) { frame_->ensureVisible(place.x(), place.y()); };
    }

    int run(void* data) override
    {
        auto* document = static_cast<sDEObject*>(data);
        DE_REQUIRE(de::isA(document, names::document), -1);
        full_ = readToolbar(fullToolbar(document));
        DE_REQUIRE(!full_.empty(), -1);
        sDEObject* own = ownToolbar(document);
        own_ = own ? readToolbar(own) : full_;
        edit(own_);

        if (!isAccepted()) return 1;
        // The document may have been closed meanwhile.
        if (std::ranges::count(de::membersOf(application(), names::document), document) == 0) return -1;
        sDEObject* arrow = DEGetMemberByID(application(), arrow_tool);
        if (!writeToolbar(document, finish(surface_->model(), arrow))) return -1;
        int modified = 1;
        DEProcessMessage(document, reload_document_toolbar, nullptr);
        DEProcessMessage(document, set_window_toolbar, nullptr);
        DEProcessMessage(document, activate_tool, arrow);
        DEProcessMessage(document, set_document_dirty, &modified);
        return 1;
    }

  private:
    void edit(const Columns& columns)
    {
        const int stored = settingText(application(), "app_settings/bitmaps_size").toInt();
        const int size = stored > 0 ? std::min(stored, 128) : 48;
        surface_->start(makeModel(columns, full_), {size + 2, 3 * size / 4 + 2});
    }

    void fit()
    {
        frame_->updateGeometry();
        const QSize room = screen()->availableSize() * 0.95;
        const int wide = std::min(std::max(width(), sizeHint().width()), room.width());
        // The lines of the help depend on the width.
        resize(wide, std::min(std::max(height(), heightForWidth(wide)), room.height()));
    }

    void showEvent(QShowEvent* event) override
    {
        surface_->edited();
        Dialog::showEvent(event);
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const bool ends =
            event->key() == Qt::Key_Escape || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (!ends || !surface_->cancelDrag()) Dialog::keyPressEvent(event);
    }

    Surface* surface_ = make<Surface>("drawingArea");
    Frame* frame_ = new Frame;
    QPushButton* reset_ = makeButton("buttonReset", "toolbar_configuration_dialog_reset_button_string");
    QPushButton* restore_ = makeButton("buttonRestore", "toolbar_configuration_dialog_restore_button_string");
    Columns full_, own_;
};

} // namespace

Dialog* makeToolbarDialog()
{
    return new ToolbarDialog;
}

} // namespace deqt
