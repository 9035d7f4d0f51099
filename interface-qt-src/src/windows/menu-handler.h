// A tree of `menu` objects as Qt's menus. Before a menu opens, the target is asked for the state of its entries; it is
// told which entry is lit and which is chosen, and decides what that means.
#pragma once

#include "zyvde-commands.h"

#include <QMenu>
#include <QMenuBar>
#include <QPointer>

#include <optional>

namespace deqt {

class DE_EXPORT MenuHandler : public QObject {
  public:
    // The handler is a child of the bar, and fills it. Null when the tree can't be read.
    static MenuHandler* createMenuBarHandler(sDEObject* target, sDEObject* root, QMenuBar* bar);
    // The handler is a child of its pop-up, which is one of the parent. Null when the tree can't be read.
    static MenuHandler* createPopupMenuHandler(sDEObject* target, sDEObject* root, QWidget* parent);
    ~MenuHandler() override;

    QMenu* popup() const { return qobject_cast<QMenu*>(parent()); } // null for a menu bar

  private:
    MenuHandler(sDEObject* target, QWidget* top);
    QWidget* top() const { return static_cast<QWidget*>(parent()); }

    bool createMenu(sDEObject* menu, QWidget* into, int depth);
    QMenu* createSubmenu(sDEObject* menu, const DEMenuInfo& info, int depth);
    QMenu* createColorMenu(sDEObject* menu, sDEObject* palette, sDEObject* selected);
    QMenu* createFontMenu(sDEObject* menu, bool ofSizes);
    void watch(QMenu* menu);

    QWidget* openEditor() const; // the one that lies over the active document
    std::optional<DEMenuValue> valueOf(sDEObject* menu) const;
    void showStates(QMenu* menu) const;
    sDEObject* askForPage(sDEObject* menu) const; // null when the user cancels
    void highlight(DEMenuActivated entry);
    void activate(DEMenuActivated entry);

    sDEObject* target_;
    DEMenuActivated lit_{};
    QList<QPointer<QMenu>> submenus_;
};

} // namespace deqt
