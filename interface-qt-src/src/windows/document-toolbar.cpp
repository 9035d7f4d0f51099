#include "document-toolbar.h"

#include "ground/resources.h"
#include "look/style.h"
#include "zyvde-tools.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QStyleOptionToolButton>
#include <QTimer>
#include <QToolButton>
#include <QWindow>

using namespace names;

namespace deqt {

namespace {

template <class Element> Element roundFrom(const QList<Element>& list, Element from, int step)
{
    return list[(list.indexOf(from) + step + list.size()) % list.size()];
}

sDEObject* toolOf(const QAction* item)
{
    return item ? item->data().value<sDEObject*>() : nullptr;
}

} // namespace

// ---------------------------------------------------------------------------------------------- one set

// A click chooses the tool that the button shows. The list opens when the button is held, or at once when it is on.
class ToolGroup : public QToolButton {
  public:
    explicit ToolGroup(DocumentToolBar* bar) : QToolButton(bar), bar_(bar), list_(new QMenu(this))
    {
        setProperty(tool_group_property, true);
        setCheckable(true);
        setAutoRaise(true);
        setFocusPolicy(Qt::NoFocus);
        list_->installEventFilter(this);
        holdTimer_.setSingleShot(true);
        holdTimer_.setInterval(200);
        connect(&holdTimer_, &QTimer::timeout, this, &ToolGroup::openList);
        connect(this, &QToolButton::pressed, this, [this] { isChecked() ? openList() : holdTimer_.start(); });
        connect(this, &QToolButton::released, &holdTimer_, &QTimer::stop);
        connect(this, &QToolButton::clicked, this, [this] { choose(current_); });
        connect(list_, &QMenu::triggered, this, &ToolGroup::choose);
        connect(list_, &QMenu::hovered, this, &ToolGroup::highlight);
        connect(list_, &QMenu::aboutToHide, this, [this] {
            setDown(false);
            setAttribute(Qt::WA_UnderMouse, false); // the list has kept from the button that the pointer left
            setCurrent(current_);
            emit bar_->toolHighlighted(bar_->current());
        });
    }

    // The list has texts only: the picture of the tool under the pointer is on the button.
    void addItem(const QIcon& icon, const QString& text, sDEObject* tool)
    {
        QAction* item = list_->addAction(icon, text);
        item->setIconVisibleInMenu(false);
        item->setObjectName(nameOf(tool));
        item->setData(QVariant::fromValue(tool));
        items_ << item;
        if (!chosen_) setCurrent(chosen_ = item);
    }
    void addSeparator() { list_->addSeparator(); } // Qt leaves out those that separate nothing

    sDEObject* currentTool() const { return toolOf(current_); }
    // For as long as it is active. A tool that nobody chose here, such as the one that corrects a number, leaves the
    // button to the one that was. But Escape chooses the arrow.
    bool showTool(sDEObject* tool)
    {
        const auto item = std::ranges::find(items_, tool, toolOf);
        if (item != items_.end() && de::isA(tool, arrow_tool)) chosen_ = *item;
        setCurrent(item != items_.end() ? *item : chosen_);
        return item != items_.end();
    }
    void step(int step)
    {
        if (current_) choose(roundFrom(items_, current_, step));
    }

  protected:
    void nextCheckState() override {} // the bar decides which button is on

    void initStyleOption(QStyleOptionToolButton* option) const override
    {
        QToolButton::initStyleOption(option);
        option->features.setFlag(QStyleOptionToolButton::HasMenu, items_.size() > 1);
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        if (getMouseModifierFlags(event->modifiers(), event->buttons()) & DE_MODIFIER_SECONDARY)
            event->ignore(); // for the bar's context menu
        else
            QToolButton::mousePressEvent(event);
    }

    // The open list gets all events, wherever the pointer is.
    bool eventFilter(QObject*, QEvent* event) override
    {
        const QEvent::Type type = event->type();
        if (type == QEvent::KeyPress) {
            const int key = static_cast<QKeyEvent*>(event)->key();
            if (key != Qt::Key_Left && key != Qt::Key_Right) return false;
            slideTo(bar_->beside(this, key == Qt::Key_Left ? -1 : 1));
            return true;
        }
        if (type != QEvent::MouseMove && type != QEvent::MouseButtonPress && type != QEvent::MouseButtonRelease)
            return type == QEvent::Leave;
        const QPoint place = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
        if (list_->geometry().contains(place)) return false;
        auto* under = dynamic_cast<ToolGroup*>(bar_->childAt(bar_->mapFromGlobal(place)));
        if (type == QEvent::MouseButtonPress) {
            choose(current_);
            if (under != this) passOn(*static_cast<QMouseEvent*>(event));
            return under != this;
        }
        if (type == QEvent::MouseMove && under && under != this)
            slideTo(under);
        else if (list_->activeAction() != current_)
            list_->setActiveAction(current_);
        return type == QEvent::MouseMove || under == this;
    }

