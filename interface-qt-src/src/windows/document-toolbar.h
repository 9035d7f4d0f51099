// The tools of a document: a button for each tool set, which stands for the tool last chosen from the set's list.
#pragma once

#include "ground/conversions.h"

#include <QToolBar>

namespace deqt {

class ToolGroup;

class DE_EXPORT DocumentToolBar : public QToolBar {
    Q_OBJECT

  public:
    explicit DocumentToolBar(QWidget* parent);

    bool populate(sDEObject* toolbar); // and shows the active tool of the document that owns it
    sDEObject* current() const { return current_; }
    void setCurrent(sDEObject* tool); // sends no signal
    // Left and right go to the next set, up and down to the next tool of the set; both come round at the end.
    void navigate(int key);

  signals:
    void toolActivated(sDEObject* tool);
    void toolHighlighted(sDEObject* tool);

  private:
    friend class ToolGroup;
    void selectTool(ToolGroup* group);
    ToolGroup* beside(ToolGroup* group, int step) const;

    QList<ToolGroup*> groups_;
    sDEObject* current_ = nullptr;
};

} // namespace deqt