  private:
    void setCurrent(QAction* item)
    {
        current_ = item;
        if (!item) return;
        setIcon(item->icon());
        setText(cleanMenuString(item->text()));
        setToolTip(text());
    }

    void choose(QAction* item)
    {
        setCurrent(chosen_ = item);
        if (item) bar_->selectTool(this);
    }

    void highlight(QAction* item)
    {
        if (!toolOf(item)) return;
        setIcon(item->icon());
        emit bar_->toolHighlighted(toolOf(item));
    }

    void openList()
    {
        if (!current_) return;
        setDown(true);
        list_->popup(mapToGlobal(QPoint(0, height())));
        list_->setAttribute(Qt::WA_NoMouseReplay); // not all platforms do, see passOn
        list_->setActiveAction(current_);
    }

    // The press that closes the list also reaches what lies there, which is mostly the view.
    void passOn(const QMouseEvent& press)
    {
        list_->hide();
        const QWidget* under = QApplication::widgetAt(press.globalPosition().toPoint());
        QWindow* window = under ? under->window()->windowHandle() : nullptr;
        if (!window) return;
        const QPointF place = window->mapFromGlobal(press.globalPosition());
        QMouseEvent passed(press.type(), place, place, press.globalPosition(), press.button(), press.buttons(),
                           press.modifiers());
        passed.setTimestamp(press.timestamp());       // or a double click would be two clicks
        QCoreApplication::sendEvent(window, &passed); // at once, before the release comes
    }

    void slideTo(ToolGroup* other)
    {
        list_->hide();
        other->openList();
    }

    DocumentToolBar* bar_;
    QMenu* list_;
    QList<QAction*> items_;
    QAction *current_ = nullptr, *chosen_ = nullptr;
    QTimer holdTimer_;
};

// ---------------------------------------------------------------------------------------------- the bar

DocumentToolBar::DocumentToolBar(QWidget* parent) : QToolBar(parent)
{
    setObjectName("document-toolbar");
    setMovable(false);
    setContextMenuPolicy(Qt::PreventContextMenu);
}

bool DocumentToolBar::populate(sDEObject* toolbar)
{
    qDeleteAll(actions());
    groups_.clear();
    current_ = nullptr;
    sDEObject* const betweenSets = memberNamed(toolbar, "separator_toolset");
    sDEObject* const betweenTools = memberNamed(toolbar, "separator_tool");
    QSize largest(16, 16);
    bool separates = false;
    for (sDEObject* set : elementsOf(toolbar, toolsets, toolset)) {
        if (set == betweenSets) {
            separates = !groups_.empty();
            continue;
        }
        if (std::exchange(separates, false)) addSeparator();
        auto* group = new ToolGroup(this);
        group->setObjectName(nameOf(set));
        groups_ << group;
        addWidget(group);
        for (sDEObject* one : elementsOf(set, tools, tool)) {
            if (one == betweenTools) {
                group->addSeparator();
                continue;
            }
            DEToolInfo info{};
            DE_REQUIRE(DEProcessMessage(one, get_tool_info, &info) > 0, false);
            const QIcon icon = getIcon(info.bitmapObject ? info.bitmapObject : memberNamed(one, "default_tool_bitmap"));
            if (icon.isNull()) continue;
            group->addItem(icon, stringValue(info.stringObject), one);
            largest = largest.expandedTo(icon.availableSizes().value(0));
        }
    }
    setIconSize(largest.boundedTo({64, 64}));
    for (ToolGroup* group : groups_) group->setIconSize(iconSize());
    setCurrent(de::askObject(DEGetOwner(toolbar), get_active_tool));
    return true;
}

void DocumentToolBar::setCurrent(sDEObject* tool)
{
    // A tool may be in two sets, and then the one that it was chosen from stays on.
    if (std::exchange(current_, tool) == tool) return;
    bool found = false;
    for (ToolGroup* group : groups_) {
        group->setChecked(group->showTool(found ? nullptr : tool));
        found |= group->isChecked();
    }
}

void DocumentToolBar::selectTool(ToolGroup* chosen)
{
    for (ToolGroup* group : groups_) {
        if (group != chosen) group->showTool(nullptr);
        group->setChecked(group == chosen);
    }
    emit toolActivated(current_ = chosen->currentTool());
}

// Sets without a tool are passed over.
ToolGroup* DocumentToolBar::beside(ToolGroup* group, int step) const
{
    do group = roundFrom(groups_, group, step);
    while (!group->currentTool());
    return group;
}

void DocumentToolBar::navigate(int key)
{
    const auto on = std::ranges::find_if(groups_, &ToolGroup::isChecked);
    if (on == groups_.end()) return;
    const int step = key == Qt::Key_Left || key == Qt::Key_Up ? -1 : 1;
    if (key == Qt::Key_Up || key == Qt::Key_Down)
        (*on)->step(step);
    else
        selectTool(beside(*on, step));
}

} // namespace deqt
